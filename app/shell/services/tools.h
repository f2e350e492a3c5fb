#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "app/rendering/page_text.h"
#include "app/shell/services/service.h"

namespace rireriredor::tools {

enum class Markup : int32_t { Highlight, Underline, Strikethrough, Squiggly };
// Marks the lines of text that are selected; whether it did.
inline Service<bool(Markup kind, std::span<const SelectionRect> lines)> MarkupTextSelection;
// Gives a text box another text, which may make it grow; false for any other annotation.
inline Service<bool(int32_t annotation, const std::u16string& text)> ChangeTextOf;
inline Service<int32_t()> SelectedShapeHandle;  // of the annotation that is selected on its page; 0 for none
inline Service<std::vector<int32_t>()> SelectedShapeHandles;  // of all annotations that are
// Selects what was chosen elsewhere, as in a list; what no tool can change leaves nothing selected.
inline Service<void(const std::vector<int32_t>& annotations)> SelectAnnotations;
// A shape is being drawn that is not on its page yet; Undo takes back its last corner, or all of it.
inline Service<bool()> IsDrawing;
inline Service<void()> TakeBackCorner;
// Its last corner is on its first, so that it looks finished: the next HeldWork puts it on its page.
inline Service<bool()> HasClosedOutline;
inline Service<bool()> CanCopyAnnotations;
inline Service<void()> CopyAnnotations;  // what Cut would take
// Asked before the active document is saved. An answer is called with the path of the new file: the user trusts the
// document always, and that was said of the old one.
inline Service<std::function<void(const std::u16string& path)>()> KeepTrust;

}  // namespace rireriredor::tools
