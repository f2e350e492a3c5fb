/*
 * Builds the form dictionary of the new file and returns its object number, or 0 when there is
 * nothing to write. WriteForm gathers the fields, fonts, settings, calculation order and XFA
 * packets, and relies on annotNumbers, since a field known only by its widget is left out when
 * that widget has no number. Separately, NameFieldsOfActions rewrites actions and locks that mean
 * "all fields" or "all but these", so that they still mean the fields of their own form once other
 * forms have joined the document.
 */
#include <algorithm>

#include "engine/annots/appearance_text.h"
#include "engine/annots/fields/field_values.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/new_objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/script_import.h"
#include "engine/import/script_text.h"
#include "engine/writer/writer_parts.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

IPtr<IPdfArray> Fields(SaveContext& save) {
    const IPtr<IPdfArray> fields = NewPdfArray();
    // Fields were imported page by page; the /Fields of their files give their order.
    std::vector<ImportedFieldRef> listed = save.doc.forms->ImportedFieldRefs;
    // The list is a copy, so sorting leaves the document as it is. The sort is stable, so fields
    // with equal places stay in the order of import.
    std::ranges::stable_sort(listed, {}, &ImportedFieldRef::Place);
    for (const ImportedFieldRef& field : listed) {
        if (!field.IsObject && IsLeftAsPicture(save.doc, *save.doc.annots->Find(field.Number), save.choice)) continue;
        const auto widget = field.IsObject ? save.annotNumbers.end() : save.annotNumbers.find(field.Number);
        const uint32_t number = field.IsObject                      ? save.NumberOf(field.Number)
                                : widget != save.annotNumbers.end() ? widget->second
                                                                    : 0;
        // Zero stands for a widget that got no number in the new file, and a reference to it would
        // lead nowhere.
        if (number) fields->Append(Reference(number));
    }
    return fields;
}

IPtr<IPdfDict> FormFonts(SaveContext& save) {
    const IPtr<IPdfDict>& kept = save.doc.forms->defaults.fonts;
    const IPtr<IPdfDict> fonts = NewPdfDict();
    // A font goes only when its users are recorded and each of those files has lost its pages. A
    // name without an entry in usersOfFonts stays.
    const auto isLost = [&](const std::string& name) {
        const auto users = save.doc.forms->usersOfFonts.find(name);
        return users != save.doc.forms->usersOfFonts.end() &&
               std::ranges::all_of(users->second, [&](uint32_t file) { return HasLostItsPages(save.doc, file); });
    };
    for (uint32_t i = 0; kept && i < kept->Count(); ++i) {
        if (isLost(kept->KeyAt(i))) continue;
        const IPtr<IPdfObj> font = save.Carry(kept->ValueAt(i));
        // A font that is carried as null is dropped, which leaves its name free for the fallback
        // fonts of WriteForm.
        if (font->Type() != kPdfNull) fonts->Set(kept->KeyAt(i), font);
    }
    return fonts;
}

// Other readers draw some comments, in a font of the form.
bool HasTextToDraw(const SaveContext& save) {
    // An annotation with /DA but without /AP has no ready appearance, so WriteForm does not give
    // up on an excerpt that holds one, even without fields.
    return std::ranges::any_of(save.pageAnnots, [](const std::vector<AnnotRecord*>& annotations) {
        return std::ranges::any_of(annotations, [](const AnnotRecord* annotation) {
            return annotation->dict->Has("DA") && !annotation->dict->Has("AP");
        });
    });
}

constexpr int64_t kSignaturesExist = 1, kAppendOnly = 2;

bool HasSignatureField(const SaveContext& save) {
    return std::ranges::any_of(save.doc.forms->Fields, [&](const FormFieldEntry& entry) {
        const AnnotRecord* widget = entry.HasWidget ? save.doc.annots->Find(entry.WidgetAnnotHandle) : nullptr;
        // A field with a widget counts when its page is among the chosen ones and it is not left
        // as a picture. Without a widget, IsFieldPresent decides.
        const bool isWritten =
            widget ? save.choice.Has(widget->PageIndex()) && !IsLeftAsPicture(save.doc, *widget, save.choice)
                   : IsFieldPresent(save.doc, entry);
        return isWritten && ViewOf(save.doc, entry).Type() == kFieldSignature;
    });
}

