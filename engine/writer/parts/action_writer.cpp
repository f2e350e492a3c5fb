/*
 * Turns action records into PDF action dictionaries and attaches them to the objects that trigger
 * them. WriteActionDict makes the dictionary for one record and returns null when the action
 * cannot be written, which callers take as a sign to leave it out. AddLinkedActions goes through
 * the links, looks up the number and the old entries of each owner, and puts the action into the
 * extra entries that the file keeps for this number. Owners must have their numbers by then,
 * because a link whose owner has none is dropped.
 */
#include <algorithm>

#include "engine/document/fields.h"
#include "engine/document/new_objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/records/event_keys.h"
#include "engine/writer/writer_parts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// The names of actions by ActionType.
constexpr const char* kActionNames[] = {"GoTo",   "JavaScript", "Named",       "URI",       "GoToR",
                                        "Launch", "Hide",       "SubmitForm",  "ResetForm", "ImportData",
                                        "",       "GoToE",      "SetOCGState", "Movie",     "GoTo3DView"};

// An entry of a table beside the actions, which may be shorter than they are.
template <class Entry>
Entry EntryAt(const std::vector<Entry>& table, size_t index) {
    return index < table.size() ? table[index] : Entry();
}

IPtr<IPdfArray> FieldNames(SaveContext& save, const std::vector<int32_t>& handles) {
    const IPtr<IPdfArray> names = NewPdfArray();
    for (const int32_t handle : handles) {
        const std::string name = FieldNameOf(save.doc, handle);
        // A field without a name cannot be given by name and is skipped, so the result can be
        // shorter than the list of handles, or empty.
        if (!name.empty()) names->Append(NewPdfLitStr(name));
    }
    return names;
}

void SetHidden(SaveContext& save, const ActionRecord& action, std::vector<int32_t> fields, const IPtr<IPdfDict>& dict) {
    // The first field is kept in the action itself and the others in the table beside it. The list
    // was passed by value, so the table does not change.
    fields.insert(fields.begin(), action.target);
    const IPtr<IPdfArray> names = FieldNames(save, fields);
    dict->Set("H", NewPdfBool(action.a != 0));
    // PDF allows a single name or an array here. One name is written directly, and without names
    // the entry is left out.
    if (names->Size()) dict->Set("T", names->Size() == 1 ? names->Get(0) : IPtr<IPdfObj>(names));
}

void SetFormAction(SaveContext& save, const ActionRecord& action, const std::vector<int32_t>& fields,
                   const IPtr<IPdfDict>& dict) {
    if (action.type == kActionSubmitForm) {
        // The target of a submit action is a file specification, and the file system "URL" marks
        // its F as an address instead of a path.
        const IPtr<IPdfDict> address = NewPdfDict();
        address->Set("FS", NewPdfName("URL"));
        address->Set("F", NewPdfLitStr(action.text1));
        dict->Set("F", address);
    }
    // When the entry is missing, PDF applies the action to the fields of the whole form.
    if (const IPtr<IPdfArray> names = FieldNames(save, fields); names->Size()) dict->Set("Fields", names);
    // For a submit action the target holds the complete set of flags. A reset has a single flag,
    // so any value of a other than 0 becomes 1.
    const int32_t flags = action.type == kActionSubmitForm ? action.target : action.a != 0;
    if (flags) dict->Set("Flags", NewPdfInt(flags));
}

IPtr<IPdfArray> LayerStates(SaveContext& save, const OcgStateLists& lists) {
    const IPtr<IPdfArray> states = NewPdfArray();
    for (const auto& [name, handles] : {std::pair{"ON", &lists.on}, {"OFF", &lists.off}, {"Toggle", &lists.toggle}}) {
        // The array is read as a name followed by the groups it applies to, so a list without
        // handles adds no name.
        if (!handles->empty()) states->Append(NewPdfName(name));
        for (const int32_t handle : *handles) {
            if (const uint32_t number = OptionalContentNumber(save, handle)) states->Append(Reference(number));
        }
    }
    return states;
}

