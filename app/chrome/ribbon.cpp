#include "app/chrome/ribbon.h"

#include <algorithm>
#include <cstring>
#include <set>
#include <vector>

#include "app/chrome/command_menu.h"
#include "app/chrome/commands.h"
#include "app/chrome/edit_box.h"
#include "app/chrome/hover_tip.h"
#include "app/chrome/painter.h"
#include "app/chrome/ribbon_layout.h"
#include "app/chrome/theme.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

constexpr char16_t kProgramName[] = u"RirerIredor";
constexpr int kSearchId = 30021;

// Measures at 96 dpi.
constexpr int kQatLeft = 7, kQatSize = 32, kQatIcon = 18, kQatMargin = 5, kQatArrow = 18;
constexpr int kSearchWidth = 230, kNarrowSearch = 130, kSearchHeight = 26, kSearchMargin = 13, kSearchText = 30;
constexpr int kWindowButton = 48, kLeastTitle = 60, kTitleMargin = 16;
constexpr int kFileLeft = 8, kFileWidth = 48, kFileHeight = 26, kTabPadding = 14, kTabGap = 1;
constexpr int kCollapseWidth = 32;
constexpr int kTextSize = 12, kCorner = 5;
constexpr DWORD kDoubleClickTime = 500;

enum class Part : uint8_t {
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
struct Spot {
    Part part = Part::None;
    int index = 0;
    friend bool operator==(const Spot&, const Spot&) = default;
};

struct QatButton {
    const char* id;  // as the settings know it
    const char* command;
    const char* icon;
    const char* label;
};
constexpr QatButton kQatButtons[kQatItemCount] = {
    {"open", "open", "open-file", "Open"},
    {"save-as-pdf-print", "f-file-save", "save", "Save"},
    {"print", "print", "print", "Print"},
    {"email-current-tab", "email-current-tab", "email-tab", "Email Current Tab"},
    {"undo", "f-edit-undo", "undo", "Undo"},
    {"redo", "f-edit-redo", "redo", "Redo"},
    {"save-as", "save-as", "save-as", "Save As"},
    {"close", "close", "close", "Close"},
    {"document-properties", "document-properties", "document-properties", "Properties"},
};
constexpr int kFirstHiddenQatItem = 6;

constexpr int32_t kPropertiesCommand = 4, kTouchModeCommand = 190;

bool IsWindowButton(Part part) {
    return part == Part::Minimise || part == Part::Maximise || part == Part::Close;
}

Part PartOfHit(LRESULT hit) {
    return hit == HTCLOSE       ? Part::Close
           : hit == HTMAXBUTTON ? Part::Maximise
           : hit == HTMINBUTTON ? Part::Minimise
                                : Part::None;
}

}  // namespace

struct Ribbon::State {
    explicit State(Ribbon& ribbon) : owner(ribbon) {}

    struct Placed {
        Spot spot;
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
    Spot hovered, pressed, focused;
    EditBox searchBox;
    std::vector<Placed> placed;  // all that can be pressed, in the order of the keyboard
    RibbonLayout buttons;
    std::u16string laidOutName;  // the document's name in the caption
    DWORD lastTabPress = 0;
    int lastTab = -1;
    std::vector<bool> shownStates;

    int Px(int length) const { return ScaleToDpi(length, dpi); }
    HFONT Font(int weight = FW_NORMAL) const { return ChromeFont(kTextSize, dpi, weight); }
    int BodyTop() const { return Px(kCaptionHeight) + Px(kTabRowHeight); }
    bool BodyShown() const { return !owner.collapsed && !backstageOpen; }

    // --- Layout

    void LayOut() {
        placed.clear();
        LayOutCaption();
        LayOutTabs();
        buttons = LayOutTab(RibbonTabs()[static_cast<size_t>(tab)], width, BodyTop(), dpi);
        if (BodyShown()) LayOutBody();
        if (!RectOf(focused)) focused = {};
    }

