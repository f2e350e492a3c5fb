/*
 * Reads the packets of a tile and notes for each code-block which bytes and how many coding passes
 * it gets; coefficients are not decoded here. ReadJpxPackets has PacketReader lay out the
 * precincts and then visit them in the order of the progressions. For each packet, DecodePacket
 * reads the header bit by bit, with tag trees for what neighbouring blocks share, and then hands
 * out the bytes of the body in the order of the header. Lengths, pass counts and trees carry over
 * from layer to layer, so packets cannot be skipped or reordered. A budget bounds the work and the
 * memory, and data that ends early leaves what was read so far.
 */
#include "engine/image/jpx/jpx_packets.h"

#include <algorithm>
#include <bit>
#include <tuple>

namespace tavro {

// Header bits: behind a byte FF the next one has only seven.
class PacketBitReader {
  public:
    PacketBitReader(std::string_view data, size_t position) : data_(data), position_(position) {}
    uint32_t ReadBit() {
        if (left_ == 0) {
            // Looks at the byte before, so it has to come ahead of the next line. With seven bits
            // left, the top bit of the new byte is passed over.
            left_ = byte_ == 0xFF ? 7 : 8;
            // Behind the end the bits are 0, while the position keeps counting so that IsPastEnd
            // can tell.
            byte_ = position_ < data_.size() ? static_cast<uint8_t>(data_[position_]) : 0;
            ++position_;
        }
        return byte_ >> --left_ & 1;
    }
    uint32_t ReadBits(int count) {
        uint32_t value = 0;
        while (count-- > 0) value = value << 1 | ReadBit();
        return value;
    }
    // A header that uses the last byte to its end is still complete; one byte more is not.
    bool IsPastEnd() const { return position_ > data_.size(); }
    // The first byte behind the header.
    size_t End() const { return std::min(position_ + (byte_ == 0xFF ? 1 : 0), data_.size()); }

  private:
    const std::string_view data_;
    size_t position_;
    uint32_t byte_ = 0;
    int left_ = 0;
};

namespace {

// A code of growing length: 0 is 1 pass, 10 is 2, and 1101 is 3 + 1 = 4. Two bits of 11 lead on to
// five more for 6 to 36, and five ones there to seven more for 37 to 164.
int ReadPassCount(PacketBitReader& bits) {
    if (!bits.ReadBit()) return 1;
    if (!bits.ReadBit()) return 2;
    if (const uint32_t more = bits.ReadBits(2); more < 3) return static_cast<int>(3 + more);
    if (const uint32_t more = bits.ReadBits(5); more < 31) return static_cast<int>(6 + more);
    return static_cast<int>(37 + bits.ReadBits(7));
}

// How many passes from number `pass` on share a codeword.
int PassesInSegment(int pass, uint8_t style) {
    if (style & JpxBlockStyle::kTerminateAll) return 1;
    // Without these styles the whole block is one codeword, so the number only has to be beyond
    // any count of passes.
    if (!(style & JpxBlockStyle::kBypass)) return INT16_MAX;
    if (pass < 10) return 10 - pass;
    // With bypass, the first ten passes share a codeword, then two and one take turns: 10 and 11
    // together, 12 alone, 13 and 14 together.
    return (pass - 10) % 3 == 2 ? 1 : 2 - (pass - 10) % 3;
}

class PacketReader {
  public:
    PacketReader(const JpxSize& size, const JpxParameters& parameters, int layerLimit, JpxBudget& budget, JpxTile& tile)
        : size_(size),
          parameters_(parameters),
          layerLimit_(layerLimit),
          budget_(budget),
          tile_(tile),
          bodies_{tile.packets},
          ownHeaders_{tile.packetHeaders.value_or("")},
          headers_(tile.packetHeaders ? ownHeaders_ : bodies_) {}

    bool MakePrecincts() {
        for (size_t i = 0; i < size_.components.size(); ++i) {
            const JpxSize::Component& grid = size_.components[i];
            JpxTileComponent& component = tile_.components.emplace_back();
            component.resolutions = BuildSubbands(tile_.area.Thinned(grid.dx, grid.dy), grid.depth,
                                                  parameters_.coding[i], parameters_.quantization[i]);
            for (const JpxResolution& resolution : component.resolutions) {
                const int64_t count = int64_t{resolution.precinctsAcross} * resolution.precinctsDown;
                // Charged before the memory is taken, with one more for the resolution itself: 4
                // by 3 precincts cost 13.
                if ((budget_.records -= count + 1) < 0) return false;
                component.precincts.emplace_back(static_cast<size_t>(count));
            }
        }
        return true;
    }

