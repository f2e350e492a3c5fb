/*
 * Tests the commands that move, rotate, delete, insert and extract pages, and the printing of
 * several files. Small PDFs are written as text, dialogs are driven by steps, and the outcome is
 * compared as a string such as "A2 A3 A1", with a size or rotation behind a page where it differs
 * from an upright 612 by 792. Links, fields, bookmarks and attachments do not show in that string,
 * so they are looked for in the document or in what qpdf and mutool print. Opened files add up as
 * tabs within a test, and commands work on the active one.
 */
#include <cstring>
#include <filesystem>

#include "app/chrome/command_names.h"
#include "app/chrome/outline.h"
#include "app/shell/settings/settings.h"
#include "opened_pdf.h"
#include "paging.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/gdi.h"
#include "test_certificates.h"

namespace rireriredor {
namespace {

using testing::IsNotSubstring;
using testing::IsSubstring;
using Steps = std::vector<driver::Step>;

// Three pages with a bookmark for the last, an attachment, and on the first a link to the last, a note and a field.
std::string LinkedPdf(const std::string& letter) {
    // The dictionary is left open on purpose: each page below adds its contents and closes it.
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources<</Font<</F 9 0 R>>>>";
    // The objects are numbered by their place in this list, from 1: pages 3 to 5, their contents 6
    // to 8, the font 9, the outline 10 and 11, the field 12 and the attachment 13. An entry put in
    // between would shift all references behind it.
    return SmallPdf({
        "<</Type/Catalog/Pages 2 0 R/Outlines 10 0 R/AcroForm<</Fields[12 0 R]>>"
        "/Names<</EmbeddedFiles<</Names[(a.txt)<</Type/Filespec/F(a.txt)/EF<</F 13 0 R>>>>]>>>>>>",
        "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>",
        page + "/Contents 6 0 R/Annots[12 0 R<</Subtype/Link/Rect[10 10 50 50]/Dest[5 0 R/Fit]>>" +
            "<</Subtype/Text/Rect[60 10 80 30]/Contents(note of " + letter + ")>>]>>",
        page + "/Contents 7 0 R>>",
        page + "/Contents 8 0 R>>",
        PdfStreamText(Line(72, 700, letter + "1")),
        PdfStreamText(Line(72, 700, letter + "2")),
        PdfStreamText(Line(72, 700, letter + "3")),
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
        "<</First 11 0 R/Last 11 0 R/Count 1>>",
        "<</Title(End of " + letter + ")/Parent 10 0 R/Dest[5 0 R/Fit]>>",
        "<</Subtype/Widget/FT/Tx/T(name)/V(value of " + letter + ")/F 2/Rect[100 10 200 30]>>",
        PdfStreamText("attached to " + letter),
    });
}

class Organising : public Paging {
  protected:
    // Streams and object streams are written out plainly, so that a test can search for words in
    // them. The outline is added because mutool prints the page number a bookmark leads to, which
    // the file itself holds only as a reference.
    std::string Unpacked(const std::string& path) const {
        return Judge({"qpdf", "--qdf", "--object-streams=disable", path, "-"}) +
               Judge({"mutool", "show", path, "outline"});
    }
    // Asks for one link only, so it tells about the first link of the page in the active document,
    // and gives -1 where there is none.
    static int32_t LinkTarget(int32_t page) {
        tavro::TPageLink link{};
        return tavro::pdfGetImportLinks(ActiveDocument(), page, &link, 1) ? link.destinationPage : -1;
    }

    // Every command, then all the way back and forth, with a look at another tab in between.
    void GoThroughAllCommands() {
        // The active document must consist of A1 to A4. Opening the second file makes that one
        // active, so the tab is remembered and chosen again before the first command.
        const int32_t tab = ActiveTab();
        const std::string other = Open(NumberedPdf("B", 7, "/MediaBox[0 0 300 400]/Rotate 90"), "other.pdf");
        ActivateTab(tab);
        const std::string b1 = "B1[300x400]@90", b2 = "B2[300x400]@90", b7 = "B7[300x400]@90";
        // Each command works on the result of the one before. Pages 7,1-2 of the other file go in
        // as B1 B2 B7, in the order of the file. A turn to the left takes A2 from 0 to 270 and B7
        // from 90 to 0, which is not printed. Page 50 lies beyond the end, so the blank pages go
        // last.
        const std::pair<Steps, std::string> commands[] = {
            {{"command f-pages-move", "set Move page = 1", "set To position (1-4) = 3", "press Move"}, "A2 A3 A1 A4"},
            {{"command f-pages-insert-file", "file " + other, "set Pages of the file (blank = all 7) = 7,1-2",
              "set Location = Before page", "set Page = 2", "press Insert"},
             "A2 " + b1 + " " + b2 + " " + b7 + " A3 A1 A4"},
            {{"command f-pages-rotate", "set Pages (e.g. 1-3,7) = 1,4", "set Direction = Counter-clockwise 90",
              "press Rotate"},
             "A2@270 " + b1 + " " + b2 + " B7[300x400] A3 A1 A4"},
            {{"command f-pages-delete", "set Pages (e.g. 1-3,7) = 1-3,7", "press Delete", "expect Delete 4 pages?",
              "press Yes"},
             "B7[300x400] A3 A1"},
            {{"command f-pages-insert-blank", "set Page size = A4 landscape", "set Number of pages = 2",
              "set Page = 50", "press Insert"},
             "B7[300x400] A3 A1 [842x595] [842x595]"},
        };
        // Entry 0 is the document before any command and entry n the one after n commands; the
        // loops below rely on this.
        std::vector<std::string> states{Pages()};
        for (const auto& [steps, expected] : commands) {
            Run(steps);
            EXPECT_EQ(states.emplace_back(Pages()), expected);
        }
        ActivateTab(tab + 1);
        ActivateTab(tab);
        // Neither the file the pages came from nor the document's own file exists from here on, so
        // undo and redo must manage without both.
        std::filesystem::remove(other);
        std::filesystem::remove(base::EncodeUtf8(ActivePath()));
        // With six states this runs from 4 down to 0, one undo for each of the five commands. The
        // test comes before the decrement, so the unsigned counter is not used after it has
        // wrapped.
        for (size_t state = states.size() - 1; state-- > 0;) {
            Run({"command f-edit-undo"});
            EXPECT_EQ(Pages(), states[state]);
        }
        for (size_t state = 1; state < states.size(); ++state) {
            Run({"command f-edit-redo"});
            EXPECT_EQ(Pages(), states[state]);
        }
    }

