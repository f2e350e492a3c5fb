#include <malloc.h>
#include <sys/mman.h>

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <new>

#include "platform/base/system.h"

// Pages, pictures and decoded streams are blocks of megabytes that are used once. The system hands memory out in pieces
// of 4 KiB, each at the price of a trip into the kernel, which can take longer than the work itself. Large blocks
// therefore ask for pages of 2 MiB. Sanitizers keep their own allocator.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

namespace {

constexpr std::size_t kHugePage = std::size_t{2} << 20;
constexpr std::size_t kWorthIt = kHugePage * 3 / 4;  // of a huge page has to be used

// Left alone, the heap of a thread grows by a system call for every few pages, which stops the other threads too. What
// it gains in one step costs nothing until it is used.
constexpr int kHeapStep = 32 << 20;
[[maybe_unused]] const bool kHeapIsSetUp = mallopt(M_TOP_PAD, kHeapStep) && mallopt(M_MMAP_THRESHOLD, kHeapStep);

std::size_t InHugePages(std::size_t size) {
    return (size + kHugePage - kWorthIt) / kHugePage * kHugePage;
}

void* Allocate(std::size_t size, std::size_t alignment) {
    if (size < kWorthIt || alignment > kHugePage) {
        return alignment > alignof(std::max_align_t) ? std::aligned_alloc(alignment, size)
                                                     : std::malloc(size ? size : 1);
    }
    const std::size_t huge = InHugePages(size);
    void* memory = std::aligned_alloc(kHugePage, huge < size ? size : huge);
    if (memory) madvise(memory, huge, MADV_HUGEPAGE);  // only a wish
    return memory;
}

void* AllocateOrThrow(std::size_t size, std::size_t alignment) {
    while (true) {
        if (void* memory = Allocate(size, alignment)) return memory;
        const std::new_handler handler = std::get_new_handler();
        if (!handler) throw std::bad_alloc();
        handler();
    }
}

}  // namespace

std::size_t base::BlockBytes(std::size_t size) {
    return size < kWorthIt ? size : std::max(size, InHugePages(size));
}

void* operator new(std::size_t size) {
    return AllocateOrThrow(size, 1);
}
void* operator new(std::size_t size, std::align_val_t alignment) {
    return AllocateOrThrow(size, static_cast<std::size_t>(alignment));
}
void operator delete(void* memory) noexcept {
    std::free(memory);
}
void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}
void operator delete(void* memory, std::align_val_t) noexcept {
    std::free(memory);
}
void operator delete(void* memory, std::size_t, std::align_val_t) noexcept {
    std::free(memory);
}

#else

std::size_t base::BlockBytes(std::size_t size) {
    return size;
}

#endif
