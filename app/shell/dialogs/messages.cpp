#include "app/shell/dialogs/messages.h"

#include "app/shell/dialogs/pickers.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

int Show(const std::u16string& text, UINT type, const std::u16string& title = kMessageTitle) {
    return MessageBoxW(DialogOwner(), text.c_str(), title.c_str(), type);
}

}  // namespace

void Inform(const std::u16string& text, const std::u16string& title) {
    Show(text, MB_OK | MB_ICONINFORMATION, title);
}

void Warn(const std::u16string& text, const std::u16string& title) {
    Show(text, MB_OK | MB_ICONWARNING, title);
}

bool Ask(const std::u16string& question) {
    return Show(question, MB_YESNO | MB_ICONQUESTION) == IDYES;
}

Answer AskOrCancel(const std::u16string& question) {
    const int id = Show(question, MB_YESNOCANCEL | MB_ICONQUESTION);
    return id == IDYES ? Answer::Yes : id == IDNO ? Answer::No : Answer::Cancel;
}

}  // namespace rireriredor
