#include "engine/sign/reading/later_changes.h"

#include <algorithm>
#include <set>
#include <string_view>

#include "engine/cos/object_source.h"
#include "engine/cos/serialize.h"
#include "engine/cos/xref.h"
#include "engine/sign/reading/signature_info.h"
#include "engine/sign/signature_fields.h"

namespace tavro {
namespace {

std::string TextOf(const IPtr<IPdfObj>& object) {
    const IPtr<IPdfStream> text = NewMemoryPdfStream();
    if (object) SerializeObject(*object, text);
    return {reinterpret_cast<const char*>(MemoryStreamBytes(text)), static_cast<size_t>(text->Size())};
}

using Keys = std::initializer_list<std::string_view>;

// Objects as they stand in the file; programs write the entries of a dictionary in any order.
bool IsSame(const IPtr<IPdfObj>& a, const IPtr<IPdfObj>& b, Keys exceptions = {}) {
    const IPtr<IPdfDict> dict = AsDict(a), other = AsDict(b);
    if (!dict || !other) {
        const IPtr<IPdfArray> array = AsArray(a), otherArray = AsArray(b);
        if (!array || !otherArray) return !dict == !other && TextOf(a) == TextOf(b);
        if (array->Size() != otherArray->Size()) return false;
        for (uint32_t i = 0; i < array->Size(); ++i) {
            if (!IsSame(array->Get(i), otherArray->Get(i))) return false;
        }
        return true;
    }
    const auto hasAllOf = [&](const IPtr<IPdfDict>& one, const IPtr<IPdfDict>& another) {
        for (uint32_t i = 0; i < one->Count(); ++i) {
            const std::string key = one->KeyAt(i);
            if (!std::ranges::count(exceptions, key) && !IsSame(one->ValueAt(i), another->Get(key))) return false;
        }
        return true;
    };
    const IPtr<IPdfStreamObj> stream = AsStream(a), otherStream = AsStream(b);
    const auto data = [](const IPtr<IPdfStreamObj>& from) {
        return std::string_view(reinterpret_cast<const char*>(from->Data()), from->DataSize());
    };
    return !stream == !otherStream && (!stream || data(stream) == data(otherStream)) && hasAllOf(dict, other) &&
           hasAllOf(other, dict);
}

class Revisions {
  public:
    Revisions(PdfParserContext& before, PdfParserContext& now) : before_(&before), now_(&now) {
        for (const SignatureField& field : EnumSignatureFields(now).signatureFields) {
            const bool isSigned =
                field.value && HasSignatureValue(ReadSignatureDictionary(ObjectSource(&now), field.value));
            if (isSigned && field.object) signedFields_.insert(field.object);
        }
        const IPtr<IPdfDict> catalog = before.GetCatalog();
        AddValidationData(catalog ? catalog->Get("DSS") : nullptr, 0);
    }

    // Whether an object that both revisions have says the same in both, or differs only as signing makes it differ.
    bool AllowsChange(int32_t number) {
        const IPtr<IPdfObj> old = before_.GetObject(static_cast<uint32_t>(number)),
                            changed = now_.GetObject(static_cast<uint32_t>(number));
        if (IsSame(old, changed) || validationData_.contains(number)) return true;
        const IPtr<IPdfDict> dict = AsDict(old), changedDict = AsDict(changed);
        const auto isAt = [&](const IPtr<IPdfDict>& owner, const char* key) {
            return owner && RefObjNum(owner->Get(key)) == number;
        };
        const IPtr<IPdfDict> trailer = before_.File()->GetTrailer(), catalog = before_.File()->GetCatalog();
        const IPtr<IPdfDict> form = before_.ResolveKeyDict(catalog, "AcroForm");
        if (isAt(catalog, "Metadata")) return true;
        if (isAt(form, "Fields") || IsListOfAnnotations(number)) return OnlyAddsSignatures(old, changed);
        if (!dict || !changedDict) return false;
        if (isAt(trailer, "Root")) {
            return IsSame(old, changed, {"AcroForm", "DSS", "Extensions", "Version", "Metadata", "Perms"}) &&
                   AllowsForm(form, now_.ResolveKeyDict(changedDict, "AcroForm"));
        }
        if (isAt(trailer, "Info")) return IsSame(old, changed, {"ModDate", "Producer"});
        if (before_.NameKey(dict, "Type") == "XRef") return now_.NameKey(changedDict, "Type") == "XRef";
        if (isAt(catalog, "AcroForm")) return AllowsForm(dict, changedDict);
        if (before_.NameKey(dict, "Type") == "Page") {
            return IsSame(old, changed, {"Annots"}) &&
                   OnlyAddsSignatures(dict->Get("Annots"), changedDict->Get("Annots"));
        }
        return IsOfSignature(number) && !dict->Has("V") &&
               IsSame(old, changed, {"V", "AP", "F", "M", "MK", "DA", "DR", "Lock"});
    }

