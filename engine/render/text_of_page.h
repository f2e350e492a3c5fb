#pragma once

#include <cstdint>
#include <memory>

#include "engine/content/reading/text_interpreter.h"
#include "engine/document/document.h"

namespace tavro {

// The text of a page, from 0, by itself or with that of its annotations and fields. Null when there is no such page.
// `withTicks` tells fields that are on by PageText::ticks, in place of what they draw.
std::shared_ptr<const PageText> TextOfPage(const TTavroPdfDoc& doc, int32_t pageIndex, bool withAnnotations,
                                           ContentObserver* observer = nullptr, bool withColors = false,
                                           bool withTicks = false);

}  // namespace tavro
