/*
 * Tests three parts that build on each other: a table of objects in memory, a source that resolves
 * references in a file or in such a table, and an importer that copies objects from a file into a
 * sink. Most importer tests ask for one object number, let the importer follow the references from
 * there, and then inspect the table behind the sink. Numbers in that table start at 1, so 0 can
 * mean "no object".
 */
#include "engine/cos/object_source.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "engine/cos/doc_importer.h"
#include "pdf_file.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

class TableSink : public IPdfImportSink {
  public:
    // Appending an empty entry reserves the number before the object exists. References to it can
    // then be written while it is still being copied, as a cycle requires.
    uint32_t AllocateObjectNumber() override { return table.Append({}); }
    void StoreObject(uint32_t objNum, const IPtr<IPdfObj>& object) override { table.Store(objNum, object); }
    ObjectTable table;
};

// Object n holds the integer n, so the reader can tell a finished entry from one that is not
// ready. An object must be readable as soon as Count includes it.
TEST(ObjectTable, AnswersWhileAnotherThreadAppends) {
    ObjectTable table;
    table.Append(NewPdfInt(1));
    std::thread reader([&] {
        for (int i = 0; i < 20'000; ++i) {
            const uint32_t last = table.Count();
            ASSERT_EQ(GetIntOr(table.Get(last), 0), last);
        }
    });
    for (int64_t i = 2; i < 5000; ++i) table.Append(NewPdfInt(i));
    reader.join();
    // The loop ends at 4999, so 0 and 5000 are the numbers just outside the table.
    EXPECT_FALSE(table.Get(0) || table.Get(5000));
}

// The same checks run on the file and on its copy. The third element of A is a reference, so
// Numbers must resolve it to 3 although object 9 has another number in the copy. N is a real that
// is read as an integer.
TEST(ObjectSource, ReadsFilesAndTablesAlike) {
    const char* body = "<</A[1 2.5 9 0 R]/N 7.0/S/Name>>";
    OpenedFile file(OnePage().Object(8, body).Object(9, "3").Table());
    TableSink sink;
    DocImporter importer(file, sink);
    const uint32_t copied = importer.MapObjectNumber(8);
    for (const auto& [source, objNum] :
         {std::pair(ObjectSource(&file), 8u), std::pair(ObjectSource(&sink.table), copied)}) {
        const IPtr<IPdfDict> dict = source.ResolveDict(NewPdfRef(static_cast<int32_t>(objNum), 0));
        ASSERT_TRUE(dict);
        EXPECT_EQ(source.Numbers(dict->Get("A")), (std::vector<double>{1, 2.5, 3}));
        EXPECT_EQ(source.IntKey(dict, "N", 0), 7);
        EXPECT_EQ(source.NameKey(dict, "S"), "Name");
        EXPECT_EQ(source.RealKey(dict, "None", 4.5), 4.5);
    }
}

TEST(DocImporter, CopiesEachObjectOnceInTheOrderOfItsReferences) {
    PdfFile file = OnePage();
    file.Object(5, "<</A 6 0 R/B 7 0 R/Self 5 0 R/Lost 99 0 R>>").Object(6, "[7 0 R 8 0 R]").Object(7, "(seven)");
    file.Stream(8, "/Length 9 0 R/K 1", "data").Object(9, "4").Table();
    OpenedFile opened(file);
    TableSink sink;
    DocImporter importer(opened, sink);
    EXPECT_EQ(importer.MapObjectNumber(5), 1u);
    // References are followed depth first: 6 gets 2, and its own references 7 and 8 get 3 and 4
    // before object 5 goes on to Lost, which gets 5. Object 9 gets none, because the copied stream
    // has its length as a plain number.
    const std::pair<uint32_t, uint32_t> numbers[] = {{6, 2}, {7, 3}, {8, 4}, {99, 5}, {9, 0}};
    for (const auto& [from, to] : numbers) EXPECT_EQ(importer.MappedObjectNumber(from), to) << from;
    EXPECT_EQ(RefObjNum(AsDict(sink.table.Get(1))->Get("Self")), 1);
    // A reference to an object that the file lacks still gets a number, under which a null is
    // stored.
    EXPECT_EQ(sink.table.Get(5)->Type(), kPdfNull);
    const IPtr<IPdfStreamObj> stream = AsStream(sink.table.Get(4));
    // Length came first in the source and stands behind K now, as it is set anew.
    EXPECT_EQ(stream->KeyAt(1), "Length");
    EXPECT_EQ(GetIntOr(stream->Get("Length"), 0), 4);
}

