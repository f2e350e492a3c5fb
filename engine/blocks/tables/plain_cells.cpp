#include "engine/blocks/tables/plain_cells.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/content/reading/amounts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

class PlainTable {
  public:
    PlainTable(const PageSheet& sheet, const TableLines& rows, const std::vector<Span>& columns,
               const LinePitches& pitches)
        : sheet_(sheet), lines_(rows), columns_(columns), pitches_(pitches) {
        const double top = -rows.front()->y - kToNextLine * rows.front()->height;
        const double bottom = -rows.back()->y + kToNextLine * rows.back()->height;
        for (const Rect& rule : sheet.rules) {
            if (rule.Width() > rule.Height() && rule.x0 < columns.back().right && rule.x1 > columns.front().left &&
                rule.y0 > top && rule.y1 < bottom)
                rules_.push_back(rule);
        }
        std::ranges::sort(rules_, {}, &Rect::y0);
    }

    CellGrid Cells() {
        FindRooms();
        FindPitches();
        CellGrid grid{.xs = Edges(), .texts = columns_, .rooms = rooms_};
        std::vector<Text> texts(columns_.size());  // of a row
        size_t first = 0, row = 0;                 // the first is a line
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (i > 0 && BeginsRow(first, i)) {
                first = i;
                AddCells(grid, row++, std::exchange(texts, std::vector<Text>(columns_.size())));
            }
            for (const PageTextCell& cell : lines_[i]->cells) {
                Text& text = texts[std::min(static_cast<size_t>(cell.column), columns_.size() - 1)];
                text.Add({{cell.words.begin(), cell.words.end()}, {cell.left, cell.right}});
            }
        }
        AddCells(grid, row, std::move(texts));
        grid.ys = EdgesOfRows(sheet_, grid.cells);
        FillGaps(grid);
        return grid;
    }

  private:
    struct Text {
        WordIndices words = {};
        Span sides = kNowhere;

        void Add(const Text& other) {
            words.insert(words.end(), other.words.begin(), other.words.end());
            sides = sides.United(other.sides);
        }
    };

    // How far each column begins behind the one before, where all do alike, as those of labels; or 0.
    double StepOfColumns() const {
        const double step = columns_.size() > 1 ? columns_[1].left - columns_[0].left : 0;
        for (size_t i = 2; i < columns_.size(); ++i) {
            if (!AreAtOnePlace(columns_[i].left - columns_[i - 1].left, step)) return 0;
        }
        return columns_.back().left + step < sheet_.width ? step : 0;
    }

    // Short texts have room up to the next column, if it is plain where that begins: its texts have one side. The last
    // column may be as wide as the others. Running text tells itself how far it goes.
    void FindRooms() {
        constexpr double kPadding = 1;  // text heights
        const double step = StepOfColumns();
        for (size_t column = 0; column < columns_.size(); ++column) {
            size_t texts = 0, small = 0, next = 0, aside = 0;
            for (const PageTextRow* row : lines_) {
                for (const PageTextCell& cell : row->cells) {
                    const auto place = static_cast<size_t>(cell.column);
                    if (place == column) ++texts, small += base::IsLowerCase(cell.text[0]);
                    if (place == column + 1 && place < columns_.size())
                        ++next, aside += cell.left > columns_[place].left + kAtOnePlace;
                }
            }
            const bool isLast = column + 1 == columns_.size();
            const bool isPlain = (isLast ? step > 0 : next > 1 && aside == 0) && 4 * small < texts;
            const double end = isLast ? columns_[column].left + step : columns_[column + 1].left;
            const double right = columns_[column].right;
            rooms_.push_back(isPlain ? std::max(right, end - kPadding * lines_[0]->height) : right);
        }
    }

    void FindPitches() {
        // Texts of two columns may stand beside each other, a little higher and lower.
        constexpr double kNextLine = 0.8;  // text heights
        std::vector<double> distances;
        for (size_t i = 1; i < lines_.size(); ++i) {
            const double distance = lines_[i - 1]->y - lines_[i]->y;
            if (distance > kNextLine * lines_[i]->height) distances.push_back(distance);
        }
        linePitch_ = pitches_.Of(lines_[0]->height);
        if (distances.empty()) return;
        std::ranges::sort(distances);
        const double usual = distances[distances.size() / 2], least = distances.front();
        rowPitch_ = usual;
        // Lines of a cell are closer than rows.
        linePitch_ = std::min(linePitch_, std::max(least, 0.9 * lines_[0]->height));
        hasPadding_ = distances.back() > least + 1.5 || usual > linePitch_ + 1.5;
        if (least < linePitch_ + 1 && hasPadding_) {
            const auto next = std::ranges::find_if(distances, [&](double each) { return each > least + 1.5; });
            if (next != distances.end()) rowPitch_ = *next;
        }
        if (hasPadding_ && !AreRowsEven(least) && AreRowsClose()) {
            hasPadding_ = false;
            rowPitch_ = usual;
        }
        areRowsDense_ = AreRowsDense();
        areRowsRuled_ = AreRowsRuled();
    }

    // Whether all rows have as many lines, and more room between them, as addresses side by side do. Numbers that stand
    // alone have rows of their own.
    bool AreRowsEven(double leastDistance) const {
        constexpr size_t kLeastRows = 3, kMostLines = 6;
        constexpr double kPadding = 1.5;
        std::vector<size_t> rows{1};  // how many lines they have
        for (size_t i = 1; i < lines_.size(); ++i) {
            if (lines_[i - 1]->y - lines_[i]->y > leastDistance + kPadding) rows.push_back(0);
            ++rows.back();
        }
        const auto hasAmount = [](const PageTextRow* line) {
            return std::ranges::any_of(line->cells, [](const PageTextCell& cell) { return IsAmount(cell.text); });
        };
        return rows.size() >= kLeastRows && rows[0] > 1 && rows[0] <= kMostLines &&
               std::ranges::all_of(rows, [&](size_t count) { return count == rows[0]; }) &&
               std::ranges::none_of(lines_, hasAmount);
    }

    static bool HasFirst(const PageTextRow& line) { return line.cells.front().column == 0; }

    // Whether rows of several lines follow each other like the lines of a text. Then the first column has texts below
    // lines without one.
    bool AreRowsDense() const {
        size_t begun = 0;
        for (size_t i = 1; i < lines_.size(); ++i) {
            const bool isClose = lines_[i - 1]->y - lines_[i]->y < linePitch_ + 1.2;
            if (!isClose && !HasFirst(*lines_[i])) return false;
            begun += isClose && HasFirst(*lines_[i]) && !HasFirst(*lines_[i - 1]);
        }
        return begun > 1;
    }

    // Whether a line of the page runs between two of text: across the table, or above a cell such as a sum.
    bool ArePartedByRule(const PageTextRow& before, const PageTextRow& line) const {
        constexpr double kWide = 0.5, kCovered = 0.8;  // of the table, and of a cell's text
        const auto covers = [](const Rect& rule, double left, double right, double share) {
            return std::min(right, rule.x1) - std::max(left, rule.x0) > share * (right - left);
        };
        return std::ranges::any_of(rules_, [&](const Rect& rule) {
            const double y = (rule.y0 + rule.y1) / 2;
            if (y < -before.y || y > -line.y) return false;
            return covers(rule, columns_.front().left, columns_.back().right, kWide) ||
                   std::ranges::any_of(line.cells, [&](const PageTextCell& cell) {
                       return covers(rule, cell.left, cell.right, kCovered);
                   });
        });
    }

    // Whether lines part all rows: none between two of them looks like more than one.
    bool AreRowsRuled() const {
        constexpr size_t kLeastRows = 3;
        size_t ruled = 1;
        for (size_t i = 1; i < lines_.size(); ++i) {
            const PageTextRow& line = *lines_[i];
            const bool isParted = ArePartedByRule(*lines_[i - 1], line);
            ruled += isParted;
            if (!isParted && (HasSum(i - 1, i) || WouldAnyFit(line, *lines_[i - 1]))) return false;
        }
        return ruled >= kLeastRows;
    }

    // Whether a number stands below another one of a row's lines that ends at the same place: it is no more of that.
    bool HasSum(size_t first, size_t line) const {
        const auto isNumber = [](const PageTextCell& cell) {
            return cell.column > 0 && IsNumber(cell.text) && std::ranges::none_of(cell.text, base::IsLetter);
        };
        for (const PageTextCell& cell : lines_[line]->cells) {
            const auto isAbove = [&](const PageTextCell& other) {
                return other.column == cell.column && isNumber(other) && AreAtOnePlace(cell.right, other.right);
            };
            for (size_t i = first; i < line && isNumber(cell); ++i) {
                if (std::ranges::any_of(lines_[i]->cells, isAbove)) return true;
            }
        }
        return false;
    }

    // Whether lines that are no further apart than those of a text are rows all the same: then what the next one begins
    // with would mostly have fitted in, or the same columns have numbers.
    bool AreRowsClose() const {
        constexpr size_t kLeastPairs = 3;
        size_t pairs = 0, fitting = 0, alike = 0, sure = 0;
        for (size_t i = 1; i < lines_.size(); ++i) {
            const PageTextRow &before = *lines_[i - 1], &line = *lines_[i];
            if (before.y - line.y >= linePitch_ + 1.2) continue;
            size_t shared = 0, numbers = 0;
            bool fits = false;
            for (const PageTextCell& cell : line.cells) {
                const auto above = std::ranges::find(before.cells, cell.column, &PageTextCell::column);
                if (above == before.cells.end()) continue;
                fits |= WouldFit(cell, *above, line.height) || BeginsSentence(cell, *above);
                numbers += cell.column > 0 && IsNumber(cell.text) && IsNumber(above->text);
                ++shared;
            }
            pairs += shared > 1;
            fitting += shared > 1 && fits;
            if (shared < 2 || shared != before.cells.size() || shared != line.cells.size()) continue;
            alike += numbers > 0;
            sure += numbers > 1;
        }
        return sure > 0 || (pairs >= kLeastPairs && 3 * std::max(fitting, alike) > 2 * pairs);
    }

    bool BeginsSentence(const PageTextCell& cell, const PageTextCell& above) const {
        return EndsSentence(TextOfWord(sheet_, static_cast<uint32_t>(above.words.back()))) &&
               !base::IsLowerCase(cell.text[0]);
    }

    // Whether what a cell begins with has room in the line above.
    bool WouldFit(const PageTextCell& cell, const PageTextCell& above, double height) const {
        const SheetWord& word = sheet_.words[static_cast<size_t>(cell.words[0])];
        const size_t column = std::min(static_cast<size_t>(cell.column), columns_.size() - 1);
        return rooms_[column] - above.right > word.right - word.left + kUsualBlank * height;
    }
    bool WouldAnyFit(const PageTextRow& line, const PageTextRow& before) const {
        return std::ranges::any_of(line.cells, [&](const PageTextCell& cell) {
            const auto above = std::ranges::find(before.cells, cell.column, &PageTextCell::column);
            return above != before.cells.end() && WouldFit(cell, *above, line.height);
        });
    }

    static bool IsNumber(std::u16string_view text) {
        while (!text.empty() && !base::IsLetterOrDigit(text.front())) text.remove_prefix(1);
        return !text.empty() && text.front() >= u'0' && text.front() <= u'9';
    }

    // A text that stands alone below another one of its column is more of that. In the first column it may be a row,
    // unless both stand apart from the others.
    bool GoesOnInCell(size_t i) const {
        constexpr double kFarthest = 1.8, kApart = 1.5;  // times the distance of lines, and points more than it
        const PageTextRow &before = *lines_[i - 1], &line = *lines_[i];
        const PageTextCell& cell = line.cells[0];
        if (line.cells.size() > 1 || std::ranges::none_of(cell.text, base::IsLetter) ||
            before.y - line.y > kFarthest * linePitch_ ||
            !std::ranges::count(before.cells, cell.column, &PageTextCell::column))
            return false;
        if (cell.column > 0) return true;
        const double distance = before.y - line.y + kApart;
        return before.cells.size() > 1 && i > 1 && i + 1 < lines_.size() && lines_[i - 2]->y - before.y > distance &&
               line.y - lines_[i + 1]->y > distance;
    }

    bool BeginsRow(size_t first, size_t i) const {
        const PageTextRow &before = *lines_[i - 1], &line = *lines_[i];
        const double distance = before.y - line.y;
        const auto groundOf = [&](const PageTextCell& cell) {
            return GroundOfCell(sheet_, static_cast<uint32_t>(cell.words[0]));
        };
        for (const PageTextCell& cell : line.cells) {
            const SheetArea* const ground = groundOf(cell);
            if (!ground) continue;
            if (ground->box.y0 > -before.y) return true;
            if (std::ranges::any_of(before.cells, groundOf)) return false;
        }
        if (ArePartedByRule(before, line)) return true;
        if (areRowsRuled_ || GoesOnInCell(i)) return false;
        if (HasSum(i - 1, i)) return true;
        if (areRowsDense_ && distance < linePitch_ + 1.2) return HasFirst(line) || HasSum(first, i);
        if (hasPadding_ && distance < linePitch_ + 1.2) return false;
        if (hasPadding_ || distance > 1.3 * linePitch_) return true;
        return line.cells.size() > 1 || line.cells[0].column == 0;
    }

    // A heading above several columns, or above a sum and its currency, takes the empty cells that it reaches into. Its
    // lines may begin in several of them.
    void AddCells(CellGrid& grid, size_t row, std::vector<Text> texts) const {
        constexpr double kReach = 1, kSameText = 0.5;  // the last of the shorter one's width
        // Columns may be wider than their texts ask for: then those behind them begin too late.
        const auto startOf = [&](size_t column) { return std::min(grid.xs[column], columns_[column].left); };
        for (size_t column = 0, next = 0; column < texts.size(); ++column) {
            Text text = std::move(texts[column]);
            if (text.words.empty()) continue;
            size_t first = column, end = column + 1;
            for (; end < texts.size(); ++end) {
                if (texts[end].words.empty()) {
                    if (text.sides.right <= startOf(end) + kReach) break;
                    continue;
                }
                const Span& other = texts[end].sides;
                const double shared = std::min(text.sides.right, other.right) - std::max(text.sides.left, other.left);
                if (shared < kSameText * std::min(text.sides.Width(), other.Width())) break;
                text.Add(std::exchange(texts[end], {}));
            }
            while (first > next && text.sides.left < startOf(first) - kReach) --first;
            grid.cells.push_back({row, first, 1, end - first, std::move(text.words)});
            next = end;
        }
    }

    // The table is as wide as the lines across it, on which something may be to be written, and as the colours behind
    // its rows.
    void ReachToLines(std::vector<double>& edges) const {
        constexpr double kFarthest = 12, kHighest = 4;  // before the text, and text heights
        Span reach{edges.front(), edges.back()};
        const auto add = [&](const Rect& box) {
            const bool isAcross = box.x0 < columns_.front().right && box.x1 > columns_.back().left;
            if (!isAcross || box.x0 < edges.front() - kFarthest) return;
            reach = {std::min(reach.left, box.x0), std::max(reach.right, box.x1)};
        };
        for (const Rect& rule : rules_) add(rule);
        const double top = -lines_.front()->y - lines_.front()->height, bottom = -lines_.back()->y;
        for (const SheetArea& area : sheet_.areas) {
            if (area.box.Height() < kHighest * lines_[0]->height && area.box.y1 > top && area.box.y0 < bottom)
                add(area.box);
        }
        edges.front() = reach.left;
        edges.back() = reach.right;
    }

    // Whether the texts of a column end at one place, and begin at several.
    bool AreAtEnd(size_t column) const {
        size_t aside = 0;
        for (const PageTextRow* row : lines_) {
            const auto cell = std::ranges::find(row->cells, static_cast<int32_t>(column), &PageTextCell::column);
            if (cell == row->cells.end()) continue;
            if (!AreAtOnePlace(cell->right, columns_[column].right)) return false;
            aside += cell->left > columns_[column].left + kAtOnePlace;
        }
        return aside > 0;
    }

    std::vector<double> Edges() const {
        std::vector<double> edges = EdgesOfColumns(columns_);
        // Numbers that end at one place do so at the side of their column, however wide those of the next one are.
        for (size_t i = 1; i < columns_.size(); ++i) {
            if (AreAtEnd(i - 1) && AreAtEnd(i)) edges[i] = std::min(edges[i], columns_[i - 1].right + kCellMargin);
        }
        ReachToLines(edges);
        return edges;
    }

    const PageSheet& sheet_;
    const TableLines& lines_;
    const std::vector<Span>& columns_;
    std::vector<Rect> rules_;  // level ones, from the top
    const LinePitches& pitches_;
    std::vector<double> rooms_;  // where the texts of each column have to end
    double linePitch_ = 0, rowPitch_ = 0;
    bool hasPadding_ = false, areRowsDense_ = false, areRowsRuled_ = false;
};

}  // namespace

CellGrid CellsOfPlainTable(const PageSheet& sheet, const TableLines& lines, const std::vector<Span>& columns,
                           const LinePitches& pitches) {
    return PlainTable(sheet, lines, columns, pitches).Cells();
}

}  // namespace tavro
