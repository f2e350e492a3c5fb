#include "app/shell/state.h"

#include <algorithm>

namespace rireriredor {
namespace {

ApplicationState* current = nullptr;

}  // namespace

ApplicationState::ApplicationState() : store(std::make_unique<PageStore>()) {
    current = this;
}

ApplicationState::~ApplicationState() {
    current = nullptr;
}

int32_t ApplicationState::CurrentPage() const {
    if (!hasDocument) return 0;
    const int32_t top = view.PageAt(document.scroll);
    std::vector<int32_t> visible;
    view.VisiblePages(document.scroll, &visible);
    if (view.Mode() == LayoutMode::SinglePage || visible.empty()) return top;
    const auto isVisible = [&](int32_t page) { return std::ranges::count(visible, page) > 0; };
    if (document.scroll == document.chosenScroll && isVisible(document.chosenPage)) return document.chosenPage;
    if (document.scroll > 0 && document.scroll == view.ScrollMax()) return visible.back();
    return isVisible(top) ? top : visible.front();  // the view may begin in the gap below a page
}

ApplicationState& App() {
    return *current;
}

}  // namespace rireriredor
