#pragma once

// To whom it goes what is typed and clicked beside a dialog, a list or a menu. What tells is whether its user can have
// seen that by then: by the time that each event has from the display, however late it is read.
//
// - What came before a dialog could be seen is for whom it was meant, and waits until he can take it. Keys go into the
//   dialog's text field; a question, a dialog without one, is answered by nothing that was typed before it.
// - What comes after that is for the dialog. It gets the keys, whatever window has the keyboard for a moment, and what
//   is clicked beside it does nothing.
// - A click lands where it was made. A list or menu that could not be seen yet closes first, and so does a menu of
//   numbers that a double click has opened with its first press: the second means the box, to type one.
// - While work goes on, only the window that shows how far it is takes clicks and Esc.
//
// What waits is handed on one by one, each when the one before has been dealt with.
//
// Private to the window layer.

#include <QPointF>
#include <QPointer>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <vector>

#include "platform/ui/types.h"

class QEvent;
class QWidget;
class QWindow;

namespace desktop {

class Window;

class InputQueue {
  public:
    // Has to be asked for each event of the user that arrives at a frame. True: it waits, or has been dealt with.
    bool Takes(QObject* frame, QEvent* event);
    // Adds an event as if it had arrived at a frame. False when it is beside a dialog.
    bool Add(QObject* frame, const QEvent& event);
    void PutFirst(QObject* frame, const QEvent& event);  // before all that waits

    void WindowComes(QWidget* window);  // it is about to be shown
    void WindowIsPainted(const QObject* frame);
    void KeyboardIsIn(const QWindow* frame);
    QWidget* ModalDialog() const;  // the innermost that takes input
    void LookAtAll();              // for tests: the user has seen what is open
    void GoOn();                   // what the next one waits for may be over
    void AwaitTurn();              // the next one waits for the messages that have been posted so far
    void Pause();                  // until a turn is awaited
    bool IsTurnAwaited() const { return isTurnAwaited_; }  // the last event is still being dealt with
    bool IsEmpty() const { return held_.empty(); }

    void BeginWork(HWND window);  // which shows how far it is
    void EndWork(HWND window);
    bool IsWorking() const { return !workers_.empty(); }

  private:
    struct Held {
        QPointer<QObject> frame;
        std::unique_ptr<QEvent> event;
        QPointF place;  // of the pointer, on the screen
        DWORD time;
        DWORD awaitsKeyboardSince = 0;  // that its receiver is to get
    };
    // A dialog, list, menu or palette. All times are the display's.
    struct Newcomer {
        QPointer<QWidget> window;
        DWORD shown;  // until it is painted, when that is at the latest
        DWORD seen;   // what came before that can't be meant for it
        bool isSurprise;
        bool isPainted = false;
    };

    bool TakesDuringWork(Window& worker, QObject* frame, QEvent* event);
    DWORD TimeOf(const QEvent& event) const;
    bool MustWait(QObject* frame, const QEvent& event, DWORD time) const;
    bool IsBehindDialog(const QObject* frame, std::optional<DWORD> seenBy = {}) const;
    QObject* ReceiverOf(QObject* frame, const QEvent& event, DWORD time) const;
    bool CanReceive(Held& held, const QObject* receiver);
    void TypesOn(const QEvent& event, DWORD time);
    const QWidget* UnseenPopup(DWORD time) const;
    const QWidget* NumbersOfDoubleClick(DWORD time);
    void HandOnNext();
    void HandOn(Held held, QObject* receiver);
    bool IsForButton(QObject* receiver, const QEvent& event);
    void TurnTo(const QObject* frame, DWORD press);
    void CloseWhatHasOpenedSince(DWORD press) const;

    std::deque<Held> held_;
    std::vector<Newcomer> newcomers_;
    const QEvent* handedOn_ = nullptr;
    struct {
        QPointF place;
        uint64_t stamp = 0;
        DWORD time = 0;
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