    void OpenEncrypted() {
        Write("plain.pdf", NumberedPdf("A", 4));
        // This is the password for opening, which is also typed into the prompt that Open meets;
        // "owner" is the other one. The 256 is the length of the key in bits.
        password = "open";
        Open(Judge({"qpdf", "--encrypt", password, "owner", "256", "--", Path("plain.pdf"), "-"}), "locked.pdf",
             {"set #101 = open", "press OK"});
    }
};

TEST_F(Organising, EveryCommandIsSavedUndoneAndRedone) {
    Open(NumberedPdf("A", 4));
    GoThroughAllCommands();
}

TEST_F(Organising, AnEncryptedFileIsOrganisedAndStaysEncrypted) {
    OpenEncrypted();
    // The extract must ask for a password just as its source does: qpdf --requires-password
    // succeeds only for a file that cannot be opened without one.
    Run({"command f-pages-extract", "set Pages (e.g. 1-3,7) = 2-3", "set Open the extracted file = off",
         "press Extract", "expect Written 1 file(s):", "press OK"});
    EXPECT_EQ(PagesOf(Path("locked_extract.pdf")), "A2 A3");
    Judge({"qpdf", "--requires-password", Path("locked_extract.pdf")});
    GoThroughAllCommands();
    Judge({"qpdf", "--requires-password", Saved()});
}

TEST_F(Organising, CommandsAreEnabledByWhatTheyNeed) {
    EXPECT_TRUE(IsEnabled("f-file-batch-print"));
    EXPECT_FALSE(IsEnabled("f-pages-insert-open") || IsEnabled("f-pages-rotate") || IsEnabled("f-ocr-recognize"));
    Open(NumberedPdf("A", 1));
    EXPECT_TRUE(IsEnabled("f-pages-rotate"));
    // Deleting or moving needs a second page, and inserting from an open document needs a second
    // document. The two-page file opened next provides both.
    EXPECT_FALSE(IsEnabled("f-pages-delete") || IsEnabled("f-pages-move") || IsEnabled("f-pages-insert-open") ||
                 IsEnabled("f-pages-insert-web"));
    Open(NumberedPdf("B", 2), "b.pdf");
    EXPECT_TRUE(IsEnabled("f-pages-delete") && IsEnabled("f-pages-insert-open"));
}

TEST_F(Organising, EachOfSeveralRotatedPagesIsDrawnAnew) {
    const std::string content = "0 0 200 100 re f";
    Open(PagesPdf({{content}, {content}}));
    EXPECT_EQ(PixelAt(2, 190, 10), RGB(0, 0, 0));
    Run({"command f-pages-rotate", "set Pages (e.g. 1-3,7) = 1-2", "press Rotate"});
    // The points are given in the page's own coordinates, which do not turn with it: 190,10 lies
    // in the black rectangle of 200 by 100 before and after, and 10,190 lies outside. Both pages
    // are looked at, since drawing only one of them anew would not be enough.
    for (const int32_t page : {1, 2}) {
        EXPECT_EQ(PixelAt(page, 190, 10), RGB(0, 0, 0)) << page;
        EXPECT_EQ(PixelAt(page, 10, 190), RGB(255, 255, 255)) << page;
    }
}

// A rotation has to be a multiple of 90. Page 1 could be turned by itself, but the command changes
// all the chosen pages or none, and then leaves no step to undo.
TEST_F(Organising, NoPageIsRotatedWhenOneHasAnOddRotation) {
    Open(PagesPdf({{}, {"", "/Rotate 45"}}));
    Run({"command f-pages-rotate", "set Pages (e.g. 1-3,7) = 1-2", "press Rotate", "expect could not be rotated",
         "press OK"});
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());
}

TEST_F(Organising, WhatIsRefusedChangesNothing) {
    const std::string own = Open(NumberedPdf("A", 3));
    Write("bad.pdf", "no PDF");
    Write("b.pdf", NumberedPdf("B", 1));
    // What was typed stays: a long list of pages has one wrong character.
    const std::pair<Steps, std::string> cases[] = {
        {{"command f-pages-delete", "set Pages (e.g. 1-3,7) = 1-9", "press Delete"}, "You cannot delete every page."},
        {{"key Ctrl+Shift+R", "set Pages (e.g. 1-3,7) = 3-1", "press Rotate"}, "The page range is not valid: 3-1"},
        {{"key Ctrl+Shift+M", "set Move page = 9", "press Move"}, "Page numbers must be between 1 and 3."},
        {{"command f-pages-insert-file", "file " + Path("b.pdf"), "set Pages of the file (blank = all 1) = 1,x",
          "press Insert"},
         "The page range is not valid: 1,x"},
        {{"command f-watermark-add", "set Pages (blank = all 3) = 1,x", "press Add"},
         "The page range is not valid: 1,x"},
        {{"command f-pages-insert-blank", "set Page size = Custom (below)", "set Custom width (pt) = 2",
          "press Insert"},
         "between 3 and 14400"},
    };
    // The pair is copied, so the closing steps can be added to it although the table is constant.
    // After each of these messages the dialog is still open with its entries, hence the Cancel.
    for (auto [steps, message] : cases) {
        steps.insert(steps.end(), {"expect " + message, "press OK", "press Cancel"});
        Run(steps);
    }
    const std::pair<Steps, std::string> failures[] = {
        {{"command f-pages-insert-file", "file " + Path("bad.pdf")}, "Could not open"},
        {{"command f-pages-insert-into-file", "set Insert into = " + Path("bad.pdf"),
          "set Save result as = " + Path("new.pdf"), "press Insert"},
         "It is not a PDF file"},
        {{"command f-pages-extract", "set Save as = " + Path("no/folder.pdf"), "press Extract"},
         "The folder is not there"},
    };
    // Here no dialog is left to cancel once the message has been answered.
    for (auto [steps, message] : failures) {
        steps.insert(steps.end(), {"expect " + message, "press OK"});
        Run(steps);
    }
    // The open document may be neither the target nor the place for the result. All of this
    // happens in one dialog, which stays open after each refusal.
    Run({"command f-pages-insert-into-file", "set Insert into = " + own, "press Insert", "expect The target is this",
         "press OK", "set Insert into = " + Path("b.pdf"), "set Save result as = " + own, "press Insert",
         "expect Choose a different file", "press OK", "press Cancel"});
    EXPECT_FALSE(base::FileExists(Path("new.pdf")));
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());
    // The files are compared byte for byte with a newly made copy, so even a rewrite with the same
    // pages would be noticed.
    EXPECT_EQ(Read("document.pdf"), NumberedPdf("A", 3));
    EXPECT_EQ(Read("b.pdf"), NumberedPdf("B", 1));
}

