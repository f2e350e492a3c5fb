/*
 * Tests saving, and above all that a save never costs the user the file, the edits or their
 * history. A test opens a file in its own folder, changes it, mostly with TurnPage, and saves by
 * Run, whose steps also answer the questions. Then it reads the file back, often with pdfinfo or
 * qpdf, and checks whether the document still counts as changed. Several tests alter the file
 * behind the reader's back, or hang their own handlers into the protect hooks, to hit a certain
 * moment of a save.
 */
#include "app/shell/documents/saving/saving.h"

#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "app/shell/dialogs/pickers.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/services/protect.h"
#include "app/shell/settings/remembered.h"
#include "platform/ui/window.h"
#include "reader/layered_pdf.h"
#include "reader/reader_test.h"
#include "stand_in_programs.h"

namespace rireriredor {
namespace {

class Saving : public ReaderTest {
  protected:
    // Sets fixed angles and does not add to the present one, so the page has to be upright before,
    // or undo would not bring the old state back. The first function given to PushUndo takes the
    // change back and the second makes it again.
    static void TurnPage(int32_t page) {
        const auto turn = [page](int32_t angle) {
            return tavro::pdfSetPageRotation(tavro::GetPageHandle(ActiveDocument(), page), angle) != 0;
        };
        const EditScope scope(u"Rotate Pages", page);
        turn(90);
        PushUndo({u"Rotate Pages", [=] { return turn(0); }, [=] { return turn(90); }, page});
    }
    // The options -f and -l hold pdfinfo to one page, so a turned neighbour does not count. The
    // password is handed over as the user password, even when it is empty.
    static bool IsTurned(const std::string& path, int page, const std::string& password = "") {
        const std::string number = std::to_string(page);
        return Judge({"pdfinfo", "-upw", password, "-f", number, "-l", number, path}).find("rot:   90") !=
               std::string::npos;
    }
    std::u16string WidePath(const std::string& name) const { return base::DecodeUtf8(Path(name)); }
    // Counts what lies in the test's folder, so that a temporary file left behind by a save shows
    // up.
    ptrdiff_t FileCount() const { return std::distance(std::filesystem::directory_iterator(Path("")), {}); }
};

TEST_F(Saving, WritesTheChangesAndKeepsTheView) {
    const std::string path = Open(ThreePages());
    EXPECT_FALSE(IsEnabled("f-file-save"));
    TurnPage(3);
    Run({"command zoom-in", "command next-page", "key Down"});
    const int32_t scroll = ScrollY();
    const float zoom = ViewZoom();
    Run({"key Ctrl+S"});
    EXPECT_TRUE(IsSoundPdf(path));
    EXPECT_TRUE(IsTurned(path, 3));
    // A save ends the changed state and the history, but must not move the view.
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());
    EXPECT_EQ(ScrollY(), scroll);
    EXPECT_EQ(ViewZoom(), zoom);
    EXPECT_EQ(FileCount(), 1);
}

TEST_F(Saving, GoesThroughALinkAndKeepsTheMode) {
    Write("real.pdf", ThreePages());
    // A save that replaced the name it was given would turn the link into a file, and a new file
    // made in place of the old one would not have this mode by itself.
    ASSERT_EQ(chmod(Path("real.pdf").c_str(), 0640), 0);
    ASSERT_EQ(symlink("real.pdf", Path("link.pdf").c_str()), 0);
    ASSERT_TRUE(OpenDocument(WidePath("link.pdf")));
    TurnPage(1);
    Run({"command f-file-save"});
    EXPECT_TRUE(std::filesystem::is_symlink(Path("link.pdf")));
    EXPECT_TRUE(IsTurned(Path("real.pdf"), 1));
    EXPECT_EQ(std::filesystem::status(Path("real.pdf")).permissions(), std::filesystem::perms{0640});
}

TEST_F(Saving, AFailureCostsNeitherTheFileNorTheEditsNorTheirHistory) {
    const std::string path = Open(ThreePages());
    TurnPage(2);
    // Checks for each cause that the message names it, that the file is byte for byte the old one,
    // that edits and undo are still there, and that no half-written file lies beside it.
    const auto fails = [&](const std::string& reason) {
        Run({"key Ctrl+S", "expect Save failed.", "expect " + reason, "expect Your changes are still", "press OK"});
        EXPECT_EQ(Read("document.pdf"), ThreePages()) << reason;
        EXPECT_TRUE(IsDocumentDirty() && CanUndo()) << reason;
        EXPECT_EQ(FileCount(), 1) << reason;
    };
    {
        const ScopedVariable injected("TR_INJECT_SAVE_FAIL", "1");
        fails("Injected failure");
        // The save on closing fails too, and then the tab must stay open.
        Run({"command close", "press Yes", "press OK"});
        EXPECT_EQ(TabCount(), 1);
    }
    {
        rlimit before, small;
        getrlimit(RLIMIT_FSIZE, &before);
        small = {100, before.rlim_max};
        Run({[&] {
                 // The limit is set in the same step as the save, and the next step lifts it while
                 // the message is still open, so that the rest of the test can write again.
                 setrlimit(RLIMIT_FSIZE, &small);
                 SaveDocument();
             },
             [&] { setrlimit(RLIMIT_FSIZE, &before); }, "expect The file could not be written:", "press OK"});
    }
    protect::IsSaveDeclined.Offer([](auto&&...) { return true; });  // the user was asked and declined
    Run({"key Ctrl+S"});
    EXPECT_TRUE(Read("document.pdf") == ThreePages() && IsDocumentDirty() && CanUndo());
    protect::IsSaveDeclined.Offer({});
    // Says that a protection is due and then fails to write it: the save has to fail as a whole
    // and must not write the file unprotected.
    protect::IsProtectionPending.Offer([](auto&&...) { return true; });
    protect::WriteProtected.Offer([](auto&&...) { return Written::No; });
    fails("The document could not be secured on save.");
    protect::IsProtectionPending.Offer({});
    Run({[&] { SaveDocumentAs(WidePath("no/folder.pdf")); }, "expect The folder is not there:", "press OK"});

    // The history has to work after all these failures: undo, redo and a save that now succeeds.
    Run({"key Ctrl+Z", "key Ctrl+Shift+Z", "key Ctrl+S"});
    EXPECT_TRUE(IsTurned(path, 2));
}

// The page is there before the whole file was read, and a save waits for that.
TEST_F(Saving, KnowsOfSignaturesThatNoFormLists) {
    for (const bool isSavedAtOnce : {false, true}) {
        // The catalog has no /AcroForm, so the signature is reached only through the annotation of
        // the page. The stream of 3 MiB makes the file long to read.
        Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Annots[4 0 R]>>",
                       "<</FT/Sig/T(ann)/V 5 0 R/Subtype/Widget/Rect[0 0 0 0]/P 3 0 R>>",
                       "<</Type/Sig/Filter/Adobe.PPKLite/ByteRange[0 1 2 3]/Contents(a signature of a few bytes)>>",
                       PdfStreamText(std::string(3 << 20, ' '))}),
             isSavedAtOnce ? "b.pdf" : "a.pdf");
        if (isSavedAtOnce) JudgeSignatures();
        // After JudgeSignatures the answer has to be there at once, hence a wait of 0. Without
        // that call it may come later, while the test pumps events.
        EXPECT_TRUE(ui_test::PumpUntil([] { return FileOf().signatures == 1; }, isSavedAtOnce ? 0 : 30000));
    }
}

