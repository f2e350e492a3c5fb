#include <algorithm>

#include "engine/document/layers.h"
#include "engine/document/pages/pages.h"
#include "engine/document/values/pdf_text.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// The bits of LayerRecord::usageEvents, and the states that a layer wants for each.
constexpr struct {
    int64_t bit;
    const char *event, *stateKey;
    int32_t LayerRecord::*state;
} kUsages[] = {{4, "View", "ViewState", &LayerRecord::viewState},
               {2, "Print", "PrintState", &LayerRecord::printState},
               {1, "Export", "ExportState", &LayerRecord::exportState}};

// One of the lists of the default configuration, out of all files that pages came from.
IPtr<IPdfArray> JoinedList(SaveContext& save, const char* key) {
    const LayerRecords& records = *save.doc.layers;
    const IPtr<IPdfArray> list = save.CarryArray(records.defaultConfig, key);
    for (const auto& [source, added] : records.addedLists) {
        const bool isWanted = added.key == key && !HasLostItsPages(save.doc, source);
        const IPtr<IPdfArray> more = isWanted ? AsArray(save.Carry(added.value)) : nullptr;
        for (uint32_t i = 0; more && i < more->Size(); ++i) list->Append(more->Get(i));
    }
    return list;
}

void SetUnlessEmpty(const IPtr<IPdfDict>& dict, const char* key, const IPtr<IPdfArray>& array) {
    if (array->Size()) dict->Set(key, array);
}

// `isWanted` is asked with a layer's position.
template <class Condition>
IPtr<IPdfArray> LayersWhere(const SaveContext& save, Condition isWanted) {
    const IPtr<IPdfArray> groups = NewPdfArray();
    for (size_t i = 0; i < save.layerNumbers.size(); ++i) {
        if (save.layerNumbers[i] && isWanted(i)) groups->Append(Reference(save.layerNumbers[i]));
    }
    return groups;
}

using OrderChildren = std::unordered_map<int32_t, std::vector<int32_t>>;  // by entry; -1 for the top

void WriteOrderEntries(const SaveContext& save, const OrderChildren& children, int32_t parent,
                       const IPtr<IPdfArray>& list) {
    const auto below = children.find(parent);
    if (below == children.end()) return;
    for (const int32_t index : below->second) {
        const LayerOrderEntry& entry = save.doc.layers->order[static_cast<size_t>(index)];
        const std::string label = NarrowPdfText(entry.label);
        const IPtr<IPdfObj> layer = save.LayerReference(entry.layer);
        const IPtr<IPdfArray> inner = layer || !label.empty() ? NewPdfArray() : list;
        if (!label.empty()) (layer ? list : inner)->Append(NewPdfLitStr(label));
        if (layer) list->Append(layer);
        WriteOrderEntries(save, children, index, inner);
        if (layer ? children.contains(index) : !label.empty()) list->Append(inner);
    }
}

IPtr<IPdfArray> Order(SaveContext& save) {
    const LayerRecords& records = *save.doc.layers;
    const IPtr<IPdfArray> order = JoinedList(save, "Order");
    OrderChildren children;
    std::vector<bool> isPlaced(records.layers.size());
    for (size_t i = 0; i < records.order.size(); ++i) {
        const LayerOrderEntry& entry = records.order[i];
        if (entry.removed) continue;
        children[std::max(entry.parent, -1)].push_back(static_cast<int32_t>(i));
        if (LayerAt(save.doc, entry.layer)) isPlaced[static_cast<size_t>(entry.layer) - 1] = true;
    }
    WriteOrderEntries(save, children, -1, order);
    for (size_t i = 0; i < records.layers.size(); ++i) {
        if (records.layers[i].listed && !isPlaced[i]) order->Append(Reference(save.layerNumbers[i]));
    }
    return order;
}

IPtr<IPdfArray> AutomaticStates(SaveContext& save) {
    const IPtr<IPdfArray> states = JoinedList(save, "AS");
    for (const auto& usage : kUsages) {
        const IPtr<IPdfArray> groups =
            LayersWhere(save, [&](size_t i) { return save.doc.layers->layers[i].usageEvents & usage.bit; });
        if (!groups->Size()) continue;
        const IPtr<IPdfDict> state = NewPdfDict();
        state->Set("Event", NewPdfName(usage.event));
        state->Set("Category", MakeNameArray(std::vector<std::string>{usage.event}));
        state->Set("OCGs", groups);
        states->Append(state);
    }
    return states;
}

