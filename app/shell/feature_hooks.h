#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

// The reader's features live in packages above the shell. It reaches them through one table of hooks each; a hook that
// a package does not have is null and counts as "not handled". Everything runs on the user-interface thread.
namespace rireriredor {

struct PageSpaceRect {
    int32_t page = 0;
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;  // in the page's user space
};

struct FeatureHooks {
    const char* name;

    // Answer only for the package's own command numbers.
    bool (*isEnabled)(int32_t command, bool& enabled) = nullptr;
    bool (*isChecked)(int32_t command, bool& checked) = nullptr;
    bool (*isCheckedFor)(int32_t command, int32_t value, bool& checked) = nullptr;
    bool (*execute)(int32_t command, int32_t argument) = nullptr;

    void (*init)(HWND main) = nullptr;
    // After every change of the active document, each edit included: whoever keeps something about the document
    // compares it first. Harmless after onDestroy.
    void (*onDocChanged)() = nullptr;
    void (*onLayout)() = nullptr;
    void (*onTimer)() = nullptr;  // four times a second
    void (*paintOverlay)(HDC dc) = nullptr;
    void (*onDestroy)() = nullptr;

    // True when the package took it.
    bool (*onCommand)(int id, int notification, HWND control) = nullptr;
    bool (*onKey)(int key, bool control, bool shift) = nullptr;
    bool (*onMouse)(UINT message, int x, int y, WPARAM wParam) = nullptr;
    bool (*onSetCursor)(int x, int y) = nullptr;

    // A tool of the package is chosen, and how to put it away.
    bool (*isToolActive)() = nullptr;
    void (*deselectAll)() = nullptr;
    // Marks selected text: 0 highlight, 1 underline, 2 strikethrough, 3 squiggly underline.
    bool (*markupTextSelection)(int32_t kind, std::span<const PageSpaceRect> lines) = nullptr;
    // Whether the active document has text, and recognising the text of its pictures: true when it has text then.
    bool (*hasSearchableText)() = nullptr;
    bool (*makeSearchable)() = nullptr;
};

namespace features {

// In the order in which they are asked and painted. The table stays the caller's.
void SetPackages(std::span<const FeatureHooks> packages);

bool IsEnabled(int32_t command, bool& enabled);
bool IsChecked(int32_t command, bool& checked);
bool IsCheckedFor(int32_t command, int32_t value, bool& checked);
bool Execute(int32_t command, int32_t argument);
void InitAll(HWND main);
void OnDocChanged();
void OnLayout();
void OnTimer();
void PaintOverlay(HDC dc);
void OnDestroy();
bool OnCommand(int id, int notification, HWND control);
bool OnKey(int key, bool control, bool shift);
bool OnMouse(UINT message, int x, int y, WPARAM wParam);
bool OnSetCursor(int x, int y);
bool IsToolActive();
void DeselectAll();
bool CanMarkText();
bool MarkupTextSelection(int32_t kind, std::span<const PageSpaceRect> lines);
bool CanMakeSearchable();  // and there is no text yet
bool MakeSearchable();

}  // namespace features
}  // namespace rireriredor
