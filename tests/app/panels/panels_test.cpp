/*
 * Runs the side panels inside the whole reader: layers, attachments, security, signatures,
 * articles and bookmarks. Small PDFs are written out as objects, a panel is opened by its command,
 * and Rows reads back what its list really holds, while Choose and Button act on it. Effects
 * outside the panel are checked where they show, as colours on the page, files on disk or the
 * arguments of a recorded program. The panel window is looked up anew by each helper, so commands
 * have to open the right panel first. The last test calls the clean-up of attachment names
 * directly.
 */
#include <fcntl.h>
#include <sys/stat.h>

#include <regex>

#include "app/chrome/sidebar.h"
#include "app/shell/attachments.h"
#include "app/shell/documents/tabs/document_properties.h"
#include "app/shell/package.h"
#include "app/shell/services/panels.h"
#include "engine/api/listings.h"
#include "platform/base/numbers.h"
#include "platform/ui/controls.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/window.h"
#include "reader/reader_test.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

constexpr COLORREF kWhite = RGB(255, 255, 255), kRed = RGB(255, 0, 0), kBlue = RGB(0, 0, 255);

// Two layers of which the second is off, an article over both pages, and three attachments.
std::string RichPdf() {
    // The stream number serves as key in the name tree too, so the files have to be listed by
    // rising number for the keys to be sorted.
    const auto file = [](const std::string& name, int stream) {
        return "(" + std::to_string(stream) + ")<</UF" + name + "/EF<</F " + std::to_string(stream) + " 0 R>>>>";
    };
    // References count on the place in this list: the catalog is object 1, the pages are 3 and 4,
    // the attached streams 11 and 12. An object put in between shifts all that follow. The second
    // file name has the direction mark U+202E after its "a", and its stream states a size of -5
    // while it holds 4 bytes.
    return SmallPdf({
        "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R 7 0 R]/D<</OFF[7 0 R]>>>>/Threads[8 0 R]"
        "/Names<</EmbeddedFiles<</Names[" +
            file("(../../notes.TXT)", 11) + file("<FEFF0061202E006600640070002E00730068>", 12) + "]>>>>>>",
        "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 612 792]>>",
        "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources<</Properties<</A 6 0 R/B 7 0 R>>>>>>",
        "<</Type/Page/Parent 2 0 R>>",
        PdfStreamText("/OC/A BDC 1 0 0 rg 100 700 50 50 re f EMC /OC/B BDC 0 0 1 rg 200 700 50 50 re f EMC"),
        "<</Type/OCG/Name(Walls)>>",
        "<</Type/OCG/Name<FEFF03A9>>>",
        "<</I<</Title<FEFF00C40041>>>/F 9 0 R>>",
        "<</P 4 0 R/R[300 700 100 500]/N 10 0 R>>",
        "<</P 3 0 R/R[0 0 100 700]/N 9 0 R>>",
        PdfStreamText(std::string(1536, 'n')),
        PdfStreamText("echo", "/Params<</Size -5>>"),
    });
}

class Panels : public ReaderTest {
  protected:
    // Control 1 of whichever panel is active, so the result changes when a command switches
    // panels.
    static HWND List() { return GetDlgItem(AppSidebar().ActivePanelWindow(), 1); }

    // Cells are parted by "|", rows end with ";".
    static std::string Rows(int columns = 2) {
        // With two columns a row reads "A|Valid;". A cell is cut at 199 characters, since the
        // buffer holds the closing zero as well.
        std::u16string rows;
        for (WPARAM row = 0; row < static_cast<WPARAM>(SendMessageW(List(), LVM_GETITEMCOUNT, 0, 0)); ++row) {
            for (int column = 0; column < columns; ++column) {
                char16_t cell[200] = {};
                LVITEMW item{.iSubItem = column, .pszText = cell, .cchTextMax = 200};
                SendMessageW(List(), LVM_GETITEMTEXTW, row, reinterpret_cast<LPARAM>(&item));
                rows += cell + std::u16string(column + 1 < columns ? u"|" : u";");
            }
        }
        return base::EncodeUtf8(rows);
    }

