#include "engine/import/script_import.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/annots/scripts/form_scripts.h"
#include "engine/document/catalog.h"
#include "engine/document/new_objects.h"
#include "engine/document/objects.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/records/form_records.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/script_text.h"
#include "engine/import/targets.h"
#include "platform/base/text.h"

namespace tavro {

struct CarriedScripts {
    ScriptChanges changes;
    std::vector<DocumentScript> waiting;       // until a field calls one of them
    std::unordered_set<std::string> callable;  // what they declare, as their file names it
    std::vector<std::string> textsOfWaiting;
    std::unordered_set<std::string> texts;  // in those that have come
};

namespace {

constexpr int kMaxChainedActions = 32;

std::string FreeFunctionName(const std::string& name, const std::unordered_set<std::string>& taken) {
    std::string free = name;
    for (int n = 1; taken.contains(free); ++n) free = name + '_' + std::to_string(n);
    return free;
}

std::string FreeScriptName(const TTavroPdfDoc& doc, const std::string& name) {
    const auto isTaken = [&](const std::string& each) {
        return std::ranges::count(doc.catalog->scripts, each, &DocumentScript::name) != 0;
    };
    std::string free = name;
    for (int n = 1; isTaken(free); ++n) {
        free = Utf16ToPdfTextString(PdfTextToWide(name) + u'_' + base::DecodeUtf8(std::to_string(n)));
    }
    return free;
}

// A function that the document has under the same name may do something else, or the same with other fields.
std::shared_ptr<CarriedScripts> PrepareScripts(TTavroPdfDoc& doc, const OpenedSource& source) {
    if (doc.import->primary) ImportScripts(doc, static_cast<OpenedSource&>(*doc.import->primary));
    std::unordered_set<std::string> known, taken;
    for (const DocumentScript& script : doc.catalog->scripts) {
        taken.merge(DeclaredNames(*known.insert(PlainScript(script.script)).first));
    }
    const auto carried = std::make_shared<CarriedScripts>();
    ScriptChanges& changes = carried->changes;
    changes.above = base::EncodeUtf8(source.form.above);
    if (!changes.above.empty()) changes.allFields = {changes.above};
    std::vector<DocumentScript> scripts = ReadScripts(source.Objects());
    std::unordered_set<std::string> named = taken;  // a file in which forms were joined has such functions
    for (const DocumentScript& script : scripts) named.merge(DeclaredNames(PlainScript(script.script)));
    changes.renamer = FreeFunctionName("renamedField", named);
    changes.former = FreeFunctionName("formerField", named);
    named.insert({changes.renamer, changes.former});
    const bool areKnown = std::ranges::all_of(scripts, [&](const DocumentScript& script) {
        return known.contains(ChangedScript(PlainScript(script.script), changes));
    });
    if (areKnown) scripts.clear();
    // What only does something when the file is opened stays there.
    std::erase_if(scripts, [&](const DocumentScript& script) {
        const std::unordered_set<std::string> names = DeclaredNames(PlainScript(script.script));
        carried->callable.insert(names.begin(), names.end());
        return names.empty();
    });
    for (const std::string& name : carried->callable) {
        if (taken.contains(name)) changes.functions.emplace(name, FreeFunctionName(name, named));
    }
    if (!changes.above.empty()) carried->waiting.push_back({changes.renamer, FieldRenamers(changes), 0, {}, source.id});
    for (const DocumentScript& script : scripts) {
        const std::string text = PlainScript(script.script), changed = ChangedScript(text, changes);
        std::ranges::move(TextsIn(text), std::back_inserter(carried->textsOfWaiting));
        carried->waiting.push_back({script.name, ScriptTextString(changed), 0, {}, source.id});
    }
    return carried;
}

void BringScripts(TTavroPdfDoc& doc, CarriedScripts& carried) {
    for (DocumentScript& script : std::exchange(carried.waiting, {})) {
        script.name = FreeScriptName(doc, script.name);
        doc.catalog->scripts.push_back(std::move(script));
    }
    if (doc.forms->scripts) doc.forms->scripts->interpreter.reset();  // the next one knows them
    for (std::string& text : std::exchange(carried.textsOfWaiting, {})) carried.texts.insert(std::move(text));
}

// The fields that a copied value names, as the document has them: a name, a reference, or an array of them.
IPtr<IPdfObj> NamesHere(const ObjectSource& table, const OpenedSource& source, const IPtr<IPdfObj>& fields) {
    if (const IPtr<IPdfArray> list = table.ResolveArray(fields)) {
        const IPtr<IPdfArray> names = NewPdfArray();
        for (uint32_t i = 0; i < list->Size(); ++i) names->Append(NamesHere(table, source, list->Get(i)));
        return names;
    }
    const IPtr<IPdfObj> text = table.Resolve(fields);
    if (!text || text->Type() != kPdfString) return fields;
    return NewTextString(source.form.above + u'.' + PdfTextToWide(GetStringBytes(text)));
}

bool SetNamesHere(const ObjectSource& table, const OpenedSource& source, const IPtr<IPdfDict>& dict, const char* key) {
    if (source.form.above.empty() || !dict->Has(key)) return false;
    dict->Set(key, NamesHere(table, source, dict->Get(key)));
    return true;
}

// The action itself when it stays as it is: others may refer to it.
IPtr<IPdfObj> AdaptedAction(TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfObj>& value, int& budget) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> action = table.ResolveDict(value);
    if (!action || --budget < 0) return value;
    const IPtr<IPdfDict> copy = CopyOfDict(action);
    const std::string kind = table.NameKey(action, "S");
    const bool takesFields = kind == "ResetForm" || kind == "SubmitForm" || kind == "Hide";
    bool isChanged = takesFields && SetNamesHere(table, source, copy, kind == "Hide" ? "T" : "Fields");
    const auto script =
        kind == "JavaScript" ? table.TextBytes(action->Get("JS"), doc.import->fieldScriptBudget) : std::nullopt;
    if (script) {
        CarriedScripts& carried = *source.form.scripts;
        const std::string text = PlainScript(*script), changed = ChangedScript(text, carried.changes);
        const bool callsOthers =
            UsesAny(text, carried.callable) || UsesAny(changed, {carried.changes.renamer, carried.changes.former});
        if (callsOthers) BringScripts(doc, carried);
        for (std::string& name : TextsIn(text)) carried.texts.insert(std::move(name));
        if (changed != text) copy->Set("JS", NewPdfLitStr(ScriptTextString(changed)));
        isChanged = changed != text;
    }
    if (const IPtr<IPdfObj> next = action->Get("Next"); table.ResolveDict(next)) {
        const IPtr<IPdfObj> adapted = AdaptedAction(doc, source, next, budget);
        copy->Set("Next", adapted);
        isChanged |= adapted != next;
    }
    return isChanged ? IPtr<IPdfObj>(copy) : value;
}

}  // namespace

