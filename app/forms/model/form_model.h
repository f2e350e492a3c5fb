#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "app/forms/model/amounts.h"
#include "engine/api/fields.h"

namespace rireriredor::forms {

// A widget, or a field that has none. Records that share a name show one value.
struct FormField : tavro::TFieldInfo {
    std::u16string onState = u"Yes";
    std::vector<tavro::TFieldOption> options;
    std::optional<NumberFormat> numberFormat;  // with one, `value` is a plain number, whoever has written it
    std::u16string written;                    // the value of such a field as the file has it
    std::u16string formatted;                  // by its format script, when that has run
    bool changed = false;                      // by the edit that is under way
    bool hasNewValue = false;                  // from that edit, and its validation has not run yet

    bool HasStates() const { return type == tavro::kFieldCheckBox || type == tavro::kFieldRadioButton; }
    bool IsChoice() const { return type == tavro::kFieldComboBox || type == tavro::kFieldListBox; }
    bool HasValue() const { return HasStates() || IsChoice() || type == tavro::kFieldText; }
    const std::u16string& SpokenName() const { return alternateName.empty() ? name : alternateName; }
    bool IsSeen() const { return !isHidden && page > 0 && !rect.IsEmpty(); }
    // Whether the user can fill the field on its page.
    bool IsFillable() const { return HasValue() && !(flags & tavro::kFieldFlagReadOnly) && IsSeen(); }
};

// A copy of a document's form, for painting, hitting, scripts and export.
struct FormModel {
    tavro::Handle document = nullptr;
    std::vector<FormField> fields;
    std::vector<int32_t> calculationOrder;                                  // field numbers
    std::map<std::pair<int32_t, tavro::TFieldEvent>, std::string> scripts;  // by field or widget

    // Places in `fields`, in their order.
    std::unordered_map<std::u16string, std::vector<size_t>> byName;
    std::map<int32_t, std::vector<size_t>> byField;  // those of one form follow each other
    std::unordered_map<int32_t, size_t> byNumber;    // a field with kids stands for its first
};

FormModel ReadFormFields(tavro::Handle document);
FormField* FindField(FormModel& model, int32_t number);  // null when there is none
// The records that show the same value as this one, itself among them.
const std::vector<size_t>& Namesakes(const FormModel& model, const FormField& field);
// Reads the value again, and marks the record as changed when that or its look differs.
void RefreshField(const FormModel& model, FormField& field);

// The script of a field for an event, its own or that of the whole field; null without one.
const std::string* FindScript(const FormModel& model, const FormField& field, tavro::TFieldEvent event);

// What the pressed button exports or "Off", what the chosen options export, or the text. Of buttons with one name, the
// one that is on speaks for all.
std::vector<std::u16string> FieldValueList(const FormModel& model, const FormField& field);
std::u16string DefaultValueText(const FormModel& model, const FormField& field);  // the first, in the same form
// Whether a value that a script or a file has set needs more boxes than its field has, one for each character.
bool IsLongerThanItsBoxes(const FormField& field);
// Whether a text is to be seen as a whole wherever its field is shown. Paper doesn't scroll.
bool DoesFitItsBoxes(const FormModel& model, const FormField& field, const std::u16string& text);
std::u16string TextOnPage(const FormModel& model, const FormField& field);
std::u16string TextToEdit(const FormField& field);  // a number as the field's format writes one
std::u16string FieldValueText(const FormModel& model, const FormField& field);  // FieldValueList, joined by commas

}  // namespace rireriredor::forms
