/*
 * Runs the JavaScript of a document's form in an interpreter that lives on between runs, so that
 * what scripts define stays. Field values and a description of the document are kept as text in
 * FormScripts beside the interpreter, since one that ran into a limit is thrown away and its
 * successor is filled from them. RunJavaScript gets the interpreter ready, hands over the changes,
 * runs the script and then asks what it did. ReadAmount stays apart from this with an interpreter
 * of its own per thread.
 */
#include "engine/annots/scripts/form_scripts.h"

#include <vector>

#include "engine/api/documents.h"
#include "engine/data/packed_data.h"
#include "engine/document/catalog.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/records/form_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// The document-level scripts, as PDF text strings. Until they are needed for more than running they are in the
// document's file.
std::vector<std::string> DocumentScripts(const TTavroPdfDoc& doc) {
    std::vector<std::string> scripts;
    if (doc.import->primary && !doc.catalog->isImported && !doc.import->primary->hasBroughtScripts) {
        const ObjectSource file = doc.import->primary->Objects();
        const IPtr<IPdfDict> names = file.ResolveKeyDict(file.File()->GetCatalog(), "Names");
        uint64_t budget = kScriptBudget;
        WalkTree(file, file.ResolveKeyDict(names, "JavaScript"), "Names",
                 [&](const IPtr<IPdfObj>&, const IPtr<IPdfObj>& action) {
                     const IPtr<IPdfObj> text = file.ResolveKey(file.ResolveDict(action), "JS");
                     // A text that cannot be read becomes an empty script, on which EvaluateAll
                     // does nothing.
                     scripts.push_back(file.TextBytes(text, budget).value_or(""));
                 });
    }
    // These run after the file's scripts, so a function defined in both ends up as it is defined
    // here.
    for (const DocumentScript& script : doc.catalog->scripts) scripts.push_back(script.script);
    return scripts;
}

// All of them together get the time of one.
void RunDocumentScripts(const TTavroPdfDoc& doc, FormScripts& scripts) {
    // The deadline is looked at between scripts only, so one that began before it may still run
    // past it.
    const auto deadline = std::chrono::steady_clock::now() + scripts.timeLimit;
    scripts.interpreter->Call("formHost.begin", "");
    for (const std::string& script : DocumentScripts(doc)) {
        // EvaluateAll goes on behind a failing statement, so one error does not lose the functions
        // defined after it.
        scripts.interpreter->EvaluateAll(base::EncodeUtf8(PdfTextToWide(script)));
        if (scripts.interpreter->IsSpent() || std::chrono::steady_clock::now() > deadline) break;
    }
}

void DefineFunctions(Interpreter& interpreter) {
    for (const char* name : {"script/form_objects", "script/form_util", "script/form_functions"}) {
        interpreter.Evaluate(std::string(PackedFile(name)));
    }
}

// Normally one pass is enough. If the document's scripts run into a limit, the flag is set and the
// spent interpreter sends the loop round again: the second pass builds a new one without them and
// leaves by the break.
Interpreter& ReadyInterpreter(const TTavroPdfDoc& doc, FormScripts& scripts, const TFormScriptHost* host) {
    while (!scripts.interpreter || scripts.interpreter->IsSpent()) {
        scripts.interpreter = std::make_unique<Interpreter>(scripts.timeLimit);
        DefineFunctions(*scripts.interpreter);
        // A new interpreter knows nothing of earlier calls, so it gets the stored values and
        // description before a script can look at them.
        scripts.interpreter->Call("formHost.setValues", scripts.values);
        scripts.interpreter->Call("formHost.setDocument", scripts.about);
        // The document's scripts can ask the user too, so the host has to be there before they
        // run.
        scripts.interpreter->SetHost(host);
        if (scripts.skipsDocumentScripts) break;
        RunDocumentScripts(doc, scripts);
        scripts.skipsDocumentScripts = scripts.interpreter->IsSpent();
    }
    // An interpreter kept from an earlier run has no host, as RunJavaScript takes it away at its
    // end.
    scripts.interpreter->SetHost(host);
    return *scripts.interpreter;
}

std::string JsonText(std::string_view text) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string json = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') json += '\\';
        if (const auto code = static_cast<unsigned char>(c); code < ' ') {
            json += std::string("\\u00") + kDigits[code >> 4] + kDigits[code & 15];
        } else {
            json += c;
        }
    }
    return json + '"';
}

