#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace tavro::jbig2 {

// Thrown inside the decoder where data makes no sense; it ends the segment.
struct Damage {};

// Work that a file may cause, in pixels. A few bytes can ask for any amount of it.
class Budget {
  public:
    explicit Budget(uint64_t pixels) : left_(pixels) {}
    void Spend(uint64_t pixels) {
        if (pixels > left_) throw Damage();
        left_ -= pixels;
    }

  private:
    uint64_t left_;
};

enum class CombineOp { Or = 0, And = 1, Xor = 2, Xnor = 3, Replace = 4 };

// Packed rows, each beginning with a byte, 1 = black. Bits behind the width are 0.
class Bitmap {
  public:
    Bitmap() = default;
    Bitmap(uint32_t width, uint32_t height, Budget& budget);

    uint32_t Width() const { return width_; }
    uint32_t Height() const { return height_; }
    size_t RowBytes() const { return rowBytes_; }
    uint8_t* Row(uint32_t y) { return data_.data() + y * rowBytes_; }
    const uint8_t* Row(uint32_t y) const { return data_.data() + y * rowBytes_; }

    void Fill(bool black);
    // Draws another bitmap with its corner at a place that may lie outside.
    void Combine(const Bitmap& source, int64_t x, int64_t y, CombineOp op);
    Bitmap Part(int64_t x, int64_t y, uint32_t width, uint32_t height, Budget& budget) const;

    // Turns each pixel of a row into a byte and back, for code that looks at single pixels.
    void UnpackRow(uint32_t y, uint8_t* pixels) const;
    void PackRow(uint32_t y, const uint8_t* pixels);

  private:
    uint32_t width_ = 0, height_ = 0;
    size_t rowBytes_ = 0;
    std::vector<uint8_t> data_;
};

using SharedBitmap = std::shared_ptr<const Bitmap>;

}  // namespace tavro::jbig2
