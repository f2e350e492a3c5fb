/*
 * Searches the packet as plain text for namespace declarations, without parsing the XML.
 */
#include "engine/document/values/xmp_prefix.h"

namespace tavro {

std::string DeclaredXmpPrefix(std::string_view packet, std::string_view uri) {
    constexpr std::string_view kDeclaration = "xmlns:";
    for (size_t at = packet.find(kDeclaration); at != packet.npos; at = packet.find(kDeclaration, at + 1)) {
        const size_t start = at + kDeclaration.size(), end = packet.find_first_of("= \t\r\n", start);
        const size_t quote = packet.find_first_of("\"'", end);
        if (quote == packet.npos) break;
        // The closing quote, of the same kind as the opening one, is part of the comparison, so a
        // longer address that merely begins with `uri` does not match.
        if (packet.substr(quote + 1).starts_with(std::string(uri) + packet[quote])) {
            return std::string(packet.substr(start, end - start));
        }
    }
    return {};
}

}  // namespace tavro
