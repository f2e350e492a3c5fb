#pragma once

// Printing: a device context from the print dialog takes the same drawing calls as a window's.

#include "platform/ui/types.h"

struct PRINTDLGW {
    DWORD lStructSize = sizeof(PRINTDLGW);
    HWND hwndOwner = nullptr;
    HDC hDC = nullptr;  // gets the printer's device context, to be deleted with DeleteDC
    DWORD Flags = 0;    // gets PD_PAGENUMS when the user gave a range
    WORD nFromPage = 0, nToPage = 0, nMinPage = 0, nMaxPage = 0, nCopies = 1;
};
constexpr DWORD PD_ALLPAGES = 0, PD_SELECTION = 0x0001, PD_PAGENUMS = 0x0002, PD_NOSELECTION = 0x0004,
                PD_RETURNDC = 0x0100, PD_USEDEVMODECOPIESANDCOLLATE = 0x00040000;
BOOL PrintDlgW(PRINTDLGW* dialog);  // FALSE when cancelled

struct DOCINFOW {
    int cbSize = sizeof(DOCINFOW);
    LPCWSTR lpszDocName = nullptr;
    LPCWSTR lpszOutput = nullptr;  // a PDF file to print into
};
// All above 0 when they worked.
int StartDocW(HDC dc, const DOCINFOW* info);
int StartPage(HDC dc);
int EndPage(HDC dc);
int EndDoc(HDC dc);
int AbortDoc(HDC dc);
using ABORTPROC = BOOL (*)(HDC, int);
int SetAbortProc(HDC dc, ABORTPROC procedure);  // asked whenever something was drawn on a page; FALSE ends the job