// A share has dropped, or a stick was pulled out: below its place lies an empty folder of the computer's own disk.
TEST_F(Saving, NeverGoesWhereTheDiskOfTheFileWas) {
    namespace fs = std::filesystem;
    std::string other = "/dev/shm/reader-XXXXXX";
    struct stat here, there;
    // st_dev tells whether two folders lie on the same device; without two devices the test would
    // prove nothing.
    if (!mkdtemp(other.data()) || stat(other.c_str(), &there) != 0 || stat(Path("").c_str(), &here) != 0 ||
        here.st_dev == there.st_dev)
        GTEST_SKIP() << "needs a second disk";
    fs::create_directory(Path("below"));
    fs::create_symlink(other, Path("mount"));
    base::WriteFileSafely(other + "/a.pdf", ThreePages());
    ASSERT_TRUE(OpenDocument(WidePath("mount/a.pdf")));
    TurnPage(2);
    fs::remove(Path("mount"));
    fs::create_symlink("below", Path("mount"));
    Run({"key Ctrl+S", "expect is not there any more", "press Cancel"});
    EXPECT_TRUE(fs::is_empty(Path("below")));
    EXPECT_TRUE(IsDocumentDirty());
    fs::remove(Path("mount"));
    fs::create_symlink(other, Path("mount"));
    // With the disk back in its place the same save goes through without a question, so the
    // cancelled one has left no trace.
    Run({"key Ctrl+S"});
    EXPECT_TRUE(IsTurned(other + "/a.pdf", 2));
    fs::remove_all(other);
}

