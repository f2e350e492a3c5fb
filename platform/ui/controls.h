#pragma once

// The ready-made controls: child windows made with CreateWindowExW and one of these class names (in any case). They are
// real controls of the desktop behind their messages, with its text input, clipboard and accessibility. A parent hears
// of them through WM_COMMAND, WM_NOTIFY, WM_HSCROLL and WM_VSCROLL; subclassing works as with any window.
//
//   "BUTTON"  "STATIC"  "EDIT"  "COMBOBOX"  "LISTBOX"  "SCROLLBAR"  "msctls_trackbar32"  "SysTreeView32"
//   "SysListView32"  "tooltips_class32"

#include <functional>
#include <string>
#include <vector>

#include "platform/ui/window.h"

struct NMHDR {
    HWND hwndFrom;
    UINT_PTR idFrom;
    UINT code;
};
constexpr UINT NM_CLICK = UINT32_MAX - 1, NM_DBLCLK = UINT32_MAX - 2, NM_RETURN = UINT32_MAX - 3,
               NM_RCLICK = UINT32_MAX - 4;

// What a screen reader calls a control that has neither a text nor a label.
void SetAccessibleName(HWND control, LPCWSTR name);
// The control that has the focus in a window which paints it itself. Screen readers hear of it, and of each change.
// Null: none.
enum class PaintedRole { CheckBox, RadioButton, Button, Tab, Row };
struct PAINTEDCONTROL {
    int id;  // among those of its window
    LPCWSTR name;
    PaintedRole role;
    bool isChecked;  // or the tab that is shown
    RECT rect;       // in the window's client area
};
void SetPaintedFocus(HWND window, const PAINTEDCONTROL* control);
// All tabs that a window paints. Screen readers find them there, and hear which one is shown.
void SetPaintedTabs(HWND window, const std::vector<PAINTEDCONTROL>& tabs);
// The page that the user reads in a window which paints it. Screen readers read its text aloud, and hear of it when it
// is another one and while nothing else has the focus there.
struct PAINTEDPAGE {
    int id = 0;
    std::u16string name, text;                 // which may go on with the pages behind it
    std::vector<size_t> lines;                 // where the lines that are seen begin in the text; none: not known
    std::function<RECT(size_t line)> lineAt;   // in the window's client area
    std::function<void(size_t place)> onRead;  // so far has it been read aloud
    std::pair<size_t, size_t> selected = {};   // from and to, in the text
};
void SetPaintedPage(HWND window, const PAINTEDPAGE* page);  // null: none
bool IsScreenReaderOn();                                    // otherwise nobody asks for any of this

// ---- Buttons: WM_COMMAND with BN_CLICKED

constexpr DWORD BS_PUSHBUTTON = 0, BS_DEFPUSHBUTTON = 1, BS_CHECKBOX = 2, BS_AUTOCHECKBOX = 3, BS_GROUPBOX = 7,
                BS_AUTORADIOBUTTON = 9;
constexpr UINT BM_GETCHECK = 0x00F0, BM_SETCHECK = 0x00F1, BM_CLICK = 0x00F5;
constexpr WPARAM BST_UNCHECKED = 0, BST_CHECKED = 1;
constexpr int BN_CLICKED = 0;

// ---- Texts

constexpr DWORD SS_LEFT = 0, SS_CENTER = 1, SS_RIGHT = 2, SS_NOPREFIX = 0x0080, SS_CENTERIMAGE = 0x0200,
                SS_ENDELLIPSIS = 0x4000;

// ---- Edits. A read-only one asks for its colours with WM_CTLCOLORSTATIC. Lines are separated by "\r\n"

constexpr DWORD ES_LEFT = 0, ES_CENTER = 1, ES_RIGHT = 2, ES_MULTILINE = 0x0004, ES_PASSWORD = 0x0020,
                ES_AUTOVSCROLL = 0x0040, ES_AUTOHSCROLL = 0x0080, ES_NOHIDESEL = 0x0100, ES_READONLY = 0x0800,
                ES_WANTRETURN = 0x1000, ES_NUMBER = 0x2000;
constexpr UINT EM_GETSEL = 0x00B0, EM_SETSEL = 0x00B1, EM_SCROLLCARET = 0x00B7, EM_REPLACESEL = 0x00C2,
               EM_LIMITTEXT = 0x00C5, EM_CANUNDO = 0x00C6, EM_SETREADONLY = 0x00CF, EM_SETMARGINS = 0x00D3,
               EM_CHARFROMPOS = 0x00D7, EM_SETCUEBANNER = 0x1501;
