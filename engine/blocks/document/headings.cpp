#include "engine/blocks/document/whole_text.h"

#include <algorithm>
#include <functional>
#include <map>
#include <utility>

#include "engine/blocks/document/all_paragraphs.h"
#include "engine/fonts/font_family.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr int32_t kMostLevels = 6;

struct HeadingLook {
    double size = 0;
    bool isBold = false;
    size_t depth = 1;  // of its number: that of "2.1" is 2
    // The most striking first.
    friend bool operator<(const HeadingLook& a, const HeadingLook& b) {
        return a.size != b.size ? a.size > b.size : a.isBold != b.isBold ? a.isBold > b.isBold : a.depth < b.depth;
    }
};

size_t DepthOfNumber(const ParagraphBlock& text) {
    constexpr size_t kLongest = 3;  // of each of its parts
    const std::u16string& all = text.pieces.empty() || !text.mark.empty() ? text.mark : text.pieces[0].text;
    size_t depth = 0;
    for (size_t i = 0; i < all.size();) {
        const size_t start = i;
        while (i < all.size() && base::IsDigit(all[i])) ++i;
        if (i == start || i - start > kLongest) break;
        ++depth;
        if (i == all.size() || all[i] != u'.') break;
        ++i;
    }
    return std::max<size_t>(depth, 1);
}

HeadingLook LookOf(const ParagraphBlock& text) {
    std::map<double, size_t> sizes;
    bool isBold = true, hasSmall = false, hasLetters = false;
    for (const BlockPiece& piece : text.pieces) {
        if (piece.text.find_first_not_of(u" \t\n") == std::u16string::npos) continue;
        sizes[piece.look.size] += piece.text.size();
        hasSmall |= std::ranges::any_of(piece.text, base::IsLowerCase);
        // A number behind a title may look otherwise.
        if (std::ranges::none_of(piece.text, base::IsLetter)) continue;
        hasLetters = true;
        isBold &= piece.look.isBold;
    }
    if (sizes.empty()) return {};
    const size_t depth = DepthOfNumber(text);
    if (!hasLetters) isBold = text.pieces[0].look.isBold;
    // Small capitals are smaller than the first one.
    if (!hasSmall) return {sizes.rbegin()->first, isBold, depth};
    return {std::ranges::max_element(sizes, {}, [](const auto& entry) { return entry.second; })->first, isBold, depth};
}

// Whether nothing but a number stands before the only tab of a text: "2.1", "A."
bool HasNumberAlone(const ParagraphBlock& text) {
    constexpr size_t kLongest = 8;
    std::u16string all;
    for (const BlockPiece& piece : text.pieces) all += piece.text;
    const size_t tab = all.find(u'\t');
    if (text.tabs.size() != 1 || text.tabs[0].isRight || tab > kLongest || all.rfind(u'\t') != tab) return false;
    const std::u16string number = all.substr(0, tab);
    return number.size() < 3 ||
           std::ranges::all_of(number, [](char16_t unit) { return unit == u'.' || base::IsDigit(unit); });
}

// "2.2.1 Authors" in another font than the text has, or in italics alone: so may be "1.5 m of water", the entries of a
// list of contents, and "2.2 RULES" above a page.
bool IsNumberedTitle(const ParagraphBlock& text, const BlockLook& body) {
    constexpr size_t kLongest = 100;
    std::u16string all;
    bool hasOwnFont = true;
    for (const BlockPiece& piece : text.pieces) {
        all += piece.text;
        hasOwnFont &= piece.look.font != body.font;
        if (piece.look.font == body.font && piece.look.isItalic == body.isItalic) return false;
    }
    const size_t end = all.find_first_not_of(u"0123456789.");
    if (end == all.npos || end < 3 || end + 1 == all.size() || all.size() >= kLongest ||
        all.substr(1, end - 1).find(u'.') == all.npos || (all[end] != u' ' && all[end] != u'\t'))
        return false;
    const char16_t first = all[end + 1];
    return hasOwnFont || (base::IsLetter(first) && !base::IsLowerCase(first) && !base::IsDigit(all.back()) &&
                          std::ranges::any_of(all, base::IsLowerCase));
}

bool IsPicture(const DocumentBlock& block) {
    const auto* text = std::get_if<ParagraphBlock>(&block);
    return text ? !text->pieces.empty() &&
                      std::ranges::all_of(text->pieces, [](const BlockPiece& piece) { return piece.picture.page > 0; })
                : std::holds_alternative<PictureBlock>(block);
}

// Whether a block is an entry of a list of contents.
bool IsContentsEntry(const DocumentBlock& block) {
    const auto* text = std::get_if<ParagraphBlock>(&block);
    return text && !text->tabs.empty() && text->tabs.back().hasDots;
}

bool IsOfProgram(const ParagraphBlock& text) {
    return std::ranges::all_of(text.pieces, [](const BlockPiece& piece) { return IsFixedWidth(piece.look.font); });
}

// Whether a text has signs of equations and the like, and no word. Options of programs may have them, too.
bool IsFormula(const ParagraphBlock& text) {
    constexpr std::u16string_view kSigns = u"=\u2208\u2227\u2228\u2248\u2260\u2264\u2265", kEnds = u" \t\n";
    constexpr size_t kShortestWord = 4;
    std::u16string all;
    for (const BlockPiece& piece : text.pieces) all += piece.text;
    if (all.find_first_of(kSigns) == all.npos || all.find(u'/') != all.npos) return false;
    constexpr std::u16string_view kWithin = u"-:_";
    const auto isOfWord = [&](char16_t unit) {
        return base::IsLetterOrDigit(unit) || kWithin.find(unit) != kWithin.npos;
    };
    for (size_t start = 0, end = 0; start < all.size(); start = end + 1) {
        end = std::min(all.find_first_of(kEnds, start), all.size());
        const std::u16string_view word = std::u16string_view(all).substr(start, end - start);
        if (word.size() >= kShortestWord && base::IsLetter(word[0]) && std::ranges::all_of(word, isOfWord))
            return false;
    }
    return true;
}

