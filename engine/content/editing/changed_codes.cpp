/*
 * Turns a change of page text into edits of the strings that show it: the range of bytes that
 * goes, and the codes that come in its place. CodesFor first spreads the change over the runs it
 * touches, giving the whole new text to one of them and emptying the others, then encodes run by
 * run and gives up altogether when one fails. Encoding goes from the whole text in the run's own
 * font to single words, and from there to letters of another font. AddCopies needs the edits of
 * that first step, and carries the change over to shadows and other copies, where text that can't
 * be encoded is at least removed.
 */
#include "engine/content/editing/changed_codes.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "engine/content/editing/line_shift.h"
#include "engine/content/editing/text_copies.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/characters.h"
#include "engine/content/reading/joined_letters.h"
#include "engine/content/reading/text_line.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr double kBlankWidth = 300;  // in thousandths of the size of the letters

// Gives exactly one char for each UTF-16 unit, so that unit offsets into a run's text also fit the
// result. Trace cuts it at such offsets.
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

// A unit takes the first candidate that folds back to it: "a" is 97, less 32 is 65, and "A" folds
// to 97 again. A unit without such a candidate stays as it is.
std::u16string Capitals(std::u16string text) {
    constexpr int kDistances[] = {32, 1, 80};  // from a small letter to its capital, in the scripts that have them
    for (char16_t& unit : text) {
        for (const int distance : kDistances) {
            const auto capital = static_cast<char16_t>(unit - distance);
            // The first test drops candidates that have wrapped round below zero, the second those
            // that are no capitals, and the third capitals of some other letter.
            if (unit <= distance || capital == base::FoldCase(capital) || base::FoldCase(capital) != unit) continue;
            unit = capital;
            break;
        }
    }
    return text;
}

// Thai and Lao letters stand by themselves as long as none carries a mark.
bool StandsByItself(std::u16string_view word) {
    // Passes units below U+0300 and those from U+0E00 to U+0EFF, unless they belong to the letter
    // before them. For a visible word that is reordered, this decides whether its own font may be
    // tried at all.
    return std::ranges::none_of(word, [](char16_t unit) {
        return base::BelongsToLast(unit) || (unit >= 0x300 && (unit < 0x0E00 || unit >= 0x0F00));
    });
}

// Units of a run that make room for a text.
struct RunEdit {
    // Where from equals to, no letter goes: the part then only marks the place of an insertion or
    // of a gap.
    RunPart part;
    // In the order of AsDrawn. It is empty in all edits of a change but the first, whose run shows
    // the new text.
    std::u16string text = {};
    bool closesGap = false;
    double smallCapitals = 1;  // how large letters behind an initial are against it
};

class CodeFinder : PlacedText {
  public:
    CodeFinder(const EditedText& edited, const TextChange& change)
        : PlacedText(edited.page, edited.flow), edited_(edited), change_(change) {}

    // All or nothing: a single run that can't be changed or encoded drops the edits of the others
    // too, so no half of a change gets out. An empty vector is no failure, but means that no
    // string has to change.
    std::optional<std::vector<StringEdit>> Find() const {
        const std::optional<std::vector<RunEdit>> runEdits = RunEdits();
        if (!runEdits) return {};
        std::vector<StringEdit> edits;
        for (const RunEdit& edit : *runEdits) {
            auto encoded = CanChange(page_.Run(edit.part.run)) ? StringEditFor(edit) : std::nullopt;
            if (!encoded) return {};
            edits.push_back(std::move(*encoded));
        }
        return AddRestOfActualTexts(edits) ? std::optional(std::move(edits)) : std::nullopt;
    }

    // A shadow must not go on showing the old text.
    void AddRepeats(std::vector<StringEdit>& edits) const {
        // The count is taken before the loop, so that appended edits are not searched for repeats
        // in turn. Elements are reached by index because push_back may move them.
        for (size_t i = 0, count = edits.size(); i < count; ++i) {
            const TextRun& changed = page_.Run(edits[i].run);
            for (const TextRun& run : page_.runs) {
                // Equal bytes in the same font are what allows the edit to be taken over with only
                // its run exchanged: its byte range and its codes then fit the other string as
                // well.
                if (run.raw != changed.raw || run.font != changed.font || run.text.empty() || &run == &changed)
                    continue;
                if (run.isHidden || !CanChange(run) || !IsRepeated(run, changed)) continue;
                edits.push_back(edits[i]);
                edits.back().run = static_cast<int32_t>(&run - page_.runs.data());
            }
        }
    }