    void Read() {
        // Changes of progression replace the order of the coding style altogether. The limits may
        // lie beyond what the tile has and are cut to it below.
        std::vector<JpxProgression> progressions = parameters_.changes;
        if (progressions.empty()) progressions.push_back({.order = parameters_.order});
        for (JpxProgression& part : progressions) {
            part.endLayer = std::min(part.endLayer, parameters_.layers);
            part.endComponent = std::min(part.endComponent, static_cast<int>(tile_.components.size()));
            // Components may differ in their number of resolutions. The highest one counts here,
            // and those with fewer are passed over later.
            int resolutions = 0;
            for (const JpxTileComponent& component : tile_.components) {
                resolutions = std::max(resolutions, static_cast<int>(component.resolutions.size()));
            }
            part.endResolution = std::min(part.endResolution, resolutions);
            const bool isEmpty = part.firstComponent >= part.endComponent ||
                                 part.firstResolution >= part.endResolution || part.endLayer == 0;
            if (!isEmpty && !ReadPart(part)) return;
        }
    }

  private:
    // The precincts of a resolution of a component, in the order in which they come on the reference grid.
    struct Place {
        uint64_t y, x;
        int component, resolution;
        uint32_t precinct;
    };

    // False when the data has come to its end.
    bool ReadPart(const JpxProgression& part) {
        switch (part.order) {
            case JpxProgression::LRCP:
                for (int layer = 0; layer < part.endLayer; ++layer) {
                    for (int r = part.firstResolution; r < part.endResolution; ++r) {
                        if (!ReadResolution(part, layer, r)) return false;
                    }
                }
                return true;
            case JpxProgression::RLCP:
                for (int r = part.firstResolution; r < part.endResolution; ++r) {
                    for (int layer = 0; layer < part.endLayer; ++layer) {
                        if (!ReadResolution(part, layer, r)) return false;
                    }
                }
                return true;
            // The three orders that go by position differ in their sort key alone.
            default:
                return ReadByPlace(part);
        }
    }

    bool ReadResolution(const JpxProgression& part, int layer, int resolution) {
        for (int c = part.firstComponent; c < part.endComponent; ++c) {
            JpxTileComponent& component = tile_.components[static_cast<size_t>(c)];
            // Charged even when the component lacks this resolution or has no precincts, so that
            // loops without packets come to an end too.
            if (--budget_.steps < 0) return false;
            if (static_cast<size_t>(resolution) >= component.resolutions.size()) continue;
            const size_t count = component.precincts[static_cast<size_t>(resolution)].size();
            for (uint32_t precinct = 0; precinct < count; ++precinct) {
                if (!DecodePacket(component, resolution, precinct, layer)) return false;
            }
        }
        return true;
    }

    bool ReadByPlace(const JpxProgression& part) {
        std::vector<Place> places;
        for (int c = part.firstComponent; c < part.endComponent; ++c) {
            for (int r = part.firstResolution; r < part.endResolution; ++r) AddPlaces(c, r, places);
        }
        const int order = part.order;
        // RPCL sorts by resolution first, CPRL by component first, and PCRL by place at once.
        // After row and column, component and then resolution decide. Precincts equal in all of
        // these keep the order in which AddPlaces made them.
        std::ranges::stable_sort(places, {}, [order](const Place& place) {
            const uint64_t resolution = static_cast<uint64_t>(place.resolution);
            const uint64_t component = static_cast<uint64_t>(place.component);
            const uint64_t first = order == JpxProgression::RPCL   ? resolution
                                   : order == JpxProgression::CPRL ? component
                                                                   : 0;
            return std::tuple(first, place.y, place.x, component, resolution);
        });
        for (const Place& place : places) {
            JpxTileComponent& component = tile_.components[static_cast<size_t>(place.component)];
            for (int layer = 0; layer < part.endLayer; ++layer) {
                if (!DecodePacket(component, place.resolution, place.precinct, layer)) return false;
            }
        }
        return true;
    }

