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

// A field goes with the last page that shows it, and a group with its last field.
bool IsPresent(const TTavroPdfDoc& doc, const FormFieldEntry& field) {
    if (field.HasWidget) return field.PageIndex >= 0;
    return field.KidHandles.empty() || std::ranges::any_of(field.KidHandles, [&](int32_t kid) {
               return IsPresent(doc, *doc.forms.ImportedFields.Find(kid));
           });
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
            if (own.empty() || !wanted.ends_with(own) || !IsPresent(doc, field)) continue;
            if (FullName(doc, field) == wanted) return field.Handle;
            if (!byLastPart && own == wanted) byLastPart = field.Handle;
        }
    }
    return byLastPart;
}

std::string FieldNameOf(TTavroPdfDoc& doc, int32_t handle) {
    const FormFieldEntry* field = FindFieldEntry(doc, handle);
    if (!field) field = doc.forms.FormFields.Find(handle);
    return field && IsPresent(doc, *field) ? EncodePdfText(FullName(doc, *field)) : std::string();
}

int32_t FieldCount(TTavroPdfDoc& doc) {
    ProcessPendingPages(doc);
    const auto fields =
        std::count_if(doc.forms.ImportedFields.begin(), doc.forms.ImportedFields.end(),
                      [&](const FormFieldEntry& field) { return !field.IsKid && IsPresent(doc, field); });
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
