#include "engine/content/reading/blocks/paragraphs.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numeric>

#include "engine/content/reading/amounts.h"
#include "engine/content/reading/blocks/broken_words.h"
#include "engine/content/reading/blocks/first_indent.h"
#include "engine/content/reading/blocks/font_family.h"
#include "engine/content/reading/blocks/item_marks.h"
#include "engine/content/reading/blocks/line_blanks.h"
#include "engine/content/reading/blocks/open_sentences.h"
#include "engine/content/reading/blocks/sheet_tags.h"
#include "engine/content/reading/blocks/text_ends.h"
#include "engine/content/reading/characters.h"
#include "platform/base/median.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

using Align = ParagraphBlock::Align;

constexpr double kBlank = 0.25;  // as wide as most are, of the size of letters
constexpr double kSameEdge = 1.5;

// As a line to write on is, or one that dots fill.
bool IsFilled(std::u16string_view word) {
    constexpr std::u16string_view kFillers = u"_.\u2026";
    constexpr size_t kLeast = 4;
    const size_t last = word.find_last_of(kFillers);
    return last != word.npos && last + 2 >= word.size() && last + 1 >= kLeast &&
           std::ranges::all_of(word.substr(last + 1 - kLeast, kLeast),
                               [&](char16_t unit) { return kFillers.find(unit) != kFillers.npos; });
}
constexpr std::u16string_view kOpening = u"\"'([\u201C\u201E\u2018\u00AB";
bool BeginsSmall(std::u16string_view word) {
    const size_t first = word.find_first_not_of(kOpening);
    return first != word.npos && base::IsLowerCase(word[first]) && !IsIdeographic(word[first]);
}

// Statements of programs, settings and commands mostly end or begin with signs.
bool EndsStatement(std::u16string_view word) {
    constexpr std::u16string_view kEnds = u";{}>)";
    return kEnds.find(word.back()) != kEnds.npos;
}
bool BeginsStatement(std::u16string_view word) {
    constexpr std::u16string_view kStarts = u"<#$-/[{}.";
    return kStarts.find(word.front()) != kStarts.npos;
}

class ParagraphFinder {
  public:
    ParagraphFinder(const PageSheet& sheet, const std::vector<SheetLine>& lines, const TextColumn& column,
                    const LinePitches& pitches)
        : sheet_(sheet),
          lines_(lines),
          column_(column),
          pitches_(pitches),
          starts_(StartsOf(lines)),
          firstIndent_(lines, starts_, column.left, column.right),
          ends_(lines, starts_, column.right, firstIndent_),
          blanks_(sheet, lines, starts_) {}

    std::vector<PlacedParagraph> Find() {
        std::vector<PlacedParagraph> paragraphs;
        std::vector<bool> areCentered;
        for (size_t i = 0; i < lines_.size(); ++i) areCentered.push_back(IsCentered(i));
        marks_ = FindItemMarks(sheet_, lines_, starts_, areCentered, column_.right);
        for (size_t i = 0; i < lines_.size(); ++i) {
            const std::u16string_view first = TextOfWord(sheet_, lines_[i].words[0]);
            starts_[i].isMark = marks_[i].isThere || IsLabel(first) || MarkLengthOf(first) > 0;
            starts_[i].isSureMark = marks_[i].isThere && marks_[i].isSure;
            if (starts_[i].isMark) starts_[i].isSmallLetter = starts_[i].isIdeograph = false;
        }
        for (size_t i = 1; i < lines_.size(); ++i) {
            starts_[i].isSmallUsual = IsSmallUsual(i);
            starts_[i].isBoldAlone = IsBoldAlone(i);
        }
        double itemLeft = HUGE_VAL;
        for (size_t i = 0; i < lines_.size(); ++i) {
            if (marks_[i].isThere)
                itemLeft = marks_[i].textLeft;
            else if (std::abs(lines_[i].left - itemLeft) > kSameEdge)
                itemLeft = HUGE_VAL;
            areInItem_.push_back(itemLeft < HUGE_VAL);
        }
        for (size_t first = 0, end = 0; first < lines_.size(); first = end) {
            for (end = first + 1; end < lines_.size() && !Ends(first, end); ++end) {
            }
            paragraphs.push_back(Make(first, end));
        }
        return paragraphs;
    }

  private:
    const SheetWord& WordAt(const SheetLine& line, size_t i) const { return sheet_.words[line.words[i]]; }

    double BlankOf(const SheetLine& line) const {
        for (size_t i = 1; i < line.words.size(); ++i) {
            const SheetWord& word = WordAt(line, i);
            if (word.blanks == 1) return std::clamp<double>(word.blankWidth, 0.2 * line.size, 0.4 * line.size);
        }
        return kBlank * line.size;
    }

    bool IsOfFixedWidth(const SheetLine& line) const {
        return std::ranges::all_of(line.words,
                                   [&](uint32_t word) { return IsFixedWidth(LookOfWord(sheet_, word).font); });
    }

