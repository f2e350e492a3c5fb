/*
 * Turns a change of the page's text into edits of the strings that show it. ReplaceText checks the
 * stretch, gathers what the steps share into one EditedText and tries the changes from ChangesFor
 * in turn. EditsFor makes one of them into edits or gives nothing, and the first that succeeds is
 * the answer.
 */
#include "engine/content/editing/text_replacement.h"

#include <iterator>

#include "engine/content/editing/changed_codes.h"
#include "engine/content/editing/changed_line.h"
#include "engine/content/editing/changed_stretch.h"

namespace tavro {
namespace {

std::optional<std::vector<StringEdit>> EditsFor(const EditedText& edited, const TextChange& change, MovedLine& moved) {
    if (auto column = EditsForColumn(edited, change)) return column;
    std::optional<std::vector<StringEdit>> edits = CodesFor(edited, change);
    if (!edits) return {};
    const std::optional<ReplacedPart> part = FitIntoLine(edited, change, *edits);
    AddCopies(edited, change, *edits);
    // Without a part nothing else on the line is moved, and `moved` stays as it came.
    if (!part) return edits;
    std::vector<StringEdit> all = MoveRestOfLine(edited.content, edited.page, *part, *edits, moved);
    all.insert(all.end(), std::make_move_iterator(edits->begin()), std::make_move_iterator(edits->end()));
    return all;
}

}  // namespace

bool EncodeTextForFont(const RunFont& font, std::u16string_view text, std::string& bytes) {
    return font.face->Encode(text, bytes);
}

std::optional<std::vector<StringEdit>> ReplaceText(const PsrContent& content, const PageText& page,
                                                   const TextFlow& flow, std::span<const TextCell> cells,
                                                   TextStretch stretch, std::u16string_view newText,
                                                   const TextEncoder& encode, const OtherFontEncoder& encodeInOther,
                                                   MovedLine* moved) {
    if (stretch.IsEmpty() || stretch.end > flow.text.size()) return {};
    // Cleared before the first attempt. EditsFor passes it on only once the codes are found, so an
    // attempt that fails leaves nothing in it.
    if (moved) *moved = {};
    const PlacedText text(page, flow);
    const std::u16string_view oldText = text.TextOf(stretch.start, stretch.end);
    const std::vector<RunPart> parts = text.PartsIn(stretch.start, stretch.end);
    if (parts.empty()) return {};
    const EditedText edited{
        content, page, flow, cells, encode, encodeInOther, TraceReplacement(parts, oldText, newText)};
    // No edits are a success here; the empty optional means that the change can't be made.
    if (oldText == newText) return std::vector<StringEdit>();
    MovedLine unused;
    for (const TextChange& change : ChangesFor(page, flow, stretch, newText)) {
        if (auto edits = EditsFor(edited, change, moved ? *moved : unused)) return edits;
    }
    return {};
}

}  // namespace tavro