    static void Choose(WPARAM row) {
        // The mask limits the change to selection and focus, so the check mark of the row stays as
        // it is.
        const LVITEMW item{.state = LVIS_SELECTED | LVIS_FOCUSED, .stateMask = LVIS_SELECTED | LVIS_FOCUSED};
        SendMessageW(List(), LVM_SETITEMSTATE, row, reinterpret_cast<LPARAM>(&item));
        // Selecting does not move the keyboard focus, and the key that follows in a script has to
        // reach the list.
        SetFocus(List());
    }

    // Gives back a step rather than clicking at once, so that the panel is looked up when its turn
    // comes, after earlier steps of the same script have opened it or changed its rows.
    static driver::Step Button(int id) {
        return [id] { SendMessageW(GetDlgItem(AppSidebar().ActivePanelWindow(), id), BM_CLICK, 0, 0); };
    }
};

TEST_F(Panels, LayersBeginAsTheFileHasThemAndSwitchWithoutChangingIt) {
    Open(RichPdf());
    Run({"command 138"});
    EXPECT_EQ(Rows(1), "Walls;\u03A9;");
    // The middle of the red square, which reaches from 100 to 150 and from 700 to 750. The blue
    // one lies 100 points to its right.
    EXPECT_EQ(PixelAt(1, 125, 725), kRed);
    EXPECT_EQ(PixelAt(1, 225, 725), kWhite);
    Run({[] { Choose(0); }, "key Space", [] { Choose(1); }, "key Space"});
    EXPECT_EQ(PixelAt(1, 125, 725), kWhite);
    EXPECT_EQ(PixelAt(1, 225, 725), kBlue);
    // Switching layers belongs to the view, so there is nothing to save.
    EXPECT_FALSE(IsDocumentDirty());

    Open(ThreePages(), "plain.pdf");
    // The panel stays open across documents and has to say something for one without layers. The
    // same command below then closes it.
    EXPECT_EQ(Rows(1), "This document has no layers.;");
    EXPECT_FALSE(IsEnabled("f-panel-articles"));
    Run({"command 138"});
    EXPECT_FALSE(AppSidebar().IsVisible());
}

// Two variants that exclude each other below a heading, and a locked layer.
std::string VariantsPdf() {
    // The panel follows /Order, so its rows are Frame, the heading Variants, One and Two. The
    // group in /RBGroups ties One and Two together: when one goes on, the other goes off.
    return SmallPdf({
        "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R 6 0 R 7 0 R]/D<</OFF[6 0 R]/Locked[7 0 R]"
        "/RBGroups[[5 0 R 6 0 R]]/Order[7 0 R[(Variants)5 0 R 6 0 R]]>>>>>>",
        "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 612 792]>>",
        "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Properties<</A 5 0 R/B 6 0 R/C 7 0 R>>>>>>",
        PdfStreamText("/OC/A BDC 1 0 0 rg 100 700 50 50 re f EMC /OC/B BDC 0 0 1 rg 200 700 50 50 re f EMC"),
        "<</Type/OCG/Name(One)>>",
        "<</Type/OCG/Name(Two)>>",
        "<</Type/OCG/Name(Frame)>>",
    });
}

