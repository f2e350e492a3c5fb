/*
 * Saves copies of documents, whole or with chosen pages, and checks what goes into them and that
 * the open document is unchanged afterwards. Annotations may still be waiting in the opened file
 * when a copy is made, so the tests cover copies from loaded records, from the untouched source
 * and from a mixture of the two. Excerpts and deleted pages must take their layers, bookmarks,
 * fields and resources along. The LargeSource tests change a big file on disk while it is open,
 * and saving must notice when the bytes it depends on are no longer the same.
 */
#include <filesystem>
#include <fstream>

#include "complete_pdf.h"
#include "engine/api/annotations.h"
#include "engine/api/contents.h"
#include "engine/api/listings.h"
#include "engine/api/page_assembly.h"
#include "engine/api/pages.h"
#include "engine/document/records/annotation_records.h"
#include "engine/import/opened_source.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "small_pdf.h"

namespace tavro {
namespace {

namespace fs = std::filesystem;

// A tagged form with usage rights: one field with a widget on each of two pages.
const std::string kForm = SmallPdf(
    {"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>/StructTreeRoot 8 0 R/Perms<</UR3<</Name(rights)>>>>>>",
     "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", "<</Type/Page/Parent 2 0 R/Annots[6 0 R]>>",
     "<</Type/Page/Parent 2 0 R/Annots[7 0 R]>>", "<</FT/Tx/T(name)/V(value)/Kids[6 0 R 7 0 R]>>",
     "<</Subtype/Widget/Parent 5 0 R/Rect[0 0 9 9]>>", "<</Subtype/Widget/Parent 5 0 R/Rect[0 0 8 8]>>",
     "<</Type/StructTreeRoot/K[9 0 R<</S/Div/K[<</S/P/Pg 3 0 R/K 0/Alt(first)>><</S/P/Pg 4 0 R/K 0>>]>>]>>",
     "<</S/Form/Pg 3 0 R/Alt(first)/K<</Type/OBJR/Obj 6 0 R>>>>"});

// The length is passed on explicitly because a PDF may contain zero bytes.
std::string Copy(Handle document, const TSaveOptions& options = {}) {
    uint64_t length = 0;
    const void* bytes = pdfSaveCopyToMemory(document, &length, &options);
    EXPECT_NE(bytes, nullptr) << pdfLastMessage(document);
    return {static_cast<const char*>(bytes), length};
}

// Takes an excerpt, lets two copies fail, and then checks that a whole copy still has everything
// and that the document can still be edited.
TEST(SaveCopy, LeavesTheDocumentAsItWas) {
    CompletePdf opened(kForm);
    const int32_t second = 2, missing = 3;
    // Only the second page is copied. Of the structure tree the form element of page 1 goes, and
    // the Div keeps just the paragraph of page 2, the one without an Alt.
    SavedFile part(Copy(opened.document, {&second, 1}));
    ExpectEntries(part, {{"Pages/Count", "1"},
                         {"AcroForm/Fields/0/Kids/0/Rect", "[0 0 8 8]"},
                         {"AcroForm/Fields/0/Kids/1", ""},
                         {"StructTreeRoot/K/0/S", "/Div"},
                         {"StructTreeRoot/K/0/K/0/Alt", ""},
                         {"StructTreeRoot/K/0/K/1", ""}});
    uint64_t length = 0;
    // The document has two pages, so page 3 makes the whole call fail rather than being skipped.
    const TSaveOptions wrong{&missing, 1};
    EXPECT_EQ(pdfSaveCopyToMemory(opened.document, &length, &wrong), nullptr);
    EXPECT_EQ(pdfSaveCopy(opened.document, u"/no/such/folder/a.pdf"), 0);

    EXPECT_EQ(pdfHasDocument(opened.document), -1);
    SavedFile whole(Copy(opened.document));
    ExpectEntries(whole, {{"AcroForm/Fields/0/Kids/1/Rect", "[0 0 8 8]"},
                          {"StructTreeRoot/K/0/Alt", "(first)"},
                          {"StructTreeRoot/K/1/K/0/Alt", "(first)"},
                          {"Perms", ""}});
    EXPECT_EQ(EditPage(opened.document, 1), -1);
}

// Compares copies made with both pages waiting and with one of them loaded. The two notes answer
// each other across the pages, so references between a loaded and a waiting annotation have to
// meet in the same objects.
TEST(SaveCopy, AnnotationsThatWereNeverLookedAtGoOverAsTheyStand) {
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/Names<</Dests<</Names[(end)7 0 R]>>>>>>",
                  "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[5 0 R 99 0 R<</Subtype/Link/Rect[0 0 9 9]/Dest(end)>>]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[6 0 R]>>", "<</Subtype/Text/Rect[0 0 9 9]/P 3 0 R/IRT 6 0 R>>",
                  "<</Subtype/Text/Rect[0 0 9 9]/IRT 5 0 R>>", "[4 0 R/Fit]"}));
    // Old page 1 is now page 2, which is why the expected places below are swapped.
    pdfMovePage(opened.document, 1, 2);
    for (const int32_t waiting : {2, 1}) {
        SavedFile file(Copy(opened.document));
        // Saving itself must not load the waiting annotations.
        EXPECT_EQ(DocFromHandle(opened.document)->pendingPageCount, waiting);
        EXPECT_TRUE(file.IsSame("page 2/Annots/0/P", "page 2"));
        EXPECT_TRUE(file.IsSame("page 2/Annots/0/IRT", "page 1/Annots/0"));
        EXPECT_TRUE(file.IsSame("page 1/Annots/0/IRT", "page 2/Annots/0"));
        // Object 99 does not exist, so its entry is dropped and the link moves up from index 2 to
        // 1.
        EXPECT_EQ(file.Text("page 2/Annots/1/Subtype"), "/Link");
        EXPECT_TRUE(file.IsSame("Names/Dests/Names/1/0", "page 1"));
        pdfProcessPendingPages(opened.document, 1);
    }
}

