#include "engine/api/page_tables.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <set>
#include <span>
#include <utility>

#include "engine/content/reading/characters.h"
#include "engine/content/reading/table_columns.h"
#include "engine/content/reading/wrapped_numbers.h"
#include "platform/base/median.h"
#include "platform/base/text.h"
#include "platform/base/written_numbers.h"

namespace tavro {
namespace {

using Line = std::span<const PageTextItem>;

// In text heights.
constexpr double kSameLine = 0.4, kWordGap = 0.12, kIndentUnit = 0.5;
constexpr double kMostIndent = 40;

bool IsDigit(char16_t unit) {
    return unit >= u'0' && unit <= u'9';
}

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

// Whether it may be read in another order than from left to right.
bool HasRightToLeft(Line line) {
    return std::ranges::any_of(line, [](const PageTextItem& item) {
        return item.isMirrored || std::ranges::any_of(item.text, IsRightToLeft);
    });
}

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

// "On one line" is not transitive, so it cannot be the order of a sort: lines are cut from items sorted by height.
std::vector<Line> SortIntoLines(std::vector<PageTextItem>& items) {
    std::ranges::stable_sort(items, std::greater(), &PageTextItem::y);
    std::vector<Line> lines;
    for (auto first = items.begin(); first != items.end();) {
        const auto end = std::find_if(first + 1, items.end(), [&](const PageTextItem& item) {
            return first->y - item.y >= kSameLine * std::max(item.height, first->height);
        });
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

// Rows of dots that lead the eye to a number begin its cell, and are no text themselves.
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
        const bool isLeader = dots >= kLeastDots;
        hasLeaders |= isLeader;
        if (isLeader && end < items.size() && goesOn(items[end])) items[end].opensCell = true;
        if (!isLeader)
            std::move(items.begin() + static_cast<ptrdiff_t>(first), items.begin() + static_cast<ptrdiff_t>(end),
                      std::back_inserter(kept));
    }
    // Beside long leaders there are short ones.
    if (hasLeaders) std::erase_if(kept, IsDots);
    items = std::move(kept);
}

// ---- Gaps

enum class Joint {
    Touching,
    Word,
    Unclear,  // a wide blank, or the next column
    Cell,
};

// Upright lines and the sides of backgrounds, which part cells.
class Rules {
  public:
    explicit Rules(std::vector<UprightRule> rules) : rules_(std::move(rules)) {
        std::ranges::sort(rules_, {}, &UprightRule::x);
    }

    // A mark behind one word is as high as that alone.
    bool HasBetween(double left, double right, double y, double height) const {
        constexpr double kLeast = 1.8, kInside = 0.3;  // text heights
        if (right - left <= 0) return false;
        double bottom = y, top = y;
        const auto first = std::ranges::lower_bound(rules_, left - kOverhang, {}, &UprightRule::x);
        bool grows = false;
        do {
            grows = false;
            for (auto rule = first; rule != rules_.end() && rule->x < right + kOverhang; ++rule) {
                if (rule->bottom > top + kInside * height || rule->top < bottom - kInside * height) continue;
                if (rule->bottom >= bottom && rule->top <= top) continue;
                bottom = std::min(bottom, rule->bottom);
                top = std::max(top, rule->top);
                grows = top - bottom < kLeast * height;
            }
        } while (grows);
        return bottom < y + kInside * height && top > y + kInside * height && top - bottom >= kLeast * height;
    }

  private:
    static constexpr double kOverhang = 0.2;

