#include "engine/import/script_import.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "engine/annots/scripts/form_scripts.h"
#include "engine/document/catalog.h"
#include "engine/document/objects.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/records/form_records.h"
#include "engine/document/values/name_tree.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/field_names.h"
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

std::string PlainScript(const std::string& textString) {
    return base::EncodeUtf8(PdfTextToWide(textString));
}

// A script as a text string of as few bytes as it takes.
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
    for (const auto& [before, now] : *source.form.names) {
        if (before != now) changes.fields.emplace(base::EncodeUtf8(before), base::EncodeUtf8(now));
        if (!now.empty()) changes.allFields.push_back(base::EncodeUtf8(now));
    }
    std::ranges::sort(changes.allFields);
    changes.renamer = FreeFunctionName("renamedField", taken);
    changes.former = FreeFunctionName("formerField", taken);

    std::vector<DocumentScript> scripts = ReadScripts(source.Objects());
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
        if (taken.contains(name)) changes.functions.emplace(name, FreeFunctionName(name, taken));
    }
    if (!changes.fields.empty()) {
        NewNames back;
        for (const auto& [before, now] : changes.fields) back.emplace(now, before);
        const std::string declaration =
            FieldRenamer(changes.renamer, changes.fields) + FieldRenamer(changes.former, back);
        carried->waiting.push_back({changes.renamer, ScriptTextString(declaration), 0, {}, source.id});
    }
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

// Names the fields of an action one by one: "all" and "all but these" would mean the document's here, and not those of
// its file.
void AdaptFieldsOfAction(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfDict>& action) {
    constexpr int64_t kAllButThese = 1;
    const ObjectSource table(&doc.objects);
    const int64_t flags = table.IntKey(action, "Flags", 0);
    const IPtr<IPdfObj> fields = action->Get("Fields");
    const bool isNamed = table.ResolveArray(fields) && !(flags & kAllButThese);
    action->Set("Fields", isNamed ? NamesHere(doc, source, fields)
                                  : IPtr<IPdfObj>(AllFieldsBut(doc, source, flags & kAllButThese ? fields : nullptr)));
    if (flags & kAllButThese) action->Set("Flags", NewPdfInt(flags & ~kAllButThese));
}

// The action itself when it stays as it is: others may refer to it.
IPtr<IPdfObj> AdaptedAction(TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfObj>& value, int& budget) {
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> action = table.ResolveDict(value);
    if (!action || --budget < 0) return value;
    const IPtr<IPdfDict> copy = CopyOfDict(action);
    const std::string kind = table.NameKey(action, "S");
    bool isChanged = kind == "ResetForm" || kind == "SubmitForm" || kind == "Hide";
    if (kind == "Hide") {
        copy->Set("T", NamesHere(doc, source, action->Get("T")));
    } else if (isChanged) {
        AdaptFieldsOfAction(doc, source, copy);
    }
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
    if (!field->Has("A") && !field->Has("AA")) return;
    if (!source.form.scripts) source.form.scripts = PrepareScripts(doc, source);
    int budget = kMaxChainedActions;
    if (field->Has("A")) field->Set("A", AdaptedAction(doc, source, field->Get("A"), budget));
    const IPtr<IPdfDict> events = ObjectSource(&doc.objects).ResolveKeyDict(field, "AA");
    if (!events) return;
    const IPtr<IPdfDict> adapted = NewPdfDict();
    for (uint32_t i = 0; i < events->Count(); ++i) {
        budget = kMaxChainedActions;
        adapted->Set(events->KeyAt(i), AdaptedAction(doc, source, events->ValueAt(i), budget));
    }
    field->Set("AA", adapted);
}

}  // namespace tavro
