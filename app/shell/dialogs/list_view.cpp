/*
 * Shows rows of text in a report-style list view control and keeps its own copy of the cells and
 * of the rows' selection and ticks. Changes from the program go through SetRows and SetState,
 * which write the copy and then the control, with quiet_ set so that the control's echoes are
 * dropped. Changes by the user arrive as WM_NOTIFY at the parent, where a subclass procedure
 * writes them into the copy before it calls the owner's callbacks. Choice and ticks are read from
 * the copy alone. Create builds the control from the columns and options, so these come first;
 * rows may come before or after.
 */
#include "app/shell/dialogs/list_view.h"

#include <algorithm>
#include <utility>

#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "platform/base/foreign_text.h"
#include "platform/ui/controls.h"

namespace rireriredor {
namespace {

// State images count from 1; an image number of 0 means that the row has no box at all.
constexpr UINT kClear = INDEXTOSTATEIMAGEMASK(1), kTicked = INDEXTOSTATEIMAGEMASK(2);
constexpr int kTextSize = 12, kTitlePadding = 16, kLeastColumn = 60, kFrame = 2;

int TitleWidth(const ListView::Column& column, int dpi) {
    return TextWidth(column.title, ChromeFont(kTextSize, dpi)) + ScaleToDpi(kTitlePadding, dpi);
}

// A given width is only a lower bound, since the title has to fit: at 96 dpi, a width of 50 with a
// title of 80 pixels gives 80 + 16 = 96.
int ColumnWidth(const ListView::Column& column, int dpi) {
    return std::max(ScaleToDpi(column.width ? column.width : kLeastColumn, dpi), TitleWidth(column, dpi));
}

}  // namespace

struct ListView::Events {
    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR id, DWORD_PTR data);
    static void OnNotify(ListView& list, const NMLISTVIEW& event);
};

ListView::~ListView() {
    DestroyWindow(window_);
    // The parent can outlive this object, and its subclass holds a bare pointer to it.
    RemoveWindowSubclass(parent_, Events::Procedure, reinterpret_cast<UINT_PTR>(this));
}

void ListView::Create(HWND parent, int id, bool border) {
    DWORD style = border ? WS_BORDER : 0;
    if (std::ranges::all_of(columns_, [](const Column& one) { return one.title.empty(); })) style |= LVS_NOCOLUMNHEADER;
    if (!options_.several) style |= LVS_SINGLESEL;
    parent_ = parent;
    // It starts without a size; Place gives it one, and the WM_SIZE that follows fits the columns
    // again.
    window_ = CreateWindowExW(0, u"SysListView32", u"", WS_CHILD | WS_VISIBLE | WS_TABSTOP | LVS_REPORT | style, 0, 0,
                              0, 0, parent, MenuId(id), nullptr, nullptr);
    SendMessageW(window_, LVM_SETEXTENDEDLISTVIEWSTYLE, 0,
                 LVS_EX_FULLROWSELECT | (options_.ticks ? LVS_EX_CHECKBOXES : 0));
    for (size_t i = 0; i < columns_.size(); ++i) {
        LVCOLUMNW column{.mask = LVCF_TEXT | LVCF_FMT,
                         .fmt = columns_[i].right ? LVCFMT_RIGHT : LVCFMT_LEFT,
                         .pszText = columns_[i].title.data()};
        SendMessageW(window_, LVM_INSERTCOLUMNW, i, reinterpret_cast<LPARAM>(&column));
    }
    // The parent gets the list's notifications, the list its own WM_SIZE. With `this` as the id,
    // several lists under one parent each keep a subclass of their own.
    for (HWND window : {parent_, window_})
        SetWindowSubclass(window, Events::Procedure, reinterpret_cast<UINT_PTR>(this), 0);
    FitColumns();
    Fill();
}

void ListView::Place(const RECT& place, int textSize) const {
    const HFONT font = ChromeFont(textSize, static_cast<int>(GetDpiForWindow(window_)));
    SendMessageW(window_, WM_SETFONT, reinterpret_cast<WPARAM>(font), TRUE);
    MoveWindow(window_, place.left, place.top, std::max(place.right - place.left, 1),
               std::max(place.bottom - place.top, 1), TRUE);
}

void ListView::SetColumnWidth(size_t column, int width) {
    columns_[column].width = width;
    FitColumns();
}

void ListView::SetColours(COLORREF text, COLORREF ground) const {
    SendMessageW(window_, LVM_SETTEXTCOLOR, 0, static_cast<LPARAM>(text));
    SendMessageW(window_, LVM_SETBKCOLOR, 0, static_cast<LPARAM>(ground));
}

