#include "engine/content/reading/table_columns.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>

namespace tavro {
namespace {

constexpr double kTouching = 0.5, kSameEdge = 1, kDeepestIndent = 36;  // points

// A span with the part of its width that counts: what runs over its neighbour's column is cut off.
struct Piece {
    size_t span;
    double left, right;
};
using Pieces = std::vector<Piece>;

class ColumnFinder {
  public:
    explicit ColumnFinder(std::vector<CellSpan>& spans) : spans_(spans) {}

    void Run() {
        Pieces all;
        for (size_t i = 0; i < spans_.size(); ++i) all.push_back({i, spans_[i].left, spans_[i].right});
        PushParts(std::move(all));
        while (!parts_.empty()) {
            Pieces part = std::move(parts_.back());
            parts_.pop_back();
            const std::optional<double> cut = work_ < kMostWork ? BestCut(part) : std::nullopt;
            work_ += part.size();
            if (!cut || !CutAt(part, *cut)) columns_.push_back(std::move(part));
        }
        for (CellSpan& span : spans_) span.column = -1;
        JoinColumns();
    }

  private:
    // Cells stand in one column when they overlap, by way of others too.
    void PushParts(Pieces pieces) {
        std::ranges::stable_sort(pieces, {}, &Piece::left);
        const size_t before = parts_.size();
        for (auto first = pieces.begin(), end = first; first != pieces.end(); first = end) {
            double reach = first->right;
            for (end = first + 1; end != pieces.end() && end->left < reach - kTouching; ++end) {
                reach = std::max(reach, end->right);
            }
            parts_.emplace_back(first, end);
        }
        std::reverse(parts_.begin() + static_cast<ptrdiff_t>(before), parts_.end());
    }

    // Where a column has two cells in a row, it is two columns, and some text runs from one into the other.
    std::optional<double> BestCut(Pieces& column) {
        std::ranges::sort(column, {}, &Piece::span);
        std::vector<std::pair<double, int>> events;
        for (size_t i = 1; i < column.size(); ++i) {
            const Piece &before = column[i - 1], &piece = column[i];
            const bool areApart = spans_[before.span].row == spans_[piece.span].row && IsApart(before, piece);
            if (!areApart || piece.left <= before.right) continue;
            events.emplace_back(before.right, 1);
            events.emplace_back(piece.left, -1);
        }
        if (events.empty()) return {};
        const std::vector<std::pair<double, int>> gaps = events;
        for (const Piece& piece : column) {
            events.emplace_back(piece.left, -1);
            events.emplace_back(piece.right, 1);
        }
        std::ranges::sort(events);
        // Only within a gap, so that each cut parts something.
        std::map<double, int> gapAt;
        for (const auto& [x, change] : gaps) gapAt[x] += change;
        int score = 0, open = 0, best = INT32_MIN;
        double place = 0, width = 0;
        auto gap = gapAt.begin();
        for (size_t i = 0; i + 1 < events.size(); ++i) {
            const double x = events[i].first, next = events[i + 1].first;
            score += events[i].second;
            for (; gap != gapAt.end() && gap->first <= x; ++gap) open += gap->second;
            if (next <= x || open <= 0) continue;
            if (score > best || (score == best && next - x > width)) {
                best = score;
                width = next - x;
                place = (x + next) / 2;
            }
        }
        return best == INT32_MIN ? std::nullopt : std::optional(place);
    }

    bool IsApart(const Piece& before, const Piece& piece) const {
        for (size_t i = before.span + 1; i <= piece.span; ++i) {
            if (spans_[i].isApart) return true;
        }
        return false;
    }

    // False when that would part nothing.
    bool CutAt(const Pieces& column, double x) {
        std::multiset<double> starts, lefts, rights;  // the last two of what does not run across
        for (const Piece& piece : column) {
            starts.insert(piece.left);
            if (piece.right <= x) lefts.insert(piece.left);
            if (piece.left >= x) rights.insert(piece.right);
        }
        const auto count = [](const std::multiset<double>& edges, double edge) {
            return std::distance(edges.lower_bound(edge - kSameEdge), edges.upper_bound(edge + kSameEdge));
        };
        Pieces left, right;
        for (Piece piece : column) {
            bool isRight = piece.left >= x;
            if (piece.left < x && piece.right > x) {
                // Of the lines of a text, which begin alike, some end like others by chance.
                const auto below = count(rights, piece.right);
                isRight = spans_[piece.span].isNumber ? below >= count(lefts, piece.left)
                                                      : below > 1 && below > count(starts, piece.left);
                (isRight ? piece.left : piece.right) = x;
            }
            (isRight ? right : left).push_back(piece);
        }
        if (left.empty() || right.empty()) return false;
        PushParts(std::move(right));
        PushParts(std::move(left));
        return true;
    }

    struct Facts {
        std::set<size_t> rows;
        size_t cells = 0, numbers = 0, sums = 0;
        bool beginsRows = true;  // nothing stands before its cells
        double left = HUGE_VAL;
        bool beginsWithNumber = false;

        bool IsText() const { return 2 * numbers < cells; }
        void Add(Facts other) {
            if (rows.empty() || *other.rows.begin() < *rows.begin()) beginsWithNumber = other.beginsWithNumber;
            rows.merge(other.rows);
            cells += other.cells;
            numbers += other.numbers;
            sums += other.sums;
            beginsRows &= other.beginsRows;
            left = std::min(left, other.left);
        }
    };
    Facts FactsOf(const Pieces& column) const {
        Facts facts;
        for (const Piece& piece : column) {
            const CellSpan& span = spans_[piece.span];
            facts.Add({{span.row}, 1, span.isNumber, span.isSum, !FollowsInRow(piece.span), piece.left, span.isNumber});
        }
        return facts;
    }
    bool FollowsInRow(size_t span) const { return span > 0 && spans_[span - 1].row == spans_[span].row; }

