#include "engine/fonts/simple_font.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "engine/fonts/cff_font.h"
#include "engine/fonts/glyph_encodings.h"
#include "engine/fonts/glyph_names.h"
#include "engine/fonts/sfnt_font.h"
#include "engine/fonts/standard_fonts.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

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

// Finds a program's glyphs by the characters that their names stand for: "mu" and "uni00B5" are the same.
class GlyphsByCharacter {
  public:
    explicit GlyphsByCharacter(const FontProgram* program) : program_(program) {}

    int32_t Find(uint32_t character) {
        if (character == 0) return -1;
        if (!made_) {
            made_ = true;
            for (uint32_t glyph = 0; glyph < program_->GlyphCount(); ++glyph) {
                if (const uint32_t c = GlyphNameToUnicode(program_->GlyphName(glyph))) glyphs_.emplace(c, glyph);
            }
        }
        const auto found = glyphs_.find(character);
        return found == glyphs_.end() ? -1 : static_cast<int32_t>(found->second);
    }

  private:
    const FontProgram* program_;
    bool made_ = false;
    std::unordered_map<uint32_t, uint32_t> glyphs_;
};

// Some writers name glyphs after their codes in Windows fonts: "G41" or "C65" is "A". Whether the numbers are
// hexadecimal shows only in the whole set.
class NumberedNames {
  public:
    explicit NumberedNames(const std::array<std::string, 256>& names) {
        hex_ = std::any_of(names.begin(), names.end(), [](const std::string& name) {
            const std::string_view number = std::string_view(name).substr(std::min<size_t>(name.size(), 1));
            return number.size() == 2 && Value(number, 16) >= 0 && Value(number, 10) < 0 &&
                   GlyphNameToUnicode(name) == 0;
        });
    }
    int Code(std::string_view name) const {
        if (hex_) return name.size() == 3 ? Value(name.substr(1), 16) : -1;
        const size_t digits = name.find_first_of("0123456789");
        return digits == 1 || digits == 2 ? Value(name.substr(digits), 10) : -1;
    }

  private:
    static int Value(std::string_view text, int base) {
        int value = -1;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
        return error == std::errc() && end == text.data() + text.size() ? value : -1;
    }
    bool hex_ = false;
};

int32_t SfntGlyphByName(const SfntFont& font, std::string_view name) {
    if (name.empty()) return -1;
    const uint32_t character = GlyphNameToUnicode(name);
    if (const CmapSubtable* unicode = font.UnicodeCmap(); unicode && character) {
        if (const uint32_t glyph = unicode->Glyph(character)) return static_cast<int32_t>(glyph);
    }
    if (const CmapSubtable* mac = font.Cmap(1, 0)) {
        const int32_t code = CodeInEncoding(NamedEncoding::MacRoman, name);
        if (const uint32_t glyph = code >= 0 ? mac->Glyph(static_cast<uint32_t>(code)) : 0) {
            return static_cast<int32_t>(glyph);
        }
    }
    return font.GlyphByName(name);
}

}  // namespace

struct SimpleFont::Encoding {
    std::array<std::string, 256> names;
    bool isGiven = false;                          // by the dictionary, and not by the kind of font
    bool isDingbats = false, isWingdings = false;  // fonts of pictures, whose names say nothing

    uint32_t Character(size_t code) const {
        if (isWingdings) return WingdingToUnicode(static_cast<uint8_t>(code));
        return isDingbats ? DingbatToUnicode(names[code]) : GlyphNameToUnicode(names[code]);
    }
    std::u16string Text(size_t code) const {
        if (!isDingbats && !isWingdings) return GlyphNameToText(names[code]);
        const uint32_t character = Character(code);
        return character ? std::u16string(1, static_cast<char16_t>(character)) : std::u16string();
    }

    Encoding(const ObjectSource& source, const IPtr<IPdfDict>& font, const FontDescription& description) {
        const std::string name = base::ToLowerAscii(description.baseName);
        isDingbats = name.find("dingbats") != std::string::npos;
        isWingdings = !description.program && name == "wingdings";
        const IPtr<IPdfObj> object = source.ResolveKey(font, "Encoding");
        const IPtr<IPdfDict> dict = AsDict(object);
        const std::string baseName = dict ? source.NameKey(dict, "BaseEncoding") : GetNameStr(object);
        const auto known = std::find_if(std::begin(kPdfEncodings), std::end(kPdfEncodings),
                                        [&](const auto& row) { return row.name == baseName; });
        isGiven = known != std::end(kPdfEncodings);
        if (isGiven) {
            Use(known->encoding);
        } else {
            UseDefault(source.NameKey(font, "Subtype"), description);
        }
        const IPtr<IPdfArray> differences = source.ResolveKeyArray(dict, "Differences");
        int64_t code = 0;
        for (uint32_t i = 0; differences && i < differences->Size(); ++i) {
            const IPtr<IPdfObj> item = source.Resolve(differences->Get(i));
            if (!item) continue;
            if (item->Type() == kPdfName) {
                isGiven = true;
                if (code >= 0 && code < 256) names[static_cast<size_t>(code)] = GetNameStr(item);
                ++code;
            } else {
                code = GetIntOr(item, code);
            }
        }
    }

