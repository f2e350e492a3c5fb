/*
 * Turns pages into plain text for two uses: counting words and showing the text in lines of a
 * given width. For the count, ShowWordCount() passes the text of each page to TextCounts::Add()
 * and reports the sums. For the lines, ParagraphsOf() has a page arranged into blocks and flattens
 * these into strings, which BuildReflowLines() then wraps with a measuring function from its
 * caller. The two paths read the page in different ways and share no state.
 */
#include "app/reading_aids/text/plain_text.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <variant>

#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "engine/api/page_blocks.h"
#include "platform/base/text.h"
#include "platform/base/text_fields.h"

namespace rireriredor::reading_aids {
namespace {

constexpr std::u16string_view kWhitespace =
    u"\t\n\v\f\r "
    u"\u0085\u00A0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008\u2009\u200A\u2028\u2029\u202F\u205F"
    u"\u3000";
constexpr char16_t kCounting[] = u"Counting words...";

bool IsWhitespace(char16_t c) {
    // Printable ASCII is the common case and is settled without searching the list.
    return (c <= u' ' || c > u'~') && kWhitespace.find(c) != std::u16string_view::npos;
}

// Lines to write on are tabs in a paragraph. One that goes on from underlined words has been written on.
std::u16string TextOf(const tavro::ParagraphBlock& paragraph) {
    constexpr char16_t kLine[] = u"__________";
    std::ptrdiff_t tabs = 0;
    for (const tavro::BlockPiece& piece : paragraph.pieces) tabs += std::ranges::count(piece.text, u'\t');
    // Tab characters and tab descriptions are matched by order, so they are used only if their
    // numbers agree. Otherwise the index could run past the end, and the tabs are left as they
    // are.
    const bool areTabsKnown = tabs == std::ssize(paragraph.tabs);
    std::u16string text = paragraph.mark.empty() ? u"" : paragraph.mark + u' ';
    size_t tab = 0;
    for (const tavro::BlockPiece& piece : paragraph.pieces) {
        for (const char16_t unit : piece.text) {
            // The index moves on at each tab, also at one that is not drawn as a line. A tab with
            // a line after "Name:" gives "Name:__________".
            if (unit == u'\t' && areTabsKnown && paragraph.tabs[tab++].hasLine && !piece.look.isUnderlined)
                text += kLine;
            else
                text += unit;
        }
    }
    return text;
}

// A word that is wider than a line is broken between its characters.
void WrapParagraph(std::u16string_view paragraph, int width, const TextMeasure& measure,
                   std::vector<ReflowLine>& lines) {
    std::u16string line;
    while (!paragraph.empty()) {
        const std::u16string word(base::TakeUpTo(paragraph, kWhitespace));
        // Whitespace in a row yields empty words, so any run of it shrinks to a single space.
        if (word.empty()) continue;
        // The whole line is measured anew, not the sum of its words, so whatever the measure does
        // between characters is counted.
        if (const std::u16string longer = line.empty() ? word : line + u' ' + word; measure(longer) <= width) {
            line = longer;
            continue;
        }
        if (!line.empty()) lines.push_back({std::exchange(line, {})});
        // The word starts a new line here, even if it fits on one. With room for 5 equal
        // characters, "to elephants go" becomes "to", "eleph", "ants" and "go"; the rest of a
        // broken word stays in `line`, where following words may join it.
        for (size_t position = 0; position < word.size();) {
            std::u16string character;
            base::AppendCodePoint(character, base::NextCodePoint(word, position));
            // A line takes at least one character, however narrow the width is; without the check
            // for an empty line, blank lines would be added.
            if (!line.empty() && measure(line + character) > width) lines.push_back({std::exchange(line, {})});
            line += character;
        }
    }
    // Only the last line of a paragraph carries the flag. A paragraph of nothing but whitespace
    // gives no line at all.
    if (!line.empty()) lines.push_back({line, true});
}

std::string CountLines(const TextCounts& counts) {
    return "\n    Words:  " + std::to_string(counts.words) +
           "\n    Characters (no spaces):  " + std::to_string(counts.withoutSpaces) +
           "\n    Characters (with spaces):  " + std::to_string(counts.withSpaces) +
           "\n    Lines:  " + std::to_string(counts.lines);
}

}  // namespace

// Words and lines are counted at their first visible character, so blank lines do not count, and
// only a line feed ends a line. "To be\r\n\r\nor" gives 3 words, 2 lines, 6 characters without
// spaces and 7 with them. The sums grow from call to call, but each call starts outside a word and
// a line.
void TextCounts::Add(std::u16string_view text) {
    bool inWord = false, inLine = false;
    for (const char16_t c : text) {
        withSpaces += c != u'\n' && c != u'\r';
        if (IsWhitespace(c)) {
            inWord = false;
            inLine = inLine && c != u'\n';
            continue;
        }
        ++withoutSpaces;
        words += !std::exchange(inWord, true);
        lines += !std::exchange(inLine, true);
    }
}

void ShowWordCount() {
    const tavro::Handle document = ActiveDocument();
    const int32_t pages = PageCount(), current = CurrentPage();
    TextCounts all, ofCurrent;
    const auto count = [&](Progress& progress) {
        for (int32_t page = 1; page <= pages && !progress.Cancelled(); ++page) {
            const std::u16string text = PageTextOf(document, page);
            all.Add(text);
            // The current page is counted from the text already at hand, so it is not read twice.
            if (page == current) ofCurrent.Add(text);
            progress.Report(kCounting, page, pages);
        }
    };
    // Nothing is reported if the run does not succeed, as the sums may cover only some of the
    // pages.
    if (!RunWithProgress(u"Word Count", kCounting, count)) return;
    const std::string text = "Document\n    Pages:  " + std::to_string(pages) + CountLines(all) + "\n\nCurrent page (" +
                             std::to_string(current) + ")" + CountLines(ofCurrent);
    Inform(base::DecodeUtf8(text), u"Word Count");
}

namespace {

// Adds the rows of a table. Each becomes one paragraph, but for the tables that stand in its cells.
void AddRows(const tavro::TableBlock& table, std::vector<std::u16string>& paragraphs) {
    for (const tavro::TableRowBlock& row : table.rows) {
        paragraphs.emplace_back();
        bool isBehindTable = false;
        const auto addText = [&](const tavro::ParagraphBlock& paragraph) {
            // The new paragraph is started only when text does follow an inner table, so that none
            // is left empty behind it. A cell with "a", a table holding "b", and then "c" gives
            // three paragraphs in that order.
            if (std::exchange(isBehindTable, false)) paragraphs.emplace_back();
            paragraphs.back() += TextOf(paragraph) + u' ';
        };
        const auto addTable = [&](const tavro::TableBlock& inner) {
            // If no text came before the inner table, the paragraph begun for this row is still
            // empty and is taken away again.
            if (paragraphs.back().empty()) paragraphs.pop_back();
            AddRows(inner, paragraphs);
            isBehindTable = true;
        };
        for (const tavro::TableCellBlock& cell : row.cells) ForEachInCell(cell, addText, addTable);
    }
}

}  // namespace

// Paragraphs come in the order head, body, footnotes, foot. A page that cannot be read gives an
// empty list, the same as a page without text.
std::vector<std::u16string> ParagraphsOf(tavro::Handle document, int32_t page) {
    std::vector<tavro::Sheet> sheets(1);
    if (!tavro::pdfReadSheet(document, page, &sheets[0], true)) return {};
    const tavro::DocumentBlocks blocks = tavro::ArrangeSheets(std::move(sheets));
    std::vector<std::u16string> paragraphs;
    const auto add = [&](const std::vector<tavro::ParagraphBlock>& texts) {
        std::ranges::transform(texts, std::back_inserter(paragraphs), TextOf);
    };
    // Head and foot are taken from the first section alone; `none` serves when there is no section
    // or it has no heads.
    const tavro::SectionHeads none, &heads = blocks.sections.empty() ? none : blocks.sections[0].heads.value_or(none);
    add(heads.usual.head);
    for (const tavro::DocumentSection& section : blocks.sections) {
        for (const tavro::DocumentBlock& block : section.blocks) {
            // Blocks that are neither paragraphs nor tables add no text.
            if (const auto* paragraph = std::get_if<tavro::ParagraphBlock>(&block)) add({*paragraph});
            if (const auto* table = std::get_if<tavro::TableBlock>(&block)) AddRows(*table, paragraphs);
        }
    }
    for (const tavro::NoteBlock& footnote : blocks.footnotes) {
        const size_t first = paragraphs.size();
        add(footnote.text);
        // The mark goes before the first paragraph of the note only: mark "3" and "See above" give
        // "3 See above". A note without paragraphs is passed over along with its mark.
        if (first < paragraphs.size()) paragraphs[first].insert(0, footnote.mark + u' ');
    }
    add(heads.usual.foot);
    return paragraphs;
}

// `width` has to be in the unit that `measure` returns. Each paragraph is wrapped by itself, so
// two never share a line.
std::vector<ReflowLine> BuildReflowLines(const std::vector<std::u16string>& paragraphs, int width,
                                         const TextMeasure& measure) {
    std::vector<ReflowLine> lines;
    for (const std::u16string& paragraph : paragraphs) WrapParagraph(paragraph, width, measure, lines);
    return lines;
}

}  // namespace rireriredor::reading_aids
