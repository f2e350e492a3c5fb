/*
 * Builds the objects, cross-reference section and trailer that are appended to a PDF to change it
 * without touching its earlier bytes. The constructor reads two views: the kept bytes give the
 * places and the end to continue from, the whole file gives the contents. Changed and new objects
 * gather in objects_, which Resolve consults before the file, until Write picks those that are
 * needed, corrects their references and serializes them. Offsets, generations and /Prev have to
 * agree across all of these steps, because a reader finds the objects through them alone.
 */
#include "engine/sign/writing/incremental_update.h"

#include <algorithm>
#include <optional>

#include "engine/cos/lexer.h"
#include "engine/cos/object_source.h"
#include "engine/cos/security.h"
#include "engine/cos/serialize.h"
#include "engine/cos/xref_writer.h"
#include "engine/document/values/values.h"
#include "engine/writer/encryption_scope.h"

namespace tavro {
namespace {

bool IsStreamAt(const IPtr<IPdfStream>& base, int64_t offset) {
    if (offset < 0) throw StreamError("IncrSig: no startxref in base");
    CosLexer lexer(base);
    lexer.Seek(offset);
    // A cross-reference stream is an indirect object and starts with its number, as in "24 0 obj",
    // while a table starts with the word "xref".
    return lexer.Next().kind == CosTokenKind::Integer;
}

bool EndsWithLine(const IPtr<IPdfStream>& base) {
    char last = 0;
    base->Seek(base->Size() - 1, 0);
    return base->Read(&last, 1) == 1 && last == '\n';
}

// The first number and the length of each run of consecutive numbers.
template <class Value>
std::vector<std::pair<int32_t, int32_t>> Subsections(const std::map<int32_t, Value>& objects) {
    std::vector<std::pair<int32_t, int32_t>> runs;
    for (const auto& [number, value] : objects) {
        // Numbers have to come in ascending order, which the map ensures. For 3, 4, 7 the run (3,
        // 1) grows to (3, 2) because 3 + 1 is 4; then 3 + 2 is not 7, and (7, 1) begins.
        if (runs.empty() || runs.back().first + runs.back().second != number) runs.emplace_back(number, 0);
        ++runs.back().second;
    }
    return runs;
}

// The rows of a cross-reference stream by the numbers of their objects.
struct XrefRow {
    // For kind 1, place is an offset in the file and last the generation. For kind 2, place is the
    // number of an object stream and last the index in it.
    uint64_t kind = 0, place = 0, last = 0;
};
using XrefRows = std::map<int32_t, XrefRow>;

void WriteXrefStream(const IPtr<IPdfStream>& out, int32_t number, const XrefRows& rows, const IPtr<IPdfDict>& entries) {
    // Eight bytes a row. Five bytes for the place reach offsets up to 2^40 - 1, where four would
    // end at 4 GiB. /W below has to state the same widths.
    constexpr int kWidths[] = {1, 5, 2};
    std::string data;
    for (const auto& [object, row] : rows) {
        const uint64_t fields[] = {row.kind, row.place, row.last};
        for (size_t i = 0; i < std::size(fields); ++i) AppendXrefField(data, fields[i], kWidths[i]);
    }
    const IPtr<IPdfArray> widths = NewPdfArray(), index = NewPdfArray();
    for (const int width : kWidths) widths->Append(NewPdfInt(width));
    // The rows have gaps, and without /Index a reader would take them for the objects from 0 up to
    // /Size.
    for (const auto& [first, count] : Subsections(rows)) {
        index->Append(NewPdfInt(first));
        index->Append(NewPdfInt(count));
    }
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->Set("Type", NewPdfName("XRef"));
    stream->Set("W", widths);
    stream->Set("Index", index);
    SetEntries(stream, entries);
    stream->SetData(data.data(), data.size());
    WriteIndirectObject(out, static_cast<uint32_t>(number), 0, stream);
}

// The beginning of another stream.
class FirstBytes final : public IPdfStream {
  public:
    FirstBytes(const IPtr<IPdfStream>& whole, int64_t size) : whole_(whole), size_(size) {}

