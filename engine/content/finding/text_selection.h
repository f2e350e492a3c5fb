#pragma once

#include <span>
#include <vector>

#include "engine/content/reading/page_text.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// Units `from` to `to`, not included, of a run.
struct RunPart {
    int32_t run = 0, from = 0, to = 0;
};
// The parts of runs that a stretch of text comes from, in the order of the text.
std::vector<RunPart> RunPartsOf(std::span<const TextPlace> places);

// The boxes of a run and of a part of it that is not empty, in the run's own space, from its font's descent to its
// ascent.
Rect LineBoxOf(const TextRun& run);
Rect BoxOf(const TextRun& run, const RunPart& part);

// The corners of a piece of one line, as the text stands: "top" is where its letters rise to.
struct TextQuad {
    Point topLeft, topRight, bottomRight, bottomLeft;
};
// The corners of these parts in user space, one for each line that they touch.
std::vector<TextQuad> QuadsOf(const PageText& page, std::span<const RunPart> parts);

}  // namespace tavro
