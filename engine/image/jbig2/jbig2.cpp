/*
 * Decodes JBIG2 segments into rows of single bits of the size the caller asks for. DecodeJbig2
 * runs one Decoder over the globals and then over the data, so segments of the second can refer to
 * those of the first. Process keeps dictionaries, tables and regions for later use in `segments_`
 * by their number, and draws the other regions on `page_`. Damage inside a segment costs that
 * segment alone; a damaged header ends its stream, and what the page shows by then is kept.
 */
#include "engine/image/jbig2/jbig2.h"

#include <algorithm>
#include <map>
#include <optional>

#include "engine/image/coding/ccitt_fax.h"
#include "engine/image/jbig2/jbig2_halftone.h"
#include "engine/image/jbig2/jbig2_regions.h"
#include "engine/image/jbig2/jbig2_symbols.h"
#include "platform/base/byte_order.h"

namespace tavro {
namespace jbig2 {
namespace {

// Stands for the length of a segment or the height of a page that was not known when its header
// was written.
constexpr uint32_t kUnknown = 0xFFFFFFFF;

enum SegmentType : uint8_t {
    kSymbolDictionary = 0,
    kTextRegion = 4,  // regions follow in threes: kept for later use, drawn, drawn without loss
    kPatternDictionary = 16,
    kHalftoneRegion = 20,
    kGenericRegion = 36,
    kRefinementRegion = 40,
    kPageInformation = 48,
    kEndOfPage = 49,
    kEndOfFile = 51,
    kTables = 53
};

struct SegmentHeader {
    uint32_t number = 0;
    uint8_t type = 0;
    std::vector<uint32_t> references;
    uint32_t length = 0;
};

// What later segments can refer to.
struct Segment {
    // Process fills the member that fits the type of the segment. The others stay empty, and the
    // Referred functions pass over them.
    SymbolDictionary symbols;
    Patterns patterns;
    std::optional<HuffmanTable> table;
    std::optional<Bitmap> bitmap;
};

struct RegionHeader {
    // The constructor reads the members in the order of their declaration, which is that of the
    // bytes in the file. Moving one here would mix up the fields.
    uint32_t width, height, x, y;
    CombineOp combine;

    explicit RegionHeader(base::BigEndianReader& reader)
        : width(reader.U32()),
          height(reader.U32()),
          x(reader.U32()),
          y(reader.U32()),
          combine(static_cast<CombineOp>(std::min(reader.U8() & 7, 4))) {
        // One check after all reads is enough, as the reader remembers that it ran short.
        // Combination values 5 to 7 have been taken as 4 by then.
        if (reader.Short()) throw Damage();
    }
};

SegmentHeader ReadSegmentHeader(base::BigEndianReader& reader) {
    SegmentHeader header;
    header.number = reader.U32();
    const uint8_t flags = reader.U8();
    header.type = flags & 0x3F;
    // The upper three bits hold a small count. 7 announces the long form: the same byte is read
    // again as the start of a 32-bit number whose lower 29 bits are the count. One flag for each
    // reference and one for the segment itself follow, so 10 references have 11 flags in (10 + 8)
    // / 8 = 2 bytes.
    uint32_t count = reader.U8() >> 5;
    if (count == 7) {
        reader.Seek(reader.Position() - 1);
        count = reader.U32() & 0x1FFFFFFF;
        reader.Skip((uint64_t{count} + 8) / 8);
    }
    // A segment refers to earlier ones, so its own number tells how many bytes a reference needs.
    const unsigned size = header.number <= 256 ? 1 : header.number <= 65536 ? 2 : 4;
    // Stopping when the data runs short keeps a false count from filling the memory.
    for (uint32_t i = 0; i < count && !reader.Short(); ++i) header.references.push_back(reader.Uint(size));
    reader.Skip(flags & 0x40 ? 4 : 1);  // the page
    header.length = reader.U32();
    if (reader.Short()) throw Damage();
    return header;
}

// Several regions may cover the page. Symbols take as much as their data can hold: some thousand pixels of work for one
// of twenty bytes.
Budget WorkFor(uint64_t pagePixels, uint64_t dataSize) {
    constexpr uint64_t kLeast = 1 << 22, kMostForSymbols = 1 << 28;
    // A page of 1000 by 1000 with 20000 bytes of data gets 8000000 + 4194304 + 40960000 units. The
    // part for symbols stops growing at 128 KiB of data.
    return Budget(pagePixels * 8 + kLeast + std::min(dataSize * 2048, kMostForSymbols));
}

// Holds what the segments build up, across any number of calls of ReadStream. Page stays empty
// until a page segment or a region to be drawn has been read.
class Decoder {
  public:
    Decoder(uint32_t width, uint32_t height, size_t dataSize)
        : width_(width), height_(height), budget_(WorkFor(uint64_t{width} * height, dataSize)) {}

