// Message boxes and the desktop's own dialogs for files and colours.

#include <QColorDialog>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QGridLayout>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMessageBox>
#include <QMimeDatabase>
#include <QPushButton>
#include <QSplitter>
#include <QTimer>
#include <QTreeView>
#include <QWindow>
#include <algorithm>
#include <chrono>

#include "platform/ui/dialogs.h"
#include "platform/ui/dialogs/silent_disk_guard.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows/held_input.h"
#include "platform/ui/windows/modal.h"

using namespace desktop;

namespace {

// Lengths are written for 96 dots per inch: at 144, 16 becomes 24.
int Scaled(int length) {
    return MulDiv(length, ScreenDpi(), 96);
}

// Qt makes a message box as small as its text, which cuts the title short. Any later change of the box undoes this.
void GiveRoom(QMessageBox& box) {
    constexpr int kMargin = 16, kLeastWidth = 280, kTitleBarRoom = 100;
    auto* grid = qobject_cast<QGridLayout*>(box.layout());
    if (!grid) return;
    grid->setContentsMargins(QMargins() + Scaled(kMargin));
    grid->setVerticalSpacing(Scaled(kMargin / 2));
    const int title = box.fontMetrics().horizontalAdvance(box.windowTitle()) + Scaled(kTitleBarRoom);
    // An empty row across all columns widens the box. At 96 dots per inch a title of 300 asks for
    // 400, while one of 150 asks for 250 and gets the least width, 280. The grid owns the spacer
    // from here on.
    grid->addItem(new QSpacerItem(std::max(title, Scaled(kLeastWidth)), 0, QSizePolicy::MinimumExpanding),
                  grid->rowCount(), 0, 1, grid->columnCount());
    grid->setColumnStretch(grid->columnCount() - 1, 1);
}

}  // namespace

// The lowest four bits of the type choose the buttons, the next four the icon, and the four above
// them the default button. So 0x124 shows Yes and No with a question mark, and No is the default.
int MessageBoxW(HWND owner, LPCWSTR text, LPCWSTR title, UINT type) {
    struct Kind {
        std::vector<std::pair<QMessageBox::StandardButton, int>> buttons;
    };
    static const std::map<UINT, Kind> kKinds = {
        {MB_OK, {{{QMessageBox::Ok, IDOK}}}},
        {MB_OKCANCEL, {{{QMessageBox::Ok, IDOK}, {QMessageBox::Cancel, IDCANCEL}}}},
        {MB_YESNOCANCEL, {{{QMessageBox::Yes, IDYES}, {QMessageBox::No, IDNO}, {QMessageBox::Cancel, IDCANCEL}}}},
        {MB_YESNO, {{{QMessageBox::Yes, IDYES}, {QMessageBox::No, IDNO}}}},
        {MB_RETRYCANCEL, {{{QMessageBox::Retry, IDRETRY}, {QMessageBox::Cancel, IDCANCEL}}}}};
    static const std::map<UINT, QMessageBox::Icon> kIcons = {{MB_ICONERROR, QMessageBox::Critical},
                                                             {MB_ICONQUESTION, QMessageBox::Question},
                                                             {MB_ICONWARNING, QMessageBox::Warning},
                                                             {MB_ICONINFORMATION, QMessageBox::Information}};
    const auto kind = kKinds.find(type & 0x0F);
    // A set of buttons that is not in the table is shown as a plain OK box.
    const auto& buttons = (kind == kKinds.end() ? kKinds.at(MB_OK) : kind->second).buttons;
    ModalScope modal(owner);
    QMessageBox box(modal.Parent());
    box.setWindowTitle(ToQString(title));
    box.setTextFormat(Qt::PlainText);
    box.setText(ToQString(text));
    if (const auto icon = kIcons.find(type & 0xF0); icon != kIcons.end()) box.setIcon(icon->second);
    for (const auto& [button, id] : buttons) box.addButton(button);
    // The index is held within the row of buttons: MB_DEFBUTTON3 in a box with two buttons means
    // the second.
    box.setDefaultButton(buttons[std::min<size_t>(type >> 8 & 0x0F, buttons.size() - 1)].first);
    GiveRoom(box);
    const int chosen = RunDesktopDialog(box);
    modal.End();
    for (const auto& [button, id] : buttons) {
        if (button == chosen) return id;
    }
    // A result that matches no button gives the id of the last one, which is Cancel wherever the
    // box has it.
    return buttons.back().second;  // closed
}

// ---- Files

