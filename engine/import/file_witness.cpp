/*
 * Keeps a file open for the object's lifetime and holds a copy of its last bytes, 64 KiB at most.
 */
#include "engine/import/file_witness.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>

namespace tavro {

// ReadEnd uses descriptor_ and size_, so end_ must be initialized after both.
FileWitness::FileWitness(const std::string& path, int64_t size)
    : descriptor_(open(path.c_str(), O_RDONLY | O_CLOEXEC)), size_(size), end_(ReadEnd()) {}

FileWitness::~FileWitness() {
    if (descriptor_ >= 0) close(descriptor_);
}

std::string FileWitness::ReadEnd() const {
    constexpr int64_t kComparedBytes = 64 << 10;
    // With 100000 bytes, reading starts at 34464.
    const int64_t start = std::max<int64_t>(size_ - kComparedBytes, 0);
    std::string end(static_cast<size_t>(size_ - start), '\0');
    // A failed read returns -1 and leaves the string empty.
    end.resize(static_cast<size_t>(std::max<ssize_t>(pread(descriptor_, end.data(), end.size(), start), 0)));
    return end;
}

}  // namespace tavro
