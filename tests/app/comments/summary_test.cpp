/*
 * Checks how comments are put into words for reading outside the document: as plain text, as a PDF
 * of its own, and as a list of the marked words. Small PDFs are built in memory, opened in the
 * reader and driven by commands as a user would give them. The results are compared whole where
 * the layout matters, and otherwise searched for a phrase in the text taken out of the written
 * PDF. Some tests also follow the summary file in the cache folder until it is saved elsewhere,
 * changed by others or tidied away.
 */
#include "app/comments/exchange/summary.h"

#include <filesystem>

#include "app/comments/exchange/file_commands.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/windows/panel_rows.h"
#include "app/shell/documents/saving/saving.h"
#include "reviewing.h"
#include "stand_in_programs.h"

namespace rireriredor::comments {
namespace {

using Summarizing = Reviewing;

TEST(CommentDates, AreShownAsFarAsTheyGo) {
    // Held in an optional so that it can be ended before the test is over: the C library keeps the
    // zone it read last, and has to read the old one again for the tests that follow.
    std::optional<ScopedVariable> zone(std::in_place, "TZ", "Europe/Berlin");
    tzset();
    // 3:00 at +09'00' is 18:00 UTC of the day before, and so 7 PM in Berlin, on a leap day. A date
    // without a zone is shown as it stands. In the fifth, the single digit after hour 12 is no
    // minute and is dropped. Seven digits give no day at all.
    const std::pair<const char*, std::u16string> cases[] = {{"D:20260131235958+01'00'", u"31/01/2026 11:59:58 PM"},
                                                            {"D:20240301030000+09'00'", u"29/02/2024 7:00:00 PM"},
                                                            {"D:20240301030000", u"01/03/2024 3:00:00 AM"},
                                                            {"20260131", u"31/01/2026 12:00:00 AM"},
                                                            {"D:20260131120", u"31/01/2026 12:00:00 PM"},
                                                            {"D:2026013", u""},
                                                            {"D:00000000000000Z", u""}};
    for (const auto& [date, shown] : cases) EXPECT_EQ(FormatPdfDate(date), shown);
    zone.reset();
    tzset();
}

// The link and the odd one without text are left out, and page 2 gets no heading. The last
// rectangle has its corners the wrong way round: put in order it is 0, 0.6, 9, 9, which is shown
// rounded as (0, 1) and 9x8.
TEST_F(Summarizing, ListsCommentsByPageAndNothingElse) {
    Open(ReviewedPdf({{{"/Subtype/Link/Rect[0 0 9 9]", "/Subtype/Odd/Rect[0 0 9 9]", kNote + "/Subj(Why)"}},
                      {},
                      {{"/Subtype/Odd/Rect[9 9 0 0.6]/Contents(a\\r\\nb)"}}}));
    EXPECT_EQ(BuildCommentsSummaryText(AllComments(), u"a.pdf"),
              u"Comments summary: a.pdf\r\n2 comments\r\n\r\n"
              u"---- Page 1 ----\r\n[Note] Ann   at (40, 160) 20x20 pt\r\n    Subject: Why\r\n    one two\r\n\r\n"
              u"---- Page 3 ----\r\n[Annotation] (no author)   at (0, 1) 9x8 pt\r\n    a b\r\n\r\n");
}

TEST_F(Summarizing, RepliesFollowWhatTheyAnswerHereAndInThePanel) {
    const std::string answer = "/Subtype/Text/Rect[0 0 9 9]/F 4/IRT ";
    // The third answers the second; the last two answer each other.
    Open(ReviewedPdf(
        {{{kNote, kRedBox, answer + "4 0 R/T(Zoe)/Contents(first)", answer + "5 0 R/Contents(red)",
           answer + "6 0 R/T(Ann)/Contents(to Zoe)", answer + "10 0 R/Contents(a)", answer + "9 0 R/Contents(b)"}}}));
    std::u16string outline;
    for (const CommentsPanelRow& row : BuildPanelRows(AllComments(), CommentSortMode::Page))
        outline += std::u16string(static_cast<size_t>(row.depth), u'>') + row.text + u"|";
    // The empty texts are the heading of the page and the red box. Of the two that answer each
    // other the first is taken as the start of the thread, so both are listed, and each once.
    EXPECT_EQ(outline, u"|one two|>first|>>to Zoe||>red|a|>b|");
    EXPECT_NE(BuildCommentsSummaryText(AllComments(), u"")
                  .find(u"one two\r\n\r\n    [Reply] Zoe\r\n        first\r\n\r\n        [Reply] Ann\r\n"),
              std::u16string::npos);
}

TEST_F(Summarizing, NoWordIsLostAtTheEdgeOrForItsScript) {
    std::vector<AnnotInfo> records(20);
    // One word of 150 letters is wider than a line and has to be divided. The 60 words are in the
    // last record, where a loss at the foot of the page would show.
    records[0].contents = std::u16string(150, u'W') + u" Привет";
    for (int i = 0; i < 60; ++i) records[19].contents += u"word ";
    records[1].contents = u"fu\u0308r a\u030A\u0301 x\u0308";  // as the text of many papers reads
    ASSERT_TRUE(WriteCommentsSummaryPdf(records, u"Ж.pdf", base::DecodeUtf8(Path("s.pdf"))));
    EXPECT_TRUE(IsSoundPdf(Path("s.pdf")));
    // Only what lies within 580 by 780 points of the corner is read, so a letter that runs over
    // the edge is missing from the counts. Each page ends with a form feed, which makes their
    // number the number of pages.
    const std::string text = Judge({"pdftotext", "-x", "0", "-y", "0", "-W", "580", "-H", "780", Path("s.pdf"), "-"});
    EXPECT_EQ(std::ranges::count(text, 'W'), 150);
    EXPECT_EQ(std::ranges::count(text, 'w'), 60);
    EXPECT_EQ(std::ranges::count(text, '\f'), 1);
    EXPECT_NE(text.find("Привет"), text.npos);
    EXPECT_NE(text.find("f\u00FCr \u01FB"), text.npos);
    EXPECT_NE(Judge({"pdfinfo", Path("s.pdf")}).find("Comments summary: Ж.pdf"), text.npos);
    records.resize(30);
    ASSERT_TRUE(WriteCommentsSummaryPdf(records, u"", base::DecodeUtf8(Path("s.pdf"))));
    EXPECT_EQ(std::ranges::count(TextOfPdf(Path("s.pdf")), '\f'), 2);
    EXPECT_FALSE(WriteCommentsSummaryPdf(records, u"", u"/proc/s.pdf"));
    // This device can be opened, but every write to it fails for want of space. So the result has
    // to come from the writing and not just from the opening.
    EXPECT_FALSE(WriteUtf8TextFile(u"/dev/full", u"text"));
}

TEST_F(Summarizing, ASecondSummaryIsANewOne) {
    Open(ReviewedPdf({{{kNote, kRedBox}}}));
    Run({"command f-comments-summarize"});
    EXPECT_EQ(FileNameOfPath(ActivePath()), u"document - Comments Summary.pdf");
    EXPECT_TRUE(IsDocumentDirty()) << "it has no file of the user's yet, and closing asks";
    Run({"command f-pages-rotate", "set Pages (e.g. 1-3,7) = 1", "press Rotate", "key Ctrl+Z"});
    EXPECT_TRUE(IsDocumentDirty()) << "whatever is undone in it";
    // Back in the reviewed document the red box is deleted, so the new summary counts one comment.
    // The third tab shows that the first summary was not written over.
    Run({[] { ActivateTab(0); }, "page 1 click 80 60", "key Delete", "command f-comments-summarize"});
    EXPECT_EQ(TabCount(), 3);
    EXPECT_NE(TextOfPdf(base::EncodeUtf8(ActivePath())).find("1 comment\n"), std::string::npos);
}

TEST_F(Summarizing, WhatIsWrittenOnASummaryIsTheUsers) {
    const ScopedVariable cache("XDG_CACHE_HOME", Path("cache"));
    const std::string folder = Path("cache/RirerIredor/summaries/");
    Open(ReviewedPdf({{{kNote, kRedBox}}}));
    // An edit on the summary followed by Ctrl+S asks for a file name, and from then on the
    // document is the user's file and no longer the one in the cache.
    Run({"command f-comments-summarize", [] { const EditScope writing(u"Write", 1); }, "key Ctrl+S",
         "file " + Path("mine.pdf")});
    EXPECT_EQ(base::EncodeUtf8(ActivePath()), Path("mine.pdf"));

    // One that another program has changed is neither replaced nor tidied away.
    const std::string first = folder + "document - Comments Summary.pdf";
    base::WriteFileSafely(first, "notes");
    Run({[] { ActivateTab(0); }, "command f-comments-summarize"});
    const std::string second = base::EncodeUtf8(ActivePath());
    EXPECT_EQ(second, folder + "document - Comments Summary (2).pdf");
    // Both are made 25 hours old, so age alone does not decide: the changed one is kept, and the
    // one that still is as it was written goes.
    for (const std::string& file : {first, second}) {
        std::filesystem::last_write_time(file, std::filesystem::last_write_time(file) - std::chrono::hours(25));
    }
    RemoveOldSummaries();
    EXPECT_EQ(base::ReadWholeFile(first), "notes");
    EXPECT_FALSE(base::FileExists(second));
}

TEST_F(Summarizing, HighlightedTextIsWhatIsMarkedAndNoMore) {
    // With letters of 12 points from x = 40, "line" stands from 112 to 160 in the upper line, and
    // "other" from 40 to 100 in the lower. The rectangle around both would take in all four words.
    const std::string overTwoLines =
        "/Subtype/Highlight/T(Ann)/Rect[40 225 160 275]"
        "/QuadPoints[112 275 160 275 112 255 160 255 40 245 100 245 40 225 100 225]";
    Open(ReviewedPdf({{{overTwoLines}}, {{"/Subtype/StrikeOut/Rect[112 225 160 245]"}, "/Rotate 90"}}));
    Run({"command f-comments-export 2", "file " + Path("marked.txt")});
    Run({"command f-comments-summarize"});
    EXPECT_NE(TextOfPdf(base::EncodeUtf8(ActivePath())).find("line other"), std::string::npos);
    EXPECT_EQ(Read("marked.txt"),
              "\xEF\xBB\xBFHighlighted text: document.pdf\r\n\r\n[Page 1, Highlight, Ann]\r\nline other\r\n\r\n"
              "[Page 2, Strikeout]\r\nline\r\n\r\n");
    Open(PagesPdf({{Line(72, 700, "far") + Line(200, 700, "apart"),
                    "/Annots[<</Subtype/Highlight/Rect[60 690 300 715]>>]"}}),
         "wide.pdf");
    Run({"command f-comments-export 2", "file " + Path("wide.txt")});
    EXPECT_NE(Read("wide.txt").find("\nfar apart\r"), std::string::npos) << Read("wide.txt");
    // The first line lies above the marks and shows how the divided words are written elsewhere.
    // The expected text joins "con-" and "ducted" but keeps the hyphens of "well-known" and
    // "14-16", although 1416 stands there too.
    const std::string lines = Line(72, 700, "We conducted 1416 well-known tests in 14-16 weeks.") +
                              Line(72, 684, "They were con-") + Line(72, 668, "ducted with well-") +
                              Line(72, 652, "known tools for - 45 EUR in 14-") + Line(72, 636, "16 weeks.");
    Open(PagesPdf({{lines,
                    "/Annots[<</Subtype/Highlight/QuadPoints[70 696 300 696 70 680 300 680"
                    " 70 680 300 680 70 664 300 664 70 664 300 664 70 648 300 648"
                    " 70 648 300 648 70 632 300 632]/Rect[70 632 300 696]>>]"}}),
         "divided.pdf");
    Run({"command f-comments-export 2", "file " + Path("divided.txt")});
    EXPECT_NE(Read("divided.txt").find("\nThey were conducted with well-known tools for - 45 EUR in 14-16 weeks.\r"),
              std::string::npos)
        << Read("divided.txt");
    Open(ReviewedPdf({{{"/Subtype/Highlight/Rect[0 0 90 90]"}}}), "blank.pdf");
    Run({"command f-comments-export 2", "expect No highlighted text to export.", "press OK"});
}

}  // namespace
}  // namespace rireriredor::comments
