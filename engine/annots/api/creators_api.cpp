/*
 * Adds annotations, viewports and measures to a document from plain numbers, pointers and texts.
 * Every entry point does its work inside ChangeDocument, directly or through AddInRect or
 * AddThroughPoints. The calls that place something turn their coordinates into the user space of
 * the page that is open at that moment, so the right page has to be open first. Replies, review
 * states and popups name an existing annotation by number instead and take no coordinates.
 * Parameters of type int32_t that have no name are accepted and not used.
 */
#include "engine/annots/api/arguments.h"
#include "engine/annots/measurements.h"
#include "engine/document/api/api_frame.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// The order is author, subject, contents, and the initializer relies on it. A wide text wins over
// bytes when both are given, and bytes are passed on as they are. Calls that have no subject
// parameter pass nullptr in its place.
AnnotTexts Texts(const AnnotText& author, const AnnotText& subject, const AnnotText& contents) {
    return {TextArgument(author), TextArgument(subject), TextArgument(contents)};
}

// `add` gets the document and the rectangle in the user space of its open page.
template <class Add>
int32_t AddInRect(Handle document, double x, double y, double width, double height, Add add) {
    // The open page is looked up inside the change, not before it. Without an open page the result
    // is 0 and `add` is not run, so the callbacks can rely on a converted rectangle.
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const TTavroPdfPage* page = doc.PageAt(doc.openPage);
        return page ? add(doc, ToPdfRect(doc, page, x, y, width, height)) : 0;
    });
}

// `count` is the number of points, not of floats: for a count of 3 the array must hold 6 values, x
// before y. Points that are not finite are dropped one by one, so the shape can get fewer points
// than the caller counted.
int32_t AddThroughPoints(Handle document, TAnnotType type, const float* points, int32_t count, const ShapeStyle& style,
                         const AnnotText& author, const AnnotText& subject, const AnnotText& contents) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // PointsArgument rounds to four decimals before it converts, which removes the noise of
        // widening a float: 0.1f becomes 0.10000000149 as a double, and 0.1 again after rounding.
        return AddPointShape(doc, type, PointsArgument(doc, doc.PageAt(doc.openPage), points, count), style,
                             Texts(author, subject, contents));
    });
}

}  // namespace

int32_t pdfCaretAnnot(Handle document, double x, double y, double width, double height, int32_t color, int32_t,
                      AnnotText author, AnnotText subject, AnnotText contents) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddCaret(doc, rect, color, Texts(author, subject, contents));
    });
}

int32_t pdfSquareAnnot(Handle document, double x, double y, double width, double height, double borderWidth,
                       int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                       AnnotText contents) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        // The style takes the line color before the interior color, while the parameters come the
        // other way round. Both are int32_t, so the compiler would not notice a swap.
        return AddBoxShape(doc, kTypeSquare, rect, {borderWidth, color, interiorColor},
                           Texts(author, subject, contents));
    });
}

int32_t pdfCircleAnnot(Handle document, double x, double y, double width, double height, double borderWidth,
                       int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                       AnnotText contents) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddBoxShape(doc, kTypeCircle, rect, {borderWidth, color, interiorColor},
                           Texts(author, subject, contents));
    });
}

int32_t pdfFreeTextAnnot(Handle document, double x, double y, double width, double height, AnnotText author,
                         AnnotText contents, int32_t alignment) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        // Free text has no subject in this API, hence the nullptr between author and contents.
        return AddFreeText(doc, rect, alignment, Texts(author, nullptr, contents));
    });
}

int32_t HighlightAnnot(Handle document, int32_t type, double x, double y, double width, double height, int32_t color,
                       AnnotText author, AnnotText subject, AnnotText contents) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddTextMarkup(doc, type, rect, color, Texts(author, subject, contents));
    });
}

int32_t pdfInkAnnot(Handle document, const float* points, int32_t pointCount, double lineWidth, int32_t color, int32_t,
                    AnnotText author, AnnotText subject, AnnotText contents) {
    // The style gives just width and color. Its other members keep their defaults, as ink has no
    // interior color or endings to pass on.
    return AddThroughPoints(document, kTypeInk, points, pointCount, {lineWidth, color}, author, subject, contents);
}

int32_t pdfLineAnnot(Handle document, double x1, double y1, double x2, double y2, double borderWidth,
                     int32_t startEnding, int32_t endEnding, int32_t interiorColor, int32_t color, int32_t,
                     AnnotText author, AnnotText subject, AnnotText contents) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // One test covers four numbers, since a NaN or an infinity in any of them makes the sum
        // not finite. A line needs both of its ends, so one bad coordinate refuses the whole line
        // with 0 instead of dropping a point as AddThroughPoints does.
        if (!std::isfinite(x1 + y1 + x2 + y2)) return 0;
        const TTavroPdfPage* page = doc.PageAt(doc.openPage);
        const Point ends[] = {PointArgument(doc, page, x1, y1), PointArgument(doc, page, x2, y2)};
        // The members are filled by position: width, color, interior color, then the ending at the
        // first point and the one at the second.
        return AddPointShape(doc, kTypeLine, ends, {borderWidth, color, interiorColor, startEnding, endEnding},
                             Texts(author, subject, contents));
    });
}

