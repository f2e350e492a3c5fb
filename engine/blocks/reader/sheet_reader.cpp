#include "engine/blocks/reader/sheet_reader.h"

#include <algorithm>
#include <cmath>

#include "engine/blocks/reader/sheet_draft.h"
#include "engine/blocks/sheet/sheet_lines.h"
#include "engine/blocks/sheet/sheet_places.h"
#include "engine/blocks/sheet/word_ledger.h"
#include "engine/content/reading/characters.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

class SheetMaker : DraftReader {
  public:
    explicit SheetMaker(SheetDraft& draft) : DraftReader(draft) {}

    PageSheet Make(const PageGeometry& geometry, std::span<const TextMark> marks) {
        ReadWords(draft_, geometry, marks);
        const std::vector<SheetWord> read = sheet_.words;
        for (const SheetDraft::DrawnWord& word : draft_.drawnWords) sheet_.lostLetters += SumOfLetters(word.text);
        sheet_.lostLetters += LettersOfMarks();
        SizeRecognisedWords();
        LevelLines();
        LevelInitials();
        const std::vector<Fraction> fractions = FindFractions(sheet_);
        FindParts(fractions);
        LevelMarks();
        LevelShiftedWords();
        ReadItemSigns();
        SetBlanks();
        ReadInk(draft_, fractions);
        MendBrokenNumbers(draft_);
        StoreLooks();
        // What was read is compared by its final letters, as signs get their meanings in between.
        for (const SheetWord& word : read) sheet_.lostLetters += SumOfLetters(TextOfWord(sheet_, word));
        for (const SheetWord& word : sheet_.words) sheet_.lostLetters -= SumOfLetters(TextOfWord(sheet_, word));
        for (const SheetPicture& picture : sheet_.pictures) sheet_.lostLetters -= SumOfLetters(picture.words);
        sheet_.lostLetters -= LettersOfMarks();
        return std::move(sheet_);
    }

  private:
    uint64_t LettersOfMarks() const {
        uint64_t sum = 0;
        for (const SheetGround& ground : sheet_.grounds)
            sum += SumOfLetters(ground.watermark.text) + SumOfLetters(ground.words);
        return sum;
    }

    // What was recognised on a scan may be in letters without shapes, as high as their line and as wide as their word
    // asks. Then the widths of a line's words tell their size.
    void SizeRecognisedWords() {
        constexpr double kNarrow = 0.45, kSame = 1.25;  // a letter's width, of its size; and of the usual size
        const auto hasNoShapes = [&](const SheetWord& word) {
            return word.isInvisible && IsFixedWidth(LookAt(word.start).font);
        };
        std::vector<SheetWord>& words = sheet_.words;
        std::vector<double> sizes(words.size());
        std::vector<base::WeightedValue> all;
        for (size_t first = 0, end = 0; first < words.size(); first = end) {
            double found = 0, ofSize = 0;
            for (end = first; end < words.size() && AreOnOneLine(words[end], words[first]) && hasNoShapes(words[end]);
                 ++end) {
                found += words[end].right - words[end].left;
                for (uint32_t unit = words[end].start; unit < words[end].end; ++unit)
                    ofSize += IsIdeographic(sheet_.text[unit]) ? 1 : kNarrow;
            }
            if (end == first) {
                ++end;
                continue;
            }
            std::fill(sizes.begin() + static_cast<ptrdiff_t>(first), sizes.begin() + static_cast<ptrdiff_t>(end),
                      found / ofSize);
            all.push_back({found / ofSize, ofSize});
        }
        if (all.empty()) return;
        const double usual = base::MedianOf(std::move(all));
        for (size_t i = 0; i < words.size(); ++i) {
            if (sizes[i] <= 0) continue;
            const double size = sizes[i] < kSame * usual && kSame * sizes[i] > usual ? usual : sizes[i];
            words[i].size = static_cast<float>(size);
            ChangeLook(words[i], [&](BlockLook& look) {
                look.font = u"Arial";
                look.size = RoundedSize(size);
                look.isBold = false;
            });
        }
    }

