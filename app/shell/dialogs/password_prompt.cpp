/*
 * Asks for one line of text in a small dialog and waits until it is closed; the question for a
 * password is the same dialog with a masked field and a prompt that depends on the attempt.
 */
#include "app/shell/dialogs/password_prompt.h"

#include "app/shell/dialogs/dialog.h"
#include "app/shell/paths.h"
#include "app/shell/shown_names.h"
#include "platform/base/text.h"

namespace rireriredor {

bool RunPromptDialog(const std::u16string& title, const std::u16string& prompt, bool masked, std::u16string& answer) {
    constexpr int kAnswerId = 101;
    Dialog dialog(title);
    dialog.Note(prompt);
    (masked ? dialog.Password({}, answer) : dialog.Text({}, answer)).Id(kAnswerId);
    return dialog.Run();
}

bool PromptOpenPassword(const std::u16string& path, int32_t attempt, std::string& password) {
    const std::u16string prompt = attempt ? u"The password was not accepted.  Try again:"
                                          : u"This document is password protected.  Enter the password to open:";
    std::u16string answer;
    if (!RunPromptDialog(u"Password", ShownName(path) + u"\n" + prompt, true, answer)) return false;
    password = base::EncodeUtf8(answer);
    // An empty answer counts as giving up, even after OK. `password` is then empty, whereas a
    // cancelled dialog leaves it as it was.
    return !password.empty();
}

}  // namespace rireriredor