IPtr<IPdfDict> DefaultConfiguration(SaveContext& save) {
    const LayerRecords& records = *save.doc.layers;
    const IPtr<IPdfDict> config = save.CarryEntries(records.defaultConfig);
    config->Set("ON", LayersWhere(save, [&](size_t i) { return records.layers[i].state; }));
    config->Set("OFF", LayersWhere(save, [&](size_t i) { return !records.layers[i].state; }));
    SetUnlessEmpty(config, "Order", Order(save));
    SetUnlessEmpty(config, "AS", AutomaticStates(save));
    const IPtr<IPdfArray> radioGroups = JoinedList(save, "RBGroups");
    AppendRadioGroups(save, records.radioGroups, radioGroups);
    SetUnlessEmpty(config, "RBGroups", radioGroups);
    SetUnlessEmpty(config, "Locked", LayersWhere(save, [&](size_t i) { return records.layers[i].locked; }));
    return config;
}

IPtr<IPdfDict> Usage(const LayerRecord& layer) {
    const IPtr<IPdfDict> usage = NewPdfDict(), creator = NewPdfDict(), user = NewPdfDict();
    for (const auto& each : kUsages) {
        if (layer.*each.state < 0) continue;
        const IPtr<IPdfDict> state = NewPdfDict();
        state->Set(each.stateKey, NewPdfName(layer.*each.state == 1 ? "ON" : "OFF"));
        usage->Set(each.event, state);
    }
    SetIfGiven(creator, "Creator", layer.creator);
    if (!layer.creatorSubtype.empty()) creator->Set("Subtype", NewPdfName(layer.creatorSubtype));
    if (creator->Count()) usage->Set("CreatorInfo", creator);

    const IPtr<IPdfArray> names = NewPdfArray();
    for (const std::string& name : layer.userNames) names->Append(NewPdfLitStr(name));
    user->Set("Type", NewPdfName(layer.userType == 1 ? "Title" : layer.userType == 2 ? "Org" : "Ind"));
    SetUnlessEmpty(user, "Name", names);
    if (layer.userType >= 0 || names->Size()) usage->Set("User", user);
    return usage;
}

void WriteAuthoredObjects(SaveContext& save) {
    const LayerRecords& records = *save.doc.layers;
    for (size_t i = 0; i < records.layers.size(); ++i) {
        const LayerRecord& layer = records.layers[i];
        if (layer.importedObject) continue;
        const IPtr<IPdfDict> dict = NewPdfDict(), usage = Usage(layer);
        dict->Set("Type", NewPdfName("OCG"));
        dict->Set("Name", NewPdfLitStr(layer.name));
        if (usage->Count()) dict->Set("Usage", usage);
        save.file.Write(save.layerNumbers[i], dict);
    }
    const auto objectOfLayer = [&](int32_t layer) { return static_cast<int32_t>(OptionalContentNumber(save, layer)); };
    for (size_t i = 0; i < records.memberships.size(); ++i) {
        save.file.Write(save.membershipNumbers[i], MembershipDictionary(records.memberships[i], objectOfLayer));
    }
}

}  // namespace

void NumberLayers(SaveContext& save) {
    for (const LayerRecord& layer : save.doc.layers->layers) {
        if (layer.importedObject && HasLostItsPages(save.doc, layer.source)) {
            save.layerNumbers.push_back(0);
            save.carried.Replace(layer.importedObject, 0);
            continue;
        }
        save.layerNumbers.push_back(layer.importedObject ? save.NumberOf(layer.importedObject) : save.file.Allocate());
        save.carried.Replace(layer.authoredObject, save.layerNumbers.back());
    }
    for (const OCMDRecord& membership : save.doc.layers->memberships) {
        save.membershipNumbers.push_back(save.file.Allocate());
        save.carried.Replace(membership.object, save.membershipNumbers.back());
    }
}

uint32_t OptionalContentNumber(const SaveContext& save, int32_t handle) {
    if (LayerAt(save.doc, handle)) return save.layerNumbers[static_cast<size_t>(handle) - 1];
    const auto membership = static_cast<size_t>(int64_t{handle} - kFirstMembershipHandle);
    return membership < save.membershipNumbers.size() ? save.membershipNumbers[membership] : 0;
}

IPtr<IPdfDict> WriteLayers(SaveContext& save) {
    const LayerRecords& records = *save.doc.layers;
    WriteAuthoredObjects(save);
    if (std::ranges::count(save.layerNumbers, 0u) == std::ssize(save.layerNumbers)) return {};
    const IPtr<IPdfDict> properties = save.CarryEntries(records.properties);
    properties->Set("OCGs", LayersWhere(save, [](size_t) { return true; }));
    properties->Set("D", DefaultConfiguration(save));
    const IPtr<IPdfArray>& own = save.authored.layerConfigurations;
    if (!own->Size()) return properties;
    const IPtr<IPdfArray> configs = save.CarryArray(records.properties, "Configs");
    for (uint32_t i = 0; i < own->Size(); ++i) configs->Append(own->Get(i));
    properties->Set("Configs", configs);
    return properties;
}

}  // namespace tavro
