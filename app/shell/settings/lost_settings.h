#pragma once

namespace rireriredor {

// Called when the user has just told the program to keep something: says, once, when no setting outlasts the program.
void WarnOfLostSettings();

}  // namespace rireriredor