// Our own, for several lines: lParam is a LINESPACING, in parts of pixels, so that text stands as on a page that is
// zoomed.
struct LINESPACING {
    double pitch = 0;     // the distance of the lines; 0: as the font has it
    double baseline = 0;  // of a line, below its top
    double letters = 0;   // the size of the letters
    double above = 0;     // room over the first line, for accents
    double tabs = 0;      // the distance of the columns; 0: as usual
    // How much further than usual letters and words stand apart, and how wide letters are for their height.
    double betweenLetters = 0, betweenWords = 0, width = 1;
};
// EM_MEASURELINES takes a width in wParam (0: any): the SIZE in lParam becomes the width of the widest line and their
// number.
constexpr UINT EM_SETLINESPACING = 0x15F0, EM_MEASURELINES = 0x15F1;
// A message of our own: the RECT in lParam becomes that of the caret, in the control.
constexpr UINT EM_GETCARETRECT = 0x15F3;
// A message of our own: whether the point in lParam is on the control's letters, or so near that a hand means them.
constexpr UINT EM_ISONLETTERS = 0x15F5;
// The std::vector<size_t> in lParam becomes the places where the lines begin that the control shows; a line break of
// the text counts as one character.
constexpr UINT EM_GETLINESTARTS = 0x15F4;
// A message of our own: ES_LEFT, ES_CENTER or ES_RIGHT in wParam, whatever the direction of the text.
constexpr UINT EM_SETALIGNMENT = 0x15F2;
constexpr WPARAM EC_LEFTMARGIN = 1, EC_RIGHTMARGIN = 2;
constexpr int EN_SETFOCUS = 0x0100, EN_KILLFOCUS = 0x0200, EN_CHANGE = 0x0300, EN_MAXTEXT = 0x0501;

// ---- Combo and list boxes

constexpr DWORD CBS_DROPDOWN = 2, CBS_DROPDOWNLIST = 3, CBS_AUTOHSCROLL = 0x0040;
constexpr UINT CB_GETCOUNT = 0x0146, CB_ADDSTRING = 0x0143, CB_GETCURSEL = 0x0147, CB_GETLBTEXT = 0x0148,
               CB_GETLBTEXTLEN = 0x0149, CB_RESETCONTENT = 0x014B, CB_SETCURSEL = 0x014E, CB_SHOWDROPDOWN = 0x014F,
               CB_GETITEMDATA = 0x0150, CB_SETITEMDATA = 0x0151, CB_GETEDITSEL = 0x0140, CB_SETEDITSEL = 0x0142;
constexpr UINT CB_SETITEMHEIGHT = 0x0153;  // of item -1 only: the height of the closed box, until the next WM_SETFONT
// CBN_SELENDOK follows CBN_SELCHANGE when the item was chosen from the open list.
constexpr int CBN_SELCHANGE = 1, CBN_SETFOCUS = 3, CBN_KILLFOCUS = 4, CBN_EDITCHANGE = 5, CBN_SELENDOK = 9;

constexpr DWORD LBS_NOTIFY = 0x0001, LBS_NOINTEGRALHEIGHT = 0x0100, LBS_EXTENDEDSEL = 0x0800;
constexpr UINT LB_ADDSTRING = 0x0180, LB_RESETCONTENT = 0x0184, LB_SETSEL = 0x0185, LB_SETCURSEL = 0x0186,
               LB_GETSEL = 0x0187, LB_GETCURSEL = 0x0188, LB_GETTEXT = 0x0189, LB_GETTEXTLEN = 0x018A,
               LB_GETCOUNT = 0x018B, LB_GETSELCOUNT = 0x0190, LB_GETSELITEMS = 0x0191, LB_SETTOPINDEX = 0x0197,
               LB_GETITEMDATA = 0x0199, LB_SETITEMDATA = 0x019A, LB_SETITEMHEIGHT = 0x01A0, LB_ITEMFROMPOINT = 0x01A9;
constexpr int LBN_SELCHANGE = 1, LBN_DBLCLK = 2, LBN_SETFOCUS = 4, LBN_KILLFOCUS = 5;

// ---- Scroll bars: "SCROLLBAR" windows, and the bars of a window with WS_VSCROLL or WS_HSCROLL

constexpr DWORD SBS_HORZ = 0, SBS_VERT = 1;
constexpr int SB_HORZ = 0, SB_VERT = 1, SB_CTL = 2;
constexpr int SB_LINEUP = 0, SB_LINELEFT = 0, SB_LINEDOWN = 1, SB_LINERIGHT = 1, SB_PAGEUP = 2, SB_PAGEDOWN = 3,
              SB_THUMBPOSITION = 4, SB_THUMBTRACK = 5, SB_TOP = 6, SB_BOTTOM = 7, SB_ENDSCROLL = 8;
