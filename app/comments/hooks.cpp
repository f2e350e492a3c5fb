/*
 * Connects the comments to the shell: Hooks returns the table of functions that the shell calls,
 * and Init offers others as services. Commands, keys and timer calls are mostly passed on to the
 * functions for the panel, the note popups and hiding. The order matters after edits and when the
 * document changes, since the list of comments, the selection and the popups all depend on which
 * document is open and what has been read of it.
 */
#include "app/comments/hooks.h"

#include <algorithm>

#include "app/chrome/command_names.h"
#include "app/comments/editing/search_highlight.h"
#include "app/comments/exchange/file_commands.h"
#include "app/comments/hiding.h"
#include "app/comments/state.h"
#include "app/comments/windows/markers.h"
#include "app/comments/windows/open_notes.h"
#include "app/comments/windows/panel_slot.h"
#include "app/shell/dialogs/dialog.h"
#include "app/shell/documents/tabs/held_work.h"
#include "app/shell/navigation/find.h"
#include "app/shell/services/comments.h"
#include "app/shell/services/tools.h"

namespace rireriredor::comments {
namespace {

// The last search text is offered to begin with, and nothing is searched when the prompt is not
// confirmed.
void PromptAndHighlight() {
    std::u16string text = SearchText();
    if (PromptForText(kSearchHighlightTitle, u"Highlight every occurrence of:", text)) SearchAndHighlight(text);
}

// One command of a pair. It is shown as checked while things are as it makes them.
PackageCommand PairCommand(int32_t command, void (*set)(bool), bool (*isSet)(), bool value) {
    // Both commands of a pair share `set` and `isSet` and differ in `value`: closing all popups
    // calls SetAllPopupsOpen(false) and is checked while AreAllPopupsOpen() is false. Without
    // comments neither is checked.
    return {command, [set, value] { set(value); }, HasComments,
            [isSet, value] { return HasComments() && isSet() == value; }};
}

std::vector<PackageCommand> Commands() {
    return {{cmd::kCommentsPanel, ToggleCommentsPanel, HasDocument, IsCommentsPanelShown},
            PairCommand(
                cmd::kCommentsShowAll, [](bool show) { HideComments(!show); }, AreCommentsShown, true),
            PairCommand(cmd::kCommentsHideAll, HideComments, AreCommentsHidden, true),
            PairCommand(cmd::kCommentsOpenAllPopups, SetAllPopupsOpen, AreAllPopupsOpen, true),
            PairCommand(cmd::kCommentsCloseAllPopups, SetAllPopupsOpen, AreAllPopupsOpen, false),
            {cmd::kCommentsSummarize, SummarizeComments, HasComments},
            {cmd::kCommentsImport, ImportComments},
            {cmd::kCommentsExport, ExportComments, HasComments},
            {cmd::kCommentsFdfEmail, EmailCommentsXfdf, HasComments},
            {cmd::kSearchHighlight, PromptAndHighlight}};
}

// The selection and the open popups are recorded now, in the captures; the returned function
// brings them back later. The comment is looked up anew by FindAgain, and a selection made in the
// meantime is left alone.
std::function<void()> HoldNotes() {
    return [selected = HoldComment(SelectedComment()), openAgain = HoldNotePopups()] {
        if (selected && SelectedComment() == kNoComment) SetSelectedComment(FindAgain(*selected));
        if (openAgain) openAgain();
    };
}

void Init() {
    HoldWith(HoldNotes);
    // The timer reads comments bit by bit, so the page of this one may not have been read yet; it
    // is read before the popup opens.
    ShowNote.Offer([](int32_t id) {
        ReadPageOfComment(id);
        OpenNotePopup(id);
    });
    ShowNewNote.Offer([](int32_t id) {
        ReadPageOfComment(id);
        OpenNewNote(id);
    });
    AreHidden.Offer(AreCommentsHidden);
    ShowInPanel.Offer([](int32_t id) {
        ReadPageOfComment(id);
        ShowCommentInPanel(id);
    });
    FollowSelection.Offer([](int32_t id) {
        if (id) ReadPageOfComment(id);
        const std::vector<int32_t> selected = SelectedComments();
        // An id of 0 means that the tools have nothing selected. The comment is then let go only
        // if the tools' shape is among the selected ones, so that a comment selected in another
        // way stays.
        if (id || std::ranges::count(selected, tools::SelectedShapeHandle())) SetSelectedComment(id ? id : kNoComment);
    });
    ImportCommentsOf.Offer(ImportCommentsOfFile);
    // The press may select something of the tools, and Del is not to take two things at a time.
    CommitNotePopup.Offer([] {
        // The text is committed while the comment is still selected.
        CommitSingleNote();
        SetSelectedComment(kNoComment);
    });
}

void LeaveDocument() {
    DropNotePopups();
    ForgetHoveredComment();
    SetSelectedComment(kNoComment);
}

// Called more often than the document changes: the watch lets the notes and the selection be
// dropped only for another document, while the panel is updated each time.
void OnDocChanged() {
    static DocumentWatch watch;
    if (watch.Changed()) {
        LeaveDocument();
        UpdateHiding();
    }
    UpdateCommentsPanel();
}

void OnEdited(const EditedPages& edited) {
    // Counted before RefreshComments brings the list up to date; afterwards ShowAddedComments
    // could not tell that one was added.
    const size_t count = KnownComments().size();
    RefreshComments(edited);
    ShowAddedComments(count);
    UpdateNotePopups();
    RebindSearchHighlights(edited);
}

// Always true: the texts are saved, and notes never hold up what is waiting for the commit.
bool CommitNotes() {
    SaveNoteTexts();
    return true;
}

bool OnKeyInNotes(const KeyPress& press) {
    // While a note is typed unseen, OnKey does not get the writing keys, so they cannot act as
    // commands. With Ctrl they still do.
    if (press.control || !IsWritingKey(press.key) || !IsNoteTypedUnseen()) return OnKey(press);
    return press.key != kKeyEnter || TypeInUnseenNote(u'\r');  // the others type a character, which comes next
}

void OnLayout() {
    LayoutCommentsPanel();
    RestyleNotePopups();
}

}  // namespace

// A change of theme takes the same way as a new layout, which restyles the popups as well.
FeatureHooks Hooks() {
    return {.name = "comments",
            .commands = Commands(),
            .init = Init,
            .createPanels =
                [] {
                    CreateCommentsPanel();
                    RemoveOldSummaries();
                },
            .onDocChanged = OnDocChanged,
            .onEdited = OnEdited,
            .onLayout = OnLayout,
            .onThemeChanged = OnLayout,
            .onTimer =
                [] {
                    ReadCommentsInSpareTime();
                    UpdateCommentsPanel();
                },
            .paintOverlay = PaintOverlay,
            .onDestroy =
                [] {
                    DestroyCommentsPanel();
                    LeaveDocument();
                },
            .onKey = OnKeyInNotes,
            .onCharacter = TypeInUnseenNote,
            .onMouse = OnMouse,
            .showSelectionMenu = ShowMenuOfSelected,
            .isTyping = IsTypingNote,
            .commitTyping = CommitNotes,
            .dropSelection = [] { SetSelectedComment(kNoComment); }};
}

}  // namespace rireriredor::comments