    // Lines of a page that was scanned askew run up or down. Else each would be cut into several.
    void LevelLines() {
        constexpr double kMost = 0.1, kLeast = 0.001;
        constexpr double kLower = 0.25;  // of the size of letters; a price may stand between the lines of its dish
        constexpr double kFewest = 0.4;  // of all words
        std::vector<SheetWord>& words = sheet_.words;
        std::vector<base::WeightedValue> slopes;
        for (size_t i = 1; i < words.size(); ++i) {
            const double along = words[i].left - words[i - 1].left, down = words[i].y - words[i - 1].y;
            const bool isOnLine = words[i].isInvisible || std::abs(down) < kLower * words[i].size;
            if (words[i].followsBlank && along > 0 && isOnLine) slopes.push_back({down / along, along});
        }
        if (kFewest * static_cast<double>(words.size()) > static_cast<double>(slopes.size())) return;
        const double slope = base::MedianOf(std::move(slopes));
        if (std::abs(slope) < kLeast || std::abs(slope) > kMost) return;
        for (SheetWord& word : words) {
            const double down = slope * word.left, along = slope * word.y;
            word.y -= static_cast<float>(down);
            word.left += static_cast<float>(along);
            word.right += static_cast<float>(along);
        }
    }

    // A large letter that begins a chapter reaches down into the lines beside it: it is one of the first word, and the
    // lines begin below it.
    void LevelInitials() {
        constexpr double kLarger = 1.7, kNear = 0.9, kSameTop = 0.6, kCapital = 0.7, kLeastDrop = 0.8;
        constexpr double kOrnament = 4;  // the letters of such a font leave much of its size to what surrounds them
        std::vector<SheetWord>& words = sheet_.words;
        for (size_t i = 0; i + 1 < words.size(); ++i) {
            SheetWord &initial = words[i], &next = words[i + 1];
            const double size = next.size, gap = next.left - initial.right;
            const double top = initial.y - kCapital * initial.size, nextTop = next.y - kCapital * size;
            const std::u16string_view text = TextOfWord(sheet_, initial);
            if (text.size() > 2 || std::ranges::none_of(text, base::IsLetterOrDigit) || initial.size < kLarger * size ||
                std::abs(gap) > kNear * size || top > nextTop + kSameTop * size ||
                (initial.size < kOrnament * size && top < nextTop - kSameTop * size) ||
                initial.y - next.y < kLeastDrop * size)
                continue;
            const double bottom = initial.y + kCapital * size, side = initial.right + 2 * size;
            for (size_t k = i + 2; k < words.size() && words[k].y > next.y - size && words[k].y < bottom; ++k) {
                const bool beginsLine = words[k].y > words[k - 1].y + size / 2 && words[k].left < side;
                if (beginsLine) words[k].left = initial.left;
            }
            ChangeLook(initial, [&](BlockLook& look) { look.size = RoundedSize(size); });
            initial.isInitial = true;
            initial.y = next.y;
            initial.size = next.size;
            initial.right = next.left - (next.blanks > 0 ? next.blankWidth : 0);
        }
    }

