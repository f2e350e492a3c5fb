/*
 * Reads a field or widget through its dictionary without changing it. Inherited climbs the /Parent
 * chain, and type, flags, values and options are built on it, while looks are read from the
 * widget's own dictionary. Options joins /Opt with /V, /I and /DV to mark what is selected and
 * what is default. For buttons, TellsState decides whether /AS or /V is believed, and OnState and
 * IsOn both ask it.
 */
#include "engine/annots/fields/field_view.h"

#include <algorithm>
#include <unordered_set>

#include "engine/annots/annotation_entries.h"
#include "engine/content/operators/content_ops.h"
#include "engine/document/values/pdf_text.h"
#include "engine/fonts/font_description.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

std::u16string TextOf(const ObjectSource& source, const IPtr<IPdfObj>& object) {
    const IPtr<IPdfObj> value = source.Resolve(object);
    if (value && value->Type() == kPdfName) return StateText(GetNameStr(value));
    return PdfTextToWide(source.TextBytes(value));
}

// A value names an option by what it exports or, in careless files, by what it shows. Of several options that export
// the same, `preferred` tells which is meant.
void MarkOptions(std::vector<TFieldOption>& options, const std::vector<std::u16string>& values,
                 const std::vector<double>& preferred, bool TFieldOption::*mark) {
    const std::unordered_set<std::u16string> all(values.begin(), values.end());
    std::unordered_set<std::u16string> open = all;
    for (const double index : preferred) {
        // Written as a negation so that NaN is refused too.
        if (!(index >= 0 && index < static_cast<double>(options.size()))) continue;
        TFieldOption& option = options[static_cast<size_t>(index)];
        // An index counts only if its option exports one of the values, so a stale /I marks
        // nothing. With exports x, x and y, /V x and /I [1], the second option is marked and x is
        // no longer open for the first.
        option.*mark = all.contains(option.exportValue);
        open.erase(option.exportValue);
    }
    // A value is used up by the first option that matches, and all exports are tried before the
    // shown texts.
    for (const auto text : {&TFieldOption::exportValue, &TFieldOption::displayText}) {
        for (TFieldOption& option : options) option.*mark |= open.erase(option.*text) != 0;
    }
}

}  // namespace

std::u16string StateText(const std::string& name) {
    // UTF-8 is tried first; a replacement character in the result means that the bytes are taken
    // as PDF text instead.
    const std::u16string text = base::DecodeUtf8(name);
    return text.find(u'\uFFFD') == text.npos ? text : PdfTextToWide(name);
}

IPtr<IPdfObj> FieldView::Inherited(const char* key) const {
    // The limit ends a /Parent chain that runs in a circle.
    constexpr int kMaxDepth = 64;
    IPtr<IPdfDict> field = dict;
    for (int depth = 0; field && depth < kMaxDepth; ++depth, field = source.ResolveKeyDict(field, "Parent")) {
        if (field->Has(key)) return source.ResolveKey(field, key);
    }
    return {};
}

TFieldType FieldView::Type() const {
    const std::string type = GetNameStr(Inherited("FT"));
    if (type == "Tx") return kFieldText;
    if (type == "Sig") return kFieldSignature;
    if (type == "Ch") return Flags() & kFieldFlagCombo ? kFieldComboBox : kFieldListBox;
    if (type != "Btn") return kFieldOther;
    return Flags() & kFieldFlagPushButton ? kFieldPushButton
           : Flags() & kFieldFlagRadio    ? kFieldRadioButton
                                          : kFieldCheckBox;
}

int32_t FieldView::Flags() const {
    return static_cast<int32_t>(GetIntOr(Inherited("Ff"), 0));
}

int32_t FieldView::MaxLength() const {
    return static_cast<int32_t>(std::clamp<int64_t>(GetIntOr(Inherited("MaxLen"), 0), 0, INT32_MAX));
}

int32_t FieldView::Form() const {
    constexpr int64_t kMostForms = 1'000'000;
    return static_cast<int32_t>(std::clamp<int64_t>(GetIntOr(Inherited(kFormKey), 0), 0, kMostForms));
}

