/*
 * Shows a column of panel buttons at the left of the main window, one open panel beside it and a
 * splitter that sets the panel's width. The rail and the panel's frame are painted straight onto
 * the main window, while the bookmark tree and panels added from outside are child windows, moved
 * and hidden to match. Opening, closing or suppressing goes through State::Changed, which fills
 * the tree if need be, places the windows and asks for a repaint. Width depends on what is open,
 * so the sidebar needs SetRect again after such a change. Init has to come before painting and
 * before any message.
 */
#include "app/chrome/sidebar.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/chrome/control_input.h"
#include "app/chrome/hover_tip.h"
#include "app/chrome/outline.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "engine/api/outline.h"
#include "platform/base/foreign_text.h"
#include "platform/base/text.h"
#include "platform/ui/controls.h"
#include "platform/ui/gdi.h"
#include "platform/ui/menu.h"
#include "platform/ui/mouse.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

constexpr int kTreeId = 30025;
// Both are negative, so they can't meet a panel's number, which is an index from 0.
constexpr int kNoPanel = -1, kMorePanels = -2;  // beside the panels' numbers

// Measures at 96 dpi.
constexpr int kRail = 42, kSplitter = 5, kSplitterReach = 3, kRailButton = 34, kRailPitch = 37, kRailTop = 6;
constexpr int kRailIcon = 18, kHeader = 30, kHeaderText = 12, kCorner = 5, kTextSize = 12;
constexpr int kPanelWidth = 185, kNarrowestPanel = 130, kWidestPanel = 1200, kLeastDocument = 300;

// The order has to match kBookmarksPanel to kAttachmentsPanel, because a panel's number is its
// index here and later in State::panels. AddPanel goes on after these, from kFirstAddedPanel.
constexpr struct {
    const char* icon;
    const char16_t* title;
} kBuiltInPanels[kFirstAddedPanel] = {
    {"bookmarks", u"Bookmarks"}, {"pages", u"Pages"}, {"comments", u"Comments"}, {"attachments", u"Attachments"}};

// Leaves out whether a row is open, so an outline that differs in nothing else counts as unchanged
// and the tree isn't filled again.
bool SameOutline(const std::vector<OutlineRow>& a, const std::vector<OutlineRow>& b) {
    return std::ranges::equal(a, b, [](const OutlineRow& one, const OutlineRow& other) {
        return one.item == other.item && one.parent == other.parent && one.title == other.title;
    });
}

}  // namespace

// Holds the windows, the choices and the drawing behind Sidebar. It reads rect, activePanel and
// the thumbnails through its owner, so those have one home only.
struct Sidebar::State {
    struct Panel {
        std::string icon;
        std::u16string title;
        // Null until SetPanelWindow. Init sets one for the bookmarks alone; the pages are painted
        // by the thumbnails.
        HWND window;
    };

    explicit State(Sidebar& sidebar) : owner(sidebar) {
        for (const auto& [icon, title] : kBuiltInPanels) panels.push_back({icon, title, nullptr});
    }

    // A reference for life, which is sound because the unique_ptr to this state keeps a Sidebar
    // from being copied or moved.
    Sidebar& owner;
    HWND main = nullptr, tree = nullptr;
    ui::DocHost* host = nullptr;
    IconCache* icons = nullptr;
    HoverTip tip;
    int dpi = 96, panelWidth = kPanelWidth;  // at 96 dpi
    // Kept apart so that the end of the suppression brings back what the user had chosen.
    bool visible = true, suppressed = false;
    bool open = true;  // otherwise only the rail is there
    int hovered = kNoPanel, lastToggled = kNoPanel;
    DWORD lastToggle = 0;
    std::vector<Panel> panels;
    std::vector<OutlineRow> outline;
    // Set by each change of document and cleared by FillTree. The outline is read only once the
    // bookmarks are on show.
    bool outlineIsStale = true;

