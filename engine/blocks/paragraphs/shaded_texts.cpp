#include "engine/blocks/paragraphs/shaded_texts.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

// The colour or the frame that a text stands on.
struct Shade {
    Rect box = {};
    int64_t color = -1;
    int32_t frame = 0;
    double textLeft = 0;

    bool IsThere() const { return frame > 0 || color >= 0; }
    bool IsLike(const Shade& other) const {
        return color == other.color && frame == other.frame && AreInOneColumn(box, other.box);
    }
};

// Whether a colour that lies on the page as a picture would hide what is drawn on it, were it there once more behind
// its texts. On a flyer it has to be, or they would slide over the photos when somebody writes on.
bool HidesDrawings(const PageSheet& sheet, const Rect& area) {
    const auto isOnIt = [&](const SheetArea& one) { return one.box != area && IsWithin(one.box, area); };
    // A logo may reach over the edge.
    const auto reachesInto = [&](const SheetPicture& one) {
        return !one.box.Intersected(area).IsEmpty() && !IsWithin(area, one.box);
    };
    return IsOnBandOrSideColumn(sheet, area) &&
           (std::ranges::any_of(sheet.pictures, reachesInto) || std::ranges::any_of(sheet.areas, isOnIt));
}

// What lies uppermost behind a line, from one of its ends to the other. The colour of the whole page is none of its
// texts'.
Shade ShadeBehind(const PageSheet& sheet, const std::vector<Rect>& frames, const SheetLine& line) {
    const double left = line.left + line.shift, middle = MiddleHeightOf(line);
    const auto isBehind = [&](const Rect& box) {
        return box.y0 < middle && box.y1 > middle && box.x0 < left + kAtOnePlace && box.x1 > line.right - kAtOnePlace;
    };
    Shade shade{.textLeft = left};
    // Or it has a picture behind it, with all that is drawn there.
    const auto isPictureBehind = [&](const SheetGround& ground) {
        return !ground.isPage && !ground.isDrawnMark && !ground.IsLaid() && ground.IsPicture() && isBehind(ground.box);
    };
    if (std::ranges::any_of(sheet.grounds, isPictureBehind)) return shade;
    const SheetArea* const area = UppermostArea(sheet, [&](const SheetArea& one) { return isBehind(one.box); });
    if (area && area->color != kWhite && !HugsWords(*area, left, line.right, line.size) &&
        !CoversPage(sheet, area->box) && !HidesDrawings(sheet, area->box)) {
        shade.box = area->box;
        shade.color = area->color;
    }
    if (const auto frame = std::ranges::find_if(frames, isBehind); frame != frames.end()) {
        shade.box = *frame;
        shade.frame = static_cast<int32_t>(frame - frames.begin()) + 1;
    }
    return shade;
}

Shade ShadeBehind(const PageSheet& sheet, const std::vector<Rect>& frames, std::span<const SheetLine> lines) {
    Shade all;
    for (const SheetLine& line : lines) {
        const Shade own = ShadeBehind(sheet, frames, line);
        if (!own.IsThere() || (all.IsThere() && !own.IsLike(all))) return {};
        all = all.IsThere() ? Shade{all.box.United(own.box), own.color, own.frame, std::min(all.textLeft, own.textLeft)}
                            : own;
    }
    return all;
}

// A colour reaches as far as its paragraph does. Lines that begin further in, as those of a program, are set in from
// the side that all have.
void SetSides(ParagraphBlock& text, const Shade& shade, double textLeft, bool isLine, bool isCentered,
              const Span& column) {
    constexpr double kWidestPadding = 6, kWidestInFrame = 14, kLeast = 2;
    const double widest = text.align == Align::Center ? 0 : shade.frame > 0 ? kWidestInFrame : kWidestPadding;
    const double padding = std::clamp(textLeft - shade.box.x0, 0.0, widest);
    const double start = std::max(shade.box.x0 + padding - column.left, 0.0);
    const double end = std::max(column.right - shade.box.x1 + padding, 0.0);
    if (isCentered && text.align == Align::Start && text.kind == ParagraphBlock::Kind::Text) {
        text.align = Align::Center;
        text.indent = 0;
        text.start = std::max(shade.box.x0 - column.left, 0.0);
        text.end = std::max(column.right - shade.box.x1, 0.0);
        return;
    }
    if (text.align == Align::Center) {
        if (std::abs(start - end) < kLeast) text.start = text.end = start;
        return;
    }
    if (isLine && text.align == Align::Start && text.kind == ParagraphBlock::Kind::Text && text.start > start) {
        text.indent += text.start - start;
        text.start = start;
    }
    if (text.align != Align::End && end > text.end + kLeast) text.end = end;
}

// A word that fills its frame keeps its line where its letters are a hair wider.
void WidenForLine(ParagraphBlock& text, const SheetLine& line, const Span& column) {
    constexpr double kHair = 1;
    text.end = std::min(text.end, std::max(column.right - line.right - kHair, 0.0));
}

