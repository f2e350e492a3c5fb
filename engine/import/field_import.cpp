/*
 * Brings the form fields of an opened file into the document. ReadFieldTree walks the source form
 * once and notes parents, widgets and hidden fields in source.form, which the other functions then
 * rely on. For a widget on a page, ImportFieldsAbove copies its missing ancestors from the top
 * down, and ImportWidget then hangs the copied widget below them. FinishFields comes last, with
 * hidden fields and the calculation order. The map source.form.handles leads from source object
 * numbers to handles and also tells what has been imported already.
 */
#include "engine/import/field_import.h"

#include <algorithm>
#include <unordered_set>

#include "engine/annots/fields/field_creation.h"
#include "engine/annots/fields/field_values.h"
#include "engine/document/fields.h"
#include "engine/document/new_objects.h"
#include "engine/document/objects.h"
#include "engine/document/pages/pages.h"
#include "engine/document/source/listed_annotations.h"
#include "engine/document/values/pdf_text.h"
#include "engine/import/field_actions.h"
#include "engine/import/form_resources.h"
#include "engine/import/inserted_form.h"
#include "engine/import/page_import.h"
#include "engine/import/script_import.h"
#include "engine/import/targets.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Bounds each climb through /Parent, so that a circle in a broken file ends.
constexpr size_t kMaxFieldDepth = 64;

// A list that several fields name as their kids is the first one's: a kid has one parent, and thousands of fields that
// share thousands of kids would take gigabytes.
IPtr<IPdfArray> OwnKids(OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& field) {
    const int32_t list = RefObjNum(field->Get("Kids"));
    // try_emplace keeps the first owner, and the same field may ask again with the same answer. If
    // fields 5 and 9 both name list 12 and 5 asks first, 9 gets null from then on. A list written
    // directly into the field has number 0 and is not checked.
    if (list && source.form.kidListOwners.try_emplace(list, sourceObjNum).first->second != sourceObjNum) return {};
    return source.Objects().ResolveKeyArray(field, "Kids");
}

// The field above a field or widget; 0 when there is none.
int32_t ParentOf(OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& field) {
    // Parents found on the way down stand in for a missing /Parent, so the answer is complete only
    // after ReadFieldTree.
    const auto unnamed = source.form.unnamedParents.find(sourceObjNum);
    const int32_t number =
        unnamed == source.form.unnamedParents.end() ? RefObjNum(field->Get("Parent")) : unnamed->second;
    const IPtr<IPdfDict> parent = number ? AsDict(source.parser->GetObject(number)) : IPtr<IPdfDict>();
    // A /Parent that leads to a page counts as none; otherwise the page would be imported as a
    // field.
    const bool isPage = parent && (parent->Has("Contents") || parent->Has("MediaBox"));
    return parent && !isPage ? number : 0;
}

// The fields at the top of the form, by /Fields. An inserted file may list its fields on its pages alone.
IPtr<IPdfArray> FieldsAtTop(const TTavroPdfDoc& doc, OpenedSource& source) {
    const ObjectSource file = source.Objects();
    const IPtr<IPdfArray> listed = file.ResolveKeyArray(AcroForm(source), "Fields"), found = NewPdfArray();
    // The document's own file is taken at its word, even when the list is null or empty.
    if ((listed && listed->Size()) || doc.import->primary.get() == &source) return listed;
    for (int32_t page = 0; page < source.parser->GetPageCount(); ++page) {
        const IPtr<IPdfArray> annots = file.ResolveKeyArray(source.parser->GetPageDict(page), "Annots");
        for (uint32_t i = 0; annots && i < annots->Size(); ++i) {
            if (file.NameKey(file.ResolveDict(annots->Get(i)), "Subtype") != "Widget") continue;
            int32_t top = 0;
            size_t depth = 0;
            // Climbs from each widget to its topmost field. A top with several widgets is appended
            // several times, which ReadFieldTree evens out with its set of seen numbers. Widgets
            // without an object number leave top at 0 and are not listed.
            for (int32_t above = RefObjNum(annots->Get(i)); above && depth < kMaxFieldDepth; ++depth) {
                top = above;
                above = ParentOf(source, top, AsDict(source.parser->GetObject(top)));
            }
            if (top) found->Append(NewPdfRef(top, 0));
        }
    }
    return found;
}

