#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace rireriredor::tools {
class FormatPanel;
}

// What the controller and the gestures need of the window, and of the package's own windows. Points are in client
// coordinates of the main window.
namespace rireriredor::tools::host {

void InvalidatePage();  // the document area
void InvalidateAll();
void WarningBox(const std::u16string& caption, const std::u16string& text);
void SetMouseCapture(bool capture);  // another window's capture is not released
bool HasMouseCapture();
void TakeFocus();
bool IsShiftDown();
uint32_t DoubleClickTime();

void ShowFormatPanel(bool show);
void RefreshFormatPanel();
void PlaceFormatPanel();  // when the window was laid out
void RepaintFormatPanel();
void DestroyFormatPanel();
const FormatPanel* FormatPanelWindow();  // null until it was shown
bool DismissStampGallery();              // as by a click beside it; whether it was open
void CloseStampGallery();
std::optional<std::u16string> ChooseAttachmentFile();
bool OpenAttachmentAt(int x, int y);  // whether there is one
void ObjectContextMenu(int x, int y);

}  // namespace rireriredor::tools::host
