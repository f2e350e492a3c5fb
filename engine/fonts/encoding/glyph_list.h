#pragma once

namespace tavro {

// The Adobe Glyph List: names, each followed by its characters in hexadecimal, joined by "+". Of several names for one
// character the usual one comes first. It is published under the licence of the CMaps, whose text is packed with them.
// At its end are the names that TeX's fonts have for their signs.
extern const char kGlyphList[];

}  // namespace tavro