// Walks the form from the top, once: some files leave out the way back up, and fields that neither are a widget nor
// have any are found in no other way.
void ReadFieldTree(TTavroPdfDoc& doc, OpenedSource& source) {
    if (source.form.isTreeRead) return;
    source.form.isTreeRead = true;
    const ObjectSource file = source.Objects();
    const bool isOwn = doc.import->primary.get() == &source;
    std::unordered_set<int32_t> seen;
    // An explicit stack instead of recursion, so that a deep form cannot exhaust the call stack.
    // Parent 0 marks the list at the top.
    std::vector<std::pair<int32_t, IPtr<IPdfArray>>> open{{0, source.form.top = FieldsAtTop(doc, source)}};
    while (!open.empty()) {
        const auto [parent, fields] = std::move(open.back());
        open.pop_back();
        for (uint32_t i = 0; fields && i < fields->Size(); ++i) {
            const int32_t number = RefObjNum(fields->Get(i));
            const IPtr<IPdfDict> field = number ? file.ResolveDict(fields->Get(i)) : nullptr;
            // A field that is listed twice counts where it is met first, and a circle of kids ends
            // here. Entries without an object number are passed over, since everything noted below
            // is keyed by number.
            if (!field || !seen.insert(number).second) continue;
            // The index in the top list becomes the field's place in PlaceAtTop.
            if (!parent) source.form.topPositions[number] = static_cast<int32_t>(i);
            if (parent && !field->Has("Parent")) source.form.unnamedParents[number] = parent;
            // Fields with kids are walked further. Of the rest, widgets wait for their page, and
            // named fields without a widget go to the hidden ones, except signatures of an
            // inserted file.
            if (const IPtr<IPdfArray> kids = OwnKids(source, number, field); kids && kids->Size()) {
                open.push_back({number, kids});
            } else if (file.NameKey(field, "Subtype") == "Widget") {
                source.form.widgets.push_back(number);
            } else if (field->Has("T") && (isOwn || !HoldsSignature(file, field))) {
                source.form.hiddenFields.push_back(number);
            }
        }
    }
    if (!isOwn) SetFormApart(doc, source, seen);
}

// Whether a kid is a field of its own and not just a widget of its parent. Widgets that don't say who their parent is
// repeat its name.
bool IsOwnField(OpenedSource& source, const IPtr<IPdfDict>& kid, const IPtr<IPdfDict>& parent) {
    // A kid "Total" without /Parent below a field "Total" is just a widget of it. With a /Parent,
    // or with another name, it is a field of its own.
    const std::string name = GetStringBytes(source.Objects().ResolveKey(kid, "T"));
    return !name.empty() &&
           (kid->Has("Parent") || !parent || name != GetStringBytes(source.Objects().ResolveKey(parent, "T")));
}

// Judges by the first kid alone. A field without /Kids counts as having only widgets.
bool HasOnlyWidgets(OpenedSource& source, const IPtr<IPdfDict>& field) {
    const IPtr<IPdfArray> kids = source.Objects().ResolveKeyArray(field, "Kids");
    const IPtr<IPdfDict> first = kids ? source.Objects().ResolveDict(kids->Get(0)) : IPtr<IPdfDict>();
    return !first || !IsOwnField(source, first, field);
}

// Forms that came with others into the inserted file stay apart from each other.
void SetForm(const TTavroPdfDoc& doc, const OpenedSource& source, const IPtr<IPdfDict>& dict) {
    // The file's form number is added to the one that the dictionary has, so this must happen once
    // for each dictionary. PlaceAtTop therefore leaves out those that carry the key already, which
    // AdaptToDocument has dealt with before.
    dict->Set(kFormKey, NewPdfInt(source.form.number + FieldView(ObjectSource(&doc.objects), dict).Form()));
}

// Gives a field without an imported parent its place. If the source has a field above its form,
// the field becomes a kid of that one; otherwise it is noted in ImportedFieldRefs with its file
// and its position in the top list.
void PlaceAtTop(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& field,
                ImportedFieldRef reference) {
    InheritFormDefaults(doc, source, field);
    if (source.form.aboveObject) {
        // Without a name it would be a widget of the field above.
        const bool isNamed = !GetStringBytes(ObjectSource(&doc.objects).ResolveKey(field, "T")).empty();
        // Only a nameless field with a type and no fields below gets a made-up name. With
        // nextHandle at 41 it is "Unnamed41".
        if (!isNamed && field->Has("FT") && HasOnlyWidgets(source, AsDict(source.parser->GetObject(sourceObjNum))))
            field->Set("T", NewTextString(u"Unnamed" + base::DecodeUtf8(std::to_string(doc.forms->nextHandle))));
        return field->Set("Parent", NewPdfRef(source.form.aboveObject, 0));
    }
    if (source.form.number && !field->Has(kFormKey)) SetForm(doc, source, field);
    const auto listed = source.form.topPositions.find(sourceObjNum);
    // The third field of the top list gets position 2; one that is not listed gets the highest
    // position there is.
    reference.Place = {source.id, listed == source.form.topPositions.end() ? INT32_MAX : listed->second};
    doc.forms->ImportedFieldRefs.push_back(reference);
}

