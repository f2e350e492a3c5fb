/*
 * Tests the reader in two ways, on documents made in memory. One way writes three PDFs to files
 * and gives them to a tool in a process of its own, which is judged by how it ends and what it
 * prints. The other drives a reader inside the test process with command strings and then asks the
 * host which commands are checked. Cases in the second way share one reader, so each starts by
 * going back to the hand command.
 */
#include "../forms/sample_form.h"
#include "app/chrome/commands.h"
#include "app/shell/host.h"
#include "app/shell/state.h"
#include "platform/base/process.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

// Two pages with what other programs leave: comments with and without an appearance, a link, a bookmark and a layer.
std::string ReviewedPaper() {
    // References go by position: the first string is object 1, the last is object 14. A string put
    // in between would shift the later numbers. Both pages draw object 5, and object 13 is the
    // layer that the content names as L. Only the square, object 9, has an appearance, object 14;
    // its box of 100 by 80 equals the square's Rect (160-60, 280-200).
    return SmallPdf(
        {"<</Type/Catalog/Pages 2 0 R/Outlines 11 0 R/OCProperties<</OCGs[13 0 R]/D<</Order[13 0 R]>>>>>>",
         "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 400 500]/Resources<</Properties<</L 13 0 R>>"
         "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>",
         "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Annots[6 0 R 7 0 R 8 0 R 9 0 R]>>",
         "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Rotate 270/Annots[10 0 R]>>",
         PdfStreamText(Line(40, 440, "A page of a paper") + Line(40, 425, "with its second line") +
                       "/OC/L BDC 0 .6 0 rg 250 60 100 60 re f EMC"),
         "<</Subtype/Text/F 4/Rect[300 430 320 450]/T(Ann)/Contents(Why?)/C[1 1 0]>>",
         "<</Subtype/Highlight/F 4/Rect[40 437 140 451]/QuadPoints[40 451 140 451 40 437 140 437]/C[1 1 0]>>",
         "<</Subtype/Link/Rect[40 420 140 436]/Border[0 0 0]/Dest[4 0 R/Fit]>>",
         "<</Subtype/Square/F 4/Rect[60 200 160 280]/C[1 0 0]/AP<</N 14 0 R>>>>",
         "<</Subtype/Ink/F 4/Rect[95 95 205 205]/InkList[[100 100 150 200 200 120]]/C[0 0 1]>>",
         "<</First 12 0 R/Last 12 0 R/Count 1>>", "<</Title(Second)/Parent 11 0 R/Dest[4 0 R/Fit]>>",
         "<</Type/OCG/Name(Figure)>>",
         "<</Subtype/Form/BBox[0 0 100 80]/Length 23>>stream\n1 0 0 RG 1 1 98 78 re S\nendstream"});
}

using MixedUse = testing::TestWithParam<const char*>;

// What a walk checks is told in scripts/reader/walk/watch.h.
TEST_P(MixedUse, LosesNothing) {
    const TestFiles files;
    std::vector<std::string> arguments = {GetParam(), "1", "300"};
    for (const std::string& pdf : {ReviewedPaper(), forms::OrderForm(), AwkwardPages()}) {
        // Three arguments are there already, so the files become 3.pdf, 4.pdf and 5.pdf and none
        // overwrites another.
        arguments.push_back(base::EncodeUtf8(files.Write(std::to_string(arguments.size()) + ".pdf", pdf)));
    }
    const base::ProgramResult walk =
        base::RunProgram({.program = READER_TOOL, .arguments = arguments, .timeLimit = std::chrono::minutes(5)});
    EXPECT_TRUE(walk.Succeeded()) << walk.output << walk.errors << "It ended with " << walk.code;
    // A good exit is not enough: a run that never prints this text fails too.
    EXPECT_NE(walk.output.find("check history"), std::string::npos);
}

INSTANTIATE_TEST_SUITE_P(Kinds, MixedUse, testing::Values("--walk", "--walk-papers"));

using Modes = ReaderTest;

TEST_F(Modes, OnlyTheOneChosenLastHasTheMouse) {
    const std::string modes[] = {"f-tool-rectangle", "f-sign-place", "f-home-snapshot", "f-view-marquee",
                                 "f-edit-object"};
    const auto isOn = [](const std::string& id) { return AppHost()->IsChecked(CommandFromId(id.c_str())); };
    Open(ThreePages());
    // Five modes give twenty ordered pairs, because leaving A for B and leaving B for A can go
    // wrong separately.
    for (const std::string& first : modes) {
        for (const std::string& second : modes) {
            if (first == second) continue;
            Run({"command hand", "command " + first, "command " + second});
            EXPECT_TRUE(!isOn(first) && isOn(second) && !isOn("hand")) << first << ", then " << second;
        }
    }
    Run({"command hand"});
    EXPECT_TRUE(isOn("hand"));
}

TEST_F(Modes, LeaveTheClicksOnTheRibbonToIt) {
    Open(ThreePages());
    // The size comes before the search for the button, so the rectangle belongs to the layout that
    // gets the click.
    Run({"size 1600 800"});
    RECT button;
    ASSERT_TRUE(App().chrome.ribbon.FindButtonRect("edit-text", &button));
    const std::string click =
        "click " + std::to_string((button.left + button.right) / 2) + " " + std::to_string(button.top + 10);
    for (const char* mode : {"f-tool-highlight", "f-tool-replace-text", "f-tool-cloud", "f-tool-rectangle",
                             "f-tool-select-annot", "f-sign-place", "f-home-snapshot", "f-view-marquee"}) {
        // Without the hand command, edit-text could still be checked from the pass before, and a
        // click that the mode swallowed would go unnoticed.
        Run({"command hand", std::string("command ") + mode, click});
        EXPECT_TRUE(AppHost()->IsChecked(CommandFromId("f-edit-text"))) << mode;
    }
}

}  // namespace
}  // namespace rireriredor
