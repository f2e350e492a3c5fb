/*
 * Finds the rows at the upper and lower ends of pages that come again from page to page, works out
 * what number the first page bears, and moves those rows from the sheets into the document's
 * running text. The constructor collects the outermost rows of each page, a first group of steps
 * marks some of them as running, and the later steps read these marks. Numbering comes before the
 * text is told, as page number fields and the split into odd and even pages need it. Rows name
 * their words by index, so words leave the sheets last.
 */
#include "engine/content/reading/blocks/running_heads.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <numeric>
#include <optional>

#include "platform/base/median.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using base::IsDigit;

constexpr size_t kMostRows = 3;  // of a head or a foot

// The second character keeps Roman numbers apart from others: "iv" and "v" give the same key, "iv"
// and "4" don't.
constexpr char16_t kRomanKey[] = u"#i";

// Looks at the letters alone, not at their order, so a word like "civil" passes too. That is why
// InsertRomanNumber asks the pages around before it believes a value.
bool IsRoman(std::u16string_view text) {
    return !text.empty() && text.find_first_not_of(u"ivxlc") == std::u16string::npos;
}

// Reads from the right and subtracts a digit that is smaller than the largest one so far: "xiv"
// gives 5, then 5 - 1 = 4, then 4 + 10 = 14. Empty text and foreign letters give 0, which callers
// take as no number.
int64_t RomanValue(std::u16string_view text) {
    constexpr std::pair<char16_t, int64_t> kDigits[] = {{u'i', 1}, {u'v', 5}, {u'x', 10}, {u'l', 50}, {u'c', 100}};
    int64_t value = 0, last = 0;
    for (size_t i = text.size(); i-- > 0;) {
        const auto digit = std::ranges::find(kDigits, text[i], &std::pair<char16_t, int64_t>::first);
        if (digit == std::end(kDigits)) return 0;
        value += digit->second < last ? -digit->second : digit->second;
        last = std::max(last, digit->second);
    }
    return value;
}

// The small Roman number with which a row begins or ends.
std::u16string_view RomanAtEnds(std::u16string_view text) {
    // Without a blank the whole text is the first word, and below npos + 1 wraps to 0 with the
    // same result. What is returned is a view into the caller's text, on which KeyOf relies.
    const std::u16string_view first = text.substr(0, text.find_first_of(u" \t"));
    if (IsRoman(first)) return first;
    const std::u16string_view last = text.substr(text.find_last_of(u" \t") + 1);
    return IsRoman(last) ? last : std::u16string_view();
}

// The text with "#" in place of every number, and another sign for small Roman ones at its ends.
std::u16string KeyOf(const std::u16string& text) {
    // A run of digits becomes a single sign, so "Page 9 of 12" and "Page 10 of 12" both give "Page
    // # of #" and compare equal.
    std::u16string key;
    const std::u16string_view roman = RomanAtEnds(text);
    for (size_t i = 0; i < text.size(); ++i) {
        // Compares addresses, not letters: only the number at the end of the row is replaced, and
        // the same letters elsewhere in it stay as they are.
        if (!roman.empty() && text.data() + i == roman.data()) {
            key += kRomanKey;
            i += roman.size() - 1;
        } else if (!IsDigit(text[i])) {
            key += text[i];
        } else if (!key.ends_with(u'#')) {
            key += u'#';
        }
    }
    return key;
}

// A candidate for a head or foot. Rows are marked from the edge inward without a break, so where
// any row of an edge is running, the outermost one is.
struct EdgeRow {
    SheetLine line;
    std::u16string key;
    double gap = 0;  // to the next row, away from the edge
    bool isRunning = false;
};
struct PageEdges {
    std::vector<EdgeRow> top, bottom;  // from the edge of the paper
    double height = 0;
};

class HeadFinder {
  public:
    HeadFinder(std::vector<PageSheet>& sheets, const LinePitches& pitches) : sheets_(sheets), pitches_(pitches) {
        std::vector<base::WeightedValue> sizes;
        for (const PageSheet& sheet : sheets) {
            edges_.push_back(EdgesOf(sheet));
            // Each word counts by its width. Long stretches of body text therefore settle the
            // usual size, and a few large headings don't move it.
            for (const SheetWord& word : sheet.words) sizes.push_back({word.size, word.right - word.left});
        }
        usualSize_ = base::MedianOf(std::move(sizes));
    }

