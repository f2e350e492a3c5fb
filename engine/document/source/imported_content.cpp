/*
 * Hands out a page's content either straight from the file it came from or from the document's own
 * object table. The flag contentPending decides: while it is set, PageContentOf reads through the
 * page's source, and EnsurePageContent copies the content over once and clears it.
 * LoadAllImportedContent does that for the pages from a given index on and for the removed ones.
 */
#include "engine/cos/doc_importer.h"
#include "engine/document/objects.h"
#include "engine/document/pages/page_content.h"
#include "engine/document/pages/pages.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/values.h"

namespace tavro {

bool PageContentOf(const TTavroPdfDoc& doc, int32_t pageIndex, PageContent& result) {
    const TTavroPdfPage* page = doc.PageAt(pageIndex);
    if (!page) return false;
    if (page->contentPending) {
        if (!ReadPageContent(*page->source->parser, page->sourcePage.index, result)) return false;
        result.owner = page->source;
    } else {
        result = {};
        result.source = ObjectSource(&doc.objects);
        result.resources = AsDict(doc.objects.Get(static_cast<uint32_t>(page->resourcesObject)));
        if (!result.resources) result.resources = NewPdfDict();
        if (page->writer) result.content = page->writer->text;
        // A new one each time: whoever remembers a page by its dictionary must not miss that it was drawn on.
        result.page = CopyOfDict(page->otherEntries);
    }
    result.geometry = page->Geometry();
    return true;
}

void EnsurePageContent(TTavroPdfPage& page) {
    if (!page.contentPending) return;
    ImportSource& source = *page.source;
    uint32_t resources = 0;
    std::string content;
    std::vector<double> box;
    // When loading throws, contentPending stays set and PageContentOf goes on reading from the
    // file; when it returns false, the page counts as loaded with what it had.
    if (source.importer->LoadPageContent(page.sourcePage.index, resources, content, box)) {
        page.resourcesObject = static_cast<int32_t>(resources);
        if (!content.empty()) {
            page.writer = std::make_unique<ContentStreamWriter>();
            page.writer->text = std::move(content);
        }
        page.otherEntries =
            CopyOtherEntries(*source.importer, source.parser->GetPageDict(page.sourcePage.index), kModelledPageEntries);
    }
    page.contentPending = false;
    // Annotations that are still to come need the source too, so the page lets go of it only when
    // both are done.
    if (!page.annotationsPending) page.source.reset();
}

void LoadAllImportedContent(TTavroPdfDoc& doc, int32_t firstPageIndex) {
    const auto load = [](TTavroPdfPage& page) {
        try {
            EnsurePageContent(page);
        } catch (const ContentTooLarge&) {
            // The page is drawn and saved from its file.
        }
    };
    for (int32_t i = firstPageIndex; i < doc.PageCount(); ++i) load(*doc.PageAt(i));
    for (const auto& page : doc.RemovedPages()) load(*page);
}

}  // namespace tavro
