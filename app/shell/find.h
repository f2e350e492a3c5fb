#pragma once

#include "platform/ui/types.h"

namespace rireriredor {

// Looks for ApplicationState::find's text from the page in view on, over the end of the document and round, and shows
// the match. Says so when there is none.
void FindNext(bool forward);
void OpenFindDialog();
UINT FindDialogMessage();  // what the dialog sends to the main window
void OnFindDialog(LPARAM record);
void ForgetMatches();

}  // namespace rireriredor
