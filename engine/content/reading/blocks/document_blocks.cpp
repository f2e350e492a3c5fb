/*
 * Arranges the sheets of a document into its sections, paragraphs, chapter heads and footnotes.
 * Steps that need all pages come first: tags, line numbers, measures, running heads and margins.
 * Then each page in turn is split into bands of columns, gives up its footnotes and goes to the
 * joiner, which works on the same document. The columns a page ended with, its marks without a
 * note and the number of sections so far are carried over to the next page. Headings, lists,
 * chapter heads, links and comments follow once the last page is in and the joiner is closed.
 */
#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <utility>

#include "engine/api/page_blocks.h"
#include "engine/content/reading/blocks/block_joiner.h"
#include "engine/content/reading/blocks/common_looks.h"
#include "engine/content/reading/blocks/divided_words.h"
#include "engine/content/reading/blocks/document_measures.h"
#include "engine/content/reading/blocks/headings.h"
#include "engine/content/reading/blocks/line_numbers.h"
#include "engine/content/reading/blocks/linked_places.h"
#include "engine/content/reading/blocks/lists.h"
#include "engine/content/reading/blocks/margin_notes.h"
#include "engine/content/reading/blocks/page_flow.h"
#include "engine/content/reading/blocks/running_heads.h"
#include "engine/content/reading/blocks/sheet_tags.h"

namespace tavro {
namespace {

// Serves for one document: Arrange empties the sheets and gives the document away, so it can't be
// called again.
class DocumentArranger {
  public:
    // The tags are kept by reference and must outlive the arranger; the sheets are its own, since
    // they are changed and emptied.
    DocumentArranger(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags)
        : sheets_(std::move(sheets)), tags_(tags) {}

    DocumentBlocks Arrange() {
        ApplyTags(sheets_, tags_);
        TakeLineNumbers(sheets_, document_);
        measures_ = MeasureLetters(sheets_);
        heads_ = TakeRunningHeads(sheets_, measures_.pitches, document_);
        for (PageSheet& sheet : sheets_) FindMarginNotes(sheet);
        MeasureSides(sheets_, measures_);
        FindWordHyphens(sheets_);
        for (PageSheet& sheet : sheets_) {
            std::vector<FlowBand> bands = ArrangePage(sheet, measures_, columns_, waitingMarks_);
            // Several columns at the end of a page are handed to the next one, and a page that
            // ends with plain text clears them. When just one column was found where the band
            // counts more beside each other, those of the page before stay.
            if (!bands.empty() && bands.back().columns.size() > 1) {
                columns_.clear();
                for (const FlowColumn& column : bands.back().columns) columns_.push_back(column.sides);
            } else if (bands.empty() || bands.back().beside == 1) {
                columns_.clear();
            }
            // Must be read before AddPage, which moves the bands away. The result is stored only
            // after it, since TakeNotes still asks for the marks of the page before.
            std::vector<std::u16string> waiting = WaitingMarksOf(bands);
            AddPage(sheet, std::move(bands));
            // Kept with their page until the whole document stands, since the sheet is emptied
            // below.
            for (SheetComment& comment : sheet.comments) comments_.emplace_back(sheet.page, std::move(comment));
            ++page_;
            waitingMarks_ = std::move(waiting);
            // Gives the memory of the page back; nothing after this loop reads the sheets again.
            sheet = {};
        }
        joiner_.Close();
        // Not sooner, because a chapter ends where the next one begins, and its usual heads are
        // counted over all its pages.
        SetHeads();
        FindBody(document_, measures_.pitches);
        FindHeadings(document_);
        SetRoomOfTops(document_, joiner_.Tops(), measures_.bodySize);
        SetAlignOfShortTexts(document_);
        CountLists(document_);
        places_.Link(document_);
        for (auto& [page, comment] : comments_) places_.Hang(document_, page, std::move(comment));
        // A member isn't moved by a plain return, so without this the whole document would be
        // copied.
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
        // Compared only when all columns are read, as the note may stand in a later column than
        // its mark. With marks 1 and 2 and a note for 1 alone, 2 goes on waiting.
        std::erase_if(marks, [&](const std::u16string& mark) { return std::ranges::count(known, mark) > 0; });
        return marks;
    }

    // ---- Sections

