/*
 * Writes the pages into the document one after another, as sections with columns of blocks. Write
 * arranges a page into bands, takes out its notes, counts its lines, hangs what stands in its
 * margins and then hands the columns to the joiner, opening a section wherever paper, columns or
 * heads change. It has to be called once for each page and in their order: the page index, the
 * part whose heads are in use, the columns of the page before and the kind of the last section are
 * all carried from call to call.
 */
#include "engine/blocks/document/page_writer.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/pages/facing_pages.h"
#include "engine/blocks/pages/hung_blocks.h"
#include "engine/blocks/pages/page_arranger.h"
#include "engine/blocks/sheet/sheet_places.h"

namespace tavro {
namespace {

// The widths of columns that aren't equally wide, as a letter has one for its sender; none for others.
std::vector<double> WidthsOf(const FlowBand& band, const Span& sides) {
    // Columns of 100 and 120 count as equally wide, those of 100 and 130 don't.
    constexpr double kUneven = 1.25;
    const std::vector<FlowColumn>& columns = band.columns;
    std::vector<double> widths;
    for (size_t i = 0; i < columns.size(); ++i) {
        // Each column reaches up to the gap before the next one, however short its own lines are;
        // only the outermost edges come from the sides.
        const double left = i == 0 ? sides.left : columns[i].sides.left;
        const double right = i + 1 < columns.size() ? columns[i + 1].sides.left - band.gap : sides.right;
        // Columns that run from right to left end up here, as the next one begins further left.
        if (right <= left) return {};
        widths.push_back(right - left);
    }
    if (columns.size() < 2) return {};
    const auto [least, most] = std::ranges::minmax(widths);
    // Parted columns keep their widths even if these are alike.
    return band.isParted || most > kUneven * least ? widths : std::vector<double>();
}

// The text of a page may begin further out than that of its section does. It is narrower than its column by a `hair`.
void PlaceIn(const DocumentSection& section, double hair, FlowBand& band) {
    constexpr double kLeast = 3, kRounded = 0.1;
    if (section.columns != 1 || band.isWholePage) return;
    const Span& sides = band.columns[0].sides;
    // Measured from the left side of the column, as the tabs still are here. With a width of 612,
    // margins of 72 and a column that begins at 90 it is 449.9; the shift by 18 further down makes
    // that 467.9, just within the 468 of the section.
    const double room = section.width - section.end - sides.left - kRounded;
    const bool isElsewhere = std::abs(sides.left - section.start) >= kLeast;
    const bool isWithin = isElsewhere && sides.left > section.start;  // as above columns that are wider
    const double before = isElsewhere ? sides.left - section.start : 0;
    const double behind = isElsewhere ? section.width - section.end - sides.right : 0;
    for (FlowBlock& block : band.columns[0].blocks) {
        if (block.Table()) block.Table()->block.start += before;
        if (PictureBlock* picture = block.Picture();
            picture && !picture->isOnPaper && picture->align == ParagraphBlock::Align::Start)
            picture->start += before;
        // What is placed on the paper itself doesn't move with the text.
        for (BlockGround& ground : block.Base().grounds) ground.start += ground.isOnPaper ? 0 : before;
        if (!block.Text()) continue;
        ParagraphBlock& text = block.Text()->block;
        // SectionFor lets a section of one column end a hair further in, so the ends of texts
        // shrink by as much. What is less than a hair becomes 0 and leaves no tiny indent.
        text.end = text.end < 0 || text.end > hair ? text.end - hair : 0;  // beyond the side, where it is less than 0
        // A line to write on that reaches beyond the side would go over into the next line.
        for (TabStop& tab : text.tabs) tab.position = tab.hasLine ? std::min(tab.position, room) : tab.position;
        if (!isElsewhere) continue;
        const bool isCentered = text.align == ParagraphBlock::Align::Center;
        // Text set to the far side hangs on its end alone, so its start may stay.
        if (text.align != ParagraphBlock::Align::End) text.start += before;
        // Centered text needs both sides exactly, even below 0, or its middle would move. Other
        // text gets an end only if it had one or its column lies further in, and never one below
        // 0.
        if (isCentered || text.end > 0 || isWithin)
            text.end = isCentered ? text.end + behind : std::max(text.end + behind, 0.0);
        for (TabStop& tab : text.tabs) tab.position += before;
    }
}

// Adds an empty line between two blocks, or below them where there is room.
void AddEmptyLine(double y, const DocumentMeasures& measures, std::vector<FlowBand>& bands) {
    PlacedParagraph line;
    line.size = measures.bodySize;
    line.block.pitch = measures.pitch;
    for (FlowBand& band : bands) {
        if (band.columns.size() > 1) continue;
        std::vector<FlowBlock>& blocks = band.columns[0].blocks;
        const auto next = std::ranges::find_if(blocks, [&](const FlowBlock& block) { return block.bottom > y; });
        // The line lies within a block, so it isn't empty after all.
        if (next != blocks.end() && next->top < y) return;
        // Below the last block a line is added only if two more lines fit above the bottom of the
        // page.
        const bool isLast = &band == &bands.back() && y + 2 * line.block.pitch < measures.bottom;
        if (next == blocks.end() && !isLast) continue;
        // The height is taken as that of a baseline: letters of size 10 at 200 reach from 192 to
        // 202. The line is moved away here, which is why the loop ends at once.
        blocks.insert(next, {std::move(line), y - 0.8 * line.size, y + 0.2 * line.size});
        return;
    }
}

// Word processors shall count the lines that have been counted: empty ones, too, and no others where each has its
// number.
void CountLines(const NumberedLines& lines, bool isEachNumbered, const DocumentMeasures& measures,
                std::vector<FlowBand>& bands) {
    ForEachBlock(bands, [&](FlowBlock& block) {
        const auto isOwn = [&](double y) { return y > block.top && y < block.bottom; };
        // Only where each line has its number does a missing one tell anything; with every fifth
        // numbered, most lines have none.
        if (isEachNumbered && block.Text())
            block.Text()->block.isNotCounted = std::ranges::none_of(lines.numbers, isOwn);
    });
    // Added last, so that the loop above doesn't mark these lines as not counted.
    for (const double y : lines.empty) AddEmptyLine(y, measures, bands);
}

}  // namespace

void PageWriter::Write(const PageSheet& sheet, PageWay way) {
    const auto isOwn = [&](const DocumentMeasures& paper) { return IsSamePaper(sheet, paper); };
    // There has to be a paper of this size among the measured ones, as the result is used
    // unchecked.
    if (!isOwn(measures_)) measures_ = *std::ranges::find_if(pages_.papers, isOwn);
    std::vector<FlowBand> bands = Arrange(sheet, way);
    KeepEmptyPage(bands);
    notes_.TakeFrom(bands, page_, sheet, measures_);
    CountLines(pages_.numberedLines[page_], document_.lineNumberStep == 1, measures_, bands);
    HangMargins(sheet, bands);
    PageBounds room = measures_.bounds[static_cast<size_t>(pages_.heads.kinds[page_])];
    // A head that reaches further down than the usual bounds pushes the beginning of the text down
    // with it.
    room.top = std::max(room.top, pages_.heads.bottoms[page_]);
    // Text goes on from page to page only between two usual ones. A page read in another way is
    // closed off on both sides, so the way of the last page counts, too.
    if (way != PageWay::Usual || lastWay_ != PageWay::Usual) {
        joiner_.Close();
        joiner_.EndPage();
    }
    joiner_.BeginPage({sheet.page, sheet.quarterTurn != 0, room.top, room.bottom}, InkTopOf(sheet, measures_.top));
    if (!bands.empty()) WriteBands(sheet, bands);
    lastWay_ = way;
    ++page_;
}

std::vector<FlowBand> PageWriter::Arrange(const PageSheet& sheet, PageWay way) {
    std::vector<FlowBand> bands = way == PageWay::ByLine
                                      ? ArrangePageByLine(sheet, measures_)
                                      : ArrangePage(sheet, measures_, columns_, notes_.WaitingMarks());
    // When no mark refers to any note, the page is arranged a second time with its notes read as
    // text. A page read by line is left as it is.
    if (way != PageWay::ByLine && notes_.AreAllStray(bands))
        bands = ArrangePage(sheet, measures_, columns_, notes_.WaitingMarks(), false);
    // The text of one column may end in the first one of those that the page before had.
    if (bands.empty() || bands.back().columns.size() > 1 || bands.back().beside == 1) columns_.clear();
    // The columns of earlier pages were cleared just above in this case, so these are the only
    // ones.
    if (!bands.empty() && bands.back().columns.size() > 1) {
        for (const FlowColumn& column : bands.back().columns) columns_.push_back(column.sides);
    }
    // Shifted only after the columns were stored: these are compared with the next page as it lies
    // on its own paper.
    if (pages_.heads.areEven[page_]) MoveOnPaper(bands, pages_.evenShift);
    return bands;
}

// An empty page has no heads. Where word processors would write some, it is left out. Of empty paper alone one page
// stays.
void PageWriter::KeepEmptyPage(std::vector<FlowBand>& bands) {
    if (!bands.empty()) return;
    const bool hasHeadsAlone = pages_.heads.haveTakenAll[page_];
    if (!hasHeadsAlone) {
        // Drops the empty pages at the end: with 5 pages in withContent, those from index 4 on.
        // The bands stay empty then, and Write writes none.
        if (page_ > 0 && page_ + 1 >= pages_.withContent) return;
        if (hasHeads_) return joiner_.EndPage();
    }
    // A band with a single line of no height, marked as a page, is enough to give WriteBands
    // something to write.
    FlowColumn& column = bands.emplace_back().columns.emplace_back();
    column.sides = measures_.sides;
    FlowBlock& line = column.blocks.emplace_back();
    line.isPage = true;
    line.top = line.bottom = measures_.top;
}

// What stands in the margin of this page alone hangs far from the ends of its text: so it stays on its page when
// somebody writes on.
void PageWriter::HangMargins(const PageSheet& sheet, std::vector<FlowBand>& bands) {
    std::vector<FlowBlock> hung;
    for (ParagraphBlock& text : pages_.heads.texts[page_]) {
        PlacedParagraph& placed = *hung.emplace_back().Text();
        // Read before the text is moved away. The texts and pictures of a page can be taken only
        // once.
        placed.size = text.pieces.empty() ? measures_.bodySize : text.pieces[0].look.size;
        placed.block = std::move(text);
    }
    for (PictureBlock& picture : pages_.heads.pictures[page_]) hung.push_back({std::move(picture)});
    if (hung.empty()) return;
    hung[0].top = sheet.height / 2;
    HangOnPage(std::move(hung), bands);
}

void PageWriter::WriteBands(const PageSheet& sheet, std::vector<FlowBand>& bands) {
    // Needs at least one band with a column; Write sees to that.
    const bool hasBlocks = !bands[0].columns[0].blocks.empty();
    if (hasBlocks) joiner_.SetStart(pages_.heads.starts[page_], bands[0].columns[0]);
    // BeginsPart moves on to the part of this page and tells so only once, so its answer is kept
    // for the whole page.
    const bool hasNewHeads = BeginsPart(), beginsPage = hasBlocks && document_.pages.back().start != PageStart::GoesOn;
    // Word processors put no columns outside of the margins with which their page begins.
    sides_ = measures_.sides;
    for (const FlowBand& band : bands) {
        for (const FlowColumn& column : band.columns) sides_ = band.isCentered ? sides_.United(column.sides) : sides_;
    }
    bool isFirst = true;
    // Less than 0 means that there is nothing above from which a distance could be measured.
    double above = -1;
    for (FlowBand& band : bands) {
        const size_t sections = document_.sections.size();
        DocumentSection& section = SectionFor(sheet, band, isFirst && hasNewHeads, isFirst && beginsPage);
        PlaceIn(section, measures_.hair, band);
        const auto [top, bottom] = HeightsOf(band);
        if (band.isParted) joiner_.Close();
        const bool isNewSection = sections != document_.sections.size();
        if (isNewSection) {
            joiner_.Close();
            // The room between the bands goes to the section: from 300 to 324 it is 24. It is then
            // cleared, or the first column would get it a second time.
            if (above >= 0) section.before = std::max(top - above, 0.0);
            above = -1;
        }
        for (FlowColumn& column : band.columns) {
            const bool isAnother = &column != &band.columns.front();
            if (isAnother && band.isParted) joiner_.Close();
            // One column may begin lower than that beside it.
            const double columnTop = &band == &bands.front() ? document_.pages.back().top : top;
            // With letters of 10 and a top of 300, a column that begins at 325 is told where the
            // top is, and one at 315 isn't. The first column of the page is left out.
            if (isNewSection && band.columns.size() > 1 && !isFirst && !column.blocks.empty() &&
                column.blocks[0].top > columnTop + 2 * measures_.bodySize)
                above = columnTop;
            joiner_.AddColumn(section, column, isFirst, isAnother, above);
            isFirst = false;
            above = -1;
        }
        above = bottom;
    }
}

DocumentSection& PageWriter::SectionFor(const PageSheet& sheet, const FlowBand& band, bool hasNewHeads,
                                        bool beginsPage) {
    const auto isSameSize = [&](const DocumentSection& section) {
        return IsSamePaper(section, sheet) && section.isMirrored == sheet.isMirrored;
    };
    const auto columns = static_cast<int32_t>(band.beside);
    const bool isAlone = columns == 1;
    // A centered band takes its sides from its columns alone, any other from the page, widened
    // where its columns reach further.
    Span sides = band.isCentered ? kNowhere : sides_;
    for (const FlowColumn& column : band.columns) {
        if (!isAlone) sides = {std::min(sides.left, column.sides.left), std::max(sides.right, column.sides.right)};
    }
    std::vector<double> widths = WidthsOf(band, sides);
    const auto areSame = [](double one, double other) { return std::abs(one - other) < 6; };
    const DocumentSection* const last = document_.sections.empty() ? nullptr : &document_.sections.back();
    const bool isSameKind = last && isSameSize(*last) && band.isWholePage == isPicture_;
    // The last section goes on only if nothing that belongs to a section has changed. Parted
    // columns begin a new one each time, even below others of the same widths.
    if (isSameKind && !hasNewHeads && last->columns == columns && (isAlone || !band.isParted) &&
        std::ranges::equal(widths, last->widths, areSame))
        return document_.sections.back();
    // Set only when a section is added, so it describes the last one in the document.
    isPicture_ = band.isWholePage;
    DocumentSection section;
    section.width = sheet.width;
    section.height = sheet.height;
    section.isMirrored = sheet.isMirrored;
    section.columns = columns;
    section.startsPage = !isSameKind || hasNewHeads || beginsPage;
    section.widths = std::move(widths);
    section.start = sides.left;
    section.end = std::max(sheet.width - sides.right + (isAlone ? measures_.hair : 0), 0.0);
    section.gap = band.gap;
    section.areColumnsApart = band.isCentered;
    // The second column stands left of the first, so they are read from right to left.
    section.areColumnsTurned = band.columns.size() > 1 && band.columns[1].sides.left < band.columns[0].sides.left;
    section.top = measures_.top;
    section.bottom = std::max(measures_.height - measures_.bottom, 0.0);
    // Overrides the margins set above: a page that is one picture has the same narrow edge on all
    // sides.
    if (band.isWholePage) section.start = section.end = section.top = section.bottom = kEdgeOfPicturePage;
    if (hasNewHeads) AddHeads(section);
    return document_.sections.emplace_back(std::move(section));
}

// Whether the page has other heads than the last section.
bool PageWriter::BeginsPart() {
    const std::vector<HeadsOfPages::Part>& parts = pages_.heads.parts;
    // The parts have to be in the order of their pages. With parts that begin at pages 0, 4 and 9,
    // page 9 moves from the second to the third.
    size_t part = part_;
    while (part + 1 < parts.size() && parts[part + 1].page <= page_) ++part;
    return std::exchange(part_, part) != part;
}

void PageWriter::AddHeads(DocumentSection& section) {
    HeadsOfPages::Part& part = pages_.heads.parts[part_];
    const auto place = [&](RunningText& running, PageKind kind, bool isOnEven) {
        // On facing pages the inner and outer margins change places, so heads of even pages are
        // set with start and end swapped.
        const bool isOther = document_.areMarginsFacing && isOnEven;
        PlaceHeads(running, isOther ? section.end : section.start, isOther ? section.start : section.end);
        const PageBounds& room =
            measures_.bounds[static_cast<size_t>(running.foot.empty() ? PageKind::Footless : kind)];
        running.textTop = room.top;
        // Turned into a distance from the lower edge: a text that ends at 720 on a page of 792
        // leaves 72. Without a bound of its own the page takes the usual bottom.
        running.textBottom = measures_.height - (room.bottom > 0 ? room.bottom : measures_.bottom);
    };
    place(part.heads.usual, PageKind::Usual, false);
    place(part.heads.onEven, PageKind::Even, true);
    // The first page of a part may itself be an even one, which decides its margins.
    place(part.heads.onFirst, PageKind::First, pages_.heads.areEven[part.page]);
    const RunningText& usual = part.heads.usual;
    // Read before the heads are moved into the section, as `usual` refers to them. KeepEmptyPage
    // asks for this later.
    hasHeads_ = !usual.head.empty() || !usual.foot.empty() || !usual.pictures.empty();
    section.heads = std::move(part.heads);
}

}  // namespace tavro
