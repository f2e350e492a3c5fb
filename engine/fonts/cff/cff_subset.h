#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// Each cuts a bare CFF program down to some glyphs and .notdef, with the subroutines that they call, for a composite
// font. An empty result says that the program is not of that kind, or can't be cut.

// CID-keyed: the glyphs stand closely, in their old order, and keep their CIDs. Empty too when none would be left out.
std::string SubsetCidCff(std::string_view cff, const std::vector<uint16_t>& glyphs);
// CID-keyed: every glyph stays at its index; those that are not needed are blank.
std::string SubsetCidCff2(std::string_view cff, const std::vector<uint16_t>& glyphs);
// Name-keyed, whose glyphs are reached by index: every glyph stays at its own.
std::string SubsetCff(std::string_view cff, const std::vector<uint16_t>& glyphs);

}  // namespace tavro
