// Reads any bytes as XFDF, makes its comments in a document, and writes them as XFDF again.

#include <cstdlib>

#include "app/comments/exchange/xfdf_reader.h"
#include "app/comments/exchange/xfdf_writer.h"
#include "opened_pdf.h"
#include "small_pdf.h"

using namespace rireriredor::comments;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size) {
    std::u16string error;
    std::vector<CommentSpec> specs = ParseCommentsXfdf({reinterpret_cast<const char*>(bytes), size}, error);
    // Input without a single comment ends here, before a PDF is built and opened for it.
    if (specs.empty()) return 0;
    const OpenedPdf pdf(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>",
                                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]>>",
                                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Rotate 90>>"}));
    // The list is emptied after this call, so the second round describes what the document now
    // holds and not what was parsed.
    CreateAnnotations(pdf.document, specs);
    specs.clear();
    // Pages count from 1, and the second one is turned by 90 degrees.
    for (const int32_t page : {1, 2}) {
        for (const AnnotInfo& record : ReadPageComments(pdf.document, page))
            specs.push_back(DescribeComment(pdf.document, record));
    }
    XfdfReport report;
    // The writer's own output has to be readable, whatever the first input was.
    ParseCommentsXfdf(WriteCommentsXfdf(specs, u"a.pdf", report), error);
    if (!error.empty()) std::abort();
    return 0;
}
