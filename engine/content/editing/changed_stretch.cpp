#include "engine/content/editing/changed_stretch.h"

#include <algorithm>

#include "engine/content/reading/characters.h"
#include "engine/content/reading/joined_letters.h"
#include "platform/base/text.h"
#include "platform/base/text_breaks.h"

namespace tavro {
namespace {

class StretchFinder : PlacedText {
  public:
    using PlacedText::PlacedText;

    std::vector<TextChange> Find(TextStretch text, std::u16string_view newText) const {
        const std::u16string_view oldText = TextOf(text.start, text.end);
        auto same = static_cast<size_t>(std::ranges::mismatch(oldText, newText).in1 - oldText.begin());
        // "with it " comes or goes in front of "will", not "th it wi" within it: what is on "will" stays there.
        const size_t word = oldText.substr(0, same).rfind(u' ') + 1;
        const auto& [shorter, longer] =
            std::minmax(oldText, newText, [](auto a, auto b) { return a.size() < b.size(); });
        if (longer.ends_with(u' ' + std::u16string(shorter.substr(word)))) same = word;
        const auto ends = std::mismatch(oldText.rbegin(), oldText.rend() - static_cast<ptrdiff_t>(same),
                                        newText.rbegin(), newText.rend() - static_cast<ptrdiff_t>(same));
        const auto sameEnd = static_cast<size_t>(ends.first - oldText.rbegin());
        TextChange least{text.start + same, text.end - sameEnd,
                         std::u16string(newText.substr(same, newText.size() - same - sameEnd)), text};
        // What comes in front of a text looks like its first letter and takes its place. What lies below it stays.
        if (least.start == least.end && least.start == text.start) GrowRight(least);
        TakeSmallCapital(least);
        TakeWholeCharacters(least);
        const auto isInvisible = [&](size_t place) { return RunAt(place) && RunAt(place)->isInvisible; };
        if (isInvisible(least.start) || isInvisible(least.start - 1)) TakeWholeWord(least);
        TakeReorderedWord(least);
        TakeMixedWords(least);
        const bool isJoined =
            IsJoined(least.start - 1) || IsJoined(least.end) || std::ranges::any_of(least.text, IsArabicLetter);
        return isJoined ? ChangesOfJoined(std::move(least)) : std::vector{std::move(least)};
    }

  private:
    void GrowLeft(TextChange& change) const { change.text.insert(0, 1, flow_.text[--change.start]); }
    void GrowRight(TextChange& change) const { change.text += flow_.text[change.end++]; }

    // Whether the text can't be cut in front of a place: within a ligature or an actual text, or before an accent.
    bool IsInsideCharacter(size_t place) const {
        const TextRun *before = RunAt(place - 1), *run = RunAt(place);
        if (!before || !run) return false;
        if (ActualTextOf(run)) return ActualTextOf(run) == ActualTextOf(before);
        const auto glyphAt = [&](size_t i) { return run->GlyphOfUnit(static_cast<size_t>(flow_.places[i].unit)); };
        const bool isAccent = flow_.text[place] >= 0x300 && flow_.text[place] < 0x370;
        return isAccent || (before == run && glyphAt(place - 1) == glyphAt(place));
    }

    // A new initial leaves the old one behind itself, which is small then, and the next letter tells how small: "MARK"
    // becomes "CLARK". One that goes leaves its size to the next letter.
    void TakeSmallCapital(TextChange& change) const {
        const bool isInsertion = change.start == change.end;
        const size_t initial = isInsertion ? change.end : change.end - 1;
        const bool isOther = isInsertion
                                 ? !base::IsLetter(flow_.text[change.start - 1]) && IsCapital(change.text.back())
                                 : change.text.size() != 1;
        const TextRun *run = RunAt(initial), *next = RunAt(initial + 1);
        if (!isOther || !run || !next || ScaleOfSmallCapitals(*run, *next) == 1) return;
        if (std::ranges::any_of(change.text, base::IsLowerCase)) return;
        while (change.end < initial + 2) GrowRight(change);
    }