    int Px(int length) const { return ScaleToDpi(length, dpi); }
    // How wide the sidebar can be on this screen: it may have been pulled wide on a larger one.
    int WidestOnScreen() const {
        MONITORINFO screen;
        GetMonitorInfoW(MonitorFromWindow(main, MONITOR_DEFAULTTONEAREST), &screen);
        // The result counts the rail and the splitter too. A work area 1920 wide gives 1620 at 96
        // dpi; a very small one still gives 42 + 5 + 130 = 177.
        const int room = screen.rcWork.right - screen.rcWork.left - Px(kLeastDocument);
        return std::max(room, Px(kRail) + Px(kSplitter) + Px(kNarrowestPanel));
    }
    bool IsShown() const { return visible && !suppressed; }
    bool IsPanelShown() const { return IsShown() && open; }
    int Count() const { return static_cast<int>(panels.size()); }

    // The rail offers what has something to show.
    bool IsOffered(int panel) const {
        // Bookmarks and pages are offered without a window as well, so RailRows has at least two
        // rows to start from and its back() is valid.
        return panel == kBookmarksPanel || panel == kPagesPanel || panels[static_cast<size_t>(panel)].window;
    }

    RECT Rail() const { return {owner.rect.left, owner.rect.top, owner.rect.left + Px(kRail), owner.rect.bottom}; }
    void InvalidateRail() const {
        const RECT rail = Rail();
        InvalidateRect(main, &rail, FALSE);
    }

    // What the rail shows from the top; in a low window the last button is for the panels that have none.
    struct RailRow {
        int panel;
        RECT rect;
    };
    // Computed anew at each call from owner.rect and the panels, so painting, hit testing and the
    // menu agree without a list that could go stale.
    std::vector<RailRow> RailRows() const {
        std::vector<RailRow> rows;
        // Centres the button: (42 - 34) / 2 leaves 4 on either side at 96 dpi.
        const int left = owner.rect.left + (Px(kRail) - Px(kRailButton)) / 2, size = Px(kRailButton);
        int top = owner.rect.top + Px(kRailTop);
        for (int i = 0; i < Count(); ++i) {
            if (!IsOffered(i)) continue;
            rows.push_back({i, {left, top, left + size, top + size}});
            top += Px(kRailPitch);
        }
        const auto fits = [&](const RailRow& row) { return row.rect.bottom <= owner.rect.bottom; };
        if (std::ranges::all_of(rows, fits)) return rows;
        while (rows.size() > 1 && !fits(rows.back())) rows.pop_back();
        // The last row that is left gives up its own panel. With four panels in a height of 100
        // the buttons would end at 40, 77, 114 and 151: two fit, the first stays Bookmarks, and
        // the second stands for Pages, Comments and Attachments. One row remains even where none
        // fits.
        rows.back().panel = kMorePanels;
        return rows;
    }

    int RailButtonAt(int x, int y) const {
        if (!IsShown()) return kNoPanel;
        for (const RailRow& row : RailRows()) {
            if (PtInRect(&row.rect, {x, y})) return row.panel;
        }
        return kNoPanel;
    }

    // Also finds the panel whose place the "more" button took, since that row no longer bears its
    // number.
    std::vector<int> PanelsWithoutButton() const {
        std::vector<int> hidden;
        const std::vector<RailRow> rows = RailRows();
        for (int i = 0; i < Count(); ++i) {
            if (IsOffered(i) && std::ranges::find(rows, i, &RailRow::panel) == rows.end()) hidden.push_back(i);
        }
        return hidden;
    }

