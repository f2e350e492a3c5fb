// "COMBOBOX" and "LISTBOX".

#include <QAccessible>
#include <QComboBox>
#include <QCoreApplication>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QPointer>
#include <QScreen>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <utility>

#include "platform/ui/controls/control.h"
#include "platform/ui/controls/one_line_edit.h"

namespace desktop {
namespace {

constexpr LRESULT kError = -1;

// A drop-down whose open list is wide enough for the longest item, and which knows what is chosen from there.
class DropDown final : public QComboBox {
  public:
    explicit DropDown(QWidget* parent) : QComboBox(parent) {
        view()->installEventFilter(this);
        view()->viewport()->installEventFilter(this);
    }

    void showPopup() override {
        if (count() == 0) return;  // Qt opens no such list
        const int bar = count() > maxVisibleItems() ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0;
        const int screenWidth = screen()->availableGeometry().width();
        view()->setMinimumWidth(std::min(view()->sizeHintForColumn(0) + bar + 2 * view()->frameWidth(), screenWidth));
        isOpen_ = true;
        ForgetMarked();
        // The press that has opened it, here or on the page, ends over the box. The list would close again. Qt may know
        // of that end already, which waits to be handled.
        isPressed_ = GetKeyState(VK_LBUTTON) < 0;
        // Without the focus the list still gets the keys. With it, an input method would talk to the list, and what is
        // being composed would end when that closes.
        if (isEditable()) view()->setFocusProxy(this);
        QComboBox::showPopup();
        view()->window()->installEventFilter(this);
        if (isEditable()) view()->window()->windowHandle()->setKeyboardGrabEnabled(false);
        QAccessibleEvent open(view(), QAccessible::Focus);
        QAccessible::updateAccessibility(&open);
    }
    // The item that was chosen is told right after the list has closed. What the keys have marked there is chosen as
    // well, whatever closes it but Esc: a click elsewhere, Tab, a shortcut.
    void hidePopup() override {
        KeepMarked();
        QComboBox::hidePopup();
        QTimer::singleShot(0, this, [this] { isOpen_ = view()->isVisible(); });
        ChooseMarked();
    }
    // The arrows go on from what has been typed, not from the item that was chosen before.
    void keyPressEvent(QKeyEvent* event) override {
        const bool steps = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
        const int typed = steps && isEditable() ? findText(currentText(), Qt::MatchFixedString) : -1;
        if (typed >= 0 && typed != currentIndex()) {
            const QSignalBlocker quiet(this);
            setCurrentIndex(typed);
        }
        QComboBox::keyPressEvent(event);
    }
    void inputMethodEvent(QInputMethodEvent* event) override {
        if (view()->isVisible()) hidePopup();
        QComboBox::inputMethodEvent(event);
    }
    bool IsChoiceFromList() { return std::exchange(isOpen_, false); }

    // What is typed over the open list is meant for the box, as are all keys that edit, and shortcuts.
    // A list that shows no row as chosen has none, though the view counts from its first: Down leads there, and Enter
    // and Tab choose nothing.
    bool eventFilter(QObject* object, QEvent* event) override {
        if (object == view()->viewport()) return OnMouseInList(*event);
        if (object == view()->window() && event->type() == QEvent::Hide) {
            KeepMarked();
            QTimer::singleShot(0, this, [this] { ChooseMarked(); });  // Qt closes it when another program comes
        }
        if (object == view()->window() && event->type() == QEvent::MouseButtonRelease)
            return std::exchange(isPressed_, false);
        const bool isKey = event->type() == QEvent::KeyPress || event->type() == QEvent::ShortcutOverride;
        if (isKey && !view()->selectionModel()->hasSelection()) view()->selectionModel()->clearCurrentIndex();
        const bool isComposed = event->type() == QEvent::InputMethod || event->type() == QEvent::InputMethodQuery;
        if (object == view()->window() && isComposed && isEditable()) return QCoreApplication::sendEvent(this, event);
        if (object == view()->window() && isKey && view()->focusProxy() && !std::exchange(isPassingKey_, true)) {
            const QPointer<DropDown> self(this);
            QCoreApplication::sendEvent(view(), event);
            if (self) isPassingKey_ = false;
            return true;
        }
        if (object != view() || !isKey) return QComboBox::eventFilter(object, event);
        const auto& key = static_cast<const QKeyEvent&>(*event);
        const bool isEnter = key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
        const bool isEnd = isEnter || key.key() == Qt::Key_Escape;
        if (isEnd) ForgetMarked();          // Qt chooses, or nobody does
        if (key.key() == Qt::Key_Escape) {  // Qt closes the list before the key is pressed, which then reaches the box
            event->accept();
            if (event->type() == QEvent::KeyPress) hidePopup();
            return true;
        }
        if (event->type() != QEvent::KeyPress) return QComboBox::eventFilter(object, event);
        if (isEnter && !view()->currentIndex().isValid()) return hidePopup(), true;
        if (IsForOpenList(key.key()) || (!isEditable() && !LeadsAway(key))) {
            isMarking_ = !isEnd && view()->isVisible();
            return QComboBox::eventFilter(object, event);
        }
        hidePopup();
        // At once: what is typed next goes to the box, and not behind a letter that is still on its way.
        QCoreApplication::sendEvent(lineEdit() ? static_cast<QWidget*>(lineEdit()) : this, event);
        return true;
    }

