#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <thread>

#include "loopback_server.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window.h"
#include "protect_test.h"
#include "reader/layered_pdf.h"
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

    static Steps DeletePage(int page) {
        return {"command f-pages-delete", "set Pages (e.g. 1-3,7) = " + std::to_string(page), "press Delete",
                "press Yes"};
    }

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
    ids.Export("endless", "ann", "-iter 65536 -keypbe NONE -certpbe NONE -inkey ann.key -in ann.pem");
    std::string endless = base::ReadWholeFile(ids.Path("endless.p12")).value_or("");
    const size_t rounds = endless.rfind("\2\3\1");
    ASSERT_NE(rounds, std::string::npos);
    Write("endless.p12", endless.replace(rounds + 2, 3, "\x7F\xFF\xFF"));
    const auto refused = [](const std::string& text) {
        return Steps{"press Sign on Save", "expect " + text, "press OK"};
    };
    Run(Steps{"command f-sign-document", "set #219 = " + ids.Path("ann.pem")} + refused("not a digital ID") +
        Steps{"set #219 = " + ids.Path("ann.p12")} + refused("with that password") + WithId() +
        Steps{"set #219 = " + Path("endless.p12")} + refused("would take minutes or days") + WithId() +
        Steps{"set #219 = " + ids.Path("bare.p12")} + refused("without its private key") + WithId() + OnSave() +
        Steps{"command f-file-save"});
    EXPECT_EQ(ValidSignatures("document.pdf"), 1);
    Run({"command f-sign-validate", "expect 1 signature: 1 valid.", "expect nobody vouches that the signer is Ann",
         "press Close"});

    Run(Steps{"command f-sign-document"} + WithId() + OnSave() +
        Steps{"command f-fs-cross", "page 1 click 100 100", "key Ctrl+Z", "command f-file-save"});
    EXPECT_EQ(ValidSignatures("document.pdf"), 2) << "what was undone is no change";

    Run({TurnFirstPage, "command f-file-save", "expect will be reported as invalid", "press OK",
         "command f-sign-validate", "expect 2 signatures: 0 valid, 2 INVALID.", "press Close"});
}

TEST_F(Signing, OthersFillInCommentAndCountersignWithoutEndingIt) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R 6 0 R]/DA(/Helv 0 Tf 0 g)>>>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Annots[5 0 R 6 0 R]>>",
                   PdfStreamText("0 0 100 100 re f"), "<</Subtype/Widget/FT/Tx/T(seller)/Rect[100 600 300 620]>>",
                   "<</Subtype/Widget/FT/Tx/T(buyer)/Rect[100 560 300 580]>>"}));
    const Steps sign = Steps{"command f-sign-document"} + WithId() + OnSave(), save = {"command f-file-save"};
    const Steps seller = {"page 1 click 200 610", "key Ctrl+A"}, buyer = {"page 1 click 200 570"},
                turn = {"command f-pages-rotate", "press Rotate"};
    Run(seller + Steps{"type Ann"} + sign + save);
    std::string signedFile = Read("document.pdf"), before = signedFile;
    // No question comes up, and nothing that was signed moves.
    const auto expectKept = [&](const Steps& steps, int signatures) {
        const bool isSignedAgain = signatures > ValidSignatures("document.pdf");
        Run(steps + save);
        EXPECT_TRUE(Read("document.pdf").starts_with(signedFile) && Read("document.pdf") != before);
        EXPECT_EQ(ValidSignatures("document.pdf"), signatures);
        before = Read("document.pdf");
        if (isSignedAgain) signedFile = before;
    };
    expectKept(buyer + Steps{"type Bob"} + sign, 2);
    Run({"command f-sign-validate", "expect Since then, on page 1: the filled-in field buyer", "press Close"});
    const Steps cross = {"command f-fs-cross", "page 1 click 400 400", "key Esc"};
    expectKept(cross, 2);
    Run(seller + Steps{"type Eve"} + save +
        Steps{"expect This field has another value than when the document was signed by Ann B. Иванова: seller.",
              "press Cancel"});
    EXPECT_TRUE(Read("document.pdf") == before);
    Run(save + Steps{"press OK"});
    before = Read("document.pdf");
    EXPECT_TRUE(before.starts_with(signedFile));
    expectKept(turn + Steps{"key Ctrl+Z"} + cross, 2);
    Run({"command f-sign-validate", "expect OTHER VALUES than when it was signed: seller.", "press Close"});
    EXPECT_TRUE(Says(TextOfPdf(Path("document.pdf")), "Eve") && Says(TextOfPdf(Path("document.pdf")), "Bob"));

    // What was deleted since the last save is not in the file any more.
    expectKept({"command f-tool-note", "page 1 click 300 300", "type hasty words", "key Ctrl+Enter"}, 2);
    expectKept({"page 1 click 305 295", "key Delete"}, 2);
    EXPECT_FALSE(Says(before, "hasty words") ||
                 Says(Judge({"qpdf", "--qdf", Path("document.pdf"), "-"}), "hasty words"));

    Run(turn + Steps{"key Ctrl+Z", "key Ctrl+Y"} + save + Steps{"expect will be reported as invalid", "press Cancel"});
    EXPECT_TRUE(Read("document.pdf") == before);
}

