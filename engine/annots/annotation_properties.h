#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "engine/document/document.h"

namespace tavro {

// Changes to an annotation, be it imported or made here; each is false when there is none with that handle. The record
// answers with the new value from then on, and AnnotDictionary has it. What changes the look asks for a new appearance.

// Of a free text it is the text's, and notes and attachments have one colour only; else the border's or the interior's.
bool SetAnnotColor(TTavroPdfDoc& doc, int32_t handle, bool ofBorder, int32_t color);  // 0x00BBGGRR
bool SetAnnotOpacity(TTavroPdfDoc& doc, int32_t handle, double opacity);              // from 0 to 1
bool SetAnnotIcon(TTavroPdfDoc& doc, int32_t handle, int32_t index);                  // see AnnotIconName

bool SetAnnotBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width);
// 1 beveled, 2 inset, 3 underline, 4 dashed, else solid
bool SetAnnotBorderStyle(TTavroPdfDoc& doc, int32_t handle, int32_t style);
bool SetAnnotDashPattern(TTavroPdfDoc& doc, int32_t handle, std::span<const float> lengths);
bool SetAnnotBorderEffect(TTavroPdfDoc& doc, int32_t handle, int32_t intensity);  // 1 and 2 cloudy, 0 none

// Pairs of x and y, four points for each piece of text; false without any. The rectangle of a link becomes the box
// around them, that of anything else grows to hold them.
bool SetAnnotQuadPoints(TTavroPdfDoc& doc, int32_t handle, std::span<const float> coordinates);

bool SetAnnotFlags(TTavroPdfDoc& doc, int32_t handle, int32_t flags);
bool SetAnnotOpen(TTavroPdfDoc& doc, int32_t handle, bool open);  // its pop-up too

// `text` is a PDF text string. Kinds: 0 author, 2 name, 3 subject, 4 default style, 5 rich text, else the contents.
bool SetAnnotString(TTavroPdfDoc& doc, int32_t handle, int32_t kind, const std::string& text);
bool SetAnnotSubject(TTavroPdfDoc& doc, int32_t handle, const std::string& text);

}  // namespace tavro