void ListView::TakeFocus() const {
    SetFocus(window_);
}

int ListView::NaturalWidth() const {
    int width = kFrame + GetSystemMetrics(SM_CXVSCROLL);
    for (const Column& column : columns_) width += ColumnWidth(column, static_cast<int>(GetDpiForWindow(window_)));
    return width;
}

// What the texts of a column take, without a heading.
int ListView::TextsWidth(size_t column) const {
    const int dpi = static_cast<int>(GetDpiForWindow(window_));
    int width = 0;
    for (const Row& row : rows_) {
        if (column < row.size()) width = std::max(width, TextWidth(row[column], ChromeFont(kTextSize, dpi)));
    }
    return width + ScaleToDpi(kTitlePadding, dpi);
}

// A column without a width gets what its texts take, or a fair share where there is not room for all; the last one
// takes what is left.
void ListView::FitColumns() const {
    RECT client;
    GetClientRect(window_, &client);
    const int dpi = static_cast<int>(GetDpiForWindow(window_));
    std::vector<int> widths;
    std::vector<std::pair<int, size_t>> wishes;  // beyond the least width
    // Room for a vertical scroll bar is held back even while none shows, so the columns still fit
    // when one appears.
    int spare = client.right - kFrame - GetSystemMetrics(SM_CXVSCROLL);
    for (size_t i = 0; i < columns_.size(); ++i) {
        widths.push_back(ColumnWidth(columns_[i], dpi));
        if (!columns_[i].width) {
            const int needed = std::max(TextsWidth(i), TitleWidth(columns_[i], dpi));
            // A column whose texts need less than the least width shrinks to them: with 60 as the
            // least, a need of 40 gives 40 and no wish, a need of 150 gives 60 and a wish of 90.
            widths[i] = std::min(widths[i], needed);
            wishes.emplace_back(needed - widths[i], i);
        }
        spare -= widths[i];
    }
    // The smallest wishes are met first, so that what they leave over goes to the larger ones.
    // With 120 to spare and wishes of 10, 50 and 100, the shares are 40, 55 and 60, and the
    // columns get 10, 50 and 60.
    std::ranges::sort(wishes);
    spare = std::max(0, spare);
    int open = static_cast<int>(wishes.size());
    for (const auto& [wish, column] : wishes) {
        const int given = std::min(wish, spare / open--);
        widths[column] += given;
        spare -= given;
    }
    // A wish proves that there is a column, so back() is valid here. A last column with a set
    // width keeps it, and the rest stays empty.
    if (!wishes.empty() && !columns_.back().width) widths.back() += spare;
    for (size_t i = 0; i < widths.size(); ++i) SendMessageW(window_, LVM_SETCOLUMNWIDTH, i, widths[i]);
}

void ListView::SetRows(std::vector<Row> rows) {
    rows_ = std::move(rows);
    // New rows start unselected and unticked, whatever stood at the same place before.
    states_.assign(rows_.size(), options_.ticks ? kClear : 0);
    Fill();
    if (window_) FitColumns();
}

void ListView::Fill() {
    // Emptying and filling the control sends notifications that would otherwise pass for the
    // user's and alter states_. The former value is put back, not false, so that calls can nest.
    const bool wasQuiet = std::exchange(quiet_, true);
    SendMessageW(window_, LVM_DELETEALLITEMS, 0, 0);
    for (size_t row = 0; row < rows_.size(); ++row) {
        LVITEMW item{.mask = LVIF_STATE,
                     .iItem = static_cast<int>(row),
                     .state = states_[row],
                     .stateMask = LVIS_SELECTED | LVIS_STATEIMAGEMASK};
        SendMessageW(window_, LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&item));
        for (const std::u16string& cell : rows_[row]) {
            std::u16string line = base::WithOwnLinesOnly(cell);  // rows are set in with blanks
            std::ranges::replace(line, u'\n', u' ');
            item.pszText = line.data();
            SendMessageW(window_, LVM_SETITEMTEXTW, row, reinterpret_cast<LPARAM>(&item));
            // Cells go in from subitem 0, which is the row's own label, to the right.
            ++item.iSubItem;
        }
    }
    quiet_ = wasQuiet;
}

