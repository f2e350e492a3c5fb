/*
 * Turns the one-byte codes of a simple PDF font into text, glyphs, widths and outlines, and text
 * back into codes. The constructor fills `codes_` with an entry for each of the 256 codes; Decode
 * copies entries from it and Encode searches it. What draws a code is either a Type 3 procedure,
 * the embedded program or a substitute font that goes by text. The steps of the constructor build
 * on each other: texts come first, then glyphs or shown texts, and widths last.
 */
#include "engine/fonts/simple_font.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "engine/fonts/encoding/glyph_names.h"
#include "engine/fonts/encoding/tex_encoding.h"
#include "engine/fonts/sfnt/font_rewriting.h"
#include "engine/fonts/system/standard_fonts.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

// Some writers name glyphs after their codes in Windows fonts: "G41" or "C65" is "A". Whether the numbers are
// hexadecimal shows only in the whole set.
class NumberedNames {
  public:
    // One name settles it for the whole set: "G4A" has a number that is only hexadecimal and is no
    // known glyph name, so "G41" is then read as 0x41. Without such a name "C65" is decimal 65.
    explicit NumberedNames(const std::array<std::string, 256>& names) {
        hex_ = std::any_of(names.begin(), names.end(), [](const std::string& name) {
            // The minimum is for empty names, on which substr(1) would throw.
            const std::string_view number = std::string_view(name).substr(std::min<size_t>(name.size(), 1));
            return number.size() == 2 && Value(number, 16) >= 0 && Value(number, 10) < 0 &&
                   GlyphNameToUnicode(name) == 0;
        });
    }
    int Code(std::string_view name) const {
        // Hexadecimal names have exactly one character before two digits; decimal ones have one or
        // two before a number of any length. The result may lie beyond 255, so the caller checks
        // the range.
        if (hex_) return name.size() == 3 ? Value(name.substr(1), 16) : -1;
        const size_t digits = name.find_first_of("0123456789");
        return digits == 1 || digits == 2 ? Value(name.substr(digits), 10) : -1;
    }

  private:
    static int Value(std::string_view text, int base) {
        int value = -1;
        const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, base);
        // The whole text must be a number. Leftover characters, an empty text and overflow give
        // -1.
        return error == std::errc() && end == text.data() + text.size() ? value : -1;
    }
    bool hex_ = false;
};

// A combining accent, or a character of the scripts from Hebrew on, whose vowel signs stand on their letters.
bool MayBeMark(char16_t unit) {
    return (unit >= 0x0300 && unit < 0x0370) || (unit >= 0x0590 && unit < 0x1E00);
}

bool IsArrowOrControl(char16_t unit) {
    return unit < u' ' || (unit >= 0x2190 && unit < 0x2200);
}

bool IsLigature(std::u16string_view text) {
    // A single unit must be one of U+FB00 to U+FB06. Longer texts such as "fi" count when they
    // start with a letter, and an empty one sorts before the range and fails.
    return text.size() > 1 ? base::IsLetter(text[0]) : text >= u"\uFB00" && text <= u"\uFB06";
}

// Whether a glyph is a level bar at half the height of letters. Hyphens are shorter, and lines to draw with longer.
bool IsMinus(const base::GlyphOutline& outline) {
    constexpr double kShortest = 0.4, kLongest = 0.95, kThickest = 0.15, kLowest = 0.15, kHighest = 0.45, kFull = 0.9;
    const std::vector<double>& at = outline.points;
    // Starts inside out, so that the first point sets it. Without points the width stays negative
    // and the test fails.
    Rect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    double area = 0;
    for (size_t i = 0; i < at.size(); i += 2) {
        const size_t next = (i + 2) % at.size();
        box = box.United({at[i], at[i + 1], at[i], at[i + 1]});
        // Sums up the area of the polygon through the points, with the last joined to the first. A
        // bar 0.6 wide and 0.05 high has a box of 0.03, of which the shape must fill more than
        // 0.027. The sign depends on the direction of the contour, hence abs below.
        area += (at[i] * at[next + 1] - at[next] * at[i + 1]) / 2;
    }
    return box.Width() > kShortest && box.Width() < kLongest && box.Height() < kThickest && box.y0 > kLowest &&
           box.y1 < kHighest && std::abs(area) > kFull * box.Width() * box.Height();
}

}  // namespace