std::string InfoText(const TTavroPdfDoc& doc, InfoKey key) {
    std::string text = GetInfoEntry(doc, key);
    if (text.empty() && doc.import->primary && !doc.catalog->isImported) {
        const ObjectSource file = doc.import->primary->Objects();
        const IPtr<IPdfDict> info = file.ResolveKeyDict(file.File()->GetTrailer(), "Info");
        text = GetStringBytes(file.ResolveKey(info, std::string(InfoKeyName(key)).c_str()));
    }
    return base::EncodeUtf8(PdfTextToWide(text));
}

// Leaves `about` filled in any case, which is how RunJavaScript tells that this has been done.
void DescribeDocument(const TTavroPdfDoc& doc, FormScripts& scripts) {
    std::string info;
    for (const InfoKey key : {kInfoTitle, kInfoAuthor, kInfoSubject, kInfoKeywords}) {
        info += (info.empty() ? "" : ",") + JsonText(InfoKeyName(key)) + ':' + JsonText(InfoText(doc, key));
    }
    scripts.about = "{\"numPages\":" + std::to_string(doc.PageCount()) + ",\"path\":" + JsonText(scripts.path) +
                    ",\"info\":{" + info + "}}";
    if (scripts.interpreter) scripts.interpreter->Call("formHost.setDocument", scripts.about);
}

}  // namespace

FormScripts& FormScriptsOf(TTavroPdfDoc& doc) {
    if (!doc.forms->scripts) doc.forms->scripts = std::make_shared<FormScripts>();
    return *doc.forms->scripts;
}

void SetScriptValues(TTavroPdfDoc& doc, const std::string& values, const std::string& path) {
    FormScripts& scripts = FormScriptsOf(doc);
    // Stored as well as handed over, because ReadyInterpreter needs them for a later interpreter.
    // Without a path argument the stored path becomes empty.
    scripts.values = values;
    scripts.path = path;
    if (scripts.interpreter) scripts.interpreter->Call("formHost.setValues", values);
    DescribeDocument(doc, scripts);
}

const FormScripts& RunJavaScript(TTavroPdfDoc& doc, const std::string& script, const std::string& changes,
                                 const TFormScriptHost* host) {
    // The result is the document's own state, so the next run overwrites what the returned
    // reference shows.
    FormScripts& scripts = FormScriptsOf(doc);
    if (scripts.about.empty()) DescribeDocument(doc, scripts);
    Interpreter& interpreter = ReadyInterpreter(doc, scripts, host);
    // If this call fails, the script does not run and the failure is reported as its result.
    Interpreter::Result result = interpreter.Call("formHost.begin", changes);
    // Through eval, what a script declares with let and const is its own, and it can run again.
    if (result.ok) result = interpreter.Call("eval", script);
    // What a script has done before it failed counts.
    const auto ask = [&](const char* question) {
        // A spent interpreter is not asked, so after a script was stopped these texts are empty
        // instead of half done.
        const Interpreter::Result answer =
            interpreter.IsSpent() ? Interpreter::Result{} : interpreter.Evaluate(question);
        return answer.ok ? answer.text : std::string();
    };
    scripts.fields = ask("formHost.changes()");
    scripts.alerts = ask("formHost.alerts()");
    scripts.console = ask("formHost.console()");
    // Read after the questions, since answering them can run into a limit too.
    scripts.wasStopped = interpreter.IsSpent();
    scripts.result = result.ok ? result.text : "JSERROR: " + result.text;
    interpreter.SetHost(nullptr);
    // The next run builds a new interpreter, and the global variables of earlier scripts are gone
    // with this one.
    if (interpreter.IsSpent()) scripts.interpreter.reset();
    return scripts;
}

// Reads an amount by the functions that forms count with, where no form can have changed them.
std::u16string ReadAmount(const std::u16string& text, int32_t style, const std::u16string& currency) {
    constexpr size_t kLongest = 100;
    // Answers without an interpreter what cannot be an amount, such as "abc", or is too long to be
    // one.
    if (text.size() > kLongest || text.find_first_of(u"0123456789") == text.npos) return {};
    thread_local std::unique_ptr<Interpreter> interpreter;
    if (!interpreter || interpreter->IsSpent()) {
        interpreter = std::make_unique<Interpreter>();
        DefineFunctions(*interpreter);
    }
    // The function takes one text, so the arguments travel as a JSON array: "12,50" with style 1
    // and the currency "EUR" gives ["12,50",1,"EUR"].
    const std::string arguments = '[' + JsonText(base::EncodeUtf8(text)) + ',' + std::to_string(style) + ',' +
                                  JsonText(base::EncodeUtf8(currency)) + ']';
    const Interpreter::Result result = interpreter->Call("formHost.readAmount", arguments);
    return result.ok ? base::DecodeUtf8(result.text) : u"";
}

}  // namespace tavro