std::vector<std::u16string> FieldView::Texts(const char* key) const {
    const IPtr<IPdfObj> value = Inherited(key);
    // No value gives no texts, whereas an empty string gives one empty text.
    if (!value || value->Type() == kPdfNull) return {};
    const IPtr<IPdfArray> several = AsArray(value);
    if (!several) return {TextOf(source, value)};
    std::vector<std::u16string> texts;
    for (uint32_t i = 0; i < several->Size(); ++i) texts.push_back(TextOf(source, several->Get(i)));
    return texts;
}

std::u16string FieldView::Text(const char* key) const {
    std::vector<std::u16string> texts = Texts(key);
    return texts.empty() ? std::u16string() : std::move(texts.front());
}

std::vector<TFieldOption> FieldView::Options() const {
    const IPtr<IPdfArray> listed = AsArray(Inherited("Opt"));
    std::vector<TFieldOption> options;
    for (uint32_t i = 0; listed && i < listed->Size(); ++i) {
        // A pair is the export followed by the shown text; a plain string serves as both.
        const IPtr<IPdfArray> pair = source.ResolveArray(listed->Get(i));
        TFieldOption& option = options.emplace_back();
        option.exportValue = TextOf(source, pair ? pair->Get(0) : listed->Get(i));
        if (pair) option.displayText = TextOf(source, pair->Get(1));
        if (option.displayText.empty()) option.displayText = option.exportValue;
    }
    MarkOptions(options, Texts("V"), source.Numbers(Inherited("I")), &TFieldOption::isSelected);
    MarkOptions(options, Texts("DV"), {}, &TFieldOption::isDefault);
    return options;
}

std::string FieldView::OnState() const {
    // Takes the first state under /N, then under /D, that is not `Off`. A stream there is a single
    // look and has no states to name.
    for (const char* kind : {"N", "D"}) {
        const IPtr<IPdfDict> states = source.ResolveKeyDict(source.ResolveKeyDict(dict, "AP"), kind);
        for (uint32_t i = 0; states && !AsStream(states) && i < states->Count(); ++i) {
            if (states->KeyAt(i) != kOffState) return states->KeyAt(i);
        }
    }
    // The value belongs to this widget alone only when the two share their dictionary.
    const std::string state = NameOrString(source.ResolveKey(dict, TellsState() ? "AS" : "V"));
    return state == kOffState ? std::string() : state;
}

bool FieldView::IsOn() const {
    const std::string state = TellsState() ? StateShown(source, dict) : NameOrString(Inherited("V"));
    // Without the first test, a button that names no state at all would count as on, as both sides
    // are empty.
    return !state.empty() && state == OnState();
}

// Some programs put one look in the place of all states. /AS then has the name of no state, and the value counts.
bool FieldView::TellsState() const {
    const bool hasOneLook = AsStream(NormalAppearance()) != nullptr;
    // With a single stream as /N, a /V and an /AS other than `Off`, the value decides; an /AS of
    // `Off` is still believed.
    return dict->Has("AS") && (!hasOneLook || !dict->Has("V") || source.NameKey(dict, "AS") == kOffState);
}

IPtr<IPdfObj> FieldView::NormalAppearance() const {
    return source.ResolveKeyDict(source.ResolveKeyDict(dict, "AP"), "N");
}

bool FieldView::AppearanceHasText() const {
    const IPtr<IPdfStreamObj> form = AsStream(NormalAppearance());
    if (!form) return false;
    const auto content = ParseContentOps(source.GetDecodedStream(form));
    // An XObject or an array of text counts without a look inside. For the other operators the
    // string is the last operand, even where two spacings come before it.
    return std::ranges::any_of(content->ops, [](const PsrOp& op) {
        return op.op == PsrOperator::XObject || op.op == PsrOperator::ShowTextArray ||
               (op.op >= PsrOperator::ShowText && op.op <= PsrOperator::NextLineShowSpaced &&
                !OperandText(op, op.operands.size() - 1).empty());
    });
}

int32_t FieldView::Rotation() const {
    // Masking with 3 brings any number of quarter turns into one circle: 450 gives 5, then 1, so
    // 90; -90 gives -1, then 3, so 270.
    return static_cast<int32_t>(source.IntKey(source.ResolveKeyDict(dict, "MK"), "R", 0) / 90 & 3) * 90;
}

}  // namespace tavro
