#include "engine/import/page_links.h"

#include "engine/api/outline.h"
#include "engine/document/annotations.h"
#include "engine/import/annotation_reader.h"
#include "engine/import/opened_source.h"

namespace tavro {
namespace {

PageLink LinkOf(const AnnotRecord& link, int32_t page) {
    return {link.rect.Normalised(), page, DestinationTop(link.destFit, link.destValues)};
}

// They lead to pages of the same file.
std::vector<PageLink> LinksInFile(OpenedSource& source, int32_t sourcePageIndex) {
    std::vector<PageLink> links;
    PdfParserContext& file = *source.parser;
    const IPtr<IPdfArray> annots = AsArray(file.ResolveKey(file.GetPageDict(sourcePageIndex), "Annots"));
    for (uint32_t i = 0; annots && i < annots->Size(); ++i) {
        const IPtr<IPdfDict> dict = file.ResolveDict(annots->Get(i));
        if (!dict || GetNameStr(file.ResolveKey(dict, "Subtype")) != "Link") continue;
        AnnotRecord link;
        link.subtypeName = "Link";
        ReadAnnotationRecord(file, source.destinations, dict, link);
        links.push_back(LinkOf(link, link.importedDestPage.index + 1));
    }
    return links;
}

}  // namespace

std::vector<PageLink> PageLinks(const TTavroPdfDoc& doc, int32_t pageNumber) {
    std::vector<PageLink> links;
    if (pageNumber < 1) return links;
    if (!doc.PageCount() && CurrentSource(doc)) return LinksInFile(*CurrentSource(doc), pageNumber - 1);
    const TTavroPdfPage* page = doc.PageAt(pageNumber - 1);
    if (!page) return links;
    if (page->annotationsPending) {
        links = LinksInFile(static_cast<OpenedSource&>(*page->source), page->sourcePage.index);
        for (PageLink& link : links) link.page = doc.PageOfSource({page->source->id, link.page - 1}) + 1;
        return links;
    }
    for (const AnnotRecord* annot : PageAnnotations(doc, page->Index())) {
        if (annot->subtypeName != "Link") continue;
        const SourcePage target = annot->importedDestPage;
        links.push_back(LinkOf(*annot, target ? doc.PageOfSource(target) + 1 : annot->destPage));
    }
    return links;
}

}  // namespace tavro
