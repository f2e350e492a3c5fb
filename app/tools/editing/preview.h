#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "app/annotwriters/records/shape.h"

namespace rireriredor {
class Painter;
}

// Each annotation is seen once, as it will be saved, mostly in the picture of its page. While it is being changed it is
// left out of that picture, and the engine draws it by itself over the page. A new annotation is drawn in the same way
// until the picture holds it.
namespace rireriredor::tools {

// Shows `shape` as `edited` would be. The document stays as it is. Several shapes of one page can be shown so at once.
void PreviewEdit(const Created& shape, const Created& edited);
void EndPreview();
// What the preview makes of a shape; itself when it has none.
const Created& AsShown(const Created& shape);

void PaintUntilPageHolds(int32_t page, const std::vector<int32_t>& handles);  // inside the scope that makes them
// Paints something that looks the same until the page holds an annotation: for a new one whose picture would have to be
// unpacked first.
void PaintInsteadOf(int32_t handle, std::function<void(const Painter& painter, const tavro::Matrix& toView)> paint);
void PaintLooseAnnots(const Painter& painter);

}  // namespace rireriredor::tools
