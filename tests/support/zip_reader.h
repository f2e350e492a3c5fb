/*
 * Unpacks a ZIP archive strictly, so that a test can trust the entries it gets: signatures,
 * positions, sizes and checksums are compared on the way from the end record through the central
 * directory to the data.
 */
#pragma once

#include <zlib.h>

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

struct UnpackedEntry {
    std::string name, data;
    bool deflated;
};

// The entries of an archive as its central directory leads to them. Throws when anything does not add up.
inline std::vector<UnpackedEntry> ReadZip(const std::string& archive) {
    // Little-endian, read from the last byte down: 50 4B 05 06 gives 0x06054B50. at() throws
    // beyond the archive.
    const auto number = [&](size_t at, size_t bytes) {
        uint32_t value = 0;
        while (bytes > 0) value = value << 8 | static_cast<uint8_t>(archive.at(at + --bytes));
        return value;
    };
    const auto require = [](bool condition) {
        if (!condition) throw std::runtime_error("damaged archive");
    };
    // The end record has 22 bytes if no comment follows it, so an archive with one is refused.
    const size_t end = archive.size() - 22;
    size_t at = number(end + 16, 4);
    require(number(end, 4) == 0x06054B50 && at + number(end + 12, 4) == end);
    std::vector<UnpackedEntry> entries(number(end + 10, 2));
    for (UnpackedEntry& entry : entries) {
        const size_t local = number(at + 42, 4), nameSize = number(at + 28, 2);
        require(number(at, 4) == 0x02014B50 && number(local, 4) == 0x04034B50);
        constexpr uint32_t kSizesFollow = 8;  // behind the data, as programs do that write without looking back
        // The 16 bytes are checksum, both sizes and the lengths of name and extra field, in the
        // same order in both headers.
        require((number(at + 8, 2) & kSizesFollow) || archive.substr(at + 16, 16) == archive.substr(local + 14, 16));
        const size_t data = local + 30 + nameSize + number(local + 28, 2);
        entry = {archive.substr(at + 46, nameSize), archive.substr(data, number(at + 20, 4)), number(at + 10, 2) == 8};
        if (entry.deflated) {
            std::string packed = std::move(entry.data);
            entry.data.assign(number(at + 24, 4), '\0');
            z_stream stream{};
            stream.next_in = reinterpret_cast<Bytef*>(packed.data());
            stream.avail_in = static_cast<uInt>(packed.size());
            stream.next_out = reinterpret_cast<Bytef*>(entry.data.data());
            stream.avail_out = static_cast<uInt>(entry.data.size());
            // -15 means raw deflate without a zlib header. Z_STREAM_END comes only if the whole
            // output fits the size stated in the directory.
            require(inflateInit2(&stream, -15) == Z_OK && inflate(&stream, Z_FINISH) == Z_STREAM_END);
            inflateEnd(&stream);
        }
        // Also catches data cut short by the archive's end, where substr gives less without
        // throwing.
        require(crc32_z(0, reinterpret_cast<const Bytef*>(entry.data.data()), entry.data.size()) == number(at + 16, 4));
        at += 46 + nameSize + number(at + 30, 2) + number(at + 32, 2);
    }
    return entries;
}
