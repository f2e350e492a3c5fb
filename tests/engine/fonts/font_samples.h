/*
 * Builds small font files in memory for the font tests and measures what they draw. Words packs
 * numbers as big-endian table data, CmapOf makes a character map from it, and WithTable puts such
 * a table into an existing font. BoxOf gives the bounds of an outline drawn from a font.
 */
#pragma once

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

#include "engine/fonts/sfnt/sfnt_font.h"
#include "engine/fonts/sfnt/sfnt_writer.h"
#include "platform/base/files.h"

inline std::string Fixture(const std::string& name) {
    return base::ReadWholeFile(TEST_DATA "/" + name).value();
}

inline std::string Words(std::initializer_list<int> words) {
    std::string bytes;
    // Only the low 16 bits count: 0x0124 gives 01 24 and -1 gives FF FF.
    for (int word : words) bytes += {static_cast<char>(word >> 8), static_cast<char>(word)};
    return bytes;
}

// A TrueType program with one table replaced, added or, without data, left out.
inline std::string WithTable(std::string_view font, const std::string& tag, std::optional<std::string> data) {
    std::vector<tavro::SfntTable> tables = CopyTables(tavro::SfntTables(font));
    std::erase_if(tables, [&](const tavro::SfntTable& table) { return table.tag == tag; });
    if (data) tables.push_back({tag, *data});
    return AssembleSfnt(tavro::SfntTables(font).Version(), std::move(tables));
}

// A cmap table in which each encoding has one code.
struct OneCode {
    int platform, encoding, code, glyph;
};
inline std::string CmapOf(const std::vector<OneCode>& encodings) {
    const auto count = static_cast<int>(encodings.size());
    std::string records = Words({0, count}), subtables;
    for (const OneCode& each : encodings) {
        // Header and records take 4 + 8 * count bytes and each subtable 12, so two encodings have
        // theirs at 20 and 32.
        records += Words({each.platform, each.encoding, 0, 4 + 8 * count + static_cast<int>(subtables.size())});
        subtables += Words({6, 12, 0, each.code, 1, each.glyph});
    }
    return records + subtables;
}

struct OutlineBox {
    // Starts inside out so that the first point sets all sides; an empty outline leaves it so.
    double left = 1e9, bottom = 1e9, right = -1e9, top = -1e9;
};
inline OutlineBox BoxOf(const base::GlyphOutline& outline) {
    OutlineBox box;
    for (size_t i = 0; i < outline.points.size(); i += 2) {
        const double x = outline.points[i], y = outline.points[i + 1];
        box = {std::min(box.left, x), std::min(box.bottom, y), std::max(box.right, x), std::max(box.top, y)};
    }
    return box;
}