TEST_F(Organising, AnExtractReplacesNoFileUnasked) {
    const std::string own = Open(NumberedPdf("A", 3)), extract = "command f-pages-extract";
    Write("old.pdf", "something else");
    // The first extract takes the plain name; the second finds it in use and gets a 2. Each opens
    // in a tab of its own, so the first tab has to be chosen again.
    for (const char* name : {"document_extract.pdf", "document_extract_2.pdf"}) {
        Run({extract, "press Extract"});
        EXPECT_EQ(base::EncodeUtf8(ActivePath()), Path(name));
        ActivateTab(0);
    }
    // Three kinds of target in one dialog: the open document and a file in another tab are
    // refused, while any other existing file may be replaced after a question. The lambda runs
    // between No and Yes, and so proves that No left the old content alone.
    Run({extract, "set Save as = " + own, "press Extract", "expect cannot replace the open document", "press OK",
         "set Save as = " + Path("document_extract.pdf"), "press Extract", "expect open in another tab", "press OK",
         "set Save as = " + Path("old.pdf"), "press Extract", "expect old.pdf already exists.", "press No",
         [&] { EXPECT_EQ(Read("old.pdf"), "something else"); }, "set Pages (e.g. 1-3,7) = 2-3", "press Extract",
         "press Yes"});
    EXPECT_EQ(PagesOf(Path("old.pdf")), "A2 A3");
    EXPECT_EQ(Read("document.pdf"), NumberedPdf("A", 3));
}

TEST_F(Organising, ANewFileThatIsNamedWithoutAFolderLiesBesideTheDocument) {
    Open(NumberedPdf("A", 3));
    Write("b.pdf", NumberedPdf("B", 1));
    // The ending .pdf is added where it is missing. The extract then becomes the active document,
    // so the next command inserts its single page A1, and both.pdf lies in the same folder again.
    Run({"command f-pages-extract", "set Save as = part", "press Extract"});
    EXPECT_EQ(base::EncodeUtf8(ActivePath()), Path("part.pdf"));
    Run({"command f-pages-insert-into-file", "set Insert into = " + Path("b.pdf"), "set Save result as = both.pdf",
         "press Insert"});
    EXPECT_EQ(PagesOf(Path("both.pdf")), "B1 A1");
}

TEST_F(Organising, AFileWithAPasswordIsInsertedAfterAQuestion) {
    Write("plain.pdf", NumberedPdf("L", 2));
    std::filesystem::create_directories(Path("in"));
    Write("in/locked.pdf", Judge({"qpdf", "--encrypt", "open", "owner", "256", "--", Path("plain.pdf"), "-"}));
    Write("in/sound.pdf", NumberedPdf("S", 1));
    // Only its attachments are encrypted.
    std::string readable = NumberedPdf("R", 1);
    // The last "/Root" is the one in the trailer, where /Encrypt belongs. Only /EFF names a
    // filter, so strings and streams stay readable without a password and this file must be
    // inserted like any other.
    readable.insert(readable.rfind("/Root"),
                    "/Encrypt<</Filter/Standard/V 4/R 4/CF<</StdCF<</CFM/AESV2>>>>/EFF/StdCF>>");
    Write("in/readable.pdf", readable);
    Open(NumberedPdf("A", 1));
    // A wrong password brings the question again. The folder command does not ask: it names the
    // locked file in its report and inserts the others, R1 and S1.
    Run({"command f-pages-insert-file", "file " + Path("in/locked.pdf"), "set #101 = wrong", "press OK",
         "set #101 = open", "press OK", "set Pages of the file (blank = all 2) = 2", "press Insert",
         "command f-pages-insert-folder", "file " + Path("in"), "set Location = Last page", "press Insert",
         "expect locked.pdf: It needs a password. From File asks for it.", "press OK"});
    EXPECT_EQ(Pages(), "A1 L2 R1 S1");
    // Of files that were named one by one each is asked for.
    const std::string both = "file \"" + Path("in/locked.pdf") + "\" \"" + Path("in/sound.pdf") + "\"";
    // The undo removes R1 and S1. The first insertion then adds L1 L2 S1; in the second the
    // question is cancelled, which leaves out the locked file only, so one more S1 follows.
    Run({"command f-edit-undo", "command f-pages-insert-file", both, "press Insert", "set #101 = open", "press OK",
         "command f-pages-insert-file", both, "set Location = Last page", "press Insert", "press Cancel",
         "expect locked.pdf: It needs a password.", "press OK"});
    EXPECT_EQ(Pages(), "A1 L2 L1 L2 S1 S1");
}

TEST_F(Organising, PagesBringTheirLinksCommentsAndFields) {
    Write("b.pdf", LinkedPdf("B"));
    Open(LinkedPdf("A"));
    // After the insertion the pages are A1 B1 B2 B3 A2 A3. Deleting page 1 must also remove its
    // note and its field from the saved file, not merely the page from the list.
    Run({"command f-pages-insert-file", "file " + Path("b.pdf"), "set Page = 1", "press Insert",
         "command f-pages-delete", "set Pages (e.g. 1-3,7) = 1", "press Delete", "press Yes"});
    for (const char* part : {"(A1)", "note of A", "value of A"})
        EXPECT_PRED_FORMAT2(IsNotSubstring, part, Unpacked(Saved()));
    Run({"command f-edit-undo", "command f-file-save"});
    EXPECT_EQ(PagesOf(Path("document.pdf")), "A1 B1 B2 B3 A2 A3");
    // Both links lead to the last page of their own document: A3 is page 6 by now and B3 is page
    // 4.
    EXPECT_EQ(LinkTarget(1), 6);
    EXPECT_EQ(LinkTarget(2), 4);
    const std::string file = Unpacked(Path("document.pdf"));
    // Both documents call their field "name", yet both values have to survive, and "(Form2)" must
    // turn up beside the name. The bookmark of A has to follow its page to 6.
    for (const char* part :
         {"note of A", "note of B", "value of A", "value of B", "(name)", "(Form2)", "attached to A", "#page=6"}) {
        EXPECT_PRED_FORMAT2(IsSubstring, part, file);
    }
}

