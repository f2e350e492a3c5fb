#pragma once

#include "engine/api/page_tables.h"
#include "engine/content/reading/page_words.h"

namespace tavro {

// The words of a page, turned and levelled for reading. `rules` come from its GraphicsFinder.
PageTextItems PlaceWords(const PageText& page, const TextFlow& flow, std::span<const Rect> rules);

}  // namespace tavro
