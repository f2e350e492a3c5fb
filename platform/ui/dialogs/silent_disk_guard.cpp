/*
 * Keeps Qt's own file dialog usable while a disk does not answer, by muting the name field as long
 * as a typed path lies on such a disk. A validator set into the field calls Watch at each change;
 * Watch asks SilentPath and, when the answer turns, blocks or frees the field's signals and
 * removes or returns its completer. While they are blocked, the same object catches Enter and
 * passes it to Accept. The constructor also drops silent folders from history and sidebar, and the
 * destructor restores the sidebar and frees the field.
 */
#include "platform/ui/dialogs/silent_disk_guard.h"

#include <QAbstractItemView>
#include <QCompleter>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSettings>
#include <QValidator>
#include <algorithm>

#include "platform/base/disk_answer.h"

namespace desktop {
namespace {

// A validator hears of a change before the dialog does.
class TypingWatch final : public QValidator {
  public:
    TypingWatch(QObject* parent, SilentDiskGuard& guard) : QValidator(parent), guard_(guard) {}
    // Nothing is ever refused; the validator serves only as a hook that runs ahead of the field's
    // signals.
    State validate(QString& /*text*/, int& /*caret*/) const override {
        guard_.Watch();
        return Acceptable;
    }
    // Enter comes as a signal, too, and leads to the message that the disk is waited for.
    bool eventFilter(QObject* object, QEvent* event) override {
        // The filter steps in only while Watch has blocked the signals. At other times Enter takes
        // its usual way, and handling it here as well would accept twice.
        const bool isKey = event->type() == QEvent::KeyPress && object->signalsBlocked();
        const int key = isKey ? static_cast<const QKeyEvent*>(event)->key() : 0;
        if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
        guard_.Accept();
        return true;
    }

  private:
    SilentDiskGuard& guard_;
};

}  // namespace

bool DoesDiskAnswer(const QString& path) {
    return base::AskDisk(path.toStdString(), [] {});
}

void LeaveSilentFolder() {
    constexpr char kLastFolder[] = "FileDialog/lastVisited";
    // This is where QFileDialog itself keeps the folder it last showed. A missing entry, or one
    // that is no local file, gives an empty path and is left as it is.
    QSettings settings(QSettings::UserScope, "QtProject");
    const QString last = settings.value(kLastFolder).toUrl().toLocalFile();
    if (!last.isEmpty() && !DoesDiskAnswer(last)) {
        settings.setValue(kLastFolder, QUrl::fromLocalFile(QDir::homePath()).toString());
    }
}

SilentDiskGuard::SilentDiskGuard(QFileDialog& dialog)
    : dialog_(dialog), name_(dialog.findChild<QLineEdit*>("fileNameEdit")), places_(dialog.sidebarUrls()) {
    if (!name_) return;  // the desktop's own dialog
    completer_ = name_->completer();
    auto* watch = new TypingWatch(name_, *this);
    name_->setValidator(watch);
    name_->installEventFilter(watch);
    const std::vector<std::string> silent = base::SilentDisks();
    // The folders are asked one by one only if some disk is already known to be silent.
    if (silent.empty()) return;

    QStringList history = dialog.history();
    history.removeIf([](const QString& path) { return !DoesDiskAnswer(path); });
    dialog.setHistory(history);
    QList<QUrl> places = places_;
    // Places that are not local files stay, since no disk can be asked about them.
    places.removeIf([](const QUrl& place) { return place.isLocalFile() && !DoesDiskAnswer(place.toLocalFile()); });
    dialog.setSidebarUrls(places);
    if (auto* grid = qobject_cast<QGridLayout*>(dialog.layout())) {
        auto* note = new QLabel(&dialog);
        // The disk's name goes into the text, and as plain text no part of it can be taken for
        // markup.
        note->setTextFormat(Qt::PlainText);
        note->setWordWrap(true);
        note->setText("The disk " + QString::fromStdString(silent.front()).simplified() +
                      " does not answer. The list of files may stay empty; a file's name can be typed.");
        grid->addWidget(note, grid->rowCount(), 0, 1, grid->columnCount());
    }
}

SilentDiskGuard::~SilentDiskGuard() {
    if (!name_) return;
    // The validator is also the event filter, so deleting it ends both before the signals are
    // freed.
    delete name_->validator();
    name_->blockSignals(false);
    if (dialog_.sidebarUrls() != places_) dialog_.setSidebarUrls(places_);  // to be there the next time
    // Only with a silent disk is the model cut loose from the dialog, and then it is not deleted
    // along with it.
    if (base::SilentDisks().empty()) return;
    // Its thread may wait for that disk, and would be waited for.
    if (auto* files = dialog_.findChild<QFileSystemModel*>()) files->setParent(nullptr);
}

QString SilentDiskGuard::SilentPath() const {
    if (!name_) return {};
    // Several chosen files stand in quotation marks, which are split off here. An empty field
    // gives no names and so no silent path.
    QStringList names = name_->text().split('"', Qt::SkipEmptyParts);
    for (QString& name : names) {
        // Only the tilde is replaced, so "~/a" becomes the home folder followed by "/a". A name
        // like "~a" is taken as relative to the dialog's folder.
        if (name == "~" || name.startsWith("~/")) name.replace(0, 1, QDir::homePath());
        name = QDir::cleanPath(dialog_.directory().absoluteFilePath(name));
    }
    const auto silent = std::ranges::find_if_not(names, DoesDiskAnswer);
    return silent == names.end() ? QString() : *silent;
}

void SilentDiskGuard::Accept() {
    // QFileDialog declares accept as protected while QDialog has it public; the call is virtual
    // and still runs QFileDialog's version.
    static_cast<QDialog&>(dialog_).accept();
}

void SilentDiskGuard::Watch() {
    const bool isSilent = !SilentPath().isEmpty();
    // The blocked signals double as the memory of the last state, so the steps below run only when
    // it changes.
    if (isSilent == name_->signalsBlocked()) return;
    name_->blockSignals(isSilent);
    if (isSilent && completer_) completer_->popup()->hide();
    // The QPointer turns null if the completer has been deleted meanwhile, and the field then
    // simply gets none.
    name_->setCompleter(isSilent ? nullptr : completer_.data());
    const auto* buttons = dialog_.findChild<QDialogButtonBox*>();
    for (QAbstractButton* button : buttons&& isSilent ? buttons->buttons() : QList<QAbstractButton*>()) {
        button->setEnabled(true);  // a press tells why nothing can be opened there
    }
}

}  // namespace desktop
