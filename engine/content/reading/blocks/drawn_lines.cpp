/*
 * Turns thin level rules of a sheet into lines of the text flow. Bands are taken from the lowest
 * to the highest, and each column sifts the rules for those that are its own, then gathers them
 * into rows from top to bottom. A row becomes the lower or upper line of a paragraph next to it,
 * or a block of its own made of tabs, or is dropped. Each row changes the blocks that the next one
 * is measured against, so the order counts. Heads and feet are served apart, by a search around a
 * baseline. Heights grow downwards.
 */
#include "engine/content/reading/blocks/drawn_lines.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

namespace tavro {
namespace {

constexpr double kThickest = 4, kTouch = 2, kRound = 10;

// A rule 2 high has to be wider than 10, so dots and small squares fail.
bool IsLevel(const Rect& rule) {
    return rule.Height() <= kThickest && rule.Width() > 5 * rule.Height();
}

// Then it is a side of a frame or of a cell. Corners may be round.
bool HasCorner(const PageSheet& sheet, const Rect& rule) {
    // Any upright rule that comes within kRound of the line's box counts, also one that crosses
    // its middle.
    return std::ranges::any_of(sheet.rules, [&](const Rect& other) {
        return other.Height() > other.Width() && other.Height() > kThickest && other.x1 > rule.x0 - kRound &&
               other.x0 < rule.x1 + kRound && other.y1 > rule.y0 - kRound && other.y0 < rule.y1 + kRound;
    });
}

class LineAdder {
  public:
    // Lines count between these heights.
    LineAdder(const PageSheet& sheet, double bodySize, FlowColumn& column, double top, double bottom)
        : sheet_(sheet), bodySize_(bodySize), column_(column), top_(top), bottom_(bottom) {}

    void Add() {
        std::vector<Rect> lines;
        for (const Rect& rule : sheet_.rules) {
            if (IsFree(rule)) lines.push_back(rule);
        }
        constexpr size_t kMost = 60;  // on a page of music or of graph paper there are more
        if (lines.size() > kMost) return;
        std::ranges::sort(lines, {}, &Rect::y0);
        // A row is measured from its first line and not from the one before: heights of 100, 103
        // and 105 give the rows 100, 103 and 105 alone.
        for (size_t first = 0, end = 0; first < lines.size(); first = end) {
            for (end = first + 1; end < lines.size() && lines[end].y0 - lines[first].y0 < kThickest;) ++end;
            AddRow({lines.begin() + static_cast<ptrdiff_t>(first), lines.begin() + static_cast<ptrdiff_t>(end)},
                   end < lines.size() ? lines[end].y0 : HUGE_VAL);
        }
        // Word processors draw one line for paragraphs that follow each other, unless their lines differ.
        for (const auto line : {&ParagraphBlock::lineAbove, &ParagraphBlock::lineBelow}) {
            // Three lines of thickness 1 become 1, 1.125 and 1: the second is changed, and the
            // third then differs enough already.
            for (size_t i = 1; i < column_.blocks.size(); ++i) {
                constexpr double kOther = 0.125;
                const std::optional<DrawnLine>& above = column_.blocks[i - 1].text.block.*line;
                std::optional<DrawnLine>& own = column_.blocks[i].text.block.*line;
                if (above && own && std::abs(above->thickness - own->thickness) < kOther)
                    own->thickness = above->thickness + (i % 2 ? kOther : -kOther);
            }
        }
    }

