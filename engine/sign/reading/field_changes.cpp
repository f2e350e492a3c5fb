#include "engine/sign/reading/field_changes.h"

#include <algorithm>
#include <array>
#include <vector>

#include "engine/annots/fields/widget_appearance.h"
#include "engine/document/annotations.h"
#include "engine/document/values/pdf_text.h"
#include "engine/render/annotation_appearances.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

using Keys = std::vector<std::string_view>;

constexpr int kDeepest = 64;

// What may differ in the objects of a field that is filled in: the value, its look and whether that shows are judged by
// themselves, and so is /DR. /Kids are judged in the form, and /M and /P say nothing to anybody.
const Keys kOfField = {"V", "RV", "DV", "I", "AS", "AP", "F", "Ff", "Kids", "M", "P", "DR"};
// Programs write these with a value that they draw themselves. They count for whoever draws it anew.
const Keys kOfDrawnField = {"V",    "RV", "DV", "I",  "AS", "AP", "F",  "Ff",
                            "Kids", "M",  "P",  "DR", "DA", "MK", "BS", "TU"};
// What may differ in an empty signature field that is signed, and in a signed one.
const Keys kOfSignedField = {"V", "AP", "AS", "F", "MK", "DA", "DR", "Lock", "Kids", "M", "P"}, kOfSignature = {"Kids"};
// What may differ in the form: its fields are compared one by one, with all that it says for how they are drawn.
const Keys kOfForm = {"Fields", "DA", "DR", "Q", "NeedAppearances", "XFA", "SigFlags"};

// The field or widget and all above it.
std::vector<IPtr<IPdfDict>> ChainOf(const ObjectSource& source, IPtr<IPdfDict> field) {
    std::vector<IPtr<IPdfDict>> chain;
    for (; field && chain.size() < kDeepest; field = source.ResolveKeyDict(field, "Parent")) chain.push_back(field);
    return chain;
}

std::u16string PartialName(const ObjectSource& source, const IPtr<IPdfDict>& field) {
    return PdfTextToWide(GetStringBytes(source.ResolveKey(field, "T")));
}

std::u16string Joined(const std::u16string& parent, const std::u16string& name) {
    return parent.empty() || name.empty() ? parent + name : parent + u'.' + name;
}

std::u16string FullName(const ObjectSource& source, const IPtr<IPdfDict>& field) {
    std::u16string name;
    for (const IPtr<IPdfDict>& level : ChainOf(source, field)) name = Joined(PartialName(source, level), name);
    return name;
}

bool IsEmptyValue(const IPtr<IPdfObj>& value) {
    if (const IPtr<IPdfArray> array = AsArray(value)) return !array->Size();
    return !value || value->Type() == kPdfNull || GetNameStr(value) == kOffState ||
           (value->Type() != kPdfName && !AsDict(value) && PdfTextToWide(GetStringBytes(value)).empty());
}

// What the annotation's flags say of whether and how it shows.
int32_t ShownFlags(const FieldView& widget) {
    constexpr int32_t kOthers = 64 | 128 | 512;  // read-only, locked, locked contents
    return static_cast<int32_t>(widget.source.IntKey(widget.dict, "F", 0)) & ~kOthers;
}
// What the field's flags say of how it is drawn.
int32_t DrawnFlags(const FieldView& field) {
    return field.Flags() & ~(kFieldFlagReadOnly | kFieldFlagRequired | kFieldFlagNoExport);
}

// Whether the places that /I names in the list are those of the value.
bool IsChoiceOfValue(const FieldView& field) {
    const std::vector<double> places = field.source.Numbers(field.Inherited("I"));
    const std::vector<TFieldOption> options = field.Options();
    const std::vector<std::u16string> values = field.Texts("V");
    return places.size() == values.size() && std::ranges::all_of(places, [&](double place) {
               return place >= 0 && place < static_cast<double>(options.size()) &&
                      std::ranges::count(values, options[static_cast<size_t>(place)].exportValue);
           });
}

