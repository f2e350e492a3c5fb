/*
 * The flat functions that create, list, read, change, delete and copy annotations. Those that
 * create a shape read its coordinates on the open page, turn them into user space, and pass them
 * on with the texts and the style to an Add function, all inside one ChangeDocument call. Later
 * changes of place go through ChangeOnPage, which uses the page the annotation is on, whether it
 * is open or not. Questions go through AskAnnot, which imports annotations only for a handle not
 * yet known. Page numbers count from 1 here and from 0 in the document.
 */
#include "engine/api/annotations.h"

#include <algorithm>

#include "engine/annots/annotation_copies.h"
#include "engine/annots/annotation_creation.h"
#include "engine/annots/annotation_info.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/annotation_snapshots.h"
#include "engine/annots/api/annotation_frame.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/measurements.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// In each of the three, wide text wins over bytes when it is not empty. Functions that take no
// subject pass nullptr for it.
AnnotTexts Texts(const AnnotText& author, const AnnotText& subject, const AnnotText& contents) {
    return {TextArgument(author), TextArgument(subject), TextArgument(contents)};
}

// `add` gets the document and the rectangle in the user space of its open page.
template <class Add>
int32_t AddInRect(Handle document, double x, double y, double width, double height, Add add) {
    // Without an open page the result is 0 and `add` is not called.
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const TTavroPdfPage* page = doc.PageAt(doc.openPage);
        return page ? add(doc, ToPdfRect(doc, page, x, y, width, height)) : 0;
    });
}

// Shared by the shapes made of a list of points. PointsArgument leaves out points that are not
// finite, so AddPointShape may get fewer than `count`.
int32_t AddThroughPoints(Handle document, TAnnotType type, const float* points, int32_t count, const ShapeStyle& style,
                         const AnnotText& author, const AnnotText& subject, const AnnotText& contents) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        return AddPointShape(doc, type, PointsArgument(doc, doc.PageAt(doc.openPage), points, count), style,
                             Texts(author, subject, contents));
    });
}

}  // namespace

// The unnamed number after the colour is ignored here, as it is in the other functions that have
// one.
int32_t pdfCaretAnnot(Handle document, double x, double y, double width, double height, int32_t color, int32_t,
                      AnnotText author, AnnotText subject, AnnotText contents) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddCaret(doc, rect, color, Texts(author, subject, contents));
    });
}

int32_t pdfSquareAnnot(Handle document, double x, double y, double width, double height, double borderWidth,
                       int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                       AnnotText contents) {
    // The interior colour comes before the border's in the arguments but after it in ShapeStyle,
    // so the two change places here. Both are plain numbers, and the compiler would not notice a
    // mix-up.
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddBoxShape(doc, kTypeSquare, rect, {borderWidth, color, interiorColor},
                           Texts(author, subject, contents));
    });
}

int32_t pdfCircleAnnot(Handle document, double x, double y, double width, double height, double borderWidth,
                       int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                       AnnotText contents) {
    // The colours change places as in pdfSquareAnnot; only the type differs.
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddBoxShape(doc, kTypeCircle, rect, {borderWidth, color, interiorColor},
                           Texts(author, subject, contents));
    });
}

int32_t pdfFreeTextAnnot(Handle document, double x, double y, double width, double height, AnnotText author,
                         AnnotText contents, int32_t alignment) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddFreeText(doc, rect, alignment, Texts(author, nullptr, contents));
    });
}

// Unlike its neighbours, which fix the type themselves, this one serves several kinds of markup
// and passes on the caller's `type` as it comes.
int32_t HighlightAnnot(Handle document, int32_t type, double x, double y, double width, double height, int32_t color,
                       AnnotText author, AnnotText subject, AnnotText contents) {
    return AddInRect(document, x, y, width, height, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddTextMarkup(doc, type, rect, color, Texts(author, subject, contents));
    });
}

