#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "engine/document/object_cache.h"

namespace tavro {

class RenderScratch;

// What does not change between renders of one document: its objects as they are drawn, and working memory. Any number
// of threads use it at once.
class RenderCache {
  public:
    using Kind = ObjectCache::Kind;

    explicit RenderCache(size_t budget = size_t{64} << 20);
    // Works on values that text extraction and other views of the document share.
    explicit RenderCache(ObjectCache& values);
    ~RenderCache();
    RenderCache(const RenderCache&) = delete;
    RenderCache& operator=(const RenderCache&) = delete;

    ObjectCache& Values() { return values_; }
    template <class T, class Make, class Size>
    std::shared_ptr<const T> Get(Kind kind, const IPtr<IPdfObj>& object, uint32_t variant, Make&& make, Size&& size) {
        return values_.Get<T>(kind, object, variant, std::forward<Make>(make), std::forward<Size>(size));
    }

    // Working memory and drawn glyphs. One render at a time has it; the next one finds the glyphs there.
    std::unique_ptr<RenderScratch> TakeScratch();
    void ReturnScratch(std::unique_ptr<RenderScratch> scratch);

  private:
    const std::unique_ptr<ObjectCache> own_;
    ObjectCache& values_;
    std::mutex mutex_;
    std::vector<std::unique_ptr<RenderScratch>> scratches_;
};

}  // namespace tavro
