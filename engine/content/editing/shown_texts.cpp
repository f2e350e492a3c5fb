#include "engine/content/editing/shown_texts.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <unordered_map>

#include "engine/api/page_objects.h"
#include "engine/content/editing/line_shift.h"
#include "engine/content/operators/text_state.h"
#include "engine/content/reading/characters.h"
#include "platform/base/text.h"
#include "platform/base/text_direction.h"

namespace tavro {
namespace {

bool IsAlike(const PsrColorRecord* one, const PsrColorRecord* other) {
    if (one == other) return true;
    return one && other && one->space == other->space &&
           std::equal(one->components, one->components + one->count, other->components,
                      other->components + other->count);
}

constexpr double kWidestGap = 0.45;  // of the size; a blank may be set wide behind itself

class TextFinder {
  public:
    TextFinder(const PsrContent& content, const PageText& page, const TextFlow& flow, const DisplayList& objects,
               std::span<const int32_t> known)
        : content_(content), page_(page), flow_(flow), known_(known) {
        for (size_t i = 0; i < objects.commands.size(); ++i) {
            if (objects.commands[i].kind != kPsrText) continue;
            const auto op = static_cast<size_t>(objects.ranges[i].first);
            records_.resize(std::max(records_.size(), op + 1));
            records_[op] = static_cast<const PsrTextRecord*>(objects.commands[i].data);
            objects_.resize(records_.size(), -1);
            objects_[op] = static_cast<int32_t>(i);
        }
        found_.textOfOp.assign(records_.size(), -1);
        FindCrossings();
    }

    ShownTexts Find() {
        for (size_t place = 0; place < flow_.places.size(); ++place) AddPlace(place);
        for (ShownText& text : found_.texts) Trim(text.stretch);
        for (const auto& [op, crossedOut] : found_.crossings) {
            const int32_t text = TextOf(page_.Run(crossedOut));
            if (text < 0) continue;
            found_.texts[static_cast<size_t>(text)].ops.push_back(op);
            found_.textOfOp[static_cast<size_t>(op)] = text;
        }
        AddRepeats();
        return std::move(found_);
    }

  private:
    int32_t& TextOf(const TextRun& run) { return found_.textOfOp[static_cast<size_t>(run.opIndex)]; }
    int32_t TextOf(const TextRun& run) const { return found_.textOfOp[static_cast<size_t>(run.opIndex)]; }

    // How much of a stretch of the line has letters of a run. What is typed on the dots or the line of a form crosses
    // nothing out.
    static double LettersWithin(const TextRun& line, const CharExtent& stretch, const TextRun& run) {
        if (PlaceAlong(line, run, 0) >= stretch.end || PlaceAlong(line, run, run.advance) <= stretch.start) return 0;
        double width = 0;
        for (size_t i = 0; i < run.text.size(); ++i) {
            if (!base::IsLetterOrDigit(run.text[i])) continue;
            const CharExtent letter = CharOffsetInRun(run, i);
            width += std::max(0.0, std::min(PlaceAlong(line, run, letter.end), stretch.end) -
                                       std::max(PlaceAlong(line, run, letter.start), stretch.start));
        }
        return width;
    }

