/*
 * Tries to save the settings and, the first time that fails, warns the user and names the folder.
 * Once said, later calls return before they try to save again.
 */
#include "app/shell/settings/lost_settings.h"

#include "app/shell/dialogs/messages.h"
#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/settings.h"

namespace rireriredor {

void WarnOfLostSettings() {
    static bool wasSaid = false;
    if (wasSaid || desktop::SaveSettings()) return;
    // Set before the message is shown, so that a call made meanwhile doesn't bring up a second
    // one.
    wasSaid = true;
    Warn(
        u"This holds until you close RirerIredor, but can't be kept for the next time, nor can other preferences, "
        u"stamps "
        u"and bookmarks: the folder\n" +
        base::DecodeUtf8(base::ConfigFolder()) + u"\ncan't be written, or the disk is full.");
}

}  // namespace rireriredor
