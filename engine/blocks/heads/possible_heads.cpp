#include "engine/blocks/heads/possible_heads.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <iterator>
#include <utility>

#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/table_rules.h"
#include "engine/content/reading/amounts.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kApart = 1.3;  // of the distance between lines

// A number beside it that has grown by a figure or two may have moved it along by `aside`.
bool IsSamePlace(const Rect& one, const Rect& other, double aside = 0) {
    const auto isNear = [&](double a, double b) { return std::abs(a - b) < kAtOnePlace + aside; };
    return AreAtOnePlace(one.y1, other.y1) &&
           (isNear(one.x0, other.x0) || isNear(one.x1, other.x1) || isNear(one.x0 + one.x1, other.x0 + other.x1));
}

bool AreEquallyLarge(const Rect& one, const Rect& other) {
    return AreAtOnePlace(one.Width(), other.Width()) && AreAtOnePlace(one.Height(), other.Height());
}

std::optional<int32_t> CompareTexts(const PossibleHead& one, const PossibleHead& other, int64_t pagesBetween) {
    if (one.look != other.look) return {};
    if (one.text == other.text) return kNoNumber;
    if (one.key != other.key || one.numbers.size() != other.numbers.size()) return {};
    std::optional<int32_t> counting;
    for (size_t i = 0; i < one.numbers.size(); ++i) {
        const PageNumber &number = one.numbers[i], &next = other.numbers[i];
        if (number.value == next.value && number.format == next.format) continue;
        if (counting || number.format != next.format || next.value - number.value != pagesBetween || !number.mayCount ||
            !next.mayCount)
            return {};
        counting = static_cast<int32_t>(i);
    }
    return counting;
}

// "£ 201.00", but neither "01.23.45.67.89" nor "9.00-17.00".
bool IsSum(std::u16string_view text) {
    return IsAmount(text) && HasCents(text.substr(0, text.find_last_of(u"0123456789") + 1));
}

class PossibleHeadFinder {
  public:
    explicit PossibleHeadFinder(const std::vector<PageSheet>& sheets) : sheets_(sheets) {
        std::vector<base::WeightedValue> sizes;
        for (const PageSheet& sheet : sheets) {
            for (const SheetWord& word : sheet.words) sizes.push_back({word.size, word.right - word.left});
        }
        usualSize_ = base::MedianOf(std::move(sizes));
    }

    std::vector<PossibleHeads> Find() {
        for (size_t page = 0; page < sheets_.size(); ++page) AddPage(page);
        for (size_t page = 0; page < sheets_.size(); ++page) AddTexts(page);
        for (size_t page = 0; page < sheets_.size(); ++page) FindKnown(page);
        const std::vector<Place> places = KnownPlaces();
        FindFootOfLetter();
        KeepRunning(places);
        for (size_t page = 0; page < sheets_.size(); ++page) Measure(page);
        FindLines();
        return std::move(margins_);
    }

  private:
    static constexpr double kTop = 0.2, kBottom = 0.8;  // of the page: where margins may end and begin
    static constexpr size_t kMostRows = 8, kMostOutside = 4;
    static constexpr size_t kLongText = 25;

    // A page that is a picture as a whole has none.
    const std::vector<SheetLine>& LinesOf(size_t page) const {
        static const std::vector<SheetLine> kNone;
        return sheets_[page].look == PageSheet::Look::Text ? sheets_[page].lines : kNone;
    }

