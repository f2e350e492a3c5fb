#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/cos/object.h"

namespace tavro {

// No codec gives more than this: a few bytes can ask for any amount of memory. What lies beyond counts as damage.
constexpr uint64_t kMaxDecodedSize = uint64_t{1} << 29;

// Plain functions from bytes to bytes. Damaged data gives what could be decoded before the damage, never an exception.
std::string InflateBuffer(std::string_view data, size_t limit = kMaxDecodedSize);
std::string DeflateBuffer(std::string_view data, int setting);  // 0 stored, 2 fastest, 3 and 9 best, else the usual
std::string LzwDecode(std::string_view data, int earlyChange, size_t limit = kMaxDecodedSize);
std::string LzwEncode(std::string_view data, int earlyChange);
std::string Ascii85Decode(std::string_view data);
std::string AsciiHexDecode(std::string_view data);
std::string RunLengthDecode(std::string_view data);

// Works in place: move the data in where it is not needed any more.
std::string ApplyPredictor(std::string data, int predictor, int columns, int colors, int bitsPerComponent);

// Follows a reference and gives anything else back as it is. An empty one follows nothing.
using ObjectResolver = std::function<IPtr<IPdfObj>(const IPtr<IPdfObj>& object)>;

// The first filter of a chain that is an image codec (DCTDecode, JPXDecode, CCITTFaxDecode, JBIG2Decode), with its
// parameters. An empty name: the data is fully decoded.
struct ImageCodec {
    std::string name;
    IPtr<IPdfDict> parameters;
};

// Undoes a stream's whole filter chain, each filter with its own parameters. Decoding stops before an image codec,
// which `codec` then names. `budget` is for callers that decode one stream after another: what each filter gives is
// taken off it, and none gives more than is left. With nothing left, the result may have been cut.
std::string DecodeStreamFilters(const IPtr<IPdfStreamObj>& stream, const ObjectResolver& resolve,
                                ImageCodec* codec = nullptr, uint64_t* budget = nullptr);

}  // namespace tavro
