/*
 * Sends the active document's file by email, after offering to save it, because the message takes
 * the file at its path and not what is in memory.
 */
#include "app/shell/documents/email.h"

#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/saving.h"
#include "app/shell/feature_hooks.h"
#include "platform/mail/mail.h"

namespace rireriredor {

bool AskSaveBeforeEmail(const std::u16string& caption) {
    // Comes before the question about changes, so that text still being typed counts as one.
    if (!CommitTyping()) return false;
    if (!IsDocumentDirty()) return true;
    const Answer answer = AskOrCancel(
        u"The document has unsaved changes.\n\nSave it first so the email includes them?\n"
        u"(No = attach the last saved version.)",
        caption);
    // Yes goes on only if saving succeeds, and any answer but Yes and No stops.
    return answer == Answer::Yes ? SaveDocument() : answer == Answer::No;
}

void EmailCurrentTab() {
    constexpr char16_t kTitle[] = u"Email Current Tab";
    if (!HasDocument()) return;
    std::u16string error = u"No email program is available (xdg-email).";
    if (mail::IsMapiAvailable()) {
        if (!AskSaveBeforeEmail(kTitle)) return;
        if (mail::SendMailMapi({.subject = ActiveFileName(), .files = {ActivePath()}}, &error)) return;
    }
    Warn(error, kTitle);
}

}  // namespace rireriredor
