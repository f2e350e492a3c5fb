/*
 * Settles what a single block can't tell by comparing it with the rest of the document: the most
 * used look, the room above blocks that stood at the top of a page, and whether short paragraphs
 * are justified. Each function gathers its evidence over all sections first and changes blocks
 * only afterwards. FindBody has to come before SetAlignOfShortTexts, which compares fonts with the
 * body it finds.
 */
#include "engine/content/reading/blocks/common_looks.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

#include "platform/base/median.h"

namespace tavro {

void SetRoomOfTops(DocumentBlocks& document, std::vector<std::pair<size_t, size_t>> tops, double bodySize) {
    using Kind = std::tuple<size_t, ParagraphBlock::Kind, int32_t, int64_t, bool>;
    // Headings are compared by level alone, other paragraphs by size and by whether their first
    // line is indented. Sizes are rounded to half points, so 11 and 11.2 are one kind while 11.3
    // is another.
    const auto kindOf = [](const DocumentBlock& block) {
        const auto* text = std::get_if<ParagraphBlock>(&block);
        if (!text || text->pieces.empty()) return Kind{block.index(), {}, 0, 0, false};
        const bool isHeading = text->kind == ParagraphBlock::Kind::Heading;
        return Kind{0, text->kind, text->level, isHeading ? 0 : std::llround(2 * text->pieces[0].look.size),
                    !isHeading && text->indent > 0};
    };
    // The return type must be spelled out as a reference in both lambdas, or assigning through it
    // wouldn't reach the block.
    const auto roomOf = [](DocumentBlock& block) -> double& {
        return std::visit([](auto& one) -> double& { return one.before; }, block);
    };
    // The binary search below relies on this order.
    std::ranges::sort(tops);
    std::map<Kind, std::vector<base::WeightedValue>> rooms;
    for (size_t section = 0; section < document.sections.size(); ++section) {
        std::vector<DocumentBlock>& blocks = document.sections[section].blocks;
        // The first block of a section has nothing above it within the section, so its room is no
        // sample.
        for (size_t i = 1; i < blocks.size(); ++i) {
            if (std::ranges::binary_search(tops, std::pair(section, i)) ||
                std::visit([](const auto& one) { return one.startsPage; }, blocks[i]))
                continue;
            rooms[kindOf(blocks[i])].push_back({roomOf(blocks[i]), 1});
        }
    }
    std::map<Kind, double> usual;
    // All medians are taken before any block is changed. A few odd distances hardly move a median,
    // unlike a mean.
    for (auto& [kind, values] : rooms) usual[kind] = base::MedianOf(std::move(values));
    for (const auto& [section, i] : tops) {
        std::vector<DocumentBlock>& blocks = document.sections[section].blocks;
        if (i == 0 || i >= blocks.size()) continue;
        const auto isFigure = [&](size_t k) {
            return k < blocks.size() && !std::holds_alternative<ParagraphBlock>(blocks[k]);
        };
        const auto room = usual.find(kindOf(blocks[i]));
        // A kind seen nowhere else keeps the room it has.
        if (room != usual.end()) roomOf(blocks[i]) = room->second;
        // With what is written above it
        if (isFigure(i) || isFigure(i + 1)) roomOf(blocks[i]) = std::max(roomOf(blocks[i]), bodySize);
    }
}

void SetAlignOfShortTexts(DocumentBlocks& document) {
    std::vector<ParagraphBlock*> shortTexts;
    size_t even = 0, all = 0;
    for (DocumentSection& section : document.sections) {
        for (DocumentBlock& block : section.blocks) {
            auto* text = std::get_if<ParagraphBlock>(&block);
            if (!text || text->kind == ParagraphBlock::Kind::Heading || text->pieces.empty() ||
                text->pieces[0].look.font != document.body.font)
                continue;
            constexpr size_t kLong = 200;
            size_t length = 0;
            for (const BlockPiece& piece : text->pieces) length += piece.text.size();
            const bool isWhole = text->tabs.empty() && std::ranges::all_of(text->pieces, [](const BlockPiece& piece) {
                                     return piece.text.find_first_of(u"\t\n") == piece.text.npos;
                                 });
            // Long texts are the witnesses. Short ones are only remembered, since the verdict
            // needs the whole document; the pointers stay good because no block is added or
            // removed.
            if (length >= kLong) {
                ++all;
                even += text->align == ParagraphBlock::Align::Justify;
            } else if (isWhole && text->align == ParagraphBlock::Align::Start) {
                shortTexts.push_back(text);
            }
        }
    }
    // At least four in five long texts must be justified: of 10, 8 are enough and 7 are not.
    // Without long texts nothing changes.
    if (all == 0 || 5 * even < 4 * all) return;
    for (ParagraphBlock* text : shortTexts) text->align = ParagraphBlock::Align::Justify;
}

void FindBody(DocumentBlocks& document, const LinePitches& pitches) {
    std::vector<std::pair<BlockLook, size_t>> looks;
    for (const DocumentSection& section : document.sections) {
        for (const DocumentBlock& block : section.blocks) {
            const auto* text = std::get_if<ParagraphBlock>(&block);
            if (!text) continue;
            for (const BlockPiece& piece : text->pieces) {
                // Only font, size and color are compared, so pieces that differ in other ways
                // count as one look.
                const BlockLook look{.font = piece.look.font, .size = piece.look.size, .color = piece.look.color};
                const auto place = std::ranges::find(looks, look, &std::pair<BlockLook, size_t>::first);
                if (place == looks.end()) {
                    looks.emplace_back(look, piece.text.size());
                } else {
                    // Looks are weighed by the length of their text, so many short pieces don't
                    // outweigh a few long ones.
                    place->second += piece.text.size();
                }
            }
        }
    }
    if (looks.empty()) {
        document.body = {.font = u"Times New Roman", .size = 11};
    } else {
        // Where two looks have equally much text, the one met first wins.
        document.body = std::ranges::max_element(looks, {}, &std::pair<BlockLook, size_t>::second)->first;
    }
    document.bodyPitch = pitches.Of(document.body.size);
}

}  // namespace tavro