    std::vector<LineStart> StartsOf(const std::vector<SheetLine>& lines) const {
        std::vector<LineStart> starts;
        for (const SheetLine& line : lines) {
            const double behindLabel = TextBehindLabel(line);
            // What is typed as a whole may be a letter.
            const bool isOfProgram = (sheet_.hasOtherFonts || HasTypedGap(line)) && IsOfFixedWidth(line);
            starts.push_back({.left = behindLabel > 0 ? behindLabel : line.left,
                              .need = NeedOf(line),
                              .isSmallLetter = BeginsSmall(TextOfWord(sheet_, line.words[0])) &&
                                               !IsAddress(TextOfWord(sheet_, line.words[0])),
                              .isIdeograph = IsIdeographic(TextOfWord(sheet_, line.words[0])[0]),
                              .isBold = IsWholeBold(sheet_, line),
                              .isOfProgram = isOfProgram,
                              .isStatement = isOfProgram && BeginsStatement(TextOfWord(sheet_, line.words[0])),
                              .isLabelled = !isOfProgram && IsLabelled(line),
                              .size = line.size});
        }
        return starts;
    }
    // With one word or two in front of a colon
    bool IsLabelled(const SheetLine& line) const {
        constexpr size_t kMostWords = 2, kShortest = 3;
        const char16_t first = TextOfWord(sheet_, line.words[0])[0];
        if (kOpening.find(first) != kOpening.npos || base::IsLowerCase(first) || IsIdeographic(first)) return false;
        for (size_t i = 0; i < std::min(line.words.size(), kMostWords); ++i) {
            const std::u16string_view word = TextOfWord(sheet_, line.words[i]);
            if (word.size() >= kShortest && word.back() == u':') return true;
        }
        return false;
    }
    // Whether many lines around begin with small letters that stand behind lines with much room.
    bool IsSmallUsual(size_t i) const {
        constexpr size_t kNear = 30, kLeast = 2;
        constexpr double kMuch = 3;  // of the size of letters
        size_t begin = 0, small = 0;
        for (size_t k = i > kNear ? i - kNear : 1; k < std::min(i + kNear + 1, lines_.size()); ++k) {
            const TextEnd& text = ends_.Of(k - 1);
            const double room = std::min(text.right, text.farthest) - lines_[k - 1].right;
            if (k == i || starts_[k].isIdeograph || room - starts_[k].need < kMuch * lines_[k].size) continue;
            ++begin;
            small += starts_[k].isSmallLetter;
        }
        return begin >= kLeast && 5 * small >= 2 * begin;
    }
    // A passage in bold letters would hardly begin and end with a line that it doesn't fill. The last words of a
    // sentence may.
    bool IsBoldAlone(size_t i) const {
        const SheetLine& line = lines_[i];
        if (!starts_[i].isBold || LookOfWord(sheet_, lines_[i - 1].words.back()).isBold) return false;
        const std::u16string_view last = TextOfWord(sheet_, line.words.back());
        if ((EndsSentence(last) && !last.ends_with(u':')) || IsAddress(last)) return false;
        const double need = i + 1 < lines_.size() ? starts_[i + 1].need : 0;
        return ends_.Of(i).right - line.right > need + line.size;
    }
    // How much room a line needs for what the next one begins with.
    double NeedOf(const SheetLine& next) const {
        const SheetWord& word = WordAt(next, 0);
        const std::u16string_view text = TextOfWord(sheet_, next.words[0]);
        if (std::ranges::any_of(text.substr(0, 2), IsIdeographic)) return 2.2 * next.size;
        // Between numbers and ideographs there is a gap, but no blank.
        const bool isAmongIdeographs = next.words.size() > 1 && IsIdeographic(TextOfWord(sheet_, next.words[1])[0]);
        if (isAmongIdeographs) return word.right - word.left + 2.2 * next.size;
        // A line may end behind a hyphen, but not within an address or a path.
        const size_t hyphen = text.find(u'/') == text.npos ? text.find(u'-') : text.npos;
        const bool isCompound = hyphen != text.npos && hyphen > 0 && hyphen + 1 < text.size() &&
                                base::IsLetter(text[hyphen - 1]) && base::IsLetter(text[hyphen + 1]);
        if (isCompound) {
            const double part = static_cast<double>(hyphen + 1) / static_cast<double>(text.size());
            return part * (word.right - word.left) + BlankOf(next);
        }
        double right = word.right;
        // Words that touch are one, but for the dots of a list of contents.
        const Leader leader = LeaderOf(sheet_, next);
        const size_t end = leader.IsEmpty() ? next.words.size() : leader.first;
        for (size_t i = 1; i < end && !WordAt(next, i).followsBlank; ++i) {
            if (std::ranges::count(next.tabs, i)) break;
            right = WordAt(next, i).right;
        }
        return right - next.shift - next.left + BlankOf(next);
    }

    bool IsCentered(size_t i) const {
        const SheetLine& line = lines_[i];
        const double left = line.left - column_.left, right = column_.right - line.right;
        if (left < 1.5 * line.size || std::abs(left - right) > 3 || firstIndent_.Has(line)) return false;
        // Of several lines that begin at one place, one may end where it would if it were centred.
        constexpr size_t kNear = 6;
        for (size_t k = i > kNear ? i - kNear : 0; k < std::min(i + kNear, lines_.size()); ++k) {
            if (std::abs(lines_[k].left - line.left) < 0.3 && std::abs(lines_[k].right - line.right) > kSameEdge)
                return false;
        }
        return true;
    }
    // The longest line of a title page may fill its column.
    bool IsAsWideAsAmongCentered(size_t i) const {
        constexpr double kSame = 3;
        const SheetLine& line = lines_[i];
        return std::abs(line.left - column_.left) < 1.5 * line.size &&
               std::abs(line.left - column_.left - column_.right + line.right) < kSame && line.tabs.empty() &&
               (i == 0 || IsCentered(i - 1)) && i + 1 < lines_.size() && IsCentered(i + 1);
    }
    // Lines with one middle and different ends. One of them may be as wide as the column.
    bool AreCentered(size_t i, size_t k) const {
        const SheetLine &one = lines_[i], &other = lines_[k];
        if (areInItem_[i] || areInItem_[k] || firstIndent_.Has(one) || firstIndent_.Has(other)) return false;
        const double middle = one.left + one.right;
        // An indented line may be short by as much at its end. Then the text goes on at the column's side.
        const size_t end = std::min(std::max(i, k) + 4, lines_.size());
        for (size_t next = std::max(i, k) + 1; next < end; ++next) {
            const SheetLine &last = lines_[next - 1], &line = lines_[next];
            const bool goesOn =
                line.y - last.y < 1.3 * pitches_.Of(last.size) && std::abs(line.left - last.left) < kSameEdge;
            if (!goesOn) break;
            if (std::abs(line.left + line.right - middle) > 1.6) return false;
        }
        return std::abs(middle - other.left - other.right) < 1.6 && std::abs(one.left - other.left) > 0.4 * one.size &&
               std::abs(middle - column_.left - column_.right) < 0.1 * (column_.right - column_.left);
    }
    bool IsInMiddle(const SheetLine& line) const {
        const double left = line.left - column_.left, right = column_.right - line.right;
        return left > 0.3 * line.size && std::abs(left - right) < 3;
    }
    // As a date or a number does above a letter. No paragraph has such an indent.
    bool IsAtEnd(const SheetLine& line) const {
        constexpr double kNear = 2;  // the widest line of a column may reach out of it
        return line.left - column_.left > 0.4 * (column_.right - column_.left) &&
               std::abs(column_.right - line.right) < kNear;
    }

