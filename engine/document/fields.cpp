#include "engine/document/fields.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "engine/document/objects.h"
#include "engine/document/pages.h"

namespace tavro {
namespace {

constexpr int kMaxFieldDepth = 32;

int32_t NextFreeHandle(const FormRecords& forms, int32_t& counter) {
    while (forms.FormFields.Find(counter) || forms.ImportedFields.Find(counter)) ++counter;
    return counter++;
}

}  // namespace

int32_t RegisterImportedField(TTavroPdfDoc& doc, FormFieldEntry entry) {
    if (!entry.FieldDict) return 0;
    FormRecords& forms = doc.forms;
    entry.Imported = true;
    entry.Handle = NextFreeHandle(forms, entry.IsKid ? forms.nextKidHandle : forms.nextImportedHandle);
    if (!entry.IsKid) doc.annots.nextHandle = std::max(doc.annots.nextHandle, entry.Handle + 1);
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
    for (const FieldList* fields : {&doc.forms.FormFields, &doc.forms.ImportedFields}) {
        for (const FormFieldEntry& field : *fields) {
            if (!field.IsKid && GetStringBytes(ResolveObject(doc, field.FieldDict->Get("T"))) == name)
                return field.Handle;
        }
    }
    return 0;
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
    std::erase_if(forms.importedNodes, [&](int32_t number) { return goneNodes.count(number) != 0; });
    std::erase_if(forms.ImportedFieldRefs, [&](const ImportedFieldRef& field) {
        return field.IsObject ? goneNodes.count(field.Number) != 0 : !doc.annots.Find(field.Number);
    });
    forms.FormFields.RemoveIf(isGone);
    forms.ImportedFields.RemoveIf(isGone);
    std::erase_if(forms.CalculationOrder, [&](int32_t handle) { return gone.count(handle) != 0; });
    std::erase_if(doc.actions.links,
                  [&](const ActionLink& link) { return link.ownerKind == kOwnerField && gone.count(link.ownerId); });
}

void UpdateFieldKids(TTavroPdfDoc& doc) {
    FormRecords& forms = doc.forms;
    std::unordered_set<int32_t> alive;
    std::unordered_map<int32_t, std::vector<int32_t>> widgetsOf;  // by their field
    for (const AnnotRecord& annot : doc.annots) {
        if (!annot.importedObject || annot.pageIndex < 0) continue;
        alive.insert(annot.importedObject);
        if (annot.subtypeName != "Widget") continue;
        if (const int32_t field = RefObjNum(annot.importedDict->Get("Parent"))) {
            widgetsOf[field].push_back(annot.importedObject);
        }
    }
    for (size_t i = forms.importedNodes.size(); i-- > 0;) {
        const int32_t number = forms.importedNodes[i];
        const IPtr<IPdfDict> dict = AsDict(doc.objects.Get(static_cast<uint32_t>(number)));
        const IPtr<IPdfArray> kids = dict ? AsArray(dict->Get("Kids")) : IPtr<IPdfArray>();
        if (kids) {
            // The order of the file counts for radio buttons. Widgets of a page that came twice follow.
            std::vector<int32_t> numbers;
            for (uint32_t k = 0; k < kids->Size(); ++k) numbers.push_back(RefObjNum(kids->Get(k)));
            for (const int32_t widget : widgetsOf[number]) {
                if (std::find(numbers.begin(), numbers.end(), widget) == numbers.end()) numbers.push_back(widget);
            }
            const IPtr<IPdfArray> kept = NewPdfArray();
            for (const int32_t kid : numbers) {
                if (alive.count(kid)) kept->Append(NewPdfRef(kid, 0));
            }
            dict->Set("Kids", kept);
            if (!kept->Size()) continue;
        }
        alive.insert(number);
    }
    std::erase_if(forms.ImportedFieldRefs, [&](const ImportedFieldRef& field) {
        if (field.IsObject) return !alive.count(field.Number);
        const AnnotRecord* annot = doc.annots.Find(field.Number);
        return !annot || annot->pageIndex < 0;
    });
}

}  // namespace tavro