TEST(SaveCopy, LinksThatStayedInTheirFileAreSavedAlsoAfterAPageWasDeleted) {
    const CompletePdf opened(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Annots[6 0 R]>>", "<</Type/Page/Parent 2 0 R>>",
         "<</Type/Page/Parent 2 0 R/Annots[7 0 R<</Subtype/Text/Rect[0 0 9 9]>>]>>",
         "<</Subtype/Link/Rect[0 0 9 9]/Dest[5 0 R/Fit]>>", "<</Subtype/Link/Rect[0 0 9 9]/Dest[3 0 R/Fit]>>"}));
    // The third page has a note beside its link, the first has nothing but a link.
    EXPECT_FALSE(pdfHasOnlyPendingLinks(opened.document, 3));
    EXPECT_EQ(pdfProcessPendingPages(opened.document, 0), 0);
    // Only the two annotations of page 3 were loaded. A page with links alone stays in its file,
    // and its link has to be adjusted on saving.
    EXPECT_EQ(DocFromHandle(opened.document)->annots->size(), 2u);
    EXPECT_TRUE(pdfHasOnlyPendingLinks(opened.document, 1));
    // In the second round the middle page is gone, so the former page 3 is page 2 and both links
    // must lead to the new places.
    for (const char* last : {"page 3", "page 2"}) {
        SavedFile file(Copy(opened.document));
        EXPECT_TRUE(file.IsSame("page 1/Annots/0/Dest/0", last));
        EXPECT_TRUE(file.IsSame(last + std::string("/Annots/0/Dest/0"), "page 1"));
        pdfDeletePage(opened.document, 2);
    }
}

TEST(SaveCopy, LayersOfTwoFilesDifferEvenWithTheSameName) {
    const std::string layered =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R]/D<</OFF[4 0 R]>>>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>", "<</Type/OCG/Name(Answers)>>"});
    const base::TemporaryFolder folder;
    const std::string other = base::JoinPath(folder.Path(), "other.pdf");
    // The unnamed stream is closed at the end of this statement, so the file is complete before
    // its pages are inserted.
    std::ofstream(other) << layered;
    const CompletePdf opened(layered);
    // The inserted file is a twin of the open one, so the name alone cannot tell the two layers
    // apart. Merging them would make switching one switch the other.
    ASSERT_EQ(pdfInsertPagesOfFile(opened.document, base::DecodeUtf8(other).c_str(), "", nullptr, 0, 2), 1);
    SavedFile file(Copy(opened.document));
    ExpectEntries(file, {{"OCProperties/D/OFF/0/Name", "(Answers)"}, {"OCProperties/D/OFF/1/Name", "(Answers)"}});
    EXPECT_NE(file.Text("OCProperties/D/OFF/0"), file.Text("OCProperties/D/OFF/1"));
}

