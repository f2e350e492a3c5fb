#include "app/protect/signing/sign_command.h"

#include "app/protect/saving/copies.h"
#include "app/protect/signing/sign_dialog.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"

namespace rireriredor::protect {
namespace {

constexpr char16_t kSignTitle[] = u"Sign", kStampTitle[] = u"Time Stamp Document";
constexpr char16_t kUsualTimeStampServer[] = u"http://timestamp.digicert.com";

void SaveSignedCopy(const SignatureSettings& signature, const SignaturePlacement* placement) {
    const std::optional<std::u16string> path = AskCopyPath(u"Sign and Save Copy As", u"_signed");
    std::u16string error;
    if (path && WriteProtectedCopy(*path,
                                   {.encryption = ActiveProtection().NewEncryption(),
                                    .signature = &signature,
                                    .signatureField = signature.field},
                                   placement, error)) {
        const std::u16string text = u"Signed copy written:\n" + *path + u"\n\nSigned by: " + signature.signerName +
                                    (signature.reason.empty() ? u"" : u"\nReason: " + signature.reason) +
                                    u"\n\nOpen the signed copy?";
        const EncryptionSettings* encryption = ActiveProtection().NewEncryption();
        if (Ask(text, kSignTitle, Tone::Information))
            OpenDocument(*path, encryption ? encryption->openPassword : std::string());
    }
    if (!error.empty()) Warn(u"The signed copy could not be written.\n\n" + error, kSignTitle);
}

void SaveTimeStampedCopy(const std::u16string& server) {
    const std::optional<std::u16string> path = AskCopyPath(u"Time Stamp and Save Copy As", u"_timestamped");
    std::u16string error;
    if (path && WriteProtectedCopy(*path, {.timeStampServer = server}, nullptr, error))
        Inform(u"Time-stamped copy written:\n" + *path, kStampTitle);
    if (!error.empty()) Warn(u"The time-stamped copy could not be written.\n\n" + error, kStampTitle);
}

}  // namespace

void SignDocumentCommand(std::optional<SignaturePlacement> placement, int32_t waitingField) {
    SignatureSettings signature;
    signature.field = waitingField;
    const SignAnswer answer = RunSignDialog(signature, placement ? &*placement : nullptr);
    if (answer == SignAnswer::Cancel) return;
    const SignaturePlacement* const placed = placement ? &*placement : nullptr;
    if (answer == SignAnswer::SaveCopy) return SaveSignedCopy(signature, placed);
    PlaceSignatureField(placed);
    ActiveProtection().signature = signature;
    ActiveProtection().hasFailed = false;
    MarkDocumentDirty();
    InvalidateDocumentArea();
    Inform(u"The document will be signed by " + signature.signerName +
               u" when it is saved.\n\nTo write a signed copy right now, use \"Sign and Save Copy As...\".",
           kSignTitle);
}

void TimeStampDocumentCommand() {
    constexpr int kSaveCopy = 237;
    std::u16string server = ReadSettingString(kTimeStampServerSetting, u"");
    if (server.empty()) server = kUsualTimeStampServer;
    Dialog dialog(kStampTitle);
    dialog.Text(u"Time stamp server (RFC 3161 URL):", server).Id(236).LabelAbove();
    dialog.Note(
        u"A document time stamp (PAdES DocTimeStamp) is fetched from the server over the network and embedded; the "
        u"server "
        u"must be reachable.  Applied on Save, or written into a copy now.");
    dialog.Answer(kSaveCopy, u"Time Stamp and Save Copy As...");
    dialog.Buttons(u"Apply on Save");
    dialog.check = [&] {
        return server.starts_with(u"http://") || server.starts_with(u"https://") ||
               dialog.Refuse(u"Enter the time stamp server's URL (http:// or https://).");
    };
    const int answer = dialog.Run();
    if (!answer) return;
    WriteSettingString(kTimeStampServerSetting, server);
    if (answer == kSaveCopy) return SaveTimeStampedCopy(server);
    ActiveProtection().timeStampServer = server;
    ActiveProtection().hasFailed = false;
    MarkDocumentDirty();
    Inform(u"A document time stamp from\n" + server + u"\nwill be added when the document is saved." +
               (ActiveProtection().signature
                    ? u"\n\nThe pending signature will carry this time stamp (signature time stamp)."
                    : u""),
           kStampTitle);
}

}  // namespace rireriredor::protect
