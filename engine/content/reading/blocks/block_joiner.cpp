/*
 * Writes the columns of page after page into the sections of a document and joins a text or table
 * that a column's end has parted. The newest block is held back in `last_`, since the next column
 * may go on with it, and figures that part it wait in `figures_`. Pushing another block writes
 * these first, the held block before its figures. Places on the page are noted with the index that
 * a block will have once written, so they rest on that order. BeginPage comes before the columns
 * of a page, and a last Close writes what is still held.
 */
#include "engine/content/reading/blocks/block_joiner.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/content/reading/blocks/sheet_tags.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

void SetRoom(FlowBlock& block, double before, bool startsPage) {
    const auto set = [&](auto& one, double room) {
        one.before = room;
        one.startsPage = startsPage;
    };
    if (block.kind == FlowBlock::Kind::Text) {
        ParagraphBlock& text = block.text.block;
        // One line may stand closer to the one above than those of a paragraph do.
        constexpr double kClosest = 1.15;
        const double size = block.text.size;
        // With size 10, pitch 14 and 2 of room, the pitch shrinks to 12 and no room is left over.
        // With 6 of room the pitch stays, and 2 remain beyond the 4 that it holds itself.
        if (block.text.lines == 1 && before > 0 && text.pitch > size + before)
            text.pitch = std::max(kClosest * size, size + before);
        // The room that its own lines have above their letters
        set(text, std::max(0.0, before - std::max(0.0, text.pitch - block.text.size)));
    } else if (block.kind == FlowBlock::Kind::Table) {
        set(block.table.block, before);
    } else {
        set(block.picture, before);
    }
}

}  // namespace

void BlockJoiner::BeginPage(double top, double inkTop, double roomScale) {
    pageTop_ = top;
    inkTop_ = inkTop;
    roomScale_ = roomScale;
}

// Tries to go on with the held block first, then to pass over figures in front of its
// continuation, and pushes what remains. A negative `bottom` means that there is no block above to
// measure the room from.
void BlockJoiner::AddColumn(DocumentSection& section, FlowColumn& column, bool startsPage, bool startsColumn,
                            const PageSheet& sheet, double bottom) {
    startsColumn_ = startsColumn;
    size_t first = 0;
    // On success this has already moved the block's content into the held one. Only its box is
    // used afterwards.
    if (!column.blocks.empty() && Continue(column.blocks[0])) {
        const FlowBlock& block = column.blocks[0];
        bottom = block.bottom;
        isOpen_ = true;
        AddPlace(sheet, {column.sides.left, block.top, column.sides.right, block.bottom});
        first = 1;
    } else {
        first = SkipFigures(column, sheet, bottom);
    }
    // The top of the column now lies within a joined text or among figures, so no block of its own
    // begins there.
    if (first > 0) startsColumn_ = false;
    for (size_t i = first; i < column.blocks.size(); ++i) {
        FlowBlock& block = column.blocks[i];
        const Rect box{column.sides.left, block.top, column.sides.right, block.bottom};
        const double before = bottom < 0 ? 0 : roomScale_ * std::max(0.0, block.top - bottom);
        const bool isAtTop = i == 0 && startsPage;
        // The section starts the page by itself, and its first block needs no page break besides.
        const bool isInNewSection = section.blocks.empty() && !hasLast_ && section.startsPage;
        const bool isNewPage = isAtTop && !isInNewSection && BeginsPage(column, i);
        const bool isLowered = isNewPage || (isAtTop && isInNewSection);
        // Only the last block of a column stays open to being continued. A lowered block keeps its
        // distance from the top of the page as room above it.
        Push(std::move(block), bottom < 0 ? (isLowered ? std::max(0.0, block.top - pageTop_) : 0) : before, isNewPage,
             i + 1 == column.blocks.size());
        // Read behind Push, which has written the block before: the count is now the index that
        // the new one will get.
        if (bottom < 0 && !isLowered) tops_.emplace_back(into_, document_.sections[into_].blocks.size());
        bottom = last_.bottom;
        AddPlace(sheet, box);
    }
    startsColumn_ = false;
    // Notes take room from the text, wherever on the page they stand.
    if (bottom >= 0 || column.notes.empty()) pageBottom_ = bottom;
    pageBottom_ += column.notesHeight;
}

