#pragma once

#include <string>
#include <vector>

#include "engine/api/listings.h"
#include "platform/base/file_version.h"

// The active document is bound: it has a running page store and a view, and everybody who shows something of it has
// been told.
namespace rireriredor {

bool BindActive();
bool BindOrComplain();
// Takes the active document from view. It stays open, and remembers its place. Packages hear that there is no document,
// and may ask whether another is bound at once (IsAnotherDocumentComing).
enum class Next { Nothing, AnotherDocument };
void UnbindActive(Next next);

// After a save the active tab goes on with its document. That still reads the file that it was opened from, whatever
// has its name by now, and the next save is written from there too.
enum class WrittenHow { Copied, Updated, Anew };
void GoOnAsSaved(const std::u16string& path, const base::FileVersion& version, WrittenHow how);

// Follows the active document's file, which another program has renamed.
void FollowRenamedFile(const std::u16string& path);

// A saved file has its own states of the layers; the reader goes on with those that were chosen.
void KeepLayersShown(const std::vector<tavro::TLayerListing>& before, tavro::Handle document);

void SaveActiveDocState();  // its place, for the next run
// Has the pages rendered ahead that the document's outline items lead to. This can wait until the first pages are
// shown.
void RenderBookmarkedPages();

}  // namespace rireriredor
