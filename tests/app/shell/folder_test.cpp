#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "app/shell/layout.h"
#include "platform/base/system.h"
#include "reader.h"

namespace rireriredor {
namespace {

// Nobody is there to answer a question or to read a complaint.
void DismissDialogs(HWND, UINT, UINT_PTR, DWORD) {
    if (!IsWindowEnabled(App().window.main)) ui_test::Key(VK_ESCAPE);
}

// READER_TEST_FOLDER names a folder of PDF files of any kind: all of them are opened in one run, looked through and
// closed. It tells which ones kept the window waiting.
TEST(Folder, EveryFileOpensScrollsAndCloses) {
    const char* folder = std::getenv("READER_TEST_FOLDER");
    if (!folder) GTEST_SKIP() << "READER_TEST_FOLDER is not set";
    std::vector<std::string> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder)) files.push_back(entry.path().string());
    std::ranges::sort(files);

    Reader reader;
    SetTimer(nullptr, 0, 50, DismissDialogs);
    constexpr uint64_t kTooLong = 1000;  // milliseconds
    int opened = 0;
    for (const std::string& file : files) {
        const auto timed = [&](const char* step, const auto& run) {
            const uint64_t begin = base::MonotonicMilliseconds();
            run();
            const uint64_t took = base::MonotonicMilliseconds() - begin;
            if (took > kTooLong) std::fprintf(stderr, "%s: %s took %d ms\n", file.c_str(), step, static_cast<int>(took));
        };
        reader.WaitForFocus();
        bool open = false;
        timed("opening", [&] { open = OpenDocument(base::DecodeUtf8(file)); });
        if (!open) {
            std::fprintf(stderr, "%s: not opened\n", file.c_str());
            continue;
        }
        ++opened;
        timed("first paint", [&] { UpdateWindow(reader.main); });
        timed("the last page", [&] { ui_test::Key(VK_END); });
        timed("zoom", [&] { ui_test::Key(VK_OEM_PLUS, ui_test::kControl); });
        timed("rotation", [&] { ui_test::Key(VK_OEM_PLUS, ui_test::kControl | ui_test::kShift); });
        timed("select all", [&] { ui_test::Key('A', ui_test::kControl); });
        timed("closing", [&] { CloseTab(App().tabs.active); });
    }
    std::fprintf(stderr, "%d of %zu files opened\n", opened, files.size());
    EXPECT_GT(opened, 0);
    EXPECT_EQ(TabCount(), 0);
}

}  // namespace
}  // namespace rireriredor