int32_t pdfInkAnnot(Handle document, const float* points, int32_t pointCount, double lineWidth, int32_t color, int32_t,
                    AnnotText author, AnnotText subject, AnnotText contents) {
    // Only width and colour are given; the interior and the endings keep the defaults of
    // ShapeStyle.
    return AddThroughPoints(document, kTypeInk, points, pointCount, {lineWidth, color}, author, subject, contents);
}

int32_t pdfLineAnnot(Handle document, double x1, double y1, double x2, double y2, double borderWidth,
                     int32_t startEnding, int32_t endEnding, int32_t interiorColor, int32_t color, int32_t,
                     AnnotText author, AnnotText subject, AnnotText contents) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // One test covers all four numbers, since a sum with a NaN or an infinity in it is not
        // finite either: 1, 2, NaN and 4 add up to NaN, and no line is made. PointArgument does
        // not filter, so this has to come before it.
        if (!std::isfinite(x1 + y1 + x2 + y2)) return 0;
        const TTavroPdfPage* page = doc.PageAt(doc.openPage);
        // These ends are not rounded to four decimals as the points in PointsArgument are, because
        // they come in as doubles.
        const Point ends[] = {PointArgument(doc, page, x1, y1), PointArgument(doc, page, x2, y2)};
        return AddPointShape(doc, kTypeLine, ends, {borderWidth, color, interiorColor, startEnding, endEnding},
                             Texts(author, subject, contents));
    });
}

int32_t pdfPolygonAnnot(Handle document, const float* points, int32_t pointCount, double borderWidth,
                        int32_t interiorColor, int32_t color, int32_t, AnnotText author, AnnotText subject,
                        AnnotText contents) {
    return AddThroughPoints(document, kTypePolygon, points, pointCount, {borderWidth, color, interiorColor}, author,
                            subject, contents);
}

int32_t pdfPolyLineAnnot(Handle document, const float* points, int32_t pointCount, double borderWidth,
                         int32_t startEnding, int32_t endEnding, int32_t interiorColor, int32_t color, int32_t,
                         AnnotText author, AnnotText subject, AnnotText contents) {
    // A polyline is open, so it takes endings, which follow the two colours in ShapeStyle. A
    // polygon has none to pass.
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
        // The note's `open` may be any number; all but 0 mean open.
        return AddNote(doc, rect, icon, open != 0, Texts(author, nullptr, contents));
    });
}

int32_t pdfFileAttachAnnot(Handle document, double x, double y, int32_t icon, AnnotText fileName, AnnotText author,
                           AnnotText contents, const void* bytes, size_t length, double scale) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const TTavroPdfPage* page = doc.PageAt(doc.openPage);
        if (!page) return 0;
        // Only the width and height of this rectangle are used, worked out at the origin from the
        // icon, the page's rotation and the scale. The place comes from x and y below.
        const Rect size = AttachmentRect({}, icon, page->Geometry().Rotate(), scale);
        std::u16string name = PdfTextToWide(TextArgument(fileName));
        // Both kinds of slash count. In C:\docs\plan.pdf the last one is at index 7, so 8
        // characters go and plan.pdf remains. Without a slash, npos + 1 wraps round to 0 and
        // nothing is erased.
        name.erase(0, name.find_last_of(u"/\\") + 1);  // its folder is nobody else's business
        // With null `bytes` the length is taken as 0, whatever the caller says, so no memory is
        // read through a null pointer.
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
        // The state goes through NarrowPdfText as well, while the author stays a PDF text string.
        return AddReviewState(doc, annotation, TextArgument(author), NarrowPdfText(TextArgument(state)));
    });
}

