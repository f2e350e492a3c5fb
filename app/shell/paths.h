#pragma once

#include <string>
#include <string_view>

namespace rireriredor {

// The part behind the last separator; the whole path when it has none.
std::u16string FileNameOfPath(const std::u16string& path);
std::u16string FolderOf(const std::u16string& path);  // without the last separator; "." when there is none
std::u16string InFolder(const std::u16string& folder, const std::u16string& name);
std::string ExtensionOf(const std::u16string& path);  // lower case with its dot, or empty
// A name that has no dot but its first keeps it.
std::u16string WithoutExtension(const std::u16string& path);
bool FileExists(const std::u16string& path);  // false for a folder
// Whether two paths name one file, however they are written. Names that differ in case are two files.
bool SameFile(const std::u16string& a, const std::u16string& b);
// Whether what is written under one name is there under the other: a hard link keeps the old content.
bool SameName(const std::u16string& a, const std::u16string& b);
// A dot can stand in any name: "Auszug 31.03.2026".
std::u16string WithoutPdfExtension(const std::u16string& path);
// The name for what is made of a file, without its extension and with room for another ending: names can be as long as
// file systems take them.
std::u16string StemForCopies(const std::u16string& path);
// Whether a file was made by the program and is kept in the user's cache: a summary, the manual, an attachment that was
// opened. It is tidied away one day, and nobody looks for his work there.
bool IsMadeByProgram(const std::u16string& path);
// A path as seen from the root of the file system, so that it holds for the next run too.
std::u16string AbsolutePath(const std::u16string& path);
// Settings keep valid text only. The bytes of a name that are not UTF-8 (see base::DecodePath) have characters of
// Unicode's private area there.
std::u16string PathForSettings(std::u16string_view path);
std::u16string PathFromSettings(std::u16string_view path);

}  // namespace rireriredor
