#pragma once

#include <QAccessible>
#include <QPointer>
#include <QWidget>

namespace desktop {

// Something that a window paints itself, for screen readers: a child of the window without children of its own.
class SpokenPart : public QAccessibleInterface {
  public:
    explicit SpokenPart(QWidget* window) : window_(window) {}

    bool isValid() const override { return window_; }
    QObject* object() const override { return nullptr; }
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(window_); }
    QAccessibleInterface* child(int) const override { return nullptr; }
    QAccessibleInterface* childAt(int, int) const override { return nullptr; }
    int childCount() const override { return 0; }
    int indexOfChild(const QAccessibleInterface*) const override { return -1; }
    void setText(QAccessible::Text, const QString&) override {}

  protected:
    const QPointer<QWidget> window_;
};

}  // namespace desktop
