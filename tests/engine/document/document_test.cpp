/*
 * Exercises the state that a document keeps between calls: its lock, message log, pages and the
 * handles given out for its objects, along with the conversion of text strings. Several tests call
 * CreateNewPDF again on the same document, because that decides which pages, bookmarks and handles
 * go or stay. Page numbers passed to functions count from 1, whereas PageAt counts from 0.
 */
#include <gtest/gtest.h>

#include <thread>

#include "engine/document/catalog.h"
#include "engine/document/document.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/outline_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

TEST(DocumentLock, ReadersCannotBeginToChange) {
    DocumentLock lock;
    {
        const ReadLock outer(lock);
        EXPECT_FALSE(EditLock(lock).Owns());  // would wait for itself
        const ReadLock inner(lock);
    }
    // The reading locks ended with the block above, so changing can begin. The thread that owns
    // this lock may nest further locks of both kinds.
    const EditLock edit(lock);
    EXPECT_TRUE(edit.Owns());
    const ReadLock inside(lock);
    EXPECT_TRUE(EditLock(lock).Owns());
    // The other thread must ask with GiveUp: this one holds the lock until after join, so a
    // waiting attempt would hang the test.
    std::thread([&] { EXPECT_FALSE(EditLock(lock, WhenBusy::GiveUp).Owns()); }).join();
}

TEST(MessageLog, FullLogStillTellsTheLatest) {
    MessageLog log;
    int calls = 0;
    const auto count = [](void* calls_, int32_t, const char*, uint32_t) { return ++*static_cast<int*>(calls_); };
    log.SetCallback(&calls, count);
    // Codes 0 to 100 make 101 messages for 100 places. The list keeps the first 100, so index 99
    // has code 99, while Last and the callback still get number 100.
    for (int32_t i = 0; i < 101; ++i) log.ReportMessage(i, 0, "message " + std::to_string(i));
    EXPECT_EQ(log.Count(), 100);
    EXPECT_EQ(log.Last(), "message 100");
    EXPECT_EQ(calls, 101);
    LoggedMessage message;
    EXPECT_TRUE(log.Get(99, message));
    EXPECT_EQ(message.code, 99);
    EXPECT_FALSE(log.Get(100, message));
    EXPECT_FALSE(log.Get(-1, message));
}

TEST(PdfText, KeepsEveryCharacter) {
    const struct {
        std::string bytes;
        std::u16string text;
    } kCases[] = {{"Caf\xE9", u"Café"},
                  {"Don\x90t \x80", u"Don’t •"},
                  {std::string("\xFE\xFF\x04\x16\xD8\x3D\xDE\x00", 8), u"\u0416\U0001F600"},
                  {std::string("\xFF\xFE\x16\x04", 4), u"\u0416"},
                  {"\xEF\xBB\xBF\xD0\x96", u"\u0416"},
                  {std::string("\xFE\xFF\xFE\xFF\0\0x\0 \1A\0\0y", 14), u"x \u0141y"},  // by TeX
                  {"\xFE\xFF", u""}};
    for (const auto& test : kCases) {
        EXPECT_EQ(PdfTextToWide(test.bytes), test.text);
        EXPECT_EQ(PdfTextToWide(EncodePdfText(test.text)), test.text);
    }
    EXPECT_EQ(EncodePdfText(u"Café"), "Caf\xE9");
    EXPECT_EQ(PdfTextToWide(EncodePdfText(u"\u00FE\u00FFx")), u"\u00FE\u00FFx");  // looks like a mark
    EXPECT_EQ(NarrowPdfText(std::string("\xFE\xFF\x00\xE9", 4)), "\xE9");
    EXPECT_EQ(EscapePdfLiteral("a(\r\n\\)\t"), "a\\(\\r\\n\\\\\\)\t");
}

TEST(Document, ANewOneKeepsOnlyWhatNoFileHadAPartIn) {
    TTavroPdfDoc doc;
    CreateNewPDF(doc, "");
    AddBookmark(doc, u"mark", 0, 1, true);
    AddPageLabel(doc, {});
    CreateNewPDF(doc, "");
    EXPECT_EQ(doc.outline->entries.size() + doc.catalog->pageLabels.size(), 2u);
    // Stands for a file having been read. From then on, starting a new document drops the bookmark
    // and the page label.
    doc.import->hasRead = true;
    CreateNewPDF(doc, "");
    EXPECT_EQ(doc.outline->entries.size() + doc.catalog->pageLabels.size(), 0u);
    EXPECT_EQ(GetInfoEntry(doc, kInfoProducer), "RirerIredor");
}

TEST(Document, DescriptorsGoWithIt) {
    Handle descriptor;
    {
        TTavroPdfDoc doc;
        descriptor = static_cast<LObject*>(&doc.Descriptor(1, 7));
        EXPECT_EQ(LookupHandle<FieldDescriptor>(descriptor), &doc.Descriptor(1, 7));
    }
    EXPECT_FALSE(HandleRegistry::Lookup(descriptor));
}

TEST(Pages, AnOpenPageStaysOpenAndAMissingOneIsNotMade) {
    TTavroPdfDoc doc;
    EXPECT_EQ(AddPage(doc), 0);  // nothing is open
    CreateNewPDF(doc, "");
    for (int32_t page = 1; page <= 3; ++page) EXPECT_EQ(AddPage(doc), page);
    for (const int32_t missing : {0, 4}) EXPECT_FALSE(EditPage(doc, missing));
    EXPECT_EQ(doc.PageCount(), 3);
    EXPECT_TRUE(EditPage(doc, 3));
    EXPECT_EQ(CurrentPage(doc), doc.PageAt(2));
    // A quarter turn swaps the sides, so the width becomes 842, the long side of an A4 page in
    // points.
    doc.PageAt(2)->rotation = -90;
    double width = 0, height = 0;
    EXPECT_TRUE(OpenPageSize(doc, width, height));
    EXPECT_EQ(width, 842);
    // DeletePage returns the number of pages left. The open page moves from index 2 to 1 and stays
    // open; there is no page 3 any more, hence the -1 below.
    EXPECT_EQ(DeletePage(doc, 1), 2);
    EXPECT_EQ(CurrentPage(doc), doc.PageAt(1));  // still the same page
    EXPECT_EQ(DeletePage(doc, 3), -1);

    const Handle page = static_cast<LObject*>(doc.PageAt(0));
    EXPECT_TRUE(LookupHandle<TTavroPdfPage>(page));
    EXPECT_FALSE(DocFromHandle(page));
    CreateNewPDF(doc, "");
    EXPECT_FALSE(LookupHandle<TTavroPdfPage>(page));
}

}  // namespace
}  // namespace tavro
