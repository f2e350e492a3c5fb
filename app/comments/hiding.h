#pragma once

#include <cstddef>

// Hiding all comments is a way of looking at a tab, like a layer that is switched off: nothing of it is in the file,
// and there is nothing to save or to take back.
namespace rireriredor::comments {

bool AreCommentsHidden();
void HideComments(bool hide);

void KeepCommentsHidden();  // after the tab's file was opened anew
// After an edit, with the number of comments before it: who adds one wants to see it.
void ShowAddedComments(size_t countBefore);

}  // namespace rireriredor::comments
