#include "engine/blocks/pages/page_columns.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

#include "engine/blocks/pages/column_gutters.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Where columns of other pages begin, a gutter is no wide blank.
Strips StripsOf(const PageSheet& sheet, const WordIndices& words, const std::vector<Rect>& obstacles,
                const std::vector<double>& known) {
    constexpr double kWide = 1.2, kWidestBlank = 3, kWidestTab = 4, kSameLine = 0.5;  // of the size of letters
    Strips strips;
    uint32_t before = UINT32_MAX - 1;
    for (const uint32_t i : words) {
        const SheetWord& word = sheet.words[i];
        const Rect box{word.left, word.y - 0.8 * word.size, word.right, word.y + 0.2 * word.size};
        const std::u16string_view text = TextOfWord(sheet, i);
        const size_t weight = text.size() + static_cast<size_t>(std::ranges::count_if(text, IsIdeographic));
        if (before + 1 == i && !strips.empty()) {
            Strip& last = strips.back();
            const double gap = std::max(word.left - last.box.x1, last.box.x0 - word.right);
            const bool isOnLine = std::abs(sheet.words[before].y - word.y) < kSameLine * word.size;
            // Few words fill a justified line, with blanks as wide as a gutter.
            const bool isBehindLabel = last.end == last.first + 1 && IsLabel(TextOfWord(sheet, last.first));
            const bool isAtColumn = CountAt(known, word.left, kSameEdge) > 0;
            const double blank = isAtColumn        ? kWide
                                 : isBehindLabel   ? kWidestTab
                                 : word.blanks > 0 ? kWidestBlank
                                                   : kWide;
            const double widest = blank * std::max<double>(word.size, last.size);
            if (isOnLine && (gap < widest || AreBlanksTyped(sheet, i)) && gap > -2 * word.size) {
                last.box = last.box.United(box);
                last.weight += weight + 1;
                last.end = i + 1;
                last.endsWithNumber = base::IsDigit(text.back());
                before = i;
                continue;
            }
        }
        strips.push_back({.box = box,
                          .size = word.size,
                          .weight = weight,
                          .first = i,
                          .end = i + 1,
                          .initial = base::FoldCase(text.front()),
                          .beginsSmall = base::IsLowerCase(text.front()),
                          .endsWithNumber = base::IsDigit(text.back())});
        before = i;
    }
    for (size_t i = 0; i < obstacles.size(); ++i) {
        if (!obstacles[i].IsEmpty()) strips.push_back({.box = obstacles[i], .size = 10, .obstacle = i});
    }
    return strips;
}

std::optional<Split> FindSplit(const Strips& strips, const std::vector<double>& known, const std::vector<Rect>& gaps) {
    constexpr size_t kLeastLines = 3;
    Strips byTop = strips;
    std::ranges::stable_sort(byTop, {}, [](const Strip& strip) { return strip.box.y0; });
    std::vector<double> lefts;
    for (const Strip& strip : strips) {
        if (strip.IsText()) lefts.push_back(strip.box.x0);
    }
    std::ranges::sort(lefts);
    Split best;
    const auto tryAt = [&](double x, bool isKnown, const Rect* gap = nullptr, bool areCentered = false) {
        const Split split = SplitAt(byTop, x - 0.2, isKnown, gap, areCentered);
        if (split.weight > best.weight || (areCentered && split.weight > 0 && split.weight == best.weight))
            best = split;
    };
    std::vector<bool> areTaken(lefts.size());
    const auto take = [&](size_t index) {
        if (areTaken[index]) return;
        areTaken[index] = true;
        const double left = lefts[index];
        tryAt(left, CountAt(known, left) > 0);
    };
    for (size_t from = 0, to = 0; from < lefts.size(); from = to) {
        while (to < lefts.size() && AreAtOnePlace(lefts[to], lefts[from])) ++to;
        if (to - from < kLeastLines || from < kLeastLines) continue;
        take(from);
        // The marks of a few items stand before their text.
        constexpr double kWidestIndent = 36;
        for (size_t i = from; i-- > kLeastLines && lefts[from] - lefts[i] < kWidestIndent;) {
            if (!AreAtOnePlace(lefts[i + 1], lefts[i]) || i == kLeastLines) take(i);
        }
    }
    // The lines of a column may have their middle at one place.
    std::vector<Span> centered;
    for (const Strip& strip : strips) centered.push_back({strip.box.x0, strip.box.x1});
    std::ranges::sort(centered, {}, &Span::Middle);
    for (size_t from = 0, to = 0; from < centered.size(); from = to) {
        double left = HUGE_VAL;
        for (; to < centered.size() && centered[to].Middle() - centered[from].Middle() < kSameMiddle; ++to)
            left = std::min(left, centered[to].left);
        if (to - from >= kLeastLines) tryAt(left, false, nullptr, true);
    }
    // The title of a leaflet stands in the middle of its column.
    for (const double x : known) tryAt(x, true);
    for (const Rect& gap : gaps) {
        // The text may begin before the table, or the other way round.
        const auto next = std::ranges::upper_bound(lefts, gap.x0);
        tryAt(next == lefts.end() ? gap.x1 : std::min(*next, gap.x1), false, &gap);
    }
    if (best.weight == 0) return {};
    return best;
}

