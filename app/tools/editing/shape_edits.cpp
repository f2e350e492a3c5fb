/*
 * Creates, changes and deletes annotations in the active document, each inside an edit scope that
 * also records how to take the action back. A new shape is written, recorded and then read again
 * from its first handle. An edit starts from a fresh reading, lets the caller alter a copy, and
 * writes only if the two differ. Creation and deletion are undone by deleting or restoring the
 * same handles, whereas an edit is undone and redone from snapshots taken on either side of it.
 */
#include "app/tools/editing/shape_edits.h"

#include <algorithm>

#include "app/annotwriters/document/read_shape.h"
#include "app/annotwriters/geometry/plane.h"
#include "app/annotwriters/geometry/shape_frames.h"
#include "app/annotwriters/writers/write_shape.h"
#include "app/shell/documents/foreign_file.h"
#include "app/shell/package.h"
#include "app/shell/shown_names.h"
#include "app/tools/controller/controller.h"
#include "app/tools/controller/page_view.h"
#include "app/tools/controller/trace.h"
#include "app/tools/editing/preview.h"
#include "engine/api/annotations.h"
#include "platform/base/files.h"
#include "platform/base/text.h"

namespace rireriredor::tools {
namespace {

using Handles = std::vector<int32_t>;
using Snapshots = std::vector<tavro::AnnotSnapshot>;

// Runs the step for every item, also after a failure, so that as much as possible is taken back.
template <class Range, class Step>
bool ForAll(Range&& items, const Step& step) {
    bool succeeded = true;
    // The step is the right side of &=, which has no short circuit, so it runs even when succeeded
    // is already false.
    for (const auto& item : items) succeeded &= step(ActiveDocument(), item) != 0;
    return succeeded;
}

bool Delete(const Handles& handles) {
    return ForAll(handles, tavro::pdfDeleteAnnot);
}

// Goes backwards through the order of Delete: handles 4, 7, 9 are deleted in that order and come
// back as 9, 7, 4, so each returns to the state that its own deletion met.
bool PutBack(const Handles& handles) {
    return ForAll(Handles(handles.rbegin(), handles.rend()), tavro::pdfRestoreAnnot);
}

Snapshots TakeSnapshots(const Handles& handles) {
    Snapshots snapshots;
    for (const int32_t handle : handles) snapshots.push_back(tavro::pdfSnapshotAnnot(ActiveDocument(), handle));
    return snapshots;
}

// The snapshots alone decide what is restored. The shape is there for the log line.
bool RestoreShape(const Created& shape, const Snapshots& snapshots) {
    const bool restored = ForAll(snapshots, tavro::pdfRestoreAnnotSnapshot);
    ToolsLog("restore -> stroke=%06X handle=%d alive=%d", shape.style.strokeColor, shape.Handle(), restored);
    return restored;
}

// Without an offset between the two, their geometry differs by more than a move, which counts as a
// change. A move shorter than 0.01 doesn't: 0.006 both across and up is about 0.0085 and is
// dropped.
bool IsUnchanged(const Created& before, const Created& after) {
    const std::optional<PdfPt> offset = OffsetBetween(before, after);
    return offset && PointDistance(*offset, {}) < 0.01 && before.style == after.style && before.text == after.text &&
           before.stamp == after.stamp;
}

Handles WriteInScope(const std::u16string& label, const Created& shape) {
    EditScope scope(label, shape.page);
    const Handles handles = WriteShape(ActivePage(shape.page), shape);
    if (handles.empty()) {
        scope.Cancel();
    } else {
        // Has to happen while the scope is open, since the new annotations are also registered for
        // painting here.
        RecordCreation(label, shape.page, handles);
    }
    return handles;
}

// The likeliest cause comes first: a picture, then an attachment that is there but has no content,
// then the general message. CreateShape also uses this text before anything is written, when the
// picture fails its check.
std::u16string WhyNotCreated(const Created& shape) {
    if (const std::u16string& picture = shape.stamp.imagePath; !picture.empty())
        return u"The picture of this stamp could not be read:\n" + ShownPath(picture);
    return shape.attachment && shape.attachment->empty()
               ? shape.attachmentName + u" is empty, so that there is nothing to attach."
               : u"The annotation could not be created.";
}

// Null when the change was made; otherwise what to tell the user.
const char16_t* ChangeInScope(const std::u16string& label, const Created& before, const Created& after) {
    EditScope scope(label, before.page);
    // The paths of ApplyEdit that return before this function is called end the preview
    // themselves, so it is over whichever way an edit goes.
    EndPreview();
    // Must come before ChangeShape, which writes into these same annotations. Both the rollback
    // and the undo step need the old state.
    const Snapshots old = TakeSnapshots(before.handles);
    const bool applied = ChangeShape(ActivePage(before.page), before, after);
    if (!applied) {
        // A failed change may have reached some of the annotations, so all are put back. The scope
        // is kept clean only when every one of them was restored.
        if (!RestoreShape(before, old))
            return u"The change could not be applied, and the annotation could not be restored.";
        scope.KeepClean();
        return before.kind == ToolKind::Note ? u"The change could not be applied. The note is unchanged."
                                             : u"The change could not be applied. The annotation is unchanged.";
    }
    ToolsLog("ApplyEdit %s: before.stroke=%06X after.stroke=%06X handles=%d", base::EncodeUtf8(label).c_str(),
             before.style.strokeColor, after.style.strokeColor, before.Handle());
    // The capture of `changed` is evaluated here, after the change, so redo brings back the
    // written result and doesn't run ChangeShape again.
    PushUndo({label, [before, old] { return RestoreShape(before, old); },
              [after, changed = TakeSnapshots(before.handles)] { return RestoreShape(after, changed); }, before.page});
    return nullptr;
}

// The predicate of erase_if does the deleting, which leaves in `handles` just those whose deletion
// succeeded. Undo and redo work on that list: if 5 is a comment and 6 its reply, gone with it,
// only 5 remains listed.
void DeleteInScope(const std::u16string& label, int32_t page, Handles handles) {
    EditScope scope(label, page);
    if (!scope.IsOpen()) return;
    // An annotation may be gone already: a reply is deleted with its comment.
    std::erase_if(handles, [](int32_t handle) { return !tavro::pdfDeleteAnnot(ActiveDocument(), handle); });
    if (handles.empty()) return scope.Cancel();
    PushUndo({label, [handles] { return PutBack(handles); }, [handles] { return Delete(handles); }, page});
}

}  // namespace

std::optional<Created> CreateShape(const std::u16string& label, const Created& shape) {
    if (!HasDocument()) return std::nullopt;
    if (const std::u16string& picture = shape.stamp.imagePath; !picture.empty()) {
        std::u16string problem;
        if (!CanReadForeignFile(picture, problem)) {
            // An empty problem means that creation stops without a message.
            if (!problem.empty()) Warn(WhyNotCreated(shape) + u"\n\n" + problem, label);
            return std::nullopt;
        }
    }
    const Handles handles = WriteInScope(label, shape);
    const std::optional<Created> made = handles.empty() ? std::nullopt : ReadShape(ActiveDocument(), handles.front());
    if (!made) {
        Warn(WhyNotCreated(shape), label);
    } else if (made->kind != ToolKind::FsSignDraw && (IsOutlineKind(made->kind) || IsFillSignKind(made->kind))) {
        SelectShape(*made);
    }
    InvalidateDocumentArea();
    return made;
}

// Redo restores instead of writing anew, because the next undo deletes by the same handles again.
void RecordCreation(const std::u16string& label, int32_t page, const Handles& handles) {
    PaintUntilPageHolds(page, handles);
    PushUndo({label, [handles] { return Delete(handles); }, [handles] { return PutBack(handles); }, page});
}

// Of the caller's shape only the handle is used, so an outdated copy does no harm. `edit` has to
// change its argument, not a shape that it captured.
bool ApplyEdit(const Created& shape, const std::u16string& label, const std::function<void(Created&)>& edit) {
    const std::optional<Created> before = ReadShape(ActiveDocument(), shape.Handle());
    std::optional<Created> after = before;
    if (after) edit(*after);
    // Tested before the locks, so that an edit without effect on a locked shape gives no warning.
    // A shape that can't be read gives false, an unchanged one true.
    if (!after || IsUnchanged(*before, *after)) {
        EndPreview();
        return after.has_value();
    }
    if (before->locked || (before->textLocked && before->text != after->text)) {
        EndPreview();
        Warn(kLockedWarning, label);
        return false;
    }
    const char16_t* failure = ChangeInScope(label, *before, *after);
    if (failure) Warn(failure, before->kind == ToolKind::Note ? u"Note" : label);
    return !failure;
}

bool MoveShape(const Created& shape, double dx, double dy, const std::u16string& label) {
    return IsMovableShape(shape) && ApplyEdit(shape, label, [&](Created& moved) { MoveOnPage(moved, dx, dy); });
}

void DeleteAnnots(const std::u16string& label, int32_t page, Handles handles) {
    // Takes place before the test for emptiness, as it can shorten the list. The rest is deleted
    // first, and then the user hears what was kept.
    const std::u16string kept = TakeOutUntouchable(ActiveDocument(), handles);
    if (!handles.empty()) DeleteInScope(label, page, std::move(handles));
    if (!kept.empty()) Warn(kept, label);
}

// The list must not be empty. Pages 3, 3, 3 give 3, and pages 3, 4 give 0.
int32_t PageOfAll(const std::vector<Created>& shapes) {
    const int32_t first = shapes.front().page;
    return std::ranges::count(shapes, first, &Created::page) == std::ssize(shapes) ? first : 0;
}

void DeleteSelection() {
    const std::vector<Created> targets = SelectedShapes();
    if (targets.empty()) return;
    Handles handles;
    for (const Created& shape : targets) handles.insert(handles.end(), shape.handles.begin(), shape.handles.end());
    // The handles are collected by now. Clearing comes before the deletion, so that the selection
    // never refers to deleted annotations.
    ClearShapeSelection();
    DeleteAnnots(targets.size() == 1 ? u"Delete" : u"Delete objects", PageOfAll(targets), std::move(handles));
}

}  // namespace rireriredor::tools