// Whether a widget is too small for words.
bool IsSmall(const FieldView& widget) {
    constexpr double kLargestBox = 40;  // points
    const std::vector<double> rect = widget.source.Numbers(widget.dict->Get("Rect"));
    return rect.size() == 4 && std::abs(rect[2] - rect[0]) < kLargestBox && std::abs(rect[3] - rect[1]) < kLargestBox;
}

// What a field says to a reader.
std::u16string SaidBy(const FieldView& field) {
    if (field.Type() == kFieldCheckBox) return IsEmptyValue(field.Inherited("V")) ? u"not ticked" : u"ticked";
    return field.HasStates() ? StateText(NameOrString(field.Inherited("V"))) : ValueToShow(field);
}

// Every reader has it, and takes such a one for a text whose font is missing.
bool IsUsualFont(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const std::string kind = source.NameKey(font, "Subtype"), name = source.NameKey(font, "BaseFont");
    const bool hasUsualName = std::ranges::any_of(std::array{"Helvetica", "Arial", "Times", "Courier"},
                                                  [&](const char* usual) { return name.starts_with(usual); });
    return (kind == "Type1" || kind == "TrueType") && hasUsualName && !font->Has("ToUnicode") &&
           !source.ResolveKey(font, "FontDescriptor");
}

// Whether a font's codes for digits and plain letters mean what they always do.
bool HasUsualCodes(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const IPtr<IPdfDict> encoding = source.ResolveKeyDict(font, "Encoding");
    const IPtr<IPdfArray> differences = source.ResolveKeyArray(encoding, "Differences");
    int64_t code = 0;
    for (uint32_t i = 0; differences && i < differences->Size(); ++i) {
        const IPtr<IPdfObj> element = source.Resolve(differences->Get(i));
        if (element && element->Type() == kPdfInt) {
            code = GetIntOr(element, 0);
        } else if (const int64_t own = code++; own >= ' ' && own <= '~') {
            return false;
        }
    }
    return true;
}

IPtr<IPdfDict> FormOf(const ObjectSource& source) {
    return source.ResolveKeyDict(source.File()->GetCatalog(), "AcroForm");
}

}  // namespace

FieldChanges::FieldChanges(Revisions& revisions, ChangeNotes& notes, PagePictures& pictures,
                           std::span<const KnownSignature> signatures)
    : revisions_(revisions),
      notes_(notes),
      pictures_(pictures),
      signatures_(signatures),
      oldForm_(FormOf(revisions.before)),
      form_(FormOf(revisions.now)),
      oldDefaults_(ReadFormDefaults(revisions.before, oldForm_)),
      defaults_(ReadFormDefaults(revisions.now, form_)) {}

void FieldChanges::MatchFields() {
    if (oldForm_ && form_) MatchLists(oldForm_->Get("Fields"), form_->Get("Fields"), 0);
}

// Matches fields by their names, and widgets by their places among those that their field had.
void FieldChanges::MatchLists(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later, int depth) {
    const IPtr<IPdfArray> before = revisions_.before.ResolveArray(old), now = revisions_.now.ResolveArray(later);
    if (depth == kDeepest || !before || !now) return;
    std::map<std::u16string, IPtr<IPdfObj>> byName;
    for (uint32_t i = 0; i < now->Size(); ++i) {
        const std::u16string name = PartialName(revisions_.now, revisions_.now.ResolveDict(now->Get(i)));
        if (!name.empty()) byName.try_emplace(name, now->Get(i));
    }
    for (uint32_t i = 0; i < before->Size(); ++i) {
        const IPtr<IPdfDict> field = revisions_.before.ResolveDict(before->Get(i));
        const std::u16string name = PartialName(revisions_.before, field);
        const auto found = byName.find(name);
        const IPtr<IPdfObj> match = found != byName.end() ? found->second : name.empty() ? now->Get(i) : nullptr;
        const IPtr<IPdfDict> other = revisions_.now.ResolveDict(match);
        if (!field || !other) continue;
        revisions_.Match(before->Get(i), match);
        MatchLists(field->Get("Kids"), other->Get("Kids"), depth + 1);
    }
}

// Whether two values say the same text, whatever its bytes are.
bool FieldChanges::HasSameValue(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later) {
    return revisions_.IsSame(old, later, Revisions::Reach::UpToMatches);
}