void SetRemoteTarget(const ActionRecord& action, const IPtr<IPdfDict>& dict) {
    // Only these three fits are passed on to another file; any other becomes kFitXYZ.
    const bool isKnownFit = action.fit == kFitPage || action.fit == kFitH || action.fit == kFitB;
    SetIfGiven(dict, "F", action.text1);
    // A page of another file cannot be referred to as an object, so it is given by its number, and
    // a negative one becomes 0. A destination name in text2 goes before the page.
    dict->Set("D", action.text2.empty()
                       ? DestinationArray(NewPdfInt(std::max(action.target, 0)), isKnownFit ? action.fit : kFitXYZ,
                                          {action.a, action.b, action.c, action.d})
                       : NewPdfLitStr(action.text2));
}

void SetEmbeddedTarget(const ActionRecord& action, const IPtr<IPdfDict>& dict) {
    if (!action.text1.empty()) {
        const IPtr<IPdfDict> child = NewPdfDict();
        // "C" says that the target is a child, that is, a file embedded in this document, and N is
        // its name among the embedded files.
        child->Set("R", NewPdfName("C"));
        child->Set("N", NewPdfLitStr(action.text1));
        dict->Set("T", child);
    }
    dict->Set("D", action.text2.empty() ? NewPdfInt(action.target) : NewPdfLitStr(action.text2));
}

// What an action is linked to: its number in the file, 0 when it is not there, and its entries in the document.
struct Owner {
    uint32_t number = 0;
    IPtr<IPdfDict> entries{};
};

Owner OwnerOf(SaveContext& save, const ActionLink& link, uint32_t catalog) {
    if (link.ownerKind == kOwnerDocument) return {catalog, save.doc.catalog->catalog};
    if (link.ownerKind == kOwnerField) return {FieldNumber(save, link.ownerId), FindField(save.doc, link.ownerId)};
    if (link.ownerKind == kOwnerPage) {
        // Owner ids count pages from 1. A page that is not chosen gives an owner with number 0,
        // and its actions are dropped with it.
        if (!save.choice.Has(link.ownerId - 1)) return {};
        TTavroPdfPage& page = *save.doc.PageAt(link.ownerId - 1);
        // Has to come before otherEntries is read, as the page's old additional actions are looked
        // up there.
        EnsurePageContent(page);
        return {save.pages[static_cast<size_t>(page.Index())], page.otherEntries};
    }
    // What is left are annotations, including those linked as kOwnerAnnotationToo. One that was
    // not numbered is not in the file.
    const auto annot = save.annotNumbers.find(link.ownerId);
    return annot == save.annotNumbers.end() ? Owner{} : Owner{annot->second, save.doc.annots->Find(link.ownerId)->dict};
}

}  // namespace