TEST_F(Signing, ABoxOverWhatWasSignedIsAskedAboutFirst) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>",
                   PdfStreamText("BT/F 12 Tf 210 424 Td(You owe 100 EUR for all that was done in May)Tj ET"),
                   "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"}));
    Run(Steps{"command f-sign-document"} + WithId() + OnSave() + Steps{"command f-file-save"});
    const std::string before = Read("document.pdf");
    Write("white.bmp", std::string("BM\x3A\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\1\0\0\0\1\0\0\0\1\0\x18\0", 30) +
                           std::string(24, '\0') + "\xFF\xFF\xFF" + '\0');
    const Steps
        place = Place() + Steps{"set Image: = on", "set #229 = " + Path("white.bmp")},
        answer = {"expect Your signature covers a part of what was signed by Ann B. Иванова: on page 1, \"100 EUR for",
                  "press Cancel"};
    Run(place + Copy("copy.pdf") + answer);
    EXPECT_FALSE(std::filesystem::exists(Path("copy.pdf")));
    Run(place + OnSave() + Steps{"command f-file-save"} + answer);
    EXPECT_TRUE(Read("document.pdf") == before);
}

TEST_F(Signing, AReasonIsChosenAmongThoseOfTheFieldsAuthor) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Annots[5 0 R]>>",
                   PdfStreamText("0 0 100 100 re f"),
                   "<</Subtype/Widget/FT/Sig/T(tenant)/Rect[100 600 300 660]/SV<</Reasons[(Checked)(Refused)]>>>>"}));
    Run(Steps{"command f-sign-place", "page 1 click 200 630"} + WithId() + Steps{"set Reason: = Refused"} + OnSave() +
        Steps{"command f-file-save", "command f-sign-validate", "expect Reason: Refused.", "press Close"});
}

TEST_F(Signing, APageEditCountsAsLongAsItStands) {
    const std::string font = "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>";
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R" + font + ">>",
                   PdfStreamText("BT /F 12 Tf 72 700 Td (Pay ten) Tj ET")}));
    const Steps save = {"command f-file-save"}, cross = {"command f-fs-cross", "page 1 click 400 400", "key Esc"};
    const Steps edit = {"command f-edit-text", "page 1 click 90 703 double", "set Text = Pay two", "press Apply"},
                undo = {"command f-edit-undo"}, redo = {"command f-edit-redo"};
    const auto text = [&] { return TextOfPdf(Path("document.pdf")); };
    Run(Steps{"command f-sign-document"} + WithId() + OnSave() + save + edit + undo + cross + undo + redo + save);
    EXPECT_EQ(ValidSignatures("document.pdf"), 1);
    EXPECT_TRUE(Says(text(), "ten"));
    const std::string before = Read("document.pdf");
    Run(edit + undo + redo + save + Steps{"expect will be reported as invalid", "press Cancel"});
    EXPECT_TRUE(Read("document.pdf") == before);
    Run(save + Steps{"press OK"});
    EXPECT_TRUE(Says(text(), "two"));
    // The next save is written from the signed file again, and all edits since.
    Run(cross + save);
    EXPECT_TRUE(Says(text(), "two"));
}

