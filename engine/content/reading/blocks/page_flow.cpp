#include "engine/content/reading/blocks/page_flow.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <utility>

#include "engine/content/reading/blocks/beside_tables.h"
#include "engine/content/reading/blocks/cell_tables.h"
#include "engine/content/reading/blocks/drawn_lines.h"
#include "engine/content/reading/blocks/known_tables.h"
#include "engine/content/reading/blocks/line_limits.h"
#include "engine/content/reading/blocks/margin_notes.h"
#include "engine/content/reading/blocks/middle_tables.h"
#include "engine/content/reading/blocks/page_columns.h"
#include "engine/content/reading/blocks/plain_tables.h"
#include "engine/content/reading/blocks/ruled_tables.h"
#include "engine/content/reading/blocks/shaded_texts.h"
#include "engine/content/reading/blocks/sheet_places.h"
#include "engine/content/reading/blocks/side_texts.h"
#include "engine/content/reading/blocks/table_rules.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

class PageArranger {
  public:
    PageArranger(const PageSheet& sheet, const DocumentMeasures& measures, const std::vector<TextColumn>& before,
                 const std::vector<std::u16string>& waitingMarks, bool mayHaveNotes)
        : sheet_(sheet),
          measures_(measures),
          before_(before),
          waitingMarks_(waitingMarks),
          mayHaveNotes_(mayHaveNotes) {}

    std::vector<FlowBand> Arrange() {
        WordIndices words(sheet_.words.size());
        std::iota(words.begin(), words.end(), 0u);
        if (sheet_.look != PageSheet::Look::Text) return ArrangeWhole(words);
        const auto beside =
            std::ranges::stable_partition(words, [&](uint32_t i) { return !sheet_.words[i].isInMargin; });
        WordIndices notes(beside.begin(), beside.end());
        words.erase(beside.begin(), beside.end());
        for (const uint32_t i : notes) {
            if (const int32_t text = sheet_.words[i].sideText) sideTexts_[text].push_back(i);
        }
        std::erase_if(notes, [&](uint32_t i) { return sheet_.words[i].sideText > 0; });
        for (size_t i = 0; i < sheet_.pictures.size(); ++i) AddPicture(static_cast<int32_t>(i));
        for (const TableGrid& frame : FindFrames(sheet_)) {
            if (frame.ys.size() == 2) frames_.push_back(frame.Box());
        }
        for (KnownTable& table : FindKnownTables(sheet_, words)) {
            AddTable(PlaceTable(sheet_, table, measures_.pitches), words);
            if (!table.tag) ruled_.emplace(obstacles_.size() - 1, std::move(table));
        }
        for (PlacedTable& table : FindFramedTables(sheet_, words, measures_.pitches)) AddTable(std::move(table), words);
        std::vector<FlowBand> bands;
        const double sidebar = FindSidebar(words);
        std::vector<PageBand> found = BandsOf(words, sidebar);
        if (AddWideTables(found, words)) found = BandsOf(words, sidebar);
        for (const PageBand& band : found) {
            FlowBand& flow = bands.emplace_back();
            flow.gap = band.gap;
            flow.beside = band.columns.size();
            flow.isParted = sidebar > 0;
            if (sidebar == 0 && &band == &found[0] && IsInFirstColumn(band)) {
                flow.beside = before_.size();
                flow.gap = std::max(before_[1].left - before_[0].right, before_[0].left - before_[1].right);
                ColumnPart part = band.columns[0];
                part.sides = before_[0];
                flow.columns.push_back(ArrangeColumn(part, false));
                continue;
            }
            for (const ColumnPart& part : band.columns)
                flow.columns.push_back(ArrangeColumn(part, band.columns.size() == 1 && sidebar == 0));
        }
        AddDrawnLines(sheet_, measures_.bodySize, bands);
        for (size_t i = 0; i < sheet_.grounds.size(); ++i) HangGround(static_cast<int32_t>(i), bands);
        AddBeside(notes, bands);
        return bands;
    }

    // Line by line, without tables, columns and notes.
    std::vector<FlowBand> ArrangeAsText() {
        isPlain_ = true;
        obstacles_.clear();
        ruled_.clear();
        for (size_t i = 0; i < sheet_.pictures.size(); ++i) AddPicture(static_cast<int32_t>(i));
        ColumnPart all{measures_.sides, WordIndices(sheet_.words.size()), std::vector<size_t>(obstacles_.size())};
        std::iota(all.words.begin(), all.words.end(), 0u);
        std::iota(all.obstacles.begin(), all.obstacles.end(), size_t{0});
        return {FlowBand{{ArrangeColumn(all, true)}}};
    }

  private:
    using Part = std::pair<WordIndices, std::vector<Rect>>;

