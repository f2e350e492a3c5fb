#pragma once

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QComboBox>
#include <QHash>
#include <QPersistentModelIndex>

namespace desktop {

class SpokenRow;

// A list or a tree for screen readers. Each row is one part, which says all its columns, and branches hold their rows.
class SpokenRows final : public QAccessibleWidget {
  public:
    // Null when the object is neither. The list of a drop-down is one too.
    static SpokenRows* Make(QObject* object);
    ~SpokenRows() override;

    QString text(QAccessible::Text what) const override;
    QAccessible::Role role() const override;
    QAccessibleInterface* parent() const override;
    int childCount() const override;
    QAccessibleInterface* child(int index) const override;
    QAccessibleInterface* childAt(int x, int y) const override;
    int indexOfChild(const QAccessibleInterface* child) const override;
    QAccessibleInterface* focusChild() const override;

    SpokenRow* Row(const QModelIndex& index) const;
    QModelIndex Current() const;  // the row that the keys are in; none while they are elsewhere
    // The row that the keys have reached, or the list itself; not before what goes on now is over.
    void TellFocusSoon();

  private:
    explicit SpokenRows(QAbstractItemView* view);
    void Follow();
    void ForgetDeletedRows();
    void Changed(const QModelIndex& row, const QList<int>& roles) const;

    QAbstractItemView* const view_;
    QComboBox* const box_;                                   // null for a list that is always to be seen
    mutable QHash<QPersistentModelIndex, SpokenRow*> rows_;  // the registry of accessibility owns them
    bool isToTell_ = false;
    QObject listener_;
};

}  // namespace desktop
