#pragma once

#include <cmath>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/content/editing/string_edits.h"
#include "engine/content/reading/table_cells.h"
#include "engine/content/reading/text_layout.h"

namespace tavro {

// The bytes that show a text in a font; false when it lacks a character.
using TextEncoder = std::function<bool(const RunFont& font, std::u16string_view text, std::string& bytes)>;
bool EncodeTextForFont(const RunFont& font, std::u16string_view text, std::string& bytes);
// Appends the codes of letters that a font lacks, given in reading order, from other fonts; false when there are none.
using OtherFontEncoder =
    std::function<bool(const RunFont& font, std::u16string_view text, std::vector<CodePiece>& codes)>;

// What a replacement has done to its cell. Places along the line are those on the page before.
struct MovedLine {
    int32_t run = -1;           // one of that line; -1 when nothing has moved
    double from = 0, to = 0;    // of the cell
    double next = HUGE_VAL;     // where the one behind it begins
    double start = 0, end = 0;  // of what has given way
    double before = 0;          // how far what stands in front of the new text has moved,
    double behind = 0;          // and what stands behind it
    struct Part {
        double start, end, way;
    };
    std::vector<Part> rest;  // what stands behind it in the cell, and other columns that it would have run into
};

// Shows another text in place of a stretch of the page's. Only the codes of letters that differ change. Nothing when
// a letter cannot be encoded or when the text belongs to a form or an annotation.
std::optional<std::vector<StringEdit>> ReplaceText(const PsrContent& content, const PageText& page,
                                                   const TextFlow& flow, std::span<const TextCell> cells,
                                                   TextStretch stretch, std::u16string_view newText,
                                                   const TextEncoder& encode,
                                                   const OtherFontEncoder& encodeInOther = {},
                                                   MovedLine* moved = nullptr);

}  // namespace tavro
