#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace tavro {

// Objects are numbered from 0 to 8,388,607.
constexpr int32_t kMaxObjectNumber = 0x7FFFFF;

// One element for every object number. Memory is taken in blocks, where numbers are used. Elements never move: any
// thread may find one while a single other thread adds more.
template <class T>
class SparseArray {
  public:
    SparseArray() = default;
    SparseArray(const SparseArray&) = delete;
    SparseArray& operator=(const SparseArray&) = delete;
    ~SparseArray() {
        for (auto& block : blocks_) delete[] block.load(std::memory_order_relaxed);
    }

    // Null where nothing was added near the number.
    T* Find(int32_t objNum) const {
        if (!IsValid(objNum)) return nullptr;
        T* block = blocks_[Index(objNum)].load(std::memory_order_acquire);
        return block ? block + objNum % kBlockSize : nullptr;
    }

    // Makes the element; null for an invalid number.
    T* Add(int32_t objNum) {
        if (!IsValid(objNum)) return nullptr;
        if (!Find(objNum)) blocks_[Index(objNum)].store(new T[kBlockSize](), std::memory_order_release);
        return Find(objNum);
    }

    // The number from which on there are no elements.
    int32_t Limit() const {
        size_t blocks = blocks_.size();
        while (blocks > 0 && !blocks_[blocks - 1].load(std::memory_order_acquire)) --blocks;
        return static_cast<int32_t>(blocks) * kBlockSize;
    }

  private:
    static constexpr int32_t kBlockSize = 4096;

    static bool IsValid(int32_t objNum) { return objNum >= 0 && objNum <= kMaxObjectNumber; }
    static size_t Index(int32_t objNum) { return static_cast<size_t>(objNum / kBlockSize); }

    std::array<std::atomic<T*>, (kMaxObjectNumber + 1) / kBlockSize> blocks_{};
};

}  // namespace tavro