bool FieldChanges::AllowsForm() {
    if (!oldForm_ && !form_) return true;
    const IPtr<IPdfDict> old = oldForm_ ? oldForm_ : NewPdfDict();
    // Readers that know XFA show it in place of the pages. A program that does not know it has to remove it.
    const bool hasSameXfa = revisions_.IsSame(old->Get("XFA"), form_ ? form_->Get("XFA") : nullptr);
    const bool isXfaGone = form_ && !form_->Has("XFA") && notes_.rights.MayFillIn();
    return form_ && revisions_.HasSameEntries(old, form_, kOfForm) && (hasSameXfa || isXfaGone) &&
           AllowsList(old->Get("Fields"), form_->Get("Fields"), u"", 0);
}

bool FieldChanges::AllowsList(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later, const std::u16string& parent,
                              int depth) {
    if (depth == kDeepest) return false;
    const IPtr<IPdfArray> before = revisions_.before.ResolveArray(old), now = revisions_.now.ResolveArray(later);
    std::vector<bool> isTaken(now ? now->Size() : 0);
    const auto isCounterpart = [&](const IPtr<IPdfObj>& field, const IPtr<IPdfObj>& other) {
        return RefObjNum(field) ? revisions_.AreMatched(field, other)
                                : revisions_.IsSame(field, other, Revisions::Reach::UpToMatches);
    };
    size_t next = 0;  // most lists keep their order
    for (uint32_t i = 0; before && i < before->Size(); ++i) {
        const IPtr<IPdfObj> field = before->Get(i);
        size_t tries = 0;
        for (; tries < isTaken.size(); ++tries, next = (next + 1) % isTaken.size()) {
            if (!isTaken[next] && isCounterpart(field, now->Get(static_cast<uint32_t>(next)))) break;
        }
        if (tries == isTaken.size()) {
            // A list may name what the file never had.
            if (revisions_.Before(field)) return false;
            continue;
        }
        isTaken[next] = true;
        const IPtr<IPdfDict> oldDict = AsDict(revisions_.Before(field)),
                             dict = AsDict(revisions_.Now(now->Get(static_cast<uint32_t>(next))));
        if (!oldDict && !dict) continue;
        if (!oldDict || !dict) return false;
        const std::u16string name = Joined(parent, PartialName(revisions_.before, oldDict));
        if (!AllowsField(oldDict, dict, name) || !AllowsList(oldDict->Get("Kids"), dict->Get("Kids"), name, depth + 1))
            return false;
    }
    for (uint32_t i = 0; i < isTaken.size(); ++i) {
        if (!isTaken[i] && !AllowsNewField(AsDict(revisions_.Now(now->Get(i))), depth)) return false;
    }
    return true;
}

bool FieldChanges::AllowsField(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later, const std::u16string& name) {
    const FieldView was(revisions_.before, old), is(revisions_.now, later);
    if (was.Type() == kFieldSignature) {
        if (!IsEmptyValue(was.Inherited("V"))) return revisions_.HasSameEntries(old, later, kOfSignature);
        const bool isSigned = LaterSignatureOf(later) != nullptr;
        if (isSigned && !notes_.rights.MayFillIn(name) && !LaterSignatureOf(later)->isTimeStamp)
            return notes_.Refuse(u"The field " + name + u" is locked by a signature, and was signed.");
        if (isSigned) notes_.signatures.insert(name);
        return revisions_.HasSameEntries(old, later, isSigned ? kOfSignedField : kOfSignature);
    }
    if (!HasSameEntries(old, later, KeysOfField(was, is))) return false;
    // A field that no page shows has nothing but its value. What the others look like is judged on their pages.
    if (HasSameValue(old->Get("V"), later->Get("V")) ||
        (!was.HasStates() && IsEmptyValue(was.Inherited("V")) && IsEmptyValue(is.Inherited("V")))) {
        return true;
    }
    const bool wasPreset = !IsEmptyValue(was.Inherited("V")) && HasSameValue(was.Inherited("V"), was.Inherited("DV"));
    const IPtr<IPdfDict> states = AsDict(was.NormalAppearance());
    const std::string state = GetNameStr(was.Inherited("V"));
    const bool isNoState = states && !AsStream(states) && !state.empty() && !states->Has(state);
    const bool wasEmpty = isNoState || wasPreset || IsEmptyValue(was.Inherited("V"));
    if (wasPreset && !isNoState) notes_.presets.try_emplace(name, SaidBy(was), SaidBy(is));
    return notes_.NoteField(name, wasEmpty ? FieldChange::FilledIn : FieldChange::Overwritten);
}