// Both pages share their resources. The lists name the layers in every way that there is.
TEST(SaveCopy, LayersOfPagesThatAreLeftOutStayAway) {
    const CompletePdf opened(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R 6 0 R 7 0 R]/Configs[<</Name(c)/ON[5 0 R 6 0 R]>>]"
         "/D<</OFF[6 0 R]/Order[(Plans)[5 0 R]8 0 R]/AS[<</Event/View/OCGs 9 0 R>><</Event/Print/OCGs[6 0 R]>>]"
         "/RBGroups[[5 0 R 6 0 R][6 0 R]]>>>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/Resources<</Properties<</P 5 0 R/R 6 0 R>>>>>>",
         "<</Type/Page/Parent 2 0 R/Contents 10 0 R>>", "<</Type/Page/Parent 2 0 R/Contents 11 0 R>>",
         "<</Type/OCG/Name(Plan)>>", "<</Type/OCG/Name(Remarks on the applicant)>>", "<</Type/OCG/Name(Empty)>>",
         "[(Internal)[6 0 R]]", "[6 0 R 5 0 R]", PdfStreamText("/OC /P BDC EMC"), PdfStreamText("/OC /R BDC EMC")}));
    const int32_t first = 1;
    // Expects just the layer that page 1 uses. The others must vanish from each list, and a group,
    // event or label left with no layer goes too: the second radio group, the print event and
    // "Internal".
    const auto expectOnlyPlan = [](const std::string& bytes) {
        SavedFile file(bytes);
        EXPECT_TRUE(file.IsSame("page 1/Resources/Properties/P", "OCProperties/OCGs/0"));
        ExpectEntries(file, {{"OCProperties/OCGs/0/Name", "(Plan)"},
                             {"OCProperties/OCGs/1", ""},
                             {"OCProperties/D/OFF", "[]"},
                             {"OCProperties/D/Order/0", "(Plans)"},
                             {"OCProperties/D/Order/1/0/Name", "(Plan)"},
                             {"OCProperties/D/Order/2", ""},
                             {"OCProperties/D/AS/0/OCGs/0/Name", "(Plan)"},
                             {"OCProperties/D/AS/0/OCGs/1", ""},
                             {"OCProperties/D/AS/1", ""},
                             {"OCProperties/D/RBGroups/0/1", ""},
                             {"OCProperties/D/RBGroups/1", ""},
                             {"OCProperties/Configs/0/ON/1", ""}});
        for (const char* secret : {"Remarks", "Internal", "Empty"}) EXPECT_EQ(bytes.find(secret), bytes.npos) << secret;
    };
    // Leaving the page out and deleting it must come to the same result.
    expectOnlyPlan(Copy(opened.document, {&first, 1}));
    SavedFile whole(Copy(opened.document));
    // A whole copy also keeps the layer that no page uses.
    ExpectEntries(whole, {{"OCProperties/OCGs/2/Name", "(Empty)"}, {"OCProperties/D/Order/2/0", "(Internal)"}});
    pdfDeletePage(opened.document, 2);
    expectOnlyPlan(Copy(opened.document));
}

