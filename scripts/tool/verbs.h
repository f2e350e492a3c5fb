#pragma once

#include <span>
#include <stdexcept>

// Fails with one line for the user.
class ToolError : public std::runtime_error {
  public:
    using std::runtime_error::runtime_error;
};

using Arguments = std::span<char* const>;

void Render(Arguments arguments);
void Image(Arguments arguments);
void TimeRendering(Arguments arguments);  // all pages with several threads
void Text(Arguments arguments);
void Find(Arguments arguments);
void Blocks(Arguments arguments);    // what To Word finds on the pages: paragraphs, tables, heads and so on
void Pictures(Arguments arguments);  // the words that To Word leaves in pictures alone
void Tables(Arguments arguments);    // what may be tables without lines, and why it is one or none: see IsTable
void Ends(Arguments arguments);      // what shows where paragraphs end: see EndsParagraph
void FitEnds(Arguments arguments);   // the weights of that, to a folder of tagged documents
void Save(Arguments arguments);      // as the reader saves
void Pages(Arguments arguments);     // the same after pages were deleted, moved or added from another file
void Decrypt(Arguments arguments);   // an unprotected copy
void Sign(Arguments arguments);      // by an update where the file is signed already
void Verify(Arguments arguments);    // a line for each signature field
