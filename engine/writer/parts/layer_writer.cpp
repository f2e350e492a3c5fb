/*
 * Numbers the layers of the new file and writes their groups, memberships and configurations.
 * NumberLayers has to run first: it fills layerNumbers with one entry for each layer, by position,
 * where 0 means that the layer has no object so far. References from content are then answered by
 * OptionalContentNumber. WriteLayers writes the authored objects, settles the layers that depend
 * on use, and builds the properties from the lists of the opened files and the document's own
 * records.
 */
#include <algorithm>
#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "engine/document/layers.h"
#include "engine/document/pages/pages.h"
#include "engine/document/values/pdf_text.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

// The bits of LayerRecord::usageEvents, and the states that a layer wants for each.
constexpr struct {
    // The bits combine, so a layer with usageEvents 6 follows View and Print (4 + 2) but not
    // Export.
    int64_t bit;
    const char *event, *stateKey;
    int32_t LayerRecord::*state;
} kUsages[] = {{4, "View", "ViewState", &LayerRecord::viewState},
               {2, "Print", "PrintState", &LayerRecord::printState},
               {1, "Export", "ExportState", &LayerRecord::exportState}};

// Whether the reader has switched a layer, and the new file is to show it so.
bool IsSwitched(const SaveContext& save, size_t layer) {
    // A true result also means that `shown` holds a value, which DefaultConfiguration relies on
    // when it reads it.
    return save.layersAsShown && save.doc.layers->layers[layer].shown;
}

// The lists in which opened files name their layers, without those that are not in the new file.
class LayerLists {
  public:
    // Takes the numbers as they are now, so it has to be constructed after NumberUsedLayers.
    // Before that, layers still waiting for their number would count as lost.
    explicit LayerLists(SaveContext& save) : save_(save) {
        const std::vector<LayerRecord>& layers = save.doc.layers->layers;
        for (size_t i = 0; i < layers.size(); ++i) {
            if (layers[i].importedObject && !save.layerNumbers[i]) lost_.insert(layers[i].importedObject);
            if (layers[i].importedObject && IsSwitched(save, i)) switched_.insert(layers[i].importedObject);
        }
    }

    IPtr<IPdfArray> Carry(const IPtr<IPdfArray>& list) {
        const IPtr<IPdfArray> carried = NewPdfArray();
        // Filtering goes by the object numbers of the opened files and so comes before the
        // carrying. A missing list, or one with nothing left, gives an empty array and not null,
        // so callers can append to the result.
        const IPtr<IPdfArray> kept = lost_.empty() ? list : AsArray(KeptOf(list));
        for (uint32_t i = 0; kept && i < kept->Size(); ++i) carried->Append(save_.Carry(kept->Get(i)));
        return carried;
    }
    IPtr<IPdfArray> Carry(const IPtr<IPdfDict>& dict, const char* key) {
        return Carry(ObjectSource(&save_.doc.objects).ResolveKeyArray(dict, key));
    }
    // One of the lists of the default configuration, out of all files that pages came from.
    IPtr<IPdfArray> Joined(const char* key) {
        const LayerRecords& records = *save_.doc.layers;
        const auto carry = [&](const IPtr<IPdfArray>& own) {
            // Only /AS makes layers follow events, so the other lists keep the layers that were
            // switched.
            return Carry(own && key == std::string_view("AS") ? WithoutSwitched(own) : own);
        };
        const IPtr<IPdfArray> list =
            carry(ObjectSource(&save_.doc.objects).ResolveKeyArray(records.defaultConfig, key));
        for (const auto& [source, added] : records.addedLists) {
            // Lists of a file that has lost its pages are left out whole.
            const bool isWanted = added.key == key && !HasLostItsPages(save_.doc, source);
            const IPtr<IPdfArray> more = isWanted ? carry(AsArray(added.value)) : NewPdfArray();
            for (uint32_t i = 0; i < more->Size(); ++i) list->Append(more->Get(i));
        }
        return list;
    }

