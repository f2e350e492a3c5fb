#include "app/export/office/page_layout.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <span>
#include <tuple>
#include <utility>

#include "engine/api/geometry.h"
#include "engine/api/words.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace rireriredor::exports {
namespace {

using Line = std::span<const PageTextItem>;

// In text heights.
constexpr double kSameLine = 0.4, kWordGap = 0.12, kIndentUnit = 0.5;
constexpr double kMostIndent = 40;

// ---- Rows

// "On one line" is not transitive, so it cannot be the order of a sort: lines are cut from items sorted by height.
std::vector<Line> SortIntoLines(std::vector<PageTextItem>& items) {
    std::ranges::stable_sort(items, std::greater(), &PageTextItem::y);
    std::vector<Line> lines;
    for (auto first = items.begin(); first != items.end();) {
        const auto end = std::find_if(first + 1, items.end(), [&](const PageTextItem& item) {
            return first->y - item.y >= kSameLine * std::max(item.height, first->height);
        });
        std::ranges::stable_sort(first, end, {}, &PageTextItem::left);
        lines.emplace_back(first, end);
        first = end;
    }
    return lines;
}

// ---- Cells

enum class Joint { Touching, Word, Cell };  // between an item and what stands before it on its line

// The free stretches in front of its items; empty or negative where they overlap.
struct Gap {
    double start, end;
    double Width() const { return end - start; }
};
std::vector<Gap> GapsOf(Line line) {
    std::vector<Gap> gaps{{-HUGE_VAL, line[0].left}};
    double reach = line[0].right;
    for (size_t i = 1; i < line.size(); ++i) {
        gaps.push_back({reach, line[i].left});
        reach = std::max(reach, line[i].right);
    }
    return gaps;
}

bool IsDigit(char16_t unit) {
    return unit >= u'0' && unit <= u'9';
}

// In mathematics TeX sets a narrow space behind the comma of "1,200".
bool GoesOnAsNumber(const PageTextItem& before, const PageTextItem& item, double gap) {
    constexpr double kThinSpace = 0.22;
    const size_t length = before.text.size();
    const auto digits = std::ranges::find_if_not(item.text, IsDigit) - item.text.begin();
    return length > 1 && before.text[length - 1] == u',' && IsDigit(before.text[length - 2]) && digits == 3 &&
           gap < kThinSpace * item.height;
}

// "946,10", "£7.50".
bool HasCents(std::u16string_view text) {
    const size_t length = text.find_last_of(u"0123456789") + 1;
    return length > 3 && length + 1 >= text.size() && IsDigit(text[length - 2]) && IsDigit(text[length - 4]) &&
           (text[length - 3] == u'.' || text[length - 3] == u',');
}

// In narrow tables two sums stand no further apart than two words, but no amount goes on behind its cents.
bool IsNextAmount(Line line, size_t i) {
    const std::u16string& before = line[i - 1].text;
    const bool isSign = i > 1 && (before == u"€" || before == u"£" || before == u"$" || before == u"%");
    return HasCents(line[i].text) && HasCents(line[i - (isSign ? 2 : 1)].text);
}

// A quantity and its price, "1" and "850,00", are no "1 850,00": its blank is narrow, or as wide as all characters.
bool IsPriceOfQuantity(const PageTextItem& before, const PageTextItem& item, double gap) {
    constexpr double kWidestBlank = 0.36, kFixedWidth = 0.55, kAbout = 1.1;  // text heights but for the last
    if (!HasCents(item.text) || !std::ranges::all_of(before.text, IsDigit)) return false;
    const double character = (item.right - item.left) / static_cast<double>(item.text.size());
    const bool isFixed = character > kFixedWidth * item.height;
    return gap > (isFixed ? kAbout * character : kWidestBlank * item.height);
}

std::vector<Joint> JointsOf(Line line, double gapFactor) {
    const std::vector<Gap> gaps = GapsOf(line);
    std::vector<Joint> joints{Joint::Cell};
    for (size_t i = 1; i < line.size(); ++i) {
        const double gap = gaps[i].Width(), height = std::max(line[i].height, line[i - 1].height);
        joints.push_back(GoesOnAsNumber(line[i - 1], line[i], gap) ? Joint::Touching
                         : line[i].opensCell || gap > gapFactor * height || IsPriceOfQuantity(line[i - 1], line[i], gap)
                             ? Joint::Cell
                         : line[i].followsBlank || gap > kWordGap * height
                             ? (IsNextAmount(line, i) ? Joint::Cell : Joint::Word)
                             : Joint::Touching);
    }
    return joints;
}

// "Oct" in "01 Oct", which stands below other days as if it began a column.
bool IsMonth(std::u16string_view word) {
    constexpr std::u16string_view kMonths[] = {
        u"jan",      u"feb",      u"mar",    u"apr",   u"may",  u"jun",     u"jul",    u"aug",       u"sep",
        u"sept",     u"oct",      u"nov",    u"dec",   u"mär",  u"mrz",     u"mai",    u"okt",       u"dez",
        u"january",  u"february", u"march",  u"april", u"june", u"july",    u"august", u"september", u"october",
        u"november", u"december", u"januar", u"märz",  u"juni", u"februar", u"juli",   u"oktober",   u"dezember"};
    if (word.ends_with(u'.')) word.remove_suffix(1);
    const std::u16string folded = base::Folded(word);
    return std::ranges::any_of(kMonths, [&](std::u16string_view month) { return base::Folded(month) == folded; });
}

// In a table a right-aligned number and the text of the next column are no further apart than two words. They are told
// apart by the lines around: words that begin exactly below each other, with no text running across in between, begin
// cells when there are three of them and one begins a cell anyhow, or three stand behind a digit.
class ColumnEdges {
  public:
    // The joints are changed until Finish.
    void AddLine(Line line, std::vector<Joint>& joints) {
        std::vector<Edge> above = std::exchange(edges_, {});
        auto next = above.begin();
        double reach = -HUGE_VAL;
        for (size_t i = 0; i < line.size(); ++i) {
            const double x = line[i].left;
            for (; next != above.end() && next->x < x - kExactly; ++next) PassBy(*next, reach);
            reach = std::max(reach, line[i].right);
            if (joints[i] == Joint::Touching) continue;
            const bool continues = next != above.end() && next->x <= x + kExactly;
            Edge& edge = edges_.emplace_back(continues ? std::move(*next++) : Edge{x});
            edge.emptyLines = 0;
            if (i == 0) continue;
            edge.joints.push_back(&joints[i]);
            edge.hasCell |= joints[i] == Joint::Cell;
            const bool isBehindDigit = line[i - 1].text.find_last_of(u"0123456789") + 1 == line[i - 1].text.size();
            edge.behindDigits += isBehindDigit && !IsMonth(line[i].text);
        }
        for (; next != above.end(); ++next) PassBy(*next, reach);
    }