// A bookmark goes with the page that it leads to, but what stands below it or leads elsewhere
// stays. Restoring the pages must bring back the same outline and the same layer.
TEST(SaveCopy, WhatBelongsToDeletedPagesGoesWithThem) {
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                  "<</Type/Page/Parent 2 0 R>>", "<</Type/Page/Parent 2 0 R>>", "<</First 6 0 R/Last 7 0 R/Count 3>>",
                  "<</Title(Secret chapter)/Parent 5 0 R/Next 7 0 R/First 8 0 R/Last 8 0 R/Count 1/Dest[3 0 R/Fit]>>",
                  "<</Title(Elsewhere)/Parent 5 0 R/Prev 6 0 R/A<</S/URI/URI(x:y)>>>>",
                  "<</Title(Section)/Parent 6 0 R/Dest[4 0 R/Fit]>>"}));
    const std::string layered =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R]/D<</Order[(Label)[4 0 R]]>>>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>", "<</Type/OCG/Name(Answers)>>"});
    ASSERT_EQ(pdfInsertPagesOfBuffer(opened.document, layered.data(), layered.size(), 1), 1);
    SavedFile before(Copy(opened.document));
    ExpectEntries(before, {{"OCProperties/D/Order/1/0/Name", "(Answers)"}, {"Outlines/First/First/Dest/1", "/Fit"}});

    // The inserted page stands first, so the chapter's page is now 2 and the section's page 3.
    const Handle inserted = GetPageHandle(opened.document, 1), chapter = GetPageHandle(opened.document, 2);
    pdfDeletePage(opened.document, 2);
    pdfDeletePage(opened.document, 1);
    EXPECT_TRUE(pdfListLayers(opened.document).empty());
    SavedFile after(Copy(opened.document));
    // The section has moved up into the place of its deleted chapter, and its page is the only one
    // left.
    EXPECT_TRUE(after.IsSame("Outlines/First/Dest/0", "page 1"));
    ExpectEntries(after, {{"OCProperties", ""}, {"Outlines/First/First", ""}, {"Outlines/Last/A/S", "/URI"}});

    // Each page is given its old position. The first must be back before position 2 is right for
    // the other.
    ASSERT_EQ(pdfRestorePage(opened.document, inserted, 1), 1);
    ASSERT_EQ(pdfRestorePage(opened.document, chapter, 2), 2);
    SavedFile restored(Copy(opened.document));
    EXPECT_EQ(restored.Text("Outlines"), before.Text("Outlines"));
    EXPECT_EQ(restored.Text("OCProperties/D/Order/1/0/Name"), "(Answers)");
}

// The signature covers the bytes of its own file.
TEST(SaveCopy, OfASignatureOnlyThePictureGoesIntoAnotherFile) {
    // The same signature serves two forms of field: Buyer is field and widget in one, Seller has
    // its widget as a child.
    const std::string signature = "/V<</Type/Sig/ByteRange[0 1 2 3]/Contents<00>>>";
    const std::string signedFile =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[4 0 R 5 0 R]>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/Annots[4 0 R 6 0 R]>>",
                  "<</Subtype/Widget/FT/Sig/T(Buyer)/Rect[0 0 9 9]/AP<</N 7 0 R>>" + signature + ">>",
                  "<</FT/Sig/T(Seller)/Kids[6 0 R]" + signature + ">>",
                  "<</Subtype/Widget/Parent 5 0 R/Rect[0 0 9 9]/AP<</N 7 0 R>>>>",
                  "<</Subtype/Form/BBox[0 0 9 9]/Length 0>>stream\n\nendstream"});
    const CompletePdf opened(signedFile),
        other(SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>"}));
    ASSERT_EQ(pdfInsertPagesOfBuffer(other.document, signedFile.data(), signedFile.size(), 1), 1);
    const int32_t page = 1;
    // The excerpt names the document's only page, and still counts as another file than the signed
    // one.
    SavedFile same(Copy(opened.document)), extract(Copy(opened.document, {&page, 1})), joined(Copy(other.document));
    EXPECT_EQ(same.Text("AcroForm/Fields/0/V/Type") + same.Text("AcroForm/Fields/1/V/Type"), "/Sig/Sig");
    for (SavedFile* file : {&extract, &joined}) {
        // The value and the widget are gone, but the appearance is now a picture of the page, so
        // the signature can still be seen.
        EXPECT_EQ(file->Text("AcroForm/Fields/0/V") + file->Text("AcroForm/Fields/1/V"), "");
        EXPECT_EQ(file->Text("page 1/Annots/0"), "");
        EXPECT_NE(file->Text("page 1/Resources/XObject/Signature1"), "");
    }
}

// Drawing the signature's picture into the page means writing its content and resources anew.
// Neither the unused Secret form nor the old content stream may come along.
TEST(SaveCopy, ASignedPageBringsNothingThatItDoesNotShow) {
    const std::string picture = "stream\n\nendstream";
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[5 0 R]>>>>",
                  "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/Resources<</XObject<</Own 7 0 R/Secret 8 0 R>>>>>>",
                  "<</Type/Page/Parent 2 0 R/Annots[5 0 R]/Contents 6 0 R>>", "<</Type/Page/Parent 2 0 R>>",
                  "<</Subtype/Widget/FT/Sig/T(Buyer)/Rect[0 0 9 9]/AP<</N 7 0 R>>"
                  "/V<</Type/Sig/ByteRange[0 1 2 3]/Contents<00>>>>>",
                  PdfStreamText("/Own Do", "/Old true"), "<</Subtype/Form/BBox[0 0 9 9]/Length 0>>" + picture,
                  "<</Subtype/Form/BBox[0 0 8 8]/Length 0>>" + picture}));
    const int32_t page = 1;
    const std::string bytes = Copy(opened.document, {&page, 1});
    SavedFile file(bytes);
    // The old content ends with Q, which restores the graphics state before anything that is drawn
    // after it.
    EXPECT_NE(file.Data("page 1/Contents").find("/Own Do\nQ\n"), std::string::npos);
    EXPECT_EQ(file.Text("page 1/Resources/XObject/Secret"), "");
    EXPECT_EQ(bytes.find("/Old"), std::string::npos);  // the content as it was is not there as well
}

