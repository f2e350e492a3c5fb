/*
 * Leads from places in the text to the corners of what they cover on the page. RunPartsOf joins
 * places to parts of runs; QuadsOf then boxes each part in its run's own space and unites the
 * boxes of a line in the space of the line's first run, so that slanted text gets slanted corners.
 */
#include "engine/content/finding/text_selection.h"

#include <algorithm>

namespace tavro {

namespace {

TextQuad QuadOf(const TextRun& run, const Rect& box) {
    return {run.At(box.x0, box.y1), run.At(box.x1, box.y1), run.At(box.x1, box.y0), run.At(box.x0, box.y0)};
}

}  // namespace

Rect LineBoxOf(const TextRun& run) {
    if (run.font->face->IsVertical()) return {0, -run.fontSize / 2, run.advance, run.fontSize / 2};
    // Lowers the box by the hang: at size 10 with a hang of 3 it reaches from -5 to 4.
    if (run.hang != 0) {
        constexpr double kAscent = 0.7, kDescent = 0.2;  // of letters: the font's are those of its signs
        return {0, -kDescent * run.fontSize - run.hang, run.advance, kAscent * run.fontSize - run.hang};
    }
    return {0, run.font->descent * run.fontSize, run.advance, run.font->ascent * run.fontSize};
}

Rect BoxOf(const TextRun& run, const RunPart& part) {
    // `to` is not included, so an empty part would ask for the unit before it. The first unit may
    // stand to the right of the last, hence the minimum and maximum below.
    const CharExtent first = CharOffsetInRun(run, static_cast<size_t>(part.from));
    const CharExtent last = CharOffsetInRun(run, static_cast<size_t>(part.to) - 1);
    Rect box = LineBoxOf(run);
    box.x0 = std::min(first.start, last.start);
    box.x1 = std::max(first.end, last.end);
    return box;
}

std::vector<RunPart> RunPartsOf(std::span<const TextPlace> places) {
    std::vector<RunPart> parts;
    for (const TextPlace& place : places) {
        if (place.run < 0) continue;
        // In a line of both directions what is read in a row need not stand in a row.
        RunPart part{place.run, place.unit, place.unit + 1};
        // Parts that touch or overlap are joined, and the result may then touch the one before.
        // Units 4, 6, 5 give 4-5 and 6-7; the last makes 5-7 of the second, and that makes 4-7 of
        // both.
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
            // Each run is compared with its neighbour, not with the first of the line, though the
            // box stays in the space of the first.
            if (!ShareBaseline(*before, run)) break;
            box = box.United((run.toPage * toFirst).Apply(BoxOf(run, parts[i])));
            before = &run;
        }
        quads.push_back(QuadOf(first, box));
    }
    return quads;
}

}  // namespace tavro