// What others have signed is worth a question, also where the signature stays valid.
TEST_F(Signing, CommentsThatWereSignedAreNotChangedUnasked) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R>>",
                   PdfStreamText("0 0 100 100 re f")}));
    const Steps cross = {"command f-fs-cross", "page 1 click 400 400", "key Esc"}, save = {"command f-file-save"},
                remove = {"page 1 click 400 400", "key Delete"};
    Run(cross + Steps{"command f-sign-document"} + WithId() + OnSave() + save + remove + save +
        Steps{"expect Comments that were there", "press Cancel"} + save +
        Steps{"expect Comments that were there", "press OK", "command f-sign-validate",
              "expect COMMENTS that were there", "press Close"});
    EXPECT_EQ(ValidSignatures("document.pdf"), 1);
    Run(Steps{"page 1 click 400 400"} + cross + save + Steps{"command f-sign-document"} + WithId() + OnSave() + save +
        remove + Steps{"command f-sign-document"} + WithId() + Copy("copy.pdf") +
        Steps{"expect Comments that were there", "press Cancel", "key Ctrl+Z"});
    EXPECT_EQ(Read("copy.pdf"), "");
    Run(cross + save + remove + save + Steps{"command f-sign-validate", "press Close"});  // nobody has signed this one
}

// One word for each signature of a file, as this reader and another judge them.
std::string OurVerdicts(const std::string& path, const std::string& password) {
    std::string text;
    const auto results = tavro::pdfVerifySignatures(base::DecodeUtf8(path).c_str(), password.c_str());
    for (const tavro::SignatureCheckResult& result : results.value()) {
        if (!result.hasValue) continue;
        text += result.verdict == tavro::Verdict::Valid     ? "valid "
                : result.verdict == tavro::Verdict::Invalid ? "broken "
                                                            : "unchecked ";
    }
    return text;
}
std::string TheirVerdicts(std::string_view pdfsig) {
    constexpr std::string_view kLabel = "Signature Validation: ";
    std::string text;
    for (size_t at = 0; (at = pdfsig.find(kLabel, at)) != std::string_view::npos;) {
        at += kLabel.size();
        const std::string_view verdict = pdfsig.substr(at, pdfsig.find('\n', at) - at);
        text += verdict == "Signature is Valid."                    ? "valid "
                : verdict == "Digest Mismatch."                     ? "broken "
                : verdict == "Signature has not yet been verified." ? "unchecked "
                                                                    : std::string(verdict);
    }
    return text;
}

TEST_F(Signing, WhatTheListSaysIsWhatOthersSay) {
    const TimeStampAuthority authority(ids, "root");
    const LoopbackServer server(authority.Handler());
    std::string noise;  // so that the edited file is longer than what was signed
    for (uint32_t i = 1; i < 60000; ++i) noise += static_cast<char>(i * i * 2654435761u >> 24);
    const auto edit = [&] {
        const EditScope scope(u"Attach", 1);
        tavro::EditPage(ActiveDocument(), 1);
        tavro::pdfFileAttachAnnot(ActiveDocument(), 90, 500, tavro::kAttachTag, u"noise", u"", u"", noise.data(),
                                  noise.size());
        tavro::pdfRectangle(ActiveDocument(), 9, 9, 9, 9, 0);
        tavro::pdfCloseOpenPage(ActiveDocument());
    };
    const Steps save = {"command f-file-save"}, saveChanges = {"command f-file-save", "press OK"};
    const Steps sign = Steps{"command f-sign-document"} + WithId() + OnSave(),
                stamp = {"command f-sign-time-stamp", "set #236 = " + server.Url(), "press Apply on Save", "press OK"},
                change = {edit}, place = Place() + OnSave();
    ids.Make({.name = "bob", .issuer = "root", .key = "rsa:2048"});
    ids.Shell(std::string("mkdir nss && certutil -N -d nss --empty-password && pk12util -d nss -i bob.p12 -W '") +
              TestCertificates::kPassword + "'");
    Write("rich.pdf", RichPdf());
    const std::string packed = Judge({"qpdf", "--object-streams=generate", Path("rich.pdf"), "-"});
    const std::string form =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<<>>/Annots[4 0 R]>>",
                  "<</Subtype/Widget/FT/Sig/T(Seller)/Rect[9 9 99 39]>>"});
    const std::tuple<const char*, std::string, std::string> files[] = {{"a cross-reference table", RichPdf(), ""},
                                                                       {"a cross-reference stream", packed, ""},
                                                                       {"encrypted", Locked(RichPdf()), "open"},
                                                                       {"a form that waits", form, ""}};
    const struct {
        const char* what;
        Steps steps;
        std::string verdicts;
        bool isSignedBefore = false;
    } ways[] = {
        {"three times by saving", sign + save + sign + save + place + save, "valid valid valid "},
        {"signed, then stamped", sign + save + stamp + save, "valid unchecked "},
        {"signed, then edited", place + save + change + saveChanges, "broken "},
        {"signed, edited and signed again", sign + save + change + sign + saveChanges, "broken valid "},
        {"signed by another program, then here", sign + save, "valid valid ", true},
    };
    for (const auto& [kind, bytes, password] : files) {
        for (const auto& [what, steps, verdicts, isSignedBefore] : ways) {
            SCOPED_TRACE(std::string(kind) + ": " + what);
            if (isSignedBefore && !password.empty()) continue;  // the other program cannot
            std::string file = bytes;
            if (isSignedBefore) {
                ids.Write("plain.pdf", bytes);
                ids.Shell("pdfsig -nssdir nss -add-signature -nick bob plain.pdf theirs.pdf");
                file = ids.Read("theirs.pdf");
            }
            reader.emplace();
            Open(file, "document.pdf", password.empty() ? Steps{} : Steps{"set #101 = " + password, "press OK"});
            if (!password.empty()) Run(change + saveChanges);  // it asks once whether the protection may stay
            Run(steps);
            EXPECT_EQ(OurVerdicts(Path("document.pdf"), password), verdicts);
            EXPECT_EQ(TheirVerdicts(Pdfsig("document.pdf", password)), verdicts);
        }
    }
}