  private:
    // Layers that follow an event would not stay as they were switched.
    IPtr<IPdfArray> WithoutSwitched(const IPtr<IPdfArray>& states) const {
        if (switched_.empty()) return states;
        const ObjectSource table(&save_.doc.objects);
        const IPtr<IPdfArray> result = NewPdfArray();
        for (uint32_t i = 0; i < states->Size(); ++i) {
            const IPtr<IPdfDict> state = table.ResolveDict(states->Get(i));
            if (!state) continue;
            const IPtr<IPdfArray> groups = table.ResolveKeyArray(state, "OCGs"), others = NewPdfArray();
            for (uint32_t j = 0; groups && j < groups->Size(); ++j) {
                if (!switched_.contains(RefObjNum(groups->Get(j)))) others->Append(groups->Get(j));
            }
            // The opened dictionary stays unchanged, and only the copy gets the shorter /OCGs.
            const IPtr<IPdfDict> copy = CopyOfDict(state);
            copy->Set("OCGs", others);
            result->Append(copy);
        }
        return result;
    }

    // Null for what only names lost layers, with its headings.
    IPtr<IPdfObj> KeptOf(const IPtr<IPdfObj>& value) {
        constexpr int kMaxDepth = 64;
        // At this depth the value is returned unfiltered, which bounds the recursion for deeply
        // nested lists.
        if (depth_ == kMaxDepth) return value;
        ++depth_;
        const IPtr<IPdfObj> kept = AsArray(value)                      ? KeptArray(AsArray(value))
                                   : AsDict(value)                     ? KeptDict(AsDict(value))
                                   : value && value->Type() == kPdfRef ? KeptReference(value)
                                                                       : value;
        --depth_;
        return kept;
    }

    IPtr<IPdfObj> KeptArray(const IPtr<IPdfArray>& array) {
        const IPtr<IPdfArray> kept = NewPdfArray();
        bool hasLayers = false;
        for (uint32_t i = 0; i < array->Size(); ++i) {
            const IPtr<IPdfObj> element = KeptOf(array->Get(i));
            if (!element) continue;
            hasLayers |= element->Type() == kPdfRef || element->Type() == kPdfArray || element->Type() == kPdfDict;
            kept->Append(element);
        }
        // An array that has shrunk to nothing but headings is dropped: [(Floors) 5 0 R] without
        // layer 5 would keep only its text. An array from which nothing was removed stays, even if
        // it holds no layer.
        return hasLayers || kept->Size() == array->Size() ? kept : IPtr<IPdfArray>();
    }

    // A configuration, or the layers that follow an event.
    IPtr<IPdfObj> KeptDict(const IPtr<IPdfDict>& dict) {
        const IPtr<IPdfDict> kept = NewPdfDict();
        for (uint32_t i = 0; i < dict->Count(); ++i) {
            if (const IPtr<IPdfObj> entry = KeptOf(dict->ValueAt(i))) kept->Set(dict->KeyAt(i), entry);
        }
        // A dictionary goes only if it had /OCGs and all of it was dropped. One that never had the
        // entry is kept.
        return dict->Has("OCGs") && !kept->Has("OCGs") ? IPtr<IPdfDict>() : kept;
    }