// For each strength a protected file is written, opened with the user password alone, and saved
// over itself with its protection kept. Afterwards the owner password has to work as well, though
// it was never entered.
TEST(SaveCopy, KeepsBothPasswordsOfTheOpenedFileAndMayReplaceIt) {
    const base::TemporaryFolder folder;
    const std::string file = base::JoinPath(folder.Path(), "a.pdf");
    const std::u16string path = base::DecodeUtf8(file);
    for (uint32_t strength = 0; strength < 6; ++strength) {
        const CompletePdf plain(kForm);
        const TProtection protection{"user", "owner", strength, 4};
        const TSaveOptions protect{.protection = &protection}, keep{.keepProtection = -1};
        ASSERT_EQ(pdfSaveCopy(plain.document, path.c_str(), &protect), -1);
        // This document was not opened from a protected file, so there is no protection to keep
        // and the copy is not encrypted.
        EXPECT_FALSE(SavedFile(Copy(plain.document, keep)).Reader().isEncrypted);

        const Handle document = pdfNewPDF();
        pdfCreateNewPDF(document, nullptr);
        ASSERT_EQ(OpenImportFile(document, path.c_str(), 0, "user"), 0);
        // The value has its top bit set and does not fit a signed 32-bit number without the cast.
        pdfSetImportFlags(document, static_cast<int32_t>(0x81BF2430));
        ASSERT_EQ(ImportPDFFile(document), 2);
        const int32_t rights = pdfImportPermissions(document);
        // The target is the very file that the document was opened from and may still be reading.
        ASSERT_EQ(pdfSaveCopy(document, path.c_str(), &keep), -1) << pdfLastMessage(document);
        pdfDeleteDocument(document);

        const std::string bytes = base::ReadWholeFile(file).value_or("");
        // Without a password the file cannot be read, which shows that it was encrypted again.
        EXPECT_FALSE(SavedFile(bytes).Reader().hasTrailer);
        for (const char* password : {"user", "owner"}) {
            SavedFile saved(bytes, password);
            EXPECT_EQ(saved.Text("AcroForm/Fields/0/V"), "(value)") << strength << password;
            // The permissions are the imported ones; opening with the user password has not
            // widened them.
            EXPECT_EQ(saved.Text("trailer/Encrypt/P"), std::to_string(rights));
        }
    }
}

// A file that is too large to be held in memory.
class LargeSource : public testing::Test {
  protected:
    // Builds a file of 97 MiB whose objects all lie at its start, so their offsets stay valid. The
    // end is repeated behind the hole, because a reader looks for startxref at the end of the
    // file. The date is set an hour back so that a later change of date shows.
    void SetUp() override {
        std::ofstream(path) << kForm;
        fs::resize_file(path, 97 << 20);  // a hole, which takes no room
        std::ofstream(path, std::ios::app) << kForm.substr(kForm.rfind("startxref"));
        fs::last_write_time(path, fs::file_time_type::clock::now() - std::chrono::hours(1));
        opened.emplace(base::DecodeUtf8(path));
        ASSERT_TRUE(opened->isOpen);
    }
    OpenedSource& Source() { return *CurrentSource(*DocFromHandle(opened->document)); }
    // An fstream opens for reading and writing without emptying the file, so only the given bytes
    // change. It is closed at the end of the statement.
    void WriteAt(size_t offset, const std::string& bytes) {
        std::fstream(path).seekp(static_cast<std::streamoff>(offset)) << bytes;
    }
    // Saves to a neighbouring file, so the source itself stays as the test left it. Success is -1,
    // which becomes true.
    bool Saves() { return pdfSaveCopy(opened->document, base::DecodeUtf8(path + ".copy").c_str()); }