    void Finish() const { std::ranges::for_each(edges_, Close); }

  private:
    static constexpr double kExactly = 0.25;
    static constexpr size_t kLeastWords = 3, kMostEmptyLines = 10;

    struct Edge {
        double x;
        std::vector<Joint*> joints = {};
        bool hasCell = false;
        size_t behindDigits = 0, emptyLines = 0;
    };

    // No word of this line begins at the edge: its cell is empty, or the table has ended.
    void PassBy(Edge& edge, double reach) {
        if (reach > edge.x || ++edge.emptyLines > kMostEmptyLines) return Close(edge);
        edges_.push_back(std::move(edge));
    }

    static void Close(const Edge& edge) {
        if ((edge.hasCell ? edge.joints.size() : edge.behindDigits) < kLeastWords) return;
        for (Joint* joint : edge.joints) *joint = Joint::Cell;
    }

    std::vector<Edge> edges_;  // from left to right
};

// Headings that are centred over right-aligned numbers line up with nothing, and may stand close together. A gap that
// is wider than the blanks of its line begins a cell when it lies where neighbouring lines have a gap between cells.
void SplitOverColumns(const std::vector<Line>& lines, std::vector<std::vector<Joint>>& joints) {
    constexpr double kUsualBlank = 0.35, kWider = 1.5, kFarthestLine = 3;  // text heights but for the second
    constexpr size_t kLinesToAsk = 3, kLeastLines = 2, kLineOfText = 6;
    std::vector<std::vector<Gap>> gaps;
    for (const Line line : lines) gaps.push_back(GapsOf(line));
    const std::vector<std::vector<Joint>> before = joints;

    const auto hasColumns = [&](size_t line, const Gap& gap) {
        const std::vector<Gap>& others = gaps[line];  // both their ends rise
        auto other = std::ranges::upper_bound(others, gap.start, {}, &Gap::end);
        for (; other != others.end() && other->start < gap.end; ++other) {
            const auto i = static_cast<size_t>(other - others.begin());
            if (i > 0 && before[line][i] == Joint::Cell && other->Width() > 0) return true;
        }
        return false;
    };
    // The blank of the cell that begins at an item. Columns of text are stretched each for itself.
    const auto blankOf = [&](size_t line, size_t first) {
        double blank = HUGE_VAL;
        size_t end = first + 1;
        for (; end < lines[line].size() && before[line][end] != Joint::Cell; ++end) {
            if (before[line][end] == Joint::Word) blank = std::min(blank, gaps[line][end].Width());
        }
        return end - first < kLineOfText ? std::min(blank, kUsualBlank * lines[line][first].height) : blank;
    };
    for (size_t line = 0; line < lines.size(); ++line) {
        double blank = 0;
        for (size_t i = 0; i < lines[line].size(); ++i) {
            if (before[line][i] == Joint::Cell) blank = blankOf(line, i);
            if (before[line][i] != Joint::Word || gaps[line][i].Width() <= kWider * blank) continue;
            size_t found = 0;
            for (const int step : {1, -1}) {
                size_t other = line;
                for (size_t asked = 0; asked < kLinesToAsk; ++asked) {
                    const size_t next = other + static_cast<size_t>(step);
                    if (next >= lines.size() ||
                        std::abs(lines[next][0].y - lines[other][0].y) > kFarthestLine * lines[line][0].height)
                        break;
                    found += hasColumns(other = next, gaps[line][i]);
                }
            }
            if (found >= kLeastLines) joints[line][i] = Joint::Cell;
        }
    }
}

void Trim(std::u16string& text) {
    text.erase(text.find_last_not_of(u" \t") + 1);
    text.erase(0, text.find_first_not_of(u" \t"));
}

bool IsRightToLeft(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x08FF) || (unit >= 0xFB1D && unit <= 0xFDFF) ||
           (unit >= 0xFE70 && unit <= 0xFEFC);
}

