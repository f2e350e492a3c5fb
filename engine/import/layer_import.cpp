/*
 * Turns the optional-content groups of a file into layer records of the document. ImportPageLayers
 * runs for each imported page: the first call registers the groups listed in the catalog, and
 * later ones add groups found only in page resources. source.layerGroups remembers what is
 * registered, so a group becomes one layer however often it is named. ImportLayerSettings copies
 * the remaining settings, without the groups and states that the layer records hold.
 */
#include "engine/import/layer_import.h"

#include <unordered_set>
#include <utility>

#include "engine/cos/doc_importer.h"
#include "engine/document/objects.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/values/pdf_text.h"

namespace tavro {
namespace {

std::unordered_set<int32_t> ReferencesIn(const IPtr<IPdfArray>& array) {
    std::unordered_set<int32_t> numbers;
    for (uint32_t i = 0; array && i < array->Size(); ++i) numbers.insert(RefObjNum(array->Get(i)));
    return numbers;
}

// The state of the groups in the configuration with which a file opens.
struct InitialStates {
    InitialStates(const ObjectSource& file, const IPtr<IPdfDict>& config)
        : on(ReferencesIn(file.ResolveKeyArray(config, "ON"))),
          off(ReferencesIn(file.ResolveKeyArray(config, "OFF"))),
          locked(ReferencesIn(file.ResolveKeyArray(config, "Locked"))),
          offByDefault(file.NameKey(config, "BaseState") == "OFF") {}
    // A group 7 that neither list names is on, unless /BaseState is OFF; then only groups in /ON
    // are on. Any other /BaseState counts as on.
    bool IsOn(int32_t group) const { return offByDefault ? on.count(group) != 0 : off.count(group) == 0; }

    std::unordered_set<int32_t> on, off, locked;
    bool offByDefault;
};

void RegisterImportedLayer(TTavroPdfDoc& doc, OpenedSource& source, int32_t number, const InitialStates& states) {
    const IPtr<IPdfDict> group = AsDict(source.parser->GetObject(number));
    // The dictionary is checked first, so that a number without one is not remembered as
    // registered.
    if (!group || !source.layerGroups.insert(number).second) return;
    LayerRecord layer;
    layer.name = NarrowPdfText(GetStringBytes(source.Objects().ResolveKey(group, "Name")));
    if (layer.name.empty()) layer.name = "Layer " + std::to_string(doc.layers->layers.size() + 1);
    layer.state = layer.initialState = states.IsOn(number);
    layer.locked = states.locked.count(number) != 0;
    layer.listed = false;  // its file decides whether it shows in the list
    layer.source = source.id;
    layer.sourceObjectNumber = number;
    layer.pagesOfSource = source.parser->GetPageCount();
    // Has to come before the lookup of the copy below, which goes by this number.
    layer.importedObject = static_cast<int32_t>(source.importer->MapObjectNumber(static_cast<uint32_t>(number)));
    // Some readers take groups with equal dictionaries for one, and then show what the other file's group hides.
    const std::vector<LayerRecord>& earlier = doc.layers->layers;
    const IPtr<IPdfDict> copy = AsDict(doc.objects.Get(static_cast<uint32_t>(layer.importedObject)));
    // Only layers of a file other than the first layer's are marked. With three layers before it
    // the copy gets 4, a number that no earlier layer was given.
    if (copy && !earlier.empty() && earlier.front().source != source.id) {
        copy->Set("TavroLayer", NewPdfInt(std::ssize(earlier) + 1));
    }
    doc.layers->layers.push_back(std::move(layer));
}

void ImportListedLayers(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& properties) {
    const ObjectSource file = source.Objects();
    const IPtr<IPdfDict> config = file.ResolveKeyDict(properties, "D");
    const InitialStates states(file, config);
    const IPtr<IPdfArray> groups = file.ResolveKeyArray(properties, "OCGs");
    for (uint32_t i = 0; groups && i < groups->Size(); ++i) {
        RegisterImportedLayer(doc, source, RefObjNum(groups->Get(i)), states);
    }
    // For the primary file ImportLayerSettings copies these lists along with the rest of /D.
    if (doc.import->primary.get() == &source) return;
    for (const char* key : {"Order", "RBGroups", "AS"}) {
        const IPtr<IPdfArray> list = file.ResolveKeyArray(config, key);
        // Kept with the source's id, apart from the document's own configuration, which they are
        // to be added to.
        if (list) doc.layers->addedLists.push_back({source.id, {key, source.importer->DeepCopyObject(list)}});
    }
}

// The groups that content can name, by themselves or as members.
std::vector<int32_t> GroupsIn(const ObjectSource& file, const IPtr<IPdfDict>& named) {
    std::vector<int32_t> groups;
    for (uint32_t i = 0; named && i < named->Count(); ++i) {
        const IPtr<IPdfDict> entry = file.ResolveDict(named->ValueAt(i));
        const std::string type = file.NameKey(entry, "Type");
        if (type == "OCG") groups.push_back(RefObjNum(named->ValueAt(i)));
        if (type != "OCMD") continue;
        const IPtr<IPdfArray> members = file.ResolveKeyArray(entry, "OCGs");
        // A membership dictionary may name a single group directly instead of an array. Without a
        // usable reference this may add 0, which the caller drops.
        if (!members) groups.push_back(RefObjNum(entry->Get("OCGs")));
        for (uint32_t k = 0; members && k < members->Size(); ++k) groups.push_back(RefObjNum(members->Get(k)));
    }
    return groups;
}

}  // namespace

void ImportPageLayers(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourcePageIndex) {
    const ObjectSource file = source.Objects();
    const IPtr<IPdfDict> properties = file.ResolveKeyDict(source.parser->GetCatalog(), "OCProperties");
    if (!properties) return;
    // Listed groups go first, so that layerGroups already holds them when the page's own are
    // filtered below.
    if (!std::exchange(source.layersImported, true)) ImportListedLayers(doc, source, properties);

    const IPtr<IPdfDict> resources = file.ResolveKeyDict(source.parser->GetPageDict(sourcePageIndex), "Resources"),
                         named = file.ResolveKeyDict(resources, "Properties");
    // Compares with the previous page only. If another dictionary came in between, this one is
    // scanned again, and layerGroups keeps its groups from being added twice.
    if (std::exchange(source.lastProperties, named) == named) return;  // pages often share them
    std::vector<int32_t> groups = GroupsIn(file, named);
    std::erase_if(groups, [&](int32_t group) { return !group || source.layerGroups.count(group); });
    if (groups.empty()) return;
    // With offByDefault cleared, a group outside the file's list is on unless /OFF names it, even
    // where /BaseState is OFF.
    InitialStates states(file, file.ResolveKeyDict(properties, "D"));
    states.offByDefault = false;  // that holds for listed groups only
    for (const int32_t group : groups) RegisterImportedLayer(doc, source, group, states);
}

void ImportLayerSettings(TTavroPdfDoc& doc, OpenedSource& source) {
    const ObjectSource file = source.Objects();
    const IPtr<IPdfDict> properties = file.ResolveKeyDict(source.parser->GetCatalog(), "OCProperties");
    if (!properties) return;
    // The groups, and below their states, are left out because each LayerRecord carries its own.
    doc.layers->properties = CopyOtherEntries(*source.importer, properties, {"OCGs", "D"});
    doc.layers->defaultConfig =
        CopyOtherEntries(*source.importer, file.ResolveKeyDict(properties, "D"), {"ON", "OFF", "Locked", "BaseState"});
}

}  // namespace tavro
