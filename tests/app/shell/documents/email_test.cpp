/*
 * Checks which files the reader hands to xdg-email and what it asks first. Each test puts a
 * recorder in the place of that program before any mail command runs, and then reads back the
 * arguments it was called with, one to a line, or finds that there are none. The paths among them
 * lead to the attached PDFs, whose text shows which state of a document was sent.
 */
#include <filesystem>
#include <sstream>

#include "app/shell/package.h"
#include "reader/layered_pdf.h"
#include "reader/reader_test.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

struct Mailing : ReaderTest {
    // Waits up to a minute, since the program runs in a process of its own. If it never ran, the
    // expectation fails and the result is empty.
    std::string ArgumentsOf(const std::string& program) const {
        EXPECT_TRUE(ui_test::PumpUntil([&] { return programs.Arguments(program).has_value(); }, 60000));
        return programs.Arguments(program).value_or("");
    }

    const StandInPrograms programs;
};

TEST_F(Mailing, AllTabsAreMailedAndThoseInTheBackgroundKeepTheirEditsAndHistory) {
    programs.AddRecorder("xdg-email");
    // Both documents are called document.pdf and need separate folders; among the attachments the
    // second becomes "document (2).pdf".
    std::filesystem::create_directory(Path("other"));
    Open(ThreePages());
    SwapPages();
    Open(ThreePages(), "other/document.pdf");
    SwapPages();
    Run({"command f-email-all-tabs", "expect Save it first", "press No"});

    std::vector<std::string> arguments;
    std::istringstream lines(ArgumentsOf("xdg-email"));
    for (std::string line; std::getline(lines, line);) arguments.push_back(line);
    ASSERT_EQ(arguments.size(), 7u);
    EXPECT_EQ(arguments[2], "2 PDF documents");
    // The first attachment has its pages swapped, while the second equals the bytes that were
    // opened.
    EXPECT_TRUE(TextOfPdf(arguments[4]).starts_with("two"));
    EXPECT_TRUE(arguments[6].ends_with("/document (2).pdf") && base::ReadWholeFile(arguments[6]) == ThreePages());
    // Mailing must not save the tab in passing: it is still dirty, can still be undone, and its
    // file is unchanged.
    ActivateTab(0);
    EXPECT_TRUE(IsDocumentDirty() && IsEnabled("f-edit-undo"));
    EXPECT_TRUE(Read("document.pdf") == ThreePages());
}

TEST_F(Mailing, WhatAnotherProgramWroteIsNotSent) {
    programs.AddRecorder("xdg-email");
    Open(ThreePages());
    // The file on disk is no PDF any more, yet what is sent must hold the text of the open
    // document.
    Write("document.pdf", "of another program");
    Run({"command email-current-tab"});
    std::string sent = ArgumentsOf("xdg-email");
    while (sent.ends_with('\n')) sent.pop_back();
    // The attachment is the last argument. Trailing line ends had to go first, or the last line
    // found here would be empty.
    EXPECT_TRUE(TextOfPdf(sent.substr(sent.rfind('\n') + 1)).starts_with("one"));
}

TEST_F(Mailing, LayersAreMailedAsTheyAreShown) {
    programs.AddRecorder("xdg-email");
    const std::string path = Open(LayeredPdf());
    tavro::pdfShowLayer(ActiveDocument(), 1, 0);
    Run({"command email-current-tab"});
    std::string sent = ArgumentsOf("xdg-email");
    while (sent.ends_with('\n')) sent.pop_back();
    // Hiding the layer takes "costs" out of the mailed copy, but the file on disk keeps it.
    EXPECT_EQ(TextOfPdf(sent.substr(sent.rfind('\n') + 1)), "plan\n\n\f");
    EXPECT_EQ(TextOfPdf(path), "plan\n\ncosts\n\n\f");
}

TEST_F(Mailing, AFileWhoseLayersAreNotAsShownIsSentOnlyAfterAQuestion) {
    programs.AddRecorder("xdg-email");
    const std::string path = Open(LayeredPdf());
    tavro::pdfShowLayer(ActiveDocument(), 1, 0);
    // No to the first question leads to a second, about the layers, and No to that sends nothing.
    // Yes to the first one, further down, sends the text as shown.
    Run({"command f-tool-rectangle", "page 1 drag 20 20 60 60", "command email-current-tab", "press No",
         "expect not as you see them now", "press No", "command f-email-all-tabs", "press No",
         "expect not as you see them now", "press No"});
    EXPECT_FALSE(programs.Arguments("xdg-email"));
    Run({"command email-current-tab", "press Yes"});
    std::string sent = ArgumentsOf("xdg-email");
    while (sent.ends_with('\n')) sent.pop_back();
    EXPECT_EQ(TextOfPdf(sent.substr(sent.rfind('\n') + 1)), "plan\n\n\f");
}

TEST_F(Mailing, ChangesThatCannotBeMailedAreToldFirst) {
    // The recorder ends with code 4, which the reader must report as a failure at the end of the
    // test.
    programs.AddRecorder("xdg-email", "exit 4");
    Write("plain.pdf", ThreePages());
    // The user password is empty, so the file opens without asking, though it is encrypted with an
    // owner password.
    Judge({"qpdf", "--encrypt", "", "owner", "256", "--", Path("plain.pdf"), Path("locked.pdf")});
    Open(Read("locked.pdf"));
    SwapPages();
    Open(ThreePages(), "b.pdf");
    Run({"command f-email-all-tabs", "expect 1 open tab has unsaved changes", "press No"});
    EXPECT_FALSE(programs.Arguments("xdg-email"));
    Run({"command f-email-all-tabs", "press Yes", "expect The email program could not be opened.", "press OK"});
}

TEST_F(Mailing, ATabThatWaitsForItsPasswordIsNotMailedInTheClearUnasked) {
    programs.AddRecorder("xdg-email");
    Open(ThreePages());
    Run({"command f-protect-password", "set #201 = on", "set #202 = a", "set #203 = a", "press Apply on Save",
         "press OK"});
    // This puts the first tab in the background, where its password that has yet to be saved must
    // count as an unsaved change.
    Open(ThreePages(), "b.pdf");
    Run({"command f-email-all-tabs", "expect 1 open tab has unsaved changes", "press No"});
}

TEST_F(Mailing, HiddenCommentsAreHandedOutOnlyAfterAQuestion) {
    programs.AddRecorder("xdg-email");
    Open(ThreePages());
    // The comment is drawn on page 2 only and saved before it is hidden, so the questions below
    // are about hiding and not about saving.
    Run({"page 1 click 5 5", "command f-tool-rectangle", "page 2 drag 20 20 60 60", "key Esc", "command f-file-save",
         "command f-comments-hide-all"});
    Run({"command email-current-tab", "expect whoever gets the file sees them", "press No", "command f-pages-extract",
         "set Pages (e.g. 1-3,7) = 2", "press Extract", "expect whoever gets the file sees them", "press No",
         "press Cancel"});
    EXPECT_FALSE(programs.Arguments("xdg-email"));
    // Page 1 goes through without a question and opens as a second tab.
    Run({"command f-pages-extract", "set Pages (e.g. 1-3,7) = 1", "press Extract"});  // has none
    EXPECT_EQ(TabCount(), 2);
}

}  // namespace
}  // namespace rireriredor
