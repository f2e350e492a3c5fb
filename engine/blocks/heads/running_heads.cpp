#include "engine/blocks/heads/running_heads.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <utility>

#include "engine/blocks/heads/possible_heads.h"
#include "engine/blocks/paragraphs/shaded_texts.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/content/reading/amounts.h"

namespace tavro {
namespace {

using Field = BlockPiece::Field;

constexpr size_t kNone = SIZE_MAX;

void MoveSides(ParagraphBlock& text, double start, double end) {
    text.start += start;
    text.end += end;
    for (TabStop& tab : text.tabs) tab.position += start;
}

// What all pages of a kind have in their margins: all of a part but the first, or every other one.
struct CommonThings {
    static constexpr int32_t kUnknown = -2;
    struct Common {
        size_t index;                 // of the first page's things
        int32_t counting = kUnknown;  // which of its numbers does, or kNoNumber
    };
    size_t page = kNone, pages = 0;  // the first one, and how many there are
    std::vector<Common> things;
};

// The drawn line that parts the last line of a head or the first one of a foot from the text. Of a frame around a head
// the lower side counts. Lines that other pages have as well (`running`) may be further away.
std::optional<DrawnLine> FindLineAt(const PageSheet& sheet, const std::vector<Rect>& running,
                                    const PossibleHead& text) {
    constexpr double kLeast = 0.3;  // of the paper's width
    const double y = text.box.y1, size = text.size;
    const double from = text.isAtTop ? y : y - 2 * size, to = text.isAtTop ? y + 1.5 * size : y - 0.5 * size;
    auto line = std::ranges::find_if(sheet.rules, [&](const Rect& rule) {
        return IsLevelLine(rule) && rule.Width() > kLeast * sheet.width && rule.y1 > from && rule.y0 < to;
    });
    if (line == sheet.rules.end()) {
        line = std::ranges::find_if(running, [&](const Rect& rule) {
            return (rule.y0 < sheet.height / 2) == text.isAtTop && (text.isAtTop ? rule.y0 > y : rule.y1 < y);
        });
        if (line == running.end()) return {};
    }
    return LineAt(sheet, *line, text.isAtTop ? line->y0 - y - 0.2 * size : y - 0.8 * size - line->y1);
}

class HeadFinder {
  public:
    HeadFinder(std::vector<PageSheet>& sheets, WordLedger& ledger)
        : sheets_(sheets), ledger_(ledger), possible_(WithoutRows(sheets, FindPossibleHeads(sheets))) {}

    HeadsOfPages Take(double letters) {
        FindNumbers();
        heads_.areEvenOthers = DoSidesDiffer();
        heads_.starts = FindPageStarts(sheets_, possible_, letters);
        FindParts();
        heads_.texts.resize(sheets_.size());
        heads_.pictures.resize(sheets_.size());
        heads_.haveTakenAll.resize(sheets_.size());
        heads_.bottoms.resize(sheets_.size());
        heads_.kinds.resize(sheets_.size());
        heads_.areEven.resize(sheets_.size());
        for (size_t i = 0; i < parts_.size(); ++i) TakePart(i);
        return std::move(heads_);
    }

  private:
    struct Part {
        size_t first, end;
        CommonThings sides[2];  // of all pages but the first one
    };

    // ---- Numbers of pages

    // Pages may begin to count anywhere, and anew.
    void FindNumbers() {
        constexpr size_t kNear = 2;
        std::vector<std::vector<int64_t>> found(
            possible_.size());  // how much more the number of a page is than its index
        std::map<int64_t, size_t> counts;
        for (size_t page = 0; page < possible_.size(); ++page) {
            for (const PossibleHead& thing : possible_[page].things) {
                for (const size_t other : PlacesAround(page, possible_.size(), kNear)) {
                    const std::optional<int32_t> same =
                        other == page ? std::nullopt : FindSame(thing, possible_[other].things, Between(page, other));
                    if (same.value_or(kNoNumber) != kNoNumber) AddNumber(page, thing.numbers[*same], found[page]);
                }
                const int32_t own = FindNumber(thing, static_cast<int64_t>(page) + 1);
                if (found[page].empty() && own != kNoNumber) AddNumber(page, thing.numbers[own], found[page]);
            }
            for (const int64_t offset : found[page]) ++counts[offset];
        }
        for (const std::vector<int64_t>& offsets : found) {
            offsets_.push_back(offsets.empty() ? std::nullopt
                                               : std::optional(*std::ranges::max_element(
                                                     offsets, {}, [&](int64_t offset) { return counts[offset]; })));
        }
    }
    static void AddNumber(size_t page, const PageNumber& number, std::vector<int64_t>& offsets) {
        const int64_t offset = number.value - static_cast<int64_t>(page);
        if (std::ranges::count(offsets, offset) == 0) offsets.push_back(offset);
    }