class BandFinder {
  public:
    BandFinder(std::vector<PageBand>& bands, const std::vector<double>& known, const std::vector<Rect>& gaps)
        : bands_(bands), known_(known), gaps_(gaps) {}

    void Add(const Strips& strips) {
        if (strips.empty()) return;
        const std::optional<Split> split = FindSplit(strips, known_, gaps_);
        if (!split) {
            bands_.push_back({{ColumnOf(strips)}, 0});
            return;
        }
        Strips above, below, left, right;
        for (const Strip& strip : strips) {
            const double middle = (strip.box.y0 + strip.box.y1) / 2;
            // What reaches over both may stand close above them, as the title of a figure does.
            const bool isTitle =
                middle < split->top + kCloseAbove && strip.box.x0 < split->x - split->gap && strip.box.x1 > split->x;
            Strips& part = middle < split->top || isTitle ? above
                           : middle > split->bottom       ? below
                           : strip.box.x1 <= split->x     ? left
                                                          : right;
            part.push_back(strip);
        }
        if (left.empty() || right.empty()) {
            bands_.push_back({{ColumnOf(strips)}, 0});
            return;
        }
        // Columns are equally wide. So one tells where others begin, whatever tables stand in those.
        const double start = LeftOf(left), next = LeftOf(right), width = next - start;
        const auto bandsOf = [&](const Strips& side) {
            std::vector<PageBand> inner;
            std::vector<double> known = known_;
            known.push_back(&side == &left ? start + width / 2 : next + width);
            BandFinder(inner, known, gaps_).Add(side);
            return inner;
        };
        std::vector<PageBand> inner[] = {bandsOf(left), bandsOf(right)};
        if (TakeTitle(inner[0], left, right, above) || TakeTitle(inner[1], right, left, above)) {
            inner[0] = bandsOf(left);
            inner[1] = bandsOf(right);
        }
        if (TakeEnd(inner[0], left, right, below)) inner[0] = bandsOf(left);
        Add(above);
        PageBand band{{}, split->gap};
        band.isList = split->isList;
        for (const size_t i : {0u, 1u}) {
            // Three columns are two, one of which is parted again.
            if (HasTitle(inner[i]) && inner[i].size() == 2)
                inner[i] = {WithTitle(inner[i])};
            else if (inner[i].size() > 1)
                inner[i].assign(1, {{ColumnOf(i == 0 ? left : right)}, 0});
            std::ranges::move(inner[i][0].columns, std::back_inserter(band.columns));
        }
        bands_.push_back(std::move(band));
        Add(below);
    }

  private:
    // Whether something reaches over the columns below it.
    static bool HasTitle(const std::vector<PageBand>& bands) {
        return bands.size() > 1 && bands[0].columns.size() == 1 && bands[1].columns.size() > 1;
    }

    // Beside a text that runs on, a title stands in the first of its columns.
    static PageBand WithTitle(std::vector<PageBand>& bands) {
        ColumnPart &title = bands[0].columns[0], &first = bands[1].columns[0];
        first.words.insert(first.words.end(), title.words.begin(), title.words.end());
        first.obstacles.insert(first.obstacles.end(), title.obstacles.begin(), title.obstacles.end());
        std::ranges::sort(first.words);
        first.sides.left = std::min(first.sides.left, title.sides.left);
        return std::move(bands[1]);
    }

