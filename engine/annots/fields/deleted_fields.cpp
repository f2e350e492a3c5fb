/*
 * Works out which fields of the form are gone while scripts may still name them, and turns that
 * list into a flat array and back. DeletedFields gathers candidates from the earlier list and from
 * widgets without a page, then drops names that are in use again or that no remaining script
 * mentions. DeletedFieldsEntry stores the outcome, and ReadDeletedFields takes such an array
 * apart.
 */
#include "engine/annots/fields/deleted_fields.h"

#include <algorithm>
#include <vector>

#include "engine/annots/fields/field_values.h"
#include "engine/document/fields.h"
#include "engine/document/new_objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Scripts put names together: "row." + i, "b" + i.
std::u16string Beginning(const std::u16string& name) {
    // "row.12" becomes "row" and "b3" becomes "b". A name that starts with a digit becomes empty,
    // which is found in any script.
    return name.substr(0, name.find_first_of(u".0123456789"));
}

std::vector<std::string> ScriptsLeft(const TTavroPdfDoc& doc) {
    std::vector<std::string> scripts;
    for (const DocumentScript& script : doc.catalog->scripts) {
        scripts.push_back(base::EncodeUtf8(PdfTextToWide(script.script)));
    }
    for (const ActionLink& link : doc.actions->links) {
        // Action numbers count from 1. For 0 the subtraction wraps to the largest size_t, which
        // the bounds check below turns away.
        const size_t action = static_cast<size_t>(link.actionNumber) - 1;
        const FormFieldEntry* field = link.ownerKind == kOwnerField ? doc.forms->Fields.Find(link.ownerId) : nullptr;
        if (!field || !IsFieldPresent(doc, *field) || action >= doc.actions->actions.size()) continue;
        const ActionRecord& record = doc.actions->actions[action];
        if (record.type == kActionJavaScript) scripts.push_back(record.text1);
    }
    return scripts;
}

}  // namespace

std::map<std::u16string, bool> DeletedFields(const TTavroPdfDoc& doc) {
    std::map<std::u16string, bool> deleted;
    for (const DeletedField& field : doc.forms->deletedBefore) {
        if (!HasLostItsPages(doc, field.source)) deleted.emplace(field.name, field.isBox);
    }
    for (const FormFieldEntry& entry : doc.forms->Fields) {
        if (!entry.HasWidget || PageOfField(doc, entry) >= 0 || HasLostItsPages(doc, entry.Source)) continue;
        // Overwrites what the earlier list said for this name, whereas emplace above keeps the
        // first.
        deleted[FullFieldName(doc, entry)] = ViewOf(doc, entry).HasStates();
    }
    if (deleted.empty()) return deleted;
    // A present field of the same name takes the name back.
    for (const FormFieldEntry& entry : doc.forms->Fields) {
        if (IsFieldPresent(doc, entry)) deleted.erase(FullFieldName(doc, entry));
    }
    const std::vector<std::string> scripts = ScriptsLeft(doc);
    // One search serves all names with the same beginning, so "row.1" and "row.2" scan the scripts
    // once.
    std::map<std::u16string, bool> known;
    std::erase_if(deleted, [&](const auto& field) {
        const auto [beginning, isNew] = known.try_emplace(Beginning(field.first));
        if (isNew) {
            const std::string text = base::EncodeUtf8(beginning->first);
            beginning->second =
                std::ranges::any_of(scripts, [&](const auto& each) { return each.find(text) != each.npos; });
        }
        return !beginning->second;
    });
    return deleted;
}

IPtr<IPdfArray> DeletedFieldsEntry(const TTavroPdfDoc& doc) {
    const IPtr<IPdfArray> entry = NewPdfArray();
    for (const auto& [name, isBox] : DeletedFields(doc)) {
        entry->Append(NewTextString(name));
        entry->Append(NewPdfBool(isBox));
    }
    return entry->Size() ? entry : nullptr;
}

std::map<std::u16string, bool> ReadDeletedFields(const ObjectSource& file, const IPtr<IPdfDict>& acroForm) {
    std::map<std::u16string, bool> fields;
    const IPtr<IPdfArray> entry = file.ResolveKeyArray(acroForm, kDeletedFieldsKey);
    // A last name without its flag is passed over: of five items, the pairs at 0 and 2 are read.
    for (uint32_t i = 0; entry && i + 1 < entry->Size(); i += 2) {
        const std::u16string name = PdfTextToWide(GetStringBytes(file.Resolve(entry->Get(i))));
        if (!name.empty()) fields[name] = GetBoolOr(file.Resolve(entry->Get(i + 1)), false);
    }
    return fields;
}

}  // namespace tavro
