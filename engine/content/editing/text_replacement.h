#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/content/operators/content_serializer.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// A part of what a new text is shown with.
struct CodePiece {
    std::string bytes = {};
    std::string fontAlias = {};  // among the page's resources; empty for the font of the text around it
    double scale = 1;            // of another font, whose letters may be higher or lower
    double width = 0;            // of codes in another font, in parts of the size of the text around
    double number = 0;           // behind the codes, as a TJ array has it
};

// Codes of a shown string that give way to others.
struct StringEdit {
    int32_t run = 0;
    size_t start = 0, end = 0;  // in its bytes
    std::vector<CodePiece> codes;
    bool closesGap = false;  // the numbers in front of the string go
};

// The bytes that show a text in a font; false when it lacks a character.
using TextEncoder = std::function<bool(const RunFont& font, std::u16string_view text, std::string& bytes)>;
bool EncodeTextForFont(const RunFont& font, std::u16string_view text, std::string& bytes);
// Appends the codes of letters that a font lacks, given in reading order, from other fonts; false when there are none.
using OtherFontEncoder =
    std::function<bool(const RunFont& font, std::u16string_view text, std::vector<CodePiece>& codes)>;

// What a replacement has done to the rest of its line. Places along the line are those on the page before.
struct MovedLine {
    int32_t run = -1;  // one of that line; -1 when nothing has moved
    double from = 0, to = 0, by = 0;
    bool isLeftward = false;          // the text in front of the new one has moved, not that behind it
    std::optional<double> kept = {};  // where a text begins that has got a new beginning
};

// Shows another text in place of a stretch of the page's. Only the codes of letters that differ change. Nothing when
// a letter cannot be encoded or when the text belongs to a form or an annotation.
std::optional<std::vector<StringEdit>> ReplaceText(const PsrContent& content, const PageText& page,
                                                   const TextFlow& flow, TextStretch stretch,
                                                   std::u16string_view newText, const TextEncoder& encode,
                                                   const OtherFontEncoder& encodeInOther = {},
                                                   MovedLine* moved = nullptr);

// What the edits of any number of replacements do to the content; nothing when two of them touch the same code.
std::optional<std::vector<ContentChange>> SpliceStrings(const PsrContent& content, const PageText& page,
                                                        std::vector<StringEdit> edits);

}  // namespace tavro
