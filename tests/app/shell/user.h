#pragma once

#include <atomic>
#include <cstdlib>
#include <string>
#include <string_view>
#include <thread>

#include "app/shell/window/shortcuts.h"
#include "reader.h"

// Keys and the mouse. Under an X server they come from outside, as a person's do; without a display they are handed to
// the window.
namespace rireriredor::user {

inline bool HasXServer() {
    const char* platform = std::getenv("QT_QPA_PLATFORM");
    return platform && std::string_view(platform) == "xcb";
}

// While the other program works, this one has to answer the server.
inline void Xdotool(const std::string& actions) {
    std::atomic<int> result{-1};
    std::jthread other([&] { result = std::system(("xdotool " + actions).c_str()) != 0; });
    ui_test::PumpUntil([&] { return result >= 0; }, 20000);
    EXPECT_EQ(result, 0) << actions;
    ui_test::PumpUntil([] { return false; }, 60);
}

inline std::string MoveTo(POINT point) {
    ClientToScreen(App().window.main, &point);
    return "mousemove " + std::to_string(point.x) + " " + std::to_string(point.y) + " ";
}

// As the command table writes it: "Ctrl+Shift++".
inline void Press(std::string text) {
    Shortcut key;
    ASSERT_TRUE(ParseShortcut(text, key)) << text;
    if (!HasXServer())
        return ui_test::Key(key.key, (key.control ? ui_test::kControl : 0u) | (key.shift ? ui_test::kShift : 0u));
    constexpr std::pair<std::string_view, std::string_view> kNames[] = {
        {"++", "+equal"}, {"+-", "+minus"}, {"Enter", "Return"}, {"Esc", "Escape"}};
    for (const auto& [ours, theirs] : kNames) {
        if (text.ends_with(ours)) text.replace(text.size() - ours.size(), ours.size(), theirs);
    }
    if (key.key >= 'A' && key.key <= 'Z') text.back() = static_cast<char>(key.key - 'A' + 'a');
    Xdotool("key " + text);
}

// And Enter.
inline void Enter(const std::string& word) {
    if (HasXServer()) return Xdotool("type '" + word + "\r'");
    ui_test::Type(base::DecodeUtf8(word + "\n"));
}

inline void Drag(POINT from, POINT to) {
    if (HasXServer()) return Xdotool(MoveTo(from) + "mousedown 1 " + MoveTo(to) + "mouseup 1");
    ui_test::PressMouse(App().window.main, from.x, from.y);
    ui_test::MoveMouse(App().window.main, to.x, to.y);
    ui_test::ReleaseMouse(App().window.main, to.x, to.y);
}

inline void Click(POINT point) {
    Drag(point, point);
}

inline void WheelDown(POINT point, int notches) {
    if (HasXServer()) return Xdotool(MoveTo(point) + "click --delay 5 --repeat " + std::to_string(notches) + " 5");
    ui_test::Wheel(App().window.main, point.x, point.y, -notches * WHEEL_DELTA);
}

}  // namespace rireriredor::user
