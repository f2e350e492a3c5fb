/*
 * Undoes the filters of a PDF stream one after another. DecodeStreamFilters reads the chain
 * through FilterChain, looks up each name in a table and hands the output of one filter to the
 * next, until the chain ends or an image codec comes up. The decoders for ASCII and run-length
 * data are here too. On damage they return what they have so far, so a broken stream still gives
 * its beginning. An optional budget shrinks with each result and so bounds a whole series of
 * calls.
 */
#include "engine/cos/filters.h"

#include <algorithm>
#include <climits>

#include "engine/cos/lexer.h"
#include "engine/cos/number_format.h"
#include "engine/cos/security.h"

namespace tavro {
namespace {

// A short array of filters can multiply the work many times over, so those beyond this count are
// not applied.
constexpr uint32_t kMaxFilters = 16;

enum class FilterKind { Unknown, Flate, Lzw, Ascii85, AsciiHex, RunLength, ImageCodec };

// Either spelling finds the entry, but callers are told the full name: "DCT" is reported as
// "DCTDecode".
struct FilterName {
    const char* name;
    const char* abbreviation;
    FilterKind kind;
};

constexpr FilterName kFilterNames[] = {
    {"FlateDecode", "Fl", FilterKind::Flate},          {"LZWDecode", "LZW", FilterKind::Lzw},
    {"ASCII85Decode", "A85", FilterKind::Ascii85},     {"ASCIIHexDecode", "AHx", FilterKind::AsciiHex},
    {"RunLengthDecode", "RL", FilterKind::RunLength},  {"DCTDecode", "DCT", FilterKind::ImageCodec},
    {"CCITTFaxDecode", "CCF", FilterKind::ImageCodec}, {"JPXDecode", "JPX", FilterKind::ImageCodec},
    {"JBIG2Decode", "JBIG2", FilterKind::ImageCodec},
};

const FilterName* FindFilter(std::string_view name) {
    for (const FilterName& filter : kFilterNames) {
        if (name == filter.name || name == filter.abbreviation) return &filter;
    }
    return nullptr;
}

// Only Flate and LZW take the limit. The caller cuts what the others give to its budget.
std::string Decode(FilterKind kind, std::string_view data, int earlyChange, size_t limit) {
    switch (kind) {
        case FilterKind::Flate:
            return InflateBuffer(data, limit);
        case FilterKind::Lzw:
            return LzwDecode(data, earlyChange, limit);
        case FilterKind::Ascii85:
            return Ascii85Decode(data);
        case FilterKind::AsciiHex:
            return AsciiHexDecode(data);
        case FilterKind::RunLength:
            return RunLengthDecode(data);
        case FilterKind::ImageCodec:
        case FilterKind::Unknown:
            break;
    }
    return std::string(data);
}

bool IsSpace(char c) {
    return IsPdfSpace(static_cast<uint8_t>(c));
}

// A stream dictionary as its filters need it: references followed, one filter and many treated alike.
class FilterChain {
  public:
    // The resolver is kept by reference and has to outlive the chain.
    FilterChain(const IPtr<IPdfDict>& dict, const ObjectResolver& resolve) : resolve_(resolve) {
        filters_ = Entry(dict, "Filter");
        // Inline images abbreviate their keys. In a stream proper /F is a file, which is no name.
        if (!filters_) filters_ = Entry(dict, "F");
        parameters_ = Entry(dict, "DecodeParms");
        if (!parameters_) parameters_ = Entry(dict, "DP");
    }

    // A single name counts as one filter. A missing entry or one that is no name counts as none.
    uint32_t Count() const {
        if (const IPtr<IPdfArray> array = AsArray(filters_)) {
            return static_cast<uint32_t>(std::min<uint64_t>(array->Size(), kMaxFilters));
        }
        return GetNameStr(filters_).empty() ? 0 : 1;
    }
    std::string Name(uint32_t index) const {
        const IPtr<IPdfArray> array = AsArray(filters_);
        return GetNameStr(array ? Follow(array->Get(index)) : filters_);
    }
    IPtr<IPdfDict> Parameters(uint32_t index) const {
        if (const IPtr<IPdfArray> array = AsArray(parameters_)) return AsDict(Follow(array->Get(index)));
        // One dictionary for many filters: each takes the keys that it knows.
        return AsDict(parameters_);
    }
    // Clamped while still a double, since casting a value outside the range of int is undefined:
    // 1e12 becomes INT_MAX.
    int Integer(const IPtr<IPdfDict>& parameters, const char* key, int fallback) const {
        if (!parameters) return fallback;
        return static_cast<int>(std::clamp<double>(GetRealOr(Entry(parameters, key), fallback), INT_MIN, INT_MAX));
    }

  private:
    IPtr<IPdfObj> Follow(const IPtr<IPdfObj>& object) const { return resolve_ ? resolve_(object) : object; }
    IPtr<IPdfObj> Entry(const IPtr<IPdfDict>& dict, const char* key) const { return Follow(dict->Get(key)); }

