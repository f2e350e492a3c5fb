/*
 * Deletes comments and rewrites the text of notes in the active document, with an undo entry for
 * what was changed. A deletion drops what may not be touched, adds the grouped parts of what
 * remains and runs inside an EditScope, which is cancelled when nothing could be deleted. Its undo
 * and redo work on the same ids, since pdfRestoreAnnot reverses pdfDeleteAnnot. A note edit keeps
 * snapshots of the annotation from before and after the change instead.
 */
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

// Runs the step for every item, also after a failure; whether any succeeded.
template <class Items, class Step>
bool AnySucceeds(const Items& items, const Step& step) {
    bool succeeded = false;
    // The right side of |= runs each time, where || would stop calling the step after the first
    // success.
    for (const auto& item : items) succeeded |= step(ActiveDocument(), item) != 0;
    return succeeded;
}

// A cross is two strokes, but one thing to delete.
std::vector<int32_t> WithParts(const std::vector<int32_t>& ids) {
    std::vector<int32_t> all = ids;
    for (const int32_t id : ids) {
        const AnnotInfo* whole = FindComment(id);
        if (!whole) continue;
        for (const AnnotInfo& record : CommentsOnPage(whole->page)) {
            // The count keeps a part from being listed twice when the user has selected it
            // together with its whole.
            if (record.isGrouped && record.inReplyTo == id && !std::ranges::count(all, record.id))
                all.push_back(record.id);
        }
    }
    return all;
}

void Delete(const std::u16string& label, std::vector<int32_t> ids, int32_t page) {
    if (!RequireEditableDocument(u"Delete")) return;
    // What is still in `ids` after this call is deleted even when `kept` has a text, so one
    // command can both delete and warn.
    const std::u16string kept = tools::TakeOutUntouchable(ActiveDocument(), ids);
    if (!ids.empty()) {
        ids = WithParts(ids);
        EditScope scope(label, page);
        if (!scope.IsOpen() || !TakeOutComments(ids)) return scope.Cancel();
        // Both closures hold the list with the parts in it, so undo brings back both strokes of a
        // cross.
        PushUndo({label, [ids] { return PutBackComments(ids); }, [ids] { return TakeOutComments(ids); }, page});
    }
    if (!kept.empty()) Warn(kept, label);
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
    // A higher id counts as newer: {3, 9, 5} is deleted as 9, 5, 3.
    std::ranges::sort(newestFirst, std::greater());
    return AnySucceeds(newestFirst, tavro::pdfDeleteAnnot);
}

bool PutBackComments(std::span<const int32_t> handles) {
    return AnySucceeds(handles, tavro::pdfRestoreAnnot);
}

void DeleteCommentWithUndo(int32_t id) {
    if (const AnnotInfo* found = FindComment(id)) Delete(u"Delete comment", {id}, found->page);
}

void DeleteSelectedComments() {
    if (SelectedComments().size() < 2) return DeleteCommentWithUndo(SelectedComment());
    // Several comments may lie on different pages, so 0 is passed where a single deletion passes
    // its page.
    Delete(u"Delete comments", SelectedComments(), 0);
}

void EditNote(int32_t id, const std::u16string& text) {
    constexpr char16_t kLabel[] = u"Edit note";
    if (!FindComment(id) || !RequireEditableDocument(u"Editing the note")) return;
    if (tools::IsTextLocked(*FindComment(id))) return Warn(tools::kLockedWarning, kLabel);
    // The tools get the first chance at a text box. When they decline, its contents are set below
    // like those of any other comment.
    if (FindComment(id)->type == tavro::kTypeFreeText && tools::ChangeTextOf(id, text)) return;
    const int32_t page = FindComment(id)->page;
    // Takes a snapshot when it is called and returns the step that brings it back. It must
    // therefore run once before the text is set, for undo, and once after, for redo.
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

}  // namespace rireriredor::comments
