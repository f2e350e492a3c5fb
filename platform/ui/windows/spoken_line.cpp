/*
 * Answers screen readers for a line edit. Reading goes by the displayed text. Deletions,
 * insertions and whole new values all meet in replaceText, which works on the edit's own selection
 * and leaves a read-only line alone. Places on the screen are worked out from font widths.
 */
#include "platform/ui/windows/spoken_line.h"

#include <algorithm>

namespace desktop {

QString SpokenLine::text(QAccessible::Text what) const {
    return what == QAccessible::Value ? edit_->displayText() : QAccessibleWidget::text(what);
}

void SpokenLine::setText(QAccessible::Text what, const QString& text) {
    if (what == QAccessible::Value) replaceText(0, static_cast<int>(edit_->text().size()), text);
}

QAccessible::State SpokenLine::state() const {
    QAccessible::State state = QAccessibleWidget::state();
    state.editable = !edit_->isReadOnly();
    state.readOnly = edit_->isReadOnly();
    state.selectableText = true;
    state.passwordEdit = edit_->echoMode() != QLineEdit::Normal;
    return state;
}

void* SpokenLine::interface_cast(QAccessible::InterfaceType type) {
    if (type == QAccessible::TextInterface) return static_cast<QAccessibleTextInterface*>(this);
    if (type == QAccessible::EditableTextInterface) return static_cast<QAccessibleEditableTextInterface*>(this);
    return QAccessibleWidget::interface_cast(type);
}

// Where a character is, as if the line were not scrolled.
QRect SpokenLine::characterRect(int offset) const {
    const QFontMetrics font = edit_->fontMetrics();
    const QRect whole = rect();
    const int left = std::min(font.horizontalAdvance(text(0, offset)), whole.width() - 1);
    return {whole.left() + left, whole.top(), std::max(font.horizontalAdvance(text(offset, offset + 1)), 1),
            whole.height()};
}

int SpokenLine::offsetAtPoint(const QPoint& point) const {
    for (int i = 0; i < characterCount(); ++i)
        if (characterRect(i).contains(point)) return i;
    return -1;
}

QString SpokenLine::attributes(int, int* from, int* to) const {
    *from = 0;
    *to = characterCount();
    return {};
}

// Without a selection the start is -1, which becomes 0, and the empty selected text gives an empty
// range.
void SpokenLine::selection(int, int* from, int* to) const {
    *from = std::max(edit_->selectionStart(), 0);
    *to = *from + static_cast<int>(edit_->selectedText().size());
}

void SpokenLine::replaceText(int from, int to, const QString& text) {
    if (edit_->isReadOnly()) return;
    // Inserting replaces what is selected. With both ends equal this just places the cursor, so
    // the same path serves insertion; an empty text deletes.
    edit_->setSelection(from, to - from);
    edit_->insert(text);
}

}  // namespace desktop
