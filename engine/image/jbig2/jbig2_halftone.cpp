/*
 * Draws grey pictures as a grid of small patterns. ReadPatternDictionary decodes one wide bitmap
 * and cuts it into patterns. ReadHalftoneRegion decodes a number for each cell, one bit plane
 * after another, then draws the pattern of that number at the cell's place. Both throw Damage when
 * their header is short, and charge the budget ahead of their costly loops.
 */
#include "engine/image/jbig2/jbig2_halftone.h"

#include <algorithm>

#include "engine/image/coding/ccitt_fax.h"
#include "engine/image/jbig2/jbig2_regions.h"
#include "engine/image/jbig2/jbig2_text.h"
#include "platform/base/byte_order.h"

namespace tavro::jbig2 {
namespace {

constexpr uint64_t kMaxCells = 1 << 25;

// Where the cells of the grid lie: a vector to the next one, in 1/256 pixels.
struct Grid {
    uint32_t width, height;
    int32_t x, y;
    uint16_t stepX, stepY;

    // Rows and columns step at right angles to each other, so the grid may be turned. With x = 128
    // and stepX = 1024, column 3 of row 0 lies at 3200 >> 8 = 12.
    int64_t CellX(int64_t row, int64_t column) const { return (x + row * stepY + column * stepX) >> 8; }
    int64_t CellY(int64_t row, int64_t column) const { return (y + row * stepX - column * stepY) >> 8; }
};

// Cells that lie outside of the region have no value.
Bitmap CellsOutside(const Grid& grid, const Bitmap& pattern, const Bitmap& target, Budget& budget) {
    Bitmap outside(grid.width, grid.height, budget);
    std::vector<uint8_t> pixels(grid.width);
    for (uint32_t row = 0; row < grid.height; ++row) {
        for (uint32_t column = 0; column < grid.width; ++column) {
            const int64_t x = grid.CellX(row, column), y = grid.CellY(row, column);
            // 1 where the pattern would miss the target entirely; an overlap of one pixel is
            // enough for 0.
            pixels[column] =
                x + pattern.Width() <= 0 || x >= target.Width() || y + pattern.Height() <= 0 || y >= target.Height();
        }
        outside.PackRow(row, pixels.data());
    }
    return outside;
}

}  // namespace

Patterns ReadPatternDictionary(std::string_view data, Budget& budget) {
    base::BigEndianReader header(data);
    const uint8_t flags = header.U8();
    const uint32_t width = header.U8(), height = header.U8();
    // Widened before the addition, as 0xFFFFFFFF would otherwise wrap to 0 patterns.
    const uint64_t count = uint64_t{header.U32()} + 1;
    if (header.Short() || width == 0 || height == 0 || count * width > INT32_MAX) throw Damage();

    // All patterns stand side by side in one bitmap.
    Bitmap all(static_cast<uint32_t>(count * width), height, budget);
    const std::string_view coded = data.substr(static_cast<size_t>(header.Position()));
    if (flags & 1) {
        DecodeCcittFax2D(coded, all.Width(), height, all.Row(0), all.RowBytes());
    } else {
        GenericRegion region;
        region.shape = flags >> 1 & 3;
        region.adaptive = UsualAdaptivePixels(region.shape);
        // Points one pattern width back, at the same place in the pattern to the left.
        region.adaptive[0] = {static_cast<int16_t>(-static_cast<int>(width)), 0};
        MqDecoder decoder(coded);
        Contexts contexts = NewGenericContexts();
        DecodeGeneric(region, decoder, contexts, budget, all);
    }
    Patterns patterns;
    budget.Spend(count * 128);
    for (uint32_t i = 0; i < count; ++i) patterns.push_back(all.Part(int64_t{i} * width, 0, width, height, budget));
    return patterns;
}

Bitmap ReadHalftoneRegion(std::string_view data, uint32_t width, uint32_t height, const Patterns& patterns,
                          Budget& budget) {
    base::BigEndianReader header(data);
    const uint8_t flags = header.U8();
    // Braces evaluate from left to right, so the header is read in the order of Grid's fields.
    const Grid grid{header.U32(), header.U32(), header.S32(), header.S32(), header.U16(), header.U16()};
    if (header.Short() || patterns.empty()) throw Damage();
    const bool isGroup4 = flags & 1;
    const bool hasSkip = flags & 8;
    // Values 5 to 7 act as Replace, which keeps Combine's table index in range.
    const CombineOp combine = static_cast<CombineOp>(std::min(flags >> 4 & 7, 4));

    Bitmap target(width, height, budget);
    if (flags & 0x80) target.Fill(true);
    if (grid.width == 0 || grid.height == 0) return target;

    // The product is taken in 64 bits and cannot wrap; the limit holds `values` to 128 MiB.
    if (uint64_t{grid.width} * grid.height > kMaxCells) throw Damage();
    budget.Spend(uint64_t{grid.width} * grid.height * 4);

    GenericRegion region;
    region.shape = flags >> 1 & 3;
    region.adaptive = UsualAdaptivePixels(region.shape);
    Bitmap skip;
    if (hasSkip) {
        skip = CellsOutside(grid, patterns[0], target, budget);
        // DecodeGeneric takes no bits from the data for marked cells, so a wrong mark would put
        // all later pixels out of step.
        region.skip = &skip;
    }

    // The cells' numbers come bit by bit, the highest first, each plane as the change from the one before (Gray code).
    const std::string_view coded = data.substr(static_cast<size_t>(header.Position()));
    // Made once for all planes: each goes on with the decoder state and contexts that the one
    // before left. For Group 4 data `position` does the same.
    MqDecoder decoder(coded);
    Contexts contexts = NewGenericContexts();
    size_t position = 0;
    std::vector<uint32_t> values(size_t{grid.width} * grid.height);
    std::vector<uint8_t> row(grid.width);
    for (int plane = CodeLength(patterns.size()); plane > 0; --plane) {
        Bitmap bits(grid.width, grid.height, budget);
        if (isGroup4) {
            position += DecodeCcittFax2D(coded.substr(position), grid.width, grid.height, bits.Row(0), bits.RowBytes());
        } else {
            DecodeGeneric(region, decoder, contexts, budget, bits);
        }
        for (uint32_t y = 0; y < grid.height; ++y) {
            bits.UnpackRow(y, row.data());
            uint32_t* value = values.data() + size_t{y} * grid.width;
            // Planes 1, 1, 0 build up binary 1, 10, 100, which is 4. The first plane counts as it
            // is, since values start at 0.
            for (uint32_t x = 0; x < grid.width; ++x) value[x] = value[x] << 1 | ((value[x] & 1) ^ row[x]);
        }
    }

    budget.Spend(values.size() * patterns[0].RowBytes() * patterns[0].Height());
    for (uint32_t y = 0; y < grid.height; ++y) {
        for (uint32_t x = 0; x < grid.width; ++x) {
            // Numbers past the end draw the last pattern: with 5 patterns, 7 becomes 4.
            const size_t value = std::min<size_t>(values[size_t{y} * grid.width + x], patterns.size() - 1);
            target.Combine(patterns[value], grid.CellX(y, x), grid.CellY(y, x), combine);
        }
    }
    return target;
}

}  // namespace tavro::jbig2
