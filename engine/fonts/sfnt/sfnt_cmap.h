#pragma once

#include <cstdint>
#include <functional>
#include <string_view>
#include <vector>

namespace tavro {

// One encoding of an sfnt font's cmap table: formats 0, 2, 4, 6, 10, 12 and 13.
class CmapSubtable {
  public:
    CmapSubtable(uint16_t platform, uint16_t encoding, std::string_view data);

    uint16_t Platform() const { return platform_; }
    uint16_t Encoding() const { return encoding_; }
    bool IsUnicode() const {
        return platform_ == 0 || (platform_ == 2 && encoding_ == 1) ||
               (platform_ == 3 && (encoding_ == 1 || encoding_ == 10));
    }
    bool IsSymbol() const { return platform_ == 3 && encoding_ == 0; }

    std::string_view Bytes() const;  // as long as it says it is

    uint32_t LookupCmap(uint32_t code) const;  // 0: none
    // Every code that has a glyph, once for each segment that names it.
    void ForEach(const std::function<void(uint32_t code, uint32_t glyph)>& visit) const;

  private:
    uint32_t U16(uint64_t position) const;
    uint32_t U32(uint64_t position) const;
    uint32_t SegmentGlyph(uint32_t segment, uint32_t code) const;
    uint32_t Format2Glyph(uint32_t code) const;
    uint32_t Format4Glyph(uint32_t code) const;
    uint32_t GroupGlyph(uint32_t code) const;

    uint16_t platform_, encoding_;
    std::string_view data_;  // from the subtable to the end of the cmap table
    uint16_t format_ = 0;
    uint32_t count_ = 0;   // segments of format 4, groups of 12 and 13, entries of 6 and 10
    bool ordered_ = true;  // some fonts do not sort their segments
};

std::vector<CmapSubtable> ReadCmapTable(std::string_view table);

}  // namespace tavro
