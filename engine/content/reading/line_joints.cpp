#include "engine/content/reading/line_joints.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <utility>

#include "engine/content/reading/amounts.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/running_text.h"
#include "platform/base/median.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

using base::IsDigit;

constexpr double kSameLine = 0.4, kWordGap = 0.12;  // text heights

// ---- Marks

// Marks of footnotes and exponents stand higher than the line that they belong to, indices lower, and they may be drawn
// long after it.
void LevelMarks(std::vector<PageTextItem>& items) {
    constexpr double kSmaller = 0.87, kLeast = 0.12, kMost = 0.7, kNear = 0.3;  // the last of text heights
    constexpr size_t kLongest = 4;
    std::vector<const PageTextItem*> byEnd;
    for (const PageTextItem& item : items) byEnd.push_back(&item);
    std::ranges::sort(byEnd, {}, &PageTextItem::right);
    std::vector<std::pair<size_t, const PageTextItem*>> marks;
    for (size_t i = 0; i < items.size(); ++i) {
        const PageTextItem& item = items[i];
        if (item.text.size() > kLongest) continue;
        auto other = std::ranges::lower_bound(byEnd, item.left - kNear * item.height, {}, &PageTextItem::right);
        for (; other != byEnd.end() && (*other)->right < item.left + kNear * item.height; ++other) {
            const double above = item.y - (*other)->y, height = (*other)->height;
            const double offset = std::abs(above);
            if (item.height > kSmaller * height || offset < kLeast * height || offset > kMost * height) continue;
            marks.emplace_back(i, *other);
            break;
        }
    }
    for (const auto& [i, other] : marks) {
        items[i].isRaised = items[i].y > other->y;
        items[i].y = other->y;
    }
}

// ---- Rows

// The blank in front of a word that is read to the left stands at its right: there it belongs to the word before.
void TurnBlanks(std::span<PageTextItem> line) {
    if (!HasRightToLeft(line)) return;
    for (size_t i = line.size(); i-- > 1;) {
        const PageTextItem& before = line[i - 1];
        if (line[i].order + 1 != before.order) continue;
        line[i].followsBlank = before.followsBlank;
        line[i].blanks = before.blanks;
        line[i].blankWidth = before.blankWidth;
    }
}

// Whether texts of one height lie over those of another, as headings that have no room do. `items` go from the top.
std::vector<PageTextItem>::iterator EndOfUpperText(std::vector<PageTextItem>::iterator first,
                                                   std::vector<PageTextItem>::iterator end) {
    constexpr double kApart = 0.15;  // text heights
    const auto next = std::find_if(first, end, [&](const PageTextItem& item) {
        return first->y - item.y > kApart * std::max(item.height, first->height);
    });
    std::vector<const PageTextItem*> upper;
    for (auto item = first; item != next; ++item) upper.push_back(&*item);
    std::ranges::sort(upper, {}, &PageTextItem::left);
    const bool isCovered = std::any_of(next, end, [&](const PageTextItem& item) {
        const auto behind = std::ranges::lower_bound(upper, item.right - item.height, {}, &PageTextItem::left);
        return behind != upper.begin() && (*std::prev(behind))->right > item.left + item.height;
    });
    return isCovered ? next : end;
}

// "On one line" is not transitive, so it cannot be the order of a sort: lines are cut from items sorted by height.
std::vector<ItemLine> SortIntoLines(std::vector<PageTextItem>& items) {
    std::ranges::stable_sort(items, std::greater(), &PageTextItem::y);
    std::vector<ItemLine> lines;
    for (auto first = items.begin(); first != items.end();) {
        const auto reach = std::find_if(first + 1, items.end(), [&](const PageTextItem& item) {
            return first->y - item.y >= kSameLine * std::max(item.height, first->height);
        });
        const auto end = EndOfUpperText(first, reach);
        std::ranges::stable_sort(first, end, {}, &PageTextItem::left);
        TurnBlanks({first, end});
        lines.emplace_back(first, end);
        first = end;
    }
    return lines;
}

// ---- Leaders

bool IsDots(const PageTextItem& item) {
    return item.text.find_first_not_of(u".\u00B7\u2024\u2026") == std::u16string::npos;
}