  private:
    // The range holds its top but not its bottom, so a rule on the border of two bands goes to the
    // lower one. A rule across two columns sticks out of both and is in neither.
    bool IsFree(const Rect& rule) const {
        constexpr double kShortest = 36, kReach = 8;
        const TextColumn& sides = column_.sides;
        if (!IsLevel(rule) || rule.Width() < kShortest || rule.x0 < sides.left - kReach ||
            rule.x1 > sides.right + kReach || rule.y0 < top_ || rule.y0 >= bottom_)
            return false;
        const auto isBeside = [&](const FlowBlock& block) {
            return block.kind != FlowBlock::Kind::Text && rule.y1 > block.top - kThickest &&
                   rule.y0 < block.bottom + kThickest;
        };
        // With notes in the column, a rule lower than the top of the last block is taken to part
        // them from the text.
        const bool isOfNotes =
            !column_.notes.empty() && (column_.blocks.empty() || rule.y0 > column_.blocks.back().top);
        return !isOfNotes && std::ranges::none_of(column_.blocks, isBeside) && !HasCorner(sheet_, rule);
    }

    static bool IsPlain(const FlowBlock& block) {
        return block.kind == FlowBlock::Kind::Text && !block.text.block.margin && block.text.block.frame == 0;
    }

    // Some are only there for a line.
    static bool IsLined(const FlowBlock& block) {
        // Blocks made by LineOf have such tabs too, so a second line close to a drawn one isn't
        // hung on it.
        const std::vector<TabStop>& tabs = block.text.block.tabs;
        return block.text.block.lineBelow || std::ranges::any_of(tabs, [](const TabStop& tab) { return tab.hasLine; });
    }

    // `following` is where the next row stands.
    void AddRow(std::vector<Rect> lines, double following) {
        const double y = (lines[0].y0 + lines[0].y1) / 2;
        std::vector<FlowBlock>& blocks = column_.blocks;
        const auto next = std::ranges::find_if(blocks, [&](const FlowBlock& block) {
            return !block.text.block.margin && (block.top + block.bottom) / 2 > y;
        });
        // Infinite ends let the first and last gap of a column pass the tests below.
        const double above = next == blocks.begin() ? -HUGE_VAL : std::prev(next)->bottom;
        const double below = next == blocks.end() ? HUGE_VAL : next->top;
        // Through a text of several lines
        if (y < above - 0.3 * bodySize_ || y > below + 0.3 * bodySize_) return;
        constexpr double kNear = 1.2, kWhole = 0.9;  // of the size of letters, and of the column
        const bool isWhole =
            lines.size() == 1 && lines[0].Width() > kWhole * (column_.sides.right - column_.sides.left);
        if (isWhole && next != blocks.begin() && IsPlain(*std::prev(next)) && !IsLined(*std::prev(next)) &&
            y - above < std::min(kNear * std::prev(next)->text.size, 2 * (below - y) + 1)) {
            std::prev(next)->text.block.lineBelow = DrawnLine{std::max(y - above, 0.0), lines[0].Height()};
            // The next row is then measured from this line and not from the words.
            std::prev(next)->bottom = std::max(above, y);
        } else if (isWhole && next != blocks.end() && IsPlain(*next) && following > below &&
                   below - y < kNear * next->text.size) {
            // Only the last row before a paragraph gets here, as `following` has to be beyond its
            // top; an earlier one would be overwritten.
            next->text.block.lineAbove = DrawnLine{std::max(below - y, 0.0), lines[0].Height()};
            next->top = std::min(below, y);
        } else if (constexpr double kLeast = 0.6; y - above > kLeast * bodySize_) {  // or else it is below words
            // Above the first block the gap is infinite, so the body size limits the room.
            blocks.insert(next, LineOf(lines, std::min(y - above, bodySize_)));
        }
    }