    void LayOutCaption() {
        const int height = Px(kCaptionHeight), size = Px(kQatSize), top = (height - size) / 2;
        int x = Px(kQatLeft), right = width;
        for (int i = 0; i < kQatItemCount; ++i) {
            if (hiddenQat.contains(kQatButtons[i].id)) continue;
            placed.push_back({{Part::Qat, i}, {x, top, x + size, top + size}});
            x += size;
        }
        placed.push_back({{Part::ModeMenu, 0}, {x, top, x + size + Px(kQatArrow) / 2, top + size}});
        x += size + Px(kQatArrow) / 2;
        placed.push_back({{Part::QatMenu, 0}, {x, top, x + Px(kQatArrow), top + size}});
        x += Px(kQatArrow);
        if (customFrame) {
            for (const Part part : {Part::Close, Part::Maximise, Part::Minimise}) {
                placed.push_back({{part, 0}, {right - Px(kWindowButton), 0, right, height}});
                right -= Px(kWindowButton);
            }
        }
        right -= Px(kSearchMargin);
        const int least = Px(kLeastTitle) + 2 * Px(kTitleMargin);
        const int searchWidth = std::clamp(right - x - least, Px(kNarrowSearch), Px(kSearchWidth));
        const int searchTop = (height - Px(kSearchHeight)) / 2;
        const RECT search{right - searchWidth, searchTop, right, searchTop + Px(kSearchHeight)};
        if (search.right > search.left) searchBox.Place(search, Px(kSearchText), Px(6), dpi);
        PlaceTitle(x + Px(kTitleMargin), search.left - Px(kTitleMargin));
    }

    // The document's name and the program's, together in the middle of the free room.
    void PlaceTitle(int left, int right) {
        laidOutName = host ? host->GetState().fileName : std::u16string();
        title = {left, 0, right, Px(kCaptionHeight)};
        suffix = laidOutName.empty() ? kProgramName : std::u16string(u" \u2014 ") + kProgramName;
        const int room = right - left, name = TextWidth(laidOutName, Font());
        if (name + TextWidth(suffix, Font()) > room) suffix.clear();
        const int shown = std::min(name + TextWidth(suffix, Font()), room);
        nameLeft = left + (room - shown) / 2;
        nameWidth = std::min(name, room);
        if (!HasTitle() || laidOutName.empty()) return;
        const int middle = Px(kCaptionHeight) / 2, half = Px(10);
        placed.push_back({{Part::Link, 0}, {nameLeft, middle - half, nameLeft + nameWidth, middle + half}});
    }
    bool HasTitle() const { return customFrame && title.right - title.left >= Px(kLeastTitle); }

    void LayOutTabs() {
        const int top = Px(kCaptionHeight), bottom = BodyTop(),
                  fileTop = top + (Px(kTabRowHeight) - Px(kFileHeight)) / 2;
        int x = Px(kFileLeft);
        placed.push_back({{Part::File, 0}, {x, fileTop, x + Px(kFileWidth), fileTop + Px(kFileHeight)}});
        x += Px(kFileWidth) + Px(kFileLeft);
        const auto tabs = RibbonTabs();
        std::vector<int> widths;
        int total = 0;
        for (const char* name : tabs) {
            widths.push_back(TextWidth(base::DecodeUtf8(name), Font(FW_SEMIBOLD)));
            total += widths.back() + Px(kTabGap);
        }
        const int count = static_cast<int>(tabs.size()), room = width - x - Px(kCollapseWidth) - total;
        const int padding = std::clamp(room / (2 * count), Px(4), Px(kTabPadding));
        for (int i = 0; i < count; ++i) {
            const int right = x + widths[static_cast<size_t>(i)] + 2 * padding;
            placed.push_back({{Part::Tab, i}, {x, top, right, bottom}});
            x = right + Px(kTabGap);
        }
        if (backstageOpen) return;
        placed.push_back(
            {{Part::Collapse, 0}, {width - Px(kCollapseWidth), top + Px(3), width - Px(4), bottom - Px(3)}});
    }

    void LayOutBody() {
        for (size_t i = 0; i < buttons.buttons.size(); ++i) {
            const auto& [button, rect] = buttons.buttons[i];
            const int index = static_cast<int>(i);
            RECT first = rect, second = rect;
            const bool split = button->kind == RibbonButtonKind::Split;
            if (split && button->isSmall) first.right = second.left = rect.right - Px(20);
            if (split && !button->isSmall) first.bottom = second.top = rect.top + Px(40);
            placed.push_back({{Part::Button, index}, first});
            if (split) placed.push_back({{Part::ButtonMenu, index}, second});
        }
        if (!buttons.overflow.empty()) placed.push_back({{Part::More, 0}, buttons.more});
    }

    const RECT* RectOf(Spot spot) const {
        const auto found = std::ranges::find(placed, spot, &Placed::spot);
        return found == placed.end() ? nullptr : &found->rect;
    }

