/*
 * Opens the manual or a help page, and shows the command line help. OpenHelpCenter falls back to
 * OpenUserManual while the setting is empty, and the command line text also goes into the manual.
 */
#include "app/shell/help/help.h"

#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/help/user_manual.h"
#include "app/shell/settings/settings.h"
#include "platform/ui/shell.h"
#include "platform/ui/window.h"

namespace rireriredor {

void OpenUserManual() {
    std::u16string path, error;
    if (LocateUserManual(&path, &error)) {
        OpenDocument(path);
        return;
    }
    const std::u16string text = u"The user manual could not be generated.\n" + error;
    Warn(text, u"User Manual");
}

std::u16string HelpPageUrl() {
    return ReadSettingString(u"HelpUrl", u"");
}

void OpenHelpCenter() {
    // ShellExecuteW reports success with a value above 32, so 32 itself still counts as a failure.
    constexpr INT_PTR kLastFailure = 32;
    const std::u16string address = HelpPageUrl();
    if (address.empty()) return OpenUserManual();
    if (ShellExecuteW(DialogOwner(), u"open", address.c_str(), nullptr, nullptr, SW_SHOWNORMAL) <= kLastFailure) {
        Warn(u"Could not open\n" + address);
    }
}

// WriteCommandLine in the manual cuts the indented lines after 20 characters, so descriptions have
// to begin there: two blanks, the nine characters of TR_DIAG=1 and nine blanks. Continuation lines
// begin with 20 blanks for the same reason.
std::u16string CommandLineHelpText() {
    return uR"(rirer-iredor [file.pdf ...]

  file.pdf ...      Open each file in its own tab (this is how a file association and
                    a file manager's "Open with" hand documents over; the first one is shown).
                    Quoting follows the normal rules of your shell.

Environment variables the reader honours:
  TR_DIAG=1         Publish geometry / paint / store counters in the title bar.
  TR_NOSTATE=1      Stateless run: neither read nor write window placement, recent list
                    or per-document page/zoom.
  TR_STDFRAME=1     Use the desktop's standard title bar instead of the reader's own.
  TR_SETTLE_MS=n    Render-store A/B knob: speculation settle gate in ms (default 0).

Preferences live in ~/.config/RirerIredor.)";
}

void CommandLineHelpDialog() {
    constexpr int kTextId = 3001, kLines = 16, kWidth = 780;
    std::u16string text = CommandLineHelpText();
    Dialog dialog(u"Command Line Help");
    dialog.TextArea(u"", text, kLines).Id(kTextId).ReadOnly().Monospace().Width(kWidth);
    dialog.Buttons(u"Close", u"");
    dialog.Run();
}

}  // namespace rireriredor
