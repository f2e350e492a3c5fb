#pragma once

#include <string_view>

namespace tavro {

// A file that was packed into the program when it was built, by the name it got there; empty when there is none.
// Unpacked when it is first asked for, by whichever thread comes first, and valid for the life of the process.
std::string_view PackedFile(std::string_view name);

}  // namespace tavro