// Figures at the top of a column may part a text. They are written below it, and it goes on; so it does behind a
// page that has nothing else. Returns how many blocks that were.
size_t BlockJoiner::SkipFigures(FlowColumn& column, const PageSheet& sheet, double& bottom) {
    const size_t end = FindBehindFigures(column.blocks);
    const bool isAll = end == column.blocks.size();
    // Continue joins when it says yes, and nothing has been changed before it, so a no leaves
    // everything to the usual way.
    if (end == 0 || (!isAll && !Continue(column.blocks[end]))) return 0;
    const double room = isAll ? 0 : std::max(column.blocks[end].top - column.blocks[end - 1].bottom, 0.0);
    for (size_t i = 0; i < end; ++i) {
        FlowBlock& figure = column.blocks[i];
        const Rect box{column.sides.left, figure.top, column.sides.right, figure.bottom};
        // The held text takes the next index and the waiting figures those behind it. With 7
        // blocks written and 2 figures waiting, this one becomes number 7 + 1 + 2 = 10.
        places_.Add(sheet, box, {into_, document_.sections[into_].blocks.size() + 1 + figures_.size()});
        const double before = i == 0 ? std::max(room, measures_.bodySize) : std::max(figure.top - bottom, 0.0);
        bottom = figure.bottom;
        SetRoom(figure, before, false);
        figures_.push_back(std::move(figure));
    }
    // Push gives the block behind the figures at least this much room.
    roomOfFigures_ = std::max(room, measures_.bodySize);
    isOpen_ = true;
    if (isAll) return end;
    const FlowBlock& text = column.blocks[end];
    bottom = text.bottom;
    AddPlace(sheet, {column.sides.left, text.top, column.sides.right, text.bottom});
    return end + 1;
}

// Where the text goes on that the last column ended with, behind figures and what is written about them: 0 if it
// doesn't, the number of all blocks if there is nothing else.
size_t BlockJoiner::FindBehindFigures(const std::vector<FlowBlock>& blocks) const {
    constexpr size_t kMostTexts = 2, kMostLines = 6;  // for each figure; of such a text
    if (!hasLast_ || !isOpen_ || last_.kind != FlowBlock::Kind::Text || last_.text.lines < 2) return 0;
    const std::vector<BlockPiece>& pieces = last_.text.block.pieces;
    constexpr std::u16string_view kEnds = u".:!?";
    constexpr char16_t kLastWithCase = 0x58F;  // of the alphabets that have small letters
    // A text that closes with one of these signs is complete, and figures can't have parted it.
    if (pieces.empty() || pieces.back().text.empty() || kEnds.find(pieces.back().text.back()) != kEnds.npos) return 0;
    size_t figures = 0, texts = 0;
    for (size_t i = 0; i < blocks.size(); ++i) {
        const FlowBlock& block = blocks[i];
        if (block.kind != FlowBlock::Kind::Text) {
            // A picture of the whole page is passed over without allowing for more texts beside
            // it.
            figures += block.picture.isWholePage ? 0 : 1;
            continue;
        }
        const char16_t letter = block.text.block.pieces.empty() || block.text.block.pieces[0].text.empty()
                                    ? u'\0'
                                    : block.text.block.pieces[0].text[0];
        // Letters of scripts without case fold to themselves too, hence the limit. So do digits,
        // which pass as small letters do.
        const bool isSmall =
            letter < kLastWithCase && base::IsLetterOrDigit(letter) && base::FoldCase(letter) == letter;
        if (figures > 0 && isSmall && std::abs(block.text.size - last_.text.size) < 0.3) return i;
        const auto isFigure = [&](size_t k) { return k < blocks.size() && blocks[k].kind != FlowBlock::Kind::Text; };
        // For the first blocks `i - 1` and `i - 2` wrap around to huge numbers, which the check of
        // the size turns away.
        const bool isBeside = isFigure(i - 1) || isFigure(i + 1) || isFigure(i - 2);
        // One figure more than those seen is allowed for, as a caption may stand above its figure:
        // two texts may come before the first one, a third ends the search.
        if (++texts > kMostTexts * (figures + 1) || block.text.lines > kMostLines || !isBeside) return 0;
    }
    return figures > 0 && texts <= kMostTexts * figures ? blocks.size() : 0;
}

