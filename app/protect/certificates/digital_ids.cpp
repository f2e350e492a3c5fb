/*
 * Reads PKCS #12 files, keeps the IDs in them that can sign, and turns these into signature
 * settings or into entries of the personal store. Unlocking a stored ID and adding IDs from a file
 * take the same path: one password prompt, then ReadPkcs12File, which works behind a progress
 * window and puts a failure into words. An empty list means that the user gave up or has already
 * been told what is wrong, so the callers just stop. The password that opened the file travels on
 * with the IDs, because signing or storing needs it again.
 */
#include "app/protect/certificates/digital_ids.h"

#include <cstdio>
#include <ctime>
#include <memory>
#include <utility>

#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/password_prompt.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "platform/base/foreign_text.h"
#include "platform/base/system.h"
#include "platform/base/text.h"
#include "platform/crypto/signed_message.h"

namespace rireriredor::protect {
namespace {

// Asks once, with no second try after a wrong password. `password` is set as soon as one is
// entered, so it means something only when the list is not empty.
std::vector<crypto::DigitalId> AskAndRead(const std::u16string& path, const std::u16string& name,
                                          std::string& password) {
    std::u16string typed, error;
    if (!RunPromptDialog(kDigitalIdsTitle, u"Password of " + name + u":", true, typed)) return {};
    password = base::EncodeUtf8(typed);
    std::vector<crypto::DigitalId> ids = ReadPkcs12File(path, password, error);
    if (ids.empty()) Warn(error, kDigitalIdsTitle);
    return ids;
}

// Writes `password` only when the dialog is accepted, and the check below lets no empty one
// through.
bool AskNewPassword(std::string& password) {
    std::u16string typed, confirmation;
    Dialog dialog(kDigitalIdsTitle);
    dialog.Note(u"This file has no password. Choose one under which its private key is kept.");
    dialog.Password(u"Password:", typed);
    dialog.Password(u"Confirm:", confirmation);
    dialog.check = [&] {
        return (!typed.empty() && typed == confirmation) || dialog.Refuse(u"Enter the same password twice.");
    };
    if (!dialog.Run()) return false;
    password = base::EncodeUtf8(typed);
    return true;
}

}  // namespace

FileRequest Pkcs12FileRequest() {
    return {.title = u"Choose a PKCS#12 certificate file",
            .types = {{u"PKCS#12 files (*.pfx;*.p12)", u"*.pfx;*.p12"}, {u"All files", u"*.*"}}};
}

std::u16string CertDisplayName(const crypto::Certificate& certificate) {
    const std::u16string name = base::OneLine(base::DecodeUtf8(certificate.DisplayName()));
    return name.empty() ? u"(unnamed certificate)" : name;
}

std::vector<crypto::DigitalId> ReadPkcs12File(const std::u16string& path, const std::string& password,
                                              std::u16string& error) {
    // 2 to the power of 26 bytes, which is 64 MiB.
    constexpr uint64_t kLargestFile = uint64_t{1} << 26;
    std::u16string problem;
    const std::optional<std::string> file = ReadForeignFile(path, problem, kLargestFile);
    const std::string bytes = file.value_or("");
    const auto read = std::make_shared<std::vector<crypto::DigitalId>>();
    // The work owns copies of the bytes and the password and shares the result, so it does not
    // lean on this call's locals if the user leaves before it is done.
    const auto work = [read, bytes, password](Progress&) { *read = crypto::ReadDigitalIds(bytes, password); };
    // No file and no problem means that the user left during the reading, and then the second step
    // is not started. With a problem the work still runs, on empty bytes, and the first message
    // below reports it.
    const bool isLeft =
        (!file && problem.empty()) ||
        !RunOrLeave(kDigitalIdsTitle, u"Opening " + ShownName(path) + u"...", work, Appears::WhenItTakesLong);
    if (isLeft) {
        error = u"The certificate file was not opened.";
        return {};
    }
    const std::vector<crypto::DigitalId>& ids = *read;
    // A filtered copy, as the full list is still needed to explain why nothing is usable. The
    // order stays, so the first usable ID of the file comes first.
    std::vector<crypto::DigitalId> usable = ids;
    std::erase_if(usable, [](const crypto::DigitalId& id) { return !id.key || !crypto::CanSign(id); });
    if (!usable.empty()) return usable;
    // The order of these tests matters, as each one relies on those before it. The password is
    // blamed only once the file is known to be PKCS #12 and not too slow to open, and ids[0] is
    // read only when the list is not empty. With several IDs, the first one alone is explained.
    error =
        bytes.empty() ? u"The file with the digital ID could not be read. " + problem
        : !crypto::PFXIsPFXBlob(bytes)
            ? u"This file is not a digital ID. The name of such a file ends with .pfx or .p12."
        : crypto::PFXIsTooSlow(bytes) ? u"The file with the digital ID is made so that opening it would take minutes "
                                        u"or days. Ask whoever gave it "
                                        u"to you for another one."
        : ids.empty() ? u"The file with the digital ID could not be opened with that password."
        : !ids[0].key
            ? u"The file has a certificate without its private key, which signing takes. Export your digital ID again, "
              u"together with the private key."
            : u"Documents cannot be signed with this kind of key (" +
                  base::DecodeUtf8(ids[0].certificate.KeyDescription()) +
                  u"). Choose a digital ID with an RSA or EC key.";
    return {};
}

std::u16string DateText(int64_t time) {
    // The day is that of the local time zone, so one moment can give different dates on two
    // machines: 23:30 UTC on 31 January is 1 February one hour further east.
    const base::LocalTime local = base::LocalTimeOf(time);
    char text[40];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d", local.year, local.month, local.day);
    return base::DecodeUtf8(text);
}

// A doubt does not stop anything here; it is handed on as text in the settings. Only the first
// that applies is given, with the dates before the purpose. Both ends of the validity count as
// valid.
SignatureSettings SettingsFor(const crypto::DigitalId& id, const std::u16string& path, const std::string& password) {
    SignatureSettings settings;
    settings.certificatePath = path;
    settings.certificatePassword = password;
    settings.signerName = CertDisplayName(id.certificate);
    const int64_t now = std::time(nullptr);
    const std::u16string certificate = u"The certificate of " + settings.signerName;
    if (now > id.certificate.NotAfter()) {
        settings.doubt = certificate + u" ended on " + DateText(id.certificate.NotAfter()) + u".";
    } else if (now < id.certificate.NotBefore()) {
        settings.doubt = certificate + u" is not valid before " + DateText(id.certificate.NotBefore()) + u".";
    } else if (!id.certificate.IsForSigning()) {
        settings.doubt = certificate + u" was not issued for signing documents.";
    }
    return settings;
}

// The engine signs with the store's own file, so the key is never copied anywhere.
std::optional<SignatureSettings> UnlockStoredId(const crypto::StoredCertificate& stored) {
    // The path of the key file, not that of the certificate. It also goes into the settings,
    // together with the password that has just opened it.
    const std::u16string path = base::DecodeUtf8(stored.keyPath);
    std::string password;
    const std::vector<crypto::DigitalId> ids = AskAndRead(path, CertDisplayName(stored.certificate), password);
    return !ids.empty() ? std::optional(SettingsFor(ids[0], path, password)) : std::nullopt;
}

std::optional<crypto::Certificate> AddDigitalIdsFromFile() {
    const std::optional<std::u16string> path = ChooseOpenFile(Pkcs12FileRequest());
    std::string password, error;
    // A cancelled file picker gives an empty list too, and so shares the exit below.
    const std::vector<crypto::DigitalId> ids =
        path ? AskAndRead(*path, FileNameOfPath(*path), password) : std::vector<crypto::DigitalId>();
    // An empty password here means that the file opened without one. The store keeps the key under
    // a password, so a new one is asked for, but not before the file has proved usable.
    if (ids.empty() || (password.empty() && !AskNewPassword(password))) return std::nullopt;
    for (const crypto::DigitalId& id : ids) {
        if (crypto::AddDigitalId(id, password, error)) continue;
        Warn(base::DecodeUtf8(error), kDigitalIdsTitle);
        // IDs added before the failure stay in the store, though the answer is nothing.
        return std::nullopt;
    }
    return ids[0].certificate;
}

}  // namespace rireriredor::protect
