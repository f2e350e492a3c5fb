/*
 * Gives screen readers the rows of list widgets, tree widgets and drop-down lists. SpokenRows
 * speaks for the view and makes a SpokenRow on the first request for a row; each holds a
 * persistent index, which turns invalid when the row is deleted. Follow ties the signals of view
 * and model to events for the reader. Focus is reported by a timer, so that several changes at
 * once lead to one report of the final state.
 */
#include "platform/ui/windows/spoken_rows.h"

#include <QListWidget>
#include <QTimer>
#include <QTreeWidget>
#include <utility>

#include "platform/ui/windows/spoken_part.h"

namespace desktop {
namespace {

// Deletes the interface as well, since the registry owns it; the pointer must not be used
// afterwards.
void Unregister(QAccessibleInterface* spoken) {
    QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(spoken));
}

// The drop-down whose list a view is; null for any other view.
QComboBox* BoxOf(const QAbstractItemView* view) {
    const QObject* popup = view ? view->parent() : nullptr;
    // The popup's class is private to Qt, so it is recognized by its name; the combo box is its
    // parent.
    return popup && popup->inherits("QComboBoxPrivateContainer") ? qobject_cast<QComboBox*>(popup->parent()) : nullptr;
}

void Tell(QAccessibleInterface* changed, QAccessible::Event what) {
    QAccessibleEvent event(changed, what);
    QAccessible::updateAccessibility(&event);
}

}  // namespace

class SpokenRow final : public SpokenPart {
  public:
    SpokenRow(QAbstractItemView* view, const QModelIndex& index) : SpokenPart(view), view_(view), index_(index) {}

    QModelIndex Index() const { return index_; }

    bool isValid() const override { return window_ && index_.isValid(); }
    QAccessibleInterface* parent() const override {
        const QModelIndex branch = index_.parent();
        return branch.isValid() ? List()->Row(branch) : SpokenPart::parent();
    }
    int childCount() const override { return isValid() ? index_.model()->rowCount(index_) : 0; }
    QAccessibleInterface* child(int row) const override {
        return isValid() && row >= 0 && row < childCount() ? List()->Row(index_.model()->index(row, 0, index_))
                                                           : nullptr;
    }
    int indexOfChild(const QAccessibleInterface* child) const override {
        const auto* row = dynamic_cast<const SpokenRow*>(child);
        return row && row->isValid() && isValid() && row->index_.parent() == index_ ? row->index_.row() : -1;
    }

    QString text(QAccessible::Text what) const override {
        if (!isValid()) return {};
        if (what == QAccessible::Description) {
            int level = 1;
            for (QModelIndex branch = index_.parent(); branch.isValid(); branch = branch.parent()) ++level;
            return level > 1 ? QString("level %1").arg(level) : QString();
        }
        if (what != QAccessible::Name) return {};
        if (const QString given = index_.data(Qt::AccessibleTextRole).toString(); !given.isEmpty()) return given;
        QStringList cells;
        // Empty cells leave no stray commas: "Disk", "", "3 GB" becomes "Disk, 3 GB".
        for (int column = 0; column < index_.model()->columnCount(index_.parent()); ++column) {
            const QString cell = index_.sibling(index_.row(), column).data().toString().trimmed();
            if (!cell.isEmpty()) cells << cell;
        }
        return cells.join(", ");
    }

    QRect rect() const override {
        if (!isValid()) return {};
        const QWidget* area = view_->viewport();
        QRect row = view_->visualRect(index_);
        // visualRect covers the first column's cell alone; the row is to reach the right edge of
        // the view.
        row.setRight(area->width() - 1);
        return {area->mapToGlobal(row.topLeft()), row.size()};
    }

    QAccessible::Role role() const override {
        if (isValid() && index_.data(Qt::CheckStateRole).isValid()) return QAccessible::CheckBox;
        return QAccessible::ListItem;  // the desktop takes those of trees for cells of a table
    }

