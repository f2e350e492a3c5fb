#include "engine/content/reading/text_layout.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/content/reading/amounts.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/text_line.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

// Parts of the size of the letters
constexpr double kOverlap = 1;  // how far a run may begin before the last glyph of the one before
constexpr double kRepeatTolerance = 0.15;
constexpr double kTouching = 0.2;  // between digits and their sign

// The way in which a run is written on the page, with a length of 1.
Point DirectionOf(const TextRun& run) {
    return run.scale > 0 ? Point{run.toPage.a / run.scale, run.toPage.b / run.scale} : Point{1, 0};
}
double Along(Point direction, const TextRun& run) {
    return direction.x * run.X() + direction.y * run.Y();
}
double Across(Point direction, const TextRun& run) {
    const Point line = run.hang == 0 ? Point{run.X(), run.Y()} : run.At(0, -run.hang);
    return direction.x * line.y - direction.y * line.x;
}

// Whether two runs stand for one text that says itself where its blanks are.
bool ShareActualText(const PageText& page, const TextRun& one, const TextRun& other) {
    return one.actualText >= 0 && one.actualText == other.actualText &&
           page.actualTexts[static_cast<size_t>(one.actualText)].differs;
}

// A large first letter reaches down several lines, and its word goes on beside its top.
bool IsInitialOf(const TextRun& initial, const TextRun& run) {
    const Point direction = DirectionOf(initial);
    const double above = Across(direction, run) - Across(direction, initial);
    const double gap = Along(direction, run) - Along(direction, initial) - initial.advance * initial.scale;
    return initial.text.size() == 1 && base::IsLetterOrDigit(initial.text[0]) && initial.size > 2 * run.size &&
           above > 0 && above < initial.size && std::abs(gap) < run.size;
}

// Puts large first letters in front of their paragraph: some programs draw them behind it.
void PutInitialsFirst(const PageText& page, std::vector<int32_t>& runs) {
    constexpr double kCapital = 0.65;              // of its size; both reach up to one height
    constexpr ptrdiff_t kLongestParagraph = 4000;  // runs, each of which may be but a letter
    int tries = 100;                               // a page has but a few, even where many letters are larger
    for (auto i = runs.begin(); i != runs.end() && tries > 0; ++i) {
        const TextRun& initial = page.Run(*i);
        const auto begins = [&](int32_t index) {
            const TextRun& run = page.Run(index);
            const double above = Across(DirectionOf(initial), run) - Across(DirectionOf(initial), initial);
            return IsInitialOf(initial, run) && std::abs(above - kCapital * (initial.size - run.size)) < run.size / 2;
        };
        if (initial.text.size() != 1 || i == runs.begin() || initial.size < 2 * page.Run(i[-1]).size) continue;
        if (i + 1 != runs.end() && begins(i[1])) continue;
        --tries;
        const auto first = std::find_if(i - std::min(i - runs.begin(), kLongestParagraph), i, begins);
        if (first != i) std::rotate(first, i, i + 1);
    }
}

// Letters as large as those of a watermark share a baseline with several lines.
bool IsDrawnAcross(const TextRun& one, const TextRun& other) {
    constexpr float kMuchLarger = 4;
    const auto [small, large] = std::minmax(one.size, other.size);
    return large > kMuchLarger * small && !ShareBaseline(one, other, kLineTolerance * small / large);
}

// What comments and watermarks say is no part of the page's own lines.
bool AreOfOneText(const TextRun& one, const TextRun& other) {
    return (one.annotation == 0) == (other.annotation == 0) && one.isWatermark == other.isWatermark;
}

bool FollowsOnLine(const PageText& page, const TextRun& before, const TextRun& run) {
    if (!AreOfOneText(before, run)) return false;
    if (!ShareBaseline(before, run) || IsDrawnAcross(before, run) || IsBelow(before, run))
        return IsInitialOf(before, run);
    if (page.hasRightToLeft) return true;  // its pieces may be drawn in any order
    const Point direction = DirectionOf(before);
    const double lastGlyph = Along(direction, before) + before.glyphs.back().start * before.scale;
    return Along(direction, run) >= lastGlyph - kOverlap * std::max(before.size, run.size);
}

