#pragma once

#include <QApplication>
#include <QDialog>

#include "platform/ui/windows/window_object.h"

namespace desktop {

// One of the desktop's dialogs, in a loop of the program's own: Qt's exec() takes what is typed for the windows below,
// which waits instead (held_input.h).
int RunDesktopDialog(QDialog& dialog);

// While something modal is open its owner takes no input.
class ModalScope {
  public:
    explicit ModalScope(HWND owner) : owner_(Find(owner) ? Find(owner)->Root()->handle : nullptr) {
        ReleaseCapture();
        if (QGuiApplication::overrideCursor()) SetCursor(LoadCursorW(nullptr, IDC_ARROW));  // the hourglass ends
        wasEnabled_ = owner_ && IsWindowEnabled(owner_);
        if (wasEnabled_) EnableWindow(owner_, FALSE);
    }
    ~ModalScope() {
        End();
        // Window managers activate the owner by themselves; without one nobody would.
        const bool inFront = QGuiApplication::applicationState() == Qt::ApplicationActive;
        if (inFront && !QApplication::activeWindow() && Parent()) Parent()->activateWindow();
    }
    ModalScope(const ModalScope&) = delete;
    ModalScope& operator=(const ModalScope&) = delete;

    // Has to be called before the dialog goes, so that the desktop can activate the owner again.
    void End() {
        if (std::exchange(wasEnabled_, false)) EnableWindow(owner_, TRUE);
    }
    QWidget* Parent() const {
        Window* window = Find(owner_);
        return window ? window->widget.data() : nullptr;
    }

  private:
    HWND owner_;
    bool wasEnabled_;
};

}  // namespace desktop
