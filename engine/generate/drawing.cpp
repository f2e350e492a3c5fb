/*
 * Writes PDF operators for colours, line styles, transformations and paths into the content of the
 * open template or page. Calls that draw go through Drawn or OnOpenPath, which fetch the target
 * and answer false when there is none. Paths are built in steps: pathOpen is set by MoveTo, needed
 * by LineTo, CurveTo and PaintPath, and settled by Paint. The fill colour, the matrix and the
 * stack of saved states are tracked beside the text and must change together with the operators
 * that are written.
 */
#include "engine/generate/drawing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include "engine/document/records/drawing_state.h"
#include "engine/generate/color_spaces.h"
#include "engine/generate/content_builder.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

// Fetches the target anew for each call, because the open page or template may have changed in
// between. True means that there was a target, not that `draw` succeeded.
template <class Draw>
bool Drawn(TTavroPdfDoc& doc, Draw draw) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (target) draw(*target);
    return target.has_value();
}

// Segments and painting operators are valid only after a path has begun, so without one nothing is
// drawn and the result is false.
template <class Draw>
bool OnOpenPath(TTavroPdfDoc& doc, Draw draw) {
    std::optional<ContentBuilder> target = CurrentContentBuilder(doc);
    if (!target || !target->content.pathOpen) return false;
    draw(*target);
    return true;
}

// The code is an index into the table: 4 closes the path and strokes it. Any code outside the
// table, such as -1 or 12, gives "n", which drops the path unpainted.
void Paint(ContentStreamWriter& content, int32_t code) {
    constexpr std::array<std::string_view, 12> kOperators{"f",  "S",  "B",  "h\nf", "h\nS", "h\nB",
                                                          "f*", "B*", "f*", "B*",   "",     "h"};
    const bool isKnown = code >= 0 && static_cast<size_t>(code) < kOperators.size();
    const std::string_view op = isKnown ? kOperators[static_cast<size_t>(code)] : "n";
    if (!op.empty()) content({}, op);
    // Codes 10 and 11 paint nothing, so the path goes on and further segments may follow.
    content.pathOpen = code == 10 || code == 11;
}

// A rectangle with a quarter of an ellipse at each corner.
void AddRoundedBox(ContentStreamWriter& content, const Rect& box, double rx, double ry) {
    constexpr double kArc = 0.5522847498307936;  // 4 (sqrt 2 - 1) / 3
    // A radius beyond half the side would make the corners overlap. The clamp needs a box whose
    // sizes are not negative, as BoxAt gives it.
    rx = std::clamp(std::abs(rx), 0.0, box.Width() / 2);
    ry = std::clamp(std::abs(ry), 0.0, box.Height() / 2);
    // The distance of the control points from the corner: a radius of 10 gives about 4.48.
    const double kx = rx * (1 - kArc), ky = ry * (1 - kArc);
    const auto [x0, y0, x1, y1] = box;
    // An ellipse has no straight edges, and an empty one would get joins of its own.
    const bool hasLevel = box.Width() > 2 * rx, hasUpright = box.Height() > 2 * ry;
    // Runs counterclockwise in the content's coordinates, from the left end of the lower edge.
    content({x0 + rx, y0}, "m");
    if (hasLevel) content({x1 - rx, y0}, "l");
    content({x1 - kx, y0, x1, y0 + ky, x1, y0 + ry}, "c");
    if (hasUpright) content({x1, y1 - ry}, "l");
    content({x1, y1 - ky, x1 - kx, y1, x1 - rx, y1}, "c");
    if (hasLevel) content({x0 + rx, y1}, "l");
    content({x0 + kx, y1, x0, y1 - ky, x0, y1 - ry}, "c");
    if (hasUpright) content({x0, y0 + ry}, "l");
    content({x0, y0 + ky, x0 + kx, y0, x0 + rx, y0}, "c")({}, "h");
}