// Many producers write Chinese and Japanese downwards by placing each character of a horizontal font.
bool FollowsInColumn(const TextRun& before, const TextRun& run) {
    constexpr double kFarthest = 2.5;
    const auto isCharacter = [](const TextRun& one) { return one.text.size() == 1 && IsIdeographic(one.text[0]); };
    const auto isBelow = [&](Point direction) {
        const double down = Across(direction, before) - Across(direction, run);
        return down > 0 && down < kFarthest * run.size &&
               std::abs(Along(direction, run) - Along(direction, before)) < kLineTolerance * run.size;
    };
    // Dashes and brackets lie on their side there.
    return isCharacter(before) && isCharacter(run) && (isBelow(DirectionOf(before)) || isBelow(DirectionOf(run)));
}

// The runs that were seen, by their text and where they stand.
class SeenRuns {
  public:
    explicit SeenRuns(const PageText& page)
        : page_(page), last_(std::bit_ceil(page.runs.size() * 2), -1), earlier_(page.runs.size(), -1) {}

    // The run that this one repeats; -1 when it is new.
    int32_t Add(int32_t index) {
        const TextRun& run = page_.Run(index);
        const double reach = std::min(kRepeatTolerance * run.size, kCell / 2);
        for (int64_t x = Cell(run.X() - reach); x <= Cell(run.X() + reach); ++x) {
            for (int64_t y = Cell(run.Y() - reach); y <= Cell(run.Y() + reach); ++y) {
                int32_t other = Slot(run, x, y);
                for (int tries = 0; other >= 0 && tries < kMaxTries; ++tries) {
                    if (IsRepeated(run, page_.Run(other))) return other;
                    other = earlier_[static_cast<size_t>(other)];
                }
            }
        }
        earlier_[static_cast<size_t>(index)] = std::exchange(Slot(run, Cell(run.X()), Cell(run.Y())), index);
        return -1;
    }

  private:
    static constexpr double kCell = 32;
    static constexpr int kMaxTries = 16;

    static int64_t Cell(double position) { return static_cast<int64_t>(std::floor(position / kCell)); }
    int32_t& Slot(const TextRun& run, int64_t x, int64_t y) {
        const uint64_t key = (static_cast<uint64_t>(x) * 8191 + static_cast<uint64_t>(y)) * 65599 + run.text.front();
        return last_[(key * 0x9E3779B97F4A7C15 >> 32) & (last_.size() - 1)];
    }

    const PageText& page_;
    std::vector<int32_t> last_, earlier_;
};

// A stretch of a run, at half the height of its letters.
Rect PlaceOf(const TextRun& run, double from, double to) {
    const double middle = run.font->face->IsVertical() ? 0 : run.fontSize * run.font->em / 2;
    const Point start = run.At(from, middle), end = run.At(to, middle);
    return Rect{start.x, start.y, end.x, end.y}.Normalised();
}

bool IsOnPage(const PageText& page, const Rect& place) {
    const Rect seen = place.Intersected(page.visibleBox);
    return seen.Width() >= 0 && seen.Height() >= 0;
}

// Whether a clip leaves no more than the feet or the heads of the letters. Printers that work in bands draw a line that
// lies across two of them once for each.
bool IsCutOff(const TextRun& run) {
    constexpr double kMiddle = 0.3;  // of letters, in their size
    if (!run.clip) return false;
    const double middle = kMiddle * run.fontSize * run.font->em;
    const Point start = run.At(0, middle), end = run.At(run.advance, middle);
    const Rect seen = Rect{start.x, start.y, end.x, end.y}.Normalised().Intersected(*run.clip);
    return seen.Width() < 0 || seen.Height() < 0;
}

class FlowBuilder {
  public:
    FlowBuilder(const PageText& page, bool keepsOrder) : page_(page), keepsOrder_(keepsOrder) {}