constexpr UINT SIF_RANGE = 0x0001, SIF_PAGE = 0x0002, SIF_POS = 0x0004, SIF_DISABLENOSCROLL = 0x0008,
               SIF_TRACKPOS = 0x0010, SIF_ALL = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_TRACKPOS;
struct SCROLLINFO {
    UINT cbSize = sizeof(SCROLLINFO);
    UINT fMask = 0;
    int nMin = 0, nMax = 0;  // the last position that can be reached is nMax - nPage + 1
    UINT nPage = 0;
    int nPos = 0, nTrackPos = 0;
};
// The thumb stays where it is until the window's answer to WM_VSCROLL sets the new position.
int SetScrollInfo(HWND window, int bar, const SCROLLINFO* info, BOOL redraw);  // the position
BOOL GetScrollInfo(HWND window, int bar, SCROLLINFO* info);

// ---- Trackbar: WM_HSCROLL (WM_VSCROLL when vertical) with the codes above
// ---------------------------------------------

constexpr DWORD TBS_HORZ = 0, TBS_VERT = 0x0002, TBS_BOTH = 0x0008, TBS_NOTICKS = 0x0010;
constexpr UINT TBM_GETPOS = WM_USER, TBM_SETPOS = WM_USER + 5, TBM_SETRANGE = WM_USER + 6,
               TBM_SETRANGEMIN = WM_USER + 7, TBM_SETRANGEMAX = WM_USER + 8, TBM_SETPAGESIZE = WM_USER + 21,
               TBM_SETLINESIZE = WM_USER + 23;

// ---- Tree

using HTREEITEM = struct TreeItemHandle*;
inline const HTREEITEM TVI_ROOT = nullptr;
inline const HTREEITEM TVI_LAST = nullptr;
constexpr DWORD TVS_HASBUTTONS = 0x0001, TVS_HASLINES = 0x0002, TVS_LINESATROOT = 0x0004, TVS_EDITLABELS = 0x0008,
                TVS_DISABLEDRAGDROP = 0x0010, TVS_SHOWSELALWAYS = 0x0020, TVS_FULLROWSELECT = 0x1000;
constexpr UINT TVIF_TEXT = 0x0001, TVIF_PARAM = 0x0004, TVIF_STATE = 0x0008;
constexpr UINT TVIS_SELECTED = 0x0002, TVIS_BOLD = 0x0010, TVIS_EXPANDED = 0x0020;
struct TVITEMW {
    UINT mask = 0;
    HTREEITEM hItem = nullptr;
    UINT state = 0, stateMask = 0;
    LPWSTR pszText = nullptr;
    int cchTextMax = 0;
    LPARAM lParam = 0;
};
struct TVINSERTSTRUCTW {
    HTREEITEM hParent = nullptr;
    HTREEITEM hInsertAfter = nullptr;  // null: at the end
    TVITEMW item;
};
constexpr UINT TVM_DELETEITEM = 0x1101, TVM_EXPAND = 0x1102, TVM_GETNEXTITEM = 0x110A, TVM_SELECTITEM = 0x110B,
               TVM_ENSUREVISIBLE = 0x1114, TVM_SETBKCOLOR = 0x111D, TVM_SETTEXTCOLOR = 0x111E, TVM_INSERTITEMW = 0x1132,
               TVM_GETITEMW = 0x113E, TVM_SETITEMW = 0x113F;
constexpr WPARAM TVE_COLLAPSE = 1, TVE_EXPAND = 2;
constexpr WPARAM TVGN_ROOT = 0, TVGN_NEXT = 1, TVGN_PARENT = 3, TVGN_CHILD = 4, TVGN_CARET = 9;
constexpr UINT TVN_SELCHANGEDW = UINT32_MAX - 450, TVN_ITEMEXPANDEDW = UINT32_MAX - 454;
constexpr UINT TVC_UNKNOWN = 0, TVC_BYMOUSE = 1, TVC_BYKEYBOARD = 2;
struct NMTREEVIEWW {
    NMHDR hdr;
    UINT action;  // of TVN_SELCHANGEDW: who chose
    TVITEMW itemOld, itemNew;
};

// ---- List view (report)

constexpr DWORD LVS_REPORT = 0x0001, LVS_SINGLESEL = 0x0004, LVS_SHOWSELALWAYS = 0x0008, LVS_NOCOLUMNHEADER = 0x4000,
                LVS_NOSORTHEADER = 0x8000;
