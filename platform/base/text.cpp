/*
 * Converts text between UTF-8, UTF-16 and the bytes of PDF strings, and classifies and folds
 * single UTF-16 units. Decoding turns a wrong byte into U+FFFD, which loses it. DecodePath instead
 * hides each such byte in a lone low surrogate, and EncodeUtf8 turns that back into the byte, so a
 * file name that is not UTF-8 survives the way there and back. SequenceLength does the checking
 * for both decoders, and NextCodePoint and AppendCodePoint join and split surrogate pairs.
 */
#include "platform/base/text.h"

#include <unicode/uchar.h>

#include <cstdint>

namespace base {

namespace {

// The length of the sequence that a text begins with; 0 when a byte in it is wrong or missing.
size_t SequenceLength(std::string_view bytes) {
    // The text must not be empty; the loops of both callers see to that.
    const auto lead = static_cast<uint8_t>(bytes.front());
    // 0xE2 leads 3 bytes. 0x80 to 0xBF only continue a character, and nothing begins with 0xF8 or
    // more, so both give 0. Just the shape is checked here: a needlessly long form passes.
    const size_t length = lead < 0x80 ? 1 : lead < 0xC0 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF8 ? 4 : 0;
    if (bytes.size() < length) return 0;
    for (size_t i = 1; i < length; ++i) {
        if ((bytes[i] & 0xC0) != 0x80) return 0;
    }
    return length;
}

// How a byte that is not UTF-8 stands in the text of a path: half a character, which no valid text has.
constexpr char32_t kPathByte = 0xDC00, kFirstPathByte = 0xDC80, kLastPathByte = 0xDCFF;

}  // namespace

char16_t FoldCase(char16_t unit) {
    // Capital and small ASCII letters differ in the bit 0x20: "A" is 0x41 and "a" is 0x61.
    if (unit < 0x80) return unit >= u'A' && unit <= u'Z' ? static_cast<char16_t>(unit | 0x20) : unit;
    return static_cast<char16_t>(u_tolower(unit));
}

std::u16string Folded(std::u16string_view text) {
    std::u16string folded(text);
    // Unit for unit, so the length stays and a position in the folded text is also one in the
    // original.
    for (char16_t& unit : folded) unit = FoldCase(unit);
    return folded;
}

bool IsLetterOrDigit(char16_t unit) {
    // Setting 0x20 folds both cases into one range: "Q", 0x51, becomes 0x71. The signs next to the
    // capitals, such as "@", land outside it.
    if (unit < 0x80) return (unit >= u'0' && unit <= u'9') || ((unit | 0x20) >= u'a' && (unit | 0x20) <= u'z');
    // Accents, and the signs that silence a letter in Thai and in India, are a part of it.
    return u_isUAlphabetic(unit) || u_isdigit(unit) || (U_GET_GC_MASK(unit) & U_GC_M_MASK) != 0;
}

// `position` must lie inside the text; it moves on by one unit, or by two for a pair. A half
// without its partner is returned as it is.
char32_t NextCodePoint(std::u16string_view text, size_t& position) {
    const char32_t unit = text[position++];
    if (unit < 0xD800 || unit > 0xDBFF || position >= text.size()) return unit;
    const char32_t low = text[position];
    if (low < 0xDC00 || low > 0xDFFF) return unit;
    ++position;
    // 0xD83D 0xDE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600.
    return 0x10000 + ((unit - 0xD800) << 10) + (low - 0xDC00);
}

void AppendCodePoint(std::u16string& text, char32_t codePoint) {
    if (codePoint < 0x10000) {
        text.push_back(static_cast<char16_t>(codePoint));
    } else {
        // 0xD7C0 is 0xD800 less 0x40, which takes off the 0x10000 in the same step: 0x1F600 >> 10
        // is 0x7D, and the sum is 0xD83D.
        text.push_back(static_cast<char16_t>((codePoint >> 10) + 0xD7C0));
        text.push_back(static_cast<char16_t>(0xDC00 | (codePoint & 0x3FF)));
    }
}

std::string EncodeUtf8(std::u16string_view text) {
    std::string result;
    result.reserve(text.size());
    auto continuation = [&](char32_t bits) { result.push_back(static_cast<char>(0x80 | (bits & 0x3F))); };
    for (size_t i = 0; i < text.size();) {
        const char32_t c = NextCodePoint(text, i);
        // Such a low half can only be a lone one here, because NextCodePoint has already joined
        // the pairs. 0xDCE9 becomes the single byte 0xE9.
        if (c < 0x80 || (c >= kFirstPathByte && c <= kLastPathByte)) {
            result.push_back(static_cast<char>(c & 0xFF));
        } else if (c < 0x800) {
            // U+00E9 becomes 0xC3 0xA9: 0xE9 >> 6 is 3, and its low six bits are 0x29.
            result.push_back(static_cast<char>(0xC0 | c >> 6));
            continuation(c);
        } else if (c < 0x10000) {
            result.push_back(static_cast<char>(0xE0 | c >> 12));
            continuation(c >> 6);
            continuation(c);
        } else {
            result.push_back(static_cast<char>(0xF0 | c >> 18));
            continuation(c >> 12);
            continuation(c >> 6);
            continuation(c);
        }
    }
    return result;
}

std::u16string DecodeUtf8(std::string_view bytes) {
    std::u16string result;
    result.reserve(bytes.size());
    for (size_t i = 0; i < bytes.size();) {
        const size_t length = SequenceLength(bytes.substr(i));
        const auto lead = static_cast<uint8_t>(bytes[i]);
        auto more = [&](size_t k) { return static_cast<char32_t>(bytes[i + k]) & 0x3F; };
        if (length == 0) {
            result.push_back(0xFFFD);
        } else if (length == 1) {
            result.push_back(lead);
        } else if (length == 2) {
            result.push_back(static_cast<char16_t>((lead & 0x1Fu) << 6 | more(1)));
        } else if (length == 3) {
            result.push_back(static_cast<char16_t>((lead & 0x0Fu) << 12 | more(1) << 6 | more(2)));
        } else {
            const char32_t c = static_cast<char32_t>(lead & 0x07) << 18 | more(1) << 12 | more(2) << 6 | more(3);
            AppendCodePoint(result, c);
        }
        // After a wrong byte only that one is skipped, so a character that begins right behind it
        // is still read.
        i += length ? length : 1;
    }
    return result;
}

std::u16string DecodePath(std::string_view path) {
    std::u16string result;
    while (!path.empty()) {
        // Empty when the path begins with a wrong byte.
        const std::string_view bytes = path.substr(0, SequenceLength(path));
        // Only what encodes to the very same bytes is taken as a character. 0xC0 0xAF would decode
        // to "/" and come back as 0x2F, so it is kept as two single bytes. An encoded surrogate is
        // refused too, since it would look like such a kept byte or pair up with one.
        const std::u16string character = DecodeUtf8(bytes);
        const bool isHalf = character.size() == 1 && (character[0] & 0xF800) == 0xD800;
        // Some ways of writing a character are longer than the one that it is given back in.
        if (!bytes.empty() && !isHalf && EncodeUtf8(character) == bytes) {
            result += character;
            path.remove_prefix(bytes.size());
        } else {
            // ASCII has passed the test above, so the byte is at least 0x80 and the unit falls
            // into the range that EncodeUtf8 turns back.
            result.push_back(static_cast<char16_t>(kPathByte | static_cast<uint8_t>(path.front())));
            path.remove_prefix(1);
        }
    }
    return result;
}

std::string Utf16ToUtf8(const char16_t* units, size_t count) {
    return units ? EncodeUtf8({units, count}) : "";
}

std::u16string Utf8CStringToWide(const char* text) {
    return text ? DecodeUtf8(text) : u"";
}

std::u16string DecodePdfTextBytes(std::string_view bytes) {
    // This mark means UTF-16 with the high byte first. Without it each byte becomes the unit of
    // the same value.
    const bool isWide = bytes.starts_with("\xFE\xFF");
    const size_t unitSize = isWide ? 2 : 1;
    if (isWide) bytes.remove_prefix(2);
    std::u16string result;
    // An odd byte at the end of wide text is left out.
    for (size_t i = 0; i + unitSize <= bytes.size(); i += unitSize) {
        int unit = static_cast<uint8_t>(bytes[i]);
        if (isWide) unit = unit << 8 | static_cast<uint8_t>(bytes[i + 1]);
        // A zero ends the text, and whatever stands behind it is dropped.
        if (unit == 0) break;
        result.push_back(static_cast<char16_t>(unit));
    }
    return result;
}

}  // namespace base
