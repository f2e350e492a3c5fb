#include "app/comments/editing/comment_edits.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "app/annotwriters/document/annot_page.h"
#include "app/comments/state.h"
#include "app/shell/package.h"
#include "app/shell/services/tools.h"
#include "engine/api/annotations.h"
#include "engine/api/documents.h"

namespace rireriredor::comments {
namespace {

using Snapshots = std::vector<tavro::AnnotSnapshot>;

PerDocument<DocCommentFlags> docFlags;

// Runs the step for every item, also after a failure; whether any succeeded.
template <class Items, class Step>
bool AnySucceeds(const Items& items, const Step& step) {
    bool succeeded = false;
    for (const auto& item : items) succeeded |= step(ActiveDocument(), item) != 0;
    return succeeded;
}

// Undo gives each comment what it had before, not the opposite of what all of them got.
bool ChangeAll(const std::u16string& label, bool DocCommentFlags::*flag, bool value,
               const std::function<void(const AnnotInfo&)>& change) {
    const WaitCursor wait;
    EditScope scope(label);
    if (!scope.IsOpen()) return false;
    Snapshots before, after;
    for (const AnnotInfo& record : AllComments()) {
        before.push_back(tavro::pdfSnapshotAnnot(ActiveDocument(), record.id));
        change(record);
        after.push_back(tavro::pdfSnapshotAnnot(ActiveDocument(), record.id));
    }
    std::ranges::reverse(before);  // a comment that several pages list was changed more than once
    const auto step = [flag](Snapshots snapshots, bool checked) {
        return [flag, checked, snapshots = std::move(snapshots)] {
            if (!AnySucceeds(snapshots, tavro::pdfRestoreAnnotSnapshot)) return false;
            (*docFlags).*flag = checked;
            return true;
        };
    };
    PushUndo({label, step(std::move(before), std::exchange((*docFlags).*flag, value)), step(std::move(after), value)});
    return true;
}

}  // namespace

bool RequireEditableDocument(const std::u16string& operation) {
    if (!HasDocument()) return false;
    if (tavro::pdfHasDocument(ActiveDocument())) return true;
    Inform(operation +
           u" needs an editable document.\n\nThis document could not be opened for editing. It may be open in another "
           u"program, or it may be damaged or restricted.\n\nTry closing it elsewhere and reopening it here.");
    return false;
}

// The newest comment is deleted first and restored last, so that no reply exists without its /IRT annotation.
bool TakeOutComments(std::span<const int32_t> handles) {
    std::vector<int32_t> newestFirst(handles.begin(), handles.end());
    std::ranges::sort(newestFirst, std::greater());
    return AnySucceeds(newestFirst, tavro::pdfDeleteAnnot);
}

bool PutBackComments(std::span<const int32_t> handles) {
    return AnySucceeds(handles, tavro::pdfRestoreAnnot);
}

std::vector<int32_t> AddComments(const std::u16string& label, std::span<const CommentSpec> specs) {
    if (specs.empty()) return {};
    EditScope scope(label);
    if (!scope.IsOpen()) return {};
    std::vector<int32_t> handles = CreateAnnotations(ActiveDocument(), specs);
    std::erase(handles, 0);
    if (handles.empty()) {
        scope.Cancel();
    } else {
        PushUndo(
            {label, [handles] { return TakeOutComments(handles); }, [handles] { return PutBackComments(handles); }});
    }
    return handles;
}

void DeleteCommentWithUndo(int32_t id) {
    constexpr char16_t kLabel[] = u"Delete comment";
    if (!FindComment(id) || !RequireEditableDocument(u"Delete")) return;
    if (FindComment(id)->flags & tavro::kAnnotLocked) return Warn(tools::kLockedWarning, kLabel);
    const int32_t page = FindComment(id)->page;
    const auto remove = [id] { return tavro::pdfDeleteAnnot(ActiveDocument(), id) != 0; };
    EditScope scope(kLabel, page);
    if (!scope.IsOpen() || !remove()) return scope.Cancel();
    PushUndo({kLabel, [id] { return tavro::pdfRestoreAnnot(ActiveDocument(), id) != 0; }, remove, page});
}

void EditNote(int32_t id, const std::u16string& text) {
    constexpr char16_t kLabel[] = u"Edit note";
    if (!FindComment(id) || !RequireEditableDocument(u"Editing the note")) return;
    if (FindComment(id)->flags & (tavro::kAnnotLocked | tavro::kAnnotLockedContents))
        return Warn(tools::kLockedWarning, kLabel);
    if (FindComment(id)->type == tavro::kTypeFreeText && tools::ChangeTextOf(id, text)) return;
    const int32_t page = FindComment(id)->page;
    const auto backToNow = [id] {
        return [now = tavro::pdfSnapshotAnnot(ActiveDocument(), id)] {
            return tavro::pdfRestoreAnnotSnapshot(ActiveDocument(), now) != 0;
        };
    };
    EditScope scope(kLabel, page);
    const auto undo = backToNow();
    if (!scope.IsOpen() || !tavro::pdfSetAnnotString(ActiveDocument(), id, tavro::kAnnotContents, text))
        return scope.Cancel();
    PushUndo({kLabel, undo, backToNow(), page});
}

void SetAllCommentsHidden(bool hide) {
    if (!CommitTyping() || !RequireEditableDocument(hide ? u"Hide All" : u"Show All")) return;
    ChangeAll(hide ? u"Hide all comments" : u"Show all comments", &DocCommentFlags::allHidden, hide,
              [hide](const AnnotInfo& record) {
                  const int32_t others = record.flags & ~tavro::kAnnotHidden;
                  tavro::pdfSetAnnotFlags(ActiveDocument(), record.id, hide ? others | tavro::kAnnotHidden : others);
              });
}

bool SetAllCommentsOpen(bool open) {
    return CommitTyping() && RequireEditableDocument(open ? u"Open All Popups" : u"Close All Popups") &&
           ChangeAll(open ? u"Open all popups" : u"Close all popups", &DocCommentFlags::allPopupsOpen, open,
                     [open](const AnnotInfo& record) { tavro::pdfSetAnnotOpen(ActiveDocument(), record.id, open); });
}

DocCommentFlags ActiveCommentFlags() {
    return *docFlags;
}

}  // namespace rireriredor::comments
