// How the desktop knows that a window comes for a click in another program, so that it may come to the front.

#include <QApplication>
#include <QWindow>
#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <string_view>

#include "platform/ui/desktop/x_server.h"
#include "platform/ui/program.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

// The present time by the server's clock, which only an event tells. Qt would take one of its own connection.
xcb_timestamp_t TimeNow() {
    const std::unique_ptr<xcb_connection_t, FreeFromServer> server(xcb_connect(nullptr, nullptr));
    if (xcb_connection_has_error(server.get())) return XCB_CURRENT_TIME;
    const xcb_window_t window = xcb_generate_id(server.get());
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server.get())).data->root;
    const uint32_t mask = XCB_EVENT_MASK_PROPERTY_CHANGE;
    xcb_create_window(server.get(), 0, window, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, XCB_COPY_FROM_PARENT,
                      XCB_CW_EVENT_MASK, &mask);
    xcb_change_property(server.get(), XCB_PROP_MODE_APPEND, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 0, nullptr);
    xcb_flush(server.get());
    while (const std::unique_ptr<xcb_generic_event_t, FreeFromServer> event{xcb_wait_for_event(server.get())}) {
        if ((event->response_type & 0x7F) == XCB_PROPERTY_NOTIFY)
            return reinterpret_cast<const xcb_property_notify_event_t*>(event.get())->time;
    }
    return XCB_CURRENT_TIME;
}

// When the user has clicked, as a startup id tells it: launchers put it behind this mark.
xcb_timestamp_t TimeOf(std::string_view startupId) {
    constexpr std::string_view kMark = "_TIME";
    const size_t mark = startupId.rfind(kMark);
    xcb_timestamp_t time = XCB_CURRENT_TIME;
    if (mark == startupId.npos) return time;
    const char* const digits = startupId.data() + mark + kMark.size();
    std::from_chars(digits, startupId.data() + startupId.size(), time);
    return time;
}

void TellRoot(xcb_connection_t* server, xcb_client_message_event_t event, uint32_t mask) {
    event.response_type = XCB_CLIENT_MESSAGE;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server)).data->root;
    xcb_send_event(server, 0, root, mask, reinterpret_cast<const char*>(&event));
}

void Activate(xcb_connection_t* server, xcb_window_t window, xcb_timestamp_t time) {
    xcb_client_message_event_t event = {};
    event.format = 32;
    event.window = window;
    event.type = AtomOf(server, "_NET_ACTIVE_WINDOW");
    event.data.data32[0] = 1;  // a program asks, not a list of windows
    event.data.data32[1] = time;
    TellRoot(server, event, XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT);
}

// Tells the desktop that the program has started. Until then the pointer shows that one is being started. The text goes
// in pieces.
void EndStartup(xcb_connection_t* server, xcb_window_t window, const std::string& startupId) {
    std::string text = "remove: ID=\"";
    for (const char c : startupId) {
        if (c == '"' || c == '\\') text += '\\';
        text += c;
    }
    text += '"';
    xcb_client_message_event_t event = {};
    event.format = 8;
    event.window = window;
    event.type = AtomOf(server, "_NET_STARTUP_INFO_BEGIN");
    constexpr size_t kPiece = sizeof event.data.data8;
    for (size_t at = 0; at <= text.size(); at += kPiece) {  // the zero at its end belongs to it
        std::memset(event.data.data8, 0, kPiece);
        std::memcpy(event.data.data8, text.data() + at, std::min(kPiece, text.size() - at));
        TellRoot(server, event, XCB_EVENT_MASK_PROPERTY_CHANGE);
        event.type = AtomOf(server, "_NET_STARTUP_INFO");
    }
}

}  // namespace

std::string StartupId() {
    // Qt takes it out of the environment, where other programs would find it.
    static const std::string id = [] {
        std::string found;
        for (const char* name : {"XDG_ACTIVATION_TOKEN", "DESKTOP_STARTUP_ID"}) {
            if (const char* value = std::getenv(name); value && *value) found = value;
        }
        unsetenv("XDG_ACTIVATION_TOKEN");
        return found;
    }();
    return id;
}

void ComeForwardFor(HWND handle, const std::string& startupId) {
    SetForegroundWindow(handle);
    const auto* desk = qApp->nativeInterface<QNativeInterface::QX11Application>();
    Window* window = Find(handle);
    xcb_connection_t* server = desk ? desk->connection() : nullptr;  // none without a screen
    if (!server || !window) return;
    const auto id = static_cast<xcb_window_t>(window->Root()->widget->winId());
    // Launchers of a Wayland desktop leave the time out, and a terminal gives no id at all.
    const xcb_timestamp_t clicked = TimeOf(startupId);
    Activate(server, id, clicked != XCB_CURRENT_TIME ? clicked : TimeNow());
    if (!startupId.empty()) EndStartup(server, id, startupId);
    xcb_flush(server);
}

}  // namespace desktop