int32_t pdfAddViewport(Handle document, const char* name, double x0, double y0, double x1, double y1) {
    // AddInRect wants a corner and a size, so the second corner becomes a difference: x0 = 10 and
    // x1 = 60 give a width of 50. The name is read as UTF-8.
    return AddInRect(document, x0, y0, x1 - x0, y1 - y0, [&](TTavroPdfDoc& doc, const Rect& rect) {
        return AddViewport(doc, EncodePdfText(base::Utf8CStringToWide(name)), rect);
    });
}

int32_t pdfSetAnnotMeasure(Handle document, int32_t viewport, double factor, AnnotText xUnit, AnnotText distanceUnit,
                           AnnotText areaUnit) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const MeasureUnits units{TextArgument(xUnit), TextArgument(distanceUnit), TextArgument(areaUnit)};
        // Success gives back the viewport's own handle, not 1, and failure gives 0.
        return SetViewportMeasure(doc, viewport, factor, units) ? viewport : 0;
    });
}

int32_t pdfAnnotCount(Handle document) {
    // A count, yet run as a change, because AnnotCount is given a document that it may alter.
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return AnnotCount(doc); });
}

int32_t pdfGetAnnotType(Handle document, int32_t annotation) {
    // An unknown handle gives -1 here, where AskAnnot would otherwise answer 0.
    return AskAnnot(
        document, annotation, [&](TTavroPdfDoc& doc, AnnotRecord&) { return GetAnnotType(doc, annotation); }, -1);
}

int32_t pdfIsAnnotPicture(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation,
                    [](TTavroPdfDoc& doc, const AnnotRecord& annot) { return HasOwnPicture(doc, annot); });
}

// `info` is cleared before the question is asked, so after a failure the caller finds default
// values and nothing left from an earlier call.
int32_t pdfGetAnnotInfo(Handle document, int32_t annotation, TAnnotationInfo* info) {
    if (!info) return 0;
    *info = {};
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        *info = ReadAnnotInfo(doc, annot);
        return true;
    });
}

// Works in up to three steps: look whether the page still has annotations to import, import them
// if so, then collect the handles. The first look is a mere read, so a page that is already
// imported costs no change to the document.
std::vector<int32_t> pdfGetPageAnnots(Handle document, int32_t page) {
    const auto isPending = [&](const TTavroPdfDoc& doc) {
        return doc.PageAt(page - 1) && doc.PageAt(page - 1)->annotationsPending;
    };
    if (page > 0 && ReadDocument(document, isPending)) {
        ChangeDocument(document, [&](TTavroPdfDoc& doc) {
            // Asked again because the document is not held between the two calls, and another
            // thread may have imported the page in the meantime.
            if (isPending(doc)) ImportPendingAnnotations(doc, *doc.PageAt(page - 1));
            return true;
        });
    }
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        std::vector<int32_t> handles;
        // Raising the page to at least 0 before taking 1 off gives index -1 for every invalid
        // number, and keeps the smallest int32_t from overflowing.
        for (const AnnotRecord* annot : PageAnnotations(doc, std::max(page, 0) - 1)) handles.push_back(annot->handle);
        return handles;
    });
}

// Answers by reading alone and imports nothing, so what is pending on the page stays pending. Page
// 0 or less gives false.
int32_t pdfHasOnlyPendingLinks(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        return page > 0 && doc.PageAt(page - 1) && HasOnlyPendingLinks(doc, *doc.PageAt(page - 1));
    });
}

// `count` goes in as the room in `points`, in floats, and comes out as the number of floats
// written. With null `points` nothing is written and the full number is counted, so a caller can
// ask for the size first. The strokes run together without a sign of where one ends. SetInkList,
// by contrast, counts in points.
int32_t GetInkList(Handle document, int32_t annotation, float* points, int32_t* count) {
    if (!count) return 0;
    // Read before the count is set to 0 below, since both use the same variable.
    const int32_t room = points ? *count : INT32_MAX;
    *count = 0;
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        // The loop may run over a member of a temporary, because the range keeps the whole
        // temporary alive until the loop ends.
        for (const std::vector<float>& stroke : ReadAnnotInfo(doc, annot).strokes) {
            // `count` is the index over all strokes. Two strokes of 3 points hold 12 floats; with
            // room for 8, the second one stops after its first 2 floats, and further strokes would
            // add nothing.
            for (size_t i = 0; i < stroke.size() && *count < room; ++i, ++*count) {
                if (points) points[*count] = stroke[i];
            }
        }
        return true;
    });
}

