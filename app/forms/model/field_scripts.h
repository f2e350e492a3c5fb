#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "app/forms/model/form_model.h"
#include "app/forms/model/json.h"

namespace rireriredor::forms {

// What the scripts of one edit need of the program.
class ScriptHost {
  public:
    virtual ~ScriptHost() = default;
    virtual std::u16string DocumentPath() = 0;
    // Each script runs between Begin and End. False: they have had their time, or the user has stopped them.
    virtual bool Begin() = 0;
    virtual void End() = 0;
    virtual void Report(size_t done, size_t total) = 0;  // how far they are
    virtual const tavro::TFormScriptHost& Functions() = 0;
};

// Runs the scripts of a form for one edit. What a script has done before it fails counts, but not for the field's own
// value, so it never costs one.
class FieldScripts {
  public:
    FieldScripts(FormModel& model, ScriptHost& host) : model_(model), host_(host) {}

    // Set what the user has entered, as the keystroke and the validation script leave it. When one of them refuses it,
    // nothing is set and `error` says so.
    bool CommitFieldValue(const FormField& field, const std::u16string& text, std::u16string& error);
    bool CommitOptions(const FormField& field, const std::vector<int32_t>& options, std::u16string& error);
    bool CommitState(const FormField& button, bool on, std::u16string& error);
    void RunCalculations();  // of the forms in which a field has changed
    // Runs the format scripts of the fields that are marked as changed, and shows the results.
    void FormatChangedFields();
    // Shows values that another program has put into the file without formatting them.
    bool IsUnformatted(const FormField& field) const;
    void FormatNewFields();

    // A change while a text is typed: `text` with the characters from `start` to `end` replaced by `change`. The
    // keystroke script may change that, or refuse it.
    struct Keystroke {
        std::u16string text, change;
        size_t start = 0, end = 0;
    };
    struct KeystrokeAnswer {
        bool isTaken = true;
        std::u16string change;
        JsonRows effects{};  // for Apply
    };
    static bool HearsKeystrokes(const FormModel& model, const FormField& field);
    KeystrokeAnswer Type(const FormField& field, const Keystroke& keystroke);
    bool Apply(const JsonRows& effects);  // what a script does to fields; whether there was anything

    // A script ran out of time or memory. No other has been run since, or each might take as long.
    bool WasStopped() const { return wasStopped_; }
    // What scripts have to say to the user, besides refusals.
    const std::u16string& Messages() const { return messages_; }
    // The fields that calculations have asked for and that aren't there.
    const std::set<std::u16string>& Missed() const { return missed_; }

  private:
    using Texts = std::vector<std::u16string>;
    struct Event {
        Texts values;
        bool willCommit = true;
        std::u16string change{}, changeEx{};
        size_t start = 0, end = 0;
        const char* name = "Keystroke";
    };
    struct Result {
        Texts values;
        bool ran = false, rc = true;
        std::u16string change{}, alerts{};
        JsonRows effects{};
    };
    struct Entry {
        Texts values, texts;   // of what is chosen, what is stored and what is shown
        std::u16string shown;  // the last of them
        std::function<bool()> set;
    };

    void NoteField(std::string& json, const std::u16string& name) const;
    const char* Run(const std::string& script, int32_t form);
    Result RunScript(const FormField& field, const std::string* script, const Event& event);
    Result RunScript(const FormField& field, tavro::TFieldEvent kind, Event event);
    bool Commit(const FormField& field, const Entry& entry, std::u16string& error);
    Texts Kept(const FormField& field, Texts values) const;
    void SetChecked(const FormField& field);  // its validation has run
    bool SetValue(const FormField& field, const Texts& values);
    JsonRows Format(const FormField& field);  // what its script does to fields
    void AddMessage(const std::u16string& message);

    FormModel& model_;
    ScriptHost& host_;
    std::optional<int32_t> known_;  // the form whose fields scripts see
    std::u16string source_;         // the field that was filled in, and sets off the calculations
    std::string changes_;           // since the last script, as JSON that is still open
    std::u16string messages_;
    std::set<std::u16string> missed_;
    bool wasStopped_ = false;
};

}  // namespace rireriredor::forms
