/*
 * Decides whether a press goes to a form field or to the comment at the same spot. The stacking
 * order is asked first, since a field on top gets the press whatever the comment looks like. After
 * that the comment's type decides, for outlined shapes by how far the press is from the outline.
 */
#include "app/annotwriters/document/field_below.h"

#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "engine/api/annotations.h"

namespace rireriredor::tools {
namespace {

bool Encloses(const tavro::Rect& outer, const tavro::Rect& inner) {
    return outer.x0 <= inner.x0 && outer.y0 <= inner.y0 && outer.x1 >= inner.x1 && outer.y1 >= inner.y1;
}

// A field that is drawn over the comment is seen whole, and so is the press on it.
bool LiesUnderField(tavro::Handle document, int32_t comment, int32_t page, const tavro::Rect& field) {
    // Whichever of the two comes first lies lower. The field is known by its rectangle alone, so
    // `field` has to equal the annotation's own rectangle exactly.
    for (const int32_t annotation : tavro::pdfGetPageAnnots(document, page)) {  // from the bottom to the top
        if (annotation == comment) return true;
        tavro::TAnnotationInfo info;
        if (tavro::pdfGetAnnotType(document, annotation) == tavro::kTypeWidget &&
            tavro::pdfGetAnnotInfo(document, annotation, &info) && info.rect == field)
            return false;
    }
    return false;
}

double DistanceToEdge(const tavro::Rect& box, tavro::Point at) {
    // The outline is closed but hollow: in the middle of a 100 by 50 box the distance is 25, not
    // 0.
    return PointPolylineDistance(at, CornersOf(box), true);
}

double DistanceToEllipse(const tavro::Rect& box, tavro::Point at) {
    const double a = box.Width() / 2, b = box.Height() / 2;
    const tavro::Point centre = CentreOf(box);
    // An estimate, scaled by the shorter half axis. For a 100 by 40 ellipse it gives 20 at the
    // centre, and 10 for a point on the long axis that is 75 from the centre.
    const double from = std::hypot((at.x - centre.x) / a, (at.y - centre.y) / b);
    return std::abs(from - 1) * std::min(a, b);
}

}  // namespace

bool IsMeantForField(tavro::Handle document, int32_t comment, tavro::Point press, const tavro::Rect& field,
                     double reach) {
    tavro::TAnnotationInfo info;
    if (!tavro::pdfGetAnnotInfo(document, comment, &info)) return true;
    if (LiesUnderField(document, comment, info.page, field)) return true;
    // An opaque filled shape covers the field, so it keeps the press however far its outline is.
    const bool hidesField = info.interiorColor != tavro::kNoColor && info.opacity == 1;
    // With a reach of 3 and a border of 2, a press 5 away from the outline still picks the
    // comment.
    reach += info.borderWidth;
    switch (info.type) {
        case tavro::kTypeHighlight:
        case tavro::kTypeUnderline:
        case tavro::kTypeSquiggly:
        case tavro::kTypeStrikeOut:
        case tavro::kTypeInk:
            return true;
        case tavro::kTypeSquare:
            return !hidesField && DistanceToEdge(info.box, press) > reach;
        case tavro::kTypeCircle:
            return !hidesField && DistanceToEllipse(info.box, press) > reach;
        case tavro::kTypePolygon:
            return !hidesField && PointPolylineDistance(press, PointsOf(info.vertices), true) > reach;
        case tavro::kTypeLine:
        case tavro::kTypePolyLine:
            // With fewer than two points the outline is infinitely far away, and the press goes to
            // the field.
            return PointPolylineDistance(press, PointsOf(info.vertices), false) > reach;
        case tavro::kTypeFreeText:
        case tavro::kTypeStamp:
            // Text that stands on a single field was put there on purpose, and is seen in its place.
            return Encloses(info.rect, field) && DistanceToEdge(info.rect, press) > reach;
        default:
            return false;
    }
}

}  // namespace rireriredor::tools
