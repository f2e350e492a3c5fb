#include "engine/blocks/document/block_joiner.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "engine/blocks/sheet/sheet_tags.h"
#include "engine/blocks/tables/table_joiner.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

void SetRoom(FlowBlock& block, double before, bool startsPage) {
    BlockBase& base = block.Base();
    base.startsPage = startsPage;
    if (PlacedParagraph* placed = block.Text()) {
        ParagraphBlock& text = placed->block;
        // The room above the texts in a frame is their own.
        if (text.margin && text.margin->isOnPaper) before = text.before;
        // One line may stand closer to the one above than those of a paragraph do. Or they stand beside each other.
        const double above = placed->first.above + before;
        if (placed->lines == 1 && before < 0 && !text.isPitchExact && above > kClosestLines * placed->size) {
            constexpr double kHair = 0.25;
            text.pitch = placed->first.Height() + before;
            text.isPitchExact = text.pitch < placed->tightest - kHair;
            if (text.isPitchExact) {
                const LineBox tight = BoxOfTightLineAbove(above);
                text.pitch = tight.Height();
                block.bottom = placed->bottom + tight.below;
            }
        }
    }
    base.before = std::max(before, 0.0);
}

// How much of a block has to be on a page if any of it is.
double LeastOf(const FlowBlock& block) {
    const double height = block.bottom - block.top;
    if (const PlacedTable* table = block.Table()) {
        // Headings stay with the row below.
        const std::vector<TableRowBlock>& rows = table->block.rows;
        return rows.size() < 2 ? height : std::min(height, rows[0].height + rows[1].height);
    }
    // Word processors leave no single line behind, and send none ahead.
    constexpr size_t kWhole = 3;
    const PlacedParagraph* text = block.Text();
    return text && text->lines > kWhole ? std::min(height, text->first.Height() + text->block.pitch) : height;
}

bool IsShort(const FlowBlock& block) {
    constexpr size_t kMostLines = 3;
    return block.Text() && block.Text()->lines <= kMostLines;
}

// Blocks of one kind have about the same room above them.
std::tuple<size_t, double, bool> KindOf(const FlowBlock& block) {
    const PlacedParagraph* text = block.Text();
    return {block.content.index(), text ? text->size : 0, text && text->start.isBold};
}

// On which a block begins.
size_t PageOf(FlowBlock& block) {
    return block.Base().parts[0].page;
}

size_t LinesOf(const FlowBlock& block) {
    return block.Text() ? block.Text()->lines : 0;
}

size_t CountLetters(const FlowBlock& block) {
    size_t letters = 0;
    if (!block.Text()) return 0;
    for (const BlockPiece& piece : block.Text()->block.pieces)
        letters += static_cast<size_t>(std::ranges::count_if(piece.text, base::IsLetterOrDigit));
    return letters;
}

}  // namespace

void BlockJoiner::BeginPage(const PageRoom& room, double inkTop) {
    document_.pages.push_back(room);
    inkTop_ = inkTop;
    freeBefore_ = std::exchange(free_, 0);
}

