#include <atomic>

#include "loopback_server.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window.h"
#include "protect_test.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

class Signing : public ProtectTest {
  protected:
    Signing() {
        ids.Make({"root", "", TestCertificates::kAuthority});
        ids.Make({.name = "ann", .issuer = "root", .commonName = "Ann B. Иванова"});
    }

    Steps WithId() const {
        return {"set #219 = " + ids.Path("ann.p12"), std::string("set #221 = ") + TestCertificates::kPassword};
    }
    Steps Place(int page = 1) const {
        return Steps{"command f-sign-place", "page " + std::to_string(page) + " drag 200 400 400 460"} + WithId();
    }
    static Steps OnSave() { return {"press Sign on Save", "expect will be signed by Ann B. Иванова", "press OK"}; }
    Steps Copy(const std::string& name) const { return {"press Sign and Save Copy As...", "file " + Path(name)}; }

    std::string Pdfsig(const std::string& name, const std::string& password = "") const {
        return base::RunProgram({.program = "pdfsig", .arguments = {"-nocert", "-upw", password, Path(name)}}).output;
    }
    int ValidSignatures(const std::string& name, const std::string& password = "") const {
        const std::string text = Pdfsig(name, password);
        int count = 0;
        for (size_t at = 0; (at = text.find("Signature is Valid", at + 1)) != std::string::npos;) ++count;
        return count;
    }

    // A stroke from the canvas's top left corner into its middle.
    static void Draw() {
        const HWND canvas = GetDlgItem(GetActiveWindow(), 232);
        RECT size;
        GetClientRect(canvas, &size);
        ui_test::PressMouse(canvas, 0, 0);
        ui_test::MoveMouse(canvas, size.right / 2, size.bottom / 2);
        ui_test::ReleaseMouse(canvas, size.right / 2, size.bottom / 2);
    }

    const TestCertificates ids;
    const ScopedVariable noSystemRoots{"SSL_CERT_FILE", "/dev/null"};
};

TEST_F(Signing, ASaveSignsOnceAndTheNextOneWarns) {
    Open(ThreePages());
    EXPECT_FALSE(IsEnabled("f-sign-validate"));
    ids.Export("bare", "ann", "-nokeys -in ann.pem");
    const auto refused = [](const std::string& text) {
        return Steps{"press Sign on Save", "expect " + text, "press OK"};
    };
    Run(Steps{"command f-sign-document", "set #219 = " + ids.Path("ann.pem")} + refused("not a PKCS#12") +
        Steps{"set #219 = " + ids.Path("ann.p12")} + refused("with that password") + WithId() +
        Steps{"set #219 = " + ids.Path("bare.p12")} + refused("no private key") + WithId() + OnSave() +
        Steps{"command f-file-save"});
    EXPECT_EQ(ValidSignatures("document.pdf"), 1);
    Run({"command f-sign-validate", "expect 1 signature: 1 valid.", "expect root not trusted on this computer",
         "press Close"});

    Run({TurnFirstPage, "command f-file-save", "expect carries a digital signature", "press OK",
         "command f-sign-validate", "expect 1 signature: 0 valid, 1 INVALID.", "press Close"});
}

TEST_F(Signing, ThePlacedFieldIsTheOneThatIsSignedUnlessItWasUndone) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<<>>/Annots[4 0 R]>>",
                   "<</Subtype/Widget/FT/Sig/T(Seller)/Rect[9 9 99 39]>>"}));
    Run(Place() + Steps{"set #227 = Kept"} + OnSave() + Place() + Steps{"set #227 = Undone", "set #231 = on", Draw} +
        OnSave() +
        Steps{"command f-edit-undo", "command f-edit-redo", "command f-edit-undo", "command f-file-save",
              "command f-sign-validate", "expect 2 signatures: 1 valid, 1 unsigned field(s).", "expect Kept: Valid",
              "press Close"});
    const std::string objects = Judge({"qpdf", "--json", Path("document.pdf")});
    EXPECT_FALSE(Says(objects, "Undone"));
    EXPECT_FALSE(Says(objects, "/Ink"));
}