    // The order matters: the path is built from the folder, and the document, declared last, is
    // destroyed before the folder that holds its file.
    const base::TemporaryFolder folder;
    const std::string path = base::JoinPath(folder.Path(), "large.pdf");
    // Optional, because the file has to exist before it can be opened.
    std::optional<OpenedPdf> opened;
};

// None of these changes touches the bytes that were opened: data added at the end, a new date, and
// a save over the source, after which the document can still be saved.
TEST_F(LargeSource, MayGetAnUpdateANewDateAndASuccessor) {
    std::ofstream(path, std::ios::app) << "% an update\n";
    EXPECT_TRUE(Saves());
    Source().readAhead.Finish();
    fs::last_write_time(path, fs::file_time_type::clock::now());
    EXPECT_TRUE(pdfSaveCopy(opened->document, base::DecodeUtf8(path).c_str()));
    EXPECT_TRUE(Saves());
}

TEST_F(LargeSource, MayBeTouchedWhileItIsStillRead) {
    fs::last_write_time(path, fs::file_time_type::clock::now());
    EXPECT_TRUE(Saves());
    Source().readAhead.Finish();
    EXPECT_TRUE(Saves());
    // This spot lies in the hole, where there is no object, and the size stays the same; the
    // changed content alone is enough to refuse.
    WriteAt(50 << 20, "x");
    EXPECT_FALSE(Saves());
}

TEST_F(LargeSource, IsNotSavedWhenItWasWrittenOverAtOnce) {
    // Overwrites an object's heading with exactly as many characters, before the file has been
    // read through.
    WriteAt(kForm.find("5 0 obj"), "nothing");
    EXPECT_FALSE(Saves());
    // A refused save leaves no partial copy behind.
    EXPECT_FALSE(base::FileExists(path + ".copy"));
}

// With size and date as before, only the content can give the change away. The message names the
// file, and closing the import does not make the document forget.
TEST_F(LargeSource, IsNotSavedAfterAChangeInItsMiddleThatKeptSizeAndDate) {
    Source().readAhead.Finish();
    const auto date = fs::last_write_time(path);
    WriteAt(50 << 20, "x");
    fs::last_write_time(path, date);
    EXPECT_FALSE(Saves());
    EXPECT_NE(std::string(pdfLastMessage(opened->document)).find(path), std::string::npos);
    CloseImportFile(opened->document);
    EXPECT_FALSE(Saves());
}

TEST_F(LargeSource, IsNotSavedAfterAFailedReadThoughItIsWholeAgain) {
    Source().readAhead.Finish();
    const std::string bytes = *base::ReadWholeFile(path);
    fs::resize_file(path, 10);
    // The file is cut to 10 bytes, so this import fails to read. What it missed is not made up for
    // when the bytes return, and the document therefore has to remember the failure.
    pdfImportCatalog(opened->document);
    WriteAt(0, bytes);
    EXPECT_FALSE(Saves());
}

// Object 4 is nothing but a reference to the stream in 5 and must be followed to it. Object 6
// refers to itself, so following has to end, and the entry reads as empty.
TEST(SaveCopy, FollowsObjectsThatAreOnlyReferences) {
    SavedFile file(Resave(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                    "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Ring 6 0 R>>", "5 0 R",
                                    PdfStreamText("0 0 9 9 re f"), "6 0 R"})));
    EXPECT_EQ(file.Data("page 1/Contents"), "0 0 9 9 re f");
    EXPECT_EQ(file.Text("page 1/Ring"), "");
}

// The viewport is marked as belonging to an annotation, and the annotation that names it is still
// waiting. It must not be dropped as left over, nor may the copy load the page to find out.
TEST(SaveCopy, KeepsTheScaleOfAMeasurementThatWasNeverLookedAt) {
    const CompletePdf opened(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Annots[4 0 R]/VP[<</Name(ours)/BBox[0 0 9 9]/TavroViewport true>>]>>",
                  "<</Subtype/Line/Rect[0 0 9 9]/L[0 0 9 9]/TavroViewport(ours)/Measure<<>>>>"}));
    EXPECT_EQ(SavedFile(Copy(opened.document)).Text("page 1/VP/0/Name"), "(ours)");
    EXPECT_EQ(DocFromHandle(opened.document)->pendingPageCount, 1);
}

}  // namespace
}  // namespace tavro
