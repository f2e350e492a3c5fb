#include "engine/content/reading/broken_numbers.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <string>
#include <utility>

#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

bool HasDigits(std::u16string_view text) {
    return std::ranges::any_of(text, base::IsDigit);
}

// Whether a text is a minus by itself. It may also stand for nothing.
bool IsDash(std::u16string_view text) {
    return text == u"-" || text == u"\u2212" || text == u"\u2013";
}

std::optional<base::DigitsReading> ReadNumber(std::u16string_view text) {
    const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text);
    if (!number) return {};
    const std::optional<base::DigitsReading> reading = base::ReadDigits(number->digits, u'.');
    return reading ? reading : base::ReadDigits(number->digits, u',');
}

// Whether a text may be a number, or part of one.
bool IsOfNumber(std::u16string_view text) {
    const auto isOf = [](char16_t unit) {
        return base::IsDigit(unit) || base::IsNumberBlank(unit) ||
               std::u16string_view(u".,'’+-\u2212\u2013()%").find(unit) != std::u16string_view::npos;
    };
    return std::ranges::all_of(text, isOf) || base::IsCurrency(text) || base::ParseWrittenNumber(text);
}

struct Joined {
    std::u16string text;
    bool hasBlank;
    size_t decimals;  // more than the first part has
};
// What two parts of a number are together, if that is one number.
std::optional<Joined> Join(const std::u16string& first, const std::u16string& rest) {
    if (base::ParseWrittenNumber(first) && (rest.starts_with(u'-') || rest.starts_with(u'('))) return {};
    // "12" and "345,00" are thousands.
    const bool mayHaveBlank = !first.empty() && base::IsDigit(first.back()) && base::IsLetterOrDigit(rest[0]);
    for (const bool hasBlank : {mayHaveBlank, !mayHaveBlank}) {
        std::u16string text = first + (hasBlank ? u" " : u"") + rest;
        const std::optional<base::DigitsReading> whole = ReadNumber(text), part = ReadNumber(first);
        if (!whole) continue;
        const size_t had = part ? part->decimals.size() : 0, has = whole->decimals.size();
        return Joined{std::move(text), hasBlank, has > had ? has : 0};
    }
    return {};
}

class Finder {
  public:
    explicit Finder(std::span<const LineText> parts) : parts_(parts) {
        std::vector<size_t> order(parts.size());
        for (size_t i = 0; i < order.size(); ++i) order[i] = i;
        std::ranges::sort(order, {}, [&](size_t i) { return std::pair(parts[i].table, parts[i].y); });
        double last = -HUGE_VAL;
        for (const size_t i : order) {
            constexpr double kSameLine = 0.3;
            const LineText& part = parts[i];
            if (lines_.empty() || lines_.back().table != part.table || part.y - last > kSameLine * part.size)
                lines_.push_back({part.table, part.y, i});
            last = part.y;
            Line& line = lines_.back();
            if (part.left < parts[line.begin].left) line.begin = i;
            if (!IsOfNumber(part.text)) continue;
            const std::optional<base::DigitsReading> number = ReadNumber(part.text);
            pieces_.push_back({i, lines_.size() - 1, std::u16string(part.text), part.right - part.left,
                               number ? static_cast<int>(number->decimals.size()) : -1});
        }
        FindDistances();
        FindNarrowColumns();
    }

    std::vector<BrokenNumber> Find() {
        std::vector<BrokenNumber> found;
        for (size_t i = pieces_.size(); i-- > 0 && work_ < kMostWork;) {
            const size_t next = NextLine(i);
            if (next == i) continue;
            const std::optional<Joined> joined = Join(pieces_[i].text, pieces_[next].text);
            if (!joined) continue;
            const Proof proof = ProofOf(i, next, *joined);
            if (proof == Proof::None) continue;
            const size_t first = pieces_[i].part, rest = pieces_[next].part;
            const bool isBelow = parts_[BeginOf(next)].left < parts_[BeginOf(i)].left;
            found.push_back({first, rest, joined->hasBlank, isBelow, proof == Proof::Sure});
            if (proof != Proof::Sure) continue;
            pieces_[i].text = joined->text;
            pieces_[next].text.clear();
        }
        return found;
    }

  private:
    static constexpr double kSame = 0.6, kNearer = 0.5;  // points
    static constexpr size_t kMostWork = 50'000'000;
    enum class Proof { None, Unsure, Sure };

