#pragma once

#include <string>

namespace rireriredor {

// Offers to save the active document when it has changes, since a message can only carry files. Whether to go on.
bool AskSaveBeforeEmail(const std::u16string& caption);
void EmailCurrentTab();

}  // namespace rireriredor
