#include "engine/content/editing/text_replacement.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>

#include "engine/content/editing/line_shift.h"
#include "engine/content/editing/text_copies.h"
#include "engine/content/finding/text_selection.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/joined_letters.h"
#include "engine/content/reading/text_line.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"
#include "platform/base/text_breaks.h"
#include "platform/base/text_shaping.h"

namespace tavro {

namespace {

constexpr double kBlankWidth = 300;  // in thousandths of the size of the letters

bool IsTraced() {
    static const bool isSet = std::getenv("TAVRO_PSR_DEBUG") != nullptr;
    return isSet;
}

std::string Printable(std::u16string_view text) {
    std::string result;
    for (char16_t unit : text) result += unit < 128 ? static_cast<char>(unit) : '?';
    return result;
}

// A text in the order in which its glyphs stand. Putting a line into reading order twice gives the line again.
std::u16string AsDrawn(std::u16string_view text) {
    if (std::ranges::none_of(text, IsRightToLeft)) return std::u16string(text);
    TextLine line;
    for (char16_t unit : text) line.push_back({.first = unit});
    OrderForReading(line);
    std::u16string drawn;
    for (const LinePiece& piece : line) drawn += piece.first;
    return drawn;
}

std::u16string Capitals(std::u16string text) {
    constexpr int kDistances[] = {32, 1, 80};  // from a small letter to its capital, in the scripts that have them
    for (char16_t& unit : text) {
        for (const int distance : kDistances) {
            const auto capital = static_cast<char16_t>(unit - distance);
            if (unit <= distance || capital == base::FoldCase(capital) || base::FoldCase(capital) != unit) continue;
            unit = capital;
            break;
        }
    }
    return text;
}

// Whether a text has a script whose letters change their places or their shapes beside others: Hindi, Thai, Khmer and
// their like.
bool IsReordered(std::u16string_view text) {
    while (!text.empty()) {
        const base::ScriptPart part = base::FirstScriptPart(text);
        if (part.isReordered) return true;
        text.remove_prefix(part.length);
    }
    return false;
}

// Thai and Lao letters do, as long as none carries a mark.
bool StandsByItself(std::u16string_view word) {
    return std::ranges::none_of(word, [](char16_t unit) {
        return base::BelongsToLast(unit) || (unit >= 0x300 && (unit < 0x0E00 || unit >= 0x0F00));
    });
}

// A stretch of the page's text and what is to stand there.
struct Difference {
    size_t start, end;
    std::u16string text;
};

// Units of a run that make room for a text.
struct RunEdit {
    RunPart part;
    std::u16string text = {};
    bool closesGap = false;
    double smallCapitals = 1;  // how large letters behind an initial are against it
};

class Replacement {
  public:
    Replacement(const PsrContent& content, const PageText& page, const TextFlow& flow, std::span<const TextCell> cells,
                const TextEncoder& encode, const OtherFontEncoder& encodeInOther)
        : content_(content), page_(page), flow_(flow), cells_(cells), encode_(encode), encodeInOther_(encodeInOther) {}

    const MovedLine& Moved() const { return moved_; }

    std::optional<std::vector<StringEdit>> Replace(TextStretch stretch, std::u16string_view newText) {
        stretch_ = stretch;
        const std::u16string_view oldText = TextOf(stretch.start, stretch.end);
        const std::vector<RunPart> parts = PartsIn(stretch.start, stretch.end);
        if (parts.empty()) return {};
        isTraced_ = parts.size() > 1 && IsTraced();
        if (isTraced_) {
            std::fprintf(stderr, "[psr] multi: runs %d..%d old='%s' new='%s'\n", parts.front().run, parts.back().run,
                         Printable(oldText).c_str(), Printable(newText).c_str());
        }
        if (oldText == newText) return std::vector<StringEdit>();

        auto same = static_cast<size_t>(std::ranges::mismatch(oldText, newText).in1 - oldText.begin());
        // "with it " comes or goes in front of "will", not "th it wi" within it: what is on "will" stays there.
        const size_t word = oldText.substr(0, same).rfind(u' ') + 1;
        const auto& [shorter, longer] =
            std::minmax(oldText, newText, [](auto a, auto b) { return a.size() < b.size(); });
        if (longer.ends_with(u' ' + std::u16string(shorter.substr(word)))) same = word;
        const auto ends = std::mismatch(oldText.rbegin(), oldText.rend() - static_cast<ptrdiff_t>(same),
                                        newText.rbegin(), newText.rend() - static_cast<ptrdiff_t>(same));
        const auto sameEnd = static_cast<size_t>(ends.first - oldText.rbegin());
        Difference least{stretch.start + same, stretch.end - sameEnd,
                         std::u16string(newText.substr(same, newText.size() - same - sameEnd))};
        // What comes in front of a text looks like its first letter and takes its place. What lies below it stays.
        if (least.start == least.end && least.start == stretch.start) GrowRight(least);
        TakeSmallCapital(least);
        TakeWholeCharacters(least);
        if (IsInvisible(RunAt(least.start)) || IsInvisible(RunAt(least.start - 1))) TakeWholeWord(least);
        TakeReorderedWord(least);
        TakeMixedWords(least);
        const bool isJoined =
            IsJoined(least.start - 1) || IsJoined(least.end) || std::ranges::any_of(least.text, IsArabicLetter);
        return isJoined ? EditsForJoined(least) : EditsFor(least);
    }

  private:
    std::u16string_view TextOf(size_t start, size_t end) const {
        return std::u16string_view(flow_.text).substr(start, end - start);
    }
    std::vector<RunPart> PartsIn(size_t start, size_t end) const {
        return RunPartsOf(std::span(flow_.places).subspan(start, end - start));
    }
    // Null outside the text and at blanks that were put in.
    const TextRun* RunAt(size_t place) const {
        return place < flow_.places.size() && flow_.places[place].run >= 0 ? &page_.Run(flow_.places[place].run)
                                                                           : nullptr;
    }
    // The glyphs that stand for another text than their own, of which a run is a part.
    const ActualText* ActualTextOf(const TextRun* run) const {
        if (!run || run->actualText < 0) return nullptr;
        const ActualText& actual = page_.actualTexts[static_cast<size_t>(run->actualText)];
        return actual.differs ? &actual : nullptr;
    }

