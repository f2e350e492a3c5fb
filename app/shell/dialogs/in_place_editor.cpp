/*
 * Lets the user edit a value on the page in a text, list or combo box control, which sits in a
 * frame window inside the main window. Open ends any earlier editor, creates both windows and
 * notes the first state in opened_. Events::OfControl and Events::OfFrame then handle the input
 * and mostly ask for an end by posting kEndMessage. End takes the result, offers it to accept,
 * destroys the windows and calls onClose. While the editor fills or closes its own control, busy_
 * keeps the notices this causes from counting as the user's changes or as a reason to end.
 */
#include "app/shell/dialogs/in_place_editor.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/chrome/control_input.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/child_window.h"
#include "app/shell/window/input.h"
#include "app/shell/window/window_input.h"
#include "platform/ui/controls.h"
#include "platform/ui/gdi.h"
#include "platform/ui/mouse.h"

namespace rireriredor {
namespace {

using Kind = InPlaceEditor::Kind;

constexpr char16_t kFrameClass[] = u"RirerIredorInPlaceEditor";
// Posted to the frame, so that no editor ends while its control still handles an event. Where LeavesToPage ends one,
// the control doesn't.
constexpr UINT kEndMessage = WM_USER, kDropDownMessage = WM_USER + 1;
constexpr int kBorder = 1, kCaretRoom = 6;

DWORD ControlStyle(const InPlaceEditor::Request& request) {
    switch (request.kind) {
        case Kind::Line:
            return ES_AUTOHSCROLL | (request.masked ? ES_PASSWORD : 0);
        case Kind::Lines:
            return ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN;
        case Kind::Choice:
            return CBS_DROPDOWNLIST;
        case Kind::Combo:
            return CBS_DROPDOWN;
        default:
            return WS_VSCROLL | LBS_NOTIFY | (request.kind == Kind::MultiList ? LBS_EXTENDEDSEL : 0);
    }
}

// On the page the accents of the first line stand out of its box.
int RoomForAccents(const InPlaceEditor::Font& font) {
    constexpr double kTallestLetter = 1.2;
    // Letters of 20 pixels, a baseline at 16 and a margin of 2 give 24 - 16 - 2 = 6.
    return std::max(
        0, static_cast<int>(std::ceil(kTallestLetter * font.letterPixels - font.baselinePixels)) - font.margin);
}

}  // namespace

struct InPlaceEditor::Events {
    static LRESULT OfFrame(HWND window, UINT message, WPARAM wParam, LPARAM lParam);
    static LRESULT OfControl(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR data);
};

// Drops the text: neither accept nor onClose is called.
InPlaceEditor::~InPlaceEditor() {
    Destroy();
}

bool InPlaceEditor::IsOpen() const {
    return IsWindow(control_);
}

// False when the editor before doesn't end, because it is busy or its result was refused, or when
// no frame can be made; `request` is then not taken over.
bool InPlaceEditor::Open(Request request) {
    if (!Commit()) return false;
    WNDCLASSEXW type;
    type.style = CS_HREDRAW | CS_VREDRAW;
    type.lpfnWndProc = Events::OfFrame;
    type.lpszClassName = kFrameClass;
    RegisterClassExW(&type);
    frame_ = CreateWindowExW(0, kFrameClass, u"", WS_CHILD, 0, 0, 0, 0, MainWindow(), nullptr, nullptr, nullptr);
    if (!frame_) return false;
    SetWindowLongPtrW(frame_, GWLP_USERDATA, reinterpret_cast<LONG_PTR>(this));
    request_ = std::move(request);
    // Place looks for the caret only in an editor that isn't begun, and that needs opened_, which
    // isn't filled yet. So the editor counts as begun until the set-up is over.
    isBegun_ = true;
    leastSize_ = {request_.box.right - request_.box.left, request_.box.bottom - request_.box.top};
    busy_ = true;
    CreateControl();
    PassOnShortcuts(control_, MainWindow());
    SetWindowSubclass(control_, Events::OfControl, 0, reinterpret_cast<DWORD_PTR>(this));
    SetLook(request_.font, request_.colour, request_.background);
    ShowWindow(frame_, SW_SHOWNA);
    if (IsList()) SendMessageW(control_, LB_SETTOPINDEX, static_cast<WPARAM>(request_.firstRow), 0);
    if (IsKeyboardLentTo(GetFocus())) {
        HoldKeyboard(control_);  // which comes from there
    } else {
        SetFocus(control_);
    }
    const int length = GetWindowTextLengthW(control_);
    Select({request_.selectAll ? 0 : length, length});
    // Read back from the control, not taken from the request, so that `changed` later compares
    // like with like.
    opened_ = Current(Ending::Asked);
    // With canBegin, the first key still decides whether the keyboard is for the text or for the
    // page.
    isBegun_ = !request_.canBegin;
    busy_ = false;
    // Comes last, as it may call onChange, which may end this editor or open another.
    if (request_.click) Click(*request_.click);
    return true;
}

// `at` is in the main window's coordinates. A point left of the control or above it, as on the
// frame's edge, counts as its first pixel.
void InPlaceEditor::Click(POINT at) {
    MapWindowPoints(MainWindow(), control_, &at, 1);
    const LPARAM place = MAKELPARAM(std::max(at.x, 0), std::max(at.y, 0));
    if (IsText()) {
        const LRESULT caret = SendMessageW(control_, EM_CHARFROMPOS, 0, place);
        SendMessageW(control_, EM_SETSEL, static_cast<WPARAM>(caret), caret);
    } else if (!IsList()) {
        PostMessageW(frame_, kDropDownMessage, 0, 0);
    } else if (const LRESULT row = SendMessageW(control_, LB_ITEMFROMPOINT, 0, place); row >= 0) {
        const bool adds = request_.kind == Kind::MultiList && GetKeyState(VK_CONTROL) < 0;
        const bool isChosen = SendMessageW(control_, LB_GETSEL, static_cast<WPARAM>(row), 0) > 0;
        if (adds) {
            SendMessageW(control_, LB_SETSEL, !isChosen, row);
        } else {
            SendMessageW(control_, LB_SETCURSEL, static_cast<WPARAM>(row), 0);
        }
        // A selection made by message sends no LBN_SELCHANGE, so the change is reported here.
        OnChange();
    }
}

void InPlaceEditor::CreateControl() {
    const char16_t* className = IsText() ? u"EDIT" : IsList() ? u"LISTBOX" : u"COMBOBOX";
    control_ = CreateWindowExW(0, className, u"", WS_CHILD | WS_VISIBLE | ControlStyle(request_), 0, 0, 0, 0, frame_,
                               MenuId(request_.id), nullptr, nullptr);
    SetAccessibleName(control_, request_.name.c_str());
    for (const std::u16string& item : request_.items) {
        SendMessageW(control_, IsList() ? LB_ADDSTRING : CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(item.c_str()));
    }
    if (IsList() && request_.rowHeight) SendMessageW(control_, LB_SETITEMHEIGHT, 0, request_.rowHeight);
    SetWindowTextW(control_, request_.text.c_str());
    SetAlign(request_.align);
    // Comes after the text, since choosing an item puts its text into a combo box; with nothing
    // chosen the text of the request stays.
    Choose(request_.chosen);
    if (IsText() && request_.limit) {  // a text that is longer already is not cut
        const int limit = std::max(request_.limit, static_cast<int>(request_.text.size()));
        SendMessageW(control_, EM_LIMITTEXT, static_cast<WPARAM>(limit), 0);
    }
}

void InPlaceEditor::Choose(const std::vector<int>& chosen) const {
    for (const int index : chosen) {
        if (request_.kind == Kind::MultiList) {
            SendMessageW(control_, LB_SETSEL, TRUE, index);
        } else {
            SendMessageW(control_, IsList() ? LB_SETCURSEL : CB_SETCURSEL, static_cast<WPARAM>(index), 0);
        }
    }
}

// Replaces the content without calling onChange, hence busy_, which goes back to its old value
// because it may have been set already. `caret` counts in `text` and must not pass its end,
// whatever the kind.
void InPlaceEditor::SetContent(const std::u16string& text, const std::vector<int>& chosen, size_t caret) {
    if (!IsOpen()) return;
    const bool wasBusy = std::exchange(busy_, true);
    if (request_.kind == Kind::MultiList) {
        SendMessageW(control_, LB_SETSEL, FALSE, -1);
    } else if (!IsText()) {
        SendMessageW(control_, IsList() ? LB_SETCURSEL : CB_SETCURSEL, static_cast<WPARAM>(-1), 0);
    }
    if (!IsList()) SetWindowTextW(control_, text.c_str());
    Choose(chosen);
    // Where there are lines, the control counts two characters for the end of each.
    const size_t ends =
        static_cast<size_t>(std::count(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(caret), u'\n'));
    // For ab, a line end and cd, a caret of 4 lies behind one end and becomes 5.
    if (request_.kind == Kind::Lines) caret += ends;
    if (IsText()) SendMessageW(control_, EM_SETSEL, caret, static_cast<LPARAM>(caret));
    busy_ = wasBusy;
}

InPlaceEditor::Selection InPlaceEditor::Selected() const {
    DWORD from = 0, to = 0;
    if (IsText()) {
        SendMessageW(control_, EM_GETSEL, reinterpret_cast<WPARAM>(&from), reinterpret_cast<LPARAM>(&to));
    } else if (request_.kind == Kind::Combo) {
        const LRESULT selected = SendMessageW(control_, CB_GETEDITSEL, 0, 0);
        from = LOWORD(selected), to = HIWORD(selected);
    }
    return {static_cast<int>(from), static_cast<int>(to)};
}

void InPlaceEditor::Select(Selection selection) const {
    const auto [from, to] = selection;
    if (IsText()) SendMessageW(control_, EM_SETSEL, static_cast<WPARAM>(from), to);
    if (request_.kind == Kind::Combo) SendMessageW(control_, CB_SETEDITSEL, 0, MAKELPARAM(from, to));
}

void InPlaceEditor::Type(char16_t unit) const {
    SendMessageW(control_, WM_CHAR, unit, 1);
}

// For work that takes the focus for a while: as busy_ is set, End refuses and a lost focus posts
// no end. The focus is put back only if the control had it before.
void InPlaceEditor::StayOpenFor(const std::function<void()>& work) {
    const bool wasBusy = std::exchange(busy_, true), hadFocus = GetFocus() == control_;  // not its open list
    work();
    busy_ = wasBusy;
    if (IsOpen() && hadFocus && GetFocus() != control_) SetFocus(control_);
}

// HasLostKeyboard reads the flag: a disabled main window then doesn't count as leaving an editor
// that isn't begun.
void InPlaceEditor::AskAboutText(const std::function<void()>& ask) {
    const bool wasMeant = std::exchange(isTextMeant_, true);
    ask();
    isTextMeant_ = wasMeant;
}

void InPlaceEditor::SetLook(const Font& font, COLORREF colour, COLORREF background) {
    if (!IsOpen()) return;
    request_.font = font;
    request_.colour = colour;
    request_.background = background;
    // A height of 0 would ask for a default size, hence at least 1. The old font is deleted
    // further down, when the control has got the new one, because it draws with the old one until
    // then.
    const HFONT old = std::exchange(
        font_, CreateFontW(-std::max(font.pixels, 1), 0, 0, 0, font.bold ? FW_BOLD : FW_NORMAL, font.italic,
                           font.underline, font.strikeOut, DEFAULT_CHARSET, OUT_DEFAULT_PRECIS, CLIP_DEFAULT_PRECIS,
                           CLEARTYPE_QUALITY, DEFAULT_PITCH, font.face.c_str()));
    SendMessageW(control_, WM_SETFONT, reinterpret_cast<WPARAM>(font_), TRUE);
    if (request_.kind == Kind::Lines) {
        SendMessageW(control_, EM_SETMARGINS, EC_LEFTMARGIN, font.margin);
        // Place raises the box by the same room for accents, so that the first line does not sink
        // by it.
        const LINESPACING spacing{
            font.linePixels, font.baselinePixels, font.letterPixels, static_cast<double>(RoomForAccents(font)),
            font.tabPixels,  font.betweenLetters, font.betweenWords, font.width};
        SendMessageW(control_, EM_SETLINESPACING, 0, reinterpret_cast<LPARAM>(&spacing));
    }
    DeleteObject(old);
    DeleteObject(std::exchange(brush_, CreateSolidBrush(background)));
    InvalidateRect(control_, nullptr, TRUE);
    Grow();
    Place();
}

void InPlaceEditor::SetAlign(Align align) {
    request_.align = align;
    const DWORD side = align == Align::Centre ? ES_CENTER : align == Align::Right ? ES_RIGHT : ES_LEFT;
    if (IsText()) SendMessageW(control_, EM_SETALIGNMENT, side, 0);
}

RECT InPlaceEditor::Caret() const {
    RECT caret;
    SendMessageW(control_, EM_GETCARETRECT, 0, reinterpret_cast<LPARAM>(&caret));
    MapWindowPoints(control_, MainWindow(), &caret);
    return caret;
}

void InPlaceEditor::Move(const RECT& box, const RECT& area, const RECT& room) {
    const bool isThere = EqualRect(&box, &request_.box) && EqualRect(&area, &request_.area);
    if (!IsOpen() || (isThere && EqualRect(&room, &request_.room))) return;
    const RECT& old = request_.box;
    const SIZE size{box.right - box.left, box.bottom - box.top};
    // Has to be compared before request_.box is overwritten, since `old` refers to it. A box that
    // is only moved keeps its least size: opened at 100 and grown to 160, it can still shrink to
    // 100, while a move with a width of 120 makes that the least.
    if (size.cx != old.right - old.left || size.cy != old.bottom - old.top) leastSize_ = size;
    request_.box = box;
    request_.area = area;
    request_.room = room;
    Grow();
    Place();
}

// Sizes the box to its text, from leastSize_ up to the limits. Text aligned to the right keeps its
// right edge and grows to the left.
void InPlaceEditor::Grow() {
    if (!request_.grows || !IsText()) return;
    RECT& box = request_.box;
    const int margin = request_.font.margin, edges = 2 * (kBorder + margin);
    const bool growsLeft = request_.align == Align::Right;
    const RECT& limits = IsRectEmpty(&request_.room) ? request_.area : request_.room;
    const LONG span = growsLeft ? box.right - limits.left : limits.right - box.left;
    // With the box at 300, a limit at 500 and a margin of 2, 200 - 6 - 6 = 188 is left for the
    // text; lines that fill it bring the box to 500 exactly.
    const int room = std::max(span, leastSize_.cx) - edges - kCaretRoom;
    const std::u16string text = WindowText(control_) + u" ";  // an empty last line counts
    const HDC dc = GetDC(nullptr);
    SelectObject(dc, font_);
    RECT needed;
    DrawTextW(dc, text.c_str(), -1, &needed, DT_CALCRECT | DT_NOPREFIX | DT_EXPANDTABS);
    if (needed.right > room && request_.kind == Kind::Lines) {
        needed = {0, 0, room, 0};
        DrawTextW(dc, text.c_str(), -1, &needed, DT_CALCRECT | DT_NOPREFIX | DT_EXPANDTABS | DT_WORDBREAK);
        needed.right = room;
    }
    if (const double pitch = request_.font.linePixels; pitch > 0) {
        RECT line;
        DrawTextW(dc, u"x", -1, &line, DT_CALCRECT | DT_NOPREFIX);
        SIZE lines;
        SendMessageW(control_, EM_MEASURELINES, 0, reinterpret_cast<LPARAM>(&lines));
        if (lines.cx > room)
            SendMessageW(control_, EM_MEASURELINES, static_cast<WPARAM>(room), reinterpret_cast<LPARAM>(&lines));
        // Adds to the pitches of all lines what the height of a letter's line has over one pitch:
        // 3 lines at 14.5 and a height of 18 give 44 + 4 = 48.
        needed = {0, 0, std::min(static_cast<int>(lines.cx), room),
                  static_cast<int>(std::ceil(lines.cy * pitch)) + std::max(line.bottom - static_cast<int>(pitch), 0)};
    }
    ReleaseDC(nullptr, dc);
    const int width = std::max(leastSize_.cx, std::min(needed.right, room) + edges + kCaretRoom);
    growsLeft ? box.left = box.right - width : box.right = box.left + width;
    box.bottom =
        box.top + std::max(leastSize_.cy, std::min(needed.bottom + edges + margin, request_.area.bottom - box.top));
}

// The frame covers only the part of the box inside the area, while the control keeps its full size
// and is clipped by the frame. With the box at 90 and the area at 100, the frame starts at 100 and
// the control at -9 in it.
void InPlaceEditor::Place() const {
    RECT box = request_.box;
    if (request_.kind == Kind::Lines) box.top -= RoomForAccents(request_.font);
    RECT shown = box;
    if (!IsRectEmpty(&request_.area)) IntersectRect(&shown, &box, &request_.area);
    const int height = box.bottom - box.top - 2 * kBorder;
    // A combo box takes the height of its field from this message, not from MoveWindow.
    if (!IsText() && !IsList()) SendMessageW(control_, CB_SETITEMHEIGHT, static_cast<WPARAM>(-1), height);
    const auto show = [&](const RECT& part) {
        MoveWindow(frame_, part.left, part.top, part.right - part.left, part.bottom - part.top, TRUE);
        MoveWindow(control_, box.left - part.left + kBorder, box.top - part.top + kBorder,
                   box.right - box.left - 2 * kBorder, height, TRUE);
    };
    show(shown);
    // The first call has to come before, as the caret is looked up where the control now stands.
    // An empty frame hides the control but leaves it its focus and its place in the main window,
    // so that a later Place can find the caret in view again.
    if (!isBegun_ && !IsCaretInView()) show({});  // a caret that is seen takes letters
}

InPlaceEditor::Result InPlaceEditor::Current(Ending ending) const {
    Result result{ending, IsList() ? u"" : WindowText(control_), {}, false, request_.box, {}};
    if (request_.kind == Kind::Lines)
        SendMessageW(control_, EM_GETLINESTARTS, 0, reinterpret_cast<LPARAM>(&result.lineStarts));
    for (size_t i = 0; IsList() && i < request_.items.size(); ++i) {
        if (SendMessageW(control_, LB_GETSEL, i, 0) > 0) result.chosen.push_back(static_cast<int>(i));
    }
    if (!IsText() && !IsList()) {
        const LRESULT index = SendMessageW(control_, CB_GETCURSEL, 0, 0);
        // The combo box can still report the item once chosen after its text was typed over, so
        // the item counts only while the texts are the same.
        const bool notTypedOver = index >= 0 && request_.items[static_cast<size_t>(index)] == result.text;
        if (notTypedOver) result.chosen = {static_cast<int>(index)};
    }
    result.changed = result.text != opened_.text || result.chosen != opened_.chosen;
    return result;
}

bool InPlaceEditor::Commit() {
    return End(Ending::Asked);
}

void InPlaceEditor::Cancel() {
    End(Ending::Cancelled);
}

// Gives false while busy_ is set or when accept refuses the result, and the editor then stays
// open. busy_ is held through accept, so that a message box shown there does not end the editor a
// second time.
bool InPlaceEditor::End(Ending ending) {
    if (!IsOpen()) return true;
    if (busy_) return false;
    busy_ = true;
    // An input method gives up the word that it is composing when the focus goes.
    if (GetFocus() == control_) LeaveTyping();
    const Result result = Current(ending);
    if (result.Committed() && request_.accept && !request_.accept(result) && IsOpen()) {
        SetFocus(control_);
        busy_ = false;
        return false;
    }
    Destroy();
    // The windows are gone and onClose is taken out of the request before the call, because it may
    // open the next editor, which overwrites request_.
    if (const auto onClose = std::exchange(request_.onClose, nullptr)) onClose(result);
    return true;
}

// The control dies with the frame, its parent, and only then are the font and brush that it used
// deleted. busy_ keeps the loss of focus from posting an end. It can be called when nothing is
// open.
void InPlaceEditor::Destroy() {
    busy_ = true;
    DestroyWindow(std::exchange(frame_, nullptr));
    control_ = nullptr;
    DeleteObject(std::exchange(font_, nullptr));
    DeleteObject(std::exchange(brush_, nullptr));
    busy_ = false;
}

void InPlaceEditor::OnChange() {
    isBegun_ = true;
    Grow();
    Place();
    if (request_.onChange) std::function(request_.onChange)(Current(Ending::Asked));  // a copy: it may open another
}

// Enter ends a text of several lines only with Ctrl, Tab works only where tabCommits is set and
// without Ctrl, and Escape cancels. Other keys go on to the control.
bool InPlaceEditor::OnKey(int key) {
    Ending ending = Ending::Cancelled;
    if (key == VK_RETURN && (request_.kind != Kind::Lines || GetKeyState(VK_CONTROL) < 0)) {
        ending = Ending::Enter;
    } else if (key == VK_TAB && request_.tabCommits && GetKeyState(VK_CONTROL) >= 0) {
        ending = GetKeyState(VK_SHIFT) < 0 ? Ending::BackTab : Ending::Tab;
    } else if (key != VK_ESCAPE) {
        return false;
    }
    return PostMessageW(frame_, kEndMessage, static_cast<WPARAM>(ending), 0);
}

bool InPlaceEditor::BelongsToPage(unsigned message, uintptr_t key) const {
    const bool isPageKey = message == WM_KEYDOWN && (key == VK_PRIOR || key == VK_NEXT);
    if (message != WM_MOUSEWHEEL && !isPageKey) return false;
    if (IsList()) {
        const RECT& box = request_.box;
        // A list with all its rows in sight has nothing to scroll: 10 rows of 18 in a box of 200
        // leave the wheel to the page.
        return request_.rowHeight * std::ssize(request_.items) <= box.bottom - box.top;
    }
    // A growing text of several lines keeps the page keys but gives up the wheel; one of fixed
    // size keeps both.
    return request_.kind != Kind::Lines || (request_.grows && !isPageKey);
}

// Where it has opened the user looks at it. What was scrolled to the edge of the view since is overlooked there.
bool InPlaceEditor::IsCaretInView() const {
    const RECT caret = Caret(), &area = request_.area, &box = request_.box, &first = opened_.box;
    const int edge = ArrowStep();
    if (std::abs(box.top - first.top) <= edge && std::abs(box.left - first.left) <= edge) return true;
    return caret.right > area.left && caret.left < area.right && caret.bottom > area.top + edge &&
           caret.top < area.bottom - edge;
}

// Whether a key that has come before the first letter is the page's. Who sees the caret has then done with the text.
bool InPlaceEditor::LeavesToPage(unsigned message, uintptr_t key) {
    constexpr uintptr_t kModifiers[] = {VK_SHIFT, VK_CONTROL, VK_MENU, VK_CAPITAL};
    // isBegun_ is false only where the request has canBegin, so that can be called below without a
    // test.
    if (isBegun_ || (message != WM_KEYDOWN && message != WM_CHAR)) return false;
    if (!IsCaretInView()) return true;
    const bool isHarmless = message == WM_CHAR || std::ranges::count(kModifiers, key);
    if (isHarmless || IsShortcut(static_cast<int>(key)) || request_.canBegin(KeyPressOf(key))) return false;
    Cancel();
    return true;
}

// The control's own menu or list has the focus for a while without taking it away. Others give it back: people change
// windows to copy what they type here.
bool InPlaceEditor::HasLostKeyboard() const {
    const HWND typedInto = KeyboardHolder(), focus = GetFocus();
    if (focus == control_) return false;
    const bool isElsewhere = IsKeyboardLentTo(focus) || (!IsWindowEnabled(MainWindow()) && !isTextMeant_);
    return (typedInto && typedInto != control_) /* a note, say */ || HasUserMovedOn() || (!isBegun_ && isElsewhere);
}

bool InPlaceEditor::IsBesideLetters(unsigned message, intptr_t place) const {
    return request_.isItsLetters && (message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK) &&
           !SendMessageW(control_, EM_ISONLETTERS, 0, place);
}

LRESULT InPlaceEditor::Events::OfControl(HWND window, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR,
                                         DWORD_PTR data) {
    auto& editor = *reinterpret_cast<InPlaceEditor*>(data);
    // Has to come first, as it may end the editor and destroy the control; after that only the
    // values of the message are used.
    if (editor.LeavesToPage(message, wParam)) return SendMessageW(MainWindow(), message, wParam, lParam);
    if (message == WM_KEYDOWN && editor.OnKey(static_cast<int>(wParam))) return 0;
    if (editor.IsBesideLetters(message, lParam)) return LetPressThrough(editor.frame_), 0;
    if (message == WM_SETFOCUS) {
        HoldKeyboard(window);
        if (editor.lent_) {
            const auto selection = *editor.lent_;
            editor.lent_.reset();
            editor.Select(selection);
        }
    }
    if (message == WM_KILLFOCUS && !editor.busy_) {
        // Kept for the return of the focus, when WM_SETFOCUS selects the same again.
        if (editor.IsText()) editor.lent_ = editor.Selected();
        PostMessageW(editor.frame_, kEndMessage, static_cast<WPARAM>(Ending::FocusLost), 0);
    }
    if (editor.BelongsToPage(message, wParam)) return SendMessageW(MainWindow(), message, wParam, lParam);
    return DefSubclassProc(window, message, wParam, lParam);
}

LRESULT InPlaceEditor::Events::OfFrame(HWND window, UINT message, WPARAM wParam, LPARAM lParam) {
    auto* editor = reinterpret_cast<InPlaceEditor*>(GetWindowLongPtrW(window, GWLP_USERDATA));
    if (!editor) return DefWindowProcW(window, message, wParam, lParam);
    switch (message) {
        case kEndMessage: {
            const auto ending = static_cast<Ending>(wParam);
            // The message was posted, so by now the focus has settled, and a control that got it
            // back in the meantime stays open.
            if (ending != Ending::FocusLost || editor->HasLostKeyboard()) editor->End(ending);
            return 0;
        }
        case WM_LBUTTONDOWN: {  // on its edge, where the lines begin that hang from a click
            POINT at{GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
            MapWindowPoints(window, editor->control_, &at, 1);
            if (editor->IsBesideLetters(message, MAKELPARAM(at.x, at.y))) return LetPressThrough(window), 0;
            // Click wants the main window's coordinates. A press at 0 on the frame is -1 in the
            // control, which Click raises to 0.
            MapWindowPoints(editor->control_, MainWindow(), &at, 1);
            if (editor->IsText()) editor->Click(at);
            return 0;
        }
        case kDropDownMessage:
            SendMessageW(editor->control_, CB_SHOWDROPDOWN, TRUE, 0);
            return 0;
        case WM_COMMAND: {
            const int code = HIWORD(wParam);
            const bool isCombo = !editor->IsText() && !editor->IsList();
            // Choosing in the dropped list ends the editor. Being posted, the end comes after the
            // other notices of the same choice, so that OnChange runs first.
            if (isCombo && code == CBN_SELENDOK && !editor->busy_)
                PostMessageW(window, kEndMessage, static_cast<WPARAM>(Ending::Enter), 0);
            // The kind has to be asked first, as the codes of the classes overlap: LBN_SELCHANGE
            // and CBN_SELCHANGE are both 1.
            const bool changed = editor->IsText()   ? code == EN_CHANGE
                                 : editor->IsList() ? code == LBN_SELCHANGE
                                                    : code == CBN_SELCHANGE || code == CBN_EDITCHANGE;
            if (changed && !editor->busy_) editor->OnChange();
            if (editor->IsText() && code == EN_MAXTEXT && editor->request_.onFull) editor->request_.onFull();
            return 0;
        }
        case WM_CTLCOLOREDIT:
        case WM_CTLCOLORLISTBOX:
            SetTextColor(reinterpret_cast<HDC>(wParam), editor->request_.colour);
            return reinterpret_cast<LRESULT>(editor->brush_);
        case WM_ERASEBKGND: {
            RECT client;
            GetClientRect(window, &client);
            // Seen only as a border of kBorder, since the control covers the rest.
            Painter(reinterpret_cast<HDC>(wParam), 0).Fill(client, CurrentChromeColours().accent);
            return TRUE;
        }
        default:
            return DefWindowProcW(window, message, wParam, lParam);
    }
}

}  // namespace rireriredor
