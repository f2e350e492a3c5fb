#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/content/operators/content_serializer.h"
#include "engine/content/reading/text_layout.h"

// Changes of shown strings, and what they do to the page's content.
namespace tavro {

// A part of what a new text is shown with.
struct CodePiece {
    std::string bytes = {};
    std::string fontAlias = {};  // among the page's resources; empty for the font of the text around it
    double scale = 1;            // of another font, whose letters may be higher or lower
    double size = 1;             // of small capitals, in parts of the size of the text around
    double width = 0;            // of codes in another font, in parts of the size of the text around
    double number = 0;           // behind the codes, as a TJ array has it in the font of the text around
    double rise = 0;             // above the line, in parts of the size of the text around
    // What this piece and those behind it show together, up to one that ends it: glyphs of a word in which letters join
    // or change places don't say that by themselves.
    std::u16string actualText = {};
    bool endsActualText = false;
};

// Codes of a shown string that give way to others.
struct StringEdit {
    int32_t run = 0;
    size_t start = 0, end = 0;  // in its bytes
    std::vector<CodePiece> codes;
    bool closesGap = false;  // the numbers in front of the string go
};

// What the edits of any number of replacements do to the content; nothing when two of them touch the same code.
std::optional<std::vector<ContentChange>> SpliceStrings(const PsrContent& content, const PageText& page,
                                                        std::vector<StringEdit> edits);

}  // namespace tavro
