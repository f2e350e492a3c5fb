#include "app/shell/paths.h"

#include <gtest/gtest.h>

namespace rireriredor {
namespace {

TEST(Paths, AreCutAndJoined) {
    const struct {
        const char16_t *path, *folder, *stem;
        const char* extension;
    } cases[] = {
        {u"/a.b/report.final.PDF", u"/a.b", u"report.final", ".pdf"},
        {u"/a.b/notes", u"/a.b", u"notes", ""},
        {u"/a/.pdf", u"/a", u".pdf", ""},
        {u"/draft.", u"/", u"draft", ""},
        {u"\u0416.pdf", u".", u"\u0416", ".pdf"},
        {u"", u".", u"", ""},
    };
    for (const auto& [path, folder, stem, extension] : cases) {
        EXPECT_EQ(FolderOf(path), folder);
        EXPECT_EQ(FileNameOfPath(WithoutExtension(path)), stem);
        EXPECT_EQ(ExtensionOf(path), extension);
    }
    EXPECT_EQ(WithoutExtension(u"/a.b/report.pdf"), u"/a.b/report");
    EXPECT_EQ(InFolder(u"/a", u"b.pdf"), u"/a/b.pdf");
    EXPECT_EQ(InFolder(u"/", u"b.pdf"), u"/b.pdf");
}

TEST(Paths, TellFilesFromFolders) {
    EXPECT_FALSE(FileExists(u"/"));
    EXPECT_TRUE(FileExists(u"/dev/null"));
    EXPECT_FALSE(FileExists(u"/no/such"));
}

}  // namespace
}  // namespace rireriredor
