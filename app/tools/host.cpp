#include "app/tools/host.h"

#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/package.h"
#include "app/tools/controller/controller.h"
#include "app/tools/editing/shape_edits.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/mouse.h"

namespace rireriredor::tools::host {
namespace {

void ShowProperties() {
    Controller().panelClosedByUser = false;
    ShowFormatPanel(true);
    RefreshFormatPanel();
}

}  // namespace

void InvalidatePage() {
    InvalidateDocumentArea();
}

void InvalidateAll() {
    InvalidateWindow();
}

void WarningBox(const std::u16string& caption, const std::u16string& text) {
    MessageBoxW(MainWindow(), text.c_str(), caption.c_str(), MB_OK | MB_ICONWARNING);
}

void SetMouseCapture(bool capture) {
    if (capture) {
        SetCapture(MainWindow());
    } else if (HasMouseCapture()) {
        ReleaseCapture();
    }
}

bool HasMouseCapture() {
    return GetCapture() == MainWindow();
}

void TakeFocus() {
    if (GetFocus() != MainWindow()) SetFocus(MainWindow());
}

bool IsShiftDown() {
    return GetKeyState(VK_SHIFT) < 0;
}

uint32_t DoubleClickTime() {
    return GetDoubleClickTime();
}

void ShowFormatPanel(bool show) {
    Controller().panelShown = show && !Controller().panelClosedByUser;
}

void RefreshFormatPanel() {}

bool DismissStampGallery() {
    return false;
}

void CloseStampGallery() {}

std::optional<std::u16string> ChooseAttachmentFile() {
    return ChooseOpenFile({.title = u"Attach a file", .types = {{u"All files (*.*)", u"*.*"}}});
}

bool OpenAttachmentAt(int, int) {
    return false;
}

void ObjectContextMenu(int x, int y) {
    const ToolController& tools = Controller();
    if (!tools.selected) return;
    PopupMenu menu;
    menu.Add(tools.multiSelection.size() >= 2 ? u"Delete selected objects" : u"Delete", DeleteSelection);
    if (ShapeUsesFormatPanel(*tools.selected)) menu.Add(u"Properties...", ShowProperties);
    menu.Show(MainWindow(), {x, y});
}

}  // namespace rireriredor::tools::host
