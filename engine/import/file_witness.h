#pragma once

#include <cstdint>
#include <string>

namespace tavro {

// Tells whether a file that is read from its disk piece by piece still is what was opened. It goes by the file's last
// bytes, where the trailer stands, so an update behind them, a new date or another file under its name do not count.
class FileWitness {
  public:
    FileWitness(const std::string& path, int64_t size);
    ~FileWitness();
    FileWitness(const FileWitness&) = delete;
    FileWitness& operator=(const FileWitness&) = delete;

    // False when the file was cut or written over, or its disk is gone.
    bool IsUnchanged() const { return ReadEnd() == end_; }

  private:
    std::string ReadEnd() const;

    const int descriptor_;
    const int64_t size_;
    const std::string end_;
};

}  // namespace tavro