  private:
    void Use(NamedEncoding encoding) {
        const EncodingNames& from = NamesOfEncoding(encoding);
        names.fill("");
        std::copy(from.begin(), from.end(), names.begin());
    }
    void UseDefault(const std::string& subtype, const FontDescription& description) {
        if (subtype == "Type3") return;
        if (description.program && !description.program->AsSfnt()) {
            for (size_t code = 0; code < 256; ++code) {
                names[code] = description.program->NameOfCode(static_cast<uint8_t>(code));
            }
        } else if (description.substituteStyle.family == "Symbol") {
            Use(NamedEncoding::Symbol);
        } else if (description.substituteStyle.family == "ZapfDingbats") {
            Use(NamedEncoding::ZapfDingbats);
        } else {
            Use(subtype == "TrueType" && description.symbolic ? NamedEncoding::WinAnsi : NamedEncoding::Standard);
        }
    }
};

SimpleFont::SimpleFont(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const bool isType3 = source.NameKey(font, "Subtype") == "Type3";
    if (!isType3) description_ = FontDescription(source, font);
    const Encoding encoding(source, font, description_);
    if (const IPtr<IPdfStreamObj> map = AsStream(source.ResolveKey(font, "ToUnicode"))) {
        toUnicode_ = ParseToUnicodeText(source.GetDecodedStream(map));
    }
    ReadTexts(encoding);
    if (isType3) {
        ReadType3(source, font, encoding);
    } else {
        ReadGlyphs(encoding);
    }
    ReadWidths(source, font);
}

void SimpleFont::ReadTexts(const Encoding& encoding) {
    const NumberedNames numbered(encoding.names);
    for (uint32_t code = 0; code < 256; ++code) {
        TextCode& entry = codes_[code];
        entry.code = entry.cid = code;
        entry.isSpace = code == 32;
        entry.text = toUnicode_.Text(code);
        const std::string& name = encoding.names[code];
        if (!entry.text.empty() || name == ".notdef") continue;
        nameTexts_[code] = encoding.Text(code);
        if (nameTexts_[code].empty()) {
            // Glyphs without a telling name mostly stand at the code of their character.
            const int number = numbered.Code(name);
            const size_t character = number >= 32 && number < 256 ? static_cast<size_t>(number) : code;
            nameTexts_[code] = GlyphNameToText(NamesOfEncoding(NamedEncoding::WinAnsi)[character]);
        }
        entry.text = nameTexts_[code];
    }
}

// Which glyph a code shows. Substitutes take characters in place of glyphs.
void SimpleFont::ReadGlyphs(const Encoding& encoding) {
    const FontProgram* program = description_.program.get();
    const SfntFont* sfnt = program ? program->AsSfnt() : nullptr;
    const CffFont* cff = program ? program->AsCff() : nullptr;
    GlyphsByCharacter byCharacter(program);
    // The codes of a symbol font are its own, unless the file really names characters that the font knows.
    const bool namesFirst = encoding.isGiven && (!description_.symbolic || (sfnt && sfnt->UnicodeCmap()));

    for (uint32_t code = 0; code < 256; ++code) {
        const std::string& name = encoding.names[code];
        const auto byte = static_cast<uint8_t>(code);
        int32_t glyph = -1;
        if (!program) {
            size_t start = 0;
            uint32_t character = encoding.Character(code);
            if (character == 0 && !codes_[code].text.empty()) character = base::NextCodePoint(codes_[code].text, start);
            codes_[code].glyph = character ? character : kNoGlyph;
            continue;
        }
        if (sfnt && !cff) {
            if (namesFirst) glyph = SfntGlyphByName(*sfnt, name);
            if (glyph <= 0) glyph = sfnt->GlyphByCode(byte);
            if (glyph <= 0) glyph = SfntGlyphByName(*sfnt, name);
            if (glyph <= 0) glyph = static_cast<int32_t>(sfnt->CmapLookup(code));
        } else if (cff && cff->IsCidKeyed()) {
            glyph = cff->CidToGlyph(code);
        } else {
            if (!name.empty()) glyph = program->GlyphByName(name);
            if (glyph < 0 && !name.empty()) glyph = byCharacter.Find(encoding.Character(code));
            if (glyph < 0 && !encoding.isGiven) glyph = program->GlyphByCode(byte);
            if (glyph < 0 && codes_[code].text != u" ") glyph = program->GlyphByName(".notdef");
        }
        codes_[code].glyph = glyph < 0 ? kNoGlyph : static_cast<uint32_t>(glyph);
    }
}