  private:
    // The row under the pointer is marked as well, and means nothing to the user until he clicks on it.
    bool OnMouseInList(const QEvent& event) {
        if (event.type() == QEvent::MouseMove) KeepMarked();
        if (event.type() == QEvent::MouseButtonRelease) ForgetMarked();
        return false;
    }
    void ChooseMarked() {
        const int marked = std::exchange(markedRow_, -1);
        if (marked < 0 || itemText(marked) == currentText() || !isVisible()) return;
        isOpen_ = false;  // as by the arrows on the closed box: the user has gone on already
        setCurrentIndex(marked);
        emit activated(marked);
    }
    void ForgetMarked() {
        isMarking_ = false;
        markedRow_ = -1;
    }
    void KeepMarked() {
        if (std::exchange(isMarking_, false)) markedRow_ = view()->currentIndex().row();
    }
    static bool LeadsAway(const QKeyEvent& key) {
        return key.key() == Qt::Key_Tab || key.key() == Qt::Key_Backtab || key.modifiers() & Qt::ControlModifier ||
               (key.key() >= Qt::Key_F1 && key.key() <= Qt::Key_F24);
    }
    static bool IsForOpenList(int key) {
        constexpr int kKeys[] = {Qt::Key_Up,    Qt::Key_Down,   Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_Return,
                                 Qt::Key_Enter, Qt::Key_Escape, Qt::Key_F4,     Qt::Key_Shift,    Qt::Key_Control,
                                 Qt::Key_Alt,   Qt::Key_AltGr,  Qt::Key_Meta,   Qt::Key_CapsLock, Qt::Key_NumLock};
        return std::ranges::count(kKeys, key) > 0;
    }

    bool isOpen_ = false, isPressed_ = false, isPassingKey_ = false;
    int markedRow_ = -1;      // by keys, before the mouse has marked others
    bool isMarking_ = false;  // by keys, the view's present row
};

// The first Down or Up in a list without a choice takes its first row, though the view counts from there.
class Rows final : public QListWidget {
  public:
    using QListWidget::QListWidget;

  protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (!selectionModel()->hasSelection()) selectionModel()->clearCurrentIndex();
        QListWidget::keyPressEvent(event);
    }
};

// The text of a combo box. As in the address box of a browser, the click that enters it chooses all of it, so that
// typing replaces it.
class ComboText final : public OneLineEdit {
  public:
    using OneLineEdit::OneLineEdit;

  protected:
    void focusInEvent(QFocusEvent* event) override {
        isEntered_ = event->reason() == Qt::MouseFocusReason;
        QLineEdit::focusInEvent(event);
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        QLineEdit::mouseReleaseEvent(event);
        if (std::exchange(isEntered_, false) && !hasSelectedText()) selectAll();
    }