    void AddPlaces(int c, int r, std::vector<Place>& places) const {
        const JpxTileComponent& component = tile_.components[static_cast<size_t>(c)];
        if (static_cast<size_t>(r) >= component.resolutions.size()) return;
        const JpxResolution& resolution = component.resolutions[static_cast<size_t>(r)];
        const JpxSize::Component& grid = size_.components[static_cast<size_t>(c)];
        // How many times this resolution has been halved from the full one. Precinct 3 of 128
        // samples, one halving down and with a grid step of 2, starts at (3 << 8) * 2 = 1536.
        const int up = static_cast<int>(component.resolutions.size()) - 1 - r;
        // A precinct that starts before the tile counts as starting with it.
        const auto place = [up](uint64_t precinct, int bits, uint32_t step, uint32_t start) {
            return std::max<uint64_t>((precinct << (bits + up)) * step, start);
        };
        for (uint32_t y = 0; y < resolution.precinctsDown; ++y) {
            for (uint32_t x = 0; x < resolution.precinctsAcross; ++x) {
                // Precincts are counted from the origin of the grid, so the first of the tile need
                // not be number 0, while the index pushed below does start at 0.
                const uint64_t row = (resolution.area.y0 >> resolution.precinctHeightBits) + y;
                const uint64_t column = (resolution.area.x0 >> resolution.precinctWidthBits) + x;
                places.push_back({place(row, resolution.precinctHeightBits, grid.dy, tile_.area.y0),
                                  place(column, resolution.precinctWidthBits, grid.dx, tile_.area.x0), c, r,
                                  y * resolution.precinctsAcross + x});
            }
        }
    }

    bool DecodePacket(JpxTileComponent& component, int r, uint32_t index, int layer) {
        // The end of the headers is the usual way to stop. MakeBands can push the records below 0
        // in the middle of a packet, which ends the reading here at the next one.
        if (headers_.position >= headers_.data.size() || --budget_.steps < 0 || budget_.records < 0) return false;
        const size_t resolution = static_cast<size_t>(r);
        JpxPrecinct& precinct = component.precincts[resolution][index];
        // Such a packet is not in the data a second time, so nothing may be read for it.
        if (layer < precinct.nextLayer) return true;  // an earlier progression had it
        precinct.nextLayer = layer + 1;

        // The index comes from the address, so `component` has to be an element of the tile's own
        // list.
        const JpxCoding& coding = parameters_.coding[static_cast<size_t>(&component - tile_.components.data())];
        // Has to come before the bit reader takes its position, because headers and bodies may be
        // the same stream.
        bodies_.SkipMarker("\xFF\x91", 6);  // its number
        PacketBitReader bits(headers_.data, headers_.position);
        received_.clear();
        // A first bit of 0 is an empty packet: it has no blocks and no body.
        if (bits.ReadBit()) {
            // Made at the first packet with content, so precincts that stay empty cost no blocks.
            if (precinct.bands.empty()) MakeBands(component.resolutions[resolution], r, index, coding, precinct);
            for (size_t b = 0; b < precinct.bands.size(); ++b) {
                ReadBlockHeaders(bits, precinct.bands[b], layer, coding.blockStyle);
                if (bits.IsPastEnd()) break;
            }
        }
        // Also passes over the byte that follows a final FF. If headers and bodies share a stream,
        // this moves it on to the body.
        headers_.position = bits.End();
        headers_.SkipMarker("\xFF\x92", 2);  // the end of the header
        for (const Received& received : received_) {
            // Found by index, as one packet can add several chunks to a block and the list may
            // move while it grows.
            JpxCodeBlock::Chunk& chunk = received.block->chunks[received.chunk];
            const size_t left = bodies_.data.size() - bodies_.position;
            // Passes without their bytes would be read as noise.
            const bool isMissing = bits.IsPastEnd() || chunk.length > left;
            chunk.start = bodies_.position;
            // Moves on for layers beyond the limit too, since the next packet begins behind their
            // bytes.
            bodies_.position += std::min<size_t>(chunk.length, left);
            // The chunk stays in the list with no passes, so the numbering of the passes and
            // segments behind it is not disturbed.
            if (isMissing || layer >= layerLimit_) chunk.length = chunk.passes = 0;
        }
        return !bits.IsPastEnd();
    }

