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
std::vector<std::pair<int32_t, int32_t>> Subsections(const std::map<int32_t, size_t>& offsets) {
    std::vector<std::pair<int32_t, int32_t>> runs;
    for (const auto& [number, offset] : offsets) {
        if (runs.empty() || runs.back().first + runs.back().second != number) runs.emplace_back(number, 0);
        ++runs.back().second;
    }
    return runs;
}

// An attachment that is not encrypted, in a file where that is the rule (ISO 32000-2, 7.6.6).
void SayThatItIsPlain(const IPtr<IPdfObj>& object) {
    const IPtr<IPdfStreamObj> stream = AsStream(object);
    if (!stream || GetNameStr(stream->Get("Type")) != "EmbeddedFile" || HasIdentityCryptFilter(*stream)) return;
    const IPtr<IPdfDict> identity = NewPdfDict();
    identity->Set("Name", NewPdfName("Identity"));
    const auto putFirst = [&](const char* key, const IPtr<IPdfObj>& first) {
        const IPtr<IPdfObj> old = stream->Get(key);
        const IPtr<IPdfArray> all = NewPdfArray(), several = AsArray(old);
        all->Append(first);
        for (uint32_t i = 0; several && i < several->Size(); ++i) all->Append(several->Get(i));
        if (old && !several) all->Append(old);
        stream->Set(key, all);
    };
    putFirst("Filter", NewPdfName("Crypt"));
    putFirst("DecodeParms", identity);
}

}  // namespace

IncrementalUpdate::IncrementalUpdate(const IPtr<IPdfStream>& base, const std::string& password)
    : baseLength_(base->Size()),
      previous_(FindStartXref(base)),
      endsWithLine_(EndsWithLine(base)),
      endsWithStream_(IsStreamAt(base, previous_)),
      places_(LoadXref(base)),
      file_(base, password, 1) {
    if (!places_ || !file_.hasTrailer) throw StreamError("IncrSig: no trailer");
    if (!RefObjNum(file_.GetTrailer()->Get("Root"))) throw StreamError("IncrSig: no /Root ref");
    const int64_t size = std::max<int64_t>(GetIntOr(file_.GetTrailer()->Get("Size"), 0), file_.ObjectNumberLimit());
    if (size > kMaxObjectNumber) throw StreamError("IncrSig: bad /Size");
    nextNumber_ = static_cast<int32_t>(size);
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

IncrementalUpdate::Written IncrementalUpdate::Write() {
    // Offsets of a damaged file lead nowhere, and other readers would follow /Prev to them.
    if (file_.repairMode) throw StreamError("IncrSig: the file is damaged and cannot take an update");
    const IPtr<IPdfStream> out = NewMemoryPdfStream();
    if (!endsWithLine_) WriteToStream(out, "\n");
    Written written;
    {
        const SecurityHandlerState* security = file_.Security();
        const bool onlyHasLockedAttachments = security && security->PagesArePlain();
        std::optional<EncryptionScope> encryption;
        if (!onlyHasLockedAttachments) encryption.emplace(file_, std::string());
        for (const auto& [number, object] : objects_) {
            if (onlyHasLockedAttachments) SayThatItIsPlain(object);
            written.offsets[number] = static_cast<size_t>(out->Tell());
            WriteIndirectObject(out, static_cast<uint32_t>(number), GenerationOf(number), object);
        }
    }
    const int64_t start = baseLength_ + out->Tell();
    endsWithStream_ ? WriteStream(out, written.offsets) : WriteTable(out, written.offsets);
    WriteToStream(out, "startxref\n" + std::to_string(start) + "\n%%EOF\n");
    written.text.assign(reinterpret_cast<const char*>(MemoryStreamBytes(out)), static_cast<size_t>(out->Size()));
    return written;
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
void IncrementalUpdate::WriteTable(const IPtr<IPdfStream>& out, const std::map<int32_t, size_t>& offsets) const {
    WriteToStream(out, "xref\n");
    for (const auto& [first, count] : Subsections(offsets)) {
        WriteToStream(out, std::to_string(first) + ' ' + std::to_string(count) + '\n');
        for (int32_t number = first; number < first + count; ++number) {
            WriteXrefEntry(out, baseLength_ + static_cast<int64_t>(offsets.at(number)), GenerationOf(number), true);
        }
    }
    WriteToStream(out, "trailer\n");
    SerializeObject(*Trailer(nextNumber_), out);
    WriteToStream(out, "\n");
}

// A cross-reference stream (ISO 32000-2, 7.5.8).
void IncrementalUpdate::WriteStream(const IPtr<IPdfStream>& out, std::map<int32_t, size_t> offsets) const {
    constexpr int kWidths[] = {1, 5, 2};
    constexpr uint64_t kInUse = 1;
    offsets[nextNumber_] = static_cast<size_t>(out->Tell());  // the stream lists itself
    std::string rows;
    for (const auto& [number, offset] : offsets) {
        const uint64_t fields[] = {kInUse, static_cast<uint64_t>(baseLength_) + offset, GenerationOf(number)};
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
