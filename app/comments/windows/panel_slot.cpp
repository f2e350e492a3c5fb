/*
 * Keeps the one comments panel and fills it in small steps, so that the user's input gets its turn
 * between them. An update reads a further batch of comments while the panel is shown, starts a
 * timer for the next, and rebuilds the rows only if the comments have changed. The words under
 * marks come on demand: a row that asks for unknown words gets an empty text, the mark is queued,
 * and a later run reads the words and repaints, upon which the row asks again.
 */
#include "app/comments/windows/panel_slot.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "app/chrome/sidebar.h"
#include "app/comments/editing/comment_edits.h"
#include "app/comments/records/marked_words.h"
#include "app/comments/state.h"
#include "app/comments/windows/comments_panel.h"
#include "app/comments/windows/open_notes.h"
#include "app/shell/package.h"
#include "app/shell/window/window_chrome.h"
#include "platform/base/system.h"

namespace rireriredor::comments {
namespace {

constexpr uint32_t kFillPause = 10;  // milliseconds for the user's input, between two batches of comments

PerDocument<std::map<int32_t, std::u16string>> wordsUnder;  // by mark
PerDocument<std::set<int32_t>> wanted;
bool isReadingWords = false;
void ReadWantedWords();

struct Slot : PanelHost {
    CommentsPanel panel{*this};
    std::pair<uint64_t, bool> shown{0, true};  // the version of the comments, and whether that was all of them
    Timer filling;

    void UpdateRows() {
        const std::pair now(CommentsVersion(), AreAllCommentsRead());
        // The new state is stored even when it is the same. The last batch may change only the
        // second half of the pair, and that rebuilds the rows too.
        if (std::exchange(shown, now) == now) return;
        wordsUnder->clear();  // a mark or the text under it may have changed
        panel.RebuildRows();
    }
    std::span<const AnnotInfo> Comments() override { return KnownComments(); }
    std::u16string WordsUnder(int32_t mark) override {
        const auto known = wordsUnder->find(mark);
        if (known != wordsUnder->end()) return known->second;
        // Each paint may ask again before the words are there. The set holds a mark once, and the
        // flag lets only one run be scheduled at a time.
        wanted->insert(mark);
        if (!std::exchange(isReadingWords, true)) RunLater(ReadWantedWords);
        return {};
    }
    bool AreMoreToCome() override { return !AreAllCommentsRead(); }
    void SelectComment(int32_t id) override {
        BringCommentIntoView(id);
        ChooseComment(id);
    }
    void ActivateComment(int32_t id) override {
        SelectComment(id);
        OpenNotePopup(id);
    }
    void ToggleComment(int32_t id) override { ToggleSelectedComment(id); }
    bool IsSelected(int32_t id) override { return std::ranges::count(SelectedComments(), id) > 0; }
    void DeleteSelected() override { DeleteSelectedComments(); }
};
std::optional<Slot> slot;

// Reads the words under marks whose rows are to be seen, a few milliseconds at a time.
void ReadWantedWords() {
    constexpr uint64_t kMilliseconds = 30;
    MarkedWords words(ActiveDocument());
    const uint64_t begin = base::MonotonicMilliseconds();
    // The time is looked at before each mark, not during it, so one slow mark can take a run
    // beyond the limit.
    while (!wanted->empty() && base::MonotonicMilliseconds() - begin < kMilliseconds) {
        const int32_t id = *wanted->begin();
        // A mark that was deleted meanwhile gets an empty text, which takes it out of the queue
        // like the others.
        const AnnotInfo* mark = FindComment(id);
        (*wordsUnder)[id] = mark ? words.Of(*mark) : u"";
        wanted->erase(id);
    }
    isReadingWords = !wanted->empty();
    if (isReadingWords) RunLater(ReadWantedWords);
    // The run comes later than the request, and the panel may have been destroyed in between.
    if (slot) slot->panel.Repaint();
}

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
    // The sidebar needs the panel's window before it can show it.
    CreateCommentsPanel();
    chrome::TogglePanel(kCommentsPanel);
    UpdateCommentsPanel();
}

void UpdateCommentsPanel() {
    if (!slot) return;
    // Calls come from the timer and from elsewhere. Stopping first leaves at most one call
    // waiting, and none once the panel is hidden.
    slot->filling.Stop();
    if (!IsCommentsPanelShown()) return;
    if (!AreAllCommentsRead()) {
        ReadMoreComments();
        slot->filling.Start(kFillPause, UpdateCommentsPanel);
    }
    slot->UpdateRows();
}

bool IsCommentsPanelFilling() {
    return slot && IsCommentsPanelShown() && (!AreAllCommentsRead() || !wanted->empty());
}

void LayoutCommentsPanel() {
    UpdateCommentsPanel();
    if (slot) slot->panel.Layout();
}

void ShowSelectionInPanel() {
    if (!slot) return;
    // The rows must be current before the selection, or a new comment would have no row to select.
    if (IsCommentsPanelShown()) slot->UpdateRows();
    slot->panel.Select(SelectedComment(), IsCommentsPanelShown());
}

}  // namespace rireriredor::comments
