#include "engine/content/finding/text_selection.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace tavro {

namespace {

TextQuad QuadOf(const TextRun& run, const Rect& box) {
    return {run.At(box.x0, box.y1), run.At(box.x1, box.y1), run.At(box.x1, box.y0), run.At(box.x0, box.y0)};
}

}  // namespace

Rect LineBoxOf(const TextRun& run) {
    if (run.font->face->IsVertical()) return {0, -run.fontSize / 2, run.advance, run.fontSize / 2};
    return {0, run.font->descent * run.fontSize, run.advance, run.font->ascent * run.fontSize};
}

Rect BoxOf(const TextRun& run, const RunPart& part) {
    const CharExtent first = CharOffsetInRun(run, static_cast<size_t>(part.from));
    const CharExtent last = CharOffsetInRun(run, static_cast<size_t>(part.to) - 1);
    Rect box = LineBoxOf(run);
    box.x0 = std::min(first.start, last.start);
    box.x1 = std::max(first.end, last.end);
    return box;
}

std::vector<RunPart> PartsOf(std::span<const TextPlace> places) {
    std::vector<RunPart> parts;
    for (const TextPlace& place : places) {
        if (place.run < 0) continue;
        // In a line of both directions what is read in a row need not stand in a row.
        RunPart part{place.run, place.unit, place.unit + 1};
        while (!parts.empty() && parts.back().run == part.run && parts.back().from <= part.to &&
               part.from <= parts.back().to) {
            part = {part.run, std::min(part.from, parts.back().from), std::max(part.to, parts.back().to)};
            parts.pop_back();
        }
        parts.push_back(part);
    }
    return parts;
}

std::vector<TextQuad> QuadsOf(const PageText& page, std::span<const RunPart> parts) {
    std::vector<TextQuad> quads;
    for (size_t i = 0; i < parts.size();) {
        const TextRun& first = page.Run(parts[i].run);
        const Matrix toFirst = first.toPage.Inverted();
        Rect box = BoxOf(first, parts[i]);
        const TextRun* before = &first;
        for (++i; i < parts.size(); ++i) {
            const TextRun& run = page.Run(parts[i].run);
            if (!ShareBaseline(*before, run)) break;
            box = box.United((run.toPage * toFirst).Apply(BoxOf(run, parts[i])));
            before = &run;
        }
        quads.push_back(QuadOf(first, box));
    }
    return quads;
}

size_t PositionAt(const PageText& page, const TextFlow& flow, Point point, const TextStretch* within) {
    // Another line costs more than another place on the same one.
    constexpr double kAcross = 8;
    double nearest = std::numeric_limits<double>::max();
    const TextStretch searched = within ? *within : TextStretch{0, flow.places.size()};
    size_t position = searched.start;
    const TextRun* run = nullptr;
    Point inRun;
    double outsideLine = 0;
    for (size_t i = searched.start; i < searched.end; ++i) {
        const TextPlace& place = flow.places[i];
        if (place.run < 0) continue;
        if (run != &page.Run(place.run)) {
            run = &page.Run(place.run);
            inRun = run->toPage.Inverted().Apply(point);
            const Rect line = LineBoxOf(*run);
            // Where lines overlap, the middle of one is nearer than the edge of the next.
            const double fromMiddle = std::abs(inRun.y - (line.y0 + line.y1) / 2);
            outsideLine = (kAcross * std::max(0.0, fromMiddle - line.Height() / 2) + fromMiddle / kAcross) *
                          std::hypot(run->toPage.c, run->toPage.d);
        }
        if (outsideLine >= nearest) continue;
        const CharExtent letter = CharOffsetInRun(*run, static_cast<size_t>(place.unit));
        const double distance =
            outsideLine + std::max({0.0, letter.start - inRun.x, inRun.x - letter.end}) * run->scale;
        if (distance >= nearest) continue;
        nearest = distance;
        const bool isRightOfMiddle = inRun.x > (letter.start + letter.end) / 2;
        position = isRightOfMiddle != place.readsLeft ? i + 1 : i;
    }
    // A letter keeps its accents and the second half of its surrogate pair.
    const auto belongsToLast = [](char16_t unit) {
        return (unit >= 0x300 && unit < 0x370) || (unit & 0xFC00) == 0xDC00;
    };
    while (position > 0 && position < flow.text.size() && belongsToLast(flow.text[position])) ++position;
    return position;
}

}  // namespace tavro
