/*
 * Reduces a page's boxes, rotation and unit to one matrix from user to shown space, replacing
 * unusable boxes and units with defaults.
 */
#include "engine/api/geometry.h"

namespace tavro {

PageGeometry::PageGeometry(const Rect& mediaBox, const Rect& cropBox, int rotate, double userUnit) {
    Rect media = mediaBox.Normalised();
    if (media.IsEmpty()) media = {0, 0, 612, 792};
    const Rect crop = cropBox.Normalised();
    const Rect visible = media.Intersected(crop);
    box_ = crop.IsEmpty() || visible.IsEmpty() ? media : visible;
    // A remainder keeps its sign, hence the added 360: -90 becomes 270, and 450 becomes 90.
    rotate_ = ((rotate % 360) + 360) % 360 / 90 * 90;
    turned_ = rotate_ == 90 || rotate_ == 270;
    unit_ = std::isfinite(userUnit) && userUnit > 0 ? userUnit : 1;

    const Rect& b = box_;
    Matrix turn;
    switch (rotate_) {
        case 90:
            // x' = y - y0 and y' = x - x0: the box's lower left corner becomes the shown origin.
            turn = {0, 1, 1, 0, -b.y0, -b.x0};
            break;
        case 180:
            turn = {-1, 0, 0, 1, b.x1, -b.y0};
            break;
        case 270:
            turn = {0, -1, -1, 0, b.y1, b.x1};
            break;
        default:
            turn = {1, 0, 0, -1, -b.x0, b.y1};
            break;
    }
    // The unit comes last, so that it scales the offsets too.
    toShown_ = turn * Matrix::Scale(unit_, unit_);
}

}  // namespace tavro
