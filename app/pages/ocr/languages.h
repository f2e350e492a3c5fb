#pragma once

#include <vector>

#include "app/shell/dialogs/dialog.h"

namespace rireriredor::pages {

// The languages that are installed for the recogniser, by name: "German", and "German and English" for pages in both.
// The values are the recogniser's codes.
std::vector<Proposal> LanguageProposals();

}  // namespace rireriredor::pages
