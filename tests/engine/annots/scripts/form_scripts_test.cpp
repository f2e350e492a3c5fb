/*
 * Runs scripts the way a form does and compares what comes back as text. Many tests fill a
 * TTavroPdfDoc with field values as JSON through SetScriptValues, some add a document script, and
 * RunJavaScript then gives the result, the alerts and the changes of fields as a JSON list. The
 * document carries state from one run to the next, so the order of calls within a test matters.
 * Some tests of the language alone use a bare Interpreter. Through RunJavaScript an error comes
 * back as a result that begins with JSERROR.
 */
#include "engine/annots/scripts/form_scripts.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <optional>
#include <sstream>
#include <string>

#include "engine/api/documents.h"
#include "engine/document/catalog.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// One document serves the whole table and the last check, so a script that ran out of memory or
// stack must leave it fit for the next one.
TEST(FormScripts, ThatMeanHarmAreStopped) {
    TTavroPdfDoc doc;
    FormScriptsOf(doc).timeLimit = std::chrono::minutes(1);  // a busy machine takes its time to run out of memory
    const struct {
        const char *script, *result;
        // Set for the rows that really use up the memory. Throwing the string 'out of memory'
        // gives the same result but expects false, so the text alone can't tell whether a script
        // was stopped.
        bool wasStopped = false;
    } cases[] = {
        {"{ let text = 'x'; for (;;) text += text; }", "JSERROR: InternalError: string too long"},
        {"{ let text = 'x'; for (;;) text = (text + text).slice(1) + 'xx'; }", "JSERROR: out of memory", true},
        {"var all = []; for (;;) all.push('x'.repeat(1e6) + all.length)", "JSERROR: out of memory", true},
        // Errors that find no memory for themselves don't nest without end.
        {"{ const most = 'x'.repeat(6.3e7); 'a'.repeat(4000).replace(/a/g, '$`') }", "JSERROR: out of memory", true},
        {"{ const most = 'x'.repeat(6e7), all = []; for (let i = 0;; ++i) try { all.push({i, f() {}}); } catch (e) { "
         "all.push(e); } }",
         "JSERROR: out of memory", true},
        {"throw 'out of memory'", "JSERROR: out of memory"},
        {"(function f() { f(); })()", "JSERROR: InternalError: stack overflow"},
        {"typeof std + typeof os + typeof require", "undefinedundefinedundefined"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(RunJavaScript(doc, c.script).result, c.result) << c.script;
        EXPECT_EQ(FormScriptsOf(doc).wasStopped, c.wasStopped) << c.script;
    }

    // The time goes by in different places: in loops, in a regular expression, in single calls
    // such as join or normalize, and in toString, which runs when the result is turned into text.
    // The limit has to reach all of them, and a catch must not swallow the interruption.
    for (const char* script :
         {"for (;;);", "for (;;) try { for (;;); } catch (e) {}", "/(a*)*b/.test('a'.repeat(60))", "Array(4e9).join()",
          "[].indexOf.call({length: 2 ** 50}, 1)", "[].includes.call({length: 2 ** 50}, 1)",
          "({toString() { for (;;); }})", "'a'.repeat(8e6).indexOf('a'.repeat(4e6) + 'b')",
          "'a'.repeat(8e6).split('a'.repeat(4e6) + 'b')", "'\\u0316\\u0301'.repeat(1e6).normalize('NFD')",
          "const text = 'a'.repeat(8e6); for (;;) text.toUpperCase()",
          "Array(1e5).fill().map(() => 'a'.repeat(500)).sort(); for (;;);"}) {
        Interpreter interpreter(std::chrono::milliseconds(20));
        EXPECT_EQ(interpreter.Evaluate(script).text, "interrupted") << script;
    }
    EXPECT_EQ(RunJavaScript(doc, "AFMakeNumber('1,5')").result, "1.5");
}

// Each of them, on a list that has no end in sight.
TEST(FormScripts, NoFunctionOfTheLibraryRunsOn) {
    // Here i is 0 for the object itself and 1 for its prototype. Reflect, JSON and Math have
    // neither prototype nor name, hence the empty object and the comparisons. Looking at the
    // descriptor instead of reading owner[name] keeps getters from running, some of which throw on
    // a prototype.
    const std::string names = Interpreter()
                                  .Evaluate(
                                      "[Object, Array, String, Reflect, JSON, Math, Map, Set, RegExp, Function, "
                                      "Date, Number].flatMap(each => [each, each.prototype ?? {}]"
                                      ".flatMap((owner, i) => Object.getOwnPropertyNames(owner)"
                                      ".filter(name => typeof Object.getOwnPropertyDescriptor(owner, name).value "
                                      "=== 'function').map(name => (each.name ?? (each === JSON ? 'JSON' : each "
                                      "=== Math ? 'Math' : 'Reflect')) + (i ? '.prototype' : '') + '.' + "
                                      "name))).join(' ')")
                                  .text;
    // Had the script failed, the loop below would call the words of its message instead of
    // functions.
    ASSERT_NE(names.find("Array.prototype.join"), names.npos);
    std::istringstream words(names);
    for (std::string name; words >> name;) {
        for (const char* arguments : {"(x => x, 1)", "(list, 1)", "(x => x, list)"}) {
            const auto begin = std::chrono::steady_clock::now();
            // Exchanging the first and the last character turns "(x => x, 1)" into "[x => x, 1]",
            // which is spread behind list. 2 ** 53 - 1 is the greatest length the language
            // accepts. What the call returns or throws doesn't matter.
            Interpreter(std::chrono::milliseconds(5))
                .Evaluate("const list = {length: 2 ** 53 - 1}; " + name + ".call(list, ..." +
                          std::string(arguments).replace(0, 1, "[").replace(std::strlen(arguments) - 1, 1, "]") + ")");
            // Ten seconds are 2000 times the limit, which leaves room for a slow machine but not
            // for a function that runs on.
            EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(10)) << name << arguments;
        }
    }
}