    // Nor may one in another font or in other strings, be it only there to be found.
    void AddCopies(std::vector<StringEdit>& edits) const {
        const std::vector<StringEdit> known = edits;
        const auto isKnown = [&](const StringEdit& edit) {
            return std::ranges::any_of(known, [&](const StringEdit& one) {
                const bool isSame = one.start == edit.start && one.end == edit.end;
                // Two insertions at the same byte, say 5 to 5, do not overlap by the second test,
                // as 5 is not less than 5. Only the comparison of both ends finds them to be the
                // same.
                return one.run == edit.run && (isSame || std::max(one.start, edit.start) < std::min(one.end, edit.end));
            });
        };
        const TextStretch lines{LineAround(change_.start).start, LineAround(change_.end).end};
        TextChange change = change_;
        change.besideJoined.reset();  // a copy may have another font
        for (const TextCopy& copy : CopiesOf(page_, flow_, lines)) {
            TextFlow flow = flow_;
            // The places of the copy take the position of the lines they repeat, so the offsets of
            // the change hold for them unaltered. This is done on a fresh flow for each copy, and
            // the page's own stays as it was.
            std::ranges::copy(copy, flow.places.begin() + static_cast<ptrdiff_t>(lines.start));
            const EditedText edited{edited_.content, page_, flow, edited_.cells, edited_.encode, edited_.encodeInOther};
            for (StringEdit& edit : CodeFinder(edited, change).EditsOfCopy()) {
                if (!isKnown(edit)) edits.push_back(std::move(edit));
            }
        }
    }

    // Only the letters that the run's font lacks leave it, but for scripts whose letters are joined.
    bool EncodeWord(const TextRun& run, std::u16string_view word, std::vector<CodePiece>& codes) const {
        // Visible letters that are reordered depend on one another, so such a word goes to the
        // other font as a whole and is never split into letters. Invisible text skips this, as its
        // look doesn't matter.
        if (IsReordered(word) && !run.isInvisible) {
            return (StandsByItself(word) && EncodeInOwnFont(run, word, codes)) ||
                   (CanLeaveFont(run) && edited_.encodeInOther(*run.font, word, codes));
        }
        if (EncodeInOwnFont(run, word, codes)) return true;
        if (!CanLeaveFont(run)) return false;
        // The word comes in the order in which it is drawn. Turning it once more gives the reading
        // order that the other font's encoder gets.
        if (std::ranges::any_of(word, IsRightToLeft)) return edited_.encodeInOther(*run.font, AsDrawn(word), codes);
        // Steps by code points and not by units, so that a surrogate pair stays in one piece. On
        // failure the codes of earlier letters remain in the list, and the caller has to drop
        // them.
        for (size_t start = 0, end = 0; start < word.size(); start = end) {
            base::NextCodePoint(word, end);
            const std::u16string_view letter = word.substr(start, end - start);
            if (!EncodeInOwnFont(run, letter, codes) && !edited_.encodeInOther(*run.font, letter, codes)) return false;
        }
        return true;
    }

  private:
    std::optional<std::vector<RunEdit>> RunEdits() const {
        std::vector<RunEdit> edits;
        for (const RunPart& part : PartsIn(change_.start, change_.end)) edits.push_back({part});
        if (edits.empty() && !change_.text.empty()) {
            const std::optional<RunEdit> insertion = Insertion();
            if (!insertion) return {};
            edits.push_back(*insertion);
        }
        // Has to be measured before PreferOwnFont changes the order, since it compares the first
        // run, with the initial, to the second. Where it finds small capitals, the order stays.
        const double smallCapitals = SmallCapitalsOf(edits);
        if (edits.size() > 1 && smallCapitals == 1) PreferOwnFont(edits);
        // The first run takes all of the new text. With a word spread over three runs, the other
        // two keep their empty text and lose their letters.
        if (!edits.empty()) edits[0].text = AsDrawn(change_.text), edits[0].smallCapitals = smallCapitals;
        CloseGaps(edits);
        return edits;
    }

