/*
 * Holds the pointer behind App() and decides which page counts as the current one.
 */
#include "app/shell/state.h"

#include <algorithm>

namespace rireriredor {
namespace {

ApplicationState* current = nullptr;

}  // namespace

ApplicationState::ApplicationState() : store(std::make_unique<PageStore>()) {
    // App() dereferences this pointer unchecked, so it may be called only between here and the
    // destructor.
    current = this;
}

ApplicationState::~ApplicationState() {
    current = nullptr;
}

int32_t ApplicationState::CurrentPage() const {
    if (!hasDocument) return 0;
    std::vector<int32_t> visible;
    view.VisiblePages(document.scroll, &visible);
    if (view.Mode() == LayoutMode::SinglePage || visible.empty()) return view.PageAt(document.scroll);
    const auto isVisible = [&](int32_t page) { return std::ranges::count(visible, page) > 0; };
    // A chosen page wins only while the view stands exactly where the choice left it.
    if (document.scroll == document.chosenScroll && isVisible(document.chosenPage)) return document.chosenPage;
    // At the very end the last visible page wins, even if a taller one fills more of the view.
    if (document.scroll > 0 && document.scroll == view.ScrollMax()) return visible.back();
    // With equal areas the earlier page in the list wins.
    return *std::ranges::max_element(visible, {}, [&](int32_t page) { return SeenArea(page); });
}

int64_t ApplicationState::SeenArea(int32_t page) const {
    const RECT area{0, 0, ViewWidth(), ViewHeight()};
    RECT rect, seen;
    if (!view.PageRect(page, document.scroll, &rect) || !IntersectRect(&seen, &rect, &area)) return 0;
    return int64_t{seen.right - seen.left} * (seen.bottom - seen.top);
}

ApplicationState& App() {
    return *current;
}

}  // namespace rireriredor
