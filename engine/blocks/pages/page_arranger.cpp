/*
 * Arranges one page into bands of columns, each with texts, tables and pictures in the order of
 * reading. ArrangePage makes a new PageArranger for each try: pictures and tables become obstacles
 * and take their words with them, the words left over are split into bands and columns, and each
 * column sets its lines between its obstacles. Drawings, margin notes and texts at the side are
 * hung on the result last, since they need blocks to hang on. If words turn out misplaced, the
 * bands are thrown away and the next try reads the parts concerned line by line. When that doesn't
 * help, the whole page is read as one column.
 */
#include "engine/blocks/pages/page_arranger.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <utility>

#include "engine/blocks/heads/texts_beside.h"
#include "engine/blocks/pages/drawn_lines.h"
#include "engine/blocks/pages/hung_blocks.h"
#include "engine/blocks/pages/page_columns.h"
#include "engine/blocks/pages/picture_places.h"
#include "engine/blocks/pages/place_ledger.h"
#include "engine/blocks/paragraphs/line_limits.h"
#include "engine/blocks/paragraphs/shaded_texts.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/blocks/tables/cell_lines.h"
#include "engine/blocks/tables/cell_tables.h"
#include "engine/blocks/tables/known_tables.h"
#include "engine/blocks/tables/line_tables.h"
#include "engine/blocks/tables/plain_tables.h"
#include "engine/blocks/tables/ruled_tables.h"
#include "engine/blocks/tables/texts_beside_tables.h"

namespace tavro {
namespace {

// Works for one page and one try: arranging a column moves its blocks out of `obstacles_`, so a
// second run on the same object would find them empty.
class PageArranger {
  public:
    PageArranger(const PageSheet& sheet, const DocumentMeasures& measures, const std::vector<Span>& before,
                 const std::vector<std::u16string>& waitingMarks, bool mayHaveNotes, const PartsByLine& byLine)
        : sheet_(sheet),
          measures_(measures),
          before_(before),
          waitingMarks_(waitingMarks),
          mayHaveNotes_(mayHaveNotes),
          byLine_(byLine) {}

    // The parts where words have lost their places go into `misplaced`, and the page has to be arranged anew.
    std::vector<FlowBand> Arrange(PartsByLine& misplaced) {
        // Each finder of tables below gets only the words that the ones before it left over,
        // because AddTable takes out those of every table. So the order of these steps decides
        // which finder gets a text that two of them would claim.
        WordIndices words = WordsOfText(sheet_);
        if (sheet_.look != PageSheet::Look::Text) return ArrangeWhole(words);
        for (size_t i = 0; i < sheet_.pictures.size(); ++i) AddPicture(i);
        for (const TableGrid& frame : FindFrames(sheet_)) {
            // Two heights make a single row, so this is a frame around text. FrameOf, ShadeTexts
            // and SideTextOf get these later.
            if (frame.ys.size() == 2) frames_.push_back(frame.Box());
        }
        for (CellGrid& table : FindKnownTables(sheet_, words)) {
            // The block is made before the grid moves into `ruled_`, whose key is the place of
            // that block in `obstacles_`. A table with a tag gets no entry, so JoinBeside and
            // GapsBetweenTables pass it over.
            AddTable(TableOfCells(sheet_, table), words);
            if (!table.tag) ruled_.emplace(obstacles_.size() - 1, std::move(table));
        }
        for (PlacedTable& table : FindFramedTables(sheet_, words)) AddTable(std::move(table), words);
        std::vector<FlowBand> bands;
        const double sidebar = FindSidebar(sheet_, words);
        std::vector<PageBand> found = BandsOf(words, sidebar);
        // Whether a table goes over several columns shows only once there are columns. Its words
        // are then gone from the text and its box is a new obstacle, so the bands have to be found
        // again.
        if (AddWideTables(found, words)) found = BandsOf(words, sidebar);
        for (PageBand& band : found) {
            // Until the band is added below, `bands.size()` is its own number; after that it is
            // one more, hence the `- 1` further down. FindMisplaced gets bands counted in this
            // way, too.
            if (byLine_.bands.contains(bands.size())) JoinColumns(band);
            FlowBand& flow = bands.emplace_back();
            flow.gap = band.gap;
            flow.beside = band.columns.size();
            flow.isCentered = band.isCentered;
            flow.isParted = sidebar > 0 || band.isCentered;
            // The comparison with the first band comes before IsInFirstColumn for a reason: that
            // reads the boxes of obstacles, which are all still there only before the first column
            // is arranged.
            if (sidebar == 0 && &band == &found[0] && IsInFirstColumn(band)) {
                // A first band that fits into the first of the columns in `before_` keeps their
                // number and gap, though it has text in one only. Of the two differences one is
                // the gap, whichever side comes first: 50 to 280 and 310 to 540 give 30 and -490,
                // so 30.
                flow.beside = before_.size();
                flow.gap = std::max(before_[1].left - before_[0].right, before_[0].left - before_[1].right);
                ColumnPart part = band.columns[0];
                part.sides = before_[0];
                flow.columns.push_back(ArrangeColumn(part, false));
                continue;
            }
            // ArrangeColumn takes a copy of the part, so the words in `found` are still there for
            // HasRunningColumns below.
            for (const ColumnPart& part : band.columns) {
                isByLine_ = byLine_.bands.contains(bands.size() - 1) ||
                            byLine_.columns.contains({bands.size() - 1, flow.columns.size()});
                flow.columns.push_back(ArrangeColumn(part, band.columns.size() == 1 && sidebar == 0));
            }
        }
        // For a page with running columns, what has been read by line already is struck off, as
        // another try could only repeat it. If nothing else remains, the bands are kept as they
        // are; otherwise the caller gets no bands and tries again with the parts in `misplaced`.
        misplaced = FindMisplaced(sheet_, bands);
        // Plainer than by line is only the whole page, with running text read across its columns.
        if (!misplaced.IsEmpty() &&
            std::ranges::any_of(found, [&](const PageBand& band) { return HasRunningColumns(band); }))
            misplaced.Remove(byLine_);
        if (!misplaced.IsEmpty()) return {};
        HangAcross(sheet_, measures_, bands);
        AddDrawings(bands);
        AddBeside(bands);
        AddTextsBelowPictures(sheet_, measures_, bands);
        return bands;
    }

