/*
 * Compares the names of an inserted file's fields and scripts with those already in the document,
 * and puts one new parent field above the incoming ones if they could meet. SetFormApart gathers a
 * FormNames for each side and checks both directions; AddFieldAbove then builds the parent.
 * form.top and form.topPositions have to be filled before, since they tell which fields stand at
 * the top.
 */
#include "engine/import/inserted_form.h"

#include <algorithm>
#include <string>

#include "engine/annots/fields/field_values.h"
#include "engine/document/catalog.h"
#include "engine/document/fields.h"
#include "engine/document/new_objects.h"
#include "engine/document/objects.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/script_import.h"
#include "engine/import/script_text.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Names up to their first point.
struct FormNames {
    std::unordered_set<std::string> fields, asked;  // asked for by scripts
    uint64_t budget = kScriptBudget;

    // Takes in all that TextsIn yields, whether or not it names a field. A chance match costs no
    // more than a parent field that was not needed.
    void AddScript(const std::string& textString) {
        for (const std::string& text : TextsIn(PlainScript(textString))) asked.insert(text.substr(0, text.find('.')));
    }
    void Add(const ObjectSource& objects, const IPtr<IPdfDict>& field, bool isAtTop) {
        const std::string name = PlainScript(GetStringBytes(objects.ResolveKey(field, "T")));
        // Only a top field gives the first part of a full name, so fields further down add nothing
        // but their scripts.
        if (isAtTop) fields.insert(name.substr(0, name.find('.')));
        const IPtr<IPdfDict> events = CopyOfDict(objects.ResolveKeyDict(field, "AA"));
        // Put among the copied events so that one loop reads both; the field's own /AA is not
        // touched.
        events->Set("A", field->Get("A"));
        for (uint32_t i = 0; i < events->Count(); ++i) {
            const IPtr<IPdfObj> script = objects.ResolveKey(objects.ResolveDict(events->ValueAt(i)), "JS");
            AddScript(objects.TextBytes(script, budget).value_or(""));
        }
    }
    bool Has(const std::string& name) const { return !name.empty() && (fields.contains(name) || asked.contains(name)); }
    // Scripts put names together: "row" + i.
    bool HasAnyOf(const FormNames& other) const {
        return std::ranges::any_of(other.fields, [&](const std::string& name) {
            // For "row12" the beginning is "row", which a script with "row" + i has put into
            // asked. A name that starts with a digit has no beginning and is compared only as a
            // whole.
            const std::string beginning = name.substr(0, name.find_first_of("0123456789"));
            return Has(name) || (!beginning.empty() && asked.contains(beginning));
        });
    }
};

void AddFieldAbove(TTavroPdfDoc& doc, OpenedSource& source) {
    OpenedSource::Form& form = source.form;
    const IPtr<IPdfArray> kids = NewPdfArray();
    for (uint32_t i = 0; i < form.top->Size(); ++i) {
        // The kids are not copied yet. ReserveObject fixes their numbers now and gives the same
        // ones when it is asked again.
        const int32_t field = RefObjNum(form.top->Get(i));
        if (form.topPositions.contains(field))
            kids->Append(NewPdfRef(static_cast<int32_t>(source.ReserveObject(doc, field)), 0));
    }
    FormFieldEntry entry;
    entry.FieldDict = NewPdfDict();
    entry.FieldDict->Set("T", NewTextString(form.above));
    entry.FieldDict->Set("Kids", kids);
    entry.FieldDict->Set(kFormKey, NewPdfInt(form.number));
    entry.IsKid = true;
    entry.Source = source.id;
    const uint32_t object = AppendObjectSlot(doc);
    // This field has no object in the source file, so its number in the document stands in for
    // one.
    entry.SourceObjectNumber = form.aboveObject = static_cast<int32_t>(object);
    doc.objects.Store(object, entry.FieldDict);
    doc.forms->importedNodes.push_back(form.aboveObject);
    doc.forms->ImportedFieldRefs.push_back({true, form.aboveObject, {source.id, 0}});
    form.aboveHandle = RegisterField(doc, std::move(entry));
}

}  // namespace

void SetFormApart(TTavroPdfDoc& doc, OpenedSource& source, const std::unordered_set<int32_t>& fields) {
    OpenedSource::Form& form = source.form;
    FormNames here, coming;
    for (const FormFieldEntry& entry : doc.forms->Fields) {
        // Looks at fields that are no longer present too, so that the number of a deleted form is
        // not given out again.
        form.number = std::max(form.number, ViewOf(doc, entry).Form());
        if (IsFieldPresent(doc, entry)) here.Add(ObjectSource(&doc.objects), entry.FieldDict, !entry.ParentHandle);
    }
    ++form.number;
    // The number is set by now, and that is all a form needs when no other fields are present.
    if (here.fields.empty()) return;
    if (doc.import->primary) ImportScripts(doc, static_cast<OpenedSource&>(*doc.import->primary));
    for (const DocumentScript& script : doc.catalog->scripts) here.AddScript(script.script);
    for (const DocumentScript& script : ReadScripts(source.Objects())) coming.AddScript(script.script);
    for (const int32_t field : fields) {
        coming.Add(source.Objects(), AsDict(source.parser->GetObject(field)), form.topPositions.contains(field));
    }
    // Each call looks up the field names of one side among the fields and scripts of the other, so
    // a script is noticed whichever side it is on.
    if (!here.HasAnyOf(coming) && !coming.HasAnyOf(here)) return;
    // The first of "Form2", "Form3" and so on that neither side has as a field or asks for in a
    // script.
    std::string name = "Form2";
    for (int n = 3; here.Has(name) || coming.Has(name); ++n) name = "Form" + std::to_string(n);
    form.above = base::DecodeUtf8(name);
    AddFieldAbove(doc, source);
}

}  // namespace tavro
