/*
 * Collects the widgets of one page with their places on it and sorts them by the order that the
 * document or the page asks for. The list starts as the page has it and the sorts are stable, so
 * the page's order decides wherever rows, columns or the structure leave a tie. Columns are sorted
 * as rows with the axes swapped. The structure order comes from a walk through the structure tree,
 * in the source file or in the document.
 */
#include "engine/annots/fields/tab_order.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "engine/annots/annotation_entries.h"
#include "engine/cos/doc_importer.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/structure.h"

namespace tavro {
namespace {

struct PlacedWidget {
    int32_t field = 0;   // its handle
    int32_t object = 0;  // of its annotation
    Rect shown;          // y down, as the page is seen
};

std::vector<PlacedWidget> WidgetsAsListed(TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    std::unordered_map<int32_t, int32_t> fieldOfAnnot;
    for (const int32_t field : PageWidgets(doc, page.Index()))
        fieldOfAnnot.emplace(doc.forms->Fields.Find(field)->WidgetAnnotHandle, field);
    std::vector<PlacedWidget> widgets;
    // The loop runs over the page's list and not over the map, which has no order. Annotations
    // without a field drop out; one without a rectangle stays in with an empty one.
    for (const int32_t annot : page.annotations) {
        const auto field = fieldOfAnnot.find(annot);
        if (field == fieldOfAnnot.end()) continue;
        const AnnotRecord& record = *doc.annots->Find(annot);
        const Rect rect = AnnotRect(ObjectSource(&doc.objects), record.dict).value_or(Rect{});
        widgets.push_back({field->second, record.object, page.Geometry().UserToShown().Apply(rect)});
    }
    return widgets;
}

// What lies beside the topmost widget, by half its height at least, is in its row.
void SortByRows(std::vector<PlacedWidget>& widgets) {
    std::ranges::stable_sort(widgets, {}, [](const PlacedWidget& widget) { return widget.shown.y0; });
    for (auto row = widgets.begin(); row != widgets.end();) {
        const double bottom = row->shown.y1;
        const auto end = std::find_if(row, widgets.end(), [&](const PlacedWidget& widget) {
            // With a topmost widget from 100 to 120, one from 108 to 126 has its middle at 117 and
            // joins the row; one from 112 to 130 has it at 121 and starts the next.
            return (widget.shown.y0 + widget.shown.y1) / 2 >= bottom;
        });
        // A widget without height has its middle on its own bottom, so the search ends where it
        // began. Taking at least one keeps the loop moving.
        const auto next = std::max(end, row + 1);
        std::stable_sort(row, next, [](const auto& a, const auto& b) { return a.shown.x0 < b.shown.x0; });
        row = next;
    }
}

// The objects to which the structure's elements refer, in reading order. Nothing when the page has no part in it.
std::unordered_map<int32_t, size_t> PlacesInStructure(const TTavroPdfDoc& doc, const TTavroPdfPage& page) {
    // The structure comes into the document when that is saved. Until then it is read in the file.
    const std::shared_ptr<ImportSource>& file = doc.import->primary;
    const bool isInFile = !doc.catalog->structTreeRoot && file && page.sourcePage.source == file->id &&
                          doc.PageOfSource(page.sourcePage) == page.Index();
    if (!isInFile && !IsInStructure(doc, page)) return {};
    const ObjectSource table = isInFile ? file->Objects() : ObjectSource(&doc.objects);
    std::unordered_map<int32_t, size_t> places;
    std::unordered_set<const IPdfDict*> seen;
    std::vector<IPtr<IPdfObj>> open{isInFile ? table.ResolveKey(file->parser->GetCatalog(), "StructTreeRoot")
                                             : doc.objects.Get(static_cast<uint32_t>(doc.catalog->structTreeRoot))};
    while (!open.empty()) {
        const IPtr<IPdfDict> dict = table.ResolveDict(open.back());
        open.pop_back();
        // Elements may be reached twice or in a circle; each dictionary counts once, which also
        // ends the walk.
        if (!dict || !seen.insert(dict.get()).second) continue;
        if (dict->Has("Obj")) {
            const int32_t object = RefObjNum(dict->Get("Obj"));
            const uint32_t copy = isInFile ? file->importer->MappedObjectNumber(static_cast<uint32_t>(object)) : 0;
            // Numbers from the file are translated to those of the document, since the widgets are
            // looked up by the latter. A second mention of an object keeps its first place.
            places.emplace(isInFile ? static_cast<int32_t>(copy) : object, places.size());
        }
        const IPtr<IPdfArray> kids = table.ResolveKeyArray(dict, "K");
        if (!kids && dict->Has("K")) open.push_back(dict->Get("K"));
        // Pushed from last to first, so that the first child is popped first and its whole branch
        // is read before its siblings.
        for (uint32_t i = kids ? static_cast<uint32_t>(kids->Size()) : 0; i-- > 0;) open.push_back(kids->Get(i));
    }
    return places;
}

}  // namespace

std::vector<int32_t> WidgetsInTabOrder(TTavroPdfDoc& doc, int32_t pageIndex) {
    const TTavroPdfPage* page = doc.PageAt(pageIndex);
    if (!page) return {};
    std::vector<PlacedWidget> widgets = WidgetsAsListed(doc, *page);
    // An order set for the document goes before the page's own.
    const std::string& order = doc.catalog->tabOrder.empty() ? page->tabs : doc.catalog->tabOrder;
    if (order == "R") SortByRows(widgets);
    if (order == "C") {
        const auto turn = [&] {
            for (PlacedWidget& widget : widgets) {
                const Rect r = widget.shown;
                // Swapping x and y makes the leftmost widget the topmost, so SortByRows goes down
                // each column and then to the right.
                widget.shown = {r.y0, r.x0, r.y1, r.x1};
            }
        };
        turn();
        SortByRows(widgets);
        turn();
    }
    if (order == "S") {
        const std::unordered_map<int32_t, size_t> places = PlacesInStructure(doc, *page);
        std::ranges::stable_sort(widgets, {}, [&](const PlacedWidget& widget) {
            const auto place = places.find(widget.object);
            // Widgets that the structure does not mention share a place behind all others and keep
            // the page's order among themselves.
            return place == places.end() ? places.size() : place->second;
        });
    }
    std::vector<int32_t> handles;
    for (const PlacedWidget& widget : widgets) handles.push_back(widget.field);
    return handles;
}

}  // namespace tavro
