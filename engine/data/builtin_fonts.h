#pragma once

#include <string>
#include <string_view>

namespace tavro {

// TrueType programs inside the engine that stand in for the Arial, Times New Roman, Courier New and Calibri families.
// A program is unpacked when it is first asked for and stays: the views below are valid for the life of the process.

constexpr int kStyleBold = 1;
constexpr int kStyleItalic = 2;

// The family in lower case with its usual aliases undone; style words behind a "-" are added to `style`.
std::string NormalizeFontName(std::string_view name, int& style);

// The key of the family's program, such as "TAVRO_FNT_ARIALBD"; empty when there is none.
std::string_view PickBuiltinFontKey(std::string_view family, int style);
std::string_view LoadBuiltinFallbackFont(std::string_view key);
std::string_view LoadBuiltinFont(std::string_view family, int style);
// Loads a font by the file name that its family has elsewhere, "arialbd.ttf"; folders in front of it do not matter.
std::string_view LoadBuiltinFontFile(std::string_view path);

}  // namespace tavro