SimpleFont::SimpleFont(const ObjectSource& source, const IPtr<IPdfDict>& font) {
    const std::string subtype = source.NameKey(font, "Subtype");
    // A font without a subtype is still taken for Type 3 if it has glyph procedures.
    const bool isType3 = (subtype == "Type3" || subtype.empty()) && source.ResolveKeyDict(font, "CharProcs");
    if (!isType3) description_ = FontDescription(source, font);
    const SimpleEncoding encoding(source, font, description_);
    if (const IPtr<IPdfStreamObj> map = AsStream(source.ResolveKey(font, "ToUnicode"))) {
        toUnicode_ = ParseToUnicodeText(source.GetDecodedStream(map));
    }
    // Must precede the choice of glyphs, which gets these texts, and ReadShownTexts, which falls
    // back on them.
    ReadTexts(encoding);
    if (isType3) {
        ReadType3(source, font, encoding);
    } else if (description_.program) {
        std::array<std::u16string_view, 256> texts;
        std::transform(codes_.begin(), codes_.end(), texts.begin(), [](const TextCode& code) { return code.text; });
        const std::array<uint32_t, 256> glyphs = encoding.Glyphs(texts);
        // The comparison of names below is left out for these.
        const bool isTrueType = description_.program->AsSfnt() && !description_.program->AsCff();
        for (TextCode& code : codes_) {
            // Set first, since Outline and GlyphName below go by it.
            code.glyph = glyphs[code.code];
            // Fonts for formulas may call their minus "C0", which is a bracket in others.
            if (base::GlyphOutline outline; code.text.empty() && encoding.Names()[code.code] != ".notdef" &&
                                            Outline(code, outline) && IsMinus(outline))
                code.text = nameTexts_[code.code] = u"\u2212";
            // Other readers draw no "two.prop" where the file says "two".
            if (isTrueType || description_.program->GlyphByName(encoding.Names()[code.code]) >= 0) continue;
            // The program lacks the name, and the glyph chosen instead has another name with the
            // same text. Marking the code keeps Encode from using it, because CanDraw then
            // refuses.
            const std::u16string drawn = GlyphNameToText(description_.program->GlyphName(code.glyph));
            if (!drawn.empty() && drawn == encoding.Text(static_cast<uint8_t>(code.code)))
                isTextDoubtful_.set(code.code);
        }
    } else {
        ReadShownTexts(encoding);
    }
    // Comes last because OwnWidth needs the glyphs or the shown texts, and the unit depends on
    // `type3_`.
    LoadSimpleFontWidths(source, font, encoding);
}

// Looks for the text of each code in ToUnicode, then in the encoding, then in the TeX encodings,
// and at last guesses from a number in the name or from the code itself.
void SimpleFont::ReadTexts(const SimpleEncoding& encoding) {
    const NumberedNames numbered(encoding.Names());
    const TexEncoding tex(encoding.Names());
    for (uint32_t code = 0; code < 256; ++code) {
        TextCode& entry = codes_[code];
        entry.code = entry.cid = code;
        entry.isSpace = code == 32;
        entry.text = toUnicode_.Text(code);
        // Noted before a wrong arrow or control character is dropped below, so such a code still
        // counts as named by the file.
        isNamed_[code] = !entry.text.empty() || encoding.IsGiven(static_cast<uint8_t>(code));
        const std::string& name = encoding.Names()[code];
        // Papers that were saved again on a Mac have an arrow or 0 as the text of their ligatures. Digits and other
        // signs may well stand at the code of one.
        if (entry.text.size() == 1 && IsArrowOrControl(entry.text[0]) &&
            IsLigature(encoding.Text(static_cast<uint8_t>(code))))
            entry.text = {};
        // Some encodings leave out the blank, since it draws nothing. It is as wide as ever.
        if (entry.isSpace && entry.text.empty() && name == ".notdef" && description_.substitute) entry.text = u" ";
        // What follows is only for codes without text; .notdef stays without.
        if (!entry.text.empty() || name == ".notdef") continue;
        nameTexts_[code] = encoding.Text(static_cast<uint8_t>(code));
        if (nameTexts_[code].empty()) nameTexts_[code] = tex.Text(static_cast<uint8_t>(code));
        if (nameTexts_[code].empty()) {
            // The file has a ToUnicode map that is silent here, so the guess serves for reading
            // but not for writing: CanDraw turns the code down.
            isTextDoubtful_[code] = HasToUnicode();
            // Glyphs without a telling name mostly stand at the code of their character.
            const int number = numbered.Code(name);
            // Code 7 with the name "C65" becomes "A", the character at 65 in WinAnsi. A name like
            // "g300" is out of range, so the code itself is used.
            const size_t character = number >= 32 && number < 256 ? static_cast<size_t>(number) : code;
            nameTexts_[code] = GlyphNameToText(NamesOfEncoding(NamedEncoding::WinAnsi)[character]);
        }
        entry.text = nameTexts_[code];
    }
}