// Words of Hebrew and Arabic are read in another order than they stand in.
std::u16string TextOf(Line items, std::span<const Joint> joints) {
    std::u16string text;
    const auto isRightToLeft = [](const PageTextItem& item) { return std::ranges::any_of(item.text, IsRightToLeft); };
    if (std::ranges::any_of(items, isRightToLeft)) {
        std::vector<const PageTextItem*> read;
        for (const PageTextItem& item : items) read.push_back(&item);
        std::ranges::stable_sort(read, {}, &PageTextItem::order);
        for (const PageTextItem* item : read) text += (text.empty() ? u"" : u" ") + item->text;
    } else {
        for (size_t i = 0; i < items.size(); ++i) {
            if (joints[i] == Joint::Word && !text.ends_with(u' ') && !items[i].text.starts_with(u' ')) text += u' ';
            text += items[i].text;
        }
    }
    Trim(text);
    return text;
}

PageTextRow RowOf(Line line, const std::vector<Joint>& joints) {
    PageTextRow row{.y = line[0].y, .height = 0, .cells = {}};
    for (size_t first = 0, end = 0; first < line.size(); first = end) {
        PageTextCell cell{.text = {}, .left = line[first].left, .right = line[first].right};
        for (end = first; end < line.size() && (end == first || joints[end] != Joint::Cell); ++end) {
            cell.right = std::max(cell.right, line[end].right);
            row.height = std::max(row.height, line[end].height);
        }
        cell.text = TextOf(line.subspan(first, end - first), std::span(joints).subspan(first, end - first));
        row.cells.push_back(std::move(cell));
    }
    return row;
}