TEST_F(Signing, ThePlacedFieldIsTheOneThatIsSignedUnlessItWasUndone) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<<>>/Annots[4 0 R]>>",
                   "<</Subtype/Widget/FT/Sig/T(Seller)/Rect[9 9 99 39]>>"}));
    Run(Place() + Steps{"set #227 = Kept"} + OnSave() + Place() + Steps{"set #227 = Undone", "set #231 = on", Draw} +
        OnSave() +
        Steps{"command f-edit-undo", "command f-edit-redo", "command f-edit-undo", "command f-file-save",
              "command f-sign-validate", "expect 1 signature: 1 valid, 1 unsigned field(s).", "expect Kept: Valid",
              "press Close"});
    const std::string objects = Judge({"qpdf", "--json", Path("document.pdf")});
    EXPECT_FALSE(Says(objects, "Undone"));
    EXPECT_FALSE(Says(objects, "/Ink"));
}

// A contract and its annex: one save makes both, each over all before it.
TEST_F(Signing, SeveralPlacedSignaturesAreMadeWithOneSave) {
    for (const std::string& bytes : {ThreePages(), Locked(ThreePages())}) {
        const bool isLocked = bytes != ThreePages();
        const std::string password = isLocked ? "open" : "";
        reader.emplace();
        Open(bytes, "document.pdf", isLocked ? Steps{"set #101 = open", "press OK"} : Steps{});
        Run(Place(1) + Steps{"set #227 = Contract"} + OnSave() + Place(2) + Steps{"set #227 = Annex"} + OnSave() +
            Steps{"command f-sign-document"} + WithId() + OnSave() + Steps{"command f-sign-document"} + WithId() +
            Steps{"press Sign on Save", "expect takes the place of", "press OK", "command f-file-save",
                  "command f-sign-validate", "expect 3 signatures: 3 valid.", "expect Contract: Valid",
                  "expect Annex: Valid", "press Close"});
        EXPECT_EQ(ValidSignatures("document.pdf", password), 3);
        const auto results =
            tavro::pdfVerifySignatures(base::DecodeUtf8(Path("document.pdf")).c_str(), password.c_str()).value();
        EXPECT_FALSE(std::ranges::any_of(results, &tavro::SignatureCheckResult::modifiedSince));
        EXPECT_FALSE(IsDocumentDirty());
    }
}

