/*
 * Draws the controls of the format panel and notes where each one lies. Painting runs downwards
 * from top, which starts above the window by the amount scrolled, while the callers move it on.
 * Each control that can be used goes through Record, whose running number is matched with the
 * hovered one from the previous painting; controls therefore have to be recorded in the same order
 * each time. Sizes are given for 96 dpi and scaled on the way to pixels.
 */
#include "app/tools/format/panel/pane.h"

#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/painting/figures.h"

namespace rireriredor::tools {
namespace {

constexpr int kMargin = 12, kRadius = 4, kHeaderHeight = 26, kChevronWidth = 18;
// A COLORREF has red in its lowest byte, so this is a red.
constexpr COLORREF kNoneStroke = 0x0000DC;

}  // namespace

Pane::Pane(const Painter& painter, int clientWidth, const FormatPanelState& shown, int hovered, PaneView& paneView)
    : Painter(painter),
      state(shown),
      view(paneView),
      fullWidth(clientWidth),
      top(-paneView.scrollY),
      hovered_(hovered) {}

// Measured from the left margin and the current height. At 96 dpi with top at 100, At(32, 30, 26)
// reaches from 44 to 74 across and from 100 to 126 down.
RECT Pane::At(int x, int width, int height, int down) const {
    return Within({Px(kMargin), top, 0, 0}, x, down, width, height);
}

// Runs on to the right margin, so its width follows that of the window.
RECT Pane::RestFrom(int x, int height) const {
    return {Px(kMargin) + Px(x), top, fullWidth - Px(kMargin), top + Px(height)};
}

RECT Pane::Inset(RECT rect, int x, int y) const {
    // A negative inset makes the rectangle larger. The sign is taken off before scaling, so both
    // directions are rounded alike.
    InflateRect(&rect, x < 0 ? Px(-x) : -Px(x), y < 0 ? Px(-y) : -Px(y));
    return rect;
}

RECT Pane::Within(const RECT& control, int x, int y, int width, int height) const {
    const int left = control.left + Px(x), upper = control.top + Px(y);
    return {left, upper, left + Px(width), upper + Px(height)};
}

// Adds the control to the hits and tells whether it is the hovered one, by comparing its index
// with the one ItemAt found.
bool Pane::Record(const RECT& rect, PanelControl control, int32_t value) {
    view.hits.push_back({rect, control, value});
    return std::ssize(view.hits) - 1 == hovered_;
}

void Pane::Button(const RECT& rect, PanelControl control, int32_t value, Look look) {
    // Record stands first in the condition so that a disabled button is recorded too. In the other
    // order it would be skipped and the numbers of the controls after it would shift.
    const bool hot = Record(rect, control, value) && look != Look::Disabled;
    const COLORREF fill = look == Look::Chosen ? colours.pressed : hot ? colours.hover : colours.window;
    // A flat button has its edge in the colour of its fill, so that no outline shows.
    const COLORREF line = look == Look::Chosen   ? colours.accent
                          : look == Look::Flat   ? fill
                          : look == Look::Framed ? colours.separator
                                                 : colours.border;
    Rounded(rect, kRadius, fill, line);
}

void Pane::Field(const RECT& rect, const std::u16string& text, PanelControl control, int32_t value) {
    Button(rect, control, value);
    Label(text, Inset(rect, 6, 0));
}

void Pane::DropDown(const RECT& rect, const std::u16string& text, PanelControl control) {
    Button(rect, control);
    const int split = rect.right - Px(kChevronWidth);
    Label(text, {rect.left + Px(6), rect.top, split, rect.bottom});
    Chevron({split, rect.top, rect.right, rect.bottom}, Arrow::Down, colours.text);
}

// No colour is shown as a white well with a red stroke from the lower left to the upper right.
void Pane::Well(const RECT& rect, int32_t colour) const {
    Rounded(rect, 3, colour == kNoColor ? RGB(255, 255, 255) : static_cast<COLORREF>(colour), colours.separator);
    if (colour != kNoColor) return;
    const RECT inner = Inset(rect, 2, 2);
    const auto real = [](int32_t value) { return static_cast<float>(value); };
    // The right and bottom of a rectangle lie just outside it, hence the 1 taken off to end on the
    // last pixel.
    Line(real(inner.left), real(inner.bottom - 1), real(inner.right - 1), real(inner.top), kNoneStroke,
         real(Px(5)) / 4);
}

void Pane::Swatch(const RECT& rect, int32_t colour, bool chosen, PanelControl control, int32_t value) {
    const bool hot = Record(rect, control, value);
    // The ring lies 3 units outside the swatch. It is drawn first so that the well covers its
    // middle, and a chosen swatch keeps its accent colour even when hovered.
    if (chosen || hot) Frame(Inset(rect, -3, -3), 5, chosen ? colours.accent : colours.pressed, Px(2));
    Well(rect, colour);
}

void Pane::ColourWheel(const RECT& rect, PanelControl control) {
    constexpr COLORREF kSlices[] = {0x0000FF, 0x00C8FF, 0x00C800, 0xFFC800, 0xFF0000, 0xFF00FF};
    constexpr int kSliceDegrees = 60, kStepDegrees = 10;
    // The hover ground has to be painted before the slices, which would otherwise disappear
    // beneath it.
    if (Record(rect, control, kCustomColour)) Rounded(Inset(rect, -3, -3), 14, colours.pressed);
    const PdfPt centre{(rect.left + rect.right) / 2.0, (rect.top + rect.bottom) / 2.0};
    int start = 0;
    for (const COLORREF colour : kSlices) {
        std::vector<PdfPt> slice{centre};
        // Approximates the arc with seven points, 10 degrees apart. The last one is included, so a
        // slice ends where the next begins and no gap is left between them.
        for (int step = 0; step <= kSliceDegrees; step += kStepDegrees)
            slice.push_back(RotatePoint({rect.right - 0.5, centre.y}, centre, -(start + step)));
        Fill(PolylinePath(slice, true), colour);
        start += kSliceDegrees;
    }
}

// The header is recorded whether the section is open or closed, since a press on it is what
// toggles the two. It moves top below itself; the caller paints the content only when this returns
// true.
bool Pane::SectionHeader(const char16_t* title, PanelSection section) {
    const bool open = !view.sectionClosed[static_cast<size_t>(section)];
    const RECT row{0, top, fullWidth, top + Px(kHeaderHeight)};
    if (Record(row, PanelControl::SectionHeader, section)) Rounded(Inset(row, 6, 1), kRadius, colours.hover);
    Chevron(At(0, 8, kHeaderHeight), open ? Arrow::Down : Arrow::Right, colours.secondaryText);
    Heading(title, RestFrom(14, kHeaderHeight));
    Fill({Px(kMargin), row.bottom - 1, fullWidth - Px(kMargin), row.bottom}, colours.border);
    top = row.bottom + Px(6);
    return open;
}

void Pane::Label(const std::u16string& text, const RECT& rect, TextAlign align) const {
    Text(text, rect, ChromeFont(12, view.dpi), colours.text, align);
}

void Pane::Caption(const std::u16string& text, const RECT& rect, TextAlign align) const {
    Text(text, rect, ChromeFont(11, view.dpi), colours.secondaryText, align);
}

void Pane::Heading(const std::u16string& text, const RECT& rect) const {
    Text(text, rect, ChromeFont(12, view.dpi, kSemibold), colours.text);
}

void Pane::Stroke(const RECT& control, std::initializer_list<tavro::Point> points, COLORREF colour,
                  double width) const {
    // The points are in units of 96 dpi from the control's corner, whereas the corner is already
    // in pixels, so scaling has to come before moving. At 144 dpi, the point 15, 13 in a control
    // at 100, 40 lands at 122.5, 59.5.
    const double scale = view.dpi / 96.0;
    const tavro::Matrix toPixels =
        tavro::Matrix::Scale(scale, scale) * tavro::Matrix::Translate(control.left, control.top);
    Painter::Stroke(PolylinePath(points, false, toPixels), {.colour = colour, .width = width * scale, .round = true});
}

}  // namespace rireriredor::tools
