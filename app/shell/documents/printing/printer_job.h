#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/api/handles.h"

struct DeviceContext;

// Printing into an XPS file, in pictures of the pages. On the thread of the windows.
namespace rireriredor {

std::vector<std::u16string> PrinterNames();
const std::u16string& XpsPrinter();  // always there: it writes the XPS file that its job names

class PrinterJob {
  public:
    struct Paper {
        double width = 0, height = 0;  // in points
    };

    PrinterJob(const std::u16string& printer, Paper paper);
    ~PrinterJob();  // takes back what was begun and not ended
    PrinterJob(const PrinterJob&) = delete;
    PrinterJob& operator=(const PrinterJob&) = delete;

    bool IsOpen() const { return printer_ != nullptr; }
    bool Begin(const std::u16string& name, const std::u16string& file);
    void SetPaper(Paper paper);  // between pages

    enum class Outcome { Printed, LeftBlank, Refused, Failed };
    Outcome Print(tavro::Handle document, int32_t page);  // from 1
    bool End();
    static std::u16string LastError();  // why the last of these calls failed

  private:
    DeviceContext* printer_;
    bool isBegun_ = false;
};

}  // namespace rireriredor
