/*
 * Lays out the ribbon, turns mouse and key input into commands for the host and decides when to
 * repaint. Each layout rebuilds one list of spots with their rectangles; hit testing, key
 * movement, tips and invalidation look things up in it. A press either acts at once, as for tabs,
 * or is remembered and carried out on release over the same spot. Moving a hover, press or key
 * mark invalidates the old place and the new one. Init has to come before painting and input,
 * since these use the host.
 */
#include "app/chrome/ribbon.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "app/chrome/command_menu.h"
#include "app/chrome/command_names.h"
#include "app/chrome/ribbon_state.h"
#include "platform/base/text.h"
#include "platform/ui/mouse.h"

namespace rireriredor {
namespace {

constexpr char16_t kProgramName[] = u"RirerIredor";
constexpr int kSearchId = 30021;
// In milliseconds, compared with the difference between message times.
constexpr DWORD kDoubleClickTime = 500;
// The constructor hides the items from this index on.
constexpr int kFirstHiddenQatItem = 6;

// Measures at 96 dpi.
constexpr int kQatLeft = 7;
constexpr int kSearchWidth = 230, kNarrowSearch = 130, kSearchHeight = 26, kSearchMargin = 13;
constexpr int kWindowButton = 48, kLeastTitle = 60, kTitleMargin = 16;
constexpr int kFileLeft = 8, kFileWidth = 48, kFileHeight = 26, kTabPadding = 14, kTabGap = 1;
constexpr int kCollapseWidth = 32;

// Gives None for other hits, which the non-client button handlers take to mean that the event
// isn't theirs.
RibbonPart PartOfHit(LRESULT hit) {
    return hit == HTCLOSE       ? RibbonPart::Close
           : hit == HTMAXBUTTON ? RibbonPart::Maximise
           : hit == HTMINBUTTON ? RibbonPart::Minimise
                                : RibbonPart::None;
}

// Needs a Qat spot. The index is into QatItems() itself, also when items before it are hidden.
int32_t QatCommand(RibbonSpot spot) {
    return QatItems()[static_cast<size_t>(spot.index)].command;
}

}  // namespace

// Rebuilds the list from the current width, dpi, tab and flags. Pointers from RectOf and the
// indexes of Button spots therefore hold only until the next call. The order of the steps is also
// the order in which the left and right keys walk the spots.
void Ribbon::State::LayOut() {
    placed.clear();
    LayOutCaption();
    LayOutTabs();
    // Done with a hidden body too; PrimeActiveTabIcons reads the result without asking whether the
    // body shows.
    buttons = LayOutTab(RibbonTabs()[static_cast<size_t>(tab)], width, BodyTop(), dpi);
    if (BodyShown()) LayOutBody();
    // A layout can lose the spot with the key mark, for instance when the new tab has fewer
    // buttons. The mark is dropped then.
    if (!RectOf(focused)) focused = {};
}

// Fills the caption from both ends: the quick-access row from the left, the window's buttons and
// the search box from the right. The title gets what remains between them.
void Ribbon::State::LayOutCaption() {
    const int height = Px(kCaptionHeight), size = Px(kQatSize), top = (height - size) / 2;
    int x = Px(kQatLeft), right = width;
    for (int i = 0; i < kQatItemCount; ++i) {
        if (hiddenQat.contains(QatItemId(i))) continue;
        placed.push_back({{RibbonPart::Qat, i}, {x, top, x + size, top + size}});
        x += size;
    }
    placed.push_back({{RibbonPart::ModeMenu, 0}, {x, top, x + size + Px(kQatArrow) / 2, top + size}});
    x += size + Px(kQatArrow) / 2;
    placed.push_back({{RibbonPart::QatMenu, 0}, {x, top, x + Px(kQatArrow), top + size}});
    x += Px(kQatArrow);
    if (customFrame) {
        // Goes from the right edge inwards: with a width of 1000 at 96 dpi, Close takes 952 to
        // 1000, Maximise 904 to 952 and Minimise 856 to 904.
        for (const RibbonPart part : {RibbonPart::Close, RibbonPart::Maximise, RibbonPart::Minimise}) {
            placed.push_back({{part, 0}, {right - Px(kWindowButton), 0, right, height}});
            right -= Px(kWindowButton);
        }
    }
    right -= Px(kSearchMargin);
    const int least = Px(kLeastTitle) + 2 * Px(kTitleMargin);
    // The title's least width and its margins, 60 + 2 * 16 = 92, are set aside first. If 351
    // remain, the search box is 230 wide; if only 51 remain, it keeps 130 and the title gets less
    // than its least width.
    const int searchWidth = std::clamp(right - x - least, Px(kNarrowSearch), Px(kSearchWidth));
    const int searchTop = (height - Px(kSearchHeight)) / 2;
    const RECT search{right - searchWidth, searchTop, right, searchTop + Px(kSearchHeight)};
    if (search.right > search.left) searchBox.Place(search, Px(kSearchText), Px(6), dpi);
    PlaceTitle(x + Px(kTitleMargin), search.left - Px(kTitleMargin));
}

// Centres the document's name and the program's name between the edges; the program's name is
// dropped when both don't fit. In a room of 300, a name of 100 with a suffix of 90 starts 55 from
// the left edge, a name of 250 stands alone and starts at 25, and one of 400 starts at 0 and gets
// 300.
void Ribbon::State::PlaceTitle(int left, int right) {
    // Kept so that Paint and FollowStates can tell when the host's name differs from the one laid
    // out. Without a host the name counts as empty.
    laidOutName = host ? host->GetState().fileName : std::u16string();
    title = {left, 0, right, Px(kCaptionHeight)};
    suffix = laidOutName.empty() ? kProgramName : std::u16string(u" \u2014 ") + kProgramName;
    const int room = right - left, name = TextWidth(laidOutName, TextFont());
    if (name + TextWidth(suffix, TextFont()) > room) suffix.clear();
    const int shown = std::min(name + TextWidth(suffix, TextFont()), room);
    nameLeft = left + (room - shown) / 2;
    nameWidth = std::min(name, room);
    // The link needs a title that is wide enough and a name in it, so it can't be hit where
    // nothing is drawn for it.
    if (!HasTitle() || laidOutName.empty()) return;
    const int middle = Px(kCaptionHeight) / 2, half = Px(10);
    placed.push_back({{RibbonPart::Link, 0}, {nameLeft, middle - half, nameLeft + nameWidth, middle + half}});
}

bool Ribbon::State::HasTitle() const {
    return customFrame && title.right - title.left >= Px(kLeastTitle);
}

void Ribbon::State::LayOutTabs() {
    const int top = Px(kCaptionHeight), bottom = BodyTop(), fileTop = top + (Px(kTabRowHeight) - Px(kFileHeight)) / 2;
    int x = Px(kFileLeft);
    placed.push_back({{RibbonPart::File, 0}, {x, fileTop, x + Px(kFileWidth), fileTop + Px(kFileHeight)}});
    x += Px(kFileWidth) + Px(kFileLeft);
    const auto tabs = RibbonTabs();
    std::vector<int> widths;
    int total = 0;
    for (const char* name : tabs) {
        widths.push_back(TextWidth(base::DecodeUtf8(name), TextFont(kSemibold)));
        total += widths.back() + Px(kTabGap);
    }
    const int count = static_cast<int>(tabs.size()), room = width - x - Px(kCollapseWidth) - total;
    // Spreads the spare width over both sides of all tabs. With 8 tabs, a spare 304 gives 19, cut
    // to 14; a spare 104 gives 6; a spare 4 gives 0, raised to 4, and then the row runs on past
    // the place of the Collapse button.
    const int padding = std::clamp(room / (2 * count), Px(4), Px(kTabPadding));
    for (int i = 0; i < count; ++i) {
        const int right = x + widths[static_cast<size_t>(i)] + 2 * padding;
        placed.push_back({{RibbonPart::Tab, i}, {x, top, right, bottom}});
        x = right + Px(kTabGap);
    }
    // While the File view is open there is no Collapse spot, so neither the mouse nor the keys can
    // reach it.
    if (backstageOpen) return;
    placed.push_back(
        {{RibbonPart::Collapse, 0}, {width - Px(kCollapseWidth), top + Px(3), width - Px(4), bottom - Px(3)}});
}

// Both halves of a split button carry the same index into buttons.buttons, so ButtonOf, Invalidate
// and Press find the whole button from either half.
void Ribbon::State::LayOutBody() {
    for (size_t i = 0; i < buttons.buttons.size(); ++i) {
        const auto& [button, rect] = buttons.buttons[i];
        const int index = static_cast<int>(i);
        RECT first = rect, second = rect;
        const bool split = button->kind == RibbonButtonKind::Split;
        if (split && button->isSmall) first.right = second.left = rect.right - Px(20);
        // A large split button from 100 to 180 at 96 dpi has its command from 100 to 140 and its
        // menu from 140 to 180. A small one gives its right 20 to the menu.
        if (split && !button->isSmall) first.bottom = second.top = rect.top + Px(40);
        placed.push_back({{RibbonPart::Button, index}, first});
        if (split) placed.push_back({{RibbonPart::ButtonMenu, index}, second});
    }
    if (!buttons.overflow.empty()) placed.push_back({{RibbonPart::More, 0}, buttons.more});
}

// Null when the spot isn't placed at present. The pointer is into `placed`, which the next layout
// empties.
const RECT* Ribbon::State::RectOf(RibbonSpot spot) const {
    const auto found = std::ranges::find(placed, spot, &Placed::spot);
    return found == placed.end() ? nullptr : &found->rect;
}

// Where rectangles overlap, the one placed first wins. The default spot stands for nothing hit.
RibbonSpot Ribbon::State::SpotAt(int x, int y) const {
    for (const Placed& item : placed) {
        if (PtInRect(&item.rect, {x, y})) return item.spot;
    }
    return {};
}

// The index isn't checked here. Whoever holds a spot from before a layout has to ask RectOf first
// whether it is still placed, as Invalidate and Press do.
const RibbonButton* Ribbon::State::ButtonOf(RibbonSpot spot) const {
    const bool isButton = spot.part == RibbonPart::Button || spot.part == RibbonPart::ButtonMenu;
    return isButton ? buttons.buttons[static_cast<size_t>(spot.index)].button : nullptr;
}

// Spots without a command of their own, such as tabs and the caption's menus, count as enabled.
bool Ribbon::State::IsEnabled(RibbonSpot spot) const {
    if (spot.part == RibbonPart::Qat) return host->IsEnabled(QatCommand(spot));
    const RibbonButton* button = ButtonOf(spot);
    return !button || IsButtonEnabled(*host, *button);
}

// One flag for touch mode, then two for each Qat or Button spot, enabled and checked: 6 items and
// 10 buttons give 1 + 2 * 16 = 33. The second is false for Qat spots, which have no RibbonButton.
// Results are comparable because the flags follow the order of `placed`; a different number of
// spots makes them unequal as well.
std::vector<bool> Ribbon::State::ReadStates() const {
    std::vector<bool> states{host->IsChecked(cmd::kTouchMode)};
    for (const Placed& item : placed) {
        if (item.spot.part != RibbonPart::Qat && item.spot.part != RibbonPart::Button) continue;
        const RibbonButton* button = ButtonOf(item.spot);
        states.push_back(IsEnabled(item.spot));
        states.push_back(button && host->IsChecked(button->command));
    }
    return states;
}

void Ribbon::State::Invalidate(RibbonSpot spot) const {
    const RECT* rect = RectOf(spot);
    if (!rect) return;
    RECT around = *rect;
    if (const RibbonButton* button = ButtonOf(spot); button && button->kind == RibbonButtonKind::Split) {
        // Both halves of a split button are repainted, whichever of them changed.
        around = buttons.buttons[static_cast<size_t>(spot.index)].rect;
    }
    InflateRect(&around, 1, 1);
    InvalidateRect(main, &around, FALSE);
}

// Moves one of the marks `hovered`, `pressed` and `focused`. It is taken by reference, so that its
// address tells which one it is: only a move of `focused` is reported through TellFocus. The first
// Invalidate needs the old value, the second the new one.
bool Ribbon::State::Change(RibbonSpot& state, RibbonSpot to) {
    if (state == to) return false;
    Invalidate(state);
    state = to;
    Invalidate(state);
    if (&state == &focused) TellFocus();
    return true;
}

void Ribbon::State::TellFocus() const {
    const RECT* rect = RectOf(focused);
    if (!rect) return SetPaintedFocus(main, nullptr);
    const bool isTab = focused.part == RibbonPart::Tab;
    const RibbonButton* button = ButtonOf(focused);
    std::u16string name = isTab ? base::DecodeUtf8(RibbonTabs()[static_cast<size_t>(focused.index)])
                          : focused.part == RibbonPart::File ? u"File"
                                                             : TipOf(focused);
    // Only the first line of a tip serves as the name; without a line break, find gives npos and
    // substr keeps the whole text.
    name = name.substr(0, name.find(u'\n')) + (focused.part == RibbonPart::ButtonMenu ? u" menu" : u"");
    // The number is negative and differs from spot to spot while indexes stay below 65536: index 3
    // of part p gives -4 - p * 65536.
    const PAINTEDCONTROL control{-1 - (static_cast<int>(focused.part) << 16) - focused.index, name.c_str(),
                                 isTab ? PaintedRole::Tab : PaintedRole::Button,
                                 isTab ? focused.index == tab : button && host->IsChecked(button->command), *rect};
    SetPaintedFocus(main, &control);
}

bool Ribbon::State::Hover(RibbonSpot spot) {
    if (!Change(hovered, spot)) return false;
    UpdateTip();
    return true;
}

void Ribbon::State::UpdateTip() const {
    const RECT* rect = RectOf(hovered);
    const RibbonButton* button = ButtonOf(hovered);
    const int32_t command = hovered.part == RibbonPart::Qat ? QatCommand(hovered) : button ? button->command : 0;
    // A command that can't run now gets another line in its tip, with what it waits for.
    const std::u16string missing = command && !IsEnabled(hovered) ? WhatItWaitsFor(*host, command) : u"";
    tip.Set(rect ? *rect : RECT{}, TipOf(hovered) + (missing.empty() ? u"" : u"\n" + missing));
}

// TellFocus takes the text up to the first line break as the control's name, so that line has to
// make sense alone.
std::u16string Ribbon::State::TipOf(RibbonSpot spot) const {
    switch (spot.part) {
        case RibbonPart::Qat:
            return CommandTip(QatCommand(spot));
        case RibbonPart::ModeMenu:
            return u"Mouse or touch mode";
        case RibbonPart::QatMenu:
            return u"Choose what this row shows";
        case RibbonPart::Link:
            return laidOutName + u"\nShow the document's properties";
        case RibbonPart::Collapse:
            return owner.collapsed ? u"Show the buttons" : u"Hide the buttons";
        case RibbonPart::More:
            return u"More buttons (Ctrl+M)";
        case RibbonPart::Button:
        case RibbonPart::ButtonMenu:
            return ButtonTip(*ButtonOf(spot));
        default:
            return {};
    }
}

// With the File view open, the File button's action runs before the new tab is set. LayOut comes
// last, because it places the buttons of `tab`.
void Ribbon::State::ShowTab(int chosen, bool collapse) {
    if (backstageOpen && owner.fileAction) owner.fileAction();
    owner.collapsed = collapse;
    tab = chosen;
    LayOut();
}

// A single click unfolds the buttons, as `again` is false. A second one on the same tab within 500
// ms folds them, unless they were folded before the first: the double click then only leaves them
// open. Setting lastTab to -1 makes a third click count as a first one.
void Ribbon::State::ClickTab(int chosen) {
    const bool again = chosen == lastTab && GetMessageTime() - lastTabPress < kDoubleClickTime;
    if (!again) wasFolded = owner.collapsed;
    lastTab = again ? -1 : chosen;
    lastTabPress = GetMessageTime();
    ShowTab(chosen, again && !wasFolded);
}

void Ribbon::State::ShowMenu(const char* menuId, const RECT& under) {
    CommandMenu menu(*host, *icons, dpi);
    const bool quickAccess = !std::strcmp(menuId, "quick-access");
    if (quickAccess) {
        // Ticks the items that the row shows now. The menu lives only for this call, so the
        // captured `this` stays valid.
        menu.isChecked = [this](const RibbonMenuItem& item) { return !hiddenQat.contains(QatItemId(item.argument)); };
    }
    menu.Show(menu.Build(menuId), main, under);
}

// The second click of a double click takes no choice back.
void Ribbon::State::Toggle(int32_t command) {
    const bool wasChecked = host->IsChecked(command);
    // A repeat is ignored only while the command still has the state that the last click gave it;
    // if something else has changed it since, the click counts.
    const bool isSecond =
        command == lastToggled && wasChecked == lastChoice && GetMessageTime() - lastToggle < kDoubleClickTime;
    if (isSecond || !host->IsEnabled(command)) return;
    host->Execute(command, 0);
    lastChoice = host->IsChecked(command);
    // Stays 0 when the command changed no check mark, so that quick repeated clicks on a plain
    // command all run.
    lastToggled = lastChoice != wasChecked ? command : 0;
    lastToggle = GetMessageTime();
}

void Ribbon::State::Press(RibbonSpot spot) {
    const RECT* found = RectOf(spot);
    if (!found || !IsEnabled(spot)) return;
    // A copy, because a command or a menu can lead to a new layout, which empties the list that
    // `found` points into.
    const RECT rect = *found;
    const RibbonButton* button = ButtonOf(spot);
    switch (spot.part) {
        case RibbonPart::Qat:
            return host->Execute(QatCommand(spot), 0);
        case RibbonPart::ModeMenu:
            return ShowMenu("mouse-mode", rect);
        case RibbonPart::QatMenu:
            return ShowMenu("quick-access", rect);
        case RibbonPart::Link:
            return host->Execute(cmd::kProperties, 0);
        case RibbonPart::More:
            return owner.ShowMoreMenu();
        case RibbonPart::Button:
            if (button->kind == RibbonButtonKind::Menu) return ShowMenu(button->menuId, rect);
            return Toggle(button->command);
        case RibbonPart::ButtonMenu:
            // The menu opens at the whole split button, not at its menu half.
            return ShowMenu(button->menuId, buttons.buttons[static_cast<size_t>(spot.index)].rect);
        default:
            return;
    }
}

// Handles the spots that act on the press already. False tells the caller to treat the spot like
// an ordinary button.
bool Ribbon::State::PressAtOnce(RibbonSpot spot) {
    if (spot.part == RibbonPart::Tab) {
        ClickTab(spot.index);
    } else if (spot.part == RibbonPart::File) {
        // A press less than 500 ms after the one before does nothing, so a double click runs the
        // action once. Ignored presses move the time on as well.
        const DWORD before = std::exchange(lastFilePress, GetMessageTime());
        if (owner.fileAction && lastFilePress - before >= kDoubleClickTime) owner.fileAction();
    } else if (spot.part == RibbonPart::Collapse) {
        owner.collapsed = !owner.collapsed;
        LayOut();
    } else {
        return false;
    }
    return true;
}

// Walks `placed` in a circle and skips the window's buttons and what is disabled. If no other spot
// qualifies, the mark stays.
void Ribbon::State::MoveFocus(int step) {
    const auto now = std::ranges::find(placed, focused, &Placed::spot);
    const int count = static_cast<int>(placed.size());
    int at = now == placed.end() ? 0 : static_cast<int>(now - placed.begin());
    for (int tried = 0; tried < count; ++tried) {
        // Adding count keeps the sum from going negative: of 20 spots, a step of -1 from 0 gives
        // 19.
        at = (at + step + count) % count;
        const RibbonSpot spot = placed[static_cast<size_t>(at)].spot;
        if (IsWindowButton(spot.part) || !IsEnabled(spot)) continue;
        Change(focused, spot);
        return;
    }
}

// Goes from the tab that the keys have reached, shown or not, to its first button.
void Ribbon::State::FocusFirstButton() {
    // Puts the marked tab's buttons into `placed`; the search below would otherwise go through
    // another tab's buttons or find none.
    if (focused.index != tab || owner.collapsed) {
        ShowTab(focused.index, false);
        InvalidateRect(main, nullptr, FALSE);
    }
    const auto first = std::ranges::find_if(
        placed, [this](const Placed& item) { return item.spot.part == RibbonPart::Button && IsEnabled(item.spot); });
    if (first != placed.end()) Change(focused, first->spot);
}

// Picks the nearest enabled spot whose centre lies at least 8 further in the direction, -1 for up
// and 1 for down. Smaller distances count as the same row.
void Ribbon::State::MoveFocusVertically(int direction) {
    const RECT* from = RectOf(focused);
    if (!from) return;
    const int x = (from->left + from->right) / 2, y = (from->top + from->bottom) / 2;
    const Placed* best = nullptr;
    int64_t bestDistance = INT64_MAX;
    for (const Placed& item : placed) {
        const int dy = ((item.rect.top + item.rect.bottom) / 2 - y) * direction;
        if (dy < Px(8) || IsWindowButton(item.spot.part) || !IsEnabled(item.spot)) continue;
        const int dx = std::max({item.rect.left - x, x - item.rect.right, 0});
        // Height weighs three times as much as the sideways gap, which is 0 if x lies within the
        // item. One 40 below and 10 aside scores 130 and beats one 60 straight below with 180.
        const int64_t distance = int64_t{dy} * 3 + dx;
        if (distance < bestDistance) best = &item, bestDistance = distance;
    }
    if (best) Change(focused, best->spot);
}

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
    SetAccessibleName(s.searchBox.Window(), u"Find in document");
    // The callback keeps the host's pointer, so the host has to outlive the search box.
    s.searchBox.onEnter = [host](const std::u16string& text, bool shift) {
        if (!text.empty()) host->FindTextDirected(text, !shift);
    };
    searchBox = s.searchBox.Window();
}

