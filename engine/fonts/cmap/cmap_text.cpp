/*
 * Reads a section's tokens one by one from a single position that all methods share. They skip
 * blanks and comments through Peek first, and a token of another kind stays in place, so a caller
 * can try one kind after another or end its loop at the first failure.
 */
#include "engine/fonts/cmap/cmap_text.h"

#include <algorithm>

#include "engine/cos/number_format.h"

namespace tavro {

char CMapSection::Peek() {
    while (position_ < text_.size()) {
        const char c = text_[position_];
        if (static_cast<unsigned char>(c) > ' ' && c != '%') return c;
        // A comment is skipped up to its line break, which the next round passes as a blank.
        position_ = c == '%' ? std::min(text_.find_first_of("\r\n", position_), text_.size()) : position_ + 1;
    }
    return '\0';
}

bool CMapSection::Take(char c) {
    // Peek also gives 0 at the end, so the position is checked lest a wanted 0 match there.
    if (Peek() != c || position_ >= text_.size()) return false;
    ++position_;
    return true;
}

// Whatever is no digit between the brackets is passed over.
template <class Use>
bool CMapSection::TakeDigits(Use&& use) {
    if (!Take('<')) return false;
    for (; position_ < text_.size(); ++position_) {
        if (text_[position_] == '>') {
            ++position_;
            break;
        }
        if (const int digit = HexDigitValue(text_[position_]); digit >= 0) use(static_cast<uint32_t>(digit));
    }
    return true;
}

bool CMapSection::TakeHex(uint32_t& value, int& digits) {
    value = 0;
    digits = 0;
    const bool isHex = TakeDigits([&](uint32_t digit) {
        // Higher digits are shifted out, which leaves the last eight.
        value = value << 4 | digit;
        ++digits;
    });
    return isHex && digits > 0;
}

// Some producers leave out leading zeros of a single character, "<41>".
bool CMapSection::TakeText(std::u16string& text) {
    text.clear();
    uint32_t unit = 0;
    int digits = 0;
    const bool isHex = TakeDigits([&](uint32_t digit) {
        unit = unit << 4 | digit;
        if (++digits % 4 != 0) return;
        text.push_back(static_cast<char16_t>(unit));
        unit = 0;
    });
    // "<41>" becomes the unit 0x0041, but one to three digits left over behind a full unit are
    // dropped.
    if (digits > 0 && digits < 4) text.push_back(static_cast<char16_t>(unit));
    return isHex;
}

bool CMapSection::TakeNumber(uint32_t& value) {
    value = 0;
    const char first = Peek();
    if (first < '0' || first > '9') return false;
    for (; position_ < text_.size() && text_[position_] >= '0' && text_[position_] <= '9'; ++position_) {
        // A number too large for 32 bits wraps around.
        value = value * 10 + static_cast<uint32_t>(text_[position_] - '0');
    }
    return true;
}

bool CMapSection::TakeValue(uint32_t& value) {
    int digits = 0;
    // TakeNumber stops in front of a bracket, so TakeHex can still take it.
    return TakeNumber(value) || TakeHex(value, digits);
}

bool CMapSection::TakeName(std::string_view& name) {
    if (!Take('/')) return false;
    const size_t end = std::min(text_.find_first_of(" \t\r\n/<[]", position_), text_.size());
    name = text_.substr(position_, end - position_);
    position_ = end;
    return true;
}

}  // namespace tavro
