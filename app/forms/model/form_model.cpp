/*
 * Copies a document's form from the engine into a FormModel and answers questions about its
 * records. ReadFormFields stores the scripts first, because a record finds its number format in
 * them, then adds a record for each widget and enters its place in the three indexes. Those places
 * hold only as long as `fields` keeps its order. After a change in the engine, RefreshField reads
 * one record again and marks what differs. The remaining functions turn records into the texts
 * that are exported, shown or edited.
 */
#include "app/forms/model/form_model.h"

#include <algorithm>

#include "engine/api/written_amounts.h"

namespace rireriredor::forms {
namespace {

void ReadChoices(tavro::Handle document, FormField& field) {
    if (field.IsChoice()) field.options = tavro::pdfGetFieldOptions(document, field.number);
    if (field.HasStates()) field.onState = tavro::pdfGetFieldStateName(document, field.number);
}

// The format script is asked first, and the keystroke script only counts when that gives no
// format. RefreshField doesn't repeat this, so a record keeps the format it was first read with.
void ReadNumberFormat(const FormModel& model, FormField& field) {
    for (const tavro::TFieldEvent event : {tavro::kFieldFormat, tavro::kFieldKeystroke}) {
        const std::string* script = FindScript(model, field, event);
        if (script && !field.numberFormat) field.numberFormat = NumberFormatIn(*script);
    }
}

// Whether a field holds something that was chosen: that is written by the form's author, and plain.
bool HoldsChoice(const FormField& field) {
    return std::ranges::any_of(field.options, &tavro::TFieldOption::isSelected);
}

void ReadAmount(const FormModel& model, FormField& field) {
    if (!field.numberFormat || field.HasStates() || HoldsChoice(field)) return;
    field.written = field.value;
    // The shown text is fetched only if PlainAmount calls for it. A calculated field that shows
    // nothing offers its written value with a decimal comma instead.
    field.value = PlainAmount(*field.numberFormat, field.written, [&] {
        const std::u16string shown = tavro::pdfGetShownFieldText(model.document, field.number);
        const bool isCalculated = FindScript(model, field, tavro::kFieldCalculation);
        return shown.empty() && isCalculated ? WithDecimalSign(field.written, u',') : shown;
    });
}

void AddFieldFromInfo(FormModel& model, const tavro::TFieldInfo& info) {
    const size_t index = model.fields.size();
    FormField& field = model.fields.emplace_back();
    static_cast<tavro::TFieldInfo&>(field) = info;
    ReadChoices(model.document, field);
    ReadNumberFormat(model, field);
    // Must follow the two reads above: it needs the number format, and the options to tell whether
    // something is chosen.
    ReadAmount(model, field);
    // Fields without a name are found through `byField` alone, or they would all pass for one
    // field.
    if (!field.name.empty()) model.byName[field.name].push_back(index);
    model.byField[field.field].push_back(index);
    // The first entry for a number stays. If field 7 has widgets 8 and 9 as the first records, 8
    // and 7 lead to place 0 and 9 to place 1.
    model.byNumber.try_emplace(field.number, index);
    model.byNumber.try_emplace(field.field, index);
}

// An estimate for the limit in ReadFormFields. Texts count two bytes for each UTF-16 unit.
size_t BytesOf(const FormField& field) {
    size_t units = field.name.size() + field.value.size() + field.written.size() + field.defaultValue.size() +
                   field.alternateName.size() + field.exportName.size() + field.onState.size();
    for (const tavro::TFieldOption& option : field.options)
        units += option.displayText.size() + option.exportValue.size();
    return sizeof field + field.options.size() * sizeof(tavro::TFieldOption) + units * sizeof(char16_t);
}

// A different export value alone is no difference here; the selection, the shown texts and their
// number are what count.
bool HasOtherOptions(const FormField& a, const FormField& b) {
    return !std::ranges::equal(a.options, b.options, [](const auto& one, const auto& other) {
        return one.isSelected == other.isSelected && one.displayText == other.displayText;
    });
}

}  // namespace

FormModel ReadFormFields(tavro::Handle document) {
    FormModel model;
    model.document = document;
    for (tavro::TFieldScript& script : tavro::pdfGetFieldScripts(document)) {
        model.scripts.try_emplace({script.field, script.event}, std::move(script.text));
    }
    // Thousands of fields that refer to one long text or list would take gigabytes, as soon as their file is opened.
    constexpr size_t kMostBytes = size_t{128} << 20;
    size_t bytes = 0;
    const auto add = [&](const tavro::TFieldInfo& info) {
        AddFieldFromInfo(model, info);
        bytes += BytesOf(model.fields.back());
    };
    for (const int32_t number : tavro::pdfGetFieldNumbers(document)) {
        tavro::TFieldInfo info, widget;
        // The limit is tested before a record is added, so the last one may exceed it. What
        // follows is left out of the model.
        if (bytes > kMostBytes || !tavro::pdfGetFieldInfo(document, number, &info)) continue;
        if (info.kids.empty()) add(info);
        for (const tavro::Handle kid : info.kids) {
            // Tested again for each kid, since a single field can have enough widgets to pass the
            // limit.
            if (bytes <= kMostBytes && tavro::pdfGetFieldInfoByHandle(kid, &widget)) add(widget);
        }
    }
    model.calculationOrder = tavro::pdfGetCalculationOrder(document);
    return model;
}

FormField* FindField(FormModel& model, int32_t number) {
    const auto found = model.byNumber.find(number);
    return found == model.byNumber.end() ? nullptr : &model.fields[found->second];
}

// The field must belong to this model: `at` throws for a name or number that the indexes don't
// have.
const std::vector<size_t>& Namesakes(const FormModel& model, const FormField& field) {
    return field.name.empty() ? model.byField.at(field.field) : model.byName.at(field.name);
}

void RefreshField(const FormModel& model, FormField& field) {
    const FormField before = field;
    // Overwrites only the engine's part of the record. The number format, the formatted text and
    // the marks stay.
    if (!tavro::pdfGetFieldInfo(model.document, field.number, &field)) return;
    ReadChoices(model.document, field);
    // Has to come before the comparison: the engine gives the value as written, while `before`
    // holds the plain number.
    ReadAmount(model, field);
    const bool isNew = field.value != before.value || field.written != before.written || field.isOn != before.isOn ||
                       HasOtherOptions(field, before);
    // Marks are added and not cleared here, so a second refresh in the same edit keeps them. A
    // field that was merely hidden or shown is changed, but has no new value to validate.
    field.hasNewValue |= isNew;
    field.changed |= isNew || field.visibility != before.visibility;
}

const std::string* FindScript(const FormModel& model, const FormField& field, tavro::TFieldEvent event) {
    // A script of the whole field wins over one of the widget.
    for (const int32_t number : {field.field, field.number}) {
        const auto found = model.scripts.find({number, event});
        if (found != model.scripts.end()) return &found->second;
    }
    return nullptr;
}

std::vector<std::u16string> FieldValueList(const FormModel& model, const FormField& field) {
    if (field.HasStates()) {
        for (const size_t index : Namesakes(model, field)) {
            if (model.fields[index].isOn) return {model.fields[index].onStateExport};
        }
        return {u"Off"};
    }
    std::vector<std::u16string> values;
    for (const tavro::TFieldOption& option : field.options) {
        if (option.isSelected) values.push_back(option.exportValue);
    }
    // A text field gives one value even when that is empty. A choice with nothing selected gives
    // an empty list, unless it holds a text that is not among its options.
    if (values.empty() && (field.options.empty() || !field.value.empty())) values.push_back(field.value);
    return values;
}

std::u16string DefaultValueText(const FormModel& model, const FormField& field) {
    // The default of a button is stored as a state name, so it is translated into that button's
    // export value. If no button has that state, it is returned as it stands.
    for (const size_t index : field.HasStates() ? Namesakes(model, field) : std::vector<size_t>()) {
        if (model.fields[index].onState == field.defaultValue) return model.fields[index].onStateExport;
    }
    return field.defaultValue;
}

bool IsLongerThanItsBoxes(const FormField& field) {
    const bool hasBoxes = field.type == tavro::kFieldText && field.flags & tavro::kFieldFlagComb && field.maxLength > 0;
    const auto isSecondHalf = [](char16_t unit) { return (unit & 0xFC00) == 0xDC00; };
    // A character outside the basic plane takes two units, and its second half isn't counted: an
    // emoji and "ab" are four units but fit three boxes.
    const auto characters = std::ssize(field.value) - std::ranges::count_if(field.value, isSecondHalf);
    return hasBoxes && characters > field.maxLength;
}

bool DoesFitItsBoxes(const FormModel& model, const FormField& field, const std::u16string& text) {
    return std::ranges::all_of(Namesakes(model, field), [&](size_t record) {
        const FormField& box = model.fields[record];
        // Boxes that can't be seen don't matter, so a field with none in sight fits any text.
        return !box.IsSeen() || tavro::pdfDoesTextFitField(model.document, box.number, text.c_str());
    });
}

std::u16string TextOnPage(const FormModel& model, const FormField& field) {
    // With a format script only its result counts, and that is empty until something has been
    // formatted.
    if (FindScript(model, field, tavro::kFieldFormat)) return field.formatted;
    const auto chosen = std::ranges::find_if(field.options, &tavro::TFieldOption::isSelected);
    return chosen == field.options.end() ? field.value : chosen->displayText;
}

std::u16string TextToEdit(const FormField& field) {
    if (!field.numberFormat) return field.value;
    return WithDecimalSign(field.value, field.numberFormat->HasDecimalComma() ? u',' : u'.');
}

std::u16string FieldValueText(const FormModel& model, const FormField& field) {
    std::u16string text;
    for (const std::u16string& value : FieldValueList(model, field)) text += value + u',';
    // Removes the last comma. An empty list leaves no text, and `pop_back` must not be called on
    // that.
    if (!text.empty()) text.pop_back();
    return text;
}

}  // namespace rireriredor::forms
