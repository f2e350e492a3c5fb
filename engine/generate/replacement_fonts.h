#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/content/editing/text_replacement.h"
#include "engine/document/document.h"

// Codes for text that takes the place of other text on a page of a document.
namespace tavro {

// Codes for a text in a font of the page, as EncodeTextForFont gives them. One that the document has drawn with has its
// whole program at hand, and keeps the glyphs that were used when it is saved.
bool EncodeForDocumentFont(TTavroPdfDoc& doc, const RunFont& font, std::u16string_view text, std::string& bytes);

// Appends the codes of letters that `font` lacks, in fonts that become resources of the page and are embedded. Of the
// families, the one that would stand in for `font` is taken, else the first that is there; what that lacks too comes
// from the fonts of the system. A word whose letters join or change places is given as a whole, and comes in the
// font's own family where that is there and has it. False when no font has a letter.
bool EncodeInOtherFont(TTavroPdfDoc& doc, TTavroPdfPage& page, std::span<const std::string> families,
                       const RunFont& font, std::u16string_view text, std::vector<CodePiece>& codes);

}  // namespace tavro