TEST_F(Signing, WhatWaitsIsAStepAndCanBeCalledOff) {
    Open(ThreePages());
    const auto callOff = [&](const std::string& what) {
        const RECT bar = BandRect("waiting");
        ASSERT_GT(bar.bottom, bar.top);
        Run({"click " + std::to_string(bar.right - 40) + ' ' + std::to_string((bar.top + bar.bottom) / 2),
             "press Without the " + what});
    };
    Run(Place() + OnSave() + Steps{"key Ctrl+Z"});
    EXPECT_FALSE(IsDocumentDirty());
    Run({"key Ctrl+Y"});
    EXPECT_TRUE(IsDocumentDirty());
    Run(Steps{"key Ctrl+Home"} + DeletePage(1) + Steps{"command f-file-save"});
    EXPECT_EQ(Pdfsig("document.pdf").find("Signature #"), std::string::npos) << "its page is gone";

    Run(Place() + OnSave() +
        Steps{"command f-sign-time-stamp", "set #236 = http://127.0.0.1:9", "press Apply on Save", "press OK",
              "command f-protect-password", "set #201 = on", "set #202 = a", "set #203 = a", "press Apply on Save",
              "press OK"});
    callOff("time stamp");
    callOff("password security");
    callOff("signature by Ann B. Иванова on page 1");
    EXPECT_FALSE(IsDocumentDirty());
    Run({"key Ctrl+Z", "command f-file-save"});
    EXPECT_EQ(ValidSignatures("document.pdf"), 1) << "calling off is a step, too";
}

// Nobody has signed yet: only the screen shows how it will look.
TEST_F(Signing, ASignatureThatWaitsIsNotShownAsMadeElsewhere) {
    Open(ThreePages());
    Run(Place(1) + Steps{"set #227 = Waiting"} + OnSave() +
        Steps{"command f-pages-extract", "set Save as = " + Path("page.pdf"), "set Open the extracted file = off",
              "press Extract", "press OK", "command print", "file " + Path("printed.pdf")});
    for (const char* copy : {"page.pdf", "printed.pdf"}) {
        EXPECT_TRUE(Says(TextOfPdf(Path(copy)), "one")) << copy;
        EXPECT_FALSE(Says(TextOfPdf(Path(copy)), "Waiting")) << copy;
    }
    EXPECT_EQ(Judge({"qpdf", "--json", Path("page.pdf")}).find("/Sig"), std::string::npos);
    Run({"command f-file-save"});
    EXPECT_TRUE(Says(TextOfPdf(Path("document.pdf")), "Waiting"));
}

TEST_F(Signing, AnEmptyNameIsThatOfWhoeverSigns) {
    ids.Make({.name = "bob", .issuer = "root", .commonName = "Bob"});
    Open(ThreePages());
    Run(Place(1) + OnSave() + Place(2) +
        Steps{"set #219 = " + ids.Path("bob.p12"), "press Sign on Save", "press OK", "command f-file-save"});
    EXPECT_TRUE(Says(TextOfPdf(Path("document.pdf")), "Иванова") && Says(TextOfPdf(Path("document.pdf")), "Bob"));
}

TEST_F(Signing, AFileWhoseSignatureFieldIsGoneIsNotPreparedForSigning) {
    Open(ThreePages());
    Run(Steps{"command f-sign-document"} + WithId() + OnSave() + Steps{"command f-file-save"} + DeletePage(3) +
        Steps{"command f-file-save", "press OK"});
    reader.emplace();
    OpenDocument(base::DecodeUtf8(Path("document.pdf")));
    EXPECT_FALSE(IsEnabled("f-sign-validate"));
    EXPECT_FALSE(Says(Judge({"qpdf", "--json", Path("document.pdf")}), "/SigFlags"));
}