TEST_F(Panels, LayersExcludeEachOtherAndASavedFileKeepsItsOwnStates) {
    Open(VariantsPdf());
    Run({"command 138"});
    EXPECT_EQ(Rows(1), "Frame (locked);Variants;      One;      Two;");
    Run({[] { Choose(3); }, "key Space"});
    EXPECT_EQ(PixelAt(1, 125, 725), kWhite);
    EXPECT_EQ(PixelAt(1, 225, 725), kBlue);
    // Layers are listed here in the order of /OCGs, where Frame is the third, although it is row 0
    // of the panel.
    const auto isFrameOn = [] { return tavro::pdfListLayers(ActiveDocument())[2].visible; };
    Run({[] { Choose(0); }, "key Space"});
    EXPECT_TRUE(isFrameOn());

    Run({"command f-tool-rectangle", "page 1 drag 300 300 400 400", "key Ctrl+S"});
    EXPECT_EQ(PixelAt(1, 225, 725), kBlue) << "the reader goes on with what was chosen";
    // qpdf writes the file out without object streams, so that /OFF can be found as plain text.
    const std::string saved = Judge({"qpdf", "--qdf", "--object-streams=disable", Path("document.pdf"), "-"});
    const size_t off = saved.find("/OFF");
    ASSERT_NE(off, std::string::npos);
    Run({"command close"});
    // Opened under another name, the saved file must show One and hide Two as at the start: the
    // states chosen in the panel have not gone into it.
    Open(Read("document.pdf"), "colleague.pdf");
    EXPECT_EQ(PixelAt(1, 125, 725), kRed);
    EXPECT_EQ(PixelAt(1, 225, 725), kWhite);
}

TEST_F(Panels, AllAreAsWideAsTheUserWants) {
    Open(RichPdf());
    // The document begins where the panel ends, so its left edge measures the width of the panel.
    const int edge = DocumentArea().left;
    for (const char* panel : {"command 138", "command 139", "command f-panel-security", "command 142"}) {
        Run({panel});
        EXPECT_EQ(DocumentArea().left, edge) << panel;
    }
    ui_test::PressMouse(Window(), edge, DocumentArea().top + 100);
    ui_test::MoveMouse(Window(), edge + 80, DocumentArea().top + 100);
    ui_test::ReleaseMouse(Window(), edge + 80, DocumentArea().top + 100);
    // A different panel from the one whose border was dragged, which shows that the width is
    // shared.
    Run({"command 138"});
    EXPECT_NEAR(DocumentArea().left, edge + 80, 3);
}

TEST_F(Panels, TheKeyboardGetsIntoAListAndOutAgain) {
    Open(RichPdf());
    Run({"command 138", "key F6", "key End", "key Space"});
    EXPECT_EQ(PixelAt(1, 225, 725), kBlue);
    Run({"key Esc"});
    EXPECT_EQ(GetFocus(), MainWindow());
    // The first F6 goes into the list and the second on to the page box, where the number is
    // typed.
    Run({"key F6", "key F6", "type 2", "key Enter"});  // in the page box
    EXPECT_EQ(CurrentPage(), 2);
    // A shortcut of the window has to work even when F6 has just moved the focus away from it.
    Run({"key F6", "key Ctrl+W"});
    EXPECT_FALSE(HasDocument());
}

TEST_F(Panels, ScreenReadersHearEachRowWithItsState) {
    Open(VariantsPdf());
    // Presses the key first and then reads the focused row, so each expectation below is what is
    // heard after that key.
    const auto hear = [](const std::string& key) {
        Run({"key " + key});
        return base::EncodeUtf8(ui_test::SpokenRow(GetFocus()));
    };
    Run({"command 138"});
    EXPECT_EQ(hear("F6"), "Frame (locked); checked");
    EXPECT_EQ(hear("Down"), "Variants");
    EXPECT_EQ(hear("End"), "Two; not checked");
    EXPECT_EQ(hear("Space"), "Two; checked");
    Run({"command 141"});
    EXPECT_EQ(hear("F6"), "Signatures, This document is not signed.") << "in several lines";
    EXPECT_EQ(ui_test::SpokenName(GetFocus()), u"Digital Signatures");
}

