#pragma once

#include <memory>
#include <string>
#include <vector>

namespace base {
class InstanceSocket;
}

namespace rireriredor {

// Unless the user wants a window for every start, a second start gives its files to the reader that is running. True
// when that one has taken them.
bool HandOverToRunningReader(const std::vector<std::u16string>& files);

// Opens what the user has chosen in this window: in a tab, or where he wants a window for every document in a new one.
// One that is open already comes to the front.
bool OpenForUser(const std::u16string& path);
bool OpenForUser(const std::vector<std::u16string>& paths);   // the first is shown; false when none could be opened
void SetProgramOfFurtherWindows(const std::string& program);  // without one all documents open in tabs

// Makes this the reader that later starts find. Their files are opened while it lives.
std::unique_ptr<base::InstanceSocket> TakeFilesOfLaterStarts();
void OpenHandedOverFiles();
// Files that came while the window closed. The next reader opens them.
std::vector<std::u16string> FilesThatCameTooLate();

}  // namespace rireriredor