    // Repeated rows have to be marked on all pages before the known places are counted from them.
    // The steps only ever set marks, so what was found for a single page stays. The sheets are
    // changed and the results moved out: call this once.
    PageHeads Take(DocumentBlocks& document) {
        if (sheets_.size() == 1) FindOnSinglePage();
        for (size_t page = 0; page < edges_.size(); ++page) {
            FindRepeated(page, &PageEdges::top);
            FindRepeated(page, &PageEdges::bottom);
        }
        FindAtKnownPlaces(&PageEdges::top);
        FindAtKnownPlaces(&PageEdges::bottom);
        FindNumbers();
        Tell(document);
        TakePictures(document);
        for (size_t page = 0; page < sheets_.size(); ++page) Remove(page);
        return {std::move(heads_), static_cast<int32_t>(std::clamp<int64_t>(firstNumber_.value_or(1), -99999, 99999)),
                document.areEvenOthers};
    }

  private:
    using Edge = std::vector<EdgeRow> PageEdges::*;

    static PageEdges EdgesOf(const PageSheet& sheet) {
        PageEdges edges;
        // Set before the early return, since a page without words still needs its entry: edges_
        // and sheets_ share their indices.
        edges.height = sheet.height;
        WordIndices words(sheet.words.size());
        std::iota(words.begin(), words.end(), 0u);
        if (words.empty()) return edges;
        std::vector<SheetLine> lines = LinesOfWords(sheet, std::move(words));
        const size_t count = std::min(kMostRows, lines.size());
        // The tag of a line's first word decides. A table at the edge ends the search there, so
        // that its repeated header rows aren't taken for a running head.
        const auto isInTable = [&](const SheetLine& line) {
            const ContentTag* tag = sheet.words[line.words[0]].tag;
            return tag && tag->cell.table;
        };
        const auto add = [&](std::vector<EdgeRow>& rows, size_t line, double gap) {
            rows.push_back({lines[line], KeyOf(TextOfLine(sheet, lines[line])), gap});
        };
        for (size_t i = 0; i < count && !isInTable(lines[i]); ++i) {
            // Baseline to baseline. A page's last row has nothing after it and counts as
            // infinitely far apart.
            add(edges.top, i, i + 1 < lines.size() ? lines[i + 1].y - lines[i].y : HUGE_VAL);
        }
        for (size_t i = 0; i < count; ++i) {
            // Counts upward from the last line. On a page with fewer than six lines a row may be
            // listed at both edges.
            const size_t line = lines.size() - 1 - i;
            if (isInTable(lines[line])) break;
            add(edges.bottom, line, line > 0 ? lines[line].y - lines[line - 1].y : HUGE_VAL);
        }
        return edges;
    }

    // A row at the usual distance from the next one belongs to the text. With a pitch of 12 the
    // gap has to be more than 15.6.
    bool IsApart(const EdgeRow& row) const { return row.gap > 1.3 * pitches_.Of(row.line.size); }

    // Feet are measured from the lower edge, so pages of different heights still match: a baseline
    // at 800 of 842 and one at 570 of 612 both stand 42 above the edge. Keys are not compared
    // here, which lets FindAtKnownPlaces accept any wording.
    static bool IsAlike(const PageEdges& page, const EdgeRow& row, const PageEdges& otherPage, const EdgeRow& other,
                        bool isTop) {
        constexpr double kSamePlace = 2.5;
        const double place = isTop ? row.line.y : page.height - row.line.y;
        const double otherPlace = isTop ? other.line.y : otherPage.height - other.line.y;
        return std::abs(place - otherPlace) < kSamePlace && std::abs(row.line.size - other.line.size) < 0.3;
    }

