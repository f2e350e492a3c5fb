#pragma once

#include <mutex>
#include <unordered_map>

#include "engine/fonts/cmap/cmap.h"
#include "engine/fonts/cmap/to_unicode.h"
#include "engine/fonts/encoding/glyph_order.h"
#include "engine/fonts/page_font.h"

namespace tavro {

// Type0 fonts: codes of one to four bytes that a CMap turns into CIDs, and a descendant font with glyphs for those.
class CompositeFont final : public PageFont {
  public:
    CompositeFont(const ObjectSource& source, const IPtr<IPdfDict>& font);

    void Decode(std::string_view bytes, std::vector<TextCode>& codes) const override;
    void DecodeGlyphs(std::string_view bytes, std::vector<TextCode>& codes) const override;
    bool Outline(const TextCode& code, base::GlyphOutline& outline) const override;
    bool Encode(std::u16string_view text, std::string& bytes) const override;

    bool IsComposite() const override { return true; }
    bool HasToUnicode() const override { return !LoadedTexts().toUnicode.Empty(); }
    bool IsVertical() const override { return vertical_; }
    const Type3* AsType3() const override { return nullptr; }

  private:
    struct VerticalMetrics {
        double advance, originX, originY;
    };
    // Read when text is first asked for.
    struct Texts {
        ToUnicodeMap toUnicode;
        std::shared_ptr<const ToUnicodeMap> cidToUnicode;  // of a character collection
    };
    const Texts& LoadedTexts() const;

    void ReadEncoding(const ObjectSource& source, const IPtr<IPdfObj>& encoding);
    void ReadWidths(const ObjectSource& source, const IPtr<IPdfDict>& descendant);
    void ReadVerticalMetrics(const ObjectSource& source, const IPtr<IPdfDict>& descendant);

    TextCode CodeOf(uint32_t value, int byteCount) const;
    uint32_t MappedCid(uint32_t cid) const;
    uint32_t GlyphOfCid(uint32_t cid) const;
    std::u16string_view TextOf(uint32_t code, uint32_t cid) const;
    std::u16string_view ShownText(uint32_t code, uint32_t cid) const;
    std::u16string_view TextOfGlyph(uint32_t cid) const;
    std::vector<uint32_t> CidsOf(std::u16string_view character) const;
    bool HasFirstGlyph(uint32_t cid) const;
    bool Shows(std::string_view bytes, std::u16string_view character) const;
    bool AppendCodeFor(std::u16string_view character, std::string& bytes) const;

    std::shared_ptr<const CMap> encodingCMap_;  // null: two-byte codes are the CIDs
    bool vertical_ = false;
    std::string ordering_;
    GlyphOrder glyphOrder_ = GlyphOrder::Macintosh;  // of a font that is not embedded
    std::string cidToGid_;                           // two bytes for each CID; empty when they are the same
    double defaultWidth_ = 1;
    std::vector<float> widths_;  // by CID; negative: the default
    double defaultAdvance_ = -1, defaultOriginY_ = 0.88;
    std::unordered_map<uint32_t, VerticalMetrics> verticalMetrics_;

    mutable std::once_flag textsOnce_;
    mutable std::string toUnicodeText_;
    mutable Texts texts_;
    // What the embedded program's own encoding says about its glyphs, for fonts that say nothing else.
    mutable std::once_flag glyphTextsOnce_;
    mutable std::unordered_map<uint32_t, std::u16string> glyphTexts_;
};

}  // namespace tavro
