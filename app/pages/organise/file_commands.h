#pragma once

// Pages of the active document into other files, and files to the printer.
namespace rireriredor::pages {

void InsertPagesIntoFileCommand();
void ExtractPagesCommand();
void BatchPrintCommand();

}  // namespace rireriredor::pages