    void GrowLeft(Difference& difference) const { difference.text.insert(0, 1, flow_.text[--difference.start]); }
    void GrowRight(Difference& difference) const { difference.text += flow_.text[difference.end++]; }

    // Whether the text can't be cut in front of a place: within a ligature or an actual text, or before an accent.
    bool IsInsideCharacter(size_t place) const {
        const TextRun *before = RunAt(place - 1), *run = RunAt(place);
        if (!before || !run) return false;
        if (ActualTextOf(run)) return ActualTextOf(run) == ActualTextOf(before);
        const auto glyphAt = [&](size_t i) { return run->GlyphOfUnit(static_cast<size_t>(flow_.places[i].unit)); };
        const bool isAccent = flow_.text[place] >= 0x300 && flow_.text[place] < 0x370;
        return isAccent || (before == run && glyphAt(place - 1) == glyphAt(place));
    }

    void TakeWholeCharacters(Difference& difference) const {
        if (difference.start == difference.end) {  // what is put in beside an actual text would vanish in it
            if (ActualTextOf(RunAt(difference.start - 1))) {
                GrowLeft(difference);
            } else if (!RunAt(difference.start - 1) && ActualTextOf(RunAt(difference.end))) {
                GrowRight(difference);
            }
        }
        // What is put in behind a character that counts as too wide would stand too far from it.
        const TextRun* const before = difference.start == difference.end ? RunAt(difference.start - 1) : nullptr;
        if (before && before != RunAt(difference.end) && ExcessAtEnd(*before) != 0) GrowLeft(difference);
        while (IsInsideCharacter(difference.start)) GrowLeft(difference);
        while (IsInsideCharacter(difference.end)) GrowRight(difference);
    }

    void TakeWholeWord(Difference& difference) const {
        const auto isInWord = [&](size_t place) { return RunAt(place) && base::IsLetterOrDigit(flow_.text[place]); };
        while (isInWord(difference.start - 1)) GrowLeft(difference);
        while (isInWord(difference.end)) GrowRight(difference);
    }

    // Changes words of such scripts as a whole: their letters take their shapes and places from one another, in one
    // font.
    void TakeReorderedWord(Difference& difference) const {
        const auto isInWord = [&](size_t place) { return RunAt(place) && IsReordered(TextOf(place, place + 1)); };
        if (!IsReordered(difference.text) && !isInWord(difference.start - 1) && !isInWord(difference.end)) return;
        const TextStretch line = LineAround(difference.start);
        const base::TextBreaks words(TextOf(line.start, line.end), base::TextBreaks::Kind::Word);
        // A number beside a whole word needs no font that has both.
        const bool isOther = !difference.text.empty() && !IsReordered(difference.text);
        const auto isEdge = [&](size_t place) {
            return isOther && words.LastUpTo(place - line.start) == place - line.start;
        };
        const bool endsWord = isEdge(difference.end);
        if (isInWord(difference.start - 1) && !isEdge(difference.start)) {
            const size_t start = line.start + words.LastUpTo(difference.start - line.start - 1);
            while (difference.start > start && RunAt(difference.start - 1)) GrowLeft(difference);
        }
        if (isInWord(difference.end) && !endsWord) {
            const size_t end = line.start + words.FirstFrom(difference.end - line.start + 1);
            while (difference.end < end && RunAt(difference.end)) GrowRight(difference);
        }
        TakeWholeCharacters(difference);
    }

    // Where words of both directions change at once, those at the ends stand in their order only as a whole.
    void TakeMixedWords(Difference& difference) const {
        const auto isLetter = [](char16_t unit) { return base::IsLetterOrDigit(unit); };
        const auto isMixed = [&](std::u16string_view text) {
            return std::ranges::any_of(text, IsRightToLeft) &&
                   std::ranges::any_of(text, [&](char16_t unit) { return isLetter(unit) && !IsRightToLeft(unit); });
        };
        if (!isMixed(difference.text)) return;
        const auto isInWord = [&](size_t place) { return RunAt(place) && isLetter(flow_.text[place]); };
        while (difference.start > stretch_.start && isInWord(difference.start - 1)) GrowLeft(difference);
        while (difference.end < stretch_.end && isInWord(difference.end)) GrowRight(difference);
    }

    bool IsJoined(size_t place) const { return RunAt(place) && IsArabicLetter(flow_.text[place]); }

    // Joined letters look different beside other ones: those beside the new text change, too. In another font the whole
    // word does.
    std::optional<std::vector<StringEdit>> EditsForJoined(Difference difference) {
        const auto isInWord = [&](size_t place) {
            return IsJoined(place) || (RunAt(place) && BidiClassOf(flow_.text[place]) == BidiClass::Mark);
        };
        Difference near = difference;
        if (isInWord(near.start - 1)) GrowLeft(near);
        if (isInWord(near.end)) GrowRight(near);
        TakeWholeCharacters(near);
        besideJoined_ = {IsJoined(near.start - 1) ? flow_.text.substr(near.start - 1, 1) : u"",
                         IsJoined(near.end) ? flow_.text.substr(near.end, 1) : u""};
        if (auto edits = EditsFor(near)) return edits;
        while (isInWord(difference.start - 1)) GrowLeft(difference);
        while (isInWord(difference.end)) GrowRight(difference);
        besideJoined_.reset();
        return EditsFor(difference);
    }

