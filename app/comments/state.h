#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "app/comments/records/annot_info.h"
#include "app/shell/documents/editing/edit_scope.h"
#include "platform/base/geometry.h"

// What the package knows of the active document's comments, and which of them is selected. Opening a file reads none of
// them: pages are read when there is time, or when they are needed. A record holds until the next one is read.
namespace rireriredor::comments {

const std::vector<AnnotInfo>& AllComments();  // page by page; reads what is still missing
bool HasComments();                           // as far as that can be told without waiting
uint64_t CommentsVersion();                   // changes whenever the records change

// The following answers come from what has been read.
bool AreAllCommentsRead();
const std::vector<AnnotInfo>& KnownComments();
const AnnotInfo* FindComment(int32_t id);
std::span<const AnnotInfo> CommentsOnPage(int32_t page);
int32_t WholeOf(int32_t id);  // the comment that it is a part of, or itself

void ReadCommentsOfPage(int32_t page);
void ReadPageOfComment(int32_t id);  // for a comment that was just made
void ReadMoreComments();             // for a few milliseconds
void ReadCommentsInSpareTime();      // once the engine has imported all annotations
void RefreshComments(const EditedPages& edited);

int32_t SelectedComment();                // of several, the last
std::vector<int32_t> SelectedComments();  // in the order in which they were selected
void SetSelectedComment(int32_t id);      // and no other; none for an id that no comment has
// Selects a comment away from its page: Cut, Copy and the format panel then mean it too.
void ChooseComment(int32_t id);
void ToggleSelectedComment(int32_t id);  // the others stay as they are

// A comment for later, also for a file that was opened anew, where it has another id.
struct HeldComment {
    uint64_t document = 0;  // see DocumentSerial
    AnnotInfo record;
};
std::optional<HeldComment> HoldComment(int32_t id);
int32_t FindAgain(const HeldComment& held);  // kNoComment when it is gone

// Where a comment is in the main window; nothing while its page is out of view.
std::optional<RECT> CommentClientRect(const AnnotInfo& record);
bool IsCommentInView(const AnnotInfo& record);
void BringCommentIntoView(int32_t id);

}  // namespace rireriredor::comments