TEST_F(Panels, AnArticleIsSteppedThrough) {
    Open(RichPdf());
    Run({"command 142"});
    EXPECT_EQ(Rows(), "\u00C4A|2 beads, from page 2;");
    // The first bead lies on page 2, its follower on page 1, and that one leads back to the first.
    // Each Enter goes one bead further.
    for (const int32_t page : {2, 1, 2}) {
        Run({[] { Choose(0); }, "key Enter"});
        EXPECT_EQ(CurrentPage(), page);
    }
}

TEST_F(Panels, AttachmentsAreOpenedFromAPrivateFolderAndProgramsAreNot) {
    const StandInPrograms programs;
    programs.AddRecorder("xdg-open");
    const ScopedVariable cache("XDG_CACHE_HOME", Path("cache"));
    Open(RichPdf());
    Run({"command 139"});
    // 1536 bytes are 1.5 KB. The second size is the real length of "echo" and not the -5 from the
    // file, and its name is shown without the direction mark.
    EXPECT_EQ(Rows(), "../../notes.TXT|1.5 KB;afdp.sh|4 B;");

    // "../../notes.TXT" cannot be used as a file name, hence the question. After "No" nothing may
    // have been written.
    Run({Button(2), "expect The name had to be changed", "press No"});
    const std::string original(1536, 'n');
    const std::string extracted = base::EncodeUtf8(ExtractionPath({u"notes.txt", {}}, original));
    EXPECT_FALSE(base::FileExists(extracted));
    Run({Button(2), "press Yes"});
    // The program runs by itself, so its record has to be waited for. The recorder ends the
    // argument with a line break.
    EXPECT_TRUE(ui_test::PumpUntil([&] { return programs.Arguments("xdg-open") == extracted + "\n"; }));
    EXPECT_EQ(base::ReadWholeFile(extracted), original);
    struct stat status {};
    stat(extracted.c_str(), &status);
    // Only the owner may read and write the extracted file.
    EXPECT_EQ(status.st_mode & 0777, 0600u);

    // What the user has made of it stays, be it opened again or old.
    base::WriteFileSafely(extracted, "mine");
    // The path is named because the file there no longer matches the attachment. "Yes" opens it as
    // it is; "No", the second time, has to lead to a fresh copy under another path.
    Run({Button(2), "press Yes", "expect " + extracted, "press Yes", Button(2), "press Yes", "press No"});
    EXPECT_TRUE(ui_test::PumpUntil([&] {
        const std::string opened = programs.Arguments("xdg-open").value_or("");
        // The line break is cut off before reading. While nothing is recorded the size wraps
        // around, and substr of the empty string is still empty.
        return opened != extracted + "\n" && base::ReadWholeFile(opened.substr(0, opened.size() - 1)) == original;
    }));
    const std::string second = programs.Arguments("xdg-open")->substr(0, programs.Arguments("xdg-open")->size() - 1);
    for (const std::string& file : {extracted, second}) {
        // One second after the start of 1970, for both access and change. The folders get this
        // age, not the files in them.
        const timespec old[2] = {{1, 0}, {1, 0}};
        utimensat(AT_FDCWD, base::Directory(file).c_str(), old, 0);
    }
    RemoveOldExtractions();
    // Both folders are equally old now, so age alone cannot tell them apart: the changed file
    // stays and the untouched copy goes.
    EXPECT_EQ(base::ReadWholeFile(extracted), "mine");
    EXPECT_FALSE(base::FileExists(second));

    // A blocked kind of file cannot be opened from the panel, but it can still be saved.
    Run({[] { Choose(1); }, Button(2), "expect This attachment is a .sh file", "press OK", Button(3),
         "file " + Path("kept.sh")});
    EXPECT_EQ(Read("kept.sh"), "echo");
}

TEST_F(Panels, AnAttachmentIsSavedByKeyboardAlone) {
    Open(RichPdf());
    Run({"command 139", "key F6", "key Down", "key Down", "key Tab", "key Tab", "key Enter",
         "file " + Path("by-button.sh"), "key Tab", [] { ui_test::Key(VK_APPS); }, "press Save As...",
         "file " + Path("by-menu.sh")});
    // Both files hold the text of the second row, so that row has to stay chosen through the first
    // save until the menu is used.
    EXPECT_EQ(Read("by-button.sh"), "echo");
    EXPECT_EQ(Read("by-menu.sh"), "echo");
}

