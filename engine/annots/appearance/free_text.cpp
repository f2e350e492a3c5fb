/*
 * Draws a free text annotation: the callout line first, then the frame, then the text. The callout
 * goes in before the canvas is transformed; frame and text come after it, measured from the lower
 * left corner of the box. DrawCalloutLine and DrawFrame keep their colours and pens between q and
 * Q, so neither leaks into the next step. The clip is set last and holds for the text alone.
 */
#include <algorithm>

#include "engine/annots/appearance/canvas.h"
#include "engine/annots/appearance/free_text_layout.h"
#include "engine/annots/free_text_entries.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

void SetColor(AppearanceCanvas& canvas, int32_t color, bool stroking) {
    canvas.content.text += ColorOperation(ColorComponents(color), stroking);
}

void SetBorderLine(AppearanceCanvas& canvas, const TFreeTextStyle& style) {
    SetColor(canvas, style.borderColor, true);
    canvas.SetLine(style.borderWidth, std::vector<double>(style.dashes.begin(), style.dashes.end()));
}

// The style is taken by value because a callout without a border colour borrows the text's colour
// and a solid line, which must not reach the frame.
void DrawCalloutLine(AppearanceCanvas& canvas, TFreeTextStyle style) {
    const std::vector<Point> line = canvas.Points("CL");
    if (line.size() < 2) return;
    if (style.borderColor == kNoColor) {
        style.borderColor = style.color;
        style.dashes.clear();
    }
    canvas.content({}, "q");
    SetBorderLine(canvas, style);
    SetColor(canvas, style.borderColor, false);
    canvas.content({3}, "M");
    canvas.Lines(line);
    canvas.content({}, "S");
    canvas.Cover(BoxAround(line));
    canvas.Ending(line[0], line[1], ReadLineEndings(canvas.source, canvas.dict).first, style.borderWidth, true);
    // Cover counted only the points of the line, so its thickness is added here: a width of 2
    // widens the bounds by 3 on each side.
    canvas.bounds = Grown(*canvas.bounds, 1.5 * style.borderWidth);
    canvas.content({}, "Q");
}

void DrawFrame(AppearanceCanvas& canvas, const TFreeTextStyle& style, const Rect& box) {
    const bool strokes = style.borderColor != kNoColor, fills = style.fillColor != kNoColor;
    if (!strokes && !fills) return;
    canvas.content({}, "q");
    if (strokes) SetBorderLine(canvas, style);
    if (fills) SetColor(canvas, style.fillColor, false);
    // Half the border's width moves the stroke wholly inside the box: with a width of 3 its middle
    // runs 1.5 from the edge. Without a stroke the fill reaches the edge itself.
    const double inset = strokes ? style.borderWidth / 2 : 0;
    if (const CloudPath cloud = CloudScallops(box.x1, box.y1, style.cloudIntensity, inset); !cloud.segments.empty()) {
        canvas.content({1}, "j");
        canvas.Cloud(cloud);
        canvas.content({}, strokes && fills ? "b" : fills ? "f" : "s");
    } else {
        // Fill and stroke need separate paths here, as the fill takes the whole box and the stroke
        // the inset one.
        if (fills) canvas.Rectangle(box);
        if (fills) canvas.content({}, "f");
        if (strokes) canvas.Rectangle(Grown(box, -inset));
        if (strokes) canvas.content({}, "S");
    }
    canvas.content({}, "Q");
}

// How far the tallest letters of a text stand out of a box whose first line begins at its top.
double AccentsAbove(std::u16string_view text, double size) {
    constexpr double kAscent = 0.8, kPadding = 2;
    double tallest = 0;  // in parts of the size
    for (const char16_t c : text) {
        if (c < 0xC0) continue;
        const bool hasSeveralMarks = (c >= 0x300 && c < 0x370) || (c >= 0x590 && c < 0x2000);
        tallest = std::max(tallest, hasSeveralMarks ? 1.2 : 0.96);
    }
    // At size 20 an accented capital gives (0.96 - 0.8) * 20 - 2 = 1.2; at size 12 the padding
    // already has room for it and the result is 0.
    return std::max((tallest - kAscent) * size - kPadding, 0.0);
}

}  // namespace

void DrawFreeText(AppearanceCanvas& canvas) {
    const TFreeTextStyle style = ReadFreeTextStyle(canvas.source, canvas.dict);
    const TextFrame frame = ReadTextFrame(canvas.source, canvas.dict);
    const Rect box{0, 0, frame.width, frame.height};
    DrawCalloutLine(canvas, style);
    const std::u16string text = AnnotTextEntry(canvas.source, canvas.dict, "Contents");
    const Rect seen{0, 0, frame.width, frame.height + AccentsAbove(text, style.size)};
    // The bounds grow only when accents stand out of the box, and the clip below uses the same
    // taller rectangle.
    if (seen != box) canvas.Cover(frame.ToPage().Apply(seen));
    canvas.Transform(frame.ToPage());
    DrawFrame(canvas, style, box);
    canvas.Rectangle(seen);
    canvas.content({}, "W n");
    canvas.resources = FreeTextSetter(canvas.fonts, text, style, ReadFreeTextParts(canvas.source, canvas.dict))
                           .Show(canvas.content, frame.width, frame.height);
}

}  // namespace tavro
