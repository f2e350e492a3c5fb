/*
 * Tests what printing puts on paper. Printing into a file goes through the print dialog by steps
 * of Run, and other programs then judge the file: pdftoppm its colours, pdftotext its words and
 * their places, qpdf its page count. For a printer the tests call PrintPages with a PrintChoice,
 * while a PrintService object plays the printer and keeps the jobs it got; it has to live while
 * the job is sent.
 */
#include <sys/resource.h>

#include <cmath>
#include <sstream>

#include "app/shell/dialogs/progress.h"
#include "app/shell/documents/printing/printing.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "platform/ui/printing.h"
#include "platform/ui/window.h"
#include "print_service.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

class Printing : public ReaderTest {
  protected:
    // Of the middle of a printed page, as another renderer sees it: 'r', 'g', 'b' or 'w'.
    char ColourOf(const std::string& name, int page) const {
        // The page is drawn as 9 by 9 pixels of three bytes. Of these 81 pixels the middle one has
        // 40 behind it, so it starts 41 * 3 = 123 bytes before the end; counting from there spares
        // reading the header.
        const std::string number = std::to_string(page);
        const std::string image =
            Judge({"pdftoppm", "-f", number, "-l", number, "-scale-to-x", "9", "-scale-to-y", "9", Path(name)});
        const std::string_view pixel = std::string_view(image).substr(image.size() - 41 * 3, 3);
        const auto isFull = [&](size_t channel) { return static_cast<uint8_t>(pixel[channel]) > 200; };
        // Red and green above 200 together count as white, and a pixel with neither counts as
        // blue, so black comes out as 'b' as well.
        return isFull(0) && isFull(1) ? 'w' : isFull(0) ? 'r' : isFull(1) ? 'g' : 'b';
    }
    bool HasPages(const std::string& name, int count) const {
        return Judge({"qpdf", "--show-npages", Path(name)}) == std::to_string(count) + "\n";
    }
};

// The text of flags goes in behind /F and may bring further keys along, as in "4/CA 0.9". Flag 4
// is the one for print. The green square covers the middle of a page of 612 by 792, the point that
// ColourOf looks at.
std::string Square(const std::string& flags) {
    return "/Annots[<</Subtype/Square/Rect[100 100 500 700]/IC[0 1 0]/F " + flags + ">>]";
}

TEST_F(Printing, PrintsWhatIsUnsavedAndAnnotationsByTheirFlags) {
    // Once page 1 is deleted, the red page and the two squares are pages 1 to 3, which gives r, g
    // and w: the last square lacks the flag for print and is named in the message. The deletion is
    // not saved, so the paper must follow the document in memory.
    Open(PagesPdf({{}, {"1 0 0 rg 0 0 612 792 re f", ""}, {"", Square("4")}, {"", Square("0")}}));
    {
        const EditScope scope(u"Delete Pages");
        tavro::pdfDeletePage(ActiveDocument(), 1);
    }
    std::u16string said;
    forms::SayInPassing.Offer([&](const std::u16string& text) { said = text; });
    Run({"key Ctrl+P", "file " + Path("paper.pdf"), "expect Shown, but not printed:\n    comments on page 3",
         "press OK"});
    EXPECT_NE(said.find(u"paper.pdf"), said.npos) << "nobody says where it is";
    EXPECT_TRUE(HasPages("paper.pdf", 3));
    EXPECT_EQ((std::string{ColourOf("paper.pdf", 1), ColourOf("paper.pdf", 2), ColourOf("paper.pdf", 3)}), "rgw");
    Run({"command f-comments-hide-all", "key Ctrl+P", "file " + Path("plain.pdf")});
    EXPECT_EQ(ColourOf("plain.pdf", 2), 'w');
}

