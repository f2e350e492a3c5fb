#pragma once

#include <string>

#include "app/protect/pending_protection.h"

namespace rireriredor::protect {

enum class PasswordAnswer { Cancel = 0, ApplyOnSave = 1, SaveCopy = 213, RemoveSecurity = 214 };  // the buttons' ids

// Shows `settings` and, for the two answers that use them, leaves there what the user has chosen.
PasswordAnswer RunPasswordDialog(const std::u16string& summary, bool canRemove, EncryptionSettings& settings);

}  // namespace rireriredor::protect
