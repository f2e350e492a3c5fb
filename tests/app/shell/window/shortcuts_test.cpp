/*
 * Tests how the texts of shortcuts are read, and that the table of commands agrees with the
 * lookups by id and by number.
 */
#include "app/shell/window/shortcuts.h"

#include <gtest/gtest.h>

#include <set>

#include "app/chrome/commands.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

TEST(Shortcuts, Texts) {
    // The values after the key are Ctrl, Shift and Alt in that order, as the cases show. In
    // "Ctrl++" the last plus is the key itself.
    struct Case {
        const char* text;
        Shortcut expected;
    };
    const Case cases[] = {{"Ctrl+Shift+S", {'S', true, true}},     {"Shift+Ctrl+S", {'S', true, true}},
                          {"Ctrl++", {VK_OEM_PLUS, true}},         {"Ctrl+Shift+-", {VK_OEM_MINUS, true, true}},
                          {"Alt+F4", {VK_F4, false, false, true}}, {"F24", {VK_F24}},
                          {"Ctrl+Page Down", {VK_NEXT, true}}};
    for (const Case& c : cases) {
        Shortcut shortcut;
        EXPECT_TRUE(ParseShortcut(c.text, shortcut)) << c.text;
        EXPECT_EQ(shortcut, c.expected) << c.text;
    }
    for (const char* text : {"", "Ctrl+", "Ctrl+Ctrl+S", "s", "F0", "F25", "F1x", "F01", "PageUp", "not available"}) {
        Shortcut shortcut;
        EXPECT_FALSE(ParseShortcut(text, shortcut)) << text;
    }
}

TEST(Commands, EveryRowCanBeFoundAndEveryShortcutRead) {
    std::set<int32_t> numbers;
    for (const CommandDef& command : CommandTable()) {
        // insert says false for a number that is already there, so two commands can't share one.
        EXPECT_TRUE(numbers.insert(command.number).second) << command.id;
        EXPECT_EQ(CommandFromId(command.id), command.number);
        // The addresses are compared: the lookup has to return the table's own row, not a copy.
        EXPECT_EQ(CommandByNumber(command.number), &command);
        Shortcut shortcut;
        for (const char* text : {command.shortcut, command.secondShortcut}) {
            // An empty text means that the command has no such shortcut.
            EXPECT_TRUE(!*text || ParseShortcut(text, shortcut)) << command.id;
        }
    }
    // Lookups that fail give 0 or null. Ids are matched with their case, so "Open" is not found.
    EXPECT_EQ(CommandFromId(nullptr), 0);
    EXPECT_EQ(CommandFromId("Open"), 0);
    EXPECT_EQ(CommandByNumber(12), nullptr);
}

}  // namespace
}  // namespace rireriredor
