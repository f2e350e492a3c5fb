#include "app/pages/ocr/recognised_lines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

#include "app/pages/ocr/table_rows.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace rireriredor::pages {
namespace {

// Whether the box of a word ends at the baseline of its line.
bool StandsOnBaseline(const OcrWord& word) {
    constexpr std::u16string_view kReachBelow = u"gjpqyJQ,;()[]{}|/\\_§µ„‚“”‘’'\"*-–—~^°·";
    return word.text.find_first_of(kReachBelow) == std::u16string::npos;
}

// How much of the height of its line a word's box has: "gauges" lacks the tall letters, "the" what reaches below the
// baseline. 0 for signs that don't tell.
double ShareOfLine(const OcrWord& word) {
    constexpr std::u16string_view kLowLetters = u"acegmnopqrsuvwxyz";
    constexpr double kLow = 0.52, kRise = 0.24, kDescent = 0.24;
    double share = 0;
    for (const char16_t unit : word.text) {
        if (!base::IsLetterOrDigit(unit)) continue;
        share = std::max(share, kLow + (kLowLetters.find(unit) == kLowLetters.npos ? kRise : 0));
    }
    return share > 0 && !StandsOnBaseline(word) ? share + kDescent : share;
}

double SizeOf(const OcrLine& line) {
    std::vector<base::WeightedValue> sizes;
    for (const OcrWord& word : line.words) {
        if (const double share = ShareOfLine(word); share > 0) {
            sizes.push_back({word.box.Height() / share, static_cast<double>(word.text.size())});
        }
    }
    return sizes.empty() ? line.words[0].box.Height() : base::MedianOf(std::move(sizes));
}

// Lines of one size come out a little different, and whoever reads the text back would take them for parts of the page
// that have nothing to do with each other. `lines` are in the order of their sizes.
void ShareSizes(std::span<OcrLine* const> lines) {
    constexpr double kLeast = 0.8, kMost = 1.15;
    if (lines.empty()) return;
    std::vector<base::WeightedValue> sizes;
    for (const OcrLine* line : lines) sizes.push_back({line->size, static_cast<double>(line->words.size())});
    const double usual = base::MedianOf(std::move(sizes));
    const auto place = [&](double size) {
        return std::ranges::lower_bound(lines, size, {}, [](const OcrLine* line) { return line->size; }) -
               lines.begin();
    };
    const auto from = static_cast<size_t>(place(kLeast * usual)), to = static_cast<size_t>(place(kMost * usual));
    ShareSizes(lines.first(from));
    ShareSizes(lines.subspan(to));
    for (OcrLine* line : lines.subspan(from, to - from)) line->size = usual;
}

// The rules between a table's cells are read as strokes, and are higher than one that was typed.
bool IsRule(const OcrWord& word, double size) {
    constexpr double kHighestStroke = 1.2;
    return word.text == u"|" && word.box.Height() > kHighestStroke * size;
}

// A word's box hugs its letters, so "a", "the" and "by" would differ in size and baseline. Words far from the common
// baseline keep their boxes.
void AlignLine(OcrLine& line) {
    constexpr double kReach = 0.5;  // of the size
    std::vector<base::WeightedValue> bottoms;
    for (const OcrWord& word : line.words) {
        const bool stands = StandsOnBaseline(word);
        bottoms.push_back({word.box.y1 - (stands ? 0 : kOcrDescent * line.size), stands ? 1000.0 : 1.0});
    }
    const double baseline = base::MedianOf(std::move(bottoms));
    for (OcrWord& word : line.words) {
        if (std::abs(word.box.y1 - baseline) > kReach * line.size) continue;
        word.box.y1 = baseline + kOcrDescent * line.size;
        word.box.y0 = word.box.y1 - line.size;
    }
}

// Whether a letter is of a script that has no blanks between its words, from Thai to Japanese; Korean has them.
bool IsUnspaced(char16_t unit) {
    constexpr std::pair<char16_t, char16_t> kScripts[] = {{0x0E00, 0x109F}, {0x1780, 0x17FF}, {0x2E80, 0x312F},
                                                          {0x3190, 0xA4CF}, {0xF900, 0xFAFF}, {0xFF00, 0xFFEF}};
    return std::ranges::any_of(kScripts, [unit](const auto& s) { return unit >= s.first && unit <= s.second; });
}

// The gap between the ink of two characters is no blank, unless one would have room in it.
void PartWords(OcrLine& line) {
    constexpr double kCharacter = 0.65;  // of the size, which counts what reaches below the line, too
    for (size_t i = 0; i + 1 < line.words.size(); ++i) {
        OcrWord &word = line.words[i], &next = line.words[i + 1];
        word.hasBlankBehind = !IsUnspaced(word.text.back()) && !IsUnspaced(next.text.front());
        // The box of one may also reach over the other, which would part the words as well.
        const double gap = next.box.x0 - word.box.x1;
        if (!word.hasBlankBehind && next.box.x0 > word.box.x0 && gap < kCharacter * line.size)
            word.box.x1 = next.box.x0;
    }
}

// A line tells by its first and its last word which way it is read.
int32_t TurnOf(const tavro::Rect& first, const tavro::Rect& last) {
    const double right = last.x0 + last.x1 - first.x0 - first.x1, down = last.y0 + last.y1 - first.y0 - first.y1;
    if (std::abs(right) >= std::abs(down)) return right < 0 ? 2 : 0;
    return down > 0 ? 1 : 3;
}

}  // namespace

