#include "engine/sign/writing/later_edits.h"

#include <algorithm>
#include <map>
#include <set>
#include <unordered_map>

#include "engine/annots/fields/field_history.h"
#include "engine/annots/fields/field_values.h"
#include "engine/annots/fields/widget_appearance.h"
#include "engine/cos/doc_importer.h"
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
#include "engine/sign/writing/pdfa_mark.h"
#include "engine/sign/writing/signature_widget.h"
#include "engine/sign/writing/source_comparison.h"

namespace tavro {
namespace {

// Copies objects of the document's table into the update, each once.
class TableCopier {
  public:
    TableCopier(const TTavroPdfDoc& doc, IncrementalUpdate& update) : doc_(doc), update_(update), mark_(update.File()) {
        SubsetFonts(doc, fonts_);
    }

    // Learns which objects came out of the update's own file: they are there already.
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

    // The file stays PDF/A where all that was copied may be there.
    void KeepPdfATrue() const { mark_.DropIfUntrue(update_); }

  private:
    // What holds no reference and no stream is the same in every file, and is shared.
    IPtr<IPdfObj> Copy(const IPtr<IPdfObj>& value) {
        if (!value) return NewPdfNull();
        if (RefObjNum(value)) return update_.ReferenceTo(NumberOf(RefObjNum(value)));
        if (const IPtr<IPdfArray> array = AsArray(value)) return CopyOfArray(array);
        if (const IPtr<IPdfStreamObj> stream = AsStream(value)) return CopyOfStream(stream);
        const IPtr<IPdfDict> dict = AsDict(value);
        const IPtr<IPdfDict> embedded = dict && mark_.IsThere() ? Embedded(dict) : nullptr;
        return embedded ? embedded : dict ? CopyOfEntries(dict) : value;
    }

    // Null for what is no font, or has its program.
    IPtr<IPdfDict> Embedded(const IPtr<IPdfDict>& font) {
        const ObjectSource table(&doc_.objects);
        if (!IsPlainStandardFont(table, font)) return nullptr;
        const auto [known, isNew] = standardFonts_.try_emplace(table.NameKey(font, "BaseFont"));
        const auto add = [&](const IPtr<IPdfObj>& object) { return update_.ReferenceTo(update_.Add(object)); };
        if (isNew) known->second = TrueTypeSubstitute(known->first, doc_.output->compression, add);
        return known->second;
    }

    IPtr<IPdfObj> CopyOfStream(const IPtr<IPdfStreamObj>& stream) {
        mark_.Judge(stream);
        const bool isPlain = !stream->Has("Filter");
        const IPtr<IPdfStreamObj> copy =
            isPlain ? NewDataStream(StreamBytes(stream).View(), doc_.output->compression) : NewPdfStreamObj();
        for (uint32_t i = 0; i < stream->Count(); ++i) {
            if (stream->KeyAt(i) != "Length") copy->Set(stream->KeyAt(i), Member(stream->ValueAt(i)));
        }
        if (!isPlain) copy->ShareDataOf(*stream);
        return copy;
    }

    IPtr<IPdfDict> CopyOfEntries(const IPtr<IPdfDict>& dict) {
        mark_.Judge(dict);
        IPtr<IPdfDict> copy;  // from the first entry that changes
        for (uint32_t i = 0; i < dict->Count(); ++i) {
            const IPtr<IPdfObj> before = dict->ValueAt(i), value = Member(before);
            if (value == before) continue;
            if (!copy) copy = CopyOfDict(dict);
            copy->Set(dict->KeyAt(i), value);
        }
        return copy ? copy : dict;
    }

    IPtr<IPdfArray> CopyOfArray(const IPtr<IPdfArray>& array) {
        IPtr<IPdfArray> copy;  // from the first element that changes
        for (uint32_t i = 0; i < array->Size(); ++i) {
            const IPtr<IPdfObj> before = array->Get(i), element = Member(before);
            if (!copy && element == before) continue;
            if (!copy) copy = NewPdfArray();
            while (copy->Size() < i) copy->Append(array->Get(static_cast<uint32_t>(copy->Size())));
            copy->Append(element);
        }
        return copy ? copy : array;
    }