    // Takes all words of the sheet, not only those of WordsOfText, and looks for no tables with
    // lines. Pictures are the only obstacles, so one column between the sides of the document
    // holds everything.
    std::vector<FlowBand> ArrangeByLine() {
        isByLine_ = true;
        for (size_t i = 0; i < sheet_.pictures.size(); ++i) AddPicture(i);
        ColumnPart all{measures_.sides, WordIndices(sheet_.words.size()), std::vector<size_t>(obstacles_.size())};
        std::iota(all.words.begin(), all.words.end(), 0u);
        std::iota(all.obstacles.begin(), all.obstacles.end(), size_t{0});
        std::vector<FlowBand> bands{FlowBand{{ArrangeColumn(all, true)}}};
        AddDrawings(bands);
        AddTextsBelowPictures(sheet_, measures_, bands);
        return bands;
    }

  private:
    void AddDrawings(std::vector<FlowBand>& bands) const {
        // Both steps look for blocks that are already in the bands, so this has to come after all
        // columns are arranged.
        AddDrawnLines(sheet_, measures_.bodySize, bands);
        for (size_t i = 0; i < sheet_.grounds.size(); ++i) HangGround(sheet_, static_cast<int32_t>(i), bands);
    }

    // Whether texts and numbers stand on both sides, at heights of their own: then they are two lists.
    bool AreLists(const ColumnPart& left, const ColumnPart& right) const {
        constexpr double kSame = 0.1;  // of the size of letters
        const std::vector<SheetLine> lines = LinesOfWords(sheet_, left.words),
                                     others = LinesOfWords(sheet_, right.words);
        // An entry has a gap, ends with a number and doesn't begin with one, as a name with its
        // price does. A row of numbers alone is none.
        const auto isEntry = [&](const SheetLine& line) {
            return !line.tabs.empty() && EndsWithNumber(sheet_, line.words) && !EndsWithNumber(sheet_, {line.words[0]});
        };
        // A line on the right counts if it stands above the last one on the left and level with
        // none there. With letters of size 10, lines less than 1 apart are level: 110 and 130
        // beside 100, 120 and 140 are two such lines, and more than one is needed.
        const auto isBetween = [&](const SheetLine& other) {
            return other.y < lines.back().y && std::ranges::none_of(lines, [&](const SheetLine& line) {
                       return std::abs(line.y - other.y) < kSame * line.size;
                   });
        };
        return AreMostly(lines, isEntry) && AreMostly(others, isEntry) && std::ranges::count_if(others, isBetween) > 1;
    }

