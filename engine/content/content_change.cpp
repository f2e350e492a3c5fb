/*
 * Turns a list of byte changes into new content. SortChanges must come first and return true:
 * ApplyChanges copies what lies between one change and the next, and with overlapping ones
 * change.start - at would wrap below zero. StringOperand writes bytes in a form that such a change
 * can insert.
 */
#include "engine/content/content_change.h"

#include <algorithm>

#include "engine/cos/lexer.h"

namespace tavro {

namespace {

bool IsRegular(char c) {
    const auto byte = static_cast<uint8_t>(c);
    return !IsPdfSpace(byte) && !IsPdfDelimiter(byte);
}

// Two words must not become one.
void Append(std::string& result, std::string_view text) {
    // Taking " 1 w " out of "q 1 w Q" gives "q Q", not "qQ".
    if (!result.empty() && !text.empty() && IsRegular(result.back()) && IsRegular(text.front())) result += ' ';
    result += text;
}

}  // namespace

bool SortChanges(std::vector<ContentChange>& changes) {
    std::stable_sort(changes.begin(), changes.end(), [](const ContentChange& a, const ContentChange& b) {
        // At one start the shorter comes first, so an insertion stands before a replacement at the
        // same place and doesn't count as an overlap.
        return a.start != b.start ? a.start < b.start : a.end < b.end;
    });
    return std::adjacent_find(changes.begin(), changes.end(), [](const ContentChange& a, const ContentChange& b) {
               // After a change from 2 to 5, one from 5 passes and one from 4 doesn't.
               return b.start < a.end;
           }) == changes.end();
}

std::string ApplyChanges(std::string_view content, const std::vector<ContentChange>& sorted) {
    std::string result;
    result.reserve(content.size() + 200);
    size_t at = 0;
    for (const ContentChange& change : sorted) {
        Append(result, content.substr(at, change.start - at));
        Append(result, change.text);
        at = change.end;
    }
    Append(result, content.substr(at));
    return result;
}

std::string StringOperand(std::string_view bytes, bool asHex) {
    std::string text(1, asHex ? '<' : '(');
    for (char byte : bytes) {
        if (asHex) {
            constexpr char kDigits[] = "0123456789ABCDEF";
            text += kDigits[static_cast<uint8_t>(byte) >> 4];
            text += kDigits[static_cast<uint8_t>(byte) & 15];
        } else if (byte == '\r') {
            text += "\\r";  // a bare one would be read as a line feed
        } else {
            if (byte == '(' || byte == ')' || byte == '\\') text += '\\';
            text += byte;
        }
    }
    return text + (asHex ? '>' : ')');
}

}  // namespace tavro
