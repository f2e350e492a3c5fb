#pragma once

// What the ribbon holds and does behind its interface: layout and input in ribbon.cpp, painting in ribbon_painting.cpp.

#include <set>
#include <string>
#include <vector>

#include "app/chrome/command_names.h"
#include "app/chrome/edit_box.h"
#include "app/chrome/hover_tip.h"
#include "app/chrome/painter.h"
#include "app/chrome/ribbon.h"
#include "app/chrome/ribbon_layout.h"
#include "app/chrome/theme.h"

namespace rireriredor {

// Measures at 96 dpi.
constexpr int kQatSize = 32, kQatIcon = 18, kQatArrow = 18, kSearchText = 30, kRibbonText = 12, kRibbonCorner = 5;

enum class RibbonPart : uint8_t {
    None,
    Qat,
    ModeMenu,
    QatMenu,
    Link,
    File,
    Tab,
    Collapse,
    Button,
    ButtonMenu,
    More,
    Minimise,
    Maximise,
    Close
};
struct RibbonSpot {
    RibbonPart part = RibbonPart::None;
    int index = 0;
    friend bool operator==(const RibbonSpot&, const RibbonSpot&) = default;
};

constexpr bool IsWindowButton(RibbonPart part) {
    return part == RibbonPart::Minimise || part == RibbonPart::Maximise || part == RibbonPart::Close;
}

struct Ribbon::State {
    explicit State(Ribbon& ribbon) : owner(ribbon) {}

    struct Placed {
        RibbonSpot spot;
        RECT rect;
    };

    Ribbon& owner;
    HWND main = nullptr;
    HoverTip tip;
    ui::Host* host = nullptr;
    IconCache* icons = nullptr;
    bool customFrame = false, maximized = false, active = true, backstageOpen = false;
    int dpi = 96, width = 0, tab = 0;
    std::set<std::string> hiddenQat;
    RibbonSpot hovered, pressed, focused;
    EditBox searchBox;
    std::vector<Placed> placed;  // all that can be pressed, in the order of the keyboard
    RibbonLayout buttons;
    std::u16string laidOutName;  // the document's name in the caption
    std::u16string suffix;       // and what follows it
    RECT title{};
    int nameLeft = 0, nameWidth = 0;
    DWORD lastTabPress = 0, lastFilePress = 0;
    int lastTab = -1;
    bool wasFolded = false;   // before the first of two clicks on a tab
    int32_t lastToggled = 0;  // a command that the last press has switched on or off
    bool lastChoice = false;  // which of the two
    DWORD lastToggle = 0;
    std::vector<bool> shownStates;

    int Px(int length) const { return ScaleToDpi(length, dpi); }
    Font TextFont(int weight = kRegular) const { return ChromeFont(kRibbonText, dpi, weight); }
    int BodyTop() const { return Px(kCaptionHeight) + Px(kTabRowHeight); }
    bool BodyShown() const { return !owner.collapsed && !backstageOpen; }

    // ---- Layout

    void LayOut();
    void LayOutCaption();

    // The document's name and the program's, together in the middle of the free room.
    void PlaceTitle(int left, int right);
    bool HasTitle() const;
    void LayOutTabs();
    void LayOutBody();
    const RECT* RectOf(RibbonSpot spot) const;
    RibbonSpot SpotAt(int x, int y) const;
    const RibbonButton* ButtonOf(RibbonSpot spot) const;

    // ---- States

    bool IsEnabled(RibbonSpot spot) const;

    // Greyed and chosen, for each button in turn.
    std::vector<bool> ReadStates() const;
    void Invalidate(RibbonSpot spot) const;
    bool Change(RibbonSpot& state, RibbonSpot to);
    bool Hover(RibbonSpot spot);
    void UpdateTip() const;
    std::u16string TipOf(RibbonSpot spot) const;

    // ---- Actions

    void ShowTab(int chosen, bool collapse);
    void ClickTab(int chosen);  // a double click hides the buttons
    void ShowMenu(const char* menuId, const RECT& under);
    void Press(RibbonSpot spot);
    void Toggle(int32_t command);

    // What changes the layout acts at once, so that the window is laid out after the press.
    bool PressAtOnce(RibbonSpot spot);

    // ---- Keyboard

    void TellFocus() const;  // to screen readers

    void MoveFocus(int step);

    // Moves the focus to the nearest button in the row above or below.
    void MoveFocusVertically(int direction);
    void FocusFirstButton();

    // ---- Painting

    void Background(const Painter& painter, RibbonSpot spot, const RECT& rect, bool checked) const;
    HBITMAP Picture(const char* name, int size, bool enabled) const;
    void PaintCaption(const Painter& painter) const;
    void PaintCaptionMenu(const Painter& painter, const Placed& item) const;
    void PaintTitle(const Painter& painter) const;
    void PaintWindowButton(const Painter& painter, const Placed& item) const;
    void PaintTabs(const Painter& painter) const;
    void PaintTab(const Painter& painter, RibbonSpot spot, const RECT& rect) const;
    void PaintBody(const Painter& painter) const;
    void PaintButton(const Painter& painter, int index) const;
    void PaintLargeLabel(const Painter& painter, const RECT& rect, const char* icon,
                         const std::vector<std::u16string>& lines, bool enabled, bool arrow) const;
    void PaintSmallLabel(const Painter& painter, const RECT& rect, const RibbonButton& button, bool enabled,
                         bool arrow) const;
};

}  // namespace rireriredor
