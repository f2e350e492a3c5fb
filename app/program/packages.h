#pragma once

namespace rireriredor {

// Tells the shell of all feature packages; before the main window is made.
void InstallPackages();

}  // namespace rireriredor
