#include "engine/document/layers.h"

#include <algorithm>

#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "platform/base/text.h"

namespace tavro {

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
    doc.layers->layers[static_cast<size_t>(layer) - 1].state = on;
    return true;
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