void Ribbon::SetDpi(int dpi) {
    state_->dpi = dpi;
    state_->LayOut();
}

// Goes by the last layout, so the width and the dpi have to be set before. Buttons in the overflow
// are left out.
void Ribbon::PrimeActiveTabIcons() {
    const State& s = *state_;
    for (const QatItem& item : QatItems()) s.Picture(item.icon, kQatIcon, true);
    for (const PlacedButton& placed : s.buttons.buttons) {
        s.Picture(placed.button->icon, placed.button->isSmall ? kSmallIcon : kLargeIcon, true);
    }
}

// Only the width is taken; the ribbon is placed from 0, 0 of the client area on.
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

void Ribbon::Paint(HDC dc, const RECT& update) {
    State& s = *state_;
    // A new name moves the title and the link, so the layout comes before any drawing. The current
    // update may cover less than the caption, which is why all of it is invalidated.
    if (s.host->GetState().fileName != s.laidOutName) {
        s.LayOut();
        const RECT caption{0, 0, s.width, CaptionHeight()};
        InvalidateRect(s.main, &caption, FALSE);
    }
    // A partial paint shows the new states of some buttons only.
    const RECT band{0, 0, s.width, Height()};
    // Has to follow the layout above, since the flags go by the spots in `placed`.
    std::vector<bool> states = s.ReadStates();
    if (EqualRect(&band, &update)) {
        s.shownStates = std::move(states);
    } else if (states != s.shownStates) {
        // shownStates keeps its old value here; the paint of the whole band that this asks for
        // stores the new one.
        InvalidateRect(s.main, &band, FALSE);
    }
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

// Only asks for a repaint; Paint itself lays out a new name and stores the states. The rectangle
// has to match the band there, or that paint doesn't count as a whole one.
void Ribbon::FollowStates() {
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
    const RibbonPart part = s.SpotAt(x, y).part;
    if (part == RibbonPart::Close) return HTCLOSE;
    if (part == RibbonPart::Maximise) return HTMAXBUTTON;
    if (part == RibbonPart::Minimise) return HTMINBUTTON;
    const bool isButton = part != RibbonPart::None && part != RibbonPart::Link;
    // The search box isn't in `placed` and needs a test of its own. The link falls through to
    // HTCAPTION.
    return isButton || PtInRect(&s.searchBox.Frame(), {x, y}) ? HTCLIENT : HTCAPTION;
}

bool Ribbon::IsDocumentName(int x, int y) const {
    return state_->SpotAt(x, y).part == RibbonPart::Link;
}

// The window's buttons get their hover from OnNcMouseMove, so they count as nothing here. The two
// handlers divide the spots as NcHitTest does.
bool Ribbon::OnMouseMove(int x, int y, HWND) {
    const RibbonSpot spot = state_->SpotAt(x, y);
    return state_->Hover(IsWindowButton(spot.part) ? RibbonSpot{} : spot);
}

bool Ribbon::OnLButtonDown(int x, int y) {
    State& s = *state_;
    if (y >= Height()) return false;
    // Any click on the ribbon ends the key mode, also one into the search box or on an empty
    // place.
    s.Change(s.focused, {});
    if (PtInRect(&s.searchBox.Frame(), {x, y})) {
        s.searchBox.FocusAndSelect();
        return true;
    }
    const RibbonSpot spot = s.SpotAt(x, y);
    if (spot.part == RibbonPart::None) return false;
    s.Hover(spot);
    // A spot that has acted already isn't kept as pressed, so its release does nothing more.
    if (!s.PressAtOnce(spot)) s.Change(s.pressed, spot);
    return true;
}

bool Ribbon::OnLButtonUp(int x, int y) {
    State& s = *state_;
    // Copied because the mark is cleared before the command runs. Letting go over another spot
    // only clears it.
    const RibbonSpot pressed = s.pressed;
    if (pressed.part == RibbonPart::None) return false;
    s.Change(s.pressed, {});
    s.Invalidate(pressed);
    if (s.SpotAt(x, y) == pressed) s.Press(pressed);
    return true;
}

bool Ribbon::OnMouseLeave() {
    return state_->Hover({});
}

bool Ribbon::OnNcMouseMove(int x, int y) {
    const RibbonSpot spot = state_->SpotAt(x, y);
    return state_->Hover(IsWindowButton(spot.part) || spot.part == RibbonPart::Link ? spot : RibbonSpot{});
}

bool Ribbon::OnNcLButtonDown(LRESULT hit) {
    const RibbonPart part = PartOfHit(hit);
    if (part == RibbonPart::None) return false;
    state_->Change(state_->pressed, {part, 0});
    return true;
}

// Posts the command only if the release is over the button that was pressed; the mark is cleared
// in any case.
bool Ribbon::OnNcLButtonUp(LRESULT hit, int, int) {
    State& s = *state_;
    const RibbonPart part = PartOfHit(hit);
    if (part != RibbonPart::None && s.pressed.part == part) {
        const WPARAM command = part == RibbonPart::Close      ? SC_CLOSE
                               : part == RibbonPart::Minimise ? SC_MINIMIZE
                               : s.maximized                  ? SC_RESTORE
                                                              : SC_MAXIMIZE;
        PostMessageW(s.main, WM_SYSCOMMAND, command, 0);
    }
    s.Change(s.pressed, {});
    return part != RibbonPart::None;
}

bool Ribbon::OnNcMouseLeave() {
    return state_->Hover({});
}

// F10 switches the key mode on, starting at the chosen tab, or off. Without it, other keys are
// left to the caller.
bool Ribbon::OnKey(int key) {
    State& s = *state_;
    const bool on = s.focused.part != RibbonPart::None;
    if (key == VK_F1 + 9) {
        s.Change(s.focused, on ? RibbonSpot{} : RibbonSpot{RibbonPart::Tab, s.tab});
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
            if (key == VK_DOWN && s.focused.part == RibbonPart::Tab) {
                s.FocusFirstButton();
            } else {
                s.MoveFocusVertically(key == VK_UP ? -1 : 1);
            }
            return true;
        case VK_RETURN:
        case VK_SPACE: {
            const RibbonSpot spot = s.focused;
            // Goes past ClickTab, so that pressing Enter twice quickly can't fold the buttons. The
            // mark stays on the tab.
            if (spot.part == RibbonPart::Tab) {
                s.ShowTab(spot.index, false);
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
            // Any other key ends the key mode, and false lets the caller still handle it.
            s.Change(s.focused, {});
            return false;
    }
}

bool Ribbon::HasKeys() const {
    return state_->focused.part != RibbonPart::None;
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
    // Icons are compared by their text, not by pointer. When neither list has the icon, `rect`
    // stays untouched.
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