    void AddPage(size_t page) {
        const PageSheet& sheet = sheets_[page];
        PossibleHeads& margins = margins_.emplace_back();
        margins.width = sheet.width;
        margins.height = sheet.height;
        margins.hasContent = !sheet.words.empty() || !sheet.pictures.empty();
        if (sheet.look != PageSheet::Look::Text) return;
        const std::vector<SheetLine>& lines = sheet.lines;
        const auto isInTable = [&](const SheetLine& line) { return TableOf(sheet, line.words[0]) > 0; };
        size_t top = 0;
        for (; top < std::min(kMostRows, lines.size()) && lines[top].y < kTop * sheet.height; ++top) {
            if (isInTable(lines[top])) break;
            AddRow(page, top, true, top, top + 1 < lines.size() ? lines[top + 1].y - lines[top].y : HUGE_VAL);
        }
        for (size_t row = 0; row < kMostRows && row + top < lines.size(); ++row) {
            const size_t line = lines.size() - 1 - row;
            if (lines[line].y < kBottom * sheet.height || isInTable(lines[line])) break;
            AddRow(page, line, false, row, line > 0 ? lines[line].y - lines[line - 1].y : HUGE_VAL);
        }
        JoinRows(page);
        for (size_t i = 0; i < sheet.pictures.size(); ++i) {
            const Rect& box = sheet.pictures[i].box;
            const bool isAtTop = box.y1 < kTop * sheet.height;
            if (sheet.pictures[i].isWord || (!isAtTop && box.y0 < kBottom * sheet.height)) continue;
            margins.things.push_back({.isAtTop = isAtTop,
                                      .picture = static_cast<int32_t>(i) + 1,
                                      .look = sheet.pictures[i].look,
                                      .box = box});
        }
    }

    // A line on a colour that ends above the next one is apart from that, however close it is.
    bool IsOnBar(size_t page, size_t index, size_t next) const {
        const PageSheet& sheet = sheets_[page];
        const std::vector<SheetLine>& lines = LinesOf(page);
        const auto areaOf = [&](const SheetLine& line) {
            return AreaAt(sheet, {(line.left + line.right) / 2, MiddleHeightOf(line)});
        };
        const SheetArea* const own = areaOf(lines[index]);
        return own && own->color != kWhite && next < lines.size() && lines[index].tabs.empty() &&
               !own->box.Contains({own->box.x0, MiddleHeightOf(lines[next])});
    }

    void AddRow(size_t page, size_t index, bool isAtTop, size_t row, double gap) {
        const PageSheet& sheet = sheets_[page];
        const SheetLine& line = LinesOf(page)[index];
        const std::u16string rowText = TextOfLine(sheet, line);
        const bool isApart =
            gap > kApart * sheet.habits->pitches.Of(line.size) || IsOnBar(page, index, isAtTop ? index + 1 : index - 1);
        for (const std::span<const uint32_t> part : PartsOfLine(line)) {
            PossibleHead thing{
                .isAtTop = isAtTop, .row = row, .gap = gap, .isApart = isApart, .rowText = rowText, .size = line.size};
            thing.box = {HUGE_VAL, line.y - line.size, -HUGE_VAL, line.y};
            thing.words.assign(part.begin(), part.end());
            for (const uint32_t i : part) {
                const SheetWord& word = sheet.words[i];
                if (const SheetPicture* picture = PictureOf(sheet, word)) thing.look ^= picture->look;
                if (!thing.text.empty()) thing.text += u' ';
                thing.text += TextOfWord(sheet, i);
                thing.box.x0 = std::min<double>(thing.box.x0, word.left);
                thing.box.x1 = std::max<double>(thing.box.x1, word.right);
            }
            thing.numbers = PageNumbersIn(thing.text);
            // "Chapter 1" above the text of a short chapter is its title.
            constexpr double kTitle = 1.02, kHead = 1.3;
            const bool isTitle = line.size > kHead * usualSize_ ||
                                 (isAtTop && (line.size > kTitle * usualSize_ || IsWholeBold(sheet, line)));
            size_t end = 0;
            for (PageNumber& number : thing.numbers) {
                // A number that is said to be something else counts no further than the pages do.
                number.mayCount |= !isTitle && number.value <= static_cast<int64_t>(page) + 1;
                thing.key.append(thing.text, end, number.start - end).append(u"#");
                end = number.start + number.length;
            }
            thing.key.append(thing.text, end);
            margins_[page].things.push_back(std::move(thing));
        }
    }