    // A title may reach over some of the columns below it, with hardly anything beside it. Then it stands above all of
    // them.
    static bool TakeTitle(const std::vector<PageBand>& bands, Strips& side, Strips& other, Strips& above) {
        constexpr std::ptrdiff_t kMostLines = 3;
        if (!HasTitle(bands)) return false;
        const ColumnPart& title = bands[0].columns[0];
        const auto isTitle = [&](const Strip& strip) {
            return strip.IsText() ? std::ranges::binary_search(title.words, strip.first)
                                  : std::ranges::count(title.obstacles, strip.obstacle) > 0;
        };
        double bottom = 0;
        for (const Strip& strip : side) bottom = isTitle(strip) ? std::max(bottom, strip.box.y1) : bottom;
        const auto isBeside = [&](const Strip& strip) { return (strip.box.y0 + strip.box.y1) / 2 < bottom; };
        const auto beside = std::ranges::count_if(other, isBeside);
        if (std::ranges::count_if(side, isTitle) > kMostLines || beside > kMostLines || beside == std::ssize(other))
            return false;
        // Nor does that go on below.
        const auto goesOn = [&](const Strip& strip) {
            return !isBeside(strip) && std::ranges::any_of(other, [&](const Strip& one) {
                return isBeside(one) && strip.box.y0 - one.box.y1 < one.size;
            });
        };
        if (std::ranges::any_of(other, goesOn)) return false;
        Take(side, above, isTitle);
        Take(other, above, isBeside);
        return true;
    }

    // Nor does a text end in the columns that it reaches over when it stands below all of them.
    static bool TakeEnd(const std::vector<PageBand>& bands, Strips& side, const Strips& other, Strips& below) {
        if (bands.size() != 2 || bands[0].columns.size() < 2 || bands[1].columns.size() > 1) return false;
        const ColumnPart& end = bands[1].columns[0];
        const auto isEnd = [&](const Strip& strip) {
            return strip.IsText() ? std::ranges::binary_search(end.words, strip.first)
                                  : std::ranges::count(end.obstacles, strip.obstacle) > 0;
        };
        const double next = bands[0].columns[1].sides.left;
        double top = HUGE_VAL;
        bool isAcross = false;
        for (const Strip& strip : side) {
            if (!isEnd(strip)) continue;
            top = std::min(top, strip.box.y0);
            isAcross |= strip.box.x0 < next && strip.box.x1 > next;
        }
        if (!isAcross || std::ranges::any_of(other, [&](const Strip& strip) { return strip.box.y1 > top; }))
            return false;
        Take(side, below, isEnd);
        return true;
    }

    static void Take(Strips& from, Strips& to, const auto& isTaken) {
        const auto taken = std::ranges::stable_partition(from, [&](const Strip& strip) { return !isTaken(strip); });
        to.insert(to.end(), taken.begin(), taken.end());
        from.erase(taken.begin(), from.end());
    }

    static double LeftOf(const Strips& strips) {
        return std::ranges::min(strips, {}, [](const Strip& strip) { return strip.box.x0; }).box.x0;
    }

    // A column is as wide as its text: tables and pictures may reach further.
    static ColumnPart ColumnOf(const Strips& strips) {
        ColumnPart column{{HUGE_VAL, -HUGE_VAL}, {}, {}};
        const bool hasText = std::ranges::any_of(strips, &Strip::IsText);
        for (const Strip& strip : strips) {
            if (strip.IsText()) {
                for (uint32_t i = strip.first; i < strip.end; ++i) column.words.push_back(i);
            } else {
                column.obstacles.push_back(strip.obstacle);
            }
            if (strip.IsText() != hasText) continue;
            column.sides.left = std::min(column.sides.left, strip.box.x0);
            column.sides.right = std::max(column.sides.right, strip.box.x1);
        }
        std::ranges::sort(column.words);
        return column;
    }

    std::vector<PageBand>& bands_;
    const std::vector<double>& known_;
    const std::vector<Rect>& gaps_;
};

// Whether the lines of a column end at one place and begin anywhere, as those of an address at the right side do.
bool IsTextAtRight(const PageSheet& sheet, const ColumnPart& column) {
    std::vector<double> starts;
    for (size_t i = 0; i < column.words.size(); ++i) {
        const SheetWord& word = sheet.words[column.words[i]];
        const auto isOfLine = [&](size_t other) {
            return other < column.words.size() && AreAtOnePlace(sheet.words[column.words[other]].y, word.y);
        };
        if (!isOfLine(i + 1) && !AreAtOnePlace(word.right, column.sides.right)) return false;
        if (!isOfLine(i - 1)) starts.push_back(word.left);
    }
    return 2 * MostAtOnePlace(starts) < starts.size();
}

