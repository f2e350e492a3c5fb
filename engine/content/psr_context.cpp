#include "engine/content/psr_context.h"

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
    selection.reset();
    isPrepared_ = false;
    return true;
}

void PSRContext::PrepareSearch() {
    if (isPrepared_) return;
    flow_ = FlowText(*text_, ReadableRuns(*text_));
    origins_.clear();
    prepared_ = PrepareForSearch(flow_.text, &origins_);
    isPrepared_ = true;
}

TextMatch PSRContext::MatchOf(const SearchPattern::Match& found) const {
    const size_t first = origins_[found.start], last = origins_[found.end - 1];
    TextMatch match{found.start, found.end, {}, flow_.text.substr(first, last + 1 - first)};
    match.parts = PartsOf(std::span(flow_.places).subspan(first, last + 1 - first));
    return match;
}

std::optional<TextMatch> PSRContext::Find(const SearchPattern& pattern, size_t from) {
    PrepareSearch();
    while (const auto found = pattern.Find(prepared_, from)) {
        TextMatch match = MatchOf(*found);
        if (!match.parts.empty()) return match;  // else it is a blank that nothing on the page stands for
        from = found->end;
    }
    return {};
}

std::optional<TextMatch> PSRContext::FindBackward(const SearchPattern& pattern, size_t before) {
    std::optional<TextMatch> last;
    for (auto match = Find(pattern, 0); match && match->end <= before; match = Find(pattern, match->end)) {
        last = std::move(match);
    }
    return last;
}

}  // namespace tavro