    // No letter gives way: the text goes behind the one before it, or else in front of the next one.
    std::optional<RunEdit> Insertion() const {
        // Text goes behind the letter before it, unless it opens a word; then it holds on to the
        // letter at the end of the change.
        const bool isBehind = RunAt(change_.start - 1) && !OpensWord(change_);
        size_t place = isBehind ? change_.start - 1 : change_.end;
        if (!RunAt(place)) return {};
        // Behind a letter means to its right where the text reads right, and to its left where it
        // reads left. In front of a letter it is the other way round.
        bool isToTheRight = isBehind != flow_.places[place].readsLeft;
        // In a line that is read to the left, a word behind a number stands to the left of it.
        const auto isInNumber = [&](size_t i) { return RunAt(i) && !flow_.places[i].readsLeft; };
        if (isInNumber(place) && std::ranges::any_of(change_.text, IsRightToLeft) && ReadsLeft(LineAround(place))) {
            while (isInNumber(isBehind ? place - 1 : place + 1)) place += isBehind ? size_t{0} - 1 : 1;
            isToTheRight = !isBehind;
        }
        const TextRun* run = RunAt(place);
        const size_t glyph = run->GlyphOfUnit(static_cast<size_t>(flow_.places[place].unit));
        const auto unit = static_cast<int32_t>(isToTheRight ? run->UnitEnd(glyph) : run->glyphs[glyph].unit);
        return RunEdit{{flow_.places[place].run, unit, unit}};
    }

    // Where the text that goes was spread over the strings of one operation, so do the distances between them.
    void CloseGaps(std::vector<RunEdit>& edits) const {
        for (size_t place = change_.start; place < change_.end; ++place) {
            const bool isBlank = !RunAt(place);
            const TextRun *one = RunAt(isBlank ? place - 1 : place), *other = RunAt(place + 1);
            // The distance from the last letter that goes to the first one that stays is not part
            // of the old text, and is kept.
            if (!isBlank && place + 1 == change_.end) continue;
            if (!one || !other || one == other || one->OpSeq != other->OpSeq) continue;
            // The mark goes to the later of the two strings, with an empty part, so that none of
            // its letters are lost. These edits come last, and the first one remains the one with
            // the new text.
            edits.push_back({{static_cast<int32_t>(std::max(one, other) - page_.runs.data()), 0, 0}, {}, true});
        }
    }

    // Where a word begins with a letter that another font has lent, the rest of it tells the font for a new one.
    void PreferOwnFont(std::vector<RunEdit>& edits) const {
        if (change_.text.empty() || std::ranges::any_of(change_.text, IsRightToLeft)) return;
        const TextRun& first = page_.Run(edits[0].part.run);
        // Tries the whole text in the run's own font and throws the codes away. Only runs on the
        // baseline of the first one count, or the text would land on another line.
        const auto shows = [&](const RunEdit& edit) {
            std::vector<CodePiece> codes;
            const TextRun& run = page_.Run(edit.part.run);
            return ShareBaseline(first, run) && EncodeInOwnFont(run, change_.text, codes);
        };
        const auto found = std::ranges::find_if(edits, shows);
        if (found != edits.end()) std::iter_swap(edits.begin(), found);
    }

    // Gives 1, which means no small capitals, unless there are two runs to compare and the new
    // text has capitals and no small letters.
    double SmallCapitalsOf(std::span<const RunEdit> edits) const {
        if (edits.size() < 2 || std::ranges::none_of(change_.text, IsCapital) ||
            std::ranges::any_of(change_.text, base::IsLowerCase))
            return 1;
        return ScaleOfSmallCapitals(page_.Run(edits[0].part.run), page_.Run(edits[1].part.run));
    }

