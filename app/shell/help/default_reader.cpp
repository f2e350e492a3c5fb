/*
 * Registers the running program with the user's desktop and makes it the default for PDF files. It
 * first returns if that is already so, then asks, and only after a yes writes the entry and sets
 * the default; a failure of either step is told to the user, success is silent.
 */
#include "app/shell/help/default_reader.h"

#include "app/chrome/pictures.h"
#include "app/shell/dialogs/messages.h"
#include "app/shell/dialogs/pickers.h"
#include "platform/base/desktop_entry.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

constexpr char16_t kTitle[] = u"Set to Default PDF Reader";

}  // namespace

void SetAsDefaultPdfReader() {
    const base::DesktopEntry entry{.id = "rirer-iredor",
                                   .name = "RirerIredor",
                                   .description = "A reader and editor for PDF documents",
                                   .program = base::ProgramPath(),
                                   .mimeType = "application/pdf",
                                   .iconSvg = std::string(BuiltInPicture("program"))};
    if (base::IsDefaultProgram(entry)) {
        Inform(u"RirerIredor is already the default PDF reader for this user.", kTitle);
        return;
    }
    if (!Confirm(u"RirerIredor will be registered for this user as a PDF handler (no administrator rights needed), and "
                 u"becomes the default for .pdf files.\n\nContinue?",
                 kTitle, Tone::Question)) {
        return;
    }
    // The entry is written before it is made the default. If only the second step fails, the
    // registration stays, and the user is told to choose the program by hand.
    if (std::string error; !base::InstallDesktopEntry(entry, &error)) {
        Warn(u"The per-user registration could not be written (" + base::DecodeUtf8(error) + u").", kTitle);
    } else if (!base::MakeDefaultProgram(entry)) {
        Inform(u"Registered.  Open Settings > Default apps and choose RirerIredor for .pdf.", kTitle);
    }
}

}  // namespace rireriredor