    // Tabs draw it, so that several may stand beside each other.
    FlowBlock LineOf(const std::vector<Rect>& lines, double room) const {
        FlowBlock block;
        constexpr double kLetters = 0.8, kPitch = 1.2;
        const double size = kLetters * room, y = lines[0].y0;
        ParagraphBlock& text = block.text.block;
        BlockPiece piece;
        piece.look.size = size;
        double end = column_.sides.left;
        std::vector<Rect> sorted = lines;
        std::ranges::sort(sorted, {}, &Rect::x0);
        // In a column that starts at 50, lines from 50 to 200 and from 300 to 450 give three tabs:
        // 150 with a line, 250 without, 400 with a line.
        for (const Rect& line : sorted) {
            if (line.x1 < end + kTouch) continue;  // a double one
            if (line.x0 > end + kTouch) {
                piece.text += u'\t';
                text.tabs.push_back({line.x0 - column_.sides.left});
            }
            piece.text += u'\t';
            // IsFree lets rules reach a little beyond the column, but tabs should stay within it.
            end = std::min(line.x1, column_.sides.right);
            text.tabs.push_back({.position = end - column_.sides.left, .hasLine = true});
        }
        text.pieces.push_back(std::move(piece));
        text.pitch = kPitch * size;
        block.text.size = size;
        block.text.lines = 1;
        block.top = y - size;
        block.bottom = y;
        return block;
    }

    const PageSheet& sheet_;
    const double bodySize_;
    FlowColumn& column_;
    const double top_, bottom_;
};

// Where a head stands in a frame, its lower side counts.
const Rect* FindLine(const PageSheet& sheet, double from, double to) {
    constexpr double kLeast = 0.3;  // of the paper's width
    // Takes the first match in the order of the sheet, not the nearest. The pointer is into
    // `sheet.rules`.
    const auto line = std::ranges::find_if(sheet.rules, [&](const Rect& rule) {
        return IsLevel(rule) && rule.Width() > kLeast * sheet.width && rule.y1 > from && rule.y0 < to;
    });
    return line == sheet.rules.end() ? nullptr : &*line;
}

}  // namespace

void AddDrawnLines(const PageSheet& sheet, double bodySize, std::vector<FlowBand>& bands) {
    // HasCorner goes through all rules for each candidate, so the work could grow with the square
    // of their number.
    constexpr size_t kMostRules = 2000;
    if (sheet.rules.size() > kMostRules) return;
    double bottom = HUGE_VAL;
    for (size_t i = bands.size(); i-- > 0;) {
        // Found before any column is changed, since AddRow moves the tops of blocks. A band
        // without blocks keeps HUGE_VAL, which leaves `bottom` as it was.
        double top = HUGE_VAL;
        for (const FlowColumn& column : bands[i].columns) {
            for (const FlowBlock& block : column.blocks) top = std::min(top, block.top - bodySize);
        }
        for (FlowColumn& column : bands[i].columns)
            LineAdder(sheet, bodySize, column, i == 0 ? -HUGE_VAL : top, bottom).Add();
        bottom = std::min(bottom, top);
    }
}

// The gap starts 0.2 of the size below the baseline, where letters reach down to: at 50 with size
// 10, a line at 58 is 6 away. Without one that near, the first of `running` below it in the upper
// half of the sheet serves.
std::optional<DrawnLine> FindLineBelow(const PageSheet& sheet, const std::vector<Rect>& running, double y,
                                       double size) {
    const Rect* line = FindLine(sheet, y, y + 1.5 * size);
    for (const Rect& other : running) {
        if (!line && other.y0 > y && other.y0 < sheet.height / 2) line = &other;
    }
    return line ? std::optional(DrawnLine{std::max(line->y0 - y - 0.2 * size, 0.0), line->Height()}) : std::nullopt;
}

// Here the height of the letters is taken off: with a baseline at 750 and size 10, a line that
// ends at 735 is 7 away. `running` counts only in the lower half.
std::optional<DrawnLine> FindLineAbove(const PageSheet& sheet, const std::vector<Rect>& running, double y,
                                       double size) {
    const Rect* line = FindLine(sheet, y - 2 * size, y - 0.5 * size);
    for (const Rect& other : running) {
        if (!line && other.y0 > sheet.height / 2 && other.y1 < y) line = &other;
    }
    return line ? std::optional(DrawnLine{std::max(y - 0.8 * size - line->y1, 0.0), line->Height()}) : std::nullopt;
}

}  // namespace tavro
