#include "engine/api/annotations.h"
#include "engine/api/fields.h"
#include "signing_desk.h"

namespace tavro {
namespace {

class LaterEdits : public SigningDesk {
  protected:
    // With one field of each kind, and all that can make other readers show old values.
    static std::string Form() {
        const std::string look = "/AP<</N<</a 12 0 R/Off 12 0 R>>>>";
        return Contract(
            "/AcroForm 14 0 R", "/Annots[5 0 R 6 0 R 8 0 R 9 0 R 10 0 R 11 0 R 15 0 R]",
            {"<</FT/Tx/T(code)/Ff 16777216/MaxLen 4/Subtype/Widget/Rect[10 270 90 290]>>",
             "<</FT/Btn/T(agreed)/Subtype/Widget/Rect[10 240 30 260]>>",
             "<</FT/Btn/Ff 32768/T(sent)/Kids[8 0 R 9 0 R]>>",
             "<</Parent 7 0 R/Subtype/Widget/Rect[10 210 30 230]" + look + ">>",
             "<</Parent 7 0 R/Subtype/Widget/Rect[40 210 60 230]/AP<</N<</b 12 0 R/Off 12 0 R>>>>>>",
             "<</FT/Ch/Ff 131072/T(land)/Opt[(Ghana)(Peru)]/V(Ghana)/Subtype/Widget/Rect[10 180 90 200]>>",
             "<</FT/Tx/Ff 8192/T(pin)/Subtype/Widget/Rect[10 150 90 170]>>",
             PdfStreamText("", "/Subtype/Form/BBox[0 0 9 9]"), PdfStreamText("<old/>"),
             "<</Fields[5 0 R 6 0 R 7 0 R 10 0 R 11 0 R 15 0 R]/DA(/Helv 0 Tf 0 g)/NeedAppearances true/XFA 13 0 R>>",
             "<</FT/Sig/T(buyer)/Subtype/Widget/Rect[10 10 90 40]>>"});
    }

