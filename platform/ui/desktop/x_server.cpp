/*
 * Gives Qt's own X connection and the present time by the server's clock. DisplayTime asks a Clock
 * with a connection of its own, made at the first call under xcb and kept, and takes GetTickCount
 * where Qt does not run on xcb.
 */
#include "platform/ui/desktop/x_server.h"

#include <QtGui/qguiapplication_platform.h>
#include <QGuiApplication>

#include "platform/ui/window.h"

namespace desktop {
namespace {

// The server tells the time with each change of a property.
class Clock {
  public:
    Clock() {
        if (xcb_connection_has_error(server_.get())) return;
        const uint32_t events = XCB_EVENT_MASK_PROPERTY_CHANGE;
        const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server_.get())).data->root;
        window_ = xcb_generate_id(server_.get());
        xcb_create_window(server_.get(), 0, window_, root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY, 0,
                          XCB_CW_EVENT_MASK, &events);
    }
    DWORD Now() {
        // Without a connection the constructor has left the window at 0.
        if (!window_) return GetTickCount();
        // Writing the same empty text still counts as a change and brings an event. Without the
        // flush the request could stay in the buffer and the wait would not end.
        xcb_change_property(server_.get(), XCB_PROP_MODE_REPLACE, window_, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8, 0, "");
        xcb_flush(server_.get());
        while (const std::unique_ptr<xcb_generic_event_t, FreeFromServer> event{xcb_wait_for_event(server_.get())}) {
            if ((event->response_type & 0x7F) == XCB_PROPERTY_NOTIFY)
                return reinterpret_cast<const xcb_property_notify_event_t&>(*event).time;
        }
        // The wait gives null once the connection breaks.
        return GetTickCount();
    }

  private:
    const std::unique_ptr<xcb_connection_t, FreeFromServer> server_{xcb_connect(nullptr, nullptr)};
    xcb_window_t window_ = 0;
};

}  // namespace

// Qt's stand-in for a display claims to know one too.
xcb_connection_t* ServerOfQt() {
    const auto* display = qApp->nativeInterface<QNativeInterface::QX11Application>();
    return display && QGuiApplication::platformName() == "xcb" ? display->connection() : nullptr;
}

DWORD DisplayTime() {
    if (!ServerOfQt()) return GetTickCount();
    static Clock clock;
    return clock.Now();
}

}  // namespace desktop
