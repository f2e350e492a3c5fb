#include "engine/sign/reading/later_changes.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <string_view>

#include "engine/annots/fields/field_history.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/cos/object_source.h"
#include "engine/cos/serialize.h"
#include "engine/cos/xref.h"
#include "engine/document/values/pdf_text.h"
#include "engine/sign/reading/change_rights.h"
#include "engine/sign/reading/signature_info.h"
#include "engine/sign/signature_fields.h"

namespace tavro {
namespace {

// Programs write the same string in parentheses or in hexadecimal digits.
std::string TextOf(const IPtr<IPdfObj>& object) {
    if (object && object->Type() == kPdfString) return '(' + GetStringBytes(object);
    return SerializedText(object);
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

// What of a field or widget filling in leaves as it is. Programs also note when they did it.
IPtr<IPdfDict> WithoutValue(const IPtr<IPdfDict>& field) {
    if (AsStream(field)) return field;  // no field has data
    const IPtr<IPdfDict> rest = NewPdfDict();
    for (uint32_t i = 0; i < field->Count(); ++i) {
        const std::string key = field->KeyAt(i);
        if (key != "M" && !ChangesWithValue(key)) rest->Set(key, field->ValueAt(i));
    }
    return rest;
}

bool IsEmptyValue(const IPtr<IPdfObj>& value) {
    if (const IPtr<IPdfArray> array = AsArray(value)) return !array->Size();
    return !value || value->Type() == kPdfNull || GetNameStr(value) == "Off" ||
           (value->Type() != kPdfName && !AsDict(value) && PdfTextToWide(GetStringBytes(value)).empty());
}

class Revisions {
  public:
    Revisions(PdfParserContext& before, PdfParserContext& now, const std::set<int32_t>& brokenFields)
        : before_(&before), now_(&now), rights_(before), fields_(EnumSignatureFields(before).others) {
        for (const SignatureField& field : EnumSignatureFields(now).signatureFields) {
            const bool isSigned =
                field.value && HasSignatureValue(ReadSignatureDictionary(ObjectSource(&now), field.value));
            if (isSigned && field.object && !brokenFields.contains(field.object)) signedFields_.insert(field.object);
        }
        const IPtr<IPdfDict> catalog = before.GetCatalog();
        AddValidationData(catalog ? catalog->Get("DSS") : nullptr, 0);
        AddPages(catalog ? catalog->Get("Pages") : nullptr);
        AddContent(catalog ? catalog->Get("OCProperties") : nullptr);
        ReadReferences();
    }

    // An object that holds others, or says how they are to be read, is what they are.
    void AddContent(const IPtr<IPdfObj>& value) {
        std::set<int32_t> open;
        AddReferences(value, open);
        while (!open.empty()) {
            const int32_t number = open.extract(open.begin()).value();
            if (!pages_.contains(number) && content_.insert(number).second)
                AddReferences(before_.File()->GetObjectInPassing(number), open);
        }
    }

    LaterChanges Found() const {
        LaterChanges found{.comment = hasComments_};
        for (const auto& [field, change] : changedFields_)
            (change == FieldChange::FilledIn ? found.filledIn : found.overwritten).push_back(field);
        return found;
    }

    // Whether an object that both revisions have says the same in both, or differs only as signing, filling in and
    // commenting make it differ.
    bool AllowsChange(int32_t number) {
        const IPtr<IPdfObj> old = before_.GetObject(static_cast<uint32_t>(number)),
                            changed = now_.GetObject(static_cast<uint32_t>(number));
        if (IsSame(old, changed)) return true;
        if (content_.contains(number)) return false;
        const IPtr<IPdfDict> dict = AsDict(old), changedDict = AsDict(changed);
        if (pages_.contains(number) || before_.NameKey(dict, "Type") == "Page") {
            return changedDict && IsSame(old, changed, {"Annots"}) &&
                   AllowsAnnotations(dict->Get("Annots"), changedDict->Get("Annots"));
        }
        if (validationData_.contains(number)) return true;
        const auto isAt = [&](const IPtr<IPdfDict>& owner, const char* key) {
            return owner && RefObjNum(owner->Get(key)) == number;
        };
        const IPtr<IPdfDict> trailer = before_.File()->GetTrailer(), catalog = before_.File()->GetCatalog();
        const IPtr<IPdfDict> form = before_.ResolveKeyDict(catalog, "AcroForm");
        if (isAt(catalog, "Metadata")) return true;
        if (isAt(form, "Fields")) return AllowsFields(old, changed);
        if (IsListOfAnnotations(number)) return AllowsAnnotations(old, changed);
        if (AsStream(old) && AsStream(changed) && GetNameStr(dict->Get("Subtype")) == "Form") {
            const auto look = looks_.find(number);
            return look != looks_.end() && NoteLook(look->second);
        }
        if (IsComment(dict) && (!changedDict || IsComment(changedDict))) return NoteComment();
        if (!dict || !changedDict) return false;
        if (isAt(trailer, "Root")) {
            return IsSame(old, changed, {"AcroForm", "DSS", "Extensions", "Version", "Metadata", "Perms"}) &&
                   AllowsForm(form, now_.ResolveKeyDict(changedDict, "AcroForm"));
        }
        if (isAt(trailer, "Info")) return IsSame(old, changed, {"ModDate", "Producer"});
        if (before_.NameKey(dict, "Type") == "XRef") return now_.NameKey(changedDict, "Type") == "XRef";
        if (isAt(catalog, "AcroForm")) return AllowsForm(dict, changedDict);
        if (const std::optional<std::u16string> field = FieldName(number, dict))
            return AllowsField(*field, dict, changedDict);
        return IsOfSignature(number) && !dict->Has("V") &&
               IsSame(old, changed, {"V", "AP", "F", "M", "MK", "DA", "DR", "Lock"});
    }

    // Whether the document refers to an object that it does not have, and would show it when it comes.
    bool LacksObject(int32_t number) const { return lacking_.contains(number); }

  private:
    // Notes all that the pages are made of, except for what may be put on them later. Who prepares a document for
    // others to sign may have made an object a part of a page and a comment, a field or the metadata as well.
    void AddPages(const IPtr<IPdfObj>& root) {
        std::vector<IPtr<IPdfObj>> open = {root};
        const IPtr<IPdfArray> rest = NewPdfArray();
        while (!open.empty()) {
            const IPtr<IPdfObj> node = std::exchange(open.back(), nullptr);
            open.pop_back();
            const IPtr<IPdfDict> dict = before_.ResolveDict(node);
            if (!dict || (RefObjNum(node) && !pages_.insert(RefObjNum(node)).second)) continue;
            const IPtr<IPdfArray> kids = before_.ResolveKeyArray(dict, "Kids");
            if (const int32_t list = RefObjNum(dict->Get("Kids"))) content_.insert(list);
            for (uint32_t i = 0; kids && i < kids->Size(); ++i) open.push_back(kids->Get(i));
            const IPtr<IPdfDict> own = CopyOfDict(dict);
            for (const char* key : {"Parent", "Annots", "AA", "B", "PieceInfo"}) own->Remove(key);
            rest->Append(own);
        }
        AddContent(rest);
    }

    // A signed field, or a widget of one.
    bool IsOfSignature(int32_t number) const {
        const IPtr<IPdfDict> widget = AsDict(now_.GetObject(static_cast<uint32_t>(number)));
        return signedFields_.contains(number) ||
               (widget && !widget->Has("T") && signedFields_.contains(RefObjNum(widget->Get("Parent"))));
    }

    // The form left it to others to draw what a field holds, and so they did.
    bool IsDrawnForForm(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& changed) {
        const IPtr<IPdfDict> form = before_.ResolveKeyDict(before_.File()->GetCatalog(), "AcroForm");
        const bool formAsks = GetBoolOr(before_.ResolveKey(form, "NeedAppearances"), false);
        const bool isSwitched = !IsSame(old->Get("AS"), changed->Get("AS")) &&
                                (old->Has("AS") || GetNameStr(changed->Get("AS")) != kOffState);
        return !isSwitched && IsSame(old, changed, {"AP", "AS", "I", "M"}) &&
               LacksAppearance({before_, old}, formAsks, nullptr) && !LacksAppearance({now_, changed}, true, nullptr);
    }

    // Of what several objects of a field say, the last counts.
    enum class FieldChange { Look, FilledIn, Overwritten };

    bool AllowsField(const std::u16string& field, const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& changed) {
        if (!IsSame(WithoutValue(old), WithoutValue(changed))) return false;
        const IPtr<IPdfObj> value = FieldView(before_, old).Inherited("V");
        const bool hasSameValue = IsSame(value, FieldView(now_, changed).Inherited("V"));
        if (hasSameValue && IsDrawnForForm(old, changed)) return rights_.MayFillIn();
        // Nothing shows a state that a button has no appearance for.
        const IPtr<IPdfDict> states = before_.ResolveKeyDict(before_.ResolveKeyDict(old, "AP"), "N");
        const bool isNoState = states && value && value->Type() == kPdfName && !states->Has(GetNameStr(value).c_str());
        const bool wasEmpty =
            isNoState || IsEmptyValue(value) || IsSame(value, FieldView(before_, old).Inherited("DV"));
        FieldChange& change = changedFields_[field];
        change = std::max(change, wasEmpty ? FieldChange::FilledIn : FieldChange::Overwritten);
        return rights_.MayFillIn(field);
    }

    bool NoteLook(const std::u16string& field) {
        changedFields_.try_emplace(field, FieldChange::Look);
        return rights_.MayFillIn(field);
    }

    void ReadReferences() {
        std::set<int32_t> others;
        for (int32_t number = 1; number < before_.File()->ObjectNumberLimit(); ++number) {
            const IPtr<IPdfObj> object = before_.File()->GetObjectInPassing(number);
            const IPtr<IPdfDict> dict = AsDict(object);
            const std::optional<std::u16string> field = dict ? FieldName(number, dict) : std::nullopt;
            if (!field) {
                AddReferences(object, others);
                continue;
            }
            std::set<int32_t> own;
            AddReferences(dict->Get("AP"), own);
            for (const int32_t look : own) looks_.try_emplace(look, *field);
            const IPtr<IPdfDict> rest = CopyOfDict(dict);
            rest->Remove("AP");
            AddReferences(rest, others);
        }
        const auto note = [&](int32_t number) {
            if (!before_.File()->HasObject(number)) lacking_.insert(number);
        };
        for (const auto& [look, field] : looks_) note(look);
        for (const int32_t object : others) {
            note(object);
            looks_.erase(object);
        }
    }

    static void AddReferences(const IPtr<IPdfObj>& value, std::set<int32_t>& numbers) {
        if (const int32_t number = RefObjNum(value)) numbers.insert(number);
        const IPtr<IPdfArray> array = AsArray(value);
        for (uint32_t i = 0; array && i < array->Size(); ++i) AddReferences(array->Get(i), numbers);
        const IPtr<IPdfDict> dict = AsDict(value);
        for (uint32_t i = 0; dict && i < dict->Count(); ++i) AddReferences(dict->ValueAt(i), numbers);
    }

    // In full, of a field that takes values or a widget of one; some forms don't list all that their pages show.
    std::optional<std::u16string> FieldName(int32_t number, const IPtr<IPdfDict>& dict) const {
        if (const auto field = fields_.find(number); field != fields_.end()) return field->second;
        const std::string type = before_.NameKey(dict, "FT");
        if (before_.NameKey(dict, "Subtype") != "Widget" || type.empty() || type == "Sig") return std::nullopt;
        return PdfTextToWide(GetStringBytes(before_.ResolveKey(dict, "T")));
    }

    bool NoteComment() { return hasComments_ |= rights_.MayComment(); }

    static bool IsComment(const IPtr<IPdfDict>& dict) {
        if (!dict || AsStream(dict) || !dict->Has("Rect")) return false;
        const std::string subtype = GetNameStr(dict->Get("Subtype"));
        return !subtype.empty() && subtype != "Widget" && subtype != "Link";
    }

    bool AllowsForm(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& changed) {
        const IPtr<IPdfDict> form = CopyOfDict(old);
        if (!changed || !AllowsFields(form->Get("Fields"), changed->Get("Fields"))) return false;
        if (IsSame(form, changed, {"Fields", "SigFlags", "DR", "DA"})) return true;
        // Both would have other readers show something else than what was filled in.
        return IsSame(form, changed, {"Fields", "SigFlags", "DR", "DA", "NeedAppearances", "XFA"}) &&
               rights_.MayFillIn();
    }

    // What a list has lost and got.
    struct Difference {
        std::vector<IPtr<IPdfObj>> lost, added;
    };
    Difference Compare(const IPtr<IPdfObj>& before, const IPtr<IPdfObj>& now) const {
        const auto byText = [](const IPtr<IPdfArray>& array) {
            std::map<std::string, IPtr<IPdfObj>> elements;
            for (uint32_t i = 0; array && i < array->Size(); ++i) elements[TextOf(array->Get(i))] = array->Get(i);
            return elements;
        };
        const auto old = byText(before_.ResolveArray(before)), changed = byText(now_.ResolveArray(now));
        Difference difference;
        for (const auto& [text, element] : old) {
            if (!changed.contains(text)) difference.lost.push_back(element);
        }
        for (const auto& [text, element] : changed) {
            if (!old.contains(text)) difference.added.push_back(element);
        }
        return difference;
    }

    bool AllowsFields(const IPtr<IPdfObj>& before, const IPtr<IPdfObj>& now) const {
        const auto [lost, added] = Compare(before, now);
        return lost.empty() &&
               std::ranges::all_of(added, [&](const auto& field) { return IsOfSignature(RefObjNum(field)); });
    }

    bool AllowsAnnotations(const IPtr<IPdfObj>& before, const IPtr<IPdfObj>& now) {
        const auto [lost, added] = Compare(before, now);
        return std::ranges::all_of(
                   lost, [&](const auto& annot) { return IsComment(before_.ResolveDict(annot)) && NoteComment(); }) &&
               std::ranges::all_of(added, [&](const auto& annot) {
                   return IsOfSignature(RefObjNum(annot)) || (IsComment(now_.ResolveDict(annot)) && NoteComment());
               });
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
    const ChangeRights rights_;
    const std::map<int32_t, std::u16string> fields_;
    std::map<std::u16string, FieldChange> changedFields_;
    // The appearances that fields and nothing else refer to, with the names of these. Some programs put a new one in
    // the place of the old.
    std::map<int32_t, std::u16string> looks_;
    bool hasComments_ = false;
    std::set<int32_t> signedFields_, validationData_, pages_, content_, lacking_, lists_;
    bool hasLists_ = false;
};

}  // namespace

LaterChanges FindLaterChanges(const IPtr<IPdfStream>& file, PdfParserContext& now, int64_t signedLength,
                              const std::string& password, const std::set<int32_t>& brokenFields) {
    const LaterChanges kAnything{.goFurther = true};
    // Bytes that no cross-reference section speaks of may be read by some programs and not by others.
    if (FindStartXref(file) < signedLength) return kAnything;
    const IPtr<IPdfStream> signedFile =
        NewMemoryPdfStreamFromBytes(MemoryStreamBytes(file), static_cast<uint64_t>(signedLength));
    PdfParserContext before(signedFile, password, 1);
    const std::unique_ptr<XrefTable> places = LoadXref(signedFile), placesNow = LoadXref(file);
    if (!places || !placesNow || !before.hasTrailer || before.repairMode || now.repairMode) return kAnything;
    for (const char* key : {"Root", "Encrypt"}) {
        if (!IsSame(before.GetTrailer()->Get(key), now.GetTrailer()->Get(key))) return kAnything;
    }

    Revisions revisions(before, now, brokenFields);
    revisions.AddContent(before.GetTrailer()->Get("Encrypt"));
    for (int32_t number = 1; number < places->ObjectNumberLimit(); ++number) {
        XrefEntry place;
        if (places->Lookup(number, place) && place.kind == XrefKind::Compressed)
            revisions.AddContent(NewPdfRef(static_cast<int32_t>(place.offset), 0));
    }
    for (int32_t number = 1; number < std::max(places->ObjectNumberLimit(), placesNow->ObjectNumberLimit()); ++number) {
        XrefEntry old, entry;
        const bool isThere = placesNow->Lookup(number, entry);
        if (!places->Lookup(number, old)) {
            if (isThere && revisions.LacksObject(number)) return kAnything;
            continue;
        }
        const bool stays =
            isThere && entry.kind == old.kind && entry.offset == old.offset && entry.generation == old.generation;
        if (!stays && !revisions.AllowsChange(number)) return kAnything;
    }
    return revisions.Found();
}

}  // namespace tavro
