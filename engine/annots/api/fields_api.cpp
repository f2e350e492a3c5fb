/*
 * Counts, reads, fills, creates and deletes form fields, imports form data and runs form scripts.
 * Fields and widgets are named by numbers that are looked up again on each call, and an unknown
 * number gives a zero, false or empty answer when it is read. Reading goes mainly through
 * AskAnnotations, and changes go through ChangeDocument or Forward to functions that take the
 * document. TFieldInfo lists related widgets as descriptors, which pdfGetFieldInfoByHandle turns
 * back into the same lookup by number.
 */
#include <algorithm>

#include "engine/annots/annotation_creation.h"
#include "engine/annots/annotation_entries.h"
#include "engine/annots/fields/fdf_import.h"
#include "engine/annots/fields/field_creation.h"
#include "engine/annots/fields/field_history.h"
#include "engine/annots/fields/field_values.h"
#include "engine/annots/fields/tab_order.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/annots/scripts/form_scripts.h"
#include "engine/api/annotation_codes.h"
#include "engine/api/fields.h"
#include "engine/api/form_data_import.h"
#include "engine/api/written_amounts.h"
#include "engine/document/api/api_frame.h"
#include "engine/document/fields.h"
#include "engine/document/records/action_records.h"
#include "engine/document/records/output_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_text.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// This is 33,554,432 bytes. ImportFDFBuffer compares its length with it, and ImportFDF passes it
// on as the limit for reading the file into memory.
constexpr int64_t kLargestFormData = 32 << 20;  // FDF and XFDF

// The kind is stored in a descriptor along with its number. pdfGetFieldInfoByHandle compares it,
// so the descriptor of a signature is not taken for that of a field although both carry a field
// number.
enum DescriptorKind : int32_t { kFieldDescriptor = 1, kSignatureDescriptor = 3 };

// Fills the part of the answer that needs a widget on a page. GetFieldInfo has cleared `info`
// before, so what is skipped here keeps its default.
void ReadWidget(TTavroPdfDoc& doc, const FormFieldEntry& entry, TFieldInfo& info) {
    const FieldView view = ViewOf(doc, entry);
    // Pages are counted from 1 outside the engine and from 0 inside, so index 0 is reported as
    // page 1. pdfGetTabOrder makes the opposite step.
    info.page = PageOfField(doc, entry) + 1;
    // A widget without a usable rectangle is reported with an empty one, and the rest of the
    // answer is still filled.
    info.rect = AnnotRect(view.source, view.dict).value_or(Rect{});
    info.visibility = VisibilityOf(view);
    // A field that is only printed counts as hidden too. A caller that has to tell the two apart
    // must look at `visibility`.
    info.isHidden = info.visibility == kFieldHidden || info.visibility == kFieldOnlyPrinted;
    info.rotation = view.Rotation();
    info.alignment = AlignmentOf(view, doc.forms->defaults);
    // The font size is set just when the default appearance names a font. Otherwise it keeps the
    // value it was cleared to.
    if (const DefaultAppearance style = DefaultAppearanceOf(view, doc.forms->defaults); style.hasFont) {
        info.fontSize = style.size;
    }
    // Either the form as a whole asks for new appearances or this widget has no normal appearance
    // of its own. One of them is enough.
    info.needsAppearance = doc.forms->defaults.needAppearances || !view.NormalAppearance();
    // What follows is about the on state, which exists just for widgets with states. For others
    // `isOn` and both state names stay at their defaults.
    if (!view.HasStates()) return;
    info.isOn = view.IsOn();
    info.onStateBytes = GetOnStateName(doc, entry);
    info.onStateExport = ExportOfState(doc, entry);
}