    // Rows that are close to each other and apart from the text are one, wherever its lines break.
    void JoinRows(size_t page) {
        std::vector<PossibleHead>& things = margins_[page].things;
        for (size_t first = 0, end = 0; first < things.size(); first = end) {
            size_t words = 0, letters = 0;
            bool isApart = false;
            const auto goesOn = [&](const PossibleHead& thing) {
                return thing.isAtTop == things[first].isAtTop && (!isApart || thing.row == things[end - 1].row);
            };
            for (end = first; end < things.size() && (end == first || goesOn(things[end])); ++end) {
                for (const uint32_t word : things[end].words)
                    words += std::hash<std::u16string_view>()(TextOfWord(sheets_[page], word));
                letters += things[end].text.size();
                isApart = things[end].isApart;
            }
            if (!isApart || letters <= kLongText) continue;
            for (size_t i = first; i < end; ++i) things[i].wordsApart = words;
        }
    }

    // A page that lies on its side has the same heads in other places, and so has one with other margins.
    bool IsElsewhere(size_t page, const PossibleHead& thing, size_t other, int64_t between) const {
        const bool isOtherPaper = !IsSamePaper(margins_[page], margins_[other]);
        const bool isAboveText = thing.gap < HUGE_VAL && thing.rowText.size() > kLongText;
        return !thing.picture && std::ranges::any_of(margins_[other].things, [&](const PossibleHead& one) {
            return !one.picture && one.isAtTop == thing.isAtTop && AreAsLarge(one.size, thing.size) &&
                   (isOtherPaper ? CompareTexts(thing, one, between).has_value()
                                 : (isAboveText && one.row == thing.row && one.rowText == thing.rowText) ||
                                       (thing.wordsApart != 0 && one.wordsApart == thing.wordsApart));
        });
    }

    void AddTexts(size_t page) {
        std::vector<size_t>& texts = texts_.emplace_back();
        for (const SheetLine& line : LinesOf(page))
            texts.push_back(std::hash<std::u16string>()(TextOfLine(sheets_[page], line)));
        std::ranges::sort(texts);
    }
    // Slides say the same again and one thing more: all of it is text.
    bool SayTheSame(size_t page, size_t other) const {
        constexpr size_t kLeastLines = 5;
        const std::vector<size_t>&one = texts_[page], &two = texts_[other];
        if (std::min(one.size(), two.size()) < kLeastLines) return false;
        std::vector<size_t> same;
        std::ranges::set_intersection(one, two, std::back_inserter(same));
        return 5 * same.size() > 3 * std::min(one.size(), two.size());
    }
    // The pages that tell what heads are, from the first one on.
    std::vector<size_t> PagesNear(size_t page) const {
        constexpr size_t kNear = 3, kFarthest = 15;
        const auto isOther = [&](size_t other) { return !SayTheSame(page, other); };
        std::vector<size_t> pages;
        for (size_t other = page; other-- > 0 && pages.size() < kNear && page - other <= kFarthest;) {
            if (isOther(other)) pages.insert(pages.begin(), other);
        }
        const size_t before = pages.size();
        for (size_t other = page + 1; other < std::min(page + kFarthest + 1, sheets_.size()); ++other) {
            if (pages.size() < before + kNear && isOther(other)) pages.push_back(other);
        }
        if (!pages.empty()) return pages;
        // A page and its copy tell nothing. Certificates and letters to many people differ in a name.
        if (sheets_.size() == 2 && texts_[0] == texts_[1]) return pages;
        std::ranges::copy_if(PlacesAround(page, sheets_.size(), kNear), std::back_inserter(pages),
                             [&](size_t other) { return other != page; });
        return pages;
    }

    void FindKnown(size_t page) {
        const std::vector<size_t> near = PagesNear(page);
        for (PossibleHead& thing : margins_[page].things) {
            size_t counting = 0;
            for (const size_t other : near) {
                const auto between = static_cast<int64_t>(other) - static_cast<int64_t>(page);
                const std::optional<int32_t> same = FindSame(thing, margins_[other].things, between);
                counting += same.value_or(kNoNumber) != kNoNumber;
                if (thing.isKnown) continue;
                thing.isElsewhere |= IsElsewhere(page, thing, other, between);
                thing.isKnown = thing.isElsewhere || same;
            }
            thing.isCounting = counting > 1;
            const auto isThere = [&](const PossibleHead& other) {
                return other.picture && IsSamePlace(other.box, thing.box) && AreEquallyLarge(other.box, thing.box);
            };
            for (size_t other : {page - 1, page + 1, page - 2, page + 2}) {
                if (thing.picture && other < margins_.size())
                    thing.isAtUsualPlace |= std::ranges::any_of(margins_[other].things, isThere);
            }
            // A letter's second page has "2" or "Page 2", and its first one nothing.
            thing.isKnown |= thing.row == 0 && thing.isApart && !BeginsItem(page, thing) &&
                             FindNumber(thing, static_cast<int64_t>(page) + 1) != kNoNumber;
        }
    }

