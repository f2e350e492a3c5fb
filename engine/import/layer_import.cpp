#include "engine/import/layer_import.h"

#include <unordered_set>

#include "engine/document/layers.h"
#include "engine/document/objects.h"
#include "engine/document/pdf_text.h"
#include "engine/import/other_entries.h"

namespace tavro {
namespace {

std::unordered_set<int32_t> ReferencesIn(const IPtr<IPdfArray>& array) {
    std::unordered_set<int32_t> numbers;
    for (uint32_t i = 0; array && i < array->Size(); ++i) numbers.insert(RefObjNum(array->Get(i)));
    return numbers;
}

}  // namespace

void ImportLayers(TTavroPdfDoc& doc, OpenedSource& source) {
    if (source.layersImported) return;
    source.layersImported = true;
    const ObjectSource file(source.parser.get());
    const IPtr<IPdfDict> properties = file.ResolveKeyDict(source.parser->GetCatalog(), "OCProperties");
    const IPtr<IPdfArray> groups = file.ResolveKeyArray(properties, "OCGs");
    if (!groups) return;
    const IPtr<IPdfDict> config = file.ResolveKeyDict(properties, "D");
    const bool offByDefault = file.NameKey(config, "BaseState") == "OFF";
    const std::unordered_set<int32_t> on = ReferencesIn(file.ResolveKeyArray(config, "ON"));
    const std::unordered_set<int32_t> off = ReferencesIn(file.ResolveKeyArray(config, "OFF"));
    const std::unordered_set<int32_t> locked = ReferencesIn(file.ResolveKeyArray(config, "Locked"));

    std::unordered_set<int32_t> seen;
    for (uint32_t i = 0; i < groups->Size(); ++i) {
        const int32_t number = RefObjNum(groups->Get(i));
        const IPtr<IPdfDict> group = file.ResolveDict(groups->Get(i));
        if (!number || !group || !seen.insert(number).second) continue;
        std::string name = NarrowPdfText(GetStringBytes(file.ResolveKey(group, "Name")));
        if (name.empty()) name = "Layer " + std::to_string(doc.layers.layers.size() + 1);
        AddLayer(doc, name, offByDefault ? on.count(number) != 0 : off.count(number) == 0);
        LayerRecord& layer = doc.layers.layers.back();
        layer.locked = locked.count(number) != 0;
        layer.source = source.id;
        layer.sourceObjectNumber = number;
        layer.importedObject = static_cast<int32_t>(source.importer->MapObjectNumber(static_cast<uint32_t>(number)));
    }
}

void ImportLayerSettings(TTavroPdfDoc& doc, OpenedSource& source) {
    const ObjectSource file(source.parser.get());
    const IPtr<IPdfDict> properties = file.ResolveKeyDict(source.parser->GetCatalog(), "OCProperties");
    if (!properties) return;
    doc.layers.properties = CopyOtherEntries(*source.importer, properties, {"OCGs", "D"});
    doc.layers.defaultConfig =
        CopyOtherEntries(*source.importer, file.ResolveKeyDict(properties, "D"), {"ON", "OFF", "Locked", "BaseState"});
}

}  // namespace tavro
