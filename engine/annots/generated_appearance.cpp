/*
 * Writes a content stream from an annotation's own entries and wraps it in a form.
 * GenerateShapeAppearance finds the subtype in kShapeKinds and calls the ShapeWriter method that
 * the row points to; that method appends operators to `content`. Shapes start with BeginShape,
 * which writes colours, width and dashes and sets the members that Painting, StrokeWithEnds and
 * DrawEnd read afterwards. Marks on text go without it: they take their colour and their quads
 * directly. Opacity and blend mode come last, as a graphics state in front of the finished
 * content.
 */
#include "engine/annots/generated_appearance.h"

#include <algorithm>
#include <array>
#include <span>

#include "engine/generate/templates.h"

namespace tavro {

namespace {

// Writes the content of one annotation. Its drawing functions give false when there is nothing to see.
class ShapeWriter {
  public:
    ShapeWriter(const ObjectSource& source, const IPtr<IPdfDict>& annotation, const Rect& rect)
        : source_(source), annotation_(annotation), rect_(rect) {}

    bool Square() {
        if (!BeginShape()) return false;
        content({inner_.x0, inner_.y0, inner_.Width(), inner_.Height()}, "re")({}, Painting());
        return true;
    }
    // AddEllipse closes its own path, so painting can follow at once.
    bool Circle() {
        if (!BeginShape()) return false;
        AddEllipse(inner_);
        content({}, Painting());
        return true;
    }
    // Fewer than two points give false. The colours already in `content` do no harm then, as the
    // caller drops the whole writer.
    bool Polygon() {
        if (!BeginShape() || !AddLines(Numbers("Vertices"))) return false;
        content({}, "h")({}, Painting());
        return true;
    }
    bool PolyLine() { return BeginShape() && StrokeWithEnds(Numbers("Vertices")); }
    bool Line() {
        std::vector<double> line = Numbers("L");
        // StrokeWithEnds takes the last pair of numbers for the far end, so anything behind the
        // second point has to go. An array that is too short stays short, and AddLines refuses it.
        line.resize(std::min<size_t>(line.size(), 4));
        return BeginShape() && strokes_ && StrokeWithEnds(line);
    }
    bool Ink() {
        if (!BeginShape() || !strokes_) return false;
        // Round caps and round joins, for the strokes of a pen.
        content({1}, "J")({1}, "j");
        const IPtr<IPdfArray> strokes = source_.ResolveKeyArray(annotation_, "InkList");
        bool any = false;
        for (uint32_t i = 0; strokes && i < strokes->Size(); ++i) {
            // A stroke with fewer than two points is passed over; the others are still drawn, each
            // with its own "S".
            if (!AddLines(source_.Numbers(strokes->Get(i)))) continue;
            content({}, "S");
            any = true;
        }
        return any;
    }

    // Needs a colour of its own, since without one the fill would come out in the default black.
    // The table gives this kind the blend mode Multiply, so that the text beneath stays readable.
    bool Highlight() {
        const std::string color = AnnotColorOperator(source_, annotation_, "C", false);
        if (color.empty()) return false;
        content.text += color;
        for (const Quad& quad : Quads()) {
            AddLines({quad.At(0, 0), quad.At(1, 0), quad.At(1, 1), quad.At(0, 1)});
        }
        // One fill paints the quads together. It closes open subpaths itself, so four corners
        // without an "h" are enough.
        content({}, "f");
        return true;
    }
    // The levels count from the bottom edge of the text: 0.08 runs just above it, 0.45 a little
    // below the middle. The wavy line swings between 0.04 and 0.16.
    bool Underline() { return MarkLines(0.08, false); }
    bool StrikeOut() { return MarkLines(0.45, false); }
    bool Squiggly() { return MarkLines(0.04, true); }

    ContentStreamWriter content;

  private:
    // A piece of a line of text.
    struct Quad {
        // A corner and the two edges that leave it. At() maps the unit square to the page: (0, 0)
        // is the corner itself, (1, 0) the end of `along`, (1, 1) the corner opposite. DrawEnd
        // uses the same arithmetic with values below 0 and above 1.
        Point origin, along, up;
        Point At(double x, double y) const {
            return {origin.x + along.x * x + up.x * y, origin.y + along.y * x + up.y * y};
        }
    };

    std::vector<double> Numbers(const char* key) const { return source_.Numbers(source_.ResolveKey(annotation_, key)); }
    // Only to be asked after BeginShape returned true: then at least one of the two flags is set,
    // and "S" really means a stroke.
    std::string_view Painting() const { return strokes_ && fills_ ? "B" : fills_ ? "f" : "S"; }

