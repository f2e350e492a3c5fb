// Boxes, buttons, rows and tabs that a window paints itself, as screen readers hear of them: the one that has the focus
// is a child of its window, and so are all tabs and the page that the user reads.

#include <QAbstractSpinBox>
#include <QAccessibleWidget>
#include <QApplication>
#include <QTimer>
#include <algorithm>
#include <deque>
#include <utility>
#include <vector>

#include "platform/ui/controls.h"
#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/notices.h"
#include "platform/ui/windows/spoken_choice.h"
#include "platform/ui/windows/spoken_line.h"
#include "platform/ui/windows/spoken_page.h"
#include "platform/ui/windows/spoken_part.h"
#include "platform/ui/windows/spoken_rows.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

// What a screen reader can learn of one painted control. The id tells whether it is still the same
// one, and the comparison whether there is news of it.
struct Box {
    int id = 0;
    QString name;
    QAccessible::Role role = QAccessible::CheckBox;
    bool isChecked = false;
    QRect rect;  // in the widget
    friend bool operator==(const Box&, const Box&) = default;
};

class SpokenBox final : public SpokenPart {
  public:
    SpokenBox(QWidget* window, Box box, bool takesFocus)
        : SpokenPart(window), shown(std::move(box)), takesFocus_(takesFocus) {}

    QString text(QAccessible::Text what) const override { return what == QAccessible::Name ? shown.name : QString(); }
    // Worked out anew for each question, so it stays right when the window moves.
    QRect rect() const override { return {window_->mapToGlobal(shown.rect.topLeft()), shown.rect.size()}; }
    QAccessible::Role role() const override { return shown.role; }
    QAccessible::State state() const override {
        QAccessible::State state;
        state.focusable = takesFocus_;
        state.focused = takesFocus_ && window_->hasFocus();
        // Tabs and list items are selected rather than checked, though both come from isChecked.
        if (shown.role == QAccessible::PageTab || shown.role == QAccessible::ListItem) {
            state.selectable = true;
            state.selected = shown.isChecked;
        } else {
            // A push button counts as checkable only while it is down, so an ordinary one isn't
            // read as a switch.
            state.checkable =
                shown.isChecked || shown.role == QAccessible::CheckBox || shown.role == QAccessible::RadioButton;
            state.checked = shown.isChecked;
        }
        return state;
    }

    Box shown;

  private:
    bool takesFocus_;
};

// Stands for a window of the program's own and adds what it paints as further children, behind
// those that are real widgets.
class PaintingWindow final : public QAccessibleWidget {
  public:
    using QAccessibleWidget::QAccessibleWidget;
    // The registry would keep these interfaces beyond the window that they belong to.
    ~PaintingWindow() override {
        for (QAccessibleInterface* painted : Painted()) Unregister(painted);
        for (QAccessibleInterface* left : left_) Unregister(left);
    }

    int childCount() const override { return QAccessibleWidget::childCount() + static_cast<int>(Painted().size()); }
    // With two child widgets, three tabs and a box, 0 and 1 are the widgets, 2 to 4 the tabs and 5
    // the box. indexOfChild has to count the same way.
    QAccessibleInterface* child(int index) const override {
        const std::vector<QAccessibleInterface*> painted = Painted();
        const int first = QAccessibleWidget::childCount();
        if (index < first) return QAccessibleWidget::child(index);
        return index - first < std::ssize(painted) ? painted[static_cast<size_t>(index - first)] : nullptr;
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        const std::vector<QAccessibleInterface*> painted = Painted();
        const auto found = std::ranges::find(painted, child);
        return found == painted.end() ? QAccessibleWidget::indexOfChild(child)
                                      : QAccessibleWidget::childCount() + static_cast<int>(found - painted.begin());
    }
    QAccessibleInterface* focusChild() const override {
        // The box goes before the page, and either counts only while the window itself has the
        // focus.
        QAccessibleInterface* painted = box_ ? static_cast<QAccessibleInterface*>(box_) : page_;
        return painted && widget()->hasFocus() ? painted : QAccessibleWidget::focusChild();
    }

