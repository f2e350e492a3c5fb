#include "engine/document/layers.h"

#include <algorithm>
#include <map>
#include <optional>
#include <string_view>
#include <unordered_set>
#include <utility>

#include "engine/document/pages/pages.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr int32_t kDeepestRow = 16;
constexpr size_t kMostRows = 20000;  // arrays may lie within each other

// A list of the configuration with which a file opens. Its references are the file's.
struct ConfiguredList {
    ObjectSource file;
    uint32_t source;  // ImportSource::id
    IPtr<IPdfArray> entries;
};

// The lists that the default configurations of all files have under a key.
std::vector<ConfiguredList> ConfiguredLists(const TTavroPdfDoc& doc, const char* key) {
    std::vector<ConfiguredList> lists;
    for (const auto& opened : doc.import->sources) {
        const ObjectSource file = opened->Objects();
        const IPtr<IPdfDict> properties = file.ResolveKeyDict(opened->parser->GetCatalog(), "OCProperties");
        const IPtr<IPdfArray> list = file.ResolveKeyArray(file.ResolveKeyDict(properties, "D"), key);
        if (list) lists.push_back({file, opened->id, list});
    }
    return lists;
}

// The layer that an entry of such a list names; 0 for none.
int32_t LayerOf(const TTavroPdfDoc& doc, const ConfiguredList& list, const IPtr<IPdfObj>& reference) {
    const int32_t object = RefObjNum(reference);
    const std::vector<LayerRecord>& layers = doc.layers->layers;
    const auto layer = std::ranges::find_if(layers, [&](const LayerRecord& each) {
        return object && each.source == list.source && each.sourceObjectNumber == object;
    });
    return layer == layers.end() ? 0 : static_cast<int32_t>(layer - layers.begin()) + 1;
}

// An array belongs to the layer before it, or begins with a heading.
void AddRows(const TTavroPdfDoc& doc, const ConfiguredList& order, int32_t depth, std::vector<LayerRow>& rows) {
    for (uint32_t i = 0; i < order.entries->Size() && rows.size() < kMostRows; ++i) {
        const IPtr<IPdfObj> entry = order.entries->Get(i);
        if (const int32_t layer = LayerOf(doc, order, entry)) {
            rows.push_back({{}, layer, depth});
        } else if (const IPtr<IPdfArray> inner = order.file.ResolveArray(entry); inner && depth < kDeepestRow) {
            const std::string heading = inner->Size() ? GetStringBytes(order.file.Resolve(inner->Get(0))) : "";
            if (!heading.empty()) rows.push_back({heading, 0, depth});
            const bool isBelow = !heading.empty() || (i && LayerOf(doc, order, order.entries->Get(i - 1)));
            AddRows(doc, {order.file, order.source, inner}, depth + isBelow, rows);
        }
    }
}

using Objects = std::unordered_set<int32_t>;

// Follows references, but not to other pages, nor to fields, which may have widgets there. Resources may have any name.
void FollowReferences(const ObjectSource& source, const IPtr<IPdfObj>& first, Objects& seen) {
    std::vector<IPtr<IPdfObj>> open = {first};
    while (!open.empty()) {
        const IPtr<IPdfObj> value = std::move(open.back());
        open.pop_back();
        const int32_t number = RefObjNum(value);
        if (number && !seen.insert(number).second) continue;
        const IPtr<IPdfObj> object = source.Resolve(value);
        if (const IPtr<IPdfArray> array = AsArray(object)) {
            for (uint32_t i = 0; i < array->Size(); ++i) open.push_back(array->Get(i));
        } else if (const IPtr<IPdfDict> dict = AsDict(object); dict && source.NameKey(dict, "Type") != "Page") {
            for (uint32_t i = 0; i < dict->Count(); ++i) {
                if (dict->KeyAt(i) != "Parent") open.push_back(dict->ValueAt(i));
            }
        }
    }
}

