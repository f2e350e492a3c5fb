/*
 * Runs small scripts in a fresh QuickJS runtime with bounds on memory, stack and time, and
 * compares the result or the error as text.
 */
#include <gtest/gtest.h>
#include <quickjs.h>

#include <string>

namespace {

// Runs a script with the limits that hold for scripts out of documents.
std::string Evaluate(const std::string& script) {
    int interruptsLeft = 100;
    JSRuntime* runtime = JS_NewRuntime();
    JS_SetMemoryLimit(runtime, 16 << 20);
    JS_SetMaxStackSize(runtime, 256 << 10);
    // The countdown lets 100 calls pass; the next makes it negative, and returning 1 stops the
    // script.
    JS_SetInterruptHandler(
        runtime, [](JSRuntime*, void* left) { return --*static_cast<int*>(left) < 0 ? 1 : 0; }, &interruptsLeft);
    JSContext* context = JS_NewContext(runtime);
    JSValue value = JS_Eval(context, script.c_str(), script.size(), "script", JS_EVAL_TYPE_GLOBAL);
    // An error is swapped for its value, so its message comes back like a result.
    if (JS_IsException(value)) value = JS_GetException(context);
    const char* text = JS_ToCString(context, value);
    std::string result = text ? text : "no text";
    JS_FreeCString(context, text);
    // The value goes before its context, and the context before its runtime.
    JS_FreeValue(context, value);
    JS_FreeContext(context);
    JS_FreeRuntime(runtime);
    return result;
}

TEST(ScriptLimits, StopScriptsThatMeanHarm) {
    EXPECT_EQ(Evaluate("var sum = 0; for (const x of [1, 2.5]) sum += x; 'sum ' + sum"), "sum 3.5");
    EXPECT_EQ(Evaluate("{ let text = 'x'; for (;;) text += text; }"), "InternalError: out of memory");
    EXPECT_EQ(Evaluate("(function f() { f(); })()"), "InternalError: stack overflow");
    EXPECT_EQ(Evaluate("for (;;);"), "InternalError: interrupted");
    // Three missing names, each giving "undefined".
    EXPECT_EQ(Evaluate("typeof std + typeof os + typeof require"), "undefinedundefinedundefined");
}

}  // namespace
