/*
 * Runs page commands while two changed documents are open, and checks that each command works on
 * what the tabs show and not on the older files on the disk. Every entry of the table is one test:
 * the same starting state is built, the steps are run, then both tabs and the whole folder are
 * compared with what the entry expects. Where a tab has changed, a single undo must bring back the
 * starting state.
 */
#include <algorithm>
#include <filesystem>
#include <map>

#include "paging.h"

namespace rireriredor {
namespace {

// A.pdf is in front, in another tab stands B.pdf. Both have changes that are not on the disk: A lacks its first page,
// and B's first page is its third. C.pdf is only on the disk.
constexpr char kA[] = "A2 A3 A4 A5", kB[] = "B2 B3 B1 B4";

// The defaults say that nothing changes, so an entry names only what its command alters. The
// members are filled in order: to set c, an entry must also spell out a, b and newFiles.
struct Command {
    const char* name;
    std::vector<std::string> steps;  // DIR stands for the folder
    std::string a = kA, b = kB;      // what the tabs show afterwards
    // Files that the command adds to the folder, by name, with the pages expected in them.
    std::map<std::string, std::string> newFiles{};
    std::string c = "C1 C2";

    // Lets GoogleTest show a failing parameter by its name instead of its raw bytes.
    friend void PrintTo(const Command& command, std::ostream* out) { *out << command.name; }
};

// Page numbers in the steps count the pages as the tab shows them. Pages 1,3 of B.pdf are B2 and
// B1 here, while the file on the disk would give B1 and B3, so the expected text tells which
// source was read. InsertFolder expects C before B because C is moved up, and expects A, the
// document in front, not to be inserted into itself.
const Command kCommands[] = {
    {"InsertFile",
     {"command f-pages-insert-file", "file DIR/C.pdf", "set Location = First page", "press Insert"},
     "C1 C2 A2 A3 A4 A5"},
    {"InsertFileOfATab",
     {"command f-pages-insert-file", "file DIR/B.pdf", "set Pages of the file (blank = all 4) = 1,3",
      "set Location = Before page", "set Page = 2", "press Insert"},
     "A2 B2 B1 A3 A4 A5"},
    {"InsertTheDocumentItself",
     {"command f-pages-insert-file", "file DIR/A.pdf", "set Pages of the file (blank = all 4) = 1-2",
      "set Location = Last page", "press Insert"},
     "A2 A3 A4 A5 A2 A3"},
    {"InsertFolder",
     {"command f-pages-insert-folder", "file DIR", "set Files (in order) = DIR/C.pdf", "press Move Up",
      "set Location = Last page", "press Insert"},
     "A2 A3 A4 A5 C1 C2 B2 B3 B1 B4"},
    {"InsertOpenFiles",
     {"command f-pages-insert-open", "set Location = First page", "press Insert"},
     "B2 B3 B1 B4 A2 A3 A4 A5"},
    {"InsertBlank", {"command f-pages-insert-blank", "set Page = 2", "press Insert"}, "A2 A3  A4 A5"},
    {"IntoAnOpenFile",
     {"command f-pages-insert-into-file", "set Insert into = DIR/B.pdf",
      "set Pages of this document (blank = all) = 1,4", "set At page of that file (0 = end) = 2", "press Insert"},
     kA,
     "B2 A2 A5 B3 B1 B4"},
    {"IntoAnOpenFileAndBack",
     {"command f-pages-insert-into-file", "set Insert into = DIR/B.pdf", "set Open the result in a new tab = off",
      "press Insert", "expect Save it there", "press OK"},
     kA,
     "B2 B3 B1 B4 A2 A3 A4 A5"},
    {"IntoACopyOfAnOpenFile",
     {"command f-pages-insert-into-file", "set Insert into = DIR/B.pdf", "set Pages of this document (blank = all) = 3",
      "set Save result as = DIR/new.pdf", "press Insert"},
     kA,
     kB,
     {{"new.pdf", "B2 B3 B1 B4 A4"}}},
    {"IntoAFileOnDisk",
     {"command f-pages-insert-into-file", "set Insert into = DIR/C.pdf",
      "set Pages of this document (blank = all) = 2-3", "set At page of that file (0 = end) = 1", "press Insert"},
     kA,
     kB,
     {},
     "A3 A4 C1 C2"},
    {"Extract",
     {"command f-pages-extract", "set Pages (e.g. 1-3,7) = 1,3", "press Extract"},
     kA,
     kB,
     {{"A_extract.pdf", "A2 A4"}}},
    {"ExtractEachPage",
     {"command f-pages-extract", "set Pages (e.g. 1-3,7) = 1-2", "set One file per page = on",
      "set Open the extracted file = off", "press Extract", "expect Written 2 file(s)", "press OK"},
     kA,
     kB,
     {{"A_extract_p1.pdf", "A2"}, {"A_extract_p2.pdf", "A3"}}},
    {"Delete", {"command f-pages-delete", "set Pages (e.g. 1-3,7) = 1,4", "press Delete", "press Yes"}, "A3 A4"},
    {"Rotate", {"command f-pages-rotate", "set Pages (e.g. 1-3,7) = 4", "press Rotate"}, "A2 A3 A4 A5@90"},
    {"Move", {"command f-pages-move", "set Move page = 4", "set To position (1-4) = 1", "press Move"}, "A5 A2 A3 A4"},
    {"Watermark",
     {"command f-watermark-add", "set Text = x", "set Rotation (degrees) = 0", "set Pages (blank = all 4) = 2",
      "press Add"},
     "A2 A3x A4 A5"},
    {"BatchPrint",
     {"command f-file-batch-print", "press Print...", "file DIR/paper.pdf", "expect Printed 8 pages from 2 files.",
      "press OK"},
     kA,
     kB,
     {{"A-2.pdf", kA}, {"B-2.pdf", kB}}},
};

class TwoTabs : public Paging, public testing::WithParamInterface<Command> {
  protected:
    // Reads a tab by its index without bringing it to the front, so a check does not disturb which
    // tab is active.
    std::string PagesOfTab(int32_t tab) const {
        EXPECT_TRUE(WriteTabCopy(tab, base::DecodeUtf8(scratch_.Path("tab.pdf"))));
        return PagesOf(scratch_.Path("tab.pdf"));
    }
    // Takes in everything in the folder, so a file that a command leaves behind unexpectedly fails
    // the comparison too.
    std::map<std::string, std::string> Files() const {
        std::map<std::string, std::string> files;
        for (const auto& entry : std::filesystem::directory_iterator(Path("")))
            files[entry.path().filename()] = PagesOf(entry.path());
        return files;
    }
    // A separate place for tab.pdf, which would otherwise turn up in Files().
    const TestFiles scratch_;
};

TEST_P(TwoTabs, ShowAndWriteWhatTheyShould) {
    Write("C.pdf", NumberedPdf("C", 2));
    // The order of opening fixes the indexes: B becomes tab 0 and A tab 1, in front. Each change
    // is made right after opening, while its document is the active one.
    Open(NumberedPdf("B", 4), "B.pdf");
    Run({"command f-pages-move", "set Move page = 1", "set To position (1-4) = 3", "press Move"});
    Open(NumberedPdf("A", 5), "A.pdf");
    Run({"command f-pages-delete", "set Pages (e.g. 1-3,7) = 1", "press Delete", "press Yes"});
    // Stops here if the start is wrong, since all later comparisons build on it.
    ASSERT_EQ(PagesOfTab(1) + " " + PagesOfTab(0), std::string(kA) + " " + kB);

    const Command& command = GetParam();
    std::vector<driver::Step> steps;
    for (const std::string& step : command.steps) {
        // The folder is known only at run time, so the table holds DIR and the real path is put in
        // here.
        steps.emplace_back(std::regex_replace(step, std::regex("DIR"), base::Directory(Path("A.pdf"))));
    }
    Run(steps);
    EXPECT_EQ(PagesOfTab(1), command.a);
    EXPECT_EQ(PagesOfTab(0), command.b);
    std::map<std::string, std::string> files = command.newFiles;
    // The files of both tabs must still hold their original pages, as no command here saves over
    // them. insert() keeps a key that is already there, so an entry in newFiles would win over
    // these.
    files.insert({{"A.pdf", "A1 A2 A3 A4 A5"}, {"B.pdf", "B1 B2 B3 B4"}, {"C.pdf", command.c}});
    EXPECT_EQ(Files(), files);

    // One step back, in the tab that the command has changed, leads to where it began.
    const int32_t changed = command.b == kB ? 1 : 0;
    // Commands such as Extract change neither tab and so leave no step of their own; an undo would
    // take back the move or deletion from the setup.
    if (command.a == kA && command.b == kB) return;
    ActivateTab(changed);
    // Exactly one undo: a command that took two steps would stop halfway and fail. The setup's own
    // change must survive, so A returns to A2 A3 A4 A5 and not to A1.
    Run({"command f-edit-undo"});
    EXPECT_EQ(PagesOfTab(1), kA);
    EXPECT_EQ(PagesOfTab(0), kB);
}

// The names become part of the test names, so they must be unique and made of letters, digits or
// underscores.
INSTANTIATE_TEST_SUITE_P(Commands, TwoTabs, testing::ValuesIn(kCommands),
                         [](const auto& each) { return std::string(each.param.name); });

}  // namespace
}  // namespace rireriredor