void BlockJoiner::AddColumn(DocumentSection& section, FlowColumn& column, bool startsPage, bool isAnother,
                            double bottom) {
    if (startsPage && Page().start == PageStart::Other && last_.Text()) Close();
    beginsAnew_ = startsPage && Page().start != PageStart::GoesOn;
    isAnother_ = isAnother;
    const size_t letters = letters_;
    size_t first = 0;
    if (!column.blocks.empty() && Continue(column.blocks[0])) {
        bottom = column.blocks[0].bottom;
        AddPart(column.sides, column.blocks[0], last_, letters);
        // What stood below it comes behind the text, which takes its room.
        if (!figures_.empty()) last_.Base().parts.back().above = 0;
        first = 1;
    } else {
        first = SkipFigures(column, bottom);
    }
    const size_t endOfText = EndOfOpenText(column.blocks, first);
    constexpr double kWideRoom = 36;
    double free = 0;
    for (size_t i = first; i < column.blocks.size(); ++i) {
        FlowBlock& block = column.blocks[i];
        if (i >= endOfText) {
            isAboveFigures_ = true;
            HoldFigure(block, column.sides, std::max(block.top - bottom, 0.0));
            bottom = figures_.back().bottom;
            continue;
        }
        const double room = block.top - bottom;
        if (bottom >= 0) {
            rooms_[KindOf(block)] = room;
            if (room > kWideRoom) free += room;
        }
        const bool isAtTop = i == 0 && startsPage;
        const bool isInNewSection = section.blocks.empty() && !hasLast_ && section.startsPage;
        const bool isNewPage = isAtTop && !isInNewSection && Page().start != PageStart::GoesOn;
        std::optional<ColumnStart> start;
        if (i == 0 && (isAnother || (isAtTop && !isInNewSection && !isNewPage)))
            start = {isAnother, lastEnd_ - lastBottom_, HeightWithNext(column, 0), isAtTop ? EmptyRoomAbove(block) : 0};
        // The first text keeps its room also behind what stands on the paper.
        const bool isOnPaper = block.IsOnPaper();
        const double before = bottom >= 0 ? room : startsPage ? std::max(block.top - Page().top, 0.0) : 0;
        Push(std::move(block), isOnPaper ? 0 : before, isNewPage);
        last_.Base().columnStart = start;
        if (!isOnPaper) bottom = last_.bottom;
        AddPart(column.sides, last_, last_);
    }
    // Notes take room from the text, wherever on the page they stand.
    lastBottom_ = bottom + column.notesHeight;
    lastEnd_ = Page().bottom;
    free_ = std::max(free_, free);
}

void BlockJoiner::HoldFigure(FlowBlock& figure, const Span& sides, double before) {
    SetRoom(figure, before, false);
    AddPart(sides, figure, figure);
    figures_.push_back(std::move(figure));
}

// A column may end with figures and small print below a text that goes on in the next one. Where that begins; the
// number of all blocks if there is nothing of the kind. The text before `first` is the last one already.
size_t BlockJoiner::EndOfOpenText(const std::vector<FlowBlock>& blocks, size_t first) const {
    constexpr size_t kMostLines = 6;
    constexpr double kSmaller = 0.4, kMostRoom = 5, kGap = 1.5;  // the last two of the size of letters
    const auto isFigure = [&](size_t i) { return i < blocks.size() && !blocks[i].Text(); };
    bool needsGap = false;
    for (size_t i = blocks.size(); i > 0 && i + 1 > first; --i) {
        const size_t place = i - 1;
        if (isFigure(place)) continue;
        const PlacedParagraph& text = *(place < first ? last_ : blocks[place]).Text();
        if (text.block.margin) break;
        const bool isSmall = text.size < measures_.bodySize - kSmaller;
        const std::vector<BlockPiece>& pieces = text.block.pieces;
        const char16_t last = pieces.empty() || pieces.back().text.empty() ? u'.' : pieces.back().text.back();
        const bool isOpen = (base::IsLetter(last) || last == u',' || last == u'-') && !IsIdeographic(last) &&
                            text.end.room < kMostRoom * text.size && text.block.align != Align::Center;
        if (isOpen && !isSmall && (text.lines > 1 || i == blocks.size())) {
            const bool hasGap = i < blocks.size() && blocks[i].top - blocks[place].bottom > kGap * text.size;
            return hasGap || !needsGap ? i : blocks.size();
        }
        if (text.lines > kMostLines) break;
        needsGap |= !isSmall && !isFigure(place - 1) && !isFigure(place + 1);
    }
    return blocks.size();
}

