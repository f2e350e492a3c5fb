/*
 * Finds out whether a document still matches its opened file in everything but annotations.
 * DiffersOnlyInAnnotations checks the page count first, then origin, frame and content page by
 * page, and last the bookmarks, layers, properties and metadata, and stops at the first
 * difference. Beneath it, ValueComparison compares PDF values and matches references through the
 * importer's mapping, because an object may have another number in the document than in the file.
 * CanTakeUpdate relies on the answer, so a change overlooked here could be missing from an update.
 */
#include "engine/sign/writing/source_comparison.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "engine/api/documents.h"
#include "engine/cos/doc_importer.h"
#include "engine/cos/serialize.h"
#include "engine/document/catalog.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/records/layer_records.h"
#include "engine/document/records/outline_records.h"
#include "engine/document/records/output_records.h"
#include "engine/document/values/pdf_text.h"
#include "engine/document/values/values.h"
#include "engine/import/page_import.h"

namespace tavro {
namespace {

// The page of the file comes from ReadPage, so record is compared with record and not with raw
// dictionary entries. Rotation is compared in its normalised form, not as it was stored.
bool HasSameFrame(const TTavroPdfPage& page, const TTavroPdfPage& inFile) {
    const auto frame = [](const TTavroPdfPage& each) {
        return std::tie(each.width, each.height, each.userUnit, each.structParents, each.tabs, each.mediaBox,
                        each.cropBox, each.bleedBox, each.trimBox, each.artBox);
    };
    return frame(page) == frame(inFile) && page.NormalisedRotation() == inFile.NormalisedRotation();
}

// Drawing adds to the resources of a page. What no content names makes no difference.
bool HasResourcesOf(const ValueComparison& values, const IPtr<IPdfDict>& now, const ObjectSource& file,
                    const IPtr<IPdfDict>& inFile) {
    // Walks the entries of the file only, so additions pass. Fonts F1 in the file against F1 and
    // F2 now are the same, but a missing or redirected F1 is a difference.
    for (uint32_t i = 0; inFile && i < inFile->Count(); ++i) {
        const IPtr<IPdfObj> before = inFile->ValueAt(i), after = now ? now->Get(inFile->KeyAt(i)) : nullptr;
        if (values.IsCopyOf(after, before)) continue;
        // The category in the file may stand behind a reference and is resolved first. One that is
        // no dictionary, such as an array, had to match as a whole above and fails here.
        const IPtr<IPdfDict> category = AsDict(after), categoryInFile = file.ResolveDict(before);
        if (!category || !categoryInFile) return false;
        for (uint32_t k = 0; k < categoryInFile->Count(); ++k) {
            if (!values.IsCopyOf(category->Get(categoryInFile->KeyAt(k)), categoryInFile->ValueAt(k))) return false;
        }
    }
    return true;
}

// A page that nobody has touched leaves its content in the file, and one whose changes were undone gives it back.
bool HasSameContent(const TTavroPdfDoc& doc, const TTavroPdfPage& page, const ImportSource& source) {
    // Pending content has not been read into the page yet, so there is nothing to compare.
    if (page.contentPending) return true;
    const ObjectSource file = source.Objects();
    const IPtr<IPdfDict> dict = file.File()->GetPageDict(page.sourcePage.index);
    std::string before, after = page.writer ? page.writer->text : std::string();
    // Content that cannot be read counts as changed, since nothing proves it equal.
    if (!file.JoinStreams(dict->Get("Contents"), before)) return false;
    if (after.size() == before.size() + 1 && after.back() == '\n') after.pop_back();  // it came with the copy
    const ValueComparison values(source);
    const IPtr<IPdfDict> resources = AsDict(doc.objects.Get(static_cast<uint32_t>(page.resourcesObject)));
    // Leaves out the entries that the page record models, so only the others are compared key by
    // key.
    const auto isKept = [](std::string_view key) { return !std::ranges::count(kModelledPageEntries, key); };
    // The plain text comparison comes first, so the walks through resources and entries are spared
    // when the content already differs.
    return after == before && HasResourcesOf(values, resources, file, file.ResolveKeyDict(dict, "Resources")) &&
           values.ChangedKeys(page.otherEntries, dict, isKept).empty();
}

// Importing leaves out what is empty, and knows the producer of new files.
bool HasSameProperties(const TTavroPdfDoc& doc, const ObjectSource& file) {
    const IPtr<IPdfDict> before = file.ResolveKeyDict(file.File()->GetTrailer(), "Info");
    return std::ranges::all_of(doc.catalog->info, [&](const InfoEntry& entry) {
        const std::string key(InfoKeyName(entry.key));
        return entry.key == kInfoProducer || entry.key == kInfoModDate ||
               entry.value == NarrowPdfText(GetStringBytes(file.ResolveKey(before, key.c_str())));
    });
}

}  // namespace

// Works down through arrays and dictionaries, together with ChangedKeys. References are matched by
// number and not followed, so a change inside the object behind one is not seen here.
bool ValueComparison::IsCopyOf(const IPtr<IPdfObj>& value, const IPtr<IPdfObj>& inFile) const {
    if (IsNothing(value) || IsNothing(inFile)) return IsNothing(value) && IsNothing(inFile);
    if (const int32_t number = RefObjNum(inFile)) {
        const int32_t object = RefObjNum(value);
        // The importer maps a number of the file to one object only, so further copies are asked
        // first. If 12 is mapped to 40 and KnowCopy(57, 12) was called, both 40 and 57 count as
        // copies of 12.
        const auto further = furtherCopies_.find(object);
        if (further != furtherCopies_.end()) return further->second == number;
        // A direct value has object number 0. Without the first test it would equal a reference
        // that the importer has not mapped, if that reads as 0 too.
        return object &&
               object == static_cast<int32_t>(source_.importer->MappedObjectNumber(static_cast<uint32_t>(number)));
    }
    if (value->Type() != inFile->Type()) return false;
    if (const IPtr<IPdfArray> array = AsArray(value), other = AsArray(inFile); array) {
        bool isSame = array->Size() == other->Size();
        for (uint32_t i = 0; isSame && i < array->Size(); ++i) isSame = IsCopyOf(array->Get(i), other->Get(i));
        return isSame;
    }
    if (const IPtr<IPdfDict> dict = AsDict(value), other = AsDict(inFile); dict) {
        return ChangedKeys(dict, other, [](std::string_view) { return true; }).empty();
    }
    // What is left is compared as it would be written, which needs no case for each type.
    return SerializedText(value) == SerializedText(inFile);
}

// The first loop finds changed and added keys, the second those that are gone, so no key is
// reported by both. With A 1, B 2 now and A 1, C 3 in the file, the result is B and C. The present
// dictionary may be null, the one in the file must not.
std::vector<std::string> ValueComparison::ChangedKeys(const IPtr<IPdfDict>& now, const IPtr<IPdfDict>& inFile,
                                                      bool (*mayChange)(std::string_view)) const {
    std::vector<std::string> changed;
    for (uint32_t i = 0; now && i < now->Count(); ++i) {
        std::string key = now->KeyAt(i);
        if (mayChange(key) && !IsCopyOf(now->ValueAt(i), inFile->Get(key))) changed.push_back(std::move(key));
    }
    for (uint32_t i = 0; i < inFile->Count(); ++i) {
        std::string key = inFile->KeyAt(i);
        // An entry that is null in the file counted as missing before, so its absence is no
        // change.
        const bool isGone = !(now && now->Has(key)) && !IsNothing(inFile->ValueAt(i));
        if (isGone && mayChange(key)) changed.push_back(std::move(key));
    }
    return changed;
}

bool DiffersOnlyInAnnotations(const TTavroPdfDoc& doc, const ImportSource& source) {
    const std::vector<int32_t> objects = source.parser->GetPageObjNums();
    if (objects.size() != static_cast<size_t>(doc.PageCount())) return false;
    for (int32_t i = 0; i < doc.PageCount(); ++i) {
        const TTavroPdfPage& page = *doc.PageAt(i);
        // Page i has to come from page i of this very source. A page that was moved, or brought in
        // from another file, fails even if it looks the same.
        const bool isInPlace = objects[static_cast<size_t>(i)] && page.sourcePage == SourcePage{source.id, i};
        const std::unique_ptr<TTavroPdfPage> inFile = isInPlace ? ReadPage(source, i) : nullptr;
        if (!inFile || !HasSameFrame(page, *inFile) || !HasSameContent(doc, page, source)) return false;
    }
    // One bookmark that was not imported, or one layer away from its initial state, is enough for
    // a difference.
    return std::ranges::all_of(doc.outline->entries, &OutlineEntry::imported) &&
           std::ranges::all_of(doc.layers->layers,
                               [](const LayerRecord& layer) { return layer.state == layer.initialState; }) &&
           HasSameProperties(doc, source.Objects()) && !doc.output->hasOwnMetadata;
}

}  // namespace tavro
