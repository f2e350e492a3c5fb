#include "engine/content/reading/placed_words.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <tuple>
#include <utility>

#include "engine/content/reading/amounts.h"
#include "engine/content/reading/characters.h"
#include "platform/base/median.h"

namespace tavro {
namespace {

// Positions of the words in the page's user space, the way in which the glyphs are written.
using Baselines = std::vector<Rect>;

// Most words of a page run that way. A landscape table is often drawn sideways, with or without a /Rotate that shows it
// upright. Few headings that stand over narrow columns may have more letters than all the numbers below them.
int32_t TurnForReading(std::span<const PageTextItem> words, const Baselines& baselines) {
    size_t counts[kQuarterTurns] = {};
    for (size_t i = 0; i < words.size(); ++i) {
        counts[QuarterTurnOf({baselines[i].x0, baselines[i].y0}, {baselines[i].x1, baselines[i].y1})] +=
            CountWords(words[i].text);
    }
    return static_cast<int32_t>(std::ranges::max_element(counts) - counts);
}

// Levels the lines of a page that was scanned askew, once it is turned. Else each would be cut into several rows.
Matrix Levelled(std::span<const PageTextItem> words, const Baselines& baselines, const Matrix& turn) {
    constexpr double kMost = 0.1, kLeast = 0.001;
    std::vector<base::WeightedValue> slants;
    for (size_t i = 1; i < words.size(); ++i) {
        if (!words[i].followsBlank) continue;
        const Rect &before = baselines[i - 1], &word = baselines[i];
        const Point along = turn.ApplyVector({word.x0 - before.x0, word.y0 - before.y0});
        slants.push_back({std::atan2(along.y, along.x), std::hypot(along.x, along.y)});
    }
    const double slant = base::MedianOf(std::move(slants)), cosine = std::cos(slant), sine = std::sin(slant);
    if (std::abs(slant) < kLeast || std::abs(slant) > kMost) return turn;
    return turn * Matrix{cosine, -sine, sine, cosine};
}

// Bullets of word processors are signs of fonts that other programs don't have.
std::u16string MeaningOfWord(const PageText& page, const TextFlow& flow, const PageWord& word) {
    std::u16string text(word.text);
    for (size_t i = 0; i < text.size(); ++i) {
        const TextPlace& place = flow.places[word.place + i];
        if (place.run >= 0) text[i] = MeaningOfSign(page.Run(place.run), text[i]);
    }
    return text;
}

// Text that the next cell cuts off belongs to its own one as a whole, but ends where it is cut. `clips` are those of
// the words, once they are turned. What nobody sees at all stands nowhere: it loses its height.
void CutOff(std::vector<PageTextItem>& words, std::span<const std::optional<Rect>> clips) {
    constexpr double kMiddle = 0.3;  // of letters, in their size
    std::vector<size_t> hidden;
    std::set<int32_t> seen{0};  // cells
    for (size_t i = 0; i < words.size(); ++i) {
        PageTextItem& word = words[i];
        const std::optional<Rect>& clip = clips[i];
        const double middle = word.y + kMiddle * word.height;
        if (clip && (word.left >= clip->x1 || word.right <= clip->x0 || middle <= clip->y0 || middle >= clip->y1)) {
            hidden.push_back(i);
        } else {
            seen.insert(word.cell);
        }
        if (!clip) continue;
        word.left = std::clamp(word.left, clip->x0, std::max(clip->x0, clip->x1));
        word.right = std::clamp(word.right, word.left, std::max(word.left, clip->x1));
    }
    for (const size_t i : hidden) {
        if (!words[i].cell || !seen.contains(words[i].cell)) words[i].height = 0;
    }
}

// Who types a new price on a white box doesn't mind that its digits are larger, and reach into the next column.
// `authors` are the annotations that have the words, or 0.
void EndOnWhiteBoxes(const PageText& page, const Matrix& turn, std::span<const int32_t> authors,
                     std::vector<PageTextItem>& words) {
    constexpr double kMiddle = 0.3;  // of letters, in their size
    for (const PageText::WhiteBox& white : page.whiteBoxes) {
        const Rect box = turn.Apply(white.box);
        for (size_t i = 0; i < words.size(); ++i) {
            PageTextItem& word = words[i];
            const bool goesOn = i + 1 < words.size() && authors[i + 1] == authors[i];
            const Point middle{(word.left + word.right) / 2, word.y + kMiddle * word.height};
            if (authors[i] >= white.annotation && !goesOn && box.Contains(middle) && IsAmount(word.text))
                word.right = std::min(word.right, box.x1);
        }
    }
}

// Lays text that stands or leans, as headings over narrow columns do, into the row at its foot. There it takes no more
// room than its letters are high.
class StandingText {
  public:
    // `baselines` are those of the words, once they are turned.
    StandingText(std::vector<PageTextItem>& words, const Baselines& baselines) : words_(words) {
        for (size_t i = 0; i < words.size(); ++i) {
            if (words[i].height <= 0) continue;
            if (IsLevel(baselines[i])) {
                rows_.push_back(words[i].y);
                continue;
            }
            const Rect& word = baselines[i];
            const bool goesOn = !lines_.empty() && lines_.back().end == i && words[i].followsBlank;
            if (!goesOn) lines_.push_back({i, i, word});
            lines_.back().end = i + 1;
            lines_.back().baseline.x1 = word.x1;
            lines_.back().baseline.y1 = word.y1;
        }
        std::ranges::sort(rows_);
    }

