/*
 * Checks finding, selecting, extracting and editing of page text against positions worked out from
 * a tiny PDF built in memory. The fixture opens and imports that PDF, then makes a context that
 * holds one loaded page at a time; finds, selections and edits work on this page, and match_
 * carries a match from one call to the next. Edits gather in the context until a write back puts
 * them into the document, so the editing tests load, find or pick, edit, write back and read
 * again. The page search and the extraction take a page number and need no loaded page.
 */
#include "engine/api/page_objects.h"
#include "engine/api/text.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

#include "engine/api/documents.h"
#include "engine/api/drawing.h"
#include "engine/api/fonts.h"
#include "engine/api/imports.h"
#include "engine/api/pages.h"
#include "engine/document/records/layer_records.h"
#include "engine/generate/font_objects.h"
#include "platform/base/text.h"
#include "saved_fonts.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// With Courier as F1, each character is 600 thousandths of 10 points wide, that is 6 points.
// Character n of the first string, counted from 0, therefore begins at x = 100 + 6 * n, and the
// expected places below rest on this.
std::string ShowText(const std::string& text) {
    return PdfStreamText("BT /F1 10 Tf 100 700 Td " + text + " ET");
}

// Three pages of text, in a document as the reader opens it. The second has a comment that shows a text.
class TextApi : public testing::Test {
  protected:
    TextApi() : document_(pdfNewPDF()) {
        const std::string font = "/Resources<</Font<</F1 6 0 R>>>>";
        const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]" + font;
        // The place in this list is the object number, counted from 1: the font is 6, the contents
        // are 7 to 9, the annotation is 10 and its look 11. An entry put in between shifts the
        // numbers that the references use.
        const std::string file = SmallPdf({
            "<</Type/Catalog/Pages 2 0 R>>",
            "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>",
            page + "/Contents 7 0 R>>",
            page + "/Contents 8 0 R/Annots[10 0 R]>>",
            page + "/Contents 9 0 R>>",
            "<</Type/Font/Subtype/Type1/BaseFont/Courier>>",
            ShowText("(One fish, two fi) Tj 96 0 Td (sh) Tj 0 -14 Td (red fish) Tj"),
            ShowText("(Nothing here) Tj"),
            ShowText("(A fish at last, and a ques-) Tj 0 -14 Td (tion) Tj"),
            "<</Type/Annot/Subtype/FreeText/Rect[300 300 400 320]/AP<</N 11 0 R>>>>",
            PdfStreamText("BT /F1 10 Tf 2 5 Td (a remark) Tj ET", "/Subtype/Form/BBox[0 0 100 20]" + font),
        });
        pdfCreateNewPDF(document_, nullptr);
        pdfSetImportFlags(document_, static_cast<int32_t>(0x81BF2430));
        pdfSetDocFlags(document_, static_cast<int32_t>(0xC0000000));
        // ASSERT cannot be used in a constructor, because it returns from the function. After a
        // failure here the test body still runs, and its own failures then follow from this one.
        EXPECT_EQ(OpenImportBuffer(document_, file.data(), static_cast<uint32_t>(file.size())), 0);
        EXPECT_EQ(ImportPDFFile(document_), 3);
        context_ = pdfCreatePSRContext(document_, 0, 0);
    }
    // The context goes before the document it was made from.
    ~TextApi() override {
        pdfDeletePSRContext(&context_);
        pdfDeleteDocument(document_);
    }

    // Later finds, selections and edits of the context refer to this page. The object list is
    // dropped; a test that needs the entries calls pdfPSRLoadPage itself. match_ is not cleared,
    // so a match of the page before stays in it.
    bool Load(int32_t page) {
        PsrCommandList objects;
        return pdfPSRLoadPage(document_, context_, 0, nullptr, page, 0, 0, &objects) != 0;
    }
    // Goes on behind the last match, with the same record.
    bool FindNext(const std::u16string& text, int32_t flags = kFindIgnoreCase) {
        // A record of size 0, as after match_ = {}, is not passed on as a start, and the search
        // begins at the top of the page, or at its end with kFindBackward. Otherwise the same
        // record is both the start and the result.
        return pdfPSRFindText(document_, context_, 0, flags, match_.recordSize ? &match_ : nullptr, text.data(),
                              static_cast<int32_t>(text.size()), &match_) != 0;
    }
    std::string MatchText() const {
        return base::Utf16ToUtf8(match_.matchText, static_cast<size_t>(match_.matchLength));
    }
    // Gives a page number counted from 1, or 0 if no page matches. The page it starts from is
    // searched too.
    int32_t FindPage(int32_t from, const std::u16string& text, int32_t flags = kFindIgnoreCase) {
        return pdfFindPageWithText(document_, from, flags, text.data(), static_cast<int32_t>(text.size()));
    }
    std::string PageText(int32_t page, const float* area = nullptr) {
        const char16_t* text = nullptr;
        uint32_t length = 0;
        // A page that does not exist must differ from a page or area without text, which gives "".
        if (!ExtractPageTextArea(document_, page, 0, area, &text, &length)) return "no page";
        return base::Utf16ToUtf8(text, length);
    }

    Handle document_, context_;
    PsrFindResult match_{};
};