TEST(FormScripts, StopWhenTheirHostSaysSo) {
    TTavroPdfDoc doc;
    int looks = 0;
    // True lets the script go on: the host says so at the first and second look and stops it at
    // the third.
    const TFormScriptHost host{[&] { return ++looks < 3; }};
    EXPECT_EQ(RunJavaScript(doc, "for (;;);", "", &host).result, "JSERROR: interrupted");
    EXPECT_TRUE(FormScriptsOf(doc).wasStopped);
    EXPECT_EQ(looks, 3);
    EXPECT_EQ(RunJavaScript(doc, "1 + 1").result, "2");
}

TEST(FormScripts, AskTheUser) {
    TTavroPdfDoc doc;
    std::string asked;
    const TFormScriptHost host{{}, [&](const TFormQuestion& question) {
                                   asked = std::to_string(question.icon) + std::to_string(question.buttons) +
                                           base::EncodeUtf8(question.text);
                                   return kFormAnswerYes;
                               }};
    const auto run = [&](const char* script) { return RunJavaScript(doc, script, "", &host).result; };
    // operator+ takes asked by reference and so reads it after run has returned. A copy made among
    // the operands could be older than the question.
    EXPECT_EQ(run("app.alert('Sure?', 2, 2) === 4 ? 'yes' : 'no'") + asked, "yes22Sure?");
    EXPECT_EQ(run("app.alert({cMsg: 'So?', nType: 3}) + ''") + asked, "403So?");
    // A host that answers at once doesn't keep an endless row of questions alive.
    EXPECT_EQ(run("for (;;) app.alert('Again?', 2, 1);"), "JSERROR: interrupted");
    // With no host to ask, the script gets 3, not the 4 of a yes.
    EXPECT_EQ(RunJavaScript(doc, "app.alert('Nobody there?', 2, 2)").result, "3");
}

// Sets TZ while it lives and then puts the former state back. The variable belongs to the whole
// process, so two of these must end in the reverse order of their beginning.
class TimeZone {
  public:
    explicit TimeZone(const char* name) {
        // Copied, since the pointer from getenv may no longer hold once setenv has run.
        if (const char* old = std::getenv("TZ")) old_ = old;
        Set(name);
    }
    ~TimeZone() { Set(old_ ? old_->c_str() : nullptr); }

  private:
    static void Set(const char* name) {
        name ? setenv("TZ", name, 1) : unsetenv("TZ");
        tzset();
    }
    std::optional<std::string> old_;
};