TEST_F(Panels, PinnedFilesAreListedAndFollowEdits) {
    Write("pinned.txt", "12345");
    Open(RichPdf());
    // The panel is open before the file is pinned, so its list has to follow the change by itself.
    Run({"command 139", "command f-tool-file-attach", "page 1 click 300 300", "file " + Path("pinned.txt")});
    EXPECT_EQ(Rows(), "../../notes.TXT|1.5 KB;afdp.sh|4 B;pinned.txt|5 B;");
    Run({"command f-edit-undo"});
    EXPECT_EQ(Rows(), "../../notes.TXT|1.5 KB;afdp.sh|4 B;");
    Run({"command f-edit-redo", [] { Choose(2); }, Button(3), "file " + Path("out.txt")});
    EXPECT_EQ(Read("out.txt"), "12345");
    // Saving turns the pinned file into part of the stored document. It must still be listed, and
    // not twice.
    Run({"command f-file-save"});
    EXPECT_EQ(Rows(), "../../notes.TXT|1.5 KB;afdp.sh|4 B;pinned.txt|5 B;");
}

TEST_F(Panels, AFileThatLiesOpenIsAttachedAsItsTabShowsIt) {
    // The text is read before the pages are swapped, so it is that of the file on disk. The swap
    // is never saved.
    const std::string other = Open(ThreePages(), "other.pdf"), before = TextOfPdf(other);
    SwapPages();
    Open(RichPdf());
    Run({"command 139", "command f-tool-file-attach", "page 1 click 300 300", "file " + other, [] { Choose(2); },
         Button(3), "file " + Path("out.pdf")});
    // The size of the attached file is not known beforehand, so the row is cut at its last "|".
    EXPECT_EQ(Rows().substr(0, Rows().rfind('|')), "../../notes.TXT|1.5 KB;afdp.sh|4 B;other.pdf");
    EXPECT_NE(TextOfPdf(Path("out.pdf")), before);
    EXPECT_EQ(TextOfPdf(other), before);
}

TEST_F(Panels, AnEncryptedFileShowsItsRestrictionsAndAttachments) {
    Write("plain.pdf", RichPdf());
    // The user password is "open" and the owner password "owner". Warnings of qpdf must not count
    // as a failure here.
    Judge({"qpdf", "--warning-exit-0", "--encrypt", "open", "owner", "256", "--print=low", "--extract=n", "--",
           Path("plain.pdf"), Path("locked.pdf")});
    Open(Read("locked.pdf"), "locked.pdf", {"type open", "press OK"});
    AppSidebar().SetPanelWidth(600);  // in a narrow one names go on in the next row
    Run({"command 140"});
    // With all permissions the flags are 0xFFFFFFFC. Low resolution printing clears 0x800 and
    // forbidden copying clears 0x10, which leaves 0xFFFFF7EC.
    EXPECT_EQ(
        Rows(),
        "Security Method|Password Security;Encryption|256-bit AES (revision 6);Document Open Password|Yes;"
        "Permissions Password|Yes;Printing|Low Resolution;Changing the Document|Allowed;Document Assembly|Allowed;"
        "Content Copying|Not Allowed;Content Copying for Accessibility|Allowed;Commenting|Allowed;"
        "Filling of Form Fields|Allowed;Permission Flags (/P)|0xFFFFF7EC;");
    // No row is chosen, so the button takes the first attachment.
    Run({"command 139", Button(3), "file " + Path("notes.txt")});
    EXPECT_EQ(Read("notes.txt"), std::string(1536, 'n'));
}

