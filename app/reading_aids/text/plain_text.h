#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/api/handles.h"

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
// The paragraphs of a page in the order of reading; a row of a table is one.
std::vector<std::u16string> ParagraphsOf(tavro::Handle document, int32_t page);
using TextMeasure = std::function<int(const std::u16string&)>;
std::vector<ReflowLine> BuildReflowLines(const std::vector<std::u16string>& paragraphs, int width,
                                         const TextMeasure& measure);

}  // namespace rireriredor::reading_aids
