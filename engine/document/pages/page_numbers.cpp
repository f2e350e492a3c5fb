#include "engine/document/pages/page_numbers.h"

#include "engine/document/document.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/authoring_records.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/records/outline_records.h"
#include "engine/document/source/import_source.h"

namespace tavro {

void RenumberRecords(TTavroPdfDoc& doc, const PageNumberMap& newNumber) {
    const auto follow = [&](int32_t& number) { number = newNumber(number); };
    const auto followIndex = [&](int32_t& index) { index = newNumber(index + 1) - 1; };

    for (int32_t& pending : doc.import->pendingPages) followIndex(pending);
    for (OutlineEntry& entry : doc.outline->entries) follow(entry.page);
    for (NamedDest& dest : doc.catalog->namedDests) follow(dest.page);
    for (int32_t& page : doc.catalog->viewer.printedPages) follow(page);
    for (ArticleThread& thread : doc.catalog->threads) {
        for (ArticleBead& bead : thread.beads) followIndex(bead.pageIndex);
    }
    for (StructElemRecord& element : doc.authoring->structure.elements) followIndex(element.page);
    for (ActionRecord& action : doc.actions->actions) {
        if (action.type == kActionGoTo) follow(action.target);
    }
    for (ActionLink& link : doc.actions->links) {
        if (link.ownerKind == kOwnerPage) follow(link.ownerId);
    }
}

}  // namespace tavro
