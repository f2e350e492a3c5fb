/*
 * Guesses the text of a glyph from its number alone, for a font that is known only by its name.
 * GlyphOrderOf reduces the name to one of four orders, and TextOfUsualGlyph looks the number up in
 * that order. Symbol and the start of the Macintosh order go through glyph names, the rest through
 * tables of characters by number. The results are views of literals or of lists that live as long
 * as the program, so callers need not copy them.
 */
#include "engine/fonts/encoding/glyph_order.h"

#include <span>
#include <string>
#include <vector>

#include "engine/fonts/encoding/glyph_encodings.h"
#include "engine/fonts/encoding/glyph_names.h"
#include "platform/base/numbers.h"

namespace tavro {
namespace {

using namespace std::string_view_literals;

// A character for each glyph from the first on; 0 for one that has none of its own.
struct GlyphRange {
    uint32_t first;
    std::u16string_view characters;
};

// Arial, Times New Roman and Courier New, from where they leave the Macintosh order.
constexpr GlyphRange kWindowsCore[] = {
    {172,
     u"ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄€‹›ﬁﬂ‡∙·‚‰ÂÊÁËÈÍÎÏÌÓÔÒÚÛÙıˆ˜ˉ˘˙˚¸˝˛ˇŁłŠšŽž¦ÐðÝýÞþ−×¹²³½¼¾₣ĞğİŞşĆćČčđ¯·ĂăĄąĎďĐĘęĚěĹĺĽ"
     u"ľĿŀŃńŇňŐőŔŕŘřŚśŢţŤťŮůŰűŹźŻżΓΘΦαδεστφ‗‼ⁿ₧←↑→↓↔↕↨∟∩≡⌂⌐⌠⌡─│┌┐└┘├┤┬┴┼═║╒╓╔╕╖╗╘╙╚╛╜╝╞╟╠╡╢╣╤╥╦╧╨╩╪╫╬▀▄█▌▐░"
     u"▒▓■▬▲►▼◄○◘◙☺☻☼♀♂♠♣♥♦♪♫Ĳĳŉ′″℅ℓ□▪▫●◦ĀāĈĉĊċĒēĔĕĖėĜĝĠġĢģĤĥĦħĨĩĪīĬĭĮįĴĵĶķĸĻļŅņŊŋŌōŎŏŖŗŜŝŦŧŨũŪūŬŭŲųŴŵŶŷſǺǻ"
     u"ǼǽǾǿ\u0387ẀẁẂẃẄẅỲỳ‛‾₤℮⅛⅜⅝⅞\0\0΄΅ΆΈΉΊΌΎΏΐΑΒΔΕΖΗΙΚΛΜΝΞΟΠΡΣΤΥΧΨΩΪΫάέήίΰβγζηθικλμνξορςυχψωϊϋόύώЁЂЃЄЅІЇЈЉ"
     u"ЊЋЌЎЏАБВГДЕЖЗИЙКЛМНОПРСТУФХЦЧШЩЪЫЬЭЮЯабвгдежзийклмнопрстуфхцчшщъыьэюяёђѓєѕіїјљњћќўџҐґ―№π\u05B0\u05B1"
     u"\u05B2\u05B3\u05B4\u05B5\u05B6\u05B7\u05B8\u05B9\u05BB\u05BC\u05BD\u05BE\u05BF\u05C0\u05C1\u05C2"
     u"\u05C3\u05D0\u05D1\u05D2\u05D3\u05D4\u05D5\u05D6\u05D7\u05D8\u05D9\u05DA\u05DB\u05DC\u05DD\u05DE"
     u"\u05DF\u05E0\u05E1\u05E2\u05E3\u05E4\u05E5\u05E6\u05E7\u05E8\u05E9\u05EA\u05F0\u05F1\u05F2\u05F3"
     u"\u05F4₪"sv},
};

// The place of a character in its row is the glyph's number less the row's first, so a character
// must take exactly one UTF-16 unit, and a gap needs a \0 to keep what follows in place. The sv
// suffix carries the length; without it a view would end at the first \0.
constexpr GlyphRange kCalibri[] = {
    {3,
     u" AÀÁÂÃÄĀĂÅǺĄÆǼBCĆĈČĊÇDĎĐÐEÈÉÊĚËĒĔĖĘFGĜĞĠĢHĤĦIÌÍÎĨÏĪĬİĮĲJĴKĶLĹĽĻŁĿMNŃŇÑŅŊOÒÓÔÕÖŌŎŐØǾŒPÞQRŔŘŖSŚŜŠŞȘTŤȚ"
     u"ŦUÙÚÛŨÜŪŬŮŰŲVWẀẂŴẄXYỲÝŶŸZŹŽŻ"sv},
    {258, u"aàáâãäāăåǻąæǽbcćĉčċç\0\0\0\0dďđðeèéêěëēĕėęf\0\0ﬀ\0\0ﬁ"sv},
    {312, u"ﬃ"sv},
    {327,
     u"ﬂ\0\0\0ﬄ\0\0\0\0gĝğġģ\0\0\0\0\0hĥħiìíîĩïīĭįıĳ\0jȷĵkķĸlĺľļłŀmnńňñņŉŋoòóôõöōŏőøǿœpþqrŕřŗsśŝšşș\0\0ßſtť"
     u"țŧ"sv},
    {437, u"uùúûũüūŭůűųvwẁẃŵẅxyỳýŷÿzźžżªº"sv},
    {480, u"ⁿ"sv},
    {493,
     u"`\0\0\u0300\0´\0\0\u0301\0ˆ\0\0\u0302\0ˇ\0\0\u030C\0\u0315˜\0\0\u0303\0¨\0\0\0\u0308\0¯\0\0\u0304\0˘"
     u"\0\0\u0306\0˚\0\0\u030A\0\0\0\0˝\0\0\u030B\0˙\0\0\0\u0307\0¸\u0327˛\u0328\0\0ΑΆΒΓΔΕΈΖΗΉΘΙΊΪΚΛΜΝΞΟΌΠΡ"
     u"ΣΤΥΎΫΦΧΨΩΏ"sv},
    {626,
     u"αάβ\0γδεέζηήθ\0ιίϊΐκλμνξ\0οόπρσςτυύϋΰφ\0χψωώ΄\0΅\u0344\u0387\0\0\u037E\u0374͵АБВГЃҐДЕЀЁЖЗИЙЍІЇЈКЌЛЉМ"
     u"НЊОѲПРСЅТУЎѴФХЦЏЧШЩЪЫЬЭЄЮЯЂЋѢ"sv},
    {780,
     u"аб\0вгѓґ\0д\0еѐёжзийѝіїјкќлљмнњоѳп\0рсѕт\0уўѵфхцџчшщъыьэєюяђћѣ\0\0\0\0\0!¡\0?¿\0‽\0\0\0\0,;:.…‘’\0\0"
     u"“”\0\0‚„‹›\0\0«»\0\0/\0|¦\\\0-\0–\0—\0―\0_•·\0()[]{}"sv},
    {910, u"*†‡§¶\0^~'\"&\0\0@\0\0©℗®™℠°¤\0€\0$\0¢\0£\0\0¥\0\0\0\0\0℅№#"sv},
    {1004, u"0123456789⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾₀₁₂₃₄₅₆₇₈₉₊₋₌₍₎"sv},
    {1064, u"⁄⅟½⅓¼⅕⅙⅛⅔⅖¾⅗⅜⅘⅚⅝⅞%‰\0\0+−×÷=≠≈<>±≤≥¬℮ℓ∞∂∫√∆\u2126µ∏∑◊←→↑↓↗↖↘↙↔↕"sv},
};

// Glyphs that stand for several letters, which a table with one unit for a glyph can't hold. Glyph
// 332 would be place 5 of the row from 327, where there is a 0.
constexpr struct {
    uint32_t glyph;
    std::u16string_view text;
} kCalibriLigatures[] = {{332, u"ft"}, {414, u"tf"}, {415, u"ti"}, {425, u"tt"}, {427, u"tti"}};

template <size_t Count>
std::u16string_view TextIn(const GlyphRange (&ranges)[Count], uint32_t glyph) {
    for (const GlyphRange& range : ranges) {
        // For a glyph before the range the unsigned difference wraps to a huge number, so one
        // comparison rejects both sides: glyph 2 against first 3 gives 4294967295, while glyph 4
        // gives place 1, "A".
        const uint32_t place = glyph - range.first;
        if (place < range.characters.size() && range.characters[place]) return range.characters.substr(place, 1);
    }
    return {};
}

// The text of the first glyphs, from a name for each.
template <std::string_view (*NameOf)(uint32_t)>
std::u16string_view TextOfNamed(uint32_t glyph) {
    constexpr uint32_t kCount = 258;
    // A static of a template exists once for each NameOf, so the lists of Symbol and Macintosh
    // stay apart. It is filled on the first call and not changed later, which keeps the returned
    // views valid.
    static const std::vector<std::u16string> texts = [] {
        std::vector<std::u16string> made;
        for (uint32_t i = 0; i < kCount; ++i) made.push_back(GlyphNameToText(NameOf(i)));
        return made;
    }();
    return glyph < kCount ? std::u16string_view(texts[glyph]) : std::u16string_view();
}

// The glyphs of Symbol are in the order of the codes: 32 to 126 from glyph 3 on, then from 161 on.
std::string_view SymbolGlyphName(uint32_t glyph) {
    // Glyph 3 gives 32, glyph 97 gives 126 and glyph 98 gives 161. The limit below also keeps the
    // index within the codes of one byte: glyph 257, which the list asks for too, would give 320.
    const uint32_t code = glyph + (glyph < 98 ? 29 : 63);
    return code < 240 ? NamesOfEncoding(NamedEncoding::Symbol)[code] : std::string_view();
}

}  // namespace

// Case, blanks and hyphens don't count: "Arial-Black" is compared as "arialblack". That test must
// come before the one for "arial", which would match it as well.
GlyphOrder GlyphOrderOf(std::string_view fontName) {
    std::string name = base::ToLowerAscii(fontName);
    std::erase_if(name, [](char c) { return c == ' ' || c == '-'; });
    if (name.starts_with("calibri")) return GlyphOrder::Calibri;
    if (name.starts_with("symbol")) return GlyphOrder::Symbol;
    if (name.starts_with("arialblack") || name.starts_with("arialnarrow")) return GlyphOrder::Macintosh;
    for (std::string_view family : {"arial", "helvetica", "times", "courier"}) {
        if (name.starts_with(family)) return GlyphOrder::WindowsCore;
    }
    return GlyphOrder::Macintosh;
}

std::u16string_view TextOfUsualGlyph(GlyphOrder order, uint32_t glyph) {
    if (order == GlyphOrder::Symbol) return TextOfNamed<SymbolGlyphName>(glyph);
    if (order == GlyphOrder::Calibri) {
        for (const auto& ligature : kCalibriLigatures) {
            if (ligature.glyph == glyph) return ligature.text;
        }
        return TextIn(kCalibri, glyph);
    }
    // Families of the Macintosh order go on with letters of their own choice; the commonest choice is the best guess.
    const uint32_t named = order == GlyphOrder::WindowsCore ? kWindowsCore[0].first : 258;
    // In WindowsCore, glyph 188 is place 16 of the table, "€". In the Macintosh order the same
    // number still goes by name, and the table serves only from 258 on, at place 86.
    return glyph < named ? TextOfNamed<MacGlyphName>(glyph) : TextIn(kWindowsCore, glyph);
}

}  // namespace tavro