// Figures at the top of a column may part a text. They are written below it, and it goes on; so it does behind a
// page that has nothing else. Returns how many blocks that were.
size_t BlockJoiner::SkipFigures(FlowColumn& column, double& bottom) {
    const size_t end = FindBehindFigures(column.blocks);
    const bool isAll = end == column.blocks.size();
    if (end == 0 || (!isAll && !Continue(column.blocks[end]))) return 0;
    const double room = isAll ? 0 : std::max(column.blocks[end].top - column.blocks[end - 1].bottom, 0.0);
    for (size_t i = 0; i < end; ++i) {
        FlowBlock& figure = column.blocks[i];
        const double before = i == 0 ? std::max(room, measures_.bodySize) : std::max(figure.top - bottom, 0.0);
        bottom = figure.bottom;
        HoldFigure(figure, column.sides, before);
    }
    roomOfFigures_ = std::max(room, measures_.bodySize);
    if (isAll) return end;
    bottom = column.blocks[end].bottom;
    AddPart(column.sides, column.blocks[end], last_);
    return end + 1;
}

// Where the text goes on that the last column ended with, behind figures and what is written about them: 0 if it
// doesn't, the number of all blocks if there is nothing else.
size_t BlockJoiner::FindBehindFigures(const std::vector<FlowBlock>& blocks) const {
    constexpr size_t kMostLines = 6;  // of such a text
    if (!hasLast_ || LinesOf(last_) < 2) return 0;
    const std::vector<BlockPiece>& pieces = last_.Text()->block.pieces;
    constexpr std::u16string_view kEnds = u".:!?", kClosing = u"\"')]»”’“";
    constexpr char16_t kLastWithCase = 0x58F;  // of the alphabets that have small letters
    if (pieces.empty()) return 0;
    const size_t end = pieces.back().text.find_last_not_of(kClosing);
    if (end == std::u16string::npos || kEnds.find(pieces.back().text[end]) != kEnds.npos) return 0;
    size_t figures = 0;
    for (size_t i = 0; i < blocks.size(); ++i) {
        const PlacedParagraph* text = blocks[i].Text();
        if (!text) {
            ++figures;
            continue;
        }
        const std::vector<BlockPiece>& own = text->block.pieces;
        const char16_t letter = own.empty() || own[0].text.empty() ? u'\0' : own[0].text[0];
        const bool isSmall =
            letter < kLastWithCase && base::IsLetterOrDigit(letter) && base::FoldCase(letter) == letter;
        if (figures > 0 && isSmall && std::abs(text->size - last_.Text()->size) < 0.3) return i;
        const auto isFigure = [&](size_t k) { return k < blocks.size() && !blocks[k].Text(); };
        const bool isBeside = isFigure(i - 1) || isFigure(i + 1) || isFigure(i - 2);
        if (text->lines > kMostLines || !isBeside) return 0;
    }
    return figures > 0 && !beginsAnew_ ? blocks.size() : 0;
}

// Notes down where a part of a block stands, which may be all of it.
void BlockJoiner::AddPart(const Span& sides, const FlowBlock& part, FlowBlock& whole, size_t letters) {
    whole.Base().parts.push_back({PageIndex(),
                                  {sides.left, part.top, sides.right, part.bottom},
                                  LinesOf(part),
                                  letters,
                                  isAnother_ ? lastBottom_ : 0});
}

std::vector<std::vector<BlockPiece>*> BlockJoiner::LastTexts() {
    constexpr size_t kMost = 12;
    std::vector<std::vector<BlockPiece>*> texts;
    if (!document_.sections.empty()) {
        std::vector<DocumentBlock>& blocks = document_.sections.back().blocks;
        for (size_t i = blocks.size() - std::min(blocks.size(), kMost); i < blocks.size(); ++i) {
            if (auto* text = std::get_if<ParagraphBlock>(&blocks[i])) texts.push_back(&text->pieces);
        }
    }
    if (hasLast_ && last_.Text()) texts.push_back(&last_.Text()->block.pieces);
    return texts;
}