    TextFlow Build(std::span<const int32_t> runs) {
        size_t units = 0;
        for (int32_t index : runs) units += page_.Run(index).text.size() + 1;
        flow_.text.reserve(units);
        flow_.places.reserve(units);
        if (page_.hasRightToLeft) readsLeft_ = UsualOrder(runs);
        const TextRun* before = nullptr;
        for (size_t i = 0; i < runs.size(); ++i) {
            const int32_t index = runs[i];
            const TextRun& run = page_.Run(index);
            if (run.text.empty() && before && !ShareBaseline(*before, run)) continue;
            // Amounts of spreadsheets may be drawn before the blanks in front of them.
            if (before && ShareBaseline(*before, run) && std::ranges::all_of(run.text, IsBlank) &&
                !FollowsOnLine(page_, *before, run))
                continue;
            const bool isJoined = before && ShareActualText(page_, *before, run);
            if (before && !isJoined && PutSignInPlace(*before, runs.subspan(i))) continue;
            if (!before || !FollowsOnLine(page_, *before, run)) {
                if (const size_t count = before && !isJoined ? StandsBeforeLine(*before, runs.subspan(i)) : 0) {
                    PutFirst(runs.subspan(i, count));
                    i += count - 1;
                    continue;
                }
                EndLine();
                const bool goesOn = isJoined || (before && FollowsInColumn(*before, run));
                if (!goesOn && !flow_.text.empty() && flow_.text.back() != u'\n') Add(u'\n', {});
                direction_ = DirectionOf(run);
            }
            AppendRunToLine(index, isJoined);
            before = &run;
        }
        EndLine();
        return std::move(flow_);
    }

  private:
    void Add(char16_t unit, TextPlace place) {
        flow_.text += unit;
        flow_.places.push_back(place);
    }

    // Where what begins at `x` stands among the first pieces of the line.
    TextLine::iterator PlaceInLine(size_t pieces, double x) {
        const auto end = line_.begin() + static_cast<ptrdiff_t>(pieces);
        return std::find_if(line_.begin(), end, [&](const LinePiece& piece) { return piece.start > x; });
    }

    // Whether a run is a sign beside digits of the line, or in the room that they leave.
    bool IsSignOfDigits(const TextRun& run) {
        const double start = Along(direction_, run);
        const auto next = PlaceInLine(line_.size(), start);
        if (next == line_.end()) return false;
        const auto touchesDigits = [&](double gap, auto piece, auto end) {
            // Another sign and a blank may stand between them.
            for (int i = 0; i < 2 && piece != end && !base::IsDigit(piece->first); ++i) {
                if (!IsBlank(piece->first) && !AreSignsOfNumber({&piece->first, 1})) return false;
                ++piece;
            }
            return std::abs(gap) < kTouching * run.size && piece != end && base::IsDigit(piece->first);
        };
        const auto last = std::make_reverse_iterator(next);
        const double room = last == line_.rend() ? 0 : start - last->end;
        const double rest = next->start - start - run.glyphs[0].end * run.scale;
        return std::min({room, rest, room + rest}) > -kTouching * run.size &&  // else it lies over them
               (touchesDigits(rest, next, line_.end()) ||
                touchesDigits(next->start - start - run.advance * run.scale, next, line_.end()) ||
                touchesDigits(room, last, line_.rend()));
    }

    // The signs that a font lacks are drawn behind the digits that they belong to: "-₹5.00".
    bool PutSignInPlace(const TextRun& before, std::span<const int32_t> runs) {
        constexpr double kSameLine = 0.05;                   // of the size of letters
        constexpr size_t kLongest = 5, kLongestLine = 2000;  // each sign is looked for in all of it
        const TextRun& run = page_.Run(runs[0]);
        if (page_.hasRightToLeft || run.text.size() > kLongest || run.size != before.size ||
            line_.size() > kLongestLine || !AreOfOneText(before, run))
            return false;
        const auto isNext = [&](const TextRun& next) {
            const double gap = Along(direction_, next) - Along(direction_, run) - run.advance * run.scale;
            return ShareBaseline(run, next) && std::abs(gap) < kTouching * run.size;
        };
        if (!ShareBaseline(before, run, kSameLine) || !(AreSignsOfNumber(run.text) || IsDecimalPoint(run.text)) ||
            run.text.find_first_not_of(u"()") == run.text.npos || (runs.size() > 1 && isNext(page_.Run(runs[1]))) ||
            !IsSignOfDigits(run))
            return false;
        const size_t drawn = line_.size();
        AppendRunToLine(runs[0], false);
        for (size_t i = drawn; i < line_.size(); ++i) {
            const auto sign = line_.begin() + static_cast<ptrdiff_t>(i);
            std::rotate(PlaceInLine(i, sign->start), sign, sign + 1);
        }
        return true;
    }

