#include "engine/annots/scripts/form_scripts.h"

#include <vector>

#include "engine/data/packed_data.h"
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
                     scripts.push_back(file.TextBytes(text, budget).value_or(""));
                 });
    }
    for (const DocumentScript& script : doc.catalog->scripts) scripts.push_back(script.script);
    return scripts;
}

// A script of the document that fails has still defined its functions. All of them together get the time of one.
void RunDocumentScripts(const TTavroPdfDoc& doc, FormScripts& scripts) {
    const auto deadline = std::chrono::steady_clock::now() + scripts.timeLimit;
    scripts.interpreter->Call("formHost.begin", "");
    for (const std::string& script : DocumentScripts(doc)) {
        scripts.interpreter->Evaluate(base::EncodeUtf8(PdfTextToWide(script)));
        if (scripts.interpreter->IsSpent() || std::chrono::steady_clock::now() > deadline) break;
    }
}

Interpreter& ReadyInterpreter(const TTavroPdfDoc& doc, FormScripts& scripts) {
    while (!scripts.interpreter || scripts.interpreter->IsSpent()) {
        scripts.interpreter = std::make_unique<Interpreter>(scripts.timeLimit);
        for (const char* name : {"script/form_objects", "script/form_util", "script/form_functions"}) {
            scripts.interpreter->Evaluate(std::string(PackedFile(name)));
        }
        scripts.interpreter->Call("formHost.setValues", scripts.values);
        if (scripts.skipsDocumentScripts) break;
        RunDocumentScripts(doc, scripts);
        scripts.skipsDocumentScripts = scripts.interpreter->IsSpent();
    }
    return *scripts.interpreter;
}

}  // namespace

FormScripts& FormScriptsOf(TTavroPdfDoc& doc) {
    if (!doc.forms->scripts) doc.forms->scripts = std::make_shared<FormScripts>();
    return *doc.forms->scripts;
}

void SetScriptValues(TTavroPdfDoc& doc, const std::string& values) {
    FormScripts& scripts = FormScriptsOf(doc);
    scripts.values = values;
    if (scripts.interpreter) scripts.interpreter->Call("formHost.setValues", values);
}

const FormScripts& RunJavaScript(TTavroPdfDoc& doc, const std::string& script, const std::string& changes) {
    FormScripts& scripts = FormScriptsOf(doc);
    Interpreter& interpreter = ReadyInterpreter(doc, scripts);
    Interpreter::Result result = interpreter.Call("formHost.begin", changes);
    // Through eval, what a script declares with let and const is its own, and it can run again.
    if (result.ok) result = interpreter.Call("eval", script);
    scripts.wasStopped = interpreter.IsSpent();
    const auto ask = [&](const char* question) {
        const Interpreter::Result answer = result.ok ? interpreter.Evaluate(question) : Interpreter::Result{};
        return answer.ok ? answer.text : std::string();
    };
    scripts.result = result.ok ? result.text : "JSERROR: " + result.text;
    scripts.fields = ask("formHost.changes()");
    scripts.alerts = ask("formHost.alerts()");
    scripts.console = ask("formHost.console()");
    if (interpreter.IsSpent()) scripts.interpreter.reset();
    return scripts;
}

}  // namespace tavro
