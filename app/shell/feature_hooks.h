#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "app/view/page_text.h"
#include "platform/ui/gdi.h"
#include "platform/ui/window.h"

// The reader's features live in packages above the shell. It reaches them through one table of hooks each; a hook that
// a package does not have is null and counts as "not handled". Everything runs on the user-interface thread.
namespace rireriredor {

struct FeatureHooks {
    const char* name;

    // Answer only for the package's own command numbers.
    bool (*isEnabled)(int32_t command, bool& enabled) = nullptr;
    bool (*isChecked)(int32_t command, bool& checked) = nullptr;
    bool (*isCheckedFor)(int32_t command, int32_t value, bool& checked) = nullptr;
    bool (*execute)(int32_t command, int32_t argument) = nullptr;

    void (*init)(HWND main) = nullptr;
    void (*createPanels)() = nullptr;  // once, when the window is to be seen: what start-up need not wait for
    // Also after every edit of the same document. A DocumentWatch tells the two apart.
    void (*onDocChanged)() = nullptr;
    void (*onLayout)() = nullptr;
    void (*onTimer)() = nullptr;  // four times a second
    void (*paintOverlay)(HDC dc) = nullptr;
    void (*onDestroy)() = nullptr;  // the last call that a package gets

    // True when the package took it.
    bool (*onCommand)(int id, int notification, HWND control) = nullptr;
    bool (*onKey)(int key, bool control, bool shift) = nullptr;
    bool (*onMouse)(UINT message, int x, int y, WPARAM wParam) = nullptr;
    bool (*onSetCursor)(int x, int y) = nullptr;

    // A tool of the package is chosen, and how to put it away.
    bool (*isToolActive)() = nullptr;
    void (*deselectAll)() = nullptr;
    void (*closeSplit)() = nullptr;  // before the shell changes the layout of the pages
    // Marks selected text: 0 highlight, 1 underline, 2 strikethrough, 3 squiggly underline.
    bool (*markupTextSelection)(int32_t kind, std::span<const SelectionRect> lines) = nullptr;
    // Whether the active document has text, and recognising the text of its pictures: true when it has text then.
    bool (*hasSearchableText)() = nullptr;
    bool (*makeSearchable)() = nullptr;
};

// For what a package keeps about the document that is shown: history, guides, a mode that is on.
class DocumentWatch {
  public:
    // Whether it is another document than at the last call, or none any more. False after an edit.
    bool Changed();

  private:
    tavro::Handle document_ = nullptr;
    std::u16string path_;
};

namespace features {

// In the order in which they are asked and painted.
void SetPackages(std::vector<FeatureHooks> packages);

bool IsEnabled(int32_t command, bool& enabled);
bool IsChecked(int32_t command, bool& checked);
bool IsCheckedFor(int32_t command, int32_t value, bool& checked);
bool Execute(int32_t command, int32_t argument);
void InitAll(HWND main);
void CreatePanels();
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
void CloseSplit();
bool CanMarkText();
bool MarkupTextSelection(int32_t kind, std::span<const SelectionRect> lines);
bool CanMakeSearchable();  // and there is no text yet
bool MakeSearchable();

}  // namespace features
}  // namespace rireriredor
