/*
 * Splits the written marks of list items into value, format and brackets, and tells which items
 * share a list. CountLists walks the blocks of each section in order with a stack of open lists,
 * the outermost first: an item closes the deeper ones, then goes on with the innermost that is
 * left or opens its own. Headings must have been found before, since each of them closes all open
 * lists.
 */
#include "engine/blocks/document/whole_text.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/blocks/sheet/sheet_lines.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

struct OpenList {
    double start;
    int32_t level;  // by its tags, or 0
    ListMark last;
    std::u16string mark;
    int32_t number;
};

// The text of an item may go on below its mark.
double StartOfText(const ParagraphBlock& item) {
    // With a negative indent the mark hangs out before the start, so the text begins at the start
    // itself. Otherwise the first tab leads to it: a start of 36 with a tab at 54 gives 54.
    return item.indent < 0 || item.tabs.empty() ? item.start : item.tabs[0].position;
}

}  // namespace

WrittenListMark ReadListMark(const std::u16string& text) {
    const std::optional<ListMark> mark = ParseListMark(text);
    WrittenListMark written;
    if (!mark || mark->kind == ListMark::Kind::Bullet) return written;
    const size_t start = text.front() == u'(' || text.front() == 0xFF08 ? 1 : 0;
    const bool isUpper = text[start] >= u'A' && text[start] <= u'Z';
    written.value = mark->value;
    written.before = text.substr(0, start);
    // A circled number is one sign with nothing behind it: its last character would be the number
    // itself.
    if (mark->kind != ListMark::Kind::Circled) written.behind = text.substr(text.size() - 1);
    // In the order of ListMark::Kind, whose value is the index here.
    constexpr std::string_view kFormats[] = {
        "bullet",           "decimal",         "lowerLetter",          "lowerRoman",
        "decimalFullWidth", "chineseCounting", "decimalEnclosedCircle"};
    written.format = kFormats[static_cast<size_t>(mark->kind)];
    // Swaps the five letters of "lower": "lowerRoman" becomes "upperRoman".
    if (isUpper) written.format.replace(0, 5, "upper");
    return written;
}

void CountLists(DocumentBlocks& document) {
    constexpr double kSameStart = 3;
    constexpr int32_t kDeepest = 8;
    int32_t count = 0;
    for (DocumentSection& section : document.sections) {
        std::vector<OpenList> open;
        for (DocumentBlock& block : section.blocks) {
            auto* text = std::get_if<ParagraphBlock>(&block);
            if (text && text->kind == ParagraphBlock::Kind::Heading) open.clear();
            if (!text || text->kind != ParagraphBlock::Kind::Item) continue;
            // Clauses such as "1.1", which only tags tell, keep their numbers as text.
            const std::optional<ListMark> parsed = ParseListMark(text->mark);
            if (!parsed && std::ranges::any_of(text->mark, base::IsDigit)) continue;
            // So do boxes: each is ticked by itself.
            if (text->mark.find_first_of(u"☐☑☒❏") != text->mark.npos) continue;
            const ListMark mark = parsed.value_or(ListMark{});
            // How much deeper than a list this item stands
            const auto depthIn = [&](const OpenList& list) {
                const double depth = StartOfText(*text) - list.start;
                if (std::abs(depth) > kSameStart) return depth > 0 ? 1 : -1;
                // Some lists aren't indented, and some programs tag an inner one as the outer.
                return list.level && text->tagLevel ? text->tagLevel - list.level : 0;
            };
            while (!open.empty() && depthIn(open.back()) < 0) open.pop_back();
            // Bullets need the same sign, numbers the next value and the same ending: "2." goes on
            // after "1.", but "2)" begins another list.
            const auto goesOn = [&](const OpenList& list) {
                if (depthIn(list) != 0) return false;
                if (mark.kind == ListMark::Kind::Bullet) return list.mark == text->mark;
                return list.last.kind == mark.kind && list.last.value + 1 == mark.value &&
                       list.mark.back() == text->mark.back();
            };
            if (open.empty() || !goesOn(open.back())) {
                // A list that stands just as deep is replaced, so that the new one isn't nested in
                // it.
                if (!open.empty() && depthIn(open.back()) == 0) open.pop_back();
                open.push_back({StartOfText(*text), text->tagLevel, mark, text->mark, ++count});
            }
            open.back().last = mark;
            open.back().mark = text->mark;
            text->list = open.back().number;
            // Where texts begin at 36, 54 and 36, the items "1.", "a." and "2." get the levels 0,
            // 1 and 0, and the third is in the list of the first again.
            text->level = std::min(static_cast<int32_t>(open.size()) - 1, kDeepest);
        }
    }
}

}  // namespace tavro
