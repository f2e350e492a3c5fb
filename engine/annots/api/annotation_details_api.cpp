/*
 * Reads and changes the finer details of annotations: the style strings of free texts, leaders and
 * captions of lines, turns, units of measure, appearances as XML, strokes of ink, and a private
 * text. Questions go through AskAnnot, which also reaches deleted annotations, while changes need
 * a live one. The private text is tied to the look of the annotation: it is stored with a mark
 * made from the appearance, and is only handed out again while the mark still fits. So it has to
 * be written after the appearance has been changed, not before.
 */
#include "engine/api/annotation_details.h"

#include <cmath>

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/api/annotation_frame.h"
#include "engine/annots/appearance/appearance_xml.h"
#include "engine/annots/appearance/drawn_strokes.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/appearance/shown_things.h"
#include "engine/annots/free_text_entries.h"
#include "engine/content/operators/cached_values.h"
#include "engine/cos/number_format.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// Both entries are in the annotation's own dictionary and are written together: the text, and the
// mark of the picture it belongs to.
constexpr char kPrivateTextKey[] = "TavroPrivate", kPictureKey[] = "TavroPrivateOf";

// What the picture is like for which a private text was written.
std::string PictureMark(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(UnfadedAppearance(table, annot.dict)));
    // Without an appearance stream the mark is empty, which pdfGetAnnotPrivateText takes as
    // nothing to compare with.
    if (!form) return {};
    const ShownThings& shown = *WhatFormShows(doc.cache, table, form);
    const Matrix matrix = ReadMatrix(table, form);
    // The angle of the matrix is rounded to hundredths of a radian, so that tiny differences in
    // its numbers seldom matter. A quarter turn has a = 0 and b = 1, which gives 1.5708 and thus
    // 1.57.
    std::string mark =
        FormatReal(std::round(std::atan2(matrix.b, matrix.a) * 100) / 100) + " " + std::to_string(shown.codes);
    for (const int32_t count : {shown.paths, shown.lines, shown.curves, shown.rectangles})
        mark += " " + std::to_string(count);
    // The sets run in ascending order and hold each colour once, so the order in which things are
    // drawn does not affect the mark. Changing the order or format of any part would make the
    // marks already stored in documents fail to match.
    for (const std::set<int32_t>& colors : {shown.strokeColors, shown.fillColors}) {
        for (const int32_t color : colors) mark += " " + std::to_string(color);
    }
    return mark;
}

}  // namespace

int32_t pdfGetFreeTextStrings(Handle document, int32_t annotation, TFreeTextStrings* strings) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        if (!strings || AnnotType(doc, annot) != kTypeFreeText) return false;
        const ObjectSource table(&doc.objects);
        *strings = {GetStringBytes(table.ResolveKey(annot.dict, "DA")), DefaultStyleText(table, annot.dict),
                    AnnotTextEntry(table, annot.dict, "RC")};
        return true;
    });
}

int32_t pdfSetFreeTextStrings(Handle document, int32_t annotation, const TFreeTextStrings* strings) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // The appearance string is passed on as bytes, while the style may come as wide text and
        // is turned into a PDF text string.
        return strings &&
               SetFreeTextStrings(doc, annotation, strings->defaultAppearance, TextArgument(strings->defaultStyle));
    });
}

// Entries that are missing read as 0 or false. The caption counts as above the line only when CP
// is Top, so a missing CP means that it is not.
int32_t pdfGetLineDetails(Handle document, int32_t annotation, TLineDetails* details) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        if (!details || AnnotType(doc, annot) != kTypeLine) return false;
        const ObjectSource table(&doc.objects);
        *details = {table.RealKey(annot.dict, "LL", 0), table.RealKey(annot.dict, "LLE", 0),
                    table.RealKey(annot.dict, "LLO", 0), GetBoolOr(table.ResolveKey(annot.dict, "Cap"), false),
                    table.NameKey(annot.dict, "CP") == "Top"};
        return true;
    });
}

// False without an appearance stream or a rectangle, as there is then nothing to hit. The point
// and `reach` are passed on as they come, without ToPdfRect.
int32_t pdfIsInkDrawnAt(Handle document, int32_t annotation, double x, double y, double reach) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        const ObjectSource table(&doc.objects);
        const IPtr<IPdfStreamObj> form = AsStream(table.Resolve(ShownAppearance(table, annot.dict)));
        const std::optional<Rect> rect = AnnotRect(table, annot.dict);
        return form && rect && IsDrawnAt(doc.cache, table, {form, *rect}, {x, y}, reach);
    });
}