    // Has to run before anything is added to the path, because PDF allows no colour or width
    // operators between building a path and painting it. Gives false when neither a border nor an
    // interior is visible, or when the border leaves no room inside.
    bool BeginShape() {
        const std::string border = AnnotColorOperator(source_, annotation_, "C", true);
        const std::string interior = AnnotColorOperator(source_, annotation_, "IC", false);
        width_ = AnnotBorderWidth(source_, annotation_);
        strokes_ = !border.empty() && width_ > 0;
        fills_ = !interior.empty();
        content.text += interior;
        if (strokes_) {
            content.text += border;
            content({width_}, "w");
            SetDashes();
        }
        // A stroke spreads half its width to each side of the path. With a rectangle from 0 to 100
        // and a width of 4, the path runs from 2 to 98 and the ink ends exactly at the rectangle,
        // where the form would cut it off.
        const double inset = strokes_ ? width_ / 2 : 0;
        inner_ = {rect_.x0 + inset, rect_.y0 + inset, rect_.x1 - inset, rect_.y1 - inset};
        return (strokes_ || fills_) && !inner_.IsEmpty();
    }

    void SetDashes() {
        const IPtr<IPdfDict> style = source_.ResolveKeyDict(annotation_, "BS");
        if (source_.NameKey(style, "S") != "D") return;
        std::vector<double> dashes = source_.Numbers(source_.ResolveKey(style, "D"));
        // A dashed border without a pattern gets the standard's default of 3 on, 3 off.
        if (dashes.empty()) dashes = {3};
        // The writer puts numbers before their operator, so the bracket that opens the array is
        // added by hand and the one that closes it is part of the "operator".
        content.text += '[';
        content(dashes, "] 0 d");
    }

    // Four Bézier curves, from the leftmost point over the top, the right and the bottom back to
    // the start. With a radius of 10 each handle is about 5.52 long.
    void AddEllipse(const Rect& r) {
        const double cx = (r.x0 + r.x1) / 2, cy = (r.y0 + r.y1) / 2, rx = r.Width() / 2, ry = r.Height() / 2;
        constexpr double kArc = 0.5522847498307936;  // 4 (sqrt 2 - 1) / 3
        const double kx = rx * kArc, ky = ry * kArc;
        content({cx - rx, cy}, "m");
        content({cx - rx, cy + ky, cx - kx, cy + ry, cx, cy + ry}, "c");
        content({cx + kx, cy + ry, cx + rx, cy + ky, cx + rx, cy}, "c");
        content({cx + rx, cy - ky, cx + kx, cy - ry, cx, cy - ry}, "c");
        content({cx - kx, cy - ry, cx - rx, cy - ky, cx - rx, cy}, "c");
        content({}, "h");
    }

    void AddLines(std::initializer_list<Point> points) {
        // The first point is recognised by its address, not its value, so a later point at the
        // same place still gets an "l".
        for (const Point& p : points) content({p.x, p.y}, &p == points.begin() ? "m" : "l");
    }
    bool AddLines(const std::vector<double>& coordinates) {
        if (coordinates.size() < 4) return false;
        // An odd number at the end has no partner and is dropped: five numbers make two points.
        for (size_t i = 0; i + 1 < coordinates.size(); i += 2) {
            content({coordinates[i], coordinates[i + 1]}, i == 0 ? "m" : "l");
        }
        return true;
    }

    bool StrokeWithEnds(const std::vector<double>& c) {
        if (!AddLines(c)) return false;
        content({}, "S");
        if (const IPtr<IPdfArray> ends = source_.ResolveKeyArray(annotation_, "LE")) {
            // Index of the last complete point's x. Seven numbers give 7 / 2 * 2 - 2 = 4, the
            // third point, just where AddLines stopped.
            const size_t last = c.size() / 2 * 2 - 2;
            // The figures at the ends are drawn solid, even on a dashed line.
            content({}, "[] 0 d");
            DrawEnd(GetNameStr(source_.Resolve(ends->Get(0))), {c[0], c[1]}, {c[2], c[3]});
            DrawEnd(GetNameStr(source_.Resolve(ends->Get(1))), {c[last], c[last + 1]}, {c[last - 2], c[last - 1]});
        }
        return true;
    }