    static void Set(Handle document, const char16_t* name, const char16_t* value) {
        EXPECT_TRUE(pdfSetFieldValue(document, pdfFindField(document, name), value));
    }
    static std::string Values(Handle document) {
        std::string text;
        for (const int32_t field : pdfGetFieldNumbers(document)) {
            TFieldInfo info;
            pdfGetFieldInfo(document, field, &info);
            if (!info.value.empty()) text += base::EncodeUtf8(info.value) + ' ';
        }
        return text;
    }
};

TEST_F(LaterEdits, LeaveSignaturesValidInEveryKindOfFile) {
    const TSaveOptions keep{.keepProtection = 1};
    for (const std::string kind :
         {"--object-streams=disable", "--object-streams=generate", "--linearize", "--encrypt open owner 256 --"}) {
        SCOPED_TRACE(kind);
        const bool isLocked = kind.starts_with("--encrypt");
        const char* password = isLocked ? "open" : nullptr;
        const std::string unlock = isLocked ? "--password=open " : "";
        Write("form.pdf", Form());
        Shell("qpdf " + kind + " form.pdf base.pdf");
        const std::string once = Sign(Source(Wide("base.pdf"), true, password), "once.pdf", By("ann"), keep);

        const Source second(Wide("once.pdf"), false, password);
        for (const auto& [name, value] : {std::pair(u"code", u"7Ж"),
                                          {u"agreed", u"Yes"},
                                          {u"sent", u"b"},
                                          {u"land", u"Peru"},
                                          {u"pin", u"hidden1"}})
            Set(second.document, name, value);
        EXPECT_EQ(pdfCanUpdate(second.document, &keep, true), UpdateAnswer::Possible);
        const std::string filled = SaveUpdate(second.document, "filled.pdf");
        EXPECT_TRUE(filled.starts_with(once));
        EXPECT_EQ(Verdicts("filled.pdf", password), "Empty, Valid Trusted Overwritten");
        const SignatureCheckResult check = Verify("filled.pdf", password).at(1);
        EXPECT_EQ(check.filledInSince, (std::vector<std::u16string>{u"agreed", u"code", u"sent"}));
        EXPECT_EQ(check.overwrittenSince, std::vector<std::u16string>{u"land"});
        EXPECT_EQ(ValidElsewhere("filled.pdf", isLocked ? "-upw open" : ""), 1);
        const std::string text =
            Shell("qpdf --check " + unlock + "filled.pdf > log && pdftotext -raw " + (isLocked ? "-upw open " : "") +
                  "filled.pdf - && qpdf --json " + unlock + "filled.pdf");
        for (const char* shown : {"7 Ж", "Peru\n"}) EXPECT_NE(text.find(shown), std::string::npos) << shown;
        for (const char* stale : {"/XFA", "/NeedAppearances", "hidden1", "Ghana\n"}) {
            EXPECT_EQ(text.find(stale), std::string::npos) << stale;
        }

        // The next one goes on with the form, and signs in the same save.
        const Source third(Wide("filled.pdf"), false, password);
        EXPECT_EQ(Values(third.document), "7Ж Yes b Peru ");
        Set(third.document, u"land", u"Ghana");
        TSigning signing = By("ann");
        signing.isOnlySigned = true;
        signing.field = pdfFindField(third.document, u"buyer");
        EXPECT_TRUE(Sign(third, "twice.pdf", signing, keep).starts_with(filled));
        EXPECT_EQ(Verdicts("twice.pdf", password), "Valid Trusted Whole, Valid Trusted Filled");
        EXPECT_EQ(ValidElsewhere("twice.pdf", isLocked ? "-upw open" : ""), 2);
        EXPECT_EQ(Values(Source(Wide("twice.pdf"), false, password).document), "7Ж Yes b Ghana ");
    }
}

TEST_F(LaterEdits, HoldWhatIsDifferentInCommentsAndNothingThatWasUndone) {
    Write("plain.pdf", Contract("", "/Annots 7 0 R",
                                {"<</Subtype/Text/Rect[0 0 20 20]/Contents(kept)/A<</S/GoTo/D(x)>>>>",
                                 "<</Subtype/Text/Rect[30 0 50 20]/Contents(gone)>>", "[5 0 R 6 0 R]"}));
    const std::string once = SignOnTop("plain.pdf", "once.pdf", By("ann"));
    const Source second(Wide("once.pdf"), false);
    const std::vector<int32_t> notes = pdfGetPageAnnots(second.document, 1);
    const AnnotSnapshot before = pdfSnapshotAnnot(second.document, notes[0]);
    pdfSetAnnotString(second.document, notes[0], kAnnotContents, u"changed");
    pdfDeleteAnnot(second.document, notes[1]);
    const int32_t reply = pdfAddAnnotReply(second.document, notes[0], u"Bob", u"answered");
    EXPECT_EQ(pdfCanUpdate(second.document), UpdateAnswer::ChangesSignedComments);
    EXPECT_TRUE(SaveUpdate(second.document, "noted.pdf").starts_with(once));
    EXPECT_EQ(Verdicts("noted.pdf"), "Valid Trusted Overwritten");  // what was signed is told apart from new remarks
    EXPECT_EQ(ValidElsewhere("noted.pdf"), 1);
    const Source noted(Wide("noted.pdf"), false);
    std::string contents;
    for (const int32_t note : pdfGetPageAnnots(noted.document, 1)) {
        TAnnotationInfo info;
        pdfGetAnnotInfo(noted.document, note, &info);
        if (info.type == kTypeText) contents += base::EncodeUtf8(info.contents) + ' ';
    }
    EXPECT_EQ(contents, "changed answered ");

    pdfRestoreAnnotSnapshot(second.document, before);
    pdfRestoreAnnot(second.document, notes[1]);
    pdfDeleteAnnot(second.document, reply);
    EXPECT_TRUE(SaveUpdate(second.document, "undone.pdf") == once);
}

}  // namespace
}  // namespace tavro
