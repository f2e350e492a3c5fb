#pragma once

// Pages of the active document into other files.
namespace rireriredor::pages {

void InsertPagesIntoFileCommand();
void ExtractPagesCommand();

}  // namespace rireriredor::pages
