/*
 * Draws what lies over the comments on the pages (frames, handles, a hover tip) and turns mouse
 * and keys there into selecting, opening and deleting. A move just updates the hovered id and asks
 * for a repaint when it changes; a press, right click or double click finds the comment under the
 * pointer, selects it and then opens its pop-up or menu. The hovered id is the one state kept
 * here, and painting looks up hovered and selected ids anew, so an id whose comment is gone draws
 * nothing. Both handlers return false for input that they leave to others.
 */
#include "app/comments/windows/markers.h"

#include <algorithm>
#include <utility>

#include "app/annotwriters/document/field_below.h"
#include "app/annotwriters/document/shape_names.h"
#include "app/annotwriters/records/tool_kinds.h"
#include "app/chrome/painter.h"
#include "app/chrome/theme.h"
#include "app/comments/editing/comment_edits.h"
#include "app/comments/hiding.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/state.h"
#include "app/comments/windows/comment_colours.h"
#include "app/comments/windows/open_notes.h"
#include "app/comments/windows/panel_slot.h"
#include "app/shell/dialogs/popup_menu.h"
#include "app/shell/package.h"
#include "app/shell/services/forms.h"
#include "app/shell/services/pages.h"
#include "app/shell/services/tools.h"
#include "app/shell/settings/preferences.h"
#include "engine/api/annotation_codes.h"