void BlockJoiner::AddPlace(const PageSheet& sheet, const Rect& box) {
    // Holds for the block in `last_`, so it has to be called behind Push or Continue and before
    // Close.
    places_.Add(sheet, box, {into_, document_.sections[into_].blocks.size()});
}

// The pointers lead into the written blocks and into `last_`. They go stale when a block is added
// or the held one is moved, so use them at once.
std::vector<std::vector<BlockPiece>*> BlockJoiner::LastTexts() {
    constexpr size_t kMost = 12;
    std::vector<std::vector<BlockPiece>*> texts;
    if (!document_.sections.empty()) {
        std::vector<DocumentBlock>& blocks = document_.sections.back().blocks;
        for (size_t i = blocks.size() - std::min(blocks.size(), kMost); i < blocks.size(); ++i) {
            if (auto* text = std::get_if<ParagraphBlock>(&blocks[i])) texts.push_back(&text->pieces);
        }
    }
    if (hasLast_) texts.push_back(&last_.text.block.pieces);
    return texts;
}

bool BlockJoiner::IsEmpty() const {
    return document_.sections.size() == 1 && document_.sections[0].blocks.empty() && !hasLast_;
}

bool BlockJoiner::BeginsPage(const FlowColumn& column, size_t i) const {
    if (IsEmpty()) return false;
    constexpr double kLowered = 60;
    const FlowBlock& block = column.blocks[i];
    if (block.isPage || block.picture.isWholePage || measures_.arePagesWhole) return true;
    // As the title of a chapter, behind a page that may be full
    const double top = std::min(block.top, inkTop_);
    const bool hasUsual = measures_.usualTop >= pageTop_;
    // With the page's top at 50 and a usual top of 80, a block counts as lowered from beyond 110.
    // If the usual top lies above the page's, it takes more than 60 from the page's own top.
    if (top - std::max(measures_.usualTop, pageTop_) > (hasUsual ? kLowered / 2 : kLowered)) return true;
    // Had the block fitted on the page before, the break was meant and has to be kept; otherwise
    // the text merely ran over.
    return HasRoomFor(column, i);
}

bool BlockJoiner::HasRoomFor(const FlowColumn& column, size_t i) const {
    const FlowBlock& block = column.blocks[i];
    double need = block.bottom - block.top;
    if (block.kind == FlowBlock::Kind::Text) {
        // A paragraph can break across pages, so room for about two of its lines is enough.
        need = std::min(need, 2.2 * block.text.block.pitch);
        // Headings stay with the text that follows.
        if (i + 1 < column.blocks.size() && block.text.lines < 3)
            need = std::min(column.blocks[i + 1].bottom, column.blocks[i + 1].top + 40) - block.top;
    }
    if (block.kind == FlowBlock::Kind::Table) need = std::min(need, 60.0);
    // A document of one page has more room than its text takes.
    double bottom = measures_.bottom;
    if (measures_.pages == 1 && !document_.sections.empty())
        bottom = document_.sections.back().height - document_.sections.back().bottom;
    return bottom - pageBottom_ > need + 30;
}

