/*
 * Decodes Group 3 and Group 4 fax data into packed rows of one bit a pixel. The code strings are
 * expanded once into lookup tables, which FaxDecoder indexes with the next bits of its reader. It
 * keeps a row as a list of colour changes, because two-dimensional rows are coded against the
 * changes of the row above. The two group readers handle what lies between rows, such as
 * end-of-line codes, alignment and going on after damage, and have a row painted right after it is
 * read. Painting only sets bits, so the bitmap must start out white.
 */
#include "engine/image/coding/ccitt_fax.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "engine/image/coding/bit_reader.h"
#include "platform/base/jpeg.h"

namespace tavro {
namespace {

// The codes of T.4 for runs of 0 to 63 pixels, then of 64, 128, ... 1728.
constexpr const char* kWhiteCodes[] = {
    "00110101",  "000111",    "0111",      "1000",      "1011",      "1100",      "1110",      "1111",      "10011",
    "10100",     "00111",     "01000",     "001000",    "000011",    "110100",    "110101",    "101010",    "101011",
    "0100111",   "0001100",   "0001000",   "0010111",   "0000011",   "0000100",   "0101000",   "0101011",   "0010011",
    "0100100",   "0011000",   "00000010",  "00000011",  "00011010",  "00011011",  "00010010",  "00010011",  "00010100",
    "00010101",  "00010110",  "00010111",  "00101000",  "00101001",  "00101010",  "00101011",  "00101100",  "00101101",
    "00000100",  "00000101",  "00001010",  "00001011",  "01010010",  "01010011",  "01010100",  "01010101",  "00100100",
    "00100101",  "01011000",  "01011001",  "01011010",  "01011011",  "01001010",  "01001011",  "00110010",  "00110011",
    "00110100",  "11011",     "10010",     "010111",    "0110111",   "00110110",  "00110111",  "01100100",  "01100101",
    "01101000",  "01100111",  "011001100", "011001101", "011010010", "011010011", "011010100", "011010101", "011010110",
    "011010111", "011011000", "011011001", "011011010", "011011011", "010011000", "010011001", "010011010", "011000",
    "010011011"};
// clang-format off
constexpr const char* kBlackCodes[] = {
    "0000110111", "010", "11", "10", "011", "0011", "0010", "00011", "000101", "000100", "0000100", "0000101",
    "0000111", "00000100", "00000111", "000011000", "0000010111", "0000011000", "0000001000", "00001100111",
    "00001101000", "00001101100", "00000110111", "00000101000", "00000010111", "00000011000", "000011001010",
    "000011001011", "000011001100", "000011001101", "000001101000", "000001101001", "000001101010", "000001101011",
    "000011010010", "000011010011", "000011010100", "000011010101", "000011010110", "000011010111", "000001101100",
    "000001101101", "000011011010", "000011011011", "000001010100", "000001010101", "000001010110", "000001010111",
    "000001100100", "000001100101", "000001010010", "000001010011", "000000100100", "000000110111", "000000111000",
    "000000100111", "000000101000", "000001011000", "000001011001", "000000101011", "000000101100", "000001011010",
    "000001100110", "000001100111", "0000001111", "000011001000", "000011001001", "000001011011", "000000110011",
    "000000110100", "000000110101", "0000001101100", "0000001101101", "0000001001010", "0000001001011", "0000001001100",
    "0000001001101", "0000001110010", "0000001110011", "0000001110100", "0000001110101", "0000001110110",
    "0000001110111", "0000001010010", "0000001010011", "0000001010100", "0000001010101", "0000001011010",
    "0000001011011", "0000001100100", "0000001100101"};
// clang-format on
// Of 1792, 1856, ... 2560 pixels, in both colours.
constexpr const char* kLongCodes[] = {"00000001000",  "00000001100",  "00000001101",  "000000010010", "000000010011",
                                      "000000010100", "000000010101", "000000010110", "000000010111", "000000011100",
                                      "000000011101", "000000011110", "000000011111"};

// The longest run code has 13 bits and the longest mode code 7, so one peek of that width holds a
// whole code.
constexpr int kRunBits = 13;
constexpr int kModeBits = 7;
constexpr int kEolZeros = 11;
// Two end-of-line codes as 24 bits, each of them eleven zeros and a one.
constexpr uint32_t kEndOfBlock = 0x001001;

// kDamaged must stay the default of ModeCode: table slots that no code reaches keep it, with a
// length of 0.
enum Mode : int8_t { kDamaged, kPass, kHorizontal, kVertical };

// A run of -1 marks a slot that no code reaches.
struct RunCode {
    int16_t run = -1;
    uint8_t length = 0;
};
struct ModeCode {
    Mode mode = kDamaged;
    int8_t offset = 0;
    uint8_t length = 0;
};

// Every value that begins with the code leads to it.
template <class Table, class Entry>
void AddCode(Table& table, int bits, const char* code, Entry entry) {
    const int length = static_cast<int>(std::strlen(code));
    size_t first = 0;
    for (int i = 0; i < length; ++i) first = first << 1 | static_cast<size_t>(code[i] - '0');
    // The code moves to the top of the index. Black "11", a run of 2, becomes 3 << 11 = 6144 and
    // fills the 2048 slots from there.
    first <<= bits - length;
    entry.length = static_cast<uint8_t>(length);
    std::fill_n(table.begin() + static_cast<std::ptrdiff_t>(first), size_t{1} << (bits - length), entry);
}

struct CodeTables {
    std::array<RunCode, 1 << kRunBits> runs[2];  // white, black
    std::array<ModeCode, 1 << kModeBits> modes;

