/*
 * Walks the boxes of a JP2 file and gathers its codestream, colours, palette and channels. Data
 * that begins with FF 4F is taken whole as the codestream, data that begins with the signature box
 * goes through ReadBoxes, and anything else gives an empty result. ReadBoxes enters the header box
 * by calling itself and passes colour and palette boxes on. It stops at a codestream, so boxes
 * behind that one on the same level are not seen.
 */
#include "engine/image/jp2_boxes.h"

#include <algorithm>

#include "platform/base/byte_order.h"

namespace tavro {
namespace {

// Puts the first letter in the highest byte, as a big-endian read does: "jp2c" becomes 0x6A703263.
constexpr uint32_t BoxType(const char (&name)[5]) {
    uint32_t value = 0;
    for (int i = 0; i < 4; ++i) value = value << 8 | static_cast<uint8_t>(name[i]);
    return value;
}

void ReadColors(base::BigEndianReader box, Jp2Boxes& boxes) {
    if (boxes.colors != Jp2Boxes::Colors::Unknown) return;  // the first that we know counts
    const int method = box.U8();
    box.Skip(2);
    if (method != 1) {
        boxes.profile = box.Bytes(box.Left());
        boxes.colors = Jp2Boxes::Colors::Icc;
        return;
    }
    switch (box.U32()) {
        case 12:
            boxes.colors = Jp2Boxes::Colors::Cmyk;
            break;
        case 16:
            boxes.colors = Jp2Boxes::Colors::Srgb;
            break;
        case 17:
            boxes.colors = Jp2Boxes::Colors::Gray;
            break;
        case 18:
            boxes.colors = Jp2Boxes::Colors::Sycc;
            break;
        // An unlisted number leaves the colours Unknown, so that a later box can still set them.
        default:
            break;
    }
}

void ReadPalette(base::BigEndianReader box, Jp2Boxes::Palette& palette) {
    const size_t rows = box.U16();
    palette.columns = box.U8();
    for (size_t i = 0; i < palette.columns; ++i) palette.depths.push_back((box.U8() & 127) + 1);
    for (size_t i = 0; i < rows * palette.columns && !box.AtEnd(); ++i) {
        const int depth = palette.depths[i % palette.columns];
        palette.entries.push_back(depth > 8 ? box.U16() : box.U8());
    }
    // Where the box ends early, the missing entries become 0, and the size is still rows times
    // columns.
    palette.entries.resize(rows * palette.columns);
}

// Boxes within the header box.
void ReadBoxes(base::BigEndianReader reader, bool isTop, Jp2Boxes& boxes) {
    while (reader.Left() >= 8) {
        const uint64_t start = reader.Position();
        uint64_t length = reader.U32();
        const uint32_t type = reader.U32();
        if (length == 1) length = uint64_t{reader.U32()} << 32 | reader.U32();
        // The header takes 8 bytes, or 16 when a length of 1 announces a long one.
        const uint64_t header = reader.Position() - start;
        const uint64_t content =
            length == 0 ? reader.Left() : std::min(length - std::min(length, header), reader.Left());
        // A length shorter than its own header gives no place to go on from. What was read so far
        // is kept.
        if (length != 0 && length < header) return;

        base::BigEndianReader box(reader.Bytes(content));
        if (type == BoxType("jp2c")) {
            boxes.codestream = box.Data();
            return;
        }
        if (type == BoxType("jp2h") && isTop) ReadBoxes(box, false, boxes);
        if (type == BoxType("colr")) ReadColors(box, boxes);
        // A palette with columns is not replaced by a later one, which would append to its depths
        // and entries.
        if (type == BoxType("pclr") && boxes.palette.columns == 0) ReadPalette(box, boxes.palette);
        if (type == BoxType("cmap")) {
            while (box.Left() >= 4) {
                const size_t component = box.U16();
                const bool isMapped = box.U8() == 1;
                const int column = box.U8();
                // A column of -1 marks a component that is used directly, without the palette.
                boxes.channels.push_back({component, isMapped ? column : -1});
            }
        }
        if (type == BoxType("cdef")) {
            box.Skip(2);
            while (box.Left() >= 6) {
                const size_t channel = box.U16();
                const int kind = box.U16();
                boxes.definitions.push_back({channel, kind, box.U16()});
            }
        }
    }
}

}  // namespace

Jp2Boxes ReadJp2Boxes(std::string_view data) {
    Jp2Boxes boxes;
    if (data.starts_with("\xFF\x4F")) {
        boxes.codestream = data;
    } else if (data.starts_with(std::string_view("\0\0\0\x0CjP  ", 8))) {
        ReadBoxes(base::BigEndianReader(data), true, boxes);
    }
    return boxes;
}

}  // namespace tavro