int32_t TurnOfPage(const std::vector<ReadLine>& lines) {
    constexpr size_t kLeast = 3;  // characters
    std::array<size_t, 4> signsOfTurn{};
    ptrdiff_t level = 0;  // more words than upright ones
    const ReadLine* above = nullptr;
    for (const ReadLine& line : lines) {
        // In a table each line may have one word. The next line is a quarter turn from where a line goes.
        if (above) ++signsOfTurn[static_cast<size_t>(TurnOf(above->front().box, line.front().box) + 3) % 4];
        above = &line;
        if (line.size() > 1) signsOfTurn[static_cast<size_t>(TurnOf(line.front().box, line.back().box))] += line.size();
        for (const ReadWord& word : line) {
            if (word.IsSure() && word.text.size() >= kLeast) level += word.box.Height() > word.box.Width() ? -1 : 1;
        }
    }
    const size_t turn = level < 0 ? 1 : 0, other = turn + 2;
    return static_cast<int32_t>(signsOfTurn[other] > signsOfTurn[turn] ? other : turn);
}

std::vector<OcrWord> ArrangeLines(std::vector<OcrLine> lines, int32_t turnOfPage) {
    for (OcrLine& line : lines) {
        const int32_t turn = line.words.size() > 1 ? TurnOf(line.words.front().box, line.words.back().box) : turnOfPage;
        for (OcrWord& word : line.words) {
            word.turn = turn;
            word.box = UprightFrom(turn).Apply(word.box);
        }
        line.box = line.words[0].box;
        for (const OcrWord& word : line.words) line.box = line.box.United(word.box);
    }
    lines = JoinTableRows(std::move(lines));
    std::vector<OcrLine*> bySize;
    for (OcrLine& line : lines) {
        line.size = SizeOf(line);
        std::erase_if(line.words, [&](const OcrWord& word) { return IsRule(word, line.size); });
        bySize.push_back(&line);
    }
    std::ranges::sort(bySize, {}, [](const OcrLine* line) { return line->size; });
    ShareSizes(bySize);
    std::vector<OcrWord> words;
    for (OcrLine& line : lines) {
        AlignLine(line);
        PartWords(line);
        for (OcrWord& word : line.words) {
            word.box = UprightFrom(word.turn).Inverted().Apply(word.box);
            words.push_back(std::move(word));
        }
    }
    return words;
}

}  // namespace rireriredor::pages