int32_t pdfPolygonAnnot(Handle document, const float* points, int32_t pointCount, double borderWidth,
                        int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                        AnnotText contents) {
    // A polygon is closed and has no ends, so the style stops before the two endings that
    // pdfPolyLineAnnot passes.
    return AddThroughPoints(document, kTypePolygon, points, pointCount, {borderWidth, color, interiorColor}, author,
                            subject, contents);
}

int32_t pdfPolyLineAnnot(Handle document, const float* points, int32_t pointCount, double borderWidth,
                         int32_t startEnding, int32_t endEnding, int32_t interiorColor, int32_t color, int32_t,
                         AnnotText author, AnnotText subject, AnnotText contents) {
    return AddThroughPoints(document, kTypePolyLine, points, pointCount,
                            {borderWidth, color, interiorColor, startEnding, endEnding}, author, subject, contents);
}

int32_t pdfStampAnnot(Handle document, int32_t name, double x, double y, double width, double height, AnnotText author,
                      AnnotText subject, AnnotText contents) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddStamp(doc, rect, name, Texts(author, subject, contents));
    });
}

int32_t pdfTextAnnot(Handle document, double x, double y, double width, double height, AnnotText author,
                     AnnotText contents, int32_t icon, int32_t open) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        // Any nonzero `open` counts as open, not just 1.
        return AddNote(doc, rect, icon, open != 0, Texts(author, nullptr, contents));
    });
}

int32_t pdfFileAttachAnnot(Handle document, double x, double y, int32_t icon, AnnotText fileName, AnnotText author,
                           AnnotText contents, const void* bytes, size_t length) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const TTavroPdfPage* page = doc.PageAt(doc.openPage);
        // The rotation of the page is needed for the size below, so this check has to come before
        // it.
        if (!page) return 0;
        // The caller gives a position but no size. The size follows from the icon and the rotation
        // of the page, and just the width and height of this rectangle are used.
        const Rect size = AttachmentRect({}, icon, page->Geometry().Rotate());
        std::u16string name = PdfTextToWide(TextArgument(fileName));
        // The name is cut as wide text, so a slash is matched as a character and not as one half
        // of a two-byte one. In C:\docs\a.txt the last separator is at index 7, so 8 characters go
        // and a.txt stays. Without a separator the search gives npos, and npos + 1 wraps to 0, so
        // nothing is erased.
        name.erase(0, name.find_last_of(u"/\\") + 1);  // its folder is nobody else's business
        // With null bytes the length is taken as 0, whatever the caller passed, so the view never
        // spans memory that is not there.
        return AddAttachment(doc, ToPdfRect(doc, page, x, y, size.Width(), size.Height()), icon, EncodePdfText(name),
                             {static_cast<const char*>(bytes), bytes ? length : 0}, Texts(author, nullptr, contents));
    });
}

int32_t pdfAddAnnotReply(Handle document, int32_t annotation, AnnotText author, AnnotText contents) {
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return AddReply(doc, annotation, Texts(author, nullptr, contents)); });
}

int32_t pdfAddAnnotReviewState(Handle document, int32_t annotation, AnnotText author, AnnotText state) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // The state is handed over in narrowed form, while the author stays a full text string.
        return AddReviewState(doc, annotation, TextArgument(author), NarrowPdfText(TextArgument(state)));
    });
}

int32_t pdfAddAnnotPopup(Handle document, int32_t annotation) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return AddPopup(doc, annotation); });
}

int32_t pdfAddViewport(Handle document, const char* name, double x0, double y0, double x1, double y1) {
    // The viewport comes as two corners, and AddInRect wants a corner and a size: x0 = 100 and x1
    // = 300 give a width of 200.
    return AddInRect(document, x0, y0, x1 - x0, y1 - y0, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddViewport(doc, EncodePdfText(base::Utf8CStringToWide(name)), rect);
    });
}

int32_t pdfSetAnnotMeasure(Handle document, int32_t viewport, double factor, AnnotText xUnit, AnnotText distanceUnit,
                           AnnotText areaUnit) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const MeasureUnits units{TextArgument(xUnit), TextArgument(distanceUnit), TextArgument(areaUnit)};
        // Success gives back the number of the viewport that was passed in, not a new one, and
        // failure gives 0.
        return SetViewportMeasure(doc, viewport, factor, units) ? viewport : 0;
    });
}

}  // namespace tavro