    // Whether a column has lines that go on in the next one. Notes beside a form have, too, but are shorter.
    bool HasRunningText(const ColumnPart& part) const {
        constexpr size_t kLeastWords = 40, kLeastLines = 3, kFewWords = 3;
        if (part.words.size() < kLeastWords) return false;
        const std::vector<SheetLine> lines = LinesOfWords(sheet_, part.words);
        const auto mayGoOn = [](const SheetLine& line, const SheetLine& next) {
            // The limit is for each piece between gaps: a line without gaps needs more than 3
            // words, one with a single gap more than 6. So rows of short cells don't pass for
            // running text.
            return line.words.size() > kFewWords * (line.tabs.size() + 1) && next.y - line.y < kToNextLine * next.size;
        };
        return CountGoingOn(sheet_, lines, mayGoOn) >= kLeastLines;
    }

    // A single column never counts, and one column of short lines is enough to say no.
    bool HasRunningColumns(const PageBand& band) const {
        return band.columns.size() > 1 &&
               std::ranges::all_of(band.columns, [&](const ColumnPart& part) { return HasRunningText(part); });
    }

    // Numbers come to the texts that they belong to. Running text stays in its column.
    void JoinColumns(PageBand& band) const {
        std::vector<ColumnPart> joined;
        for (ColumnPart& part : band.columns) {
            if (joined.empty() || AreLists(joined.back(), part) ||
                (HasRunningText(joined.back()) && HasRunningText(part))) {
                // Each column is compared with the one joined last, which may hold several by now.
                // Two lists or two running texts stay apart; anything else is added to it.
                joined.push_back(std::move(part));
                continue;
            }
            ColumnPart& all = joined.back();
            all.sides = all.sides.United(part.sides);
            all.words.insert(all.words.end(), part.words.begin(), part.words.end());
            all.obstacles.insert(all.obstacles.end(), part.obstacles.begin(), part.obstacles.end());
            // The words of both columns are mixed again in the order of the sheet, so that a
            // number follows the text on its line. The obstacles need no order here, since
            // ArrangeColumn sorts its blocks by height.
            std::ranges::sort(all.words);
        }
        // Joined sides may reach up to the next column, so the gap of the band is kept free again.
        // With a gap of 20, a column from 50 to 300 before one that starts at 310 ends at 290.
        for (size_t i = 1; i < joined.size(); ++i) {
            Span& before = joined[i - 1].sides;
            before.right = std::min(before.right, joined[i].sides.left - band.gap);
        }
        band.columns = std::move(joined);
    }

    // The page is first cut into parts: at the sidebar if there is one, not at all if the whole
    // page is to be read by line, or else into halves. Each part gives bands of its own. All
    // obstacles have to be known by then and still be in their place.
    std::vector<PageBand> BandsOf(const WordIndices& words, double sidebar) const {
        std::vector<Rect> boxes;
        for (const FlowBlock& block : obstacles_) boxes.push_back(BoxOf(block));
        const std::vector<Rect> gaps = GapsBetweenTables();
        std::vector<PageBand> bands;
        for (const auto& [part, inside] : sidebar > 0      ? PartsAt(sheet_, sidebar, words, boxes)
                                          : byLine_.isPage ? std::vector<PagePart>{{words, boxes}}
                                                           : HalvesOf(sheet_, words, boxes)) {
            for (PageBand& band : FindBands(sheet_, part, inside, measures_.columnStarts, gaps))
                bands.push_back(std::move(band));
        }
        // What is simple on both sides stays side by side.
        if (sidebar > 0 && bands.size() == 2 && bands[0].columns.size() == 1 && bands[1].columns.size() == 1) {
            // Two parts with one column each become one band with two columns. The gap is kept
            // between 0 and 14, so columns that overlap get 0 and a distance of 30 becomes 14.
            constexpr double kWidestGap = 14;
            const double gap = bands[1].columns[0].sides.left - bands[0].columns[0].sides.right;
            bands[0].gap = std::clamp(gap, 0.0, kWidestGap);
            bands[0].columns.push_back(std::move(bands[1].columns[0]));
            bands.pop_back();
        }
        return bands;
    }