    std::optional<StringEdit> StringEditFor(const RunEdit& edit) const {
        const TextRun& run = page_.Run(edit.part.run);
        const auto from = static_cast<size_t>(edit.part.from), to = static_cast<size_t>(edit.part.to);
        const auto byteOf = [&](size_t unit) -> size_t {
            // A unit behind the last one has no glyph, so the end of the text stands for the end
            // of the bytes.
            return unit < run.text.size() ? run.glyphs[run.GlyphOfUnit(unit)].byte : run.raw.size();
        };
        StringEdit result{edit.part.run, byteOf(from), byteOf(to), {}, edit.closesGap};
        // Has to return before the next line, which would widen the edit to the whole string where
        // the run has an actual text, and so delete its glyphs.
        if (edit.closesGap) return result.start = result.end = 0, result;
        // The characters of an actual text need not match the glyphs one by one, so no part of the
        // string can be cut out for some of them, and all of it is replaced.
        if (ActualTextOf(&run)) result.start = 0, result.end = run.raw.size();
        const std::u16string_view old = std::u16string_view(run.text).substr(from, to - from);
        const bool isEncoded =
            edit.smallCapitals < 1
                ? EncodeSmallCapitals(run, old, edit, result.codes)
                : Encode(run, old, IsSmallCapital(run) ? Capitals(edit.text) : edit.text, result.codes);
        if (edited_.isTraced) Trace(edit, isEncoded ? &result : nullptr);
        return isEncoded ? std::optional(result) : std::nullopt;
    }

