/*
 * Turns exceptions into messages for the user. A failed command is reported at once under its
 * name; failures elsewhere reach a handler that reports them later, and each text once.
 */
#include "app/shell/failures.h"

#include <new>
#include <set>
#include <system_error>

#include "app/shell/dialogs/messages.h"
#include "app/shell/window/timers.h"
#include "platform/base/text.h"
#include "platform/ui/program.h"

namespace rireriredor {
namespace {

// Rethrows the exception to sort it by type. Other types give an empty text, so the message goes
// without a reason.
std::u16string ReasonOf(const std::exception_ptr& failure) {
    try {
        std::rethrow_exception(failure);
    } catch (const std::bad_alloc&) {
        return u"\n\nThere is not enough memory for it.";
    } catch (const std::system_error& error) {
        return u"\n\nThe system says: " + base::DecodeUtf8(error.code().message()) + u".";
    } catch (...) {
        return {};
    }
}

constexpr char16_t kRest[] = u"\n\nAll documents are still open, with your changes.";

}  // namespace

void TellOfFailure(const std::exception_ptr& failure, const std::u16string& command) {
    ReportError(command + u" could not be finished." + ReasonOf(failure) + kRest);
}

void TellOfAllFailures() {
    desktop::SetFailureHandler([](const std::exception_ptr& failure) {
        // Compared by the whole text: a second lack of memory stays silent, while a system error
        // with another reason is still told.
        static std::set<std::u16string> told;  // painting, for one, would fail again under the message
        const std::u16string text = u"Something could not be finished." + ReasonOf(failure) + kRest;
        // Put off with RunLater, so that no message box opens in the middle of the work that
        // failed.
        if (told.insert(text).second) RunLater([text] { ReportError(text); });
    });
}

void StopTellingOfFailures() {
    desktop::SetFailureHandler({});
}

}  // namespace rireriredor
