/*
 * Carries out the commands to sign and to time stamp. Each runs its dialog, then reads the saved
 * file, and then either writes a protected copy at once or records the request in the pending
 * protection for the next save. Copies are made from a changed duplicate of that protection, so
 * what waits for the save is not altered by them. A cancelled dialog ends the command before
 * anything is read or recorded.
 */
#include "app/protect/signing/sign_command.h"

#include <algorithm>

#include "app/protect/saving/copies.h"
#include "app/protect/signing/sign_dialog.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "engine/api/fields.h"

namespace rireriredor::protect {
namespace {

constexpr char16_t kSignTitle[] = u"Sign", kStampTitle[] = u"Time Stamp Document";
constexpr char16_t kUsualTimeStampServer[] = u"http://timestamp.digicert.com";

// Names each signer once in the order of the signatures: A, B and A again give "A, B".
std::u16string SignersOf(const Protection& protection) {
    std::vector<std::u16string> names;
    for (const SignatureSettings& signature : protection.signatures) {
        if (!std::ranges::count(names, signature.signerName)) names.push_back(signature.signerName);
    }
    std::u16string text;
    for (const std::u16string& name : names) text += (text.empty() ? u"" : u", ") + name;
    return text;
}

// Empty for field 0 and for a field that can't be read.
std::u16string FieldName(int32_t field) {
    tavro::TFieldInfo info;
    return field && tavro::pdfGetFieldInfo(ActiveDocument(), field, &info) ? info.name : u"";
}

// The copy has what waits for the save, too: it is what the next save would make, and one signature more.
void SaveSignedCopy(const SignatureSettings& signature, const SignaturePlacement* placement) {
    // Without a path nothing is written and the error stays empty, so a cancelled choice ends
    // without a message.
    const std::optional<std::u16string> path = AskCopyPath(u"Sign and Save Copy As", u"_signed");
    std::u16string error;
    Protection protection = ActiveProtection();
    protection.timeStampServer.clear();
    // With a placement the signature has no field number yet, since the field exists only while
    // the copy is written, so it is simply appended. Without one, Add may put it in the place of a
    // signature that waits.
    placement ? protection.signatures.push_back(signature) : void(protection.Add(signature));
    if (path && WriteProtectedCopy(*path, protection, placement, error)) {
        const std::u16string text = u"Signed copy written:\n" + *path + u"\n\nSigned by: " + SignersOf(protection) +
                                    (signature.reason.empty() ? u"" : u"\nReason: " + signature.reason) +
                                    u"\n\nOpen the signed copy?";
        if (Ask(text, kSignTitle, Tone::Information)) OpenDocument(*path, PasswordOfCopiesOf(ActiveTab()));
    }
    if (!error.empty()) Warn(u"The signed copy could not be written.\n\n" + error, kSignTitle);
}

void SaveTimeStampedCopy(const std::u16string& server) {
    const std::optional<std::u16string> path = AskCopyPath(u"Time Stamp and Save Copy As", u"_timestamped");
    std::u16string error;
    // Takes over the pending encryption but not the signatures that wait.
    const Protection protection{.encryption = ActiveProtection().encryption, .timeStampServer = server};
    if (path && WriteProtectedCopy(*path, protection, nullptr, error))
        Inform(u"Time-stamped copy written:\n" + *path, kStampTitle);
    if (!error.empty()) Warn(u"The time-stamped copy could not be written.\n\n" + error, kStampTitle);
}

// A signature stands behind the file as it was saved last. Where the document is opened anew for that, the field has
// another number.
void BeginToSign(int32_t& field) {
    // The name is read before the file, because it is what finds the field again when the numbers
    // have changed.
    const std::u16string name = FieldName(field);
    ReadSavedFile();
    if (!field) return;
    const std::vector<int32_t> fields = WaitingFields();
    const auto same = std::ranges::find(fields, name, FieldName);
    // 0 when no waiting field has that name any more; the signature is then an invisible one.
    field = same == fields.end() ? 0 : *same;
}

}  // namespace

void SignDocumentCommand(std::optional<SignaturePlacement> placement, int32_t waitingField) {
    SignatureSettings signature;
    signature.field = waitingField;
    const SignAnswer answer = RunSignDialog(signature, placement ? &*placement : nullptr);
    if (answer == SignAnswer::Cancel) return;
    // Has to come before a field is placed: the document may be opened anew here, and a field
    // added earlier would be lost with the old one.
    BeginToSign(signature.field);
    if (answer == SignAnswer::SaveCopy) return SaveSignedCopy(signature, placement ? &*placement : nullptr);
    std::u16string problem;
    if (placement) signature.field = PlaceSignatureField(*placement, problem);
    // True only if a box was asked for and made. Otherwise the signature keeps field 0 and is
    // still recorded, after the warning.
    signature.isPlaced = placement && signature.field;
    if (placement && !signature.isPlaced) {
        Warn(u"The box for the signature could not be placed on the page." + problem +
                 u"\n\nThe document can still be signed, but the signature will be invisible (no box on the page).",
             kSignTitle);
    }
    Protection protection = ActiveProtection();
    // Add returns the name of the signer whose waiting signature was replaced, or an empty text;
    // the message below depends on it.
    const std::u16string former = protection.Add(signature);
    ChangeProtection(signature.isPlaced ? kPlaceLabel : u"Sign Document", protection);
    Inform(u"The document will be signed by " + signature.signerName + u" when it is saved." +
               (former.empty() ? u"" : u" This takes the place of the signature by " + former + u" that was waiting.") +
               u"\n\nTo write a signed copy right now, use \"Sign and Save Copy As...\".",
           kSignTitle);
}

void TimeStampDocumentCommand() {
    constexpr int kSaveCopy = 237;
    std::u16string server = ReadSettingString(kTimeStampServerSetting, u"");
    if (server.empty()) server = kUsualTimeStampServer;
    Dialog dialog(kStampTitle);
    dialog.Text(u"Address of the time stamp server:", server).Id(236).LabelAbove();
    dialog.Note(
        u"A time stamp proves that the document was there at this time, as it is now. It comes from the server over "
        u"the internet: with the next save, or into a copy now.");
    dialog.Answer(kSaveCopy, u"Time Stamp and Save Copy As...");
    dialog.Buttons(u"Apply on Save");
    // Checks only how the address begins. Whether a server answers there shows when the time stamp
    // is fetched.
    dialog.check = [&] {
        return server.starts_with(u"http://") || server.starts_with(u"https://") ||
               dialog.Refuse(u"Enter the address of the time stamp server. It begins with http:// or https://.");
    };
    const int answer = dialog.Run();
    if (!answer) return;
    // Remembered for the next time once the dialog is accepted, whether or not a copy is written
    // afterwards.
    WriteSettingString(kTimeStampServerSetting, server);
    ReadSavedFile();
    if (answer == kSaveCopy) return SaveTimeStampedCopy(server);
    // Changes the server alone, so signatures and encryption that already wait are kept.
    Protection protection = ActiveProtection();
    protection.timeStampServer = server;
    ChangeProtection(kStampTitle, protection);
    Inform(
        u"A time stamp from\n" + server + u"\nwill be added when the document is saved." +
            (!protection.signatures.empty() ? u"\n\nThe signatures that wait for the save will carry this time stamp."
                                            : u""),
        kStampTitle);
}

}  // namespace rireriredor::protect
