#pragma once

#include <string>

namespace rireriredor {

// Whether a file is a picture that can be put on a page. The engine packs it for that, which takes seconds with a large
// one: it does so here, in the background, and whoever places the picture next has it at once. False when the user
// gives up.
bool CanShowPicture(const std::u16string& path);

}  // namespace rireriredor