    uint64_t Read(void* target, uint64_t count) override {
        // The position is kept here and set anew before each read, since others read the same
        // underlying stream and move it.
        whole_->Seek(position_, 0);
        // Cuts the read at the end of the part: with size 100 and position 90, a request for 50
        // bytes gets 10, and the next one 0.
        const uint64_t done = whole_->Read(target, std::min(count, static_cast<uint64_t>(size_ - position_)));
        position_ += static_cast<int64_t>(done);
        return done;
    }
    uint64_t Write(const void*, uint64_t) override { return 0; }
    int64_t Seek(int64_t offset, int origin) override {
        // The clamp keeps the position within 0 and size_, so that the subtraction in Read cannot
        // become negative before its cast to unsigned.
        return position_ = std::clamp<int64_t>(offset + (origin == 0 ? 0 : origin == 1 ? position_ : size_), 0, size_);
    }
    int64_t Tell() override { return position_; }
    int64_t Size() override { return size_; }

  private:
    const IPtr<IPdfStream> whole_;
    const int64_t size_;
    int64_t position_ = 0;
};

// Whether the first bytes of a file are a whole one, to which updates were appended. Padding may follow its end, or
// what a mail put there, but no part of an update.
bool IsFile(const IPtr<IPdfStream>& stream, int64_t length) {
    constexpr int64_t kLongestEnd = 1024;  // in which "startxref" is looked for
    // The whole length does not count either, as nothing would stand behind it. The default of 0
    // ends here too, and the constructor then keeps the full file.
    if (length <= 0 || length >= stream->Size()) return false;
    std::string end(static_cast<size_t>(std::min(length, kLongestEnd)), '\0');
    stream->Seek(length - std::ssize(end), 0);
    if (stream->Read(end.data(), end.size()) != end.size()) return false;
    const size_t marker = end.rfind("%%EOF");
    // Both words also match inside "endobj" and "startxref", so a cut in the midst of a later
    // update is refused. The last test is that the part can be read through its own
    // cross-reference data.
    return marker != std::string::npos && end.find("obj", marker) == std::string::npos &&
           end.find("xref", marker) == std::string::npos && LoadXref(IPtr<IPdfStream>(new FirstBytes(stream, length)));
}

uint16_t GenerationAt(const XrefEntry& place) {
    // For an object in an object stream the generation field holds its index there, and its true
    // generation is 0.
    return place.kind == XrefKind::InUse ? static_cast<uint16_t>(place.generation) : 0;
}

// The objects that a value refers to.
void AddReferences(const IPtr<IPdfObj>& value, std::vector<int32_t>& numbers) {
    // Stops at a reference without following it, so the recursion ends even where objects refer to
    // each other in a circle. NeededObjects does the following.
    if (RefObjNum(value)) return numbers.push_back(RefObjNum(value));
    const IPtr<IPdfArray> array = AsArray(value);
    for (uint32_t i = 0; array && i < array->Size(); ++i) AddReferences(array->Get(i), numbers);
    const IPtr<IPdfDict> dict = AsDict(value);
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) AddReferences(dict->ValueAt(i), numbers);
}

}  // namespace

IncrementalUpdate::IncrementalUpdate(const IPtr<IPdfStream>& file, const std::string& password, int64_t keptLength)
    : IncrementalUpdate(file, IsFile(file, keptLength) ? IPtr<IPdfStream>(new FirstBytes(file, keptLength)) : file,
                        password) {}

