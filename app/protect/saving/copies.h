#pragma once

#include <optional>
#include <string>

#include "app/protect/saving/protected_save.h"
#include "app/protect/signing/placed_fields.h"

// Copies of the active document as the tab shows it. When one is not written the target stays as it was, and `error`
// says why; it stays empty when the user has stopped it. The document keeps its changes, and its file its signatures.
namespace rireriredor::protect {

// Offers the document's name with the suffix, and refuses a file that a tab shows.
std::optional<std::u16string> AskCopyPath(const std::u16string& caption, const std::u16string& suffix);

// The last of its signatures goes into the placement, whose field is in the copy alone.
bool WriteProtectedCopy(const std::u16string& target, Protection protection, const SignaturePlacement* placement,
                        std::u16string& error);
bool WriteUnprotectedCopy(const std::u16string& target, std::u16string& error);

}  // namespace rireriredor::protect
