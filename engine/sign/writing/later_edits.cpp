#include "engine/sign/writing/later_edits.h"

#include <algorithm>
#include <set>
#include <unordered_map>

#include "engine/annots/fields/field_history.h"
#include "engine/annots/fields/field_values.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/cos/doc_importer.h"
#include "engine/cos/serialize.h"
#include "engine/document/annotations.h"
#include "engine/document/fields.h"
#include "engine/document/objects.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/records/output_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/generate/font_objects.h"
#include "engine/sign/writing/signature_widget.h"

namespace tavro {
namespace {

std::string_view DataOf(const IPtr<IPdfStreamObj>& stream) {
    return {reinterpret_cast<const char*>(stream->Data()), stream->DataSize()};
}

// Copies objects of the document's table into the update, each once.
class TableCopier {
  public:
    TableCopier(const TTavroPdfDoc& doc, IncrementalUpdate& update) : doc_(doc), update_(update) {
        SubsetFonts(doc, fonts_);
    }

    // What came out of the update's own file is there already.
    void KnowObjectsOf(const ImportSource& file) {
        for (int32_t number = 1; number < file.parser->ObjectNumberLimit(); ++number) {
            const auto copy = static_cast<int32_t>(file.importer->MappedObjectNumber(static_cast<uint32_t>(number)));
            if (copy && !fonts_.contains(copy)) numbers_.try_emplace(copy, number);
        }
    }
    int32_t NumberInFile(int32_t object) const {  // 0 when it has none yet
        const auto known = numbers_.find(object);
        return known == numbers_.end() ? 0 : known->second;
    }

    int32_t NumberOf(int32_t object) {
        const auto [known, isNew] = numbers_.try_emplace(object);
        if (!isNew) return known->second;
        const int32_t number = known->second = update_.Add(NewPdfNull());
        const auto subset = fonts_.find(object);
        update_.Replace(
            number, Copy(subset != fonts_.end() ? subset->second : doc_.objects.Get(static_cast<uint32_t>(object))));
        return number;
    }

    // In a file, a stream has to be an indirect object.
    IPtr<IPdfObj> Member(const IPtr<IPdfObj>& value) {
        return AsStream(value) ? update_.ReferenceTo(update_.Add(Copy(value))) : Copy(value);
    }

  private:
    IPtr<IPdfObj> Copy(const IPtr<IPdfObj>& value) {
        if (!value) return NewPdfNull();
        if (RefObjNum(value)) return update_.ReferenceTo(NumberOf(RefObjNum(value)));
        if (const IPtr<IPdfArray> array = AsArray(value)) {
            const IPtr<IPdfArray> copy = NewPdfArray();
            for (uint32_t i = 0; i < array->Size(); ++i) copy->Append(Member(array->Get(i)));
            return copy;
        }
        const IPtr<IPdfDict> dict = AsDict(value);
        if (!dict) return value;
        const IPtr<IPdfStreamObj> stream = AsStream(value);
        const bool isPlain = stream && !stream->Has("Filter");
        const IPtr<IPdfDict> copy = isPlain  ? NewDataStream(DataOf(stream), doc_.output->compression)
                                    : stream ? IPtr<IPdfDict>(NewPdfStreamObj())
                                             : NewPdfDict();
        for (uint32_t i = 0; i < dict->Count(); ++i) {
            if (!stream || dict->KeyAt(i) != "Length") copy->Set(dict->KeyAt(i), Member(dict->ValueAt(i)));
        }
        if (stream && !isPlain) AsStream(copy)->SetSharedData(stream->SharedData(), stream->DataSize());
        return copy;
    }

    const TTavroPdfDoc& doc_;
    IncrementalUpdate& update_;
    ObjectChanges fonts_;
    std::unordered_map<int32_t, int32_t> numbers_;
};

bool IsNew(const AnnotRecord& annot) {
    return !annot.imported && annot.PageIndex() >= 0;
}

// The name of a signature field that was made in the document; such fields stand at the top of the form.
std::optional<std::u16string> NewSignatureName(const AnnotRecord& annot) {
    if (!IsNew(annot) || GetNameStr(annot.dict->Get("FT")) != "Sig") return std::nullopt;
    return PdfTextToWide(GetStringBytes(annot.dict->Get("T")));
}

bool IsNothing(const IPtr<IPdfObj>& value) {
    return !value || value->Type() == kPdfNull;
}

std::set<std::string> KeysOf(const IPtr<IPdfDict>& one, const IPtr<IPdfDict>& other) {
    std::set<std::string> keys;
    for (const IPtr<IPdfDict>& dict : {one, other}) {
        for (uint32_t i = 0; i < dict->Count(); ++i) keys.insert(dict->KeyAt(i));
    }
    return keys;
}

// Compares each annotation and field with the one in the file. So it does not matter who has changed them, and nothing
// is written of what was undone.
class EditWriter {
  public:
    EditWriter(const TTavroPdfDoc& doc, IncrementalUpdate& update)
        : doc_(doc), update_(update), opened_(*doc.import->primary), copier_(doc, update) {
        copier_.KnowObjectsOf(opened_);
        const ObjectSource file(&update.File());
        formAsks_ = GetBoolOr(
            file.ResolveKey(file.ResolveKeyDict(file.File()->GetCatalog(), "AcroForm"), "NeedAppearances"), false);
    }