    // Goes inward from the edge while rows have a twin with the same key on a page nearby, and
    // stops at the first that has none. Only what lies outside the last wide gap is marked: if
    // three rows repeat and the gap follows the second, the third stays in the text.
    void FindRepeated(size_t page, Edge edge) {
        // Two pages on is the same side of the next sheet, so heads that differ between left and
        // right pages are still found.
        constexpr size_t kNear = 2;
        const bool isTop = edge == &PageEdges::top;
        std::vector<EdgeRow>& rows = edges_[page].*edge;
        size_t running = 0;
        for (size_t i = 0; i < rows.size(); ++i) {
            const auto isRepeated = [&](size_t other) {
                return std::ranges::any_of(edges_[other].*edge, [&](const EdgeRow& one) {
                    return one.key == rows[i].key && IsAlike(edges_[page], rows[i], edges_[other], one, isTop);
                });
            };
            bool isFound = false;
            for (size_t other = page > kNear ? page - kNear : 0; other < std::min(page + kNear + 1, edges_.size());
                 ++other)
                isFound |= other != page && isRepeated(other);
            // "Chapter 1" above the text of a short chapter is its title.
            constexpr double kTitle = 1.3, kNumberedHead = 1.5;
            if (!isFound || rows[i].line.size > (HasOuterNumber(page, rows[i]) ? kNumberedHead : kTitle) * usualSize_)
                break;
            // Moves the limit only at a wide gap. Repeated rows that run on into the text without
            // one are never marked.
            if (IsApart(rows[i])) running = i + 1;
        }
        for (size_t i = 0; i < running; ++i) rows[i].isRunning = true;
    }

    // Whether the page's number stands at the outer side of a row.
    bool HasOuterNumber(size_t page, const EdgeRow& row) const {
        // The number must be all digits, begin or end the row, and stand in the outer fifth of the
        // page. A centred "Chapter 1" fails this and keeps the stricter limit of size in
        // FindRepeated.
        constexpr double kMargin = 0.2;  // of the page
        const PageSheet& sheet = sheets_[page];
        const auto isNumber = [&](uint32_t word) { return std::ranges::all_of(TextOfWord(sheet, word), IsDigit); };
        return row.line.words.size() > 1 &&
               ((isNumber(row.line.words.front()) && row.line.left < kMargin * sheet.width) ||
                (isNumber(row.line.words.back()) && row.line.right > (1 - kMargin) * sheet.width));
    }

    // The head of a short chapter comes only once, but where all others stand.
    void FindAtKnownPlaces(Edge edge) {
        // Counts on how many pages the outermost running row stands at each place, then marks
        // outermost rows of other pages at the common places, whatever they say. The places point
        // into edges_, which must not grow or shrink meanwhile.
        const bool isTop = edge == &PageEdges::top;
        struct Place {
            const PageEdges* page;
            const EdgeRow* row;
            size_t count;
        };
        std::vector<Place> places;
        const auto find = [&](const PageEdges& page, const EdgeRow& row) {
            return std::ranges::find_if(
                places, [&](const Place& place) { return IsAlike(page, row, *place.page, *place.row, isTop); });
        };
        for (const PageEdges& page : edges_) {
            if ((page.*edge).empty() || !(page.*edge)[0].isRunning) continue;
            const auto place = find(page, (page.*edge)[0]);
            if (place == places.end())
                places.push_back({&page, &(page.*edge)[0], 1});
            else
                ++place->count;
        }
        for (PageEdges& page : edges_) {
            if ((page.*edge).empty()) continue;
            EdgeRow& row = (page.*edge)[0];
            const auto known = find(page, row);
            // A place needs at least three pages and more than a fifth of all: of 20 pages, 4 are
            // too few and 5 will do. The counts were taken before this loop, so rows marked here
            // don't add to them.
            if (known != places.end() && 5 * known->count > edges_.size() && known->count > 2 && IsApart(row))
                row.isRunning = true;
        }
    }

    // One page has nothing to compare with: a number 1 by itself at its end tells.
    void FindOnSinglePage() {
        PageEdges& page = edges_[0];
        if (page.bottom.size() < 2) return;
        EdgeRow& foot = page.bottom[0];
        const std::u16string text = TextOfLine(sheets_[0], foot.line);
        // The first 1 must not be followed by another digit: "Page 1" and "1 / 3" pass, "12"
        // doesn't. The limits on length and words keep sentences out.
        const auto number = text.find(u'1');
        const bool isNumber = foot.key.find(u'#') != foot.key.npos && foot.key.size() < 12 && number != text.npos &&
                              (number + 1 == text.size() || !IsDigit(text[number + 1])) && foot.line.words.size() <= 3;
        // The foot has to stand well off the text and in the lowest 15% of the page, below 680 on
        // a height of 800.
        if (!isNumber || foot.gap < 1.8 * pitches_.Of(foot.line.size) || foot.line.y < 0.85 * page.height) return;
        foot.isRunning = true;
        EdgeRow& head = page.top[0];
        // A head is believed only together with such a foot, and when both have the same size of
        // letters.
        if (std::abs(head.line.size - foot.line.size) < 0.3 && IsApart(head) && head.line.y < 0.12 * page.height)
            head.isRunning = true;
    }

