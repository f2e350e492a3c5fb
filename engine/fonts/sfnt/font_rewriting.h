#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace tavro {

// Changes to the names and encodings of a TrueType program, for subsets and for programs that go to the system's font
// engine. What can't be changed, or need not be, comes back as it is. Collections are not opened.

// Six letters that follow from the bytes.
std::string MakeNameTag(std::string_view bytes);

// A name table with "tag+" in front of the names that tell the font apart. Keeps only the English ones.
std::string RewriteNameTable(std::string_view name, std::string_view tag);
std::string ReplaceNameTable(std::string_view font, std::string_view tag);  // the whole program with that table
// The family that the program names, by the low bytes of its characters; empty when it names none.
std::string SfntFamilyName(std::string_view font);

// Where the codes of a font without Unicode stand.
constexpr uint32_t kPrivateUseCodes = 0xF000;

// Whether the program has a Windows Unicode encoding.
bool SelectMsCmapSubtable(std::string_view font);
// Gives a program without any Windows encoding one in which the private codes reach what its own codes reach, or its
// first glyphs when it has no codes at all.
std::string ReplaceCmapTable(std::string_view font);
// A whole cmap table of the latter kind.
std::string PrivateUseCmap(uint32_t glyphCount);

}  // namespace tavro
