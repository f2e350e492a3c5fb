/*
 * Turns the text of a page into one that a voice can read, and finds places in it again.
 * SpokenTextOf joins divided words and notes at which offset each printed line begins and which
 * box it has on the page. PlaceIn uses both to turn a selection into a range of the text, and
 * LinesAt widens such a range to whole lines. Texts are compared by their letters alone, as blanks
 * and hyphens may differ between the two.
 */
#include "app/rendering/spoken_text.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "app/rendering/divided_words.h"
#include "platform/base/text_fields.h"

namespace rireriredor {
namespace {

constexpr std::u16string_view kBlanks = u" \t\r\n\u00A0", kHyphens = u"-\u00AD\u2010";

bool IsIn(std::u16string_view set, char16_t unit) {
    return set.find(unit) != std::u16string_view::npos;
}

// The corners may come in any order, and a tilted line gets the upright box around it.
tavro::Rect BoxOf(const tavro::TTextQuad& quad) {
    const float* p = quad.points;
    const auto [x0, x1] = std::minmax({p[0], p[2], p[4], p[6]});
    const auto [y0, y1] = std::minmax({p[1], p[3], p[5], p[7]});
    return {x0, y0, x1, y1};
}

std::u16string LettersOf(std::u16string_view text) {
    std::u16string letters;
    for (const char16_t unit : text)
        if (!IsIn(kBlanks, unit) && !IsIn(kHyphens, unit)) letters += unit;
    return letters;
}

// 0 when they don't begin there.
size_t EndOfLetters(std::u16string_view text, size_t from, std::u16string_view letters) {
    // `letters` must not be empty; PlaceIn sees to that. A match has to begin on a letter, or one
    // place would be found again from the blanks before it.
    if (from >= text.size() || text[from] != letters.front()) return 0;
    for (size_t at = from; at < text.size(); ++at) {
        if (IsIn(kBlanks, text[at]) || IsIn(kHyphens, text[at])) continue;
        if (text[at] != letters.front()) return 0;
        letters.remove_prefix(1);
        // One past the last letter, so a real end is never 0. In "re-ad on" the letters "read" end
        // at 5.
        if (letters.empty()) return at + 1;
    }
    return 0;
}

bool Contains(const tavro::Rect& box, double x, double y) {
    return x >= box.x0 && x <= box.x1 && y >= box.y0 && y <= box.y1;
}

// Where each line of the page begins in its spoken text, which has the same letters but for hyphens.
std::vector<size_t> LineBegins(std::u16string_view blocks, std::u16string_view spoken) {
    // With "exam-" above "ple" and "example" as the spoken text, the lines begin at 0 and 4, the
    // second one inside a word.
    std::vector<size_t> begins;
    size_t at = 0;
    while (!blocks.empty()) {
        while (at < spoken.size() && IsIn(kBlanks, spoken[at])) ++at;
        begins.push_back(at);
        for (const char16_t unit : base::TakeUpTo(blocks, u"\n")) {
            if (IsIn(kBlanks, unit) || IsIn(kHyphens, unit)) continue;
            while (at < spoken.size() && spoken[at] != unit) ++at;
            at = std::min(at + 1, spoken.size());
        }
        if (blocks.starts_with(u'\n')) blocks.remove_prefix(1);  // what follows stands apart
    }
    return begins;
}

}  // namespace

SpokenText SpokenTextOf(const PageText& text, int32_t page) {
    const std::u16string blocks = text.Blocks();
    SpokenText spoken{JoinDividedWords(blocks), {}};
    const std::vector<size_t> begins = LineBegins(blocks, spoken.text);
    const std::vector<tavro::TTextQuad> quads = text.LineQuads();
    // Boxes are matched to lines by their order alone, so none is used when the counts differ.
    for (size_t i = 0; begins.size() == quads.size() && i < begins.size(); ++i)
        spoken.lines.push_back({begins[i], page, BoxOf(quads[i])});
    if (spoken.lines.empty() && !spoken.text.empty()) spoken.lines.push_back({0, page, {}});
    // A voice pauses at the end of a line.
    for (size_t at = 0; at < spoken.text.size(); ++at) {
        if (spoken.text[at] != u'\n') continue;
        // One unit replaces another, which keeps the offsets in `lines` valid. Of two line ends in
        // a row the second stays and parts the paragraphs.
        spoken.text[at] = u' ';
        if (at + 1 < spoken.text.size() && spoken.text[at + 1] == u'\n') ++at;
    }
    return spoken;
}

std::pair<size_t, size_t> PlaceIn(const SpokenText& spoken, const TextPiece& piece) {
    const std::u16string letters = LettersOf(piece.text);
    if (letters.empty() || piece.lines.empty()) return {};
    const SelectionRect& first = piece.lines.front();
    const tavro::Rect box = first.Box();
    const double middle = (box.y0 + box.y1) / 2, across = (box.x0 + box.x1) / 2;
    // Of the places with these letters the one in its line counts that is nearest to it.
    std::pair<size_t, size_t> best;
    double least = std::numeric_limits<double>::max();
    for (size_t i = 0; i < spoken.lines.size(); ++i) {
        const SpokenText::Line& line = spoken.lines[i];
        const bool hasBox = line.box.Width() > 0;
        if (line.page != first.page || (hasBox && !Contains(line.box, across, middle))) continue;
        const size_t end = i + 1 < spoken.lines.size() ? spoken.lines[i + 1].begin : spoken.text.size();
        for (size_t from = line.begin; from < end; ++from) {
            const size_t to = EndOfLetters(spoken.text, from, letters);
            // Guesses where the letters stand, as if all were equally wide: offset 3 of 10 in a
            // line from 100 to 200 gives 130. The match itself may run on into the next line.
            const double share = static_cast<double>(from - line.begin) / static_cast<double>(end - line.begin);
            const double distance = hasBox ? std::abs(line.box.x0 + share * line.box.Width() - box.x0) : 0;
            if (to && distance < least) {
                least = distance;
                best = {from, to};
            }
        }
    }
    return best;
}

std::u16string LinesAt(const SpokenText& spoken, std::pair<size_t, size_t> place) {
    const auto lineBehind = [&](size_t at) {
        return std::ranges::upper_bound(spoken.lines, at, {}, &SpokenText::Line::begin);
    };
    // What counts is the last unit of the place, not its end: with lines at 0, 10 and 20, a place
    // from 5 to 10 gives one line, and one from 8 to 12 gives two. An empty place is taken as one
    // unit, which also keeps 0 - 1 from wrapping round.
    const auto first = lineBehind(place.first), behind = lineBehind(std::max(place.second, place.first + 1) - 1);
    const size_t from = first == spoken.lines.begin() ? 0 : std::prev(first)->begin;
    const size_t to = behind == spoken.lines.end() ? spoken.text.size() : behind->begin;
    return spoken.text.substr(from, to - from);
}

}  // namespace rireriredor
