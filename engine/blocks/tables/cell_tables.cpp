#include "engine/blocks/tables/cell_tables.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>
#include <utility>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

constexpr double kWider = 1.04, kMuchWider = 1.1;  // lines may be in another font, and that in place of a narrow one

// Where a word processor sets the text of a cell: from the first line's upper edge to the last one's lower edge.
struct CellText {
    size_t row = 0, cell = 0;  // by its place among those of the row
    double top = 0, bottom = 0;
    double letters = 0;  // the upper edge of those in the first line
    double foot = 0;     // where those in the last line stand, or the last table ends
    LineStart start = {};
    LineEnd end = {};
    std::vector<CellParagraph> paragraphs = {};  // one for each of the cell's
};

// Calls `take` with each paragraph of these texts, the cell that it is in, and its place there.
template <typename Take>
void ForEachText(TableBlock& table, const std::vector<CellText>& texts, Take take) {
    for (const CellText& text : texts) {
        TableCellBlock& cell = table.rows[text.row].cells[text.cell];
        for (size_t i = 0; i < text.paragraphs.size(); ++i) take(cell, cell.paragraphs[i], text.paragraphs[i]);
    }
}

// How much of each cell's side between two edges is drawn, along one of the ways in which lines run.
class DrawnSides {
  public:
    // `edges` lie across the lines, `cells` along them.
    DrawnSides(const std::vector<Span>& edges, const std::vector<Span>& cells)
        : edges_(edges), count_(cells.size() - 1), covered_(edges.size() * count_) {
        for (const Span& cell : cells) starts_.push_back(cell.Middle());
    }

    void Add(double place, double from, double to) {
        for (size_t edge = 0; edge < edges_.size(); ++edge) {
            if (place < edges_[edge].left || place > edges_[edge].right) continue;
            const auto first = std::ranges::upper_bound(starts_, from) - starts_.begin();
            for (auto i = static_cast<size_t>(std::max<ptrdiff_t>(first - 1, 0)); i < count_ && starts_[i] < to; ++i)
                covered_[edge * count_ + i] += std::min(to, starts_[i + 1]) - std::max(from, starts_[i]);
        }
    }

    bool IsDrawn(size_t edge, size_t from, size_t to) const {
        constexpr double kLeast = 0.6;
        double covered = 0;
        for (size_t i = from; i < to; ++i) covered += covered_[edge * count_ + i];
        // Texts may begin in front of those of the column before.
        return covered > std::max(kLeast * (starts_[to] - starts_[from]), 0.0);
    }

  private:
    const std::vector<Span>& edges_;
    const size_t count_;
    std::vector<double> starts_, covered_;
};

// Where the lines of these edges may be drawn: a little before and behind each.
std::vector<Span> Around(const std::vector<double>& edges) {
    std::vector<Span> around;
    for (const double edge : edges) around.push_back({edge - kTouch, edge + kTouch});
    return around;
}

// What stands above a table may be a little higher in another font. Where it ends low on its page, empty room in its
// rows makes up for that, or the last one would go over.
void LeaveRoomBelow(TableBlock& table, const PageSheet& sheet, const std::vector<double>& ys,
                    const std::vector<CellText>& texts) {
    constexpr double kLow = 0.8, kShare = 0.05, kMost = 12;  // of the page, of the empty room, and points
    if (ys.back() < kLow * sheet.height) return;
    std::vector<double> filled(table.rows.size());
    for (const CellText& text : texts) {
        if (table.rows[text.row].cells[text.cell].rows > 1) continue;
        filled[text.row] = std::max(filled[text.row], text.bottom - text.top + 2 * table.padding);
    }
    double left = kMost;
    for (size_t row = 0; row < table.rows.size(); ++row) {
        const double less = std::clamp(kShare * (table.rows[row].height - filled[row]), 0.0, left);
        table.rows[row].height -= less;
        left -= less;
    }
}

double WidestWordOf(const PageSheet& sheet, const SheetLine& line) {
    double widest = 0, start = 0;
    for (size_t i = 0; i < line.words.size(); ++i) {
        const SheetWord& word = sheet.words[line.words[i]];
        if (i == 0 || word.followsBlank || line.words[i] != line.words[i - 1] + 1) start = word.left;
        widest = std::max(widest, (word.picture >= 0 ? 1 : kWider) * (word.right - start));
    }
    return widest;
}

