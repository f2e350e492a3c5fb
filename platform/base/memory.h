#pragma once

#include <cstddef>
#include <memory>
#include <new>
#include <vector>

// Pages, pictures and decoded streams are blocks of megabytes that are used once. The system hands memory out in pieces
// of 4 KiB, each at the price of a trip into the kernel, which can take longer than the work itself. Their buffers
// therefore ask for pages of 2 MiB, here.
namespace base {

// How the heap grows and shrinks. Every program of ours calls it first.
void SetUpHeap();
// Gives the system the memory that lies unused between blocks. It takes some milliseconds.
void ReleaseFreeMemory();

struct FreeBlock {
    void operator()(void* memory) const;
};
void* AllocateBlock(size_t size);  // not cleared; null when there is no memory
size_t BlockBytes(size_t size);    // what such a block takes

template <class T>
struct BlockAllocator {
    using value_type = T;

    BlockAllocator() = default;
    template <class Other>
    BlockAllocator(const BlockAllocator<Other>&) {}

    T* allocate(size_t count) {
        if (void* memory = AllocateBlock(count * sizeof(T))) return static_cast<T*>(memory);
        throw std::bad_alloc();
    }
    void deallocate(T* memory, size_t) { FreeBlock()(memory); }
    friend bool operator==(BlockAllocator, BlockAllocator) { return true; }
};

template <class T>
using BlockVector = std::vector<T, BlockAllocator<T>>;

void AskForHugePages(void* memory, size_t size);

// Reserves large pages for the data of a stream or an image, which is a plain string or vector wherever it goes.
template <class Bytes>
void ReserveBlock(Bytes& bytes, size_t size) {
    bytes.reserve(size);
    AskForHugePages(bytes.data(), size);
}

}  // namespace base
