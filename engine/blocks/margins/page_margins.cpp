#include "engine/blocks/margins/page_margins.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>
#include <tuple>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/fonts/font_family.h"
#include "platform/base/text.h"

namespace tavro {

DocumentMeasures MeasureLetters(const std::vector<PageSheet>& sheets, const LinePitches& pitches) {
    DocumentMeasures measures;
    measures.pages = static_cast<size_t>(std::ranges::count_if(
        sheets, [](const PageSheet& sheet) { return !sheet.words.empty() || !sheet.pictures.empty(); }));
    std::map<double, double> sizes, sizesOfPrograms;
    const size_t step = std::max<size_t>(sheets.size() / 300, 1);
    for (size_t i = 0; i < sheets.size(); i += step) {
        for (uint32_t k = 0; k < sheets[i].words.size(); ++k) {
            const SheetWord& word = sheets[i].words[k];
            const bool isOfProgram = IsFixedWidth(LookOfWord(sheets[i], k).font);
            (isOfProgram ? sizesOfPrograms : sizes)[std::round(word.size * 2) / 2] += word.end - word.start;
        }
    }
    const auto lettersOf = [](const std::map<double, double>& all) {
        return std::accumulate(all.begin(), all.end(), 0.0,
                               [](double sum, const auto& one) { return sum + one.second; });
    };
    if (!IsTextBesidePrograms(lettersOf(sizes), lettersOf(sizesOfPrograms))) {
        for (const auto& [size, letters] : sizesOfPrograms) sizes[size] += letters;
    }
    if (!sizes.empty())
        measures.bodySize = std::ranges::max_element(sizes, {}, [](const auto& entry) { return entry.second; })->first;
    measures.pitch = pitches.Of(measures.bodySize);
    return measures;
}

namespace {

double At(std::vector<double>& values, double part) {
    const auto place = values.begin() + static_cast<ptrdiff_t>(part * static_cast<double>(values.size() - 1));
    std::nth_element(values.begin(), place, values.end());
    return *place;
}

// Where several lines end that no more than a few reach beyond.
std::optional<double> FarthestShared(const std::vector<double>& sorted) {
    constexpr double kFew = 0.05, kLeast = 0.02;  // the last two of all lines
    const auto all = static_cast<double>(sorted.size());
    for (size_t i = sorted.size(); static_cast<double>(sorted.size() - i) < kFew * all; --i) {
        const auto first = std::ranges::lower_bound(sorted, sorted[i - 1] - kAtOnePlace);
        const auto same = sorted.begin() + static_cast<ptrdiff_t>(i) - first;
        if (static_cast<double>(same) > kLeast * all) return sorted[i - 1];
    }
    return {};
}

// Where several lines begin, if a line or two stand far out by themselves.
std::optional<double> NearestShared(std::vector<double> lefts) {
    constexpr double kFar = 18;
    constexpr size_t kLeastLines = 40, kMost = 2;
    if (lefts.size() < kLeastLines) return {};
    std::ranges::sort(lefts);
    for (size_t i = 1; i <= kMost; ++i) {
        if (AreAtOnePlace(lefts[i + 1], lefts[i]))
            return lefts[i] - lefts[i - 1] > kFar ? std::optional(lefts[i]) : std::nullopt;
    }
    return {};
}

// Between which sides the text of a paper runs, with the lines of all its pages.
void SetSides(const std::vector<Span>& lines, DocumentMeasures& measures) {
    std::vector<double> lefts, rights;
    for (const Span& line : lines) {
        lefts.push_back(line.left);
        rights.push_back(line.right);
    }
    Span sides{At(lefts, lefts.size() > 100 ? 0.01 : 0), At(rights, rights.size() > 100 ? 0.99 : 1)};
    sides.left = NearestShared(lefts).value_or(sides.left);
    std::ranges::sort(rights);
    if (rights.size() > 100) sides.right = FarthestShared(rights).value_or(sides.right);
    // Short lines don't tell how far the text may go, and uneven ones hardly ever reach their side. Most papers have
    // the same margin at both.
    const double letters = measures.bodySize, word = 3 * letters, shortest = 15 * letters;
    const double missing = measures.width - sides.left - sides.right;
    const auto reaching = std::ranges::count_if(rights, [&](double right) { return right > sides.right - word; });
    const bool areShort = reaching < 3 || sides.Width() < shortest;
    const bool isEvenPaper = missing > 0 && (missing < letters / 2 || (areShort && missing > word));
    // Word processors wrap a line that is as wide as its column, but take no word more into it for so little.
    constexpr double kLeast = 0.5, kHair = 1.2;
    const double more = std::max(isEvenPaper ? missing : 0, kLeast);
    measures.hair = std::max(kHair - more, 0.0);
    measures.sides = {sides.left, sides.right + more + measures.hair};
}

// Whether a line is there to write on, behind the last label of its row. The side of a frame is none.
bool IsBehindLabel(const PageSheet& sheet, const Rect& line) {
    constexpr double kHighest = -0.2, kLowest = 0.35;  // of the size of letters
    const auto isUpright = [&](const Rect& other) {
        return !IsLevel(other) && !Around(line, 1).Intersected(Around(other, 1)).IsEmpty();
    };
    if (std::ranges::any_of(sheet.rules, isUpright)) return false;
    return std::ranges::any_of(sheet.lines, [&](const SheetLine& row) {
        const double below = MiddleOf(line).y - row.y;
        return below > kHighest * row.size && below < kLowest * row.size && line.x0 > row.right - kTouch &&
               LastWord(sheet, row).ends_with(u':');
    });
}

// Lines that begin where the text does, as those below titles, show where it may end, which no uneven line of it
// reaches. So do those to write on, behind labels and below short questions.
double FarthestLine(const std::vector<PageSheet>& sheets, const DocumentMeasures& measures) {
    constexpr double kLeast = 3;
    double right = measures.sides.right;
    const bool isNarrow = 2 * measures.sides.Width() < measures.width;
    for (const PageSheet& sheet : sheets) {
        if (!IsSamePaper(sheet, measures)) continue;
        for (const Rect& line : FindLevelLines(sheet)) {
            const bool isWide = isNarrow && line.x0 > measures.sides.left && 2 * line.Width() > measures.width;
            const bool isOwn = (AreAtOnePlace(line.x0, measures.sides.left) || isWide || IsBehindLabel(sheet, line)) &&
                               line.x1 < measures.width - measures.sides.left + kAtOnePlace;
            if (isOwn) right = std::max(right, line.x1);
        }
    }
    return right > measures.sides.right + kLeast ? right : measures.sides.right;
}

// Slides have the sides of a screen, or letters that can be read from afar.
bool AreSlides(const DocumentMeasures& measures) {
    constexpr double kLargeLetters = 16;
    return measures.width > measures.height &&
           (measures.bodySize >= kLargeLetters || IsScreen(measures.width, measures.height));
}

// Lines that are all centred, as on a certificate, don't tell how wide the text may be: a longer name has to find its
// room, too.
void WidenCentredText(const std::vector<Span>& texts, DocumentMeasures& measures) {
    constexpr double kUsualMargin = 57, kLargestMargin = 0.15;  // the last of the page
    const auto isCentred = [&](const Span& text) {
        return std::abs(text.left + text.right - measures.width) < 2 * kAtOnePlace;
    };
    const double left = std::ranges::min(texts, {}, &Span::left).left;
    const auto widest = std::ranges::count_if(texts, [&](const Span& one) { return one.left < left + kAtOnePlace; });
    if (!std::ranges::all_of(texts, isCentred) || 2 * widest > std::ssize(texts)) return;
    const double margin = std::min(kUsualMargin, kLargestMargin * measures.width);
    measures.sides.left = std::min(measures.sides.left, margin);
    measures.sides.right = std::max(measures.sides.right, measures.width - margin);
}

// What a page has between its head and its foot.
struct TextOnPage {
    double top = 0, bottom = 0;
    bool goesOn = false;     // its text, on the next page
    double next = HUGE_VAL;  // then a further line would have ended here, and had no room
};

struct End {
    double lowest = 0;       // of the pages that end above it
    double next = HUGE_VAL;  // where one of them would take another line
    bool isFull = false;     // there is no room below it
};

// The place at which the fewest pages would end with another line than they do.
End EndOf(const std::vector<TextOnPage>& pages, double pitch) {
    constexpr double kHair = 0.5;
    constexpr size_t kWorse = 2;  // one that flows over is as bad as so many that take a line more
    std::vector<double> bottoms, nexts;
    for (const TextOnPage& page : pages) {
        bottoms.push_back(page.bottom);
        if (page.next != HUGE_VAL) nexts.push_back(page.next);
    }
    std::ranges::sort(bottoms);
    std::ranges::sort(nexts);
    End end;
    size_t least = SIZE_MAX;
    for (size_t i = bottoms.size(); i-- > 0;) {
        const auto next = std::ranges::upper_bound(nexts, bottoms[i] + kHair);
        const auto over = bottoms.end() - std::ranges::upper_bound(bottoms, bottoms[i] + kHair);
        const size_t wrong = kWorse * static_cast<size_t>(over) + static_cast<size_t>(next - nexts.begin());
        if (wrong >= least) continue;
        least = wrong;
        end = {bottoms[i], next == nexts.end() ? HUGE_VAL : *next};
    }
    const auto isLow = [&](const TextOnPage& page) { return page.bottom > end.lowest - pitch; };
    end.isFull = std::ranges::count_if(pages, isLow) > 1 ||
                 std::ranges::any_of(pages, [&](const TextOnPage& page) { return page.goesOn && isLow(page); });
    return end;
}

// Where a good part of the pages begin. Some have a table or wide lines there.
double TopOf(const std::vector<TextOnPage>& pages) {
    constexpr std::ptrdiff_t kPart = 4, kMany = 10;
    std::vector<double> tops;
    for (const TextOnPage& page : pages) tops.push_back(page.top);
    std::ranges::sort(tops);
    for (auto top = tops.begin(); top != tops.end(); ++top) {
        if (kPart * (std::upper_bound(top, tops.end(), *top + kAtOnePlace) - top) >= std::ssize(tops)) return *top;
    }
    return tops[static_cast<size_t>(std::ssize(tops) > kMany ? std::ssize(tops) / kMany : 0)];
}

// Sets where text begins and ends on pages of each kind, and on all.
void SetBounds(const std::array<std::vector<TextOnPage>, 4>& pages, DocumentMeasures& measures) {
    const double pitch = measures.pitch;
    // Facing pages end at one place, though by chance those of one side may all be shorter.
    std::array<std::vector<TextOnPage>, 4> all = pages;
    std::vector<TextOnPage>& usual = all[static_cast<size_t>(PageKind::Usual)];
    std::vector<TextOnPage>& even = all[static_cast<size_t>(PageKind::Even)];
    usual.insert(usual.end(), even.begin(), even.end());
    even = usual;
    std::array<End, 4> ends;
    bool isAnyFull = false;
    measures.top = measures.height;
    measures.bottom = 0;
    double next = HUGE_VAL;
    for (size_t kind = 0; kind < all.size(); ++kind) {
        if (pages[kind].empty()) continue;
        ends[kind] = EndOf(all[kind], pitch);
        isAnyFull |= ends[kind].isFull;
        measures.bounds[kind].top = TopOf(pages[kind]);
        measures.top = std::min(measures.top, measures.bounds[kind].top);
        if (ends[kind].lowest <= measures.bottom) continue;
        measures.bottom = ends[kind].lowest;
        next = ends[kind].next;
    }
    // No page must flow over for a hair, and none take a line of the next one. When hardly one is full, there is more
    // room.
    constexpr double kRoom = 12, kHair = 0.35;  // of a line
    const double more = isAnyFull ? kHair * pitch : kRoom;
    const auto below = [&](double lowest, double other) { return lowest + std::min(more, (other - lowest) / 2); };
    measures.bottom = below(measures.bottom, next);
    for (size_t kind = 0; kind < all.size(); ++kind) {
        PageBounds& room = measures.bounds[kind];
        if (pages[kind].empty()) room.top = measures.top;
        room.bottom = ends[kind].isFull ? below(ends[kind].lowest, ends[kind].next) : measures.bottom;
    }
    // The text of a first page may begin lower by itself. Many of those have no foot.
    for (const PageKind kind : {PageKind::First, PageKind::Footless})
        measures.bounds[static_cast<size_t>(kind)].top = measures.top;
}

// Measures the pages that have the same paper.
class PaperMeasurer {
  public:
    PaperMeasurer(const std::vector<PageSheet>& sheets, const std::vector<PageKind>& kinds, DocumentMeasures& measures)
        : sheets_(sheets), kinds_(kinds), measures_(measures) {}

