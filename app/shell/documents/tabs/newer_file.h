#pragma once

// Other programs may write a file while a tab shows it: a paper is typeset again, a folder is synchronised.
namespace rireriredor {

bool IsActiveFileNewer();  // than what the tab has read; false when there is no file any more
// A tab without changes of its own shows the newer file, once that has been whole and left alone for a while.
void ReadNewerFile();

}  // namespace rireriredor