    static int64_t Between(size_t page, size_t other) {
        return static_cast<int64_t>(other) - static_cast<int64_t>(page);
    }

    // How another page has the same thing, with the number of that page.
    std::optional<int32_t> FindOn(size_t page, const PossibleHead& thing, size_t other) const {
        const std::optional<int32_t> same = FindSame(thing, possible_[other].things, Between(page, other));
        if (same.value_or(kNoNumber) == kNoNumber) return same;
        return offsets_[page] == thing.numbers[*same].value - static_cast<int64_t>(page) ? same : std::nullopt;
    }

    // ---- Parts

    // Whether heads come again on every other page, and not on the next one.
    bool DoSidesDiffer() const {
        size_t onNext = 0, onNextButOne = 0;
        for (size_t page = 0; page + 2 < possible_.size(); ++page) {
            for (const PossibleHead& thing : possible_[page].things) {
                if (!thing.isKnown || thing.picture) continue;
                const bool isOnNext = FindOn(page, thing, page + 1).has_value();
                onNext += isOnNext;
                onNextButOne += !isOnNext && FindOn(page, thing, page + 2) && !possible_[page + 1].things.empty();
            }
        }
        return onNextButOne > 2 && 3 * onNextButOne > onNext;
    }
    size_t SideOf(size_t page) const {
        return heads_.areEvenOthers && (static_cast<int64_t>(page) + offsets_[page].value_or(nearest_[page])) % 2 == 0;
    }

    bool BeginsAnew(size_t page) const { return heads_.starts[page] != PageStart::GoesOn; }

    // The pages at which numbers begin anew, as a part has to there.
    std::vector<bool> FindRestarts() {
        std::vector<bool> restarts(possible_.size());
        size_t last = kNone;
        nearest_.assign(possible_.size(), 1);
        for (size_t page = 0; page < possible_.size(); ++page) {
            if (!offsets_[page]) continue;
            const int64_t offset = *offsets_[page];
            const size_t first = last == kNone ? 0 : last + 1;
            // The first pages may have none. Word processors count from 0 on.
            size_t start = first;
            while (start < page && static_cast<int64_t>(start) + offset < 0) ++start;
            if (last == kNone || *offsets_[last] != offset) {
                while (start < page && last != kNone && !BeginsAnew(start)) ++start;
                restarts[start] = start > 0;
                std::fill(nearest_.begin() + static_cast<ptrdiff_t>(start), nearest_.end(), offset);
            }
            // An empty page counts, but isn't there any more.
            for (size_t i = first; i < page; ++i) {
                if (!possible_[i].hasContent) restarts[i + 1] = true;
            }
            last = page;
        }
        return restarts;
    }

    void Add(CommonThings& common, size_t page) const {
        if (common.pages++ == 0) {
            common.page = page;
            for (size_t i = 0; i < possible_[page].things.size(); ++i) common.things.push_back({i});
            return;
        }
        std::erase_if(common.things, [&](CommonThings::Common& one) {
            const std::optional<int32_t> same = FindOn(common.page, possible_[common.page].things[one.index], page);
            if (!same || (one.counting != CommonThings::kUnknown && one.counting != *same)) return true;
            one.counting = *same;
            return false;
        });
    }
    void AddPages(Part& part, size_t first, size_t end) const {
        for (size_t page = first; page < end; ++page) {
            if (possible_[page].hasContent) Add(part.sides[SideOf(page)], page);
        }
    }
    // How many things of its pages would be in the heads of a part.
    size_t Share(const Part& part) const {
        const auto known = [&](size_t page) {
            return static_cast<size_t>(std::ranges::count_if(possible_[page].things, &PossibleHead::isKnown));
        };
        size_t share = known(part.first);
        for (const CommonThings& side : part.sides) {
            share += side.pages * static_cast<size_t>(std::ranges::count_if(side.things, [&](const auto& one) {
                         return possible_[side.page].things[one.index].isKnown;
                     }));
        }
        return share;
    }

