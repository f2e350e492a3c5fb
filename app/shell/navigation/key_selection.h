#pragma once

namespace rireriredor {

struct Shortcut;

// Shift with an arrow, Home or End selects text on the pages: from what is selected already or was found, or else from
// the first line in view. False for other keys, and on pages without text.
bool SelectByKey(const Shortcut& key);

}  // namespace rireriredor
