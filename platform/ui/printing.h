#pragma once

// Printing: a device context from the print dialog takes the same drawing calls as a window's.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/ui/types.h"

struct PRINTDLGW {
    DWORD lStructSize = sizeof(PRINTDLGW);
    HWND hwndOwner = nullptr;
    HDC hDC = nullptr;  // gets the printer's device context, to be deleted with DeleteDC
    DWORD Flags = 0;
    WORD nFromPage = 0, nToPage = 0, nMinPage = 0, nMaxPage = 0, nCopies = 1;
    // Which pages of a document with so many the user has chosen, in the order in which they are to be printed.
    std::function<std::vector<int32_t>(int32_t pageCount)> chosenPages{};
};
constexpr DWORD PD_ALLPAGES = 0, PD_SELECTION = 0x0001, PD_PAGENUMS = 0x0002, PD_NOSELECTION = 0x0004,
                PD_NOPAGENUMS = 0x0008, PD_RETURNDC = 0x0100, PD_USEDEVMODECOPIESANDCOLLATE = 0x00040000;
BOOL PrintDlgW(PRINTDLGW* dialog);  // FALSE when cancelled

// The layer's own printer, which is always there: it writes the XPS file that StartDocW names.
inline constexpr char16_t kXpsPrinter[] = u"Microsoft XPS Document Writer";
std::vector<std::u16string> EnumPrinterNames();

constexpr int DMORIENT_PORTRAIT = 1, DMORIENT_LANDSCAPE = 2;
struct DEVMODEW {
    int dmOrientation = DMORIENT_PORTRAIT;
    int dmPaperWidth = 2159, dmPaperLength = 2794;  // of the upright sheet, in tenths of a millimetre
};
// Without asking the user. Null settings leave the printer's own paper.
HDC CreateDCW(LPCWSTR driver, LPCWSTR printer, LPCWSTR port, const DEVMODEW* settings);
HDC ResetDCW(HDC dc, const DEVMODEW* settings);  // between pages

struct DOCINFOW {
    int cbSize = sizeof(DOCINFOW);
    LPCWSTR lpszDocName = nullptr;
    LPCWSTR lpszOutput = nullptr;  // a file to print into: PDF, or XPS on that printer
};
// Where the next job goes when the user has chosen to print into a PDF file. Whoever has better pages than pictures of
// them writes that file in place of the job.
struct PrintPaper {
    double width = 0, height = 0;                     // in points
    double left = 0, top = 0, right = 0, bottom = 0;  // margins
};
struct PrintFile {
    std::u16string path;  // empty for a job that goes to a printer
    int copies = 1;
    bool copyByCopy = true;  // else all copies of a page lie together
    bool isGray = false;
    std::optional<PrintPaper> paper;  // when the user has chosen one
};
PrintFile TakePrintFile(HDC dc);
// Whether the user wants wider margins than the printer needs.
BOOL HasChosenMargins(HDC dc);
// All above 0 when they worked; otherwise errno says why, as after CreateDCW.
int StartDocW(HDC dc, const DOCINFOW* info);
int StartPage(HDC dc, BOOL turned = FALSE);  // turned: what is drawn lies on its side, with the paper's height as width
int EndPage(HDC dc);
int EndDoc(HDC dc);
int AbortDoc(HDC dc);
using ABORTPROC = BOOL (*)(HDC, int);
int SetAbortProc(HDC dc, ABORTPROC procedure);  // asked whenever something was drawn on a page; FALSE ends the job
