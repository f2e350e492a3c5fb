/*
 * Draws the rulers, the guides pulled out of them and the pointer's coordinates. Guides are kept
 * as two points in the page's own coordinates together with the page's id, and are mapped to the
 * window afresh for each hit test and painting, so they follow zoom, scrolling and rotation. A
 * press fills drag_, moves update it, and the release changes the list of guides. The two bands
 * are reserved under fixed names, by which they are found again for painting and for the mouse.
 */
#include "app/reading_aids/measuring/rulers.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/chrome/theme.h"
#include "app/reading_aids/magnifying/seen_pages.h"
#include "app/reading_aids/view_font.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "app/shell/settings/settings.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::reading_aids {
namespace {

constexpr char kTopBand[] = "top ruler", kLeftBand[] = "left ruler";
constexpr int kThickness = 18, kLabelDistance = 50, kGuideReach = 4, kCoordinateStrip = 40;
constexpr COLORREF kGuideColour = RGB(0, 170, 220), kDraggedGuideColour = RGB(0, 120, 200);

// The coordinate that a vertical line, or a horizontal one, stands at.
int Across(POINT point, bool vertical) {
    return vertical ? point.x : point.y;
}

int EdgeOf(const RECT& page, bool vertical) {
    return Across({page.left, page.top}, vertical);
}

void DrawAcrossPages(const Painter& painter, bool vertical, int at, LineKind kind, COLORREF colour) {
    const RECT area = DocumentArea();
    painter.Line({vertical ? at : area.left, vertical ? area.top : at},
                 {vertical ? at : area.right, vertical ? area.bottom : at}, colour, kind);
}

}  // namespace

void Rulers::Toggle() {
    // A drag is ended first, so that the mouse is not still held for rulers that have gone.
    CancelDrag();
    shown.Toggle();
    ReserveBands();
}

void Rulers::ReserveBands() const {
    // The bands also stay while another document is on its way; otherwise the document area would
    // change its size twice in between.
    const int thickness = shown.IsOn() && (HasDocument() || IsAnotherDocumentComing()) ? Scaled(kThickness) : 0;
    ReserveBand(kTopBand, Side::TopRuler, thickness);
    ReserveBand(kLeftBand, Side::LeftRuler, thickness);
}

RulerUnit Rulers::Unit() {
    return PreferredUnit();
}

void Rulers::SetUnit(int32_t unit) {
    WriteRulerUnit(unit);
    InvalidateDocumentArea();
}

void Rulers::AddUnitRows(PopupMenu& menu) {
    if (!shown.IsOn()) return;
    menu.Line();
    for (int32_t unit = 0; unit < kRulerUnits; ++unit) {
        menu.Add(
            kUnitNames[unit], [this, unit] { SetUnit(unit); }, true, unit == static_cast<int32_t>(Unit()));
    }
    if (guides_->empty()) return;
    menu.Add(u"Clear Guides", [this] {
        guides_->clear();
        InvalidateDocumentArea();
    });
}

std::optional<Rulers::Drag> Rulers::DragFrom(POINT point) const {
    // OnLeftDown lets through only points on a ruler or in the document area, so a point outside
    // the area is on a ruler and starts a new guide, without an index. The left ruler gives
    // vertical guides, the top one horizontal ones.
    if (!IsInDocumentArea(point.x, point.y)) return Drag{std::nullopt, point.x < DocumentArea().left, point};
    for (const auto& [index, vertical, at] : SeenGuides()) {
        // Where several guides are within reach, the earliest in the list is taken.
        if (std::abs(Across(point, vertical) - at) <= HitReach(Scaled(kGuideReach)))
            return Drag{index, vertical, point};
    }
    return std::nullopt;
}

std::vector<Rulers::SeenGuide> Rulers::SeenGuides() const {
    std::vector<SeenGuide> seen;
    const std::optional<PageMapping> mapping = ClientMapping(CurrentPage());
    for (size_t i = 0; mapping && i < guides_->size(); ++i) {
        const auto& [page, start, end] = (*guides_)[i];
        if (page != IdOfPage(CurrentPage())) continue;
        const tavro::Point from = mapping->ToView(start), to = mapping->ToView(end);
        // Decided from the mapped points, not stored: ends at 200, 50 and 200, 150 make a vertical
        // guide at 200, and after a quarter turn of the page the same guide lies horizontally.
        const bool vertical = std::abs(to.x - from.x) < std::abs(to.y - from.y);
        // The index is the place in guides_, not in this shorter list, because OnLeftUp erases by
        // it.
        seen.push_back({i, vertical, static_cast<int>(std::lround(vertical ? from.x : from.y))});
    }
    return seen;
}