// Where most lines of a column have their middle, unless they begin or end at one place.
std::optional<double> MiddleOfLines(const PageSheet& sheet, const ColumnPart& column) {
    const std::vector<SheetLine> lines = LinesOfWords(sheet, column.words);
    std::vector<double> middles;
    for (const SheetLine& line : lines) middles.push_back((line.left + line.right) / 2);
    if (2 * MostAtOnePlace(middles, kSameMiddle) <= lines.size() ||
        2 * MostAtOnePlace(lines, &SheetLine::left) > lines.size() ||
        2 * MostAtOnePlace(lines, &SheetLine::right) > lines.size())
        return {};
    std::ranges::sort(middles);
    return middles[middles.size() / 2];
}

// Columns of centred lines lie around the middles of these, if all have room for the longest line. They may take longer
// ones, but not up to the edge of the paper.
bool PutAroundMiddles(const PageSheet& sheet, PageBand& band) {
    constexpr double kGap = 12, kMargin = 24;
    std::vector<double> middles;
    double step = HUGE_VAL, half = HUGE_VAL, widest = 0;
    for (const ColumnPart& column : band.columns) {
        const std::optional<double> middle = MiddleOfLines(sheet, column);
        if (!middle) return false;
        if (!middles.empty()) step = std::min(step, *middle - middles.back());
        half = std::min({half, *middle - kMargin, sheet.width - kMargin - *middle});
        widest = std::max(widest, column.sides.Width());
        middles.push_back(*middle);
    }
    half = std::min(half, (step - kGap) / 2);
    if (2 * half < widest) return false;
    for (size_t i = 0; i < middles.size(); ++i) band.columns[i].sides = {middles[i] - half, middles[i] + half};
    band.gap = step - 2 * half;
    band.isCentered = true;
    return true;
}

// Columns are equally wide, also where the text of one ends early. But none reaches over its paper.
void LevelWidths(const PageSheet& sheet, PageBand& band) {
    constexpr double kGap = 12, kWidestGutter = 50;
    if (PutAroundMiddles(sheet, band)) return;
    if (band.isList || band.gap > kWidestGutter) {
        // A text at the right side has its room in front of it.
        Span& last = band.columns.back().sides;
        const bool isAtRight = IsTextAtRight(sheet, band.columns.back());
        const double end = isAtRight ? last.right : sheet.width;
        if (isAtRight) last.left -= band.gap / 2;
        const double step = band.columns[1].sides.left - band.columns[0].sides.left;
        for (ColumnPart& column : band.columns)
            column.sides.right = std::max(column.sides.right, std::min(column.sides.left + step - kGap, end));
        band.gap = std::min(band.gap, kGap);
        return;
    }
    double widest = 0;
    for (const ColumnPart& column : band.columns) widest = std::max(widest, column.sides.Width());
    constexpr double kReach = 18;
    const double first = band.columns.front().sides.left, last = band.columns.back().sides.left;
    if (last + widest > std::max(sheet.width - first + kReach, band.columns.back().sides.right)) return;
    for (size_t i = 0; i < band.columns.size(); ++i) {
        Span& sides = band.columns[i].sides;
        const double limit = i + 1 < band.columns.size() ? band.columns[i + 1].sides.left - band.gap / 2 : HUGE_VAL;
        if (sides.Width() > 0.6 * widest) sides.right = std::min(sides.left + widest, limit);
    }
}

