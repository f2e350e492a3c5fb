#pragma once

#include <cstdint>

#include "app/shell/services/service.h"

namespace rireriredor::comments {

inline Service<void(int32_t annotation)> ShowNote;  // opens its pop-up for typing
inline Service<bool()> AreHidden;                   // all of them, for as long as the user looks at the tab that way
inline Service<void(int32_t annotation)> ShowInPanel;
// The annotation that was selected on its page is selected as a comment too; 0 when that is over.
inline Service<void(int32_t annotation)> FollowSelection;
inline Service<void()> CommitNotePopup;  // before a press on the page does something else

}  // namespace rireriredor::comments
