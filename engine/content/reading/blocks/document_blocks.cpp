#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <tuple>
#include <utility>

#include "engine/api/page_blocks.h"
#include "engine/content/reading/blocks/headings.h"
#include "engine/content/reading/blocks/line_numbers.h"
#include "engine/content/reading/blocks/linked_places.h"
#include "engine/content/reading/blocks/lists.h"
#include "engine/content/reading/blocks/margin_notes.h"
#include "engine/content/reading/blocks/page_flow.h"
#include "engine/content/reading/blocks/running_heads.h"
#include "engine/content/reading/blocks/sheet_tags.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

class DocumentArranger {
  public:
    DocumentArranger(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags)
        : sheets_(std::move(sheets)), tags_(tags) {}

    DocumentBlocks Arrange() {
        ApplyTags(sheets_, tags_);
        TakeLineNumbers(sheets_, document_);
        Measure();
        heads_ = TakeRunningHeads(sheets_, measures_.pitches, document_);
        for (PageSheet& sheet : sheets_) FindMarginNotes(sheet);
        MeasureSides();
        for (PageSheet& sheet : sheets_) {
            std::vector<FlowBand> bands = ArrangePage(sheet, measures_, columns_, waitingMarks_);
            if (!bands.empty() && bands.back().columns.size() > 1) {
                columns_.clear();
                for (const FlowColumn& column : bands.back().columns) columns_.push_back(column.sides);
            } else if (bands.empty() || bands.back().beside == 1) {
                columns_.clear();
            }
            std::vector<std::u16string> waiting = WaitingMarksOf(bands);
            AddPage(sheet, std::move(bands));
            for (SheetComment& comment : sheet.comments) comments_.emplace_back(sheet.page, std::move(comment));
            ++page_;
            waitingMarks_ = std::move(waiting);
            sheet = {};
        }
        Close();
        SetHeads();
        FindBody();
        FindHeadings(document_);
        SetRoomOfTops();
        SetAlignOfShortTexts();
        CountLists(document_);
        places_.Link(document_);
        for (auto& [page, comment] : comments_) places_.Hang(document_, page, std::move(comment));
        return std::move(document_);
    }

  private:
    static std::vector<std::u16string> WaitingMarksOf(const std::vector<FlowBand>& bands) {
        std::vector<std::u16string> marks;
        std::vector<std::u16string> known;
        for (const FlowBand& band : bands) {
            for (const FlowColumn& column : band.columns) {
                for (const FoundNote& note : column.notes) known.push_back(note.mark);
                for (const FlowBlock& block : column.blocks) {
                    for (std::u16string& mark : MarksWithoutNote(block.text.block.pieces))
                        marks.push_back(std::move(mark));
                }
            }
        }
        std::erase_if(marks, [&](const std::u16string& mark) { return std::ranges::count(known, mark) > 0; });
        return marks;
    }

    void Measure() {
        std::map<double, double> sizes;
        const size_t step = std::max<size_t>(sheets_.size() / 300, 1);
        for (size_t i = 0; i < sheets_.size(); i += step) {
            WordIndices words(sheets_[i].words.size());
            std::iota(words.begin(), words.end(), 0u);
            if (words.empty()) continue;
            measures_.pitches.Add(LinesOfWords(sheets_[i], std::move(words)));
            for (const SheetWord& word : sheets_[i].words)
                sizes[std::round(word.size * 2) / 2] += word.end - word.start;
        }
        measures_.pitches.Finish();
        if (!sizes.empty())
            measures_.bodySize =
                std::ranges::max_element(sizes, {}, [](const auto& entry) { return entry.second; })->first;
    }

