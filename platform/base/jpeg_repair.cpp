#include "platform/base/jpeg_repair.h"

#include <algorithm>
#include <bit>

#include "platform/base/byte_order.h"

namespace base {
namespace {

constexpr uint8_t kDht = 0xC4, kDac = 0xCC, kSoi = 0xD8, kEoi = 0xD9, kSos = 0xDA, kDqt = 0xDB, kDnl = 0xDC,
                  kDri = 0xDD, kJfif = 0xE0, kAdobe = 0xEE, kComment = 0xFE;
constexpr uint32_t kMaxSide = 65500;
constexpr size_t kFrameComponents = 6;  // where they start, with three bytes each

bool IsFrame(uint8_t marker) {
    return marker >= 0xC0 && marker <= 0xCA && marker != kDht && marker != 0xC8;
}

uint8_t At(std::string_view data, size_t at) {
    return at < data.size() ? static_cast<uint8_t>(data[at]) : 0;
}

// Finds the next marker. Skips all else: stuffed and filling bytes, restart markers, and codes that mean nothing.
size_t FindMarker(std::string_view data, size_t at) {
    for (; (at = data.find('\xFF', at)) != std::string_view::npos; ++at) {
        const uint8_t code = At(data, at + 1);
        if (code >= 0xC0 && code != 0xFF && (code < 0xD0 || code > 0xD7)) return at;
    }
    return data.size();
}

class Repair {
  public:
    Repair(std::string_view data, uint32_t width, uint32_t height, bool isHeightWrong)
        : data_(data), width_(width), height_(height), isHeightWrong_(isHeightWrong) {}

    std::string Run() {
        for (size_t at = FindMarker(data_, 0); at + 4 <= data_.size(); at = FindMarker(data_, at)) {
            const uint8_t marker = At(data_, at + 1);
            if (marker == kEoi && hasScan_) break;
            at += marker == kSoi || marker == kEoi ? 2 : 4 + Segment(marker, at + 4);
        }
        return out_ + "\xFF\xD9";
    }

  private:
    // Returns how many bytes it has taken. What tells its own length is not measured by the one in front of it.
    size_t Segment(uint8_t marker, size_t start) {
        const std::string_view rest = data_.substr(start);
        const size_t length = std::max<size_t>(BigEndianReader(data_, start - 2).U16(), 2) - 2;
        if (IsFrame(marker)) return Frame(marker, rest);
        if (marker == kSos) return Scan(rest);
        if (marker == kDqt || marker == kDht) return Tables(marker, rest);
        if (marker == kDri) return Put(marker, rest.substr(0, 2));
        if (marker == kDac) return Put(marker, rest.substr(0, length));
        if ((marker == kJfif && rest.starts_with("JFIF")) || (marker == kAdobe && rest.starts_with("Adobe"))) {
            Put(marker, rest.substr(0, 14));
        }
        // Other segments may hold a small picture with markers of its own: they are skipped whole if they can be.
        const bool isSkipped = (marker >= kJfif && marker <= 0xEF) || marker == kComment;
        return isSkipped && At(rest, length) == 0xFF && At(rest, length + 1) >= 0xC0 ? length : 0;
    }

    size_t Put(uint8_t marker, std::string_view content) {
        out_ += {'\xFF', static_cast<char>(marker)};
        AppendBigEndian(out_, static_cast<uint32_t>(content.size() + 2), 2);
        out_ += content;
        return content.size();
    }

    size_t Tables(uint8_t marker, std::string_view rest) {
        size_t at = 0;
        // The first byte has the kind of table and its number.
        while (at < rest.size() && (At(rest, at) & ~0x13) == 0) {
            size_t size = At(rest, at) >> 4 ? 129 : 65;
            if (marker == kDht) {
                size = 17;
                for (size_t i = 1; i <= 16; ++i) size += At(rest, at + i);
            }
            if (size > 17 + 256 || size == 17 || size > rest.size() - at) break;
            if (marker == kDqt) quantizations_ |= 1u << (At(rest, at) & 3);
            at += Put(marker, rest.substr(at, size));
        }
        return at;
    }

    // Reads a frame's header. Before the first scan a later frame replaces an earlier one, which was that of a preview.
    size_t Frame(uint8_t marker, std::string_view rest) {
        const size_t count = At(rest, kFrameComponents - 1), size = kFrameComponents + 3 * count;
        if (hasScan_ || count < 1 || count > 4 || size > rest.size()) return 0;
        frameMarker_ = marker;
        frame_ = rest.substr(0, size);
        return size;
    }

    void PutFrame(std::string_view scans) {
        BigEndianReader size(frame_, 1);
        const uint32_t height = size.U16(), width = size.U16();
        const uint32_t lines = FindJpegLineCount(scans);
        if (lines > 0 || height == 0 || height > kMaxSide || isHeightWrong_) {
            StoreBigEndian(frame_, 1, std::min(lines > 0 ? lines : height_, kMaxSide), 2);
        }
        if (width == 0 || width > kMaxSide) StoreBigEndian(frame_, 3, std::min(width_, kMaxSide), 2);
        for (size_t at = kFrameComponents + 2; at < frame_.size(); at += 3) {
            const bool exists = At(frame_, at) < 4 && quantizations_ >> At(frame_, at) & 1;
            if (!exists) frame_[at] = static_cast<char>(std::bit_width(quantizations_ >> 1));
        }
        Put(frameMarker_, frame_);
    }

    size_t Scan(std::string_view rest) {
        const size_t count = At(rest, 0), size = 4 + 2 * count;
        if (frame_.empty() || count < 1 || count > At(frame_, kFrameComponents - 1) || size > rest.size()) return 0;
        if (!hasScan_) PutFrame(rest.substr(size));
        hasScan_ = true;
        std::string header(rest.substr(0, size));
        // A scan of all components has them in the order of the frame, whatever it calls them.
        for (size_t i = 0; count == At(frame_, kFrameComponents - 1) && i < count; ++i) {
            header[1 + 2 * i] = frame_[kFrameComponents + 3 * i];
        }
        Put(kSos, header);
        const size_t end = FindMarker(rest, size);
        out_ += rest.substr(size, end - size);
        return end;
    }

    const std::string_view data_;
    const uint32_t width_, height_;
    const bool isHeightWrong_;
    std::string out_ = "\xFF\xD8";
    std::string frame_;
    uint8_t frameMarker_ = 0;
    unsigned quantizations_ = 0;  // a bit for each table that there is
    bool hasScan_ = false;
};

}  // namespace

uint32_t FindJpegLineCount(std::string_view scans) {
    BigEndianReader reader(scans, FindMarker(scans, 0) + 1);
    return reader.U8() == kDnl && reader.U16() == 4 ? reader.U16() : 0;
}

std::string RepairJpeg(std::string_view data, uint32_t width, uint32_t height, bool isHeightWrong) {
    return Repair(data, width, height, isHeightWrong).Run();
}

}  // namespace base
