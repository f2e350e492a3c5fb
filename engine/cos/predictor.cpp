#include <algorithm>
#include <bit>
#include <cstring>
#include <type_traits>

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

// One pixel of up to eight bytes, each in a lane of its own: the bytes of a pixel do not depend on each other, but each
// needs the pixel before it. A single byte is a plain number.
using Lanes = int16_t __attribute__((vector_size(16)));
using Bytes = uint8_t __attribute__((vector_size(8)));
template <size_t kPixel>
using Pixel = std::conditional_t<kPixel == 1, int, Lanes>;

// Loads a pixel through a number and not through memory, which would have to wait for the pixel written just before.
template <size_t kPixel>
Pixel<kPixel> Load(const uint8_t* pixel) {
    uint64_t number = 0;
    for (size_t i = 0; i < kPixel; ++i) number |= uint64_t{pixel[i]} << 8 * i;
    if constexpr (kPixel == 1) {
        return static_cast<int>(number);
    } else {
        return __builtin_convertvector(std::bit_cast<Bytes>(number), Lanes);
    }
}

template <size_t kPixel>
void Store(Pixel<kPixel> value, uint8_t* pixel) {
    if constexpr (kPixel == 1) {
        *pixel = static_cast<uint8_t>(value);
    } else {
        const uint64_t number = std::bit_cast<uint64_t>(__builtin_convertvector(value, Bytes));
        for (size_t i = 0; i < kPixel; ++i) pixel[i] = static_cast<uint8_t>(number >> 8 * i);
    }
}

template <class Value>
Value Magnitude(Value value) {
    return value > -value ? value : -value;
}

// Of the pixels left, above and above left the one nearest to left + above - above left.
template <class Value>
Value PaethPredictor(Value left, Value above, Value aboveLeft) {
    const Value toLeft = Magnitude(above - aboveLeft), toAbove = Magnitude(left - aboveLeft);
    const Value toAboveLeft = Magnitude((left - aboveLeft) + (above - aboveLeft));
    const Value nearest = toLeft <= toAbove ? left : above;
    const Value distance = toLeft <= toAbove ? toLeft : toAbove;
    return toAboveLeft < distance ? aboveLeft : nearest;
}

template <int kType, class Value>
Value Predict(Value left, Value above, Value aboveLeft) {
    return kType == 1 ? left : kType == 3 ? (left + above) >> 1 : PaethPredictor(left, above, aboveLeft);
}

template <size_t kPixel, int kType>
void UndoLeftward(uint8_t* __restrict row, const uint8_t* __restrict above, size_t size, size_t step) {
    Pixel<kPixel> left{}, aboveLeft{};
    for (size_t i = 0; i + kPixel <= size; i += step) {
        const Pixel<kPixel> up = Load<kPixel>(above + i);
        left = (Load<kPixel>(row + i) + Predict<kType>(left, up, aboveLeft)) & 0xFF;
        aboveLeft = up;
        Store<kPixel>(left, row + i);
    }
}

template <size_t kPixel>
void UndoLeftward(int type, uint8_t* row, const uint8_t* above, size_t size, size_t step = kPixel) {
    if (type == 1) UndoLeftward<kPixel, 1>(row, above, size, step);
    if (type == 3) UndoLeftward<kPixel, 3>(row, above, size, step);
    if (type == 4) UndoLeftward<kPixel, 4>(row, above, size, step);
}

void UndoPngRow(int type, uint8_t* row, const uint8_t* above, size_t size, size_t pixelBytes) {
    if (type == 2) return UndoUp(row, above, size);
    switch (size % pixelBytes == 0 ? pixelBytes : 0) {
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
    for (size_t i = 0; i < std::min(pixelBytes, size); ++i) {
        UndoLeftward<1>(type, row + i, above + i, size - i, pixelBytes);
    }
}

// Every row begins with its filter type. Rows move forward over those bytes, so the decoded row before is always at
// hand and no second buffer is needed.
void DecodePngPredictor(std::string& data, const Rows& rows) {
    uint8_t* bytes = reinterpret_cast<uint8_t*>(data.data());
    const std::string white(rows.rowBytes, '\0');
    const uint8_t* above = reinterpret_cast<const uint8_t*>(white.data());
    size_t decoded = 0;
    for (size_t coded = 0; coded + 1 < data.size(); coded += rows.rowBytes + 1) {
        const size_t size = std::min(rows.rowBytes, data.size() - coded - 1);
        UndoPngRow(bytes[coded], bytes + coded + 1, above, size, rows.pixelBytes);
        std::memmove(bytes + decoded, bytes + coded + 1, size);
        above = bytes + decoded;
        decoded += size;
    }
    data.resize(decoded);
}

void UndoTiffRow(uint8_t* row, size_t size, const Rows& rows) {
    const size_t colors = static_cast<size_t>(rows.colors);
    if (rows.bits == 8) {
        for (size_t i = colors; i < size; ++i) row[i] = static_cast<uint8_t>(row[i] + row[i - colors]);
    } else if (rows.bits == 16) {
        for (size_t i = colors * 2; i + 1 < size; i += 2) {
            const uint8_t* left = row + i - colors * 2;
            const int sum = (row[i] << 8 | row[i + 1]) + (left[0] << 8 | left[1]);
            row[i] = static_cast<uint8_t>(sum >> 8);
            row[i + 1] = static_cast<uint8_t>(sum);
        }
    } else if (rows.bits == 1 || rows.bits == 2 || rows.bits == 4) {
        const size_t bits = static_cast<size_t>(rows.bits);
        const int mask = (1 << bits) - 1;
        const auto shift = [&](size_t sample) { return 8 - bits - sample * bits % 8; };
        const size_t samples = size * 8 / bits;
        for (size_t i = colors; i < samples; ++i) {
            const size_t left = i - colors;
            uint8_t& byte = row[i * bits / 8];
            const int sum = (byte >> shift(i)) + (row[left * bits / 8] >> shift(left));
            byte = static_cast<uint8_t>((byte & ~(mask << shift(i))) | (sum & mask) << shift(i));
        }
    }
}

void DecodeTiffPredictor(std::string& data, const Rows& rows) {
    for (size_t at = 0; at < data.size(); at += rows.rowBytes) {
        UndoTiffRow(reinterpret_cast<uint8_t*>(data.data()) + at, std::min(rows.rowBytes, data.size() - at), rows);
    }
}

}  // namespace

std::string ApplyPredictor(std::string data, int predictor, int columns, int colors, int bitsPerComponent) {
    if (predictor != 2 && predictor < 10) return data;
    const uint64_t bits = static_cast<uint64_t>(bitsPerComponent > 0 ? bitsPerComponent : 8);
    const uint64_t pixelBits = static_cast<uint64_t>(std::max(colors, 1)) * bits;
    // The sizes come from the file. The last row may be cut short, and it may be the only one.
    if (pixelBits / 8 > data.size()) return std::string();
    const uint64_t rowPixels =
        std::min<uint64_t>(static_cast<uint64_t>(std::max(columns, 1)), data.size() * 8 / pixelBits + 1);
    const Rows rows{static_cast<size_t>((rowPixels * pixelBits + 7) / 8), static_cast<size_t>((pixelBits + 7) / 8),
                    std::max(colors, 1), static_cast<int>(bits)};
    predictor == 2 ? DecodeTiffPredictor(data, rows) : DecodePngPredictor(data, rows);
    return data;
}

}  // namespace tavro
