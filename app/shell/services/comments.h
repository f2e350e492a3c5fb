#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "app/shell/services/service.h"

namespace rireriredor::comments {

inline Service<void(int32_t annotation)> ShowNote;     // opens its pop-up for typing
inline Service<void(int32_t annotation)> ShowNewNote;  // the last step has made it, and Esc takes it back
inline Service<bool()> AreHidden;                      // all of them, for as long as the user looks at the tab that way
inline Service<void(int32_t annotation)> ShowInPanel;
// The annotation that was selected on its page is selected as a comment too; 0 when that is over.
inline Service<void(int32_t annotation)> FollowSelection;
struct ImportedComments {
    bool isRead = false;    // the file is XFDF with a list of comments
    bool isEmpty = false;   // with none that can be made here
    bool hasNews = false;   // something did not simply come in
    std::u16string text{};  // for the user: what came in and what did not, or why the file can't be read
};
// Adds the comments of a file to the active document, as one step of undo.
inline Service<ImportedComments(std::string_view file)> ImportCommentsOf;
inline Service<void()> CommitNotePopup;  // before a press on the page does something else

}  // namespace rireriredor::comments
