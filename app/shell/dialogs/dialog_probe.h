#pragma once

namespace rireriredor {

class Dialog;

// For automated looks at a dialog, from its onOpen: when the variable of the environment names a file, a moment later
// the dialog's picture is written there (BMP) and the dialog is given up. A variable never answers for the user.
void ProbeDialog(const Dialog& dialog, const char* variable);

}  // namespace rireriredor
