#include "engine/blocks/pages/drawn_lines.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/blocks/sheet/table_rules.h"

namespace tavro {
namespace {

constexpr double kThickest = 4, kRound = 10;

// A line with a corner is a side of a frame or of a cell. Where corners are round both lines end before them.
bool HasCorner(const PageSheet& sheet, const Rect& rule) {
    return std::ranges::any_of(sheet.rules, [&](const Rect& other) {
        const double x = std::max({other.x0 - rule.x1, rule.x0 - other.x1, 0.0});
        const double y = std::max({other.y0 - rule.y1, rule.y0 - other.y1, 0.0});
        return !IsLevel(other) && other.Height() > kThickest && std::max(x, y) < kRound && std::abs(x - y) < kTouch;
    });
}

bool IsFree(const PageSheet& sheet, const std::vector<FlowBand>& bands, const Rect& line) {
    constexpr double kShortest = 36;
    if (!IsLevelLine(line) || line.Width() < kShortest || HasCorner(sheet, line)) return false;
    for (const FlowBand& band : bands) {
        for (const FlowColumn& column : band.columns) {
            const auto isOther = [&](const FlowBlock& block) {
                return !block.Text() && line.y1 > block.top - kThickest && line.y0 < block.bottom + kThickest &&
                       line.x0 < column.sides.right && line.x1 > column.sides.left;
            };
            if (std::ranges::any_of(column.blocks, isOther)) return false;
        }
    }
    return true;
}

// Whether a line is one of several to write on, which may be wider than the text above them.
bool IsForNotes(const PageSheet& sheet, double bodySize, const std::vector<Rect>& free, const Rect& line) {
    constexpr double kNearest = 1, kFarthest = 5, kEdge = 10;  // the last one in points, the others of the letters
    if (2 * line.Width() < sheet.width || line.x0 < kEdge || line.x1 > sheet.width - kEdge) return false;
    return std::ranges::any_of(free, [&](const Rect& other) {
        const double distance = std::abs(other.y0 - line.y0);
        return AreInOneColumn(other, line) && distance > kNearest * bodySize && distance < kFarthest * bodySize &&
               !HasWords(sheet, line.United(other));
    });
}

// Adds those of the free lines to a column that stand in it, between two heights.
class LineAdder {
  public:
    // A single column has the lines for notes, too.
    LineAdder(const PageSheet& sheet, double bodySize, FlowColumn& column, double top, double bottom,
              const std::vector<Rect>& forNotes)
        : sheet_(sheet), bodySize_(bodySize), column_(column), top_(top), bottom_(bottom), forNotes_(forNotes) {}

    void AddFrom(std::vector<Rect>& free) {
        const auto others = std::ranges::stable_partition(free, [&](const Rect& line) { return !IsOwn(line); });
        const std::vector<Rect> lines(others.begin(), others.end());
        free.erase(others.begin(), others.end());
        for (size_t first = 0, end = 0; first < lines.size(); first = end) {
            for (end = first + 1; end < lines.size() && lines[end].y0 - lines[first].y0 < kThickest;) ++end;
            AddRow({lines.begin() + static_cast<ptrdiff_t>(first), lines.begin() + static_cast<ptrdiff_t>(end)},
                   end < lines.size() ? lines[end].y0 : HUGE_VAL);
        }
    }

  private:
    // Uneven lines of text may all end before their side.
    bool IsOwn(const Rect& line) const {
        constexpr double kReach = 8, kBeyond = 0.1;  // the last one of the column
        const Span& sides = column_.sides;
        const bool isOfNotes =
            !column_.notes.empty() && (column_.blocks.empty() || line.y0 > column_.blocks.back().top);
        const bool isWithin = line.x0 > sides.left - kReach && line.x0 < sides.right &&
                              line.x1 < sides.right + std::max(kReach, kBeyond * sides.Width());
        return !isOfNotes && (isWithin || std::ranges::count(forNotes_, line) > 0) && line.y0 >= top_ &&
               line.y0 < bottom_;
    }

    // The text of a block, if it may have a line.
    static PlacedParagraph* PlainText(FlowBlock& block) {
        return block.Text() && block.Text()->block.frame == 0 ? block.Text() : nullptr;
    }

    static bool HasLineToWriteOn(const ParagraphBlock& text) {
        return std::ranges::any_of(text.tabs, [](const TabStop& tab) { return tab.hasLine && !tab.hasDots; });
    }
    // Whether a text has a line already, as those that are only there for one.
    static bool IsLined(const ParagraphBlock& text) { return text.lineBelow || HasLineToWriteOn(text); }