    void ShowMorePanels() {
        const HMENU menu = CreatePopupMenu();
        for (const int panel : PanelsWithoutButton()) {
            const Panel& row = panels[static_cast<size_t>(panel)];
            // One more than the panel's number, because TrackPopupMenuEx returns 0 when nothing is
            // chosen and panel 0 has to be told from that.
            const UINT id = static_cast<UINT>(panel) + 1;
            AppendMenuW(menu, open && panel == owner.activePanel ? MF_CHECKED : MF_STRING, id, row.title.c_str());
            if (const HBITMAP picture = icons->GetIcon(row.icon.c_str(), Px(kRailIcon))) {
                SetMenuItemPicture(menu, id, picture);
            }
        }
        POINT at{RailRows().back().rect.right, RailRows().back().rect.top};
        ClientToScreen(main, &at);
        const int chosen = TrackPopupMenuEx(menu, TPM_RETURNCMD, at.x, at.y, main, nullptr);
        DestroyMenu(menu);
        // Toggles, so choosing the ticked panel closes it, just as its button on the rail would.
        if (chosen > 0) owner.TogglePanel(chosen - 1);
    }

    RECT PanelRect() const {
        const RECT& area = owner.rect;
        return {area.left + Px(kRail), area.top, area.right - Px(kSplitter), area.bottom};
    }
    RECT ContentRect() const {
        RECT area = PanelRect();
        // In an area lower than the header the content becomes empty and not upside down.
        area.top = std::min(area.top + Px(kHeader), area.bottom);
        return area;
    }

    // Places the window of the active panel and hides the others.
    void PlacePanels() {
        const RECT content = ContentRect();
        const int width = content.right - content.left, height = content.bottom - content.top;
        for (int i = 0; i < Count(); ++i) {
            const HWND window = panels[static_cast<size_t>(i)].window;
            if (!window) continue;
            // The tree stays hidden while there are no bookmarks, as it would cover the hint that
            // PaintPanel draws in its place.
            const bool show = IsPanelShown() && i == owner.activePanel && (i != kBookmarksPanel || !outline.empty());
            if (show)
                SetWindowPos(window, nullptr, content.left, content.top, width, height, SWP_NOZORDER | SWP_NOACTIVATE);
            // Has to come before the hiding, or the keyboard would be left with a window that
            // can't be seen.
            if (!show && GetFocus() == window) SetFocus(main);
            // Only a real change calls ShowWindow, for this runs at every layout.
            if (show != (IsWindowVisible(window) != FALSE)) ShowWindow(window, show ? SW_SHOWNOACTIVATE : SW_HIDE);
        }
        owner.thumbnails.SetRect(content);
        owner.thumbnails.SetVisible(IsPanelShown() && owner.activePanel == kPagesPanel);
    }

    void Changed() {
        // The tree is filled first because PlacePanels decides by the outline whether to show it.
        // The windows then go into the rectangle of the last layout; a new width takes effect with
        // the next SetRect.
        if (outlineIsStale && IsPanelShown() && owner.activePanel == kBookmarksPanel) FillTree();
        PlacePanels();
        if (main) InvalidateRect(main, &owner.rect, FALSE);
    }