namespace {

// "label\0*.pdf;*.fdf\0" as "label (*.pdf *.fdf)".
QStringList Filters(LPCWSTR given) {
    QStringList filters;
    // Each turn takes a label and its patterns, and the added 1 steps over the zero behind each.
    // An empty label ends the list; a null pointer gives an empty one.
    while (given && *given) {
        QString label = ToQString(given);
        given += label.size() + 1;
        QString patterns = ToQString(given);
        given += patterns.size() + 1;
        // A label may already list its patterns. They are cut off here, as they are added again
        // below and would otherwise stand there twice.
        if (const qsizetype old = label.indexOf(" (*"); old > 0) label.truncate(old);
        // To Qt "*.*" asks for a dot in the name, so files without one would be missing from the
        // list.
        patterns.replace("*.*", "*");
        filters << label + " (" + patterns.replace(';', ' ') + ")";
    }
    return filters;
}

// The list must not be empty. "/d/a.pdf" and "/d/b.pdf" become "/d", "a.pdf" and "b.pdf", each
// ended by a zero, and one more zero. Only the first file's folder is written, so all must come
// from the same one. When the text does not fit, the buffer stays as it was.
bool Answer(OPENFILENAMEW* dialog, const QStringList& files) {
    std::u16string text = ToText(files.front());
    if (files.size() > 1) {
        text = ToText(QFileInfo(files.front()).path());
        for (const QString& file : files) text += u'\0' + ToText(QFileInfo(file).fileName());
    }
    text.append(2, u'\0');
    // A single path needs only one of the two zeros: "/d/a.pdf" with its 8 characters fits into a
    // buffer of 9.
    if (text.size() - 1 > dialog->nMaxFile) return false;
    std::copy_n(text.begin(), std::min<size_t>(text.size(), dialog->nMaxFile), dialog->lpstrFile);
    return true;
}

// The first extension of "label (*.png *.jpg)".
QString ExtensionOf(const QString& filter, const QString& otherwise) {
    // The last bracket counts, since the label may have some of its own. "Images (*.png *.jpg)"
    // gives "png"; "All (*)" names no extension and gives the other value.
    const QString patterns = filter.mid(filter.lastIndexOf('(') + 1).remove(')');
    return patterns.startsWith("*.") ? patterns.section(' ', 0, 0).mid(2) : otherwise;
}

// Qt's own reads a file whose name doesn't tell its type, and the window would wait for a disk that doesn't answer.
class TypesByName final : public QFileIconProvider {
  public:
    QIcon icon(const QFileInfo& file) const override {
        if (file.isDir()) return QFileIconProvider::icon(Folder);
        const QMimeType type = TypeOf(file);
        return QIcon::fromTheme(type.iconName(),
                                QIcon::fromTheme(type.genericIconName(), QFileIconProvider::icon(File)));
    }
    QString type(const QFileInfo& file) const override {
        return file.isDir() ? QFileDialog::tr("Folder") : TypeOf(file).comment();
    }

  private:
    static QMimeType TypeOf(const QFileInfo& file) {
        const QMimeDatabase types;
        // Only the name is looked at, never the content. A name that tells nothing counts as plain
        // bytes.
        return types.mimeTypesForFileName(file.fileName()).value(0, types.mimeTypeForName("application/octet-stream"));
    }
};

// Qt's own dialog reads quotation marks as a list of names, also where one file is to be saved: a "b".pdf would become
// b.pdf.
class FileDialog final : public QFileDialog {
  public:
    using QFileDialog::QFileDialog;

    // A path that accept or CompleteName has settled goes before Qt's own reading of the name
    // field.
    QStringList Chosen() const { return quoted_.isEmpty() ? selectedFiles() : QStringList(quoted_); }

    // The desktop's own dialog asks about the name as it was typed. An extension that is added to it can lead to
    // another file, which is asked about here. False leads back to the dialog.
    bool CompleteName(const QString& extension) {
        // With "pdf", "bill" becomes "bill.pdf". The new path is kept in quoted_, from where
        // Chosen gives it to the caller.
        QFileInfo file(Chosen().value(0));
        if (extension.isEmpty() || HasKnownExtension(file)) return true;
        file.setFile(file.filePath() + '.' + extension);
        if (file.exists() && !testOption(DontConfirmOverwrite) && !MayReplace(file)) {
            // Otherwise Chosen would go on giving the old path after the user has typed another
            // name.
            quoted_.clear();
            return false;
        }
        quoted_ = file.absoluteFilePath();
        return true;
    }