    // Texts, tables and pictures that a few pages have in their margins don't count.
    void MeasureSides() {
        if (!sheets_.empty()) measures_.width = sheets_[0].width;
        std::vector<double> lefts, rights, tops, bottoms;
        std::vector<TextColumn> rows;  // of tables, which may be wider than the text, and of columns
        for (const PageSheet& sheet : sheets_) {
            if (sheet.words.empty() || std::abs(sheet.width - sheets_[0].width) > 1) continue;
            if (sheet.look != PageSheet::Look::Text) continue;
            WordIndices words(sheet.words.size());
            std::iota(words.begin(), words.end(), 0u);
            std::erase_if(words, [&](uint32_t i) { return sheet.words[i].isInMargin; });
            const std::vector<SheetLine> lines = LinesOfWords(sheet, std::move(words));
            for (const SheetLine& line : lines) {
                if (!line.tabs.empty()) {
                    rows.push_back({line.left, line.right});
                    continue;
                }
                lefts.push_back(line.left);
                rights.push_back(line.right);
            }
            double top = lines.front().y - 0.9 * lines.front().size, bottom = lines.back().y + 0.25 * lines.back().size;
            for (const SheetPicture& picture : sheet.pictures) {
                if (picture.box.IsEmpty()) continue;
                top = std::min(top, picture.box.y0);
                bottom = std::max(bottom, picture.box.y1);
            }
            tops.push_back(top);
            bottoms.push_back(bottom);
        }
        if (rows.size() > lefts.size()) {
            for (const TextColumn& row : rows) {
                lefts.push_back(row.left);
                rights.push_back(row.right);
            }
        }
        if (lefts.empty()) {
            const double width = sheets_.empty() ? 612 : sheets_[0].width,
                         height = sheets_.empty() ? 792 : sheets_[0].height;
            constexpr double kNarrow = 24;
            measures_.sides = {kNarrow, width - kNarrow};
            measures_.top = kNarrow;
            measures_.bottom = height - kNarrow;
            return;
        }
        const auto at = [](std::vector<double>& values, double part) {
            const auto place = values.begin() + static_cast<ptrdiff_t>(part * static_cast<double>(values.size() - 1));
            std::nth_element(values.begin(), place, values.end());
            return *place;
        };
        measures_.sides = {at(lefts, lefts.size() > 100 ? 0.01 : 0), at(rights, rights.size() > 100 ? 0.99 : 1)};
        // Short lines don't tell how far the text may go. Most papers have the same margin at both sides.
        constexpr double kLongestWord = 3, kShort = 15;  // of the size of letters
        const auto reaching = std::ranges::count_if(
            rights, [&](double right) { return right > measures_.sides.right - kLongestWord * measures_.bodySize; });
        const double opposite = sheets_[0].width - measures_.sides.left;
        const bool areShort =
            reaching < 3 || measures_.sides.right - measures_.sides.left < kShort * measures_.bodySize;
        // Uneven lines hardly ever reach their side.
        constexpr double kHair = 0.5;
        const double missing = opposite - measures_.sides.right;
        if (missing > 0 &&
            (missing < measures_.bodySize / 2 || (areShort && missing > kLongestWord * measures_.bodySize)))
            measures_.sides.right = opposite;
        else
            measures_.sides.right += kHair;
        const double middle = at(tops, 0.5);
        const auto same =
            std::ranges::count_if(tops, [&](double top) { return std::abs(top - middle) < 0.3 * measures_.bodySize; });
        if (tops.size() > 3 && 2 * same > std::ssize(tops)) usualTop_ = middle;
        measures_.top = at(tops, tops.size() > 10 ? 0.1 : 0);
        measures_.bottom = at(bottoms, bottoms.size() > 10 ? 0.95 : 1);
        // When hardly a page is full, the longest one must not flow over for a hair.
        constexpr double kLine = 15, kRoom = 12;
        const auto full =
            std::ranges::count_if(bottoms, [&](double bottom) { return bottom > measures_.bottom - kLine; });
        if (full < 2 && bottoms.size() > 1) measures_.bottom += kRoom;
    }

    // ---- Sections

    int32_t HeadsOf(size_t page) const { return page < heads_.texts.size() ? heads_.texts[page] : -1; }
    bool AreRoman(int32_t heads) const {
        return heads >= 0 && document_.chapterHeads[static_cast<size_t>(heads)].hasRomanNumbers;
    }
    // Facing pages may have heads of their own: then these are two sides.
    size_t SideOf(size_t page) const {
        const int64_t first = AreRoman(HeadsOf(page)) ? 1 : heads_.firstNumber;
        return heads_.areEvenOthers && (static_cast<int64_t>(page) + first) % 2 == 0;
    }
    // What most pages of a side have, from the second one of a chapter on; -1 for none.
    int32_t UsualHeads(size_t first, size_t end, size_t side) const {
        std::map<int32_t, size_t> counts;
        for (size_t page = first + 1; page < end; ++page) {
            if (HeadsOf(page) >= 0 && SideOf(page) == side) ++counts[HeadsOf(page)];
        }
        if (counts.empty()) return SideOf(first) == side ? HeadsOf(first) : -1;
        return std::ranges::max_element(counts, {}, [](const auto& entry) { return entry.second; })->first;
    }