    // Word processors set tables below one another. So those that stand side by side and can't be one are in columns.
    std::vector<Rect> GapsBetweenTables() const {
        constexpr size_t kMostTables = 30;
        std::vector<Rect> gaps;
        // Each table is compared with each other one, so a page with very many of them goes
        // without gaps.
        if (ruled_.size() > kMostTables) return gaps;
        for (const auto& [i, table] : ruled_) {
            for (const auto& [k, other] : ruled_) {
                // Every pair comes up both ways round, and a table also meets itself; only the
                // order from left to right gives a gap with a width above zero. The gap has the
                // height that both share: 50 to 200 wide and 100 to 300 high beside 260 to 500 and
                // 150 to 400 gives 200 to 260, from 150 to 300.
                const Rect left = BoxOf(obstacles_[i]), right = BoxOf(obstacles_[k]);
                const Rect gap{left.x1, std::max(left.y0, right.y0), right.x0, std::min(left.y1, right.y1)};
                if (gap.x1 > gap.x0 && gap.y1 > gap.y0 && !JoinedBeside(table, other)) gaps.push_back(gap);
            }
        }
        return gaps;
    }

    // Tables over several columns of text have lines as long as they are wide. Whether there are any.
    bool AddWideTables(const std::vector<PageBand>& bands, WordIndices& words) {
        bool hasFound = false;
        for (const Rect& box : FindLevelFrames(sheet_)) {
            const bool isOverGap = std::ranges::any_of(bands, [&](const PageBand& band) {
                constexpr double kLeast = 12;
                // A box counts if the next column starts more than 12 inside both of its ends and
                // has a word at that height. A box that only touches the next column, or crosses
                // where that is empty, isn't a wide table.
                for (size_t i = 1; i < band.columns.size(); ++i) {
                    const double gap = band.columns[i].sides.left;
                    const bool isBeside = std::ranges::any_of(band.columns[i].words, [&](uint32_t word) {
                        return sheet_.words[word].y > box.y0 && sheet_.words[word].y < box.y1;
                    });
                    if (isBeside && gap > box.x0 + kLeast && gap < box.x1 - kLeast) return true;
                }
                return false;
            });
            if (!isOverGap) continue;
            for (PlacedTable& table : FindTablesBetweenLines(sheet_, words, box)) {
                AddTable(std::move(table), words);
                hasFound = true;
            }
        }
        return hasFound;
    }

    // The page as a picture that fills the paper, and behind it the words that don't stand on that.
    std::vector<FlowBand> ArrangeWhole(const WordIndices& words) {
        FlowBand whole;
        whole.isWholePage = true;
        FlowColumn& column = whole.columns.emplace_back();
        column.sides = {kEdgeOfPicturePage, sheet_.width - kEdgeOfPicturePage};
        column.blocks.push_back({PictureAt(sheet_, 0), 0, sheet_.height});
        // The picture is finished before texts are added, because a growing `blocks` may move its
        // elements and leave this reference behind.
        PictureBlock& picture = *column.blocks[0].Picture();
        picture.start = 0;
        picture.isWholePage = true;
        if (words.empty()) return {whole};
        for (const PageBand& band : FindBands(sheet_, words, {}, {})) {
            for (const ColumnPart& part : band.columns) {
                // Only the blocks are taken over. No footnotes get lost by that, since
                // ArrangeColumn looks for them on pages of text alone.
                for (FlowBlock& text : ArrangeColumn(part, band.columns.size() == 1).blocks)
                    column.blocks.push_back(std::move(text));
            }
        }
        return {whole};
    }

    // Only the left side has to match, within 4. The right side and the obstacles may end anywhere
    // before that of the column, as a short last line does, but not 4 or more beyond it.
    bool IsInFirstColumn(const PageBand& band) const {
        constexpr double kSame = 4;
        return band.columns.size() == 1 && before_.size() > 1 &&
               std::abs(band.columns[0].sides.left - before_[0].left) < kSame &&
               band.columns[0].sides.right < before_[0].right + kSame &&
               std::ranges::all_of(band.columns[0].obstacles,
                                   [&](size_t i) { return BoxOf(obstacles_[i]).x1 < before_[0].right + kSame; });
    }

    void AddPicture(size_t index) {
        const SheetPicture& picture = sheet_.pictures[index];
        // A picture with the box of a ground is left out here, since AddDrawings hangs all grounds
        // and it would come twice.
        const bool isLaid = std::ranges::count(sheet_.grounds, picture.box, &SheetGround::box) > 0 ||
                            (picture.words.empty() && IsShownByBand(sheet_, picture.box));
        if (picture.box.IsEmpty() || picture.isWord || isLaid) return;
        obstacles_.push_back({PictureAt(sheet_, index), picture.box.y0, picture.box.y1});
    }

