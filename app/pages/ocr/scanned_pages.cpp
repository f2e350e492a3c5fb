/*
 * Decides from what a page holds whether there is something on it to recognise. The public
 * functions start from the visible and invisible letters that LettersOf counts, and two of them go
 * on to measure images where that count leaves the question open. The cheaper tests come first, so
 * the page's objects are loaded only once those have passed. Nothing is kept between calls.
 */
#include "app/pages/ocr/scanned_pages.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <string_view>
#include <vector>

#include "app/pages/common/page_edits.h"
#include "app/rendering/page_objects.h"
#include "engine/api/page_images.h"
#include "engine/api/words.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// Fewer are a page number or a stamp; more are no terms of use at a scan's foot.
constexpr int64_t kLettersOfAText = 8, kLettersOfANote = 300;

struct Letters {
    // Letters and digits, not words: blanks and dots add to neither count.
    int64_t seen = 0, invisible = 0;
    bool hasGraphics = false;
};

Letters LettersOf(tavro::Handle document, int32_t page) {
    Letters letters;
    const auto add = [](void* data, const tavro::TShownWord* word) {
        auto& found = *static_cast<Letters*>(data);
        (word->isInvisible ? found.invisible : found.seen) += std::ranges::count_if(
            std::u16string_view(word->text, static_cast<size_t>(word->length)), base::IsLetterOrDigit);
    };
    tavro::TShownPage facts{};
    tavro::pdfReadShownPage(document, page, &facts, add, &letters);
    letters.hasGraphics = facts.hasGraphics != 0;
    return letters;
}

// Quick, also for a plan of many lines. Forms may have some.
bool MayHaveImages(tavro::Handle document, int32_t page) {
    const tavro::TPageImages found = tavro::pdfGetPageImages(document, page);
    return !found.images.empty() || found.forms > 0;
}

// How much of the page its pictures cover together.
double PictureShare(tavro::Handle document, int32_t page) {
    // Tests the middle of 1600 cells instead of adding up areas, so pictures that overlap count
    // once and a scan in strips counts as a whole.
    constexpr int32_t kCells = 40;  // along each side
    PageObjectList images;
    LoadPageObjects(document, images, page, static_cast<uint32_t>(PageObjectKind::Image));
    const tavro::Rect shown = GeometryOf(document, page).VisibleBox();
    int32_t covered = 0;
    for (int32_t i = 0; i < kCells * kCells; ++i) {
        // Cell 41 is in column 1 and row 1: its x lies 1.5 / 40 of the width from x0.
        const double x = shown.x0 + (i % kCells + 0.5) / kCells * shown.Width();
        const double y = shown.y0 + (i / kCells + 0.5) / kCells * shown.Height();
        covered += std::ranges::any_of(images.objects, [&](const PageObject& image) {
            return x >= image.minX && x <= image.maxX && y >= image.minY && y <= image.maxY;
        });
    }
    return static_cast<double>(covered) / (kCells * kCells);
}

// Some programs draw each letter as a shape: shapes of a letter's height and of many widths that stand on lines.
bool HasDrawnLetters(tavro::Handle document, int32_t page) {
    constexpr double kLowest = 3, kHighest = 72, kSameLine = 0.5;
    constexpr size_t kLettersOfALine = 5, kWidthsOfALine = 3, kLettersOfAPage = 20;
    PageObjectList shapes;
    LoadPageObjects(document, shapes, page, static_cast<uint32_t>(PageObjectKind::Path));
    // Keyed by minY in half points: shapes at 100.0 and 100.2 share key 200, one at 100.3 gets
    // 201.
    std::map<long, std::vector<long>> lines;  // the widths on each, in tenths of points
    for (const PageObject& shape : shapes.objects) {
        const double height = shape.maxY - shape.minY;
        if (height >= kLowest && height <= kHighest)
            lines[std::lround(shape.minY / kSameLine)].push_back(std::lround(10 * (shape.maxX - shape.minX)));
    }
    size_t letters = 0;
    for (const auto& [line, widths] : lines) {
        // Bars or boxes of one width are no text, however many stand in a row.
        const bool isText =
            widths.size() >= kLettersOfALine && std::set<long>(widths.begin(), widths.end()).size() >= kWidthsOfALine;
        if (isText) letters += widths.size();
    }
    return letters >= kLettersOfAPage;
}

}  // namespace

bool HasPictures(tavro::Handle document, int32_t page) {
    const Letters letters = LettersOf(document, page);
    return letters.hasGraphics || letters.seen < kLettersOfAText;
}

bool IsScan(tavro::Handle document, int32_t page) {
    // Invisible letters are left out, so a scan with a recognised text behind it is still a scan.
    return LettersOf(document, page).seen < kLettersOfAText ||
           (MayHaveImages(document, page) && PictureShare(document, page) > 0.5);
}

bool IsUnread(tavro::Handle document, int32_t page) {
    const Letters letters = LettersOf(document, page);
    if (letters.invisible >= kLettersOfAText || letters.seen > kLettersOfANote) return false;
    const bool hasNoText = letters.seen < kLettersOfAText;
    // With 120 visible letters, pictures must cover more than half of the page; with 5, more than
    // a tenth is enough.
    return (MayHaveImages(document, page) && PictureShare(document, page) > (hasNoText ? 0.1 : 0.5)) ||
           (hasNoText && letters.hasGraphics && HasDrawnLetters(document, page));
}

}  // namespace rireriredor::pages
