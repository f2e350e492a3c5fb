#include "app/shell/window/context_menus.h"

#include "app/chrome/command_names.h"
#include "app/shell/host.h"
#include "app/shell/reading/selection.h"
#include "app/shell/services/tools.h"
#include "app/shell/state.h"
#include "app/shell/window/window_chrome.h"
#include "platform/ui/menu.h"

namespace rireriredor {
namespace {

class Menu {
  public:
    Menu() : menu_(CreatePopupMenu()) {}
    ~Menu() { DestroyMenu(menu_); }
    Menu(const Menu&) = delete;
    Menu& operator=(const Menu&) = delete;
    void Add(int id, const char16_t* text, bool enabled = true, bool checked = false) {
        AppendMenuW(menu_, (enabled ? 0 : MF_GRAYED) | (checked ? MF_CHECKED : 0), static_cast<UINT_PTR>(id), text);
    }
    void AddCommand(int32_t command, const char16_t* text) {
        Add(command, text, AppHost()->IsEnabled(command), AppHost()->IsChecked(command));
    }
    void AddLine() { AppendMenuW(menu_, MF_SEPARATOR, 0, nullptr); }
    int Show(int x, int y) const {  // 0: nothing was chosen
        POINT at{x, y};
        ClientToScreen(App().window.main, &at);
        return TrackPopupMenuEx(menu_, TPM_RETURNCMD | TPM_NONOTIFY, at.x, at.y, App().window.main, nullptr);
    }

  private:
    HMENU menu_;
};

}  // namespace

void ShowTextMenu(int x, int y) {
    enum Item { kCopy = 10, kHighlight, kUnderline, kStrikethrough, kSquiggly, kDeselect };
    const bool canMark = tools::MarkupTextSelection.IsOffered();
    Menu menu;
    menu.Add(kCopy, u"Copy\tCtrl+C");
    menu.AddLine();
    menu.Add(kHighlight, u"Highlight", canMark);
    menu.Add(kUnderline, u"Underline", canMark);
    menu.Add(kStrikethrough, u"Strikethrough", canMark);
    menu.Add(kSquiggly, u"Squiggly Underline", canMark);
    menu.AddLine();
    menu.Add(kDeselect, u"Deselect");
    const int chosen = menu.Show(x, y);
    if (!chosen) return;
    if (chosen == kCopy) return CopySelection();
    if (chosen != kDeselect)
        tools::MarkupTextSelection(static_cast<tools::Markup>(chosen - kHighlight), SelectionTextRects());
    ClearSelection();
}

void ShowViewMenu(int x, int y) {
    Menu menu;
    menu.AddCommand(cmd::kViewRulers, u"Rulers\tCtrl+R");
    menu.AddCommand(cmd::kViewGuides, u"Guides");
    menu.AddLine();
    menu.AddCommand(cmd::kNavigationPanels,
                    chrome::IsSidebarShown() ? u"Hide Navigation Panels\tF4" : u"Show Navigation Panels\tF4");
    if (const int command = menu.Show(x, y)) AppHost()->Execute(command, 0);
}

}  // namespace rireriredor