    // How many runs one operator shows just in front of the line; 0 when they end elsewhere. Some programs write the
    // label that begins a line behind it.
    size_t StandsBeforeLine(const TextRun& before, std::span<const int32_t> runs) const {
        constexpr double kSameLine = 0.05;  // of the size of letters
        const TextRun& run = page_.Run(runs[0]);
        if (keepsOrder_ || page_.hasRightToLeft || line_.empty() || !AreOfOneText(before, run) ||
            !ShareBaseline(before, run, kSameLine))
            return 0;
        const auto isOther = [&](int32_t index) {
            const TextRun& next = page_.Run(index);
            return next.OpSeq != run.OpSeq || !ShareBaseline(run, next, kSameLine);
        };
        const auto count = static_cast<size_t>(std::ranges::find_if(runs, isOther) - runs.begin());
        const TextRun& last = page_.Run(runs[count - 1]);
        const double gap = line_.front().start - Along(direction_, last) - last.advance * last.scale;
        return std::abs(gap) < kTouching * run.size ? count : 0;
    }

    void PutFirst(std::span<const int32_t> runs) {
        const auto drawn = std::ssize(line_);
        for (const int32_t run : runs) AppendRunToLine(run, false);
        std::rotate(line_.begin(), line_.begin() + drawn, line_.end());
    }

    void AppendRunToLine(int32_t index, bool isJoined) {
        const TextRun& run = page_.Run(index);
        const double origin = Along(direction_, run);
        // Narrow letters have narrow blanks.
        const auto em = static_cast<float>(std::min<double>(run.size, run.fontSize * run.font->em * run.scale));
        const Rect whole = PlaceOf(run, 0, run.advance);
        const bool crossesEdge = whole.Intersected(page_.visibleBox) != whole;
        for (size_t i = 0; i < run.glyphs.size(); ++i) {
            const TextGlyph& glyph = run.glyphs[i];
            if (crossesEdge && !IsOnPage(page_, PlaceOf(run, glyph.start, glyph.end))) continue;
            const auto start = static_cast<float>(origin + glyph.start * run.scale);
            const auto end = static_cast<float>(origin + glyph.end * run.scale);
            if (!std::isfinite(start + end)) continue;
            const auto add = [&](float from, float to, size_t unit, size_t unitEnd) {
                if (unit < unitEnd)
                    line_.push_back({from, to, em, run.text[unit], index, static_cast<int32_t>(unit),
                                     static_cast<int32_t>(unitEnd - unit), false, isJoined});
            };
            // Direction marks stand beside the glyph that they came with.
            size_t first = glyph.unit, behind = run.UnitEnd(i);
            while (first < behind && IsDirectionMark(run.text[first])) ++first;
            while (behind > first && IsDirectionMark(run.text[behind - 1])) --behind;
            add(start, start, glyph.unit, first);
            add(start, end, first, behind);
            add(end, end, behind, run.UnitEnd(i));
            if (glyph.unit == run.UnitEnd(i)) {
                AddSilentGlyph(start, end, em, isJoined);
            }
            isJoined = ShareActualText(page_, run, run);
        }
    }

    // Whether nearly all of the text is read from right to left, or from left to right.
    std::optional<bool> UsualOrder(std::span<const int32_t> runs) const {
        constexpr int64_t kMuch = 2;  // times as many letters
        int64_t rightToLeft = 0, others = 0;
        for (const int32_t run : runs) {
            for (const char16_t unit : page_.Run(run).text) {
                const bool readsLeft = IsRightToLeft(unit);
                rightToLeft += readsLeft;
                others += !readsLeft && base::IsLetter(unit);
            }
        }
        if (rightToLeft > kMuch * others) return true;
        return others > kMuch * rightToLeft ? std::optional(false) : std::nullopt;
    }