TEST_F(Organising, ADeletedPageThatComesBackIsShown) {
    Open(NumberedPdf("A", 9));
    // Page 5 has a page behind it and page 9 has none, so in the second round the view has to
    // leave the end of the document and come back. The dialog is not told a page and takes the
    // current one.
    for (const int32_t page : {5, 9}) {
        Run({[&] { GoToPage(page); }, "command f-pages-delete", "press Delete", "press Yes", "command f-edit-undo"});
        EXPECT_EQ(CurrentPage(), page);
    }
}

TEST_F(Organising, BookmarksOfDeletedPagesLeaveTheList) {
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]>>";
    // The bookmarks are nested, one in the other, and lead to pages 1, 2 and 3.
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/Outlines 6 0 R>>", "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>",
                   page, page, page, "<</First 7 0 R/Last 7 0 R/Count 3>>",
                   "<</Title(one)/Parent 6 0 R/First 8 0 R/Last 8 0 R/Count 2/Dest[3 0 R/Fit]>>",
                   "<</Title(two)/Parent 7 0 R/First 9 0 R/Last 9 0 R/Count 1/Dest[4 0 R/Fit]>>",
                   "<</Title(three)/Parent 8 0 R/Dest[5 0 R/Fit]>>"}));
    const auto titles = [] {
        std::string list;
        // The number behind "<" is the row of the parent, counted from 1, and 0 stands for none.
        for (const OutlineRow& row : ReadOutline(ActiveDocument()))
            list += row.title + "<" + std::to_string(row.parent) + " ";
        return list;
    };
    Run({"command f-pages-delete", "set Pages (e.g. 1-3,7) = 2", "press Delete", "press Yes"});
    // The bookmark of the deleted page goes, but not what hangs below it: "three" moves up to
    // "one". Undo has to bring back the nesting as well as the row.
    EXPECT_EQ(titles(), "one<0 three<1 ");
    Run({"command f-pages-insert-into-file", "expect without 2 bookmarks", "press Cancel", "command f-edit-undo"});
    EXPECT_EQ(titles(), "one<0 two<1 three<2 ");
}

TEST_F(Organising, FoldersAndTabsComeInTheOrderOfTheirList) {
    // A folder whose name ends in .pdf must not be taken for a file.
    std::filesystem::create_directories(Path("in/folder.pdf"));
    Write("in/Scan 10.pdf", NumberedPdf("B", 2));
    Write("in/scan 9.PDF", NumberedPdf("A", 1));
    Write("in/broken.pdf", "no PDF");
    Write("in/gamma.pdf", NumberedPdf("G", 1));
    Write("x.pdf", NumberedPdf("X", 1));
    Write("y.pdf", NumberedPdf("Y", 1));
    for (const char* name : {"in/Scan 11.JPG", "in/Scan 12.tif", "in/notes.txt"}) Write(name, "-");
    Open(NumberedPdf("T", 1), "tab.pdf");
    Open(NumberedPdf("D", 1));
    // The list starts as broken, gamma, scan 9, Scan 10: numbers count by value, and capitals make
    // no difference. Without gamma, and with x, y and x again put behind scan 9, the pages are A1
    // X1 Y1 X1 B1 B2. A file that was added twice is inserted twice, and the broken one is only
    // reported.
    Run({"command f-pages-insert-folder", "file " + Path("in"), "expect Pictures in the folder: 2.",
         "set Files (in order) = " + Path("in/gamma.pdf"), "press Remove",
         "set Files (in order) = " + Path("in/scan 9.PDF"), "press Add...",
         "file \"" + Path("x.pdf") + "\" \"" + Path("y.pdf") + "\"", "press Add...", "file " + Path("x.pdf"),
         "set Location = First page", "press Insert", "expect broken.pdf: It is not a PDF file", "press OK",
         "command f-pages-insert-open", "set Location = Last page", "press Insert"});
    EXPECT_EQ(Pages(), "A1 X1 Y1 X1 B1 B2 D1 T1");  // what was added stands behind the chosen file
    // The view goes to the first page that the last command inserted, here T1 at the end.
    EXPECT_EQ(CurrentPage(), 8);
    Run({"command f-edit-undo", "command f-edit-undo"});
    EXPECT_EQ(Pages(), "D1");
    Run({"command f-pages-insert-file", "file \"" + Path("in/gamma.pdf") + "\" \"" + Path("in/scan 9.PDF") + "\"",
         "press Insert"});
    EXPECT_EQ(Pages(), "D1 G1 A1");
    // A file that cannot be read does not hold up the other one.
    Run({"command f-edit-undo", "command f-pages-insert-file",
         "file \"" + Path("in/broken.pdf") + "\" \"" + Path("in/scan 9.PDF") + "\"", "press Insert",
         "expect broken.pdf: It is not a PDF file", "press OK"});
    EXPECT_EQ(Pages(), "D1 A1");
}

