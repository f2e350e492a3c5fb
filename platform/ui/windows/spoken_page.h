#pragma once

#include <QAccessible>

#include "platform/ui/controls.h"
#include "platform/ui/windows/spoken_part.h"

namespace desktop {

// A page that a window paints, as screen readers read it: a document with the page's text.
class SpokenPage final : public SpokenPart, public QAccessibleTextInterface {
  public:
    SpokenPage(QWidget* window, PAINTEDPAGE page) : SpokenPart(window), shown_(std::move(page)) {}

    const PAINTEDPAGE& Shown() const { return shown_; }
    void Show(PAINTEDPAGE page);  // the same page with another text

    QString text(QAccessible::Text what) const override;
    QRect rect() const override;
    QAccessible::Role role() const override { return QAccessible::Document; }
    QAccessible::State state() const override;
    void* interface_cast(QAccessible::InterfaceType type) override;

    // The caret is the screen reader's own: it marks how far it has read.
    int cursorPosition() const override { return caret_; }
    void setCursorPosition(int position) override;
    int characterCount() const override { return static_cast<int>(shown_.text.size()); }
    QString text(int from, int to) const override;
    QString textBeforeOffset(int offset, QAccessible::TextBoundaryType kind, int* from, int* to) const override;
    QString textAtOffset(int offset, QAccessible::TextBoundaryType kind, int* from, int* to) const override;
    QString textAfterOffset(int offset, QAccessible::TextBoundaryType kind, int* from, int* to) const override;
    QRect characterRect(int offset) const override;
    int offsetAtPoint(const QPoint& point) const override;
    QString attributes(int offset, int* from, int* to) const override;

    void selection(int, int* from, int* to) const override {
        *from = static_cast<int>(shown_.selected.first);
        *to = static_cast<int>(shown_.selected.second);
    }
    int selectionCount() const override { return shown_.selected.first < shown_.selected.second; }
    void addSelection(int, int) override {}
    void removeSelection(int) override {}
    void setSelection(int, int, int) override {}
    void scrollToSubstring(int, int) override {}

  private:
    bool HasLines(QAccessible::TextBoundaryType kind) const;
    int LineOf(int offset) const;
    int LineBegin(int line) const;  // for one too many: the end of the text
    QString TextOfLine(int line, int* from, int* to) const;
    QRect LineRect(int line) const;  // on the screen

    PAINTEDPAGE shown_;
    int caret_ = 0;
};

}  // namespace desktop
