/*
 * Sets or clears the main window's painted notice, passing empty text on as null.
 */
#include "app/shell/window/notices.h"

#include "app/shell/window/bands.h"
#include "platform/ui/notices.h"

namespace rireriredor {

void TellNotice(const std::u16string& text) {
    SetPaintedNotice(MainWindow(), text.empty() ? nullptr : text.c_str());
}

}  // namespace rireriredor