    // An unchanged outline keeps its open branches, also while a saved file is opened anew.
    void FillTree() {
        // Returns with the outline still marked stale, so it is read as soon as there is a
        // document.
        if (!host->HasDocument()) return;
        outlineIsStale = false;
        std::vector<OutlineRow> rows = ReadOutline(host->GetDocument());
        if (SameOutline(rows, outline)) return;
        outline = std::move(rows);
        // Qt would move the picture of rows that are scrolled, beyond the panel.
        if (const LRESULT first = SendMessageW(tree, TVM_GETNEXTITEM, TVGN_ROOT, 0))
            SendMessageW(tree, TVM_ENSUREVISIBLE, 0, first);
        // Without this the tree could repaint at each insertion, which shows and takes time with a
        // long outline.
        SendMessageW(tree, WM_SETREDRAW, FALSE, 0);
        SendMessageW(tree, TVM_DELETEITEM, 0, reinterpret_cast<LPARAM>(TVI_ROOT));
        // A parent is looked up here by number, so its row has to come before those of its
        // children. Parent 0 means the top level.
        std::vector<HTREEITEM> items;  // by the bookmark's number
        for (const OutlineRow& row : outline) {
            std::u16string title = base::OneLine(base::DecodeUtf8(row.title));
            TVINSERTSTRUCTW insert;
            insert.hParent = row.parent ? items[static_cast<size_t>(row.parent)] : TVI_ROOT;
            insert.item.mask = TVIF_TEXT | TVIF_PARAM | TVIF_STATE;
            insert.item.stateMask = TVIS_EXPANDED;
            insert.item.state = row.open ? TVIS_EXPANDED : 0;
            insert.item.pszText = title.data();
            insert.item.lParam = row.item;
            // Grows to the largest number so far and never shrinks: bookmark 5 needs six places,
            // and a smaller number after it leaves the size alone.
            items.resize(std::max(items.size(), static_cast<size_t>(row.item) + 1));
            items[static_cast<size_t>(row.item)] =
                reinterpret_cast<HTREEITEM>(SendMessageW(tree, TVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&insert)));
        }
        SendMessageW(tree, WM_SETREDRAW, TRUE, 0);
    }

    void GoToBookmark(HTREEITEM item) const {
        TVITEMW info;
        info.mask = TVIF_PARAM;
        info.hItem = item;
        // Nothing is asked of the tree without an item, as when no row is selected, nor without a
        // document, whose bookmarks the rows stand for.
        if (!item || !host->HasDocument() || !SendMessageW(tree, TVM_GETITEMW, 0, reinterpret_cast<LPARAM>(&info)))
            return;
        // The number that FillTree stored with the row, by which the engine knows the bookmark.
        const auto bookmark = static_cast<int32_t>(info.lParam);
        const int32_t page = tavro::pdfBookmarkPage(host->GetDocument(), bookmark);
        // A bookmark without a page, such as a mere heading, leads nowhere.
        if (page <= 0) return;
        tavro::TBookmarkInfo place{};
        place.structSize = sizeof place;
        tavro::pdfGetBookmark(host->GetDocument(), bookmark, &place);
        host->FollowBookmark(page, std::max(0.0, tavro::DestinationTop(place.destType, place.destValues)));
    }

    void Hover(int panel) {
        // Mouse moves come in great numbers; only a change of button repaints the rail and touches
        // the tip.
        if (panel == hovered) return;
        hovered = panel;
        InvalidateRail();
        if (panel == kNoPanel) return tip.Clear();
        const std::vector<RailRow> rows = RailRows();
        const auto row = std::ranges::find(rows, panel, &RailRow::panel);
        if (row == rows.end()) return;
        tip.Set(row->rect, panel == kMorePanels ? u"More panels" : panels[static_cast<size_t>(panel)].title);
    }

    void PaintRail(const Painter& painter) const {
        const ChromeColours& colours = CurrentChromeColours();
        const RECT rail = Rail();
        painter.Fill(rail, colours.band);
        painter.Fill({rail.right - 1, rail.top, rail.right, rail.bottom}, colours.border);
        const std::vector<int> hidden = PanelsWithoutButton();
        for (const auto& [panel, button] : RailRows()) {
            const bool isMore = panel == kMorePanels;
            // The "more" button looks pressed when the open panel is one of those behind it, so
            // the rail still shows where the user is.
            if (open && (panel == owner.activePanel || (isMore && std::ranges::count(hidden, owner.activePanel)))) {
                painter.Rounded(button, kCorner, colours.pressed);
            } else if (panel == hovered) {
                painter.Rounded(button, kCorner, colours.hover);
            }
            const char* icon = isMore ? "more" : panels[static_cast<size_t>(panel)].icon.c_str();
            painter.Icon(icons->GetIcon(icon, Px(kRailIcon)), button, Px(kRailIcon));
        }
    }

    void PaintPanel(const Painter& painter) const {
        const ChromeColours& colours = CurrentChromeColours();
        const RECT panel = PanelRect(), content = ContentRect();
        // The index holds because ShowPanel turns away numbers without a panel, and panels are
        // never removed.
        const Panel& active = panels[static_cast<size_t>(owner.activePanel)];
        // Reaches over the splitter too, which has no look of its own but the line at its right
        // edge. That line takes the accent colour during a drag.
        painter.Fill({panel.left, panel.top, owner.rect.right, panel.bottom}, colours.window);
        painter.Text(active.title, {panel.left + Px(kHeaderText), panel.top, panel.right, content.top},
                     ChromeFont(kTextSize, dpi, kSemibold), colours.text);
        painter.Fill({panel.left, content.top - 1, owner.rect.right - 1, content.top}, colours.border);
        painter.Fill({owner.rect.right - 1, panel.top, owner.rect.right, panel.bottom},
                     owner.draggingSplitter ? colours.accent : colours.border);
        if (owner.activePanel == kPagesPanel) {
            owner.thumbnails.Paint(painter.Dc());
        } else if (owner.activePanel == kBookmarksPanel && outline.empty()) {
            const RECT hint{content.left, content.top + Px(12), content.right, content.top + Px(36)};
            painter.Text(u"No bookmarks", hint, ChromeFont(kTextSize, dpi), colours.secondaryText, TextAlign::Centre);
        }
    }
};

