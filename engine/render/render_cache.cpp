/*
 * Lends working memory to renders and takes it back for reuse, with a lock around the shared list.
 */
#include "engine/render/render_cache.h"

#include "engine/render/content/render_scratch.h"

namespace tavro {

namespace {

constexpr size_t kMaxScratches = 8;

}  // namespace

// `values_` refers to what `own_` holds, so `own_` has to be initialised first.
RenderCache::RenderCache(size_t budget) : own_(std::make_unique<ObjectCache>(budget)), values_(*own_) {}
RenderCache::RenderCache(ObjectCache& values) : values_(values) {}
RenderCache::~RenderCache() = default;

std::unique_ptr<RenderScratch> RenderCache::TakeScratch() {
    {
        const std::lock_guard lock(mutex_);
        if (!scratches_.empty()) {
            auto scratch = std::move(scratches_.back());
            scratches_.pop_back();
            return scratch;
        }
    }
    // Made outside the lock, so that other threads need not wait for it.
    return std::make_unique<RenderScratch>();
}

void RenderCache::ReturnScratch(std::unique_ptr<RenderScratch> scratch) {
    const std::lock_guard lock(mutex_);
    // Beyond the limit the scratch is freed on return.
    if (scratches_.size() < kMaxScratches) scratches_.push_back(std::move(scratch));
}

}  // namespace tavro