// Whether lines are centred between the sides of their own ground: the page's text says nothing about that.
bool IsCentered(const Shade& shade, std::span<const SheetLine> lines) {
    constexpr double kLeastRoom = 1.5;  // in letters
    return std::ranges::all_of(lines, [&](const SheetLine& line) {
        const double before = line.left + line.shift - shade.box.x0, behind = shade.box.x1 - line.right;
        return AreAtOnePlace(before, behind) && line.tabs.empty() &&
               (lines.size() > 1 || before > kLeastRoom * line.size);
    });
}

// A sum alone at the end of its frame ends there. As a text that is only indented it would have no room for a wider
// letter.
void SetAtEndOfFrame(ParagraphBlock& text, const Shade& shade, const SheetLine& line, const Span& column) {
    constexpr double kWidestPadding = 14, kLeastIndent = 0.2;  // the last one of the frame
    const double padding = shade.box.x1 - line.right;
    if (shade.frame == 0 || text.align != Align::Start || text.kind != ParagraphBlock::Kind::Text ||
        !line.tabs.empty() || padding > kWidestPadding ||
        line.left + line.shift - shade.box.x0 < kLeastIndent * shade.box.Width())
        return;
    text.align = Align::End;
    text.indent = 0;
    text.start = std::max(shade.box.x0 + padding - column.left, 0.0);
    text.end = std::max(column.right - line.right, 0.0);
}

// A line whose colour ends with its letters is marked with that, and so are the blanks in front of it.
bool IsMarked(const Shade& shade, const PlacedParagraph& text, const SheetLine& line, const Span& column) {
    constexpr double kBlank = 0.4;  // of the size of letters
    return text.lines == 1 && shade.frame == 0 && text.block.align != Align::End && text.block.align != Align::Center &&
           shade.box.x1 < line.right + kBlank * line.size && shade.box.x1 < column.right - line.size;
}

int64_t ColorOfFrame(const PageSheet& sheet, const Rect& box) {
    constexpr double kLine = 1;
    return ColorOfLines(sheet, {box.x0 - kLine, box.y0 - kLine, box.x1 + kLine, box.y1 + kLine});
}

}  // namespace

bool HugsWords(const SheetArea& area, double left, double right, double size) {
    constexpr double kBlank = 0.4;  // of the size of letters
    return area.box.x0 > left - kBlank * size && area.box.x1 < right + kBlank * size &&
           area.box.Height() < kToNextLine * size;
}

std::optional<Span> ColorBehind(const PageSheet& sheet, const SheetLine& line) {
    const Shade shade = ShadeBehind(sheet, {}, line);
    return shade.IsThere() ? std::optional<Span>({shade.box.x0, shade.box.x1}) : std::nullopt;
}

void ShadeTexts(const PageSheet& sheet, const std::vector<Rect>& frames, const std::vector<SheetLine>& lines,
                const Span& column, std::vector<PlacedParagraph>& texts) {
    if ((sheet.areas.empty() && frames.empty()) || sheet.areas.size() > kMostCompared) return;
    std::vector<Shade> shades;
    std::vector<bool> areCentered;
    std::vector<size_t> firstLines;
    size_t next = 0;
    for (PlacedParagraph& text : texts) {
        const size_t count = std::min(text.lines, lines.size() - next);
        const auto own = std::span(lines).subspan(next, count);
        Shade shade = ShadeBehind(sheet, frames, own);
        if (shade.IsThere() && IsMarked(shade, text, own[0], column)) {
            for (BlockPiece& piece : text.block.pieces) piece.look.highlight = shade.color;
            shade = {};
        }
        shades.push_back(shade);
        firstLines.push_back(next);
        areCentered.push_back(shades.back().IsThere() && IsCentered(shades.back(), own));
        next += count;
    }
    for (size_t first = 0, end = 0; first < texts.size(); first = end) {
        double textLeft = HUGE_VAL;
        for (end = first; end < texts.size() && shades[first].IsLike(shades[end]); ++end)
            textLeft = std::min(textLeft, shades[end].textLeft);
        end = std::max(end, first + 1);
        if (!shades[first].IsThere()) continue;
        if (end - first == 1 && texts[first].lines == 1)
            SetAtEndOfFrame(texts[first].block, shades[first], lines[firstLines[first]], column);
        const int64_t frameColor = ColorOfFrame(sheet, shades[first].box);
        for (size_t i = first; i < end; ++i) {
            texts[i].block.color = shades[i].color;
            texts[i].block.frame = shades[i].frame;
            if (shades[i].frame > 0) texts[i].block.frameColor = frameColor;
            SetSides(texts[i].block, shades[i], textLeft, texts[i].lines == 1, areCentered[i], column);
            if (shades[i].frame > 0 && texts[i].lines == 1 && texts[i].block.align == Align::Start)
                WidenForLine(texts[i].block, lines[firstLines[i]], column);
        }
    }
}

}  // namespace tavro
