/*
 * Writes a picture as a GIF of one frame with a fixed palette, so no colours have to be gathered
 * first. Each pixel is matched to a palette index and fed to LzwPacker, which builds the code
 * stream in memory. Only when all rows have been read is the file put together around that stream
 * and written, so a missing row leaves no file behind. AppendPalette and NearestColor have to
 * agree on the order of the colours.
 */
#include <unordered_map>

#include "engine/image/files/image_writer.h"
#include "platform/base/byte_order.h"
#include "platform/base/files.h"

namespace tavro {
namespace {

using base::AppendLittleEndian;

constexpr uint32_t kIndexBits = 8, kColors = 1 << kIndexBits;
constexpr uint32_t kLevels = 6;  // of each component; the colours that are left over are greys
// 6 * 6 * 6 = 216 colours leave 40 greys.
constexpr uint32_t kCubeColors = kLevels * kLevels * kLevels, kGreys = kColors - kCubeColors;

void AppendPalette(std::string& file) {
    constexpr uint32_t kStep = 255 / (kLevels - 1);
    for (uint32_t i = 0; i < kCubeColors; ++i) {
        for (const uint32_t level : {i / kLevels / kLevels, i / kLevels % kLevels, i % kLevels})
            file += static_cast<char>(level * kStep);
    }
    for (uint32_t i = 0; i < kGreys; ++i) file.append(3, static_cast<char>(i * 255 / (kGreys - 1)));
}

uint32_t NearestColor(const uint8_t* rgb) {
    // Rounds to the nearest level: 128 among 6 levels gives (640 + 127) / 255 = 3, which the
    // palette shows as 153.
    const auto nearest = [](uint32_t value, uint32_t levels) { return (value * (levels - 1) + 127) / 255; };
    // The 40 greys are finer than the cube's 6, so 128 becomes 216 + 20 = 236.
    if (rgb[0] == rgb[1] && rgb[1] == rgb[2]) return kCubeColors + nearest(rgb[0], kGreys);
    return (nearest(rgb[0], kLevels) * kLevels + nearest(rgb[1], kLevels)) * kLevels + nearest(rgb[2], kLevels);
}

class LzwPacker {
  public:
    LzwPacker() { Restart(); }

    void Add(uint32_t index) {
        if (run_ != kNoRun) {
            // Looks up the run with one more index and, if it is new, enters it under the next
            // code in the same step; PutRun then moves next_ on.
            const auto [entry, isNew] = codes_.try_emplace(run_ << kIndexBits | index, next_);
            if (!isNew) {
                run_ = entry->second;
                return;
            }
            PutRun();
            if (next_ == kMostCodes) Restart();
        }
        run_ = index;
    }
    const std::string& Finish() {
        PutRun();
        // Needs at least one Add before, and may be called once.
        Put(kEnd);
        if (pendingBits_) bytes_ += static_cast<char>(pending_);
        return bytes_;
    }

  private:
    static constexpr uint32_t kClear = kColors, kEnd = kColors + 1, kMostCodes = 4095, kNoRun = UINT32_MAX;

    void Put(uint32_t code) {
        // Fewer than 8 bits are pending here, so a code of 12 bits fits.
        pending_ |= code << pendingBits_;
        for (pendingBits_ += width_; pendingBits_ >= 8; pendingBits_ -= 8, pending_ >>= 8)
            bytes_ += static_cast<char>(pending_);
    }
    void PutRun() {
        Put(run_);
        // A reader's table is one entry behind, so the width grows after the entry 512 is made
        // here, not 511.
        if (next_++ == 1u << width_) ++width_;
    }
    void Restart() {
        // Has to go out before the width is reset, as the reader still expects the old width.
        Put(kClear);
        codes_.clear();
        next_ = kEnd + 1;
        width_ = kIndexBits + 1;
    }

    std::unordered_map<uint32_t, uint32_t> codes_;  // by a run's code and the index that follows it
    uint32_t run_ = kNoRun, next_ = 0, width_ = kIndexBits + 1;
    uint32_t pending_ = 0, pendingBits_ = 0;
    std::string bytes_;
};

}  // namespace

bool WriteGifFile(const std::string& path, const PictureRows& picture) {
    constexpr int32_t kLongestSide = 0xFFFF;
    // Its low byte announces a palette of 256 colours; the two zero bytes above it are background
    // and aspect ratio.
    constexpr uint32_t kHasFullPalette = 0xF7;
    constexpr size_t kLongestBlock = 255;
    if (picture.width < 1 || picture.height < 1 || picture.width > kLongestSide || picture.height > kLongestSide)
        return false;
    LzwPacker packer;
    for (int32_t y = 0; y < picture.height; ++y) {
        const uint8_t* pixel = picture.row(y);
        if (!pixel) return false;
        for (int32_t x = 0; x < picture.width; ++x, pixel += 3) packer.Add(NearestColor(pixel));
    }
    const auto size = static_cast<uint32_t>(picture.width) | static_cast<uint32_t>(picture.height) << 16;
    std::string file = "GIF87a";
    AppendLittleEndian(file, size, 4);
    AppendLittleEndian(file, kHasFullPalette, 3);
    AppendPalette(file);
    file += ',';  // one image, at the top left corner, without a palette of its own
    AppendLittleEndian(file, 0, 4);
    AppendLittleEndian(file, size, 4);
    // No palette or interlacing for the image, then the number of root bits.
    file.append({0, kIndexBits});
    const std::string_view data = packer.Finish();
    for (size_t at = 0; at < data.size(); at += kLongestBlock) {
        const std::string_view block = data.substr(at, kLongestBlock);
        file.append(1, static_cast<char>(block.size())).append(block);
    }
    // An empty sub-block ends the codes, and the semicolon ends the file.
    return base::WriteFileSafely(path, file.append({0, ';'}));
}

}  // namespace tavro