// `tables` stand between the lines, from the top.
CellText FillCell(TableCellBlock& cell, const PageSheet& sheet, const std::vector<SheetLine>& lines, const Span& sides,
                  const std::vector<PlacedTable>& tables) {
    std::vector<PlacedParagraph> paragraphs;
    std::vector<double> above;  // where what stands in front of each of them ends; 0 for nothing
    auto next = lines.begin();
    double bottom = 0;
    const auto addTo = [&](std::vector<SheetLine>::const_iterator end) {
        if (next == end) return;
        for (PlacedParagraph& one : ParagraphsOf(sheet, std::vector<SheetLine>(next, end), sides, true)) {
            above.push_back(bottom);
            bottom = one.bottom;
            paragraphs.push_back(std::move(one));
        }
        next = end;
    };
    for (const PlacedTable& table : tables) {
        const double middle = (table.box.y0 + table.box.y1) / 2;
        addTo(std::ranges::find_if(next, lines.end(), [&](const SheetLine& line) { return line.y > middle; }));
        InnerTable& inner =
            cell.tables.emplace_back(InnerTable{paragraphs.size(), std::make_shared<TableBlock>(table.block)});
        inner.block->before = bottom > 0 ? std::max(table.box.y0 - bottom, 0.0) : 0;
        bottom = table.box.y1;
    }
    addTo(lines.end());

    std::vector<ParagraphBlock>& texts = cell.paragraphs;
    CellText placed;
    placed.start = paragraphs.front().start;
    placed.end = paragraphs.back().end;
    size_t line = 0;
    for (PlacedParagraph& one : paragraphs) {
        // One line needs no more than its letters ask for: its row is as high as it is, and mustn't grow.
        if (one.lines == 1) one.block.pitch = std::min(one.block.pitch, one.tightest);
        // Cells have their own distances.
        const double last = above[texts.size()];
        double height = one.block.pitch;
        if (lines[line].pictureTop < lines[line].y) {
            const double below = texts.empty() ? 0 : paragraphs[texts.size() - 1].last.below;
            height = std::max(height, below + lines[line].y - lines[line].pictureTop);
            // There is room for letters below it, too.
            if (texts.size() + 1 == paragraphs.size()) height += one.last.below;
        }
        one.block.before = last == 0 ? 0 : std::max(0.0, one.top - last - height);
        ParagraphBlock& block = texts.emplace_back(std::move(one.block));
        CellParagraph& own = placed.paragraphs.emplace_back(CellParagraph{{}, sides, one.tightest});
        for (const size_t end = line + one.lines; line < end; ++line) {
            own.lines.push_back({lines[line].left, lines[line].right});
            if (lines[line].pictureTop < lines[line].y) own.lineHeight = 0;  // it would be cut
            block.widestWord = std::max(block.widestWord, WidestWordOf(sheet, lines[line]));
        }
    }
    const SheetLine &first = lines.front(), &last = lines.back();
    const double height = std::max(texts.front().pitch, first.y - first.pictureTop);
    placed.top = first.y + kLineDescent * first.size - height;
    placed.bottom = last.y + kLineDescent * last.size;
    placed.letters = first.y - kLineAscent * first.size;
    placed.foot = tables.empty() ? last.y : std::max(last.y, tables.back().box.y1);
    if (!tables.empty()) {
        placed.top = std::min(placed.top, tables.front().box.y0);
        placed.bottom = std::max(placed.bottom, tables.back().box.y1);
    }
    return placed;
}

std::vector<CellEnds> EndsOfCells(const TableBlock& table, const std::vector<CellText>& texts) {
    std::vector<CellEnds> ends;
    for (const CellText& text : texts)
        ends.push_back({text.row, table.rows[text.row].cells[text.cell].column, text.start, text.end});
    std::ranges::sort(ends, {}, [](const CellEnds& one) { return std::pair(one.row, one.column); });
    return ends;
}

// Lines of a font that asks for more than a row has would make it higher.
void KeepHeight(TableCellBlock& cell, const CellText& text, double height) {
    constexpr double kHair = 0.3;
    double needed = 0;
    for (size_t i = 0; i < text.paragraphs.size(); ++i) {
        const ParagraphBlock& block = cell.paragraphs[i];
        const double line = block.isPitchExact ? block.pitch : std::max(block.pitch, text.paragraphs[i].lineHeight);
        needed += block.before + static_cast<double>(text.paragraphs[i].lines.size()) * line;
    }
    if (needed < height + kHair) return;
    for (size_t i = 0; i < text.paragraphs.size(); ++i)
        cell.paragraphs[i].isPitchExact |= text.paragraphs[i].lineHeight > cell.paragraphs[i].pitch;
}

// Nothing but its first row can keep a table away from the top of the cell in which it stands. Lines beside it
// would grow with it.
void AddRoomAbove(TableBlock& inner, double room) {
    TableRowBlock& first = inner.rows.front();
    const auto hasLine = [](const TableCellBlock& cell) {
        return cell.lines.above || cell.lines.before || cell.lines.behind;
    };
    if (std::ranges::any_of(first.cells, hasLine)) return;
    first.height += room;
    for (TableCellBlock& cell : first.cells) {
        if (cell.place == TableCellBlock::Place::Top && !cell.paragraphs.empty()) cell.paragraphs[0].before += room;
    }
}

