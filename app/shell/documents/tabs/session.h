#pragma once

// What is open and where: the tabs, their places and the window's. It is written soon after it changes, so that it
// comes back however the program ends.
namespace rireriredor {

// Reopens the tabs, if the user wants that and the reader was started without a document.
void RestoreSession();
void RememberSession();  // four times a second; writes what has changed and stands still
void SaveSession();      // at the end

}  // namespace rireriredor
