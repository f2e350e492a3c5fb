/*
 * Sends the files of all tabs that have a path as attachments of one message. Changes in the
 * active tab are settled with the user first. For another tab with unsaved changes a copy is
 * written to the folder of the attachments; where that fails, the saved file goes instead and is
 * counted, and the user is asked before anything is sent. The folder must live until the sending
 * is done, because the paths lead into it.
 */
#include "app/export/commands/email_tabs.h"

#include "app/export/office/office_package.h"
#include "app/shell/documents/email.h"
#include "app/shell/documents/saving.h"
#include "app/shell/package.h"
#include "app/shell/services/protect.h"
#include "platform/base/numbers.h"
#include "platform/mail/mail.h"

namespace rireriredor::misc {
namespace {

constexpr char16_t kCaption[] = u"Email All Open Tabs";

struct TabFiles {
    std::vector<std::u16string> paths;
    int32_t withoutChanges = 0;  // tabs of which only the last saved version could be had
};

// The active tab's changes were offered for saving before.
TabFiles CollectTabFiles(mail::Attachments& folder) {
    const WaitCursor waiting;
    TabFiles files;
    int32_t index = -1;
    for (const TabInfo& tab : Tabs()) {
        // The index goes up in the first operand, which is evaluated for every tab, also for those
        // that are skipped below.
        const bool needsSnapshot = ++index != ActiveTab() && tab.dirty && tab.document;
        if (tab.path.empty()) continue;
        const std::u16string snapshot = needsSnapshot ? folder.FreePath(tab.path) : u"";
        // An empty path means that no copy is needed or that no name was free. With a clean tab
        // and one whose copy fails, both saved files are attached and the count is 1.
        const bool hasSnapshot =
            !snapshot.empty() && !protect::IsProtectionPending(index) && SaveTabCopyTo(index, snapshot);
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
    return Ask(question, kCaption);
}

}  // namespace

void EmailAllOpenTabs() {
    if (!AskSaveBeforeEmail(kCaption)) return;
    mail::Attachments folder;
    const auto [paths, withoutChanges] = CollectTabFiles(folder);
    if (paths.empty() || (withoutChanges > 0 && !AskSendAnyway(withoutChanges))) return;

    const std::u16string subject =
        paths.size() == 1 ? FileNameOfPath(paths[0]) : base::IntToWide(std::ssize(paths)) + u" PDF documents";
    if (std::u16string error; !mail::SendMailMapi({subject, paths}, folder, &error)) {
        Warn(error, kCaption);
    }
}

}  // namespace rireriredor::misc