    CodeTables() {
        const auto addRuns = [&](size_t colour, const auto& codes, int run) {
            for (const char* code : codes) {
                AddCode(runs[colour], kRunBits, code, RunCode{static_cast<int16_t>(run), 0});
                // The lists go up by single pixels to 63, then 64, 128 and on in steps of 64.
                run += run < 64 ? 1 : 64;
            }
        };
        addRuns(0, kWhiteCodes, 0);
        addRuns(1, kBlackCodes, 0);
        for (const size_t colour : {0u, 1u}) addRuns(colour, kLongCodes, 1792);

        // A vertical code sets a change at most three pixels from the one above; a positive offset
        // lies to the right.
        constexpr struct {
            const char* code;
            Mode mode;
            int8_t offset;
        } kModes[] = {{"0001", kPass, 0},        {"001", kHorizontal, 0},   {"1", kVertical, 0},
                      {"011", kVertical, 1},     {"010", kVertical, -1},    {"000011", kVertical, 2},
                      {"000010", kVertical, -2}, {"0000011", kVertical, 3}, {"0000010", kVertical, -3}};
        for (const auto& m : kModes) AddCode(modes, kModeBits, m.code, ModeCode{m.mode, m.offset, 0});
    }
};

// Built on the first call, then shared by all decoders.
const CodeTables& Tables() {
    static const CodeTables tables;
    return tables;
}

// Blackens the pixels from `from` up to, but not including, `to`. For 3 to 10 the head mask is
// 0x1F and the tail mask 0xC0.
void FillBlack(uint8_t* row, uint32_t from, uint32_t to) {
    if (from >= to) return;
    uint8_t* first = row + from / 8;
    uint8_t* last = row + to / 8;
    const uint8_t head = static_cast<uint8_t>(0xFF >> (from & 7));
    const uint8_t tail = static_cast<uint8_t>(~(0xFF >> (to & 7)));
    if (first == last) {
        *first |= head & tail;
        return;
    }
    *first |= head;
    std::memset(first + 1, 0xFF, static_cast<size_t>(last - first) - 1);
    // When `to` is a multiple of 8, `last` is the byte behind the run and may lie behind the
    // bitmap, so it is not touched.
    if (tail) *last |= tail;
}

// A row as the pixels where its colour changes, beginning with white, closed by the width a few times over.
using Changes = std::vector<int32_t>;

class FaxDecoder {
  public:
    // The 16 spare entries take the few changes past MostChanges() and those that close the list.
    FaxDecoder(std::string_view data, uint32_t columns)
        : bits_(data), width_(static_cast<int32_t>(columns)), row_(columns + 16), above_(columns + 16) {
        // The first row is coded against a white one. Reading it swaps this empty list into
        // above_.
        Close(row_.data());
    }

    BitReader& Bits() { return bits_; }

    // Both ways of reading a row leave its changes for the next one. False: the row is damaged; it is white from there
    // on.
    bool ReadRow1D() {
        std::swap(row_, above_);
        int32_t* next = row_.data();
        int32_t at = 0;
        for (size_t colour = 0; at < width_; colour ^= 1) {
            const int32_t run = ReadRun(colour);
            // The count is checked before a change is stored, so a chain of empty runs cannot
            // write past the list.
            if (run < 0 || next - row_.data() > MostChanges()) return End(next, at, false);
            at = std::min(at + run, width_);
            *next++ = at;
        }
        return End(next, at, true);
    }

