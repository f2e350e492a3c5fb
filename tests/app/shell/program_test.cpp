#include <sys/wait.h>

#include <cstdio>
#include <sstream>

#include "app/shell/running_reader.h"
#include "app/shell/settings/preferences.h"
#include "platform/base/message_door.h"
#include "reader.h"

// The program itself, as a process of its own.
namespace rireriredor {
namespace {

struct Ended {
    int code;
    std::string output;
};

Ended Start(const std::string& environment, const std::u16string& file) {
    const std::string command = environment + " timeout 20 '" READER_PROGRAM "' '" + base::EncodeUtf8(file) + "' 2>&1";
    FILE* const pipe = popen(command.c_str(), "r");
    std::string output;
    for (int c; (c = std::fgetc(pipe)) != EOF;) output += static_cast<char>(c);
    const int status = pclose(pipe);
    return {WEXITSTATUS(status), output};
}

TEST(Program, StartsItsPackagesInOrderAndRemembersThePage) {
    const TestFiles files;
    const std::u16string path = files.Write("a.pdf", ThreePages());
    const std::string script = "TR_UI_SCRIPT=" + base::EncodeUtf8(files.Write("script", "key 2\nkey Enter\nclose\n"));
    const std::string settings = base::Directory(base::EncodeUtf8(path));
    const auto stored = [&] { return std::system(("grep -rq 'a.pdf=text:2 ' " + settings).c_str()) == 0; };

    Ended run = Start("XDG_CONFIG_HOME=" + settings + " TR_NOSTATE=1 TR_OPEN_TIMING=1 TR_DIAG=1 " + script, path);
    EXPECT_EQ(run.code, 0) << run.output;
    std::string packages;
    std::istringstream words(run.output);
    for (std::string word; words >> word;) {
        if (word == "[init]" && words >> word) packages += word + " ";
    }
    EXPECT_EQ(packages, "write tools comments layout view readaloud panels forms pages protect misc ");
    EXPECT_FALSE(stored());

    run = Start("XDG_CONFIG_HOME=" + settings + " " + script, path);
    EXPECT_EQ(run.code, 0) << run.output;
    EXPECT_EQ(run.output.find("[init]"), std::string::npos);
    EXPECT_TRUE(stored());
}

TEST(Program, ASecondStartHandsItsFileOverUnlessEachIsToHaveAWindow) {
    const TestFiles files;
    const std::u16string path = files.Write("a.pdf", ThreePages());
    Reader reader;
    const auto door = TakeFilesOfLaterStarts();
    WritePreference("multiInstance", true);
    EXPECT_FALSE(HandOverToRunningReader({path}));
    WritePreference("multiInstance", false);
    EXPECT_EQ(Start("", path).code, 0);
    EXPECT_TRUE(ui_test::PumpUntil([&] { return App().document.path == path; }));
}

}  // namespace
}  // namespace rireriredor