Sidebar::Sidebar() : state_(std::make_unique<State>(*this)) {}
Sidebar::~Sidebar() = default;

// The tree has to exist before ApplyTheme, which sends it the colours. SetPanelWindow hides it,
// and it appears when PlacePanels first finds it due.
void Sidebar::Init(HWND main, ui::DocHost* host, IconCache* icons) {
    State& s = *state_;
    s.main = main;
    s.host = host;
    s.icons = icons;
    s.tip.Create(main);
    s.tree = CreateWindowExW(
        0, u"SysTreeView32", u"",
        WS_CHILD | WS_TABSTOP | TVS_HASBUTTONS | TVS_SHOWSELALWAYS | TVS_FULLROWSELECT | TVS_DISABLEDRAGDROP, 0, 0, 10,
        10, main, MenuId(kTreeId), nullptr, nullptr);
    SetPanelWindow(kBookmarksPanel, s.tree);
    PassOnShortcuts(s.tree, main);
    thumbnails.Init(main, host);
    ApplyTheme();
}

void Sidebar::SetDpi(int dpi) {
    state_->dpi = dpi;
    const HFONT font = ChromeFont(kTextSize, dpi);
    SendMessageW(state_->tree, WM_SETFONT, reinterpret_cast<WPARAM>(font), TRUE);
    thumbnails.SetDpi(dpi);
}

void Sidebar::ApplyTheme() {
    const ChromeColours& colours = CurrentChromeColours();
    SendMessageW(state_->tree, TVM_SETBKCOLOR, 0, static_cast<LPARAM>(colours.window));
    SendMessageW(state_->tree, TVM_SETTEXTCOLOR, 0, static_cast<LPARAM>(colours.text));
    thumbnails.ApplyTheme();
}

int Sidebar::Width() const {
    State& s = *state_;
    if (!s.IsShown()) return 0;
    const int fixed = s.Px(kRail) + s.Px(kSplitter);
    // The stored width is cut to the screen here and not overwritten, so it comes back on a larger
    // one. At 96 dpi the default makes 42 + 5 + 185 = 232.
    return s.open ? fixed + std::min(s.Px(s.panelWidth), s.WidestOnScreen() - fixed) : s.Px(kRail);
}

void Sidebar::SetRect(const RECT& area) {
    // Takes the left edge and the height from the area but its own width, so what lies beside it
    // has to start at rect.right.
    rect = {area.left, area.top, area.left + Width(), std::max(area.top, area.bottom)};
    state_->PlacePanels();
}

void Sidebar::SetSuppressed(bool suppressed) {
    if (state_->suppressed == suppressed) return;
    state_->suppressed = suppressed;
    state_->Changed();
}

