#include "engine/api/annotation_details.h"

#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_properties.h"
#include "engine/annots/api/annotation_frame.h"
#include "engine/annots/free_text_entries.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

constexpr char kPrivateTextKey[] = "TavroPrivate";

}  // namespace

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

int32_t pdfGetLineDetails(Handle document, int32_t annotation, TLineDetails* details) {
    return AskAnnot(document, annotation, [&](TTavroPdfDoc& doc, const AnnotRecord& annot) {
        if (!details || AnnotType(doc, annot) != kTypeLine) return false;
        const ObjectSource table(&doc.objects);
        *details = {table.RealKey(annot.dict, "LL", 0), table.RealKey(annot.dict, "LLE", 0),
                    table.RealKey(annot.dict, "LLO", 0), GetBoolOr(table.ResolveKey(annot.dict, "Cap"), false)};
        return true;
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

}  // namespace tavro