    // The frame around a table alone.
    const Rect* FrameOf(const PlacedTable& table, const WordIndices& words) const {
        // Each word of the column has to be in both the frame and the table or in neither. One
        // word of other text inside, or one cell outside, rules the frame out.
        const auto isOwn = [&](const Rect& frame) {
            return std::ranges::all_of(words, [&](uint32_t i) {
                return frame.Contains(MiddleOfWord(sheet_.words[i])) == (std::ranges::count(table.words, i) > 0);
            });
        };
        const auto frame = std::ranges::find_if(frames_, isOwn);
        return frame == frames_.end() ? nullptr : &*frame;
    }

    // The block of a table, whose words are taken out of the others.
    FlowBlock TableBlockOf(PlacedTable table, WordIndices& words) {
        // Sorted because the search below needs it. The box is copied before the table is moved
        // into the block, since it would be read too late after that.
        std::ranges::sort(table.words);
        std::erase_if(words, [&](uint32_t word) { return std::ranges::binary_search(table.words, word); });
        const Rect box = table.box;
        return {std::move(table), box.y0, box.y1};
    }
    FlowBlock TitledTableOf(PlacedTable table, WordIndices& words) {
        // The title comes first, so that words it adds to the table are taken out of the text
        // together with the rest.
        AddTitleBesideText(table, sheet_, words);
        return TableBlockOf(std::move(table), words);
    }
    void AddTable(PlacedTable table, WordIndices& words) {
        obstacles_.push_back(TitledTableOf(std::move(table), words));
    }

    // Tables side by side, and text beside them, become one.
    void JoinBeside(ColumnPart& part) {
        std::vector<size_t>& obstacles = part.obstacles;
        std::vector<SheetLine> lines;
        // A table that is to be made anew first returns its words to the column, because its block
        // takes out just those words that the new grid holds. Without this, words that the new
        // table leaves out would be lost.
        const auto giveBack = [&](size_t table) {
            const WordIndices& words = obstacles_[table].Table()->words;
            part.words.insert(part.words.end(), words.begin(), words.end());
            std::ranges::sort(part.words);
        };
        const auto replace = [&](size_t table, CellGrid cells) {
            giveBack(table);
            ruled_[table] = std::move(cells);
            obstacles_[table] = TitledTableOf(TableOfCells(sheet_, ruled_[table]), part.words);
            // These lines were made from words that have changed now, so they are made again when
            // next needed.
            lines.clear();
        };
        for (size_t i = 0; i < obstacles.size(); ++i) {
            if (!ruled_.contains(obstacles[i])) continue;
            // After a join `k` stays, as the next obstacle moves up to its place. The joined table
            // keeps its entries in `obstacles_` and `ruled_`, so that the other numbers still fit,
            // but no column names it any more.
            for (size_t k = i + 1; k < obstacles.size();) {
                std::optional<CellGrid> joined;
                if (ruled_.contains(obstacles[k])) joined = JoinedBeside(ruled_[obstacles[i]], ruled_[obstacles[k]]);
                if (!joined) {
                    ++k;
                    continue;
                }
                giveBack(obstacles[k]);
                replace(obstacles[i], std::move(*joined));
                obstacles.erase(obstacles.begin() + static_cast<ptrdiff_t>(k));
            }
            if (part.words.empty()) continue;
            if (lines.empty()) lines = LinesOfWords(sheet_, part.words);
            std::optional<CellGrid> with = WithTextBeside(sheet_, ruled_[obstacles[i]], lines);
            if (with) replace(obstacles[i], std::move(*with));
        }
    }

    // In justified text a line that found no place to end stands out of its column.
    static bool AreFewTooLong(const std::vector<double>& ends, double side) {
        constexpr double kSame = 1;
        constexpr std::ptrdiff_t kLeast = 4;  // times as many
        // The ends have to be sorted. `most` is the largest group of ends within 1 of each other
        // that don't pass the side. With 8 lines ending at 500 and 2 at 520, 8 is four times 2 and
        // the side stays; with 3 at 520 it moves.
        const auto longer = std::ranges::upper_bound(ends, side);
        std::ptrdiff_t most = 0;
        for (auto end = ends.begin(); end != longer; ++end)
            most = std::max(most, std::upper_bound(end, longer, *end + kSame) - end);
        return most >= kLeast * (ends.end() - longer);
    }

