/*
 * Finds the slot that holds one owner's state, in a tab's record or, where no tab fits, in a map
 * of the application, so that a caller gets one in either case.
 */
#include "app/shell/documents/tabs/tab_state.h"

#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/state.h"

namespace rireriredor {

std::shared_ptr<void>& TabSlot(const void* owner, Lifetime lifetime, int32_t tab) {
    ApplicationState& app = App();
    if (tab < 0 && app.hasDocument) tab = app.tabs.active;
    if (tab < 0 || tab >= TabCount()) return app.stateWithoutTab[owner];
    TabRecord& record = TabAt(tab);
    return (lifetime == Lifetime::Tab ? record.tabState : record.documentState)[owner];
}

}  // namespace rireriredor