// Text that is filled in is drawn with this font when its field names no other.
uint32_t WriteHelvetica(SaveContext& save) {
    const IPtr<IPdfDict> font = NewPdfDict();
    font->Set("Type", NewPdfName("Font"));
    font->Set("Subtype", NewPdfName("Type1"));
    font->Set("BaseFont", NewPdfName("Helvetica"));
    font->Set("Encoding", NewPdfName("WinAnsiEncoding"));
    return save.file.Add(save.Carry(font));
}

// Readers that regenerate check boxes look for ZapfDingbats in the form's /DR.
bool NamesDingbats(const TTavroPdfDoc& doc) {
    return std::ranges::any_of(doc.forms->Fields, [&](const FormFieldEntry& entry) {
        return GetStringBytes(ViewOf(doc, entry).Inherited("DA")).find("/ZaDb") != std::string::npos;
    });
}

// Whether pages were deleted from the file that the form came from.
bool HasLostPages(const TTavroPdfDoc& doc) {
    // A removed page counts only when no page of the document still comes from the same source
    // page. If there is a primary file, pages removed from other files are ignored.
    return std::ranges::any_of(doc.RemovedPages(), [&](const auto& page) {
        const bool isOfOtherFile = doc.import->primary && doc.import->primary->id != page->sourcePage.source;
        return page->sourcePage && !isOfOtherFile && doc.PageOfSource(page->sourcePage) < 0;
    });
}

IPtr<IPdfArray> WriteXfaPackets(SaveContext& save) {
    const IPtr<IPdfArray> packets = NewPdfArray();
    for (const XfaPacket& packet : save.doc.forms->XfaPackets) {
        // Names and streams alternate in one flat array, so two packets give four elements: name,
        // stream, name, stream.
        packets->Append(NewPdfLitStr(packet.name));
        packets->Append(Reference(save.file.Add(NewDataStream(packet.data, 0))));
    }
    return packets;
}

// The names at the top of a form, or of all others.
std::vector<std::u16string> TopOf(const TTavroPdfDoc& doc, int32_t form, bool ofOthers = false) {
    std::vector<std::u16string> names;
    for (const FormFieldEntry& entry : doc.forms->Fields) {
        // An entry with kFormKey in its dictionary counts as a top even if it has a parent.
        const bool isAtTop = !entry.ParentHandle || entry.FieldDict->Has(kFormKey);
        // The comparison with `ofOthers` turns the choice around: false keeps the fields of
        // `form`, true keeps those of the other forms.
        if (isAtTop && (ViewOf(doc, entry).Form() != form) == ofOthers && IsFieldPresent(doc, entry))
            names.push_back(FullFieldName(doc, entry));
    }
    return names;
}

// Where other forms have come into the document, "all fields" and "all but these" say which of them are meant.
bool NameFields(const TTavroPdfDoc& doc, int32_t form, const IPtr<IPdfDict>& dict, bool isBut) {
    // Returns false and leaves `dict` alone when no other form has a field present. With A and B
    // in this form and C in another, "all" becomes [A B], while "all but A" becomes [A C].
    std::vector<std::u16string> others = TopOf(doc, form, true);
    if (others.empty()) return false;
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfArray> listed = table.ResolveKeyArray(dict, "Fields"), names = NewPdfArray();
    for (uint32_t i = 0; isBut && listed && i < listed->Size(); ++i) {
        names->Append(listed->Get(i));
        std::erase(others, PdfTextToWide(GetStringBytes(table.Resolve(listed->Get(i)))));  // named by an earlier save
    }
    for (const std::u16string& name : isBut ? others : TopOf(doc, form)) names->Append(NewTextString(name));
    dict->Set("Fields", names);
    return true;
}