// The names say what is drawn, unless they are only a guess at the codes of a program that is lost.
void SimpleFont::ReadShownTexts(const SimpleEncoding& encoding) {
    // A symbolic font with no given encoding that is no known sign font: its names would tell
    // nothing about the shapes.
    const bool isGuess = description_.symbolic && !encoding.IsGiven() && description_.signs == SignFont::None;
    const bool isEncodingKnown = description_.signs != SignFont::None || IsBase14Name(description_.baseName);
    // Stays empty for the other kinds of font, which Outline relies on.
    shownTexts_.resize(codes_.size());
    for (const TextCode& code : codes_) {
        std::u16string& shown = shownTexts_[code.code];
        if (description_.signs == SignFont::Wingdings) {
            // Codes below the blank get a single zero unit. That is not an empty string, so the
            // fallback below passes them over.
            shown = static_cast<char16_t>(code.code < ' ' ? 0 : kPrivateUseCodes + code.code);
        } else if (!isGuess) {
            shown = encoding.Text(static_cast<uint8_t>(code.code));
        }
        // In a known encoding a code without a name has no sign, so the guess in `code.text` must
        // not be drawn; only ToUnicode may supply something.
        const bool isUnused = isEncodingKnown && encoding.Names()[code.code].empty();
        if (shown.empty()) shown = isUnused ? toUnicode_.Text(code.code) : code.text;
    }
}

void SimpleFont::ReadType3(const ObjectSource& source, const IPtr<IPdfDict>& font, const SimpleEncoding& encoding) {
    type3_ = std::make_unique<Type3>();
    const std::vector<double> matrix = source.Numbers(source.ResolveKey(font, "FontMatrix"));
    // Without a full matrix, glyph space has 1000 units to the em.
    type3_->fontMatrix = matrix.size() >= 6 ? Matrix{matrix[0], matrix[1], matrix[2], matrix[3], matrix[4], matrix[5]}
                                            : Matrix::Scale(0.001, 0.001);
    const std::vector<double> box = source.Numbers(source.ResolveKey(font, "FontBBox"));
    if (box.size() >= 4) type3_->box = Rect{box[0], box[1], box[2], box[3]}.Normalised();
    type3_->resources = source.ResolveKeyDict(font, "Resources");
    type3_->glyphProcedures.resize(256);
    const IPtr<IPdfDict> procedures = source.ResolveKeyDict(font, "CharProcs");
    for (uint32_t code = 0; code < 256; ++code) {
        // The code doubles as the glyph number, since the procedures are stored by code. One
        // without a name or procedure stays empty, and CanDraw tests for that.
        codes_[code].glyph = code;
        if (!encoding.Names()[code].empty()) {
            type3_->glyphProcedures[code] = AsStream(source.ResolveKey(procedures, encoding.Names()[code].c_str()));
        }
    }
    description_.baseName = source.NameKey(font, "Name");
    Rect shown = type3_->fontMatrix.Apply(type3_->box);
    // The matrix flips the glyphs and most of the box then lies below the baseline. A shown box
    // from -0.8 to 0 is mirrored to 0 to 0.8, which makes the ascent 0.8 and the descent 0.
    type3_->isUpsideDown = type3_->fontMatrix.d < 0 && -shown.y0 > shown.y1;
    if (type3_->isUpsideDown) shown = {shown.x0, -shown.y1, shown.x1, -shown.y0};
    // A box that doesn't rise above the baseline gives no usable height, so one em is taken.
    description_.ascent = shown.y1 > 0 ? shown.y1 : 1;
    description_.descent = std::min(shown.y0, 0.0);
}

void SimpleFont::LoadSimpleFontWidths(const ObjectSource& source, const IPtr<IPdfDict>& font,
                                      const SimpleEncoding& encoding) {
    // Type 3 widths are in glyph space and scale with the matrix; others are in thousandths, so
    // 500 becomes 0.5.
    const double unit = type3_ ? type3_->fontMatrix.a : 0.001;
    const std::vector<double> widths = source.Numbers(source.ResolveKey(font, "Widths"));
    const double firstChar = source.RealKey(font, "FirstChar", 0);
    widthCount_ = widths.size();
    for (TextCode& code : codes_) {
        // With FirstChar 32, code 65 takes entry 33. The range is checked before the cast, as the
        // index may be negative.
        const double index = code.code - firstChar;
        if (index >= 0 && index < static_cast<double>(widths.size())) {
            code.width = widths[static_cast<size_t>(index)] * unit;
        } else if (!widths.empty() || type3_) {
            // Type 3 fonts end here even without /Widths, because OwnWidth would need a program or
            // a substitute.
            code.width = description_.missingWidth;
        } else {
            code.width = OwnWidth(static_cast<uint8_t>(code.code), encoding.Names()[code.code]);
        }
    }
}