TEST_F(Signing, AFieldThatWaitsIsSignedOnlyByWhoeverChoosesIt) {
    const auto field = [](const std::string& name, int x) {
        return "<</Subtype/Widget/FT/Sig/T(" + name + ")/Rect[" + std::to_string(x) + " 400 " +
               std::to_string(x + 200) + " 460]>>";
    };
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
                   "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<<>>/Annots[4 0 R 5 0 R]>>",
                   field("Employee", 50), field("Manager", 300)}));
    const Steps sign = Steps{"command f-sign-document"} + WithId(), save = {"command f-file-save"};
    Run(sign + OnSave() + save +
        Steps{"command f-sign-validate", "expect Employee: Not signed", "expect Manager: Not signed", "press Close"} +
        sign + Steps{"set #241 = Manager"} + OnSave() + save +
        Steps{"command f-sign-validate", "expect 2 signatures: 2 valid, 1 unsigned field(s).", "expect Manager: Valid",
              "press Close"});
    EXPECT_EQ(ValidSignatures("document.pdf"), 2);
    EXPECT_TRUE(Says(TextOfPdf(Path("document.pdf")), "Digitally signed by:"));
    Run(Steps{"command f-sign-place", "page 1 click 60 450"} + WithId() + OnSave() + save +
        Steps{"command f-sign-validate", "expect 3 signatures: 3 valid.", "expect Employee: Valid", "press Close"});
}

TEST_F(Signing, AnIdThatWillNotDoIsToldInTheDialog) {
    ids.Make({.name = "ed", .issuer = "root", .key = "ed25519"});
    ids.Make({.name = "late", .issuer = "root", .days = -1});
    ids.Make({.name = "host", .issuer = "root", .extensions = "extendedKeyUsage=serverAuth"});
    Open(ThreePages());
    const auto with = [&](const std::string& id, const std::string& text) {
        return Steps{"set #219 = " + ids.Path(id + ".p12"), "press Sign on Save", "expect " + text};
    };
    Run(Steps{"command f-sign-document"} + WithId() + with("ed", "cannot be signed with this kind of key") +
        Steps{"press OK"} + with("late", "ended on") + Steps{"press No"} + with("host", "not issued for signing") +
        Steps{"press No", "press Cancel"});
    EXPECT_FALSE(IsDocumentDirty());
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
    const Steps openIt = {"expect Signed copy written", "press Yes"};  // without asking for the password again
    Run(Place() + Copy("once.pdf") + openIt + Place() + Steps{"set #231 = on", Draw} + Copy("twice.pdf") + openIt +
        Steps{"command f-sign-validate", "expect 2 signatures: 2 valid.", "press Close"});
    EXPECT_TRUE(Read("twice.pdf").starts_with(Read("once.pdf")));
    EXPECT_EQ(ValidSignatures("twice.pdf", "open"), 2);
    EXPECT_EQ(Encryption("twice.pdf", "owner"), Encryption("document.pdf", "owner"));
    ExpectRich("twice.pdf", "open");
    Judge({"qpdf", "--check", "--password=open", Path("twice.pdf")});
    EXPECT_TRUE(Says(Judge({"pdftotext", "-upw", "open", Path("twice.pdf"), "-"}), "Иванова"));

    Run({"command f-protect-password", "set #205 = owner", "set #206 = owner", "press Save Encrypted Copy As...",
         "file " + Path("broken.pdf"), "expect new passwords change the whole file", "press Cancel"});
    EXPECT_EQ(Read("broken.pdf"), "");
}

TEST_F(Signing, ASlowDiskHoldsUpNoWindowAndCanBeGivenUp) {
    Open(ThreePages());
    for (const Steps& choices : {Place(1) + Copy("slow.pdf"),
                                 Steps{"command f-protect-password", "set #201 = on", "set #202 = a", "set #203 = a",
                                       "press Save Encrypted Copy As...", "file " + Path("slow.pdf")}}) {
        std::filesystem::remove(Path("slow.pdf"));
        ASSERT_EQ(mkfifo(Path("slow.pdf").c_str(), 0600), 0);  // nobody reads it: writing waits
        std::atomic<bool> isCancelled = false;
        std::jthread end([&] {
            isCancelled.wait(false);
            Read("slow.pdf");
        });
        CancelWork([&] {
            isCancelled = true;
            isCancelled.notify_all();
        });
        Run(choices);
        EXPECT_TRUE(IsWindowEnabled(Window()));
    }
}

