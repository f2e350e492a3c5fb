/*
 * Puts a program's entry and icon under the user's data folder, and runs xdg-mime to make the
 * program the default for a MIME type or to ask whether it is. Installing and checking build the
 * entry's path and text with the same functions, so the check notices an installed file that
 * differs in a single byte. xdg-mime gets the entry's file name and not its path.
 */
#include "platform/base/desktop_entry.h"

#include <cstdlib>
#include <filesystem>
#include <string_view>

#include "platform/base/files.h"
#include "platform/base/process.h"

namespace base {
namespace {

std::string DataHome() {
    const char *data = std::getenv("XDG_DATA_HOME"), *home = std::getenv("HOME");
    // An empty or relative XDG_DATA_HOME, such as "data", is passed over, and .local/share under
    // HOME is taken.
    return data && *data == '/' ? data : JoinPath(home ? home : "/", ".local/share");
}

std::string FileNameOf(const DesktopEntry& entry) {
    return entry.id + ".desktop";
}

std::string EntryPath(const DesktopEntry& entry) {
    return JoinPath(DataHome(), "applications/" + FileNameOf(entry));
}

// Quoted where it has to be, since not every launcher knows quotes; then escaped as every value of the file is.
std::string ExecArgument(std::string_view argument) {
    const bool isQuoted = argument.find_first_of(" \t\n\r\"'\\><~|&;$*?#()`") != std::string_view::npos;
    std::string text;
    for (const char c : argument) {
        // Two layers of escaping meet here: `$` is written as `\\$`, which the file's own
        // unescaping turns into `\$` inside the quotes. A backslash becomes four.
        if (c == '"' || c == '`' || c == '$' || c == '\\') text += "\\\\";
        text += c == '\\' ? "\\\\" : c == '%' ? "%%" : c == '\n' ? "\\n" : c == '\r' ? "\\r" : std::string(1, c);
    }
    return isQuoted ? '"' + text + '"' : text;
}

std::string EntryText(const DesktopEntry& entry) {
    return "[Desktop Entry]\nType=Application\nName=" + entry.name + "\nComment=" + entry.description +
           "\nExec=" + ExecArgument(entry.program) + " %F\nIcon=" + entry.id + "\nMimeType=" + entry.mimeType +
           ";\nCategories=Office;Viewer;\nTerminal=false\nStartupNotify=true\n";
}

bool WriteWithFolders(const std::string& path, const std::string& text, std::string* error) {
    std::error_code toldByTheWrite;
    std::filesystem::create_directories(Directory(path), toldByTheWrite);
    return WriteFileSafely(path, text, error);
}

ProgramResult XdgMime(std::vector<std::string> arguments) {
    return RunProgram(
        {.program = "xdg-mime", .arguments = std::move(arguments), .timeLimit = std::chrono::seconds(10)});
}

}  // namespace

std::string ProgramPath() {
    std::error_code error;
    return std::filesystem::read_symlink("/proc/self/exe", error).string();
}

bool InstallDesktopEntry(const DesktopEntry& entry, std::string* error) {
    const std::string icon = JoinPath(DataHome(), "icons/hicolor/scalable/apps/" + entry.id + ".svg");
    // When the icon cannot be written, the entry is not written either.
    return WriteWithFolders(icon, entry.iconSvg, error) && WriteWithFolders(EntryPath(entry), EntryText(entry), error);
}

bool MakeDefaultProgram(const DesktopEntry& entry) {
    return XdgMime({"default", FileNameOf(entry), entry.mimeType}).Succeeded();
}

bool IsDefaultProgram(const DesktopEntry& entry) {
    // The file is compared first: when it differs, xdg-mime is not started.
    return ReadWholeFile(EntryPath(entry)) == EntryText(entry) &&
           XdgMime({"query", "default", entry.mimeType}).output == FileNameOf(entry) + "\n";
}

}  // namespace base
