#pragma once

#include <QAbstractItemView>
#include <QAccessibleWidget>
#include <QPersistentModelIndex>
#include <unordered_map>

namespace desktop {

class SpokenRow;

// A list or a tree for screen readers. Each row is one part, which says all its columns, and branches hold their rows.
class SpokenRows final : public QAccessibleWidget {
  public:
    // Null when the object is neither, or a part of another control.
    static SpokenRows* Make(QObject* object);
    ~SpokenRows() override;

    QString text(QAccessible::Text what) const override;
    QAccessible::Role role() const override;
    int childCount() const override;
    QAccessibleInterface* child(int index) const override;
    QAccessibleInterface* childAt(int x, int y) const override;
    int indexOfChild(const QAccessibleInterface* child) const override;
    QAccessibleInterface* focusChild() const override;

    SpokenRow* Row(const QModelIndex& index) const;
    // The row that the keys have reached, or the list itself; not before what goes on now is over.
    void TellFocusSoon();

  private:
    explicit SpokenRows(QAbstractItemView* view);
    void Follow();
    void ForgetDeletedRows();
    void Changed(const QModelIndex& row, const QList<int>& roles) const;

    QAbstractItemView* const view_;
    mutable std::unordered_map<void*, SpokenRow*> rows_;  // by their items; the registry of accessibility owns them
    bool isToTell_ = false;
    QObject listener_;
};

}  // namespace desktop
