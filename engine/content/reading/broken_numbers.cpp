#include "engine/content/reading/broken_numbers.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <utility>

#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

bool IsNumber(std::u16string_view text) {
    const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text);
    return number && (base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u','));
}

// Whether a text can be a number by itself, also in a list: "12," above "14".
bool MayBeNumber(std::u16string_view text) {
    return IsNumber(text.substr(0, text.find_last_not_of(u".,") + 1));
}

// By itself it may stand for nothing.
bool IsMinus(char16_t unit) {
    return unit == u'-' || unit == 0x2212 || unit == 0x2013;
}

// Whether two parts are one number together, with or without a blank.
struct Joined {
    bool isNumber = false, hasBlank = false;
};
Joined Join(const std::u16string& first, const std::u16string& rest) {
    if (IsNumber(first) && (IsMinus(rest[0]) || rest[0] == u'(')) return {};
    // "12" and "345,00" are thousands.
    const bool mayHaveBlank = base::IsDigit(first.back()) && (base::IsLetterOrDigit(rest[0]) || base::IsCurrency(rest));
    if (mayHaveBlank && IsNumber(first + u' ' + rest)) return {true, true};
    return {IsNumber(first + rest), false};
}

struct Pair {
    size_t first, rest;
    bool areInOneCell;
};

// The parts that may go on below, from the bottom: those of known cells, and those right above a text that stands alone
// on its line.
std::vector<Pair> FindPairs(std::span<const LineText> parts) {
    constexpr double kSameLine = 0.3, kNextLine = 1.6;  // sizes of letters
    constexpr double kSameEdge = 0.6;                   // points
    std::vector<size_t> order(parts.size());
    for (size_t i = 0; i < order.size(); ++i) order[i] = i;
    std::ranges::sort(order, {}, [&](size_t i) { return std::tuple(parts[i].table, parts[i].y, i); });
    std::vector<Pair> pairs;
    std::map<std::tuple<int32_t, int32_t, int32_t>, size_t> cells;  // the last part of each
    std::span<const size_t> above;                                  // the line
    for (size_t first = 0, end = 0; first < order.size(); first = end) {
        for (end = first + 1; end < order.size(); ++end) {
            const LineText &before = parts[order[end - 1]], &part = parts[order[end]];
            if (part.table != before.table || part.y - before.y > kSameLine * part.size) break;
        }
        const std::span<const size_t> line = std::span(order).subspan(first, end - first);
        const LineText& rest = parts[line[0]];
        for (const size_t i : line) {
            const KnownCell& cell = parts[i].cell;
            if (cell.table == 0) continue;
            const auto [last, isFirst] = cells.try_emplace({cell.table, cell.row, cell.column}, i);
            if (!isFirst) pairs.push_back({std::exchange(last->second, i), i, true});
        }
        for (const size_t i : std::exchange(above, line)) {
            const LineText& part = parts[i];
            const bool isBelow =
                std::ranges::any_of(part.text, base::IsDigit) && part.table == rest.table &&
                rest.y - part.y < kNextLine * part.size &&
                (std::abs(part.left - rest.left) < kSameEdge || std::abs(part.right - rest.right) < kSameEdge);
            if (line.size() == 1 && rest.cell.table == 0 && isBelow) pairs.push_back({i, line[0], false});
        }
    }
    std::ranges::reverse(pairs);
    return pairs;
}

}  // namespace

std::vector<BrokenNumber> FindBrokenNumbers(std::span<const LineText> parts) {
    std::vector<BrokenNumber> found;
    std::map<size_t, std::u16string> joined;  // parts with their rests
    for (const auto& [first, rest, areInOneCell] : FindPairs(parts)) {
        const auto textOf = [&](size_t i) {
            const auto own = joined.find(i);
            return own == joined.end() ? std::u16string(parts[i].text) : own->second;
        };
        const std::u16string upper = textOf(first), lower = textOf(rest);
        if (lower.empty()) continue;
        const auto [isNumber, hasBlank] = Join(upper, lower);
        const bool areTwo = MayBeNumber(upper) && MayBeNumber(lower);
        const bool isDash = upper.size() == 1 && IsMinus(upper[0]);
        if (isNumber && !areTwo && !isDash) {
            found.push_back({first, rest, hasBlank});
            joined[first] = upper + (hasBlank ? u" " : u"") + lower;
            joined[rest].clear();
        } else if (areInOneCell && (isNumber || MayBeNumber(upper) != MayBeNumber(lower))) {
            found.push_back({first, rest, true, false});
        }
    }
    return found;
}

// ---- Rows of cells

namespace {

auto CellAt(PageTextRow& row, int32_t column) {
    return std::ranges::lower_bound(row.cells, column, {}, &PageTextCell::column);
}

// The first row that has a label, and room for the number.
PageTextRow& RowOfNumber(std::vector<PageTextRow>& rows, size_t first, size_t last, int32_t column) {
    for (size_t i = first; i <= last; ++i) {
        PageTextRow& row = rows[i];
        const auto cell = CellAt(row, column);
        const bool hasRoom = cell == row.cells.end() || cell->column != column;
        if (!row.cells.empty() && row.cells[0].column == 0 && hasRoom) return row;
    }
    return rows[first];
}

}  // namespace

void JoinBrokenNumbers(std::vector<PageTextRow>& rows) {
    struct Place {
        size_t row;
        int32_t column;
    };
    std::vector<LineText> parts;
    std::vector<Place> places;
    for (size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].table < 0) continue;
        for (const PageTextCell& cell : rows[i].cells) {
            parts.push_back({cell.text, cell.left, cell.right, -rows[i].y, rows[i].height, rows[i].table, cell.known});
            places.push_back({i, cell.column});
        }
    }
    for (const BrokenNumber& broken : FindBrokenNumbers(parts)) {
        Place& place = places[broken.first];
        const Place below = places[broken.rest];
        const auto first = CellAt(rows[place.row], place.column), rest = CellAt(rows[below.row], below.column);
        if (!broken.isSure) {
            first->isPart = rest->isPart = true;
            if (rows[below.row].cells[0].column == 0) continue;
        }
        PageTextCell joined = std::move(*first);
        joined.text += (broken.hasBlank ? u" " : u"") + rest->text;
        joined.left = std::min(joined.left, rest->left);
        joined.right = std::max(joined.right, rest->right);
        joined.isPart |= rest->isPart;
        joined.words.insert(joined.words.end(), rest->words.begin(), rest->words.end());
        rows[below.row].cells.erase(rest);
        rows[place.row].cells.erase(first);
        PageTextRow& row = RowOfNumber(rows, place.row, below.row, place.column);
        row.table = rows[place.row].table;  // a label alone belongs to none yet
        place.row = static_cast<size_t>(&row - rows.data());
        row.cells.insert(CellAt(row, place.column), std::move(joined));
    }
    std::erase_if(rows, [](const PageTextRow& row) { return row.cells.empty(); });
}

}  // namespace tavro
