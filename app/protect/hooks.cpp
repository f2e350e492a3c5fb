#include "app/protect/hooks.h"

#include "app/chrome/command_names.h"
#include "app/protect/certificates/certificate_window.h"
#include "app/protect/passwords/password_command.h"
#include "app/protect/saving/protected_save.h"
#include "app/protect/signing/placement_mode.h"
#include "app/protect/signing/sign_command.h"
#include "app/protect/validation/validate_command.h"
#include "app/shell/services/protect.h"

namespace rireriredor::protect {
namespace {

void Init() {
    IsProtectionPending.Offer(HasPendingProtection);
    NewProtection.Offer(NewProtectionOf);
    IsSaveDeclined.Offer(DeclinesSave);
    WriteProtected.Offer(SaveWithPendingProtection);
}

}  // namespace

FeatureHooks Hooks() {
    return {.name = "protect",
            .commands = {{cmd::kProtectPassword, ApplyPasswordSecurity},
                         {cmd::kSignPlace, TogglePlacement, HasDocument, IsPlacing},
                         {cmd::kSignDocument, [] { SignDocumentCommand(std::nullopt); }},
                         {cmd::kSignDigitalIds, ShowDigitalIds, Always},
                         {cmd::kSignTrustedCerts, ShowTrustedCertificates, Always},
                         {cmd::kSignTimeStamp, TimeStampDocumentCommand},
                         {cmd::kSignValidate, ValidateSignatures, FileCarriesSignatures}},
            .init = Init,
            .onDocChanged = OnPlacementDocChanged,
            .paintOverlay = PaintPlacements,
            .onDestroy = CancelPlacement,
            .onKey = OnPlacementKey,
            .onMouse = OnPlacementMouse,
            .cursorAt = PlacementCursor,
            .onCaptureLost = OnPlacementCaptureLost,
            .isToolActive = IsPlacing,
            .deselectAll = CancelPlacement};
}

}  // namespace rireriredor::protect
