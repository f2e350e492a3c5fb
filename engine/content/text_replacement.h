#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/content/content_serializer.h"
#include "engine/content/text_layout.h"

namespace tavro {

// Codes of a shown string that give way to others.
struct StringEdit {
    int32_t run = 0;
    size_t start = 0, end = 0;  // in its bytes
    // One, or the words of a text whose font has no blank: a gap is left between them.
    std::vector<std::string> codes;
    bool closesGap = false;  // the numbers in front of the string go
};

// The bytes that show a text in a font; false when it lacks a character.
using TextEncoder = std::function<bool(const RunFont& font, std::u16string_view text, std::string& bytes)>;
bool EncodeTextForFont(const RunFont& font, std::u16string_view text, std::string& bytes);

// Shows another text in place of a stretch of the page's, with the fonts that are there. Only the codes of letters
// that differ change. Nothing when a font lacks a character or when the text belongs to a form or an annotation.
std::optional<std::vector<StringEdit>> ReplaceText(const PsrContent& content, const PageText& page,
                                                   const TextFlow& flow, TextStretch stretch,
                                                   std::u16string_view newText, const TextEncoder& encode);

// What the edits of any number of replacements do to the content; nothing when two of them touch the same code.
std::optional<std::vector<ContentChange>> SpliceStrings(const PsrContent& content, const PageText& page,
                                                        std::vector<StringEdit> edits);

}  // namespace tavro
