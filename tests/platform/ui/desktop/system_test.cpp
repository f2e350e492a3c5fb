// Settings, printing, and other programs.

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/printing.h"
#include "platform/ui/settings.h"
#include "platform/ui/shell.h"
#include "test_window.h"

using namespace desktop;
using namespace desktop::testing;

namespace {

using Texts = std::vector<std::u16string>;

// XDG_CONFIG_HOME has to be set before a test calls this, since a null from getenv cannot be
// joined to a string.
std::string SettingsFile() {
    return std::getenv("XDG_CONFIG_HOME") + std::string("/RirerIredor/settings.ini");
}

}  // namespace

// Every value must come back with its type as well as its content. Each is read after a plain save
// and again after the file has grown by a line from outside, so neither the text form nor a merge
// with a changed file may lose anything.
TEST(Settings, KeepEveryTypeAsItWas) {
    const std::u16string group = u"Software\\Reader\\Types";
    // The texts are chosen to look like something else: "-12" like a number, "true" like a truth
    // value, "number:7" like a tagged one. Names and list items carry quotes, separators, line
    // breaks or nothing at all, and an empty list must not turn into a list of one empty text.
    const std::pair<std::u16string, SettingValue> cases[] = {
        {u"/home/ada/100% \"new\", ü/a.pdf", u"3 1.25 = 90; \\n"},
        {u"C:\\a\\b", u""},
        {u"", u"  spaces \u4e2d \U0001F600 "},
        {u"a number's text", u"-12"},
        {u"a word", u"true"},
        {u"a type", u"number:7"},
        {u"list", u"a, b"},
        {u"recent", Texts{u"/a/b%0A.pdf", u"/c\nd", u"", u"@x"}},
        {u"one", Texts{u"text:%0A\n"}},
        {u"none", Texts{}},
        {u"number", -2},
        {u"least", INT32_MIN},
        {u"yes", true},
    };
    for (const auto& [name, value] : cases) WriteSetting(group, name, value);
    for (const bool readAnew : {false, true}) {
        // Another program has written the file.
        if (readAnew) std::ofstream(SettingsFile(), std::ios::app) << "\n";
        SaveSettings();
        for (const auto& [name, value] : cases) EXPECT_EQ(ReadSetting(group, name), value) << base::EncodeUtf8(name);
    }

    const Texts names = SettingNames(group);
    EXPECT_EQ(names.size(), std::size(cases));
    // The name full of special characters must be listed decoded, and only once although the group
    // was saved twice.
    EXPECT_EQ(std::ranges::count(names, cases[0].first), 1);
    RemoveSetting(group, cases[0].first);
    EXPECT_FALSE(ReadSetting(group, cases[0].first));

    // Only the user can read them.
    struct stat info;
    ASSERT_EQ(stat(SettingsFile().c_str(), &info), 0);
    // The mask drops the file type from st_mode and leaves the permissions; 0600 is reading and
    // writing for the owner alone.
    EXPECT_EQ(info.st_mode & 0777, 0600u);
    // The values lie in the group "Types" below this one, so removing a group must take those
    // inside it along.
    RemoveSettings(u"Software\\Reader");
    EXPECT_FALSE(ReadSetting(group, u"number"));
}

TEST(Settings, OfTwoValuesWithinAMomentTheLastStays) {
    // All the numbers have three digits, so the file can keep its length from one save to the
    // next, and the saves follow each other quickly. Whoever looks for changes by size or a coarse
    // time alone would miss some and bring back an older number.
    for (int i = 100; i < 200; ++i) {
        WriteSetting(u"Soon", u"number", i);
        ASSERT_TRUE(SaveSettings());
        ASSERT_EQ(ReadSetting(u"Soon", u"number"), SettingValue(i));
    }
    RemoveSettings(u"Soon");
}

TEST(Settings, ThoseOfEarlierVersionsAreRead) {
    // Here a word before the colon names the type. The number 4294967294 is 2^32 - 2 and reads as
    // -2 in 32 signed bits. In the list, "%250A" decodes once to the text "%0A", while "%0A"
    // becomes a line break; "list:" with nothing behind it is an empty list.
    std::ofstream(SettingsFile(), std::ios::app)
        << "\n[Old]\ntext=text:true\ncomma=\"text:a, b\"\nnumber=number:4294967294\n"
           "list=list:/a%250A.pdf\\n/b%0A\nnone=list:\n";
    SaveSettings();
    EXPECT_EQ(ReadSetting(u"Old", u"text"), SettingValue(u"true"));
    EXPECT_EQ(ReadSetting(u"Old", u"comma"), SettingValue(u"a, b"));
    EXPECT_EQ(ReadSetting(u"Old", u"number"), SettingValue(-2));
    EXPECT_EQ(ReadSetting(u"Old", u"list"), SettingValue(Texts{u"/a%0A.pdf", u"/b\n"}));
    EXPECT_EQ(ReadSetting(u"Old", u"none"), SettingValue(Texts{}));
    RemoveSettings(u"Old");
}