// Rows of dots that lead the eye to a number begin its cell, and are no text themselves. Those that are there to write
// on are: behind them nothing stands, or a sentence goes on.
void DropLeaders(std::vector<PageTextItem>& items) {
    constexpr double kFarthestDot = 3;  // text heights
    constexpr size_t kLeastDots = 4;
    std::vector<PageTextItem> kept;
    bool hasLeaders = false;
    for (size_t first = 0, end = 0; first < items.size(); first = end) {
        end = first + 1;
        if (!IsDots(items[first])) {
            kept.push_back(std::move(items[first]));
            continue;
        }
        const auto goesOn = [&](const PageTextItem& item) {
            const PageTextItem& before = items[end - 1];
            return std::abs(item.y - before.y) < kSameLine * before.height &&
                   std::abs(item.left - before.right) < kFarthestDot * before.height;
        };
        size_t dots = items[first].text.size();
        for (; end < items.size() && IsDots(items[end]) && goesOn(items[end]); ++end) dots += items[end].text.size();
        const bool isFollowed = end < items.size() && goesOn(items[end]);
        const bool isGap =
            items[end - 1].text.size() >= kLeastDots && !(isFollowed && !base::IsLowerCase(items[end].text[0]));
        const bool isLeader = dots >= kLeastDots && !isGap;
        hasLeaders |= isLeader;
        if (isLeader && isFollowed) items[end].opensCell = true;
        if (!isLeader)
            std::move(items.begin() + static_cast<ptrdiff_t>(first), items.begin() + static_cast<ptrdiff_t>(end),
                      std::back_inserter(kept));
    }
    // Beside long leaders there are short ones.
    const auto isShort = [](const PageTextItem& item) { return item.text.size() < kLeastDots && IsDots(item); };
    if (hasLeaders) std::erase_if(kept, isShort);
    items = std::move(kept);
}

// Upright lines and the sides of backgrounds, which part cells. They are drawn in pieces, one for each row.
class Rules {
  public:
    explicit Rules(std::vector<UprightRule> rules) {
        constexpr double kSamePlace = 0.6, kTouch = 2.5;  // points
        std::ranges::sort(rules, {}, &UprightRule::x);
        for (auto first = rules.begin(), end = first; first != rules.end(); first = end) {
            end =
                std::find_if(first, rules.end(), [&](const UprightRule& one) { return one.x > first->x + kSamePlace; });
            std::sort(first, end, [](const UprightRule& a, const UprightRule& b) { return a.bottom < b.bottom; });
            rules_.push_back(*first);
            for (auto rule = first + 1; rule != end; ++rule) {
                if (rule->bottom > rules_.back().top + kTouch) rules_.push_back(*rule);
                rules_.back().top = std::max(rules_.back().top, rule->top);
            }
        }
    }

    // The upright rules beside a line. A mark behind one word is as high as that alone.
    std::vector<double> Beside(ItemLine line) const {
        constexpr double kLeast = 1.8, kInside = 0.3;  // text heights
        const double height = line[0].height, y = line[0].y + kInside * height;
        std::vector<double> edges;
        for (const UprightRule& rule : rules_) {
            if (rule.bottom < y && rule.top > y && rule.top - rule.bottom >= kLeast * height) edges.push_back(rule.x);
        }
        return edges;
    }
    size_t Count() const { return rules_.size(); }

  private:
    std::vector<UprightRule> rules_;  // from left to right
};

