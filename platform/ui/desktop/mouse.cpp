/*
 * Passes on Qt's double-click interval, in milliseconds.
 */
#include "platform/ui/mouse.h"

#include <QApplication>

UINT GetDoubleClickTime() {
    return static_cast<UINT>(QApplication::doubleClickInterval());
}
