/*
 * Turns the text of a password into bytes along one of two ways. From revision 5 on, Normalise
 * replaces or drops characters and the result is UTF-8 again; below that, each UTF-16 unit becomes
 * one byte. Text that cannot go its way comes back unchanged.
 */
#include "engine/cos/password.h"

#include <algorithm>
#include <string_view>

#include "engine/cos/doc_encoding.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

// Of the standard's preparation of strings (SASLprep) that part which keyboards can bring up: composed letters are
// composed already.
struct Replacement {
    char16_t from;
    std::u16string_view to;
};
constexpr Replacement kReplacements[] = {
    {0x00A0, u" "},        {0x00AA, u"a"}, {0x00AD, u""},  {0x00B2, u"2"},        {0x00B3, u"3"},
    {0x00B5, u"\u03BC"},   {0x00B9, u"1"}, {0x00BA, u"o"}, {0x00BC, u"1\u20444"}, {0x00BD, u"1\u20442"},
    {0x00BE, u"3\u20444"}, {0x034F, u""},  {0x1680, u" "}, {0x1806, u""},         {0x202F, u" "},
    {0x205F, u" "},        {0x2060, u""},  {0x3000, u" "}, {0xFB01, u"fi"},       {0xFB02, u"fl"},
    {0xFEFF, u""},
};

std::u16string Normalise(std::u16string_view text) {
    std::u16string result;
    for (const char16_t unit : text) {
        const auto* found = std::find_if(std::begin(kReplacements), std::end(kReplacements),
                                         [&](const Replacement& r) { return r.from == unit; });
        if (found != std::end(kReplacements)) {
            // May add several units or none: U+00BD becomes three, U+00AD vanishes.
            result += found->to;
        } else if (unit >= 0x2000 && unit <= 0x200A) {
            result += u' ';
        } else if (unit >= 0xFF01 && unit <= 0xFF5E) {
            // U+FF21 becomes 0x41, the plain "A".
            result += static_cast<char16_t>(unit - 0xFF01 + '!');  // letters as wide as ideographs
        } else if (!(unit >= 0x200B && unit <= 0x200D) && !(unit >= 0xFE00 && unit <= 0xFE0F)) {
            result += unit;
        }
    }
    return result;
}

}  // namespace

std::string PreparePassword(const std::string& utf8, int revision) {
    const std::u16string text = base::DecodeUtf8(utf8);
    if (base::EncodeUtf8(text) != utf8) return utf8;  // not UTF-8: the bytes are meant as they are
    if (revision >= 5) return base::EncodeUtf8(Normalise(text));
    std::string bytes;
    for (const char16_t unit : text) {
        int code = unit > 0xFF ? 0 : unit;
        // Units up to 0xFF are taken as their own code. Others are searched for in the document
        // encoding, and a single one without a code there sends the whole password back as UTF-8,
        // so that the two encodings never mix.
        while (unit > 0xFF && DocEncodingUnit(static_cast<uint8_t>(code)) != unit) {
            if (++code > 0xFF) return utf8;
        }
        bytes += static_cast<char>(code);
    }
    return bytes;
}

}  // namespace tavro