    // Pages may begin to count anywhere.
    void FindNumbers() {
        // Each number in a running row votes for what the first page would then bear. Pages 4, 5
        // and 6 with "12", "13" and "14" all vote for 8, while a year that stays the same votes
        // for another value on every page.
        std::map<int64_t, size_t> offsets;
        for (size_t page = 0; page < edges_.size(); ++page) {
            ForEachRunning(page, [&](const EdgeRow& row) {
                for (const uint32_t word : row.line.words) {
                    if (const std::optional<int64_t> value = NumberIn(TextOfWord(sheets_[page], word)))
                        ++offsets[*value - static_cast<int64_t>(page)];
                }
            });
        }
        size_t most = 0;
        for (const auto& [offset, count] : offsets) {
            // One vote proves nothing where there are several pages. Ties go to the smallest
            // value, as the map is sorted: "1 / 3" on a single page gives 1, not 3.
            if (count <= most || (count == 1 && sheets_.size() > 1)) continue;
            most = count;
            firstNumber_ = offset;
        }
    }

    // Goes through the top and then the bottom, each from the edge inward. SignatureOf and Remove
    // depend on this order.
    template <class Do>
    void ForEachRunning(size_t page, Do act) {
        for (Edge edge : {&PageEdges::top, &PageEdges::bottom}) {
            for (const EdgeRow& row : edges_[page].*edge) {
                if (row.isRunning) act(row);
            }
        }
    }

    // Collects digits and skips the rest, so "-12-" gives 12. More than five digits are taken for
    // something other than a page number.
    static std::optional<int64_t> NumberIn(std::u16string_view word) {
        std::string digits;
        for (const char16_t unit : word) {
            if (IsDigit(unit)) digits += static_cast<char>(unit);
        }
        constexpr size_t kLongest = 5;
        return digits.empty() || digits.size() > kLongest ? std::nullopt : base::ParseInteger(digits);
    }

    // Numbers may stand at the outer side of facing pages.
    std::u16string SignatureOf(size_t page) {
        // Keys with the side on which each row stands. A row from 500 to 560 on a width of 600 has
        // its middle 0.38 right of the centre and gets ">". A page without running rows has an
        // empty signature, for which the callers test.
        constexpr double kMiddle = 0.08;  // of the page
        std::u16string text;
        ForEachRunning(page, [&](const EdgeRow& row) {
            const double place = (row.line.left + row.line.right) / 2 / sheets_[page].width - 0.5;
            text += row.key + (place < -kMiddle ? u'<' : place > kMiddle ? u'>' : u'|') + u'\n';
        });
        return text;
    }

    void Tell(DocumentBlocks& document) {
        std::vector<std::u16string> signatures;
        std::map<std::u16string, std::vector<size_t>> all, bySide[2];
        size_t count = 0;
        for (size_t page = 0; page < edges_.size(); ++page) {
            const std::u16string& signature = signatures.emplace_back(SignatureOf(page));
            if (signature.empty()) continue;
            all[signature].push_back(page);
            // Index 1 holds pages with even numbers, index 0 the odd ones. Without a known number
            // the first page counts as 1.
            bySide[(static_cast<int64_t>(page) + firstNumber_.value_or(1)) % 2 == 0][signature].push_back(page);
            ++count;
        }
        // Nothing is running, so the document keeps the values it came with.
        if (all.empty()) return;
        // The largest group, or the end of the map if there is none; each side is tested for that
        // below.
        const auto usual = [](const std::map<std::u16string, std::vector<size_t>>& pages) {
            return std::ranges::max_element(pages, {}, [](const auto& entry) { return entry.second.size(); });
        };
        document.firstNumber = static_cast<int32_t>(std::clamp<int64_t>(firstNumber_.value_or(1), 0, 99999));
        // Facing pages have heads of their own when both are common.
        constexpr double kMost = 0.8;
        const auto odd = usual(bySide[0]), even = usual(bySide[1]);
        const bool areOthers =
            odd != bySide[0].end() && even != bySide[1].end() && odd->first != even->first && odd->second.size() > 1 &&
            even->second.size() > 1 && !bySide[0].contains(even->first) && !bySide[1].contains(odd->first) &&
            static_cast<double>(odd->second.size() + even->second.size()) > kMost * static_cast<double>(count);
        document.areEvenOthers = areOthers || DoSidesDiffer(signatures);
        // The first page of the largest group stands for all others, as their rows differ only in
        // numbers.
        document.running = TextOf(areOthers ? odd->second[0] : usual(all)->second[0]);
        if (areOthers) document.runningOnEven = TextOf(even->second[0]);
        const auto& ownSide = firstNumber_.value_or(1) % 2 == 0 ? even : odd;
        // The first page is different if it has no head at all, or if facing pages have their own
        // and it doesn't show that of its side.
        document.isFirstOther =
            edges_.size() > 1 && (signatures[0].empty() || (areOthers && signatures[0] != ownSide->first));
        if (document.isFirstOther && !signatures[0].empty()) document.runningOnFirst = TextOf(0);
        if (!areOthers && all.size() > 1) TellChapters(signatures, document);
    }

