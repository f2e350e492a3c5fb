/*
 * Writes a PDF front to back in one pass. A number is given out first and its object is written
 * later, so objects can refer to each other before either is in the file. Write sends an object
 * straight to the output or, in the compact layout, adds it to a text that goes out as one object
 * stream once it is full. Both ways record the object's place by its number. Finish flushes the
 * collected text and turns these places into a cross-reference table or stream, so it has to be
 * the last call.
 */
#include "engine/cos/file_writer.h"

#include <string>

#include "engine/cos/filters.h"
#include "engine/cos/security.h"
#include "engine/cos/serialize.h"

namespace tavro {
namespace {

// A reader that needs one object of an object stream has to decode the whole stream.
constexpr size_t kObjectsInStream = 200;
constexpr int64_t kBytesInStream = 256 << 10;

// The view owns nothing, so it must not outlive the memory stream.
std::string_view BytesOf(const IPtr<IPdfStream>& memory) {
    return {reinterpret_cast<const char*>(MemoryStreamBytes(memory)), static_cast<size_t>(memory->Size())};
}

IPtr<IPdfStreamObj> NewCompressedStream(const std::string& data, const char* type) {
    const IPtr<IPdfStreamObj> stream = NewPdfStreamObj();
    stream->Set("Type", NewPdfName(type));
    stream->Set("Filter", NewPdfName("FlateDecode"));
    constexpr int kFastest = 2;  // dictionaries are much alike, so a longer search gains little
    const std::string compressed = DeflateBuffer(data, kFastest);
    stream->SetData(compressed.data(), compressed.size());
    return stream;
}

}  // namespace

FileWriter::FileWriter(IPtr<IPdfStream> out, std::string_view version, FileLayout layout,
                       std::span<const std::string> comments)
    : out_(std::move(out)), layout_(layout) {
    // Bytes above 127 tell programs that pass files on that this one is not text.
    WriteToStream(out_, "%PDF-" + std::string(version) + "\n%\xE2\xE3\xCF\xD3\n");
    // A line end would put the rest of the text outside the comment, so it is cut there: "a\nb"
    // gives "%a".
    for (const std::string& comment : comments) {
        WriteToStream(out_, "%" + comment.substr(0, comment.find_first_of("\r\n")) + "\n");
    }
}

uint32_t FileWriter::Add(const IPtr<IPdfObj>& object) {
    const uint32_t number = Allocate();
    Write(number, object);
    return number;
}

// The first call for a number makes the dictionary and later ones return the same, so several
// callers can add to it. They have to be done before Write gets that number.
IPtr<IPdfDict> FileWriter::ExtraEntries(uint32_t number) {
    IPtr<IPdfDict>& entries = extraEntries_[number];
    return entries ? entries : entries = NewPdfDict();
}

void FileWriter::Write(uint32_t number, const IPtr<IPdfObj>& object) {
    // Extracting removes the entries, so the call below with the merged copy finds none and goes
    // on to the layout. The copy keeps them out of the caller's object.
    if (const auto extra = extraEntries_.extract(number); extra && object->Type() == kPdfDict) {
        const IPtr<IPdfDict> dict = CopyOfDict(AsDict(object));
        SetEntries(dict, extra.mapped());
        return Write(number, dict);
    }
    // PDF allows no stream inside an object stream.
    if (layout_ == FileLayout::Compact && object->Type() != kPdfStream) {
        Pack(number, object);
    } else {
        WritePlain(number, object);
    }
}

void FileWriter::WritePlain(uint32_t number, const IPtr<IPdfObj>& object) {
    // Taken before anything is written, as it has to lead to the object's first byte.
    slots_.SetOffset(number, out_->Tell());
    const IPtr<IPdfStreamObj> stream = isMetadataPlain_ ? AsStream(object) : nullptr;
    if (!stream || GetNameStr(stream->Get("Type")) != "Metadata") {
        return WriteIndirectObject(out_, number, 0, hasLockedAttachments_ ? BesideLockedAttachments(object) : object);
    }
    WritePlainObject(out_, number, 0, stream);
}

void FileWriter::Pack(uint32_t number, const IPtr<IPdfObj>& object) {
    if (!packedText_) packedText_ = NewMemoryPdfStream();
    // Counted from the start of the collected text, not of the file.
    packed_.push_back({number, packedText_->Tell()});
    SerializeObject(*object, packedText_);
    // Without the space, the numbers 12 and 7 would read as 127.
    WriteToStream(packedText_, " ");
    if (packed_.size() == kObjectsInStream || packedText_->Size() >= kBytesInStream) WritePacked();
}

void FileWriter::WritePacked() {
    if (packed_.empty()) return;
    // The stream takes its number before the table is resized, so that the table covers it too.
    const uint32_t streamNumber = Allocate();
    places_.resize(slots_.Size());
    std::string index;
    for (size_t i = 0; i < packed_.size(); ++i) {
        const auto& [number, offset] = packed_[i];
        places_[number] = {streamNumber, static_cast<uint16_t>(i)};
        // If objects 5 and 9 are packed and the first takes 10 bytes, this gives "5 0 9 11 ". That
        // is 9 bytes long, so /First is 9 and object 9 begins at byte 9 + 11 = 20 of the decoded
        // stream.
        index += std::to_string(number) + ' ' + std::to_string(offset) + ' ';
    }
    const IPtr<IPdfStreamObj> stream = NewCompressedStream(index + std::string(BytesOf(packedText_)), "ObjStm");
    stream->Set("N", NewPdfInt(static_cast<int64_t>(packed_.size())));
    stream->Set("First", NewPdfInt(static_cast<int64_t>(index.size())));
    WritePlain(streamNumber, stream);
    packed_.clear();
    packedText_ = {};
}

void FileWriter::Finish(const IPtr<IPdfDict>& trailer) {
    // This may still take a number and write an object, both of which the cross-reference data has
    // to include.
    WritePacked();
    int64_t start;
    if (layout_ == FileLayout::Compact) {
        start = WriteCrossReferenceStream(trailer);
    } else {
        start = slots_.WriteXrefSection(out_);
        trailer->Set("Size", NewPdfInt(slots_.Size()));
        WriteToStream(out_, "trailer\n");
        SerializeObject(*trailer, out_);
        WriteToStream(out_, "\n");
    }
    WriteToStream(out_, "startxref\n" + std::to_string(start) + "\n%%EOF\n");
    out_->Flush();
}

// The stream lists itself, so its number and offset are set before the entries are built. It also
// replaces the trailer, whose entries go into its dictionary.
int64_t FileWriter::WriteCrossReferenceStream(const IPtr<IPdfDict>& trailer) {
    const uint32_t number = Allocate();
    const int64_t start = out_->Tell();
    slots_.SetOffset(number, start);
    places_.resize(slots_.Size());
    // No object begins behind this one, so its offset decides the width. 5000000000 shifted right
    // by 32 bits leaves 1, which asks for a fifth byte.
    int offsetWidth = 4;
    while (offsetWidth < 8 && start >> (8 * offsetWidth)) ++offsetWidth;

    std::string entries;
    for (uint32_t i = 0; i < slots_.Size(); ++i) {
        const XrefSlot& slot = slots_.Slots()[i];
        const PackedPlace& place = places_[i];
        // Kind 2 is followed by the object stream's number and the index in it, kind 1 by offset
        // and generation. Kind 0 is a free number.
        const int kind = place.stream ? 2 : slot.inUse ? 1 : 0;
        AppendXrefField(entries, static_cast<uint64_t>(kind), 1);
        AppendXrefField(entries, place.stream ? place.stream : static_cast<uint64_t>(slot.offset), offsetWidth);
        AppendXrefField(entries, place.stream ? place.index : slot.generation, 2);
    }
    const IPtr<IPdfStreamObj> stream = NewCompressedStream(entries, "XRef");
    const IPtr<IPdfArray> widths = NewPdfArray();
    for (const int width : {1, offsetWidth, 2}) widths->Append(NewPdfInt(width));
    stream->Set("Size", NewPdfInt(slots_.Size()));
    stream->Set("W", widths);
    for (uint32_t i = 0; i < trailer->Count(); ++i) stream->Set(trailer->KeyAt(i), trailer->ValueAt(i));
    WriteIndirectObject(out_, number, 0, stream);
    return start;
}

IPtr<IPdfObj> Reference(uint32_t number) {
    return NewPdfRef(static_cast<int32_t>(number), 0);
}

}  // namespace tavro
