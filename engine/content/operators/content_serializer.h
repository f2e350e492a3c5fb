#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/content/operators/content_ops.h"

namespace tavro {

// Bytes as what stands between the parentheses or the angle brackets of a string.
std::string EscapeLiteralBytes(std::string_view bytes);
std::string BytesToHex(std::string_view bytes);

// A value as content text. Parsing it gives the value again, numbers to 15 digits.
std::string SerializeOperand(const PsrOperand& operand);
// An operation of numbers, without a line end.
std::string SerializeOperation(std::initializer_list<double> operands, PsrOperator op);

// A change to the bytes of a content text, by the spans that its operations and operands carry.
struct ContentChange {
    uint32_t start, end;  // the bytes that `text` takes the place of; none for an insertion
    std::string text;
    friend bool operator==(const ContentChange&, const ContentChange&) = default;
};

// False when two changes touch the same bytes. Insertions at one place keep their order.
bool SortChanges(std::vector<ContentChange>& changes);

// The content text with the changes in it. Whatever they do not touch is written back from its source byte for byte,
// inline images, property lists, comments and unknown operators included.
std::string SerializeContentOps(const PsrContent& content, std::span<const ContentChange> sorted);

}  // namespace tavro
