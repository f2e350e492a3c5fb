#include <chrono>
#include <sstream>
#include <thread>

#include "app/export/commands/export_commands.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/saving/saving.h"
#include "app/shell/package.h"
#include "engine/api/listings.h"
#include "engine/api/pages.h"
#include "samples.h"

using namespace rireriredor;

namespace {

struct Exporting : ReaderTest {
    std::string WordText(const std::string& name) const { return ReadPackage(Path(name)).Part("word/document.xml"); }

    // The program is started beside the test, so its arguments may arrive late and events are
    // pumped until they do. If they never come, the expectation fails and the empty text keeps the
    // caller from reading an empty optional.
    std::string ArgumentsOf(const std::string& program) const {
        EXPECT_TRUE(ui_test::PumpUntil([&] { return programs.Arguments(program).has_value(); }, 60000));
        return programs.Arguments(program).value_or("");
    }

    const StandInPrograms programs;
};

// Puts the doubtful codes on one line and plain letters "i" on another, so the share of doubtful
// ones is codes / (codes + letters): 10 and 90 give a tenth. The code itself depends on the font,
// "a" for /P and the byte 1 for any other.
std::string WithUnknownCodes(size_t codes, size_t letters, const std::string& font) {
    return SamplePdf({{TextAt(20, 700, std::string(codes, font == "P" ? 'a' : '\1'), font) +
                       TextAt(20, 600, std::string(letters, 'i'))}});
}

}  // namespace

TEST_F(Exporting, EachRowOfTheMenuWritesItsFormatFromTheDocumentAsItIsShown) {
    programs.AddRecorder("xdg-open");
    Open(ThreePages());
    Run({"command f-export-powerpoint 4", "file " + Path("a.pptx"), "expect (3 pages)", "press No"});
    EXPECT_FALSE(IsDocumentDirty());
    ReadPackage(Path("a.pptx")).Part("ppt/slides/slide3.xml");

    SwapPages();
    // The name with a leading dash, quotes and a blank has to survive both the message and the
    // start of another program. The answers "press Yes" and "press No" decide whether the written
    // file is opened. Rows 6 and -1 have no answers behind them, as they lie outside the rows used
    // here and no dialog is expected.
    Run({"command f-export-excel 2", "file " + Path("-b \"c\".xlsx"), "expect Written: " + Path("-b \"c\".xlsx"),
         "press Yes", "command f-export-excel 3", "file " + Path("d.xml"), "press No",  //
         "command f-export-xps 5", "file " + Path("e.xps"), "press No",                 //
         "command f-export-xps 5", "press Cancel", "command f-export-excel 6", "command f-export-excel -1"});
    // Only the first export was answered with Yes, so the recorder has one path, in one piece in
    // spite of its blank and quotes.
    EXPECT_EQ(ArgumentsOf("xdg-open"), Path("-b \"c\".xlsx") + "\n");
    EXPECT_TRUE(Contains(ReadPackage(Path("-b \"c\".xlsx")).Part("xl/worksheets/sheet1.xml"), ">two<"));
    // The pages were swapped after opening, so "two" has to come first although the file on disk
    // still begins with "one".
    EXPECT_LT(Read("d.xml").find(">two<"), Read("d.xml").find(">one<"));
    ReadPackage(Path("e.xps")).Part("Documents/1/Pages/3.fpage");
    EXPECT_TRUE(IsDocumentDirty() && IsEnabled("f-edit-undo"));
}

TEST_F(Exporting, NoOpenDocumentIsReplacedAndAScriptSeesOnlyFailures) {
    Open(ThreePages(), "other.pdf");
    Open(ThreePages());
    // The link has another name than the document in the other tab, so comparing names would not
    // find out that both are the same file.
    std::filesystem::create_symlink(Path("other.pdf"), Path("link.xlsx"));
    for (const auto& [name, reason] :
         {std::pair{"document.pdf", "cannot replace the open document"}, {"link.xlsx", "open in another tab"}}) {
        // The variable names the target, which is why these scripts have no "file" step. It is
        // gone at the end of each round.
        const ScopedVariable target("TR_OFFICE_TARGET", Path(name));
        Run({"command f-export-excel 2", "expect Export to Excel failed.", std::string("expect ") + reason,
             "press OK"});
        EXPECT_TRUE(Read(name) == ThreePages());
    }
    const ScopedVariable target("TR_OFFICE_TARGET", Path("out"));
    // A success shows nothing here, so the script has no answers; the failures above had to be
    // confirmed with OK.
    Run({"command f-export-excel 3"});
    EXPECT_TRUE(base::ParseXml(Read("out")));
}

