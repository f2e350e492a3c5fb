#include "engine/generate/line_breaking.h"

#include <algorithm>

#include "platform/base/text_direction.h"

namespace tavro {
namespace {

constexpr std::u16string_view kParagraphEnds = u"\r\n\u2028\u2029";

bool BelongsToCharacterBefore(char16_t c) {
    return (c & 0xFC00) == 0xDC00 || (c >= 0x300 && c < 0x370) || (c >= 0x64B && c < 0x660) ||
           (c >= 0xFE00 && c < 0xFE10);
}

bool IsIdeographic(char16_t c) {
    return (c >= 0x2E80 && c < 0xA000) || (c >= 0xF900 && c < 0xFB00) || (c >= 0xFF00 && c < 0xFFA0);
}

bool CanBreakBefore(std::u16string_view text, size_t place) {
    constexpr std::u16string_view kClosingSigns = u"\u3001\u3002\u300D\u300F\uFF01\uFF09\uFF0C\uFF1A\uFF1B\uFF1F";
    const char16_t before = text[place - 1], after = text[place];
    if (before == u' ' || after == u' ' || before == u'\t' || after == u'\t') return true;
    if (BelongsToCharacterBefore(after) || kClosingSigns.find(after) != kClosingSigns.npos) return false;
    return IsIdeographic(before) || IsIdeographic(after);
}

// The longest beginning that fits. It is approached from below, so that a line costs the same in a text of any length.
size_t FittingLength(std::u16string_view text, double width, const MeasureText& measure) {
    constexpr double kTolerance = 1e-6;
    const auto fits = [&](size_t length) { return measure(text.substr(0, length)) <= width + kTolerance; };
    size_t low = 0, high = std::min<size_t>(64, text.size());
    while (fits(high)) {
        if (high == text.size()) return high;
        low = high;
        high = std::min(2 * high, text.size());
    }
    while (high - low > 1) {
        const size_t middle = (low + high) / 2;
        (fits(middle) ? low : high) = middle;
    }
    return low;
}

size_t FirstLineLength(std::u16string_view text, double width, const MeasureText& measure) {
    size_t length = FittingLength(text, width, measure);
    if (length == text.size()) return length;
    for (size_t place = length; place > 0; --place) {
        if (CanBreakBefore(text, place)) return place;
    }
    while (length > 0 && BelongsToCharacterBefore(text[length])) --length;
    return length ? length : EndOfCharacter(text, 0);
}

}  // namespace

size_t EndOfCharacter(std::u16string_view text, size_t start) {
    size_t end = start + 1;
    while (end < text.size() && BelongsToCharacterBefore(text[end])) ++end;
    return end;
}

std::vector<TextLine> BreakIntoLines(std::u16string_view text, double width, const MeasureText& measure,
                                     size_t mostLines) {
    std::vector<TextLine> lines;
    while (!text.empty() && lines.size() < mostLines) {
        const size_t end = std::min(text.find_first_of(kParagraphEnds), text.size());
        std::u16string_view paragraph = text.substr(0, end);
        text.remove_prefix(std::min(end + (text.substr(end).starts_with(u"\r\n") ? 2 : 1), text.size()));
        const bool rightToLeft = base::RunsRightToLeft(paragraph);
        const std::vector<uint8_t> levels =
            base::MayRunRightToLeft(paragraph) ? base::DirectionLevels(paragraph) : std::vector<uint8_t>();
        const char16_t* const start = paragraph.data();
        do {
            const size_t length = paragraph.empty() ? 0 : FirstLineLength(paragraph, width, measure);
            std::u16string line(paragraph.substr(0, length));
            line.erase(line.find_last_not_of(u' ') + 1);
            const std::u16string_view source = paragraph.substr(0, line.size());
            paragraph.remove_prefix(length);
            paragraph.remove_prefix(std::min(paragraph.find_first_not_of(u' '), paragraph.size()));
            lines.push_back({std::move(line), paragraph.empty(), source, rightToLeft});
            if (levels.empty()) continue;
            const auto first = levels.begin() + (source.data() - start);
            lines.back().levels.assign(first, first + static_cast<ptrdiff_t>(source.size()));
        } while (!paragraph.empty() && lines.size() < mostLines);
    }
    return lines;
}

}  // namespace tavro
