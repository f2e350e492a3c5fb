/*
 * Writes the CMap programs from which a PDF reader learns the Unicode text behind the codes of a
 * font. One entry point takes a finished table of glyphs and texts, the other looks up the text of
 * each used code of a CMap font. Both turn their entries into lines and leave the frame, the code
 * ranges and the blocks to one shared function.
 */
#include "engine/generate/to_unicode_programs.h"

#include <algorithm>
#include <vector>

#include "engine/cos/number_format.h"
#include "engine/fonts/cmap/to_unicode.h"

namespace tavro {
namespace {

std::string HexBytes(uint32_t value, int byteCount) {
    std::string text = "<";
    AppendHex(text, value, 2 * byteCount);
    return text + ">";
}

// Code 3 in two bytes with the meaning "fi" gives <0003> <00660069>. A character beyond U+FFFF
// takes two units, so eight digits.
std::string Mapping(uint32_t code, int byteCount, std::u16string_view meaning) {
    std::string line = HexBytes(code, byteCount) + " <";
    for (const char16_t unit : meaning) AppendHex(line, unit, 4);
    return line + ">\n";
}

// `head` has to define /CMapName, because the closing lines look it up to register the CMap.
std::string Program(const std::string& head, const std::vector<CodespaceRange>& ranges,
                    const std::vector<std::string>& mappings) {
    // A bfchar block may hold at most 100 entries, so 250 mappings make blocks of 100, 100 and 50;
    // without mappings there is no block.
    constexpr size_t kMostInBlock = 100;
    std::string text = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n" + head + "/CMapType 2 def\n" +
                       std::to_string(ranges.size()) + " begincodespacerange\n";
    for (const auto& [bytes, low, high] : ranges) text += HexBytes(low, bytes) + " " + HexBytes(high, bytes) + "\n";
    text += "endcodespacerange\n";
    for (size_t first = 0; first < mappings.size(); first += kMostInBlock) {
        const size_t count = std::min(mappings.size() - first, kMostInBlock);
        text += std::to_string(count) + " beginbfchar\n";
        for (size_t i = first; i < first + count; ++i) text += mappings[i];
        text += "endbfchar\n";
    }
    return text + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

int LengthOfCode(const std::vector<CodespaceRange>& ranges, uint32_t code) {
    const auto range =
        std::ranges::find_if(ranges, [&](const auto& each) { return each.low <= code && code <= each.high; });
    // The first range that holds the value decides. Outside all ranges 0x20 counts as one byte and
    // 0x8140 as two.
    return range != ranges.end() ? range->byteCount : code < 256 ? 1 : 2;
}

}  // namespace

std::string WriteIdentityToUnicodeCMap(const std::map<uint16_t, std::u16string>& glyphs) {
    std::vector<std::string> mappings;
    for (const auto& [glyph, text] : glyphs) mappings.push_back(Mapping(glyph, 2, text));
    return Program(
        "/CIDSystemInfo <</Registry (Adobe) /Ordering (UCS) /Supplement 0>> def\n/CMapName /Adobe-Identity-UCS def\n",
        {{2, 0, 0xFFFF}}, mappings);
}

std::string WriteToUnicodeCMap(const CMapFontRecord& font) {
    // The font needs its CMap here, since the pointer is not checked. Its own ranges are repeated
    // so that a reader splits strings into the same codes.
    const std::vector<CodespaceRange>& ranges = font.cmap->CodespaceRanges();
    std::vector<std::string> mappings;
    for (const uint32_t code : font.usedCodes) {
        mappings.push_back(Mapping(code, LengthOfCode(ranges, code), TextOfCode(font, code)));
    }
    return Program("/CMapName /" + font.cmapName + "-UCS2 def\n", ranges, mappings);
}

std::u16string TextOfCode(const CMapFontRecord& font, uint32_t code) {
    if (font.codesAreUtf16) {
        const auto first = static_cast<char16_t>(code >> 16), last = static_cast<char16_t>(code);
        // 0xD83DDE00 holds a surrogate pair and gives two units; 0x0041 has an empty upper half
        // and gives one.
        return first ? std::u16string{first, last} : std::u16string{last};
    }
    const auto texts = LoadToUnicodeCMap(font.cmap->ordering);
    const int32_t cid = font.cmap->CodeToCid(code);
    const std::u16string_view text = texts && cid >= 0 ? texts->Text(static_cast<uint32_t>(cid)) : u"";
    // No table, no CID or no text all end as U+FFFD, so a mapping is never left empty.
    return std::u16string(text.empty() ? u"\uFFFD" : text);
}

}  // namespace tavro