// Takes out those of which several begin or end below one another, but not behind the same words: lines may begin
// alike. In front of each stands another item of the page, which begins with `first`.
std::vector<PageTextItem*> TakeColumns(const PageTextItem* first, std::vector<PageTextItem*>& items) {
    constexpr double kSameEdge = 0.2;  // points
    // "11 pcs." and "56 pcs." are not the same.
    const auto areBehindSame = [first](const PageTextItem* item, const PageTextItem* other) {
        if ((item - 1)->text != (other - 1)->text) return false;
        const auto hasMore = [first](const PageTextItem* one) { return one - 1 > first && (one - 1)->blanks > 0; };
        return !hasMore(item) || !hasMore(other) || (item - 2)->text == (other - 2)->text;
    };
    std::vector<PageTextItem*> columns;
    for (const auto edge : {&PageTextItem::left, &PageTextItem::right}) {
        std::ranges::sort(items, {}, edge);
        std::vector<PageTextItem*> rest;
        for (auto start = items.begin(), end = start; start != items.end(); start = end) {
            end = std::find_if(start, items.end(),
                               [&](const PageTextItem* item) { return item->*edge - (*start)->*edge > kSameEdge; });
            const bool isColumn =
                std::any_of(start, end, [&](const PageTextItem* item) { return !areBehindSame(item, *start); });
            std::vector<PageTextItem*>& group = isColumn ? columns : rest;
            group.insert(group.end(), start, end);
        }
        items = std::move(rest);
    }
    return columns;
}

// What a page says about its blanks.
struct BlankHabits {
    bool areDrawn = false;  // so that words without one between them were placed apart
    double width = 0;       // of most that are drawn, in text heights
};
// Narrow columns may stand no further apart than words. Where blanks are drawn, these cells are told here.
BlankHabits FindHabits(std::span<PageTextItem> items) {
    constexpr double kWidest = 0.7;  // text heights
    size_t drawn = 0;
    std::vector<base::WeightedValue> widths;
    std::vector<PageTextItem*> placed;
    const auto isWide = [](const PageTextItem* item) {
        return item->left - (item - 1)->right > kWidest * item->height;
    };
    for (size_t i = 1; i < items.size(); ++i) {
        if (!items[i].followsBlank) continue;
        if (items[i].blanks == 0) placed.push_back(&items[i]);
        if (isWide(&items[i])) continue;
        drawn += items[i].blanks > 0;
        if (items[i].blanks == 1) widths.push_back({items[i].blankWidth / items[i].height, 1});
    }
    const std::vector<PageTextItem*> columns = TakeColumns(items.data(), placed);
    std::erase_if(placed, isWide);
    const bool areDrawn = drawn > 4 * placed.size();
    for (PageTextItem* item : columns) item->opensCell |= areDrawn;
    return {areDrawn, base::MedianOf(std::move(widths))};
}

// A number with another sign in it than blanks.
bool HasDecimals(std::u16string_view text) {
    const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text);
    return number && number->digits.find_first_of(u".,") != std::u16string::npos &&
           (base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u','));
}

// "1,485.1" and "12.50" are sums, "1.0" may be one of a row of numbers.
bool IsWholeSum(std::u16string_view text) {
    return HasCents(text) || (HasDecimals(text) && text.find(u',') != text.npos && text.find(u'.') != text.npos);
}

// In mathematics TeX sets a narrow space behind the comma of "1,200".
bool GoesOnAsNumber(const PageTextItem& before, const PageTextItem& item, double gap) {
    constexpr double kThinSpace = 0.22;
    const size_t length = before.text.size();
    const auto digits = std::ranges::find_if_not(item.text, IsDigit) - item.text.begin();
    return length > 1 && before.text[length - 1] == u',' && IsDigit(before.text[length - 2]) && digits == 3 &&
           gap < kThinSpace * item.height;
}

// "Oct" in "01 Oct", which stands below other days as if it began a column.
bool IsMonth(std::u16string_view word) {
    constexpr std::u16string_view kMonths[] = {
        u"jan",      u"feb",      u"mar",    u"apr",   u"may",  u"jun",     u"jul",    u"aug",       u"sep",
        u"sept",     u"oct",      u"nov",    u"dec",   u"mär",  u"mrz",     u"mai",    u"okt",       u"dez",
        u"january",  u"february", u"march",  u"april", u"june", u"july",    u"august", u"september", u"october",
        u"november", u"december", u"januar", u"märz",  u"juni", u"februar", u"juli",   u"oktober",   u"dezember"};
    if (word.ends_with(u'.')) word.remove_suffix(1);
    const std::u16string folded = base::Folded(word);
    return std::ranges::any_of(kMonths, [&](std::u16string_view month) { return base::Folded(month) == folded; });
}

