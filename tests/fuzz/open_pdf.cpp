// Opens any bytes as a PDF file and reads what a reader would: pages, their contents and resources.

#include "engine/document/page_content.h"

using namespace tavro;

namespace {

class NullSink : public IPdfImportSink {
    uint32_t AllocateObjectNumber() override { return ++last_; }
    void StoreObject(uint32_t, const IPtr<IPdfObj>&) override {}
    uint32_t last_ = 0;
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    PdfParserContext file(NewMemoryPdfStreamFromBytes(data, size), "", 0);
    NullSink sink;
    DocImporter importer(file, sink);
    const int32_t pages = std::min(file.GetPageCount(), 20);
    for (int32_t i = 0; i < pages; ++i) {
        PageContent page;
        if (ReadPageContent(file, i, page)) importer.DeepCopyObject(page.resources);
    }
    const int32_t limit = std::min(file.ObjectNumberLimit(), 1000);
    for (int32_t objNum = 0; objNum < limit; ++objNum) {
        const IPtr<IPdfObj> object = file.GetObject(objNum);
        if (AsStream(object)) file.GetDecodedStream(object);
    }
    return 0;
}