    // As in a dictionary, where even the usual ones are true for a few pages.
    bool ChangeWithThePage(size_t first, size_t end, size_t side, int32_t usual) const {
        constexpr size_t kLeastPages = 8;
        size_t same = 0, all = 0;
        for (size_t page = first + 1; page < end; ++page) {
            if (HeadsOf(page) < 0 || SideOf(page) != side) continue;
            same += HeadsOf(page) == usual;
            ++all;
        }
        return all >= kLeastPages && 4 * same < all;
    }
    int32_t NumberAloneOf(int32_t heads) {
        RunningText text = document_.chapterHeads[static_cast<size_t>(heads)];
        for (std::vector<ParagraphBlock>* rows : {&text.head, &text.foot}) {
            for (ParagraphBlock& row : *rows) {
                for (BlockPiece& piece : row.pieces) {
                    if (piece.field == BlockPiece::Field::None)
                        std::erase_if(piece.text, [](char16_t unit) { return unit != u'\t'; });
                }
                std::erase_if(row.pieces, [](const BlockPiece& piece) { return piece.text.empty(); });
            }
        }
        document_.chapterHeads.push_back(std::move(text));
        return static_cast<int32_t>(document_.chapterHeads.size()) - 1;
    }

    // Whether a page begins a chapter with heads of its own. Where they change in the middle of a text, it stays whole.
    bool HasNewHeads(const std::vector<FlowBand>& bands) const {
        if (heads_.texts.empty() || bands.empty() || bands[0].columns.empty() || bands[0].columns[0].blocks.empty())
            return false;
        if (chapters_.empty()) return true;
        constexpr size_t kFarthest = 20;
        const size_t first = std::max(chapters_.back().page, page_ - std::min(page_, kFarthest));
        const auto isOther = [&](size_t page) {
            const int32_t now = UsualHeads(first, page_, SideOf(page)), own = HeadsOf(page);
            return now >= 0 && own != now && (own >= 0 || page == page_);
        };
        const bool areOthers = isOther(page_) || isOther(page_ + 1) || (heads_.areEvenOthers && isOther(page_ + 2));
        if (!areOthers) return false;
        const int32_t own = HeadsOf(page_);
        return BeginsPage(bands[0].columns[0], 0) || (own >= 0 && AreRoman(own) != AreRoman(HeadsOf(page_ - 1)));
    }

    void SetHeads() {
        bool wereRoman = false;
        for (size_t i = 0; i < chapters_.size(); ++i) {
            const bool isLast = i + 1 == chapters_.size();
            const size_t first = chapters_[i].page, end = isLast ? heads_.texts.size() : chapters_[i + 1].page;
            int32_t sides[] = {UsualHeads(first, end, 0), UsualHeads(first, end, 1)};
            for (const size_t side : {0u, 1u}) {
                if (ChangeWithThePage(first, end, side, sides[side])) sides[side] = NumberAloneOf(sides[side]);
            }
            DocumentSection& section = document_.sections[chapters_[i].section];
            section.hasNewHeads = true;
            section.headsOnFirst = HeadsOf(first);
            section.heads = sides[0] < 0 ? sides[1] : sides[0];
            section.headsOnEven = sides[1] < 0 ? sides[0] : sides[1];
            section.isFirstOther = section.headsOnFirst != (SideOf(first) ? section.headsOnEven : section.heads);
            const bool areRoman = AreRoman(section.heads);
            const auto page = static_cast<int32_t>(first);
            if (i == 0 || areRoman != wereRoman) section.firstNumber = areRoman ? page + 1 : page + heads_.firstNumber;
            section.firstNumber = std::max(section.firstNumber, 0);
            wereRoman = areRoman;
            const size_t next = isLast ? document_.sections.size() : chapters_[i + 1].section;
            for (size_t k = chapters_[i].section + 1; k < next; ++k) document_.sections[k].heads = section.heads;
        }
    }

    DocumentSection& SectionFor(const PageSheet& sheet, size_t columns, const FlowBand& band, bool hasNewHeads,
                                bool beginsPage) {
        const auto isSameSize = [&](const DocumentSection& section) {
            return std::abs(section.width - sheet.width) < 1 && std::abs(section.height - sheet.height) < 1 &&
                   section.isMirrored == sheet.isMirrored;
        };
        if (!document_.sections.empty() && !hasNewHeads) {
            DocumentSection& last = document_.sections.back();
            if (isSameSize(last) && last.columns == static_cast<int32_t>(columns)) return last;
        }
        DocumentSection section;
        section.width = sheet.width;
        section.height = sheet.height;
        section.isMirrored = sheet.isMirrored;
        section.columns = static_cast<int32_t>(columns);
        section.startsPage =
            document_.sections.empty() || hasNewHeads || beginsPage || !isSameSize(document_.sections.back());
        const bool isUsual = !sheets_.empty() && std::abs(sheet.width - usualWidth_) < 1;
        TextColumn sides = band.columns.front().sides;
        for (const FlowColumn& column : band.columns)
            sides = {std::min(sides.left, column.sides.left), std::max(sides.right, column.sides.right)};
        if (isUsual) {
            const bool isAlone = columns == 1;
            sides.left = isAlone ? measures_.sides.left : std::min(sides.left, measures_.sides.left);
            sides.right = isAlone ? measures_.sides.right : std::max(sides.right, measures_.sides.right);
        }
        section.start = sides.left;
        section.end = std::max(sheet.width - sides.right, 0.0);
        section.gap = band.gap;
        section.areColumnsTurned = band.columns.size() > 1 && band.columns[1].sides.left < band.columns[0].sides.left;
        section.top = measures_.top;
        section.bottom = std::max(sheet.height - measures_.bottom, 0.0);
        // A single page ends where its text does, and has room below.
        if (pageCount_ == 1) section.bottom = std::min(section.bottom, std::max({section.top, section.start, 36.0}));
        DocumentSection& added = document_.sections.emplace_back(std::move(section));
        if (hasNewHeads) chapters_.push_back({document_.sections.size() - 1, page_});
        return added;
    }