    // LibreOffice's font of signs stands for several others, whose codes are the same. In front of an item the usual
    // ones are those of Wingdings. TeX's bitmaps don't say what they show: their bullet is where other fonts have an
    // accent.
    void ReadItemSigns() {
        constexpr double kLeastGap = 0.42;  // of the size of letters
        constexpr char16_t kBulletOfSymbol = 0xF0B7;
        constexpr char16_t kAccent = 0x2C6, kLastCounted = u'$';
        constexpr double kLevel = 0.1;  // marks of footnotes stand higher
        constexpr std::u16string_view kLettersOfMarks = u"\u00A7\u00D8\u00FC";
        constexpr std::u16string_view kItemsOfWingdings =
            u"\uF046\uF06C\uF06E\uF06F\uF070\uF071\uF072\uF074\uF075\uF076\uF077\uF0A7\uF0A8\uF0B2\uF0D8\uF0E0"
            u"\uF0E8\uF0F0\uF0FB\uF0FC\uF0FD\uF0FE";
        const std::vector<SheetWord>& words = sheet_.words;
        for (size_t i = 0; i < words.size(); ++i) {
            const SheetWord& sign = words[i];
            const char16_t unit = flow_.text[sign.start];
            const int32_t run = flow_.places[sign.start].run;
            if (sign.end != sign.start + 1) continue;
            const SheetWord* const next = i + 1 < words.size() ? &words[i + 1] : nullptr;
            const bool isItem = (i == 0 || !AreOnOneLine(words[i - 1], sign)) && next && AreOnOneLine(*next, sign);
            char16_t& shown = sheet_.text[sign.start];
            const PageFont& font = *page_.Run(run).font->face;
            if (isItem && unit == kAccent && font.AsType3()) shown = kBullet;
            // Others count the signs that are used, from the first code on.
            const FontDescription& description = font.Description();
            const bool hasSigns =
                description.signs != SignFont::None || description.baseName.find("Symbol") != std::string::npos;
            if (isItem && hasSigns && unit >= u'!' && unit <= kLastCounted) shown = kBullet;
            // Or they hide its name, and the letters at the codes of Wingdings are left.
            const int32_t nextRun = next ? flow_.places[next->start].run : -1;
            if (isItem && kLettersOfMarks.find(unit) != kLettersOfMarks.npos && nextRun >= 0 &&
                page_.Run(nextRun).font != page_.Run(run).font && !base::IsDigit(flow_.text[next->start]) &&
                !LookAt(sign.start).isRaised && std::abs(next->y - sign.y) < kLevel)
                shown = MeaningOfSign(SignFont::Wingdings, unit);
            if (unit < 0xF020 || unit > 0xF0FF || unit == kBulletOfSymbol ||
                description.baseName.find("OpenSymbol") == std::string::npos)
                continue;
            if (isItem && next->left - sign.right > kLeastGap * sign.size)
                shown = kItemsOfWingdings.find(unit) == kItemsOfWingdings.npos
                            ? kBullet
                            : MeaningOfSign(SignFont::Wingdings, unit);
            if (shown == unit) shown = kBullet;
        }
    }

    void FindParts(const std::vector<Fraction>& fractions) {
        parts_.resize(sheet_.words.size());
        size_t part = 0;
        for (const Fraction& fraction : fractions) {
            for (const WordIndices* side : {&fraction.above, &fraction.below}) {
                ++part;
                for (const uint32_t i : *side) parts_[i] = part;
            }
        }
    }

