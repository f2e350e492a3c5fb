#pragma once

#include <cstdint>

#include "engine/api/handles.h"

// What there is to recognise on pages. The document is only read, so this can run on any thread.
namespace rireriredor::pages {

// Whether a page has more than text and rules, or no text.
bool HasPictures(tavro::Handle document, int32_t page);
// Whether a page is a picture of one, be it in pieces, and whatever was written on it since.
bool IsScan(tavro::Handle document, int32_t page);
// Whether a page shows large pictures, or letters that are drawn as shapes, but has next to no text, not even an
// invisible one.
bool IsUnread(tavro::Handle document, int32_t page);

}  // namespace rireriredor::pages