// Changes what a field out of an inserted file cannot mean here as it stands.
void AdaptToDocument(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& field) {
    if (doc.import->primary.get() == &source) return;
    AdaptFieldActions(doc, source, field);
    if (field->Has(kFormKey)) SetForm(doc, source, field);
}

// Enters a field into the document's form and remembers its handle for the kids that follow.
// Without kImportFields nothing is entered, but handle 0 is still remembered, so that the field
// counts as done and is not copied again.
int32_t Register(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, int32_t parentHandle,
                 FormFieldEntry entry) {
    int32_t handle = 0;
    if (source.importFlags & kImportFields) {
        entry.ParentHandle = parentHandle;
        entry.Source = source.id;
        // Kept apart because entry is moved away before the actions are registered.
        const IPtr<IPdfDict> field = entry.FieldDict;
        handle = RegisterField(doc, std::move(entry));
        RegisterFieldActions(doc, field, handle);
    }
    if (sourceObjNum) source.form.handles[sourceObjNum] = handle;
    return handle;
}

// One field without a widget of its own. Its kids get their numbers now and their contents when they come.
void ImportNode(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, int32_t parentObjNum) {
    const IPtr<IPdfDict> field = AsDict(source.parser->GetObject(sourceObjNum));
    // ReserveObject fixes the number in the document before there is any content, so parents and
    // kids can refer to each other whichever is copied first.
    const int32_t objNum = static_cast<int32_t>(source.ReserveObject(doc, sourceObjNum));
    const IPtr<IPdfArray> kids = OwnKids(source, sourceObjNum, field), kidCopies = NewPdfArray();
    for (uint32_t i = 0; kids && i < kids->Size(); ++i) {
        const int32_t kid = RefObjNum(kids->Get(i));
        if (kid) kidCopies->Append(NewPdfRef(static_cast<int32_t>(source.ReserveObject(doc, kid)), 0));
    }
    const IPtr<IPdfDict> copy = NewPdfDict();
    for (uint32_t i = 0; i < field->Count(); ++i) {
        const std::string key = field->KeyAt(i);
        // Both entries hold numbers of the source file and are written anew below with those of
        // the document.
        if (key != "Parent" && key != "Kids") copy->Set(key, CopyEntry(source, key, field->ValueAt(i)));
    }
    CopyDefaultAppearanceFont(doc, source, copy);
    AdaptToDocument(doc, source, copy);
    if (kids) copy->Set("Kids", kidCopies);
    doc.objects.Store(static_cast<uint32_t>(objNum), copy);
    doc.forms->importedNodes.push_back(objNum);

    FormFieldEntry entry;
    entry.FieldDict = copy;
    const bool isBareWidget = parentObjNum && !kids && !field->Has("T");
    // Set for a nameless leaf below another field, and for a field whose first kid is a field
    // itself.
    entry.IsKid = isBareWidget || !HasOnlyWidgets(source, field);
    entry.SourceObjectNumber = objNum;
    int32_t parentHandle = source.form.aboveHandle;
    if (parentObjNum) {
        copy->Set("Parent", NewPdfRef(static_cast<int32_t>(source.ReserveObject(doc, parentObjNum)), 0));
        // The handle is there already, because ImportField goes from the top down.
        parentHandle = source.form.handles[parentObjNum];
    } else {
        PlaceAtTop(doc, source, sourceObjNum, copy, {true, objNum});
    }
    Register(doc, source, sourceObjNum, parentHandle, std::move(entry));
}

// Imports a field with all fields above it, from the top.
void ImportField(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum) {
    // Collects the fields not yet imported on the way up, then imports them in reverse. If 7 lies
    // below 4 and 4 below the imported 2, missing is {7, 4}: 4 is hung below 2 first, then 7 below
    // 4. For number 0 nothing happens.
    std::vector<int32_t> missing;
    for (int32_t number = sourceObjNum;
         number && !source.form.handles.contains(number) && missing.size() < kMaxFieldDepth;) {
        // The chain runs in a circle, as when 4 names 6 as its parent and 6 names 4.
        if (std::find(missing.begin(), missing.end(), number) != missing.end()) break;
        missing.push_back(number);
        number = ParentOf(source, number, AsDict(source.parser->GetObject(number)));
    }
    for (size_t i = missing.size(); i-- > 0;) {
        const int32_t parent = ParentOf(source, missing[i], AsDict(source.parser->GetObject(missing[i])));
        // A chain that was cut short or runs in a circle begins here.
        ImportNode(doc, source, missing[i], source.form.handles.contains(parent) ? parent : 0);
    }
}

