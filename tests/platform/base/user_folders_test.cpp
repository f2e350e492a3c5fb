/*
 * Checks where private files go when the usual folders cannot be used, and which leftovers are
 * removed later. ScopedVariable points the environment at folders of the test, and CacheFolder
 * follows each change at its next call. File times set to one second after 1970 stand for age, so
 * nothing has to wait.
 */
#include "platform/base/user_folders.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "platform/base/files.h"
#include "platform/base/handed_over_files.h"
#include "stand_in_programs.h"

namespace {

using namespace base;

constexpr char kNowhere[] = "/proc/nowhere";  // nobody can make a folder there

TEST(UserFolders, FilesGoWhereTheyCanBeWritten) {
    // Declared before the variables, so that it is made while TMPDIR is still the real one and
    // outlives the variables that name it.
    const TemporaryFolder own;
    const ScopedVariable home("XDG_CACHE_HOME", kNowhere), temporary("TMPDIR", own.Path());
    const std::string file = JoinPath(HandOverFolder("summaries"), "a.pdf");
    EXPECT_TRUE(file.starts_with(own.Path() + "/")) << file;
    ASSERT_TRUE(WritePrivateFile(file, "x"));
    struct stat status;
    ASSERT_EQ(stat(CacheFolder().c_str(), &status), 0);
    // Only the owner may enter, which matters inside a temporary folder that other users share.
    EXPECT_EQ(status.st_mode & 0777, 0700u);

    // They are found again, and go, when the home is back.
    const ScopedVariable back("XDG_CACHE_HOME", own.Path() + "/home");
    EXPECT_TRUE(CacheFolder().starts_with(own.Path() + "/home/"));
    RememberAsMade(file);
    const timespec old[2] = {{1, 0}, {1, 0}};
    utimensat(AT_FDCWD, file.c_str(), old, 0);
    RemoveOldHandOvers("summaries");
    EXPECT_FALSE(FileExists(file));

    // With TMPDIR unusable as well, a temporary folder must still get a path.
    const ScopedVariable missing("TMPDIR", kNowhere);
    EXPECT_FALSE(TemporaryFolder().Path().empty());
}

TEST(UserFolders, AFolderThatSomebodyElseCouldHaveMadeIsNotTaken) {
    const TemporaryFolder own;
    const ScopedVariable home("XDG_CACHE_HOME", kNowhere), temporary("TMPDIR", own.Path());
    // The first call reveals which folder would be taken. A symbolic link then takes its place,
    // and CacheFolder has to choose a different path instead of following the link.
    const std::string spare = CacheFolder();
    std::filesystem::remove_all(spare);
    std::filesystem::create_directory(own.Path() + "/theirs");
    std::filesystem::create_directory_symlink(own.Path() + "/theirs", spare);
    const std::string other = CacheFolder();
    EXPECT_NE(other, spare);
    rmdir(other.c_str());
    EXPECT_EQ(std::ranges::count(CacheFolders(), spare), 0);
}

TEST(UserFolders, WhatAKilledProcessLeavesIsRemoved) {
    const TemporaryFolder own;
    const ScopedVariable temporary("TMPDIR", own.Path());
    const TemporaryFolder held, copied;
    // The first name is that of a live folder with a digit added, so it has the same form but no
    // object behind it. The second has another form and must be spared however old it is.
    const std::string abandoned = copied.Path() + "2", others = JoinPath(own.Path(), "RirerIredor-of-others");
    for (const std::string& folder : {abandoned, others}) mkdir(folder.c_str(), 0700);
    WriteFileSafely(JoinPath(abandoned, "secret.pdf"), "x");
    RemoveAbandonedFolders();
    EXPECT_TRUE(FileExists(JoinPath(abandoned, "secret.pdf"))) << "it may have been made just now";
    const timespec old[2] = {{1, 0}, {1, 0}};
    for (const std::string& folder : {held.Path(), abandoned, others}) utimensat(AT_FDCWD, folder.c_str(), old, 0);
    // All three folders are now equally old, so age alone cannot decide: the held one and the
    // foreign one stay.
    RemoveAbandonedFolders();
    EXPECT_FALSE(std::filesystem::exists(abandoned));
    EXPECT_TRUE(std::filesystem::exists(held.Path()) && std::filesystem::exists(others));
}

}  // namespace