    // Marks of footnotes, exponents and indices stand off the line that they belong to. Word processors make them
    // smaller by themselves.
    void LevelMarks() {
        // How large marks are and how far from their line, by the size of its letters. Text that is much smaller stands
        // beside large letters, as beside those that begin a chapter.
        constexpr double kSmallest = 0.25, kLeast = 0.1, kMost = 0.7, kNear = 0.3;
        std::vector<SheetWord>& words = sheet_.words;
        // A word beside a formula with larger letters is none of its marks.
        const auto areClippedApart = [&](const SheetWord& one, const SheetWord& other) {
            const int32_t run = flow_.places[one.start].run, next = flow_.places[other.start].run;
            const Rect *clip = page_.Run(run).clip, *nextClip = page_.Run(next).clip;
            return clip && nextClip && !(*clip == *nextClip);
        };
        // A blank may stand before the mark of a footnote. Behind a number that would be a fraction, or a code.
        const auto isNumber = [&](size_t i) {
            return i < words.size() && std::ranges::all_of(TextOfWord(sheet_, words[i]), base::IsDigit);
        };
        const auto isNoteBehind = [&](size_t mark, size_t other) {
            const std::u16string_view text = TextOfWord(sheet_, words[other]);
            return mark == other + 1 && words[mark].y < words[other].y && isNumber(mark) && text.size() > 1 &&
                   std::ranges::any_of(text, base::IsLetter) && !base::IsDigit(text.back()) &&
                   !(isNumber(mark + 1) && words[mark + 1].left < words[mark].right);
        };
        const auto belongs = [&](const SheetWord& mark, const SheetWord& other) {
            const auto own = static_cast<size_t>(&mark - words.data()), to = static_cast<size_t>(&other - words.data());
            // The limits of a sum stand under it.
            if (IsUnder(mark, other) && formulaFonts_[to] == FormulaFont::None) return false;
            if (parts_[own] != parts_[to] || (mark.end > mark.start + 1 && areClippedApart(mark, other))) return false;
            const double offset = std::abs(mark.y - other.y), height = other.size;
            const double gap = std::max(mark.left - other.right, other.left - mark.right);
            // Nor is a word between the lines of a title, such as "and": it doesn't stand where it would be read.
            constexpr uint32_t kShortWord = 3;
            const bool isWord = mark.end - mark.start >= kShortWord && (base::IsLetter(sheet_.text[mark.start]) ||
                                                                        base::IsLetter(sheet_.text[mark.start + 1]));
            constexpr double kOver = 0.1;
            if (isWord && (gap < -kOver * height || (mark.start > other.start) != (mark.left > other.left)))
                return false;
            return mark.size < kSizeOfMarks * height && mark.size > kSmallest * height && offset > kLeast * height &&
                   offset < kMost * height && gap < (isNoteBehind(own, to) ? 2 : 1) * kNear * height;
        };
        // What stands within brackets is none of theirs, however high they are.
        const auto isSign = [&](const SheetWord& other, std::u16string_view signs) {
            return other.end == other.start + 1 && signs.find(sheet_.text[other.start]) != signs.npos;
        };
        // Nor is the text that goes on behind high ones.
        const auto goesOnBehindBracket = [&](size_t i) {
            const SheetWord& word = words[i];
            const bool isBehind =
                words[i - 1].size > 1.5 * word.size &&
                std::u16string_view(u")]}").find(sheet_.text[words[i - 1].end - 1]) != sheet_.text.npos;
            return isBehind && i + 1 < words.size() && std::abs(words[i + 1].size - word.size) < 0.1 &&
                   std::abs(words[i + 1].y - word.y) < 0.1;
        };
        for (size_t i = 0; i < words.size(); ++i) {
            constexpr uint32_t kLongest = 12;
            SheetWord& word = words[i];
            if (word.end - word.start > kLongest) continue;
            const SheetWord* base = nullptr;
            if (i + 1 < words.size() && belongs(word, words[i + 1]) && !isSign(words[i + 1], u")]}"))
                base = &words[i + 1];
            // A number that begins the next line belongs to that, however near the one above is.
            const bool beginsLine = i > 0 && base && isNumber(i) && word.left < words[i - 1].left &&
                                    word.y > words[i - 1].y && word.y < base->y;
            if (i > 0 && !beginsLine && belongs(word, words[i - 1]) && !isSign(words[i - 1], u"([{") &&
                !goesOnBehindBracket(i))
                base = &words[i - 1];
            if (!base) continue;
            const bool isRaised = word.y < base->y;
            ChangeLook(word, [&](BlockLook& look) {
                (isRaised ? look.isRaised : look.isLowered) = true;
                look.size = RoundedSize(base->size);
            });
            word.y = base->y;
            word.size = base->size;
        }
    }

