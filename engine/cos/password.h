#pragma once

#include <string>

namespace tavro {

// The bytes that stand for a typed password in a file, from its UTF-8 text. Revisions 2 to 4 use one byte for a
// character where they can; 5 and 6 use UTF-8 in which characters that look alike have become the same.
std::string PreparePassword(const std::string& utf8, int revision);

}  // namespace tavro