    // Moves `a` to the right, either relative to the changes of the row above or by explicit runs,
    // until it reaches the width. `colour` is the colour of the pixels from `a` on.
    bool ReadRow2D() {
        std::swap(row_, above_);
        const CodeTables& tables = Tables();
        int32_t* const first = row_.data();
        int32_t* next = first;
        // It may start on a change at pixel 0, when the row above begins with black. That one must
        // stay usable for the first code, so `b` moves on only after a code.
        const int32_t* b = above_.data();  // the first change to the other colour right of `a`
        int32_t a = 0;
        size_t colour = 0;
        while (a < width_) {
            const ModeCode code = tables.modes[bits_.Peek(kModeBits)];
            bits_.Skip(code.length);
            if (code.mode == kVertical) {
                const int32_t change = std::min(b[0] + code.offset, width_);
                // Two changes may fall on one pixel, but a change left of `a` would run backwards.
                if (change < a) return End(next, a, false);
                *next++ = a = change;
                colour ^= 1;
                // The change before may lie right of the new place when that moved to the left.
                if (b > above_.data()) {
                    // Neighbouring changes lead to opposite colours, so one step gives the kind
                    // now wanted. With 2, 8, 9 above and `b` on 9, an offset of -3 puts `a` at 6,
                    // and the next change to look at is 8.
                    --b;
                } else {
                    // Nothing lies before the first change, so the step goes forward.
                    ++b;
                }
            } else if (code.mode == kPass) {
                // The colour goes on below b[1], so no change is stored and `colour` stays.
                a = b[1];
            } else if (code.mode == kHorizontal) {
                // Two runs, the current colour first, leave `colour` as it was.
                for (const size_t of : {colour, colour ^ 1}) {
                    const int32_t run = ReadRun(of);
                    if (run < 0) return End(next, a, false);
                    *next++ = a = std::min(a + run, width_);
                }
            } else {
                return End(next, a, false);
            }
            while (b[0] <= a && b[0] < width_) b += 2;
            if (next - first > MostChanges()) return End(next, a, false);
        }
        return End(next, a, true);
    }

    // Even entries begin black, odd ones end it. Changes 3 and 10 in a row of 20 pixels blacken 3
    // to 9; the next entry is 20 and ends the loop.
    void Paint(uint8_t* row) const {
        for (const int32_t* change = row_.data(); change[0] < width_; change += 2) {
            FillBlack(row, static_cast<uint32_t>(change[0]), static_cast<uint32_t>(change[1]));
        }
    }

    // Takes the code that ends a line, with the zeros that fill up before it.
    bool SkipEol() {
        // The reader gives zeros behind the data, and these must not pass for a code.
        if (bits_.Peek(kEolZeros) != 0 || bits_.AtEnd()) return false;
        bits_.Skip(kEolZeros);
        while (bits_.Peek(1) == 0) {
            if (bits_.AtEnd()) return false;
            bits_.Skip(1);
        }
        bits_.Skip(1);
        return true;
    }

    // Goes to the next such code. False, without a move, when there is none.
    bool FindEol() {
        // A copy of the reader is enough to come back to this place.
        const BitReader start = bits_;
        while (!bits_.AtEnd() && bits_.Peek(kEolZeros) != 0) bits_.Skip(1);
        if (!bits_.AtEnd()) return true;
        bits_ = start;
        return false;
    }

  private:
    // One for each pixel and those at the ends. Runs of no length could go on for ever.
    int32_t MostChanges() const { return width_ + 2; }

    // Adds up codes until one below 64 ends the run: white "010111" and "10011" give 192 + 8 =
    // 200. Returns -1 where no code fits, without skipping those bits.
    int32_t ReadRun(size_t colour) {
        int32_t total = 0;
        // Codes of 64 and more can follow one another without end. The limit stops them long
        // before the sum could overflow.
        while (total <= width_ + 2560) {
            const RunCode code = Tables().runs[colour][bits_.Peek(kRunBits)];
            if (code.run < 0) return -1;
            bits_.Skip(code.length);
            total += code.run;
            if (code.run < 64) return total;
        }
        return -1;
    }

    // ReadRow2D looks at b[1] and steps on by two, so a single closing entry would not be enough.
    void Close(int32_t* next) const { std::fill_n(next, 4, width_); }

    bool End(int32_t* next, int32_t at, bool whole) {
        // An odd count means that black is still open. It is closed at `at`, as otherwise the
        // closing width would blacken the rest of the row.
        if (!whole && (next - row_.data()) % 2 == 1) *next++ = at;
        Close(next);
        return whole;
    }

