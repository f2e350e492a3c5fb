#pragma once

#include <optional>
#include <string>

#include "app/protect/saving/protected_save.h"

// Copies of the active document's file as it lies on disk. When one is not written the target stays as it was, and
// `error` says why; it stays empty when the user has stopped it.
namespace rireriredor::protect {

// Offers the document's name with the suffix, and refuses a file that a tab shows.
std::optional<std::u16string> AskCopyPath(const std::u16string& caption, const std::u16string& suffix);
std::u16string UnsavedChangesNote();  // a paragraph for the end of a message; empty without any

// A signed copy gets the fields that were placed since the last save. It is the old bytes with an update behind them
// where the file is signed already.
bool WriteProtectedCopy(const std::u16string& target, Protection protection, std::u16string& error);
bool WriteUnprotectedCopy(const std::u16string& target, const std::string& permissionsPassword, std::u16string& error);

}  // namespace rireriredor::protect
