/*
 * Decides which layers show. An OptionalContent holds the base state of a file's configuration,
 * the groups that differ from it, and explicit switches that win over both. Marked content asks
 * IsVisible, which takes either a single group or a membership dictionary that combines several.
 * DocumentLayers reads the configuration of every source file, merges it with the document's layer
 * records and returns a result made of switches alone.
 */
#include "engine/content/operators/optional_content.h"

#include <algorithm>
#include <unordered_map>

#include "engine/document/document.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/source/import_source.h"

namespace tavro {

namespace {

// Expressions that refer to each other have no end.
constexpr int kMaxExpressionSteps = 500;

// A null array has no entries, and an entry without an object number is skipped, as groups are
// known by that number alone.
template <class Visit>
void ForEachReference(const IPtr<IPdfArray>& array, Visit&& visit) {
    for (uint32_t i = 0; array && i < array->Size(); ++i) {
        if (const int32_t objNum = RefObjNum(array->Get(i))) visit(objNum);
    }
}

// The source stays beside the state because lookups compare its file with the one that the state
// was made from.
struct FileLayers {
    ObjectSource source;
    OptionalContent initial;  // as the file has them
};

}  // namespace

OptionalContent::OptionalContent(const ObjectSource& source, const IPtr<IPdfDict>& properties, bool printing)
    : file_(source.File()) {
    const IPtr<IPdfDict> config = source.ResolveKeyDict(properties, "D");
    if (!config) return;
    // Only OFF hides by default; a missing or different base state counts as visible.
    baseVisible_ = source.NameKey(config, "BaseState") != "OFF";
    // Only the list that contradicts the base state matters: OFF when groups show by default, ON
    // when they do not.
    ForEachReference(source.ResolveKeyArray(config, baseVisible_ ? "OFF" : "ON"),
                     [&](int32_t objNum) { exceptions_.insert(objNum); });

    // Groups may ask for another state on the screen or on paper.
    const std::string event = printing ? "Print" : "View";
    const IPtr<IPdfArray> usages = source.ResolveKeyArray(config, "AS");
    for (uint32_t i = 0; usages && i < usages->Size(); ++i) {
        const IPtr<IPdfDict> usage = source.ResolveDict(usages->Get(i));
        if (!usage || source.NameKey(usage, "Event") != event) continue;
        ForEachReference(source.ResolveKeyArray(usage, "OCGs"), [&](int32_t objNum) {
            const IPtr<IPdfDict> group = AsDict(source.GetObject(static_cast<uint32_t>(objNum)));
            const IPtr<IPdfDict> wanted = source.ResolveKeyDict(source.ResolveKeyDict(group, "Usage"), event.c_str());
            // The key is ViewState or PrintState, in the usage entry of the same event.
            const std::string state = wanted ? source.NameKey(wanted, (event + "State").c_str()) : std::string();
            // Stored as a switch, so it beats the base state and its exceptions. Any other value
            // leaves the group as it was.
            if (state == "ON" || state == "OFF") SetVisible(source, objNum, state == "ON");
        });
    }
}

bool OptionalContent::IsGroupVisible(const ObjectSource& source, int32_t layerObjNum) const {
    const auto switched = switched_.find({source.File(), layerObjNum});
    if (switched != switched_.end()) return switched->second;
    // Groups of another file show. Otherwise being listed flips the base state: visible and listed
    // is hidden, hidden and listed is visible.
    return source.File() != file_ || baseVisible_ != exceptions_.contains(layerObjNum);
}

bool OptionalContent::IsVisible(const ObjectSource& source, const IPtr<IPdfObj>& object) const {
    const IPtr<IPdfDict> dict = source.ResolveDict(object);
    // What does not resolve to a dictionary hides nothing.
    if (!dict) return true;
    return source.NameKey(dict, "Type") == "OCMD" ? IsMemberVisible(source, dict)
                                                  : IsGroupVisible(source, RefObjNum(object));
}

bool OptionalContent::IsMemberVisible(const ObjectSource& source, const IPtr<IPdfDict>& membership) const {
    // An expression takes precedence: the groups and the policy are then not looked at.
    if (const IPtr<IPdfArray> expression = source.ResolveKeyArray(membership, "VE")) {
        int stepsLeft = kMaxExpressionSteps;
        return Evaluate(source, expression, stepsLeft);
    }
    const IPtr<IPdfObj> groups = membership->Get("OCGs");
    const IPtr<IPdfArray> array = source.ResolveArray(groups);
    int visible = 0, hidden = 0;
    // The entry may be one group instead of an array; the loop then runs once, on the entry
    // itself.
    for (uint32_t i = 0; i < (array ? array->Size() : 1); ++i) {
        const IPtr<IPdfObj> group = array ? array->Get(i) : groups;
        if (source.ResolveDict(group)) ++(IsGroupVisible(source, RefObjNum(group)) ? visible : hidden);
    }
    // Without a usable group the content shows, whatever the policy says.
    if (visible + hidden == 0) return true;
    const std::string policy = source.NameKey(membership, "P");
    // With one group visible and one hidden, AllOn and AllOff fail while AnyOff holds. A missing
    // or unknown policy asks for at least one visible group, which holds too.
    if (policy == "AllOn") return hidden == 0;
    if (policy == "AnyOff") return hidden > 0;
    if (policy == "AllOff") return visible == 0;
    return visible > 0;
}

// [/And a b ...], [/Or a b ...] or [/Not a], each operand a group or another expression.
bool OptionalContent::Evaluate(const ObjectSource& source, const IPtr<IPdfObj>& expression, int& stepsLeft) const {
    const IPtr<IPdfArray> array = source.ResolveArray(expression);
    if (!array) return IsGroupVisible(source, RefObjNum(expression));
    // The count is shared by the whole recursion and goes down once for each array. When it runs
    // out, or an operator has no operand, that part counts as visible.
    if (--stepsLeft < 0 || array->Size() < 2) return true;
    const std::string op = GetNameStr(source.Resolve(array->Get(0)));
    if (op == "Not") return !Evaluate(source, array->Get(1), stepsLeft);
    const bool isOr = op == "Or";
    for (uint32_t i = 1; i < array->Size(); ++i) {
        // One loop serves both operators: Or ends with true at the first true operand, And ends
        // with false at the first false one. A name other than Or and Not is treated as And.
        if (Evaluate(source, array->Get(i), stepsLeft) == isOr) return isOr;
    }
    return !isOr;
}

OptionalContent DocumentLayers(const TTavroPdfDoc& doc, const std::vector<int32_t>& hidden, bool printing) {
    OptionalContent result;
    // Without layers the default object is returned, in which everything shows.
    if (doc.layers->layers.empty()) return result;
    std::unordered_map<uint32_t, FileLayers> files;
    for (const auto& opened : doc.import->sources) {
        const ObjectSource source = opened->Objects();
        files[opened->id] = {source,
                             {source, source.ResolveKeyDict(opened->parser->GetCatalog(), "OCProperties"), printing}};
    }
    const ObjectSource table(&doc.objects);
    int32_t number = 0;
    for (const LayerRecord& layer : doc.layers->layers) {
        // The number goes up for every layer, so a `hidden` of 2 always means the second record.
        const bool isHidden = std::find(hidden.begin(), hidden.end(), ++number) != hidden.end();
        const auto file = files.find(layer.source);
        bool visible = layer.state;
        if (file != files.end()) {
            // Until someone switches it, a layer may look different on the screen or on paper than its state says.
            if (layer.state == layer.initialState) {
                visible = file->second.initial.IsGroupVisible(file->second.source, layer.sourceObjectNumber);
            }
            // An explicit `shown` beats the state, and being in `hidden` beats both.
            visible = layer.shown.value_or(visible);
            result.SetVisible(file->second.source, layer.sourceObjectNumber, visible && !isHidden);
        }
        visible = layer.shown.value_or(visible);
        // A group that was imported has another number in the document's own table, so it is
        // switched there a second time.
        const int32_t object = layer.importedObject ? layer.importedObject : layer.authoredObject;
        if (object) result.SetVisible(table, object, visible && !isHidden);
    }
    return result;
}

}  // namespace tavro
