#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "app/shell/documents/saving/saving.h"
#include "app/shell/services/service.h"
#include "engine/api/handles.h"
#include "engine/api/save.h"

namespace rireriredor::protect {

// A password, a signature or a time stamp waits for the tab's next save. A plain copy of the tab would not have it.
inline Service<bool(int32_t tab)> IsProtectionPending;
// While something waits for the active document, this makes the file in the shell's place. It gets the live document,
// complete, and leaves it unchanged; it replaces the target whole or not at all (SafeSave). `password` is the one that
// opened the document, and is left as the one that opens the file.
inline Service<Written(tavro::Handle document, const std::u16string& target, std::u16string& error,
                       std::string& password)>
    WriteProtected;
// Asked before anything of the active document is written: the user, who was told what the save costs, does not want
// it.
inline Service<bool(tavro::Handle document, const std::u16string& target)> IsSaveDeclined;
// The passwords and rights that the tab's next save applies in place of those of its file. They hold until they change.
inline Service<std::optional<tavro::TProtection>(int32_t tab)> NewProtection;
// Opens the copies of the tab that are written now, with those passwords or the file's own.
inline Service<std::string(int32_t tab)> PasswordOfCopies;

}  // namespace rireriredor::protect