void BlockJoiner::SetStart(PageStart byWords, const FlowColumn& column) {
    PageStart& start = Page().start;
    start = column.blocks[0].isPage ? PageStart::Other : byWords;
    Page().beginsWithHeading = start == PageStart::Heading;
    // Only blocks tell how much room they would have needed on the page before.
    if (start != PageStart::GoesOn && start != PageStart::Heading && start != PageStart::Room) return;
    // Texts that are spread over a page, as on a cover, fill it by themselves.
    constexpr double kSpread = 0.35;
    const bool isSpread = freeBefore_ > kSpread * (lastEnd_ - Page().top);
    start = isSpread || HasRoomFor(column) ? PageStart::Room : PageStart::GoesOn;
}

// How high is what has to be on a page if any of the block is. Headings stay with what follows, and so may other short
// texts. A picture stands beside that.
double BlockJoiner::HeightWithNext(const FlowColumn& column, size_t i) const {
    constexpr size_t kMostHeadings = 4;
    size_t last = i;
    while (last + 1 < column.blocks.size() && last < i + kMostHeadings &&
           ((column.blocks[last].Picture() && column.blocks[last].IsHung()) ||
            (last == i ? IsShort(column.blocks[i]) : MayBeHeading(column.blocks[last]))))
        ++last;
    return column.blocks[last].top - column.blocks[i].top + LeastOf(column.blocks[last]);
}

bool BlockJoiner::HasRoomFor(const FlowColumn& column) const {
    constexpr double kHair = 2;
    return lastEnd_ - lastBottom_ > UsualRoomAbove(column.blocks[0]) + HeightWithNext(column, 0) + kHair;
}

// The room of empty lines at the top of a page. A title has such room by itself.
double BlockJoiner::EmptyRoomAbove(const FlowBlock& block) const {
    constexpr double kLeast = 0.7, kHair = 2;  // of a line
    const double room = std::min(block.top, inkTop_) - Page().top;
    const bool isUsual = measures_.usualTop > 0 && std::abs(block.top - measures_.usualTop) < kHair;
    return room > kLeast * measures_.pitch && !isUsual && !MayBeHeading(block) ? room : 0;
}

bool BlockJoiner::MayBeHeading(const FlowBlock& block) const {
    constexpr size_t kMostLines = 2;
    const PlacedParagraph* text = block.Text();
    return text && text->lines <= kMostLines && (text->start.isBold || text->size > measures_.bodySize);
}

// The room above others of its kind before. At the top of a page there is none.
double BlockJoiner::UsualRoomAbove(const FlowBlock& block) const {
    const auto room = rooms_.find(KindOf(block));
    return room != rooms_.end() ? room->second : measures_.bodySize;
}