    // Gives Qt's own dialog its size, where the desktop has none: dates and the names of places would be cut short.
    void FitToScreen() {
        // The dialog does not take ownership of the provider, so it has to outlive each box.
        static TypesByName types;
        setIconProvider(&types);
        resize(QSize(Scaled(760), Scaled(480)).boundedTo(screen()->availableSize() * 0.9));
        // These are the names of widgets inside Qt's own dialog. Where they are not found, the
        // sizes are left alone.
        if (auto* halves = findChild<QSplitter*>("splitter")) halves->setSizes({Scaled(130), Scaled(610)});
        if (const auto* files = findChild<QTreeView*>("treeView")) {
            int column = 0;
            for (const int width : {225, 85, 115, 155}) files->header()->resizeSection(column++, Scaled(width));
        }
    }

    // The guard comes first, because the steps after it ask the disk and could hang. A quoted name
    // in a save dialog is then handled here: a folder is opened, an existing file is asked about
    // where the options want it, and anything else is taken as one path.
    void accept() override {
        if (const QString silent = guard_.SilentPath(); !silent.isEmpty()) return WaitForDisk(silent);
        const auto* name = findChild<QLineEdit*>("fileNameEdit");
        if (acceptMode() != AcceptSave || !name || !name->text().contains('"')) return QFileDialog::accept();
        const QFileInfo file(directory(), name->text());
        if (file.isDir()) return setDirectory(file.filePath());
        if (file.exists() && !testOption(DontConfirmOverwrite) && !MayReplace(file)) return;
        quoted_ = file.absoluteFilePath();
        // This goes past QFileDialog::accept, which would take the quotation marks apart.
        QDialog::accept();
    }

  private:
    // "Auszug 31.03.2026" has none. Whoever picks a file that is there means that one.
    bool HasKnownExtension(const QFileInfo& file) const {
        if (!file.fileName().contains('.')) return false;
        // Every filter counts, not just the selected one: "scan.jpg" stays as it is while *.png is
        // selected, if another filter has *.jpg. "*" is passed over, since it fits all names and
        // says nothing about an extension.
        const auto knows = [&](const QString& filter) {
            const QStringList patterns = filter.mid(filter.lastIndexOf('(') + 1).remove(')').split(' ');
            return std::ranges::any_of(patterns, [&](const QString& pattern) {
                return pattern != "*" && QDir::match(pattern, file.fileName());
            });
        };
        return file.exists() || std::ranges::any_of(nameFilters(), knows);
    }

    // It may only sleep: once it has answered, the choice counts.
    void WaitForDisk(const QString& path) {
        constexpr std::chrono::milliseconds kPause{100};
        QMessageBox message(QMessageBox::Information, windowTitle(),
                            "Waiting for the disk of " + path.simplified() + "...", QMessageBox::Cancel, this);
        message.setTextFormat(Qt::PlainText);
        bool isAwake = false;
        QTimer poll;
        // The timer fires while the message below is open, and closes it once the guard finds no
        // silent path. The flag tells this end from the user's Cancel.
        connect(&poll, &QTimer::timeout, &message, [&] {
            isAwake = guard_.SilentPath().isEmpty();
            if (isAwake) message.accept();
        });
        poll.start(kPause);
        RunDesktopDialog(message);
        poll.stop();
        // The whole of accept runs again, guard included, so a disk that has gone silent once more
        // leads back here.
        if (isAwake) return accept();
        auto* name = findChild<QLineEdit*>("fileNameEdit");
        // After Cancel the file dialog is still open, and the name is ready to be typed over.
        name->setFocus();
        name->selectAll();
    }

    bool MayReplace(const QFileInfo& file) {
        QMessageBox question(QMessageBox::Warning, windowTitle(), "Replace " + file.fileName() + "?",
                             QMessageBox::Yes | QMessageBox::No, this);
        question.setTextFormat(Qt::PlainText);
        question.setDefaultButton(QMessageBox::No);
        // Anything but a clear Yes keeps the file.
        return RunDesktopDialog(question) == QMessageBox::Yes;
    }

