#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "engine/document/document.h"

namespace tavro {

// The fonts that the pages of the import source list in their resources, those of their forms and patterns included:
// sorted, each name once, without the tag of a subset. The search ends when it has `limit` names.
std::vector<std::string> SourceFontNames(const TTavroPdfDoc& doc, int32_t limit,
                                         const std::atomic<bool>* cancel = nullptr);

}  // namespace tavro
