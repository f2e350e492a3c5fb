#pragma once

#include <cstdint>

#include "engine/api/handles.h"

namespace tavro {

// The height that a destination leads to, in its page's user space; 0 when it names only the page. Kinds as in
// TBookmarkInfo.
inline double DestinationTop(int32_t destType, const double (&destValues)[4]) {
    switch (destType) {
        case 0:
            return destValues[1];
        case 2:
        case 6:
            return destValues[0];
        case 4:
            return destValues[3];
        default:
            return 0;
    }
}

int32_t pdfBookmarkCount(Handle document);
// Returns the new bookmark's number; `parent` is another's, 0 for the top level.
int32_t pdfAddBookmark(Handle document, const char16_t* title, int32_t parent, int32_t page, int32_t open);
// The page that a bookmark leads to, 0 for none. Looks it up in the file the first time.
int32_t pdfBookmarkPage(Handle document, int32_t bookmark);

struct TBookmarkInfo {
    uint32_t structSize;
    int32_t color;  // 0x00BBGGRR
    int32_t page;   // 0 before pdfBookmarkPage has looked it up; -1 while it is deleted
    double destValues[4];
    int32_t destType;  // 0 XYZ, 1 Fit, 2 FitH, 3 FitV, 4 FitR, 5 FitB, 6 FitBH, 7 FitBV
    int32_t open;
    int32_t parent;
    int32_t style;  // 1 italic, 2 bold
    const char16_t* title;
    int32_t titleLength;
};
int32_t pdfGetBookmark(Handle document, int32_t bookmark, TBookmarkInfo* info);

}  // namespace tavro