    Spot SpotAt(int x, int y) const {
        for (const Placed& item : placed) {
            if (PtInRect(&item.rect, {x, y})) return item.spot;
        }
        return {};
    }

    const RibbonButton* ButtonOf(Spot spot) const {
        const bool isButton = spot.part == Part::Button || spot.part == Part::ButtonMenu;
        return isButton ? buttons.buttons[static_cast<size_t>(spot.index)].button : nullptr;
    }

    // --- States

    bool IsEnabled(Spot spot) const {
        if (spot.part == Part::Qat) return host->IsEnabled(CommandFromId(kQatButtons[spot.index].command));
        const RibbonButton* button = ButtonOf(spot);
        return !button || IsButtonEnabled(*host, *button);
    }

    // Greyed and chosen, for each button in turn.
    std::vector<bool> ReadStates() const {
        std::vector<bool> states{host->IsChecked(kTouchModeCommand)};
        for (const Placed& item : placed) {
            if (item.spot.part != Part::Qat && item.spot.part != Part::Button) continue;
            const RibbonButton* button = ButtonOf(item.spot);
            states.push_back(IsEnabled(item.spot));
            states.push_back(button && host->IsChecked(CommandFromId(button->commandId)));
        }
        return states;
    }

    void Invalidate(Spot spot) const {
        const RECT* rect = RectOf(spot);
        if (!rect) return;
        RECT around = *rect;
        if (const RibbonButton* button = ButtonOf(spot); button && button->kind == RibbonButtonKind::Split) {
            around = buttons.buttons[static_cast<size_t>(spot.index)].rect;
        }
        InflateRect(&around, 1, 1);
        InvalidateRect(main, &around, FALSE);
    }

    bool Change(Spot& state, Spot to) {
        if (state == to) return false;
        Invalidate(state);
        state = to;
        Invalidate(state);
        return true;
    }

    bool Hover(Spot spot) {
        owner.overLink = spot.part == Part::Link;
        if (!Change(hovered, spot)) return false;
        UpdateTip();
        return true;
    }

    void UpdateTip() const {
        const RECT* rect = RectOf(hovered);
        tip.Set(rect ? *rect : RECT{}, TipOf(hovered));
    }

    std::u16string TipOf(Spot spot) const {
        switch (spot.part) {
            case Part::Qat:
                return CommandTip(kQatButtons[spot.index].label, CommandFromId(kQatButtons[spot.index].command));
            case Part::ModeMenu:
                return u"Mouse or touch mode";
            case Part::QatMenu:
                return u"Choose what this row shows";
            case Part::Link:
                return laidOutName + u"\nShow the document's properties";
            case Part::Collapse:
                return owner.collapsed ? u"Show the buttons" : u"Hide the buttons";
            case Part::More:
                return u"More buttons (Ctrl+M)";
            case Part::Button:
            case Part::ButtonMenu:
                return CommandTip(ButtonOf(spot)->label, CommandFromId(ButtonOf(spot)->commandId));
            default:
                return {};
        }
    }

    // --- Actions

    void ChooseTab(int chosen) {
        const bool again = chosen == lastTab && GetTickCount() - lastTabPress < kDoubleClickTime;
        lastTab = again ? -1 : chosen;
        lastTabPress = GetTickCount();
        if (backstageOpen && owner.fileAction) owner.fileAction();
        owner.collapsed = again && !owner.collapsed;
        tab = chosen;
        LayOut();
    }

    void ShowMenu(const char* menuId, const RECT& under) {
        CommandMenu menu(*host, *icons, dpi);
        const bool quickAccess = !std::strcmp(menuId, "quick-access");
        if (quickAccess) {
            menu.isChecked = [this](const RibbonMenuItem& item) {
                return !hiddenQat.contains(QatItemId(item.argument));
            };
        }
        menu.Show(menu.Build(menuId), main, under);
    }

    void Press(Spot spot) {
        const RECT* found = RectOf(spot);
        if (!found || !IsEnabled(spot)) return;
        const RECT rect = *found;
        const RibbonButton* button = ButtonOf(spot);
        switch (spot.part) {
            case Part::Qat:
                return host->Execute(CommandFromId(kQatButtons[spot.index].command), 0);
            case Part::ModeMenu:
                return ShowMenu("mouse-mode", rect);
            case Part::QatMenu:
                return ShowMenu("quick-access", rect);
            case Part::Link:
                return host->Execute(kPropertiesCommand, 0);
            case Part::More:
                return owner.ShowMoreMenu();
            case Part::Button:
                if (button->kind == RibbonButtonKind::Menu) return ShowMenu(button->menuId, rect);
                if (const int32_t command = CommandFromId(button->commandId); host->IsEnabled(command)) {
                    host->Execute(command, 0);
                }
                return;
            case Part::ButtonMenu:
                return ShowMenu(button->menuId, buttons.buttons[static_cast<size_t>(spot.index)].rect);
            default:
                return;
        }
    }

