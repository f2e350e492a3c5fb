/*
 * Finds numbers that a line break has cut in two, and puts them together again. PairFinder
 * proposes pairs of parts from the places of the texts, and Compare judges from the texts whether
 * a pair is one number. FindBrokenNumbers joins both steps and answers with indices into its
 * parts, lowest pair first. JoinBrokenNumbers makes such parts from rows of cells, then merges the
 * cells in that same order. FindNumbersOverBreak stands apart: it compares the rows on both sides
 * of a page break, and only marks cells.
 */
#include "engine/content/reading/broken_numbers.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <tuple>
#include <utility>

#include "engine/content/reading/amounts.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

// Serves for the edges of texts as well as for the sizes of their letters.
constexpr double kSame = 0.6;  // points

bool IsNumber(std::u16string_view text) {
    const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text);
    return number && (base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u','));
}

// Whether a text can be a number by itself, also in a list: "12," above "14".
bool MayBeNumber(std::u16string_view text) {
    // Where nothing but points and commas is there, npos + 1 wraps to 0 and an empty text is
    // tested.
    return IsNumber(text.substr(0, text.find_last_not_of(u".,") + 1));
}

// By itself it may stand for nothing.
bool IsMinus(char16_t unit) {
    return unit == u'-' || unit == 0x2212 || unit == 0x2013;
}

// "99": no cell is so narrow that it breaks behind that, but for "99 500".
bool IsShort(std::u16string_view text) {
    constexpr size_t kHundreds = 3;
    return text.size() <= kHundreds && std::ranges::all_of(text, base::IsDigit);
}

// What two lines of a cell are.
struct Together {
    bool areOne = false;    // number
    bool areText = false;   // else they are two numbers, or two texts
    bool hasBlank = false;  // between them, where they are one
};
// Needs a first text that isn't empty, for back(). areText also covers doubtful numbers: where
// "12" and "345,00" can each stand alone, areTwo keeps areOne false, though "12 345,00" is a
// number, and areText comes out true.
Together Compare(const std::u16string& first, const std::u16string& rest) {
    const bool areTwo = MayBeNumber(first) && MayBeNumber(rest);
    const bool isDash = first.size() == 1 && IsMinus(first[0]);
    // "100" above "-50" or "(50)" is complete, and the sign opens another number.
    const bool beginsNext = IsNumber(first) && (IsMinus(rest[0]) || rest[0] == u'(');
    // "12" and "345,00" are thousands.
    const bool mayHaveBlank = base::IsDigit(first.back()) && (base::IsLetterOrDigit(rest[0]) || base::IsCurrency(rest));
    const bool hasBlank = mayHaveBlank && IsNumber(first + u' ' + rest);
    const bool isNumber = !beginsNext && (hasBlank || IsNumber(first + rest));
    // A lone dash above "500" would read as -500, but it may be an empty value, so it goes on to
    // areText.
    if (isNumber && !areTwo && !isDash) return {.areOne = true, .hasBlank = hasBlank};
    // "12" above "34" would make 1234, but stays two numbers. "99" above "500" passes, since it
    // reads with a blank.
    if (IsShort(first) && IsShort(rest) && !hasBlank) return {};
    // A sum below its heading
    const bool isHeading = std::ranges::any_of(first, base::IsLetter) && std::ranges::none_of(first, base::IsDigit);
    if (isHeading && HasCents(rest) && IsNumber(rest)) return {};
    return {.areText = isNumber || MayBeNumber(first) != MayBeNumber(rest)};
}

// Indices into the parts. areInOneCell tells that the cell is known, so that a doubtful pair
// counts too.
struct Pair {
    size_t first, rest;
    bool areInOneCell;
};

// The parts that may go on below, from the bottom: those of known cells, and those above a line that has nothing but
// rests of numbers.
class PairFinder {
  public:
    explicit PairFinder(std::span<const LineText> parts) : parts_(parts) {}

