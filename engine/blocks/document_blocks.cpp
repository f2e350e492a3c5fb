#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <utility>

#include "engine/api/page_blocks.h"
#include "engine/blocks/document/block_joiner.h"
#include "engine/blocks/document/common_looks.h"
#include "engine/blocks/document/divided_words.h"
#include "engine/blocks/document/head_rooms.h"
#include "engine/blocks/document/headings.h"
#include "engine/blocks/document/linked_places.h"
#include "engine/blocks/document/lists.h"
#include "engine/blocks/drawings/drawn_texts.h"
#include "engine/blocks/margins/line_numbers.h"
#include "engine/blocks/margins/margin_notes.h"
#include "engine/blocks/margins/running_heads.h"
#include "engine/blocks/margins/side_texts.h"
#include "engine/blocks/measures/document_measures.h"
#include "engine/blocks/measures/letter_spacing.h"
#include "engine/blocks/pages/facing_pages.h"
#include "engine/blocks/pages/hung_blocks.h"
#include "engine/blocks/pages/page_columns.h"
#include "engine/blocks/pages/page_flow.h"
#include "engine/blocks/pages/page_rooms.h"
#include "engine/blocks/paragraphs/text_habits.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/sheet_tags.h"

namespace tavro {
namespace {

constexpr double kGrowth = 0.08;  // of a page's text in another font, as a share of its height

// How a page goes out. Apart, nothing goes on over its ends; as text, it has no tables, columns and notes either.
enum class PageWay : uint8_t { Usual, Apart, AsText };

class DocumentArranger {
  public:
    DocumentArranger(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags,
                     const std::vector<PageWay>& ways)
        : sheets_(std::move(sheets)), tags_(tags), ways_(ways) {}

    DocumentBlocks Arrange() {
        ApplyTags(sheets_, tags_);
        numberedLines_ = TakeLineNumbers(sheets_, document_, ledger_);
        FindTextHabits(sheets_);
        measures_ = MeasureLetters(sheets_);
        MeasureLetterSpacing(sheets_);
        areLettersSpaced_ = AreLettersSpaced(sheets_);
        document_.areLettersKerned = AreLettersKerned(sheets_);
        for (const PageSheet& sheet : sheets_)
            std::ranges::move(DrawnTextsOf(sheet, measures_.pitches), std::back_inserter(document_.drawnTexts));
        heads_ = TakeRunningHeads(sheets_, measures_.pitches, measures_.bodySize, ledger_);
        document_.areEvenOthers = heads_.areEvenOthers;
        for (PageSheet& sheet : sheets_) TakeMarginNotes(sheet);
        TakeSideTexts(sheets_);
        FaceMargins();
        MeasureSides(sheets_, heads_.kinds, measures_);
        measures_.columnStarts = FindCommonColumns(sheets_);
        if (measures_.arePagesWhole) std::ranges::fill(heads_.starts, PageStart::Other);
        MeasurePapers();
        for (HeadsOfPages::Part& part : heads_.parts) SetHeadRooms(part.heads, heads_.areEvenOthers, measures_);
        if (!heads_.parts.empty()) heightOfFoot_ = HeightOfFoot(heads_.parts[0].heads);
        for (PageSheet& sheet : sheets_) {
            if (!IsSamePaper(sheet, measures_))
                measures_ =
                    *std::ranges::find_if(papers_, [&](const auto& paper) { return IsSamePaper(sheet, paper); });
            std::vector<FlowBand> bands = Arranged(sheet);
            if (!bands.empty() && bands.back().columns.size() > 1) {
                columns_.clear();
                for (const FlowColumn& column : bands.back().columns) columns_.push_back(column.sides);
            } else if (bands.empty() || bands.back().beside == 1) {
                columns_.clear();
            }
            if (heads_.areEven[page_]) MoveOnPaper(bands, evenShift_);
            std::vector<std::u16string> waiting = WaitingMarksOf(bands);
            AddPage(sheet, std::move(bands));
            for (SheetComment& comment : sheet.comments) comments_.emplace_back(sheet.page, std::move(comment));
            ++page_;
            waitingMarks_ = std::move(waiting);
            sheet = {};
        }
        joiner_.Close();
        SettleDividedWords(document_);
        FindBody(document_, measures_.pitches);
        FindHeadings(document_);
        FindLooksOfHeadings(document_);
        SetRoomOfTops(document_, joiner_.Tops(), measures_.bodySize);
        SetAlignOfShortTexts(document_);
        SetDirections(document_);
        CountLists(document_);
        SetMarksOfNotes(document_);
        places_.Link(document_);
        for (auto& [page, comment] : comments_) places_.Hang(document_, page, std::move(comment));
        return std::move(document_);
    }

