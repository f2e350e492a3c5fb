/*
 * Judges one reading of a page against the picture and against another reading. ReadShareOf marks
 * the pixels that clear words cover and counts the dark ones among them. MixesColumns follows the
 * words of one reading through the order of another and counts the long jumps. Neither keeps
 * anything between calls.
 */
#include "app/pages/ocr/better_reading.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

bool HasLetter(const OcrWord& word) {
    return std::ranges::any_of(
        word.text, [](char16_t unit) { return base::IsLetterOrDigit(unit) && (unit < u'0' || unit > u'9'); });
}

}  // namespace

double ReadShareOf(const GreyPicture& picture, float zoom, std::span<const OcrWord> words) {
    constexpr double kMargin = 1.5;  // points
    constexpr uint8_t kInk = 128;    // and darker
    // Clamped to the picture, because the margin can reach past its edge. At zoom 2 a box that
    // starts at x 10 covers from pixel (10 - 1.5) * 2 = 17.
    const auto pixel = [&](double points, int32_t limit) {
        return static_cast<size_t>(std::clamp<int64_t>(std::llround(points * static_cast<double>(zoom)), 0, limit));
    };
    // A mask and not a sum over the boxes, so that ink under two overlapping words counts once.
    std::vector<bool> isRead(picture.pixels.size());
    for (const OcrWord& word : words) {
        if (word.isUnclear) continue;
        const size_t left = pixel(word.box.x0 - kMargin, picture.width),
                     right = pixel(word.box.x1 + kMargin, picture.width),
                     bottom = pixel(word.box.y1 + kMargin, picture.height);
        for (size_t y = pixel(word.box.y0 - kMargin, picture.height); y < bottom; ++y) {
            const auto row = isRead.begin() + static_cast<ptrdiff_t>(y * static_cast<size_t>(picture.width));
            std::fill(row + static_cast<ptrdiff_t>(left), row + static_cast<ptrdiff_t>(right), true);
        }
    }
    int64_t ink = 0, read = 0;
    for (size_t i = 0; i < isRead.size(); ++i) {
        if (picture.pixels[i] >= kInk) continue;
        ++ink;
        read += isRead[i];
    }
    // A picture without ink counts as fully read, which also avoids dividing by zero.
    return ink > 0 ? static_cast<double>(read) / static_cast<double>(ink) : 1;
}

bool MixesColumns(std::span<const OcrWord> words, std::span<const OcrWord> other) {
    constexpr ptrdiff_t kNext = 3;          // the same words may be joined or parted
    constexpr int kLine = 3;                // words with letters: a table has fewer of them side by side
    constexpr int kFewJumps = 4;            // between paragraphs, or long texts in a table
    int jumps = 0, length = 0, before = 0;  // lengths of this part of a line and of the one before
    ptrdiff_t last = -1;
    for (const OcrWord& word : other) {
        const tavro::Point middle{(word.box.x0 + word.box.x1) / 2, (word.box.y0 + word.box.y1) / 2};
        const auto found = std::ranges::find_if(words, [&](const OcrWord& one) { return one.box.Contains(middle); });
        if (found == words.end()) continue;
        const ptrdiff_t place = found - words.begin();
        // After place 5, places 5 to 8 carry on, while 4 or 9 is a jump.
        if (place < last || place > last + kNext) {
            // Counts only if the part that ends here and the one before it both have three words
            // with letters. The first jump has no part before it, so five that count take at least
            // six jumps.
            jumps += length >= kLine && before >= kLine;
            before = length;
            length = 0;
        }
        length += HasLetter(word);
        last = place;
    }
    return jumps > kFewJumps;
}

}  // namespace rireriredor::pages
