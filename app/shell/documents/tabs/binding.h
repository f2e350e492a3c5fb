#pragma once

#include <vector>

#include "engine/api/listings.h"

// The active document is bound: it has a running page store and a view, and everybody who shows something of it has
// been told.
namespace rireriredor {

bool BindActive();
bool BindOrComplain();
void UnbindActive();  // it stays open, and remembers its place

// A saved file has its own states of the layers; the reader goes on with those that were chosen.
void KeepLayersShown(const std::vector<tavro::TLayerListing>& before, tavro::Handle document);

void SaveActiveDocState();  // its place, for the next run
// Has the pages rendered ahead that the document's outline items lead to. This can wait until the first pages are
// shown.
void RenderBookmarkedPages();

}  // namespace rireriredor