bool NameFieldsOfScript(const TTavroPdfDoc& doc, int32_t form, const IPtr<IPdfDict>& action) {
    const std::string script = PlainScript(ObjectSource(&doc.objects).TextBytes(action->Get("JS")));
    // Only scripts that contain "resetForm" are rewritten, and only when other forms have fields
    // present.
    if (script.find("resetForm") == script.npos || TopOf(doc, form, true).empty()) return false;
    ScriptChanges changes;
    for (const std::u16string& name : TopOf(doc, form)) changes.allFields.push_back(base::EncodeUtf8(name));
    action->Set("JS", NewPdfLitStr(ScriptTextString(ChangedScript(script, changes))));
    return true;
}

// Returns the very same pointer when nothing has changed, and callers compare pointers to find
// out. Changes go into a copy, so an action shared with other annotations is not altered. The
// budget ends the recursion when a chain of /Next leads back to itself.
IPtr<IPdfObj> WithFieldsNamed(const TTavroPdfDoc& doc, int32_t form, const IPtr<IPdfObj>& value, int budget) {
    constexpr int64_t kAllButThese = 1;
    const ObjectSource table(&doc.objects);
    const IPtr<IPdfDict> action = table.ResolveDict(value);
    if (!action || budget == 0) return value;
    const IPtr<IPdfDict> copy = CopyOfDict(action);
    const std::string kind = table.NameKey(action, "S");
    const bool takesFields = kind == "ResetForm" || kind == "SubmitForm";
    const bool isBut = table.IntKey(action, "Flags", 0) & kAllButThese;
    const IPtr<IPdfObj> next = action->Get("Next"), nextNamed = WithFieldsNamed(doc, form, next, budget - 1);
    bool isChanged = nextNamed != next;
    if (isChanged) copy->Set("Next", nextNamed);
    // An action without /Fields means all fields, and with the low bit of /Flags set its list
    // holds the exceptions. A plain list already names its fields and stays as it is.
    if (takesFields && (isBut || !table.ResolveArray(action->Get("Fields"))))
        isChanged |= NameFields(doc, form, copy, isBut);
    if (kind == "JavaScript") isChanged |= NameFieldsOfScript(doc, form, copy);
    return isChanged ? IPtr<IPdfObj>(copy) : value;
}

}  // namespace

void NameFieldsOfActions(const TTavroPdfDoc& doc, const IPtr<IPdfDict>& annotation) {
    constexpr int kMaxChainedActions = 32;
    if (!annotation->Has("A") && !annotation->Has("AA") && !annotation->Has("Lock")) return;
    const ObjectSource table(&doc.objects);
    const int32_t form = FieldView(table, annotation).Form();
    const auto name = [&](const IPtr<IPdfDict>& actions, const std::string& key) {
        const IPtr<IPdfObj> action = actions->Get(key), named = WithFieldsNamed(doc, form, action, kMaxChainedActions);
        if (named != action) actions->Set(key, named);
        return named != action;
    };
    name(annotation, "A");
    // The events are changed in a copy, which replaces /AA only if at least one action came back
    // different.
    const IPtr<IPdfDict> events = CopyOfDict(table.ResolveKeyDict(annotation, "AA"));
    bool isChanged = false;
    for (uint32_t i = 0; i < events->Count(); ++i) isChanged |= name(events, events->KeyAt(i));
    if (isChanged) annotation->Set("AA", events);
    const IPtr<IPdfDict> lock = CopyOfDict(table.ResolveKeyDict(annotation, "Lock"));
    const std::string locked = table.NameKey(lock, "Action");
    // A lock that lists the fields it includes needs no change. /Exclude keeps its action and
    // gains the fields of other forms, while /All has to become /Include with the names of its own
    // form.
    if ((locked != "All" && locked != "Exclude") || !NameFields(doc, form, lock, locked == "Exclude")) return;
    if (locked == "All") lock->Set("Action", NewPdfName("Include"));
    annotation->Set("Lock", lock);
}