    struct Line {
        int32_t table;
        double y;
        size_t begin;  // its first part
    };
    struct Piece {
        size_t part, line;
        std::u16string text;  // with its rest
        double width;
        int decimals;  // -1 where it is no number by itself
    };

    const LineText& PartOf(size_t piece) const { return parts_[pieces_[piece].part]; }
    size_t BeginOf(size_t piece) const { return lines_[pieces_[piece].line].begin; }
    double Distance(size_t piece, size_t next) const { return PartOf(next).y - PartOf(piece).y; }

    bool AreInOneCell(size_t i, size_t next) const {
        const KnownCell& cell = PartOf(i).cell;
        return cell.table > 0 && cell == PartOf(next).cell;
    }
    bool AreInOneColumn(size_t i, size_t other) const {
        ++work_;
        const LineText &one = PartOf(i), &two = PartOf(other);
        if (one.table != two.table) return false;
        if (one.cell.table > 0 && two.cell.table > 0)
            return one.cell.table == two.cell.table && one.cell.column == two.cell.column;
        return std::abs(one.right - two.right) < kSame || std::abs(one.left - two.left) < kSame;
    }

    // The next piece of its column, if that may be the next line of its cell. Otherwise `i`.
    size_t NextLine(size_t i) const {
        constexpr double kLine = 1.6;  // sizes of letters
        for (size_t next = i + 1; next < pieces_.size() && PartOf(next).table == PartOf(i).table &&
                                  Distance(i, next) < kLine * PartOf(i).size;
             ++next) {
            const bool isBelow = pieces_[next].line > pieces_[i].line && !pieces_[next].text.empty();
            if (isBelow && std::abs(PartOf(next).size - PartOf(i).size) < kSame && AreInOneColumn(i, next)) return next;
        }
        return i;
    }

    bool HasLabel(size_t line) const { return std::ranges::any_of(parts_[lines_[line].begin].text, base::IsLetter); }

