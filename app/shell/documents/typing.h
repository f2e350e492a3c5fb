#pragma once

#include "app/shell/feature_hooks.h"
#include "app/shell/services/forms.h"

namespace rireriredor {

// CommitTyping, for what must not go on without the typed text. False when a form's script has refused it: the user has
// been told, and the editor stays open to be corrected or left with Esc.
[[nodiscard]] inline bool FinishTyping() {
    CommitTyping();
    return !HasDocument() || !forms::IsEditorOpen();
}

}  // namespace rireriredor