    // Pages that have lost or doubled words: one of the guesses about them was wrong.
    std::vector<WordLedger::Pages> Faults() const { return ledger_.FindFaults(); }

  private:
    std::vector<FlowBand> Arranged(const PageSheet& sheet) {
        if (ways_[page_] == PageWay::AsText) return ArrangePageAsText(sheet, measures_);
        std::vector<FlowBand> bands = ArrangePage(sheet, measures_, columns_, waitingMarks_);
        return HasOnlyStrayNotes(bands) ? ArrangePage(sheet, measures_, columns_, waitingMarks_, false) : bands;
    }

    // Word processors change the margins of even pages: what stands between them has one place on all.
    void FaceMargins() {
        evenShift_ = FindShiftOfEvenPages(sheets_, heads_.areEven);
        document_.areMarginsFacing = evenShift_ != 0;
        for (size_t page = 0; page < sheets_.size() && document_.areMarginsFacing; ++page) {
            // One that is a picture as a whole has the same margins at both sides.
            if (sheets_[page].look != PageSheet::Look::Text) heads_.areEven[page] = false;
            if (heads_.areEven[page]) MoveSheet(sheets_[page], -evenShift_);
        }
    }

    void MeasurePapers() {
        papers_.push_back(measures_);
        for (const PageSheet& sheet : sheets_) {
            if (std::ranges::none_of(papers_, [&](const auto& paper) { return IsSamePaper(sheet, paper); }))
                papers_.push_back(MeasureOtherPaper(sheets_, heads_.kinds, sheet, measures_));
        }
    }

    static std::vector<std::u16string> WaitingMarksOf(const std::vector<FlowBand>& bands) {
        std::vector<std::u16string> marks;
        std::vector<std::u16string> known;
        for (const FlowBand& band : bands) {
            for (const FlowColumn& column : band.columns) {
                for (const FoundNote& note : column.notes) known.push_back(note.mark);
                for (const FlowBlock& block : column.blocks) {
                    if (const PlacedParagraph* text = block.Text())
                        std::ranges::move(MarksWithoutNote(text->block.pieces), std::back_inserter(marks));
                }
            }
        }
        std::erase_if(marks, [&](const std::u16string& mark) { return std::ranges::count(known, mark) > 0; });
        return marks;
    }

    // Of columns that aren't equally wide, as a letter has one for its sender; none for others.
    static std::vector<double> WidthsOf(const FlowBand& band, const Span& sides) {
        constexpr double kUneven = 1.25;
        const std::vector<FlowColumn>& columns = band.columns;
        std::vector<double> widths;
        for (size_t i = 0; i < columns.size(); ++i) {
            const double left = i == 0 ? sides.left : columns[i].sides.left;
            const double right = i + 1 < columns.size() ? columns[i + 1].sides.left - band.gap : sides.right;
            if (right <= left) return {};
            widths.push_back(right - left);
        }
        if (columns.size() < 2) return {};
        const auto [least, most] = std::ranges::minmax(widths);
        return band.isParted || most > kUneven * least ? widths : std::vector<double>();
    }

