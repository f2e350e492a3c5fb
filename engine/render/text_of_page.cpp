/*
 * Collects the text runs of one page, from the document or, while it has no pages of its own,
 * straight from the file opened for import. Page content is read first, then layers and annotation
 * appearances, and CollectTextRuns puts them together.
 */
#include "engine/render/text_of_page.h"

#include <utility>
#include <vector>

#include "engine/document/source/import_source.h"
#include "engine/render/annotation_appearances.h"

namespace tavro {

std::shared_ptr<const PageText> TextOfPage(const TTavroPdfDoc& doc, int32_t pageIndex, bool withAnnotations,
                                           ContentObserver* observer, bool withColors, bool withTicks) {
    PageContent page;
    // A file that is open but was not imported is read where it is.
    const bool isOfSource = doc.PageCount() == 0 && doc.import->current;
    if (!(isOfSource ? ReadPageContent(*doc.import->current->parser, pageIndex, page)
                     : PageContentOf(doc, pageIndex, page))) {
        return nullptr;
    }
    // The layers must come from where the content came from: the opened file's own catalog, or the
    // document.
    const OptionalContent layers =
        isOfSource ? OptionalContent(page.source, page.source.ResolveKeyDict(doc.import->current->parser->GetCatalog(),
                                                                             "OCProperties"))
                   : DocumentLayers(doc);
    const auto above = withAnnotations ? PrepareAnnotAppearances(doc, pageIndex, &layers, {.withTicks = withTicks})
                                       : std::vector<ExtraForm>();
    // Told only when there are appearances to read, and before any text is collected.
    if (observer && !above.empty()) observer->Annotations();
    return CollectTextRuns(page, ParseContentOps(std::move(page.content)), doc.cache,
                           {above, &layers, observer, withColors});
}

}  // namespace tavro