// Only a signature that was made later may bring a field with it, or a group of such fields.
bool FieldChanges::AllowsNewField(const IPtr<IPdfDict>& field, int depth) {
    if (!field || depth == kDeepest) return false;
    if (LaterSignatureOf(field)) {
        notes_.signatures.insert(FullName(revisions_.now, field));
        return true;
    }
    const IPtr<IPdfArray> kids = revisions_.now.ResolveKeyArray(field, "Kids");
    for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
        if (!AllowsNewField(revisions_.now.ResolveDict(kids->Get(i)), depth + 1)) return false;
    }
    return kids && kids->Size() > 0 && !field->Has("V");
}

// The later signature of a field, by its value: a field can claim that of an older one, too.
const KnownSignature* FieldChanges::LaterSignatureOf(const IPtr<IPdfDict>& field) const {
    const FieldView view(revisions_.now, field);
    if (view.Type() != kFieldSignature) return nullptr;
    const std::string value = GetStringBytes(revisions_.now.ResolveKey(AsDict(view.Inherited("V")), "Contents"));
    const auto found = std::ranges::find(signatures_, value, &KnownSignature::value);
    if (value.empty() || found == signatures_.end()) return nullptr;
    return notes_.rights.MayFillIn() || found->isTimeStamp ? &*found : nullptr;
}

bool FieldChanges::AllowsNewWidget(const Widget& widget) {
    const ObjectSource& now = revisions_.now;
    const KnownSignature* signature = LaterSignatureOf(widget.later);
    if (!signature || now.NameKey(widget.later, "Subtype") != "Widget") return false;
    if (!widget.later->Has("T") && !widget.later->Has("V")) {
        const IPtr<IPdfArray> kids = now.ResolveKeyArray(now.ResolveKeyDict(widget.later, "Parent"), "Kids");
        bool isKid = false;
        for (uint32_t i = 0; kids && i < kids->Size(); ++i)
            isKid |= RefObjNum(kids->Get(i)) && RefObjNum(kids->Get(i)) == RefObjNum(widget.entry);
        if (!isKid) return false;
    }
    return AllowsSignature(widget, *signature);
}

bool FieldChanges::AllowsSignature(const Widget& widget, const KnownSignature& signature) {
    const IPtr<IPdfDict> looks = revisions_.now.ResolveKeyDict(widget.later, "AP");
    for (uint32_t i = 0; looks && i < looks->Count(); ++i) {  // others come with the mouse
        if (RefObjNum(looks->ValueAt(i)) != RefObjNum(looks->Get("N"))) return false;
    }
    const std::u16string name = FullName(revisions_.now, widget.later);
    notes_.signatures.insert(name);
    // Of what was not checked, anybody can have made the picture.
    const bool isKnown = signature.isSound && !signature.isTimeStamp;
    const std::optional<ExtraForm> look = AddLook(widget);
    if (!look) return true;
    if (!isKnown && pictures_.IsSeen({widget.page, {*look}, false, {widget.index}}))
        return notes_.Refuse(u"On page " + base::IntToWide(widget.page + 1) +
                             u", something came that looks like a signature, and is none that can be checked.");
    notes_.pages[widget.page].signatures.push_back({name, PlaceOf(*look)});
    return true;
}

// Adds a widget's look on the screen, or else on paper: one cover is as good as the other.
std::optional<ExtraForm> FieldChanges::AddLook(const Widget& widget) {
    const PageGeometry geometry =
        ReadPageGeometry(revisions_.before, revisions_.before.File()->GetPageDict(widget.page));
    NewOnPage& page = notes_.pages[widget.page];
    if (widget.index >= 0) page.replaced.push_back(widget.index);
    for (const bool isPrinted : {false, true}) {
        std::optional<ExtraForm> form =
            ReadAnnotAppearance(revisions_.now, widget.later,
                                {.pageRotation = geometry.Rotate(), .printing = isPrinted, .form = defaults_});
        if (!form) continue;
        page.looks.push_back(*form);
        return form;
    }
    return std::nullopt;
}

