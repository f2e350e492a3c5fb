// Boxes, buttons and tabs that a window paints itself, as screen readers hear of them: the one that has the focus is a
// child of its window.

#include <QAccessibleWidget>
#include <utility>

#include "platform/ui/controls.h"
#include "platform/ui/drawing/drawing_objects.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {
namespace {

struct Box {
    int id = 0;
    QString name;
    PaintedRole role = PaintedRole::CheckBox;
    bool isChecked = false;
    QRect rect;  // in the widget
    friend bool operator==(const Box&, const Box&) = default;
};

class SpokenBox final : public QAccessibleInterface {
  public:
    SpokenBox(QWidget* window, Box box) : shown(std::move(box)), window_(window) {}

    bool isValid() const override { return window_; }
    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(window_); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    QString text(QAccessible::Text what) const override { return what == QAccessible::Name ? shown.name : QString(); }
    void setText(QAccessible::Text, const QString&) override {}
    QRect rect() const override { return {window_->mapToGlobal(shown.rect.topLeft()), shown.rect.size()}; }
    QAccessible::Role role() const override {
        constexpr QAccessible::Role kRoles[] = {QAccessible::CheckBox, QAccessible::RadioButton,
                                                QAccessible::PushButton, QAccessible::PageTab};
        return kRoles[static_cast<size_t>(shown.role)];
    }
    QAccessible::State state() const override {
        QAccessible::State state;
        state.focusable = true;
        state.focused = window_->hasFocus();
        if (shown.role == PaintedRole::Tab) {
            state.selectable = true;
            state.selected = shown.isChecked;
        } else {
            state.checkable = shown.role != PaintedRole::Button || shown.isChecked;
            state.checked = shown.isChecked;
        }
        return state;
    }

    Box shown;

  private:
    QPointer<QWidget> window_;
};

class PaintingWindow final : public QAccessibleWidget {
  public:
    using QAccessibleWidget::QAccessibleWidget;
    ~PaintingWindow() override { Forget(); }

    int childCount() const override { return QAccessibleWidget::childCount() + (box_ ? 1 : 0); }
    QAccessibleInterface* child(int index) const override {
        return box_ && index == QAccessibleWidget::childCount() ? box_ : QAccessibleWidget::child(index);
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        return box_ && child == box_ ? QAccessibleWidget::childCount() : QAccessibleWidget::indexOfChild(child);
    }
    QAccessibleInterface* focusChild() const override {
        return box_ && widget()->hasFocus() ? box_ : QAccessibleWidget::focusChild();
    }

    void Show(const Box& box) {
        if (box_ && box_->shown == box) return;
        if (box_ && box_->shown.id == box.id) {
            const bool isPressed = std::exchange(box_->shown, box).isChecked != box.isChecked;
            QAccessible::State changed;
            changed.checked = true;
            QAccessibleStateChangeEvent event(box_, changed);
            if (isPressed) QAccessible::updateAccessibility(&event);
            return;
        }
        Forget();
        box_ = new SpokenBox(widget(), box);
        QAccessible::registerAccessibleInterface(box_);
        QAccessibleEvent event(box_, QAccessible::Focus);
        QAccessible::updateAccessibility(&event);
    }

    void Forget() {
        if (box_) QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(std::exchange(box_, nullptr)));
    }

  private:
    SpokenBox* box_ = nullptr;  // its registry owns it
};

QAccessibleInterface* MakeInterface(const QString&, QObject* object) {
    auto* widget = qobject_cast<QWidget*>(object);
    const auto* window = widget ? dynamic_cast<OwnWindow*>(WindowOf(widget)) : nullptr;
    if (!window || window->widget != widget) return nullptr;
    const QAccessible::Role role = !window->IsTopLevel() ? QAccessible::Client
                                   : window->parent      ? QAccessible::Dialog
                                                         : QAccessible::Window;
    return new PaintingWindow(widget, role);
}

}  // namespace

void RegisterPaintedBoxes() {
    QAccessible::installFactory(MakeInterface);
}

}  // namespace desktop

void SetPaintedFocus(HWND handle, const PAINTEDCONTROL* box) {
    using namespace desktop;
    const Window* window = Find(handle);
    auto* seen =
        window ? dynamic_cast<PaintingWindow*>(QAccessible::queryAccessibleInterface(window->widget)) : nullptr;
    if (!seen) return;
    if (!box) return seen->Forget();
    seen->Show({box->id, ToQString(box->name), box->role, box->isChecked,
                ToQRect(box->rect).translated(window->Client().topLeft())});
}
