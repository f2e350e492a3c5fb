#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/pickers.h"

// What the dialogs of the page commands share: their fields, and reading what was typed into them.
namespace rireriredor::pages {

using PageList = std::vector<int32_t>;  // ascending, each page once, from 1

inline constexpr int32_t kHighestNumber = 1'000'000;  // that a field takes
inline constexpr char16_t kPageRangeLabel[] = u"Pages (e.g. 1-3,7)";

// "1-3,7" or "7;1-3"; a blank text is every page. Pages beyond the end are left out. Nothing for a text that is no
// range, or that leaves no page.
std::optional<PageList> ParsePageRange(std::u16string_view text, int32_t pageCount);
std::u16string PageRangeText(const PageList& pages);  // "1-3, 7"
// Reads a range for a dialog's `check`: as it was typed, or the dialog stays open and says that it is none.
bool ReadPageRange(const Dialog& dialog, const std::u16string& text, int32_t pageCount, PageList& pages);

void AddPageCountNote(Dialog& dialog);

// A list of files that the user can add to, shorten and put in order.
struct FileList {
    std::vector<std::u16string> paths;
    FileTypes types = PdfFileTypes();  // of those that can be added
    std::u16string folder{};           // where they are looked for first
    int chosen = -1;
    bool hasEachOnce = false;  // a file that is added again changes nothing
};
void AddFileList(Dialog& dialog, const std::u16string& label, FileList& list, int rows);

}  // namespace rireriredor::pages