// "$", "€" and "US$", which belong to a number. "USD" may head its row.
bool IsCurrencySign(std::u16string_view text) {
    return base::IsCurrency(text) && !base::IsLetter(text.back()) && text.back() != u'.';
}

// "-", "-£", "CHF", "▲": what accounts have at the left edge of a cell, in front of a number.
bool IsAtLeftEdge(std::u16string_view text) {
    constexpr std::u16string_view kSigns = u"-+\u2010\u2011\u2012\u2013\u2212\u25B2\u25B3";
    const bool hasSign = !text.empty() && kSigns.find(text[0]) != kSigns.npos;
    return base::IsCurrency(text.substr(hasSign)) || (hasSign && text.size() == 1);
}

// The joints of a line's items with what stands before them.
class LineJoints {
  public:
    LineJoints(ItemLine line, const BlankHabits& habits, const std::vector<double>& edges)
        : line_(line), readsLeft_(HasRightToLeft(line)), habits_(habits), edges_(edges) {
        double reach = line[0].right;
        gaps_.push_back(0);
        for (size_t i = 1; i < line.size(); ++i) {
            gaps_.push_back(line[i].left - reach);
            reach = std::max(reach, line[i].right);
        }
        const auto sign = std::ranges::find_if(line, IsCurrencySign, &PageTextItem::text);
        const auto number = sign - (sign != line.end() && FollowsItsMinus(static_cast<size_t>(sign - line.begin())));
        signsStandBefore_ = sign != line.end() && std::none_of(line.begin(), number, [](const PageTextItem& item) {
                                return IsAmount(item.text);
                            });
        FindPartsOfNumbers();
        stretches_.resize(line.size());
        for (size_t first = 1, end = 0; first < line.size(); first = std::max(end, first + 1)) {
            for (end = first; end < line.size() && line[end].blanks == 1 && FreeAt(end) < kMostStretch; ++end) {
            }
            const double stretch = StretchOf(first, end);
            std::fill(stretches_.begin() + static_cast<ptrdiff_t>(first),
                      stretches_.begin() + static_cast<ptrdiff_t>(end), stretch);
        }
    }

    std::vector<Joint> Find() const {
        std::vector<Joint> joints{Joint::Cell};
        for (size_t i = 1; i < line_.size(); ++i) {
            const KnownCell &cell = line_[i].known, &before = line_[i - 1].known;
            joints.push_back(cell != before ? Joint::Cell : cell.table ? WithinCell(i) : JointAt(i, joints.back()));
        }
        return joints;
    }

    // What the places of the words tell by themselves.
    std::vector<Joint> FindByPlaces() const {
        std::vector<Joint> joints{Joint::Cell};
        for (size_t i = 1; i < line_.size(); ++i) joints.push_back(JointAt(i, joints.back()));
        return joints;
    }

