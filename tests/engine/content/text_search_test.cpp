/*
 * Checks the text search against tables of page text, wanted text and the stretches that must be
 * found. A page is first brought into a searchable form by PrepareForSearch, which also notes
 * where each letter came from; the pattern then runs over that form, and Found leads every match
 * back to the page. So the expected strings show the page's own ligatures, hyphens and line
 * breaks, whatever the search made of them.
 */
#include "engine/content/finding/text_search.h"

#include <gtest/gtest.h>

#include "platform/base/text.h"

namespace tavro {
namespace {

// The stretches of the text that are found, one behind the other.
std::string Found(const char* text, const char* wanted, const SearchOptions& options) {
    const std::u16string page = base::DecodeUtf8(text);
    std::vector<uint32_t> origins;
    const std::u16string prepared = PrepareForSearch(page, &origins);
    const SearchPattern pattern(base::DecodeUtf8(wanted), options);
    std::string result;
    // Each search goes on at the end of the last match, so matches do not overlap: "aaaa" holds
    // "aa" twice, not three times. An empty wanted text must give no match, since one of no length
    // would never move on.
    for (auto match = pattern.Find(prepared, 0); match; match = pattern.Find(prepared, match->end)) {
        // Both texts may differ in length, so the ends are looked up one by one. In "an
        // exam-\nple" the origins are 3 and 11, which cuts out nine letters, hyphen and line break
        // included, for a wanted word of seven. The end itself is exclusive and may lie behind the
        // last origin.
        const size_t first = origins[match->start], last = origins[match->end - 1];
        result += "[" + base::EncodeUtf8(page.substr(first, last + 1 - first)) + "]";
    }
    return result;
}

TEST(TextSearch, FindsWhatPeopleType) {
    const struct {
        const char* text;
        const char* wanted;
        const char* found;
    } cases[] = {
        {"The PDF file, a pdf", "pdf", "[PDF][pdf]"},
        {"ÜBER Ärger", "über", "[ÜBER]"},
        {"an o\xEF\xAC\x83"
         "ce",
         "office",
         "[o\xEF\xAC\x83"
         "ce]"},
        {"foo\nbar  baz", "foo bar baz", "[foo\nbar  baz]"},
        {"an exam-\nple", "example", "[exam-\nple]"},
        {"well-\nknown", "well-known", "[well-\nknown]"},
        {"Jean-\nPaul", "Jean-Paul", "[Jean-\nPaul]"},
        {"a list -\nitem", "list - item", "[list -\nitem]"},
        {"don\xE2\x80\x99t", "don't", "[don\xE2\x80\x99t]"},
        {"1990\xE2\x80\x93"
         "1995",
         "1990-1995",
         "[1990\xE2\x80\x93"
         "1995]"},
        {"中文\n字", "中文字", "[中文\n字]"},
        {"co\xC2\xADoperate", "cooperate", "[co\xC2\xADoperate]"},
        {"EXAM-\nPLE", "example", "[EXAM-\nPLE]"},
        {"pages 3-\n5", "35", ""},
        {"fu\u0308r für fur", "für", "[fu\u0308r][für]"},
        {"café cafe", "cafe", "[cafe]"},
        {"ΟΔΟΣ", "οδος", "[ΟΔΟΣ]"},
        {"Straße, STRASSE, Gasse", "strasse", "[Straße][STRASSE]"},
        {"grösser größer GRÖẞER", "größer", "[grösser][größer][GRÖẞER]"},
        {"Maß", "mas", ""},
        {"İstanbul ISTANBUL", "istanbul", "[İstanbul][ISTANBUL]"},
        {"IŞIK ışık", "ışık", "[IŞIK][ışık]"},
        {"a\u2026 x\u00B2", "... x2", "[\u2026 x\u00B2]"},
        {"\U0001D465+1", "x+1", "[\U0001D465+1]"},
        // Shaped Arabic, and vowel signs that nobody types
        {"\uFEB3\uFEFC\uFEE1", "سلام", "[\uFEB3\uFEFC\uFEE1]"},
        {"سَلَـــام", "سلام", "[سَلَـــام]"},
        {"שָׁלוֹם", "שלום", "[שָׁלוֹם]"},
        // Radicals that look like characters, half-width kana, and the blanks that justifying leaves
        {"\u2F47本 ｶﾞ", "日本ガ", "[\u2F47本 ｶﾞ]"},
        {"使用 Debian 系 统", "用Debian系统", "[用 Debian 系 统]"},
        {"ａｎ　ｅｇｇ", "an egg", "[ａｎ　ｅｇｇ]"},
        {"aaaa", "aa", "[aa][aa]"},
        {"text", "", ""},
        {"text", "texts", ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Found(c.text, c.wanted, {}), c.found) << c.text << " / " << c.wanted;
}

TEST(TextSearch, RegardsCaseAndWholeWordsWhenAsked) {
    EXPECT_EQ(Found("The PDF file, a pdf", "pdf", {.matchCase = true}), "[pdf]");
    // With case regarded, "Maße" is no longer found by "Masse", though "strasse" finds "Straße" in
    // the table above.
    EXPECT_EQ(Found("Maße Masse İ I", "Masse", {.matchCase = true}), "[Masse]");
    // Digits and accented letters carry a word on, brackets end it.
    EXPECT_EQ(Found("pdfs, pdf2, épdf, (pdf)", "pdf", {.wholeWords = true}), "[pdf]");
    // A word broken at the end of a line still counts as one, so its first half is not a whole
    // word.
    EXPECT_EQ(Found("an exam-\nple", "exam", {.wholeWords = true}), "");
}

}  // namespace
}  // namespace tavro