    void ReadStream(std::string_view data) {
        base::BigEndianReader reader(data);
        const bool headersFirst = SkipFileHeader(reader);
        try {
            headersFirst ? ReadHeadersThenData(reader) : ReadSegments(reader);
        } catch (const Damage&) {
            // No more headers can be found.
        }
    }

    const std::optional<Bitmap>& Page() const { return page_; }

  private:
    // A PDF should leave the file header out. True: all segment headers stand before all data.
    static bool SkipFileHeader(base::BigEndianReader& reader) {
        constexpr std::string_view kSignature = "\x97JB2\r\n\x1A\n";
        if (reader.Data().substr(0, kSignature.size()) != kSignature) return false;
        reader.Skip(kSignature.size());
        const uint8_t flags = reader.U8();
        // The number is there only if this bit does not say that it is unknown.
        if (!(flags & 2)) reader.Skip(4);  // the number of pages
        return !(flags & 1);
    }

    void ReadSegments(base::BigEndianReader& reader) {
        while (!reader.AtEnd() && !isFinished_) {
            const SegmentHeader header = ReadSegmentHeader(reader);
            ReadSegment(header, reader);
        }
    }

    void ReadHeadersThenData(base::BigEndianReader& reader) {
        std::vector<SegmentHeader> headers;
        // All headers have to be read first, because the data of the first segment begins behind
        // the last header. ReadSegment then takes the data in the same order. If a header is
        // damaged, no data of this stream is read, as its beginning is not known.
        do {
            headers.push_back(ReadSegmentHeader(reader));
        } while (headers.back().type != kEndOfFile && !reader.AtEnd());
        for (const SegmentHeader& header : headers) {
            if (!isFinished_) ReadSegment(header, reader);
        }
    }

    void ReadSegment(const SegmentHeader& header, base::BigEndianReader& reader) {
        const std::string_view rest = reader.Data().substr(static_cast<size_t>(reader.Position()));
        // FindLength stands outside the try below: if it fails, the place of the next header is
        // unknown and the stream has to end.
        const size_t length = header.length == kUnknown ? FindLength(rest) : header.length;
        // A length beyond the end is cut to what there is, so the last segment of a shortened file
        // is still tried.
        const std::string_view data = rest.substr(0, length);
        // Done before the segment is processed, so that after damage the reader already stands at
        // the next header.
        reader.Skip(data.size());
        try {
            Process(header, data);
        } catch (const Damage&) {
            // The others may be whole.
        }
    }

    // A generic region may be written before its height is known. It ends with a code of its own and the height.
    static size_t FindLength(std::string_view data) {
        // The header is the 17 bytes of a region and its flags, whose lowest bit tells fax coding
        // from arithmetic coding.
        constexpr size_t kHeaderSize = 18, kHeightSize = 4;
        if (data.size() < kHeaderSize) throw Damage();
        const bool isGroup4 = data[kHeaderSize - 1] & 1;
        // The search starts behind the header, where sizes may well contain two zero bytes. The
        // zeros need an explicit length, or the view would end at the first of them. A mark at 100
        // gives a length of 100 + 2 + 4 = 106; without a mark the rest of the data belongs to the
        // segment.
        const size_t end =
            data.find(isGroup4 ? std::string_view("\0\0", 2) : std::string_view("\xFF\xAC"), kHeaderSize);
        return end == std::string_view::npos ? data.size() : end + 2 + kHeightSize;
    }

    void Process(const SegmentHeader& header, std::string_view data) {
        switch (header.type) {
            case kSymbolDictionary:
                // The right side is evaluated first, so a dictionary that turns out to be damaged
                // leaves no entry behind. The same holds for patterns and tables.
                segments_[header.number].symbols = ReadSymbolDictionary(
                    data, ReferredSymbols(header), ReferredTables(header), ReferredContexts(header), budget_);
                return;
            case kPatternDictionary:
                segments_[header.number].patterns = ReadPatternDictionary(data, budget_);
                return;
            case kTables:
                segments_[header.number].table = HuffmanTable::FromSegment(data);
                return;
            case kPageInformation:
                return BeginPage(data);
            case kEndOfPage:
            case kEndOfFile:
                // An end before there is a page, as in the globals, does not stop the reading.
                isFinished_ = page_.has_value();
                return;
            default:
                break;
        }
        // Brings the variants of a region down to one kind: type 38 lies between 36 and 39 and is
        // read as a generic region. Types that match nothing are skipped.
        for (const uint8_t region : {kTextRegion, kHalftoneRegion, kGenericRegion, kRefinementRegion}) {
            if (header.type >= region && header.type < region + 4) ReadRegion(header, region, data);
        }
    }