TEST_F(Printing, IntoAFileReplacesNoOpenDocument) {
    // The document opened last is the active one, so the two files are refused for different
    // reasons. Only page 2 is chosen, so a file that was replaced after all would have one page
    // and not three.
    const std::string shown = Open(ThreePages(), "shown.pdf"), other = Open(ThreePages(), "other.pdf");
    for (const auto& [file, reason] :
         {std::pair(other, "cannot replace the open document"), {shown, "in another tab"}}) {
        Run({"key Ctrl+P", "press Options >>", "press Pages from", "set Pages from = 2", "set to = 2", "file " + file,
             std::string("expect ") + reason, "press OK"});
    }
    EXPECT_TRUE(HasPages("shown.pdf", 3) && HasPages("other.pdf", 3));
}

// Many forms are made without the flag that would print their fields.
TEST_F(Printing, WhatWasFilledInIsOnPaperAndButtonsAndHintsAreNot) {
    // An open dictionary, which each field completes. Field a is filled in; b still has its
    // default value, a hint; c is read-only; d is a push button (65536); e is read-only as well,
    // but has a calculation, so its value is a result and has to be printed.
    const std::string widget = "<</Subtype/Widget/DA(/Helv 12 Tf 0 g)/F 0/Rect[100 500 200 520]/T";
    Open(PagesPdf({{"", "/Annots[" + widget + "(a)/FT/Tx/V(filled)>>" + widget + "(b)/FT/Tx/V(hint)/DV(hint)>>" +
                            widget + "(c)/FT/Tx/Ff 1/V(note)>>" + widget + "(d)/FT/Btn/Ff 65536/MK<</CA(Reset)>>>>" +
                            widget + "(e)/FT/Tx/Ff 1/V(total)/AA<</C<</S/JavaScript/JS(1)>>>>>>]"}}));
    Run({"key Ctrl+P", "file " + Path("paper.pdf")});
    const std::string text = TextOfPdf(Path("paper.pdf"));
    for (const char* seen : {"filled", "total"}) EXPECT_NE(text.find(seen), text.npos) << text;
    for (const char* kept : {"hint", "note", "Reset"}) EXPECT_EQ(text.find(kept), text.npos) << text;
}

TEST_F(Printing, SaysThatOtherLayersArePrintedThanAreShown) {
    // The layer is off by default, but its usage for print says ON, and the catalog applies that
    // to the print event. So the screen shows an empty page and the paper a red one, and the user
    // is asked first.
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[5 0 R]/D<</OFF[5 0 R]/AS[<</Event/Print"
         "/Category[/Print]/OCGs[5 0 R]>>]>>>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R/Resources<</Properties<</A 5 0 R>>>>>>",
         PdfStreamText("/OC /A BDC 1 0 0 rg 0 0 612 792 re f EMC"),
         "<</Type/OCG/Name(For paper)/Usage<</Print<</PrintState/ON>>>>>>"}));
    Run({"key Ctrl+P", "file " + Path("paper.pdf"), "expect For paper", "press Cancel"});
    EXPECT_EQ(Read("paper.pdf"), "");
    Run({"key Ctrl+P", "file " + Path("paper.pdf"), "press OK"});
    EXPECT_EQ(ColourOf("paper.pdf", 1), 'r');
}

TEST_F(Printing, PrintsARangeInTheChosenOrder) {
    const auto page = [](const std::string& colour) { return TestPage{colour + " rg 0 0 612 792 re f", ""}; };
    // Pages 2 to 4 are red, green and blue, so reversed they come out as b, g, r. The empty pages
    // at both ends would show a range that is off by one as w.
    Open(PagesPdf({{}, page("1 0 0"), page("0 1 0"), page("0 0 1"), {}}));
    Run({"command print", "press Options >>", "press Pages from", "set Pages from = 2", "set to = 4",
         "set Reverse = on", "file " + Path("paper.pdf")});
    EXPECT_TRUE(HasPages("paper.pdf", 3));
    EXPECT_EQ((std::string{ColourOf("paper.pdf", 1), ColourOf("paper.pdf", 2), ColourOf("paper.pdf", 3)}), "bgr");
}

