#include "engine/annots/annotation_properties.h"

#include <algorithm>
#include <cmath>

#include "engine/document/annotations.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

constexpr const char* kBorderStyles[] = {"S", "B", "I", "U", "D"};

constexpr struct TextEntry {
    const char* key;
    std::string AnnotRecord::*field;
} kTexts[] = {{"T", &AnnotRecord::author},
              {"Contents", &AnnotRecord::contents},
              {"NM", &AnnotRecord::uniqueName},
              {"Subj", &AnnotRecord::subject},
              {"DS", nullptr},
              {"RC", nullptr}};
constexpr int32_t kContents = 1, kSubject = 3;

template <class Change>
bool ChangeAnnot(TTavroPdfDoc& doc, int32_t handle, Change change) {
    AnnotRecord* annot = FindAnnotation(doc, handle);
    if (annot) change(*annot);
    return annot != nullptr;
}

template <class Change>
bool ChangeLook(TTavroPdfDoc& doc, int32_t handle, Change change) {
    return ChangeAnnot(doc, handle, [&](AnnotRecord& annot) {
        change(annot);
        annot.needsAppearance = true;
    });
}

void NoteChange(AnnotRecord& annot, AnnotChange change) {
    if (!std::ranges::count(annot.changeKeys, change)) annot.changeKeys.push_back(change);
}

PdfDictEntry* FindExtraEntry(AnnotRecord& annot, std::string_view key) {
    const auto found = std::ranges::find(annot.extraEntries, key, &PdfDictEntry::key);
    return found == annot.extraEntries.end() ? nullptr : &*found;
}

void SetExtraEntry(AnnotRecord& annot, const char* key, const IPtr<IPdfObj>& value) {
    std::erase_if(annot.extraEntries, [&](const PdfDictEntry& entry) { return entry.key == key; });
    annot.extraEntries.push_back({key, value});
}

void SetBorderEntry(AnnotRecord& annot, const char* key, const IPtr<IPdfObj>& value) {
    const PdfDictEntry* earlier = FindExtraEntry(annot, "BS");
    const IPtr<IPdfDict> style = CopyOfDict(earlier ? AsDict(earlier->value) : nullptr);
    style->Set(key, value);
    SetExtraEntry(annot, "BS", style);
}

// The value that the annotation has now for a key that no field of its record holds.
IPtr<IPdfObj> PresentEntry(const TTavroPdfDoc& doc, AnnotRecord& annot, const char* key) {
    const PdfDictEntry* entry = FindExtraEntry(annot, key);
    return entry ? entry->value : ObjectSource(&doc.objects).ResolveKey(annot.importedDict, key);
}

bool IsLink(const AnnotRecord& annot) {
    return annot.kind == kAnnotLink || annot.subtypeName == "Link";
}

// "/Font size Tf" out of a default appearance: a new colour is no reason for another font.
std::string FontOperation(const std::string& appearance) {
    const size_t end = appearance.rfind("Tf"), start = appearance.rfind('/', end);
    return end == std::string::npos || start == std::string::npos ? "/Helv 12 Tf"
                                                                  : appearance.substr(start, end + 2 - start);
}

void SetTextColor(const TTavroPdfDoc& doc, AnnotRecord& annot, int32_t color) {
    ContentStreamWriter appearance;
    appearance.text = FontOperation(GetStringBytes(PresentEntry(doc, annot, "DA"))) + " ";
    appearance({(color & 0xFF) / 255.0, (color >> 8 & 0xFF) / 255.0, (color >> 16 & 0xFF) / 255.0}, "rg");
    appearance.text.pop_back();
    SetExtraEntry(annot, "DA", NewPdfLitStr(appearance.text));
}

// Its corners and dashes stay.
void SetLinkBorder(const TTavroPdfDoc& doc, AnnotRecord& annot, double width) {
    const IPtr<IPdfArray> old = AsArray(PresentEntry(doc, annot, "Border")), border = NewPdfArray();
    for (uint32_t i = 0; i < 2; ++i) border->Append(old && old->Size() > 2 ? old->Get(i) : NewPdfInt(0));
    border->Append(NewPdfReal(width));
    if (old && old->Size() > 3) border->Append(old->Get(3));
    SetExtraEntry(annot, "Border", border);
}

Rect BoxAround(std::span<const float> coordinates) {
    Rect box{coordinates[0], coordinates[1], coordinates[0], coordinates[1]};
    for (size_t i = 2; i + 1 < coordinates.size(); i += 2) {
        box = box.United({coordinates[i], coordinates[i + 1], coordinates[i], coordinates[i + 1]});
    }
    return box;
}

}  // namespace

bool SetAnnotColor(TTavroPdfDoc& doc, int32_t handle, bool ofBorder, int32_t color) {
    return ChangeLook(doc, handle, [&](AnnotRecord& annot) {
        const std::string& subtype = annot.subtypeName;
        if (subtype == "FreeText") {
            SetTextColor(doc, annot, color);
        } else if (ofBorder || subtype == "Text" || subtype == "FileAttachment") {
            annot.color = color & 0xFFFFFF;
            annot.hasColor = true;
            NoteChange(annot, kChangeColor);
        } else {
            annot.interiorColor = color & 0xFFFFFF;
            annot.hasInteriorColor = true;
            NoteChange(annot, kChangeInteriorColor);
        }
    });
}

