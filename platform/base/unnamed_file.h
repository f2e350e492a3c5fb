#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

namespace base {

// A file on the disk of the user's cache that has no name there: nobody else finds it, and its room is free again when
// the last one that has it open lets go, however the program ends.
class UnnamedFile {
  public:
    explicit UnnamedFile(uint64_t bytes);  // that it will hold
    ~UnnamedFile();
    UnnamedFile(const UnnamedFile&) = delete;
    UnnamedFile& operator=(const UnnamedFile&) = delete;

    // Both ways to write are false once something could not be written, read, or `goesOn` has said no.
    bool Write(std::string_view bytes);
    bool CopyFrom(const std::string& path, const std::function<bool(int64_t done, int64_t total)>& goesOn);
    // A path by which this process can open the file while this object lives. What has been opened stays.
    std::string Path() const;

  private:
    const int descriptor_;
};

}  // namespace base
