#pragma once

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QRegularExpression>

namespace desktop {

// What is pasted from several lines, or from a cell of a spreadsheet, becomes one line: a blank stands for each break,
// and nothing for those at the end.
class OneLineEdit : public QLineEdit {
  public:
    explicit OneLineEdit(QWidget* parent) : QLineEdit(parent) {
        connect(this, &QLineEdit::textEdited, this, [this](const QString& text) {  // dropped, or pasted by the menu
            const QString line = InOneLine(text);
            if (line == text) return;
            const auto cursor = static_cast<int>(InOneLine(text.left(cursorPosition())).size());
            setText(line);
            setCursorPosition(cursor);
        });
    }

  protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool isPaste = event->matches(QKeySequence::Paste) && !isReadOnly();
        const QString text = isPaste ? QGuiApplication::clipboard()->text() : QString();
        const QString line = InOneLine(text);
        if (line == text) return QLineEdit::keyPressEvent(event);
        insert(line);  // no break counts towards the limit
    }

  private:
    static QString InOneLine(QString text) {
        static const QRegularExpression kEnd("[\\r\\n\\x{2028}\\x{2029}]+$"),
            kBreak("\\r\\n|[\\r\\n\\x{2028}\\x{2029}]");
        return text.remove(kEnd).replace(kBreak, " ");
    }
};

}  // namespace desktop