  private:
    // `last` is the one in front of the item before.
    Joint JointAt(size_t i, Joint last) const {
        constexpr double kCellGap = 1.2, kUnclearGap = 0.45, kPlacedApart = 0.3;
        const PageTextItem &item = line_[i], &before = line_[i - 1];
        const double gap = gaps_[i], height = std::max(item.height, before.height);
        if (item.isRaised || GoesOnAsNumber(before, item, gap)) return Joint::Touching;
        if (gap > kWordGap * height / 2 && HasEdgeBetween(before.right, item.left)) return Joint::Cell;
        if (arePartsOfNumber_[i]) return gap > kWordGap * height ? Joint::Word : Joint::Touching;
        // Accounts have the sign at the left edge of the cell, however far the number stands from it.
        if (IsFilledUp(i)) return Joint::Word;
        if (IsAmount(before.text) && i + 1 < line_.size() && IsFilledUp(i + 1)) return Joint::Cell;
        if (signsStandBefore_ && IsCurrencySign(before.text) && IsAmount(item.text)) return Joint::Word;
        if (FollowsItsMinus(i)) return Joint::Word;
        const bool isBeforeAmount = i + 1 < line_.size() && IsAmount(line_[i + 1].text);
        if (signsStandBefore_ && IsAmount(before.text) && IsCurrencySign(item.text) && isBeforeAmount)
            return Joint::Cell;
        if (item.opensCell || IsSignOfOther(i - 1, i) || IsSignOfOther(i, i - 1)) return Joint::Cell;
        if (item.cell == before.cell && !(item.followsBlank && IsNext(i)) && gap <= kWordGap * height)
            return Joint::Touching;
        // A sign that the font lacks is drawn apart, and the blank behind it with the digits.
        const bool isFilled = item.blanks > 0 && std::abs(gap - item.blankWidth) < kWordGap * height;
        if (item.cell != before.cell && !isFilled) return Joint::Cell;
        if (item.cell && (base::IsCurrency(before.text) || base::IsCurrency(item.text))) return Joint::Word;
        if (isFilled || (item.blanks > 0 && IsNext(i))) return AcrossBlanks(i, height, last);
        if (IsBlankOfNumber(i)) return Joint::Word;
        if (gap > kCellGap * height || IsNextNumber(i, HasDecimals) || AreTwoNumbers(i)) return Joint::Cell;
        if (IsPriceOfQuantity(i)) return Joint::Cell;
        if (habits_.areDrawn) return gap > kPlacedApart * height && !IsLeftOutBlank(i) ? Joint::Cell : Joint::Unclear;
        const bool isBehindNumber = last >= Joint::Unclear && IsTextBehindNumber(i);
        return gap > kUnclearGap * height || isBehindNumber ? Joint::Unclear : Joint::Word;
    }

    // Signs that another font draws make one number with the digits that they touch: "(", "₩", "31,288)".
    void FindPartsOfNumbers() {
        constexpr double kBlank = 0.4;  // text heights
        arePartsOfNumber_.resize(line_.size());
        const auto touch = [&](size_t i) {
            return i < line_.size() && std::abs(gaps_[i]) <= kWordGap * line_[i].height;
        };
        // A blank may part the currency from the digits: "(5.48 ₴)".
        const auto isPart = [&](size_t i, size_t gap) {
            if (i >= line_.size() || !AreSignsOfNumber(line_[i].text)) return false;
            const size_t next = gap == i ? i + 1 : i - 1;
            return touch(gap) ||
                   (gaps_[gap] < kBlank * line_[i].height && IsCurrencySign(line_[i].text) && next < line_.size() &&
                    AreSignsOfNumber(line_[next].text) && touch(std::max(i, next)));
        };
        for (size_t i = 0; i < line_.size(); ++i) {
            if (std::ranges::none_of(line_[i].text, IsDigit)) continue;
            size_t first = i, last = i;
            while (first > 0 && isPart(first - 1, first)) --first;
            while (isPart(last + 1, last + 1)) ++last;
            std::u16string number;
            for (size_t part = first; part <= last; ++part) number += line_[part].text;
            if (!IsAmount(number)) continue;
            for (size_t part = first + 1; part <= last; ++part) arePartsOfNumber_[part] = true;
        }
    }

    // Whether a currency stands between this number and another one, and is nearer to that. The mark of a footnote is
    // none.
    bool IsSignOfOther(size_t sign, size_t number) const {
        const size_t other = 2 * sign - number;
        return !signsStandBefore_ && !FollowsItsMinus(sign) && other < line_.size() &&
               base::IsCurrency(line_[sign].text) && IsAmount(line_[number].text) && IsAmount(line_[other].text) &&
               !line_[other].isRaised &&
               gaps_[std::max(sign, other)] + kWordGap * line_[sign].height < gaps_[std::max(sign, number)];
    }

    // "-₹ 301.83", whose "₹" may be of another font, or "- ₹ 301.83". A dash that stands or is drawn apart is nothing,
    // in the column before.
    bool FollowsItsMinus(size_t i) const {
        constexpr double kBlank = 0.3;  // text heights
        if (i == 0 || i + 1 >= line_.size() || !IsCurrencySign(line_[i].text) || line_[i - 1].text.size() != 1 ||
            !IsNil(line_[i - 1].text) || !IsAmount(line_[i + 1].text))
            return false;
        const double height = line_[i].height, gap = gaps_[i];
        if (gap <= kWordGap * height) return true;
        const auto areDrawnAtOnce = [&](size_t one) { return line_[one].source == line_[one - 1].source; };
        const bool isOne = line_[i].blanks == 1, isAtOnce = areDrawnAtOnce(i);
        const double blank = isOne ? line_[i].blankWidth : kBlank * height;
        return (isOne || isAtOnce) && gap < blank + kWordGap * height &&
               (i == 1 || gaps_[i - 1] > 2 * gap || (isAtOnce && !areDrawnAtOnce(i - 1)));
    }

