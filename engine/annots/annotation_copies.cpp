/*
 * Takes an annotation, its dependents and the objects they refer to out of a document, and puts
 * them into the same or another one. CopyAnnot gathers them in a list where a reference is a place
 * in that list, so the copy is free of the old object numbers. PasteAnnot gives each place a new
 * object number, stores the objects, then turns, moves and registers the annotations. Both rewrite
 * references through Renumbered, each with a mapping of its own. Pasting only reads the copy.
 */
#include "engine/annots/annotation_copies.h"

#include <unordered_map>

#include "engine/annots/annotation_creation.h"
#include "engine/annots/annotation_entries.h"
#include "engine/annots/annotation_names.h"
#include "engine/annots/appearance/kept_appearance.h"
#include "engine/annots/free_text_entries.h"
#include "engine/content/operators/optional_content.h"
#include "engine/document/annotations.h"
#include "engine/document/new_objects.h"
#include "engine/document/objects.h"
#include "engine/document/values/pdf_date.h"
#include "engine/document/values/values.h"

namespace tavro {

struct CopiedAnnot {
    std::vector<IPtr<IPdfObj>> objects;  // references count them from 1; the annotations come first
    std::vector<bool> needsAppearance;   // for each of the annotations, as the next
    std::vector<IPtr<IPdfObj>> layers;   // which only their own document has; null for none
    int pageRotation = 0;
    int32_t handle = 0;  // these two tell that document
    IPtr<IPdfDict> original;
};

namespace {

// The value with other numbers in its references. An entry whose number becomes 0 is left out.
template <class NewNumber>
IPtr<IPdfObj> Renumbered(const IPtr<IPdfObj>& value, NewNumber& newNumber) {
    if (!value) return NewPdfNull();
    if (value->Type() == kPdfRef) {
        const int32_t number = newNumber(RefObjNum(value));
        return number ? NewPdfRef(number, 0) : NewPdfNull();
    }
    if (const IPtr<IPdfArray> array = AsArray(value)) {
        const IPtr<IPdfArray> copy = NewPdfArray();
        // An element whose number becomes 0 stays as a null, so that those after it keep their
        // index.
        for (uint32_t i = 0; i < array->Size(); ++i) copy->Append(Renumbered(array->Get(i), newNumber));
        return copy;
    }
    const IPtr<IPdfDict> dict = AsDict(value);
    // Numbers, strings, names and the like hold no references, so the value itself is shared.
    if (!dict) return value;
    const IPtr<IPdfStreamObj> stream = AsStream(value);
    const IPtr<IPdfDict> copy = stream ? IPtr<IPdfDict>(NewPdfStreamObj()) : NewPdfDict();
    for (uint32_t i = 0; i < dict->Count(); ++i) {
        const IPtr<IPdfObj> entry = Renumbered(dict->ValueAt(i), newNumber);
        if (entry->Type() != kPdfNull) copy->Set(dict->KeyAt(i), entry);
    }
    // The bytes hold no references to rewrite, so both streams can use the same data.
    if (stream) AsStream(copy)->ShareDataOf(*stream);
    return copy;
}

// Pages, fields and other annotations are not copied, also where an action or a script refers to them.
bool BelongsToDocument(const ObjectSource& table, const IPtr<IPdfObj>& object) {
    // A missing object counts as the document's, so that references to it drop out and take no
    // place in the list.
    if (!object || object->Type() == kPdfNull) return true;
    const IPtr<IPdfDict> dict = object->Type() == kPdfDict ? AsDict(object) : nullptr;
    const std::string type = table.NameKey(dict, "Type");
    return dict && (type == "Catalog" || type == "StructElem" || dict->Has("FT") || dict->Has("Kids") ||
                    (dict->Has("Subtype") && dict->Has("Rect")));
}

// An annotation that stood upright on its old page does so on the new one, whatever their /Rotate.
void TurnWithPage(const ObjectSource& table, const IPtr<IPdfDict>& dict, int degrees) {
    const std::string subtype = table.NameKey(dict, "Subtype");
    if (degrees == 0 || subtype == "Popup" || StaysUpright(table, dict)) return;
    const double angle = TextAngle(table, dict);
    const Matrix turn = Rotation(degrees);
    TransformAnnot(table, dict, turn);
    if (subtype == "FreeText" || subtype == "Stamp" || subtype == "Caret") {
        // Adding 360 keeps the sum from going negative: 0 turned by -90 gives 270, and 270 turned
        // by 90 gives 0.
        dict->Set("Rotate", NewPdfReal(std::fmod(angle + degrees + 360, 360)));
    }
    TurnAppearance(table, dict, turn);
}

}  // namespace

AnnotCopy CopyAnnot(TTavroPdfDoc& doc, AnnotRecord& annot) {
    const TAnnotType type = AnnotType(doc, annot);
    if (!annot.page || type == kTypeWidget || type == kTypePopup) return nullptr;
    const ObjectSource table(&doc.objects);
    auto copy = std::make_shared<CopiedAnnot>();
    copy->pageRotation = annot.page->Geometry().Rotate();
    copy->handle = annot.handle;
    copy->original = annot.dict;
    std::unordered_map<int32_t, int32_t> numbers;
    std::vector<IPtr<IPdfObj>>& objects = copy->objects;
    for (const AnnotRecord* member : WithDependents(doc, annot)) {
        // From a living annotation, deleted dependents stay behind. From a deleted one, those that
        // went in the same deletion come along.
        if (member->deleted && (!annot.deleted || member->deletedWith != annot.deletedWith)) continue;
        const IPtr<IPdfDict> dict = CopyOfDict(member->dict);
        copy->layers.push_back(dict->Get("OC"));
        // These tie the annotation to its old page, structure tree and layer. The layer has been
        // noted just before, for pasting may restore it.
        for (const char* key : {"P", "StructParent", "OC"}) dict->Remove(key);
        if (!dict->Has("NM") && IsMarkup(AnnotType(doc, *member)))
            dict->Set("NM", NewTextString(StandInNameOf(doc, *member)));
        // A generated appearance uses whole font programs, which only their own document can subset.
        copy->needsAppearance.push_back(!dict->Has("AP") || HasGeneratedAppearance(table, dict));
        if (copy->needsAppearance.back()) SayFillOfEnds(doc, dict);
        if (copy->needsAppearance.back()) dict->Remove("AP");
        objects.push_back(dict);
        // All the annotations get their places before any reference is rewritten. A reference from
        // one to another then finds the copy, where BelongsToDocument would have turned it away.
        numbers[member->object] = static_cast<int32_t>(objects.size());
    }
    auto newNumber = [&](int32_t number) {
        // Entering 0 first remembers a refusal too. With three objects in the list, the first
        // reference to object 57 puts it at place 4, and later ones find 4 again, so circles of
        // references come to an end.
        const auto [known, isNew] = numbers.try_emplace(number, 0);
        const IPtr<IPdfObj> object = doc.objects.Get(static_cast<uint32_t>(number));
        if (isNew && !BelongsToDocument(table, object)) {
            objects.push_back(object);
            known->second = static_cast<int32_t>(objects.size());
        }
        return known->second;
    };
    // The size is read anew on each turn, because rewriting one object may append those it refers
    // to. These are still the document's own until their turn comes, when a rewritten copy
    // replaces them.
    for (size_t i = 0; i < objects.size(); ++i) {
        const IPtr<IPdfObj> renumbered = Renumbered(IPtr<IPdfObj>(objects[i]), newNumber);  // the list grows meanwhile
        objects[i] = renumbered;
    }
    return copy;
}

int32_t PasteAnnot(TTavroPdfDoc& doc, const CopiedAnnot& copy, TTavroPdfPage& page, Point corner, bool isMoved) {
    // One test serves both coordinates, as an infinity or a NaN in either spoils the sum.
    if (!std::isfinite(corner.x + corner.y)) return 0;
    const ObjectSource table(&doc.objects);
    std::vector<int32_t> numbers;
    // Every number is reserved before anything is stored, since an object may refer to one further
    // down the list.
    for (size_t i = 0; i < copy.objects.size(); ++i) numbers.push_back(static_cast<int32_t>(AppendObjectSlot(doc)));
    // Places count from 1, and references with number 0 were already dropped by the copying, so
    // the index cannot fall below zero.
    auto newNumber = [&](int32_t number) { return numbers[static_cast<size_t>(number) - 1]; };
    for (size_t i = 0; i < numbers.size(); ++i) {
        doc.objects.Store(static_cast<uint32_t>(numbers[i]), Renumbered(copy.objects[i], newNumber));
    }

    const AnnotRecord* original = doc.annots->Find(copy.handle);
    // Another document may use the same handle, so the dictionary has to be the same one as well.
    // Only then does the noted layer mean anything here.
    const bool hasLayers = original && original->dict == copy.original;
    const int pageRotation = page.Geometry().Rotate();
    Matrix move;
    int32_t first = 0;
    for (size_t i = 0; i < copy.needsAppearance.size(); ++i) {
        const IPtr<IPdfDict> dict = AsDict(doc.objects.Get(static_cast<uint32_t>(numbers[i])));
        TurnWithPage(table, dict, pageRotation - copy.pageRotation);
        const Rect shown = ShownAnnotRect(table, dict, pageRotation);
        // Measured after the turn, and for the first annotation only. If it shows at (100, 200)
        // and the corner is (130, 180), all of them move by (30, -20) and keep their distances.
        if (i == 0) move = Matrix::Translate(corner.x - shown.x0, corner.y - shown.y0);
        TransformAnnot(table, dict, move);
        // A second copy must not share its name with the original, while a moved annotation is
        // still the same one.
        if (dict->Has("NM") && !isMoved) dict->Set("NM", NewAnnotName());
        if (i == 0 && isMoved) dict->Set("M", NewPdfLitStr(FormatPdfDateNow()));
        // Who pastes something wants to see it, also when its layer has been switched off since.
        const IPtr<IPdfObj>& layer = copy.layers[i];
        if (hasLayers && layer && DocumentLayers(doc).IsVisible(table, layer)) dict->Set("OC", layer);
        AnnotRecord& annot = AddAnnotation(doc, page, dict, numbers[i]);
        if (copy.needsAppearance[i]) RenewAppearance(doc, annot, RectFit::Grow);
        if (i == 0) first = annot.handle;
    }
    return first;
}

}  // namespace tavro