TEST_F(Panels, AValidationIsShownUntilTheFileChanges) {
    Open(ThreePages());
    Run({"command 141"});
    const std::u16string signer = u"Ann whose name is by far too long for one row of a panel beside the pages";
    // Handed over as a function, so the text can change with the document after the validation has
    // been remembered.
    const auto summary = [] { return std::u16string(IsDocumentDirty() ? u"1 valid, once." : u"1 valid."); };
    panels::RememberSignatureValidation(summary, {{u"A", u"Valid", signer, {}, {}, {}}});
    // A value that is wider than the panel goes on in the next rows.
    const auto rowsInOne = [] { return std::regex_replace(Rows(), std::regex(";\\|"), " "); };
    // Fails if the signer's name fitted into one row, as the joining would then prove nothing.
    EXPECT_NE(Rows(), rowsInOne());
    EXPECT_TRUE(rowsInOne().starts_with("Signatures|1 valid.;A|Valid;    Signer|" + base::EncodeUtf8(signer)))
        << Rows();
    // Closing and opening the unchanged file keeps the validation. An edit alters its summary, and
    // saving, which changes the file, drops it.
    Run({"key Ctrl+W", "key Ctrl+O", "file " + Path("document.pdf")});
    EXPECT_TRUE(rowsInOne().starts_with("Signatures|1 valid.;A|Valid;")) << Rows();
    Run({"command f-fs-cross", "page 1 click 300 300"});
    EXPECT_TRUE(rowsInOne().starts_with("Signatures|1 valid, once.;A|Valid;")) << Rows();
    Run({"key Ctrl+S"});
    EXPECT_EQ(rowsInOne(), "Signatures|This document is not signed.;");
}

// The opened chapter, the chosen section and the panel itself, after a change that is saved.
TEST_F(Panels, ASaveLeavesTheBookmarksAsTheyWere) {
    Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/Outlines 5 0 R>>",
                   "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 612 792]>>", "<</Type/Page/Parent 2 0 R>>",
                   "<</Type/Page/Parent 2 0 R>>", "<</First 6 0 R/Last 8 0 R/Count 2>>",
                   "<</Title(One)/Parent 5 0 R/Dest[3 0 R/Fit]/Next 8 0 R/Count -1/First 7 0 R/Last 7 0 R>>",
                   "<</Title(Section)/Parent 6 0 R/Dest[4 0 R/Fit]>>",
                   "<</Title(Two)/Parent 5 0 R/Dest[4 0 R/Fit]/Prev 6 0 R/Count -1/First 9 0 R/Last 9 0 R>>",
                   "<</Title(Closed)/Parent 8 0 R/Dest[4 0 R/Fit]>>"}));
    HWND tree = nullptr;
    const auto message = [&](UINT number, WPARAM what, HTREEITEM item) {
        return reinterpret_cast<HTREEITEM>(SendMessageW(tree, number, what, reinterpret_cast<LPARAM>(item)));
    };
    // Writes the panel's number and then each chapter, for instance " open chosen closed" when the
    // first is unfolded and its first section selected. Only the first child of a chapter is
    // compared with the selection.
    const auto state = [&] {
        std::string all = base::FormatInt(AppSidebar().activePanel);
        const HTREEITEM chosen = message(TVM_GETNEXTITEM, TVGN_CARET, nullptr);
        for (HTREEITEM item = message(TVM_GETNEXTITEM, TVGN_ROOT, nullptr); item;
             item = message(TVM_GETNEXTITEM, TVGN_NEXT, item)) {
            TVITEMW info{.mask = TVIF_STATE, .hItem = item, .stateMask = TVIS_EXPANDED};
            SendMessageW(tree, TVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&info));
            all += info.state & TVIS_EXPANDED ? " open" : " closed";
            // With nothing selected, a chapter without children would compare equal as null, hence
            // the test of `chosen`.
            if (chosen && message(TVM_GETNEXTITEM, TVGN_CHILD, item) == chosen) all += " chosen";
        }
        return all;
    };
    // The tree is known only once F6 has put the focus into it, so it is fetched in the middle of
    // the script. Right unfolds One and Down goes to its section.
    Run({"command bookmarks-panel", "key F6", [&] { tree = GetFocus(); }, "key Home", "key Right", "key Down"});
    const std::string before = state();
    ASSERT_NE(before.find(" open chosen closed"), std::string::npos) << before;
    Write("pinned.txt", "text");
    Run({"command f-tool-file-attach", "page 1 click 300 300", "file " + Path("pinned.txt")});
    ASSERT_TRUE(IsDocumentDirty());
    Run({"command f-file-save", "wait 300"});
    EXPECT_FALSE(IsDocumentDirty());
    // The old window handle is asked again, so the tree control itself has to live through the
    // save.
    EXPECT_EQ(state(), before);
}