// ---- Columns

// "£28,865.00", "4,30 %", "EUR 12", "(117)".
bool IsAmount(std::u16string_view text) {
    constexpr ptrdiff_t kMostLetters = 3;
    const ptrdiff_t digits = std::ranges::count_if(text, IsDigit);
    return digits > 0 && std::ranges::count_if(text, base::IsLetterOrDigit) - digits <= kMostLetters;
}

// Amounts are set to the right: a wide total may begin where the column before it does. What ends at one place is one
// column with one edge, unless it stands over all that comes before another amount there: that is of another table.
class AmountColumns {
  public:
    explicit AmountColumns(double tolerance) : tolerance_(tolerance) {}

    // Rows come from the bottom, so that a heading finds the amounts below it.
    void AddRow(PageTextRow& row) {
        ++row_;
        Before before;
        for (PageTextCell& cell : row.cells) {
            cell.edge = cell.left;
            const bool isAmount = IsAmount(cell.text);
            const auto found = Find(cell.right, kSameEnd * row.height);
            if (found != latest_.end() && Accepts(columns_[found->second], cell, before, isAmount)) {
                members_.emplace_back(&cell, found->second);
                if (isAmount) columns_[found->second].Add(cell, before, row_);
            } else if (isAmount) {
                if (found != latest_.end()) latest_.erase(found);
                latest_[cell.right] = columns_.size();
                members_.emplace_back(&cell, columns_.size());
                columns_.emplace_back(Column{.right = cell.right}).Add(cell, before, row_);
            }
            before = {row.cells[0].left, cell.left, std::max(before.end, cell.right)};
        }
    }

    // The edge keeps clear of what stands before the amounts, and of the text that may follow right behind them.
    void Finish() const {
        for (const auto& [cell, index] : members_) cell->edge = EdgeOf(columns_[index]);
    }

    // Edges of neighbours that are two columns though they may never share a row, as debit and credit.
    std::vector<std::pair<double, double>> Pairs() const {
        constexpr size_t kLeastAmounts = 3;
        std::vector<Column> columns;
        std::ranges::copy_if(columns_, std::back_inserter(columns),
                             [](const Column& column) { return column.amounts >= kLeastAmounts; });
        std::ranges::sort(columns, {}, &Column::left);
        std::vector<std::pair<double, double>> pairs;
        for (size_t i = 1; i < columns.size(); ++i) {
            const Column &left = columns[i - 1], &right = columns[i];
            const bool areInOneTable = left.firstRow < right.row && right.firstRow < left.row;
            if (areInOneTable && left.right < right.left) pairs.emplace_back(EdgeOf(left), EdgeOf(right));
        }
        return pairs;
    }

  private:
    static constexpr double kSameEnd = 0.35;  // text heights: the bracket of "(117)" may hang out
    static constexpr size_t kNear = 3;        // rows

    // The cells before an amount: where the first and the last of them begin, and where they end.
    struct Before {
        double first = -HUGE_VAL, last = -HUGE_VAL, end = -HUGE_VAL;
    };
    struct Column {
        double right, left = HUGE_VAL, lastLeft = -HUGE_VAL;
        Before before = {};  // the furthest of all rows
        size_t row = 0, firstRow = 0, amounts = 0;

        void Add(const PageTextCell& cell, const Before& cells, size_t index) {
            if (amounts++ == 0) firstRow = index;
            left = std::min(left, cell.left);
            lastLeft = std::max(lastLeft, cell.left);
            before = {std::max(before.first, cells.first), std::max(before.last, cells.last),
                      std::max(before.end, cells.end)};
            row = index;
        }
    };

    double EdgeOf(const Column& column) const {
        const Before& before = column.before;
        const double edge = column.left >= before.end ? column.left : (before.end + column.lastLeft) / 2;
        return before.end > -HUGE_VAL ? std::min(edge, column.right - tolerance_) : edge;
    }

