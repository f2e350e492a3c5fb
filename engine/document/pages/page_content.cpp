#include "engine/document/pages/page_content.h"

namespace tavro {
namespace {

Rect BoxOf(const ObjectSource& source, const IPtr<IPdfDict>& page, const char* key) {
    const std::vector<double> box = source.Numbers(page->Get(key));
    return box.size() < 4 ? Rect{} : Rect{box[0], box[1], box[2], box[3]};
}

}  // namespace

PageGeometry ReadPageGeometry(const ObjectSource& source, const IPtr<IPdfDict>& page) {
    return {BoxOf(source, page, "MediaBox"), BoxOf(source, page, "CropBox"),
            static_cast<int>(source.IntKey(page, "Rotate", 0) % 360), source.RealKey(page, "UserUnit", 1)};
}

bool ReadPageContent(PdfParserContext& file, int32_t pageIndex, PageContent& result) {
    result = {};
    result.source = ObjectSource(&file);
    result.page = file.GetPageDict(pageIndex);
    if (!result.page) return false;
    result.resources = result.source.ResolveKeyDict(result.page, "Resources");
    if (!result.resources) result.resources = NewPdfDict();
    result.geometry = ReadPageGeometry(result.source, result.page);
    return file.GetPageContents(pageIndex, result.content);
}

}  // namespace tavro
