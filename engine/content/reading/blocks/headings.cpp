#include "engine/content/reading/blocks/headings.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <utility>

#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr int32_t kMostLevels = 6;

struct HeadingLook {
    double size;
    bool isBold;
    // The most striking first.
    friend bool operator<(const HeadingLook& a, const HeadingLook& b) {
        return a.size != b.size ? a.size > b.size : a.isBold > b.isBold;
    }
};

HeadingLook LookOf(const ParagraphBlock& text) {
    std::map<double, size_t> sizes;
    bool isBold = true;
    for (const BlockPiece& piece : text.pieces) {
        if (piece.text.find_first_not_of(u" \t\n") == std::u16string::npos) continue;
        sizes[piece.look.size] += piece.text.size();
        isBold &= piece.look.isBold;
    }
    if (sizes.empty()) return {0, false};
    return {std::ranges::max_element(sizes, {}, [](const auto& entry) { return entry.second; })->first, isBold};
}

// Nothing but a number stands before its only tab: "2.1", "A."
bool HasNumberAlone(const ParagraphBlock& text) {
    constexpr size_t kLongest = 8;
    std::u16string all;
    for (const BlockPiece& piece : text.pieces) all += piece.text;
    const size_t tab = all.find(u'\t');
    if (text.tabs.size() != 1 || text.tabs[0].isRight || tab == 0 || tab > kLongest || all.rfind(u'\t') != tab)
        return false;
    const std::u16string number = all.substr(0, tab);
    return number.size() < 3 ||
           std::ranges::all_of(number, [](char16_t unit) { return unit == u'.' || base::IsDigit(unit); });
}

// "2.2.1 Authors" in other letters than the text has
bool IsNumberedTitle(const ParagraphBlock& text, const BlockLook& body) {
    constexpr size_t kLongest = 100;
    std::u16string all;
    for (const BlockPiece& piece : text.pieces) {
        all += piece.text;
        if (piece.look.font == body.font) return false;
    }
    const size_t end = all.find_first_not_of(u"0123456789.");
    return end != all.npos && end > 2 && all.size() < kLongest && all.substr(1, end - 1).find(u'.') != all.npos &&
           all[0] != u'.' && (all[end] == u' ' || all[end] == u'\t');
}

bool IsHeading(const ParagraphBlock& text, const HeadingLook& look, const BlockLook& body, const DocumentBlock* next) {
    constexpr size_t kLongest = 200;
    constexpr double kLarger = 1.07;
    size_t length = 0, letters = 0;
    for (const BlockPiece& piece : text.pieces) {
        length += piece.text.size();
        if (piece.picture.formula) continue;
        letters += static_cast<size_t>(std::ranges::count_if(piece.text, base::IsLetterOrDigit));
    }
    // "1. Definitions" is a heading with a number, not an item.
    const bool isCounted = text.kind == ParagraphBlock::Kind::Item && ReadListMark(text.mark).format != "bullet";
    if ((text.kind != ParagraphBlock::Kind::Text && !isCounted) || text.margin || letters < 2 || length > kLongest ||
        (!text.tabs.empty() && !HasNumberAlone(text)))
        return false;
    if (look.size > kLarger * body.size) return true;
    if (IsNumberedTitle(text, body) && look.size > body.size - 0.3 && next &&
        std::holds_alternative<ParagraphBlock>(*next))
        return true;
    if (!look.isBold || body.isBold || look.size < body.size - 0.3 || text.align == ParagraphBlock::Align::End)
        return false;
    // Bold letters of the usual size: only above other text.
    const auto* below = next ? std::get_if<ParagraphBlock>(next) : nullptr;
    const char16_t last = text.pieces.back().text.empty() ? u'\0' : text.pieces.back().text.back();
    return below && !LookOf(*below).isBold && length < kLongest / 2 && last != u':' && last != u'.' && last != u',';
}

void MakeHeading(ParagraphBlock& text, int32_t level) {
    if (text.kind == ParagraphBlock::Kind::Item && !text.pieces.empty())
        text.pieces.insert(text.pieces.begin(), {std::exchange(text.mark, {}) + u"\t", text.pieces[0].look});
    text.kind = ParagraphBlock::Kind::Heading;
    text.level = level;
}

// Whether the tags say which paragraphs are headings.
bool SetTaggedHeadings(DocumentBlocks& document) {
    std::vector<ParagraphBlock*> headings;
    size_t texts = 0;
    for (DocumentSection& section : document.sections) {
        for (DocumentBlock& block : section.blocks) {
            auto* text = std::get_if<ParagraphBlock>(&block);
            if (!text) continue;
            ++texts;
            if (text->tagHeading > 0) headings.push_back(text);
        }
    }
    if (headings.empty() || 2 * headings.size() > texts) return false;
    for (ParagraphBlock* heading : headings) MakeHeading(*heading, heading->tagHeading);
    return true;
}

}  // namespace

void FindHeadings(DocumentBlocks& document) {
    if (SetTaggedHeadings(document)) return;
    std::map<HeadingLook, std::vector<ParagraphBlock*>> found;
    for (DocumentSection& section : document.sections) {
        for (size_t i = 0; i < section.blocks.size(); ++i) {
            auto* text = std::get_if<ParagraphBlock>(&section.blocks[i]);
            if (!text) continue;
            const HeadingLook look = LookOf(*text);
            if (IsHeading(*text, look, document.body, i + 1 < section.blocks.size() ? &section.blocks[i + 1] : nullptr))
                found[look].push_back(text);
        }
    }
    int32_t level = 1;
    for (auto& [look, headings] : found) {
        for (ParagraphBlock* heading : headings) MakeHeading(*heading, level);
        level = std::min(level + 1, kMostLevels);
    }
}

}  // namespace tavro