// The row has to exist, as states_ is indexed unchecked. Only the bits in `mask` change: 0x2002
// (ticked, selected) with state 0x1000 and mask 0xF000 becomes 0x1002. The copy is written here
// because the notification that would do it is silenced.
void ListView::SetState(int row, UINT state, UINT mask) {
    UINT& known = states_[static_cast<size_t>(row)];
    known = (known & ~mask) | state;
    const LVITEMW item{.state = state, .stateMask = mask};
    const bool wasQuiet = std::exchange(quiet_, true);
    SendMessageW(window_, LVM_SETITEMSTATE, static_cast<WPARAM>(row), reinterpret_cast<LPARAM>(&item));
    quiet_ = wasQuiet;
}

std::vector<int> ListView::ChosenRows() const {
    std::vector<int> rows;
    for (size_t row = 0; row < states_.size(); ++row) {
        if (states_[row] & LVIS_SELECTED) rows.push_back(static_cast<int>(row));
    }
    return rows;
}

// The topmost one where several are selected, -1 where none is.
int ListView::Chosen() const {
    const std::vector<int> rows = ChosenRows();
    return rows.empty() ? -1 : rows.front();
}

// A row that doesn't exist, such as -1, just clears the selection. onChoose does not hear of
// either.
void ListView::Choose(int row) {
    for (const int other : ChosenRows()) SetState(other, 0, LVIS_SELECTED);
    if (!HasRow(row)) return;
    SetState(row, LVIS_SELECTED | LVIS_FOCUSED, LVIS_SELECTED | LVIS_FOCUSED);
    SendMessageW(window_, LVM_ENSUREVISIBLE, static_cast<WPARAM>(row), FALSE);
}

void ListView::RemoveTickBox(int row) {
    SetState(row, 0, LVIS_STATEIMAGEMASK);
}

void ListView::SetSpokenText(int row, const std::u16string& text) const {
    SendMessageW(window_, LVM_SETSPOKENTEXT, static_cast<WPARAM>(row), reinterpret_cast<LPARAM>(text.c_str()));
}

bool ListView::IsTicked(int row) const {
    return HasRow(row) && (states_[static_cast<size_t>(row)] & LVIS_STATEIMAGEMASK) == kTicked;
}

void ListView::SetTicked(int row, bool ticked) {
    if (HasRow(row)) SetState(row, ticked ? kTicked : kClear, LVIS_STATEIMAGEMASK);
}

LRESULT ListView::Events::Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR id, DWORD_PTR) {
    auto& list = *reinterpret_cast<ListView*>(id);
    if (message == WM_SIZE && window == list.window_) list.FitColumns();
    // The window is compared because the parent also gets notifications from its other controls;
    // those go on down the chain.
    if (message != WM_NOTIFY || reinterpret_cast<const NMHDR*>(lParam)->hwndFrom != list.window_) {
        return DefSubclassProc(window, message, wParam, lParam);
    }
    if (!list.quiet_) OnNotify(list, *reinterpret_cast<const NMLISTVIEW*>(lParam));
    return 0;
}

void ListView::Events::OnNotify(ListView& list, const NMLISTVIEW& event) {
    const UINT code = event.hdr.code;
    const int row = event.iItem;
    if (code == NM_RCLICK) {
        // The row is -1 for a click beside the rows, so onMenu has to expect that. The point comes
        // in the list's client area and is handed on in screen coordinates.
        POINT at = event.ptAction;
        ClientToScreen(list.window_, &at);
        if (list.onMenu) list.onMenu(row, at);
    } else if (!list.HasRow(row)) {
        return;
    } else if (code == LVN_ITEMCHANGED) {
        const bool tick = event.uNewState & LVIS_STATEIMAGEMASK;
        UINT& state = list.states_[static_cast<size_t>(row)];
        // The old image number is cleared first, as two of them would mix: 0x1002 with a new
        // 0x2000 has to give 0x2002, not 0x3002, which IsTicked would not know. The selection bit
        // survives a tick. All this is stored before the callbacks run, so that they can ask the
        // list.
        state = (state & ~(tick ? LVIS_STATEIMAGEMASK : LVIS_SELECTED)) | event.uNewState;
        if (tick && list.onTick) list.onTick(row, list.IsTicked(row));
        if ((event.uNewState & LVIS_SELECTED) && list.onChoose) list.onChoose(row);
    } else if (code == NM_CLICK) {
        if (list.onClick) list.onClick(row);
    } else if (list.onActivate) {
        list.onActivate(row);
    }
    // Runs after the event's own callback, and is told true only for an activation that no
    // onActivate was there to take.
    if (list.afterEvent) list.afterEvent(code == LVN_ITEMACTIVATE && !list.onActivate);
}

}  // namespace rireriredor
