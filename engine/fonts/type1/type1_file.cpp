/*
 * Reads a Type 1 font from disk and gathers what a document needs to embed it. The bytes are first
 * brought into segments, then parsed as a font, which supplies the name and the encoding. Metrics
 * come last: from an AFM file with the same stem if one can be read, otherwise from the advances
 * of the parsed glyphs.
 */
#include "engine/fonts/type1/type1_file.h"

#include <algorithm>
#include <cmath>

#include "engine/fonts/type1/afm_metrics.h"
#include "platform/base/files.h"

namespace tavro {

namespace {

std::string WithoutExtension(const std::string& path) {
    return path.substr(0, path.size() - base::Extension(path).size());
}

void TakeMetrics(const AfmMetrics& metrics, Type1FontInfo& info) {
    info.widths = metrics.widths;
    info.firstChar = metrics.firstChar;
    info.lastChar = metrics.lastChar;
    info.ascent = metrics.ascender;
    info.descent = metrics.descender;
    info.capHeight = metrics.capHeight;
    info.italicAngle = metrics.italicAngle;
    info.fontBBox = metrics.fontBBox;
}

void ParseType1CharStringWidths(const Type1Font& font, Type1FontInfo& info) {
    // -1 marks codes without a glyph. firstChar starts at the top so that the first code found
    // lowers it.
    info.widths.fill(-1);
    info.firstChar = 255;
    for (int32_t code = 0; code < 256; ++code) {
        const int32_t glyph = font.GlyphByCode(static_cast<uint8_t>(code));
        if (glyph < 0) continue;
        const double advance = font.Advance(static_cast<uint32_t>(glyph));
        // An advance is in ems, so 0.6 becomes 600. The clamp keeps the product within 100000,
        // which fits the integer.
        info.widths[static_cast<size_t>(code)] =
            static_cast<int32_t>(std::nearbyint(1000 * std::clamp(advance, 0.0, 100.0)));
        info.firstChar = std::min(info.firstChar, code);
        info.lastChar = code;
    }
    // With no glyph for any code, firstChar is still 255 and lastChar 0; this brings the range
    // back to 0..0.
    info.firstChar = std::min(info.firstChar, info.lastChar);
}

}  // namespace

std::optional<Type1FontInfo> LoadType1FontFile(const std::string& path) {
    const std::optional<std::string> file = base::ReadWholeFile(path);
    if (!file) return std::nullopt;
    Type1FontInfo info;
    const bool isBinary = file->starts_with('\x80');
    // The first byte picks the format: 0x80 opens a PFB segment header, while a PFA is plain text.
    if (!(isBinary ? PfbToSegments(*file, info.segments) : PfaToSegments(*file, info.segments))) return std::nullopt;
    const Type1Font font(info.segments.program);
    if (!font.IsValid()) return std::nullopt;
    info.fontName = font.FontName().empty() ? WithoutExtension(base::FileName(path)) : font.FontName();
    for (size_t code = 0; code < 256; ++code) info.encoding[code] = font.NameOfCode(static_cast<uint8_t>(code));

    const std::string stem = WithoutExtension(path);
    // Both spellings are tried because file systems may tell case apart.
    std::optional<std::string> metrics = base::ReadWholeFile(stem + ".afm");
    if (!metrics) metrics = base::ReadWholeFile(stem + ".AFM");
    if (metrics) {
        TakeMetrics(ParseAfm(*metrics), info);
    } else {
        // Only widths and their range come from the program; ascent, descent and the rest keep
        // their defaults.
        ParseType1CharStringWidths(font, info);
    }
    return info;
}

}  // namespace tavro