// A field that is written into its widget's /Parent has no object number and can have no other kid. The two become one.
void MergeDirectParents(const IPtr<IPdfDict>& widget) {
    // Removing /Parent first lets the parent's own /Parent be taken over, so that the loop climbs
    // on through direct parents. What the widget has already stays, so the nearest value wins, as
    // with inheritance.
    while (const IPtr<IPdfDict> parent = AsDict(widget->Get("Parent"))) {
        widget->Remove("Parent");
        for (uint32_t i = 0; i < parent->Count(); ++i) {
            const std::string key = parent->KeyAt(i);
            if (key != "Kids" && key != "P" && !widget->Has(key)) widget->Set(key, parent->ValueAt(i));
        }
    }
}

// Joins the names from the field up to the top with dots. Levels without a name add nothing:
// "City" below a nameless field below "Address" is "Address.City".
std::u16string FullNameInFile(OpenedSource& source, int32_t field) {
    const ObjectSource file = source.Objects();
    std::u16string name;
    for (size_t depth = 0; field && depth < kMaxFieldDepth; ++depth) {
        const IPtr<IPdfDict> dict = AsDict(source.parser->GetObject(field));
        const std::u16string part = PdfTextToWide(GetStringBytes(file.ResolveKey(dict, "T")));
        if (!part.empty()) name = name.empty() ? part : part + u'.' + name;
        field = dict ? ParentOf(source, field, dict) : 0;
    }
    return name;
}

// Fields that show on no page belong to all pages of their file. With some of these come those that their scripts use.
void ImportHiddenFields(TTavroPdfDoc& doc, OpenedSource& source) {
    const bool isWhole =
        doc.import->primary.get() == &source || HasAllPagesOf(doc, source.id, source.parser->GetPageCount());
    std::vector<int32_t>& waiting = source.form.hiddenFields;
    // With only some pages here, a field comes if the scripts name it in full. Those that come
    // leave the waiting list, so the passes below end as soon as one brings nothing new.
    const auto comes = [&](int32_t field) {
        if (!isWhole && !IsNamedByScripts(source, FullNameInFile(source, field))) return false;
        ImportField(doc, source, field);
        return true;
    };
    while (std::erase_if(waiting, comes)) continue;  // each may have a script that uses others
}

// Appends the file's calculation order to that of the document. Fields that were not imported are
// left out, and a repeated one counts at its first place.
void ImportCalculationOrder(TTavroPdfDoc& doc, OpenedSource& source) {
    const IPtr<IPdfArray> order = source.Objects().ResolveKeyArray(AcroForm(source), "CO");
    std::vector<int32_t> handles;
    std::unordered_set<int32_t> listed;
    for (uint32_t i = 0; order && i < order->Size(); ++i) {
        const auto field = source.form.handles.find(RefObjNum(order->Get(i)));
        const int32_t handle = field == source.form.handles.end() ? 0 : field->second;
        if (handle && listed.insert(handle).second) handles.push_back(handle);
    }
    std::vector<int32_t>& all = doc.forms->CalculationOrder;
    // Taking the handles out before they are appended lets this run again after more pages without
    // doubling any. With {3, 8, 5} here and {8, 9} from the file, the result is {3, 5, 8, 9}.
    std::erase_if(all, [&](int32_t handle) { return listed.count(handle) != 0; });
    all.insert(all.end(), handles.begin(), handles.end());
}

// Gathers the object numbers of all annotations that the pages list. Those written directly into a
// list add just 0, which no widget in the form's list has.
std::unordered_set<int32_t> AnnotationsOfAllPages(const ObjectSource& file) {
    std::unordered_set<int32_t> numbers;
    for (int32_t page = 0; page < file.File()->GetPageCount(); ++page) {
        const IPtr<IPdfArray> annots = file.ResolveKeyArray(file.File()->GetPageDict(page), "Annots");
        for (uint32_t i = 0; annots && i < annots->Size(); ++i) numbers.insert(RefObjNum(annots->Get(i)));
    }
    return numbers;
}

}  // namespace

