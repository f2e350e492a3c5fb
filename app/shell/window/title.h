#pragma once

namespace rireriredor {

// The window's title: file name, page and zoom. Call it whenever one of them has changed.
void UpdateTitle();

}  // namespace rireriredor