    // Whether a sign, the blanks behind it and this number are all that is drawn at once. In a row that is drawn as a
    // whole "-" stands for nothing, and "USD" is a heading.
    bool IsFilledUp(size_t i) const {
        const int32_t source = line_[i].source;
        const auto isOther = [&](size_t other) { return other >= line_.size() || line_[other].source != source; };
        return line_[i].blanks > 0 && IsNext(i) && !isOther(i - 1) && isOther(i - 2) &&
               (isOther(i + 1) || !IsAmount(line_[i + 1].text)) && IsAtLeftEdge(line_[i - 1].text) &&
               IsAmount(line_[i].text);
    }

    Joint WithinCell(size_t i) const {
        const PageTextItem &item = line_[i], &before = line_[i - 1];
        const double height = std::max(item.height, before.height);
        const bool touches = !(item.followsBlank && IsNext(i)) && gaps_[i] <= kWordGap * height;
        return item.isRaised || touches || GoesOnAsNumber(before, item, gaps_[i]) ? Joint::Touching : Joint::Word;
    }

    // Whether an item is read right behind the one before.
    bool IsNext(size_t i) const {
        const int32_t order = line_[i].order, before = line_[i - 1].order;
        return order == before + 1 || (readsLeft_ && order + 1 == before);
    }

    bool HasEdgeBetween(double left, double right) const {
        constexpr double kOverhang = 0.2;
        const auto edge = std::ranges::lower_bound(edges_, left - kOverhang);
        return edge != edges_.end() && *edge < right + kOverhang;
    }

    static constexpr double kMostStretch = 1.5;  // text heights

    // How much of a gap no blank fills.
    double FreeAt(size_t i) const { return (gaps_[i] - line_[i].blankWidth) / line_[i].height; }

    // Justified words stand equally far apart, and are words. In a table a blank may end each cell, too.
    double StretchOf(size_t first, size_t end) const {
        constexpr size_t kLeastGaps = 4;
        constexpr double kEqual = 0.15;
        if (end < first + kLeastGaps) return 0;
        double least = HUGE_VAL, most = -HUGE_VAL;
        size_t words = 0;
        for (size_t i = first; i < end; ++i) {
            least = std::min(least, FreeAt(i));
            most = std::max(most, FreeAt(i));
            words += std::ranges::none_of(line_[i].text, IsDigit);
        }
        return most - least < kEqual && 2 * words > end - first ? least : 0;
    }

    // Columns may be filled up with blanks, and programs end a cell with one.
    Joint AcrossBlanks(size_t i, double height, Joint last) const {
        constexpr double kApart = 0.8, kUnclear = 0.3, kSentences = 1.2;  // the first two beyond the blanks
        constexpr double kFixedWidth = 0.45;
        const PageTextItem &item = line_[i], &before = line_[i - 1];
        const double free = FreeAt(i) - stretches_[i];
        const bool endsSentence = std::u16string_view(u".!?:").find(before.text.back()) != std::u16string_view::npos;
        if (IsNextNumber(i, IsWholeSum)) return Joint::Cell;
        const bool hasFixedWidth = item.blankWidth > kFixedWidth * item.blanks * height;
        // Some type several blanks in front of each sentence.
        const bool beginsSentence = endsSentence && last <= Joint::Word && before.text.back() != u':' &&
                                    item.blankWidth < kSentences * height && base::IsLetter(item.text[0]);
        if (free > kApart || (item.blanks > 2 && !beginsSentence) ||
            (item.blanks == 2 && hasFixedWidth && !endsSentence))
            return Joint::Cell;
        return free > kUnclear ? Joint::Unclear : Joint::Word;
    }