    // The figure at the end `tip` of a line that comes from `from`.
    void DrawEnd(std::string_view kind, Point tip, Point from) {
        // Makes `out` three line widths long, and at least 3 units for thin lines: a width of 2
        // gives 6, whatever the length of the line.
        const double scale = 3 * std::max(width_, 1.0) / std::hypot(tip.x - from.x, tip.y - from.y);
        // When both points coincide, the division by zero gives infinity. There is no direction
        // then, and so no figure.
        if (!std::isfinite(scale)) return;
        const Point out{(tip.x - from.x) * scale, (tip.y - from.y) * scale};
        // Here x counts outwards from the tip along the line and y to the left of it, both in
        // lengths of `out`.
        const Quad end{tip, out, {-out.y, out.x}};
        // The reversed arrows, whose names begin with R, have their barbs beyond the tip at +2;
        // the others have them behind it at -2.
        const double back = kind.starts_with('R') ? 2 : -2;
        if (kind.ends_with("Arrow")) {
            AddLines({end.At(back, 1), tip, end.At(back, -1)});
        } else if (kind == "Square") {
            AddLines({end.At(-1, -1), end.At(1, -1), end.At(1, 1), end.At(-1, 1)});
        } else if (kind == "Diamond") {
            AddLines({end.At(-1, 0), end.At(0, -1), end.At(1, 0), end.At(0, 1)});
        } else if (kind == "Circle") {
            // The length of `out`, so the circle is as large as the square's half side.
            const double radius = std::hypot(out.x, out.y);
            AddEllipse({tip.x - radius, tip.y - radius, tip.x + radius, tip.y + radius});
        } else if (kind == "Butt" || kind == "Slash") {
            // A butt crosses the line at a right angle from (0, 1) to (0, -1), a slash at a slant
            // from (0.5, 1) to (-0.5, -1).
            const double lean = kind == "Slash" ? 0.5 : 0;
            AddLines({end.At(lean, 1), end.At(-lean, -1)});
        } else {
            return;
        }
        // An open arrow must not be closed, or a third side would join its barbs. "b" closes,
        // fills and strokes; "s" closes and strokes.
        content({}, kind.ends_with("OpenArrow") ? "S" : fills_ ? "b" : "s");
    }

    std::vector<Quad> Quads() const {
        const std::vector<double> c = Numbers("QuadPoints");
        std::vector<Quad> quads;
        // Eight numbers make a quad; an incomplete group at the end is left out.
        for (size_t i = 0; i + 8 <= c.size(); i += 8) {
            const auto from = [&](size_t a, size_t b) {
                return Point{c[i + b] - c[i + a], c[i + b + 1] - c[i + a + 1]};
            };
            // Nearly all files give the top edge and then the bottom edge; the standard goes around from the bottom.
            const Point first = from(0, 2), second = from(4, 6);
            // Compares the directions of the first and the second pair of points. Left to right in
            // both gives a positive product: two parallel edges, the bottom one second. Going
            // around, the second edge runs back and the product is negative. Either way the quad
            // starts at a bottom corner with `up` towards the top.
            const bool goesAround = first.x * second.x + first.y * second.y < 0;
            quads.push_back(goesAround ? Quad{{c[i], c[i + 1]}, first, from(0, 6)}
                                       : Quad{{c[i + 4], c[i + 5]}, second, from(4, 0)});
        }
        // Without usable quads the whole rectangle counts as one piece of text.
        if (quads.empty()) quads.push_back({{rect_.x0, rect_.y0}, {rect_.Width(), 0}, {0, rect_.Height()}});
        return quads;
    }

    // `level` is the share of the text's height at which the line runs.
    bool MarkLines(double level, bool isWavy) {
        content.text += AnnotColorOperator(source_, annotation_, "C", true);
        for (const Quad& quad : Quads()) {
            const double height = std::hypot(quad.up.x, quad.up.y), length = std::hypot(quad.along.x, quad.along.y);
            // Written so that NaN is passed over too; the next step divides by the height.
            if (!(height > 0 && length > 0)) continue;
            // Six pieces for each text height of length: 100 long and 10 high gives 60. The upper
            // bound keeps a very long and flat quad from flooding the stream.
            const int pieces = isWavy ? static_cast<int>(std::clamp(length / height * 6, 1.0, 2000.0)) : 1;
            content({height / 16}, "w");
            for (int i = 0; i <= pieces; ++i) {
                // Every odd point lies 0.12 of the height further up, which makes the zigzag. The
                // factor 1.0 keeps the division from being one of integers.
                const Point p = quad.At(1.0 * i / pieces, isWavy && i % 2 ? level + 0.12 : level);
                content({p.x, p.y}, i ? "l" : "m");
            }
            content({}, "S");
        }
        return true;
    }