// Reads numbers parted by spaces, tabs or commas, with or without brackets: "[3 2]" and "3,2" both
// give 3 and 2. Null means a bad number, whereas an empty pattern gives an empty list, which is a
// solid line.
std::optional<std::vector<float>> ReadDashPattern(std::string_view pattern) {
    constexpr std::string_view kBlanks = " \t,";
    // Both brackets present means at least two characters, so the length cannot wrap around.
    if (pattern.starts_with('[') && pattern.ends_with(']')) pattern = pattern.substr(1, pattern.size() - 2);
    std::vector<float> lengths;
    while (true) {
        // When only blanks are left the search gives npos, and the minimum turns that into the
        // whole rest.
        pattern.remove_prefix(std::min(pattern.find_first_not_of(kBlanks), pattern.size()));
        if (pattern.empty()) return lengths;
        std::string_view number = pattern.substr(0, pattern.find_first_of(kBlanks));
        pattern.remove_prefix(number.size());
        if (number.starts_with('+')) number.remove_prefix(1);
        const std::optional<double> length = base::ParseReal(number);
        // Written as a negation so that NaN is refused along with negative lengths.
        if (!length || !(*length >= 0)) return std::nullopt;
        lengths.push_back(static_cast<float>(*length));
    }
}

}  // namespace

// Any mode other than CMYK and gray is written as RGB. The operator has to fit the number of
// components that DeviceComponents gives for the same mode.
void WriteColorOperator(ContentStreamWriter& content, bool fill, int32_t colorMode, int32_t color) {
    const char* const op = colorMode == kColorCmyk   ? (fill ? "k" : "K")
                           : colorMode == kColorGray ? (fill ? "g" : "G")
                                                     : (fill ? "rg" : "RG");
    content(DeviceComponents(colorMode, color), op);
}

bool SetFillColor(TTavroPdfDoc& doc, int32_t color) {
    return Drawn(doc, [&](ContentBuilder& target) {
        // The fill colour is kept in the state as well as written, so it takes part in saving and
        // restoring; SetStrokeColor only writes.
        target.content.state.fillColor = color;
        target.content.state.fillColorMode = doc.drawing->fillColorMode;
        WriteColor(doc, target, true, doc.drawing->fillColorMode, color);
    });
}

bool SetStrokeColor(TTavroPdfDoc& doc, int32_t color) {
    return Drawn(doc,
                 [&](ContentBuilder& target) { WriteColor(doc, target, false, doc.drawing->strokeColorMode, color); });
}

bool SetLineWidth(TTavroPdfDoc& doc, double width) {
    return Drawn(doc, [&](ContentBuilder& target) { target.content({width}, "w"); });
}

bool SetLineCap(TTavroPdfDoc& doc, int32_t cap) {
    return Drawn(doc, [&](ContentBuilder& target) { target.content({static_cast<double>(cap)}, "J"); });
}

bool SetLineJoin(TTavroPdfDoc& doc, int32_t join) {
    return Drawn(doc, [&](ContentBuilder& target) { target.content({static_cast<double>(join)}, "j"); });
}

bool SetMiterLimit(TTavroPdfDoc& doc, double limit) {
    return Drawn(doc, [&](ContentBuilder& target) { target.content({limit}, "M"); });
}

bool SetDashArray(TTavroPdfDoc& doc, std::span<const float> lengths, double phase) {
    return Drawn(doc, [&](ContentBuilder& target) {
        // The array goes straight into the text, ahead of the phase and the operator: lengths 3
        // and 2 become "[3 2 ] ".
        std::string& text = target.content.text;
        text += "[";
        for (const float length : lengths) text += base::FormatShortest(length) + " ";
        text += "] ";
        target.content({phase}, "d");
    });
}

bool SetLineDashPattern(TTavroPdfDoc& doc, std::string_view pattern, double phase) {
    constexpr int32_t kInvalidValue = 15;
    constexpr uint32_t kFlags = 0x8000000;
    const std::optional<std::vector<float>> lengths = ReadDashPattern(pattern);
    // The pattern is read before a target is looked for, so a bad one is reported even when no
    // page is open.
    if (!lengths) doc.messages.ReportMessage(kInvalidValue, kFlags, "SetLineDashPattern: Invalid value!");
    return lengths && SetDashArray(doc, *lengths, phase);
}

bool SaveGraphicsState(TTavroPdfDoc& doc) {
    return Drawn(doc, [](ContentBuilder& target) {
        target.content({}, "q");
        // Mirrors the q just written, so that RestoreGraphicsState can bring back the same values.
        target.content.saved.push_back(target.content.state);
    });
}