TEST_F(Saving, AsksBeforeItReplacesWhatAnotherProgramWrote) {
    const std::string path = Open(ThreePages()), newer = PagesPdf({{Line(72, 700, "newer"), {}}});
    TurnPage(2);
    Write("document.pdf", newer);
    const std::string question = "expect has been changed by another program";
    Run({"key Ctrl+S", question, "press Cancel"});
    EXPECT_EQ(Read("document.pdf"), newer);
    EXPECT_TRUE(IsDocumentDirty() && CanUndo());
    // Save As... leaves the newer file alone and moves the document to mine.pdf, which the saves
    // below then write and compare.
    Run({"key Ctrl+S", question, "press Save As...", "file " + Path("mine.pdf")});
    EXPECT_EQ(Read("document.pdf"), newer);
    EXPECT_TRUE(IsTurned(Path("mine.pdf"), 2));

    TurnPage(1);
    Write("mine.pdf", newer);
    Run({"key Ctrl+S", question, "press Replace"});
    EXPECT_TRUE(IsTurned(Path("mine.pdf"), 1));
    TurnPage(3);
    std::filesystem::remove(Path("mine.pdf"));  // nothing is lost by writing it again
    Run({"key Ctrl+S"});
    EXPECT_TRUE(IsTurned(Path("mine.pdf"), 3));
}

TEST_F(Saving, FollowsAFileThatWasRenamedOrMovedWhenTheUserWants) {
    Open(ThreePages());
    std::filesystem::create_directory(Path("sent"));
    int32_t page = 0;
    // The second turn moves the file that the first one renamed, so it also shows that the
    // document took on the new place.
    for (const auto& [from, to] : {std::pair{"document.pdf", "invited.pdf"}, {"invited.pdf", "sent/invited.pdf"}}) {
        TurnPage(++page);
        std::filesystem::rename(Path(from), Path(to));
        Run({"key Ctrl+S", "expect since it was opened here", "press Save There"});
        EXPECT_TRUE(IsTurned(Path(to), page)) << to;
        EXPECT_FALSE(base::FileExists(Path(from))) << from;
        EXPECT_EQ(ActivePath(), WidePath(to));
    }
    TurnPage(3);
    std::filesystem::rename(Path("sent/invited.pdf"), Path("last year.pdf"));
    Run({"key Ctrl+S", "expect since it was opened here", "press Save in Old Place"});
    // The old place gets a new file with page 3 turned, while the renamed file keeps the state of
    // the save before.
    EXPECT_TRUE(IsTurned(Path("sent/invited.pdf"), 3) && !IsTurned(Path("last year.pdf"), 3));
}

TEST_F(Saving, LooksAgainBeforeTheNewFileTakesThePlace) {
    const std::string path = Open(ThreePages()), newer = PagesPdf({{Line(72, 700, "newer"), {}}});
    TurnPage(2);
    // As while a question stands, and while a slow disk is written.
    protect::IsSaveDeclined.Offer([&](auto&&...) { return Write("document.pdf", newer).empty(); });
    // The hook is asked in the middle of a save, and the test uses that moment to write the newer
    // file. Its answer has to be false, or the save would count as declined and end there. Only a
    // look at the file after this point can notice the change.
    Run({"key Ctrl+S", "expect has been changed by another program", "press Cancel"});
    EXPECT_EQ(Read("document.pdf"), newer);
    EXPECT_TRUE(IsDocumentDirty() && CanUndo());

    protect::IsSaveDeclined.Offer([&](auto&&...) { return Write("chosen.pdf", newer).empty(); });
    Run({[&] { SaveDocumentAs(WidePath("chosen.pdf")); }, "expect chosen.pdf has been changed", "press Cancel"});
    EXPECT_EQ(Read("chosen.pdf"), newer);
    protect::IsSaveDeclined.Offer({});
    Run({"key Ctrl+S", "press Replace"});
    EXPECT_TRUE(IsTurned(path, 2));
    EXPECT_EQ(FileCount(), 2);
}