    // A part begins where another page does, unless the heads of the part before are as good there.
    void FindParts() {
        const std::vector<bool> restarts = FindRestarts();
        for (size_t first = 0, end = 0; first < possible_.size(); first = end) {
            for (end = first + 1; end < possible_.size() && !BeginsAnew(end);) ++end;
            Part next{first, end, {}};
            AddPages(next, first + 1, end);
            if (!parts_.empty() && !restarts[first]) {
                Part joined = parts_.back();
                joined.end = end;
                AddPages(joined, first, end);
                if (Share(joined) >= Share(parts_.back()) + Share(next)) {
                    parts_.back() = std::move(joined);
                    continue;
                }
            }
            parts_.push_back(std::move(next));
        }
    }

    // ---- Heads

    void TakePart(size_t index) {
        Part& part = parts_[index];
        while (part.first < part.end && !possible_[part.first].hasContent) ++part.first;
        if (part.first == part.end) return;
        SectionHeads heads;
        CommonThings first;
        Add(first, part.first);
        // The first page is like the others if it has all that they have, and no more than they have by themselves.
        CommonThings& own = part.sides[SideOf(part.first)];
        CommonThings all = own;
        Add(all, part.first);
        const bool isAlone = part.sides[0].pages + part.sides[1].pages == 0;
        if (isAlone ||
            (own.pages > 0 && all.things.size() == own.things.size() &&
             (all.things.size() == first.things.size() || possible_[own.page].things.size() > own.things.size()))) {
            own = all;
        } else {
            heads.isFirstOther = true;
            // A title may come again on another page by chance.
            std::erase_if(first.things, [&](const CommonThings::Common& one) {
                const PossibleHead& thing = possible_[first.page].things[one.index];
                return thing.isAtTop && !thing.picture && !thing.isAtUsualPlace && thing.numbers.empty();
            });
        }
        const CommonThings* sides[] = {&part.sides[0], &part.sides[1]};
        for (const size_t side : {0u, 1u}) {
            if (sides[side]->pages == 0) sides[side] = sides[1 - side];
        }
        SetNumbers(part, heads);
        heads.usual = TextOf(part, *sides[0]);
        if (heads_.areEvenOthers) heads.onEven = TextOf(part, *sides[1]);
        if (heads.isFirstOther) heads.onFirst = TextOf(part, first);
        for (size_t page = part.first; page < part.end; ++page) {
            if (!possible_[page].hasContent) continue;
            const bool isFirst = heads.isFirstOther && page == part.first;
            const RunningText& running = isFirst ? heads.onFirst : SideOf(page) ? heads.onEven : heads.usual;
            heads_.kinds[page] = running.foot.empty() ? PageKind::Footless
                                 : isFirst            ? PageKind::First
                                 : SideOf(page)       ? PageKind::Even
                                                      : PageKind::Usual;
            TakeFrom(page, isFirst ? first : part.sides[SideOf(page)]);
        }
        heads_.parts.push_back({part.first, std::move(heads)});
    }

    void SetNumbers(const Part& part, SectionHeads& heads) {
        std::optional<int64_t> offset;
        for (size_t page = part.first; page < part.end && !offset; ++page) offset = offsets_[page];
        if (!offset && heads_.areEvenOthers) offset = nearest_[part.first];
        if (offset && static_cast<int64_t>(part.first) + *offset != nextNumber_) {
            nextNumber_ = static_cast<int64_t>(part.first) + *offset;
            heads.firstNumber = static_cast<int32_t>(std::max<int64_t>(nextNumber_, 0));
        }
        for (size_t page = part.first; page < part.end; ++page) {
            if (possible_[page].hasContent) heads_.areEven[page] = nextNumber_++ % 2 == 0;
        }
    }

    static int32_t CountingIn(const CommonThings::Common& common, const PossibleHead& thing, int64_t number) {
        return common.counting != CommonThings::kUnknown ? common.counting : FindNumber(thing, number);
    }

