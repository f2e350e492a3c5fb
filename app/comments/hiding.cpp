#include "app/comments/hiding.h"

#include "app/comments/state.h"
#include "app/shell/package.h"
#include "engine/api/loose_annotations.h"

namespace rireriredor::comments {
namespace {

PerTab<bool> isHidden;
PerDocument<bool> isHiddenInPictures;  // what the engine was told last

void Apply() {
    *isHiddenInPictures = *isHidden;
    EditScope scope(*isHidden ? u"Hide All" : u"Show All");
    if (!scope.IsOpen() || !tavro::pdfHideComments(ActiveDocument(), *isHidden)) return scope.Cancel();
    scope.KeepClean();
}

}  // namespace

bool AreCommentsHidden() {
    return HasDocument() && *isHidden;
}

void HideComments(bool hide) {
    if (!CommitTyping()) return;
    AllComments();  // to notice the one that is added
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
