#include "engine/annots/annotation_entries.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/annotation_records.h"
#include "engine/import/opened_source.h"
#include "engine/import/page_import.h"

namespace tavro {

void OpenedSource::ImportTemplateAnnotations(TTavroPdfDoc& doc, int32_t sourcePageIndex, int32_t pageIndex,
                                             const Matrix& toPage) {
    if (!(doc.import->flags & kImportAnnotations)) return;
    ImportPendingAnnotations(doc, *doc.PageAt(pageIndex));
    const size_t first = doc.annots->size();
    ImportAnnotations(doc, sourcePageIndex, pageIndex, doc.import->flags & kImportFields, toPage);
    FinishAnnotations(doc);
    for (size_t i = first; i < doc.annots->size(); ++i) {
        TransformAnnot(ObjectSource(&doc.objects), (*doc.annots)[i].dict, toPage);
    }
}

}  // namespace tavro