TEST_F(Exporting, WordGetsTheLayersThatAreShown) {
    const std::string toWord = "command f-export-word 0";
    // Object 4 is a layer that is shown. Object 6 is off, but its usage for printing would turn it
    // on, so "paper" turns up in the export only if the state for print is taken instead of that
    // for the screen. "offer" belongs to no layer and stays whatever is hidden.
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[4 0 R 6 0 R]/D<</OFF[6 0 "
         "R]/AS[<</Event/Print/Category[/Print]"
         "/OCGs[6 0 R]>>]>>>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 300 300]/Contents 5 0 R/Resources"
         "<</Properties<</L 4 0 R/P 6 0 R>>/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
         "<</Type/OCG/Name(Prices)>>",
         PdfStreamText("BT /F 12 Tf 20 200 Td (offer) Tj ET /OC /L BDC BT /F 12 Tf 20 100 Td (secret) Tj ET EMC "
                       "/OC /P BDC BT /F 12 Tf 20 50 Td (paper) Tj ET EMC"),
         "<</Type/OCG/Name(Paper)/Usage<</Print<</PrintState/ON>>>>>>"}));
    Run({toWord, "file " + Path("all.docx"), "expect (1 page)", "press No"});
    EXPECT_TRUE(Contains(WordText("all.docx"), "secret"));
    EXPECT_FALSE(Contains(WordText("all.docx"), "paper"));

    // Hiding happens in the open document alone, without saving, and the next export has to follow
    // it.
    tavro::pdfShowLayer(ActiveDocument(), 1, false);
    Run({toWord, "file " + Path("new.docx"), "expect Written:", "press No"});
    const std::string text = WordText("new.docx");
    EXPECT_TRUE(Contains(text, "offer") && !Contains(text, "secret")) << text;
}

TEST_F(Exporting, WordGetsThePagesAsTheyAreShownWhateverIsOnDisk) {
    const std::string path = Open(ThreePages());
    // The document gets a password and is saved with it. The later export has no step that enters
    // one, so it has to work with what is already open.
    Run({"command f-protect-password", "set #201 = on", "set #202 = a", "set #203 = a", "press Apply on Save",
         "press OK"});
    ASSERT_TRUE(SaveDocument());
    // Swapping comes after saving, so the new order exists only in memory, and then the file is
    // removed as well. An export that read the disk would find neither.
    SwapPages();
    std::filesystem::remove(path);
    Run({"command f-export-word 0", "file " + Path("new.docx"), "expect (3 pages)", "press No"});
    const std::string text = WordText("new.docx");
    EXPECT_LT(text.find(">two<"), text.find(">one<"));
    EXPECT_TRUE(IsDocumentDirty() && IsEnabled("f-edit-undo"));
}

TEST_F(Exporting, OldWordFilesAreConvertedFromTheNewOne) {
    AddOffice(programs);
    Open(ThreePages());
    Run({"command f-export-word 1", "file " + Path("a.doc"), "expect (3 pages)", "press No"});
    EXPECT_TRUE(Contains(WordText("a.doc"), ">three<"));
    const std::string old = Read("a.doc");
    // From here on the converter does not finish by itself within the test, which leaves time to
    // press Cancel. The earlier result has to be kept before that, as it is what the cancelled
    // export must not touch.
    programs.Add("soffice", "sleep 600");
    Run({"command f-export-word 1", "file " + Path("a.doc"), "expect Converting document.pdf", "press Cancel"});
    EXPECT_EQ(Read("a.doc"), old);
}

TEST_F(Exporting, TextWithoutAMappingGoesToWordAsPictures) {
    // /P has signs of the private use area; of /S, a simple TrueType font as subsets have it, nobody says anything.
    for (const char* font : {"P", "S"}) {
        // Nine of 100 letters are less than a tenth and are let pass, and ten of 100 are enough.
        // With 39 and no others all letters are doubtful, but the page has too few of them to
        // judge.
        EXPECT_FALSE(exports::LacksTextMapping(OpenedPdf(WithUnknownCodes(9, 91, font)).document, 5)) << font;
        EXPECT_FALSE(exports::LacksTextMapping(OpenedPdf(WithUnknownCodes(39, 0, font)).document, 5)) << font;
        EXPECT_TRUE(exports::LacksTextMapping(OpenedPdf(WithUnknownCodes(10, 90, font)).document, 5)) << font;
    }
    Open(WithUnknownCodes(40, 60, "S"));
    // The old format can only go on or stop, and Cancel leaves no content in a.doc. The new one
    // offers pictures instead, and Yes puts one into the package.
    Run({"command f-export-word 1", "file " + Path("a.doc"), "expect Continue anyway?", "press Cancel",
         "command f-export-word 0", "file " + Path("a.docx"), "expect as pictures instead?", "press Yes",
         "expect (1 page)", "press No"});
    EXPECT_EQ(Read("a.doc"), "");
    ReadPackage(Path("a.docx")).Part("word/media/image1.png");
}

