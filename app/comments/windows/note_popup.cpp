#include "app/comments/windows/note_popup.h"

#include <algorithm>
#include <utility>

#include "app/annotwriters/painting/icon_painter.h"
#include "app/chrome/control_input.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/windows/comment_colours.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/window/bands.h"
#include "platform/ui/window_class.h"

namespace rireriredor::comments {
namespace {

constexpr char16_t kPopupClass[] = u"TavroNotePopup", kFormatPanelClass[] = u"RirerIredorFormatPanel";
// Posted to the pop-up, which must not end while its edit control or its menu is still at work.
constexpr UINT kRequestMessage = WM_USER, kFocusLostMessage = WM_USER + 1;
constexpr int kEditId = 1, kTextSize = 11, kSemibold = 600, kLineHeight = NotePopup::kHeaderHeight / 2, kMargin = 6;

COLORREF Ground() {
    return IsDarkMode() ? 0x303030 : 0xF0F0F0;
}

void Post(HWND popup, NotePopup::Request request) {
    PostMessageW(popup, kRequestMessage, static_cast<WPARAM>(request), 0);
}

// Whether the focus went to another pop-up, the format panel, a dialog or another program.
bool BelongsToTheWork(HWND focus) {
    if (!focus || !IsWindowEnabled(MainWindow()) || GetAncestor(focus, GA_ROOT) != MainWindow()) return true;
    for (HWND window = focus; window && window != MainWindow(); window = GetParent(window)) {
        char16_t name[64] = {};
        GetClassNameW(window, name, static_cast<int>(std::size(name)));
        if (std::u16string_view(name) == kPopupClass || std::u16string_view(name) == kFormatPanelClass) return true;
    }
    return false;
}

}  // namespace

NotePopup::NotePopup(Owner owner)
    : ChildWindow(kPopupClass, 0, CS_DROPSHADOW),
      owner_(std::move(owner)),
      edit_(CreateWindowExW(0, u"EDIT", u"",
                            WS_CHILD | WS_VISIBLE | WS_VSCROLL | ES_MULTILINE | ES_AUTOVSCROLL | ES_WANTRETURN, 0, 0,
                            10, 10, Window(), MenuId(kEditId), nullptr, nullptr)) {
    tooltip_.Create(Window());
    PassOnShortcuts(edit_, MainWindow());
    SetWindowSubclass(edit_, NoteEditSubclassProc, 1, 0);
    Restyle();
}

NotePopup::~NotePopup() {
    GiveUpFocus();
    DestroyWindow(edit_);
    DeleteObject(editBrush_);
}

void NotePopup::Show(const AnnotInfo& record) {
    if (record.contents != contents_ && !IsChanged()) {
        if (WithLineBreaks(record.contents, u"\r\n") != savedText_)
            SetWindowTextW(edit_, WithLineBreaks(record.contents, u"\r\n").c_str());
        contents_ = record.contents;
        savedText_ = Text();
    }
    typeName_ = AnnotTypeName(record.type);
    authorText_ = AuthorText(record.author);
    dateText_ = AnnotDateText(record);
    color_ = record.color;
    Repaint();
}

void NotePopup::Restyle() {
    DeleteObject(std::exchange(editBrush_, CreateSolidBrush(Ground())));
    const RECT client = ClientRect();
    const int margin = Scaled(kMargin), top = Scaled(kHeaderHeight) + margin;
    SendMessageW(edit_, WM_SETFONT, reinterpret_cast<WPARAM>(ChromeFont(kTextSize, WindowDpi())), TRUE);
    MoveWindow(edit_, margin, top, std::max(client.right - 2 * margin, 10), std::max(client.bottom - top - margin, 10),
               TRUE);
    tooltip_.Set(CloseButton(), u"Close");
    InvalidateRect(edit_, nullptr, TRUE);
    Repaint();
}

void NotePopup::TakeFocus() const {
    SetWindowPos(Window(), HWND_TOP, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
    if (GetFocus() == edit_) return;
    SetFocus(edit_);
    const int end = GetWindowTextLengthW(edit_);
    SendMessageW(edit_, EM_SETSEL, static_cast<WPARAM>(end), end);
}

void NotePopup::GiveUpFocus() const {
    if (GetFocus() == edit_) SetFocus(MainWindow());
}

RECT NotePopup::Frame() const {
    RECT frame;
    GetWindowRect(Window(), &frame);
    MapWindowPoints(nullptr, MainWindow(), &frame);
    return frame;
}

std::u16string NotePopup::Text() const {
    return WithLineBreaks(WindowText(edit_), u"\r\n");
}

bool NotePopup::IsChanged() const {
    return Text() != savedText_;
}

std::optional<std::u16string> NotePopup::TakeChangedText() {
    if (!IsChanged()) return std::nullopt;
    return contents_ = savedText_ = Text();
}

RECT NotePopup::CloseButton() const {
    return {ClientRect().right - Scaled(24), 0, ClientRect().right, Scaled(kLineHeight)};
}

RECT NotePopup::OptionsButton() const {
    return {ClientRect().right - Scaled(80), Scaled(kLineHeight), ClientRect().right, Scaled(kHeaderHeight)};
}

void NotePopup::Paint(HDC dc) {
    const Painter painter(dc, WindowDpi());
    const bool dark = IsDarkMode(), hasColor = color_ != tavro::kNoColor;
    const RECT client = ClientRect();
    const int width = client.right, line = Scaled(kLineHeight), header = Scaled(kHeaderHeight);
    painter.Fill(client, Ground());
    painter.Fill({0, 0, width, header}, hasColor ? TintColor(color_, dark) : dark ? 0x3C4646 : 0x8CECFF);
    painter.Frame(client, 0, BasePalette().secondaryText);
    tools::DrawIconProgram(dc, {Scaled(6), Scaled(3), Scaled(6) + Scaled(17), Scaled(3) + Scaled(17)},
                           tools::NoteIconProgram(tavro::kNoteComment), hasColor ? color_ : 0x8CFFFF);

    const COLORREF ink = dark ? 0xEBEBEB : 0x282828;
    const HFONT body = ChromeFont(kTextSize, WindowDpi());
    const int dateRight = width - Scaled(28);
    const int middle = std::clamp(dateRight - TextWidth(dateText_, body) - 1, width * 2 / 5, width / 2);
    RECT options = OptionsButton();
    options.right -= Scaled(8);
    painter.Text(typeName_, {Scaled(27), 0, middle, line}, ChromeFont(kTextSize, WindowDpi(), kSemibold), ink);
    painter.Text(dateText_, {middle, 0, dateRight, line}, body, ink, TextAlign::Right);
    painter.Text(u"\u2715", CloseButton(), body, ink, TextAlign::Centre);
    painter.Text(authorText_, {Scaled(8), line, std::min(Scaled(20) + width / 2, options.left), header}, body, ink);
    painter.Text(u"Options \u25BE", options, body, ink, TextAlign::Right);
}

// Nothing of the pop-up may be touched after this.
void NotePopup::Ask(Request request) const {
    std::function(owner_.onRequest)(request);
}

void NotePopup::OnPress(POINT point) {
    const RECT close = CloseButton(), options = OptionsButton();
    const HWND window = Window();
    if (PtInRect(&close, point)) return Post(window, Request::Close);
    TakeFocus();
    if (PtInRect(&options, point)) {
        PopupMenu menu;
        menu.Add(u"Delete", [window] { Post(window, Request::Delete); });
        menu.Add(u"Close", [window] { Post(window, Request::Close); });
        menuDecides_ = true;
        if (!menu.Show(window, point) && IsWindow(window)) menuDecides_ = false;
    } else if (point.y < Scaled(kHeaderHeight)) {
        SetCapture(window);
        grabbedAt_ = point;
    }
}

void NotePopup::OnFocusLost() const {
    if (menuDecides_ || GetFocus() == edit_) return;
    Ask(!IsShown() || BelongsToTheWork(GetFocus()) ? Request::Save : Request::Leave);
}

std::optional<LRESULT> NotePopup::OnMessage(UINT message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_SIZE:
            Restyle();
            return 0;
        case WM_CTLCOLOREDIT:
            SetTextColor(reinterpret_cast<HDC>(wParam), IsDarkMode() ? 0xEBEBEB : 0x1E1E1E);
            SetBkColor(reinterpret_cast<HDC>(wParam), Ground());
            return reinterpret_cast<LRESULT>(editBrush_);
        case WM_LBUTTONDOWN:
            OnPress(PointOf(lParam));
            return 0;
        case WM_MOUSEMOVE:
            if (grabbedAt_) {
                const POINT at = PointOf(lParam);
                owner_.onDragged({Frame().left + at.x - grabbedAt_->x, Frame().top + at.y - grabbedAt_->y});
            }
            return 0;
        case WM_LBUTTONUP:
            if (grabbedAt_) ReleaseCapture();
            [[fallthrough]];
        case WM_CAPTURECHANGED:
            grabbedAt_.reset();
            return 0;
        case WM_CLOSE:
            Post(Window(), Request::Close);
            return 0;
        case kRequestMessage:
            Ask(static_cast<Request>(wParam));
            return 0;
        case kFocusLostMessage:
            OnFocusLost();
            return 0;
        default:
            return std::nullopt;
    }
}

LRESULT NotePopup::NoteEditSubclassProc(HWND edit, UINT message, WPARAM wParam, LPARAM lParam, UINT_PTR, DWORD_PTR) {
    const bool isEscape = wParam == VK_ESCAPE;
    const bool isControlEnter = (wParam == VK_RETURN || wParam == u'\n') && GetKeyState(VK_CONTROL) < 0;
    if ((message == WM_KEYDOWN || message == WM_CHAR) && (isEscape || isControlEnter)) {
        if (message == WM_KEYDOWN) Post(GetParent(edit), isEscape ? Request::Discard : Request::Close);
        return 0;
    }
    if (message == WM_KILLFOCUS) PostMessageW(GetParent(edit), kFocusLostMessage, 0, 0);
    return DefSubclassProc(edit, message, wParam, lParam);
}

}  // namespace rireriredor::comments