    // The same box with a new name or check mark is changed in place and reported as such. Another
    // id gets an interface of its own, so that the reader hears of the focus moving. A new
    // rectangle alone is taken over without an event.
    void Show(const Box& box) {
        if (box_ && box_->shown == box) return;
        if (box_ && box_->shown.id == box.id) {
            // Stored before the events go out, because a reader that asks back has to get the new
            // values.
            const Box before = std::exchange(box_->shown, box);
            if (before.name != box.name) Tell(box_, QAccessible::NameChanged);
            // Names the state that has changed, not its new value, which the reader gets from
            // state().
            QAccessible::State changed;
            changed.checked = true;
            QAccessibleStateChangeEvent event(box_, changed);
            if (before.isChecked != box.isChecked) QAccessible::updateAccessibility(&event);
            return;
        }
        Leave(std::exchange(box_, Register(box, true)));
        TellFocusSoon();
    }

    void Forget() {
        if (!box_) return;
        Leave(std::exchange(box_, nullptr));
        // The focus falls back to the page on which the box stood.
        if (page_) TellFocusSoon();
    }

    // A page with the same id updates itself; another one replaces it, and null takes it away.
    // While a box has the focus, the new page isn't announced.
    void ShowPage(const PAINTEDPAGE* page) {
        if (page && page_ && page->id == page_->Shown().id) return page_->Show(*page);
        SpokenPage* shown = page ? new SpokenPage(widget(), *page) : nullptr;
        if (shown) QAccessible::registerAccessibleInterface(shown);
        Leave(std::exchange(page_, shown));
        if (page_ && !box_) TellFocusSoon();
    }

    bool HasPage() const { return page_; }

    // Null: it is gone.
    void ShowNotice(const Box* box) {
        // Each call registers a new object, so a text that is shown twice is announced twice.
        Leave(std::exchange(notice_, box ? Register(*box, false) : nullptr));
        if (notice_) Tell(notice_, QAccessible::ObjectShow);
    }

    // A window that gets the focus just now is told of after this, and would have the last word.
    void TellFocusSoon() const {
        // With the widget as its context the call is dropped if that goes first. The interface is
        // looked up afresh, since box and page may have changed by then and the latest is to be
        // told.
        QTimer::singleShot(0, widget(), [window = widget()] {
            const auto* seen = dynamic_cast<PaintingWindow*>(QAccessible::queryAccessibleInterface(window));
            if (seen && seen->box_) {
                Tell(seen->box_, QAccessible::Focus);
            } else if (seen && seen->page_ && window->hasFocus()) {
                Tell(seen->page_, QAccessible::Focus);
            }
        });
    }

    // Tabs are matched by position and their interfaces used again. When the choice moves from the
    // first tab to the third, the first reports SelectionRemove and the third Selection; a
    // different number of tabs reports a new order first.
    void ShowTabs(const std::vector<Box>& tabs) {
        const bool isOtherRow = tabs.size() != tabs_.size();
        for (; tabs_.size() > tabs.size(); tabs_.pop_back()) Unregister(tabs_.back());
        while (tabs_.size() < tabs.size()) tabs_.push_back(Register({}, false));
        if (isOtherRow) Tell(this, QAccessible::ObjectReorder);
        for (size_t i = 0; i < tabs.size(); ++i) {
            const Box before = std::exchange(tabs_[i]->shown, tabs[i]);
            if (before.name != tabs[i].name) Tell(tabs_[i], QAccessible::NameChanged);
            if (before.isChecked != tabs[i].isChecked)
                Tell(tabs_[i], tabs[i].isChecked ? QAccessible::Selection : QAccessible::SelectionRemove);
        }
    }

  private:
    // This order fixes the children's indices.
    std::vector<QAccessibleInterface*> Painted() const {
        std::vector<QAccessibleInterface*> painted(tabs_.begin(), tabs_.end());
        if (page_) painted.push_back(page_);
        if (box_) painted.push_back(box_);
        if (notice_) painted.push_back(notice_);
        return painted;
    }

