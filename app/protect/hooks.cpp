/*
 * Ties passwords, signing and validation to the shell through one table of commands and callbacks.
 * Init offers this package's functions to the shell's protection services, which other code can
 * then use without knowing the package. Placement mode and the waiting bar both depend on the
 * document, so their changes and their end are passed on together here.
 */
#include "app/protect/hooks.h"

#include "app/chrome/command_names.h"
#include "app/protect/certificates/certificate_window.h"
#include "app/protect/passwords/password_command.h"
#include "app/protect/saving/protected_save.h"
#include "app/protect/signing/placement_mode.h"
#include "app/protect/signing/sign_command.h"
#include "app/protect/validation/validate_command.h"
#include "app/protect/waiting_bar.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/services/protect.h"

namespace rireriredor::protect {
namespace {

// An empty function says that there is nothing to hold; otherwise the answer is the function that
// takes up placing again.
std::function<void()> HoldPlacement() {
    if (!IsPlacing()) return nullptr;
    return GoOnPlacing;
}

void OnDocChanged() {
    OnPlacementDocChanged();
    UpdateWaitingBar();
}

void OnDestroy() {
    CancelPlacement();
    DestroyWaitingBar();
}

void Init() {
    HoldWith(HoldPlacement);
    IsProtectionPending.Offer(HasPendingProtection);
    NewProtection.Offer(NewProtectionOf);
    PasswordOfCopies.Offer(PasswordOfCopiesOf);
    IsSaveDeclined.Offer(DeclinesSave);
    WriteProtected.Offer(SaveWithPendingProtection);
}

}  // namespace

FeatureHooks Hooks() {
    // The two certificate windows work on the user's stores and need no document, hence Always.
    // Signing is wrapped in a lambda because SignDocumentCommand takes an argument, here nothing.
    return {.name = "protect",
            .commands = {{cmd::kProtectPassword, ApplyPasswordSecurity},
                         {cmd::kSignPlace, TogglePlacement, HasDocument, IsPlacing},
                         {cmd::kSignDocument, [] { SignDocumentCommand(std::nullopt); }},
                         {cmd::kSignDigitalIds, ShowDigitalIds, Always},
                         {cmd::kSignTrustedCerts, ShowTrustedCertificates, Always},
                         {cmd::kSignTimeStamp, TimeStampDocumentCommand},
                         {cmd::kSignValidate, ValidateSignatures, FileCarriesSignatures}},
            .init = Init,
            .onDocChanged = OnDocChanged,
            .onLayout = PlaceWaitingBar,
            .paintOverlay = PaintPlacements,
            .onDestroy = OnDestroy,
            .onKey = OnPlacementKey,
            .onMouse = OnPlacementMouse,
            .cursorAt = PlacementCursor,
            .onCaptureLost = OnPlacementCaptureLost,
            .isToolActive = IsPlacing,
            .deselectAll = CancelPlacement};
}

}  // namespace rireriredor::protect
