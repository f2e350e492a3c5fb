/*
 * Gives tests a live window that logs what it is sent and lets them replace the reaction to a
 * message. The static window procedure finds its object through the window's user data, appends
 * the message to the log, then runs the test's handler or falls back to DefWindowProcW. Tests set
 * handlers, cause input and then ask the log for order, count or last occurrence.
 */
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "platform/ui/gdi.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"

// A window whose messages a test can answer and look at afterwards.
class TestWindow {
  public:
    using Handler = std::function<LRESULT(WPARAM, LPARAM)>;
    struct Seen {
        UINT message;
        WPARAM wParam;
        LPARAM lParam;
    };

    explicit TestWindow(DWORD style = WS_OVERLAPPEDWINDOW | WS_VISIBLE, TestWindow* parent = nullptr,
                        RECT place = {0, 0, 400, 300}, std::map<UINT, Handler> answers = {}, DWORD exStyle = 0)
        : on(std::move(answers)) {
        // The static registers the class on the first construction; later windows share it.
        static const ATOM known = [] {
            WNDCLASSEXW type;
            type.lpfnWndProc = Procedure;
            type.lpszClassName = u"TestWindow";
            type.style = CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW;
            return RegisterClassExW(&type);
        }();
        EXPECT_NE(known, 0);
        window =
            CreateWindowExW(exStyle, u"TestWindow", u"test", style, place.left, place.top, place.right - place.left,
                            place.bottom - place.top, parent ? parent->window : nullptr, nullptr, nullptr, this);
        // Child windows never become active, so waiting for one would use up the whole 2 seconds.
        if ((style & WS_VISIBLE) && !(style & WS_CHILD)) {  // a window manager takes its time
            desktop::testing::PumpUntil([this] { return GetActiveWindow() == window; }, 2000);
        }
        desktop::testing::Pump();
    }
    // Destruction messages still reach the handlers and the log, because the members outlive this
    // body.
    ~TestWindow() {
        DestroyWindow(window);
        desktop::testing::Pump();
    }
    TestWindow(const TestWindow&) = delete;
    TestWindow& operator=(const TestWindow&) = delete;

    // The messages of these kinds in the order they came.
    std::vector<UINT> Order(const std::vector<UINT>& kinds) const {
        std::vector<UINT> result;
        for (const Seen& one : seen) {
            if (std::find(kinds.begin(), kinds.end(), one.message) != kinds.end()) result.push_back(one.message);
        }
        return result;
    }
    size_t Count(UINT message) const { return Order({message}).size(); }
    // Without a match the result is an all-zero record, not an error. The reference into seen ends
    // when the log grows or is cleared.
    const Seen& Last(UINT message) const {
        for (auto one = seen.rbegin(); one != seen.rend(); ++one) {
            if (one->message == message) return *one;
        }
        static constexpr Seen kNone{};
        return kNone;
    }

    HWND window = nullptr;
    std::map<UINT, Handler> on;
    std::vector<Seen> seen;

  private:
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
        // This arrives before CreateWindowExW has returned, so handlers for later creation
        // messages can already use the window member.
        if (message == WM_NCCREATE) {
            auto* create = reinterpret_cast<CREATESTRUCTW*>(lParam);
            SetWindowLongPtrW(window, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(create->lpCreateParams));
            static_cast<TestWindow*>(create->lpCreateParams)->window = window;
        }
        auto* self = reinterpret_cast<TestWindow*>(GetWindowLongPtrW(window, GWLP_USERDATA));
        // Before WM_NCCREATE there is no object to log to.
        if (!self) return DefWindowProcW(window, message, wParam, lParam);
        // Logged before the handler runs, so a message that opens a nested loop stands ahead of
        // those arriving in it.
        self->seen.push_back({message, wParam, lParam});
        const auto handler = self->on.find(message);
        // A handler replaces the default processing, even when it returns 0.
        if (handler != self->on.end()) return handler->second(wParam, lParam);
        return DefWindowProcW(window, message, wParam, lParam);
    }
};
