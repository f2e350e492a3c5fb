#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "engine/content/operators/content_serializer.h"
#include "engine/content/reading/page_text.h"

namespace tavro {

// Gives the runs of the page from `firstRun` on the text that marked content says they stand for. Glyphs at either end
// that agree with it keep their characters, and so their places.
void ApplyActualText(PageText& page, size_t firstRun, int32_t opIndex, std::u16string_view text);

// The change that takes the actual text of a run out of its property list, when the run is changed. Nothing when it has
// none, and when that list is not written in the page's own content.
std::optional<ContentChange> DropActualText(const PsrContent& content, const PageText& page, const TextRun& run);
std::string WithoutActualText(const PsrOperand& properties);  // the property list as content text

}  // namespace tavro