    void ReadBlockHeaders(PacketBitReader& bits, JpxPrecinctBand& band, int layer, uint8_t style) {
        budget_.steps -= static_cast<int64_t>(band.blocks.size());
        for (uint32_t i = 0; i < band.blocks.size() && !bits.IsPastEnd(); ++i) {
            JpxCodeBlock& block = band.blocks[i];
            const uint32_t x = i % band.blocksAcross, y = i / band.blocksAcross;
            if (block.isIncluded) {
                // A block that came in with an earlier packet has a single bit to say whether this
                // one adds to it.
                if (!bits.ReadBit()) continue;
            } else {
                // The tree holds the layer in which a block first appears. A result of layer + 1
                // means not yet, and later layers go on from there.
                if (band.inclusion.Decode(bits, x, y, layer + 1) > layer) continue;
                block.isIncluded = true;
                // Zero bits count the planes up, and a header that was cut gives zeros without
                // end, so the threshold is what stops them.
                block.missingPlanes = static_cast<int16_t>(band.planes.Decode(bits, x, y, 300));
            }
            ReadLengths(bits, block, style);
        }
    }

    // Splits the passes where a codeword ends, as each piece has a length of its own. With bypass
    // and 8 passes done, 5 more become pieces of 2, 2 and 1.
    void ReadLengths(PacketBitReader& bits, JpxCodeBlock& block, uint8_t style) {
        int passes = ReadPassCount(bits);
        while (bits.ReadBit() && block.lengthBits < 32) ++block.lengthBits;
        while (passes > 0) {
            const int room = PassesInSegment(block.passes, style);
            // More passes widen the length field: 5 passes with `lengthBits` at 3 are 3 + 3 - 1 =
            // 5 bits. `lengthBits` itself grows by one for each 1 bit and stays so for the
            // following packets.
            const int count = std::min(passes, room);
            const int lengthBits =
                block.lengthBits + static_cast<int>(std::bit_width(static_cast<unsigned>(count))) - 1;
            JpxCodeBlock::Chunk chunk;
            chunk.length = lengthBits <= 32 ? bits.ReadBits(lengthBits) : 0;
            chunk.passes = static_cast<uint16_t>(count);
            // False when the piece goes on with the codeword that the packet before left open.
            chunk.startsSegment = block.chunks.empty() || EndsSegment(block, style);
            received_.push_back({&block, block.chunks.size()});
            block.chunks.push_back(chunk);
            block.passes = static_cast<uint16_t>(block.passes + count);
            passes -= count;
        }
    }

    static bool EndsSegment(const JpxCodeBlock& block, uint8_t style) {
        // The last pass closes its codeword when there was room for just that one. With bypass
        // this holds after 10 passes, but not after 11.
        return PassesInSegment(block.passes - 1, style) == 1;
    }

    // The code-blocks of a precinct, band by band. Their grid starts at 0, so those at the edges are cut.
    void MakeBands(const JpxResolution& resolution, int r, uint32_t index, const JpxCoding& coding,
                   JpxPrecinct& precinct) const {
        // Above the lowest resolution a band has half the samples each way, so a precinct covers
        // one bit less in it.
        const int halved = r > 0 ? 1 : 0;
        const int widthBits = resolution.precinctWidthBits - halved,
                  heightBits = resolution.precinctHeightBits - halved;
        // A code-block never reaches beyond its precinct, whatever size the style names.
        const int blockWidthBits = std::min(coding.blockWidthBits, widthBits);
        const int blockHeightBits = std::min(coding.blockHeightBits, heightBits);
        const uint64_t column =
            (resolution.area.x0 >> resolution.precinctWidthBits) + index % resolution.precinctsAcross;
        const uint64_t row = (resolution.area.y0 >> resolution.precinctHeightBits) + index / resolution.precinctsAcross;
        for (const JpxBand& band : resolution.bands) {
            const auto clip = [](uint64_t value, uint32_t low, uint32_t high) {
                // An empty band can have its end before its start; the maximum keeps the limits of
                // the clamp in order.
                return static_cast<uint32_t>(std::clamp<uint64_t>(value, low, std::max(low, high)));
            };
            const JpxArea area = {clip(column << widthBits, band.area.x0, band.area.x1),
                                  clip(row << heightBits, band.area.y0, band.area.y1),
                                  clip((column + 1) << widthBits, band.area.x0, band.area.x1),
                                  clip((row + 1) << heightBits, band.area.y0, band.area.y1)};
            const int64_t blocks =
                int64_t{((area.Width() - 1) >> blockWidthBits) + 1} * (((area.Height() - 1) >> blockHeightBits) + 1);
            // The band keeps its place with no blocks, so the ones behind it do not move up. An
            // empty area makes the count above meaningless, which is why it is tested first.
            if (area.IsEmpty() || (budget_.records -= blocks) < 0) {
                precinct.bands.emplace_back(0, 0);
                continue;
            }
            // An area from 70 to 100 with blocks of 32 touches numbers 2 and 3 of the grid, which
            // are cut to 70 to 96 and 96 to 100.
            const uint32_t x0 = area.x0 >> blockWidthBits, x1 = ((area.x1 - 1) >> blockWidthBits) + 1;
            const uint32_t y0 = area.y0 >> blockHeightBits, y1 = ((area.y1 - 1) >> blockHeightBits) + 1;
            JpxPrecinctBand& made = precinct.bands.emplace_back(x1 - x0, y1 - y0);
            // `received_` points at these blocks, so the list must not grow once it is made.
            made.blocks.reserve(size_t{x1 - x0} * (y1 - y0));
            for (uint32_t y = y0; y < y1; ++y) {
                for (uint32_t x = x0; x < x1; ++x) {
                    JpxCodeBlock& block = made.blocks.emplace_back();
                    block.area = {std::max(x << blockWidthBits, area.x0), std::max(y << blockHeightBits, area.y0),
                                  std::min((x + 1) << blockWidthBits, area.x1),
                                  std::min((y + 1) << blockHeightBits, area.y1)};
                }
            }
        }
    }

