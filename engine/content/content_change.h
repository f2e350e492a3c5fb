#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace tavro {

// Changes to a page are changes to the bytes of its content: whatever an edit does not mean to touch stays as it was
// written, inline images, comments and unknown operators included.
struct ContentChange {
    uint32_t start, end;  // the bytes that `text` takes the place of; none for an insertion
    std::string text;
};

// False when two changes touch the same bytes. Insertions at one place keep their order.
bool SortChanges(std::vector<ContentChange>& changes);
std::string ApplyChanges(std::string_view content, const std::vector<ContentChange>& sorted);

// Bytes as a string operand, in angle brackets or in parentheses.
std::string StringOperand(std::string_view bytes, bool asHex);

}  // namespace tavro