IncrementalUpdate::IncrementalUpdate(const IPtr<IPdfStream>& file, const IPtr<IPdfStream>& kept,
                                     const std::string& password)
    : baseLength_(kept->Size()),
      previous_(FindStartXref(kept)),
      endsWithLine_(EndsWithLine(kept)),
      endsWithStream_(IsStreamAt(kept, previous_)),
      places_(LoadXref(kept)),
      file_(file, password, 1) {
    if (!places_ || !file_.hasTrailer) throw StreamError("IncrSig: no trailer");
    if (!RefObjNum(file_.GetTrailer()->Get("Root"))) throw StreamError("IncrSig: no /Root ref");
    // /Size may be too low. With a /Size of 20 and a highest object 24, new objects have to start
    // at 25, or they would replace existing ones.
    const int64_t size = std::max<int64_t>(GetIntOr(file_.GetTrailer()->Get("Size"), 0), file_.ObjectNumberLimit());
    if (size > kMaxObjectNumber) throw StreamError("IncrSig: bad /Size");
    nextNumber_ = static_cast<int32_t>(size);
    if (baseLength_ == file->Size()) return;
    const std::unique_ptr<XrefTable> now = LoadXref(file);
    if (!now) throw StreamError("IncrSig: no trailer");
    TakeOverFrom(*now);
}

// What the updates behind the kept bytes have changed.
void IncrementalUpdate::TakeOverFrom(const XrefTable& now) {
    // Gives a pair that differs when an object was written anew: offset and -1 for one that stands
    // by itself, the offset of its object stream and its index for a packed one, and -1 and 0 for
    // an unknown one. The stream's offset is compared and not its number, as a later update can
    // write the stream again under the same number.
    const auto placeIn = [](const XrefTable& table, int32_t number) {
        XrefEntry place, stream;
        if (!table.Lookup(number, place)) return std::pair<int64_t, int32_t>(-1, 0);
        if (place.kind != XrefKind::Compressed) return std::pair(place.offset, -1);
        table.Lookup(static_cast<int32_t>(place.offset), stream);
        return std::pair(stream.offset, place.generation);
    };
    for (int32_t number = 1; number < nextNumber_; ++number) {
        if (placeIn(now, number) == placeIn(*places_, number)) continue;
        const IPtr<IPdfObj> object = file_.GetObject(number);
        const std::string type = AsStream(object) ? GetNameStr(AsDict(object)->Get("Type")) : "";
        // These describe only how the dropped updates were stored. Write makes its own
        // cross-reference section and writes each packed object by itself.
        if (type == "XRef" || type == "ObjStm") continue;
        // An object that can no longer be read becomes null; left out, its old content in the kept
        // bytes would come back.
        objects_[number] = object ? object : NewPdfNull();
        // Programs that use a free number again give it the next generation, and refer to that.
        if (XrefEntry place; now.Lookup(number, place)) generations_[number] = GenerationAt(place);
    }
}

int32_t IncrementalUpdate::Add(const IPtr<IPdfObj>& object) {
    // The number is valid at once, so a caller can add a null first and give the content with
    // Replace later. Objects that refer back to themselves are copied that way.
    Replace(nextNumber_, object);
    return nextNumber_++;
}

int64_t IncrementalUpdate::OffsetOf(int32_t number) const {
    XrefEntry place;
    if (!places_->Lookup(number, place)) return -1;
    // For a packed object, place.offset is the number of its object stream: object 12 in stream
    // 40, which stands at 9000, gives 9000.
    return place.kind == XrefKind::Compressed ? OffsetOf(static_cast<int32_t>(place.offset)) : place.offset;
}

uint16_t IncrementalUpdate::GenerationOf(int32_t number) const {
    // What later updates brought comes first, since the kept bytes may have the same number with
    // an older generation.
    const auto later = generations_.find(number);
    if (later != generations_.end()) return later->second;
    XrefEntry place;
    places_->Lookup(number, place);
    return GenerationAt(place);
}

IPtr<IPdfObj> IncrementalUpdate::ReferenceTo(int32_t number) const {
    return NewPdfRef(number, GenerationOf(number));
}

IPtr<IPdfObj> IncrementalUpdate::Resolve(const IPtr<IPdfObj>& value) {
    // Only the number counts here, not the generation. Changes made earlier in this update are
    // found before the file's content, so that a second change builds on the first.
    const auto changed = objects_.find(RefObjNum(value));
    return changed != objects_.end() ? changed->second : ObjectSource(&file_).Resolve(value);
}

