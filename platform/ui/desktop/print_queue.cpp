#include <cups/cups.h>

#include <array>
#include <fstream>

#include "platform/base/text.h"
#include "platform/ui/printing.h"

std::function<bool()> PrintServiceCheck() {
    return [server = std::string(cupsServer()), port = ippPort(), encryption = cupsEncryption()] {
        constexpr int kPatience = 2000;  // milliseconds
        http_t* service = httpConnect2(server.c_str(), port, nullptr, AF_UNSPEC, encryption, 1, kPatience, nullptr);
        // One that is stuck still takes the connection, so it is asked for something.
        const bool answers = service && httpOptions(service, "/") == 0 && httpWait(service, kPatience);
        httpClose(service);
        return answers;
    };
}

namespace {

std::u16string LastProblem() {
    const ipp_status_t status = cupsLastError();
    const char* said = cupsLastErrorString();
    const bool isGone = status == IPP_STATUS_ERROR_SERVICE_UNAVAILABLE || status == IPP_STATUS_ERROR_INTERNAL;
    // It says the same of a printer that it does not have.
    if (isGone && PrintServiceCheck()()) return u"The printer is not there any more.";
    if (isGone || !said || !*said) return u"The print service does not answer.";
    const bool isLocked = status == IPP_STATUS_ERROR_NOT_AUTHORIZED || status == IPP_STATUS_ERROR_NOT_AUTHENTICATED ||
                          status == IPP_STATUS_ERROR_CUPS_AUTHENTICATION_CANCELED;
    return isLocked ? u"The printer wants the name and password of someone who may use it." : base::DecodeUtf8(said);
}

int CreateJob(const char* printer, const char* title, const PrintChoice& choice, bool isWide) {
    constexpr const char* kLandscape = "4";  // RFC 8011, 5.2.10
    cups_option_t* options = nullptr;
    int count = 0;
    for (const auto& [name, value] : choice.options)
        count = cupsAddOption(name.c_str(), value.c_str(), count, &options);
    if (isWide) count = cupsAddOption("orientation-requested", kLandscape, count, &options);
    // The pages are laid out for the paper; any further scaling would spoil a plan.
    count = cupsAddOption("print-scaling", "none", count, &options);
    const int number = cupsCreateJob(CUPS_HTTP_DEFAULT, printer, title, count, options);
    cupsFreeOptions(count, options);
    return number;
}

}  // namespace

// Sends a job on the thread of the windows: there Qt asks for the password that a print service wants.
bool SendToPrinter(const PrintChoice& choice, const PrintJob& job, const std::function<bool()>& goOn,
                   std::u16string* problem) {
    const std::string printer = base::EncodeUtf8(choice.printer), title = base::EncodeUtf8(job.name);
    problem->clear();
    const int number = CreateJob(printer.c_str(), title.c_str(), choice, job.isWide && choice.hasSeveralOnASheet);
    if (number <= 0) {
        *problem = LastProblem();
        return false;
    }
    std::ifstream file(job.path, std::ios::binary);
    std::array<char, 1 << 16> piece;
    bool isWanted = true;
    http_status_t status =
        cupsStartDocument(CUPS_HTTP_DEFAULT, printer.c_str(), number, title.c_str(), CUPS_FORMAT_PDF, 1);
    while (status == HTTP_STATUS_CONTINUE && (isWanted = goOn()) && file.read(piece.data(), piece.size()).gcount() > 0)
        status = cupsWriteRequestData(CUPS_HTTP_DEFAULT, piece.data(), static_cast<size_t>(file.gcount()));
    const bool isSent = isWanted && status == HTTP_STATUS_CONTINUE && file.eof() &&
                        cupsFinishDocument(CUPS_HTTP_DEFAULT, printer.c_str()) < IPP_STATUS_REDIRECTION_OTHER_SITE;
    if (isSent) return true;
    if (isWanted) *problem = LastProblem();
    // A document that was begun has to be ended before the service hears anything else.
    if (!isWanted) cupsFinishDocument(CUPS_HTTP_DEFAULT, printer.c_str());
    cupsCancelJob2(CUPS_HTTP_DEFAULT, printer.c_str(), number, 1);
    return false;
}
