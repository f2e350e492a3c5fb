#pragma once

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <ranges>
#include <utility>
#include <vector>

#include "engine/api/span.h"
#include "engine/blocks/sheet/page_sheet.h"

namespace tavro {

// What is asked everywhere about the places on a sheet.

constexpr uint32_t kWhite = 0xFFFFFF;  // paper has no other colour
// How light a colour is: its three parts together.
constexpr uint32_t LightOf(uint32_t color) {
    return (color & 0xFF) + (color >> 8 & 0xFF) + (color >> 16 & 0xFF);
}

inline Point MiddleOf(const Rect& box) {
    return {(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2};
}
inline Rect Around(const Rect& box, double by) {
    return {box.x0 - by, box.y0 - by, box.x1 + by, box.y1 + by};
}
inline double AreaOf(const Rect& box) {
    return box.Width() * box.Height();
}
inline bool IsWithin(const Rect& inner, const Rect& outer) {
    return outer.United(inner) == outer;
}

// Whether a drawn line is level: either its width or its height is next to nothing.
inline bool IsLevel(const Rect& rule) {
    return rule.Width() >= rule.Height();
}
inline bool IsInOneOf(const std::vector<Rect>& boxes, Point place) {
    return std::ranges::any_of(boxes, [&](const Rect& box) { return box.Contains(place); });
}
inline bool IsWithinOneOf(const std::vector<Rect>& boxes, const Rect& inner, double by) {
    return std::ranges::any_of(boxes, [&](const Rect& box) { return IsWithin(inner, Around(box, by)); });
}

// Whether more than half of some things are what is asked.
bool AreMostly(auto&& things, const auto& isIt) {
    return 2 * std::ranges::count_if(things, isIt) > std::ranges::distance(things);
}

// The first of some things that is what is asked, or else a new one behind them.
template <class Thing>
Thing& AlikeOrNew(std::vector<Thing>& things, const auto& isIt, Thing made) {
    const auto known = std::ranges::find_if(things, isIt);
    return known == things.end() ? things.emplace_back(std::move(made)) : *known;
}

// Edges that are no further apart are meant to be one: of texts, pictures and drawn lines.
constexpr double kAtOnePlace = 1.5;  // points
inline bool AreAtOnePlace(double one, double other) {
    return std::abs(one - other) < kAtOnePlace;
}
// Whether boxes begin and end at the same heights, as the cells of a row do; or have the same sides, as those of a
// column.
inline bool AreInOneRow(const Rect& one, const Rect& other) {
    return AreAtOnePlace(one.y0, other.y0) && AreAtOnePlace(one.y1, other.y1);
}
inline bool AreInOneColumn(const Rect& one, const Rect& other) {
    return AreAtOnePlace(one.x0, other.x0) && AreAtOnePlace(one.x1, other.x1);
}
// What is drawn touches what is no further from it: a text, another drawing, the side of a cell.
constexpr double kTouch = 2.5;  // points
// How many of some places are meant to be this one; they may be that far apart.
inline size_t CountAt(const std::vector<double>& places, double place, double apart = kAtOnePlace) {
    const auto isThere = [&](double one) { return std::abs(one - place) < apart; };
    return static_cast<size_t>(std::ranges::count_if(places, isThere));
}
// Puts them in order, each once.
inline void SortPlaces(std::vector<double>& places, double apart = kAtOnePlace) {
    std::ranges::sort(places);
    const auto areOne = [&](double one, double next) { return next - one < apart; };
    places.erase(std::unique(places.begin(), places.end(), areOne), places.end());
}
// How many of them are meant to be one, at most.
size_t MostAtOnePlace(const std::vector<double>& places, double apart = kAtOnePlace);
size_t MostAtOnePlace(const auto& texts, double SheetLine::*side) {
    std::vector<double> places;
    for (const SheetLine& text : texts) places.push_back(text.*side);
    return MostAtOnePlace(places);
}

// Between which sides words or lines stand.
Span SidesAround(const auto& texts) {
    Span sides{HUGE_VAL, -HUGE_VAL};
    for (const auto& text : texts)
        sides = {std::min<double>(sides.left, text.left), std::max<double>(sides.right, text.right)};
    return sides;
}
// The sides in the middle of all these.
Span MiddleSides(const std::vector<Span>& all);

// Some places before one among so many, itself, and some behind it.
inline auto PlacesAround(size_t place, size_t count, size_t near) {
    return std::views::iota(place - std::min(place, near), std::min(place + near + 1, count));
}

// The ends of many lines at one place, as those of justified text, are closer to each other than other edges.
constexpr double kEvenPlace = 0.7;
inline bool IsEvenWith(double one, double other) {
    return std::abs(one - other) < kEvenPlace;
}

// How far letters reach above and below their baseline, as a part of their size. A `text` is a word or a line.
constexpr double kLineAscent = 0.75, kLineDescent = 0.22;
double MiddleHeightOf(const auto& text) {
    return text.y - 0.3 * text.size;
}
inline Point MiddleOfWord(const SheetWord& word) {
    return {(word.left + word.right) / 2, MiddleHeightOf(word)};
}
inline Rect BoxOfWord(const SheetWord& word) {
    return {word.left, word.y - kLineAscent * word.size, word.right, word.y + kLineDescent * word.size};
}

// The picture that a word or a block shows; null for a word of letters.
inline const SheetPicture* PictureOf(const PageSheet& sheet, const auto& shown) {
    return shown.picture < 0 ? nullptr : &sheet.pictures[static_cast<size_t>(shown.picture)];
}

// The first picture around a point; null for none.
inline SheetPicture* PictureAround(PageSheet& sheet, Point point) {
    const auto isAround = [&](const SheetPicture& one) { return one.box.Contains(point); };
    const auto picture = std::ranges::find_if(sheet.pictures, isAround);
    return picture == sheet.pictures.end() ? nullptr : &*picture;
}

// The words that stand in a box.
inline auto WordsIn(const PageSheet& sheet, const Rect& box) {
    return sheet.words | std::views::filter([box](const SheetWord& word) { return box.Contains(MiddleOfWord(word)); });
}
inline bool HasWords(const PageSheet& sheet, const Rect& box) {
    return !WordsIn(sheet, box).empty();
}

// Whether a word or line begins below the foot of another one with much larger letters, and under it. The smallest
// indices of formulas are half as large as their letters.
bool IsUnder(const auto& one, const auto& other) {
    constexpr double kMuchSmaller = 0.47;
    return one.size < kMuchSmaller * other.size && one.y - kLineAscent * one.size > other.y && one.left < other.right &&
           one.right > other.left;
}

// Whether two words or lines stand on one line of text.
constexpr double kOnOneLine = 0.4;  // of the size of letters
bool AreOnOneLine(const auto& one, const auto& other) {
    return std::abs(one.y - other.y) < kOnOneLine * std::max<double>(one.size, other.size) && !IsUnder(one, other) &&
           !IsUnder(other, one);
}

// Whether they stand on one baseline. Marks and what is raised stand off it.
bool AreLevel(const auto& one, const auto& other) {
    constexpr double kLevel = 0.1;  // of the size of letters
    return std::abs(one.y - other.y) < kLevel * std::max<double>(one.size, other.size);
}

// Whether letters are as large as others.
constexpr double kAsLarge = 0.3;  // points
inline bool AreAsLarge(double size, double other) {
    return std::abs(size - other) < kAsLarge;
}

// Exponents, indices and limits are at most so large, of the letters that they belong to.
constexpr double kSizeOfMarks = 0.87;

constexpr double kUsualBlank = 0.25;  // of the size of letters
constexpr double kToNextLine = 1.8;   // of the size of letters: another line of the same text is no farther below

// Whether something is as wide as a screen, 4:3, 16:10 or 16:9, as slides are.
inline bool IsScreen(double width, double height) {
    constexpr double kSame = 0.01;
    return std::ranges::any_of(std::initializer_list<double>{4.0 / 3, 1.6, 16.0 / 9},
                               [&](double screen) { return std::abs(width / height - screen) < kSame; });
}

constexpr double kMostPaper = 1584;  // points: word processors take no larger one

// Whether two pages, or what holds for them, have the same paper.
bool IsSamePaper(const auto& one, const auto& other) {
    return std::abs(one.width - other.width) < 1 && std::abs(one.height - other.height) < 1;
}

// More than so many words, lines or shapes would take too long to compare, each with each.
constexpr size_t kMostCompared = 5000;

// On plans and in sheets of music lines say nothing about words, and there are too many to ask each.
inline bool IsOfLines(const PageSheet& sheet) {
    return sheet.rules.size() > kMostCompared;
}

// Whether something covers the page, as its background does and a scan.
inline bool CoversPage(const PageSheet& sheet, const Rect& box) {
    constexpr double kLeast = 0.8;
    return AreaOf(box) >= kLeast * sheet.width * sheet.height;
}

// Whether a colour lies on the page as a picture of its own.
inline bool IsLaid(const PageSheet& sheet, const Rect& area) {
    return std::ranges::any_of(sheet.grounds,
                               [&](const SheetGround& one) { return one.isArea && IsWithin(area, one.box); });
}

// Whether an area is the band of a letterhead, which belongs to the paper, whatever the text does.
bool IsBand(const PageSheet& sheet, const Rect& area);
// Whether something lies on such a band, whose picture shows it. On higher ones, as flyers and CVs have them, photos
// are pictures by themselves.
bool IsShownByBand(const PageSheet& sheet, const Rect& box);
// Whether it lies on such a band, or on the column beside the text of a CV, as the bars of the skills do.
bool IsOnBandOrSideColumn(const PageSheet& sheet, const Rect& box);

// The uppermost coloured area that is what is asked, or at a point; null on plain paper.
const SheetArea* UppermostArea(const PageSheet& sheet, const auto& isIt) {
    const auto area = std::find_if(sheet.areas.rbegin(), sheet.areas.rend(), isIt);
    return area == sheet.areas.rend() ? nullptr : &*area;
}
inline const SheetArea* AreaAt(const PageSheet& sheet, Point point) {
    return UppermostArea(sheet, [&](const SheetArea& one) { return one.box.Contains(point); });
}

}  // namespace tavro