  private:
    bool isEntered_ = false;
};

class ComboControl final : public Control {
  public:
    explicit ComboControl(const CreateRequest& request) : Control(request), box_(new DropDown(request.parent->widget)) {
        box_->setEditable((style & CBS_DROPDOWNLIST) == CBS_DROPDOWN);
        if (box_->isEditable()) {
            box_->setLineEdit(new ComboText(box_));
            box_->setCompleter(nullptr);  // what is typed is the text, and not the beginning of an item
        }
        box_->setInsertPolicy(QComboBox::NoInsert);
        box_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        box_->setMinimumContentsLength(1);
        box_->setMaxVisibleItems(16);
        Adopt(box_, box_->lineEdit());
        FitHeight();
        connect(box_, &QComboBox::activated, this, [this] {
            const bool isFromList = box_->IsChoiceFromList();
            const QPointer<DropDown> box = box_;
            Command(CBN_SELCHANGE);
            if (isFromList && box) Command(CBN_SELENDOK);
        });
        connect(box_, &QComboBox::editTextChanged, this, [this] {
            if (!quiet_) Command(CBN_EDITCHANGE);
        });
    }

    QString Text() const override { return box_->currentText(); }
    void SetText(const QString& text) override {
        quiet_ = true;
        if (box_->isEditable()) box_->setEditText(text);
        quiet_ = false;
    }
    void SetFont(HFONT newFont, bool redraw) override {
        Control::SetFont(newFont, redraw);
        FitHeight();
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        // Who scrolls past it chooses nothing.
        if (message == WM_MOUSEWHEEL) return Send(parent, message, wParam, lParam);
        const int index = static_cast<int>(wParam);
        const bool known = index >= 0 && index < box_->count();
        quiet_ = true;
        const LRESULT result = Item(message, index, known, lParam);
        quiet_ = false;
        return result != kOther ? result : Control::Default(message, wParam, lParam);
    }

  protected:
    UINT ColourMessage() const override { return 0; }
    void FocusChanged(bool in) override { Command(in ? CBN_SETFOCUS : CBN_KILLFOCUS); }

  private:
    static constexpr LRESULT kOther = INTPTR_MIN;

    LRESULT Item(UINT message, int index, bool known, LPARAM lParam) {
        switch (message) {
            case CB_ADDSTRING: {
                const int before = box_->currentIndex();
                box_->addItem(ToQString(reinterpret_cast<LPCWSTR>(lParam)));
                box_->setCurrentIndex(before);  // the first item is not chosen by itself
                return box_->count() - 1;
            }
            case CB_RESETCONTENT:
                box_->clear();
                return 0;
            case CB_GETCOUNT:
                return box_->count();
            case CB_GETCURSEL:
                return box_->currentIndex();
            case CB_SETCURSEL:
                box_->setCurrentIndex(known ? index : -1);
                return known ? index : kError;
            case CB_GETLBTEXTLEN:
                return known ? static_cast<LRESULT>(box_->itemText(index).size()) : kError;
            case CB_GETLBTEXT:
                return known ? CopyText(box_->itemText(index), reinterpret_cast<LPWSTR>(lParam), INT32_MAX) : kError;
            case CB_GETITEMDATA:
                return known ? static_cast<LRESULT>(box_->itemData(index).toLongLong()) : kError;
            case CB_SETITEMDATA:
                if (known) box_->setItemData(index, static_cast<qlonglong>(lParam));
                return known ? 0 : kError;
            case CB_SETITEMHEIGHT:
                if (index == -1) box_->setFixedHeight(std::max(0, static_cast<int>(lParam)));
                return index == -1 ? 0 : kError;
            case EM_CANUNDO:
                return box_->isEditable() && box_->lineEdit()->isUndoAvailable();
            case CB_GETEDITSEL: {
                if (!box_->isEditable()) return kError;
                const QLineEdit& edit = *box_->lineEdit();
                const int from = edit.hasSelectedText() ? edit.selectionStart() : edit.cursorPosition();
                return MAKELPARAM(from, from + static_cast<int>(edit.selectedText().size()));
            }
            case CB_SETEDITSEL: {
                if (!box_->isEditable()) return kError;
                const int size = static_cast<int>(box_->lineEdit()->text().size());
                const int from = std::min<int>(LOWORD(lParam), size), to = std::min<int>(HIWORD(lParam), size);
                box_->lineEdit()->setSelection(from, to - from);
                return TRUE;
            }
            case CB_SHOWDROPDOWN:
                index ? box_->showPopup() : box_->hidePopup();
                return TRUE;
        }
        return kOther;
    }

    // The height that a caller gives is that of the open list.
    void FitHeight() { box_->setFixedHeight(box_->sizeHint().height()); }