    // Of two justified lines the last one would hardly ever end just there: they are set to the right, unless the first
    // is only indented.
    bool AreTwoAtEnd(size_t first, size_t end) const {
        if (end - first != 2) return false;
        const SheetLine &line = lines_[first], &next = lines_[first + 1];
        if (std::abs(line.right - next.right) > 0.7) return false;
        if (next.left > line.left + kSameEdge && EndAllAt(line.right)) return true;
        const double far = 0.15 * (column_.right - column_.left);
        return std::abs(column_.right - line.right) < 2 && std::abs(line.left - next.left) > far &&
               line.left - column_.left > far;
    }

    // As the labels do beside a text, wherever that begins. Those of contents are led there by dots.
    bool EndAllAt(double right) const {
        constexpr size_t kLeast = 5;
        return lines_.size() >= kLeast && std::ranges::all_of(lines_, [&](const SheetLine& line) {
                   return std::abs(line.right - right) < 0.7 && line.tabs.empty() && !HasLeader(line);
               });
    }

    // Lines that end at the side and begin in quite different places.
    bool AreAtEnd(const SheetLine& line, const SheetLine& next) const {
        const double far = 4 * line.size;
        return std::abs(line.left - next.left) > far && std::min(line.left, next.left) - column_.left > far &&
               std::max(std::abs(column_.right - line.right), std::abs(column_.right - next.right)) < kSameEdge;
    }

    // Which is as far from both sides. Of two lines the first one is full then.
    bool IsInQuotation(size_t i) const {
        const SheetLine& line = lines_[i];
        const double left = line.left - column_.left, right = column_.right - line.right;
        return left > line.size && std::abs(left - right) < kSameEdge && !firstIndent_.Has(line) &&
               i + 1 < lines_.size() && std::abs(lines_[i + 1].left - line.left) < 0.3 &&
               lines_[i + 1].right < line.right + 0.3 && starts_[i + 1].isSmallLetter;
    }

    char16_t BreakBehind(size_t i) const {
        return i + 1 < lines_.size() ? BreakBetween(sheet_, lines_[i], lines_[i + 1], column_) : u'\0';
    }

    LineEnd EndOf(size_t i) const {
        const SheetLine& line = lines_[i];
        const TextEnd& text = ends_.Of(i);
        LineEnd end;
        end.size = line.size;
        end.isBold = starts_[i].isBold;
        const std::u16string_view last = TextOfWord(sheet_, line.words.back());
        end.isSentenceEnd = EndsSentence(last) && !BreakBehind(i);
        end.isFilled =
            IsFilled(last) || HasLeader(line) || EndsApart(i) || LineToWriteOn(line, line.right, HUGE_VAL) > 0;
        if (IsWordDivided(sheet_, line, i + 1 < lines_.size() ? &lines_[i + 1] : nullptr)) return end;
        end.room = IsInQuotation(i) ? 0 : text.right - line.right;
        end.roomAmongLines = text.farthest - line.right;
        end.isOfProgram = starts_[i].isOfProgram;
        end.isStatement = end.isOfProgram && EndsStatement(last);
        end.isOpen = !end.isOfProgram && IsSentenceOpen(sheet_, line);
        end.isWrapped = blanks_.IsWrapped(i);
        // Where the look changes, the blank may be the first of the next line's.
        const bool isSameLook = i + 1 == lines_.size() ||
                                LookOfWord(sheet_, line.words.back()) == LookOfWord(sheet_, lines_[i + 1].words[0]);
        end.isEnded =
            isSameLook && !IsInMiddle(line) && !BreakBehind(i) && blanks_.IsEnded(i, end.room, column_.isSure);
        end.isShort = text.isEven && end.roomAmongLines > 1;
        end.isAmongShort = text.areShort;
        if (i + 1 == lines_.size()) return end;
        // Lines that don't begin at the side have their room there, too.
        const SheetLine& next = lines_[i + 1];
        end.isAboveAddress = next.words.size() == 1 && IsAddress(TextOfWord(sheet_, next.words[0])) && !end.isWrapped;
        const bool isAtEnd = (IsAtEnd(line) && std::abs(line.left - next.left) > kSameEdge) || AreAtEnd(line, next);
        if (isAtEnd || AreCentered(i, i + 1)) {
            end.room = column_.right - column_.left - line.Width();
            end.roomAmongLines = std::max(next.Width() - line.Width(), 0.0);
            end.isShort = end.isEnded = false;
        }
        return end;
    }

    bool Has(const SheetLine& line, bool BlockLook::*look) const {
        return std::ranges::any_of(line.words,
                                   [&](uint32_t word) { return LookAt(sheet_, sheet_.words[word].end - 1).*look; });
    }

