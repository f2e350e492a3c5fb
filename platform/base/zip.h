#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace base {

// A deflate stream without header and checksum.
bool DeflateRaw(std::string_view input, std::string& output);

// A ZIP archive without ZIP64 records. Names are UTF-8, with "/" and without a leading one.
class ZipWriter {
  public:
    void AddEntry(std::string_view name, std::string_view data);
    // The bytes since the last call, for a caller that writes the archive while it grows.
    std::string TakeOutput();
    // The archive, or what is left of it after TakeOutput. Empty when the entries went beyond the format's 65,535 or
    // 4 GiB. The writer is then ready for another.
    std::string Finish();

  private:
    struct ZipEntry {
        std::string name;
        uint32_t crc, compressedSize, size, offset, method;
    };
    void AppendDescription(const ZipEntry& entry, uint32_t time);
    uint64_t Position() const { return taken_ + output_.size(); }

    std::vector<ZipEntry> entries_;
    std::string output_;
    uint64_t taken_ = 0;
    bool overflow_ = false;
};

}  // namespace base
