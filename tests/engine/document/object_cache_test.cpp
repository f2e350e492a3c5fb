/*
 * Checks which values the object cache keeps and how often it makes them, by counting calls of the
 * maker function. The sizes of the values are only claimed, so a few calls fill the budget of
 * 100,000 bytes.
 */
#include "engine/document/object_cache.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace tavro {
namespace {

struct CountingCache {
    void Use(const IPtr<IPdfObj>& object, size_t bytes) {
        const auto make = [&] {
            ++made;
            // Gives other threads a chance to ask for the same value while it is being made.
            std::this_thread::yield();
            return std::make_shared<const size_t>(bytes);
        };
        cache.Get<size_t>(ObjectCache::Kind::Picture, object, 0, make, [](size_t size) { return size; });
    }

    ObjectCache cache{100'000};
    std::atomic<int> made = 0;
};

TEST(ObjectCache, DropsWhatWasNotUsedForLongest) {
    CountingCache c;
    const IPtr<IPdfObj> font = NewPdfDict(), first = NewPdfDict(), second = NewPdfDict(), huge = NewPdfDict();
    // Font and first take 80,000 bytes. Second would make it 120,000, so first goes, because font
    // was used after it. Asking for first again is the fourth making.
    for (const auto& object : {font, first, font, second, font, second}) c.Use(object, 40'000);
    EXPECT_EQ(c.made, 3);
    c.Use(first, 40'000);
    EXPECT_EQ(c.made, 4);
    // One picture beyond the whole budget stays for the next tile of its page.
    c.Use(huge, 500'000);
    c.Use(huge, 500'000);
    EXPECT_EQ(c.made, 5);
}

TEST(ObjectCache, CountsTheStreamsThatItKeepsAlive) {
    CountingCache c;
    const std::string data(10'000, 'x');
    std::vector<IPtr<IPdfStreamObj>> scans;
    for (int i = 0; i < 20; ++i) {
        scans.push_back(NewPdfStreamObj());
        // Each value claims 10 bytes but keeps 10,000 bytes of stream alive. Twenty of them exceed
        // the budget only if the streams count too.
        scans.back()->SetData(data.data(), data.size());
        c.Use(scans.back(), 10);
    }
    EXPECT_FALSE(scans.front()->IsShared());
    EXPECT_TRUE(scans.back()->IsShared());
}

TEST(ObjectCache, ThreadsMakeAValueOnce) {
    CountingCache c;
    std::vector<IPtr<IPdfObj>> objects;
    for (int i = 0; i < 100; ++i) objects.push_back(NewPdfDict());
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i) {
            threads.emplace_back([&] {
                for (const auto& object : objects) c.Use(object, 1);
            });
        }
    }
    // The threads joined at the end of the block, so the count is final.
    EXPECT_EQ(c.made, 100);
}

}  // namespace
}  // namespace tavro
