#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "app/shell/services/service.h"
#include "app/shell/settings/remembered.h"
#include "app/shell/window/input.h"
#include "engine/api/handles.h"
#include "platform/base/geometry.h"

namespace rireriredor {
class Painter;
}

namespace rireriredor::reading_aids {

inline Service<void(int x, int y)> ShowViewContextMenu;  // a right click on the pages that nobody else has taken
inline Service<void(int x, int y)> OnRulerDown;          // the mouse hooks hear only of presses on the pages
// Colours a page that has just been painted there as the user wants pages: tinted, or inverted at night.
inline Service<void(const Painter& painter, const RECT& page)> TintPage;
inline Service<COLORREF(COLORREF colour)> ColourOnPage;  // what becomes of one there
inline Service<bool()> HasTint;                          // by day
inline Service<void()> TakeTintOff;
inline Service<void()> StopHidingStatusBar;
inline Service<void(const DocumentPlace& place)> OnLinkFollowed;  // from there; Previous View leads back
// Those of a page as Reflow shows them; for any thread.
inline Service<std::vector<std::u16string>(tavro::Handle document, int32_t page)> ReflowedParagraphs;
inline Service<void()> UncoverPages;  // ends reflow and the text viewer, for who has something to show on the pages

// For the panes of a split: the mouse over one, in the main window's coordinates, and what the aids paint over it.
// `corner` is where the pane's own coordinates begin in those.
inline Service<bool(const MouseInput& mouse)> OnPaneMouse;
inline Service<void(const Painter& painter, POINT corner)> PaintOverPane;

}  // namespace rireriredor::reading_aids
