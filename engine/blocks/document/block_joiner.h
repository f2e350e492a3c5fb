#pragma once

#include <map>
#include <tuple>
#include <vector>

#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"
#include "engine/blocks/sheet/word_ledger.h"

namespace tavro {

// Writes the blocks of pages and their columns behind one another into the last section of a document. What a column
// ends with may go on in the next.
class BlockJoiner {
  public:
    BlockJoiner(DocumentBlocks& document, const DocumentMeasures& measures, const std::vector<ContentTag>& tags,
                WordLedger& ledger)
        : document_(document), measures_(measures), tags_(tags), ledger_(ledger) {}

    // Lines and colours begin at `inkTop`.
    void BeginPage(const PageRoom& room, double inkTop);
    // `bottom` is where what stands above it in the same section ends, or -1. With `isAnother` a column stands before
    // it.
    void AddColumn(DocumentSection& section, FlowColumn& column, bool startsPage, bool isAnother, double bottom);
    void Close();  // what was added last: nothing goes on with it
    // What comes next begins a page, as it has done behind an empty one.
    void EndPage() { lastBottom_ = 0; }

    // Why the page begins with what stands first in this column. Its words have told `byWords`.
    void SetStart(PageStart byWords, const FlowColumn& column);

    std::vector<std::vector<BlockPiece>*> LastTexts();  // that were added, in their order

  private:
    PageRoom& Page() const { return document_.pages.back(); }
    size_t PageIndex() const { return document_.pages.size() - 1; }
    bool MayBeHeading(const FlowBlock& block) const;
    double HeightWithNext(const FlowColumn& column, size_t i) const;
    double UsualRoomAbove(const FlowBlock& block) const;
    bool HasRoomFor(const FlowColumn& column) const;  // on the page before
    double EmptyRoomAbove(const FlowBlock& block) const;
    bool Continue(FlowBlock& block);  // with the one that the column before ended with; whether it does
    size_t EndOfOpenText(const std::vector<FlowBlock>& blocks, size_t first) const;
    void HoldFigure(FlowBlock& figure, const Span& sides, double before);
    size_t SkipFigures(FlowColumn& column, double& bottom);
    size_t FindBehindFigures(const std::vector<FlowBlock>& blocks) const;
    void AddPart(const Span& sides, const FlowBlock& part, FlowBlock& whole, size_t letters = 0);
    void Push(FlowBlock block, double before, bool startsPage);
    void Write(FlowBlock block);

    DocumentBlocks& document_;
    const DocumentMeasures& measures_;
    const std::vector<ContentTag>& tags_;
    WordLedger& ledger_;
    std::map<std::tuple<size_t, double, bool>, double> rooms_;  // above the last blocks of each kind
    size_t into_ = 0;                                           // the section of the last block
    double inkTop_ = 0;
    double lastBottom_ = 0, lastEnd_ = 0;  // of the last column, and of its page
    double free_ = 0, freeBefore_ = 0;     // between the texts of the page, and of the one before
    bool beginsAnew_ = false;              // the column, and with it its page
    bool isAnother_ = false;               // one stands before it on the same page

    FlowBlock last_;  // that what comes next may go on with
    bool hasLast_ = false;
    size_t letters_ = 0;              // and digits of it
    std::vector<FlowBlock> figures_;  // that come after it
    double roomOfFigures_ = 0;        // below them
    bool isAboveFigures_ = false;     // it stands above some of them in its own column
};

}  // namespace tavro