    void AddPage(const PageSheet& sheet, std::vector<FlowBand> bands) {
        if (pageCount_ == 0) {
            pageCount_ = sheets_.size();
            usualWidth_ = sheet.width;
        }
        inkTop_ = InkTopOf(sheet);
        TakeNotes(bands, sheet.isMirrored);
        bool isFirst = true;
        const bool hasNewHeads = HasNewHeads(bands);
        const bool hasBlocks = !bands.empty() && !bands[0].columns.empty() && !bands[0].columns[0].blocks.empty();
        const bool beginsPage = hasBlocks && BeginsPage(bands[0].columns[0], 0);
        double above = -1;
        roomScale_ = RoomScaleOf(bands);
        for (FlowBand& band : bands) {
            DocumentSection& section =
                SectionFor(sheet, band.beside, band, isFirst && hasNewHeads, isFirst && beginsPage);
            const auto [top, bottom] = ExtentOf(band);
            if (section_ != document_.sections.size()) {
                Close();
                if (above >= 0 && !section.startsPage) section.before = roomScale_ * std::max(top - above, 0.0);
                above = -1;
            }
            const bool isLast = &band == &bands.back();
            for (FlowColumn& column : band.columns) {
                // Word processors fill one column after the other, or make those that end with the section equally
                // long.
                const bool isAnother = &column != &band.columns.front();
                startsColumn_ = isAnother && !column.blocks.empty() && (!isLast || HasRoomFor(column, 0));
                AddColumn(section, column, isFirst, sheet, above);
                isFirst = startsColumn_ = false;
                above = -1;
            }
            above = bottom;
            section_ = document_.sections.size();
        }
    }

    // An empty frame may stand above the text.
    double InkTopOf(const PageSheet& sheet) const {
        constexpr double kReach = 5;
        double top = HUGE_VAL;
        const auto add = [&](const Rect& box) {
            if (box.y0 > measures_.top - kReach) top = std::min(top, box.y0);
        };
        for (const Rect& rule : sheet.rules) add(rule);
        for (const SheetArea& area : sheet.areas) {
            if (area.color != 0xFFFFFF) add(area.box);
        }
        return top;
    }

    // Title pages may reach into the margins that all others have. They stay whole when there is less room between
    // their texts.
    double RoomScaleOf(const std::vector<FlowBand>& bands) const {
        constexpr double kLeast = 0.3;
        double first = HUGE_VAL, last = -1, rooms = 0;
        for (const FlowBand& band : bands) {
            const auto [top, bottom] = ExtentOf(band);
            if (bottom < 0) continue;
            if (last >= 0) rooms += std::max(top - last, 0.0);
            first = std::min(first, top);
            last = bottom;
            if (band.columns.size() > 1) continue;
            const std::vector<FlowBlock>& blocks = band.columns[0].blocks;
            for (size_t i = 1; i < blocks.size(); ++i) rooms += std::max(blocks[i].top - blocks[i - 1].bottom, 0.0);
        }
        const double excess = last - first - (measures_.bottom - measures_.top);
        if (excess <= 1) return 1;
        return std::clamp(1 - (excess + 4 * measures_.bodySize) / std::max(rooms, 1.0), kLeast, 1.0);
    }

    static std::pair<double, double> ExtentOf(const FlowBand& band) {
        double top = HUGE_VAL, bottom = -1;
        for (const FlowColumn& column : band.columns) {
            for (const FlowBlock& block : column.blocks) {
                top = std::min(top, block.top);
                bottom = std::max(bottom, block.bottom);
            }
        }
        return {top, bottom};
    }

    // ---- Blocks

