/*
 * Writes a text as a JSON string and reads an array of arrays of strings. The reading functions
 * share one view and shorten it from the front, so each goes on where the last one stopped.
 * ParseJsonRows runs ParseJsonArray inside itself, and a false from a string or an inner array
 * ends the whole reading without rows.
 */
#include "app/forms/model/json.h"

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <utility>

#include "platform/base/text.h"

namespace rireriredor::forms {
namespace {

constexpr std::u16string_view kSpace = u" \n\r\t";
// Paired by position: the sign at an index of the first is written as a backslash and the letter
// at that index of the second.
constexpr std::string_view kEscaped = "\t\n\r\"\\\b\f", kEscapeLetters = "tnr\"\\bf";

// Moves behind the character when it is the next one.
bool Take(std::u16string_view& text, char16_t wanted) {
    text.remove_prefix(std::min(text.find_first_not_of(kSpace), text.size()));
    if (!text.starts_with(wanted)) return false;
    text.remove_prefix(1);
    return true;
}

std::optional<std::u16string> ParseJsonString(std::u16string_view& text) {
    if (!Take(text, u'"')) return {};
    std::u16string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == u'"') {
            text.remove_prefix(i + 1);
            return result;
        }
        // A backslash moves `i` on to the sign behind it. When the text ends there, nothing is
        // added and the missing quote makes the result empty.
        if (text[i] != u'\\' || ++i == text.size()) {
            if (i < text.size()) result += text[i];
        } else if (text[i] == u'u') {
            // Each escape gives one UTF-16 unit, so a surrogate pair written as two escapes comes
            // together in `result`.
            const std::string digits = base::EncodeUtf8(text.substr(i + 1, 4));
            uint16_t unit = 0;
            std::from_chars(digits.data(), digits.data() + digits.size(), unit, 16);
            result += static_cast<char16_t>(unit);
            i += 4;
        } else {
            // Without the test for 0x80 the cast would cut U+0122 to 0x22 and take it for a quote.
            // A sign without an entry, such as a slash, stands for itself.
            const size_t letter = text[i] < 0x80 ? kEscapeLetters.find(static_cast<char>(text[i])) : text.npos;
            result += letter == text.npos ? text[i] : static_cast<char16_t>(kEscaped[letter]);
        }
    }
    return {};
}

// `element` reads one and puts it away.
template <class Element>
bool ParseJsonArray(std::u16string_view& text, Element element) {
    if (!Take(text, u'[')) return false;
    if (Take(text, u']')) return true;
    do {
        // After a comma an element has to follow, so "[[],]" is refused.
        if (!element()) return false;
    } while (Take(text, u','));
    return Take(text, u']');
}

}  // namespace

std::string JsonText(std::u16string_view text) {
    std::string escaped = "\"";
    for (const char c : base::EncodeUtf8(text)) {
        if (const size_t known = kEscaped.find(c); known != kEscaped.npos) {
            escaped += {'\\', kEscapeLetters[known]};
        } else if (static_cast<uint8_t>(c) < 0x20) {
            char code[8];
            std::snprintf(code, sizeof code, "\\u%04x", static_cast<uint8_t>(c));
            escaped += code;
        } else {
            escaped += c;
        }
    }
    return escaped + '"';
}

std::optional<JsonRows> ParseJsonRows(std::u16string_view text) {
    JsonRows rows;
    const bool isRead = ParseJsonArray(text, [&] {
        std::vector<std::u16string>& row = rows.emplace_back();
        return ParseJsonArray(text, [&] {
            std::optional<std::u16string> each = ParseJsonString(text);
            if (each) row.push_back(std::move(*each));
            return each.has_value();
        });
    });
    return isRead ? std::optional(std::move(rows)) : std::nullopt;
}

}  // namespace rireriredor::forms