TEST_F(Organising, FilesThatComeOneByOneStandBehindOneAnother) {
    for (const std::string letter : {"B", "C"}) Write(letter + ".pdf", NumberedPdf(letter, letter == "B" ? 3 : 2));
    Open(NumberedPdf("A", 2));
    for (const char* name : {"B.pdf", "C.pdf"}) {
        Run({"command f-pages-insert-file", "file " + Path(name), "press Insert"});
    }
    EXPECT_EQ(Pages(), "A1 B1 B2 B3 C1 C2 A2");
    // The view shows C1, the first page of the last insertion, though C itself went behind B3, the
    // last page of the one before. The next command takes page 5 as its page, so the blank one
    // lands before C1.
    EXPECT_EQ(CurrentPage(), 5);
    Run({"command f-pages-insert-blank", "set Location = Before page", "press Insert"});
    EXPECT_EQ(Pages(), "A1 B1 B2 B3  C1 C2 A2");

    // Also when a new password has the saved file opened anew.
    Run({"command f-pages-insert-file", "file " + Path("B.pdf"), "press Insert"});
    // The serial number proves that saving with the password really opened the document anew;
    // without that the check below would say nothing about the place surviving it.
    const uint64_t document = DocumentSerial();
    Run({"command f-protect-password", "set #204 = on", "set #205 = pw", "set #206 = pw", "press Apply on Save",
         "press OK", "key Ctrl+S"});
    EXPECT_NE(DocumentSerial(), document);
    Run({"command f-pages-insert-file", "file " + Path("C.pdf"), "press Insert"});
    // The blank page shows as two spaces in a row. The last two pages went behind the B3 inserted
    // just before the save, not behind the page that is in view.
    EXPECT_EQ(Pages(), "A1 B1 B2 B3  B1 B2 B3 C1 C2 C1 C2 A2");
}

// One page of a file made by Tiff, in pixels. isPreview marks it as a reduced copy, which is not
// to be counted as a page.
struct ScannedPage {
    uint32_t width, height, dpi;  // 0 dpi when the file does not say
    bool isPreview = false;
};

std::string Tiff(const std::vector<ScannedPage>& pages) {
    // The length is given because the header ends in a zero byte, where a plain string would stop.
    std::string file("II*\0", 4);
    // Writes the lowest byte first, as the "II" at the start of the file announces.
    const auto add = [&](uint32_t value, int bytes) {
        for (; bytes > 0; --bytes, value >>= 8) file += static_cast<char>(value);
    };
    const auto here = [&] { return static_cast<uint32_t>(file.size()); };
    for (const ScannedPage& page : pages) {
        // Each page first fills the four bytes in which the header or the directory before it
        // points on. Then come the pixels, eight bytes of resolution and the directory. For a
        // first page of 200 by 400 the pixels start at 8, the resolution at 80008 and the
        // directory at 80016.
        const uint32_t size = page.width * page.height, pixels = here() + 4, resolution = pixels + size;
        add(resolution + 8, 4);
        file.append(size, '\x80');
        add(page.dpi, 4);
        add(1, 4);
        // Tag, type and value, in the ascending order that the format demands. The two entries of
        // type 5 are fractions, which do not fit into the four bytes of a value, so they hold the
        // place where the resolution was written.
        const std::vector<std::array<uint32_t, 3>> entries = {{254, 4, page.isPreview},
                                                              {256, 4, page.width},
                                                              {257, 4, page.height},
                                                              {258, 4, 8},
                                                              {259, 4, 1},
                                                              {262, 4, 1},
                                                              {273, 4, pixels},
                                                              {279, 4, size},
                                                              {282, 5, resolution},
                                                              {283, 5, resolution}};
        add(static_cast<uint32_t>(entries.size()), 2);
        for (const auto& [tag, type, value] : entries) {
            add(tag, 2);
            add(type, 2);
            add(1, 4);
            add(value, 4);
        }
    }
    // A zero in place of the next directory ends the chain of pages.
    add(0, 4);
    return file;
}