    // In narrow tables two sums stand no further apart than two words, but no number goes on behind its decimals.
    bool IsNextNumber(size_t i, bool (*isWhole)(std::u16string_view)) const {
        if (!isWhole(line_[i].text)) return false;
        const bool isBehindSign = i > 1 && gaps_[i - 1] <= gaps_[i] + kWordGap * line_[i].height &&
                                  (base::IsCurrency(line_[i - 1].text) || line_[i - 1].text == u"%");
        return isWhole(line_[i - (isBehindSign ? 2 : 1)].text);
    }

    // "3400" and "3966.67" can't be one.
    bool AreTwoNumbers(size_t i) const {
        const std::u16string &before = line_[i - 1].text, &text = line_[i].text;
        return (HasDecimals(before) || HasDecimals(text)) && IsNumber(before) && IsNumber(text) &&
               !IsNumber(before + u' ' + text);
    }
    static bool IsNumber(std::u16string_view text) {
        const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text);
        return number && (base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u','));
    }

    // Thousands that are as far apart as one character, where all have one width. Some programs leave out that blank.
    bool IsBlankOfNumber(size_t i) const {
        constexpr double kLeast = 0.5, kSame = 0.04;  // of a text height, and of a character
        const PageTextItem &item = line_[i], &before = line_[i - 1];
        const double character = (item.right - item.left) / static_cast<double>(item.text.size());
        if (character < kLeast * item.height || std::abs(gaps_[i] - character) > kSame * character) return false;
        if (!(IsDigit(item.text[0]) || item.text == u"%") || !IsDigit(before.text.back())) return false;
        return IsNumber(before.text + u' ' + item.text);
    }

    // Some programs leave out single blanks, also behind a minus.
    bool IsLeftOutBlank(size_t i) const {
        constexpr double kSame = 0.04;
        const double blank = habits_.width * line_[i].height;
        return habits_.areDrawn && std::abs(gaps_[i] - blank) < kSame * blank;
    }

    // A quantity and its price, "1" and "850,00", are no "1 850,00": its blank is narrow, or as wide as all characters.
    bool IsPriceOfQuantity(size_t i) const {
        constexpr double kWidestBlank = 0.36, kFixedWidth = 0.55, kAbout = 1.1;  // text heights but for the last
        const PageTextItem &item = line_[i], &before = line_[i - 1];
        if (!HasCents(item.text) || !std::ranges::all_of(before.text, IsDigit)) return false;
        const double character = (item.right - item.left) / static_cast<double>(item.text.size());
        const bool isFixed = character > kFixedWidth * item.height;
        return gaps_[i] > (isFixed ? kAbout * character : kWidestBlank * item.height);
    }

    // A right-aligned number and the text of the next column may be no further apart than two words.
    bool IsTextBehindNumber(size_t i) const {
        const std::u16string& text = line_[i].text;
        const bool isNumber = base::ParseWrittenNumber(line_[i - 1].text).has_value();
        return isNumber && base::IsLetterOrDigit(text[0]) && !IsDigit(text[0]) && !IsMonth(text);
    }

    ItemLine line_;
    const bool readsLeft_;
    bool signsStandBefore_ = false;  // those of currencies
    const BlankHabits& habits_;
    const std::vector<double>& edges_;
    std::vector<double> gaps_;
    std::vector<bool> arePartsOfNumber_;  // with what stands before them
    std::vector<double> stretches_;       // how many text heights a justified line adds to each blank
};