    // Call it once only, as it moves the pairs out.
    std::vector<Pair> Find() {
        constexpr double kSameLine = 0.3;  // sizes of letters
        std::vector<size_t> order(parts_.size());
        for (size_t i = 0; i < order.size(); ++i) order[i] = i;
        // y grows downwards here. The index settles ties, so parts at one height keep their order.
        std::ranges::sort(order, {}, [&](size_t i) { return std::tuple(parts_[i].table, parts_[i].y, i); });
        std::span<const size_t> above;  // the line
        for (size_t first = 0, end = 0; first < order.size(); first = end) {
            // Each part is measured against the one before it, not the first of the line: at size
            // 10, heights 0, 2 and 4 are one line, as no step exceeds 3.
            for (end = first + 1; end < order.size(); ++end) {
                const LineText &before = parts_[order[end - 1]], &part = parts_[order[end]];
                if (part.table != before.table || part.y - before.y > kSameLine * part.size) break;
            }
            const std::span<const size_t> line = std::span(order).subspan(first, end - first);
            AddCells(line);
            AddRests(std::exchange(above, line), line);
        }
        // Bottom first, so that the lower two of three pieces are one before the top piece is
        // compared with them.
        std::ranges::reverse(pairs_);
        return std::move(pairs_);
    }

  private:
    // Chains the parts of each known cell: three lines give the pairs 1-2 and 2-3. A part with
    // letters of another size makes no pair with the one before it, but the next is still compared
    // with it.
    void AddCells(std::span<const size_t> line) {
        for (const size_t i : line) {
            const KnownCell& cell = parts_[i].cell;
            if (cell.table == 0) continue;
            const auto [last, isFirst] = cells_.try_emplace({cell.table, cell.row, cell.column}, i);
            const size_t before = std::exchange(last->second, i);
            if (!isFirst && std::abs(parts_[before].size - parts_[i].size) < kSame) pairs_.push_back({before, i, true});
        }
    }

    // All or nothing: a single part without a beginning above shows that the line is a row of its
    // own, so the pairs wait in a list until the whole line has passed.
    void AddRests(std::span<const size_t> above, std::span<const size_t> line) {
        constexpr size_t kMostRests = 20;
        if (line.size() > kMostRests) return;
        std::vector<Pair> rests;
        for (const size_t rest : line) {
            const auto first = std::ranges::find_if(above, [&](size_t i) { return IsRest(parts_[i], parts_[rest]); });
            if (first == above.end()) return;
            rests.push_back({*first, rest, false});
        }
        pairs_.insert(pairs_.end(), rests.begin(), rests.end());
    }

    // Parts of known cells are left to AddCells, so no pair comes twice. The search for a digit
    // must stay before Compare, which can't take an empty first text.
    static bool IsRest(const LineText& first, const LineText& rest) {
        constexpr double kNextLine = 1.6;  // sizes of letters
        return rest.cell.table == 0 && first.table == rest.table && rest.y - first.y < kNextLine * first.size &&
               (std::abs(first.left - rest.left) < kSame || std::abs(first.right - rest.right) < kSame) &&
               std::ranges::any_of(first.text, base::IsDigit) &&
               Compare(std::u16string(first.text), std::u16string(rest.text)).areOne;
    }

    std::span<const LineText> parts_;
    std::vector<Pair> pairs_;
    std::map<std::tuple<int32_t, int32_t, int32_t>, size_t> cells_;  // the last part of each
};

}  // namespace

std::vector<BrokenNumber> FindBrokenNumbers(std::span<const LineText> parts) {
    std::vector<BrokenNumber> found;
    std::map<size_t, std::u16string> joined;  // parts with their rests
    for (const auto& [first, rest, areInOneCell] : PairFinder(parts).Find()) {
        const auto textOf = [&](size_t i) {
            const auto own = joined.find(i);
            return own == joined.end() ? std::u16string(parts[i].text) : own->second;
        };
        const std::u16string upper = textOf(first), lower = textOf(rest);
        const auto [areOne, areText, hasBlank] = Compare(upper, lower);
        if (areOne) {
            found.push_back({first, rest, hasBlank});
            // Kept under the upper index, since that part is the rest in the pair above. Doubtful
            // pairs aren't kept, so the part above sees only the piece's own text.
            joined[first] = upper + (hasBlank ? u" " : u"") + lower;
        } else if (areInOneCell && areText) {
            found.push_back({first, rest, true, false});
        }
    }
    return found;
}

