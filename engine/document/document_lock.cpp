#include "engine/document/document_lock.h"

#include <algorithm>
#include <vector>

namespace tavro {
namespace {

struct Hold {
    const DocumentLock* lock;
    bool exclusive;
    int depth;
};

// The documents that this thread is inside of: hardly ever more than two.
thread_local std::vector<Hold> holds;

Hold* FindHold(const DocumentLock& lock) {
    const auto found = std::find_if(holds.begin(), holds.end(), [&](const Hold& hold) { return hold.lock == &lock; });
    return found == holds.end() ? nullptr : &*found;
}

// True when the thread has left the document altogether.
bool LeaveHold(const DocumentLock& lock) {
    Hold* hold = FindHold(lock);
    if (--hold->depth) return false;
    holds.erase(holds.begin() + (hold - holds.data()));
    return true;
}

}  // namespace

ReadLock::ReadLock(DocumentLock& lock) : lock_(lock) {
    if (Hold* hold = FindHold(lock)) {
        ++hold->depth;
        return;
    }
    holds.push_back({&lock, false, 1});
    lock.lock_.lock_shared();
}

ReadLock::~ReadLock() {
    // The outermost guard of a thread decides how the lock was taken; this one may stand inside an EditLock.
    if (LeaveHold(lock_)) lock_.lock_.unlock_shared();
}

EditLock::EditLock(DocumentLock& lock, WhenBusy whenBusy) : lock_(lock), owns_(true) {
    if (Hold* hold = FindHold(lock)) {
        owns_ = hold->exclusive;
        if (owns_) ++hold->depth;
        return;
    }
    holds.push_back({&lock, true, 1});
    if (whenBusy == WhenBusy::Wait) {
        lock.lock_.lock();
    } else if (!lock.lock_.try_lock()) {
        LeaveHold(lock);
        owns_ = false;
    }
}

EditLock::~EditLock() {
    if (!owns_ || !LeaveHold(lock_)) return;
    ++lock_.edits_;
    lock_.lock_.unlock();
}

}  // namespace tavro
