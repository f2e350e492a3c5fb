/*
 * Times a real reader window on PDF files that READER_TEST_FOLDER and READER_TEST_FILE name, and
 * skips a test when its variable is not set. The tests send keys, pointer moves and direct calls
 * to the application, then force a repaint so that painting is part of the time. Most figures are
 * printed for a person to compare. Only a blocked step, a slow scroll step, a high memory peak or
 * a run that opened nothing fails.
 */
#include <sys/resource.h>
#include <iostream>

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <thread>

#include "app/shell/documents/tabs/document_facts.h"
#include "app/shell/navigation/links.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/package.h"
#include "app/shell/window/bands.h"
#include "platform/base/system.h"
#include "reader.h"

// Runs on files that the environment names; they say what kept the window waiting.
namespace rireriredor {
namespace {

// Runs the step at once on the calling thread and gives the elapsed time by a monotonic clock,
// waits included.
template <class Step>
int Milliseconds(const Step& step) {
    const uint64_t begin = base::MonotonicMilliseconds();
    step();
    return static_cast<int>(base::MonotonicMilliseconds() - begin);
}

// Processor time of the calling thread alone, so sleeping and waiting for a turn do not count.
// Parts of a millisecond are cut off: 1 s and 250999999 ns give 1250.
long ThreadMilliseconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return time.tv_sec * 1000 + time.tv_nsec / 1000000;
}

// Linux gives ru_maxrss in KiB, hence the division. It is a high-water mark of the whole process
// and never falls, so tests that ran earlier in the same process are in it too.
long PeakMiB() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss / 1024;
}

// Nobody is there to answer a question or to read a complaint.
void DismissDialogs(HWND, UINT, UINT_PTR, DWORD) {
    // A modal dialog disables its owner, so Escape is sent only while the main window is disabled.
    // Otherwise it would reach the document and could end a step that is being measured.
    if (!IsWindowEnabled(App().window.main)) ui_test::Key(VK_ESCAPE);
}

// All files of READER_TEST_FOLDER, of any kind, are opened in one run, looked through and closed.
TEST(Measure, EveryFileOfAFolder) {
    const char* folder = std::getenv("READER_TEST_FOLDER");
    if (!folder) GTEST_SKIP() << "READER_TEST_FOLDER is not set";
    std::vector<std::string> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) files.push_back(entry.path().string());
    // A directory is listed in no fixed order; sorting makes the output of two runs comparable.
    std::ranges::sort(files);

    Reader reader;
    // Without a window the system picks the timer's id, which KillTimer needs later. The callback
    // comes through the message loop, so it also runs inside the loop of a modal dialog that holds
    // up a step.
    const UINT_PTR timer = SetTimer(nullptr, 0, 20, DismissDialogs);
    // A step of 500 ms is printed but passes; one of 2000 ms fails, and the run still goes on to
    // the next step.
    constexpr int kNoticed = 400, kBlocked = 2000;
    int opened = 0;
    for (const std::string& file : files) {
        const auto timed = [&](const char* step, const auto& run) {
            const int took = Milliseconds([&] {
                run();
                UpdateWindow(reader.main);
            });
            if (took > kNoticed) std::fprintf(stderr, "%s: %s took %d ms\n", file.c_str(), step, took);
            EXPECT_LT(took, kBlocked) << file;
        };
        timed("opening", [&] { OpenDocument(base::DecodeUtf8(file)); });
        reader.WaitForFocus();
        // Each round closes its tab at the end, so no tab here means that this file did not open.
        if (!TabCount()) {
            std::fprintf(stderr, "%s: not opened\n", file.c_str());
            continue;
        }
        ++opened;
        if (const int32_t missing = FileOf().missingPages) {
            std::fprintf(stderr, "%s: %d pages are missing\n", file.c_str(), missing);
        }
        const RECT& area = App().window.documentArea;
        // The height alternates between 41 and 40 pixels below the top from one opened file to the
        // next, so that the pointer really moves.
        timed("pointing",
              [&] { ui_test::MoveMouse(reader.main, (area.left + area.right) / 2, area.top + 40 + opened % 2); });
        timed("the last page", [&] { ui_test::Key(VK_END); });
        timed("zoom", [&] { ui_test::Key(VK_OEM_PLUS, ui_test::kControl); });
        timed("rotation", [&] { ui_test::Key(VK_OEM_PLUS, ui_test::kControl | ui_test::kShift); });
        timed("the largest zoom", [&] { AppHost()->SetZoomPercent(800); });
        timed("select all", [&] { ui_test::Key('A', ui_test::kControl); });
        timed("copy", [&] { ui_test::Key('C', ui_test::kControl); });
        timed("find", [&] { AppHost()->FindText(u"e"); });
        // The search for "e" was only started, so closing may have to end it while it still runs.
        timed("closing", [&] { CloseTab(App().tabs.active); });
    }
    KillTimer(nullptr, timer);
    std::fprintf(stderr, "%d of %zu files opened, at most %ld MiB\n", opened, files.size(), PeakMiB());
    EXPECT_GT(opened, 0);
}

