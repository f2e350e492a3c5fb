/*
 * Page content must survive its file being cut short once reading ahead has finished, and a source
 * opened from memory must not keep the path of the one before it.
 */
#include <filesystem>

#include "opened_document.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

std::string FileWithContent(const std::string& content) {
    return SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                     "<</Type/Page/Parent 2 0 R/Contents 4 0 R>>", PdfStreamText(content)});
}

// Another program may write into the file while it is open here.
TEST(ImportSource, DoesNotDependOnItsFileForLong) {
    const base::TemporaryFolder folder;
    const std::string path = folder.Path() + "/file.pdf";
    // A small content of 100 bytes and a large one of 9 MiB.
    for (const size_t size : {size_t{100}, size_t{9} << 20}) {
        const std::string content(size, 'q');
        ASSERT_TRUE(base::WriteFileSafely(path, FileWithContent(content)));
        TTavroPdfDoc doc;
        CreateNewPDF(doc, {});
        doc.import->flags = kReaderImportFlags;
        doc.flags = kDocLazyContent;
        ASSERT_TRUE(OpenImportFile(doc, path, {}));
        ASSERT_EQ(ImportPage(doc, 1), 1);
        // With lazy content the text is fetched later, by GetPageContent. The background reading
        // must therefore end before the file is cut to 10 bytes; after that the text can no longer
        // come from there.
        CurrentSource(doc)->readAhead.Finish();
        std::filesystem::resize_file(path, 10);
        std::string text;
        GetPageContent(doc, 0, text);
        EXPECT_TRUE(text.starts_with(content)) << size;
    }
}

TEST(ImportSource, OneFromMemoryDoesNotNameTheFileBefore) {
    const base::TemporaryFolder folder;
    const std::string path = folder.Path() + "/file.pdf";
    ASSERT_TRUE(base::WriteFileSafely(path, FileWithContent("q")));
    TTavroPdfDoc doc;
    ASSERT_TRUE(OpenImportFile(doc, path, {}));
    ASSERT_TRUE(OpenImportBuffer(doc, FileWithContent("Q")));
    EXPECT_EQ(doc.import->current->path, "");
}

}  // namespace
}  // namespace tavro
