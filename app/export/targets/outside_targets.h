#pragma once

#include <functional>
#include <string>

// The programs and printers outside the reader to which exports go.
namespace rireriredor::exports {

struct OfficeTargetAvailability {
    bool word = false, xpsPrinter = false;
    std::u16string oneNotePrinter = {}, enScriptPath = {};  // empty when there is none
};
OfficeTargetAvailability FindOfficeTargets();
const OfficeTargetAvailability& ProbeOfficeTargets();  // as they were found at the first call

// TR_OFFICE_FAKE=1: the exports to Word, OneNote and Evernote write files in place of calling those programs.
bool IsOfficeFakeMode();
std::u16string GetOfficeFakeFolder();  // ends with "/"

std::u16string FindEnScriptPath();

// Printer names count without their case.
bool PrinterExists(const std::u16string& name);
std::u16string FindPrinterContaining(const std::u16string& fragment);

// Asked every few milliseconds while another program works; false gives up. Without one the call just waits.
using KeepWaiting = std::function<bool()>;

}  // namespace rireriredor::exports
