#include "engine/annots/annotation_dictionary.h"

#include "engine/annots/generated_appearance.h"
#include "engine/document/values/values.h"
#include "engine/generate/templates.h"

namespace tavro {
namespace {

void SetOrRemove(const IPtr<IPdfDict>& dict, const std::string& key, const IPtr<IPdfObj>& value) {
    value->Type() == kPdfNull ? dict->Remove(key) : dict->Set(key, value);
}

// A border style of the annotation's own: one in the file may be shared with others. /BS overrules /Border, so a new
// one begins with what that says.
IPtr<IPdfDict> OwnBorderStyle(const ObjectSource& table, const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfDict> old = table.ResolveKeyDict(dict, "BS"), style = CopyOfDict(old);
    if (const IPtr<IPdfArray> border = table.ResolveKeyArray(dict, "Border"); !old && border && border->Size() > 2) {
        style->Set("W", border->Get(2));
        if (table.ResolveArray(border->Get(3))) {
            style->Set("S", NewPdfName("D"));
            style->Set("D", border->Get(3));
        }
    }
    dict->Set("BS", style);
    return style;
}

void ApplyChange(const ObjectSource& table, const AnnotRecord& annot, int32_t change, const IPtr<IPdfDict>& dict) {
    switch (change) {
        case kChangeInteriorColor:
            return dict->Set("IC", MakeColorArray(annot.interiorColor));
        case kChangeColor:
            return dict->Set("C", MakeColorArray(annot.color));
        case kChangeBorderStyle:
            return OwnBorderStyle(table, dict)->Set("S", NewPdfName(annot.borderStyleName));
        case kChangeFlags:
            return dict->Set("F", NewPdfInt(annot.annotFlags));
        case kChangeOpen:
            return dict->Set("Open", NewPdfBool(annot.popupOpen));
        default:
            return;
    }
}

// A border style adds to the one that is there; anything else replaces it.
void ApplyExtraEntry(const ObjectSource& table, const PdfDictEntry& entry, const IPtr<IPdfDict>& dict) {
    const IPtr<IPdfDict> added = entry.key == "BS" ? AsDict(entry.value) : nullptr;
    if (!added) return SetOrRemove(dict, entry.key, entry.value);
    const IPtr<IPdfDict> style = OwnBorderStyle(table, dict);
    for (uint32_t i = 0; i < added->Count(); ++i) SetOrRemove(style, added->KeyAt(i), added->ValueAt(i));
}

void SetAppearance(const IPtr<IPdfDict>& dict, const IPtr<IPdfObj>& form) {
    const IPtr<IPdfDict> appearances = NewPdfDict();
    appearances->Set("N", form);
    dict->Set("AP", appearances);
    dict->Remove("AS");
}

// A shape is all in its entries, and can be drawn anew from them. The appearance of a stamp, a note or a free text
// holds more than those, and stays until another is made for it.
void RenewAppearance(const ObjectSource& table, const IPtr<IPdfDict>& dict) {
    if (!IsShape(table.NameKey(dict, "Subtype"))) return;
    dict->Remove("AP");
    // Clouds and captions are left to each reader: an appearance without them would hide them from all.
    const bool isCloudy = table.NameKey(table.ResolveKeyDict(dict, "BE"), "S") == "C";
    if (isCloudy || GetBoolOr(table.ResolveKey(dict, "Cap"), false)) return;
    if (const IPtr<IPdfStreamObj> form = GenerateShapeAppearance(table, dict)) SetAppearance(dict, form);
}

IPtr<IPdfArray> PointArray(const std::vector<double>& points) {
    return MakeRealArray(std::vector<float>(points.begin(), points.end()));
}

// What an annotation that was made here looks like.
IPtr<IPdfDict> AuthoredDictionary(const AnnotRecord& annot) {
    constexpr const char* kShapes[] = {"Link", "Circle", "Square", "Ink", "Line", "Polygon", "PolyLine"};  // by kind
    const bool isShape = annot.kind >= 0 && annot.kind < std::ssize(kShapes);
    const IPtr<IPdfDict> dict = NewPdfDict(), style = NewPdfDict();
    dict->Set("Subtype", NewPdfName(isShape && annot.subtypeName.empty() ? kShapes[annot.kind] : annot.subtypeName));
    dict->Set("Rect", MakeRectArray(annot.rect));
    if (annot.hasColor) dict->Set("C", MakeColorArray(annot.color));
    if (annot.hasInteriorColor) dict->Set("IC", MakeColorArray(annot.interiorColor));
    if (annot.opacity < 1) dict->Set("CA", NewPdfReal(annot.opacity));
    if (annot.hasBorderWidth) {
        style->Set("W", NewPdfReal(annot.borderWidth));
        dict->Set("BS", style);
    }
    if (!annot.quadPoints.empty()) dict->Set("QuadPoints", MakeRealArray(annot.quadPoints));
    if (!annot.vertices.empty()) dict->Set("Vertices", MakeRealArray(annot.vertices));
    if (annot.kind == kAnnotLine) dict->Set("L", PointArray(annot.points));
    if (annot.kind == kAnnotInk) {
        const IPtr<IPdfArray> strokes = NewPdfArray();
        strokes->Append(PointArray(annot.points));
        for (const std::vector<double>& stroke : annot.moreStrokes) strokes->Append(PointArray(stroke));
        dict->Set("InkList", strokes);
    }
    return dict;
}

}  // namespace

IPtr<IPdfDict> AnnotDictionary(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const TemplateRecord* shown = FindTemplate(doc, annot.templateHandle);
    const bool isChanged = !annot.changeKeys.empty() || !annot.extraEntries.empty() || annot.needsAppearance || shown;
    if (annot.importedDict && !isChanged) return annot.importedDict;

    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> dict = annot.importedDict ? CopyOfDict(annot.importedDict) : AuthoredDictionary(annot);
    for (const int32_t change : annot.changeKeys) ApplyChange(table, annot, change, dict);
    for (const PdfDictEntry& entry : annot.extraEntries) ApplyExtraEntry(table, entry, dict);
    if (shown) {
        SetAppearance(dict, NewPdfRef(shown->object, 0));
    } else if (annot.needsAppearance) {
        RenewAppearance(table, dict);
    }
    return dict;
}

}  // namespace tavro
