/*
 * Copies actions, destinations and entries of dictionaries from an opened file into the document.
 * CopyEntry chooses by key: destinations go to ConvertImportDestination, actions to CopyAction,
 * and the rest to the importer's deep copy. CopyActions calls itself along Next and hands the D of
 * a GoTo to ConvertImportDestination as well.
 */
#include "engine/import/targets.h"

#include "engine/cos/doc_importer.h"

namespace tavro {
namespace {

// Actions that follow each other may run in a circle. Those beyond this number are copied as they are.
constexpr int kMaxConvertedActions = 32;

// All branches draw on the same budget. An action whose Next leads back to itself is copied 32
// times, then the 33rd visit leaves the rest to the importer.
IPtr<IPdfObj> CopyActions(OpenedSource& source, const IPtr<IPdfObj>& actions, int& budget) {
    const ObjectSource file = source.Objects();
    const IPtr<IPdfObj> value = file.Resolve(actions);
    const IPtr<IPdfArray> list = AsArray(value);
    const IPtr<IPdfDict> action = AsDict(value);
    const bool isGoTo = file.NameKey(action, "S") == "GoTo";
    const bool mayLead = list || isGoTo || (action && action->Has("Next"));
    // Actions with nothing to convert are tested first and cost no budget.
    if (!mayLead || --budget < 0) return source.importer->DeepCopyObject(actions);
    if (list) {
        const IPtr<IPdfArray> copy = NewPdfArray();
        for (uint32_t i = 0; i < list->Size(); ++i) copy->Append(CopyActions(source, list->Get(i), budget));
        return copy;
    }
    const IPtr<IPdfDict> copy = NewPdfDict();
    for (uint32_t i = 0; i < action->Count(); ++i) {
        const std::string key = action->KeyAt(i);
        const IPtr<IPdfObj> entry = action->ValueAt(i);
        copy->Set(key, key == "Next"          ? CopyActions(source, entry, budget)
                       : isGoTo && key == "D" ? ConvertImportDestination(source, entry)
                                              : source.importer->DeepCopyObject(entry));
    }
    return copy;
}

}  // namespace

IPtr<IPdfObj> ConvertImportDestination(OpenedSource& source, const IPtr<IPdfObj>& destination) {
    const Destination target = source.destinations.Read(destination);
    const auto pageObject = static_cast<uint32_t>(source.destinations.PageObject(target.page));
    // Without a page object there is nothing to refer to, so the destination is copied as it
    // stands.
    if (!pageObject) return source.importer->DeepCopyObject(destination);
    const IPtr<IPdfArray> copy = NewPdfArray(), tail = source.destinations.Tail(target);
    // The number has to be the one in the document: if the importer maps object 12 to 45, the copy
    // starts with 45 0 R.
    copy->Append(NewPdfRef(static_cast<int32_t>(source.importer->MapObjectNumber(pageObject)), 0));
    for (uint32_t i = 0; tail && i < tail->Size(); ++i) copy->Append(tail->Get(i));
    return copy;
}

IPtr<IPdfObj> CopyAction(OpenedSource& source, const IPtr<IPdfObj>& action) {
    int budget = kMaxConvertedActions;
    return CopyActions(source, action, budget);
}

IPtr<IPdfObj> CopyEntry(OpenedSource& source, const std::string& key, const IPtr<IPdfObj>& value) {
    if (key == "Dest") return ConvertImportDestination(source, value);
    if (key == "A") return CopyAction(source, value);
    const IPtr<IPdfDict> events = key == "AA" ? source.Objects().ResolveDict(value) : IPtr<IPdfDict>();
    // An AA that is no dictionary is also copied unchanged here.
    if (!events) return source.importer->DeepCopyObject(value);
    const IPtr<IPdfDict> copy = NewPdfDict();
    // Each event gets a full budget of its own, so a long chain in one leaves the others their
    // share.
    for (uint32_t i = 0; i < events->Count(); ++i) copy->Set(events->KeyAt(i), CopyAction(source, events->ValueAt(i)));
    return copy;
}

}  // namespace tavro