    // Words that are raised or lowered within their line but as large as the others
    void LevelShiftedWords() {
        constexpr double kSameSize = 0.05, kLeast = 0.12, kMost = 0.7, kWidestGap = 0.9;  // of the size of letters
        std::vector<SheetWord>& words = sheet_.words;
        const auto isOfFormula = [&](size_t i) { return formulaFonts_[i] != FormulaFont::None || parts_[i] > 0; };
        const auto goesOn = [&](size_t i) {
            const SheetWord &before = words[i - 1], &word = words[i];
            const double size = word.size;
            const auto between = std::u16string_view(flow_.text).substr(before.end, word.start - before.end);
            return std::abs(before.size - size) < kSameSize * size && !word.isInvisible &&
                   std::abs(word.left - before.right) < kWidestGap * size &&
                   std::abs(before.y - word.y) < kMost * size && between.find_first_not_of(u' ') == between.npos &&
                   !isOfFormula(i - 1) && !isOfFormula(i);
        };
        for (size_t first = 0, end = 0; first < words.size(); first = end) {
            std::vector<base::WeightedValue> heights;
            bool isShifted = false;
            for (end = first; end < words.size() && (end == first || goesOn(end)); ++end) {
                heights.push_back({words[end].y, words[end].right - words[end].left});
                isShifted |= std::abs(words[end].y - words[first].y) > kLeast * words[end].size;
            }
            if (!isShifted) continue;
            const double y = base::MedianOf(std::move(heights));
            for (size_t i = first; i < end; ++i) {
                const double shift = y - words[i].y;
                words[i].y = static_cast<float>(y);
                if (std::abs(shift) < kLeast * words[i].size) continue;
                ChangeLook(words[i], [&](BlockLook& look) { look.shift = RoundedSize(shift); });
            }
        }
    }

    // A foreign word in a Hebrew text has its comma at its other side, where the word before it stands.
    bool ReadsBothWays(const SheetWord& word) const {
        const std::vector<TextPlace>& places = flow_.places;
        return word.end <= places.size() &&
               std::any_of(places.begin() + word.start, places.begin() + word.end,
                           [&](const TextPlace& place) { return place.readsLeft != places[word.start].readsLeft; });
    }

    // Programs draw a blank for each place where a word could be divided, and the letters over it.
    void SetBlanks() {
        constexpr double kLeast = 0.1, kLeastDrawn = 0.04, kLeastInMark = 0.18, kNear = 0.3;
        constexpr double kTwoBlanks = 0.38, kManyBlanks = 0.6;
        const auto isLowered = [&](const SheetWord& word) { return LookAt(word.start).isLowered; };
        for (size_t i = 1; i < sheet_.words.size(); ++i) {
            const SheetWord& before = sheet_.words[i - 1];
            SheetWord& word = sheet_.words[i];
            if (!AreOnOneLine(word, before) || word.turn != TextTurn::None) continue;
            const double gap = std::max(word.left - before.right, before.left - word.right);
            // The letters of an index are upright and slanted ones in turn, with some room between them.
            const double least = word.size * (word.blanks == 0 && isLowered(before) && isLowered(word) ? kLeastInMark
                                              : word.followsBlank                                      ? kLeastDrawn
                                                                                                       : kLeast);
            word.followsBlank =
                gap > least || (word.followsBlank && gap < 0 && (ReadsBothWays(before) || ReadsBothWays(word)));
            // The mark of a footnote, and the rest of a stretched word. A mark that stands closer to the next word is
            // its own, as numbers of sentences are.
            const SheetWord* const next = i + 1 < sheet_.words.size() ? &sheet_.words[i + 1] : nullptr;
            const bool isOfNext =
                next && AreOnOneLine(*next, word) && std::max(next->left - word.right, word.left - next->right) < gap;
            const bool isMark = LookAt(word.start).isRaised && word.blanks == 0 && !isOfNext;
            const bool isStretched = sheet_.text[before.end - 1] == kNoLetter || sheet_.text[word.start] == kNoLetter;
            if ((isMark || isStretched) && gap < kNear * word.size) word.followsBlank = false;
            word.blankWidth = static_cast<float>(std::clamp<double>(word.blankWidth, 0, std::max(gap, 0.0)));
            if (word.blankWidth <= 0 || !word.followsBlank) word.blanks = 0;
            const std::u16string_view last = TextOfWord(sheet_, before);
            const double wide = word.size * (word.blanks == 2 && EndsSentence(last) ? kTwoBlanks : kManyBlanks);
            if (word.blanks > 1 && gap < wide) word.blanks = 1;
        }
    }

