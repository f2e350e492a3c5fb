#pragma once

// The tabs that were open at the end of the last run.
namespace rireriredor::misc {

// Only when the user wants it, and the reader was started without a document.
void RestoreSession();
void SaveSession();

}  // namespace rireriredor::misc
