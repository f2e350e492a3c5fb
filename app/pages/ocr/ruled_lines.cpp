#include "app/pages/ocr/ruled_lines.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace rireriredor::pages {
namespace {

// The picture along one of its sides: lines of pixels, each beside the one before.
class Lines {
  public:
    Lines(GreyPicture& picture, float zoom, bool isUpright)
        : pixels_(picture.pixels.data()),
          length_(isUpright ? picture.height : picture.width),
          count_(isUpright ? picture.width : picture.height),
          along_(isUpright ? picture.width : 1),
          across_(isUpright ? 1 : picture.width),
          shortest_(Pixels(kShortest, zoom)),
          thickest_(Pixels(kThickest, zoom)),
          widestGap_(Pixels(kWidestGap, zoom)) {}

    // All are found before one is erased: a rule lies on several lines, each of which has gaps. How many there were.
    int32_t EraseRules() {
        std::vector<Rule> rules;
        for (int32_t line = 0; line < count_; ++line) {
            int32_t start = -1, end = 0;  // of dark pixels with small gaps
            for (int32_t i = 0; i <= length_; ++i) {
                const bool isDark = i < length_ && IsDark(i, line);
                if (start >= 0 && (i == length_ || i - end > widestGap_)) {
                    if (const Rule rule{start, end, line}; IsRule(rule)) rules.push_back(rule);
                    start = -1;
                }
                if (!isDark) continue;
                if (start < 0) start = i;
                end = i + 1;
            }
        }
        int32_t count = 0, last = -kApart;
        for (const Rule& rule : rules) {
            count += rule.line - std::exchange(last, rule.line) >= kApart;
            Erase(rule);
        }
        return count;
    }

  private:
    struct Rule {
        int32_t start, end, line;
    };

    // Points. No stroke of a letter is as long and as thin.
    static constexpr double kShortest = 30, kThickest = 2.5, kWidestGap = 0.8;
    static constexpr uint8_t kPaper = 215;  // and brighter
    static constexpr int32_t kApart = 10;   // lines, which two rules are at least

    static int32_t Pixels(double points, float zoom) {
        return std::max(1, static_cast<int32_t>(std::lround(points * zoom)));
    }
    uint8_t& At(int32_t i, int32_t line) const {
        return pixels_[static_cast<ptrdiff_t>(i) * along_ + static_cast<ptrdiff_t>(line) * across_];
    }
    bool IsDark(int32_t i, int32_t line) const { return line >= 0 && line < count_ && At(i, line) < kPaper; }

    // The first line that is not dark on one side, or what is too far.
    int32_t EdgeFrom(int32_t i, int32_t line, int32_t step) const {
        const int32_t tooFar = line + step * (thickest_ + 1);
        while (line != tooFar && IsDark(i, line)) line += step;
        return line;
    }

    bool IsRule(const Rule& rule) const {
        constexpr double kFree = 0.85;  // the rest touches letters and other rules
        if (rule.end - rule.start < shortest_) return false;
        int32_t free = 0;
        for (int32_t i = rule.start; i < rule.end; ++i) {
            free += EdgeFrom(i, rule.line, 1) - EdgeFrom(i, rule.line, -1) - 1 <= thickest_;
        }
        return free >= kFree * (rule.end - rule.start);
    }

    void Erase(const Rule& rule) const {
        for (int32_t i = rule.start; i < rule.end; ++i) {
            const int32_t before = EdgeFrom(i, rule.line, -1), behind = EdgeFrom(i, rule.line, 1);
            if (behind - before - 1 > thickest_) continue;
            // Its edges are grey.
            for (int32_t k = std::max(before, 0); k <= std::min(behind, count_ - 1); ++k) At(i, k) = 0xFF;
        }
    }

    uint8_t* pixels_;
    int32_t length_, count_;
    ptrdiff_t along_, across_;
    int32_t shortest_, thickest_, widestGap_;
};

}  // namespace

bool EraseRules(GreyPicture& picture, float zoom) {
    constexpr int32_t kLeastOfTable = 3;
    int32_t count = 0;
    // Where they cross, the upright ones are still whole when their turn comes.
    for (const bool isUpright : {false, true}) count += Lines(picture, zoom, isUpright).EraseRules();
    return count >= kLeastOfTable;
}

}  // namespace rireriredor::pages