    // What comes in front of a word stands in that word's cell: the blank between them may end another one. Digits in a
    // line that reads the other way belong to their number, and letters that another font has lent get none.
    bool OpensWord(const Difference& difference) const {
        constexpr double kLarger = 1.02;
        const size_t before = difference.start - 1, word = difference.end;
        if (word >= stretch_.end || !RunAt(before) || !IsLetterAt(word)) return false;
        const bool readsLeft = flow_.places[word].readsLeft;
        if (flow_.places[before].readsLeft != readsLeft)
            return std::ranges::any_of(difference.text, base::IsLetterOrDigit) &&
                   std::ranges::any_of(difference.text, IsRightToLeft) == readsLeft;
        // The first of small capitals is larger than the ones behind it.
        if (before >= stretch_.start && base::IsLetter(flow_.text[before]) && base::IsLetter(flow_.text[word]))
            return RunAt(before)->size > kLarger * RunAt(word)->size;
        return !IsLetterAt(before) && RunAt(before)->font->face->BaseName() == RunAt(word)->font->face->BaseName();
    }

    // No letter gives way: the text goes behind the one before it, or else in front of the next one.
    std::optional<RunEdit> Insertion(const Difference& difference) const {
        const bool isBehind = RunAt(difference.start - 1) && !OpensWord(difference);
        size_t place = isBehind ? difference.start - 1 : difference.end;
        if (!RunAt(place)) return {};
        bool isToTheRight = isBehind != flow_.places[place].readsLeft;
        // In a line that is read to the left, a word behind a number stands to the left of it.
        const auto isInNumber = [&](size_t i) { return RunAt(i) && !flow_.places[i].readsLeft; };
        if (isInNumber(place) && std::ranges::any_of(difference.text, IsRightToLeft) && ReadsLeft(LineAround(place))) {
            while (isInNumber(isBehind ? place - 1 : place + 1)) place += isBehind ? size_t{0} - 1 : 1;
            isToTheRight = !isBehind;
        }
        const TextRun* run = RunAt(place);
        const size_t glyph = run->GlyphOfUnit(static_cast<size_t>(flow_.places[place].unit));
        const auto unit = static_cast<int32_t>(isToTheRight ? run->UnitEnd(glyph) : run->glyphs[glyph].unit);
        return RunEdit{{flow_.places[place].run, unit, unit}};
    }

    // Where the text that goes was spread over the strings of one operation, so do the distances between them.
    void CloseGaps(const Difference& difference, std::vector<RunEdit>& edits) const {
        for (size_t place = difference.start; place < difference.end; ++place) {
            const bool isBlank = !RunAt(place);
            const TextRun *one = RunAt(isBlank ? place - 1 : place), *other = RunAt(place + 1);
            if (!isBlank && place + 1 == difference.end) continue;
            if (!one || !other || one == other || one->OpSeq != other->OpSeq) continue;
            edits.push_back({{static_cast<int32_t>(std::max(one, other) - page_.runs.data()), 0, 0}, {}, true});
        }
    }

    // Where a word begins with a letter that another font has lent, the rest of it tells the font for a new one.
    void PreferOwnFont(std::u16string_view text, std::vector<RunEdit>& edits) const {
        if (text.empty() || std::ranges::any_of(text, IsRightToLeft)) return;
        const TextRun& first = page_.Run(edits[0].part.run);
        const auto shows = [&](const RunEdit& edit) {
            std::vector<CodePiece> codes;
            const TextRun& run = page_.Run(edit.part.run);
            return ShareBaseline(first, run) && EncodeInOwnFont(run, text, codes);
        };
        const auto found = std::ranges::find_if(edits, shows);
        if (found != edits.end()) std::iter_swap(edits.begin(), found);
    }

    static bool IsCapital(char16_t unit) { return base::IsLetter(unit) && !base::IsLowerCase(unit); }

    // Office programs make small capitals by size: how large those behind an initial are against it. Else 1.
    static double ScaleOfSmallCapitals(const TextRun& initial, const TextRun& next) {
        constexpr double kLeast = 0.6, kMost = 0.95;
        const double scale = std::round(1000.0 * next.size / initial.size) / 1000;
        const bool areSmall = scale > kLeast && scale < kMost && !initial.font->isOfExtGState &&
                              IsCapital(initial.text.back()) && IsCapital(next.text.front()) &&
                              ShareBaseline(initial, next) &&
                              initial.font->face->BaseName() == next.font->face->BaseName();
        return areSmall ? scale : 1;
    }

    double ScaleOfSmallCapitals(const Difference& difference, std::span<const RunEdit> edits) const {
        if (edits.size() < 2 || std::ranges::none_of(difference.text, IsCapital) ||
            std::ranges::any_of(difference.text, base::IsLowerCase))
            return 1;
        return ScaleOfSmallCapitals(page_.Run(edits[0].part.run), page_.Run(edits[1].part.run));
    }

    // A new initial leaves the old one behind itself, which is small then, and the next letter tells how small: "MARK"
    // becomes "CLARK". One that goes leaves its size to the next letter.
    void TakeSmallCapital(Difference& difference) const {
        const bool isInsertion = difference.start == difference.end;
        const size_t initial = isInsertion ? difference.end : difference.end - 1;
        const bool isOther =
            isInsertion ? !base::IsLetter(flow_.text[difference.start - 1]) && IsCapital(difference.text.back())
                        : difference.text.size() != 1;
        const TextRun *run = RunAt(initial), *next = RunAt(initial + 1);
        if (!isOther || !run || !next || ScaleOfSmallCapitals(*run, *next) == 1) return;
        if (std::ranges::any_of(difference.text, base::IsLowerCase)) return;
        while (difference.end < initial + 2) GrowRight(difference);
    }

    std::optional<std::vector<RunEdit>> RunEditsFor(const Difference& difference) const {
        std::vector<RunEdit> edits;
        for (const RunPart& part : PartsIn(difference.start, difference.end)) edits.push_back({part});
        if (edits.empty() && !difference.text.empty()) {
            const std::optional<RunEdit> insertion = Insertion(difference);
            if (!insertion) return {};
            edits.push_back(*insertion);
        }
        const double smallCapitals = ScaleOfSmallCapitals(difference, edits);
        if (edits.size() > 1 && smallCapitals == 1) PreferOwnFont(difference.text, edits);
        if (!edits.empty()) edits[0].text = AsDrawn(difference.text), edits[0].smallCapitals = smallCapitals;
        CloseGaps(difference, edits);
        return edits;
    }

