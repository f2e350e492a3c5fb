#include "engine/writer/carried_objects.h"

#include <algorithm>
#include <cstring>

#include "engine/cos/doc_importer.h"
#include "engine/cos/serialize.h"
#include "engine/document/source/import_source.h"
#include "engine/document/values/values.h"
#include "engine/writer/used_resources.h"

namespace tavro {
namespace {

// Smaller streams are not worth a search for an equal one.
constexpr uint64_t kSharedStreamSize = 512;
constexpr size_t kMaxCandidates = 16;
constexpr int kMaxComparisons = 8;  // inside of each other: equal streams can refer to equal streams

// A digest of all the data: to compare it with an earlier stream, that one has to be read from its file again.
uint64_t Digest(const IPdfStreamObj& stream) {
    return std::hash<std::string_view>()(StreamBytes(stream).View());
}

// An indirect object may be no more than a reference to another (ISO 32000-2, 7.3.10). 0 when they go round in a ring.
uint32_t EndOfReferences(const ObjectSource& from, uint32_t objectNumber) {
    constexpr int kLongestChain = 8;
    for (int step = 0; step < kLongestChain; ++step) {
        const int32_t next = RefObjNum(from.GetObject(objectNumber));
        if (!next) return objectNumber;
        objectNumber = static_cast<uint32_t>(next);
    }
    return 0;
}

// A dictionary, or a stream without data, with those of them that are not null.
IPtr<IPdfDict> CopyOfFirstEntries(const IPtr<IPdfDict>& dict, uint32_t count) {
    const IPtr<IPdfDict> copy = AsStream(dict) ? IPtr<IPdfDict>(NewPdfStreamObj()) : NewPdfDict();
    for (uint32_t i = 0; i < count; ++i) {
        if (const IPtr<IPdfObj> value = dict->ValueAt(i); value->Type() != kPdfNull) copy->Set(dict->KeyAt(i), value);
    }
    return copy;
}

}  // namespace

CarriedObjects::CarriedObjects(const TTavroPdfDoc& doc, FileWriter& file, uint32_t catalog,
                               const std::vector<uint32_t>& pages)
    : doc_(doc), file_(file), catalog_(catalog), pages_(pages) {
    for (const PagePlaceholder& placeholder : PagePlaceholders(doc)) {
        const int32_t index = doc.PageOfSource(placeholder.page);
        table_.numbers[placeholder.objectNumber] = index < 0 ? 0 : pages[static_cast<size_t>(index)];
    }
}

IPtr<IPdfObj> CarriedObjects::ObjectOf(const ObjectSource& from, uint32_t objectNumber) const {
    if (from.File()) return from.File()->GetObjectInPassing(static_cast<int32_t>(objectNumber));
    const auto changed = changes.find(static_cast<int32_t>(objectNumber));
    return changed == changes.end() ? from.GetObject(objectNumber) : changed->second;
}

CarriedObjects::Space& CarriedObjects::SpaceOf(const ObjectSource& from) {
    if (from.IsDocumentTable()) return table_;
    const auto [entry, isNew] = files_.try_emplace(from.File());
    Space& space = entry->second;
    if (!isNew) return space;
    const auto source = std::find_if(doc_.import->sources.begin(), doc_.import->sources.end(),
                                     [&](const auto& opened) { return opened->parser.get() == from.File(); });
    space.import = source->get();
    const std::vector<int32_t> pageObjects = space.import->parser->GetPageObjNums();
    for (size_t i = 0; i < pageObjects.size(); ++i) {
        if (!pageObjects[i]) continue;
        const int32_t index = doc_.PageOfSource({space.import->id, static_cast<int32_t>(i)});
        space.numbers.try_emplace(static_cast<uint32_t>(pageObjects[i]),
                                  index < 0 ? 0 : pages_[static_cast<size_t>(index)]);
    }
    return space;
}

uint32_t CarriedObjects::NumberOf(const ObjectSource& from, uint32_t objectNumber) {
    Space& space = SpaceOf(from);
    const auto known = space.numbers.find(objectNumber);
    if (known != space.numbers.end()) return known->second;
    // An object that was copied into the document may have changed since, so the copy counts.
    const uint32_t copy = space.import ? space.import->importer->MappedObjectNumber(objectNumber) : 0;
    if (copy) return NumberOf(ObjectSource(&doc_.objects), copy);

    const IPtr<IPdfObj> object = ObjectOf(from, objectNumber);
    if (RefObjNum(object)) {
        const uint32_t target = EndOfReferences(from, objectNumber);
        const uint32_t number = target ? NumberOf(from, target) : 0;
        return space.numbers[objectNumber] = number;
    }
    const IPtr<IPdfDict> dict = AsDict(object);
    const std::string type = dict ? GetNameStr(dict->Get("Type")) : std::string();
    // Signatures refer to the catalogue; the old one would bring a second outline and form along.
    if (type == "Catalog") return space.numbers[objectNumber] = catalog_;
    const bool isNothing = !object || object->Type() == kPdfNull || object->Type() == kPdfRef || type == "Pages";
    if (isNothing) return space.numbers[objectNumber] = 0;

    if (const IPtr<IPdfStreamObj> stream = AsStream(object); stream && stream->DataSize() >= kSharedStreamSize) {
        std::vector<WrittenStream>& candidates = streams_[Digest(*stream)];
        if (const uint32_t same = SameStream(from, stream, candidates)) return space.numbers[objectNumber] = same;
        const uint32_t number = space.numbers[objectNumber] = file_.Allocate();
        if (candidates.size() < kMaxCandidates) candidates.push_back({from, objectNumber, number});
        waiting_.push_back({from, number, object});
        return number;
    }
    const uint32_t number = space.numbers[objectNumber] = file_.Allocate();
    waiting_.push_back({from, number, object});
    return number;
}

// The number of a stream in the new file that is the same in data and dictionary; 0 when there is none.
uint32_t CarriedObjects::SameStream(const ObjectSource& from, const IPtr<IPdfStreamObj>& stream,
                                    const std::vector<WrittenStream>& candidates) {
    if (candidates.empty() || comparing_ == kMaxComparisons) return 0;
    ++comparing_;
    uint32_t result = 0;
    // By position: comparing dictionaries can add candidates.
    for (size_t i = 0; i < candidates.size() && !result; ++i) {
        const WrittenStream candidate = candidates[i];
        const IPtr<IPdfStreamObj> other = AsStream(ObjectOf(candidate.from, candidate.objectNumber));
        const bool hasSameData =
            other && other->DataSize() == stream->DataSize() && StreamBytes(other).View() == StreamBytes(stream).View();
        if (hasSameData && DictText(candidate.from, other) == DictText(from, stream)) result = candidate.number;
    }
    --comparing_;
    return result;
}

std::string CarriedObjects::DictText(const ObjectSource& from, const IPtr<IPdfStreamObj>& stream) {
    const IPtr<IPdfDict> dict = CopyOfDict(AsDict(CarryDict(from, stream)));
    dict->Remove("Length");
    return SerializedText(dict);
}

// A value without references is the same in every file, and is shared, not copied.
IPtr<IPdfObj> CarriedObjects::Carry(const ObjectSource& from, const IPtr<IPdfObj>& value) {
    switch (value ? value->Type() : kPdfNull) {
        case kPdfNull:
            return value ? value : NewPdfNull();
        case kPdfRef: {
            const uint32_t number = NumberOf(from, static_cast<uint32_t>(RefObjNum(value)));
            return number ? NewPdfRef(static_cast<int32_t>(number), 0) : NewPdfNull();
        }
        case kPdfArray:
            return CarryArray(from, AsArray(value));
        case kPdfDict:
        case kPdfStream:
            return CarryDict(from, AsDict(value));
        default:
            return value;
    }
}

IPtr<IPdfObj> CarriedObjects::CarryArray(const ObjectSource& from, const IPtr<IPdfArray>& array) {
    IPtr<IPdfArray> copy;  // from the first element that changes
    for (uint32_t i = 0; i < array->Size(); ++i) {
        const IPtr<IPdfObj> element = array->Get(i), carried = Carry(from, element);
        if (!copy && carried == element) continue;
        if (!copy) copy = NewPdfArray();
        while (copy->Size() < i) copy->Append(array->Get(static_cast<uint32_t>(copy->Size())));
        copy->Append(carried);
    }
    return copy ? copy : array;
}

IPtr<IPdfObj> CarriedObjects::CarryDict(const ObjectSource& from, const IPtr<IPdfDict>& given) {
    if (replaceFont && given->Has("BaseFont")) {
        if (const IPtr<IPdfDict> font = replaceFont(from, given)) return font;
    }
    IPtr<IPdfStreamObj> stream = AsStream(given);
    if (stream && replaceStream) {
        if (const IPtr<IPdfStreamObj> other = replaceStream(from, stream)) stream = other;
    }
    const IPtr<IPdfDict> dict = stream ? IPtr<IPdfDict>(stream) : given;
    IPtr<IPdfDict> copy;  // from the first entry that changes
    for (uint32_t i = 0; i < dict->Count(); ++i) {
        const std::string key = dict->KeyAt(i);
        if (stream && key == "Length") continue;  // comes from the data
        const IPtr<IPdfObj> value = dict->ValueAt(i);
        IPtr<IPdfObj> carried = stream && dropsGroups && key == "Group"      ? NewPdfNull()
                                : dropsUnusedResources && key == "Resources" ? Carry(from, UsedResourcesOf(from, dict))
                                                                             : Carry(from, value);
        // An appearance that was made for a page can hold a further form by itself; a file cannot.
        if (AsStream(carried)) carried = NewPdfRef(static_cast<int32_t>(file_.Add(carried)), 0);
        if (!copy && carried == value) continue;
        if (!copy) copy = CopyOfFirstEntries(dict, i);
        if (carried->Type() != kPdfNull) copy->Set(key, carried);
    }
    if (!copy) return dict;
    if (stream) AsStream(copy)->ShareDataOf(*stream);
    return copy;
}

void CarriedObjects::WriteWaiting() {
    while (!waiting_.empty()) {
        const Waiting next = std::move(waiting_.front());
        waiting_.pop_front();
        file_.Write(next.number, Carry(next.from, next.object));
    }
}

}  // namespace tavro