TEST_F(TextApi, WalksThroughTheMatchesOfAPage) {
    ASSERT_TRUE(Load(1));
    std::vector<float> places;
    TTextQuad quad;
    while (FindNext(u"FISH")) {
        ASSERT_TRUE(pdfPSRSelectionQuad(document_, &match_, &quad));
        for (int corner : {6, 7, 4}) places.push_back(quad.points[corner]);  // bottom left, then the right end
    }
    // The second one is drawn in two pieces.
    const float bottom = 700 - 1.57F, lower = 686 - 1.57F;
    // The first "fish" starts at character 4: 100 + 24 = 124, and ends at 148. The second starts
    // at character 14, at 184, and its quad joins both pieces. The next line starts at 196, since
    // Td counts from the last line start, 100 + 96; its "fish" is at 196 + 24 = 220.
    const std::vector<float> expected = {124, bottom, 148, 184, bottom, 208, 220, lower, 244};
    ASSERT_EQ(places.size(), expected.size());
    for (size_t i = 0; i < places.size(); ++i) EXPECT_NEAR(places[i], expected[i], 0.02) << i;

    // The failed search that ended the loop left the third match in the record, so going backward
    // reaches the second.
    EXPECT_TRUE(FindNext(u"fish", kFindBackward));
    EXPECT_EQ(match_.charIndex, 14);
    EXPECT_FALSE(FindNext(u"FISH", kFindBackward));
    match_ = {};
    // A blank in the search text also matches a line break, so this match covers two lines.
    EXPECT_TRUE(FindNext(u"fish red"));
    EXPECT_EQ(MatchText(), "fish\nred");
    // Lines are counted from 0: the second has a quad, a third does not exist.
    EXPECT_TRUE(pdfPSRMatchLineQuad(&match_, 1, &quad));
    EXPECT_FALSE(pdfPSRMatchLineQuad(&match_, 2, &quad));
}

TEST_F(TextApi, FindsPagesByTheirText) {
    EXPECT_EQ(FindPage(1, u"fish"), 1);
    // Page 2 has no fish, so the search goes on to page 3, or back to page 1 in the next call.
    EXPECT_EQ(FindPage(2, u"fish"), 3);
    EXPECT_EQ(FindPage(2, u"fish", kFindBackward), 1);
    // The word is split into "ques-" and "tion" on two lines; the search passes over the hyphen
    // and the break.
    EXPECT_EQ(FindPage(1, u"question"), 3);
    EXPECT_EQ(FindPage(1, u"remark"), 2);
    EXPECT_EQ(FindPage(1, u"Remark", 0), 0);
    EXPECT_EQ(FindPage(4, u"fish"), 0);
    // What was read stays with its page.
    ASSERT_TRUE(pdfMovePage(document_, 3, 1));
    EXPECT_EQ(FindPage(1, u"question"), 1);
    // After the move the former pages stand in the order 3, 1, 2.
    EXPECT_EQ(FindPage(1, u"nothing"), 3);
}