    bool EncodeInOwnFont(const TextRun& run, std::u16string_view text, std::vector<CodePiece>& codes) const {
        std::string bytes;
        if (!text.empty() && !encode_(*run.font, text, bytes)) return false;
        std::vector<TextCode> decoded;
        run.font->face->Decode(bytes, decoded);
        size_t start = 0, end = 0;
        for (const TextCode& code : decoded) {
            end += code.byteCount;
            const double excess = run.font->face->UntoldExcess(code);
            if (excess == 0) continue;
            codes.push_back({.bytes = bytes.substr(start, end - start), .number = 1000 * excess});
            start = end;
        }
        if (start < bytes.size() || bytes.empty()) codes.push_back({bytes.substr(start)});
        return true;
    }

    static double ExcessAtEnd(const TextRun& run) {
        std::vector<TextCode> codes;
        run.font->face->Decode(run.raw, codes);
        return codes.empty() ? 0 : run.font->face->UntoldExcess(codes.back());
    }

    static CodePiece Gap(const TextRun& run) {
        return {.number = kBlankWidth * run.font->em * (run.font->face->IsVertical() ? 1 : -1)};
    }

    // Letters of another font have to stand the same way, and a Tf has to lead back to the run's own font.
    bool CanLeaveFont(const TextRun& run) const {
        const PageFont::Type3* type3 = run.font->face->AsType3();
        const bool isUpright = !type3 || (!type3->isUpsideDown && run.toPage.Determinant() > 0);
        return encodeInOther_ && isUpright && !run.font->face->IsVertical() && !run.font->isOfExtGState &&
               !TextStateAt(content_, run.opIndex).fontAlias.empty();
    }

    // Only the letters that the run's font lacks leave it, but for scripts whose letters are joined.
    bool EncodeWord(const TextRun& run, std::u16string_view word, std::vector<CodePiece>& codes) const {
        if (IsReordered(word) && !run.isInvisible) {
            return (StandsByItself(word) && EncodeInOwnFont(run, word, codes)) ||
                   (CanLeaveFont(run) && encodeInOther_(*run.font, word, codes));
        }
        if (EncodeInOwnFont(run, word, codes)) return true;
        if (!CanLeaveFont(run)) return false;
        if (std::ranges::any_of(word, IsRightToLeft)) return encodeInOther_(*run.font, AsDrawn(word), codes);
        for (size_t start = 0, end = 0; start < word.size(); start = end) {
            base::NextCodePoint(word, end);
            const std::u16string_view letter = word.substr(start, end - start);
            if (!EncodeInOwnFont(run, letter, codes) && !encodeInOther_(*run.font, letter, codes)) return false;
        }
        return true;
    }

    // The first letters on the line are the last of the word.
    bool EncodeJoined(const TextRun& run, std::u16string_view word, bool isFirst, bool isLast,
                      std::vector<CodePiece>& codes) const {
        const std::u16string asRead = AsDrawn(word);
        const auto& [before, behind] = besideJoined_.value_or(std::pair<std::u16string, std::u16string>());
        std::optional<std::string> own =
            JoinedLetters(page_, flow_, *run.font).Encode(isLast ? before : u"", asRead, isFirst ? behind : u"");
        if (own) codes.push_back({std::move(*own)});
        return own || (!besideJoined_ && CanLeaveFont(run) && encodeInOther_(*run.font, asRead, codes));
    }

    // Word spacing may make a blank as wide as the gap between columns: none for two new words in place of one.
    bool HasBlank(const TextRun& run, std::u16string_view old) const {
        constexpr double kWidest = 1.1;  // of the size of the letters; ideographs have blanks as wide as they are
        std::vector<CodePiece> blank;
        return EncodeInOwnFont(run, u" ", blank) &&
               (old.find(u' ') != old.npos ||
                WidthOfCodes(run, TextStateAt(content_, run.opIndex), blank) * run.scale < kWidest * run.size);
    }

    bool Encode(const TextRun& run, std::u16string_view old, std::u16string text, std::vector<CodePiece>& codes) const {
        std::ranges::replace(text, u'\n', u' ');
        const bool isPlain = std::ranges::none_of(text, IsArabicLetter) && (run.isInvisible || !IsReordered(text));
        const bool hasBlank = text.find(u' ') == text.npos || HasBlank(run, old);
        if (isPlain && hasBlank && EncodeInOwnFont(run, text, codes)) return true;
        for (size_t from = 0, to = 0; from <= text.size(); from = to + 1) {
            to = std::min(text.find(u' ', from), text.size());
            if (from > 0 && !(hasBlank && EncodeInOwnFont(run, u" ", codes))) codes.push_back(Gap(run));
            const std::u16string word = text.substr(from, to - from);
            const bool isDone = std::ranges::any_of(word, IsArabicLetter)
                                    ? EncodeJoined(run, word, from == 0, to == text.size(), codes)
                                    : EncodeWord(run, word, codes);
            if (!isDone) return false;
        }
        return true;
    }

    // Letters behind others are small, and initials, digits and signs are not.
    bool EncodeSmallCapitals(const TextRun& run, std::u16string_view old, const RunEdit& edit,
                             std::vector<CodePiece>& codes) const {
        const auto isSmall = [&](size_t i) {
            return i > 0 && base::IsLetter(edit.text[i]) && base::IsLetter(edit.text[i - 1]);
        };
        for (size_t from = 0, to = 0; from < edit.text.size(); from = to) {
            while (to < edit.text.size() && isSmall(to) == isSmall(from)) ++to;
            const size_t first = codes.size();
            if (!Encode(run, old, edit.text.substr(from, to - from), codes)) return false;
            if (!isSmall(from)) continue;
            for (CodePiece& piece : std::span(codes).subspan(first)) {
                piece.size = edit.smallCapitals;
                piece.width *= edit.smallCapitals;
            }
        }
        return true;
    }

