/*
 * Derives properties that only the document as a whole can show and writes them back into it: the
 * body look with its pitch and fonts, a look for each heading level, the alignment of short texts,
 * and the direction of paragraphs. Looks are chosen by tallying letters in a LookCounter and
 * taking the most frequent one. FindBody has to run before FindLooksOfHeadings and
 * SetAlignOfShortTexts, because both read the body it stores. SetDirections relies on nothing but
 * the letters of each paragraph.
 */
#include "engine/blocks/document/whole_text.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <utility>

#include "engine/blocks/document/all_paragraphs.h"
#include "engine/blocks/margins/page_margins.h"
#include "engine/content/reading/characters.h"
#include "engine/fonts/font_family.h"
#include "platform/base/text.h"

namespace tavro {

using Align = ParagraphBlock::Align;

void SetAlignOfShortTexts(DocumentBlocks& document) {
    constexpr size_t kMost = 5, kFew = 10;  // all but one of so many, and one of so many
    std::vector<ParagraphBlock*> shortTexts;
    size_t even = 0, all = 0;
    ForEachText(document, [&](ParagraphBlock& text) {
        // Only the font of the first piece is compared, so a text that begins in another font
        // neither votes nor is changed.
        if (text.kind == ParagraphBlock::Kind::Heading || text.pieces.empty() ||
            text.pieces[0].look.font != document.body.font)
            return;
        constexpr size_t kLong = 200;
        size_t length = 0;
        bool isWhole = text.tabs.empty();
        for (const BlockPiece& piece : text.pieces) {
            length += piece.text.size();
            isWhole &= piece.text.find_first_of(u"\t\n") == piece.text.npos;
        }
        if (length >= kLong) {
            ++all;
            even += text.align == Align::Justify;
        } else if (text.align == Align::Justify || (isWhole && text.align == Align::Start)) {
            shortTexts.push_back(&text);
        }
    });
    if (all == 0) return;
    // Of 10 long texts, 8 justified ones make the short ones justified (5 * 2 <= 10) and none
    // makes them start-aligned. With 1 to 7 the document is mixed, and each short text keeps what
    // it has.
    const bool areEven = kMost * (all - even) <= all;
    if (!areEven && kFew * even >= all) return;
    for (ParagraphBlock* text : shortTexts) text->align = areEven ? Align::Justify : Align::Start;
}

namespace {

// The looks of texts, and how many letters have them.
class LookCounter {
  public:
    void Add(const BlockPiece& piece, bool isHeading = false) {
        BlockLook look{.font = piece.look.font,
                       .size = piece.look.size,
                       .spacing = piece.look.spacing,
                       .stretch = piece.look.stretch,
                       .color = piece.look.color};
        // Outside headings, bold and italic stay unset, so emphasised words count towards the
        // plain look around them.
        if (isHeading) std::tie(look.isBold, look.isItalic) = std::tie(piece.look.isBold, piece.look.isItalic);
        const auto [place, isNew] = places_.try_emplace(
            {look.color, look.size, look.stretch, look.font, look.isBold, look.isItalic}, looks_.size());
        if (isNew) looks_.emplace_back(look, 0);
        looks_[place->second].second += piece.text.size();
        letters_ += piece.text.size();
    }
    size_t Letters() const { return letters_; }
    // Text may have letters of several widths: how wide most are says nothing about their size.
    const BlockLook* Most() const {
        // Widths are summed first, then the commonest width within the winner is taken. With 60
        // and 50 letters at size 11 in two widths and 80 at size 12, size 11 wins by 110 to 80,
        // and the width with 60 is returned. The pointer leads into looks_, so a later Add may
        // invalidate it.
        const auto withoutStretch = [](const BlockLook& look) {
            return std::tuple(look.color, look.size, look.font, look.isBold, look.isItalic);
        };
        std::map<std::tuple<uint32_t, double, std::u16string, bool, bool>, size_t> letters;
        for (const auto& [look, count] : looks_) letters[withoutStretch(look)] += count;
        const auto most = std::ranges::max_element(looks_, {}, [&](const auto& entry) {
            return std::pair(letters[withoutStretch(entry.first)], entry.second);
        });
        return most == looks_.end() ? nullptr : &most->first;
    }

  private:
    std::vector<std::pair<BlockLook, size_t>> looks_;
    size_t letters_ = 0;
    std::map<std::tuple<uint32_t, double, double, std::u16string, bool, bool>, size_t> places_;  // by what a look has
};

}  // namespace

void FindBody(DocumentBlocks& document, const LinePitches& pitches) {
    LookCounter all, withoutPrograms;
    ForEachText(document, [&](const ParagraphBlock& text) {
        for (const BlockPiece& piece : text.pieces) {
            all.Add(piece);
            if (!IsFixedWidth(piece.look.font)) withoutPrograms.Add(piece);
        }
    });
    const auto letters = static_cast<double>(withoutPrograms.Letters());
    const LookCounter& looks =
        IsTextBesidePrograms(letters, static_cast<double>(all.Letters()) - letters) ? withoutPrograms : all;
    // A document without any counted piece still gets a usable body.
    document.body = looks.Most() ? *looks.Most() : BlockLook{.font = u"Times New Roman", .size = 11};
    document.fonts = {document.body.font};
    ForEachParagraph(document, [&](const ParagraphBlock& text) {
        for (const BlockPiece& piece : text.pieces) document.fonts.insert(piece.look.font);
    });
    document.bodyPitch = pitches.Of(document.body.size);
    document.bodyBelow = document.body.size * BoxOfFamily(document.body.font).below;
}

void FindLooksOfHeadings(DocumentBlocks& document) {
    std::vector<LookCounter> levels;
    ForEachText(document, [&](const ParagraphBlock& text) {
        if (text.kind != ParagraphBlock::Kind::Heading || text.level < 1) return;
        // Levels count from 1. If only 1 and 3 occur, level 2 gets an empty counter and below
        // falls back to the body look, which keeps level - 1 a valid index.
        levels.resize(std::max(levels.size(), static_cast<size_t>(text.level)));
        for (const BlockPiece& piece : text.pieces) levels[static_cast<size_t>(text.level) - 1].Add(piece, true);
    });
    for (const LookCounter& looks : levels) document.headings.push_back(looks.Most() ? *looks.Most() : document.body);
}

void SetDirections(DocumentBlocks& document) {
    ForEachParagraph(document, [](ParagraphBlock& text) {
        if (text.kind == ParagraphBlock::Kind::Item || !text.tabs.empty()) return;
        bool hasLeft = false, hasRight = false;  // letters that run there
        for (const BlockPiece& piece : text.pieces) {
            for (const char16_t unit : piece.text) (IsRightToLeft(unit) ? hasLeft : hasRight) |= base::IsLetter(unit);
        }
        // Letters of both directions, or none at all, prove nothing, so the paragraph stays as it
        // is.
        if (hasLeft == hasRight || hasLeft == text.readsLeft) return;
        text.readsLeft = hasLeft;
        // Start and end depend on the reading direction: swapping the distances and flipping the
        // alignment keeps the text in the same place on the page.
        std::swap(text.start, text.end);
        text.indent = 0;
        if (text.align == Align::Start || text.align == Align::End)
            text.align = text.align == Align::Start ? Align::End : Align::Start;
    });
}

}  // namespace tavro
