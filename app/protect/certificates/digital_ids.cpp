#include "app/protect/certificates/digital_ids.h"

#include <cstdio>
#include <ctime>
#include <memory>
#include <utility>

#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/password_prompt.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "platform/base/files.h"
#include "platform/base/foreign_text.h"
#include "platform/base/system.h"
#include "platform/base/text.h"
#include "platform/crypto/signed_message.h"

namespace rireriredor::protect {
namespace {

std::optional<crypto::DigitalId> AskAndRead(const std::u16string& path, const std::u16string& name,
                                            std::string& password) {
    std::u16string typed, error;
    if (!RunPromptDialog(kDigitalIdsTitle, u"Password of " + name + u":", true, typed)) return std::nullopt;
    password = base::EncodeUtf8(typed);
    std::optional<crypto::DigitalId> id = ReadPkcs12File(path, password, error);
    if (!id) Warn(error, kDigitalIdsTitle);
    return id;
}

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

std::optional<crypto::DigitalId> ReadPkcs12File(const std::u16string& path, const std::string& password,
                                                std::u16string& error) {
    const auto read = std::make_shared<std::pair<std::string, std::optional<crypto::DigitalId>>>();
    const auto& [bytes, id] = *read;
    const auto work = [read, path, password](Progress&) {
        read->first = base::ReadWholeFile(base::EncodeUtf8(path)).value_or("");
        read->second = crypto::PFXImportCertStore(read->first, password);
    };
    if (!RunOrLeave(kDigitalIdsTitle, u"Opening " + ShownName(path) + u"...", work, Appears::WhenItTakesLong)) {
        error = u"The certificate file was not opened.";
        return std::nullopt;
    }
    if (id && id->key && crypto::CanSign(*id)) return id;
    error =
        bytes.empty() ? u"The file with the digital ID could not be read."
        : !crypto::PFXIsPFXBlob(bytes)
            ? u"This file is not a digital ID. The name of such a file ends with .pfx or .p12."
        : crypto::PFXIsTooSlow(bytes) ? u"The file with the digital ID is made so that opening it would take minutes "
                                        u"or days. Ask whoever gave it "
                                        u"to you for another one."
        : !id ? u"The file with the digital ID could not be opened with that password."
        : !id->key
            ? u"The file has a certificate without its private key, which signing takes. Export your digital ID again, "
              u"together with the private key."
            : u"Documents cannot be signed with this kind of key (" +
                  base::DecodeUtf8(id->certificate.KeyDescription()) + u"). Choose a digital ID with an RSA or EC key.";
    return std::nullopt;
}

std::u16string DateText(int64_t time) {
    const base::LocalTime local = base::LocalTimeOf(time);
    char text[40];
    std::snprintf(text, sizeof text, "%04d-%02d-%02d", local.year, local.month, local.day);
    return base::DecodeUtf8(text);
}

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
    const std::u16string path = base::DecodeUtf8(stored.keyPath);
    std::string password;
    const std::optional<crypto::DigitalId> id = AskAndRead(path, CertDisplayName(stored.certificate), password);
    return id ? std::optional(SettingsFor(*id, path, password)) : std::nullopt;
}

void AddDigitalIdFromFile() {
    const std::optional<std::u16string> path = ChooseOpenFile(Pkcs12FileRequest());
    std::string password, error;
    const std::optional<crypto::DigitalId> id = path ? AskAndRead(*path, ShownName(*path), password) : std::nullopt;
    if (!id || (password.empty() && !AskNewPassword(password))) return;
    if (!crypto::AddDigitalId(*id, password, error)) Warn(base::DecodeUtf8(error), kDigitalIdsTitle);
}

}  // namespace rireriredor::protect