// Scanners write several pages into one file, and a small copy of a page beside it.
TEST_F(Organising, APictureFileIsInsertedAsItsPages) {
    // Pixels divided by dots an inch, times 72, give the size: 200 by 400 at 200 becomes 72x144.
    // The second picture is a preview, so the dialog counts three pages and not four.
    Write("scan.tif", Tiff({{200, 400, 200}, {20, 40, 200, true}, {400, 200, 200}, {100, 100, 100}}));
    Write("photo.tif", Tiff({{2000, 1000, 72}}));
    // One page needs more than 80,000 bytes, so the cut falls into the pixels of the second. The
    // file is refused as a whole, although its first page is complete.
    Write("torn.tif", Tiff({{200, 400, 200}, {200, 400, 200}}).substr(0, 100'000));
    Open(NumberedPdf("A", 1));
    Run({"command f-pages-insert-file", "file " + Path("scan.tif"), "set Pages of the file (blank = all 3) = 1-2",
         "press Insert"});
    EXPECT_EQ(Pages(), "A1 [72x144] [144x72]");
    Run({"command f-edit-undo", "command f-pages-insert-file",
         "file \"" + Path("photo.tif") + "\" \"" + Path("torn.tif") + "\" \"" + Path("scan.tif") + "\"", "press Insert",
         "expect torn.tif: It is neither", "press OK"});
    // At 72 dots an inch the photograph would be 2000 points wide. It is scaled down to 841.89,
    // the long side of A4, and keeps its proportions with a height of 420.945.
    EXPECT_EQ(Pages(), "A1 [841.89x420.945] [72x144] [144x72] [72x72]");
}

TEST_F(Organising, AClipboardPageKeepsItsResolution) {
    Open(NumberedPdf("A", 1));
    const BITMAPINFOHEADER header{.biWidth = 300, .biHeight = 150, .biBitCount = 24};
    // A row of 300 pixels takes 900 bytes, a multiple of four, so no padding is needed. The zeroed
    // memory makes the picture black, which the pixel test below relies on. Once SetClipboardData
    // has succeeded, the memory belongs to the system and must not be freed here.
    const HGLOBAL memory = GlobalAlloc(GMEM_MOVEABLE | GMEM_ZEROINIT, sizeof header + 3 * 300 * 150);
    std::memcpy(GlobalLock(memory), &header, sizeof header);
    GlobalUnlock(memory);
    ASSERT_TRUE(OpenClipboard(Window()) && EmptyClipboard() && SetClipboardData(CF_DIB, memory) && CloseClipboard());
    Run({"command f-pages-insert-clipboard", "set Image resolution = 150 dpi", "press Insert", "command f-edit-undo",
         "command f-edit-redo"});
    // The picture itself gives no resolution, so the chosen 150 dpi decides: 300 by 150 pixels are
    // 2 by 1 inches, or 144 by 72 points.
    EXPECT_EQ(Pages(), "A1 [144x72]");
    EXPECT_EQ(PixelAt(2, 70, 30), RGB(0, 0, 0));
}

TEST_F(Organising, ExtractedFilesHoldOnlyTheirPages) {
    Open(LinkedPdf("A"));
    Run({"command f-pages-move", "press Move", "command f-pages-extract", "set Pages (e.g. 1-3,7) = 1,2",
         "set One file per page = on", "press Extract"});
    EXPECT_EQ(base::EncodeUtf8(ActivePath()), Path("document_extract_p1.pdf"));
    EXPECT_EQ(PagesOf(Path("document_extract_p2.pdf")), "A1");
    // The names go by the pages of A and not by the numbers of the files: the move has put A1 in
    // second place, so it lies in the file that ends in p2.
    const std::string first = Unpacked(Path("document_extract_p2.pdf")),
                      second = Unpacked(Path("document_extract_p1.pdf"));
    for (const char* part : {"(A1)", "note of A", "value of A"}) EXPECT_PRED_FORMAT2(IsSubstring, part, first);
    // The bookmark leads to the third page, which was not extracted, so it must not come along
    // either.
    for (const char* part : {"(A2)", "(A3)", "End of A"}) EXPECT_PRED_FORMAT2(IsNotSubstring, part, first);
    for (const char* part : {"(A1)", "of A", "attached"}) EXPECT_PRED_FORMAT2(IsNotSubstring, part, second);
}

TEST_F(Organising, ItIsSaidWhatDoesNotComeWithThePages) {
    Write("b.pdf", LinkedPdf("B"));
    Write("c.pdf", NumberedPdf("C", 1));
    Open(LinkedPdf("A"));
    const std::string both = "file \"" + Path("b.pdf") + "\" \"" + Path("c.pdf") + "\"",
                      what = "1 bookmark and 1 attached file";
    // Only the second command really inserts. It makes the document A1 B1 B2 B3 C1 A2 A3, so the 7
    // in the last steps is A3, the page that the bookmark of A leads to.
    Run({"command f-pages-insert-file",
         "file " + Path("b.pdf"),
         "expect " + what,
         "press Cancel",
         "command f-pages-insert-file",
         both,
         "press Insert",
         "expect b.pdf: 1 attached file",
         "press OK",
         "command f-pages-extract",
         "expect without 1 attached file",
         "press Cancel",
         "command f-pages-insert-into-file",
         "expect " + what,
         "press Cancel",
         "command f-pages-delete",
         "set Pages (e.g. 1-3,7) = 7",
         "press Delete",
         "expect The bookmark that leads there",
         "press No"});
    Judge({"pdftoppm", "-jpeg", "-singlefile", Path("c.pdf"), Path("scan")});
    // Half of the file is enough to recognise a JPEG and its size, but not for all of the picture.
    Write("scan.jpg", Read("scan.jpg").substr(0, Read("scan.jpg").size() / 2));
    Run({"command f-pages-insert-file", "file " + Path("scan.jpg"), "expect The picture is cut off", "press Cancel"});
}

TEST_F(Organising, ItIsSaidWhatIsMissingOfDamagedFiles) {
    // The cut falls into the contents of page 3, so the table of objects at the end of the file is
    // missing as well.
    const std::string whole = NumberedPdf("B", 3), damaged = whole.substr(0, whole.find("(B3)"));
    Write("b.pdf", damaged);
    Write("c.pdf", NumberedPdf("C", 1));
    Open(NumberedPdf("A", 1));
    const std::string b = Path("b.pdf"), what = "a part of the file is missing";
    // The damage has to be told on three ways: in the dialog for one file, in the report for
    // several, and when the file is the target. In the last case nothing may be written into it.
    Run({"command f-pages-insert-file", "file " + b, "expect " + what, "press Cancel", "command f-pages-insert-file",
         "file \"" + b + "\" \"" + Path("c.pdf") + "\"", "press Insert", "expect b.pdf: It is damaged",
         "expect " + what, "press OK", "command f-pages-insert-into-file", "set Insert into = " + b, "press Insert",
         "expect " + what, "press OK"});
    EXPECT_EQ(Read("b.pdf"), damaged);
}

TEST_F(Organising, FilesGoInAsPeopleCountUnlessTheyWereClickedOneByOne) {
    std::vector<std::string> names;
    for (const char* number : {"1", "2", "10"}) {
        names.push_back("\"" + Path("scan" + std::string(number) + ".pdf") + "\" ");
        Write("scan" + std::string(number) + ".pdf", NumberedPdf("S" + std::string(number) + "-", 1));
    }
    Open(NumberedPdf("A", 1));
    const auto inserted = [](const std::string& files) {
        Run({"command f-pages-insert-file", "file " + files, "press Insert"});
    };
    // The order 1, 10, 2 is just what sorting by letters gives, so it says nothing about a wish
    // and is replaced by counting order. The order 10, 1, 2 below cannot come from such sorting
    // and is kept.
    inserted(names[0] + names[2] + names[1]);  // as a dialog sorts them that goes by letters
    EXPECT_EQ(Pages(), "A1 S1-1 S2-1 S10-1");
    Undo();
    inserted(names[2] + names[0] + names[1]);
    EXPECT_EQ(Pages(), "A1 S10-1 S1-1 S2-1");
}

// Scripts may use a field that is on no page. It goes with the pages of its file.
TEST_F(Organising, AnInsertionThatIsTakenBackLeavesNoField) {
    Write("form.pdf",
          SmallPdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
                    "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[4 0 R]>>",
                    "<</Subtype/Widget/FT/Tx/T(shown)/Rect[100 10 200 30]>>", "<</FT/Tx/T(hidden)/V(1)>>"}));
    Open(NumberedPdf("A", 1));
    Run({"command f-pages-insert-file", "file " + Path("form.pdf"), "press Insert"});
    // One field has its box on the page, the other is named only in the form. Both must come with
    // the page, go with the undo, and stay out of the file that is saved afterwards.
    EXPECT_EQ(tavro::pdfGetFieldNumbers(ActiveDocument()).size(), 2u);
    Undo();
    EXPECT_EQ(tavro::pdfGetFieldNumbers(ActiveDocument()).size(), 0u);
    EXPECT_PRED_FORMAT2(IsNotSubstring, "(hidden)", Unpacked(Saved()));
    Run({"command f-edit-redo"});
    EXPECT_PRED_FORMAT2(IsSubstring, "(hidden)", Unpacked(Saved()));
}

