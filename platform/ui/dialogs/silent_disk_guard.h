#pragma once

#include <QFileDialog>
#include <QPointer>
#include <QUrl>

class QCompleter;
class QLineEdit;

// Qt's own file dialog asks the disks on the window's thread, and a share whose network is gone never answers: not when
// the dialog begins there, nor when its path is typed, nor when a dialog closes that has listed the folder it lies in.
namespace desktop {

bool DoesDiskAnswer(const QString& path);
// Has to be called before a file dialog is made, which goes at once where the last one ended.
void LeaveSilentFolder();

// Lives as long as the dialog is shown, and goes before it.
class SilentDiskGuard {
  public:
    explicit SilentDiskGuard(QFileDialog& dialog);
    ~SilentDiskGuard();
    SilentDiskGuard(const SilentDiskGuard&) = delete;
    SilentDiskGuard& operator=(const SilentDiskGuard&) = delete;

    // The first of the typed paths whose disk does not answer, or nothing.
    QString SilentPath() const;
    void Watch();  // what is typed, at each change
    void Accept();

  private:
    QFileDialog& dialog_;
    QLineEdit* name_;
    QPointer<QCompleter> completer_;
    QList<QUrl> places_;
};

}  // namespace desktop
