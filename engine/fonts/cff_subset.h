#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// Cuts a bare CFF program down to some glyphs and .notdef, with the subroutines that they call. It is made for
// composite fonts: in a CID-keyed program the glyphs stand closely, in their old order, and keep their CIDs; in any
// other, whose glyphs are reached by index, every glyph stays at its index. An empty result says that the program can't
// be cut.
std::string SubsetCff(std::string_view cff, const std::vector<uint16_t>& glyphs);

}  // namespace tavro
