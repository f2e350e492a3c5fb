/*
 * Takes field values out of an FDF or XFDF file and sets them in the fields of the same full name.
 * Both readers produce a map from name to texts, or nothing if the file can't be used, so the
 * document is touched only after the whole file has been read. They charge what they read to a
 * budget, and once that is negative the whole import fails. ImportFormData then applies the map
 * name by name and reports which names were unknown, refused, or filled in before.
 */
#include "engine/annots/fields/fdf_import.h"

#include <algorithm>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "engine/annots/fields/field_values.h"
#include "engine/cos/object_parser.h"
#include "engine/document/fields.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/encodings.h"
#include "platform/base/text.h"
#include "platform/base/xml.h"

namespace tavro {
namespace {

using ValuesByName = std::unordered_map<std::u16string, std::vector<std::u16string>>;

// What may be read, in characters. Through references or long names of parents, a small file can use one long text any
// number of times.
constexpr int64_t kCostOfEntry = 16, kBudget = int64_t{16} << 20;

// The dot stands only between two names that both have text: "a" and "b" give "a.b", while a kid
// without a name of its own keeps "a".
std::u16string NameBelow(const std::u16string& parent, const std::u16string& own) {
    return parent + (parent.empty() || own.empty() ? u"" : u".") + own;
}

// FDF files seldom have a cross-reference table: their objects are read in the order in which they stand.
class FdfFile {
  public:
    explicit FdfFile(std::string_view file) {
        CosLexer lexer(NewMemoryPdfStreamFromBytes(file.data(), file.size()));
        StreamLengthSource lengths(static_cast<int64_t>(file.size()));
        CosToken before[2];
        for (CosToken token = lexer.Next(); token.kind != CosTokenKind::End; token = lexer.Next()) {
            const bool isKeyword = token.kind == CosTokenKind::Keyword;
            // The two tokens before the keyword are kept, so at "12 0 obj" before[0] holds 12.
            if (isKeyword && token.text == "obj" && before[0].kind == CosTokenKind::Integer) {
                // Parsing goes on with the same lexer, so the loop resumes behind the object. If a
                // number comes twice, the later object replaces the earlier one.
                objects_[before[0].intValue] = ParseCosObject(lexer, lengths);
            } else if (isKeyword && token.text == "trailer") {
                trailer_ = AsDict(ParseCosObject(lexer));
            }
            before[0] = std::exchange(before[1], std::move(token));
        }
    }

    std::optional<ValuesByName> Values() {
        const IPtr<IPdfDict> fdf = AsDict(Entry(AsDict(Entry(trailer_, "Root")), "FDF"));
        // Strings of an encrypted file would be read as ciphertext. The trailer can't be null
        // here, since /FDF was reached through it.
        if (!fdf || trailer_->Has("Encrypt")) return {};
        // Must be known before ReadFields, because Decoded consults it for the strings.
        encoding_ = GetNameStr(Entry(fdf, "Encoding"));
        if (encoding_ == "PDFDocEncoding") encoding_.clear();
        ReadFields(AsArray(Entry(fdf, "Fields")), {}, 0);
        return budget_ >= 0 && isReadable_ ? std::optional(std::move(values_)) : std::nullopt;
    }

  private:
    // Follows one reference, not a chain of them. A number that the file does not define gives
    // null.
    IPtr<IPdfObj> Resolve(const IPtr<IPdfObj>& object) const {
        if (!RefObjNum(object)) return object;
        const auto found = objects_.find(RefObjNum(object));
        return found == objects_.end() ? nullptr : found->second;
    }
    IPtr<IPdfObj> Entry(const IPtr<IPdfDict>& dict, const char* key) const {
        return dict ? Resolve(dict->Get(key)) : nullptr;
    }
    // A string that tells its encoding by its mark is in that one (ISO 32000-2, table 246). Letters that can't be read
    // would take the place of some that can.
    std::u16string Decoded(const std::string& bytes) {
        const bool isMarked =
            bytes.starts_with("\xFE\xFF") || bytes.starts_with("\xFF\xFE") || bytes.starts_with("\xEF\xBB\xBF");
        const bool isAscii = std::ranges::all_of(bytes, [](char c) { return static_cast<uint8_t>(c) < 0x80; });
        // Plain ASCII reads the same without the named encoding, except for UTF-16, where bytes
        // below 0x80 may be halves of other characters.
        if (encoding_.empty() || isMarked || (isAscii && !encoding_.starts_with("utf_16"))) return PdfTextToWide(bytes);
        if (const auto text = base::DecodeNamedText(bytes, encoding_)) return *text;
        // A failure in an encoding outside the UTF family makes Values() discard the whole file;
        // in a UTF one the string is read as a PDF string instead.
        isReadable_ &= encoding_.starts_with("utf");  // what is no UTF-8 is in the encoding that PDF has for strings
        return PdfTextToWide(bytes);
    }
    std::u16string Text(const IPtr<IPdfObj>& object) {
        // Streams here belong to the FDF file, so they are decoded against an empty table and not
        // against the document's objects.
        const ObjectTable noObjects;
        const std::u16string text = object && object->Type() == kPdfName ? StateText(GetNameStr(object))
                                    : AsStream(object) ? Decoded(ObjectSource(&noObjects).GetDecodedStream(object))
                                                       : Decoded(GetStringBytes(object));
        // The fixed part makes empty and missing texts cost something too, so a huge number of
        // them also uses up the budget.
        budget_ -= std::ssize(text) + kCostOfEntry;
        return text;
    }