    // With tab stops a total may even stand over the small number that comes before the amount above it.
    bool Accepts(const Column& column, const PageTextCell& cell, const Before& before, bool isAmount) const {
        const bool isNear = row_ - column.row <= kNear;
        if (!isAmount && (!isNear || column.before.first == -HUGE_VAL)) return false;
        const auto start = isAmount && isNear ? &Before::first : &Before::last;
        return cell.left > column.before.*start && before.*start < column.left;
    }

    using Latest = std::map<double, size_t>;

    Latest::iterator Find(double right, double farthest) {
        auto nearest = latest_.lower_bound(right);
        if (nearest != latest_.begin() &&
            (nearest == latest_.end() || right - std::prev(nearest)->first < nearest->first - right))
            --nearest;
        return nearest != latest_.end() && std::abs(nearest->first - right) <= farthest ? nearest : latest_.end();
    }

    double tolerance_;
    size_t row_ = 0;
    std::vector<Column> columns_;
    Latest latest_;  // by right end
    std::vector<std::pair<PageTextCell*, size_t>> members_;
};

// Edges that lie close together, each cluster as its mean; ascending.
std::vector<double> ClusterCentres(const std::vector<PageTextRow>& rows, double tolerance) {
    std::vector<double> edges, centres;
    for (const PageTextRow& row : rows) {
        for (const PageTextCell& cell : row.cells) edges.push_back(cell.edge);
    }
    std::ranges::sort(edges);
    for (size_t first = 0, end = 0; first < edges.size(); first = end) {
        double sum = 0;
        while (end < edges.size() && edges[end] - edges[first] <= tolerance) sum += edges[end++];
        centres.push_back(sum / static_cast<double>(end - first));
    }
    return centres;
}

size_t NearestCluster(const std::vector<double>& centres, double x) {
    const auto after = static_cast<size_t>(std::ranges::lower_bound(centres, x) - centres.begin());
    return after > 0 && (after == centres.size() || x - centres[after - 1] <= centres[after] - x) ? after - 1 : after;
}

struct Column {
    int32_t index;
    double x;
};

// Clusters that never share a row are one column: a cluster opens a new one when some row has a cell in it and a cell
// in the current column. Of all the clusters that it shares a row with, only the nearest to its left matters for that.
std::vector<Column> ColumnsOfClusters(const std::vector<PageTextRow>& rows, const std::vector<double>& centres,
                                      const std::vector<std::pair<double, double>>& pairs) {
    std::vector<size_t> endOfConflicts(centres.size(), 0);
    const auto part = [&](double leftEdge, double rightEdge) {
        const size_t left = NearestCluster(centres, leftEdge), right = NearestCluster(centres, rightEdge);
        if (left < right) endOfConflicts[right] = std::max(endOfConflicts[right], left + 1);
    };
    for (const PageTextRow& row : rows) {
        for (size_t i = 1; i < row.cells.size(); ++i) part(row.cells[i - 1].edge, row.cells[i].edge);
    }
    for (const auto& [left, right] : pairs) part(left, right);
    std::vector<Column> columns{{0, centres[0]}};
    for (size_t cluster = 1, first = 0; cluster < centres.size(); ++cluster) {
        const bool opens = endOfConflicts[cluster] > first;
        if (opens) first = cluster;
        columns.push_back(opens ? Column{columns.back().index + 1, centres[cluster]} : columns.back());
    }
    return columns;
}

// What would stand beyond a spreadsheet's last column goes into that one.
void FoldLastColumns(std::vector<PageTextCell>& cells) {
    const auto last =
        std::ranges::find_if(cells, [](const PageTextCell& cell) { return cell.column >= kMostColumns - 1; });
    if (last == cells.end()) return;
    last->column = kMostColumns - 1;
    for (auto cell = last + 1; cell != cells.end(); ++cell) last->text += u' ' + cell->text;
    cells.erase(last + 1, cells.end());
}