const std::vector<std::string_view>& FieldChanges::KeysOfField(const FieldView& was, const FieldView& is) {
    const bool hasValue = was.Type() == kFieldText || was.HasOptions() || was.HasStates();
    const bool isTouched = !HasSameValue(was.Inherited("V"), is.Inherited("V")) ||
                           !revisions_.IsSame(was.dict->Get("AP"), is.dict->Get("AP"));
    return hasValue && isTouched ? kOfDrawnField : kOfField;
}

// Whether resources still have all that they had. Who writes a letter that their fonts lack adds another.
bool FieldChanges::KeepsResources(const IPtr<IPdfObj>& old, const IPtr<IPdfObj>& later) {
    if (!old || revisions_.IsSame(old, later)) return !old == !later;
    const IPtr<IPdfDict> before = AsDict(revisions_.Before(old)), now = AsDict(revisions_.Now(later));
    if (!before || !now) return false;
    for (uint32_t i = 0; i < before->Count(); ++i) {
        const IPtr<IPdfObj> value = before->ValueAt(i), counterpart = now->Get(before->KeyAt(i));
        if (revisions_.IsSame(value, counterpart)) continue;
        const IPtr<IPdfDict> category = AsDict(revisions_.Before(value)), other = AsDict(revisions_.Now(counterpart));
        if (!category || !other) return false;
        for (uint32_t k = 0; k < category->Count(); ++k) {
            if (!revisions_.IsSame(category->ValueAt(k), other->Get(category->KeyAt(k)))) return false;
        }
    }
    return true;
}

// Whether two fields have the same entries but for exceptions. Some programs write an empty tip where there is none.
bool FieldChanges::HasSameEntries(const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later, const Keys& exceptions) {
    return revisions_.HasSameEntries(old, later, exceptions) &&
           Revisions::IsSameText(GetStringBytes(revisions_.Before(old->Get("TU"))),
                                 GetStringBytes(revisions_.Now(later->Get("TU")))) &&
           KeepsResources(old->Get("DR"), later->Get("DR"));
}

bool FieldChanges::AllowsWidget(const Widget& widget) {
    const std::vector<IPtr<IPdfDict>> old = ChainOf(revisions_.before, widget.old),
                                      later = ChainOf(revisions_.now, widget.later);
    const FieldView was(revisions_.before, widget.old), is(revisions_.now, widget.later);
    const bool isSignature = was.Type() == kFieldSignature;
    const KnownSignature* signature =
        isSignature && IsEmptyValue(was.Inherited("V")) ? LaterSignatureOf(widget.later) : nullptr;
    const Keys& exceptions = signature ? kOfSignedField : isSignature ? kOfSignature : KeysOfField(was, is);
    for (size_t i = 0; i < old.size(); ++i) {
        if (old.size() != later.size()) return false;
        revisions_.Match(old[i]->Get("Parent"), later[i]->Get("Parent"));  // a form may not list it
        if (!HasSameEntries(old[i], later[i], exceptions)) return false;
    }
    if (isSignature) return !signature || AllowsSignature(widget, *signature);
    return AllowsValue(was, is, FullName(revisions_.before, widget.old), widget);
}

bool FieldChanges::NoteField(const Widget& widget, const std::u16string& name, FieldChange change) {
    AddLook(widget);
    notes_.pages[widget.page].fields.insert(name);
    return notes_.NoteField(name, change);
}