// Works with two entries: the one that was asked for, which can be a widget, and the field it
// belongs to. The names come from the field, while the view and the page data come from the entry
// itself.
bool GetFieldInfo(TTavroPdfDoc& doc, int32_t handle, TFieldInfo* out) {
    // A null `out` counts as not found, so the lookup is skipped and the call fails like one with
    // an unknown number.
    FormFieldEntry* entry = out ? FindFieldEntry(doc, handle) : nullptr;
    if (!entry) return false;
    const FormFieldEntry& field = FieldOf(doc, *entry);
    const FieldView view = ViewOf(doc, *entry);
    // Reads a text straight from the dictionary of the field. Unlike the lookups through
    // Inherited, it does not ask for inheritance.
    const auto own = [&](const char* key) {
        return PdfTextToWide(GetStringBytes(view.source.ResolveKey(field.FieldDict, key)));
    };
    // The whole answer is cleared first, so a struct that the caller uses again keeps no kids or
    // signature from the field before. This comes after the checks, so a failed call leaves the
    // struct as it was.
    TFieldInfo& info = *out = {};
    info.number = handle;
    info.field = field.Handle;
    info.type = view.Type();
    info.flags = view.Flags();
    info.form = view.Form();
    info.name = FullFieldName(doc, field);
    info.partialName = view.Text("T");
    info.alternateName = own("TU");
    info.exportName = own("TM");
    info.isTypedPassword = entry->TypedPassword.has_value();
    // A typed password takes the place of the stored value. The test is whether one was typed, not
    // whether it has characters, so an empty typed password is reported as empty and does not fall
    // back to V.
    info.value = entry->TypedPassword ? *entry->TypedPassword : view.Text("V");
    info.defaultValue = view.Text("DV");
    info.maxLength = view.MaxLength();
    // Without an array of options the count stays at its default. The options themselves are read
    // with pdfGetFieldOptions.
    if (const IPtr<IPdfArray> options = AsArray(view.Inherited("Opt"))) {
        info.optionCount = static_cast<int32_t>(options->Size());
    }
    // A signature is reported once V is a dictionary, so a signature field that has not been
    // signed gets none. The descriptor carries the number of the field, not of the widget that was
    // asked for.
    if (info.type == kFieldSignature && AsDict(view.Inherited("V"))) {
        info.signature = &doc.Descriptor(kSignatureDescriptor, field.Handle);
    }
    if (entry->HasWidget) ReadWidget(doc, *entry, info);
    for (const FormFieldEntry* kid : WidgetsOf(doc, *entry)) {
        // The entry itself and widgets that are no longer present are left out. If a field has
        // widgets 5, 6 and 7 and the call asks about 6, the kids are 5 and 7.
        if (kid == entry || !IsFieldPresent(doc, *kid)) continue;
        info.kids.push_back(&doc.Descriptor(kFieldDescriptor, kid->Handle));
    }
    return true;
}

// Answers without bringing in pages that are still pending, which a const document would not
// allow. For those it looks into the catalogs of the sources instead.
bool HasFormFields(const TTavroPdfDoc& doc) {
    const auto listsFields = [](const std::shared_ptr<ImportSource>& source) {
        const ObjectSource file = source->Objects();
        const IPtr<IPdfArray> fields =
            file.ResolveKeyArray(file.ResolveKeyDict(source->parser->GetCatalog(), "AcroForm"), "Fields");
        return fields && fields->Size();
    };
    // The known fields come first, as one that is present settles the question. The sources are
    // opened up just when pages are pending, since their fields may not be in the list yet.
    return std::ranges::any_of(doc.forms->Fields, [&](const FormFieldEntry& e) { return IsFieldPresent(doc, e); }) ||
           (doc.pendingPageCount > 0 && std::ranges::any_of(doc.import->sources, listsFields));
}

struct Box {
    double x, y, width, height;
};

// Has `add` make a field in a box of the open page.
template <class Add>
int32_t AddOnOpenPage(Handle document, const Box& box, double leastSize, Add add) {
    // There are two kinds of failure: 0 means that no page is open, and -1 that the box is not
    // finite or too small.
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        TTavroPdfPage* page = doc.PageAt(doc.openPage);
        if (!page) return 0;
        const Rect rect = ToPdfRect(doc, page, box.x, box.y, box.width, box.height);
        // The size is checked after the conversion, so `leastSize` is measured in user space. With
        // a least size of 4, a converted width of 3 gives -1 and a width of exactly 4 is accepted.
        return IsFinite(rect) && rect.Width() >= leastSize && rect.Height() >= leastSize ? add(doc, *page, rect) : -1;
    });
}

// Applies to push buttons. Signature fields pass 0 instead, as a signature may have a field
// without any visible area.
constexpr double kSmallestField = 4;

// Takes the text to hand out as a pointer to a member. The result points into a string that the
// script state holds, so the caller must not free it and should copy it before running another
// script.
const char* HandOut(Handle document, std::string FormScripts::*text) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return (FormScriptsOf(doc).*text).c_str(); });
}

}  // namespace

int32_t pdfHasFormFields(Handle document) {
    return ReadDocument(document, HasFormFields);
}

int32_t pdfFieldCount(Handle document) {
    return AskAnnotations(document, [](TTavroPdfDoc& doc) { return FieldCount(doc); });
}

int32_t pdfPageFieldCount(Handle document) {
    // Counts widgets on the open page, not fields: a field with three widgets there counts three
    // times.
    return AskAnnotations(
        document, [](TTavroPdfDoc& doc) { return static_cast<int32_t>(PageWidgets(doc, doc.openPage).size()); });
}

