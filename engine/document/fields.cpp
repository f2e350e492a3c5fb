/*
 * Manages form fields as a tree of entries that are linked by handles. Names and inherited values
 * are found by climbing to the parents, presence and deletion by visiting the family below an
 * entry. A deleted field stays in the list with a mark, so it can be restored, and PruneFields
 * turns such marks and lost pages into changes for a saved file. Lookups by handle or name first
 * import the annotations of pending pages, because fields of those pages may not be registered
 * before.
 */
#include "engine/document/fields.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "engine/document/annotations.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// Bounds each climb to the parents, so that a file whose parents form a circle can't hang it.
constexpr int kMaxFieldDepth = 64;

std::u16string PartialName(const TTavroPdfDoc& doc, const FormFieldEntry& field) {
    return PdfTextToWide(GetStringBytes(ObjectSource(&doc.objects).ResolveKey(field.FieldDict, "T")));
}

// A careless file has widgets and fields side by side under one node, which is then the field of those widgets.
bool IsTerminalField(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    return !entry.IsKid || std::ranges::any_of(entry.KidHandles, [&](int32_t handle) {
        const FormFieldEntry& kid = *doc.forms->Fields.Find(handle);
        return kid.IsKid && kid.HasWidget;
    });
}

// Visits an entry and those below it, for as long as `visit` answers false; whether it ever answered true.
template <class Doc, class Visit>
bool AnyOfFamily(Doc& doc, int32_t handle, Visit visit) {
    // A stack of handles replaces recursion, so a deep tree can't exhaust the call stack. Kids go
    // on in reverse, which makes the first kid the next one visited.
    for (std::vector<int32_t> open{handle}; !open.empty();) {
        auto& entry = *doc.forms->Fields.Find(open.back());
        open.pop_back();
        if (visit(entry)) return true;
        open.insert(open.end(), entry.KidHandles.rbegin(), entry.KidHandles.rend());
    }
    return false;
}

// A field that shows on no page goes with those of its file.
bool IsPresentItself(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    if (entry.HasWidget) return PageOfField(doc, entry) >= 0;
    // A node that has kids is not present by itself; AnyOfFamily goes on to ask the kids.
    return entry.KidHandles.empty() && !entry.DeletedWith && !HasLostItsPages(doc, entry.Source);
}

// The kids that are left; null when the field never had any.
IPtr<IPdfArray> KidsLeft(const IPtr<IPdfDict>& field, const std::vector<int32_t>& namedBy,
                         const std::unordered_set<int32_t>& alive) {
    // The order of the file counts for radio buttons. Kids that it did not list follow, such as those of a page that
    // came twice.
    std::vector<int32_t> kids;
    const IPtr<IPdfArray> listed = AsArray(field->Get("Kids")), kept = NewPdfArray();
    for (uint32_t i = 0; listed && i < listed->Size(); ++i) kids.push_back(RefObjNum(listed->Get(i)));
    kids.insert(kids.end(), namedBy.begin(), namedBy.end());
    std::unordered_set<int32_t> seen;
    for (const int32_t kid : kids) {
        // Keeps the first mention of each living kid. With 5, 6, 7 listed, 7 and 9 naming the
        // field, and 6 gone, the result is 5, 7, 9.
        if (alive.count(kid) && seen.insert(kid).second) kept->Append(NewPdfRef(kid, 0));
    }
    // Null and an empty array differ: null means there were no kids to begin with, empty means
    // that none is left. PruneFields treats the two differently.
    return kids.empty() ? nullptr : kept;
}

bool HasBoxWithState(const ObjectSource& table, const IPtr<IPdfArray>& boxes, const std::string& state) {
    for (uint32_t i = 0; i < boxes->Size(); ++i) {
        const IPtr<IPdfDict> box = table.ResolveDict(boxes->Get(i));
        const IPtr<IPdfDict> states = table.ResolveKeyDict(table.ResolveKeyDict(box, "AP"), "N");
        // A box tells its states by the keys of its normal appearance or, failing that, by its
        // current state.
        if ((states && states->Has(state)) || table.NameKey(box, "AS") == state) return true;
    }
    return false;
}