    // Drawn as capitals, and said to be small letters.
    bool IsSmallCapital(const TextRun& run) const {
        if (!ActualTextOf(&run)) return false;
        std::vector<TextCode> codes;
        run.font->face->Decode(run.raw, codes);
        std::u16string drawn;
        for (const TextCode& code : codes) drawn += code.text;
        return drawn != run.text && base::Folded(drawn) == run.text;
    }

    std::optional<StringEdit> StringEditFor(const RunEdit& edit) const {
        const TextRun& run = page_.Run(edit.part.run);
        const auto from = static_cast<size_t>(edit.part.from), to = static_cast<size_t>(edit.part.to);
        const auto byteOf = [&](size_t unit) -> size_t {
            return unit < run.text.size() ? run.glyphs[run.GlyphOfUnit(unit)].byte : run.raw.size();
        };
        StringEdit result{edit.part.run, byteOf(from), byteOf(to), {}, edit.closesGap};
        if (edit.closesGap) return result.start = result.end = 0, result;
        if (ActualTextOf(&run)) result.start = 0, result.end = run.raw.size();
        const std::u16string_view old = std::u16string_view(run.text).substr(from, to - from);
        const bool isEncoded =
            edit.smallCapitals < 1
                ? EncodeSmallCapitals(run, old, edit, result.codes)
                : Encode(run, old, IsSmallCapital(run) ? Capitals(edit.text) : edit.text, result.codes);
        if (isTraced_) Trace(edit, isEncoded ? &result : nullptr);
        return isEncoded ? std::optional(result) : std::nullopt;
    }

    void Trace(const RunEdit& edit, const StringEdit* encoded) const {
        const int32_t k = edit.part.run;
        const TextRun& run = page_.Run(k);
        const std::string text = Printable(run.text), alias(TextStateAt(content_, run.opIndex).fontAlias);
        const std::string newText = text.substr(0, static_cast<size_t>(edit.part.from)) + Printable(edit.text) +
                                    text.substr(static_cast<size_t>(edit.part.to));
        std::fprintf(stderr, "[psr]   run %d OpSeq=%d alias=%s text='%s' raw=%s -> '%s'\n", k, run.OpSeq, alias.c_str(),
                     text.c_str(), base::ToLowerAscii(BytesToHex(run.raw)).c_str(), newText.c_str());
        if (!encoded) return void(std::fprintf(stderr, "[psr]   encode FAILED k=%d (font found)\n", k));
        size_t length = run.raw.size() - (encoded->end - encoded->start);
        for (const CodePiece& piece : encoded->codes) length += piece.bytes.size();
        const auto occurrence =
            std::ranges::count(page_.runs.begin(), page_.runs.begin() + k + 1, run.raw, &TextRun::raw);
        std::fprintf(stderr, "[psr]   splice k=%d occ=%d cntK=1 newB.len=%zu\n", k, static_cast<int>(occurrence),
                     length);
    }

    bool CanChange(const TextRun& run) const {
        if (run.opIndex < 0) return false;
        return run.actualText < 0 || page_.actualTexts[static_cast<size_t>(run.actualText)].opIndex >= 0;
    }

    // The glyphs of an actual text go together, also those that have none of its characters. Those of several lines
    // would end up on one.
    bool AddRestOfActualTexts(std::vector<StringEdit>& edits) const {
        const ActualText* last = nullptr;
        for (size_t i = 0, count = edits.size(); i < count; ++i) {
            const TextRun& changed = page_.Run(edits[i].run);
            const ActualText* actual = ActualTextOf(&changed);
            if (!actual || std::exchange(last, actual) == actual) continue;
            for (size_t index = actual->firstRun; index < actual->endRun; ++index) {
                const TextRun& run = page_.runs[index];
                if (!CanChange(run) || !ShareBaseline(changed, run)) return false;
                if (run.text.empty()) edits.push_back({static_cast<int32_t>(index), 0, run.raw.size(), {}});
            }
        }
        for (size_t i = 0, count = edits.size(); i < count; ++i) {
            const TextRun& changed = page_.Run(edits[i].run);
            if (ActualTextOf(&changed) || edits[i].start == edits[i].end || edits[i].end < changed.raw.size()) continue;
            for (size_t silent = 1; silent <= SilentRunsBehind(changed); ++silent) {
                const int32_t index = edits[i].run + static_cast<int32_t>(silent);
                edits.push_back({index, 0, page_.Run(index).raw.size(), {}});
            }
        }
        return true;
    }

    // A shadow must not go on showing the old text.
    void AddRepeats(std::vector<StringEdit>& edits) const {
        for (size_t i = 0, count = edits.size(); i < count; ++i) {
            const TextRun& changed = page_.Run(edits[i].run);
            for (const TextRun& run : page_.runs) {
                if (run.raw != changed.raw || run.font != changed.font || run.text.empty() || &run == &changed)
                    continue;
                if (run.isHidden || !CanChange(run) || !IsRepeated(run, changed)) continue;
                edits.push_back(edits[i]);
                edits.back().run = static_cast<int32_t>(&run - page_.runs.data());
            }
        }
    }

    // Nor may one in another font or in other strings, be it only there to be found.
    void AddCopies(const Difference& difference, std::vector<StringEdit>& edits) const {
        const std::vector<StringEdit> known = edits;
        const auto isKnown = [&](const StringEdit& edit) {
            return std::ranges::any_of(known, [&](const StringEdit& one) {
                const bool isSame = one.start == edit.start && one.end == edit.end;
                return one.run == edit.run && (isSame || std::max(one.start, edit.start) < std::min(one.end, edit.end));
            });
        };
        const TextStretch lines{LineAround(difference.start).start, LineAround(difference.end).end};
        for (const TextCopy& copy : CopiesOf(page_, flow_, lines)) {
            TextFlow flow = flow_;
            std::ranges::copy(copy, flow.places.begin() + static_cast<ptrdiff_t>(lines.start));
            const auto other = std::make_unique<Replacement>(content_, page_, flow, cells_, encode_, encodeInOther_);
            other->stretch_ = stretch_;
            for (StringEdit& edit : other->EditsOfCopy(difference)) {
                if (!isKnown(edit)) edits.push_back(std::move(edit));
            }
        }
    }

