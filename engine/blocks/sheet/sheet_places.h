#pragma once

#include <algorithm>
#include <cmath>

#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// What is asked everywhere about the places on a sheet.

constexpr uint32_t kWhite = 0xFFFFFF;  // paper has no other colour

inline Point MiddleOf(const Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}
inline Point MiddleOfWord(const SheetWord& word) {  // of its letters
    return {(word.left + word.right) / 2, word.y - 0.3 * word.size};
}

// Whether two pages, or what holds for them, have the same paper.
bool IsSamePaper(const auto& one, const auto& other) {
    return std::abs(one.width - other.width) < 1 && std::abs(one.height - other.height) < 1;
}

// On plans and in sheets of music lines say nothing about words, and there are too many to ask each.
inline bool IsOfLines(const PageSheet& sheet) {
    constexpr size_t kMostRules = 2000;
    return sheet.rules.size() > kMostRules;
}

// The uppermost colour there; none on plain paper.
inline const SheetArea* AreaAt(const PageSheet& sheet, Point point) {
    const auto area = std::find_if(sheet.areas.rbegin(), sheet.areas.rend(),
                                   [&](const SheetArea& one) { return one.box.Contains(point); });
    return area == sheet.areas.rend() ? nullptr : &*area;
}

}  // namespace tavro
