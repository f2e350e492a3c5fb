/*
 * Finds the dialog, menu or popup list that a test should answer, reads out its texts, offers its
 * controls and looks them up by label. The lookups change nothing themselves: they return a Deed
 * whose function does the work when it is run, and an empty Deed means that nothing fitted.
 * Controls() fixes the order in which controls are counted, so the "@3" labels that are offered
 * and those that are looked up agree. lastUsed carries over from one Deed to the next and decides
 * where the search begins when several controls bear the same label. The Deeds hold plain pointers
 * to widgets, so they must run while the dialog they were found in still exists.
 */
#include "platform/ui/dialog_testing.h"

#include <QAbstractEventDispatcher>
#include <QApplication>
#include <QColorDialog>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPlainTextEdit>
#include <QPrintDialog>
#include <QPrinter>
#include <QPushButton>
#include <QRadioButton>
#include <QRegularExpression>
#include <QSlider>
#include <QSpinBox>
#include <QTreeView>
#include <algorithm>

#include "platform/ui/dialog_offers.h"
#include "platform/ui/dialogs.h"
#include "platform/ui/testing.h"
#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/modal.h"
#include "platform/ui/windows/window_object.h"

namespace desktop::testing {
namespace {

// Becomes null when the widget is destroyed. A null or a control of another dialog is not found
// among the controls, which gives place -1, and the matches then keep their order.
QPointer<QWidget> lastUsed;

// Walks the windows from the back of the list, so of several that qualify the last one wins. A
// modal dialog is told by its disabled parent, another dialog by its dialogKeys.
QWidget* OwnDialog(bool modal) {
    const std::vector<Window*>& windows = TopLevelWindows();
    const auto found = std::find_if(windows.rbegin(), windows.rend(), [modal](const Window* window) {
        return window->visible && window->enabled && window->parent &&
               (modal ? !window->parent->enabled : window->dialogKeys);
    });
    return found == windows.rend() ? nullptr : (*found)->widget.data();
}

// The order matters: a popup list opened from a modal dialog has to be answered before the dialog
// beneath it. Dialogs that leave their parent enabled do not count here, as the program is not
// waiting for them.
QWidget* Blocking() {
    if (QWidget* popup = QApplication::activePopupWidget()) return popup;
    if (QWidget* modal = Input().ModalDialog()) return modal;
    return OwnDialog(true);
}

// Falls back on a dialog that does not block its parent, so texts and controls can be found there
// too, while WaitingForUser() stays with Blocking() and ignores it.
QWidget* OpenDialog() {
    QWidget* blocking = Blocking();
    return blocking ? blocking : OwnDialog(false);
}

// ---- Labels

// A text as it counts for a comparison, from strict to lenient.
constexpr int kLeniencies = 3;
// "&Open...\tCtrl+O" becomes "Open..." at leniency 0 and "open" at 1. "Size (cm):" becomes "size
// (cm)" at 1 and "size" at 2.
QString Compared(QString text, int leniency) {
    text = text.section('\t', 0, 0).remove('&').replace(QChar(0x2026), "...").simplified();
    if (leniency >= 2 && text.indexOf(" (") > 0) text.truncate(text.indexOf(" ("));
    if (leniency == 0) return text;
    while (text.endsWith(':') || text.endsWith('.') || text.endsWith(' ')) text.chop(1);
    while (text.startsWith('.')) text.remove(0, 1);
    return text.toLower();
}

// Where the texts stand that fit best.
std::vector<qsizetype> Matches(const QStringList& texts, const QString& wanted) {
    // The first leniency that finds something ends the search: for "Save" among "Save" and
    // "Save..." the result is the first alone. The places come out in ascending order, on which
    // the binary search in Labelled() relies.
    std::vector<qsizetype> found;
    for (int leniency = 0; leniency < kLeniencies && found.empty(); ++leniency) {
        // The wanted text never loses its bracket. "Size" finds "Size (cm)" at leniency 2, but
        // "Size (mm)" does not, since its key stays "size (mm)".
        const QString key = Compared(wanted, std::min(leniency, 1));
        for (qsizetype i = 0; i < texts.size(); ++i) {
            const QStringList lines = texts[i].split('\n');  // the last line of a question is its label
            const bool fits =
                Compared(texts[i], leniency) == key || (leniency && Compared(lines.back(), leniency) == key);
            // A label such as "..." is empty from leniency 1 on and would otherwise match each
            // control that has no caption.
            if (fits && !key.isEmpty()) found.push_back(i);
        }
    }
    return found;
}

// Also true for classes derived from one of the kinds, and false for a null widget, as
// qobject_cast gives null for null.
template <class... Kinds>
bool IsOneOf(const QWidget* widget) {
    return (qobject_cast<const Kinds*>(widget) || ...);
}

bool TakesValue(const QWidget* widget) {
    return IsOneOf<QLineEdit, QPlainTextEdit, QComboBox, QSpinBox, QSlider, QAbstractItemView>(widget);
}

// Asks for the ability rather than the class, so check boxes, radio buttons and push buttons that
// stay down all count.
bool IsTick(const QWidget* widget) {
    const auto* button = qobject_cast<const QAbstractButton*>(widget);
    return button && button->isCheckable();
}

// The controls of a window in the order in which they were made, which is that of reading.
QWidgetList Controls(const QWidget* parent) {
    QWidgetList controls;
    for (QWidget* child : parent->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
        // A hidden container is skipped with all that it holds, so controls on a hidden page are
        // neither counted nor found.
        if (child->isWindow() || child->isHidden()) continue;
        // A whole control is not searched further, or the line edit inside a spin box would count
        // as a control of its own and shift the places behind it. A group box is listed and then
        // followed by its contents; a plain container gives its contents alone.
        const bool whole = TakesValue(child) || IsOneOf<QAbstractButton, QLabel>(child);
        if (whole || IsOneOf<QGroupBox>(child)) controls << child;
        if (!whole) controls << Controls(child);
    }
    return controls;
}

// A label shows "&" as a mark only when it has a buddy, so otherwise its text is left as it is.
// Fields and lists have no caption and give an empty string: they are reached by place, by id or
// through the label before them.
QString Caption(const QWidget* widget) {
    if (const auto* label = qobject_cast<const QLabel*>(widget)) {
        return label->buddy() ? WithoutMarks(label->text()) : label->text();
    }
    if (const auto* button = qobject_cast<const QAbstractButton*>(widget)) return WithoutMarks(button->text());
    const auto* group = qobject_cast<const QGroupBox*>(widget);
    return group ? WithoutMarks(group->title()) : QString();
}

// Ids count only where the dialog is itself the widget of a Window. For other dialogs the result
// is null, which callers take as "no such control".
QWidget* ById(QWidget* dialog, int id) {
    const Window* window = WindowOf(dialog);
    const Window* item = window && window->widget == dialog ? Find(GetDlgItem(window->handle, id)) : nullptr;
    return item ? item->widget.data() : nullptr;
}

// "@3" is the third control or row. Negative for any other label.
qsizetype PlaceOf(const QString& label) {
    // "@3" gives 2. Text that is no number reads as 0, so "@x" gives -1 like a label without the
    // sign.
    return label.startsWith('@') ? label.mid(1).toInt() - 1 : -1;
}

// The controls that the label may mean, the likeliest first.
QWidgetList Labelled(QWidget* dialog, const QString& label) {
    // "#12" is final: if there is no item with that id, nothing is found and captions are not
    // tried. "#abc" is no number and goes on as an ordinary caption.
    bool isId = false;
    const int id = label.startsWith('#') ? label.mid(1).toInt(&isId) : 0;
    if (isId) return ById(dialog, id) ? QWidgetList{ById(dialog, id)} : QWidgetList();
    const QWidgetList controls = Controls(dialog);
    // value() gives null for a place outside the list, so an ordinary label with its -1 passes on
    // to the captions.
    if (QWidget* placed = controls.value(PlaceOf(label))) return {placed};
    QStringList captions;
    for (const QWidget* control : controls) captions << Caption(control);
    std::vector<qsizetype> places = Matches(captions, label);
    // Starts with the first match at or after the control used last and puts the earlier ones at
    // the end. With matches at 1, 4 and 7 and the last use at 3, the order becomes 4, 7, 1.
    std::rotate(places.begin(), std::ranges::lower_bound(places, controls.indexOf(lastUsed.data())), places.end());
    QWidgetList found;
    for (const qsizetype place : places) found << controls[place];
    return found;
}

// Lists the cells row by row, with the columns of one row next to each other. It stays on the
// level below root and does not descend into the children of a tree.
QModelIndexList Cells(const QAbstractItemModel* model, const QModelIndex& root = {}) {
    QModelIndexList cells;
    const int columns = model->columnCount(root);
    for (int row = 0; row < model->rowCount(root); ++row) {
        for (int column = 0; column < columns; ++column) cells << model->index(row, column, root);
    }
    return cells;
}

// The row with a text or, where there is none, one that ends with it or holds it: rows begin with marks and folders.
QModelIndex RowWith(const QAbstractItemModel* model, const QString& text) {
    // The index returned is that of the cell whose text matched, which may be in a later column.
    // Callers that need the first column have to ask for its sibling.
    const QModelIndexList cells = Cells(model);
    QStringList texts;
    for (const QModelIndex& cell : cells) texts << cell.data().toString();
    if (const qsizetype exact = texts.indexOf(text); exact >= 0) return cells[exact];
    if (const auto found = Matches(texts, text); !found.empty()) return cells[found.front()];
    // An empty text would be held by each row, so it finds none here. Unlike in Matches(), upper
    // and lower case count in this step.
    const QStringList holding = text.isEmpty() ? QStringList() : texts.filter(text);
    for (const QString& row : holding) {
        if (row.endsWith(text)) return cells[texts.indexOf(row)];
    }
    // A text that several rows hold in their middle is ambiguous and gives an invalid index,
    // whereas of several rows ending with it the first is taken.
    return holding.size() == 1 ? cells[texts.indexOf(holding.front())] : QModelIndex();
}

QStringList Texts(QWidget* dialog) {
    QStringList texts{dialog->windowTitle()};
    if (const auto* menu = qobject_cast<const QMenu*>(dialog)) {
        for (const QAction* action : menu->actions()) texts << WithoutMarks(action->text());
    }
    for (const QWidget* control : Controls(dialog)) {
        texts << Caption(control);
        // displayText() is what can be seen, so a password field gives its masking characters and
        // not its contents.
        if (const auto* line = qobject_cast<const QLineEdit*>(control)) texts << line->displayText();
        if (const auto* area = qobject_cast<const QPlainTextEdit*>(control)) texts << area->toPlainText();
        if (const auto* combo = qobject_cast<const QComboBox*>(control)) texts << combo->currentText();
        const auto* list = qobject_cast<const QAbstractItemView*>(control);
        // The lists of a file dialog show whatever the folder holds, so they are left out of the
        // texts.
        if (!list || IsOneOf<QFileDialog>(dialog)) continue;
        for (int column = 0; IsOneOf<QTreeView>(list) && column < list->model()->columnCount(); ++column) {
            texts << list->model()->headerData(column, Qt::Horizontal).toString();
        }
        for (const QModelIndex& cell : Cells(list->model())) texts << cell.data().toString();
    }
    // Simplifying comes first, so that texts of nothing but white space are empty by the time the
    // empty ones are removed.
    for (QString& text : texts) text = text.simplified();
    texts.removeAll(QString());
    return texts;
}

// ---- Setting

Deed Using(QWidget* control, std::function<void()> use) {
    // Wraps the use of a control in what a user does before it: the focus moves there first, so
    // the control that had it learns that it was left. lastUsed is set before use() is called,
    // because that may close the dialog and destroy the control.
    return {[control, use = std::move(use)] {
        lastUsed = control;
        control->setFocus(Qt::MouseFocusReason);
        use();
    }};
}

// Three outcomes: true, false, or no value for a text other than exactly "on" or "off". Callers
// use the last to tell a tick from other settings.
std::optional<bool> OnOrOff(const QString& value) {
    return value == "on" ? std::optional(true) : value == "off" ? std::optional(false) : std::nullopt;
}

// Inserting over the selection passes through the validator of the field and can be undone,
// neither of which holds for setText().
Deed SetLine(QLineEdit* line, const QString& value) {
    if (line->isReadOnly()) return {};
    return Using(line, [line, value] {
        line->selectAll();
        line->insert(value);
    });
}

// An editable box looks for the exact text and otherwise has the value typed into it. The lenient
// search would turn "Aria" into a lone row "Arial", so it serves only the boxes with fixed rows,
// where no row means an empty Deed.
Deed SetCombo(QComboBox* combo, const QString& value) {
    const int row = combo->isEditable() ? combo->findText(value) : RowWith(combo->model(), value).row();
    if (row < 0) return combo->isEditable() ? SetLine(combo->lineEdit(), value) : Deed();
    return Using(combo, [combo, row] {
        combo->setCurrentIndex(row);
        // setCurrentIndex() does not send activated(), which stands for a choice by the user, so
        // handlers of that signal would miss the change.
        emit combo->activated(row);
    });
}

// Tries the kinds of control in turn. A control that is disabled or read-only, or a value that
// does not suit its kind, ends in an empty Deed, so the caller can try the next candidate.
Deed SetControl(QWidget* control, const QString& value) {
    if (!control->isEnabled()) return {};
    if (auto* line = qobject_cast<QLineEdit*>(control)) return SetLine(line, value);
    if (auto* combo = qobject_cast<QComboBox*>(control)) return SetCombo(combo, value);
    if (auto* area = qobject_cast<QPlainTextEdit*>(control); area && !area->isReadOnly()) {
        // A line break is given in the value as the two characters backslash and n.
        return Using(area, [area, text = QString(value).replace("\\n", "\n")] {
            area->selectAll();
            area->insertPlainText(text);
        });
    }
    if (auto* list = qobject_cast<QAbstractItemView*>(control)) {
        const QModelIndex row = RowWith(list->model(), value);
        if (!row.isValid()) return {};
        return Using(list, [list, row] {
            // Selects the whole row, even where the text was found in a later column.
            list->selectionModel()->setCurrentIndex(row,
                                                    QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        });
    }
    if (auto* button = qobject_cast<QAbstractButton*>(control); IsTick(control) && OnOrOff(value)) {
        // An option already in the wanted state only gets the focus. Otherwise click() is used,
        // which sends the same signals as a click by the user and thereby runs the handlers.
        const bool change = button->isChecked() != OnOrOff(value);
        if (change && button->isChecked() && IsOneOf<QRadioButton>(button)) return {};  // only another switches it off
        return Using(button, [button, change] { change ? button->click() : void(); });
    }
    bool isNumber = false;
    // The whole value has to be a number: "12" sets a spin box, "12 pt" gives an empty Deed.
    // setValue() keeps a number within the range of the control.
    const int number = value.toInt(&isNumber);
    if (auto* spin = qobject_cast<QSpinBox*>(control); spin && isNumber) {
        return Using(spin, [spin, number] { spin->setValue(number); });
    }
    if (auto* slider = qobject_cast<QSlider*>(control); slider && isNumber) {
        return Using(slider, [slider, number] { slider->setValue(number); });
    }
    return {};
}

// Behind a label stands its field, or radio buttons of which the value names one.
Deed SetAfter(QWidget* dialog, QWidget* labelled, const QString& value) {
    // A buddy names the field outright, so it goes before the order of the controls.
    if (const auto* label = qobject_cast<QLabel*>(labelled); label && label->buddy()) {
        return SetControl(label->buddy(), value);
    }
    const QWidgetList controls = Controls(dialog);
    for (qsizetype i = controls.indexOf(labelled) + 1; i < controls.size(); ++i) {
        QWidget* next = controls[i];
        // The search ends at the first control that is no radio button, whether or not it can take
        // the value. For "White" after a label with the buttons "Black" and "White", the first is
        // passed over and the second switched on.
        if (!IsOneOf<QRadioButton>(next)) return SetControl(next, value);
        if (!Matches({Caption(next)}, value).empty()) return SetControl(next, "on");
    }
    return {};
}

Deed TickRow(QWidget* dialog, const QString& text, bool on) {
    for (QWidget* control : Controls(dialog)) {
        auto* list = qobject_cast<QAbstractItemView*>(control);
        const QModelIndex box = list ? RowWith(list->model(), text).siblingAtColumn(0) : QModelIndex();
        // The box of a row is in its first column, wherever the text was found. For a control that
        // is no list, box is invalid and has no check state, so the test stops before it touches
        // the null list.
        if (!box.data(Qt::CheckStateRole).isValid() || !list->isEnabled()) continue;
        return Using(list, [=] { list->model()->setData(box, on ? Qt::Checked : Qt::Unchecked, Qt::CheckStateRole); });
    }
    return {};
}

// ---- Pressing

// The row of this menu that has the label, or whose submenu has.
QAction* MenuRow(const QMenu* menu, const QString& label) {
    // Places count each action, separators included, as MenuOffer() does. A disabled row at the
    // place gives null, and no other is sought.
    if (QAction* placed = menu->actions().value(PlaceOf(label))) return placed->isEnabled() ? placed : nullptr;
    QStringList texts;
    for (const QAction* action : menu->actions()) texts << action->text();
    for (const qsizetype place : Matches(texts, label)) {
        if (menu->actions()[place]->isEnabled()) return menu->actions()[place];
    }
    // Submenus are searched after the rows of this menu, so a row here wins over one of the same
    // name below. The result is the row that leads to the label and not the deep one, since a menu
    // is walked one level at a time.
    for (QAction* action : menu->actions()) {
        if (action->menu() && action->isEnabled() && MenuRow(action->menu(), label)) return action;
    }
    return nullptr;
}

Deed PressMenuRow(QMenu* menu, const QString& label) {
    QAction* row = MenuRow(menu, label);
    if (!row) return {};
    const auto choose = [menu, row] {
        menu->setActiveAction(row);
        // Where highlighting the row has already opened its submenu, Return is not needed.
        if (row->menu() && row->menu()->isVisible()) return;
        QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier);
        QCoreApplication::sendEvent(menu, &enter);
    };
    // The second value is true when the row merely leads to the label. For "Left" in the submenu
    // "Align" the row is "Align", which does not itself match, so the label is still to be pressed
    // there. Places are never marked so.
    return {choose, row->menu() && PlaceOf(label) < 0 && Matches({row->text()}, label).empty()};
}

// The open list of a combo box.
Deed PressListRow(QAbstractItemView* list, const QString& label) {
    const QModelIndex row = RowWith(list->model(), label);
    if (!row.isValid()) return {};
    // Making the row current does not choose it; the Return key does. Key() sends that to the open
    // popup, so the list must still be open when the Deed runs.
    return {[list, row] {
        list->setCurrentIndex(row);
        Key(VK_RETURN);
    }};
}

// "OK" and "Cancel" are the buttons that do so, whatever stands on them.
QWidget* ButtonInRole(QWidget* dialog, bool accept) {
    const auto* row = dialog->findChild<QDialogButtonBox*>();
    // Ids go before roles, and one of the two ids is enough to settle it: if the dialog has IDOK
    // but no IDCANCEL, "Cancel" gives null and the roles are not asked.
    if (!row || ById(dialog, IDOK) || ById(dialog, IDCANCEL)) return ById(dialog, accept ? IDOK : IDCANCEL);
    for (QAbstractButton* button : row->buttons()) {
        if (row->buttonRole(button) == (accept ? QDialogButtonBox::AcceptRole : QDialogButtonBox::RejectRole))
            return button;
    }
    return nullptr;
}

// ---- Files

QStringList Paths(const QString& text) {
    // Several paths are given in quotes. Splitting "a.png" "b.png" at the quotes leaves the names
    // at the odd places 1 and 3. A text without a leading quote is one path, spaces included. The
    // result has at least one path, so callers may use front().
    QStringList paths;
    const QStringList pieces = text.split('"');
    for (qsizetype i = 1; text.startsWith('"') && i < pieces.size(); i += 2) paths << pieces[i];
    if (paths.isEmpty()) paths << text;
    for (QString& path : paths) path = QFileInfo(path).absoluteFilePath();
    return paths;
}

// Chooses the type of a file as its user would, who saves "a.png" as a PNG picture.
void ChooseTypeOf(QFileDialog* dialog, const QString& path) {
    // The pattern must be followed by a space or a bracket, so "*.htm" is not found in "(*.html)"
    // but is in "(*.htm *.html)".
    const QString pattern = "*." + QFileInfo(path).suffix();
    const auto fits = [&](const QString& filter) {
        return filter.contains(pattern + " ", Qt::CaseInsensitive) ||
               filter.contains(pattern + ")", Qt::CaseInsensitive);
    };
    const QStringList filters = dialog->nameFilters();
    const auto filter = std::ranges::find_if(filters, fits);
    // A chosen filter that already suits the file is kept, even if an earlier one in the list
    // would suit it as well.
    if (filter != filters.end() && !fits(dialog->selectedNameFilter())) dialog->selectNameFilter(*filter);
}

Deed AnswerFileDialog(QFileDialog* dialog, const QStringList& paths) {
    // What may be answered depends on the mode: an existing folder, a file name in an existing
    // folder, or an existing file. One path that does not fit gives an empty Deed, before the
    // dialog is touched.
    const auto isPossible = [dialog](const QString& path) {
        const QFileInfo file(path);
        if (dialog->fileMode() == QFileDialog::Directory) return file.isDir();
        return dialog->fileMode() == QFileDialog::AnyFile ? !file.isDir() && file.dir().exists() : file.isFile();
    };
    auto* name = dialog->findChild<QLineEdit*>("fileNameEdit");
    if (!name || !std::ranges::all_of(paths, isPossible)) return {};
    return {[=] {
        ChooseTypeOf(dialog, paths.front());
        // Without this option accept() would ask about an existing file and open another dialog.
        dialog->setOption(QFileDialog::DontConfirmOverwrite);
        for (QAbstractItemView* list : dialog->findChildren<QAbstractItemView*>()) list->clearSelection();
        // The name is set without signals: what is typed would be completed, or replaced by the names that the lists
        // know.
        const QSignalBlocker quiet(name);
        // Several names are written as "/a" "/b", each in quotes; a single one stands bare.
        name->setText(paths.size() == 1 ? paths.front() : '"' + paths.join("\" \"") + '"');
        // accept() is protected in QFileDialog but public in QDialog. It is virtual, so the file
        // dialog's own version runs.
        static_cast<QDialog*>(dialog)->accept();
    }};
}

// ---- Offers

std::string PlaceLabel(qsizetype place) {
    // The reverse of PlaceOf(): place 2 becomes "@3", which is read back as 2.
    return "@" + std::to_string(place + 1);
}

Offer MenuOffer(const QMenu* menu) {
    Offer offer{Offer::Kind::Menu};
    const QList<QAction*> rows = menu->actions();
    for (qsizetype place = 0; place < rows.size(); ++place) {
        // Rows that cannot be chosen are left out but still counted, so the labels of the others
        // hold good in MenuRow().
        if (!rows[place]->isEnabled() || rows[place]->isSeparator()) continue;
        offer.controls.push_back(
            {.label = PlaceLabel(place), .caption = WithoutMarks(rows[place]->text()).simplified().toStdString()});
    }
    return offer;
}

Offer FileOffer(const QFileDialog* dialog) {
    if (dialog->fileMode() == QFileDialog::Directory) return {Offer::Kind::Folder};
    Offer offer{dialog->fileMode() == QFileDialog::AnyFile ? Offer::Kind::NewFile : Offer::Kind::OldFile};
    // "Pictures (*.png *.JPG)" gives ".png" and ".jpg". "*.*" gives nothing, as a letter, digit or
    // underscore must follow the dot.
    for (const auto& pattern : QRegularExpression(R"(\*(\.\w+))").globalMatch(dialog->nameFilters().join(' '))) {
        offer.extensions.push_back(pattern.captured(1).toLower().toStdString());
    }
    return offer;
}

OfferedControl Offered(const QWidget* control, qsizetype place) {
    using Kind = OfferedControl::Kind;
    OfferedControl offered{.label = PlaceLabel(place), .caption = Caption(control).simplified().toStdString()};
    const auto* combo = qobject_cast<const QComboBox*>(control);
    const auto* list = qobject_cast<const QAbstractItemView*>(control);
    // Combo boxes and lists also pass TakesValue(), so they have to be tested before it.
    if (combo || list) {
        offered.kind = Kind::List;
        for (const QModelIndex& cell : Cells(combo ? combo->model() : list->model())) {
            // One text for each row: further columns of a table are not offered.
            if (cell.column() == 0) offered.rows.push_back(cell.data().toString().simplified().toStdString());
        }
    } else if (TakesValue(control)) {
        offered.kind = IsOneOf<QSpinBox, QSlider>(control) ? Kind::Number : Kind::Text;
    } else if (IsTick(control)) {
        offered.kind = Kind::Tick;
    }
    return offered;
}

}  // namespace

// Dialogs for files, colours and printing are recognised first and offered by their kind alone,
// since FindFileAnswer() and FindSetting() answer them as a whole and not control by control.
Offer OfferOnScreen() {
    QWidget* dialog = OpenDialog();
    if (!dialog) return {};
    if (const auto* menu = qobject_cast<const QMenu*>(dialog)) return MenuOffer(menu);
    if (const auto* files = qobject_cast<const QFileDialog*>(dialog)) return FileOffer(files);
    if (IsOneOf<QColorDialog>(dialog)) return {Offer::Kind::Colour};
    if (IsOneOf<QPrintDialog>(dialog)) return {Offer::Kind::Print};
    Offer offer{Offer::Kind::Dialog};
    const QWidgetList controls = Controls(dialog);
    for (qsizetype place = 0; place < controls.size(); ++place) {
        const QWidget* control = controls[place];
        // Labels, group boxes and disabled controls are not offered, yet they count for the place,
        // as they do in Labelled().
        if (control->isEnabled() && !IsOneOf<QLabel, QGroupBox>(control)) {
            offer.controls.push_back(Offered(control, place));
        }
    }
    return offer;
}

// A dialog drawn by the desktop has no widgets to search, so this has to be called before one
// opens.
void UseOwnDialogs() {
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
}

// The handle is given only when the blocking widget is itself that of a Window; for a menu or a
// dialog of Qt's own it is null.
Waiting WaitingForUser() {
    QWidget* widget = Blocking();
    const Window* window = WindowOf(widget);
    return {widget, window && window->widget == widget ? window->handle : nullptr};
}

// Returns true when the right window already has the keyboard. Otherwise it asks for activation
// and returns false, as that may take effect only later, so callers have to try again, as
// WhenOpened() does with each poll.
bool TakeKeyboard() {
    if (QApplication::activePopupWidget()) return true;
    QWidget* active = QApplication::activeWindow();
    QWidget* wanted = Blocking();
    // With nothing blocking, a visible active window will do, whichever it is.
    if (wanted ? active == wanted : active && active->isVisible()) return true;
    if (!wanted && !TopLevelWindows().empty()) wanted = TopLevelWindows().front()->widget;
    if (wanted) wanted->activateWindow();
    return false;
}

std::string TextsOnScreen() {
    QWidget* dialog = OpenDialog();
    return dialog ? Texts(dialog).join(" | ").toStdString() : std::string();
}

// The texts are joined by spaces, so the one sought may run from one control into the next. Marks
// and extra white space are ignored on both sides, but case counts.
bool Shows(const std::string& text) {
    QWidget* dialog = OpenDialog();
    return dialog && Texts(dialog).join(' ').remove('&').simplified().contains(
                         QString::fromStdString(text).remove('&').simplified());
}

Deed FindSetting(const std::string& givenLabel, const std::string& givenValue) {
    const QString label = QString::fromStdString(givenLabel), value = QString::fromStdString(givenValue);
    QWidget* dialog = OpenDialog();
    if (!dialog) return {};
    if (auto* colours = qobject_cast<QColorDialog*>(dialog);
        colours && value.startsWith('#') && QColor(value).isValid()) {
        return {[colours, value] { colours->setCurrentColor(QColor(value)); }};
    }
    for (QWidget* control : Labelled(dialog, label)) {
        // A check box takes "on" or "off" itself. With another value, such as "12", its caption
        // serves as the label of the field behind it.
        const bool itself = TakesValue(control) || (IsTick(control) && OnOrOff(value));
        if (Deed deed = itself ? SetControl(control, value) : SetAfter(dialog, control, value); deed.run) return deed;
    }
    // As a last resort the label may be the text of a row with a box in a list, which makes sense
    // only for "on" and "off".
    return OnOrOff(value) ? TickRow(dialog, label, *OnOrOff(value)) : Deed();
}

Deed FindPress(const std::string& givenLabel) {
    const QString label = QString::fromStdString(givenLabel);
    QWidget* dialog = OpenDialog();
    if (!dialog) return {};
    if (auto* menu = qobject_cast<QMenu*>(dialog)) return PressMenuRow(menu, label);
    // An ordinary dialog may hold a list as well, so the list is answered this way only when the
    // popup itself is what is open.
    if (auto* list = dialog->findChild<QAbstractItemView*>(); list && dialog == QApplication::activePopupWidget()) {
        return PressListRow(list, label);
    }
    QWidgetList candidates = Labelled(dialog, label);
    // The button found by role comes last, so one that really bears the caption is preferred.
    if (label == "OK" || label == "Cancel") candidates << ButtonInRole(dialog, label == "OK");
    for (QWidget* control : candidates) {
        auto* button = qobject_cast<QAbstractButton*>(control);
        if (button && button->isEnabled()) return Using(button, [button] { button->click(); });
    }
    return {};
}

Deed FindFileAnswer(const std::string& path) {
    const QStringList paths = Paths(QString::fromStdString(path));
    if (auto* files = qobject_cast<QFileDialog*>(Blocking())) return AnswerFileDialog(files, paths);
    auto* print = qobject_cast<QPrintDialog*>(Blocking());
    if (!print) return {};
    return {[print, file = paths.front()] {
        print->accept();  // gives the printer what was set in the dialog
        // These two settings have to follow accept(), which would otherwise overwrite them with
        // those of the dialog.
        print->printer()->setOutputFormat(QPrinter::PdfFormat);
        print->printer()->setOutputFileName(file);
    }};
}

// The listener is the receiver of the connection, so destroying the state also ends the
// connection, and the lambda cannot run on a RestWatch that is gone.
struct RestWatch::State {
    QObject listener;
    bool rested = false;
};

RestWatch::RestWatch() : state_(std::make_unique<State>()) {
    // aboutToBlock is sent when the event loop has nothing left to do and is about to sleep. The
    // dispatcher must already exist, and the lambda holds this, so the object has to stay where it
    // is.
    QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, &state_->listener,
                     [this] { state_->rested = true; });
}

RestWatch::~RestWatch() = default;

bool RestWatch::Rested() {
    // Behind an open dialog the keys for the window wait for as long as that is there.
    const bool isDone = Input().IsEmpty() || WaitingForUser().identity;
    // The flag is cleared on each call, even when held input makes the answer false. With the
    // operands swapped, a rest from before that input was dealt with would count later.
    return std::exchange(state_->rested, false) && isDone;
}

}  // namespace desktop::testing
