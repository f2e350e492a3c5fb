#include "engine/content/reading/page_words.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "engine/content/finding/text_selection.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

constexpr double kThickestRule = 3;  // points

bool IsBetweenWords(const TextFlow& flow, size_t unit) {
    return flow.places[unit].run < 0 || IsBlank(flow.text[unit]);
}

size_t EndOfDots(std::u16string_view text, size_t from) {
    while (from < text.size() && IsDot(text[from])) ++from;
    return from;
}

// An index, an exponent or the mark of a footnote: smaller than what it stands behind, and higher or lower. Or the text
// that goes on behind one.
bool IsRaised(const TextRun& before, const TextRun& run) {
    constexpr double kSmaller = 0.87, kOffset = 0.12;
    const auto [least, most] = std::minmax(before.size, run.size);
    if (least > kSmaller * most || before.scale <= 0) return false;
    const double x = run.X() - before.X(), y = run.Y() - before.Y();
    return std::abs(before.toPage.a * y - before.toPage.b * x) / before.scale > kOffset * most;
}

// Whether a run stands in front of another, as a sign that the font lacks: it may be drawn after the digits behind it.
bool StandsBefore(const TextRun& run, const TextRun& other) {
    if (other.scale <= 0) return false;
    const double x = run.X() - other.X(), y = run.Y() - other.Y();
    return (other.toPage.a * x + other.toPage.b * y) / other.scale + run.advance * run.scale / 2 < 0;
}

// Whether a cell cuts off the last letter of a run, and what follows stands in the next one. Other clips are as wide as
// the ink of a letter, or a hair narrower.
bool IsCutOffBefore(const TextRun& run, const TextRun& next) {
    constexpr double kHair = 0.1, kMiddle = 0.25;  // of the letters' size
    if (!run.clip || run.clip == next.clip || run.text.empty() || next.text.empty()) return false;
    const auto shows = [](const Rect* clip, const TextRun& text, double along) {
        return !clip || clip->Contains(text.At(along, kMiddle * text.fontSize));
    };
    const CharExtent letter = CharOffsetInRun(run, run.text.size() - 1);
    const double hair = kHair * run.fontSize;
    return shows(run.clip, run, letter.start - hair) && !shows(run.clip, run, letter.end - hair) &&
           !shows(run.clip, next, hair) && shows(next.clip, next, hair);
}

// Where the word that begins at a unit ends: at a blank, on another line, at a leader, or at a raised mark.
size_t EndOfWord(const PageText& page, const TextFlow& flow, size_t from, const TextObjects* objects) {
    constexpr size_t kLeastLeader = 4;
    constexpr char16_t kNegation = 0x0338;  // the stroke of "≠", which may begin a hair further left than its sign
    const TextRun& first = page.Run(flow.places[from].run);
    const size_t dots = EndOfDots(flow.text, from);
    if (dots - from >= kLeastLeader) return dots;
    // What the word was set in front of; the text goes on behind that.
    const int32_t before = from > 0 && !page.hasRightToLeft ? flow.places[from - 1].run : -1;
    const TextRun* const passed = before >= 0 && StandsBefore(first, page.Run(before)) ? &page.Run(before) : nullptr;
    size_t end = from + 1;
    for (int32_t last = flow.places[from].run; end < flow.text.size() && !IsBetweenWords(flow, end); ++end) {
        const int32_t next = flow.places[end].run;
        if (next != last) {
            const TextRun &run = page.Run(next), &previous = page.Run(last);
            if (!ShareBaseline(first, run) || IsRaised(previous, run) || run.hang != previous.hang) break;
            if (objects && objects->CellOf(next) != objects->CellOf(last)) break;
            if (!page.hasRightToLeft && flow.text[end] != kNegation && StandsBefore(run, previous)) break;
            if (passed && !StandsBefore(run, *passed)) break;
            if (IsCutOffBefore(previous, run)) break;
            last = next;
        }
        if (EndOfDots(flow.text, end) - end < kLeastLeader) continue;
        // A full stop is drawn with its text, and the leader by itself.
        const auto operatorOf = [&](size_t unit) { return page.Run(flow.places[unit].run).OpSeq; };
        if (operatorOf(end) == operatorOf(end - 1) && operatorOf(end) != operatorOf(end + 1)) ++end;
        break;
    }
    return end;
}

