#include "app/comments/windows/panel_slot.h"

#include <optional>
#include <utility>

#include "app/chrome/sidebar.h"
#include "app/comments/editing/comment_edits.h"
#include "app/comments/state.h"
#include "app/comments/windows/comments_panel.h"
#include "app/comments/windows/open_notes.h"
#include "app/shell/package.h"
#include "app/shell/window/window_chrome.h"

namespace rireriredor::comments {
namespace {

constexpr uint32_t kFillPause = 10;  // milliseconds for the user's input, between two batches of comments

struct Slot : PanelHost {
    CommentsPanel panel{*this};
    std::pair<uint64_t, bool> shown{0, true};  // the version of the comments, and whether that was all of them

    void UpdateRows() {
        const std::pair now(CommentsVersion(), AreAllCommentsRead());
        if (std::exchange(shown, now) != now) panel.RebuildRows();
    }
    std::span<const AnnotInfo> Comments() override { return KnownComments(); }
    bool AreMoreToCome() override { return !AreAllCommentsRead(); }
    void SelectComment(int32_t id) override {
        BringCommentIntoView(id);
        SetSelectedComment(id);
    }
    void ActivateComment(int32_t id) override {
        SelectComment(id);
        OpenNotePopup(id);
    }
    void DeleteComment(int32_t id) override { DeleteCommentWithUndo(id); }
};
std::optional<Slot> slot;

}  // namespace

void CreateCommentsPanel() {
    if (slot) return;
    AppSidebar().SetPanelWindow(kCommentsPanel, slot.emplace().panel.Window());
    if (IsCommentsPanelShown()) Relayout();
}

void DestroyCommentsPanel() {
    slot.reset();
}

bool IsCommentsPanelShown() {
    return AppSidebar().IsPanelActive(kCommentsPanel);
}

void ToggleCommentsPanel() {
    CreateCommentsPanel();
    chrome::TogglePanel(kCommentsPanel);
    UpdateCommentsPanel();
}

void UpdateCommentsPanel() {
    StopTimer(kCommentsTimer);
    if (!slot || !IsCommentsPanelShown()) return;
    if (!AreAllCommentsRead()) {
        ReadMoreComments();
        StartTimer(kCommentsTimer, kFillPause, UpdateCommentsPanel);
    }
    slot->UpdateRows();
}

bool IsCommentsPanelFilling() {
    return slot && IsCommentsPanelShown() && !AreAllCommentsRead();
}

void LayoutCommentsPanel() {
    UpdateCommentsPanel();
    if (slot) slot->panel.Layout();
}

void ShowSelectionInPanel() {
    if (!slot) return;
    if (IsCommentsPanelShown()) slot->UpdateRows();
    slot->panel.Select(SelectedComment(), IsCommentsPanelShown());
}

}  // namespace rireriredor::comments