    int32_t HeadsOf(size_t page) const { return page < heads_.texts.size() ? heads_.texts[page] : -1; }
    // Takes -1 for a page without heads, which counts as not Roman.
    bool AreRoman(int32_t heads) const {
        return heads >= 0 && document_.chapterHeads[static_cast<size_t>(heads)].hasRomanNumbers;
    }
    // Facing pages may have heads of their own: then these are two sides.
    size_t SideOf(size_t page) const {
        // The side follows the number on the page, not its place: with a first number of 1, page 0
        // is odd and side 0, page 1 is even and side 1. Roman pages count from 1 by themselves.
        // The remainder is compared with 0, so numbers below zero work too. Without heads for even
        // pages all are side 0.
        const int64_t first = AreRoman(HeadsOf(page)) ? 1 : heads_.firstNumber;
        return heads_.areEvenOthers && (static_cast<int64_t>(page) + first) % 2 == 0;
    }
    // What most pages of a side have, from the second one of a chapter on; -1 for none.
    int32_t UsualHeads(size_t first, size_t end, size_t side) const {
        std::map<int32_t, size_t> counts;
        for (size_t page = first + 1; page < end; ++page) {
            if (HeadsOf(page) >= 0 && SideOf(page) == side) ++counts[HeadsOf(page)];
        }
        // A chapter of one page, or without heads after its first, falls back on that page. Among
        // equally frequent heads the lowest index wins, as the map is sorted by it.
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
        // Of 12 pages with heads on this side, the usual ones may be on 2 (8 < 12) but not on 3.
        // When usual is -1, no page was counted and the answer is no, so NumberAloneOf gets a real
        // index.
        return all >= kLeastPages && 4 * same < all;
    }
    // Adds a copy of the heads in which plain text is gone, while fields and the tabs that place
    // them stay, and gives its index. The heads themselves remain for others that use them.
    int32_t NumberAloneOf(int32_t heads) {
        // A copy and not a reference, because the push_back below may move the whole list.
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
        // The first page with text opens the first chapter, even if it has no heads itself.
        if (chapters_.empty()) return true;
        constexpr size_t kFarthest = 20;
        // Looks back at most 20 pages, and not beyond the beginning of the chapter. The inner
        // minimum keeps the unsigned difference from wrapping: page 5 gives 0, page 50 gives 30.
        const size_t first = std::max(chapters_.back().page, page_ - std::min(page_, kFarthest));
        // Compares a page with what was usual on its own side. The page in question may also
        // differ by having no heads, but a later one must have some, since a missing head there
        // proves nothing about this page.
        const auto isOther = [&](size_t page) {
            const int32_t now = UsualHeads(first, page_, SideOf(page)), own = HeadsOf(page);
            return now >= 0 && own != now && (own >= 0 || page == page_);
        };
        const bool areOthers = isOther(page_) || isOther(page_ + 1) || (heads_.areEvenOthers && isOther(page_ + 2));
        if (!areOthers) return false;
        const int32_t own = HeadsOf(page_);
        // Other heads alone don't make a chapter: the text has to begin a page, or the numbers
        // change between Roman and others. A chapter exists already, so there is a page before
        // this one.
        return joiner_.BeginsPage(bands[0].columns[0], 0) ||
               (own >= 0 && AreRoman(own) != AreRoman(HeadsOf(page_ - 1)));
    }

    void SetHeads() {
        bool wereRoman = false;
        for (size_t i = 0; i < chapters_.size(); ++i) {
            const bool isLast = i + 1 == chapters_.size();
            // The heads reach up to the next chapter, or to the last page.
            const size_t first = chapters_[i].page, end = isLast ? heads_.texts.size() : chapters_[i + 1].page;
            int32_t sides[] = {UsualHeads(first, end, 0), UsualHeads(first, end, 1)};
            for (const size_t side : {0u, 1u}) {
                if (ChangeWithThePage(first, end, side, sides[side])) sides[side] = NumberAloneOf(sides[side]);
            }
            DocumentSection& section = document_.sections[chapters_[i].section];
            section.hasNewHeads = true;
            section.headsOnFirst = HeadsOf(first);
            // A side without heads takes those of the other, so both are -1 only if neither has
            // any.
            section.heads = sides[0] < 0 ? sides[1] : sides[0];
            section.headsOnEven = sides[1] < 0 ? sides[0] : sides[1];
            section.isFirstOther = section.headsOnFirst != (SideOf(first) ? section.headsOnEven : section.heads);
            const bool areRoman = AreRoman(section.heads);
            const auto page = static_cast<int32_t>(first);
            // Numbers start anew only with the first chapter and where their kind changes;
            // elsewhere they run on. With four Roman pages in front and a first number of -3, the
            // Roman ones begin with 0 + 1 = 1, and page 4 gets 4 - 3 = 1.
            if (i == 0 || areRoman != wereRoman) section.firstNumber = areRoman ? page + 1 : page + heads_.firstNumber;
            section.firstNumber = std::max(section.firstNumber, 0);
            wereRoman = areRoman;
            const size_t next = isLast ? document_.sections.size() : chapters_[i + 1].section;
            // Later sections of the chapter get its heads without counting as new ones.
            for (size_t k = chapters_[i].section + 1; k < next; ++k) document_.sections[k].heads = section.heads;
        }
    }