    // A heading may stand beside all numbers of its column, and a text may be indented further than others reach.
    void JoinColumns() {
        int32_t column = -1;
        Facts last;
        for (const Pieces& part : columns_) {
            Facts facts = FactsOf(part);
            if (column >= 0 && AreOne(column, last, part, facts)) {
                last.Add(std::move(facts));
            } else {
                ++column;
                last = std::move(facts);
            }
            for (const Piece& piece : part) spans_[piece.span].column = column;
        }
    }

    // `column` is that of the left part.
    bool AreOne(int32_t column, const Facts& left, const Pieces& part, const Facts& right) const {
        constexpr size_t kLeastRows = 3;
        if (std::ranges::any_of(right.rows, [&](size_t row) { return left.rows.contains(row); })) {
            // Few gaps that are as wide as blanks between words
            size_t rows = 0;
            for (const Piece& piece : part) {
                if (!FollowsInRow(piece.span) || spans_[piece.span - 1].column != column) continue;
                if (spans_[piece.span].isApart) return false;
                ++rows;
            }
            return rows > 0 && rows < kLeastRows;
        }
        // What stands further down may be text, too.
        const auto isHeading = [](const Facts& texts, const Facts& numbers) {
            return numbers.beginsWithNumber && !texts.beginsWithNumber && *texts.rows.begin() < *numbers.rows.begin() &&
                   (texts.IsText() || *texts.rows.rbegin() < *numbers.rows.begin());
        };
        if (isHeading(left, right) || isHeading(right, left)) return true;
        // Debit and credit
        if (!left.IsText() && !right.IsText())
            return left.numbers + right.numbers < kLeastRows && left.sums + right.sums == 0;
        if (!left.IsText() || !right.IsText()) return false;
        return column == 0 && right.beginsRows && right.left - left.left < kDeepestIndent;
    }

    static constexpr size_t kMostWork = 1'000'000;

    std::vector<CellSpan>& spans_;
    std::vector<Pieces> parts_;    // still to be looked at, the last first
    std::vector<Pieces> columns_;  // from left to right
    size_t work_ = 0;
};

// Headings that are centred over short texts may stand beside all of them, or over those of the next column. What is
// below tells the columns then, if each heading is the middle of a cell that holds one. False when it is not so.
bool AssignBelowHeadings(std::vector<CellSpan>& spans) {
    const auto rowAt = [&](size_t first) {
        size_t end = first;
        while (end < spans.size() && spans[end].row == spans[first].row) ++end;
        return std::span(spans).subspan(first, end - first);
    };
    const auto areAtOnePlace = [](const CellSpan& one, const CellSpan& other) {
        return std::abs(one.left - other.left) < kSameEdge && std::abs(one.right - other.right) < kSameEdge;
    };
    const std::span<const CellSpan> headings = rowAt(0);
    std::vector<CellSpan> below;
    for (size_t i = 0; i < spans.size();) {
        const std::span<const CellSpan> row = rowAt(i);
        i += row.size();
        const bool comesAgain = std::ranges::equal(row, headings, areAtOnePlace);
        if (!comesAgain) below.insert(below.end(), row.begin(), row.end());
    }
    ColumnFinder(below).Run();
    std::vector<Span> columns(headings.size(), {HUGE_VAL, -HUGE_VAL});
    for (const CellSpan& span : below) {
        if (static_cast<size_t>(span.column) >= columns.size()) return false;
        Span& column = columns[static_cast<size_t>(span.column)];
        column = {std::min(column.left, span.left), std::max(column.right, span.right)};
    }
    bool isAnyBeside = false;
    double end = -HUGE_VAL;  // of the cell before
    for (size_t i = 0; i < columns.size(); ++i) {
        const CellSpan& heading = headings[i];
        const double middle = (heading.left + heading.right) / 2;
        const double half = std::max({heading.right, columns[i].right, 2 * middle - columns[i].left}) - middle;
        const bool isData = heading.isNumber || std::abs(heading.left - columns[i].left) < kSameEdge;
        if (isData || columns[i].left > columns[i].right || middle - half < end) return false;
        end = middle + half;
        isAnyBeside |= heading.right < columns[i].left || heading.left > columns[i].right;
    }
    if (!isAnyBeside) return false;
    size_t next = 0, heading = 0;
    for (CellSpan& span : spans) {
        const bool isBelow = next < below.size() && below[next].row == span.row;
        span.column = isBelow ? below[next++].column : static_cast<int32_t>(heading++ % headings.size());
    }
    return true;
}

}  // namespace

void AssignColumns(std::vector<CellSpan>& spans) {
    if (!AssignBelowHeadings(spans)) ColumnFinder(spans).Run();
}

bool GoOn(std::span<const Span> columns, std::span<const Span> next) {
    constexpr double kSameEdge = 1;
    const auto isThere = [&](const Span& column) {
        return std::ranges::any_of(columns, [&](const Span& own) {
            return std::min(std::abs(own.left - column.left), std::abs(own.right - column.right)) < kSameEdge;
        });
    };
    const auto same = static_cast<size_t>(std::ranges::count_if(next, isThere));
    return same > 1 && 5 * same >= 3 * next.size() && 2 * same >= columns.size();
}

}  // namespace tavro
