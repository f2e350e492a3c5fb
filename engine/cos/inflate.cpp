#include "engine/cos/inflate.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <optional>
#include <span>

#include "engine/cos/filters.h"

// Nearly all that a file holds comes through here. With the whole input and output in memory it takes little more than
// half the time of a library that has to be able to pause anywhere.

namespace tavro {
namespace {

static_assert(std::endian::native == std::endian::little);

// The lowest bit of each byte comes first. Behind the end of the data there are zeros.
class Bits {
  public:
    explicit Bits(std::string_view data) : next_(data.data()), end_(data.data() + data.size()) {}

    // Afterwards 56 bits can be taken.
    void Refill() {
        if (end_ - next_ >= 8) [[likely]] {
            uint64_t word;
            std::memcpy(&word, next_, sizeof word);
            held_ |= word << count_;
            next_ += (63 - count_) >> 3;
            count_ |= 56;
            return;
        }
        for (; count_ < 56 && next_ < end_; count_ += 8) held_ |= uint64_t{static_cast<uint8_t>(*next_++)} << count_;
    }
    uint32_t Peek(int count) const { return static_cast<uint32_t>(held_) & ((1u << count) - 1); }
    void Skip(int count) {
        held_ >>= count;
        count_ -= count;
    }
    uint32_t Take(int count) {
        const uint32_t bits = Peek(count);
        Skip(count);
        return bits;
    }
    bool IsPastEnd() const { return count_ < 0; }
    // From the next whole byte on.
    std::string_view Rest() const { return {next_ - std::max(count_, 0) / 8, end_}; }

  private:
    const char *next_, *end_;
    uint64_t held_ = 0;
    int count_ = 0;
};

struct Symbol {
    enum Kind : uint8_t { kLiteral = 16, kEndOfBlock, kInvalid };  // below these: a count of extra bits

    uint8_t codeLength = 0;
    uint8_t kind = kInvalid;
    uint16_t value = 0;  // to which the extra bits are added
};

// Lengths and distances come in groups of `group` symbols, each with one extra bit more than the one before.
constexpr void FillRanges(std::span<Symbol> symbols, unsigned value, size_t group) {
    for (size_t i = 0; i < symbols.size(); ++i) {
        const size_t extra = std::max<size_t>(i / group, 1) - 1;
        symbols[i] = {0, static_cast<uint8_t>(extra), static_cast<uint16_t>(value)};
        value += 1u << extra;
    }
}

constexpr auto kLiteralsAndLengths = [] {
    std::array<Symbol, 288> symbols{};
    for (uint16_t i = 0; i < 256; ++i) symbols[i] = {0, Symbol::kLiteral, i};
    symbols[256].kind = Symbol::kEndOfBlock;
    FillRanges(std::span(symbols).subspan(257, 28), 3, 4);
    symbols[285] = {0, 0, 258};
    return symbols;
}();

constexpr auto kDistances = [] {
    std::array<Symbol, 32> symbols{};
    FillRanges(std::span(symbols).first(30), 1, 2);
    return symbols;
}();

// Codes of up to kQuickBits are looked up; the rare longer ones are counted out.
template <int kQuickBits>
class HuffmanCode {
  public:
    // False when there are more codes than their lengths allow.
    bool Build(std::span<const uint8_t> lengths, const Symbol* symbols) {
        std::ranges::fill(counts_, 0);
        for (const uint8_t length : lengths) ++counts_[length];
        uint32_t places[kLongest + 1] = {}, place = 0;
        int32_t unused = 1;
        for (int length = 1; length <= kLongest; ++length) {
            places[length] = place;
            place += counts_[length];
            if ((unused = 2 * unused - counts_[length]) < 0) return false;
        }
        for (size_t i = 0; i < lengths.size(); ++i) {
            if (lengths[i]) sorted_[places[lengths[i]]++] = {lengths[i], symbols[i].kind, symbols[i].value};
        }
        // The table for one bit more is the one so far twice over, and the codes of that length.
        quick_[0] = {};
        const Symbol* next = sorted_;
        for (uint32_t length = 1, code = 0, size = 1; length <= kQuickBits; ++length, code *= 2, size *= 2) {
            std::copy_n(quick_, size, quick_ + size);
            for (uint32_t i = 0; i < counts_[length]; ++i) quick_[Reversed(code++, length)] = *next++;
        }
        return true;
    }