    // A list can be an object of its own, which then changes for the new file.
    IPtr<IPdfObj> KeptReference(const IPtr<IPdfObj>& reference) {
        const int32_t number = RefObjNum(reference);
        if (lost_.contains(number)) return {};
        // The entry is made before the list is looked into, so a list that refers back to itself
        // finds the reference here and the recursion ends.
        const auto [known, isNew] = lists_.try_emplace(number, reference);
        if (!isNew) return known->second;
        const ObjectSource table(&save_.doc.objects);
        const IPtr<IPdfObj> object = table.GetObject(static_cast<uint32_t>(number));
        // Remaining layers, and objects that are neither arrays nor dictionaries, have nothing to
        // filter, and the map already holds their reference.
        if (!AsArray(object) && (!AsDict(object) || table.NameKey(AsDict(object), "Type") == "OCG")) return reference;
        const IPtr<IPdfObj> kept = KeptOf(object);
        // The reference keeps its number, and the filtered content is registered to take the place
        // of the object.
        if (kept) save_.carried.changes[number] = kept;
        // The map is searched again because the recursion may have added entries, and a rehash
        // makes the iterator `known` invalid.
        return lists_[number] = kept ? reference : IPtr<IPdfObj>();
    }

    SaveContext& save_;
    std::unordered_set<int32_t> lost_, switched_;       // by their objects
    std::unordered_map<int32_t, IPtr<IPdfObj>> lists_;  // by their objects: the reference, or null
    int depth_ = 0;
};

// Whether a layer stays away that no page of the new file uses: it tells of the pages that are left out.
bool IsOnlyForItsPages(const SaveContext& save, const LayerRecord& layer) {
    // Authored layers never depend on use, and a document with authored configurations keeps its
    // imported ones too. Otherwise a layer depends on use in an excerpt, when unused layers are
    // dropped, or when pages of its source are missing.
    return layer.importedObject && save.doc.authoring->layerConfigurations.empty() &&
           (save.choice.IsExcerpt() || save.dropsUnusedLayers ||
            !HasAllPagesOf(save.doc, layer.source, layer.pagesOfSource));
}

// Which layers are in use is known when the pages are written with all that they refer to.
void NumberUsedLayers(SaveContext& save) {
    bool areWritten = false;
    for (size_t i = 0; i < save.layerNumbers.size(); ++i) {
        const int32_t object = save.doc.layers->layers[i].importedObject;
        if (save.layerNumbers[i] || !IsOnlyForItsPages(save, save.doc.layers->layers[i])) continue;
        // The waiting objects are written at most once, and only if some layer depends on the
        // outcome. KnownNumber is asked afterwards, since writing them can bring further layers
        // into use.
        if (!std::exchange(areWritten, true)) save.carried.WriteWaiting();
        save.layerNumbers[i] = save.carried.KnownNumber(object);
        save.carried.Replace(object, save.layerNumbers[i]);
    }
}

void SetUnlessEmpty(const IPtr<IPdfDict>& dict, const char* key, const IPtr<IPdfArray>& array) {
    if (array->Size()) dict->Set(key, array);
}

// `isWanted` is asked with a layer's position.
template <class Condition>
IPtr<IPdfArray> LayersWhere(const SaveContext& save, Condition isWanted) {
    const IPtr<IPdfArray> groups = NewPdfArray();
    for (size_t i = 0; i < save.layerNumbers.size(); ++i) {
        // Layers numbered 0 are passed over before the condition is asked, so no list made here
        // refers to an object that is not written.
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
        // A heading without a layer opens an array that starts with its label: "Floors" over layer
        // 7 gives [(Floors) 7 0 R]. A layer is followed by the array of its children, as in 7 0 R
        // [8 0 R]. An entry with neither adds nothing itself, and its children move up into the
        // list of its parent.
        const IPtr<IPdfArray> inner = layer || !label.empty() ? NewPdfArray() : list;
        if (!label.empty()) (layer ? list : inner)->Append(NewPdfLitStr(label));
        if (layer) list->Append(layer);
        WriteOrderEntries(save, children, index, inner);
        if (layer ? children.contains(index) : !label.empty()) list->Append(inner);
    }
}

