/*
 * Gives the flat row of a formula's parts its structure, and writes such a row as plain text. Rows
 * are built with AppendPart, while TakeBase takes off the end what a mark belongs to. PairBrackets
 * and FoldOperands then move runs of parts into the rows of a single part, cutting texts where a
 * bracket or relation stands inside them. Cutting and joining shift the parts behind, so indices
 * are corrected and iterators taken anew around each change. TextOfFormula goes down through the
 * nested rows.
 */
#include "engine/blocks/formulas/formula_rows.h"

#include <algorithm>
#include <iterator>
#include <utility>
#include <vector>

#include "engine/blocks/formulas/formula_signs.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Kind = FormulaPart::Kind;

// Where the operand of a sum or limit ends. The comma and semicolon count too, so what follows
// them stays outside.
constexpr std::u16string_view kRelations =
    u"=<>\u2264\u2265\u2260\u2248\u2261\u223C\u2243\u2245\u2192\u21D2\u21D4\u2190\u21D0\u2208\u2282\u2286\u221D,;";

// Cuts a text in two there.
void SplitText(FormulaRow& row, size_t part, size_t place) {
    FormulaPart rest = row[part];
    rest.text.erase(0, place);
    row[part].text.resize(place);
    row.insert(row.begin() + static_cast<ptrdiff_t>(part) + 1, std::move(rest));
}

// Makes one part of two brackets, which are parts by themselves, and of what stands between them.
void JoinBrackets(FormulaRow& row, size_t first, size_t last) {
    const auto from = row.begin() + static_cast<ptrdiff_t>(first), to = row.begin() + static_cast<ptrdiff_t>(last);
    FormulaPart brackets{.kind = Kind::Brackets, .text = from->text + to->text, .look = from->look};
    brackets.rows.emplace_back(std::make_move_iterator(from + 1), std::make_move_iterator(to));
    *from = std::move(brackets);
    row.erase(from + 1, to + 1);
}

// Two upright lines are brackets. A single one means something else.
void PairLines(FormulaRow& row) {
    for (const char16_t sign : kUprightBrackets) {
        size_t count = 0;
        for (const FormulaPart& part : row)
            count += part.kind == Kind::Text ? static_cast<size_t>(std::ranges::count(part.text, sign)) : 0;
        // With four, as in "|a|+|b|", it isn't clear which belong together, so they stay texts.
        if (count != 2) continue;
        std::vector<size_t> lines;
        for (size_t i = 0; i < row.size(); ++i) {
            const size_t place = row[i].kind == Kind::Text ? row[i].text.find(sign) : std::u16string::npos;
            if (place == std::u16string::npos) continue;
            // Cuts before and behind the line, so that it is a part by itself: "|x|" becomes "|",
            // "x", "|" and `lines` holds 0 and 2. The rest of a cut text is seen in the next
            // round, which finds a second line in the same text.
            if (place > 0) SplitText(row, i++, place);
            if (row[i].text.size() > 1) SplitText(row, i, 1);
            lines.push_back(i);
        }
        if (lines[1] > lines[0] + 1) JoinBrackets(row, lines[0], lines[1]);
    }
}

// A single part that isn't text needs none, nor does "ab" or "12"; "a+b" does.
bool NeedsBrackets(const FormulaRow& row) {
    return row.size() > 1 || (row.size() == 1 && row[0].kind == Kind::Text && row[0].text.size() > 1 &&
                              !std::ranges::all_of(row[0].text, base::IsLetterOrDigit));
}

}  // namespace

void AppendPart(FormulaRow& row, FormulaPart part) {
    // TakeBase counts on this: it starts from the size of the last text less one.
    if (part.kind == Kind::Text && part.text.empty()) return;
    if (part.kind == Kind::Text && !row.empty() && row.back().kind == Kind::Text && row.back().look == part.look) {
        row.back().text += part.text;
    } else {
        row.push_back(std::move(part));
    }
}