bool SetAnnotOpacity(TTavroPdfDoc& doc, int32_t handle, double opacity) {
    opacity = std::isnan(opacity) ? 1 : std::clamp(opacity, 0.0, 1.0);
    return ChangeLook(doc, handle, [&](AnnotRecord& annot) {
        annot.opacity = static_cast<float>(opacity);
        SetExtraEntry(annot, "CA", NewPdfReal(opacity));
    });
}

bool SetAnnotIcon(TTavroPdfDoc& doc, int32_t handle, int32_t index) {
    return ChangeLook(doc, handle, [&](AnnotRecord& annot) {
        annot.iconName = AnnotIconName(annot.subtypeName, index);
        annot.iconIndex = AnnotIconIndex(annot.subtypeName, annot.iconName);
        SetExtraEntry(annot, "Name", NewPdfName(annot.iconName));
    });
}

bool SetAnnotBorderWidth(TTavroPdfDoc& doc, int32_t handle, double width) {
    width = width > 0 && std::isfinite(width) ? width : 0;
    return ChangeLook(doc, handle, [&](AnnotRecord& annot) {
        annot.borderWidth = width;
        annot.shownBorderWidth = static_cast<float>(width);
        if (IsLink(annot)) SetLinkBorder(doc, annot, width);
        const bool hasStyle = !annot.borderStyleName.empty() || PresentEntry(doc, annot, "BS");  // it overrules /Border
        if (IsLink(annot) && !hasStyle) return;
        annot.hasBorderWidth = true;
        SetBorderEntry(annot, "W", NewPdfReal(width));
    });
}

bool SetAnnotBorderStyle(TTavroPdfDoc& doc, int32_t handle, int32_t style) {
    return ChangeLook(doc, handle, [&](AnnotRecord& annot) {
        annot.borderStyle = static_cast<size_t>(style) < std::size(kBorderStyles) ? style : 0;
        annot.borderStyleName = kBorderStyles[annot.borderStyle];
        NoteChange(annot, kChangeBorderStyle);
    });
}

bool SetAnnotDashPattern(TTavroPdfDoc& doc, int32_t handle, std::span<const float> lengths) {
    return ChangeLook(doc, handle, [&](AnnotRecord& annot) {
        SetBorderEntry(annot, "D", lengths.empty() ? NewPdfNull() : MakeRealArray(lengths));
    });
}

bool SetAnnotBorderEffect(TTavroPdfDoc& doc, int32_t handle, int32_t intensity) {
    const IPtr<IPdfDict> cloudy = NewPdfDict();
    cloudy->Set("S", NewPdfName("C"));
    cloudy->Set("I", NewPdfInt(std::min(intensity, 2)));
    return ChangeLook(doc, handle,
                      [&](AnnotRecord& annot) { SetExtraEntry(annot, "BE", intensity > 0 ? cloudy : NewPdfNull()); });
}

bool SetAnnotQuadPoints(TTavroPdfDoc& doc, int32_t handle, std::span<const float> coordinates) {
    return coordinates.size() >= 2 && ChangeLook(doc, handle, [&](AnnotRecord& annot) {
               annot.quadPoints.assign(coordinates.begin(), coordinates.end());
               SetExtraEntry(annot, "QuadPoints", MakeRealArray(coordinates));
               const Rect before = annot.rect.Normalised();
               annot.rect = IsLink(annot) ? BoxAround(coordinates) : before.United(BoxAround(coordinates));
               if (annot.rect != before) SetExtraEntry(annot, "Rect", MakeRectArray(annot.rect));
           });
}

bool SetAnnotFlags(TTavroPdfDoc& doc, int32_t handle, int32_t flags) {
    return ChangeAnnot(doc, handle, [&](AnnotRecord& annot) {
        annot.annotFlags = flags;
        annot.hasFlags = true;
        NoteChange(annot, kChangeFlags);
    });
}

bool SetAnnotOpen(TTavroPdfDoc& doc, int32_t handle, bool open) {
    return ChangeAnnot(doc, handle, [&](AnnotRecord& annot) {
        for (AnnotRecord* record : {&annot, doc.annots.Find(annot.popupHandle)}) {
            if (!record) continue;
            record->popupOpen = open;
            NoteChange(*record, kChangeOpen);
        }
    });
}

bool SetAnnotString(TTavroPdfDoc& doc, int32_t handle, int32_t kind, const std::string& text) {
    const TextEntry& which = kTexts[static_cast<size_t>(kind) < std::size(kTexts) ? kind : kContents];
    return ChangeAnnot(doc, handle, [&](AnnotRecord& annot) {
        const bool isNewComment = &which == &kTexts[kContents] && text != annot.contents;
        // Readers prefer the rich text, which would go on showing the old comment.
        if (isNewComment && !FindExtraEntry(annot, "RC")) SetExtraEntry(annot, "RC", NewPdfNull());
        if (isNewComment && annot.subtypeName == "FreeText") annot.needsAppearance = true;
        if (which.field) annot.*which.field = text;
        SetExtraEntry(annot, which.key, NewPdfLitStr(text));
    });
}

bool SetAnnotSubject(TTavroPdfDoc& doc, int32_t handle, const std::string& text) {
    return SetAnnotString(doc, handle, kSubject, text);
}

}  // namespace tavro
