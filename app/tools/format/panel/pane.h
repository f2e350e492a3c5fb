#pragma once

#include <array>
#include <string>
#include <vector>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/tools/format/panel/panel_controls.h"
#include "app/tools/format/panel_state.h"
#include "engine/api/geometry.h"

namespace rireriredor::tools {

// What the panel's window knows of its content, and learns from painting it.
struct PaneView {
    int dpi = 96, scrollY = 0;
    std::array<bool, kPanelSectionCount> sectionClosed = {};

    std::vector<PanelHit> hits;  // in the order of painting
    int contentHeight = 0;
    RECT opacityTrack;
};

// Painting is the layout too, so what is hit is always what is seen. `hovered` is an index of the hits, or -1.
void PaintPropertiesPanel(const Painter& painter, const RECT& client, const FormatPanelState& state, int hovered,
                          PaneView& view);

// One painting of the pane, from the top to the bottom: the pieces from which its sections are made. Numbers that are
// given to it are pixels at 96 dpi.
class Pane : public Painter {
  public:
    Pane(const Painter& painter, int clientWidth, const FormatPanelState& shown, int hovered, PaneView& paneView);

    // `x` counts from the left margin, `down` from the top of the present row.
    RECT At(int x, int width, int height, int down = 0) const;
    RECT RestFrom(int x, int height) const;  // to the right margin
    RECT Inset(RECT rect, int x, int y) const;
    // A part of a control, from that control's top left corner.
    RECT Within(const RECT& control, int x, int y, int width, int height) const;
    void Advance(int height) { top += Px(height); }

    bool Record(const RECT& rect, PanelControl control, int32_t value = 0);  // whether the pointer is on it
    enum class Look { Framed, Flat, Chosen, Disabled };
    static Look ChosenIf(bool chosen, Look otherwise = Look::Framed) { return chosen ? Look::Chosen : otherwise; }
    void Button(const RECT& rect, PanelControl control, int32_t value = 0, Look look = Look::Framed);
    void Field(const RECT& rect, const std::u16string& text, PanelControl control, int32_t value = 0);
    void DropDown(const RECT& rect, const std::u16string& text, PanelControl control);
    // A well of a colour, which is crossed out for none.
    void Well(const RECT& rect, int32_t colour) const;
    void Swatch(const RECT& rect, int32_t colour, bool chosen, PanelControl control, int32_t value);
    void ColourWheel(const RECT& rect, PanelControl control);
    bool SectionHeader(const char16_t* title, PanelSection section);  // whether it is open

    void Label(const std::u16string& text, const RECT& rect, TextAlign align = TextAlign::Left) const;
    void Caption(const std::u16string& text, const RECT& rect,
                 TextAlign align = TextAlign::Left) const;  // small and grey
    void Heading(const std::u16string& text, const RECT& rect) const;
    void Stroke(const RECT& control, std::initializer_list<tavro::Point> points, COLORREF colour,
                double width = 1.2) const;
    int32_t Ink() const { return static_cast<int32_t>(colours.text); }

    const FormatPanelState& state;
    PaneView& view;
    const ChromeColours& colours = CurrentChromeColours();
    const int fullWidth;
    int top;  // of the present row

  private:
    const int hovered_;
};

void PaintTextStyleSection(Pane& pane);  // of a text box
void PaintTextSection(Pane& pane);       // of a stamp
void PaintArrangeSection(Pane& pane);

}  // namespace rireriredor::tools
