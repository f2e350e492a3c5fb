#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/geometry.h"
#include "engine/cos/object_source.h"
#include "platform/base/system_fonts.h"

namespace tavro {

struct FontDescription;

// One character of a shown string. Lengths are parts of the font size: 0.5 is half an em.
struct TextCode {
    uint32_t code = 0;
    uint8_t byteCount = 1;
    uint32_t cid = 0;             // the code itself in simple fonts
    uint32_t glyph = 0;           // for PageFont::Outline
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
    // The glyph's outline in parts of the font size, y up. False when it has none (a blank is an empty outline).
    virtual bool Outline(const TextCode& code, base::GlyphOutline& outline) const = 0;
    // The bytes that show a text in this font; false when it lacks a character.
    virtual bool Encode(std::u16string_view text, std::string& bytes) const = 0;

    virtual const FontDescription& Description() const = 0;
    virtual bool IsComposite() const = 0;
    virtual bool HasToUnicode() const = 0;  // the file says what the codes mean
    virtual bool IsVertical() const = 0;
    virtual double Ascent() const = 0;                // parts of the font size
    virtual double Descent() const = 0;               // negative below the line
    virtual const std::string& BaseName() const = 0;  // without a subset tag

    // Type 3 fonts have content streams in place of outlines.
    struct Type3 {
        Matrix fontMatrix;
        Rect box;
        IPtr<IPdfDict> resources;                          // empty: those of the content that shows the text
        std::vector<IPtr<IPdfStreamObj>> glyphProcedures;  // by code, 256
    };
    virtual const Type3* AsType3() const = 0;  // null for every other kind
};

}  // namespace tavro
