#include "app/shell/documents/tabs/file_on_disk.h"

#include "protect_test.h"
#include "reader/layered_pdf.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

// What is signed, said and kept after a save, when the document goes on that was opened before it.
class FileOnDiskTest : public ProtectTest {
  protected:
    FileOnDiskTest() { ids.Make({.name = "ann", .commonName = "Ann"}); }

    static std::string Form() {
        return SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]/DA(/Helv 0 Tf 0 g)>>>>",
                         "<</Type/Pages/Kids[3 0 R 6 0 R]/Count 2>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Annots[5 0 R]>>",
                         PdfStreamText("0 0 100 100 re f"),
                         "<</Subtype/Widget/FT/Tx/T(customer)/V(Miller Ltd)/Rect[100 600 300 620]>>",
                         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]>>"});
    }
    Steps Sign() const {
        return {"command f-sign-document", "set #219 = " + ids.Path("ann.p12"),
                std::string("set #221 = ") + TestCertificates::kPassword, "press Sign on Save", "press OK"};
    }
    static Steps Turn(const char* direction = "Clockwise 90") {
        return {"command f-pages-rotate", std::string("set Direction = ") + direction, "press Rotate"};
    }
    static Steps Fill(const std::string& value) {
        return {"page 1 click 200 610", "key Ctrl+A", "type " + value, "key Tab"};
    }
    std::string InTheClear(const std::string& name) const {
        return Read(name) + Judge({"qpdf", "--qdf", "--object-streams=disable", Path(name), "-"});
    }

    const TestCertificates ids;
    const ScopedVariable noSystemRoots{"SSL_CERT_FILE", "/dev/null"};
};

TEST_F(FileOnDiskTest, WhatWasOverwrittenDoesNotComeBackWithASignature) {
    Open(Form());
    Run(Fill("Smith Inc") + Steps{"key Ctrl+Shift+S", "file " + Path("smith.pdf")});
    const std::string saved = Read("smith.pdf");
    const auto expectBehindIt = [&](const Steps& sign, const char* file) {
        Run(sign);
        EXPECT_TRUE(Read(file).starts_with(saved)) << file;
        EXPECT_GT(Read(file).size(), saved.size());
        EXPECT_FALSE(Says(InTheClear(file), "Miller")) << file;
    };
    expectBehindIt({"command f-sign-document", "set #219 = " + ids.Path("ann.p12"),
                    std::string("set #221 = ") + TestCertificates::kPassword, "press Sign and Save Copy As...",
                    "file " + Path("copy.pdf"), "press No"},
                   "copy.pdf");
    expectBehindIt(Sign() + Steps{"key Ctrl+S"}, "smith.pdf");
}

TEST_F(FileOnDiskTest, NorWithAPageEditThatIsTakenBack) {
    Open(Form());
    Run(Sign() + Steps{"key Ctrl+S"} + Fill("Smith Inc") + Turn() +
        Steps{"key Ctrl+S", "expect will be reported as invalid", "press OK"});
    EXPECT_FALSE(Says(InTheClear("document.pdf"), "Miller"));
    // There is no signature left to be lost, and so no question.
    Run(Turn("Counter-clockwise 90") + Steps{"key Ctrl+S"});
    EXPECT_FALSE(Says(InTheClear("document.pdf"), "Miller"));
    // Nor is there when the file is opened anew: a broken signature keeps nothing.
    EXPECT_TRUE(Says(InTheClear("document.pdf"), "Smith"));
    Run({"command close"});
    ASSERT_TRUE(OpenDocument(base::DecodeUtf8(Path("document.pdf"))));
    Run(Fill("Ann Ltd") + Steps{"key Ctrl+S"});
    const std::string saved = Read("document.pdf");
    EXPECT_EQ(saved.find("%%EOF"), saved.rfind("%%EOF"));  // no older revision
}

TEST_F(FileOnDiskTest, OnlyAFileWithSignaturesThatHoldIsSaidToKeepThem) {
    Open(Form());
    Run(Sign() + Steps{"key Ctrl+S"} + Turn());
    Run({"key Ctrl+Shift+S", "file " + Path("copy.pdf"), "expect The file document.pdf keeps them.", "press OK"});
    Run(Turn() + Steps{"key Ctrl+S"});  // copy.pdf has none that hold
    const std::string last = Read("document.pdf");
    Run({"key Ctrl+Shift+S", "file " + Path("document.pdf"), "expect has signatures that hold", "key Enter"});
    EXPECT_EQ(Read("document.pdf"), last);
    Run({"command f-sign-validate", "expect 0 valid, 1 INVALID", "press Close"});
    // Nothing is left that a revert would bring back.
    Run(Turn() + Sign() + Steps{"key Ctrl+S"});
}

TEST_F(FileOnDiskTest, ASignatureThatLeftWithItsPageIsNotSpokenOf) {
    Open(Form());
    Run(Steps{"command last-page", "command f-sign-place", "page 2 drag 200 400 400 460",
              "set #219 = " + ids.Path("ann.p12"), std::string("set #221 = ") + TestCertificates::kPassword,
              "press Sign on Save", "press OK", "key Ctrl+S"});
    EXPECT_TRUE(IsEnabled("f-sign-validate"));
    Run({"command f-pages-delete", "set Pages (e.g. 1-3,7) = 2", "press Delete", "press Yes", "key Ctrl+S",
         "expect will be reported as invalid", "press OK"});
    EXPECT_FALSE(IsEnabled("f-sign-validate"));
    Run(Turn() + Steps{"key Ctrl+Shift+S", "file " + Path("copy.pdf")});
}

TEST_F(FileOnDiskTest, ASignedFileSaysThatItKeepsItsLayers) {
    Open(LayeredPdf());
    Run(Sign() + Steps{"key Ctrl+S"});
    const auto layers = tavro::pdfListLayers(ActiveDocument());
    ASSERT_FALSE(layers.empty());
    tavro::pdfShowLayer(ActiveDocument(), 1, !layers[0].visible);
    const std::string before = Read("document.pdf");
    Run(Sign() + Steps{"key Ctrl+S", "expect not as you see them now", "key Enter"});
    EXPECT_EQ(Read("document.pdf"), before);
}

}  // namespace
}  // namespace rireriredor