bool FieldChanges::AllowsValue(const FieldView& was, const FieldView& is, const std::u16string& name,
                               const Widget& widget) {
    const auto hasSame = [&](const char* key) { return HasSameValue(was.Inherited(key), is.Inherited(key)); };
    const bool wasEmpty = IsEmptyValue(was.Inherited("V"));
    if (!hasSame("V") && !(wasEmpty && IsEmptyValue(is.Inherited("V")))) return AllowsFilledIn(was, is, name, widget);
    const bool showsAlike = ShownFlags(was) == ShownFlags(is) && DrawnFlags(was) == DrawnFlags(is);
    const bool hasSameLook = revisions_.IsSame(was.dict->Get("AP"), is.dict->Get("AP")) &&
                             revisions_.IsSame(was.dict->Get("AS"), is.dict->Get("AS"));
    if ((hasSameLook || (wasEmpty && LooksAlike(was, is, widget))) && showsAlike && hasSame("DV") && hasSame("RV") &&
        (hasSame("I") || IsChoiceOfValue(is)) && !IsDrawnOtherwise(was, is)) {
        return true;
    }
    if (showsAlike && !hasSameLook && IsDrawnForForm(was, is, widget.page)) {
        AddLook(widget);
        return notes_.rights.MayFillIn();
    }
    // A button has no value: its look is all that it says.
    if (was.Type() == kFieldPushButton && !hasSameLook) return false;
    // Whoever changes a value and types the old one back draws it anew.
    const bool isTypedBack = showsAlike && !hasSameLook && !was.HasStates() && is.NormalAppearance() &&
                             values_.AreSaidBy(was) && ShowsValue(was, is, widget) && !Uncovers(widget);
    return NoteField(widget, name, isTypedBack ? FieldChange::FilledIn : FieldChange::Overwritten);
}

// Whether a field looks the same on the page, drawn in other words.
bool FieldChanges::LooksAlike(const FieldView& was, const FieldView& is, const Widget& widget) {
    const IPtr<IPdfDict> oldLooks = was.source.ResolveKeyDict(was.dict, "AP"),
                         looks = is.source.ResolveKeyDict(is.dict, "AP");
    for (const char* key : {"R", "D"}) {  // with the mouse
        if (!revisions_.IsSame(oldLooks ? oldLooks->Get(key) : nullptr, looks ? looks->Get(key) : nullptr))
            return false;
    }
    for (const bool isPrinted : {false, true}) {
        const std::optional<ExtraForm> old = ReadAnnotAppearance(revisions_.before, widget.old,
                                                                 {.printing = isPrinted, .form = oldDefaults_}),
                                       later = ReadAnnotAppearance(revisions_.now, widget.later,
                                                                   {.printing = isPrinted, .form = defaults_});
        const auto look = [&](const ExtraForm& form) {
            return PagePictures::Look{widget.page, {form}, isPrinted, {widget.index}};
        };
        if (old && later ? !pictures_.AreAlike(look(*old), look(*later))
                         : (old || later) && pictures_.IsSeen(look(old ? *old : *later))) {
            return false;
        }
    }
    return true;
}

bool FieldChanges::AllowsFilledIn(const FieldView& was, const FieldView& is, const std::u16string& name,
                                  const Widget& widget) {
    const IPtr<IPdfObj> value = was.Inherited("V");
    const IPtr<IPdfDict> states = was.HasStates() ? AsDict(was.NormalAppearance()) : nullptr;
    // Nothing shows a state that a button has no appearance for.
    const bool isNoState = states && value && !states->Has(GetNameStr(value));
    const bool wasPreset = !IsEmptyValue(value) && HasSameValue(value, was.Inherited("DV"));
    const bool wasEmpty = isNoState || wasPreset || IsEmptyValue(value);
    const bool wasShown = was.HasStates() || was.AppearanceHasText();
    // Some programs have a field printed as soon as it says something. One that was hidden has to stay so.
    const bool wasHidden = ShownFlags(was) & (kAnnotHidden | kAnnotNoView);
    const bool isDrawn = is.NormalAppearance() && !defaults_.needAppearances;
    const bool hasSameStyle = revisions_.IsSame(was.dict->Get("DA"), is.dict->Get("DA")) &&
                              revisions_.IsSame(was.dict->Get("MK"), is.dict->Get("MK")) &&
                              revisions_.IsSame(was.dict->Get("BS"), is.dict->Get("BS"));
    const bool showsAlike = (hasSameStyle || isDrawn) && DrawnFlags(was) == DrawnFlags(is) &&
                            (ShownFlags(was) == ShownFlags(is) || (!wasShown && !wasHidden));
    const bool isFilledIn = wasEmpty && showsAlike && ShowsValue(was, is, widget) && !Uncovers(widget);
    if (wasPreset && !isNoState) notes_.presets.try_emplace(name, SaidBy(was), SaidBy(is));
    return NoteField(widget, name, isFilledIn ? FieldChange::FilledIn : FieldChange::Overwritten);
}

