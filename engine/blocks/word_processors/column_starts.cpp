#include "engine/blocks/word_processors/column_starts.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kHair = 2;

// Finds the room that blocks of one kind have above them, where they aren't the first of a column.
class UsualRooms {
  public:
    explicit UsualRooms(const DocumentBlocks& document) {
        std::map<Kind, std::vector<base::WeightedValue>> rooms;
        for (const DocumentSection& section : document.sections) {
            for (size_t i = 1; i < section.blocks.size(); ++i) {
                const BlockBase& base = BaseOf(section.blocks[i]);
                if (!base.columnStart && !base.startsPage) rooms[KindOf(section.blocks[i])].push_back({base.before, 1});
            }
        }
        for (auto& [kind, values] : rooms) usual_[kind] = base::MedianOf(std::move(values));
    }
    double Above(const DocumentBlock& block) const {
        const auto room = usual_.find(KindOf(block));
        return room == usual_.end() ? 0 : room->second;
    }

  private:
    using Kind = std::tuple<size_t, ParagraphBlock::Kind, int32_t, int64_t, bool>;
    static Kind KindOf(const DocumentBlock& block) {
        const auto* text = std::get_if<ParagraphBlock>(&block);
        if (!text || text->pieces.empty()) return Kind{block.index(), {}, 0, 0, false};
        const bool isHeading = text->kind == ParagraphBlock::Kind::Heading;
        return Kind{0, text->kind, text->level, isHeading ? 0 : std::llround(2 * text->pieces[0].look.size),
                    !isHeading && text->indent > 0};
    }

    std::map<Kind, double> usual_;
};

// Word processors leave out the room that a text has above it at the top of a page. An empty line stays, and goes over
// to the next page with what it stands above.
void AddEmptyLines(DocumentSection& section) {
    std::vector<DocumentBlock> blocks;
    for (DocumentBlock& block : section.blocks) {
        BlockBase& base = BaseOf(block);
        if (base.columnStart && base.columnStart->empty > 0) {
            base.before = 0;
            ParagraphBlock& line = std::get<ParagraphBlock>(blocks.emplace_back());
            line.pitch = base.columnStart->empty;
            line.isPitchExact = line.keepsNext = true;
        }
        blocks.push_back(std::move(block));
    }
    section.blocks = std::move(blocks);
}

// A page: the room that it needs in the column before is more than there was.
void SetPageStart(DocumentBlock& block, const ColumnStart& start, double usual) {
    constexpr size_t kShort = 3;  // lines, which stay together
    BlockBase& base = BaseOf(block);
    double needed = start.needed;
    if (auto* text = std::get_if<ParagraphBlock>(&block); text && text->parts[0].lines <= kShort) {
        // One that had room stands on the next page for the sake of what follows.
        const double own = text->parts[0].box.Height();
        text->keepsNext = start.room > usual + own + kHair;
        if (!text->keepsNext) needed = own;
    }
    // Some programs keep the room above it.
    const double lowered = base.before > kHair ? base.before : 0;
    base.before = std::max({usual, start.room - needed + kHair, lowered});
}

// Word processors fill one column after the other, down to where the page has room. Where a column ended earlier, the
// next one begins with a break, if what it begins with would fit there: of a long text so many lines. With less room no
// break is needed, and after a line more it would leave a column empty.
constexpr size_t kLeastLines = 3;

// By how much the text may have grown since a column last began with a break: word processors divide it into other
// lines. The next break needs as much room in front of it. A single page holds, and columns of unlike widths take
// nothing from each other.
struct Growth {
    double share = 0, height = 0;

    void SetShare(const DocumentBlocks& document, const DocumentSection& section) {
        constexpr double kShare = 0.08;
        share = document.pages.size() > 1 && section.widths.empty() ? kShare : 0;
    }
};

// Puts column breaks into a text that goes on in the next column.
void BreakColumns(ParagraphBlock& text, const std::vector<PageRoom>& pages, Growth& growth) {
    const double lines = static_cast<double>(kLeastLines) * text.pitch + kHair;
    for (size_t i = 0; i < text.parts.size(); ++i) {
        const BlockPart& part = text.parts[i];
        const double grown = growth.height;
        growth.height += growth.share * part.box.Height();
        if (i == 0 || part.above == 0 || pages[part.page].bottom - part.above < std::max(lines, grown)) continue;
        growth.height -= grown;
        size_t letters = 0;
        for (BlockPiece& piece : text.pieces) {
            size_t place = 0;
            for (; place < piece.text.size() && (letters < part.letters || piece.text[place] != u' '); ++place)
                letters += base::IsLetterOrDigit(piece.text[place]);
            if (place == piece.text.size()) continue;
            piece.text.insert(place + 1, 1, u'\v');
            break;
        }
    }
}

// A block that has come to the top of a column on the same page.
void SetColumnStart(DocumentBlock& block, bool endsOnPage, double usual, const PageRoom& page, Growth& growth) {
    BlockBase& base = BaseOf(block);
    const auto* text = std::get_if<ParagraphBlock>(&block);
    const double more = text && text->parts[0].lines > kLeastLines ? text->pitch : 0;
    const double needed = std::max(usual + base.columnStart->needed + more + kHair, growth.height);
    base.startsColumn = endsOnPage || page.bottom - base.parts[0].above > needed;
    if (base.startsColumn) growth.height = 0;
    if (base.before == 0) base.before = usual;
}

}  // namespace

void SetColumnStarts(DocumentBlocks& document) {
    const UsualRooms rooms(document);
    Growth growth;
    for (size_t k = 0; k < document.sections.size(); ++k) {
        std::vector<DocumentBlock>& blocks = document.sections[k].blocks;
        growth.SetShare(document, document.sections[k]);
        const auto isFigure = [&](size_t i) {
            return i < blocks.size() && !std::holds_alternative<ParagraphBlock>(blocks[i]);
        };
        // Those of its last page that end with the section would become equally long.
        const bool endsOnPage = k + 1 < document.sections.size() && !document.sections[k + 1].startsPage;
        size_t lastPage = 0;
        for (const DocumentBlock& block : blocks) {
            for (const BlockPart& part : BaseOf(block).parts) lastPage = part.page;
        }
        for (size_t i = 0; i < blocks.size(); ++i) {
            BlockBase& base = BaseOf(blocks[i]);
            if (base.startsPage || (i == 0 && document.sections[k].startsPage)) growth.height = 0;
            if (base.columnStart && base.columnStart->isOnSamePage && document.sections[k].areColumnsApart) {
                base.startsColumn = true;
            } else if (base.columnStart) {
                if (i > 0) BaseOf(blocks[i - 1]).endsPage = true;
                const double usual = rooms.Above(blocks[i]);
                if (base.columnStart->isOnSamePage) {
                    const size_t page = base.parts[0].page;
                    SetColumnStart(blocks[i], endsOnPage && page == lastPage, usual, document.pages[page], growth);
                } else {
                    SetPageStart(blocks[i], *base.columnStart, usual);
                }
                // With what is written above it
                if (isFigure(i) || isFigure(i + 1)) base.before = std::max(base.before, document.body.size);
            }
            if (auto* text = std::get_if<ParagraphBlock>(&blocks[i])) BreakColumns(*text, document.pages, growth);
        }
        AddEmptyLines(document.sections[k]);
    }
}

}  // namespace tavro