    // Gives the last section if the page size, the mirroring and the number of columns are the
    // same and no chapter begins; otherwise it adds one. The reference holds until the next
    // section is added, as the list may move.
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
        // If only the number of columns differs, the section goes on upon the same page, as with a
        // title of one column above a text of two.
        section.startsPage =
            document_.sections.empty() || hasNewHeads || beginsPage || !isSameSize(document_.sections.back());
        const bool isUsual = std::abs(sheet.width - measures_.width) < 1;
        TextColumn sides = band.columns.front().sides;
        for (const FlowColumn& column : band.columns)
            sides = {std::min(sides.left, column.sides.left), std::max(sides.right, column.sides.right)};
        // Pages of the usual width share the margins of the document, so a short text doesn't get
        // narrower ones. Several columns may still reach further out than these.
        if (isUsual) {
            const bool isAlone = columns == 1;
            sides.left = isAlone ? measures_.sides.left : std::min(sides.left, measures_.sides.left);
            sides.right = isAlone ? measures_.sides.right : std::max(sides.right, measures_.sides.right);
        }
        section.start = sides.left;
        section.end = std::max(sheet.width - sides.right, 0.0);
        section.gap = band.gap;
        // When the second column stands left of the first, they are read from right to left.
        section.areColumnsTurned = band.columns.size() > 1 && band.columns[1].sides.left < band.columns[0].sides.left;
        section.top = measures_.top;
        section.bottom = std::max(sheet.height - measures_.bottom, 0.0);
        // A single page ends where its text does, and has room below.
        if (measures_.pages == 1)
            section.bottom = std::min(section.bottom, std::max({section.top, section.start, 36.0}));
        DocumentSection& added = document_.sections.emplace_back(std::move(section));
        // The section has just been added, so its index is the last one. SetHeads relies on
        // chapters being in the order of their sections and pages.
        if (hasNewHeads) chapters_.push_back({document_.sections.size() - 1, page_});
        return added;
    }