// Lines may surround several columns of text, or a whole table: these don't tell its cells.
void ForgetFrames(std::vector<PageTextItem>& items, const std::vector<JoinedLine>& lines, const BlankHabits& habits) {
    struct Count {
        int lines = 0, parted = 0;
        bool areNumbersParted = false;
    };
    std::map<int32_t, Count> tables;
    for (const JoinedLine& line : lines) {
        if (std::ranges::none_of(line.items, [](const PageTextItem& item) { return item.known.table > 0; })) continue;
        const std::vector<Joint> joints = LineJoints(line.items, habits, line.edges).FindByPlaces();
        for (size_t i = 0; i < line.items.size(); ++i) {
            const PageTextItem& item = line.items[i];
            Count& table = tables[item.known.table];
            if (i == 0 || item.known != line.items[i - 1].known) {
                ++table.lines;
                continue;
            }
            // The words of a text may stand below one another by chance.
            constexpr double kWide = 0.9;  // text heights
            const PageTextItem& before = line.items[i - 1];
            const auto isNumber = [](std::u16string_view text) { return IsAmount(text) || IsCurrencySign(text); };
            const int numbers = isNumber(item.text) + isNumber(before.text);
            const bool isApart =
                numbers > 1 || item.cell != before.cell || item.left - before.right > kWide * item.height;
            if (joints[i] != Joint::Cell || !isApart) continue;
            ++table.parted;
            table.areNumbersParted |= numbers > 0;
        }
    }
    for (PageTextItem& item : items) {
        constexpr int kFew = 10;  // one in so many
        const Count& table = tables[item.known.table];
        if (table.areNumbersParted || kFew * table.parted > table.lines) item.known = {};
    }
}

// ---- Texts

void Trim(std::u16string& text) {
    text.erase(text.find_last_not_of(u" \t") + 1);
    text.erase(0, text.find_first_not_of(u" \t"));
}

// The mark of a footnote behind a number is none of its digits.
std::u16string Raised(std::u16string_view text) {
    constexpr std::u16string_view kRaised = u"⁰¹²³⁴⁵⁶⁷⁸⁹";
    std::u16string raised;
    for (const char16_t unit : text) {
        const bool isMinus = unit == u'-' || unit == 0x2212 || unit == 0x2013;
        raised += IsDigit(unit) ? kRaised[unit - u'0'] : isMinus ? u'\u207B' : unit;
    }
    return raised;
}

}  // namespace

bool HasRightToLeft(ItemLine line) {
    return std::ranges::any_of(line, [](const PageTextItem& item) {
        return item.isMirrored || std::ranges::any_of(item.text, IsRightToLeft);
    });
}

// Words of Hebrew and Arabic are read in another order than they stand in.
std::u16string TextOf(ItemLine items, std::span<const Joint> joints) {
    std::u16string text;
    if (HasRightToLeft(items)) {
        std::vector<size_t> read(items.size());
        std::iota(read.begin(), read.end(), size_t{0});
        std::ranges::stable_sort(read, {}, [&](size_t i) { return items[i].order; });
        for (size_t i = 0; i < read.size(); ++i) {
            const size_t last = i > 0 ? read[i - 1] : 0, next = std::max(last, read[i]);
            const bool isBeside = i > 0 && next - std::min(last, read[i]) == 1;
            if (i > 0 && !(isBeside && joints[next] == Joint::Touching)) text += u' ';
            text += items[read[i]].text;
        }
    } else {
        for (size_t i = 0; i < items.size(); ++i) {
            const bool isBehind = i > 0 && joints[i] == Joint::Touching;
            if (i > 0 && !isBehind && !text.ends_with(u' ') && !items[i].text.starts_with(u' ')) text += u' ';
            text += isBehind && items[i].isRaised ? Raised(items[i].text) : items[i].text;
        }
    }
    Trim(text);
    return text;
}

std::vector<JoinedLine> JoinIntoLines(std::vector<PageTextItem>& items, std::vector<UprightRule> rules) {
    DropLeaders(items);
    LevelMarks(items);
    const BlankHabits habits = FindHabits(items);
    constexpr size_t kMostWork = 50'000'000;
    const Rules upright(std::move(rules));
    std::vector<JoinedLine> lines;
    for (const ItemLine line : SortIntoLines(items)) {
        const bool areFew = lines.size() * upright.Count() < kMostWork;
        lines.push_back({line, {}, areFew ? upright.Beside(line) : std::vector<double>()});
    }
    ForgetFrames(items, lines, habits);
    for (JoinedLine& line : lines) line.joints = LineJoints(line.items, habits, line.edges).Find();
    JoinRunningText(lines);
    return lines;
}

}  // namespace tavro