    bool Encode(const TextRun& run, std::u16string_view old, std::u16string text, std::vector<CodePiece>& codes) const {
        std::ranges::replace(text, u'\n', u' ');
        const bool isPlain = std::ranges::none_of(text, IsArabicLetter) && (run.isInvisible || !IsReordered(text));
        const bool hasBlank = text.find(u' ') == text.npos || HasBlank(run, old);
        // A failed try appends nothing, so the way by words below starts from the same codes.
        if (isPlain && hasBlank && EncodeInOwnFont(run, text, codes)) return true;
        // The end is included so that a blank at the end counts: "ab " gives "ab" and then, from 3
        // to 3, an empty word with the blank in front of it. Word by word, one that needs another
        // font leaves the rest in their own.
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

    // Cuts the bytes behind each code with an excess that the font doesn't tell, and puts a number
    // there to make up for it: an excess of 0.05 gives 50. Empty text doesn't ask the encoder and
    // gives one empty piece, so clearing a run succeeds. Nothing is appended on failure.
    bool EncodeInOwnFont(const TextRun& run, std::u16string_view text, std::vector<CodePiece>& codes) const {
        std::string bytes;
        if (!text.empty() && !edited_.encode(*run.font, text, bytes)) return false;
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

    // Word spacing may make a blank as wide as the gap between columns: none for two new words in place of one.
    bool HasBlank(const TextRun& run, std::u16string_view old) const {
        constexpr double kWidest = 1.1;  // of the size of the letters; ideographs have blanks as wide as they are
        std::vector<CodePiece> blank;
        // A blank in the old text shows that blanks of this width already serve here. Otherwise it
        // is measured with the spacing in force: at a size of 10 it must stay below 11.
        return EncodeInOwnFont(run, u" ", blank) &&
               (old.find(u' ') != old.npos ||
                WidthOfCodes(run, TextStateAt(edited_.content, run.opIndex), blank) * run.scale < kWidest * run.size);
    }

    static CodePiece Gap(const TextRun& run) {
        // As in a TJ array, a positive number moves the next glyph back on a horizontal line but
        // onwards in a vertical one, hence the two signs. With an em of 1 the gap is -300 or 300.
        return {.number = kBlankWidth * run.font->em * (run.font->face->IsVertical() ? 1 : -1)};
    }

    // Letters of another font have to stand the same way, and a Tf has to lead back to the run's own font.
    bool CanLeaveFont(const TextRun& run) const {
        const PageFont::Type3* type3 = run.font->face->AsType3();
        const bool isUpright = !type3 || (!type3->isUpsideDown && run.toPage.Determinant() > 0);
        // Without an alias in the text state there is no name by which a Tf could lead back.
        return edited_.encodeInOther && isUpright && !run.font->face->IsVertical() && !run.font->isOfExtGState &&
               !TextStateAt(edited_.content, run.opIndex).fontAlias.empty();
    }

    // The first letters on the line are the last of the word.
    bool EncodeJoined(const TextRun& run, std::u16string_view word, bool isFirst, bool isLast,
                      std::vector<CodePiece>& codes) const {
        const std::u16string asRead = AsDrawn(word);
        const auto& [before, behind] = change_.besideJoined.value_or(std::pair<std::u16string, std::u16string>());
        // The words come as drawn, from the left, so the last one is read first and is the one
        // that joins the letters before the change. The first one drawn joins those behind it.
        std::optional<std::string> own =
            JoinedLetters(page_, flow_, *run.font).Encode(isLast ? before : u"", asRead, isFirst ? behind : u"");
        if (own) codes.push_back({std::move(*own)});
        // An optional still counts as filled after its string has been moved out. Another font is
        // out of the question where the word has to join letters that stay.
        return own || (!change_.besideJoined && CanLeaveFont(run) && edited_.encodeInOther(*run.font, asRead, codes));
    }

    // Letters behind others are small, and initials, digits and signs are not.
    bool EncodeSmallCapitals(const TextRun& run, std::u16string_view old, const RunEdit& edit,
                             std::vector<CodePiece>& codes) const {
        // In "ANNA 2" this makes three stretches: "A" in full size, "NNA" small, and " 2" in full
        // size, since neither the blank nor the digit is a letter.
        const auto isSmall = [&](size_t i) {
            return i > 0 && base::IsLetter(edit.text[i]) && base::IsLetter(edit.text[i - 1]);
        };
        for (size_t from = 0, to = 0; from < edit.text.size(); from = to) {
            while (to < edit.text.size() && isSmall(to) == isSmall(from)) ++to;
            const size_t first = codes.size();
            if (!Encode(run, old, edit.text.substr(from, to - from), codes)) return false;
            if (!isSmall(from)) continue;
            // Only the pieces that this stretch has added are made smaller, from the count taken
            // before encoding. The width shrinks with the size so that later measuring agrees.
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
        // Glyphs that decode to "ANNA" under an actual text of "anna" pass. New text then has to
        // be encoded as capitals, or its letters would look unlike their neighbours.
        return drawn != run.text && base::Folded(drawn) == run.text;
    }

    // The glyphs of an actual text go together, also those that have none of its characters. Those of several lines
    // would end up on one.
    bool AddRestOfActualTexts(std::vector<StringEdit>& edits) const {
        const ActualText* last = nullptr;
        for (size_t i = 0, count = edits.size(); i < count; ++i) {
            const TextRun& changed = page_.Run(edits[i].run);
            const ActualText* actual = ActualTextOf(&changed);
            // Edits that follow one another in the same actual text are handled once, or its
            // silent strings would be added again for each.
            if (!actual || std::exchange(last, actual) == actual) continue;
            for (size_t index = actual->firstRun; index < actual->endRun; ++index) {
                const TextRun& run = page_.runs[index];
                if (!CanChange(run) || !ShareBaseline(changed, run)) return false;
                if (run.text.empty()) edits.push_back({static_cast<int32_t>(index), 0, run.raw.size(), {}});
            }
        }
        for (size_t i = 0, count = edits.size(); i < count; ++i) {
            const TextRun& changed = page_.Run(edits[i].run);
            // Silent strings behind a run go with it only if its last letters do. An insertion
            // removes nothing, and an edit that ends earlier leaves the end of the string in
            // place.
            if (ActualTextOf(&changed) || edits[i].start == edits[i].end || edits[i].end < changed.raw.size()) continue;
            for (size_t silent = 1; silent <= SilentRunsBehind(changed); ++silent) {
                const int32_t index = edits[i].run + static_cast<int32_t>(silent);
                edits.push_back({index, 0, page_.Run(index).raw.size(), {}});
            }
        }
        return true;
    }

    // The old text goes also where the new one can't be shown.
    std::vector<StringEdit> EditsOfCopy() const {
        // A copy that shows none of the letters that go has nothing to change. An insertion has no
        // such letters and is tried anyway.
        const bool isThere = change_.start == change_.end || !PartsIn(change_.start, change_.end).empty();
        std::vector<StringEdit> edits;
        for (RunEdit& edit : (isThere ? RunEdits() : std::nullopt).value_or(std::vector<RunEdit>())) {
            if (!CanChange(page_.Run(edit.part.run))) continue;
            std::optional<StringEdit> encoded = StringEditFor(edit);
            if (!encoded) edit.text.clear();
            // The second call can't fail, as empty text can be encoded in any run, so the result
            // may be taken without a test.
            edits.push_back(encoded ? std::move(*encoded) : *StringEditFor(edit));
        }
        return AddRestOfActualTexts(edits) ? edits : std::vector<StringEdit>();
    }

    void Trace(const RunEdit& edit, const StringEdit* encoded) const {
        const int32_t k = edit.part.run;
        const TextRun& run = page_.Run(k);
        const std::string text = Printable(run.text), alias(TextStateAt(edited_.content, run.opIndex).fontAlias);
        const std::string newText = text.substr(0, static_cast<size_t>(edit.part.from)) + Printable(edit.text) +
                                    text.substr(static_cast<size_t>(edit.part.to));
        std::fprintf(stderr, "[psr]   run %d OpSeq=%d alias=%s text='%s' raw=%s -> '%s'\n", k, run.OpSeq, alias.c_str(),
                     text.c_str(), base::ToLowerAscii(BytesToHex(run.raw)).c_str(), newText.c_str());
        if (!encoded) return void(std::fprintf(stderr, "[psr]   encode FAILED k=%d (font found)\n", k));
        // The length of the string after the edit: 10 bytes of which 4 go, with 6 new ones, make
        // 12.
        size_t length = run.raw.size() - (encoded->end - encoded->start);
        for (const CodePiece& piece : encoded->codes) length += piece.bytes.size();
        const auto occurrence =
            std::ranges::count(page_.runs.begin(), page_.runs.begin() + k + 1, run.raw, &TextRun::raw);
        std::fprintf(stderr, "[psr]   splice k=%d occ=%d cntK=1 newB.len=%zu\n", k, static_cast<int>(occurrence),
                     length);
    }

    // Both are references, so the finder must not outlive what it was made from. Finders here are
    // locals or temporaries that end with their call.
    const EditedText& edited_;
    const TextChange& change_;
};

}  // namespace

std::optional<std::vector<StringEdit>> CodesFor(const EditedText& edited, const TextChange& change) {
    return CodeFinder(edited, change).Find();
}

void AddCopies(const EditedText& edited, const TextChange& change, std::vector<StringEdit>& edits) {
    const CodeFinder finder(edited, change);
    // Repeats come first so that AddCopies finds them among the known edits and doesn't change the
    // same string twice.
    finder.AddRepeats(edits);
    finder.AddCopies(edits);
}

bool EncodeWord(const EditedText& edited, const TextRun& run, std::u16string_view word, std::vector<CodePiece>& codes) {
    // The empty change lives until the end of this statement, which is enough: encoding a single
    // word doesn't look at it.
    return CodeFinder(edited, {}).EncodeWord(run, word, codes);
}

bool TraceReplacement(std::span<const RunPart> parts, std::u16string_view oldText, std::u16string_view newText) {
    // The environment is read at the first call only, and setting the variable later has no
    // effect.
    static const bool isSet = std::getenv("TAVRO_PSR_DEBUG") != nullptr;
    if (!isSet || parts.size() < 2) return false;
    std::fprintf(stderr, "[psr] multi: runs %d..%d old='%s' new='%s'\n", parts.front().run, parts.back().run,
                 Printable(oldText).c_str(), Printable(newText).c_str());
    return true;
}

}  // namespace tavro