    void BeginPage(std::string_view data) {
        if (page_) return;  // a PDF image is one page
        base::BigEndianReader reader(data);
        const uint32_t width = reader.U32();
        uint32_t height = reader.U32();
        reader.Skip(8);  // the resolution
        const uint8_t flags = reader.U8();
        if (reader.Short() || width == 0 || height == 0) throw Damage();
        // Of a page in stripes the height may be told only at its end. The image knows it.
        if (height == kUnknown) height = height_;
        page_.emplace(width, height, budget_);
        // The colour of the empty page. It has to be there before regions are combined with it.
        page_->Fill(flags & 4);
    }

    void ReadRegion(const SegmentHeader& header, uint8_t kind, std::string_view data) {
        base::BigEndianReader reader(data);
        RegionHeader region(reader);
        const std::string_view body = data.substr(static_cast<size_t>(reader.Position()));
        if (kind == kGenericRegion && header.length == kUnknown && body.size() >= 4) {
            // The last four bytes are the number of rows really written. It can only lower the
            // height: 3000 in the header and 2200 at the end give 2200.
            region.height = std::min(region.height, base::BigEndianReader(body, body.size() - 4).U32());
        }
        Bitmap bitmap = kind == kTextRegion ? ReadTextRegion(body, region.width, region.height, ReferredSymbols(header),
                                                             ReferredTables(header), budget_)
                        : kind == kHalftoneRegion
                            ? ReadHalftoneRegion(body, region.width, region.height, ReferredPatterns(header), budget_)
                        : kind == kGenericRegion ? ReadGenericRegion(body, region)
                                                 : ReadRefinementRegion(header, body, region);
        // The first type of each group is not drawn but kept for a refinement.
        if (header.type == kind) {
            segments_[header.number].bitmap = std::move(bitmap);
            return;
        }
        // A region without a page before it gets one of the size of the image. A page segment that
        // comes later is then ignored.
        if (!page_) page_.emplace(width_, height_, budget_);
        page_->Combine(bitmap, region.x, region.y, region.combine);
    }

    Bitmap ReadGenericRegion(std::string_view data, const RegionHeader& header) {
        base::BigEndianReader reader(data);
        const uint8_t flags = reader.U8();
        Bitmap bitmap(header.width, header.height, budget_);
        if (flags & 1) {
            DecodeCcittFax2D(data.substr(1), header.width, header.height, bitmap.Row(0), bitmap.RowBytes());
            return bitmap;
        }
        GenericRegion region;
        // The shift comes before the mask, so this takes bits 1 and 2. Flags of 0x0C mean shape 2
        // with typical prediction.
        region.shape = flags >> 1 & 3;
        region.typicalPrediction = flags & 8;
        if (region.shape == 0 && flags & 16) region.shape = kExtendedShape;
        // The shape must be final here, as it decides how many pairs are in the data and where the
        // coded bits begin. Braces guarantee that the first offset is read before the second.
        for (size_t i = 0; i < AdaptivePixelCount(region.shape); ++i) region.adaptive[i] = {reader.S8(), reader.S8()};
        if (reader.Short()) throw Damage();
        MqDecoder decoder(data.substr(static_cast<size_t>(reader.Position())));
        Contexts contexts = NewGenericContexts();
        DecodeGeneric(region, decoder, contexts, budget_, bitmap);
        return bitmap;
    }

    // Refines a region that was kept for it, or else what the page shows there.
    Bitmap ReadRefinementRegion(const SegmentHeader& header, std::string_view data, const RegionHeader& place) {
        base::BigEndianReader reader(data);
        const uint8_t flags = reader.U8();
        RefinementRegion region;
        region.shape = flags & 1;
        region.typicalPrediction = flags & 2;
        // Only shape 0 has adaptive pixels in the data; for the other one the coded bits follow
        // the flags at once.
        if (region.shape == 0) {
            for (AdaptivePixel& pixel : region.adaptive) pixel = {reader.S8(), reader.S8()};
        }
        if (reader.Short()) throw Damage();

        const Bitmap* reference = nullptr;
        for (const uint32_t number : header.references) {
            const auto found = segments_.find(number);
            // If several references have a bitmap, the last one counts.
            if (found != segments_.end() && found->second.bitmap) reference = &*found->second.bitmap;
        }
        // Declared outside the block because `reference` may point to it until the end of the
        // function.
        Bitmap shown;
        if (!reference) {
            if (!page_) throw Damage();
            shown = page_->Part(place.x, place.y, place.width, place.height, budget_);
            reference = &shown;
        }
        Bitmap bitmap(place.width, place.height, budget_);
        MqDecoder decoder(data.substr(static_cast<size_t>(reader.Position())));
        Contexts contexts = NewRefinementContexts();
        // No offset is needed: the part of the page was cut out at the place of the region.
        DecodeRefinement(region, *reference, 0, 0, decoder, contexts, budget_, bitmap);
        return bitmap;
    }

