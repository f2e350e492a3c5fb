#include <algorithm>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_info.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/api/arguments.h"
#include "engine/annots/appearance/free_text_layout.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/free_text_entries.h"
#include "engine/annots/measurements.h"
#include "engine/annots/taking_back.h"
#include "engine/api/annotation_data.h"
#include "engine/api/annotation_details.h"
#include "engine/api/contents.h"
#include "engine/document/annotations.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// More than a page holds. Shaping all of a megabyte that was pasted would take many seconds.
constexpr size_t kMostFreeTextLines = 1000;
constexpr char kPrivateTextKey[] = "TavroPrivate";

// A question about one annotation. It does not wait for pages that are being drawn, and imports nothing unless the
// handle is one that nobody has been given yet.
template <class Ask, class Result = decltype(PlainResult(std::declval<Ask>()(std::declval<TTavroPdfDoc&>(),
                                                                             std::declval<AnnotRecord&>())))>
Result AskAnnot(Handle document, int32_t handle, Ask ask, Result failure = {}) {
    if (handle > 0 && !ReadDocument(document, [&](const TTavroPdfDoc& doc) { return !!doc.annots.Find(handle); })) {
        ChangeDocument(document, [&](TTavroPdfDoc& doc) { return FindAnnotation(doc, handle) != nullptr; });
    }
    const auto call = [&](const TTavroPdfDoc&) -> Result {
        TTavroPdfDoc& doc = *DocFromHandle(document);
        AnnotRecord* annot = doc.annots.Find(handle);
        return annot ? PlainResult(ask(doc, *annot)) : failure;
    };
    return ReadDocument(document, call, failure);
}

// For a change that is given coordinates on the annotation's page.
template <class Change>
int32_t ChangeOnPage(Handle document, int32_t handle, Change change) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        const AnnotRecord* annot = FindLiveAnnotation(doc, handle);
        return annot && change(doc, annot->page);
    });
}

}  // namespace

int32_t pdfGetAnnotType(Handle document, int32_t annotation) {
    return AskAnnot(
        document, annotation, [&](TTavroPdfDoc& doc, AnnotRecord&) { return GetAnnotType(doc, annotation); }, -1);
}

int32_t pdfGetAnnotInfo(Handle document, int32_t annotation, TAnnotationInfo* info) {
    if (!info) return 0;
    *info = {};
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        *info = ReadAnnotInfo(doc, annot);
        return true;
    });
}

std::vector<int32_t> pdfGetPageAnnots(Handle document, int32_t page) {
    const auto isPending = [&](const TTavroPdfDoc& doc) {
        return doc.PageAt(page - 1) && doc.PageAt(page - 1)->annotationsPending;
    };
    if (page > 0 && ReadDocument(document, isPending)) {
        ChangeDocument(document, [&](TTavroPdfDoc& doc) {
            if (isPending(doc)) ImportPendingAnnotations(doc, *doc.PageAt(page - 1));
            return true;
        });
    }
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        std::vector<int32_t> handles;
        for (const AnnotRecord* annot : PageAnnotations(doc, std::max(page, 0) - 1)) handles.push_back(annot->handle);
        return handles;
    });
}

int32_t pdfHasOnlyPendingLinks(Handle document, int32_t page) {
    return ReadDocument(document, [&](const TTavroPdfDoc& doc) {
        return page > 0 && doc.PageAt(page - 1) && HasOnlyPendingLinks(doc, *doc.PageAt(page - 1));
    });
}

