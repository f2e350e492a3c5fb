/*
 * Keeps certificates as files in one private folder for each Store and reads the system's bundle
 * beside them. Keep writes files named by fingerprint; OwnCertificates finds them again by their
 * extension. The .cer file makes an entry visible, and the name of its .p12 file is derived from
 * it. Nothing is held in memory, so each call sees the folders as they are now.
 */
#include "platform/crypto/certificate_store.h"

#include <openssl/x509.h>
#include <sys/stat.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "platform/base/files.h"
#include "platform/base/folder_entries.h"
#include "platform/base/numbers.h"

namespace crypto {
namespace {

constexpr const char *kCertificateExtension = ".cer", *kKeyExtension = ".p12";

std::string FolderOf(Store store) {
    return base::JoinPath(base::ConfigFolder(), store == Store::Personal ? "digital-ids" : "trusted-certificates");
}

std::string SystemBundle() {
    // The environment variable that OpenSSL itself heeds goes before its built-in path; set but
    // empty, it counts as not set.
    const char* chosen = std::getenv(X509_get_default_cert_file_env());
    return chosen && *chosen ? chosen : X509_get_default_cert_file();
}

std::vector<Certificate> CertificatesIn(const std::string& path) {
    return ReadCertificates(base::ReadWholeFile(path).value_or(""));
}

std::vector<StoredCertificate> OwnCertificates(Store store) {
    std::vector<StoredCertificate> list;
    for (const std::string& path : base::EntriesOf(FolderOf(store))) {
        if (!path.ends_with(kCertificateExtension)) continue;
        const std::vector<Certificate> found = CertificatesIn(path);
        if (found.empty()) continue;
        // "AB12.cer" leads to "AB12.p12". Whether that file exists is not checked here.
        const std::string keyPath = std::filesystem::path(path).replace_extension(kKeyExtension);
        list.push_back({found.front(), path, store == Store::Personal ? keyPath : ""});
    }
    return list;
}

// Files are named after the certificate, so that one which is added again takes its own place.
bool Keep(Store store, const Certificate& certificate, const char* extension, std::string_view bytes,
          std::string& error) {
    const std::string folder = FolderOf(store), path = base::JoinPath(folder, certificate.Fingerprint() + extension);
    // The result is ignored because the folder may already exist. The chmod below fails if there
    // is none, and narrows the rights of an older one.
    mkdir(folder.c_str(), 0700);
    if (bytes.empty() || chmod(folder.c_str(), 0700) != 0) {
        error = "Cannot write " + path;
        return false;
    }
    return base::WriteFileSafely(path, bytes, &error) && chmod(path.c_str(), 0600) == 0;
}

}  // namespace

std::vector<StoredCertificate> ListCertificates(Store store) {
    std::vector<StoredCertificate> list = OwnCertificates(store);
    if (store == Store::Root) {
        for (const Certificate& certificate : CertificatesIn(SystemBundle())) list.push_back({certificate, "", ""});
    }
    // False sorts before true, so entries with a path precede those of the system. Names ignore
    // ASCII case: "bob" comes between "Ann" and "Carl".
    std::ranges::sort(list, {}, [](const StoredCertificate& stored) {
        return std::pair(stored.path.empty(), base::ToLowerAscii(stored.certificate.DisplayName()));
    });
    return list;
}

std::vector<Certificate> TrustedCertificates() {
    std::vector<Certificate> trusted = CertificatesIn(SystemBundle());
    for (const StoredCertificate& own : OwnCertificates(Store::Root)) trusted.push_back(own.certificate);
    return trusted;
}

bool AddTrustedCertificate(const Certificate& certificate, std::string& error) {
    return Keep(Store::Root, certificate, kCertificateExtension, certificate.Der(), error);
}

bool AddDigitalId(const DigitalId& id, const std::string& password, std::string& error) {
    if (!id.key || password.empty()) {
        error = id.key ? "A digital ID is kept only under a password." : "The certificate has no private key.";
        return false;
    }
    // The key is written first: if that fails, no certificate is written that would list an ID
    // without its key.
    return Keep(Store::Personal, id.certificate, kKeyExtension, PFXExportCertStoreEx(id, password), error) &&
           Keep(Store::Personal, id.certificate, kCertificateExtension, id.certificate.Der(), error);
}

bool RemoveCertificate(const StoredCertificate& stored, std::string& error) {
    if (stored.path.empty()) {
        error = "This certificate belongs to the system and cannot be removed here.";
        return false;
    }
    std::error_code problem;
    // The key goes first. If it cannot be removed, the certificate stays listed and the user can
    // try again. A key file that is already gone is no error.
    if (!stored.keyPath.empty()) std::filesystem::remove(stored.keyPath, problem);
    if (!problem) std::filesystem::remove(stored.path, problem);
    if (problem) error = problem.message();
    return !problem;
}

}  // namespace crypto