    // References, so the caller's source and annotation have to outlive the writer.
    const ObjectSource& source_;
    const IPtr<IPdfDict>& annotation_;
    const Rect rect_;
    // This and the members below are set by BeginShape. The rectangle is that of the path, not of
    // the ink.
    Rect inner_;
    double width_ = 0;
    bool strokes_ = false, fills_ = false;
};

// What a subtype needs to be drawn: its method, and how its form mixes with the page.
struct ShapeKind {
    std::string_view subtype;
    bool (ShapeWriter::*draw)();
    const char* blendMode = "Normal";
};
// IsShape and GenerateShapeAppearance both read this table, so a new row makes a kind known to
// both.
constexpr ShapeKind kShapeKinds[] = {{"Square", &ShapeWriter::Square},
                                     {"Circle", &ShapeWriter::Circle},
                                     {"Line", &ShapeWriter::Line},
                                     {"Ink", &ShapeWriter::Ink},
                                     {"Polygon", &ShapeWriter::Polygon},
                                     {"PolyLine", &ShapeWriter::PolyLine},
                                     {"Highlight", &ShapeWriter::Highlight, "Multiply"},
                                     {"Underline", &ShapeWriter::Underline},
                                     {"StrikeOut", &ShapeWriter::StrikeOut},
                                     {"Squiggly", &ShapeWriter::Squiggly}};

}  // namespace

std::string AnnotColorOperator(const ObjectSource& source, const IPtr<IPdfDict>& dict, const char* key, bool stroking) {
    // The number of components is the index: 1 is gray, 3 RGB, 4 CMYK. The empty names at 0 and 2
    // stand for counts that set no colour.
    constexpr std::array<std::string_view, 5> kFilling = {"", "g", "", "rg", "k"}, kStroking = {"", "G", "", "RG", "K"};
    const std::vector<double> color = source.Numbers(source.ResolveKey(dict, key));
    if (color.size() >= kFilling.size() || kFilling[color.size()].empty()) return {};
    return ContentStreamWriter()(color, (stroking ? kStroking : kFilling)[color.size()]).text;
}

// /BS goes before the older /Border, whose third number is the width: [0 0 3] gives 3. Without
// either it is the standard's default of 1. Negative widths become 0, which means no border.
double AnnotBorderWidth(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    if (const IPtr<IPdfDict> style = source.ResolveKeyDict(annotation, "BS"); style && style->Has("W")) {
        return std::max(0.0, source.RealKey(style, "W", 0));
    }
    const std::vector<double> border = source.Numbers(source.ResolveKey(annotation, "Border"));
    return border.size() >= 3 ? std::max(0.0, border[2]) : 1;
}

std::optional<Rect> AnnotRect(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const std::vector<double> corners = source.Numbers(source.ResolveKey(annotation, "Rect"));
    if (corners.size() < 4) return {};
    // A file may name any two opposite corners, in any order.
    return Rect{corners[0], corners[1], corners[2], corners[3]}.Normalised();
}

bool IsShape(std::string_view subtype) {
    return std::ranges::count(kShapeKinds, subtype, &ShapeKind::subtype) != 0;
}

IPtr<IPdfStreamObj> GenerateShapeAppearance(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    const auto kind = std::ranges::find(kShapeKinds, source.NameKey(annotation, "Subtype"), &ShapeKind::subtype);
    const std::optional<Rect> rect = AnnotRect(source, annotation);
    // Has to come before `kind` is used, which points behind the table for an unknown subtype.
    if (kind == std::end(kShapeKinds) || !rect || rect->IsEmpty()) return {};
    ShapeWriter shape(source, annotation, *rect);
    if (!(shape.*kind->draw)()) return {};

    const IPtr<IPdfDict> resources = NewPdfDict();
    const double opacity = std::clamp(source.RealKey(annotation, "CA", 1), 0.0, 1.0);
    // The plain case needs no graphics state. The string_view makes this compare the characters
    // instead of two pointers.
    if (opacity == 1 && kind->blendMode == std::string_view("Normal")) {
        return NewFormXObject(shape.content.text, *rect, resources);
    }
    const IPtr<IPdfDict> state = NewPdfDict(), states = NewPdfDict();
    // "ca" is for fills and "CA" for strokes; a shape may have both.
    state->Set("ca", NewPdfReal(opacity));
    state->Set("CA", NewPdfReal(opacity));
    state->Set("BM", NewPdfName(kind->blendMode));
    states->Set("State", state);
    resources->Set("ExtGState", states);
    // "State" has to be the name used in the resources above. It stands first so that it holds for
    // all that follows.
    return NewFormXObject("/State gs\n" + shape.content.text, *rect, resources);
}

}  // namespace tavro