// Gives rows the height that they have on the page, and each text its place in there. `ys` are their edges.
void FitRows(TableBlock& table, const PageSheet& sheet, const std::vector<double>& ys,
             const std::vector<CellText>& texts) {
    constexpr double kSame = 2, kClosest = 1.05;  // points, and of the size of letters
    struct Room {
        TableCellBlock* cell;
        double above, below;
    };
    std::vector<Room> rooms;
    for (size_t row = 0; row < table.rows.size(); ++row) table.rows[row].height = ys[row + 1] - ys[row];
    table.padding = texts.empty() ? 0 : HUGE_VAL;
    for (const CellText& text : texts) {
        TableCellBlock& cell = table.rows[text.row].cells[text.cell];
        const size_t end = std::min(text.row + static_cast<size_t>(cell.rows), table.rows.size());
        const double height = ys[end] - ys[text.row];
        Room room{&cell, text.top - ys[text.row], ys[end] - text.bottom};
        ParagraphBlock& first = cell.paragraphs.front();
        // The usual distance of lines may be wider than a row that has one line.
        if (const double missing = text.bottom - text.top - height; missing > 0 && !first.pieces.empty()) {
            const double pitch = std::max(first.pitch - missing, kClosest * first.pieces.front().look.size);
            room.above += std::max(first.pitch - pitch, 0.0);
            first.pitch = std::min(first.pitch, pitch);
        }
        table.padding = std::min({table.padding, std::max(room.above, 0.0), std::max(room.below, 0.0)});
        rooms.push_back(room);
    }
    for (const CellText& text : texts) {
        TableCellBlock& cell = table.rows[text.row].cells[text.cell];
        const size_t end = std::min(text.row + static_cast<size_t>(cell.rows), table.rows.size());
        if (cell.tables.empty()) KeepHeight(cell, text, ys[end] - ys[text.row] - 2 * table.padding);
    }
    LeaveRoomBelow(table, sheet, ys, texts);
    for (const Room& room : rooms) {
        const double above = room.above - table.padding, below = room.below - table.padding;
        if (above < kSame || above + below < 2 * kSame) continue;
        if (std::abs(above - below) < std::max(kSame, 0.2 * above)) {
            room.cell->place = TableCellBlock::Place::Middle;
        } else if (below < kSame) {
            room.cell->place = TableCellBlock::Place::Bottom;
        } else if (room.cell->tables.empty() || room.cell->tables[0].next > 0) {
            room.cell->paragraphs.front().before += above;
        }
    }
}

// Where lines may be drawn between columns or rows that are told by their texts, from before the first to behind the
// last.
std::vector<Span> BetweenColumns(const std::vector<Span>& columns) {
    constexpr double kOutside = 12;
    std::vector<Span> between{{columns.front().left - kOutside, columns.front().left}};
    for (size_t i = 1; i < columns.size(); ++i) between.push_back({columns[i - 1].right, columns[i].left});
    between.push_back({columns.back().right, columns.back().right + kOutside});
    return between;
}

std::vector<Span> BetweenRows(const TableBlock& table, const std::vector<double>& ys,
                              const std::vector<CellText>& texts) {
    constexpr double kOutside = 6;
    std::vector<Span> between = Around(ys);
    std::vector<double> letters(ys.size(), HUGE_VAL), ends(ys.size(), -HUGE_VAL);
    for (const CellText& text : texts) {
        const auto rows = static_cast<size_t>(table.rows[text.row].cells[text.cell].rows);
        letters[text.row] = std::min(letters[text.row], text.letters);
        const size_t end = std::min(text.row + rows, ys.size() - 1);
        ends[end] = std::max(ends[end], text.foot);
    }
    for (size_t i = 0; i < ys.size(); ++i) {
        Span& edge = between[i];
        edge.left = std::min(edge.left, std::isfinite(ends[i]) ? ends[i] : ys[i] - (i == 0 ? kOutside : 0));
        edge.right = std::max(edge.right, std::isfinite(letters[i]) ? letters[i] : ys[i] + kOutside);
    }
    return between;
}