    // The last line of a page may begin an item: "2. Delivery".
    bool BeginsItem(size_t page, const PossibleHead& thing) const {
        constexpr double kNear = 5;  // of the size of letters
        if (thing.picture) return false;
        const std::optional<ListMark> mark = ParseListMark(TextOfWord(sheets_[page], thing.words[0]));
        if (!mark || mark->kind == ListMark::Kind::Bullet) return false;
        return thing.words.size() > 1 || std::ranges::any_of(margins_[page].things, [&](const PossibleHead& other) {
                   const double gap = other.box.x0 - thing.box.x1;
                   return IsIn(other, thing.isAtTop, thing.row) && gap > 0 && gap < kNear * thing.size;
               });
    }

    // The head of a short chapter comes only once, but where all others stand.
    struct Place {
        bool isAtTop;
        size_t row;
        double y, size;
        size_t count = 0, apart = 0;  // how many things stand there, and how many of them apart from the text
    };
    static bool IsAt(const Place& place, const PossibleHead& thing) {
        return place.isAtTop == thing.isAtTop && place.row == thing.row && AreAtOnePlace(place.y, thing.box.y1) &&
               AreAsLarge(place.size, thing.size);
    }
    std::vector<Place> KnownPlaces() const {
        std::vector<Place> places;
        const auto isNumber = [&](const PossibleHead& thing) {
            return thing.row == 0 && std::ranges::all_of(thing.text, base::IsDigit) && thing.isApart;
        };
        for (const PossibleHeads& page : margins_) {
            for (const PossibleHead& thing : page.things) {
                if (thing.picture || (!thing.isKnown && !isNumber(thing))) continue;
                const auto isThere = [&](const Place& one) { return IsAt(one, thing); };
                Place& place = AlikeOrNew(places, isThere, {thing.isAtTop, thing.row, thing.box.y1, thing.size});
                ++place.count;
                place.apart += thing.isApart;
            }
        }
        std::erase_if(places, [&](const Place& place) { return place.count < 3 || 5 * place.count < margins_.size(); });
        return places;
    }

    // Whether a text is in this row of the head or the foot.
    static bool IsIn(const PossibleHead& thing, bool isAtTop, size_t row) {
        return !thing.picture && thing.isAtTop == isAtTop && thing.row == row;
    }

    // Whether lines on the first page are drawn around something and the text above it, as on a ticket.
    bool IsInBoxOfText(const Rect& foot) const {
        const auto isAround = [&](const Rect& box) {
            return box.Contains(MiddleOf(foot)) && box.y0 < kBottom * margins_[0].height;
        };
        return std::ranges::any_of(FindClosedBoxes(sheets_[0]), isAround) ||
               std::ranges::any_of(FindGrids(sheets_[0]), isAround, &TableGrid::Box);
    }

