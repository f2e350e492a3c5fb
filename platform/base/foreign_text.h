#pragma once

#include <cstddef>
#include <string>
#include <string_view>

// Names of files, certificates and attachments, and all else that others have written, may hold lines of their own, or
// signs that turn the order of what stands beside them. In a question they would speak with the program's voice.
namespace base {

constexpr size_t kLongestInLine = 260;
// Fit for a question, a list or a title: one line, in its order. Of a longer text the middle is left out, since a name
// says with its end what it is.
std::u16string OneLine(std::u16string_view foreign, size_t longest = kLongestInLine);

// A whole message, which has line feeds of its own: all other signs that begin lines or turn the order go.
std::u16string WithOwnLinesOnly(std::u16string_view message);

}  // namespace base
