/*
 * Turns places in a text into the areas to mark on the page. PartsOf gathers places into stretches
 * of runs, and QuadsOf joins the boxes of stretches on one line into a quad that follows the slant
 * of the first run.
 */
#include "engine/content/text_selection.h"

#include <algorithm>

namespace tavro {

namespace {

// In the run's own space.
Rect BoxOf(const TextRun& run, const RunPart& part) {
    // `to` lies behind the last unit, so `offsets` needs one entry more than the run has units.
    const double from = run.offsets[part.from], to = run.offsets[part.to];
    if (run.font->IsVertical()) return {from, -run.fontSize / 2, to, run.fontSize / 2};
    double bottom = run.font->Descent(), top = run.font->Ascent();
    if (top - bottom < 0.3) {  // what a Type 3 font says about itself may be anything
        bottom = -0.2;
        top = 0.9;
    }
    return {from, bottom * run.fontSize, to, top * run.fontSize};
}

TextQuad QuadOf(const TextRun& run, const Rect& box) {
    return {run.At(box.x0, box.y1), run.At(box.x1, box.y1), run.At(box.x1, box.y0), run.At(box.x0, box.y0)};
}

}  // namespace

std::vector<RunPart> PartsOf(std::span<const TextPlace> places) {
    std::vector<RunPart> parts;
    for (const TextPlace& place : places) {
        if (place.run < 0) continue;
        if (parts.empty() || parts.back().run != place.run) {
            parts.push_back({place.run, place.unit, place.unit + 1});
        } else {
            // Units may come in falling order, as in right-to-left text: 5, 4, 3 give the part
            // from 3 to 6.
            parts.back().from = std::min(parts.back().from, place.unit);
            parts.back().to = std::max(parts.back().to, place.unit + 1);
        }
    }
    return parts;
}

std::vector<TextQuad> QuadsOf(const PageText& page, std::span<const RunPart> parts) {
    std::vector<TextQuad> quads;
    for (size_t i = 0; i < parts.size();) {
        const TextRun& first = page.runs[static_cast<size_t>(parts[i].run)];
        const Matrix toFirst = first.toPage.Inverted();
        Rect box = BoxOf(first, parts[i]);
        const TextRun* before = &first;
        for (++i; i < parts.size(); ++i) {
            const TextRun& run = page.runs[static_cast<size_t>(parts[i].run)];
            // A new quad needs a line break in both directions, so that runs listed against their
            // order on the line still share one.
            if (BreakBetween(*before, run) == TextBreak::Line && BreakBetween(run, *before) == TextBreak::Line) break;
            // Through the page into the first run's space, where the boxes can be united.
            box = box.United((run.toPage * toFirst).Apply(BoxOf(run, parts[i])));
            before = &run;
        }
        quads.push_back(QuadOf(first, box));
    }
    return quads;
}

}  // namespace tavro