void AssignColumns(PageTextLayout& layout, double tolerance) {
    AmountColumns amounts(tolerance);
    std::for_each(layout.rows.rbegin(), layout.rows.rend(), [&](PageTextRow& row) { amounts.AddRow(row); });
    amounts.Finish();
    const std::vector<double> centres = ClusterCentres(layout.rows, tolerance);
    const std::vector<Column> columns = ColumnsOfClusters(layout.rows, centres, amounts.Pairs());
    for (PageTextRow& row : layout.rows) {
        const double unit = kIndentUnit * (row.height > 1 ? row.height : 10);
        int32_t previous = -1;
        for (PageTextCell& cell : row.cells) {
            const Column& column = columns[NearestCluster(centres, cell.edge)];
            cell.column = previous = std::max(column.index, previous + 1);
            // An outline is told by its indents. In other columns texts are centred or set to the right.
            if (cell.column > 0) continue;
            const double indent = std::clamp(std::floor((cell.left - column.x) / unit + 0.5), 0.0, kMostIndent);
            cell.text.insert(0, static_cast<size_t>(indent), u' ');
        }
        FoldLastColumns(row.cells);
        layout.columnCount = std::max(layout.columnCount, row.cells.back().column + 1);
    }
}

// ---- Leaders

bool IsDots(const PageTextItem& item) {
    return item.text.find_first_not_of(u".\u00B7\u2024\u2026") == std::u16string::npos;
}

// Rows of dots that lead the eye to a number begin its cell, and are no text themselves.
void DropLeaders(std::vector<PageTextItem>& items) {
    constexpr double kFarthestDot = 3;  // text heights
    constexpr size_t kLeastDots = 4;
    std::vector<PageTextItem> kept;
    bool hasLeaders = false;
    for (size_t first = 0, end = 0; first < items.size(); first = end) {
        end = first + 1;
        if (!IsDots(items[first])) {
            kept.push_back(std::move(items[first]));
            continue;
        }
        const auto goesOn = [&](const PageTextItem& item) {
            const PageTextItem& before = items[end - 1];
            return std::abs(item.y - before.y) < kSameLine * before.height &&
                   std::abs(item.left - before.right) < kFarthestDot * before.height;
        };
        size_t dots = items[first].text.size();
        for (; end < items.size() && IsDots(items[end]) && goesOn(items[end]); ++end) dots += items[end].text.size();
        const bool isLeader = dots >= kLeastDots;
        hasLeaders |= isLeader;
        if (isLeader && end < items.size() && goesOn(items[end])) items[end].opensCell = true;
        if (!isLeader)
            std::move(items.begin() + static_cast<ptrdiff_t>(first), items.begin() + static_cast<ptrdiff_t>(end),
                      std::back_inserter(kept));
    }
    // Beside long leaders there are short ones.
    if (hasLeaders) std::erase_if(kept, IsDots);
    items = std::move(kept);
}

// ---- The page's words

struct Words {
    std::vector<PageTextItem> items;
    std::vector<tavro::Rect> baselines;  // from start to end, in the page's user space
};

void AddWord(void* target, const tavro::TShownWord* word) {
    auto& words = *static_cast<Words*>(target);
    words.baselines.push_back({word->startX, word->startY, word->endX, word->endY});
    words.items.push_back({.left = 0,
                           .right = 0,
                           .y = 0,
                           .height = word->size,
                           .text = {word->text, static_cast<size_t>(word->length)},
                           .followsBlank = word->followsBlank != 0,
                           .order = static_cast<int32_t>(words.items.size())});
}

// The quarter turn after which most characters run to the right. A landscape table is often drawn sideways, with or
// without a /Rotate that shows it upright.
tavro::Matrix TurnForReading(const Words& words) {
    constexpr tavro::Matrix kTurns[] = {{1, 0, 0, 1}, {0, -1, 1, 0}, {-1, 0, 0, -1}, {0, 1, -1, 0}};
    size_t characters[4] = {};
    for (size_t i = 0; i < words.items.size(); ++i) {
        const double x = words.baselines[i].x1 - words.baselines[i].x0,
                     y = words.baselines[i].y1 - words.baselines[i].y0;
        characters[std::abs(x) >= std::abs(y) ? (x >= 0 ? 0 : 2) : (y > 0 ? 1 : 3)] += words.items[i].text.size();
    }
    return kTurns[std::ranges::max_element(characters) - characters];
}