    LaterEdits Write() {
        for (const AnnotRecord& annot : *doc_.annots) {
            if (annot.imported && AnnotType(doc_, annot) != kTypeWidget) WriteComment(annot);
        }
        for (const FormFieldEntry& entry : doc_.forms->Fields) WriteField(entry);
        if (edits_.changesForm) WriteFormSettings();
        for (const AnnotRecord& annot : *doc_.annots) {
            if (IsNew(annot)) AddAnnotation(annot);
        }
        return std::move(edits_);
    }

  private:
    // Whether a value of the document is a copy of one in the file, or both are missing.
    bool IsCopyOf(const IPtr<IPdfObj>& value, const IPtr<IPdfObj>& inFile) const {
        if (IsNothing(value) || IsNothing(inFile)) return IsNothing(value) && IsNothing(inFile);
        if (const int32_t number = RefObjNum(inFile)) {
            return RefObjNum(value) ==
                   static_cast<int32_t>(opened_.importer->MappedObjectNumber(static_cast<uint32_t>(number)));
        }
        if (value->Type() != inFile->Type()) return false;
        if (const IPtr<IPdfArray> array = AsArray(value), other = AsArray(inFile); array) {
            bool isSame = array->Size() == other->Size();
            for (uint32_t i = 0; isSame && i < array->Size(); ++i) isSame = IsCopyOf(array->Get(i), other->Get(i));
            return isSame;
        }
        if (const IPtr<IPdfDict> dict = AsDict(value), other = AsDict(inFile); dict) {
            return std::ranges::all_of(KeysOf(dict, other), [&](const std::string& key) {
                return IsCopyOf(dict->Get(key.c_str()), other->Get(key.c_str()));
            });
        }
        return SerializedText(value) == SerializedText(inFile);
    }

    std::vector<std::string> ChangedKeys(const IPtr<IPdfDict>& now, const IPtr<IPdfDict>& inFile,
                                         bool (*mayChange)(std::string_view)) const {
        std::vector<std::string> changed;
        for (const std::string& key : KeysOf(now, inFile)) {
            if (mayChange(key) && !IsCopyOf(now->Get(key.c_str()), inFile->Get(key.c_str()))) changed.push_back(key);
        }
        return changed;
    }

    // The keys of what has changed, which the update now holds.
    std::vector<std::string> WriteChanges(int32_t object, const IPtr<IPdfDict>& now, const TTavroPdfPage* page,
                                          bool (*mayChange)(std::string_view)) {
        const int32_t number = copier_.NumberInFile(object);
        if (!number) {
            if (page && !StandsInList(now, *page, mayChange))
                throw StreamError("An annotation that is no object of its own was changed");
            return {};
        }
        const IPtr<IPdfDict> dict = update_.CopyOf(number);
        const std::vector<std::string> changed = ChangedKeys(now, dict, mayChange);
        // Importing gives a widget that does not name its field the value of that.
        const bool isOrphan = now->Has("Parent") && !dict->Has("Parent");
        if (changed.empty() || (isOrphan && changed == std::vector<std::string>{"V"})) return {};
        for (const std::string& key : changed) {
            const IPtr<IPdfObj> value = now->Get(key.c_str());
            IsNothing(value) ? dict->Remove(key) : dict->Set(key, copier_.Member(value));
        }
        update_.Replace(number, dict);
        return changed;
    }

    // Whether the page's list has the annotation in it as it is now, and not as a reference.
    bool StandsInList(const IPtr<IPdfDict>& now, const TTavroPdfPage& page, bool (*mayChange)(std::string_view)) const {
        const ObjectSource file = opened_.Objects();
        const IPtr<IPdfArray> list = file.ResolveKeyArray(file.File()->GetPageDict(page.sourcePage.index), "Annots");
        for (uint32_t i = 0; list && i < list->Size(); ++i) {
            const IPtr<IPdfDict> direct = AsDict(list->Get(i));
            if (direct && ChangedKeys(now, direct, mayChange).empty()) return true;
        }
        return false;
    }

