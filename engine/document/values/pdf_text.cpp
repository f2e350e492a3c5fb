/*
 * Converts between UTF-16 text and the strings that PDF files hold. Reading tells the encoding by
 * the leading mark and falls back to the single-byte document encoding. Writing prefers single
 * bytes, but only when reading them back gives the same text.
 */
#include "engine/document/values/pdf_text.h"

#include <algorithm>

#include "engine/cos/doc_encoding.h"
#include "platform/base/text.h"

namespace tavro {
namespace {

constexpr std::string_view kUtf16Mark = "\xFE\xFF";

bool HasUtf16Mark(std::string_view bytes) {
    return bytes.starts_with(kUtf16Mark);
}

// `high` and `low` are the places of the two bytes within a pair, so one loop serves both byte
// orders. It skips the two bytes of the mark and drops an odd byte at the end.
std::u16string DecodeUtf16(std::string_view bytes, size_t high, size_t low) {
    std::u16string text;
    for (size_t i = 2; i + 1 < bytes.size(); i += 2) {
        text.push_back(
            static_cast<char16_t>(static_cast<uint8_t>(bytes[i + high]) << 8 | static_cast<uint8_t>(bytes[i + low])));
    }
    return text;
}

// TeX writes the chosen value of a list with a second mark, behind which each letter of ASCII has a zero too many.
std::u16string DecodeAfterTwoMarks(std::string_view bytes) {
    std::string text(kUtf16Mark);
    for (size_t i = 2 * kUtf16Mark.size(); i < bytes.size(); i += 2) {
        // Of 00 00 41 the first zero is skipped and 00 41 is kept, which is "A".
        if (bytes.substr(i, 2) == std::string_view("\0\0", 2)) ++i;
        text += bytes.substr(i, 2);
    }
    return DecodeUtf16(text, 0, 1);
}

// A mark of the language that follows (ISO 32000-2, 7.9.2.2) is no text: a few letters between two escape characters.
std::u16string WithoutLanguageMarks(std::u16string text) {
    constexpr size_t kLongestMark = 6;
    for (size_t begin = 0; (begin = text.find(u'\x1B', begin)) != text.npos;) {
        const size_t end = text.find(u'\x1B', begin + 1);
        // The distance counts one escape character: "enUS" between two gives 5 and goes, while six
        // letters give 7 and stay.
        if (end == text.npos || end - begin > kLongestMark) {
            // A lone escape character stays in the text, and the search goes on behind it.
            ++begin;
        } else {
            text.erase(begin, end - begin + 1);
        }
    }
    return text;
}

}  // namespace

std::string Utf16ToPdfTextString(std::u16string_view text) {
    if (text.empty()) return {};
    std::string bytes = "\xFE\xFF";
    for (const char16_t unit : text) {
        bytes.push_back(static_cast<char>(unit >> 8));
        bytes.push_back(static_cast<char>(unit & 0xFF));
    }
    return bytes;
}

std::string EncodePdfText(std::u16string_view text) {
    const bool fits = std::all_of(text.begin(), text.end(), [](char16_t unit) {
        const bool isUndefined = unit == 0x7F || unit == 0x9F || unit == 0xAD;
        // A byte serves only where its code equals the character's. One character that fails, such
        // as the euro sign at U+20AC, turns the whole string into UTF-16.
        return unit < 0x100 && !isUndefined && DocEncodingUnit(static_cast<uint8_t>(unit)) == unit;
    });
    if (!fits) return Utf16ToPdfTextString(text);
    std::string bytes;
    for (const char16_t unit : text) bytes.push_back(static_cast<char>(unit));
    // Bytes that look like a mark would be read as one.
    return PdfTextToWide(bytes) != text ? Utf16ToPdfTextString(text) : bytes;
}

std::u16string PdfTextToWide(std::string_view bytes) {
    // Has to be asked before the single mark, which such a string begins with too.
    if (HasUtf16Mark(bytes) && HasUtf16Mark(bytes.substr(2))) return DecodeAfterTwoMarks(bytes);
    if (HasUtf16Mark(bytes)) return WithoutLanguageMarks(DecodeUtf16(bytes, 0, 1));
    if (bytes.starts_with("\xFF\xFE")) return DecodeUtf16(bytes, 1, 0);  // some producers write it
    if (bytes.starts_with("\xEF\xBB\xBF")) return WithoutLanguageMarks(base::DecodeUtf8(bytes.substr(3)));
    std::u16string text;
    for (const char c : bytes) text.push_back(DocEncodingUnit(static_cast<uint8_t>(c)));
    return text;
}

std::u16string BytesToWide(std::string_view bytes) {
    std::u16string text;
    for (const char c : bytes) text.push_back(static_cast<uint8_t>(c));
    return text;
}

std::string NarrowPdfText(const std::string& bytes) {
    return HasUtf16Mark(bytes) ? EncodePdfText(PdfTextToWide(bytes)) : bytes;
}

std::string EscapePdfLiteral(std::string_view bytes) {
    std::string escaped;
    for (const char c : bytes) {
        // A bare bracket could end the string early, and readers take a bare carriage return for a
        // line feed, so both line ends are written as letters behind a backslash.
        if (c == '\n' || c == '\r' || c == '(' || c == ')' || c == '\\') escaped += '\\';
        escaped += c == '\n' ? 'n' : c == '\r' ? 'r' : c;
    }
    return escaped;
}

}  // namespace tavro
