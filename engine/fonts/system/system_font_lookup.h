#pragma once

#include <span>
#include <string>
#include <string_view>

#include "platform/base/system_fonts.h"

namespace tavro {

// From a family and a style (kStyleBold, kStyleItalic) to the file of that very family. Its path is empty when there is
// none; `bold` and `italic` are clear where only the plain face was found. Nothing is remembered; any thread.

// Looks into the "Fonts" folder under the one that WINDIR names, where that is set, and then asks the system.
base::FontFile FindSystemFontFile(std::string_view family, int style);
// Looks into the folders themselves, and then into those below them.
base::FontFile FindFontInDirectories(std::span<const std::string> directories, std::string_view family, int style);

// The bytes of a font by its file name, "arial.ttf": from the "Fonts" folder under the one that SystemRoot names, from
// the fonts of the system, or the program inside the engine that stands in for it. Empty when there is none.
std::string ReadWindowsFontFile(std::string_view fileName);

}  // namespace tavro
