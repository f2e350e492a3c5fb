#include "app/shell/dialogs/password_prompt.h"

#include <algorithm>

#include "app/shell/dialogs/dialog_template.h"
#include "app/shell/paths.h"
#include "app/shell/state.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

constexpr int kPrompt = 100, kAnswer = 101;

struct Question {
    const std::u16string& prompt;
    std::u16string answer;
};

INT_PTR PromptProc(HWND dialog, UINT message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_INITDIALOG) {
        SetWindowLongPtrW(dialog, DWLP_USER, lParam);
        SetDlgItemTextW(dialog, kPrompt, reinterpret_cast<Question*>(lParam)->prompt.c_str());
        return TRUE;
    }
    if (message != WM_COMMAND || (LOWORD(wParam) != IDOK && LOWORD(wParam) != IDCANCEL)) return FALSE;
    auto* question = reinterpret_cast<Question*>(GetWindowLongPtrW(dialog, DWLP_USER));
    question->answer = DialogItemText(dialog, kAnswer);
    EndDialog(dialog, LOWORD(wParam));
    return TRUE;
}

}  // namespace

bool RunPromptDialog(const std::u16string& title, const std::u16string& prompt, bool masked, std::u16string& answer) {
    const int more = 10 * static_cast<int>(std::ranges::count(prompt, u'\n'));  // for further lines
    DialogTemplate dialog(title, 240, 62 + more);
    dialog.Add(STATIC_ATOM, SS_NOPREFIX, 0, 8, 8, 224, 10 + more, kPrompt)
        .Add(EDIT_ATOM, ES_AUTOHSCROLL | WS_BORDER | WS_TABSTOP | (masked ? ES_PASSWORD : 0), WS_EX_CLIENTEDGE, 8,
             20 + more, 224, 12, kAnswer)
        .Add(BUTTON_ATOM, BS_DEFPUSHBUTTON | WS_TABSTOP, 0, 124, 40 + more, 50, 14, IDOK, u"OK")
        .Add(BUTTON_ATOM, BS_PUSHBUTTON | WS_TABSTOP, 0, 180, 40 + more, 50, 14, IDCANCEL, u"Cancel");
    Question question{prompt, {}};
    if (DialogBoxIndirectParamW(nullptr, dialog.Data(), App().window.main, PromptProc,
                                reinterpret_cast<LPARAM>(&question)) != IDOK) {
        return false;
    }
    answer = std::move(question.answer);
    return true;
}

bool PromptOpenPassword(const std::u16string& path, int32_t attempt, std::string& password) {
    const std::u16string prompt = attempt ? u"The password was not accepted.  Try again:"
                                          : u"This document is password protected.  Enter the password to open:";
    std::u16string answer;
    if (!RunPromptDialog(u"Password", FileNameOfPath(path) + u"\n" + prompt, true, answer)) return false;
    password = base::EncodeUtf8(answer);
    return !password.empty();
}

}  // namespace rireriredor
