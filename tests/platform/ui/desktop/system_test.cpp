// Settings, printing, and other programs.

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/base/files.h"
#include "platform/base/text.h"
#include "platform/ui/printing.h"
#include "platform/ui/registry.h"
#include "platform/ui/shell.h"
#include "test_window.h"

using namespace desktop::testing;

namespace {

HKEY Key(const char16_t* path) {
    HKEY key;
    EXPECT_EQ(RegCreateKeyExW(HKEY_CURRENT_USER, path, 0, nullptr, 0, KEY_WRITE, nullptr, &key, nullptr),
              ERROR_SUCCESS);
    return key;
}

LSTATUS Write(HKEY key, const char16_t* name, DWORD type, std::u16string_view text) {
    return RegSetValueExW(key, name, 0, type, reinterpret_cast<const BYTE*>(text.data()),
                          static_cast<DWORD>(text.size() * sizeof(WCHAR)));
}

std::u16string Read(HKEY key, const char16_t* name, DWORD expectedType) {
    DWORD type = 0, size = 0;
    if (RegQueryValueExW(key, name, nullptr, &type, nullptr, &size) != ERROR_SUCCESS) return u"(none)";
    EXPECT_EQ(type, expectedType);
    std::u16string text(size / sizeof(WCHAR), u'?');
    EXPECT_EQ(RegQueryValueExW(key, name, nullptr, &type, reinterpret_cast<BYTE*>(text.data()), &size), ERROR_SUCCESS);
    return text;
}

}  // namespace

TEST(Registry, KeepsEveryTypeAsItWas) {
    using namespace std::string_view_literals;
    struct Case {
        const char16_t* name;
        DWORD type;
        std::u16string_view value;
    };
    static constexpr Case kCases[] = {
        {u"/home/ada/100% \"new\", ü/a.pdf", REG_SZ, u"3 1.25 = 90; \\n\0"sv},
        {u"C:\\a\\b", REG_SZ, u"\0"sv},
        {u"", REG_SZ, u"  spaces \u4e2d \U0001F600 \0"sv},
        {u"recent", REG_MULTI_SZ, u"/a/b%0A.pdf\0/c\nd\0\0"sv},
        {u"none", REG_MULTI_SZ, u"\0"sv},
    };
    HKEY key = ::Key(u"Software\\Reader\\Types");
    for (const Case& one : kCases) EXPECT_EQ(Write(key, one.name, one.type, one.value), ERROR_SUCCESS);
    const DWORD number = 0xFFFFFFFE;
    RegSetValueExW(key, u"number", 0, REG_DWORD, reinterpret_cast<const BYTE*>(&number), sizeof number);
    RegCloseKey(key);

    EXPECT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, u"Software\\Other", 0, KEY_READ, &key), ERROR_FILE_NOT_FOUND);
    ASSERT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, u"Software\\Reader\\Types", 0, KEY_READ, &key), ERROR_SUCCESS);
    for (const Case& one : kCases) EXPECT_EQ(Read(key, one.name, one.type), one.value) << base::EncodeUtf8(one.name);
    DWORD read = 0, size = sizeof read, type;
    EXPECT_EQ(RegQueryValueExW(key, u"number", nullptr, &type, reinterpret_cast<BYTE*>(&read), &size), ERROR_SUCCESS);
    EXPECT_EQ(read, number);
    size = 2;
    EXPECT_EQ(RegQueryValueExW(key, u"number", nullptr, &type, reinterpret_cast<BYTE*>(&read), &size), ERROR_MORE_DATA);
    EXPECT_EQ(size, sizeof number);

    std::vector<std::u16string> names;
    for (DWORD index = 0;; ++index) {
        WCHAR name[64];
        DWORD length = 64;
        if (RegEnumValueW(key, index, name, &length, nullptr, &type, nullptr, nullptr) != ERROR_SUCCESS) break;
        names.emplace_back(name, length);
    }
    EXPECT_EQ(names.size(), std::size(kCases) + 1);
    EXPECT_NE(std::find(names.begin(), names.end(), kCases[0].name), names.end());
    EXPECT_EQ(RegDeleteValueW(key, kCases[0].name), ERROR_SUCCESS);
    EXPECT_EQ(Read(key, kCases[0].name, REG_SZ), u"(none)");
    RegCloseKey(key);

    // Only the user can read them.
    for (const auto& file : std::filesystem::recursive_directory_iterator(std::getenv("XDG_CONFIG_HOME"))) {
        if (file.path().extension() != ".ini") continue;
        struct stat info;
        ASSERT_EQ(stat(file.path().c_str(), &info), 0);
        EXPECT_EQ(info.st_mode & 0777, 0600u) << file.path();
    }
    EXPECT_EQ(RegDeleteTreeW(HKEY_CURRENT_USER, u"Software\\Reader"), ERROR_SUCCESS);
    EXPECT_EQ(RegOpenKeyExW(HKEY_CURRENT_USER, u"Software\\Reader\\Types", 0, KEY_READ, &key), ERROR_FILE_NOT_FOUND);
}

