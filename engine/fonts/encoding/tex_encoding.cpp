/*
 * Recognizes fonts whose glyphs are named by their codes and tells the text of codes that differ
 * from Windows. The constructor settles the kind once from the names, and Text then only reads
 * tables for that kind.
 */
#include "engine/fonts/encoding/tex_encoding.h"

#include <algorithm>
#include <string_view>

namespace tavro {
namespace {

constexpr uint8_t kLigaturesOfOT1 = 11, kLigaturesOfT1 = 27;
// In the order of their codes: 11 to 15 in OT1, 27 to 31 in T1.
constexpr std::u16string_view kLigatures[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl"};
constexpr std::u16string_view kFromCode25OfOT1 = u"ßæœøÆŒØ", kFromCode16OfT1 = u"“”„«»–—",
                              kFromCode128OfT1 = u"ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£";

std::u16string At(std::u16string_view characters, int index) {
    const bool isThere = index >= 0 && static_cast<size_t>(index) < characters.size();
    return isThere ? std::u16string(1, characters[static_cast<size_t>(index)]) : std::u16string();
}

}  // namespace

// One name of another form, such as "A" at 65 instead of "a65", ends the search and leaves the
// kind at None.
TexEncoding::TexEncoding(const std::array<std::string, 256>& names) {
    std::array<bool, 256> has{};
    for (size_t code = 0; code < names.size(); ++code) {
        if (names[code].empty() || names[code] == ".notdef") continue;
        if (names[code] != "a" + std::to_string(code)) return;
        has[code] = true;
    }
    const auto count = [&](size_t first, size_t last) {
        return std::count(has.begin() + static_cast<ptrdiff_t>(first), has.begin() + static_cast<ptrdiff_t>(last) + 1,
                          true);
    };
    // Fonts for formulas have Greek letters there, but neither commas nor digits.
    constexpr int kFewestLetters = 5;
    if (count('a', 'z') < kFewestLetters || count(',', '.') + count('0', '9') == 0) return;
    // Any code from 128 on means T1, and so does a font that uses none of 11 to 15. Letters with
    // code 12 and nothing above 127 mean OT1.
    const bool isT1 = count(128, 255) || !count(kLigaturesOfOT1, kLigaturesOfOT1 + std::size(kLigatures) - 1);
    kind_ = isT1 ? Kind::T1 : Kind::OT1;
}

std::u16string TexEncoding::Text(uint8_t code) const {
    constexpr struct {
        Kind kind;
        uint8_t code;
        char16_t character;
    } kOthers[] = {{Kind::OT1, '"', u'”'}, {Kind::OT1, '\\', u'“'}, {Kind::OT1, '{', u'–'}, {Kind::OT1, '|', u'—'},
                   {Kind::T1, 0xD7, u'Œ'}, {Kind::T1, 0xF7, u'œ'},  {Kind::T1, 0xFF, u'ß'}};
    if (kind_ == Kind::None) return {};
    // Code 12 in OT1 and code 28 in T1 both give 1, "fi". Smaller codes give a negative number,
    // hence the int.
    const int ligature = code - (kind_ == Kind::T1 ? kLigaturesOfT1 : kLigaturesOfOT1);
    if (ligature >= 0 && ligature < static_cast<int>(std::size(kLigatures)))
        return std::u16string(kLigatures[ligature]);
    for (const auto& [kind, at, character] : kOthers) {
        if (kind == kind_ && at == code) return std::u16string(1, character);
    }
    // At returns an empty text outside its table: "A" is 65, place 40 of seven characters.
    if (kind_ == Kind::OT1) return At(kFromCode25OfOT1, code - 25);
    return code < 128 ? At(kFromCode16OfT1, code - 16) : At(kFromCode128OfT1, code - 128);
}

}  // namespace tavro
