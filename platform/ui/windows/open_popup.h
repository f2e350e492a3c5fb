#pragma once

// What the mouse does beside an open list, menu or palette: it closes that, and counts where it lands. Private to the
// window layer.

#include <QPoint>
#include <QPointer>
#include <QWidget>
#include <memory>

class QEvent;
class QMouseEvent;
class QWheelEvent;

namespace desktop {

// Stands round the delivery of an event. A press that closes an open list or menu meanwhile lands on what is below; on
// the box whose list it was, it only closes that.
class PressBesidePopup {
  public:
    explicit PressBesidePopup(const QEvent& event);
    ~PressBesidePopup();
    PressBesidePopup(const PressBesidePopup&) = delete;
    PressBesidePopup& operator=(const PressBesidePopup&) = delete;

  private:
    std::unique_ptr<QMouseEvent> press_;
    bool isOnBox_ = false;
};
// The press has just closed the palette at `place`.
void LandBesidePopup(const QMouseEvent& press, QPoint place = {});
// Where an event lands that follows a press beside a pop-up and was still sent to that.
QObject* LandingBesidePopup(QObject* frame);
void ForgetLanding();                              // the next click has begun
void ClosePopupsBeside(QObject* frame);            // for a press that has waited, and lands there
bool ScrollBesidePopup(const QWheelEvent& wheel);  // false: there is none, or the pointer is on it

void ClosePopup(QWidget* popup);

// Stands round the loop of a menu that opens at `place`.
class MenuLoop {
  public:
    explicit MenuLoop(QPoint place);
    ~MenuLoop();
    MenuLoop(const MenuLoop&) = delete;
    MenuLoop& operator=(const MenuLoop&) = delete;

    // A click without duration has ended by now, and its end was sent to the menu, which is gone.
    static void ReadEndOfClick();
    static bool IsEnding();  // the menu has closed, and nobody has heard yet what was chosen

  private:
    const QPoint place_;
};

}  // namespace desktop