// Puts the lines of the page around the cells. An edge is anywhere between the two sides that it is given.
void SetLines(TableBlock& table, const PageSheet& sheet, const std::vector<Span>& xs, const std::vector<Span>& ys) {
    DrawnSides levels(ys, xs), uprights(xs, ys);
    for (const Rect& rule : sheet.rules) {
        if (rule.Width() >= rule.Height())
            levels.Add(MiddleOf(rule).y, rule.x0, rule.x1);
        else
            uprights.Add(MiddleOf(rule).x, rule.y0, rule.y1);
    }
    for (size_t row = 0; row < table.rows.size(); ++row) {
        bool isBehindLabel = false;  // which has no line
        for (TableCellBlock& cell : table.rows[row].cells) {
            const auto left = static_cast<size_t>(cell.column);
            const size_t right = std::min(left + static_cast<size_t>(cell.columns), xs.size() - 1);
            const size_t bottom = std::min(row + static_cast<size_t>(cell.rows), ys.size() - 1);
            cell.lines = {.above = levels.IsDrawn(row, left, right),
                          .below = levels.IsDrawn(bottom, left, right),
                          .before = uprights.IsDrawn(left, row, bottom),
                          .behind = uprights.IsDrawn(right, row, bottom)};
            // What one writes there stands on the line, and not below that of the row before.
            const bool isEmpty = cell.paragraphs.empty() && cell.tables.empty();
            if (isBehindLabel && isEmpty && cell.lines.below) cell.place = TableCellBlock::Place::Bottom;
            isBehindLabel = !isEmpty && !cell.lines.below;
        }
    }
    // Lines below words are none of the table's.
    const Rect box{xs.front().left, ys.front().left, xs.back().right, ys.back().right};
    table.lineColor = ColorOfLines(sheet, [&](const Rect& rule) {
        const bool isLevel = rule.Width() >= rule.Height();
        const double place = isLevel ? MiddleOf(rule).y : MiddleOf(rule).x;
        const auto isAt = [&](const Span& side) { return place >= side.left && place <= side.right; };
        const double length = isLevel ? std::min(rule.x1, box.x1) - std::max(rule.x0, box.x0)
                                      : std::min(rule.y1, box.y1) - std::max(rule.y0, box.y0);
        return std::ranges::any_of(isLevel ? ys : xs, isAt) ? std::max(length, 0.0) : 0;
    });
}

// Sets the texts of each column as they stand on the page.
void AlignColumns(TableBlock& table, const std::vector<CellText>& texts) {
    std::map<std::pair<int32_t, const void*>, std::vector<ColumnText>> columns;  // cells over several are by themselves
    ForEachText(table, texts, [&](const TableCellBlock& cell, ParagraphBlock& block, const CellParagraph& placed) {
        columns[{cell.column, cell.columns > 1 ? &cell : nullptr}].push_back({block, placed});
    });
    for (const auto& [place, column] : columns) AlignTexts(column);
}

// Texts that end or have their middle at one place of their column do so in cells that are wider than these, and
// running text keeps a wide gap to the next column, but for some room for a wider font. `xs` are the cells' edges.
void KeepEnds(TableBlock& table, const std::vector<double>& xs, const std::vector<CellText>& texts) {
    constexpr double kWide = 3;  // of the height of lines
    struct Column {
        double end = HUGE_VAL;  // the room that all its texts leave behind them
        std::vector<ParagraphBlock*> texts = {};
    };
    std::map<std::pair<Align, int32_t>, Column> columns;
    ForEachText(table, texts, [&](const TableCellBlock& cell, ParagraphBlock& block, const CellParagraph& placed) {
        const auto first = static_cast<size_t>(cell.column), end = first + static_cast<size_t>(cell.columns);
        const double inside = xs[end] - xs[first] - 2 * table.sidePadding;
        if (block.align != Align::End && block.align != Align::Center) {
            // The edge between two columns of numbers may be further away than usual.
            const double more = first > 0 ? std::max(placed.sides.left - xs[first] - kCellMargin, 0.0) : 0;
            block.start += more;
            for (TabStop& tab : block.tabs) tab.position += more;
            const double gap = xs[end] - placed.sides.right;
            if (placed.lines.size() > 1 && end + 1 < xs.size() && gap > kWide * placed.lineHeight)
                block.end += gap - placed.lineHeight;
            return;
        }
        const double width = std::ranges::max(placed.lines, {}, &Span::Width).Width();
        const double before = placed.sides.left - xs[first] - table.sidePadding;
        const double behind = xs[end] - table.sidePadding - placed.sides.right;
        Column& column = columns[{block.align, cell.column}];
        column.end = std::min({column.end, behind - (block.align == Align::Center ? before : 0),
                               inside - block.start - block.end - kWider * width});
        column.texts.push_back(&block);
    });
    for (const auto& [place, column] : columns) {
        for (ParagraphBlock* text : column.texts) text->end += std::max(column.end, 0.0);
    }
}

