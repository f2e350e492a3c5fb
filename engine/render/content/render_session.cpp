#include "engine/render/content/render_session.h"

#include <algorithm>
#include <cmath>

#include "engine/content/operators/cached_values.h"

namespace tavro {

// Parts of a page and small pictures of it must not run out sooner than the whole at the usual size.
WorkBudget::WorkBudget(const IntRect& target) : pagePixels_(std::max(static_cast<double>(target.Area()), 1.3e6)) {}

void WorkBudget::Earn(const PsrContent& content) {
    constexpr int64_t kUnitsPerByte = 2'000, kMostUnits = 100'000'000;
    earned_ = std::min(earned_ + static_cast<int64_t>(content.text.size()) * kUnitsPerByte, kMostUnits);
}

// An edge costs by the pixels that it crosses, however little it fills.
void WorkBudget::SpendOnEdges(const PolygonList& shape, const IntRect& area) {
    constexpr double kAcrossPage = 16;
    if (repeats_ == 0) return;
    double crossed = 0;
    for (size_t i = 1; i < shape.points.size() && !area.IsEmpty(); ++i) {
        const Point &from = shape.points[i - 1], &to = shape.points[i];
        crossed += std::fmin(std::abs(to.x - from.x), area.Width()) + std::fmin(std::abs(to.y - from.y), area.Height());
    }
    Spend(shape.points.size() / 2 + static_cast<size_t>(kAcrossPage * crossed / std::sqrt(std::max(pagePixels_, 1.0))));
}

void WorkBudget::Spend(const IntRect& area, PixelCost cost) {
    Spend(static_cast<size_t>(static_cast<double>(area.Area()) / pagePixels_ * static_cast<double>(cost)));
}

StreamGuard::StreamGuard(RenderSession& session, const ObjectSource& source, const IPtr<IPdfStreamObj>& stream)
    : session_(session), isRepeat_(!session.drawnStreams.insert(stream.get()).second) {
    constexpr size_t kEnteringCost = 20;
    constexpr int kMostCanvases = 28;  // each may come to need all its pixels
    session.work.repeats_ += isRepeat_;
    session.work.Spend(kEnteringCost);
    std::vector<const void*>& active = session.activeStreams;
    if (session.IsStopped() || active.size() >= kMaxFormDepth || session.openCanvases >= kMostCanvases) return;
    if (std::ranges::count(active, stream.get())) return;
    content_ = StreamContent(session.cache.Values(), source, stream);
    active.push_back(stream.get());
    if (!isRepeat_) session.work.Earn(*content_);
}

StreamGuard::~StreamGuard() {
    session_.work.repeats_ -= isRepeat_;
    if (content_) session_.activeStreams.pop_back();
}

}  // namespace tavro
