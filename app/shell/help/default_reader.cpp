#include "app/shell/help/default_reader.h"

#include "app/chrome/pictures.h"
#include "app/shell/dialogs/pickers.h"
#include "platform/base/desktop_entry.h"
#include "platform/base/text.h"
#include "platform/ui/dialogs.h"

namespace rireriredor {
namespace {

int Tell(const std::u16string& text, UINT type) {
    return MessageBoxW(DialogOwner(), text.c_str(), u"Set to Default PDF Dezidu", type);
}

}  // namespace

void SetAsDefaultPdfReader() {
    const base::DesktopEntry entry{.id = "rirer-iredor",
                                   .name = "RirerIredor",
                                   .description = "RirerIredor - a fast PDF reader on the TavroPDF engine",
                                   .program = base::ProgramPath(),
                                   .mimeType = "application/pdf",
                                   .iconSvg = std::string(BuiltInPicture("program"))};
    if (base::IsDefaultProgram(entry)) {
        Tell(u"RirerIredor is already the default PDF reader for this user.", MB_OK | MB_ICONINFORMATION);
        return;
    }
    if (Tell(u"RirerIredor will be registered for this user as a PDF handler (no administrator rights needed), and "
             u"becomes the default for .pdf files.\n\nContinue?",
             MB_OKCANCEL | MB_ICONQUESTION) != IDOK) {
        return;
    }
    if (std::string error; !base::InstallDesktopEntry(entry, &error)) {
        Tell(u"The per-user registration could not be written (" + base::DecodeUtf8(error) + u").",
             MB_OK | MB_ICONWARNING);
    } else if (!base::MakeDefaultProgram(entry)) {
        Tell(u"Registered.  Open Settings > Default apps and choose RirerIredor for .pdf.", MB_OK | MB_ICONINFORMATION);
    }
}

}  // namespace rireriredor