std::string PlainScript(const std::string& textString) {
    return base::EncodeUtf8(PdfTextToWide(textString));
}

std::string ScriptTextString(const std::string& script) {
    const bool isAscii = std::ranges::none_of(script, [](char c) { return static_cast<unsigned char>(c) >= 0x80; });
    return isAscii ? script : Utf16ToPdfTextString(base::DecodeUtf8(script));
}

std::vector<DocumentScript> ReadScripts(const ObjectSource& file) {
    std::vector<DocumentScript> scripts;
    uint64_t budget = kScriptBudget;
    WalkTree(file, NameTreeRoot(file, "JavaScript"), "Names",
             [&](const IPtr<IPdfObj>& key, const IPtr<IPdfObj>& value) {
                 const IPtr<IPdfDict> action = file.ResolveDict(value);
                 if (GetStringBytes(key).empty() || file.NameKey(action, "S") != "JavaScript") return;
                 const std::optional<std::string> script = file.TextBytes(action->Get("JS"), budget);
                 if (!script || !script->empty())
                     scripts.push_back({GetStringBytes(key), script.value_or(""), 0, value, 0});
             });
    return scripts;
}

void ImportScripts(TTavroPdfDoc& doc, OpenedSource& source) {
    if (std::exchange(source.hasBroughtScripts, true)) return;
    std::unordered_set<std::string> known;
    for (const DocumentScript& script : doc.catalog->scripts) known.insert(script.name);
    for (DocumentScript& script : ReadScripts(source.Objects())) {
        if (!known.insert(script.name).second) continue;
        script.importedAction = CopyAction(source, script.importedAction);
        doc.catalog->scripts.push_back(std::move(script));
    }
}

bool IsNamedByScripts(const OpenedSource& source, const std::u16string& fieldInFile) {
    if (!source.form.scripts) return false;
    const std::string name = base::EncodeUtf8(fieldInFile);
    for (size_t end = 0; end < name.size();) {
        end = std::min(name.find('.', end + 1), name.size());
        if (source.form.scripts->texts.contains(name.substr(0, end))) return true;
    }
    return false;
}

void AdaptFieldActions(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& field) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> lock = CopyOfDict(table.ResolveKeyDict(field, "Lock"));
    if (SetNamesHere(table, source, lock, "Fields")) field->Set("Lock", lock);
    if (!field->Has("A") && !field->Has("AA")) return;
    if (!source.form.scripts) source.form.scripts = PrepareScripts(doc, source);
    int budget = kMaxChainedActions;
    if (field->Has("A")) field->Set("A", AdaptedAction(doc, source, field->Get("A"), budget));
    const IPtr<IPdfDict> events = table.ResolveKeyDict(field, "AA");
    if (!events) return;
    const IPtr<IPdfDict> adapted = NewPdfDict();
    for (uint32_t i = 0; i < events->Count(); ++i) {
        budget = kMaxChainedActions;
        adapted->Set(events->KeyAt(i), AdaptedAction(doc, source, events->ValueAt(i), budget));
    }
    field->Set("AA", adapted);
}

}  // namespace tavro
