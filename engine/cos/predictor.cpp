#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "engine/cos/filters.h"

namespace tavro {
namespace {

struct Rows {
    size_t rowBytes;
    size_t pixelBytes;  // at least 1
    int colors;
    int bits;
};

// Undo one filtered row in place. `above` is the decoded row before it; the two never overlap.

void UndoUp(uint8_t* __restrict row, const uint8_t* __restrict above, size_t size) {
    for (size_t i = 0; i < size; ++i) row[i] = static_cast<uint8_t>(row[i] + above[i]);
}

int Paeth(int a, int b, int c) {
    const int toA = std::abs(b - c), toB = std::abs(a - c), toC = std::abs(a + b - 2 * c);
    if (toA <= toB && toA <= toC) return a;
    return toB <= toC ? b : c;
}

// The last pixel stays in registers: each byte needs the one a pixel before it.
template <size_t kPixel>
void UndoLeftward(int type, uint8_t* __restrict row, const uint8_t* __restrict above, size_t size) {
    int left[kPixel] = {}, aboveLeft[kPixel] = {};
    const auto walk = [&](auto&& predict) {
        size_t i = 0;
        for (; i + kPixel <= size; i += kPixel) {
            for (size_t k = 0; k < kPixel; ++k) {
                const int up = above[i + k];
                left[k] = (row[i + k] + predict(left[k], up, aboveLeft[k])) & 0xFF;
                aboveLeft[k] = up;
                row[i + k] = static_cast<uint8_t>(left[k]);
            }
        }
        for (size_t k = 0; i < size; ++i, ++k) {
            row[i] = static_cast<uint8_t>(row[i] + predict(left[k], above[i], aboveLeft[k]));
        }
    };
    if (type == 1) walk([](int a, int, int) { return a; });
    if (type == 3) walk([](int a, int b, int) { return (a + b) / 2; });
    if (type == 4) walk([](int a, int b, int c) { return Paeth(a, b, c); });
}

void UndoPngRow(int type, uint8_t* row, const uint8_t* above, size_t size, size_t pixelBytes) {
    if (type == 2) return UndoUp(row, above, size);
    if (type != 1 && type != 3 && type != 4) return;
    switch (pixelBytes) {
        case 1:
            return UndoLeftward<1>(type, row, above, size);
        case 2:
            return UndoLeftward<2>(type, row, above, size);
        case 3:
            return UndoLeftward<3>(type, row, above, size);
        case 4:
            return UndoLeftward<4>(type, row, above, size);
        case 6:
            return UndoLeftward<6>(type, row, above, size);
        case 8:
            return UndoLeftward<8>(type, row, above, size);
        default:
            break;
    }
    for (size_t i = 0; i < size; ++i) {
        const int a = i >= pixelBytes ? row[i - pixelBytes] : 0;
        const int b = above[i];
        const int c = i >= pixelBytes ? above[i - pixelBytes] : 0;
        row[i] = static_cast<uint8_t>(row[i] + (type == 1 ? a : type == 3 ? (a + b) / 2 : Paeth(a, b, c)));
    }
}

// Every row begins with its filter type. Rows move forward over those bytes, so the decoded row before is always at
// hand and no second buffer is needed.
void UndoPng(std::string& data, const Rows& rows) {
    const size_t count = data.size() / (rows.rowBytes + 1);
    uint8_t* bytes = reinterpret_cast<uint8_t*>(data.data());
    const std::string white(count ? rows.rowBytes : 0, '\0');
    const uint8_t* above = reinterpret_cast<const uint8_t*>(white.data());
    for (size_t r = 0; r < count; ++r) {
        uint8_t* coded = bytes + r * (rows.rowBytes + 1);
        uint8_t* decoded = bytes + r * rows.rowBytes;
        UndoPngRow(coded[0], coded + 1, above, rows.rowBytes, rows.pixelBytes);
        std::memmove(decoded, coded + 1, rows.rowBytes);
        above = decoded;
    }
    data.resize(count * rows.rowBytes);
}

void UndoTiffRow(uint8_t* row, const Rows& rows) {
    const size_t colors = static_cast<size_t>(rows.colors);
    if (rows.bits == 8) {
        for (size_t i = colors; i < rows.rowBytes; ++i) row[i] = static_cast<uint8_t>(row[i] + row[i - colors]);
    } else if (rows.bits == 16) {
        for (size_t i = colors * 2; i + 1 < rows.rowBytes; i += 2) {
            const uint8_t* left = row + i - colors * 2;
            const int sum = (row[i] << 8 | row[i + 1]) + (left[0] << 8 | left[1]);
            row[i] = static_cast<uint8_t>(sum >> 8);
            row[i + 1] = static_cast<uint8_t>(sum);
        }
    } else if (rows.bits == 1 || rows.bits == 2 || rows.bits == 4) {
        const size_t bits = static_cast<size_t>(rows.bits);
        const int mask = (1 << bits) - 1;
        const auto shift = [&](size_t sample) { return 8 - bits - sample * bits % 8; };
        const size_t samples = rows.rowBytes * 8 / bits;
        for (size_t i = colors; i < samples; ++i) {
            const size_t left = i - colors;
            uint8_t& byte = row[i * bits / 8];
            const int sum = (byte >> shift(i)) + (row[left * bits / 8] >> shift(left));
            byte = static_cast<uint8_t>((byte & ~(mask << shift(i))) | (sum & mask) << shift(i));
        }
    }
}

}  // namespace

std::string ApplyPredictor(std::string data, int predictor, int columns, int colors, int bitsPerComponent) {
    if (predictor != 2 && predictor < 10) return data;
    const uint64_t bits = static_cast<uint64_t>(bitsPerComponent > 0 ? bitsPerComponent : 8);
    const uint64_t pixelBits = static_cast<uint64_t>(std::max(colors, 1)) * bits;
    // The sizes come from the file. A row longer than the data is no row, and a pixel cannot be longer than that.
    const uint64_t rowPixels = static_cast<uint64_t>(std::max(columns, 1));
    if (pixelBits / 8 > data.size() || rowPixels > (data.size() + 1) * 8 / pixelBits) return std::string();

    const Rows rows{static_cast<size_t>((rowPixels * pixelBits + 7) / 8), static_cast<size_t>((pixelBits + 7) / 8),
                    std::max(colors, 1), static_cast<int>(bits)};
    if (predictor >= 10) {
        UndoPng(data, rows);
    } else {
        data.resize(data.size() / rows.rowBytes * rows.rowBytes);
        for (size_t at = 0; at < data.size(); at += rows.rowBytes) {
            UndoTiffRow(reinterpret_cast<uint8_t*>(data.data()) + at, rows);
        }
    }
    return data;
}

}  // namespace tavro