    // Calls a function with each segment that a header refers to and that was read.
    template <class Function>
    void ForReferred(const SegmentHeader& header, Function function) const {
        // Numbers that are not found are passed over, so a region can still be tried when one of
        // its dictionaries was damaged.
        for (const uint32_t number : header.references) {
            const auto found = segments_.find(number);
            if (found != segments_.end()) function(found->second);
        }
    }
    Symbols ReferredSymbols(const SegmentHeader& header) {
        Symbols all;
        ForReferred(header, [&](const Segment& segment) {
            // Paid before copying, because a short header can name the same large dictionary many
            // times, and each time its symbols are added again.
            budget_.Spend(segment.symbols.symbols.size() * 16);
            if (all.size() + segment.symbols.symbols.size() > kMaxSymbols) throw Damage();
            // The order of the references has to be kept, as symbols are known by their place in
            // the whole list. After a dictionary of 100, number 120 is the symbol at index 20 of
            // the next.
            all.insert(all.end(), segment.symbols.symbols.begin(), segment.symbols.symbols.end());
        });
        return all;
    }
    // The pointers lead into `segments_`. A map does not move its entries when others are added,
    // but replacing a table of the same number would change what they point to.
    std::vector<const HuffmanTable*> ReferredTables(const SegmentHeader& header) const {
        std::vector<const HuffmanTable*> all;
        ForReferred(header, [&](const Segment& segment) {
            if (segment.table) all.push_back(&*segment.table);
        });
        return all;
    }
    std::shared_ptr<const RetainedContexts> ReferredContexts(const SegmentHeader& header) const {
        std::shared_ptr<const RetainedContexts> last;
        ForReferred(header, [&](const Segment& segment) {
            // The last dictionary that kept its contexts wins; null if none did.
            if (segment.symbols.retained) last = segment.symbols.retained;
        });
        return last;
    }
    const Patterns& ReferredPatterns(const SegmentHeader& header) const {
        // Lives as long as the program, so a reference to it can be returned when no patterns were
        // found.
        static const Patterns none;
        const Patterns* last = &none;
        ForReferred(header, [&](const Segment& segment) {
            if (!segment.patterns.empty()) last = &segment.patterns;
        });
        return *last;
    }

    const uint32_t width_, height_;
    // One budget for the globals, the data and all bitmaps, so many small segments cannot add up
    // to endless work.
    Budget budget_;
    std::map<uint32_t, Segment> segments_;
    std::optional<Bitmap> page_;
    bool isFinished_ = false;
};

}  // namespace
}  // namespace jbig2

bool DecodeJbig2(std::string_view data, std::string_view globals, uint32_t width, uint32_t height,
                 std::vector<uint8_t>& bits) {
    bits.clear();
    const uint64_t rowBytes = (uint64_t{width} + 7) / 8;
    // Asked before anything of this size is allocated.
    if (!IsBilevelSizePossible(width, height)) return false;

    jbig2::Decoder decoder(width, height, data.size() + globals.size());
    // The globals come first, since the segments of the data look theirs up by number.
    decoder.ReadStream(globals);
    decoder.ReadStream(data);
    if (!decoder.Page()) return false;
    const jbig2::Bitmap& page = *decoder.Page();
    // New bytes are 0, which is white here. They stay so where the page is smaller than the image.
    bits.resize(static_cast<size_t>(rowBytes * height));
    // The page may have another width than the image. With 100 bytes a row in the page and 125 in
    // the image, the last 25 stay white; a wider page is cut off.
    const size_t copied = std::min<size_t>(rowBytes, page.RowBytes());
    for (uint32_t y = 0; y < std::min(height, page.Height()); ++y) {
        std::copy_n(page.Row(y), copied, bits.data() + y * rowBytes);
    }
    return true;
}

}  // namespace tavro