TEST_F(Signing, PlacingOutlastsASlipButNotEscapeOrAnotherDocument) {
    Open(ThreePages());
    const char* const box = "page 1 drag 200 400 400 460";
    Run({"command f-sign-place", "page 1 drag 200 400 203 402", box, "expect Appearance", "press Cancel", box,
         "command f-sign-place", "key Esc", box, "command f-sign-place", "page 1 click 200 400 right", box,
         "command f-sign-place"});
    EXPECT_FALSE(IsDocumentDirty());
    Open(ThreePages(), "other.pdf");
    Run({box});
}

TEST_F(Signing, ASecondVisibleSignatureLeavesTheFirstValidAndTheFileEncrypted) {
    OpenLocked(RichPdf());
    const Steps openIt = {"expect Signed copy written", "press Yes", "set #101 = open", "press OK"};
    Run(Place() + Copy("once.pdf") + openIt + Place() + Steps{"set #231 = on", Draw} + Copy("twice.pdf") + openIt +
        Steps{"command f-sign-validate", "expect 2 signatures: 2 valid.", "expect WAS modified", "press Close"});
    EXPECT_TRUE(Read("twice.pdf").starts_with(Read("once.pdf")));
    EXPECT_EQ(ValidSignatures("twice.pdf", "open"), 2);
    EXPECT_EQ(Encryption("twice.pdf", "owner"), Encryption("document.pdf", "owner"));
    ExpectRich("twice.pdf", "open");
    Judge({"qpdf", "--check", "--password=open", Path("twice.pdf")});
    EXPECT_TRUE(Says(Judge({"pdftotext", "-upw", "open", Path("twice.pdf"), "-"}), "Иванова"));
    EXPECT_TRUE(Says(Judge({"qpdf", "--json", "--password=open", Path("twice.pdf")}), "/InkList"));

    Run({"command f-protect-password", "set #205 = owner", "set #206 = owner", "press Save Encrypted Copy As...",
         "file " + Path("broken.pdf"), "expect will no longer verify", "press Cancel"});
    EXPECT_EQ(Read("broken.pdf"), "");
}

TEST_F(Signing, ACopyIsSignedOnThePageThatWasChosenWhereverThatStandsNow) {
    Open(ThreePages());
    const auto lastComesFirst = [] {
        const EditScope scope(u"Move");
        tavro::pdfMovePage(ActiveDocument(), 3, 1);
    };
    Run(Steps{lastComesFirst} + Place(1) + Steps{"set #227 = Here"} + Copy("signed.pdf") +
        Steps{"expect Signed copy written", "press No"});
    EXPECT_TRUE(Says(Judge({"pdftotext", "-f", "3", Path("signed.pdf"), "-"}), "Here"));
}

TEST_F(Signing, NeitherReplacesNorVouchesForAFileBehindATabsBack) {
    const Steps sign = Steps{"command f-sign-document"} + WithId();
    Open(ThreePages());
    Run(sign + Copy("signed.pdf") + Steps{"expect Signed copy written", "press Yes", "key Ctrl+Tab"} + sign +
        Copy("signed.pdf") + Steps{"expect open in another tab", "press OK"});

    const std::string signedFile = Read("signed.pdf");
    ASSERT_TRUE(base::WriteFileSafely(Path("document.pdf"), AwkwardPages()));
    ASSERT_TRUE(base::WriteFileSafely(Path("signed.pdf"), signedFile + "\n"));
    Run(sign + Copy("unseen.pdf") +
        Steps{"expect Another program has changed", "press OK", "key Ctrl+Tab", "command f-sign-validate",
              "expect NOT about the pages shown", "press Close"});
    EXPECT_EQ(Read("unseen.pdf"), "");
}

