#include "platform/ui/menu.h"

#include <QMenu>
#include <memory>

#include "platform/ui/windows/window_object.h"

struct MenuHandle {
    QMenu menu;
    std::vector<std::unique_ptr<MenuHandle>> inner;
};

using namespace desktop;

HMENU CreatePopupMenu() {
    return new MenuHandle;
}

BOOL AppendMenuW(HMENU menu, UINT flags, UINT_PTR id, LPCWSTR text) {
    if (!menu) return FALSE;
    if (flags & MF_SEPARATOR) {
        menu->menu.addSeparator();
        return TRUE;
    }
    QAction* action;
    if (flags & MF_POPUP) {
        menu->inner.emplace_back(reinterpret_cast<HMENU>(id));
        action = menu->menu.addMenu(&menu->inner.back()->menu);
        action->setText(ToQString(text));
    } else {
        action = menu->menu.addAction(ToQString(text));
        action->setData(static_cast<qulonglong>(id));
    }
    action->setEnabled(!(flags & MF_GRAYED));
    if (flags & MF_CHECKED) {
        action->setCheckable(true);
        action->setChecked(true);
    }
    return TRUE;
}

BOOL SetMenuItemPicture(HMENU menu, UINT id, HBITMAP picture) {
    for (QAction* action : menu->menu.actions()) {
        if (action->data().toULongLong() != id || !picture) continue;
        action->setIcon(QIcon(PictureOf(picture)));
        action->setIconVisibleInMenu(true);
        return TRUE;
    }
    return FALSE;
}

BOOL DestroyMenu(HMENU menu) {
    delete menu;
    return menu != nullptr;
}

int TrackPopupMenuEx(HMENU menu, UINT flags, int x, int y, HWND handle, void*) {
    if (!menu) return 0;
    ReleaseCapture();
    Window* window = Find(handle);
    // As a child of its window the menu belongs to it for the desktop too.
    if (window) menu->menu.setParent(window->Root()->widget, menu->menu.windowFlags());
    if (flags & TPM_RIGHTALIGN) x -= menu->menu.sizeHint().width();
    const QAction* chosen = menu->menu.exec(QPoint(x, y));
    menu->menu.setParent(nullptr, menu->menu.windowFlags());
    const int id = chosen ? static_cast<int>(chosen->data().toULongLong()) : 0;
    if (flags & TPM_RETURNCMD) return id;
    if (id) SendMessageW(handle, WM_COMMAND, static_cast<WPARAM>(id), 0);
    return TRUE;
}
