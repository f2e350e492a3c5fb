/*
 * Turns the cell joints of a line into word joints where the lines next to it show that its gaps
 * lie inside a sentence. JoinRunningText visits the lines from the top and then from the bottom,
 * and RunningText changes their joints in place. A joined line has no cell joint left, so a later
 * visit leaves it as it is. Each line needs at least one item and its joint, for the first ones
 * are read without asking.
 */
#include "engine/content/reading/running_text.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "engine/content/reading/amounts.h"
#include "engine/content/reading/sentences.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// The joint of an item lies between it and the one before, so that of the first item is passed
// over.
bool IsOneText(const JoinedLine& line) {
    return std::find(line.joints.begin() + 1, line.joints.end(), Joint::Cell) == line.joints.end();
}

// Only the first items are measured. With letters 10 high, the baselines must be less than 17
// apart and the heights must differ by less than 1.
bool AreNeighbours(const JoinedLine& upper, const JoinedLine& lower) {
    constexpr double kPitch = 1.7, kSameSize = 0.1;  // text heights
    const PageTextItem &one = upper.items[0], &other = lower.items[0];
    return one.y - other.y < kPitch * other.height && std::abs(one.height - other.height) < kSameSize * other.height;
}

// Whether a line of a text covers this place.
bool RunsAcross(const JoinedLine& line, double left, double right) {
    constexpr size_t kLeastWords = 5;
    return line.items.size() >= kLeastWords && line.items.front().left <= left && line.items.back().right >= right;
}

// Opening quotes and brackets are skipped: "(net" counts by its n. A word of nothing else has no
// letter, and the answer is no.
bool BeginsInLowerCase(ItemLine line) {
    const std::u16string& word = line[0].text;
    const size_t letter = word.find_first_not_of(u"([\"'\u201C\u201E\u2018\u00AB");
    return letter != word.npos && base::IsLowerCase(word[letter]);
}

// Whether a line has a gap between two cells there.
bool HasGapAt(const JoinedLine& line, double left, double right) {
    // Gaps need only overlap: one from 110 to 140 counts for a place from 100 to 120, but one that
    // begins at 120 doesn't.
    for (size_t i = 1; i < line.items.size(); ++i) {
        if (line.joints[i] == Joint::Cell && line.items[i - 1].right < right && line.items[i].left > left) return true;
    }
    return false;
}

class RunningText {
  public:
    explicit RunningText(std::vector<JoinedLine>& lines) : lines_(lines) {}

    // Joins all gaps of the line or none: the first that fails a test ends the visit before a
    // joint is changed.
    void JoinAt(size_t i) {
        JoinedLine& line = lines_[i];
        if (IsOneText(line) || line.items[0].known.table) return;
        const JoinedLine* above = i > 0 && AreNeighbours(lines_[i - 1], line) ? &lines_[i - 1] : nullptr;
        const JoinedLine* below =
            i + 1 < lines_.size() && AreNeighbours(line, lines_[i + 1]) ? &lines_[i + 1] : nullptr;
        const bool comesFromAbove = above && IsOneSentence(*above, line),
                   goesOnBelow = below && IsOneSentence(line, *below);
        if (!comesFromAbove && !goesOnBelow) return;
        for (size_t item = 1; item < line.items.size(); ++item) {
            if (line.joints[item] != Joint::Cell) continue;
            const double left = line.items[item - 1].right, right = line.items[item].left;
            const bool isInText =
                (comesFromAbove && RunsAcross(*above, left, right)) || (goesOnBelow && RunsAcross(*below, left, right));
            // A gap in either neighbour forbids the join, even in one that the sentence doesn't
            // reach. So two neighbours whose gaps overlap both keep them.
            const bool isInTable = (above && HasGapAt(*above, left, right)) || (below && HasGapAt(*below, left, right));
            if (!isInText || isInTable || !MayBeBlank(line, item)) return;
        }
        std::replace(line.joints.begin() + 1, line.joints.end(), Joint::Cell, Joint::Word);
    }

  private:
    // Whether a sentence goes on from a line to the next.
    static bool IsOneSentence(const JoinedLine& line, const JoinedLine& next) {
        constexpr double kIndent = 3;  // text heights
        return std::abs(line.items[0].left - next.items[0].left) < kIndent * next.items[0].height &&
               !EndsSentence(line.items.back().text) && BeginsInLowerCase(next.items);
    }

    static bool MayBeBlank(const JoinedLine& line, size_t item) {
        constexpr double kWidest = 4;  // text heights
        const PageTextItem &before = line.items[item - 1], &next = line.items[item];
        const auto isBetween = [&](double edge) { return edge > before.right && edge < next.left; };
        // With letters 10 high, the gap must be less than 40 wide. An amount on either side keeps
        // it, as does an edge strictly inside it.
        return next.left - before.right < kWidest * next.height && !IsAmount(next.text) && !IsAmount(before.text) &&
               std::ranges::none_of(line.edges, isBetween);
    }

    std::vector<JoinedLine>& lines_;
};

}  // namespace

void JoinRunningText(std::vector<JoinedLine>& lines) {
    RunningText text(lines);
    for (size_t i = 0; i < lines.size(); ++i) text.JoinAt(i);
    for (size_t i = lines.size(); i-- > 0;) text.JoinAt(i);
}

}  // namespace tavro
