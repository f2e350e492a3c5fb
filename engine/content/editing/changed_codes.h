#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "engine/content/editing/placed_text.h"
#include "engine/content/editing/text_replacement.h"

namespace tavro {

// A page whose text is edited, and what shows a new one.
struct EditedText {
    const PsrContent& content;
    const PageText& page;
    const TextFlow& flow;
    std::span<const TextCell> cells;
    const TextEncoder& encode;
    const OtherFontEncoder& encodeInOther;
    bool isTraced = false;
};

// The strings that a change touches, with codes of their own fonts, or of others for letters that these lack. Nothing
// when a letter can't be shown.
std::optional<std::vector<StringEdit>> CodesFor(const EditedText& edited, const TextChange& change);
// Shadows, and what is only there to be found, must not go on with the old text.
void AddCopies(const EditedText& edited, const TextChange& change, std::vector<StringEdit>& edits);

// Appends the codes of a word to those of a run.
bool EncodeWord(const EditedText& edited, const TextRun& run, std::u16string_view word, std::vector<CodePiece>& codes);

// Says on standard error which strings change, when TAVRO_PSR_DEBUG is set and there are several; else false.
bool TraceReplacement(std::span<const RunPart> parts, std::u16string_view oldText, std::u16string_view newText);

}  // namespace tavro