TEST(FormScripts, KeepDatesAndTimesAroundTheChangeOfSummerTime) {
    // Rules written out in the POSIX form need no time zone data. Their sign is turned round, so
    // CET-1 lies an hour east of UTC. M3.5.0 is the last Sunday of March, at 2:00 unless a time
    // follows, as in /3.
    constexpr char kBerlin[] = "CET-1CEST,M3.5.0,M10.5.0/3", kNewYork[] = "EST5EDT,M3.2.0,M11.1.0",
                   kSydney[] = "AEST-10AEDT,M10.1.0,M4.1.0/3";
    // Months count from 0, so 2026,2,29 is 29 March. In that night Berlin has no 2:30, which is
    // shown as 3:30, while 2:30 on 25 October exists twice and stays. Day 20 + 14 of September is
    // 4 October, when summer time begins in Sydney.
    const struct {
        const char *zone, *local, *shown;
    } cases[] = {
        {kBerlin, "2026,2,29,1,30", "2026-2-29 1:30"},    {kBerlin, "2026,2,29,2,30", "2026-2-29 3:30"},
        {kBerlin, "2026,9,25,2,30", "2026-9-25 2:30"},    {kNewYork, "2026,2,8,6,30", "2026-2-8 6:30"},
        {kNewYork, "2026,2,8,2,30", "2026-2-8 3:30"},     {kNewYork, "2026,10,1,1,30", "2026-10-1 1:30"},
        {kSydney, "2026,8,20 + 14", "2026-9-4 0:0"},      {kSydney, "2026,3,5,2,30", "2026-3-5 2:30"},
        {"UTC0", "1969,11,31,23,59", "1969-11-31 23:59"},
    };
    for (const auto& c : cases) {
        const TimeZone zone(c.zone);
        const std::string script = std::string("{ const d = new Date(") + c.local +
                                   "); `${d.getFullYear()}-${d.getMonth()}-${d.getDate()} ${d.getHours()}:"
                                   "${d.getMinutes()}` }";
        EXPECT_EQ(Interpreter().Evaluate(script).text, c.shown) << c.zone << " " << c.local;
    }
    EXPECT_EQ(Interpreter().Evaluate("new Date(NaN, 1).getTime() + new Date(1e9, 1).getTime()").text, "NaN");
}

// As the engines of all browsers read them.
TEST(FormScripts, ReadDatesThatAreGivenAsText) {
    // Numbers with slashes or dashes have the month first, so 03/05/2024 is 5 March and 31/12/2024
    // is no date.
    const struct {
        const char *text, *shown;
    } cases[] = {
        {"03/05/2024", "2024-03-05 00:00"},
        {"03-05-2024", "2024-03-05 00:00"},
        {"3/5/24", "2024-03-05 00:00"},
        {"March 5, 2024", "2024-03-05 00:00"},
        {"5-Mar-2024", "2024-03-05 00:00"},
        {"2024/03/05", "2024-03-05 00:00"},
        {"Tuesday, March 5, 2024", "2024-03-05 00:00"},
        {"1/1/2000 8:00 am", "2000-01-01 08:00"},
        {"01/01/2000 12:15 pm", "2000-01-01 12:15"},
        {"March 5, 2024 14:30", "2024-03-05 14:30"},
        {"2024-03-05T10:00", "2024-03-05 10:00"},
        {"2024-03-05", "2024-03-04 19:00"},
        {"7/1/2024 10:00 GMT", "2024-07-01 06:00"},
        {"31/12/2024", "none"},
        {"soon", "none"},
        {"", "none"},
    };
    // Five hours behind UTC, four in summer. A date in ISO form without a time means midnight UTC,
    // so 2024-03-05 is shown as 19:00 of the day before, and 10:00 GMT in July as 06:00.
    const TimeZone zone("EST5EDT,M3.2.0,M11.1.0");
    TTavroPdfDoc doc;
    for (const auto& c : cases) {
        // Date.parse is asked first, because util.printd ends in an error for a date that can't be
        // read, as the check after the loop shows.
        const std::string script = "{ const d = new Date('" + std::string(c.text) + "');" + "isNaN(Date.parse('" +
                                   c.text + "')) ? 'none' : util.printd('yyyy-mm-dd HH:MM', d) }";
        EXPECT_EQ(RunJavaScript(doc, script).result, c.shown) << c.text;
    }
    EXPECT_TRUE(RunJavaScript(doc, "util.printd('mm/dd/yyyy', new Date('soon'))").result.starts_with("JSERROR"));
}

