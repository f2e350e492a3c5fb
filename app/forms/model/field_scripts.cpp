/*
 * Runs the scripts of fields and carries what they ask for into the form model. RunScript sets up
 * an event in front of the field's script, Run hands both to the engine, and the answer comes back
 * as a verdict, values and effects on fields. Commit lets keystroke and validation scripts judge
 * an entry before it stores anything, RunCalculations renews totals in forms with changed fields,
 * and the format methods renew what fields show. Fields that are set are noted in changes_, from
 * which the next script learns of them. While wasStopped_ is set, no script runs.
 */
#include "app/forms/model/field_scripts.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "app/forms/model/field_values.h"
#include "engine/api/fields.h"
#include "platform/base/text.h"

namespace rireriredor::forms {
namespace {

using Texts = std::vector<std::u16string>;

// Limits a refusal, each message that is added, and the length up to which messages_ takes
// another.
constexpr size_t kLongestAlerts = 1000;

// What the script itself has to say tells the user what to type.
std::u16string Refusal(const std::u16string& script, const std::u16string& alerts) {
    return alerts.empty() ? u"The value was rejected by the field's " + script + u" script."
                          : alerts.substr(0, kLongestAlerts);
}

template <class Items, class Write>
std::string JsonArray(const Items& items, Write write) {
    // An empty `json` marks the first item, so `write` has to give at least one character for
    // each, or a comma would be missing.
    std::string json;
    for (const auto& item : items) json += (json.empty() ? "" : ",") + write(item);
    return '[' + json + ']';
}

// A single value is a plain string for scripts, several are an array, and none is the empty
// string.
std::string JsonValue(const Texts& values) {
    return values.size() > 1 ? JsonArray(values, JsonText) : JsonText(values.empty() ? u"" : values.front());
}

const char* TypeName(tavro::TFieldType type) {
    // The order has to follow TFieldType, whose values are the indexes here; a value beyond the
    // list gives an empty name.
    constexpr const char* kNames[] = {"button", "checkbox", "radiobutton", "combobox", "listbox", "text", "signature"};
    return type < std::ssize(kNames) ? kNames[type] : "";
}

// Whether the script is one call of a function that form designers offer, such as AFNumber_Format(2, 0, 0, 0, "",
// true);
bool IsStandardCall(const std::string& script) {
    const size_t begin = script.find_first_not_of(" \t\r\n"), end = script.find(')');
    // Blanks and semicolons may follow the first closing bracket. Another statement after it makes
    // the script one of the form's own.
    return begin != script.npos && script.compare(begin, 2, "AF") == 0 && end != script.npos &&
           script.find_first_not_of("; \t\r\n", end + 1) == script.npos;
}

// Designers leave a field's keystroke script out more often than its format script. Its value is to be kept in the same
// way: a number as a plain one, a date as it is shown.
std::string KeystrokeOfFormat(const std::string* format) {
    constexpr std::string_view kFormat = "_Format";
    // Replaces the middle of the name and keeps the rest: AFDate_FormatEx("d.m.yyyy") becomes
    // AFDate_KeystrokeEx("d.m.yyyy"). Without a standard call the result is empty, and RunScript
    // gives the values back as they were.
    const size_t place = format && IsStandardCall(*format) ? format->find(kFormat) : std::string::npos;
    return place == std::string::npos ? "" : std::string(*format).replace(place, kFormat.size(), "_Keystroke");
}

std::vector<int32_t> Places(const Texts& words) {
    std::vector<int32_t> places;
    for (const std::u16string& word : words) {
        const std::string digits = base::EncodeUtf8(word);
        // Stays -1 for a word that doesn't start with a number, so that there is one place for
        // each word and callers with one word can take the front.
        int32_t place = -1;
        std::from_chars(digits.data(), digits.data() + digits.size(), place);
        places.push_back(place);
    }
    return places;
}

// What the user reads where these values are stored.
Texts TextsOfChoice(const FormField& field, Texts values) {
    for (std::u16string& value : values) {
        // With an option stored as "DE" and shown as "Germany", "DE" becomes "Germany". A value
        // that is not on offer stays as it is.
        const auto option = std::ranges::find(field.options, value, &tavro::TFieldOption::exportValue);
        if (option != field.options.end()) value = option->displayText;
    }
    return values;
}

// Offers options that come as pairs of what is stored and what is shown.
bool OfferOptions(FormModel& model, const FormField& field, const Texts& words) {
    std::vector<tavro::TFieldOption> options;
    // The stored text comes first in a pair, but second in TFieldOption. A last word without a
    // partner is dropped, and i + 1 keeps an empty list from wrapping below zero.
    for (size_t i = 0; i + 1 < words.size(); i += 2) options.push_back({words[i + 1], words[i]});
    // Leaves isSelected out, as options from a script say nothing of it. Equal lists count as no
    // change.
    const auto isSame = [](const tavro::TFieldOption& a, const tavro::TFieldOption& b) {
        return a.exportValue == b.exportValue && a.displayText == b.displayText;
    };
    return field.IsChoice() && !std::ranges::equal(options, field.options, isSame) &&
           SetFieldOptions(model, field, options);
}

bool SetVisibility(FormModel& model, const FormField& field, int32_t visibility) {
    // Tells numbers the engine doesn't know apart before the cast makes them a TFieldVisibility.
    if (visibility < tavro::kFieldVisible || visibility > tavro::kFieldOnlyPrinted) return false;
    return SetOnFieldsOfName(model, field, [&](int32_t number) {
        tavro::pdfSetFieldVisibility(model.document, number, static_cast<tavro::TFieldVisibility>(visibility));
    });
}

bool SetReadOnly(FormModel& model, const FormField& field, bool on) {
    // Changes one bit and keeps the others. The flags of this field then go to all fields that the
    // name stands for.
    const int32_t flags = (field.flags & ~tavro::kFieldFlagReadOnly) | (on ? tavro::kFieldFlagReadOnly : 0);
    return SetOnFieldsOfName(model, field,
                             [&](int32_t number) { tavro::pdfSetFieldFlags(model.document, number, flags, -1); });
}

}  // namespace

// Adds one member to an object that is still open: the first call writes the brace that opens it,
// and Run writes the one that closes it. The name has to be in byName, as at() throws otherwise.
void FieldScripts::NoteField(std::string& json, const std::u16string& name) const {
    const std::vector<size_t>& records = model_.byName.at(name);
    const FormField& field = model_.fields[records.front()];
    const std::string value = JsonValue(FieldValueList(model_, field));
    json += json.empty() ? "{" : ",";
    json += JsonText(name) + ':';

    // Holds what differs from a visible, writable text field on the first page. If it stays empty,
    // the member is just its value, "Total":"5", and otherwise an object such as
    // "Total":{"value":"5","style":2}. With thousands of fields this keeps the text short.
    std::string more;
    const auto add = [&](const char* key, const std::string& text) { more += std::string(",\"") + key + "\":" + text; };
    if (field.type != tavro::kFieldText) add("type", '"' + std::string(TypeName(field.type)) + '"');
    if (field.visibility != tavro::kFieldVisible) add("display", std::to_string(field.visibility));
    if (field.flags & tavro::kFieldFlagReadOnly) add("readonly", "true");
    // Pages count from 1 in the model and from 0 for scripts: 3 becomes 2. A field with page 0 is
    // given as being on the first.
    const auto place = [&](size_t record) { return std::to_string(std::max(model_.fields[record].page, 1) - 1); };
    if (records.size() > 1) {
        add("page", JsonArray(records, place));
    } else if (field.page > 1) {
        add("page", place(records.front()));
    }
    if (field.numberFormat) add("style", std::to_string(field.numberFormat->style));
    if (FindScript(model_, field, tavro::kFieldCalculation)) add("isCalculated", "true");
    const std::u16string initial = DefaultValueText(model_, field);
    if (!initial.empty()) add("initial", JsonText(initial));
    // Indexes into "items" for a choice and into "buttons" for boxes, so these lists have to keep
    // the order of the options and records.
    std::vector<size_t> on;
    if (field.IsChoice()) {
        for (size_t i = 0; i < field.options.size(); ++i) {
            if (field.options[i].isSelected) on.push_back(i);
        }
        add("items", JsonArray(field.options, [](const tavro::TFieldOption& option) {
                return '[' + JsonText(option.exportValue) + ',' + JsonText(option.displayText) + ']';
            }));
    } else if (field.HasStates()) {
        for (size_t i = 0; i < records.size(); ++i) {
            if (model_.fields[records[i]].isOn) on.push_back(i);
        }
        add("buttons",
            JsonArray(records, [&](size_t record) { return JsonText(model_.fields[record].onStateExport); }));
    }
    if (field.IsChoice() || field.HasStates()) add("on", JsonArray(on, [](size_t i) { return std::to_string(i); }));
    json += more.empty() ? value : "{\"value\":" + value + more + '}';
}

// Scripts get all fields of their form once, and then only those that have changed: it may have thousands of each.
const char* FieldScripts::Run(const std::string& script, int32_t form) {
    // known_ is the form whose fields the engine has. Another form gets all of its fields anew,
    // and changes_ is dropped, since the full list already holds the current values.
    if (std::exchange(known_, form) != form) {
        std::string fields;
        for (const auto& [name, records] : model_.byName) {
            if (model_.fields[records.front()].form == form) NoteField(fields, name);
        }
        if (!fields.empty()) fields += '}';
        const std::string path = base::EncodeUtf8(host_.DocumentPath());
        tavro::pdfSetFormScriptValues(model_.document, fields.c_str(), path.c_str());
        changes_.clear();
    }
    if (!changes_.empty()) changes_ += '}';
    // Hands the changes over and empties them in one step, so that none is told twice. The string
    // that exchange returns lives until the call is over.
    return tavro::pdfRunFormScript(model_.document, script.c_str(), std::exchange(changes_, {}).c_str(),
                                   &host_.Functions());
}

FieldScripts::Result FieldScripts::RunScript(const FormField& field, const std::string* script, const Event& event) {
    // Without a script, or after one was stopped, the values and the change come back as they went
    // in, and `ran` is not set.
    Result result{event.values};
    result.change = event.change;
    if (!script || script->empty() || wasStopped_) return result;
    // A host that can't begin counts as a stopped script, so later scripts are not tried either.
    wasStopped_ = !host_.Begin();
    if (wasStopped_) return result;
    // Texts go in through JsonText, which makes them literals of the script. The source is the
    // field that the user has changed, or this one if there is none. Where getField finds nothing,
    // the further properties go to an object that nobody keeps.
    const std::string setUp = "Object.assign(event,{value:" + JsonValue(event.values) +
                              ",willCommit:" + (event.willCommit ? "true" : "false") +
                              ",change:" + JsonText(event.change) + ",changeEx:" + JsonText(event.changeEx) +
                              ",selStart:" + std::to_string(event.start) + ",selEnd:" + std::to_string(event.end) +
                              ",name:\"" + event.name + "\",target:getField(" + JsonText(field.name) +
                              "),source:getField(" + JsonText(source_.empty() ? field.name : source_) + ")});" +
                              "Object.assign(event.target??{},{userName:" + JsonText(field.alternateName) +
                              ",required:" + (field.flags & tavro::kFieldFlagRequired ? "true" : "false") + "});\n";
    // The line break before the closing call keeps it out of a comment at the end of the script,
    // and the semicolon ends a last statement that has none.
    const std::u16string answer = base::Utf8CStringToWide(Run(setUp + *script + "\n;formHost.event();", field.form));
    host_.End();
    wasStopped_ = tavro::pdfWasFormScriptStopped(model_.document);
    result.alerts = base::Utf8CStringToWide(tavro::pdfGetFormScriptAlerts(model_.document));
    // Read before the answer is checked: a script that breaks off halfway may already have changed
    // fields.
    result.effects =
        ParseJsonRows(base::Utf8CStringToWide(tavro::pdfGetFormScriptFields(model_.document))).value_or(JsonRows());
    std::optional<JsonRows> rows = ParseJsonRows(answer);
    // Expects one row with the verdict, the change and at least one value, such as "true", "",
    // "5". Any other answer leaves the event's values in place and `ran` unset.
    if (!rows || rows->size() != 1 || rows->front().size() < 3) return result;
    Texts& words = rows->front();
    result.ran = true;
    result.rc = words[0] != u"false";
    result.change = words[1];
    result.values.assign(words.begin() + 2, words.end());
    return result;
}

// Takes the event as a copy to name it. Keystrokes keep the name that Event starts with.
FieldScripts::Result FieldScripts::RunScript(const FormField& field, tavro::TFieldEvent kind, Event event) {
    if (kind == tavro::kFieldCalculation) event.name = "Calculate";
    if (kind == tavro::kFieldValidation) event.name = "Validate";
    if (kind == tavro::kFieldFormat) event.name = "Format";
    return RunScript(field, FindScript(model_, field, kind), event);
}

bool FieldScripts::SetValue(const FormField& field, const Texts& values) {
    const bool isSet = ApplyFieldValue(model_, field, values);
    // Noted even if the value was not set, so that scripts go on with what the model holds.
    if (!field.name.empty()) NoteField(changes_, field.name);
    return isSet;
}

// Values as they are stored: numbers that scripts give are plain.
FieldScripts::Texts FieldScripts::Kept(const FormField& field, Texts values) const {
    if (!field.numberFormat || field.HasStates()) return values;
    for (std::u16string& value : values) {
        // The stored value of an option has to stay letter for letter: 12.5000 would no longer
        // match an option 12.500.
        const bool isChoice = std::ranges::count(field.options, value, &tavro::TFieldOption::exportValue);
        if (!isChoice) value = UnmistakableAmount(*field.numberFormat, value);
    }
    return values;
}

// While hasNewValue is set, RunCalculations sends even an unchanged total to its validation.
// Fields of the same name share the value, so the mark goes from all of them.
void FieldScripts::SetChecked(const FormField& field) {
    for (const size_t record : Namesakes(model_, field)) model_.fields[record].hasNewValue = false;
}

// An effect is a row of field name, kind and words, such as "Total", "value", "5". Returns whether
// any of them changed the model.
bool FieldScripts::Apply(const JsonRows& effects) {
    bool hasSet = false;
    for (const std::vector<std::u16string>& effect : effects) {
        // Rows without a kind and names that the form doesn't have are passed over.
        const auto records = effect.size() < 2 ? model_.byName.end() : model_.byName.find(effect[0]);
        if (records == model_.byName.end()) continue;
        const FormField& field = model_.fields[records->second.front()];
        const std::u16string& kind = effect[1];
        const Texts words(effect.begin() + 2, effect.end());
        if (kind == u"value" && Kept(field, words) != FieldValueList(model_, field)) {
            hasSet |= ApplyFieldValue(model_, field, Kept(field, words));
        } else if (kind == u"choose") {
            hasSet |= ChoosePlaces(model_, field, Places(words));
        } else if (kind == u"display" && words.size() == 1) {
            hasSet |= SetVisibility(model_, field, Places(words).front());
        } else if (kind == u"readonly" && words.size() == 1) {
            hasSet |= SetReadOnly(model_, field, words.front() == u"true");
        } else if (kind == u"items") {
            hasSet |= OfferOptions(model_, field, words);
        } else if (kind == u"reset") {
            hasSet |= ResetFormField(model_, field);
        }
        // Also done where nothing was set: the script may have changed its own copy of the field,
        // and the next one has to see what the model holds.
        NoteField(changes_, field.name);
    }
    return hasSet;
}

bool FieldScripts::Commit(const FormField& field, const Entry& entry, std::u16string& error) {
    // An entry without a shown text, such as one typed into a combo box, is treated as typed and
    // skips the first keystroke event.
    const bool isChosen = field.type != tavro::kFieldText && !entry.shown.empty();
    const std::u16string exported = isChosen && !entry.values.empty() ? entry.values.front() : u"";
    // Stays set after the commit, so that calculations which follow can name this field as their
    // source.
    source_ = field.name;
    const std::string* script = FindScript(model_, field, tavro::kFieldKeystroke);
    JsonRows effects;
    Texts alerts;
    // Effects and alerts are only gathered here. They are used once the value is stored, so a
    // refused entry leaves other fields alone, and its alert goes into `error`.
    const auto passes = [&](const Result& result, const std::u16string& name) {
        effects.insert(effects.end(), result.effects.begin(), result.effects.end());
        if (!result.rc) error = Refusal(name, result.alerts);
        alerts.push_back(result.alerts);
        return result.rc;
    };
    // What is chosen comes at once, as a keystroke and as the value.
    if (isChosen && script) {
        const Texts before = TextsOfChoice(field, FieldValueList(model_, field));
        // The selection runs from 0 to the end of the old text, as if the choice were typed over
        // all of it.
        const Event keystroke{before, false, entry.shown, exported, 0, before.empty() ? 0 : before.front().size()};
        if (!passes(RunScript(field, script, keystroke), u"keystroke")) return false;
    }
    // Scripts hear what the user has read. The standard ones for numbers and dates understand what is stored.
    const Texts& heard = script && IsStandardCall(*script) ? entry.values : entry.texts;
    Result typed = RunScript(field, script, {heard, true, entry.shown, exported});
    if (!passes(typed, u"keystroke")) return false;
    if (!script && field.type == tavro::kFieldText) {
        // A refusal by this script is no error: the text then stays as it was typed.
        const std::string implied = KeystrokeOfFormat(FindScript(model_, field, tavro::kFieldFormat));
        const Result kept = RunScript(field, &implied, {entry.values});
        if (kept.rc) typed.values = kept.values;
    }
    // If the keystroke script has left the values alone, validation hears the text that the user
    // reads, and otherwise what the script has made of it.
    const Texts& checked = typed.values == heard ? entry.texts : typed.values;
    const Result valid = RunScript(field, tavro::kFieldValidation, {checked, true, entry.shown, exported});
    if (!passes(valid, u"validation")) return false;
    // What the scripts make of a choice may not be on offer.
    const bool isChanged = typed.values != heard || valid.values != checked;
    const bool isSet = isChanged && ApplyFieldValue(model_, field, Kept(field, valid.values));
    // Stores the entry as the user made it if the scripts changed nothing or their value was not
    // taken. If this fails too, no effect is applied, and `error` is left as it was.
    if (!isSet && !entry.set()) return false;
    if (!field.name.empty()) NoteField(changes_, field.name);
    SetChecked(field);
    for (const std::u16string& each : alerts) AddMessage(each);
    Apply(effects);
    return true;
}

bool FieldScripts::CommitFieldValue(const FormField& field, const std::u16string& text, std::u16string& error) {
    return Commit(field, {{text}, {text}, u"", [&] { return ApplyFieldValue(model_, field, {text}); }}, error);
}

bool FieldScripts::CommitOptions(const FormField& field, const std::vector<int32_t>& options, std::u16string& error) {
    Entry entry{{}, {}, u"", [&] { return SelectFieldOptions(model_, field, options); }};
    for (const int32_t index : options) {
        // Such an index is kept from the scripts, but `options` still goes to SelectFieldOptions
        // as a whole.
        if (index < 0 || index >= std::ssize(field.options)) continue;
        const tavro::TFieldOption& option = field.options[static_cast<size_t>(index)];
        entry.values.push_back(option.exportValue);
        entry.texts.push_back(option.displayText);
        entry.shown = option.displayText;
    }
    // Choosing nothing counts as one empty text, so that scripts have a value to judge.
    if (entry.values.empty()) entry.values = entry.texts = {u""};
    return Commit(field, entry, error);
}

bool FieldScripts::CommitState(const FormField& button, bool on, std::u16string& error) {
    const std::u16string value = on ? button.onStateExport : u"Off";
    return Commit(button, {{value}, {value}, value, [&] { return SetCheckState(model_, button, on); }}, error);
}

bool FieldScripts::HearsKeystrokes(const FormModel& model, const FormField& field) {
    const std::string* script = FindScript(model, field, tavro::kFieldKeystroke);
    return script && !IsStandardCall(*script);  // those wait for the whole value
}

FieldScripts::KeystrokeAnswer FieldScripts::Type(const FormField& field, const Keystroke& keystroke) {
    const Result result = RunScript(field, tavro::kFieldKeystroke,
                                    {{keystroke.text}, false, keystroke.change, u"", keystroke.start, keystroke.end});
    // Replaces the messages of the keystroke before instead of adding to them. Effects are not
    // applied here but returned to the caller.
    messages_ = result.alerts;
    return {result.rc, result.change, result.effects};
}

void FieldScripts::RunCalculations() {
    // Forms in which a field has changed; calculations of other forms are left out.
    std::set<int32_t> answered;
    for (const FormField& field : model_.fields) {
        if (field.changed) answered.insert(field.form);
    }
    const size_t count = model_.calculationOrder.size();
    // Goes in the order that the form gives, as a total may need an earlier one: SetValue notes
    // each new value for the scripts that follow.
    for (size_t i = 0; i < count; ++i) {
        const FormField* field = FindField(model_, model_.calculationOrder[i]);
        if (!field || !answered.contains(field->form)) continue;
        host_.Report(i, count);
        const Texts before = FieldValueList(model_, *field);
        Result result = RunScript(*field, tavro::kFieldCalculation, {before});
        // Has to come before the comparison with `before`: with a decimal comma and two decimals,
        // a script's 12.500 is stored as 12.5000 and would look like a change each time.
        result.values = Kept(*field, result.values);
        for (const std::vector<std::u16string>& effect : result.effects) {
            // Names a field that the script asked for in vain. There is a script to look up below,
            // since without one there are no effects.
            if (effect.size() != 2 || effect[1] != u"missed") continue;
            // An own script that doesn't end there does without the field.
            if (!result.ran || IsStandardCall(*FindScript(model_, *field, tavro::kFieldCalculation)))
                missed_.insert(effect[0]);
        }
        Apply(result.effects);
        AddMessage(result.alerts);
        // An import brings totals along that nobody has checked yet.
        if (result.values == before && !field->hasNewValue) continue;
        // Many forms show a total, or pass it on, in its validation. What that refuses is still the right total.
        const Texts shown = TextsOfChoice(*field, result.values);
        const Result valid = RunScript(*field, tavro::kFieldValidation, {shown, true});
        // Validation may replace the total only if it accepts it; otherwise the calculated value
        // stands.
        const Texts values = valid.rc && valid.values != shown ? Kept(*field, valid.values) : result.values;
        if (values != before) SetValue(*field, values);
        SetChecked(*field);
        Apply(valid.effects);
        AddMessage(valid.alerts);
        if (IsLongerThanItsBoxes(*field))
            AddMessage(u"The value of " + field->name + u" is longer than its boxes: " + field->value);
    }
}

// Stores the shown text in the records and the display, not in the value, and returns the effects
// for the caller to apply.
JsonRows FieldScripts::Format(const FormField& field) {
    const std::u16string value =
        field.HasStates() ? FieldValueText(model_, field) : TextsOfChoice(field, {field.value}).front();
    Result result = RunScript(field, tavro::kFieldFormat, {{value}});
    const std::u16string& shown = result.values.front();
    // One field may have several boxes, and all of them show the same text.
    for (const size_t record : model_.byField.at(field.field)) model_.fields[record].formatted = shown;
    // An appearance that another program has made may show an older value, and amounts are shown as they were written.
    const bool isDoubtful =
        result.ran && field.type == tavro::kFieldText && (field.needsAppearance || field.numberFormat);
    // Where the text equals the value and nothing is doubtful, the appearance that is there stays.
    if (!field.HasStates() && (shown != value || isDoubtful)) {
        tavro::pdfSetFieldDisplay(model_.document, field.field, shown.c_str());
    }
    // Drops what the script did to its own field, except for its look. Otherwise a shown "1.234,50
    // €" could replace the stored 1234.5.
    std::erase_if(result.effects, [&](const std::vector<std::u16string>& effect) {
        const bool isOfLook = effect.size() > 1 && (effect[1] == u"display" || effect[1] == u"readonly");
        return !isOfLook && effect.front() == field.name;  // the field has its value already
    });
    return result.effects;
}

// Runs two rounds at most: the second includes fields that effects of the first have changed, and
// its own effects are dropped, so scripts that fill each other can't go on forever.
void FieldScripts::FormatChangedFields() {
    const auto format = [&] {
        // Effects wait until the round is over, so that no field changes while the loop goes
        // through them.
        JsonRows effects;
        size_t done = 0;
        for (const auto& [number, records] : model_.byField) {
            host_.Report(done++, model_.byField.size());
            const FormField& field = model_.fields[records.front()];
            if (!field.changed || !FindScript(model_, field, tavro::kFieldFormat)) continue;
            for (std::vector<std::u16string>& effect : Format(field)) effects.push_back(std::move(effect));
        }
        return effects;
    };
    // Format scripts also show, hide and fill other fields, which are to be formatted in their turn.
    if (Apply(format())) format();
}

bool FieldScripts::IsUnformatted(const FormField& field) const {
    // A field counts if it has a value and a format script but still lacks an appearance.
    return field.needsAppearance && !field.HasStates() && !field.value.empty() &&
           FindScript(model_, field, tavro::kFieldFormat);
}

void FieldScripts::FormatNewFields() {
    size_t done = 0;
    for (const auto& [number, records] : model_.byField) {
        host_.Report(done++, model_.byField.size());
        // The effects that Format returns are not applied, so other fields stay as they are.
        if (IsUnformatted(model_.fields[records.front()])) Format(model_.fields[records.front()]);
    }
}

void FieldScripts::AddMessage(const std::u16string& message) {
    // The length is tested before adding: at exactly 1000 characters one more message still fits,
    // which makes 2001 with its line break.
    if (message.empty() || messages_.size() > kLongestAlerts) return;
    messages_ += (messages_.empty() ? u"" : u"\n") + message.substr(0, kLongestAlerts);
}

}  // namespace rireriredor::forms
