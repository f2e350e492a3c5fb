#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/image/jbig2/jbig2_bitmap.h"
#include "engine/image/jbig2/jbig2_regions.h"
#include "engine/image/jbig2/jbig2_values.h"

namespace tavro::jbig2 {

using Symbols = std::vector<SharedBitmap>;

// The tables that a segment refers to; it uses them one after the other where it asks for one of the file's own.
class TableChooser {
  public:
    explicit TableChooser(const std::vector<const HuffmanTable*>& own) : own_(own) {}
    // The standard table that the selector stands for, or the next own one.
    const HuffmanTable* Choose(int selector, std::initializer_list<int> standard);

  private:
    const std::vector<const HuffmanTable*>& own_;
    size_t next_ = 0;
};

struct TextContexts {
    explicit TextContexts(int symbolCodeLength) : symbol(size_t{1} << symbolCodeLength) {}
    IntegerContexts stripDelta, firstS, deltaS, rowInStrip, isRefined;
    IntegerContexts widthDelta, heightDelta, refinementX, refinementY;
    std::vector<MqContext> symbol;
};

struct TextTables {
    const HuffmanTable *firstS = nullptr, *deltaS = nullptr, *stripDelta = nullptr;
    const HuffmanTable *widthDelta = nullptr, *heightDelta = nullptr, *refinementX = nullptr, *refinementY = nullptr;
    const HuffmanTable* refinementSize = nullptr;
    const HuffmanTable* symbol = nullptr;  // null: symbols are numbered with codes of one length
};

enum class Corner { BottomLeft = 0, TopLeft = 1, BottomRight = 2, TopRight = 3 };

// Symbols placed in strips. S runs along a strip and T across it.
struct TextRegion {
    uint32_t instances = 0;
    int logStripSize = 0;
    Corner corner = Corner::TopLeft;
    bool isTransposed = false;
    CombineOp combine = CombineOp::Or;
    int spacing = 0;
    bool hasRefinements = false;
    RefinementRegion refinement;
    int symbolCodeLength = 0;
    TextTables tables;
};

// The length of codes that number so many things.
int CodeLength(uint64_t count);

void DecodeText(const TextRegion& region, const Symbols& symbols, ValueReader& values, TextContexts& contexts,
                Contexts& refinementContexts, Budget& budget, Bitmap& target);

// A symbol that is coded as a change of another one.
Bitmap DecodeRefinedSymbol(const RefinementRegion& refinement, const Bitmap& reference, int64_t width, int64_t height,
                           int64_t dx, int64_t dy, const HuffmanTable* sizeTable, ValueReader& values,
                           Contexts& contexts, Budget& budget);

// The text region segment behind its region header, drawn into a new bitmap.
Bitmap ReadTextRegion(std::string_view data, uint32_t width, uint32_t height, const Symbols& symbols,
                      const std::vector<const HuffmanTable*>& ownTables, Budget& budget);

}  // namespace tavro::jbig2
