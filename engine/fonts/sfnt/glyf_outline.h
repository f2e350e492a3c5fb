#pragma once

#include <cstdint>
#include <vector>

#include "platform/base/byte_order.h"
#include "platform/base/system_fonts.h"

namespace tavro {

// What the outlines of a TrueType program stand in.
struct GlyfTables {
    std::string_view glyf, loca, hmtx;
    uint32_t glyphCount = 0;
    uint32_t longMetrics = 0;
    bool longLoca = false;

    // Advance and left side bearing in font units; a bearing that the table lacks is absent.
    uint32_t AdvanceWidth(uint32_t glyph) const;
    bool LeftBearing(uint32_t glyph, int32_t& bearing) const;
    // Empty for a blank, and for one outside the data.
    std::string_view GlyphData(uint32_t glyph) const;
};

// Where a composite glyph's data names its components, each a glyph of 16 bits; empty for a simple glyph.
std::vector<size_t> ComponentPlaces(std::string_view glyphData);

// The glyph whose advance counts for this one: a composite glyph may take that of a component.
uint32_t GlyphOfMetrics(const GlyfTables& tables, uint32_t glyph);

// Appends the glyph's contours, every coordinate multiplied by `scale`. False when nothing of it could be read.
bool GetTrueTypeGlyphOutline(const GlyfTables& tables, uint32_t glyph, double scale, base::GlyphOutline& outline);

}  // namespace tavro
