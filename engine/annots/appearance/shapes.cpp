/*
 * Draws squares, circles, polygons, polylines, lines and ink strokes as page content. A shape
 * reads its box or points, sets up colours and line through a Pen, writes its path and then the
 * operator that paints it. Shapes through points also report what they cover and the room they
 * want, from which the annotation's rectangle is made. The labels of measurements come last,
 * because their matrix and colours stay in force for whatever would follow.
 */
#include <array>
#include <numbers>

#include "engine/annots/appearance/canvas.h"
#include "engine/annots/measurements.h"

namespace tavro {
namespace {

constexpr int32_t kBlack = 0;
constexpr double kDegrees = 180 / std::numbers::pi;
constexpr double kMiterLimit = 5;  // a sharp corner then stays within the margin that line endings have

Point Middle(Point a, Point b) {
    return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

// The colours and the line of a shape, once they are set.
struct Pen {
    // Writes the graphics state into the content, so a pen has to be made before the path begins.
    // When nothing would be painted it writes nothing, and the pen tests false.
    Pen(AppearanceCanvas& canvas, bool isClosed) : border(ReadAnnotBorder(canvas.source, canvas.dict)) {
        // An open shape would be invisible without a stroke colour.
        const std::string stroking = canvas.Color("C", true, isClosed ? kNoColor : kBlack);
        const std::string filling = canvas.Color("IC", false);
        strokes = !stroking.empty() && border.width > 0;
        // The fill of an open shape is only for its endings, and those are not drawn without a
        // stroke.
        fills = !filling.empty() && (isClosed || strokes);
        // Later margins and insets are computed from the width, so an unseen stroke must not count
        // in them.
        if (!strokes) border.width = 0;
        if (!strokes && !fills) return;
        canvas.content.text += stroking + filling;
        canvas.SetLine(border.width, border.dashes);
        canvas.content({kMiterLimit}, "M");
    }
    explicit operator bool() const { return strokes || fills; }
    // The operators b and s close the path before they stroke it, so the last side need not be
    // drawn. The answer means something only for a pen that tests true.
    std::string_view Closing() const { return strokes && fills ? "b" : fills ? "f" : "s"; }

    AnnotBorder border;
    bool strokes = false, fills = false;  // of an open shape, its endings
};

// /Contents of a measurement may be a comment on it.
std::u16string ResultOf(const AppearanceCanvas& canvas) {
    // The measured text comes first, and /Contents serves only when there is none.
    const std::u16string measured = MeasuredText(canvas.source, canvas.dict);
    return measured.empty() ? AnnotTextEntry(canvas.source, canvas.dict, "Contents") : measured;
}

double UprightOf(const AppearanceCanvas& canvas) {
    return LabelRotation(canvas.source, canvas.dict, canvas.pageRotation);
}

// The result of a measurement in its white box. `angle` counts from upright. A label that is
// longer than `room` stands beside its place, with `aside` between them.
void DrawLabel(AppearanceCanvas& canvas, Point centre, double angle = 0, double room = HUGE_VAL, Point aside = {}) {
    // A missing or zero label size means that the annotation has no label.
    const double size = canvas.source.RealKey(canvas.dict, kLabelSizeKey, 0);
    const std::u16string label = size > 0 ? ResultOf(canvas) : u"";
    if (label.empty()) return;
    AppearanceText text = canvas.Text("Helv", label);
    // There are 3 units beside the text and 2 above and below: a text 40 wide at size 10 gets a
    // box of 46 by 14.
    const double halfWidth = text.Width(label, size) / 2 + 3, halfHeight = size / 2 + 2;
    const Rect box{-halfWidth, -halfHeight, halfWidth, halfHeight};
    if (2 * halfWidth > room) {
        // Moves the box by the length of `aside` and half its own height. With an `aside` of
        // length 8 and a half height of 7 the share is 1.875 and the way 15, which leaves 8
        // between the place and the box. A finite `room` needs an `aside` that is not zero, or
        // this would divide by zero.
        const double share = 1 + halfHeight / std::hypot(aside.x, aside.y);
        centre = {centre.x + share * aside.x, centre.y + share * aside.y};
    }
    // The box is centred on the origin, so it is turned about its own middle first and moved to
    // its place afterwards.
    const Matrix toPage = Rotation(angle + UprightOf(canvas)) * Matrix::Translate(centre.x, centre.y);
    // No q and Q stand around the label, so nothing may be drawn after it.
    canvas.Transform(toPage);
    canvas.content.text += "[] 0 d 0.5 w 1 g 0.7843 G\n";
    canvas.Rectangle(box);
    canvas.content({}, "B")({0.251}, "g");
    text.Show(canvas.content, label, size, box.x0 + 3, box.y0 + 2 + 0.22 * size);
    canvas.resources = text.Resources();
    // The border is 0.5 wide, and half of it lies outside the box.
    canvas.Cover(toPage.Apply(Grown(box, 0.25)));
}

// False when the border is no cloud.
bool DrawCloud(AppearanceCanvas& canvas, const Pen& pen, std::span<const Point> outline) {
    const CloudPath cloud = CloudAround(outline, pen.border.cloudIntensity, pen.border.width);
    if (cloud.segments.empty()) return false;
    // The round join has to be set before the path starts, as PDF allows no such operator within
    // one.
    canvas.content({1}, "j");
    canvas.Cover(Grown(canvas.Cloud(cloud), pen.border.width / 2));
    return true;
}

// Points around an ellipse, a little closer than scallops would stand.
std::vector<Point> EllipseOutline(const Rect& r, const AnnotBorder& border) {
    constexpr int kFineSteps = 4096;
    const double spacing = 7 * border.cloudIntensity * ScallopGrowth(border.width);
    std::vector<Point> points;
    // Walks the ellipse in fine steps and keeps a point when it is far enough from the last one
    // kept, so the points are evenly spaced on flat ellipses too. Without a cloud there are no
    // points.
    for (int i = 0; border.cloudIntensity && i < kFineSteps; ++i) {
        const double angle = 2 * std::numbers::pi * i / kFineSteps;
        const Point next{r.x0 + r.Width() * (1 + std::cos(angle)) / 2, r.y0 + r.Height() * (1 + std::sin(angle)) / 2};
        const auto isApart = [&](Point other, double least) {
            return std::hypot(next.x - other.x, next.y - other.y) >= least;
        };
        // In the last quarter a point close to the first is left out, to avoid a tiny last gap:
        // with a spacing of 14, none is placed within 7 of the start. The test of the step also
        // keeps front() from being called while there are no points.
        const bool isClosing = i > kFineSteps * 3 / 4 && !isApart(points.front(), spacing / 2);
        if (points.empty() || (isApart(points.back(), spacing) && !isClosing)) points.push_back(next);
    }
    return points;
}

void DrawInBox(AppearanceCanvas& canvas, bool isRound) {
    const Rect box = AnnotInnerRect(canvas.source, canvas.dict);
    if (const Pen pen(canvas, true); pen) {
        // The stroke is centred on its path, so the path is drawn in by half the width: a width of
        // 4 moves each side in by 2. A width of 20 in a box of 10 by 40 counts as 10, so the box
        // shrinks to a line and does not turn inside out.
        const Rect r = Grown(box, -std::min({pen.border.width, box.Width(), box.Height()}) / 2);
        const std::vector<Point> outline =
            isRound ? EllipseOutline(r, pen.border)
                    : std::vector<Point>{{r.x0, r.y0}, {r.x1, r.y0}, {r.x1, r.y1}, {r.x0, r.y1}};
        if (!DrawCloud(canvas, pen, outline)) isRound ? canvas.Ellipse(r) : canvas.Rectangle(r);
        canvas.content({}, pen.Closing());
    }
    // The label is drawn even when the shape itself has neither stroke nor fill.
    DrawLabel(canvas, Middle({box.x0, box.y0}, {box.x1, box.y1}));
}

// Shapes through points have room around them for a line ending, whether they have one or not.
void AddMargin(AppearanceCanvas& canvas, const Pen& pen) {
    // Something must have been covered before, or there are no bounds to read. They are copied
    // first, since Cover changes them. Space for an ending is only asked for as room, while half
    // the stroke's width counts as drawn.
    const Rect line = *canvas.bounds;
    canvas.MakeRoom(Grown(line, (pen.border.width + LineEndingSize(pen.border.width)) / 2));
    canvas.Cover(Grown(line, pen.border.width / 2));
}

// The box around a line of some width that ends at its last points.
Rect BoxAroundStroke(std::span<const Point> points, double width) {
    Rect box = BoxAround(points);
    if (box.Width() == 0 && box.Height() == 0) return Grown(box, width / 2);  // a dot
    for (size_t i = 1; i < points.size(); ++i) {
        const Point a = points[i - 1], b = points[i];
        const double length = std::hypot(b.x - a.x, b.y - a.y);
        // A repeated point has no direction and would divide by zero.
        if (length == 0) continue;
        // Widens the box across the segment only, as the line ends flat. A segment from (0, 0) to
        // (10, 0) with width 2 gives 0 and 1, so the box runs from x 0 to 10 and from y -1 to 1.
        const double aside = std::abs(b.y - a.y) / length * width / 2, up = std::abs(b.x - a.x) / length * width / 2;
        const Rect side = BoxAround(std::array{a, b});
        box = box.United({side.x0 - aside, side.y0 - up, side.x1 + aside, side.y1 + up});
    }
    return box;
}

void DrawEndings(AppearanceCanvas& canvas, const Pen& pen, std::span<const Point> line) {
    const auto [start, end] = ReadLineEndings(canvas.source, canvas.dict);
    // A double click leaves the last point twice.
    const auto next = std::ranges::find_if(line, [&](Point p) { return p != line.front(); });
    // An ending points away from the nearest point that differs from it. If all points are the
    // same there is no direction, and no ending is drawn.
    const auto before = std::find_if(line.rbegin(), line.rend(), [&](Point p) { return p != line.back(); });
    if (next == line.end()) return;
    canvas.Ending(line.front(), *next, start, pen.border.width, pen.fills);
    canvas.Ending(line.back(), *before, end, pen.border.width, pen.fills);
}

// Writes the caption of a line that runs along the x axis of `toPage`, with its middle at the origin. Gives half the
// width of the gap that the line leaves for it.
double DrawCaption(AppearanceCanvas& canvas, const Matrix& toPage) {
    constexpr double kUsualSize = 9;
    if (!GetBoolOr(canvas.source.ResolveKey(canvas.dict, "Cap"), false)) return 0;
    const std::u16string caption = ResultOf(canvas);
    if (caption.empty()) return 0;
    const double own = canvas.source.RealKey(canvas.dict, kCaptionSizeKey, 0), size = own > 0 ? own : kUsualSize;
    const bool isOnTop = canvas.source.NameKey(canvas.dict, "CP") == "Top";
    const std::vector<Point> offsets = canvas.Points("CO");
    const Point offset = offsets.empty() ? Point{} : offsets[0];
    AppearanceText text = canvas.Text("Helv", caption);
    const double width = text.Width(caption, size);
    // The baseline lies above the line for a caption on top, and otherwise a little below it so
    // that the letters straddle it. At size 10 that is 4 up or 2.57 down, plus the offset from
    // /CO.
    const Point origin{offset.x - width / 2, offset.y + (isOnTop ? 0.4 : -0.257) * size};
    // The caption is written before the line, so its colour and matrix have to be undone for what
    // follows.
    canvas.content({}, "q").text += canvas.Color("C", false, kBlack);
    canvas.Transform(toPage);
    text.Show(canvas.content, caption, size, origin.x, origin.y);
    canvas.content({}, "Q");
    canvas.resources = text.Resources();
    canvas.Cover(toPage.Apply(Rect{origin.x, origin.y - 0.25 * size, origin.x + width, origin.y + size}));
    // A caption 40 wide asks for 21 on each side of the middle; one on top leaves the line whole.
    return isOnTop ? 0 : width / 2 + 1;
}

}  // namespace

void DrawSquare(AppearanceCanvas& canvas) {
    DrawInBox(canvas, false);
}

void DrawCircle(AppearanceCanvas& canvas) {
    DrawInBox(canvas, true);
}

void DrawPolygon(AppearanceCanvas& canvas) {
    const std::vector<Point> corners = canvas.Points("Vertices");
    if (corners.size() < 2) return;
    const Pen pen(canvas, true);
    canvas.Cover(BoxAround(corners));
    // The margin comes right after the corners are covered and is thus measured from them alone,
    // before a cloud or a label adds to the bounds. It is there even when nothing is painted.
    AddMargin(canvas, pen);
    if (!pen) return;
    if (!DrawCloud(canvas, pen, corners)) canvas.Lines(corners);
    canvas.content({}, pen.Closing());
    const auto count = static_cast<double>(corners.size());
    Point mean;
    // The label stands at the average of the corners, which is not the centre of the area.
    for (const Point& corner : corners) mean = {mean.x + corner.x / count, mean.y + corner.y / count};
    DrawLabel(canvas, mean);
}

void DrawPolyLine(AppearanceCanvas& canvas) {
    const std::vector<Point> points = canvas.Points("Vertices");
    if (points.size() < 2) return;
    const Pen pen(canvas, false);
    canvas.Cover(BoxAround(points));
    if (pen) {
        canvas.Lines(points);
        canvas.content({}, "S");
        DrawEndings(canvas, pen, points);
    }
    const Point middle = points[points.size() / 2];
    // The label is lifted by its own size from the middle point, in the direction that is up for
    // the reader. Of two points the middle one is the second.
    const Point up = Rotation(UprightOf(canvas)).ApplyVector({0, canvas.source.RealKey(canvas.dict, kLabelSizeKey, 0)});
    DrawLabel(canvas, {middle.x + up.x, middle.y + up.y});
    AddMargin(canvas, pen);
}

void DrawLine(AppearanceCanvas& canvas) {
    const std::vector<Point> ends = canvas.Points("L");
    if (ends.size() < 2) return;
    const double angle = std::atan2(ends[1].y - ends[0].y, ends[1].x - ends[0].x) * kDegrees;
    const double half = std::hypot(ends[1].x - ends[0].x, ends[1].y - ends[0].y) / 2;
    const double leader = canvas.source.RealKey(canvas.dict, "LL", 0), side = leader < 0 ? -1 : 1;
    // The offset /LLO adds to the leader's length on the same side: /LL 20 and /LLO 5 shift the
    // line by 25, and /LL -20 by -25.
    const double shift = leader == 0 ? 0 : leader + side * canvas.source.RealKey(canvas.dict, "LLO", 0);
    const Point between = Middle(ends[0], ends[1]);
    // From here on the line that is drawn runs along the x axis.
    const Matrix toPage = Matrix::Translate(0, shift) * Rotation(angle) * Matrix::Translate(between.x, between.y);
    const auto at = [&](double x, double y = 0) { return toPage.Apply(Point{x, y}); };
    const Point line[] = {at(-half), at(half)};
    // Leaders move the line away from the points in /L, so both places are covered.
    canvas.Cover(BoxAround(line).United(BoxAround({ends.data(), 2})));

    // The caption goes first because the line needs its gap. The limit keeps the two parts of a
    // short line from running past its ends.
    const double gap = std::min(DrawCaption(canvas, toPage), half);
    const Pen pen(canvas, false);
    if (pen) {
        gap > 0 ? canvas.Lines({line[0], at(-gap)}) : canvas.Lines(line);
        if (gap > 0) canvas.Lines({at(gap), line[1]});
        canvas.content({}, "S");
        const double extension = side * canvas.source.RealKey(canvas.dict, "LLE", 0);
        for (const double x : {-half, half}) {
            if (leader == 0) break;
            // In the line's own axes, with /LL 20, /LLO 5 and /LLE 3, the end point lies at -25.
            // The leader starts at -20, leaving the offset of 5 free, and runs to 3 beyond the
            // line.
            const Point leaderLine[] = {at(x, -leader), at(x, extension)};
            canvas.content({}, "[] 0 d");
            canvas.Lines(leaderLine);
            canvas.content({}, "S");
            canvas.Cover(BoxAround(leaderLine));
        }
        DrawEndings(canvas, pen, line);
    }
    // A label that would hide a short line stands on the side without leaders or ticks.
    const double ending = LineEndingSize(pen.border.width);
    const Point aside = toPage.ApplyVector({0, -side * (ending / 2 + 1)});
    // The upright angle is taken off here because DrawLabel adds it again. The label has the
    // length between the two endings as its room; when it is wider it moves to the side.
    DrawLabel(canvas, at(0), ReadableAngle(angle - UprightOf(canvas)), 2 * (half - ending), aside);
    AddMargin(canvas, pen);
}

void DrawInk(AppearanceCanvas& canvas) {
    constexpr double kNeededShare = 0.75;  // a curve through the points passes inside of their corners
    const Pen pen(canvas, false);
    // The round caps also make dots visible, since a line of no length shows nothing with flat
    // ends.
    if (pen) canvas.content({1}, "J")({1}, "j");
    const IPtr<IPdfArray> strokes = canvas.source.ResolveKeyArray(canvas.dict, "InkList");
    for (uint32_t i = 0; strokes && i < strokes->Size(); ++i) {
        std::vector<Point> points = PointsOf(canvas.source, strokes->Get(i));
        if (points.empty()) continue;
        if (points.size() == 1) points.push_back(points[0]);  // a dot
        // The full width with a unit around it is only asked for as room. What counts as covered
        // is narrower: a width of 4 covers 1.5 on each side, so RectFit::Keep leaves a rectangle
        // that was fitted to a smooth curve.
        canvas.MakeRoom(Grown(BoxAround(points), pen.border.width / 2 + 1));
        canvas.Cover(BoxAroundStroke(points, kNeededShare * pen.border.width));
        if (!pen) continue;
        canvas.Lines(points);
        canvas.content({}, "S");
    }
}

}  // namespace tavro
