/*
 * Writes the optional content of a document: its layers, the membership dictionaries that group
 * them, and the properties that the catalogue holds for them. NumberLayers has to run before
 * OptionalContentNumber is asked, because that function only returns the numbers stored in the
 * records. WriteLayers then writes the objects under these numbers and returns the properties for
 * the caller to place.
 */
#include "engine/document/layers.h"
#include "engine/writer/writer_parts.h"

namespace tavro {
namespace {

constexpr const char* kPolicies[] = {"AllOff", "AllOn", "AnyOff", "AnyOn"};

// One of the lists of the default configuration, out of all files that pages came from.
IPtr<IPdfArray> JoinedList(SaveContext& save, const char* key) {
    const LayerRecords& records = save.doc.layers;
    const IPtr<IPdfArray> list = save.CarryArray(records.defaultConfig, key);
    for (const PdfDictEntry& added : records.addedLists) {
        // An added list for another key yields a null array here, which ends the inner loop before
        // it starts.
        const IPtr<IPdfArray> more = added.key == key ? AsArray(save.Carry(added.value)) : nullptr;
        for (uint32_t i = 0; more && i < more->Size(); ++i) list->Append(more->Get(i));
    }
    return list;
}

void WriteMembership(SaveContext& save, const OCMDRecord& record) {
    const IPtr<IPdfDict> dict = NewPdfDict();
    const IPtr<IPdfArray> groups = NewPdfArray();
    for (const int32_t layer : record.layers) {
        // The record counts layers from 0 and handles count from 1, so layer 2 is asked for as
        // handle 3. A layer without a number is dropped, since 0 is no object that can be referred
        // to.
        if (const uint32_t number = OptionalContentNumber(save.doc, layer + 1)) groups->Append(Reference(number));
    }
    dict->Set("Type", NewPdfName("OCMD"));
    dict->Set("OCGs", groups);
    // A policy outside the table is left out, and a reader then falls back to AnyOn, the default
    // of PDF.
    if (record.policy >= 0 && record.policy < 4) dict->Set("P", NewPdfName(kPolicies[record.policy]));
    save.file.Write(static_cast<uint32_t>(record.objectNumber), dict);
}

}  // namespace

void NumberLayers(SaveContext& save) {
    for (LayerRecord& layer : save.doc.layers.layers) {
        // An imported layer takes the number that its old object has in the new file, so that
        // references made here and carried ones meet at the same object. Only a new layer needs a
        // fresh number.
        layer.objectNumber =
            static_cast<int32_t>(layer.importedObject ? save.NumberOf(layer.importedObject) : save.file.Allocate());
    }
    for (OCMDRecord& record : save.doc.layers.memberships) {
        record.objectNumber = static_cast<int32_t>(save.file.Allocate());
    }
}

uint32_t OptionalContentNumber(const TTavroPdfDoc& doc, int32_t handle) {
    if (const LayerRecord* layer = LayerAt(doc, handle)) return static_cast<uint32_t>(layer->objectNumber);
    // Handles from kFirstMembershipHandle upwards stand for memberships. The difference is taken
    // in 64 bits, because a very low handle could overflow 32.
    const int64_t membership = int64_t{handle} - kFirstMembershipHandle;
    const std::vector<OCMDRecord>& records = doc.layers.memberships;
    if (membership < 0 || membership >= static_cast<int64_t>(records.size())) return 0;
    return static_cast<uint32_t>(records[static_cast<size_t>(membership)].objectNumber);
}

IPtr<IPdfDict> WriteLayers(SaveContext& save) {
    const LayerRecords& records = save.doc.layers;
    for (const OCMDRecord& record : records.memberships) WriteMembership(save, record);
    // Memberships are written before this check, as they have numbers even when there are no
    // layers. The caller gets null and leaves the entry out.
    if (records.layers.empty()) return {};

    const IPtr<IPdfDict> config = save.CarryEntries(records.defaultConfig);
    const IPtr<IPdfArray> all = NewPdfArray(), on = NewPdfArray(), off = NewPdfArray(), locked = NewPdfArray(),
                          order = JoinedList(save, "Order");
    for (const LayerRecord& layer : records.layers) {
        const IPtr<IPdfObj> group = Reference(static_cast<uint32_t>(layer.objectNumber));
        all->Append(group);
        (layer.state ? on : off)->Append(group);
        if (layer.locked) locked->Append(group);
        if (layer.listed) order->Append(group);
        // The dictionary of an imported layer is carried from its file, so only new layers are
        // written below.
        if (layer.importedObject) continue;
        const IPtr<IPdfDict> dict = NewPdfDict();
        dict->Set("Type", NewPdfName("OCG"));
        dict->Set("Name", NewPdfLitStr(layer.name));
        save.file.Write(static_cast<uint32_t>(layer.objectNumber), dict);
    }
    // Both lists come from the layer states alone. They are set even when empty, to replace what
    // the carried configuration may hold.
    config->Set("ON", on);
    config->Set("OFF", off);
    if (order->Size()) config->Set("Order", order);
    for (const char* key : {"RBGroups", "AS"}) {
        if (const IPtr<IPdfArray> list = JoinedList(save, key); list->Size()) config->Set(key, list);
    }
    if (locked->Size()) config->Set("Locked", locked);

    const IPtr<IPdfDict> properties = save.CarryEntries(records.properties);
    properties->Set("OCGs", all);
    properties->Set("D", config);
    return properties;
}

}  // namespace tavro