    // `bottom` is where what stands above it in the same section ends, or -1.
    void AddColumn(DocumentSection& section, FlowColumn& column, bool startsPage, const PageSheet& sheet,
                   double bottom) {
        size_t first = 0;
        if (!column.blocks.empty() && Continue(column.blocks[0])) {
            const FlowBlock& block = column.blocks[0];
            bottom = block.bottom;
            isOpen_ = true;
            AddPlace(sheet, {column.sides.left, block.top, column.sides.right, block.bottom});
            first = 1;
        } else {
            first = SkipFigures(column, sheet, bottom);
        }
        if (first > 0) startsColumn_ = false;
        for (size_t i = first; i < column.blocks.size(); ++i) {
            FlowBlock& block = column.blocks[i];
            const Rect box{column.sides.left, block.top, column.sides.right, block.bottom};
            const double before = bottom < 0 ? 0 : roomScale_ * std::max(0.0, block.top - bottom);
            const bool isAtTop = i == 0 && startsPage;
            const bool isInNewSection = section.blocks.empty() && !hasLast_ && section.startsPage;
            const bool isNewPage = isAtTop && !isInNewSection && BeginsPage(column, i);
            const bool isLowered = isNewPage || (isAtTop && isInNewSection);
            Push(std::move(block), bottom < 0 ? (isLowered ? std::max(0.0, block.top - measures_.top) : 0) : before,
                 isNewPage, i + 1 == column.blocks.size());
            if (bottom < 0 && !isLowered) tops_.emplace_back(into_, document_.sections[into_].blocks.size());
            bottom = last_.bottom;
            AddPlace(sheet, box);
        }
        // Notes take room from the text, wherever on the page they stand.
        if (bottom >= 0 || column.notes.empty()) pageBottom_ = bottom;
        pageBottom_ += column.notesHeight;
    }