TEST_F(Printing, AFileHasRealPagesAsTheyArePrinted) {
    // A field without the flag for print, one with it, and content that leaves its own coordinate system behind.
    const std::string field = "<</Subtype/Widget/FT/Tx/T(a)/V(typed)/DA(/F 12 Tf 0 g)/Rect[100 500 200 520]/F ";
    // The content of page 2 opens a q that it never closes and leaves a doubled scale behind,
    // which must not disturb the square. At an opacity of 0.9 over red the middle has about 0.9 *
    // 255 = 229 green and 25 red, which ColourOf reads as g.
    Open(PagesPdf({{Line(72, 700, "small print", 4), "/Rotate 90"},
                   {"q 2 0 0 2 100 100 cm 1 0 0 rg 0 0 300 300 re f", Square("4/CA 0.9")},
                   {Line(72, 700, "three"), "/Annots[" + field + "4>>" + field + "0/Rect[100 100 200 120]>>]"}}));
    Run({"command print", "press Options >>", "set Copies = 2", "file " + Path("paper.pdf")});
    EXPECT_TRUE(IsSoundPdf(Path("paper.pdf")));
    EXPECT_TRUE(HasPages("paper.pdf", 6));
    const std::string text = TextOfPdf(Path("paper.pdf"));
    EXPECT_EQ(text.find("small print"), 0u) << text;
    EXPECT_NE(text.find("three"), text.rfind("three")) << text;
    EXPECT_EQ(ColourOf("paper.pdf", 2), 'g');
    EXPECT_NE(Judge({"pdfinfo", Path("paper.pdf")}).find("rot:        90"), std::string::npos);
    // What was an annotation has to be page content now.
    EXPECT_EQ(Read("paper.pdf").find("/Annots"), std::string::npos);
}

// What the layer "Costs" hides: words in the middle of a line, a picture that only it uses, a form that is on it, and a
// part of one that is not. It also clips, and turns on what shows while it is off.
TEST_F(Printing, WhatALayerHidesStaysAtHome) {
    const std::string form = "/Type/XObject/Subtype/Form/BBox[0 0 612 792]/Resources 5 0 R";
    // Object 6 is the hidden layer, 7 is shown, and 8 shows while 6 is off. Each of cost-a to
    // cost-f marks another hiding place: a replacement text, a string, a string behind a change of
    // colour, the six grey pixels of the picture, a whole form and a part of a form.
    Open(SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R 7 0 R]/D<</OFF[6 0 R]>>>>>>",
         "<</Type/Pages/Count 1/Kids[3 0 R]>>",
         "<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Resources 5 0 R/Contents 4 0 R>>",
         PdfStreamText("BT /F 20 Tf 72 700 Td (before ) Tj /OC /Off BDC /Span <</ActualText(cost-a)>> BDC (cost-b) Tj "
                       "EMC 0 1 0 rg (cost-c ) Tj EMC (behind) Tj ET\n"
                       "q /OC /Off BDC 72 500 100 50 re W f /Picture Do EMC 0 510 600 20 re f Q\n"
                       "/OC /Else BDC BT /F 20 Tf 72 400 Td (instead) Tj ET EMC /OnOff Do /Mixed Do"),
         "<</Font<</F 12 0 R>>/Properties<</Off 6 0 R/On 7 0 R/Else 8 0 R>>"
         "/XObject<</Picture 9 0 R/OnOff 10 0 R/Mixed 11 0 R>>>>",
         "<</Type/OCG/Name(Costs)>>", "<</Type/OCG/Name(Plan)>>", "<</Type/OCMD/OCGs[6 0 R]/P/AllOff>>",
         PdfStreamText("cost-d",
                       "/Type/XObject/Subtype/Image/Width 6/Height 1/BitsPerComponent 8"
                       "/ColorSpace/DeviceGray"),
         PdfStreamText(Line(72, 300, "cost-e"), form + "/OC 6 0 R"),
         PdfStreamText("/OC /Off BDC " + Line(72, 200, "cost-f") + "EMC /OC /On BDC " + Line(200, 200, "shown") + "EMC",
                       form),
         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"}));
    Run({"command print", "file " + Path("paper.pdf")});
    EXPECT_TRUE(IsSoundPdf(Path("paper.pdf")));
    const auto picture = [](const std::string& path) { return Judge({"pdftoppm", "-r", "72", path}); };
    // Leaving out hidden words must not move or recolour what follows: the room they took, and the
    // colour and the clip set among them, still count. So both files have to give the same
    // picture.
    EXPECT_TRUE(picture(Path("paper.pdf")) == picture(Path("document.pdf")));
    // Unpacks the streams, since a word left in packed data would not be found.
    const std::string unpacked = Judge({"qpdf", "--qdf", "--object-streams=disable", Path("paper.pdf"), "-"});
    for (const char* hidden : {"cost", "Cost", "/OCG"}) EXPECT_EQ(unpacked.find(hidden), std::string::npos) << hidden;
}

