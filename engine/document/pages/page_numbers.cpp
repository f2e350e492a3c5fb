#include "engine/document/pages/page_numbers.h"

#include <algorithm>

#include "engine/document/document.h"

namespace tavro {

void RenumberRecords(TTavroPdfDoc& doc, const PageIndexMap& newIndex) {
    const auto follow = [&](int32_t& index) {
        if (index >= 0) index = newIndex(index);
    };
    const auto followNumber = [&](int32_t& number) {  // from 1, with 0 for none
        if (number > 0) number = newIndex(number - 1) + 1;
    };

    for (FormFieldEntry& field : doc.forms.FormFields) follow(field.PageIndex);
    for (FormFieldEntry& field : doc.forms.ImportedFields) follow(field.PageIndex);
    for (OutlineEntry& entry : doc.outline.entries) followNumber(entry.page);
    for (NamedDest& dest : doc.catalog.namedDests) followNumber(dest.page);
    for (ArticleThread& thread : doc.catalog.threads) {
        for (ArticleBead& bead : thread.beads) follow(bead.pageIndex);
    }
    for (ActionRecord& action : doc.actions.actions) {
        if (action.type == kActionGoTo) followNumber(action.target);
    }
    for (ActionLink& link : doc.actions.links) {
        if (link.ownerKind == kOwnerPage) followNumber(link.ownerId);
    }
    std::erase_if(doc.actions.links,
                  [](const ActionLink& link) { return link.ownerKind == kOwnerPage && link.ownerId == 0; });
}

void TakeFromPageLabels(TTavroPdfDoc& doc, int32_t index) {
    std::vector<PageLabelRecord>& labels = doc.catalog.pageLabels;
    for (PageLabelRecord& label : labels) {
        if (label.firstPage > index) --label.firstPage;
    }
    // A range that lost its only page now begins where the next one does.
    for (size_t i = labels.size(); i-- > 0;) {
        const bool replaced = std::any_of(labels.begin() + static_cast<ptrdiff_t>(i) + 1, labels.end(),
                                          [&](const auto& later) { return later.firstPage == labels[i].firstPage; });
        if (replaced) labels.erase(labels.begin() + static_cast<ptrdiff_t>(i));
    }
}

void InsertIntoPageLabels(TTavroPdfDoc& doc, int32_t index) {
    for (PageLabelRecord& label : doc.catalog.pageLabels) {
        if (label.firstPage >= index && label.firstPage > 0) ++label.firstPage;
    }
}

}  // namespace tavro
