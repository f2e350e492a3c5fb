/*
 * Hides and shows all comments in two different ways. What a tab wants is kept in `isHidden`, and
 * Apply passes it to the engine and notes it for the document; UpdateHiding calls Apply only where
 * the two differ. When nothing is hidden that way, showing becomes a real edit with undo, which
 * changes the flags in the file.
 */
#include "app/comments/hiding.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "app/annotwriters/document/annot_page.h"
#include "app/comments/state.h"
#include "app/shell/package.h"
#include "engine/api/loose_annotations.h"

namespace rireriredor::comments {
namespace {

constexpr char16_t kShowAll[] = u"Show All";

PerTab<bool> isHidden;
PerDocument<bool> isHiddenInPictures;  // what the engine was told last

// KeepClean is what keeps this from counting as a change to be saved; a failure cancels the scope
// instead.
void Apply() {
    *isHiddenInPictures = *isHidden;
    EditScope scope(*isHidden ? u"Hide All" : kShowAll);
    if (!scope.IsOpen() || !tavro::pdfHideComments(ActiveDocument(), *isHidden)) return scope.Cancel();
    scope.KeepClean();
}

// Locked comments stay as the file has them.
bool IsToBeShown(const AnnotInfo& record) {
    return tools::IsHiddenInItsFile(record) && !(record.flags & tavro::kAnnotLocked);
}

// Takes their flags from the comments that the file itself hides.
void ShowCommentsOfFile() {
    std::vector<std::pair<int32_t, int32_t>> flags;
    for (const AnnotInfo& record : AllComments()) {
        if (IsToBeShown(record)) flags.emplace_back(record.id, record.flags);
    }
    if (flags.empty()) return;
    // Holds a copy of the ids and their old flags, so it serves the edit, its undo and its redo:
    // taking away 0 writes the old flags back. One comment that could be set is enough for
    // success.
    const auto set = [flags](int32_t taken) {
        bool isDone = false;
        for (const auto& [id, old] : flags) isDone |= tavro::pdfSetAnnotFlags(ActiveDocument(), id, old & ~taken) != 0;
        return isDone;
    };
    constexpr int32_t kBoth = tavro::kAnnotHidden | tavro::kAnnotNoView;
    EditScope scope(kShowAll);
    if (!scope.IsOpen() || !set(kBoth)) return scope.Cancel();
    PushUndo({kShowAll, [set] { return set(0); }, [set] { return set(kBoth); }});
}

}  // namespace

bool AreCommentsHidden() {
    return HasDocument() && *isHidden;
}

bool AreCommentsShown() {
    return !AreCommentsHidden() && std::ranges::none_of(KnownComments(), IsToBeShown);
}

void HideComments(bool hide) {
    // Typing that cannot be committed stops the command before anything changes.
    if (!CommitTyping()) return;
    AllComments();  // to notice the one that is added
    if (!hide && !*isHidden) return ShowCommentsOfFile();
    *isHidden = hide;
    Apply();
}

void UpdateHiding() {
    if (!HasDocument() || *isHidden == *isHiddenInPictures) return;
    AllComments();
    Apply();
}

void ShowAddedComments(size_t countBefore) {
    if (!AreCommentsHidden() || KnownComments().size() <= countBefore) return;
    *isHidden = false;
    RunLater(UpdateHiding);  // by then another tab may be in front; this one follows when it comes back
}

}  // namespace rireriredor::comments