// Where the texts begin that stand behind a free line as high as they are, which parts columns. That of a table touches
// others, or the same rows go on behind it.
std::vector<double> StartsBehindLines(const PageSheet& sheet, const WordIndices& words) {
    constexpr double kLeastHeight = 0.5, kSameLine = 1, kMostShared = 0.7;  // the first of the page
    constexpr size_t kMostLines = 3, kLeastRows = 10;
    const std::vector<double> lines = FindHighLines(sheet, kLeastHeight * sheet.height);
    if (lines.size() > kMostLines) return {};
    std::vector<double> starts;
    for (size_t i = 0; i < lines.size(); ++i) {
        const double x = lines[i];
        const double before = i > 0 ? lines[i - 1] : 0, behind = i + 1 < lines.size() ? lines[i + 1] : sheet.width;
        const bool isTouched = std::ranges::any_of(sheet.rules, [&](const Rect& rule) {
            return rule.Width() > rule.Height() && rule.x0 < x + kTouch && rule.x1 > x - kTouch;
        });
        if (isTouched) continue;
        double start = HUGE_VAL;
        std::vector<double> left, right;  // the heights of the rows on both sides
        for (const uint32_t word : words) {
            const SheetWord& own = sheet.words[word];
            if (own.left > x) start = std::min<double>(start, own.left);
            if (own.right > before && own.left < behind) (own.left > x ? right : left).push_back(own.y);
        }
        SortPlaces(left, kSameLine);
        SortPlaces(right, kSameLine);
        const std::vector<double>&fewer = left.size() < right.size() ? left : right,
              &more = &fewer == &left ? right : left;
        const auto shared = std::ranges::count_if(fewer, [&](double y) { return CountAt(more, y, kSameLine) > 0; });
        if (fewer.size() >= kLeastRows && static_cast<double>(shared) < kMostShared * static_cast<double>(fewer.size()))
            starts.push_back(start);
    }
    return starts;
}

// Whether the tags of the columns go through one after the other. Then they are read in that order.
bool OrderByTags(const PageSheet& sheet, PageBand& band) {
    constexpr size_t kMostUntagged = 10;  // one of so many words
    struct Reading {
        int32_t first = INT32_MAX, last = -1;
        size_t column = 0;
    };
    std::vector<Reading> readings;
    for (const ColumnPart& column : band.columns) {
        Reading& reading = readings.emplace_back();
        reading.column = readings.size() - 1;
        size_t untagged = 0;
        for (const uint32_t word : column.words) {
            const ContentTag* tag = TagOf(sheet, word);
            untagged += !tag;
            if (!tag) continue;
            reading.first = std::min(reading.first, tag->order);
            reading.last = std::max(reading.last, tag->order);
        }
        if (reading.last < 0 || kMostUntagged * untagged > column.words.size()) return false;
    }
    std::ranges::sort(readings, {}, &Reading::first);
    for (size_t i = 1; i < readings.size(); ++i) {
        if (readings[i].first <= readings[i - 1].last) return false;
    }
    std::vector<ColumnPart> columns;
    for (const Reading& reading : readings) columns.push_back(std::move(band.columns[reading.column]));
    band.columns = std::move(columns);
    return true;
}

}  // namespace

std::vector<PageBand> FindBands(const PageSheet& sheet, const WordIndices& words, const std::vector<Rect>& obstacles,
                                const std::vector<double>& known, const std::vector<Rect>& gaps) {
    std::vector<PageBand> bands;
    std::vector<double> starts = StartsBehindLines(sheet, words);
    starts.insert(starts.end(), known.begin(), known.end());
    BandFinder(bands, starts, gaps).Add(StripsOf(sheet, words, obstacles, starts));
    for (PageBand& band : bands) {
        if (band.columns.size() < 2) continue;
        LevelWidths(sheet, band);
        if (OrderByTags(sheet, band)) continue;
        // The columns of Hebrew and Arabic pages may follow each other either way: they do as they are drawn.
        const auto firstWord = [](const ColumnPart& column) { return column.words.empty() ? 0 : column.words.front(); };
        if (sheet.isMirrored && firstWord(band.columns.back()) < firstWord(band.columns.front()))
            std::ranges::reverse(band.columns);
    }
    return bands;
}

std::vector<double> FindCommonColumns(const std::vector<PageSheet>& sheets) {
    constexpr size_t kMostPages = 100, kLeastPages = 2, kLeastPart = 5;  // one page in so many
    const size_t step = std::max<size_t>(sheets.size() / kMostPages, 1);
    std::vector<std::pair<double, size_t>> starts;  // and on how many pages
    for (size_t page = 0; page < sheets.size(); page += step) {
        const PageSheet& sheet = sheets[page];
        if (sheet.look != PageSheet::Look::Text) continue;
        for (const PageBand& band : FindBands(sheet, WordsOfText(sheet), {}, {})) {
            for (size_t i = 1; i < band.columns.size(); ++i) {
                const double x = band.columns[i].sides.left;
                ++AlikeOrNew(starts, [&](const auto& one) { return AreAtOnePlace(one.first, x); }, {x, 0}).second;
            }
        }
    }
    std::vector<double> common;
    for (const auto& [x, pages] : starts) {
        if (pages >= kLeastPages && kLeastPart * pages * step >= sheets.size()) common.push_back(x);
    }
    return common;
}

}  // namespace tavro
