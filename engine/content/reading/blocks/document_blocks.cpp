#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <utility>

#include "engine/api/page_blocks.h"
#include "engine/content/reading/blocks/headings.h"
#include "engine/content/reading/blocks/linked_places.h"
#include "engine/content/reading/blocks/lists.h"
#include "engine/content/reading/blocks/margin_notes.h"
#include "engine/content/reading/blocks/page_flow.h"
#include "engine/content/reading/blocks/running_heads.h"
#include "engine/content/reading/blocks/sheet_tags.h"
#include "platform/base/median.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

class DocumentArranger {
  public:
    DocumentArranger(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags)
        : sheets_(std::move(sheets)), tags_(tags) {}

    DocumentBlocks Arrange() {
        ApplyTags(sheets_, tags_);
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
        FindBody();
        FindHeadings(document_);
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
        for (const PageSheet& sheet : sheets_) {
            if (sheet.words.empty() || std::abs(sheet.width - sheets_[0].width) > 1) continue;
            if (sheet.look != PageSheet::Look::Text) continue;
            WordIndices words(sheet.words.size());
            std::iota(words.begin(), words.end(), 0u);
            std::erase_if(words, [&](uint32_t i) { return sheet.words[i].isInMargin; });
            const std::vector<SheetLine> lines = LinesOfWords(sheet, std::move(words));
            for (const SheetLine& line : lines) {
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

    // Whether a page begins a chapter with heads of its own. Where they change in the middle of a text, it stays whole.
    bool HasNewHeads(const std::vector<FlowBand>& bands) const {
        if (heads_.texts.empty() || bands.empty() || bands[0].columns.empty() || bands[0].columns[0].blocks.empty())
            return false;
        if (page_ == 0 || document_.sections.empty()) return true;
        const int32_t now = document_.sections[chapter_].heads, own = HeadsOf(page_), next = HeadsOf(page_ + 1);
        if (own == now && (next < 0 || next == now)) return false;
        return BeginsPage(bands[0].columns[0], 0) || (own >= 0 && AreRoman(own) != AreRoman(now));
    }

    void SetHeads(DocumentSection& section) {
        const int32_t own = HeadsOf(page_), next = HeadsOf(page_ + 1);
        const bool isFirst = document_.sections.size() == 1;
        DocumentSection& before = document_.sections[chapter_];
        // A chapter of one page has but those.
        if (!isFirst && chapterPage_ + 1 == page_) before.heads = before.headsOnFirst;
        const bool wereRoman = !isFirst && AreRoman(before.heads);
        section.hasNewHeads = true;
        section.headsOnFirst = own;
        section.heads = next >= 0 ? next : own;
        const bool areRoman = AreRoman(section.heads);
        const auto page = static_cast<int32_t>(page_);
        if (isFirst || areRoman != wereRoman) section.firstNumber = areRoman ? page + 1 : page + heads_.firstNumber;
        section.firstNumber = std::max(section.firstNumber, 0);
        chapter_ = document_.sections.size() - 1;
        chapterPage_ = page_;
    }

    DocumentSection& SectionFor(const PageSheet& sheet, size_t columns, const FlowBand& band, bool hasNewHeads) {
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
        section.startsPage = document_.sections.empty() || hasNewHeads || !isSameSize(document_.sections.back());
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
        if (hasNewHeads) {
            SetHeads(added);
        } else if (chapter_ + 1 < document_.sections.size()) {
            added.heads = document_.sections[chapter_].heads;
        }
        return added;
    }

    void AddPage(const PageSheet& sheet, std::vector<FlowBand> bands) {
        if (pageCount_ == 0) {
            pageCount_ = sheets_.size();
            usualWidth_ = sheet.width;
        }
        TakeNotes(bands, sheet.isMirrored);
        bool isFirst = true;
        const bool hasNewHeads = HasNewHeads(bands);
        for (FlowBand& band : bands) {
            DocumentSection& section = SectionFor(sheet, band.beside, band, isFirst && hasNewHeads);
            if (section_ != document_.sections.size()) Close();
            for (FlowColumn& column : band.columns) {
                AddColumn(section, column, isFirst, sheet);
                isFirst = false;
            }
            section_ = document_.sections.size();
        }
    }

    // ---- Blocks

    void AddColumn(DocumentSection& section, FlowColumn& column, bool startsPage, const PageSheet& sheet) {
        size_t skipped = 0;
        double bottom = -1;
        for (size_t i = 0; i < column.blocks.size(); ++i) {
            FlowBlock& block = column.blocks[i];
            const Rect box{column.sides.left, block.top, column.sides.right, block.bottom};
            if (i == skipped && Continue(block)) {
                bottom = block.bottom;
                isOpen_ = true;
                AddPlace(sheet, box);
                if (block.kind == FlowBlock::Kind::Picture) ++skipped;
                continue;
            }
            const double before = bottom < 0 ? 0 : std::max(0.0, block.top - bottom);
            const bool isAtTop = i == 0 && startsPage;
            const bool isInNewSection = section.blocks.empty() && !hasLast_ && section.startsPage;
            const bool isNewPage = isAtTop && !isInNewSection && BeginsPage(column, i);
            const bool isLowered = isNewPage || (isAtTop && isInNewSection);
            Push(section, std::move(block),
                 bottom < 0 ? (isLowered ? std::max(0.0, block.top - measures_.top) : 0) : before, isNewPage,
                 i + 1 == column.blocks.size());
            bottom = last_.bottom;
            AddPlace(sheet, box);
        }
        // Notes take room from the text, wherever on the page they stand.
        if (bottom >= 0 || column.notes.empty()) pageBottom_ = bottom;
        pageBottom_ += column.notesHeight;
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
        if (block.top - measures_.top > kLowered || block.picture.isWholePage) return true;  // as on a title page
        double need = block.bottom - block.top;
        if (block.kind == FlowBlock::Kind::Text) {
            need = std::min(need, 2.2 * block.text.block.pitch);
            // Headings stay with the text that follows.
            if (i + 1 < column.blocks.size() && block.text.lines < 3)
                need = std::min(column.blocks[i + 1].bottom, column.blocks[i + 1].top + 40) - block.top;
        }
        if (block.kind == FlowBlock::Kind::Table) need = std::min(need, 60.0);
        return measures_.bottom - pageBottom_ > need + 30;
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
        if (text.isIndented && before.block.kind != ParagraphBlock::Kind::Item) return false;
        if (before.room > block.need + 0.5) return false;
        // A few words on a page by themselves
        if (before.lastReach < 0.25 * usualWidth_ / static_cast<double>(document_.sections[into_].columns))
            return false;
        const auto isBold = [](const ParagraphBlock& one) {
            return std::ranges::all_of(one.pieces, [](const BlockPiece& piece) { return piece.look.isBold; });
        };
        if (isBold(before.block) != isBold(text.block)) return false;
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
        before.room = text.room;
        last_.bottom = block.bottom;
        return true;
    }

    void Push(DocumentSection& section, FlowBlock block, double before, bool startsPage, bool isOpen) {
        Close(&section);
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
        last_ = std::move(block);
        hasLast_ = true;
        isOpen_ = isOpen;
        into_ = document_.sections.size() - 1;
    }

    // What is complete goes to the others.
    void Close(const DocumentSection* = nullptr) {
        if (!hasLast_) return;
        std::vector<DocumentBlock>& blocks = document_.sections[into_].blocks;
        if (last_.kind == FlowBlock::Kind::Text) {
            blocks.emplace_back(std::move(last_.text.block));
        } else if (last_.kind == FlowBlock::Kind::Table) {
            blocks.emplace_back(std::move(last_.table.block));
        } else {
            if (const ContentTag* tag = FindTag(tags_, last_.picture.page, last_.pictureMark))
                last_.picture.alternate = tag->alternate;
            blocks.emplace_back(std::move(last_.picture));
        }
        hasLast_ = false;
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
    size_t chapter_ = 0, chapterPage_ = 0;  // the section with which the last heads began, and its page
    size_t pageCount_ = 0, section_ = 0, into_ = 0;
    double usualWidth_ = 0, pageBottom_ = 0;

    FlowBlock last_;  // that what comes next may go on with
    bool hasLast_ = false, isOpen_ = false;
};

}  // namespace

DocumentBlocks ArrangeSheets(std::vector<PageSheet> sheets, const std::vector<ContentTag>& tags) {
    return DocumentArranger(std::move(sheets), tags).Arrange();
}

}  // namespace tavro
