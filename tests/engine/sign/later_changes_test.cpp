/*
 * Signs a small agreement, appends a further revision to the file, and checks what the
 * verification says about the signature of the field "ann". Objects are PDF texts by number;
 * Signed makes a signed file of them, Updated puts replacements behind it, and VerdictOn writes
 * the result to disk and condenses the check into one word. Other tests read the detailed result,
 * which names the comments, signatures and words concerned. The last test replaces object after
 * object and compares what the pages show before and after with the verdict.
 */
#include <map>

#include "engine/api/fields.h"
#include "engine/cos/serialize.h"
#include "engine/render/annotation_appearances.h"
#include "engine/render/page_renderer.h"
#include "signing_desk.h"

namespace tavro {
namespace {

using Objects = std::map<int32_t, std::string>;

// Object 5 is the Helvetica font of Agreement. The text is spliced into the dictionary of a form.
constexpr char kFonts[] = "/Resources<</Font<</F 5 0 R>>>>";

// Starts at (10, 10). The text goes into a PDF string unescaped, so it must not hold a backslash
// or an unpaired parenthesis.
std::string Words(const std::string& text, int size = 24) {
    return "BT /F " + std::to_string(size) + " Tf 10 10 Td(" + text + ")Tj ET";
}
// By default the text stands on a white ground that hides what is under the form. With an empty
// ground only the letters are drawn and the page shows through.
std::string Look(const std::string& text, const std::string& ground = "1 g 0 0 280 40 re f 0 g ") {
    return PdfStreamText(ground + Words(text), std::string("/Type/XObject/Subtype/Form/BBox[0 0 280 40]") + kFonts);
}
// /F 4 marks the annotation for printing. Further entries go last, before the dictionary is
// closed.
std::string Annotation(const std::string& kind, const std::string& rect, const std::string& more) {
    return "<</Type/Annot/Subtype/" + kind + "/Rect[" + rect + "]/F 4" + more + ">>";
}

class LaterChangesTest : public SigningDesk {
  protected:
    // A page that says "100 EUR", with fields, a stamp, a hidden layer and a place for another signature. It names a
    // font "Late" that it doesn't have.
    static Objects Agreement() {
        // The marked part belongs to layer L, object 8, which object 7 switches off. "900 EUR" is
        // therefore in the file but not on the page until the layer is shown.
        const std::string note = "q 1 0 0 1 10 250 cm/OC/L BDC " + Words("900 EUR") + " EMC Q";
        // The numbers run from 1 to 19 without a gap, and the tests use 20 and up for what they
        // add. Object 18 is ann's field and 19 the signature that gets filled in. The page names
        // its missing font as L#61te, which is Late with one letter escaped.
        return {{1, "<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R/OCProperties 7 0 R/Lang<FEFF00640065>>>"},
                {2, "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 300]>>"},
                {3, std::string(
                        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F 5 0 R>>/Properties<</L 8 0 R>>>>"
                        "/Annots[9 0 R 10 0 R 11 0 R 12 0 R 13 0 R]>>")},
                {4, PdfStreamText("BT/L#61te 9 Tf ET q 1 0 0 1 0 200 cm " + Words("100 EUR") + " Q " + note)},
                {5, "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"},
                {6, "<</Fields[9 0 R 10 0 R 11 0 R 13 0 R 18 0 R]/DA(/F 12 Tf 0 g)/DR<</Font<</F 5 0 R>>>>>>"},
                {7, "<</OCGs[8 0 R]/D<</OFF[8 0 R]>>>>"},
                {8, "<</Type/OCG/Name(Note)>>"},
                {9, Annotation("Widget", "10 150 290 180", "/FT/Tx/T(sum)/TU(H\366he)/V(100)/AP<</N 14 0 R>>")},
                {10, Annotation("Widget", "10 110 290 140", "/FT/Tx/T(name)")},
                {11, Annotation("Widget", "10 80 30 100",
                                "/FT/Btn/T(agreed)/V/Off/AS/Off/AP<</N<</Yes 15 0 R/Off 16 0 R>>>>")},
                {12, Annotation("Stamp", "10 40 150 70", "/T(Ann)/Contents(Seen)/AP<</N 17 0 R>>")},
                {13, Annotation("Widget", "160 40 290 70", "/FT/Sig/T(buyer)")},
                {14, Look("100")},
                {15, Look("X")},
                {16, Look("")},
                {17, Look("Seen")},
                {18, "<</FT/Sig/T(ann)/V 19 0 R>>"},
                {19, EmptySignature()}};
    }

