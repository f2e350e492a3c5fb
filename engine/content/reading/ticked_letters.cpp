#include "engine/content/reading/ticked_letters.h"

#include <algorithm>
#include <string>
#include <vector>

namespace tavro {
namespace {

// Squares, circles and the like, and signs of fonts that don't tell what they are. Letters and digits that are to be
// ticked say something, also those in circles: they stay.
bool IsBox(char16_t sign) {
    const auto isFrom = [&](char16_t first, char16_t last) { return sign >= first && sign <= last; };
    const bool isInCircle = isFrom(0x2460, 0x24FF) || isFrom(0x2776, 0x2793);
    return (isFrom(0x2200, 0x2BFF) && !isInCircle) || isFrom(0xE000, 0xF8FF);
}

struct BoxLetter {
    TextRun* run;
    size_t unit;
    Point middle;
};

std::vector<BoxLetter> BoxesOf(PageText& page) {
    constexpr double kMiddle = 0.35;  // of the size of letters
    std::vector<BoxLetter> boxes;
    for (TextRun& run : page.runs) {
        for (size_t i = 0; i < run.text.size() && run.annotation == 0; ++i) {
            if (!IsBox(MeaningOfSign(run, run.text[i]))) continue;
            const CharExtent extent = CharOffsetInRun(run, i);
            boxes.push_back({&run, i, run.At((extent.start + extent.end) / 2, kMiddle * run.fontSize * run.font->em)});
        }
    }
    return boxes;
}

}  // namespace

void TickLetters(PageText& page) {
    constexpr size_t kMostCompared = 20'000'000;
    if (page.ticks.empty()) return;
    const std::vector<BoxLetter> boxes = BoxesOf(page);
    if (boxes.size() * page.ticks.size() > kMostCompared) return;
    std::erase_if(page.ticks, [&](const Rect& field) {
        bool isLetter = false;
        for (const BoxLetter& box : boxes) {
            if (!field.Contains(box.middle)) continue;
            std::u16string text(box.run->text);
            text[box.unit] = kTick;
            page.Store(*box.run, text, box.run->glyphs);
            isLetter = true;
        }
        return isLetter;
    });
}

}  // namespace tavro
