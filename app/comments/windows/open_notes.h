#pragma once

#include <cstdint>
#include <functional>

#include "app/chrome/painter.h"

// Which comments of the active document have their pop-ups open, and where. A pop-up keeps its place beside its comment
// while the view scrolls and zooms, and is not seen while the comment's page is not.
namespace rireriredor::comments {

// Opens a pop-up for typing and closes the one that was opened before. It closes when the user goes on elsewhere.
void OpenNotePopup(int32_t id);
void OpenNewNote(int32_t id);  // made by the last step; Esc takes it back
void CommitSingleNote();
// Pop-ups that are opened this way stay until the user closes them.
void SetAllPopupsOpen(bool open);
bool AreAllPopupsOpen();
bool IsNotePopupOpen(int32_t id);

bool IsTypingNote();
void SaveNoteTexts();
// The comment of the note that is being typed may have gone out of view. Its next letter brings it back.
bool IsNoteTypedUnseen();
bool TypeInUnseenNote(char16_t unit);

void UpdateNotePopups();  // after an edit
void RestyleNotePopups();
std::function<void()> HoldNotePopups();  // with the caret, for HoldWith
void DropNotePopups();                   // without their texts

// A wedge from each comment to its pop-up. Whatever moves the pages paints them, so the pop-ups follow from here.
void PaintPopupConnectors(const Painter& painter);

}  // namespace rireriredor::comments