TEST_F(TextApi, GivesTheTextOfPagesAndAreas) {
    // The area ends at y = 690, between the baselines 700 and 686, so it takes the second line of
    // page 1 alone. On page 2 it covers the annotation as well, but ExtractPageTextArea leaves
    // that out, while pdfExtractShownText includes it.
    const float remark[] = {0, 0, 600, 690};
    EXPECT_EQ(PageText(1), "One fish, two fish\nred fish");
    EXPECT_EQ(PageText(1, remark), "red fish");
    EXPECT_EQ(PageText(2), "Nothing here");
    const char16_t* shown = nullptr;
    uint32_t length = 0;
    ASSERT_TRUE(pdfExtractShownText(document_, 2, &shown, &length));
    EXPECT_EQ(std::u16string(shown, length), u"Nothing here\na remark");
    EXPECT_EQ(PageText(2, remark), "");
    EXPECT_EQ(PageText(0), "no page");
    EXPECT_EQ(PageText(4), "no page");
}

TEST(TextApiOfFile, ReadsEachPageWithItsOwnFontsAndTheLayersThatShow) {
    const std::string page =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 5 0 R/Resources<</Properties<</L 6 0 R>>"
        "/Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Courier";
    // Both pages use content 5 and the font name F1, but the second page's font turns code 97,
    // "a", into "o". The same string must read "cat" on one and "cot" on the other.
    const std::string file = SmallPdf({
        "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]>>>>>>",
        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
        page + ">>>>>>>>",
        page + "/Encoding<</Differences[97/o]>>>>>>>>>>",
        ShowText("(cat) Tj /OC /L BDC ( secret) Tj EMC"),
        "<</Type/OCG/Name(Answers)>>",
    });
    const Handle document = pdfNewPDF();
    pdfCreateNewPDF(document, nullptr);
    ASSERT_EQ(OpenImportBuffer(document, file.data(), static_cast<uint32_t>(file.size())), 0);
    const auto textOf = [&](int32_t number) {
        const char16_t* text = nullptr;
        uint32_t length = 0;
        return ExtractPageTextArea(document, number, 0, nullptr, &text, &length) ? base::Utf16ToUtf8(text, length)
                                                                                 : "no page";
    };
    // Nothing is imported yet, so the page comes from the opened file.
    EXPECT_EQ(textOf(2), "cot");
    EXPECT_EQ(textOf(3), "no page");

    ASSERT_EQ(ImportPDFFile(document), 2);
    EXPECT_EQ(textOf(1), "cat");
    EXPECT_EQ(pdfFindPageWithText(document, 1, 0, u"cot", 3), 2);
    EXPECT_EQ(pdfFindPageWithText(document, 1, 0, u"secret", 6), 0);
    // The same search must now find the text, so whatever was read while the layer was off may not
    // decide the answer.
    LookupHandle<TTavroPdfDoc>(document)->layers->layers.at(0).state = true;
    EXPECT_EQ(pdfFindPageWithText(document, 1, 0, u"secret", 6), 1);
    pdfDeleteDocument(document);
}