    void Measure() {
        for (size_t page = 0; page < sheets_.size(); ++page) {
            const PageSheet& sheet = sheets_[page];
            if (IsSamePaper(sheet, measures_) && sheet.look == PageSheet::Look::Text && !sheet.lines.empty())
                AddPage(page);
        }
        if (tops_.empty()) return SetSmallMargins();
        MeasureWidth();
        const double middle = At(tops_, 0.5);
        const auto same =
            std::ranges::count_if(tops_, [&](double top) { return std::abs(top - middle) < 0.3 * measures_.bodySize; });
        if (tops_.size() > 3 && 2 * same > std::ssize(tops_)) measures_.usualTop = middle;
        goesOn_ = goesOn_ || IsLastAloneShort();
        SetBounds(pages_, measures_);
        FindWholePages();
    }

  private:
    void AddPage(size_t page) {
        constexpr size_t kLeastRules = 4;
        constexpr double kTitle = 1.15;  // of the size of the text
        const PageSheet& sheet = sheets_[page];
        const std::vector<TableGrid> grids =
            sheet.rules.size() < kLeastRules ? std::vector<TableGrid>() : FindGrids(sheet);
        AddWidths(sheet, grids);
        const double longest = std::ranges::max(sheet.lines, {}, &SheetLine::Width).Width();
        if (page > 0) GoOnFromLast(sheet, longest);
        titles_ += sheet.lines.front().size > kTitle * measures_.bodySize;
        std::vector<TextOnPage>& alike = pages_[static_cast<size_t>(kinds_[page])];
        alike.push_back(ExtentOf(sheet, grids, longest));
        tops_.push_back(alike.back().top);
        bottoms_.push_back(alike.back().bottom);
        last_ = IsLong(sheet.lines.back(), longest) ? &alike.back() : nullptr;
    }

