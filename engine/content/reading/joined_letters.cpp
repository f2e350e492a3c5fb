/*
 * Learns from a page which codes of a font draw each Arabic letter in each of its forms, and
 * writes new text with them. The constructor walks the flow and counts the codes by letters and
 * form; Encode works out the form that each new letter needs and takes the code seen most often.
 * Both get the form from FormOf, so a change there affects what is stored and what is looked up
 * alike.
 */
#include "engine/content/reading/joined_letters.h"

#include <algorithm>

#include "engine/content/reading/characters.h"

namespace tavro {
namespace {

constexpr char16_t kLam = 0x0644;

// Whether a letter joins only the one in front of it.
bool EndsJoin(char16_t unit) {
    // Both ends of a range belong to it.
    constexpr std::pair<char16_t, char16_t> kRanges[] = {
        {0x0622, 0x0625}, {0x0627, 0x0627}, {0x0629, 0x0629}, {0x062F, 0x0632}, {0x0648, 0x0648},
        {0x0671, 0x0673}, {0x0675, 0x0677}, {0x0688, 0x0699}, {0x06C0, 0x06C0}, {0x06C3, 0x06CB},
        {0x06CD, 0x06CD}, {0x06CF, 0x06CF}, {0x06D2, 0x06D3}, {0x06D5, 0x06D5}, {0x06EE, 0x06EF}};
    return std::ranges::any_of(kRanges,
                               [unit](const auto& range) { return unit >= range.first && unit <= range.second; });
}

bool JoinsPrevious(char16_t unit) {
    constexpr char16_t kHamza = 0x0621;
    return IsArabicLetter(unit) && unit != kHamza;
}
bool JoinsNext(char16_t unit) {
    // Letters that join what follows also join what is in front, so hamza is ruled out here too.
    return JoinsPrevious(unit) && !EndsJoin(unit);
}

bool IsLamAlef(std::u16string_view letters) {
    constexpr std::u16string_view kAlefs = u"\u0622\u0623\u0625\u0627";
    return letters.size() == 2 && letters[0] == kLam && kAlefs.find(letters[1]) != kAlefs.npos;
}

bool IsSignOnLetter(char16_t unit) {
    return BidiClassOf(unit) == BidiClass::Mark;
}

// 1: joined with what is in front, 2: with what follows.
int FormOf(std::u16string_view text, size_t start, size_t end) {
    // Vowel signs don't part letters, so the neighbours are looked for beyond them.
    size_t before = start, behind = end;
    while (before > 0 && IsSignOnLetter(text[before - 1])) --before;
    while (behind < text.size() && IsSignOnLetter(text[behind])) ++behind;
    const bool isJoined = before > 0 && JoinsNext(text[before - 1]) && JoinsPrevious(text[start]);
    const bool joins = behind < text.size() && JoinsNext(text[end - 1]) && JoinsPrevious(text[behind]);
    // 0 stands alone, 1 ends a join, 2 begins one, 3 is in the middle. Of three behs the forms are
    // 2, 3 and 1; with an alef as the second they are 2, 1 and 0, since alef joins nothing behind
    // it.
    return isJoined + 2 * joins;
}

}  // namespace

bool IsArabicLetter(char16_t unit) {
    // Vowel signs, digits and the full stop 0x06D4 are left out; the stretching sign 0x0640 counts
    // as a letter.
    return (unit >= 0x0620 && unit <= 0x064A) ||
           (unit >= 0x066E && unit <= 0x06D5 && unit != 0x0670 && unit != 0x06D4) || unit == 0x06EE || unit == 0x06EF ||
           (unit >= 0x06FA && unit <= 0x06FF) || (unit >= 0x0750 && unit <= 0x077F);
}

JoinedLetters::JoinedLetters(const PageText& page, const TextFlow& flow, const RunFont& font) {
    for (size_t place = 0; place < flow.text.size(); ++place) {
        if (!IsArabicLetter(flow.text[place]) || flow.places[place].run < 0) continue;
        const TextRun& run = page.Run(flow.places[place].run);
        const auto unit = static_cast<size_t>(flow.places[place].unit);
        // Fonts are compared by address, so the caller has to pass the very object that the runs
        // point to.
        if (run.font != &font || run.actualText >= 0) continue;
        const size_t glyph = run.GlyphOfUnit(unit), first = run.glyphs[glyph].unit;
        const std::u16string_view letters = run.text.substr(first, run.UnitEnd(glyph) - first);
        // A glyph of several letters counts once, at its first, and only if the flow has the same
        // letters in the same order.
        if (first != unit || flow.text.compare(place, letters.size(), letters) != 0) continue;
        const size_t byte = run.glyphs[glyph].byte;
        // The form comes from the flow and not from the run, as the neighbours of a letter may be
        // in other runs.
        auto& codes = codes_[{std::u16string(letters), FormOf(flow.text, place, place + letters.size())}];
        ++codes[std::string(run.raw.substr(byte, run.ByteEnd(glyph) - byte))];
    }
}

std::optional<std::string> JoinedLetters::Encode(std::u16string_view before, std::u16string_view letters,
                                                 std::u16string_view behind) const {
    const std::u16string word = std::u16string(before).append(letters).append(behind);
    const size_t last = before.size() + letters.size();
    std::string codes;
    for (size_t start = before.size(), end = 0; start < last; start = end) {
        end = start + (IsLamAlef(std::u16string_view(word).substr(start, 2)) ? 2 : 1);
        // A lam at the end with an alef in `behind` would need one code for both, which reaches
        // beyond what is to be written.
        if (end > last) return {};
        const auto known = codes_.find({std::u16string(word.substr(start, end - start)), FormOf(word, start, end)});
        // Signs, blanks and digits are never stored by themselves, so any of them in `letters`
        // ends here as well. Empty `letters` give an empty string instead.
        if (known == codes_.end()) return {};
        const auto byCount = [](const auto& one, const auto& other) { return one.second < other.second; };
        // Codes are put in front because they are drawn from left to right, while the letters are
        // read from the right: the first letter's code ends up last.
        codes.insert(0, std::ranges::max_element(known->second, byCount)->first);
    }
    return codes;
}

}  // namespace tavro