    // Whether heads come again on every other page, and not on the next one.
    static bool DoSidesDiffer(const std::vector<std::u16string>& signatures) {
        // Pages A B A B A B count four returns after one page and none on the next, so the sides
        // differ. A A A B B B counts four on the next page and is a change of chapter.
        size_t onNext = 0, onNextButOne = 0;
        for (size_t page = 0; page + 1 < signatures.size(); ++page) {
            if (signatures[page].empty() || signatures[page + 1].empty()) continue;
            const bool isSame = signatures[page] == signatures[page + 1];
            onNext += isSame;
            onNextButOne += !isSame && page + 2 < signatures.size() && signatures[page] == signatures[page + 2];
        }
        return onNextButOne > 1 && onNextButOne > 3 * onNext;
    }

    // Heads that change with the chapter.
    void TellChapters(const std::vector<std::u16string>& signatures, DocumentBlocks& document) {
        // The size of the map before the insertion is the new index, and so matches the place in
        // chapterHeads. Pages without a head get -1.
        std::map<std::u16string, int32_t> known;
        for (size_t page = 0; page < signatures.size(); ++page) {
            heads_.push_back(-1);
            if (signatures[page].empty()) continue;
            const auto [place, isNew] = known.try_emplace(signatures[page], static_cast<int32_t>(known.size()));
            if (isNew) document.chapterHeads.push_back(TextOf(page));
            heads_.back() = place->second;
        }
    }

    RunningText TextOf(size_t page) {
        RunningText text;
        const PageSheet& sheet = sheets_[page];
        // Starts inside out, so that the first word sets both sides.
        TextColumn sides{HUGE_VAL, -HUGE_VAL};
        for (const SheetWord& word : sheet.words) {
            sides.left = std::min<double>(sides.left, word.left);
            sides.right = std::max<double>(sides.right, word.right);
        }
        const auto tell = [&](Edge edge, std::vector<ParagraphBlock>& into) {
            for (const EdgeRow& row : edges_[page].*edge) {
                if (!row.isRunning) continue;
                // What stands at its end is set to that side.
                TextColumn own = sides;
                if (row.line.right > sides.right - 0.1 * sheet.width) own.right = row.line.right;
                for (PlacedParagraph& paragraph : ParagraphsOf(sheet, {row.line}, own, pitches_)) {
                    ParagraphBlock& block = paragraph.block;
                    // "3. Title" may have been read as an item of a list. Its mark goes back into
                    // the text, where it can still be found as the page number.
                    if (block.kind == ParagraphBlock::Kind::Item) {
                        block.kind = ParagraphBlock::Kind::Text;
                        block.pieces.insert(block.pieces.begin(),
                                            {block.mark + u" ", LookOfWord(sheet, row.line.words[0])});
                        block.mark.clear();
                    }
                    // With no known first number the search is for a large negative one, so
                    // ordinary page digits stay plain text.
                    InsertNumber(block.pieces, static_cast<int64_t>(page) + firstNumber_.value_or(INT32_MIN));
                    text.hasRomanNumbers |= InsertRomanNumber(block.pieces, page, edge, row);
                    into.push_back(std::move(block));
                }
            }
        };
        tell(&PageEdges::top, text.head);
        tell(&PageEdges::bottom, text.foot);
        // Rows of the foot were collected from the edge upward; here they return to reading order.
        std::ranges::reverse(text.foot);
        if (!text.head.empty()) {
            const SheetLine& first = edges_[page].top[0].line;
            text.headTop = std::min(first.y - 0.9 * first.size, first.pictureTop);
        }
        if (!text.foot.empty())
            text.footBottom = sheet.height - edges_[page].bottom[0].line.y - 0.25 * edges_[page].bottom[0].line.size;
        return text;
    }

