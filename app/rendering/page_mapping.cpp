/*
 * Converts rectangles between a page's user space and the pixels of the frame. The constructor
 * builds one matrix and its inverse; ToView and ToUser only apply them.
 */
#include "app/rendering/page_mapping.h"

#include <algorithm>
#include <cmath>

#include "app/rendering/page_bitmap.h"

namespace rireriredor {

PageMapping::PageMapping(const tavro::PageGeometry& page, int32_t viewRotation, const RECT& shownAt) {
    const double width = page.Width(), height = page.Height();
    tavro::Matrix turn;
    switch (NormalizeRotation(viewRotation)) {
        // The offsets bring the turned page back to the origin.
        case 90:
            turn = {0, 1, -1, 0, height, 0};
            break;
        case 180:
            turn = {-1, 0, 0, -1, width, height};
            break;
        case 270:
            turn = {0, -1, 1, 0, 0, width};
            break;
        default:
            break;
    }
    // Measured after the turn, which swaps the sides: 600 by 800 becomes 800 by 600, and shown at
    // 1600 by 1200 the scale is 2.
    const tavro::Rect turned = turn.Apply(tavro::Rect{0, 0, width, height});
    toView_ = page.UserToShown() * turn *
              tavro::Matrix::Scale((shownAt.right - shownAt.left) / turned.Width(),
                                   (shownAt.bottom - shownAt.top) / turned.Height()) *
              tavro::Matrix::Translate(shownAt.left, shownAt.top);
    toUser_ = toView_.Inverted();
}

RECT PageMapping::ToView(const tavro::Rect& user) const {
    const tavro::Rect box = toView_.Apply(user);
    // The limits also keep right minus left within 32 bits.
    const auto pixel = [](double v) { return static_cast<LONG>(std::clamp(v, -1e9, 1e9)); };
    // Rounds outwards, 10.2 to 19.1 giving 10 to 20; the lines below keep even an empty box one
    // pixel wide and high.
    RECT rect{pixel(std::floor(box.x0)), pixel(std::floor(box.y0)), pixel(std::ceil(box.x1)), pixel(std::ceil(box.y1))};
    rect.right = std::max(rect.right, rect.left + 1);
    rect.bottom = std::max(rect.bottom, rect.top + 1);
    return rect;
}

tavro::Rect PageMapping::ToUser(const RECT& view) const {
    return toUser_.Apply(tavro::Rect{1.0 * view.left, 1.0 * view.top, 1.0 * view.right, 1.0 * view.bottom});
}

}  // namespace rireriredor
