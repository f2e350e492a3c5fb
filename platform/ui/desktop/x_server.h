#pragma once

// What Qt leaves to be asked of the X server itself. Private to the window layer.

#include <xcb/xcb.h>

#include <cstdlib>
#include <memory>
#include <string_view>

#include "platform/ui/types.h"

namespace desktop {

struct FreeFromServer {
    void operator()(void* reply) const { std::free(reply); }
    void operator()(xcb_connection_t* server) const { xcb_disconnect(server); }
};

inline xcb_atom_t AtomOf(xcb_connection_t* server, std::string_view name) {
    const auto cookie = xcb_intern_atom(server, 0, static_cast<uint16_t>(name.size()), name.data());
    const std::unique_ptr<xcb_intern_atom_reply_t, FreeFromServer> reply(
        xcb_intern_atom_reply(server, cookie, nullptr));
    return reply ? reply->atom : xcb_atom_t{XCB_ATOM_NONE};
}

xcb_connection_t* ServerOfQt();  // null without one
// Now, by the clock of the events that come from the display: it may be another machine's.
DWORD DisplayTime();

}  // namespace desktop