    static bool IsLong(const SheetLine& line, double longest) {
        constexpr double kLong = 0.9;
        return line.Width() > kLong * longest;
    }

    void AddWidths(const PageSheet& sheet, const std::vector<TableGrid>& grids) {
        for (const SheetLine& line : sheet.lines) {
            const auto grid = std::ranges::find_if(grids, [&](const TableGrid& one) {
                return one.Box().Contains({line.left, line.y - 0.3 * line.size});
            });
            if (grid != grids.end())
                cells_.push_back({grid->Box().x0, grid->Box().x1});
            else
                (line.tabs.empty() ? texts_ : rows_).push_back({line.left, RightOfText(sheet, line)});
        }
    }

    // The text of the page before may go on on this one.
    void GoOnFromLast(const PageSheet& sheet, double longest) {
        constexpr char16_t kLastWithCase = 0x58F;  // of the alphabets that have small letters
        const std::vector<SheetLine>& lines = sheet.lines;
        const char16_t letter = FirstWord(sheet, lines.front())[0];
        if (letter <= kLastWithCase && !base::IsLowerCase(letter)) return;
        goesOn_ = true;
        if (!last_) return;
        last_->goesOn = true;
        // Two lines at least stay together.
        if (lines.size() > 2 && IsLong(lines[0], longest))
            last_->next = last_->bottom + (IsLong(lines[1], longest) ? 1 : 2) * (lines[1].y - lines[0].y);
    }

