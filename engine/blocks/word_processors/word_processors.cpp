#include <algorithm>
#include <cmath>
#include <map>
#include <string>

#include "engine/api/page_blocks.h"
#include "engine/blocks/word_processors/column_starts.h"
#include "engine/blocks/word_processors/head_rooms.h"
#include "engine/blocks/word_processors/page_fit.h"
#include "platform/base/text.h"

// How word processors set what a document says: what they do by themselves is left to them.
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

// Word processors send no single line ahead, and leave none behind, unless they are told to.
void SetLoneLines(DocumentBlocks& document) {
    for (DocumentSection& section : document.sections) {
        for (DocumentBlock& block : section.blocks) {
            auto* text = std::get_if<ParagraphBlock>(&block);
            if (text && text->parts.size() > 1)
                text->hasLoneLine = std::ranges::count(text->parts, 1u, &BlockPart::lines) > 0;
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
    std::vector<NoteBlock*> counted;
    for (NoteBlock& note : document.footnotes) {
        if (document.areNotesCountedByPage || isNumber(note, static_cast<int32_t>(counted.size()) + 1))
            counted.push_back(&note);
    }
    // Where these are few, each chapter begins with 1, and comes to the next number of the document by chance.
    if (2 * counted.size() < document.footnotes.size()) {
        size_t first = 0;
        while (first < counted.size() && counted[first] == counted[0] + first) ++first;
        counted.resize(first);
    }
    for (NoteBlock* note : counted) note->mark.clear();
}

}  // namespace

void AdaptToWordProcessors(DocumentBlocks& document) {
    SetHeadRooms(document);
    FitPages(document);
    SetColumnStarts(document);
    SetLoneLines(document);
    for (DocumentSection& section : document.sections) {
        WidenColumns(section);
        LimitStarts(section);
        PartLines(section);
    }
    CountNotes(document);
}

}  // namespace tavro