TEST(FormScripts, KeepWhatTheyHadDoneBeforeTheyFailed) {
    TTavroPdfDoc doc;
    // Three statements fail: the one that reads nowhere, the if block and the last call of
    // missing. A failure costs the rest of its own statement, so RATE = 0 isn't reached, but what
    // follows still runs. Brackets within a string must not end a statement.
    AddDocumentScript(doc, {"a",
                            "var first = 1;\nthis.zoomType = nowhere.fitW; var RATE = 0.19;\n"
                            "if (RATE) {\n  missing();\n  RATE = 0;\n}\nconst NAMES = {a: 'b'};\n"
                            "function gross(x) { return x * (1 + RATE); }\nmissing('}; )');\nlet last = NAMES.a;",
                            0,
                            {}});
    SetScriptValues(doc, R"({"a":"1","b":"2"})");
    EXPECT_EQ(RunJavaScript(doc, "[first, RATE, gross(100), last]").result, "1,0.19,119,b");
    // There is no field gone, so setting its value throws in the third turn. The changes made
    // before stay, and the name is noted as missed.
    const FormScripts& scripts = RunJavaScript(
        doc, "app.alert('so far'); for (const name of ['a', 'b', 'gone', 'a']) getField(name).value = 'x'");
    EXPECT_TRUE(scripts.result.starts_with("JSERROR: TypeError")) << scripts.result;
    EXPECT_EQ(scripts.fields, R"([["a","value","x"],["b","value","x"],["gone","missed"]])");
    EXPECT_EQ(scripts.alerts, "The form says: so far");
}

TEST(FormScripts, KnowTheirDocument) {
    TTavroPdfDoc doc;
    doc.isOpen = true;
    SetDocInfo(doc, kInfoTitle, "Order");
    SetScriptValues(doc, R"({"a":"Ann-Smith"})", "/home/ann/order form.pdf");
    // What a match found outlives it: getField and util.printf, called before RegExp.$2 is read,
    // must not disturb it. After replace the last match counts: y2 leaves $1 as 2, $3 empty and x1
    // as the text to its left.
    const std::pair<const char*, const char*> cases[] = {
        {"[this.numPages, documentFileName, title, info.Title, path]",
         "0,order form.pdf,Order,Order,/home/ann/order form.pdf"},
        {"/(\\w+)-(\\w+)/.test(getField('a').value); util.printf('%.1f', getField('a').value.length) + RegExp.$2 + "
         "RegExp.$1",
         "9.0SmithAnn"},
        {"'x1y2'.replace(/[a-z](\\d)/g, ''); RegExp.$1 + RegExp.$3 + RegExp.leftContext", "2x1"},
    };
    for (const auto& [script, result] : cases) EXPECT_EQ(RunJavaScript(doc, script).result, result) << script;
}

TEST(FormScripts, KeepTheirOwnNames) {
    TTavroPdfDoc doc;
    doc.isOpen = true;
    // The document offers info, numPages and title by itself, too. What the script declares wins,
    // so title(5) is 2 * 5, while path, which it doesn't declare, follows each new file.
    AddDocumentScript(doc, {"a", "var info = 2, numPages; function title(x) { return info * x; }", 0, {}});
    for (const char* path : {"/a.pdf", "/b.pdf"}) {
        SetScriptValues(doc, "{}", path);
        EXPECT_EQ(RunJavaScript(doc, "[title(5), path]").result, std::string("10,") + path);
    }
}

