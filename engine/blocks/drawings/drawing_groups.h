#pragma once

#include <vector>

#include "engine/blocks/drawings/touching_shapes.h"

namespace tavro {

// Stretches of words without wide gaps, and in which of them each word stands.
std::vector<Rect> LinesOfText(const PageSheet& sheet, std::vector<size_t>* lineOfWords = nullptr,
                              double widestGap = 1.2);
// Whether a box stands in a long line of text, or just above or below one. Labels of drawings are short.
bool IsInRunningText(const std::vector<Rect>& lines, const Rect& box, double least = 110);

// A paper may have a drawing on it, such as a logo. What it says stands apart from that, unlike labels.
bool HasTextApart(const PageSheet& sheet, const Rect& paper, const std::vector<Rect>& drawings);
// Whether a line is one of those that make a frame.
bool IsSideOf(const Rect& frame, const Rect& rule);

// What is drawn as one, with the straight lines that lead from one shape to another and the words between them. `boxes`
// are drawn like any polygon, and none of the shapes.
std::vector<DrawnGroup> FindDrawnGroups(const PageSheet& sheet, const std::vector<Rect>& photos,
                                        const std::vector<Rect>& shapes, const std::vector<Rect>& boxes,
                                        const std::vector<Rect>& lines);

}  // namespace tavro
