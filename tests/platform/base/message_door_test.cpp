/*
 * Runs both ends of a named message door in one process: leaving a message fails before the door
 * exists and after its scope ends, and a second door of the same name stays closed.
 */
#include "platform/base/message_door.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <future>

namespace base {
namespace {

TEST(MessageDoor, LaterProgramsReachTheFirst) {
    const std::string name = "door-test-" + std::to_string(getpid());
    EXPECT_FALSE(LeaveMessage(name, "nobody"));
    {
        std::promise<std::string> first;
        const MessageDoor door(name, [&](std::string message) { first.set_value(std::move(message)); });
        ASSERT_TRUE(door.IsOpen());
        EXPECT_FALSE(MessageDoor(name, [](const std::string&) {}).IsOpen());
        // Ten bytes with a zero at each end, then 100,000 more: a C string or a single short read
        // would lose part.
        const std::string message = std::string("\0/a b.pdf\0", 10) + std::string(100'000, 'x');
        EXPECT_TRUE(LeaveMessage(name, message));
        EXPECT_EQ(first.get_future().get(), message);
    }
    EXPECT_FALSE(LeaveMessage(name, "closed"));
}

}  // namespace
}  // namespace base