int32_t pdfSetCaptionAbove(Handle document, int32_t annotation, int32_t above) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        AnnotRecord* annot = FindLiveAnnotation(doc, annotation);
        if (!annot || AnnotType(doc, *annot) != kTypeLine) return false;
        // When the caption is not to be above, the entry is removed instead of being given another
        // name; pdfGetLineDetails reads both alike.
        SetOrRemove(annot->dict, "CP", above ? NewPdfName("Top") : nullptr);
        RenewAppearance(doc, *annot, RectFit::Tight);
        return true;
    });
}

// Quarter turns as seen on the page, with the page's own rotation taken off. Kinds other than
// stamps and carets give 0, as does an annotation without a page.
int32_t pdfGetAnnotTurns(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, [](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        const TAnnotType type = AnnotType(doc, annot);
        if ((type != kTypeStamp && type != kTypeCaret) || !annot.page) return 0;
        const double degrees = ObjectSource(&doc.objects).RealKey(annot.dict, "Rotate", 0);
        // The mask brings the result into 0 to 3, also for negative numbers. With Rotate 0 on a
        // page turned by 90, (0 - 90) / 90 is -1, and -1 & 3 is 3.
        return static_cast<int32_t>(std::lround((degrees - annot.page->Geometry().Rotate()) / 90)) & 3;
    });
}

std::string pdfGetMeasureUnits(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, MeasureXml);
}
int32_t pdfSetMeasureUnits(Handle document, int32_t annotation, std::string_view xml) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        AnnotRecord* annot = FindLiveAnnotation(doc, annotation);
        return annot && SetMeasureXml(doc, *annot, xml);
    });
}

int32_t pdfSetAnnotFrame(Handle document, int32_t annotation, double x, double y, double width, double height) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        return SetAnnotFrame(doc, annotation, ToPdfRect(doc, page, x, y, width, height));
    });
}

std::string pdfGetAnnotAppearance(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, AppearanceXml);
}
// The XML is applied first, and when that fails the rectangles stay as they were. A null `rect`
// changes the appearance alone.
int32_t pdfSetAnnotAppearance(Handle document, int32_t annotation, std::string_view xml, const Rect* rect) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        AnnotRecord* annot = FindLiveAnnotation(doc, annotation);
        if (!annot || !SetAppearanceXml(doc, *annot, xml)) return false;
        if (!rect) return true;
        const ObjectSource table(&doc.objects);
        // The inner rectangle is cut to the new outer one. When they no longer overlap, the outer
        // one serves for both, so that no empty inner rectangle is stored.
        const Rect stored = StoredAnnotRect(table, annot->dict, rect->Normalised(), annot->page->Geometry().Rotate()),
                   inner = AnnotInnerRect(table, annot->dict).Intersected(stored);
        SetAnnotRects(annot->dict, stored, inner.IsEmpty() ? stored : inner);
        return true;
    });
}

// Each stroke is a flat list of x and y in turn. Halving its size drops a last x without a y: 5
// numbers give 2 points. A stroke whose points are all left out is still passed on, as an empty
// one.
int32_t pdfSetInkStrokes(Handle document, int32_t annotation, const std::vector<std::vector<float>>& strokes) {
    return ChangeOnPage(document, annotation, [&](TTavroPdfDoc& doc, const TTavroPdfPage* page) {
        std::vector<std::vector<Point>> points;
        for (const std::vector<float>& stroke : strokes)
            points.push_back(PointsArgument(doc, page, stroke.data(), static_cast<int32_t>(stroke.size() / 2)));
        return SetInkStrokes(doc, annotation, points);
    });
}

int32_t pdfSetAnnotPrivateText(Handle document, int32_t annotation, std::u16string_view text) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        AnnotRecord* annot = FindLiveAnnotation(doc, annotation);
        if (!annot) return false;
        annot->dict->Set(kPrivateTextKey, NewPdfLitStr(TextArgument(text)));
        // The mark is taken from the appearance as it is now. A later change that alters the mark
        // makes the text unavailable, though it stays in the dictionary.
        annot->dict->Set(kPictureKey, NewPdfLitStr(PictureMark(doc, *annot)));
        return true;
    });
}

std::u16string pdfGetAnnotPrivateText(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, [](TTavroPdfDoc& doc, const AnnotRecord& annot) -> std::u16string {
        const ObjectSource table(&doc.objects);
        const std::string mark = GetStringBytes(table.ResolveKey(annot.dict, kPictureKey));
        // A text without a mark is returned whatever the picture looks like. One whose mark
        // differs was written for another look, and the caller gets an empty string.
        if (!mark.empty() && mark != PictureMark(doc, annot)) return {};
        return AnnotTextEntry(table, annot.dict, kPrivateTextKey);
    });
}

}  // namespace tavro
