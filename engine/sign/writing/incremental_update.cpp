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
    return lexer.Next().kind == CosTokenKind::Integer;
}

bool EndsWithLine(const IPtr<IPdfStream>& base) {
    char last = 0;
    base->Seek(base->Size() - 1, 0);
    return base->Read(&last, 1) == 1 && last == '\n';
}

// The first number and the length of each run of consecutive numbers.
std::vector<std::pair<int32_t, int32_t>> Subsections(const std::map<int32_t, int64_t>& offsets) {
    std::vector<std::pair<int32_t, int32_t>> runs;
    for (const auto& [number, offset] : offsets) {
        if (runs.empty() || runs.back().first + runs.back().second != number) runs.emplace_back(number, 0);
        ++runs.back().second;
    }
    return runs;
}

// The beginning of another stream.
class FirstBytes final : public IPdfStream {
  public:
    FirstBytes(const IPtr<IPdfStream>& whole, int64_t size) : whole_(whole), size_(size) {}

    uint64_t Read(void* target, uint64_t count) override {
        whole_->Seek(position_, 0);
        const uint64_t done = whole_->Read(target, std::min(count, static_cast<uint64_t>(size_ - position_)));
        position_ += static_cast<int64_t>(done);
        return done;
    }
    uint64_t Write(const void*, uint64_t) override { return 0; }
    int64_t Seek(int64_t offset, int origin) override {
        return position_ = std::clamp<int64_t>(offset + (origin == 0 ? 0 : origin == 1 ? position_ : size_), 0, size_);
    }
    int64_t Tell() override { return position_; }
    int64_t Size() override { return size_; }

  private:
    const IPtr<IPdfStream> whole_;
    const int64_t size_;
    int64_t position_ = 0;
};

// Whether the first bytes of a file are a whole one, to which updates were appended.
bool IsFile(const IPtr<IPdfStream>& stream, int64_t length) {
    constexpr std::string_view kEnd = "%%EOF";
    constexpr int64_t kLongestEnd = 8;  // with a line end
    if (length < kLongestEnd || length >= stream->Size()) return false;
    std::string end(kLongestEnd, '\0');
    stream->Seek(length - kLongestEnd, 0);
    return stream->Read(end.data(), end.size()) == end.size() && end.find(kEnd) != std::string::npos &&
           LoadXref(IPtr<IPdfStream>(new FirstBytes(stream, length)));
}

// The objects that a value refers to.
void AddReferences(const IPtr<IPdfObj>& value, std::vector<int32_t>& numbers) {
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
        if (type != "XRef" && type != "ObjStm") objects_[number] = object ? object : NewPdfNull();
    }
}

int32_t IncrementalUpdate::Add(const IPtr<IPdfObj>& object) {
    Replace(nextNumber_, object);
    return nextNumber_++;
}

int64_t IncrementalUpdate::OffsetOf(int32_t number) const {
    XrefEntry place;
    if (!places_->Lookup(number, place)) return -1;
    return place.kind == XrefKind::Compressed ? OffsetOf(static_cast<int32_t>(place.offset)) : place.offset;
}

uint16_t IncrementalUpdate::GenerationOf(int32_t number) const {
    XrefEntry place;
    places_->Lookup(number, place);
    return place.kind == XrefKind::InUse ? static_cast<uint16_t>(place.generation) : 0;
}

IPtr<IPdfObj> IncrementalUpdate::ReferenceTo(int32_t number) const {
    return NewPdfRef(number, GenerationOf(number));
}

IPtr<IPdfObj> IncrementalUpdate::Resolve(const IPtr<IPdfObj>& value) {
    const auto changed = objects_.find(RefObjNum(value));
    return changed != objects_.end() ? changed->second : ObjectSource(&file_).Resolve(value);
}

IPtr<IPdfDict> IncrementalUpdate::CopyOf(int32_t number) {
    const IPtr<IPdfDict> dict = AsDict(Resolve(ReferenceTo(number)));
    if (!dict) throw StreamError("IncrSig: object " + std::to_string(number) + " is no dictionary");
    return CopyOfDict(dict);
}

bool IncrementalUpdate::AppendTo(IPdfDict& owner, const char* key, const IPtr<IPdfObj>& element) {
    const IPtr<IPdfArray> old = AsArray(Resolve(owner.Get(key))), longer = NewPdfArray();
    for (uint32_t i = 0; old && i < old->Size(); ++i) longer->Append(old->Get(i));
    longer->Append(element);
    const int32_t number = old ? RefObjNum(owner.Get(key)) : 0;
    number ? Replace(number, longer) : owner.Set(key, longer);
    return !number;
}

