#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "engine/image/jbig2/jbig2_text.h"

namespace tavro::jbig2 {

constexpr uint32_t kMaxSymbols = 1 << 20;

// What one dictionary has learnt and a later one may go on with.
struct RetainedContexts {
    Contexts generic, refinement;
};

struct SymbolDictionary {
    Symbols symbols;  // those that it exports
    std::shared_ptr<const RetainedContexts> retained;
};

SymbolDictionary ReadSymbolDictionary(std::string_view data, const Symbols& inputSymbols,
                                      const std::vector<const HuffmanTable*>& ownTables,
                                      const std::shared_ptr<const RetainedContexts>& earlier, Budget& budget);

}  // namespace tavro::jbig2
