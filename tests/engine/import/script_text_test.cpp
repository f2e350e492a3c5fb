/*
 * Scripts are rewritten when their fields and functions get new names; the tests compare the text
 * before and after, look at which names a script declares for others, and expect a huge malformed
 * script back unchanged.
 */
#include "engine/import/script_text.h"

#include <gtest/gtest.h>

namespace tavro {
namespace {

TEST(ScriptText, FieldsAndFunctionsGetTheirNewNames) {
    // The function dbl becomes dbl_1 and the fields move below F. A literal name is changed in
    // place, 'a' to 'F.a'; a computed one is wrapped in a call of new, and a name read from a
    // field in a call of old, as their text is unknown until the script runs.
    const ScriptChanges changes{{{"dbl", "dbl_1"}}, "F", "new", "old", {"F"}};
    constexpr struct {
        const char *before, *after;
    } kCases[] = {
        {"AFSimple_Calculate(\"SUM\", new Array(\"a\", \"b\"));",
         "AFSimple_Calculate(\"SUM\", new Array(\"F.a\", \"F.b\"));"},
        {"AFSimple_Calculate('SUM', 'a, c,sum of all,b.x')",
         "AFSimple_Calculate('SUM', 'F.a, F.c,F.sum of all,F.b.x')"},
        {"AFSimple_Calculate('a', list)", "AFSimple_Calculate('a', new(AFMakeArrayFromList(list)))"},
        {"dbl(this.getField('a').value) / 2 == 'a' / this.dbl(x.dbl)",
         "dbl_1(this.getField('F.a').value) / 2 == 'a' / this.dbl_1(x.dbl)"},
        {"getField(getField('b.c').value + '\\x61')", "getField(new(getField('F.b.c').value + '\\x61'))"},
        {"// getField('a')\n/getField('a')[/]dbl/.test('dbl') /* dbl */", nullptr},
        {"v = {dbl: 1}.dbl; o.getField; getField(", nullptr},
        {"var f = this.getField; f('a')", "var f = (function (name) { return getField(new(name)); }); f('a')"},
        {"resetForm(['b'])", "resetForm(['F.b'])"},
        {"getField('Height, cm')", "getField('F.Height, cm')"},
        {"this.resetForm()", "this.resetForm([\"F\"])"},
        {"if (event.target.name == 'a') f = event.targetName",
         "if (old(event.target.name) == 'a') f = old(event.targetName)"},
        {"getField(f.name).value; this.getField('a').name",
         "getField(new(old(f.name))).value; old(this.getField('F.a').name)"},
        {"o.name = 1; o.name(); name; (a || b).name; c[0].name", nullptr},
        {"getField('a", nullptr},
    };
    // A null second text means that the script must stay as it is.
    for (const auto& [before, after] : kCases) EXPECT_EQ(ChangedScript(before, changes), after ? after : before);
}

TEST(ScriptText, DeclarationsAreThoseThatOtherScriptsSee) {
    const std::unordered_set<std::string> names = DeclaredNames(
        "function f(a) { var inner = 1; other = 2; }\nvar x = g(1, two), y; z = 3; this.t = f; const c = [1, d];"
        "if (q == 3) { k = 1 } v.w = 4");
    // The names inner and other sit inside a function and k inside a block, two, d and q are
    // merely used, and v.w sets a property, so none of them counts.
    EXPECT_EQ(names, (std::unordered_set<std::string>{"f", "x", "y", "z", "t", "c"}));
    EXPECT_TRUE(UsesAny("event.value = f(1)", names));
    EXPECT_FALSE(UsesAny("event.value = o.f(1) + 'f'", names));
}

// Nobody may have to wait for a script that is made of nothing but opening brackets.
TEST(ScriptText, HostileScriptsTakeLinearTime) {
    std::string script;
    // These are 300000 calls of 9 characters each, none of them closed.
    for (int i = 0; i < 300000; ++i) script += "getField(";
    EXPECT_EQ(ChangedScript(script, {{}, "F", "new"}), script);
}

}  // namespace
}  // namespace tavro