std::vector<int32_t> pdfGetFieldNumbers(Handle document) {
    return AskAnnotations(document, FieldHandles);
}

int32_t pdfFindField(Handle document, const char16_t* name) {
    // The name is encoded as PDF text first, because the search compares it in that form.
    return AskAnnotations(document,
                          [&](TTavroPdfDoc& doc) { return FindFieldByName(doc, EncodePdfText(WideArgument(name))); });
}

int32_t pdfGetFieldInfo(Handle document, int32_t field, TFieldInfo* info) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) { return GetFieldInfo(doc, field, info); });
}

int32_t pdfGetFieldInfoByHandle(Handle kid, TFieldInfo* info) {
    const FieldDescriptor* descriptor = LookupHandle<FieldDescriptor>(kid);
    // Refuses a null or foreign handle and a descriptor of another kind. For the kind that is
    // left, `index` is the field number that GetFieldInfo stored, so the ordinary lookup can go on
    // from there.
    if (!descriptor || descriptor->kind != kFieldDescriptor) return 0;
    return pdfGetFieldInfo(&descriptor->doc, descriptor->index, info);
}

int32_t pdfGetPageFieldInfo(Handle document, int32_t widget, TFieldInfo* info) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        const std::vector<int32_t> widgets = PageWidgets(doc, doc.openPage);
        // `widget` is a position on the open page, counted from 0, not a field number. With
        // widgets {12, 15}, position 1 asks about field 15. The range is checked before the list
        // is read.
        return widget >= 0 && widget < std::ssize(widgets) &&
               GetFieldInfo(doc, widgets[static_cast<size_t>(widget)], info);
    });
}

std::vector<int32_t> pdfGetCalculationOrder(Handle document) {
    return AskAnnotations(document, [](TTavroPdfDoc& doc) {
        // Works on a copy, so entries that cannot be found are left out of the answer while the
        // stored order stays as it is.
        std::vector<int32_t> order = doc.forms->CalculationOrder;
        std::erase_if(order, [&](int32_t handle) { return !FindFieldEntry(doc, handle); });
        return order;
    });
}

std::vector<int32_t> pdfGetTabOrder(Handle document, int32_t page) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) { return WidgetsInTabOrder(doc, page - 1); });
}

int32_t pdfGetListRows(Handle document, int32_t widget, TListRows* rows) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        const FormFieldEntry* entry = rows ? FindFieldEntry(doc, widget) : nullptr;
        // Rows exist for a list box that has a widget. In other cases the call fails and `rows` is
        // not written.
        if (!entry || !entry->HasWidget || ViewOf(doc, *entry).Type() != kFieldListBox) return false;
        const ListLayout layout = ListLayoutOf(ViewOf(doc, *entry), doc.forms->defaults);
        *rows = {layout.rowHeight, layout.inset, static_cast<int32_t>(layout.top)};
        return true;
    });
}

std::vector<TFieldOption> pdfGetFieldOptions(Handle document, int32_t field) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        const FormFieldEntry* entry = FindFieldEntry(doc, field);
        return entry ? ViewOf(doc, *entry).Options() : std::vector<TFieldOption>();
    });
}

int32_t pdfDoesTextFitField(Handle document, int32_t widget, const char16_t* text) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        const FormFieldEntry* entry = FindFieldEntry(doc, widget);
        // Without a widget there is no box to measure against, so the answer is no.
        return entry && entry->HasWidget && FitsWidget(ViewOf(doc, *entry), doc.forms->defaults, WideArgument(text));
    });
}

std::u16string pdfGetShownFieldText(Handle document, int32_t widget) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        const FormFieldEntry* entry = FindFieldEntry(doc, widget);
        return entry && entry->HasWidget ? ShownText(ViewOf(doc, *entry), doc.cache) : std::u16string();
    });
}

std::u16string pdfGetFieldStateName(Handle document, int32_t widget) {
    return AskAnnotations(document, [&](TTavroPdfDoc& doc) {
        const FormFieldEntry* entry = FindFieldEntry(doc, widget);
        return entry && ViewOf(doc, *entry).HasStates() ? StateText(GetOnStateName(doc, *entry)) : std::u16string();
    });
}

int32_t pdfSetFieldValue(Handle document, int32_t field, const char16_t* text) {
    // The braces make a list with one value, as SetFieldValue also takes several.
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return SetFieldValue(doc, field, {WideArgument(text)}); });
}

