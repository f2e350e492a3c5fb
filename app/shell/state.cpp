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
    const bool isChosen = document.chosenPage > 0 && document.scroll == document.chosenScroll;
    const bool isAtEnd = document.scroll > 0 && document.scroll == view.ScrollMax();
    if (view.Mode() == LayoutMode::SinglePage || (!isChosen && !isAtEnd)) return top;
    std::vector<int32_t> visible;
    view.VisiblePages(document.scroll, &visible);
    if (isChosen && std::ranges::find(visible, document.chosenPage) != visible.end()) return document.chosenPage;
    return isAtEnd && !visible.empty() ? visible.back() : top;
}

ApplicationState& App() {
    return *current;
}

bool IsDocumentDirty() {
    return App().hasDocument && App().document.dirty;
}

}  // namespace rireriredor
