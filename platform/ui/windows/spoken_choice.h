/*
 * Declares the accessible side of a combo box: a widget interface joined with a read-only text
 * interface over the current choice. The setters for cursor and selection do nothing, and the
 * cursor stays at 0. The combo box is kept as a plain pointer and asked anew on each call.
 */
#pragma once

#include <QAccessibleWidget>
#include <QComboBox>

namespace desktop {

// A drop-down for screen readers: its name, and as its text what is chosen. Its first child is the list.
class SpokenChoice final : public QAccessibleWidget, public QAccessibleTextInterface {
  public:
    explicit SpokenChoice(QComboBox* box);

    QString text(QAccessible::Text what) const override;
    QAccessible::State state() const override;
    int childCount() const override { return box_->isEditable() ? 2 : 1; }
    QAccessibleInterface* child(int index) const override;
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int indexOfChild(const QAccessibleInterface* child) const override;
    QAccessibleInterface* focusChild() const override { return child(0)->focusChild(); }  // what is chosen
    void* interface_cast(QAccessible::InterfaceType type) override;

    // A negative end means the rest of the text. From 2 to 5 takes three letters: mid(2, 3).
    QString text(int from, int to) const override { return box_->currentText().mid(from, to < 0 ? -1 : to - from); }
    int characterCount() const override { return static_cast<int>(box_->currentText().size()); }
    int cursorPosition() const override { return 0; }
    void setCursorPosition(int) override {}
    QRect characterRect(int) const override { return rect(); }
    int offsetAtPoint(const QPoint&) const override { return -1; }
    QString attributes(int, int* from, int* to) const override;
    void selection(int, int* from, int* to) const override { *from = *to = 0; }
    int selectionCount() const override { return 0; }
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    void setSelection(int, int, int) override {}
    void scrollToSubstring(int, int) override {}

  private:
    QComboBox* const box_;
    // The context of the connection made in the constructor: it dies with this object and so cuts
    // the signal, which would otherwise reach a deleted one.
    QObject listener_;
};

}  // namespace desktop
