#include <zlib.h>

#include <optional>
#include <string>
#include <string_view>

#include "engine/document/records/output_records.h"
#include "engine/import/source_facts.h"

namespace tavro {
namespace {

constexpr size_t kShortestPacket = 16, kLongestPacket = size_t{32} << 20, kHead = 4096;

bool LooksLikeXmp(std::string_view bytes) {
    if (bytes.size() < kShortestPacket) return false;
    std::string head(bytes.substr(0, kHead));
    std::erase(head, '\0');  // a packet may be UTF-16 or UTF-32
    const auto has = [&](const char* mark) { return head.find(mark) != std::string::npos; };
    return has("<?xpacket") || has("x:xmpmeta") || has("<rdf:RDF");
}

bool HasZlibHeader(std::string_view bytes) {
    const auto first = static_cast<uint8_t>(bytes[0]), second = static_cast<uint8_t>(bytes[1]);
    return (first & 15) == Z_DEFLATED && (first * 256 + second) % 31 == 0;
}

// Unpacks a packet without header and checksum, which producers get wrong. What follows the last block does not count.
std::optional<std::string> InflateRaw(std::string_view bytes) {
    z_stream stream{};
    if (inflateInit2(&stream, -MAX_WBITS) != Z_OK) return {};
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = static_cast<uInt>(bytes.size());
    std::string packet;
    int state = Z_OK;
    while (state == Z_OK && packet.size() <= kLongestPacket) {
        char piece[16384];
        stream.next_out = reinterpret_cast<Bytef*>(piece);
        stream.avail_out = sizeof piece;
        state = inflate(&stream, Z_NO_FLUSH);
        packet.append(piece, sizeof piece - stream.avail_out);
    }
    inflateEnd(&stream);
    if (state != Z_STREAM_END || packet.size() > kLongestPacket) return {};
    return packet;
}

}  // namespace

bool ImportXmpPacket(TTavroPdfDoc& doc) {
    const std::string stored = GetImportMetadata(doc);
    if (stored.size() < kShortestPacket) return false;
    // Decoding comes first: a stream that is stored without compression shows its marks too.
    std::string packet = InflateRaw(std::string_view(stored).substr(HasZlibHeader(stored) ? 2 : 0)).value_or("");
    if (!LooksLikeXmp(packet)) packet = stored;
    if (!LooksLikeXmp(packet)) return false;
    doc.output->XmpMetadata = std::move(packet);
    doc.output->hasOwnMetadata = false;
    return true;
}

}  // namespace tavro
