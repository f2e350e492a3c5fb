#pragma once

#include <string>

// How a program makes itself known to the user's desktop (Desktop Entry Specification, xdg-mime).
namespace base {

std::string ProgramPath();  // of the running executable; empty when the system does not tell

struct DesktopEntry {
    std::string id;  // names its files
    std::string name, description;
    std::string program;   // gets the files to open as arguments
    std::string mimeType;  // that it opens
    std::string iconSvg;
};

// Writes the entry and its icon into the user's data folder. After a failure `error` says why.
bool InstallDesktopEntry(const DesktopEntry& entry, std::string* error = nullptr);
bool MakeDefaultProgram(const DesktopEntry& entry);
// Whether the entry's program opens the user's files. Not when the installed entry starts another one: this may have
// been moved.
bool IsDefaultProgram(const DesktopEntry& entry);

}  // namespace base
