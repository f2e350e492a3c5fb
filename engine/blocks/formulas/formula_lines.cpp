/*
 * Turns the pieces of a formula into lines, parts of lines and finally rows. Pieces are told apart
 * by their baseline or axis and by their size: large ones set the lines, and small ones off the
 * line are marks of what stands before them. RowOf goes from left to right, holds marks back until
 * the next piece on the line, and calls itself for the rows they make. It gives nothing as soon as
 * a piece can't be placed, so a caller never gets half a row.
 */
#include "engine/blocks/formulas/formula_lines.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "engine/blocks/formulas/formula_rows.h"
#include "engine/blocks/formulas/formula_signs.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Kind = FormulaPart::Kind;

// "(12)", "{3a}"
bool IsNumber(std::span<const FormulaPiece> pieces) {
    // Looks at all the pieces given, so a number counts only when the line ends with it. Between
    // the brackets there are one to six pieces, the first a digit. The size is checked first,
    // since the second piece is read.
    if (pieces.size() < 3 || pieces.size() > 8 || !IsAmong(kOpeningBrackets, pieces.front().sign) ||
        !IsAmong(kClosingBrackets, pieces.back().sign) || !base::IsDigit(pieces[1].sign))
        return false;
    return std::ranges::all_of(pieces.subspan(1, pieces.size() - 2), [](const FormulaPiece& piece) {
        return base::IsLetterOrDigit(piece.sign) || piece.sign == u'.';
    });
}

enum class Place : uint8_t { On, Raised, Lowered, Unknown };
Place PlaceOn(const FormulaLine& line, const FormulaPiece& piece) {
    constexpr double kSameLine = 0.1, kSameAxis = 0.25;
    // Above zero is lower, as y goes down. Centred signs have no useful baseline and are compared
    // with the axis of the line instead. With a size of 10 and a baseline at 100, a letter at 96
    // is 4 too high and, if small, raised.
    const double off = piece.isCentred ? piece.axis - line.y + kFormulaAxis * line.size : piece.y - line.y;
    if (std::abs(off) < (piece.isCentred ? kSameAxis : kSameLine) * line.size) return Place::On;
    // A letter of full size off the line can't be a mark, and RowOf gives up on it.
    if (piece.size > kSizeOfMarks * line.size) return Place::Unknown;
    return off < 0 ? Place::Raised : Place::Lowered;
}

// Words have blanks around them, which operators and relations don't need.
bool IsBlankBetween(const FormulaPiece& before, const FormulaPiece& piece, double size, bool hasMarks) {
    constexpr double kBehindPoint = 0.35, kWide = 0.8;
    constexpr std::u16string_view kPunctuation = u",.;:";
    const double gap = piece.box.x0 - before.box.x1;
    const auto isUpright = [](const FormulaPiece& one) {
        return one.sign != 0 && base::IsLetterOrDigit(one.sign) && !one.isItalic;
    };
    const auto isPartOfText = [&](const FormulaPiece& one) {
        return one.sign == 0 || base::IsLetterOrDigit(one.sign) || IsAmong(kPunctuation, one.sign);
    };
    // A gap this wide is a blank whatever stands around it; behind punctuation less is enough.
    if (gap > (IsAmong(kPunctuation, before.sign) ? kBehindPoint : kWide) * size) return true;
    // Marks between the two take up room themselves, so a moderate gap across them says nothing.
    if (gap < kUsualBlank * size || hasMarks) return false;
    // The piece before must be part of a longer run, so that a single upright letter isn't taken
    // for a word. This gives "sin x" its blank.
    const bool isWord = isUpright(piece) && base::IsLetter(piece.sign),
               wasWord = isUpright(before) && base::IsLetter(before.sign) && before.isInWord;
    return (isWord && isPartOfText(before)) || (wasWord && isPartOfText(piece));
}

}  // namespace

FormulaLine LineOf(const FormulaPieces& pieces) {
    // Small letters hardly weigh anything, so they settle the baseline only where there are no
    // large ones.
    constexpr double kOfMarks = 1e-6;
    const double letters = SizeOf(pieces), size = letters > 0 ? letters : BoxOf(pieces).Height();
    std::vector<base::WeightedValue> lines;
    for (const FormulaPiece& piece : pieces) {
        const double width = std::max(piece.box.Width(), 0.01) * piece.weight;
        // The axis of a centred sign is moved down to the baseline it implies, so that both kinds
        // can share one median.
        lines.push_back({piece.isCentred ? piece.axis + kFormulaAxis * size : piece.y,
                         piece.size > kSizeOfMarks * size ? width : kOfMarks * width});
    }
    return {base::MedianOf(std::move(lines)), size};
}