    // Office programs cross words out with letters that they draw over them: "XXXX", "////".
    void FindCrossings() {
        constexpr std::u16string_view kSigns = u"Xx/-\u2013\u2014=";
        constexpr double kLeastCovered = 0.6;  // with letters; there are blanks between words
        constexpr float kOtherSize = 0.25F;
        const auto isSign = [&](const TextRun& run) {
            return !run.isHidden && !run.text.empty() && kSigns.find(run.text[0]) != kSigns.npos &&
                   run.text.find_first_not_of(run.text[0]) == run.text.npos;
        };
        const std::vector<TextRun>& runs = page_.runs;
        for (auto first = runs.begin(), end = first; first != runs.end(); first = end) {
            end = std::find_if(first, runs.end(), [&](const TextRun& run) { return run.opIndex != first->opIndex; });
            const bool isRow =
                first->opIndex >= 0 && isSign(*first) && std::all_of(first, end, [&](const TextRun& run) {
                    return isSign(run) && run.text[0] == first->text[0];
                });
            if (!isRow || (end - first == 1 && first->text.size() == 1)) continue;
            const CharExtent row{PlaceAlong(*first, *first, 0), PlaceAlong(*first, end[-1], end[-1].advance)};
            double covered = 0, most = 0;
            int32_t crossedOut = -1;
            for (auto run = runs.begin(); run != first; ++run) {
                if (run->opIndex < 0 || run->isHidden || isSign(*run) || !ShareBaseline(*first, *run)) continue;
                if (std::abs(first->size - run->size) > kOtherSize * run->size) continue;  // as of a watermark
                const double common = LettersWithin(*first, row, *run);
                covered += common;
                if (common > most) crossedOut = static_cast<int32_t>(run - runs.begin());
                most = std::max(most, common);
            }
            if (covered >= kLeastCovered * (row.end - row.start)) found_.crossings[first->opIndex] = crossedOut;
        }
    }

    void AddPlace(size_t place) {
        const int32_t index = flow_.places[place].run;
        if (index < 0 || page_.Run(index).opIndex < 0) return;
        const TextRun& run = page_.Run(index);
        if (found_.crossings.contains(run.opIndex)) return;
        int32_t& text = TextOf(run);
        if (text < 0) {
            text = place > 0 && (BelongsToTextBefore(place) || IsWithinOperation(place))
                       ? TextOf(page_.Run(flow_.places[place - 1].run))
                       : static_cast<int32_t>(found_.texts.size());
            if (text == static_cast<int32_t>(found_.texts.size())) {
                found_.texts.push_back({{place, place}, {}, objects_[static_cast<size_t>(run.opIndex)]});
            }
            found_.texts[static_cast<size_t>(text)].ops.push_back(run.opIndex);
        }
        // Where pieces of both directions are mixed, an operation may come again behind others, and one that goes back
        // may have a sign on a line of its own: that part is left out.
        TextStretch& stretch = found_.texts[static_cast<size_t>(text)].stretch;
        const bool isNext = std::all_of(flow_.places.begin() + static_cast<ptrdiff_t>(stretch.end),
                                        flow_.places.begin() + static_cast<ptrdiff_t>(place),
                                        [](const TextPlace& between) { return between.run < 0; }) &&
                            flow_.text.find(u'\n', stretch.end) >= place;
        if (isNext) stretch.end = place + 1;
    }

    // Whether a sign that another font draws stands in the room that a number leaves for it: "-₹5.00".
    bool IsWithinOperation(size_t place) const {
        const int32_t before = flow_.places[place - 1].run, run = flow_.places[place].run;
        if (page_.hasRightToLeft || before < 0 || page_.Run(before).opIndex < 0 || TextOf(page_.Run(before)) < 0)
            return false;
        const auto next = std::find_if(flow_.places.begin() + static_cast<ptrdiff_t>(place), flow_.places.end(),
                                       [&](const TextPlace& one) { return one.run != run; });
        return next != flow_.places.end() && next->run >= 0 &&
               page_.Run(next->run).opIndex == page_.Run(before).opIndex;
    }