    // The first page has nothing to compare with. What stands far below its text is a foot: an address and a bank
    // account. On a single page a line above the text is a head when there is a number at the other end.
    void FindFootOfLetter() {
        const bool isSingle = margins_.size() == 1;
        constexpr double kLowest = 0.925;          // of the page: where text hardly ever ends
        const double far = isSingle ? 3 : kApart;  // of the distance between lines
        std::vector<PossibleHead>& things = margins_[0].things;
        const auto find = [&](bool isAtTop, size_t row) {
            return std::ranges::find_if(things, [&](const PossibleHead& thing) { return IsIn(thing, isAtTop, row); });
        };
        const auto foot = find(false, 0), head = find(true, 0);
        if (foot == things.end()) return;
        constexpr double kHead = 0.12;
        const bool hasHead = isSingle && head != things.end() && head->box.y1 < kHead * margins_[0].height &&
                             AreAsLarge(head->size, foot->size);
        if (hasHead && foot->isKnown) head->isKnown = true;
        if (foot->box.y1 < kLowest * margins_[0].height || IsInBoxOfText(foot->box)) return;
        // Where other pages say something of their own, it is no foot.
        const auto isThere = [&](const PossibleHead& thing) {
            return IsIn(thing, false, 0) && AreAtOnePlace(thing.box.y1, foot->box.y1);
        };
        if (!isSingle && !foot->isKnown && (IsParagraph(*foot) || std::ranges::any_of(margins_[1].things, isThere)))
            return;
        // With a logo beside it
        const bool isNumbered = std::ranges::any_of(
            things, [](const PossibleHead& thing) { return IsIn(thing, false, 0) && thing.isKnown; });
        for (PossibleHead& thing : things)
            thing.isKnown |= isNumbered && thing.picture && !thing.isAtTop && thing.box.y1 > foot->box.y0;
        size_t row = 0;
        for (auto next = foot; next != things.end() && next->gap < far * sheets_[0].habits->pitches.Of(next->size);)
            next = find(false, ++row);
        if (find(false, row) == things.end() || AreNotes(row)) return;
        // The total of an invoice may stand as low: then the foot is what stands apart below it. Small letters say what
        // a company is worth, or when a form was made.
        constexpr double kSmall = 0.93;  // of the usual letters
        const auto total = std::ranges::find_if(things, [&](const PossibleHead& thing) {
            return !thing.picture && !thing.isAtTop && thing.row <= row && thing.size > kSmall * usualSize_ &&
                   IsSum(thing.text);
        });
        if (total != things.end()) {
            row = total->row;
            while (row > 0 && !find(false, row - 1)->isApart) --row;
            if (row-- == 0) return;
        }
        const double top = find(false, row)->box.y0;
        for (PossibleHead& thing : things)
            thing.isKnown |= !thing.isAtTop && (thing.picture ? thing.box.y1 > top : thing.row <= row);
        // Two texts side by side above such a page are its head, as the title and the address that browsers print.
        const auto isHead = [](const PossibleHead& thing) { return IsIn(thing, true, 0); };
        if (hasHead && std::ranges::count_if(things, isHead) > 1) head->isKnown = true;
    }

    // Whether a foot stands as far below the text as the paragraphs of the first page do from one another, in their
    // letters.
    bool IsParagraph(const PossibleHead& foot) const {
        constexpr double kSame = 0.9, kMost = 1.5;
        const std::vector<SheetLine>& lines = LinesOf(0);
        size_t others = 0;
        for (size_t i = 1; i + 1 < lines.size(); ++i) {
            const double gap = lines[i].y - lines[i - 1].y;
            others += gap > kSame * foot.gap && gap < kMost * foot.gap;
        }
        return others > 1 && AreAsLarge(foot.size, usualSize_);
    }

    // Whether what stands down to this row are footnotes.
    bool AreNotes(size_t lastRow) const {
        const PageSheet& sheet = sheets_[0];
        const auto isRaised = [&](uint32_t word) { return LookOfWord(sheet, word).isRaised; };
        bool hasRaised = false;
        for (uint32_t i = 0; i < sheet.words.size() && !hasRaised; ++i) hasRaised = isRaised(i);
        return hasRaised && std::ranges::any_of(margins_[0].things, [&](const PossibleHead& thing) {
                   return !thing.isAtTop && !thing.picture && thing.row <= lastRow &&
                          (isRaised(thing.words[0]) || !base::IsLetter(thing.text[0]));
               });
    }

    // Rows that run along with the pages, from the edge of the paper on: how many there are up to each one that stands
    // apart from what follows.
    struct RunningRows {
        std::vector<size_t> ends;
        size_t lines = 0;  // of the page

        bool LeaveText(size_t end) const {
            constexpr size_t kLeastText = 5;
            return end + kLeastText < lines;
        }
    };

