#include "app/export/office/page_layout.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "engine/tavro.h"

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

std::vector<Joint> JointsOf(Line line, double gapFactor) {
    std::vector<Joint> joints{Joint::Cell};
    double reach = line[0].right;
    for (size_t i = 1; i < line.size(); ++i) {
        const double gap = line[i].left - reach, height = std::max(line[i].height, line[i - 1].height);
        joints.push_back(gap > gapFactor * height  ? Joint::Cell
                         : gap > kWordGap * height ? Joint::Word
                                                   : Joint::Touching);
        reach = std::max(reach, line[i].right);
    }
    return joints;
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
            edge.behindDigits += line[i - 1].text.find_last_of(u"0123456789") + 1 == line[i - 1].text.size();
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

void Trim(std::u16string& text) {
    text.erase(text.find_last_not_of(u" \t") + 1);
    text.erase(0, text.find_first_not_of(u" \t"));
}

PageTextRow RowOf(Line line, const std::vector<Joint>& joints) {
    PageTextRow row{.y = line[0].y, .height = 0, .cells = {}};
    for (size_t i = 0; i < line.size(); ++i) {
        const PageTextItem& item = line[i];
        const tavro::Rect origin{item.origin.x, item.origin.y, item.origin.x, item.origin.y};
        if (joints[i] == Joint::Cell) row.cells.push_back({u"", item.left, item.right, 0, origin});
        PageTextCell& cell = row.cells.back();
        if (joints[i] == Joint::Word && !cell.text.ends_with(u' ') && !item.text.starts_with(u' ')) cell.text += u' ';
        cell.text += item.text;
        cell.right = std::max(cell.right, item.right);
        cell.origins = cell.origins.United(origin);
        row.height = std::max(row.height, item.height);
    }
    for (PageTextCell& cell : row.cells) Trim(cell.text);
    return row;
}

// ---- Columns

// Left edges that lie close together, each cluster as its mean; ascending.
std::vector<double> ClusterCentres(const std::vector<PageTextRow>& rows, double tolerance) {
    std::vector<double> edges, centres;
    for (const PageTextRow& row : rows) {
        for (const PageTextCell& cell : row.cells) edges.push_back(cell.left);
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
std::vector<Column> ColumnsOfClusters(const std::vector<PageTextRow>& rows, const std::vector<double>& centres) {
    std::vector<size_t> endOfConflicts(centres.size(), 0);
    for (const PageTextRow& row : rows) {
        for (size_t i = 1; i < row.cells.size(); ++i) {
            const size_t left = NearestCluster(centres, row.cells[i - 1].left);
            const size_t right = NearestCluster(centres, row.cells[i].left);
            if (left < right) endOfConflicts[right] = std::max(endOfConflicts[right], left + 1);
        }
    }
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
    const std::vector<double> centres = ClusterCentres(layout.rows, tolerance);
    const std::vector<Column> columns = ColumnsOfClusters(layout.rows, centres);
    for (PageTextRow& row : layout.rows) {
        const double unit = kIndentUnit * (row.height > 1 ? row.height : 10);
        int32_t previous = -1;
        for (PageTextCell& cell : row.cells) {
            const Column& column = columns[NearestCluster(centres, cell.left)];
            const double indent = std::clamp(std::floor((cell.left - column.x) / unit + 0.5), 0.0, kMostIndent);
            cell.text.insert(0, static_cast<size_t>(indent), u' ');
            cell.column = previous = std::max(column.index, previous + 1);
        }
        FoldLastColumns(row.cells);
        layout.columnCount = std::max(layout.columnCount, row.cells.back().column + 1);
    }
}

// ---- The engine's runs

constexpr int32_t kMostRuns = 400000;

struct Run {
    tavro::Matrix toPage;
    double fontSize, advance;
    std::u16string text;
};

class OpenPage {
  public:
    OpenPage(tavro::Handle document, int32_t page) : document_(document) {
        tavro::pdfCloseOpenPage(document);
        tavro::EditPage(document, page);
    }
    ~OpenPage() { tavro::pdfCloseOpenPage(document_); }
    OpenPage(const OpenPage&) = delete;
    OpenPage& operator=(const OpenPage&) = delete;

  private:
    tavro::Handle document_;
};

std::vector<Run> ReadRuns(tavro::Handle document, int32_t page) {
    const OpenPage open(document, page);
    std::vector<Run> runs;
    tavro::PageTextRecord record{};
    if (!tavro::pdfInitPageText(document, &record)) return runs;
    for (int32_t count = 0; count < kMostRuns && tavro::GetPageText(document, &record); ++count) {
        std::u16string text;
        for (int32_t i = 0; i < record.textViewCount; ++i) {
            if (record.textViews[i].text) text.append(record.textViews[i].text, record.textViews[i].length);
        }
        if (text.find_first_not_of(u"\t \u00A0") == std::u16string::npos) continue;
        const double* m = record.textMatrix;
        runs.push_back({{m[0], m[1], m[2], m[3], m[4], m[5]}, record.fontSize, record.advance, std::move(text)});
    }
    return runs;
}

// The quarter turn after which most characters run to the right. A landscape table is often drawn sideways, with or
// without a /Rotate that shows it upright.
tavro::Matrix TurnForReading(const std::vector<Run>& runs) {
    constexpr tavro::Matrix kTurns[] = {{1, 0, 0, 1}, {0, -1, 1, 0}, {-1, 0, 0, -1}, {0, 1, -1, 0}};
    size_t characters[4] = {};
    for (const Run& run : runs) {
        const double x = run.toPage.a, y = run.toPage.b;
        characters[std::abs(x) >= std::abs(y) ? (x >= 0 ? 0 : 2) : (y > 0 ? 1 : 3)] += run.text.size();
    }
    return kTurns[std::ranges::max_element(characters) - characters];
}

std::vector<PageTextItem> ItemsOf(std::vector<Run> runs) {
    constexpr double kLeastHeight = 0.01, kFarthest = 1e12;
    const tavro::Matrix turn = TurnForReading(runs);
    std::vector<PageTextItem> items;
    for (Run& run : runs) {
        const tavro::Matrix m = run.toPage * turn;
        const double across = std::hypot(m.a, m.b), height = std::abs(run.fontSize) * std::hypot(m.c, m.d);
        const double right = m.e + std::max(0.0, run.advance * across);
        const bool isSane = std::abs(m.e) + std::abs(m.f) + std::abs(right) + height < kFarthest;
        if (!isSane || across <= 0 || height <= kLeastHeight) continue;
        items.push_back({m.e, right, m.f, height, std::move(run.text), {run.toPage.e, run.toPage.f}});
    }
    return items;
}

bool IsRightToLeft(char16_t unit) {
    return (unit >= 0x0590 && unit <= 0x08FF) || (unit >= 0xFB1D && unit <= 0xFDFF) ||
           (unit >= 0xFE70 && unit <= 0xFEFC);
}

// Runs hold Hebrew and Arabic as it is drawn, which is backwards. The engine knows the order of reading.
void MendRightToLeftCells(tavro::Handle document, int32_t page, PageTextLayout& layout) {
    constexpr size_t kMostCells = 5000;  // each costs a walk over the page's runs
    std::vector<PageTextCell*> cells;
    for (PageTextRow& row : layout.rows) {
        for (PageTextCell& cell : row.cells) {
            if (cells.size() < kMostCells && std::ranges::any_of(cell.text, IsRightToLeft)) cells.push_back(&cell);
        }
    }
    if (cells.empty()) return;
    tavro::Handle context = tavro::pdfCreatePSRContext(document, 0, 0);
    tavro::PsrCommandList objects{};
    if (!tavro::pdfPSRLoadPage(document, context, 0, nullptr, page, tavro::kPsrLoadNoPathBounds, 0, &objects))
        cells.clear();
    for (PageTextCell* cell : cells) {
        const tavro::Rect& box = cell->origins;
        const float area[] = {static_cast<float>(box.x0), static_cast<float>(box.y0), static_cast<float>(box.x1),
                              static_cast<float>(box.y1)};
        const char16_t* units = nullptr;
        int32_t length = 0;
        if (!tavro::pdfPSRRunsInRect(document, context, 0, area, &units, &length)) continue;
        std::u16string text(units, static_cast<size_t>(length));
        std::ranges::replace(text, u'\n', u' ');
        Trim(text);
        if (!text.empty()) cell->text.replace(cell->text.find_first_not_of(u' '), std::u16string::npos, text);
    }
    tavro::pdfDeletePSRContext(&context);
}

}  // namespace

PageTextLayout ArrangeTextItems(std::vector<PageTextItem> items, CellSpacing spacing) {
    PageTextLayout layout;
    if (items.empty()) return layout;
    const std::vector<Line> lines = SortIntoLines(items);
    std::vector<std::vector<Joint>> joints;
    for (const Line line : lines) joints.push_back(JointsOf(line, spacing.gapFactor));
    ColumnEdges edges;
    for (size_t i = 0; i < lines.size(); ++i) edges.AddLine(lines[i], joints[i]);
    edges.Finish();
    for (size_t i = 0; i < lines.size(); ++i) layout.rows.push_back(RowOf(lines[i], joints[i]));
    AssignColumns(layout, spacing.columnTolerance);
    return layout;
}

PageTextLayout CollectPageTextItems(tavro::Handle document, int32_t page, CellSpacing spacing) {
    // Opening a page beyond the last would add it.
    if (page < 1 || page > tavro::pdfPageCount(document)) return {};
    PageTextLayout layout = ArrangeTextItems(ItemsOf(ReadRuns(document, page)), spacing);
    MendRightToLeftCells(document, page, layout);
    return layout;
}

}  // namespace rireriredor::exports