    const TTavroPdfDoc& doc_;
    IncrementalUpdate& update_;
    PdfAMark mark_;
    std::map<std::string, IPtr<IPdfDict>> standardFonts_;  // that were embedded
    ObjectChanges fonts_;
    std::unordered_map<int32_t, int32_t> numbers_;
};

bool IsNew(const AnnotRecord& annot) {
    return !annot.imported && annot.PageIndex() >= 0;
}

// A deleted page, such as one whose insertion was taken back, keeps its annotations.
bool IsOfFile(const AnnotRecord& annot) {
    return annot.imported && annot.page->Index() >= 0;
}

// The name of a signature field that was made in the document; such fields stand at the top of the form.
std::optional<std::u16string> NewSignatureName(const AnnotRecord& annot) {
    if (!IsNew(annot) || GetNameStr(annot.dict->Get("FT")) != "Sig") return std::nullopt;
    return PdfTextToWide(GetStringBytes(annot.dict->Get("T")));
}

// What an update can hold of a field. A signature lets nobody offer something else to choose from, only choose it.
bool MayFieldChange(std::string_view key) {
    return (ChangesWithValue(key) && key != "Opt") || key == "BS" || key == "MK";
}

// Importing writes destinations in another way, and nobody edits them.
bool MayCommentChange(std::string_view key) {
    return key != "A" && key != "AA" && key != "Dest";
}

// Compares each annotation and field with the one in the file. So it does not matter who has changed them, and nothing
// is written of what was undone.
class EditWriter {
  public:
    EditWriter(const TTavroPdfDoc& doc, IncrementalUpdate& update)
        : doc_(doc),
          update_(update),
          opened_(*doc.import->primary),
          copier_(doc, update),
          values_(opened_),
          pageObjects_(update.File().GetPageObjNums()) {
        copier_.KnowObjectsOf(opened_);
        const ObjectSource file(&update.File());
        formAsks_ = GetBoolOr(
            file.ResolveKey(file.ResolveKeyDict(file.File()->GetCatalog(), "AcroForm"), "NeedAppearances"), false);
    }

    LaterEdits Write() {
        FindUnnumbered();
        for (const AnnotRecord& annot : *doc_.annots) {
            if (IsOfFile(annot) && AnnotType(doc_, annot) != kTypeWidget) WriteComment(annot);
        }
        for (const FormFieldEntry& entry : doc_.forms->Fields) WriteField(entry);
        if (edits_.changesForm) WriteFormSettings();
        for (const AnnotRecord& annot : *doc_.annots) {
            if (IsNew(annot)) AddAnnotation(annot);
        }
        WriteUnnumbered();
        for (const auto& [page, changes] : lists_) ChangeList(update_, ObjectOfPage(page), changes);
        for (const int32_t number : gone_) update_.Forget(number);
        if (edits_.changesForm || edits_.changesComments) DropUsageRights(update_);
        copier_.KeepPdfATrue();
        return std::move(edits_);
    }

  private:
    // Annotations that have no number of their own in the file: they are written in the list of their page, or belong
    // to several pages.
    struct Unnumbered {
        const AnnotRecord& annot;
        int32_t sharedNumber;  // 0 for one in the list
        IPtr<IPdfDict> inFile;
    };

    void FindUnnumbered() {
        const ObjectSource file = opened_.Objects();
        for (const AnnotRecord& annot : *doc_.annots) {
            if (!IsOfFile(annot) || copier_.NumberInFile(annot.object)) continue;
            const IPtr<IPdfDict> page = file.File()->GetPageDict(annot.page->sourcePage.index);
            const IPtr<IPdfArray> list = file.ResolveKeyArray(page, "Annots");
            const IPtr<IPdfObj> entry = list ? list->Get(annot.listedAt) : nullptr;
            const IPtr<IPdfDict> inFile = file.ResolveDict(entry);
            if (!inFile) throw StreamError("An annotation is not where it was");
            unnumbered_.push_back({annot, RefObjNum(entry), inFile});
            if (RefObjNum(entry)) values_.KnowCopy(annot.object, RefObjNum(entry));
        }
    }

    // Makes an object of each such annotation that has changed, or to which something written refers. Those that a page
    // shares with others refer to each other, so that it parts with all of them at once.
    void WriteUnnumbered() {
        for (const auto& [annot, sharedNumber, inFile] : unnumbered_) {
            const bool isWidget = AnnotType(doc_, annot) == kTypeWidget;
            const bool isChanged =
                annot.deleted || !ChangedKeys(annot.dict, inFile, isWidget ? MayFieldChange : MayCommentChange).empty();
            if (!isChanged) continue;
            if (isWidget) throw StreamError("A field that is no object of its own was changed");
            NoteChange(annot, sharedNumber);
            if (annot.deleted) {
                lists_[annot.page->Index()].replaced[annot.listedAt] = 0;
            } else {
                copier_.NumberOf(annot.object);
            }
        }
        std::set<const TTavroPdfPage*> parting;
        for (const auto& [annot, sharedNumber, inFile] : unnumbered_) {
            if (sharedNumber && (copier_.NumberInFile(annot.object) || changed_.contains(sharedNumber)))
                parting.insert(annot.page);
            gone_.erase(sharedNumber);
        }
        for (const auto& [annot, sharedNumber, inFile] : unnumbered_) {
            if (annot.deleted) continue;
            if (sharedNumber && parting.contains(annot.page)) copier_.NumberOf(annot.object);
            if (const int32_t number = copier_.NumberInFile(annot.object))
                lists_[annot.page->Index()].replaced[annot.listedAt] = number;
        }
    }

    std::vector<std::string> ChangedKeys(const IPtr<IPdfDict>& now, const IPtr<IPdfDict>& inFile,
                                         bool (*mayChange)(std::string_view)) const {
        std::vector<std::string> changed = values_.ChangedKeys(now, inFile, mayChange);
        // Importing gives a widget that does not name its field the value of that.
        const bool isOrphan = now->Has("Parent") && !inFile->Has("Parent");
        if (isOrphan && changed == std::vector<std::string>{"V"}) changed.clear();
        return changed;
    }