IPtr<IPdfDict> WriteActionDict(SaveContext& save, int32_t number) {
    constexpr const char* kMovieOperations[] = {"Play", "Stop", "Pause", "Resume"};
    const ActionRecords& records = *save.doc.actions;
    // Numbers count from 1. For 0 the subtraction wraps round to the largest size_t, and negative
    // numbers become huge too, so the one comparison below rejects all of them along with those
    // past the end.
    const size_t index = static_cast<size_t>(number) - 1;
    if (index >= records.actions.size()) return nullptr;
    const ActionRecord& action = records.actions[index];
    const IPtr<IPdfDict> dict = NewPdfDict();
    dict->Set("Type", NewPdfName("Action"));
    SetNamed(dict, "S", kActionNames, action.type);
    switch (action.type) {
        case kActionGoTo: {
            const IPtr<IPdfObj> page = save.PageReference(action.target - 1);
            // A negative target, or a page that the document has but the new file lacks, makes the
            // whole action void. A target that names no page of the document falls back to page
            // number 0 below.
            if (!page && (action.target < 0 || save.doc.PageAt(action.target - 1))) return nullptr;  // it was left out
            dict->Set("D", DestinationArray(page ? page : NewPdfInt(0), action.fit,
                                            {action.a, action.b, action.c, action.d}));
            break;
        }
        case kActionJavaScript:
            dict->Set("JS", NewTextString(base::DecodeUtf8(action.text1)));
            break;
        case kActionNamed:
            dict->Set("N", NewPdfName(action.text1));
            break;
        case kActionUri:
            dict->Set("URI", NewPdfLitStr(action.text1));
            break;
        case kActionGoToR:
            SetRemoteTarget(action, dict);
            break;
        case kActionLaunch:
        case kActionImportData:
            SetIfGiven(dict, "F", action.text1);
            break;
        case kActionHide:
            SetHidden(save, action, EntryAt(records.fieldLists, index), dict);
            break;
        case kActionSubmitForm:
        case kActionResetForm:
            SetFormAction(save, action, EntryAt(records.fieldLists, index), dict);
            break;
        case kActionGoToE:
            SetEmbeddedTarget(action, dict);
            break;
        case kActionSetOcgState:
            dict->Set("State", LayerStates(save, EntryAt(records.ocgStates, index)));
            break;
        case kActionMovie:
            SetIfGiven(dict, "T", action.text1);
            // Only 1 to 3 are passed on, and anything else becomes 0, the index of "Play". The
            // range is checked before the cast, so a value too large for int32_t is never
            // converted.
            SetNamed(dict, "Operation", kMovieOperations,
                     action.a >= 1 && action.a < 4 ? static_cast<int32_t>(action.a) : 0);
            break;
        case kActionGoTo3DView:
            dict->Set("TA", NewPdfLitStr(action.text1));
            dict->Set("V", NewPdfInt(action.fit));
            break;
        default:
            // A type without a case of its own gives no action, even though the dictionary has
            // been started.
            return nullptr;
    }
    // For these two types a is the flag for a new window. For a remote page it is already in use
    // as a value of the destination.
    const bool opensWindow = action.type == kActionLaunch || action.type == kActionGoToE;
    if (opensWindow && action.a != 0) dict->Set("NewWindow", NewPdfBool(true));
    return dict;
}

void AddLinkedActions(SaveContext& save, uint32_t catalog) {
    for (const ActionLink& link : save.doc.actions->links) {
        // Both kinds of annotation owner count as one for the range check and for the owner bits
        // of the event keys.
        const int32_t kind = link.ownerKind == kOwnerAnnotationToo ? kOwnerAnnotation : link.ownerKind;
        if (link.imported || kind < kOwnerAnnotation || kind > kOwnerPage) continue;
        // An event is accepted only for a kind of owner that its key allows; other links are
        // passed over.
        const EventKey* event = std::ranges::find_if(
            kEventKeys, [&](const EventKey& each) { return each.event == link.event && each.owners & OwnerBit(kind); });
        if (event == std::end(kEventKeys)) continue;
        const Owner owner = OwnerOf(save, link, catalog);
        const IPtr<IPdfDict> action = owner.number ? WriteActionDict(save, link.actionNumber) : nullptr;
        if (!action) continue;
        const IPtr<IPdfDict> entries = save.file.ExtraEntries(owner.number);
        // The first additional action of an owner starts from a carried copy of its old AA, so
        // that its other events are kept. Later links find that dictionary and add to it, and an
        // action for the same event replaces the old one.
        if (link.event != kEventActivate && !entries->Has("AA")) {
            entries->Set("AA", save.CarryEntries(ObjectSource(&save.doc.objects).ResolveKeyDict(owner.entries, "AA")));
        }
        (link.event == kEventActivate ? entries : AsDict(entries->Get("AA")))->Set(event->key, action);
    }
}

}  // namespace tavro
