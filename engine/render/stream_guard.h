#pragma once

#include "engine/render/content_renderer.h"

namespace tavro {

// Holds while a form, pattern or glyph is being drawn. False when it must not be: it is inside itself, or too deep.
class StreamGuard {
  public:
    StreamGuard(RenderSession& session, const void* stream) : session_(session) {
        constexpr size_t kMaxDepth = 28;
        auto& active = session.activeStreams;
        isAllowed_ = active.size() < kMaxDepth && std::find(active.begin(), active.end(), stream) == active.end();
        if (isAllowed_) active.push_back(stream);
        session.operationsLeft -= 100;  // about what entering a stream costs
    }
    ~StreamGuard() {
        if (isAllowed_) session_.activeStreams.pop_back();
    }
    StreamGuard(const StreamGuard&) = delete;
    StreamGuard& operator=(const StreamGuard&) = delete;
    explicit operator bool() const { return isAllowed_; }

  private:
    RenderSession& session_;
    bool isAllowed_;
};

// The operations of a content stream, parsed once for all renders of the document.
std::shared_ptr<const PsrContent> StreamContent(RenderSession& session, const ObjectSource& source,
                                                const IPtr<IPdfStreamObj>& stream);

// Whether a group comes out the same without a surface of its own: then nothing in it may blend or let shine through.
// Only the resources are read; a state that is never used costs a little time.
bool HasPlainStates(RenderCache& cache, const ObjectSource& source, const IPtr<IPdfDict>& owner,
                    const IPtr<IPdfDict>& resources);

}  // namespace tavro