    // Between which sides the text of most pages like this one runs, which may have nothing but its foot.
    Span SidesOf(const Part& part, size_t page) const {
        std::vector<Span> sides;
        for (size_t i = part.first; i < part.end; ++i) {
            const PageSheet& sheet = sheets_[i];
            if (!sheet.words.empty() && SideOf(i) == SideOf(page) && IsSamePaper(sheet, sheets_[page]))
                sides.push_back(SidesAround(sheet.words));
        }
        return MiddleSides(sides);
    }

    RunningText TextOf(const Part& part, const CommonThings& common) {
        RunningText text;
        const PageSheet& sheet = sheets_[common.page];
        const Span sides = SidesOf(part, common.page);
        std::vector<double> headLines, footLines;
        const PossibleHead *head = nullptr, *foot = nullptr;  // in the rows next to the text
        std::map<std::pair<bool, size_t>, std::vector<CommonThings::Common>> rows;
        for (const CommonThings::Common& one : common.things) {
            const PossibleHead& thing = possible_[common.page].things[one.index];
            if (thing.picture)
                text.pictures.push_back(PictureAt(sheet, static_cast<size_t>(thing.picture) - 1));
            else
                rows[{thing.isAtTop, thing.row}].push_back(one);
        }
        for (const auto& [place, things] : rows) {
            WordIndices words;
            for (const CommonThings::Common& one : things) {
                const WordIndices& own = possible_[common.page].things[one.index].words;
                words.insert(words.end(), own.begin(), own.end());
            }
            const SheetLine line = LineOfWords(sheet, std::move(words));
            // What stands at its end is set to that side.
            Span own = sides;
            if (line.right > sides.right - 0.1 * sheet.width) own.right = line.right;
            const std::optional<Span> color = ColorBehind(sheet, line);
            if (color) own = *color;
            ParagraphBlock paragraph = ParagraphOf(sheet, line, own);
            if (color && paragraph.align == ParagraphBlock::Align::Start) {
                paragraph.indent += std::exchange(paragraph.start, 0);
                paragraph.end = 0;
            }
            MoveSides(paragraph, own.left, sheet.width - own.right);
            InsertNumbers(part, common, things, paragraph.pieces);
            const auto [isAtTop, row] = place;
            (isAtTop ? head : foot) = &possible_[common.page].things[things[0].index];
            (isAtTop ? text.head : text.foot).push_back(std::move(paragraph));
            (isAtTop ? headLines : footLines).push_back(line.y);
            if (isAtTop && text.head.size() == 1) text.headTop = std::min(line.y - 0.9 * line.size, line.pictureTop);
            if (!isAtTop && text.foot.size() == 1) text.footBottom = sheet.height - line.y - 0.25 * line.size;
        }
        // The foot begins with its last row.
        const std::vector<Rect>& running = possible_[common.page].lines;
        if (head) text.head.back().lineBelow = FindLineAt(sheet, running, *head);
        if (foot) text.foot.back().lineAbove = FindLineAt(sheet, running, *foot);
        std::ranges::reverse(text.foot);
        std::ranges::reverse(footLines);
        SetDistances(text.head, headLines);
        SetDistances(text.foot, footLines);
        AddLinesAlone(sheet, running, text);
        return text;
    }

    // A side of a frame around the page isn't one.
    static bool IsLineAlone(const PageSheet& sheet, const Rect& line) {
        return std::ranges::none_of(sheet.rules, [&](const Rect& other) {
            return !IsLevel(other) && other.y0 < line.y1 + kTouch && other.y1 > line.y0 - kTouch &&
                   (std::abs(other.x0 - line.x0) < kTouch || std::abs(other.x1 - line.x1) < kTouch);
        });
    }
    // A head or a foot may be a line and nothing else.
    static void AddLinesAlone(const PageSheet& sheet, const std::vector<Rect>& lines, RunningText& text) {
        constexpr double kLeast = 1;  // points: no paragraph is lower
        for (const Rect& line : lines) {
            const bool isAtTop = line.y1 < sheet.height / 2;
            if (!(isAtTop ? text.head : text.foot).empty() || !IsLineAlone(sheet, line)) continue;
            ParagraphBlock alone;
            alone.start = line.x0;
            alone.end = sheet.width - line.x1;
            alone.pitch = kLeast;
            alone.isPitchExact = true;
            alone.lineAbove = DrawnLine{0, line.Height()};
            (isAtTop ? text.headTop : text.footBottom) = isAtTop ? line.y0 : sheet.height - line.y1 - kLeast;
            (isAtTop ? text.head : text.foot).push_back(std::move(alone));
        }
    }

