#pragma once

#include <cstddef>

#include "platform/ui/types.h"

namespace rireriredor {

constexpr size_t kLongestSearchText = 255;

// Looks for ApplicationState::find's text from the page in view on, over the end of the document and round, and shows
// the match. Says so when there is none. A search that takes more than a moment goes on in the background and ends with
// kSearchFinishedMessage.
void FindNext(bool forward);
constexpr UINT kSearchFinishedMessage = 0x8004;
void OnSearchFinished();
bool IsSearching();
void StopSearch();
void ForgetMatches();

void OpenFindDialog();
UINT FindDialogMessage();  // what the dialog sends to the main window
void OnFindDialog(LPARAM record);

}  // namespace rireriredor
