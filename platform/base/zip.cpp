/*
 * Builds a zip archive in memory. AddEntry writes a local header and the data at once and
 * remembers the entry; Finish writes the central directory from those entries and the end record.
 * TakeOutput may be called in between to hand over what is ready, and taken_ counts it. Once a
 * limit is passed overflow_ stays set, further entries are ignored and Finish gives an empty
 * string.
 */
#include "platform/base/zip.h"

#include <zlib.h>

#include <algorithm>
#include <utility>

#include "platform/base/byte_order.h"
#include "platform/base/system.h"

namespace base {
namespace {

constexpr uint32_t kVersion = 20, kUtf8Name = 0x0800, kStored = 0, kDeflated = 8;
constexpr size_t kLeastToCompress = 64;

// The time of day in the low half, the date in the high one.
uint32_t DosTimeNow() {
    const LocalTime now = LocalTimeNow();
    // Seconds are kept in steps of two: 13:45:31 is stored as 13, 45 and 15.
    const int time = now.hour << 11 | now.minute << 5 | now.second / 2;
    const int date = std::max(now.year - 1980, 0) << 9 | now.month << 5 | now.day;
    return static_cast<uint32_t>(date) << 16 | static_cast<uint32_t>(time);
}

const Bytef* BytesOf(std::string_view data) {
    return reinterpret_cast<const Bytef*>(data.data());
}

}  // namespace

bool DeflateRaw(std::string_view input, std::string& output) {
    // The negative window makes zlib leave out its own header and checksum, as a zip entry needs
    // it.
    constexpr int kLevel = 6, kRawWindow = -15, kMemoryLevel = 8;
    z_stream stream{};
    if (input.size() > INT32_MAX) return false;
    if (deflateInit2(&stream, kLevel, Z_DEFLATED, kRawWindow, kMemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK) return false;
    // Room for the worst case, so that one call with Z_FINISH can complete the stream.
    output.resize(deflateBound(&stream, input.size()) + 16);
    stream.next_in = const_cast<Bytef*>(BytesOf(input));
    stream.avail_in = static_cast<uInt>(input.size());
    stream.next_out = reinterpret_cast<Bytef*>(output.data());
    stream.avail_out = static_cast<uInt>(output.size());
    const bool complete = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    output.resize(complete ? stream.total_out : 0);
    deflateEnd(&stream);
    return complete;
}

// What the local and the central header of an entry have in common.
void ZipWriter::AppendDescription(const ZipEntry& entry, uint32_t time) {
    // The order and widths are those of the zip format. The sizes are known by now, because
    // AddEntry compresses before it writes the header.
    for (const uint32_t value : {kVersion, kUtf8Name, entry.method}) AppendLittleEndian(output_, value, 2);
    for (const uint32_t value : {time, entry.crc, entry.compressedSize, entry.size}) {
        AppendLittleEndian(output_, value, 4);
    }
    AppendLittleEndian(output_, static_cast<uint32_t>(entry.name.size()), 2);
    AppendLittleEndian(output_, 0, 2);  // no extra field
}

void ZipWriter::AddEntry(std::string_view name, std::string_view data) {
    // Checked before the casts below, which would cut off larger values. The format has 16 bits
    // for the number of entries and the length of a name, and 32 for sizes and offsets.
    overflow_ |= entries_.size() == UINT16_MAX || name.size() > UINT16_MAX || data.size() >= UINT32_MAX ||
                 Position() >= UINT32_MAX;
    if (overflow_) return;
    std::string packed;
    // Short data, data that DeflateRaw refuses and data that does not shrink are stored as they
    // are.
    const bool pays = data.size() >= kLeastToCompress && DeflateRaw(data, packed) && packed.size() < data.size();
    const std::string_view stored = pays ? std::string_view(packed) : data;
    // Before anything is written, so that the offset is that of the local header. The checksum is
    // of the data before compression.
    entries_.push_back({.name = std::string(name),
                        .crc = static_cast<uint32_t>(crc32_z(0, BytesOf(data), data.size())),
                        .compressedSize = static_cast<uint32_t>(stored.size()),
                        .size = static_cast<uint32_t>(data.size()),
                        .offset = static_cast<uint32_t>(Position()),
                        .method = pays ? kDeflated : kStored});
    output_ += "PK\3\4";
    AppendDescription(entries_.back(), DosTimeNow());
    output_.append(name).append(stored);
}

std::string ZipWriter::TakeOutput() {
    // Before the exchange, which empties output_.
    taken_ += output_.size();
    return std::exchange(output_, {});
}

std::string ZipWriter::Finish() {
    const uint64_t directory = Position();
    const uint32_t now = DosTimeNow();
    for (const ZipEntry& entry : entries_) {
        output_ += "PK\1\2";
        AppendLittleEndian(output_, kVersion, 2);
        AppendDescription(entry, now);
        output_.append(10, '\0');  // comment length, disk, attributes
        AppendLittleEndian(output_, entry.offset, 4);
        output_ += entry.name;
    }
    const uint64_t directorySize = Position() - directory;
    output_.append("PK\5\6").append(4, '\0');
    // Entries on this disk and entries in all, which are the same here.
    for (int i = 0; i < 2; ++i) AppendLittleEndian(output_, static_cast<uint32_t>(entries_.size()), 2);
    AppendLittleEndian(output_, static_cast<uint32_t>(directorySize), 4);
    AppendLittleEndian(output_, static_cast<uint32_t>(directory), 4);
    AppendLittleEndian(output_, 0, 2);  // no comment

    // After TakeOutput this is only the rest of the archive. An empty string can only mean
    // failure, since even an archive without entries has its end record.
    std::string archive = overflow_ || Position() > UINT32_MAX ? std::string() : std::move(output_);
    *this = {};
    return archive;
}

}  // namespace base
