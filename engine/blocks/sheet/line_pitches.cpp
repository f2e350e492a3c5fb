/*
 * Learns from pairs of neighbouring lines how far apart a document sets lines of each size. Add
 * gathers samples page by page, Finish condenses them into one usual pitch per size and a general
 * ratio, and Of and OfLine look these up. Finish has to follow the last Add, for until then only
 * the preset ratio answers.
 */
#include "engine/blocks/sheet/line_pitches.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "engine/blocks/sheet/page_sheet.h"
#include "platform/base/median.h"

namespace tavro {

void LinePitches::Add(const std::vector<SheetLine>& lines) {
    for (size_t i = 1; i < lines.size(); ++i) {
        const SheetLine &before = lines[i - 1], &line = lines[i];
        const double pitch = line.y - before.y;
        // Sizes must agree within 0.1. At size 10 a pitch from 9 to 22 counts, which also drops
        // steps back up the page.
        if (std::abs(before.size - line.size) > 0.1 || pitch < 0.9 * line.size || pitch > 2.2 * line.size) continue;
        if (line.right <= before.left || line.left >= before.right) continue;
        // Long lines go on; what follows a short one may be another paragraph.
        samples_.push_back({std::round(line.size * 2) / 2, pitch, before.Width()});
    }
}

void LinePitches::Finish() {
    struct Alike {
        double weight = 0, sum = 0;
    };
    std::map<double, std::map<double, Alike>> bySize;
    for (const Sample& sample : samples_) {
        // Pitches of 12.0 and 12.1 share the step 12.0, while the weighted sum keeps their exact
        // mean.
        Alike& alike = bySize[sample.size][std::round(sample.pitch * 4) / 4];
        alike.weight += sample.weight;
        alike.sum += sample.weight * sample.pitch;
    }
    std::vector<base::WeightedValue> ratios;
    for (const auto& [size, pitches] : bySize) {
        double most = 0, all = 0;
        for (const auto& [rounded, alike] : pitches) {
            most = std::max(most, alike.weight);
            all += alike.weight;
        }
        // Of several that are common the smallest: the others stand between paragraphs.
        for (const auto& [rounded, alike] : pitches) {
            // If the commonest pitch weighs 300, a smaller one needs at least 105 to be taken. The
            // test for zero keeps the division below valid.
            if (alike.weight < 0.35 * most || alike.weight <= 0) continue;
            // A hair on each line makes a line on each page.
            const double pitch = alike.sum / alike.weight;
            usual_.push_back({size, pitch, all});
            ratios.push_back({pitch / size, all});
            break;
        }
    }
    // Without samples the ratio stays 1.2, so size 10 gives 12.
    if (!ratios.empty()) ratio_ = base::MedianOf(std::move(ratios));
    samples_.clear();
}

double LinePitches::Of(double size) const {
    return OfLine(size, ratio_ * size);
}

double LinePitches::OfLine(double size, double height) const {
    // Sizes are rounded to halves just as in Add, or the exact comparison would miss them.
    const auto known = std::ranges::find(usual_, std::round(size * 2) / 2, &Sample::size);
    return known != usual_.end() ? known->pitch : height;
}

}  // namespace tavro