    // A letter such as "c" is a number only when it counts on with the pages.
    bool InsertRomanNumber(std::vector<BlockPiece>& pieces, size_t page, Edge edge, const EdgeRow& row) const {
        // Page 3 with "vi" gives 6 - 3 = 3, and page 4 with "vii" gives 7 - 4 = 3 as well, so the
        // number counts on. The pages up to two away are asked.
        const std::u16string text = TextOfLine(sheets_[page], row.line);
        const std::u16string number(RomanAtEnds(text));
        if (number.empty()) return false;
        const int64_t first = RomanValue(number) - static_cast<int64_t>(page);
        const auto countsOn = [&](size_t other) {
            // For the first pages the subtraction wraps to a huge index, which this comparison
            // turns away.
            return other != page && other < edges_.size() &&
                   std::ranges::any_of(edges_[other].*edge, [&](const EdgeRow& one) {
                       const int64_t value = RomanValue(RomanAtEnds(TextOfLine(sheets_[other], one.line)));
                       return value > 0 && value - static_cast<int64_t>(other) == first;
                   });
        };
        if (!countsOn(page - 1) && !countsOn(page + 1) && !countsOn(page - 2) && !countsOn(page + 2)) return false;
        const bool isFirst = text.starts_with(number);
        BlockPiece& piece = isFirst ? pieces.front() : pieces.back();
        // A change of look inside the number splits it over two pieces. It then stays as text.
        if (isFirst ? !piece.text.starts_with(number) : !piece.text.ends_with(number)) return false;
        BlockPiece field{number, piece.look};
        field.field = BlockPiece::Field::PageNumber;
        // The number is cut out before the insertion, which may move the pieces and leave the
        // reference dangling.
        piece.text.erase(isFirst ? 0 : piece.text.size() - number.size(), number.size());
        pieces.insert(isFirst ? pieces.begin() : pieces.end(), std::move(field));
        std::erase_if(pieces, [](const BlockPiece& one) { return one.text.empty(); });
        return true;
    }

    // Logos that stand at the same place on all pages.
    void TakePictures(DocumentBlocks& document) {
        constexpr double kSame = 1.5, kEdge = 0.2;  // points, and of the page
        const auto isAlike = [](const Rect& one, const Rect& other) {
            return std::abs(one.x0 - other.x0) < kSame && std::abs(one.y0 - other.y0) < kSame &&
                   std::abs(one.x1 - other.x1) < kSame && std::abs(one.y1 - other.y1) < kSame;
        };
        // Settled for all pages before any box is emptied, as an emptied box would no longer match
        // its twins.
        std::vector<std::vector<bool>> isRunning(sheets_.size());
        for (size_t page = 0; page < sheets_.size(); ++page) {
            const PageSheet& sheet = sheets_[page];
            for (const SheetPicture& picture : sheet.pictures) {
                const bool isAtEdge =
                    picture.box.y1 < kEdge * sheet.height || picture.box.y0 > (1 - kEdge) * sheet.height;
                const auto isOn = [&](size_t other) {
                    return other < sheets_.size() &&
                           std::ranges::any_of(sheets_[other].pictures,
                                               [&](const SheetPicture& one) { return isAlike(one.box, picture.box); });
                };
                isRunning[page].push_back(isAtEdge && !picture.isWord && sheet.look == PageSheet::Look::Text &&
                                          (isOn(page + 1) || isOn(page - 1) || isOn(page + 2) || isOn(page - 2)));
            }
        }
        // The lines of tables may stand at one place on two pages, too.
        constexpr double kLeastPages = 0.4;
        const auto pages = static_cast<double>(std::ranges::count_if(
            isRunning, [](const std::vector<bool>& pictures) { return std::ranges::count(pictures, true) > 0; }));
        if (pages < kLeastPages * static_cast<double>(sheets_.size())) return;
        for (size_t page = 0; page < sheets_.size(); ++page) {
            PageSheet& sheet = sheets_[page];
            for (size_t i = 0; i < sheet.pictures.size(); ++i) {
                if (!isRunning[page][i]) continue;
                Rect& box = sheet.pictures[i].box;
                const auto isKnown = [&](const PictureBlock& known) {
                    return isAlike({known.start, known.offset, known.start + known.width, known.offset + known.height},
                                   box);
                };
                // A picture is told once, from the first page that shows it. Its twins are only
                // emptied.
                if (std::ranges::none_of(document.running.pictures, isKnown)) {
                    PictureBlock& picture = document.running.pictures.emplace_back();
                    picture.page = sheet.page;
                    picture.picture = static_cast<int32_t>(i);
                    picture.width = box.Width();
                    picture.height = box.Height();
                    picture.start = box.x0;
                    picture.offset = box.y0;
                }
                box = {};  // the others keep their numbers
            }
        }
    }

