#include "app/pages/ocr/ocr_run.h"
#include "app/shell/navigation/find.h"
#include "app/shell/services/pages.h"
#include "app/shell/settings/settings.h"
#include "app/shell/state.h"
#include "paging.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

constexpr char kOneWord[] = R"(printf 'head\n5\t1\t1\t1\t1\t1\t200\t200\t300\t40\t90\tword\n' > "$2.tsv")";

constexpr char kLanguages[] =
    "[ \"$1\" = --list-langs ] && exec printf 'List of 4 languages:\\neng\\nosd\\ndeu\\nscript/Latin\\n'\n";

class Ocr : public Paging {
  protected:
    // A picture of a line of text on pages of 300 by 100 points as they are shown.
    std::string Scan() const {
        Write("text.pdf", PagesPdf({{Line(20, 50, "Quiet harbour lights", 24), "/MediaBox[0 0 300 100]"}}));
        const Picture picture = PictureOf(Path("text.pdf"), 1, 144);
        const std::string image = " cm BI /W 600/H 200/BPC 8/CS/G ID " + picture.pixels + "\nEI";
        return PagesPdf({{"300 0 0 100 0 0" + image, "/MediaBox[0 0 300 100]"},
                         {"0 300 -100 0 150 70" + image, "/MediaBox[20 40 400 500]/CropBox[50 70 150 370]/Rotate 90"}});
    }

    void StartWith(const std::string& script) {
        programs.Add("tesseract", kLanguages + script);
        Restart();
        Open(NumberedPdf("A", 3));
    }

    // What a recogniser says that finds one word on a page and has no French.
    static constexpr char kNoFrench[] = R"(case "$*" in *fra*)
        echo "Failed loading language 'fra'" >&2; exit 1;; esac
        )";

    StandInPrograms programs;
};

TEST_F(Ocr, TheFindDialogThatAskedHasTheKeyboardAgain) {
    Open(Scan());
    SetSearchText(u"harbour");
    // One step, because the driver gives the keyboard to the main window between steps.
    const auto search = [] {
        const auto findIsActive = [] { return GetActiveWindow() == App().find.dialog; };
        OpenFindDialog();
        ASSERT_TRUE(ui_test::PumpUntil(findIsActive, 20000));
        FindNext(true);
        ASSERT_TRUE(ui_test::PumpUntil([] { return App().find.page == 1; }, 60000));
        ui_test::Pump();
        EXPECT_TRUE(ui_test::PumpUntil(findIsActive, 20000));
        SendMessageW(App().find.dialog, WM_CLOSE, 0, 0);
    };
    Run({search, "expect no searchable text", "press Yes"});
}

TEST_F(Ocr, FindOffersItAndEachWordLiesWhereItIsSeen) {
    const std::string scan = Open(Scan());
    SetSearchText(u"harbour lights");
    Run({"command find-next", "expect no searchable text", "press Yes"});
    EXPECT_TRUE(IsDocumentDirty() && pages::HasSearchableText());
    const std::string saved = Saved();
    for (const int page : {1, 2}) {
        EXPECT_EQ(PictureOf(saved, page), PictureOf(scan, page));
        const std::vector<TextPiece> found = PageText(ActiveDocument(), page).FindAll(u"harbour", true);
        ASSERT_EQ(found.size(), 1u);
        tavro::PageGeometry geometry;
        tavro::GetPageGeometry(ActiveDocument(), page, &geometry);
        const tavro::Rect shown = geometry.UserToShown().Apply(found[0].lines.at(0).Box());
        EXPECT_NEAR(shown.x0, 87, 2);
        EXPECT_NEAR(shown.x1, 167, 2);
        EXPECT_NEAR(shown.y1, 55, 2);  // where the "g" of its line ends
    }
    EXPECT_EQ(PagesOf(saved), "Quietharbourlights[300x100] Quietharbourlights[100x300]@90");
}

TEST_F(Ocr, IsNotOfferedWhereThereAreNoPictures) {
    Open(PagesPdf({{}, {"0 0 m 600 700 l S"}}));
    SetSearchText(u"harbour");
    Run({"command find-next", "expect Not found: harbour", "press OK"});
}

TEST_F(Ocr, ASidewaysOrTurnedScanIsReadAsWell) {
    constexpr int kLines = 5;  // with less text the recogniser does not dare to tell
    std::string lines;
    for (int i = 0; i < kLines; ++i)
        lines += Line(20, 120 - 24 * i, "Quiet harbour lights shine over a narrow street", 12);
    Write("text.pdf", PagesPdf({{lines, "/MediaBox[0 0 300 150]"}}));
    const Picture picture = PictureOf(Path("text.pdf"), 1, 216);
    const std::string image = " cm BI /W 900/H 450/BPC 8/CS/G ID " + picture.pixels + "\nEI";
    Open(PagesPdf({{"-300 0 0 -150 300 150" + image, "/MediaBox[0 0 300 150]"},
                   {"0 300 -150 0 150 0" + image, "/MediaBox[0 0 150 300]"}}));
    Run({"command f-ocr-recognize", "set Recognise = All pages", "set Resolution = 300 dpi (accurate)",
         "press Recognise", "expect Recognised 2 page(s), 80 words", "press OK"});
    const std::vector<TextPiece> found = PageText(ActiveDocument(), 1).FindAll(u"lights", true);
    ASSERT_EQ(found.size(), static_cast<size_t>(kLines));
    const tavro::Rect box = found[0].lines.at(0).Box();  // upright it would begin at 98, on the baseline 120
    EXPECT_NEAR(box.x1, 300 - 98, 3);
    EXPECT_NEAR(box.y1, 150 - 117, 3);
    EXPECT_EQ(PageText(ActiveDocument(), 2).FindAll(u"narrow street", true).size(), static_cast<size_t>(kLines));
    Undo();
    EXPECT_FALSE(CanUndo() || pages::HasSearchableText());
}

