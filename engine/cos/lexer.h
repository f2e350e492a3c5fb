#pragma once

#include <cstdint>
#include <string>

#include "engine/cos/stream.h"

namespace tavro {

enum class CosTokenKind : int32_t {
    End = 0,
    Error = 1,  // a string that the data ends inside, or a lone ">"
    Name = 2,
    Integer = 3,
    Real = 4,
    LiteralString = 5,
    HexString = 6,
    DictOpen = 7,
    DictClose = 8,
    ArrayOpen = 9,
    ArrayClose = 10,
    Keyword = 11
};

struct CosToken {
    CosTokenKind kind = CosTokenKind::End;
    int64_t position = 0;  // of the token's first byte
    int64_t intValue = 0;
    double realValue = 0;
    std::string text;  // decoded names and strings, raw keywords
};

bool IsPdfSpace(uint8_t byte);
bool IsPdfDelimiter(uint8_t byte);
// A whole text as a PDF number, exponents included.
bool IsNumberSyntax(const std::string& text, double& value);

// Cuts bytes into tokens. Never fails on bad input: what it cannot classify becomes a keyword.
class CosLexer {
  public:
    explicit CosLexer(const IPtr<IPdfStream>& stream);
    CosToken Next();
    const CosToken& Peek();  // valid until the lexer is used again
    // Gives back up to two tokens, in the reverse order of reading.
    void Unget(CosToken token);
    // For reading raw bytes behind a keyword; only while no token is pending.
    ByteReader& Reader() { return reader_; }
    // Goes on at an offset of the stream; pending tokens are dropped.
    void Seek(int64_t position);

  private:
    CosToken Scan();

    ByteReader reader_;
    CosToken pending_[2];
    int pendingCount_ = 0;
};

}  // namespace tavro
