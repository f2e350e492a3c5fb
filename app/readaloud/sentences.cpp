#include "app/readaloud/sentences.h"

#include "platform/base/text.h"

namespace rireriredor::readaloud {
namespace {

using base::IsDigit, base::IsLetter, base::IsLowerCase;

constexpr size_t kNowhere = std::u16string_view::npos;
constexpr std::u16string_view kWhitespace = u"\t\n\v\f\r \u00A0\u2028\u2029";
constexpr std::u16string_view kTerminators = u".!?;:\u3002", kClosers = u"\"')]}\u00BB\u2019\u201D";
constexpr std::u16string_view kSilent = u" .!?;:\u3002";
constexpr size_t kLongestSentence = 400;
constexpr size_t kLongestProbe = 48, kShortestProbe = 3, kMostProbeWords = 6;

bool IsAmong(std::u16string_view characters, char16_t c) {
    return characters.find(c) != kNowhere;
}

std::u16string NormalizeSpaces(std::u16string_view text) {
    std::u16string words;
    for (const char16_t c : text) {
        if (!IsAmong(kWhitespace, c)) {
            words += c;
        } else if (!words.empty() && words.back() != u' ') {
            words += u' ';
        }
    }
    if (words.ends_with(u' ')) words.pop_back();
    return words;
}

// The point of an initial, of "e.g." or of an ellipsis, when the sentence plainly goes on behind it.
bool IsAbbreviation(std::u16string_view before, std::u16string_view after) {
    const size_t next = after.find_first_not_of(kWhitespace);
    if (next == kNowhere || !(IsDigit(after[next]) || IsLowerCase(after[next]))) return false;
    size_t letters = 0;
    for (; !before.empty() && IsLetter(before.back()); ++letters) before.remove_suffix(1);
    return letters == 1 || before.ends_with(u'.');
}

// Where the sentence ends that has come to the character at `at`; kNowhere when it goes on.
size_t SentenceEnd(std::u16string_view text, size_t start, size_t at) {
    const char16_t c = text[at];
    if (c == u'\n') {
        const size_t next = text.find_first_not_of(u" \t\r", at + 1);
        if (next != kNowhere && text[next] == u'\n') return at + 1;
    }
    if (IsAmong(kTerminators, c)) {
        const size_t end = text.find_first_not_of(kClosers, at + 1);
        if (end == kNowhere) return text.size();
        const bool goesOn =
            !IsAmong(kWhitespace, text[end]) || (c == u'.' && IsAbbreviation(text.substr(0, at), text.substr(end)));
        return goesOn ? kNowhere : end;
    }
    return at + 1 - start >= kLongestSentence && IsAmong(kWhitespace, c) ? at + 1 : kNowhere;
}

std::u16string_view SentenceProbe(std::u16string_view sentence) {
    std::u16string_view probe = sentence.substr(0, kLongestProbe);
    size_t end = 0;
    for (size_t words = 0; words < kMostProbeWords && end != kNowhere; ++words) end = probe.find(u' ', end + 1);
    probe = probe.substr(0, end);
    return probe.substr(0, probe.find_last_not_of(u' ') + 1);
}

// The match with as many earlier matches on the page as the probe has in `before`. While there is none, the probe loses
// its last word: the page may hyphenate a word or space it out.
std::vector<SelectionRect> FindOccurrence(const PageText& page, const std::u16string& before,
                                          std::u16string_view probe) {
    while (probe.size() >= kShortestProbe) {
        const std::u16string text = before + std::u16string(probe);
        size_t rank = 0;
        for (size_t at = text.find(probe); at < before.size(); at = text.find(probe, at + 1)) ++rank;
        const std::vector<TextPiece> matches = page.FindAll(std::u16string(probe), true);
        if (rank < matches.size()) return matches[rank].lines;
        const size_t space = probe.rfind(u' ');
        probe = probe.substr(0, space == kNowhere ? 0 : space);
    }
    return {};
}

}  // namespace

std::vector<std::u16string> SplitSentences(std::u16string_view text) {
    std::vector<std::u16string> sentences;
    for (size_t start = 0, at = 0; at < text.size();) {
        const size_t end = at + 1 == text.size() ? text.size() : SentenceEnd(text, start, at);
        ++at;
        if (end == kNowhere) continue;
        std::u16string sentence = NormalizeSpaces(text.substr(start, end - start));
        // The dots of a table of contents are none.
        if (sentence.find_first_not_of(kSilent) != kNowhere) sentences.push_back(std::move(sentence));
        start = at = end;
    }
    return sentences;
}

std::vector<SelectionRect> LocateSentence(const PageText& page, std::span<const std::u16string> sentences,
                                          size_t index) {
    std::u16string before;
    for (const std::u16string& sentence : sentences.first(index)) before += sentence + u' ';
    const std::u16string_view probe = SentenceProbe(sentences[index]);
    std::vector<SelectionRect> lines = FindOccurrence(page, before, probe);
    const size_t space = probe.find(u' ');
    if (!lines.empty() || space == kNowhere) return lines;
    // The first word may be a bullet or a drop cap that stands apart.
    return FindOccurrence(page, before + std::u16string(probe.substr(0, space + 1)), probe.substr(space + 1));
}

}  // namespace rireriredor::readaloud
