/*
 * Keeps the annotation records of a document and answers questions about their types, icons,
 * pop-ups and replies. AddAnnotation gives each record a handle, lists it on its page and notes
 * which object it belongs to; those notes later let the pop-ups and replies of an annotation be
 * found from its side. Deleting and restoring work on such a whole family and only set marks on
 * the records. Records appear as pages are imported, so some lookups import all pages first while
 * others see just what is already there.
 */
#include "engine/document/annotations.h"

#include <algorithm>
#include <span>
#include <unordered_set>
#include <utility>

#include "engine/document/pages/pages.h"

namespace tavro {
namespace {

// Read in both directions. "Link" is missing because it stands for several types, which AnnotType
// tells apart by the link's action.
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

// The position of a name is its icon index, in this and the next two lists, so reordering them
// changes what an index means.
constexpr std::string_view kTextIcons[] = {"Comment", "Help", "Insert", "Key", "NewParagraph", "Note", "Paragraph"};
constexpr std::string_view kStampIcons[] = {
    "Approved", "AsIs",     "Confidential", "Departmental",     "Draft",       "Experimental",
    "Expired",  "Final",    "ForComment",   "ForPublicRelease", "NotApproved", "NotForPublicRelease",
    "Sold",     "TopSecret"};
constexpr std::string_view kFileIcons[] = {"Graph", "Paperclip", "PushPin", "Tag"};

constexpr struct IconSet {
    std::string_view subtype;
    std::span<const std::string_view> names;
    // The name for an index outside the list.
    std::string_view usual;
} kIconSets[] = {
    {"Text", kTextIcons, "Comment"}, {"Stamp", kStampIcons, "Draft"}, {"FileAttachment", kFileIcons, "PushPin"}};

const IconSet* IconsOf(std::string_view subtype) {
    const IconSet* found = std::ranges::find(kIconSets, subtype, &IconSet::subtype);
    return found == std::end(kIconSets) ? nullptr : found;
}

// The object that an annotation belongs to: what it answers, or what it is the pop-up of.
int32_t OwnerObject(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    // NoteAnnotReferences takes 0 to mean that there is no owner.
    return RefObjNum(annot.dict->Get(AnnotSubtype(doc, annot) == "Popup" ? "Parent" : "IRT"));
}

// What depends on an annotation by itself, its pop-up and replies, in the order in which they came.
std::vector<AnnotRecord*> DirectDependents(TTavroPdfDoc& doc, const AnnotRecord& annot) {
    std::vector<AnnotRecord*> result;
    // Links are followed from both sides: first the pop-up that the annotation names, then the
    // records that name the annotation. A pop-up linked both ways appears twice in the result.
    AnnotRecord* named = AnnotOfObject(doc, RefObjNum(annot.dict->Get("Popup")));
    if (named && AnnotSubtype(doc, *named) == "Popup") result.push_back(named);
    // Some producers name a pop-up's parent only.
    const auto [first, last] = doc.annots->referrers.equal_range(annot.object);
    for (auto referrer = first; referrer != last; ++referrer) {
        AnnotRecord* other = doc.annots->Find(referrer->second);
        // The note was made when the record was added, and its dictionary may have changed since,
        // so the owner is read again.
        if (OwnerObject(doc, *other) == annot.object) result.push_back(other);
    }
    // Handles count upwards as records are added, so sorting by them gives the order of arrival.
    std::ranges::sort(result, {}, &AnnotRecord::handle);
    return result;
}

}  // namespace

int32_t AnnotTypeFromSubtype(std::string_view subtype) {
    const auto found =
        std::find_if(std::begin(kTypes), std::end(kTypes), [&](const auto& type) { return type.subtype == subtype; });
    return found == std::end(kTypes) ? kTypeUnknown : found->type;
}

std::string_view SubtypeOfAnnotType(int32_t type) {
    for (const auto& known : kTypes) {
        if (known.type == type) return known.subtype;
    }
    return {};
}

// A name that is not in the list gives the size of the list, 7 for "Text", which AnnotIconName
// turns back into the usual icon. A subtype without icons gives -1.
int32_t AnnotIconIndex(std::string_view subtype, std::string_view icon) {
    const IconSet* icons = IconsOf(subtype);
    if (icon == "PaperClip") icon = "Paperclip";  // both spellings are about
    return icons ? static_cast<int32_t>(std::ranges::find(icons->names, icon) - icons->names.begin()) : -1;
}

std::string_view AnnotIconName(std::string_view subtype, int32_t index) {
    // A subtype without icons is treated like "Text".
    const IconSet& icons = IconsOf(subtype) ? *IconsOf(subtype) : kIconSets[0];
    // A negative index becomes a huge number here and so fails the range check below.
    const auto position = static_cast<size_t>(index);
    return position < icons.names.size() ? icons.names[position] : icons.usual;
}

AnnotRecord& AddAnnotation(TTavroPdfDoc& doc, TTavroPdfPage& page, const IPtr<IPdfDict>& dict, int32_t object) {
    ImportPendingAnnotations(doc, page);  // they lie below it
    // An annotation that already has an object number keeps it; with 0, Append below provides a
    // new one.
    if (object) doc.objects.Store(static_cast<uint32_t>(object), dict);
    AnnotRecord& annot = doc.annots->emplace_back();
    // The size after adding, so handles start at 1 and 0 can mean none.
    annot.handle = static_cast<int32_t>(doc.annots->size());
    annot.object = object ? object : static_cast<int32_t>(doc.objects.Append(dict));
    annot.dict = dict;
    annot.page = &page;
    page.annotations.push_back(annot.handle);
    doc.annots->handleOfObject[annot.object] = annot.handle;
    // Comes last because it reads the dictionary and handle set above.
    NoteAnnotReferences(doc, annot);
    return annot;
}

// Keyed by the owner's object number, so a reply can be noted before the annotation that it
// answers is known. If /IRT or /Parent is changed later, the record must be noted again, or
// DirectDependents will not find it under its new owner.
void NoteAnnotReferences(TTavroPdfDoc& doc, const AnnotRecord& annot) {
    if (const int32_t owner = OwnerObject(doc, annot)) doc.annots->referrers.emplace(owner, annot.handle);
}

AnnotRecord* FindAnnotation(TTavroPdfDoc& doc, int32_t handle) {
    // A handle not known yet may belong to a page that has not been imported. Numbers below 1 are
    // no handles and do not cause the import.
    if (handle > 0 && !doc.annots->Find(handle)) ImportAllAnnotations(doc);
    return doc.annots->Find(handle);
}

// Does not import: null can also mean that the annotation's page has not been read yet.
AnnotRecord* AnnotOfObject(TTavroPdfDoc& doc, int32_t object) {
    const auto found = doc.annots->handleOfObject.find(object);
    return found == doc.annots->handleOfObject.end() ? nullptr : doc.annots->Find(found->second);
}

// The document is const, so pending annotations are not imported and do not appear in the list.
std::vector<const AnnotRecord*> PageAnnotations(const TTavroPdfDoc& doc, int32_t pageIndex) {
    std::vector<const AnnotRecord*> result;
    const TTavroPdfPage* page = doc.PageAt(pageIndex);
    if (!page) return result;
    for (const int32_t handle : page->annotations) {
        if (const AnnotRecord* annot = doc.annots->Find(handle); annot->PageIndex() >= 0) result.push_back(annot);
    }
    return result;
}

std::string AnnotSubtype(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    return ObjectSource(&doc.objects).NameKey(annot.dict, "Subtype");
}

TAnnotType AnnotType(const TTavroPdfDoc& doc, const AnnotRecord& annot) {
    const std::string subtype = AnnotSubtype(doc, annot);
    if (subtype != "Link") return static_cast<TAnnotType>(AnnotTypeFromSubtype(subtype));
    const ObjectSource table(&doc.objects);
    const std::string action = table.NameKey(table.ResolveKeyDict(annot.dict, "A"), "S");
    // A link with another action, or with none, counts as a page link.
    return action == "URI" ? kTypeWebLink : action == "GoToR" || action == "Launch" ? kTypeFileLink : kTypePageLink;
}

// Gives -1 for an unknown handle and for a record whose PageIndex is negative.
int32_t GetAnnotType(TTavroPdfDoc& doc, int32_t handle) {
    const AnnotRecord* annot = FindAnnotation(doc, handle);
    return annot && annot->PageIndex() >= 0 ? AnnotType(doc, *annot) : -1;
}

int32_t AnnotCount(TTavroPdfDoc& doc) {
    ImportAllAnnotations(doc);
    size_t count = 0;
    // Deleted annotations are counted too, since DeleteAnnot leaves the lists of the pages as they
    // are.
    for (int32_t i = 0; i < doc.PageCount(); ++i) count += doc.PageAt(i)->annotations.size();
    return static_cast<int32_t>(count);
}

// If several pop-ups are left, the one that the annotation names and the others compete by handle,
// and the lowest wins.
AnnotRecord* PopupOf(TTavroPdfDoc& doc, const AnnotRecord& annot) {
    for (AnnotRecord* other : DirectDependents(doc, annot)) {
        if (!other->deleted && AnnotSubtype(doc, *other) == "Popup") return other;
    }
    return nullptr;
}

// Goes breadth first, with the annotation itself in front, and includes records that are marked as
// deleted.
std::vector<AnnotRecord*> WithDependents(TTavroPdfDoc& doc, AnnotRecord& annot) {
    std::vector<AnnotRecord*> family{&annot};
    std::unordered_set<const AnnotRecord*> seen{&annot};  // replies may run in a circle
    // The list grows while it is walked, so it needs an index: push_back could invalidate an
    // iterator.
    for (size_t i = 0; i < family.size(); ++i) {
        for (AnnotRecord* other : DirectDependents(doc, *family[i])) {
            if (seen.insert(other).second) family.push_back(other);
        }
    }
    return family;
}

bool DeleteAnnot(TTavroPdfDoc& doc, int32_t handle) {
    AnnotRecord* annot = FindAnnotation(doc, handle);
    if (!annot || annot->deleted) return false;
    for (AnnotRecord* member : WithDependents(doc, *annot)) {
        // A member that was deleted earlier keeps its old deletedWith. If reply 5 is deleted and
        // then its parent 3, restoring 3 leaves 5 deleted.
        if (!std::exchange(member->deleted, true)) member->deletedWith = handle;
    }
    return true;
}

bool RestoreAnnot(TTavroPdfDoc& doc, int32_t handle) {
    // Looks without importing, because a deleted annotation must already have a record.
    AnnotRecord* annot = doc.annots->Find(handle);
    if (!annot || !annot->deleted || !annot->page) return false;
    for (AnnotRecord* member : WithDependents(doc, *annot)) {
        // Compares with the record's own mark, not with the handle. If 3 took its reply 4 along,
        // restoring 4 brings back 4 and those of its dependents that went with 3, while 3 stays
        // deleted.
        if (member->deletedWith == annot->deletedWith) member->deleted = false;
    }
    return true;
}

}  // namespace tavro