    // What changes the layout acts at once, so that the window is laid out after the press.
    bool PressAtOnce(Spot spot) {
        if (spot.part == Part::Tab) {
            ChooseTab(spot.index);
        } else if (spot.part == Part::File) {
            if (owner.fileAction) owner.fileAction();
        } else if (spot.part == Part::Collapse) {
            owner.collapsed = !owner.collapsed;
            LayOut();
        } else {
            return false;
        }
        return true;
    }

    // --- Keyboard

    void MoveFocus(int step) {
        const auto now = std::ranges::find(placed, focused, &Placed::spot);
        const int count = static_cast<int>(placed.size());
        int at = now == placed.end() ? 0 : static_cast<int>(now - placed.begin());
        for (int tried = 0; tried < count; ++tried) {
            at = (at + step + count) % count;
            const Spot spot = placed[static_cast<size_t>(at)].spot;
            if (IsWindowButton(spot.part) || !IsEnabled(spot)) continue;
            Change(focused, spot);
            return;
        }
    }

    // The nearest one in the row above or below.
    void MoveFocusVertically(int direction) {
        const RECT* from = RectOf(focused);
        if (!from) return;
        const int x = (from->left + from->right) / 2, y = (from->top + from->bottom) / 2;
        const Placed* best = nullptr;
        int64_t bestDistance = INT64_MAX;
        for (const Placed& item : placed) {
            const int dy = ((item.rect.top + item.rect.bottom) / 2 - y) * direction;
            if (dy < Px(8) || IsWindowButton(item.spot.part) || !IsEnabled(item.spot)) continue;
            const int dx = std::max({item.rect.left - x, x - item.rect.right, 0});
            const int64_t distance = int64_t{dy} * 3 + dx;
            if (distance < bestDistance) best = &item, bestDistance = distance;
        }
        if (best) Change(focused, best->spot);
    }

    // --- Painting

    RECT title{};
    std::u16string suffix;
    int nameLeft = 0, nameWidth = 0;

    void Background(const Painter& painter, Spot spot, const RECT& rect, bool checked) const {
        const ChromeColours& colours = CurrentChromeColours();
        const bool near = spot == hovered && IsEnabled(spot);
        if (checked || (near && spot == pressed)) {
            painter.Rounded(rect, kCorner, colours.pressed);
        } else if (near) {
            painter.Rounded(rect, kCorner, colours.hover);
        }
        if (spot == focused) painter.Frame(rect, kCorner, colours.accent, Px(2));
    }

    HBITMAP Picture(const char* name, int size, bool enabled) const {
        const ChromeColours& colours = CurrentChromeColours();
        return icons->GetIcon(name, Px(size), enabled ? colours.picture : colours.disabledText);
    }

    void PaintCaption(const Painter& painter) const {
        const ChromeColours& colours = CurrentChromeColours();
        for (const Placed& item : placed) {
            if (!RectVisible(painter.Dc(), &item.rect)) continue;
            const Part part = item.spot.part;
            if (part == Part::Qat) {
                RECT inner = item.rect;
                InflateRect(&inner, -Px(1), -Px(1));
                Background(painter, item.spot, inner, false);
                painter.Icon(Picture(kQatButtons[item.spot.index].icon, kQatIcon, IsEnabled(item.spot)), item.rect,
                             Px(kQatIcon));
            } else if (part == Part::ModeMenu || part == Part::QatMenu) {
                PaintCaptionMenu(painter, item);
            } else if (IsWindowButton(part)) {
                PaintWindowButton(painter, item);
            }
        }
        PaintTitle(painter);
        searchBox.Paint(painter);
        const RECT& search = searchBox.Frame();
        const RECT glass{search.left, search.top, search.left + Px(kSearchText), search.bottom};
        painter.Icon(icons->GetIcon("search", Px(16), colours.secondaryText), glass, Px(16));
    }

