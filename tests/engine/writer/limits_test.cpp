/*
 * Feeds the engine input that goes beyond what it reads, and checks that nothing is lost without a
 * word. Such data either reaches the saved file in its stored form, or the call fails with a
 * message. The sources stay small in the code because `Repeated` and `DeflateBuffer` blow them up.
 */
#include "complete_pdf.h"
#include "engine/api/drawing.h"
#include "engine/cos/filters.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/catalog_records.h"
#include "small_pdf.h"

// What the engine does not read for its size is either saved as it stands, or the save fails.
namespace tavro {
namespace {

// The count is compared before it is lowered, so 0 gives an empty text.
std::string Repeated(const std::string& text, size_t count) {
    std::string result;
    while (count-- > 0) result += text;
    return result;
}

TEST(Limits, ContentThatCannotBeDecodedWholeIsNeverSavedCut) {
    // What the first filter gives counts against the limit. The second ends at once, so that the test needs no memory.
    const std::string megabyte = DeflateBuffer(std::string(1 << 20, '\x80'), 0);
    const CompletePdf opened(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                       "<</Type/Page/Parent 2 0 R/Resources<</XObject<</Last 6 0 R>>>>/Contents[" +
                                           Repeated("4 0 R ", 257) + "5 0 R]>>",
                                       PdfStreamText(megabyte, "/Filter[/FlateDecode/RunLengthDecode]"),
                                       PdfStreamText("/Last Do"), PdfStreamText("", "/Subtype/Form")}));
    ASSERT_TRUE(EditPage(opened.document, 1));
    // Opening the page for a change still works. It is the drawing that has to fail, since writing
    // the content anew would need all of it.
    EXPECT_FALSE(pdfRectangle(opened.document, 0, 0, 9, 9, 0));
    EXPECT_STREQ(pdfLastMessage(opened.document), "The content of the page is too large to be changed");
    pdfCloseOpenPage(opened.document);

    // Picked pages go without the resources that their content does not name.
    const int32_t page = 1;
    const TSaveOptions picked{&page, 1};
    uint64_t length = 0;
    const void* bytes = pdfSaveCopyToMemory(opened.document, &length, &picked);
    ASSERT_TRUE(bytes);
    SavedFile saved({static_cast<const char*>(bytes), length});
    // The 257 large streams have the indexes 0 to 256, so 257 is the small one after them. Only
    // there is `/Last` named. Had the search for used names stopped at the limit and been trusted,
    // the form would be missing from the resources.
    EXPECT_EQ(saved.Data("page 1/Contents/257"), "/Last Do");
    EXPECT_TRUE(saved.At("page 1/Resources/XObject/Last"));
}

TEST(Limits, AnObjectThatWasReadInPartStopsTheSave) {
    // The array has over four million items, about 8 MB of text, and `(last)` stands behind them
    // all. It hangs on an entry of the catalog that a full save has to copy.
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/Private 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R>>", "[" + Repeated("x ", 4'000'100) + "(last)]"}));
    uint64_t length = 0;
    EXPECT_FALSE(pdfSaveCopyToMemory(opened.document, &length, nullptr));
    EXPECT_STREQ(pdfLastMessage(opened.document),
                 "SaveCopy: A part of the opened file is too large to be read and would be lost");
}

TEST(Limits, ScriptsThatAreNotReadAreStillSaved) {
    const std::string script = DeflateBuffer(std::string(4 << 20, ' '), 2);
    std::string widgets, names;
    // All 40 widgets and all 40 names share one action, whose script unpacks to 4 MiB, so reading
    // it for each one adds up to 320 MiB. Names start at 10 to have two digits each, which keeps
    // them in the sorted order that a name tree needs.
    for (int i = 0; i < 40; ++i) {
        widgets += "<</Subtype/Widget/FT/Tx/T(" + std::to_string(i) + ")/AA<</K 4 0 R>>>>";
        names += "(" + std::to_string(10 + i) + ")4 0 R";
    }
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<<>>/Names<</JavaScript<</Names[" + names + "]>>>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/Annots[" + widgets + "]>>",
                  "<</S/JavaScript/JS 5 0 R>>", PdfStreamText(script, "/Filter/FlateDecode")}));
    const TTavroPdfDoc& doc = *DocFromHandle(opened.document);
    // The first action is read as a script. By the last one reading has stopped, so its type is no
    // longer `kActionJavaScript`, and the last script of the catalog is empty.
    EXPECT_EQ(doc.actions->actions.front().type, kActionJavaScript);
    EXPECT_EQ(doc.actions->actions.back().type, kActionOther);
    EXPECT_EQ(doc.catalog->scripts.back().script, "");

    SavedFile saved(SavedFile::Save(opened.document));
    // The packed bytes are compared, so the script was copied without being unpacked. Index 79 is
    // the value of the last of the 40 pairs.
    EXPECT_EQ(saved.StoredData("page 1/Annots/39/AA/K/JS"), script);
    EXPECT_EQ(saved.StoredData("Names/JavaScript/Names/79/JS"), script);
}

}  // namespace
}  // namespace tavro
