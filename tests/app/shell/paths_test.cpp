/*
 * Checks the helpers that cut a path into folder, stem and ending, join it again, shorten long
 * names for copies and tell files from folders.
 */
#include "app/shell/paths.h"

#include <gtest/gtest.h>

#include "platform/base/text.h"

namespace rireriredor {
namespace {

TEST(Paths, AreCutAndJoined) {
    // A dot starts an ending only within the file name and not as its first character, so
    // "/a.b/notes" and "/a/.pdf" have none. Endings come back in lower case.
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

TEST(Paths, LongNamesLeaveRoomForAnotherEnding) {
    EXPECT_EQ(StemForCopies(u"/a/Auszug 31.03.PDF"), u"/a/Auszug 31.03");
    for (const std::u16string letter : {u"a", u"\u0639", u"\U0001F600"}) {
        // Fills the name up to 251 UTF-8 bytes, which makes 255 with ".pdf", the usual limit for a
        // file name.
        std::u16string name;
        while (base::EncodeUtf8(name + letter).size() <= 251) name += letter;
        const std::u16string stem = StemForCopies(u"/a/" + name + u".pdf");
        // Ending in a whole letter shows that the cut splits no multi-byte character.
        EXPECT_TRUE(stem.starts_with(u"/a/" + letter) && stem.ends_with(letter));
        EXPECT_LT(base::EncodeUtf8(FileNameOfPath(stem)).size(), 220u);
        EXPECT_GT(base::EncodeUtf8(FileNameOfPath(stem)).size(), 200u);
    }
}

TEST(Paths, TellFilesFromFolders) {
    EXPECT_FALSE(FileExists(u"/"));
    EXPECT_TRUE(FileExists(u"/dev/null"));
    EXPECT_FALSE(FileExists(u"/no/such"));
}

}  // namespace
}  // namespace rireriredor