    DocumentSection& SectionFor(const PageSheet& sheet, size_t columns, const FlowBand& band, bool hasNewHeads,
                                bool beginsPage) {
        const auto isSameSize = [&](const DocumentSection& section) {
            return IsSamePaper(section, sheet) && section.isMirrored == sheet.isMirrored;
        };
        Span sides = band.columns.front().sides;
        for (const FlowColumn& column : band.columns)
            sides = {std::min(sides.left, column.sides.left), std::max(sides.right, column.sides.right)};
        const bool isAlone = columns == 1;
        sides.left = isAlone ? measures_.sides.left : std::min(sides.left, measures_.sides.left);
        sides.right = isAlone ? measures_.sides.right : std::max(sides.right, measures_.sides.right);
        std::vector<double> widths = WidthsOf(band, sides);
        const auto areSame = [](double one, double other) { return std::abs(one - other) < 6; };
        if (!document_.sections.empty() && !hasNewHeads) {
            DocumentSection& last = document_.sections.back();
            if (isSameSize(last) && last.columns == static_cast<int32_t>(columns) && band.isWholePage == isPicture_ &&
                (isAlone || !band.isParted) && std::ranges::equal(widths, last.widths, areSame))
                return last;
        }
        DocumentSection section;
        section.width = sheet.width;
        section.height = sheet.height;
        section.isMirrored = sheet.isMirrored;
        section.columns = static_cast<int32_t>(columns);
        section.startsPage = document_.sections.empty() || hasNewHeads || beginsPage ||
                             !isSameSize(document_.sections.back()) || band.isWholePage != isPicture_;
        isPicture_ = band.isWholePage;
        section.widths = std::move(widths);
        section.start = sides.left;
        section.end = std::max(sheet.width - sides.right + (isAlone ? measures_.hair : 0), 0.0);
        section.gap = band.gap;
        if (!section.widths.empty()) {
            // Each is as wide as its longest line, which must not need another one for a hair.
            constexpr double kMost = 3, kShare = 0.25;  // of the gap
            const double hair = std::min(kMost, kShare * section.gap);
            for (size_t i = 0; i + 1 < section.widths.size(); ++i) section.widths[i] += hair;
            section.gap -= hair;
        }
        section.areColumnsTurned = band.columns.size() > 1 && band.columns[1].sides.left < band.columns[0].sides.left;
        section.top = measures_.top;
        section.bottom = std::max(measures_.height - measures_.bottom, 0.0);
        if (measures_.pages == 1) section.bottom = BottomOfSinglePage();
        if (band.isWholePage) section.start = section.end = section.top = section.bottom = kEdgeOfPicturePage;
        DocumentSection& added = document_.sections.emplace_back(std::move(section));
        if (hasNewHeads) {
            added.heads = std::move(heads_.parts[part_].heads);
            const bool areFacing = document_.areMarginsFacing;
            const auto place = [&](RunningText& running, bool isOnEven) {
                const bool isOther = areFacing && isOnEven;
                PlaceHeads(running, isOther ? added.end : added.start, isOther ? added.start : added.end);
            };
            place(added.heads->usual, false);
            place(added.heads->onEven, true);
            place(added.heads->onFirst, heads_.areEven[heads_.parts[part_].page]);
            const RunningText& usual = added.heads->usual;
            hasHeads_ = !usual.head.empty() || !usual.foot.empty() || !usual.pictures.empty();
        }
        return added;
    }

    // Its text may take more lines in another font. Nobody sees how far down it might go.
    double BottomOfSinglePage() const {
        constexpr double kUsual = 36, kLeast = 18;
        const double below = std::max(measures_.height - measures_.bottom, 0.0);
        const double usual = std::max(std::min(measures_.top, measures_.sides.left), kUsual);
        const double low = std::max(below - 2 * kGrowth * (measures_.bottom - measures_.top), kLeast);
        return std::max(std::min({below, usual, low}), heightOfFoot_);
    }

