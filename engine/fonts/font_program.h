#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/base/system_fonts.h"

namespace tavro {

class SfntFont;
class CffFont;

// The glyphs of one font program, whatever its format. A glyph is named by its index; -1 means that there is none.
// Opening reads little more than the tables' places: look-up tables are made when they are first asked for. Immutable
// to its callers; any number of threads.
class FontProgram {
  public:
    // The format is told by the bytes, since what a file says about its programs is often wrong. What the readers here
    // can't draw goes to the system's font engine. Null when no glyph can be read.
    static std::shared_ptr<const FontProgram> Open(std::string data);
    // Opens a program without a copy: the data must stay for the life of the process.
    static std::shared_ptr<const FontProgram> OpenInPlace(std::string_view data);

    virtual ~FontProgram() = default;

    virtual uint32_t GlyphCount() const = 0;
    // A glyph's outline in parts of the em, y up; curves stay curves. False when there is no such glyph. A damaged
    // glyph gives what could be read of it.
    virtual bool GlyphOutline(uint32_t glyph, base::GlyphOutline& outline) const = 0;
    virtual double Advance(uint32_t glyph) const = 0;  // parts of the em

    virtual int32_t GlyphByName(std::string_view name) const = 0;
    virtual std::string_view GlyphName(uint32_t glyph) const = 0;  // empty when it has none
    // The glyph of a code by the encoding that the program itself carries.
    virtual int32_t GlyphByCode(uint8_t code) const = 0;
    // The name that the program's own encoding has for a code; empty when it has none.
    virtual std::string_view NameOfCode(uint8_t code) const = 0;

    virtual const SfntFont* AsSfnt() const { return nullptr; }
    virtual const CffFont* AsCff() const { return nullptr; }  // also that inside an OpenType font
};

}  // namespace tavro
