#pragma once

#include <string>
#include <vector>

#include "engine/blocks/document/block_joiner.h"

namespace tavro {

// Writes the footnotes that stand on the pages. A mark and its note may stand in different columns, or on two pages.
class NoteWriter {
  public:
    NoteWriter(DocumentBlocks& document, BlockJoiner& joiner, WordLedger& ledger)
        : document_(document), joiner_(joiner), ledger_(ledger) {}

    // Whether no mark refers to any note of this page: then they are text, and its lines have to be read as such.
    bool AreAllStray(std::vector<FlowBand>& bands) const;
    // Pages count from 0. What no mark refers to goes back into the text.
    void TakeFrom(std::vector<FlowBand>& bands, size_t page, const PageSheet& sheet, const DocumentMeasures& measures);
    // The marks of the last page whose notes may stand on the next one.
    const std::vector<std::u16string>& WaitingMarks() const { return waitingMarks_; }

  private:
    void FindMarks(std::vector<FlowBand>& bands, std::vector<FoundNote>& notes) const;

    DocumentBlocks& document_;
    BlockJoiner& joiner_;
    WordLedger& ledger_;
    std::vector<std::u16string> waitingMarks_;
};

}  // namespace tavro
