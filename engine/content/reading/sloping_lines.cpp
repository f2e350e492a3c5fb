/*
 * Turns the invisible recognised words of a page, each about its own middle, by one common angle:
 * the median slope between neighbouring words. A first pass gathers slopes from pairs that seem to
 * stand in one line, weighted by their distance; a second changes the matrices of the same runs.
 * With fewer than five pairs, or next to no slope, nothing changes.
 */
#include "engine/content/reading/sloping_lines.h"

#include <cmath>
#include <utility>
#include <vector>

#include "platform/base/median.h"

namespace tavro {

void SlopeRecognisedWords(PageText& page) {
    constexpr double kMost = 0.3, kLeast = 0.001;  // as an angle
    constexpr double kWidestGap = 3;               // between two words of a line, in letters
    constexpr size_t kLeastWords = 5;
    const auto middleOf = [](const TextRun& run) { return run.At(run.advance / 2, 0); };
    const auto isWord = [](const TextRun& run) {
        return run.isInvisible && run.annotation == 0 && run.scale > 0 && run.toPage.IsInvertible();
    };
    std::vector<base::WeightedValue> slopes;
    const TextRun* before = nullptr;
    for (const TextRun& run : page.runs) {
        if (!isWord(run)) continue;
        const TextRun* const last = std::exchange(before, &run);
        if (!last) continue;
        const Point from = middleOf(*last), to = middleOf(run), way{to.x - from.x, to.y - from.y};
        const Point direction{last->toPage.a / last->scale, last->toPage.b / last->scale};
        const double along = direction.x * way.x + direction.y * way.y,
                     across = direction.x * way.y - direction.y * way.x;
        // The middles' distance less half of both widths is the blank between the words: 100
        // apart, with widths of 60 and 80, leaves 30, which passes at a size of 12 because the
        // limit is 36.
        const double gap = along - (last->advance * last->scale + run.advance * run.scale) / 2;
        if (along > 0 && gap < kWidestGap * last->size && std::abs(across) < kMost * along)
            slopes.push_back({std::atan2(across, along), along});
    }
    if (slopes.size() < kLeastWords) return;
    const double slope = base::MedianOf(std::move(slopes));
    if (std::abs(slope) < kLeast) return;
    const double cosine = std::cos(slope), sine = std::sin(slope);
    for (TextRun& run : page.runs) {
        if (!isWord(run)) continue;
        const Point middle = middleOf(run);
        // Moving the middle to the origin and back keeps each word in its place while its
        // direction changes.
        run.toPage = run.toPage * Matrix::Translate(-middle.x, -middle.y) * Matrix{cosine, sine, -sine, cosine, 0, 0} *
                     Matrix::Translate(middle.x, middle.y);
    }
}

}  // namespace tavro
