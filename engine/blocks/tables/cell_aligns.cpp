#include "engine/blocks/tables/cell_aligns.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/amounts.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

constexpr double kSame = 1, kIndent = 1.5;  // points

double PlaceOf(const Span& text, Align align) {
    return align == Align::Start ? text.left : align == Align::End ? text.right : (text.left + text.right) / 2;
}

struct CommonPlace {
    Align align = Align::Start;
    double place = 0;
    size_t count = 0;
    double spread = 0;  // of these texts

    bool IsBetterThan(const CommonPlace& other) const {
        constexpr double kHair = 0.3;
        return count > other.count || (count == other.count && spread < other.spread - kHair);
    }
};

// Where most of the texts begin, end, or have their middle. Amounts that are about as long end there.
std::optional<CommonPlace> CommonPlaceOf(const std::vector<Span>& texts, bool areAmounts) {
    CommonPlace most, next;
    for (const Align align : {Align::Start, Align::End, Align::Center}) {
        CommonPlace own;
        for (const Span& text : texts) {
            CommonPlace here{align, PlaceOf(text, align)};
            for (const Span& other : texts) {
                const double distance = std::abs(PlaceOf(other, align) - here.place);
                if (distance < kSame) ++here.count, here.spread = std::max(here.spread, distance);
            }
            if (here.count > own.count) own = here;
        }
        if (own.IsBetterThan(most)) {
            next = most;
            most = own;
        } else if (own.IsBetterThan(next)) {
            next = own;
        }
    }
    if (most.count > 1 && most.IsBetterThan(next)) return most;
    if (areAmounts && most.count > 1) return next.align == Align::End ? next : most;
    return {};  // texts that are equally wide tell nothing
}

// How a text is set, by its own lines if they differ. The first one may only be indented.
std::optional<Align> AlignOfLines(const std::vector<Span>& lines) {
    constexpr double kOther = 3;
    const auto spread = [&](Align align, size_t from) {
        double least = HUGE_VAL, most = -HUGE_VAL;
        for (size_t i = from; i < lines.size(); ++i) {
            least = std::min(least, PlaceOf(lines[i], align));
            most = std::max(most, PlaceOf(lines[i], align));
        }
        return most - least;
    };
    if (spread(Align::Start, 0) < kOther) return {};
    if (spread(Align::Center, 0) < kIndent) return Align::Center;
    const bool mayBeIndented = lines[0].left > lines[1].left && spread(Align::Start, 1) < kOther;
    return spread(Align::End, 0) < kSame && !mayBeIndented ? std::optional(Align::End) : std::nullopt;
}

bool AreEquallyWide(const std::vector<Span>& lines) {
    return std::ranges::all_of(lines, [&](const Span& line) {
        return std::abs(line.left - lines[0].left) < kSame && std::abs(line.right - lines[0].right) < kSame;
    });
}

// How a text is set, by the free room on both sides of it.
Align AlignBetween(const Span& text, const Span& sides) {
    const double before = text.left - sides.left, behind = sides.right - text.right;
    if (before < kIndent) return Align::Start;
    if (std::abs(before - behind) < 2 * kSame) return Align::Center;
    return behind < kIndent ? Align::End : Align::Start;
}

// Whether the texts of a column have lines that all end at one place, but for their last ones. A single line says
// nothing: it is as long as it likes.
bool IsEven(const std::vector<ColumnText>& column, double right) {
    constexpr size_t kLeast = 2;
    size_t even = 0, all = 0;
    for (const auto& [block, placed] : column) {
        for (size_t i = 0; i + 1 < placed.lines.size(); ++i) {
            ++all;
            even += std::abs(placed.lines[i].right - right) < kSame;
        }
    }
    return even >= kLeast && 3 * even > 2 * all;
}

bool AreMostlyAmounts(const std::vector<ColumnText>& column) {
    const auto isAmount = [](const ColumnText& one) {
        const std::vector<BlockPiece>& pieces = one.block.pieces;
        return pieces.size() == 1 && IsAmount(pieces[0].text) && HasCents(pieces[0].text);
    };
    return AreMostly(column, isAmount);
}

}  // namespace

void AlignTexts(const std::vector<ColumnText>& column) {
    std::vector<Span> texts;
    for (const ColumnText& one : column) texts.push_back(SidesAround(one.placed.lines));
    const std::optional<CommonPlace> common = CommonPlaceOf(texts, AreMostlyAmounts(column));
    for (size_t i = 0; i < column.size(); ++i) {
        ParagraphBlock& block = column[i].block;
        const auto& [lines, sides, lineHeight] = column[i].placed;
        const Span& text = texts[i];
        if (block.kind == ParagraphBlock::Kind::Item || !block.tabs.empty()) continue;
        const std::optional<Align> own = AlignOfLines(lines);
        const bool isCommon = common && std::abs(PlaceOf(text, common->align) - common->place) < kSame;
        // Several lines begin at one side, unless they can't tell which one it is.
        const bool isAtStart = lines.size() > 1 && (block.align == Align::Justify || !AreEquallyWide(lines));
        const Align align = own         ? *own
                            : isAtStart ? Align::Start
                            : isCommon  ? common->align
                                        : AlignBetween(text, sides);
        if (align == Align::Start) {
            if (lines.size() == 2 && block.align == Align::Justify && !IsEven(column, text.right)) block.align = align;
            if (block.align != Align::Start && block.align != Align::Justify) {
                block.align = align;
                block.start = std::max(text.left - sides.left, 0.0);
            }
            continue;
        }
        block.align = align;
        block.start = block.indent = block.end = 0;
        const double aside =
            align == Align::End ? sides.right - text.right : sides.left + sides.right - text.left - text.right;
        if (aside > 2 * kIndent) block.end = aside;
        if (align == Align::Center && aside < -2 * kIndent) block.start = -aside;
    }
}

}  // namespace tavro
