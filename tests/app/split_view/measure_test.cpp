/*
 * Times single turns of the wheel in one view after another on a document named by the
 * environment, prints the median and the longest time, and fails if one turn holds the window up
 * for more than 50 ms.
 */
#include <algorithm>
#include <cstdlib>
#include <iostream>

#include "app/shell/package.h"
#include "platform/base/system.h"
#include "reader/reader_test.h"

namespace rireriredor {
namespace {

using Measure = ReaderTest;

// The wheel is turned 120 times in each way of viewing READER_TEST_FILE; says how long the window was kept waiting.
TEST_F(Measure, ScrollingInEveryView) {
    const char* file = std::getenv("READER_TEST_FILE");
    if (!file) GTEST_SKIP() << "READER_TEST_FILE is not set";
    ASSERT_TRUE(OpenDocument(base::DecodeUtf8(file)));
    for (const std::string view : {"single-page", "f-view-facing", "f-view-continuous-facing", "f-view-separate-cover",
                                   "f-view-reverse", "continuous", "rotate-view-right", "f-view-split-v",
                                   "f-view-split-spreadsheet", "f-view-loupe", "f-view-reflow"}) {
        Run({"command " + view, "move 380 300"});
        const int32_t first = CurrentPage();
        std::vector<uint64_t> steps;
        for (int step = 0; step < 120; ++step) {
            const uint64_t begin = base::MonotonicMilliseconds();
            ui_test::Wheel(MainWindow(), 380, 300, -600);
            // Painting is forced here so that it falls within the measured time instead of after
            // it.
            UpdateWindow(MainWindow());
            ui_test::Pump();
            steps.push_back(base::MonotonicMilliseconds() - begin);
            // The condition is never met, so this handles messages for the full 16 ms between two
            // turns. It stands after the measurement and does not count.
            ui_test::PumpUntil([] { return false; }, 16);
        }
        std::ranges::sort(steps);
        // After sorting, entry 60 of the 120 is taken as the median and the last entry is the
        // longest.
        std::cout << view << ": pages " << first << " to " << CurrentPage() << ", median " << steps[steps.size() / 2]
                  << " ms, longest " << steps.back() << " ms\n";
        EXPECT_LE(steps.back(), 50u) << view;
    }
}

}  // namespace
}  // namespace rireriredor
