/*
 * Opens small PDFs and checks what arrives from the catalog: entries without a model, layers,
 * attachments and document information. Entries that a record models are taken out of their
 * dictionary, and the others have to stay behind in it. Layers can be asked for right after
 * opening, while the other tests call the import steps themselves. The last test needs no import
 * and asks the opened file directly for the size of an embedded stream.
 */
#include "engine/cos/filters.h"
#include "engine/document/catalog.h"
#include "engine/document/layers.h"
#include "engine/document/pages/page_content.h"
#include "engine/document/records/form_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/source_facts.h"
#include "opened_document.h"

namespace tavro {
namespace {

// Lists the keys in their stored order with a blank behind each, so the expected strings below end
// in a blank. No dictionary gives an empty string.
std::string Keys(const OtherEntries& entries) {
    std::string keys;
    for (uint32_t i = 0; entries && i < entries->Count(); ++i) keys += entries->KeyAt(i) + " ";
    return keys;
}

// What no record holds has to come through all the same.
TEST(CatalogImport, KeepsEntriesThatTheDocumentDoesNotModel) {
    OpenedDocument doc(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Lang(de)/OpenAction[3 0 R/Fit]/AcroForm<</Fields[]/NeedAppearances true>>"
         "/ViewerPreferences<</FitWindow true/Direction/R2L>>/Names<</Dests<<>>/AP<<>>>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[10 20 110 220]/Rotate 450>>",
         "<</Type/Page/Parent 2 0 R/UserUnit 2/Group<</S/Transparency>>/Contents 4 0 R>>", PdfStreamText("1 w")}));
    const TTavroPdfPage& page = *doc.PageAt(0);
    // MediaBox and Rotate are inherited from the parent node. A turn of 450 degrees equals one of
    // 90, so the box of 100 by 200 becomes 200 by 100, and UserUnit doubles both.
    EXPECT_EQ(page.Geometry().Width(), 400);  // turned, in units of 1/36 inch
    EXPECT_EQ(page.Geometry().Height(), 200);
    PageContent before, after;
    // This has to be read before the content is loaded, because it shows the state in which the
    // stream still lies in the file.
    ASSERT_TRUE(PageContentOf(doc, 0, before));
    EXPECT_TRUE(before.source.File());

    ImportCatalog(doc);
    LoadAllImportedContent(doc);
    CompleteImport(doc);
    EXPECT_EQ(Keys(doc.catalog->catalog), "Lang OpenAction ");
    EXPECT_EQ(Keys(doc.catalog->viewer.other), "FitWindow Direction ");
    EXPECT_EQ(doc.catalog->viewer.flags, 8);
    // Dests has been taken out of the names, so AP alone is left.
    EXPECT_EQ(Keys(doc.catalog->names), "AP ");
    EXPECT_EQ(Keys(doc.forms->acroForm), "NeedAppearances ");
    EXPECT_EQ(Keys(page.otherEntries), "Group ");

    ASSERT_TRUE(PageContentOf(doc, 0, after));
    EXPECT_TRUE(after.source.IsDocumentTable());
    EXPECT_EQ(after.content, before.content + "\n");  // so that more can follow
    EXPECT_EQ(after.geometry.UserToShown(), before.geometry.UserToShown());
}

TEST(CatalogImport, LayersStartAsTheFileSays) {
    const auto states = [](const std::string& config) {
        OpenedDocument doc(
            SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R 5 0 R]/D<<" + config + ">>>>>>",
                      "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>", "<</Type/OCG/Name(a)>>",
                      "<</Type/OCG>>"}));
        // A layer without a name gets one from its position, which counts from 1.
        EXPECT_EQ(LayerAt(doc, 2)->name, "Layer 2");
        return std::string(LayerAt(doc, 1)->state ? "on " : "off ") + (LayerAt(doc, 2)->state ? "on" : "off");
    };
    // Without BaseState layers start switched on, and OFF lists the exceptions. With BaseState OFF
    // it is the ON list that counts.
    EXPECT_EQ(states(""), "on on");
    EXPECT_EQ(states("/OFF[5 0 R]"), "on off");
    EXPECT_EQ(states("/BaseState/OFF/ON[5 0 R]"), "off on");
}

TEST(CatalogImport, AttachmentsAndInformation) {
    OpenedDocument doc(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(k)4 0 "
                  "R(l)<</UF<FEFF0078002F0416042F>/EF<</UF 5 0 R>>>>]>>>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>",
                  "<</F(dir/a.txt)/Desc(about)/EF<</F 5 0 R>>>>", PdfStreamText("6162>", "/Filter/ASCIIHexDecode"),
                  "<</Title<FEFF00E9>/Author<FEFF0416>/Subject<FEFF003100A00032>>>"},
                 "/Info 6 0 R"));
    ImportCatalog(doc);
    std::string name, data;
    ASSERT_TRUE(GetEmbeddedFileName(doc, 1, name) && GetEmbeddedFileData(doc, 1, data));
    // Only the part behind the last slash is the name.
    EXPECT_EQ(name, "a.txt");
    EXPECT_EQ(data, "ab");
    // The second half of the last letter looks like a slash.
    ASSERT_TRUE(GetEmbeddedFileName(doc, 2, name));
    // The path is cut between 16-bit units and the byte order mark is put in front again. A search
    // by bytes would take the 2F of 042F for a slash.
    EXPECT_EQ(name, "\xFE\xFF\x04\x16\x04\x2F");
    EXPECT_FALSE(GetEmbeddedFileData(doc, 3, data));

    EXPECT_TRUE(ImportDocInfo(doc, false));
    // A title that fits into single bytes loses its UTF-16 form, while the author's letter 0416
    // has to keep it.
    EXPECT_EQ(GetInfoEntry(doc, kInfoTitle), "\xE9");
    EXPECT_EQ(GetInfoEntry(doc, kInfoAuthor), std::string("\xFE\xFF\x04\x16", 4));
    // As a single byte the fixed blank would be a euro sign.
    EXPECT_EQ(PdfTextToWide(GetInfoEntry(doc, kInfoSubject)), u"1\u00A02");
}

// A list of attachments must not unpack them all.
TEST(CatalogImport, OnlySmallFilesAreUnpackedForTheirSize) {
    constexpr size_t kLarge = 3 << 20;
    const std::string small = DeflateBuffer(std::string(1000, 'n'), 9),
                      large = DeflateBuffer(std::string(kLarge, 'n'), 9);
    const auto size = [](const std::string& data, const std::string& entries, uint64_t budget = 1 << 24) {
        const OpenedDocument doc(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                           "<</Type/Page/Parent 2 0 R>>", PdfStreamText(data, entries)}));
        // The stream is the fourth text and therefore object 4.
        const ObjectSource file = PrimarySource(doc)->Objects();
        return EmbeddedFileSize(file, file.GetObject(4), budget);
    };
    EXPECT_EQ(size("abc", ""), 3);
    EXPECT_EQ(size(small, "/Filter/FlateDecode"), 1000);
    EXPECT_EQ(size(small, "/Filter/FlateDecode", 500), std::nullopt);
    // The default budget of 16 MiB would cover these 3 MiB, so a limit other than the budget
    // applies here.
    EXPECT_EQ(size(large, "/Filter/FlateDecode"), std::nullopt);
    // A size stated in Params is taken without unpacking, so even a budget of 0 is enough. The
    // number is 3 << 20 written out.
    EXPECT_EQ(size(large, "/Filter/FlateDecode/Params<</Size 3145728>>", 0), kLarge);
}

}  // namespace
}  // namespace tavro
