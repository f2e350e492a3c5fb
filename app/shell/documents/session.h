#pragma once

// The tabs that were open at the end of the last run.
namespace rireriredor {

// Reopens the tabs, if the user wants that and the reader was started without a document.
void RestoreSession();
void SaveSession();

}  // namespace rireriredor
