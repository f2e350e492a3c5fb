/*
 * Exercises the socket through which a later start hands its message to the first one, with both
 * sides in one process. The handler runs on a thread other than the sender's, and a send can
 * succeed while the handler is still busy with that message. The process id in the names keeps
 * test runs side by side apart.
 */
#include "platform/base/single_instance.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <algorithm>
#include <future>
#include <memory>
#include <vector>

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

// It has opened the files itself by then.
TEST(InstanceSocket, NobodyObeysAProgramThatHasGivenUpWaiting) {
    const std::string name = "late-test-" + std::to_string(getpid());
    std::promise<void> goOn;
    // Filled by the handler and read without a lock after the scope has destroyed the door, which
    // relies on no handler running past that point.
    std::vector<std::string> obeyed;
    {
        const InstanceSocket door(name, [&](std::string message) {
            obeyed.push_back(std::move(message));
            // Only the first message blocks. A future can be taken from a promise just once, so a
            // second get_future would throw.
            if (obeyed.size() == 1) goOn.get_future().wait();
        });
        EXPECT_TRUE(SendToRunningInstance(name, "first"));
        // The handler is still held up by the first message, so this send gives up. The final list
        // shows that the message was dropped and not obeyed later.
        EXPECT_FALSE(SendToRunningInstance(name, "late"));
        goOn.set_value();
        EXPECT_TRUE(SendToRunningInstance(name, "next"));
    }
    EXPECT_EQ(obeyed, (std::vector<std::string>{"first", "next"}));
}

TEST(InstanceSocket, OfManyStartsAtOnceOneOpensTheDoor) {
    const std::string name = "doors-test-" + std::to_string(getpid());
    std::vector<std::future<std::unique_ptr<InstanceSocket>>> starts;
    for (int i = 0; i < 16; ++i) {
        starts.push_back(std::async(std::launch::async,
                                    [&] { return std::make_unique<InstanceSocket>(name, [](const std::string&) {}); }));
    }
    // All doors are kept alive until they are counted: if the open one were destroyed early, a
    // later start could open too.
    std::vector<std::unique_ptr<InstanceSocket>> doors;
    for (auto& start : starts) doors.push_back(start.get());
    EXPECT_EQ(std::ranges::count_if(doors, &InstanceSocket::IsOpen), 1);
    EXPECT_TRUE(SendToRunningInstance(name, "a.pdf"));
}

}  // namespace
}  // namespace base
