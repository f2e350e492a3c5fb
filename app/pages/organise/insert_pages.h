#pragma once

// New pages for the active document.
namespace rireriredor::pages {

void InsertPagesFromFileCommand();
void InsertPagesFromFolderCommand();
void InsertPagesFromOpenFilesCommand();  // as they are on disk
void InsertPageFromClipboardCommand();
void InsertBlankPageCommand();

}  // namespace rireriredor::pages