    // A blank looks like what stands around it, and is plain between a marked word and others.
    void StoreLooks() {
        std::vector<SheetWord> words = sheet_.words;
        words.insert(words.end(), sheet_.drawnWords.begin(), sheet_.drawnWords.end());
        std::ranges::stable_sort(words, {}, &SheetWord::start);
        for (size_t w = 1; w < words.size(); ++w) {
            const SheetWord &before = words[w - 1], &word = words[w];
            // Signs and pictures have their text behind all others.
            if (std::max(before.end, word.end) > flow_.text.size()) continue;
            if (before.end > word.start || before.end == before.start || word.end == word.start) continue;
            const uint32_t last = looks_[before.end - 1], next = looks_[word.start];
            const BlockLook& look = sheet_.looks[last];
            const bool isMarked = look.isUnderlined || look.isStruck || look.highlight >= 0 || !look.link.empty() ||
                                  look.linkedPage || look.isBold || look.isItalic;
            std::fill(looks_.begin() + before.end, looks_.begin() + word.start, last != next && isMarked ? next : last);
        }
        for (uint32_t i = 0; i < looks_.size(); ++i) {
            if (sheet_.lookStarts.empty() || sheet_.lookStarts.back().look != looks_[i])
                sheet_.lookStarts.push_back({i, looks_[i]});
        }
    }

    // Which part of a fraction each word is in, or 0: what stands above a bar is no exponent of the rest.
    std::vector<size_t> parts_;
};

}  // namespace

Matrix ShownToSheet(const PageGeometry& geometry, int32_t quarterTurn, bool isMirrored) {
    // Word processors take no larger paper. On pages as long as those of the web, text goes on below that.
    constexpr double kLong = 2.5;
    const bool isLong = geometry.Height() > kLong * geometry.Width();
    const double side = isLong ? geometry.Width() : std::max(geometry.Width(), geometry.Height());
    const double scale = std::min(1.0, kMostPaper / side);
    const double width = scale * geometry.Width(), height = scale * geometry.Height();
    const Matrix turns[] = {{}, {0, 1, -1, 0, height, 0}, {-1, 0, 0, -1, width, height}, {0, -1, 1, 0, 0, width}};
    const Matrix turn = Matrix::Scale(scale, scale) * turns[quarterTurn % 4];
    return isMirrored ? turn * Matrix{-1, 0, 0, 1, quarterTurn % 2 ? height : width, 0} : turn;
}

bool HasTextAslant(const Sheet& sheet, const Rect& box) {
    const auto isTurned = [](const SheetWord& word) { return word.turn != TextTurn::None; };
    return std::ranges::any_of(sheet.words, isTurned) || std::ranges::any_of(sheet.drawnWords, isTurned) ||
           std::ranges::any_of(sheet.grounds, [&](const SheetGround& ground) {
               return !ground.watermark.text.empty() && !ground.box.Intersected(box).IsEmpty();
           });
}

PageSheet MakeSheet(const PageText& page, const TextFlow& flow, const PageInk& ink, const PageGeometry& geometry,
                    std::span<const TextMark> marks, bool isTextAlone,
                    const std::function<VisibleContent()>& readVisible) {
    SheetDraft draft(page, flow, ink, isTextAlone, readVisible);
    return SheetMaker(draft).Make(geometry, marks);
}

}  // namespace tavro