    // Whether the line as a whole is read from right to left, where the page says so.
    std::optional<bool> KnownOrder() const {
        for (const LinePiece& piece : line_) {
            const TextRun::Order order = piece.run < 0 ? TextRun::Order::Unknown : page_.Run(piece.run).lineOrder;
            if (order != TextRun::Order::Unknown) return order == TextRun::Order::FromRight;
        }
        return {};
    }

    // A glyph without characters is no gap.
    void AddSilentGlyph(float start, float end, float em, bool isJoined) {
        if (line_.empty()) return;
        LinePiece& last = line_.back();
        const float touching = em / 8;
        if (!isJoined && (start > last.end + touching || end < last.start - touching)) return;
        last.start = std::min(last.start, start);
        last.end = std::max(last.end, end);
    }

    // Arabic lines are stretched within their words, and some programs don't say what that sign is. Its code may be
    // that of a digit.
    void FindStretches() {
        constexpr float kNear = 0.1f;  // of the size of letters
        const auto touch = [&](size_t next) {
            return next > 0 && next < line_.size() && line_[next].start - line_[next - 1].end < kNear * line_[next].em;
        };
        const auto isGuessed = [&](const LinePiece& piece) {
            return piece.run >= 0 && piece.count == 1 && !IsBlank(piece.first) && !IsRightToLeft(piece.first) &&
                   IsTextGuessed(page_.Run(piece.run), static_cast<size_t>(piece.unit));
        };
        for (size_t first = 0, end = 0; first < line_.size(); first = end) {
            end = first + 1;
            if (!isGuessed(line_[first])) continue;
            while (touch(end) && line_[end].first == line_[first].first && isGuessed(line_[end])) ++end;
            if (!touch(first) || !touch(end) || !IsInStretchedWord(line_[first - 1].first) ||
                !IsInStretchedWord(line_[end].first))
                continue;
            for (size_t i = first; i < end; ++i) line_[i].first = kStretch;
        }
    }

    // LaTeX makes Chinese bold by showing each letter three times, the last one together with the next letter.
    void RemoveRepeatedIdeographs() {
        const auto repeated = std::ranges::unique(line_, [](const LinePiece& one, const LinePiece& other) {
            return one.first == other.first && one.count == 1 && other.count == 1 && IsIdeographic(one.first) &&
                   std::abs(other.start - one.start) < std::min(kRepeatTolerance * one.em, (one.end - one.start) / 2.0);
        });
        line_.erase(repeated.begin(), repeated.end());
    }

    void EndLine() {
        const auto readsLeft = [](const LinePiece& piece) { return IsRightToLeft(piece.first); };
        const auto isLetter = [](const LinePiece& piece) { return base::IsLetter(piece.first); };
        // Numbers with signs between them go as the text does.
        const bool hasRightToLeft =
            page_.hasRightToLeft && (std::ranges::any_of(line_, readsLeft) ||
                                     (readsLeft_.value_or(false) && std::ranges::none_of(line_, isLetter)));
        RemoveRepeatedIdeographs();
        CombineAccents(line_);
        if (hasRightToLeft) {
            SortByPlace(line_);
            FindStretches();
        }
        InsertBlanks(line_);
        FindColumns(line_);
        if (hasRightToLeft) OrderForReading(line_, KnownOrder(), readsLeft_);
        for (const LinePiece& piece : line_) {
            Add(piece.first, {piece.run, piece.unit, piece.readsLeft, piece.endsColumn});
            for (int32_t unit = piece.unit + 1; unit < piece.unit + piece.count; ++unit) {
                Add(page_.Run(piece.run).text[static_cast<size_t>(unit)], {piece.run, unit, piece.readsLeft});
            }
        }
        line_.clear();
    }

    const PageText& page_;
    const bool keepsOrder_;
    TextFlow flow_;
    TextLine line_;
    Point direction_;
    std::optional<bool> readsLeft_;
};

}  // namespace

bool ShareBaseline(const TextRun& one, const TextRun& other, double tolerance) {
    constexpr double kLeastCosine = 0.9;
    const Point direction = DirectionOf(one), otherDirection = DirectionOf(other);
    return direction.x * otherDirection.x + direction.y * otherDirection.y >= kLeastCosine &&
           std::abs(Across(direction, other) - Across(direction, one)) <= tolerance * std::max(one.size, other.size);
}

