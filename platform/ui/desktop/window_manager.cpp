/*
 * Asks the X server whether a window manager has announced itself on the root window; on other Qt
 * platforms the name of the platform decides.
 */
#include "platform/ui/desktop/window_manager.h"

#include <QGuiApplication>

#include "platform/ui/desktop/x_server.h"

namespace desktop {

bool HasWindowManager() {
    if (QGuiApplication::platformName() != "xcb") return QGuiApplication::platformName() != "offscreen";
    const std::unique_ptr<xcb_connection_t, FreeFromServer> server(xcb_connect(nullptr, nullptr));
    // xcb_connect gives an object even when it fails, so the error is asked for. A server out of
    // reach counts as managed.
    if (xcb_connection_has_error(server.get())) return true;
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(server.get())).data->root;
    const auto cookie = xcb_get_property(server.get(), 0, root, AtomOf(server.get(), "_NET_SUPPORTING_WM_CHECK"),
                                         XCB_ATOM_WINDOW, 0, 1);
    const std::unique_ptr<xcb_get_property_reply_t, FreeFromServer> reply(
        xcb_get_property_reply(server.get(), cookie, nullptr));
    return reply && xcb_get_property_value_length(reply.get()) > 0;
}

}  // namespace desktop
