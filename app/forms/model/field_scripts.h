#pragma once

#include <cstdint>
#include <string>

#include "app/forms/model/form_model.h"
#include "app/forms/model/json.h"

namespace rireriredor::forms {

// Runs the scripts of a form for one edit. A script that fails counts as none, so it never costs a value.
class FieldScripts {
  public:
    explicit FieldScripts(FormModel& model) : model_(model) {}

    // Sets a value that was typed, unless the keystroke or the validation script refuses it: `error` then says so.
    bool CommitFieldValue(const FormField& field, const std::u16string& value, std::u16string& error);
    void RunCalculations();
    // Runs the format scripts of the fields that are marked as changed, and shows the results.
    void FormatChangedFields();

    // A script ran out of time or memory. No other has been run since, or each might take as long.
    bool WasStopped() const { return wasStopped_; }

  private:
    // As the engine numbers the events of actions.
    enum class FieldScriptKind : int32_t { Keystroke = 9, Format = 10, Calculation = 11, Validation = 12 };
    struct FieldScriptResult {
        std::u16string value;
        bool rc = true;
        std::u16string alerts{};
        JsonMembers otherFields{};  // values that it has given to fields
    };

    std::string FieldScriptText(int32_t number, FieldScriptKind kind) const;
    void NoteValue(std::string& json, const std::u16string& name) const;
    const char* Run(const std::string& script);
    bool ApplyValue(const FormField& field, const std::u16string& value);
    FieldScriptResult RunFieldScript(const FormField& field, FieldScriptKind kind, const std::u16string& value);
    void SetOtherFields(const FieldScriptResult& result);

    FormModel& model_;
    bool knowValues_ = false;
    std::string changes_;  // since the last script, as JSON that is still open
    bool wasStopped_ = false;
};

}  // namespace rireriredor::forms