// Whether a field's value is the state of a box that is not left, and of no other. Some boxes don't tell theirs.
bool HasLostItsState(const ObjectSource& table, const IPtr<IPdfDict>& field, const IPtr<IPdfArray>& kidsLeft) {
    const IPtr<IPdfArray> before = table.ResolveKeyArray(field, "Kids");
    const std::string state = table.NameKey(field, "V");  // no text is a name
    // Some box must have shown the state before. A value that no box tells is left alone, since
    // its loss can't be proved.
    return !state.empty() && before && HasBoxWithState(table, before, state) &&
           !HasBoxWithState(table, kidsLeft, state);
}

}  // namespace

int32_t RegisterField(TTavroPdfDoc& doc, FormFieldEntry entry) {
    if (!entry.FieldDict) return 0;
    FormRecords& forms = *doc.forms;
    // Kids and fields draw their handles from separate counters.
    entry.Handle = entry.IsKid ? forms.nextKidHandle++ : forms.nextHandle++;
    // The parent has to be registered before its kids. Otherwise the link down is not made, and
    // visits of the family miss the kid.
    if (FormFieldEntry* parent = forms.Fields.Find(entry.ParentHandle)) parent->KidHandles.push_back(entry.Handle);
    return forms.Fields.Append(std::move(entry)).Handle;
}

bool IsFieldPresent(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    return AnyOfFamily(doc, entry.Handle, [&](const FormFieldEntry& each) { return IsPresentItself(doc, each); });
}

int32_t PageOfField(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    const AnnotRecord* widget = entry.HasWidget ? doc.annots->Find(entry.WidgetAnnotHandle) : nullptr;
    return widget ? widget->PageIndex() : -1;
}

std::u16string FullFieldName(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    std::u16string name;
    const FormFieldEntry* field = &entry;
    // Builds the name from the end: "city" below "address" becomes "address.city". Nodes without a
    // partial name add neither text nor a dot.
    for (int depth = 0; field && depth < kMaxFieldDepth; ++depth, field = doc.forms->Fields.Find(field->ParentHandle)) {
        const std::u16string part = PartialName(doc, *field);
        if (!part.empty()) name = name.empty() ? part : part + u'.' + name;
    }
    return name;
}

FormFieldEntry& FieldOf(TTavroPdfDoc& doc, FormFieldEntry& entry) {
    FormFieldEntry* parent =
        entry.IsKid && entry.KidHandles.empty() ? doc.forms->Fields.Find(entry.ParentHandle) : nullptr;
    return parent ? *parent : entry;
}

std::vector<FormFieldEntry*> WidgetsOf(TTavroPdfDoc& doc, FormFieldEntry& entry) {
    std::vector<FormFieldEntry*> widgets;
    if (entry.HasWidget) widgets.push_back(&entry);
    for (const int32_t handle : entry.KidHandles) {
        FormFieldEntry* kid = doc.forms->Fields.Find(handle);
        if (kid->IsKid && kid->HasWidget) widgets.push_back(kid);
    }
    return widgets;
}

FormFieldEntry* FindFieldEntry(TTavroPdfDoc& doc, int32_t handle) {
    ProcessPendingPages(doc);
    FormFieldEntry* entry = doc.forms->Fields.Find(handle);
    return entry && IsFieldPresent(doc, *entry) ? entry : nullptr;
}

IPtr<IPdfDict> FindField(TTavroPdfDoc& doc, int32_t handle) {
    const FormFieldEntry* entry = FindFieldEntry(doc, handle);
    return entry ? entry->FieldDict : nullptr;
}

