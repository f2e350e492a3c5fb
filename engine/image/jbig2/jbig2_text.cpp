/*
 * Decodes text regions, in which symbols from a list are placed strip by strip on a bitmap. The
 * segment reader parses the flags, chooses the Huffman tables, reads the table of symbol codes if
 * there is one, and then lets the shared drawing routine run. That routine and the decoding of a
 * refined symbol also serve symbol dictionaries, which build new symbols out of earlier ones. All
 * values come from one reader in a fixed order, and positions are sums of differences, so one
 * misread value shifts everything behind it.
 */
#include "engine/image/jbig2/jbig2_text.h"

#include <bit>

#include "platform/base/byte_order.h"

namespace tavro::jbig2 {
namespace {

constexpr uint64_t kCostOfSymbol = 128;

// Numbers come straight from the data and may lie past the end of the list.
SharedBitmap SymbolAt(const Symbols& symbols, uint32_t index) {
    if (index >= symbols.size()) throw Damage();
    return symbols[index];
}

// The codes of the symbols' numbers, which themselves are written with a small table of code lengths.
HuffmanTable ReadSymbolTable(ValueReader& values, size_t symbolCount) {
    BitReader& bits = values.Bits();
    std::vector<HuffmanLine> lengths;
    // The 35 lines stand for the codes 0 to 34. Each has no range bits, so it decodes to exactly
    // its own number, and a length of zero leaves that code out of the table.
    for (int32_t i = 0; i < 35; ++i) lengths.push_back({static_cast<uint8_t>(bits.Read(4)), 0, i});
    const HuffmanTable lengthTable(lengths);

    std::vector<HuffmanLine> lines;
    while (lines.size() < symbolCount) {
        // Past the end the bits read as zeros, which could go on as valid codes until the table is
        // full.
        if (bits.AtEnd()) throw Damage();
        const int32_t code = lengthTable.Decode(bits).value_or(0);
        uint8_t length = static_cast<uint8_t>(code);
        size_t repeat = 1;
        // Codes below 32 are lengths themselves. Code 32 repeats the last length 3 to 6 times, and
        // so needs one before it; 33 gives 3 to 10 zeros and 34 gives 11 to 138.
        if (code >= 32) {
            if (code == 32 && lines.empty()) throw Damage();
            length = code == 32 ? lines.back().prefixLength : 0;
            repeat = code == 32 ? bits.Read(2) + 3 : code == 33 ? bits.Read(3) + 3 : bits.Read(7) + 11;
        }
        // A repeat that reaches past the last symbol is cut off there. The value of each line is
        // the number of its symbol.
        for (; repeat > 0 && lines.size() < symbolCount; --repeat) {
            lines.push_back({length, 0, static_cast<int32_t>(lines.size())});
        }
    }
    // What follows the table starts on a whole byte.
    bits.Align();
    return HuffmanTable(lines);
}

}  // namespace

// Own tables are given out in the order of the calls, so callers must choose in the order in which
// the segment lists its fields. With two standard tables, selectors 0 and 1 take those and 2 or 3
// take the next own one.
const HuffmanTable* TableChooser::Choose(int selector, std::initializer_list<int> standard) {
    if (selector < static_cast<int>(standard.size())) return &HuffmanTable::Standard(standard.begin()[selector]);
    if (next_ >= own_.size()) throw Damage();
    return own_[next_++];
}

// Five things have numbers 0 to 4, so the width of 4 gives three bits. A single thing needs no
// bits at all.
int CodeLength(uint64_t count) {
    return count <= 1 ? 0 : static_cast<int>(std::bit_width(count - 1));
}

Bitmap DecodeRefinedSymbol(const RefinementRegion& refinement, const Bitmap& reference, int64_t width, int64_t height,
                           int64_t dx, int64_t dy, const HuffmanTable* sizeTable, ValueReader& values,
                           Contexts& contexts, Budget& budget) {
    // The size is that of the reference plus coded differences, so it can turn negative or exceed
    // 32 bits.
    if (width < 0 || height < 0 || width > UINT32_MAX || height > UINT32_MAX) throw Damage();
    Bitmap symbol(static_cast<uint32_t>(width), static_cast<uint32_t>(height), budget);
    if (!values.IsHuffman()) {
        DecodeRefinement(refinement, reference, dx, dy, values.Arithmetic(), contexts, budget, symbol);
        return symbol;
    }
    // In Huffman data the bitmap is a piece of arithmetic data by itself.
    IntegerContexts unused;
    const int32_t size = values.ReadNumber(sizeTable, unused);
    if (size < 0) throw Damage();
    // The decoder starts afresh for each symbol, but the contexts belong to the caller, so the
    // statistics go on from one symbol to the next.
    MqDecoder decoder(values.TakeBytes(static_cast<uint32_t>(size)));
    DecodeRefinement(refinement, reference, dx, dy, decoder, contexts, budget, symbol);
    return symbol;
}

// Draws onto whatever the target already holds, so an exception leaves the instances drawn so far
// in place. Symbols may be any size; the target is not enlarged for them.
void DecodeText(const TextRegion& region, const Symbols& symbols, ValueReader& values, TextContexts& contexts,
                Contexts& refinementContexts, Budget& budget, Bitmap& target) {
    const TextTables& tables = region.tables;
    const bool isRight = region.corner == Corner::TopRight || region.corner == Corner::BottomRight;
    const bool isBottom = region.corner == Corner::BottomLeft || region.corner == Corner::BottomRight;
    // Whether the corner lies at the end of the symbol along the strip: then S moves over it before it is drawn.
    const bool isAtEnd = region.isTransposed ? isBottom : isRight;
    const int64_t stripSize = int64_t{1} << region.logStripSize;

    const auto readSymbol = [&]() -> SharedBitmap {
        // Order of the data: number, refinement flag, size differences, offsets, then the refined
        // bitmap. The flag is a plain bit in Huffman data and a coded integer in arithmetic data.
        const uint32_t id = tables.symbol ? static_cast<uint32_t>(tables.symbol->Decode(values.Bits()).value_or(0))
                                          : values.ReadBits(region.symbolCodeLength, contexts.symbol);
        const SharedBitmap symbol = SymbolAt(symbols, id);
        const bool isRefined =
            region.hasRefinements &&
            (values.IsHuffman() ? values.Bits().Read(1) != 0 : values.ReadNumber(nullptr, contexts.isRefined) != 0);
        if (!isRefined) return symbol;
        const int64_t widthDelta = values.ReadNumber(tables.widthDelta, contexts.widthDelta);
        const int64_t heightDelta = values.ReadNumber(tables.heightDelta, contexts.heightDelta);
        const int64_t x = values.ReadNumber(tables.refinementX, contexts.refinementX);
        const int64_t y = values.ReadNumber(tables.refinementY, contexts.refinementY);
        // Half the growth goes to either side, so the offset counts from a centred position. The
        // shift rounds down: a difference of 5 with an offset of 1 gives 3, and -3 with 0 gives
        // -2.
        return std::make_shared<Bitmap>(DecodeRefinedSymbol(
            region.refinement, *symbol, symbol->Width() + widthDelta, symbol->Height() + heightDelta,
            (widthDelta >> 1) + x, (heightDelta >> 1) + y, tables.refinementSize, values, refinementContexts, budget));
    };

    // The first value is negated and sets a start above the region. With strips of 4, values of 2
    // and then 3 give -8 and then 4.
    int64_t strip = -stripSize * values.ReadNumber(tables.stripDelta, contexts.stripDelta);
    int64_t firstS = 0;
    for (uint32_t done = 0; done < region.instances;) {
        strip += stripSize * values.ReadNumber(tables.stripDelta, contexts.stripDelta);
        // Each strip's start counts from the start of the strip before it, not from where that one
        // ended.
        firstS += values.ReadNumber(tables.firstS, contexts.firstS);
        int64_t s = firstS;
        for (bool isFirst = true;; isFirst = false) {
            if (!isFirst) {
                // The first instance has no difference of its own, so each strip places at least
                // one and the outer loop moves on. The out-of-band value that ends a strip is read
                // even after the last instance.
                const std::optional<int32_t> delta = values.Read(tables.deltaS, contexts.deltaS);
                if (!delta) break;
                if (done == region.instances) throw Damage();
                s += *delta + region.spacing;
            }
            int64_t t = strip;
            // Strips of a single row have no row coded. Otherwise the row is added to the position
            // of the strip.
            if (region.logStripSize > 0) {
                t += values.IsHuffman() ? values.Bits().Read(region.logStripSize)
                                        : values.ReadNumber(nullptr, contexts.rowInStrip);
            }
            const SharedBitmap symbol = readSymbol();
            budget.Spend(kCostOfSymbol + symbol->RowBytes() * symbol->Height());
            const int64_t length = int64_t{region.isTransposed ? symbol->Height() : symbol->Width()} - 1;
            // S moves by the length less one, before or after drawing. A symbol 10 wide at S 20
            // covers columns 20 to 29 either way: a left corner draws at 20 and then moves to 29,
            // a right corner moves first and draws at 29 - 10 + 1 = 20.
            if (isAtEnd) s += length;
            const int64_t x = region.isTransposed ? t : s, y = region.isTransposed ? s : t;
            target.Combine(*symbol, isRight ? x - symbol->Width() + 1 : x, isBottom ? y - symbol->Height() + 1 : y,
                           region.combine);
            if (!isAtEnd) s += length;
            ++done;
        }
    }
}

Bitmap ReadTextRegion(std::string_view data, uint32_t width, uint32_t height, const Symbols& symbols,
                      const std::vector<const HuffmanTable*>& ownTables, Budget& budget) {
    base::BigEndianReader header(data);
    const uint16_t flags = header.U16();
    const bool isHuffman = flags & 1;
    TextRegion region;
    region.hasRefinements = flags & 2;
    region.logStripSize = flags >> 2 & 3;
    region.corner = static_cast<Corner>(flags >> 4 & 3);
    region.isTransposed = flags & 0x40;
    region.combine = static_cast<CombineOp>(flags >> 7 & 3);
    const bool isBlack = flags & 0x200;
    const int spacing = flags >> 10 & 31;
    // Five bits with a sign: 15 stays 15, 16 becomes -16 and 31 becomes -1.
    region.spacing = spacing < 16 ? spacing : spacing - 32;
    region.refinement.shape = flags >> 15;

    if (isHuffman) {
        const uint16_t choices = header.U16();
        TableChooser chooser(ownTables);
        // The calls follow the order of the fields in the flags, which decides which own table
        // each of them gets.
        region.tables.firstS = chooser.Choose(choices & 3, {6, 7});
        region.tables.deltaS = chooser.Choose(choices >> 2 & 3, {8, 9, 10});
        region.tables.stripDelta = chooser.Choose(choices >> 4 & 3, {11, 12, 13});
        region.tables.widthDelta = chooser.Choose(choices >> 6 & 3, {14, 15});
        region.tables.heightDelta = chooser.Choose(choices >> 8 & 3, {14, 15});
        region.tables.refinementX = chooser.Choose(choices >> 10 & 3, {14, 15});
        region.tables.refinementY = chooser.Choose(choices >> 12 & 3, {14, 15});
        region.tables.refinementSize = chooser.Choose(choices >> 14 & 1, {1});
    }
    if (region.hasRefinements && region.refinement.shape == 0) {
        for (AdaptivePixel& pixel : region.refinement.adaptive) {
            pixel.dx = header.S8();
            pixel.dy = header.S8();
        }
    }
    region.instances = header.U32();
    if (header.Short()) throw Damage();

    Bitmap target(width, height, budget);
    if (isBlack) target.Fill(true);
    ValueReader values(data.substr(static_cast<size_t>(header.Position())), isHuffman);
    HuffmanTable symbolTable;
    if (isHuffman) {
        // The code table stands before the instances and must be read first. Damage in it goes to
        // the caller, as no symbol could be identified without it.
        symbolTable = ReadSymbolTable(values, symbols.size());
        region.tables.symbol = &symbolTable;
    }
    region.symbolCodeLength = CodeLength(symbols.size());
    // Holds one context for each possible beginning of a symbol number, so it must be built with
    // the same code length that the region uses.
    TextContexts contexts(region.symbolCodeLength);
    Contexts refinementContexts = NewRefinementContexts();
    try {
        DecodeText(region, symbols, values, contexts, refinementContexts, budget, target);
    } catch (const Damage&) {
        // The symbols before the damage are worth showing.
    }
    return target;
}

}  // namespace tavro::jbig2