TEST_F(Saving, AFileThatWasOnlyTouchedHasNotChanged) {
    const std::string path = Open(ThreePages());
    for (const int32_t page : {1, 2}) {
        TurnPage(page);
        // The same bytes come back as a new file, and no step answers a question, so equal content
        // has to be enough. The second round starts from a file that the reader itself has saved.
        const std::string content = Read("document.pdf");
        std::filesystem::remove(path);
        Write("document.pdf", content);  // with a number and a date of its own
        Run({"key Ctrl+S"});
        EXPECT_TRUE(IsTurned(path, page));
    }
}

TEST_F(Saving, UnderItsOtherNameWritesThatName) {
    const std::string path = Open(ThreePages()), other = Path("other.pdf");
    std::filesystem::create_hard_link(path, other);
    TurnPage(1);
    // Both names lead to one file until the save. It puts a new file under other.pdf, so the old
    // content stays under document.pdf alone.
    Run({"command save-as", "file " + other, "expect it will stay as it is now", "press OK"});
    EXPECT_TRUE(IsTurned(other, 1));
    EXPECT_EQ(Read("document.pdf"), ThreePages());
    EXPECT_EQ(ActivePath(), WidePath("other.pdf"));
}

TEST_F(Saving, AttachmentsThatNobodyHasOpenedStayAsTheyAre) {
    // The Cancel answers the question for the password, so the attachment stays locked and has to
    // be carried over without being read.
    const std::string path =
        Open(*base::ReadWholeFile(TEST_DATA "/encrypted_attachment.pdf"), "document.pdf", {"press Cancel"});
    Run({"command f-tool-rectangle", "page 1 drag 20 20 60 60", "key Ctrl+S"});
    EXPECT_FALSE(IsDocumentDirty());
    WorkingDocument saved;
    ASSERT_EQ(OpenWorking(WidePath("document.pdf"), false, saved, nullptr, "reader"), OpenResult::Opened);
    EXPECT_EQ(tavro::pdfReadImportAttachment(saved.document, 0), "for your eyes");
    EXPECT_EQ(tavro::pdfGetPageAnnots(saved.document, 1).size(), 1u);
    CloseWorking(saved);
    // A single %%EOF means that the file was written as a whole, with no update appended.
    EXPECT_EQ(Read("document.pdf").find("%%EOF"), Read("document.pdf").rfind("%%EOF")) << "it keeps older versions";
}