IPtr<IPdfDict> IncrementalUpdate::CopyOf(int32_t number) {
    const IPtr<IPdfDict> dict = AsDict(Resolve(ReferenceTo(number)));
    if (!dict) throw StreamError("IncrSig: object " + std::to_string(number) + " is no dictionary");
    return CopyOfDict(dict);
}

bool IncrementalUpdate::AppendTo(IPdfDict& owner, const char* key, const IPtr<IPdfObj>& element) {
    // A missing key, or one that leads to no array, starts an empty list. The old array is copied
    // and not extended, because the parsed file may still hold it.
    const IPtr<IPdfArray> old = AsArray(Resolve(owner.Get(key))), longer = NewPdfArray();
    for (uint32_t i = 0; old && i < old->Size(); ++i) longer->Append(old->Get(i));
    longer->Append(element);
    const int32_t number = old ? RefObjNum(owner.Get(key)) : 0;
    number ? Replace(number, longer) : owner.Set(key, longer);
    // After true the caller still has to give the owner to Replace, or the new element is lost.
    return !number;
}

// Objects that the update has to hold: those that the kept bytes have in another way, and the new ones that these, the
// trailer and the kept objects lead to.
std::vector<int32_t> IncrementalUpdate::NeededObjects() {
    std::vector<bool> isNeeded(static_cast<size_t>(nextNumber_));
    std::vector<int32_t> open, needed;
    const auto followAll = [&] {
        while (!open.empty()) {
            const int32_t number = open.back();
            open.pop_back();
            // A file can refer to numbers that no object has, and those beyond the vector must not
            // index it.
            if (number >= nextNumber_ || isNeeded[static_cast<size_t>(number)]) continue;
            const auto object = objects_.find(number);
            if (object == objects_.end()) continue;
            // Marked before its references are added, so that circles such as a page and its
            // parent come to an end.
            isNeeded[static_cast<size_t>(number)] = true;
            AddReferences(object->second, open);
        }
    };
    const auto isMissing = [&](const auto& object) { return !isNeeded[static_cast<size_t>(object.first)]; };
    AddReferences(Trailer(nextNumber_), open);
    for (const auto& [number, object] : objects_) {
        // Changed objects of the kept bytes count even if nothing in the update refers to them, as
        // unchanged objects may.
        if (XrefEntry place; places_->Lookup(number, place)) open.push_back(number);
    }
    followAll();
    // A signed page may name a list that the file did not have yet.
    if (std::ranges::any_of(objects_, isMissing)) {
        for (int32_t number = 1; number < places_->ObjectNumberLimit(); ++number) {
            XrefEntry place;
            // Objects that the update replaces are passed over: a reference in their old content
            // no longer keeps anything.
            if (places_->Lookup(number, place) && !objects_.contains(number))
                AddReferences(file_.GetObjectInPassing(number), open);
        }
        followAll();
    }
    for (const auto& [number, object] : objects_) {
        if (isNeeded[static_cast<size_t>(number)]) needed.push_back(number);
    }
    return needed;
}

