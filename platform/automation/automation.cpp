/*
 * Keeps a table from class names to factories and turns calls on the objects they make into a
 * plain answer with an optional error text. CreateAutomationObject gets its factory from
 * FactoryOf, which asks the table first and the built-in word processor second; AutomationCall
 * then wraps a member call in an Invocation and sorts the code that comes back. One lock guards
 * the table, and it is released before a factory runs, so a factory may itself register or look up
 * classes.
 */
#include "platform/automation/automation.h"

#include <cstdio>
#include <map>
#include <mutex>

#include "platform/automation/word_processor.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace automation {
namespace {

using Factory = std::function<Object()>;

std::mutex classesLock;
std::map<std::u16string, Factory> classes;

// A table entry wins even when its factory is empty, which is how a registration can hide the
// built-in "Word.Application". The result is a copy, so it stays usable after another thread has
// unregistered the class.
Factory FactoryOf(const std::u16string& progId) {
    const std::scoped_lock lock(classesLock);
    if (const auto found = classes.find(progId); found != classes.end()) return found->second;
    return progId == u"Word.Application" && IsWordProcessorInstalled() ? MakeWordProcessor : nullptr;
}

bool Fail(std::u16string* error, std::u16string text) {
    if (error) *error = std::move(text);
    return false;
}

}  // namespace

void RegisterClass(const std::u16string& progId, std::function<Object()> factory) {
    const std::scoped_lock lock(classesLock);
    classes[progId] = std::move(factory);
}

void UnregisterClass(const std::u16string& progId) {
    const std::scoped_lock lock(classesLock);
    // With the entry gone, FactoryOf reaches the built-in class again.
    classes.erase(progId);
}

bool ProgIdRegistered(const std::u16string& progId) {
    return FactoryOf(progId) != nullptr;
}

Object CreateAutomationObject(const std::u16string& progId, std::u16string* error) {
    const Factory factory = FactoryOf(progId);
    const Object object = factory ? factory() : nullptr;
    if (!factory) {
        Fail(error, progId + u" is not registered: " + HResultText(CO_E_CLASSSTRING));
    } else if (!object) {
        Fail(error, u"Could not start " + progId + u": " + HResultText(CO_E_SERVER_EXEC_FAILURE));
    }
    return object;
}

bool AutomationCall(const Object& object, const std::u16string& member, InvokeKind kind,
                    const std::vector<Variant>& arguments, Variant* result, std::u16string* error) {
    if (!object) return Fail(error, u"no object");
    // The Invocation only refers to the caller's arguments, so an object must not keep the span
    // beyond the call.
    Invocation call{member, kind, arguments};
    const HRESULT code = object->Invoke(call);
    if (code == DISP_E_UNKNOWNNAME) {
        return Fail(error, u"The automation object has no member \"" + member + u"\": " + HResultText(code));
    }
    // The program's own words are preferred; an exception without a description falls through to
    // the general text below.
    if (code == DISP_E_EXCEPTION && !call.description.empty()) return Fail(error, member + u": " + call.description);
    if (code != S_OK) return Fail(error, member + u" failed: " + HResultText(code));
    // After a failure `*result` keeps what it held before.
    if (result) *result = std::move(call.result);
    return true;
}

std::u16string HResultText(HRESULT code) {
    constexpr std::pair<HRESULT, const char*> kTexts[] = {{E_FAIL, "The call failed"},
                                                          {DISP_E_TYPEMISMATCH, "An argument is of the wrong kind"},
                                                          {DISP_E_UNKNOWNNAME, "The name is not known"},
                                                          {DISP_E_EXCEPTION, "The program reported a failure"},
                                                          {CO_E_CLASSSTRING, "No program offers it"},
                                                          {CO_E_SERVER_EXEC_FAILURE, "The program did not start"}};
    // This text stays for a code that the table lacks. The number follows in either case: E_FAIL
    // gives "The call failed (HRESULT 0x80004005)".
    std::string text = "error " + base::FormatInt(code);
    for (const auto& [known, words] : kTexts) {
        if (known == code) text = words;
    }
    char suffix[32];
    std::snprintf(suffix, sizeof suffix, " (HRESULT 0x%08X)", code);
    return base::DecodeUtf8(text + suffix);
}

}  // namespace automation