    Symbol Read(Bits& bits) const {
        Symbol symbol = quick_[bits.Peek(kQuickBits)];
        if (symbol.codeLength == 0) [[unlikely]]
            symbol = CountOut(bits.Peek(kLongest));
        bits.Skip(symbol.codeLength);
        return symbol;
    }

  private:
    static constexpr int kLongest = 15;

    static uint32_t Reversed(uint32_t code, uint32_t length) {
        code = (code & 0x5555) << 1 | (code >> 1 & 0x5555);
        code = (code & 0x3333) << 2 | (code >> 2 & 0x3333);
        code = (code & 0x0F0F) << 4 | (code >> 4 & 0x0F0F);
        return ((code & 0xFF) << 8 | code >> 8) >> (16 - length);
    }

    [[gnu::noinline]] Symbol CountOut(uint32_t bits) const {
        uint32_t shorter = 0, rank = 0;  // among the codes of this length
        for (int length = 1; length <= kLongest; ++length, bits >>= 1) {
            rank = 2 * rank + (bits & 1);
            if (rank < counts_[length]) return sorted_[shorter + rank];
            shorter += counts_[length];
            rank -= counts_[length];
        }
        return {};
    }

    uint16_t counts_[kLongest + 1];
    Symbol sorted_[kLiteralsAndLengths.size()];  // by their codes
    Symbol quick_[1 << kQuickBits];
};

// Repeats what stands `distance` bytes before. May write up to kCopyStep bytes too many.
constexpr size_t kCopyStep = 16;
void Repeat(char* to, size_t distance, size_t length) {
    const char* from = to - distance;
    const char* const end = to + length;
    if (distance >= kCopyStep) {
        for (; to < end; to += kCopyStep, from += kCopyStep) std::memcpy(to, from, kCopyStep);
    } else if (distance == 1) {
        std::memset(to, *from, length);
    } else {
        // Each step gets `distance` bytes right, and what has been repeated is a pattern twice as long.
        for (; to < end; to += distance, distance *= 2) {
            if (distance >= kCopyStep) return Repeat(to, distance, static_cast<size_t>(end - to));
            std::memmove(to, from, kCopyStep);
        }
    }
}

class Inflater {
  public:
    Inflater(std::string_view data, size_t limit, std::string& result)
        : size_(data.size()), limit_(limit), bits_(data), result_(result) {}

    bool Run() {
        result_.clear();
        bool isLast = false, isSound = true;
        while (isSound && !isLast) {
            bits_.Refill();
            isLast = bits_.Take(1);
            const uint32_t kind = bits_.Take(2);
            isSound = kind == 0   ? CopyStored()
                      : kind == 1 ? UseFixedCodes() && Decode()
                                  : kind == 2 && ReadCodes() && Decode();
        }
        result_.resize(std::min(produced_, limit_));
        // Streams stay in caches: do not keep room for several times their size.
        if (result_.capacity() / 2 > result_.size()) result_.shrink_to_fit();
        return isSound;
    }

  private:
    static constexpr size_t kStepRoom = 2 + 258 + kCopyStep;  // the most that one round of Decode writes

    // The string grows in small steps, as it clears what it gains. Its memory is judged by how far the input has grown.
    bool MakeRoom(size_t wanted) {
        if (produced_ >= limit_) return false;
        const size_t size = produced_ + std::max(wanted, std::clamp<size_t>(size_, 1024, 32768));
        if (size > result_.capacity()) {
            const size_t consumed = size_ - bits_.Rest().size();
            const double ratio =
                produced_ ? 1.1 * static_cast<double>(produced_) / static_cast<double>(consumed + 1) : 3;
            const size_t expected =
                std::clamp(static_cast<size_t>(ratio * static_cast<double>(size_)), size, size * 32);
            // Growing copies: near the limit that would take twice the limit.
            result_.reserve(expected > kMaxDecodedSize / 4 ? limit_ + 65536 : expected);
        }
        result_.resize(size);
        return true;
    }

    bool CopyStored() {
        const std::string_view rest = bits_.Rest();
        uint16_t sizes[2];
        if (rest.size() < sizeof sizes) return false;
        std::memcpy(sizes, rest.data(), sizeof sizes);
        if ((sizes[0] ^ sizes[1]) != 0xFFFF) return false;
        const std::string_view stored = rest.substr(sizeof sizes, sizes[0]);
        bits_ = Bits(rest.substr(sizeof sizes + stored.size()));
        if (result_.size() - produced_ < stored.size() && !MakeRoom(stored.size())) return false;
        produced_ += stored.copy(result_.data() + produced_, stored.size());
        return stored.size() == sizes[0];
    }