int32_t GetInkList(Handle document, int32_t annotation, float* points, int32_t* count) {
    if (!count) return 0;
    const int32_t room = points ? *count : INT32_MAX;
    *count = 0;
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        for (const std::vector<float>& stroke : ReadAnnotInfo(doc, annot).strokes) {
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
int32_t pdfSetAnnotVertices(Handle document, int32_t annotation, const float* points, int32_t pointCount) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetAnnotVertices(doc, annotation, PointsArgument(doc, page, points, pointCount));
    });
}
int32_t pdfSetAnnotQuadPoints(Handle document, int32_t annotation, const float* points, int32_t pointCount) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetAnnotQuadPoints(doc, annotation, PointsArgument(doc, page, points, pointCount));
    });
}
int32_t SetInkList(Handle document, int32_t annotation, const float* points, int32_t pointCount) {
    return pdfSetInkStroke(document, annotation, kNewStroke, points, pointCount);
}
int32_t pdfSetInkStroke(Handle document, int32_t annotation, int32_t stroke, const float* points, int32_t pointCount) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetInkStroke(doc, annotation, stroke, PointsArgument(doc, page, points, pointCount));
    });
}

int32_t pdfSetInkStrokes(Handle document, int32_t annotation, const std::vector<std::vector<float>>& strokes) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        std::vector<std::vector<Point>> points;
        for (const std::vector<float>& stroke : strokes)
            points.push_back(PointsArgument(doc, page, stroke.data(), static_cast<int32_t>(stroke.size() / 2)));
        return SetInkStrokes(doc, annotation, points);
    });
}

int32_t pdfSetAnnotColor(Handle document, int32_t annotation, int32_t which, int32_t, int32_t color) {
    return Forward(document, SetAnnotColor, annotation, which != kAnnotInteriorColor, color);
}
int32_t pdfSetAnnotOpacity(Handle document, int32_t annotation, double opacity) {
    return Forward(document, SetAnnotOpacity, annotation, opacity);
}
int32_t pdfSetAnnotIcon(Handle document, int32_t annotation, int32_t icon) {
    return Forward(document, SetAnnotIcon, annotation, icon);
}
int32_t pdfSetAnnotIconName(Handle document, int32_t annotation, const char* name) {
    return Forward(document, SetAnnotIconName, annotation, name ? name : "");
}

int32_t pdfSetAnnotBorderWidth(Handle document, int32_t annotation, double width) {
    return Forward(document, SetAnnotBorderWidth, annotation, width);
}
int32_t pdfSetAnnotBorderStyle(Handle document, int32_t annotation, int32_t style) {
    return Forward(document, SetAnnotBorderStyle, annotation, style);
}
int32_t pdfSetAnnotDashPattern(Handle document, int32_t annotation, const float* lengths, int32_t count) {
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

int32_t pdfGetLineDetails(Handle document, int32_t annotation, TLineDetails* details) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        if (!details || AnnotType(doc, annot) != kTypeLine) return false;
        const ObjectSource table(&doc.objects);
        *details = {table.RealKey(annot.dict, "LL", 0), table.RealKey(annot.dict, "LLE", 0),
                    table.RealKey(annot.dict, "LLO", 0), GetBoolOr(table.ResolveKey(annot.dict, "Cap"), false)};
        return true;
    });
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
    return pdfSetAnnotString(document, annotation, kAnnotSubject, text);
}
int32_t pdfSetAnnotInReplyTo(Handle document, int32_t annotation, int32_t target) {
    return Forward(document, SetAnnotInReplyTo, annotation, target);
}

int32_t pdfSetAnnotPrivateText(Handle document, int32_t annotation, std::u16string_view text) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        AnnotRecord* annot = FindLiveAnnotation(doc, annotation);
        if (annot) annot->dict->Set(kPrivateTextKey, NewPdfLitStr(TextArgument(text)));
        return annot != nullptr;
    });
}
std::u16string pdfGetAnnotPrivateText(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, [](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        return AnnotTextEntry(ObjectSource(&doc.objects), annot.dict, kPrivateTextKey);
    });
}

int32_t pdfCreateAnnotAP(Handle document, int32_t annotation) {
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return CreateAnnotAP(doc, annotation); }, -1);
}