// Through all of READER_TEST_FILE at 60 steps a second, half a page or more at a time.
TEST(Measure, EditingAFile) {
    const char* file = std::getenv("READER_TEST_FILE");
    if (!file) GTEST_SKIP() << "READER_TEST_FILE is not set";
    Reader reader;
    ASSERT_TRUE(OpenDocument(base::DecodeUtf8(file)));
    // The middle page keeps its number through the rounds while each round deletes one page. With
    // 10 pages it is page 5, and page 6 is deleted from 10, then 9, then 8 pages.
    GoToPage(PageCount() / 2);
    const int32_t page = CurrentPage();
    const tavro::Handle document = ActiveDocument();
    const auto measure = [&](const char* name, int32_t touched, const std::function<void(EditScope&)>& change) {
        // The condition never holds, so this pumps messages for the full 300 ms and lets work left
        // by the previous change finish outside the measurement.
        ui_test::PumpUntil([] { return false; }, 300);
        const uint64_t begin = base::MonotonicMilliseconds();
        {
            // The inner block ends the scope before the clock is read again, so what its
            // destructor does counts as scope time.
            EditScope scope(u"Edit", touched);
            change(scope);
        }
        const uint64_t closed = base::MonotonicMilliseconds();
        ui_test::PumpUntil([&] { return IsPictureCurrent(CurrentPage()); });
        UpdateWindow(reader.main);
        std::cout << name << ": scope " << closed - begin << " ms, shown after "
                  << base::MonotonicMilliseconds() - begin << " ms\n";
    };
    for (int32_t round = 1; round <= 3; ++round) {
        measure("mark", page, [&](EditScope&) {
            tavro::EditPage(document, page);
            tavro::pdfSquareAnnot(document, 100, 600, 40, 40, 1, 0xFF, 0xFF, 0, {}, {}, {});
            tavro::pdfCloseOpenPage(document);
        });
        // A cancelled scope shows what the scope costs without any change, to set the others
        // against.
        measure("nothing", 0, [](EditScope& scope) { scope.Cancel(); });
        measure("rotate", page,
                [&](EditScope&) { tavro::pdfSetPageRotation(tavro::GetPageHandle(document, page), 90 * round); });
        measure("move", 0, [&](EditScope&) { tavro::pdfMovePage(document, page, page + 1); });
        measure("delete", 0, [&](EditScope&) { tavro::pdfDeletePage(document, page + 1); });
    }
}

TEST(Measure, ScrollingThroughAFile) {
    const char* file = std::getenv("READER_TEST_FILE");
    if (!file) GTEST_SKIP() << "READER_TEST_FILE is not set";
    Reader reader;
    const ApplicationState& app = App();
    ASSERT_TRUE(OpenDocument(base::DecodeUtf8(file)));
    // At least 400 pixels a step, and more in long files to hold them to about 2000 steps: a range
    // of 100000 takes 250 steps of 400, one of 2000000 takes 2000 steps of 1000.
    const int32_t distance = std::max(app.view.ScrollMax() / 2000, 400);
    std::vector<int> steps;
    int incomplete = 0;
    long mostWork = 0;  // on a busy machine a step also waits for its turn
    while (app.document.scroll < app.view.ScrollMax()) {
        const long before = ThreadMilliseconds();
        steps.push_back(Milliseconds([&] {
            ScrollBy(distance);
            // The answer is not used; the lookup adds the work that a pointer resting over the
            // page would cause.
            LinkTargetAt(app.window.documentArea.right - app.ViewWidth() / 2, app.window.documentArea.top + 100);
            UpdateWindow(reader.main);
            ui_test::Pump();
        }));
        mostWork = std::max(mostWork, ThreadMilliseconds() - before);
        incomplete += app.diagnostics.lastFrame.pagesMissing > 0;
        // Fills the step up to 17 ms, about 60 a second. A step of 5 ms sleeps for 12; one of 30
        // ms gives a negative time, which does not sleep.
        std::this_thread::sleep_for(std::chrono::milliseconds(17 - steps.back()));
    }
    ui_test::PumpUntil([] { return false; }, 5000);  // the store fills with what it has time for now
    ASSERT_FALSE(steps.empty());
    // From here on back() is the longest step and no longer the latest one.
    std::ranges::sort(steps);
    std::fprintf(stderr,
                 "%zu steps: median %d ms, longest %d ms (%ld of work); %d with a page missing; at most %ld MiB, the "
                 "store %ld\n",
                 steps.size(), steps[steps.size() / 2], steps.back(), mostWork, incomplete, PeakMiB(),
                 static_cast<long>(app.store->GetStats().peakBytes >> 20));
    EXPECT_LE(steps.back(), 50);
    // The budget is in bytes and is shifted to MiB; the process may use up to 150 MiB beyond it.
    EXPECT_LT(PeakMiB(), static_cast<long>(PageStoreConfig().budget >> 20) + 150);
}

}  // namespace
}  // namespace rireriredor
