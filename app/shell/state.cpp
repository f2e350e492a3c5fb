#include "app/shell/state.h"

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
    return hasDocument ? view.PageAt(document.scroll) : 0;
}

ApplicationState& App() {
    return *current;
}

bool IsDocumentDirty() {
    return App().hasDocument && App().document.dirty;
}

}  // namespace rireriredor