    std::vector<UprightRule> rules_;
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

// "946,10", "£7.50".
bool HasCents(std::u16string_view text) {
    const size_t length = text.find_last_of(u"0123456789") + 1;
    return length > 3 && length + 1 >= text.size() && IsDigit(text[length - 2]) && IsDigit(text[length - 4]) &&
           (text[length - 3] == u'.' || text[length - 3] == u',');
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

// The joints of a line's items with what stands before them.
class LineJoints {
  public:
    LineJoints(Line line, const BlankHabits& habits, const Rules& rules)
        : line_(line), readsLeft_(HasRightToLeft(line)), habits_(habits), rules_(rules) {
        double reach = line[0].right;
        gaps_.push_back(0);
        for (size_t i = 1; i < line.size(); ++i) {
            gaps_.push_back(line[i].left - reach);
            reach = std::max(reach, line[i].right);
        }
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
        if (item.opensCell) return Joint::Cell;
        if (gap > kWordGap * height / 2 && rules_.HasBetween(before.right, item.left, item.y, height))
            return Joint::Cell;
        const bool isNext = item.order == before.order + 1 || (readsLeft_ && item.order + 1 == before.order);
        if (!(item.followsBlank && isNext) && gap <= kWordGap * height) return Joint::Touching;
        // A sign that the font lacks is drawn apart, and the blank behind it with the digits.
        const bool isFilled = item.blanks > 0 && std::abs(gap - item.blankWidth) < kWordGap * height;
        if (isFilled || (item.blanks > 0 && isNext)) return AcrossBlanks(i, height);
        if (IsBlankOfNumber(i)) return Joint::Word;
        if (gap > kCellGap * height || IsNextNumber(i, HasDecimals)) return Joint::Cell;
        if (IsPriceOfQuantity(i)) return Joint::Cell;
        if (habits_.areDrawn) return gap > kPlacedApart * height && !IsLeftOutBlank(i) ? Joint::Cell : Joint::Unclear;
        const bool isBehindNumber = last >= Joint::Unclear && IsTextBehindNumber(i);
        return gap > kUnclearGap * height || isBehindNumber ? Joint::Unclear : Joint::Word;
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
    Joint AcrossBlanks(size_t i, double height) const {
        constexpr double kApart = 0.8, kUnclear = 0.3;  // beyond the blanks
        constexpr double kFixedWidth = 0.45;
        const PageTextItem &item = line_[i], &before = line_[i - 1];
        const double free = FreeAt(i) - stretches_[i];
        const bool endsSentence = std::u16string_view(u".!?:").find(before.text.back()) != std::u16string_view::npos;
        if (IsNextNumber(i, IsWholeSum)) return Joint::Cell;
        const bool hasFixedWidth = item.blankWidth > kFixedWidth * item.blanks * height;
        if (free > kApart || item.blanks > 2 || (item.blanks == 2 && hasFixedWidth && !endsSentence))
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

    // Thousands that are as far apart as one character, where all have one width. Some programs leave out that blank.
    bool IsBlankOfNumber(size_t i) const {
        constexpr double kLeast = 0.5, kSame = 0.04;  // of a text height, and of a character
        const PageTextItem &item = line_[i], &before = line_[i - 1];
        const double character = (item.right - item.left) / static_cast<double>(item.text.size());
        if (character < kLeast * item.height || std::abs(gaps_[i] - character) > kSame * character) return false;
        if (!(IsDigit(item.text[0]) || item.text == u"%") || !IsDigit(before.text.back())) return false;
        const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(before.text + u' ' + item.text);
        return number && (base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u','));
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

    Line line_;
    const bool readsLeft_;
    const BlankHabits& habits_;
    const Rules& rules_;
    std::vector<double> gaps_;
    std::vector<double> stretches_;  // how many text heights a justified line adds to each blank
};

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

// Words of Hebrew and Arabic are read in another order than they stand in.
std::u16string TextOf(Line items, std::span<const Joint> joints) {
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

// "£28,865.00", "4,30 %", "EUR 12", "(117)".
bool IsAmount(std::u16string_view text) {
    if (const std::optional<base::WrittenNumber> number = base::ParseWrittenNumber(text)) {
        return base::ReadDigits(number->digits, u'.') || base::ReadDigits(number->digits, u',');
    }
    return false;
}

// ---- Tables

// Words that surely stand in one cell.
struct Chunk {
    size_t first, end;  // items of the line
    double left, right;
    std::u16string text;
    bool isNumber, isApart;
    bool IsSum() const { return isNumber && HasCents(text); }
};

struct Row {
    Line line;
    std::vector<Joint> joints;
    std::vector<Chunk> chunks = {};
    std::vector<int32_t> columns = {};  // of the chunks
    int32_t table = -1;

    double Y() const { return line[0].y; }
    double Height() const { return line[0].height; }
    bool HasCells() const {
        return std::any_of(chunks.begin() + 1, chunks.end(), [](const Chunk& chunk) { return chunk.isApart; });
    }
};

void FindChunks(Row& row) {
    const Line line = row.line;
    for (size_t first = 0, end = 0; first < line.size(); first = end) {
        double right = line[first].right;
        for (end = first + 1; end < line.size() && row.joints[end] < Joint::Unclear; ++end) {
            right = std::max(right, line[end].right);
        }
        std::u16string text =
            TextOf(line.subspan(first, end - first), std::span(row.joints).subspan(first, end - first));
        const bool isNumber = IsAmount(text);
        row.chunks.push_back(
            {first, end, line[first].left, right, std::move(text), isNumber, row.joints[first] == Joint::Cell});
    }
}

// Whether columns begin or end where others do, so that one table goes on in the other. Among many columns some always
// fit those of another table.
bool GoOn(std::span<const PageTextColumn> columns, std::span<const PageTextColumn> next) {
    constexpr double kSameEdge = 1;
    const auto isThere = [&](const PageTextColumn& column) {
        return std::ranges::any_of(columns, [&](const PageTextColumn& own) {
            return std::min(std::abs(own.left - column.left), std::abs(own.right - column.right)) < kSameEdge;
        });
    };
    const auto same = static_cast<size_t>(std::ranges::count_if(next, isThere));
    return same > 1 && 5 * same >= 3 * next.size() && 2 * same >= columns.size();
}

class Table {
  public:
    explicit Table(std::vector<size_t> rows, std::vector<Row>& all) : all_(&all), rows_(std::move(rows)) { Arrange(); }

    void Arrange() {
        std::vector<CellSpan> spans;
        for (const size_t row : rows_) {
            for (const Chunk& chunk : (*all_)[row].chunks) {
                spans.push_back({chunk.left, chunk.right, row, chunk.isNumber, chunk.IsSum(), chunk.isApart});
            }
        }
        AssignColumns(spans);
        columns_.clear();
        size_t next = 0;
        for (const size_t row : rows_) {
            std::vector<int32_t>& columns = (*all_)[row].columns;
            columns.clear();
            for (const Chunk& chunk : (*all_)[row].chunks) {
                const int32_t column = spans[next++].column;
                columns.push_back(column);
                if (static_cast<size_t>(column) >= columns_.size())
                    columns_.resize(static_cast<size_t>(column) + 1, {HUGE_VAL, -HUGE_VAL});
                PageTextColumn& extent = columns_[static_cast<size_t>(column)];
                extent = {std::min(extent.left, chunk.left), std::max(extent.right, chunk.right)};
            }
        }
    }

    // A text between two columns that no row with other cells has: of a column whose texts all stand on lines of their
    // own.
    bool IsBetweenColumns(const Chunk& chunk) const {
        const auto next =
            std::ranges::find_if(columns_, [&](const PageTextColumn& column) { return column.right > chunk.left; });
        return next != columns_.begin() && next != columns_.end() && next->left > chunk.right;
    }

    void Append(std::span<const size_t> rows) {
        rows_.insert(rows_.end(), rows.begin(), rows.end());
        std::ranges::sort(rows_);
        Arrange();
    }

    // For a text that stands alone in its row.
    int32_t ColumnOf(const Chunk& chunk) const {
        constexpr double kSameEdge = 1;
        std::vector<size_t> under;
        size_t before = 0;
        for (size_t i = 0; i < columns_.size(); ++i) {
            const bool isBelow = std::abs(columns_[i].right - chunk.right) < kSameEdge;
            if (chunk.isNumber && isBelow && chunk.left > columns_[0].left + kSameEdge) return static_cast<int32_t>(i);
            if (columns_[i].left < chunk.left + kSameEdge) before = i;
            if (columns_[i].left < chunk.right && columns_[i].right > chunk.left) under.push_back(i);
        }
        return static_cast<int32_t>(under.size() == 1 ? under[0] : before);
    }

    const std::vector<size_t>& Rows() const { return rows_; }
    const std::vector<PageTextColumn>& Columns() const { return columns_; }

  private:
    std::vector<Row>* all_;
    std::vector<size_t> rows_;
    std::vector<PageTextColumn> columns_;
};

std::vector<Table> FindTables(std::vector<Row>& rows) {
    constexpr double kFar = 3.5, kFarther = 8, kWider = 1.5;  // text heights, and of the usual distance
    std::vector<Table> tables;
    std::vector<size_t> block;
    double usual = 0;  // how far the rows of a block are apart
    const auto end = [&] {
        if (block.empty()) return;
        Table next(std::exchange(block, {}), rows);
        for (auto table = tables.rbegin(); table != tables.rend(); ++table) {
            if (!GoOn(table->Columns(), next.Columns())) continue;
            table->Append(next.Rows());
            return;
        }
        tables.push_back(std::move(next));
    };
    const auto belongs = [&](size_t i) {
        const auto isNear = [&](size_t other) {
            return other < rows.size() && rows[other].chunks.size() > 1 &&
                   std::abs(rows[other].Y() - rows[i].Y()) < kFar * rows[i].Height();
        };
        return rows[i].HasCells() ||
               (rows[i].chunks.size() > 1 && (isNear(i - 2) || isNear(i - 1) || isNear(i + 1) || isNear(i + 2)));
    };
    for (size_t i = 0; i < rows.size(); ++i) {
        if (!belongs(i)) continue;
        if (!block.empty()) {
            const Row &before = rows[block.back()], &row = rows[i];
            const double distance = before.Y() - row.Y(), height = std::max(before.Height(), row.Height());
            bool runsAcross =
                distance > (block.size() > 1 ? std::max(kFar * height, kWider * usual) : kFarther * height);
            usual = block.size() > 1 ? std::max(usual, distance) : distance;
            // A text between them that runs over several cells
            for (size_t between = block.back() + 1; between < i; ++between) {
                const Chunk& text = rows[between].chunks[0];
                const auto isCovered = [&](const Row& one) {
                    return std::ranges::count_if(one.chunks, [&](const Chunk& chunk) {
                               return chunk.left < text.right && chunk.right > text.left;
                           }) > 1;
                };
                runsAcross |= isCovered(before) && isCovered(row);
            }
            if (runsAcross) end();
        }
        block.push_back(i);
    }
    end();
    return tables;
}

// A text that stands alone may go on in a cell, or be a sum.
void AddLooseRows(std::vector<Row>& rows, std::vector<Table>& tables) {
    constexpr double kNear = 2.5;  // text heights
    constexpr size_t kLeastTexts = 2;
    for (size_t t = 0; t < tables.size(); ++t) {
        for (const size_t row : tables[t].Rows()) rows[row].table = static_cast<int32_t>(t);
    }
    std::vector<int32_t> near(rows.size(), -1);
    const auto spread = [&](size_t from, size_t to) {
        if (rows[to].table >= 0)
            near[to] = rows[to].table;
        else if (near[from] >= 0 && near[to] < 0 &&
                 std::abs(rows[from].Y() - rows[to].Y()) < kNear * std::max(rows[from].Height(), rows[to].Height()))
            near[to] = near[from];
    };
    if (!rows.empty()) near[0] = rows[0].table;
    for (size_t i = 1; i < rows.size(); ++i) spread(i - 1, i);
    for (size_t i = rows.size(); i-- > 1;) spread(i, i - 1);
    for (size_t t = 0; t < tables.size(); ++t) {
        std::vector<size_t> between;
        for (size_t i = 0; i < rows.size(); ++i) {
            const bool isLoose = rows[i].table < 0 && near[i] == static_cast<int32_t>(t) && rows[i].chunks.size() == 1;
            if (isLoose && tables[t].IsBetweenColumns(rows[i].chunks[0])) between.push_back(i);
        }
        if (between.size() < kLeastTexts) continue;
        tables[t].Append(between);
        for (const size_t row : between) rows[row].table = static_cast<int32_t>(t);
    }
    for (size_t i = 0; i < rows.size(); ++i) {
        if (rows[i].table >= 0) continue;
        rows[i].columns.assign(rows[i].chunks.size(), 0);
        if (near[i] < 0) continue;
        const int32_t column = tables[static_cast<size_t>(near[i])].ColumnOf(rows[i].chunks[0]);
        rows[i].columns.assign(rows[i].chunks.size(), column);
        if (column > 0) rows[i].table = near[i];
    }
}

// What would stand beyond a spreadsheet's last column goes into that one.
void FoldLastColumns(std::vector<PageTextCell>& cells) {
    const auto last =
        std::ranges::find_if(cells, [](const PageTextCell& cell) { return cell.column >= kMostColumns - 1; });
    if (last == cells.end()) return;
    last->column = kMostColumns - 1;
    for (auto cell = last + 1; cell != cells.end(); ++cell) last->text += u' ' + cell->text;
    cells.erase(last + 1, cells.end());
}

PageTextRow RowOf(const Row& row) {
    PageTextRow result{.y = row.Y(), .height = 0, .cells = {}, .table = row.table};
    for (const PageTextItem& item : row.line) result.height = std::max(result.height, item.height);
    for (size_t i = 0; i < row.chunks.size(); ++i) {
        const Chunk& chunk = row.chunks[i];
        std::vector<int32_t> words;
        for (const PageTextItem& word : row.line.subspan(chunk.first, chunk.end - chunk.first)) {
            words.push_back(word.order);
        }
        if (i > 0 && !chunk.isApart && row.columns[i] == row.columns[i - 1]) {
            PageTextCell& cell = result.cells.back();
            const bool readsLeft =
                HasRightToLeft(row.line) && row.line[chunk.end - 1].order < row.line[chunk.first - 1].order;
            cell.text = readsLeft ? chunk.text + u' ' + cell.text : cell.text + u' ' + chunk.text;
            cell.right = std::max(cell.right, chunk.right);
            cell.words.insert(cell.words.end(), words.begin(), words.end());
            continue;
        }
        const int32_t column = i > 0 ? std::max(row.columns[i], result.cells.back().column + 1) : row.columns[i];
        result.cells.push_back({chunk.text, chunk.left, chunk.right, column, std::move(words)});
    }
    return result;
}

// An outline is told by its indents. In other columns texts are centred or set to the right.
void Indent(PageTextLayout& layout) {
    double left = HUGE_VAL;
    for (const PageTextRow& row : layout.rows) {
        if (row.cells[0].column == 0) left = std::min(left, row.cells[0].left);
    }
    for (PageTextRow& row : layout.rows) {
        PageTextCell& cell = row.cells[0];
        if (cell.column > 0) continue;
        const double unit = kIndentUnit * (row.height > 1 ? row.height : 10);
        cell.text.insert(
            0, static_cast<size_t>(std::clamp(std::floor((cell.left - left) / unit + 0.5), 0.0, kMostIndent)), u' ');
    }
}

}  // namespace

bool MirrorForReading(PageTextItems& items) {
    int64_t rightToLeft = 0, others = 0;
    for (const PageTextItem& item : items.words) {
        for (const char16_t unit : item.text) {
            if (IsRightToLeft(unit)) {
                ++rightToLeft;
            } else {
                others += unit > u'9' && base::IsLetterOrDigit(unit);
            }
        }
    }
    if (rightToLeft <= others) return false;
    for (PageTextItem& item : items.words) {
        item.left = -std::exchange(item.right, -item.left);
        item.isMirrored = true;
    }
    for (UprightRule& rule : items.rules) rule.x = -rule.x;
    return true;
}

PageTextLayout ArrangeTextItems(PageTextItems items) {
    PageTextLayout layout;
    DropLeaders(items.words);
    LevelMarks(items.words);
    if (items.words.empty()) return layout;
    const BlankHabits habits = FindHabits(items.words);
    const Rules rules(std::move(items.rules));
    std::vector<Row> rows;
    for (const Line line : SortIntoLines(items.words)) {
        rows.push_back({line, LineJoints(line, habits, rules).Find()});
        FindChunks(rows.back());
    }
    std::vector<Table> tables = FindTables(rows);
    AddLooseRows(rows, tables);
    for (const Table& table : tables) layout.tables.push_back(table.Columns());
    for (const Row& row : rows) layout.rows.push_back(RowOf(row));
    JoinWrappedNumbers(layout.rows);
    Indent(layout);
    for (PageTextRow& row : layout.rows) {
        FoldLastColumns(row.cells);
        layout.columnCount = std::max(layout.columnCount, row.cells.back().column + 1);
    }
    return layout;
}

bool HasTableOverBreak(const PageTextLayout& page, const PageTextLayout& next) {
    return std::ranges::any_of(next.tables, [&](const std::vector<PageTextColumn>& table) {
        return std::ranges::any_of(page.tables, [&](const auto& before) { return GoOn(before, table); });
    });
}

namespace {

// A table on one of several pages.
struct TablePart {
    PageTextLayout* page;
    int32_t table;
};

void ShareColumnsOf(std::span<const TablePart> parts) {
    struct TableRow {
        const PageTextLayout* page;
        PageTextRow* row;
        bool isAlone = false;  // in its row, but not in its column
    };
    // Headings come again on each page. They count as above the numbers of all.
    std::vector<TableRow> rows, others;
    std::set<std::pair<const PageTextLayout*, int32_t>> shared;  // columns that rows have among others
    for (const TablePart& part : parts) {
        bool isHeading = true;
        for (PageTextRow& row : part.page->rows) {
            if (row.table != part.table) continue;
            isHeading &= std::ranges::none_of(row.cells, [](const PageTextCell& cell) { return IsAmount(cell.text); });
            (isHeading ? rows : others).push_back({part.page, &row});
            for (const PageTextCell& cell : row.cells) {
                if (row.cells.size() > 1) shared.emplace(part.page, cell.column);
            }
        }
    }
    rows.insert(rows.end(), others.begin(), others.end());
    std::vector<CellSpan> spans;
    for (size_t i = 0; i < rows.size(); ++i) {
        const std::vector<PageTextCell>& cells = rows[i].row->cells;
        rows[i].isAlone = cells.size() == 1 && shared.contains({rows[i].page, cells[0].column});
        if (rows[i].isAlone) continue;
        for (const PageTextCell& cell : cells) {
            const bool isNumber = IsAmount(cell.text);
            spans.push_back({cell.left, cell.right, i, isNumber, isNumber && HasCents(cell.text)});
        }
    }
    if (spans.empty()) return;
    AssignColumns(spans);
    std::map<std::pair<const PageTextLayout*, int32_t>, int32_t> renamed;
    size_t next = 0;
    for (const TableRow& each : rows) {
        int32_t before = -1;
        for (PageTextCell& cell : each.row->cells) {
            if (each.isAlone) continue;
            const int32_t column = std::max(spans[next++].column, before + 1);
            renamed[{each.page, cell.column}] = column;
            cell.column = before = column;
        }
    }
    for (const TableRow& each : rows) {
        if (!each.isAlone) continue;
        const auto found = renamed.find({each.page, each.row->cells[0].column});
        if (found != renamed.end()) each.row->cells[0].column = found->second;
    }
}

}  // namespace

void ShareColumns(std::span<PageTextLayout* const> pages) {
    std::vector<std::vector<TablePart>> chains;
    for (PageTextLayout* page : pages) {
        std::vector<std::vector<TablePart>> next;
        for (size_t table = 0; table < page->tables.size(); ++table) {
            const auto goesOn = [&](const std::vector<TablePart>& chain) {
                const TablePart& last = chain.back();
                return last.page != page &&
                       GoOn(last.page->tables[static_cast<size_t>(last.table)], page->tables[table]);
            };
            const auto chain = std::ranges::find_if(chains, goesOn);
            std::vector<TablePart> parts;
            if (chain != chains.end()) parts = std::exchange(*chain, {{page, 0}});
            parts.push_back({page, static_cast<int32_t>(table)});
            next.push_back(std::move(parts));
        }
        for (const std::vector<TablePart>& chain : chains) {
            if (chain.size() > 1) ShareColumnsOf(chain);
        }
        chains = std::move(next);
    }
    for (const std::vector<TablePart>& chain : chains) {
        if (chain.size() > 1) ShareColumnsOf(chain);
    }
    for (PageTextLayout* page : pages) {
        for (const PageTextRow& row : page->rows) {
            page->columnCount = std::max(page->columnCount, row.cells.back().column + 1);
        }
    }
}

}  // namespace tavro