constexpr DWORD LVS_EX_GRIDLINES = 0x0001, LVS_EX_CHECKBOXES = 0x0004, LVS_EX_FULLROWSELECT = 0x0020,
                LVS_EX_DOUBLEBUFFER = 0x00010000;
constexpr UINT LVCF_FMT = 0x0001, LVCF_WIDTH = 0x0002, LVCF_TEXT = 0x0004;
constexpr int LVCFMT_LEFT = 0, LVCFMT_RIGHT = 1, LVCFMT_CENTER = 2;
struct LVCOLUMNW {
    UINT mask = 0;
    int fmt = 0, cx = 0;
    LPWSTR pszText = nullptr;
    int cchTextMax = 0, iSubItem = 0;
};
constexpr UINT LVIF_TEXT = 0x0001, LVIF_PARAM = 0x0004, LVIF_STATE = 0x0008;
constexpr UINT LVIS_FOCUSED = 0x0001, LVIS_SELECTED = 0x0002, LVIS_STATEIMAGEMASK = 0xF000;
// The state image of a check box: 0 none, 1 clear, 2 ticked.
constexpr UINT INDEXTOSTATEIMAGEMASK(UINT image) {
    return image << 12;
}
struct LVITEMW {
    UINT mask = 0;
    int iItem = 0, iSubItem = 0;
    UINT state = 0, stateMask = 0;
    LPWSTR pszText = nullptr;
    int cchTextMax = 0;
    LPARAM lParam = 0;
};
constexpr UINT LVM_SETBKCOLOR = 0x1001, LVM_GETITEMCOUNT = 0x1004, LVM_DELETEITEM = 0x1008, LVM_DELETEALLITEMS = 0x1009,
               LVM_GETNEXTITEM = 0x100C, LVM_ENSUREVISIBLE = 0x1013, LVM_SETCOLUMNWIDTH = 0x101E,
               LVM_SETTEXTCOLOR = 0x1024, LVM_SETTEXTBKCOLOR = 0x1026, LVM_SETITEMSTATE = 0x102B,
               LVM_GETITEMSTATE = 0x102C, LVM_SETEXTENDEDLISTVIEWSTYLE = 0x1036, LVM_GETITEMW = 0x104B,
               LVM_SETITEMW = 0x104C, LVM_INSERTITEMW = 0x104D, LVM_INSERTCOLUMNW = 0x1061, LVM_GETITEMTEXTW = 0x1073,
               LVM_SETITEMTEXTW = 0x1074;
constexpr LPARAM LVNI_SELECTED = 0x0002;
// Our own: screen readers say the text in lParam for that row, in place of what its columns hold.
constexpr UINT LVM_SETSPOKENTEXT = 0x15F5;
constexpr UINT LVN_ITEMCHANGED = UINT32_MAX - 100, LVN_ITEMACTIVATE = UINT32_MAX - 113;
// A double click is NM_DBLCLK, Enter on an item LVN_ITEMACTIVATE: whoever handles both acts once.
struct NMLISTVIEW {  // of LVN_ITEMCHANGED, NM_CLICK, NM_DBLCLK and NM_RCLICK; iItem is -1 beside the items
    NMHDR hdr;
    int iItem, iSubItem;
    UINT uNewState, uOldState, uChanged;
    POINT ptAction;
    LPARAM lParam;
};

// ---- Tooltips: one window holds any number of tools

constexpr DWORD TTS_ALWAYSTIP = 0x01, TTS_NOPREFIX = 0x02;
constexpr UINT TTF_IDISHWND = 0x0001, TTF_SUBCLASS = 0x0010;
struct TOOLINFOW {
    UINT cbSize = sizeof(TOOLINFOW);
    UINT uFlags = 0;
    HWND hwnd = nullptr;
    UINT_PTR uId = 0;  // with TTF_IDISHWND a child window, all of it
    RECT rect;         // in hwnd's client area
    HINSTANCE hinst = nullptr;
    LPCWSTR lpszText = nullptr;  // kept by the tooltip; "\n" begins a line
    LPARAM lParam = 0;
};
constexpr UINT TTM_SETMAXTIPWIDTH = WM_USER + 24, TTM_POP = WM_USER + 28, TTM_ADDTOOLW = WM_USER + 50,
               TTM_DELTOOLW = WM_USER + 51, TTM_NEWTOOLRECTW = WM_USER + 52, TTM_UPDATETIPTEXTW = WM_USER + 57;