// Whether a block goes on with the one that the column before ended with.
bool BlockJoiner::Continue(FlowBlock& block) {
    if (!hasLast_ || !isOpen_) return false;
    if (block.kind == FlowBlock::Kind::Table && last_.kind == FlowBlock::Kind::Table) {
        return JoinTables(last_.table, block.table);
    }
    if (block.kind != FlowBlock::Kind::Text || last_.kind != FlowBlock::Kind::Text) return false;
    if (block.text.block.margin || last_.text.block.margin) return false;
    PlacedParagraph &before = last_.text, &text = block.text;
    if (before.block.pieces.empty() || text.block.pieces.empty()) return false;
    if (text.block.kind == ParagraphBlock::Kind::Item || std::abs(before.size - text.size) > 0.3) return false;
    // Two different tags keep the texts apart. When either is missing, the checks below decide.
    if (before.lastTag && text.firstTag && before.lastTag != text.firstTag) return false;
    if (text.block.align == Align::Center || text.block.align == Align::End || before.block.align == Align::Center)
        return false;
    // Behind a list item an indent is no sign of a new paragraph, as the item's further lines may
    // be indented themselves.
    const bool isIndented = text.isIndented && before.block.kind != ParagraphBlock::Kind::Item;
    const bool isTaggedAsOne = text.firstTag && text.firstTag == before.lastTag;
    if (EndsParagraph(before.end, text.start, {.isIndented = isIndented, .isTaggedAsOne = isTaggedAsOne})) return false;
    JoinPieces(before.block.pieces, std::move(text.block.pieces));
    std::ranges::move(text.block.grounds, std::back_inserter(before.block.grounds));
    if (before.lines == 1 && before.block.kind == ParagraphBlock::Kind::Text) {
        // Only the lines behind the first one tell where that is indented.
        before.block.indent += before.block.start - text.block.start;
        before.block.start = text.block.start;
    }
    // The part with more lines tells alignment and pitch better. This has to come before the
    // counts are added up.
    if (text.lines > before.lines) {
        before.block.align = text.block.align;
        before.block.pitch = text.block.pitch;
    }
    before.lines += text.lines;
    before.lastTag = text.lastTag;
    before.end = text.end;
    last_.bottom = block.bottom;
    return true;
}

void BlockJoiner::Push(FlowBlock block, double before, bool startsPage, bool isOpen) {
    // Needs the figures still waiting, and Close clears them.
    if (!figures_.empty()) before = std::max(before, roomOfFigures_);
    Close();
    SetRoom(block, before, startsPage);
    last_ = std::move(block);
    last_.text.block.startsColumn = last_.table.block.startsColumn = last_.picture.startsColumn = startsColumn_;
    startsColumn_ = false;
    hasLast_ = true;
    isOpen_ = isOpen;
    // Set behind Close, which writes the earlier block into the section it was pushed for, even if
    // another has been added since.
    into_ = document_.sections.size() - 1;
}

void BlockJoiner::Close() {
    if (!hasLast_) return;
    Write(std::move(last_));
    // The figures follow the text they parted, in the order for which their places were noted.
    for (FlowBlock& figure : figures_) Write(std::move(figure));
    figures_.clear();
    hasLast_ = false;
}

void BlockJoiner::Write(FlowBlock block) {
    std::vector<DocumentBlock>& blocks = document_.sections[into_].blocks;
    if (block.kind == FlowBlock::Kind::Text) {
        blocks.emplace_back(std::move(block.text.block));
    } else if (block.kind == FlowBlock::Kind::Table) {
        blocks.emplace_back(std::move(block.table.block));
    } else {
        if (const ContentTag* tag = FindTag(tags_, block.picture.page, block.pictureMark))
            if (tag->alternate) block.picture.alternate = *tag->alternate;
        blocks.emplace_back(std::move(block.picture));
    }
}

}  // namespace tavro
