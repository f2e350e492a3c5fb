#include "engine/content/reading/corrected_text.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/content/finding/text_selection.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// What is corrected as a whole: a word, a digit, a sign.
struct Piece {
    size_t start, end;  // in the flow
    int32_t annotation;
    Rect box;                 // from its feet to the height of small letters, which a box has to hide
    Point low, high;          // the middle of both
    int32_t writtenOver = 0;  // by this annotation at last, or by none
};

Point MiddleOf(Point one, Point other) {
    return {(one.x + other.x) / 2, (one.y + other.y) / 2};
}

Piece PieceAt(const PageText& page, const TextFlow& flow, size_t start) {
    constexpr double kSmallLetter = 0.45;  // of the size of letters
    const auto runOf = [&](size_t unit) -> const TextRun& { return page.Run(flow.places[unit].run); };
    const auto isOfWord = [&](size_t unit) {
        return unit < flow.text.size() && flow.places[unit].run >= 0 && base::IsLetter(flow.text[unit]) &&
               !IsIdeographic(flow.text[unit]) && runOf(unit).annotation == runOf(start).annotation;
    };
    size_t end = start + 1;
    while (isOfWord(start) && isOfWord(end)) ++end;
    // Of a word that is read from the right, the first letter stands behind the last one.
    Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    std::vector<Point> low, high;
    for (const size_t unit : {start, end - 1}) {
        const TextRun& run = runOf(unit);
        const auto [from, to] = CharOffsetInRun(run, static_cast<size_t>(flow.places[unit].unit));
        const double height = kSmallLetter * run.fontSize * run.font->em;
        for (const Point corner : {run.At(from, 0), run.At(to, 0), run.At(from, height), run.At(to, height)})
            box = box.United({corner.x, corner.y, corner.x, corner.y});
        low.push_back(run.At((from + to) / 2, 0));
        high.push_back(run.At((from + to) / 2, height));
    }
    return {start, end, runOf(start).annotation, box, MiddleOf(low[0], low[1]), MiddleOf(high[0], high[1])};
}

// The last annotation that has written over a piece. 0 for none.
int32_t WrittenOver(const PageText& page, const Piece& piece) {
    const auto isOver = [&](const TextRun& run) {
        return !run.isHidden && !run.toPage.Apply(LineBoxOf(run)).Intersected(piece.box).IsEmpty();
    };
    // Annotations come behind the page.
    for (auto run = page.runs.rbegin(); run != page.runs.rend() && run->annotation > piece.annotation; ++run) {
        if (isOver(*run)) return run->annotation;
    }
    return 0;
}

bool IsBelow(const Piece& piece, const PageText::WhiteBox& white) {
    return piece.annotation < white.annotation && white.box.Contains(piece.low) && white.box.Contains(piece.high);
}

// A blank stays where something is gone, or its neighbours would be one word.
TextFlow Without(const TextFlow& flow, const std::vector<bool>& isGone) {
    TextFlow left;
    const auto endsWithBlank = [&] { return left.text.empty() || IsBlank(left.text.back()); };
    const auto add = [&](char16_t unit, const TextPlace& place) {
        left.text += unit;
        left.places.push_back(place);
    };
    bool isBehindGap = false;
    for (size_t i = 0; i < flow.text.size(); ++i) {
        const bool isBlank = IsBlank(flow.text[i]);
        if (isGone[i]) {
            isBehindGap = true;
        } else if (isBehindGap && isBlank && endsWithBlank()) {
            if (flow.text[i] == u'\n' && !left.text.empty()) left.text.back() = u'\n', left.places.back() = {};
        } else {
            if (isBehindGap && !isBlank && !endsWithBlank()) add(u' ', {});
            isBehindGap &= isBlank;
            add(flow.text[i], flow.places[i]);
        }
    }
    return left;
}

}  // namespace

TextFlow JoinCorrectedRuns(const PageText& page, std::span<const int32_t> runs) {
    TextFlow flow = JoinTextRuns(page, runs, true);  // columns may be written line by line
    if (page.whiteBoxes.empty()) return flow;
    std::vector<Piece> pieces;
    for (size_t i = 0; i < flow.text.size(); ++i) {
        if (flow.places[i].run < 0 || IsBlank(flow.text[i])) continue;
        pieces.push_back(PieceAt(page, flow, i));
        // Dots and lines are there to be written on.
        if (base::IsLetterOrDigit(flow.text[i])) pieces.back().writtenOver = WrittenOver(page, pieces.back());
        i = pieces.back().end - 1;
    }
    std::vector<bool> isGone(flow.text.size());
    for (const PageText::WhiteBox& white : page.whiteBoxes) {
        const auto isBelow = [&](const Piece& piece) { return IsBelow(piece, white); };
        const auto isCorrected = [&](const Piece& piece) {
            return piece.writtenOver >= white.annotation && isBelow(piece);
        };
        if (std::ranges::none_of(pieces, isCorrected)) continue;
        for (const Piece& piece : pieces) {
            for (size_t i = piece.start; isBelow(piece) && i < piece.end; ++i) isGone[i] = true;
        }
    }
    return Without(flow, isGone);
}

}  // namespace tavro