    // Where a page's text begins and ends: its first and its last line, with the room that these need, its pictures and
    // tables.
    TextOnPage ExtentOf(const PageSheet& sheet, const std::vector<TableGrid>& grids, double longest) const {
        const std::vector<SheetLine>& lines = sheet.lines;
        LineBox first = BoxOfLine(sheet, lines.front());
        double pitch = sheet.habits->pitches.OfLine(lines.front().size, first.Height());
        if (lines.size() > 2 && IsLong(lines[0], longest)) {
            // A paragraph with wide lines begins with as much room.
            constexpr double kSame = 0.5, kWidest = 3;  // the last one of the size of letters
            const double own = lines[1].y - lines[0].y;
            if (std::abs(lines[2].y - lines[1].y - own) < kSame && own < kWidest * lines[0].size)
                pitch = std::max(pitch, own);
        }
        first.SetHeight(std::max(first.Height(), pitch));
        double top = lines.front().y - first.above, bottom = lines.back().y + BoxOfLine(sheet, lines.back()).below;
        for (const SheetPicture& picture : sheet.pictures) {
            // A picture that reaches the edge of the paper hangs there, unless it stands in a line of text.
            constexpr double kEdge = 12;
            if (picture.box.IsEmpty()) continue;
            if (picture.isWord || picture.box.y0 > kEdge) top = std::min(top, picture.box.y0);
            if (picture.isWord || picture.box.y1 < sheet.height - kEdge) bottom = std::max(bottom, picture.box.y1);
        }
        // A table begins and ends with its lines.
        for (const TableGrid& grid : grids) {
            const Rect box = grid.Box();
            if (box.y0 < top && box.y1 > lines.front().y) top = box.y0;
            if (box.y1 > bottom && box.y0 < lines.back().y) bottom = box.y1;
        }
        return {top, bottom};
    }