TEST_F(Ocr, PagesThatHaveTextAreLeftOut) {
    programs.Add("tesseract", std::string(kLanguages) + kOneWord);
    Restart();
    Open(PagesPdf({{Line(72, 700, "A page that was typed")}, {Line(72, 700, "A2")}}));
    Run({"command f-ocr-recognize", "press Recognise", "expect The page has text already", "press OK",
         "command f-ocr-recognize", "set Recognise = All pages", "press Recognise",
         "expect Recognised 1 page(s), 1 words", "expect they have text already: 1 page.", "press OK"});
    EXPECT_EQ(Pages(), "Apagethatwastyped A2word");
    // Once more: the word is there.
    Run({"command f-ocr-recognize", "set Recognise = All pages", "press Recognise", "expect Nothing was added",
         "press OK"});
    EXPECT_EQ(Pages(), "Apagethatwastyped A2word");
}

// A table whose numbers are missing must not pass for a whole one.
TEST_F(Ocr, TellsHowManyWordsWereTooUnclear) {
    // "A1" stands on the page as text, and a rule of the table is no word.
    StartWith(R"(word() { printf "5\t1\t1\t1\t1\t1\t$1\t$2\t40\t40\t$3\t$4\n"; }
        { word 400 400 95 Rent; word 500 400 50 1Z,50; word 600 400 50 EUR; word 700 400 50 '|'; word 400 500 95 Tax
          word 196 1902 50 Al; } > "$2.tsv")");
    Run({"command f-ocr-recognize", "press Recognise", "expect Recognised 1 page(s), 2 words",
         "expect Left out, because they were too unclear: 2 words, 1 with digits.", "press OK"});
}

TEST_F(Ocr, ALanguageThatIsNotInstalledIsNamedAndNotRemembered) {
    StartWith(std::string(kNoFrench) + kOneWord);
    Run({"command f-ocr-recognize", "set Language (tesseract code) = fra", "press Recognise",
         "expect The language \"fra\" is not installed. The package tesseract-ocr-fra brings it.", "press OK",
         "command f-ocr-recognize", "press Recognise", "expect 1 words", "press OK"});
}

TEST_F(Ocr, OffersTheInstalledLanguagesByNameAndKeepsTheirCodes) {
    StartWith(kOneWord);
    const auto language = [] { return ReadSettingString(u"ocrLang", u""); };
    Run({"command f-ocr-recognize", "expect English (eng)",
         "set Language (tesseract code) = German and English (deu+eng)", "press Recognise", "press OK"});
    EXPECT_EQ(language(), u"deu+eng");
    Run({"command f-prefs-dialog", "expect German and English (deu+eng)", "set OCR language = German (deu)",
         "press OK"});
    EXPECT_EQ(language(), u"deu");
    Run({"command f-prefs-dialog", "set OCR language = eng+deu", "press OK", "command f-prefs-dialog", "expect eng+deu",
         "press OK"});
    EXPECT_EQ(language(), u"eng+deu");
}

TEST_F(Ocr, APageThatFailsDoesNotStopTheOthersAndOneUndoTakesTheWords) {
    StartWith(std::string("[ -e \"$HERE/ran\" ] || { touch \"$HERE/ran\"; exit 3; }\n") + kOneWord);
    Run({"command f-watermark-add", "set Text = x", "set Rotation (degrees) = 0", "press Add",
         "command f-ocr-recognize", "set Recognise = All pages", "press Recognise",
         "expect Recognised 2 page(s), 2 words", "expect Some pages failed: tesseract exit code 3", "press OK"});
    EXPECT_EQ(Pages(), "A1x A2xword A3xword");
    Undo();
    EXPECT_EQ(Pages(), "A1x A2x A3x");
    Undo();
    EXPECT_EQ(Pages(), "A1 A2 A3");
}

TEST_F(Ocr, CancelKeepsThePagesThatWereDone) {
    StartWith(std::string("[ -e \"$HERE/ran\" ] && exec sleep 600\ntouch \"$HERE/ran\"\n") + kOneWord);
    Run({"command f-ocr-recognize", "set Recognise = All pages", "press Recognise",
         "expect Recognising page 2  (2 of 3)...", "press Cancel", "expect Cancelled -- the remaining", "press OK"});
    EXPECT_EQ(Pages(), "A1word A2 A3");
}

TEST_F(Ocr, ARecogniserThatHangsOrIsGoneChangesNothing) {
    StartWith("exec sleep 600");
    const pages::OcrOptions hanging{.recogniser = programs.Path("tesseract"),
                                    .timeLimit = std::chrono::milliseconds(50)};
    EXPECT_EQ(pages::RunOcr({1}, hanging).firstError, u"tesseract did not finish within 5 minutes and was stopped");
    EXPECT_EQ(pages::RunOcr({1}, {.recogniser = Path("gone")}).firstError, u"tesseract exit code -1");
    Run({"command f-ocr-recognize", "set Language (tesseract code) = eng -c x=1", "press Recognise",
         "expect The language code is not valid", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());

    const ScopedVariable nothingInstalled("PATH", Path(""));
    Restart();
    Open(NumberedPdf("A", 1));
    EXPECT_FALSE(IsEnabled("f-ocr-recognize"));
    Run({[] { EXPECT_FALSE(pages::MakeSearchable()); }, "expect is not installed", "press OK"});
}

}  // namespace
}  // namespace rireriredor
