/*
 * Tests how PDF files are opened, from sound ones to cut-off, encrypted and unreadable ones. One
 * group calls OpenWorking on a WorkingDocument, looks at the result, the facts or a saved copy,
 * and ends with CloseWorking. The other group goes through OpenDocument, which adds tabs and
 * messages, so the call runs as a step of RunSteps and later steps answer the message. A test that
 * sets the password hook takes it away at its end, because the hook refers to local variables of
 * the test.
 */
#include <sys/stat.h>
#include <zlib.h>

#include <filesystem>

#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/documents/tabs/working_document.h"
#include "engine/api/listings.h"
#include "engine/api/save.h"
#include "opened_pdf.h"
#include "reader.h"

namespace rireriredor {
namespace {

// compressBound gives the room for the worst case; compress2 then puts the real length into size,
// so the tail has to be cut off. Level 0 stores the data without packing it, which is still a
// valid zlib stream.
std::string Deflated(const std::string& data, int level = 9) {
    uLongf size = compressBound(data.size());
    std::string packed(size, 0);
    compress2(reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(data.data()), data.size(),
              level);
    return packed.substr(0, size);
}

// Imports the catalog before it saves, since the metadata hangs on the catalog. A null result
// becomes an empty string, which matches no packet.
std::string Saved(const WorkingDocument& working) {
    tavro::pdfImportCatalog(working.document);
    uint32_t length = 0;
    const void* bytes = tavro::pdfSaveToMemory(working.document, &length);
    return bytes ? std::string(static_cast<const char*>(bytes), length) : "";
}

// As the file has it.
std::string MetadataOf(const std::string& file) {
    const OpenedPdf pdf(file);
    const void* bytes = nullptr;
    uint32_t length = 0;
    return tavro::pdfGetImportMetadata(pdf.document, -1, &bytes, &length)
               ? std::string(static_cast<const char*>(bytes), length)
               : "";
}

TEST(Opening, ASaveKeepsTheXmpPacket) {
    const Reader reader;
    const std::string packet =
        "<?xpacket begin=''?><x:xmpmeta><dc:title>Lease</dc:title></x:xmpmeta><?xpacket end='w'?>";
    const std::string packed = Deflated(packet);
    // Each stream becomes object 4, which the catalog names as /Metadata. Dropping two bytes takes
    // off the zlib header and leaves bare deflate data. The first 30 bytes break off in the middle
    // of the packed data. The endless one grows by 33 << 20 = 34,603,008 blanks when it is
    // unpacked.
    const struct {
        const char* name;
        std::string stream;
        bool kept;
    } cases[] = {
        {"plain", PdfStreamText(packet), true},
        {"compressed", PdfStreamText(packed + "rubbish", "/Filter/FlateDecode"), true},
        {"stored", PdfStreamText(Deflated(packet, 0), "/Filter/FlateDecode"), true},
        {"without header", PdfStreamText(packed.substr(2), "/Filter/FlateDecode"), true},
        {"cut short", PdfStreamText(packed.substr(0, 30), "/Filter/FlateDecode"), false},
        {"endless", PdfStreamText(Deflated(packet + std::string(33 << 20, ' '), 1), "/Filter/FlateDecode"), false},
        {"something else", PdfStreamText("This is no packet at all."), false}};
    for (const auto& c : cases) {
        const std::string file =
            SmallPdf({"<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>", c.stream});
        WorkingDocument working;
        // The bytes come from memory through the last argument; a.pdf is only a name.
        ASSERT_EQ(OpenWorking(u"a.pdf", false, working, &file), OpenResult::Opened) << c.name;
        EXPECT_EQ(MetadataOf(Saved(working)) == packet, c.kept) << c.name;
        CloseWorking(working);
    }
}

TEST(Opening, TheXmpPacketOfAnEncryptedFileIsDecrypted) {
    const Reader reader;
    WorkingDocument working;
    ASSERT_EQ(OpenWorking(base::DecodeUtf8(TEST_DATA "/encrypted-xmp.pdf"), false, working), OpenResult::Opened);
    EXPECT_EQ(MetadataOf(Saved(working)), "<x:xmpmeta><dc:title>Secret one</dc:title></x:xmpmeta>");
    CloseWorking(working);
}

TEST(Opening, TellsOfPagesThatAreLost) {
    const TestFiles files;
    Reader reader;
    const std::string whole = ThreePages();
    // A download that broke off before the last page.
    const std::u16string path = files.Write("cut.pdf", whole.substr(0, whole.find("8 0 obj")));
    RunSteps({[&] { EXPECT_TRUE(OpenDocument(path)); }, "press OK"});
    // Cutting at object 8 leaves two of the three pages, and the third one is counted as missing:
    // 2 + 1 = 3.
    EXPECT_EQ(App().document.working.pageCount, 2);
    EXPECT_EQ(FileOf().missingPages, 1);
}

TEST(Opening, TellsWhenTheEndOfAFileIsMissing) {
    const TestFiles files;
    Reader reader;
    const std::string whole = PagesPdf(std::vector<TestPage>(3));
    // The page tree stands behind the pages in most files, and a download that breaks off has lost it.
    const std::string late = SmallPdf({"<</Type/Page/Parent 3 0 R/MediaBox[0 0 99 99]>>",
                                       "<</Type/Catalog/Pages 3 0 R>>", "<</Type/Pages/Count 1/Kids[1 0 R]>>"});
    // Three line breaks in front move each object by three bytes, so the offsets in the
    // cross-reference table no longer fit. Cutting at xref takes the table and the trailer away;
    // cutting at object 3 takes the page tree with them, though the page itself is still there.
    const struct {
        const char* name;
        std::string data;
        bool isCutOff;
    } cases[] = {{"whole.pdf", whole, false},
                 {"padded.pdf", "\n\n\n" + whole, false},  // its offsets are wrong, but nothing is missing
                 {"tail.pdf", whole.substr(0, whole.find("xref")), true},
                 {"tree.pdf", late.substr(0, late.find("3 0 obj")), true}};
    for (const auto& c : cases) {
        const std::u16string path = files.Write(c.name, c.data);
        std::vector<driver::Step> steps = {[&] { EXPECT_TRUE(OpenDocument(path)) << c.name; }};
        // Only a file that has lost something gets the steps for the message; the others have to
        // open without one.
        if (c.isCutOff) steps.insert(steps.end(), {"expect a part of the file is missing", "press OK"});
        RunSteps(steps);
    }
}

TEST(Opening, SaysThatAFileForCertificatesCannotBeRead) {
    const TestFiles files;
    Reader reader;
    std::string data = PagesPdf({{}});
    // The last /Root stands in the trailer, so /Encrypt becomes a key of the trailer dictionary.
    // Its filter is the one for public-key security, where the file is not opened by a password.
    data.insert(data.rfind("/Root"), "/Encrypt<</Filter/Adobe.PubSec/SubFilter/adbe.pkcs7.s5/V 4>>");
    const std::u16string path = files.Write("sealed.pdf", data);
    RunSteps({[&] { EXPECT_FALSE(OpenDocument(path)); }, "expect encrypted for the owners of certain certificates",
              "press OK"});
}

TEST(Opening, AFailureChangesNothing) {
    const TestFiles files;
    Reader reader;
    const std::u16string good = files.Write("good.pdf", ThreePages());
    ASSERT_TRUE(OpenDocument(good));
    const std::u16string pipe = good + u".pipe";  // nobody writes into it: reading would never end
    ASSERT_EQ(mkfifo(base::EncodeUtf8(pipe).c_str(), 0600), 0);
    // A pipe, a file of no bytes, plain text, a name that does not exist, a PDF without pages and
    // the folder itself. After each of them the one tab with good.pdf has to be as it was.
    for (const std::u16string& path :
         {pipe, files.Write("empty.pdf", ""), files.Write("text.pdf", "Dear reader"), good + u".gone",
          files.Write("none.pdf", PagesPdf({})), good.substr(0, good.rfind(u'/'))}) {
        RunSteps({[&] { EXPECT_FALSE(OpenDocument(path)); }, "press OK"});
        reader.WaitForFocus();
        EXPECT_TRUE(TabCount() == 1 && App().hasDocument && App().document.path == good);
    }
}

TEST(Opening, OneTabForEachFileHoweverItIsNamed) {
    const TestFiles files;
    Reader reader;
    const std::u16string path = files.Write("report.pdf", ThreePages());
    // Three names, two files: the link leads to report.pdf, so opening it goes back to tab 0 and
    // adds none. Report.pdf differs in case alone and is a file of its own, which needs a file
    // system that tells the two apart.
    std::filesystem::create_symlink(path, path + u".link");
    ASSERT_TRUE(OpenDocument(path) && OpenDocument(files.Write("Report.pdf", ThreePages())));
    ASSERT_TRUE(OpenDocument(path + u".link"));
    EXPECT_EQ(TabCount(), 2);
    EXPECT_EQ(App().tabs.active, 0);
}

TEST(Opening, AFileThatIsReadWhileTheWindowIsMadeOpensLikeAnyOther) {
    const Reader reader;
    const TestFiles files;
    const std::string whole = ThreePages();
    int questions = 0;
    // Counts how often the password is asked for: the encrypted file may cost one question,
    // although both BeginOpening and OpenWorking are called for it.
    SetOpenPasswordHook([&](const std::u16string&, int32_t, std::string& password) {
        ++questions;
        password = "reader";
        return true;
    });
    // An empty opened stands for the same path as begun. In the last case the file begun is
    // missing and another one is opened, and the failure of the first must not spoil the result.
    const struct {
        std::u16string begun, opened;
        OpenResult result;
        int questions;
    } cases[] = {
        {files.Write("whole.pdf", whole), u"", OpenResult::Opened, 0},
        {files.Write("cut.pdf", whole.substr(0, whole.find("xref"))), u"", OpenResult::Opened, 0},
        {base::DecodeUtf8(TEST_DATA "/encrypted.pdf"), u"", OpenResult::Opened, 1},
        {files.Write("text.pdf", "Dear reader"), u"", OpenResult::NotAPdf, 0},
        {u"/gone.pdf", u"", OpenResult::Missing, 0},
        {u"/gone.pdf", files.Write("other.pdf", whole), OpenResult::Opened, 0},
    };
    for (const auto& c : cases) {
        questions = 0;
        WorkingDocument working;
        BeginOpening(c.begun);
        const std::u16string& path = c.opened.empty() ? c.begun : c.opened;
        EXPECT_EQ(OpenWorking(path, false, working), c.result) << base::EncodeUtf8(path);
        EXPECT_EQ(questions, c.questions) << base::EncodeUtf8(path);
        // Facts are to be found exactly when the document was opened, so a failed opening leaves
        // none behind.
        EXPECT_EQ(FindDocumentFacts(working.document) != nullptr, c.result == OpenResult::Opened);
        CloseWorking(working);
    }
    SetOpenPasswordHook({});
}

TEST(Opening, FactsStayAsLongAsTheirDocument) {
    const Reader reader;
    std::vector<int32_t> attempts;
    SetOpenPasswordHook([&](const std::u16string&, int32_t attempt, std::string& password) {
        attempts.push_back(attempt);
        // The first opening gives up after the attempts 0, 1 and 2. The second one starts at 0
        // again, and its attempt 1 is the fifth question in all, which gets the right password.
        password = attempts.size() == 5 ? "reader" : "wrong";
        return true;
    });
    const std::u16string path = base::DecodeUtf8(TEST_DATA "/encrypted.pdf");
    WorkingDocument encrypted;
    EXPECT_EQ(OpenWorking(path, false, encrypted), OpenResult::PasswordRefused);
    ASSERT_EQ(OpenWorking(path, false, encrypted), OpenResult::Opened);
    EXPECT_EQ(attempts, (std::vector<int32_t>{0, 1, 2, 0, 1}));
    SetOpenPasswordHook({});

    const std::string file = ThreePages();
    std::vector<WorkingDocument> others(70);
    for (WorkingDocument& other : others) OpenWorking(u"a.pdf", false, other, &file);
    // Copied before CloseWorking, so that the old handle can still be looked up afterwards.
    const tavro::Handle document = encrypted.document;
    ASSERT_TRUE(FindDocumentFacts(document));
    EXPECT_TRUE(encrypted.file.isEncrypted);
    EXPECT_EQ(encrypted.file.password, "reader");
    for (WorkingDocument& other : others) CloseWorking(other);
    CloseWorking(encrypted);
    EXPECT_FALSE(FindDocumentFacts(document));
}

TEST(Opening, AsksForThePasswordOfAttachmentsAndDoesWithout) {
    const Reader reader;
    const TestFiles files;
    const std::u16string path = base::DecodeUtf8(TEST_DATA "/encrypted_attachment.pdf");
    const std::u16string copy = files.Write("copy.pdf", "");
    const tavro::TSaveOptions options{.keepProtection = 1};
    std::vector<std::string> answers{"", "wrong"};  // from the back; an empty one cancels
    SetOpenPasswordHook([&](const std::u16string&, int32_t, std::string& password) {
        password = answers.empty() ? "reader" : answers.back();
        if (!answers.empty()) answers.pop_back();
        return true;
    });
    WorkingDocument working;
    // The answers are "wrong" and then a cancel, and the document opens all the same. Once answers
    // is empty the hook gives the right password, so the later openings can read the attachment.
    ASSERT_EQ(OpenWorking(path, false, working), OpenResult::Opened);
    EXPECT_TRUE(answers.empty());
    EXPECT_TRUE(tavro::pdfSaveCopy(working.document, copy.c_str(), &options));

    ASSERT_EQ(OpenWorking(path, false, working), OpenResult::Opened);
    tavro::pdfImportCatalog(working.document);
    ASSERT_TRUE(tavro::pdfSaveCopy(working.document, copy.c_str(), &options));
    ASSERT_EQ(OpenWorking(copy, false, working), OpenResult::Opened);
    EXPECT_EQ(tavro::pdfReadImportAttachment(working.document, 0), "for your eyes");
    // The text must not stand in the file as it is, or the copy would have lost the protection.
    EXPECT_EQ(base::ReadWholeFile(base::EncodeUtf8(copy))->find("for your eyes"), std::string::npos);
    CloseWorking(working);
    SetOpenPasswordHook({});
}

TEST(Opening, FindsASignatureAnywhereInTheFile) {
    const Reader reader;
    const TestFiles files;
    const auto file = [](size_t padding, const std::string& signature) {
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[<</FT/Sig/V 4 0 R>>]/SigFlags 3>>>>",
                         "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]>>",
                         "<<" + std::string(padding, ' ') + signature + ">>"});
    };
    const std::string mark = "/ByteRange[0 1 2 3]/Contents<" + std::string(64, '3') + "> ";
    // Makes the signature start four bytes before 1 MiB, at 1,048,572, so that "/Byt" lies before
    // the boundary and "eRange" behind it. The blanks stand in front of the mark, and each one
    // moves it by one byte.
    const size_t across = (size_t{1} << 20) - 4 - file(0, mark).find(mark);
    // The second file has the mark behind 3 MiB of blanks. The third has a signature field whose
    // value is an empty dictionary, and that does not count as signed.
    for (const auto& [data, isSigned] :
         {std::pair(file(across, mark), true), {file(3 << 20, mark), true}, {file(0, ""), false}}) {
        WorkingDocument working;
        ASSERT_EQ(OpenWorking(files.Write("a.pdf", data), false, working), OpenResult::Opened);
        EXPECT_EQ(working.file.signatures > 0, isSigned);
        CloseWorking(working);
    }
}

}  // namespace
}  // namespace rireriredor