// An update behind the file is not enough for them.
TEST_F(Saving, ChangedPagesTakeAttachmentsAlongThatNobodyHasOpened) {
    const std::string path =
        Open(*base::ReadWholeFile(TEST_DATA "/encrypted_attachment.pdf"), "document.pdf", {"press Cancel"});
    Write("mine.txt", "for all eyes");
    TurnPage(1);
    Run({"command f-tool-file-attach", "page 1 click 50 50", "file " + Path("mine.txt"), "key Ctrl+S", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());
    EXPECT_TRUE(IsTurned(path, 1, "reader"));
    // Only the old attachment needs the password. The newly attached file has to be readable
    // without it, and Accept::Unasked goes with an opening that no step answers.
    for (const std::string password : {"", "reader"}) {
        WorkingDocument saved;
        ASSERT_EQ(OpenWorking(WidePath("document.pdf"), false, saved, nullptr, password, Accept::Unasked),
                  OpenResult::Opened);
        EXPECT_EQ(tavro::pdfReadImportAttachment(saved.document, 0),
                  password.empty() ? std::nullopt : std::optional<std::string>("for your eyes"));
        std::string bytes;
        for (const int32_t annotation : tavro::pdfGetPageAnnots(saved.document, 1))
            tavro::pdfGetAnnotFile(saved.document, annotation, &bytes);
        EXPECT_EQ(bytes, "for all eyes");
        CloseWorking(saved);
    }
}

TEST_F(Saving, LeavesAReadOnlyFileAndOffersAnotherName) {
    const std::string path = Open(ThreePages());
    ASSERT_EQ(chmod(path.c_str(), 0444), 0);
    TurnPage(2);
    Run({"key Ctrl+S", "expect document.pdf is read-only", "press Cancel"});
    // What would fail there as well is offered elsewhere.
    EXPECT_EQ(FolderForCopies(), FolderOf(ActivePath()));
    // Without write permission for the folder no new file can be made in it, so another one has to
    // be offered. The 0700 has to come back before mine.pdf is written there.
    std::filesystem::permissions(Path(""), std::filesystem::perms{0500});
    EXPECT_NE(FolderForCopies(), FolderOf(ActivePath()));
    std::filesystem::permissions(Path(""), std::filesystem::perms{0700});
    EXPECT_TRUE(IsDocumentDirty() && CanUndo());
    Run({"key Ctrl+S", "press Save As...", "file " + Path("mine.pdf")});
    EXPECT_EQ(Read("document.pdf"), ThreePages());
    EXPECT_TRUE(IsTurned(Path("mine.pdf"), 2));
}

TEST_F(Saving, OffersWhatWasToBeSavedWhenASaveWasKilledOverTheFile) {
    // The state after a save that died while it wrote over form.pdf: half a file, and the whole
    // one beside it under the name for a running save.
    Write("form.pdf", "%PDF-1.4 half of it");
    Write("form (being saved).pdf", ThreePages());
    Run({[&] { OpenDocument(base::DecodeUtf8(Path("form.pdf"))); }, "expect Could not open", "press OK",
         "expect The last save of form.pdf was interrupted", "press Yes"});
    // The rescued document gets a name of its own, and nothing is left that would bring up the
    // same offer again.
    EXPECT_EQ(base::EncodeUtf8(ActivePath()), Path("form (not saved).pdf"));
    EXPECT_EQ(PageCount(), 3);
    EXPECT_EQ(base::FindInterruptedSave(Path("form.pdf")), "");
}

TEST_F(Saving, AsksBeforeACutOffFileBecomesASoundOneWithBlankPages) {
    // Many programs write all pages first, and then what is on them.
    const std::string whole =
        SmallPdf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 6 0 R>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 7 0 R>>",
                  "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 8 0 R>>", PdfStreamText("10 10 50 50 re f"),
                  PdfStreamText("10 10 50 50 re f"), PdfStreamText("10 10 50 50 re f")});
    // Cut before object 7, the file still has the content of page 1 but not that of pages 2 and 3,
    // while its page tree names all three. Hence 1 page can be read and 2 cannot.
    const std::string path = Open(whole.substr(0, whole.find("7 0 obj")), "cut.pdf",
                                  {"expect 1 page can be read", "expect 2 pages are blank or incomplete", "press OK"});
    const std::string before = Read("cut.pdf");
    TurnPage(1);
    Run({"command f-file-save", "expect 2 pages of cut.pdf lost their content", "press Cancel"});
    EXPECT_EQ(Read("cut.pdf"), before);
    EXPECT_TRUE(IsDocumentDirty());
    Run({"command f-file-save", "expect 2 pages of cut.pdf lost their content", "press OK"});
    EXPECT_TRUE(IsSoundPdf(path));
    TurnPage(2);
    Run({"command f-file-save"});  // the file has them like that by now
    EXPECT_TRUE(IsTurned(path, 2));
}

TEST_F(Saving, ATabWithoutChangesShowsTheNewerFileOnceItIsWhole) {
    Open(ThreePages());
    const std::string newer = PagesPdf(std::vector<TestPage>(5));
    Write("document.pdf", newer.substr(0, newer.size() / 2));
    // PumpUntil gives false when its time runs out, so the half-written file has to be ignored for
    // the whole wait.
    EXPECT_FALSE(ui_test::PumpUntil([] { return PageCount() != 3; }, 2500));
    Write("document.pdf", newer);
    EXPECT_TRUE(ui_test::PumpUntil([] { return PageCount() == 5; }));

    // With unsaved edits the tab must not follow the file, or the edits would be lost.
    TurnPage(5);
    Write("document.pdf", ThreePages());
    EXPECT_FALSE(ui_test::PumpUntil([] { return PageCount() != 5; }, 2500));
    EXPECT_TRUE(IsDocumentDirty());
}

