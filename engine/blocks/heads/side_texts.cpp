#include "engine/blocks/heads/texts_beside.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "engine/blocks/drawings/page_pictures.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/content/reading/amounts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Lines = std::vector<SheetLine>;

// Whether most lines begin or end at one place.
bool HasSide(std::span<const SheetLine> text, double SheetLine::*side) {
    return 3 * MostAtOnePlace(text, side) >= 2 * text.size();
}

class SideTextFinder {
  public:
    explicit SideTextFinder(PageSheet& sheet)
        : sheet_(sheet),
          words_(WordsOfText(sheet)),
          areInGrids_(FindWordsInGrids(sheet)),
          areTaken_(sheet.words.size()) {}

    // Takes the texts that stand beside others. False when there are none.
    bool Take() {
        for (const double edge : Edges()) FindAt(edge);
        if (sheet_.sideTexts.empty()) return false;
        sheet_.lines = LinesWithout(sheet_, areTaken_);
        return true;
    }

  private:
    // Where several texts begin that are lines or stand apart in one, or the longest of several that end at one place.
    std::vector<double> Edges() const {
        std::vector<std::pair<double, double>> texts;  // their sides
        for (const SheetLine& line : sheet_.lines) {
            for (const std::span<const uint32_t> part : PartsOfLine(line))
                texts.emplace_back(sheet_.words[part.front()].left, sheet_.words[part.back()].right);
        }
        std::vector<double> edges;
        const auto add = [&](auto side) {
            constexpr size_t kLeast = 3;
            std::ranges::sort(texts, {}, side);
            for (size_t from = 0, to = 0; from < texts.size(); from = to) {
                double left = HUGE_VAL;
                for (; to < texts.size() && AreAtOnePlace(side(texts[to]), side(texts[from])); ++to)
                    left = std::min(left, texts[to].first);
                if (to - from >= kLeast) edges.push_back(left);
            }
        };
        add([](const auto& text) { return text.first; });
        add([](const auto& text) { return text.second; });
        return edges;
    }

    // Takes texts at an edge that stand between lines that run over it.
    void FindAt(double edge) {
        // How far a text is from others, and how far apart its lines may be, of the size of letters: one may be empty.
        constexpr double kLeastGap = 0.8, kFarthest = 3.5;
        WordIndices before, behind;
        std::vector<double> across{HUGE_VAL};
        for (const uint32_t i : words_) {
            const SheetWord& word = sheet_.words[i];
            if (areTaken_[i]) continue;
            if (word.left > edge - kAtOnePlace)
                behind.push_back(i);
            else if (word.right < edge - kLeastGap * word.size)
                before.push_back(i);
            else
                across.push_back(word.y);
        }
        if (before.empty() || behind.empty()) return;
        std::ranges::sort(across);
        constexpr size_t kFew = 4;  // such as a name above both
        Lines side = LinesOfWords(sheet_, behind), main = LinesOfWords(sheet_, before);
        if (across.size() <= kFew && SidesAround(side).Width() >= SidesAround(main).Width()) std::swap(side, main);
        for (size_t first = 0, end = 0; first < side.size(); first = end) {
            const double next = *std::ranges::lower_bound(across, side[first].y - kOnOneLine * side[first].size);
            for (end = first + 1; end < side.size() && side[end].y < next - kOnOneLine * side[end].size &&
                                  side[end].y - side[end - 1].y < kFarthest * side[first].size;)
                ++end;
            if (next < side[first].y + kOnOneLine * side[first].size) continue;
            const std::span<const SheetLine> text(side.begin() + static_cast<ptrdiff_t>(first),
                                                  side.begin() + static_cast<ptrdiff_t>(end));
            if (IsSideText(text, main)) TakeText(text);
        }
    }

    bool IsSideText(std::span<const SheetLine> text, const Lines& main) const {
        constexpr size_t kLeastLines = 3, kMostLines = 60;
        constexpr double kWidest = 0.45, kLowest = 0.5;
        if (text.size() < kLeastLines || text.size() > kMostLines || text[0].y > kLowest * sheet_.height) return false;
        const Span sides = SidesAround(text);
        size_t amounts = 0, cells = 0;
        for (const SheetLine& line : text) {
            amounts += IsAmount(TextOfLine(sheet_, line)) || HasCents(LastWord(sheet_, line));
            cells += areInGrids_[line.words[0]] || TableOf(sheet_, line.words[0]);
        }
        if (sides.Width() > kWidest * sheet_.width || 2 * amounts > text.size() || cells > 0) return false;
        if (!HasSide(text, &SheetLine::left) && !HasSide(text, &SheetLine::right)) return false;
        return (IsOnStrip(text) ||
                (AreLinesEven(text) && !IsRunningText(text, sides.Width()) && !IsBesideCells(text, main))) &&
               !HasRows(text, sides) && (HasOwnHeights(text, main) || IsBesideLogo(text, sides.left));
    }