    // Whether a place in another operation than the one before it belongs to the same text.
    bool BelongsToTextBefore(size_t place) const {
        // Vowel signs that are drawn by themselves stand over and below their letter, whose neighbour is the next
        // letter.
        size_t last = place - 1;
        while (last > 0 && flow_.places[last].run >= 0 && base::IsMark(flow_.text[last])) --last;
        const TextPlace &one = flow_.places[last], &other = flow_.places[place];
        if (one.run < 0 || page_.Run(one.run).opIndex < 0 || found_.crossings.contains(page_.Run(one.run).opIndex))
            return false;
        if (IsLeaderAt(place - 1) != IsLeaderAt(place)) return false;
        const TextRun &before = page_.Run(one.run), &run = page_.Run(other.run);
        const int32_t text = KnownTextOf(before), next = KnownTextOf(run);
        if (text >= 0 && next >= 0) return text == next;
        // What another font has lent letters to goes on in its own.
        const TextRun& first =
            page_.Run(flow_.places[found_.texts[static_cast<size_t>(TextOf(before))].stretch.start].run);
        const bool looksAlike = LooksAlike(before, run) || LooksAlike(first, run) || LendsLetters(before, run) ||
                                (one.readsLeft != other.readsLeft && LendsNumbers(before, run)) ||
                                (HasSizeLike(before, run) &&
                                 (IsWithinNumber(place) || (IsWithinWord(place) && IsPaintedAlike(before, run))));
        return looksAlike && (base::IsMark(flow_.text[place]) || Touches(last, place));
    }

    // Small capitals have a font of their own, and so may a letter or a ligature.
    bool IsWithinWord(size_t place) const {
        const auto isOfWord = [&](size_t at) {
            return base::IsLetter(flow_.text[at]) && !IsIdeographic(flow_.text[at]);  // no blanks part these
        };
        return isOfWord(place - 1) && isOfWord(place) &&
               flow_.places[place - 1].readsLeft == flow_.places[place].readsLeft;
    }

    // The point, comma or minus of a number may have another font than its digits, as in formulas. In another colour it
    // parts numbers, such as links to pages. Commas and colons part them as well: those of a list have room behind
    // them, "[0, 1]", or are an index or marks of notes, and a volume looks different from its pages.
    bool IsWithinNumber(size_t place) const {
        constexpr std::u16string_view kSigns = u".,:'\u2019/-\u2010\u2011\u2012\u2013\u2212";
        constexpr double kRoom = 0.08;  // of the size
        const auto isDigit = [&](size_t at) { return at < flow_.text.size() && base::IsDigit(flow_.text[at]); };
        const size_t sign = isDigit(place) ? place - 1 : place;
        if (kSigns.find(flow_.text[sign]) == kSigns.npos || !isDigit(sign - 1) || !isDigit(sign + 1)) return false;
        const TextRun &before = page_.Run(flow_.places[sign - 1].run), &run = page_.Run(flow_.places[sign].run),
                      &behind = page_.Run(flow_.places[sign + 1].run);
        // What stands in front of the sign may be an exponent, which is a text of its own.
        if (sign < place && (before.opIndex < 0 || TextOf(before) != TextOf(run))) return false;
        const bool isComma = flow_.text[sign] == u',';
        if ((isComma || flow_.text[sign] == u':') && (behind.opIndex < 0 || !LooksAlike(before, behind))) return false;
        if (!IsPaintedAlike(before, run)) return false;
        return !isComma || (!HangsOnOther(sign - 1) &&
                            GapBetween(ExtentAlong(run, sign), ExtentAlong(run, sign + 1)) < kRoom * run.size);
    }

    // An index and a raised mark are smaller than what stands in front of them, and on a line of their own.
    bool HangsOnOther(size_t place) const {
        constexpr float kSmaller = 0.9F;
        constexpr double kLineTolerance = 0.05;  // of the size
        const TextRun& run = page_.Run(flow_.places[place].run);
        while (place > 0 && flow_.places[place - 1].run >= 0) {
            const TextRun& before = page_.Run(flow_.places[--place].run);
            if (run.size < kSmaller * before.size && !ShareBaseline(before, run, kLineTolerance)) return true;
        }
        return false;
    }

    int32_t KnownTextOf(const TextRun& run) const {
        const auto op = static_cast<size_t>(run.opIndex);
        return op < known_.size() ? known_[op] : -1;
    }