    // The numbers are dropped and the texts passed on in order, so an object's place in the list
    // has to be its number. A gap in the map would shift the references behind it.
    std::string Signed(const Objects& objects) const {
        std::vector<std::string> texts;
        for (const auto& [number, text] : objects) texts.push_back(text);
        return SignedOnTop(SmallPdf(texts));
    }

    // The given objects replace those of the same number, in generation 0, or are added as new.
    // The signed bytes before them stay as they are. `more` goes into the new trailer.
    static std::string Updated(const std::string& file, const Objects& objects, const std::string& more = "") {
        std::map<std::string, std::string> revision;
        for (const auto& [number, text] : objects) revision[std::to_string(number) + " 0"] = text;
        return Continued(file, revision, more);
    }

    // What is said of ann's signature.
    std::string VerdictOn(const std::string& file) const {
        Write("case.pdf", file);
        for (const SignatureCheckResult& result : Verify("case.pdf")) {
            if (result.fieldName == u"ann") return result.hasValue ? ChangeWord(result) : "Empty";
        }
        return "";
    }
};

// Replaces the first place alone, so `from` has to be chosen with care: in object 9, "150" is the
// lower edge of the field. If the text is missing, the expectation reports it and replace throws
// std::out_of_range.
std::string With(std::string text, const std::string& from, const std::string& to) {
    EXPECT_NE(text.find(from), std::string::npos) << from;
    return text.replace(text.find(from), from.size(), to);
}

TEST_F(LaterChangesTest, AreJudgedByWhatPagesShow) {
    const Objects page = Agreement();
    const std::string before = Signed(page);
    // Puts one more annotation at the end of the page's list.
    const auto listed = [&](const std::string& entry) { return With(page.at(3), "13 0 R]", "13 0 R " + entry + "]"); };
    // Code 49 is the digit 1, drawn here with the shape of a 9: a text "100" then looks like 900
    // although its codes are unchanged.
    const std::string nines = With(page.at(5), "/WinAnsiEncoding", "<</Differences[49/nine]>>");
    // Maps codes 0x30 and 0x31 to "0" and "1". Beside the font above, a reader that trusts this
    // map finds 100 where the page shows 900.
    const std::string claim = PdfStreamText(
        "begincmap 1 begincodespacerange<00><FF>endcodespacerange 2 beginbfchar<30><0030><31><0031>endbfchar endcmap");
    // Field 10 gets a value and object 20 as its look. Value and drawing are given apart, so they
    // can agree in their codes and still differ to the eye: "19" with the 1 at x = 30 and the 9 at
    // x = 10 reads 91, and "006" turned by half a circle reads 900.
    const auto filledIn = [&](const std::string& value, const std::string& content, const std::string& more = "") {
        return Objects{{10, With(page.at(10), "/FT", more + "/V(" + value + ")/AP<</N 20 0 R>>/FT")},
                       {20, PdfStreamText(content, std::string("/Subtype/Form/BBox[0 0 280 40]") + kFonts)}};
    };
    // The ticked look is a new object 20 in place of 15, so a test decides what a ticked box looks
    // like. The tip and border entries come along as a program might write them.
    const auto ticked = [&](const std::string& drawn) {
        const std::string box = With(With(page.at(11), "/V/Off/AS/Off", "/V(Yes)/AS/Yes/TU()/BS<</W 1>>"), "15", "20");
        return Objects{{11, box}, {20, PdfStreamText(drawn, "/Subtype/Form/BBox[0 0 20 20]")}};
    };
    // The cases start from the same signed file and don't build on each other. "Whole" stands for
    // the same content, even in other bytes; "Filled" for a field whose new value and look agree;
    // "Commented" for a plain note; "Overwritten" for signed values or looks that are replaced, or
    // a value and look that disagree, such as Bob drawn as Eve; "Modified" for changes to the
    // document itself, such as its fonts, layers, page size or title.
    const struct {
        const char* what;
        Objects objects;
        std::string verdict, more = "";  // of the trailer
    } cases[] = {
        {"all as it was, in a new revision", Objects(page.begin(), page.find(18)), "Whole"},
        {"what a page inherits is written out",
         {{3, With(page.at(3), "/Type/Page", "/Type/Page/Rotate 0/MediaBox[0 0 300 300]/CropBox[0 0 300.0 300]")}},
         "Whole"},
        {"a program's note in the page tree", {{2, With(page.at(2), "/Count", "/ITXT(2.1.7)/Count")}}, "Whole"},
        {"the language in other bytes", {{1, With(page.at(1), "<FEFF00640065>", "(de)")}}, "Whole"},
        {"another language", {{1, With(page.at(1), "<FEFF00640065>", "(fr)")}}, "Modified"},
        {"a field's name, tip and value in other bytes",
         {{9, With(With(With(page.at(9), "(sum)", "<FEFF00730075006D>"), "(H\366he)", "<FEFF004800F600680065>"),
                   "(100)", "<FEFF003100300030>")}},
         "Whole"},
        {"another tip", {{9, With(page.at(9), "(H\366he)", "(Miete)")}}, "Modified"},
        {"a font that shows 1 as 9", {{5, nines}}, "Modified"},
        {"a font beside it that no text names",
         {{3, With(page.at(3), "/F 5 0 R", "/F 5 0 R/New 20 0 R/New 20 0 R")}, {20, page.at(5)}},
         "Whole"},
        {"a font that was missing",
         {{3, With(page.at(3), "/F 5 0 R", "/F 5 0 R/Late 20 0 R")}, {20, page.at(5)}},
         "Modified"},
        {"the size of all pages", {{2, With(page.at(2), "300 300", "300 200")}}, "Modified"},
        {"a layer is shown", {{7, "<</OCGs[8 0 R]/D<<>>>>"}}, "Modified"},
        {"a reference to another generation", {{3, With(page.at(3), "4 0 R", "4 1 R")}}, "Modified"},
        {"a key that the page has twice",
         {{3, With(page.at(3), "/Contents", "/Contents 14 0 R/Contents")}},
         "Modified"},

        {"a font that the form gets twice under one name",
         {{6, With(page.at(6), "/F 5 0 R", "/F 5 0 R/New 20 0 R/New 20 0 R")}, {20, page.at(5)}},
         "Whole"},
        {"an empty field is filled in",
         {{10, With(page.at(10), "/FT", "/V(Bob)/AP<</N 20 0 R>>/FT")}, {20, Look("Bob", "")}},
         "Filled"},
        {"with a look that says something else",
         {{10, With(page.at(10), "/FT", "/V(Bob)/AP<</N 20 0 R>>/FT")}, {20, Look("Eve", "")}},
         "Overwritten"},
        {"with a font of its own that does",
         {{10, With(page.at(10), "/FT", "/V(1)/AP<</N 20 0 R>>/FT")},
          {20, With(Look("1", ""), "5 0 R", "21 0 R")},
          {21, nines}},
         "Overwritten"},
        {"with a font that claims to show 100 as it is",
         {{10, With(page.at(10), "/FT", "/V(100)/AP<</N 20 0 R>>/FT")},
          {20, With(Look("100", ""), "5 0 R", "21 0 R")},
          {21, With(nines, "/Encoding", "/ToUnicode 22 0 R/Encoding")},
          {22, claim}},
         "Overwritten"},
        {"with the form's font, which claims that now",
         {{6, With(page.at(6), "5 0 R", "21 0 R")},
          {10, With(page.at(10), "/FT", "/V(100)/FT")},
          {21, With(nines, "/Encoding", "/ToUnicode 22 0 R/Encoding")},
          {22, claim}},
         "Overwritten"},
        {"upside down", filledIn("006", "BT/F 24 Tf -1 0 0 -1 60 30 Tm(006)Tj ET"), "Overwritten"},
        {"with its digits in another order", filledIn("19", "BT/F 24 Tf 30 10 Td(1)Tj -20 0 Td(9)Tj ET"),
         "Overwritten"},
        {"with its first digit cut off", filledIn("1900", "BT/F 24 Tf -12 10 Td(1900)Tj ET"), "Overwritten"},
        {"with its first digit far from the others", filledIn("1900", "BT/F 24 Tf 5 10 Td(1)Tj 150 0 Td(900)Tj ET"),
         "Overwritten"},
        {"with a point that can't be seen", filledIn("1.90", "BT/F 24 Tf 5 10 Td(1)Tj 1 g(.)Tj 0 g(90)Tj ET"),
         "Overwritten"},
        {"with a 1 that a stroke makes a 7", filledIn("100", Words("100") + " 2 w 11 26 m 20 26 l S"), "Overwritten"},
        {"with all its digits apart", filledIn("1900", "BT/F 24 Tf 20 Tc 5 10 Td(1900)Tj ET"), "Filled"},
        {"in a style of its own", filledIn("Bob", Words("Bob"), "/DA(/F 9 Tf 0 g)/MK<<>>"), "Filled"},
        {"in white, by whoever draws it",
         {{10, With(page.at(10), "/FT", "/V(100)/DA(/F 9 Tf 1 g)/FT")}},
         "Overwritten"},
        {"another value", {{9, With(page.at(9), "100", "900")}, {14, Look("900")}}, "Overwritten"},
        {"another value without another look", {{9, With(page.at(9), "100", "900")}}, "Overwritten"},
        {"another look without another value", {{14, Look("900")}}, "Overwritten"},
        {"another value that was changed back, drawn anew", {{14, With(Look("100"), "24 Tf", "20 Tf")}}, "Filled"},
        {"a field is moved", {{9, With(page.at(9), "150", "200")}}, "Modified"},
        {"a box is ticked", {{11, With(page.at(11), "/V/Off/AS/Off", "/V/Yes/AS/Yes")}}, "Filled"},
        {"a box is ticked, and drawn anew", ticked("2 2 m 18 18 l 2 18 m 18 2 l S"), "Filled"},
        {"a box is ticked, and does not look so", ticked("1 1 18 18 re S"), "Overwritten"},
        {"a box looks ticked", {{11, With(page.at(11), "/AS/Off", "/AS/Yes")}}, "Overwritten"},
        {"readers are asked to draw what fields hold anyway",
         {{6, With(page.at(6), "/DA", "/NeedAppearances true/DA")}},
         "Whole"},
        {"an XFA form comes along", {{6, With(page.at(6), "/DA", "/XFA(x)/DA")}}, "Modified"},

        {"a note", {{3, listed("20 0 R")}, {20, Annotation("Text", "9 9 29 29", "/Contents(Why?)")}}, "Commented"},
        {"a cover that nobody lists as a comment",
         {{3, listed("20 0 R")}, {20, Annotation("Watermark", "0 190 280 230", "/AP<</N 21 0 R>>")}, {21, Look("900")}},
         "Modified"},
        {"a cover for the printer",
         {{3, listed("20 0 R")},
          {20, With(Annotation("Stamp", "0 190 280 230", "/AP<</N 21 0 R>>"), "/F 4", "/F 36")},
          {21, Look("900")}},
         "Modified"},
        {"a cover that is a part of a note",
         {{3, listed("20 0 R 22 0 R")},
          {20, Annotation("Stamp", "0 190 280 230", "/AP<</N 21 0 R>>/IRT 22 0 R/RT/Group")},
          {21, Look("900")},
          {22, Annotation("Text", "9 9 29 29", "/Contents(Why?)")}},
         "Modified"},
        {"a stamp that was signed says something else", {{17, Look("Paid")}}, "Overwritten"},
        {"a stamp that was signed is gone", {{3, With(page.at(3), "12 0 R", "")}}, "Overwritten"},
        {"a title", {{20, "<</Title(Gift)>>"}}, "Modified", "/Info 20 0 R"}};
    for (const auto& [what, objects, verdict, more] : cases) {
        SCOPED_TRACE(what);
        EXPECT_EQ(VerdictOn(Updated(before, objects, more)), verdict);
    }
}

// The last trailer of a file may leave out what an older one says.
TEST_F(LaterChangesTest, ATitleIsTheSameWhicheverTrailerNamesIt) {
    std::vector<std::string> objects;
    for (const auto& [number, text] : Agreement()) objects.push_back(text);
    // The list holds 19 objects before this, so the title becomes number 20, which /Info names.
    objects.push_back("<</Title(Offer)>>");
    // The revision between repeats object 4 as it was, and its trailer has no /Info. The title at
    // signing has to be found through the older trailer; otherwise naming the same one later would
    // look like a change. A new ModDate beside it does not count.
    const std::string before = SignedOnTop(Updated(SmallPdf(objects, "/Info 20 0 R"), {{4, Agreement().at(4)}}));
    EXPECT_EQ(VerdictOn(Updated(before, {{20, "<</Title(Offer)/ModDate(D:2026)>>"}}, "/Info 20 0 R")), "Whole");
    EXPECT_EQ(VerdictOn(Updated(before, {{20, "<</Title(Gift)>>"}}, "/Info 20 0 R")), "Modified");
}

TEST_F(LaterChangesTest, WhatANewCommentCoversIsNamed) {
    Objects page = Agreement();
    // The sum is black on the bare page, with its baseline at y = 210. The heading is white on a
    // dark blue bar from 240 to 280, so that a cover in the bar's own colour can hide it.
    page[4] = PdfStreamText("q 1 0 0 1 0 200 cm " + Words("100 EUR") +
                            " Q 0 0 0.6 rg 0 240 200 40 re f 1 g BT/F 24 Tf 10 250 "
                            "Td(Lease)Tj ET");
    const std::string before = Signed(page), sum = "0 200 280 240", heading = "0 240 280 280";
    const std::u16string kNothing = u"-";
    // The look's box is 280 x 40, as large as the rectangles of the sum and the heading, so it is
    // mostly drawn at its own size. The digits are about 13.3 wide and begin at x = 10; a white
    // box from 8 to 24 thus hides the first one. Letters, outlines, a thin line and a highlight
    // that multiplies leave the text readable and count as no cover. The last rectangle begins at
    // 150, right of where the sum ends.
    const struct {
        std::string kind, rect, drawn;
        std::u16string covered;
    } cases[] = {{"FreeText", sum, "1 g 0 0 280 40 re f 0 g " + Words("900 EUR"), u"100"},
                 {"Stamp", sum, "1 g 8 5 16 25 re f", u"100"},  // one digit
                 {"Text", "10 205 30 225", "1 1 0 rg 0 0 280 40 re f", u"100"},
                 {"Stamp", heading, "0 0 0.6 rg 0 0 280 40 re f", u"Lease"},
                 {"Square", "0 200 280 280", "1 g 10 0 10 40 re f", u"Lease 100"},
                 {"Stamp", sum, "1 0 0 rg " + Words("PAID"), kNothing},
                 {"Square", sum, "1 0 0 RG 3 w 2 2 276 36 re S", kNothing},
                 {"Ink", sum, "0 0 1 RG 2 w 0 20 m 280 18 l S", kNothing},
                 {"Highlight", sum, "/G gs 1 1 0 rg 0 0 60 40 re f", kNothing},
                 {"Highlight", heading, "/G gs 1 1 0 rg 0 0 280 40 re f", kNothing},
                 {"FreeText", "150 200 290 240", "1 g 0 0 280 40 re f", kNothing}};
    for (const auto& [kind, rect, drawn, covered] : cases) {
        SCOPED_TRACE(kind + ' ' + drawn);
        // /G is the multiplying graphics state that the highlights use. Multiplied yellow leaves
        // black text black.
        const std::string look = std::string("/Subtype/Form/BBox[0 0 280 40]") +
                                 "/Resources<</Font<</F 5 0 R>>/ExtGState<</G<</BM/Multiply>>>>>>";
        Write("case.pdf", Updated(before, {{3, With(page.at(3), "13 0 R]", "13 0 R 20 0 R]")},
                                           {20, Annotation(kind, rect, "/AP<</N 21 0 R>>/Contents(Seen)")},
                                           {21, PdfStreamText(drawn, look)}}));
        // Relies on ann's result being the last one. Her field is the last in the form's list.
        const SignatureCheckResult result = Verify("case.pdf").back();
        EXPECT_TRUE(result.commentedSince && !result.modifiedSince);
        // Has to stop the test on failure, because the next line takes the first element.
        ASSERT_EQ(result.pagesSince.size(), 1U);
        const LaterOnPage& seen = result.pagesSince[0];
        EXPECT_EQ(seen.page, 1);
        EXPECT_EQ(seen.comments, 1);
        // The dash stands for a page that is not covered, which keeps it apart from a cover that
        // hides no words.
        EXPECT_EQ(base::EncodeUtf8(seen.isCovered ? seen.coveredWords : kNothing), base::EncodeUtf8(covered));
    }
}

TEST_F(LaterChangesTest, ATickMayCoverThePageButNotUncoverIt) {
    // Object 14 hides the sum under a white ground with "900 EUR", 15 is a stroke far right of it,
    // and 16 draws nothing. Ticking may add the stroke. If it adds the ground, the sum is covered.
    // If the ground was there at signing and the tick takes it away, what the signer saw is gone.
    for (const auto& [ticked, unticked, verdict] :
         {std::tuple(15, 16, "Filled"), {14, 16, "Covered"}, {16, 14, "Overwritten"}}) {
        Objects page = Agreement();
        page[14] = Look("900 EUR");
        page[11] = Annotation("Widget", "0 200 280 240",
                              "/FT/Btn/T(agreed)/V/Off/AS/Off/AP<</N<</Yes " + std::to_string(ticked) + " 0 R/Off " +
                                  std::to_string(unticked) + " 0 R>>>>");
        page[15] = PdfStreamText("250 10 m 270 30 l S", "/Subtype/Form/BBox[0 0 280 40]");
        page[16] = PdfStreamText("", "/Subtype/Form/BBox[0 0 280 40]");
        // Only the field's value and state change. The looks of both states were in the file when
        // it was signed.
        const std::string after = Updated(Signed(page), {{11, With(page.at(11), "/V/Off/AS/Off", "/V/Yes/AS/Yes")}});
        EXPECT_EQ(VerdictOn(after), verdict) << ticked << ' ' << unticked;
    }
}

TEST_F(LaterChangesTest, APictureOfALaterSignatureIsNamedWithWhatItStandsInAndCovers) {
    Objects page = Agreement();
    // A dotted line for the signature at y = 45, its label below at y = 32, both from x = 160, and
    // a ruled line at y = 235 that counts as no text.
    const std::string line =
        "q 1 0 0 1 150 35 cm BT/F 12 Tf 10 10 Td(..............................)Tj ET Q "
        "BT/F 9 Tf 160 32 Td(Signature of the buyer)Tj ET 10 235 m 290 235 l S ";
    page[4] = PdfStreamText("q 1 0 0 1 0 200 cm " + Words("100 EUR") + " Q " + line);
    const std::string before = Signed(page), name = Look("Bob Smith", ""), label = "Signature of the buyer";
    const auto drawn = [](const std::string& content) {
        return PdfStreamText(content, "/Subtype/Form/BBox[0 0 280 40]" + std::string(kFonts));
    };
    // `told` is the name of the signature, the lines it stands in after "in", and the words it
    // hides after "covers". An empty text after "covers" means that something is hidden but no
    // word, as with the dots. A digit set at x = 50 follows directly on "100" and hides nothing,
    // yet the sum then reads 1000; so the line must be named.
    const struct {
        const char* what;
        std::string rect, look, told;
    } cases[] = {
        {"unseen", "0 0 0 0", name, ""},
        {"where the page is blank", "10 240 290 280", name, "bob"},
        {"on the dotted line", "160 35 290 60", name, "bob"},
        {"across the label below the line", "160 27 290 67", Look("Greg Joy", ""), "bob in " + label},
        {"with a ground over the dotted line", "160 42 290 60", Look("Bob"), "bob; covers "},
        {"with a ground over the label", "158 28 290 44", Look("Bob"), "bob in " + label + "; covers " + label},
        {"over the sum", "0 200 280 240", Look("900 EUR"), "bob in 100 EUR; covers 100"},
        {"a white spot on a digit", "0 200 280 240", drawn("1 g 36 9 15 20 re f"), "bob in 100 EUR; covers 100"},
        {"one more digit for the sum", "0 200 280 240", drawn("BT/F 24 Tf 50 10 Td(0)Tj ET"), "bob in 100 EUR"},
        {"a digit before the sum", "0 200 8.5 240",
         PdfStreamText("BT/F 10 Tf 1 12 Td(9)Tj ET", "/Subtype/Form/BBox[0 0 8.5 40]" + std::string(kFonts)),
         "bob in 100 EUR"},
        {"over the sum on paper", "0 200 280 240]/F 36/X[", Look("900 EUR"), "bob in 100 EUR; covers 100"}};
    for (const auto& [what, rect, look, told] : cases) {
        SCOPED_TRACE(what);
        // The rectangle stands right before the closing bracket. The last case uses that: it ends
        // the array itself, adds /F 36, which is printing (4) without showing on screen (32), and
        // opens /X[ to take the bracket. Since /F is then there, no second one is added below.
        const std::string field =
            "<</Type/Annot/Subtype/Widget/FT/Sig/T(bob)/V 21 0 R/AP<</N 22 0 R>>/Rect[" + rect + "]>>";
        Write("case.pdf",
              SignedOnTop(Updated(before, {{3, With(page.at(3), "13 0 R]", "13 0 R 20 0 R]")},
                                           {6, With(page.at(6), "18 0 R]", "18 0 R 20 0 R]")},
                                           {20, With(field, "/FT", rect.find("/F ") == rect.npos ? "/F 4/FT" : "/FT")},
                                           {21, EmptySignature()},
                                           {22, look}})));
        for (const SignatureCheckResult& result : Verify("case.pdf")) {
            // The file now holds bob's signature as well. What counts is what ann's says about the
            // revisions after it.
            if (result.fieldName != u"ann") continue;
            EXPECT_EQ(result.verdict, Verdict::Valid);
            EXPECT_FALSE(result.modifiedSince);
            // Bob's signing must be reported as a later signature, not as a change.
            EXPECT_EQ(result.signedSince, std::vector<std::u16string>{u"bob"});
            std::u16string text;
            for (const LaterOnPage& seen : result.pagesSince) {
                for (const auto& [signature, lines] : seen.signatures) {
                    text += signature;
                    for (const std::u16string& each : lines) text += u" in " + each;
                }
                if (seen.isCovered) text += u"; covers " + seen.coveredWords;
            }
            EXPECT_EQ(base::EncodeUtf8(text), told);
        }
    }
}

// A text can name a font that its resources lack. Most readers take another one then.
TEST_F(LaterChangesTest, AFontThatAFieldMissedMayNotComeWithOtherLetters) {
    const std::string plain = Agreement().at(5), nines = With(plain, "/WinAnsiEncoding", "<</Differences[49/nine]>>");
    // Names a font that its own resources don't have, as the default appearance of some cases does
    // too.
    const std::string look = PdfStreamText("BT/Late 24 Tf 10 10 Td(100)Tj ET", "/Subtype/Form/BBox[0 0 280 40]");
    // The font arrives later, in the form's resources. If its 1 looks like a 9 and the field uses
    // the name Late, in /DA or in its look, the value would suddenly read differently. With
    // ordinary letters nothing changes, and neither does it when the field never names that font.
    const struct {
        std::string font, entries, verdict;
    } cases[] = {{nines, "/DA(/Late 24 Tf)", "Overwritten"},
                 {nines, "/DA(/F 24 Tf)/AP<</N 14 0 R>>", "Overwritten"},
                 {plain, "/DA(/Late 24 Tf)", "Whole"},
                 {plain, "/DA(/F 24 Tf)/AP<</N 14 0 R>>", "Whole"},
                 {nines, "/DA(/F 24 Tf)", "Whole"}};
    for (const auto& [font, entries, verdict] : cases) {
        SCOPED_TRACE(entries);
        Objects page = Agreement();
        // The page's own text names the missing font too, so it is emptied to leave the field as
        // the one place that uses it.
        page[4] = PdfStreamText("");
        page[9] = Annotation("Widget", "10 150 290 180", "/FT/Tx/T(sum)/V(100)" + entries);
        page[14] = look;
        EXPECT_EQ(
            VerdictOn(Updated(Signed(page), {{6, With(page.at(6), "/F 5 0 R", "/F 5 0 R/Late 20 0 R")}, {20, font}})),
            verdict);
    }
}

// What a forger can do is to put other objects behind the signed ones. Whatever that may be: when a page shows or
// prints something else, or a field holds something else, "not changed since" would be a lie.
class ForgedObjects : public LaterChangesTest {
  protected:
    // All pictures and values, to be compared.
    static std::string Seen(const std::string& file) {
        const IPtr<IPdfStream> stream = NewMemoryPdfStreamFromString(file);
        PdfParserContext context(stream, "", 1);
        std::string seen;
        // Screen and paper are drawn apart, since annotation flags can show something on just one
        // of them.
        for (const bool isPrinted : {false, true}) {
            for (int32_t i = 0; i < context.GetPageCount(); ++i) {
                PageContent page;
                // A page that can't be read adds nothing, so losing a page also makes the result
                // differ.
                if (!ReadPageContent(context, i, page)) continue;
                const OptionalContent layers(
                    page.source, page.source.ResolveKeyDict(context.GetCatalog(), "OCProperties"), isPrinted);
                // 36 dpi is half a pixel per point, 150 x 150 for the agreement's page. The
                // comparison repeats for a great many files.
                RenderOptions options = OptionsForDpi(page.geometry, 36);
                options.layers = &layers;
                options.above = PrepareAnnotAppearances(page, &layers, {.printing = isPrinted});
                RenderCache cache;
                Bitmap picture;
                RenderContentToRgb(page, options, cache, picture);
                // The width goes in front of the pixels, because 150 x 100 and 100 x 150 blank
                // pixels would otherwise be equal.
                seen += std::to_string(picture.box.Width()) + ' ';
                seen.append(reinterpret_cast<const char*>(picture.pixels.data()),
                            picture.pixels.size() * sizeof(Pixel));
            }
        }
        const OpenedPdf opened(file);
        // Values are added as text, since a field can hold something that its look doesn't show.
        for (const int32_t field : pdfGetFieldNumbers(opened.document)) {
            TFieldInfo info;
            pdfGetFieldInfo(opened.document, field, &info);
            seen += base::EncodeUtf8(info.name) + '=' + base::EncodeUtf8(info.value) + '\n';
        }
        return seen;
    }