void Sidebar::SetVisible(bool visible) {
    // Compares with the panel and not with the rail: with only the rail there, true opens the
    // panel and false changes nothing.
    if (IsVisible() == visible) return;
    state_->visible = visible;
    state_->open = true;
    state_->Changed();
}

bool Sidebar::IsVisible() const {
    return state_->visible && state_->open;
}

void Sidebar::Paint(HDC dc) {
    if (!state_->IsShown() || !RectVisible(dc, &rect)) return;
    const Painter painter(dc, state_->dpi);
    state_->PaintRail(painter);
    if (state_->open) state_->PaintPanel(painter);
}

void Sidebar::TogglePanel(int32_t panel) {
    if (IsVisible() && panel == activePanel) {
        ClosePanel(panel);
    } else {
        ShowPanel(panel);
    }
}

void Sidebar::ShowPanel(int32_t panel) {
    if (panel < 0 || panel >= state_->Count()) return;
    activePanel = panel;
    state_->visible = state_->open = true;
    state_->Changed();
}

void Sidebar::ClosePanel(int32_t panel) {
    // Keeps activePanel, so SetVisible(true) or a click on its button opens the same panel again.
    if (panel != activePanel || !state_->open) return;
    state_->open = false;
    state_->Changed();
}

bool Sidebar::IsPanelActive(int32_t panel) const {
    return state_->IsPanelShown() && panel == activePanel;
}

int32_t Sidebar::AddPanel(const char* icon, const std::u16string& title, HWND window) {
    // Added without its window first, because SetPanelWindow looks up the row by number to name
    // the window after its title.
    state_->panels.push_back({icon, title, nullptr});
    SetPanelWindow(state_->Count() - 1, window);
    return state_->Count() - 1;
}

void Sidebar::SetPanelWindow(int32_t panel, HWND window) {
    if (panel < 0 || panel >= state_->Count()) return;
    auto& row = state_->panels[static_cast<size_t>(panel)];
    row.window = window;
    SetAccessibleName(window, row.title.c_str());
    // Hidden even when its panel is the active one; the next PlacePanels gives it its place and
    // then shows it.
    ShowWindow(window, SW_HIDE);
    state_->InvalidateRail();  // packages bring their panels after the first paint
}

int Sidebar::PanelWidth() const {
    return state_->panelWidth;
}

void Sidebar::SetPanelWidth(int width) {
    // Only stores the width, in units of 96 dpi. The caller has to lay the window out for it to be
    // seen.
    state_->panelWidth = std::clamp(width, kNarrowestPanel, kWidestPanel);
}

HWND Sidebar::ActivePanelWindow() const {
    if (activePanel == kPagesPanel) return thumbnails.KeyWindow();
    // Null for a panel that has no window yet.
    return state_->panels[static_cast<size_t>(activePanel)].window;
}

void Sidebar::OnDocumentChanged() {
    // Has to be set before Changed, which reads the new outline at once if the bookmarks are on
    // show and otherwise leaves it for when they are opened.
    state_->outlineIsStale = true;
    thumbnails.Restart();
    state_->Changed();
}

void Sidebar::OnTimer() {
    if (IsPanelActive(kPagesPanel)) thumbnails.FollowCurrentPage();
}

bool Sidebar::OnNotify(const NMHDR* notification) {
    State& s = *state_;
    if (notification->hwndFrom != s.tree) return false;
    // A click that chooses a bookmark reports both; one on the chosen bookmark goes there once more.
    const auto* change = reinterpret_cast<const NMTREEVIEWW*>(notification);
    // Only selections made by keyboard count. Those the tree makes itself, as when its rows are
    // deleted, bear another action and mustn't move the document.
    if ((notification->code == TVN_SELCHANGEDW && change->action == TVC_BYKEYBOARD) || notification->code == NM_CLICK ||
        notification->code == NM_RETURN) {
        s.GoToBookmark(reinterpret_cast<HTREEITEM>(SendMessageW(s.tree, TVM_GETNEXTITEM, TVGN_CARET, 0)));
    }
    return true;
}

