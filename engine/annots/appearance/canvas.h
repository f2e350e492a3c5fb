#pragma once

#include <optional>
#include <span>
#include <string>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/appearance_text.h"
#include "engine/api/annotation_figures.h"

namespace tavro {

// One appearance while it is drawn, in the user space of its annotation's page.
class AppearanceCanvas {
  public:
    AppearanceCanvas(const TextFonts& textFonts, const IPtr<IPdfDict>& annotation, int rotation)
        : fonts(textFonts), source(textFonts.source), dict(annotation), pageRotation(rotation) {}

    const TextFonts& fonts;
    const ObjectSource& source;
    const IPtr<IPdfDict>& dict;
    const int pageRotation;

    ContentStreamWriter content;
    IPtr<IPdfDict> resources = NewPdfDict();
    std::optional<Rect> bounds;  // of what has been drawn, as far as it may leave the annotation's rectangle
    std::optional<Rect> room;    // beyond that, what a rectangle gets that is made here

    void Cover(const Rect& area) { bounds = bounds ? bounds->United(area) : area; }
    void MakeRoom(const Rect& area) { room = room ? room->United(area) : area; }
    std::vector<Point> Points(const char* key) const { return PointsOf(source, dict->Get(key)); }
    // The operation that sets the colour under a key: `absent` without the key, and empty for "transparent".
    std::string Color(const char* key, bool stroking, int32_t absent = kNoColor) const;
    AppearanceText Text(const std::string& font, std::u16string_view text, bool bold = false,
                        bool italic = false) const;

    void Transform(const Matrix& matrix);
    void SetLine(double width, std::span<const double> dashes);

    // The following functions add to the path.
    void Lines(std::span<const Point> points);
    void Lines(std::initializer_list<Point> points) { Lines(std::span(points.begin(), points.size())); }
    void Rectangle(const Rect& rect);
    void Ellipse(const Rect& rect);
    Rect Cloud(const CloudPath& cloud);  // the box around it

    // Paints and covers the figure at the end `tip` of a line that comes from `from`. It is never dashed.
    void Ending(Point tip, Point from, int32_t ending, double lineWidth, bool fills);
};

// The drawings of the kinds, from their entries.
void DrawSquare(AppearanceCanvas& canvas);
void DrawCircle(AppearanceCanvas& canvas);
void DrawPolygon(AppearanceCanvas& canvas);
void DrawPolyLine(AppearanceCanvas& canvas);
void DrawLine(AppearanceCanvas& canvas);
void DrawInk(AppearanceCanvas& canvas);

void DrawHighlight(AppearanceCanvas& canvas);
void DrawUnderline(AppearanceCanvas& canvas);
void DrawStrikeOut(AppearanceCanvas& canvas);
void DrawSquiggly(AppearanceCanvas& canvas);
void DrawRedactionMark(AppearanceCanvas& canvas);

void DrawFreeText(AppearanceCanvas& canvas);

void DrawNote(AppearanceCanvas& canvas);
void DrawAttachment(AppearanceCanvas& canvas);
void DrawSound(AppearanceCanvas& canvas);
void DrawCaret(AppearanceCanvas& canvas);
void DrawStamp(AppearanceCanvas& canvas);

}  // namespace tavro
