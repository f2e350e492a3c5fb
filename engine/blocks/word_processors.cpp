#include <algorithm>
#include <cmath>
#include <map>
#include <string>
#include <tuple>

#include "engine/api/page_blocks.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

// How word processors set what a document says. Where that is known only while pages are arranged, it is found there:
// how much room is left on each (`pages/page_fit.h`), and what stays on the page of what follows (BlockJoiner).
namespace tavro {
namespace {

// Columns of unlike widths are as wide as their longest lines, which must not need another one for a hair.
void WidenColumns(DocumentSection& section) {
    constexpr double kMost = 3, kShare = 0.25;  // of the gap
    if (section.widths.empty()) return;
    const double hair = std::min(kMost, kShare * section.gap);
    for (size_t i = 0; i + 1 < section.widths.size(); ++i) section.widths[i] += hair;
    section.gap -= hair;
}

// All others become equally wide: what stood far from the side of a wider one must not fall to letters.
void LimitStarts(DocumentSection& section) {
    constexpr double kLeast = 0.3;
    if (section.columns < 2 || !section.widths.empty()) return;
    const double width =
        (section.width - section.start - section.end - (section.columns - 1) * section.gap) / section.columns;
    for (DocumentBlock& block : section.blocks) {
        auto* text = std::get_if<ParagraphBlock>(&block);
        if (!text || width - text->start > kLeast * width) continue;
        text->start = std::min(text->start, std::max(width / 2, 0.0));
        text->indent = std::max(text->indent, -text->start);
    }
}

// One line is drawn for paragraphs that follow each other, unless their lines differ.
void PartLines(DocumentSection& section) {
    constexpr double kOther = 0.125;
    for (const auto line : {&ParagraphBlock::lineAbove, &ParagraphBlock::lineBelow}) {
        for (size_t i = 1; i < section.blocks.size(); ++i) {
            const auto* above = std::get_if<ParagraphBlock>(&section.blocks[i - 1]);
            auto* text = std::get_if<ParagraphBlock>(&section.blocks[i]);
            if (!above || !text || !(above->*line) || !(text->*line)) continue;
            const double thickness = (above->*line)->thickness;
            double& own = (text->*line)->thickness;
            if (std::abs(thickness - own) < kOther) own = thickness + (i % 2 ? kOther : -kOther);
        }
    }
}

// Pages begin elsewhere as soon as somebody writes on. Then what was at the top of a column needs the room that others
// of its kind have above them.
void SetRoomOfTops(DocumentBlocks& document) {
    using Kind = std::tuple<size_t, ParagraphBlock::Kind, int32_t, int64_t, bool>;
    const auto kindOf = [](const DocumentBlock& block) {
        const auto* text = std::get_if<ParagraphBlock>(&block);
        if (!text || text->pieces.empty()) return Kind{block.index(), {}, 0, 0, false};
        const bool isHeading = text->kind == ParagraphBlock::Kind::Heading;
        return Kind{0, text->kind, text->level, isHeading ? 0 : std::llround(2 * text->pieces[0].look.size),
                    !isHeading && text->indent > 0};
    };
    std::map<Kind, std::vector<base::WeightedValue>> rooms;
    for (const DocumentSection& section : document.sections) {
        for (size_t i = 1; i < section.blocks.size(); ++i) {
            const BlockBase& base = BaseOf(section.blocks[i]);
            if (!base.roomAtTop && !base.startsPage) rooms[kindOf(section.blocks[i])].push_back({base.before, 1});
        }
    }
    std::map<Kind, double> usual;
    for (auto& [kind, values] : rooms) usual[kind] = base::MedianOf(std::move(values));
    for (DocumentSection& section : document.sections) {
        std::vector<DocumentBlock>& blocks = section.blocks;
        const auto isFigure = [&](size_t i) {
            return i < blocks.size() && !std::holds_alternative<ParagraphBlock>(blocks[i]);
        };
        for (size_t i = 1; i < blocks.size(); ++i) {
            BlockBase& base = BaseOf(blocks[i]);
            if (!base.roomAtTop) continue;
            const auto room = usual.find(kindOf(blocks[i]));
            base.before = std::max(room == usual.end() ? base.before : room->second, *base.roomAtTop);
            // With what is written above it
            if (isFigure(i) || isFigure(i + 1)) base.before = std::max(base.before, document.body.size);
        }
    }
}

// Leaves out the marks of notes to which word processors count by themselves.
void CountNotes(DocumentBlocks& document) {
    std::map<int32_t, int32_t> counts;  // of the notes of each page
    const auto isNumber = [](const NoteBlock& note, int32_t number) {
        return base::EncodeUtf8(note.mark) == std::to_string(number);
    };
    document.areNotesCountedByPage =
        std::ranges::all_of(document.footnotes,
                            [&](const NoteBlock& note) { return isNumber(note, ++counts[note.page]); }) &&
        counts.size() > 1;
    int32_t next = 1;
    for (NoteBlock& note : document.footnotes) {
        if (document.areNotesCountedByPage || isNumber(note, next)) {
            note.mark.clear();
            ++next;
        }
    }
}

}  // namespace

void AdaptToWordProcessors(DocumentBlocks& document) {
    for (DocumentSection& section : document.sections) {
        WidenColumns(section);
        LimitStarts(section);
        PartLines(section);
    }
    SetRoomOfTops(document);
    CountNotes(document);
}

}  // namespace tavro
