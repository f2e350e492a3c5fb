/*
 * Reads the metrics text line by line into one AfmMetrics. Character lines go to ReadCharacter,
 * which fills the width table; other lines are matched against a few header keys, and unknown ones
 * are passed over. The first and last character are derived from the finished table at the end.
 */
#include "engine/fonts/type1/afm_metrics.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "platform/base/numbers.h"
#include "platform/base/text_fields.h"

namespace tavro {

namespace {

std::vector<std::string_view> Words(std::string_view text) {
    std::vector<std::string_view> words;
    while (!text.empty()) {
        const std::string_view word = base::TakeUpTo(text, " \t");
        if (!word.empty()) words.push_back(word);
    }
    return words;
}

// Some files give fractions where the format has whole numbers.
std::optional<int32_t> Number(std::string_view word) {
    const std::optional<double> value = base::ParseReal(word);
    // The bound comes before the cast, as a value beyond int32_t has no defined conversion.
    if (!value || std::abs(*value) > 1e6) return std::nullopt;
    return static_cast<int32_t>(std::nearbyint(*value));
}

// "C 32 ; WX 250 ; N space ; B 0 0 0 0 ;"
void ReadCharacter(std::string_view line, AfmMetrics& metrics) {
    std::optional<int32_t> code, width;
    while (!line.empty()) {
        const std::vector<std::string_view> words = Words(base::TakeUpTo(line, ";"));
        if (words.size() < 2) continue;
        if (base::EqualsNoCaseAsciiCStr(words[0], "C")) code = Number(words[1]);
        if (base::EqualsNoCaseAsciiCStr(words[0], "WX")) width = Number(words[1]);
    }
    // Code -1 marks a character outside the encoding, which has no slot in the table. A coded
    // character without a readable width gets 0 and so still counts as present.
    if (!code || *code < 0 || *code > 255) return;
    metrics.widths[static_cast<size_t>(*code)] = width.value_or(0);
}

}  // namespace

AfmMetrics ParseAfm(std::string_view text) {
    AfmMetrics metrics;
    metrics.widths.fill(-1);
    // The rows hold references, so assigning to `row.value` writes straight into `metrics`.
    const struct {
        std::string_view key;
        int32_t& value;
    } keys[] = {{"Ascender", metrics.ascender},
                {"Descender", metrics.descender},
                {"CapHeight", metrics.capHeight},
                {"ItalicAngle", metrics.italicAngle}};
    while (!text.empty()) {
        const std::string_view line = base::TakeUpTo(text, "\r\n");
        // The space keeps "CapHeight" and other keys with the same initial out of this branch.
        if (line.starts_with("C ")) {
            ReadCharacter(line, metrics);
            continue;
        }
        const std::vector<std::string_view> words = Words(line);
        if (words.size() < 2) continue;
        for (const auto& row : keys) {
            // An unreadable number leaves the earlier value in place.
            if (base::EqualsNoCaseAsciiCStr(words[0], row.key)) row.value = Number(words[1]).value_or(row.value);
        }
        if (words.size() >= 5 && base::EqualsNoCaseAsciiCStr(words[0], "FontBBox")) {
            for (size_t i = 0; i < 4; ++i) metrics.fontBBox[i] = Number(words[i + 1]).value_or(0);
        }
    }
    const auto hasWidth = [](int32_t width) { return width >= 0; };
    const auto& widths = metrics.widths;
    const auto first = std::find_if(widths.begin(), widths.end(), hasWidth);
    if (first != widths.end()) {
        metrics.firstChar = static_cast<int32_t>(first - widths.begin());
        // With widths for 32 to 126, the reverse search passes 129 empty slots, and 255 - 129
        // gives 126.
        metrics.lastChar =
            255 - static_cast<int32_t>(std::find_if(widths.rbegin(), widths.rend(), hasWidth) - widths.rbegin());
    }
    return metrics;
}

}  // namespace tavro
