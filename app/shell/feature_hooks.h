#pragma once

#include <concepts>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "app/chrome/cursors.h"
#include "app/shell/documents/editing/edit_scope.h"
#include "app/shell/documents/tabs/active.h"
#include "app/shell/window/input.h"

// The reader's features live in packages above the shell. It reaches them through one table of hooks each; a hook that
// a package does not have is null and counts as "not handled". Everything runs on the user-interface thread.
namespace rireriredor {

class Painter;

// What a command does: a function without arguments, or one that takes the argument of the menu row that was chosen.
class CommandAction {
  public:
    template <std::invocable<int32_t> Function>
    CommandAction(Function run) : run_(run) {}
    template <std::invocable<> Function>
    CommandAction(Function run) : run_([run](int32_t) { run(); }) {}

    void operator()(int32_t argument) const { run_(argument); }

  private:
    std::function<void(int32_t)> run_;
};

inline bool Always() {
    return true;
}

//     {cmd::kViewRulers, ToggleRulers, Always, AreRulersShown},
struct PackageCommand {
    int32_t command;
    CommandAction run;
    std::function<bool()> enabled = HasDocument;
    std::function<bool()> checked = nullptr;
    std::function<bool(int32_t argument)> checkedFor = nullptr;  // for the rows of its menu; else as `checked`
};

struct FeatureHooks {
    const char* name;
    std::vector<PackageCommand> commands = {};  // one that is in no package's table is greyed

    void (*init)() = nullptr;
    void (*createPanels)() = nullptr;  // once, when the window is to be seen: what start-up need not wait for
    // Another document is shown, or none; also after every edit, behind onEdited. A DocumentWatch tells the two apart.
    void (*onDocChanged)() = nullptr;
    void (*onEdited)(const EditedPages& edited) = nullptr;  // the outermost EditScope has closed, not cancelled
    void (*onLayout)() = nullptr;                           // also when the dpi has changed
    void (*onThemeChanged)() = nullptr;
    void (*onTimer)() = nullptr;  // four times a second; a Timer has other rates
    void (*paintOverlay)(const Painter& painter) = nullptr;
    void (*onDestroy)() = nullptr;  // the last call that a package gets

    // True when the package took it. Points are in client coordinates of the main window.
    bool (*onKey)(const KeyPress& key) = nullptr;
    bool (*onCharacter)(char16_t unit) = nullptr;           // that a key has typed; its onKey comes first
    bool (*onMouse)(const MouseInput& mouse) = nullptr;     // the wheel, and double clicks, only over the pages
    std::optional<Cursor> (*cursorAt)(POINT at) = nullptr;  // over the pages; nothing leaves it to the others
    bool (*showSelectionMenu)() = nullptr;  // for the key that opens menus; false when nothing is selected
    // The main window holds the mouse no longer: a drag that is still going on is given up. LetMouseGo ends here too,
    // so a drag is marked as over before that call.
    void (*onCaptureLost)() = nullptr;

    // Text that is being typed and is not in the document yet, and putting it there: see CommitTyping.
    bool (*isTyping)() = nullptr;
    bool (*commitTyping)() = nullptr;  // false when the text is refused
    // Commits typing while its tab goes from sight: what is refused waits as it was left, with HoldWith. Without it the
    // text is never refused.
    void (*setTypingAside)() = nullptr;

    // A tool of the package is chosen, and how to put it away.
    bool (*isToolActive)() = nullptr;
    void (*deselectAll)() = nullptr;
    void (*dropSelection)() = nullptr;  // of something on a page; the tool stays
};

// Runs a command as a click on the ribbon does: false, and nothing happens, when it is greyed.
bool RunCommand(int32_t command, int32_t argument = 0);

// Puts what is being typed into the document: before saving, copying, printing, undoing or exporting.
// False when a form's script has refused the text. The user has been told and the editor stays open, to be corrected or
// left with Esc, so the caller stops.
[[nodiscard]] bool CommitTyping();
void SetTypingAside();  // before another tab is shown, which no half typed date prevents
bool IsTyping();

namespace features {

// The packages in the order in which they are asked and painted.
void SetPackages(std::vector<FeatureHooks> packages);

const PackageCommand* FindCommand(int32_t command);  // the shell's own too; null for nobody's
void InitAll();
void CreatePanels();
void OnDocChanged();
void OnEdited(const EditedPages& edited);
void OnLayout();
void OnThemeChanged();
void OnTimer();
void PaintOverlay(const Painter& painter);
void OnDestroy();
bool OnKey(const KeyPress& key);
bool OnCharacter(char16_t unit);
bool OnMouse(const MouseInput& mouse);
std::optional<Cursor> CursorAt(POINT at);
bool ShowSelectionMenu();
void OnCaptureLost();
bool IsToolActive();
void DeselectAll();
void DropSelection();

}  // namespace features
}  // namespace rireriredor