    void TakeWholeCharacters(TextChange& change) const {
        if (change.start == change.end) {  // what is put in beside an actual text would vanish in it
            if (ActualTextOf(RunAt(change.start - 1))) {
                GrowLeft(change);
            } else if (!RunAt(change.start - 1) && ActualTextOf(RunAt(change.end))) {
                GrowRight(change);
            }
        }
        // What is put in behind a character that counts as too wide would stand too far from it.
        const TextRun* const before = change.start == change.end ? RunAt(change.start - 1) : nullptr;
        if (before && before != RunAt(change.end) && ExcessAtEnd(*before) != 0) GrowLeft(change);
        while (IsInsideCharacter(change.start)) GrowLeft(change);
        while (IsInsideCharacter(change.end)) GrowRight(change);
    }

    void TakeWholeWord(TextChange& change) const {
        const auto isInWord = [&](size_t place) { return RunAt(place) && base::IsLetterOrDigit(flow_.text[place]); };
        while (isInWord(change.start - 1)) GrowLeft(change);
        while (isInWord(change.end)) GrowRight(change);
    }

    // Changes words of such scripts as a whole: their letters take their shapes and places from one another, in one
    // font.
    void TakeReorderedWord(TextChange& change) const {
        const auto isInWord = [&](size_t place) { return RunAt(place) && IsReordered(TextOf(place, place + 1)); };
        if (!IsReordered(change.text) && !isInWord(change.start - 1) && !isInWord(change.end)) return;
        const TextStretch line = LineAround(change.start);
        const base::TextBreaks words(TextOf(line.start, line.end), base::TextBreaks::Kind::Word);
        // A number beside a whole word needs no font that has both.
        const bool isOther = !change.text.empty() && !IsReordered(change.text);
        const auto isEdge = [&](size_t place) {
            return isOther && words.LastUpTo(place - line.start) == place - line.start;
        };
        const bool endsWord = isEdge(change.end);
        if (isInWord(change.start - 1) && !isEdge(change.start)) {
            const size_t start = line.start + words.LastUpTo(change.start - line.start - 1);
            while (change.start > start && RunAt(change.start - 1)) GrowLeft(change);
        }
        if (isInWord(change.end) && !endsWord) {
            const size_t end = line.start + words.FirstFrom(change.end - line.start + 1);
            while (change.end < end && RunAt(change.end)) GrowRight(change);
        }
        TakeWholeCharacters(change);
    }

    // Where words of both directions change at once, those at the ends stand in their order only as a whole.
    void TakeMixedWords(TextChange& change) const {
        const auto isLetter = [](char16_t unit) { return base::IsLetterOrDigit(unit); };
        const auto isMixed = [&](std::u16string_view text) {
            return std::ranges::any_of(text, IsRightToLeft) &&
                   std::ranges::any_of(text, [&](char16_t unit) { return isLetter(unit) && !IsRightToLeft(unit); });
        };
        if (!isMixed(change.text)) return;
        const auto isInWord = [&](size_t place) { return RunAt(place) && isLetter(flow_.text[place]); };
        while (change.start > change.corrected.start && isInWord(change.start - 1)) GrowLeft(change);
        while (change.end < change.corrected.end && isInWord(change.end)) GrowRight(change);
    }

    bool IsJoined(size_t place) const { return RunAt(place) && IsArabicLetter(flow_.text[place]); }

    // Joined letters look different beside other ones: those beside the new text change, too. In another font the whole
    // word does.
    std::vector<TextChange> ChangesOfJoined(TextChange change) const {
        const auto isInWord = [&](size_t place) {
            return IsJoined(place) || (RunAt(place) && BidiClassOf(flow_.text[place]) == BidiClass::Mark);
        };
        TextChange near = change;
        if (isInWord(near.start - 1)) GrowLeft(near);
        if (isInWord(near.end)) GrowRight(near);
        TakeWholeCharacters(near);
        near.besideJoined = {IsJoined(near.start - 1) ? flow_.text.substr(near.start - 1, 1) : u"",
                             IsJoined(near.end) ? flow_.text.substr(near.end, 1) : u""};
        while (isInWord(change.start - 1)) GrowLeft(change);
        while (isInWord(change.end)) GrowRight(change);
        return {std::move(near), std::move(change)};
    }
};

}  // namespace

std::vector<TextChange> ChangesFor(const PageText& page, const TextFlow& flow, TextStretch text,
                                   std::u16string_view newText) {
    return StretchFinder(page, flow).Find(text, newText);
}

}  // namespace tavro
