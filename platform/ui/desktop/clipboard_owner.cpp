/*
 * Finds out within a second whether the owner of the X11 clipboard still responds. It opens a
 * connection of its own, asks the owner through an unseen window for the list of its formats, and
 * waits for any reply, even a refusal. Where the question makes no sense or cannot be put, the
 * answer is yes, and callers go on as usual.
 */
#include "platform/ui/desktop/clipboard_owner.h"

#include <poll.h>

#include <QApplication>
#include <QClipboard>
#include <QElapsedTimer>
#include <memory>

#include "platform/ui/desktop/x_server.h"

namespace desktop {
namespace {

constexpr int kPatience = 1000;  // milliseconds

// The X server itself answers when there is no owner.
bool IsAnswered(xcb_connection_t* server) {
    QElapsedTimer timer;
    timer.start();
    for (int left; (left = kPatience - static_cast<int>(timer.elapsed())) > 0;) {
        while (const std::unique_ptr<xcb_generic_event_t, FreeFromServer> event{xcb_poll_for_event(server)}) {
            // The top bit marks events that another client sent, as this one usually is: 0x9F
            // becomes 0x1F, which is XCB_SELECTION_NOTIFY.
            if ((event->response_type & 0x7F) == XCB_SELECTION_NOTIFY) return true;
        }
        if (xcb_connection_has_error(server)) return true;
        pollfd ready{xcb_get_file_descriptor(server), POLLIN, 0};
        poll(&ready, 1, left);
    }
    return false;
}

}  // namespace

bool IsClipboardAnswering() {
    // When this program owns the clipboard it would be asking itself, and could not reply while it
    // waits here.
    if (QGuiApplication::platformName() != "xcb" || QApplication::clipboard()->ownsClipboard()) return true;
    const std::unique_ptr<xcb_connection_t, FreeFromServer> server(xcb_connect(nullptr, nullptr));
    if (xcb_connection_has_error(server.get())) return true;
    const xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(server.get())).data;
    const xcb_window_t asking = xcb_generate_id(server.get());
    xcb_create_window(server.get(), 0, asking, screen->root, 0, 0, 1, 1, 0, XCB_WINDOW_CLASS_INPUT_ONLY,
                      XCB_COPY_FROM_PARENT, 0, nullptr);
    const xcb_atom_t targets = AtomOf(server.get(), "TARGETS");
    xcb_convert_selection(server.get(), asking, AtomOf(server.get(), "CLIPBOARD"), targets, targets, XCB_CURRENT_TIME);
    xcb_flush(server.get());
    return IsAnswered(server.get());
}

}  // namespace desktop
