/*
 * Picks the runs that can be seen on a page, sorts them and joins them into text with spaces and
 * line breaks. ReadableRuns and InReadingOrder work on indices into page.runs. FlowText takes such
 * indices in the order given, and its FlowBuilder starts a new line where BreakBetween reports
 * one, then writes each line in the direction in which it reads. Units and their places are added
 * together, so the two lists stay equally long.
 */
#include "engine/content/text_layout.h"

#include <algorithm>
#include <cmath>

namespace tavro {

namespace {

// Parts of the font size
constexpr double kLineTolerance = 0.5;  // how far a baseline may be off
constexpr double kSpaceGap = 0.125;
constexpr double kOverlap = 1;  // how far a run may begin before the end of the last one

bool IsSpace(char16_t unit) {
    return unit == u' ' || unit == u'\u00A0' || unit == u'\t';
}
bool IsLatinLetter(char16_t unit) {
    // Setting this bit turns a capital into its small letter, so one range covers both. Accented
    // letters are not in it.
    return (unit | 0x20) >= u'a' && (unit | 0x20) <= u'z';
}
bool HasRightToLeft(std::u16string_view text) {
    return std::any_of(text.begin(), text.end(), IsRightToLeft);
}

bool IsRepeated(const TextRun& run, const TextRun& before) {
    // Text is often drawn twice with a small shift to look bold. At size 10 a copy up to 1.5 away
    // in x and in y is a repeat.
    const double tolerance = 0.15 * run.Size();
    return run.text == before.text && std::abs(run.X() - before.X()) <= tolerance &&
           std::abs(run.Y() - before.Y()) <= tolerance;
}

// Puts the runs of one line after another into a flow.
class FlowBuilder {
  public:
    explicit FlowBuilder(const PageText& page) : page_(page) {}

    TextFlow Build(std::span<const int32_t> runs) {
        for (size_t i = 0; i < runs.size();) {
            size_t end = i + 1;
            while (end < runs.size() && BreakBetween(Run(runs[end - 1]), Run(runs[end])) != TextBreak::Line) ++end;
            if (i > 0) Add(u'\n', {});
            const auto line = runs.subspan(i, end - i);
            if (page_.hasRightToLeft && ReadsRightToLeft(line)) {
                AddRightToLeft(line);
            } else {
                AddLine(line);
            }
            i = end;
        }
        // The flow is moved out, so a builder serves for one call.
        return std::move(flow_);
    }

  private:
    const TextRun& Run(int32_t index) const { return page_.runs[static_cast<size_t>(index)]; }

    void Add(char16_t unit, TextPlace place) {
        flow_.text += unit;
        flow_.places.push_back(place);
    }
    void AddSpaceBefore(char16_t next) {
        if (!IsSpace(next) && !flow_.text.empty() && !IsSpace(flow_.text.back()) && flow_.text.back() != u'\n') {
            Add(u' ', {});
        }
    }

    void AddLine(std::span<const int32_t> line) {
        for (size_t i = 0; i < line.size(); ++i) {
            const TextRun& run = Run(line[i]);
            // The call of front needs a run with text. ReadableRuns leaves out the empty ones.
            if (i > 0 && BreakBetween(Run(line[i - 1]), run) == TextBreak::Space) AddSpaceBefore(run.text.front());
            for (size_t unit = 0; unit < run.text.size(); ++unit) {
                Add(run.text[unit], {line[i], static_cast<int32_t>(unit)});
            }
        }
    }

    bool ReadsRightToLeft(std::span<const int32_t> line) const {
        // Digits, blanks and punctuation do not count, and a tie reads from left to right.
        int balance = 0;
        for (int32_t index : line) {
            for (char16_t unit : Run(index).text) balance += IsRightToLeft(unit) ? 1 : IsLatinLetter(unit) ? -1 : 0;
        }
        return balance > 0;
    }

    // The text of one code: the letters of a ligature keep their order whichever way the line reads.
    struct Piece {
        double start, end;  // along the line
        int32_t run, unit, count;
        bool leftToRight;
    };