    // A column that stands alone has the sides of all pages on this paper, unless its text reaches further.
    Span SidesOf(const ColumnPart& part, const std::vector<SheetLine>& lines, bool isAlone) const {
        if (!isAlone) return part.sides;
        constexpr double kNear = 3;
        constexpr size_t kFew = 2, kMany = 12;
        Span sides = measures_.sides;
        std::vector<double> starts, ends;
        for (const SheetLine& line : lines) {
            // Lines with gaps don't count, so a number set far out can't widen the page. The sides
            // only ever grow here, and without other lines they stay as they are.
            if (!line.tabs.empty()) continue;
            starts.push_back(line.left);
            ends.push_back(RightOfText(sheet_, line));
        }
        std::ranges::sort(starts);
        std::ranges::sort(ends);
        if (starts.empty()) return sides;
        // Among more than 12 lines, up to two that begin further left are let stand out. For a
        // side at 72, starts at 60, 61 and then 72 change nothing, as the third is beyond 69; with
        // three such lines the side moves to 60.
        const bool isOneOut = starts.size() > kMany && starts[kFew] > sides.left - kNear;
        if (starts[0] < sides.left - kNear && !isOneOut) sides.left = starts[0];
        if (ends.back() > sides.right + kNear && !AreFewTooLong(ends, sides.right + kNear)) sides.right = ends.back();
        return sides;
    }

    // The steps build on one another: tables are joined, footnotes and further tables take their
    // words, and only what is left is cut into lines, which are then parted by the blocks from top
    // to bottom.
    FlowColumn ArrangeColumn(ColumnPart part, bool isAlone) {
        FlowColumn column;
        JoinBeside(part);
        WordIndices words = part.words;
        std::vector<FlowBlock> blocks;
        for (const size_t i : part.obstacles) blocks.push_back(std::move(obstacles_[i]));
        std::vector<SheetLine> lines = LinesOfWords(sheet_, words);
        column.sides = SidesOf(part, lines, isAlone);
        // Read before TakeFootnotes, which takes the lines of notes away: the height of the notes
        // goes down to the last line of the whole column. The words are then made anew from the
        // lines, so that no table is found in the notes.
        const double lowest = lines.empty() ? 0 : lines.back().y;
        // Behind a picture of the page all is text.
        if (mayHaveNotes_ && sheet_.look == PageSheet::Look::Text)
            column.notes = TakeFootnotes(sheet_, lines, column.sides, measures_.bodySize, waitingMarks_);
        if (!column.notes.empty()) {
            column.notesHeight = lowest - column.notes[0].top;
            words = WordsOf(lines);
        }
        // Labels of a drawing stand below one another, too.
        if (isByLine_) {
            entries_.clear();
            std::ranges::copy_if(lines, std::back_inserter(entries_),
                                 [](const SheetLine& line) { return !line.tabs.empty(); });
            for (PlacedTable& table : FindTablesOfLines(sheet_, words))
                blocks.push_back(TableBlockOf(std::move(table), words));
        } else if (sheet_.look != PageSheet::Look::Tangled) {
            for (PlacedTable& table : FindPlainTables(sheet_, words, column.sides)) {
                if (const Rect* frame = FrameOf(table, words)) PutInFrame(table, *frame);
                blocks.push_back(TableBlockOf(std::move(table), words));
            }
        }
        // Blocks with the same top keep their order, so the obstacles go before tables found just
        // now. The lines are made again because those tables took words.
        std::ranges::stable_sort(blocks, {}, &FlowBlock::top);
        lines = LinesOfWords(sheet_, words);
        JoinPicturesBeside(sheet_, measures_, blocks, lines, column.sides);
        // This goes by the place of a block in `blocks`, so from here on nothing may be added
        // there, removed or sorted.
        std::vector<bool> haveTextBeside(blocks.size());
        const bool hasText =
            !lines.empty() || std::ranges::any_of(blocks, [](const FlowBlock& block) { return block.Table(); });
        for (size_t i = 0; i < blocks.size(); ++i) {
            const Rect box = BoxOf(blocks[i]);
            if (blocks[i].Table()) haveTextBeside[i] = EndLinesBeside(sheet_, box, lines, column.sides, 2);
            PictureBlock* const picture = blocks[i].Picture();
            if (!picture) continue;
            if (IsInMargin(blocks[i], lines, column.sides)) {
                PutOnPaper(sheet_, *picture);
                continue;
            }
            // What a box is for may stand before it.
            const bool isBox = PictureOf(sheet_, *picture)->isBox;
            picture->isBeside = EndLinesBeside(sheet_, box, lines, column.sides, isBox ? 1 : 2) ||
                                IsBesideTitle(box, lines, column.sides);
            haveTextBeside[i] = picture->isBeside;
            if (!picture->isBeside &&
                (IsBesideTable(blocks[i], blocks) || IsOutside(sheet_, measures_, blocks[i], hasText, column.sides)))
                PutOnPaper(sheet_, *picture);
        }
        // These ends have to be set before the loop below, which moves the lines into paragraphs.
        EndLinesInFrames(sheet_, lines);
        for (const WordIndices& text : sheet_.sideTexts) EndLinesBesideText(sheet_, text, lines);
        // `next` only rises, so each line is taken once, though it is moved out of `lines`.
        size_t next = 0;
        std::vector<FlowBlock> beside;
        for (FlowBlock& block : blocks) {
            // What is hung waits until all texts of the column are there, as it may belong to one
            // further down.
            if (block.IsHung()) {
                beside.push_back(std::move(block));
                continue;
            }
            std::vector<SheetLine> above;
            // A line slightly below the top of a block still goes before it. With body text of 12
            // and a picture from 100 to 160 the edge is 106; for a thin one from 100 to 104 it is
            // the middle, 102.
            double edge = std::min(block.top + 0.5 * measures_.bodySize, (block.top + block.bottom) / 2);
            // Without lines a table may reach up beside the line above it with the large letters of a title.
            if (const PlacedTable* const table = block.Table(); table && !table->grid->texts.empty())
                edge = std::max(edge, LinesOfWords(sheet_, table->words)[0].y - kAtOnePlace);
            for (; next < lines.size() && lines[next].y < edge; ++next) above.push_back(std::move(lines[next]));
            // A table beside a text stands behind the paragraph that it would part.
            const auto goesOn = [&](const SheetLine& line) {
                // A line goes on if it has nearly the same size and is less than 1.2 of the usual
                // distance away: with 14, up to 16.8. It also has to begin above the foot of the
                // block; behind that nothing has to be pulled ahead.
                constexpr double kFarther = 1.2;
                return !above.empty() && line.y < block.bottom && std::abs(line.size - above.back().size) < 0.5 &&
                       line.y - above.back().y < kFarther * sheet_.habits->pitches.Of(line.size);
            };
            while (haveTextBeside[static_cast<size_t>(&block - blocks.data())] && next < lines.size() &&
                   goesOn(lines[next]))
                above.push_back(std::move(lines[next++]));
            AddText(above, column);
            Place(block, column);
            column.blocks.push_back(std::move(block));
        }
        AddText({std::make_move_iterator(lines.begin() + static_cast<ptrdiff_t>(next)),
                 std::make_move_iterator(lines.end())},
                column);
        for (FlowBlock& block : beside) HangBeside(std::move(block), column, measures_.top);
        return column;
    }