    // The keys of what has changed, which the update now holds.
    std::vector<std::string> WriteChanges(int32_t object, const IPtr<IPdfDict>& now,
                                          bool (*mayChange)(std::string_view)) {
        const int32_t number = copier_.NumberInFile(object);
        if (!number) return {};
        const IPtr<IPdfDict> inFile = AsDict(update_.Resolve(update_.ReferenceTo(number)));
        if (!inFile) throw StreamError("An annotation is not where it was");
        const std::vector<std::string> changed = ChangedKeys(now, inFile, mayChange);
        if (changed.empty()) return {};
        const IPtr<IPdfDict> dict = CopyOfDict(inFile);
        PutLooksInPlace(ObjectSource(&update_.File()), dict);
        for (const std::string& key : changed) {
            const IPtr<IPdfObj> value = now->Get(key);
            IsNothing(value) ? dict->Remove(key) : dict->Set(key, copier_.Member(value));
        }
        update_.Replace(number, dict);
        changed_.insert(number);
        return changed;
    }

    void WriteComment(const AnnotRecord& annot) {
        const int32_t number = copier_.NumberInFile(annot.object);
        if (!number) return;
        if (annot.deleted) {
            lists_[annot.page->Index()].replaced[annot.listedAt] = 0;
            gone_.insert(number);
        } else if (WriteChanges(annot.object, annot.dict, MayCommentChange).empty()) {
            return;
        }
        NoteChange(annot, number);
    }

    // The number is 0 for a comment in the list of its page.
    void NoteChange(const AnnotRecord& annot, int32_t number) {
        NoteComment(annot);
        // The window of a note is no part of what it says.
        if (ObjectSource(&doc_.objects).NameKey(annot.dict, "Subtype") == "Popup") return;
        edits_.changedComments.push_back(number ? number : ObjectOfPage(annot.page->Index()));
    }

    int32_t ObjectOfPage(int32_t index) const { return pageObjects_.at(static_cast<size_t>(index)); }

    void NoteComment(const AnnotRecord& annot) {
        // Its scale is also an entry of the page.
        if (annot.dict->Has("Measure")) throw StreamError("A measurement was added or changed");
        edits_.changesComments = true;
    }

    void WriteField(const FormFieldEntry& entry) {
        const AnnotRecord* widget = entry.HasWidget ? doc_.annots->Find(entry.WidgetAnnotHandle) : nullptr;
        if (widget && !IsOfFile(*widget)) return;
        if (entry.DeletedWith || (widget && widget->deleted)) throw StreamError("A field was deleted");
        const IPtr<IPdfDict> now = CopyOfDict(entry.FieldDict);
        if (widget) HideTypedPassword(doc_, *widget, now);
        const int32_t object = widget ? widget->object : entry.SourceObjectNumber;
        const IPtr<IPdfDict> inFile = AsDict(update_.Resolve(update_.ReferenceTo(copier_.NumberInFile(object))));
        const bool hadLook = inFile && !LacksAppearance({ObjectSource(&update_.File()), inFile}, formAsks_, nullptr);
        const std::vector<std::string> changed = WriteChanges(object, now, MayFieldChange);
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
        if (formAsks_ && !doc_.forms->defaults.needAppearances) PlaceAllLooks();
    }

    // Without /NeedAppearances, what was ticked before is seen only where it is found.
    void PlaceAllLooks() {
        for (const FormFieldEntry& entry : doc_.forms->Fields) {
            const AnnotRecord* widget = entry.HasWidget ? doc_.annots->Find(entry.WidgetAnnotHandle) : nullptr;
            const int32_t number = widget && IsOfFile(*widget) ? copier_.NumberInFile(widget->object) : 0;
            const IPtr<IPdfDict> dict =
                CopyOfDict(number ? AsDict(update_.Resolve(update_.ReferenceTo(number))) : nullptr);
            if (PutLooksInPlace(ObjectSource(&update_.File()), dict)) update_.Replace(number, dict);
        }
    }

    void AddAnnotation(const AnnotRecord& annot) {
        const int32_t number = copier_.NumberOf(annot.object);
        lists_[annot.PageIndex()].added.push_back(number);
        if (annot.dict->Has("FT")) AddToForm(update_, number);
        const std::optional<std::u16string> name = NewSignatureName(annot);
        if (name) edits_.newSignatureFields.push_back({*name, number, nullptr});
        if (!name) NoteComment(annot);
    }

    const TTavroPdfDoc& doc_;
    IncrementalUpdate& update_;
    const ImportSource& opened_;
    TableCopier copier_;
    ValueComparison values_;
    const std::vector<int32_t> pageObjects_;
    bool formAsks_ = false;  // for appearances
    std::vector<Unnumbered> unnumbered_;
    std::set<int32_t> changed_, gone_;      // objects of the file
    std::map<int32_t, ListChanges> lists_;  // by page, from 0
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
