#pragma once

// Input that nobody can take yet: it waits, and then arrives where it was meant and in its order. Private to the window
// layer.

#include <QPoint>

class QEvent;
class QMouseEvent;
class QObject;
class QWidget;

namespace desktop {

// To be asked for each event of the user that arrives at a frame. True: it waits, or has been dealt with.
bool HoldInput(QObject* frame, QEvent* event);
void GoOnWithInput();  // what it waits for may be over

// The press that has just closed the pop-up at `place`: it counts where it lands, once the pop-up's loop has ended.
void PassPressOn(const QMouseEvent& press, QPoint place = {});

// A dialog that the user has asked for is about to be shown. What he types until it has the keyboard is meant for it,
// and for the window below once it is closed.
void LeadKeysTo(QWidget* dialog);

// Stands round the loop of a menu that opens at `place`.
class MenuLoop {
  public:
    explicit MenuLoop(QPoint place);
    ~MenuLoop();
    MenuLoop(const MenuLoop&) = delete;
    MenuLoop& operator=(const MenuLoop&) = delete;

  private:
    const QPoint place_;
};

}  // namespace desktop