    const ObjectResolver& resolve_;
    IPtr<IPdfObj> filters_, parameters_;
};

}  // namespace

// Five digits in base 85 make a number of four bytes, highest byte first: "87cUR" has the digits
// 23, 22, 66, 52 and 49, which give 0x48656C6C, or "Hell".
std::string Ascii85Decode(std::string_view data) {
    std::string out;
    out.reserve(data.size());
    uint32_t group = 0;
    int digits = 0;
    const auto write = [&](int bytes) {
        for (int i = 0; i < bytes; ++i) out += static_cast<char>(group >> (24 - 8 * i));
    };
    // The mark has to go before the loop, where '<' would count as a digit and '~' as the end,
    // leaving nothing decoded.
    size_t at = 0;
    while (at < data.size() && IsSpace(data[at])) ++at;
    if (data.substr(at, 2) == "<~") at += 2;  // a mark from outside PDF that some producers leave in
    for (; at < data.size() && out.size() < kMaxDecodedSize; ++at) {
        const char c = data[at];
        if (IsSpace(c)) continue;
        // Short for four zero bytes, but only between groups. Within a group it is damage and ends
        // the decoding below.
        if (c == 'z' && digits == 0) {
            out.append(4, '\0');
            continue;
        }
        if (c == '~') break;
        if (c < '!' || c > 'u') return out;
        group = group * 85 + static_cast<uint32_t>(c - '!');
        if (++digits == 5) {
            write(4);
            group = 0;
            digits = 0;
        }
    }
    // A last group of n digits gives n - 1 bytes. It is filled up with the highest digit, as zeros
    // could make the last byte too small: "5l" gives 65, or "A", but with zeros it would give 64.
    // A single digit gives nothing.
    if (digits > 1) {
        for (int i = digits; i < 5; ++i) group = group * 85 + 84;
        write(digits - 1);
    }
    return out;
}

std::string AsciiHexDecode(std::string_view data) {
    std::string out;
    out.reserve((data.size() + 1) / 2);
    // The first digit of a pair while it waits for the second, or -1.
    int high = -1;
    for (const char c : data) {
        if (IsSpace(c)) continue;
        if (c == '>') break;
        const int digit = HexDigitValue(c);
        if (digit < 0) return out;
        if (high < 0) {
            high = digit;
        } else {
            out += static_cast<char>(high << 4 | digit);
            high = -1;
        }
    }
    // A missing last digit counts as 0, so "4A7>" gives the bytes 0x4A and 0x70.
    if (high >= 0) out += static_cast<char>(high << 4);
    return out;
}

// A length byte below 128 is followed by one byte more than it says, to be copied. Above 128, the
// next byte is repeated 257 - length times, and 128 itself ends the data. So 2, "abc", 254, "x"
// gives "abcxxx".
std::string RunLengthDecode(std::string_view data) {
    std::string out;
    for (size_t at = 0; at < data.size() && out.size() < kMaxDecodedSize;) {
        const size_t length = static_cast<uint8_t>(data[at++]);
        if (length == 128) break;
        if (length < 128) {
            // If the data ends early, substr takes what is there, and the position beyond the end
            // stops the loop.
            out += data.substr(at, length + 1);
            at += length + 1;
        } else if (at < data.size()) {
            out.append(257 - length, data[at++]);
        }
    }
    return out;
}

std::string DecodeStreamFilters(const IPtr<IPdfStreamObj>& stream, const ObjectResolver& resolve, ImageCodec* codec,
                                uint64_t* budget) {
    // Reset before any return, so that a caller who reuses the variable never sees the codec of an
    // earlier stream.
    if (codec) *codec = ImageCodec();
    if (!stream || (budget && *budget == 0) || IsLocked(*stream)) return std::string();

    const FilterChain chain(stream, resolve);
    // Has to live as long as the view of it below.
    const StreamBytes bytes(stream);
    const std::string_view raw = bytes.View();
    std::string decoded;
    // An empty result cannot tell this: a filter may give nothing, and the next one must then get
    // nothing instead of the raw data.
    bool hasDecoded = false;
    const auto limit = [&] { return budget ? std::min(*budget, kMaxDecodedSize) : kMaxDecodedSize; };
    // Results in the middle of the chain count too. With a budget of 1000, a first filter that
    // gives 700 bytes leaves 300 for the second.
    const auto charge = [&](std::string& data) {
        if (!budget) return;
        data.resize(std::min<uint64_t>(data.size(), *budget));
        *budget -= data.size();
    };
    for (uint32_t i = 0; i < chain.Count(); ++i) {
        const FilterName* filter = FindFilter(chain.Name(i));
        // The data passes an unknown filter unchanged.
        if (!filter) continue;
        const IPtr<IPdfDict> parameters = chain.Parameters(i);
        if (filter->kind == FilterKind::ImageCodec) {
            if (codec) *codec = {filter->name, parameters};
            break;
        }
        decoded = Decode(filter->kind, hasDecoded ? std::string_view(decoded) : raw,
                         chain.Integer(parameters, "EarlyChange", 1) == 0 ? 0 : 1, limit());
        charge(decoded);
        hasDecoded = true;
        const int predictor = chain.Integer(parameters, "Predictor", 1);
        // One dictionary may serve the whole chain, so for ASCII85 before Flate the predictor must
        // not be applied after both.
        if (predictor > 1 && (filter->kind == FilterKind::Flate || filter->kind == FilterKind::Lzw)) {
            decoded = ApplyPredictor(std::move(decoded), predictor, chain.Integer(parameters, "Columns", 1),
                                     chain.Integer(parameters, "Colors", 1),
                                     chain.Integer(parameters, "BitsPerComponent", 8));
        }
    }
    // No filter has run, perhaps because an image codec came first. The copy of the raw data is
    // charged like any other result.
    if (!hasDecoded) charge(decoded = raw);
    return decoded;
}

}  // namespace tavro