// How far apart the letters of a word are drawn, where it is spaced out. Each may be a text of its own, and some pairs
// stand closer.
double LetterSpacingOf(const PageText& page, const TextFlow& flow, size_t from, size_t end) {
    constexpr double kLeast = 0.08, kSame = 0.02;  // of the letters' size
    std::vector<double> gaps;
    for (size_t i = from; i + 1 < end; ++i) {
        const TextPlace &place = flow.places[i], &next = flow.places[i + 1];
        if (place.run < 0 || next.run < 0) return 0;
        const TextRun &run = page.Run(place.run), &nextRun = page.Run(next.run);
        if (run.scale <= 0) return 0;
        const Point after = run.At(CharOffsetInRun(run, static_cast<size_t>(place.unit)).end, 0),
                    start = nextRun.At(CharOffsetInRun(nextRun, static_cast<size_t>(next.unit)).start, 0);
        gaps.push_back((run.toPage.a * (start.x - after.x) + run.toPage.b * (start.y - after.y)) / run.scale);
    }
    if (gaps.empty()) return 0;
    const double size = page.Run(flow.places[from].run).size;
    const auto middle = gaps.begin() + std::ssize(gaps) / 2;
    std::ranges::nth_element(gaps, middle);
    const double spacing = *middle;
    const auto same = std::ranges::count_if(gaps, [&](double gap) { return std::abs(gap - spacing) < kSame * size; });
    return spacing > kLeast * size && 2 * same > std::ssize(gaps) ? spacing : 0;
}

PageWord WordOf(const PageText& page, const TextFlow& flow, size_t from, size_t end) {
    PageWord word{.text = std::u16string_view(flow.text).substr(from, end - from), .place = from};
    size_t before = from;
    for (; before > 0 && flow.text[before - 1] != u'\n' && IsBetweenWords(flow, before - 1); --before) {
        const TextPlace& place = flow.places[before - 1];
        if (place.run < 0) continue;
        const TextRun& run = page.Run(place.run);
        const CharExtent extent = CharOffsetInRun(run, static_cast<size_t>(place.unit));
        word.blankWidth += std::abs(extent.end - extent.start) * run.scale;
        ++word.blanks;
    }
    word.letterSpacing = LetterSpacingOf(page, flow, from, end);
    // Spaced out, each blank is wider, and there is room in front of the first one as well.
    if (word.blanks > 0) word.blankWidth += (word.blanks + 1) * word.letterSpacing;
    word.followsBlank = before < from && before > 0 && flow.text[before - 1] != u'\n';
    const int32_t last = from > 0 ? flow.places[from - 1].run : -1;
    word.opensCell = last >= 0 && IsCutOffBefore(page.Run(last), page.Run(flow.places[from].run));
    word.isInvisible = page.Run(flow.places[from].run).isInvisible;
    Point direction;
    double least = HUGE_VAL, most = -HUGE_VAL;
    for (const RunPart& part : RunPartsOf(std::span(flow.places).subspan(from, end - from))) {
        const TextRun& run = page.Run(part.run);
        if (word.size == 0 && run.scale > 0) direction = {run.toPage.a / run.scale, run.toPage.b / run.scale};
        word.size = std::max<double>(word.size, run.size);
        // Signs on a letter stand off the line.
        if (word.size > 0 && std::ranges::all_of(run.text, base::IsMark)) continue;
        const Rect box = BoxOf(run, part);
        for (const Point point : {run.At(box.x0, -run.hang), run.At(box.x1, -run.hang)}) {
            const double along = direction.x * point.x + direction.y * point.y;
            if (along < least) word.start = point;
            if (along > most) word.end = point;
            least = std::min(least, along);
            most = std::max(most, along);
        }
    }
    return word;
}

// Some files say nothing about the code of their blank, or that it is no character. Nor do they about the level stroke
// that stretches Arabic words in justified lines.
class BlankGlyphs {
  public:
    bool Has(const TextRun& run, size_t glyph) {
        const std::string_view code =
            run.raw.substr(run.glyphs[glyph].byte, run.ByteEnd(glyph) - run.glyphs[glyph].byte);
        const auto [place, isNew] = known_.try_emplace(std::pair(run.font, code));
        if (!isNew) return place->second;
        std::vector<TextCode> codes;
        run.font->face->Decode(code, codes);
        base::GlyphOutline outline;
        return place->second =
                   codes.size() == 1 && run.font->face->Outline(codes[0], outline) && IsBlankOrStroke(outline);
    }

  private:
    static bool IsBlankOrStroke(const base::GlyphOutline& outline) {
        constexpr double kFlat = 0.5;  // of its length
        Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        for (size_t i = 0; i + 1 < outline.points.size(); i += 2) {
            const double x = outline.points[i], y = outline.points[i + 1];
            box = {std::min(box.x0, x), std::min(box.y0, y), std::max(box.x1, x), std::max(box.y1, y)};
        }
        return outline.verbs.empty() || box.Height() < kFlat * box.Width();
    }

