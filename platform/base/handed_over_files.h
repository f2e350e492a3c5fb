#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Files that come out of a document and go to other programs.
namespace base {

// A folder of that name in the user's cache, for the user alone. The programs that are handed its files read them in
// their own time, so the files stay until RemoveOldHandOvers finds them a day old. What somebody has changed or saved
// there is his, and stays for good: RememberAsMade is called for every file that may go. The folder has room for that
// many bytes, if any place has.
std::string HandOverFolder(std::string_view name, uint64_t bytes = 0);
void RemoveOldHandOvers(std::string_view name);
void RememberAsMade(const std::string& path);
bool IsAsMade(const std::string& path);  // or not there

// Writes a file that only the user can read, and nobody can run.
bool WritePrivateFile(const std::string& path, std::string_view data);

// Marks a file as coming from the internet, in the extended attribute that file servers take for the zone mark. Nothing
// happens on a file system without such attributes.
void WriteZoneIdentifier(const std::string& path);

}  // namespace base
