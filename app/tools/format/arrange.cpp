/*
 * Aligns, centres, distributes and resizes the selected annotations as the user sees them on a
 * turned view. Bounds are turned from the page to the screen, the offset or size is worked out
 * there, and the result is turned back before it is written. ArrangeShapes chooses the way by
 * comparing Arrangement values, so their order matters: centring, aligning, distributing,
 * matching. An UndoStep encloses each loop, because every shape is a separate edit.
 */
#include "app/tools/format/arrange.h"

#include <algorithm>
#include <cmath>

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/editing/text_boxes.h"

namespace rireriredor::tools {
namespace {

constexpr char16_t kArrange[] = u"Arrange", kMatchSize[] = u"Match size";

// Leads from page space to where "left" and "up" are those of the screen.
tavro::Matrix ToScreen() {
    // This turns about the origin, so the results aren't positions in the window. They serve for
    // differences between rectangles turned alike, or are turned back afterwards.
    return RotationAbout({}, -ViewRotation());
}

// A shape's bounds as it is seen: with its stroke, its label and its rotation.
PdfRect FrameBounds(const Created& shape) {
    return ToScreen().Apply(IsTextKind(shape.kind) ? BoundsOf(TextBoxCorners(shape)) : ShapeOutlineOf(shape).bounds);
}

// What a callout points at stays, unless that is moved together with it.
void MoveOnScreen(const Created& shape, PdfPt offset, const char16_t* label, bool isTogether = false) {
    // An offset has no position, so it is only turned: in a view turned by 180 degrees, {10, 0} on
    // the screen is {-10, 0} on the page. The way for shapes moved together skips MoveShape and
    // its test for movability, which Place has made by then.
    const PdfPt way = ToScreen().Inverted().ApplyVector(offset);
    if (!isTogether) return static_cast<void>(MoveShape(shape, way.x, way.y, label));
    ApplyEdit(shape, label, [&](Created& moved) { OffsetShape(moved, way.x, way.y); });
}

std::vector<Created> ArrangeSelection(const Created& primary) {
    std::vector<Created> shapes = SelectedShapes();
    // Positions on different pages can't be compared, so only the primary shape's page counts.
    std::erase_if(shapes, [&](const Created& shape) { return shape.page != primary.page || LiesOnText(shape); });
    return shapes;
}

// Gives the way from `frame` to its place in `room`, with y growing upwards, so that the top is
// y1. For a frame from x 120 to 180 in a room from 50 to 550, left gives -70, right 370 and centre
// 150.
PdfPt PlacementOffset(Arrangement arrangement, const PdfRect& frame, const PdfRect& room) {
    const PdfPt toCentre{CentreOf(room).x - CentreOf(frame).x, CentreOf(room).y - CentreOf(frame).y};
    switch (arrangement) {
        case kCenterVertically:
        case kAlignMiddle:
            return {0, toCentre.y};
        case kCenterHorizontally:
        case kAlignCenter:
            return {toCentre.x, 0};
        case kAlignLeft:
            return {room.x0 - frame.x0, 0};
        case kAlignRight:
            return {room.x1 - frame.x1, 0};
        case kAlignTop:
            return {0, room.y1 - frame.y1};
        case kAlignBottom:
            return {0, room.y0 - frame.y0};
        default:
            return toCentre;
    }
}

// One shape is placed on its page. Several are aligned to each other, and centred on the page as they stand.
void Place(const Created& primary, std::vector<Created> shapes, Arrangement arrangement) {
    if (shapes.size() < 2) shapes = {primary};
    std::optional<PdfRect> around;
    for (const Created& shape : shapes) around = around ? around->United(FrameBounds(shape)) : FrameBounds(shape);
    // Counted, like the bounds before it, while fixed shapes are still in the list. They thus take
    // part in the edges to which the others are aligned, and the count later shows whether some
    // were left out.
    const size_t count = shapes.size();
    std::erase_if(shapes,
                  [](const Created& shape) { return !IsMovableShape(shape) || LiesOnText(shape) || shape.locked; });
    const PdfRect page = ToScreen().Apply(ActivePage(primary.page).bounds);
    const bool alignsToEachOther = count > 1 && arrangement >= kAlignLeft;
    {
        // The block ends the step before a warning is shown.
        const UndoStep together(kArrange);
        for (const Created& shape : shapes) {
            // Aligning gives each shape its own offset. Centring gives all the same one, which
            // keeps their distances: shapes that together span 100 to 300 on a page of 600 all
            // move by 100.
            const PdfPt offset = alignsToEachOther ? PlacementOffset(arrangement, FrameBounds(shape), *around)
                                                   : PlacementOffset(arrangement, *around, page);
            MoveOnScreen(shape, offset, kArrange, count > 1 && !alignsToEachOther);
        }
    }
    if (shapes.empty()) {
        Warn(u"This annotation's position is fixed and cannot be arranged.", kArrange);
    } else if (shapes.size() < count) {
        Warn(u"Some of the selected annotations are fixed and have stayed where they were.", kArrange);
    }
}

// Spaces the centres evenly. The outermost two shapes stay where they are.
void Distribute(std::vector<Created> shapes, bool horizontal) {
    if (shapes.size() < 3) return Warn(u"Select at least three objects to distribute them.", kArrange);
    const auto centreOf = [horizontal](const Created& shape) {
        const PdfPt centre = CentreOf(FrameBounds(shape));
        return horizontal ? centre.x : centre.y;
    };
    std::ranges::stable_sort(shapes, {}, centreOf);
    const double first = centreOf(shapes.front());
    // Centres at 10, 20 and 70 give a step of 30, so the middle shape moves by 20 to reach 40. The
    // test for three shapes keeps the divisor at 2 or more.
    const double step = (centreOf(shapes.back()) - first) / static_cast<double>(shapes.size() - 1);
    const UndoStep together(u"Distribute");
    for (size_t i = 1; i + 1 < shapes.size(); ++i) {
        const double offset = first + static_cast<double>(i) * step - centreOf(shapes[i]);
        MoveOnScreen(shapes[i], horizontal ? PdfPt{offset, 0} : PdfPt{0, offset}, u"Distribute");
    }
}

// Whether what is a shape's width on the screen is the height of its box.
bool IsSideways(const Created& shape) {
    // The box of a free text is stored unrotated, so its own rotation counts against that of the
    // view: a view at 90 degrees shows a text at 0 sideways, but one at 90 upright. A turn of -90
    // leaves a remainder of -1, hence the comparison with 0.
    const double rotation = shape.type == tavro::kTypeFreeText ? shape.style.rotation : 0;
    return std::lround((ViewRotation() - rotation) / 90) % 2 != 0;
}

// Width and height on the screen; nothing for a shape without any.
std::optional<PdfPt> SizeOf(const Created& shape) {
    const PdfRect box = ShapeBounds(shape);
    // One side is enough, so a level line has a size although its height is 0.
    if (box.Width() <= 0 && box.Height() <= 0) return std::nullopt;
    return IsSideways(shape) ? PdfPt{box.Height(), box.Width()} : PdfPt{box.Width(), box.Height()};
}

bool CanMatchSize(const Created& shape) {
    return IsResizableShape(shape) && !shape.locked;
}

// The shape's top left corner stays. A horizontal or vertical line stays one.
void ResizeShapeTo(const Created& shape, PdfPt model, bool matchWidth, bool matchHeight) {
    constexpr double kNoExtent = 0.01;
    // SizeOf must have a value here, which MatchSize ensures before it begins. A side of 0.01 or
    // less is left alone, as there is nothing to stretch.
    PdfPt size = *SizeOf(shape);
    if (matchWidth && size.x > kNoExtent) size.x = model.x;
    if (matchHeight && size.y > kNoExtent) size.y = model.y;
    ApplyEdit(shape, kMatchSize, [&](Created& resized) {
        if (resized.type == tavro::kTypeFreeText) {
            // ResizeBox takes width and height as the text reads, so they change places when it is
            // seen sideways. KeepTextWhole then may enlarge the box beyond the model, if the lines
            // need it.
            IsSideways(resized) ? ResizeBox(resized, size.y, size.x) : ResizeBox(resized, size.x, size.y);
            return KeepTextWhole(resized, shape);
        }
        const PdfRect from = ShapeBounds(resized), seen = ToScreen().Apply(from);
        // Built on the screen from the left and upper sides, then turned back: {10, 20, 110, 70}
        // at a size of 200 by 50 becomes {10, 20, 210, 70}.
        const PdfRect to{seen.x0, seen.y1 - size.y, seen.x0 + size.x, seen.y1};
        StretchShape(resized, from, ToScreen().Inverted().Apply(to));
    });
}

void MatchSize(const Created& primary, const std::vector<Created>& shapes, bool matchWidth, bool matchHeight) {
    constexpr double kSmallestModel = 0.5;
    if (shapes.size() < 2) return Warn(u"Select at least two objects to match their size.", kArrange);
    const std::optional<PdfPt> model = SizeOf(primary);
    if (!model) return Warn(u"The first selected object has no measurable size.", kMatchSize);
    // A level line can serve as the model for width but not for height. This and the other checks
    // come before the undo step, so a refusal changes nothing.
    if ((matchWidth && model->x < kSmallestModel) || (matchHeight && model->y < kSmallestModel))
        return Warn(u"The first selected object has no size to match on that axis.", kMatchSize);
    if (std::ranges::any_of(shapes, [](const Created& shape) { return !SizeOf(shape); }))
        return Warn(u"One of the selected objects has no measurable size.", kMatchSize);
    bool someAreFixed = false;
    std::optional<UndoStep> step(kMatchSize);
    for (const Created& shape : shapes) {
        if (shape.Handle() == primary.Handle()) continue;
        someAreFixed |= !CanMatchSize(shape);
        if (CanMatchSize(shape)) ResizeShapeTo(shape, *model, matchWidth, matchHeight);
    }
    // Ends the step before any message. `shapes` still holds the sizes from before the edits, with
    // which TellOfLinesLost compares.
    step.reset();
    TellOfLinesLost(shapes);
    if (someAreFixed) Warn(u"Some of the selected annotations have a fixed size and were left unchanged.", kMatchSize);
}

}  // namespace

void ArrangeShapes(Arrangement arrangement) {
    const std::optional<Created> primary = Controller().selected;
    if (!primary) return;
    // The groups are tested from the highest value down. kMatchWidth switches off the height and
    // kMatchHeight the width; a further value in this group leaves both on.
    if (arrangement >= kMatchWidth) {
        MatchSize(*primary, ArrangeSelection(*primary), arrangement != kMatchHeight, arrangement != kMatchWidth);
    } else if (arrangement >= kDistributeHorizontally) {
        Distribute(ArrangeSelection(*primary), arrangement == kDistributeHorizontally);
    } else {
        Place(*primary, ArrangeSelection(*primary), arrangement);
    }
}

}  // namespace rireriredor::tools
