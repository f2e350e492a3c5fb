#pragma once

#include <string>

namespace rireriredor {

// Offers to save the active document when it has changes, since a message can only carry files. Whether to go on.
bool AskSaveBeforeEmail(const std::u16string& caption);
void EmailCurrentTab();
// One message with the file of every tab; of a tab in the background as it stands now, saved or not.
void EmailAllOpenTabs();
bool CanEmail();  // a document is there, and a mail program

}  // namespace rireriredor
