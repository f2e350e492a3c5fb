#pragma once

#include <optional>
#include <vector>

#include "app/chrome/painter.h"
#include "app/reading_aids/measuring/ruler_ticks.h"
#include "app/reading_aids/view_settings.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/documents/tabs/tab_state.h"
#include "app/shell/navigation/page_ids.h"
#include "engine/api/geometry.h"

namespace rireriredor::reading_aids {

// The rulers beside the pages, the guides that are pulled out of them, and the box that tells where the pointer is. All
// measure from the top left corner of a page as it is shown. Points are in the main window's client area.
class Rulers {
  public:
    Setting shown{u"view.rulers", 0}, guidesShown{u"view.guides", 0}, coordinateShown{u"view.cursorCoord", 0};

    void Toggle();
    void ReserveBands() const;
    void AddUnitRows(PopupMenu& menu);

    // The mouse functions return true when the rulers took the message.
    bool OnLeftDown(POINT point);
    bool OnMove(POINT point);
    bool OnLeftUp(POINT point);
    bool CancelDrag();

    void PaintGuides(const Painter& painter) const;
    void PaintRulers(const Painter& painter) const;
    void PaintCursorCoordinate(const Painter& painter, POINT corner = {}) const;  // `corner`: see PaintOverPane

  private:
    // A line of the page, in its user space: it stays where it is when pages are moved, cropped and turned.
    struct Guide {
        PageId page;
        tavro::Point from, to;
    };
    struct SeenGuide {
        size_t index;
        bool vertical;
        int at;
    };
    struct Drag {
        std::optional<size_t> guide;  // none for a new one
        bool vertical;
        POINT at;
    };
    static RulerUnit Unit();
    void SetUnit(int32_t unit);
    std::optional<Drag> DragFrom(POINT point) const;
    std::vector<SeenGuide> SeenGuides() const;
    void PaintBand(const Painter& painter, const RECT& band, const RECT& page, bool vertical) const;

    mutable PerTab<std::vector<Guide>> guides_;
    std::optional<Drag> drag_;
    std::optional<POINT> pointer_;  // while it is over the pages
};

}  // namespace rireriredor::reading_aids
