#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "engine/api/signatures.h"
#include "engine/cos/object.h"

// A signature covers the whole file but for its own value, so the file is written first, with room for the value and
// for the numbers that say where it lies (ISO 32000-2, 12.8.1).
namespace tavro {

// A signature dictionary with `room` bytes for its /Contents; a document time stamp when no certificate is named.
IPtr<IPdfDict> NewSignatureDictionary(const TSigning& signing, size_t room, const std::string& subFilter);

// Where the value stands in a text, with its angle brackets.
struct ContentsGap {
    size_t start = 0, end = 0;
};

// Writes the real /ByteRange into the dictionary that begins at `from`. The text is the end of a file, behind
// `baseLength` other bytes. Throws StreamError when there is no placeholder.
ContentsGap PatchSignatureByteRange(std::string& text, size_t from, int64_t baseLength);
// False when the value does not fit.
bool HexIntoPlaceholder(std::string& text, ContentsGap gap, std::string_view value);

}  // namespace tavro
