/*
 * Searches the document for a text, highlights what it finds and keeps highlights over text boxes
 * in step with those boxes. SearchAndHighlight gathers the places, Highlight creates the
 * annotations as one undo entry, and BindToTextBoxes notes which of them lie in which box. These
 * records stand in the per-document list searchHighlights, which undo and redo change along with
 * the annotations. After an edit RebindSearchHighlights searches the boxes on the edited pages
 * again, and Rebind moves, creates, restores or deletes highlights until they fit.
 */
#include "app/comments/editing/search_highlight.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <utility>

#include "app/comments/editing/comment_edits.h"
#include "app/comments/editing/text_places.h"
#include "app/comments/records/comment_texts.h"
#include "app/comments/state.h"
#include "app/comments/windows/open_notes.h"
#include "app/shell/navigation/find.h"
#include "app/shell/package.h"
#include "app/shell/settings/preferences.h"
#include "engine/api/annotations.h"
#include "platform/base/numbers.h"
#include "platform/base/text.h"

namespace rireriredor::comments {
namespace {

using namespace tavro;

// The highlights of one search over one text box. Where they are follows from the box, so that undoing a change of the
// box needs no step of their own.
struct SearchHighlightRecord {
    int32_t sourceComment;
    std::u16string searchText;
    // Index i here and index i in `highlights` belong together. A box that had three matches and
    // now has one keeps three handles but one place.
    std::vector<TextPlace> places;
    std::vector<int32_t> highlights;  // one for each place; those beyond them are deleted until they are needed again
};
using Bindings = std::vector<std::shared_ptr<SearchHighlightRecord>>;
// Shared pointers give a record an identity: undo finds it again by its address, whatever Rebind
// has changed in it since.
PerDocument<Bindings> searchHighlights;

bool Mentions(const AnnotInfo& record, const std::u16string& text) {
    const std::u16string needle = base::Folded(text);
    return base::Folded(record.contents).find(needle) != needle.npos ||
           base::Folded(record.subject).find(needle) != needle.npos;
}

// The middle of the place decides, not an overlap: a match that sticks out over the border still
// belongs to the box while its middle is inside. For a match over several lines it is the middle
// of the box around all of them.
bool LiesIn(const TextPlace& place, const AnnotInfo& box) {
    const Rect around = BoxAroundPoints(place.quadPoints);
    return place.page == box.page && box.box.Contains({(around.x0 + around.x1) / 2, (around.y0 + around.y1) / 2});
}

// The place of a text box that does not show the text which it has.
TextPlace WholeBox(const AnnotInfo& box) {
    const auto x0 = static_cast<float>(box.rect.x0), y0 = static_cast<float>(box.rect.y0),
               x1 = static_cast<float>(box.rect.x1), y1 = static_cast<float>(box.rect.y1);
    // A box from (10, 20) to (110, 50) gives 10, 50, 110, 50, 10, 20, 110, 20. QuadPointsOf yields
    // the same order of corners.
    return {box.page, {x0, y1, x1, y1, x0, y0, x1, y0}};
}

std::vector<int32_t> CreateSearchHighlights(std::span<const TextPlace> places, const std::u16string& text) {
    CommentSpec highlight;
    highlight.type = kTypeHighlight;
    highlight.color = 0x00FFFF;
    highlight.author = AuthorName();
    highlight.subject = kSearchHighlightTitle;
    highlight.contents = text;
    std::vector<CommentSpec> specs(places.size(), highlight);
    for (size_t i = 0; i < places.size(); ++i) {
        specs[i].page = places[i].page;
        specs[i].rect = BoxAroundPoints(places[i].quadPoints);
        specs[i].quadPoints = places[i].quadPoints;
    }
    // Callers count on one handle for each place, at the same index, and on 0 where no annotation
    // was made.
    return CreateAnnotations(ActiveDocument(), specs);
}

// The handles are a copy, in which each one is set to 0 when a box takes it. A match inside two
// overlapping boxes therefore goes to the first of them, and the caller's own list stays whole for
// undo. Places outside the boxes get no record: their highlights stay where they were made.
Bindings BindToTextBoxes(std::span<const AnnotInfo> boxes, std::span<const TextPlace> places,
                         std::vector<int32_t> handles, const std::u16string& text) {
    Bindings bindings;
    for (const AnnotInfo& box : boxes) {
        SearchHighlightRecord record{box.id, text, {}, {}};
        for (size_t i = 0; i < places.size(); ++i) {
            if (!handles[i] || !LiesIn(places[i], box)) continue;
            record.places.push_back(places[i]);
            record.highlights.push_back(std::exchange(handles[i], 0));
        }
        if (!record.places.empty()) bindings.push_back(std::make_shared<SearchHighlightRecord>(std::move(record)));
    }
    return bindings;
}

// Whether an earlier search has highlighted the place.
bool IsHighlighted(const TextPlace& place) {
    // Coordinates less than 0.01 apart count as equal, so 72.004 matches 72 and 72.02 does not.
    // Lists of different lengths, from matches over different numbers of lines, are not equal.
    const auto isNear = [](float a, float b) { return std::abs(a - b) < 0.01f; };
    return std::ranges::any_of(CommentsOnPage(place.page), [&](const AnnotInfo& record) {
        return record.type == kTypeHighlight && std::ranges::equal(record.quadPoints, place.quadPoints, isNear) &&
               record.subject == kSearchHighlightTitle;
    });
}

// Goes by the searched text and the middle of the highlight instead of its exact corners, so that
// a highlight over the whole box is recognized as well.
bool HasHighlight(const AnnotInfo& box, const std::u16string& text) {
    return std::ranges::any_of(CommentsOnPage(box.page), [&](const AnnotInfo& record) {
        return record.type == kTypeHighlight && record.subject == kSearchHighlightTitle && record.contents == text &&
               LiesIn({record.page, record.quadPoints}, box);
    });
}

// Returns the handle of the first Highlight annotation that it made, or 0.
int32_t Highlight(std::span<const TextPlace> places, std::span<const AnnotInfo> boxes, const std::u16string& text) {
    if (places.empty()) return 0;
    EditScope scope(kSearchHighlightTitle, 0);
    std::vector<int32_t> created = CreateSearchHighlights(places, text);
    // This must come before the zeros are erased, because handle i has to be that of place i.
    const Bindings bindings = BindToTextBoxes(boxes, places, created, text);
    std::erase(created, 0);
    if (created.empty()) {
        scope.Cancel();
        return 0;
    }
    const auto bind = [bindings] {
        searchHighlights->insert(searchHighlights->end(), bindings.begin(), bindings.end());
    };
    // Removes just the records of this search, compared by pointer. They go before the annotations
    // do, so that a rebinding after the deletion no longer finds them.
    const auto undo = [created, bindings] {
        std::erase_if(*searchHighlights,
                      [&](const auto& binding) { return std::ranges::count(bindings, binding) > 0; });
        return TakeOutComments(created);
    };
    const auto redo = [created, bind] {
        bind();
        return PutBackComments(created);
    };
    // The first binding happens here and later ones in redo, through the same lambda, so that the
    // list looks the same after both.
    bind();
    PushUndo({kSearchHighlightTitle, undo, redo});
    return created.front();
}

// The fallback when no highlight was made. A single mention is selected without a message, since
// the selection shows it; from two on, the message tells how many there are.
void ShowMentions(std::span<const AnnotInfo> mentions, const std::u16string& text) {
    if (mentions.empty()) return Inform(u"No occurrences of \"" + text + u"\" to highlight.", kSearchHighlightTitle);
    const AnnotInfo& first = mentions.front();
    BringCommentIntoView(first.id);
    ChooseComment(first.id);
    if (first.type == kTypeText) OpenNotePopup(first.id);
    if (mentions.size() == 1) return;
    Inform(u"\"" + text + u"\" was found in " + base::IntToWide(std::ssize(mentions)) +
               u" comments (no page text). The first one is selected.",
           kSearchHighlightTitle);
}

// A box that no longer mentions the text yields no places, upon which Rebind deletes its
// highlights. A box that has the text while the page search finds nothing inside it yields its
// whole area instead.
std::vector<TextPlace> PlacesIn(const AnnotInfo& box, const std::u16string& text) {
    if (!Mentions(box, text)) return {};
    std::vector<TextPlace> places = FindTextOnPage(ActiveDocument(), box.page, text);
    std::erase_if(places, [&](const TextPlace& place) { return !LiesIn(place, box); });
    if (places.empty()) places.push_back(WholeBox(box));
    return places;
}

// Where text boxes overlap, a match belongs to the first of them, as when it was highlighted.
bool BelongsToEarlierBox(const TextPlace& place, const SearchHighlightRecord& record) {
    for (const std::shared_ptr<SearchHighlightRecord>& other : *searchHighlights) {
        // The walk ends at the record itself, so only records before it in the list can claim the
        // place. This keeps the order in which BindToTextBoxes gave out the matches.
        if (other.get() == &record) return false;
        const AnnotInfo* box = other->searchText == record.searchText ? FindComment(other->sourceComment) : nullptr;
        // The record's own box is passed over, since two searches for the same text can have left
        // two records for one box. A hidden box claims nothing.
        if (box && box->id != record.sourceComment && !box->IsHidden() && LiesIn(place, *box)) return true;
    }
    return false;
}

void MoveHighlight(int32_t handle, const TextPlace& place) {
    const Rect r = BoxAroundPoints(place.quadPoints);
    pdfSetAnnotRect(ActiveDocument(), handle, r.x0, r.y0, r.Width(), r.Height());
    // The engine wants the number of points, not of floats: the 8 floats of one line are passed as
    // 4.
    pdfSetAnnotQuadPoints(ActiveDocument(), handle, place.quadPoints.data(),
                          static_cast<int32_t>(place.quadPoints.size() / 2));
}

// Fits the highlights of one record to their text box. The caller has an edit scope open.
void Rebind(SearchHighlightRecord& record, std::vector<TextPlace> places) {
    // Reuses handles by index before it makes new ones. With one place, four handles and now three
    // matches, index 0 is moved, and 1 and 2 are restored and moved. With two places, two handles
    // and three matches, the third highlight is created.
    for (size_t i = 0; i < places.size(); ++i) {
        if (i == record.highlights.size()) {
            record.highlights.push_back(CreateSearchHighlights({&places[i], 1}, record.searchText).front());
            continue;
        }
        // Handles from the old number of places on belong to highlights that an earlier run
        // deleted. They have to exist again before they can be moved.
        if (i >= record.places.size()) pdfRestoreAnnot(ActiveDocument(), record.highlights[i]);
        MoveHighlight(record.highlights[i], places[i]);
    }
    // A highlight that the user has deleted must not come back.
    for (size_t i = record.places.size(); i-- > places.size();) {
        // A deletion that fails is taken to mean that the highlight is gone already. Its handle
        // becomes 0 instead of being erased, so that the handles behind it keep their index.
        if (!pdfDeleteAnnot(ActiveDocument(), record.highlights[i])) record.highlights[i] = 0;
    }
    record.places = std::move(places);
}

// The page of the text box, or of its highlights when the box is deleted; 0 when that page is deleted.
int32_t PageOf(const SearchHighlightRecord& record) {
    if (const AnnotInfo* box = FindComment(record.sourceComment)) return box->page;
    // FindComment serves as the test here: the first highlight that still exists tells the page.
    const auto highlight = std::ranges::find_if(record.highlights, FindComment);
    return highlight == record.highlights.end() ? 0 : FindComment(*highlight)->page;
}

}  // namespace

void SearchAndHighlight(std::u16string text) {
    constexpr char16_t kBlanks[] = u" \t\r\n\v\f\u00A0\u3000";
    // For a text of blanks alone, find_last_not_of returns npos, and npos + 1 wraps to 0, so the
    // first erase empties the string. The second search runs on the shortened text: "  tax "
    // becomes "tax".
    text.erase(text.find_last_not_of(kBlanks) + 1).erase(0, text.find_first_not_of(kBlanks));
    if (text.empty()) return;
    SetSearchText(text);
    if (!CommitTyping() || !RequireEditableDocument(kSearchHighlightTitle)) return;
    std::vector<AnnotInfo> boxes, mentions;
    for (const AnnotInfo& record : AllComments()) {
        // Hidden comments are left out. Text boxes can be highlighted on the page, while the other
        // comments are kept for ShowMentions, in case no highlight comes about.
        if (!record.IsHidden() && Mentions(record, text))
            (record.type == kTypeFreeText ? boxes : mentions).push_back(record);
    }
    std::vector<TextPlace> places;
    bool areKnown = false;
    // Filters out places that are highlighted and also remembers that there were some. Otherwise
    // an empty result could not be told from a text that does not occur.
    const auto isKnown = [&](const TextPlace& place) {
        const bool isHighlighted = IsHighlighted(place);
        areKnown |= isHighlighted;
        return isHighlighted;
    };
    if (!FindTextBoxes(kSearchHighlightTitle, text, isKnown, places)) return;
    // The search ends with the page that passes the limit, so the surplus shows that there is
    // more. Exactly 20,000 places are not cut. The places cut off here are not highlighted, which
    // is how the same search finds them next time.
    const bool areMore = places.size() > kMostPlaces;
    if (areMore) places.resize(kMostPlaces);
    // Has to be read before the loop below appends whole boxes, whose pages need not follow those
    // of the search.
    const int32_t lastPage = areMore ? places.back().page : 0;
    for (const AnnotInfo& box : boxes) {
        if (HasHighlight(box, text)) {
            areKnown = true;
        } else if (std::ranges::none_of(places, [&](const TextPlace& place) { return LiesIn(place, box); })) {
            // The text of this box was not found on the page where the box lies, so the box is
            // highlighted as a whole.
            places.push_back(WholeBox(box));
        }
    }
    if (places.empty() && areKnown)
        return Inform(u"\"" + text + u"\" is highlighted already, wherever it was found.", kSearchHighlightTitle);
    const int32_t first = Highlight(places, boxes, text);
    // Highlight returns 0 both for an empty list and when no annotation could be created.
    if (!first) return ShowMentions(mentions, text);
    BringCommentIntoView(first);
    if (areMore) {
        Inform(base::IntToWide(kMostPlaces) + u" places are highlighted, up to page " + base::IntToWide(lastPage) +
                   u". \"" + text + u"\" goes on behind them: the same search again highlights the next.",
               kSearchHighlightTitle);
    }
}

void RebindSearchHighlights(const EditedPages& edited) {
    static bool isRunning = false;  // rebinding is an edit too, which comes back here
    // The exchange sets the flag and returns its old value, so a nested call leaves at once and
    // the outer one clears the flag at the end.
    if (std::exchange(isRunning, true)) return;
    for (const std::shared_ptr<SearchHighlightRecord>& record : *searchHighlights) {
        const int32_t page = PageOf(*record);
        const AnnotInfo* box = FindComment(record->sourceComment);
        // Such records are skipped, not removed. They keep their places and handles, so they can
        // be fitted again once the page is back or the box is shown.
        if (!page || !edited.Has(page) || (box && box->IsHidden())) continue;
        // For a deleted box the list is empty, which makes Rebind delete the highlights. When undo
        // brings the box back, the search fills the list again and the same handles are restored.
        std::vector<TextPlace> places = box ? PlacesIn(*box, record->searchText) : std::vector<TextPlace>();
        std::erase_if(places, [&](const TextPlace& place) { return BelongsToEarlierBox(place, *record); });
        // Without this test an edit scope would be opened for each record on the edited pages,
        // even where nothing has moved.
        if (places == record->places) continue;
        const EditScope scope(kSearchHighlightTitle, page);
        Rebind(*record, std::move(places));
    }
    isRunning = false;
}

}  // namespace rireriredor::comments