    // Whether the page has other heads than the last section.
    bool BeginsPart() {
        size_t part = part_;
        while (part + 1 < heads_.parts.size() && heads_.parts[part + 1].page <= page_) ++part;
        return std::exchange(part_, part) != part;
    }

    // Word processors shall count the lines that have been counted.
    void CountLines(std::vector<FlowBand>& bands) const {
        const NumberedLines& lines = numberedLines_[page_];
        if (document_.lineNumberStep == 1) {
            ForEachBlock(bands, [&](FlowBlock& block) {
                const auto isOwn = [&](double y) { return y > block.top && y < block.bottom; };
                if (block.Text()) block.Text()->block.isNotCounted = std::ranges::none_of(lines.numbers, isOwn);
            });
        }
        for (const double y : lines.empty) AddEmptyLine(y, bands);
    }
    // Between two blocks, or below them where there is room.
    void AddEmptyLine(double y, std::vector<FlowBand>& bands) const {
        PlacedParagraph line;
        line.size = measures_.bodySize;
        line.lines = 1;
        line.block.pitch = measures_.pitches.Of(line.size);
        for (FlowBand& band : bands) {
            if (band.columns.size() > 1) continue;
            std::vector<FlowBlock>& blocks = band.columns[0].blocks;
            const auto next = std::ranges::find_if(blocks, [&](const FlowBlock& block) { return block.bottom > y; });
            if (next != blocks.end() && next->top < y) return;
            const bool isLast = &band == &bands.back() && y + 2 * line.block.pitch < measures_.bottom;
            if (next == blocks.end() && !isLast) continue;
            blocks.insert(next, {std::move(line), y - 0.8 * line.size, y + 0.2 * line.size});
            return;
        }
    }

    bool IsLastWithContent() const {
        return std::all_of(sheets_.begin() + static_cast<ptrdiff_t>(page_) + 1, sheets_.end(),
                           [](const PageSheet& sheet) { return sheet.words.empty() && sheet.pictures.empty(); });
    }

    // With their picture, where that had to give way.
    void ScaleTextsOn(const PictureBlock& picture, const PageSheet& sheet) {
        const double width = sheet.pictures[static_cast<size_t>(picture.picture)].box.Width();
        if (width <= 0 || picture.width >= width) return;
        const double scale = picture.width / width;
        for (DrawnText& text : document_.drawnTexts) {
            if (text.page != picture.page || text.picture != picture.picture) continue;
            // Their letters stay as large as they are.
            const Rect box = Matrix::Scale(scale, scale).Apply(text.box);
            text.box = {box.x0, box.y0, std::max(box.x1, std::min(box.x0 + text.box.Width(), picture.width)),
                        std::max(box.y1, std::min(box.y0 + text.box.Height(), picture.height))};
        }
    }