    // Sets how far texts with these baselines are apart.
    static void SetDistances(std::vector<ParagraphBlock>& texts, const std::vector<double>& baselines) {
        double below = 0;
        for (size_t i = 0; i < texts.size(); ++i) {
            LineBox box = BoxOfPieces(texts[i].pieces);
            texts[i].pitch = box.Height();
            if (i > 0) texts[i].before = std::max(baselines[i] - baselines[i - 1] - below - box.above, 0.0);
            below = box.below;
        }
    }

    ParagraphBlock ParagraphOf(const PageSheet& sheet, const SheetLine& line, const Span& column) const {
        std::vector<PlacedParagraph> texts = ParagraphsOf(sheet, {line}, column);
        ShadeTexts(sheet, {}, {line}, column, texts);
        ParagraphBlock block = std::move(texts.at(0).block);
        SetToEnd(sheet, line, column, block);
        if (block.kind == ParagraphBlock::Kind::Item) {
            block.kind = ParagraphBlock::Kind::Text;
            block.pieces.insert(block.pieces.begin(), {block.mark + u" ", LookOfWord(sheet, line.words[0])});
            block.mark.clear();
        }
        return block;
    }

    // A title in front of the number at the end makes room when that has more figures.
    static void SetToEnd(const PageSheet& sheet, const SheetLine& line, const Span& column, ParagraphBlock& block) {
        constexpr double kWidestGap = 4;  // of the size of letters
        if (line.tabs.size() != 1 || column.right - line.right > kAtOnePlace || sheet.isMirrored ||
            line.left - column.left < column.Width() / 4)
            return;
        const double gap = GapBefore(sheet, line, line.tabs[0]);
        if (gap > kWidestGap * line.size) return;
        for (BlockPiece& piece : block.pieces) {
            const size_t tab = piece.text.find(u'\t');
            if (tab != piece.text.npos)
                piece.text.replace(tab, 1, static_cast<size_t>(std::lround(gap / (kUsualBlank * line.size))), u' ');
        }
        block.align = ParagraphBlock::Align::End;
        block.tabs.clear();
        block.start = block.end = block.indent = 0;
    }

    // The numbers of a row in their order, and what word processors put in their places.
    void InsertNumbers(const Part& part, const CommonThings& common, const std::vector<CommonThings::Common>& things,
                       std::vector<BlockPiece>& pieces) const {
        const auto pagesOf = [&](size_t first, size_t end) {
            return std::count_if(possible_.begin() + static_cast<ptrdiff_t>(first),
                                 possible_.begin() + static_cast<ptrdiff_t>(end),
                                 [](const PossibleHeads& page) { return page.hasContent; });
        };
        const int64_t number =
            static_cast<int64_t>(common.page) + offsets_[common.page].value_or(nearest_[common.page]);
        size_t from = 0;
        for (const CommonThings::Common& one : things) {
            const PossibleHead& thing = possible_[common.page].things[one.index];
            const int32_t counting = CountingIn(one, thing, number);
            for (size_t i = 0; i < thing.numbers.size(); ++i) {
                const PageNumber& own = thing.numbers[i];
                Field field = Field::None;
                if (static_cast<int32_t>(i) == counting) field = Field::PageNumber;
                // "Page 1 of 3"
                if (counting != kNoNumber && static_cast<int32_t>(i) == counting + 1) {
                    if (own.value == pagesOf(0, possible_.size()))
                        field = Field::PageCount;
                    else if (own.value == pagesOf(part.first, part.end))
                        field = Field::SectionPageCount;
                }
                from = InsertField(pieces, thing.text.substr(own.start, own.length), field, own.format, from);
            }
        }
    }

    // Puts a field in the place of a number behind `from`. Returns where the number ends.
    static size_t InsertField(std::vector<BlockPiece>& pieces, const std::u16string& number, Field field,
                              NumberFormat format, size_t from) {
        size_t start = 0;  // of a piece
        for (size_t i = 0; i < pieces.size(); start += pieces[i++].text.size()) {
            const std::u16string text = pieces[i].text;
            if (start + text.size() <= from) continue;
            for (const PageNumber& one : PageNumbersIn(text)) {
                const size_t end = one.start + one.length;
                if (start + one.start < from || text.compare(one.start, one.length, number) != 0) continue;
                if (field == Field::None) return start + end;
                const BlockPiece own{number, pieces[i].look, 0, field, format}, rest{text.substr(end), pieces[i].look};
                pieces[i].text.resize(one.start);
                pieces.insert(pieces.begin() + static_cast<ptrdiff_t>(i) + 1, {own, rest});
                std::erase_if(pieces, [](const BlockPiece& piece) { return piece.text.empty(); });
                return start + end;
            }
        }
        return from;
    }

