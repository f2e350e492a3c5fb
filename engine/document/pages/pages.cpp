#include "engine/document/pages/pages.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "engine/document/records/drawing_state.h"
#include "engine/document/records/output_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/values.h"

namespace tavro {

bool CreateNewPDF(TTavroPdfDoc& doc, const std::string& path) {
    doc.Clear();
    doc.output->path = path;
    doc.output->buffer.clear();
    doc.isOpen = true;
    return true;
}

bool DiscardDocument(TTavroPdfDoc& doc) {
    CreateNewPDF(doc, {});
    doc.isOpen = false;
    return true;
}

int32_t AddPage(TTavroPdfDoc& doc) {
    if (!doc.isOpen) return 0;
    doc.AppendPage(std::make_unique<TTavroPdfPage>(doc.defaultWidth, doc.defaultHeight));
    doc.openPage = doc.PageCount() - 1;
    return doc.PageCount();
}

bool EditPage(TTavroPdfDoc& doc, int32_t page) {
    if (!doc.isOpen || !doc.PageAt(page - 1)) return false;
    doc.openPage = page - 1;
    return true;
}

int32_t CloseOpenPage(TTavroPdfDoc& doc) {
    return std::exchange(doc.openPage, -1) >= 0 ? 1 : 0;
}

TTavroPdfPage* CurrentPage(TTavroPdfDoc& doc) {
    if (!doc.drawing->openTemplates.empty()) return doc.drawing->openTemplates.back().page.get();
    return doc.isOpen ? doc.PageAt(doc.openPage) : nullptr;
}

int32_t DeletePage(TTavroPdfDoc& doc, int32_t page) {
    return DeletePages(doc, std::span(&page, 1));
}

int32_t DeletePages(TTavroPdfDoc& doc, std::span<const int32_t> pages) {
    std::vector<int32_t> indices;
    for (const int32_t page : pages) {
        if (!doc.PageAt(page - 1) || (!indices.empty() && page - 1 <= indices.back())) return -1;
        indices.push_back(page - 1);
    }
    // Whatever else refers to their annotations then finds them gone, and does not bring them into a saved file.
    for (const int32_t index : indices) ImportPendingAnnotations(doc, *doc.PageAt(index));
    doc.RemovePages(indices);
    return doc.PageCount();
}

bool MovePage(TTavroPdfDoc& doc, int32_t from, int32_t to) {
    if (doc.PageCount() < 2 || !doc.PageAt(from - 1) || !doc.PageAt(to - 1)) return false;
    doc.MovePages(from - 1, 1, to - 1);
    return true;
}

bool HasLostItsPages(const TTavroPdfDoc& doc, uint32_t source) {
    if (!source || (doc.import->primary && doc.import->primary->id == source)) return false;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        if (doc.PageAt(i)->sourcePage.source == source) return false;
    }
    return std::ranges::any_of(doc.RemovedPages(), [&](const auto& page) { return page->sourcePage.source == source; });
}

bool HasAllPagesOf(const TTavroPdfDoc& doc, uint32_t source, int32_t pagesOfFile) {
    std::unordered_set<int32_t> here;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        const SourcePage& page = doc.PageAt(i)->sourcePage;
        if (page.source == source) here.insert(page.index);
    }
    return std::ssize(here) >= pagesOfFile;
}

bool OpenPageSize(const TTavroPdfDoc& doc, double& width, double& height) {
    const TTavroPdfPage* page = doc.PageAt(doc.openPage);
    if (!page) return false;
    width = page->width;
    height = page->height;
    if (doc.drawing->useCropBox && doc.drawing->openTemplates.empty() && page->cropBox) {
        width = page->cropBox->Width();
        height = page->cropBox->Height();
    }
    const int32_t rotation = page->NormalisedRotation();
    if (rotation == 90 || rotation == 270) std::swap(width, height);
    return true;
}

double OpenPageHeight(const TTavroPdfDoc& doc) {
    const TTavroPdfPage* page = doc.PageAt(doc.openPage);
    if (!page) return doc.defaultHeight;
    const bool cropped = doc.drawing->useCropBox && doc.drawing->openTemplates.empty() && page->cropBox;
    return cropped ? page->cropBox->Height() : page->height;
}

void SetPageWidth(TTavroPdfDoc& doc, double width) {
    if (!(width > 0)) return;
    doc.defaultWidth = width;
    if (TTavroPdfPage* page = doc.PageAt(doc.openPage)) {
        ++doc.pageChanges;
        page->width = width;
        if (page->mediaBox) page->mediaBox->x1 = page->mediaBox->x0 + width;
    }
}

void SetPageHeight(TTavroPdfDoc& doc, double height) {
    if (!(height > 0)) return;
    doc.defaultHeight = height;
    if (TTavroPdfPage* page = doc.PageAt(doc.openPage)) {
        ++doc.pageChanges;
        page->height = height;
        if (page->mediaBox) page->mediaBox->y1 = page->mediaBox->y0 + height;
    }
}

namespace {

// A page's thumbnail and what other programs keep of it would go on telling what stood there before. Snapshots share
// the dictionary.
void DropPicturesOfContent(TTavroPdfPage& page) {
    constexpr const char* kStale[] = {"Thumb", "PieceInfo", "LastModified"};
    const IPtr<IPdfDict> entries = page.otherEntries;
    if (!entries || std::ranges::none_of(kStale, [&](const char* key) { return entries->Has(key); })) return;
    page.otherEntries = CopyOfDict(entries);
    for (const char* key : kStale) page.otherEntries->Remove(key);
}

}  // namespace

ContentStreamWriter& ContentWriter(TTavroPdfPage& page) {
    EnsurePageContent(page);
    DropPicturesOfContent(page);
    if (!page.writer) page.writer = std::make_unique<ContentStreamWriter>();
    return *page.writer;
}

bool GetPageContent(const TTavroPdfDoc& doc, int32_t pageIndex, std::string& text) {
    text.clear();
    const TTavroPdfPage* page = doc.PageAt(pageIndex);
    if (!page) return false;
    if (page->contentPending) {
        page->source->parser->GetPageContents(page->sourcePage.index, text);
    } else if (page->writer) {
        text = page->writer->text;
    }
    return true;
}

}  // namespace tavro