    std::vector<Piece> Pieces(std::span<const int32_t> line) const {
        std::vector<Piece> pieces;
        // All pieces are measured in the space of the first run, so that they lie on one axis even
        // if the line is turned on the page.
        const Matrix fromPage = Run(line[0]).toPage.Inverted();
        for (int32_t index : line) {
            const TextRun& run = Run(index);
            const std::vector<CodePlace> codes = CodesOf(run);
            for (size_t i = 0; i + 1 < codes.size(); ++i) {
                const size_t unit = codes[i].unit, next = codes[i + 1].unit;
                if (next == unit) continue;
                const double start = fromPage.Apply(run.At(run.offsets[unit], 0)).x;
                const double end = fromPage.Apply(run.At(run.offsets[next], 0)).x;
                const char16_t first = run.text[unit];
                pieces.push_back({start, end, index, static_cast<int32_t>(unit), static_cast<int32_t>(next - unit),
                                  IsLatinLetter(first) || (first >= u'0' && first <= u'9')});
            }
        }
        return pieces;
    }

    void AddRightToLeft(std::span<const int32_t> line) {
        std::vector<Piece> pieces = Pieces(line);
        // The rightmost piece comes first, by its middle: start plus end is twice that.
        std::stable_sort(pieces.begin(), pieces.end(),
                         [](const Piece& a, const Piece& b) { return a.start + a.end > b.start + b.end; });
        // Numbers and Latin words in such a line go from left to right, with what stands between their parts.
        for (size_t i = 0; i < pieces.size(); ++i) {
            if (!pieces[i].leftToRight) continue;
            size_t last = i;
            for (size_t k = i + 1; k < pieces.size(); ++k) {
                if (pieces[k].leftToRight) {
                    last = k;
                } else if (IsRightToLeft(Run(pieces[k].run).text[static_cast<size_t>(pieces[k].unit)])) {
                    break;
                }
            }
            // The sort has laid 12.5 down as 5, point, 2, 1, and turning the stretch around
            // restores it. The stretch ends at the last digit or Latin letter before a
            // right-to-left one, so a full stop behind the number stays outside.
            std::reverse(pieces.begin() + static_cast<ptrdiff_t>(i), pieces.begin() + static_cast<ptrdiff_t>(last) + 1);
            i = last;
        }
        for (size_t i = 0; i < pieces.size(); ++i) {
            const Piece& piece = pieces[i];
            const TextRun& run = Run(piece.run);
            if (i > 0) {
                // The last piece may stand on either side, and the difference for the wrong side
                // is negative. From a piece at 30 to 40 to one at 10 to 20 they are 10 and -30, so
                // the gap is 10.
                const double gap = std::max(pieces[i - 1].start - piece.end, piece.start - pieces[i - 1].end);
                if (gap > kSpaceGap * run.fontSize) AddSpaceBefore(run.text[static_cast<size_t>(piece.unit)]);
            }
            for (int32_t k = piece.unit; k < piece.unit + piece.count; ++k) {
                Add(run.text[static_cast<size_t>(k)], {piece.run, k});
            }
        }
    }