    BitReader bits_;
    const int32_t width_;
    Changes row_, above_;
};

// Reads two-dimensional rows until the end code, the end of the data or the last row. The end code
// is left in the reader for the caller.
void ReadGroup4(FaxDecoder& decoder, bool byteAlign, uint32_t rows, uint8_t* bits, size_t rowBytes) {
    for (uint32_t y = 0; y < rows; ++y) {
        BitReader& reader = decoder.Bits();
        if (byteAlign) reader.Align();
        // Two end-of-line codes end the data. Some writers put a single one before each row.
        if (reader.Peek(24) == kEndOfBlock) break;
        decoder.SkipEol();
        if (reader.AtEnd()) break;
        const bool whole = decoder.ReadRow2D();
        decoder.Paint(bits + y * rowBytes);
        // An unknown code takes no bits, so the next row would fail at the same place. Eleven
        // zeros are left alone, since SkipEol can take them.
        if (!whole && reader.Peek(kEolZeros) != 0) reader.Skip(1);
    }
}

// Reads rows that are one-dimensional for k = 0 and chosen row by row for k above 0. `hasEols`
// tells whether the data has shown end-of-line codes, which then serve to find the next row after
// damage.
void ReadGroup3(FaxDecoder& decoder, const CcittFaxParameters& parameters, uint8_t* bits, size_t rowBytes) {
    constexpr int kEolsAtEnd = 6;
    BitReader& reader = decoder.Bits();
    bool hasEols = false;
    for (uint32_t y = 0; y < parameters.rows && !reader.AtEnd(); ++y) {
        // Filling bits and a long white run together look like an end-of-line code. In data that began without such
        // codes the filling is skipped first.
        if (parameters.encodedByteAlign && !hasEols) reader.Align();
        // A damaged row may seem to end too early. Its rest is not a row.
        if (hasEols && reader.Peek(kEolZeros) != 0) hasEols = decoder.FindEol();
        int eols = 0;
        while (eols < kEolsAtEnd && decoder.SkipEol()) {
            ++eols;
            // In mixed data a tag bit follows the code. A 1 with eleven zeros behind it is the tag
            // between two such codes and not the start of a row, so it is skipped to count the
            // next code.
            if (parameters.k > 0 && reader.Peek(kEolZeros + 1) == 1u << kEolZeros) reader.Skip(1);
        }
        if (eols == kEolsAtEnd) break;
        hasEols = hasEols || eols > 0;
        if (parameters.encodedByteAlign && eols == 0) reader.Align();

        bool isOneDimensional = true;
        if (parameters.k > 0) {
            // The tag bit before a row: 1 for one-dimensional, 0 for coded against the row above.
            isOneDimensional = reader.Peek(1) == 1;
            reader.Skip(1);
        }
        const bool whole = isOneDimensional ? decoder.ReadRow1D() : decoder.ReadRow2D();
        decoder.Paint(bits + y * rowBytes);
        // With end-of-line codes FindEol leads on from here; without them one bit is given up so
        // that reading moves on.
        if (!whole && !hasEols) reader.Skip(1);
    }
}

}  // namespace

// A width or height of 0 gives 0 bytes and is refused. The product is formed in 64 bits, where any
// two 32-bit sizes fit.
bool IsBilevelSizePossible(uint32_t columns, uint32_t rows) {
    const uint64_t bytes = (uint64_t{columns} + 7) / 8 * rows;
    return bytes > 0 && columns <= kMaxBilevelColumns && bytes <= 2 * base::kMaxPicturePixels;
}

bool DecodeCcittFax(std::string_view data, const CcittFaxParameters& parameters, std::vector<uint8_t>& bits) {
    const uint64_t rowBytes = (uint64_t{parameters.columns} + 7) / 8;
    // Cleared before the check, so an impossible size leaves no old rows behind. The later resize
    // then fills every byte with 0, which is white.
    bits.clear();
    if (!IsBilevelSizePossible(parameters.columns, parameters.rows)) return false;
    bits.resize(static_cast<size_t>(rowBytes * parameters.rows));
    FaxDecoder decoder(data, parameters.columns);
    if (parameters.k < 0) {
        ReadGroup4(decoder, parameters.encodedByteAlign, parameters.rows, bits.data(), rowBytes);
    } else {
        ReadGroup3(decoder, parameters, bits.data(), rowBytes);
    }
    return true;
}

// The bitmap must hold `rows` times `rowBytes` bytes, and `rowBytes` must have room for `columns`
// bits.
size_t DecodeCcittFax2D(std::string_view data, uint32_t columns, uint32_t rows, uint8_t* bits, size_t rowBytes) {
    FaxDecoder decoder(data, columns);
    ReadGroup4(decoder, false, rows, bits, rowBytes);
    BitReader& reader = decoder.Bits();
    if (reader.Peek(24) == kEndOfBlock) reader.Skip(24);
    reader.Align();
    // The reader can stand behind the data, having taken zeros there, so the count is held to the
    // real size.
    return std::min(static_cast<size_t>(reader.Position() / 8), data.size());
}

}  // namespace tavro