std::vector<FormulaPieces> LinesOf(FormulaPieces pieces) {
    constexpr double kShared = 0.1;
    const double size = SizeOf(pieces);
    std::vector<Span> lines, joined;  // how far they reach down
    const auto isSmall = [&](const FormulaPiece& piece) { return piece.size > 0 && piece.size < kSizeOfMarks * size; };
    for (const FormulaPiece& piece : pieces) {
        // A sign is as high as the letters beside it.
        const Span beside{piece.axis - 0.2 * size, piece.axis + 0.2 * size};
        if (!isSmall(piece)) lines.push_back(beside.United({piece.box.y0, piece.box.y1}));
    }
    std::ranges::sort(lines, {}, &Span::left);
    for (const Span& line : lines) {
        // Lines may overlap a little. With a size of 10 and a line down to 12, a piece from 11.5
        // starts a new line, and one from 10 belongs to the same.
        if (joined.empty() || line.left >= joined.back().right - kShared * size) joined.push_back(line);
        joined.back() = joined.back().United(line);
    }
    std::vector<FormulaPieces> found(joined.size());
    for (FormulaPiece& piece : pieces) {
        const double y = piece.MiddleY();
        // Negative within a line. For a y of 14, a line from 0 to 12 is 2 away and one from 15 to
        // 27 is 1 away, so the piece goes to the second.
        const auto distance = [&](const Span& line) { return std::max(line.left - y, y - line.right); };
        const auto nearest = std::ranges::min_element(joined, {}, distance);
        found[static_cast<size_t>(nearest - joined.begin())].push_back(std::move(piece));
    }
    std::erase_if(found, [](const FormulaPieces& line) { return line.empty(); });
    return found;
}

std::vector<FormulaPieces> PartAtGaps(FormulaPieces line) {
    constexpr double kWidest = 1.7, kBeforeNumber = 0.8;
    const double size = SizeOf(line);
    std::ranges::sort(line, {}, [](const FormulaPiece& piece) { return piece.box.x0; });
    std::vector<FormulaPieces> parts;
    // Makes the first gap endless, so that the first piece opens a part; otherwise there would be
    // none to add it to.
    double reach = -HUGE_VAL;
    for (size_t i = 0; i < line.size(); ++i) {
        const double gap = line[i].box.x0 - reach;
        if (gap > kWidest * size || (gap > kBeforeNumber * size && IsNumber(std::span(line).subspan(i))))
            parts.emplace_back();
        // The furthest end so far counts, as a wide piece may reach beyond those that start after
        // it.
        reach = std::max(reach, line[i].box.x1);
        parts.back().push_back(std::move(line[i]));
    }
    return parts;
}

std::optional<FormulaRow> RowOf(FormulaPieces pieces) {
    FormulaRow row;
    // An empty row and not a failure: addMarks relies on it when there are marks on one side only.
    if (pieces.empty()) return row;
    const FormulaLine line = LineOf(pieces);
    std::ranges::stable_sort(pieces, {}, [](const FormulaPiece& piece) { return piece.box.x0; });
    FormulaPieces lowered, raised;
    const auto addMarks = [&] {
        if (lowered.empty() && raised.empty()) return true;
        if (row.empty()) return false;
        // Takes the marks and leaves both lists empty for the next letter.
        std::optional<FormulaRow> below = RowOf(std::exchange(lowered, {})), above = RowOf(std::exchange(raised, {}));
        if (!below || !above) return false;
        FormulaPart& last = row.back();
        // An operator takes marks as its limits, lowered ones first, but only where it has none
        // there yet. Otherwise it becomes the base of a marked part.
        if (last.kind == Kind::Operator && (below->empty() || last.rows[0].empty()) &&
            (above->empty() || last.rows[1].empty())) {
            if (!below->empty()) last.rows[0] = std::move(*below);
            if (!above->empty()) last.rows[1] = std::move(*above);
            last.areLimitsBeside = true;
            return true;
        }
        // Brackets are paired before the base is taken, as a mark behind a closing one belongs to
        // more than that sign.
        if (last.kind == Kind::Text && !last.text.empty() &&
            (IsAmong(kClosingBrackets, last.text.back()) || IsAmong(kUprightBrackets, last.text.back())))
            PairBrackets(row);
        FormulaRow base = TakeBase(row);
        row.push_back({.kind = Kind::Marked, .rows = {std::move(base), std::move(*below), std::move(*above)}});
        return true;
    };
    bool wasBeforeBlank = false, hadMarks = false;
    FormulaPiece last;
    for (FormulaPiece& piece : pieces) {
        const Place place = PlaceOn(line, piece);
        if (place == Place::Unknown) return {};
        if (place != Place::On) {
            (place == Place::Raised ? raised : lowered).push_back(std::move(piece));
            hadMarks = true;
            continue;
        }
        // Letters that lie over each other are none that can be read.
        constexpr double kShared = 0.6;
        const double shared = std::min(last.box.x1, piece.box.x1) - std::max(last.box.x0, piece.box.x0);
        // With a size of 10 and the narrower piece 5 wide, more than 3 shared is too much. The
        // second test lets very thin signs pass.
        if (!row.empty() && shared > kShared * std::min(last.box.Width(), piece.box.Width()) &&
            shared > 0.1 * line.size)
            return {};
        // Must come before the blank is added, or the marks would be hung on that.
        if (!addMarks()) return {};
        if (!row.empty() && (wasBeforeBlank || IsBlankBetween(last, piece, line.size, hadMarks)))
            AppendPart(row, {.text = u" ", .look = row.back().look});
        for (FormulaPart& part : piece.row) {
            // A mark belongs to the last letter alone, which may be an operator.
            AppendPart(row, std::move(part));
        }
        last = {.box = piece.box,
                .sign = piece.sign,
                .isItalic = piece.isItalic,
                .isInWord = row.back().kind == Kind::Text && row.back().text.size() > 1};
        wasBeforeBlank = piece.isBeforeBlank;
        hadMarks = false;
    }
    // Marks at the end of the line have no piece behind them that would have added them.
    if (!addMarks()) return {};
    PairBrackets(row);
    FoldOperands(row);
    return row;
}

}  // namespace tavro
