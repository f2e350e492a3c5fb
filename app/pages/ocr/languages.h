#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/shell/dialogs/dialog.h"

namespace rireriredor::pages {

// The languages that are installed for the recogniser, by name: "German", and "German and English" for pages in both.
// The values are the recogniser's codes.
std::vector<Proposal> LanguageProposals();

// "deu+eng" for that and for "German and English", as people type it. What is neither a name nor a code stays as it is.
std::string LanguageCode(std::u16string_view text);
// "German and English" for "deu+eng".
std::u16string LanguageName(std::string_view code);
bool IsKnownLanguage(std::string_view code);
// The first part of the code that is no language, or not an installed one, as far as it is known which are.
std::optional<std::string> FirstNotInstalled(std::string_view code, const std::vector<Proposal>& installed);

}  // namespace rireriredor::pages
