/*
 * Draws the three rows of the ribbon: the caption, the tabs and the body with its buttons. It
 * works from rectangles already stored in placed, buttons and the title fields, so layout must
 * have run for the current width and dpi. PaintCaption and PaintTabs walk the same list and each
 * picks the parts of its own row, while PaintBody goes through the buttons of the chosen tab.
 * Colours follow the shared hovered, pressed and focused spots, which are read here and not
 * changed.
 */
#include <algorithm>

#include "app/chrome/command_names.h"
#include "app/chrome/ribbon_state.h"
#include "platform/base/text.h"

namespace rireriredor {

// The cases run from the most specific to the least: checked under the pointer, then checked or
// held down, then merely hovered. Otherwise nothing is filled and what lies below shows through. A
// press counts only while the pointer is still on the spot, and a disabled spot shows no hover.
void Ribbon::State::Background(const Painter& painter, RibbonSpot spot, const RECT& rect, bool checked) const {
    const ChromeColours& colours = CurrentChromeColours();
    const bool near = spot == hovered && IsEnabled(spot);
    if (checked && near) {
        painter.Rounded(rect, kRibbonCorner, Mix(colours.pressed, colours.accent, 0.14));
    } else if (checked || (near && spot == pressed)) {
        painter.Rounded(rect, kRibbonCorner, colours.pressed);
    } else if (near) {
        painter.Rounded(rect, kRibbonCorner, colours.hover);
    }
    if (spot == focused) painter.Frame(rect, kRibbonCorner, colours.accent, Px(2));
}

// Takes size at 96 dpi and scales it itself, so callers pass kQatIcon here but Px(kQatIcon) to
// Painter::Icon.
HBITMAP Ribbon::State::Picture(const char* name, int size, bool enabled) const {
    const ChromeColours& colours = CurrentChromeColours();
    return icons->GetIcon(name, Px(size), enabled ? colours.picture : colours.disabledText);
}

void Ribbon::State::PaintCaption(const Painter& painter) const {
    const ChromeColours& colours = CurrentChromeColours();
    for (const Placed& item : placed) {
        if (!painter.IsVisible(item.rect)) continue;
        const RibbonPart part = item.spot.part;
        if (part == RibbonPart::Qat) {
            RECT inner = item.rect;
            InflateRect(&inner, -Px(1), -Px(1));
            Background(painter, item.spot, inner, false);
            painter.Icon(Picture(QatItems()[static_cast<size_t>(item.spot.index)].icon, kQatIcon, IsEnabled(item.spot)),
                         item.rect, Px(kQatIcon));
        } else if (part == RibbonPart::ModeMenu || part == RibbonPart::QatMenu) {
            PaintCaptionMenu(painter, item);
        } else if (IsWindowButton(part)) {
            PaintWindowButton(painter, item);
        }
    }
    PaintTitle(painter);
    searchBox.Paint(painter);
    // The glass lies over the left end of the box, so it is drawn after the box has painted
    // itself.
    const RECT& search = searchBox.Frame();
    const RECT glass{search.left, search.top, search.left + Px(kSearchText), search.bottom};
    painter.Icon(icons->GetIcon("search", Px(16), colours.secondaryText), glass, Px(16));
}

// The mode menu is a picture kQatSize wide with the arrow in the rest, moved 4 pixels back towards
// the picture: at 96 dpi an item that starts at 100 has its picture in 100 to 132 and its arrow
// from 128 on. The other menu gives the arrow its whole rectangle.
void Ribbon::State::PaintCaptionMenu(const Painter& painter, const Placed& item) const {
    const ChromeColours& colours = CurrentChromeColours();
    RECT inner = item.rect;
    InflateRect(&inner, -Px(1), -Px(1));
    Background(painter, item.spot, inner, false);
    RECT arrow = item.rect;
    if (item.spot.part == RibbonPart::ModeMenu) {
        const bool touch = host->IsChecked(cmd::kTouchMode);
        const RECT left{item.rect.left, item.rect.top, item.rect.left + Px(kQatSize), item.rect.bottom};
        painter.Icon(Picture(touch ? "touch-mode" : "mouse-mode", kQatIcon, true), left, Px(kQatIcon));
        arrow.left = left.right - Px(4);
    }
    painter.Chevron(arrow, Arrow::Down, colours.secondaryText);
    if (item.spot.part == RibbonPart::QatMenu) {  // a line above the arrow: what this row holds
        const int middle = (arrow.left + arrow.right) / 2, y = (arrow.top + arrow.bottom) / 2 - Px(5);
        // The extra 1 makes the width odd, 7 pixels at 96 dpi, so that the line is centred on
        // middle.
        painter.Fill({middle - Px(3), y, middle + Px(3) + 1, y + std::max(1, Px(1))}, colours.secondaryText);
    }
}

// The name and the suffix are two texts that meet at nameLeft + nameWidth, because just the name
// reacts to the pointer: it takes the stronger colour and a line below it, while the suffix keeps
// its ink.
void Ribbon::State::PaintTitle(const Painter& painter) const {
    if (!HasTitle()) return;
    const ChromeColours& colours = CurrentChromeColours();
    const COLORREF ink = colours.secondaryText;
    const RECT name{nameLeft, 0, nameLeft + nameWidth + 1, title.bottom};
    const bool near = hovered.part == RibbonPart::Link;
    painter.Text(laidOutName, name, TextFont(), near ? colours.text : ink);
    if (near) {
        const int y = title.bottom / 2 + Px(8);
        painter.Fill({nameLeft, y, nameLeft + nameWidth, y + 1}, colours.text);
    }
    painter.Text(suffix, {nameLeft + nameWidth, 0, title.right + 1, title.bottom}, TextFont(), ink);
}

// Draws the symbols from lines and frames, in a square of 10 pixels at 96 dpi centred in the
// button. Red with white ink is kept for Close under the pointer; otherwise the ink tells whether
// the window is active.
void Ribbon::State::PaintWindowButton(const Painter& painter, const Placed& item) const {
    const ChromeColours& colours = CurrentChromeColours();
    const bool near = item.spot == hovered, closing = near && item.spot.part == RibbonPart::Close;
    if (near) painter.Fill(item.rect, closing ? RGB(0xD9, 0x2D, 0x3A) : colours.separator);
    const COLORREF ink = closing ? RGB(255, 255, 255) : active ? colours.text : colours.secondaryText;
    const int size = Px(10), x = (item.rect.left + item.rect.right - size) / 2;
    // The division drops the fraction, so lines thicken in whole steps: 1 pixel at 96 and 144 dpi
    // (15 / 10), 2 at 192 (20 / 10).
    const int y = (item.rect.top + item.rect.bottom - size) / 2, line = std::max(1, Px(10) / 10);
    const RECT box{x, y, x + size, y + size};
    if (item.spot.part == RibbonPart::Minimise) {
        painter.Fill({x, y + size / 2, x + size, y + size / 2 + line}, ink);
    } else if (item.spot.part == RibbonPart::Close) {
        const float left = static_cast<float>(x), top = static_cast<float>(y), edge = static_cast<float>(size - 1);
        const float stroke = static_cast<float>(dpi) / 80;
        painter.Line(left, top, left + edge, top + edge, ink, stroke);
        painter.Line(left, top + edge, left + edge, top, ink, stroke);
    } else if (maximized) {
        const int shift = Px(2);
        painter.Frame({x + shift, y, x + size, y + size - shift}, 1, ink, line);
        // The front frame is first filled with the colour behind the button, to hide the part of
        // the back frame that it covers. While hovered this has to match the fill at the top of
        // the method.
        const RECT front{x, y + shift, x + size - shift, y + size};
        painter.Fill(front, near ? colours.separator : colours.band);
        painter.Frame(front, 1, ink, line);
    } else {
        painter.Frame(box, 1, ink, line);
    }
}

void Ribbon::State::PaintTabs(const Painter& painter) const {
    const ChromeColours& colours = CurrentChromeColours();
    for (const auto& [spot, rect] : placed) {
        if (!painter.IsVisible(rect)) continue;
        if (spot.part == RibbonPart::File) {
            painter.Rounded(rect, kRibbonCorner,
                            hovered == spot || backstageOpen ? colours.accentHover : colours.accent);
            painter.Text(u"File", rect, TextFont(kSemibold), colours.onAccent, TextAlign::Centre);
            // An accent frame would vanish on the accent fill, hence the text colour.
            if (spot == focused) painter.Frame(rect, kRibbonCorner, colours.text, Px(2));
        } else if (spot.part == RibbonPart::Collapse) {
            Background(painter, spot, rect, false);
            painter.Chevron(rect, owner.collapsed ? Arrow::Down : Arrow::Up, colours.secondaryText);
        } else if (spot.part == RibbonPart::Tab) {
            PaintTab(painter, spot, rect);
        }
    }
}

void Ribbon::State::PaintTab(const Painter& painter, RibbonSpot spot, const RECT& rect) const {
    const ChromeColours& colours = CurrentChromeColours();
    // While the backstage is open no tab looks chosen; the File button is lit instead.
    const bool chosen = spot.index == tab && !backstageOpen;
    const std::u16string name = base::DecodeUtf8(RibbonTabs()[static_cast<size_t>(spot.index)]);
    if (chosen) {
        if (!owner.collapsed) {  // the tab and the buttons are one sheet
            painter.Rounded(rect, kRibbonCorner, colours.window);
            // Squares off the lower corners that Rounded has just cut.
            painter.Fill({rect.left, rect.bottom - Px(kRibbonCorner), rect.right, rect.bottom}, colours.window);
        }
        painter.Fill({rect.left, rect.bottom - Px(2), rect.right, rect.bottom}, colours.accent);
    } else if (spot == hovered) {
        painter.Rounded({rect.left, rect.top + Px(3), rect.right, rect.bottom - Px(3)}, kRibbonCorner, colours.hover);
    }
    painter.Text(name, rect, TextFont(chosen ? kSemibold : kRegular), chosen ? colours.accent : colours.text,
                 TextAlign::Centre);
    if (spot == focused) painter.Frame(rect, kRibbonCorner, colours.accent, Px(2));
}

// Does not ask BodyShown() itself, so that is up to the caller. At 96 dpi the body spans 74 to
// 166: the hairlines run from 79 to 160, and the last row, 165, is the border.
void Ribbon::State::PaintBody(const Painter& painter) const {
    const ChromeColours& colours = CurrentChromeColours();
    const int top = BodyTop(), bottom = top + Px(kRibbonBodyHeight);
    painter.Fill({0, bottom - 1, width, bottom}, colours.border);
    for (const int x : buttons.separators) painter.Fill({x, top + Px(5), x + 1, bottom - Px(6)}, colours.border);
    for (size_t i = 0; i < buttons.buttons.size(); ++i) {
        if (painter.IsVisible(buttons.buttons[i].rect)) PaintButton(painter, static_cast<int>(i));
    }
    if (buttons.overflow.empty()) return;
    const RibbonSpot more{RibbonPart::More, 0};
    if (!buttons.buttons.empty()) {
        const int x = buttons.more.left - Px(7) - 1;
        painter.Fill({x, top + Px(5), x + 1, bottom - Px(6)}, colours.border);
    }
    Background(painter, more, buttons.more, false);
    PaintLargeLabel(painter, buttons.more, "more", {u"More"}, true, true);
}

void Ribbon::State::PaintButton(const Painter& painter, int index) const {
    const auto& [button, rect] = buttons.buttons[static_cast<size_t>(index)];
    const RibbonSpot whole{RibbonPart::Button, index}, menu{RibbonPart::ButtonMenu, index};
    const bool enabled = IsEnabled(whole);
    const int32_t command = button->command;
    // A Menu button is not shown as checked even if it has a command, as "zoom-to" does.
    const bool checked = enabled && command && button->kind != RibbonButtonKind::Menu && host->IsChecked(command);
    const bool split = button->kind == RibbonButtonKind::Split;
    // One backdrop under both halves makes a split button read as a whole when either is hovered;
    // the Background calls below then add what differs for one half, such as a press. Both halves
    // must have been placed, since the result of RectOf is used directly.
    if (split && enabled && (checked || hovered == whole || hovered == menu)) {
        painter.Rounded(rect, kRibbonCorner, checked ? CurrentChromeColours().pressed : CurrentChromeColours().hover);
    }
    Background(painter, whole, split ? *RectOf(whole) : rect, checked);
    if (split) Background(painter, menu, *RectOf(menu), checked);
    const bool arrow = *button->menuId;
    if (button->isSmall) {
        PaintSmallLabel(painter, rect, *button, enabled, arrow);
    } else {
        PaintLargeLabel(painter, rect, button->icon, LabelLines(*button, dpi), enabled, arrow);
    }
}

void Ribbon::State::PaintLargeLabel(const Painter& painter, const RECT& rect, const char* icon,
                                    const std::vector<std::u16string>& lines, bool enabled, bool arrow) const {
    const ChromeColours& colours = CurrentChromeColours();
    painter.Icon(Picture(icon, kLargeIcon, enabled), {rect.left, rect.top + Px(6), rect.right, rect.top + Px(36)},
                 Px(kLargeIcon));
    int y = rect.top + Px(39);
    for (const std::u16string& line : lines) {
        painter.Text(line, {rect.left, y, rect.right, y + Px(15)}, TextFont(),
                     enabled ? colours.text : colours.disabledText, TextAlign::Centre);
        y += Px(14);
    }
    if (arrow) {
        painter.Chevron({rect.left, y, rect.right, y + Px(9)}, Arrow::Down,
                        enabled ? colours.secondaryText : colours.disabledText);
    }
}

// The text rectangle runs to the right edge, also beneath the arrow, so the layout has to make a
// button with a menu wide enough for both. At 96 dpi the icon takes 7 to 24 from the left and the
// text starts at 30.
void Ribbon::State::PaintSmallLabel(const Painter& painter, const RECT& rect, const RibbonButton& button, bool enabled,
                                    bool arrow) const {
    const ChromeColours& colours = CurrentChromeColours();
    const int iconRight = rect.left + Px(7) + Px(kSmallIcon);
    painter.Icon(Picture(button.icon, kSmallIcon, enabled), {rect.left + Px(7), rect.top, iconRight, rect.bottom},
                 Px(kSmallIcon));
    painter.Text(base::DecodeUtf8(LabelOf(button)), {iconRight + Px(6), rect.top, rect.right, rect.bottom}, TextFont(),
                 enabled ? colours.text : colours.disabledText);
    if (arrow) {
        painter.Chevron({rect.right - Px(18), rect.top, rect.right - Px(4), rect.bottom}, Arrow::Down,
                        enabled ? colours.secondaryText : colours.disabledText);
    }
}

}  // namespace rireriredor