    // When read by line, a paragraph of several lines that looks like a list is taken apart, and
    // each line becomes a paragraph. Elsewhere paragraphs stay as ParagraphsOf finds them.
    void AddText(const std::vector<SheetLine>& lines, FlowColumn& column) {
        if (lines.empty()) return;
        std::vector<PlacedParagraph> texts;
        std::vector<PlacedParagraph> found = ParagraphsOf(sheet_, lines, column.sides);
        // Lines with gaps and the last lines of paragraphs are what a list is recognised by. They
        // are gathered in a loop of their own, because the next one compares with all of them and
        // moves the paragraphs away.
        std::vector<SheetLine> ends = entries_;
        for (const PlacedParagraph& text : found) {
            if (isByLine_ && !text.words.empty()) ends.push_back(LinesOfWords(sheet_, text.words).back());
        }
        for (PlacedParagraph& text : found) {
            const std::vector<SheetLine> own = LinesOfWords(sheet_, text.words);
            const auto isEntry = [&](const SheetLine& line) { return IsWithinList(sheet_, line, ends); };
            // The last line isn't asked, as it is itself among `ends`. A paragraph with fewer than
            // two lines leaves first, which also keeps `own.end() - 1` valid when it has none.
            if (!isByLine_ || own.size() < 2 ||
                (!AreListed(sheet_, own) && std::none_of(own.begin(), own.end() - 1, isEntry))) {
                texts.push_back(std::move(text));
                continue;
            }
            for (const SheetLine& entry : own)
                std::ranges::move(ParagraphsOf(sheet_, {entry}, column.sides), std::back_inserter(texts));
        }
        ShadeTexts(sheet_, frames_, lines, column.sides, texts);
        for (PlacedParagraph& text : texts) column.blocks.push_back(TextBlockOf(std::move(text)));
    }