TEST_F(Printing, AFileHasThePaperThatWasChosen) {
    // The same word in the corner that is seen at the top left, 60 points from both edges.
    const std::string a4 = "/MediaBox[0 0 595 842]";
    // Seen from the top left, each word starts at 60 and has its baseline at 72: 842 - 770 on page
    // 1; 110 - 50 and 692 - 620 within the crop box of page 2; the offsets 60 and 72 on the turned
    // page.
    Open(PagesPdf({{Line(60, 770, "corner", 12), a4},
                   {"1 0 0 rg 0 0 612 792 re f 0 g " + Line(110, 620, "corner", 12), "/CropBox[50 92 562 692]"},
                   {"0 1 -1 0 72 60 cm " + Line(0, 0, "corner", 12), a4 + "/Rotate 90"}}));
    // Gives for each page its size and then the left and the lower edge of its word, rounded to
    // points. sscanf returns how many values it read, so other lines match neither pattern.
    const auto corners = [&](const std::string& name) {
        std::string found;
        std::istringstream lines(Judge({"pdftotext", "-bbox", Path(name), "-"}));
        for (std::string line; std::getline(lines, line);) {
            double a = 0, b = 0, c = 0, d = 0;
            if (std::sscanf(line.c_str(), " <page width=\"%lf\" height=\"%lf\"", &a, &b) == 2)
                found += std::to_string(std::lround(a)) + "x" + std::to_string(std::lround(b)) + ": ";
            if (std::sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"", &a, &b, &c,
                            &d) == 4)
                found += std::to_string(std::lround(a)) + " " + std::to_string(std::lround(d)) + "\n";
        }
        return found;
    };
    Run({"command print", "file " + Path("own.pdf")});
    EXPECT_EQ(corners("own.pdf"), "595x842: 60 74\n612x792: 110 174\n595x842: 60 74\n");
    // Those of the paper's size keep theirs.
    Run({"command print", "press Properties", "set Page size = A4", "press OK", "file " + Path("a4.pdf")});
    EXPECT_EQ(corners("a4.pdf"), "595x842: 60 74\n595x842: 77 168\n842x595: 60 74\n");
    EXPECT_TRUE(IsSoundPdf(Path("a4.pdf")));
    EXPECT_EQ(ColourOf("a4.pdf", 2), 'r');
    Run({"command print", "press Properties", "set Page size = A5", "press OK", "file " + Path("a5.pdf")});
    // The numbers fit a margin of 10 points. On A5, 420 wide, page 1 shrinks by 400 / 595 = 0.67,
    // so its word starts at 10 + 60 * 0.67 = 50. Of page 2 the crop box, 512 wide, is what is
    // scaled: 400 / 512 = 0.78, and 10 + 60 * 0.78 = 57.
    EXPECT_EQ(corners("a5.pdf"), "420x595: 50 65\n420x595: 57 121\n595x420: 55 60\n");
}