    // Lines of one text follow each other evenly.
    static bool AreLinesEven(std::span<const SheetLine> text) {
        constexpr double kClosest = 0.9, kWidestPitch = 2.5;  // of the size of letters
        std::vector<double> pitches;
        for (size_t i = 1; i < text.size(); ++i) pitches.push_back(text[i].y - text[i - 1].y);
        std::ranges::sort(pitches);
        const double usual = pitches[pitches.size() / 4];
        return usual >= kClosest * text[0].size && usual <= kWidestPitch * text[0].size &&
               3 * CountAt(pitches, usual) >= 2 * pitches.size();
    }

    // The address in many a letterhead stands beside a logo and ends at the side.
    bool IsBesideLogo(std::span<const SheetLine> text, double left) const {
        const double top = text.front().y - text.front().size, bottom = text.back().y;
        return !HasSide(text, &SheetLine::left) && std::ranges::any_of(sheet_.pictures, [&](const SheetPicture& one) {
            return one.box.x1 < left && 2 * (std::min(one.box.y1, bottom) - std::max(one.box.y0, top)) > bottom - top;
        });
    }

    // Lines of the text beside it stand anywhere between its own. Those of a row are as far from each other as those of
    // all rows, and each of the dates beside jobs stands on a line of its own job.
    static bool HasOwnHeights(std::span<const SheetLine> text, const Lines& main) {
        constexpr double kSame = 0.05;  // of the size of letters
        const double top = text.front().y - text.front().size, bottom = text.back().y + text.back().size;
        std::vector<double> distances;
        for (const SheetLine& line : main) {
            if (line.y < top || line.y > bottom) continue;
            double nearest = HUGE_VAL;
            for (const SheetLine& own : text) {
                if (std::abs(own.y - line.y) < std::abs(nearest)) nearest = own.y - line.y;
            }
            distances.push_back(nearest);
        }
        // Cells in the middle of their rows have one line as far above them as the next one is below. Of few lines some
        // are so by chance.
        constexpr size_t kFew = 3;
        if (distances.size() > kFew) {
            for (double& distance : distances) distance = std::abs(distance);
        }
        const double same = kSame * text.front().size;
        const auto isOnMain = [&](const SheetLine& own) {
            return std::ranges::any_of(main, [&](const SheetLine& line) { return std::abs(own.y - line.y) < same; });
        };
        if (AreMostly(text, isOnMain)) return false;
        return distances.size() == 1 ? std::abs(distances[0]) > same
                                     : !distances.empty() && 2 * MostAtOnePlace(distances, same) <= distances.size();
    }

    // The column of a table has other cells beside it.
    static bool IsBesideCells(std::span<const SheetLine> text, const Lines& main) {
        constexpr std::ptrdiff_t kLeast = 2;
        return std::ranges::count_if(main, [&](const SheetLine& line) {
                   return line.y > text.front().y - line.size && line.y < text.back().y + line.size &&
                          !line.tabs.empty();
               }) >= kLeast;
    }

    // Several cells in its lines, or lines of the page between them that begin before it, are those of a table.
    bool HasRows(std::span<const SheetLine> text, const Span& sides) const {
        constexpr std::ptrdiff_t kLeast = 2;
        constexpr std::ptrdiff_t kMostPairs = 8;  // such as "Phone" and its number
        const auto hasCells = [](const SheetLine& line) { return line.tabs.size() > 1; };
        const auto isPair = [](const SheetLine& line) { return !line.tabs.empty(); };
        const auto isBetween = [&](const Rect& rule) {
            return rule.x0 < sides.left - text[0].size && rule.x1 > sides.Middle() && rule.Width() > rule.Height() &&
                   rule.y0 > text.front().y && rule.y1 < text.back().y;
        };
        return std::ranges::count_if(text, hasCells) >= kLeast || std::ranges::count_if(text, isPair) > kMostPairs ||
               std::ranges::count_if(sheet_.rules, isBetween) >= kLeast;
    }

