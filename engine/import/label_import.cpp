#include "engine/import/label_import.h"

#include <algorithm>
#include <map>

#include "engine/document/catalog.h"
#include "engine/document/values/name_tree.h"

namespace tavro {
namespace {

constexpr std::string_view kLabelStyles[] = {"D", "R", "r", "A", "a"};

// By their first pages in the file.
std::map<int64_t, PageLabelRecord> ReadRanges(PdfParserContext& reader) {
    const ObjectSource file(&reader);
    std::map<int64_t, PageLabelRecord> ranges;
    WalkTree(file, file.ResolveKeyDict(reader.GetCatalog(), "PageLabels"), "Nums",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 const IPtr<IPdfDict> dict = file.ResolveDict(value);
                 if (GetIntOr(key, -1) < 0 || !dict) return;
                 PageLabelRecord label;
                 label.style =
                     static_cast<int32_t>(std::ranges::find(kLabelStyles, file.NameKey(dict, "S")) - kLabelStyles);
                 label.firstNumber = static_cast<int32_t>(file.IntKey(dict, "St", 1));
                 label.prefix = GetStringBytes(file.ResolveKey(dict, "P"));
                 ranges.try_emplace(GetIntOr(key, -1), label);
             });
    return ranges;
}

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

void ImportPageLabels(TTavroPdfDoc& doc, OpenedSource& source) {
    std::map<int64_t, PageLabelRecord> ranges = ReadRanges(*source.parser);
    if (ranges.empty()) return;
    ranges.try_emplace(0, PageLabelRecord{0, 0, {}, 1});  // pages before the first range are shown with their numbers

    const PageLabelRecord* current = nullptr;
    for (const TTavroPdfPage* page : PagesThatStayed(doc, source.id)) {
        PageLabelRecord& range = std::prev(ranges.upper_bound(page->sourcePage.index))->second;
        if (&range == current) continue;
        range.firstPage = current ? page->Index() : 0;
        AddPageLabel(doc, range);
        current = &range;
    }
}

}  // namespace tavro