    void AddPage(const PageSheet& sheet, std::vector<FlowBand> bands) {
        // An empty page has no heads. Where word processors would write some, it is left out. Of empty paper alone one
        // page stays.
        const bool isEmpty = bands.empty() && !heads_.haveTakenAll[page_] && (page_ == 0 || !IsLastWithContent());
        if (isEmpty && hasHeads_) joiner_.EndPage();
        if (bands.empty() && (heads_.haveTakenAll[page_] || (isEmpty && !hasHeads_))) {
            // An empty line keeps a page that has a head and a foot alone.
            FlowColumn& column = bands.emplace_back().columns.emplace_back();
            column.sides = measures_.sides;
            FlowBlock& line = column.blocks.emplace_back();
            line.isPage = true;
            line.top = line.bottom = measures_.top;
        }
        TakeNotes(bands, sheet);
        CountLines(bands);
        // What stands in the margin of this page alone.
        std::vector<FlowBlock> hung;
        for (ParagraphBlock& text : heads_.texts[page_]) {
            PlacedParagraph& placed = *hung.emplace_back().Text();
            placed.lines = 1;
            placed.size = text.pieces.empty() ? measures_.bodySize : text.pieces[0].look.size;
            placed.block = std::move(text);
        }
        for (PictureBlock& picture : heads_.pictures[page_]) hung.push_back({std::move(picture)});
        if (!hung.empty()) HangOnPage(std::move(hung), bands);
        PageRoom room = measures_.rooms[static_cast<size_t>(heads_.kinds[page_])];
        room.top = std::max(room.top, heads_.bottoms[page_]);
        // Where a page that ends there flows over, one with a line or two comes behind it. Those that had room have it
        // still. On a slide a line or two may take another one in a font that is hardly wider.
        const PageStart next = page_ + 1 < heads_.starts.size() ? heads_.starts[page_ + 1] : PageStart::Other;
        const bool endsThere = next != PageStart::GoesOn && next != PageStart::Room;
        const int32_t lines = measures_.arePagesWhole ? 2 : endsThere ? 1 : 0;
        double spare = lines * measures_.pitches.Of(measures_.bodySize);
        if (areLettersSpaced_ && endsThere) spare = std::max(spare, kGrowth * (measures_.bottom - measures_.top));
        const double end = measures_.pages == 1 ? measures_.height - BottomOfSinglePage() : room.bottom;
        const double widest = FitIntoPage(bands, {room.top, end - spare}, measures_.bodySize, endsThere);
        ForEachBlock(bands, [&](const FlowBlock& block) {
            if (block.Picture()) ScaleTextsOn(*block.Picture(), sheet);
        });
        const bool hasBlocks = !bands.empty() && !bands[0].columns[0].blocks.empty();
        if (ways_[page_] != PageWay::Usual || (page_ > 0 && ways_[page_ - 1] != PageWay::Usual)) {
            joiner_.Close();
            joiner_.EndPage();
        }
        joiner_.BeginPage(page_, room, InkTopOf(sheet), widest);
        if (hasBlocks) joiner_.SetStart(heads_.starts[page_], bands[0].columns[0]);
        bool isFirst = true;
        const bool hasNewHeads = !bands.empty() && BeginsPart();
        const bool beginsPage = hasBlocks && joiner_.Start() != PageStart::GoesOn;
        double above = -1;
        for (FlowBand& band : bands) {
            DocumentSection& section =
                SectionFor(sheet, band.beside, band, isFirst && hasNewHeads, isFirst && beginsPage);
            PlaceIn(section, band);
            LimitStarts(section, band);
            const auto [top, bottom] = ExtentOf(band);
            if (band.isParted) joiner_.Close();
            const bool isNewSection = section_ != document_.sections.size();
            if (isNewSection) {
                joiner_.Close();
                if (above >= 0) section.before = std::clamp(top - above, 0.0, widest);
                above = -1;
            }
            const bool isLast = &band == &bands.back();
            for (FlowColumn& column : band.columns) {
                // Word processors fill one column after the other, or make those that end with the section equally
                // long.
                const bool isAnother = &column != &band.columns.front();
                const bool startsColumn =
                    isAnother && !column.blocks.empty() && (!isLast || joiner_.HasRoomFor(column, 0));
                if (isAnother && band.isParted) joiner_.Close();
                // One column may begin lower than that beside it.
                const double columnTop = &band == &bands.front() ? room.top : top;
                if (isNewSection && band.columns.size() > 1 && !isFirst && !column.blocks.empty() &&
                    column.blocks[0].top > columnTop + 2 * measures_.bodySize)
                    above = columnTop;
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
            if (box.y0 > measures_.top - kReach) top = std::min(top, box.y0);
        };
        for (const Rect& rule : sheet.rules) add(rule);
        for (const SheetArea& area : sheet.areas) {
            if (area.color != kWhite) add(area.box);
        }
        return top;
    }

    // The text of a page may begin further out than that of its section does.
    void PlaceIn(const DocumentSection& section, FlowBand& band) const {
        constexpr double kLeast = 3;
        if (section.columns != 1 || band.isWholePage) return;
        for (FlowBlock& block : band.columns[0].blocks) {
            if (!block.Text()) continue;
            double& end = block.Text()->block.end;  // beyond the side, where it is less than 0
            end = end < 0 || end > measures_.hair ? end - measures_.hair : 0;
        }
        const Span& sides = band.columns[0].sides;
        const double before = sides.left - section.start, behind = section.width - section.end - sides.right;
        if (before > -kLeast) return;
        for (FlowBlock& block : band.columns[0].blocks) {
            if (block.Table()) block.Table()->block.start += before;
            if (PictureBlock* picture = block.Picture();
                picture && !picture->isOnPaper && picture->align == ParagraphBlock::Align::Start)
                picture->start += before;
            if (!block.Text()) continue;
            ParagraphBlock& text = block.Text()->block;
            const bool isCentered = text.align == ParagraphBlock::Align::Center;
            if (text.align != ParagraphBlock::Align::End) text.start += before;
            if (isCentered || text.end > 0)
                text.end = isCentered ? text.end + behind : std::max(text.end + behind, 0.0);
            for (TabStop& tab : text.tabs) tab.position += before;
            for (BlockGround& ground : text.grounds) ground.start += ground.isOnPaper ? 0 : before;
        }
    }

    // Word processors make columns equally wide: what stood far from the side of a wider one must not fall to
    // letters.
    static void LimitStarts(const DocumentSection& section, FlowBand& band) {
        constexpr double kLeast = 0.3;
        if (section.columns < 2 || !section.widths.empty()) return;
        const double width =
            (section.width - section.start - section.end - (section.columns - 1) * section.gap) / section.columns;
        for (FlowColumn& column : band.columns) {
            for (FlowBlock& block : column.blocks) {
                if (!block.Text()) continue;
                ParagraphBlock& text = block.Text()->block;
                if (width - text.start > kLeast * width) continue;
                text.start = std::min(text.start, std::max(width / 2, 0.0));
                text.indent = std::max(text.indent, -text.start);
            }
        }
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

    // ---- Footnotes

    static std::vector<std::vector<BlockPiece>*> TextsOf(std::vector<FlowBand>& bands) {
        std::vector<std::vector<BlockPiece>*> texts;
        const auto add = [&](ParagraphBlock& text) { texts.push_back(&text.pieces); };
        ForEachBlock(bands, [&](FlowBlock& block) {
            if (block.Text()) add(block.Text()->block);
            if (block.Table()) ForEachParagraphOf(block.Table()->block, add);
        });
        return texts;
    }
    // Whether no mark refers to any of them: then they are text, and its lines have to be read as such.
    bool HasOnlyStrayNotes(std::vector<FlowBand>& bands) {
        std::vector<FoundNote> notes;
        for (const FlowBand& band : bands) {
            for (const FlowColumn& column : band.columns) std::ranges::copy(column.notes, std::back_inserter(notes));
        }
        if (notes.empty() || (notes[0].mark.empty() && !document_.footnotes.empty())) return false;
        FindMarks(bands, notes);
        return std::ranges::none_of(notes, [](const FoundNote& note) { return note.reference != nullptr; });
    }
    // A mark and its note may stand in different columns, or on two pages.
    void FindMarks(std::vector<FlowBand>& bands, std::vector<FoundNote>& notes) {
        LinkFootnotes(TextsOf(bands), notes);
        if (!waitingMarks_.empty()) LinkFootnotes(joiner_.LastTexts(), notes);
    }
    // What no mark refers to stays in the text.
    void TakeNotes(std::vector<FlowBand>& bands, const PageSheet& sheet) {
        std::vector<FoundNote> notes;
        for (FlowBand& band : bands) {
            for (FlowColumn& column : band.columns) std::ranges::move(column.notes, std::back_inserter(notes));
        }
        if (notes.empty()) return;
        if (notes[0].mark.empty() && !document_.footnotes.empty()) {
            ledger_.Book(page_, notes[0].pieces);
            JoinPieces(document_.footnotes.back().text.back().pieces, std::move(notes[0].pieces));
            notes.erase(notes.begin());
        }
        FindMarks(bands, notes);
        for (FoundNote& note : notes) {
            if (!note.reference) continue;
            ledger_.Book(page_, note.mark);
            ledger_.Book(page_, note.pieces);
            ParagraphBlock text;
            text.pieces = std::move(note.pieces);
            text.readsLeft = sheet.isMirrored;
            if (!text.pieces.empty()) text.pitch = measures_.pitches.Of(text.pieces[0].look.size);
            document_.footnotes.push_back({{std::move(text)}, std::move(note.mark), sheet.page});
            note.reference->footnote = static_cast<int32_t>(document_.footnotes.size());
        }
        std::erase_if(notes, [](const FoundNote& note) { return note.reference || note.pieces.empty(); });
        std::vector<FlowBlock>& rest = bands.back().columns.back().blocks;
        for (FoundNote& note : notes) {
            FlowBlock& block = rest.emplace_back();
            block.top = block.bottom = rest.size() > 1 ? (&block - 1)->bottom : measures_.bottom;
            PlacedParagraph& text = *block.Text();
            text.size = note.pieces[0].look.size;
            text.lines = 1;
            text.block.readsLeft = sheet.isMirrored;
            if (!note.mark.empty()) note.pieces.insert(note.pieces.begin(), {note.mark + u" ", note.pieces[0].look});
            text.block.pieces = std::move(note.pieces);
        }
    }

    std::vector<PageSheet> sheets_;
    const std::vector<ContentTag>& tags_;
    const std::vector<PageWay>& ways_;
    WordLedger ledger_{sheets_};
    DocumentMeasures measures_;             // for the paper of the page
    std::vector<DocumentMeasures> papers_;  // for that of most pages, and for others
    DocumentBlocks document_;
    LinkedPlaces places_;
    BlockJoiner joiner_{document_, measures_, tags_, places_, ledger_};
    std::vector<NumberedLines> numberedLines_;  // of the pages
    std::vector<Span> columns_;                 // with which the last page ended
    std::vector<std::u16string> waitingMarks_;
    std::vector<std::pair<int32_t, SheetComment>> comments_;  // by their pages
    size_t page_ = 0, section_ = 0;
    double heightOfFoot_ = 0;  // of the first page
    bool areLettersSpaced_ = false;
    double evenShift_ = 0;  // by which the sheets of even pages were moved to the left
    bool hasHeads_ = false;
    bool isPicture_ = false;  // the pages of the last section are pictures

    HeadsOfPages heads_;
    size_t part_ = SIZE_MAX;  // of heads_, that the last section has
};

// Pages that were joined come apart first. False when nothing is left to try.
bool MakePlainer(const std::vector<WordLedger::Pages>& faults, std::vector<PageWay>& ways) {
    const std::vector<PageWay> before = ways;
    for (const auto& [first, end] : faults) {
        for (size_t page = first; page < end; ++page)
            ways[page] = ways[page] == PageWay::Usual && end - first > 1 ? PageWay::Apart : PageWay::AsText;
    }
    return ways != before;
}

}  // namespace

DocumentBlocks ArrangeSheets(std::vector<Sheet> read, const std::vector<ContentTag>& tags) {
    constexpr int kMostTries = 4;  // a page that is plainer may change those behind it
    std::vector<PageSheet> sheets;
    for (Sheet& sheet : read) sheets.emplace_back(std::move(sheet));
    read.clear();
    std::vector<PageWay> ways(sheets.size());
    for (int tries = 1;; ++tries) {
        DocumentArranger arranger(sheets, tags, ways);
        DocumentBlocks document = arranger.Arrange();
        if (tries == kMostTries || !MakePlainer(arranger.Faults(), ways)) return document;
    }
}

}  // namespace tavro