    // Screen readers ask for the name of what had the focus when the keys may be further already.
    void Leave(QAccessibleInterface* painted) {
        // The last 30 stay registered, and the next one removes the oldest. Null, for nothing
        // shown before, adds none.
        constexpr size_t kKept = 30;
        if (painted) left_.push_back(painted);
        for (; left_.size() > kKept; left_.pop_front()) Unregister(left_.front());
    }

    SpokenBox* Register(const Box& box, bool takesFocus) const {
        auto* spoken = new SpokenBox(widget(), box, takesFocus);
        QAccessible::registerAccessibleInterface(spoken);
        return spoken;
    }

    // Deletes the object as well, so no pointer to it may be used afterwards.
    static void Unregister(QAccessibleInterface* spoken) {
        QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(spoken));
    }

    static void Tell(QAccessibleInterface* changed, QAccessible::Event what) {
        QAccessibleEvent event(changed, what);
        QAccessible::updateAccessibility(&event);
    }

    // Their registry owns them.
    SpokenBox *box_ = nullptr, *notice_ = nullptr;
    SpokenPage* page_ = nullptr;
    std::vector<SpokenBox*> tabs_;
    std::deque<QAccessibleInterface*> left_;
};

// Starts from the present state and then follows Qt's reports, so isOn can be read at any time
// without asking again.
class ScreenReaderWatch final : public QAccessible::ActivationObserver {
  public:
    ScreenReaderWatch() { QAccessible::installActivationObserver(this); }
    void accessibilityActiveChanged(bool active) override { isOn = active; }

    bool isOn = QAccessible::isActive();
};

ScreenReaderWatch& ScreenReader() {
    static ScreenReaderWatch watch;
    return watch;
}

// The query makes the interface, through MakeInterface, if there is none yet. Null for no window
// and for one with an interface of another kind.
PaintingWindow* SeenWindow(const Window* window) {
    return window ? dynamic_cast<PaintingWindow*>(QAccessible::queryAccessibleInterface(window->widget)) : nullptr;
}

Box BoxOf(const PAINTEDCONTROL& control, const Window& window) {
    // Indexed by the control's role, so the order here has to match that of its values.
    constexpr QAccessible::Role kRoles[] = {QAccessible::CheckBox, QAccessible::RadioButton, QAccessible::PushButton,
                                            QAccessible::PageTab, QAccessible::ListItem};
    // The control's rectangle is in client coordinates: with a border of 1, one at (10, 5) lies at
    // (11, 6) in the widget.
    return {control.id, ToQString(control.name), kRoles[static_cast<size_t>(control.role)], control.isChecked,
            ToQRect(control.rect).translated(window.Client().topLeft())};
}

// Qt's factory for interfaces; null leaves the object to the other factories.
QAccessibleInterface* MakeInterface(const QString&, QObject* object) {
    if (SpokenRows* rows = SpokenRows::Make(object)) return rows;
    if (auto* box = qobject_cast<QComboBox*>(object)) return new SpokenChoice(box);
    auto* widget = qobject_cast<QWidget*>(object);
    auto* edit = qobject_cast<QLineEdit*>(object);
    // The line inside a spin box is left to Qt.
    if (edit && !qobject_cast<QAbstractSpinBox*>(edit->parent())) return new SpokenLine(edit);
    const auto* window = widget ? dynamic_cast<OwnWindow*>(WindowOf(widget)) : nullptr;
    // WindowOf may name the window round a widget; only the window's own widget gets a
    // PaintingWindow.
    if (!window || window->widget != widget) return nullptr;
    const QAccessible::Role role = !window->IsTopLevel() ? QAccessible::Client
                                   : window->parent      ? QAccessible::Dialog
                                                         : QAccessible::Window;
    return new PaintingWindow(widget, role);
}

