/*
 * Shows the certificates of one store in a table and lets the user view, add and remove them, or
 * choose one to sign with. One window class serves both the personal and the root store; the store
 * it is built with decides the title, the way of adding and the warning before a removal. Adding
 * and removing change the store first, then the list is read anew from it, so the table shows what
 * the store holds. Certificates from a file reach the root store through TrustCertificate, which
 * asks about each with its fingerprint.
 */
#include "app/protect/certificates/certificate_window.h"

#include <algorithm>

#include "app/protect/certificates/digital_ids.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/list_view.h"
#include "app/shell/package.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor::protect {
namespace {

using base::DecodeUtf8;
using crypto::Store;

constexpr char16_t kTrustedTitle[] = u"Trusted Certificates";

// The fingerprint in groups, so that it can be compared by eye.
std::u16string FingerprintText(const crypto::Certificate& certificate) {
    constexpr size_t kGroup = 8;
    std::string text = certificate.Fingerprint();
    // The step is one more than the group, to pass over the space just put in. Sixteen digits get
    // one space at 8; the next stop is 17, the new length, so no space trails: "01234567
    // 89abcdef".
    for (size_t at = kGroup; at < text.size(); at += kGroup + 1) text.insert(at, " ");
    return DecodeUtf8(text);
}

void ViewCertificate(const std::u16string& title, const crypto::Certificate& certificate) {
    std::u16string details =
        u"Issued to: " + DecodeUtf8(certificate.Subject()) + u"\n\nIssued by: " + DecodeUtf8(certificate.Issuer()) +
        u"\n\nValid from " + DateText(certificate.NotBefore()) + u" to " + DateText(certificate.NotAfter()) +
        u"\nSerial number: " + DecodeUtf8(certificate.SerialNumber()) + u"\nPublic key: " +
        DecodeUtf8(certificate.KeyDescription()) + u"\n\nSHA-256 fingerprint:\n" + FingerprintText(certificate);
    Dialog dialog(title);
    dialog.Note(CertDisplayName(certificate));
    dialog.TextArea({}, details, 14).ReadOnly().Width(660);
    dialog.Buttons(u"Close", {});
    dialog.Run();
}

// Answers with the first certificate that was added, for the list to select, or with nothing when
// none was.
std::optional<crypto::Certificate> AddTrustedCertificatesFromFile() {
    const std::optional<std::u16string> path = ChooseOpenFile(
        {.title = u"Choose a certificate file",
         .types = {{u"Certificates (*.cer;*.crt;*.pem;*.der)", u"*.cer;*.crt;*.pem;*.der"}, {u"All files", u"*.*"}}});
    if (!path) return std::nullopt;
    // A file that cannot be read counts as an empty one, so both cases end in the one warning
    // below.
    const auto certificates = crypto::ReadCertificates(base::ReadWholeFile(base::EncodeUtf8(*path)).value_or(""));
    if (certificates.empty()) Warn(u"No certificate could be read from this file.", kTrustedTitle);
    std::optional<crypto::Certificate> added;
    for (const crypto::Certificate& certificate : certificates) {
        // The first refusal or failure ends the whole import. Of three certificates with the
        // second declined, the first stays trusted and the third is not asked about.
        if (!TrustCertificate(certificate)) break;
        if (!added) added = certificate;
    }
    return added;
}

// Row i of list_ stands for certificates_[i]; Reload alone changes either, and always both. The
// dialog's callbacks hold `this`, so the window must stay where it was built while the dialog
// runs.
class CertificateWindow {
  public:
    CertificateWindow(Store store, const std::u16string& text)
        : store_(store), title_(store == Store::Personal ? kDigitalIdsTitle : kTrustedTitle), dialog_(title_) {
        const auto isChosen = [this] { return list_.Chosen() >= 0; };
        Reload();
        dialog_.Note(text);
        dialog_.Table({}, list_, 12);
        dialog_.Button(u"View...", [this] { View(); }).Beside().EnabledIf(isChosen);
        dialog_.Button(u"Add...", [this] { Add(); }).Beside();
        // Entries without a path are those shown as added by the system, and they cannot be
        // removed here. The test for a chosen row has to come first, because Chosen() throws
        // without one. isChosen is captured by copy, since it is a local of this constructor.
        dialog_.Button(u"Remove", [this] { Remove(); }).Beside().EnabledIf([=, this] {
            return isChosen() && !Chosen().path.empty();
        });
    }

    void Show() {
        list_.onActivate = [this](int) { View(); };
        dialog_.Buttons(u"Close", {});
        dialog_.Run();
    }

