#pragma once

#include <string>

#include "engine/cos/object.h"

namespace tavro {

// Plain functions from bytes to bytes. Damaged data gives what could be decoded before the damage, never an exception.
std::string InflateBuffer(const std::string& data);
std::string DeflateBuffer(const std::string& data, int setting);  // 0 stored, 2 fastest, 3 and 9 best, else the usual
std::string LzwDecode(const std::string& data, int earlyChange);
std::string LzwEncode(const std::string& data, int earlyChange);
std::string Ascii85Decode(const std::string& data);
std::string AsciiHexDecode(const std::string& data);
std::string RunLengthDecode(const std::string& data);

std::string ApplyPredictor(const std::string& data, int predictor, int columns, int colors, int bitsPerComponent);

// One filter by its full or abbreviated name. Image codecs and unknown names leave the data as it is.
std::string ApplyStreamFilter(const std::string& filterName, const std::string& data);

// Follows a reference; what it returns is never a reference unless the file chains them.
using ObjectResolver = IPtr<IPdfObj> (*)(void* context, const IPtr<IPdfObj>& object);

// The first filter of a chain that is an image codec (DCTDecode, JPXDecode, CCITTFaxDecode, JBIG2Decode), with its
// parameters. An empty name: the data is fully decoded.
struct ImageCodec {
    std::string name;
    IPtr<IPdfDict> parameters;
};

// Undoes a stream's whole filter chain, each filter with its own parameters. Decoding stops before an image codec,
// which `codec` then names.
std::string DecodeStreamFilters(const IPtr<IPdfStreamObj>& stream, ObjectResolver resolve, void* context,
                                ImageCodec* codec = nullptr);

}  // namespace tavro