int32_t pdfSetAnnotMeasurement(Handle document, int32_t annotation, const TAnnotMeasurement* measurement) {
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return measurement && SetAnnotMeasurement(doc, annotation, *measurement); });
}
int32_t pdfGetAnnotMeasurement(Handle document, int32_t annotation, TAnnotMeasurement* measurement) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        return measurement && GetAnnotMeasurement(doc, annot, *measurement);
    });
}

int32_t pdfGetFreeTextStrings(Handle document, int32_t annotation, TFreeTextStrings* strings) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        if (!strings || AnnotType(doc, annot) != kTypeFreeText) return false;
        const ObjectSource table(&doc.objects);
        *strings = {GetStringBytes(table.ResolveKey(annot.dict, "DA")), DefaultStyleText(table, annot.dict)};
        return true;
    });
}
int32_t pdfSetFreeTextStrings(Handle document, int32_t annotation, const TFreeTextStrings* strings) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        return strings &&
               SetFreeTextStrings(doc, annotation, strings->defaultAppearance, TextArgument(strings->defaultStyle));
    });
}

int32_t pdfSetFreeTextStyle(Handle document, int32_t annotation, const TFreeTextStyle* style, const Rect* box) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return style && SetFreeTextStyle(doc, annotation, *style, box); });
}
int32_t pdfGetFreeTextStyle(Handle document, int32_t annotation, TFreeTextStyle* style, Rect* box) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        if (!style || !annot.page || AnnotType(doc, annot) != kTypeFreeText) return false;
        const ObjectSource table(&doc.objects);
        const int pageRotation = annot.page->Geometry().Rotate();
        const TextFrame frame = ReadTextFrame(table, annot.dict);
        *style = ReadFreeTextStyle(table, annot.dict);
        style->rotation = frame.ShownRotation(pageRotation);
        if (box) *box = frame.Box(pageRotation);
        return true;
    });
}
int32_t pdfSetFreeTextCallout(Handle document, int32_t annotation, double anchorX, double anchorY, float kneeOffset,
                              int32_t ending) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetFreeTextCallout(doc, annotation, PointArgument(doc, page, anchorX, anchorY), kneeOffset, ending);
    });
}
int32_t pdfLayoutFreeText(Handle document, std::u16string_view text, const TFreeTextStyle* style, double width,
                          double height, TFreeTextLayout* layout) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {  // it may load fonts
        if (style && layout) *layout = FreeTextSetter(doc, text, *style).Layout(width, height, kMostFreeTextLines);
        return style && layout;
    });
}

int32_t pdfDeleteAnnot(Handle document, int32_t annotation) {
    return Forward(document, DeleteAnnot, annotation);
}
int32_t pdfRestoreAnnot(Handle document, int32_t annotation) {
    return Forward(document, RestoreAnnot, annotation);
}

AnnotSnapshot pdfSnapshotAnnot(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, SnapshotAnnot);
}
int32_t pdfRestoreAnnotSnapshot(Handle document, const AnnotSnapshot& snapshot) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return snapshot && RestoreAnnotSnapshot(doc, *snapshot); });
}

int32_t pdfGetAnnotPlace(Handle document, int32_t annotation) {
    return AskAnnot(
        document, annotation, [](TTavroPdfDoc&, const AnnotRecord& annot) { return AnnotPlace(annot); }, -1);
}
int32_t pdfSetAnnotPlace(Handle document, int32_t annotation, int32_t place) {
    return Forward(document, SetAnnotPlace, annotation, place);
}
int32_t pdfArrangeAnnot(Handle document, int32_t annotation, TAnnotArrangement arrangement) {
    return Forward(document, ArrangeAnnot, annotation, arrangement);
}

AnnotCopy pdfCopyAnnot(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, CopyAnnot);
}
int32_t pdfPasteAnnot(Handle document, const AnnotCopy& copy, int32_t page, double x, double y) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        TTavroPdfPage* target = page > 0 ? doc.PageAt(page - 1) : nullptr;
        return copy && target ? PasteAnnot(doc, *copy, *target, {x, y}) : 0;
    });
}

}  // namespace tavro
