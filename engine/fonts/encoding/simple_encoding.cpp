/*
 * Gives the codes of a simple font their glyph names, and from these their text and their glyphs.
 * The constructor first fills the names from a known encoding or from defaults, then lets
 * /Differences overwrite single codes. Text turns a name into characters. Glyphs tries names,
 * texts and the program's own codes in turn, and takes the way through TrueTypeGlyph for TrueType
 * programs. It needs an embedded program, while the rest also works without one.
 */
#include "engine/fonts/encoding/simple_encoding.h"

#include <algorithm>
#include <unordered_map>

#include "engine/fonts/cff/cff_font.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/sfnt/sfnt_font.h"

namespace tavro {
namespace {

constexpr struct {
    std::string_view name;
    NamedEncoding encoding;
} kPdfEncodings[] = {
    {"WinAnsiEncoding", NamedEncoding::WinAnsi},
    {"MacRomanEncoding", NamedEncoding::MacRoman},
    {"MacExpertEncoding", NamedEncoding::MacExpert},
    {"StandardEncoding", NamedEncoding::Standard},
};

// Characters that fonts draw with the same glyph.
constexpr struct {
    std::u16string_view text, plain;
} kSameGlyph[] = {{u"\uFB00", u"ff"},     {u"\uFB01", u"fi"},     {u"\uFB02", u"fl"},     {u"\uFB03", u"ffi"},
                  {u"\uFB04", u"ffl"},    {u"\u00A0", u" "},      {u"\u00AD", u"-"},      {u"\u00B5", u"\u03BC"},
                  {u"\u2126", u"\u03A9"}, {u"\u2206", u"\u0394"}, {u"\u02C9", u"\u00AF"}, {u"\u2219", u"\u00B7"}};

// Finds a program's glyphs by the text that their names stand for: "mu" and "uni00B5" are the same, "fi" and "f_i" too.
class GlyphsByText {
  public:
    explicit GlyphsByText(const FontProgram& program) : program_(program) {}

    // The program's glyphs are listed on the first search for a text that isn't empty, and listed_
    // keeps later searches from doing it again. Where several glyphs have the same text, emplace
    // keeps the one with the lowest number.
    int32_t Find(std::u16string text) {
        // Glyphs with unknown names are all listed under the empty text, so an empty search would
        // find one of them.
        if (text.empty()) return -1;
        for (; listed_ < program_.GlyphCount(); ++listed_) {
            glyphs_.emplace(Plain(GlyphNameToText(program_.GlyphName(listed_))), listed_);
        }
        const auto found = glyphs_.find(Plain(std::move(text)));
        return found == glyphs_.end() ? -1 : static_cast<int32_t>(found->second);
    }

  private:
    // Both the listed texts and the one searched for must pass through here, or a glyph listed
    // under "fi" would not be found by U+FB01.
    static std::u16string Plain(std::u16string text) {
        for (const auto& row : kSameGlyph) {
            if (row.text == text) return std::u16string(row.plain);
        }
        return text;
    }