    void WriteComment(const AnnotRecord& annot) {
        // Importing writes destinations in another way, and nobody edits them.
        const auto mayChange = [](std::string_view key) { return key != "A" && key != "AA" && key != "Dest"; };
        if (annot.deleted) {
            RemoveFromPage(update_, copier_.NumberInFile(annot.object), annot.page->Index());
        } else if (WriteChanges(annot.object, annot.dict, annot.page, mayChange).empty()) {
            return;
        }
        NoteComment(annot);
    }

    void NoteComment(const AnnotRecord& annot) {
        // Its scale is also an entry of the page.
        if (annot.dict->Has("Measure")) throw StreamError("A measurement was added or changed");
        edits_.changesComments = true;
    }

    void WriteField(const FormFieldEntry& entry) {
        const AnnotRecord* widget = entry.HasWidget ? doc_.annots->Find(entry.WidgetAnnotHandle) : nullptr;
        if (widget && !widget->imported) return;
        if (entry.DeletedWith || (widget && widget->deleted)) throw StreamError("A field was deleted");
        const IPtr<IPdfDict> now = CopyOfDict(entry.FieldDict);
        if (widget) HideTypedPassword(doc_, *widget, now);
        const int32_t object = widget ? widget->object : entry.SourceObjectNumber;
        const IPtr<IPdfDict> inFile = AsDict(update_.Resolve(update_.ReferenceTo(copier_.NumberInFile(object))));
        const bool hadLook = inFile && !LacksAppearance({ObjectSource(&update_.File()), inFile}, formAsks_, nullptr);
        const std::vector<std::string> changed =
            WriteChanges(object, now, widget ? widget->page : nullptr, ChangesWithValue);
        edits_.changesForm |= !changed.empty();
        // Whoever locks a field leaves it to others to draw what it shows.
        const auto saysMore = [&](const std::string& key) { return hadLook || (key != "AP" && key != "AS"); };
        if (std::ranges::any_of(changed, saysMore)) edits_.filledFields.push_back(FullFieldName(doc_, entry));
    }

    // Other readers would go on showing the old values of /XFA, and with /NeedAppearances make their own of ours.
    void WriteFormSettings() {
        EditForm(update_, [&](const IPtr<IPdfDict>& form) {
            if (doc_.forms->valuesChanged) form->Remove("XFA");
            if (!doc_.forms->defaults.needAppearances) form->Remove("NeedAppearances");
        });
    }

    void AddAnnotation(const AnnotRecord& annot) {
        const int32_t number = copier_.NumberOf(annot.object);
        AddToPage(update_, number, annot.PageIndex());
        if (annot.dict->Has("FT")) AddToForm(update_, number);
        const std::optional<std::u16string> name = NewSignatureName(annot);
        if (name) edits_.newSignatureFields.push_back({*name, number, nullptr});
        if (!name) NoteComment(annot);
    }

    const TTavroPdfDoc& doc_;
    IncrementalUpdate& update_;
    const ImportSource& opened_;
    TableCopier copier_;
    bool formAsks_ = false;  // for appearances
    LaterEdits edits_;
};

}  // namespace

LaterEdits AddLaterEdits(const TTavroPdfDoc& doc, IncrementalUpdate& update) {
    return EditWriter(doc, update).Write();
}

int32_t CopyObject(const TTavroPdfDoc& doc, int32_t object, IncrementalUpdate& update) {
    return TableCopier(doc, update).NumberOf(object);
}

std::optional<std::u16string> FirstNewSignatureField(const TTavroPdfDoc& doc) {
    for (const AnnotRecord& annot : *doc.annots) {
        if (std::optional<std::u16string> name = NewSignatureName(annot)) return name;
    }
    return std::nullopt;
}

bool HasOwnLook(const TTavroPdfDoc& doc, const std::u16string& name) {
    return std::ranges::any_of(*doc.annots, [&](const AnnotRecord& annot) {
        if (NewSignatureName(annot) != name) return false;
        const IPtr<IPdfDict> appearances = ObjectSource(&doc.objects).ResolveKeyDict(annot.dict, "AP");
        return appearances &&
               std::ranges::count(doc.resources->templates, RefObjNum(appearances->Get("N")), &TemplateRecord::object);
    });
}

}  // namespace tavro