    // A paper that has no text has small margins.
    void SetSmallMargins() {
        constexpr double kNarrow = 24;
        measures_.sides = {kNarrow, measures_.width - kNarrow};
        measures_.top = kNarrow;
        measures_.bottom = measures_.height - kNarrow;
        measures_.bounds.fill({measures_.top, measures_.bottom});
    }

    void MeasureWidth() {
        constexpr size_t kFew = 10;
        if (rows_.size() > texts_.size()) texts_.insert(texts_.end(), rows_.begin(), rows_.end());
        const auto isNarrow = [&] { return 2 * measures_.sides.Width() < measures_.width; };
        if (!texts_.empty()) SetSides(texts_, measures_);
        // Nor does the longest of several columns.
        if (!rows_.empty() && isNarrow()) {
            texts_.insert(texts_.end(), rows_.begin(), rows_.end());
            SetSides(texts_, measures_);
        }
        // A few lines above tables don't tell how wide the page is.
        if (!cells_.empty() && (texts_.size() < kFew || isNarrow())) {
            texts_.insert(texts_.end(), cells_.begin(), cells_.end());
            SetSides(texts_, measures_);
        }
        measures_.sides.right = FarthestLine(sheets_, measures_);
        WidenCentredText(texts_, measures_);
        if (!isNarrow()) return;
        // Beside a narrow table, pictures do.
        for (const PageSheet& sheet : sheets_) {
            if (!IsSamePaper(sheet, measures_)) continue;
            for (const SheetPicture& picture : sheet.pictures) {
                if (picture.box.Width() < measures_.width / 2) continue;
                measures_.sides.left = std::min(measures_.sides.left, picture.box.x0);
                measures_.sides.right = std::max(measures_.sides.right, picture.box.x1);
            }
        }
    }

    // Whether all pages end at one place but for the last one: they are full, however much room is left below them.
    bool IsLastAloneShort() const {
        constexpr size_t kLeast = 3;
        const double lowest = std::ranges::max(bottoms_), pitch = measures_.pitch;
        const auto isShort = [&](double bottom) { return bottom < lowest - pitch; };
        return bottoms_.size() >= kLeast && std::ranges::find_if(bottoms_, isShort) == std::prev(bottoms_.end());
    }

