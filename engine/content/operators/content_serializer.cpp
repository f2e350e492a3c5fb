/*
 * Turns operands, number operations and edits back into content text. An edited text takes two
 * steps: SortChanges puts the changes in order and reports overlaps, then SerializeContentOps
 * copies the source between them in a single forward pass. That pass does not sort or check, so it
 * depends on SortChanges having returned true.
 */
#include "engine/content/operators/content_serializer.h"

#include <algorithm>

#include "engine/cos/lexer.h"
#include "engine/cos/number_format.h"

namespace tavro {

namespace {

bool IsRegular(char c) {
    const auto byte = static_cast<uint8_t>(c);
    return !IsPdfSpace(byte) && !IsPdfDelimiter(byte);
}

// Two words must not become one.
void Append(std::string& result, std::string_view text) {
    // "q" before "Q" gets a space, "1" before "(a)" does not. A slash at the end counts too, as
    // the word behind it would otherwise become its name.
    if (!result.empty() && !text.empty() && IsRegular(text.front()) &&
        (IsRegular(result.back()) || result.back() == '/')) {
        result += ' ';
    }
    result += text;
}

std::string NameText(std::string_view name) {
    std::string text = "/";
    for (char c : name) {
        // A blank, a delimiter, '#' or a byte outside printable ASCII becomes '#' and two hex
        // digits: "A B" is written /A#20B.
        const bool isPlain = IsRegular(c) && c > ' ' && c <= '~' && c != '#';
        text += isPlain ? std::string(1, c) : "#" + BytesToHex({&c, 1});
    }
    return text;
}

std::string ItemsText(const PsrOperand& container) {
    std::string text;
    for (const PsrOperand& item : container.Items()) text += (text.empty() ? "" : " ") + SerializeOperand(item);
    return text;
}

}  // namespace

std::string EscapeLiteralBytes(std::string_view bytes) {
    // The two strings run in parallel: the place of a byte in the first is that of its letter in
    // the second. A bare carriage return in a literal string would be read back as a line feed.
    constexpr std::string_view kEscaped = "\t\n\r()\\", kLetters = "tnr()\\";
    std::string text;
    for (char byte : bytes) {
        const size_t at = kEscaped.find(byte);
        if (at != std::string_view::npos) text += '\\';
        text += at != std::string_view::npos ? kLetters[at] : byte;
    }
    return text;
}

std::string BytesToHex(std::string_view bytes) {
    std::string text;
    for (char byte : bytes) AppendHex(text, static_cast<uint8_t>(byte), 2);
    return text;
}

std::string SerializeOperand(const PsrOperand& operand) {
    switch (operand.kind) {
        case PsrOperandKind::Number:
            return FormatReal(operand.Number());
        case PsrOperandKind::String:
            return "(" + EscapeLiteralBytes(operand.Text()) + ")";
        case PsrOperandKind::Name:
            return NameText(operand.Text());
        case PsrOperandKind::Boolean:
            return operand.Bool() ? "true" : "false";
        case PsrOperandKind::Array:
            return "[" + ItemsText(operand) + "]";
        case PsrOperandKind::Dictionary:
            return "<<" + ItemsText(operand) + ">>";
        case PsrOperandKind::Null:
            break;
    }
    return "null";
}

std::string SerializeOperation(std::initializer_list<double> operands, PsrOperator op) {
    std::string text;
    for (double value : operands) text += FormatReal(value) + " ";
    return text.append(OperatorKeyword(op));
}

bool SortChanges(std::vector<ContentChange>& changes) {
    std::stable_sort(changes.begin(), changes.end(), [](const ContentChange& a, const ContentChange& b) {
        // At one start the shorter span comes first, so an insertion goes before a replacement.
        return a.start != b.start ? a.start < b.start : a.end < b.end;
    });
    // Two edits may both have to rewrite the marked content that they stand in.
    const auto isSame = [](const ContentChange& a, const ContentChange& b) { return a.start < a.end && a == b; };
    // Only equal replacements collapse into one; equal insertions all stay.
    changes.erase(std::unique(changes.begin(), changes.end(), isSame), changes.end());
    // In sorted order, comparing neighbours is enough. Spans 5 to 9 and 7 to 8 overlap, 5 to 9 and
    // 9 to 12 only touch.
    const auto overlap = [](const ContentChange& a, const ContentChange& b) { return b.start < a.end; };
    return std::adjacent_find(changes.begin(), changes.end(), overlap) == changes.end();
}

std::string SerializeContentOps(const PsrContent& content, std::span<const ContentChange> sorted) {
    const std::string_view source = content.text;
    std::string result;
    size_t at = 0;
    for (const ContentChange& change : sorted) {
        // Replacing bytes 2 to 5 of "q 1 w Q" by "2 w" joins "q ", "2 w" and " Q". A start before
        // `at` would wrap the unsigned length around.
        Append(result, source.substr(at, change.start - at));
        Append(result, change.text);
        at = change.end;
    }
    Append(result, source.substr(at));
    return result;
}

}  // namespace tavro