// /XFA holds every page of the form and its own copy of the values, which other readers would show in place of ours.
bool KeepsXfa(const SaveContext& save) {
    const FormRecords& forms = *save.doc.forms;
    if (forms.valuesChanged || save.choice.IsExcerpt()) return false;
    // Packets held by the records are kept even if pages were lost. Otherwise the /XFA in the
    // opened form stays only when the whole file is saved and none of its pages are gone.
    return !forms.XfaPackets.empty() || (save.IsWholeFile() && !HasLostPages(save.doc));
}

// Prefers the field's own source object and falls back on its widget. The result is 0 for an
// unknown handle or a widget without a number.
uint32_t FieldNumber(SaveContext& save, int32_t handle) {
    const FormFieldEntry* field = save.doc.forms->Fields.Find(handle);
    if (!field) return 0;
    if (field->SourceObjectNumber) return save.NumberOf(field->SourceObjectNumber);
    const auto widget = save.annotNumbers.find(field->WidgetAnnotHandle);
    return widget == save.annotNumbers.end() ? 0 : widget->second;
}

uint32_t WriteForm(SaveContext& save) {
    const IPtr<IPdfArray> fields = Fields(save);
    if (save.choice.IsExcerpt() && !fields->Size() && !HasTextToDraw(save)) return 0;
    const FormRecords& forms = *save.doc.forms;
    const bool hasOwnXfa = !forms.XfaPackets.empty() && KeepsXfa(save);
    const IPtr<IPdfDict> fonts = FormFonts(save);
    if (!fields->Size() && !forms.acroForm && !fonts->Count() && !hasOwnXfa) return 0;
    // Works on a copy, so that the entries removed below stay in the document's own form.
    const IPtr<IPdfDict> settings = CopyOfDict(forms.acroForm);
    // The old entry goes when it is not to be kept, and also when packets from the records take
    // its place at the end.
    if (hasOwnXfa || !KeepsXfa(save)) settings->Remove("XFA");
    if (forms.defaults.needAppearances) {
        settings->Set("NeedAppearances", NewPdfBool(true));
    } else if (forms.valuesChanged || !forms.XfaPackets.empty()) {
        settings->Remove("NeedAppearances");
    }
    if (!HasSignatureField(save)) {
        settings->Remove("SigFlags");
    } else if (!settings->Has("SigFlags")) {
        // Existing flags are kept. Without them, a form with a signature field gets 1 | 2 = 3.
        settings->Set("SigFlags", NewPdfInt(kSignaturesExist | kAppendOnly));
    }
    const IPtr<IPdfDict> form = save.CarryEntries(settings);
    // Set after the carrying, because these references already hold numbers of the new file.
    form->Set("Fields", fields);

    const IPtr<IPdfArray> order = NewPdfArray();
    for (const int32_t handle : forms.CalculationOrder) {
        // Fields without a number in the new file drop out of the order, and the rest keep their
        // sequence.
        if (const uint32_t number = FieldNumber(save, handle)) order->Append(Reference(number));
    }
    if (order->Size()) form->Set("CO", order);

    const IPtr<IPdfDict> resources = CopyOfDict(AsDict(form->Get("DR")));
    if (fields->Size()) {
        if (!fonts->Has("Helv")) fonts->Set("Helv", Reference(WriteHelvetica(save)));
        if (!fonts->Has("ZaDb") && !save.authored.needsFontPrograms && NamesDingbats(save.doc)) {
            fonts->Set("ZaDb", Reference(save.file.Add(StandardFontDictionary("ZapfDingbats"))));
        }
        // The size 0 lets a reader fit the text to the field, and "0 g" makes it black. /Helv is
        // sure to exist, as it was added above if missing.
        if (!form->Has("DA")) form->Set("DA", NewPdfLitStr("/Helv 0 Tf 0 g"));
    }
    // A list that is not empty replaces /Font whole, so fonts dropped by FormFonts do not come
    // back with the carried resources.
    if (fonts->Count()) resources->Set("Font", fonts);
    if (resources->Count()) form->Set("DR", resources);
    if (hasOwnXfa) form->Set("XFA", WriteXfaPackets(save));
    return save.file.Add(form);
}

}  // namespace tavro