    // The notes go first: those without a mark become blocks of the last column, and must count
    // when the height of the page is measured. Whether new heads begin is asked before any column
    // is added, while the joiner still stands at the end of the page before.
    void AddPage(const PageSheet& sheet, std::vector<FlowBand> bands) {
        TakeNotes(bands, sheet.isMirrored);
        const double roomScale = RoomScaleOf(bands);
        joiner_.BeginPage(InkTopOf(sheet), roomScale);
        bool isFirst = true;
        const bool hasNewHeads = HasNewHeads(bands);
        const bool hasBlocks = !bands.empty() && !bands[0].columns.empty() && !bands[0].columns[0].blocks.empty();
        const bool beginsPage = hasBlocks && joiner_.BeginsPage(bands[0].columns[0], 0);
        double above = -1;
        for (FlowBand& band : bands) {
            DocumentSection& section =
                SectionFor(sheet, band.beside, band, isFirst && hasNewHeads, isFirst && beginsPage);
            const auto [top, bottom] = ExtentOf(band);
            // The count differs when SectionFor has added a section, and then the text before is
            // closed. The room between both bands goes to the section, and above is cleared so
            // that the joiner doesn't add it again.
            if (section_ != document_.sections.size()) {
                joiner_.Close();
                if (above >= 0 && !section.startsPage) section.before = roomScale * std::max(top - above, 0.0);
                above = -1;
            }
            const bool isLast = &band == &bands.back();
            for (FlowColumn& column : band.columns) {
                // Word processors fill one column after the other, or make those that end with the section equally
                // long.
                const bool isAnother = &column != &band.columns.front();
                // A break is needed above a further band, whose columns would otherwise be filled
                // differently, and in the last band if the joiner finds that there was room for
                // this text.
                const bool startsColumn =
                    isAnother && !column.blocks.empty() && (!isLast || joiner_.HasRoomFor(column, 0));
                joiner_.AddColumn(section, column, isFirst, startsColumn, sheet, above);
                isFirst = false;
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
            // Lines a little above the text still belong to it; those higher up are of the margin.
            // Without any the result is infinite.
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
        // With 400 of room between the texts, 52 too much and letters of 12, the scale is 1 - (52
        // + 48) / 400 = 0.75. The four letter sizes are a reserve. A page without blocks has an
        // excess below zero and stays at 1.
        if (excess <= 1) return 1;
        return std::clamp(1 - (excess + 4 * measures_.bodySize) / std::max(rooms, 1.0), kLeast, 1.0);
    }

    // A band without blocks gives a bottom of -1, by which callers tell that it is empty.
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

    // ---- Footnotes

    template <class Do>
    static void ForEachText(std::vector<FlowBand>& bands, Do act) {
        // Goes through table cells as well, since a mark may stand in one.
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
    // A mark and its note may stand in different columns, or on two pages. What no mark refers to stays in the text.
    void TakeNotes(std::vector<FlowBand>& bands, bool readsLeft) {
        std::vector<FoundNote> notes;
        for (FlowBand& band : bands) {
            for (FlowColumn& column : band.columns) std::ranges::move(column.notes, std::back_inserter(notes));
        }
        if (notes.empty()) return;
        // A note without a mark at the beginning of a page continues the last one of the pages
        // before. It is taken out of the list, or it would return to the text as a note that
        // nothing refers to.
        if (notes[0].mark.empty() && !document_.footnotes.empty()) {
            JoinPieces(document_.footnotes.back().back().pieces, std::move(notes[0].pieces));
            notes.erase(notes.begin());
        }
        // Two walks are needed: the first finds out which notes have a mark, and only when the
        // others are gone are the places in the list final, from which the second sets the links.
        const auto find = [&](const std::vector<BlockPiece>& pieces) { FindLinkedNotes(pieces, notes); };
        ForEachText(bands, find);
        if (!waitingMarks_.empty()) joiner_.ForEachLastText(find);
        std::vector<FlowBlock>& rest = bands.back().columns.back().blocks;
        for (FoundNote& note : notes) {
            if (note.isLinked || note.pieces.empty()) continue;
            FlowBlock& block = rest.emplace_back();
            // Has no height and lies right below the last block, or at the end of the text if the
            // column is empty.
            block.top = block.bottom = rest.size() > 1 ? (&block - 1)->bottom : measures_.bottom;
            block.text.size = note.pieces[0].look.size;
            block.text.lines = 1;
            block.text.block.readsLeft = readsLeft;
            // The mark was cut from its note, and goes back in front as plain text.
            if (!note.mark.empty()) note.pieces.insert(note.pieces.begin(), {note.mark + u" ", note.pieces[0].look});
            block.text.block.pieces = std::move(note.pieces);
        }
        std::erase_if(notes, [](const FoundNote& note) { return !note.isLinked; });
        // Footnotes count from 1 through the whole document. The notes are stored below in the
        // same order as they are linked here, which must stay so.
        const auto first = static_cast<int32_t>(document_.footnotes.size()) + 1;
        const auto link = [&](std::vector<BlockPiece>& pieces) { LinkFootnotes(pieces, notes, first); };
        ForEachText(bands, link);
        if (!waitingMarks_.empty()) joiner_.ForEachLastText(link);
        for (FoundNote& note : notes) {
            ParagraphBlock text;
            text.pieces = std::move(note.pieces);
            text.readsLeft = readsLeft;
            document_.footnotes.push_back({std::move(text)});
        }
    }

    std::vector<PageSheet> sheets_;
    const std::vector<ContentTag>& tags_;
    DocumentMeasures measures_;
    DocumentBlocks document_;
    LinkedPlaces places_;
    // Is built from the four members above, so it must be declared after them.
    BlockJoiner joiner_{document_, measures_, tags_, places_};
    std::vector<TextColumn> columns_;  // with which the last page ended
    std::vector<std::u16string> waitingMarks_;
    std::vector<std::pair<int32_t, SheetComment>> comments_;  // by their pages
    // The index of the page in work, and how many sections there were after the last band.
    size_t page_ = 0, section_ = 0;

    PageHeads heads_;
    // The index of its first section and of its first page.
    struct Chapter {
        size_t section, page;
    };
    std::vector<Chapter> chapters_;  // that have heads of their own
};

}  // namespace

DocumentBlocks ArrangeSheets(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags) {
    return DocumentArranger(std::move(sheets), tags).Arrange();
}

}  // namespace tavro