    // Text on a coloured strip of its own doesn't go on beside that.
    bool IsOnStrip(std::span<const SheetLine> text) const {
        const Rect box{text.front().left, text.front().y, text.back().left, text.back().y};
        return std::ranges::any_of(sheet_.areas, [&](const SheetArea& area) {
            return area.color != kWhite && area.box.Width() < sheet_.width / 2 && IsWithin(box, area.box);
        });
    }

    // Whether a text runs on: many of its lines begin with small letters, as those of a column or a list do. Letters
    // that have none tell nothing, but full lines do.
    bool IsRunningText(std::span<const SheetLine> text, double width) const {
        constexpr double kFull = 0.8;
        const auto goesOn = [&](const SheetLine& line) {
            const std::u16string_view first = FirstWord(sheet_, line);
            const bool hasCase = base::IsLowerCase(first[0]) || base::FoldCase(first[0]) != first[0];
            return hasCase ? base::IsLowerCase(first[0]) && first.find_first_of(u"@./") == first.npos
                           : base::IsLetter(first[0]) && line.Width() > kFull * width;
        };
        return 5 * std::ranges::count_if(text, goesOn) > std::ssize(text);
    }

    void TakeText(std::span<const SheetLine> text) {
        for (const uint32_t i : sheet_.sideTexts.emplace_back(WordsOf(text))) areTaken_[i] = true;
    }

    PageSheet& sheet_;
    const WordIndices words_;
    const std::vector<bool> areInGrids_;
    std::vector<bool> areTaken_;
};

}  // namespace

void TakeSideTexts(std::vector<PageSheet>& sheets) {
    for (PageSheet& sheet : sheets) {
        const bool mayHave = sheet.look == PageSheet::Look::Text && sheet.words.size() <= kMostCompared &&
                             sheet.width <= sheet.height && !IsMostlyColoured(sheet);
        const bool hasText = mayHave && SideTextFinder(sheet).Take();
        if (!hasText && &sheet == sheets.data()) return;
    }
}

std::vector<PlacedParagraph> SideTextOf(const PageSheet& sheet, const WordIndices& words,
                                        const std::vector<Rect>& frames) {
    const Lines lines = LinesOfWords(sheet, words);
    const Span sides = SidesAround(lines);
    const Rect box{sides.left, lines.front().y - lines.front().size / 2, sides.right, lines.back().y};
    const auto isAround = [&](const Rect& other) { return other.United(box) == other; };
    const auto frame = std::ranges::find_if(frames, isAround);
    const SheetArea* const area = UppermostArea(sheet, [&](const SheetArea& one) { return isAround(one.box); });
    // A colour reaches from one side of the frame to the other.
    const bool hasColor = area && area->color != kWhite;
    constexpr double kPadding = 4;  // between a line and its text
    const Span place = frame != frames.end() ? Span{frame->x0 + kPadding, frame->x1 - kPadding}
                       : hasColor            ? Span{area->box.x0, area->box.x1}
                                             : sides;
    // Whoever wrote it has ended its lines: nothing tells how long they might be.
    constexpr double kMore = 200;
    const bool isAtEnd = !HasSide(lines, &SheetLine::left);
    const Span column = isAtEnd ? Span{place.left - kMore, place.right} : Span{place.left, place.right + kMore};
    std::vector<PlacedParagraph> text;
    if (isAtEnd) {
        // Two lines that are equally long would look full.
        for (const SheetLine& line : lines) text.push_back(ParagraphsOf(sheet, {line}, column).at(0));
    } else {
        text = ParagraphsOf(sheet, lines, column);
    }
    const double top = text[0].top - text[0].first.above;
    double bottom = top;
    // The longest line tells how much of a colour stays free behind all of them, or its side would be ragged.
    const bool isWrapped = std::ranges::any_of(text, [](const PlacedParagraph& one) { return one.lines > 1; });
    for (PlacedParagraph& one : text) {
        double& room = isAtEnd ? one.block.start : one.block.end;
        room = std::max(room - kMore, 0.0);
        if (hasColor && isWrapped && !isAtEnd) room = place.right - box.x1;
        for (TabStop& tab : one.block.tabs) tab.position -= isAtEnd ? kMore : 0;
        one.block.margin = MarginPlace{place.left, place.Width(), top, isAtEnd, true, hasColor};
        one.block.before = std::max(one.top - one.first.above - bottom, 0.0);
        if (frame != frames.end()) one.block.frame = static_cast<int32_t>(frame - frames.begin()) + 1;
        // One that lies on the page would be there twice, and hide what is drawn on it.
        if (hasColor && !IsLaid(sheet, area->box)) one.block.color = area->color;
        bottom = one.bottom + one.last.below;
    }
    return text;
}

}  // namespace tavro
