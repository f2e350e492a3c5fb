/*
 * Answers what an edit has to know about places in a page's text: which run shows them, where
 * their line ends, which way it reads and whether a change there opens a word. A place is an index
 * into both the text and the places of the flow, and RunAt, on which most of the tests rest, leads
 * from it to the run. The functions at the end judge single characters, texts and neighbouring
 * runs.
 */
#include "engine/content/editing/placed_text.h"

#include <algorithm>
#include <cmath>

#include "engine/content/reading/characters.h"
#include "platform/base/text.h"
#include "platform/base/text_shaping.h"

namespace tavro {

std::vector<RunPart> PlacedText::PartsIn(size_t start, size_t end) const {
    return RunPartsOf(std::span(flow_.places).subspan(start, end - start));
}

const TextRun* PlacedText::RunAt(size_t place) const {
    return place < flow_.places.size() && flow_.places[place].run >= 0 ? &page_.Run(flow_.places[place].run) : nullptr;
}

bool PlacedText::IsLetterAt(size_t place) const {
    return RunAt(place) && !IsBlank(flow_.text[place]);
}

bool PlacedText::EndsLine(size_t place) const {
    // In front of place 0 the index wraps around to the largest number, which lies behind the text
    // and so ends the line; LineAround relies on this to stop.
    return !RunAt(place) && (place >= flow_.text.size() || flow_.text[place] == u'\n');
}

TextStretch PlacedText::LineAround(size_t place) const {
    // For a place that itself ends a line this gives the line in front of it.
    TextStretch line{place, place};
    while (!EndsLine(line.start - 1)) --line.start;
    while (!EndsLine(line.end)) ++line.end;
    return line;
}

bool PlacedText::ReadsLeft(TextStretch line) const {
    int64_t letters = 0, leftwards = 0;
    for (const char16_t unit : TextOf(line.start, line.end)) {
        letters += base::IsLetterOrDigit(unit);
        leftwards += IsRightToLeft(unit);
    }
    // More than half is needed: 3 of 5 read leftwards, 2 of 4 do not, nor does a line without
    // letters.
    return 2 * leftwards > letters;
}

const ActualText* PlacedText::ActualTextOf(const TextRun* run) const {
    if (!run || run->actualText < 0) return nullptr;
    const ActualText& actual = page_.actualTexts[static_cast<size_t>(run->actualText)];
    return actual.differs ? &actual : nullptr;
}

size_t PlacedText::SilentRunsBehind(const TextRun& run) const {
    size_t count = 0;
    // Walks on from the address of the run, which therefore has to be an element of the page's own
    // runs and not a copy.
    const TextRun* const end = page_.runs.data() + page_.runs.size();
    for (const TextRun* next = &run + 1; run.actualText >= 0 && next < end && next->text.empty(); ++next, ++count) {
        if (next->actualText != run.actualText || !ShareBaseline(run, *next)) break;
    }
    return count;
}

bool PlacedText::CanChange(const TextRun& run) const {
    if (run.opIndex < 0) return false;
    return run.actualText < 0 || page_.actualTexts[static_cast<size_t>(run.actualText)].opIndex >= 0;
}

// What comes in front of a word stands in that word's cell: the blank between them may end another one. Digits in a
// line that reads the other way belong to their number, and letters that another font has lent get none.
bool PlacedText::OpensWord(const TextChange& change) const {
    constexpr double kLarger = 1.02;
    // A change at the very start wraps around here, and RunAt then gives null, so it opens no
    // word.
    const size_t before = change.start - 1, word = change.end;
    if (word >= change.corrected.end || !RunAt(before) || !IsLetterAt(word)) return false;
    const bool readsLeft = flow_.places[word].readsLeft;
    if (flow_.places[before].readsLeft != readsLeft)
        return std::ranges::any_of(change.text, base::IsLetterOrDigit) &&
               std::ranges::any_of(change.text, IsRightToLeft) == readsLeft;
    // The first of small capitals is larger than the ones behind it.
    if (before >= change.corrected.start && base::IsLetter(flow_.text[before]) && base::IsLetter(flow_.text[word]))
        return RunAt(before)->size > kLarger * RunAt(word)->size;
    return !IsLetterAt(before) && RunAt(before)->font->face->BaseName() == RunAt(word)->font->face->BaseName();
}

bool IsCapital(char16_t unit) {
    // Letters of scripts without cases count as capitals too, since they are not lower case.
    return base::IsLetter(unit) && !base::IsLowerCase(unit);
}

bool IsReordered(std::u16string_view text) {
    while (!text.empty()) {
        const base::ScriptPart part = base::FirstScriptPart(text);
        if (part.isReordered) return true;
        text.remove_prefix(part.length);
    }
    return false;
}

double ExcessAtEnd(const TextRun& run) {
    std::vector<TextCode> codes;
    // Decodes the whole run, as codes can differ in length and the last one is found only from the
    // front.
    run.font->face->Decode(run.raw, codes);
    return codes.empty() ? 0 : run.font->face->UntoldExcess(codes.back());
}

double ScaleOfSmallCapitals(const TextRun& initial, const TextRun& next) {
    constexpr double kLeast = 0.6, kMost = 0.95;
    // Rounded to thousandths, so sizes 9.96 and 7.97 give 0.8. Both runs need text, as its last
    // and first characters are looked at.
    const double scale = std::round(1000.0 * next.size / initial.size) / 1000;
    const bool areSmall = scale > kLeast && scale < kMost && !initial.font->isOfExtGState &&
                          IsCapital(initial.text.back()) && IsCapital(next.text.front()) &&
                          ShareBaseline(initial, next) && initial.font->face->BaseName() == next.font->face->BaseName();
    return areSmall ? scale : 1;
}

}  // namespace tavro