    LinePlace PlaceOf(size_t first, size_t i) const {
        const SheetLine &line = lines_[i], &before = lines_[i - 1];
        const double larger = std::max(line.size, before.size), pitch = line.y - before.y;
        LinePlace place;
        const int32_t tag = BlockOf(WordAt(line, 0));
        place.isTaggedAsOne = tag && tag == BlockOf(sheet_.words[before.words.back()]);
        // Raised and lowered letters make room for themselves, and so do those of higher fonts, and pictures.
        constexpr double kUsual = 0.1, kShifted = 0.17;  // of the size of letters
        const bool isShifted = Has(before, &BlockLook::isLowered) || Has(line, &BlockLook::isRaised);
        const double spare = (isShifted ? kShifted : kUsual) * larger;
        const double asked =
            BoxOfLine(sheet_, before).below + std::max(BoxOfLine(sheet_, line).above, line.y - line.pictureTop);
        const double usual = std::max({pitches_.Of(before.size), PitchAround(i), asked}) + std::max(spare, 0.7);
        place.isFarther = pitch > usual;
        place.isApart = pitch > 2 * usual;
        const auto ends = [&](size_t k, char16_t sign) {
            return TextOfWord(sheet_, lines_[k].words.back()).ends_with(sign);
        };
        place.isInEnumeration = first > 0 && ends(i - 1, u';') && (ends(first - 1, u';') || ends(first - 1, u':'));
        place.areLabelled = starts_[i - 1].isLabelled && starts_[i].isLabelled;
        place.beginsAlike = (starts_[i].isOfProgram || starts_[i].isSmallLetter) && BeginAlike(before, line);
        const size_t count = i - first;
        if (count > 1) {
            constexpr double kSame = 0.3;
            const double own = (before.y - lines_[first].y) / static_cast<double>(count - 1);
            place.isAsFar = std::abs(pitch - own) < kSame;
        }
        const bool goesOn = ends_.Of(i - 1).right - before.right < starts_[i].need &&
                            !EndsSentence(TextOfWord(sheet_, before.words.back()));
        place.isAtFirstIndent = firstIndent_.Has(line) && !areInItem_[i] && !(firstIndent_.Has(before) && goesOn);
        place.isBelowIndented = firstIndent_.IsSide(line);
        place.hasBothSizes = HasWordOfSize(before, line.size) || HasWordOfSize(line, before.size);
        place.haveBothTabs = !line.tabs.empty() && !before.tabs.empty();
        constexpr double kMuch = 3;  // of the size of letters
        place.hasRoomInColumn = column_.right - before.right > kMuch * before.size;
        if (AreCentered(i, i - 1) || (IsAtEnd(line) && IsAtEnd(before))) return place;
        // The text of an item, or behind a tab, may go on below its beginning or below the number.
        const auto startsAtTab = [&](size_t tab) {
            return std::abs(WordAt(before, tab).left - before.shift - line.left) < kSameEdge;
        };
        const bool isBelowMark = marks_[first].isThere && std::abs(line.left - before.left) < kSameEdge;
        if (count == 1 && (isBelowMark || std::ranges::any_of(before.tabs, startsAtTab))) return place;
        const double base = count > 1               ? lines_[first + 1].left
                            : marks_[first].isThere ? marks_[first].textLeft
                                                    : before.left;
        const double indent = line.left - base, least = 0.7 * larger;
        // The first line may begin before all others of its paragraph, so that the next ones stay where this one is.
        const bool goesBack = i + 1 < lines_.size() && lines_[i + 1].left < line.left - least;
        constexpr double kWidestIndent = 4;  // of the size of letters
        place.isHanging = indent > least && indent < kWidestIndent * larger && count == 1 && !goesBack;
        place.isIndented = indent > least && !place.isHanging;
        place.isBehindIndent =
            indent < -least && count == 1 && !marks_[first].isThere && indent > -kWidestIndent * larger;
        place.isOutdented = indent < -least && !place.isBehindIndent;
        return place;
    }

    bool HasWordOfSize(const SheetLine& line, double size) const {
        return std::ranges::any_of(
            line.words, [&](uint32_t word) { return std::abs(sheet_.words[word].size - size) < 0.05 * size; });
    }
    bool BeginAlike(const SheetLine& one, const SheetLine& other) const {
        constexpr size_t kLeast = 3;
        const std::u16string a = TextOfLine(sheet_, one), b = TextOfLine(sheet_, other);
        return a.size() >= kLeast && a.substr(0, kLeast) == b.substr(0, kLeast);
    }

    // How far the closest of the lines around are apart: those of the same size that belong to one paragraph, if any
    // do.
    double PitchAround(size_t i) const {
        constexpr size_t kNear = 3;
        constexpr double kFarthest = 3;  // of the size of letters
        double least = HUGE_VAL;
        const auto isAlike = [&](size_t k) { return std::abs(lines_[k].size - lines_[i].size) < 0.5; };
        for (size_t k = i > kNear ? i - kNear : 1; k < std::min(i + kNear + 1, lines_.size()); ++k) {
            const double pitch = lines_[k].y - lines_[k - 1].y;
            if (isAlike(k) && isAlike(k - 1)) least = std::min(least, pitch);
        }
        return least < kFarthest * lines_[i].size ? least : 0;
    }

    // Whether the paragraph that begins with the line `first` has ended before this one.
    bool Ends(size_t first, size_t i) const {
        const SheetLine &line = lines_[i], &before = lines_[i - 1];
        if (WordAt(line, 0).isInitial || AreTaggedApart(before, line) || line.y < before.y) return true;
        if (IsFormulaAlone(line, before) || IsFormulaAlone(before, line)) return true;
        if (AreRows(before, line) || (IsSum(before) && IsSum(line))) return true;
        // Entries of a list of contents, which may take two lines
        if (HasMoreNumbers(i - 1)) return false;
        if (IsEntry(i - 1) || EndsApart(i - 1) || (i > 1 && HasMoreNumbers(i - 2))) return true;
        if (const Leader leader = LeaderOf(sheet_, line); !leader.IsEmpty() && leader.first == 0) return false;
        if (HasLeader(line)) return i < 2 || !IsEntry(i - 2) || !IsLongEntry(i - 1);
        return EndsParagraph(EndOf(i - 1), starts_[i], PlaceOf(first, i));
    }

    // Of a list of contents. A title that leaves no room for dots has its number where its neighbours have theirs.
    bool IsEntry(size_t i) const {
        const SheetLine& line = lines_[i];
        const bool isNumber = line.words.size() == 1 && base::IsDigit(TextOfWord(sheet_, line.words[0])[0]);
        return HasLeader(line) ||
               (!isNumber && base::IsDigit(TextOfWord(sheet_, line.words.back()).back()) && EndsAsEntries(i));
    }
    bool EndsAsEntries(size_t i) const {
        constexpr size_t kNear = 6;
        for (size_t k = i > kNear ? i - kNear : 0; k < std::min(i + kNear + 1, lines_.size()); ++k) {
            if (std::abs(lines_[k].right - lines_[i].right) < kSameEdge && HasLeader(lines_[k])) return true;
        }
        return false;
    }
    // As an entry of an index does that has many pages, or a long name.
    bool HasMoreNumbers(size_t i) const {
        const auto isNumber = [&](uint32_t word) { return base::IsDigit(TextOfWord(sheet_, word)[0]); };
        const char16_t last = TextOfWord(sheet_, lines_[i].words.back()).back();
        return (last == u',' || last == u'.') && i + 1 < lines_.size() &&
               std::ranges::all_of(lines_[i + 1].words, isNumber) && EndsAsEntries(i);
    }
    // So that its dots and its number stand in the next line.
    bool IsLongEntry(size_t i) const {
        constexpr double kMargin = 8;  // of the size of letters: most leave room above the numbers
        const LineStart& next = starts_[i + 1];
        if (IsFilled(TextOfWord(sheet_, lines_[i].words.back()))) return false;
        return column_.right - lines_[i].right < next.need + kMargin * next.size && starts_[i].isBold == next.isBold;
    }

