/*
 * Reads the page label ranges of a file into a map sorted by first page, appends them to the
 * document's imported labels and has the labels worked out anew. A file without usable ranges
 * leaves the document's labels untouched.
 */
#include "engine/import/label_import.h"

#include <algorithm>
#include <map>

#include "engine/document/pages/page_labels.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/named_codes.h"

namespace tavro {
namespace {

// The ranges of page labels, by their first pages in the file.
std::map<int64_t, PageLabelRecord> ReadRanges(const ObjectSource& file) {
    std::map<int64_t, PageLabelRecord> ranges;
    WalkTree(file, file.ResolveKeyDict(file.File()->GetCatalog(), "PageLabels"), "Nums",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 const IPtr<IPdfDict> dict = file.ResolveDict(value);
                 // A key that is not a number reads as -1 and is skipped like a negative one.
                 if (GetIntOr(key, -1) < 0 || !dict) return;
                 PageLabelRecord label;
                 label.style = CodeOfName(kPageLabelStyles, file.NameKey(dict, "S"));
                 label.firstNumber = static_cast<int32_t>(file.IntKey(dict, "St", 1));
                 label.prefix = GetStringBytes(file.ResolveKey(dict, "P"));
                 // When two entries start at the same page, the first one read stays.
                 ranges.try_emplace(GetIntOr(key, -1), label);
             });
    return ranges;
}

}  // namespace

void ImportPageLabels(TTavroPdfDoc& doc, OpenedSource& source) {
    std::map<int64_t, PageLabelRecord> ranges = ReadRanges(source.Objects());
    if (ranges.empty()) return;
    ranges.try_emplace(0, PageLabelRecord{0, 0, {}, 1});  // pages before the first range are shown with their numbers

    for (auto& [firstPage, range] : ranges) {
        // The map is sorted, so all ranges after this one start too far behind as well.
        if (firstPage > INT32_MAX) break;
        range.firstPage = static_cast<int32_t>(firstPage);
        doc.catalog->importedLabels.push_back(range);
    }
    // Ranges count pages of their file, so the labels need to know which source that is.
    doc.catalog->labelSource = source.id;
    UpdatePageLabels(doc);
}

}  // namespace tavro