// References to what the update holds, with the generation that it has there: only few readers do without.
IPtr<IPdfObj> IncrementalUpdate::WithTrueReferences(const IPtr<IPdfObj>& value) const {
    // Returns the very same pointer where nothing changes. The callers below compare pointers to
    // decide whether a copy is needed, so objects_ and the parsed file stay as they are.
    if (const auto* reference = dynamic_cast<const IPdfRefNums*>(value.get())) {
        const bool isTrue =
            !objects_.contains(reference->ObjNum()) || reference->Gen() == GenerationOf(reference->ObjNum());
        return isTrue ? value : ReferenceTo(reference->ObjNum());
    }
    if (const IPtr<IPdfArray> array = AsArray(value)) {
        IPtr<IPdfArray> copy;  // from the first element that changes
        for (uint32_t i = 0; i < array->Size(); ++i) {
            const IPtr<IPdfObj> element = WithTrueReferences(array->Get(i));
            // If only element 2 of four changes, 0 and 1 pass here without a copy; then the copy
            // takes them over, and 2 and 3 are appended, changed or not.
            if (!copy && element == array->Get(i)) continue;
            if (!copy) copy = NewPdfArray();
            while (copy->Size() < i) copy->Append(array->Get(static_cast<uint32_t>(copy->Size())));
            copy->Append(element);
        }
        return copy ? IPtr<IPdfObj>(copy) : value;
    }
    const IPtr<IPdfDict> dict = AsDict(value);
    IPtr<IPdfDict> copy;
    for (uint32_t i = 0; dict && i < dict->Count(); ++i) {
        const IPtr<IPdfObj> entry = WithTrueReferences(dict->ValueAt(i));
        if (entry == dict->ValueAt(i)) continue;
        // A stream needs a stream as its copy, since a plain dictionary would lose the data.
        if (!copy && AsStream(value)) {
            const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
            SetEntries(stream, dict);
            stream->ShareDataOf(*AsStream(value));
            copy = stream;
        }
        if (!copy) copy = CopyOfDict(dict);
        copy->Set(dict->KeyAt(i), entry);
    }
    return copy ? IPtr<IPdfObj>(copy) : value;
}

IncrementalUpdate::Offsets IncrementalUpdate::Write(const IPtr<IPdfStream>& out) {
    // Offsets of a damaged file lead nowhere, and other readers would follow /Prev to them.
    if (file_.repairMode) throw StreamError("IncrSig: the file is damaged and cannot take an update");
    // Settled before the first byte is written, so that an update with nothing to say leaves the
    // output untouched, even without the line end below.
    const std::vector<int32_t> needed = NeededObjects();
    if (needed.empty()) return {};
    // Turns positions in the output into offsets in the new file, whether or not the output
    // already holds the kept bytes. With 5000 kept bytes and an empty output it is 5000, and an
    // object at 300 gets 5300; with an output that stands at 5000 it is 0.
    const int64_t begin = baseLength_ - out->Tell();
    if (!endsWithLine_) WriteToStream(out, "\n");
    Offsets offsets;
    {
        const SecurityHandlerState* security = file_.Security();
        const bool onlyHasLockedAttachments = security && security->PagesArePlain();
        std::optional<EncryptionScope> encryption;
        // Lives to the end of this block and so not while the cross-reference section is written:
        // a cross-reference stream is never encrypted, as readers need it before they can decrypt.
        if (!onlyHasLockedAttachments) encryption.emplace(file_, std::string());
        const bool isMetadataPlain = encryption && encryption->IsActive() && encryption->LeavesMetadataPlain();
        for (const int32_t number : needed) {
            const IPtr<IPdfObj> object = WithTrueReferences(objects_.at(number));
            const bool isPlain =
                isMetadataPlain && AsStream(object) && GetNameStr(AsDict(object)->Get("Type")) == "Metadata";
            // Taken before the object is written, as it has to point at the object's number. The
            // generation written next is the one that WithTrueReferences and the cross-reference
            // section use.
            offsets[number] = begin + out->Tell();
            const auto write = isPlain ? WritePlainObject : WriteIndirectObject;
            write(out, static_cast<uint32_t>(number), GenerationOf(number),
                  onlyHasLockedAttachments ? BesideLockedAttachments(object) : object);
        }
    }
    const int64_t start = endsWithStream_ ? WriteStream(out, offsets, begin) : WriteTable(out, offsets, begin);
    WriteToStream(out, "startxref\n" + std::to_string(start) + "\n%%EOF\n");
    return offsets;
}

