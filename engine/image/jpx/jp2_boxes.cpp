/*
 * Gathers what a JP2 file says about its picture and finds where the codestream starts. ReadBoxes
 * runs first and only on data with the signature box; it fills in colours, palette and channels
 * and may note a codestream box. FindJpxCodestream then settles the start, and the codestream
 * reaches from there to the end of the data, whatever length the box gave. The result points into
 * the caller's data, which has to outlive it.
 */
#include "engine/image/jpx/jp2_boxes.h"

#include <algorithm>

#include "platform/base/byte_order.h"

namespace tavro {
namespace {

using base::FourCharacterTag;

void ReadColors(base::BigEndianReader box, Jp2Boxes& boxes) {
    if (boxes.colors != Jp2Boxes::Colors::Unknown) return;  // the first that we know counts
    const int method = box.U8();
    box.Skip(2);
    // Other methods than these two and 1 leave the colours Unknown, and the next colour box gets
    // its turn.
    if (method == 2 || method == 3) {
        boxes.profile = box.Bytes(box.Left());
        boxes.colors = Jp2Boxes::Colors::Icc;
        return;
    }
    using enum Jp2Boxes::Colors;
    constexpr std::pair<uint32_t, Jp2Boxes::Colors> kEnumerated[] = {{12, Cmyk}, {14, Lab},  {16, Srgb}, {17, Gray},
                                                                     {18, Sycc}, {20, Srgb}, {24, Sycc}};
    const uint32_t number = box.U32();
    for (const auto& [known, colors] : kEnumerated) {
        if (method == 1 && number == known) boxes.colors = colors;
    }
}

void ReadPalette(base::BigEndianReader box, Jp2Boxes::Palette& palette) {
    const size_t rows = box.U16();
    palette.columns = box.U8();
    // The low seven bits hold the depth less one, so both 0x07 and 0x87 mean 8 bits.
    for (size_t i = 0; i < palette.columns; ++i) palette.depths.push_back((box.U8() & 127) + 1);
    for (size_t i = 0; i < rows * palette.columns && !box.AtEnd(); ++i) {
        // Entries lie row by row: with three columns, entry 4 is column 1 of row 1. Without
        // columns the loop never runs, so nothing is divided by 0.
        const int depth = palette.depths[i % palette.columns];
        palette.entries.push_back(depth > 8 ? box.U16() : box.U8());
    }
    palette.entries.resize(rows * palette.columns);
}

// Boxes within the header box.
void ReadBoxes(base::BigEndianReader reader, bool isTop, Jp2Boxes& boxes) {
    while (reader.Left() >= 8) {
        const uint64_t start = reader.Position();
        uint64_t length = reader.U32();
        const uint32_t type = reader.U32();
        if (length == 1) length = uint64_t{reader.U32()} << 32 | reader.U32();
        const uint64_t header = reader.Position() - start;
        // A length of 0 reaches to the end of the data. Otherwise the header is taken off without
        // going below 0, and a box that claims too much is cut to what is left: length 12 with an
        // 8-byte header leaves 4 bytes.
        const uint64_t content =
            length == 0 ? reader.Left() : std::min(length - std::min(length, header), reader.Left());
        if (length != 0 && length < header) return;

        base::BigEndianReader box(reader.Bytes(content));
        if (type == FourCharacterTag("jp2c")) {
            boxes.codestream = box.Data();
            return;
        }
        // Header boxes are entered from the top level only, which keeps the recursion to one step.
        if (type == FourCharacterTag("jp2h") && isTop) ReadBoxes(box, false, boxes);
        if (type == FourCharacterTag("colr")) ReadColors(box, boxes);
        if (type == FourCharacterTag("pclr") && boxes.palette.columns == 0) ReadPalette(box, boxes.palette);
        if (type == FourCharacterTag("cmap")) {
            while (box.Left() >= 4) {
                const size_t component = box.U16();
                const bool isMapped = box.U8() == 1;
                // Read even when the component is not mapped, so that the next entry starts in the
                // right place. The bytes 00 00 01 02 map component 0 to column 2.
                const int column = box.U8();
                boxes.channels.push_back({component, isMapped ? column : -1});
            }
        }
        if (type == FourCharacterTag("cdef")) {
            box.Skip(2);
            // The size of the box decides how many entries of six bytes there are; the two bytes
            // skipped above are not used.
            while (box.Left() >= 6) {
                const size_t channel = box.U16();
                const int kind = box.U16();
                boxes.definitions.push_back({channel, kind, box.U16()});
            }
        }
    }
}

// Lengths of boxes are often wrong. The codestream is taken to the end of the data, and where no box leads to it, it is
// found by its first two markers.
size_t FindJpxCodestream(std::string_view data, std::string_view box) {
    if (data.starts_with("\xFF\x4F")) return 0;
    // Works only because `box` is a view into `data`; the difference of the pointers is then its
    // offset.
    if (box.starts_with("\xFF\x4F")) return static_cast<size_t>(box.data() - data.data());
    return data.find("\xFF\x4F\xFF\x51");
}

}  // namespace

Jp2Boxes ReadJp2Boxes(std::string_view data) {
    Jp2Boxes boxes;
    if (data.starts_with(std::string_view("\0\0\0\x0CjP  ", 8))) ReadBoxes(base::BigEndianReader(data), true, boxes);
    // If no start is found, the codestream stays as ReadBoxes left it, which is empty when there
    // was no box for it.
    if (const size_t start = FindJpxCodestream(data, boxes.codestream); start != std::string_view::npos) {
        boxes.codestream = data.substr(start);
    }
    return boxes;
}

}  // namespace tavro