    // How far the lines of a table that have a label are apart.
    void FindDistances() {
        std::map<int32_t, double> last;
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (!HasLabel(i)) continue;
            const auto [before, isFirst] = last.try_emplace(lines_[i].table, lines_[i].y);
            if (isFirst) continue;
            double& least = distances_.try_emplace(lines_[i].table, HUGE_VAL).first->second;
            least = std::min(least, lines_[i].y - std::exchange(before->second, lines_[i].y));
        }
    }

    // Columns in which each dash stands above a number that leaves no room for it, nearer to that than to other lines.
    void FindNarrowColumns() {
        for (size_t i = 0; i < pieces_.size(); ++i) {
            if (!IsDash(pieces_[i].text) || work_ > kMostWork) continue;
            const size_t next = NextLine(i);
            int& count = dashes_.try_emplace(ColumnOf(i), 0).first->second;
            count =
                count >= 0 && next != i && AreApart(i, next) && HasNoRoom(i, next, pieces_[i].width) ? count + 1 : -1;
        }
    }

    // Whether the lines above and below are further away than these two are from each other.
    bool AreApart(size_t i, size_t next) const {
        const size_t line = pieces_[i].line, below = pieces_[next].line;
        const double distance = Distance(i, next) + kNearer;
        const auto areFar = [&](size_t upper, size_t lower) {
            return lower >= lines_.size() || lines_[upper].table != lines_[lower].table ||
                   lines_[lower].y - lines_[upper].y > distance;
        };
        return (line == 0 || areFar(line - 1, line)) && areFar(below, below + 1);
    }

    std::pair<int32_t, int64_t> ColumnOf(size_t i) const { return {PartOf(i).table, std::llround(PartOf(i).right)}; }

    Proof ProofOfMinus(size_t i, size_t next) const {
        constexpr int kFew = 1;  // may stand so by chance
        const auto narrow = dashes_.find(ColumnOf(i));
        const int count = narrow == dashes_.end() ? 0 : narrow->second;
        if (count > kFew || IsNearerThanRows(i, next)) return Proof::Sure;
        return count > 0 ? Proof::Unsure : Proof::None;
    }

    bool IsNearerThanRows(size_t i, size_t next) const {
        const auto distance = distances_.find(PartOf(i).table);
        return distance != distances_.end() && Distance(i, next) < distance->second - kNearer;
    }

    // Whether no number of the column is as wide as the first part with so much more.
    bool HasNoRoom(size_t i, size_t next, double more) const {
        const double widest = (IsDash(pieces_[i].text) ? pieces_[next].width : pieces_[i].width) + more + kSame;
        for (size_t other = 0; other < pieces_.size(); ++other) {
            if (AreInOneColumn(i, other) && pieces_[other].width > widest) return false;
        }
        return true;
    }

    // How many other numbers of the column have as many decimals.
    size_t CountDecimals(size_t i, size_t next, size_t decimals) const {
        size_t count = 0;
        for (size_t other = 0; other < pieces_.size(); ++other) {
            if (other == i || other == next || !AreInOneColumn(i, other)) continue;
            count += pieces_[other].decimals == static_cast<int>(decimals);
        }
        return count;
    }

    // Whether only one of two lines begins a row, with a text before the number.
    bool AreOneRow(size_t i, size_t next) const {
        const LineText &first = parts_[BeginOf(i)], &second = parts_[BeginOf(next)];
        return first.right < second.left || second.right < first.left;
    }

    Proof ProofOf(size_t i, size_t next, const Joined& joined) const {
        const std::u16string &first = pieces_[i].text, &rest = pieces_[next].text;
        const bool isOpen = first.starts_with(u'(') && !first.ends_with(u')');
        const bool areDigits = HasDigits(first) && HasDigits(rest), areInOneCell = AreInOneCell(i, next);
        if (isOpen || (areInOneCell && !(areDigits && ReadNumber(first)))) return Proof::Sure;
        if (IsDash(first)) return ProofOfMinus(i, next);
        if (!areDigits) return Proof::None;
        const bool isNextLine = AreOneRow(i, next) && (!joined.hasBlank || AreApart(i, next));
        if (LacksDecimals(i, next, joined) && (areInOneCell || isNextLine)) return Proof::Sure;
        // "12" above "345" may be two numbers.
        if (areInOneCell && !HadRoomInCell(i, next)) {
            const bool isCut = joined.decimals > 0 && (joined.hasBlank || CountDecimals(i, next, joined.decimals) > 0);
            return isCut ? Proof::Sure : Proof::Unsure;
        }
        const bool mayBeThousands = joined.hasBlank && isNextLine && IsNearerThanRows(i, next);
        return mayBeThousands && HasNoRoom(i, next, pieces_[next].width) ? Proof::Unsure : Proof::None;
    }

    // Whether other numbers have as many decimals as both parts together, and none had room for more.
    bool LacksDecimals(size_t i, size_t next, const Joined& joined) const {
        constexpr size_t kLeastNumbers = 2;
        const double rest = pieces_[next].width, digit = rest / static_cast<double>(pieces_[next].text.size());
        return joined.decimals > 0 && HasNoRoom(i, next, joined.hasBlank ? rest : digit) &&
               CountDecimals(i, next, joined.decimals) >= kLeastNumbers;
    }

    // The text keeps the same distance from both sides of its cell.
    bool HadRoomInCell(size_t i, size_t next) const {
        const LineText& part = PartOf(i);
        const double padding = std::max(std::min(part.left - part.cell.left, part.cell.right - part.right), 0.0);
        return pieces_[i].width + pieces_[next].width < part.cell.right - part.cell.left - 2 * padding;
    }

    std::span<const LineText> parts_;
    std::vector<Line> lines_;
    std::vector<Piece> pieces_;  // from the top of each table
    mutable size_t work_ = 0;
    std::map<int32_t, double> distances_;                // the least of each table
    std::map<std::pair<int32_t, int64_t>, int> dashes_;  // that are a minus; -1 where one stands for nothing
};

// ---- Rows of cells

auto CellAt(PageTextRow& row, int32_t column) {
    return std::ranges::lower_bound(row.cells, column, {}, &PageTextCell::column);
}

bool HasCellAt(PageTextRow& row, int32_t column) {
    const auto cell = CellAt(row, column);
    return cell != row.cells.end() && cell->column == column;
}

// The first row that has a label, and room for the number.
PageTextRow& RowOfNumber(std::vector<PageTextRow>& rows, size_t first, size_t last, int32_t column) {
    const auto isRow = [&](PageTextRow& row) {
        return !row.cells.empty() && row.cells[0].column == 0 && !HasCellAt(row, column);
    };
    for (size_t i = first; i <= last; ++i) {
        if (isRow(rows[i])) return rows[i];
    }
    return rows[first];
}

}  // namespace

std::vector<BrokenNumber> FindBrokenNumbers(std::span<const LineText> parts) {
    return Finder(parts).Find();
}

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
            continue;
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
