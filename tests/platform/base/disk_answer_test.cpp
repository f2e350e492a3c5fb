/*
 * Checks that a question about a file on a hanging disk ends with ETIMEDOUT, while other disks go
 * on answering. The first test hangs the disk through a statvfs of its own, which waits as long as
 * isShareGone is set; the second passes AskDisk a function that blocks. Both let the disk come
 * back at the end and ask until it answers, so that no waiting call outlives the test.
 */
#include "platform/base/disk_answer.h"

#include <gtest/gtest.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <future>
#include <thread>

#include "platform/base/files.h"

namespace {

// Atomic, because the test changes it while a waiting statvfs reads it.
std::atomic<bool> isShareGone = false;

}  // namespace

// As the system does with a network disk that is gone: the call waits for it.
extern "C" int statvfs(const char* path, struct statvfs* /*disk*/) noexcept {
    while (isShareGone && (strstr(path, "/share") || strstr(path, "/link"))) usleep(1000);
    return 0;
}

namespace {

using namespace base;

TEST(DiskAnswer, ALinkToADiskThatHangsDoesNotStopItsOwnDisk) {
    const TemporaryFolder folder;
    std::filesystem::create_directory(folder.Path() + "/share");
    std::filesystem::create_symlink(folder.Path() + "/share", folder.Path() + "/link");
    isShareGone = true;
    EXPECT_EQ(AskDisk(folder.Path() + "/link/a").error, ETIMEDOUT);
    // The clock starts after the first timeout. The second question to the same disk must not wait
    // for the full time again.
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(AskDisk(folder.Path() + "/link/b").error, ETIMEDOUT);
    // ENOENT is a real answer: the folder's disk is not taken for the hanging one, although the
    // link lies in it.
    EXPECT_EQ(AskDisk(folder.Path() + "/own").error, ENOENT);
    EXPECT_TRUE(AskDisk(folder.Path()).IsFolder());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
    // Has to come before the loop, which would otherwise never end.
    isShareGone = false;
    while (AskDisk(folder.Path() + "/link").error) std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

TEST(DiskAnswer, ADiskThatHangsIsAskedOnce) {
    const TemporaryFolder folder;
    const std::string file = JoinPath(folder.Path(), "a");
    WriteFileSafely(file, "x");
    EXPECT_TRUE(AskDisk(file).IsFile() && AskDisk(folder.Path()).IsFolder());
    EXPECT_TRUE(AskDisk(file).IsSameAs(AskDisk(folder.Path() + "/./a")));
    EXPECT_EQ(AskDisk(file + "b").error, ENOENT);

    const auto comesBack = std::make_shared<std::promise<void>>();
    // The function may still run after AskDisk has given up, so it owns the future through a
    // shared pointer. That also keeps the lambda copyable, which a future held directly would not.
    EXPECT_FALSE(
        AskDisk(file, [back = std::make_shared<std::future<void>>(comesBack->get_future())] { back->wait(); }));
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 10; ++i) EXPECT_EQ(AskDisk(file).error, ETIMEDOUT);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
    // /proc is a file system of its own, so the hanging question does not touch it.
    EXPECT_FALSE(AskDisk("/proc/self/status").error) << "other disks answer";
    comesBack->set_value();
    while (AskDisk(file).error) std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

}  // namespace
