#pragma once

#include <string>

// The reader writes its own manual, from the tables that make its ribbon, so that it tells of what the program has.
namespace rireriredor {

// Finds the manual that ships in a folder "docs" near the program; else the one in the user's cache, which is written
// when it is missing or older than the program. Either output may be null.
bool LocateUserManual(std::u16string* path, std::u16string* error);
bool GenerateUserManual(const std::u16string& path, std::u16string* error);
std::u16string ManualCachePath();

}  // namespace rireriredor
