/*
 * Speaks for a combo box to screen readers. Name, value and state are read from the box at each
 * request, so there is no copy to keep in step. When the choice changes under the keyboard, the
 * list's SpokenRows is asked to report its current row a little later, from the event loop.
 */
#include "platform/ui/windows/spoken_choice.h"

#include <QLineEdit>

#include "platform/ui/windows/spoken_rows.h"

namespace desktop {

SpokenChoice::SpokenChoice(QComboBox* box) : QAccessibleWidget(box, QAccessible::ComboBox), box_(box) {
    // The arrows choose without opening the list.
    QObject::connect(box, &QComboBox::currentIndexChanged, &listener_, [this] {
        if (!QAccessible::isActive() || !box_->hasFocus()) return;
        if (auto* rows = dynamic_cast<SpokenRows*>(child(0))) rows->TellFocusSoon();
    });
}

QString SpokenChoice::text(QAccessible::Text what) const {
    if (what == QAccessible::Name) return box_->accessibleName();
    return what == QAccessible::Value ? box_->currentText() : QAccessibleWidget::text(what);
}

QAccessible::State SpokenChoice::state() const {
    QAccessible::State state = QAccessibleWidget::state();
    state.expandable = true;
    state.expanded = box_->view()->isVisible();
    state.editable = box_->isEditable();
    return state;
}

QAccessibleInterface* SpokenChoice::child(int index) const {
    if (index == 0) return QAccessible::queryAccessibleInterface(box_->view());
    // A box that is not editable has no line edit; the query then gets null and returns null.
    return index == 1 ? QAccessible::queryAccessibleInterface(box_->lineEdit()) : nullptr;
}

int SpokenChoice::indexOfChild(const QAccessibleInterface* child) const {
    // Without this check an interface that has no object would match the null line edit of a box
    // that is not editable, and be taken for child 1.
    if (!child || !child->object()) return -1;
    return child->object() == box_->view() ? 0 : child->object() == box_->lineEdit() ? 1 : -1;
}

void* SpokenChoice::interface_cast(QAccessible::InterfaceType type) {
    return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this)
                                              : QAccessibleWidget::interface_cast(type);
}

QString SpokenChoice::attributes(int, int* from, int* to) const {
    *from = 0;
    *to = characterCount();
    return {};
}

}  // namespace desktop
