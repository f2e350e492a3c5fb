#pragma once

#include <cstddef>

// Hiding all comments is a way of looking at a tab, like a layer that is switched off: nothing of it is in the file,
// and there is nothing to save or to take back. Comments that the file itself hides are another matter: to show them is
// an edit.
namespace rireriredor::comments {

bool AreCommentsHidden();
bool AreCommentsShown();       // all of them, also those that the file can hide
void HideComments(bool hide);  // showing them while they are not hidden shows those that the file hides

// Called when a tab comes to the front or its file was opened anew: the pictures show what they are to show.
void UpdateHiding();
// Called after an edit, with the number of comments before it: who adds one wants to see it.
void ShowAddedComments(size_t countBefore);

}  // namespace rireriredor::comments