    void PaintCaptionMenu(const Painter& painter, const Placed& item) const {
        const ChromeColours& colours = CurrentChromeColours();
        RECT inner = item.rect;
        InflateRect(&inner, -Px(1), -Px(1));
        Background(painter, item.spot, inner, false);
        RECT arrow = item.rect;
        if (item.spot.part == Part::ModeMenu) {
            const bool touch = host->IsChecked(kTouchModeCommand);
            const RECT left{item.rect.left, item.rect.top, item.rect.left + Px(kQatSize), item.rect.bottom};
            painter.Icon(Picture(touch ? "touch-mode" : "mouse-mode", kQatIcon, true), left, Px(kQatIcon));
            arrow.left = left.right - Px(4);
        }
        painter.Chevron(arrow, Arrow::Down, colours.secondaryText);
        if (item.spot.part == Part::QatMenu) {  // a line above the arrow: what this row holds
            const int middle = (arrow.left + arrow.right) / 2, y = (arrow.top + arrow.bottom) / 2 - Px(5);
            painter.Fill({middle - Px(3), y, middle + Px(3) + 1, y + std::max(1, Px(1))}, colours.secondaryText);
        }
    }

    void PaintTitle(const Painter& painter) const {
        if (!HasTitle()) return;
        const ChromeColours& colours = CurrentChromeColours();
        const COLORREF ink = active ? colours.secondaryText : colours.disabledText;
        const RECT name{nameLeft, 0, nameLeft + nameWidth + 1, title.bottom};
        const bool near = hovered.part == Part::Link;
        painter.Text(laidOutName, name, Font(), near ? colours.text : ink);
        if (near) {
            const int y = title.bottom / 2 + Px(8);
            painter.Fill({nameLeft, y, nameLeft + nameWidth, y + 1}, colours.text);
        }
        painter.Text(suffix, {nameLeft + nameWidth, 0, title.right + 1, title.bottom}, Font(), ink);
    }

    void PaintWindowButton(const Painter& painter, const Placed& item) const {
        const ChromeColours& colours = CurrentChromeColours();
        const bool near = item.spot == hovered, closing = near && item.spot.part == Part::Close;
        if (near) painter.Fill(item.rect, closing ? RGB(0xD9, 0x2D, 0x3A) : colours.separator);
        const COLORREF ink = closing ? RGB(255, 255, 255) : active ? colours.text : colours.secondaryText;
        const int size = Px(10), x = (item.rect.left + item.rect.right - size) / 2;
        const int y = (item.rect.top + item.rect.bottom - size) / 2, line = std::max(1, Px(10) / 10);
        const RECT box{x, y, x + size, y + size};
        if (item.spot.part == Part::Minimise) {
            painter.Fill({x, y + size / 2, x + size, y + size / 2 + line}, ink);
        } else if (item.spot.part == Part::Close) {
            const float left = static_cast<float>(x), top = static_cast<float>(y), edge = static_cast<float>(size - 1);
            const float stroke = static_cast<float>(dpi) / 80;
            painter.Line(left, top, left + edge, top + edge, ink, stroke);
            painter.Line(left, top + edge, left + edge, top, ink, stroke);
        } else if (maximized) {
            const int shift = Px(2);
            painter.Frame({x + shift, y, x + size, y + size - shift}, 1, ink, line);
            const RECT front{x, y + shift, x + size - shift, y + size};
            painter.Fill(front, near ? colours.separator : colours.band);
            painter.Frame(front, 1, ink, line);
        } else {
            painter.Frame(box, 1, ink, line);
        }
    }

    void PaintTabs(const Painter& painter) const {
        const ChromeColours& colours = CurrentChromeColours();
        for (const auto& [spot, rect] : placed) {
            if (!RectVisible(painter.Dc(), &rect)) continue;
            if (spot.part == Part::File) {
                painter.Rounded(rect, kCorner, hovered == spot || backstageOpen ? colours.picture : colours.accent);
                painter.Text(u"File", rect, Font(FW_SEMIBOLD), RGB(255, 255, 255), TextAlign::Centre);
                if (spot == focused) painter.Frame(rect, kCorner, colours.text, Px(2));
            } else if (spot.part == Part::Collapse) {
                Background(painter, spot, rect, false);
                painter.Chevron(rect, owner.collapsed ? Arrow::Down : Arrow::Up, colours.secondaryText);
            } else if (spot.part == Part::Tab) {
                PaintTab(painter, spot, rect);
            }
        }
    }