TEST(FormScripts, SeeTheFieldsAndTheFunctionsOfTheDocument) {
    TTavroPdfDoc doc;
    AddDocumentScript(doc, {"a", "function twice(x) { return 2 * x; } app.alert('hello'); missing();", 0, {}});
    SetScriptValues(doc, R"({"row.1":"2","row.2":"3.5","zip":"00123",
                             "box":{"value":"Off","buttons":["Yes"],"on":[]}})");
    // Values of rows are numbers here: 2 + 3.5 is 5.5 and twice that 11, whereas joined texts
    // would give 47. The missing x is null, which leaves an empty place at the end of the list.
    const char* script =
        "const n = twice(this.getField('row.1').value + getField('row.2').value);"
        "getField('box').checkThisBox(0); app.alert({cMsg: 'done'});"
        "[n, getField('row').getArray().length, getField('zip').valueAsString, getField('x')]";
    // The second run must neither stumble over the const n of the first nor add to its changes and
    // alerts.
    for (int run = 0; run < 2; ++run) {
        const FormScripts& scripts = RunJavaScript(doc, script);
        EXPECT_EQ(scripts.result, "11,2,00123,");
        EXPECT_EQ(scripts.fields, R"([["box","choose","0"],["x","missed"]])");
        EXPECT_EQ(scripts.alerts, "The form says: done");
    }
    EXPECT_TRUE(RunJavaScript(doc, "getField('x').value").result.starts_with("JSERROR"));
    EXPECT_EQ(RunJavaScript(doc, "").result, "");
    // What a script set is gone with it, unless it comes back as a change.
    EXPECT_EQ(RunJavaScript(doc, "getField('box').value + getField('zip').value", R"({"zip":"7"})").result, "Off7");
    EXPECT_EQ(RunJavaScript(doc, "getField('zip').value").result, "7");
    // Replaces the fields as a whole, so zip is gone and getField gives null.
    SetScriptValues(doc, R"({"x":"1"})");
    EXPECT_EQ(RunJavaScript(doc, "[getField('x').value, getField('zip')]").result, "1,");
}

TEST(FormScripts, FormatCheckAndCalculateAsFormsExpect) {
    constexpr char kRefused[] = "refused";
    // The second argument of the number functions picks the separators: 0 stands for 1,234.56 and
    // 2 for 1.234,56. Keystroke functions turn what was typed into a plain value or refuse it,
    // Format functions turn it into what is shown.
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
        {"AFNumber_Keystroke(3, 2); AFNumber_Format(3, 2)", "1,234", "1,234"},
        {"AFNumber_Keystroke(2, 2)", "1.500", "1500"},
        {"AFNumber_Keystroke(2, 2)", "1 500,50", "1500.50"},
        {"AFNumber_Keystroke(2, 2)", "1.500,50 \u20AC", "1500.50"},
        {"AFNumber_Keystroke(2, 2)", "12,- EUR", "12"},
        {"AFNumber_Keystroke(2, 0, 2, 0, '$', true)", "(5)", "-5"},
        {"AFNumber_Keystroke(2, 0)", "\u2212$1,234,567", "-1234567"},
        {"AFNumber_Keystroke(2, 0)", "12 34", kRefused},
        {"AFNumber_Keystroke(2, 0)", "5 kg", kRefused},
        {"AFPercent_Keystroke(1, 2)", "12,5 %", "0.125"},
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
        {"AFDate_KeystrokeEx('mm/dd/yyyy')", "1984-02-03", "02/03/1984"},
        {"AFDate_KeystrokeEx('d. mmmm yyyy'); AFDate_FormatEx('d. mmmm yyyy')", "3. M\u00E4rz 2024",
         "3. M\u00E4rz 2024"},
        {"AFDate_KeystrokeEx('dd-mmm-yy'); AFDate_FormatEx('dd-mmm-yy')", "5 juillet 2024", "05-juil-24"},
        {"AFDate_KeystrokeEx('dd-mmm-yy')", "5 jui 2024", kRefused},
        {"AFDate_KeystrokeEx('mm/dd/yyyy')", "", ""},
        {"AFTime_Format(1)", "17:05", "5:05 pm"},
        {"AFTime_Format(0)", "12:30 am", "00:30"},
        {"AFTime_Keystroke(0)", "24:61", kRefused},
        {"AFSpecial_Format(2)", "5551234567", "(555) 123-4567"},
        {"AFSpecial_Keystroke(2); AFSpecial_Format(2)", "+1 555 123 4567", "(555) 123-4567"},
        {"AFSpecial_Keystroke(2)", "+49 555 123 4567", kRefused},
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
    // Naming a counts both a.1 and a.2, so SUM is 0.3 and PRD 0.02, without the error of binary
    // fractions. The fields empty and gone add nothing.
    SetScriptValues(doc, R"({"a.1":"0.1","a.2":"0.2","empty":""})");
    for (const auto& c : cases) {
        // Where a row has two calls, the second gets the event.value that the first left. The
        // value stands in single quotes, so a row can't hold one. Nothing sets rc here, so each
        // run has to begin with a true one, even after a refused row.
        const std::string script = "event.willCommit = true; event.value = '" + std::string(c.value) + "';" + c.script +
                                   "; event.rc ? event.value : 'refused'";
        EXPECT_EQ(RunJavaScript(doc, script).result, c.result) << c.script;
    }
}