// Whether a field's look says what it holds now, and nothing else of the page is touched.
bool FieldChanges::ShowsValue(const FieldView& was, const FieldView& is, const Widget& widget) {
    if (is.HasStates()) {
        // Some programs put an empty look in the place of all states, and leave the tick to readers.
        const IPtr<IPdfStreamObj> onlyLook = AsStream(is.NormalAppearance());
        const bool isDrawnSo = revisions_.IsSame(was.dict->Get("AP"), is.dict->Get("AP")) ||
                               IsDrawnForForm(was, is, widget.page) || IsDrawnAsTick(is) ||
                               (onlyLook && PagePictures::IsBlank(is.source, onlyLook));
        return isDrawnSo && IsInStateOfValue(is);
    }
    const IPtr<IPdfDict> looks = is.source.ResolveKeyDict(is.dict, "AP");
    const bool hasOneLook = !looks || looks->Count() == 1;
    return hasOneLook && values_.AreSaidBy(is, Overflow::Allowed) && HasTrueLetters(is) &&
           StandsUpright(is, widget.page);
}

// Whether the form has readers draw the field, which itself is the same, otherwise than before.
bool FieldChanges::IsDrawnOtherwise(const FieldView& was, const FieldView& is) {
    if (was.Type() == kFieldPushButton && is.NormalAppearance()) return false;
    const bool wasLacking = LacksAppearance(was, oldDefaults_.needAppearances, nullptr),
               isLacking = LacksAppearance(is, defaults_.needAppearances, nullptr);
    if (wasLacking && isLacking) {
        if (defaults_.appearance == oldDefaults_.appearance && defaults_.alignment == oldDefaults_.alignment &&
            HasSameFonts()) {
            return false;
        }
        const TextFonts oldFonts(revisions_.before, oldDefaults_.fonts), fonts(revisions_.now, defaults_.fonts);
        return !revisions_.IsSame(GenerateWidgetAppearance(oldFonts, was.dict, oldDefaults_),
                                  GenerateWidgetAppearance(fonts, is.dict, defaults_));
    }
    if (is.HasStates()) return false;  // only their frames are at stake
    // Other programs draw a formatted value anew as well.
    const bool isAsked = defaults_.needAppearances && !oldDefaults_.needAppearances;
    if (wasLacking != isLacking || isAsked) return !values_.AreSaidBy(is);
    const IPtr<IPdfStreamObj> look = AsStream(is.NormalAppearance());
    return look && !is.source.ResolveKeyDict(look, "Resources") && is.AppearanceHasText() && !HasSameFonts();
}

// Whether the file left it to others to draw what the field holds, and so they did.
bool FieldChanges::IsDrawnForForm(const FieldView& was, const FieldView& is, int32_t page) {
    if (!LacksAppearance(was, oldDefaults_.needAppearances, nullptr) || !is.NormalAppearance()) return false;
    const IPtr<IPdfDict> looks = is.source.ResolveKeyDict(is.dict, "AP");
    if (!is.HasStates())
        return looks->Count() == 1 && values_.AreSaidBy(is) && HasTrueLetters(is) && StandsUpright(is, page);
    return IsDrawnAsTick(is) && IsInStateOfValue(is);
}

// Whether a box was drawn anew when it was ticked, as some programs do.
bool FieldChanges::IsDrawnAsTick(const FieldView& widget) {
    const IPtr<IPdfDict> looks = widget.source.ResolveKeyDict(widget.dict, "AP"),
                         states = AsDict(widget.NormalAppearance());
    const std::string state = widget.source.NameKey(widget.dict, "AS");
    if (!IsSmall(widget) || looks->Count() != 1 || !states || AsStream(states)) return false;
    const bool isMarked = PagePictures::IsMarked(widget.source, AsStream(widget.source.Resolve(states->Get(state))));
    return isMarked == widget.IsOn();
}