    // Figures at the top of a column may part a text. They are written below it, and it goes on; so it does behind a
    // page that has nothing else. Returns how many blocks that were.
    size_t SkipFigures(FlowColumn& column, const PageSheet& sheet, double& bottom) {
        const size_t end = FindBehindFigures(column.blocks);
        const bool isAll = end == column.blocks.size();
        if (end == 0 || (!isAll && !Continue(column.blocks[end]))) return 0;
        const double room = isAll ? 0 : std::max(column.blocks[end].top - column.blocks[end - 1].bottom, 0.0);
        for (size_t i = 0; i < end; ++i) {
            FlowBlock& figure = column.blocks[i];
            const Rect box{column.sides.left, figure.top, column.sides.right, figure.bottom};
            places_.Add(sheet, box, {into_, document_.sections[into_].blocks.size() + 1 + figures_.size()});
            const double before = i == 0 ? std::max(room, measures_.bodySize) : std::max(figure.top - bottom, 0.0);
            bottom = figure.bottom;
            SetRoom(figure, before, false);
            figures_.push_back(std::move(figure));
        }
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
    size_t FindBehindFigures(const std::vector<FlowBlock>& blocks) const {
        constexpr size_t kMostTexts = 2, kMostLines = 6;  // for each figure; of such a text
        if (!hasLast_ || !isOpen_ || last_.kind != FlowBlock::Kind::Text || last_.text.lines < 2) return 0;
        const std::vector<BlockPiece>& pieces = last_.text.block.pieces;
        constexpr std::u16string_view kEnds = u".:!?";
        constexpr char16_t kLastWithCase = 0x58F;  // of the alphabets that have small letters
        if (pieces.empty() || pieces.back().text.empty() || kEnds.find(pieces.back().text.back()) != kEnds.npos)
            return 0;
        size_t figures = 0, texts = 0;
        for (size_t i = 0; i < blocks.size(); ++i) {
            const FlowBlock& block = blocks[i];
            if (block.kind != FlowBlock::Kind::Text) {
                figures += block.picture.isWholePage ? 0 : 1;
                continue;
            }
            const char16_t letter = block.text.block.pieces.empty() || block.text.block.pieces[0].text.empty()
                                        ? u'\0'
                                        : block.text.block.pieces[0].text[0];
            const bool isSmall =
                letter < kLastWithCase && base::IsLetterOrDigit(letter) && base::FoldCase(letter) == letter;
            if (figures > 0 && isSmall && std::abs(block.text.size - last_.text.size) < 0.3) return i;
            const auto isFigure = [&](size_t k) {
                return k < blocks.size() && blocks[k].kind != FlowBlock::Kind::Text;
            };
            const bool isBeside = isFigure(i - 1) || isFigure(i + 1) || isFigure(i - 2);
            if (++texts > kMostTexts * (figures + 1) || block.text.lines > kMostLines || !isBeside) return 0;
        }
        return figures > 0 && texts <= kMostTexts * figures ? blocks.size() : 0;
    }

    // Of the last block, which will be the next one of its section.
    void AddPlace(const PageSheet& sheet, const Rect& box) {
        places_.Add(sheet, box, {into_, document_.sections[into_].blocks.size()});
    }

    // ---- Footnotes

    template <class Do>
    static void ForEachText(std::vector<FlowBand>& bands, Do act) {
        for (FlowBand& band : bands) {
            for (FlowColumn& column : band.columns) {
                for (FlowBlock& block : column.blocks) {
                    act(block.text.block.pieces);
                    for (TableRowBlock& row : block.table.block.rows) {
                        for (TableCellBlock& cell : row.cells) {
                            for (ParagraphBlock& text : cell.paragraphs) act(text.pieces);
                        }
                    }
                }
            }
        }
    }
    // The note of a mark in a page's last lines may stand on the next page.
    template <class Do>
    void ForEachWaitingText(Do act) {
        constexpr size_t kFarthest = 12;
        if (waitingMarks_.empty()) return;
        if (hasLast_) act(last_.text.block.pieces);
        if (document_.sections.empty()) return;
        std::vector<DocumentBlock>& blocks = document_.sections.back().blocks;
        for (size_t i = blocks.size(); i-- > 0 && blocks.size() - i < kFarthest;) {
            if (auto* text = std::get_if<ParagraphBlock>(&blocks[i])) act(text->pieces);
        }
    }

    // A mark and its note may stand in different columns. What no mark refers to stays in the text.
    void TakeNotes(std::vector<FlowBand>& bands, bool readsLeft) {
        std::vector<FoundNote> notes;
        for (FlowBand& band : bands) {
            for (FlowColumn& column : band.columns) std::ranges::move(column.notes, std::back_inserter(notes));
        }
        if (notes.empty()) return;
        if (notes[0].mark.empty() && !document_.footnotes.empty()) {
            JoinPieces(document_.footnotes.back().back().pieces, std::move(notes[0].pieces));
            notes.erase(notes.begin());
        }
        const auto find = [&](const std::vector<BlockPiece>& pieces) { FindLinkedNotes(pieces, notes); };
        ForEachText(bands, find);
        ForEachWaitingText(find);
        std::vector<FlowBlock>& rest = bands.back().columns.back().blocks;
        for (FoundNote& note : notes) {
            if (note.isLinked || note.pieces.empty()) continue;
            FlowBlock& block = rest.emplace_back();
            block.top = block.bottom = rest.size() > 1 ? (&block - 1)->bottom : measures_.bottom;
            block.text.size = note.pieces[0].look.size;
            block.text.lines = 1;
            block.text.block.readsLeft = readsLeft;
            if (!note.mark.empty()) note.pieces.insert(note.pieces.begin(), {note.mark + u" ", note.pieces[0].look});
            block.text.block.pieces = std::move(note.pieces);
        }
        std::erase_if(notes, [](const FoundNote& note) { return !note.isLinked; });
        const auto first = static_cast<int32_t>(document_.footnotes.size()) + 1;
        const auto link = [&](std::vector<BlockPiece>& pieces) { LinkFootnotes(pieces, notes, first); };
        ForEachText(bands, link);
        ForEachWaitingText(link);
        for (FoundNote& note : notes) {
            ParagraphBlock text;
            text.pieces = std::move(note.pieces);
            text.readsLeft = readsLeft;
            document_.footnotes.push_back({std::move(text)});
        }
    }

    bool IsEmpty() const { return document_.sections.size() == 1 && document_.sections[0].blocks.empty() && !hasLast_; }

    // Whether a page begins there because it is meant to: there was room for more on the one before.
    bool BeginsPage(const FlowColumn& column, size_t i) const {
        if (IsEmpty()) return false;
        constexpr double kLowered = 60;
        const FlowBlock& block = column.blocks[i];
        if (block.picture.isWholePage) return true;
        // As the title of a chapter, behind a page that may be full
        const double top = std::min(block.top, inkTop_);
        if (usualTop_ > 0 ? top - usualTop_ > kLowered / 2 : top - measures_.top > kLowered) return true;
        return HasRoomFor(column, i);
    }
    // On the page or in the column before.
    bool HasRoomFor(const FlowColumn& column, size_t i) const {
        const FlowBlock& block = column.blocks[i];
        double need = block.bottom - block.top;
        if (block.kind == FlowBlock::Kind::Text) {
            need = std::min(need, 2.2 * block.text.block.pitch);
            // Headings stay with the text that follows.
            if (i + 1 < column.blocks.size() && block.text.lines < 3)
                need = std::min(column.blocks[i + 1].bottom, column.blocks[i + 1].top + 40) - block.top;
        }
        if (block.kind == FlowBlock::Kind::Table) need = std::min(need, 60.0);
        // A document of one page has more room than its text takes.
        double bottom = measures_.bottom;
        if (pageCount_ == 1 && !document_.sections.empty())
            bottom = document_.sections.back().height - document_.sections.back().bottom;
        return bottom - pageBottom_ > need + 30;
    }

    // Whether a block goes on with the one that the column before ended with.
    bool Continue(FlowBlock& block) {
        if (!hasLast_ || !isOpen_) return false;
        if (block.kind == FlowBlock::Kind::Table && last_.kind == FlowBlock::Kind::Table) {
            return JoinTables(last_.table, block.table);
        }
        if (block.kind != FlowBlock::Kind::Text || last_.kind != FlowBlock::Kind::Text) return false;
        if (block.text.block.margin || last_.text.block.margin) return false;
        PlacedParagraph &before = last_.text, &text = block.text;
        if (text.block.kind == ParagraphBlock::Kind::Item || std::abs(before.size - text.size) > 0.3) return false;
        if (before.lastTag && text.firstTag && before.lastTag != text.firstTag) return false;
        if (text.block.align == Align::Center || text.block.align == Align::End || before.block.align == Align::Center)
            return false;
        const bool isIndented = text.isIndented && before.block.kind != ParagraphBlock::Kind::Item;
        if (EndsParagraph(before.end, text.start, {.isIndented = isIndented})) return false;
        JoinPieces(before.block.pieces, std::move(text.block.pieces));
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
        return true;
    }

    void Push(FlowBlock block, double before, bool startsPage, bool isOpen) {
        if (!figures_.empty()) before = std::max(before, roomOfFigures_);
        Close();
        SetRoom(block, before, startsPage);
        last_ = std::move(block);
        last_.text.block.startsColumn = last_.table.block.startsColumn = last_.picture.startsColumn = startsColumn_;
        startsColumn_ = false;
        hasLast_ = true;
        isOpen_ = isOpen;
        into_ = document_.sections.size() - 1;
    }

    static void SetRoom(FlowBlock& block, double before, bool startsPage) {
        const auto set = [&](auto& one, double room) {
            one.before = room;
            one.startsPage = startsPage;
        };
        if (block.kind == FlowBlock::Kind::Text) {
            ParagraphBlock& text = block.text.block;
            // One line may stand closer to the one above than those of a paragraph do.
            constexpr double kClosest = 1.15;
            const double size = block.text.size;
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

    // What is complete goes to the others.
    void Close() {
        if (!hasLast_) return;
        Write(std::move(last_));
        for (FlowBlock& figure : figures_) Write(std::move(figure));
        figures_.clear();
        hasLast_ = false;
    }
    void Write(FlowBlock block) {
        std::vector<DocumentBlock>& blocks = document_.sections[into_].blocks;
        if (block.kind == FlowBlock::Kind::Text) {
            blocks.emplace_back(std::move(block.text.block));
        } else if (block.kind == FlowBlock::Kind::Table) {
            blocks.emplace_back(std::move(block.table.block));
        } else {
            if (const ContentTag* tag = FindTag(tags_, block.picture.page, block.pictureMark))
                block.picture.alternate = tag->alternate;
            blocks.emplace_back(std::move(block.picture));
        }
    }

    // Pages begin elsewhere as soon as somebody writes on. Then what was at the top of one needs the room that others
    // of its kind have above them.
    void SetRoomOfTops() {
        using Kind = std::tuple<size_t, ParagraphBlock::Kind, int32_t, int64_t, bool>;
        const auto kindOf = [](const DocumentBlock& block) {
            const auto* text = std::get_if<ParagraphBlock>(&block);
            if (!text || text->pieces.empty()) return Kind{block.index(), {}, 0, 0, false};
            const bool isHeading = text->kind == ParagraphBlock::Kind::Heading;
            return Kind{0, text->kind, text->level, isHeading ? 0 : std::llround(2 * text->pieces[0].look.size),
                        !isHeading && text->indent > 0};
        };
        const auto roomOf = [](DocumentBlock& block) -> double& {
            return std::visit([](auto& one) -> double& { return one.before; }, block);
        };
        std::ranges::sort(tops_);
        std::map<Kind, std::vector<base::WeightedValue>> rooms;
        for (size_t section = 0; section < document_.sections.size(); ++section) {
            std::vector<DocumentBlock>& blocks = document_.sections[section].blocks;
            for (size_t i = 1; i < blocks.size(); ++i) {
                if (std::ranges::binary_search(tops_, std::pair(section, i)) ||
                    std::visit([](const auto& one) { return one.startsPage; }, blocks[i]))
                    continue;
                rooms[kindOf(blocks[i])].push_back({roomOf(blocks[i]), 1});
            }
        }
        std::map<Kind, double> usual;
        for (auto& [kind, values] : rooms) usual[kind] = base::MedianOf(std::move(values));
        for (const auto& [section, i] : tops_) {
            std::vector<DocumentBlock>& blocks = document_.sections[section].blocks;
            if (i == 0 || i >= blocks.size()) continue;
            const auto isFigure = [&](size_t k) {
                return k < blocks.size() && !std::holds_alternative<ParagraphBlock>(blocks[k]);
            };
            const auto room = usual.find(kindOf(blocks[i]));
            if (room != usual.end()) roomOf(blocks[i]) = room->second;
            // With what is written above it
            if (isFigure(i) || isFigure(i + 1)) roomOf(blocks[i]) = std::max(roomOf(blocks[i]), measures_.bodySize);
        }
    }

    // One line doesn't tell whether its paragraph is justified; the others of the document do.
    void SetAlignOfShortTexts() {
        std::vector<ParagraphBlock*> shortTexts;
        size_t even = 0, all = 0;
        for (DocumentSection& section : document_.sections) {
            for (DocumentBlock& block : section.blocks) {
                auto* text = std::get_if<ParagraphBlock>(&block);
                if (!text || text->kind == ParagraphBlock::Kind::Heading || text->pieces.empty() ||
                    text->pieces[0].look.font != document_.body.font)
                    continue;
                constexpr size_t kLong = 200;
                size_t length = 0;
                for (const BlockPiece& piece : text->pieces) length += piece.text.size();
                const bool isWhole =
                    text->tabs.empty() && std::ranges::all_of(text->pieces, [](const BlockPiece& piece) {
                        return piece.text.find_first_of(u"\t\n") == piece.text.npos;
                    });
                if (length >= kLong) {
                    ++all;
                    even += text->align == Align::Justify;
                } else if (isWhole && text->align == Align::Start) {
                    shortTexts.push_back(text);
                }
            }
        }
        if (all == 0 || 5 * even < 4 * all) return;
        for (ParagraphBlock* text : shortTexts) text->align = Align::Justify;
    }

    void FindBody() {
        std::vector<std::pair<BlockLook, size_t>> looks;
        std::vector<base::WeightedValue> pitches;
        for (const DocumentSection& section : document_.sections) {
            for (const DocumentBlock& block : section.blocks) {
                const auto* text = std::get_if<ParagraphBlock>(&block);
                if (!text) continue;
                for (const BlockPiece& piece : text->pieces) {
                    const BlockLook look{.font = piece.look.font, .size = piece.look.size, .color = piece.look.color};
                    const auto place = std::ranges::find(looks, look, &std::pair<BlockLook, size_t>::first);
                    if (place == looks.end()) {
                        looks.emplace_back(look, piece.text.size());
                    } else {
                        place->second += piece.text.size();
                    }
                }
            }
        }
        if (looks.empty()) {
            document_.body = {.font = u"Times New Roman", .size = 11};
        } else {
            document_.body = std::ranges::max_element(looks, {}, &std::pair<BlockLook, size_t>::second)->first;
        }
        document_.bodyPitch = measures_.pitches.Of(document_.body.size);
    }

    std::vector<PageSheet> sheets_;
    const std::vector<ContentTag>& tags_;
    DocumentMeasures measures_;
    DocumentBlocks document_;
    std::vector<TextColumn> columns_;  // with which the last page ended
    std::vector<std::u16string> waitingMarks_;
    LinkedPlaces places_;
    std::vector<std::pair<int32_t, SheetComment>> comments_;  // by their pages
    PageHeads heads_;
    size_t page_ = 0;
    struct Chapter {
        size_t section, page;
    };
    std::vector<std::pair<size_t, size_t>> tops_;  // sections and their blocks that stand at the top of a column
    std::vector<Chapter> chapters_;                // that have heads of their own
    size_t pageCount_ = 0, section_ = 0, into_ = 0;
    double usualWidth_ = 0, pageBottom_ = 0;
    double usualTop_ = 0;   // where most pages begin, if they do
    double inkTop_ = 0;     // where lines and colours of a page begin
    double roomScale_ = 1;  // of the rooms between the blocks of a page

    FlowBlock last_;  // that what comes next may go on with
    bool hasLast_ = false, isOpen_ = false, startsColumn_ = false;
    std::vector<FlowBlock> figures_;  // that come after it
    double roomOfFigures_ = 0;        // below them
};

}  // namespace

DocumentBlocks ArrangeSheets(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags) {
    return DocumentArranger(std::move(sheets), tags).Arrange();
}

}  // namespace tavro