    void LayDown() {
        for (Line& line : lines_) Place(line);
        JoinWrapped();
        for (const Line& line : lines_) {
            constexpr double kInOrder = 1e-3;
            for (size_t i = line.first; i < line.end; ++i) {
                const double size = words_[i].height;
                words_[i].y = line.y;
                words_[i].left = line.middle - size / 2 + kInOrder * static_cast<double>(i - line.first);
                words_[i].right = words_[i].left + size;
            }
        }
    }

  private:
    struct Line {
        size_t first, end;  // words
        Rect baseline;
        double y = 0, middle = 0;
    };

    static bool IsLevel(const Rect& word) {
        constexpr double kSlope = 0.2;
        return std::abs(word.y1 - word.y0) <= kSlope * std::abs(word.x1 - word.x0);
    }

    void Place(Line& line) const {
        constexpr double kNear = 0.8, kAbove = 0.3;  // of the size of letters
        const Rect& b = line.baseline;
        const double size = words_[line.first].height, length = std::hypot(b.x1 - b.x0, b.y1 - b.y0);
        const Point foot = b.y0 <= b.y1 ? Point{b.x0, b.y0} : Point{b.x1, b.y1};
        line.middle = foot.x - kAbove * size * (b.y1 - b.y0) / std::max(length, 1e-3);
        const auto row = std::ranges::lower_bound(rows_, foot.y - kNear * size);
        line.y = row != rows_.end() && *row < foot.y + kNear * size ? *row : foot.y;
    }

    // The lines of one heading stand closer than those of two.
    void JoinWrapped() {
        constexpr double kPitch = 1.3, kSameFoot = 0.5;  // of the size of letters
        std::vector<Line*> sorted;
        for (Line& line : lines_) sorted.push_back(&line);
        std::ranges::sort(sorted, [](const Line* a, const Line* b) { return a->middle < b->middle; });
        for (size_t i = 1; i < sorted.size(); ++i) {
            const Line &before = *sorted[i - 1], &line = *sorted[i];
            const double size = words_[line.first].height;
            if (line.middle - before.middle > kPitch * size || std::abs(line.y - before.y) > kSameFoot * size) continue;
            words_[line.first].followsBlank = true;
            for (size_t word = line.first; word < line.end; ++word) words_[word].cell = words_[before.first].cell;
        }
    }