TEST_F(Organising, AMarkStaysWithItsPage) {
    const std::string path = Open(NumberedPdf("A", 3));
    // Whether a page is marked shows only in the state of the command for the current page, so
    // each page is visited in turn and the view is then put back.
    const auto marked = [] {
        std::string pages;
        const int32_t current = CurrentPage();
        for (int32_t page = 1; page <= PageCount(); ++page) {
            GoToPage(page);
            if (features::FindCommand(cmd::kReadingBookmark)->checked()) pages += std::to_string(page);
        }
        GoToPage(current);
        return pages;
    };
    const std::string blankInFront = "set Location = First page";
    Run({"command last-page", "command f-reading-bookmark", "command f-pages-insert-blank", blankInFront,
         "press Insert", "command f-reading-bookmark"});
    // The mark of page 3 has moved to 4 with its page. The new first page is in view after the
    // insertion, so the second command marked page 1.
    EXPECT_EQ(marked(), "14");
    Run({"command f-edit-undo"});
    EXPECT_EQ(marked(), "3");
    // The redo brings back the blank page with its mark, and the deletion takes away the page that
    // carried the other, so only 1 is left.
    Run({"command f-edit-redo", "command f-pages-delete", "set Pages (e.g. 1-3,7) = 4", "press Delete", "press Yes"});
    EXPECT_EQ(marked(), "1");
    Run({"command f-edit-undo"});
    const std::u16string file = base::DecodeUtf8(path);
    EXPECT_EQ(ReadReadingBookmarks(file), std::vector<int32_t>{3});  // as the pages lie there
    Run({"command f-file-save"});
    // Before the save the stored list had to fit the three pages on the disk; now it fits the four
    // that were written.
    EXPECT_EQ(ReadReadingBookmarks(file), (std::vector<int32_t>{1, 4}));
    EXPECT_EQ(marked(), "14");

    Open(NumberedPdf("B", 2), "b.pdf");
    // The file is closed first, so that it is a target on the disk and not an open tab. Two pages
    // go in from place 2 on, which moves the mark of page 4 to 6 and leaves that of page 1.
    CloseTab(0);
    Run({"command f-pages-insert-into-file", "set Insert into = " + path, "set At page of that file (0 = end) = 2",
         "press Insert"});
    EXPECT_EQ(marked(), "16");
}

// One layer is off in the file, and the other follows the viewer's wish to see it.
TEST_F(Organising, ExtractedPagesHaveTheirLayersAsTheyAreShown) {
    Open(
        SmallPdf({"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R 6 0 R]/D<</OFF[5 0 R]/Order[5 0 R 6 0 R]"
                  "/AS[<</Event/View/Category[/View]/OCGs[6 0 R]>>]>>>>>>",
                  "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R"
                  "/Resources<</Font<</F 7 0 R>>/Properties<</A 5 0 R/B 6 0 R>>>>>>",
                  PdfStreamText("/OC /A BDC " + Line(72, 700, "A") + "EMC /OC /B BDC " + Line(72, 600, "B") + "EMC"),
                  "<</Type/OCG/Name(A)>>", "<</Type/OCG/Name(B)/Usage<</View<</ViewState/ON>>>>>>",
                  "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"}));
    // Opens the extract by itself and lists the layers that are visible in a fresh document,
    // without the state that the application has in memory.
    const auto shown = [this](const std::string& name) {
        Run({"command f-pages-extract", "set Save as = " + Path(name), "set Open the extracted file = off",
             "press Extract", "press OK"});
        const OpenedPdf file(base::DecodeUtf8(Path(name)));
        std::string layers;
        for (const tavro::TLayerListing& layer : tavro::pdfListLayers(file.document)) {
            if (layer.visible) layers += base::EncodeUtf8(layer.name);
        }
        return layers;
    };
    EXPECT_EQ(shown("before.pdf"), "B");
    // Turns on the layer that the file has off, and the other way round, so the second extract
    // must differ from the first in both layers.
    EXPECT_TRUE(tavro::pdfShowLayer(ActiveDocument(), 1, 1) && tavro::pdfShowLayer(ActiveDocument(), 2, 0));
    EXPECT_EQ(shown("after.pdf"), "A");
    EXPECT_EQ(PagesOf(Path("after.pdf")), "A");
    EXPECT_EQ(Pages(), "B");  // a save keeps the document's own
}

// Each sheet of a plan has a layer of its own; its name there is that of a way to a page elsewhere.
TEST_F(Organising, LayersOfSheetsThatAreNotHereAreNeitherListedNorSaved) {
    // Both sheets use the same contents and the same name P, but P is layer 5 on one and layer 6
    // on the other. Which layer is in use can only be told from the resources of each page.
    const auto sheet = [](const std::string& layer, const std::string& content) {
        return "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents " + content +
               " 0 R/Resources<</Properties<</P " + layer + " 0 R>>>>>>";
    };
    const std::string plan = SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R 6 0 R]/D<</Order[[(One)5 0 R][(Two)6 0 R]]>>>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>>", sheet("5", "7"), sheet("6", "7"),
         "<</Type/OCG/Name(Walls of 1)>>", "<</Type/OCG/Name(Walls of 2)>>",
         PdfStreamText("/OC /P BDC 9 9 99 99 re f EMC")});
    Write("plan.pdf", plan);
    const auto listed = [] {
        std::string rows;
        for (const tavro::TLayerRow& row : tavro::pdfListLayerRows(ActiveDocument()))
            rows += base::EncodeUtf8(row.text) + "; ";
        return rows;
    };
    // The rows include the headings One and Two, so a heading must disappear together with the
    // only layer below it.
    const std::string all = "One; Walls of 1; Two; Walls of 2; ", second = "Two; Walls of 2; ";
    Open(NumberedPdf("A", 1));
    Run({"command f-pages-insert-file", "file " + Path("plan.pdf"), "set Pages of the file = 2", "press Insert"});
    EXPECT_EQ(listed(), second);
    EXPECT_PRED_FORMAT2(IsNotSubstring, "Walls of 1", Unpacked(Saved()));
    EXPECT_PRED_FORMAT2(IsSubstring, "Walls of 2", Unpacked(Saved()));
    Undo();
    EXPECT_EQ(listed(), "");

    // The same must hold when the sheet was there and is deleted, and the undo has to restore its
    // rows in their old place.
    Open(plan, "own.pdf");
    EXPECT_EQ(listed(), all);
    Run({"command f-pages-delete", "set Pages (e.g. 1-3,7) = 1", "press Delete", "press Yes"});
    EXPECT_EQ(listed(), second);
    Undo();
    EXPECT_EQ(listed(), all);
}

