/*
 * Tests that words under an opaque white box, with others typed in their place, are left out of a
 * read sheet and of the page's text items alike. Typed and Square write annotations as PDF source,
 * DocumentOf lays them over a page whose letter positions are known, and the WordsOf overloads
 * turn either result into one string, so a single list of cases serves both readers. Later
 * annotations lie on top, so their order counts.
 */
#include <gtest/gtest.h>

#include "engine/api/page_tables.h"
#include "small_documents.h"

// Who lays a white box over words and writes others there wants nobody to read the old ones, whatever way they leave.
namespace tavro {
namespace {

// The box is left, bottom, right and top in points. Courier at 10 points makes each typed letter 6
// wide, like those of the page.
std::string Typed(const std::string& text, const std::string& box, const std::string& more = {}) {
    return "<</Subtype/FreeText/DA(/Cour 10 Tf 0 g)/BS<</W 0>>/Contents(" + text + ")/Rect[" + box + "]" + more + ">>";
}

// Unless told otherwise, the inside is opaque white and the border has no width. Cases pass
// another look, yellow or half transparent, that must hide nothing.
std::string Square(const std::string& box, const std::string& look = "/IC[1 1 1]") {
    return "<</Subtype/Square/BS<</W 0>>/Rect[" + box + "]" + look + ">>";
}

std::string WordsOf(const Sheet& sheet) {
    std::u16string text;
    for (const SheetWord& word : sheet.words) text += sheet.text.substr(word.start, word.end - word.start) + u' ';
    return base::EncodeUtf8(text);
}

std::string WordsOf(const PageTextItems& items) {
    std::u16string text;
    for (const PageTextItem& word : items.words) text += word.text + u' ';
    return base::EncodeUtf8(text);
}

}  // namespace

TEST(CorrectedText, IsGoneFromWordReflowAndSpreadsheets) {
    // Each letter is 6 points wide.
    const std::string page =
        Line{72, 600, "Sum: 442.00 EUR, due on 12.03.2026"}.Shown() + Line{72, 580, "Anna Brandt, Bath _____"}.Shown();
    const std::string all = "Sum: 442.00 EUR, due on 12.03.2026 Anna Brandt, Bath _____ ";
    // 442.00 follows five letters, so it runs from 72 + 30 = 102 to 102 + 36 = 138. Anna Brandt
    // has eleven letters and ends at 72 + 66 = 138.
    const std::string price = "102 596 138 610", name = "70 576 138 592";
    const struct {
        const char* what;
        std::string annotations, words;
    } cases[] = {
        {"a number", Square(price) + Typed("399.00", price),
         "Sum: EUR, due on 12.03.2026 Anna Brandt, Bath _____ 399.00 "},
        {"in a white text box", Typed("399.00", price, "/C[1 1 1]"),
         "Sum: EUR, due on 12.03.2026 Anna Brandt, Bath _____ 399.00 "},
        {"several words, by a short one", Square(name) + Typed("Ida", name),
         "Sum: 442.00 EUR, due on 12.03.2026 , Bath _____ Ida "},
        {"a long word, by a short one", Square("100 576 138 592") + Typed("Al", "100 576 138 592"),
         "Sum: 442.00 EUR, due on 12.03.2026 Anna , Bath _____ Al "},
        {"a part of a date", Square("216 596 228 610") + Typed("14", "216 596 228 610"),
         "Sum: 442.00 EUR, due on .03.2026 Anna Brandt, Bath _____ 14 "},
        {"twice", Square(price) + Typed("399.00", price) + Square(price) + Typed("379.00", price),
         "Sum: EUR, due on 12.03.2026 Anna Brandt, Bath _____ 379.00 "},
        {"an answer on its line", Typed("Ida", "178 576 214 592", "/C[1 1 1]"), all + "Ida "},
        {"nothing is written there", Square(price), all},
        {"nor there, but elsewhere", Square(name) + Square(price) + Typed("399.00", price),
         "Sum: EUR, due on 12.03.2026 Anna Brandt, Bath _____ 399.00 "},
        {"written beside it", Square(price) + Typed("why?", "300 596 330 610"), all + "why? "},
        {"marked in yellow", Square(name, "/IC[1 1 0]") + Typed("-----", name), all + "----- "},
        {"sheer", Square(name, "/IC[1 1 1]/CA .5") + Typed("-----", name), all + "----- "},
        {"an ellipse, which doesn't fill its box",
         "<</Subtype/Circle/IC[1 1 1]/Rect[" + name + "]>>" + Typed("Ida", name), all + "Ida "},
        {"a box over the feet of the letters", Square("70 568 138 583") + Typed("Ida", name), all + "Ida "},
        {"a box that cuts through the line", Square("70 583 138 599") + Typed("Ida", "70 578 138 594"), all + "Ida "},
    };
    for (const auto& [what, annotations, words] : cases) {
        const OpenedPdf opened(DocumentOf({page}, {}, annotations));
        // The flag may change neither the words nor the count of lost letters: a covered word is
        // left out on purpose and must not be reported as lost.
        for (const bool isTextAlone : {false, true}) {
            Sheet sheet;
            ASSERT_EQ(pdfReadSheet(opened.document, 1, &sheet, isTextAlone), -1);
            EXPECT_EQ(WordsOf(sheet), words) << what;
            EXPECT_EQ(sheet.lostLetters, 0u) << what;
        }
        PageTextItems items;
        ASSERT_TRUE(pdfReadTextItems(opened.document, 1, &items));
        EXPECT_EQ(WordsOf(items), words) << what;
    }
}

// Or it would part the columns of a table. Words are followed by others of their line.
TEST(CorrectedText, ALongerNumberEndsWhereTheWhiteBoxDoes) {
    const std::string page = Line{72, 600, "Sum: 442.00"}.Shown();
    for (const auto& [text, isCut] : {std::pair("1,399.00", true), {"as usual", false}, {"unchanged", false}}) {
        const std::string typed = Square("102 596 140 610") + Typed(text, "102 596 190 610");
        PageTextItems items;
        ASSERT_TRUE(pdfReadTextItems(OpenedPdf(DocumentOf({page}, {}, typed)).document, 1, &items));
        // The eight letters of 1,399.00 need 48 points and would end near 150, so the word is cut
        // back to the white box, which ends at 140. The other two are no numbers and keep their
        // full width.
        EXPECT_EQ(items.words.back().right < 140.1, isCut) << text;
    }
}

}  // namespace tavro
