/*
 * Makes small certificate hierarchies with the openssl program, then checks how PKCS#12 files are
 * read, how chains are judged and how the stores keep what is added. Make writes files under the
 * given name, Export builds special variants of the .p12 file, and Id reads one back as a
 * certificate with its key. An issuer has to be made before whatever it signs. Chain results are
 * bit sets in which 0 means no problem.
 */
#include <openssl/pkcs12.h>

#include <ctime>
#include <filesystem>

#include "platform/crypto/certificate_store.h"
#include "platform/crypto/chain.h"
#include "stand_in_programs.h"
#include "test_certificates.h"

namespace crypto {
namespace {

// Gives each test a fresh root authority, which counts as trusted by the system because
// SSL_CERT_FILE names it. The settings folder is redirected as well, so the user's own stores are
// not touched.
class Certificates : public testing::Test, public TestCertificates {
  protected:
    Certificates() { Make({"root", "", kAuthority}); }
    // Only for files that must open, because value() needs a result to be there.
    DigitalId Id(const std::string& name) const { return PFXImportCertStore(Read(name + ".p12"), kPassword).value(); }
    // Members are initialised before the constructor body runs, so the bundle is named before
    // root.pem has been made.
    const ScopedVariable settings_{"XDG_CONFIG_HOME", Path("settings")}, bundle_{"SSL_CERT_FILE", Path("root.pem")};
};

TEST_F(Certificates, FilesOfOldAndNewKindOpenWithTheirPasswordOnly) {
    Make({.name = "ann", .issuer = "root", .commonName = "Änn Иванова"});
    Export("old", "ann", "-legacy -inkey ann.key -in ann.chain");
    for (const std::string name : {"ann", "old"}) {
        EXPECT_EQ(Id(name).certificate.DisplayName(), "Änn Иванова");
        EXPECT_TRUE(Id(name).key);
        EXPECT_FALSE(PFXImportCertStore(Read(name + ".p12"), ""));
    }
    // Without its key the file still opens, but the ID has a null key.
    Export("bare", "ann", "-nokeys -in ann.pem");
    EXPECT_FALSE(Id("bare").key);
    EXPECT_FALSE(PFXIsPFXBlob(Read("ann.pem")));
}

// The openssl program writes only files of one ID; other programs back up all at once.
TEST_F(Certificates, OfAllIdsInAFileTheOneThatCanSignComesFirst) {
    // A negative number of days makes a certificate that has already expired.
    Make({.name = "lastYear", .issuer = "root", .days = -1});
    Make({"mail", "root", "keyUsage=keyEncipherment"});
    Make({"thisYear", "root"});
    STACK_OF(PKCS12_SAFEBAG)* bags = nullptr;
    STACK_OF(PKCS7)* safes = nullptr;
    for (const char* name : {"lastYear", "mail", "thisYear"}) {
        const DigitalId id = Id(name);
        PKCS12_add_cert(&bags, id.certificate.Native());
        // Neither a name nor an ID is put on the key bag here, so each key has to be matched to
        // its certificate by what it contains.
        PKCS12_add_key(&bags, id.key.get(), 0, 2048, NID_aes_256_cbc, "new");
    }
    PKCS12_add_safe(&safes, bags, NID_aes_256_cbc, 2048, "new");
    PKCS12* file = PKCS12_add_safes(safes, 0);
    PKCS12_set_mac(file, "new", -1, nullptr, 0, 2048, nullptr);
    // Given a null pointer, i2d_PKCS12 allocates the buffer itself, and the caller frees it with
    // OPENSSL_free.
    unsigned char* bytes = nullptr;
    const int size = i2d_PKCS12(file, &bytes);
    const std::vector<DigitalId> ids =
        ReadDigitalIds({reinterpret_cast<char*>(bytes), static_cast<size_t>(size)}, "new");
    std::string names;
    for (const DigitalId& id : ids) names += id.certificate.DisplayName() + (id.key ? " " : "? ");
    // The file has them as lastYear, mail, thisYear. The valid signing certificate moves to the
    // front, the expired one follows, and the one for key encipherment comes last. A question mark
    // would show a missing key.
    EXPECT_EQ(names, "thisYear lastYear mail ");
    OPENSSL_free(bytes);
    PKCS12_free(file);
    // PKCS12_add_safes only encodes the safes into the file, so they and the bags are still owned
    // here.
    sk_PKCS7_pop_free(safes, PKCS7_free);
    sk_PKCS12_SAFEBAG_pop_free(bags, PKCS12_SAFEBAG_free);
}

// The rounds of the seal, of the encrypted certificates and of the key: each alone could keep the reader busy for
// hours.
TEST_F(Certificates, AFileOfEndlessRoundsIsRefusedAtOnce) {
    Make({.name = "ann", .issuer = "root"});
    // With key and certificates left unencrypted, only the seal has a count, hence one place
    // instead of three.
    Export("plain", "ann", "-iter 65536 -keypbe NONE -certpbe NONE -inkey ann.key -in ann.pem");
    Export("all", "ann", "-iter 65536 -inkey ann.key -in ann.pem");
    Export("old", "ann", "-legacy -iter 65536 -inkey ann.key -in ann.pem");
    // The DER form of 65536: tag 2, length 3, then 01 00 00. It serves to find each count in the
    // file.
    const std::string rounds("\2\3\1\0\0", 5);
    for (const auto& [name, places] : {std::pair("plain", 1), {"all", 3}, {"old", 3}}) {
        const std::string file = Read(std::string(name) + ".p12");
        EXPECT_FALSE(PFXIsTooSlow(file));
        int found = 0;
        for (size_t at = file.find(rounds); at != std::string::npos; at = file.find(rounds, at + 1), ++found) {
            // Starts from the intact file each time, so a single raised count has to be enough for
            // a refusal.
            std::string changed = file;
            // Replaces only the value bytes, so all lengths still fit. 7F FF FF is 8,388,607, and
            // its clear top bit keeps the number positive.
            changed.replace(at + 2, 3, "\x7F\xFF\xFF");
            EXPECT_TRUE(PFXIsTooSlow(changed)) << name << " at " << at;
            EXPECT_FALSE(PFXImportCertStore(changed, kPassword));
        }
        // Proves that the search has met all the counts and that the loop did not pass by finding
        // nothing.
        EXPECT_EQ(found, places) << name;
    }
}

TEST_F(Certificates, AChainNamesWhatIsWrongWithIt) {
    Make({"good", "root"});
    Make({"alone"});
    Make({.name = "expired", .issuer = "root", .days = -1});
    Make({"byNoAuthority", "good"});
    Make({"forKeys", "root", "keyUsage=keyAgreement"});
    // Has the name of the real root but a key of its own. Without key identifiers, what it signs
    // seems to come from the real root, whose key then does not fit the signature.
    Make({.name = "fake", .extensions = kAuthority + std::string("\nsubjectKeyIdentifier=none"), .commonName = "root"});
    Make({"forged", "fake", "authorityKeyIdentifier=none"});
    Export("forged", "forged", "-inkey forged.key -in forged.pem");
    Make({"other", "", kAuthority});
    Make({"stranger", "other"});
    // The certificate of stranger without its issuer: the chain breaks off, whereas stranger
    // itself leads to a complete chain with an unknown root.
    Export("orphan", "orphan", "-inkey stranger.key -in stranger.pem");

    Make({"house", "root", kAuthority, "rsa:2048"});
    Make({.name = "byMd5", .issuer = "house", .digest = "md5"});
    Make({.name = "bySha1", .issuer = "house", .digest = "sha1"});
    // The certificate that this one issues is reported because of the 512-bit key that signed it,
    // not because of its digest.
    Make({.name = "short", .issuer = "root", .extensions = kAuthority, .key = "rsa:512"});
    Make({"byShortKey", "short"});

    const std::pair<const char*, uint32_t> cases[] = {{"good", 0},
                                                      {"byMd5", CERT_TRUST_HAS_WEAK_SIGNATURE},
                                                      {"bySha1", 0},
                                                      {"byShortKey", CERT_TRUST_HAS_WEAK_SIGNATURE},
                                                      {"alone", CERT_TRUST_IS_UNTRUSTED_ROOT},
                                                      {"stranger", CERT_TRUST_IS_UNTRUSTED_ROOT},
                                                      {"orphan", CERT_TRUST_IS_PARTIAL_CHAIN},
                                                      {"expired", CERT_TRUST_IS_NOT_TIME_VALID},
                                                      {"byNoAuthority", CERT_TRUST_INVALID_CONSTRAINTS},
                                                      {"forKeys", CERT_TRUST_IS_NOT_VALID_FOR_USAGE},
                                                      {"forged", CERT_TRUST_IS_NOT_SIGNATURE_VALID}};
    for (const auto& [name, expected] : cases) {
        const SignedMessage message(CryptSignMessage(Id(name), Digest(HashType::Sha384)));
        // The signature over the empty content is right in each case, so what is reported below
        // comes from the chain alone.
        EXPECT_EQ(message.CryptVerifyDetachedMessageSignature({}), MessageError::None) << name;
        const uint32_t problems = CertGetCertificateChain(message.Signer().value(), message, {}, TrustedCertificates());
        // No revocation list is supplied here, so that bit is masked out before comparing.
        EXPECT_EQ(problems & ~CERT_TRUST_REVOCATION_STATUS_UNKNOWN, expected) << name;
    }
}

TEST_F(Certificates, AChainIsJudgedAtTheTimeThatIsAskedFor) {
    constexpr int64_t kDay = 86400;
    Make({.name = "ann", .issuer = "root", .days = 20});
    const int64_t now = std::time(nullptr);
    // The certificate is valid for 20 days from now: day 10 lies inside, day -5 before its start
    // and day 25 after its end.
    for (const auto& [day, expected] :
         {std::pair(10, 0u), {-5, CERT_TRUST_IS_NOT_TIME_VALID}, {25, CERT_TRUST_IS_NOT_TIME_VALID}}) {
        const uint32_t problems =
            CertGetCertificateChain(Id("ann").certificate, SignedMessage(""), now + day * kDay, TrustedCertificates());
        EXPECT_EQ(problems & ~CERT_TRUST_REVOCATION_STATUS_UNKNOWN, expected) << day;
    }
}

TEST_F(Certificates, ARevocationListInTheMessageCounts) {
    Make({"ann", "root"});
    // The least that openssl ca needs; the index file is its record of revoked certificates.
    Write("ca.conf", "[ca]\ndefault_ca=own\n[own]\ndatabase=index\ndefault_md=sha256\ndefault_crl_days=1\n");
    const std::string authority = "openssl ca -config ca.conf -cert root.pem -keyfile root.key ";
    // Makes a new list at each call, so the second call sees the revocation. The list is wrapped
    // in a PKCS#7 message without a signer, which merely carries it.
    const auto problems = [&] {
        const SignedMessage lists(Shell(authority + "-gencrl | openssl crl2pkcs7 -outform DER"));
        return CertGetCertificateChain(Id("ann").certificate, lists, {}, TrustedCertificates());
    };
    Write("index", "");
    // Nothing is masked here: with a list at hand the revocation status is known, and an empty
    // index means not revoked.
    EXPECT_EQ(problems(), 0u);
    Shell(authority + "-revoke ann.pem");
    EXPECT_EQ(problems(), CERT_TRUST_IS_REVOKED);
}

TEST_F(Certificates, TheStoresKeepKeysLockedAndLeaveTheSystemAlone) {
    using std::filesystem::perms;
    Make({"ann"});
    std::string error;
    // An empty password is refused, and the count of one below shows that nothing was stored by
    // this attempt.
    EXPECT_FALSE(AddDigitalId(Id("ann"), "", error));
    ASSERT_TRUE(AddDigitalId(Id("ann"), "new", error) && AddTrustedCertificate(Id("ann").certificate, error)) << error;

    const std::vector<StoredCertificate> own = ListCertificates(Store::Personal), roots = ListCertificates(Store::Root);
    ASSERT_EQ(own.size(), 1u);
    EXPECT_EQ(std::filesystem::status(base::Directory(own[0].keyPath)).permissions(), perms::owner_all);
    // The stored file itself is locked with the new password, so reading it from disk does not
    // give away the key.
    const std::string kept = base::ReadWholeFile(own[0].keyPath).value();
    EXPECT_FALSE(PFXImportCertStore(kept, ""));
    EXPECT_TRUE(PFXImportCertStore(kept, "new").value().key);

    // The added certificate comes first, then the root from the system's bundle, which cannot be
    // removed from here.
    ASSERT_EQ(roots.size(), 2u);
    EXPECT_FALSE(RemoveCertificate(roots[1], error));
    EXPECT_TRUE(RemoveCertificate(roots[0], error) && RemoveCertificate(own[0], error));
    EXPECT_EQ(TrustedCertificates().size(), 1u);
    // Removing the certificate has also removed its key file.
    EXPECT_TRUE(std::filesystem::is_empty(base::Directory(own[0].keyPath)));
}

}  // namespace
}  // namespace crypto
