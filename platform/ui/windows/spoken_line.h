#pragma once

#include <QAccessibleWidget>
#include <QLineEdit>

namespace desktop {

// An edit of one line for screen readers. The desktop's own says of each letter that it has attributes of its own, and
// the last one is left out when the line is read aloud.
class SpokenLine final : public QAccessibleWidget,
                         public QAccessibleTextInterface,
                         public QAccessibleEditableTextInterface {
  public:
    explicit SpokenLine(QLineEdit* edit) : QAccessibleWidget(edit, QAccessible::EditableText), edit_(edit) {}

    QString text(QAccessible::Text what) const override;
    void setText(QAccessible::Text what, const QString& text) override;
    QAccessible::State state() const override;
    void* interface_cast(QAccessible::InterfaceType type) override;

    // The text as it is shown: what is hidden from the eyes is so here, too.
    QString text(int from, int to) const override { return edit_->displayText().mid(from, to < 0 ? -1 : to - from); }
    int characterCount() const override { return static_cast<int>(edit_->displayText().size()); }
    int cursorPosition() const override { return edit_->cursorPosition(); }
    void setCursorPosition(int position) override { edit_->setCursorPosition(position); }
    QRect characterRect(int offset) const override;
    int offsetAtPoint(const QPoint& point) const override;
    QString attributes(int offset, int* from, int* to) const override;

    void selection(int, int* from, int* to) const override;
    int selectionCount() const override { return edit_->hasSelectedText(); }
    void addSelection(int from, int to) override { edit_->setSelection(from, to - from); }
    void removeSelection(int) override { edit_->deselect(); }
    void setSelection(int, int from, int to) override { edit_->setSelection(from, to - from); }
    void scrollToSubstring(int, int) override {}

    void deleteText(int from, int to) override { replaceText(from, to, {}); }
    void insertText(int at, const QString& text) override { replaceText(at, at, text); }
    void replaceText(int from, int to, const QString& text) override;

  private:
    QLineEdit* const edit_;
};

}  // namespace desktop