  private:
    // A signed field, or a widget of one.
    bool IsOfSignature(int32_t number) const {
        const IPtr<IPdfDict> widget = AsDict(now_.GetObject(static_cast<uint32_t>(number)));
        return signedFields_.contains(number) ||
               (widget && !widget->Has("T") && signedFields_.contains(RefObjNum(widget->Get("Parent"))));
    }

    bool AllowsForm(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& changed) {
        const IPtr<IPdfDict> form = CopyOfDict(old);
        return changed && IsSame(form, changed, {"Fields", "SigFlags", "DR", "DA"}) &&
               OnlyAddsSignatures(form->Get("Fields"), changed->Get("Fields"));
    }

    // Whether a list holds all that it held, and besides only signatures.
    bool OnlyAddsSignatures(const IPtr<IPdfObj>& before, const IPtr<IPdfObj>& now) {
        const IPtr<IPdfArray> old = before_.ResolveArray(before), longer = now_.ResolveArray(now);
        const uint64_t count = old ? old->Size() : 0;
        uint32_t next = 0;
        for (uint32_t i = 0; longer && i < longer->Size(); ++i) {
            if (next < count && IsSame(old->Get(next), longer->Get(i))) {
                ++next;
            } else if (!IsOfSignature(RefObjNum(longer->Get(i)))) {
                return false;
            }
        }
        return next == count;
    }

    bool IsListOfAnnotations(int32_t number) {
        if (!hasLists_) {
            for (int32_t page = 0; page < before_.File()->GetPageCount(); ++page) {
                const IPtr<IPdfDict> dict = before_.File()->GetPageDict(page);
                if (dict) lists_.insert(RefObjNum(dict->Get("Annots")));
            }
            hasLists_ = true;
        }
        return lists_.contains(number);
    }

    // Later validation data goes into the lists that are there (12.8.4.3).
    void AddValidationData(const IPtr<IPdfObj>& object, int depth) {
        constexpr int kDeepest = 4;
        const int32_t number = RefObjNum(object);
        if (depth > kDeepest || (number && !validationData_.insert(number).second)) return;
        const IPtr<IPdfObj> value = before_.Resolve(object);
        const IPtr<IPdfArray> array = AsArray(value);
        for (uint32_t i = 0; array && i < array->Size(); ++i) AddValidationData(array->Get(i), depth + 1);
        const IPtr<IPdfDict> dict = AsStream(value) ? nullptr : AsDict(value);
        for (uint32_t i = 0; dict && i < dict->Count(); ++i) AddValidationData(dict->ValueAt(i), depth + 1);
    }

    const ObjectSource before_, now_;
    std::set<int32_t> signedFields_, validationData_, lists_;
    bool hasLists_ = false;
};

}  // namespace

bool HasLaterChanges(const IPtr<IPdfStream>& file, PdfParserContext& now, int64_t signedLength,
                     const std::string& password) {
    // Bytes that no cross-reference section speaks of may be read by some programs and not by others.
    if (FindStartXref(file) < signedLength) return true;
    const IPtr<IPdfStream> signedFile =
        NewMemoryPdfStreamFromBytes(MemoryStreamBytes(file), static_cast<uint64_t>(signedLength));
    PdfParserContext before(signedFile, password, 1);
    const std::unique_ptr<XrefTable> places = LoadXref(signedFile), placesNow = LoadXref(file);
    if (!places || !placesNow || !before.hasTrailer || before.repairMode || now.repairMode) return true;
    if (!IsSame(before.GetTrailer()->Get("Root"), now.GetTrailer()->Get("Root"))) return true;

    Revisions revisions(before, now);
    for (int32_t number = 1; number < places->ObjectNumberLimit(); ++number) {
        XrefEntry old, entry;
        if (!places->Lookup(number, old)) continue;
        const bool stays = placesNow->Lookup(number, entry) && entry.kind == old.kind && entry.offset == old.offset &&
                           entry.generation == old.generation;
        if (!stays && !revisions.AllowsChange(number)) return true;
    }
    return false;
}

}  // namespace tavro
