/*
 * Checks how paths are cut and joined, how files are read, and that a safe write replaces the old
 * file only when the new one is complete. The SafeWriter tests each get a folder of their own and
 * count its entries to find what a write has left behind. Failures are real ones: a limit on the
 * file size, a full device, a missing folder and a child process killed in the middle of writing.
 */
#include "platform/base/files.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

namespace {

using namespace base;
namespace fs = std::filesystem;

TEST(Files, CutsPathsAtBothSeparators) {
    // The extension comes in lower case and from the last dot of the name. A dot in a directory or
    // at the start of the name does not count.
    const struct {
        const char *path, *directory, *name, *extension;
    } rows[] = {
        {"/home/a/Report.PDF", "/home/a", "Report.PDF", ".pdf"},
        {"C:\\docs\\old.tar.gz", "C:\\docs", "old.tar.gz", ".gz"},
        {"plain", ".", "plain", ""},
        {"/root.d/x", "/root.d", "x", ""},
        {"/.profile", "/", ".profile", ""},
        {"a/", "a", "", ""},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(Directory(row.path), row.directory) << row.path;
        EXPECT_EQ(FileName(row.path), row.name) << row.path;
        EXPECT_EQ(Extension(row.path), row.extension) << row.path;
    }
    // A separator is added only where one is needed, and none behind an empty directory.
    EXPECT_EQ(JoinPath("/a", "b"), "/a/b");
    EXPECT_EQ(JoinPath("/a/", "b"), "/a/b");
    EXPECT_EQ(JoinPath("", "b"), "b");
}

class SafeWriter : public testing::Test {
  protected:
    size_t FilesInFolder() const {
        // Hidden files count too, which matters because unfinished ones have a name with a dot in
        // front.
        return static_cast<size_t>(std::distance(fs::directory_iterator(folder.Path()), fs::directory_iterator()));
    }
    TemporaryFolder folder;
    // Has to stand behind the folder: members are initialised in the order of their declaration,
    // and this one uses the folder's path.
    std::string target = JoinPath(folder.Path(), "file.pdf");
};

TEST_F(SafeWriter, TheOldFileStaysUntilTheNewOneIsComplete) {
    ASSERT_TRUE(WriteFileSafely(target, "old"));
    {
        // The writer goes out of scope without Commit, which has to drop the half file and leave
        // the old one.
        SafeFileWriter writer(target);
        ASSERT_TRUE(writer.Write("half", 4));
        EXPECT_EQ(ReadWholeFile(target), "old");
    }
    EXPECT_EQ(ReadWholeFile(target), "old");
    EXPECT_EQ(FilesInFolder(), 1u);
    ASSERT_TRUE(WriteFileSafely(target, "new"));
    EXPECT_EQ(ReadWholeFile(target), "new");
    EXPECT_EQ(FilesInFolder(), 1u);
}

TEST_F(SafeWriter, AFullDiskLeavesTheOldFileAndSaysSo) {
    ASSERT_TRUE(WriteFileSafely(target, "old"));
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // By default the signal for passing the size limit kills the process. Ignored, it lets the
    // write fail with "File too large" instead.
    const auto handler = signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit goes down, to 1000 bytes against the 5000 written, since a process may
    // raise it again up to the hard one.
    const rlimit small{.rlim_cur = 1000, .rlim_max = before.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    std::string error;
    const bool done = WriteFileSafely(target, std::string(5000, 'x'), &error);
    // Limit and handler are put back before the first check, so that they cannot disturb what the
    // test itself writes.
    setrlimit(RLIMIT_FSIZE, &before);
    signal(SIGXFSZ, handler);
    EXPECT_FALSE(done);
    EXPECT_NE(error.find("file.pdf: File too large"), std::string::npos) << error;
    EXPECT_EQ(ReadWholeFile(target), "old");
    EXPECT_EQ(FilesInFolder(), 1u);

    // Every write to this device fails for lack of space. It must neither be replaced nor removed
    // by the attempt.
    EXPECT_FALSE(WriteFileSafely("/dev/full", "x", &error));
    EXPECT_EQ(error, "Cannot write /dev/full: No space left on device");
    EXPECT_TRUE(FileExists("/dev/full"));
}

TEST_F(SafeWriter, KeepsModeAndFollowsLinks) {
    ASSERT_TRUE(WriteFileSafely(target, "old"));
    ASSERT_EQ(chmod(target.c_str(), 0640), 0);
    const std::string link = JoinPath(folder.Path(), "link"), dangling = JoinPath(folder.Path(), "dangling");
    // Both targets are relative to the folder of the link. The second does not exist yet, and
    // writing through the link has to create it there.
    fs::create_symlink("file.pdf", link);
    fs::create_symlink("later.pdf", dangling);
    ASSERT_TRUE(WriteFileSafely(link, "new"));
    ASSERT_TRUE(WriteFileSafely(dangling, "later"));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(ReadWholeFile(target), "new");
    struct stat status;
    ASSERT_EQ(stat(target.c_str(), &status), 0);
    // The new content has to take over the mode that chmod gave to the old file.
    EXPECT_EQ(status.st_mode & 0777, 0640u);
    EXPECT_EQ(ReadWholeFile(JoinPath(folder.Path(), "later.pdf")), "later");
    EXPECT_TRUE(SamePath(link, folder.Path() + "/./file.pdf"));
    EXPECT_FALSE(SamePath(dangling, target));
}

TEST_F(SafeWriter, RemovesWhatAKilledProcessHasLeftAndNothingElse) {
    ASSERT_TRUE(WriteFileSafely(target, "old"));
    const auto dieWhileWriting = [&] {
        const pid_t child = fork();
        if (child == 0) {
            SafeFileWriter writer(target);
            writer.Write("half", 4);
            // SIGKILL runs no destructors, so the half file stays. It also keeps the child from
            // running on into the rest of the test.
            raise(SIGKILL);
        }
        // The child has to be gone before anything is counted, or its file would still belong to a
        // living process.
        waitpid(child, nullptr, 0);
    };
    dieWhileWriting();
    ASSERT_EQ(FilesInFolder(), 2u);
    for (const auto& entry : fs::directory_iterator(folder.Path())) {
        const std::string name = entry.path().filename();
        EXPECT_TRUE(name == "file.pdf" || name.starts_with('.')) << name;
    }
    SafeFileWriter alive(target);
    // Still two: the new writer has removed the dead one's file and made its own beside the
    // target.
    EXPECT_EQ(FilesInFolder(), 2u);
    dieWhileWriting();
    // This write may clean up after the second dead child, but not touch the file of the writer
    // that is alive. That one can still commit and, coming last, wins.
    ASSERT_TRUE(WriteFileSafely(target, "new"));
    ASSERT_TRUE(alive.Write("last", 4) && alive.Commit()) << alive.Error();
    EXPECT_EQ(ReadWholeFile(target), "last");
}

TEST_F(SafeWriter, RefusesFoldersAndMissingPlaces) {
    std::string error;
    EXPECT_FALSE(WriteFileSafely(folder.Path(), "x", &error));
    EXPECT_NE(error.find("Is a directory"), std::string::npos) << error;
    EXPECT_FALSE(WriteFileSafely(folder.Path() + "/none/file", "x", &error));
    EXPECT_NE(error.find("No such file or directory"), std::string::npos) << error;
}

TEST(Files, ReadsFilesOfUnknownSize) {
    const auto content = ReadWholeFile("/proc/self/status");  // says it has 0 bytes
    ASSERT_TRUE(content);
    EXPECT_NE(content->find("Name:"), std::string::npos);
    // A folder can be opened like a file but not read, and counts as a failure like a missing
    // file.
    EXPECT_FALSE(ReadWholeFile("/tmp"));
    EXPECT_FALSE(ReadWholeFile("/no/such/file"));
}

TEST(Files, TheTemporaryFolderIsPrivateAndGoes) {
    std::string path;
    {
        TemporaryFolder folder;
        // A copy, since the path is needed after the folder object is gone. The file put inside
        // shows that removal does not need an empty folder.
        path = folder.Path();
        struct stat status;
        ASSERT_EQ(stat(path.c_str(), &status), 0);
        EXPECT_EQ(status.st_mode & 0777, 0700u);
        ASSERT_TRUE(WriteFileSafely(path + "/x", "x"));
    }
    EXPECT_FALSE(fs::exists(path));
}

}  // namespace