TEST_F(Printing, AFileCanBeGrey) {
    Open(PagesPdf({{"1 0 0 rg 0 0 612 792 re f", ""}}));
    const int32_t page = 1;
    std::string bytes;
    const tavro::TPrintSheet sheet{.isGray = true};
    const auto take = [&](std::string_view piece) { return !bytes.append(piece).empty(); };
    EXPECT_TRUE(WritePrintedPages(ActiveDocument(), {&page, 1}, take, &sheet));
    Write("grey.pdf", bytes);
    const std::string image = Judge({"pdftoppm", "-r", "5", Path("grey.pdf")});
    // At 5 dots per inch the page has about 43 by 55 = 2365 pixels, so a pixel 1000 before the end
    // lies well inside. Equal channels mean grey, and a value below 200 shows that the red did not
    // turn white.
    const uint8_t* middle = reinterpret_cast<const uint8_t*>(image.data()) + image.size() - 3 * 1000;
    EXPECT_EQ(middle[0], middle[1]);
    EXPECT_EQ(middle[1], middle[2]);
    EXPECT_LT(middle[0], 200);
}

TEST_F(Printing, CountsWhatAFullDiskDoesNotTake) {
    Open(ThreePages());
    Write("paper.pdf", "the old one");
    rlimit before, small;
    getrlimit(RLIMIT_FSIZE, &before);
    small = {500, before.rlim_max};
    // The limit of 500 bytes plays the full disk and holds only from the dialog to the message.
    // The hard limit stays as it was, or the old value could not be set again. The older file has
    // to survive the failed job.
    Run({"command print", [&] { setrlimit(RLIMIT_FSIZE, &small); }, "file " + Path("paper.pdf"),
         "expect Printed 0 of 3 pages; 3 failed.", [&] { setrlimit(RLIMIT_FSIZE, &before); }, "press OK"});
    EXPECT_EQ(Read("paper.pdf"), "the old one");
}

TEST_F(Printing, SaysWhenTheJobCannotBeStarted) {
    Open(ThreePages());
    Run({"command print", "file " + Path("no/folder.pdf"), "expect Printed 0 of 3 pages; 3 failed.", "press OK"});
    EXPECT_FALSE(IsDocumentDirty());
}

// Upright A4, of which this printer needs more on the right.
PrintChoice OnPaper(std::function<std::vector<int32_t>(int32_t)> pages) {
    PrintChoice choice;
    choice.printer = u"paper";
    choice.options = {{"sides", "two-sided-long-edge"}};
    choice.pages = std::move(pages);
    // Leaves 595 - 10 - 85 = 500 by 842 - 10 - 10 = 822 points for print.
    choice.paper = {.width = 595, .height = 842, .left = 10, .top = 10, .right = 85, .bottom = 10};
    return choice;
}
std::vector<int32_t> AllPages(int32_t count) {
    std::vector<int32_t> pages;
    for (int32_t page = 1; page <= count; ++page) pages.push_back(page);
    return pages;
}

