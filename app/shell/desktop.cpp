/*
 * Asks the window system to open files and reads pictures, text and file lists from the clipboard.
 * Each reader opens the clipboard, copies what it needs and closes it again before it returns,
 * because the data belongs to the clipboard. The questions whether text or files are there go
 * through a cached answer instead, which is renewed when the clipboard's sequence number has
 * moved.
 */
#include "app/shell/desktop.h"

#include <optional>

#include "app/shell/window/bands.h"
#include "platform/ui/clipboard.h"
#include "platform/ui/shell.h"
#include "platform/ui/window.h"

namespace rireriredor {
namespace {

// The order of the members matters: `hasText` is initialized from `hasFiles`, which has to be
// known by then. Both are asked when the object is made from its number.
struct Formats {
    uint32_t change;
    bool hasFiles = IsClipboardFormatAvailable(CF_HDROP) != 0;
    bool hasText = !hasFiles && IsClipboardFormatAvailable(CF_UNICODETEXT) != 0;
};

// The cache is an unguarded static, and the reference points into it: a later call may overwrite
// what an earlier one returned.
const Formats& FormatsNow() {
    static std::optional<Formats> known;
    const uint32_t now = ClipboardChanges();
    if (!known || known->change != now) known = Formats{now};
    return *known;
}

}  // namespace

bool OpenWithDesktop(const std::u16string& target) {
    // ShellExecuteW reports success with a value above 32, and anything up to it is an error code.
    constexpr INT_PTR kLastFailure = 32;
    return ShellExecuteW(MainWindow(), u"open", target.c_str(), nullptr, nullptr, SW_SHOWNORMAL) > kLastFailure;
}

std::string ClipboardPicture() {
    if (!OpenClipboard(nullptr)) return {};
    const HGLOBAL memory = GetClipboardData(CF_PNG);
    // The size comes from the memory block, since a PNG may contain zero bytes and has no
    // terminator.
    const std::string png = memory ? std::string(static_cast<const char*>(GlobalLock(memory)), GlobalSize(memory)) : "";
    GlobalUnlock(memory);
    CloseClipboard();
    return png;
}

std::u16string ClipboardText() {
    if (!OpenClipboard(nullptr)) return {};
    const HGLOBAL memory = GetClipboardData(CF_UNICODETEXT);
    // The text ends at its terminating zero, so the block's size is not needed. The string is a
    // copy and outlives CloseClipboard.
    std::u16string text = memory ? static_cast<const char16_t*>(GlobalLock(memory)) : u"";
    GlobalUnlock(memory);
    CloseClipboard();
    std::erase(text, u'\r');
    return text;
}

uint32_t ClipboardChanges() {
    return GetClipboardSequenceNumber();
}

bool HasClipboardText() {
    return FormatsNow().hasText;
}

bool HasCopiedFiles() {
    return FormatsNow().hasFiles;
}

std::vector<std::u16string> CopiedFiles() {
    // This index asks DragQueryFileW for the number of files in place of a name.
    constexpr UINT kHowMany = 0xFFFFFFFF;
    if (!IsClipboardFormatAvailable(CF_HDROP) || !OpenClipboard(nullptr)) return {};
    const auto files = static_cast<HDROP>(GetClipboardData(CF_HDROP));
    std::vector<std::u16string> paths(DragQueryFileW(files, kHowMany, nullptr, 0));
    for (UINT i = 0; i < paths.size(); ++i) {
        // With no buffer the call gives the length without the terminator. The second call is told
        // one more, for the zero that lands on the string's own terminator.
        paths[i].resize(DragQueryFileW(files, i, nullptr, 0));
        DragQueryFileW(files, i, paths[i].data(), static_cast<UINT>(paths[i].size() + 1));
    }
    CloseClipboard();
    return paths;
}

}  // namespace rireriredor
