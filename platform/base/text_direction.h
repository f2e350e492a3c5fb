#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Lines that hold Hebrew, Arabic and their like, by the Unicode bidirectional algorithm (UAX #9).
namespace base {

// Whether a text can hold anything that runs from right to left. Other text needs none of what follows.
bool MayRunRightToLeft(std::u16string_view text);
// Whether a paragraph runs from right to left: its first strong letter decides.
bool RunsRightToLeft(std::u16string_view paragraph);

// How deep each unit of a paragraph is embedded: even levels run from left to right, odd ones from right to left. The
// paragraph is broken into lines only afterwards, since what stands on other lines counts too. `rightToLeft` makes it
// run so whatever its letters say.
std::vector<uint8_t> DirectionLevels(std::u16string_view paragraph, bool rightToLeft = false);

struct DirectedRun {
    size_t start = 0, end = 0;
    uint8_t level = 0;

    bool RightToLeft() const { return level % 2 == 1; }
};
// The runs of a line in the order in which they stand on it from left to right.
std::vector<DirectedRun> RunsFromLeft(std::span<const uint8_t> levels);

// The character that looks like a bracket or sign from the other side; others are given back.
char16_t Mirrored(char16_t character);
// Blanks and signs, which go with the letters or numbers around them.
bool HasNoDirection(char16_t character);
// A sign that stands on the letter before it.
bool IsMark(char16_t character);
// Whether a sign goes with digits: "+", "%", ":" and so on.
bool IsOfNumbers(char16_t character);

}  // namespace base