// Where nothing shows how wide the last column is, it gets some more room: its lines may be wider in another font.
void WidenLastColumn(TableBlock& table, const std::vector<CellText>& texts) {
    constexpr double kMore = 6, kShare = 0.05;
    const auto isLast = [&](const TableCellBlock& cell) {
        return cell.column + cell.columns == std::ssize(table.widths);
    };
    const auto showsEnd = [&](const TableCellBlock& cell) {
        return isLast(cell) && (cell.color >= 0 || cell.lines.behind || cell.lines.above || cell.lines.below);
    };
    for (const TableRowBlock& row : table.rows) {
        if (std::ranges::any_of(row.cells, showsEnd)) return;
    }
    const double more = kMore + kShare * table.widths.back();
    table.widths.back() += more;
    ForEachText(table, texts, [&](const TableCellBlock& cell, ParagraphBlock& block, const CellParagraph& placed) {
        if (isLast(cell) && (placed.lines.size() > 1 || block.align != Align::Start)) block.end += more;
    });
}

TextTurn TurnOf(const PageSheet& sheet, const std::vector<SheetLine>& lines) {
    return lines.empty() ? TextTurn::None : WordAt(sheet, lines[0], 0).turn;
}

// Text that runs up or down is one paragraph.
void FillTurnedCell(TableCellBlock& cell, const PageSheet& sheet, const std::vector<SheetLine>& lines,
                    const Rect& box) {
    ParagraphBlock& block = cell.paragraphs.emplace_back();
    // Its lines fill the column at most, or they would be cut off.
    const double most = box.Width() / static_cast<double>(lines.size());
    block.pitch = std::min(sheet.habits->pitches.Of(lines.front().size), most);
    block.isPitchExact = block.pitch == most;
    CellParagraph placed{{}, {box.x0, box.x1}};
    PieceWriter writer(sheet, block.pieces);
    for (const SheetLine& line : lines) {
        writer.AddLine(line);
        placed.lines.push_back({line.left, line.right});
    }
    AlignTexts({{block, placed}});
    block.start = block.end = 0;
    cell.turn = TurnOf(sheet, lines);
    const double scale = box.Width() / box.Height();
    if (lines.size() == 1) {
        // A single line would become two in a wider font, or beside the padding of the cell.
        constexpr double kPadding = 6;
        const double missing = kWider * lines[0].Width() / scale + kPadding - box.Height();
        block.end = -std::max(missing, 0.0);
        if (block.align == Align::Center) block.start = block.end;
    }
    const double before = scale * (lines.front().y - box.y0) - kLineAscent * lines.front().size;
    const double behind = scale * (box.y1 - lines.back().y) - kLineDescent * lines.back().size;
    constexpr double kSame = 6;
    if (std::abs(before - behind) < kSame) cell.place = TableCellBlock::Place::Middle;
}

// A text may stand beyond the padding of its cell.
void SetReach(TableBlock& table, const std::vector<double>& xs, const std::vector<CellText>& texts) {
    const double padding = table.sidePadding;
    ForEachText(table, texts, [&](const TableCellBlock& cell, ParagraphBlock& block, const CellParagraph& placed) {
        const auto first = static_cast<size_t>(cell.column), end = first + static_cast<size_t>(cell.columns);
        const Span inside{xs[first] + padding, xs[end] - padding};
        block.start += placed.sides.left - inside.left;
        block.end += inside.right - placed.sides.right;
    });
}

// A single line reaches over the padding of its cell before it becomes two in a font that is so many times wider.
void LetReach(TableBlock& table, const std::vector<double>& xs, const std::vector<CellText>& texts, double wider) {
    const double padding = table.sidePadding;
    ForEachText(table, texts, [&](const TableCellBlock& cell, ParagraphBlock& block, const CellParagraph& placed) {
        if (placed.lines.size() > 1) return;
        const auto first = static_cast<size_t>(cell.column), end = first + static_cast<size_t>(cell.columns);
        const double inside = xs[end] - xs[first] - 2 * padding;
        // Sizes are rounded to half points, which makes tiny letters wider by more than that.
        const double size = block.pieces.empty() ? 0 : block.pieces[0].look.size;
        const double most = size > 1 ? std::max(wider, size / (size - 0.25)) : wider;
        const double missing = most * placed.lines[0].Width() - (inside - block.start - block.end);
        const double more = std::clamp(missing, 0.0, padding);
        if (block.align != Align::End) block.end -= more;
        if (block.align == Align::End || block.align == Align::Center) block.start -= more;
    });
}

struct CellContent {
    std::vector<SheetLine> lines = {};
    std::vector<PlacedTable> tables = {};  // from the top
};

CellContent ContentOf(const PageSheet& sheet, const CellGrid::Cell& cell) {
    CellContent content;
    for (const CellGrid& inner : cell.inner) content.tables.push_back(TableOfCells(sheet, inner));
    std::ranges::stable_sort(content.tables, {}, [](const PlacedTable& table) { return table.box.y0; });
    if (!cell.words.empty()) content.lines = LinesOfWords(sheet, cell.words);
    return content;
}

