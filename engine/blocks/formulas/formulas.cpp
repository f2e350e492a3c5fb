/*
 * Finds the boxes of formulas that stand apart from the text of a page. The words are gathered
 * into strips along their baselines, and strips that don't read as text are grouped with near ones
 * that follow them. A group counts as a formula if it has signs of mathematics and also a large
 * sign or a fraction, with no text right beside it. Its box is then widened up to its neighbours.
 * The sheet's words and `fonts` run in parallel: one font kind for each word, at the same index.
 */
#include "engine/blocks/formulas/formulas.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/sheet/sheet_lines.h"
#include "platform/base/median.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr char16_t kRoot = 0x221A;
constexpr std::u16string_view kLargeSigns = u"\u2211\u220F\u222B\u222C\u222D\u222E\u22C3\u22C2";
constexpr std::u16string_view kSigns = u"=<>\u2264\u2265\u2260\u2248\u2261\u00B1\u2208\u2192\u221E\u2202\u2207\u00D7";

bool HasAny(std::u16string_view text, std::u16string_view signs) {
    return text.find_first_of(signs) != text.npos;
}
bool HasBracketPiece(std::u16string_view text) {
    return std::ranges::any_of(text, [](char16_t unit) { return unit >= 0x239B && unit <= 0x23AE; });
}

// "web" in "<web.org>". What formulas are made of is shorter.
bool IsPlainWord(std::u16string_view text) {
    constexpr size_t kLeast = 3;
    // A text of nothing but opening signs gives `npos`, which the minimum turns into its size, so
    // it ends up empty and is no word.
    text.remove_prefix(std::min(text.find_first_not_of(u"<([{\"'\u201C\u201E\u2018\u00AB"), text.size()));
    return text.size() >= kLeast && std::ranges::all_of(text.substr(0, kLeast), base::IsLetter);
}

// Words that follow each other on a baseline.
struct Strip {
    // The box grows with the words, but `y` and `size` stay those of the first one.
    Rect box;
    double y = 0, size = 0;
    size_t letters = 0, others = 0;  // of plain words, and all else
    bool hasSigns = false, hasLargeSigns = false, isNumber = false;

    bool isSmall = false;  // as what stands below a sum

    // Plain words must make up at least half: "for x = 1" has 3 letters and 3 others and is still
    // text. Small strips need 8 letters, so that a short condition below a sum stays with it.
    bool IsText() const { return letters > 1 && letters >= others && !(isSmall && letters < 8); }
};

class FormulaFinder {
  public:
    FormulaFinder(const PageSheet& sheet, const std::vector<FormulaFont>& fonts) : sheet_(sheet), fonts_(fonts) {}

    std::vector<Rect> Find() {
        AddStrips();
        std::vector<base::WeightedValue> sizes;
        // Weighted by letters of plain words, so that strips without any have no say in the usual
        // size.
        for (const Strip& strip : strips_) sizes.push_back({strip.size, static_cast<double>(strip.letters)});
        const double usual = base::MedianOf(std::move(sizes));
        // Has to wait until the strips are complete, and to come before the first IsText, which
        // reads it. With a usual size of 10, strips below 8.5 are small.
        for (Strip& strip : strips_) strip.isSmall = strip.size < 0.85 * usual;
        std::vector<Rect> found;
        for (size_t first = 0, end = 0; first < strips_.size(); first = end) {
            end = first + 1;
            if (strips_[first].IsText()) continue;
            Rect box = strips_[first].box;
            // Nearness is measured from the box of the whole group, which grows with each strip,
            // so a fraction's lower part may be reached by way of its bar's neighbours.
            while (end < strips_.size() && !strips_[end].IsText() && IsNear(box, strips_[end]))
                box = box.United(strips_[end++].box);
            if (IsFormula(first, end, box)) found.push_back(WithRoom(box, first, end));
        }
        return found;
    }

