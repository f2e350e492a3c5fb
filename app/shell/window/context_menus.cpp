/*
 * Builds and shows the menu for selected text, with entries to copy it, mark it up in four ways or
 * drop the selection.
 */
#include "app/shell/window/context_menus.h"

#include "app/chrome/command_names.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/navigation/selection.h"
#include "app/shell/services/tools.h"
#include "app/shell/state.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor {

void ShowTextMenu(int x, int y) {
    PopupMenu menu;
    menu.Add(u"Copy", CopySelection).KeyOf(cmd::kCopy).Line();
    int markup = 0;  // in the order of tools::Markup
    for (const char16_t* text : {u"Highlight", u"Underline", u"Strikethrough", u"Squiggly Underline"}) {
        // Each entry keeps its own number, counted up from 0 for the first text.
        const auto mark = [kind = static_cast<tools::Markup>(markup++)] {
            // The rectangles are read when the entry is chosen, and before the selection they come
            // from is cleared.
            tools::MarkupTextSelection(kind, SelectionTextRects());
            ClearSelection();
        };
        menu.Add(text, mark, tools::MarkupTextSelection.IsOffered());
    }
    menu.Line().Add(u"Deselect", ClearSelection).Show(App().window.main, {x, y});
}

}  // namespace rireriredor
