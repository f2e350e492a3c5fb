/*
 * Draws forms whose fields carry values but often no usable picture, and checks the pixels. A test
 * hands rows of dictionary entries to FilledForm, which builds a one-page document with a strip 20
 * points high for each row and holds it open. Draw renders that page at 72 dpi, where one point is
 * one pixel, and Row and Ink then read single strips of the bitmap. A test can edit the document
 * between two drawings and compare the strips.
 */
#include <gtest/gtest.h>

#include "engine/api/annotations.h"
#include "engine/api/fields.h"
#include "engine/cos/number_format.h"
#include "engine/data/builtin_fonts.h"
#include "engine/render/document_page.h"
#include "engine/render/raster/pixel_ops.h"
#include "opened_pdf.h"
#include "small_pdf.h"

namespace tavro {
namespace {

constexpr int kRowHeight = 20, kWidth = 240;

// Fields and a text box one above the other, from the bottom. Other software has filled the form and left the drawing
// to the reader.
class FilledForm {
  public:
    // Each row without its /Rect.
    explicit FilledForm(const std::vector<std::string>& rows) : rows_(rows.size()), opened_(File(rows)) {}

    // A failed drawing is reported but does not stop the test, which goes on with the bitmap as it
    // is.
    Bitmap Draw() const {
        Bitmap bitmap;
        const auto place = [](const PageGeometry& page) { return OptionsForDpi(page, 72); };
        EXPECT_TRUE(DrawDocumentPage(*DocFromHandle(opened_.document), 0, {}, place, bitmap));
        return bitmap;
    }
    std::vector<Pixel> Row(const Bitmap& bitmap, size_t row) const {
        const int top = static_cast<int>(rows_ - row - 1) * kRowHeight;
        // One pointer range spans 20 whole lines, which relies on lines of exactly kWidth pixels
        // without a gap between them.
        return {bitmap.At(0, top), bitmap.At(0, top + kRowHeight - 1) + kWidth};
    }
    // How far the ink reaches from the left.
    int Ink(const Bitmap& bitmap, size_t row) const {
        const std::vector<Pixel> pixels = Row(bitmap, row);
        int end = 0;
        for (size_t i = 0; i < pixels.size(); ++i) {
            // Faint edges of 240 and above do not count. The result is one past the last inked
            // column, and 0 for a blank row.
            if (Channel(pixels[i], 1) < 240) end = std::max(end, static_cast<int>(i % kWidth) + 1);
        }
        return end;
    }
    Handle Document() const { return opened_.document; }