  private:
    void AddStrips() {
        constexpr double kSameLine = 0.1, kWidestGap = 2.5;  // of the size of letters
        for (uint32_t i = 0; i < sheet_.words.size(); ++i) {
            const SheetWord& word = sheet_.words[i];
            const Rect box = BoxOfWord(word);
            // For words of size 10 the baselines may differ by less than 1 and the gap must be
            // under 25. A word that starts left of the strip begins a new one, as at a line break.
            const bool goesOn = !strips_.empty() && std::abs(word.y - strips_.back().y) < kSameLine * word.size &&
                                word.left - strips_.back().box.x1 < kWidestGap * word.size &&
                                word.left > strips_.back().box.x0;
            if (!goesOn) strips_.push_back({box, word.y, word.size});
            Strip& strip = strips_.back();
            strip.box = strip.box.United(box);
            const std::u16string_view text = TextOfWord(sheet_, i);
            const bool isPlain = fonts_[i] == FormulaFont::None && IsPlainWord(text);
            (isPlain ? strip.letters : strip.others) += text.size();
            strip.hasLargeSigns |=
                fonts_[i] == FormulaFont::LargeSigns || HasAny(text, kLargeSigns) || HasBracketPiece(text) || IsRoot(i);
            strip.hasSigns |= fonts_[i] != FormulaFont::None || HasAny(text, kSigns);
            const size_t bracket = std::u16string_view(u"([{").find(text.front());
            // Set anew by each word, so only a strip of a single word can be a number. "(12)" is
            // one: 3 to 8 units long, with a closing bracket that fits the opening one.
            strip.isNumber =
                !goesOn && text.size() > 2 && text.size() < 9 && bracket != text.npos && text.back() == u")]}"[bracket];
        }
    }

    // A root has something below it. By itself the sign ticks something off.
    bool IsRoot(uint32_t i) const {
        constexpr double kNear = 0.3;  // of the size of letters
        const SheetWord& root = sheet_.words[i];
        const std::u16string_view text = TextOfWord(sheet_, i);
        if (text.find(kRoot) == text.npos) return false;
        // Close to the sign's right edge, and less than one size above or below its baseline.
        const auto isAt = [&](double x, double y) {
            return std::abs(x - root.right) < kNear * root.size && std::abs(y - root.y) < root.size;
        };
        // Something behind the sign in the same word, as in "√2", is enough. Otherwise a word or a
        // level line has to start at its right edge.
        return text.back() != kRoot ||
               std::ranges::any_of(sheet_.words, [&](const SheetWord& word) { return isAt(word.left, word.y); }) ||
               std::ranges::any_of(sheet_.rules, [&](const Rect& rule) {
                   return rule.Width() > rule.Height() && isAt(rule.x0, rule.y0);
               });
    }

    static bool IsNear(const Rect& box, const Strip& strip) {
        constexpr double kFarDown = 1.2, kFarAcross = 4;
        // Both distances are negative where the two overlap. For a strip of size 10 the limits are
        // 12 down and 40 across.
        const double down = std::max(strip.box.y0 - box.y1, box.y0 - strip.box.y1);
        const double across = std::max(strip.box.x0 - box.x1, box.x0 - strip.box.x1);
        // Its number may stand far away.
        const bool isOnLine = strip.y > box.y0 && strip.y < box.y1;
        // A number on the group's line is let off the limit across, but not the one down.
        return down < kFarDown * strip.size && (across < kFarAcross * strip.size || (strip.isNumber && isOnLine));
    }

    // A line with something above and below it. What has wide gaps there are the cells of a table, and it touches what
    // it underlines.
    bool HasFraction(const Rect& box) const {
        // Whether the words between two heights and within the ends of the line could be one half
        // of a fraction.
        const auto holds = [&](const Rect& rule, double from, double to) {
            constexpr double kWidestGap = 1.5, kUnderline = 0.16;  // of the size of letters
            std::vector<const SheetWord*> words;
            for (const SheetWord& word : sheet_.words) {
                const double middle = MiddleHeightOf(word);
                if (middle > from && middle < to && word.left > rule.x0 - 2 && word.right < rule.x1 + 2)
                    words.push_back(&word);
            }
            // Gaps are taken between neighbours, which needs the words from left to right.
            std::ranges::sort(words, {}, &SheetWord::left);
            const auto isApart = [&](const SheetWord* one, const SheetWord* next) {
                return next->left - one->right > kWidestGap * one->size;
            };
            // A baseline just above the line, less than 1.6 away at size 10, means underlined.
            // Words below the line give a negative distance and never count as such.
            const auto isUnderlined = [&](const SheetWord* word) {
                const double below = (rule.y0 + rule.y1) / 2 - word->y;
                return below > 0 && below < kUnderline * word->size;
            };
            return !words.empty() && std::ranges::adjacent_find(words, isApart) == words.end() &&
                   !std::ranges::all_of(words, isUnderlined);
        };
        // The line has to be long and thin and lie within the group. For one at a height of 200,
        // words with their middles between 186 and 200 and others between 200 and 214 are needed.
        return std::ranges::any_of(sheet_.rules, [&](const Rect& rule) {
            constexpr double kReach = 14, kShortest = 3;
            const double y = (rule.y0 + rule.y1) / 2;
            return rule.Width() > kShortest && rule.Width() > 4 * rule.Height() && y > box.y0 && y < box.y1 &&
                   rule.x0 > box.x0 - 4 && rule.x1 < box.x1 + 4 && holds(rule, y - kReach, y) &&
                   holds(rule, y, y + kReach);
        });
    }

