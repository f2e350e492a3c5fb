#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The Distinguished Encoding Rules (ITU-T X.690), as far as time stamps need them: tags of one octet, definite lengths.
namespace tavro {

enum DerTag : uint8_t {
    kDerBoolean = 0x01,
    kDerInteger = 0x02,
    kDerOctetString = 0x04,
    kDerNull = 0x05,
    kDerOid = 0x06,
    kDerSequence = 0x30,
    kDerSet = 0x31,
    kDerContext0 = 0xA0,
    kDerContext1 = 0xA1
};

std::string EncodeDerLength(size_t length);
std::string EncodeDerTlv(uint8_t tag, std::string_view content);
std::string EncodeDerInteger(std::string_view magnitude);  // unsigned, big-endian
std::string EncodeDerOid(std::string_view dotted);

// Views into the buffer that it was read from.
struct DerElement {
    uint8_t tag = 0;
    std::string_view whole, content;
};

// The element at the start of the bytes; nothing unless it lies wholly inside them.
std::optional<DerElement> ReadDerHeader(std::string_view bytes);
std::optional<DerElement> ReadDerHeader(std::string_view bytes, DerTag expected);
// Empty when one of them cannot be read.
std::vector<DerElement> DerChildren(const DerElement& parent);
// The element encoded anew, with a span of its content replaced. An empty span inserts.
std::string ReplaceInDerElement(const DerElement& element, std::string_view span, std::string_view replacement);

}  // namespace tavro
