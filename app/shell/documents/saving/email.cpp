/*
 * Sends the active tab, or every tab that has a path, as attachments through the MAPI mail
 * program. Both commands first offer to save the active document, then ask about hidden comments
 * and switched layers, and only then gather files. A tab goes out as its own file where that will
 * do, and otherwise as a copy written into a mail::Attachments folder, which is also passed to the
 * mail call. A refused question ends the command silently, while a failed send is shown as a
 * warning.
 */
#include "app/shell/documents/saving/email.h"

#include <numeric>

#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/saving/hidden_comments.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/documents/tabs/file_on_disk.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/paths.h"
#include "app/shell/services/protect.h"
#include "app/shell/state.h"
#include "app/shell/window/wait_cursor.h"
#include "engine/api/listings.h"
#include "platform/base/numbers.h"
#include "platform/mail/mail.h"

namespace rireriredor {
namespace {

constexpr char16_t kAllTabsCaption[] = u"Email All Open Tabs";

struct TabFiles {
    std::vector<std::u16string> paths;
    int32_t withoutChanges = 0;  // tabs of which only the last saved version could be had
};

// A file that goes out itself, and not as a copy, has its layers as they were.
bool MaySendAsItIs(const std::vector<int32_t>& tabs, const std::u16string& caption) {
    if (!MayHandOutComments(tabs, caption)) return false;
    std::u16string names;
    for (const int32_t tab : tabs) {
        // Other tabs in the background go out as copies with their layers as shown: IsFileAsShown
        // accepts switched layers on an unsigned tab only when it is dirty, and CollectTabFiles
        // then tries a snapshot.
        const bool sendsFile = tab == ActiveTab() || HoldingSignatures(tab);  // see CollectTabFiles
        if (tavro::pdfHasSwitchedLayers(TabAt(tab).working.document) && sendsFile && IsFileAsShown(tab))
            names += u"\n" + FileNameOfPath(TabAt(tab).path);
    }
    return names.empty() ||
           Ask(u"A document that is signed, or whose changes are not saved, is sent as its file is. The layers that "
               u"you have hidden or shown here are in that file as they were before, not as you see them now:\n" +
                   names + u"\n\nSend it all the same?",
               caption, Tone::Warning, Enter::Declines);
}

// Copies a tab whose file shows something else, or is gone. Empty when the copy can't be written.
std::u16string CopyOfTab(int32_t tab, mail::Attachments& folder) {
    // No error text is asked for, so the caller learns of a failure only from the empty path.
    const std::u16string copy = folder.FreePath(TabAt(tab).path);
    return !copy.empty() && WriteTabCopy(tab, copy, nullptr, Layers::AsShown) ? copy : u"";
}

// The active tab's changes were offered for saving before.
TabFiles CollectTabFiles(mail::Attachments& folder) {
    const WaitCursor waiting;
    TabFiles files;
    int32_t index = -1;
    for (const TabInfo& tab : Tabs()) {
        // Counted before any `continue`, so that index stays the tab's number even when tabs
        // without a path are skipped.
        ++index;
        if (tab.path.empty()) continue;
        if (!IsFileAsShown(index)) {
            files.paths.push_back(CopyOfTab(index, folder));
            continue;
        }
        // A dirty active tab is left out: the user has just chosen to send it without saving, so
        // its last saved file goes.
        const bool needsSnapshot = index != ActiveTab() && tab.dirty && tab.document;
        const std::u16string snapshot = needsSnapshot ? folder.FreePath(tab.path) : u"";
        // The order matters: SaveTabCopyTo runs only with a free path and no protection pending.
        // It refuses encrypted files, and signed ones that can't be saved as an update.
        const bool hasSnapshot =
            !snapshot.empty() && !protect::IsProtectionPending(index) && SaveTabCopyTo(index, snapshot);
        // The saved file is attached in place of the snapshot, and the count makes
        // EmailAllOpenTabs ask before sending. With three dirty background tabs of which one is
        // encrypted, it is 1.
        if (needsSnapshot && !hasSnapshot) ++files.withoutChanges;
        files.paths.push_back(hasSnapshot ? snapshot : tab.path);
    }
    return files;
}

bool AskSendAnyway(int32_t tabs) {
    const std::u16string question =
        base::IntToWide(tabs) + (tabs == 1 ? u" open tab has" : u" open tabs have") +
        u" unsaved changes the email cannot include (a password-protected or signed document, or the snapshot failed); "
        u"those attachments are the last saved versions.\n\nSend anyway?";
    return Ask(question, kAllTabsCaption);
}

}  // namespace

bool AskSaveBeforeEmail(const std::u16string& caption) {
    // Comes before the dirty check, because what is being typed may itself be an unsaved change.
    if (!CommitTyping()) return false;
    if (!IsDocumentDirty()) return true;
    const std::u16string otherwise = IsActiveFileUnchanged() ? u"(No = attach the last saved version.)"
                                                             : u"(No = attach it as it is shown, without saving.)";
    const Answer answer = AskOrCancel(
        u"The document has unsaved changes.\n\nSave it first so the email includes them?\n" + otherwise, caption);
    // Yes goes on only if the save succeeds, No goes on without it, and Cancel stops.
    return answer == Answer::Yes ? SaveDocument() : answer == Answer::No;
}

void EmailCurrentTab() {
    constexpr char16_t kTitle[] = u"Email Current Tab";
    if (!HasDocument()) return;
    // Stands as the message when MAPI is missing; otherwise SendMailMapi gets it to fill in.
    std::u16string error = u"No email program is set up on this computer.";
    if (mail::IsMapiAvailable()) {
        const HeldWork held;
        if (!AskSaveBeforeEmail(kTitle) || !MaySendAsItIs({ActiveTab()}, kTitle)) return;
        mail::Attachments folder;
        // Decided after the offer to save, since a save can change both the path and whether the
        // file matches what is shown.
        const std::u16string file = IsFileAsShown(ActiveTab()) ? ActivePath() : CopyOfTab(ActiveTab(), folder);
        if (mail::SendMailMapi({.subject = ActiveFileName(), .files = {file}}, folder, &error)) return;
    }
    Warn(error, kTitle);
}

bool CanEmail() {
    // Looked up once and kept while the program runs, whereas EmailCurrentTab asks anew each time.
    static const bool hasMail = mail::IsMapiAvailable();
    return HasDocument() && hasMail;
}

void EmailAllOpenTabs() {
    std::vector<int32_t> tabs(static_cast<size_t>(TabCount()));
    // Three open tabs give 0, 1, 2, so the questions cover all of them, though only the active one
    // is offered for saving.
    std::iota(tabs.begin(), tabs.end(), 0);
    const HeldWork held;
    if (!AskSaveBeforeEmail(kAllTabsCaption) || !MaySendAsItIs(tabs, kAllTabsCaption)) return;
    mail::Attachments folder;
    const auto [paths, withoutChanges] = CollectTabFiles(folder);
    // With no path at all there is nothing to send, and the command ends without a message.
    if (paths.empty() || (withoutChanges > 0 && !AskSendAnyway(withoutChanges))) return;

    // One file lends the subject its name; three give "3 PDF documents".
    const std::u16string subject =
        paths.size() == 1 ? FileNameOfPath(paths[0]) : base::IntToWide(std::ssize(paths)) + u" PDF documents";
    if (std::u16string error; !mail::SendMailMapi({subject, paths}, folder, &error)) {
        Warn(error, kAllTabsCaption);
    }
}

}  // namespace rireriredor