    // The old text goes also where the new one can't be shown.
    std::vector<StringEdit> EditsOfCopy(const Difference& difference) const {
        const bool isThere = difference.start == difference.end || !PartsIn(difference.start, difference.end).empty();
        std::vector<StringEdit> edits;
        for (RunEdit& edit : (isThere ? RunEditsFor(difference) : std::nullopt).value_or(std::vector<RunEdit>())) {
            if (!CanChange(page_.Run(edit.part.run))) continue;
            std::optional<StringEdit> encoded = StringEditFor(edit);
            if (!encoded) edit.text.clear();
            edits.push_back(encoded ? std::move(*encoded) : *StringEditFor(edit));
        }
        return AddRestOfActualTexts(edits) ? edits : std::vector<StringEdit>();
    }

    // How far the characters of a column are apart in which each is placed by itself, along the height of a run; else
    // 0.
    double PitchOfColumn(size_t place) const {
        constexpr double kFarthest = 2.5, kAside = 0.5;
        const TextRun* const run = RunAt(place);
        const auto isCharacter = [](const TextRun& one) { return one.text.size() == 1 && IsIdeographic(one.text[0]); };
        for (const size_t beside : {place - 1, place + 1}) {
            const TextRun* const other = RunAt(beside);
            if (!run || !other || !isCharacter(*run) || !isCharacter(*other) || ShareBaseline(*run, *other)) continue;
            const Point way = run->toPage.Inverted().Apply(Point{other->X(), other->Y()});
            if (std::abs(way.x) < kAside * run->fontSize && std::abs(way.y) < kFarthest * run->fontSize)
                return std::abs(way.y);
        }
        return 0;
    }

    // What a column of such characters gets more stands below the last one that was there, and moves the next ones
    // down. They move up where it gets less.
    std::optional<std::vector<StringEdit>> EditsForColumn(const Difference& difference) const {
        const size_t old = difference.end - difference.start, last = difference.end - 1;
        const double pitch = difference.text.size() != old ? PitchOfColumn(last) : 0;
        if (pitch == 0) return {};
        std::vector<StringEdit> edits;
        for (size_t i = 0; i < old; ++i) {
            const TextRun* const run = RunAt(difference.start + i);
            if (!run || run->text.size() != 1 || !CanChange(*run)) return {};
            edits.push_back({flow_.places[difference.start + i].run, 0, run->raw.size(), {}});
            if (i >= difference.text.size()) {  // what else its operator shows keeps its place
                const double way = WayOfNumber(*run, TextStateAt(content_, run->opIndex));
                if (way == 0) return {};
                edits.back().codes.push_back({.number = run->advance / way});
                continue;
            }
            if (!EncodeWord(*run, difference.text.substr(i, 1), edits.back().codes)) return {};
        }
        const TextRun& run = *RunAt(last);
        if (!CanChange(run)) return {};
        if (old == 0) edits.push_back({flow_.places[last].run, run.raw.size(), run.raw.size(), {}});
        const TextGState state = TextStateAt(content_, run.opIndex);
        const double unit = WayOfNumber(run, state), step = pitch / (run.fontSize * run.font->em);
        double width = old == 0 ? run.advance : WidthOfCodes(run, state, edits.back().codes);
        const size_t kept = std::min(old, difference.text.size());
        double depth = step * static_cast<double>(old - kept);
        for (const char16_t character : std::u16string_view(difference.text).substr(kept)) {
            std::vector<CodePiece> codes;
            if (unit == 0 || !EncodeWord(run, std::u16string_view(&character, 1), codes)) return {};
            depth -= step;
            edits.back().codes.push_back({.number = -width / unit});
            for (CodePiece& piece : codes) piece.rise = depth;
            width = WidthOfCodes(run, state, codes);
            std::ranges::move(codes, std::back_inserter(edits.back().codes));
        }
        for (size_t place = difference.end; RunAt(place) && PitchOfColumn(place) > 0; ++place) {
            const TextRun& next = *RunAt(place);
            if (!CanChange(next)) return {};
            CodePiece lower{.bytes = std::string(next.raw), .rise = depth};
            edits.push_back({flow_.places[place].run, 0, next.raw.size(), {std::move(lower)}});
        }
        return edits;
    }

    std::optional<std::vector<StringEdit>> EditsFor(const Difference& difference) {
        if (auto edits = EditsForColumn(difference)) return edits;
        const std::optional<std::vector<RunEdit>> runEdits = RunEditsFor(difference);
        if (!runEdits) return {};
        std::vector<StringEdit> edits;
        for (const RunEdit& edit : *runEdits) {
            auto encoded = CanChange(page_.Run(edit.part.run)) ? StringEditFor(edit) : std::nullopt;
            if (!encoded) return {};
            edits.push_back(std::move(*encoded));
        }
        if (!AddRestOfActualTexts(edits)) return {};
        const std::optional<ReplacedPart> part = PartOf(difference, edits);
        if (part && part->isInvisible) FitIntoOldPlace(*part, HasOnlyGapBehind(difference.end), edits);
        if (!part || !part->isInvisible) KeepGapOfSpacing(difference, edits);
        AddRepeats(edits);
        AddCopies(difference, edits);
        if (!part) return edits;
        std::vector<StringEdit> all = MoveRestOfLine(content_, page_, *part, edits, moved_);
        all.insert(all.end(), std::make_move_iterator(edits.begin()), std::make_move_iterator(edits.end()));
        return all;
    }

