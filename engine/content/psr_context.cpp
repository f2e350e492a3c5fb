#include "engine/content/psr_context.h"

#include <algorithm>
#include <limits>

namespace tavro {

PSRContext::PSRContext() : content_(ParseContentOps({})), text_(std::make_shared<PageText>()) {
    HandleRegistry::Register(this);
}

PSRContext::~PSRContext() {
    HandleRegistry::Unregister(this);
}

bool PSRContext::LoadPage(const TTavroPdfDoc& doc, int32_t page, std::span<const ExtraForm> above,
                          uint32_t displayFlags) {
    PageContent source;
    if (!PageContentOf(doc, page - 1, source)) return false;
    std::shared_ptr<const PsrContent> content = ParseContentOps(std::move(source.content));
    text_ = CollectTextRuns(source, content, above, doc.cache);
    content_ = std::move(content);
    objects_ = DisplayList(*content_, *text_, displayFlags);
    pageNumber_ = page;
    selection = {};
    hasFlow_ = isPrepared_ = false;
    return true;
}

const TextFlow& PSRContext::Flow() {
    if (!hasFlow_) flow_ = FlowText(*text_, ReadableRuns(*text_));
    hasFlow_ = true;
    return flow_;
}

size_t PSRContext::TextLength() {
    return Flow().text.size();
}

std::u16string PSRContext::TextOf(TextStretch stretch) {
    return Flow().text.substr(stretch.start, stretch.end - stretch.start);
}

std::vector<RunPart> PSRContext::PartsOf(TextStretch stretch) {
    const size_t end = std::min(stretch.end, TextLength()), start = std::min(stretch.start, end);
    return tavro::PartsOf(std::span(flow_.places).subspan(start, end - start));
}

TextStretch PSRContext::Find(const SearchPattern& pattern, size_t from) {
    if (!isPrepared_) {
        origins_.clear();
        prepared_ = PrepareForSearch(Flow().text, &origins_);
        isPrepared_ = true;
    }
    auto at = static_cast<size_t>(std::lower_bound(origins_.begin(), origins_.end(), from) - origins_.begin());
    while (const auto found = pattern.Find(prepared_, at)) {
        const TextStretch match{origins_[found->start], origins_[found->end - 1] + size_t{1}};
        if (!PartsOf(match).empty()) return match;  // else it is a blank that nothing on the page stands for
        at = found->end;
    }
    return {};
}

TextStretch PSRContext::FindBackward(const SearchPattern& pattern, size_t before) {
    TextStretch last;
    for (TextStretch match = Find(pattern, 0); !match.IsEmpty() && match.end <= before;
         match = Find(pattern, match.end)) {
        last = match;
    }
    return last;
}

size_t PSRContext::PositionAt(Point point) {
    // Another line costs more than another place on the same one.
    constexpr double kAcross = 8;
    const TextFlow& flow = Flow();
    double nearest = std::numeric_limits<double>::max();
    int32_t nearestRun = -1;
    double along = 0;
    Matrix toRun;
    for (size_t i = 0; i < flow.places.size(); ++i) {
        const int32_t index = flow.places[i].run;
        if (index < 0 || (i > 0 && flow.places[i - 1].run == index)) continue;
        const TextRun& run = text_->runs[static_cast<size_t>(index)];
        toRun = run.toPage.Inverted();
        const Point p = toRun.Apply(point);
        const double outsideX = std::max({0.0, -p.x, p.x - run.advance});
        const double outsideY =
            std::max({0.0, run.font->Descent() * run.fontSize - p.y, p.y - run.font->Ascent() * run.fontSize});
        const double distance = std::hypot(outsideX * std::hypot(run.toPage.a, run.toPage.b),
                                           kAcross * outsideY * std::hypot(run.toPage.c, run.toPage.d));
        if (distance >= nearest) continue;
        nearest = distance;
        nearestRun = index;
        along = p.x;
    }
    // Between the letters of that run: in front of one whose middle lies behind the point.
    size_t position = 0;
    for (size_t i = 0; i < flow.places.size(); ++i) {
        const TextPlace& place = flow.places[i];
        if (place.run != nearestRun || place.run < 0) continue;
        const float* offsets = text_->runs[static_cast<size_t>(place.run)].offsets + place.unit;
        const bool isPast = along > (offsets[0] + offsets[1]) / 2;
        const bool readsLeft = IsRightToLeft(flow.text[i]);
        if (isPast == readsLeft) return i;
        position = i + 1;
    }
    return position;
}

}  // namespace tavro