IPtr<IPdfArray> Order(SaveContext& save, LayerLists& lists) {
    const LayerRecords& records = *save.doc.layers;
    const IPtr<IPdfArray> order = lists.Joined("Order");
    OrderChildren children;
    std::vector<bool> isPlaced(records.layers.size());
    for (size_t i = 0; i < records.order.size(); ++i) {
        const LayerOrderEntry& entry = records.order[i];
        if (entry.removed) continue;
        // Every negative parent counts as the top. Children of a removed entry are filed under an
        // index that the walk from the top does not reach, so they disappear with it.
        children[std::max(entry.parent, -1)].push_back(static_cast<int32_t>(i));
        // Layer handles start at 1, positions at 0.
        if (LayerAt(save.doc, entry.layer)) isPlaced[static_cast<size_t>(entry.layer) - 1] = true;
    }
    WriteOrderEntries(save, children, -1, order);
    // Listed layers that no remaining entry names follow at the end of the top level.
    for (size_t i = 0; i < records.layers.size(); ++i) {
        if (records.layers[i].listed && !isPlaced[i]) order->Append(Reference(save.layerNumbers[i]));
    }
    return order;
}

IPtr<IPdfArray> AutomaticStates(const SaveContext& save, LayerLists& lists) {
    const IPtr<IPdfArray> states = lists.Joined("AS");
    for (const auto& usage : kUsages) {
        // Switched layers are left out here as well, because following an event could undo the
        // state they are shown in. An event without layers gets no dictionary.
        const IPtr<IPdfArray> groups = LayersWhere(save, [&](size_t i) {
            return (save.doc.layers->layers[i].usageEvents & usage.bit) && !IsSwitched(save, i);
        });
        if (!groups->Size()) continue;
        const IPtr<IPdfDict> state = NewPdfDict();
        state->Set("Event", NewPdfName(usage.event));
        state->Set("Category", MakeNameArray(std::vector<std::string>{usage.event}));
        state->Set("OCGs", groups);
        states->Append(state);
    }
    return states;
}

// The entries but for some, which are written anew.
IPtr<IPdfDict> CarryAllBut(SaveContext& save, const IPtr<IPdfDict>& dict, std::initializer_list<const char*> keys) {
    if (!dict) return NewPdfDict();
    const IPtr<IPdfDict> others = CopyOfDict(dict);
    // The keys are removed from a copy before the carrying, so the document keeps its entries.
    for (const char* key : keys) others->Remove(key);
    return save.CarryEntries(others);
}

IPtr<IPdfDict> DefaultConfiguration(SaveContext& save, LayerLists& lists) {
    const LayerRecords& records = *save.doc.layers;
    const IPtr<IPdfDict> config = CarryAllBut(save, records.defaultConfig, {"Order", "AS", "RBGroups"});
    const auto isOn = [&](size_t i) {
        return IsSwitched(save, i) ? *records.layers[i].shown : records.layers[i].state;
    };
    // Each layer with a number lands in exactly one of /ON and /OFF. Both are set even when empty,
    // so that they replace the carried lists.
    config->Set("ON", LayersWhere(save, isOn));
    config->Set("OFF", LayersWhere(save, std::not_fn(isOn)));
    SetUnlessEmpty(config, "Order", Order(save, lists));
    SetUnlessEmpty(config, "AS", AutomaticStates(save, lists));
    const IPtr<IPdfArray> radioGroups = lists.Joined("RBGroups");
    // The document's own groups are added to the array that already holds those of the opened
    // files.
    AppendRadioGroups(save, records.radioGroups, radioGroups);
    SetUnlessEmpty(config, "RBGroups", radioGroups);
    SetUnlessEmpty(config, "Locked", LayersWhere(save, [&](size_t i) { return records.layers[i].locked; }));
    return config;
}