    // A heading, the dots behind it and its page number are three texts.
    bool IsLeaderAt(size_t place) const {
        constexpr size_t kLeastDots = 4;
        size_t from = place, to = place;
        while (from > 0 && place - from < kLeastDots && IsDot(flow_.text[from - 1])) --from;
        while (to < flow_.text.size() && to - place < kLeastDots && IsDot(flow_.text[to])) ++to;
        return to > place && to - from >= kLeastDots;
    }

    bool LooksAlike(const TextRun& one, const TextRun& other) const {
        // A font that a producer has cut up is still one.
        const bool isOneFont = one.font == other.font || (!one.font->face->BaseName().empty() &&
                                                          one.font->face->BaseName() == other.font->face->BaseName());
        return isOneFont && HasSizeOf(one, other) && IsPaintedAlike(one, other);
    }

    // Whether one run goes on where the other ends, and has letters that the other's font lacks.
    bool LendsLetters(const TextRun& one, const TextRun& other) const {
        const auto lacks = [](const TextRun& run, std::u16string_view text) {
            std::string bytes;
            return !run.font->face->Encode(text, bytes);
        };
        if (one.opIndex >= other.opIndex) return false;
        const auto ops = content_.ops.begin();
        const bool goesOn = std::none_of(ops + one.opIndex + 1, ops + other.opIndex + 1,
                                         [](const PsrOp& op) { return PlacesText(op.op); });
        return goesOn && HasSizeLike(one, other) && (lacks(one, other.text) || lacks(other, one.text)) &&
               IsPaintedAlike(one, other);
    }

    // Fonts of Arabic or Hebrew letters often have no digits.
    bool LendsNumbers(const TextRun& one, const TextRun& other) const {
        const bool isBold = one.font->face->LookOfLetters().isBold.value_or(false),
                   isOtherBold = other.font->face->LookOfLetters().isBold.value_or(false);
        return isBold == isOtherBold && HasSizeOf(one, other) && IsPaintedAlike(one, other);
    }

    // Letters of another font may be a little higher or lower. A large initial stands for itself.
    static bool HasSizeLike(const TextRun& one, const TextRun& other) {
        constexpr float kAlikeSize = 0.4F;
        return std::abs(one.size - other.size) <= kAlikeSize * one.size;
    }

    static bool HasSizeOf(const TextRun& one, const TextRun& other) {
        constexpr float kSameSize = 0.02F;
        return std::abs(one.size - other.size) <= kSameSize * one.size;
    }

    bool IsPaintedAlike(const TextRun& one, const TextRun& other) const {
        const PsrTextRecord *a = records_[static_cast<size_t>(one.opIndex)],
                            *b = records_[static_cast<size_t>(other.opIndex)];
        if (!a || !b || !a->measure || !b->measure) return true;
        return a->measure->renderMode == b->measure->renderMode &&
               IsAlike(a->measure->fillColor, b->measure->fillColor) &&
               IsAlike(a->measure->strokeColor, b->measure->strokeColor);
    }

    bool Touches(size_t last, size_t place) const {
        constexpr double kLineTolerance = 0.1;  // of the size
        const TextPlace &one = flow_.places[last], &other = flow_.places[place];
        const TextRun &before = page_.Run(one.run), &run = page_.Run(other.run);
        CharExtent end = ExtentAlong(before, last), start = ExtentAlong(before, place);
        end.end = std::max(end.end, EndOfSilentRuns(before));
        if (one.readsLeft != other.readsLeft) {
            end = PieceAlong(before, last, -1);
            start = PieceAlong(before, place, 1);
        }
        const double above = before.toPage.Inverted().Apply(Point{run.X(), run.Y()}).y;
        return std::abs(GapBetween(end, start)) <= kWidestGap * run.size &&
               std::abs(above) <= kLineTolerance * before.fontSize;
    }

    static double GapBetween(const CharExtent& one, const CharExtent& other) {
        return std::max(other.start - one.end, one.start - other.end);
    }