    struct Received {
        JpxCodeBlock* block;
        size_t chunk;
    };

    struct Stream {
        std::string_view data;
        size_t position = 0;

        void SkipMarker(std::string_view marker, size_t length) {
            // Both markers are optional, so without one the position stays. It never passes the
            // end, as substr needs.
            if (data.substr(position, 2) == marker) position = std::min(position + length, data.size());
        }
    };

    const JpxSize& size_;
    const JpxParameters& parameters_;
    const int layerLimit_;
    JpxBudget& budget_;
    JpxTile& tile_;
    Stream bodies_, ownHeaders_;
    // Refers to `bodies_` when the packet headers stand among the data, so one position then
    // serves both.
    Stream& headers_;
    std::vector<Received> received_;  // the contributions of the current packet
};

}  // namespace

// Each level halves the one before, rounded up, down to a single node: 5 by 3 leads to 3 by 2, 2
// by 1 and 1, which makes 24 nodes. Without width or height there are no levels.
TagTree::TagTree(uint32_t width, uint32_t height) {
    uint32_t count = 0;
    while (width > 0 && height > 0) {
        levels_.push_back({count, width});
        count += width * height;
        if (width == 1 && height == 1) break;
        width = (width + 1) / 2;
        height = (height + 1) / 2;
    }
    nodes_.resize(count);
}

// Goes from the single node at the top down to the leaf. A value is at least that of the node
// above, so `low` is carried down. A 0 raises it and a 1 settles it: 0, 0, 1 on a new single node
// gives 2.
int TagTree::Decode(PacketBitReader& bits, uint32_t x, uint32_t y, int threshold) {
    int low = 0;
    for (size_t level = levels_.size(); level-- > 0;) {
        Node& node = nodes_[levels_[level].start + (y >> level) * levels_[level].width + (x >> level)];
        low = std::max(low, node.low);
        while (!node.isKnown && low < threshold) {
            if (bits.ReadBit()) {
                node.isKnown = true;
            } else {
                ++low;
            }
        }
        // Kept for the next call, which may have a higher threshold and must not read the same
        // bits again.
        node.low = low;
        if (!node.isKnown) return threshold;
    }
    // A value settled by an earlier call may lie above the threshold of this one.
    return std::min(low, threshold);
}

// False when the precincts alone exceed the budget. Data or steps that run out later still give
// true, with the chunks found until then.
bool ReadJpxPackets(const JpxSize& size, const JpxParameters& parameters, int layerLimit, JpxBudget& budget,
                    JpxTile& tile) {
    PacketReader reader(size, parameters, layerLimit, budget, tile);
    if (!reader.MakePrecincts()) return false;
    reader.Read();
    return true;
}

}  // namespace tavro