    std::vector<PageTextItem>& words_;
    std::vector<Line> lines_;
    std::vector<double> rows_;  // baselines of level words, from below
};

// What stamps and remarks say belongs to no row of the page. Each has its own ones, below the page's `bottom`, and
// begins with the page's text: its columns stay what they are. `drawings` are the annotations that draw the words, or
// 0.
void LayBelow(double bottom, std::span<const int32_t> drawings, std::vector<PageTextItem>& words) {
    double left = HUGE_VAL;
    for (size_t i = 0; i < words.size(); ++i) {
        if (drawings[i] == 0 && words[i].height > 0) left = std::min(left, words[i].left);
    }
    if (left == HUGE_VAL) return;
    for (size_t first = 0, end = 0; first < words.size(); first = end) {
        const auto isNext = [&](size_t i) { return i < words.size() && drawings[i] == drawings[first]; };
        for (end = first + 1; isNext(end);) ++end;
        if (drawings[first] == 0) continue;
        const std::span own(words.begin() + static_cast<ptrdiff_t>(first), end - first);
        const double start = std::ranges::min(own, {}, &PageTextItem::left).left;
        const double top = std::ranges::max(own, {}, &PageTextItem::y).y + own[0].height;
        for (PageTextItem& word : own) {
            word.left += left - start;
            word.right += left - start;
            word.y += bottom - top;
        }
        bottom = std::ranges::min(own, {}, &PageTextItem::y).y - own[0].height;
    }
}

}  // namespace

int32_t QuarterTurnOf(Point start, Point end) {
    const double x = end.x - start.x, y = end.y - start.y;
    return std::abs(x) >= std::abs(y) ? (x >= 0 ? 0 : 2) : (y > 0 ? 1 : 3);
}

size_t CountWords(std::u16string_view text) {
    constexpr ptrdiff_t kSignsOfWord = 2;
    return 1 + static_cast<size_t>(std::ranges::count_if(text, IsIdeographic) / kSignsOfWord);
}

PageTextItems PlaceWords(const PageText& page, const TextFlow& flow, std::span<const Rect> rules,
                         std::optional<int32_t> quarterTurn) {
    constexpr Matrix kTurns[kQuarterTurns] = {{1, 0, 0, 1}, {0, -1, 1, 0}, {-1, 0, 0, -1}, {0, 1, -1, 0}};
    constexpr double kLeastHeight = 0.01, kFarthest = 1e12, kUpright = 1;
    PageTextItems items;
    Baselines baselines;
    std::vector<std::optional<Rect>> clips;
    std::vector<int32_t> drawings, authors;
    const TextObjects objects(page, flow);
    // A watermark belongs to no cell, but may be all that a page says.
    const bool hasOthers = std::ranges::any_of(
        flow.places, [&](const TextPlace& place) { return place.run >= 0 && !page.Run(place.run).isWatermark; });
    const auto add = [&](const PageWord& word) {
        const int32_t run = flow.places[word.place].run;
        const Rect* clip = run < 0 ? nullptr : page.Run(run).clip;
        clips.push_back(clip ? std::optional(*clip) : std::nullopt);
        authors.push_back(run < 0 ? 0 : page.Run(run).annotation);
        drawings.push_back(run < 0 || !page.Run(run).isOfDrawing ? 0 : authors.back());
        const bool isLeftOut = !quarterTurn && hasOthers && run >= 0 && page.Run(run).isWatermark;
        baselines.push_back({word.start.x, word.start.y, word.end.x, word.end.y});
        items.words.push_back({.left = 0,
                               .right = 0,
                               .y = 0,
                               .height = isLeftOut ? 0 : word.size,
                               .text = MeaningOfWord(page, flow, word),
                               .followsBlank = word.followsBlank,
                               .order = static_cast<int32_t>(items.words.size()),
                               .blanks = word.blanks,
                               .blankWidth = word.blankWidth,
                               .opensCell = word.opensCell,
                               .middle = {(word.start.x + word.end.x) / 2, (word.start.y + word.end.y) / 2},
                               .cell = word.cell,
                               .source = run < 0 ? 0 : page.Run(run).OpSeq});
    };
    ForEachWord(page, flow, add, &objects);
    const int32_t quarter = quarterTurn ? *quarterTurn : TurnForReading(items.words, baselines);
    const Matrix turn = Levelled(items.words, baselines, kTurns[quarter]);
    items.turn = turn;
    for (size_t i = 0; i < items.words.size(); ++i) {
        const Point start = turn.Apply(Point{baselines[i].x0, baselines[i].y0});
        const Point end = turn.Apply(Point{baselines[i].x1, baselines[i].y1});
        baselines[i] = {start.x, start.y, end.x, end.y};
        PageTextItem& word = items.words[i];
        std::tie(word.left, word.right) = std::minmax(start.x, end.x);
        word.y = start.y;
        if (clips[i]) clips[i] = turn.Apply(*clips[i]);
    }
    CutOff(items.words, clips);
    EndOnWhiteBoxes(page, turn, authors, items.words);
    if (!quarterTurn) {
        StandingText(items.words, baselines).LayDown();
        LayBelow(turn.Apply(page.visibleBox).y0, drawings, items.words);
    }
    std::erase_if(items.words, [](const PageTextItem& word) {
        const double extent = std::abs(word.left) + std::abs(word.right) + std::abs(word.y) + word.height;
        return !(extent < kFarthest) || word.height <= kLeastHeight;
    });
    for (const Rect& rule : rules) {
        const Point one = turn.Apply(Point{rule.x0, rule.y0}), other = turn.Apply(Point{rule.x1, rule.y1});
        if (std::abs(one.x - other.x) < std::min(kUpright + 0.1 * std::abs(one.y - other.y), std::abs(one.y - other.y)))
            items.rules.push_back({(one.x + other.x) / 2, std::min(one.y, other.y), std::max(one.y, other.y)});
    }
    return items;
}

}  // namespace tavro
