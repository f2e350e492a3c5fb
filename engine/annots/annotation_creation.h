#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "engine/api/annotation_codes.h"
#include "engine/document/document.h"

// New annotations, on top of the open page and with their appearance. Each function gives the handle; 0 when no page is
// open or there are too few points, -1 when it refuses. Coordinates are those of the page's user space.
namespace tavro {

struct AnnotTexts {  // PDF text strings
    std::string author{}, subject{}, contents{};
};
struct ShapeStyle {
    double width = 1;
    int32_t color = 0, interiorColor = kNoColor;
    int32_t startEnding = kEndingNone, endEnding = kEndingNone;
};

// A rectangle as the flat API is given it for a page, by the document's origin; null is a page of the default size.
Rect ToPdfRect(const TTavroPdfDoc& doc, const TTavroPdfPage* page, double x, double y, double width, double height);

int32_t AddBoxShape(TTavroPdfDoc& doc, TAnnotType type, const Rect& rect, const ShapeStyle& style,
                    const AnnotTexts& texts);  // a square or a circle
int32_t AddPointShape(TTavroPdfDoc& doc, TAnnotType type, std::span<const Point> points, const ShapeStyle& style,
                      const AnnotTexts& texts);  // ink, a line, a polygon or a polyline
int32_t AddTextMarkup(TTavroPdfDoc& doc, int32_t type, const Rect& rect, int32_t color, const AnnotTexts& texts);
int32_t AddCaret(TTavroPdfDoc& doc, const Rect& rect, int32_t color, const AnnotTexts& texts);
int32_t AddFreeText(TTavroPdfDoc& doc, const Rect& rect, int32_t alignment, const AnnotTexts& texts);
int32_t AddStamp(TTavroPdfDoc& doc, Rect rect, int32_t name, const AnnotTexts& texts);
int32_t AddNote(TTavroPdfDoc& doc, const Rect& rect, int32_t icon, bool open, const AnnotTexts& texts);
// The rectangle of an icon that is seen upright with this lower left corner.
Rect AttachmentRect(Point corner, int32_t icon, int pageRotation, double scale = 1);
int32_t AddAttachment(TTavroPdfDoc& doc, const Rect& rect, int32_t icon, const std::string& fileName,
                      std::string_view data, const AnnotTexts& texts);
// Makes a file specification with its embedded file stream an indirect object, and returns the reference.
IPtr<IPdfObj> AddFileSpecification(TTavroPdfDoc& doc, const std::string& fileName, std::string_view data);

// Replies, review states and pop-ups go onto the page of the annotation that they belong to.
int32_t AddReply(TTavroPdfDoc& doc, int32_t target, const AnnotTexts& texts);
int32_t AddReviewState(TTavroPdfDoc& doc, int32_t target, const std::string& author, const std::string& state);
int32_t AddPopup(TTavroPdfDoc& doc, int32_t parent);  // the one that it has, or a new one; 0 for a kind that has none

bool IsMarkup(TAnnotType type);  // whether it may have an author, a pop-up and replies

// What every annotation begins with.
IPtr<IPdfDict> NewAnnotDictionary(std::string_view subtype, const Rect& rect);
IPtr<IPdfObj> NewAnnotName();  // for /NM: one that no other annotation has anywhere

}  // namespace tavro