TEST_F(Printing, APrinterGetsTheDocumentLaidOutForItsPaper) {
    Open(PagesPdf({{Line(100, 700, "own", 12), "/MediaBox[0 0 595 842]"},
                   {Line(100, 500, "wide", 12), "/MediaBox[0 0 842 595]"},
                   {Line(100, 1400, "fitted", 12), "/MediaBox[0 0 1000 1644]"}}));
    PrintService service;
    PrintChoice choice = OnPaper(AllPages);
    std::pair<int32_t, int32_t> heard;
    const PrintOutcome outcome = PrintPages(ActiveDocument(), choice, u"Pläne.pdf", [&](int32_t done, int32_t count) {
        heard = {done, count};
        return true;
    });
    EXPECT_EQ(heard, std::pair(3, 3));
    EXPECT_EQ(outcome.printed, 3) << base::EncodeUtf8(outcome.problem);
    const std::vector<PrintService::Job> jobs = service.Jobs();
    ASSERT_EQ(jobs.size(), 1u);
    std::map<std::string, std::string> job = jobs[0].attributes;
    EXPECT_EQ(job["job-name"], "Pläne.pdf");
    EXPECT_EQ(job["sides"], "two-sided-long-edge");
    // The pages are already laid out for the paper, so the printer must not scale them once more.
    EXPECT_EQ(job["print-scaling"], "none");
    Write("job.pdf", job["document"]);
    EXPECT_TRUE(IsSoundPdf(Path("job.pdf")));
    std::string places;
    std::istringstream lines(Judge({"pdftotext", "-bbox", Path("job.pdf"), "-"}));
    for (std::string line; std::getline(lines, line);) {
        double a = 0, b = 0, c = 0, d = 0;
        if (std::sscanf(line.c_str(), " <page width=\"%lf\" height=\"%lf\"", &a, &b) == 2)
            places += std::to_string(std::lround(a)) + "x" + std::to_string(std::lround(b)) + ": ";
        if (std::sscanf(line.c_str(), " <word xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"", &a, &b, &c, &d) ==
            4)
            places += std::to_string(std::lround(a)) + " " + std::to_string(std::lround(d)) + "\n";
    }
    // The first page has the paper's size and keeps its place in spite of the margins. The second
    // has it too once it is turned, so 100 from its left edge becomes 842 - 100 = 742. The third
    // is halved, as 500 / 1000 = 822 / 1644 = 0.5, and its word starts at 10 + 100 * 0.5 = 60.
    EXPECT_EQ(places, "595x842: 100 144\n595x842: 86 742\n595x842: 60 133\n");
}

TEST_F(Printing, ARefusedJobIsToldWithItsReason) {
    Open(ThreePages());
    PrintChoice choice = OnPaper(AllPages);
    const auto print = [&] {
        return PrintPages(ActiveDocument(), choice, u"a", [](int32_t, int32_t) { return true; });
    };
    {
        // This service refuses jobs, and the block ends it before the next one starts.
        const PrintService service(false);
        const PrintOutcome outcome = print();
        EXPECT_EQ(outcome.failed, 3);
        EXPECT_EQ(outcome.problem, u"Under repair.");
    }
    PrintService service;
    EXPECT_EQ(print().printed, 3);
    service.End();
    const PrintOutcome outcome = print();
    EXPECT_EQ(outcome.failed, 3);
    EXPECT_EQ(outcome.problem, u"The print service does not answer.");
}

TEST_F(Printing, ACancelledJobDoesNotReachThePrinter) {
    Open(ThreePages());
    const PrintService service;
    PrintChoice choice = OnPaper(AllPages);
    int steps = 0, last = 0;
    // Counts the calls of a job that runs through. Below, 0 allowed calls stop a job at its first
    // call, and last - 1 at its last.
    const auto countSteps = [&](int32_t, int32_t) { return ++steps > 0; };
    EXPECT_EQ(PrintPages(ActiveDocument(), choice, u"a", countSteps).printed, 3);
    last = steps;
    for (const int allowed : {0, last - 1}) {  // while the job is made, and while it is sent
        steps = 0;
        EXPECT_TRUE(
            PrintPages(ActiveDocument(), choice, u"a", [&](int32_t, int32_t) { return ++steps <= allowed; }).aborted)
            << allowed;
    }
    const std::vector<PrintService::Job> jobs = service.Jobs();
    // Three jobs were begun, but the one stopped at once never got to the service. The one stopped
    // during sending did, so it has to be cancelled there.
    ASSERT_EQ(jobs.size(), 2u);
    EXPECT_FALSE(jobs[0].isCancelled);
    EXPECT_TRUE(jobs[1].isCancelled);
}

TEST_F(Printing, ACancelledJobLeavesNothing) {
    // So many pages that the job is still running when the cancel comes. CancelWork is called
    // before the command, since Run carries the printing out.
    Open(PagesPdf(std::vector<TestPage>(12000)));
    CancelWork();
    Run({"command print", "file " + Path("paper.pdf")});
    EXPECT_FALSE(base::FileExists(Path("paper.pdf")));
    EXPECT_TRUE(IsWindowEnabled(Window()));
}

}  // namespace
}  // namespace rireriredor