// Levels the lines of a page that was scanned askew, once it is turned. Else each would be cut into several rows.
tavro::Matrix Levelled(const Words& words, const tavro::Matrix& turn) {
    constexpr double kMost = 0.1, kLeast = 0.001;
    std::vector<base::WeightedValue> slants;
    for (size_t i = 1; i < words.items.size(); ++i) {
        if (!words.items[i].followsBlank) continue;
        const tavro::Rect &before = words.baselines[i - 1], &word = words.baselines[i];
        const tavro::Point along = turn.ApplyVector({word.x0 - before.x0, word.y0 - before.y0});
        slants.push_back({std::atan2(along.y, along.x), std::hypot(along.x, along.y)});
    }
    const double slant = base::MedianOf(std::move(slants)), cosine = std::cos(slant), sine = std::sin(slant);
    if (std::abs(slant) < kLeast || std::abs(slant) > kMost) return turn;
    return turn * tavro::Matrix{cosine, -sine, sine, cosine};
}

std::vector<PageTextItem> ItemsOf(Words words) {
    constexpr double kLeastHeight = 0.01, kFarthest = 1e12;
    const tavro::Matrix turn = Levelled(words, TurnForReading(words));
    for (size_t i = 0; i < words.items.size(); ++i) {
        const tavro::Rect& line = words.baselines[i];
        const tavro::Point start = turn.Apply(tavro::Point{line.x0, line.y0});
        const tavro::Point end = turn.Apply(tavro::Point{line.x1, line.y1});
        PageTextItem& item = words.items[i];
        std::tie(item.left, item.right) = std::minmax(start.x, end.x);
        item.y = start.y;
    }
    std::erase_if(words.items, [](const PageTextItem& item) {
        const double extent = std::abs(item.left) + std::abs(item.right) + std::abs(item.y) + item.height;
        return !(extent < kFarthest) || item.height <= kLeastHeight;
    });
    return std::move(words.items);
}

}  // namespace

PageTextLayout ArrangeTextItems(std::vector<PageTextItem> items, CellSpacing spacing) {
    PageTextLayout layout;
    DropLeaders(items);
    if (items.empty()) return layout;
    const std::vector<Line> lines = SortIntoLines(items);
    std::vector<std::vector<Joint>> joints;
    for (const Line line : lines) joints.push_back(JointsOf(line, spacing.gapFactor));
    ColumnEdges edges;
    for (size_t i = 0; i < lines.size(); ++i) edges.AddLine(lines[i], joints[i]);
    edges.Finish();
    SplitOverColumns(lines, joints);
    for (size_t i = 0; i < lines.size(); ++i) layout.rows.push_back(RowOf(lines[i], joints[i]));
    AssignColumns(layout, spacing.columnTolerance);
    return layout;
}

PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, bool* hasGraphics) {
    Words words;
    tavro::TShownPage facts{};
    tavro::pdfReadShownPage(document, page, &facts, AddWord, &words);
    if (hasGraphics) *hasGraphics = facts.hasGraphics != 0;
    return ArrangeTextItems(ItemsOf(std::move(words)));
}

PageTextLayout CollectWordsAt(tavro::Handle document, int32_t page, const std::function<bool(tavro::Point)>& accept) {
    Words all, words;
    tavro::pdfReadShownPage(document, page, nullptr, AddWord, &all);
    for (size_t i = 0; i < all.items.size(); ++i) {
        const tavro::Rect& line = all.baselines[i];
        if (!accept({(line.x0 + line.x1) / 2, (line.y0 + line.y1) / 2})) continue;
        words.items.push_back(std::move(all.items[i]));
        words.baselines.push_back(line);
    }
    return ArrangeTextItems(ItemsOf(std::move(words)));
}

}  // namespace rireriredor::exports