    // Letters to many people and certificates are all as long, and yet none is full. Slides are none of a text either.
    void FindWholePages() {
        constexpr double kMargin = 72, kWide = 1.5;
        if (!goesOn_ && measures_.pages > 1 && measures_.height - measures_.bottom > kWide * kMargin) {
            measures_.arePagesWhole = true;
            measures_.bottom = measures_.height - kMargin;
            for (PageBounds& page : measures_.bounds) page.bottom = measures_.bottom;
            return;
        }
        const bool haveTitles = titles_ > 1 && 3 * titles_ >= 2 * tops_.size();
        measures_.arePagesWhole = AreSlides(measures_) || (measures_.width > measures_.height && haveTitles);
    }

    const std::vector<PageSheet>& sheets_;
    const std::vector<PageKind>& kinds_;
    DocumentMeasures& measures_;
    std::array<std::vector<TextOnPage>, 4> pages_;  // by their kinds
    std::vector<double> tops_, bottoms_;
    std::vector<Span> texts_, rows_;  // rows of tables, which may be wider than the text, and of several columns
    std::vector<Span> cells_;         // the tables around those of lines
    bool goesOn_ = false;             // text from one page to the next
    TextOnPage* last_ = nullptr;      // the page before, if it ended with a long line
    size_t titles_ = 0;               // pages that begin with one
};

void MeasureSides(const std::vector<PageSheet>& sheets, const std::vector<PageKind>& kinds,
                  DocumentMeasures& measures) {
    measures.width = 612;
    measures.height = 792;
    std::map<std::pair<int64_t, int64_t>, size_t> papers;
    const auto countOf = [&](const PageSheet& sheet) -> size_t& {
        return papers[{std::llround(sheet.width), std::llround(sheet.height)}];
    };
    for (const PageSheet& sheet : sheets) ++countOf(sheet);
    if (const auto usual = std::ranges::max_element(sheets, {}, countOf); usual != sheets.end())
        std::tie(measures.width, measures.height) = std::tie(usual->width, usual->height);
    PaperMeasurer(sheets, kinds, measures).Measure();
}

DocumentMeasures MeasureOtherPaper(const std::vector<PageSheet>& sheets, const std::vector<PageKind>& kinds,
                                   const PageSheet& sheet, const DocumentMeasures& usual) {
    DocumentMeasures own = usual;
    own.width = sheet.width;
    own.height = sheet.height;
    own.usualTop = 0;
    PaperMeasurer(sheets, kinds, own).Measure();
    // A few pages don't tell their margins: they have those of the others, unless they reach further.
    own.sides.left = std::min(own.sides.left, usual.sides.left);
    if (const double right = own.width - (usual.width - usual.sides.right); right > own.sides.right)
        std::tie(own.sides.right, own.hair) = std::tie(right, usual.hair);
    own.top = std::min(own.top, usual.top);
    own.bottom = std::max(own.bottom, own.height - (usual.height - usual.bottom));
    for (size_t kind = 0; kind < own.bounds.size(); ++kind) {
        PageBounds& room = own.bounds[kind];
        room.top = std::min(room.top, usual.bounds[kind].top);
        room.bottom = std::max(room.bottom, own.height - (usual.height - usual.bounds[kind].bottom));
    }
    own.arePagesWhole = usual.arePagesWhole;
    return own;
}

}  // namespace

std::vector<DocumentMeasures> MeasureMargins(const std::vector<PageSheet>& sheets, const std::vector<PageKind>& kinds,
                                             const DocumentMeasures& letters) {
    std::vector<DocumentMeasures> papers{letters};
    MeasureSides(sheets, kinds, papers[0]);
    for (const PageSheet& sheet : sheets) {
        if (std::ranges::none_of(papers, [&](const auto& paper) { return IsSamePaper(sheet, paper); }))
            papers.push_back(MeasureOtherPaper(sheets, kinds, sheet, papers[0]));
    }
    return papers;
}

bool IsTextBesidePrograms(double letters, double lettersOfPrograms) {
    constexpr double kLeast = 0.2;
    return letters > kLeast * (letters + lettersOfPrograms);
}

}  // namespace tavro
