/*
 * Writes a picture of an open dialog to the file that an environment variable names, then asks the
 * dialog to cancel. ProbeDialog stores the path and starts a timer, and TakeProbe does the rest
 * when it fires.
 */
#include "app/shell/dialogs/dialog_probe.h"

#include <cstdlib>
#include <string>
#include <vector>

#include "app/shell/dialogs/dialog.h"
#include "engine/api/picture_files.h"
#include "platform/ui/testing.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

// Kept here because a timer procedure is handed no data of its caller; a second probe replaces it.
std::string pictureFile;

void TakeProbe(HWND dialog, UINT, UINT_PTR timer, DWORD) {
    constexpr WPARAM kCancel = 2;
    // Timers repeat, and this one must fire once.
    KillTimer(dialog, timer);
    const desktop::testing::Pixels shot = desktop::testing::Screenshot(dialog);
    std::vector<uint8_t> rgb;
    for (const COLORREF colour : shot.colours)
        rgb.insert(rgb.end(), {GetRValue(colour), GetGValue(colour), GetBValue(colour)});
    tavro::pdfWritePictureFile(pictureFile, tavro::PictureFormat::Bmp, rgb.data(), shot.width, shot.height);
    PostMessageW(dialog, WM_COMMAND, kCancel, 0);
}

}  // namespace

void ProbeDialog(const Dialog& dialog, const char* variable) {
    constexpr UINT kDelay = 700;
    const char* path = std::getenv(variable);
    if (!path) return;
    pictureFile = path;
    SetTimer(dialog.Window(), 1, kDelay, TakeProbe);
}

}  // namespace rireriredor
