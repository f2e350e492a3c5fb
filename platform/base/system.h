#pragma once

#include <pthread.h>

#include <cstddef>
#include <cstdint>

namespace base {

// Unpredictable bytes. False when the system has none: the caller must not go on without them.
[[nodiscard]] bool RandomBytes(void* target, size_t size);

// Whether a byte can be read at an address. Asks the system, so it is nothing for inner loops.
bool IsReadableMemory(const void* address);

struct LocalTime {
    int year, month, day, hour, minute, second;
    int offsetMinutes;  // east of UTC
};
LocalTime LocalTimeNow();
LocalTime LocalTimeOf(int64_t secondsSince1970);

uint64_t MonotonicMilliseconds();

// Many readers or one writer. A waiting writer goes before new readers, so an edit does not wait behind endless
// renders. Not recursive.
class SharedLock {
  public:
    SharedLock();
    ~SharedLock();
    SharedLock(const SharedLock&) = delete;
    SharedLock& operator=(const SharedLock&) = delete;
    void lock();
    bool try_lock();
    void unlock();
    void lock_shared();
    bool try_lock_shared();
    void unlock_shared();

  private:
    pthread_rwlock_t lock_;
};

}  // namespace base
