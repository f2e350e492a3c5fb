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

constexpr int kMaxFieldDepth = 32;

int32_t NextFreeHandle(const FormRecords& forms, int32_t& counter) {
    while (forms.FormFields.Find(counter) || forms.ImportedFields.Find(counter)) ++counter;
    return counter++;
}

std::u16string PartialName(const TTavroPdfDoc& doc, const FormFieldEntry& field) {
    return PdfTextToWide(GetStringBytes(ResolveObject(doc, field.FieldDict->Get("T"))));
}

std::u16string FullName(const TTavroPdfDoc& doc, const FormFieldEntry& field) {
    std::u16string name = PartialName(doc, field);
    const FormFieldEntry* above = doc.forms.ImportedFields.Find(field.ParentHandle);
    for (int depth = 0; above && depth < kMaxFieldDepth; ++depth) {
        const std::u16string part = PartialName(doc, *above);
        if (!part.empty()) name = part + u'.' + name;
        above = doc.forms.ImportedFields.Find(above->ParentHandle);
    }
    return name;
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
        if (alive.count(kid) && seen.insert(kid).second) kept->Append(NewPdfRef(kid, 0));
    }
    return kids.empty() ? nullptr : kept;
}

}  // namespace

int32_t RegisterImportedField(TTavroPdfDoc& doc, FormFieldEntry entry) {
    if (!entry.FieldDict) return 0;
    FormRecords& forms = doc.forms;
    entry.Imported = true;
    entry.Handle = NextFreeHandle(forms, entry.IsKid ? forms.nextKidHandle : forms.nextImportedHandle);
    return forms.ImportedFields.Append(std::move(entry)).Handle;
}

FormFieldEntry* FindFieldEntry(TTavroPdfDoc& doc, int32_t handle) {
    ProcessPendingPages(doc);
    return doc.forms.ImportedFields.Find(handle);
}

IPtr<IPdfDict> FindField(TTavroPdfDoc& doc, int32_t handle) {
    ProcessPendingPages(doc);
    if (const FormFieldEntry* field = doc.forms.FormFields.Find(handle)) return field->FieldDict;
    if (const FormFieldEntry* field = doc.forms.ImportedFields.Find(handle)) return field->FieldDict;
    return {};
}

int32_t FindFieldByName(TTavroPdfDoc& doc, const std::string& name) {
    ProcessPendingPages(doc);
    const std::u16string wanted = PdfTextToWide(name);
    int32_t byLastPart = 0;
    for (const FieldList* fields : {&doc.forms.FormFields, &doc.forms.ImportedFields}) {
        for (const FormFieldEntry& field : *fields) {
            const std::u16string own = field.IsKid ? std::u16string() : PartialName(doc, field);
            if (own.empty() || !wanted.ends_with(own)) continue;
            if (FullName(doc, field) == wanted) return field.Handle;
            if (!byLastPart && own == wanted) byLastPart = field.Handle;
        }
    }
    return byLastPart;
}

int32_t FieldCount(TTavroPdfDoc& doc) {
    ProcessPendingPages(doc);
    const auto fields = std::count_if(doc.forms.ImportedFields.begin(), doc.forms.ImportedFields.end(),
                                      [](const FormFieldEntry& field) { return !field.IsKid; });
    return static_cast<int32_t>(doc.forms.FormFields.Count()) + static_cast<int32_t>(fields);
}

int32_t PageFieldCount(TTavroPdfDoc& doc, int32_t pageIndex) {
    ProcessPendingPages(doc);
    int32_t count = 0;
    for (const FieldList* fields : {&doc.forms.FormFields, &doc.forms.ImportedFields}) {
        for (const FormFieldEntry& field : *fields) count += field.HasWidget && field.PageIndex == pageIndex;
    }
    return count;
}