bool Sidebar::HitSplitter(int x, int y) const {
    const State& s = *state_;
    // With rect.right at 232 the middle is 230 at 96 dpi, so 227 to 233 count as the splitter.
    const int edge = rect.right - s.Px(kSplitter) / 2, reach = s.Px(kSplitterReach);
    return s.IsPanelShown() && y >= rect.top && y < rect.bottom && x >= edge - reach && x <= edge + reach;
}

bool Sidebar::OnMouseMove(int x, int y) {
    State& s = *state_;
    if (!draggingSplitter) {
        s.Hover(s.RailButtonAt(x, y));
        return false;
    }
    RECT client;
    GetClientRect(s.main, &client);
    const int fixed = s.Px(kRail) + s.Px(kSplitter), most = client.right - rect.left - s.Px(kLeastDocument) - fixed;
    // The inverse of Width, measured from the splitter's middle: with the sidebar at 0, x = 230
    // gives 230 - 47 + 2 = 185, so a drag starts without a jump.
    const int wanted = x - rect.left - fixed + s.Px(kSplitter) / 2;
    // The panel's least width is applied last and so wins over the document's share in a narrow
    // window. The result goes back to 96 dpi: 300 pixels at 144 dpi are stored as 200.
    const int width = std::max(std::min(wanted, most), s.Px(kNarrowestPanel)) * 96 / s.dpi;
    if (width == s.panelWidth) return false;
    s.panelWidth = width;
    return true;
}

bool Sidebar::OnLButtonDown(int x, int y) {
    State& s = *state_;
    const bool onSplitter = HitSplitter(x, y);  // which reaches a little beyond the sidebar
    // The splitter is tested first, since PtInRect would turn away the part of it that lies beyond
    // rect.
    if (!onSplitter && (!s.IsShown() || !PtInRect(&rect, {x, y}))) return false;
    if (onSplitter) {
        draggingSplitter = true;
        // Keeps the moves and the release coming while the mouse is outside the window;
        // OnLButtonUp gives it back.
        SetCapture(s.main);
        InvalidateRect(s.main, &rect, FALSE);
    } else if (const int panel = s.RailButtonAt(x, y); panel != kNoPanel) {
        if (panel == kMorePanels) return s.ShowMorePanels(), true;
        // The second click of a double click takes no choice back.
        const DWORD now = GetMessageTime(), before = std::exchange(s.lastToggle, now);
        // Both values are renewed even when the click is ignored, so each click is measured from
        // the one before. With a double-click time of 500 ms, a second click on the same button
        // after 200 ms does nothing, while one on another button acts at once. The unsigned
        // difference stays right when the clock wraps round.
        if (std::exchange(s.lastToggled, panel) != panel || now - before >= GetDoubleClickTime()) TogglePanel(panel);
    } else if (IsPanelActive(kPagesPanel)) {
        thumbnails.OnLButtonDown(x, y);
    }
    return true;
}

bool Sidebar::OnLButtonUp(int, int) {
    if (!draggingSplitter) return false;
    // Cleared before the capture goes, because ReleaseCapture sends its message at once and
    // whoever handles it should find the drag over.
    draggingSplitter = false;
    ReleaseCapture();
    InvalidateRect(state_->main, &rect, FALSE);
    return true;
}

void Sidebar::OnMouseLeave() {
    state_->Hover(kNoPanel);
}

bool Sidebar::OnMouseWheel(int x, int y, int delta) {
    if (!state_->IsShown() || !PtInRect(&rect, {x, y})) return false;
    if (IsPanelActive(kPagesPanel)) thumbnails.OnMouseWheel(delta);
    // Taken even where nothing scrolls, so a wheel turned over the sidebar counts as handled.
    return true;
}

bool Sidebar::OnVScroll(HWND control, int code, int position) {
    return thumbnails.OnVScroll(control, code, position);
}

}  // namespace rireriredor
