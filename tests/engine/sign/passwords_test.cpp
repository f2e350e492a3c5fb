/*
 * Encrypts small PDFs, with qpdf or with the engine itself, and checks what the engine then says
 * of their passwords, permissions and metadata. A test usually saves under a protection, opens the
 * result again with a password and asks about it. Two of the tests also hand the engine's output
 * to qpdf, so that a mistake made alike in writing and reading still shows.
 */
#include "engine/api/imports.h"

#include "signing_desk.h"

namespace tavro {
namespace {

using Passwords = SigningDesk;

TEST_F(Passwords, OnlyThePermissionsPasswordIsTheOwners) {
    for (const std::string method : {"40", "128 --use-aes=n", "128 --use-aes=y", "256 --force-R5", "256"}) {
        SCOPED_TRACE(method);
        Shell("qpdf --allow-weak-crypto --encrypt öffne mäßig " + method + " -- plain.pdf locked.pdf");
        // Opened with the password for reading, while the questions below are about the password
        // passed to them, not about the one that opened the file.
        const Source file(Wide("locked.pdf"), false, "öffne");
        EXPECT_TRUE(pdfImportIsOwnerPassword(file.document, "mäßig"));
        EXPECT_FALSE(pdfImportIsOwnerPassword(file.document, "öffne"));
        EXPECT_FALSE(pdfImportIsOwnerPassword(file.document, ""));
    }
}

TEST_F(Passwords, MetadataStaysReadableWhereThatIsAskedAndPossible) {
    Write("described.pdf",
          Contract("/Metadata 5 0 R", "", {PdfStreamText("<searchable/>", "/Type/Metadata/Subtype/XML")}));
    // Strength 1 cannot leave the metadata in clear: the wish is dropped without an error, and
    // further down the flag is missing from the permissions too.
    for (const auto& [strength, isReadable] : {std::pair(1u, false), {3u, true}, {4u, true}}) {
        SCOPED_TRACE(strength);
        const Source source(Wide("described.pdf"), false);
        pdfImportCatalog(source.document);
        const TProtection protection{"open", nullptr, strength, kMetadataInClear | kDenyCopying};
        const TSaveOptions options{.protection = &protection};
        ASSERT_TRUE(pdfSaveCopy(source.document, Wide("locked.pdf").c_str(), &options));
        EXPECT_EQ(Read("locked.pdf").find("<searchable/>") != std::string::npos, isReadable);
        // Has to find the metadata in all three cases, so where it was encrypted it is shown to be
        // intact and not lost.
        Shell("qpdf --password=open --decrypt --qdf locked.pdf open.pdf && grep -q '<searchable/>' open.pdf");

        const Source locked(Wide("locked.pdf"), false, "open");
        TImportEncryption found{};
        pdfGetImportEncryption(locked.document, &found);
        EXPECT_EQ(found.deniedPermissions, isReadable ? kMetadataInClear | kDenyCopying : kDenyCopying);

        pdfImportCatalog(locked.document);
        const TSaveOptions keep{.keepProtection = -1};
        ASSERT_TRUE(pdfSaveCopy(locked.document, Wide("kept.pdf").c_str(), &keep));
        EXPECT_EQ(Read("kept.pdf").find("<searchable/>") != std::string::npos, isReadable);
        // The square comes from the page content in Contract, so the copy of the copy has kept
        // more than its metadata.
        Shell(
            "qpdf --password=open --decrypt --qdf kept.pdf open.pdf && grep -q '<searchable/>' open.pdf && "
            "grep -q '100 100 re' open.pdf");
    }
}

TEST_F(Passwords, AnOutputThatIsToBeEncryptedIsSoEvenWithoutAny) {
    const Source source(Wide("plain.pdf"), false);
    // Strength 6 is refused, and the same document must still accept the next call.
    EXPECT_FALSE(pdfSetEncryptedOutput(source.document, Wide("файл.pdf").c_str(), "open", nullptr, 6, 0));
    ASSERT_TRUE(pdfSetEncryptedOutput(source.document, Wide("файл.pdf").c_str(), nullptr, nullptr, 4, 0));
    ASSERT_TRUE(pdfCloseFile(source.document));
    Shell("qpdf --show-encryption файл.pdf | grep -q 'R = 6'");
}

TEST_F(Passwords, RestrictionsWithoutAPermissionsPasswordCannotBeLifted) {
    for (const uint32_t strength : {1u, 4u}) {
        for (const auto& [password, denied] :
             {std::pair<const char*, int32_t>("", kDenyCopying), {"open", kDenyCopying}, {"open", 0}}) {
            const TProtection protection{password, nullptr, strength, denied};
            const TSaveOptions options{.protection = &protection};
            ASSERT_TRUE(pdfSaveCopy(Source(Wide("plain.pdf"), false).document, Wide("locked.pdf").c_str(), &options));
            const Source locked(Wide("locked.pdf"), false, password);
            ASSERT_TRUE(locked.isOpen);
            // With nothing denied the opening password counts as the owner's, with copying denied
            // it does not: "open" and 0 give true, "open" and kDenyCopying give false.
            EXPECT_EQ(pdfImportIsOwnerPassword(locked.document, password) != 0, denied == 0) << strength << password;
        }
    }
}

}  // namespace
}  // namespace tavro