TEST_F(Saving, SwitchedLayersStaySoWhenTheNewerFileHasAnother) {
    Open(LayeredPdf());
    tavro::pdfShowLayer(ActiveDocument(), 1, 0);
    // The new layer 7 stands in front of 5, so the hidden one moves from first to second place.
    // The state has to follow the layer and not its number.
    Write("document.pdf", LayeredPdf("7 0 R 5 0 R"));
    const auto layers = [] { return tavro::pdfListLayers(ActiveDocument()); };
    ASSERT_TRUE(ui_test::PumpUntil([&] { return layers().size() == 2; }));
    EXPECT_TRUE(layers()[0].visible);
    EXPECT_FALSE(layers()[1].visible);
}

TEST_F(Saving, ASlowDiskHoldsUpNoWindowAndCanBeGivenUp) {
    Open(ThreePages());
    TurnPage(2);
    ASSERT_EQ(mkfifo(Path("slow").c_str(), 0600), 0);  // nobody reads it: writing waits
    // Declared before the thread that waits on it, so that it is still there when the thread is
    // joined at the end of the test.
    std::atomic<bool> isCancelled = false;
    CancelWork([&] {
        isCancelled = true;
        isCancelled.notify_all();
    });
    // Waits for the cancel and then reads the pipe, which lets the blocked write come to its end.
    std::jthread end([&] {
        isCancelled.wait(false);
        Read("slow");
    });
    EXPECT_FALSE(WriteTabCopy(0, WidePath("slow")));
    EXPECT_TRUE(IsWindowEnabled(Window()));
    Run({"key Ctrl+S"});
    EXPECT_FALSE(IsDocumentDirty());
}