    const PageText& page_;
    TextFlow flow_;
};

}  // namespace

TextBreak BreakBetween(const TextRun& before, const TextRun& run) {
    const Matrix &a = before.toPage, &b = run.toPage;
    const double lengthA = std::hypot(a.a, a.b), lengthB = std::hypot(b.a, b.b);
    // Written this way, the test also catches a length that is not a number.
    if (!(lengthA > 0 && lengthB > 0)) return TextBreak::Line;
    const double cosine = a.a / lengthA, sine = a.b / lengthA;
    // The cosine of the angle between the two directions: more than about 26 degrees apart is a
    // new line.
    if ((cosine * b.a + sine * b.b) / lengthB < 0.9) return TextBreak::Line;

    const double size = std::max(before.Size(), run.Size());
    const Point end = before.End();
    const double dx = run.X() - end.x, dy = run.Y() - end.y;
    // This is how far the run starts from the last baseline. At size 12 a raised figure up to 6
    // away stays in the line.
    if (std::abs(dy * cosine - dx * sine) > kLineTolerance * size) return TextBreak::Line;
    double gap = dx * cosine + dy * sine;
    if (gap < -kOverlap * size) {
        if (!HasRightToLeft(before.text) && !HasRightToLeft(run.text)) return TextBreak::Line;
        // Drawn in the order in which it is read: the next run ends where the last one begins.
        gap = -gap - lengthA * before.advance - lengthB * run.advance;
        if (gap < -kOverlap * size) return TextBreak::Line;
    }
    return gap > kSpaceGap * size ? TextBreak::Space : TextBreak::None;
}

std::vector<int32_t> ReadableRuns(const PageText& page) {
    constexpr size_t kRepeatsWithin = 4;
    std::vector<int32_t> runs;
    runs.reserve(page.runs.size());
    for (size_t index = 0; index < page.runs.size(); ++index) {
        const TextRun& run = page.runs[index];
        if (run.text.empty()) continue;
        // A line at half the font size above the baseline stands for the run. It has no height in
        // level text, so only a negative measure below means that it is out of sight.
        const Point start = run.At(0, run.fontSize / 2), end = run.At(run.advance, run.fontSize / 2);
        const Rect seen = Rect{start.x, start.y, end.x, end.y}.Normalised().Intersected(page.visibleBox);
        if (seen.Width() < 0 || seen.Height() < 0) continue;
        const bool isBlank = std::all_of(run.text.begin(), run.text.end(), IsSpace);
        const auto last = runs.end() - static_cast<ptrdiff_t>(std::min(kRepeatsWithin, runs.size()));
        const auto repeats = [&](int32_t i) { return IsRepeated(run, page.runs[static_cast<size_t>(i)]); };
        // Blank runs are kept even when repeated. Others are compared with the last four kept runs
        // only, so a copy drawn later than that stays in.
        if (isBlank || std::none_of(last, runs.end(), repeats)) runs.push_back(static_cast<int32_t>(index));
    }
    return runs;
}

std::vector<int32_t> ReadableRunsIn(const PageText& page, const Rect& area) {
    std::vector<int32_t> runs = ReadableRuns(page);
    std::erase_if(runs, [&](int32_t i) {
        const TextRun& run = page.runs[static_cast<size_t>(i)];
        // The start of a run alone decides, and the run then counts with all of its text.
        return !area.Contains({run.X(), run.Y()});
    });
    return runs;
}

std::vector<int32_t> InReadingOrder(const PageText& page, std::vector<int32_t> runs) {
    const auto run = [&](int32_t i) -> const TextRun& { return page.runs[static_cast<size_t>(i)]; };
    double largest = 0;
    for (int32_t i : runs) largest = std::max(largest, run(i).Size());
    // Half of the largest font size, or 6 if no run has a size.
    const double tolerance = kLineTolerance * (largest > 0 ? largest : 12);

    // A comparison with a tolerance would not be a consistent order for a sort. So the runs are
    // sorted strictly from top to bottom first and then cut into lines.
    std::stable_sort(runs.begin(), runs.end(), [&](int32_t a, int32_t b) { return run(a).Y() > run(b).Y(); });
    for (auto line = runs.begin(); line != runs.end();) {
        const double top = run(*line).Y();
        // Measured from the top run of the line, not from the run before, so that small steps
        // cannot add up: with a tolerance of 6, runs at 700, 695 and 693 make two lines.
        const auto end = std::find_if(line, runs.end(), [&](int32_t i) { return top - run(i).Y() > tolerance; });
        std::stable_sort(line, end, [&](int32_t a, int32_t b) { return run(a).X() < run(b).X(); });
        line = end;
    }
    return runs;
}

TextFlow FlowText(const PageText& page, std::span<const int32_t> runs) {
    return FlowBuilder(page).Build(runs);
}

}  // namespace tavro