// How far most texts of a table begin behind the sides of their cells, or end before them. Columns that only texts tell
// may be closer than usual.
double SidePaddingOf(const PageSheet& sheet, const CellGrid& grid, const std::vector<CellContent>& contents) {
    constexpr double kMost = 8, kSame = 0.6;
    double padding = 0;
    if (!grid.texts.empty()) {
        padding = TableBlock().sidePadding;
        for (size_t i = 1; i < grid.texts.size(); ++i)
            padding = std::min(padding, std::max(grid.texts[i].left - grid.texts[i - 1].right, 0.0) / 2);
        return padding;
    }
    std::vector<double> rooms;  // beside their texts
    for (size_t i = 0; i < contents.size(); ++i) {
        const CellGrid::Cell& cell = grid.cells[i];
        for (const SheetLine& line : contents[i].lines) {
            if (WordAt(sheet, line, 0).turn != TextTurn::None) continue;
            for (const double room :
                 {line.left - grid.xs[cell.column], grid.xs[cell.column + cell.columns] - line.right})
                if (room <= kMost) rooms.push_back(room);
        }
    }
    std::ranges::sort(rooms);
    size_t most = 0;
    for (size_t first = 0, end = 0; first < rooms.size(); ++first) {
        while (end < rooms.size() && rooms[end] - rooms[first] < kSame) ++end;
        if (end - first <= most) continue;
        most = end - first;
        padding = std::max(rooms[first], 0.0);
    }
    return padding;
}

// Between which sides the text of a cell runs. Where no lines tell them, running text shows itself how far it goes.
Span SidesOf(const PageSheet& sheet, const CellGrid& grid, const CellGrid::Cell& cell,
             const std::vector<SheetLine>& lines, double padding) {
    const size_t last = cell.column + cell.columns - 1;
    Span sides{grid.xs[cell.column] + padding, grid.xs[last + 1] - padding};
    if (!grid.texts.empty()) {
        const bool goesOn = std::any_of(lines.begin() + 1, lines.end(), [&](const SheetLine& line) {
            return base::IsLowerCase(FirstWord(sheet, line)[0]);
        });
        sides = {grid.texts[cell.column].left,
                 goesOn || grid.rooms.empty() ? grid.texts[last].right : grid.rooms[last]};
    }
    return sides.United(SidesAround(lines));
}

// A list that only its texts tell has no lines around it: these are the cell's.
void PutInCell(PlacedTable& list, const Rect& cell) {
    PutInFrame(list, {cell.x0, cell.y0, cell.x1, list.box.y1});
    std::vector<TableRowBlock>& rows = list.block.rows;
    for (size_t row = 0; row < rows.size(); ++row) {
        for (TableCellBlock& one : rows[row].cells) {
            one.lines.above &= row > 0;
            one.lines.below &= row + 1 < rows.size();
            one.lines.before &= one.column > 0;
            one.lines.behind &= one.column + one.columns < std::ssize(list.block.widths);
        }
    }
}

}  // namespace

std::vector<double> EdgesOfColumns(const std::vector<Span>& texts) {
    constexpr double kNarrowest = 5;
    std::vector<double> edges{texts.front().left - kCellMargin};
    const auto add = [&](double edge) { edges.push_back(std::max(edge, edges.back() + kNarrowest)); };
    for (size_t i = 1; i < texts.size(); ++i) {
        const double between = texts[i].left - texts[i - 1].right;
        // Texts that end at one place need the room in front of them.
        add(between > 2 * kCellMargin ? std::max(texts[i - 1].right + kCellMargin, texts[i].left - kCellMargin)
                                      : texts[i].left - std::max(between, 0.0) / 2);
    }
    add(texts.back().right + kCellMargin);
    return edges;
}

// A line of the page tells where a row ends, or else the middle between two texts does.
std::vector<double> EdgesOfRows(const PageSheet& sheet, const std::vector<CellGrid::Cell>& cells) {
    constexpr double kAbove = 0.93;  // of the size of letters, as most fonts ask for
    struct Row {
        double top = HUGE_VAL, letters = HUGE_VAL, bottom = -HUGE_VAL;
    };
    std::vector<Row> rows;
    Span sides = kNowhere;
    for (const CellGrid::Cell& cell : cells) {
        rows.resize(std::max(rows.size(), cell.row + 1));
        Row& row = rows[cell.row];
        for (const uint32_t i : cell.words) {
            const SheetWord& word = sheet.words[i];
            const SheetPicture* const picture = PictureOf(sheet, word);
            const double above = picture ? picture->box.y0 : HUGE_VAL;
            row.top = std::min({row.top, above, word.y - kAbove * word.size});
            row.letters = std::min({row.letters, above, word.y - kLineAscent * word.size});
            if (cell.rows == 1) row.bottom = std::max(row.bottom, word.y + kLineDescent * word.size);
            sides = sides.United({word.left, word.right});
        }
    }
    std::vector<double> edges{rows.front().top};
    for (size_t i = 1; i < rows.size(); ++i) {
        const double bottom = std::max(rows[i - 1].bottom, edges.back());
        const auto rule = std::ranges::find_if(sheet.rules, [&](const Rect& one) {
            return one.y0 > bottom && one.y1 < rows[i].letters && one.Width() > one.Height() && one.x0 < sides.right &&
                   one.x1 > sides.left;
        });
        const double edge = rule != sheet.rules.end() ? MiddleOf(*rule).y : (bottom + rows[i].top) / 2;
        edges.push_back(std::max(edge, edges.back() + 1));
    }
    edges.push_back(std::max(rows.back().bottom, edges.back() + 1));
    return edges;
}