TEST_F(TextApi, SelectsBetweenPoints) {
    ASSERT_TRUE(Load(1));
    // The first point is in character 10, the "t" of "two" from 160 to 166, left of its middle, so
    // the selection starts before it. The second is in the "d" from 208 to 214, right of its
    // middle, so the "d" is included.
    const float inTwo[] = {161, 703}, inRed[] = {213, 680};
    // The points may come in either order. A null point stands for the beginning or the end of the
    // page.
    ASSERT_TRUE(pdfPSRSelectText(context_, inRed, inTwo, &match_));
    EXPECT_EQ(MatchText(), "two fish\nred");
    ASSERT_TRUE(pdfPSRSelectText(context_, nullptr, inTwo, &match_));
    EXPECT_EQ(MatchText(), "One fish, ");
    // No character lies between equal points, and an empty selection counts as a failure.
    EXPECT_FALSE(pdfPSRSelectText(context_, inTwo, inTwo, &match_));
    // What a comment shows is taken with the whole page, or by itself.
    ASSERT_TRUE(Load(2));
    // The annotation's text starts at 300 + 2 and is 8 * 6 = 48 points long. The last point, at
    // 398, is thus well behind its end at 350.
    const float inNothing[] = {101, 703}, inRemark[] = {303, 307}, behindIt[] = {398, 307};
    // A selection that begins in the page's own text stops at its end and does not run on into the
    // annotation.
    ASSERT_TRUE(pdfPSRSelectText(context_, inNothing, inRemark, &match_));
    EXPECT_EQ(MatchText(), "Nothing here");
    // The last argument leaves out the texts of annotations.
    ASSERT_TRUE(pdfPSRSelectText(context_, nullptr, nullptr, &match_, true));
    EXPECT_EQ(MatchText(), "Nothing here");
    ASSERT_TRUE(pdfPSRSelectText(context_, inRemark, behindIt, &match_));
    EXPECT_EQ(MatchText(), "a remark");
    ASSERT_TRUE(pdfPSRSelectText(context_, nullptr, nullptr, &match_));
    EXPECT_EQ(MatchText(), "Nothing here\na remark");
}

TEST_F(TextApi, StaleMatchesAndContextsAnswerNothing) {
    TTextQuad quad;
    float box[4];
    ASSERT_TRUE(Load(1));
    ASSERT_TRUE(FindNext(u"fish"));
    // The record still describes a place on page 1, which must not be applied to page 2.
    ASSERT_TRUE(Load(2));
    EXPECT_FALSE(pdfPSRSelectionQuad(document_, &match_, &quad));
    EXPECT_FALSE(pdfPSRRunBox(document_, context_, &match_, box));
    pdfDeletePSRContext(&context_);
    EXPECT_EQ(context_, nullptr);
    EXPECT_FALSE(pdfPSRSelectionQuad(document_, &match_, &quad));
    EXPECT_FALSE(Load(1));
}

TEST_F(TextApi, WritesAnEditBackOnce) {
    const std::u16string salmon = u"salmon";
    const auto replace = [&] { return pdfPSRReplaceText(document_, context_, 0, &match_, salmon.data(), 6); };
    ASSERT_TRUE(Load(1));
    EXPECT_FALSE(pdfPSRWriteBack(document_, context_, 0, 0));
    ASSERT_TRUE(FindNext(u"fish", kFindBackward));
    ASSERT_TRUE(replace());
    // The replacement is still waiting in the context; the document changes with the write back.
    EXPECT_EQ(PageText(1), "One fish, two fish\nred fish");
    ASSERT_TRUE(pdfPSRWriteBack(document_, context_, 0, 0));
    EXPECT_EQ(PageText(1), "One fish, two fish\nred salmon");
    EXPECT_FALSE(pdfPSRWriteBack(document_, context_, 0, 0));
    // The context still has the page as it was: this edit would undo the other.
    ASSERT_TRUE(replace());
    EXPECT_FALSE(pdfPSRWriteBack(document_, context_, 0, 0));
    EXPECT_EQ(FindPage(1, u"salmon"), 1);

    match_ = {};
    ASSERT_TRUE(Load(2));
    ASSERT_TRUE(FindNext(u"remark"));
    // Text of an annotation can be found but not replaced.
    EXPECT_FALSE(replace());
}

