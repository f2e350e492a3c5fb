#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

// The text of pages without their layout.
namespace rireriredor::reading_aids {

struct TextCounts {
    int64_t words = 0, withSpaces = 0, withoutSpaces = 0;
    int64_t lines = 0;  // that are not blank

    void Add(std::u16string_view text);
};
void ShowWordCount();

struct ReflowLine {
    std::u16string text;
    bool endsParagraph = false;
    friend bool operator==(const ReflowLine&, const ReflowLine&) = default;
};
// Joins the lines of a page into paragraphs, which end at blank lines and at short lines that end a sentence, and wraps
// those at `width`.
using TextMeasure = std::function<int(const std::u16string&)>;
std::vector<ReflowLine> BuildReflowLines(std::u16string_view text, int width, const TextMeasure& measure);

}  // namespace rireriredor::reading_aids
