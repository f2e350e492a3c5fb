#include "app/comments/hiding.h"

#include "app/comments/state.h"
#include "app/shell/package.h"
#include "engine/api/loose_annotations.h"

namespace rireriredor::comments {
namespace {

PerTab<bool> isHidden;
PerDocument<bool> isApplied;  // the engine has been told

void Apply() {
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
    *isHidden = *isApplied = hide;
    Apply();
}

void KeepCommentsHidden() {
    if (!AreCommentsHidden() || *isApplied) return;
    *isApplied = true;
    AllComments();
    Apply();
}

void ShowAddedComments(size_t countBefore) {
    if (!AreCommentsHidden() || KnownComments().size() <= countBefore) return;
    *isHidden = *isApplied = false;
    RunLater([serial = DocumentSerial()] {
        if (serial == DocumentSerial()) Apply();
    });
}

}  // namespace rireriredor::comments