    QAccessible::State state() const override {
        QAccessible::State state;
        // A reader may still hold a row whose entry is gone; neither the view nor the model is
        // asked about it then.
        if (!isValid()) {
            state.invalid = true;
            return state;
        }
        const QVariant check = index_.data(Qt::CheckStateRole);
        const auto* tree = qobject_cast<const QTreeView*>(view_);
        state.focusable = state.selectable = true;
        state.focused = List()->Current() == index_;
        state.selected = view_->selectionModel()->isSelected(index_);
        state.checkable = check.isValid();
        // A partly checked row counts as not checked, and so does one without a check box, whose
        // empty value turns into 0.
        state.checked = check.toInt() == Qt::Checked;
        state.expandable = childCount() > 0;
        state.expanded = state.expandable && tree && tree->isExpanded(index_);
        state.offscreen = !view_->viewport()->rect().intersects(view_->visualRect(index_));
        return state;
    }

  private:
    // The cast needs the view's registered interface to be a SpokenRows; rows are made nowhere but
    // in SpokenRows::Row.
    SpokenRows* List() const { return static_cast<SpokenRows*>(QAccessible::queryAccessibleInterface(view_)); }

    QAbstractItemView* const view_;  // to be asked only while this is valid
    const QPersistentModelIndex index_;
};

SpokenRows* SpokenRows::Make(QObject* object) {
    auto* view = qobject_cast<QAbstractItemView*>(object);
    const bool isList = qobject_cast<QTreeWidget*>(view) || qobject_cast<QListWidget*>(view) || BoxOf(view);
    return isList ? new SpokenRows(view) : nullptr;
}

SpokenRows::SpokenRows(QAbstractItemView* view)
    : QAccessibleWidget(view, QAccessible::List), view_(view), box_(BoxOf(view)) {
    Follow();
}

SpokenRows::~SpokenRows() {
    for (SpokenRow* row : std::exchange(rows_, {})) Unregister(row);
}

// Needs the view's model and selection model to be set, as it connects to the ones it finds here.
// listener_ is the context of each connection, so they end with this object.
void SpokenRows::Follow() {
    const QAbstractItemModel* model = view_->model();
    const auto listen = [this](auto* sender, auto signal, auto work) {
        QObject::connect(sender, signal, &listener_, [work](const auto&... values) {
            if (QAccessible::isActive()) work(values...);
        });
    };
    listen(view_->selectionModel(), &QItemSelectionModel::currentRowChanged,
           [this](const QModelIndex&, const QModelIndex&) { TellFocusSoon(); });
    listen(model, &QAbstractItemModel::dataChanged,
           [this](const QModelIndex& first, const QModelIndex&, const QList<int>& roles) { Changed(first, roles); });
    if (const auto* tree = qobject_cast<const QTreeView*>(view_)) {
        const auto toggled = [this](const QModelIndex& row) {
            QAccessible::State changed;
            // The flag says that this part of the state has changed, not what it is now; the
            // reader asks state() for that.
            changed.expanded = true;
            QAccessibleStateChangeEvent event(Row(row), changed);
            QAccessible::updateAccessibility(&event);
        };
        listen(tree, &QTreeView::expanded, toggled);
        listen(tree, &QTreeView::collapsed, toggled);
    }
    const auto forget = [this] {
        ForgetDeletedRows();
        TellFocusSoon();
    };
    // Not through listen: deleted rows must leave the table also while no screen reader runs.
    // TellFocusSoon checks for one itself.
    QObject::connect(model, &QAbstractItemModel::rowsRemoved, &listener_, forget);
    QObject::connect(model, &QAbstractItemModel::modelReset, &listener_, forget);
}

void SpokenRows::ForgetDeletedRows() {
    rows_.removeIf([](const auto& known) {
        if (known.value()->isValid()) return false;
        Unregister(known.value());
        return true;
    });
}

