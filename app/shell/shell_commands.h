#pragma once

#include <cstdint>

// Commands below 40: those of the shell itself.
namespace rireriredor {

constexpr int32_t kFirstPackageCommand = 40;

void RunShellCommand(int32_t command);
bool IsShellCommandEnabled(int32_t command);
bool IsShellCommandChecked(int32_t command);

void SetNightMode(bool dark);  // and remembers it

}  // namespace rireriredor