TEST(FormScripts, AddUpWhatPeopleAndProgramsWrite) {
    // "1.500" has no style of its own and is read by the 2 of total, as 1500. But 2.125 in a field
    // with style 2 stays 2.125, since 3.25 is the sum with 1.125. Words are passed over: 7,5 h
    // counts 7.5.
    const struct {
        const char *fields, *sum;
    } cases[] = {
        {R"({"a":"$12.50","b":"1,200"})", "1212.5"},
        {R"({"a":{"value":"1.500,50","style":2},"b":"200"})", "1700.5"},
        {R"({"a":"1.500","b":"200","total":{"value":"","style":2}})", "1700"},
        {R"({"a":{"value":"2.125","style":2},"b":{"value":"1.125","isCalculated":true}})", "3.25"},
        {R"({"a":{"value":"1,234.00","style":0},"b":"10"})", "1244"},
        {R"({"a":"0.1","b":"0.2"})", "0.3"},
        {R"({"a":"","b":{"value":"Yes","buttons":["Yes"],"on":[0]}})", "0"},
        // Struck out, or with a word.
        {R"({"a":"-","b":"200"})", "200"},
        {R"({"a":"n/a","b":"200"})", "200"},
        {R"({"a":"7,5 h","b":{"value":"ca. 200 km","style":2}})", "207.5"},
        // A total that lacks an amount stays empty.
        {R"({"a":"3-5","b":"200"})", ""},
    };
    TTavroPdfDoc doc;
    constexpr char kSum[] = "AFSimple_Calculate('SUM', 'a, b'); event.value";
    for (const auto& c : cases) {
        SetScriptValues(doc, c.fields);
        EXPECT_EQ(RunJavaScript(doc, kSum).result, c.sum) << c.fields;
        // The user is told about an amount that can't be read, and about nothing else. Such rows
        // are known by the text 3-5, so one with another unreadable amount needs this line
        // changed.
        EXPECT_EQ(FormScriptsOf(doc).alerts.empty(), std::string(c.fields).find("3-5") == std::string::npos);
    }
    // Works on the fields of the last row, which has to stay the unreadable one: the run before
    // told about it, this one is silent.
    RunJavaScript(doc, kSum);
    EXPECT_EQ(FormScriptsOf(doc).alerts, "") << "What can't be read is told once.";

    // Sums up a into part, then part and b. What the first script set isn't handed back, so part
    // is empty for the second in both cases. That 3-5 leaves the total empty while no amount gives
    // 200 rests on what the document remembers.
    const auto total = [&](const char* part, const char* result) {
        SetScriptValues(doc, R"({"a":")" + std::string(part) + R"(","b":"200","part":"","all":""})");
        RunJavaScript(doc, "event.target = getField('part'); AFSimple_Calculate('SUM', 'a')");
        EXPECT_EQ(RunJavaScript(doc, "AFSimple_Calculate('SUM', 'part, b'); event.value").result, result);
    };
    total("3-5", "");  // nor does one that counts it leave the amount out
    total("", "200");
}

TEST(FormScripts, KeepATotalThatCameWithoutItsAmounts) {
    TTavroPdfDoc doc;
    const auto total = [&](const char* fields) {
        SetScriptValues(doc, fields);
        // The total already shows 7. Without a field a it is kept; with one, the product of its
        // single amount, 5, takes its place.
        return RunJavaScript(doc,
                             "event.target = getField('t'); event.value = '7'; AFSimple_Calculate('PRD', 'a'); "
                             "event.value")
            .result;
    };
    EXPECT_EQ(total(R"({"t":"7"})"), "7");
    EXPECT_EQ(total(R"({"t":"7","a":"5"})"), "5");
}