    // With its number, further in than its neighbour.
    bool IsFormulaAlone(const SheetLine& line, const SheetLine& neighbour) const {
        constexpr size_t kShortestWord = 3;
        const auto isFormula = [&](uint32_t word) {
            const int32_t picture = sheet_.words[word].picture;
            return picture >= 0 && sheet_.pictures[static_cast<size_t>(picture)].formula;
        };
        const auto isText = [&](uint32_t word) {
            const std::u16string_view text = TextOfWord(sheet_, word);
            return !isFormula(word) && text.size() >= kShortestWord && base::IsLetter(text[0]);
        };
        return line.left > neighbour.left + line.size && std::ranges::any_of(line.words, isFormula) &&
               std::ranges::none_of(line.words, isText);
    }

    bool HasTypedGap(const SheetLine& line) const {
        return std::ranges::any_of(line.tabs, [&](size_t tab) { return AreBlanksTyped(sheet_, line.words[tab]); });
    }
    // With three parts far apart, as the addresses in a letter's foot, or with parts that blanks put below each other
    bool AreRows(const SheetLine& before, const SheetLine& line) const {
        constexpr double kFar = 3;  // of the size of letters
        if (HasTypedGap(before) && HasTypedGap(line)) return true;
        const auto isRow = [&](const SheetLine& one) {
            return std::ranges::count_if(one.tabs, [&](size_t tab) {
                       return WordAt(one, tab).left - WordAt(one, tab - 1).right > kFar * one.size;
                   }) > 1;
        };
        return isRow(before) && isRow(line);
    }

    // One number without cents may take two lines of a narrow cell.
    bool IsSum(const SheetLine& line) const {
        return IsAmount(TextOfLine(sheet_, line)) &&
               std::ranges::any_of(line.words, [&](uint32_t word) { return HasCents(TextOfWord(sheet_, word)); });
    }

    bool AreTaggedApart(const SheetLine& before, const SheetLine& line) const {
        const int32_t last = BlockOf(sheet_.words[before.words.back()]), next = BlockOf(WordAt(line, 0));
        return last && next && last != next;
    }

    // With a part that stands at the side by itself, as the numbers in a list of contents without dots, or the date
    // behind a title.
    bool EndsApart(size_t i) const {
        const SheetLine& line = lines_[i];
        constexpr double kFar = 2.5, kNear = 0.5, kWider = 3;  // of the size of letters; of the other gaps
        if (line.tabs.empty()) return false;
        const auto gapBefore = [&](size_t word) { return WordAt(line, word).left - WordAt(line, word - 1).right; };
        const size_t last = line.words.size() - 1, tab = line.tabs.back();
        if (gapBefore(tab) <= kFar * line.size) return false;
        // Rows have their parts below one another.
        constexpr double kSamePlace = 1;
        const auto isBelow = [&](size_t word) {
            return std::abs(WordAt(lines_[i + 1], word).left - WordAt(line, tab).left) < kSamePlace;
        };
        const bool isFull = std::abs(ends_.Of(i).right - line.right) < kNear * line.size;
        const bool isLong = 2 * (line.right - WordAt(line, tab).left) > column_.right - column_.left;
        if (i + 1 < lines_.size() && std::ranges::any_of(lines_[i + 1].tabs, isBelow))
            return !isFull || !isLong || !starts_[i + 1].isSmallLetter;
        const std::u16string_view end = TextOfWord(sheet_, line.words[last]);
        if (tab == last && std::ranges::all_of(end, base::IsDigit)) return true;
        for (size_t word = 1; word <= last; ++word) {
            if (word != tab && kWider * gapBefore(word) > gapBefore(tab)) return false;
        }
        // Few words may fill a justified line, and its sentence goes on.
        const bool isNumber = tab == last && end.size() > 2 && base::IsDigit(end[1]) &&
                              !base::IsLetterOrDigit(end.front()) && !base::IsLetterOrDigit(end.back());
        const bool goesOn =
            i + 1 < lines_.size() && (starts_[i + 1].isSmallLetter ||
                                      !base::IsLetterOrDigit(TextOfWord(sheet_, lines_[i + 1].words[0]).front()));
        if (goesOn && !isNumber) return false;
        return std::abs(ends_.Of(i).right - line.right) < kNear * line.size &&
               2 * (line.right - WordAt(line, tab).left) < column_.right - column_.left;
    }

    bool HasLeader(const SheetLine& line) const { return !LeaderOf(sheet_, line).IsEmpty(); }
    // Chapters have no dots in front of their numbers, and their sections do.
    bool EndsAsContents(const SheetLine& line) const {
        return std::ranges::any_of(lines_, [&](const SheetLine& other) {
            return std::abs(other.right - line.right) < kSameEdge && HasLeader(other);
        });
    }

    // Forms have such lines between words and behind them. Where one ends that is drawn below the room between these
    // places; 0 without one. The lower side of a cell is none.
    double LineToWriteOn(const SheetLine& line, double from, double to) const {
        constexpr double kLeast = 12, kTouch = 3, kHighest = -0.1, kLowest = 0.35;  // the last of the size of letters
        constexpr size_t kMostRules = 2000;
        if (to - from < kLeast || sheet_.rules.size() > kMostRules) return 0;
        const auto isCorner = [&](const Rect& rule) {
            return std::ranges::any_of(sheet_.rules, [&](const Rect& other) {
                return other.Height() > other.Width() && other.y0 < rule.y1 + 1 && other.y1 > rule.y0 - 1 &&
                       (std::abs(other.x0 - rule.x0) < kTouch || std::abs(other.x1 - rule.x1) < kTouch);
            });
        };
        // Below blanks and tabs it is drawn in pieces.
        const auto wholeOf = [&](Rect rule) {
            constexpr double kSame = 1;
            for (bool isWhole = false; !isWhole;) {
                isWhole = true;
                for (const Rect& next : sheet_.rules) {
                    if (next.Height() > 2 || std::abs(next.y0 - rule.y0) > kSame || next.x0 > rule.x1 + kSame ||
                        next.x0 < rule.x0 || next.x1 <= rule.x1)
                        continue;
                    rule.x1 = next.x1;
                    isWhole = false;
                }
            }
            return rule;
        };
        for (const Rect& piece : sheet_.rules) {
            const double below = (piece.y0 + piece.y1) / 2 - line.y;
            if (piece.Height() > 2 || below < kHighest * line.size || below > kLowest * line.size ||
                piece.x0 < line.left + line.size || piece.x0 > from + 2 * line.size)
                continue;
            const Rect rule = wholeOf(piece);
            if (rule.Width() >= kLeast && rule.x1 >= from + kLeast &&
                rule.x1 <= std::min(to, column_.right + line.shift) + kTouch && !isCorner(rule))
                return std::min(rule.x1, column_.right + line.shift);
        }
        return 0;
    }

