#pragma once

#include <string_view>

#include "platform/ui/gdi.h"

namespace rireriredor {

// The SVG text of a picture that is built in, by its name in resources/icons.tsv; empty when there is none.
std::string_view BuiltInPicture(std::string_view name);

// A square bitmap, 32 bits, premultiplied; the caller deletes it. The colour is for what the picture leaves open. Null
// when the text is no drawing.
HBITMAP DrawPicture(std::string_view svg, int size, COLORREF colour);

HICON CreateProgramIcon(int size);

}  // namespace rireriredor
