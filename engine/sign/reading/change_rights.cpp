/*
 * Gathers what the signatures of a file forbid to later hands, as one level and a list of locks.
 * Both can only get stricter: the level is the lowest that any of them names, and one lock that
 * covers a field is enough to refuse it. All reading is done at construction; the questions
 * afterwards only look at the result.
 */
#include "engine/sign/reading/change_rights.h"

#include <algorithm>

#include "engine/document/values/pdf_text.h"
#include "engine/sign/reading/signature_info.h"
#include "engine/sign/signature_fields.h"

namespace tavro {

ChangeRights::ChangeRights(PdfParserContext& parser) {
    const ObjectSource file(&parser);
    for (const SignatureField& field : EnumSignatureFields(parser).signatureFields) {
        // An empty signature field restricts nothing yet, not even by its /Lock.
        if (!field.value || !HasSignatureValue(ReadSignatureDictionary(file, field.value))) continue;
        const IPtr<IPdfArray> references = file.ResolveKeyArray(field.value, "Reference");
        for (uint32_t i = 0; references && i < references->Size(); ++i) {
            const IPtr<IPdfDict> reference = file.ResolveDict(references->Get(i));
            const IPtr<IPdfDict> terms = file.ResolveKeyDict(reference, "TransformParams");
            if (file.NameKey(reference, "TransformMethod") == "DocMDP") {
                // Without /P this counts as 2, filling in; in Add a missing /P leaves the level as
                // it is.
                level_ = std::min(level_, file.IntKey(terms, "P", kFillIn));
            } else if (file.NameKey(reference, "TransformMethod") == "FieldMDP") {
                Add(file, terms);
            }
        }
        // Not every signer repeats what the author of the form has asked for.
        if (field.object)
            Add(file, file.ResolveKeyDict(AsDict(file.GetObject(static_cast<uint32_t>(field.object))), "Lock"));
    }
}

void ChangeRights::Add(const ObjectSource& file, const IPtr<IPdfDict>& terms) {
    if (!terms) return;
    level_ = std::min(level_, file.IntKey(terms, "P", kComment));
    Lock& lock = locks_.emplace_back(file.NameKey(terms, "Action"));
    const IPtr<IPdfArray> fields = file.ResolveKeyArray(terms, "Fields");
    for (uint32_t i = 0; fields && i < fields->Size(); ++i)
        lock.fields.push_back(PdfTextToWide(GetStringBytes(file.Resolve(fields->Get(i)))));
}

bool ChangeRights::MayFillIn(const std::u16string& field) const {
    const auto isLocked = [&](const Lock& lock) {
        // A field stands for all below it.
        const bool isNamed = std::ranges::any_of(
            lock.fields, [&](const std::u16string& name) { return field == name || field.starts_with(name + u'.'); });
        // The dot keeps neighbours apart: "Address" covers "Address.City" but not "Address2". An
        // action other than these three locks nothing.
        return lock.action == "All" || (lock.action == "Include" && isNamed) || (lock.action == "Exclude" && !isNamed);
    };
    return MayFillIn() && std::ranges::none_of(locks_, isLocked);
}

}  // namespace tavro