int32_t pdfGetAnnotFile(Handle document, int32_t annotation, std::string* bytes) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        return bytes && ReadAnnotFile(doc, annot, *bytes);
    });
}

int32_t pdfSetAnnotRect(Handle document, int32_t annotation, double x, double y, double width, double height) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetAnnotRect(doc, annotation, ToPdfRect(doc, page, x, y, width, height));
    });
}
// `pointCount` counts pairs, so `points` must hold twice as many floats. Points that are not
// finite do not reach the setter.
int32_t pdfSetAnnotVertices(Handle document, int32_t annotation, const float* points, int32_t pointCount) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetAnnotVertices(doc, annotation, PointsArgument(doc, page, points, pointCount));
    });
}
// Each piece of text takes four points, so two pieces need a `pointCount` of 8 and 16 floats.
int32_t pdfSetAnnotQuadPoints(Handle document, int32_t annotation, const float* points, int32_t pointCount) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetAnnotQuadPoints(doc, annotation, PointsArgument(doc, page, points, pointCount));
    });
}
// Adds a stroke and leaves those already there, as kNewStroke stands in for the index of an
// existing one.
int32_t SetInkList(Handle document, int32_t annotation, const float* points, int32_t pointCount) {
    return pdfSetInkStroke(document, annotation, kNewStroke, points, pointCount);
}
int32_t pdfSetInkStroke(Handle document, int32_t annotation, int32_t stroke, const float* points, int32_t pointCount) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetInkStroke(doc, annotation, stroke, PointsArgument(doc, page, points, pointCount));
    });
}

int32_t pdfSetAnnotColor(Handle document, int32_t annotation, int32_t which, int32_t, int32_t color) {
    // Only kAnnotInteriorColor means the interior; any other value sets the border's colour.
    return Forward(document, SetAnnotColor, annotation, which != kAnnotInteriorColor, color);
}
int32_t pdfSetAnnotOpacity(Handle document, int32_t annotation, double opacity) {
    return Forward(document, SetAnnotOpacity, annotation, opacity);
}
int32_t pdfSetAnnotIcon(Handle document, int32_t annotation, int32_t icon) {
    return Forward(document, SetAnnotIcon, annotation, icon);
}
int32_t pdfSetAnnotIconName(Handle document, int32_t annotation, const char* name) {
    // The setter takes a std::string, which must not be made from a null pointer, so null becomes
    // an empty name.
    return Forward(document, SetAnnotIconName, annotation, name ? name : "");
}
int32_t pdfSetAnnotTurns(Handle document, int32_t annotation, int32_t turns) {
    return Forward(document, SetAnnotTurns, annotation, turns);
}

int32_t pdfSetAnnotBorderWidth(Handle document, int32_t annotation, double width) {
    return Forward(document, SetAnnotBorderWidth, annotation, width);
}
int32_t pdfSetAnnotBorderStyle(Handle document, int32_t annotation, int32_t style) {
    return Forward(document, SetAnnotBorderStyle, annotation, style);
}
int32_t pdfSetAnnotDashPattern(Handle document, int32_t annotation, const float* lengths, int32_t count) {
    // A null pointer or a count of zero or less gives an empty span. Without the test, a negative
    // count would turn into a huge size in the cast.
    return Forward(document, SetAnnotDashPattern, annotation,
                   std::span(lengths, lengths && count > 0 ? static_cast<size_t>(count) : 0));
}
int32_t pdfSetAnnotBorderEffect(Handle document, int32_t annotation, int32_t intensity) {
    return Forward(document, SetAnnotBorderEffect, annotation, intensity);
}
int32_t pdfSetAnnotLineEndings(Handle document, int32_t annotation, int32_t startEnding, int32_t endEnding) {
    return Forward(document, SetAnnotLineEndings, annotation, startEnding, endEnding);
}
int32_t pdfSetLineLeaders(Handle document, int32_t annotation, double length, double extension, double offset) {
    return Forward(document, SetLineLeaders, annotation, length, extension, offset);
}
int32_t pdfSetLineCaption(Handle document, int32_t annotation, int32_t shown, double size) {
    return Forward(document, SetLineCaption, annotation, shown != 0, size);
}

