/*
 * Finds the connected dark shapes of a picture in one pass over its rows. Each row is cut into
 * runs of dark pixels, and runs that touch one in the row before are joined into a group. At the
 * end the runs of each group are added up into one Shape.
 */
#include "app/pages/ocr/ink_shapes.h"

#include <algorithm>
#include <utility>

namespace rireriredor::pages {
namespace {

struct Run {  // of dark pixels in a row
    int32_t start, end, y;
};

}  // namespace

std::vector<Shape> ShapesOf(const GreyPicture& picture, uint8_t ink) {
    std::vector<Run> runs;
    std::vector<size_t> group;
    const auto find = [&](size_t i) {
        while (group[i] != i) i = group[i] = group[group[i]];
        return i;
    };
    size_t above = 0, ofRow = 0;  // the first runs of the row before, and of this one
    for (int32_t y = 0; y < picture.height; ++y) {
        const uint8_t* const row = picture.pixels.data() + picture.Row(y);
        above = std::exchange(ofRow, runs.size());
        for (int32_t x = 0; x < picture.width; ++x) {
            if (row[x] >= ink) continue;
            const int32_t start = x;
            while (x < picture.width && row[x] < ink) ++x;
            group.push_back(runs.size());
            runs.push_back({start, x, y});
            while (above < ofRow && runs[above].end < start) ++above;
            // Corners touch too: a run of pixels 0 to 2 leaves x at 3 and joins a run above that
            // starts at 3.
            for (size_t i = above; i < ofRow && runs[i].start <= x; ++i) group[find(i)] = find(runs.size() - 1);
        }
    }
    // One slot for each run, but only the slot of a group's root receives ink. The others stay at
    // 0 and are erased below.
    std::vector<Shape> shapes(runs.size(), {picture.width, picture.height, 0, 0, 0});
    for (size_t i = 0; i < runs.size(); ++i) {
        Shape& shape = shapes[find(i)];
        shape.left = std::min(shape.left, runs[i].start);
        shape.right = std::max(shape.right, runs[i].end);
        shape.top = std::min(shape.top, runs[i].y);
        shape.bottom = std::max(shape.bottom, runs[i].y + 1);
        shape.ink += runs[i].end - runs[i].start;
    }
    std::erase_if(shapes, [](const Shape& shape) { return shape.ink == 0; });
    return shapes;
}

}  // namespace rireriredor::pages
