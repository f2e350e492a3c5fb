/*
 * Turns the action dictionaries of a copied field into records of the document's action list, and
 * links each record to the field's handle and the event that sets it off. Values that are no
 * dictionary leave no record.
 */
#include "engine/import/field_actions.h"

#include "engine/document/objects.h"
#include "engine/document/records/event_keys.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

void RegisterAction(TTavroPdfDoc& doc, const IPtr<IPdfObj>& value, ActionEvent event, int32_t field) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> dict = table.ResolveDict(value);
    if (!dict) return;
    ActionRecord action;
    action.type = kActionOther;
    if (table.NameKey(dict, "S") == "JavaScript") {
        // When no text comes back under the script budget, the action keeps kActionOther and an
        // empty text, but is still listed and linked.
        const std::optional<std::string> script = table.TextBytes(dict->Get("JS"), doc.import->fieldScriptBudget);
        if (script) action.type = kActionJavaScript;
        action.text1 = base::EncodeUtf8(PdfTextToWide(script.value_or("")));
    }
    doc.actions->actions.push_back(std::move(action));
    // Links count actions from 1: the size after the push is the new action's number.
    doc.actions->links.push_back({kOwnerField, field, event, static_cast<int32_t>(doc.actions->actions.size()), true});
}

}  // namespace

void RegisterFieldActions(TTavroPdfDoc& doc, const IPtr<IPdfDict>& field, int32_t handle) {
    RegisterAction(doc, field->Get("A"), kEventActivate, handle);
    const IPtr<IPdfDict> additional = ObjectSource(&doc.objects).ResolveKeyDict(field, "AA");
    if (!additional) return;
    RegisterAction(doc, additional->Get("U"), kEventActivate, handle);  // the button is released
    for (const EventKey& each : kEventKeys) {
        // /A and /U have been registered for activation above.
        if (each.event != kEventActivate && each.owners & kWidgets)
            RegisterAction(doc, additional->Get(each.key), each.event, handle);
    }
}

}  // namespace tavro
