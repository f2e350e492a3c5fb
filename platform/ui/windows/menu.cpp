/*
 * Builds the Windows menu calls on Qt's QMenu. AppendMenuW fills a handle with rows and nested
 * menus, and the SetMenu calls then find a row by its id to decorate it, so they must come after
 * the row was appended. TrackPopupMenuEx shows the menu, waits in Qt's own loop and turns the
 * chosen row back into its id. The id travels in the row's QAction data. The handle owns the whole
 * tree, and DestroyMenu deletes it.
 */
#include "platform/ui/menu.h"

#include <QApplication>
#include <QMenu>
#include <QStyleOptionMenuItem>
#include <QWindow>
#include <map>
#include <memory>

#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/open_popup.h"
#include "platform/ui/windows/window_object.h"

namespace {

// A row with a face keeps its text, by which screen readers know it, and does not show it.
class MenuWithFaces final : public QMenu {
  public:
    // Turns a dark drawing on white into a mask in the menu's text colour: after inverting, black
    // (0) becomes alpha 255 and white (255) becomes alpha 0.
    void SetFace(const QAction* row, const QImage& drawing) {
        QImage coverage = drawing.convertToFormat(QImage::Format_Grayscale8);
        coverage.invertPixels();
        QImage& face = faces_[row] = QImage(drawing.size(), QImage::Format_ARGB32_Premultiplied);
        face.fill(palette().color(QPalette::Text));
        face.setAlphaChannel(coverage);
        setMinimumWidth(std::max(minimumWidth(), face.width() + 3 * fontMetrics().height()));  // and its tick
    }

    void SetRowForDigits(QAction* row) {
        rowForDigits_ = row;
        setProperty(desktop::kTakesDigits, true);
    }

  protected:
    void initStyleOption(QStyleOptionMenuItem* option, const QAction* row) const override {
        QMenu::initStyleOption(option, row);
        // Only the copy of the text used for the style is cleared; the QAction keeps its own.
        if (faces_.contains(row)) option->text.clear();
    }
    // Qt does not scroll a long menu when a key goes round from its first row to its last.
    void keyPressEvent(QKeyEvent* event) override {
        if (rowForDigits_ && parentWidget() && !event->text().isEmpty() && event->text().front().isDigit()) {
            // The digit is handed on before Return chooses the row, as that choice ends the menu.
            // Without a parent there is no window to give it to, and QMenu treats the digit as
            // usual.
            desktop::Input().PutFirst(parentWidget()->windowHandle(), *event);
            setActiveAction(rowForDigits_);
            QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
            return QMenu::keyPressEvent(&enter);
        }
        QMenu::keyPressEvent(event);
        QAction* const row = activeAction();
        // The key may have closed the menu, hence isVisible. Activating the row once more makes Qt
        // scroll it into view.
        if (isVisible() && row && !row->menu() && !rect().contains(actionGeometry(row))) setActiveAction(row);
    }
    void paintEvent(QPaintEvent* event) override {
        QMenu::paintEvent(event);
        QPainter painter(this);
        // Drawn after QMenu has painted, or the row's background would cover it. In a row 30 high,
        // a face 20 high starts 5 below the top.
        for (const auto& [row, face] : faces_) {
            const QRect place = actionGeometry(const_cast<QAction*>(row));
            painter.drawImage(place.right() - face.width() - fontMetrics().height() / 2,
                              place.top() + (place.height() - face.height()) / 2, face);
        }
    }

  private:
    std::map<const QAction*, QImage> faces_;
    QAction* rowForDigits_ = nullptr;
};

// Looks at this menu's own rows, not at nested ones. Separators and rows with a submenu carry no
// data and so count as id 0.
QAction* RowOf(const QMenu& menu, UINT id) {
    const QList<QAction*> rows = menu.actions();
    const auto row = std::ranges::find_if(rows, [id](const QAction* each) { return each->data().toULongLong() == id; });
    return row == rows.end() ? nullptr : *row;
}

}  // namespace

// The inner handles are declared last and so destroyed first, while the menu that shows their rows
// still exists.
struct MenuHandle {
    MenuWithFaces menu;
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
        // With MF_POPUP the id is itself a menu handle. This menu owns it from here on, so the
        // caller must not destroy it separately.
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
    QAction* row = RowOf(menu->menu, id);
    if (!row || !picture) return FALSE;
    row->setIcon(QIcon(PictureOf(picture)));
    row->setIconVisibleInMenu(true);
    return TRUE;
}

BOOL SetMenuPicture(HMENU menu, HBITMAP picture) {
    if (!menu || !picture) return FALSE;
    menu->menu.setIcon(QIcon(PictureOf(picture)));
    menu->menu.menuAction()->setIconVisibleInMenu(true);
    return TRUE;
}

BOOL SetMenuItemFace(HMENU menu, UINT id, HBITMAP face) {
    const QAction* row = RowOf(menu->menu, id);
    if (!row || !face) return FALSE;
    menu->menu.SetFace(row, face->pixels->Image());
    return TRUE;
}

BOOL SetMenuItemForDigits(HMENU menu, UINT id) {
    QAction* row = RowOf(menu->menu, id);
    if (row) menu->menu.SetRowForDigits(row);
    return row != nullptr;
}

// True for any popup of Qt's, such as an open drop-down list.
bool IsMenuOpen() {
    return QApplication::activePopupWidget() != nullptr;
}

BOOL DestroyMenu(HMENU menu) {
    delete menu;
    return menu != nullptr;
}

int TrackPopupMenuEx(HMENU menu, UINT flags, int x, int y, HWND handle, void*) {
    if (!menu || !MayOpenPopup(x, y)) return 0;
    ReleaseCapture();
    const MenuLoop loop({x, y});
    Window* window = Find(handle);
    // As a child of its window the menu belongs to it for the desktop too.
    if (window) menu->menu.setParent(window->Root()->widget, menu->menu.windowFlags());
    // With x at 500 and a menu 180 wide, the menu opens at 320.
    if (flags & TPM_RIGHTALIGN) x -= menu->menu.sizeHint().width();
    const QAction* chosen = menu->menu.exec(QPoint(x, y));
    MenuLoop::ReadEndOfClick();
    // The menu is a member of its handle, so it must not stay a child that Qt would delete with
    // the window. Passing the flags again keeps it a popup, as setParent without them resets them.
    menu->menu.setParent(nullptr, menu->menu.windowFlags());
    // The row may come from a nested menu, so ids have to be distinct across the whole tree. An id
    // of 0 can't be told from a menu closed without a choice.
    const int id = chosen ? static_cast<int>(chosen->data().toULongLong()) : 0;
    if (flags & TPM_RETURNCMD) return id;
    if (id) SendMessageW(handle, WM_COMMAND, static_cast<WPARAM>(id), 0);
    return TRUE;
}