TEST_F(Signing, NameAndStrokesStandUprightOnATurnedPage) {
    Open(AwkwardPages());
    Run(Place(2) + Steps{"set #227 = Upright", Draw} + OnSave() + Steps{"command f-file-save"});
    // The page is turned clockwise, so the box's top left corner as it is shown is its lower left one.
    const std::vector<int32_t> annotations = tavro::pdfGetPageAnnots(ActiveDocument(), 2);
    tavro::TAnnotationInfo ink;
    ASSERT_TRUE(tavro::pdfGetAnnotInfo(ActiveDocument(), annotations.back(), &ink));
    EXPECT_NEAR(ink.rect.x0, 200, 4);
    EXPECT_NEAR(ink.rect.y0, 400, 4);
    EXPECT_NEAR(ink.rect.x1, 300, 4);

    const std::string words = Judge({"pdftotext", "-bbox", "-f", "2", "-l", "2", Path("document.pdf"), "-"});
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    const size_t word = words.rfind("<word", words.find(">Upright<"));
    ASSERT_EQ(std::sscanf(words.c_str() + word, "<word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"", &x0, &y0,
                          &x1, &y1),
              4);
    EXPECT_GT(x1 - x0, y1 - y0);
}

TEST_F(Signing, ASilentServerCanBeGivenUpAndCostsNothing) {
    const TimeStampAuthority authority(ids, "root");
    std::atomic<bool> isSilent = true;
    const LoopbackServer server([&](const std::string& head, const std::string& query) {
        return isSilent ? "" : authority.Handler()(head, query);
    });
    Open(ThreePages());
    Run({TurnFirstPage, "command f-sign-time-stamp", "set #236 = ftp://a", "press Apply on Save",
         "expect Enter the time stamp server's URL", "press OK", "set #236 = " + server.Url(), "press Apply on Save",
         "press OK", "command f-file-save", "expect Waiting for", "press Cancel",
         "expect The time stamp could not be obtained", "press OK"});
    EXPECT_EQ(Read("document.pdf"), ThreePages());
    EXPECT_TRUE(IsDocumentDirty());

    Run({"command f-file-save", "expect Waiting for", "press Cancel", "expect without the time stamp?", "press Yes"});
    EXPECT_FALSE(Says(Read("document.pdf"), "/ByteRange"));
    EXPECT_TRUE(Says(Judge({"pdfinfo", Path("document.pdf")}), "90\n"));

    isSilent = false;
    Run(Steps{"command f-sign-document"} + WithId() + OnSave() +
        Steps{"command f-sign-time-stamp", "press Apply on Save", "expect will carry this time stamp", "press OK",
              "command f-file-save", "command f-sign-time-stamp", "press Time Stamp and Save Copy As...",
              "file " + Path("stamped.pdf"), "expect copy written", "press OK"});
    EXPECT_TRUE(Read("stamped.pdf").starts_with(Read("document.pdf")));
    EXPECT_TRUE(Says(Read("stamped.pdf"), "/ETSI.RFC3161"));
    EXPECT_EQ(ValidSignatures("stamped.pdf"), 1);
}

TEST_F(Signing, TheStoresAreFilledUsedAndEmptiedThroughTheirWindows) {
    const std::string password = std::string("set #101 = ") + TestCertificates::kPassword;
    Run({"command f-sign-digital-ids", "press Add...", "file " + ids.Path("ann.p12"), password, "press OK",
         "press View...", "expect CN=root", "press Close", "press Close", "command f-sign-trusted-certs",
         "press Add...", "file " + ids.Path("root.pem"), "expect Trust root", "press Yes", "press Close"});
    Open(ThreePages());
    Run(Steps{"command f-sign-document", "set #215 = on", "press Sign on Save",
              "expect Choose a certificate from the store first.", "press OK", "press Choose...", "press OK", password,
              "press OK"} +
        OnSave() +
        Steps{"command f-file-save", "command f-sign-validate", "expect certificate chain Trusted", "press Close"});
    Run({"command f-sign-trusted-certs", "press Remove", "press Yes", "press Close", "command f-sign-validate",
         "expect certificate chain Unknown", "press Close"});
}

}  // namespace
}  // namespace rireriredor
