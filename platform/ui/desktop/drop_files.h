#pragma once

#include <QStringList>

class QDropEvent;
class QMimeData;

struct DropHandle {
    QStringList files;
};

namespace desktop {

class Window;

QStringList LocalFiles(const QMimeData& data);

// A drag over a window, or its drop. True when the window, or one it lies in, takes files.
bool DropFiles(Window* window, QDropEvent* event);

}  // namespace desktop