// A program of the test's own stands in for the desktop's opener and writes down what it got.
TEST(Shell, OpensWithoutAShell) {
    base::TemporaryFolder folder;
    const std::string path = std::getenv("PATH"), log = folder.Path() + "/log";
    const std::string file = folder.Path() + "/a $(touch x); `b`.txt";
    std::ofstream(file) << "x";
    std::ofstream(folder.Path() + "/xdg-open")
        << "#!/bin/sh\nprintf '%s|' \"$#\" \"$1\" > '" << log << ".new'\nmv '" << log << ".new' '" << log << "'\n";
    chmod((folder.Path() + "/xdg-open").c_str(), 0700);
    setenv("PATH", (folder.Path() + ":" + path).c_str(), 1);
    EXPECT_GT(ShellExecuteW(nullptr, u"open", base::DecodeUtf8(file).c_str(), nullptr, nullptr, 1), 32);
    EXPECT_TRUE(PumpUntil([&] { return base::FileExists(log); }));
    EXPECT_EQ(base::ReadWholeFile(log), "1|" + file + "|");
    EXPECT_LE(ShellExecuteW(nullptr, u"open", u"/no/such/file", nullptr, nullptr, 1), 32);
    setenv("PATH", path.c_str(), 1);
}

namespace {
int asked;
BOOL GoOnUntilThird(HDC, int) {
    return ++asked < 3;
}
}  // namespace

TEST(Printing, PagesGoIntoAFileOrNowhere) {
    base::TemporaryFolder folder;
    const std::u16string output = base::DecodeUtf8(folder.Path() + "/out.pdf");
    const std::string path = folder.Path() + "/out.pdf";
    TestWindow owner;
    PRINTDLGW dialog;
    dialog.hwndOwner = owner.window;
    dialog.Flags = PD_RETURNDC | PD_NOSELECTION;
    dialog.nMinPage = 1;
    dialog.nMaxPage = 10;
    InNextDialog([] { desktop::testing::Key(VK_ESCAPE); });
    EXPECT_FALSE(PrintDlgW(&dialog));
    InNextDialog([&] {
        desktop::testing::Key('F', kAlt);  // "Output file"
        desktop::testing::Key('A', kControl);
        Type(output);
        desktop::testing::Key(VK_RETURN);
    });
    ASSERT_TRUE(PrintDlgW(&dialog));
    ASSERT_NE(dialog.hDC, nullptr);

    DOCINFOW info;
    info.lpszDocName = u"Test";
    const int width = GetDeviceCaps(dialog.hDC, HORZRES);
    EXPECT_GT(width, GetDeviceCaps(dialog.hDC, LOGPIXELSX) * 6);
    const uint32_t red[] = {0xFF0000};
    BITMAPINFO picture;
    picture.bmiHeader.biWidth = 1;
    picture.bmiHeader.biHeight = -1;
    auto print = [&](int pages) {
        int done = 0;
        for (int page = 0; page < pages && StartPage(dialog.hDC) > 0; ++page) {
            StretchDIBits(dialog.hDC, 0, 0, width, 500, 0, 0, 1, 1, red, &picture, DIB_RGB_COLORS, SRCCOPY);
            if (EndPage(dialog.hDC) <= 0) break;
            ++done;
        }
        return done;
    };
    ASSERT_GT(StartDocW(dialog.hDC, &info), 0);
    EXPECT_EQ(print(2), 2);
    EXPECT_GT(EndDoc(dialog.hDC), 0);
    EXPECT_TRUE(base::ReadWholeFile(path)->starts_with("%PDF"));

    // The abort procedure ends a job in the middle of a page; what was begun is gone.
    asked = 0;
    SetAbortProc(dialog.hDC, GoOnUntilThird);
    ASSERT_GT(StartDocW(dialog.hDC, &info), 0);
    EXPECT_EQ(print(5), 2);
    EXPECT_TRUE(base::FileExists(folder.Path() + "/out-2.pdf"));
    AbortDoc(dialog.hDC);
    EXPECT_FALSE(base::FileExists(folder.Path() + "/out-2.pdf"));
    EXPECT_TRUE(base::FileExists(path));  // of the first job
    DeleteDC(dialog.hDC);
}

TEST(Shell, DroppedFilesArriveWhereTheyAreTaken) {
    TestWindow parent;
    TestWindow child(WS_CHILD | WS_VISIBLE, &parent, {100, 100, 200, 200});
    Drop(child.window, 5, 5, {"/tmp/a b.pdf"});
    Pump();
    EXPECT_EQ(parent.Count(WM_DROPFILES), 0u) << "nobody asked for files";

    std::vector<std::u16string> names;
    DragAcceptFiles(parent.window, TRUE);
    parent.on[WM_DROPFILES] = [&](WPARAM wParam, LPARAM) {
        auto drop = reinterpret_cast<HDROP>(wParam);
        for (UINT i = 0; i < DragQueryFileW(drop, UINT32_MAX, nullptr, 0); ++i) {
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