TEST(Settings, SayWhenTheyCannotBeKeptAndLeaveTheOldOnes) {
    // Three values of 5000 characters make the file larger than the 8192 bytes allowed below, so
    // writing it anew must fail part of the way.
    for (const char16_t* name : {u"a", u"b", u"c"}) WriteSetting(u"Old", name, std::u16string(5000, u'x'));
    ASSERT_TRUE(SaveSettings());
    const std::optional<std::string> old = base::ReadWholeFile(SettingsFile());
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // By default this signal ends the process when a write passes the limit. Ignored, it lets the
    // write fail with an error that SaveSettings can report.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    const rlimit full{.rlim_cur = 8192, .rlim_max = before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    WriteSetting(u"Full", u"name", u"Ada");
    const bool isKept = SaveSettings();
    // The limit and the handler go back before anything is checked, because the limit holds for
    // every file this process writes.
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);
    EXPECT_FALSE(isKept);
    EXPECT_EQ(base::ReadWholeFile(SettingsFile()), old);
    // A failed save leaves the old file whole but does not forget the new value: it can still be
    // read, and the next save writes it.
    EXPECT_EQ(ReadSetting(u"Full", u"name"), SettingValue(u"Ada"));
    EXPECT_TRUE(SaveSettings());
    EXPECT_NE(base::ReadWholeFile(SettingsFile())->find("name=Ada"), std::string::npos);
    RemoveSettings(u"Full");
    RemoveSettings(u"Old");
}

// A program of the test's own stands in for the desktop's opener and writes down what it got.
TEST(Shell, OpensWithoutAShell) {
    base::TemporaryFolder folder;
    const std::string path = std::getenv("PATH"), log = folder.Path() + "/log";
    // A shell would run the parts in $( ) and backquotes and split the name at the blanks and the
    // semicolon. Only a name handed over as one argument arrives unchanged.
    const std::string file = folder.Path() + "/a $(touch x); `b`.txt";
    std::ofstream(file) << "x";
    // The script writes the number of its arguments and the first one, each followed by "|". It
    // renames the finished file to the log's name, so the wait for the log below cannot end on a
    // half-written one.
    std::ofstream(folder.Path() + "/xdg-open")
        << "#!/bin/sh\nprintf '%s|' \"$#\" \"$1\" > '" << log << ".new'\nmv '" << log << ".new' '" << log << "'\n";
    chmod((folder.Path() + "/xdg-open").c_str(), 0700);
    setenv("PATH", (folder.Path() + ":" + path).c_str(), 1);
    // ShellExecuteW reports success by a value above 32; values up to 32 are errors.
    EXPECT_GT(ShellExecuteW(nullptr, u"open", base::DecodeUtf8(file).c_str(), nullptr, nullptr, 1), 32);
    EXPECT_TRUE(PumpUntil([&] { return base::FileExists(log); }));
    EXPECT_EQ(base::ReadWholeFile(log), "1|" + file + "|");
    EXPECT_LE(ShellExecuteW(nullptr, u"open", u"/no/such/file", nullptr, nullptr, 1), 32);
    setenv("PATH", path.c_str(), 1);
}

TEST(Printing, TheDialogGivesAFileOrNothing) {
    const std::u16string output = u"/tmp/out.pdf";
    TestWindow owner;
    InNextDialog([] { desktop::testing::Key(VK_ESCAPE); });
    EXPECT_FALSE(AskHowToPrint(owner.window, 10));
    InNextDialog([&] {
        desktop::testing::Key('F', kAlt);  // "Output file"
        // Selects what the field already holds, so that the typed path replaces it instead of
        // being added to it.
        desktop::testing::Key('A', kControl);
        Type(output);
        desktop::testing::Key(VK_RETURN);
    });
    const std::optional<PrintChoice> choice = AskHowToPrint(owner.window, 10);
    ASSERT_TRUE(choice);
    EXPECT_EQ(choice->file, output);
    EXPECT_FALSE(choice->paper) << "nobody has seen which it would be";
    // The choice is asked with another page count than the dialog was given, and one above 65535,
    // so a 16-bit count would fall short.
    EXPECT_EQ(choice->pages(70000).size(), 70000u);
}

TEST(Shell, DroppedFilesArriveWhereTheyAreTaken) {
    {
        TestWindow indifferent;
        Drop(indifferent.window, 5, 5, {"/tmp/a b.pdf"});
        Pump();
        EXPECT_EQ(indifferent.Count(WM_DROPFILES), 0u) << "nobody asked for files";
    }
    TestWindow parent(WS_OVERLAPPEDWINDOW | WS_VISIBLE, nullptr, {0, 0, 400, 300}, {}, WS_EX_ACCEPTFILES);
    // The child does not accept files itself. A drop at (5, 5) within it must therefore go up to
    // the parent, which does.
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {100, 100, 200, 200});
    std::vector<std::u16string> names;
    parent.on[WM_DROPFILES] = [&](WPARAM wParam, LPARAM) {
        auto drop = reinterpret_cast<HDROP>(wParam);
        // The index UINT32_MAX asks for the number of files instead of a name.
        for (UINT i = 0; i < DragQueryFileW(drop, UINT32_MAX, nullptr, 0); ++i) {
            // Without a buffer the call returns the length without the closing zero, hence one
            // more character. The second call returns that length again, and the resize cuts the
            // zero off.
            std::u16string name(DragQueryFileW(drop, i, nullptr, 0) + 1, u'\0');
            name.resize(DragQueryFileW(drop, i, name.data(), static_cast<UINT>(name.size())));
            names.push_back(name);
        }
        DragFinish(drop);
        return 0;
    };
    Drop(child.window, 5, 5, {"/tmp/a b.pdf", "/tmp/ü.pdf"});
    Pump();
    EXPECT_EQ(names, (std::vector<std::u16string>{u"/tmp/a b.pdf", u"/tmp/ü.pdf"}));
}
