#include "platform/base/file_access.h"

#include <grp.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>

#include "platform/base/files.h"
#include "platform/base/numbers.h"
#include "platform/base/process.h"

namespace {

using namespace base;

constexpr uid_t kAnn = 12001, kBob = 12002;  // each with a main group of the same number
constexpr gid_t kTeam = 13000;

// Files that several users share. Only root can become all of them.
class SharedFile : public testing::Test {
  protected:
    void SetUp() override {
        if (getuid() != 0) GTEST_SKIP() << "needs root";
        if (FindProgram("setfacl").empty()) GTEST_SKIP() << "needs setfacl";
        chmod(folder.Path().c_str(), 0777);
    }
    // In one line.
    std::string Output(const std::string& program, const std::vector<std::string>& arguments) const {
        ProgramResult result = RunProgram({.program = program, .arguments = arguments});
        EXPECT_TRUE(result.Succeeded()) << program << ": " << result.errors;
        std::ranges::replace(result.output, '\n', ' ');
        return result.output.substr(0, result.output.find_last_not_of(' ') + 1);
    }
    static bool WriteAs(uid_t user, const std::vector<gid_t>& groups, const std::string& path) {
        const pid_t child = fork();
        if (child == 0) {
            const bool isUser = setgroups(groups.size(), groups.data()) == 0 && setgid(user) == 0 && setuid(user) == 0;
            _exit(isUser && WriteFileSafely(path, "new") ? 0 : 1);
        }
        int status = 0;
        return waitpid(child, &status, 0) == child && status == 0;
    }
    TemporaryFolder folder;
    std::string target = JoinPath(folder.Path(), "file.pdf");
};

TEST_F(SharedFile, StaysOpenToThoseWhoCouldReadItAndToNobodyElse) {
    const struct {
        const char *mode, *accessList;
        uid_t writer;
        std::vector<gid_t> groups;
        const char *owner, *expected;
    } rows[] = {
        {"660", "", kBob, {kTeam}, "12002:13000", "user::rw- group::rw- other::---"},
        // An owner who is not in the group cannot give the new file to it.
        {"660", "", kAnn, {}, "12001:12001", "user::rw- group::--- other::---"},
        {"664", "", kAnn, {}, "12001:12001", "user::rw- group::r-- other::r--"},
        {"600", "u:12002:rw", kAnn, {kTeam}, "12001:13000", "user::rw- user:12002:rw- group::--- mask::rw- other::---"},
        // One who may write by the access list alone takes over the file, and its owner and group stay in the list.
        {"640",
         "u:12002:rw,g:14000:r",
         kBob,
         {},
         "12002:12002",
         "user::rw- user:12001:rw- user:12002:rw- group::--- group:13000:r-- group:14000:r-- mask::rw- other::---"},
        {"640",
         "u:12002:rw,g::rwx,m::rw",
         kBob,
         {kTeam},
         "12002:13000",
         "user::rw- user:12001:rw- user:12002:rw- group::rw- mask::rw- other::---"},
    };
    // What the folder gives to new files is not meant for one that was there before.
    Output("setfacl", {"-d", "-m", "u:12003:rw", folder.Path()});
    for (const auto& row : rows) {
        SCOPED_TRACE(std::string(row.mode) + ' ' + row.accessList + " by " + FormatInt(row.writer));
        ASSERT_TRUE(WriteFileSafely(target, "old"));
        Output("setfacl", {"-b", target});
        Output("chown", {"12001:13000", target});
        Output("chmod", {row.mode, target});
        if (*row.accessList) Output("setfacl", {"-m", row.accessList, target});
        const bool hasNotes = setxattr(target.c_str(), "user.origin", "here", 4, 0) == 0;  // not on every disk
        EXPECT_TRUE(WriteAs(row.writer, row.groups, target));
        char note[8] = "";
        EXPECT_TRUE(!hasNotes || getxattr(target.c_str(), "user.origin", note, sizeof note) == 4);
        EXPECT_EQ(ReadWholeFile(target), "new");
        EXPECT_EQ(Output("stat", {"-c", "%u:%g", target}), row.owner);
        EXPECT_EQ(Output("getfacl", {"-ncEp", target}), row.expected);
    }
}

// A folder where everybody may write his own files and nobody may replace those of others, and one where he may not
// even do that.
TEST_F(SharedFile, WhoMayWriteItMaySaveItAlsoWhereHeCannotReplaceIt) {
    const std::string cache = JoinPath(folder.Path(), "cache"), shared = JoinPath(folder.Path(), "shared");
    ASSERT_TRUE(mkdir(cache.c_str(), 0777) == 0 && mkdir(shared.c_str(), 0777) == 0);
    chmod(cache.c_str(), 0777);
    setenv("XDG_CACHE_HOME", cache.c_str(), 1);
    for (const mode_t mode : {01777, 0755}) {
        const std::string path = JoinPath(shared, "a.pdf");
        ASSERT_TRUE(WriteFileSafely(path, "the longer old one"));
        ASSERT_TRUE(chown(path.c_str(), kAnn, kTeam) == 0 && chmod(path.c_str(), 0660) == 0);
        ASSERT_EQ(chmod(shared.c_str(), mode), 0);
        const FileStamp before = StampOfFile(path);
        EXPECT_TRUE(WriteAs(kBob, {kTeam}, path)) << std::oct << mode;
        EXPECT_EQ(ReadWholeFile(path), "new");
        EXPECT_EQ(StampOfFile(path).inode, before.inode);
        EXPECT_EQ(Output("ls", {"-A", shared}), "a.pdf");
        EXPECT_EQ(Output("find", {cache, "-type", "f"}), "");
    }
    unsetenv("XDG_CACHE_HOME");
}

}  // namespace
