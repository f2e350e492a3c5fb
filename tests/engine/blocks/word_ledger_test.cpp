#include "engine/blocks/sheet/word_ledger.h"

#include <gtest/gtest.h>

namespace tavro {
namespace {

PageSheet SheetOf(const std::vector<std::u16string>& words) {
    PageSheet sheet;
    for (const std::u16string& word : words) {
        SheetWord& added = sheet.words.emplace_back();
        added.start = static_cast<uint32_t>(sheet.text.size());
        sheet.text += word;
        added.end = static_cast<uint32_t>(sheet.text.size());
    }
    return sheet;
}

std::string FaultsOf(const WordLedger& ledger) {
    std::string faults;
    for (const auto& [first, end] : ledger.FindFaults())
        faults += std::to_string(first) + '-' + std::to_string(end) + ' ';
    return faults;
}

TEST(WordLedger, NamesPagesWhoseWordsAreNotAllBookedOnce) {
    WordLedger ledger({SheetOf({u"Basic", u"2,500.00"}), SheetOf({u"\U00020BB7", u"-"}), SheetOf({u"Net"})});
    EXPECT_EQ(FaultsOf(ledger), "0-1 1-2 2-3 ");
    ledger.Book(0, u"2500.00 Basic");  // blanks and signs may change
    ledger.Book(1, u"\U00020BB7");
    EXPECT_EQ(FaultsOf(ledger), "2-3 ");
    ledger.Book(2, u"Net");
    EXPECT_EQ(FaultsOf(ledger), "");
    ledger.Book(2, u"Net");
    EXPECT_EQ(FaultsOf(ledger), "2-3 ");
}

// So are those that stand in pictures, once these are in the document. What comes again below one is booked as text.
TEST(WordLedger, CountsWhatPicturesShow) {
    PageSheet sheet = SheetOf({u"Harbour"});
    sheet.page = 1;
    sheet.pictures = {{.box = {}, .words = u"North"}, {.box = {}, .words = u"Harbour N", .hasTextsBelow = true}};
    sheet.drawnWords = {sheet.words[0]};
    sheet.drawnWords[0].picture = 1;
    sheet.words.clear();
    WordLedger ledger({sheet});
    ledger.Book(0, ShownPicture{1, 0});
    ledger.Book(0, ShownPicture{1, 1});
    EXPECT_EQ(FaultsOf(ledger), "0-1 ");
    ledger.Book(0, u"Harbour");
    EXPECT_EQ(FaultsOf(ledger), "");
    sheet = {};
    sheet.lostLetters = SumOfLetters(u"x");
    EXPECT_EQ(FaultsOf(WordLedger({sheet})), "0-1 ");
}

// Formulas are written with plain letters.
TEST(WordLedger, KnowsTheLettersOfMathematics) {
    EXPECT_EQ(SumOfLetters(u"\U0001D465 = \u210E + \U0001D7D0"), SumOfLetters(u"x h 2"));
    EXPECT_NE(SumOfLetters(u"\U0001D465"), SumOfLetters(u"y"));
    EXPECT_EQ(SumOfLetters(u"\U0001D6FB \u2211\uFE01 x =\u0338 2"), SumOfLetters(u"x 2"));  // signs and their marks
}

// A text that goes on may have its words on either page.
TEST(WordLedger, CountsPagesTogetherThatWereJoined) {
    WordLedger ledger({SheetOf({u"one"}), SheetOf({u"two"}), SheetOf({u"three"})});
    ledger.Join(0, 1);
    ledger.Book(0, u"one two");
    EXPECT_EQ(FaultsOf(ledger), "2-3 ");
    ledger.Join(1, 2);
    EXPECT_EQ(FaultsOf(ledger), "0-3 ");
}

}  // namespace
}  // namespace tavro
