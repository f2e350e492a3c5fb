/*
 * Keeps the note pop-ups: which are open, where each belongs beside its comment, and when typed
 * text goes into the document. A comment in staying needs no window; PlacePopups brings the two
 * into line by moving, hiding, dropping and creating windows, and runs after each paint that has
 * pop-ups to care for. Requests from a window arrive in OnRequest, which saves, closes, undoes or
 * deletes. Windows can vanish during such calls, so the code passes ids and looks them up again.
 * HoldNotePopups carries the whole state over a reopening of the document.
 */
#include "app/comments/windows/open_notes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <memory>
#include <set>
#include <utility>

#include "app/annotwriters/painting/figures.h"
#include "app/comments/editing/comment_edits.h"
#include "app/comments/hiding.h"
#include "app/comments/state.h"
#include "app/comments/windows/note_popup.h"
#include "app/shell/package.h"
#include "engine/api/annotations.h"
#include "engine/api/geometry.h"

namespace rireriredor::comments {
namespace {

// So many pop-ups cover any screen; more would only make scrolling slow.
constexpr size_t kMostWindows = 40;

// The note opened on its own. AnchorOf exempts it from the tests for hidden and out of view, and
// PlacePopups does not drop its window.
int32_t single = kNoComment;
// The note that its tool has just made, until its pop-up closes.
struct NewNote {
    int32_t id = kNoComment;
    uint64_t step = 0;  // that made it
} newNote;
bool areAllOpen = false;
std::set<int32_t> staying;                              // only those in view have a window
std::map<int32_t, std::unique_ptr<NotePopup>> windows;  // by comment
// How far the top left corner of a pop-up is from that of its comment, in pixels divided by the zoom.
PerDocument<std::map<int32_t, tavro::Point>> popupOffsets;

SIZE PopupSize() {
    const RECT area = DocumentArea();
    // At 96 dpi the size is 300 by 200 where there is room; a document area 250 wide gives 234,
    // and below 140 by 100 it does not shrink.
    return {std::clamp(area.right - area.left - Scaled(16), Scaled(140), Scaled(300)),
            std::clamp(area.bottom - area.top - Scaled(16), Scaled(100), Scaled(200))};
}

RECT FrameAt(POINT corner) {
    const RECT area = DocumentArea();
    const SIZE size = PopupSize();
    const int gap = Scaled(4);
    // In an area from 0 to 1000 at 96 dpi, a corner at 900 becomes 1000 - 4 - 300 = 696. The
    // maximum comes last, so in an area too small for the pop-up its left and top edges stay
    // visible, and with them the header.
    const int x = std::max(area.left + gap, std::min(corner.x, area.right - gap - size.cx));
    const int y = std::max(area.top + gap, std::min(corner.y, area.bottom - gap - size.cy));
    return {x, y, x + size.cx, y + size.cy};
}

void RememberPlace(int32_t id, const RECT& anchor, POINT corner) {
    // Stores the frame as FrameAt has limited it, so dragging past an edge does not leave an
    // offset out there. Dividing by the zoom lets the distance grow with the page: 60 pixels at
    // zoom 2 are kept as 30 and become 30 pixels at zoom 1.
    const RECT frame = FrameAt(corner);
    const double zoom = ViewZoom();
    (*popupOffsets)[id] = {(frame.left - anchor.left) / zoom, (frame.top - anchor.top) / zoom};
}

// A pop-up opens beside its comment. A reply has the place of the comment that it answers, so its pop-up goes below
// that comment's.
POINT FirstCorner(const AnnotInfo& record, const RECT& anchor) {
    POINT corner{anchor.right + Scaled(8), anchor.top};
    if (corner.x + PopupSize().cx > DocumentArea().right) corner.x = anchor.left - Scaled(8) - PopupSize().cx;
    if (!record.IsReply()) return corner;
    const auto isAbove = [&](const AnnotInfo& other) {
        return other.rect == record.rect && windows.contains(other.id);
    };
    // The reply's own window is already in the map, since WindowOf makes the entry before it
    // places anything, hence the 1. With two pop-ups open on the same rectangle the count is 3,
    // and the corner goes down by 2 * 2 * 46 = 184 pixels at 96 dpi.
    const auto above = std::ranges::count_if(CommentsOnPage(record.page), isAbove) - 1;
    corner.y += static_cast<int>(above) * 2 * Scaled(NotePopup::kHeaderHeight);
    return corner;
}

RECT FrameOf(const AnnotInfo& record, const RECT& anchor) {
    // The first place is worked out once. From then on the frame follows from the anchor and the
    // offset, so the pop-up moves with scrolling and zooming; being pushed in by FrameAt does not
    // alter the offset, and it returns when there is room.
    if (!popupOffsets->contains(record.id)) RememberPlace(record.id, anchor, FirstCorner(record, anchor));
    const tavro::Point offset = popupOffsets->at(record.id);
    return FrameAt({anchor.left + static_cast<int>(std::lround(ViewZoom() * offset.x)),
                    anchor.top + static_cast<int>(std::lround(ViewZoom() * offset.y))});
}

// The comment's rectangle, while its pop-up is to be seen.
std::optional<RECT> AnchorOf(int32_t id) {
    const AnnotInfo* record = FindComment(id);
    if (!record || (id != single && (record->IsHidden() || AreCommentsHidden() || !IsCommentInView(*record))))
        return std::nullopt;
    return CommentClientRect(*record);
}

void SaveText(int32_t id) {
    const auto window = windows.find(id);
    if (window == windows.end()) return;
    // Taking the text also marks it as saved, so repeated calls write one edit once.
    if (const std::optional<std::u16string> text = window->second->TakeChangedText()) EditNote(id, *text);
}

void Close(int32_t id) {
    if (id == single) single = kNoComment;
    if (id == newNote.id) newNote = {};
    staying.erase(id);
    // The entry leaves the map before the window is destroyed. A request that the window sends
    // while it loses the focus then finds nothing under this id, and text that was to be dropped
    // is not saved after all.
    if (windows.extract(id)) InvalidateDocumentArea();
}

void CommitAndClose(int32_t id) {
    if (windows.contains(id)) windows.at(id)->GiveUpFocus();  // an input method then gives up the word that it holds
    SaveText(id);
    Close(id);
}

// Adds the first words to a new note: the step that has made it takes them back, too, and one Redo brings both.
bool AddToNewNote(int32_t id, const std::u16string& words) {
    EditScope scope(u"Edit note", FindComment(id)->page);
    // On failure the scope is cancelled, and GiveUp then treats the note as one without words.
    if (!scope.IsOpen() || !tavro::pdfSetAnnotString(ActiveDocument(), id, tavro::kAnnotContents, words)) {
        scope.Cancel();
        return false;
    }
    LeaveToLastStep();
    return true;
}

// A note that was made for this text goes with it.
void GiveUp(int32_t id) {
    // Copied because Close resets newNote, and the last line still needs the id.
    const NewNote made = newNote;
    const auto isEmpty = [id] {
        const AnnotInfo* note = FindComment(id);
        return note && note->contents.empty();
    };
    // The note itself may be undone only while its making is still the last step and the document
    // holds no text for it. Any later step would be undone in its place.
    if (id == made.id && LastStep() == made.step && isEmpty()) {
        const std::optional<std::u16string> words = windows.at(id)->TakeChangedText();
        const bool hasWords = words && AddToNewNote(id, *words);
        // The window goes first, so that none is left for a note that Undo removes. With words,
        // the one step now holds note and text; without them nothing is worth a Redo.
        Close(id);
        return hasWords ? static_cast<void>(Undo()) : UndoForGood();
    }
    // For other notes the comment stays and just the typed text is taken back.
    MakeAndUndo([id] { SaveText(id); });
    Close(id);
    // Reached by a new note that is still empty although other steps have followed: it is deleted
    // as a step of its own, leaving those untouched.
    if (id == made.id && isEmpty()) DeleteCommentWithUndo(id);
}

void OnRequest(int32_t id, NotePopup::Request request) {
    using enum NotePopup::Request;
    if (request == Discard) return GiveUp(id);
    // A pop-up that is to stay open survives the user's going elsewhere and merely saves.
    if (request == Save || (request == Leave && staying.contains(id))) return SaveText(id);
    if (request == Leave || request == NotePopup::Request::Close) return CommitAndClose(id);
    // Just Delete gets this far, and the text is not saved because its comment goes. The function
    // needs its namespace here, as the using enum makes a bare Close mean the request.
    comments::Close(id);
    if (request == Delete) DeleteCommentWithUndo(id);
}

void PlaceWindow(int32_t id, const NotePopup& window, const RECT& anchor) {
    // The comment must exist: callers have just got its anchor from AnchorOf, which returns
    // nothing for an id that is gone.
    const RECT frame = FrameOf(*FindComment(id), anchor), now = window.Frame();
    if (!window.IsShown()) {
        window.ComeBack(frame);
        InvalidateDocumentArea();
    } else if (!EqualRect(&frame, &now)) {
        // Keeps the stacking order, so scrolling does not bring pop-ups in front of one another.
        window.Place(frame, ChildWindow::Order::AsItIs);
    }
}

void OnDragged(int32_t id, POINT corner) {
    const std::optional<RECT> anchor = AnchorOf(id);
    if (!anchor) return;
    // Must come first, since PlaceWindow takes the new position from the remembered offset.
    RememberPlace(id, *anchor, corner);
    PlaceWindow(id, *windows.at(id), *anchor);
    InvalidateDocumentArea();
}

NotePopup& WindowOf(const AnnotInfo& record) {
    // Creates the map entry before the window exists; FirstCorner relies on it when it counts.
    // Without an anchor the window is made but not shown, and PlacePopups places it later.
    std::unique_ptr<NotePopup>& window = windows[record.id];
    if (!window) {
        const int32_t id = record.id;
        window =
            std::make_unique<NotePopup>(NotePopup::Owner{[id](NotePopup::Request request) { OnRequest(id, request); },
                                                         [id](POINT corner) { OnDragged(id, corner); }});
        window->Show(record);
        if (const std::optional<RECT> anchor = AnchorOf(id)) PlaceWindow(id, *window, *anchor);
    }
    return *window;
}

void PlacePopups() {
    for (const auto& [id, window] : windows) {
        if (const std::optional<RECT> anchor = AnchorOf(id)) {
            PlaceWindow(id, *window, *anchor);
        } else if (window->IsShown()) {
            window->StepAside();
        }
    }
    // Hidden windows are dropped, but not one with unsaved text or one that the user is still
    // typing into. This comes before the loop below, so that the places it frees count towards the
    // limit.
    std::erase_if(windows, [](const auto& each) {
        return each.first != single && !each.second->IsShown() && !each.second->IsChanged() &&
               !each.second->IsTypedUnseen();
    });
    if (staying.empty()) return;
    for (const int32_t page : VisiblePages()) {
        for (const AnnotInfo& record : CommentsOnPage(page)) {
            // Notes beyond the limit stay in staying and get a window in a later run, once others
            // have gone.
            if (windows.size() >= kMostWindows) return;
            if (staying.contains(record.id) && AnchorOf(record.id)) WindowOf(record);
        }
    }
}

// A copy of the keys, because saving or closing can remove entries while a caller is still
// looping.
std::vector<int32_t> IdsWithWindows() {
    std::vector<int32_t> ids;
    for (const auto& [id, window] : windows) ids.push_back(id);
    return ids;
}

void PaintPopupConnector(const Painter& painter, const AnnotInfo& record, const RECT& anchor) {
    constexpr int32_t kUsualColor = 0xF0DC78;
    constexpr double kOpacity = 110.0 / 255;
    const RECT frame = FrameOf(record, anchor);
    const bool isRight = frame.left >= anchor.right;
    const double tip = isRight ? anchor.right : anchor.left, base = isRight ? frame.left : frame.right, top = frame.top;
    // A triangle from the middle of the comment's near side to the header's height on the pop-up.
    // A comment from 50 to 70 down with its right edge at 120 and a pop-up at 128, 50 gives (120,
    // 60), (128, 50) and (128, 96) at 96 dpi.
    const tavro::Point wedge[] = {
        {tip, (anchor.top + anchor.bottom) / 2.0}, {base, top}, {base, top + Scaled(NotePopup::kHeaderHeight)}};
    painter.Fill(tools::PolylinePath(wedge, true),
                 static_cast<COLORREF>(record.HasColor() ? record.color : kUsualColor), kOpacity);
}

// Holds which pop-ups stay open and where each one belongs, for the document that is opened anew.
std::function<void()> HoldPlaces() {
    std::vector<std::pair<HeldComment, tavro::Point>> places;
    for (const auto& [id, offset] : *popupOffsets) {
        if (const std::optional<HeldComment> comment = HoldComment(id)) places.emplace_back(*comment, offset);
    }
    std::vector<HeldComment> open;
    for (const int32_t id : staying) {
        if (const std::optional<HeldComment> comment = HoldComment(id)) open.push_back(*comment);
    }
    return [=, document = DocumentSerial()] {
        // In the same document the offsets are still there and the ids still hold; the caller puts
        // staying back itself.
        if (document == DocumentSerial()) return;
        for (const auto& [comment, offset] : places) popupOffsets->emplace(FindAgain(comment), offset);
        for (const HeldComment& comment : open) staying.insert(FindAgain(comment));
        // Comments that were not found again have all landed under kNoComment, and go here.
        popupOffsets->erase(kNoComment);
        staying.erase(kNoComment);
    };
}

}  // namespace

void OpenNotePopup(int32_t id) {
    // The note before is saved and closed first. That can change the document, so the comment is
    // looked up after it, and once more after the scrolling.
    if (id != single) CommitSingleNote();
    if (!FindComment(id)) return;
    BringCommentIntoView(id);
    // Set before the window is made, so that AnchorOf gives it a place and PlacePopups keeps it,
    // on which the reference below depends.
    single = id;
    const NotePopup& window = WindowOf(*FindComment(id));
    PlacePopups();
    window.BeginTyping();
}

void OpenNewNote(int32_t id) {
    OpenNotePopup(id);
    // Expects the making of the note to be the last step still; GiveUp compares with it later.
    newNote = {id, LastStep()};
}

void CommitSingleNote() {
    const int32_t id = std::exchange(single, kNoComment);
    // With no single note the id is kNoComment, for which there is no window to save or close.
    staying.contains(id) ? SaveText(id) : CommitAndClose(id);
}

void SetAllPopupsOpen(bool open) {
    // If the typing cannot be committed everything stays as it is, since the next call would throw
    // unsaved text away.
    if (!CommitTyping()) return;
    DropNotePopups();
    InvalidateDocumentArea();  // the lines that lead to them
    // Set after DropNotePopups, which resets it. When closing, the loop adds nothing and no pop-up
    // remains.
    areAllOpen = open;
    for (const AnnotInfo& record : AllComments()) {
        if (open && !record.IsHidden() && !record.IsPart()) staying.insert(record.id);
    }
    PlacePopups();
}

bool AreAllPopupsOpen() {
    return areAllOpen;
}

// True for a window that is hidden at the moment, too, but not for a comment in staying that has
// no window.
bool IsNotePopupOpen(int32_t id) {
    return windows.contains(id);
}

// Goes by unsaved text, not by the focus.
bool IsTypingNote() {
    return std::ranges::any_of(windows, [](const auto& each) { return each.second->IsChanged(); });
}

bool IsNoteTypedUnseen() {
    return std::ranges::any_of(windows, [](const auto& each) { return each.second->IsTypedUnseen(); });
}

bool TypeInUnseenNote(char16_t unit) {
    const auto note = std::ranges::find_if(windows, [](const auto& each) { return each.second->IsTypedUnseen(); });
    if (note == windows.end()) return false;
    const int32_t id = note->first;
    BringCommentIntoView(id);
    PlacePopups();
    // Looked up again because PlacePopups may have dropped windows. If the note still cannot be
    // shown, the letter is not taken and the caller learns so.
    const auto shown = windows.find(id);
    if (shown == windows.end() || !shown->second->IsShown()) return false;
    shown->second->Type(unit);
    return true;
}

void SaveNoteTexts() {
    for (const int32_t id : IdsWithWindows()) SaveText(id);
}

void UpdateNotePopups() {
    std::erase_if(staying, [](int32_t id) { return !FindComment(id); });
    for (const int32_t id : IdsWithWindows()) {
        const AnnotInfo* record = FindComment(id);
        record ? windows.at(id)->Show(*record) : Close(id);
    }
}

void RestyleNotePopups() {
    for (const auto& [id, window] : windows) window->Restyle();
}

// Returns a function that puts the pop-ups back, or nullptr when there is nothing to hold, so
// callers must check before calling it. Comments are held in a form that FindAgain can match, as
// ids need not survive a reopening.
std::function<void()> HoldNotePopups() {
    if (windows.empty() && staying.empty() && popupOffsets->empty()) return nullptr;
    const auto typed =
        std::ranges::find_if(windows, [](const auto& each) { return each.second->Typing().has_value(); });
    const std::optional<HeldComment> one(HoldComment(single)),
        inHand(typed != windows.end() ? HoldComment(typed->first) : std::nullopt);
    std::pair<int, int> selection;
    // Read now, because the window may be gone by the time the function runs.
    if (inHand) selection = *typed->second->Typing();
    return [=, all = areAllOpen, stayed = staying, document = DocumentSerial(), made = newNote,
            putPlacesBack = HoldPlaces()] {
        // If the pop-ups were not dropped in between, they are left alone and just the selection
        // is restored below.
        if (windows.empty() && staying.empty()) {
            putPlacesBack();
            areAllOpen = all;
            if (document == DocumentSerial()) staying = stayed;
            single = one ? FindAgain(*one) : kNoComment;
            if (single != kNoComment) WindowOf(*FindComment(single));
            // Keeps a new note new under its possibly different id, so that Escape can still take
            // it back.
            if (one && one->record.id == made.id) newNote = {single, made.step};
            PlacePopups();
        }
        const auto window = windows.find(inHand ? FindAgain(*inHand) : kNoComment);
        if (window != windows.end()) window->second->TypeOn(selection);
    };
}

// Unsaved text is lost, so it has to be saved before. The offsets remain, and pop-ups opened later
// return to their places.
void DropNotePopups() {
    single = kNoComment;
    newNote = {};
    areAllOpen = false;
    staying.clear();
    // Empties the map before the windows are destroyed, so a request from one of them finds no
    // window.
    std::exchange(windows, {});
}

void PaintPopupConnectors(const Painter& painter) {
    if (windows.empty() && staying.empty()) return;
    for (const auto& [id, window] : windows) {
        if (const std::optional<RECT> anchor = AnchorOf(id)) PaintPopupConnector(painter, *FindComment(id), *anchor);
    }
    // This is how scrolling and zooming reach the pop-ups. PlaceWindow asks for a repaint just
    // when a window comes back, so paint and placing do not chase each other.
    RunLater(PlacePopups);  // no window is moved in the middle of a paint
}

}  // namespace rireriredor::comments