    bool IsFormula(size_t first, size_t end, const Rect& box) const {
        bool hasSigns = false, hasLarge = false;
        for (size_t i = first; i < end; ++i) {
            hasSigns |= strips_[i].hasSigns;
            hasLarge |= strips_[i].hasLargeSigns;
        }
        // A large sign in the middle of a text is none by itself: neither side of it may have words.
        const auto isBesideText = [&](size_t i) {
            const Strip& text = strips_[i];
            return text.IsText() && text.y > box.y0 && text.y < box.y1 &&
                   std::max(text.box.x0 - box.x1, box.x0 - text.box.x1) < text.size;
        };
        // Strips follow each other in the order of the words, so the neighbours in the list are
        // the ones looked at.
        if ((first > 0 && isBesideText(first - 1)) || (end < strips_.size() && isBesideText(end))) return false;
        // Signs alone, as in "a = b", don't make a formula here.
        return hasSigns && (hasLarge || HasFraction(box));
    }

    // Large signs are higher than their letters: up to the lines above and below.
    Rect WithRoom(Rect box, size_t first, size_t end) const {
        constexpr double kMost = 1.6, kAscent = 0.75, kDescent = 0.25;
        const double size = strips_[first].size;
        // With a size of 10 and a box that starts at 100, the top begins at 84. A line above with
        // its baseline at 90 and the same size reaches down to 92.5, which then becomes the top.
        double top = box.y0 - kMost * size, bottom = box.y1 + kMost * size;
        for (size_t i = 0; i < strips_.size(); ++i) {
            const Strip& other = strips_[i];
            // Strips to the left or right don't limit the height.
            if ((i >= first && i < end) || other.box.x1 < box.x0 || other.box.x0 > box.x1) continue;
            if (other.y < box.y0 + size / 2) top = std::max(top, other.y + kDescent * other.size);
            if (other.y > box.y1) bottom = std::min(bottom, other.y - kAscent * other.size);
        }
        // Nor does it reach over the lines of its cell.
        for (const Rect& rule : sheet_.rules) {
            // Only level lines that span the whole box count, so short bars inside the formula
            // don't cut it.
            if (rule.Width() < rule.Height() || rule.x0 > box.x0 || rule.x1 < box.x1) continue;
            if (rule.y1 < box.y0 + size / 4) top = std::max(top, rule.y1);
            if (rule.y0 > box.y1 - size / 4) bottom = std::min(bottom, rule.y0);
        }
        // Neighbours may reach into the box; the result still never gets smaller than it was.
        return {box.x0 - 2, std::min(top, box.y0), box.x1 + 2, std::max(bottom, box.y1)};
    }

    const PageSheet& sheet_;
    const std::vector<FormulaFont>& fonts_;
    std::vector<Strip> strips_;
};

}  // namespace

FormulaFont FormulaFontOf(std::string_view baseName) {
    constexpr std::string_view kLarge[] = {"cmex",  "txex", "pxex", "ntxex", "newtxex", "mtex", "lmmathextension",
                                           "esint", "euex"};
    constexpr std::string_view kPlain[] = {"cmmi", "cmsy", "cmbsy", "msam", "msbm", "txsy", "txmi",   "newtx", "pxsy",
                                           "pxmi", "mtsy", "stixm", "xits", "rsfs", "eufm", "stmary", "ntxmi", "ntxsy"};
    const std::string name = base::ToLowerAscii(baseName);
    const auto begins = [&](std::string_view start) { return name.starts_with(start); };
    // Asked before the others, since "lmmathextension" has "math" in it too.
    if (std::ranges::any_of(kLarge, begins)) return FormulaFont::LargeSigns;
    const bool isPlain = std::ranges::any_of(kPlain, begins) || name.find("math") != std::string::npos;
    return isPlain ? FormulaFont::Signs : FormulaFont::None;
}

std::vector<Rect> FindFormulas(const PageSheet& sheet, const std::vector<FormulaFont>& fonts) {
    return FormulaFinder(sheet, fonts).Find();
}

}  // namespace tavro
