/*
 * Decides what a key does in the main window. OnKeyDown offers it in turn to the menu key, the
 * ribbon, the packages, the command table and at last to OnOwnKey, which moves, zooms and turns
 * the view; the first taker ends the search. Digits typed over the pages gather in
 * pointer.typedPage until Enter goes to that page or another action forgets them. The character
 * that follows a key comes separately through OnCharacter, and isUsedByRibbon carries over whether
 * the ribbon has had the key already.
 */
#include "app/shell/window/keyboard.h"

#include <algorithm>
#include <utility>

#include "app/chrome/commands.h"
#include "app/chrome/control_input.h"
#include "app/shell/documents/tabs/tabs.h"
#include "app/shell/feature_hooks.h"
#include "app/shell/navigation/find.h"
#include "app/shell/navigation/navigation.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/navigation/view_mapping.h"
#include "app/shell/services/reading_aids.h"
#include "app/shell/state.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/context_menus.h"
#include "app/shell/window/input.h"
#include "app/shell/window/mouse.h"
#include "app/shell/window/shortcuts.h"
#include "app/shell/window/title.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {
namespace {

constexpr int kMostTypedPage = 99'999'999;
constexpr int kRibbonKey = VK_F1 + 9;
constexpr int kMenuInset = 24;  // at 96 dpi

bool isUsedByRibbon = false;  // the last key, whose character may follow

bool IsDown(int key) {
    return GetKeyState(key) < 0;
}

// The system closes the window with Alt+F4; Page Up and Page Down scroll by what is visible.
bool HasOwnKeys(const CommandDef& command) {
    return command.number == cmd::kExit || command.number == cmd::kPreviousPage || command.number == cmd::kNextPage;
}

bool IsShortcut(const char* text, const Shortcut& pressed) {
    Shortcut shortcut;
    return ParseShortcut(text, shortcut) && shortcut == pressed;
}

const CommandDef* CommandForKey(const Shortcut& pressed) {
    for (const CommandDef& command : CommandTable()) {
        if (HasOwnKeys(command)) continue;
        // The first match in the table wins, so a shortcut given to two commands reaches the
        // earlier one.
        if (IsShortcut(command.shortcut, pressed) || IsShortcut(command.secondShortcut, pressed)) return &command;
    }
    return nullptr;
}

void ScrollAndSettle(int32_t y) {
    ScrollToY(y);
    SettleRender();
}

void OnEscape() {
    const ApplicationState& app = App();
    // One press ends one thing: a running search, else the backstage, else full screen. Only when
    // none of these is on are the selection and the matches dropped.
    if (IsSearching()) {
        StopSearch();
    } else if (chrome::IsBackstageShown()) {
        chrome::ShowBackstage(false);
    } else if (app.window.fullScreen) {
        ToggleFullScreen();
    } else {
        ClearSelection();
        ForgetMatches();
        InvalidateDocumentArea();
    }
    UpdateTitle();
    chrome::UpdateStatusBar();
}

void OnDigit(int digit) {
    int32_t& typed = App().pointer.typedPage;
    // The number is cut to seven digits before another is added, so it cannot overflow. 12 and
    // then 3 give 123; at 99,999,999 a further 5 gives 9,999,999 * 10 + 5 = 99,999,995.
    typed = std::min(typed, kMostTypedPage / 10) * 10 + digit;
    UpdateTitle();
    chrome::UpdateStatusBar();
}

void GoToTypedPage() {
    const int32_t page = std::exchange(App().pointer.typedPage, 0);
    if (page > 0) GoToPage(page);
    UpdateTitle();
}

void OnOwnKey(const Shortcut& key) {
    const ApplicationState& app = App();
    const int step = ArrowStep();
    const bool turn = key.control && key.shift, isTalk = app.window.fullScreen;
    // In full screen Space pages forward and Shift+Space back, by being turned into the paging
    // keys before the switch. Outside it Space falls through and does nothing here.
    const int meant = !isTalk || key.key != VK_SPACE ? key.key : key.shift ? VK_PRIOR : VK_NEXT;
    switch (meant) {
        case VK_TAB:
            if (key.control) ActivateNextTab(key.shift ? -1 : 1);
            return;
        case VK_RETURN:
            return GoToTypedPage();
        case VK_ESCAPE:
            return OnEscape();
        case VK_PRIOR:
        case VK_NEXT:
            ForgetTypedPage();
            ScrollByScreen(meant == VK_NEXT);
            return SettleRender();
        case VK_HOME:
        case VK_END:
            ForgetTypedPage();
            return ScrollAndSettle(key.key == VK_END ? INT32_MAX : 0);
        case VK_UP:
        case VK_DOWN:
            return ScrollBy(key.key == VK_DOWN ? step : -step);
        case VK_LEFT:
        case VK_RIGHT:
            // In full screen, with nothing to scroll sideways, the arrows turn pages like the
            // buttons of a presenter. Otherwise they scroll by one step.
            if (isTalk && app.view.ScrollXMax() == 0) {
                ForgetTypedPage();
                RunCommand(key.key == VK_RIGHT ? cmd::kNextPage : cmd::kPreviousPage);
                return;
            }
            return ScrollToX(app.view.ScrollX() + (key.key == VK_RIGHT ? step : -step));
        case VK_ADD:
            return turn ? RotateView(90) : StepZoom(1);
        case VK_SUBTRACT:
            return turn ? RotateView(-90) : StepZoom(-1);
        case VK_OEM_PLUS:
        case VK_OEM_MINUS:
            if (!key.control && !key.alt) StepZoom(key.key == VK_OEM_PLUS ? 1 : -1);
            return;
        default:
            break;
    }
    // Both rows of digits end up as 0 to 9: VK_NUMPAD0 + 2 gives 2, and '7' gives 7. Other keys
    // fall outside that range, as 'A' does with 65 - 48 = 17.
    const int digit = key.key >= VK_NUMPAD0 ? key.key - VK_NUMPAD0 : key.key - '0';
    if (digit >= 0 && digit <= 9 && !key.control && app.hasDocument) return OnDigit(digit);
    if (key == Shortcut{'M', true} && !chrome::IsBackstageShown() && !app.window.fullScreen) chrome::ShowMoreMenu();
}

bool IsMenuKey(const Shortcut& pressed) {
    // The second one is Shift+F10, since F1 plus nine is F10.
    return pressed == Shortcut{VK_APPS} || pressed == Shortcut{kRibbonKey, false, true};
}

// Shows the menu of what is selected, or else of the page.
void ShowMenuByKey() {
    const RECT area = DocumentArea();
    const POINT corner{area.left + Scaled(kMenuInset), area.top + Scaled(kMenuInset)};
    if (!App().hasDocument || chrome::IsBackstageShown()) return;
    const std::vector<SelectionRect>& lines = App().selection.lines;
    if (!lines.empty()) {
        const std::optional<PageMapping> mapping = ClientMapping(lines.back().page);
        const RECT last = mapping ? mapping->ToView(lines.back().Box()) : RECT();
        // The menu opens at the lower left of the last selected line. When that has been scrolled
        // away, it opens near the top left corner of the pages instead.
        const bool isSeen = IsInDocumentArea(last.left, last.bottom);
        return isSeen ? ShowTextMenu(last.left, last.bottom) : ShowTextMenu(corner.x, corner.y);
    }
    if (!features::ShowSelectionMenu()) reading_aids::ShowViewContextMenu(corner.x, corner.y);
}

}  // namespace

