#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/base/geometry.h"

struct WindowHandle;

// What the reader remembers from one run to the next. With TR_NOSTATE set it neither reads nor writes any of it, apart
// from cleaning up.
namespace rireriredor {

bool IsNoState();

enum class Fit : uint8_t { Width, Page };

struct DocumentPlace {
    int32_t page = 1;
    float zoom = 1;  // as the user reads it, whatever the screen
    int32_t rotation = 0;
    float intoPage = 0;                    // where the top of the view is, in heights of the page: negative above it
    std::optional<float> acrossPage = {};  // where its middle is, in widths of the page; else its left edge is shown
    std::optional<Fit> fit = {};           // the zoom is the one that fits the window, however large that is
    friend bool operator==(const DocumentPlace&, const DocumentPlace&) = default;
};
std::optional<DocumentPlace> LoadDocState(const std::u16string& path);
void WriteDocState(const std::u16string& path, const DocumentPlace& place);
void PruneDocStates(const std::vector<std::u16string>& files);  // but for these

std::vector<std::u16string> ReadRecentFiles();  // the latest first, ten at most
void WriteRecentFiles(const std::vector<std::u16string>& files);
void AddRecentFile(const std::u16string& path);  // but for what the program has made for itself
// Remembers a file that was opened. Returns those that were opened last, more than the user is offered: their places
// are kept.
std::vector<std::u16string> RememberOpenedFile(const std::u16string& path);
void ForgetFiles();  // all of these, with their places

// Puts the window where it was and returns the command to show it with; nothing when there is no sensible place.
std::optional<int> RestoreWindowPlacement(WindowHandle* window);
void SaveWindowPlacement(const RECT& rect, bool isMaximized);

}  // namespace rireriredor