int32_t pdfSetFieldValue(Handle document, int32_t field, const char* utf8) {
    return ChangeDocument(
        document, [&](TTavroPdfDoc& doc) { return SetFieldValue(doc, field, {base::Utf8CStringToWide(utf8)}); });
}

int32_t pdfSetFieldDisplay(Handle document, int32_t field, const char16_t* text) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return SetFieldDisplay(doc, field, WideArgument(text)); });
}

int32_t pdfSetCheckBoxState(Handle document, int32_t widget, int32_t on) {
    return Forward(document, SetCheckBoxState, widget, on != 0);
}

int32_t pdfReleaseButtonsFor(Handle document, int32_t field, int32_t pressed) {
    return Forward(document, ReleaseButtonsFor, field, pressed);
}

int32_t pdfSelectFieldOption(Handle document, int32_t field, int32_t option, int32_t asValue, int32_t asDefault) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // At least one of the two flags has to be set, or the call fails without touching the
        // field. The value is selected first, and if that fails the default is not tried. With
        // asValue 0 and asDefault 1 just the default changes.
        return (asValue || asDefault) && (!asValue || SelectFieldOptions(doc, field, {option})) &&
               (!asDefault || SetDefaultOption(doc, field, option));
    });
}

int32_t pdfSelectFieldOptions(Handle document, int32_t field, const std::vector<int32_t>& options) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return SelectFieldOptions(doc, field, options); });
}

int32_t pdfSetFieldOptions(Handle document, int32_t field, const std::vector<TFieldOption>& options) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return OfferOptions(doc, field, options); });
}

int32_t pdfResetField(Handle document, int32_t field) {
    return Forward(document, ResetField, field);
}

int32_t ImportFDFBuffer(Handle document, const void* bytes, uint64_t length, TImportedData* result,
                        TImportOfEmptyValues emptyValues) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // Null data is refused, and so is a length above the limit, before anything is parsed. A
        // length of exactly the limit is accepted.
        return bytes && length <= uint64_t{kLargestFormData} &&
               ImportFormData(doc, {static_cast<const char*>(bytes), length}, result, emptyValues);
    });
}

int32_t ImportFDF(Handle document, const char16_t* path, TImportedData* result, TImportOfEmptyValues emptyValues) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // `file` owns the memory that the view below points into, so it has to live until
        // ImportFormData has returned.
        const IPtr<IPdfStream> file =
            ReadStreamIntoMemory(NewFilePdfStreamW(WideArgument(path), kOpenToRead), kLargestFormData);
        return file &&
               ImportFormData(
                   doc, {reinterpret_cast<const char*>(MemoryStreamBytes(file)), static_cast<size_t>(file->Size())},
                   result, emptyValues);
    });
}

int32_t pdfBeginFieldChanges(Handle document) {
    return ChangeDocument(document, [](TTavroPdfDoc& doc) {
        // Pending pages are brought in before the changes begin, so that this work is not part of
        // the step that can be undone.
        ProcessPendingPages(doc);
        BeginFieldChanges(doc);
        return true;
    });
}

int32_t pdfEndFieldChanges(Handle document) {
    return ChangeDocument(document, EndFieldChanges);
}

int32_t pdfUndoFieldChanges(Handle document, int32_t step) {
    // Undo and redo share one function: true marks the step as undone, and pdfRedoFieldChanges
    // passes false to bring it back.
    return Forward(document, SetFieldChangesUndone, step, true);
}

int32_t pdfRedoFieldChanges(Handle document, int32_t step) {
    return Forward(document, SetFieldChangesUndone, step, false);
}

int32_t pdfCreateFormField(Handle document, const char* name, const char16_t* caption, int32_t, double x, double y,
                           double width, double height) {
    return AddOnOpenPage(document, {x, y, width, height}, kSmallestField, [&](auto& doc, auto& page, const Rect& rect) {
        return AddPushButton(doc, base::Utf8CStringToWide(name), WideArgument(caption), page, rect);
    });
}

int32_t pdfAddSignatureField(Handle document, const char* name, int32_t, double x, double y, double width,
                             double height) {
    // The least size of 0 lets a signature field have no area, but its box still has to be finite.
    return AddOnOpenPage(document, {x, y, width, height}, 0, [&](auto& doc, auto& page, const Rect& rect) {
        TNewField field;
        field.type = kFieldSignature;
        // A null name and an empty one both become "Signature". The pointer is tested before its
        // first character is read.
        field.name = base::Utf8CStringToWide(name && *name ? name : "Signature");
        return AddField(doc, field, page, rect);
    });
}