    // Empty as long as Qt's own selection counts; otherwise the one absolute path to answer with.
    QString quoted_;
    SilentDiskGuard guard_{*this};
};

enum class Wanted { OldFile, NewFile, Folder };

// Sets up the box from the caller's structure, runs it until the answer can stand, and writes the
// answer back. The structure is changed only on success, apart from nothing being promised about
// the folder the dialog was left in.
BOOL AskForFile(OPENFILENAMEW* dialog, Wanted wanted) {
    const bool save = wanted == Wanted::NewFile, folder = wanted == Wanted::Folder;
    ModalScope modal(dialog->hwndOwner);
    LeaveSilentFolder();
    FileDialog box(modal.Parent());
    box.FitToScreen();
    box.setWindowTitle(dialog->lpstrTitle ? ToQString(dialog->lpstrTitle)
                       : save             ? "Save As"
                       : folder           ? "Choose a Folder"
                                          : "Open");
    box.setAcceptMode(save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    const bool several = !save && (dialog->Flags & OFN_ALLOWMULTISELECT);
    box.setFileMode(save ? QFileDialog::AnyFile : several ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
    box.setOption(QFileDialog::DontConfirmOverwrite, !(dialog->Flags & OFN_OVERWRITEPROMPT));
    // Replaces the file mode set above, so for folders the flag for several files has no effect.
    if (folder) box.setFileMode(QFileDialog::Directory);
    box.setOption(QFileDialog::ShowDirsOnly, folder);
    const QStringList filters = Filters(folder ? nullptr : dialog->lpstrFilter);
    if (!filters.isEmpty()) {
        box.setNameFilters(filters);
        // The caller counts from 1. Both 0 and 1 mean the first filter, and 5 of 3 means the last.
        // The subtraction is done in a signed type, so 0 does not wrap round to a huge index.
        const qsizetype index = std::clamp<qsizetype>(qsizetype{dialog->nFilterIndex} - 1, 0, filters.size() - 1);
        box.selectNameFilter(filters[index]);
    }
    // Worked out anew after each run of the box, as the user may have changed the filter. The
    // selected filter's first extension wins, then lpstrDefExt, and if that is empty the first
    // filter's. With a null lpstrDefExt nothing is added.
    const auto extension = [&] {
        if (!save || !dialog->lpstrDefExt) return QString();
        const QString given = ToQString(dialog->lpstrDefExt);
        const QString usual = given.isEmpty() && !filters.isEmpty() ? ExtensionOf(filters[0], {}) : given;
        return ExtensionOf(box.selectedNameFilter(), usual);
    };
    const QString offered = dialog->lpstrFile && dialog->nMaxFile ? ToQString(dialog->lpstrFile) : QString();
    QString start = dialog->lpstrInitialDir ? ToQString(dialog->lpstrInitialDir) : QString();
    // An offered "/d/a.pdf" starts in "/d", but an offered folder is itself the start. A given
    // initial folder goes before both.
    if (start.isEmpty() && offered.contains('/')) start = folder ? offered : QFileInfo(offered).path();
    // Entering a folder reads it, so one on a disk that does not answer is passed over.
    if (!start.isEmpty() && DoesDiskAnswer(start)) box.setDirectory(start);
    if (!offered.isEmpty() && !folder) box.selectFile(QFileInfo(offered).fileName());
    bool chosen = false;
    // When the user declines to replace the file with the completed name, the same box is shown
    // again with its state kept.
    do {
        chosen = RunDesktopDialog(box) == QDialog::Accepted && !box.Chosen().isEmpty();
    } while (chosen && save && !box.CompleteName(extension()));
    modal.End();
    if (!chosen || !Answer(dialog, box.Chosen())) return FALSE;
    if (!folder) box.setDirectory(QFileInfo(box.Chosen().front()).path());  // the next one begins there
    // Back to counting from 1; a filter that is not in the list gives 0.
    if (!filters.isEmpty()) dialog->nFilterIndex = static_cast<DWORD>(filters.indexOf(box.selectedNameFilter()) + 1);
    return TRUE;
}

}  // namespace

BOOL GetOpenFileNameW(OPENFILENAMEW* dialog) {
    return AskForFile(dialog, Wanted::OldFile);
}
BOOL GetSaveFileNameW(OPENFILENAMEW* dialog) {
    return AskForFile(dialog, Wanted::NewFile);
}
BOOL GetFolderNameW(OPENFILENAMEW* dialog) {
    return AskForFile(dialog, Wanted::Folder);
}

BOOL ChooseColorW(CHOOSECOLORW* dialog) {
    constexpr int kOwn = 16;
    ModalScope modal(dialog->hwndOwner);
    QColorDialog box(modal.Parent());
    if (dialog->Flags & CC_RGBINIT) box.setCurrentColor(ToColor(dialog->rgbResult));
    // Qt keeps the custom colours for the whole program and not for each box, so the caller's are
    // put in before it runs.
    for (int i = 0; dialog->lpCustColors && i < kOwn; ++i)
        QColorDialog::setCustomColor(i, ToColor(dialog->lpCustColors[i]));
    const bool chosen = RunDesktopDialog(box) == QDialog::Accepted;
    modal.End();
    // Copied back after Cancel too: a custom colour the user has set is kept, while rgbResult
    // changes only with OK.
    for (int i = 0; dialog->lpCustColors && i < kOwn; ++i)
        dialog->lpCustColors[i] = ToColorRef(QColorDialog::customColor(i));
    if (chosen) dialog->rgbResult = ToColorRef(box.selectedColor());
    return chosen;
}
