#pragma once

// To whom it goes what is typed and clicked while something is open, or still being done.
//
// The desktop needs a moment to hand the keyboard over to a new window, and drops or misdirects what is typed
// meanwhile. So all input goes through one queue, and no rule here guesses for whom a key was meant:
//
// - An open dialog is the only window that counts. It has the keys from the moment in which it is called.
//   What is clicked beside it does nothing, neither now nor later.
//   A question, a dialog without a text field, is answered by no key from before it could be seen.
// - Who is writing a text goes on writing when a message comes over it.
//   His letters wait until it has closed, and go with their text.
//   The first Enter answers, and so does every key once none has come for a second.
//   Behind a dialog that has just closed that takes less, and whoever uses another window writes nothing there.
// - While work goes on, keys and clicks wait, and are done afterwards in their order, behind a message that ends it.
//   Only the window that shows how far the work is takes clicks and Esc.
// - A click lands where it was made: one that has waited closes what has opened over that place.
//
// What waits is handed on one by one, each when the one before has been dealt with.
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

struct WrittenText {
    QPointer<QObject> frame;
    LRESULT number = 0;  // 0: none
};

class InputQueue {
  public:
    // Has to be asked for each event of the user that arrives at a frame. True: it waits, or has been dealt with.
    bool Takes(QObject* frame, QEvent* event);
    void Add(QObject* frame, const QEvent& event);       // as if it had arrived at a frame
    void PutFirst(QObject* frame, const QEvent& event);  // before all that waits

    void WindowComes(QWidget* window);  // it is about to be shown
    void WindowIsPainted(const QObject* frame);
    void KeyboardIsIn(const QWindow* frame);
    QWidget* ModalDialog() const;  // the innermost that takes input
    void LookAtAll();              // for tests: the user has read what is open
    void GoOn();                   // what the next one waits for may be over
    void AwaitTurn();              // the next one waits for the messages that have been posted so far
    void Pause();                  // until a turn is awaited
    bool IsTurnAwaited() const { return isTurnAwaited_; }  // the last event is still being dealt with
    bool IsEmpty() const { return held_.empty() && afterMessage_.empty(); }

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
    // One that is modal. All times are the display's.
    struct Dialog {
        QPointer<QWidget> window;
        DWORD seen;                           // until it is painted, when that is at the latest
        DWORD typedUntil;                     // a text below it; then it takes all keys itself
        DWORD pause;                          // from when it is seen until then, if no key comes
        bool isQuestion, isOverText = false;  // without a text field; while one below it is being written
        bool isTypedOn = false;               // since it has come
        bool isTextLeft = false;              // by a click
        bool isPainted = false;
    };
    enum class Taker : uint8_t { Window, Text, Nobody };

    bool TakesDuringWork(Window& worker, QObject* frame, QEvent* event);
    bool IsFree(QObject* frame, const QEvent& event);
    Dialog* DialogOver(const QObject* frame);
    static Taker TakerOf(const Dialog& dialog, const QEvent& event, DWORD time);
    QObject* ReceiverOf(QObject* frame, const QEvent& event);
    bool CanReceive(Held& held, const QObject* receiver);
    void TakeUpAgain();
    bool IsKeptFromWindow(Held& held);
    void HandOnNext();
    void HandOn(Held held, QObject* receiver);
    void NoteWhereWorkIs(QObject* frame, const QEvent& event);
    bool IsForButton(QObject* receiver, const QEvent& event);
    void TurnTo(QObject* frame);

    std::deque<Held> held_, afterMessage_;
    std::vector<Dialog> dialogs_;       // the innermost last
    WrittenText text_;                  // to which the letters belong that come after a message
    QPointer<QWindow> lastUsed_;        // typed into or clicked
    QPointer<QWindow> keyboardGoesTo_;  // a window that is on its way to the front
    const QEvent* handedOn_ = nullptr;
    struct {
        QPointF place;
        uint64_t stamp = 0;
        bool isSecond = false;  // of a double click
    } lastPress_;
    const QObject* withoutKeyboard_ = nullptr;  // has been waited for long enough
    uint64_t turn_ = 0;                         // the last one that is awaited
    bool isTurnAwaited_ = false, isRetryPlanned_ = false, isAskedAgain_ = false;
    std::vector<HWND> workers_;  // the innermost last
    DWORD workerCame_ = 0;
    bool isPressBelow_ = false;    // the last one during work was not meant for its window
    bool isWorkJustOver_ = false;  // nothing that has waited for it is done yet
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
