/*
 * Finds out with ICU which parts of a text run from right to left, and puts the runs of a line in
 * the order in which they are seen. A cheap test of character ranges comes first, so that most
 * text never reaches the full analysis. DirectionLevels gives a level for each unit of a
 * paragraph, and RunsFromLeft takes the levels of one line of it. The remaining functions ask ICU
 * about single UTF-16 units.
 */
#include "platform/base/text_direction.h"

#include <unicode/ubidi.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <memory>

namespace base {
namespace {

struct Closer {
    void operator()(UBiDi* paragraph) const { ubidi_close(paragraph); }
};
using Paragraph = std::unique_ptr<UBiDi, Closer>;

// Null when there is no memory for it.
Paragraph Analysed(std::u16string_view text, UBiDiLevel level = UBIDI_DEFAULT_LTR) {
    Paragraph paragraph(ubidi_open());
    UErrorCode error = U_ZERO_ERROR;
    // A null from ubidi_open makes this call set an error too, so the one check below covers both
    // failures. ICU keeps a pointer to the text rather than a copy.
    ubidi_setPara(paragraph.get(), text.data(), static_cast<int32_t>(text.size()), level, nullptr, &error);
    return U_SUCCESS(error) ? std::move(paragraph) : nullptr;
}

}  // namespace

bool MayRunRightToLeft(std::u16string_view text) {
    return std::ranges::any_of(text, [](char16_t c) {
        if (c < 0x590) return false;
        const bool isControl = c == 0x200F || c == 0x202B || c == 0x202E || c == 0x2067;
        // First halves of the pairs for U+10800 to U+10FFF and U+1E800 to U+1EFFF, where further
        // scripts of this direction lie.
        const bool isSurrogate = c == 0xD802 || c == 0xD803 || c == 0xD83A || c == 0xD83B;
        return c < 0x900 || isControl || isSurrogate || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF);
    });
}

bool RunsRightToLeft(std::u16string_view paragraph) {
    if (!MayRunRightToLeft(paragraph)) return false;
    const Paragraph analysed = Analysed(paragraph);
    return analysed && ubidi_getParaLevel(analysed.get()) == 1;
}

std::vector<uint8_t> DirectionLevels(std::u16string_view paragraph, bool rightToLeft) {
    std::vector<uint8_t> levels(paragraph.size());
    if (!rightToLeft && !MayRunRightToLeft(paragraph)) return levels;
    const Paragraph analysed = Analysed(paragraph, rightToLeft ? UBiDiLevel{1} : UBiDiLevel{UBIDI_DEFAULT_LTR});
    UErrorCode error = U_ZERO_ERROR;
    const UBiDiLevel* found = analysed ? ubidi_getLevels(analysed.get(), &error) : nullptr;
    // When the analysis fails the levels stay 0, and the text is treated as running from left to
    // right.
    if (found) std::copy_n(found, levels.size(), levels.begin());
    return levels;
}

std::vector<DirectedRun> RunsFromLeft(std::span<const uint8_t> levels) {
    std::vector<DirectedRun> runs;
    for (size_t i = 0; i < levels.size(); ++i) {
        if (runs.empty() || runs.back().level != levels[i]) runs.push_back({i, i, levels[i]});
        runs.back().end = i + 1;
    }
    // Rule L2, with whole runs in place of characters.
    const uint8_t highest = levels.empty() ? uint8_t{0} : std::ranges::max(levels);
    // Each pass turns round every stretch of runs at this level or deeper. Runs A to E of levels
    // 0, 1, 2, 1, 0: level 2 turns C alone, level 1 turns B C D, which leaves A D C B E. Units
    // within a run keep their logical order; the reader of the run has to look at its level.
    for (uint8_t level = highest; level > 0; --level) {
        const auto isBelow = [level](const DirectedRun& run) { return run.level < level; };
        for (auto from = runs.begin(); from != runs.end();) {
            from = std::find_if_not(from, runs.end(), isBelow);
            const auto to = std::find_if(from, runs.end(), isBelow);
            std::reverse(from, to);
            from = to;
        }
    }
    return runs;
}

char16_t Mirrored(char16_t character) {
    return static_cast<char16_t>(u_charMirror(character));
}

bool HasNoDirection(char16_t character) {
    switch (u_charDirection(character)) {
        case U_LEFT_TO_RIGHT:
        case U_RIGHT_TO_LEFT:
        case U_RIGHT_TO_LEFT_ARABIC:
        case U_EUROPEAN_NUMBER:
        case U_ARABIC_NUMBER:
        case U_DIR_NON_SPACING_MARK:
            return false;
        default:
            // The mask matches D800 to DFFF: half of a pair can't tell the direction of its
            // character, so it is not counted as a blank or sign.
            return (character & 0xF800) != 0xD800;
    }
}

bool IsMark(char16_t character) {
    return u_charDirection(character) == U_DIR_NON_SPACING_MARK;
}

bool IsOfNumbers(char16_t character) {
    const UCharDirection kind = u_charDirection(character);
    return kind == U_EUROPEAN_NUMBER_SEPARATOR || kind == U_EUROPEAN_NUMBER_TERMINATOR ||
           kind == U_COMMON_NUMBER_SEPARATOR;
}

}  // namespace base