bool IsSignedElsewhere(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget) {
    if (doc.import->primary.get() == &source) return false;
    // Needed before the climb, as ParentOf uses the parents noted there.
    ReadFieldTree(doc, source);
    const ObjectSource file = source.Objects();
    IPtr<IPdfDict> field = widget;
    for (size_t depth = 0; field && depth < kMaxFieldDepth; ++depth) {
        if (HoldsSignature(file, field)) return true;
        sourceObjNum = ParentOf(source, sourceObjNum, field);
        // A parent written directly into the field has no number, so the climb goes on with the
        // dictionary itself.
        field = sourceObjNum ? AsDict(source.parser->GetObject(sourceObjNum)) : AsDict(field->Get("Parent"));
    }
    return false;
}

// The tree must be read first, or a widget that leaves out its parent would seem to have none. For
// a widget without a numbered parent, ImportField gets 0 and does nothing.
void ImportFieldsAbove(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget) {
    ReadFieldTree(doc, source);
    ImportFormFonts(doc, source);
    ImportField(doc, source, ParentOf(source, sourceObjNum, widget));
}

void ImportWidget(TTavroPdfDoc& doc, OpenedSource& source, int32_t sourceObjNum, const IPtr<IPdfDict>& widget,
                  AnnotRecord& record) {
    const int32_t parent = ParentOf(source, sourceObjNum, widget);
    // Asked of the source's widget, because the copy gets and loses entries below.
    const bool isOwnField = IsOwnField(source, widget, AsDict(source.parser->GetObject(parent)));
    if (!parent) MergeDirectParents(record.dict);
    AdaptToDocument(doc, source, record.dict);
    if (!parent) {
        PlaceAtTop(doc, source, sourceObjNum, record.dict, {false, record.handle});
    } else if (!widget->Has("Parent")) {
        // The file left out the way up, so the copy gets it here. If it also kept the repeated
        // name, it would become a field "Total.Total" below "Total".
        record.dict->Set("Parent", NewPdfRef(static_cast<int32_t>(source.ReserveObject(doc, parent)), 0));
        if (!isOwnField) {
            record.dict->Remove("T");
            record.dict->Remove("V");  // the field's own value counts
        }
    }
    FormFieldEntry entry;
    entry.FieldDict = record.dict;
    entry.HasWidget = true;
    entry.IsKid = parent && !isOwnField;
    entry.WidgetAnnotHandle = record.handle;
    const int32_t handle = Register(doc, source, sourceObjNum,
                                    parent ? source.form.handles[parent] : source.form.aboveHandle, std::move(entry));
    // Lets the next FinishFields run, since this widget's scripts may use hidden fields and its
    // handle may belong in the calculation order.
    source.form.isUnfinished = true;
    // The document's own fields must not be drawn anew because those of an inserted file have to be.
    const bool isOwn = doc.import->primary.get() == &source;
    // Handle 0 means that no field was entered, so there would be nothing to find.
    if (handle && !isOwn && GetBoolOr(source.Objects().ResolveKey(AcroForm(source), "NeedAppearances"), false)) {
        SupplyAppearance(doc, *doc.forms->Fields.Find(handle));
    }
}

void AdaptLink(TTavroPdfDoc& doc, OpenedSource& source, const IPtr<IPdfDict>& annotation) {
    if (doc.import->primary.get() == &source || !ActsOnFields(ObjectSource(&doc.objects), annotation)) return;
    // A page may have such a link but no widget, so the tree may not have been read yet.
    ReadFieldTree(doc, source);
    AdaptFieldActions(doc, source, annotation);
    SetForm(doc, source, annotation);
}

// Does nothing unless fields have come since the last call, so it may be called after every
// import.
void FinishFields(TTavroPdfDoc& doc, OpenedSource& source) {
    if (!source.form.isUnfinished) return;
    source.form.isUnfinished = false;
    // Comes before the order, which finds only fields that have a handle by then.
    ImportHiddenFields(doc, source);
    ImportCalculationOrder(doc, source);
}

void ImportFieldsWithoutPage(TTavroPdfDoc& doc, OpenedSource& source) {
    ReadFieldTree(doc, source);
    std::vector<int32_t> missing = source.form.widgets;
    std::erase_if(missing, [&](int32_t widget) { return source.form.handles.count(widget) != 0; });
    if (!missing.empty()) {
        // The pages are searched only when widgets are missing. A missing widget that some page
        // does list is left alone: it comes with that page through ImportWidget.
        const std::unordered_set<int32_t> shown = AnnotationsOfAllPages(source.Objects());
        for (const int32_t widget : missing) {
            if (!shown.count(widget)) ImportField(doc, source, widget);
        }
    }
    // Set by hand, because a form without widgets has had no ImportWidget call to do it.
    source.form.isUnfinished = true;
    FinishFields(doc, source);
}

}  // namespace tavro
