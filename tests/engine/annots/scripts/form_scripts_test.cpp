#include "engine/annots/scripts/form_scripts.h"

#include <gtest/gtest.h>

#include "engine/document/catalog.h"

namespace tavro {
namespace {

TEST(FormScripts, ThatMeanHarmAreStopped) {
    TTavroPdfDoc doc;
    const struct {
        const char *script, *result;
    } cases[] = {
        {"{ let text = 'x'; for (;;) text += text; }", "JSERROR: out of memory"},
        {"var all = []; for (;;) all.push('x'.repeat(1e6) + all.length)", "JSERROR: out of memory"},
        {"(function f() { f(); })()", "JSERROR: InternalError: stack overflow"},
        {"typeof std + typeof os + typeof require", "undefinedundefinedundefined"},
    };
    for (const auto& c : cases) EXPECT_EQ(RunJavaScript(doc, c.script).result, c.result) << c.script;

    for (const char* script : {"for (;;);", "for (;;) try { for (;;); } catch (e) {}", "/(a*)*b/.test('a'.repeat(60))",
                               "[].indexOf.call({length: 2 ** 50}, 1)", "[].includes.call({length: 2 ** 50}, 1)",
                               "({toString() { for (;;); }})"}) {
        Interpreter interpreter(std::chrono::milliseconds(20));
        EXPECT_EQ(interpreter.Evaluate(script).text, "interrupted") << script;
    }
    EXPECT_EQ(RunJavaScript(doc, "AFMakeNumber('1,5')").result, "1.5");
}

TEST(FormScripts, SeeTheFieldsAndTheFunctionsOfTheDocument) {
    TTavroPdfDoc doc;
    AddDocumentScript(doc, {"a", "function twice(x) { return 2 * x; } app.alert('hello'); missing();", 0, {}});
    SetScriptValues(doc, R"({"row.1":"2","row.2":"3.5","zip":"00123","box":"Off"})");
    const char* script =
        "const n = twice(this.getField('row.1').value + getField('row.2').value);"
        "getField('box').checkThisBox(0); app.alert({cMsg: 'done'});"
        "[n, getField('row').getArray().length, getField('zip').valueAsString, getField('x')]";
    for (int run = 0; run < 2; ++run) {
        const FormScripts& scripts = RunJavaScript(doc, script);
        EXPECT_EQ(scripts.result, "11,2,00123,");
        EXPECT_EQ(scripts.fields, R"({"box":"Yes"})");
        EXPECT_EQ(scripts.alerts, "done");
    }
    EXPECT_TRUE(RunJavaScript(doc, "getField('x').value").result.starts_with("JSERROR"));
    EXPECT_EQ(RunJavaScript(doc, "").result, "");
    // What a script set is gone with it, unless it comes back as a change.
    EXPECT_EQ(RunJavaScript(doc, "getField('box').value + getField('zip').value", R"({"zip":"7"})").result, "Off7");
    EXPECT_EQ(RunJavaScript(doc, "getField('zip').value").result, "7");
    SetScriptValues(doc, R"({"x":"1"})");
    EXPECT_EQ(RunJavaScript(doc, "[getField('x').value, getField('zip')]").result, "1,");
}

TEST(FormScripts, FormatCheckAndCalculateAsFormsExpect) {
    constexpr char kRefused[] = "refused";
    const struct {
        const char *script, *value, *result;
    } cases[] = {
        {"AFNumber_Format(2, 0, 0, 0, '$', true)", "-1234567.005", "-$1,234,567.01"},
        {"AFNumber_Format(2, 2, 2, 0, ' \u20AC', false)", "-1234.5", "(1.234,50 \u20AC)"},
        {"AFNumber_Format(0, 1, 1, 0, '', true)", "-0.2", "0"},
        {"AFNumber_Format(2, 0, 0, 0, '', true)", "", ""},
        {"AFNumber_Format(2, 0, 0, 0, '', true)", "NaN", ""},
        {"AFNumber_Keystroke(2, 0, 0, 0, '$', true)", "$1,234.5", "1234.5"},
        {"AFNumber_Keystroke(2, 2, 0, 0, '', true)", "1.234,5", "1234.5"},
        {"AFNumber_Keystroke(3, 2); AFNumber_Keystroke(3, 2); AFNumber_Format(3, 2)", "1,234", "1,234"},
        {"AFNumber_Keystroke(2, 0, 0, 0, '', true)", "1,5", kRefused},
        {"AFNumber_Keystroke(2, 0, 0, 0, '', true)", "12a", kRefused},
        {"AFPercent_Keystroke(1, 0); AFPercent_Format(1, 0)", "12.5%", "12.5%"},
        {"AFPercent_Format(0, 0)", "0.07", "7%"},
        {"AFDate_FormatEx('dd.mm.yyyy')", "3/4/21", "03.04.2021"},
        {"AFDate_FormatEx('dddd, mmmm d, yyyy')", "2024-02-29", "Thursday, February 29, 2024"},
        {"AFDate_FormatEx('mm/dd/yyyy')", "12311999", "12/31/1999"},
        {"AFDate_Format(5)", "7 sept 1985", "7-Sep-85"},
        {"AFDate_KeystrokeEx('mm/dd/yyyy')", "02/30/2024", kRefused},
        {"AFDate_KeystrokeEx('mm/dd/yyyy')", "soon", kRefused},
        {"AFDate_KeystrokeEx('mm/dd/yyyy')", "", ""},
        {"AFTime_Format(1)", "17:05", "5:05 pm"},
        {"AFTime_Format(0)", "12:30 am", "00:30"},
        {"AFTime_Keystroke(0)", "24:61", kRefused},
        {"AFSpecial_Format(2)", "5551234567", "(555) 123-4567"},
        {"AFSpecial_Format(3)", "012345678", "012-34-5678"},
        {"AFSpecial_Keystroke(0)", "1234", kRefused},
        {"AFSpecial_KeystrokeEx('AA-99')", "ab12", "ab-12"},
        {"AFSpecial_KeystrokeEx('AA-99')", "a112", kRefused},
        {"AFRange_Validate(true, 0, true, 100)", "100", "100"},
        {"AFRange_Validate(true, 0, false, 0)", "-1", kRefused},
        {"AFSimple_Calculate('SUM', new Array('a', 'empty', 'gone'))", "", "0.3"},
        {"AFSimple_Calculate('PRD', 'a.1, a.2')", "", "0.02"},
        {"event.value = util.printf('%05d|%.1f|%s|%x|%,0d', -42, 2.25, 'a', 255, 1e6)", "", "-0042|2.3|a|FF|1,000,000"},
        {"event.value = util.printx('>AA-<9*', 'ab 1CD')", "", "AB-1cd"},
    };
    TTavroPdfDoc doc;
    SetScriptValues(doc, R"({"a.1":"0.1","a.2":"0.2","empty":""})");
    for (const auto& c : cases) {
        const std::string script = "event.willCommit = true; event.value = '" + std::string(c.value) + "';" + c.script +
                                   "; event.rc ? event.value : 'refused'";
        EXPECT_EQ(RunJavaScript(doc, script).result, c.result) << c.script;
    }
}

}  // namespace
}  // namespace tavro
