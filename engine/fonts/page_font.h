#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/cos/object_source.h"
#include "engine/fonts/font_description.h"
#include "platform/base/system_fonts.h"

namespace tavro {

// One character of a shown string. Lengths are parts of the font size: 0.5 is half an em.
struct TextCode {
    uint32_t code = 0;
    uint8_t byteCount = 1;
    uint32_t cid = 0;             // the code itself in simple fonts
    uint32_t glyph = 0;           // of the embedded program, for PageFont::Outline
    double width = 0;             // horizontal advance
    double verticalAdvance = -1;  // in vertical writing, with the origin's offset
    double originX = 0, originY = 0;
    std::u16string_view text;  // lives as long as the font; empty when unknown
    bool isSpace = false;      // the one-byte code 32, to which word spacing applies
};

// A font as page content uses it: what /Font dictionaries of every kind come to. Rendering, text extraction and search
// all go through this, so that what is drawn and what is found agree. Immutable once loaded; any number of threads.
class PageFont {
  public:
    // Never null: a broken dictionary gives a substitute.
    static std::shared_ptr<const PageFont> Load(const ObjectSource& source, const IPtr<IPdfDict>& font);
    virtual ~PageFont() = default;

    virtual void Decode(std::string_view bytes, std::vector<TextCode>& codes) const = 0;  // appends
    // Decodes text for drawing: the codes may come without their text, whose tables take time to read.
    virtual void DecodeGlyphs(std::string_view bytes, std::vector<TextCode>& codes) const { Decode(bytes, codes); }
    // The glyph's outline in parts of the font size, y up. False when it has none (a blank is an empty outline).
    virtual bool Outline(const TextCode& code, base::GlyphOutline& outline) const = 0;
    // The bytes that show a text in this font; false when it lacks a character.
    virtual bool Encode(std::u16string_view text, std::string& bytes) const = 0;

    // How much wider a character counts than it is. Some producers place each by itself and tell no widths, which are
    // that of an ideograph then.
    double UntoldExcess(const TextCode& code) const;

    const FontDescription& Description() const { return description_; }
    // How the font looks, as its letters tell, where the file brings them along: many producers give fonts names and
    // flags that say nothing, or something wrong. Bitmaps, as TeX makes them, count as having serifs: most of its fonts
    // do. Found out when it is first asked for.
    struct LetterLook {
        std::optional<bool> hasSerifs;
        std::optional<bool> isBold;
        double stem = 0;            // how wide its upright strokes are, in its size; 0 where no letter tells
        bool isFixedPitch = false;  // narrow letters take as much room as wide ones
    };
    const LetterLook& LookOfLetters() const;
    virtual bool IsComposite() const = 0;
    virtual bool HasToUnicode() const = 0;  // the file says what the codes mean
    // Whether the file says what other codes mean, and not this one.
    virtual bool IsTextGuessed(uint32_t /*code*/) const { return false; }
    virtual bool IsVertical() const = 0;
    double Ascent() const { return description_.ascent; }                  // parts of the font size
    double Descent() const { return description_.descent; }                // negative below the line
    const std::string& BaseName() const { return description_.baseName; }  // without a subset tag

    // Type 3 fonts have content streams in place of outlines.
    struct Type3 {
        Matrix fontMatrix;
        Rect box;
        // Letters rise towards negative y of text space: some producers mirror the glyphs and the text matrix alike.
        bool isUpsideDown = false;
        IPtr<IPdfDict> resources;                          // empty: those of the content that shows the text
        std::vector<IPtr<IPdfStreamObj>> glyphProcedures;  // by code, 256
    };
    virtual const Type3* AsType3() const = 0;  // null for every other kind

    size_t WidthCount() const { return widthCount_; }  // of a simple font's /Widths

  protected:
    FontDescription description_;
    size_t widthCount_ = 0;

  private:
    mutable std::once_flag isLookKnown_;
    mutable LetterLook look_;
};

// With TAVRO_DBG_FONTS set, says on standard error how a font that content has selected is drawn: once for each name
// and place in its /Font dictionary, and only for substitutes and TrueType programs.
void TraceFont(const IPtr<IPdfDict>& fonts, std::string_view alias, const PageFont& font);

}  // namespace tavro
