#include "platform/base/single_instance.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <future>

namespace base {
namespace {

TEST(InstanceSocket, LaterProgramsReachTheFirst) {
    const std::string name = "door-test-" + std::to_string(getpid());
    EXPECT_FALSE(SendToRunningInstance(name, "nobody"));
    {
        std::promise<std::string> first;
        const InstanceSocket door(name, [&](std::string message) { first.set_value(std::move(message)); });
        ASSERT_TRUE(door.IsOpen());
        EXPECT_FALSE(InstanceSocket(name, [](const std::string&) {}).IsOpen());
        const std::string message = std::string("\0/a b.pdf\0", 10) + std::string(100'000, 'x');
        EXPECT_TRUE(SendToRunningInstance(name, message));
        EXPECT_EQ(first.get_future().get(), message);
    }
    EXPECT_FALSE(SendToRunningInstance(name, "closed"));
}

}  // namespace
}  // namespace base
