#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "app/comments/records/comment_spec.h"

// Changes of the active document's comments. Each is one step of undo.
namespace rireriredor::comments {

// Tells the user when the document cannot be changed.
bool RequireEditableDocument(const std::u16string& operation);

void DeleteCommentWithUndo(int32_t id);
void DeleteSelectedComments();
void EditNote(int32_t id, const std::u16string& text);

// Undo and redo for comments that were added. False when there was no comment to take out or to put back.
bool TakeOutComments(std::span<const int32_t> handles);
bool PutBackComments(std::span<const int32_t> handles);

}  // namespace rireriredor::comments
