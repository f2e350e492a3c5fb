#include "platform/base/memory.h"

#include <malloc.h>
#include <sys/mman.h>

#include <algorithm>
#include <cstdlib>

namespace base {
namespace {

constexpr size_t kHugePage = size_t{2} << 20;
constexpr size_t kWorthIt = kHugePage * 3 / 4;  // of a huge page has to be used

size_t InHugePages(size_t size) {
    return (size + kHugePage - kWorthIt) / kHugePage * kHugePage;
}

}  // namespace

void SetUpHeap() {
    // A block as large as the picture of a whole page in a small window goes back to the system when it is freed.
    // Otherwise each thread keeps the holes that its pictures have left.
    mallopt(M_MMAP_THRESHOLD, 512 << 10);
    // Left alone, the heap of a thread grows by a system call for every few pages, which stops the other threads too.
    mallopt(M_TOP_PAD, 4 << 20);
}

void ReleaseFreeMemory() {
    malloc_trim(0);
}

void FreeBlock::operator()(void* memory) const {
    std::free(memory);
}

void* AllocateBlock(size_t size) {
    if (size < kWorthIt) return std::malloc(std::max<size_t>(size, 1));
    void* memory = nullptr;
    if (posix_memalign(&memory, kHugePage, BlockBytes(size)) != 0) return nullptr;
    AskForHugePages(memory, BlockBytes(size));
    return memory;
}

size_t BlockBytes(size_t size) {
    return std::max(size, InHugePages(size));
}

void AskForHugePages(void* memory, size_t size) {
    if (std::align(kHugePage, kHugePage, memory, size)) madvise(memory, size / kHugePage * kHugePage, MADV_HUGEPAGE);
}

}  // namespace base
