#pragma once

#include <string>

namespace rireriredor {

// The part behind the last separator; the whole path when it has none.
std::u16string FileNameOfPath(const std::u16string& path);
// Whether both name one file, however they are written. Names that differ in case are two files.
bool SameFile(const std::u16string& a, const std::u16string& b);
// As seen from the root of the file system, so that it holds for the next run too.
std::u16string AbsolutePath(const std::u16string& path);

}  // namespace rireriredor
