#pragma once

#include <string>

#include "app/protect/pending_protection.h"
#include "app/protect/signing/placed_fields.h"
#include "app/shell/documents/saving/saving.h"
#include "engine/api/handles.h"

namespace rireriredor::protect {

// The document stays as it is, and after a failure so does the target.
Written WriteWithProtection(tavro::Handle document, const std::u16string& path, const Protection& protection,
                            std::u16string& error);

// Says what a copy that is written like this costs the signatures of the document's file, if anything. False when the
// user does not want it then.
bool ConfirmCopy(tavro::Handle document, const Protection& protection, const SignaturePlacement* placement = nullptr);

// What the shell asks for when it saves the active document (services/protect.h).
bool DeclinesSave(tavro::Handle document, const std::u16string& path);
Written SaveWithPendingProtection(tavro::Handle document, const std::u16string& path, std::u16string& error,
                                  std::string& password);

}  // namespace rireriredor::protect