    void PaintTab(const Painter& painter, Spot spot, const RECT& rect) const {
        const ChromeColours& colours = CurrentChromeColours();
        const bool chosen = spot.index == tab && !backstageOpen;
        const std::u16string name = base::DecodeUtf8(RibbonTabs()[static_cast<size_t>(spot.index)]);
        if (chosen) {
            if (!owner.collapsed) {  // the tab and the buttons are one sheet
                painter.Rounded(rect, kCorner, colours.window);
                painter.Fill({rect.left, rect.bottom - Px(kCorner), rect.right, rect.bottom}, colours.window);
            }
            painter.Fill({rect.left, rect.bottom - Px(2), rect.right, rect.bottom}, colours.accent);
        } else if (spot == hovered) {
            painter.Rounded({rect.left, rect.top + Px(3), rect.right, rect.bottom - Px(3)}, kCorner, colours.hover);
        }
        painter.Text(name, rect, Font(chosen ? FW_SEMIBOLD : FW_NORMAL), chosen ? colours.accent : colours.text,
                     TextAlign::Centre);
        if (spot == focused) painter.Frame(rect, kCorner, colours.accent, Px(2));
    }

    void PaintBody(const Painter& painter) const {
        const ChromeColours& colours = CurrentChromeColours();
        const int top = BodyTop(), bottom = top + Px(kRibbonBodyHeight);
        painter.Fill({0, bottom - 1, width, bottom}, colours.border);
        for (const int x : buttons.separators) painter.Fill({x, top + Px(5), x + 1, bottom - Px(6)}, colours.border);
        for (size_t i = 0; i < buttons.buttons.size(); ++i) {
            if (RectVisible(painter.Dc(), &buttons.buttons[i].rect)) PaintButton(painter, static_cast<int>(i));
        }
        if (buttons.overflow.empty()) return;
        const Spot more{Part::More, 0};
        if (!buttons.buttons.empty()) {
            const int x = buttons.more.left - Px(7) - 1;
            painter.Fill({x, top + Px(5), x + 1, bottom - Px(6)}, colours.border);
        }
        Background(painter, more, buttons.more, false);
        PaintLargeLabel(painter, buttons.more, "more", {u"More"}, true, true);
    }

    void PaintButton(const Painter& painter, int index) const {
        const auto& [button, rect] = buttons.buttons[static_cast<size_t>(index)];
        const Spot whole{Part::Button, index}, menu{Part::ButtonMenu, index};
        const bool enabled = IsEnabled(whole);
        const int32_t command = CommandFromId(button->commandId);
        const bool checked = enabled && command && button->kind != RibbonButtonKind::Menu && host->IsChecked(command);
        const bool split = button->kind == RibbonButtonKind::Split;
        if (split && !checked && enabled && (hovered == whole || hovered == menu)) {
            painter.Rounded(rect, kCorner, CurrentChromeColours().hover);
        }
        if (checked) painter.Rounded(rect, kCorner, CurrentChromeColours().pressed);
        Background(painter, whole, split ? *RectOf(whole) : rect, false);
        if (split) Background(painter, menu, *RectOf(menu), false);
        const bool arrow = *button->menuId;
        if (button->isSmall) {
            PaintSmallLabel(painter, rect, *button, enabled, arrow);
        } else {
            PaintLargeLabel(painter, rect, button->icon, LabelLines(*button, dpi), enabled, arrow);
        }
    }

    void PaintLargeLabel(const Painter& painter, const RECT& rect, const char* icon,
                         const std::vector<std::u16string>& lines, bool enabled, bool arrow) const {
        const ChromeColours& colours = CurrentChromeColours();
        painter.Icon(Picture(icon, kLargeIcon, enabled), {rect.left, rect.top + Px(6), rect.right, rect.top + Px(36)},
                     Px(kLargeIcon));
        int y = rect.top + Px(39);
        for (const std::u16string& line : lines) {
            painter.Text(line, {rect.left, y, rect.right, y + Px(15)}, Font(),
                         enabled ? colours.text : colours.disabledText, TextAlign::Centre);
            y += Px(14);
        }
        if (arrow) painter.Chevron({rect.left, y, rect.right, y + Px(9)}, Arrow::Down, colours.secondaryText);
    }

