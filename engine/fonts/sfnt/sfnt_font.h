#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/fonts/font_program.h"
#include "engine/fonts/sfnt/glyf_outline.h"
#include "engine/fonts/sfnt/sfnt_cmap.h"
#include "platform/base/byte_order.h"

namespace tavro {

// The tables of a TrueType or OpenType file, or of one font of a collection.
class SfntTables {
  public:
    SfntTables() = default;
    explicit SfntTables(std::string_view data, uint32_t collectionIndex = 0);

    bool IsValid() const { return !records_.empty(); }
    uint32_t Version() const { return version_; }
    bool IsTrueType() const { return version_ == 0x00010000 || version_ == 0x74727565; }  // or "true"
    // Empty when there is no such table. One that runs past the end of the file is cut there.
    std::string_view Table(std::string_view tag) const;
    bool Has(std::string_view tag) const { return Find(tag) != nullptr; }
    // Whether a table is there and nothing of it was cut; without a tag, whether that holds for all.
    bool IsWhole(std::string_view tag) const;
    bool IsWhole() const;
    // The table with all that lies between it and the next one, for fonts that state its length too short.
    std::string_view Room(std::string_view tag) const;
    base::BigEndianReader Reader(std::string_view tag, uint64_t position = 0) const {
        return base::BigEndianReader(Table(tag), position);
    }

    struct Record {
        std::string_view tag, data;
        bool isWhole = false;
    };
    const std::vector<Record>& Records() const { return records_; }
    std::string_view File() const { return data_; }

  private:
    const Record* Find(std::string_view tag) const;

    std::string_view data_;
    uint32_t version_ = 0;
    std::vector<Record> records_;
};

// TrueType and OpenType programs as they are embedded: tables that drawing does not need may be missing.
class SfntFont final : public FontProgram {
  public:
    // The data must outlive the font.
    explicit SfntFont(std::string_view data, uint32_t collectionIndex = 0);
    ~SfntFont() override;

    bool IsValid() const;
    const SfntTables& Tables() const { return tables_; }
    const GlyfTables& Glyf() const { return glyf_; }
    uint32_t UnitsPerEm() const { return unitsPerEm_; }

    const std::vector<CmapSubtable>& Cmaps() const { return cmaps_; }
    const CmapSubtable* Cmap(uint16_t platform, uint16_t encoding) const;
    // The fullest Unicode encoding there is; null when the font has none.
    const CmapSubtable* UnicodeCmap() const { return unicodeCmap_; }
    const CmapSubtable* BestCmap() const { return bestCmap_; }  // Unicode, else that of a symbol font, else any

    uint32_t GlyphCount() const override { return glyf_.glyphCount; }
    bool GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const override;
    double Advance(uint32_t glyph) const override;
    int32_t GlyphByName(std::string_view name) const override;
    std::string_view GlyphName(uint32_t glyph) const override;
    int32_t GlyphByCode(uint8_t code) const override;
    std::string_view NameOfCode(uint8_t code) const override;
    const SfntFont* AsSfnt() const override { return this; }
    const CffFont* AsCff() const override { return cff_.get(); }

  private:
    void ReadGlyfTables();

    SfntTables tables_;
    GlyfTables glyf_;
    uint32_t unitsPerEm_ = 1000;
    std::vector<CmapSubtable> cmaps_;
    const CmapSubtable* unicodeCmap_ = nullptr;
    const CmapSubtable* bestCmap_ = nullptr;
    std::unique_ptr<CffFont> cff_;

    // The names of glyphs in the post table, read on first use.
    struct PostNames {
        std::vector<std::string_view> names;
        std::unordered_map<std::string_view, uint32_t> glyphs;
    };
    const PostNames& LoadedNames() const;
    mutable std::once_flag namesOnce_;
    mutable PostNames names_;
};

// Whether a font has TrueType outlines, even when every glyph is blank, as in the fonts of invisible text.
bool SfntHasGlyf(const SfntTables& font);
// The glyph of a code through the best encoding of the font, that of a symbol font included; 0 when there is none.
uint32_t SfntCmapLookup(const SfntFont& font, uint32_t code);

}  // namespace tavro