    DropDown* box_;
    bool quiet_ = false;
};

class ListControl final : public Control {
  public:
    explicit ListControl(const CreateRequest& request) : Control(request), list_(new Rows(request.parent->widget)) {
        list_->setUniformItemSizes(true);
        if (style & LBS_EXTENDEDSEL) list_->setSelectionMode(QAbstractItemView::ExtendedSelection);
        if (!(style & WS_BORDER) && !(exStyle & WS_EX_CLIENTEDGE)) list_->setFrameShape(QFrame::NoFrame);
        Adopt(list_, list_->viewport());
        connect(list_, &QListWidget::itemSelectionChanged, this, [this] { Tell(LBN_SELCHANGE); });
        connect(list_, &QListWidget::itemDoubleClicked, this, [this] { Tell(LBN_DBLCLK); });
    }

    LRESULT Default(UINT message, WPARAM wParam, LPARAM lParam) override {
        const int row = static_cast<int>(wParam);
        QListWidgetItem* item = list_->item(row);
        quiet_ = true;
        const LRESULT result = Item(message, row, item, wParam, lParam);
        quiet_ = false;
        return result != kOther ? result : Control::Default(message, wParam, lParam);
    }

  protected:
    UINT ColourMessage() const override { return WM_CTLCOLORLISTBOX; }
    void FocusChanged(bool in) override { Tell(in ? LBN_SETFOCUS : LBN_KILLFOCUS); }

  private:
    static constexpr LRESULT kOther = INTPTR_MIN;

    void Tell(int code) {
        if (!quiet_ && (style & LBS_NOTIFY)) Command(code);
    }

    LRESULT Item(UINT message, int row, QListWidgetItem* item, WPARAM wParam, LPARAM lParam) {
        switch (message) {
            case LB_ADDSTRING:
                list_->addItem(ToQString(reinterpret_cast<LPCWSTR>(lParam)));
                return list_->count() - 1;
            case LB_RESETCONTENT:
                list_->clear();
                return 0;
            case LB_GETCOUNT:
                return list_->count();
            case LB_GETCURSEL:
                return list_->currentItem() && list_->currentItem()->isSelected() ? list_->currentRow() : kError;
            case LB_SETCURSEL:
                list_->clearSelection();
                list_->setCurrentRow(item ? row : -1);
                return item ? row : kError;
            case LB_SETSEL:  // lParam is the row here, -1 for all
                for (int i = 0; i < list_->count(); ++i) {
                    if (lParam == -1 || lParam == i) list_->item(i)->setSelected(wParam != 0);
                }
                return 0;
            case LB_GETSEL:
                return item ? item->isSelected() : kError;
            case LB_GETSELCOUNT:
                return list_->selectedItems().size();
            case LB_GETSELITEMS: {
                int count = 0;
                for (int i = 0; i < list_->count() && count < row; ++i) {
                    if (list_->item(i)->isSelected()) reinterpret_cast<int*>(lParam)[count++] = i;
                }
                return count;
            }
            case LB_SETTOPINDEX:
                if (item) list_->scrollToItem(item, QAbstractItemView::PositionAtTop);
                return item ? 0 : kError;
            case LB_SETITEMHEIGHT:  // of all rows
                for (int i = 0; i < list_->count(); ++i)
                    list_->item(i)->setSizeHint({1, std::max(1, static_cast<int>(lParam))});
                return 0;
            case LB_ITEMFROMPOINT:
                return list_->indexAt({LOWORD(lParam), HIWORD(lParam)}).row();  // -1 below the last
            case LB_GETTEXTLEN:
                return item ? static_cast<LRESULT>(item->text().size()) : kError;
            case LB_GETTEXT:
                return item ? CopyText(item->text(), reinterpret_cast<LPWSTR>(lParam), INT32_MAX) : kError;
            case LB_GETITEMDATA:
                return item ? static_cast<LRESULT>(item->data(Qt::UserRole).toLongLong()) : kError;
            case LB_SETITEMDATA:
                if (item) item->setData(Qt::UserRole, static_cast<qlonglong>(lParam));
                return item ? 0 : kError;
        }
        return kOther;
    }

    QListWidget* list_;
    bool quiet_ = false;
};

}  // namespace

void RegisterLists() {
    RegisterControl<ComboControl>(u"COMBOBOX");
    RegisterControl<ListControl>(u"LISTBOX");
}

}  // namespace desktop