TEST_F(TextApi, MovesAndDeletesObjectsByTheirEntries) {
    PsrCommandList objects;
    ASSERT_TRUE(pdfPSRLoadPage(document_, context_, 0, nullptr, 1, kPsrLoadMeasureText, 0, &objects));
    // These are entries 0 to 5, so 2 is "One fish, two fi" and 4 is "red fish".
    ASSERT_EQ(objects.count, 6);  // BT, Tf, three texts, ET
    EXPECT_FALSE(pdfPSRDeleteObject(context_, -1));
    EXPECT_FALSE(pdfPSRDeleteObject(context_, 9));
    EXPECT_FALSE(pdfPSRTransformObject(context_, 2, 1, 0, 0, 1, NAN, 0));
    // Moves the text from 100, 700 to 110, 600.
    ASSERT_TRUE(pdfPSRTransformObject(context_, 2, 1, 0, 0, 1, 10, -100));
    ASSERT_TRUE(pdfPSRDeleteObject(context_, 4));
    ASSERT_TRUE(Load(2));  // the edits wait for their page
    ASSERT_TRUE(pdfPSRWriteBack(document_, context_, 0, 0));

    ASSERT_TRUE(Load(1));
    ASSERT_TRUE(FindNext(u"two"));
    std::array<float, 4> box;
    ASSERT_TRUE(pdfPSRRunBox(document_, context_, &match_, box.data()));
    for (float& side : box) side = std::round(side);
    // "two" starts at character 10, so at 110 + 60 = 170, and is 18 points wide.
    EXPECT_EQ(box, (std::array<float, 4>{170, 600, 188, 610}));
    const float firstLine[] = {110, 600, 600, 600};
    const char16_t* text = nullptr;
    int32_t length = 0;
    ASSERT_TRUE(pdfPSRRunsInRect(document_, context_, 0, firstLine, &text, &length));
    EXPECT_EQ(std::u16string(text, static_cast<size_t>(length)), u"One fish, two fish");

    // The reset drops this waiting edit, so nothing is left to write back.
    ASSERT_TRUE(pdfPSRDeleteObject(context_, 4));
    pdfPSRReset(context_);
    EXPECT_FALSE(pdfPSRWriteBack(document_, context_, 0, 0));
}

TEST_F(TextApi, ReplacesTextThatTheDocumentHasDrawnItself) {
    ASSERT_TRUE(EditPage(document_, 2));
    ASSERT_GT(SetFont(document_, u"Calibri", kFontBold, 12, 1), 0);
    ASSERT_TRUE(pdfWriteText(document_, 100, 500, u"one"));
    ASSERT_TRUE(pdfCloseOpenPage(document_));

    ASSERT_TRUE(Load(2));
    ASSERT_TRUE(FindNext(u"one"));
    // The refused character leaves the match usable for the next call.
    EXPECT_FALSE(pdfPSRReplaceText(document_, context_, 0, &match_, u"\u4E00", 1));
    // None of these letters occurs in "one", so the font must supply characters that this text did
    // not use.
    ASSERT_TRUE(pdfPSRReplaceText(document_, context_, 0, &match_, u"Quiz", 4));
    ASSERT_TRUE(pdfPSRWriteBack(document_, context_, 0, 0));
    const SavedFonts saved(*LookupHandle<TTavroPdfDoc>(document_));
    EXPECT_EQ(PageText(2), "Nothing here\nQuiz");
}

TEST_F(TextApi, HandsOutTheRunsOfTheOpenPage) {
    PageTextRecord run{};
    EXPECT_FALSE(GetPageText(document_, &run));
    EXPECT_STREQ(pdfLastMessage(document_), "GetPageText: Object is not initialized!");
    ASSERT_TRUE(EditPage(document_, 1));
    // Initialising again goes back to the first run. Runs come as they were drawn, with "sh" apart
    // from the "fi" before it.
    for (int pass = 0; pass < 2; ++pass) {
        ASSERT_TRUE(pdfInitPageText(document_, &run));
        std::string texts;
        while (GetPageText(document_, &run)) {
            texts += base::Utf16ToUtf8(run.textViews->text, run.textViews->length) + "|";
        }
        EXPECT_EQ(texts, "One fish, two fi|sh|red fish|");
    }
    // The call that ended the loop left the last run in the record: "red fish" at 100 + 96 and 700
    // - 14. A blank is 600 / 1000 * 10 = 6 wide.
    EXPECT_EQ(run.textMatrix[4], 196);
    EXPECT_EQ(run.textMatrix[5], 686);
    EXPECT_EQ(run.spaceWidth, 6);
    EXPECT_EQ(run.fontInfo->widths[int{'A'}], 600);
}

}  // namespace
}  // namespace tavro