// Else a watermark on a scanned book would bring all of it into memory.
TEST(DocImporter, LargePicturesStayInAFileThatIsReadFromItsDisk) {
    constexpr size_t kLarge = 5 << 20;
    const base::TemporaryFolder folder;
    const std::string path = folder.Path() + "/scan.pdf", small(100, 's'),
                      data[] = {std::string(kLarge, 'a'), std::string(kLarge, 'b')};
    const std::string entries = "/Subtype/Image/Length ";
    PdfFile file = OnePage();
    file.Object(5, "[6 0 R 7 0 R 8 0 R]").Stream(6, entries + "100", small);
    for (int i = 0; i < 2; ++i) file.Stream(7 + i, entries + std::to_string(kLarge), data[i]);
    ASSERT_TRUE(base::WriteFileSafely(path, file.Table().bytes));
    TableSink sink;
    {
        // The importer and this pointer end with the block. What the pictures need to be read
        // later must therefore be kept alive by the copied objects.
        const auto opened = std::make_shared<PdfParserContext>(NewFilePdfStream(path, kOpenToRead), "", 0);
        DocImporter importer(*opened, sink);
        importer.MapObjectNumber(5);
        EXPECT_TRUE(importer.HasLeftPictures());
    }
    // Object 5 became 1, so the small picture is 2 and the large ones are 3 and 4.
    const IPtr<IPdfStreamObj> pictures[] = {AsStream(sink.table.Get(3)), AsStream(sink.table.Get(4))},
                              copy = NewPdfStreamObj();
    copy->ShareDataOf(*pictures[0]);
    EXPECT_TRUE(StreamBytes(copy).View() == data[0]);
    for (const int i : {0, 1}) {
        EXPECT_TRUE(StreamBytes(pictures[i]).View() == data[i]);
        EXPECT_EQ(GetIntOr(pictures[i]->Get("Length"), 0), int64_t{kLarge});
    }
    // This has to come after the comparisons above: it takes the data away and so shows that
    // reading a picture left no copy of it in memory.
    std::filesystem::resize_file(path, 1000);
    EXPECT_TRUE(StreamBytes(pictures[0]).View().empty()) << "it was not kept, and no other bytes are given for it";
    EXPECT_TRUE(StreamBytes(AsStream(sink.table.Get(2))).View() == small);
}

// The three numbers are object 5, the page and the root of the page tree. The page gets a
// placeholder, number 2, noted with its page index 0.
TEST(DocImporter, APageStaysWhereItIs) {
    OpenedFile file(OnePage().Object(5, "<</Dest[3 0 R/Fit]/Tree 2 0 R>>").Table());
    TableSink sink;
    DocImporter importer(file, sink);
    importer.MapObjectNumber(5);
    EXPECT_EQ(sink.table.Count(), 3u);
    ASSERT_EQ(importer.PagePlaceholders().size(), 1u);
    EXPECT_EQ(*importer.PagePlaceholders().begin(), (std::pair<const uint32_t, int32_t>(2, 0)));
}

// Each object names the next one, and 200000 itself is missing but gets a number too: 199995
// objects and one more. A nested call for each link would exhaust the stack.
TEST(DocImporter, FollowsChainsOfAnyLength) {
    constexpr int kLast = 200'000;
    PdfFile file = OnePage();
    for (int i = 5; i < kLast; ++i) file.Object(i, "[" + std::to_string(i + 1) + " 0 R]");
    OpenedFile opened(file.Table());
    TableSink sink;
    DocImporter(opened, sink).MapObjectNumber(5);
    EXPECT_EQ(sink.table.Count(), static_cast<uint32_t>(kLast - 5 + 1));
}

// Covers both ways to take over a page, as a form or as bare content with its resources. The
// corners of the first MediaBox are reversed and must come back in order; the second page has none
// and gets 612 by 792.
TEST(DocImporter, TurnsPagesIntoContentAndForms) {
    PdfFile file;
    file.Object(1, "<</Type/Catalog/Pages 2 0 R>>").Object(2, "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>");
    file.Object(3, "<</Type/Page/MediaBox[100 50 0 0]/Contents[5 0 R 6 0 R]/Resources 7 0 R>>")
        .Object(4, "<</Type/Page>>");
    file.Stream(5, "/Length 1", "a").Stream(6, "/Length 1", "b").Object(7, "<</Font<</F 8 0 R>>>>").Object(8, "<<>>");
    OpenedFile opened(file.Table());
    TableSink sink;
    DocImporter importer(opened, sink);
    std::vector<double> box;

    const IPtr<IPdfStreamObj> form = AsStream(sink.table.Get(importer.PageToFormXObject(0, box)));
    ASSERT_TRUE(form);
    EXPECT_EQ(box, (std::vector<double>{0, 0, 100, 50}));
    EXPECT_EQ(ObjectSource(&sink.table).GetDecodedStream(form), "a\nb");
    EXPECT_FALSE(AsStream(sink.table.Get(importer.PageToFormXObject(1, box)))->Has("Filter"));
    EXPECT_EQ(box, (std::vector<double>{0, 0, 612, 792}));
    // There are two pages, so index 2 fails: the form number is 0 here, and LoadPageContent
    // returns false below.
    EXPECT_EQ(importer.PageToFormXObject(2, box), 0u);

    uint32_t resources = 0;
    std::string content;
    EXPECT_TRUE(importer.LoadPageContent(0, resources, content, box));
    EXPECT_EQ(content, "a\nb\n");
    const IPtr<IPdfDict> fonts = ObjectSource(&sink.table).ResolveKeyDict(AsDict(sink.table.Get(resources)), "Font");
    // The font's reference must have been rewritten to the number it has in the sink.
    EXPECT_EQ(static_cast<uint32_t>(RefObjNum(fonts->Get("F"))), importer.MappedObjectNumber(8));
    EXPECT_FALSE(importer.LoadPageContent(2, resources, content, box));
}

}  // namespace
}  // namespace tavro