    RunningRows FindRunning(size_t page, bool isAtTop, const std::vector<Place>& places) {
        RunningRows running{{}, LinesOf(page).size()};
        // Nor is what stands further out than the number.
        size_t outside = 0;
        for (const PossibleHead& thing : margins_[page].things) {
            if (!thing.picture && thing.isAtTop == isAtTop && thing.isCounting && thing.row < kMostOutside)
                outside = std::max(outside, thing.row);
        }
        for (size_t row = 0; row < kMostRows; ++row) {
            size_t count = 0, known = 0;
            bool hasNumber = false, isAtPlace = false, isApart = false;
            for (PossibleHead& thing : margins_[page].things) {
                if (!IsIn(thing, isAtTop, row)) continue;
                ++count;
                known += thing.isKnown;
                hasNumber |= thing.isKnown && !thing.numbers.empty();
                // The text may go down to the number of the page, or to what stands apart from it on others.
                const bool isApartElsewhere = thing.isKnown && std::ranges::any_of(places, [&](const Place& place) {
                                                  return IsAt(place, thing) && 2 * place.apart > place.count;
                                              });
                isApart = thing.isApart || (row == 0 && thing.isCounting) || isApartElsewhere;
                thing.isAtUsualPlace =
                    isApart && row == 0 && (thing.isElsewhere || std::ranges::any_of(places, [&](const Place& place) {
                                                return IsAt(place, thing);
                                            }));
                isAtPlace |= thing.isAtUsualPlace;
            }
            // What stands beside the page's number is no text, whatever it says.
            if (count == 0 || (known < count && !hasNumber && !isAtPlace && row >= outside) ||
                IsInTable(page, isAtTop, row) || (isAtTop ? row == 0 && BeginsInSentence(page) : IsNote(page, row)))
                break;
            if (isApart) running.ends.push_back(row + 1);
        }
        return running;
    }

    // A text may say the same twice, and go over to the next page at the same word.
    bool BeginsInSentence(size_t page) const {
        constexpr double kFull = 0.9;                  // of the widest line
        constexpr char16_t kFirstWithoutCase = 0x590;  // Hebrew, and what comes behind it
        const std::vector<SheetLine>& lines = LinesOf(page);
        const SheetLine& first = lines[0];
        const char16_t letter = FirstWord(sheets_[page], first)[0];
        const double widest = std::ranges::max(lines, {}, &SheetLine::Width).Width();
        return first.tabs.empty() && first.words.size() > 1 && first.Width() > kFull * widest &&
               letter < kFirstWithoutCase && base::IsLowerCase(letter);
    }

    // A footnote may say the same as one some pages before, with a number that has grown by as much. "1)" in a form is
    // of its foot.
    bool IsNote(size_t page, size_t rowOfFoot) const {
        const uint32_t first = LinesOf(page).rbegin()[static_cast<ptrdiff_t>(rowOfFoot)].words[0];
        return LookOfWord(sheets_[page], first).isRaised &&
               std::ranges::all_of(TextOfWord(sheets_[page], first), base::IsDigit);
    }

    void KeepRunning(const std::vector<Place>& places) {
        for (const bool isAtTop : {true, false}) {
            std::vector<RunningRows> pages;
            for (size_t page = 0; page < margins_.size(); ++page) pages.push_back(FindRunning(page, isAtTop, places));
            for (size_t page = 0; page < margins_.size(); ++page) {
                const size_t rows = RowsOf(pages[page], pages);
                for (PossibleHead& thing : margins_[page].things)
                    thing.isAtUsualPlace |=
                        thing.picture && thing.isAtTop == isAtTop && IsBesideHead(page, thing, rows);
                std::erase_if(margins_[page].things, [&](const PossibleHead& thing) {
                    return thing.isAtTop == isAtTop &&
                           (thing.picture ? !thing.isKnown && !thing.isAtUsualPlace : thing.row >= rows);
                });
            }
        }
    }

    static size_t RowsOf(const RunningRows& own, const std::vector<RunningRows>& pages) {
        const auto countOf = [&](size_t end) {
            return std::ranges::count_if(pages, [&](const RunningRows& page) {
                return page.LeaveText(end) && std::ranges::count(page.ends, end) > 0;
            });
        };
        // Heads are high on all pages or on none: else the text below them begins with the same words by chance.
        constexpr size_t kUsual = 5;
        size_t first = 0, last = 0;
        for (const size_t end : own.ends) {
            if (end > kUsual && 2 * countOf(end) <= std::ssize(pages)) continue;
            last = end;
            if (first == 0 && end <= kUsual) first = end;
        }
        // Pages may say the same as a whole. But a last one with a line or two has the heads of all others.
        return own.LeaveText(last) || countOf(last) > 0 ? last : first;
    }