// With lines of their own they would pass for other bookmarks, or for words of the program.
TEST_F(Panels, TextsOfOthersStayInTheirLine) {
    // The doubled backslash puts a backslash and an n into the file, which a PDF string reads as a
    // line break.
    const std::string title = "/Title(Offer\\nSaved.)";
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 612 792]>>",
         "<</Type/Page/Parent 2 0 R>>", "<</First 5 0 R/Last 5 0 R/Count 1>>",
         "<<" + title + "/Parent 4 0 R/Dest[3 0 R/Fit]>>", "<<" + title + ">>"},
        "/Info 6 0 R"));
    WCHAR text[64] = {};
    Run({"command bookmarks-panel", "key F6", [&] {
             const HWND tree = GetFocus();
             const auto first = reinterpret_cast<HTREEITEM>(SendMessageW(tree, TVM_GETNEXTITEM, TVGN_ROOT, 0));
             TVITEMW item{.mask = TVIF_TEXT, .hItem = first, .pszText = text, .cchTextMax = 64};
             SendMessageW(tree, TVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&item));
         }});
    EXPECT_EQ(std::u16string(text), u"Offer Saved.");
    const std::vector<ui::PropertyRow> rows = ReadDocumentProperties().description;
    const auto row = std::ranges::find(rows, u"Title", &ui::PropertyRow::label);
    EXPECT_EQ(row->value, u"Offer Saved.");
}

TEST(AttachmentNames, CanBeWrittenAndHideNothing) {
    // The two longest names show two limits: 123 letters and ".docx" are 128 characters, while 72
    // characters of three bytes and ".txt" are 220 bytes in UTF-8. The ending is kept in both. Of
    // several endings only the last is put into small letters.
    const struct {
        std::u16string name, fileName;
        bool blocked;
    } rows[] = {
        {u"report\u202Efdp.exe", u"reportfdp.exe", true},
        {u"..\\../evil.BAT. .", u"evil.bat", true},
        {u"..", u"attachment", false},
        {u" a:b\n.TAR.GZ", u"a_b_.TAR.gz", false},
        {u"con .txt", u"_con .txt", false},
        {u"com\u00B9.log", u"_com\u00B9.log", false},
        {u".sh", u".sh", false},
        {std::u16string(300, u'a') + u".docx", std::u16string(123, u'a') + u".docx", false},
        {std::u16string(120, u'\u4E2D') + u".txt", std::u16string(72, u'\u4E2D') + u".txt", false},
    };
    for (const auto& row : rows) {
        const SafeFileName safe = SanitizeAttachmentFileName(row.name);
        EXPECT_EQ(safe.fileName, row.fileName);
        // Judged by the ending after the clean-up, so the dots and blanks behind "evil.BAT" do not
        // hide it.
        EXPECT_EQ(IsBlockedExtension(safe.extension), row.blocked) << base::EncodeUtf8(row.name);
    }
    // Nothing visible is left of this name, so the list shows a text in its place.
    EXPECT_EQ(AttachmentDisplayName(u"\u202E\t "), u"(unnamed attachment)");
}

}  // namespace
}  // namespace rireriredor
