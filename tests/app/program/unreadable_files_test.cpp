// What a user can name may be gone, forbidden, no file at all, or on a disk that never answers. None of that ends the
// program, and all of it can be left.

#include <sys/stat.h>

#include <filesystem>
#include <semaphore>
#include <sstream>

#include "../forms/sample_form.h"
#include "app/chrome/host.h"
#include "app/shell/dialogs/progress.h"
#include "app/shell/host.h"
#include "app/shell/package.h"
#include "platform/base/loose_threads.h"
#include "platform/base/process.h"
#include "reader/reader_test.h"
#include "scripts/driver/file_rights.h"

namespace rireriredor {
namespace {

using Steps = std::vector<driver::Step>;
using Ways = std::vector<std::pair<std::string, Steps>>;

Ways WaysPastDialogs(const std::string& path) {
    const std::u16string wide = base::DecodePath(path);
    return {{"recent", {[wide] { AppBackstageHost()->OpenPath(wide); }}},
            {"drop", {"drop 500 400 " + path}},
            {"second start", {[wide] { OpenDocument(wide); }}}};
}

Ways WaysThroughDialogs(const std::string& path) {
    const std::string file = "file " + path;
    return {{"open", {"command open", file}},
            {"insert", {"command f-pages-insert-file", file}},
            {"comments", {"command f-comments-import", file}},
            {"form data", {"command f-form-import", file}},
            {"attach", {"command f-tool-file-attach", "page 1 click 280 15", file}},
            {"signature", {"command f-fs-sign-image", file}}};
}

class UnreadableFiles : public ReaderTest {
  protected:
    UnreadableFiles() {
        driver::ObeyFileRights();
        std::filesystem::create_symlink("loop", Path("loop"));
        for (const char* folder : {"folder", "locked"}) std::filesystem::create_directory(Path(folder));
        Write("forbidden.pdf", ThreePages());
        for (const char* name : {"forbidden.pdf", "locked"}) chmod(Path(name).c_str(), 0);
        mkfifo(Path("pipe").c_str(), 0600);
    }
    ~UnreadableFiles() override { chmod(Path("locked").c_str(), 0700); }

    static void ExpectRefusal(const std::string& path, Ways ways) {
        for (auto& [way, steps] : ways) {
            SCOPED_TRACE(way + " " + path.substr(0, 100));
            steps.emplace_back("press OK");
            ASSERT_TRUE(Run(steps));
            EXPECT_EQ(TabCount(), 1);
            EXPECT_FALSE(IsDocumentDirty());
        }
    }
};

TEST_F(UnreadableFiles, AreRefusedWithAMessage) {
    Open(forms::OrderForm());
    for (const char* name : {"gone.pdf", "loop", "folder", "locked/file.pdf", "forbidden.pdf", "pipe"}) {
        ExpectRefusal(Path(name), WaysPastDialogs(Path(name)));
    }
    const std::string tooLong = Path(std::string(300, 'x'));
    ExpectRefusal(tooLong, WaysPastDialogs(tooLong));
    // The desktop's dialogs let nobody choose what they cannot see.
    ExpectRefusal(Path("forbidden.pdf"), WaysThroughDialogs(Path("forbidden.pdf")));
}

TEST_F(UnreadableFiles, AreLeftWithCancelWhenTheirDiskDoesNotAnswer) {
    Open(forms::OrderForm());
    Write("other.pdf", ThreePages());
    Ways ways = WaysPastDialogs(Path("other.pdf"));
    for (auto& way : WaysThroughDialogs(Path("other.pdf"))) ways.push_back(std::move(way));
    for (auto& [way, steps] : ways) {
        SCOPED_TRACE(way);
        std::counting_semaphore<> comesBack{0};
        std::atomic<int> held = 0;
        SetWorkProbe([&] {
            ++held;
            comesBack.acquire();
        });
        steps.emplace_back("press Cancel");
        const bool isLeft = Run(steps);
        EXPECT_EQ(held, 1) << "another window asked for the same";
        comesBack.release(1000);
        EXPECT_TRUE(ui_test::PumpUntil([] { return !base::IsAnyLoose(); }));
        SetWorkProbe({});
        ASSERT_TRUE(isLeft);
        EXPECT_EQ(TabCount(), 1);
    }
}

TEST_F(UnreadableFiles, WhatACommandThrowsEndsTheCommandAlone) {
    Open(ThreePages());
    Run({[] { RunLater([] { throw std::bad_alloc(); }); }, "expect There is not enough memory for it", "press OK"});
    EXPECT_EQ(TabCount(), 1);
}

// Any of them would end the program, with the work of all tabs, when a share has dropped.
TEST(Program, CallsNoFileSystemFunctionThatThrows) {
    std::istringstream names(Judge({"nm", "--dynamic", "--undefined-only", "--demangle", READER_PROGRAM}));
    for (std::string name; std::getline(names, name);) {
        const size_t begin = name.find("std::filesystem::"), arguments = name.find('(');
        if (begin == name.npos || arguments == name.npos || name.find("error_code", arguments) != name.npos) continue;
        const std::string function = name.substr(begin, arguments - begin);
        const bool asksNoDisk = function.find("::path::") != name.npos || function.find("_error::") != name.npos ||
                                function.find("operator*") != name.npos || function.find("::~") != name.npos;
        EXPECT_TRUE(asksNoDisk) << name << ": use the one with an error_code";
    }
}

}  // namespace
}  // namespace rireriredor