bool Rulers::OnLeftDown(POINT point) {
    const RECT top = BandRect(kTopBand), left = BandRect(kLeftBand), area = DocumentArea();
    const bool onRuler = PtInRect(&top, point) || PtInRect(&left, point);
    if (!shown.IsOn() || !(onRuler || PtInRect(&area, point))) return false;
    // The corner where both rulers meet belongs to neither of them, so it changes the unit and
    // starts no drag.
    if (point.x < area.left && point.y < area.top) {
        SetUnit(static_cast<int32_t>(Unit()) + 1);
    } else if (guidesShown.IsOn()) {
        drag_ = DragFrom(point);
        if (drag_) HoldMouse();
    }
    // A ruler takes each press on it, even with guides hidden; over the pages a press is taken
    // only if it caught a guide, and is otherwise left to others.
    return onRuler || drag_;
}

bool Rulers::OnMove(POINT point) {
    const std::optional<POINT> before =
        std::exchange(pointer_, PagesSeenAt(point) ? std::optional(point) : std::nullopt);
    // Both the old and the new place are repainted, since the pointer may have passed into another
    // view, where the old text would remain. This comes before the test for a drag, so the
    // coordinates keep up during one too.
    for (const std::optional<POINT>& at : {before, pointer_}) {
        if (!at || !coordinateShown.IsOn()) continue;
        if (!IsInDocumentArea(at->x, at->y)) {
            RepaintPagesAt(*at);
            continue;
        }
        RECT strip = DocumentArea();
        // Only the strip that holds the text is redrawn: the box stands between 27 and 6 above the
        // lower edge, well within 40.
        strip.top = strip.bottom - Scaled(kCoordinateStrip);
        InvalidatePart(strip);
    }
    if (!drag_) return false;
    drag_->at = point;
    InvalidateDocumentArea();
    return true;
}

// A guide that is let go beside the pages is gone.
bool Rulers::OnLeftUp(POINT point) {
    if (!drag_) return false;
    // A copy, because CancelDrag empties drag_.
    const Drag drag = *drag_;
    CancelDrag();
    // Moving a guide means erasing it and adding it again at the end of the list, so without a new
    // place only the erasing is left.
    if (drag.guide) guides_->erase(guides_->begin() + static_cast<ptrdiff_t>(*drag.guide));
    const std::optional<PageMapping> mapping = ClientMapping(CurrentPage());
    if (mapping && IsInDocumentArea(point.x, point.y)) {
        // Two points give the guide its position and direction; a vertical one let go at 300, 200
        // is stored from there to 300, 300. The length doesn't show, as guides are drawn across
        // the whole area.
        const double x = point.x, y = point.y, length = 100;
        guides_->push_back(
            {IdOfPage(CurrentPage()), mapping->ToUser(tavro::Point{x, y}),
             mapping->ToUser(tavro::Point{drag.vertical ? x : x + length, drag.vertical ? y + length : y})});
    }
    return true;
}

bool Rulers::CancelDrag() {
    // Without a drag nothing is let go, so a mouse held by someone else is not released here.
    if (!std::exchange(drag_, std::nullopt)) return false;
    LetMouseGo();
    InvalidateDocumentArea();
    return true;
}

void Rulers::PaintGuides(const Painter& painter) const {
    if (!HasDocument() || !shown.IsOn() || !guidesShown.IsOn()) return;
    for (const auto& [index, vertical, at] : SeenGuides()) {
        // The guide being dragged is left out at its old place. A new one has no index, which
        // equals none in the list, so all the others are drawn.
        if (drag_ && drag_->guide == index) continue;
        DrawAcrossPages(painter, vertical, at, LineKind::Solid, kGuideColour);
    }
    if (drag_)
        DrawAcrossPages(painter, drag_->vertical, Across(drag_->at, drag_->vertical), LineKind::Dotted,
                        kDraggedGuideColour);
}

