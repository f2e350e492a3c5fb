#pragma once

namespace rireriredor {

// For what the user has just told the program to keep: says, once, when no setting outlasts the program.
void WarnOfLostSettings();

}  // namespace rireriredor
