/*
 * Checks reading aloud from end to end: commands start, pause and stop it, and a SpeechService is
 * asked what it has been given to speak, one line for each sentence with its rate in front. GoOn
 * lets the speech run on, so a test can look at the page or pause before it. The last two tests
 * need no reader and check how divided words are joined and text is cut into sentences.
 */
#include "app/chrome/command_names.h"
#include "app/readaloud/sentences.h"
#include "app/rendering/divided_words.h"
#include "app/rendering/document_view.h"
#include "app/shell/package.h"
#include "reader/speech_service.h"

namespace rireriredor::readaloud {
namespace {

using ReadingAloud = ReaderTest;

// The first two sentences read alike, so only the place of the marking tells them apart, and the
// empty second page has to be passed over on the way to page 3.
std::string Story() {
    return PagesPdf({{Line(72, 700, "Once more. Once more.") + Line(72, 680, "Third one!"), {}},
                     {"", {}},
                     {Line(72, 700, "The end"), {}}});
}

TEST_F(ReadingAloud, GoesSentenceBySentenceOverEmptyPagesToTheEnd) {
    const SpeechService service;
    Open(Story());
    const COLORREF paper = PixelAt(1, 103, 707);
    // The argument -3 comes back as -30 in front of the sentences; the tests that do not set it
    // expect 0.
    Run({"command 136 -3", "command 133"});
    EXPECT_TRUE(service.HasSpoken("-30 Once more.\n"));
    EXPECT_NE(PixelAt(1, 103, 707), paper);
    EXPECT_EQ(PixelAt(1, 166, 707), paper);  // in the second "Once more."

    service.GoOn();
    EXPECT_TRUE(service.HasSpoken("-30 Once more.\n-30 Once more.\n-30 Third one!\n-30 The end\n"));
    EXPECT_TRUE(ui_test::PumpUntil([] { return !IsEnabled("f-read-stop"); }, 30000));
    EXPECT_EQ(CurrentPage(), 3);
    reader.reset();
}

TEST_F(ReadingAloud, TakesUpTheSentenceAfterAPauseAndBeginsAnewAfterAStop) {
    const SpeechService service;
    Open(Story());
    Run({"command 132"});
    EXPECT_TRUE(service.HasSpoken("0 Once more.\n"));
    // The same command pauses and goes on again, so two in a row leave the reading under way.
    Run({"command 135", "command 135"});
    EXPECT_TRUE(service.HasSpoken("0 Once more.\n0 Once more.\n"));
    // This stops it while paused. The next start must begin with the current page, not with what
    // was left on page 1.
    Run({"command 135", "command 134"});
    service.GoOn();
    GoToPage(3);
    Run({"command 132"});
    EXPECT_TRUE(service.HasSpoken("0 Once more.\n0 Once more.\n0 The end\n"));
    reader.reset();
}

TEST_F(ReadingAloud, OutlastsAnEditAndItsBarAnotherTab) {
    const SpeechService service;
    const auto isBarShown = [] { return features::FindCommand(cmd::kReadActivate)->checked(); };
    Open(Story());
    Run({"command 133", [] { const EditScope scope(u"Highlight", 1); }});
    EXPECT_TRUE(IsEnabled("f-read-stop"));
    Open(Story(), "other.pdf");
    EXPECT_TRUE(!IsEnabled("f-read-stop") && isBarShown());
    Run({"command close", "command close", "press No"});
    EXPECT_TRUE(ui_test::PumpUntil([&] { return !isBarShown(); }, 30000));
    service.GoOn();
    reader.reset();
}

TEST_F(ReadingAloud, AServiceThatDoesNotAnswerDoesNotHoldTheReader) {
    const SpeechService service;
    Open(Story());
    // SIGSTOP freezes the process without ending it, so nothing answers until SIGCONT.
    service.Signal(SIGSTOP);
    Run({"command f-read-current-page"});
    EXPECT_TRUE(IsEnabled("f-read-stop"));  // it speaks as soon as there is a voice
    service.Signal(SIGCONT);
    EXPECT_TRUE(service.HasSpoken("0 Once more.\n"));
    service.Signal(SIGSTOP);
    Run({"command f-read-stop"});
    EXPECT_FALSE(IsEnabled("f-read-stop"));
    // The reader has to close while the service is still frozen, so SIGCONT comes only afterwards.
    reader.reset();
    service.GoOn();
    service.Signal(SIGCONT);
}

TEST_F(ReadingAloud, EndsWithTheService) {
    const SpeechService service;
    Open(Story());
    Run({"command f-read-current-page"});
    EXPECT_TRUE(service.HasSpoken("0 Once more.\n"));
    service.Signal(SIGKILL);
    Run({"command f-read-pause", "command f-read-pause"});
    EXPECT_TRUE(ui_test::PumpUntil([] { return !IsEnabled("f-read-stop"); }, 30000));
    service.GoOn();
}

TEST_F(ReadingAloud, KeepsTheSentenceInSight) {
    const SpeechService service;
    std::string lines;
    // The lines run from 740 down to 740 - 24 * 29 = 44, a whole page that has to be scrolled at
    // double zoom.
    for (int i = 0; i < 30; ++i) lines += Line(72, 740 - 24 * i, "Sentence " + std::to_string(i) + ".");
    Open(PagesPdf({{lines, {}}}));
    SetZoom(2);
    Run({"command 133"});
    service.GoOn();
    int32_t furthest = 0;
    EXPECT_TRUE(ui_test::PumpUntil(
        [&] {
            furthest = std::max(furthest, ScrollY());
            return !IsEnabled("f-read-stop");
        },
        30000));
    EXPECT_GT(furthest, View().FrameHeight() / 2);
    reader.reset();
}

TEST(DividedWords, AreJoined) {
    // The rest of a divided word moves up and the line break goes after it. A hyphen after a
    // figure, a lone capital or a space stays, as does one that ends the text.
    const std::pair<std::u16string, std::u16string> rows[] = {
        {u"a consider-\nable sum", u"a considerable\nsum"},
        {u"new applica- \r\n tions.\nNext", u"new applications.\nNext"},
        {u"soft\u00AD\nener", u"softener\n"},
        {u"1990-\n2000, A-\nB, x -\ny", u"1990-\n2000, A-\nB, x -\ny"},
        {u"ends-", u"ends-"}};
    for (const auto& [text, joined] : rows) EXPECT_EQ(JoinDividedWords(text), joined);
}

TEST(Sentences, EndWhereAReaderWouldStop) {
    const std::u16string longWord(400, u'a');
    // A single line break counts as a space, but a blank line ends a sentence. The 400 letters
    // show that an overlong sentence is cut at a space and its word left whole.
    const struct {
        std::u16string text;
        std::vector<std::u16string> sentences;
    } rows[] = {
        {u"Version 2.0 is out. \"Really?\" Yes", {u"Version 2.0 is out.", u"\"Really?\"", u"Yes"}},
        {u"See p. 4, e.g. here. Point 3. then", {u"See p. 4, e.g. here.", u"Point 3.", u"then"}},
        {u" one\nline\n \r\nnext\u00A0 one ", {u"one line", u"next one"}},
        {u"1.1 Rivers . . . . 7\n\n1.2 Lakes", {u"1.1 Rivers .", u"7", u"1.2 Lakes"}},
        {longWord + u"b c", {longWord + u"b", u"c"}},
        {u" \n\n", {}},
    };
    for (const auto& row : rows) EXPECT_EQ(SplitSentences(row.text), row.sentences) << base::EncodeUtf8(row.text);
}

}  // namespace
}  // namespace rireriredor::readaloud