TEST_F(Organising, CommentsThatAreHiddenGoIntoAnotherFileOnlyAfterAQuestion) {
    Write("target.pdf", NumberedPdf("T", 1));
    Open(LinkedPdf("A"));
    // After No the dialog is still open and has to be cancelled, and the target keeps its single
    // page.
    const Steps insert = {"command f-pages-insert-into-file",
                          "set Insert into = " + Path("target.pdf"),
                          "press Insert",
                          "expect The comments that you have hidden here go along",
                          "press No",
                          "press Cancel"};
    Run({"command f-comments-hide-all"});
    Run(insert);
    EXPECT_EQ(PagesOf(Path("target.pdf")), "T1");
}

TEST_F(Organising, AFileThatGetsPagesKeepsAllThatItHad) {
    Write("target.pdf", LinkedPdf("T"));
    Open(NumberedPdf("A", 5));
    Run({"command f-pages-insert-into-file", "set Insert into = " + Path("target.pdf"),
         "set Pages of this document (blank = all) = 2,3,5", "set At page of that file (0 = end) = 2", "press Insert"});
    // Place 2 means that the first inserted page becomes page 2. The result is then the active
    // document, in which the link from T1 must follow T3 from page 3 to page 6.
    EXPECT_EQ(PagesOf(Path("target.pdf")), "T1 A2 A3 A5 T2 T3");
    EXPECT_EQ(LinkTarget(1), 6);
    for (const char* part : {"End of T", "value of T", "attached to T"}) {
        EXPECT_PRED_FORMAT2(IsSubstring, part, Unpacked(Path("target.pdf")));
    }
}

TEST_F(Organising, TheFileOfLastTimeGetsPagesOnlyAfterAQuestion) {
    Write("target.pdf", NumberedPdf("T", 1));
    Write("other.pdf", NumberedPdf("U", 1));
    Open(NumberedPdf("A", 1));
    // The result must not open in a tab, or the next command would start from the target instead
    // of from A.
    const std::string command = "command f-pages-insert-into-file", stay = "set Open the result in a new tab = off";
    // The second time the target is only remembered and not chosen, so a question comes first, and
    // Enter on it means no: target.pdf still has one A1. Choosing other.pdf by hand needs no
    // question. The last round is again a remembered file, and Yes adds a second A1.
    Run({command,
         "set Insert into = " + Path("target.pdf"),
         stay,
         "press Insert",
         "press OK",
         command,
         stay,
         "key Enter",
         "expect written into target.pdf",
         "key Enter",
         [&] { EXPECT_EQ(PagesOf(Path("target.pdf")), "T1 A1"); },
         "set Insert into = " + Path("other.pdf"),
         "press Insert",
         "expect Written",
         "press OK",
         command,
         stay,
         "press Insert",
         "press Yes",
         "press OK"});
    EXPECT_EQ(PagesOf(Path("other.pdf")), "U1 A1 A1");
}

TEST_F(Organising, ASignedFileGetsPagesOnlyAfterAQuestion) {
    const TestCertificates ids;
    Open(NumberedPdf("T", 1), "target.pdf");
    Run({"command f-sign-document", "set #219 = " + ids.Make({.name = "ann"}),
         std::string("set #221 = ") + TestCertificates::kPassword, "press Sign on Save", "press OK", "key Ctrl+S",
         "command close"});
    // Read after signing, saving and closing, so that the signed bytes are what the refused
    // insertion is compared with.
    const std::string target = Read("target.pdf");
    Open(NumberedPdf("A", 1));
    const driver::Step insert[] = {"command f-pages-insert-into-file", "set Insert into = " + Path("target.pdf"),
                                   "press Insert"};
    // Enter picks the answer that leaves the file alone, and not a byte of it may change.
    Run({insert[0], insert[1], insert[2], "expect digital signature", "key Enter"});
    EXPECT_EQ(Read("target.pdf"), target);

    std::string altered = target;
    // Changing one letter keeps the length, so the places of all objects in the file still hold,
    // but the signed bytes are no longer the ones that were signed.
    altered[altered.find("/MediaBox") + 1] = 'm';
    Write("target.pdf", altered);
    Run({insert[0], insert[1], "set Open the result in a new tab = off", insert[2], "press Yes", "expect Written",
         "press OK"});
    EXPECT_EQ(PagesOf(Path("target.pdf")), "T1 A1") << "there is nothing left to lose";
}

TEST_F(Organising, BatchPrintMakesAFileOfEachDocument) {
    Write("bad.pdf", "no PDF");
    std::filesystem::create_directory(Path("out"));
    Write("out/b.pdf", "of somebody else");
    Open(NumberedPdf("B", 1), "b.pdf");
    Open(NumberedPdf("A", 2), "a.pdf");
    // The third path leads to b.pdf by a detour. Two pages of a.pdf and one of b.pdf make the
    // three in the report, so no document is printed twice, and the unreadable file is only named.
    Run({"command f-file-batch-print", "press Add...",
         "file \"" + Path("a.pdf") + "\" \"" + Path("bad.pdf") + "\" \"" + Path("out/../b.pdf") + "\"",
         "press Print...", "press Options >>", "set Reverse = on", "file " + Path("out/paper.pdf"),
         "expect Printed 3 pages from 2 files.", "expect bad.pdf: It is not a PDF file", "press OK"});
    // Reverse puts A2 first; the form feed closes each page.
    EXPECT_EQ(TextOfPdf(Path("out/a.pdf")), "A2\n\n\fA1\n\n\f");
    // The name chosen for the print gives only the folder: each document gets a file under its own
    // name. Since out/b.pdf exists already, a 2 is added and the old file stays as it was.
    EXPECT_EQ(Judge({"qpdf", "--show-npages", Path("out/b-2.pdf")}), "1\n");
    EXPECT_EQ(Read("out/b.pdf"), "of somebody else");
    EXPECT_FALSE(std::filesystem::exists(Path("out/paper.pdf")) || std::filesystem::exists(Path("out/a-2.pdf")));
}

}  // namespace
}  // namespace rireriredor