TEST_F(Signing, ACopyHoldsWhatTheTabShowsAndTheTabNothingOfTheCopy) {
    Open(ThreePages());
    const auto lastComesFirst = [] {
        const EditScope scope(u"Move");
        tavro::pdfMovePage(ActiveDocument(), 3, 1);
    };
    const std::string before = TextOfPdf(Path("document.pdf"));
    Run(Steps{lastComesFirst} + Place(1) + Steps{"set #227 = Here"} + Copy("first.pdf") +
        Steps{"expect Signed copy written", "press No"} + Place(2) + Steps{"set #227 = There"} + Copy("second.pdf") +
        Steps{"expect Signed copy written", "press No"});
    const std::string copy = TextOfPdf(Path("first.pdf")), firstPage = copy.substr(0, copy.find('\f'));
    EXPECT_TRUE(Says(firstPage, "three") && Says(firstPage, "Here"));
    EXPECT_FALSE(Says(TextOfPdf(Path("second.pdf")), "Here"));
    EXPECT_EQ(TextOfPdf(Path("document.pdf")), before);
    EXPECT_FALSE(CanUndo());

    // The box that waits for a save is not in a copy that nobody signs there.
    Run(Place(1) + Steps{"set #227 = Waiting"} + OnSave() +
        Steps{"command f-protect-password", "set #201 = on", "set #202 = a", "set #203 = a",
              "press Save Encrypted Copy As...", "file " + Path("locked.pdf"), "press OK"});
    const std::string locked = Judge({"pdftotext", "-upw", "a", Path("locked.pdf"), "-"});
    EXPECT_FALSE(Says(locked, "Waiting"));
    EXPECT_TRUE(Says(locked.substr(0, locked.find('\f')), "three"));
    Run({"command f-file-save"});
    EXPECT_TRUE(Says(TextOfPdf(Path("document.pdf")), "Waiting"));
    EXPECT_EQ(ValidSignatures("document.pdf"), 1);
}

TEST_F(Signing, WhatIsSignedHasTheLayersThatAreSeen) {
    Open(LayeredPdf());
    tavro::pdfShowLayer(ActiveDocument(), 1, 0);
    Run(Place() + Copy("signed.pdf") + Steps{"expect Signed copy written", "press No"});
    EXPECT_FALSE(Says(TextOfPdf(Path("signed.pdf")), "costs"));
    EXPECT_EQ(ValidSignatures("signed.pdf"), 1);
}

TEST_F(Signing, NeitherReplacesNorVouchesForAFileBehindATabsBack) {
    const Steps sign = Steps{"command f-sign-document"} + WithId();
    Open(ThreePages());
    Run(sign + Copy("signed.pdf") + Steps{"expect Signed copy written", "press Yes", "key Ctrl+Tab"} + sign +
        Copy("signed.pdf") + Steps{"expect open in another tab", "press OK"});

    const std::string signedFile = Read("signed.pdf");
    ASSERT_TRUE(base::WriteFileSafely(Path("document.pdf"), AwkwardPages()));
    ASSERT_TRUE(base::WriteFileSafely(Path("signed.pdf"), signedFile + "\n"));
    Run(sign + Copy("seen.pdf") +
        Steps{"expect Signed copy written", "press No", "key Ctrl+Tab", "command f-sign-validate",
              "expect NOT about the pages shown", "press Close"});
    EXPECT_EQ(TextOfPdf(Path("seen.pdf")), TextOfPdf(Path("signed.pdf")));
}

TEST_F(Signing, OnlyAFileThatIsStillTheSignedOneIsSaidToKeepTheSignatures) {
    Open(ThreePages());
    Run(Steps{"command f-sign-document"} + WithId() + OnSave() + Steps{"command f-file-save", TurnFirstPage});
    const auto saveAs = [&](const std::string& text) {
        Run({"key Ctrl+Shift+S", "file " + Path("new.pdf"), "expect " + text, "press Cancel"});
    };
    saveAs("The file document.pdf keeps them.");
    ASSERT_TRUE(base::WriteFileSafely(Path("document.pdf"), AwkwardPages()));
    saveAs("may not have them either");
    EXPECT_FALSE(base::FileExists(Path("new.pdf")));
}