void FillGaps(CellGrid& grid) {
    const size_t columns = grid.xs.size() - 1;
    std::vector<bool> taken(columns * (grid.ys.size() - 1));
    for (const CellGrid::Cell& cell : grid.cells) {
        for (size_t row = cell.row; row < cell.row + cell.rows; ++row) {
            for (size_t column = cell.column; column < cell.column + cell.columns; ++column)
                taken[row * columns + column] = true;
        }
    }
    for (size_t i = 0; i < taken.size(); ++i) {
        if (!taken[i]) grid.cells.push_back({i / columns, i % columns});
    }
}

bool FillsCell(const Rect& cell, const Rect& area) {
    constexpr double kHigh = 0.8, kWide = 0.5;  // words may tell the sides of columns only roughly
    const Rect shared = area.Intersected(cell);
    return !shared.IsEmpty() && shared.Height() > kHigh * cell.Height() && shared.Width() > kWide * cell.Width();
}

// Some programs paint a cell in strips. What fills less is a bar in it, or the ground of some words.
static bool FillsHalf(const PageSheet& sheet, const Rect& cell, uint32_t color) {
    double filled = 0;
    for (const SheetArea& area : sheet.areas) {
        const Rect inside = area.box.Intersected(cell);
        if (area.color == color && !inside.IsEmpty()) filled += AreaOf(inside);
    }
    return 2 * filled > AreaOf(cell);
}

int64_t ColorOfCell(const PageSheet& sheet, const Rect& cell) {
    const SheetArea* const area = UppermostArea(sheet, [&](const SheetArea& one) {
        return one.box.Contains(MiddleOf(cell)) &&
               (FillsCell(cell, one.box) || (!IsLaid(sheet, one.box) && FillsHalf(sheet, cell, one.color)));
    });
    return !area || area->color == kWhite ? -1 : static_cast<int64_t>(area->color);
}

PlacedTable TableOfCells(const PageSheet& sheet, const CellGrid& grid) {
    const bool isRuled = grid.texts.empty();
    PlacedTable table;
    table.box = grid.Box();
    table.grid = std::make_shared<const CellGrid>(grid);
    table.columns = grid.texts;
    table.tag = grid.tag;
    table.tagRows = grid.tagRows;
    TableBlock& block = table.block;
    block.start = grid.xs.front();
    block.readsLeft = sheet.isMirrored;
    block.headingRows = grid.headingRows;
    for (size_t i = 1; i < grid.xs.size(); ++i) {
        block.widths.push_back(grid.xs[i] - grid.xs[i - 1]);
        if (isRuled) table.columns.push_back({grid.xs[i - 1], grid.xs[i]});
    }
    block.rows.resize(grid.ys.size() - 1);
    std::vector<CellContent> contents;
    for (const CellGrid::Cell& cell : grid.cells) contents.push_back(ContentOf(sheet, cell));
    block.sidePadding = SidePaddingOf(sheet, grid, contents);
    std::vector<CellText> placed;
    for (size_t i = 0; i < grid.cells.size(); ++i) {
        const CellGrid::Cell& cell = grid.cells[i];
        auto& [lines, inner] = contents[i];
        TableCellBlock made{static_cast<int32_t>(cell.column), static_cast<int32_t>(cell.columns),
                            static_cast<int32_t>(cell.rows)};
        const Rect box = grid.BoxOf(cell);
        table.words.insert(table.words.end(), cell.words.begin(), cell.words.end());
        for (PlacedTable& one : inner) {
            const double start = box.x0 + block.sidePadding;
            if (lines.empty() && inner.size() == 1 && !one.grid->texts.empty())
                PutInCell(one, {start, box.y0, box.x1 - block.sidePadding, box.y1});
            else if (lines.empty() && &one == &inner.front())
                AddRoomAbove(one.block, one.box.y0 - box.y0);
            one.block.start -= start;
            table.words.insert(table.words.end(), one.words.begin(), one.words.end());
        }
        made.color = ColorOfCell(sheet, box);
        if (TurnOf(sheet, lines) != TextTurn::None) {
            FillTurnedCell(made, sheet, lines, box);
        } else if (!lines.empty()) {
            const Span sides = SidesOf(sheet, grid, cell, lines, block.sidePadding);
            CellText& text = placed.emplace_back(FillCell(made, sheet, lines, sides, inner));
            text.row = cell.row;
            text.cell = block.rows[cell.row].cells.size();
        }
        if (made.tables.empty()) {
            for (PlacedTable& one : inner)
                made.tables.push_back({0, std::make_shared<TableBlock>(std::move(one.block))});
        }
        block.rows[cell.row].cells.push_back(std::move(made));
    }
    AlignColumns(block, placed);
    table.ends = EndsOfCells(block, placed);
    SetLines(block, sheet, isRuled ? Around(grid.xs) : BetweenColumns(grid.texts),
             isRuled ? Around(grid.ys) : BetweenRows(block, grid.ys, placed));
    FitRows(block, sheet, grid.ys, placed);
    if (isRuled)
        SetReach(block, grid.xs, placed);
    else
        KeepEnds(block, grid.xs, placed);
    LetReach(block, grid.xs, placed, isRuled ? kWider : kMuchWider);
    if (!isRuled) WidenLastColumn(block, placed);
    for (TableRowBlock& row : block.rows) std::ranges::sort(row.cells, {}, &TableCellBlock::column);
    return table;
}