    // Answers with a copy, because the callers use a temporary window whose list is gone when the
    // call ends. The check makes sure that a row is chosen when the dialog is accepted.
    std::optional<crypto::StoredCertificate> Choose() {
        dialog_.check = [this] {
            return list_.Chosen() >= 0 || dialog_.Refuse(u"Select a certificate, or add one first.");
        };
        return dialog_.Run() ? std::optional(Chosen()) : std::nullopt;
    }

  private:
    // Needs a chosen row: an index of -1 becomes a huge number here, and at() throws.
    const crypto::StoredCertificate& Chosen() const { return certificates_.at(static_cast<size_t>(list_.Chosen())); }

    // Selects `wanted` again by its fingerprint, as its index may have moved in the new listing.
    // Without a match the first row is chosen, and in an empty store none (-1).
    void Reload(const std::optional<crypto::Certificate>& wanted = {}) {
        certificates_ = crypto::ListCertificates(store_);
        std::vector<ListView::Row> rows;
        for (const auto& [certificate, path, keyPath] : certificates_) {
            rows.push_back({CertDisplayName(certificate), DecodeUtf8(certificate.IssuerDisplayName()),
                            DateText(certificate.NotAfter()), path.empty() ? u"the system" : u"you"});
        }
        list_.SetRows(std::move(rows));
        const auto found = std::ranges::find_if(certificates_, [&](const crypto::StoredCertificate& stored) {
            return wanted && stored.certificate.Fingerprint() == wanted->Fingerprint();
        });
        const bool isThere = found != certificates_.end();
        list_.Choose(certificates_.empty() ? -1 : isThere ? static_cast<int>(found - certificates_.begin()) : 0);
    }

    void View() {
        if (list_.Chosen() >= 0) ViewCertificate(title_, Chosen().certificate);
    }

    void Add() {
        const std::optional<crypto::Certificate> added =
            store_ == Store::Personal ? AddDigitalIdsFromFile() : AddTrustedCertificatesFromFile();
        // Reloads even when nothing is reported as added, since an import that failed halfway may
        // have left some entries in the store. The old selection is then kept. Chosen() is reached
        // only when a row is chosen.
        Reload(added || list_.Chosen() < 0 ? added : std::optional(Chosen().certificate));
    }

    // Relies on the button being enabled only for a chosen row that has a path. Chosen() refers
    // into certificates_, so the entry must not be used after Reload.
    void Remove() {
        const std::u16string loss =
            store_ == Store::Personal ? u"\n\nIts private key is deleted from the store with it." : u"";
        const std::u16string question = u"Remove " + CertDisplayName(Chosen().certificate) + u"?" + loss;
        // Enter declines, so that a hasty key press removes nothing.
        if (!Ask(question, title_, Tone::Question, Enter::Declines)) return;
        std::string error;
        if (!crypto::RemoveCertificate(Chosen(), error)) Warn(DecodeUtf8(error), title_);
        Reload();
    }

    const Store store_;
    // Must be declared before dialog_, which is built from it: members are initialised in the
    // order of their declaration.
    const std::u16string title_;
    std::vector<crypto::StoredCertificate> certificates_;
    ListView list_{{{u"Issued to", 210}, {u"Issued by", 210}, {u"Expires", 90}, {u"Added by", 90}}};
    Dialog dialog_;
};

}  // namespace

void ShowDigitalIds() {
    CertificateWindow(Store::Personal, u"Your certificates (personal store). Select one to view its details.").Show();
}

void ShowTrustedCertificates() {
    CertificateWindow(Store::Root, u"Trusted root certification authorities. Select one to view its details.").Show();
}

// False stands for both a refusal and a failure to add; only the failure gets a warning, so
// callers need not say more.
bool TrustCertificate(const crypto::Certificate& certificate) {
    const std::u16string question = u"Trust " + CertDisplayName(certificate) +
                                    u", and every certificate that it issues?\n\nSHA-256 fingerprint:\n" +
                                    FingerprintText(certificate);
    if (!Ask(question, kTrustedTitle, Tone::Question, Enter::Declines)) return false;
    std::string error;
    const bool isAdded = crypto::AddTrustedCertificate(certificate, error);
    if (!isAdded) Warn(DecodeUtf8(error), kTrustedTitle);
    return isAdded;
}

// Only picks the certificate. The password is asked for and the key is read in UnlockStoredId.
std::optional<crypto::StoredCertificate> ChooseDigitalId() {
    return CertificateWindow(Store::Personal, u"Select the certificate to sign with (it must have a private key).")
        .Choose();
}

}  // namespace rireriredor::protect