    PlacedParagraph Make(size_t first, size_t end) const {
        PlacedParagraph made;
        ParagraphBlock& block = made.block;
        const SheetLine &line = lines_[first], &last = lines_[end - 1];
        const ItemMark& mark = marks_[first];
        made.top = line.y;
        made.bottom = last.y;
        made.lines = end - first;
        made.size = line.size;
        made.end = EndOf(end - 1);
        made.start = starts_[first];
        const SheetWord& word = WordAt(line, line.words.size() - 1);
        made.firstTag = BlockOf(word);
        made.lastTag = BlockOf(sheet_.words[last.words.back()]);
        if (word.tag) {
            block.tagHeading = word.tag->heading;
            block.tagLevel = word.tag->listLevel;
        }
        block.readsLeft = sheet_.isMirrored;
        SetPitch(first, end, made);
        SetLayout(first, end, made);
        PieceWriter writer(sheet_, block.pieces);
        if (end == first + 1) writer.KeepBlanks();
        if (mark.isThere) {
            block.kind = ParagraphBlock::Kind::Item;
            block.mark = TextOfWord(sheet_, line.words[0]);
            AddLine(WithoutMark(line), block, writer, end == first + 1);
        } else {
            AddLine(line, block, writer, end == first + 1);
        }
        for (size_t i = first + 1; i < end; ++i) {
            if (const char16_t sign = BreakBehind(i - 1)) writer.AddText(sign);
            AddLine(lines_[i], block, writer, i + 1 == end);
        }
        return made;
    }

    static SheetLine WithoutMark(const SheetLine& line) {
        SheetLine text = line;
        text.words.erase(text.words.begin());
        std::erase(text.tabs, 1u);
        for (size_t& tab : text.tabs) --tab;
        return text;
    }

    // Whether lines stand closer than their letters ask for, and all as close.
    bool AreTight(size_t first, size_t end) const {
        constexpr double kHair = 0.25, kSame = 0.06;  // of the distance
        double least = HUGE_VAL, most = 0, missing = 0, below = BoxOfLine(sheet_, lines_[first]).below;
        for (size_t i = first + 1; i < end; ++i) {
            const double pitch = lines_[i].y - lines_[i - 1].y;
            const LineBox box = BoxOfLine(sheet_, lines_[i]);
            least = std::min(least, pitch);
            most = std::max(most, pitch);
            missing = std::max(missing, below + box.above - pitch);
            below = box.below;
        }
        return missing > kHair && most - least < kSame * most && least > kClosestLines * lines_[first].size;
    }

    void SetPitch(size_t first, size_t end, PlacedParagraph& made) const {
        ParagraphBlock& block = made.block;
        made.first = BoxOfLine(sheet_, lines_[first]);
        made.last = BoxOfLine(sheet_, lines_[end - 1]);
        made.tightest = std::min(made.first.Height(), made.last.Height());
        block.pitch =
            end - first > 1 ? PitchWithin(first, end) : pitches_.OfLine(lines_[first].size, made.first.Height());
        const bool hasPictures =
            std::any_of(lines_.begin() + static_cast<ptrdiff_t>(first), lines_.begin() + static_cast<ptrdiff_t>(end),
                        [](const SheetLine& line) { return line.pictureTop < line.y; });
        block.isPitchExact = !hasPictures && AreTight(first, end);
        if (block.isPitchExact) {
            made.first = made.last = BoxOfTightLine(block.pitch);
            return;
        }
        made.first.SetHeight(std::max(made.first.Height(), block.pitch));
        made.first.above = std::max(made.first.above, lines_[first].y - lines_[first].pictureTop);
        for (const uint32_t word : lines_[end - 1].words) {
            if (const int32_t picture = sheet_.words[word].picture; picture >= 0) {
                const double bottom = sheet_.pictures[static_cast<size_t>(picture)].box.y1;
                made.last.below = std::max(made.last.below, bottom - lines_[end - 1].y);
            }
        }
    }

    // What is higher than the other lines, as one with a large letter or a picture, is so by itself.
    double PitchWithin(size_t first, size_t end) const {
        constexpr double kSame = 0.5;
        std::vector<double> pitches;
        for (size_t i = first + 1; i < end; ++i) {
            const bool isPicture = lines_[i].pictureTop < lines_[i].y - 1.2 * lines_[i].size;
            if (!isPicture) pitches.push_back(lines_[i].y - lines_[i - 1].y);
        }
        if (pitches.empty()) return pitches_.Of(lines_[first].size);
        std::ranges::sort(pitches);
        const double usual = pitches[(pitches.size() - 1) / 2];
        std::erase_if(pitches, [&](double pitch) { return std::abs(pitch - usual) > kSame; });
        return std::accumulate(pitches.begin(), pitches.end(), 0.0) / static_cast<double>(pitches.size());
    }

    void AddTabStops(const SheetLine& line, ParagraphBlock& block, const PieceWriter& writer) const {
        for (const size_t tab : line.tabs) {
            if (writer.KeepsBlanks(line, tab)) continue;
            const SheetWord& word = WordAt(line, tab);
            // A long title that fills its line only begins there.
            const bool isRight = tab == line.tabs.back() &&
                                 2 * (line.right - word.left) < column_.right - column_.left &&
                                 (std::abs(column_.right - line.right) < kSameEdge || EndsAsContents(line));
            const double position = isRight ? StopAtEnd(line) : word.left - line.shift - column_.left;
            const auto isThere = [&](const TabStop& stop) { return std::abs(stop.position - position) < kSameEdge; };
            const bool hasLine = LineToWriteOn(line, WordAt(line, tab - 1).right, word.left) > 0;
            if (std::ranges::none_of(block.tabs, isThere)) block.tabs.push_back({position, isRight, false, hasLine});
        }
    }