// Those that the kept bytes have in another way, and the new ones that these and the trailer lead to.
std::vector<int32_t> IncrementalUpdate::NeededObjects() const {
    std::vector<bool> isNeeded(static_cast<size_t>(nextNumber_));
    std::vector<int32_t> open, needed;
    AddReferences(Trailer(nextNumber_), open);
    for (const auto& [number, object] : objects_) {
        if (XrefEntry place; places_->Lookup(number, place)) open.push_back(number);
    }
    while (!open.empty()) {
        const int32_t number = open.back();
        open.pop_back();
        if (number >= nextNumber_ || isNeeded[static_cast<size_t>(number)]) continue;
        const auto object = objects_.find(number);
        if (object == objects_.end()) continue;
        isNeeded[static_cast<size_t>(number)] = true;
        AddReferences(object->second, open);
    }
    for (const auto& [number, object] : objects_) {
        if (isNeeded[static_cast<size_t>(number)]) needed.push_back(number);
    }
    return needed;
}

IncrementalUpdate::Offsets IncrementalUpdate::Write(const IPtr<IPdfStream>& out) {
    // Offsets of a damaged file lead nowhere, and other readers would follow /Prev to them.
    if (file_.repairMode) throw StreamError("IncrSig: the file is damaged and cannot take an update");
    const std::vector<int32_t> needed = NeededObjects();
    if (needed.empty()) return {};
    const int64_t begin = baseLength_ - out->Tell();
    if (!endsWithLine_) WriteToStream(out, "\n");
    Offsets offsets;
    {
        const SecurityHandlerState* security = file_.Security();
        const bool onlyHasLockedAttachments = security && security->PagesArePlain();
        std::optional<EncryptionScope> encryption;
        if (!onlyHasLockedAttachments) encryption.emplace(file_, std::string());
        for (const int32_t number : needed) {
            const IPtr<IPdfObj>& object = objects_.at(number);
            offsets[number] = begin + out->Tell();
            WriteIndirectObject(out, static_cast<uint32_t>(number), GenerationOf(number),
                                onlyHasLockedAttachments ? BesideLockedAttachments(object) : object);
        }
    }
    const int64_t start = begin + out->Tell();
    endsWithStream_ ? WriteStream(out, offsets, start) : WriteTable(out, offsets);
    WriteToStream(out, "startxref\n" + std::to_string(start) + "\n%%EOF\n");
    return offsets;
}

IPtr<IPdfDict> IncrementalUpdate::Trailer(int32_t size) const {
    const IPtr<IPdfDict> old = file_.GetTrailer(), trailer = NewPdfDict();
    trailer->Set("Size", NewPdfInt(size));
    for (const char* key : {"Root", "Info", "Encrypt", "ID"}) {
        if (old->Has(key)) trailer->Set(key, old->Get(key));
    }
    trailer->Set("Prev", NewPdfInt(previous_));
    return trailer;
}

// A cross-reference table (ISO 32000-2, 7.5.4).
void IncrementalUpdate::WriteTable(const IPtr<IPdfStream>& out, const Offsets& offsets) const {
    WriteToStream(out, "xref\n");
    for (const auto& [first, count] : Subsections(offsets)) {
        WriteToStream(out, std::to_string(first) + ' ' + std::to_string(count) + '\n');
        for (int32_t number = first; number < first + count; ++number) {
            WriteXrefEntry(out, offsets.at(number), GenerationOf(number), true);
        }
    }
    WriteToStream(out, "trailer\n");
    SerializeObject(*Trailer(nextNumber_), out);
    WriteToStream(out, "\n");
}

// A cross-reference stream (ISO 32000-2, 7.5.8).
void IncrementalUpdate::WriteStream(const IPtr<IPdfStream>& out, Offsets offsets, int64_t ownOffset) const {
    constexpr int kWidths[] = {1, 5, 2};
    constexpr uint64_t kInUse = 1;
    offsets[nextNumber_] = ownOffset;  // the stream lists itself
    std::string rows;
    for (const auto& [number, offset] : offsets) {
        const uint64_t fields[] = {kInUse, static_cast<uint64_t>(offset), GenerationOf(number)};
        for (size_t i = 0; i < std::size(fields); ++i) AppendXrefField(rows, fields[i], kWidths[i]);
    }
    const IPtr<IPdfArray> widths = NewPdfArray(), index = NewPdfArray();
    for (const int width : kWidths) widths->Append(NewPdfInt(width));
    for (const auto& [first, count] : Subsections(offsets)) {
        index->Append(NewPdfInt(first));
        index->Append(NewPdfInt(count));
    }
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->Set("Type", NewPdfName("XRef"));
    stream->Set("W", widths);
    stream->Set("Index", index);
    SetEntries(stream, Trailer(nextNumber_ + 1));
    stream->SetData(rows.data(), rows.size());
    WriteIndirectObject(out, static_cast<uint32_t>(nextNumber_), 0, stream);
}

}  // namespace tavro