void PutInFrame(PlacedTable& table, const Rect& frame) {
    TableBlock& block = table.block;
    const double end = std::accumulate(block.widths.begin(), block.widths.end(), block.start);
    const double before = block.start - frame.x0, behind = frame.x1 - end;
    const double above = table.box.y0 - frame.y0, below = frame.y1 - table.box.y1;
    block.start = frame.x0;
    block.widths.front() += before;
    block.widths.back() += behind;
    block.rows.front().height += above;
    block.rows.back().height += below;
    for (TableRowBlock& row : block.rows) {
        const bool isFirst = &row == &block.rows.front(), isLast = &row == &block.rows.back();
        for (TableCellBlock& cell : row.cells) {
            const bool isAtStart = cell.column == 0, isAtEnd = cell.column + cell.columns == std::ssize(block.widths);
            cell.lines.above |= isFirst;
            cell.lines.below |= isLast;
            cell.lines.before |= isAtStart;
            cell.lines.behind |= isAtEnd;
            for (ParagraphBlock& text : cell.paragraphs) {
                if (isAtStart && text.align != ParagraphBlock::Align::End) text.start += before;
                if (isAtEnd) text.end += behind;
            }
            if (isFirst && !cell.paragraphs.empty()) cell.paragraphs[0].before += above;
        }
    }
    table.box = frame;
}

void AddTitleBesideText(PlacedTable& table, const PageSheet& sheet, const WordIndices& words) {
    constexpr double kFarthest = 2.5;  // above the table, of the size of letters
    const Rect& box = table.box;
    const auto isWithin = [&](const SheetWord& word) { return word.left > box.x0 && word.right < box.x1; };
    WordIndices title;
    for (const uint32_t i : words) {
        const SheetWord& word = sheet.words[i];
        if (word.y < box.y0 && word.y > box.y0 - kFarthest * word.size && isWithin(word)) title.push_back(i);
    }
    if (title.empty()) return;
    const std::vector<SheetLine> lines = LinesOfWords(sheet, title);
    const SheetLine& line = lines[0];
    size_t beside = 0;
    for (const uint32_t i : words) {
        const SheetWord& word = sheet.words[i];
        const bool isOutside = word.right < box.x0 || word.left > box.x1;
        // In a column of its own, the table follows on text.
        const bool isAbove = word.y < line.y - line.size / 2 && word.y > line.y - kToNextLine * line.size;
        if (isAbove && !isOutside) return;
        if (std::abs(word.y - line.y) > line.size) continue;
        if (!isOutside && !isWithin(word)) return;
        // A text on the very line of the title is another one beside it.
        beside += isOutside && !AreLevel(word, line);
    }
    constexpr size_t kLeastBeside = 3;
    if (beside < kLeastBeside || lines.size() > 1) return;
    const auto columns = static_cast<int32_t>(table.block.widths.size());
    TableRowBlock row;
    TableCellBlock& cell = row.cells.emplace_back(TableCellBlock{0, columns});
    FillCell(cell, sheet, lines, {box.x0, box.x1}, {});
    row.height = box.y0 - line.y + line.size;
    table.block.rows.insert(table.block.rows.begin(), std::move(row));
    table.box.y0 = line.y - line.size;
    table.words.insert(table.words.end(), title.begin(), title.end());
    if (table.tagRows.empty()) return;
    const std::vector<int32_t> none(table.block.widths.size());
    table.tagRows.insert(table.tagRows.begin(), TaggedRow{table.tagRows[0].row - 1, none, none});
}

}  // namespace tavro
