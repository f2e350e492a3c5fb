#pragma once

#include <functional>
#include <string_view>

#include "platform/base/geometry.h"

struct WindowHandle;

// The bands of the main window: ribbon, tabs, sidebar, pages with their scroll bars, status bar. Rectangles and points
// are in its client coordinates.
namespace rireriredor {

class IconCache;
class Sidebar;

WindowHandle* MainWindow();
int WindowDpi();
int Scaled(int length);   // from 96 dpi to the window's
POINT PointerInWindow();  // (-1, -1) when the desktop does not tell
Sidebar& AppSidebar();    // for adding a panel
IconCache& AppIcons();

void Relayout();  // and tells the packages

// Room beside the pages. The first four lie outside the scroll bars, and a child window fills them; so do the panes of
// a split view, which come next. The rulers touch the pages and are painted by the overlay hook.
enum class Side { Left, Top, Right, Bottom, RightPane, BottomPane, LeftRuler, TopRuler };
// Keeps so many pixels free under a name, and lays the window out when that is new; 0 gives them back. Of bands on one
// side the one that came first is outermost.
void ReserveBand(std::string_view name, Side side, int thickness);
RECT BandRect(std::string_view name);  // as laid out last: ask in the layout hook
// The answer brings the pages back to where they stand now, after panels went and came again.
std::function<void()> HoldPagesBesidePanels();

RECT WindowArea();                  // all of it
RECT DocumentArea();                // where the pages are
RECT DocumentAreaWithScrollBars();  // with all panes of a split: for a view that takes their place
bool IsInDocumentArea(int x, int y);

enum class Repainted { Itself, WithChildren };
void InvalidateWindow(Repainted what = Repainted::Itself);
void InvalidateDocumentArea();  // with the rulers
void InvalidatePart(const RECT& rect);

}  // namespace rireriredor
