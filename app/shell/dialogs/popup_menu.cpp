/*
 * Collects the rows of a menu through chained calls and makes a native menu of them when Show is
 * called. Build numbers the rows across all levels, and Show uses the number that comes back to
 * find the function to run. KeyOf, Face and ForDigits change the row that was added last, so one
 * must have been added before them.
 */
#include "app/shell/dialogs/popup_menu.h"

#include "app/chrome/commands.h"
#include "app/chrome/painter.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/host.h"
#include "app/shell/window/bands.h"
#include "platform/base/text.h"
#include "platform/ui/gdi.h"
#include "platform/ui/menu.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

void GiveFace(HMENU menu, UINT id, SIZE size, const PopupMenu::FacePainter& paint) {
    const HDC dc = CreateCompatibleDC(nullptr);
    const HBITMAP face = CreateCompatibleBitmap(dc, size.cx, size.cy);
    SelectObject(dc, face);
    const Painter painter(dc, WindowDpi());
    painter.Fill({0, 0, size.cx, size.cy}, RGB(255, 255, 255));
    paint(painter);
    // The bitmap has to leave the device context before it is handed on and deleted, as GDI does
    // not delete a bitmap that is still selected.
    DeleteDC(dc);
    SetMenuItemFace(menu, id, face);
    DeleteObject(face);
}

}  // namespace

PopupMenu& PopupMenu::Add(std::u16string text, std::function<void()> run, bool enabled, bool checked) {
    rows_.push_back({std::move(text), std::move(run), enabled, checked, {}});
    return *this;
}

PopupMenu& PopupMenu::Command(int32_t command) {
    ui::Host* host = AppHost();
    // Label, greying and tick are read now, while the command runs later through the captured
    // pointer, so the host must outlive the menu.
    return Add(
               CommandLabel(command), [=] { host->Execute(command, 0); }, host->IsEnabled(command),
               host->IsChecked(command))
        .KeyOf(command);
}

PopupMenu& PopupMenu::KeyOf(int32_t command) {
    const CommandDef* row = CommandByNumber(command);
    if (row && *row->shortcut) rows_.back().text += u"\t" + base::DecodeUtf8(row->shortcut);
    return *this;
}

PopupMenu& PopupMenu::Sub(std::u16string text, PopupMenu menu) {
    // A submenu without rows ends up as a greyed ordinary row, since Build takes only rows with
    // children for submenus. The test for emptiness stands before the move, and braces keep that
    // order.
    rows_.push_back({std::move(text), nullptr, !menu.rows_.empty(), false, std::move(menu.rows_)});
    return *this;
}

PopupMenu& PopupMenu::Line() {
    rows_.emplace_back();
    return *this;
}

PopupMenu& PopupMenu::Face(SIZE size, FacePainter paint) {
    rows_.back().faceSize = size;
    rows_.back().paintFace = std::move(paint);
    return *this;
}

PopupMenu& PopupMenu::ForDigits() {
    rows_.back().isForDigits = true;
    return *this;
}

HMENU PopupMenu::Build(const std::vector<Row>& rows, std::vector<const Row*>& numbered) {
    const HMENU menu = CreatePopupMenu();
    for (const Row& row : rows) {
        const std::u16string text = ControlText(row.text);
        if (!row.rows.empty()) {
            AppendMenuW(menu, MF_POPUP, SubMenuId(Build(row.rows, numbered)), text.c_str());
            continue;
        }
        // The number is the size after the push, so it begins at 1 and leaves 0 to mean that
        // nothing was chosen. A, a submenu of B and C, then D gives A 1, B 2, C 3 and D 4; lines
        // take numbers too. The pointers lead into the rows of the PopupMenu, which must not
        // change until the choice has run.
        numbered.push_back(&row);
        const UINT flags =
            (text.empty() ? MF_SEPARATOR : 0) | (row.enabled ? 0 : MF_GRAYED) | (row.checked ? MF_CHECKED : 0);
        AppendMenuW(menu, flags, numbered.size(), text.c_str());
        if (row.isForDigits) SetMenuItemForDigits(menu, static_cast<UINT>(numbered.size()));
        if (row.paintFace) GiveFace(menu, static_cast<UINT>(numbered.size()), row.faceSize, row.paintFace);
    }
    return menu;
}

bool PopupMenu::Show(HWND window, POINT at) const {
    if (window) ClientToScreen(window, &at);
    std::vector<const Row*> numbered;
    const HMENU menu = Build(rows_, numbered);
    const uint64_t document = DocumentSerial();
    const int chosen = TrackPopupMenuEx(menu, TPM_RETURNCMD, at.x, at.y, window ? window : DialogOwner(), nullptr);
    DestroyMenu(menu);
    if (chosen <= 0 || document != DocumentSerial()) return false;  // the rows were about what was shown then
    if (const Row& row = *numbered[static_cast<size_t>(chosen) - 1]; row.run) row.run();
    return true;
}

}  // namespace rireriredor
