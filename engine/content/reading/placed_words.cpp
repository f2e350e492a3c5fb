#include "engine/content/reading/placed_words.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "engine/content/reading/blocks/font_family.h"
#include "platform/base/median.h"

namespace tavro {
namespace {

// Positions of the words in the page's user space, the way in which the glyphs are written.
using Baselines = std::vector<Rect>;

// Most characters of a page run that way. A landscape table is often drawn sideways, with or without a /Rotate that
// shows it upright.
int32_t TurnForReading(std::span<const PageTextItem> words, const Baselines& baselines) {
    size_t characters[kQuarterTurns] = {};
    for (size_t i = 0; i < words.size(); ++i) {
        characters[QuarterTurnOf({baselines[i].x0, baselines[i].y0}, {baselines[i].x1, baselines[i].y1})] +=
            words[i].text.size();
    }
    return static_cast<int32_t>(std::ranges::max_element(characters) - characters);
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
        if (place.run >= 0) text[i] = MeaningOfSign(page.Run(place.run).font->face->Description().signs, text[i]);
    }
    return text;
}

}  // namespace

int32_t QuarterTurnOf(Point start, Point end) {
    const double x = end.x - start.x, y = end.y - start.y;
    return std::abs(x) >= std::abs(y) ? (x >= 0 ? 0 : 2) : (y > 0 ? 1 : 3);
}

PageTextItems PlaceWords(const PageText& page, const TextFlow& flow, std::span<const Rect> rules,
                         std::optional<int32_t> quarterTurn) {
    constexpr Matrix kTurns[kQuarterTurns] = {{1, 0, 0, 1}, {0, -1, 1, 0}, {-1, 0, 0, -1}, {0, 1, -1, 0}};
    constexpr double kLeastHeight = 0.01, kFarthest = 1e12, kUpright = 1;
    PageTextItems items;
    Baselines baselines;
    ForEachWord(page, flow, [&](const PageWord& word) {
        baselines.push_back({word.start.x, word.start.y, word.end.x, word.end.y});
        items.words.push_back({.left = 0,
                               .right = 0,
                               .y = 0,
                               .height = word.size,
                               .text = MeaningOfWord(page, flow, word),
                               .followsBlank = word.followsBlank,
                               .order = static_cast<int32_t>(items.words.size()),
                               .blanks = word.blanks,
                               .blankWidth = word.blankWidth,
                               .middle = {(word.start.x + word.end.x) / 2, (word.start.y + word.end.y) / 2}});
    });
    const int32_t quarter = quarterTurn ? *quarterTurn : TurnForReading(items.words, baselines);
    const Matrix turn = Levelled(items.words, baselines, kTurns[quarter]);
    items.turn = turn;
    for (size_t i = 0; i < items.words.size(); ++i) {
        const Point start = turn.Apply(Point{baselines[i].x0, baselines[i].y0});
        const Point end = turn.Apply(Point{baselines[i].x1, baselines[i].y1});
        PageTextItem& word = items.words[i];
        std::tie(word.left, word.right) = std::minmax(start.x, end.x);
        word.y = start.y;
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