    void PaintSmallLabel(const Painter& painter, const RECT& rect, const RibbonButton& button, bool enabled,
                         bool arrow) const {
        const ChromeColours& colours = CurrentChromeColours();
        const int iconRight = rect.left + Px(7) + Px(kSmallIcon);
        painter.Icon(Picture(button.icon, kSmallIcon, enabled), {rect.left + Px(7), rect.top, iconRight, rect.bottom},
                     Px(kSmallIcon));
        painter.Text(base::DecodeUtf8(button.label), {iconRight + Px(6), rect.top, rect.right, rect.bottom}, Font(),
                     enabled ? colours.text : colours.disabledText);
        if (arrow) {
            painter.Chevron({rect.right - Px(18), rect.top, rect.right - Px(4), rect.bottom}, Arrow::Down,
                            colours.secondaryText);
        }
    }
};

Ribbon::Ribbon() : state_(std::make_unique<State>(*this)) {
    for (int i = kFirstHiddenQatItem; i < kQatItemCount; ++i) state_->hiddenQat.insert(QatItemId(i));
}
Ribbon::~Ribbon() = default;

void Ribbon::Init(HWND main, ui::Host* host, IconCache* icons, bool customFrame) {
    State& s = *state_;
    s.main = main;
    s.host = host;
    s.icons = icons;
    s.customFrame = customFrame;
    s.tip.Create(main);
    s.searchBox.Create(main, kSearchId, 0, u"Find in document");
    s.searchBox.onEnter = [host](const std::u16string& text, bool shift) {
        if (!text.empty()) host->FindTextDirected(text, !shift);
    };
    searchBox = s.searchBox.Window();
}

void Ribbon::SetDpi(int dpi) {
    state_->dpi = dpi;
    state_->LayOut();
}

void Ribbon::PrimeActiveTabIcons() {
    const State& s = *state_;
    for (const QatButton& button : kQatButtons) s.Picture(button.icon, kQatIcon, true);
    for (const PlacedButton& placed : s.buttons.buttons) {
        s.Picture(placed.button->icon, placed.button->isSmall ? kSmallIcon : kLargeIcon, true);
    }
}

void Ribbon::SetRect(const RECT& client) {
    state_->width = client.right - client.left;
    state_->LayOut();
}

int Ribbon::CaptionHeight() const {
    return state_->Px(kCaptionHeight);
}
int Ribbon::TopHeight() const {
    return state_->BodyTop();
}
int Ribbon::Height() const {
    return TopHeight() + (collapsed ? 0 : state_->Px(kRibbonBodyHeight));
}

void Ribbon::Paint(HDC dc) {
    State& s = *state_;
    if (s.host->GetState().fileName != s.laidOutName) {
        s.LayOut();
        const RECT caption{0, 0, s.width, CaptionHeight()};
        InvalidateRect(s.main, &caption, FALSE);
    }
    s.shownStates = s.ReadStates();
    const Painter painter(dc, s.dpi);
    const ChromeColours& colours = CurrentChromeColours();
    painter.Fill({0, 0, s.width, TopHeight()}, colours.band);
    if (collapsed) {
        painter.Fill({0, TopHeight() - 1, s.width, TopHeight()}, colours.border);
    } else {
        painter.Fill({0, TopHeight(), s.width, Height()}, colours.window);
    }
    s.PaintCaption(painter);
    s.PaintTabs(painter);
    if (s.BodyShown()) s.PaintBody(painter);
}

void Ribbon::OnTimer() {
    State& s = *state_;
    if (s.shownStates == s.ReadStates() && s.laidOutName == s.host->GetState().fileName) return;
    const RECT band{0, 0, s.width, Height()};
    InvalidateRect(s.main, &band, FALSE);
}

void Ribbon::SetMaximized(bool maximized) {
    state_->maximized = maximized;
}
void Ribbon::SetActive(bool active) {
    state_->active = active;
}
void Ribbon::SetBackstageOpen(bool open) {
    state_->backstageOpen = open;
    state_->LayOut();
}

void Ribbon::SetQatItemHidden(const char* commandId, bool hidden) {
    if (hidden) {
        state_->hiddenQat.insert(commandId);
    } else {
        state_->hiddenQat.erase(commandId);
    }
    state_->LayOut();
}

LRESULT Ribbon::NcHitTest(int x, int y) {
    const State& s = *state_;
    if (y >= CaptionHeight()) return HTCLIENT;
    const Part part = s.SpotAt(x, y).part;
    if (part == Part::Close) return HTCLOSE;
    if (part == Part::Maximise) return HTMAXBUTTON;
    if (part == Part::Minimise) return HTMINBUTTON;
    return part != Part::None || PtInRect(&s.searchBox.Frame(), {x, y}) ? HTCLIENT : HTCAPTION;
}

bool Ribbon::OnMouseMove(int x, int y, HWND) {
    const Spot spot = state_->SpotAt(x, y);
    return state_->Hover(IsWindowButton(spot.part) ? Spot{} : spot);
}

bool Ribbon::OnLButtonDown(int x, int y) {
    State& s = *state_;
    if (y >= Height()) return false;
    s.Change(s.focused, {});
    if (PtInRect(&s.searchBox.Frame(), {x, y})) {
        SetFocus(searchBox);
        return true;
    }
    const Spot spot = s.SpotAt(x, y);
    if (spot.part == Part::None) return false;
    s.Hover(spot);
    if (!s.PressAtOnce(spot)) s.Change(s.pressed, spot);
    return true;
}

bool Ribbon::OnLButtonUp(int x, int y) {
    State& s = *state_;
    const Spot pressed = s.pressed;
    if (pressed.part == Part::None) return false;
    s.Change(s.pressed, {});
    s.Invalidate(pressed);
    if (s.SpotAt(x, y) == pressed) s.Press(pressed);
    return true;
}

bool Ribbon::OnMouseLeave() {
    return state_->Hover({});
}

bool Ribbon::OnNcMouseMove(int x, int y) {
    const Spot spot = state_->SpotAt(x, y);
    return state_->Hover(IsWindowButton(spot.part) ? spot : Spot{});
}

bool Ribbon::OnNcLButtonDown(LRESULT hit) {
    const Part part = PartOfHit(hit);
    if (part == Part::None) return false;
    state_->Change(state_->pressed, {part, 0});
    return true;
}

bool Ribbon::OnNcLButtonUp(LRESULT hit, int, int) {
    State& s = *state_;
    const Part part = PartOfHit(hit);
    if (part == Part::None) return false;
    if (s.pressed.part == part) {
        const WPARAM command = part == Part::Close      ? SC_CLOSE
                               : part == Part::Minimise ? SC_MINIMIZE
                               : s.maximized            ? SC_RESTORE
                                                        : SC_MAXIMIZE;
        PostMessageW(s.main, WM_SYSCOMMAND, command, 0);
    }
    s.Change(s.pressed, {});
    return true;
}

bool Ribbon::OnNcMouseLeave() {
    return state_->Hover({});
}

bool Ribbon::OnKey(int key) {
    State& s = *state_;
    const bool on = s.focused.part != Part::None;
    if (key == VK_F1 + 9) {
        s.Change(s.focused, on ? Spot{} : Spot{Part::Tab, s.tab});
        return true;
    }
    if (!on) return false;
    switch (key) {
        case VK_LEFT:
        case VK_RIGHT:
            s.MoveFocus(key == VK_LEFT ? -1 : 1);
            return true;
        case VK_TAB:
            s.MoveFocus(GetKeyState(VK_SHIFT) < 0 ? -1 : 1);
            return true;
        case VK_UP:
        case VK_DOWN:
            s.MoveFocusVertically(key == VK_UP ? -1 : 1);
            return true;
        case VK_RETURN:
        case VK_SPACE: {
            const Spot spot = s.focused;
            if (spot.part == Part::Tab) {
                s.tab = spot.index;
                s.LayOut();
                InvalidateRect(s.main, nullptr, FALSE);
            } else {
                s.Change(s.focused, {});
                if (!s.PressAtOnce(spot)) s.Press(spot);
            }
            return true;
        }
        case VK_ESCAPE:
            s.Change(s.focused, {});
            return true;
        default:
            s.Change(s.focused, {});
            return false;
    }
}

void Ribbon::ShowMoreMenu() {
    State& s = *state_;
    if (!s.BodyShown() || s.buttons.overflow.empty()) return;
    CommandMenu menu(*s.host, *s.icons, s.dpi);
    menu.Show(menu.Build(s.buttons.overflow), s.main, s.buttons.more);
}

bool Ribbon::FindButtonRect(const char* icon, RECT* rect) const {
    const State& s = *state_;
    if (!s.BodyShown()) return false;
    const auto shows = [&](const RibbonButton& button) { return !std::strcmp(button.icon, icon); };
    for (const PlacedButton& placed : s.buttons.buttons) {
        if (!shows(*placed.button)) continue;
        *rect = placed.rect;
        return true;
    }
    for (const RibbonButton* button : s.buttons.overflow) {
        if (!shows(*button)) continue;
        *rect = s.buttons.more;
        return true;
    }
    return false;
}

}  // namespace rireriredor