    // Each margin note is hung by itself, but all paragraphs of one text at the side in a single
    // call, so that they stay together.
    void AddBeside(std::vector<FlowBand>& bands) const {
        for (PlacedParagraph& note : MarginNotesOf(sheet_, sheet_.notes))
            HangOnPage({TextBlockOf(std::move(note))}, bands);
        for (const WordIndices& own : sheet_.sideTexts) {
            std::vector<FlowBlock> hung;
            for (PlacedParagraph& text : SideTextOf(sheet_, own, frames_)) hung.push_back(TextBlockOf(std::move(text)));
            HangOnPage(std::move(hung), bands);
        }
    }

    // Turns places on the page into places within the column, so it may be called only once for a
    // block.
    static void Place(FlowBlock& block, const FlowColumn& column) {
        constexpr double kSame = 4, kHair = 1;
        if (PlacedTable* table = block.Table()) table->block.start -= column.sides.left;
        if (!block.Picture()) return;
        PictureBlock& picture = *block.Picture();
        const double left = picture.start - column.sides.left;
        const double right = column.sides.right - picture.start - picture.width;
        // In a column from 72 to 522, a picture 150 wide that starts at 222 has 150 free on both
        // sides and is centred; at 372 it has 300 and 0 and goes to the end. One that fills the
        // column passes neither test, as `left` has to be above 4 or 12.
        if (std::abs(left - right) < kSame && left > kSame) picture.align = ParagraphBlock::Align::Center;
        if (std::abs(right) < kSame && left > 3 * kSame) picture.align = ParagraphBlock::Align::End;
        picture.start = picture.align == ParagraphBlock::Align::Start && std::abs(left) > kHair ? left : 0;
        // Negative only where the picture reaches more than 1 over the right side: by 20 it is
        // -20. Free space on the right is left out.
        picture.end = right < -kHair ? right : 0;
    }

    const PageSheet& sheet_;
    const DocumentMeasures& measures_;
    const std::vector<Span>& before_;
    const std::vector<std::u16string>& waitingMarks_;
    const bool mayHaveNotes_;
    // Parts and `ruled_` name blocks by their place here, so blocks are added at the end or
    // replaced, but never removed.
    std::vector<FlowBlock> obstacles_;
    std::map<size_t, CellGrid> ruled_;  // those of them that are tables with lines
    std::vector<Rect> frames_;          // around text
    const PartsByLine& byLine_;
    // Arrange sets this anew before each column of a band; ArrangeByLine sets it once for the
    // page.
    bool isByLine_ = false;           // the column that is arranged
    std::vector<SheetLine> entries_;  // its lines with gaps
};

}  // namespace

// Tries up to four times, each time with all parts read by line that turned out misplaced before.
// If even the undivided page has words that belong to no part alone, or the tries run out,
// ArrangeByLine has the last word; that one checks nothing and so always gives a result.
std::vector<FlowBand> ArrangePage(const PageSheet& sheet, const DocumentMeasures& measures,
                                  const std::vector<Span>& before, const std::vector<std::u16string>& waitingMarks,
                                  bool mayHaveNotes) {
    constexpr int kMostTries = 4;
    PartsByLine byLine;
    for (int tries = 0; tries < kMostTries; ++tries) {
        PartsByLine misplaced;
        std::vector<FlowBand> bands =
            PageArranger(sheet, measures, before, waitingMarks, mayHaveNotes, byLine).Arrange(misplaced);
        if (misplaced.IsEmpty()) return bands;
        if (misplaced.isPage && byLine.isPage) break;
        // Lines that go on in the other half of a page may do so in its columns.
        if (misplaced.isPage)
            byLine = {.isPage = true};
        else
            byLine.Add(misplaced);
    }
    // The arranger keeps references, and the empty list given here lives only until the end of
    // this statement. So the object mustn't be stored and used later.
    return PageArranger(sheet, measures, {}, waitingMarks, mayHaveNotes, byLine).ArrangeByLine();
}

// Goes straight to reading by line, without a try at columns, and leaves footnotes in the text.
std::vector<FlowBand> ArrangePageByLine(const PageSheet& sheet, const DocumentMeasures& measures) {
    return PageArranger(sheet, measures, {}, {}, false, {}).ArrangeByLine();
}

}  // namespace tavro
