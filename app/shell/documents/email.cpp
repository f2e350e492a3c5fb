#include "app/shell/documents/email.h"

#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/saving.h"
#include "app/shell/feature_hooks.h"
#include "platform/mail/mail.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {

bool AskSaveBeforeEmail(const std::u16string& caption) {
    if (!CommitTyping()) return false;
    if (!IsDocumentDirty()) return true;
    const int answer = MessageBoxW(DialogOwner(),
                                   u"The document has unsaved changes.\n\nSave it first so the email includes them?\n"
                                   u"(No = attach the last saved version.)",
                                   caption.c_str(), MB_YESNOCANCEL | MB_ICONQUESTION);
    return answer == IDYES ? SaveDocument() : answer == IDNO;
}

void EmailCurrentTab() {
    constexpr char16_t kTitle[] = u"Email Current Tab";
    if (!HasDocument()) return;
    std::u16string error = u"No email program is available (xdg-email).";
    if (mail::IsMapiAvailable()) {
        if (!AskSaveBeforeEmail(kTitle)) return;
        if (mail::SendMailMapi({.subject = ActiveFileName(), .files = {ActivePath()}}, &error)) return;
    }
    MessageBoxW(DialogOwner(), error.c_str(), kTitle, MB_OK | MB_ICONWARNING);
}

}  // namespace rireriredor