    // How far a glyph reaches: from its beginning to that of the next one.
    struct Extent {
        double start, end;
    };
    Extent ExtentAt(const TextRun& line, size_t place) const {
        const TextRun& run = *RunAt(place);
        const size_t glyph = run.GlyphOfUnit(static_cast<size_t>(flow_.places[place].unit));
        const double start = PlaceAlong(line, run, run.glyphs[glyph].start);
        if (glyph + 1 < run.glyphs.size()) return {start, PlaceAlong(line, run, run.glyphs[glyph + 1].start)};
        const TextRun& last = page_.runs[static_cast<size_t>(&run - page_.runs.data()) + SilentRunsBehind(run)];
        return {start, PlaceAlong(line, last, last.advance - ExcessAtEnd(last) * last.fontSize)};
    }

    // A vowel sign that is drawn in front of its letter has the text of both, and the letter stands behind it in a
    // string without any.
    size_t SilentRunsBehind(const TextRun& run) const {
        size_t count = 0;
        const TextRun* const end = page_.runs.data() + page_.runs.size();
        for (const TextRun* next = &run + 1; run.actualText >= 0 && next < end && next->text.empty(); ++next, ++count) {
            if (next->actualText != run.actualText || !ShareBaseline(run, *next)) break;
        }
        return count;
    }

    // How much further than usual two letters of a word stand from one another. What is put in between them has no part
    // in that.
    double KerningAt(const TextRun& line, size_t place) const {
        constexpr double kNarrowest = -0.3, kWidest = 0.125;  // of the size of the letters; else it is a blank
        const TextRun *before = RunAt(place - 1), *behind = RunAt(place);
        if (!before || !behind || before == behind || !ShareBaseline(*before, *behind)) return 0;
        const double kerning = ExtentAt(line, place).start - ExtentAt(line, place - 1).end;
        return kerning > kNarrowest * line.size && kerning < kWidest * line.size ? kerning : 0;
    }

    // What gives way to the new text on its line; nothing when the old one stood on several.
    std::optional<ReplacedPart> PartOf(const Difference& difference, std::span<const StringEdit> edits) const {
        const std::vector<RunPart> parts = PartsIn(difference.start, difference.end);
        const int32_t index = !parts.empty()   ? parts[0].run
                              : !edits.empty() ? edits[0].run
                                               : flow_.places[difference.start - 1].run;
        const TextRun& line = page_.Run(index);
        const auto isOnLine = [&](const TextRun* run) { return run && ShareBaseline(line, *run); };
        const TextStretch around = LineAround(difference.start);
        const bool isInsertion = difference.start == difference.end;
        ReplacedPart part{index, HUGE_VAL, -HUGE_VAL};
        part.cell = CellAround(page_, flow_, cells_, PlaceOfCell(difference));
        if (ReadsLeft(around)) part.cell.kept = KeptEdge::Right;
        part.isInvisible = IsInvisible(&line);
        const auto add = [&](double place) {
            part.start = std::min(part.start, place);
            part.end = std::max(part.end, place);
        };
        for (size_t place = difference.start; place < difference.end; ++place) {
            if (RunAt(place)) {
                if (!isOnLine(RunAt(place))) return {};
                add(ExtentAt(line, place).start);
                add(ExtentAt(line, place).end);
            } else if (isOnLine(RunAt(place - 1)) && isOnLine(RunAt(place + 1))) {
                const Extent one = ExtentAt(line, place - 1), other = ExtentAt(line, place + 1);
                add(std::min(one.end, other.end));
                add(std::max(one.start, other.start));
            }
        }
        if (isInsertion) add(PlaceAlong(line, line, PlaceOfByte(line, edits[0].start)));
        if (!edits.empty() && edits[0].run == index && edits[0].end == line.raw.size())
            part.end -= GapOfSpacing(line) * line.scale;
        part.width = part.end - part.start;
        const bool losesFirst = difference.text.empty() && !IsLetterAt(difference.start - 1);
        if (losesFirst) part.width += KerningAt(line, difference.end);
        if (isInsertion && part.cell.kept == KeptEdge::Left) part.width += KerningAt(line, difference.start);
        for (size_t place = around.start; place < around.end; ++place) {
            if (!isOnLine(RunAt(place)) || (place >= difference.start && place < difference.end)) continue;
            const Extent kept = ExtentAt(line, place);
            const double middle = (kept.start + kept.end) / 2;
            if (middle > part.start && middle < part.end) part.width -= kept.end - kept.start;
        }
        return part.start < HUGE_VAL ? std::optional(part) : std::nullopt;
    }

    bool IsLetterAt(size_t place) const { return RunAt(place) && !IsBlank(flow_.text[place]); }

    bool EndsLine(size_t place) const {
        return !RunAt(place) && (place >= flow_.text.size() || flow_.text[place] == u'\n');
    }

    // The letter whose cell changes: one of those that do or, where none do, of the text that gets more.
    size_t PlaceOfCell(const Difference& difference) const {
        for (size_t place = difference.start; place < difference.end; ++place) {
            if (IsLetterAt(place)) return place;
        }
        const size_t before = difference.start - 1, behind = difference.end;
        // A blank between a word and a number that reads the other way is in the cell of neither.
        const bool opensNumber = difference.start > 0 && IsLetterAt(behind) && !IsLetterAt(before) &&
                                 behind < stretch_.end &&
                                 flow_.places[behind].readsLeft != flow_.places[before].readsLeft;
        const bool isBehind = RunAt(behind) && (difference.start <= stretch_.start || !RunAt(before) || opensNumber ||
                                                OpensWord(difference));
        return isBehind || !RunAt(before) ? behind : before;
    }

    TextStretch LineAround(size_t place) const {
        TextStretch line{place, place};
        while (!EndsLine(line.start - 1)) --line.start;
        while (!EndsLine(line.end)) ++line.end;
        return line;
    }
    // Whether a line is read from right to left, as most of its letters are.
    bool ReadsLeft(TextStretch line) const {
        int64_t letters = 0, leftwards = 0;
        for (const char16_t unit : TextOf(line.start, line.end)) {
            letters += base::IsLetterOrDigit(unit);
            leftwards += IsRightToLeft(unit);
        }
        return 2 * leftwards > letters;
    }