TEST(FormScripts, LeaveAsItIsWhatOnlyLooksLikeANumber) {
    TTavroPdfDoc doc;
    // Numbers would be written in another way: 01234 as 1234, 1e3 as 1000, and the one of twenty
    // digits would lose some. So value has to give these as text.
    for (const char* text : {"01234", "+49301234567", "12345678901234567890", "1e3", "-0", ".5", "1.", " 7"}) {
        SetScriptValues(doc, R"({"a":")" + std::string(text) + "\"}");
        EXPECT_EQ(RunJavaScript(doc, "getField('a').value").result, text);
    }
    SetScriptValues(doc, R"({"a":"2.50","b":"-3"})");
    EXPECT_EQ(RunJavaScript(doc, "getField('a').value + getField('b').value").result, "-0.5");
}

TEST(FormScripts, SayWhatIsToBecomeOfTheFields) {
    // In changes, positions count from 0 and items come as pairs of export value and label. A
    // value that answer doesn't offer is passed on, but the script still sees Yes. resetForm
    // without names spares event.target, and of two settings of display the last one stays.
    const struct {
        const char *script, *result, *changes;
    } cases[] = {
        {"answer.value = 'No'; [answer.value, answer.isBoxChecked(0), answer.isBoxChecked(1)]", "No,false,true",
         R"([["answer","value","No"]])"},
        {"answer.value = 'Perhaps'; answer.value", "Yes", R"([["answer","value","Perhaps"]])"},
        {"answer.checkThisBox(2, true); answer.value", "Maybe", R"([["answer","choose","2"]])"},
        {"fruit.getItemAt(fruit.currentValueIndices, false) + fruit.getItemAt(0) + fruit.getItemAt(-1)", "Pearp1p2",
         "[]"},
        {"fruit.setFocus(); fruit.fillColor = color.red; fruit.exportValues + answer.exportValues", "Yes,No,Maybe",
         "[]"},
        {"fruit.setItems(['Fig', ['Pear', 'p2']]); [fruit.value, fruit.numItems, fruit.currentValueIndices]", "p2,2,1",
         R"([["fruit","items","Fig","Fig","p2","Pear"]])"},
        {"fruit.clearItems(); fruit.insertItemAt('Plum', 'p4'); fruit.insertItemAt('Fig', 'p3', -1); "
         "fruit.value + fruit.getItemAt(1)",
         "p3", R"([["fruit","items","p4","Plum","p3","Fig"]])"},
        {"fruit.currentValueIndices = 0; fruit.value", "p1", R"([["fruit","choose","0"]])"},
        {"resetForm(['fruit', 'town']); fruit.value + getField('town').value", "p1Ulm",
         R"([["fruit","reset"],["town","reset"]])"},
        {"event.target = fruit; resetForm(); event.target.value", "p2", R"([["answer","reset"],["town","reset"]])"},
        {"fruit.hidden = true; fruit.display = display.noPrint; fruit.readonly = 1; fruit.hidden", "false",
         R"([["fruit","display","2"],["fruit","readonly","true"]])"},
        {"event.value = 0.1 + 0.2; formHost.event()", R"([["true","","0.3"]])", "[]"},
        {"event.value = 0 / 0; formHost.event()", R"([["true","",""]])", "[]"},
    };
    TTavroPdfDoc doc;
    SetScriptValues(doc, R"({"answer":{"value":"Yes","buttons":["Yes","No","Maybe"],"on":[0]},
        "fruit":{"value":"p2","initial":"p1","items":[["p1","Apple"],["p2","Pear"]],"on":[1]},
        "town":{"value":"Paris","initial":"Ulm"}})");
    // All rows share one document, yet each begins with the values above, since what a script sets
    // ends with it.
    for (const auto& c : cases) {
        const std::string script =
            "const answer = getField('answer'), fruit = getField('fruit'); " + std::string(c.script);
        const FormScripts& scripts = RunJavaScript(doc, script);
        EXPECT_EQ(scripts.result, c.result) << c.script;
        EXPECT_EQ(scripts.fields, c.changes) << c.script;
    }
}

}  // namespace
}  // namespace tavro