TEST_F(Signing, NameAndStrokesStandUprightAsThePageIsSeen) {
    for (const bool isViewTurned : {false, true}) {
        Restart();
        Open(AwkwardPages());
        if (isViewTurned) Run({"command rotate-view-right"});
        Run(Place(2) + Steps{"set #227 = Upright", Draw} + OnSave() + Steps{"command f-file-save"});
        const auto isInked = [](const tavro::Rect& area) {
            const std::vector<COLORREF> colours = PixelsOf(2, area).colours;
            return std::ranges::any_of(colours, [](COLORREF colour) { return (colour & 0xFF) < 0x60; });
        };
        // The flat stroke keeps its shape in the middle of the room that the name leaves. The page is turned clockwise
        // by 90 degrees, and the view by as much again.
        if (isViewTurned) {
            EXPECT_TRUE(isInked({385, 402, 398, 410}) && isInked({203, 432, 216, 441}));
            EXPECT_FALSE(isInked({205, 404, 300, 414}) || isInked({330, 424, 395, 438}));
        } else {
            EXPECT_TRUE(isInked({262, 403, 272, 412}) && isInked({268, 448, 280, 457}));
            EXPECT_FALSE(isInked({205, 405, 255, 455}) || isInked({285, 405, 335, 455}));
        }

        const std::string words = Judge({"pdftotext", "-bbox", "-f", "2", "-l", "2", Path("document.pdf"), "-"});
        double x0 = 0, y0 = 0, x1 = 0, y1 = 0;
        const size_t word = words.rfind("<word", words.find(">Upright<"));
        ASSERT_EQ(std::sscanf(words.c_str() + word, "<word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"", &x0,
                              &y0, &x1, &y1),
                  4);
        EXPECT_EQ(x1 - x0 > y1 - y0, !isViewTurned) << "as the page alone is seen";
    }
}

// That of an "i".
TEST_F(Signing, AClickDrawsADot) {
    Open(ThreePages());
    const auto isDark = [](COLORREF colour) { return (colour & 0xFF) < 0x60; };
    const auto click = [&] {
        const HWND canvas = GetDlgItem(GetActiveWindow(), 232);
        RECT size;
        GetClientRect(canvas, &size);
        ui_test::PressMouse(canvas, size.right / 2, size.bottom / 2);
        ui_test::ReleaseMouse(canvas, size.right / 2, size.bottom / 2);
        EXPECT_TRUE(isDark(ui_test::Screenshot(canvas).At(size.right / 2, size.bottom / 2)));
    };
    Run(Place() + Steps{click} + OnSave() + Steps{"command f-file-save"});
    EXPECT_TRUE(std::ranges::any_of(PixelsOf(1, {290, 430, 310, 450}).colours, isDark));
}

TEST_F(Signing, ASilentServerCanBeGivenUpAndCostsNothing) {
    const TimeStampAuthority authority(ids, "root");
    std::atomic<bool> isSilent = true;
    const LoopbackServer server([&](const std::string& head, const std::string& query) {
        return isSilent ? "" : authority.Handler()(head, query);
    });
    Open(ThreePages());
    Run({TurnFirstPage, "command f-sign-time-stamp", "set #236 = ftp://a", "press Apply on Save",
         "expect Enter the address of the time stamp server", "press OK", "set #236 = " + server.Url(),
         "press Apply on Save", "press OK", "command f-file-save", "expect Waiting for", "press Cancel",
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
    OpenDocument(base::DecodeUtf8(Path("stamped.pdf")));
    Run({"command f-sign-validate", "expect 2 signatures: 1 valid, 1 time stamp(s), not checked.", "press Close"});
}

TEST_F(Signing, TheStoresAreFilledUsedAndEmptiedThroughTheirWindows) {
    const std::string password = std::string("set #101 = ") + TestCertificates::kPassword;
    Run({"command f-sign-digital-ids", "press Add...", "file " + ids.Path("ann.p12"), password, "press OK",
         "press View...", "expect CN=root", "press Close", "press Close", "command f-sign-trusted-certs",
         "press Add...", "file " + ids.Path("root.pem"), "expect Trust \"root\"", "press Yes", "press Close"});
    Open(ThreePages());
    Run(Steps{"command f-sign-document", "set #215 = on", "press Sign on Save",
              "expect Choose a certificate from the store first.", "press OK", "press Choose...", "press OK", password,
              "press OK"} +
        OnSave() + Steps{"command f-file-save", "command f-sign-validate", "expect Trusted", "press Close"});
    Run({"command f-sign-trusted-certs", "press Remove", "press Yes", "press Close", "command f-sign-validate",
         "expect nobody vouches", "press Trust Signer...", "press Yes", "expect Trusted", "press Close"});
}

}  // namespace
}  // namespace rireriredor