    // A picture may be a head, as the logo of a journal on its first page, if that keeps clear of the text.
    bool IsBesideHead(size_t page, const PossibleHead& picture, size_t rows) const {
        const std::vector<SheetLine>& lines = LinesOf(page);
        const auto lineAt = [&](size_t row) -> const SheetLine& {
            return lines[picture.isAtTop ? row : lines.size() - 1 - row];
        };
        if (rows == 0 || rows >= lines.size()) return false;
        const SheetLine &first = lineAt(0), &text = lineAt(rows);
        const bool isBeside = picture.box.x0 > first.right || picture.box.x1 < first.left;
        return isBeside && first.y > picture.box.y0 && first.y - first.size < picture.box.y1 &&
               (picture.isAtTop ? text.y - text.size > picture.box.y1 : text.y < picture.box.y0);
    }

    // The headings of a table come again on each page, too. Some heads are tables by themselves.
    bool IsInTable(size_t page, bool isAtTop, size_t row) const {
        const PageSheet& sheet = sheets_[page];
        const std::vector<SheetLine>& lines = LinesOf(page);
        const SheetLine& line = lines[isAtTop ? row : lines.size() - 1 - row];
        constexpr size_t kLeastLines = 4, kLeastColumns = 3;
        if (sheet.rules.size() >= kLeastLines) {
            for (const TableGrid& grid : FindGrids(sheet)) {
                const Rect box = grid.Box();
                const bool isInside = line.y > box.y0 && line.y - 0.5 * line.size < box.y1;
                if (isInside && (isAtTop ? box.y1 > kTop * sheet.height : box.y0 < kBottom * sheet.height)) return true;
            }
        }
        const auto hasColumns = [&](const SheetLine& one) { return one.tabs.size() + 1 >= kLeastColumns; };
        constexpr double kFar = 3;  // times the distance between lines
        return isAtTop && hasColumns(line) && row + 1 < lines.size() && hasColumns(lines[row + 1]) &&
               lines[row + 1].y - line.y < kFar * sheet.habits->pitches.Of(line.size) &&
               std::ranges::none_of(margins_[page].things, [&](const PossibleHead& thing) {
                   return thing.isAtTop && thing.row == row + 1 && thing.isKnown;
               });
    }

    void Measure(size_t page) {
        const PageSheet& sheet = sheets_[page];
        PossibleHeads& margins = margins_[page];
        size_t top = 0, bottom = 0;
        for (const PossibleHead& thing : margins.things) {
            if (!thing.picture) (thing.isAtTop ? top : bottom) = std::max(thing.isAtTop ? top : bottom, thing.row + 1);
        }
        const std::vector<SheetLine>& lines = LinesOf(page);
        const bool hasText = top + bottom < lines.size();
        const auto isOther = [&](size_t picture) {
            return std::ranges::none_of(margins.things, [&](const PossibleHead& thing) {
                return thing.picture == static_cast<int32_t>(picture) + 1;
            });
        };
        margins.top = HUGE_VAL;
        for (size_t i = 0; i < sheet.pictures.size(); ++i) {
            if (!isOther(i)) continue;
            margins.top = std::min(margins.top, sheet.pictures[i].box.y0);
            margins.bottom = std::max(margins.bottom, sheet.pictures[i].box.y1);
        }
        if (hasText) {
            const SheetLine &first = lines[top], &last = lines[lines.size() - 1 - bottom];
            margins.top = std::min(margins.top, first.y - first.size);
            margins.bottom = std::max(margins.bottom, last.y);
            for (size_t i = top; i + bottom < lines.size(); ++i) margins.sizes.push_back(lines[i].size);
        } else if (margins.top == HUGE_VAL) {
            margins.top = 0;
        }
    }