// Whether a block goes on with the one that the column before ended with.
bool BlockJoiner::Continue(FlowBlock& block) {
    if (!hasLast_) return false;
    if (block.Table() && last_.Table()) {
        const std::optional<TableBlock> repeated = JoinTables(*last_.Table(), *block.Table(), beginsAnew_);
        if (!repeated) return false;
        ForEachParagraphOf(*repeated, [&](const ParagraphBlock& text) { ledger_.Book(PageIndex(), text); });
        ledger_.Join(PageOf(last_), PageIndex());
        return true;
    }
    if (!block.IsOwnText() || !last_.IsOwnText()) return false;
    PlacedParagraph &before = *last_.Text(), &text = *block.Text();
    const auto hasText = [](const ParagraphBlock& one) {
        return std::ranges::any_of(one.pieces, [](const BlockPiece& piece) {
            return piece.picture.page == 0 &&
                   (!piece.IsText() || piece.text.find_first_not_of(u'\t') != piece.text.npos);
        });
    };
    if (!hasText(before.block) || !hasText(text.block)) return false;
    // The lines around one paragraph are drawn on each of its pages.
    if ((before.block.lineBelow && !text.block.lineBelow) || (text.block.lineAbove && !before.block.lineAbove))
        return false;
    if (isAboveFigures_ && !text.start.isSmallLetter) return false;
    // Rows whose cells stand at tab stops, or have hardly a gap between them
    if (!before.block.tabs.empty() && !text.block.tabs.empty()) return false;
    // Entries of a list begin with their numbers, such as years, or end with them.
    const auto beginsWithNumber = [](const PlacedParagraph& one) {
        const std::u16string& first = one.block.pieces.front().text;
        return one.lines == 1 && !first.empty() && base::IsDigit(first.front());
    };
    const auto endsWithNumber = [](const PlacedParagraph& one) {
        const std::u16string& last = one.block.pieces.back().text;
        return one.lines == 1 && !last.empty() && base::IsDigit(last.back());
    };
    if ((beginsWithNumber(before) && beginsWithNumber(text)) || (endsWithNumber(before) && endsWithNumber(text)))
        return false;
    if (text.block.kind == ParagraphBlock::Kind::Item || std::abs(before.size - text.size) > 0.3) return false;
    if (before.lastTag && text.firstTag && before.lastTag != text.firstTag) return false;
    const auto isPlaced = [](Align align) { return align == Align::Center || align == Align::End; };
    if (isPlaced(text.block.align) || isPlaced(before.block.align)) return false;
    const bool isIndented = text.isIndented && before.block.kind != ParagraphBlock::Kind::Item;
    const bool isTaggedAsOne = text.firstTag && text.firstTag == before.lastTag;
    if (EndsParagraph(before.end, text.start,
                      {.isIndented = isIndented, .isTaggedAsOne = isTaggedAsOne, .hasRoomBetween = beginsAnew_}))
        return false;
    letters_ += CountLetters(block);
    JoinPieces(before.block.pieces, std::move(text.block.pieces));
    std::ranges::move(text.block.grounds, std::back_inserter(before.block.grounds));
    if (before.lines == 1 && before.block.kind == ParagraphBlock::Kind::Text) {
        // Only the lines behind the first one tell where that is indented.
        before.block.indent += before.block.start - text.block.start;
        before.block.start = text.block.start;
    }
    if (text.lines > before.lines) {
        before.block.align = text.block.align;
        before.block.pitch = text.block.pitch;
    }
    before.lines += text.lines;
    before.lastTag = text.lastTag;
    before.end = text.end;
    last_.bottom = block.bottom;
    ledger_.Join(PageOf(last_), PageIndex());
    return true;
}

void BlockJoiner::Push(FlowBlock block, double before, bool startsPage) {
    if (!figures_.empty()) before = std::max(before, roomOfFigures_);
    Close();
    SetRoom(block, before, startsPage);
    last_ = std::move(block);
    letters_ = CountLetters(last_);
    hasLast_ = true;
    into_ = document_.sections.size() - 1;
}

void BlockJoiner::Close() {
    if (!hasLast_) return;
    Write(std::move(last_));
    for (FlowBlock& figure : figures_) Write(std::move(figure));
    figures_.clear();
    hasLast_ = isAboveFigures_ = false;
}

void BlockJoiner::Write(FlowBlock block) {
    std::vector<DocumentBlock>& blocks = document_.sections[into_].blocks;
    const size_t page = PageOf(block);
    const auto book = [&](const ParagraphBlock& text) { ledger_.Book(page, text); };
    const auto explain = [&](ShownPicture& picture) {
        const ContentTag* tag = picture.page > 0 ? FindTag(tags_, picture.page, picture.mark) : nullptr;
        if (tag && tag->alternate) picture.alternate = *tag->alternate;
    };
    if (PlacedParagraph* text = block.Text()) {
        book(text->block);
        for (BlockPiece& piece : text->block.pieces) explain(piece.picture);
        blocks.emplace_back(std::move(text->block));
    } else if (PlacedTable* table = block.Table()) {
        ForEachParagraphOf(table->block, book);
        blocks.emplace_back(std::move(table->block));
    } else {
        ledger_.Book(page, *block.Picture());
        explain(*block.Picture());
        blocks.emplace_back(std::move(*block.Picture()));
    }
}

}  // namespace tavro