// The trailer, with all that the file's own names, such as the document that a word processor has put into its PDF.
IPtr<IPdfDict> IncrementalUpdate::Trailer(int32_t size) const {
    const IPtr<IPdfDict> old = file_.GetTrailer(), trailer = NewPdfDict();
    trailer->Set("Size", NewPdfInt(size));
    for (uint32_t i = 0; i < old->Count(); ++i) {
        if (!IsOfSection(old->KeyAt(i))) trailer->Set(old->KeyAt(i), old->ValueAt(i));
    }
    // Names the last section of the kept bytes, not that of the whole file, so that readers pass
    // by the updates that this one replaces.
    trailer->Set("Prev", NewPdfInt(previous_));
    return trailer;
}

// The trailer's /Size: one past the highest number of the kept bytes and of these objects.
int32_t IncrementalUpdate::SizeWith(const Offsets& offsets) const {
    // The map is sorted, so its last key is the highest: with a limit of 20 and a highest new
    // object 23, the result is 24.
    return std::max(places_->ObjectNumberLimit(), offsets.empty() ? 0 : offsets.rbegin()->first + 1);
}

// A cross-reference table (ISO 32000-2, 7.5.4).
int64_t IncrementalUpdate::WriteTable(const IPtr<IPdfStream>& out, Offsets offsets, int64_t begin) const {
    // What the kept bytes have in object streams. Some readers of such a hybrid file know only the cross-reference
    // stream that the last trailer names (7.5.8.4).
    XrefRows packed;
    // Objects that the update writes itself are left out, or the stream would lead back to their
    // old content.
    for (int32_t number = 1; number < places_->ObjectNumberLimit(); ++number) {
        XrefEntry place;
        if (!offsets.contains(number) && places_->Lookup(number, place) && place.kind == XrefKind::Compressed)
            packed[number] = {2, static_cast<uint64_t>(place.offset), static_cast<uint16_t>(place.generation)};
    }
    // Taken before the stream joins offsets. If it is 24, the trailer below gets /Size 25 with the
    // stream and 24 without it.
    const int32_t streamNumber = SizeWith(offsets);
    if (!packed.empty()) {
        offsets[streamNumber] = begin + out->Tell();
        const IPtr<IPdfDict> entries = NewPdfDict();
        entries->Set("Size", NewPdfInt(streamNumber + 1));
        WriteXrefStream(out, streamNumber, packed, entries);
    }
    // Lies behind the stream, since "startxref" has to lead to the table; the stream is reached
    // through /XRefStm.
    const int64_t start = begin + out->Tell();
    WriteToStream(out, "xref\n");
    for (const auto& [first, count] : Subsections(offsets)) {
        WriteToStream(out, std::to_string(first) + ' ' + std::to_string(count) + '\n');
        for (int32_t number = first; number < first + count; ++number) {
            // The stream was written with generation 0, but GenerationOf may still know its number
            // from an object of a replaced update that was not needed.
            WriteXrefEntry(out, offsets.at(number), number == streamNumber ? uint16_t{0} : GenerationOf(number), true);
        }
    }
    WriteToStream(out, "trailer\n");
    const IPtr<IPdfDict> trailer = Trailer(SizeWith(offsets));
    if (!packed.empty()) trailer->Set("XRefStm", NewPdfInt(offsets.at(streamNumber)));
    SerializeObject(*trailer, out);
    WriteToStream(out, "\n");
    return start;
}

// A cross-reference stream (7.5.8).
int64_t IncrementalUpdate::WriteStream(const IPtr<IPdfStream>& out, const Offsets& offsets, int64_t begin) const {
    const int32_t ownNumber = SizeWith(offsets);
    // Taken before writing, because the stream's own row has to hold the place where it will
    // begin.
    const int64_t start = begin + out->Tell();
    XrefRows rows;
    for (const auto& [number, offset] : offsets)
        rows[number] = {1, static_cast<uint64_t>(offset), GenerationOf(number)};
    rows[ownNumber] = {1, static_cast<uint64_t>(start), 0};  // the stream lists itself
    // The trailer's entries go into the stream's dictionary, which takes the place of a separate
    // trailer. Its /Size counts the stream too.
    WriteXrefStream(out, ownNumber, rows, Trailer(ownNumber + 1));
    return start;
}

}  // namespace tavro