    // ---- Pages

    // Takes out of the sheet what is in the heads; what else stands in its margins hangs on the text.
    void TakeFrom(size_t page, const CommonThings& common) {
        PageSheet& sheet = sheets_[page];
        const std::vector<PossibleHead>& possible = possible_[page].things;
        if (possible.empty() && possible_[page].lines.empty()) return;
        const std::vector<bool> areCommon = FindCommon(page, common);
        TakenHeads taken{std::vector<bool>(sheet.words.size()), 0, sheet.height};
        for (size_t i = 0; i < possible.size(); ++i) {
            if (possible[i].picture)
                TakePicture(page, possible[i], areCommon[i]);
            else if (IsInHeads(page, i, areCommon))
                TakeText(page, possible[i], areCommon[i], taken);
        }
        const std::vector<Rect> frames = FramesAround(sheet, taken.words);
        for (size_t i = 0; i < sheet.words.size(); ++i) {
            const int32_t picture = sheet.words[i].picture;
            if (taken.words[i] && picture >= 0) sheet.pictures[static_cast<size_t>(picture)].box = {};
        }
        TakeWords(sheet, taken.words);
        heads_.haveTakenAll[page] = sheet.words.empty() && !possible.empty();
        TakeLines(page, taken, frames);
    }

    // What of a page the heads of its part have in them, which tell each of theirs once.
    std::vector<bool> FindCommon(size_t page, const CommonThings& common) const {
        const std::vector<PossibleHead>& possible = possible_[page].things;
        std::vector<bool> areCommon(possible.size());
        for (const CommonThings::Common& one : common.things) {
            const PossibleHead& head = possible_[common.page].things[one.index];
            for (size_t i = 0; i < possible.size(); ++i) {
                const bool isSame = page == common.page
                                        ? i == one.index
                                        : FindSame(head, {possible[i]}, Between(common.page, page)).has_value();
                if (!isSame || areCommon[i]) continue;
                areCommon[i] = true;
                break;
            }
        }
        return areCommon;
    }

    // What comes again elsewhere by chance is text.
    bool IsInHeads(size_t page, size_t index, const std::vector<bool>& areCommon) const {
        if (areCommon[index]) return true;
        const std::vector<PossibleHead>& possible = possible_[page].things;
        const PossibleHead& head = possible[index];
        if (IsRow(sheets_[page], head)) return false;
        if (head.isAtUsualPlace) return true;
        for (size_t i = 0; i < possible.size(); ++i) {
            const PossibleHead& other = possible[i];
            if (areCommon[i] && !other.picture && other.isAtTop == head.isAtTop && other.row == head.row) return true;
        }
        return false;
    }

    // What leaves a page with its heads and feet: words, and the lines between those and the text.
    struct TakenHeads {
        std::vector<bool> words;
        double top, bottom;  // the lowest line of the heads and the highest one of the feet; else the paper's edges
    };

    // A number on a drawn ground is another picture on each page.
    void TakePicture(size_t page, const PossibleHead& head, bool isCommon) {
        PageSheet& sheet = sheets_[page];
        const size_t index = static_cast<size_t>(head.picture) - 1;
        PictureBlock picture = PictureAt(sheet, index);
        if (isCommon) {
            ledger_.Book(page, picture);
        } else {
            picture.isBeside = picture.isOnPaper = true;
            heads_.pictures[page].push_back(std::move(picture));
        }
        sheet.pictures[index].box = {};
    }