int32_t SetButtonImage(Handle document, int32_t field, int32_t icon, const char*, const void* bytes, uint32_t length) {
    // Null bytes end the call with 0 before the document is reached, so no view is built on a null
    // pointer. The unnamed text parameter is not used.
    return bytes ? Forward(document, SetButtonIcon, field, icon,
                           std::string_view(static_cast<const char*>(bytes), length))
                 : 0;
}

int32_t pdfSetFieldBorderWidth(Handle document, int32_t field, double width) {
    return Forward(document, SetFieldBorderWidth, field, width);
}

int32_t pdfSetFieldFlags(Handle document, int32_t field, int32_t flags, int32_t replace) {
    return Forward(document, SetFieldFlags, field, flags, replace != 0);
}

int32_t pdfSetFieldVisibility(Handle document, int32_t field, TFieldVisibility visibility) {
    return Forward(document, SetFieldVisibility, field, visibility);
}

int32_t pdfBeginFieldAppearance(Handle document, int32_t field) {
    // Differs from pdfBeginSignatureAppearance in the text it passes and in leaving the rotation
    // to its default.
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) { return BeginFieldAppearance(doc, field, u"Signature"); });
}

int32_t pdfBeginSignatureAppearance(Handle document, int32_t field, int32_t viewRotation) {
    return ChangeDocument(document,
                          [&](TTavroPdfDoc& doc) { return BeginFieldAppearance(doc, field, u"", viewRotation); });
}

int32_t pdfHoldBackField(Handle document, int32_t field) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        // A number goes on the list just when its field can be found, so later users of the list
        // do not start with an unknown one.
        if (!FindFieldEntry(doc, field)) return false;
        doc.signing->heldBackFields.push_back(field);
        return true;
    });
}

int32_t pdfDeleteField(Handle document, int32_t field) {
    return Forward(document, DeleteField, field);
}

int32_t pdfRestoreField(Handle document, int32_t field) {
    return Forward(document, RestoreField, field);
}

std::vector<TFieldScript> pdfGetFieldScripts(Handle document) {
    return AskAnnotations(document, [](TTavroPdfDoc& doc) {
        std::vector<TFieldScript> scripts;
        for (const ActionLink& link : doc.actions->links) {
            // Action numbers count from 1. A number of 0 wraps around to the largest size_t, so
            // the size test below skips it along with numbers past the end.
            const size_t action = static_cast<size_t>(link.actionNumber) - 1;
            // The range test relies on the order of the event codes: those between keystroke and
            // validation have to stay next to each other.
            const bool isOfValue = link.event >= kFieldKeystroke && link.event <= kFieldValidation;
            if (link.ownerKind != kOwnerField || !isOfValue || action >= doc.actions->actions.size()) continue;
            const ActionRecord& record = doc.actions->actions[action];
            // An action of another type, or a script without text, is passed over, so the list
            // holds scripts that have something to run.
            if (record.type != kActionJavaScript || record.text1.empty()) continue;
            scripts.push_back({link.ownerId, static_cast<TFieldEvent>(link.event), record.text1});
        }
        return scripts;
    });
}

std::u16string pdfReadAmount(const char16_t* text, int32_t style, const char16_t* currency) {
    // There is no document here and so no ChangeDocument or AskAnnotations around the work. The
    // exception is caught here to keep it from leaving the API, and it is reported without a
    // document. The caller then gets an empty text.
    try {
        return ReadAmount(WideArgument(text), style, WideArgument(currency));
    } catch (...) {
        ReportException(nullptr);
        return {};
    }
}

int32_t pdfSetFormScriptValues(Handle document, const char* values, const char* path) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) {
        SetScriptValues(doc, ByteArgument(values), ByteArgument(path));
        return true;
    });
}

const char* pdfRunFormScript(Handle document, const char* script, const char* changes, const TFormScriptHost* host) {
    return ChangeDocument(document, [&](TTavroPdfDoc& doc) -> const char* {
        const std::string& result = RunJavaScript(doc, ByteArgument(script), ByteArgument(changes), host).result;
        // An empty result is given as nullptr, so a caller has to test the pointer before reading
        // it.
        return result.empty() ? nullptr : result.c_str();
    });
}

int32_t pdfWasFormScriptStopped(Handle document) {
    // Tells about the script state as it is now, so it should be asked after pdfRunFormScript and
    // before the next run.
    return ChangeDocument(document, [](TTavroPdfDoc& doc) { return FormScriptsOf(doc).wasStopped; });
}

const char* pdfGetFormScriptFields(Handle document) {
    return HandOut(document, &FormScripts::fields);
}

const char* pdfGetFormScriptAlerts(Handle document) {
    return HandOut(document, &FormScripts::alerts);
}

}  // namespace tavro