// Screen readers say nothing of a field whose text and caret they hear of before it gets the focus, and would read the
// title whenever the keyboard passes the main window on its way from one field to the next.
bool IsTooEarly(const QAccessibleEvent& event) {
    auto* widget = qobject_cast<QWidget*>(event.object());
    if (!widget) return false;
    if (event.type() == QAccessible::TextCaretMoved || event.type() == QAccessible::TextSelectionChanged)
        return !widget->hasFocus();
    const auto* seen =
        event.type() == QAccessible::Focus ? dynamic_cast<PaintingWindow*>(event.accessibleInterface()) : nullptr;
    // A window with a page never reports its own focus, as TellFocusSoon names the page or the box
    // instead.
    return seen && (seen->HasPage() || !widget->hasFocus());  // the page is told of soon
}

// Lists speak for their rows themselves.
bool IsSaidByRows(const QAccessibleEvent& event) {
    if (!qobject_cast<QAbstractItemView*>(event.object())) return false;
    auto* rows = dynamic_cast<SpokenRows*>(QAccessible::queryAccessibleInterface(event.object()));
    if (!rows) return false;
    // The list's own focus event is swallowed, and the rows report theirs in its place.
    if (event.type() == QAccessible::Focus) rows->TellFocusSoon();
    // A child of 0 or more means that the event is about one of the items.
    return event.type() == QAccessible::Focus || event.type() == QAccessible::TableModelChanged || event.child() >= 0;
}

void PassOnToScreenReaders(QAccessibleEvent* event) {
    if (!QAccessible::isActive() || IsSaidByRows(*event) || IsTooEarly(*event)) return;
    // With the handler in place updateAccessibility would call this function again without end;
    // without it the event goes to the desktop.
    QAccessible::installUpdateHandler(nullptr);
    QAccessible::updateAccessibility(event);
    QAccessible::installUpdateHandler(PassOnToScreenReaders);
}

}  // namespace

void RegisterPaintedBoxes() {
    QAccessible::installUpdateHandler(PassOnToScreenReaders);
    QAccessible::installFactory(MakeInterface);
    // Called to have the observer installed from the start.
    ScreenReader();
    // Covers a window that gets the focus while its box or page is already set. When no screen
    // reader is on, no interface is made for it.
    QObject::connect(qApp, &QApplication::focusChanged, qApp, [](QWidget*, QWidget* now) {
        const Window* window = now && ScreenReader().isOn ? WindowOf(now) : nullptr;
        const PaintingWindow* seen = window && window->widget == now ? SeenWindow(window) : nullptr;
        if (seen) seen->TellFocusSoon();
    });
}

}  // namespace desktop

void SetPaintedFocus(HWND handle, const PAINTEDCONTROL* box) {
    using namespace desktop;
    const Window* window = Find(handle);
    PaintingWindow* seen = SeenWindow(window);
    // Null means that no painted box has the focus any more.
    if (seen) box ? seen->Show(BoxOf(*box, *window)) : seen->Forget();
}

void SetPaintedTabs(HWND handle, const std::vector<PAINTEDCONTROL>& tabs) {
    using namespace desktop;
    const Window* window = Find(handle);
    PaintingWindow* seen = SeenWindow(window);
    if (!seen) return;
    std::vector<Box> boxes;
    for (const PAINTEDCONTROL& tab : tabs) boxes.push_back(BoxOf(tab, *window));
    seen->ShowTabs(boxes);
}

void SetPaintedPage(HWND handle, const PAINTEDPAGE* page) {
    if (desktop::PaintingWindow* seen = desktop::SeenWindow(desktop::Find(handle))) seen->ShowPage(page);
}

void SetPaintedNotice(HWND handle, LPCWSTR text) {
    using namespace desktop;
    PaintingWindow* seen = SeenWindow(Find(handle));
    // Only a null text takes the notice away; an empty one is still shown, without a name.
    const Box box{0, text ? ToQString(text) : QString(), QAccessible::Notification, false, {}};
    if (seen) seen->ShowNotice(text ? &box : nullptr);
}

bool IsScreenReaderOn() {
    return desktop::ScreenReader().isOn;
}
