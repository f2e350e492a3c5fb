#include "platform/base/disk_answer.h"

#include <gtest/gtest.h>

#include <chrono>
#include <future>
#include <thread>

#include "platform/base/files.h"

namespace {

using namespace base;

TEST(DiskAnswer, ADiskThatHangsIsAskedOnce) {
    const TemporaryFolder folder;
    const std::string file = JoinPath(folder.Path(), "a");
    WriteFileSafely(file, "x");
    EXPECT_TRUE(AskDisk(file).IsFile() && AskDisk(folder.Path()).IsFolder());
    EXPECT_TRUE(AskDisk(file).IsSameAs(AskDisk(folder.Path() + "/./a")));
    EXPECT_EQ(AskDisk(file + "b").error, ENOENT);

    const auto comesBack = std::make_shared<std::promise<void>>();
    EXPECT_FALSE(
        AskDisk(file, [back = std::make_shared<std::future<void>>(comesBack->get_future())] { back->wait(); }));
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 10; ++i) EXPECT_EQ(AskDisk(file).error, ETIMEDOUT);
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
    EXPECT_FALSE(AskDisk("/proc/self/status").error) << "other disks answer";
    comesBack->set_value();
    while (AskDisk(file).error) std::this_thread::sleep_for(std::chrono::milliseconds(5));
}

}  // namespace
