#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/annotation_codes.h"
#include "engine/api/geometry.h"
#include "engine/api/handles.h"

// Annotations, be they made here or part of the opened file. Their handles count from 1 and stay the same while the
// document is open. Each function answers 0 when the document has no annotation with that handle.
//
// The engine draws them: whatever is made or changed gets its appearance at once, for screen, print and file alike, and
// stands upright on the page as that is shown. Coordinates are those of the page's default user space, unless
// pdfSetOrigin has turned those that are given. Arrays of points hold x and y of each.
namespace tavro {

// A text for an annotation: UTF-16, or the bytes of a PDF text string, which go into the file as they are. Null is no
// text.
struct AnnotText {
    AnnotText(std::nullptr_t = nullptr) {}
    AnnotText(const char* text) : bytes(text ? text : "") {}
    AnnotText(const char16_t* text) : wide(text ? text : u"") {}
    AnnotText(const std::u16string& text) : wide(text) {}
    AnnotText(std::u16string_view text) : wide(text) {}
    std::string_view bytes;
    std::u16string_view wide;
};

// Making them. Each goes on top of the open page (EditPage) and answers its handle: 0 when no page is open or there are
// too few points, -1 when it is refused. A colour may be kNoColor. Arguments without a name are reserved.

int32_t pdfCaretAnnot(Handle document, double x, double y, double width, double height, int32_t color, int32_t,
                      AnnotText author, AnnotText subject, AnnotText contents);
// The border lies inside the rectangle.
int32_t pdfSquareAnnot(Handle document, double x, double y, double width, double height, double borderWidth,
                       int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                       AnnotText contents);
int32_t pdfCircleAnnot(Handle document, double x, double y, double width, double height, double borderWidth,
                       int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                       AnnotText contents);
// Free text in a box of at least 4 by 4 points; see free_text.h for its style.
int32_t pdfFreeTextAnnot(Handle document, double x, double y, double width, double height, AnnotText author,
                         AnnotText contents, int32_t alignment);
// One of the four marks on text, over the rectangle; pdfSetAnnotQuadPoints gives it its lines.
int32_t HighlightAnnot(Handle document, int32_t type, double x, double y, double width, double height, int32_t color,
                       AnnotText author, AnnotText subject, AnnotText contents);
// The rectangle of the following four is what their drawing needs.
int32_t pdfInkAnnot(Handle document, const float* points, int32_t pointCount, double lineWidth, int32_t color, int32_t,
                    AnnotText author, AnnotText subject, AnnotText contents);
int32_t pdfLineAnnot(Handle document, double x1, double y1, double x2, double y2, double borderWidth,
                     int32_t startEnding, int32_t endEnding, int32_t interiorColor, int32_t color, int32_t,
                     AnnotText author, AnnotText subject, AnnotText contents);
int32_t pdfPolygonAnnot(Handle document, const float* points, int32_t pointCount, double borderWidth,
                        int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                        AnnotText contents);
// A polyline takes no interior colour: its endings are filled with its own.
int32_t pdfPolyLineAnnot(Handle document, const float* points, int32_t pointCount, double borderWidth,
                         int32_t startEnding, int32_t endEnding, int32_t interiorColor, int32_t color, int32_t,
                         AnnotText author, AnnotText subject, AnnotText contents);
// `name` is a TStampName, anything else Draft. As it is shown, it is made at least 0.27 times as high as it is wide.
int32_t pdfStampAnnot(Handle document, int32_t name, double x, double y, double width, double height, AnnotText author,
                      AnnotText subject, AnnotText contents);
// A note; x and y are the rectangle's lower left corner here too. The icon shrinks to fit it, and fills a large one.
int32_t pdfTextAnnot(Handle document, double x, double y, double width, double height, AnnotText author,
                     AnnotText contents, int32_t icon, int32_t open);
// `scale` times as large as its icon. The file belongs to the annotation and goes with it; an empty one is refused.
int32_t pdfFileAttachAnnot(Handle document, double x, double y, int32_t icon, AnnotText fileName, AnnotText author,
                           AnnotText contents, const void* bytes, size_t length, double scale = 1);

// Replies and review states belong to another annotation and need no open page.
int32_t pdfAddAnnotReply(Handle document, int32_t annotation, AnnotText author, AnnotText contents);
int32_t pdfAddAnnotReviewState(Handle document, int32_t annotation, AnnotText author, AnnotText state);  // "Accepted"

// Reading them.

// What keeps an annotation off the screen.
enum TAnnotHiding : int32_t {
    kAnnotShown = 0,
    kHiddenByFlags = 1,       // its own: Hidden or NoView
    kHiddenByLayer = 2,       // that is switched off
    kHiddenWithComments = 3,  // see pdfHideComments
};

struct TAnnotationInfo {
    TAnnotType type = kTypeUnknown;
    int32_t deleted = 0;
    int32_t page = 0;  // from 1; 0 when it is deleted or its page is
    // Where the annotation is seen, with its corners in order. On a turned page, that is not the /Rect of what has the
    // flag NoRotate.
    Rect rect;
    Rect box;  // of a square, a circle or a free text: `rect` without what sticks out of the shape itself
    int32_t flags = 0;
    TAnnotHiding hiding = kAnnotShown;
    int32_t color = kNoColor, interiorColor = kNoColor;
    float opacity = 1;
    float borderWidth = 1;
    TBorderStyle borderStyle = kBorderSolid;
    std::vector<float> dashes;
    int32_t borderEffect = 0;  // 1 and 2 cloudy
    std::u16string author, contents, name, subject;
    std::string creationDate, modificationDate;
    std::string intent;  // /IT: "FreeTextCallout", "LineDimension", ...
    int32_t icon = -1;   // TNoteIcon, TStampName or TAttachmentIcon
    std::string iconName;
    int32_t open = 0;
    LineEnding startEnding = kEndingNone, endEnding = kEndingNone;
    std::vector<float> vertices;  // the ends of a line, the corners of a polygon or polyline, a callout's line
    std::vector<float> quadPoints;
    std::vector<std::vector<float>> strokes;       // of ink
    int32_t popup = 0, parent = 0, inReplyTo = 0;  // handles; `parent` is that of a pop-up
    bool isGrouped = false;                        // it is a part of the annotation in `inReplyTo`, and no reply
    std::u16string reviewState;
    std::u16string fileName;  // of an attachment, or of the file that a link leads to
    std::string uri;
};
int32_t pdfGetAnnotInfo(Handle document, int32_t annotation, TAnnotationInfo* info);  // of deleted ones too

// Whether an annotation's appearance shows more than its entries say, such as texts in several styles. It can be moved,
// stretched and faded; what would have it drawn anew in another colour or width is refused. No stamp counts.
int32_t pdfIsAnnotPicture(Handle document, int32_t annotation);

int32_t pdfAnnotCount(Handle document);  // deleted ones keep counting
// A TAnnotType; -1 for an unknown handle and for a deleted annotation.
int32_t pdfGetAnnotType(Handle document, int32_t annotation);

// What lies on a page now, from the bottom to the top. The cost is that of this page alone.
std::vector<int32_t> pdfGetPageAnnots(Handle document, int32_t page);
// Whether all that lies on a page are links which are still in its file. Who looks for comments need not import those.
int32_t pdfHasOnlyPendingLinks(Handle document, int32_t page);
// The points of all strokes, one after the other: at most `*count` numbers, or only how many there are for null.
int32_t GetInkList(Handle document, int32_t annotation, float* points, int32_t* count);
// The bytes of an attachment's file; 0 when it has none that can be read.
int32_t pdfGetAnnotFile(Handle document, int32_t annotation, std::string* bytes);

// Changing them. No page has to be open. Entries of which the engine knows nothing stay.

// Moves and resizes it with all its points. What is only moved keeps its appearance; a stamp's is stretched.
int32_t pdfSetAnnotRect(Handle document, int32_t annotation, double x, double y, double width, double height);
int32_t pdfSetAnnotVertices(Handle document, int32_t annotation, const float* points, int32_t pointCount);
// Four points for each piece of text, as the text reads: top left, top right, bottom left, bottom right.
int32_t pdfSetAnnotQuadPoints(Handle document, int32_t annotation, const float* points, int32_t pointCount);
int32_t SetInkList(Handle document, int32_t annotation, const float* points, int32_t pointCount);  // one more stroke
// Replaces a stroke, from 0; without points it goes, unless it is the only one.
int32_t pdfSetInkStroke(Handle document, int32_t annotation, int32_t stroke, const float* points, int32_t pointCount);

// `which` is a TAnnotColorKind, but notes and attachments have one colour, and that of a free text is its text's.
// kNoColor takes the colour away.
int32_t pdfSetAnnotColor(Handle document, int32_t annotation, int32_t which, int32_t, int32_t color);
int32_t pdfSetAnnotOpacity(Handle document, int32_t annotation, double opacity);  // from 0 to 1
int32_t pdfSetAnnotIcon(Handle document, int32_t annotation, int32_t icon);
// Names a stamp that is none of the standard ones.
int32_t pdfSetAnnotIconName(Handle document, int32_t annotation, const char* name);
// How a stamp or a caret stands in its rectangle: quarter turns anticlockwise, 0 being upright on the page as it is
// shown. An appearance that was drawn for it keeps its own.
int32_t pdfSetAnnotTurns(Handle document, int32_t annotation, int32_t turns);

int32_t pdfSetAnnotBorderWidth(Handle document, int32_t annotation, double width);
int32_t pdfSetAnnotBorderStyle(Handle document, int32_t annotation, int32_t style);
int32_t pdfSetAnnotDashPattern(Handle document, int32_t annotation, const float* lengths, int32_t count);
int32_t pdfSetAnnotBorderEffect(Handle document, int32_t annotation, int32_t intensity);  // 1 and 2 cloudy, 0 none
int32_t pdfSetAnnotLineEndings(Handle document, int32_t annotation, int32_t startEnding, int32_t endEnding);
// Moves a line sideways by `length`, to its left, with leader lines that begin `offset` from its points and reach
// `extension` beyond it.
int32_t pdfSetLineLeaders(Handle document, int32_t annotation, double length, double extension, double offset);
// Whether a line shows its contents in its middle; a size of 0 is 9.
int32_t pdfSetLineCaption(Handle document, int32_t annotation, int32_t shown, double size);

int32_t pdfSetAnnotFlags(Handle document, int32_t annotation, int32_t flags);
int32_t pdfSetAnnotOpen(Handle document, int32_t annotation, int32_t open);  // of its pop-up, which opening makes
int32_t pdfSetAnnotString(Handle document, int32_t annotation, int32_t kind, AnnotText text);  // TAnnotStringKind
int32_t pdfSetAnnotSubject(Handle document, int32_t annotation, AnnotText text);
int32_t pdfGroupAnnot(Handle document, int32_t annotation, int32_t target);  // makes it a part of the other

// Opens a template (templates.h) of the annotation's size, which is its appearance from pdfEndTemplate on, whatever is
// changed later. That of a stamp stands as the stamp does, see pdfSetAnnotTurns: ask pdfTemplateWidth and
// pdfTemplateHeight. An opacity that is set afterwards lets it fade. The template's handle; -1 on failure.
int32_t pdfCreateAnnotAP(Handle document, int32_t annotation);

// Measuring.

// Makes a line, polyline, polygon or circle a measurement. Its result is its label and, until somebody writes something
// else there, its contents. The saved page has a viewport with this scale around it, wherever it is then and as long as
// it is there.
struct TAnnotMeasurement {
    std::u16string viewportName;
    double factor = 1;  // units for a point
    std::u16string unit, areaUnit;
    double labelSize = 10;   // of the result in its white box; 0 for none
    double tickLength = 0;   // of the strokes that stand on the ends of a line
    int32_t labelTurns = 0;  // in quarters anticlockwise from upright on the page as it is shown
    friend bool operator==(const TAnnotMeasurement&, const TAnnotMeasurement&) = default;
};
int32_t pdfSetAnnotMeasurement(Handle document, int32_t annotation, const TAnnotMeasurement* measurement);
int32_t pdfGetAnnotMeasurement(Handle document, int32_t annotation, TAnnotMeasurement* measurement);  // 0: it is none

// A viewport of the open page that belongs to no annotation: its number, from 1; and its scale.
int32_t pdfAddViewport(Handle document, const char* name, double x0, double y0, double x1, double y1);
int32_t pdfSetAnnotMeasure(Handle document, int32_t viewport, double factor, AnnotText xUnit, AnnotText distanceUnit,
                           AnnotText areaUnit);

// Taking back.

int32_t pdfDeleteAnnot(Handle document, int32_t annotation);  // with its pop-up and the replies to it
// Puts back what that call took, as and where it was and under the same handles.
int32_t pdfRestoreAnnot(Handle document, int32_t annotation);

// All that an annotation and its pop-up say and show at one moment. It shares nearly everything with them, so it costs
// little. Restoring it, any number of times, makes them exactly that again; it fails in any other document.
using AnnotSnapshot = std::shared_ptr<const struct AnnotState>;
AnnotSnapshot pdfSnapshotAnnot(Handle document, int32_t annotation);
int32_t pdfRestoreAnnotSnapshot(Handle document, const AnnotSnapshot& snapshot);

// An annotation with its pop-up, its replies and all that they refer to; it outlives its document. Null for a widget.
using AnnotCopy = std::shared_ptr<const struct CopiedAnnot>;
AnnotCopy pdfCopyAnnot(Handle document, int32_t annotation);
// Puts a copied annotation on a page of any document, with the lower left corner of its rectangle at x and y. Its new
// handle.
int32_t pdfPasteAnnot(Handle document, const AnnotCopy& copy, int32_t page, double x, double y);

}  // namespace tavro
