#pragma once

#include <map>
#include <tuple>
#include <utility>
#include <vector>

#include "engine/blocks/document/linked_places.h"
#include "engine/blocks/margins/page_margins.h"
#include "engine/blocks/pages/flow_blocks.h"
#include "engine/blocks/sheet/word_ledger.h"

namespace tavro {

// Writes the blocks of pages and their columns behind one another into the last section of a document. What a column
// ends with may go on in the next.
class BlockJoiner {
  public:
    BlockJoiner(DocumentBlocks& document, const DocumentMeasures& measures, const std::vector<ContentTag>& tags,
                LinkedPlaces& places, WordLedger& ledger)
        : document_(document), measures_(measures), tags_(tags), places_(places), ledger_(ledger) {}

    // Pages count from 0. Text has that room between the heads and the feet; lines and colours begin at `inkTop`. No
    // distance between blocks is wider than `widest`.
    void BeginPage(size_t page, const PageBounds& room, double inkTop, double widest);
    // `bottom` is where what stands above it in the same section ends, or -1. `startsColumn` keeps it out of the column
    // before, whatever room that has.
    void AddColumn(DocumentSection& section, FlowColumn& column, bool startsPage, bool startsColumn,
                   const PageSheet& sheet, double bottom);
    void Close();  // what was added last: nothing goes on with it
    // What comes next begins a page, as it has done behind an empty one.
    void EndPage() { lastBottom_ = 0; }

    // Why the page begins with what stands first in this column. Its words have told `byWords`.
    void SetStart(PageStart byWords, const FlowColumn& column);
    PageStart Start() const { return start_; }
    bool HasRoomFor(const FlowColumn& column, size_t i) const;  // on the page or in the column before

    std::vector<std::vector<BlockPiece>*> LastTexts();  // that were added, in their order

  private:
    bool MayBeHeading(const FlowBlock& block) const;
    double HeightWithNext(const FlowColumn& column, size_t i) const;
    double UsualRoomAbove(const FlowBlock& block) const;
    bool HasRoom(const FlowBlock& block, double height) const;
    bool HasRoomForAlone(const FlowBlock& block) const;
    double EmptyRoomAbove(const FlowBlock& block) const;
    bool Continue(FlowBlock& block);  // with the one that the column before ended with; whether it does
    size_t EndOfOpenText(const std::vector<FlowBlock>& blocks, size_t first) const;
    void HoldFigure(FlowBlock& figure, const Span& sides, const PageSheet& sheet, double before);
    size_t SkipFigures(FlowColumn& column, const PageSheet& sheet, double& bottom);
    size_t FindBehindFigures(const std::vector<FlowBlock>& blocks) const;
    void AddPlace(const PageSheet& sheet, const Rect& box);  // of the last block, the next one of its section
    void Push(FlowBlock block, double before, bool startsPage);
    void Write(FlowBlock block);

    DocumentBlocks& document_;
    const DocumentMeasures& measures_;
    const std::vector<ContentTag>& tags_;
    LinkedPlaces& places_;
    WordLedger& ledger_;
    size_t page_ = 0;
    std::map<std::tuple<size_t, double, bool>, double> rooms_;  // above the last blocks of each kind
    size_t into_ = 0;                                           // the section of the last block
    PageStart start_ = PageStart::Other;
    double pageTop_ = 0, inkTop_ = 0, widest_ = 0;
    double pageEnd_ = 0;                   // down to which the page has room for text
    double lastBottom_ = 0, lastEnd_ = 0;  // of the last column, and of its page
    double free_ = 0, freeBefore_ = 0;     // between the texts of the page, and of the one before
    bool beginsAnew_ = false;              // the column, and with it its page

    FlowBlock last_;            // that what comes next may go on with
    size_t linesInColumn_ = 0;  // of it, in the last column
    bool hasLast_ = false, startsColumn_ = false;
    std::vector<FlowBlock> figures_;  // that come after it
    double roomOfFigures_ = 0;        // below them
    bool isAboveFigures_ = false;     // it stands above some of them in its own column
};

}  // namespace tavro
