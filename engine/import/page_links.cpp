#include "engine/import/page_links.h"

#include "engine/annots/annotation_entries.h"
#include "engine/api/outline.h"
#include "engine/document/annotations.h"
#include "engine/document/objects.h"
#include "engine/document/source/listed_annotations.h"
#include "engine/document/values/named_codes.h"
#include "engine/import/opened_source.h"

namespace tavro {
namespace {

PageLink LinkOf(const ObjectSource& source, const IPtr<IPdfDict>& link, const Destination& destination) {
    const bool namesPoint = destination.fit == kFitXYZ || destination.fit == kFitR;
    return {AnnotRect(source, link).value_or(Rect{}), destination.page,
            DestinationTop(destination.fit, destination.values), namesPoint ? destination.values[0] : 0};
}

// The links of a source page that lead to pages of the same file.
std::vector<PageLink> LinksInFile(OpenedSource& source, int32_t sourcePageIndex) {
    std::vector<PageLink> links;
    const ObjectSource file = source.Objects();
    for (const IPtr<IPdfDict>& dict : ListedAnnotations(file, source.parser->GetPageDict(sourcePageIndex))) {
        if (IsLink(file, dict)) links.push_back(LinkOf(file, dict, source.destinations.Read(TargetOf(file, dict))));
    }
    return links;
}

// The import has made an array of every destination that leads to a page.
Destination DestinationInDocument(const TTavroPdfDoc& doc, const IPtr<IPdfObj>& target) {
    const ObjectSource table(&doc.objects);
    Destination result;
    const IPtr<IPdfArray> array = table.ResolveArray(target);
    if (!array) return result;
    result.page = PageOfPlaceholder(doc, RefObjNum(array->Get(0))) + 1;
    result.fit = DestFitCode(GetNameStr(table.Resolve(array->Get(1))));
    for (uint32_t i = 0; i < 4; ++i) result.values[i] = GetRealOr(table.Resolve(array->Get(i + 2)), 0);
    return result;
}

}  // namespace

IPtr<IPdfObj> TargetOf(const ObjectSource& source, const IPtr<IPdfDict>& item) {
    if (const IPtr<IPdfObj> destination = item->Get("Dest")) return destination;
    const IPtr<IPdfDict> action = source.ResolveKeyDict(item, "A");
    return action && source.NameKey(action, "S") == "GoTo" ? action->Get("D") : IPtr<IPdfObj>();
}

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
    const ObjectSource table(&doc.objects);
    for (const AnnotRecord* annot : PageAnnotations(doc, page->Index())) {
        if (AnnotSubtype(doc, *annot) != "Link") continue;
        links.push_back(LinkOf(table, annot->dict, DestinationInDocument(doc, TargetOf(table, annot->dict))));
    }
    return links;
}

}  // namespace tavro
