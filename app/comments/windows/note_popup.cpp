/*
 * Shows one comment's text in a small window, a painted header above an edit control, and turns
 * its buttons, dragging, Escape, Ctrl+Enter and loss of focus into calls to its owner. The owner
 * fetches typed text with TakeChangedText and writes it. Two baselines tell typing from outside
 * changes: the comment's own contents, and the text as the control returned it. The owner may
 * destroy the window in answer to a request, so those from keys, buttons and menu are queued,
 * while a loss of focus asks at once as its last act.
 */
#include "app/comments/windows/note_popup.h"

#include <algorithm>
#include <utility>

#include "app/annotwriters/document/annot_page.h"
#include "app/annotwriters/painting/icon_painter.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/windows/comment_colours.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/window/bands.h"
#include "app/shell/window/timers.h"

namespace rireriredor::comments {
namespace {

// These are sizes at 96 dpi, to be scaled where they are used. A line is half the header, 46 / 2 =
// 23, so the header holds two rows.
constexpr int kTextSize = 11, kSemibold = 600, kLineHeight = NotePopup::kHeaderHeight / 2, kMargin = 6;

// Shared by the window and the edit control, so that the control's edges do not show.
COLORREF Ground() {
    return IsDarkMode() ? 0x303030 : 0xF0F0F0;
}

}  // namespace

NotePopup::NotePopup(Owner owner)
    : ChildWindow(u"TavroNotePopup", {.shadow = true, .palette = true}),
      owner_(std::move(owner)),
      edit_(*this, TextArea::Use::Typing) {
    tooltip_.Create(Window());
    edit_.onFocusLost = [this] { OnFocusLost(); };
    edit_.onKey = [this](const KeyPress& press) {
        const bool isEscape = press.key == kKeyEscape, isControlEnter = press.key == kKeyEnter && press.control;
        // Escape wins if Control is held as well. Returning true for both keys keeps them from the
        // control, so Ctrl+Enter types no line break.
        if (isEscape || isControlEnter) AskLater(isEscape ? Request::Discard : Request::Close);
        return isEscape || isControlEnter;
    };
    Restyle();
}

NotePopup::~NotePopup() {
    // The members still exist here, so a loss of focus can still reach the owner's callback during
    // destruction. The owner must be ready for a request from a window that it is already
    // removing.
    GiveUpFocus();
}

void NotePopup::Show(const AnnotInfo& record) {
    // Typed text is kept when the comment changes meanwhile. The old contents_ is kept too, so a
    // later call still sees the difference and takes the new text once nothing typed is pending.
    if (record.contents != contents_ && !IsChanged()) {
        if (WithLineBreaks(record.contents, u"\r\n") != savedText_)
            edit_.SetText(WithLineBreaks(record.contents, u"\r\n"));
        contents_ = record.contents;
        // Read back from the control, not taken from the record: if the control returns the text
        // in a slightly different form, comparing with the record would make an untouched note
        // look changed.
        savedText_ = Text();
    }
    edit_.SetReadOnly(tools::IsTextLocked(record));
    typeName_ = AnnotTypeName(record.type);
    authorText_ = AuthorText(record.author);
    dateText_ = AnnotDateText(record);
    color_ = record.color;
    edit_.SetSpokenName(typeName_ + (record.author.empty() ? u"" : u", " + authorText_));
    Repaint();
}

void NotePopup::Restyle() {
    const RECT client = ClientRect();
    const int margin = Scaled(kMargin), top = Scaled(kHeaderHeight) + margin;
    edit_.SetFont(ChromeFont(kTextSize, WindowDpi()));
    edit_.SetColours(IsDarkMode() ? 0xEBEBEB : 0x1E1E1E, Ground());
    // At 96 dpi a client area of 300 by 200 gives the control 6 to 294 across and 52 to 194 down.
    // The minimum of 10 keeps the rectangle valid while the window is tiny or has no size yet, as
    // when the constructor calls this.
    edit_.Place({margin, top, margin + std::max(client.right - 2 * margin, 10),
                 top + std::max(client.bottom - top - margin, 10)});
    tooltip_.Set(CloseButton(), u"Close");
    Repaint();
}

void NotePopup::BeginTyping() const {
    if (IsShown()) Place(Frame());  // before the others
    // Someone already typing keeps the caret where it is, for example after a press on the header.
    if (edit_.HasFocus()) return;
    edit_.TakeFocus();
    edit_.PutCaretAtEnd();
}

void NotePopup::GiveUpFocus() const {
    if (edit_.HasFocus()) LeaveTyping();
}

std::optional<std::pair<int, int>> NotePopup::Typing() const {
    return edit_.HasFocus() ? std::optional(edit_.Selected()) : std::nullopt;
}

void NotePopup::TypeOn(std::pair<int, int> selection) const {
    BeginTyping();
    // Must follow BeginTyping, which may have put the caret at the end.
    edit_.Select(selection);
}

// Gives line breaks one form, so that comparisons with savedText_ see real edits only.
std::u16string NotePopup::Text() const {
    return WithLineBreaks(edit_.Text(), u"\r\n");
}

void NotePopup::StepAside() const {
    // Asked before the focus is given up, and claimed again once the window is hidden: that pair
    // is what IsTypedUnseen reports.
    const bool isTypedInto = edit_.HoldsKeyboard();
    GiveUpFocus();
    Hide();
    if (isTypedInto) edit_.HoldKeyboard();
}

void NotePopup::ComeBack(const RECT& place) const {
    Place(place);
    edit_.GoOnTyping();
}

bool NotePopup::IsTypedUnseen() const {
    return !IsShown() && edit_.HoldsKeyboard();
}

void NotePopup::Type(char16_t unit) const {
    edit_.Type(unit);
}

bool NotePopup::IsChanged() const {
    return Text() != savedText_;
}

std::optional<std::u16string> NotePopup::TakeChangedText() {
    if (!IsChanged()) return std::nullopt;
    // Moves both baselines. A second call then finds nothing, and Show with the text just saved
    // leaves the control alone.
    return contents_ = savedText_ = Text();
}

// Computed from the current width, and shared by painting, hit testing and the tooltip. At 96 dpi
// and a width of 300 it spans 276 to 300.
RECT NotePopup::CloseButton() const {
    return {ClientRect().right - Scaled(24), 0, ClientRect().right, Scaled(kLineHeight)};
}

RECT NotePopup::OptionsButton() const {
    return {ClientRect().right - Scaled(80), Scaled(kLineHeight), ClientRect().right, Scaled(kHeaderHeight)};
}

void NotePopup::Paint(const Painter& painter) {
    const bool dark = IsDarkMode(), hasColor = color_ != tavro::kNoColor;
    const RECT client = ClientRect();
    const int width = client.right, line = Scaled(kLineHeight), header = Scaled(kHeaderHeight);
    painter.Fill(client, Ground());
    painter.Fill({0, 0, width, header}, hasColor ? TintColor(color_, dark) : dark ? 0x3C4646 : 0x8CECFF);
    painter.Frame(client, 0, BasePalette().secondaryText);
    tools::DrawIconProgram(painter, {Scaled(6), Scaled(3), Scaled(6) + Scaled(17), Scaled(3) + Scaled(17)},
                           tools::NoteIconProgram(tavro::kNoteComment), hasColor ? color_ : 0x8CFFFF);

    const COLORREF ink = dark ? 0xEBEBEB : 0x282828;
    const Font body = ChromeFont(kTextSize, WindowDpi());
    const int dateRight = width - Scaled(28);
    // The date gets the room it needs, but the split stays between 2/5 and 1/2 of the width. At 96
    // dpi and a width of 300, dateRight is 272: a date of 140 pixels splits at 131, one of 100
    // would split at 171 and is held at 150.
    const int middle = std::clamp(dateRight - TextWidth(dateText_, body) - 1, width * 2 / 5, width / 2);
    RECT options = OptionsButton();
    // Insets the label only; the area that takes the press still reaches the window's edge.
    options.right -= Scaled(8);
    painter.Text(typeName_, {Scaled(27), 0, middle, line}, ChromeFont(kTextSize, WindowDpi(), kSemibold), ink);
    painter.Text(dateText_, {middle, 0, dateRight, line}, body, ink, TextAlign::Right);
    painter.Text(u"\u2715", CloseButton(), body, ink, TextAlign::Centre);
    painter.Text(authorText_, {Scaled(8), line, std::min(Scaled(20) + width / 2, options.left), header}, body, ink);
    painter.Text(u"Options \u25BE", options, body, ink, TextAlign::Right);
}

// Asks the owner for something. Nothing of the pop-up may be touched after this.
void NotePopup::Ask(Request request) const {
    // Calls a copy, because the owner may destroy this object, and owner_ with it, while the
    // function is still running.
    std::function(owner_.onRequest)(request);
}

// Asks when the control and the menu are done, which are still at work.
void NotePopup::AskLater(Request request) const {
    RunLater(IfAlive([this, request] { Ask(request); }));
}

void NotePopup::OnPress(POINT point) {
    const RECT close = CloseButton(), options = OptionsButton();
    if (PtInRect(&close, point)) return AskLater(Request::Close);
    BeginTyping();
    if (PtInRect(&options, point)) {
        PopupMenu menu;
        menu.Add(u"Delete", IfAlive([this] { AskLater(Request::Delete); }));
        menu.Add(u"Close", IfAlive([this] { AskLater(Request::Close); }));
        const std::shared_ptr<bool> decides = menuDecides_;  // the pop-up may be gone before its menu
        *decides = true;
        // If Show returns false, the flag is cleared and a loss of focus saves again. Otherwise it
        // stays set, so that losing the focus before the queued request runs asks for nothing. The
        // local pointer keeps the flag alive should the pop-up be gone by now.
        if (!menu.Show(Window(), point)) *decides = false;
    } else if (point.y < Scaled(kHeaderHeight)) {
        HoldMouse();
        grabbedAt_ = point;
    }
}

void NotePopup::OnFocusLost() const {
    if (*menuDecides_ || edit_.HasFocus()) return;
    // A hidden pop-up asks to save, not to leave, so stepping out of view does not count as the
    // user turning away.
    Ask(IsShown() && HasUserMovedOn() ? Request::Leave : Request::Save);
}

bool NotePopup::OnMouse(const MouseInput& mouse) {
    if (mouse.action == MouseAction::Press) OnPress(mouse.at);
    // The grab point is in client coordinates and needs no update: with the frame at 400, grabbed
    // at 50 and the pointer at 70, the corner goes to 420, after which the pointer is at 50 again.
    if (mouse.action == MouseAction::Move && grabbedAt_)
        owner_.onDragged({Frame().left + mouse.at.x - grabbedAt_->x, Frame().top + mouse.at.y - grabbedAt_->y});
    return mouse.action != MouseAction::Wheel;
}

}  // namespace rireriredor::comments
