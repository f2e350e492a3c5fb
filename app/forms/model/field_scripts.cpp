#include "app/forms/model/field_scripts.h"

#include <utility>

#include "app/forms/model/field_values.h"
#include "platform/base/text.h"

namespace rireriredor::forms {
namespace {

constexpr int32_t kOwnerIsField = 4;

std::u16string Refusal(const std::u16string& script, const std::u16string& alerts) {
    constexpr size_t kLongestAlerts = 1000;
    const std::u16string text = u"The value was rejected by the field's " + script + u" script.";
    return alerts.empty() ? text : text + u"\n\n" + alerts.substr(0, kLongestAlerts);
}

}  // namespace

std::string FieldScripts::FieldScriptText(int32_t number, FieldScriptKind kind) const {
    const int32_t count = tavro::pdfActionLinkCount(model_.document, kOwnerIsField, number);
    for (int32_t i = 0; i < count; ++i) {
        uint32_t length = 0;
        int32_t flag = 0, event = 0;
        const char* text =
            tavro::pdfGetActionLinkJavaScript(model_.document, kOwnerIsField, number, i, &length, &flag, &event);
        if (text && length && event == static_cast<int32_t>(kind)) return {text, length};
    }
    return {};
}

void FieldScripts::NoteValue(std::string& json, const std::u16string& name) const {
    const FormField& field = model_.fields[model_.byName.at(name).front()];
    json += json.empty() ? "{\"" : ",\"";
    json += JsonEscape(name) + "\":\"" + JsonEscape(FieldValueText(model_, field)) + '"';
}

// Scripts get all values once, and then only those that have changed: a form may have thousands of each.
const char* FieldScripts::Run(const std::string& script) {
    if (!std::exchange(knowValues_, true)) {
        std::string values;
        for (const auto& [name, records] : model_.byName) NoteValue(values, name);
        if (!values.empty()) values += '}';
        tavro::pdfSetFormScriptValues(model_.document, values.c_str());
        changes_.clear();
    }
    if (!changes_.empty()) changes_ += '}';
    return tavro::pdfRunFormScript(model_.document, script.c_str(), std::exchange(changes_, {}).c_str());
}

FieldScripts::FieldScriptResult FieldScripts::RunFieldScript(const FormField& field, FieldScriptKind kind,
                                                             const std::u16string& value) {
    FieldScriptResult result{value};
    std::string script = FieldScriptText(field.field, kind);
    if (script.empty() && field.number != field.field) script = FieldScriptText(field.number, kind);
    if (script.empty() || wasStopped_) return result;
    script = "event.value=\"" + JsonEscape(value) + "\";event.rc=true;event.willCommit=true;event.target=getField(\"" +
             JsonEscape(field.name) + "\");event.change=\"\";\n" + script +
             "\n;JSON.stringify({v:String(event.value),rc:!!event.rc});";
    const std::u16string answer = base::Utf8CStringToWide(Run(script));
    wasStopped_ = answer == u"JSERROR: interrupted" || answer == u"JSERROR: out of memory";
    const std::optional<JsonMembers> members = ParseJsonObject(answer);
    if (!members) return result;
    for (const auto& [key, text] : *members) {
        if (key == u"v") result.value = text;
        if (key == u"rc") result.rc = text != u"false";
    }
    result.alerts = base::Utf8CStringToWide(tavro::pdfGetFormScriptAlerts(model_.document));
    result.otherFields = ParseJsonObject(base::Utf8CStringToWide(tavro::pdfGetFormScriptFields(model_.document)))
                             .value_or(JsonMembers());
    return result;
}

bool FieldScripts::ApplyValue(const FormField& field, const std::u16string& value) {
    const bool isSet = ApplyFieldValue(model_, field, value);
    if (!field.name.empty()) NoteValue(changes_, field.name);
    return isSet;
}

void FieldScripts::SetOtherFields(const FieldScriptResult& result) {
    for (const auto& [name, value] : result.otherFields) {
        const auto records = model_.byName.find(name);
        if (records == model_.byName.end()) continue;
        const FormField& field = model_.fields[records->second.front()];
        if (FieldValueText(model_, field) != value) ApplyValue(field, value);
    }
}

bool FieldScripts::CommitFieldValue(const FormField& field, const std::u16string& value, std::u16string& error) {
    const FieldScriptResult keystroke = RunFieldScript(field, FieldScriptKind::Keystroke, value);
    if (!keystroke.rc) {
        error = Refusal(u"keystroke", keystroke.alerts);
        return false;
    }
    const FieldScriptResult validation = RunFieldScript(field, FieldScriptKind::Validation, keystroke.value);
    if (!validation.rc) {
        error = Refusal(u"validation", validation.alerts);
        return false;
    }
    if (!ApplyValue(field, keystroke.value)) return false;
    SetOtherFields(keystroke);
    SetOtherFields(validation);
    return true;
}

void FieldScripts::RunCalculations() {
    for (const int32_t number : model_.calculationOrder) {
        const FormField* field = FindField(model_, number);
        if (!field) continue;
        const std::u16string before = FieldValueText(model_, *field);
        const FieldScriptResult result = RunFieldScript(*field, FieldScriptKind::Calculation, before);
        SetOtherFields(result);
        if (result.value != before) ApplyValue(*field, result.value);
    }
}

void FieldScripts::FormatChangedFields() {
    for (const auto& [number, records] : model_.byField) {
        const FormField& field = model_.fields[records.front()];
        if (!field.changed || field.HasStates()) continue;
        const std::u16string shown = RunFieldScript(field, FieldScriptKind::Format, field.value).value;
        if (shown != field.value) tavro::pdfSetFieldDisplay(model_.document, number, shown.c_str());
    }
}

}  // namespace rireriredor::forms
