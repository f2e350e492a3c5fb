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
        Part(std::move(all));
        JoinColumns();
        for (size_t column = 0; column < columns_.size(); ++column) {
            for (const Piece& piece : columns_[column]) spans_[piece.span].column = static_cast<int32_t>(column);
        }
    }

  private:
    // Cells stand in one column when they overlap, by way of others too.
    void Part(Pieces pieces) {
        std::ranges::stable_sort(pieces, {}, &Piece::left);
        for (auto first = pieces.begin(), end = first; first != pieces.end(); first = end) {
            double reach = first->right;
            for (end = first + 1; end != pieces.end() && end->left < reach - kTouching; ++end) {
                reach = std::max(reach, end->right);
            }
            Pieces column(first, end);
            if (const std::optional<double> cut = work_ < kMostWork ? BestCut(column) : std::nullopt) {
                work_ += column.size();
                CutAt(std::move(column), *cut);
            } else {
                columns_.push_back(std::move(column));
            }
        }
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

    void CutAt(Pieces column, double x) {
        std::multiset<double> lefts, rights;  // of what does not run across
        for (const Piece& piece : column) {
            if (piece.right <= x) lefts.insert(piece.left);
            if (piece.left >= x) rights.insert(piece.right);
        }
        const auto count = [](const std::multiset<double>& edges, double edge) {
            return std::distance(edges.lower_bound(edge - kSameEdge), edges.upper_bound(edge + kSameEdge));
        };
        Pieces left, right;
        for (Piece& piece : column) {
            bool isRight = piece.left >= x;
            if (piece.left < x && piece.right > x) {
                const auto below = count(rights, piece.right), like = below - count(lefts, piece.left);
                isRight = spans_[piece.span].isNumber ? like >= 0 : like > 0 && below > 1;
                (isRight ? piece.left : piece.right) = x;
            }
            (isRight ? right : left).push_back(piece);
        }
        Part(std::move(left));
        Part(std::move(right));
    }

    struct Facts {
        std::set<size_t> rows;
        size_t numbers = 0, sums = 0;
        bool beginsRows = true;  // nothing stands before its cells
        double left = HUGE_VAL, right = -HUGE_VAL;
    };
    Facts FactsOf(const Pieces& column) const {
        Facts facts;
        for (const Piece& piece : column) {
            const CellSpan& span = spans_[piece.span];
            facts.rows.insert(span.row);
            facts.numbers += span.isNumber;
            facts.sums += span.isSum;
            facts.beginsRows &= piece.span == 0 || spans_[piece.span - 1].row != span.row;
            facts.left = std::min(facts.left, piece.left);
            facts.right = std::max(facts.right, piece.right);
        }
        return facts;
    }

    // A heading may stand beside all numbers of its column, and a text may be indented further than others reach.
    void JoinColumns() {
        std::vector<Pieces> joined;
        std::vector<Facts> facts;
        for (Pieces& column : columns_) {
            Facts own = FactsOf(column);
            if (!joined.empty() && AreOne(joined, facts, joined.back(), facts.back(), column, own)) {
                std::ranges::move(column, std::back_inserter(joined.back()));
                facts.back() = FactsOf(joined.back());
            } else {
                joined.push_back(std::move(column));
                facts.push_back(std::move(own));
            }
        }
        columns_ = std::move(joined);
    }

    bool AreOne(const std::vector<Pieces>& before, const std::vector<Facts>&, const Pieces& leftColumn,
                const Facts& left, const Pieces& rightColumn, const Facts& right) const {
        constexpr size_t kLeastRows = 3;
        const bool shareRows = std::ranges::any_of(right.rows, [&](size_t row) { return left.rows.contains(row); });
        if (shareRows) {
            // Only gaps that may be blanks between words
            size_t rows = 0;
            std::set<size_t> ends;
            for (const Piece& piece : leftColumn) ends.insert(piece.span);
            for (const Piece& piece : rightColumn) {
                if (piece.span == 0 || !ends.contains(piece.span - 1) ||
                    spans_[piece.span - 1].row != spans_[piece.span].row)
                    continue;
                if (spans_[piece.span].isApart) return false;
                ++rows;
            }
            return rows > 0 && rows < kLeastRows;
        }
        const bool leftIsText = 2 * left.numbers < leftColumn.size(),
                   rightIsText = 2 * right.numbers < rightColumn.size();
        // Debit and credit
        if (!leftIsText && !rightIsText)
            return left.numbers + right.numbers < kLeastRows && left.sums + right.sums == 0;
        if (leftIsText && !rightIsText) return *left.rows.rbegin() < *right.rows.begin();
        if (!leftIsText) return *right.rows.rbegin() < *left.rows.begin();
        return before.size() == 1 && right.beginsRows && right.left - left.left < kDeepestIndent;
    }

    static constexpr size_t kMostWork = 2'000'000;

    std::vector<CellSpan>& spans_;
    std::vector<Pieces> columns_;  // from left to right
    size_t work_ = 0;
};

}  // namespace

void AssignColumns(std::vector<CellSpan>& spans) {
    ColumnFinder(spans).Run();
}

}  // namespace tavro
