#pragma once

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <thread>
#include <utility>
#include <vector>

namespace rireriredor::exports {

// Makes things by their numbers, from 1, on threads of its own: in their order, and no more than a few ahead of the one
// that is taken.
template <class Thing>
class OrderedWork {
  public:
    using Make = std::function<Thing(int32_t number)>;

    OrderedWork(int32_t count, Make make) : make_(std::move(make)), count_(count) {
        constexpr int32_t kMostThreads = 8;
        const auto threads = std::clamp<int32_t>(static_cast<int32_t>(std::thread::hardware_concurrency()), 1,
                                                 std::min(kMostThreads, count));
        ahead_ = 3 * threads;
        for (int32_t i = 0; i < threads; ++i) threads_.emplace_back([this] { Work(); });
    }
    ~OrderedWork() {
        {
            const std::scoped_lock lock(lock_);
            count_ = 0;
        }
        changed_.notify_all();
    }
    OrderedWork(const OrderedWork&) = delete;
    OrderedWork& operator=(const OrderedWork&) = delete;

    // The next one. Asks `goOn` while it is not ready; nothing when that gives up.
    std::optional<Thing> Take(const std::function<bool()>& goOn) {
        std::unique_lock lock(lock_);
        while (!made_.contains(taken_ + 1)) {
            changed_.wait_for(lock, std::chrono::milliseconds(50));
            lock.unlock();
            if (!goOn()) return {};
            lock.lock();
        }
        Thing thing = std::move(made_.extract(++taken_).mapped());
        lock.unlock();
        changed_.notify_all();
        return thing;
    }

  private:
    void Work() {
        for (std::unique_lock lock(lock_);;) {
            changed_.wait(lock, [&] { return begun_ >= count_ || begun_ < taken_ + ahead_; });
            if (begun_ >= count_) return;
            const int32_t number = ++begun_;
            lock.unlock();
            Thing thing = make_(number);
            lock.lock();
            made_.emplace(number, std::move(thing));
            changed_.notify_all();
        }
    }

    const Make make_;
    int32_t count_, ahead_ = 0, begun_ = 0, taken_ = 0;
    std::mutex lock_;
    std::condition_variable changed_;
    std::map<int32_t, Thing> made_;
    std::vector<std::jthread> threads_;  // the last, so that they end first
};

}  // namespace rireriredor::exports
