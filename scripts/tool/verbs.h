#pragma once

#include <span>
#include <stdexcept>

// Fails with one line for the user.
class ToolError : public std::runtime_error {
  public:
    using std::runtime_error::runtime_error;
};

using Arguments = std::span<char* const>;

void Render(Arguments arguments);
void Text(Arguments arguments);
void Find(Arguments arguments);
