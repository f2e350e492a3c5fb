#include "engine/document/annotations.h"

#include <algorithm>
#include <span>

#include "engine/document/pages/pages.h"

namespace tavro {
namespace {

constexpr struct {
    std::string_view subtype;
    TAnnotType type;
} kTypes[] = {{"Caret", kTypeCaret},
              {"Circle", kTypeCircle},
              {"FreeText", kTypeFreeText},
              {"Highlight", kTypeHighlight},
              {"Ink", kTypeInk},
              {"Line", kTypeLine},
              {"Polygon", kTypePolygon},
              {"PolyLine", kTypePolyLine},
              {"Popup", kTypePopup},
              {"Square", kTypeSquare},
              {"Squiggly", kTypeSquiggly},
              {"Stamp", kTypeStamp},
              {"StrikeOut", kTypeStrikeOut},
              {"Text", kTypeText},
              {"Underline", kTypeUnderline},
              {"Widget", kTypeWidget},
              {"3D", kType3D},
              {"Sound", kTypeSound},
              {"FileAttachment", kTypeFileAttachment},
              {"Redact", kTypeRedact},
              {"Watermark", kTypeWatermark},
              {"Movie", kTypeMovie},
              {"PrinterMark", kTypePrinterMark},
              {"Projection", kTypeProjection},
              {"RichMedia", kTypeRichMedia},
              {"Screen", kTypeScreen},
              {"TrapNet", kTypeTrapNet}};

constexpr std::string_view kTextIcons[] = {"Comment", "Help", "Insert", "Key", "NewParagraph", "Note", "Paragraph"};
constexpr std::string_view kStampIcons[] = {
    "Approved", "AsIs",     "Confidential", "Departmental",     "Draft",       "Experimental",
    "Expired",  "Final",    "ForComment",   "ForPublicRelease", "NotApproved", "NotForPublicRelease",
    "Sold",     "TopSecret"};
constexpr std::string_view kFileIcons[] = {"Graph", "Paperclip", "PushPin", "Tag"};

constexpr struct IconSet {
    std::string_view subtype;
    std::span<const std::string_view> names;
    std::string_view usual;
} kIconSets[] = {
    {"Text", kTextIcons, "Comment"}, {"Stamp", kStampIcons, "Draft"}, {"FileAttachment", kFileIcons, "PushPin"}};

const IconSet* IconsOf(std::string_view subtype) {
    const IconSet* found = std::ranges::find(kIconSets, subtype, &IconSet::subtype);
    return found == std::end(kIconSets) ? nullptr : found;
}

constexpr int32_t kLinkUri = 2, kLinkFile = 3;

void MarkDeleted(AnnotRecord& annot) {
    annot.deleted = true;
    annot.pageBeforeDeletion = annot.pageIndex;
    annot.pageIndex = -1;
    annot.furtherPageIndices.clear();
}

}  // namespace

int32_t AnnotTypeFromSubtype(std::string_view subtype) {
    const auto found =
        std::find_if(std::begin(kTypes), std::end(kTypes), [&](const auto& type) { return type.subtype == subtype; });
    return found == std::end(kTypes) ? kTypeUnknown : found->type;
}

int32_t AnnotIconIndex(std::string_view subtype, std::string_view icon) {
    const IconSet* icons = IconsOf(subtype);
    if (icon == "PaperClip") icon = "Paperclip";  // both spellings are about
    return icons ? static_cast<int32_t>(std::ranges::find(icons->names, icon) - icons->names.begin()) : -1;
}

std::string_view AnnotIconName(std::string_view subtype, int32_t index) {
    const IconSet& icons = IconsOf(subtype) ? *IconsOf(subtype) : kIconSets[0];
    const auto position = static_cast<size_t>(index);
    return position < icons.names.size() ? icons.names[position] : icons.usual;
}

AnnotRecord* FindAnnotation(TTavroPdfDoc& doc, int32_t handle) {
    ProcessPendingPages(doc);
    return doc.annots.Find(handle);
}

std::vector<const AnnotRecord*> PageAnnotations(const TTavroPdfDoc& doc, int32_t pageIndex) {
    std::vector<const AnnotRecord*> result;
    for (const AnnotRecord& annot : doc.annots) {
        if (annot.pageIndex == pageIndex) result.push_back(&annot);
    }
    return result;
}

int32_t GetAnnotType(TTavroPdfDoc& doc, int32_t handle) {
    const AnnotRecord* annot = FindAnnotation(doc, handle);
    if (!annot) return -1;
    if (annot->kind != kAnnotLink && annot->subtypeName != "Link") return AnnotTypeFromSubtype(annot->subtypeName);
    return annot->linkKind == kLinkUri ? kTypeWebLink : annot->linkKind == kLinkFile ? kTypeFileLink : kTypePageLink;
}

int32_t AnnotCount(TTavroPdfDoc& doc) {
    ProcessPendingPages(doc);
    return static_cast<int32_t>(std::count_if(doc.annots.begin(), doc.annots.end(), [](const AnnotRecord& annot) {
        return annot.pageIndex >= 0 || annot.kind == kAnnotImported || annot.deleted;
    }));
}

bool DeleteAnnot(TTavroPdfDoc& doc, int32_t handle) {
    AnnotRecord* annot = doc.annots.Find(handle);
    if (!annot || annot->deleted) return false;
    MarkDeleted(*annot);
    AnnotRecord* popup = annot->popupHandle >= 0 ? doc.annots.Find(annot->popupHandle) : nullptr;
    if (popup && !popup->deleted) MarkDeleted(*popup);
    return true;
}

bool RemoveAnnotFromPage(TTavroPdfDoc& doc, int32_t page, int32_t handle) {
    AnnotRecord* annot = doc.annots.Find(handle);
    if (!doc.PageAt(page - 1) || !annot || annot->pageIndex != page - 1) return false;
    annot->pageIndex = -1;
    return true;
}

std::string AnnotExtraEntryText(const AnnotRecord& annot, std::string_view key) {
    const auto found = std::find_if(annot.extraEntries.rbegin(), annot.extraEntries.rend(),
                                    [&](const PdfDictEntry& entry) { return entry.key == key; });
    return found == annot.extraEntries.rend() ? std::string() : GetStringBytes(found->value);
}

}  // namespace tavro