    CharExtent ExtentAlong(const TextRun& line, size_t place) const {
        const TextRun& run = page_.Run(flow_.places[place].run);
        const CharExtent own = CharOffsetInRun(run, static_cast<size_t>(flow_.places[place].unit));
        const auto [start, end] = std::minmax({PlaceAlong(line, run, own.start), PlaceAlong(line, run, own.end)});
        return {start, end};
    }

    // A number or a foreign word in a line that reads the other way stands there as a whole: its neighbours are those
    // of its ends, whichever letter is read first.
    CharExtent PieceAlong(const TextRun& line, size_t place, ptrdiff_t step) const {
        CharExtent piece = ExtentAlong(line, place);
        const bool readsLeft = flow_.places[place].readsLeft;
        for (size_t i = place + static_cast<size_t>(step); i < flow_.places.size(); i += static_cast<size_t>(step)) {
            const TextPlace& next = flow_.places[i];
            if (next.run < 0 || next.readsLeft != readsLeft || !ShareBaseline(line, page_.Run(next.run))) break;
            const CharExtent letter = ExtentAlong(line, i);
            if (GapBetween(piece, letter) > kWidestGap * line.size) break;
            piece = {std::min(piece.start, letter.start), std::max(piece.end, letter.end)};
        }
        return piece;
    }

    // A syllable whose vowel sign is drawn in front of its letter has all of its text at the sign.
    double EndOfSilentRuns(const TextRun& before) const {
        double end = -HUGE_VAL;
        const TextRun* const last = page_.runs.data() + page_.runs.size();
        for (const TextRun* run = &before + 1; before.actualText >= 0 && run < last && run->text.empty(); ++run) {
            if (run->actualText != before.actualText || !ShareBaseline(before, *run)) break;
            end = PlaceAlong(before, *run, run->advance);
        }
        return end;
    }

    void Trim(TextStretch& stretch) const {
        while (!stretch.IsEmpty() && IsBlank(flow_.text[stretch.end - 1])) --stretch.end;
        while (!stretch.IsEmpty() && IsBlank(flow_.text[stretch.start])) ++stretch.start;
    }

    // Shadows, and what is drawn twice to look bold.
    void AddRepeats() {
        constexpr ptrdiff_t kMostCompared = 32;  // to either side
        std::unordered_map<std::u16string_view, std::vector<const TextRun*>> known;
        const auto isOfPage = [](const TextRun& run) { return run.opIndex >= 0 && !run.isHidden && !run.text.empty(); };
        for (const TextRun& run : page_.runs) {
            if (isOfPage(run) && TextOf(run) >= 0) known[run.text].push_back(&run);
        }
        for (const TextRun& run : page_.runs) {
            if (!isOfPage(run) || TextOf(run) >= 0) continue;
            const std::vector<const TextRun*>& alike = known[run.text];
            const ptrdiff_t next = std::ranges::lower_bound(alike, &run) - alike.begin();
            for (ptrdiff_t i = std::max<ptrdiff_t>(0, next - kMostCompared);
                 i < std::min(std::ssize(alike), next + kMostCompared); ++i) {
                const TextRun& original = *alike[static_cast<size_t>(i)];
                if (!IsRepeated(run, original)) continue;
                found_.texts[static_cast<size_t>(TextOf(original))].ops.push_back(run.opIndex);
                TextOf(run) = TextOf(original);
                break;
            }
        }
    }

    const PsrContent& content_;
    const PageText& page_;
    const TextFlow& flow_;
    const std::span<const int32_t> known_;
    std::vector<const PsrTextRecord*> records_;  // by operation
    std::vector<int32_t> objects_;               // entries, by operation
    ShownTexts found_;
};

}  // namespace

ShownTexts FindShownTexts(const PsrContent& content, const PageText& page, const TextFlow& flow,
                          const DisplayList& objects, std::span<const int32_t> known) {
    return TextFinder(content, page, flow, objects, known).Find();
}

}  // namespace tavro
