#include "engine/content/text_replacement.h"

#include <algorithm>
#include <map>

#include "engine/content/text_selection.h"
#include "platform/base/text.h"

namespace tavro {

namespace {

// Units of a run that make room for a text.
struct RunEdit {
    RunPart part;
    std::u16string text;
};

// Right-to-left text stands in its run from its last letter to the first, but for the numbers and Latin words in it.
std::u16string AsDrawn(std::u16string_view text) {
    std::u16string drawn(text);
    if (std::none_of(text.begin(), text.end(), IsRightToLeft)) return drawn;
    std::reverse(drawn.begin(), drawn.end());
    const auto isLeftToRight = [](char16_t c) { return c < 0x590 && base::IsLetterOrDigit(c); };
    for (auto at = drawn.begin(); at != drawn.end();) {
        const auto first = std::find_if(at, drawn.end(), isLeftToRight);
        at = std::find_if_not(first, drawn.end(), isLeftToRight);
        std::reverse(first, at);
    }
    return drawn;
}

// What the new text changes: the letters between those that both begin and end with.
std::optional<std::vector<RunEdit>> EditsFor(std::u16string_view oldText, std::span<const TextPlace> places,
                                             std::u16string_view newText) {
    const size_t shorter = std::min(oldText.size(), newText.size());
    size_t same = 0, sameEnd = 0;
    while (same < shorter && oldText[same] == newText[same]) ++same;
    while (sameEnd < shorter - same && oldText[oldText.size() - 1 - sameEnd] == newText[newText.size() - 1 - sameEnd]) {
        ++sameEnd;
    }
    const std::u16string_view added = newText.substr(same, newText.size() - same - sameEnd);
    const size_t end = places.size() - sameEnd;

    std::vector<RunEdit> edits;
    for (const RunPart& part : PartsOf(places.subspan(same, end - same))) {
        edits.push_back({part, edits.empty() ? AsDrawn(added) : std::u16string()});
    }
    if (!edits.empty() || added.empty()) return edits;

    // No letter gives way: the text goes behind the one before it, or in front of the next one when there is a blank
    // between that no run holds.
    const auto insertAt = [&](size_t place, bool behind) {
        const int32_t unit = places[place].unit + (behind != IsRightToLeft(oldText[place]) ? 1 : 0);
        return std::vector<RunEdit>{{{places[place].run, unit, unit}, AsDrawn(added)}};
    };
    if (same > 0 && places[same - 1].run >= 0) return insertAt(same - 1, true);
    for (size_t i = same; i < places.size(); ++i) {
        if (places[i].run >= 0) return insertAt(i, false);
    }
    for (size_t i = same; i-- > 0;) {
        if (places[i].run >= 0) return insertAt(i, true);
    }
    return {};
}

const PsrOperand* StringOf(const PsrContent& content, const TextRun& run) {
    if (run.opIndex < 0) return nullptr;
    const PsrOp& op = content.ops[static_cast<size_t>(run.opIndex)];
    const size_t operand = op.op == PsrOperator::NextLineShowSpaced ? 2 : 0;
    if (operand >= op.operands.size()) return nullptr;
    if (op.operands[operand].kind == PsrOperandKind::String) return &op.operands[operand];
    int32_t index = 0;
    for (const PsrOperand& item : op.operands[operand].Items()) {
        if (item.kind == PsrOperandKind::String && index++ == run.stringIndex) return &item;
    }
    return nullptr;
}

// The bytes in a string that an edit replaces, and those that it puts there.
struct ByteEdit {
    size_t start, end;
    std::string bytes;
};

std::optional<ByteEdit> Encode(const TextRun& run, const RunEdit& edit) {
    const auto from = static_cast<size_t>(edit.part.from), to = static_cast<size_t>(edit.part.to);
    const auto offset = static_cast<size_t>(run.rawStart);
    const std::vector<CodePlace> codes = CodesOf(run);
    size_t first = 0;  // the code that holds the first unit, or that an insertion goes in front of
    while (first + 1 < codes.size() && codes[first + 1].unit <= from) ++first;
    size_t last = first;
    while (last + 1 < codes.size() && codes[last].unit < to) ++last;

    // Of a ligature that is changed in part the other letters are written anew.
    const std::u16string text =
        std::u16string(run.text.substr(codes[first].unit, from - codes[first].unit)) + edit.text +
        std::u16string(to < codes[last].unit ? run.text.substr(to, codes[last].unit - to) : u"");
    ByteEdit result{offset + codes[first].byte, offset + codes[last].byte, {}};
    if (!run.font->Encode(text, result.bytes)) return {};
    return result;
}

}  // namespace

std::optional<std::vector<ContentChange>> ReplaceText(const PsrContent& content, const PageText& page,
                                                      std::u16string_view oldText, std::span<const TextPlace> places,
                                                      std::u16string_view newText) {
    const auto edits = EditsFor(oldText, places, newText);
    if (!edits) return {};
    std::map<const PsrOperand*, std::vector<ByteEdit>> strings;
    for (const RunEdit& edit : *edits) {
        const TextRun& run = page.runs[static_cast<size_t>(edit.part.run)];
        const PsrOperand* string = StringOf(content, run);
        auto bytes = string ? Encode(run, edit) : std::nullopt;
        if (!bytes) return {};
        strings[string].push_back(std::move(*bytes));
    }

    std::vector<ContentChange> changes;
    for (auto& [string, byteEdits] : strings) {
        std::string bytes(string->Text());
        std::sort(byteEdits.begin(), byteEdits.end(),
                  [](const ByteEdit& a, const ByteEdit& b) { return a.start > b.start; });
        for (const ByteEdit& edit : byteEdits) bytes.replace(edit.start, edit.end - edit.start, edit.bytes);
        changes.push_back({string->start, string->end, StringOperand(bytes, content.text[string->start] == '<')});
    }
    return changes;
}

}  // namespace tavro