    std::vector<PageBand> BandsOf(const WordIndices& words, double sidebar) const {
        std::vector<Rect> boxes;
        for (const FlowBlock& block : obstacles_) boxes.push_back(BoxOf(block));
        const std::vector<Rect> gaps = GapsBetweenTables();
        std::vector<PageBand> bands;
        for (const auto& [part, inside] : sidebar > 0 ? PartsAt(sidebar, words, boxes) : Halves(words, boxes)) {
            for (PageBand& band : FindBands(sheet_, part, inside, measures_.columnStarts, gaps))
                bands.push_back(std::move(band));
        }
        // What is simple on both sides stays side by side.
        if (sidebar > 0 && bands.size() == 2 && bands[0].columns.size() == 1 && bands[1].columns.size() == 1) {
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
        if (ruled_.size() > kMostTables) return gaps;
        for (const auto& [i, table] : ruled_) {
            for (const auto& [k, other] : ruled_) {
                const Rect left = BoxOf(obstacles_[i]), right = BoxOf(obstacles_[k]);
                const Rect gap{left.x1, std::max(left.y0, right.y0), right.x0, std::min(left.y1, right.y1)};
                if (gap.x1 > gap.x0 && gap.y1 > gap.y0 && !JoinedBeside(table.cells, other.cells)) gaps.push_back(gap);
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
            if (std::optional<PlacedTable> table = FindFramedTable(sheet_, words, box, measures_.pitches)) {
                AddTable(std::move(*table), words);
                hasFound = true;
            }
        }
        return hasFound;
    }

    // Obstacles keep their places; those of the other part are empty.
    std::vector<Part> PartsAt(double x, const WordIndices& words, const std::vector<Rect>& boxes) const {
        std::vector<Part> parts{{{}, boxes}, {{}, boxes}};
        for (const uint32_t i : words) parts[sheet_.words[i].left > x].first.push_back(i);
        for (size_t i = 0; i < boxes.size(); ++i) parts[boxes[i].x0 < x].second[i] = {};
        return parts;
    }

    // A coloured strip along one side, or one behind a line, as many a CV has: nothing in it goes on beside it. Where
    // it ends, or 0.
    double FindSidebar(const WordIndices& words) const {
        constexpr double kNarrowest = 0.15, kWidest = 0.45, kLeastHeight = 0.6, kEdge = 0.03;  // of the page
        constexpr std::ptrdiff_t kLeastWords = 10;
        const auto parts = [&](double x) {
            const double width = std::min(x, sheet_.width - x) / sheet_.width;
            const auto count = [&](auto test) {
                return std::ranges::count_if(words, [&](uint32_t i) { return test(sheet_.words[i]); });
            };
            const auto before = count([&](const SheetWord& word) { return word.right <= x; });
            const auto behind = count([&](const SheetWord& word) { return word.left >= x; });
            return width > kNarrowest && width < kWidest && std::min(before, behind) >= kLeastWords &&
                   before + behind == std::ssize(words);
        };
        for (const SheetArea& area : sheet_.areas) {
            const bool isAtStart = area.box.x0 < kEdge * sheet_.width;
            const bool isAtEnd = area.box.x1 > (1 - kEdge) * sheet_.width;
            if (area.color == kWhite || isAtStart == isAtEnd || area.box.Height() < kLeastHeight * sheet_.height)
                continue;
            const double x = isAtStart ? area.box.x1 : area.box.x0;
            if (parts(x)) return x;
        }
        const std::vector<double> lines = FindHighLines(sheet_, kLeastHeight * sheet_.height);
        return lines.size() == 1 && parts(lines[0]) && !AreLabels(words, lines[0]) ? lines[0] : 0;
    }

    // Whether most lines before a place stand on one with a line behind it, as names do before what is filled in.
    bool AreLabels(const WordIndices& words, double x) const {
        constexpr double kSameLine = 1.5;
        std::vector<double> before, behind;
        for (const uint32_t i : words) (sheet_.words[i].left < x ? before : behind).push_back(sheet_.words[i].y);
        std::ranges::sort(before);
        std::ranges::sort(behind);
        const auto areSame = [](double a, double b) { return std::abs(a - b) < kSameLine; };
        before.erase(std::unique(before.begin(), before.end(), areSame), before.end());
        const auto isBeside = [&](double y) {
            const auto found = std::ranges::lower_bound(behind, y - kSameLine);
            return found != behind.end() && *found < y + kSameLine;
        };
        return 2 * std::ranges::count_if(before, isBeside) > std::ssize(before);
    }

    // Two pages on one sheet are read one after the other.
    std::vector<Part> Halves(const WordIndices& words, const std::vector<Rect>& boxes) const {
        constexpr double kGap = 12;
        const double middle = sheet_.width / 2;
        const auto crosses = [&](double left, double right) { return left < middle + kGap && right > middle - kGap; };
        const bool isWhole =
            sheet_.width < 1.25 * sheet_.height ||
            std::ranges::any_of(words,
                                [&](uint32_t i) { return crosses(sheet_.words[i].left, sheet_.words[i].right); }) ||
            std::ranges::any_of(boxes, [&](const Rect& box) {
                return crosses(box.x0, box.x1) && box.Height() > 0.1 * sheet_.height;  // no bar over both
            });
        if (isWhole) return {{words, boxes}};
        std::vector<Part> halves = PartsAt(middle, words, boxes);
        constexpr size_t kLeastWords = 40;
        if (std::min(halves[0].first.size(), halves[1].first.size()) < kLeastWords) return {{words, boxes}};
        return halves;
    }

    // The page as a picture, and its words below that.
    std::vector<FlowBand> ArrangeWhole(const WordIndices& words) {
        AddPicture(0);
        FlowBand whole;
        whole.isWholePage = true;
        FlowColumn& column = whole.columns.emplace_back();
        column.sides = {kEdgeOfPicturePage, sheet_.width - kEdgeOfPicturePage};
        FlowBlock& block = column.blocks.emplace_back(std::move(obstacles_.at(0)));
        constexpr double kRoomForLine = 16;
        const double scale = std::max(std::min((sheet_.width - 2 * kEdgeOfPicturePage) / sheet_.width,
                                               (sheet_.height - 2 * kEdgeOfPicturePage - kRoomForLine) / sheet_.height),
                                      0.1);
        block.picture.width *= scale;
        block.picture.height *= scale;
        block.picture.start = 0;
        block.picture.isWholePage = true;
        if (words.empty()) return {whole};
        for (const PageBand& band : FindBands(sheet_, words, {}, {})) {
            for (const ColumnPart& part : band.columns) {
                for (FlowBlock& text : ArrangeColumn(part, band.columns.size() == 1).blocks)
                    column.blocks.push_back(std::move(text));
            }
        }
        if (sheet_.look == PageSheet::Look::Tangled) MakeRoomBelow(column);
        return {whole};
    }

    // The words of a slide are few: they are written small, and the picture leaves them their room on the page.
    void MakeRoomBelow(FlowColumn& column) const {
        constexpr double kLargest = 10, kLine = 1.25, kLeastPicture = 0.5;  // points, of the letters, and of the page
        const double width = column.sides.right - column.sides.left;
        PictureBlock& picture = column.blocks[0].picture;
        double height = kLine * kLargest;
        for (size_t i = 1; i < column.blocks.size(); ++i) {
            const FlowBlock& block = column.blocks[i];
            if (block.kind != FlowBlock::Kind::Text) return;
            size_t letters = 0;
            for (const BlockPiece& piece : block.text.block.pieces) letters += piece.text.size();
            constexpr double kLetter = 0.6;  // of its size
            height += kLine * kLargest * std::ceil(static_cast<double>(letters + 1) * kLetter * kLargest / width);
        }
        const double scale = (sheet_.height - 2 * kEdgeOfPicturePage - height) / picture.height;
        if (scale * picture.height < kLeastPicture * sheet_.height) return;
        if (scale < 1) {
            picture.width *= scale;
            picture.height *= scale;
        }
        for (size_t i = 1; i < column.blocks.size(); ++i) {
            FlowBlock& block = column.blocks[i];
            ParagraphBlock& text = block.text.block;
            for (BlockPiece& piece : text.pieces) piece.look.size = std::min(piece.look.size, kLargest);
            block.text.size = std::min(block.text.size, kLargest);
            text.pitch = std::min(text.pitch, kLine * kLargest);
            text.start = text.indent = text.end = 0;
            text.tabs.clear();
            text.align = ParagraphBlock::Align::Start;
            text.color = -1;
            // One below the other
            block.top = block.bottom = column.blocks[0].bottom;
        }
    }

    bool IsInFirstColumn(const PageBand& band) const {
        constexpr double kSame = 4;
        return band.columns.size() == 1 && before_.size() > 1 &&
               std::abs(band.columns[0].sides.left - before_[0].left) < kSame &&
               band.columns[0].sides.right < before_[0].right + kSame &&
               std::ranges::all_of(band.columns[0].obstacles,
                                   [&](size_t i) { return BoxOf(obstacles_[i]).x1 < before_[0].right + kSame; });
    }

    static Rect BoxOf(const FlowBlock& block) {
        if (block.kind == FlowBlock::Kind::Table) return block.table.box;
        return {block.picture.start, block.top, block.picture.start + block.picture.width, block.bottom};
    }

    void AddPicture(int32_t index) {
        const Rect& box = sheet_.pictures[static_cast<size_t>(index)].box;
        if (box.IsEmpty() || sheet_.pictures[static_cast<size_t>(index)].isWord) return;
        FlowBlock& block = obstacles_.emplace_back();
        block.kind = FlowBlock::Kind::Picture;
        block.picture.page = sheet_.page;
        block.picture.picture = index;
        block.pictureMark = sheet_.pictures[static_cast<size_t>(index)].mark;
        block.picture.width = box.Width();
        block.picture.height = box.Height();
        block.picture.start = box.x0;
        block.top = box.y0;
        block.bottom = box.y1;
    }

    // That has nothing else in it.
    const Rect* FrameOf(const PlacedTable& table, const WordIndices& words) const {
        const auto isOwn = [&](const Rect& frame) {
            return std::ranges::all_of(words, [&](uint32_t i) {
                return frame.Contains(MiddleOfWord(sheet_.words[i])) == (std::ranges::count(table.words, i) > 0);
            });
        };
        const auto frame = std::ranges::find_if(frames_, isOwn);
        return frame == frames_.end() ? nullptr : &*frame;
    }

    // And takes its words out of the others.
    FlowBlock TableBlockOf(PlacedTable table, WordIndices& words) {
        std::ranges::sort(table.words);
        std::erase_if(words, [&](uint32_t word) { return std::ranges::binary_search(table.words, word); });
        FlowBlock block;
        block.kind = FlowBlock::Kind::Table;
        block.top = table.box.y0;
        block.bottom = table.box.y1;
        block.table = std::move(table);
        return block;
    }
    FlowBlock TitledTableOf(PlacedTable table, WordIndices& words) {
        AddTitleBesideText(table, sheet_, words, measures_.pitches);
        return TableBlockOf(std::move(table), words);
    }
    void AddTable(PlacedTable table, WordIndices& words) {
        obstacles_.push_back(TitledTableOf(std::move(table), words));
    }

    // Tables side by side, and text beside them, become one.
    void JoinBeside(ColumnPart& part) {
        std::vector<size_t>& obstacles = part.obstacles;
        std::vector<SheetLine> lines;
        const auto giveBack = [&](size_t table) {
            const WordIndices& words = obstacles_[table].table.words;
            part.words.insert(part.words.end(), words.begin(), words.end());
            std::ranges::sort(part.words);
        };
        const auto replace = [&](size_t table, CellGrid cells) {
            giveBack(table);
            ruled_[table].cells = std::move(cells);
            obstacles_[table] = TitledTableOf(PlaceTable(sheet_, ruled_[table], measures_.pitches), part.words);
            lines.clear();
        };
        for (size_t i = 0; i < obstacles.size(); ++i) {
            if (!ruled_.contains(obstacles[i])) continue;
            for (size_t k = i + 1; k < obstacles.size();) {
                std::optional<CellGrid> joined;
                if (ruled_.contains(obstacles[k]))
                    joined = JoinedBeside(ruled_[obstacles[i]].cells, ruled_[obstacles[k]].cells);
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
            std::optional<CellGrid> with = WithTextBeside(sheet_, ruled_[obstacles[i]].cells, lines);
            if (with) replace(obstacles[i], std::move(*with));
        }
    }

    // In justified text a line that found no place to end stands out of its column.
    static bool AreFewTooLong(const std::vector<double>& ends, double side) {
        constexpr double kSame = 1;
        constexpr std::ptrdiff_t kLeast = 4;  // times as many
        const auto longer = std::ranges::upper_bound(ends, side);
        std::ptrdiff_t most = 0;
        for (auto end = ends.begin(); end != longer; ++end)
            most = std::max(most, std::upper_bound(end, longer, *end + kSame) - end);
        return most >= kLeast * (ends.end() - longer);
    }

    // Where there is one column, it is that of all pages on this paper, unless its text reaches further.
    TextColumn SidesOf(const ColumnPart& part, const std::vector<SheetLine>& lines, bool isAlone) const {
        if (!isAlone) return part.sides;
        constexpr double kNear = 3;
        constexpr size_t kFew = 2, kMany = 12;
        TextColumn sides = measures_.sides;
        std::vector<double> starts, ends;
        for (const SheetLine& line : lines) {
            if (!line.tabs.empty()) continue;
            starts.push_back(line.left);
            ends.push_back(RightOfText(sheet_, line));
        }
        std::ranges::sort(starts);
        std::ranges::sort(ends);
        if (starts.empty()) return sides;
        const bool isOneOut = starts.size() > kMany && starts[kFew] > sides.left - kNear;
        if (starts[0] < sides.left - kNear && !isOneOut) sides.left = starts[0];
        if (ends.back() > sides.right + kNear && !AreFewTooLong(ends, sides.right + kNear)) sides.right = ends.back();
        return sides;
    }

    FlowColumn ArrangeColumn(ColumnPart part, bool isAlone) {
        FlowColumn column;
        JoinBeside(part);
        WordIndices words = part.words;
        std::vector<FlowBlock> blocks;
        for (const size_t i : part.obstacles) blocks.push_back(std::move(obstacles_[i]));
        std::vector<SheetLine> lines = words.empty() ? std::vector<SheetLine>() : LinesOfWords(sheet_, words);
        column.sides = SidesOf(part, lines, isAlone);
        const double lowest = lines.empty() ? 0 : lines.back().y;
        if (!isPlain_ && mayHaveNotes_)
            column.notes = TakeFootnotes(sheet_, lines, column.sides, measures_.bodySize, waitingMarks_);
        if (!column.notes.empty()) {
            column.notesHeight = lowest - column.notes[0].top;
            words.clear();
            for (const SheetLine& line : lines) words.insert(words.end(), line.words.begin(), line.words.end());
            std::ranges::sort(words);
        }
        // Labels of a drawing stand below one another, too.
        if (sheet_.look != PageSheet::Look::Tangled && !isPlain_) {
            for (PlacedTable& table : FindMiddleTables(sheet_, words, measures_.pitches))
                blocks.push_back(TableBlockOf(std::move(table), words));
            for (PlacedTable& table : FindPlainTables(sheet_, words, column.sides, measures_.pitches)) {
                if (const Rect* frame = FrameOf(table, words)) PutInFrame(table, *frame);
                blocks.push_back(TableBlockOf(std::move(table), words));
            }
        }
        std::ranges::stable_sort(blocks, {}, &FlowBlock::top);

        if (!words.empty())
            lines = LinesOfWords(sheet_, words);
        else
            lines.clear();
        JoinPicturesBeside(blocks, lines, column.sides);
        std::vector<bool> haveTextBeside(blocks.size());
        for (FlowBlock& block : blocks) {
            if (block.kind == FlowBlock::Kind::Text) continue;
            // What a box is for may stand before it.
            const bool isBox = block.kind == FlowBlock::Kind::Picture &&
                               sheet_.pictures[static_cast<size_t>(block.picture.picture)].isBox;
            const bool isInMargin = IsInMargin(block, lines, column.sides);
            const bool isBeside =
                !isInMargin &&
                (EndLinesBeside(sheet_, BoxOf(block), lines, column.sides, isBox ? 1 : 2) ||
                 (block.kind == FlowBlock::Kind::Picture && IsBesideTitle(BoxOf(block), lines, column.sides)));
            haveTextBeside[static_cast<size_t>(&block - blocks.data())] = isBeside;
            block.picture.isBeside = isBeside && block.kind == FlowBlock::Kind::Picture;
            if (isInMargin || (!isBeside && (IsBesideTable(block, blocks) || IsOutside(block, lines, column.sides))))
                PutOnPaper(block.picture);
        }
        EndLinesInFrames(sheet_, lines);
        for (const auto& [index, text] : sideTexts_) EndLinesBesideText(sheet_, text, lines);
        size_t next = 0;
        std::vector<FlowBlock> beside;
        for (FlowBlock& block : blocks) {
            if (block.picture.isBeside) {
                beside.push_back(std::move(block));
                continue;
            }
            std::vector<SheetLine> above;
            const double edge = std::min(block.top + 0.5 * measures_.bodySize, (block.top + block.bottom) / 2);
            for (; next < lines.size() && lines[next].y < edge; ++next) above.push_back(std::move(lines[next]));
            // A table beside a text stands behind the paragraph that it would part.
            const auto goesOn = [&](const SheetLine& line) {
                constexpr double kFarther = 1.2;
                return !above.empty() && line.y < block.bottom && std::abs(line.size - above.back().size) < 0.5 &&
                       line.y - above.back().y < kFarther * measures_.pitches.Of(line.size);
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
        for (FlowBlock& block : beside) Hang(std::move(block), column);
        return column;
    }

    // Pictures that stand beside each other, without text between them, are one line of a text.
    void JoinPicturesBeside(std::vector<FlowBlock>& blocks, const std::vector<SheetLine>& lines,
                            const TextColumn& sides) const {
        constexpr double kTouch = 3;
        const auto isPicture = [&](const FlowBlock& block) {
            return block.kind == FlowBlock::Kind::Picture && !IsBesideTable(block, blocks) &&
                   !sheet_.pictures[static_cast<size_t>(block.picture.picture)].isBox;
        };
        const auto isBeside = [&](const FlowBlock& a, const FlowBlock& b) {
            const double shared = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
            return 2 * shared > std::min(a.bottom - a.top, b.bottom - b.top) &&
                   (BoxOf(a).x1 < BoxOf(b).x0 + kTouch || BoxOf(b).x1 < BoxOf(a).x0 + kTouch);
        };
        for (size_t first = 0; first < blocks.size(); ++first) {
            if (!isPicture(blocks[first])) continue;
            std::vector<size_t> row{first};
            double top = blocks[first].top, bottom = blocks[first].bottom;
            for (size_t i = first + 1; i < blocks.size(); ++i) {
                if (!isPicture(blocks[i]) ||
                    !std::ranges::all_of(row, [&](size_t one) { return isBeside(blocks[one], blocks[i]); }))
                    continue;
                row.push_back(i);
                top = std::min(top, blocks[i].top);
                bottom = std::max(bottom, blocks[i].bottom);
            }
            if (row.size() < 2 || std::ranges::any_of(lines, [&](const SheetLine& line) {
                    return line.y > top && line.y - line.size / 2 < bottom;
                }))
                continue;
            std::ranges::sort(row, {}, [&](size_t one) { return blocks[one].picture.start; });
            blocks[first] = LineOfPictures(blocks, row, top, bottom, sides);
            std::ranges::sort(row);
            for (size_t i = row.size(); i-- > 1;) blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(row[i]));
        }
    }
    FlowBlock LineOfPictures(const std::vector<FlowBlock>& blocks, const std::vector<size_t>& row, double top,
                             double bottom, const TextColumn& sides) const {
        constexpr double kBelow = 0.25, kGap = 1.5;  // the first one of the size of letters
        FlowBlock line;
        PlacedParagraph& text = line.text;
        text.size = measures_.bodySize;
        text.lines = 1;
        text.top = text.bottom = bottom - kBelow * text.size;
        text.first.above = text.top - top;
        text.last.below = bottom - text.bottom;
        text.block.pitch = measures_.pitches.Of(text.size);
        text.block.readsLeft = sheet_.isMirrored;
        BlockLook look;
        look.size = text.size;
        double end = sides.left;
        for (const size_t i : row) {
            const PictureBlock& picture = blocks[i].picture;
            if (i == row.front()) {
                text.block.start = picture.start - sides.left;
            } else if (picture.start - end > kGap) {
                text.block.tabs.push_back({picture.start - sides.left});
                text.block.pieces.push_back({u"\t", look});
            }
            text.block.pieces.push_back({.text = std::u16string(1, kPictureSign),
                                         .look = look,
                                         .picture = {picture.page, picture.picture, picture.width, picture.height,
                                                     blocks[i].bottom - text.bottom, blocks[i].pictureMark}});
            end = picture.start + picture.width;
        }
        text.block.end = std::min(sides.right - end, 0.0);
        line.top = top;
        line.bottom = bottom;
        return line;
    }

    // Or in it, where text has become a cell.
    static bool IsBesideTable(const FlowBlock& picture, const std::vector<FlowBlock>& blocks) {
        if (picture.kind != FlowBlock::Kind::Picture) return false;
        const Rect box = BoxOf(picture);
        return std::ranges::any_of(blocks, [&](const FlowBlock& block) {
            const double shared = std::min(block.bottom, box.y1) - std::max(block.top, box.y0);
            return block.kind == FlowBlock::Kind::Table && 2 * shared > box.Height();
        });
    }

    // As the logo above a letter's sender, who stands beside the text, and bands along the paper's edges.
    bool IsOutside(const FlowBlock& picture, const std::vector<SheetLine>& lines, const TextColumn& sides) const {
        constexpr double kTouch = 3, kAbove = 12, kEdge = 12;
        const Rect box = BoxOf(picture);
        return picture.kind == FlowBlock::Kind::Picture &&
               (box.x0 > sides.right - kTouch || box.x1 < sides.left + kTouch ||
                (!lines.empty() && (box.y0 < measures_.top - kAbove || box.y1 > sheet_.height - kEdge)));
    }

    // Words that run up there, say. Text that goes around it would lose room that it had.
    static bool IsInMargin(const FlowBlock& picture, const std::vector<SheetLine>& lines, const TextColumn& sides) {
        const Rect box = BoxOf(picture);
        const double middle = (box.x0 + box.x1) / 2;
        return picture.kind == FlowBlock::Kind::Picture && (middle > sides.right || middle < sides.left) &&
               std::ranges::none_of(lines,
                                    [&](const SheetLine& line) { return line.right > box.x0 && line.left < box.x1; });
    }

    // No word processor lets a table run beside a picture that hangs on a text.
    void PutOnPaper(PictureBlock& picture) const {
        picture.isBeside = picture.isOnPaper = true;
        const Rect& box = sheet_.pictures[static_cast<size_t>(picture.picture)].box;
        picture.start = sheet_.isMirrored ? sheet_.width - box.x1 : box.x0;
        picture.offset = box.y0;
    }

    // On the text that stands on it, or else near it. What lies on the whole page hangs on its second text, as the
    // first one may go on from the page before.
    void HangGround(int32_t index, std::vector<FlowBand>& bands) const {
        const SheetGround& ground = sheet_.grounds[static_cast<size_t>(index)];
        BlockGround hung{sheet_.page,
                         index,
                         ground.watermark,
                         ground.frame,
                         ground.box.Width(),
                         ground.box.Height(),
                         ground.box.x0,
                         ground.box.y0,
                         ground.isPage || ground.isDrawnMark || !ground.IsPicture()};
        if (hung.isOnPaper && sheet_.isMirrored) {
            hung.start = sheet_.width - ground.box.x1;
            hung.watermark.angle = 180 - hung.watermark.angle;
        }
        ParagraphBlock* target = nullptr;
        double nearest = HUGE_VAL;
        size_t count = 0;
        for (FlowBand& band : bands) {
            for (FlowColumn& column : band.columns) {
                for (FlowBlock& block : column.blocks) {
                    if (block.kind != FlowBlock::Kind::Text || block.text.block.margin) continue;
                    const double aside =
                        std::max({0.0, column.sides.left - ground.box.x1, ground.box.x0 - column.sides.right});
                    const double distance = std::max({0.0, block.top - ground.box.y1, ground.box.y0 - block.bottom});
                    const double own = hung.isOnPaper ? (count++ == 1 ? 0 : 1) : aside + distance;
                    if (own >= nearest) continue;
                    nearest = own;
                    target = &block.text.block;
                    if (hung.isOnPaper) continue;
                    hung.start = ground.box.x0 - column.sides.left;
                    hung.offset = ground.box.y0 - block.top;
                }
            }
        }
        if (target) target->grounds.push_back(std::move(hung));
    }

    // Before the text that runs beside it.
    void Hang(FlowBlock block, FlowColumn& column) const {
        if (block.picture.isOnPaper) {
            // On the nearest text. A first one of several lines may go on from the page before.
            const auto distanceTo = [&](const FlowBlock& other) {
                constexpr double kFar = 1e5;
                const bool mayGoOn = &other == &column.blocks.front() && other.text.lines > 1;
                return other.kind == FlowBlock::Kind::Text ? std::abs(other.top - block.top) + (mayGoOn ? kFar : 0)
                                                           : HUGE_VAL;
            };
            auto text = std::ranges::min_element(column.blocks, {}, distanceTo);
            // Among tables it hangs behind the first one: the last may end on the next page.
            if (text != column.blocks.end() && text->kind != FlowBlock::Kind::Text) text = column.blocks.begin() + 1;
            block.bottom = block.top =
                text == column.blocks.begin() ? std::max(block.top, measures_.top) : std::prev(text)->bottom;
            column.blocks.insert(text, std::move(block));
            return;
        }
        constexpr double kLeast = 0.5;  // of the size of letters: the line above may reach down to it
        // Another picture may stand beside it, too.
        auto place = std::ranges::find_if(column.blocks, [&](const FlowBlock& other) {
            return other.kind != FlowBlock::Kind::Table && !other.picture.isBeside &&
                   other.bottom > block.top + kLeast * other.text.size;
        });
        if (place == column.blocks.end()) return column.blocks.push_back(std::move(block));
        // It counts from where the text above ends: the room between is that paragraph's.
        const double top = place == column.blocks.begin() ? std::min(place->top, block.top) : std::prev(place)->bottom;
        block.picture.start -= column.sides.left;
        block.picture.offset = std::max(block.top - top, 0.0);
        block.bottom = block.top = top;
        column.blocks.insert(place, std::move(block));
    }

    static FlowBlock TextBlockOf(PlacedParagraph paragraph) {
        FlowBlock block;
        block.top = paragraph.top - paragraph.first.above;
        block.bottom = paragraph.bottom + paragraph.last.below;
        block.text = std::move(paragraph);
        return block;
    }
    void AddText(const std::vector<SheetLine>& lines, FlowColumn& column) {
        if (lines.empty()) return;
        std::vector<PlacedParagraph> texts = ParagraphsOf(sheet_, lines, column.sides, measures_.pitches);
        ShadeTexts(sheet_, frames_, lines, column.sides, texts);
        for (PlacedParagraph& text : texts) column.blocks.push_back(TextBlockOf(std::move(text)));
    }

    void AddBeside(const WordIndices& words, std::vector<FlowBand>& bands) const {
        for (PlacedParagraph& note : MarginNotesOf(sheet_, words, measures_.pitches)) AddNote(std::move(note), bands);
        for (const auto& [index, own] : sideTexts_)
            HangOnPaper(SideTextOf(sheet_, own, measures_.pitches, frames_), bands);
    }

    // In front of the nearest text that can't go on from the page before.
    static void HangOnPaper(std::vector<PlacedParagraph> text, std::vector<FlowBand>& bands) {
        FlowPlace place = NearestPlace(bands, [&](const FlowColumn& column, size_t i, bool isFirst) {
            constexpr double kFar = 1e5;
            const FlowBlock& block = column.blocks[i];
            if (block.kind != FlowBlock::Kind::Text || block.text.block.margin) return HUGE_VAL;
            return std::abs(block.top - text[0].top) + (isFirst ? kFar : 0);
        });
        if (!place.blocks) {
            if (bands.empty()) bands.emplace_back().columns.emplace_back();
            place.blocks = &bands.back().columns.back().blocks;
            place.index = place.blocks->size();
        }
        const double top = place.Top();
        for (PlacedParagraph& one : text) {
            FlowBlock block;
            block.top = block.bottom = top;
            block.text = std::move(one);
            place.blocks->insert(place.blocks->begin() + static_cast<ptrdiff_t>(place.index++), std::move(block));
        }
    }

    // A note hangs on the text beside it. The first and the last text of a column may go on elsewhere, so that nothing
    // comes between.
    static void AddNote(PlacedParagraph note, std::vector<FlowBand>& bands) {
        FlowBlock block = TextBlockOf(std::move(note));
        std::vector<FlowBlock>* blocks = nullptr;
        for (FlowBand& band : bands) {
            for (FlowColumn& column : band.columns) {
                if (!blocks || (!column.blocks.empty() && column.blocks.front().top < block.top))
                    blocks = &column.blocks;
            }
        }
        if (!blocks) blocks = &bands.emplace_back(FlowBand{{FlowColumn{}}}).columns[0].blocks;
        const auto isText = [](const FlowBlock& one) {
            return one.kind == FlowBlock::Kind::Text && !one.text.block.margin;
        };
        const auto last = std::find_if(blocks->rbegin(), blocks->rend(), isText);
        if (last == blocks->rend()) return blocks->push_back(std::move(block));
        const auto end = std::prev(last.base());
        auto place = std::find_if(blocks->begin(), end,
                                  [&](const FlowBlock& other) { return isText(other) && other.bottom > block.top; });
        if (place == blocks->begin() && place != end) place = std::find_if(std::next(place), end, isText);
        while (IsWithinFrame(*blocks, static_cast<size_t>(place - blocks->begin()))) --place;
        // The room above that text is its own, as with pictures.
        const double top = place == blocks->begin() ? place->top : std::prev(place)->bottom;
        block.text.block.margin->offset = block.top - top;
        block.top = block.bottom = top;
        blocks->insert(place, std::move(block));
    }

    static void Place(FlowBlock& block, const FlowColumn& column) {
        constexpr double kSame = 4, kHair = 1;
        if (block.kind == FlowBlock::Kind::Text) return;
        if (block.kind == FlowBlock::Kind::Table) {
            block.table.block.start -= column.sides.left;
            return;
        }
        PictureBlock& picture = block.picture;
        const double left = picture.start - column.sides.left;
        const double right = column.sides.right - picture.start - picture.width;
        if (std::abs(left - right) < kSame && left > kSame) picture.align = ParagraphBlock::Align::Center;
        if (std::abs(right) < kSame && left > 3 * kSame) picture.align = ParagraphBlock::Align::End;
        picture.start = picture.align == ParagraphBlock::Align::Start && std::abs(left) > kHair ? left : 0;
        picture.end = right < -kHair ? right : 0;
    }

    const PageSheet& sheet_;
    const DocumentMeasures& measures_;
    const std::vector<TextColumn>& before_;
    const std::vector<std::u16string>& waitingMarks_;
    const bool mayHaveNotes_;
    std::vector<FlowBlock> obstacles_;
    std::map<size_t, KnownTable> ruled_;  // those of them that are tables with lines
    std::vector<Rect> frames_;            // around text
    std::map<int32_t, WordIndices> sideTexts_;
    bool isPlain_ = false;
};

// The same for all texts with the same letters and digits, in whatever order.
class LetterSum {
  public:
    void Add(std::u16string_view text) {
        for (const char16_t unit : text) {
            if (!base::IsLetterOrDigit(unit)) continue;
            uint64_t mixed = (unit + 1) * 0x9E3779B97F4A7C15;
            mixed = (mixed ^ (mixed >> 29)) * 0xBF58476D1CE4E5B9;
            sum_ += mixed ^ (mixed >> 32);
        }
    }
    void Add(const std::vector<BlockPiece>& pieces) {
        for (const BlockPiece& piece : pieces) Add(piece.text);
    }
    void Add(const ParagraphBlock& text) {
        Add(text.mark);
        Add(text.pieces);
    }
    friend bool operator==(const LetterSum&, const LetterSum&) = default;

  private:
    uint64_t sum_ = 0;
};

bool SaysAll(const std::vector<FlowBand>& bands, const PageSheet& sheet) {
    LetterSum sum, own;
    for (uint32_t i = 0; i < sheet.words.size(); ++i) own.Add(TextOfWord(sheet, i));
    for (const FlowBand& band : bands) {
        for (const FlowColumn& column : band.columns) {
            for (const FoundNote& note : column.notes) {
                sum.Add(note.mark);
                sum.Add(note.pieces);
            }
            for (const FlowBlock& block : column.blocks) {
                sum.Add(block.text.block);
                ForEachParagraphOf(block.table.block, [&](const ParagraphBlock& text) { sum.Add(text); });
            }
        }
    }
    return sum == own;
}

}  // namespace

double FlowPlace::Top() const {
    if (index > 0) return (*blocks)[index - 1].bottom;
    return blocks->empty() ? 0 : (*blocks)[0].top;
}

FlowPlace NearestPlace(std::vector<FlowBand>& bands,
                       const std::function<double(const FlowColumn&, size_t, bool)>& distance) {
    FlowPlace place;
    double nearest = HUGE_VAL;
    for (FlowBand& band : bands) {
        for (FlowColumn& column : band.columns) {
            for (size_t i = 0; i < column.blocks.size(); ++i) {
                if (IsWithinFrame(column.blocks, i)) continue;
                const double own = distance(column, i, &band == &bands[0] && i == 0);
                if (own >= nearest) continue;
                nearest = own;
                place = {&column.blocks, i};
            }
        }
    }
    return place;
}

bool IsWithinFrame(const std::vector<FlowBlock>& blocks, size_t i) {
    const int32_t frame = blocks[i].text.block.frame;
    return i > 0 && frame > 0 && blocks[i - 1].text.block.frame == frame;
}

std::vector<FlowBand> ArrangePage(const PageSheet& sheet, const DocumentMeasures& measures,
                                  const std::vector<TextColumn>& before,
                                  const std::vector<std::u16string>& waitingMarks, bool mayHaveNotes) {
    PageArranger arranger(sheet, measures, before, waitingMarks, mayHaveNotes);
    std::vector<FlowBand> bands = arranger.Arrange();
    // Tables, columns and notes are a guess. Where one has lost or doubled a word, the page stays text.
    if (!SaysAll(bands, sheet)) bands = arranger.ArrangeAsText();
    return bands;
}

}  // namespace tavro
