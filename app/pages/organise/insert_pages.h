#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "app/pages/organise/page_sources.h"

// New pages for the active document.
namespace rireriredor::pages {

void InsertPagesFromFileCommand();
void InsertPagesFromFolderCommand();
void InsertPagesFromOpenFilesCommand();
void InsertPageFromClipboardCommand();
void InsertBlankPageCommand();

// Holds, for HoldWith, behind which pages the next ones belong.
std::function<void()> HoldNewPages();

// Inserts pages as one step to undo, so that the first new page has the number `position`. Tells the user when it
// fails.
bool InsertPages(const PageSource& source, int32_t position, const std::u16string& caption);

}  // namespace rireriredor::pages