    // `following` is where the next row stands.
    void AddRow(std::vector<Rect> lines, double following) {
        const double y = (lines[0].y0 + lines[0].y1) / 2;
        std::vector<FlowBlock>& blocks = column_.blocks;
        const auto next =
            std::ranges::find_if(blocks, [&](const FlowBlock& block) { return (block.top + block.bottom) / 2 > y; });
        const double above = next == blocks.begin() ? -HUGE_VAL : std::prev(next)->bottom;
        const double below = next == blocks.end() ? HUGE_VAL : next->top;
        // Through a text of several lines
        if (y < above - 0.3 * bodySize_ || y > below + 0.3 * bodySize_) return;
        constexpr double kNear = 1.2, kAtFoot = 0.35, kWhole = 0.9;  // of the size of letters, and of the column
        const bool isWhole = lines.size() == 1 && lines[0].Width() > kWhole * column_.sides.Width();
        PlacedParagraph* const before = next == blocks.begin() ? nullptr : PlainText(*std::prev(next));
        PlacedParagraph* const behind = next == blocks.end() ? nullptr : PlainText(*next);
        if (before && HasLineToWriteOn(before->block) && y - above < kAtFoot * before->size) return;
        if (isWhole && before && !IsLined(before->block) &&
            y - above < std::min(kNear * before->size, 2 * (below - y) + 1)) {
            BeginAt(lines[0].x0, *before);
            before->block.lineBelow = LineAt(sheet_, lines[0], y - above);
            std::prev(next)->bottom = std::max(above, y);
        } else if (isWhole && behind && following > below && below - y < kNear * behind->size) {
            BeginAt(lines[0].x0, *behind);
            behind->block.lineAbove = LineAt(sheet_, lines[0], below - y);
            next->top = std::min(below, y);
        } else if (constexpr double kLeast = 0.6; y - above > kLeast * bodySize_) {  // or else it is below words
            const double room = y - above;
            blocks.insert(next, isWhole && IsForShow(lines[0]) ? BorderOf(lines[0], std::min(room, bodySize_))
                                                               : LineOf(lines, room));
        }
    }

    // Nobody writes on thick and coloured lines.
    bool IsForShow(const Rect& line) const {
        constexpr double kThick = 1.5;
        return line.Height() > kThick || ColorOfLines(sheet_, line) > 0;
    }

    // An empty paragraph has it as its border, as thick as it is.
    FlowBlock BorderOf(const Rect& line, double room) const {
        PlacedParagraph placed;
        ParagraphBlock& text = placed.block;
        text.lineBelow = LineAt(sheet_, line, 0);
        text.start = std::max(line.x0 - column_.sides.left, 0.0);
        text.end = std::max(column_.sides.right - line.x1, 0.0);
        text.pitch = placed.size = room;
        text.isPitchExact = true;
        return {std::move(placed), line.y0 - room, line.y0};
    }

    // A line is drawn from where its paragraph begins, however far its text is indented.
    void BeginAt(double left, PlacedParagraph& placed) const {
        constexpr double kLeast = 3;
        ParagraphBlock& text = placed.block;
        const double start = std::max(left - column_.sides.left, 0.0);
        if (placed.lines > 1 || text.indent < 0 || text.align != ParagraphBlock::Align::Start ||
            text.start < start + kLeast)
            return;
        text.indent += text.start - start;
        text.start = start;
    }

    // Tabs draw it, so that several may stand beside each other. Word processors make them as high as the usual text.
    FlowBlock LineOf(const std::vector<Rect>& lines, double room) const {
        PlacedParagraph placed;
        constexpr double kLetters = 0.8, kPitch = 1.2;
        const double size = kLetters * std::min(room, bodySize_), y = lines[0].y0;
        ParagraphBlock& text = placed.block;
        BlockPiece piece;
        piece.look.size = size;
        piece.look.color = static_cast<uint32_t>(std::max<int64_t>(ColorOfLines(sheet_, lines[0]), 0));
        double end = column_.sides.left;
        std::vector<Rect> sorted = lines;
        std::ranges::sort(sorted, {}, &Rect::x0);
        for (const Rect& line : sorted) {
            if (line.x0 > end + kTouch) {
                piece.text += u'\t';
                text.tabs.push_back({line.x0 - column_.sides.left});
            }
            piece.text += u'\t';
            end = std::min(line.x1, column_.sides.right);
            text.tabs.push_back({.position = end - column_.sides.left, .hasLine = true});
        }
        text.pieces.push_back(std::move(piece));
        text.pitch = std::min(room, kPitch * bodySize_);
        placed.size = size;
        const double top = y - text.pitch;
        return {std::move(placed), top, y};
    }

    const PageSheet& sheet_;
    const double bodySize_;
    FlowColumn& column_;
    const double top_, bottom_;
    const std::vector<Rect> forNotes_;
};

}  // namespace

void AddDrawnLines(const PageSheet& sheet, double bodySize, std::vector<FlowBand>& bands) {
    std::vector<Rect> free;
    for (const Rect& line : FindLevelLines(sheet)) {
        const auto isDouble = [&](const Rect& other) {
            return line.y0 - other.y0 < kThickest && line.x0 > other.x0 - kTouch && line.x1 < other.x1 + kTouch;
        };
        if (std::ranges::none_of(free, isDouble) && IsFree(sheet, bands, line)) free.push_back(line);
    }
    constexpr size_t kMost = 60;  // on a page of music or of graph paper there are more
    if (free.size() > kMost) return;
    std::vector<Rect> forNotes;
    std::ranges::copy_if(free, std::back_inserter(forNotes),
                         [&](const Rect& line) { return IsForNotes(sheet, bodySize, free, line); });
    constexpr size_t kLeastAlone = 3;
    const bool areAlone = bands.empty() && forNotes.size() >= kLeastAlone;
    if (areAlone) bands.emplace_back().columns.emplace_back().sides = {forNotes[0].x0, forNotes[0].x1};
    double bottom = HUGE_VAL;
    for (size_t i = bands.size(); i-- > 0;) {
        const double top = HeightsOf(bands[i]).left;
        for (FlowColumn& column : bands[i].columns)
            LineAdder(sheet, bodySize, column, i == 0 ? -HUGE_VAL : top - bodySize, bottom,
                      bands[i].columns.size() == 1 ? forNotes : std::vector<Rect>())
                .AddFrom(free);
        // What is too long for the columns below a text is that one's.
        bottom = std::min(bottom, top);
    }
    if (areAlone) bands[0].columns[0].blocks[0].isPage = true;
}

}  // namespace tavro
