/*
 * Keeps the list of comments read so far for each document, and a single selection. Pages are read
 * in short steps in spare time, or at once when a caller needs them; lookups answer from what is
 * there, so that a comment still unread counts as unknown. A changed selection goes through
 * ShowSelection, which brings panel and document area up to date, and RefreshComments drops
 * selected ids whose comments are gone.
 */
#include "app/comments/state.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/comments/records/comment_list.h"
#include "app/comments/windows/panel_slot.h"
#include "app/shell/documents/tabs/working_document.h"
#include "app/shell/package.h"
#include "app/shell/services/tools.h"

namespace rireriredor::comments {
namespace {

constexpr uint64_t kSpareMilliseconds = 30;

PerDocument<CommentList> list;
PerDocument<std::vector<int32_t>> lastShown;  // pages
std::vector<int32_t> selected;

void ShowSelection() {
    ShowSelectionInPanel();
    InvalidateDocumentArea();
}

}  // namespace

const std::vector<AnnotInfo>& AllComments() {
    if (!AreAllCommentsRead()) {
        // Pages that are still pending could lack annotations in the list, so they are flushed
        // before the rest is read, here without a time limit.
        FlushPendingPages(ActiveDocument());
        list->ReadOn(ActiveDocument());
    }
    return list->Records();
}

bool HasComments() {
    constexpr int32_t kFewPages = 64;
    // A short document need not wait for the next tick of the timer.
    while (PageCount() <= kFewPages && !AreAllCommentsRead() && list->Records().empty()) ReadMoreComments();
    // In a long one, nobody understands that the comments which are seen cannot be hidden yet.
    if (!AreAllCommentsRead() && list->Records().empty()) {
        const std::vector<int32_t> shown = VisiblePages();
        // The pages in view are read once for each new set of them, so that asking again without
        // scrolling costs little.
        const bool isNew = std::exchange(*lastShown, shown) != shown;
        for (size_t i = 0; isNew && i < shown.size(); ++i) ReadCommentsOfPage(shown[i]);
    }
    return !list->Records().empty();
}

uint64_t CommentsVersion() {
    return list->Version();
}

bool AreAllCommentsRead() {
    return !HasDocument() || list->IsComplete();
}

const std::vector<AnnotInfo>& KnownComments() {
    return list->Records();
}

const AnnotInfo* FindComment(int32_t id) {
    return list->FindCommentById(id);
}

std::span<const AnnotInfo> CommentsOnPage(int32_t page) {
    return list->OnPage(page);
}

int32_t WholeOf(int32_t id) {
    const AnnotInfo* record = FindComment(id);
    // A part whose whole has not been read stands for itself.
    return record && record->IsPart() && FindComment(record->inReplyTo) ? record->inReplyTo : id;
}

void ReadCommentsOfPage(int32_t page) {
    // A complete list is left alone here. RefreshComments calls ReadPage itself, as edited pages
    // must be read again even then.
    if (!list->IsComplete()) list->ReadPage(ActiveDocument(), page);
}

void ReadPageOfComment(int32_t id) {
    // The id is looked up in the document, since the list does not know a new comment yet.
    if (AnnotInfo record; ReadAnnotation(ActiveDocument(), id, record)) ReadCommentsOfPage(record.page);
}

void ReadMoreComments() {
    if (AreAllCommentsRead()) return;
    const bool hadNone = list->Records().empty();
    list->ReadOn(ActiveDocument(), kSpareMilliseconds);
    if (hadNone && !list->Records().empty()) InvalidateWindow();  // commands are greyed no longer
}

void ReadCommentsInSpareTime() {
    if (!HasPendingPages(ActiveDocument())) ReadMoreComments();
}

void RefreshComments(const EditedPages& edited) {
    if (edited.all) {
        list->ReadAgain(ActiveDocument());
    } else {
        // An edit of one page may have made a comment there. Turning a thousand pages is no reason to read them now.
        for (const int32_t page : edited.pages) {
            // Of several edited pages, those not read so far are left for later; a single one is
            // read at once.
            if (edited.pages.size() == 1 || list->HasRead(page)) list->ReadPage(ActiveDocument(), page);
        }
    }
    if (std::erase_if(selected, [](int32_t id) { return !FindComment(id); })) ShowSelection();
}

std::optional<HeldComment> HoldComment(int32_t id) {
    const AnnotInfo* record = FindComment(id);
    return record ? std::optional(HeldComment{DocumentSerial(), *record}) : std::nullopt;
}

int32_t FindAgain(const HeldComment& held) {
    const AnnotInfo& record = held.record;
    if (held.document == DocumentSerial()) return FindComment(record.id) ? record.id : kNoComment;
    ReadCommentsOfPage(record.page);
    int32_t found = kNoComment;
    for (const AnnotInfo& now : CommentsOnPage(record.page)) {
        // Ids do not outlast the document, so place, type and being a reply must match. Corners at
        // (100, 700) and (100.5, 700.5) are 0.71 apart, which is near enough.
        const bool isThere = std::hypot(now.rect.x0 - record.rect.x0, now.rect.y0 - record.rect.y0) < 1;
        if (!isThere || now.type != record.type || now.IsReply() != record.IsReply()) continue;
        if (now.name == record.name) return now.id;  // replies to one comment lie in one place
        // Without an equal name the first candidate is kept, in case no later one has it.
        if (found == kNoComment) found = now.id;
    }
    return found;
}

int32_t SelectedComment() {
    return selected.empty() ? kNoComment : selected.back();
}

std::vector<int32_t> SelectedComments() {
    return selected;
}

void SetSelectedComment(int32_t id) {
    std::vector<int32_t> ids;
    if (FindComment(id)) ids.push_back(id);
    if (std::exchange(selected, ids) != ids) ShowSelection();
}

void ChooseComment(int32_t id) {
    SetSelectedComment(id);
    tools::SelectAnnotations(selected);
}

void ToggleSelectedComment(int32_t id) {
    // Erasing comes first: an id that was selected is then off, and one that was not goes to the
    // end, where SelectedComment looks.
    if (!std::erase(selected, id) && FindComment(id)) selected.push_back(id);
    ShowSelection();
    tools::SelectAnnotations(selected);
}

std::optional<RECT> CommentClientRect(const AnnotInfo& record) {
    // Only the page is tested; whether the rectangle itself can be seen is for IsCommentInView to
    // say.
    if (!std::ranges::count(VisiblePages(), record.page)) return std::nullopt;
    const std::optional<PageMapping> mapping = ClientMapping(record.page);
    return mapping ? std::optional(mapping->ToView(record.rect)) : std::nullopt;
}

bool IsCommentInView(const AnnotInfo& record) {
    return IsInView(record.page, record.rect);
}

void BringCommentIntoView(int32_t id) {
    if (const AnnotInfo* found = FindComment(id)) BringIntoView(found->page, tavro::Rect(found->rect));
}

}  // namespace rireriredor::comments