int32_t FindFieldByName(TTavroPdfDoc& doc, const std::string& name) {
    const std::u16string wanted = PdfTextToWide(name);
    int32_t byLastPart = 0;
    for (const int32_t handle : FieldHandles(doc)) {
        const FormFieldEntry& field = *doc.forms->Fields.Find(handle);
        const std::u16string own = PartialName(doc, field);
        // A full name ends with the field's own part, so this comparison spares most fields the
        // climb to their parents.
        if (own.empty() || !wanted.ends_with(own)) continue;
        if (FullFieldName(doc, field) == wanted) return handle;
        // Only a fallback: "city" finds "address.city", but a later field whose full name is
        // "city" still wins. Among several fallbacks the first one stays.
        if (!byLastPart && own == wanted) byLastPart = handle;
    }
    return byLastPart;
}

std::string FieldNameOf(TTavroPdfDoc& doc, int32_t handle) {
    const FormFieldEntry* field = FindFieldEntry(doc, handle);
    return field ? EncodePdfText(FullFieldName(doc, *field)) : std::string();
}

std::vector<int32_t> FieldHandles(TTavroPdfDoc& doc) {
    ProcessPendingPages(doc);
    std::vector<int32_t> handles;
    for (const FormFieldEntry& entry : doc.forms->Fields) {
        if (IsTerminalField(doc, entry) && IsFieldPresent(doc, entry)) handles.push_back(entry.Handle);
    }
    return handles;
}

int32_t FieldCount(TTavroPdfDoc& doc) {
    return static_cast<int32_t>(FieldHandles(doc).size());
}

std::vector<int32_t> PageWidgets(TTavroPdfDoc& doc, int32_t pageIndex) {
    ProcessPendingPages(doc);
    std::vector<int32_t> handles;
    for (const FormFieldEntry& entry : doc.forms->Fields) {
        // Entries that show on no page report -1, so a negative index must not be compared with
        // them.
        if (pageIndex >= 0 && PageOfField(doc, entry) == pageIndex) handles.push_back(entry.Handle);
    }
    return handles;
}

IPtr<IPdfObj> GetInheritedFieldValue(TTavroPdfDoc& doc, int32_t handle, const char* key) {
    const FormFieldEntry* field = FindFieldEntry(doc, handle);
    for (int depth = 0; field && depth < kMaxFieldDepth; ++depth, field = doc.forms->Fields.Find(field->ParentHandle)) {
        // The nearest dictionary that has the key decides, even if its value resolves to nothing.
        if (field->FieldDict->Has(key)) return ObjectSource(&doc.objects).ResolveKey(field->FieldDict, key);
    }
    return {};
}

bool DeleteField(TTavroPdfDoc& doc, int32_t handle) {
    if (!FindFieldEntry(doc, handle)) return false;
    AnyOfFamily(doc, handle, [&](FormFieldEntry& entry) {
        // The mark names the deletion that took the entry. An entry without a widget that was
        // already deleted keeps its older mark, so restoring this field later doesn't bring it
        // back.
        if (entry.HasWidget ? DeleteAnnot(doc, entry.WidgetAnnotHandle) : !entry.DeletedWith)
            entry.DeletedWith = handle;
        // Answering false keeps the visit going through the whole family.
        return false;
    });
    return true;
}

bool RestoreField(TTavroPdfDoc& doc, int32_t handle) {
    // Looked up directly, because FindFieldEntry answers only for fields that are present.
    const FormFieldEntry* field = doc.forms->Fields.Find(handle);
    // Only the handle that was deleted can be restored: a kid that went with its parent carries
    // the parent's handle and is refused here.
    if (!field || field->DeletedWith != handle) return false;
    // A saved file leaves a deleted field out, so nothing comes back below one.
    for (const FormFieldEntry* above = field; (above = doc.forms->Fields.Find(above->ParentHandle));) {
        if (above->DeletedWith) return false;
    }
    AnyOfFamily(doc, handle, [&](FormFieldEntry& entry) {
        if (entry.DeletedWith != handle) return false;
        entry.DeletedWith = 0;
        if (entry.HasWidget) RestoreAnnot(doc, entry.WidgetAnnotHandle);
        return false;
    });
    return true;
}