    void AddLineToWriteOn(const SheetLine& line, ParagraphBlock& block, PieceWriter& writer) const {
        const double end = LineToWriteOn(line, line.right, HUGE_VAL);
        if (end == 0) return;
        writer.AddText(u'\t');
        block.tabs.push_back({.position = end - line.shift - column_.left, .hasLine = true});
    }

    // Rows of dots lead to a number at the end of the line.
    void AddLine(const SheetLine& line, ParagraphBlock& block, PieceWriter& writer, bool isLast) const {
        if (!HasLeader(line)) {
            if (block.align == Align::Justify && !isLast && !line.tabs.empty()) {
                // Few words that fill the line; but the text of a paragraph that hangs begins at a tab stop.
                SheetLine text = line;
                std::erase_if(text.tabs, [&](size_t tab) {
                    return block.indent >= 0 ||
                           std::abs(WordAt(line, tab).left - line.shift - column_.left - block.start) > kSameEdge;
                });
                return writer.AddLine(text);
            }
            AddTabStops(line, block, writer);
            writer.AddLine(line);
            AddLineToWriteOn(line, block, writer);
            std::ranges::sort(block.tabs, {}, &TabStop::position);
            return;
        }
        const Leader leader = LeaderOf(sheet_, line);
        SheetLine text = line, number = line;
        text.words.resize(leader.first);
        number.words.erase(number.words.begin(), number.words.begin() + static_cast<ptrdiff_t>(leader.end));
        std::erase_if(text.tabs, [&](size_t tab) { return tab >= leader.first; });
        number.tabs.clear();
        for (const size_t tab : text.tabs) {
            const double position = WordAt(line, tab).left - line.shift - column_.left;
            const auto isThere = [&](const TabStop& stop) { return std::abs(stop.position - position) < kSameEdge; };
            if (std::ranges::none_of(block.tabs, isThere)) block.tabs.push_back({position});
        }
        if (!text.words.empty()) writer.AddLine(text);
        writer.AddText(u'\t');
        for (size_t i = 0; i < number.words.size(); ++i) writer.AddWord(number.words[i], i > 0);
        if (block.tabs.empty() || !block.tabs.back().hasDots) block.tabs.push_back({StopAtEnd(line), true, true});
    }

    // Where the number at its end is set to. What reached out of the column by a hair would go over into the next line.
    double StopAtEnd(const SheetLine& line) const {
        const bool isAtEnd = std::abs(column_.right - line.right) < kSameEdge;
        return (isAtEnd ? std::min(line.right, column_.right) : line.right) - column_.left;
    }

    // Where the text begins whose number or the like has a tab behind it; 0 without one.
    double TextBehindLabel(const SheetLine& line) const {
        if (line.tabs.size() != 1 || line.tabs[0] > 2) return 0;
        std::u16string label(TextOfWord(sheet_, line.words[0]));
        if (line.tabs[0] == 2) label.append(u" ").append(TextOfWord(sheet_, line.words[1]));
        return IsLabel(label) ? WordAt(line, line.tabs[0]).left - line.shift : 0;
    }

    void SetLayout(size_t first, size_t end, PlacedParagraph& made) const {
        ParagraphBlock& block = made.block;
        const SheetLine& line = lines_[first];
        const ItemMark& mark = marks_[first];
        double left = HUGE_VAL, right = -HUGE_VAL, body = HUGE_VAL;
        size_t atRight = 0, centered = 0, atLeft = 0;
        for (size_t i = first; i < end; ++i) {
            const SheetLine& one = lines_[i];
            left = std::min(left, one.left);
            right = std::max(right, one.right);
            if (i > first) body = std::min(body, one.left);
            centered += IsCentered(i) || (i > first && AreCentered(i, i - 1)) || (i + 1 < end && AreCentered(i, i + 1));
        }
        const size_t count = end - first;
        for (size_t i = first; i < end; ++i) {
            atRight += std::abs(lines_[i].right - right) < 0.7;
            atLeft += std::abs(lines_[i].left - (i > first ? body : lines_[i].left)) < kSameEdge;
        }
        if (mark.isThere) {
            // Some people type the number, and the text goes on below it.
            const bool goesOnBelowMark = count > 1 && body < std::max(line.left, mark.textLeft - 0.7 * line.size);
            block.start = (goesOnBelowMark ? body : mark.textLeft) - column_.left;
            block.indent = line.left - column_.left - block.start;
            if (goesOnBelowMark) block.tabs.push_back({mark.textLeft - column_.left});
        } else if (centered == count || (count == 1 && IsAsWideAsAmongCentered(first))) {
            block.align = Align::Center;
            return;
        } else if (((IsAtEnd(line) && (count == 1 || (atRight == count && atLeft < count))) ||
                    AreTwoAtEnd(first, end) ||
                    (count == 1 && line.left > column_.left + kSameEdge && EndAllAt(line.right))) &&
                   !line.tabs.size()) {
            block.align = Align::End;
            if (column_.right - right > 2) block.end = column_.right - right;
            return;
        } else if (const double text = count == 1 ? TextBehindLabel(line) : 0; text > 0) {
            // As it is among its neighbours, which have more lines
            block.start = text - column_.left;
            block.indent = line.left - text;
        } else {
            const double base = count > 1 ? body : firstIndent_.Has(line) ? firstIndent_.Side() : line.left;
            block.start = base - column_.left;
            block.indent = line.left - base;
            made.isIndented = block.indent > 0.5 * line.size || (count == 1 && block.start > 0.5 * line.size);
        }
        constexpr double kNarrower = 3;
        // The last line of a justified paragraph ends where it likes.
        const bool hasLeader =
            std::any_of(lines_.begin() + static_cast<ptrdiff_t>(first), lines_.begin() + static_cast<ptrdiff_t>(end),
                        [&](const SheetLine& one) { return HasLeader(one); });
        const bool isEven = count > 1 && atRight + 1 >= count && !hasLeader;
        if (isEven && AreStretched(first, end, right)) {
            block.align = Align::Justify;
            if (column_.right - right > 1.2 * line.size && count > 2) block.end = column_.right - right;
        } else if (const double textEnd = ends_.Of(first).right; (count > 2 || (count > 1 && line.isBesideText)) &&
                                                                 textEnd < column_.right - kNarrower * line.size &&
                                                                 right < textEnd + kSameEdge) {
            block.end = column_.right - textEnd;
        } else {
            block.end = EndOfWrapping(first, end, right);
        }
        // What stands at tab stops may reach out of the column, as the foot of a letter does.
        const bool hasTabs =
            std::any_of(lines_.begin() + static_cast<ptrdiff_t>(first), lines_.begin() + static_cast<ptrdiff_t>(end),
                        [](const SheetLine& one) { return !one.tabs.empty(); });
        if (hasTabs && right > column_.right + kSameEdge) block.end = column_.right - right - line.size;
        if (std::abs(block.start) < kSameEdge) block.start = 0;
        if (std::abs(block.indent) < kSameEdge) block.indent = 0;
    }