// ---- Rows of cells

namespace {

// Needs cells in order of their columns. Without such a cell it gives the place to insert one, so
// callers must check the column.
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
    // Also the way out for a label itself, as column 0 is never free in a row that has one.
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
            // Heights in rows grow upwards, so the sign turns. Both lists share their indices.
            parts.push_back({cell.text, cell.left, cell.right, -rows[i].y, rows[i].height, rows[i].table, cell.known});
            places.push_back({i, cell.column});
        }
    }
    for (const BrokenNumber& broken : FindBrokenNumbers(parts)) {
        // A reference, because a number that moves to another row must be found there when it is
        // the rest of a higher pair.
        Place& place = places[broken.first];
        const Place below = places[broken.rest];
        const auto first = CellAt(rows[place.row], place.column), rest = CellAt(rows[below.row], below.column);
        if (!broken.isSure) {
            first->isPart = rest->isPart = true;
            // Two rows with labels of their own stay apart, and only the marks tell of the doubt.
            if (rows[place.row].cells[0].column == 0 && rows[below.row].cells[0].column == 0) continue;
        }
        PageTextCell joined = std::move(*first);
        joined.text += (broken.hasBlank ? u" " : u"") + rest->text;
        joined.left = std::min(joined.left, rest->left);
        joined.right = std::max(joined.right, rest->right);
        joined.isPart |= rest->isPart;
        joined.words.insert(joined.words.end(), rest->words.begin(), rest->words.end());
        // The rest goes first: if both are in one row it stands to the right, and the other
        // iterator stays good.
        rows[below.row].cells.erase(rest);
        rows[place.row].cells.erase(first);
        PageTextRow& row = RowOfNumber(rows, place.row, below.row, place.column);
        row.table = rows[place.row].table;  // a label alone belongs to none yet
        place.row = static_cast<size_t>(&row - rows.data());
        row.cells.insert(CellAt(row, place.column), std::move(joined));
    }
    // Not before the end, since places holds indices of rows.
    std::erase_if(rows, [](const PageTextRow& row) { return row.cells.empty(); });
}

// Marks the cells only if the first row with amounts on the next page has no label and each of its
// cells completes one above it. Unlike in Compare, two short texts never match here, not even "99"
// and "500".
void FindNumbersOverBreak(std::vector<PageTextRow>& rows, std::vector<PageTextRow>& next) {
    const auto last = std::ranges::find_if(rows.rbegin(), rows.rend(), [](const auto& row) { return row.table >= 0; });
    const auto first =
        std::ranges::find_if(next, [](const auto& row) { return row.table >= 0 && HasAmounts(row.cells); });
    if (last == rows.rend() || first == next.end() || first->cells[0].column == 0) return;
    std::vector<PageTextCell*> parts;
    for (PageTextCell& rest : first->cells) {
        const auto above = std::ranges::find_if(last->cells, [&](const PageTextCell& cell) {
            return (std::abs(cell.left - rest.left) < kSame || std::abs(cell.right - rest.right) < kSame) &&
                   !(IsShort(cell.text) && IsShort(rest.text)) &&
                   (IsNumber(cell.text + rest.text) || IsNumber(cell.text + u' ' + rest.text));
        });
        if (above == last->cells.end()) return;
        // Collected first, so that a later cell without a match leaves no marks behind.
        parts.insert(parts.end(), {&*above, &rest});
    }
    for (PageTextCell* part : parts) part->isPart = true;
}

}  // namespace tavro
