/*
 * Wraps a few services of Linux: random bytes, a probe of memory, local time, a steady clock and a
 * lock for readers and writers. The functions keep no state of their own; SharedLock holds a
 * pthread lock whose errors become exceptions where a caller could not go on without it.
 */
#include "platform/base/system.h"

#include <sys/random.h>
#include <sys/uio.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <ctime>
#include <system_error>

namespace base {

bool RandomBytes(void* target, size_t size) {
    auto* next = static_cast<unsigned char*>(target);
    while (size > 0) {
        // The kernel may give fewer bytes than asked for, so the loop goes on behind those it has.
        // A signal that interrupts the call is no failure.
        const ssize_t count = getrandom(next, size, 0);
        if (count < 0 && errno == EINTR) continue;
        if (count <= 0) return false;
        next += count;
        size -= static_cast<size_t>(count);
    }
    return true;
}

bool IsReadableMemory(const void* address) {
    char byte;
    const iovec local{&byte, 1}, remote{const_cast<void*>(address), 1};
    // The kernel does the copying, so a bad address comes back as EFAULT instead of a crash. Any
    // other failure, such as a ban on this call, says nothing about the address and counts as
    // readable.
    return process_vm_readv(getpid(), &local, 1, &remote, 1, 0) == 1 || errno != EFAULT;
}

LocalTime LocalTimeOf(int64_t secondsSince1970) {
    const time_t seconds = secondsSince1970;
    tm parts{};
    localtime_r(&seconds, &parts);
    // The C library counts years from 1900 and months from 0, and the offset in seconds: 19800
    // becomes 330 minutes.
    return {.year = parts.tm_year + 1900,
            .month = parts.tm_mon + 1,
            .day = parts.tm_mday,
            .hour = parts.tm_hour,
            .minute = parts.tm_min,
            .second = parts.tm_sec,
            .offsetMinutes = static_cast<int>(parts.tm_gmtoff / 60)};
}

LocalTime LocalTimeNow() {
    return LocalTimeOf(time(nullptr));
}

// Its zero point is arbitrary, so only differences between two values mean anything.
uint64_t MonotonicMilliseconds() {
    using namespace std::chrono;
    return static_cast<uint64_t>(duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
}

namespace {

// The pthread functions return their error number and do not set errno.
void Check(int error) {
    if (error != 0) throw std::system_error(error, std::generic_category());
}

}  // namespace

SharedLock::SharedLock() {
    pthread_rwlockattr_t attributes;
    Check(pthread_rwlockattr_init(&attributes));
    // PTHREAD_RWLOCK_PREFER_WRITER_NP does not prefer writers; only the non-recursive kind does.
    pthread_rwlockattr_setkind_np(&attributes, PTHREAD_RWLOCK_PREFER_WRITER_NONRECURSIVE_NP);
    // The error is kept until the attributes are destroyed, since Check may throw.
    const int error = pthread_rwlock_init(&lock_, &attributes);
    pthread_rwlockattr_destroy(&attributes);
    Check(error);
}

SharedLock::~SharedLock() {
    pthread_rwlock_destroy(&lock_);
}
void SharedLock::lock() {
    Check(pthread_rwlock_wrlock(&lock_));
}
bool SharedLock::try_lock() {
    // Being busy and a real error both give false here; neither throws.
    return pthread_rwlock_trywrlock(&lock_) == 0;
}
void SharedLock::unlock() {
    pthread_rwlock_unlock(&lock_);
}
void SharedLock::lock_shared() {
    Check(pthread_rwlock_rdlock(&lock_));
}
bool SharedLock::try_lock_shared() {
    return pthread_rwlock_tryrdlock(&lock_) == 0;
}
void SharedLock::unlock_shared() {
    pthread_rwlock_unlock(&lock_);
}

}  // namespace base
