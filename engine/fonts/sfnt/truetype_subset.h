#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// Cuts a TrueType program down to some glyphs, .notdef and what composite glyphs are made of. An empty result says that
// the program can't be cut: embed it whole. Of a collection the first font is taken.

// Every glyph stays at its index; those that are not needed are blank.
std::string SubsetTrueType(std::string_view font, const std::vector<uint16_t>& glyphs);

// The glyphs stand closely, in their old order. `map` gives the new index for each old one, 0 where the glyph is gone;
// it is empty when the result is. The tag of the list stands in front of the font's own names.
std::string SubsetTrueTypeRenumbered(std::string_view font, const std::vector<uint16_t>& glyphs,
                                     std::vector<uint16_t>& map);

// Six letters to put in front of a subset's name. They follow from the list as it is passed.
std::string MakeSubsetTag(const std::vector<uint16_t>& glyphs);

}  // namespace tavro
