#pragma once

// Commands that read files as they are on disk, and leave the active document alone.
namespace rireriredor::pages {

void InsertPagesIntoFileCommand();
void ExtractPagesCommand();
void BatchPrintCommand();

}  // namespace rireriredor::pages
