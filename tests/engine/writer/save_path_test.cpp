/*
 * Saves small documents through the engine's own calls and reads the written bytes back with
 * SavedFile, so the checks see what a reader of the file would get. Most tests open kFile, name a
 * target in a temporary folder with SetOutputFile and then close; the others build an AuthoredPdf
 * or save to memory. The close calls return -1 on success and 0 on failure. A failed close leaves
 * the document open, and several tests rely on this to close the same handle again.
 */
#include <filesystem>

#include "complete_pdf.h"
#include "engine/api/outline.h"
#include "engine/document/catalog.h"
#include "engine/document/records/conformance_records.h"
#include "engine/document/records/output_records.h"
#include "engine/generate/drawing.h"
#include "opened_pdf.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "saved_file.h"
#include "small_pdf.h"

namespace tavro {
namespace {

// The strings become objects 1 to 4, as their references expect. Lang and the page's "1 w" cover
// strings and stream data, which are encrypted separately.
const std::string kFile = SmallPdf({"<</Type/Catalog/Pages 2 0 R/Lang(secret)>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                    "<</Type/Page/Parent 2 0 R/Contents 4 0 R>>", PdfStreamText("1 w")});

std::u16string PathIn(const base::TemporaryFolder& folder, const char* name) {
    return base::DecodeUtf8(base::JoinPath(folder.Path(), name));
}

// A file that can't be read gives an empty string, so a check against "" can't tell a missing file
// from an empty one.
std::string BytesAt(const std::u16string& path) {
    return base::ReadWholeFile(base::EncodeUtf8(path)).value_or("");
}

TEST(SavePath, ProtectedFilesOpenWithTheirPasswords) {
    const base::TemporaryFolder folder;
    const std::u16string path = PathIn(folder, "out.pdf");
    for (uint32_t strength = 0; strength < 6; ++strength) {
        OpenedPdf opened(kFile);
        SetOutputFile(opened.document, path.c_str());
        ASSERT_EQ(pdfCloseFileEx(opened.document, "user", "owner", strength, 4), -1) << strength;
        const std::string bytes = BytesAt(path);
        EXPECT_EQ(bytes.find("secret"), std::string::npos) << strength;
        // Without a password the reader gets no trailer, since the user password isn't empty.
        EXPECT_FALSE(SavedFile(bytes).Reader().hasTrailer);
        for (const char* password : {"user", "owner"}) {
            SavedFile file(bytes, password);
            EXPECT_EQ(file.Text("Lang"), "(secret)") << strength << password;
            EXPECT_EQ(file.Data("page 1/Contents"), "1 w") << strength << password;
        }
    }
}

TEST(SavePath, AProtectedFileIsNeverWrittenInTheClear) {
    const base::TemporaryFolder folder;
    const std::u16string path = PathIn(folder, "out.pdf");
    OpenedPdf opened(kFile);
    SetOutputFile(opened.document, path.c_str());
    // With this conformance level set, a close that asks for a password must fail, not drop the
    // protection and write anyway.
    DocFromHandle(opened.document)->conformance->ConformanceLevel = 1;
    EXPECT_EQ(pdfCloseFileEx(opened.document, "user", nullptr, 3, 0), 0);
    EXPECT_EQ(BytesAt(path), "");
    EXPECT_EQ(pdfHasDocument(opened.document), -1);
}

TEST(SavePath, AnAttachmentWithAPasswordOfItsOwnIsNotDropped) {
    std::string bytes =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/Names<</EmbeddedFiles<</Names[(a)<</F(a)/EF<</F 4 0 R>>>>]>>>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R>>",
                  "<</Type/EmbeddedFile>>stream\nlocked\nendstream"});
    // The last /Root is the trailer's, so the insertion leaves the objects before it at their
    // offsets. With /EFF but no /StmF or /StrF only embedded files count as encrypted, so the
    // document opens without a password while its attachment stays locked.
    bytes.insert(bytes.rfind("/Root"), "/Encrypt<</Filter/Standard/V 4/R 4/CF<</StdCF<</CFM/AESV2>>>>/EFF/StdCF>>");
    OpenedPdf opened(bytes);
    ASSERT_EQ(pdfPageCount(opened.document), 1);
    pdfImportCatalog(opened.document);
    uint32_t length = 0;
    EXPECT_EQ(pdfSaveToMemory(opened.document, &length), nullptr);
    EXPECT_NE(std::string(pdfLastMessage(opened.document)).find("attachment"), std::string::npos);
}

TEST(SavePath, AFailureLeavesDocumentAndFileAsTheyWere) {
    const base::TemporaryFolder folder;
    const std::u16string path = PathIn(folder, "missing/out.pdf");
    OpenedPdf opened(kFile);
    SetOutputFile(opened.document, path.c_str());
    EXPECT_EQ(pdfCloseFile(opened.document), 0);
    EXPECT_TRUE(std::string(pdfLastMessage(opened.document)).starts_with("CloseFile: "));
    // Starts at 7 so that the 0 below shows the failed call itself sets the length.
    uint32_t length = 7;
    EXPECT_EQ(pdfSaveToMemory(opened.document, &length), nullptr);  // it has an output file
    EXPECT_EQ(length, 0u);

    ASSERT_EQ(pdfHasDocument(opened.document), -1);
    std::filesystem::create_directory(base::EncodeUtf8(PathIn(folder, "missing")));
    EXPECT_EQ(pdfCloseFile(opened.document), -1);
    EXPECT_EQ(SavedFile(BytesAt(path)).Text("Lang"), "(secret)");
    EXPECT_EQ(pdfCloseFile(opened.document), 0);  // closed by now
}

TEST(SavePath, FilesForOldReadersHaveNoObjectStreams) {
    const base::TemporaryFolder folder;
    const std::u16string path = PathIn(folder, "out.pdf");
    for (const int32_t version : {-1, 4, 8}) {
        OpenedPdf opened(kFile);
        SetOutputFile(opened.document, path.c_str());
        // -1 leaves the version open and gives a 1.7 header, 4 gives 1.4 and 8 gives 2.0.
        DocFromHandle(opened.document)->output->versionCode = version;
        ASSERT_EQ(pdfCloseFile(opened.document), -1);
        const std::string bytes = BytesAt(path);
        // Compares two conditions: object streams must be absent for 4 and present for -1 and 8,
        // because PDF has them only from 1.5 on.
        EXPECT_EQ(bytes.find("/ObjStm") == std::string::npos, version == 4);
        EXPECT_TRUE(bytes.starts_with(version == 4 ? "%PDF-1.4" : version == 8 ? "%PDF-2.0" : "%PDF-1.7"));
        SavedFile file(bytes);
        // Repair would hide a wrong cross-reference table, so the reader mustn't have needed it.
        EXPECT_FALSE(file.Reader().repairMode);
        EXPECT_EQ(file.Text("Lang"), "(secret)");
        EXPECT_EQ(file.Data("page 1/Contents"), "1 w");
    }
}

TEST(SavePath, ObjectStreamsCanBeSwitchedOffWhileStreamsStayCompressed) {
    AuthoredPdf doc;
    DrawRectangle(doc, 0, 0, 9, 9, 0);
    doc.output->compact = false;
    ASSERT_TRUE(CloseFile(doc));
    EXPECT_EQ(doc.output->buffer.find("/ObjStm"), std::string::npos);
    EXPECT_EQ(SavedFile(doc.output->buffer).Text("page 1/Contents/Filter"), "/FlateDecode");
}

TEST(SavePath, InformationKeysHaveTheirOwnOrder) {
    // In the first case Producer is set before Title but written after it, so the order doesn't
    // come from the calls. Each expected text ends in a space because the loop below adds one
    // after each key.
    const std::pair<std::vector<const char*>, const char*> cases[] = {
        {{"Producer", "Title"}, "Title Producer "},
        {{"Title", "Author", "Creator", "Producer", "CreationDate", "ModDate"},
         "CreationDate Title Creator Author Producer ModDate "}};
    for (const auto& [keys, expected] : cases) {
        AuthoredPdf doc;
        doc.catalog->info.clear();
        for (const char* key : keys) SetDocInfo(doc, InfoKeyFromName(key), "x");
        const IPtr<IPdfDict> info = AsDict(SavedFile(doc.Bytes()).At("trailer/Info"));
        std::string order;
        for (uint32_t i = 0; i < info->Count(); ++i) order += info->KeyAt(i) + ' ';
        EXPECT_EQ(order, expected);
    }
}

TEST(SavePath, EachOfManyNamesIsFoundByTheLimitsOfItsLeaf) {
    AuthoredPdf doc;
    // Counts down from 1512 to 1000, so the writer has to sort. Names of four digits sort alike as
    // text and as numbers.
    for (int i = 513; i-- > 0;) {
        NamedDest dest;
        dest.name = std::to_string(1000 + i);
        dest.page = 1;
        AddNamedDest(doc, dest);
    }
    SavedFile file(doc.Bytes());
    // The 513 names fill leaves of 256, 256 and 1. A Names array alternates names with values, so
    // entry 510 of the second leaf is its 256th name, 1256 + 255 = 1511.
    ExpectEntries(file, {{"Names/Dests/Names", ""},
                         {"Names/Dests/Kids/0/Limits", "[(1000) (1255)]"},
                         {"Names/Dests/Kids/1/Names/510", "(1511)"},
                         {"Names/Dests/Kids/2/Limits", "[(1512) (1512)]"},
                         {"Names/Dests/Kids/3", ""}});
    EXPECT_TRUE(file.IsSame("Names/Dests/Kids/2/Names/1/0", "page 1"));
}

TEST(SavePath, NamesAndTitlesKeepEveryLetter) {
    const base::TemporaryFolder folder;
    OpenedPdf opened(kFile);
    SetOutputFile(opened.document, PathIn(folder, "\u0416.pdf").c_str());
    pdfSetDocInfo(opened.document, 5, u"\u0416");
    ASSERT_EQ(pdfCloseFile(opened.document), -1);
    ASSERT_TRUE(base::FileExists(folder.Path() + "/\u0416.pdf"));
    SavedFile file(BytesAt(PathIn(folder, "\u0416.pdf")));
    // UTF-16 with the big-endian byte order mark FE FF, then 04 16 for U+0416.
    EXPECT_EQ(GetStringBytes(file.At("trailer/Info/Title")), "\xFE\xFF\x04\x16");
}

TEST(SavePath, ProgressCanStopIt) {
    const base::TemporaryFolder folder;
    const std::u16string path = PathIn(folder, "out.pdf");
    OpenedPdf opened(kFile);
    SetOutputFile(opened.document, path.c_str());
    ProgressCallbacks& progress = DocFromHandle(opened.document)->progress;
    // Gives 0 for page 0 and a negative answer from page 1 on, which stops the write.
    progress.onStep = [](void*, int32_t page) { return -page; };
    EXPECT_EQ(ImportPDFFile(opened.document), 0);
    EXPECT_EQ(pdfCloseFile(opened.document), 0);
    EXPECT_STREQ(pdfLastMessage(opened.document), "CloseFile: write canceled by progress callback");
    EXPECT_FALSE(base::FileExists(base::EncodeUtf8(path)));
    progress = {};
    EXPECT_EQ(pdfCloseFile(opened.document), -1);
}

TEST(SavePath, ProtectionComesOffOntoTheSameFile) {
    const base::TemporaryFolder folder;
    const std::u16string path = PathIn(folder, "file.pdf");
    OpenedPdf opened(kFile);
    pdfAddBookmark(opened.document, u"mark", 0, 1, 0);
    SetOutputFile(opened.document, path.c_str());
    ASSERT_EQ(pdfCloseFileEx(opened.document, "user", nullptr, 4, 0), -1);

    const Handle document = opened.document;
    // The document opens for import the very file that the next call replaces.
    ASSERT_EQ(OpenImportFile(document, path.c_str(), 0, "user"), 0);
    EXPECT_EQ(pdfDecryptPDF(document, path.c_str(), 0, "user"), 1);
    // No password is given here, so readable text shows that the protection is gone.
    SavedFile file(BytesAt(path));
    EXPECT_EQ(file.Text("Lang"), "(secret)");
    EXPECT_TRUE(file.IsSame("Outlines/First/Dest/0", "page 1"));
    EXPECT_EQ(file.Text("Outlines/Count"), "1");  // not once more from the document that was there before
    EXPECT_EQ(pdfDecryptPDF(document, nullptr, 0, "user"), 0);
}

}  // namespace
}  // namespace tavro