// Objects that the pages refer to: in their files, by ImportSource::id, and for 0 in the document's table.
std::map<uint32_t, Objects> ObjectsInUse(const TTavroPdfDoc& doc) {
    std::map<uint32_t, Objects> inUse;
    const ObjectSource table(&doc.objects);
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        const TTavroPdfPage& page = *doc.PageAt(i);
        const IPtr<IPdfDict> inFile = page.source ? page.source->parser->GetPageDict(page.sourcePage.index) : nullptr;
        for (const auto& [key, isThere] :
             {std::pair("Resources", page.contentPending), {"Annots", page.annotationsPending}})
            if (inFile && isThere) FollowReferences(page.source->Objects(), inFile->Get(key), inUse[page.source->id]);
        if (page.resourcesObject) FollowReferences(table, NewPdfRef(page.resourcesObject, 0), inUse[0]);
        for (const int32_t handle : page.annotations) {
            const AnnotRecord* annotation = doc.annots->Find(handle);
            if (annotation && !annotation->deleted) FollowReferences(table, annotation->dict, inUse[0]);
        }
    }
    return inUse;
}

// Takes out layers that nothing uses any more, and the headings that are left without any.
void LeaveOutLayersOfAbsentPages(const TTavroPdfDoc& doc, std::vector<LayerRow>& rows) {
    std::optional<std::map<uint32_t, Objects>> inUse;
    const auto isAbsent = [&](const LayerRow& row) {
        const LayerRecord* layer = LayerAt(doc, row.layer);
        if (!layer || !layer->importedObject || HasAllPagesOf(doc, layer->source, layer->pagesOfSource)) return false;
        if (!inUse) inUse = ObjectsInUse(doc);
        return !(*inUse)[0].contains(layer->importedObject) &&
               !(*inUse)[layer->source].contains(layer->sourceObjectNumber);
    };
    if (!std::erase_if(rows, isAbsent)) return;
    for (size_t i = rows.size(); i-- > 0;) {
        const bool hasRows = i + 1 < rows.size() && rows[i + 1].depth > rows[i].depth;
        if (!rows[i].layer && !hasRows) rows.erase(rows.begin() + static_cast<ptrdiff_t>(i));
    }
}

void HideUnlessLocked(TTavroPdfDoc& doc, int32_t layer) {
    if (!LayerAt(doc, layer)) return;
    LayerRecord& record = doc.layers->layers[static_cast<size_t>(layer) - 1];
    if (!record.locked) record.shown = false;
}

// Of the layers of a radio group (ISO 32000-2, table 99, RBGroups) one at most is on.
void HideExcluded(TTavroPdfDoc& doc, int32_t chosen) {
    for (const ConfiguredList& groups : ConfiguredLists(doc, "RBGroups")) {
        for (uint32_t i = 0; i < groups.entries->Size(); ++i) {
            const IPtr<IPdfArray> group = groups.file.ResolveArray(groups.entries->Get(i));
            std::vector<int32_t> members;
            for (uint32_t k = 0; group && k < group->Size(); ++k) {
                members.push_back(LayerOf(doc, groups, group->Get(k)));
            }
            if (!std::ranges::count(members, chosen)) continue;
            for (const int32_t member : members) {
                if (member != chosen) HideUnlessLocked(doc, member);
            }
        }
    }
}

}  // namespace

int32_t AddLayer(TTavroPdfDoc& doc, const std::string& name, bool on) {
    std::vector<LayerRecord>& layers = doc.layers->layers;
    LayerRecord layer;
    layer.name = name;
    layer.state = layer.initialState = on;
    layers.push_back(std::move(layer));
    return static_cast<int32_t>(layers.size());
}

bool SetLayerState(TTavroPdfDoc& doc, int32_t layer, bool on) {
    if (!LayerAt(doc, layer)) return false;
    LayerRecord& record = doc.layers->layers[static_cast<size_t>(layer) - 1];
    record.state = on;
    record.shown.reset();
    return true;
}

