#pragma once

#include <optional>
#include <string_view>

#include "engine/api/page_tables.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/page_words.h"
#include "platform/base/text.h"

namespace tavro {

// How often a text has to be turned to the right by 90 degrees until it runs from left to right, by its baseline.
constexpr int32_t kQuarterTurns = 4;
int32_t QuarterTurnOf(Point start, Point end);

// How many words a text without blanks stands for: Chinese and Japanese have none between them.
size_t CountWords(std::u16string_view text);

// Whether most letters of some words, each with its `text`, are Hebrew or Arabic.
template <class Words>
bool AreMostlyRightToLeft(const Words& words) {
    int64_t rightToLeft = 0, others = 0;
    for (const auto& word : words) {
        for (const char16_t unit : word.text) {
            if (IsRightToLeft(unit)) {
                ++rightToLeft;
            } else {
                others += unit > u'9' && base::IsLetterOrDigit(unit);
            }
        }
    }
    return rightToLeft > others;
}

// The words of a page, turned and levelled for reading, by default as most of them ask for. `rules` come from its
// GraphicsFinder.
PageTextItems PlaceWords(const PageText& page, const TextFlow& flow, std::span<const Rect> rules,
                         std::optional<int32_t> quarterTurn = {});

}  // namespace tavro