// The width of a code in a font without /Widths.
double SimpleFont::OwnWidth(uint8_t code, const std::string& name) const {
    if (description_.program) {
        const uint32_t glyph = codes_[code].glyph;
        return glyph == kNoGlyph ? description_.missingWidth : description_.program->Advance(glyph);
    }
    const StandardFace face = ClassifyStandardFont(description_.baseName);
    const bool isLatin = face != StandardFace::Symbol && face != StandardFace::ZapfDingbats;
    // The standard widths are found by code in the face's own encoding, not by the code in the
    // file. If the file puts "A" at 200, the width is that of 65.
    const int32_t standardCode = CodeInEncoding(isLatin                        ? NamedEncoding::WinAnsi
                                                : face == StandardFace::Symbol ? NamedEncoding::Symbol
                                                                               : NamedEncoding::ZapfDingbats,
                                                name);
    const bool hasNoEntry = standardCode < 0 || (!isLatin && standardCode >= 127 && standardCode < 160);
    if (face != StandardFace::Other && !hasNoEntry) {
        return StandardFontWidth(face, static_cast<uint8_t>(standardCode)) / 1000.0;
    }
    double width = 0;
    // NextCodePoint moves `at` on, so the loop has no step of its own. A text of several
    // characters is as wide as their sum, and an empty one has width 0.
    for (size_t at = 0; at < shownTexts_[code].size();) {
        width += description_.substitute->Advance(base::NextCodePoint(shownTexts_[code], at));
    }
    return width;
}

void SimpleFont::Decode(std::string_view bytes, std::vector<TextCode>& codes) const {
    codes.reserve(codes.size() + bytes.size());
    // Appends to what is there. The cast matters where char is signed: byte 0xE9 would be a
    // negative index.
    for (char byte : bytes) codes.push_back(codes_[static_cast<uint8_t>(byte)]);
}

bool SimpleFont::Outline(const TextCode& code, base::GlyphOutline& outline) const {
    if (description_.program) return description_.program->GlyphOutline(code.glyph, outline);
    // For Type 3 fonts the list is empty, so the test fails before the substitute is touched.
    return code.code < shownTexts_.size() &&
           description_.substitute->Outline(shownTexts_[code.code], code.width, outline);
}

// Tells Encode whether a code really shows its text. The code must have text, since the first unit
// is looked at when the width is 0.
bool SimpleFont::CanDraw(const TextCode& code) const {
    if (isTextDoubtful_[code.code]) return false;
    if (type3_) return static_cast<bool>(type3_->glyphProcedures[code.code]);
    // /Widths often has 0 for every character that the file does not use. Such a one would lie under the next.
    if (code.width == 0 && !MayBeMark(code.text[0])) return false;
    // Must come before the outline is tested, since a blank has none.
    if (code.text == u" ") return true;
    if (description_.program) {
        const std::string_view name = description_.program->GlyphName(code.glyph);
        if (name == ".notdef" || (name.empty() && code.glyph == 0)) return false;  // many draw a box for it
    }
    base::GlyphOutline outline;
    return Outline(code, outline) && !outline.verbs.empty();
}

bool SimpleFont::Encode(std::u16string_view text, std::string& bytes) const {
    bytes.clear();
    while (!text.empty()) {
        // Single characters go before ligatures, and codes that the file names before those that it doesn't use: these
        // have any width.
        const TextCode* best = nullptr;
        // For "fi" the code of "f" wins over that of the ligature, and "i" follows in the next
        // round. Among equals the lowest code stays.
        const auto rank = [&](const TextCode& code) { return std::pair(code.text.size(), !isNamed_[code.code]); };
        for (const TextCode& code : codes_) {
            if (code.text.empty() || !text.starts_with(code.text)) continue;
            // CanDraw may have to load an outline, so it is asked only for codes that would be
            // better than the best so far.
            if ((!best || rank(code) < rank(*best)) && CanDraw(code)) best = &code;
        }
        // On failure `bytes` keeps the codes found up to here, so it is of use only when the
        // result is true.
        if (!best) return false;
        bytes += static_cast<char>(best->code);
        text.remove_prefix(best->text.size());
    }
    return true;
}

}  // namespace tavro