    // Turns one occurrence of the number into a field: for page 7, "Page 7 of 9" becomes "Page ",
    // the field and " of 9". Later occurrences stay text.
    static void InsertNumber(std::vector<BlockPiece>& pieces, int64_t number) {
        const std::u16string digits = base::IntToWide(number);
        for (size_t i = 0; i < pieces.size(); ++i) {
            const std::u16string text = pieces[i].text;
            for (size_t at = text.find(digits); at != text.npos; at = text.find(digits, at + 1)) {
                const size_t end = at + digits.size();
                // "Name2" has no page number.
                const auto goesOn = [&](size_t k) {
                    constexpr char16_t kLastOfAlphabets = 0x590;
                    return k < text.size() && text[k] < kLastOfAlphabets && base::IsLetterOrDigit(text[k]);
                };
                // At the start of a piece the index wraps and counts as no letter. Digits block,
                // so 12 isn't found in "112"; ideographs lie above the limit and don't.
                if (goesOn(at - 1) || goesOn(end)) continue;
                BlockPiece field{digits, pieces[i].look};
                field.field = BlockPiece::Field::PageNumber;
                const BlockPiece rest{text.substr(end), pieces[i].look};
                pieces[i].text.resize(at);
                const auto place = pieces.begin() + static_cast<ptrdiff_t>(i) + 1;
                pieces.insert(place, {std::move(field), rest});
                std::erase_if(pieces, [](const BlockPiece& piece) { return piece.text.empty(); });
                return;
            }
        }
    }

    void Remove(size_t page) {
        PageSheet& sheet = sheets_[page];
        std::vector<bool> isGone(sheet.words.size());
        bool hasAny = false;
        double top = 0, bottom = sheet.height;
        ForEachRunning(page, [&](const EdgeRow& row) {
            for (const uint32_t word : row.line.words) isGone[word] = hasAny = true;
            (row.line.y < sheet.height / 2 ? top : bottom) = row.line.y;
        });
        if (!hasAny) return;
        // From here on the indices in edges_ no longer fit the sheet.
        std::vector<SheetWord> kept;
        for (size_t i = 0; i < sheet.words.size(); ++i) {
            if (!isGone[i]) kept.push_back(sheet.words[i]);
        }
        sheet.words = std::move(kept);
        // With the lines that part them from the text.
        constexpr double kNear = 14;
        // Rows come from the edge inward, so top and bottom hold the baselines nearest the text.
        // With a head at 50, level rules that start above 64 go; with a foot at 780, those that
        // end below 760.
        std::erase_if(sheet.rules, [&](const Rect& rule) {
            return rule.Width() > rule.Height() &&
                   ((top > 0 && rule.y0 < top + kNear) || (bottom < sheet.height && rule.y1 > bottom - kNear - 6));
        });
    }

    std::vector<PageSheet>& sheets_;
    const LinePitches& pitches_;
    std::vector<PageEdges> edges_;
    double usualSize_ = 0;                // of letters
    // Stays empty while no number was agreed on; each reader picks its own default.
    std::optional<int64_t> firstNumber_;  // of the first page
    std::vector<int32_t> heads_;          // PageHeads::texts
};

}  // namespace

// Without pages the document isn't touched, and counting starts at the default.
PageHeads TakeRunningHeads(std::vector<PageSheet>& sheets, const LinePitches& pitches, DocumentBlocks& document) {
    return sheets.empty() ? PageHeads() : HeadFinder(sheets, pitches).Take(document);
}

}  // namespace tavro