    // How much narrower than the column a paragraph has to be for its lines to end where they do: one that has room for
    // the next word takes it in a word processor.
    double EndOfWrapping(size_t first, size_t end, double right) const {
        constexpr double kMost = 3;  // of the size of letters; else its writer has ended a line
        double fitted = HUGE_VAL;
        for (size_t i = first; i + 1 < end; ++i) {
            const bool mayEnd = !lines_[i + 1].tabs.empty() || lines_[i].limit < column_.right || BreakBehind(i) ||
                                starts_[i].isOfProgram || IsWordDivided(sheet_, lines_[i], &lines_[i + 1]);
            if (!mayEnd) fitted = std::min(fitted, lines_[i].right + LeastNeedOf(i + 1));
        }
        const double side = (right + fitted) / 2;
        const bool isNarrower = fitted > right && fitted < column_.right;
        return isNarrower && column_.right - side < kMost * lines_[first].size ? column_.right - side : 0;
    }
    // Ideographs go over one by one, and marks behind them may stand in the margin.
    double LeastNeedOf(size_t i) const { return starts_[i].isIdeograph ? lines_[i].size : starts_[i].need; }

    // Whether lines end at one place because their blanks are as wide as that takes, or because the text around them
    // does so. Lines of a program may be equally long, too.
    bool AreStretched(size_t first, size_t end, double right) const {
        constexpr double kLeast = 0.02;  // of the size of letters
        constexpr std::ptrdiff_t kLeastLines = 4;
        // Single words happen to be equally long.
        const auto isWord = [&](const SheetLine& line) {
            return line.words.size() == 1 && !starts_[static_cast<size_t>(&line - lines_.data())].isIdeograph;
        };
        if (std::all_of(lines_.begin() + static_cast<ptrdiff_t>(first), lines_.begin() + static_cast<ptrdiff_t>(end),
                        isWord))
            return false;
        std::vector<double> blanks;
        for (size_t i = first; i < end; ++i) {
            std::vector<base::WeightedValue> gaps;
            for (size_t k = 1; k < lines_[i].words.size(); ++k) {
                const SheetWord& word = WordAt(lines_[i], k);
                if (word.followsBlank && !std::ranges::count(lines_[i].tabs, k))
                    gaps.push_back({word.left - WordAt(lines_[i], k - 1).right, 1});
            }
            if (gaps.size() > 1) blanks.push_back(base::MedianOf(std::move(gaps)));
        }
        const auto same =
            std::ranges::count_if(lines_, [&](const SheetLine& line) { return std::abs(line.right - right) < 0.7; });
        // The longer one of two lines always ends where both do.
        if (end - first == 2 && same == 1 && column_.right - right > 0.7) return false;
        if (blanks.size() < 2) return true;
        const auto [least, most] = std::ranges::minmax(blanks);
        if (most - least > kLeast * lines_[first].size) return true;
        return same >= kLeastLines && !IsOfFixedWidth(lines_[first]);
    }

    const PageSheet& sheet_;
    const std::vector<SheetLine>& lines_;
    const TextColumn column_;
    const LinePitches& pitches_;
    std::vector<LineStart> starts_;
    const FirstIndent firstIndent_;
    const TextEnds ends_;
    const LineBlanks blanks_;
    std::vector<ItemMark> marks_;
    std::vector<bool> areInItem_;  // lines
};

}  // namespace

void LinePitches::Add(const std::vector<SheetLine>& lines) {
    for (size_t i = 1; i < lines.size(); ++i) {
        const SheetLine &before = lines[i - 1], &line = lines[i];
        const double pitch = line.y - before.y;
        if (std::abs(before.size - line.size) > 0.1 || pitch < 0.9 * line.size || pitch > 2.2 * line.size) continue;
        if (line.right <= before.left || line.left >= before.right) continue;
        // Long lines go on; what follows a short one may be another paragraph.
        samples_.push_back({std::round(line.size * 2) / 2, pitch, before.Width()});
    }
}

void LinePitches::Finish() {
    struct Alike {
        double weight = 0, sum = 0;
    };
    std::map<double, std::map<double, Alike>> bySize;
    for (const Sample& sample : samples_) {
        Alike& alike = bySize[sample.size][std::round(sample.pitch * 4) / 4];
        alike.weight += sample.weight;
        alike.sum += sample.weight * sample.pitch;
    }
    std::vector<base::WeightedValue> ratios;
    for (const auto& [size, pitches] : bySize) {
        double most = 0, all = 0;
        for (const auto& [rounded, alike] : pitches) {
            most = std::max(most, alike.weight);
            all += alike.weight;
        }
        // Of several that are common the smallest: the others stand between paragraphs.
        for (const auto& [rounded, alike] : pitches) {
            if (alike.weight < 0.35 * most || alike.weight <= 0) continue;
            // A hair on each line makes a line on each page.
            const double pitch = alike.sum / alike.weight;
            usual_.push_back({size, pitch, all});
            ratios.push_back({pitch / size, all});
            break;
        }
    }
    if (!ratios.empty()) ratio_ = base::MedianOf(std::move(ratios));
    samples_.clear();
}

double LinePitches::Of(double size) const {
    return OfLine(size, ratio_ * size);
}

double LinePitches::OfLine(double size, double height) const {
    const auto known = std::ranges::find(usual_, std::round(size * 2) / 2, &Sample::size);
    return known != usual_.end() ? known->pitch : height;
}

std::vector<PlacedParagraph> ParagraphsOf(const PageSheet& sheet, const std::vector<SheetLine>& lines,
                                          const TextColumn& column, const LinePitches& pitches) {
    return ParagraphFinder(sheet, lines, column, pitches).Find();
}

}  // namespace tavro