bool RestoreGraphicsState(TTavroPdfDoc& doc) {
    return Drawn(doc, [](ContentBuilder& target) {
        ContentStreamWriter& content = target.content;
        content({}, "Q");
        // back() and pop_back() need an entry; without one the tracked state stays as it is.
        if (content.saved.empty()) return;
        content.state = content.saved.back();
        content.saved.pop_back();
    });
}

bool ConcatTransform(TTavroPdfDoc& doc, const Matrix& matrix) {
    return Drawn(doc, [&](ContentBuilder& target) {
        target.Concat(target.InContent(matrix));
        // The new matrix goes on the left, as "cm" does it: after scaling by 2, a shift of 10
        // moves things by 20.
        target.content.state.matrix = target.InContent(matrix) * target.content.state.matrix;
    });
}

bool TranslateCoords(TTavroPdfDoc& doc, double dx, double dy) {
    return ConcatTransform(doc, Matrix::Translate(dx, dy));
}

bool ScaleCoords(TTavroPdfDoc& doc, double sx, double sy) {
    return ConcatTransform(doc, Matrix::Scale(sx, sy));
}

bool RotateCoords(TTavroPdfDoc& doc, double degrees, double x, double y) {
    const double angle = degrees * std::numbers::pi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    // Moves the point to the origin, turns, and moves it back, so x and y stay where they are.
    // Positive angles turn from the x axis towards the y axis, which is clockwise on the page when
    // y runs down.
    const Matrix turn = Matrix::Translate(-x, -y) * Matrix{cosine, sine, -sine, cosine, 0, 0} * Matrix::Translate(x, y);
    return ConcatTransform(doc, turn);
}

bool MoveTo(TTavroPdfDoc& doc, double x, double y) {
    return Drawn(doc, [&](ContentBuilder& target) {
        const Point p = target.At(x, y);
        target.content({p.x, p.y}, "m");
        // Opens the way for LineTo, CurveTo and PaintPath.
        target.content.pathOpen = true;
    });
}

bool LineTo(TTavroPdfDoc& doc, double x, double y) {
    return OnOpenPath(doc, [&](ContentBuilder& target) {
        const Point p = target.At(x, y);
        target.content({p.x, p.y}, "l");
    });
}

bool CurveTo(TTavroPdfDoc& doc, double x1, double y1, double x2, double y2, double x3, double y3) {
    return OnOpenPath(doc, [&](ContentBuilder& target) {
        const Point a = target.At(x1, y1), b = target.At(x2, y2), c = target.At(x3, y3);
        target.content({a.x, a.y, b.x, b.y, c.x, c.y}, "c");
    });
}

bool StrokePath(TTavroPdfDoc& doc) {
    return PaintPath(doc, 1);
}

bool PaintPath(TTavroPdfDoc& doc, int32_t paintingCode) {
    return OnOpenPath(doc, [&](ContentBuilder& target) { Paint(target.content, paintingCode); });
}

bool DrawRectangle(TTavroPdfDoc& doc, double x, double y, double width, double height, int32_t paintingCode) {
    return Drawn(doc, [&](ContentBuilder& target) {
        const Rect box = target.BoxAt(x, y, width, height);
        // "re" adds a whole subpath, so no MoveTo is needed. A path that is still open is painted
        // together with the rectangle.
        target.content({box.x0, box.y0, box.Width(), box.Height()}, "re");
        Paint(target.content, paintingCode);
    });
}

bool RoundRect(TTavroPdfDoc& doc, double x, double y, double width, double height, double rx, double ry,
               int32_t paintingCode) {
    return Drawn(doc, [&](ContentBuilder& target) {
        // BoxAt has already put the corners in order, so negative sizes are fine here.
        AddRoundedBox(target.content, target.BoxAt(x, y, width, height), rx, ry);
        Paint(target.content, paintingCode);
    });
}

bool Ellipse(TTavroPdfDoc& doc, double x, double y, double width, double height, int32_t paintingCode) {
    // Radii of half the box let the four corners meet, which leaves no straight edges between
    // them.
    return RoundRect(doc, x, y, width, height, std::abs(width) / 2, std::abs(height) / 2, paintingCode);
}

}  // namespace tavro
