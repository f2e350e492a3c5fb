#pragma once

// Printing: the desktop's dialog, the printers' queues, and a printer of the layer's own that writes XPS files.

#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/ui/types.h"

struct PrintPaper {
    double width = 0, height = 0;                     // in points
    double left = 0, top = 0, right = 0, bottom = 0;  // margins: those that the printer needs, or the chosen ones
    bool hasChosenMargins = false;
};

// How the user wants to have things printed, for any number of jobs.
struct PrintChoice {
    std::u16string printer;  // empty when it goes into a PDF file
    std::u16string file;
    bool isFileTaken = false;  // by an earlier job
    bool namesFiles = false;   // each job's file after the job, in the folder of `file`
    // What the print system does with the pages: copies, duplex, grey, several pages a sheet. Names and values are its
    // own.
    std::vector<std::pair<std::string, std::string>> options;
    int copies = 1;                   // in a file, which has nobody else to make them
    bool copyByCopy = true;           // else all copies of a page lie together
    bool isGray = false;              // in a file
    bool hasSeveralOnASheet = false;  // the print system lays them out
    std::optional<PrintPaper> paper;  // none: each page keeps its size
    // Which pages of a document with so many, in the order in which they are to be printed.
    std::function<std::vector<int32_t>(int32_t pageCount)> pages;
};

// Tells, on any thread, whether the print service of this one answers within two seconds.
std::function<bool()> PrintServiceCheck();
// Shows the dialog; nothing when the user gave up. Without a number of pages, for several documents, it asks for none.
// `file` is offered as the name of a PDF file. Where files are all there is, nobody asks the service for printers.
enum class PrintTargets { PrintersAndFiles, FilesAlone };
std::optional<PrintChoice> AskHowToPrint(HWND owner, int pageCount = 0, const std::u16string& file = u"print.pdf",
                                         PrintTargets targets = PrintTargets::PrintersAndFiles);
// How a printer is set up, without asking the user.
PrintChoice UsualPrintChoice(const std::u16string& printer);

struct PrintJob {
    std::u16string name;
    std::string path;     // of a PDF file whose pages are laid out for the paper
    bool isWide = false;  // several of its pages on a sheet are put in their order as on a wide one
};
// Hands a job to a printer's queue. `goOn` is asked between its pieces. False when it said no, or with the reason in
// the user's words; then no job is left behind. Passwords are asked for.
bool SendToPrinter(const PrintChoice& choice, const PrintJob& job, const std::function<bool()>& goOn,
                   std::u16string* problem);

// The layer's own printer, which is always there and takes the drawing calls of a window's device context.
inline constexpr char16_t kXpsPrinter[] = u"Microsoft XPS Document Writer";
std::vector<std::u16string> EnumPrinterNames();  // the queues too

constexpr int DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2;
struct DEVMODEW {
    int dmOrientation = DMORIENT_PORTRAIT;
    int dmPaperWidth = 2159, dmPaperLength = 2794;  // of the upright sheet, in tenths of a millimetre
};
struct DOCINFOW {
    int cbSize = sizeof(DOCINFOW);
    LPCWSTR lpszDocName = nullptr;
    LPCWSTR lpszOutput = nullptr;  // the file to print into
};
HDC CreateDCW(LPCWSTR driver, LPCWSTR printer, LPCWSTR port, const DEVMODEW* settings);
HDC ResetDCW(HDC dc, const DEVMODEW* settings);  // between pages
// All above 0 when they worked; otherwise errno says why, as after CreateDCW.
int StartDocW(HDC dc, const DOCINFOW* info);
int StartPage(HDC dc);
int EndPage(HDC dc);
int EndDoc(HDC dc);
int AbortDoc(HDC dc);
