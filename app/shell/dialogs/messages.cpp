/*
 * Shows the system's modal message boxes and turns the pressed button's id into an answer. Every
 * box goes through ShowMessage, which finds the owner window and passes the text through
 * WithOwnLinesOnly, so the functions above it choose just buttons, icon and default button.
 */
#include "app/shell/dialogs/messages.h"

#include "app/shell/dialogs/pickers.h"
#include "platform/base/foreign_text.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

// The tone is the index into kIcons, so the icons must keep the order of the Tone values:
// Tone::Warning is 2 and gives MB_ICONWARNING.
UINT Look(Tone tone, Enter enter) {
    constexpr UINT kIcons[] = {MB_ICONQUESTION, MB_ICONINFORMATION, MB_ICONWARNING};
    return kIcons[static_cast<size_t>(tone)] | (enter == Enter::Declines ? MB_DEFBUTTON2 : MB_DEFBUTTON1);
}

int ShowMessage(const std::u16string& text, const std::u16string& title, uint32_t type) {
    return MessageBoxW(DialogOwner(), base::WithOwnLinesOnly(text).c_str(), title.c_str(), type);
}

}  // namespace

void Inform(const std::u16string& text, const std::u16string& title) {
    ShowMessage(text, title, MB_OK | MB_ICONINFORMATION);
}

void Warn(const std::u16string& text, const std::u16string& title) {
    ShowMessage(text, title, MB_OK | MB_ICONWARNING);
}

void ReportError(const std::u16string& text, const std::u16string& title) {
    ShowMessage(text, title, MB_OK | MB_ICONERROR);
}

bool Ask(const std::u16string& question, const std::u16string& title, Tone tone, Enter enter) {
    return ShowMessage(question, title, MB_YESNO | Look(tone, enter)) == IDYES;
}

bool Confirm(const std::u16string& text, const std::u16string& title, Tone tone, Enter enter) {
    return ShowMessage(text, title, MB_OKCANCEL | Look(tone, enter)) == IDOK;
}

Answer AskOrCancel(const std::u16string& question, const std::u16string& title) {
    const int id = ShowMessage(question, title, MB_YESNOCANCEL | MB_ICONQUESTION);
    // Anything but a pressed Yes or No ends as Cancel, also the 0 that MessageBoxW gives when it
    // could not show the box.
    return id == IDYES ? Answer::Yes : id == IDNO ? Answer::No : Answer::Cancel;
}

}  // namespace rireriredor