    // What only this page has there hangs in its margin.
    void TakeText(size_t page, const PossibleHead& head, bool isCommon, TakenHeads& taken) {
        constexpr double kBelowLine = 0.25;  // of the size of letters, as a "g" reaches
        const PageSheet& sheet = sheets_[page];
        for (const uint32_t word : head.words) taken.words[word] = true;
        if (head.isAtTop)
            taken.top = std::max(taken.top, head.box.y1);
        else
            taken.bottom = std::min(taken.bottom, head.box.y1);
        if (!isCommon) {
            const SheetLine line = LineOfWords(sheet, head.words);
            ParagraphBlock& text = heads_.texts[page].emplace_back(ParagraphOf(sheet, line, {line.left, line.right}));
            text.margin = MarginPlace{line.left, line.Width(), line.y - line.size,
                                      text.align == ParagraphBlock::Align::End, true};
            return;
        }
        for (const uint32_t word : head.words) {
            ledger_.Book(page, TextOfWord(sheet, word));
            const int32_t picture = sheet.words[word].picture;
            if (picture >= 0) ledger_.Book(page, ShownPicture{sheet.page, picture});
        }
        if (head.isAtTop) heads_.bottoms[page] = std::max(heads_.bottoms[page], head.box.y1 + kBelowLine * head.size);
    }

    // The lines that part heads and feet from the text go with them, and so do frames around them.
    void TakeLines(size_t page, const TakenHeads& taken, const std::vector<Rect>& frames) {
        constexpr double kNear = 14, kLetters = 6;  // a line stands above the letters of a foot
        PageSheet& sheet = sheets_[page];
        const bool hasHead = taken.top > 0, hasFoot = taken.bottom < sheet.height;
        std::vector<Rect> running = possible_[page].lines;
        std::erase_if(running, [&](const Rect& line) {
            return !(line.y1 < sheet.height / 2 ? hasHead : hasFoot) && !IsLineAlone(sheet, line);
        });
        const auto isRunning = [&](const Rect& rule) {
            return std::ranges::any_of(running, [&](const Rect& line) {
                return AreAtOnePlace(line.y0, rule.y0) && AreAtOnePlace(line.x0, rule.x0);
            });
        };
        const auto isAtHead = [&](const Rect& rule) {
            return hasHead && rule.y1 < taken.top + kNear && !(rule.y0 > taken.top && HasUprights(sheet, rule, true));
        };
        const auto isAtFoot = [&](const Rect& rule) {
            return hasFoot && rule.y0 > taken.bottom - kNear - kLetters &&
                   !(rule.y1 < taken.bottom && HasUprights(sheet, rule, false));
        };
        std::vector<Rect> left;  // a line is held against all that there were
        for (const Rect& rule : sheet.rules) {
            const bool isInFrame = IsInOneOf(frames, MiddleOf(rule));
            if (!isInFrame && !isRunning(rule) && !isAtHead(rule) && !isAtFoot(rule)) left.push_back(rule);
        }
        sheet.rules = std::move(left);
    }

    // The first and the last row of a table may have a cell that comes again on other pages, such as "paid". What only
    // this page has on its line shows that it is a row. Several amounts do so by themselves, as those of the totals.
    static std::vector<PossibleHeads> WithoutRows(const std::vector<PageSheet>& sheets,
                                                  std::vector<PossibleHeads> possible) {
        for (size_t page = 0; page < possible.size(); ++page) {
            constexpr int kFewestAmounts = 3;
            struct Line {
                bool isRow = false, isOther = false, isKnown = false;
                int amounts = 0;  // that only this page has
            };
            std::map<std::pair<bool, size_t>, Line> lines;
            for (const PossibleHead& thing : possible[page].things) {
                if (thing.picture) continue;
                Line& line = lines[{thing.isAtTop, thing.row}];
                line.isRow = line.isRow || IsRow(sheets[page], thing);
                (thing.isKnown ? line.isKnown : line.isOther) = true;
                line.amounts += possible.size() > 1 && !thing.isKnown && IsAmount(thing.text);
            }
            std::erase_if(possible[page].things, [&](const PossibleHead& thing) {
                const Line& line = lines[{thing.isAtTop, thing.row}];
                return !thing.picture &&
                       ((line.isRow && line.isOther) || (line.isKnown && line.amounts >= kFewestAmounts));
            });
        }
        return possible;
    }

