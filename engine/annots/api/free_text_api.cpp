/*
 * Answers callers' questions about text boxes and passes on changes to their style and callout.
 * Apart from the line height, the work of each function runs in a callback inside ChangeDocument,
 * ChangeOnPage or AskAnnot, which hand it the document and, for questions about an annotation, its
 * record. Pointers that the callbacks follow are tested there first. Layout and missing letters
 * both come from a temporary FreeTextSetter made from the document, the text and the style.
 */
#include "engine/api/free_text.h"

#include "engine/annots/annotation_properties.h"
#include "engine/annots/api/annotation_frame.h"
#include "engine/annots/appearance/free_text_layout.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/appearance/shown_things.h"
#include "engine/annots/free_text_entries.h"

namespace tavro {
namespace {

// More than a page holds. Shaping all of a megabyte that was pasted would take many seconds.
constexpr size_t kMostFreeTextLines = 1000;

}  // namespace

int32_t pdfSetFreeTextStyle(Handle document, int32_t annotation, const TFreeTextStyle* style, const Rect* box) {
    // A null style ends the call as a failure before it is dereferenced, while a null box is
    // passed on as it is.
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
        // These two come after the style was read, because they overwrite the fill colour and the
        // border width that it took from the entries.
        if (HasUnseenBackground(doc, annot)) style->fillColor = kNoColor;
        if (HasUnseenBorder(doc, annot)) style->borderWidth = 0;
        // The angle and the box are both worked out from the same page rotation, so that they
        // agree with each other.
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
                          double height, TFreeTextLayout* layout, int32_t annotation) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {  // it may load fonts
        if (!style || !layout) return false;
        // Zero stands for text that has no annotation yet. Then, and when no record is found,
        // `parts` stays empty and the text is laid out in `style` alone.
        const AnnotRecord* annot = annotation ? FindLiveAnnotation(doc, annotation) : nullptr;
        std::vector<FreeTextPart> parts;
        if (annot) parts = FreeTextPartsFor(ObjectSource(&doc.objects), annot->dict, text);
        *layout = FreeTextSetter(doc, text, *style, parts).Layout(width, height, kMostFreeTextLines);
        return true;
    });
}

double pdfLineHeight(std::u16string_view text) {
    return LineHeightOf(text);
}

int32_t pdfKeepsTextLook(Handle document, int32_t annotation) {
    return AskAnnot(document, annotation, [](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        const ObjectSource table(&doc.objects);
        return KeepsTextLook(doc.cache, table, annot.dict,
                             AsStream(table.Resolve(UnfadedAppearance(table, annot.dict))));
    });
}

std::u16string pdfGetMissingLetters(Handle document, std::u16string_view text, const TFreeTextStyle* style) {
    std::u16string missing;
    ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // With a null style the result stays empty, the same as for text that lacks no letters.
        if (style) missing = FreeTextSetter(doc, text, *style).MissingLetters();
        return true;
    });
    return missing;
}

}  // namespace tavro
