#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "engine/content/operators/content_ops.h"
#include "engine/content/operators/optional_content.h"
#include "engine/render/content/render_scratch.h"
#include "engine/render/paints/prepared_paints.h"
#include "engine/render/render_cache.h"
#include "engine/render/shown_ink.h"

namespace tavro {

// A few lines of forms that show each other ask for more drawing than any machine can do. So what a page repeats is
// paid for out of a budget that grows with the size of its content; what it draws for the first time is free and is
// never left out. The unit is about what a simple operation takes.
class WorkBudget {
  public:
    // What it costs to paint every pixel of a page of the usual size.
    enum PixelCost : int64_t { kFilled = 2'000, kComposited = 40'000 };

    explicit WorkBudget(const IntRect& target);

    void Earn(const PsrContent& content);
    void Spend(size_t units) { spent_ += repeats_ > 0 ? static_cast<int64_t>(units) : 0; }
    void Spend(const IntRect& area, PixelCost cost);
    void SpendOnEdges(const PolygonList& shape, const IntRect& area);
    bool IsSpent() const { return spent_ > earned_; }
    bool RefusesWork() const { return repeats_ > 0 && IsSpent(); }

  private:
    friend class StreamGuard;

    const double pagePixels_;
    int64_t earned_ = 2'000'000, spent_ = 0;
    int repeats_ = 0;  // open streams that have been drawn before
};

// How far what a content stream paints depends on what lies below it.
enum class Blending : uint8_t {
    None,
    Darkens,  // only by modes for which white paper is the same as no backdrop
    Any
};

// What all content streams of one render share.
struct RenderSession {
    RenderCache& cache;
    RenderScratch& scratch;
    const OptionalContent& layers;
    const std::atomic<bool>* cancel = nullptr;
    bool thinLines = false;
    WorkBudget work;
    ShownInk ink = ShownInk::All;
    const std::vector<Rect>& withoutText;

    PreparedPaints<PaintSource> patterns{};
    PreparedPaints<Mask> softMasks{};
    std::unordered_map<const void*, Blending> formBlending{};
    std::vector<const void*> activeStreams{};
    int openCanvases = 0;
    std::unordered_set<const void*> drawnStreams{};

    bool IsStopped() const { return work.RefusesWork() || (cancel && cancel->load(std::memory_order_relaxed)); }
};

// Holds while a group, soft mask or pattern cell is drawn on a canvas of its own.
class OpenCanvas {
  public:
    explicit OpenCanvas(RenderSession& session) : session_(session) { ++session_.openCanvases; }
    ~OpenCanvas() { --session_.openCanvases; }
    OpenCanvas(const OpenCanvas&) = delete;
    OpenCanvas& operator=(const OpenCanvas&) = delete;

  private:
    RenderSession& session_;
};

// Holds while a form, pattern cell or glyph is being drawn. False when it must not be: it is inside itself or too deep,
// or there is no work left for it.
class StreamGuard {
  public:
    StreamGuard(RenderSession& session, const ObjectSource& source, const IPtr<IPdfStreamObj>& stream);
    ~StreamGuard();
    StreamGuard(const StreamGuard&) = delete;
    StreamGuard& operator=(const StreamGuard&) = delete;

    explicit operator bool() const { return content_ != nullptr; }
    const PsrContent& Content() const { return *content_; }

  private:
    RenderSession& session_;
    const bool isRepeat_;
    std::shared_ptr<const PsrContent> content_;
};

}  // namespace tavro