// The prefix is the producer's choice; files until about 2007 have another one.
TEST_F(Saving, RenewsTheDateOfTheLastChange) {
    for (const std::string declaration : {"", " xmlns:xap='http://ns.adobe.com/xap/1.0/'"}) {
        const std::string name = declaration.empty() ? "xmp:ModifyDate>" : "xap:ModifyDate>";
        const std::string old =
            "<x:xmpmeta" + declaration + "><" + name + "2001-02-03T04:05:06Z</" + name + "</x:xmpmeta>";
        const std::string path =
            Open(SmallPdf({"<</Type/Catalog/Pages 2 0 R/Metadata 4 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                           "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]>>", PdfStreamText(old)}),
                 name.substr(0, 3) + ".pdf");
        TurnPage(1);
        Run({"key Ctrl+S"});
        const std::string facts = Judge({"pdfinfo", "-isodates", path}), file = Read(name.substr(0, 3) + ".pdf");
        const size_t date = facts.find("ModDate:"), packet = file.find("<" + name);
        ASSERT_TRUE(date != std::string::npos && packet != std::string::npos);
        // The date starts behind "<" and the 15 characters of name, hence 16. Its first 19
        // characters, as in 2001-02-03T04:05:06, leave out the time zone. The date in the document
        // information has to agree with the one in the packet.
        EXPECT_EQ(facts.substr(facts.find("20", date), 19), file.substr(packet + 16, 19));
        EXPECT_EQ(file.find("2001-02-03"), std::string::npos);
    }
}

TEST_F(Saving, KeepsBothPasswordsAndTheRestrictions) {
    Write("plain.pdf", ThreePages());
    const std::string path = Path("locked.pdf");
    // Encrypts with two different passwords and forbids printing. The reader only learns the user
    // password, yet the owner password and the ban have to survive the save.
    Judge({"qpdf", "--encrypt", "user", "owner", "256", "--print=none", "--", Path("plain.pdf"), path});
    Run({[&] { OpenDocument(WidePath("locked.pdf")); }, "type user", "press OK"});
    TurnPage(1);
    protect::IsSaveDeclined.Offer({});
    Run({"key Ctrl+S"});  // and opens it again without asking
    EXPECT_TRUE(IsTurned(path, 1, "user"));
    const std::string facts = Judge({"qpdf", "--password=owner", "--show-encryption", path});
    EXPECT_NE(facts.find("is owner password"), std::string::npos) << facts;
    EXPECT_NE(facts.find("print high resolution: not allowed"), std::string::npos) << facts;
}

TEST_F(Saving, UnderAnotherNameCopiesAnUnchangedFileAndSparesOtherTabs) {
    Open(PagesPdf({{}}), "other.pdf");
    const std::string path = Open(ThreePages(), "report.pdf");
    // Without changes the save has to give a plain copy, equal byte for byte.
    Run({"command save-as", "file " + Path("Report.pdf")});
    EXPECT_EQ(Read("Report.pdf"), ThreePages());
    EXPECT_EQ(ActivePath(), WidePath("Report.pdf"));
    Run({[&] { SaveDocumentAs(WidePath("other.pdf")); }, "expect open in another tab", "press OK"});

    // Only the reader has the document now.
    Write("Report.pdf", "gone");
    // The file on disk is no PDF any more, so copying it would lose the document; it has to be
    // written from what the reader holds.
    ASSERT_TRUE(SaveDocumentAs(WidePath("rescued.pdf")));
    EXPECT_EQ(TextOfPdf(Path("rescued.pdf")), TextOfPdf(path));
}

TEST_F(Saving, KeepsANameThatIsNotUtf8) {
    // The bytes E9 and EF are letters in Latin-1 but not valid UTF-8 here. Both names have to
    // survive decoding and encoding with the same bytes, or the file would not be found.
    const std::string path = Path("caf\xE9.pdf"), other = Path("na\xEFve.pdf");
    ASSERT_TRUE(base::WriteFileSafely(path, ThreePages()));
    Run({"drop 400 400 " + path});
    TurnPage(1);
    Run({"key Ctrl+S"});
    EXPECT_TRUE(IsTurned(path, 1));
    ASSERT_TRUE(SaveDocumentAs(base::DecodePath(other)));
    EXPECT_TRUE(IsTurned(other, 1));
    EXPECT_EQ(FileCount(), 2);

    EXPECT_EQ(ReadRecentFiles().at(0), base::DecodePath(other));
    const std::string settings = base::ReadWholeFile(base::ConfigFolder() + "/settings.ini").value_or("");
    const size_t recent = settings.find("Recent00=");
    ASSERT_NE(recent, settings.npos);
    // U+FFFD in the entry would mean that the byte was replaced, and the name could not be turned
    // back into the path.
    EXPECT_EQ(settings.substr(recent, settings.find('\n', recent) - recent).find("\uFFFD"), settings.npos);
}

TEST_F(Saving, SaysThatAnotherNameOfTheFileKeepsTheOldContent) {
    const std::string path = Open(ThreePages());
    std::filesystem::create_hard_link(path, Path("other.pdf"));
    TurnPage(1);
    // Saving puts a new file in the place of the old one and so parts the two hard links. That is
    // why the save of page 2 below, when document.pdf has only one name left, asks no more.
    Run({"key Ctrl+S", "expect another name", "press Cancel"});
    EXPECT_TRUE(IsDocumentDirty());
    Run({"key Ctrl+S", "press OK"});
    EXPECT_TRUE(IsTurned(path, 1));
    EXPECT_EQ(Read("other.pdf"), ThreePages());
    TurnPage(2);
    Run({"key Ctrl+S"});
    EXPECT_TRUE(IsTurned(path, 2));

    // A file that is chosen to be replaced, by whatever command.
    std::filesystem::create_hard_link(Path("other.pdf"), Path("third.pdf"));
    // Save As and the extraction both have to ask before they replace a file that has a second
    // name. The last Cancel is for the extract dialog itself, which is still open after the
    // question.
    Run({"key Ctrl+Shift+S", "file " + Path("other.pdf"), "expect another name", "press Cancel",
         "command f-pages-extract", "set Save as = " + Path("other.pdf"), "press Extract", "press Yes",
         "expect another name", "press Cancel", "press Cancel"});
    EXPECT_EQ(Read("other.pdf"), ThreePages());
    Run({"key Ctrl+Shift+S", "file " + Path("other.pdf"), "press OK"});
    EXPECT_TRUE(IsTurned(Path("other.pdf"), 2));
    EXPECT_EQ(Read("third.pdf"), ThreePages());
}

TEST_F(Saving, NamesTheWayOutWhenAnotherProgramHasOverwrittenALargeFile) {
    // The content of the second page is 97 << 20 = 101,711,872 blanks. The ofstream below empties
    // this file in place instead of putting a new one under its name, so the old bytes are gone
    // from the disk.
    const std::string path = Open(PagesPdf({{}, {std::string(97 << 20, ' ')}}));
    TurnPage(1);
    std::ofstream(path) << ThreePages();  // into the very file that the reader has open
    Run({"key Ctrl+S", "expect changed by another program", "press OK"});
    Run({"key Ctrl+S", "expect choose Export on the Comment tab", "press OK"});
    EXPECT_EQ(Read("document.pdf"), ThreePages());
}

TEST_F(Saving, AsksBeforePagesAreLost) {
    std::string damaged = ThreePages();
    // Both strings have five characters, so the offsets in the file stay right and only the one
    // reference is broken.
    damaged.replace(damaged.find("6 0 R"), 5, "0 0 R");
    Open(damaged, "damaged.pdf", {"press OK"});
    TurnPage(1);
    Run({"key Ctrl+S", "expect will NOT be in the saved file", "press Cancel"});
    EXPECT_EQ(Read("damaged.pdf"), damaged);
    Run({"key Ctrl+S", "press OK"});
    EXPECT_TRUE(IsSoundPdf(Path("damaged.pdf")));
}

TEST_F(Saving, RevertAsksAndKeepsTheEditsWhenTheFileIsGone) {
    const std::string path = Open(ThreePages());
    TurnPage(1);
    Run({"command f-file-revert", "expect Discard the changes to document.pdf", "press No"});
    std::filesystem::rename(path, Path("away.pdf"));
    // The edits may be dropped only once the file could be opened again; here it is away, so they
    // have to stay.
    Run({"command f-file-revert", "press Yes", "expect Could not open", "press OK"});
    EXPECT_TRUE(IsDocumentDirty() && CanUndo());
    std::filesystem::rename(Path("away.pdf"), path);
    Run({"command f-file-revert", "press Yes"});
    EXPECT_FALSE(IsDocumentDirty() || CanUndo());
    EXPECT_EQ(tavro::pdfPageHandleRotation(tavro::GetPageHandle(ActiveDocument(), 1)), 0);
}

TEST_F(Saving, EndingAsksForEveryChangedTab) {
    const std::string first = Open(ThreePages(), "a.pdf");
    TurnPage(1);
    Open(ThreePages(), "b.pdf");
    TurnPage(2);
    // a.pdf is saved before the question about b.pdf comes, so the Cancel there stops the ending
    // but does not take that save back.
    Run({"command exit", "expect Save changes to a.pdf?", "press Yes", "expect b.pdf", "press Cancel"});
    EXPECT_TRUE(IsTurned(first, 1));
    EXPECT_TRUE(IsWindow(Window()) && IsDocumentDirty());
}

TEST_F(Saving, ACopyOfATabCostsNeitherEditsNorHistory) {
    Open(ThreePages(), "a.pdf");
    TurnPage(2);
    Write("bytes.pdf", TabBytes(0).value_or(""));
    Open(ThreePages(), "b.pdf");
    // Tab 1 has no changes and is expected to give no copy, while tab 0 is copied from the
    // background, since b.pdf is the active one.
    EXPECT_FALSE(SaveTabCopyTo(1, WidePath("none.pdf")));
    ASSERT_TRUE(SaveTabCopyTo(0, WidePath("copy.pdf")));
    EXPECT_TRUE(IsTurned(Path("bytes.pdf"), 2) && IsTurned(Path("copy.pdf"), 2));
    ActivateTab(0);
    EXPECT_TRUE(IsDocumentDirty() && Undo());
    EXPECT_EQ(Read("a.pdf"), ThreePages());
}

TEST_F(Saving, EmailSendsTheSavedFileOrTheLastVersion) {
    const StandInPrograms programs;
    // Plays the system's mail command: it skips the arguments up to --attach and copies the file
    // named behind it, so the test can see what would be sent.
    programs.Add("xdg-email", "while [ \"$1\" != --attach ]; do shift; done; cp \"$2\" '" + Path("sent.pdf") + "'");
    Open(ThreePages());
    TurnPage(1);
    Run({"command email-current-tab", "expect unsaved changes", "press No"});
    EXPECT_TRUE(ui_test::PumpUntil([&] { return Read("sent.pdf") == ThreePages(); }));
    Run({"command email-current-tab", "press Yes"});
    EXPECT_NE(Read("document.pdf"), ThreePages());
    // The program runs on its own, so its copy has to be waited for.
    EXPECT_TRUE(ui_test::PumpUntil([&] { return Read("sent.pdf") == Read("document.pdf"); }));
}

}  // namespace
}  // namespace rireriredor