    // Goes down the tree and passes the full name so far to the kids. Fields nested deeper than
    // the limit are left out without failing the import, unlike an overspent budget.
    void ReadFields(const IPtr<IPdfArray>& fields, const std::u16string& parentName, int depth) {
        constexpr int kMaxDepth = 64;
        for (uint32_t i = 0; fields && depth < kMaxDepth && i < fields->Size() && budget_ >= 0; ++i) {
            const IPtr<IPdfDict> field = AsDict(Resolve(fields->Get(i)));
            // The parent's name is copied into the name of each kid, so it is paid for again each
            // time.
            budget_ -= std::ssize(parentName) + kCostOfEntry;
            // A dictionary is read once, under the first name that leads to it. This also ends
            // loops in /Kids.
            if (!field || !seen_.insert(field.get()).second) continue;
            const std::u16string own = Text(Entry(field, "T"));
            const std::u16string name = NameBelow(parentName, own);
            if (const IPtr<IPdfObj> value = Entry(field, "V")) ReadValue(value, values_[name]);
            ReadFields(AsArray(Entry(field, "Kids")), name, depth + 1);
        }
    }

    void ReadValue(const IPtr<IPdfObj>& value, std::vector<std::u16string>& texts) {
        // Some programs list every button of a group, each with its own state.
        if (GetNameStr(value) == kOffState && !texts.empty()) return;
        // A later state replaces an earlier one: Off, Yes, Off for one name ends as Yes, since the
        // last Off returns above.
        texts.clear();
        const IPtr<IPdfArray> several = AsArray(value);
        if (!several) texts.push_back(Text(value));
        for (uint32_t i = 0; several && i < several->Size() && budget_ >= 0; ++i) {
            texts.push_back(Text(Resolve(several->Get(i))));
        }
    }

    std::string encoding_;  // of strings; empty for that of PDF
    bool isReadable_ = true;
    int64_t budget_ = kBudget;

