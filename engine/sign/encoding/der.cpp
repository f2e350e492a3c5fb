/*
 * Writes and reads DER elements in memory. Encoding works from the inside out, because a length
 * stands before its content: callers join encoded members and wrap them with EncodeDerTlv. Reading
 * copies no bytes: ReadDerHeader checks one element against the bytes at hand and returns views,
 * and DerChildren repeats that along the content of a parent. ReplaceInDerElement joins both
 * halves, locating a change by the address of such a view.
 */
#include "engine/sign/encoding/der.h"

#include <algorithm>

#include "platform/base/byte_order.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

constexpr uint8_t kMoreFollows = 0x80;  // in a length, and in an arc of an object identifier
constexpr unsigned kMostLengthOctets = 4;

// Base 128 with the highest group first; all groups but the last carry kMoreFollows. 840 is 6 *
// 128 + 72 and becomes 86 48.
std::string EncodeArc(uint64_t arc) {
    std::string groups(1, static_cast<char>(arc & 0x7F));
    while (arc >>= 7) groups.insert(groups.begin(), static_cast<char>(kMoreFollows | (arc & 0x7F)));
    return groups;
}

}  // namespace

// Below 128 the length is its own single octet. Above, the first octet counts those that follow:
// 300 becomes 82 01 2C.
std::string EncodeDerLength(size_t length) {
    if (length < kMoreFollows) return std::string(1, static_cast<char>(length));
    std::string octets;
    for (; length; length >>= 8) octets.insert(octets.begin(), static_cast<char>(length));
    return static_cast<char>(kMoreFollows | octets.size()) + octets;
}

std::string EncodeDerTlv(uint8_t tag, std::string_view content) {
    return (static_cast<char>(tag) + EncodeDerLength(content.size())).append(content);
}

// An empty magnitude is encoded as zero, 02 01 00, since an INTEGER needs at least one octet of
// content.
std::string EncodeDerInteger(std::string_view magnitude) {
    const bool needsZero = magnitude.empty() || (magnitude.front() & 0x80);  // else it would be negative
    return EncodeDerTlv(kDerInteger, std::string(needsZero, '\0').append(magnitude));
}

std::string EncodeDerOid(std::string_view dotted) {
    const auto nextArc = [&] {
        const std::string_view digits = dotted.substr(0, dotted.find('.'));
        dotted.remove_prefix(std::min(dotted.size(), digits.size() + 1));
        return static_cast<uint64_t>(base::ParseInteger(digits).value_or(0));
    };
    // Read in a statement of its own, because the operands of the sum below may be evaluated in
    // either order. The first two arcs share one number: 1.2 gives 42, and 2.16 gives 96.
    const uint64_t first = nextArc();
    std::string content = EncodeArc(40 * first + nextArc());
    while (!dotted.empty()) content += EncodeArc(nextArc());
    return EncodeDerTlv(kDerOid, content);
}

std::optional<DerElement> ReadDerHeader(std::string_view bytes) {
    base::BigEndianReader reader(bytes);
    const uint8_t tag = reader.U8();
    uint32_t length = reader.U8();
    if (length >= kMoreFollows) {
        const unsigned octets = length - kMoreFollows;
        // No octets would mean an indefinite length, which DER does not have. More than four would
        // not fit the 32 bits of the length.
        if (octets == 0 || octets > kMostLengthOctets) return std::nullopt;
        length = reader.Uint(octets);
    }
    const size_t header = reader.Position();
    if (reader.Short() || length > reader.Left()) return std::nullopt;
    return DerElement{tag, bytes.substr(0, header + length), bytes.substr(header, length)};
}

std::optional<DerElement> ReadDerHeader(std::string_view bytes, DerTag expected) {
    const std::optional<DerElement> element = ReadDerHeader(bytes);
    return element && element->tag == expected ? element : std::nullopt;
}

std::vector<DerElement> DerChildren(const DerElement& parent) {
    std::vector<DerElement> children;
    // An element that was read is at least two octets long, so the rest shrinks with each round
    // and the loop ends.
    for (std::string_view rest = parent.content; !rest.empty(); rest.remove_prefix(children.back().whole.size())) {
        const std::optional<DerElement> child = ReadDerHeader(rest);
        if (!child) return {};
        children.push_back(*child);
    }
    return children;
}

// The span must be a view into this element's content, in the same buffer, since its offset is the
// difference of two addresses.
std::string ReplaceInDerElement(const DerElement& element, std::string_view span, std::string_view replacement) {
    const auto start = static_cast<size_t>(span.data() - element.content.data());
    return EncodeDerTlv(element.tag, std::string(element.content).replace(start, span.size(), replacement));
}

}  // namespace tavro