// `vertical`: the band at the left.
void Rulers::PaintBand(const Painter& painter, const RECT& band, const RECT& page, bool vertical) const {
    const Palette& colours = BasePalette();
    const RECT area = DocumentArea();
    // From pixels along the band and from its inner edge outwards.
    const auto box = [&](int from, int to, int inner, int outer) {
        // In bands 18 thick that begin at 0, a tick from 100 to 101 reaching from 1 to 16 becomes
        // 2, 100, 17, 101 at the left and 100, 2, 101, 17 at the top.
        return vertical ? RECT{band.right - outer, from, band.right - inner, to}
                        : RECT{from, band.bottom - outer, to, band.bottom - inner};
    };
    const int from = vertical ? area.top : area.left, to = vertical ? area.bottom : area.right,
              thickness = Scaled(kThickness);
    // In the order of RulerTick::Kind, which is the index: a thickness of 18 gives 15 for major, 6
    // for medium and 3 for minor ticks.
    const int lengths[] = {thickness - 3, thickness / 3, thickness / 5};
    painter.Fill(band, colours.background);
    painter.Fill(box(from, to, 0, 1), colours.separator);
    // The left band measures downwards from the page's top edge, which EdgeOf gives for a
    // horizontal line; hence the negation.
    for (const RulerTick& tick :
         RulerTicks(Unit(), ViewZoom(), EdgeOf(page, !vertical), from, to, Scaled(kLabelDistance))) {
        painter.Fill(box(tick.position, tick.position + 1, 1, 1 + lengths[tick.kind]), colours.secondaryText);
        if (tick.kind != RulerTick::Major) continue;
        // Adding 0.0 turns a negative zero into a plain one, so the label at the edge can't get a
        // minus sign.
        const std::u16string label = base::DecodeUtf8(base::FormatShortest(tick.value + 0.0));
        const Font font = ViewFont(kLabelPoints - 1);
        if (!vertical) {
            painter.Text(
                label, box(tick.position + Scaled(3), tick.position + Scaled(kLabelDistance), thickness / 3, thickness),
                font, colours.text);
            continue;
        }
        // The band is too narrow for a number, so its digits stand below each other.
        int y = tick.position + Scaled(2);
        // At a scale of 1 the digits of 150 at a tick on 100 start at 102, 111 and 120; a point
        // takes 7 instead of 9.
        for (const char16_t digit : label) {
            painter.Text({digit}, box(y, y + Scaled(10), thickness / 3, thickness), font, colours.text,
                         TextAlign::Centre);
            y += Scaled(digit == u'.' ? 7 : 9);
        }
    }
}

void Rulers::PaintRulers(const Painter& painter) const {
    const std::optional<RECT> page = PageRectInClient(CurrentPage());
    if (!page || !shown.IsOn()) return;
    const RECT top = BandRect(kTopBand), left = BandRect(kLeftBand), corner{left.left, top.top, left.right, top.bottom};
    PaintBand(painter, top, *page, false);
    PaintBand(painter, left, *page, true);
    painter.Fill(corner, BasePalette().hoverFill);
    painter.Text(UnitName(Unit()), corner, ViewFont(kLabelPoints - 1), BasePalette().text, TextAlign::Centre);
}

void Rulers::PaintCursorCoordinate(const Painter& painter, POINT corner) const {
    const std::optional<SeenPages> seen =
        coordinateShown.IsOn() && pointer_ ? PagesSeenAt(*pointer_) : std::optional<SeenPages>();
    // `corner` tells which view is being painted: a pane by the corner of its area, the main view
    // by 0, 0. Only the view under the pointer shows the text.
    const bool isHere = seen && (seen->pane ? corner.x == seen->area.left && corner.y == seen->area.top
                                            : corner.x == 0 && corner.y == 0);
    if (!isHere) return;
    std::u16string text = u"outside the page";
    if (seen->page) {
        // Dividing by the zoom turns pixels from the page's edge into points: 150 pixels at a zoom
        // of 1.5 are 100 points.
        const auto length = [&](int pixels) { return FormatLength(Unit(), pixels / static_cast<double>(ViewZoom())); };
        text = u"p." + base::IntToWide(seen->page) + u"   x " + length(pointer_->x - seen->shownAt.left) + u"   y " +
               length(pointer_->y - seen->shownAt.top);
    }
    RECT area = seen->area;
    // From window coordinates to those of the view being painted.
    OffsetRect(&area, -corner.x, -corner.y);
    const Font font = ViewFont(kLabelPoints);
    // The right edge is fixed, and the box grows to the left with its text.
    const RECT box{area.right - Scaled(20) - TextWidth(text, font), area.bottom - Scaled(27), area.right - Scaled(8),
                   area.bottom - Scaled(6)};
    painter.Rounded(box, 0, BasePalette().background, BasePalette().separator);
    painter.Text(text, box, font, BasePalette().text, TextAlign::Centre);
}

}  // namespace rireriredor::reading_aids
