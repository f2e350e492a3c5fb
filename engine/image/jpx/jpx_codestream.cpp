/*
 * Cuts a codestream into the segments of its main header and the packets of its tiles, without
 * looking into the packets. JpxCodestream::Read collects the main header first, because the number
 * of components has to be known before the other segments can be applied, and then goes from
 * tile-part to tile-part until the data ends. The parts are gathered by tile number in the order
 * of the data. Packet headers that are kept apart are joined into strings of their own; the rest
 * stays as views into the data.
 */
#include "engine/image/jpx/jpx_codestream.h"

#include <algorithm>

namespace tavro {
namespace {

constexpr uint16_t kSoc = 0xFF4F, kSiz = 0xFF51, kPpm = 0xFF60, kPpt = 0xFF61, kSot = 0xFF90, kSod = 0xFF93,
                   kEoc = 0xFFD9;
// The marker with its length. Packets never hold a byte above 8F behind an FF.
constexpr std::string_view kTilePartStart("\xFF\x90\x00\x0A", 4);

// Far beyond what pictures have.
constexpr size_t kMaxComponents = 32;

std::string_view BytesAtMost(base::BigEndianReader& reader, uint64_t count) {
    return reader.Bytes(std::min(count, reader.Left()));
}

// The length counts its own two bytes, so 12 means 10 bytes of content. Lengths of 0 and 1 are
// raised to 2, or the subtraction would wrap around.
std::string_view ReadContent(base::BigEndianReader& reader) {
    return BytesAtMost(reader, std::max<uint64_t>(reader.U16(), 2) - 2);
}

// Packet headers that stand in PPM or PPT segments, each of which begins with its number.
std::optional<std::string> JoinPacketHeaders(const std::vector<JpxCodestream::Segment>& segments, uint16_t marker) {
    std::vector<std::string_view> pieces;
    for (const JpxCodestream::Segment& segment : segments) {
        if (segment.marker == marker && !segment.content.empty()) pieces.push_back(segment.content);
    }
    if (pieces.empty()) return std::nullopt;
    // The number is one byte without a sign. Pieces with the same number keep the order of the
    // data.
    std::ranges::stable_sort(pieces, {}, [](std::string_view piece) { return static_cast<uint8_t>(piece[0]); });
    std::string joined;
    for (const std::string_view piece : pieces) joined += piece.substr(1);
    return joined;
}

// A length counts only when the next part or the end really follows it.
size_t EndOfTilePart(std::string_view data, size_t start, uint64_t length, size_t packets) {
    const uint64_t end = start + length;
    // A length of 0 gives an end before the packets and so leads to the search below. That one
    // starts behind the header of the part, so the result is never before `packets` and the loop
    // over the parts moves on.
    if (end >= packets && end <= data.size() && data.substr(end).starts_with(kTilePartStart)) return end;
    return std::min(data.find(kTilePartStart, packets), data.size());
}

// Returns where the next part starts. `sharedHeaders` has the packet headers of one part after the other.
size_t ReadTilePart(std::string_view data, size_t start, base::BigEndianReader* sharedHeaders,
                    std::map<uint32_t, JpxCodestream::Tile>& tiles) {
    base::BigEndianReader reader(data, start + kTilePartStart.size());
    JpxCodestream::Tile& tile = tiles[reader.U16()];
    const uint64_t length = reader.U32();
    reader.Skip(2);
    std::vector<JpxCodestream::Segment> header;
    uint16_t marker = 0;
    while ((marker = reader.U16()) >= 0xFF00 && marker != kSod) header.push_back({marker, ReadContent(reader)});
    const size_t packets = std::min<size_t>(reader.Position(), data.size());
    const size_t end = EndOfTilePart(data, start, length, packets);

    std::optional<std::string> headers = JoinPacketHeaders(header, kPpt);
    // Taken before a part without SOD is dropped, so that the next part finds its own headers in
    // the shared ones.
    if (sharedHeaders) headers = BytesAtMost(*sharedHeaders, sharedHeaders->U32());
    if (marker != kSod) return end;
    if (headers) (tile.packetHeaders ? *tile.packetHeaders : tile.packetHeaders.emplace()) += *headers;
    tile.header.insert(tile.header.end(), header.begin(), header.end());
    std::string_view body = data.substr(packets, end - packets);
    if (body.ends_with("\xFF\xD9")) body.remove_suffix(2);
    tile.packets.push_back(body);
    return end;
}

}  // namespace

bool JpxCodestream::Read(std::string_view data) {
    base::BigEndianReader reader(data);
    if (reader.U16() != kSoc) return false;
    std::vector<Segment> header;
    for (uint16_t marker = reader.U16(); marker != kSot; marker = reader.U16()) {
        if (marker == kEoc || reader.Short()) return false;
        header.push_back({marker, ReadContent(reader)});
    }
    const auto sizes = std::ranges::find(header, kSiz, &Segment::marker);
    if (sizes == header.end() || !size.Read(base::BigEndianReader(sizes->content))) return false;
    if (size.components.size() > kMaxComponents) return false;
    parameters = JpxParameters(size.components.size());
    for (const Segment& segment : header) {
        if (!parameters.Read(segment.marker, base::BigEndianReader(segment.content))) return false;
    }
    const auto lacksSteps = [](const JpxQuantization& entry) { return entry.steps.empty(); };
    if (parameters.layers == 0 || std::ranges::any_of(parameters.quantization, lacksSteps)) return false;
    parameters.StartTile();

    const std::optional<std::string> packetHeaders = JoinPacketHeaders(header, kPpm);
    base::BigEndianReader shared(packetHeaders ? std::string_view(*packetHeaders) : "");
    // Back to the SOT marker that ended the loop above, since the length of a tile-part counts
    // from there.
    for (size_t at = reader.Position() - 2; at < data.size();) {
        at = ReadTilePart(data, at, packetHeaders ? &shared : nullptr, tiles);
    }
    return true;
}

}  // namespace tavro
