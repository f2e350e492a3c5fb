#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/api/handles.h"

// Properties of annotations. Each function answers 0 when the document has no annotation with that handle.
namespace tavro {

// `which` 0 is the interior and anything else the border, but for notes and attachments, which have one colour, and for
// a free text, where it is the text's. Colours are 0x00BBGGRR.
int32_t pdfSetAnnotColor(Handle document, int32_t annotation, int32_t which, int32_t reserved, int32_t color);
int32_t pdfSetAnnotOpacity(Handle document, int32_t annotation, double opacity);  // from 0 to 1
// Of a note: 0 Comment, 1 Help, 2 Insert, 3 Key, 4 NewParagraph, 5 Note, 6 Paragraph. Stamps and attachments count
// their own names.
int32_t pdfSetAnnotIcon(Handle document, int32_t annotation, int32_t icon);

int32_t pdfSetAnnotBorderWidth(Handle document, int32_t annotation, double width);
// 1 beveled, 2 inset, 3 underline, 4 dashed, else solid
int32_t pdfSetAnnotBorderStyle(Handle document, int32_t annotation, int32_t style);
int32_t pdfSetAnnotDashPattern(Handle document, int32_t annotation, const float* lengths, int32_t count);
int32_t pdfSetAnnotBorderEffect(Handle document, int32_t annotation, int32_t intensity);  // 1 and 2 cloudy, 0 none

// `points` holds x and y of each, four points for a piece of text.
int32_t pdfSetAnnotQuadPoints(Handle document, int32_t annotation, const float* points, int32_t pointCount);
int32_t pdfSetAnnotFlags(Handle document, int32_t annotation, int32_t flags);
int32_t pdfSetAnnotOpen(Handle document, int32_t annotation, int32_t open);

// 0 author, 1 contents, 2 name, 3 subject, 4 default style, 5 rich text. Bytes go into the file as they are.
int32_t pdfSetAnnotString(Handle document, int32_t annotation, int32_t kind, const char* text);
int32_t pdfSetAnnotString(Handle document, int32_t annotation, int32_t kind, const char16_t* text);
int32_t pdfSetAnnotString(Handle document, int32_t annotation, int32_t kind, std::nullptr_t);
int32_t pdfSetAnnotSubject(Handle document, int32_t annotation, const char16_t* text);

}  // namespace tavro