    const FontProgram& program_;
    uint32_t listed_ = 0;
    std::unordered_map<std::u16string, uint32_t> glyphs_;
};

// The glyph of a text. Here and below, 0 is the glyph that a TrueType font shows for a missing one.
uint32_t GlyphOfText(const CmapSubtable* unicode, std::u16string_view text) {
    if (!unicode || text.size() != 1) return 0;
    // The text itself goes first, then its twin in either direction: a missing U+00A0 is looked up
    // as a blank, and a missing blank as U+00A0. Once a glyph is found, the remaining rows change
    // nothing.
    uint32_t glyph = unicode->LookupCmap(text[0]);
    for (const auto& row : kSameGlyph) {
        if (glyph == 0 && row.text == text && row.plain.size() == 1) glyph = unicode->LookupCmap(row.plain[0]);
        if (glyph == 0 && row.plain == text) glyph = unicode->LookupCmap(row.text[0]);
    }
    return glyph;
}

uint32_t GlyphOfName(const SfntFont& font, const std::string& name) {
    if (name.empty()) return 0;
    // GlyphByName can return a negative number for a name that it doesn't find; here that becomes
    // 0, as for the character maps.
    const auto named = [&] { return static_cast<uint32_t>(std::max(font.GlyphByName(name), 0)); };
    // "a.sc" is not the glyph that the encodings have for "a".
    uint32_t glyph = name.find('.') != name.npos ? named() : 0;
    if (glyph == 0) glyph = GlyphOfText(font.UnicodeCmap(), GlyphNameToText(name));
    // This map goes by the codes of MacRoman rather than by characters, so the name is first
    // turned back into its code there.
    if (const CmapSubtable* mac = glyph == 0 ? font.Cmap(1, 0) : nullptr) {
        const int32_t code = CodeInEncoding(NamedEncoding::MacRoman, name);
        if (code >= 0) glyph = mac->LookupCmap(static_cast<uint32_t>(code));
    }
    return glyph ? glyph : named();
}

}  // namespace

SimpleEncoding::SimpleEncoding(const ObjectSource& source, const IPtr<IPdfDict>& font,
                               const FontDescription& description)
    : description_(description) {
    const IPtr<IPdfObj> object = source.ResolveKey(font, "Encoding");
    const IPtr<IPdfDict> dict = AsDict(object);
    const std::string baseName = dict ? source.NameKey(dict, "BaseEncoding") : GetNameStr(object);
    const auto known = std::find_if(std::begin(kPdfEncodings), std::end(kPdfEncodings),
                                    [&](const auto& row) { return row.name == baseName; });
    // Writers name a Latin encoding for any font, also for those that have no letters.
    isGiven_ = known != std::end(kPdfEncodings) && (description.program || description.signs == SignFont::None);
    // With a known encoding all 256 codes count as given, also those without a name in it.
    // Otherwise only the codes that /Differences names do.
    if (isGiven_) {
        Use(known->encoding);
        givenCodes_.set();
    } else {
        UseDefault(source.NameKey(font, "Subtype"));
    }
    ReadDifferences(source, source.ResolveKeyArray(dict, "Differences"));
}

void SimpleEncoding::Use(NamedEncoding encoding) {
    const EncodingNames& from = NamesOfEncoding(encoding);
    std::copy(from.begin(), from.end(), names_.begin());
}

// The program's own names win as soon as one code has a name. Only when all are empty does the
// kind of font decide, with fonts of signs before the Latin encodings.
void SimpleEncoding::UseDefault(const std::string& subtype) {
    const FontProgram* program = description_.program.get();
    if (!program && !description_.substitute) return;  // Type 3
    for (size_t code = 0; program && code < names_.size(); ++code) {
        names_[code] = program->NameOfCode(static_cast<uint8_t>(code));
    }
    if (std::any_of(names_.begin(), names_.end(), [](const std::string& name) { return !name.empty(); })) return;
    if (description_.signs == SignFont::Symbol) return Use(NamedEncoding::Symbol);
    if (description_.signs == SignFont::Dingbats) return Use(NamedEncoding::ZapfDingbats);
    // Those who embed TrueType programs mean the encoding of Windows, whatever the standard says.
    const bool isTrueType = program ? program->AsSfnt() != nullptr : subtype == "TrueType" && description_.symbolic;
    Use(isTrueType ? NamedEncoding::WinAnsi : NamedEncoding::Standard);
}

// A number sets the code and each name takes the next one: [39 /quotesingle 96 /grave /a] names
// the codes 39, 96 and 97.
void SimpleEncoding::ReadDifferences(const ObjectSource& source, const IPtr<IPdfArray>& differences) {
    double code = 0;
    for (uint32_t i = 0; differences && i < differences->Size(); ++i) {
        const IPtr<IPdfObj> item = source.Resolve(differences->Get(i));
        if (!item || item->Type() != kPdfName) {
            code = GetRealOr(item, code);
            continue;
        }
        isGiven_ = true;
        // The range is checked before the conversion, since converting a double that doesn't fit
        // is undefined. Names outside it are dropped but still counted.
        if (code >= 0 && code < 256) {
            names_[static_cast<size_t>(code)] = GetNameStr(item);
            givenCodes_.set(static_cast<size_t>(code));
        }
        ++code;
    }
}

// Wingdings without a program is read by the code itself, whatever its name. Dingbats goes by the
// name in its own table first, and falls back to the general reading of names as all others do.
std::u16string SimpleEncoding::Text(uint8_t code) const {
    uint32_t sign = 0;
    if (description_.signs == SignFont::Wingdings && !description_.program) {
        sign = WingdingToUnicode(code);
    } else if (sign = description_.signs == SignFont::Dingbats ? DingbatToUnicode(names_[code]) : 0; sign == 0) {
        return GlyphNameToText(names_[code]);
    }
    return sign ? std::u16string(1, static_cast<char16_t>(sign)) : std::u16string();
}

// The codes of a symbol font are its own, unless the file names characters and the font has no other way to them.
int32_t SimpleEncoding::TrueTypeGlyph(const SfntFont& font, uint8_t code, std::u16string_view text) const {
    const bool hasOwnCodes = font.Cmap(3, 0) != nullptr, hasUnicode = font.UnicodeCmap() != nullptr;
    // A symbolic font goes by names first only if it has a Unicode map and no (3, 0) map. For
    // another, a Unicode map or a (1, 0) map is enough. Without a given encoding the font's codes
    // come first.
    const bool namesFirst =
        isGiven_ && (description_.symbolic ? hasUnicode && !hasOwnCodes : hasUnicode || font.Cmap(1, 0));
    uint32_t glyph = namesFirst ? GlyphOfName(font, names_[code]) : 0;
    // The name led nowhere, so the code is taken for a character: 65 is looked up as U+0041.
    if (glyph == 0 && namesFirst && hasUnicode) glyph = font.UnicodeCmap()->LookupCmap(code);
    if (glyph == 0) glyph = static_cast<uint32_t>(std::max(font.GlyphByCode(code), 0));
    // This matters where the names didn't go first; otherwise it repeats a search that has failed.
    if (glyph == 0) glyph = GlyphOfName(font, names_[code]);
    if (glyph == 0) glyph = GlyphOfText(font.UnicodeCmap(), text);
    // With neither encodings nor names, the codes can only be the glyphs.
    if (glyph == 0 && font.Cmaps().empty() && font.GlyphName(1).empty()) return code;
    return static_cast<int32_t>(glyph);
}

std::array<uint32_t, 256> SimpleEncoding::Glyphs(const std::array<std::u16string_view, 256>& texts) const {
    const FontProgram& program = *description_.program;
    const SfntFont* sfnt = program.AsSfnt();
    const CffFont* cff = program.AsCff();
    // An OpenType font with CFF outlines can be both, and then counts as CFF: its glyphs are
    // searched by name and text before its character maps.
    const bool isTrueType = sfnt && !cff;
    GlyphsByText byText(program);
    std::array<uint32_t, 256> glyphs;
    for (size_t i = 0; i < glyphs.size(); ++i) {
        const auto code = static_cast<uint8_t>(i);
        const std::string& name = names_[code];
        int32_t glyph = isTrueType || name.empty() ? -1 : program.GlyphByName(name);
        if (glyph < 0 && !isTrueType) glyph = byText.Find(Text(code));
        // TrueTypeGlyph reports a missing glyph as 0, not -1, so the fallbacks for negative
        // numbers below don't run after it.
        if (glyph < 0 && sfnt && (isTrueType || !sfnt->Cmaps().empty()))
            glyph = TrueTypeGlyph(*sfnt, code, texts[code]);
        // Here the code serves as the CID, and also replaces a 0 from the steps before.
        if (glyph <= 0 && cff && cff->IsCidKeyed()) glyph = cff->CidToGlyph(code);
        if (glyph < 0) glyph = cff ? cff->GlyphByCode(code) : program.GlyphByCode(code);
        if (glyph < 0) glyph = program.GlyphByName(".notdef");
        // A blank that a subset has left out stays blank, and so do line ends and other codes that name nothing.
        const bool isBlank = texts[code] == u" " || (isGiven_ && name.empty());
        // A code with the text " " and glyph 0 becomes kNoGlyph, so nothing is drawn instead of
        // the sign for a missing glyph. A named code with other text keeps glyph 0, and so does
        // any code of a symbolic TrueType font.
        if (glyph == 0 && isBlank && !(isTrueType && description_.symbolic)) glyph = -1;
        glyphs[code] = glyph < 0 ? kNoGlyph : static_cast<uint32_t>(glyph);
    }
    return glyphs;
}

}  // namespace tavro