void SimpleFont::ReadType3(const ObjectSource& source, const IPtr<IPdfDict>& font, const Encoding& encoding) {
    type3_ = std::make_unique<Type3>();
    const std::vector<double> matrix = source.Numbers(source.ResolveKey(font, "FontMatrix"));
    type3_->fontMatrix = matrix.size() >= 6 ? Matrix{matrix[0], matrix[1], matrix[2], matrix[3], matrix[4], matrix[5]}
                                            : Matrix::Scale(0.001, 0.001);
    const std::vector<double> box = source.Numbers(source.ResolveKey(font, "FontBBox"));
    if (box.size() >= 4) type3_->box = Rect{box[0], box[1], box[2], box[3]}.Normalised();
    type3_->resources = source.ResolveKeyDict(font, "Resources");
    type3_->glyphProcedures.resize(256);
    const IPtr<IPdfDict> procedures = source.ResolveKeyDict(font, "CharProcs");
    for (uint32_t code = 0; code < 256; ++code) {
        codes_[code].glyph = code;
        if (procedures && !encoding.names[code].empty()) {
            type3_->glyphProcedures[code] = AsStream(source.ResolveKey(procedures, encoding.names[code].c_str()));
        }
    }
    description_.baseName = source.NameKey(font, "Name");
    const Rect shown = type3_->fontMatrix.Apply(type3_->box);
    description_.ascent = shown.y1 > 0 ? shown.y1 : 1;
    description_.descent = std::min(shown.y0, 0.0);
}

void SimpleFont::ReadWidths(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const double unit = type3_ ? type3_->fontMatrix.a : 0.001;
    const std::vector<double> widths = source.Numbers(source.ResolveKey(font, "Widths"));
    const int64_t first = source.IntKey(font, "FirstChar", 0);
    const StandardFace face = ClassifyStandardFont(description_.baseName);
    for (uint32_t code = 0; code < 256; ++code) {
        TextCode& entry = codes_[code];
        const int64_t index = code - first;
        if (index >= 0 && index < static_cast<int64_t>(widths.size())) {
            entry.width = widths[static_cast<size_t>(index)] * unit;
        } else if (!widths.empty() || type3_) {
            entry.width = description_.missingWidth;
        } else if (description_.program) {
            entry.width =
                entry.glyph == kNoGlyph ? description_.missingWidth : description_.program->Advance(entry.glyph);
        } else if (face == StandardFace::Symbol || face == StandardFace::ZapfDingbats) {
            entry.width = StandardFontWidth(face, static_cast<uint8_t>(code)) / 1000.0;
        } else {
            entry.width = description_.substitute->Advance(entry.glyph);
        }
    }
}

void SimpleFont::Decode(std::string_view bytes, std::vector<TextCode>& codes) const {
    codes.reserve(codes.size() + bytes.size());
    for (char byte : bytes) codes.push_back(codes_[static_cast<uint8_t>(byte)]);
}

bool SimpleFont::Outline(const TextCode& code, base::GlyphOutline& outline) const {
    if (type3_ || code.glyph == kNoGlyph) return false;
    return description_.program ? description_.program->Outline(code.glyph, outline)
                                : description_.substitute->Outline(code.glyph, code.width, outline);
}

bool SimpleFont::CanDraw(const TextCode& code) const {
    if (type3_) return code.code < 256 && type3_->glyphProcedures[code.code];
    if (code.text == u" ") return true;
    if (description_.program && description_.program->GlyphName(code.glyph) == ".notdef") return false;
    base::GlyphOutline outline;
    return Outline(code, outline) && !outline.verbs.empty();
}

bool SimpleFont::Encode(std::u16string_view text, std::string& bytes) const {
    bytes.clear();
    while (!text.empty()) {
        const TextCode* best = nullptr;  // single characters go before ligatures
        for (const TextCode& code : codes_) {
            if (code.text.empty() || !text.starts_with(code.text)) continue;
            if ((!best || code.text.size() < best->text.size()) && CanDraw(code)) best = &code;
        }
        if (!best) return false;
        bytes += static_cast<char>(best->code);
        text.remove_prefix(best->text.size());
    }
    return true;
}

}  // namespace tavro