TEST_F(Exporting, SheetsTellWhatTheyLackOfTheirPages) {
    const std::string lost = "expect Page 1 has letters that do not say which characters they are";
    Open(WithUnknownCodes(10, 90, "S"));
    // Sheets are written without a question, and the loss is told together with the result. The
    // page has just the tenth of doubtful letters that is needed for it.
    Run({"command f-export-excel 2", "file " + Path("a.xlsx"), lost, "press No",  //
         "command f-export-excel 3", "file " + Path("a.xml"), lost, "press No"});
    ReadPackage(Path("a.xlsx")).Part("xl/media/image1.png");
    Open(SamplePdf({{""}}), "empty.pdf");
    Run({"command f-export-excel 3", "file " + Path("empty.xml"), "expect (1 page)", "press No"});
    EXPECT_TRUE(Contains(Read("empty.xml"), "<Table></Table>"));
}

TEST_F(Exporting, PagesThatTheirDiskNoLongerHasAreTold) {
    const std::string pages = PagesPdf(std::vector<TestPage>(60, {"0 0 1 rg 0 0 9 9 re f", {}}));
    // Too large for the memory
    const std::string path = Open(pages + std::string(97 << 20, ' ') + pages.substr(pages.rfind("startxref")));
    int32_t looks = 0;
    // The file is cut to 1000 bytes at the thirtieth call, in the middle of the export, so pages
    // before that may be whole and the message names a range that ends with page 60.
    SetWorkProbe([&] {
        if (++looks == 30) std::filesystem::resize_file(path, 1000);
    });
    Run({"command f-export-powerpoint 4", "file " + Path("a.pptx"), "expect to 60 may have gaps", "press No"});
    // The probe refers to local variables of this test and must not outlive them.
    SetWorkProbe({});
    base::WriteFileSafely(Path("old"), "precious");
    // Now the damage is known before the export starts, so it is refused and the existing target
    // keeps its content.
    for (const char* command : {"command f-export-word 0", "command f-export-excel 2", "command f-export-powerpoint 4"})
        Run({command, "file " + Path("old"), "expect has been changed by another program", "press OK"});
    EXPECT_EQ(Read("old"), "precious");
}

TEST_F(Exporting, GoesOnBehindAWindowThatStopsIt) {
    std::vector<TestPage> pages(400, {"0 0 1 rg 0 0 300 300 re f", {}});
    Open(PagesPdf(pages));
    const std::string old = Path("old");
    SetWorkProbe([] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); });  // so that somebody can cancel it
    for (const char* command : {"command f-export-word 0", "command f-export-excel 2", "command f-export-powerpoint 4",
                                "command f-export-xps 5"}) {
        // Each command gets a fresh target, so what one of them does to it cannot hide what the
        // next one does.
        base::WriteFileSafely(old, "precious");
        Run({command, "file " + old, "expect Exporting page ", "press Cancel"});
        EXPECT_EQ(Read("old"), "precious") << command;
    }
    SetWorkProbe({});
}

TEST(ExportNames, TheProposalStandsBesideTheDocument) {
    // Only a ".pdf" at the end is replaced. The dot of a folder, as in "/a.b/notes", and the "03"
    // of a date are no such ending, and a name that is nothing but ".pdf" is kept whole. Without a
    // path the name is "Document".
    const std::pair<const char16_t*, const char16_t*> cases[] = {{u"/a.b/report.final.pdf", u"/a.b/report.final.xlsx"},
                                                                 {u"/a.b/notes", u"/a.b/notes.xlsx"},
                                                                 {u"/Auszug 31.03", u"/Auszug 31.03.xlsx"},
                                                                 {u"/a/.pdf", u"/a/.pdf.xlsx"},
                                                                 {u"", u"Document.xlsx"}};
    for (const auto& [path, name] : cases)
        EXPECT_EQ(exports::DefaultExportFileName(path, exports::OfficeTarget::Excel), name);
}