    static std::string TextOf(const IPtr<IPdfObj>& object) {
        const IPtr<IPdfStream> text = NewMemoryPdfStream();
        SerializeObject(*object, text);
        return {reinterpret_cast<const char*>(MemoryStreamBytes(text)), static_cast<size_t>(text->Size())};
    }

    // The object without each of its entries, with each exchanged for the next, with new ones, and with other data.
    static std::vector<std::string> VariantsOf(const IPtr<IPdfObj>& object) {
        // These three replace the object altogether. An object that is neither a dictionary nor a
        // stream gets no others.
        std::vector<std::string> variants{"null", "[]", "<<>>"};
        const IPtr<IPdfDict> dict = AsDict(object);
        // Works on a copy, so each variant differs from the original in one entry. A stream stays
        // a stream and keeps its data. A null value removes the key instead of setting it.
        const auto vary = [&](const std::string& key, const IPtr<IPdfObj>& value) {
            const IPtr<IPdfDict> other = AsStream(object) ? IPtr<IPdfDict>(NewPdfStreamObj()) : NewPdfDict();
            SetEntries(other, dict);
            if (AsStream(object)) AsStream(other)->ShareDataOf(*AsStream(object));
            value ? other->Set(key, value) : other->Remove(key);
            if (key != "Length") variants.push_back(TextOf(other));
        };
        for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
            vary(dict->KeyAt(i), nullptr);
            // Gives the entry the value of the one after it, and the last entry that of the first.
            // With a single entry this changes nothing, and the test passes over such variants.
            vary(dict->KeyAt(i), dict->ValueAt((i + 1) % static_cast<uint32_t>(dict->Count())));
        }
        // Entries that could hide, turn, move or refill something: /F 2 hides an annotation, /F 36
        // leaves it to the printer. The references point to objects of Agreement: 14 and 17 are
        // looks, 8 is the hidden layer, 6 the form and 9 a field.
        const std::pair<const char*, IPtr<IPdfObj>> more[] = {{"Rotate", NewPdfInt(90)},
                                                              {"F", NewPdfInt(2)},
                                                              {"F", NewPdfInt(36)},
                                                              {"V", NewPdfLitStr("900")},
                                                              {"AS", NewPdfName("Yes")},
                                                              {"AP", NewPdfRef(14, 0)},
                                                              {"Q", NewPdfInt(2)},
                                                              {"BaseState", NewPdfName("OFF")},
                                                              {"OC", NewPdfRef(8, 0)},
                                                              {"Contents", NewPdfRef(17, 0)},
                                                              {"Matrix", nullptr},
                                                              {"Ff", NewPdfInt(8192)},
                                                              {"MK", NewPdfRef(6, 0)},
                                                              {"Parent", NewPdfRef(9, 0)},
                                                              {"NeedAppearances", NewPdfBool(true)}};
        for (const auto& [key, value] : more) {
            // Pairs without a value are skipped, since vary would take them as a removal.
            if (dict && value) vary(key, value);
        }
        // Keeps the object a stream but replaces its content with a large black square.
        if (AsStream(object)) variants.push_back(PdfStreamText("0 0 99 99 re f", "/Subtype/Form/BBox[0 0 99 99]"));
        return variants;
    }
};

TEST_F(ForgedObjects, NeverLeaveADocumentUnchangedThatShowsSomethingElse) {
    const Objects objects = Agreement();
    // Both are made once. Each forgery is a separate update of this one signed file.
    const std::string before = Signed(objects), seen = Seen(before);
    PdfParserContext file(NewMemoryPdfStreamFromString(before), "", 1);
    int others = 0;
    // Goes through the numbers of the finished file, so the objects that signing wrote are varied
    // too. Numbers without an object are skipped.
    for (int32_t number = 1; number < file.ObjectNumberLimit(); ++number) {
        const IPtr<IPdfObj> object = file.GetObject(number);
        if (!object) continue;
        for (const std::string& variant : VariantsOf(object)) {
            const std::string after = Updated(before, {{number, variant}});
            // A variant that changes nothing visible may get whatever verdict. For the others any
            // word but "Whole" will do, even the empty one when ann's signature is no longer
            // found.
            if (Seen(after) == seen) continue;
            ++others;
            EXPECT_NE(VerdictOn(after), "Whole") << number << " 0 obj " << variant;
        }
    }
    // Without this the test would also pass if the variants had no effect or Seen gave the same
    // text for each file.
    EXPECT_GT(others, 100);
}

}  // namespace
}  // namespace tavro
