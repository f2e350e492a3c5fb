/*
 * Checks that a waiting writer holds up new readers of SharedLock, and that a local time comes
 * with its offset from UTC.
 */
#include "platform/base/system.h"

#include <gtest/gtest.h>

#include <atomic>
#include <cstdlib>
#include <ctime>
#include <mutex>
#include <shared_mutex>
#include <thread>

namespace {

TEST(System, AWaitingWriterGoesBeforeNewReaders) {
    base::SharedLock lock;
    lock.lock_shared();
    std::atomic<bool> written = false;
    std::thread writer([&] {
        std::unique_lock guard(lock);
        written = true;
    });
    // Once the writer waits, no new reader gets in although only a reader holds the lock.
    while (lock.try_lock_shared()) {
        lock.unlock_shared();
        std::this_thread::yield();
    }
    // The first reader has not let go yet, so the writer can only be waiting.
    EXPECT_FALSE(written);
    lock.unlock_shared();
    writer.join();
    EXPECT_TRUE(written);
    EXPECT_TRUE(lock.try_lock());
    EXPECT_FALSE(lock.try_lock_shared());
    lock.unlock();
}

TEST(System, LocalTimeHasItsOffset) {
    // POSIX counts offsets west of Greenwich as positive, so this zone is 5:45 ahead of UTC:
    // midnight becomes 05:45, and 5 * 60 + 45 gives 345 minutes.
    setenv("TZ", "XST-5:45", 1);
    tzset();
    const base::LocalTime time = base::LocalTimeOf(951782400);  // 2000-02-29 00:00:00 UTC
    unsetenv("TZ");
    tzset();
    EXPECT_EQ(time.year, 2000);
    EXPECT_EQ(time.month, 2);
    EXPECT_EQ(time.day, 29);
    EXPECT_EQ(time.hour, 5);
    EXPECT_EQ(time.minute, 45);
    EXPECT_EQ(time.offsetMinutes, 345);
}

}  // namespace
