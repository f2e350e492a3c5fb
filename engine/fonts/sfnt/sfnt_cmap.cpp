/*
 * Maps character codes to glyph numbers through the subtables of a font's cmap table.
 * ReadCmapTable makes a CmapSubtable of the records whose format can be read. The constructor
 * settles count_, the number of entries that the data really holds, and ordered_, which decides
 * between a binary search and a linear one. LookupCmap answers for one code, with 0 for no glyph,
 * while ForEach walks the ranges and reports the codes that have one.
 */
#include "engine/fonts/sfnt/sfnt_cmap.h"

#include <algorithm>

#include "platform/base/byte_order.h"

namespace tavro {

namespace {

// ReadCmapTable looks at no more records than this, whatever count the table claims.
constexpr uint32_t kMaxSubtables = 16;
// Unsorted segments are searched one by one. Of very many, most will stand in order.
constexpr uint32_t kMostUnsorted = 1024;
// Codes that ForEach looks at: twice Unicode. Damaged segments may overlap any number of times.
constexpr uint32_t kWalkBudget = 0x220000;

// Trusts the data's size over the claimed count: 40 bytes with entries of 12 from byte 16 on hold
// (40 - 16) / 12 = 2, even if the table claims 500.
uint32_t CountThatFits(std::string_view data, uint64_t start, uint32_t count, uint32_t entrySize) {
    if (data.size() < start) return 0;
    return static_cast<uint32_t>(std::min<uint64_t>(count, (data.size() - start) / entrySize));
}

}  // namespace

// The format is read through data_, so data_ must be declared before format_ in the class.
CmapSubtable::CmapSubtable(uint16_t platform, uint16_t encoding, std::string_view data)
    : platform_(platform), encoding_(encoding), data_(data), format_(static_cast<uint16_t>(U16(0))) {
    uint32_t endSize = 0, endAt = 0, step = 0;
    if (format_ == 4) {
        // The field holds twice the number of segments. Each takes 2 bytes in each of four arrays,
        // hence 8, and 16 bytes are fixed: the header of 14 and a gap of 2 behind the end codes.
        count_ = CountThatFits(data_, 16, U16(6) / 2, 8);
        endSize = 2, endAt = 14, step = 2;
    } else if (format_ == 12 || format_ == 13) {
        count_ = CountThatFits(data_, 16, U32(12), 12);
        endSize = 4, endAt = 20, step = 12;
    } else if (format_ == 6) {
        count_ = CountThatFits(data_, 10, U16(8), 2);
    } else if (format_ == 10) {
        count_ = CountThatFits(data_, 20, U32(16), 2);
    }
    // Compares neighbouring end codes, since the binary searches go by these. Formats without
    // ranges leave endSize at 0 and skip the loop.
    for (uint32_t i = 1; endSize && count_ <= kMostUnsorted && i < count_ && ordered_; ++i) {
        const uint64_t at = endAt + uint64_t{step} * i;
        ordered_ = endSize == 2 ? U16(at) >= U16(at - step) : U32(at) >= U32(at - step);
    }
}

uint32_t CmapSubtable::U16(uint64_t position) const {
    return base::BigEndianReader(data_, position).U16();
}
uint32_t CmapSubtable::U32(uint64_t position) const {
    return base::BigEndianReader(data_, position).U32();
}

std::string_view CmapSubtable::Bytes() const {
    // The length has 16 bits in the formats below 8 and 32 bits in later ones, where format 14
    // keeps it at byte 2 and the others at byte 4. A length of 0 gives all the data.
    const uint32_t length = format_ < 8 ? U16(2) : U32(format_ == 14 ? 2 : 4);
    return length ? data_.substr(0, length) : data_;
}

uint32_t CmapSubtable::LookupCmap(uint32_t code) const {
    switch (format_) {
        case 0:
            return code < 256 ? base::BigEndianReader(data_, 6 + code).U8() : 0;
        case 2:
            return Format2Glyph(code);
        case 4:
            return Format4Glyph(code);
        case 6: {
            const uint32_t first = U16(6);
            return code >= first && code - first < count_ ? U16(10 + uint64_t{2} * (code - first)) : 0;
        }
        case 10: {
            const uint32_t first = U32(12);
            return code >= first && code - first < count_ ? U16(20 + uint64_t{2} * (code - first)) : 0;
        }
        case 12:
        case 13:
            return GroupGlyph(code);
        default:
            return 0;
    }
}

// Codes of one or two bytes: the high byte picks a sub-header, the low byte an entry of its range.
uint32_t CmapSubtable::Format2Glyph(uint32_t code) const {
    if (code > 0xFFFF) return 0;
    const uint32_t high = code >> 8, low = code & 0xFF;
    // The key is the sub-header's index times 8, its size in bytes. The 256 keys fill bytes 6 to
    // 517, so sub-headers begin at 518.
    const uint32_t key = U16(6 + uint64_t{2} * (high ? high : low)) & ~7u;
    // Sub-header 0 is for codes of one byte. If the key of 0x41 is 8, that byte begins codes of
    // two bytes and has no glyph alone.
    if ((high == 0) != (key == 0)) return 0;
    const uint64_t header = 518 + key;
    const uint32_t first = U16(header), count = U16(header + 2), delta = U16(header + 4), offset = U16(header + 6);
    if (low < first || low - first >= count) return 0;
    const uint32_t glyph = U16(header + 6 + offset + uint64_t{2} * (low - first));
    return glyph ? (glyph + delta) & 0xFFFF : 0;
}

uint32_t CmapSubtable::SegmentGlyph(uint32_t segment, uint32_t code) const {
    // With three segments each array is 6 bytes long: end codes at 14, start codes at 22,
    // differences at 28 and offsets at 34.
    const uint64_t arrays = U16(6) & ~1u;  // the length of each of the four arrays
    const uint64_t i = uint64_t{2} * segment;
    const uint32_t start = U16(16 + arrays + i), delta = U16(16 + 2 * arrays + i);
    if (code < start || code > U16(14 + i)) return 0;
    const uint64_t offsetAt = 16 + 3 * arrays + i;
    const uint32_t offset = U16(offsetAt);
    // The sum wraps at 16 bits: code 65 with difference 65500 gives glyph 29.
    if (offset == 0) return (code + delta) & 0xFFFF;
    if (offset == 0xFFFF) return 0;  // how some fonts mark a range without glyphs
    // The offset counts from the place where it is stored itself, not from the start of the table.
    const uint32_t glyph = U16(offsetAt + offset + uint64_t{2} * (code - start));
    return glyph ? (glyph + delta) & 0xFFFF : 0;
}

uint32_t CmapSubtable::Format4Glyph(uint32_t code) const {
    if (code > 0xFFFF) return 0;
    if (!ordered_) {
        // Segments may overlap here, so one that has the code but no glyph for it doesn't end the
        // search.
        for (uint32_t i = 0; i < count_; ++i) {
            if (uint32_t glyph = SegmentGlyph(i, code)) return glyph;
        }
        return 0;
    }
    uint32_t low = 0, high = count_;  // the first segment that ends at the code or later
    while (low < high) {
        const uint32_t middle = (low + high) / 2;
        if (U16(14 + uint64_t{2} * middle) < code) {
            low = middle + 1;
        } else {
            high = middle;
        }
    }
    return low < count_ ? SegmentGlyph(low, code) : 0;
}

uint32_t CmapSubtable::GroupGlyph(uint32_t code) const {
    uint32_t low = 0, high = count_;
    while (ordered_ && low < high) {
        const uint32_t middle = (low + high) / 2;
        if (U32(20 + uint64_t{12} * middle) < code) {
            low = middle + 1;
        } else {
            high = middle;
        }
    }
    // In order, `low` is the one group that can hold the code, and the loop runs at most once.
    // Otherwise `low` is still 0 and all groups are tried.
    for (uint32_t i = low; i < (ordered_ ? std::min(low + 1, count_) : count_); ++i) {
        const uint64_t group = 16 + uint64_t{12} * i;
        const uint32_t start = U32(group);
        // For a group from 100 to 110 with glyph 50, code 103 gives 53 in format 12. In format 13
        // the whole group shares glyph 50.
        if (code >= start && code <= U32(group + 4)) return U32(group + 8) + (format_ == 12 ? code - start : 0);
    }
    return 0;
}

void CmapSubtable::ForEach(const std::function<void(uint32_t, uint32_t)>& visit) const {
    // One budget for all ranges together. Where ranges overlap, `visit` may get the same code more
    // than once.
    uint32_t budget = kWalkBudget;
    const auto walk = [&](uint32_t first, uint32_t last, auto glyphOf) {
        for (uint32_t code = first; code <= last && budget > 0; ++code, --budget) {
            if (uint32_t glyph = glyphOf(code)) visit(code, glyph);
        }
    };
    const auto lookUp = [&](uint32_t code) { return LookupCmap(code); };
    if (format_ == 4) {
        for (uint32_t i = 0; i < count_; ++i) {
            const uint32_t start = U16(16 + (U16(6) & ~1u) + uint64_t{2} * i);
            // Stops short of 0xFFFF, the code that the closing segment of this format stands for.
            const uint32_t end = std::min(U16(14 + uint64_t{2} * i), 0xFFFEu);
            walk(start, end, [&](uint32_t code) { return SegmentGlyph(i, code); });
        }
    } else if (format_ == 12 || format_ == 13) {
        for (uint32_t i = 0; i < count_; ++i) {
            const uint64_t group = 16 + uint64_t{12} * i;
            // Unicode ends at U+10FFFF, and a font has at most 65,536 glyphs.
            const uint32_t start = U32(group), end = std::min(U32(group + 4), 0x10FFFFu), glyph = U32(group + 8);
            // Clipping the end also rejects groups that start beyond Unicode. In format 12 each
            // code needs its own glyph, so a group of more than 65,536 codes can't be right;
            // format 13 may have such groups.
            if (start > end || (format_ == 12 && end - start > 0xFFFF)) continue;
            walk(start, end, [&](uint32_t code) { return glyph + (format_ == 12 ? code - start : 0); });
        }
    } else if (format_ == 2) {
        walk(0, 0xFFFF, lookUp);
    } else if (format_ == 0) {
        walk(0, 255, lookUp);
    } else if (count_) {
        // Formats 6 and 10 are one array from a first code on. A count above 0 keeps `count_ - 1`
        // from wrapping.
        const uint32_t first = format_ == 6 ? U16(6) : U32(12);
        if (first <= 0x10FFFF) walk(first, std::min(first + count_ - 1, 0x10FFFFu), lookUp);
    }
}

std::vector<CmapSubtable> ReadCmapTable(std::string_view table) {
    std::vector<CmapSubtable> result;
    base::BigEndianReader reader(table, 2);
    const uint32_t count = std::min<uint32_t>(reader.U16(), kMaxSubtables);
    for (uint32_t i = 0; i < count; ++i) {
        const uint16_t platform = reader.U16(), encoding = reader.U16();
        const uint32_t offset = reader.U32();
        // A record cut off by the table's end means that none follow, while a bad offset costs
        // only its own record.
        if (reader.Short()) break;
        if (offset == 0 || offset >= table.size()) continue;
        // Format 14 lists variants of characters, and must not hide an encoding of the same platform.
        const uint16_t format = base::BigEndianReader(table, offset).U16();
        // Lets through 0, 2, 4, 6, 10, 12 and 13, the formats that LookupCmap can read.
        const bool isEncoding = format == 13 || (format <= 12 && format != 8 && format % 2 == 0);
        if (isEncoding) result.emplace_back(platform, encoding, table.substr(offset));
    }
    return result;
}

}  // namespace tavro
