#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "engine/fonts/cmap/cmap.h"
#include "engine/fonts/sfnt/truetype_font_info.h"
#include "engine/fonts/type1/type1_file.h"
#include "platform/base/system_fonts.h"
#include "platform/base/text_shaping.h"

namespace tavro {

// A font whose codes are those of a predefined CMap.
struct CMapFontRecord {
    std::string cmapName;
    std::shared_ptr<const CMap> cmap;
    bool codesAreUtf16 = false;
    int32_t programIndex = -1;  // a TrueType program for widths and, with FontRecord::embed, for the file
    std::set<uint32_t> usedCodes;
    std::map<char32_t, std::string> knownCodes;  // as they were looked up; empty for a character that it lacks
};

// A font that text is drawn with: one of the standard 14 when it has no program, no Type 1 font and no CMap.
struct FontRecord {
    // The name as it goes into the file. "-SynBold" and "-SynItal" behind it say that text is made bold or slanted when
    // it is drawn, because the family has no such face.
    std::string fontName;
    int32_t id = 0;             // from 1
    int32_t programIndex = -1;  // TrueType and OpenType programs
    int32_t type1Index = -1;
    int32_t cmapIndex = -1;
    bool vertical = false;                      // its program writes from the top down
    std::map<uint8_t, std::string> glyphNames;  // of a standard font, where they differ from its encoding
    std::map<uint8_t, int32_t> widthOverrides;  // of a standard font, in thousandths, for measuring
    double size = 0;                            // last selected with it
    std::string requestedName;                  // by which it was last selected
    bool embed = false;
    std::string fontFile;                           // empty for the programs inside the engine
    int32_t object = 0;                             // its dictionary in the object table, once text was drawn with it
    std::map<uint16_t, std::u16string> usedGlyphs;  // by CID, with the text that they show

    bool HasProgram() const { return programIndex >= 0; }
    bool IsStandard() const { return programIndex < 0 && type1Index < 0 && cmapIndex < 0; }
};

// Records are never removed, and refer to each other by index, from 0.
struct FontRecords {
    std::vector<FontRecord> fonts;
    std::deque<TrueTypeFontInfo> programs;        // each once, found again by its `sourceKey`
    std::map<int32_t, base::TextShaper> shapers;  // of the programs, by index, as they were needed
    std::vector<Type1FontInfo> type1Fonts;
    std::vector<CMapFontRecord> cmapFonts;
    int32_t current = -1;
    std::string requestedName;                                           // last asked for, found or not
    std::vector<std::string> extraDirectories;                           // searched before the fonts of the system
    std::map<std::pair<std::string, int>, base::FontFile> fileOfFamily;  // by family and style; also those not found
    std::set<std::string> unusableFiles;
    int32_t defaultFallback = -1;
    std::vector<int32_t> fallbacks;           // fonts that were added for single characters
    std::map<char32_t, int32_t> systemFonts;  // what the system proposed for such a character; -1 for nothing
};

}  // namespace tavro