// Whether the letters of a field's look are those of the signed revision, or of every reader.
bool FieldChanges::HasKnownFonts(const FieldView& widget) {
    const ObjectSource& now = widget.source;
    const IPtr<IPdfDict> resources = now.ResolveKeyDict(AsDict(widget.NormalAppearance()), "Resources"),
                         fonts = now.ResolveKeyDict(resources, "Font");
    for (uint32_t i = 0; resources && i < resources->Count(); ++i) {
        if (resources->KeyAt(i) != "Font" && resources->KeyAt(i) != "ProcSet") return false;  // may have fonts, too
    }
    for (uint32_t i = 0; fonts && i < fonts->Count(); ++i) {
        const IPtr<IPdfDict> font = now.ResolveDict(fonts->ValueAt(i));
        const bool isPlain = IsUsualFont(now, font);
        bool isOfForm = false;
        for (uint32_t k = 0; !isPlain && !isOfForm && oldDefaults_.fonts && k < oldDefaults_.fonts->Count(); ++k)
            isOfForm = revisions_.IsSame(oldDefaults_.fonts->ValueAt(k), fonts->ValueAt(i));
        if (!isPlain && !isOfForm) return false;
    }
    return true;
}

// A font that an update brings along can show one letter for another, and so can strokes across them.
bool FieldChanges::HasTrueLetters(const FieldView& widget) {
    const IPtr<IPdfDict> look = AsDict(widget.NormalAppearance());
    if (!look || !widget.source.ResolveKeyDict(look, "Resources")) return HasSameFonts();
    return (HasKnownFonts(widget) && PagePictures::HasOnlyLetters(widget)) || letters_.AreTrue(widget);
}

// Upside down, 006 reads 900.
bool FieldChanges::StandsUpright(const FieldView& widget, int32_t page) {
    if (!AsStream(widget.NormalAppearance())) return true;
    const Matrix toShown =
        ReadPageGeometry(revisions_.before, revisions_.before.File()->GetPageDict(page)).UserToShown();
    const auto text = TextOfAppearance(widget, fonts_);
    return std::ranges::all_of(text->runs, [&](const TextRun& run) {
        const Matrix place = run.toPage * toShown;  // y grows downwards
        const bool isMirrored = place.a * place.d - place.b * place.c > 0;
        return !isMirrored && place.a > -std::abs(place.b);
    });
}

// Whether something comes to light when the field no longer looks as it did.
bool FieldChanges::Uncovers(const Widget& widget) {
    for (const bool isPrinted : {false, true}) {
        const std::optional<ExtraForm> old = ReadAnnotAppearance(revisions_.before, widget.old,
                                                                 {.printing = isPrinted, .form = oldDefaults_}),
                                       later = ReadAnnotAppearance(revisions_.now, widget.later,
                                                                   {.printing = isPrinted, .form = defaults_});
        if (old && pictures_.Uncovers({widget.page, {*old}, isPrinted, {widget.index}}, later)) return true;
    }
    return false;
}

bool FieldChanges::HasSameFonts() {
    if (hasSameFonts_) return *hasSameFonts_;
    const IPtr<IPdfDict>&old = oldDefaults_.fonts, &fonts = defaults_.fonts;
    bool isSame = true;
    for (uint32_t i = 0; isSame && old && i < old->Count(); ++i)
        isSame = revisions_.IsSame(old->ValueAt(i), fonts ? fonts->Get(old->KeyAt(i)) : nullptr);
    for (uint32_t i = 0; isSame && fonts && i < fonts->Count(); ++i) {
        const std::string name = fonts->KeyAt(i);
        const IPtr<IPdfDict> font = revisions_.now.ResolveDict(fonts->ValueAt(i));
        isSame = (old && old->Has(name)) || !font ||
                 (IsUsualFont(revisions_.now, font) && HasUsualCodes(revisions_.now, font)) ||
                 revisions_.IsUnusedFont(name, font);
    }
    hasSameFonts_ = isSame;
    return isSame;
}

}  // namespace tavro
