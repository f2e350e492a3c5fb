#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "app/annotwriters/geometry/shape_frames.h"

// Typing on a page.
namespace rireriredor::tools {

// The functions that begin a text open the editor; the shape is made or changed when it closes.
void BeginTextAt(ToolKind kind, int32_t page, PdfPt click);
// A click that ends a text beside its letters opens the next one of its kind there. Null when no such text is being
// typed, or the click means another comment.
std::function<void()> NextTextAt(int x, int y);
void BeginTextbox(int32_t page, const PdfRect& dragged);
void BeginCallout(int32_t page, PdfPt tip, PdfPt corner);
// Begins to replace text. What goes on from page to page is struck out on all, and the new text stands on the last one.
// Each of the others has its `struckBefore`, made together with the text.
void BeginReplaceText(int32_t page, const std::vector<TextQuad>& lines, std::vector<Created> struckBefore);
void EditTextShape(Created shape);

// The editor with its text and caret, for HoldWith. What is committed before the answer is called goes on
// being typed after it, and is one shape. Null when no editor is open.
std::function<void()> HoldTyping();

bool IsEditorOpen();
void CloseEditor(bool commit);
void GiveUpTyping();  // as Esc does: Redo has what was typed
void CommitAndSelectText();
const Created* TypedShape();  // what is being typed, in its present style; null when there is none
void RestyleTyping(const std::function<void(ToolStyle&)>& restyle);
bool RestyleTyping(int key);  // with Ctrl: bold and italic, for the whole text
void KeepEditorOnShape();     // after scrolling and zooming

// Gives a text box another text, and the room that it needs. False when it is none, or refuses.
bool ChangeText(int32_t handle, const std::u16string& text);

// A text of the Typewriter that hangs from the point, with as long lines as the page has room for.
std::optional<Created> PasteTypewriterText(int32_t page, PdfPt point, const std::u16string& text);
// A typed signature of the current style that stands on the point.
Created TypedSignature(int32_t page, PdfPt point, const std::u16string& text);

}  // namespace rireriredor::tools