void PairBrackets(FormulaRow& row) {
    std::vector<size_t> open;  // parts that begin with an opening one
    for (size_t i = 0; i < row.size(); ++i) {
        if (row[i].kind != Kind::Text) continue;
        std::u16string& text = row[i].text;
        // `npos` is the largest value, so the minimum is the first bracket of either sort, if
        // there is one.
        const size_t place = std::min(text.find_first_of(kOpeningBrackets), text.find_first_of(kClosingBrackets));
        if (place == text.npos) continue;
        if (place > 0) {
            SplitText(row, i, place);
            continue;
        }
        if (text.size() > 1) SplitText(row, i, 1);
        // Read through the row again, as the cut may have left `text` dangling.
        if (IsAmong(kOpeningBrackets, row[i].text[0])) {
            open.push_back(i);
            continue;
        }
        if (open.empty()) continue;
        // The last one opened is closed first, so inner brackets are parts by the time outer ones
        // close. Their shapes aren't compared: "[0,1)" is a pair as well. Indices in `open` lie
        // before `i`, so cuts don't shift them.
        JoinBrackets(row, open.back(), i);
        i = open.back();
        open.pop_back();
        PairLines(row[i].rows[0]);
    }
    PairLines(row);
}

// The row must not be empty. Upright "2sin" gives "sin" and leaves "2", "x12" gives "12", but
// italic "xy" gives only "y", since italic letters are variables by themselves.
FormulaRow TakeBase(FormulaRow& row) {
    FormulaPart& last = row.back();
    FormulaRow base;
    if (last.kind != Kind::Text) {
        base.push_back(std::move(last));
        row.pop_back();
        return base;
    }
    const auto kindOf = [&](char16_t unit) {
        return base::IsDigit(unit) ? 1 : base::IsLetter(unit) && !last.look.isItalic ? 2 : 0;
    };
    size_t start = last.text.size() - 1;
    // Keeps both halves of a surrogate pair together.
    if (start > 0 && (last.text[start] & 0xFC00) == 0xDC00) --start;
    while (start > 0 && kindOf(last.text[start]) != 0 && kindOf(last.text[start - 1]) == kindOf(last.text[start]))
        --start;
    base.push_back({.text = last.text.substr(start), .look = last.look});
    last.text.resize(start);
    if (last.text.empty()) row.pop_back();
    return base;
}

void FoldOperands(FormulaRow& row) {
    // From the back, so that of two sums in a row the inner one has its operand before the outer
    // one takes it in.
    for (size_t i = row.size(); i-- > 0;) {
        // The last row of these kinds is the place of the operand; one already filled is left
        // alone.
        if ((row[i].kind != Kind::Operator && row[i].kind != Kind::Limits) || !row[i].rows.back().empty()) continue;
        size_t end = i + 1;
        for (; end < row.size(); ++end) {
            if (row[end].kind != Kind::Text) continue;
            const size_t place = row[end].text.find_first_of(kRelations);
            if (place == std::u16string::npos) continue;
            // Of "x=y" the "x" goes to the operand and "=y" stays in the row. Relations inside
            // other kinds of parts aren't looked at.
            if (place > 0) SplitText(row, end++, place);
            break;
        }
        const auto first = row.begin() + static_cast<ptrdiff_t>(i) + 1,
                   last = row.begin() + static_cast<ptrdiff_t>(end);
        row[i].rows.back().assign(std::make_move_iterator(first), std::make_move_iterator(last));
        row.erase(first, last);
    }
}

std::u16string TextOfFormula(const FormulaRow& formula) {
    std::u16string text;
    const auto inBrackets = [](const FormulaRow& row) {
        return NeedsBrackets(row) ? u'(' + TextOfFormula(row) + u')' : TextOfFormula(row);
    };
    for (const FormulaPart& part : formula) {
        switch (part.kind) {
            case Kind::Text:
                text += part.text;
                break;
            case Kind::Fraction:
                text += inBrackets(part.rows[0]) + u'/' + inBrackets(part.rows[1]);
                break;
            case Kind::Root:
                text += TextOfFormula(part.rows[0]) + u'\u221A' + inBrackets(part.rows[1]);
                break;
            case Kind::Brackets:
                text += part.text[0] + TextOfFormula(part.rows[0]);
                // A blank stands for a side without a bracket.
                if (part.text.back() != u' ') text += part.text.back();
                break;
            case Kind::Brace:
                text += TextOfFormula(part.rows[0]) + TextOfFormula(part.rows[1]);
                break;
            case Kind::Accent:
                text += TextOfFormula(part.rows[0]) + part.text;
                break;
            default:
                text += part.text;
                for (size_t i = 0; i < part.rows.size(); ++i)
                    text += (part.kind == Kind::Table && i > 0 ? u" " : u"") + TextOfFormula(part.rows[i]);
        }
    }
    return text;
}

}  // namespace tavro
