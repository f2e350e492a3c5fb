#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Where the program's own files go when the usual place can't be written, is full or missing. The usual places stand in
// files.h.
namespace base {

// The user's cache folder or, when it has no room for that many bytes, one that only he can read among the temporary
// files. The first when no place has.
std::string CacheFolderFor(uint64_t bytes);
// All cache folders that there are: files may lie in each.
std::vector<std::string> CacheFolders();

// A folder that the user owns and nobody else can read, made when missing. False when the name is taken by another.
bool MakePrivateFolder(const std::string& path);

// The temporary folders of processes that have been killed. They may hold copies of documents without their passwords.
void RemoveAbandonedFolders();

}  // namespace base
