#pragma once

// What is typed and clicked while nobody can take it: while a dialog is on its way, while work goes on, while a
// question stands there. It waits in one queue and is handed on one by one, each when the one before has been dealt
// with.
//
// - A key goes to the window in which it was typed, or to the dialog that has come over that since, once this has the
//   keyboard.
// - Nobody answers a question that he has not seen: keys from before it wait until it is gone. A question is a dialog
//   without a text field.
// - A click lands where it was made. A list or menu that has opened since closes first, and so does a menu of numbers
//   that a double click has opened with its first press: the second means the box, to type one.
// - Only the window that shows how far some work is takes clicks and Esc at once.
//
// Private to the window layer.

#include <QPointF>
#include <QPointer>
#include <cstdint>
#include <deque>
#include <memory>
#include <vector>

#include "platform/ui/types.h"

class QEvent;
class QWidget;
class QWindow;

namespace desktop {

class Window;

class InputQueue {
  public:
    // To be asked for each event of the user that arrives at a frame. True: it waits, or has been dealt with.
    bool Takes(QObject* frame, QEvent* event);
    void Add(QObject* frame, const QEvent& event);       // as if it had arrived there
    void PutFirst(QObject* frame, const QEvent& event);  // before all that waits

    void WindowComes(QWidget* window);  // it is about to be shown
    void KeyboardIsIn(const QWindow* frame);
    void GoOn();       // what the next one waits for may be over
    void AwaitTurn();  // the next one waits for the messages that have been posted so far
    void Pause();      // until a turn is awaited
    bool IsTurnAwaited() const { return isTurnAwaited_; }  // the last event is still being dealt with
    bool IsEmpty() const { return held_.empty(); }

    void BeginWork(HWND window);  // which shows how far it is
    void EndWork(HWND window);
    bool IsWorking() const { return !workers_.empty(); }

  private:
    struct Held {
        QPointer<QObject> frame;
        std::unique_ptr<QEvent> event;
        QPointF place;    // of the pointer, on the screen
        uint64_t number;  // of all events
        DWORD came;
        DWORD awaitsKeyboardSince = 0;  // that its receiver is to get
    };
    // A dialog, list, menu or palette.
    struct Newcomer {
        QPointer<QWidget> window;
        uint64_t firstEvent;  // that can be meant for it
        DWORD came;
    };

    bool TakesDuringWork(Window& worker, QObject* frame, QEvent* event);
    bool MustWait(const QObject* frame, const QEvent& event) const;
    QObject* ReceiverOf(const Held& held) const;
    bool CanReceive(Held& held, const QObject* receiver);
    const QWidget* UnseenPopup();
    const QWidget* NumbersOfDoubleClick(const QEvent& press);
    void HandOnNext();
    void HandOn(Held held, QObject* receiver);
    bool IsForButton(QObject* receiver, const QEvent& event);
    void TurnTo(const QObject* frame, uint64_t press);
    void CloseWhatHasOpenedSince(uint64_t press) const;

    std::deque<Held> held_;
    std::vector<Newcomer> newcomers_;
    uint64_t events_ = 0;
    const QEvent* handedOn_ = nullptr;
    struct {
        QPointF place;
        uint64_t time = 0;
        bool isSecond = false;  // of a double click
    } lastPress_;
    const QObject* withoutKeyboard_ = nullptr;  // has been waited for long enough
    uint64_t turn_ = 0;                         // the last one that is awaited
    bool isTurnAwaited_ = false, isRetryPlanned_ = false, isAskedAgain_ = false;
    bool hasWaited_ = false;     // what was handled last: the user does not see at once to what it leads
    std::vector<HWND> workers_;  // the innermost last
    DWORD workerCame_ = 0;
    bool isPressBelow_ = false;  // the last one during work was not meant for its window
};

constexpr char kTakesDigits[] = "takesDigits";  // a property of menus

InputQueue& Input();

// Stands round an event that is handled: the next one waits for the messages to which this leads.
class InputTurn {
  public:
    explicit InputTurn(const QEvent& event);
    ~InputTurn();
    InputTurn(const InputTurn&) = delete;
    InputTurn& operator=(const InputTurn&) = delete;

  private:
    const bool isPress_;
};

bool IsPress(const QEvent& event);  // of a button of the mouse

}  // namespace desktop