namespace rireriredor::comments {
namespace {

int32_t hovered = kNoComment;

// A mere move of the pointer is no reason to wait for a page's annotations.
enum class Reading { WhatIsKnown, IfNeeded };

int32_t CommentAtPoint(int x, int y, Reading reading) {
    const std::optional<PagePoint> point = PagePointAt(x, y);
    if (!point || AreCommentsHidden()) return kNoComment;
    // Has to come before the hit test: a press on a page that is not read yet would otherwise miss
    // its comments.
    if (reading == Reading::IfNeeded) ReadCommentsOfPage(point->page);
    const AnnotInfo* hit = HitTestComment(CommentsOnPage(point->page), {point->x, point->y});
    return hit ? WholeOf(hit->id) : kNoComment;
}

bool FillsFieldInstead(int32_t id, POINT at) {
    constexpr int kReach = 4;
    const std::optional<tavro::Rect> field = forms::FieldAt(at);
    const std::optional<PagePoint> press = field ? PagePointAt(at.x, at.y) : std::nullopt;
    // The reach is in pixels but the press is in page units, hence the division: if HitReach gives
    // 4, that is 2 units at zoom 2.
    return press && tools::IsMeantForField(ActiveDocument(), id, {press->x, press->y}, *field,
                                           HitReach(kReach) / double{ViewZoom()});
}

// A comment that is selected with a tool gets its frame from the tools package.
std::optional<RECT> FrameOf(const AnnotInfo& record) {
    // Without a value for a comment among the tools' shapes or one that has no rectangle on the
    // screen; callers then draw no frame. Otherwise the frame stands 2 pixels off on each side, so
    // 100 to 200 becomes 98 to 202.
    const std::vector<int32_t> shapes = tools::SelectedShapeHandles();
    std::optional<RECT> frame = std::ranges::count(shapes, record.id) ? std::nullopt : CommentClientRect(record);
    if (frame) InflateRect(&*frame, 2, 2);
    return frame;
}

void PaintHoverFrame(const Painter& painter, const AnnotInfo& record) {
    // The pointer itself tells what can be taken hold of.
    const std::optional<RECT> frame =
        tools::KindLike(record.type) == tools::ToolKind::None ? FrameOf(record) : std::nullopt;
    if (frame) painter.Outline(*frame, BasePalette().secondaryText, 1, LineKind::Dotted);
}

void PaintSelectionFrame(const Painter& painter, const AnnotInfo& record) {
    const std::optional<RECT> frame = FrameOf(record);
    if (!frame) return;
    painter.Outline(*frame, kSelectionAccent, 2);
    // These two types get the frame but no corner handles.
    if (record.type == tavro::kTypeText || record.type == tavro::kTypeFileAttachment) return;
    const int reach = Scaled(3);
    for (const int x : {frame->left, frame->right}) {
        for (const int y : {frame->top, frame->bottom}) {
            // The right and bottom edges of a RECT are exclusive, so the 1 centres the square on
            // the corner: with a reach of 3, x = 100 gives 97 to 104, which is 7 pixels.
            const RECT handle{x - reach, y - reach, x + reach + 1, y + reach + 1};
            painter.Fill(handle, RGB(255, 255, 255));
            painter.Outline(handle, kSelectionAccent, 2);
        }
    }
}

void PaintHoverTip(const Painter& painter, const AnnotInfo& record) {
    constexpr size_t kLongest = 60;
    constexpr COLORREF kGround = 0xE1FFFF, kFrame = 0x969696, kInk = 0x1E1E1E;
    const std::optional<RECT> anchor = CommentClientRect(record);
    if ((record.type != tavro::kTypeText && record.type != tavro::kTypeCaret) || !anchor || IsNotePopupOpen(record.id))
        return;
    const std::u16string heading = Shortened(AuthorText(record.author), kLongest, u"...");
    // Without a line break the search gives npos, and the minimum turns that into the whole
    // length. For "Two\r\nmore" the end is 3 and more text follows, so the tip says "Two ..."; for
    // "Two\r\n" nothing but breaks follows and no dots are added.
    const size_t end = std::min(record.contents.find_first_of(u"\r\n"), record.contents.size());
    const bool goesOn = record.contents.find_first_not_of(u"\r\n ", end) != std::u16string::npos;
    const std::u16string body = Shortened(record.contents.substr(0, end), kLongest, u"...") + (goesOn ? u" ..." : u"");
    const Font bold = ChromeFont(12, WindowDpi(), kBold), plain = ChromeFont(11, WindowDpi());
    const int pad = Scaled(5), gap = Scaled(6), line = Scaled(16);
    const int width = std::max(TextWidth(heading, bold), TextWidth(body, plain)) + 2 * pad;
    const int height = 2 * pad + line + (body.empty() ? 0 : Scaled(2) + line);
    const RECT area = DocumentArea();
    // Moves the tip left until it fits: in an area from 0 to 800, a tip of 200 for a comment at
    // 700 starts at 600. The outer maximum wins when the tip is wider than the area, so its
    // beginning stays visible.
    const int left = std::max(std::min(anchor->left, area.right - width), area.left), right = left + width;
    // Below the comment unless that crosses the lower edge: with a bottom at 580, a gap of 6 and a
    // height of 44 the tip would end at 630, so in an area that ends at 600 it goes above.
    const int top = anchor->bottom + gap + height > area.bottom ? anchor->top - gap - height : anchor->bottom + gap;
    const int bottom = top + height;

    painter.Fill({left, top, right, bottom}, kFrame);
    // Leaves one pixel of the fill before it as the border.
    painter.Fill({left + 1, top + 1, right - 1, bottom - 1}, kGround);
    painter.Text(heading, {left + pad, top + pad, right, top + pad + line}, bold, kInk);
    painter.Text(body, {left + pad, bottom - pad - line, right, bottom - pad}, plain, kInk);
}

void ShowContextMenu(int32_t id, POINT at) {
    PopupMenu()
        .Add(u"Open Popup Note", [id] { OpenNotePopup(id); })
        .Add(u"Delete Comment\tDel", [id] { DeleteCommentWithUndo(id); })
        .Line()
        .Add(u"Show in Comments Panel", [id] { ShowCommentInPanel(id); })
        .Show(MainWindow(), at);
}

}  // namespace

// Later calls draw over earlier ones: the connectors lie lowest and the selection frames on top. A
// comment that is both hovered and selected keeps its tip but gets no dotted frame.
void PaintOverlay(const Painter& painter) {
    PaintPopupConnectors(painter);
    if (const AnnotInfo* record = FindComment(hovered); record && !record->IsHidden()) {
        PaintHoverTip(painter, *record);
        if (!std::ranges::count(SelectedComments(), hovered)) PaintHoverFrame(painter, *record);
    }
    for (const int32_t id : SelectedComments()) {
        if (const AnnotInfo* record = FindComment(id)) PaintSelectionFrame(painter, *record);
    }
}

bool OnMouse(const MouseInput& mouse) {
    if (!HasDocument()) return false;
    const auto [x, y] = mouse.at;
    const bool isForObjects = pages::IsEditingObjects();
    if (mouse.action == MouseAction::Move) {
        const int32_t id = isForObjects ? kNoComment : CommentAtPoint(x, y, Reading::WhatIsKnown);
        // Stores the new id and compares the old one in one go, so moving about within one comment
        // causes no repaint. While page objects are edited the id is kNoComment, which also clears
        // an earlier hover.
        if (std::exchange(hovered, id) != id) InvalidateDocumentArea();
        return false;
    }
    if (isForObjects) return false;
    // While a tool is active, a double click is two clicks of that tool.
    const bool opens = mouse.action == MouseAction::DoubleClick && !features::IsToolActive();
    const bool presses = mouse.action == MouseAction::Press, asksMenu = mouse.action == MouseAction::RightClick;
    if ((!presses && !asksMenu && !opens) || !IsInDocumentArea(x, y)) return false;
    int32_t id = CommentAtPoint(x, y, Reading::IfNeeded);
    // The box of a signature or a snapshot may begin there, too.
    if (id != kNoComment && presses && (features::IsToolActive() || FillsFieldInstead(id, mouse.at))) id = kNoComment;
    // A press that hits nothing, or that belongs to a tool or a field, clears the selection and is
    // then passed on by the next line. A right click beside the comments leaves the selection
    // alone.
    if (id != kNoComment || presses) SetSelectedComment(id);
    if (id == kNoComment) return false;
    if (opens) OpenNotePopup(id);
    if (asksMenu) ShowContextMenu(id, mouse.at);
    return true;
}

// Opens the menu at the middle of the box's lower edge, x = 150 for a box from 100 to 200. The
// result is false when nothing is selected or the comment has no rectangle on the screen.
bool ShowMenuOfSelected() {
    const AnnotInfo* record = FindComment(SelectedComment());
    const std::optional<RECT> box = record ? CommentClientRect(*record) : std::nullopt;
    if (box) ShowContextMenu(record->id, {(box->left + box->right) / 2, box->bottom});
    return box.has_value();
}

bool OnKey(const KeyPress& press) {
    const int32_t id = SelectedComment();
    const AnnotInfo* selected = FindComment(id);
    if (press.control || !selected) return false;
    // When TypedPage() yields something, Enter and F2 drop through to the last branch and are
    // reported as unused.
    if ((press.key == kKeyEnter || press.key == kKeyF2) && !TypedPage()) {
        OpenNotePopup(id);
    } else if (press.key == kKeyEscape) {
        SetSelectedComment(kNoComment);
    } else if (press.key == kKeyDelete) {
        // With the selected comment out of view, the first Delete merely scrolls to it; pressing
        // again deletes. The test looks at this one comment, even if others are selected with it.
        IsCommentInView(*selected) ? DeleteSelectedComments() : BringCommentIntoView(id);
    } else {
        return false;
    }
    return true;
}

void ShowCommentInPanel(int32_t id) {
    AllComments();  // rows that came later would push its row out of view
    // Asked first because a toggle would close a panel that is already open.
    if (!IsCommentsPanelShown()) ToggleCommentsPanel();
    // Must come before the next call, which is given no id and goes by the selection.
    SetSelectedComment(WholeOf(id));
    ShowSelectionInPanel();
}

// Asks for no repaint, unlike a move that changes the hovered comment.
void ForgetHoveredComment() {
    hovered = kNoComment;
}

}  // namespace rireriredor::comments
