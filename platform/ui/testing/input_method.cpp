/*
 * Sends text to the object with the focus as an input method would, either as still being composed
 * or as committed, and lets the resulting events run before it returns.
 */
#include "platform/ui/input_method_testing.h"

#include <QCoreApplication>
#include <QGuiApplication>
#include <QInputMethodEvent>

namespace desktop::testing {
namespace {

void Send(std::u16string_view composed, std::u16string_view committed) {
    const auto text = [](std::u16string_view units) {
        return QString::fromUtf16(units.data(), static_cast<qsizetype>(units.size()));
    };
    QInputMethodEvent event(text(composed), {});
    event.setCommitString(text(committed));
    if (QObject* const focus = QGuiApplication::focusObject()) QCoreApplication::sendEvent(focus, &event);
    QCoreApplication::processEvents();
}

}  // namespace

void Compose(std::u16string_view text) {
    Send(text, {});
}

void Commit(std::u16string_view text) {
    // The empty composed text ends what Compose() has begun.
    Send({}, text);
}

}  // namespace desktop::testing
