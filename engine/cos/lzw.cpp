/*
 * Decodes and encodes LZW data with codes of 9 to 12 bits. The decoder keeps no strings: its table
 * points into its own output, and the end code, damage, truncated input and the limit all leave
 * the same loop with what was decoded so far. The encoder extends a prefix for as long as its hash
 * table knows it, then writes the code and adds an entry. Both sides must add entries, clear and
 * widen codes in step, or each later code is cut at the wrong bit.
 */
#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <vector>

#include "engine/cos/filters.h"

namespace tavro {
namespace {

constexpr int kClear = 256;
constexpr int kEndOfData = 257;
constexpr int kFirstFree = 258;
constexpr int kTableSize = 4096;
constexpr int kMinWidth = 9;
constexpr int kMaxWidth = 12;

// Packs codes, most significant bit first.
class CodeWriter {
  public:
    explicit CodeWriter(std::string& out) : out_(out) {}
    void Write(int code, int width) {
        // At most 7 bits remain from the last call and a code adds up to 12, so the unwritten bits
        // fit easily; older ones above them are cut off by the cast to char.
        pending_ = pending_ << width | static_cast<uint32_t>(code);
        for (bits_ += width; bits_ >= 8; bits_ -= 8) out_ += static_cast<char>(pending_ >> (bits_ - 8));
    }
    void Finish() {
        // The last byte is filled up with zero bits. Empty input gives the codes 256 and 257 in 9
        // bits each, hence the bytes 80 40 40.
        if (bits_ > 0) out_ += static_cast<char>(pending_ << (8 - bits_));
    }

  private:
    std::string& out_;
    uint32_t pending_ = 0;
    int bits_ = 0;
};

// {prefix, byte} to code; open addressing.
class EncoderTable {
  public:
    EncoderTable() { Clear(); }
    void Clear() { keys_.fill(-1); }
    // The slot that holds the key, or the free one where it belongs.
    size_t Find(int32_t key) const {
        // Probing ends because a free slot always remains: codes 258 to 4095 make at most 3838
        // entries in 8192 slots. Keys are never negative, so -1 can mark a free one.
        size_t slot = static_cast<size_t>(key) % keys_.size();
        while (keys_[slot] != -1 && keys_[slot] != key) slot = (slot + 1) % keys_.size();
        return slot;
    }
    bool Has(size_t slot) const { return keys_[slot] != -1; }
    int CodeAt(size_t slot) const { return codes_[slot]; }
    void Insert(size_t slot, int32_t key, int code) {
        keys_[slot] = key;
        codes_[slot] = code;
    }

  private:
    std::array<int32_t, 8192> keys_;
    std::array<int, 8192> codes_;
};

}  // namespace

std::string LzwDecode(std::string_view data, int earlyChange, size_t limit) {
    // Every entry of the table is a piece of what has been written already, so a place and a length describe it.
    struct Entry {
        // An offset, since resizing the output may move its buffer.
        size_t position;
        size_t length;
    };
    std::array<Entry, kTableSize> table{};
    std::string out;
    out.resize(std::min<size_t>(data.size() * 3 + 64, limit));
    size_t size = 0;

    int next = kFirstFree, width = kMinWidth;
    bool hasPrevious = false;
    Entry previous{};
    uint32_t bits = 0;
    int bitCount = 0;
    size_t at = 0;
    while (true) {
        while (bitCount < width && at < data.size()) {
            bits = bits << 8 | static_cast<uint8_t>(data[at++]);
            bitCount += 8;
        }
        if (bitCount < width) break;
        bitCount -= width;
        const int code = static_cast<int>(bits >> bitCount & ((1u << width) - 1));

        if (code == kClear) {
            next = kFirstFree;
            width = kMinWidth;
            hasPrevious = false;
            continue;
        }
        if (code == kEndOfData) break;
        // Stops at a code beyond the entry about to be made, and at a table code straight after a
        // clear, when there is nothing to extend.
        if (code >= kFirstFree && (code > next || !hasPrevious)) break;

        const size_t length = code < kClear  ? 1
                              : code == next ? previous.length + 1
                                             : table[static_cast<size_t>(code)].length;
        if (size >= limit) break;
        // This has to come before the pointers below are taken. An entry stays shorter than
        // kTableSize, so the last piece may run past the limit and still fit; the end of the
        // function cuts it off.
        if (size + length > out.size()) out.resize(std::min(std::bit_ceil(size + length), limit + kTableSize));
        const Entry written{size, length};
        if (code < kClear) {
            out[size] = static_cast<char>(code);
        } else {
            // The entry that is about to be made reads the byte that it is writing: the copy has to run forwards.
            const char* from =
                out.data() + (code == next ? previous.position : table[static_cast<size_t>(code)].position);
            char* to = out.data() + size;
            if (from + length <= to) {
                std::memcpy(to, from, length);
            } else {
                // After "A", code 258 copies two bytes from offset 0 to offset 1; the second one
                // is the byte just written, which gives "AAA".
                for (size_t i = 0; i < length; ++i) to[i] = from[i];
            }
        }
        size += length;

        if (hasPrevious && next < kTableSize) {
            // The new entry is the previous piece plus the first byte of this one, which stands
            // right behind it in the output. Codes 65 and 66 make entry 258 = {0, 2}, "AB".
            table[static_cast<size_t>(next++)] = {previous.position, previous.length + 1};
            // With an earlyChange of 1 codes grow to 10 bits when `next` reaches 511, with 0 at
            // 512.
            if (next >= (1 << width) - earlyChange && width < kMaxWidth) ++width;
        }
        previous = written;
        hasPrevious = true;
    }
    out.resize(std::min(size, limit));
    if (out.capacity() / 2 > out.size()) out.shrink_to_fit();
    return out;
}

std::string LzwEncode(std::string_view data, int earlyChange) {
    std::string out;
    CodeWriter writer(out);
    int next = kFirstFree, width = kMinWidth;
    // The decoder adds its entry one code later than the encoder, so the width follows one step behind.
    const auto widen = [&] {
        if (next > (1 << width) - earlyChange && width < kMaxWidth) ++width;
    };

    writer.Write(kClear, width);
    if (!data.empty()) {
        EncoderTable table;
        int prefix = static_cast<uint8_t>(data[0]);
        for (const char c : data.substr(1)) {
            const int32_t key = prefix * 256 + static_cast<uint8_t>(c);
            const size_t slot = table.Find(key);
            if (table.Has(slot)) {
                prefix = table.CodeAt(slot);
                continue;
            }
            writer.Write(prefix, width);
            // The table is full, so a clear code goes out at the old width before both sides start
            // again at 258 and 9 bits.
            if (next == kTableSize) {
                writer.Write(kClear, width);
                table.Clear();
                next = kFirstFree;
                width = kMinWidth;
            } else {
                table.Insert(slot, key, next++);
                widen();
            }
            prefix = static_cast<uint8_t>(c);
        }
        writer.Write(prefix, width);
        // The decoder adds an entry for this last code as well, so it has to be counted before the
        // width of the end code is settled.
        ++next;
        widen();
    }
    writer.Write(kEndOfData, width);
    writer.Finish();
    return out;
}

}  // namespace tavro