    // Whether something at the edge of a page is one of the rows beside it: it stands in one of their columns, and no
    // farther from them than they do from each other.
    static bool IsRow(const PageSheet& sheet, const PossibleHead& thing) {
        constexpr size_t kLeast = 3, kRows = 8;
        const double y = sheet.words[thing.words[0]].y;
        std::vector<const SheetLine*> rows;  // from the nearest
        for (const SheetLine& line : sheet.lines) {
            if (std::abs(line.y - y) > kOnOneLine * thing.size && (line.y > y) == thing.isAtTop) rows.push_back(&line);
        }
        if (!thing.isAtTop) std::ranges::reverse(rows);
        if (rows.size() < kLeast) return false;
        rows.resize(std::min(rows.size(), kRows));
        double farthest = 0;
        for (size_t i = 1; i < rows.size(); ++i) farthest = std::max(farthest, std::abs(rows[i]->y - rows[i - 1]->y));
        const auto isInColumn = [&](const SheetLine* line) {
            return std::ranges::any_of(PartsOfLine(*line), [&](std::span<const uint32_t> part) {
                return !line->tabs.empty() && (AreAtOnePlace(sheet.words[part.front()].left, thing.box.x0) ||
                                               AreAtOnePlace(sheet.words[part.back()].right, thing.box.x1));
            });
        };
        return std::abs(y - rows[0]->y) < farthest + kAtOnePlace && std::ranges::any_of(rows, isInColumn);
    }

    // Whether upright lines go on from this one, below it or above: as from the first line of a table close to the
    // head, or from the last one close to the foot.
    static bool HasUprights(const PageSheet& sheet, const Rect& line, bool areBelow) {
        return std::ranges::any_of(sheet.rules, [&](const Rect& other) {
            return !IsLevel(other) && other.x0 > line.x0 - kTouch && other.x1 < line.x1 + kTouch &&
                   other.y0 < line.y1 + kTouch && other.y1 > line.y0 - kTouch &&
                   (areBelow ? other.y1 > line.y1 + kTouch : other.y0 < line.y0 - kTouch);
        });
    }

    // Frames that have nothing in them but these words.
    static std::vector<Rect> FramesAround(const PageSheet& sheet, const std::vector<bool>& words) {
        constexpr size_t kLeastRules = 4;
        std::vector<Rect> frames;
        if (sheet.rules.size() < kLeastRules) return frames;
        for (const TableGrid& grid : FindFrames(sheet)) {
            const Rect box = grid.Box();
            bool isAround = true;
            for (size_t i = 0; i < sheet.words.size(); ++i) {
                const SheetWord& word = sheet.words[i];
                isAround &= words[i] || !box.Contains(MiddleOfWord(word));
            }
            if (isAround) frames.push_back(Around(box, kTouch));
        }
        return frames;
    }

    std::vector<PageSheet>& sheets_;
    WordLedger& ledger_;
    const std::vector<PossibleHeads> possible_;
    std::vector<std::optional<int64_t>> offsets_;  // by which the number of a page is more than its index
    std::vector<int64_t> nearest_;                 // as `offsets_`, also for pages that don't show it
    std::vector<Part> parts_;
    HeadsOfPages heads_;
    int64_t nextNumber_ = 1;
};

// A page with few words doesn't tell how wide its lines may be. They get all the room that leaves them in their place.
void Widen(ParagraphBlock& text) {
    using Align = ParagraphBlock::Align;
    const double start = std::max(text.start, 0.0), end = std::max(text.end, 0.0);
    if (text.align == Align::Center) {
        text.start -= std::min(start, end);
        text.end -= std::min(start, end);
    } else if (text.align == Align::End) {
        text.start -= start;
    } else {
        text.end -= end;
    }
}

}  // namespace

HeadsOfPages TakeRunningHeads(std::vector<PageSheet>& sheets, double letters, WordLedger& ledger) {
    if (sheets.empty()) return {};
    FreeMarginPictures(sheets);
    return HeadFinder(sheets, ledger).Take(letters);
}

void PlaceHeads(RunningText& running, double start, double end) {
    constexpr double kHair = 3, kRoomBehind = 1;  // or else what ends exactly there may not fit
    for (std::vector<ParagraphBlock>* texts : {&running.head, &running.foot}) {
        for (ParagraphBlock& text : *texts) {
            MoveSides(text, -start, -end);
            for (double* side : {&text.start, &text.end}) {
                if (std::abs(*side) < kHair) *side = 0;
            }
            if (text.color < 0) Widen(text);
            if (text.end < 0) text.end -= kRoomBehind;
        }
    }
}

}  // namespace tavro
