/*
 * Builds one dictionary of layer settings from a record, with references to the layers that the
 * file has numbers for.
 */
#include "engine/authoring/layer_configurations.h"

#include "engine/document/values/values.h"

namespace tavro {

IPtr<IPdfDict> LayerConfiguration(const NewFile& file, const LayerConfigRecord& record) {
    constexpr int32_t kDesignIntent = 2;
    const IPtr<IPdfArray> on = NewPdfArray(), off = NewPdfArray(), radioGroups = NewPdfArray();
    // The pairs share their arrays with on and off, so what is appended here fills those. Flags go
    // by position, and the shorter list ends the walk.
    for (const auto& [flags, layers] : {std::pair{&record.onFlags, on}, {&record.offFlags, off}}) {
        for (size_t i = 0; i < std::min(flags->size(), file.layerNumbers.size()); ++i) {
            if ((*flags)[i]) layers->Append(Reference(file.layerNumbers[i]));
        }
    }
    AppendRadioGroups(file, record.radioGroups, radioGroups);

    const IPtr<IPdfDict> config = NewPdfDict();
    SetIfGiven(config, "Name", record.name);
    SetIfGiven(config, "Creator", record.creator);
    config->Set("BaseState", NewPdfName(record.baseStateOff ? "OFF" : "ON"));
    config->Set("Intent", NewPdfName(record.intent == kDesignIntent ? "Design" : "View"));
    // Lists without entries are left out.
    for (const auto& [key, layers] : {std::pair{"ON", on}, {"OFF", off}, {"RBGroups", radioGroups}}) {
        if (layers->Size()) config->Set(key, layers);
    }
    return config;
}

}  // namespace tavro
