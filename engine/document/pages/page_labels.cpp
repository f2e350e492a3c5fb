#include "engine/document/pages/page_labels.h"

#include <algorithm>

#include "engine/document/records/catalog_records.h"

namespace tavro {
namespace {

// The most pages of the file that still stand in their old order: the others are the ones that were moved.
std::vector<const TTavroPdfPage*> PagesThatStayed(const TTavroPdfDoc& doc, uint32_t source) {
    std::vector<const TTavroPdfPage*> ends;  // of the best run of each length
    std::vector<const TTavroPdfPage*> before(static_cast<size_t>(doc.PageCount()));
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        const TTavroPdfPage* page = doc.PageAt(i);
        if (page->sourcePage.source != source) continue;
        const auto place = std::ranges::lower_bound(ends, page->sourcePage.index, {},
                                                    [](const TTavroPdfPage* end) { return end->sourcePage.index; });
        before[static_cast<size_t>(i)] = place == ends.begin() ? nullptr : *(place - 1);
        if (place == ends.end()) {
            ends.push_back(page);
        } else if ((*place)->sourcePage != page->sourcePage) {
            *place = page;
        }
    }
    for (size_t i = ends.size(); i > 1; --i) ends[i - 2] = before[static_cast<size_t>(ends[i - 1]->Index())];
    return ends;
}

}  // namespace

void UpdatePageLabels(TTavroPdfDoc& doc) {
    CatalogRecords& records = *doc.catalog;
    const std::vector<PageLabelRecord>& ranges = records.importedLabels;
    if (ranges.empty()) return;
    records.pageLabels.clear();
    auto current = ranges.end();
    for (const TTavroPdfPage* page : PagesThatStayed(doc, records.labelSource)) {
        const auto range =
            std::ranges::upper_bound(ranges, page->sourcePage.index, {}, &PageLabelRecord::firstPage) - 1;
        if (range == current) continue;
        records.pageLabels.push_back(*range);
        records.pageLabels.back().firstPage = current == ranges.end() ? 0 : page->Index();
        current = range;
    }
}

}  // namespace tavro
