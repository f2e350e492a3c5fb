#pragma once

#include <algorithm>
#include <cmath>

#include "engine/api/page_blocks.h"

namespace tavro {

// What is asked everywhere about the places on a sheet.

constexpr uint32_t kWhite = 0xFFFFFF;  // paper has no other colour

inline Point MiddleOf(const Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}
inline Rect Around(const Rect& box, double by) {
    return {box.x0 - by, box.y0 - by, box.x1 + by, box.y1 + by};
}

// Sides and edges that are no farther apart were meant to lie at one place: in points.
constexpr double kOnePlace = 1.5;
inline bool IsSamePlace(double one, double other) {
    return std::abs(one - other) < kOnePlace;
}
// Where many lines begin or end, as those of justified text do, they are closer.
constexpr double kEvenPlace = 0.7;
inline bool IsEvenWith(double one, double other) {
    return std::abs(one - other) < kEvenPlace;
}

// Letters reach so far from their line, of their size. A text below is a word or a line.
constexpr double kLineAscent = 0.75, kLineDescent = 0.22;
double MiddleHeightOf(const auto& text) {
    return text.y - 0.3 * text.size;
}
inline Point MiddleOfWord(const SheetWord& word) {
    return {(word.left + word.right) / 2, MiddleHeightOf(word)};
}
inline Rect BoxOfWord(const SheetWord& word) {
    return {word.left, word.y - kLineAscent * word.size, word.right, word.y + kLineDescent * word.size};
}
bool AreOnOneLine(const auto& one, const auto& other) {
    return std::abs(one.y - other.y) < 0.4 * std::max(one.size, other.size);
}
bool AreEquallyLarge(const auto& one, const auto& other) {
    return std::abs(one.size - other.size) < 0.5;
}
constexpr double kUsualBlank = 0.25;  // of the size of letters
constexpr double kToNextLine = 1.8;   // likewise: another line of the same text is no farther below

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
