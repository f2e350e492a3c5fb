#include "engine/content/reading/actual_text.h"

#include <algorithm>

#include "engine/content/reading/characters.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

std::u16string WithoutBlanks(std::u16string text) {
    std::erase_if(text, IsBlank);
    return text;
}

// Where the share of each glyph begins in the actual text, and its end.
std::vector<size_t> ShareOut(std::span<const std::u16string_view> shown, std::u16string_view text) {
    std::vector<size_t> starts(shown.size() + 1, text.size());
    size_t first = 0, last = shown.size(), from = 0, to = text.size();
    const auto rest = [&] { return text.substr(from, to - from); };
    // Glyphs of right-to-left text stand in another order than its letters: it stays one piece, where its first letter
    // stands. A vowel sign may be drawn before that.
    const bool isOnePiece = std::ranges::any_of(text, IsRightToLeft);
    const auto isOfLetter = [text](std::u16string_view glyph) { return !glyph.empty() && glyph[0] == text[0]; };
    const size_t letter = isOnePiece ? static_cast<size_t>(std::ranges::find_if(shown, isOfLetter) - shown.begin()) : 0;
    const size_t carrier = letter < shown.size() ? letter : 0;
    // One glyph at least is left to carry what differs.
    while (!isOnePiece && first + 1 < last && !shown[first].empty() && rest().starts_with(shown[first])) {
        starts[first] = from;
        from += shown[first++].size();
    }
    while (!isOnePiece && first + 1 < last && !shown[last - 1].empty() && rest().ends_with(shown[last - 1])) {
        to -= shown[--last].size();
        starts[last] = to;
    }
    const size_t count = last - first;
    for (size_t i = 0; i < count; ++i) {
        size_t start = from + (i * (to - from) + count - 1) / count;
        if (isOnePiece) start = i > carrier ? to : from;
        const bool splitsPair = i > 0 && start < to && (text[start] & 0xFC00) == 0xDC00;
        starts[first + i] = start + splitsPair;
    }
    return starts;
}

// Where the last run ends, along the first one.
double ReachOf(std::span<const TextRun> runs) {
    const TextRun& first = runs.front();
    return first.toPage.IsInvertible() ? first.toPage.Inverted().Apply(runs.back().At(runs.back().advance, 0)).x : 0;
}

}  // namespace

void ApplyActualText(PageText& page, size_t firstRun, int32_t opIndex, std::u16string_view text) {
    const std::span<TextRun> runs = std::span(page.runs).subspan(firstRun);
    std::u16string shownText;
    std::vector<std::u16string_view> shown;  // by glyph
    for (TextRun& run : runs) {
        run.actualText = static_cast<int32_t>(page.actualTexts.size());
        shownText += run.text;
        for (size_t i = 0; i < run.glyphs.size(); ++i) {
            shown.push_back(run.text.substr(run.glyphs[i].unit, run.UnitEnd(i) - run.glyphs[i].unit));
        }
    }
    if (shown.empty()) return;
    // Blanks alone make no difference: the places of the glyphs tell them as well.
    const std::u16string letters = WithoutBlanks(std::u16string(text));
    // Forms give whole lines an actual text of tabs. It takes the place of signs, such as dots, but of no words.
    const bool hidesWords = letters.empty() && !text.empty() && std::ranges::any_of(shownText, base::IsLetterOrDigit);
    const bool differs = letters.empty() ? text != shownText && !hidesWords : letters != WithoutBlanks(shownText);
    const bool standsAtFirst =
        runs.size() > 1 && runs.front().text.empty() && letters.size() == 1 && IsRightToLeft(letters[0]);
    page.actualTexts.push_back({opIndex, firstRun, page.runs.size(), differs || standsAtFirst, standsAtFirst});
    if (!differs && !standsAtFirst) return;

    const std::vector<size_t> starts = ShareOut(shown, text);
    auto next = starts.begin();
    for (TextRun& run : runs) {
        const size_t from = *next;
        std::vector<TextGlyph> glyphs(run.glyphs.begin(), run.glyphs.end());
        for (TextGlyph& glyph : glyphs) glyph.unit = static_cast<uint32_t>(*next++ - from);
        if (standsAtFirst && &run == runs.data()) glyphs[0].end = static_cast<float>(ReachOf(runs));
        page.Store(run, text.substr(from, *next - from), glyphs);
    }
}

std::optional<ContentChange> DropActualText(const PsrContent& content, const PageText& page, const TextRun& run) {
    const int32_t opIndex = run.actualText < 0 ? -1 : page.actualTexts[static_cast<size_t>(run.actualText)].opIndex;
    if (opIndex < 0) return {};
    const PsrOperand& properties = content.ops[static_cast<size_t>(opIndex)].operands[1];
    return ContentChange{properties.start, properties.end, WithoutActualText(properties)};
}

std::string WithoutActualText(const PsrOperand& properties) {
    const std::span<const PsrOperand> items = properties.Items();
    std::vector<PsrOperand> kept;
    for (size_t i = 0; i + 1 < items.size(); i += 2) {
        if (items[i].Text() != "ActualText") kept.insert(kept.end(), {items[i], items[i + 1]});
    }
    return SerializeOperand(PsrOperand::OfItems(PsrOperandKind::Dictionary, kept));
}

}  // namespace tavro
