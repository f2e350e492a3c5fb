#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "engine/api/annotations.h"
#include "engine/api/free_text.h"
#include "engine/document/document.h"
#include "engine/document/records/annotation_records.h"

// Changes to an annotation, be it imported or made here; each is false when there is none with that handle, when it is
// deleted, or when it is of a kind that has no such property. What changes the look gives it a new appearance.
// Coordinates are those of the page's user space.
namespace tavro {

AnnotRecord* FindLiveAnnotation(TTavroPdfDoc& doc, int32_t handle);

bool SetAnnotRect(TTavroPdfDoc& doc, int32_t handle, const Rect& rect);   // where it is to be seen
bool SetAnnotFrame(TTavroPdfDoc& doc, int32_t handle, const Rect& rect);  // around a shape that stays where it is
bool SetAnnotVertices(TTavroPdfDoc& doc, int32_t handle, std::span<const Point> points);
// Four points for each piece of text; false without any. The rectangle of a link becomes the box around them, that of
// anything else grows to hold them.
bool SetAnnotQuadPoints(TTavroPdfDoc& doc, int32_t handle, std::span<const Point> points);
constexpr int32_t kNewStroke = -1;
bool SetInkStroke(TTavroPdfDoc& doc, int32_t handle, int32_t stroke, std::span<const Point> points);
bool SetInkStrokes(TTavroPdfDoc& doc, int32_t handle, std::span<const std::vector<Point>> strokes);

// Sets the border's or the interior's colour; in a free text, the text's. Notes and attachments have one colour only.
bool SetAnnotColor(TTavroPdfDoc& doc, int32_t handle, bool ofBorder, int32_t color);
bool SetAnnotOpacity(TTavroPdfDoc& doc, int32_t handle, double opacity);
bool SetAnnotIcon(TTavroPdfDoc& doc, int32_t handle, int32_t index);  // see AnnotIconName
bool SetAnnotIconName(TTavroPdfDoc& doc, int32_t handle, const std::string& name);
bool SetAnnotTurns(TTavroPdfDoc& doc, int32_t handle, int32_t turns);

bool SetAnnotBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width);
bool SetAnnotBorderStyle(TTavroPdfDoc& doc, int32_t handle, int32_t style);
bool SetAnnotDashPattern(TTavroPdfDoc& doc, int32_t handle, std::span<const float> lengths);
bool SetAnnotBorderEffect(TTavroPdfDoc& doc, int32_t handle, int32_t intensity);
bool SetAnnotLineEndings(TTavroPdfDoc& doc, int32_t handle, int32_t start, int32_t end);
bool SetLineLeaders(TTavroPdfDoc& doc, int32_t handle, double length, double extension, double offset);
bool SetLineCaption(TTavroPdfDoc& doc, int32_t handle, bool shown, double size);

bool SetFreeTextStyle(TTavroPdfDoc& doc, int32_t handle, const TFreeTextStyle& style, const Rect* box);
bool SetFreeTextStrings(TTavroPdfDoc& doc, int32_t handle, const std::string& appearance, const std::string& style);
bool SetFreeTextCallout(TTavroPdfDoc& doc, int32_t handle, Point anchor, double kneeOffset, int32_t ending);

bool SetAnnotFlags(TTavroPdfDoc& doc, int32_t handle, int32_t flags);
bool SetAnnotOpen(TTavroPdfDoc& doc, int32_t handle, bool open);
// `text` is a PDF text string; a kind that is no TAnnotStringKind means the contents.
bool SetAnnotString(TTavroPdfDoc& doc, int32_t handle, int32_t kind, const std::string& text);
bool GroupAnnot(TTavroPdfDoc& doc, int32_t handle, int32_t target);

}  // namespace tavro