    // A table that goes on begins and ends with the same line on each page, too, but close to its text.
    void FindLines() {
        struct Known {
            Rect line;
            bool isAtTop, isApart;
            std::vector<size_t> pages;
        };
        std::vector<Known> lines;
        constexpr double kShortest = 0.3, kThickest = 4, kApartFromText = 8;
        constexpr size_t kMost = 200;
        for (size_t page = 0; page < margins_.size(); ++page) {
            const PossibleHeads& margins = margins_[page];
            for (const Rect& rule : sheets_[page].rules) {
                const bool isAtTop = rule.y1 < std::min(margins.top, kTop * margins.height);
                if (rule.Width() < kShortest * margins.width || rule.Height() > kThickest ||
                    (!isAtTop && rule.y0 < std::max(margins.bottom, kBottom * margins.height)))
                    continue;
                const bool isApart = (isAtTop ? margins.top - rule.y1 : rule.y0 - margins.bottom) > kApartFromText;
                const auto known = std::ranges::find_if(lines, [&](const Known& one) {
                    return one.isAtTop == isAtTop && AreAtOnePlace(one.line.y0, rule.y0) &&
                           AreInOneColumn(one.line, rule);
                });
                if (known != lines.end()) {
                    known->isApart |= isApart;
                    known->pages.push_back(page);
                } else if (lines.size() < kMost) {
                    lines.push_back({rule, isAtTop, isApart, {page}});
                }
            }
        }
        for (const Known& known : lines) {
            if (!known.isApart || known.pages.front() == known.pages.back()) continue;
            for (const size_t page : known.pages) margins_[page].lines.push_back(known.line);
        }
    }

    const std::vector<PageSheet>& sheets_;
    double usualSize_ = 0;  // of letters
    std::vector<PossibleHeads> margins_;
    std::vector<std::vector<size_t>> texts_;  // hashes of what those say
};

}  // namespace

std::optional<int32_t> FindSame(const PossibleHead& thing, const std::vector<PossibleHead>& others,
                                int64_t pagesBetween) {
    constexpr double kFigures = 1.1;  // of the size of letters
    for (const PossibleHead& other : others) {
        if (thing.isAtTop != other.isAtTop || !thing.picture != !other.picture || !AreAsLarge(thing.size, other.size) ||
            !IsSamePlace(thing.box, other.box, thing.picture ? 0 : kFigures * thing.size))
            continue;
        if (thing.picture) {
            if (AreEquallyLarge(thing.box, other.box) && thing.look == other.look) return kNoNumber;
            continue;
        }
        if (const std::optional<int32_t> same = CompareTexts(thing, other, pagesBetween)) return same;
    }
    return {};
}

int32_t FindNumber(const PossibleHead& thing, int64_t number) {
    const auto found =
        std::ranges::find_if(thing.numbers, [&](const PageNumber& one) { return one.isPlain && one.value == number; });
    return found == thing.numbers.end() ? kNoNumber : static_cast<int32_t>(found - thing.numbers.begin());
}

void FreeMarginPictures(std::vector<PageSheet>& sheets) {
    constexpr size_t kNear = 3, kLeast = 2;
    for (size_t page = 0; page < sheets.size(); ++page) {
        PageSheet& sheet = sheets[page];
        for (size_t i = 0; i < sheet.pictures.size(); ++i) {
            SheetPicture& picture = sheet.pictures[i];
            if (!picture.isWord) continue;
            size_t count = 0;
            for (const size_t other : PlacesAround(page, sheets.size(), kNear)) {
                count += std::ranges::any_of(sheets[other].pictures, [&](const SheetPicture& one) {
                    return !one.isWord && one.look == picture.look && IsSamePlace(one.box, picture.box) &&
                           AreEquallyLarge(one.box, picture.box);
                });
            }
            if (count < kLeast) continue;
            picture.isWord = false;
            std::vector<bool> areOfPicture;
            for (const SheetWord& word : sheet.words) areOfPicture.push_back(word.picture == static_cast<int32_t>(i));
            TakeWords(sheet, areOfPicture);
        }
    }
}

std::vector<PossibleHeads> FindPossibleHeads(const std::vector<PageSheet>& sheets) {
    return PossibleHeadFinder(sheets).Find();
}

}  // namespace tavro