    bool UseFixedCodes() {
        std::array<uint8_t, kLiteralsAndLengths.size()> lengths;
        for (size_t i = 0; i < lengths.size(); ++i) lengths[i] = i < 144 ? 8 : i < 256 ? 9 : i < 280 ? 7 : 8;
        literals_.Build(lengths, kLiteralsAndLengths.data());
        lengths.fill(5);
        return distances_.Build(std::span(lengths).first(kDistances.size()), kDistances.data());
    }

    bool ReadCodes() {
        constexpr uint8_t kOrder[] = {16, 17, 18, 0, 8, 7, 9, 6, 10, 5, 11, 4, 12, 3, 13, 2, 14, 1, 15};
        const size_t literalCount = bits_.Take(5) + 257, distanceCount = bits_.Take(5) + 1, written = bits_.Take(4) + 4;
        uint8_t ofLengths[std::size(kOrder)] = {};
        for (size_t i = 0; i < written; ++i) {
            bits_.Refill();
            ofLengths[kOrder[i]] = static_cast<uint8_t>(bits_.Take(3));
        }
        HuffmanCode<7> lengthCode;
        if (!lengthCode.Build(ofLengths, kLiteralsAndLengths.data())) return false;

        uint8_t lengths[kLiteralsAndLengths.size() + kDistances.size()];
        for (size_t done = 0; done < literalCount + distanceCount;) {
            bits_.Refill();
            const Symbol symbol = lengthCode.Read(bits_);
            const uint16_t what = symbol.value;  // a length, the last one again, or zeros
            if (symbol.kind == Symbol::kInvalid || (what == 16 && done == 0)) return false;
            const size_t times = what < 16    ? 1
                                 : what == 16 ? 3 + bits_.Take(2)
                                 : what == 17 ? 3 + bits_.Take(3)
                                              : 11 + bits_.Take(7);
            if (done + times > literalCount + distanceCount) return false;
            std::fill_n(lengths + done, times,
                        static_cast<uint8_t>(what < 16    ? what
                                             : what == 16 ? lengths[done - 1]
                                                          : 0));
            done += times;
        }
        return lengths[256] != 0 && literals_.Build({lengths, literalCount}, kLiteralsAndLengths.data()) &&
               distances_.Build({lengths + literalCount, distanceCount}, kDistances.data());
    }

    // One block.
    bool Decode() {
        while (result_.size() - produced_ > kStepRoom || MakeRoom(2 * kStepRoom)) {
            if (const std::optional<bool> isSound = DecodeWhileThereIsRoom()) return *isSound;
        }
        return false;
    }

    std::optional<bool> DecodeWhileThereIsRoom() {
        // Copies, which stay in registers although bytes are written.
        Bits bits = bits_;
        char *const first = result_.data(), *const last = first + result_.size() - kStepRoom, *out = first + produced_;
        std::optional<bool> isSound;
        while (out < last) {
            bits.Refill();
            Symbol symbol = literals_.Read(bits);
            // A refill lasts for three literals.
            for (int i = 0; i < 2 && symbol.kind == Symbol::kLiteral && !bits.IsPastEnd(); ++i) {
                *out++ = static_cast<char>(symbol.value);
                symbol = literals_.Read(bits);
            }
            if (symbol.kind > Symbol::kLiteral || bits.IsPastEnd()) {
                isSound = symbol.kind == Symbol::kEndOfBlock && !bits.IsPastEnd();
                break;
            }
            if (symbol.kind == Symbol::kLiteral) {
                *out++ = static_cast<char>(symbol.value);
                continue;
            }
            const size_t length = symbol.value + bits.Take(symbol.kind);
            bits.Refill();
            symbol = distances_.Read(bits);
            const size_t distance = symbol.value + bits.Take(symbol.kind);
            if (symbol.kind == Symbol::kInvalid || bits.IsPastEnd() || distance > static_cast<size_t>(out - first)) {
                isSound = false;
                break;
            }
            Repeat(out, distance, length);
            out += length;
        }
        bits_ = bits;
        produced_ = static_cast<size_t>(out - first);
        return isSound;
    }

    const size_t size_, limit_;
    Bits bits_;
    std::string& result_;
    size_t produced_ = 0;
    HuffmanCode<11> literals_;
    HuffmanCode<8> distances_;
};

}  // namespace

bool InflateRaw(std::string_view data, size_t limit, std::string& result) {
    return Inflater(data, limit, result).Run();
}

}  // namespace tavro
