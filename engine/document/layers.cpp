#include "engine/document/layers.h"

#include <algorithm>

#include "engine/document/values/pdf_text.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

bool IsNameUsed(const TTavroPdfDoc& doc, const std::string& name) {
    const auto hasName = [&](const auto& record) { return record.resourceName == name; };
    const LayerRecords& layers = doc.layers;
    return std::any_of(layers.layers.begin(), layers.layers.end(), hasName) ||
           std::any_of(layers.memberships.begin(), layers.memberships.end(), hasName);
}

}  // namespace

int32_t AddLayer(TTavroPdfDoc& doc, const std::string& name, bool on) {
    std::vector<LayerRecord>& layers = doc.layers.layers;
    LayerRecord layer;
    layer.name = name;
    layer.state = layer.initialState = on;
    size_t number = layers.size() + 1;
    do {
        layer.resourceName = "OC" + std::to_string(number++);
    } while (IsNameUsed(doc, layer.resourceName));
    layers.push_back(std::move(layer));
    return static_cast<int32_t>(layers.size());
}

bool SetLayerState(TTavroPdfDoc& doc, int32_t layer, bool on) {
    if (!LayerAt(doc, layer)) return false;
    doc.layers.layers[static_cast<size_t>(layer) - 1].state = on;
    return true;
}

const LayerRecord* LayerAt(const TTavroPdfDoc& doc, int32_t layer) {
    const std::vector<LayerRecord>& layers = doc.layers.layers;
    return layer >= 1 && static_cast<size_t>(layer) <= layers.size() ? &layers[static_cast<size_t>(layer) - 1]
                                                                     : nullptr;
}

bool GetLayerName(const TTavroPdfDoc& doc, int32_t layer, std::string& name) {
    const LayerRecord* record = LayerAt(doc, layer);
    if (record) name = base::EncodeUtf8(PdfTextToWide(record->name));
    return record != nullptr;
}

int32_t LayerOfGroup(const TTavroPdfDoc& doc, const ObjectSource& source, int32_t objectNumber) {
    if (!objectNumber) return 0;
    uint32_t file = 0;
    for (const auto& opened : doc.import.sources) {
        if (opened->parser.get() == source.File()) file = opened->id;
    }
    const std::vector<LayerRecord>& layers = doc.layers.layers;
    const auto found = std::find_if(layers.begin(), layers.end(), [&](const LayerRecord& layer) {
        return source.File() ? layer.source == file && layer.sourceObjectNumber == objectNumber
                             : layer.importedObject == objectNumber;
    });
    return found == layers.end() ? 0 : static_cast<int32_t>(found - layers.begin()) + 1;
}

}  // namespace tavro
