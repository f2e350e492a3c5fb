#pragma once

#include <cstdint>

#include "engine/cos/lexer.h"
#include "engine/cos/object.h"

namespace tavro {

// What the parser asks of the file that it reads, to find the end of a stream's data.
class StreamLengthSource {
  public:
    explicit StreamLengthSource(int64_t fileSize = 0) : budget((int64_t{16} << 20) + 64 * fileSize) {}
    virtual ~StreamLengthSource() = default;
    virtual int64_t IndirectLength(int32_t) { return -1; }  // -1 when there is none

    // How many bytes may still be read in all. Thousands of objects that never end would each be read to the end of the
    // file, and a few compressed bytes can stand for millions of objects. A sound file is read once.
    int64_t budget;
    // Whether to look for "endstream" where the length is wrong.
    bool searchesForEnd = true;
    // Set by the parser when it has left the rest of an object unread, for the number of its values.
    bool hasCutObject = false;
};

struct ParsedIndirectObject {
    int32_t objNum = 0;
    uint16_t generation = 0;
    int64_t position = 0;  // of the keyword "obj"
    IPtr<IPdfObj> object;  // may be empty
};

// The parser never reports an error: what it cannot read is empty or left out of its container. References stay
// references. An array or dictionary that is never closed ends with its object.
IPtr<IPdfObj> ParseCosObject(CosLexer& lexer);
IPtr<IPdfObj> ParseCosObject(CosLexer& lexer, StreamLengthSource& lengths);

// "12 0 obj ...". After false nothing more can be read from the lexer.
bool ParseIndirectObject(CosLexer& lexer, ParsedIndirectObject& result, StreamLengthSource& lengths);

}  // namespace tavro