bool HoldsSignature(const ObjectSource& objects, const IPtr<IPdfDict>& field) {
    const IPtr<IPdfDict> value = objects.ResolveKeyDict(field, "V");
    return value && !AsStream(value);  // no other field has a dictionary
}

bool IsLeftAsPicture(const TTavroPdfDoc& doc, const AnnotRecord& widget, const PageChoice& pages) {
    if (!pages.IsExcerpt() || AnnotSubtype(doc, widget) != "Widget") return false;
    const ObjectSource objects(&doc.objects);
    IPtr<IPdfDict> field = widget.dict;
    // The signature may stand in a parent of the widget, so the dictionaries above it are searched
    // as well.
    for (int depth = 0; field && depth < kMaxFieldDepth; ++depth, field = objects.ResolveKeyDict(field, "Parent")) {
        if (HoldsSignature(objects, field)) return true;
    }
    return false;
}

// The document itself is not touched. Results go into `changes` by object number: null leaves the
// object out, a dictionary takes its place.
void PruneFields(const TTavroPdfDoc& doc, const PageChoice& pages, ObjectChanges& changes) {
    std::unordered_set<int32_t> alive;
    std::unordered_map<int32_t, std::vector<int32_t>> namedBy;  // the kids that name a field as their parent
    for (const AnnotRecord& annot : *doc.annots) {
        if (pages.Has(annot.PageIndex()) && !IsLeftAsPicture(doc, annot, pages)) alive.insert(annot.object);
        if (AnnotSubtype(doc, annot) != "Widget") continue;
        // Widgets that are gone are noted too. Their field then has kids of which none is alive,
        // and this is what removes it below.
        namedBy[RefObjNum(annot.dict->Get("Parent"))].push_back(annot.object);
    }
    for (const FormFieldEntry& entry : doc.forms->Fields) {
        const bool isGone =
            entry.DeletedWith || (!entry.HasWidget && entry.KidHandles.empty() && HasLostItsPages(doc, entry.Source));
        if (isGone && entry.SourceObjectNumber) changes[entry.SourceObjectNumber] = nullptr;
    }
    // Runs backwards because a node that stays adds itself to `alive` and to the kids of its
    // parent, and both must be complete when the parent's turn comes. This needs parents to stand
    // before their kids in importedNodes.
    for (size_t i = doc.forms->importedNodes.size(); i-- > 0;) {
        const int32_t number = doc.forms->importedNodes[i];
        const IPtr<IPdfDict> dict = AsDict(doc.objects.Get(static_cast<uint32_t>(number)));
        // An object already marked above is not added to `alive`, so its parent loses it as a kid.
        if (!dict || changes.contains(number)) continue;
        const IPtr<IPdfArray> kids = KidsLeft(dict, namedBy[number], alive);
        // With kids, a node goes when none is left. Without any, it goes only from an excerpt and
        // is otherwise kept unchanged.
        if (kids ? !kids->Size() : pages.IsExcerpt()) {
            changes[number] = nullptr;  // an action that names the field must not keep its value in the file
            continue;
        }
        if (kids) {
            // A copy, so that the open document keeps its full list of kids and its value after
            // the save.
            const IPtr<IPdfDict> copy = CopyOfDict(dict);
            copy->Set("Kids", kids);
            // The old value would name a state that none of the remaining boxes can show.
            if (HasLostItsState(ObjectSource(&doc.objects), dict, kids)) copy->Set("V", NewPdfName("Off"));
            changes[number] = copy;
        }
        alive.insert(number);
        namedBy[RefObjNum(dict->Get("Parent"))].push_back(number);
    }
}

}  // namespace tavro