  private:
    static std::string File(const std::vector<std::string>& rows) {
        std::string numbers;
        // Six places are reserved for the fixed objects filled in below, so row 0 becomes object
        // 7.
        std::vector<std::string> objects(6);
        for (size_t i = 0; i < rows.size(); ++i) {
            objects.push_back("<</Type/Annot/F 4/Rect[0 " + std::to_string(i * kRowHeight) + " " +
                              std::to_string(kWidth) + " " + std::to_string((i + 1) * kRowHeight) + "]" + rows[i] +
                              ">>");
            numbers += std::to_string(objects.size()) + " 0 R ";
        }
        const std::string serif(LoadBuiltinFont("Times New Roman", 0));
        std::string widths;
        // One width for each code from 32 to 255.
        for (int i = 0; i < 224; ++i) widths += "600 ";
        objects[0] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</NeedAppearances true/DA(/F2 12 Tf 0 g)/Fields[" + numbers +
                     "]/DR<</Font<</F2<</Type/Font/Subtype/Type1/BaseFont/Courier-Bold>>"
                     "/F3<</Type/Font/Subtype/Type1/BaseFont/Times-Italic>>/F9 4 0 R>>>>>>>>";
        objects[1] = "<</Type/Pages/Kids[3 0 R]/Count 1>>";
        objects[2] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 " + std::to_string(kWidth) + " " +
                     std::to_string(rows.size() * kRowHeight) + "]/Annots[" + numbers + "]>>";
        objects[3] = "<</Type/Font/Subtype/TrueType/BaseFont/Own/Encoding/WinAnsiEncoding/FirstChar 32/Widths[" +
                     widths + "]/FontDescriptor<</Type/FontDescriptor/FontName/Own/Flags 32/FontFile2 5 0 R>>>>";
        objects[4] = PdfStreamText(serif);
        // The word is set in Times-Roman, while F2 of the form is Courier-Bold, so a picture made
        // anew can be told from this one.
        objects[5] = PdfStreamText("BT /F2 12 Tf 2 5 Td (old) Tj ET",
                                   "/Subtype/Form/BBox[0 0 240 20]/Resources<</Font<</F2<</Type/Font/Subtype/Type1"
                                   "/BaseFont/Times-Roman>>>>>>");
        return SmallPdf(objects);
    }

    const size_t rows_;
    const OpenedPdf opened_;
};

TEST(FormPictures, LookTheSameBeforeAndAfterTheFirstEntry) {
    const std::string text = "/Subtype/Widget/FT/Tx/T(f)";
    // The two dictionaries of /AP are left open; each row that uses this closes them after naming
    // its states.
    const std::string box = "/Subtype/Widget/FT/Btn/MK<</BC[1 0 0]/CA(4)>>/DA(/ZaDb 10 Tf 0 g)/AP<</N<<";
    const std::vector<std::string> rows = {
        text + "/V(typed)",
        text + "/V(Courier)",
        text + "/V(Times)/DA(/F3 14 Tf 0 0 0.6 rg)",
        text + "/V(embedded)/DA(/F9 12 Tf)",
        text + "/V<FEFF041F044004380432043504420020039103B8>",  // Cyrillic and Greek
        text + "/V<FEFF06450631062D06280627>",                  // Arabic
        text + "/V<FEFF05E905DC05D505DD00200031>",              // Hebrew and a digit
        text + "/V<FEFF4E2D65876587672C0041>/DA(/F3 12 Tf)",    // Chinese
        text + "/V(old)/AP<</N 6 0 R>>",                        // has what it needs
        text + "/V(new)/AP<</N 6 0 R>>",                        // was filled in later
        "/Subtype/Widget/FT/Btn/Ff 65536/T(b)/MK<</CA(push)>>",
        box + "/Yes<<>>>>>>/T(off)/V/Off/AS/Off",  // as TeX makes them
        box + "/one 6 0 R>>>>/T(two)/V/two",
        box + "/two 6 0 R>>>>/T(two)/V/two",
        text + "/V(placed)/AP<</N 5 0 R>>",  // by an appearance without a /BBox, which nobody can place
        box + "/Off/Off/on 5 0 R>>>>/T(tick)/V/on/AS/on",
        "/Subtype/FreeText/DA(/F2 12 Tf)/Contents<FEFF064506310041>/C[]/BS<</W 0>>",
    };
    const FilledForm form(rows);
    const Bitmap before = form.Draw();
    ASSERT_TRUE(pdfSetFieldValue(form.Document(), pdfGetFieldNumbers(form.Document()).at(0), u"other"));
    // Neither this nor the entry above may alter a row other than the first.
    ASSERT_TRUE(pdfSetAnnotOpacity(form.Document(), static_cast<int32_t>(rows.size()), 1));
    const Bitmap after = form.Draw();
    EXPECT_NE(form.Row(before, 0), form.Row(after, 0));
    for (size_t row = 1; row < rows.size(); ++row) {
        EXPECT_EQ(form.Row(before, row), form.Row(after, row)) << rows[row];
        EXPECT_GT(form.Ink(before, row), 10) << rows[row];
    }
    // Seven letters of 0.6 em at 12 points are 7.2 wide each, so the text ends near 3 + 50.4 =
    // 53.4.
    EXPECT_NEAR(form.Ink(before, 1), 3 + 7 * 7.2, 2) << "Courier";
    // Both rows have the same stored picture, showing "old"; the one with the value "new" must not
    // look like it.
    EXPECT_NE(form.Row(before, 8), form.Row(before, 9));
    EXPECT_EQ(form.Row(before, 11), form.Row(before, 12)) << "only a frame";
    EXPECT_NE(form.Row(before, 12), form.Row(before, 13)) << "its value says that it is on";
}

// A font with codes of one byte can tell only 256 characters apart, so 300 different ones need
// more than one such font or longer codes.
TEST(FormPictures, ShowAsManyDifferentCharactersAsThereAre) {
    const auto text = [](uint32_t count) {
        std::string hex = "<FEFF";
        // Two ranges without repeats: 0 gives 0100, 127 gives 017F, 128 gives 0480 and 299 gives
        // 052B.
        for (uint32_t i = 0; i < count; ++i) AppendHex(hex, i < 128 ? 0x100 + i : 0x400 + i, 4);
        return "/Subtype/Widget/FT/Tx/T(f)/DA(/F3 1 Tf)/V" + hex + ">";
    };
    const FilledForm form({text(200), text(300)});
    const Bitmap bitmap = form.Draw();
    // Half as many characters again should reach about 1.5 times as far; 1.25 leaves room for
    // uneven widths.
    EXPECT_GT(form.Ink(bitmap, 1), form.Ink(bitmap, 0) * 5 / 4);
}

}  // namespace
}  // namespace tavro
