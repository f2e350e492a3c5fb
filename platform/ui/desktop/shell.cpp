#include "platform/ui/shell.h"

#include <QDropEvent>
#include <QFileInfo>
#include <QMimeData>
#include <QUrl>

#include "platform/base/process.h"
#include "platform/base/text.h"
#include "platform/ui/desktop/drop_files.h"
#include "platform/ui/windows/window_object.h"

namespace desktop {

QStringList LocalFiles(const QMimeData& data) {
    QStringList files;
    for (const QUrl& url : data.urls()) {
        if (!url.isLocalFile()) continue;
        // The address keeps the bytes of a name that is not UTF-8; its text does not.
        const QByteArray path = QByteArray::fromPercentEncoding(url.path(QUrl::FullyEncoded).toLatin1());
        files << QString::fromStdU16String(base::DecodePath({path.constData(), static_cast<size_t>(path.size())}));
    }
    return files;
}

bool DropFiles(Window* window, QDropEvent* event) {
    const QStringList files = LocalFiles(*event->mimeData());
    while (window && !window->acceptsFiles) window = window->IsTopLevel() ? nullptr : window->parent;
    if (!window || files.isEmpty()) {
        event->ignore();
        return true;
    }
    event->setDropAction(Qt::CopyAction);
    event->accept();
    if (event->type() == QEvent::Drop) {
        // The message is posted: opening the files may ask questions, while the other program waits for the end of the
        // drop.
        PostMessageW(window->handle, WM_DROPFILES, reinterpret_cast<WPARAM>(new DropHandle{files}), 0);
    }
    return true;
}

}  // namespace desktop

using namespace desktop;

UINT DragQueryFileW(HDROP drop, UINT file, LPWSTR name, UINT size) {
    if (!drop) return 0;
    if (file == UINT32_MAX) return static_cast<UINT>(drop->files.size());
    if (file >= static_cast<UINT>(drop->files.size())) return 0;
    const QString& path = drop->files[static_cast<qsizetype>(file)];
    return name ? static_cast<UINT>(CopyText(path, name, static_cast<int>(size))) : static_cast<UINT>(path.size());
}

void DragFinish(HDROP drop) {
    delete drop;
}

INT_PTR ShellExecuteW(HWND, LPCWSTR, LPCWSTR given, LPCWSTR, LPCWSTR, int) {
    constexpr INT_PTR kStarted = 42, kMissing = 2, kNoProgram = 31;
    constexpr std::chrono::milliseconds kTimeToFail(300);
    const QString file = ToQString(given);
    const QUrl url(file);
    const bool address = url.scheme().size() > 1 && !url.isLocalFile();
    if (!address && !QFileInfo::exists(file)) return kMissing;
    // With some viewers the opener stays as long as they run, so only a failure that comes at once can be reported.
    const QString argument = address ? file : QFileInfo(file).absoluteFilePath();
    const base::ProgramResult result = base::LaunchProgram("xdg-open", {argument.toStdString()}, kTimeToFail);
    return result.end == base::ProgramResult::End::Running || result.Succeeded() ? kStarted : kNoProgram;
}
