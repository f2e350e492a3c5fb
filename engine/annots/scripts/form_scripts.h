#pragma once

#include <chrono>
#include <memory>
#include <string>

#include "engine/annots/scripts/interpreter.h"
#include "engine/document/document.h"

namespace tavro {

// The interpreter of one document's form, and what its last script has left. Texts are UTF-8.
struct FormScripts {
    std::unique_ptr<Interpreter> interpreter;
    std::chrono::milliseconds timeLimit = Interpreter::kTimeLimit;
    bool skipsDocumentScripts = false;  // they have run into a limit before, or the user has stopped them

    std::string values;  // a JSON object of all fields by name
    std::string path;    // the document's
    std::string about;   // what its scripts know of the document itself, as a JSON object

    std::string result;       // "JSERROR" and the reason, when it failed
    bool wasStopped = false;  // it ran into a limit
    std::string fields;       // as JSON, what it has done to fields
    std::string alerts, console;
};

FormScripts& FormScriptsOf(TTavroPdfDoc& doc);

// What scripts see from now on.
void SetScriptValues(TTavroPdfDoc& doc, const std::string& values, const std::string& path = {});
// Runs a script where the objects and functions of forms are known, and those that the document's own scripts define.
// `changes` is a JSON object of the fields that have changed since the last run. What a script does is only reported.
const FormScripts& RunJavaScript(TTavroPdfDoc& doc, const std::string& script, const std::string& changes = {},
                                 const TFormScriptHost* host = nullptr);

// An amount as people write it, as a plain number; empty when it is none. See pdfReadAmount.
std::u16string ReadAmount(const std::u16string& text, int32_t style, const std::u16string& currency);

}  // namespace tavro