// Tells of a changed row only where the keys are: lists are filled row by row.
void SpokenRows::Changed(const QModelIndex& row, const QList<int>& roles) const {
    // Current() lies in the first column, so a change in another column is brought there to
    // compare.
    if (row.siblingAtColumn(0) != Current()) return;
    if (roles.contains(Qt::CheckStateRole)) {
        QAccessible::State changed;
        changed.checked = true;
        QAccessibleStateChangeEvent event(Row(row), changed);
        QAccessible::updateAccessibility(&event);
    } else if (roles.contains(Qt::DisplayRole)) {
        Tell(Row(row), QAccessible::NameChanged);
    }
}

void SpokenRows::TellFocusSoon() {
    // The order matters: were the flag set while no reader is active, no timer would clear it, and
    // later calls would return here for good. If the flag is already set, a report is waiting and
    // will cover this change, too.
    if (!QAccessible::isActive() || std::exchange(isToTell_, true)) return;
    QTimer::singleShot(0, &listener_, [this] {
        isToTell_ = false;
        if (QAccessibleInterface* row = focusChild()) {
            Tell(row, QAccessible::Focus);
        } else if (view_->hasFocus()) {
            Tell(this, QAccessible::Focus);
        }
    });
}

QAccessible::Role SpokenRows::role() const {
    const auto* tree = qobject_cast<const QTreeView*>(view_);
    // A tree without decoration at its root is presented as a plain list.
    return tree && tree->rootIsDecorated() ? QAccessible::Tree : QAccessible::List;
}

// A panel that is nothing but its list has the name.
QString SpokenRows::text(QAccessible::Text what) const {
    const QString own = QAccessibleWidget::text(what);
    return what == QAccessible::Name && own.isEmpty() ? view_->parentWidget()->accessibleName() : own;
}

int SpokenRows::childCount() const {
    return view_->model()->rowCount();
}

QAccessibleInterface* SpokenRows::child(int index) const {
    return index >= 0 && index < childCount() ? Row(view_->model()->index(index, 0)) : nullptr;
}

QAccessibleInterface* SpokenRows::childAt(int x, int y) const {
    const QModelIndex row = view_->indexAt(view_->viewport()->mapFromGlobal(QPoint(x, y)));
    return row.isValid() ? Row(row) : nullptr;
}

int SpokenRows::indexOfChild(const QAccessibleInterface* child) const {
    const auto* row = dynamic_cast<const SpokenRow*>(child);
    return row && row->isValid() && row->Index().model() == view_->model() && !row->Index().parent().isValid()
               ? row->Index().row()
               : -1;
}

QAccessibleInterface* SpokenRows::focusChild() const {
    const QModelIndex current = Current();
    return current.isValid() ? Row(current) : nullptr;
}

QModelIndex SpokenRows::Current() const {
    // The list of a drop-down counts as having the keys while it can be seen, whatever has the
    // focus. When it is closed, the box's own index stands for the row; with nothing chosen that
    // is -1, and the model returns an invalid index.
    if (view_->hasFocus() || (box_ && view_->isVisible())) return view_->currentIndex().siblingAtColumn(0);
    return box_ && box_->hasFocus() ? view_->model()->index(box_->currentIndex(), 0) : QModelIndex();
}

QAccessibleInterface* SpokenRows::parent() const {
    // The widget above a drop-down's list is Qt's popup; the box is given instead, to match
    // SpokenChoice, whose first child is this list.
    return box_ ? QAccessible::queryAccessibleInterface(box_) : QAccessibleWidget::parent();
}

SpokenRow* SpokenRows::Row(const QModelIndex& index) const {
    const QModelIndex row = index.siblingAtColumn(0);
    // A new key starts as null and is filled through the reference, so a row keeps one interface,
    // and with it one id, for as long as it lives.
    SpokenRow*& known = rows_[row];
    if (!known) QAccessible::registerAccessibleInterface(known = new SpokenRow(view_, row));
    return known;
}

}  // namespace desktop