IPtr<IPdfObj> GetInheritedFieldValue(TTavroPdfDoc& doc, int32_t handle, const char* key) {
    const FormFieldEntry* field = FindFieldEntry(doc, handle);
    if (!field) {
        const IPtr<IPdfDict> dict = FindField(doc, handle);
        return dict ? ResolveObject(doc, dict->Get(key)) : IPtr<IPdfObj>();
    }
    for (int depth = 0; field && depth < kMaxFieldDepth; ++depth) {
        if (field->FieldDict->Has(key)) return ResolveObject(doc, field->FieldDict->Get(key));
        field = field->ParentHandle ? doc.forms.ImportedFields.Find(field->ParentHandle) : nullptr;
    }
    return {};
}

void RemovePageFields(TTavroPdfDoc& doc, int32_t pageIndex) {
    FormRecords& forms = doc.forms;
    std::unordered_set<int32_t> gone;
    for (const FieldList* fields : {&forms.FormFields, &forms.ImportedFields}) {
        for (const FormFieldEntry& field : *fields) {
            if (field.HasWidget && field.PageIndex == pageIndex) gone.insert(field.Handle);
        }
    }
    if (gone.empty()) return;

    // A field that loses its last widget goes too, and so does a group that loses its last field. Kids are registered
    // behind their parents, so one walk backwards sees them first.
    for (size_t i = forms.ImportedFields.Count(); i-- > 0;) {
        const FormFieldEntry& field = forms.ImportedFields[i];
        if (!gone.count(field.Handle)) continue;
        FormFieldEntry* parent = forms.ImportedFields.Find(field.ParentHandle);
        if (!parent) continue;
        std::erase(parent->KidHandles, field.Handle);
        if (parent->KidHandles.empty()) gone.insert(parent->Handle);
    }
    const auto isGone = [&](const FormFieldEntry& field) { return gone.count(field.Handle) != 0; };
    std::unordered_set<int32_t> goneNodes;
    for (const FormFieldEntry& field : forms.ImportedFields) {
        if (isGone(field) && field.SourceObjectNumber) goneNodes.insert(field.SourceObjectNumber);
    }
    // An action that names such a field must not keep its value in a saved file.
    for (const int32_t node : goneNodes) doc.objects.Store(static_cast<uint32_t>(node), NewPdfNull());
    std::erase_if(forms.importedNodes, [&](int32_t number) { return goneNodes.count(number) != 0; });
    std::erase_if(forms.ImportedFieldRefs, [&](const ImportedFieldRef& field) {
        return field.IsObject ? goneNodes.count(field.Number) != 0 : !doc.annots.Find(field.Number)->page;
    });
    forms.FormFields.RemoveIf(isGone);
    forms.ImportedFields.RemoveIf(isGone);
    std::erase_if(forms.CalculationOrder, [&](int32_t handle) { return gone.count(handle) != 0; });
    std::erase_if(doc.actions.links,
                  [&](const ActionLink& link) { return link.ownerKind == kOwnerField && gone.count(link.ownerId); });
}

void PruneFields(const TTavroPdfDoc& doc, const PageChoice& pages, ObjectChanges& changes) {
    std::unordered_set<int32_t> alive;
    std::unordered_map<int32_t, std::vector<int32_t>> namedBy;  // the kids that name a field as their parent
    for (const AnnotRecord& annot : doc.annots) {
        if (!pages.Has(annot.PageIndex())) continue;
        alive.insert(annot.object);
        if (AnnotSubtype(doc, annot) != "Widget") continue;
        namedBy[RefObjNum(annot.dict->Get("Parent"))].push_back(annot.object);
    }
    for (size_t i = doc.forms.importedNodes.size(); i-- > 0;) {
        const int32_t number = doc.forms.importedNodes[i];
        const IPtr<IPdfDict> dict = AsDict(doc.objects.Get(static_cast<uint32_t>(number)));
        if (!dict) continue;
        const IPtr<IPdfArray> kids = KidsLeft(dict, namedBy[number], alive);
        if (kids ? !kids->Size() : pages.IsExcerpt()) {
            changes[number] = nullptr;  // an action that names the field must not keep its value in the file
            continue;
        }
        if (kids) {
            const IPtr<IPdfDict> copy = CopyOfDict(dict);
            copy->Set("Kids", kids);
            changes[number] = copy;
        }
        alive.insert(number);
        namedBy[RefObjNum(dict->Get("Parent"))].push_back(number);
    }
}

}  // namespace tavro