int32_t pdfSetAnnotFlags(Handle document, int32_t annotation, int32_t flags) {
    return Forward(document, SetAnnotFlags, annotation, flags);
}
int32_t pdfSetAnnotOpen(Handle document, int32_t annotation, int32_t open) {
    return Forward(document, SetAnnotOpen, annotation, open != 0);
}
int32_t pdfSetAnnotString(Handle document, int32_t annotation, int32_t kind, AnnotText text) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return SetAnnotString(doc, annotation, kind, TextArgument(text)); });
}
int32_t pdfSetAnnotSubject(Handle document, int32_t annotation, AnnotText text) {
    // The subject is one of the kinds of string that pdfSetAnnotString handles, so the text is
    // converted there.
    return pdfSetAnnotString(document, annotation, kAnnotSubject, text);
}

int32_t pdfGroupAnnot(Handle document, int32_t annotation, int32_t target) {
    return Forward(document, GroupAnnot, annotation, target);
}

int32_t pdfCreateAnnotAP(Handle document, int32_t annotation) {
    // The -1 is the answer when ChangeDocument itself fails; otherwise the result of CreateAnnotAP
    // is returned.
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return CreateAnnotAP(doc, annotation); }, -1);
}

int32_t pdfSetAnnotMeasurement(Handle document, int32_t annotation, const TAnnotMeasurement* measurement) {
    // A null `measurement` gives false before the annotation is looked up.
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return measurement && SetAnnotMeasurement(doc, annotation, *measurement); });
}
int32_t pdfGetAnnotMeasurement(Handle document, int32_t annotation, TAnnotMeasurement* measurement) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        return measurement && GetAnnotMeasurement(doc, annot, *measurement);
    });
}

// The handle stays of use after this: pdfRestoreAnnot takes the same one to bring the annotation
// back.
int32_t pdfDeleteAnnot(Handle document, int32_t annotation) {
    return Forward(document, DeleteAnnot, annotation);
}
int32_t pdfRestoreAnnot(Handle document, int32_t annotation) {
    return Forward(document, RestoreAnnot, annotation);
}

// Take the snapshot before the change that is to be undone. An unknown handle gives an empty one,
// which pdfRestoreAnnotSnapshot answers with false.
AnnotSnapshot pdfSnapshotAnnot(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, SnapshotAnnot);
}
int32_t pdfRestoreAnnotSnapshot(Handle document, const AnnotSnapshot& snapshot) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return snapshot && RestoreAnnotSnapshot(doc, *snapshot); });
}

// The copy is empty when the handle is unknown, and pasting an empty copy gives 0.
AnnotCopy pdfCopyAnnot(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, CopyAnnot);
}
int32_t pdfPasteAnnot(Handle document, const AnnotCopy& copy, int32_t page, double x, double y) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        TTavroPdfPage* target = page > 0 ? doc.PageAt(page - 1) : nullptr;
        // The place is passed on as it comes, together with the target page, which need not be the
        // open one. The last argument is all that differs from pdfMoveAnnotToPage, which passes
        // true.
        return copy && target ? PasteAnnot(doc, *copy, *target, {x, y}, false) : 0;
    });
}

}  // namespace tavro