bool IsHeading(const ParagraphBlock& text, const HeadingLook& look, const BlockLook& body, const DocumentBlock* next,
               bool isNextHeading, bool isBelowPicture) {
    constexpr size_t kLongest = 200, kLongestSentence = 80;
    constexpr double kLarger = 1.07, kMuchLarger = 1.3, kLeast = 0.85;
    size_t length = 0, letters = 0;
    for (const BlockPiece& piece : text.pieces) {
        length += piece.text.size();
        if (piece.picture.formula) continue;
        letters += static_cast<size_t>(std::ranges::count_if(piece.text, base::IsLetterOrDigit));
    }
    // "1. Definitions" is a heading with a number, not an item.
    const bool isCounted = text.kind == ParagraphBlock::Kind::Item && ReadListMark(text.mark).format != "bullet";
    if ((text.kind != ParagraphBlock::Kind::Text && !isCounted) || text.margin || letters < 2 || length > kLongest ||
        (!text.tabs.empty() && !HasNumberAlone(text)) || (IsOfProgram(text) && !IsFixedWidth(body.font)) ||
        IsFormula(text))
        return false;
    const char16_t last = text.pieces.back().text.empty() ? u'\0' : text.pieces.back().text.back();
    const bool isSentence = length > kLongestSentence && last == u'.';
    if (look.size > (isSentence ? kMuchLarger : kLarger) * body.size) return true;
    if (IsNumberedTitle(text, body) && look.size > body.size - 0.3 && next &&
        std::holds_alternative<ParagraphBlock>(*next))
        return true;
    if (!look.isBold || look.size < kLeast * body.size || text.align == ParagraphBlock::Align::End ||
        (isBelowPicture && text.align == ParagraphBlock::Align::Center))
        return false;
    // Bold letters of the usual size: only above other text.
    const auto* below = next ? std::get_if<ParagraphBlock>(next) : nullptr;
    return below && (isNextHeading || !LookOf(*below).isBold) && length < kLongest / 2 && last != u':' &&
           last != u'.' && last != u',';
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
    ForEachText(document, [&](ParagraphBlock& text) {
        ++texts;
        if (text.tagHeading > 0) headings.push_back(&text);
    });
    if (headings.empty() || 2 * headings.size() > texts) return false;
    for (ParagraphBlock* heading : headings) MakeHeading(*heading, heading->tagHeading);
    return true;
}

}  // namespace

void FindHeadings(DocumentBlocks& document) {
    if (SetTaggedHeadings(document)) return;
    struct Alike {
        size_t all = 0, aboveAlike = 0;
    };
    std::map<HeadingLook, std::vector<ParagraphBlock*>> found;
    std::map<std::pair<double, bool>, Alike> counts;  // by size and boldness
    for (DocumentSection& section : document.sections) {
        HeadingLook next;  // of the heading below; its size is 0 if that is none
        for (size_t i = section.blocks.size(); i-- > 0;) {
            auto* text = std::get_if<ParagraphBlock>(&section.blocks[i]);
            const HeadingLook look = text ? LookOf(*text) : HeadingLook{};
            const DocumentBlock* below = i + 1 < section.blocks.size() ? &section.blocks[i + 1] : nullptr;
            const DocumentBlock* above = i > 0 ? &section.blocks[i - 1] : nullptr;
            // A part of a list of contents, and not the next list
            constexpr double kLarger = 1.1;
            const bool isAmongEntries = above && below && IsContentsEntry(*above) && IsContentsEntry(*below) &&
                                        look.size < kLarger * document.body.size;
            if (text && !isAmongEntries &&
                IsHeading(*text, look, document.body, below, next.size > 0, above && IsPicture(*above))) {
                found[look].push_back(text);
                Alike& alike = counts[{look.size, look.isBold}];
                ++alike.all;
                alike.aboveAlike += next.size == look.size && next.isBold == look.isBold && next.depth <= look.depth;
                next = look;
            } else {
                next = {};
            }
        }
    }
    // Headings stand above text. What mostly stands above its like is text itself.
    std::erase_if(found, [&](const auto& entry) {
        constexpr size_t kMany = 4;
        const Alike& alike = counts[{entry.first.size, entry.first.isBold}];
        return alike.all >= kMany && 2 * alike.aboveAlike > alike.all;
    });
    // The lines of a title page may each have a look of their own. Where there are too few levels, looks that are rare
    // share that of the look before. Looks of alike chapters, which all come as often, are not rare.
    std::vector<size_t> sizes;
    for (const auto& [look, headings] : found) sizes.push_back(headings.size());
    std::ranges::sort(sizes, std::greater());
    const size_t rare =
        sizes.size() > kMostLevels ? std::min(sizes[kMostLevels], std::max<size_t>(sizes[2], 2) - 1) : 0;
    int32_t level = 0;
    for (auto& [look, headings] : found) {
        level += headings.size() > rare;
        for (ParagraphBlock* heading : headings) MakeHeading(*heading, std::clamp(level, 1, kMostLevels));
    }
}

}  // namespace tavro