bool ShowLayer(TTavroPdfDoc& doc, int32_t layer, bool on) {
    const LayerRecord* record = LayerAt(doc, layer);
    if (!record || record->locked) return false;
    if (on) HideExcluded(doc, layer);
    doc.layers->layers[static_cast<size_t>(layer) - 1].shown = on;
    return true;
}

std::vector<LayerRow> ListLayerRows(const TTavroPdfDoc& doc) {
    std::vector<LayerRow> rows;
    for (const ConfiguredList& order : ConfiguredLists(doc, "Order")) AddRows(doc, order, 0, rows);
    const bool isOrdered = !rows.empty();
    for (int32_t layer = 1; const LayerRecord* record = LayerAt(doc, layer); ++layer) {
        const bool isListed = record->listed || !isOrdered;
        if (isListed && !std::ranges::count(rows, layer, &LayerRow::layer)) rows.push_back({{}, layer, 0});
    }
    LeaveOutLayersOfAbsentPages(doc, rows);
    return rows;
}

const LayerRecord* LayerAt(const TTavroPdfDoc& doc, int32_t layer) {
    const std::vector<LayerRecord>& layers = doc.layers->layers;
    return layer >= 1 && static_cast<size_t>(layer) <= layers.size() ? &layers[static_cast<size_t>(layer) - 1]
                                                                     : nullptr;
}

bool GetLayerName(const TTavroPdfDoc& doc, int32_t layer, std::string& name) {
    const LayerRecord* record = LayerAt(doc, layer);
    if (record) name = base::EncodeUtf8(PdfTextToWide(record->name));
    return record != nullptr;
}

int32_t AddMembership(TTavroPdfDoc& doc, const OCMDRecord& membership) {
    doc.layers->memberships.push_back(membership);
    return kFirstMembershipHandle + static_cast<int32_t>(doc.layers->memberships.size()) - 1;
}

IPtr<IPdfDict> MembershipDictionary(const OCMDRecord& membership,
                                    const std::function<int32_t(int32_t)>& objectOfLayer) {
    constexpr const char* kPolicies[] = {"AllOff", "AllOn", "AnyOff", "AnyOn"};
    const IPtr<IPdfDict> dict = NewPdfDict();
    const IPtr<IPdfArray> groups = NewPdfArray();
    for (const int32_t position : membership.layers) {
        const int32_t object = position < kFirstMembershipHandle - 1 ? objectOfLayer(position + 1) : 0;
        if (object) groups->Append(NewPdfRef(object, 0));
    }
    dict->Set("Type", NewPdfName("OCMD"));
    dict->Set("OCGs", groups);
    SetNamed(dict, "P", kPolicies, membership.policy);
    return dict;
}

int32_t OptionalContentObject(TTavroPdfDoc& doc, int32_t handle) {
    if (LayerAt(doc, handle)) {
        LayerRecord& layer = doc.layers->layers[static_cast<size_t>(handle) - 1];
        if (layer.importedObject) return layer.importedObject;
        if (!layer.authoredObject) {
            const IPtr<IPdfDict> group = NewPdfDict();
            group->Set("Type", NewPdfName("OCG"));
            layer.authoredObject = static_cast<int32_t>(doc.objects.Append(group));
        }
        return layer.authoredObject;
    }
    const auto position = static_cast<size_t>(int64_t{handle} - kFirstMembershipHandle);
    if (position >= doc.layers->memberships.size()) return 0;
    OCMDRecord& membership = doc.layers->memberships[position];
    if (!membership.object) {
        const auto objectOfLayer = [&](int32_t layer) { return OptionalContentObject(doc, layer); };
        membership.object = static_cast<int32_t>(doc.objects.Append(MembershipDictionary(membership, objectOfLayer)));
    }
    return membership.object;
}

bool TieToOptionalContent(TTavroPdfDoc& doc, const IPtr<IPdfDict>& dict, int32_t handle) {
    const int32_t object = dict ? OptionalContentObject(doc, handle) : 0;
    if (object) dict->Set("OC", NewPdfRef(object, 0));
    return object != 0;
}

}  // namespace tavro