IPtr<IPdfDict> Usage(const LayerRecord& layer) {
    const IPtr<IPdfDict> usage = NewPdfDict(), creator = NewPdfDict(), user = NewPdfDict();
    for (const auto& each : kUsages) {
        // A negative state means that the layer says nothing about this event. Otherwise 1 gives
        // ON and other values give OFF.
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
    // The entry is written when a type or at least one name is given. Names with a type of -1
    // therefore come out as "Ind".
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
    // A membership can name an imported layer, and asking for its number goes through NumberOf,
    // not through layerNumbers, where it may still be 0.
    const auto objectOfLayer = [&](int32_t layer) { return static_cast<int32_t>(OptionalContentNumber(save, layer)); };
    for (size_t i = 0; i < records.memberships.size(); ++i) {
        save.file.Write(save.membershipNumbers[i], MembershipDictionary(records.memberships[i], objectOfLayer));
    }
}

}  // namespace

// Each layer adds exactly one number, since the other methods find it by the layer's position.
// Lost layers get 0 and their references are replaced, and layers that depend on use get a 0 that
// NumberUsedLayers settles later. The rest are numbered at once.
void NumberLayers(SaveContext& save) {
    for (const LayerRecord& layer : save.doc.layers->layers) {
        if (layer.importedObject && HasLostItsPages(save.doc, layer.source)) {
            save.layerNumbers.push_back(0);
            save.carried.Replace(layer.importedObject, 0);
            continue;
        }
        if (IsOnlyForItsPages(save, layer)) {
            save.layerNumbers.push_back(0);
            continue;
        }
        save.layerNumbers.push_back(layer.importedObject ? save.NumberOf(layer.importedObject) : save.file.Allocate());
        // Also leads references to the layer's authored object to the number chosen here.
        save.carried.Replace(layer.authoredObject, save.layerNumbers.back());
    }
    for (const OCMDRecord& membership : save.doc.layers->memberships) {
        save.membershipNumbers.push_back(save.file.Allocate());
        save.carried.Replace(membership.object, save.membershipNumbers.back());
    }
}

uint32_t OptionalContentNumber(SaveContext& save, int32_t handle) {
    if (const LayerRecord* layer = LayerAt(save.doc, handle)) {
        // An imported layer is asked for through NumberOf because its place in layerNumbers can
        // still be 0 while content is being written.
        return layer->importedObject ? save.NumberOf(layer->importedObject)
                                     : save.layerNumbers[static_cast<size_t>(handle) - 1];
    }
    // The subtraction is done in 64 bits so that it cannot overflow. A handle below the first
    // membership turns negative, becomes a huge position in the cast, and fails the range check,
    // which gives 0.
    const auto membership = static_cast<size_t>(int64_t{handle} - kFirstMembershipHandle);
    return membership < save.membershipNumbers.size() ? save.membershipNumbers[membership] : 0;
}

IPtr<IPdfDict> WriteLayers(SaveContext& save) {
    const LayerRecords& records = *save.doc.layers;
    // Memberships ask for the numbers of imported layers, so they are written before
    // NumberUsedLayers looks up which layers are in use.
    WriteAuthoredObjects(save);
    NumberUsedLayers(save);
    // Also true when there are no layers at all (0 == 0). The caller then gets null instead of a
    // dictionary.
    if (std::ranges::count(save.layerNumbers, 0u) == std::ssize(save.layerNumbers)) return {};
    LayerLists lists(save);
    const IPtr<IPdfDict> properties = CarryAllBut(save, records.properties, {"Configs"});
    properties->Set("OCGs", LayersWhere(save, [](size_t) { return true; }));
    properties->Set("D", DefaultConfiguration(save, lists));
    const IPtr<IPdfArray>& own = save.authored.layerConfigurations;
    // Configurations of the opened file are filtered and carried first, then the authored ones are
    // added as they are. /Configs was left out of the carried properties, so an empty result
    // leaves no such entry.
    const IPtr<IPdfArray> configs = lists.Carry(records.properties, "Configs");
    for (uint32_t i = 0; i < own->Size(); ++i) configs->Append(own->Get(i));
    SetUnlessEmpty(properties, "Configs", configs);
    return properties;
}

}  // namespace tavro
