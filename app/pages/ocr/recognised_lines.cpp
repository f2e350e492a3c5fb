#include "app/pages/ocr/recognised_lines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <utility>

#include "app/pages/ocr/table_rows.h"
#include "platform/base/median.h"

namespace rireriredor::pages {
namespace {

// Whether the box of a word ends at the baseline of its line.
bool StandsOnBaseline(const OcrWord& word) {
    constexpr std::u16string_view kReachBelow = u"gjpqyJQ,;()[]{}|/\\_§µ„‚“”‘’'\"*-–—~^°·";
    return word.text.find_first_of(kReachBelow) == std::u16string::npos;
}

double MiddleOf(const OcrWord& word) {
    return (word.box.x0 + word.box.x1) / 2;
}

// How much lines sink on their way to the right, as an angle. Few words don't tell.
double SlantOf(std::span<const OcrLine> lines) {
    constexpr double kFarEnough = 10, kMost = 0.1, kLeast = 0.001;  // the first in heights of a word
    constexpr size_t kLeastPairs = 8;
    std::vector<base::WeightedValue> slopes;
    for (const OcrLine& one : lines) {
        const std::vector<OcrWord>& line = one.words;
        for (size_t i = 0; i < line.size(); ++i) {
            for (size_t j = i + 1; StandsOnBaseline(line[i]) && j < line.size(); ++j) {
                const double along = MiddleOf(line[j]) - MiddleOf(line[i]);
                if (along < kFarEnough * line[i].box.Height() || !StandsOnBaseline(line[j])) continue;
                slopes.push_back({(line[j].box.y1 - line[i].box.y1) / along, along});
            }
        }
    }
    const double slant = slopes.size() < kLeastPairs ? 0 : std::atan(base::MedianOf(std::move(slopes)));
    return std::abs(slant) < kLeast || std::abs(slant) > kMost ? 0 : slant;
}

// From the box around a slanted word to that of the same word when it is level.
void Shrink(tavro::Rect& box, double sine) {
    const double x = std::min(sine * box.Height(), box.Width() / 2) / 2,
                 y = std::min(sine * box.Width(), box.Height() / 2) / 2;
    box = {box.x0 + x, box.y0 + y, box.x1 - x, box.y1 - y};
}

// A word's box hugs its letters, so "a", "the" and "by" would differ in size and baseline, and whoever reads the text
// back would take them for several lines. Words far from the common baseline keep their boxes.
void AlignLine(std::span<OcrWord> line) {
    constexpr double kTallestLetters = 1.5, kReach = 0.5;  // of the usual word's height; of the font size
    if (line.size() < 2) return;
    std::vector<base::WeightedValue> heights, bottoms;
    for (const OcrWord& word : line) {
        const bool stands = StandsOnBaseline(word);
        heights.push_back({word.box.Height(), 1});
        bottoms.push_back({word.box.y1 - (stands ? 0 : kOcrDescent * word.box.Height()), stands ? 1000.0 : 1.0});
    }
    const double usual = base::MedianOf(std::move(heights)), baseline = base::MedianOf(std::move(bottoms));
    double size = usual;
    for (const OcrWord& word : line) {
        if (word.box.Height() <= kTallestLetters * usual) size = std::max(size, word.box.Height());
    }
    for (OcrWord& word : line) {
        if (std::abs(word.box.y1 - baseline) > kReach * size) continue;
        word.box.y1 = baseline + kOcrDescent * size;
        word.box.y0 = word.box.y1 - size;
    }
}

// The recogniser's boxes touch, or leave gaps of any width, and only a gap tells a reader of the text where a word
// ends, and a wide one where a column does. So all blanks get one width.
void PartWords(std::span<OcrWord> line) {
    constexpr double kBlank = 0.25, kWidestBlank = 0.6;  // of the font size
    constexpr char16_t kFirstUnspacedLetter = 0x0E00;    // Thai; the scripts of East Asia follow
    for (size_t i = 1; i < line.size(); ++i) {
        tavro::Rect& box = line[i - 1].box;
        const double next = line[i].box.x0, end = next - kBlank * box.Height();
        const bool isSpaced = line[i - 1].text[0] < kFirstUnspacedLetter;
        if (isSpaced && next - box.x1 < kWidestBlank * box.Height() && end > MiddleOf(line[i - 1])) box.x1 = end;
    }
}

// A line tells by its words which way it is read.
int32_t TurnOf(std::span<const OcrWord> line) {
    if (line.size() < 2) return 0;
    const tavro::Rect &first = line.front().box, &last = line.back().box;
    const double right = last.x0 + last.x1 - first.x0 - first.x1, down = last.y0 + last.y1 - first.y0 - first.y1;
    if (std::abs(right) >= std::abs(down)) return right < 0 ? 2 : 0;
    return down > 0 ? 1 : 3;
}

}  // namespace

tavro::Rect MovedBy(const tavro::Rect& box, const tavro::Matrix& matrix) {
    const tavro::Point before{(box.x0 + box.x1) / 2, (box.y0 + box.y1) / 2}, after = matrix.Apply(before);
    const double x = after.x - before.x, y = after.y - before.y;
    return {box.x0 + x, box.y0 + y, box.x1 + x, box.y1 + y};
}

// On a page that lay askew the words of a line go down or up like steps, each of them level: programs that read the
// text back cut slanted words into pieces.
std::vector<OcrWord> ArrangeLines(std::vector<OcrLine> lines) {
    std::array<size_t, 4> wordsOfTurn{};
    for (const OcrLine& line : lines) {
        if (line.words.size() > 1) wordsOfTurn[static_cast<size_t>(TurnOf(line.words))] += line.words.size();
    }
    const auto usual = static_cast<int32_t>(std::ranges::max_element(wordsOfTurn) - wordsOfTurn.begin());
    for (OcrLine& line : lines) {
        const int32_t turn = line.words.size() > 1 ? TurnOf(line.words) : usual;
        for (OcrWord& word : line.words) {
            word.turn = turn;
            word.box = UprightFrom(turn).Apply(word.box);
        }
    }
    const double slant = SlantOf(lines), cosine = std::cos(slant), sine = std::sin(slant);
    const tavro::Matrix level{cosine, -sine, sine, cosine, 0, 0}, askew = level.Inverted();
    for (OcrLine& line : lines) {
        for (OcrWord& word : line.words) {
            Shrink(word.box, std::abs(sine));
            word.box = MovedBy(word.box, level);
        }
        line.box = line.words[0].box;
        for (const OcrWord& word : line.words) line.box = line.box.United(word.box);
    }
    std::vector<OcrWord> words;
    for (OcrLine& line : JoinTableRows(std::move(lines))) {
        AlignLine(line.words);
        PartWords(line.words);
        for (OcrWord& word : line.words) {
            word.box = MovedBy(word.box, askew);
            word.box = UprightFrom(word.turn).Inverted().Apply(word.box);
            words.push_back(std::move(word));
        }
    }
    return words;
}

}  // namespace rireriredor::pages