    std::unordered_map<int64_t, IPtr<IPdfObj>> objects_;
    IPtr<IPdfDict> trailer_;
    std::unordered_set<const IPdfDict*> seen_;
    ValuesByName values_;
};

// The <field> elements of an XFDF file (ISO 19444-1, 6.3).
void ReadXfdfFields(const base::XmlElement& parent, const std::u16string& parentName, ValuesByName& values,
                    int64_t& budget) {
    for (const base::XmlElement& element : parent.children) {
        const std::string* own = element.name == "field" ? base::FindXmlAttribute(element, "name") : nullptr;
        // An element that is no named field is skipped together with everything inside it.
        if (!own || budget < 0) continue;
        const std::u16string name = NameBelow(parentName, base::DecodeUtf8(*own));
        budget -= std::ssize(name) + kCostOfEntry;
        std::vector<std::u16string> texts;
        for (const base::XmlElement& value : element.children) {
            if (value.name == "value") texts.push_back(base::DecodeUtf8(value.text));
        }
        // A field without <value> adds nothing, so it can't empty a field of the form. When a name
        // comes twice, the later one counts.
        if (!texts.empty()) values.insert_or_assign(name, std::move(texts));
        ReadXfdfFields(element, name, values, budget);
    }
}

std::optional<ValuesByName> XfdfValues(std::string_view file) {
    const std::optional<base::XmlElement> root = base::ParseImportedXml(file);
    const base::XmlElement* fields = root && root->name == "xfdf" ? base::FindXmlChild(*root, "fields") : nullptr;
    ValuesByName values;
    int64_t budget = kBudget;
    if (fields) ReadXfdfFields(*fields, {}, values, budget);
    // An empty <fields> is a valid file without values; a missing one is a failure.
    return fields && budget >= 0 ? std::optional(std::move(values)) : std::nullopt;
}

std::u16string Joined(const std::vector<std::u16string>& texts) {
    std::u16string joined;
    for (const std::u16string& text : texts) joined += (joined.empty() ? u"" : u", ") + text;
    return joined;
}

bool IsEmpty(const std::vector<std::u16string>& texts) {
    // The first text alone decides, and the off state of a button counts as empty.
    return texts.empty() || texts.front().empty() || texts.front() == base::DecodeUtf8(kOffState);
}

// What a person has put into a field; nothing for its default, and for what the form fills itself.
std::u16string FilledIn(const TTavroPdfDoc& doc, const FormFieldEntry& entry) {
    const FieldView field(ObjectSource(&doc.objects), entry.FieldDict);
    const std::vector<std::u16string> now = field.Texts("V");
    // A value equal to the default, or one in a read-only field, does not count as filled in.
    const bool isFilled = !IsEmpty(now) && now != field.Texts("DV") && !(field.Flags() & kFieldFlagReadOnly);
    return isFilled ? Joined(now) : u"";
}

// Whether a field has this text already. Then it keeps its look as well, which a script may have made.
bool HasThisText(const TTavroPdfDoc& doc, int32_t handle, const std::vector<std::u16string>& texts) {
    const FieldView field(ObjectSource(&doc.objects), doc.forms->Fields.Find(handle)->FieldDict);
    return field.Type() == kFieldText && field.Texts("V") == texts;
}

}  // namespace

bool ImportFormData(TTavroPdfDoc& doc, std::string_view file, TImportedData* told, TImportOfEmptyValues emptyValues) {
    const bool isFdf = file.substr(0, 1024).find("%FDF-") != file.npos;
    const std::optional<ValuesByName> values = isFdf ? FdfFile(file).Values() : XfdfValues(file);
    if (!values) return false;
    TImportedData result;
    result.isFdf = isFdf;
    // Several fields can have the same full name, so each name leads to a list of handles.
    std::unordered_map<std::u16string, std::vector<int32_t>> byName;
    for (const int32_t handle : FieldHandles(doc)) {
        byName[FullFieldName(doc, *doc.forms->Fields.Find(handle))].push_back(handle);
    }
    for (const auto& [name, texts] : *values) {
        const std::u16string first = texts.empty() ? std::u16string() : texts.front();
        const auto found = byName.find(name);
        if (found == byName.end()) {
            // An unknown name is reported only if the file had a real value for it.
            if (!first.empty() && first != u"Off") result.unknown.emplace_back(name, first);
            continue;
        }
        // Asked before any value is set, since the old text would be gone afterwards. The first
        // handle speaks for all of the name.
        const std::u16string filled =
            IsEmpty(texts) ? FilledIn(doc, *doc.forms->Fields.Find(found->second.front())) : std::u16string();
        if (!filled.empty()) result.filled.emplace_back(name, filled);
        if (!filled.empty() && emptyValues == kLeaveWhatIsFilled) continue;
        std::vector<int32_t> others;
        for (const int32_t handle : found->second) {
            if (!HasThisText(doc, handle, texts) && !SetFieldValue(doc, handle, texts)) others.push_back(handle);
        }
        // Past this check at least one handle took the value or had it already, so the search for
        // `taken` below finds one.
        if (others.size() == found->second.size()) {
            if (!first.empty()) result.refused.emplace_back(name, Joined(texts));
            continue;
        }
        ++result.fieldCount;
        // Buttons that are one group only by their name: the state is that of another one.
        const int32_t taken =
            *std::ranges::find_if(found->second, [&](int32_t handle) { return !std::ranges::count(others, handle); });
        const auto isReleased = [&](int32_t handle) { return ReleaseButtonsFor(doc, handle, taken); };
        // ReleaseButtonsFor has to run for all the others, which count_if ensures; a test that
        // stops at the first failure would leave some out.
        if (std::ranges::count_if(others, isReleased) < std::ssize(others))
            result.refused.emplace_back(name, Joined(texts));
    }
    // The map has no fixed order, so sorting makes the report the same for the same input.
    std::ranges::sort(result.refused);
    std::ranges::sort(result.unknown);
    std::ranges::sort(result.filled);
    if (told) *told = std::move(result);
    return true;
}

}  // namespace tavro