    std::map<std::pair<const RunFont*, std::string_view>, bool> known_;
};

// Codes that only the font can draw.
bool IsReadable(char16_t unit) {
    const bool isPrivate = unit >= 0xE000 && unit <= 0xF8FF;
    // Some producers write tabs for blanks.
    return (unit >= u' ' || unit == u'\t' || unit == u'\n' || unit == u'\r') && unit != 0xFFFD && !isPrivate;
}

}  // namespace

void ForEachWord(const PageText& page, const TextFlow& flow, const std::function<void(const PageWord&)>& take,
                 const TextObjects* objects) {
    for (size_t from = 0, end = 0; from < flow.text.size(); from = end) {
        end = from + 1;
        if (IsBetweenWords(flow, from)) continue;
        end = EndOfWord(page, flow, from, objects);
        PageWord word = WordOf(page, flow, from, end);
        if (objects) word.cell = objects->CellOf(flow.places[from].run);
        take(word);
    }
}

GlyphCount CountGlyphs(const PageText& page, const std::vector<int32_t>& runs) {
    GlyphCount count;
    BlankGlyphs blanks;
    for (const int32_t index : runs) {
        const TextRun& run = page.Run(index);
        // What an /ActualText stands for is told once, not glyph by glyph.
        const bool isSpelled = run.actualText < 0 || !page.actualTexts[static_cast<size_t>(run.actualText)].differs;
        for (size_t i = 0; i < run.glyphs.size(); ++i) {
            const std::u16string_view text = run.text.substr(run.glyphs[i].unit, run.UnitEnd(i) - run.glyphs[i].unit);
            if (!text.empty() && IsReadable(text[0]) && IsBlank(text[0])) continue;
            if (text.empty() && blanks.Has(run, i)) continue;
            ++count.all;
            if (text.empty() ? isSpelled : !IsReadable(text[0])) ++count.unreadable;
        }
    }
    return count;
}

void GraphicsFinder::AddRule(Point from, Point to) {
    constexpr size_t kMost = 100'000;
    const double x = std::abs(to.x - from.x), y = std::abs(to.y - from.y);
    if (std::min(x, y) <= kThickestRule / 10 && std::max(x, y) > kThickestRule && rules_.size() < kMost)
        rules_.push_back({from.x, from.y, to.x, to.y});
}

void GraphicsFinder::AddLine(Point to) {
    AddRule(at_, to);
    if (std::min(std::abs(to.x - at_.x), std::abs(to.y - at_.y)) > kThickestRule / 10) hasSlope_ = true;
    at_ = to;
}

void GraphicsFinder::Operation(const PsrOp& op, const TextGState& state, const Matrix&, std::span<const TextRun>) {
    using enum PsrOperator;
    const auto point = [&](int index) {
        return state.ctm.Apply(Point{OperandNumberOr(op, index, 0), OperandNumberOr(op, index + 1, 0)});
    };
    switch (op.op) {
        case InlineImage:
        case Shading:
            found_ = true;
            break;
        case MoveTo:
            start_ = at_ = point(0);
            break;
        case LineTo:
            AddLine(point(0));
            break;
        case ClosePath:
            AddLine(start_);
            break;
        case CurveTo:
        case CurveToV:
        case CurveToY:
            hasSlope_ = true;
            break;
        case Rectangle: {
            const double x = OperandNumberOr(op, 0, 0), y = OperandNumberOr(op, 1, 0);
            const Rect box = state.ctm.Apply(Rect{x, y, x + OperandNumberOr(op, 2, 0), y + OperandNumberOr(op, 3, 0)});
            if (std::min(box.Width(), box.Height()) > kThickestRule) hasArea_ = true;
            for (const double side : {box.x0, box.x1}) AddRule({side, box.y0}, {side, box.y1});
            for (const double side : {box.y0, box.y1}) AddRule({box.x0, side}, {box.x1, side});
            break;
        }
        default:
            if (op.op < Stroke || op.op > EndPath) break;
            const bool isFilled = op.op != Stroke && op.op != CloseStroke;
            if (op.op != EndPath && (hasSlope_ || (isFilled && hasArea_))) found_ = true;
            if (op.op == EndPath) rules_.resize(painted_);
            painted_ = rules_.size();
            hasSlope_ = hasArea_ = false;
    }
}

}  // namespace tavro
