/*
 * Carries annotations that the open document has and its file lacks over into an incremental
 * update. A copier starts at the annotation's object, follows the references in it and gives what
 * it finds new numbers in the update. The copy then goes into its page's list and, when it has a
 * field type, into the form.
 */
#include "engine/sign/writing/new_annotations.h"

#include <algorithm>
#include <unordered_map>

#include "engine/document/objects.h"
#include "engine/document/records/annotation_records.h"
#include "engine/document/records/resource_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/generate/font_objects.h"
#include "engine/sign/writing/signature_widget.h"

namespace tavro {
namespace {

// Copies objects of the document's table into the update, each once.
class TableCopier {
  public:
    // The font replacements are worked out here, once, so the document has to be finished by now.
    // Both references are kept and have to outlive the copier.
    TableCopier(const TTavroPdfDoc& doc, IncrementalUpdate& update) : doc_(doc), update_(update) {
        SubsetFonts(doc, fonts_);
    }

    // The number is taken with a null in its place, and noted, before the contents are copied. So
    // a loop of references finds the number and ends, instead of recursing for good. `known` must
    // not be used after Copy, whose insertions may rehash the map.
    int32_t NumberOf(int32_t object) {
        const auto [known, isNew] = numbers_.try_emplace(object);
        if (!isNew) return known->second;
        const int32_t number = known->second = update_.Add(NewPdfNull());
        const auto subset = fonts_.find(object);
        update_.Replace(
            number, Copy(subset != fonts_.end() ? subset->second : doc_.objects.Get(static_cast<uint32_t>(object))));
        return number;
    }

  private:
    // Simple direct values come back as they are, shared with the document. Containers are
    // rebuilt, since the references in them need the update's numbers.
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
        const IPtr<IPdfDict> copy = stream ? IPtr<IPdfDict>(NewPdfStreamObj()) : NewPdfDict();
        for (uint32_t i = 0; i < dict->Count(); ++i) {
            if (!stream || dict->KeyAt(i) != "Length") copy->Set(dict->KeyAt(i), Member(dict->ValueAt(i)));
        }
        if (stream) AsStream(copy)->SetSharedData(stream->SharedData(), stream->DataSize());
        return copy;
    }

    // In a file, a stream has to be an indirect object.
    IPtr<IPdfObj> Member(const IPtr<IPdfObj>& value) {
        return AsStream(value) ? update_.ReferenceTo(update_.Add(Copy(value))) : Copy(value);
    }

    const TTavroPdfDoc& doc_;
    IncrementalUpdate& update_;
    ObjectChanges fonts_;
    std::unordered_map<int32_t, int32_t> numbers_;
};

// Imported annotations are in the file already, and one with a negative index has no page to be
// listed on.
bool IsNew(const AnnotRecord& annot) {
    return !annot.imported && annot.PageIndex() >= 0;
}

// The name of a signature field that was made in the document; such fields stand at the top of the form.
std::optional<std::u16string> NewSignatureName(const AnnotRecord& annot) {
    if (!IsNew(annot) || GetNameStr(annot.dict->Get("FT")) != "Sig") return std::nullopt;
    return PdfTextToWide(GetStringBytes(annot.dict->Get("T")));
}

}  // namespace

std::vector<SignatureField> AddNewAnnotations(TTavroPdfDoc& doc, IncrementalUpdate& update) {
    std::vector<SignatureField> fields;
    TableCopier copier(doc, update);
    for (const AnnotRecord& annot : *doc.annots) {
        if (!IsNew(annot)) continue;
        const int32_t number = copier.NumberOf(annot.object);
        AddToPage(update, number, annot.PageIndex());
        if (annot.dict->Has("FT")) AddToForm(update, number);
        if (const std::optional<std::u16string> name = NewSignatureName(annot))
            fields.push_back({*name, number, nullptr});
    }
    return fields;
}

// Each call has a copier of its own, so an object that two calls both reach is written twice.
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
        // The look is the maker's own when /N refers to the object of one of the document's
        // templates; the numbers are compared, not the contents.
        return appearances &&
               std::ranges::count(doc.resources->templates, RefObjNum(appearances->Get("N")), &TemplateRecord::object);
    });
}

}  // namespace tavro