void ForgetTypedPage() {
    // Most calls find no number, and then the title and the status bar are spared a refresh.
    if (!std::exchange(App().pointer.typedPage, 0)) return;
    UpdateTitle();
    chrome::UpdateStatusBar();
}

bool IsIdleRepeat(uintptr_t key, intptr_t detail) {
    if (!(detail & kKeyWasDown)) return false;
    // Keys and commands that repeat while they are held: what moves, and steps that are taken back or seen at once.
    constexpr int kKeys[] = {VK_TAB,   VK_BACK, VK_PRIOR, VK_NEXT,     VK_LEFT,     VK_UP,
                             VK_RIGHT, VK_DOWN, VK_ADD,   VK_SUBTRACT, VK_OEM_PLUS, VK_OEM_MINUS};
    constexpr int32_t kCommands[] = {cmd::kUndo,         cmd::kRedo,   cmd::kFindNext,
                                     cmd::kFindPrevious, cmd::kZoomIn, cmd::kZoomOut};
    const Shortcut pressed{static_cast<int>(key), IsDown(VK_CONTROL), IsDown(VK_SHIFT), IsDown(VK_MENU)};
    // A key that belongs to a command is judged by the command alone, the rest by kKeys. Page Up
    // and Page Down repeat through kKeys, because CommandForKey passes over their commands.
    if (const CommandDef* command = CommandForKey(pressed)) return !std::ranges::count(kCommands, command->number);
    return !std::ranges::count(kKeys, pressed.key);
}

bool OnCharacter(char16_t unit) {
    const bool isText = unit >= ' ' && (unit & 0xF800) != 0xD800;  // half a character is none
    // The exchange has to stay first in the condition: it clears the flag even when the character
    // is refused for another reason, so that the flag counts for one character only. The mask
    // finds both halves of a surrogate pair, as 0xD83D & 0xF800 is 0xD800.
    if (std::exchange(isUsedByRibbon, false) || !isText || !App().window.uiReady || chrome::IsBackstageShown())
        return false;
    return features::OnCharacter(unit);
}

void OnKeyDown(int key) {
    if (key == VK_ESCAPE) ForgetTypedPage();  // whatever else the key ends
    const Shortcut pressed{key, IsDown(VK_CONTROL), IsDown(VK_SHIFT), IsDown(VK_MENU)};
    if (IsMenuKey(pressed)) return ShowMenuByKey();
    const bool hadRibbonKeys = chrome::HasRibbonKeys();
    isUsedByRibbon = chrome::OnKey(key);
    // This key has ended the ribbon's hold on the keys. WM_SETFOCUS passes no keyboard on while
    // that hold lasts, so it is made up for here.
    if (hadRibbonKeys && !chrome::HasRibbonKeys()) PassKeyboardOn(App().window.main);
    if (isUsedByRibbon) return;
    if (App().window.uiReady && features::OnKey({key, pressed.control && !pressed.alt, pressed.shift}))
        return ForgetTypedPage();
    if (const CommandDef* command = CommandForKey(pressed)) {
        // A command that cannot run now still keeps its key to itself.
        ForgetTypedPage();
        // The typed number is forgotten before the command runs, and the key goes no further
        // whether or not it ran. Saving that fails while the view is turned gets a word of
        // explanation.
        const bool hasRun = RunCommand(command->number);
        if (!hasRun && command->number == cmd::kSave && ViewRotation()) TellOfTurnedView();
        return;
    }
    OnOwnKey(pressed);
}

}  // namespace rireriredor
