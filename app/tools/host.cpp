/*
 * Carries out what the tools ask of the main window, such as repainting, mouse capture, focus,
 * messages and menus, and owns the format panel. The panel is made when it is first to be shown or
 * hidden anew; until then the functions that refresh, place or repaint it do nothing.
 * ShowFormatPanel records the wish in the controller, and PlaceFormatPanel turns it into a place
 * on the screen.
 */
#include "app/tools/host.h"

#include <memory>
#include <utility>

#include "app/shell/dialogs/pickers.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/package.h"
#include "app/tools/attachments/open_attachment.h"
#include "app/tools/controller/controller.h"
#include "app/tools/editing/shape_edits.h"
#include "app/tools/format/format_commands.h"
#include "app/tools/format/panel/format_panel.h"
#include "app/tools/gestures/text_shapes.h"
#include "app/tools/stamps/stamp_gallery.h"
#include "app/tools/stamps/stamp_tool.h"
#include "platform/ui/mouse.h"

namespace rireriredor::tools::host {
namespace {

// Reserving the band and asking for its rectangle must use the same name.
constexpr char kPanelBand[] = "format";

std::unique_ptr<FormatPanel> formatPanel;

void CreateFormatPanel() {
    formatPanel = std::make_unique<FormatPanel>();
    formatPanel->onChange = OnFormatCommand;
    formatPanel->onPress = CommitAndSelectText;  // a change is meant for the text that is being typed
}

// The mark of the user's closing has to go first, or ShowFormatPanel would turn the wish into
// hiding. The refresh comes last, when the panel exists.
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
    Warn(text, caption);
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
    // The high bit tells that the key is down and makes the value negative; the toggle bit does
    // not.
    return GetKeyState(VK_SHIFT) < 0;
}

uint32_t DoubleClickTime() {
    return GetDoubleClickTime();
}

void ShowFormatPanel(bool show) {
    ToolController& tools = Controller();
    show = show && !tools.panelClosedByUser;
    // Stores the new state and compares the old one, so a repeated call costs no layout.
    if (std::exchange(tools.panelShown, show) == show) return;
    if (!formatPanel) CreateFormatPanel();
    PlaceFormatPanel();
}

void RefreshFormatPanel() {
    if (!formatPanel) return;
    FormatPanelState state;
    FillFormatPanelState(state);
    formatPanel->SetState(state);
}

void PlaceFormatPanel() {
    if (!formatPanel) return;
    const bool shown = Controller().panelShown;
    // A width of 0 gives the room back. This must come before BandRect, which is to tell the band
    // just reserved.
    ReserveBand(kPanelBand, Side::Right, shown ? Scaled(FormatPanel::kWidth) : 0);
    formatPanel->SetDpi(WindowDpi());
    const RECT band = BandRect(kPanelBand);
    if (!shown || IsRectEmpty(&band)) return formatPanel->Hide();
    formatPanel->Place(band, ChildWindow::Order::Bottom);  // the File view covers it
}

void RepaintFormatPanel() {
    if (formatPanel) formatPanel->Repaint();
}

void DestroyFormatPanel() {
    formatPanel.reset();
}

// The panel stays owned here, so the pointer must not be used after DestroyFormatPanel.
const FormatPanel* FormatPanelWindow() {
    return formatPanel.get();
}

bool DismissStampGallery() {
    const bool wasOpen = Gallery().IsOpen();
    CloseStampGallery();
    return wasOpen;
}

void CloseStampGallery() {
    Gallery().Close();
}

std::optional<std::u16string> ChooseAttachmentFile() {
    return ChooseOpenFile({.title = u"Attach a file", .types = {{u"All files (*.*)", u"*.*"}}});
}

bool OpenAttachmentAt(int x, int y) {
    // True tells that an attachment was there, not that it could be opened.
    const int32_t attachment = AttachmentAt(x, y);
    if (attachment > 0) OpenAttachment(attachment);
    return attachment > 0;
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
