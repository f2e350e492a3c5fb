#pragma once

#include "app/shell/package.h"
#include "reader/reader_test.h"
#include "test_certificates.h"

namespace rireriredor {

using Steps = std::vector<driver::Step>;

inline Steps operator+(Steps first, const Steps& second) {
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

inline testing::AssertionResult Says(const std::string& text, const std::string& wanted) {
    return testing::AssertionResult(text.find(wanted) != std::string::npos) << "no \"" << wanted << "\" in\n" << text;
}

class ProtectTest : public ReaderTest {
  protected:
    // With a bookmark, a comment, a filled field, an attachment and a layer.
    static std::string RichPdf() {
        return SmallPdf(
            {"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R/AcroForm<</Fields[8 0 "
             "R]>>/Names<</EmbeddedFiles<</Names[(a.txt)"
             "<</Type/Filespec/F(a.txt)/EF<</F 9 0 R>>>>]>>>>/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>>>",
             "<</Type/Pages/Kids[3 0 R]/Count 1>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<<>>/Contents 4 0 R/Annots[7 0 R 8 0 R]>>",
             PdfStreamText("0 0 100 100 re f"), "<</First 6 0 R/Last 6 0 R/Count 1>>",
             "<</Title(the bookmark)/Parent 5 0 R/Dest[3 0 R/Fit]>>",
             "<</Subtype/Text/Rect[9 700 29 720]/Contents(the comment)>>",
             "<</Subtype/Widget/FT/Tx/T(name)/V(the value)/DA(/Helv 9 Tf)/Rect[9 600 99 620]>>",
             PdfStreamText("the attachment", "/Type/EmbeddedFile"), "<</Type/OCG/Name(the layer)>>"},
            "/Info<</Title(the title)>>");
    }
    void ExpectRich(const std::string& name, const std::string& password) const {
        const std::string text = Judge({"qpdf", "--password=" + password, "--json", Path(name)}) +
                                 Judge({"qpdf", "--password=" + password, "--show-attachment=a.txt", Path(name)});
        for (const char* part :
             {"the bookmark", "the comment", "the value", "the attachment", "the layer", "the title"}) {
            EXPECT_TRUE(Says(text, part)) << name;
        }
    }

    // With the open password "open" and the permissions password "owner"; printing is not allowed.
    std::string Locked(const std::string& pdf) const {
        Write("unlocked.pdf", pdf);
        return Judge({"qpdf", "--encrypt", "open", "owner", "256", "--print=none", "--", Path("unlocked.pdf"), "-"});
    }
    std::string OpenLocked(const std::string& pdf) {
        return Open(Locked(pdf), "document.pdf", {"set #101 = open", "press OK"});
    }
    std::string Encryption(const std::string& name, const std::string& password) const {
        return Judge({"qpdf", "--show-encryption", "--password=" + password, Path(name)});
    }

    static void TurnFirstPage() {
        const EditScope scope(u"Rotate");
        tavro::pdfSetPageRotation(tavro::GetPageHandle(ActiveDocument(), 1), 90);
    }
};

}  // namespace rireriredor