bool IsBelow(const TextRun& one, const TextRun& other) {
    constexpr double kLarger = 2.1;  // the letters of formulas are up to twice as large as their smallest indices
    constexpr double kCapital = 0.7;
    const auto& [small, large] = std::minmax(one, other, [](const auto& a, const auto& b) { return a.size < b.size; });
    const Point direction = DirectionOf(large);
    return large.size >= kLarger * small.size &&
           Across(direction, small) + kCapital * small.size < Across(direction, large) &&
           std::ranges::any_of(large.text, base::IsLetterOrDigit);
}

bool IsRepeated(const TextRun& run, const TextRun& other) {
    // Two narrow letters in a row are not one.
    const double across = kRepeatTolerance * run.size, along = std::abs(run.advance) * run.scale / 2;
    const Point direction = DirectionOf(run);
    return run.text == other.text && std::abs(Across(direction, run) - Across(direction, other)) <= across &&
           std::abs(Along(direction, run) - Along(direction, other)) <= std::min(across, along) &&
           std::abs(run.size - other.size) <= across && ShareBaseline(run, other);
}

bool IsLevelText(Point direction) {
    constexpr double kBetween = 0.09;  // 5 degrees, by which its words may differ
    static const double steepest = std::sin(kSteepestLine + kBetween);
    return !(std::abs(direction.y) > steepest * std::hypot(direction.x, direction.y));
}

std::vector<int32_t> ReadableRuns(const PageText& page) {
    std::vector<int32_t> runs;
    runs.reserve(page.runs.size());
    SeenRuns seen(page);
    std::vector<std::pair<ptrdiff_t, int32_t>> topmost;
    for (int32_t index = 0; index < static_cast<int32_t>(page.runs.size()); ++index) {
        const TextRun& run = page.Run(index);
        const bool isTold = run.text.empty() && run.actualText >= 0 &&
                            page.actualTexts[static_cast<size_t>(run.actualText)].standsAtFirst;
        if (run.isHidden || isTold || !IsOnPage(page, PlaceOf(run, 0, run.advance))) continue;
        const int32_t repeated = run.text.empty() || run.advance == 0 ? -1 : seen.Add(index);
        if (repeated < 0) {
            runs.push_back(index);
        } else if (!run.isInvisible && !IsCutOff(run)) {
            topmost.emplace_back(std::ranges::lower_bound(runs, repeated) - runs.begin(), index);
        }
    }
    // What is seen of them stands for them all.
    for (const auto& [place, index] : topmost) runs[static_cast<size_t>(place)] = index;
    PutInitialsFirst(page, runs);
    return runs;
}

std::vector<int32_t> ReadableRunsIn(const PageText& page, const Rect& area) {
    std::vector<int32_t> runs = ReadableRuns(page);
    // The rectangles of the flat API are single precision, and the origin that it told has to lie in one made of it.
    std::erase_if(runs, [&](int32_t i) {
        return !area.Contains({static_cast<float>(page.Run(i).X()), static_cast<float>(page.Run(i).Y())});
    });
    return runs;
}

TextFlow JoinTextRuns(const PageText& page, std::span<const int32_t> runs, bool keepsOrder) {
    return FlowBuilder(page, keepsOrder).Build(runs);
}

TextFlow JoinRunsInReadingOrder(const PageText& page, std::vector<int32_t> runs) {
    if (runs.empty()) return {};
    const Point direction = DirectionOf(page.Run(runs[0]));
    // Under a mirroring matrix letters rise to the other side.
    const double down = page.Run(runs[0]).toPage.Determinant() < 0 ? 1 : -1;
    std::ranges::stable_sort(runs, {}, [&](int32_t i) { return down * Across(direction, page.Run(i)); });
    for (auto line = runs.begin(); line != runs.end();) {
        const TextRun& top = page.Run(*line);
        const auto end = std::find_if(line + 1, runs.end(), [&](int32_t i) {
            return !ShareBaseline(top, page.Run(i)) || IsBelow(top, page.Run(i));
        });
        std::ranges::stable_sort(line, end, {}, [&](int32_t i) { return Along(direction, page.Run(i)); });
        line = end;
    }
    return JoinTextRuns(page, runs);
}

}  // namespace tavro