    bool IsInvisible(const TextRun* run) const { return run && run->isInvisible; }

    // Letters of another font stay together.
    static std::vector<CodePiece> SingleCodes(const TextRun& run, std::span<const CodePiece> pieces) {
        std::vector<CodePiece> codes;
        for (const CodePiece& piece : pieces) {
            std::vector<TextCode> decoded;
            if (piece.fontAlias.empty()) run.font->face->Decode(piece.bytes, decoded);
            size_t byte = 0;
            for (const TextCode& code : decoded) {
                codes.push_back({.bytes = piece.bytes.substr(byte, code.byteCount), .size = piece.size});
                byte += code.byteCount;
            }
            if (decoded.empty()) {
                codes.push_back(piece);
            } else {
                codes.back().number = piece.number;
            }
        }
        return codes;
    }

    // Some producers make the gap between two words of one string by its character spacing. How wide it is along the
    // run; else 0.
    double GapOfSpacing(const TextRun& run) const {
        const auto isGap = [&](size_t place) {
            return !RunAt(place) && RunAt(place - 1) == &run && RunAt(place + 1) == &run;
        };
        size_t place = 1;
        while (place < flow_.text.size() && !isGap(place)) ++place;
        if (place >= flow_.text.size()) return 0;
        const TextGState state = TextStateAt(content_, run.opIndex);
        return state.charSpacing * AlongRun(state, run.font->face->IsVertical());
    }

    // The gap that character spacing makes belongs behind the last letter of a word, and not between new ones.
    void KeepGapOfSpacing(const Difference& difference, std::vector<StringEdit>& edits) const {
        if (edits.empty() || edits[0].closesGap) return;
        const TextRun& run = page_.Run(edits[0].run);
        const double unit = WayOfNumber(run, TextStateAt(content_, run.opIndex));
        const double gap = unit == 0 ? 0 : GapOfSpacing(run) / unit;
        if (gap == 0) return;
        const size_t last = difference.end - 1;
        const bool isGapBehind = difference.start < difference.end && RunAt(last) == &run && !RunAt(difference.end) &&
                                 RunAt(difference.end + 1) == &run;
        std::vector<CodePiece> codes = SingleCodes(run, edits[0].codes);
        std::erase_if(codes, [](const CodePiece& piece) { return piece.bytes.empty() && piece.number == 0; });
        for (size_t i = 0; i < codes.size(); ++i) {
            const bool isLast = i + 1 == codes.size();
            if (!codes[i].bytes.empty() && !(isLast && isGapBehind)) codes[i].number -= gap;
        }
        if (codes.empty() && isGapBehind) codes.push_back({.number = gap});
        if (!codes.empty() && RunAt(difference.start - 1) == &run) codes.insert(codes.begin(), {.number = -gap});
        edits[0].codes = std::move(codes);
    }

    // Whether no blank parts a word from the next one, but a gap as wide.
    bool HasOnlyGapBehind(size_t end) const {
        constexpr double kWidest = 0.6;  // of the size of the letters
        const TextRun *last = RunAt(end - 1), *next = RunAt(end + 1);
        return last && next && !RunAt(end) && ShareBaseline(*last, *next) &&
               ExtentAt(*last, end + 1).start - ExtentAt(*last, end - 1).end < kWidest * last->size;
    }

    // The picture of a word does not grow with the text that lies over it, whose last letter would fill a gap behind
    // it.
    void FitIntoOldPlace(const ReplacedPart& part, bool hasOnlyGapBehind, std::vector<StringEdit>& edits) const {
        if (edits.empty() || edits[0].closesGap) return;
        const TextRun& run = page_.Run(edits[0].run);
        const TextGState state = TextStateAt(content_, run.opIndex);
        const double width = WidthOfCodes(run, state, edits[0].codes), unit = WayOfNumber(run, state);
        if (width <= 0 || unit == 0) return;
        std::vector<CodePiece> codes = SingleCodes(run, edits[0].codes);
        const double room = part.width / run.scale, last = WidthOfCodes(run, state, {&codes.back(), 1});
        const double kept = hasOnlyGapBehind && width > room && room > last ? last : 0;
        const double excess = (width - room) / (width - kept);
        constexpr double kWidestGap = 0.08;  // of the size of the letters; wider ones count as blanks
        double rest = 0;
        for (CodePiece& piece : codes) {
            if (kept > 0 && &piece == &codes.back()) break;
            const double way = -excess * WidthOfCodes(run, state, {&piece, 1});
            const double taken = std::min(way, kWidestGap * run.fontSize * std::abs(state.horizScale));
            piece.number += taken / unit;
            rest += way - taken;
        }
        codes.back().number += rest / unit;
        edits[0].codes = std::move(codes);
    }

    const PsrContent& content_;
    const PageText& page_;
    const TextFlow& flow_;
    const std::span<const TextCell> cells_;
    const TextEncoder& encode_;
    const OtherFontEncoder& encodeInOther_;
    TextStretch stretch_;
    // The letters in front of and behind the changed ones, while only these are to change.
    std::optional<std::pair<std::u16string, std::u16string>> besideJoined_;
    bool isTraced_ = false;
    MovedLine moved_;
};

}  // namespace

bool EncodeTextForFont(const RunFont& font, std::u16string_view text, std::string& bytes) {
    return font.face->Encode(text, bytes);
}

std::optional<std::vector<StringEdit>> ReplaceText(const PsrContent& content, const PageText& page,
                                                   const TextFlow& flow, std::span<const TextCell> cells,
                                                   TextStretch stretch, std::u16string_view newText,
                                                   const TextEncoder& encode, const OtherFontEncoder& encodeInOther,
                                                   MovedLine* moved) {
    if (stretch.IsEmpty() || stretch.end > flow.text.size()) return {};
    Replacement replacement(content, page, flow, cells, encode, encodeInOther);
    std::optional<std::vector<StringEdit>> edits = replacement.Replace(stretch, newText);
    if (moved) *moved = replacement.Moved();
    return edits;
}

}  // namespace tavro
