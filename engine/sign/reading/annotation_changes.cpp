/*
 * Judges how the annotations of a page differ between two revisions of a document. MatchPage must
 * run first for a page: it pairs old entries with later ones and stores the result in pages_,
 * which AllowsPage then reads. AllowsPage checks the order of the pairs and sends each entry to
 * the rules for removed, changed or new annotations; those for form fields are left to fields_.
 * Along the way notes_ gathers the kinds of change, the replaced entries and the looks of new
 * comments, and its answers take part in the verdict.
 */
#include "engine/sign/reading/annotation_changes.h"

#include <algorithm>
#include <array>
#include <unordered_map>

#include "engine/annots/annotation_entries.h"
#include "engine/document/annotations.h"
#include "engine/render/annotation_appearances.h"

namespace tavro {
namespace {

using Keys = std::vector<std::string_view>;

// Entries that are renewed by programs that keep a comment as it is.
const Keys kOfComment = {"M", "P", "Popup"};
// The window of a note is no part of the page. It is moved and opened at will.
const Keys kOfPopup = {"M", "P", "Parent", "Rect", "Open", "F"};

// Whether the list of comments names an annotation. All else that lies on a page is the page to its reader.
bool IsComment(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    constexpr std::string_view kComments[] = {
        "Caret",  "Circle", "FileAttachment", "FreeText", "Highlight", "Ink",       "Line", "Polygon",  "PolyLine",
        "Redact", "Sound",  "Square",         "Squiggly", "Stamp",     "StrikeOut", "Text", "Underline"};
    constexpr std::string_view kOthers[] = {"Link",       "Widget",    "Popup",  "Watermark", "PrinterMark", "TrapNet",
                                            "Projection", "RichMedia", "Screen", "Movie",     "3D",          ""};
    const std::string kind = source.NameKey(annotation, "Subtype");
    // /Parent is for the widgets of fields.
    if (!annotation || AsStream(annotation) || annotation->Has("Parent") || std::ranges::count(kOthers, kind))
        return false;
    // A subtype that neither table knows still counts as a comment if it has an author or a text.
    const auto says = [&](const char* key) { return !GetStringBytes(source.ResolveKey(annotation, key)).empty(); };
    return std::ranges::count(kComments, kind) || says("T") || says("Contents");
}

// A part of another comment is listed with that one.
bool IsPart(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    // A plain reply has /IRT as well, but without /RT /Group it stands as a comment of its own.
    return annotation && annotation->Has("IRT") && source.NameKey(annotation, "RT") == "Group";
}

// IsComment turns popups down, so the rules below test for a popup first.
bool IsPopup(const ObjectSource& source, const IPtr<IPdfDict>& annotation) {
    return source.NameKey(annotation, "Subtype") == "Popup";
}

}  // namespace

// Pairs in two passes, first by object number and then by comparison; what remains of the later
// list is added as new. The entries are appended to the page's list, so a second run for the same
// page would list them twice.
void AnnotationChanges::MatchPage(int32_t page, const IPtr<IPdfDict>& old, const IPtr<IPdfDict>& later) {
    constexpr size_t kMostTries = 500;
    // Grows the table if needed and never shrinks it, so pages can come in any order. The
    // reference below is taken afterwards, because growing can move the lists.
    pages_.resize(std::max(pages_.size(), static_cast<size_t>(page) + 1));
    std::vector<Listed>& listed = pages_[static_cast<size_t>(page)];
    const IPtr<IPdfArray> before = revisions_.before.ResolveKeyArray(old, "Annots"),
                          now = revisions_.now.ResolveKeyArray(later, "Annots");
    std::unordered_map<int32_t, uint32_t> places;
    // If a number occurs twice, its first place is kept. Entries without a number share the key 0,
    // which the lookup below leaves out.
    for (uint32_t i = 0; now && i < now->Size(); ++i) places.try_emplace(RefObjNum(now->Get(i)), i);
    std::vector<bool> isTaken(now ? now->Size() : 0);
    for (uint32_t i = 0; before && i < before->Size(); ++i) {
        Listed& entry = listed.emplace_back(before->Get(i), nullptr, static_cast<int32_t>(i));
        const auto place = RefObjNum(entry.old) ? places.find(RefObjNum(entry.old)) : places.end();
        // A later entry is given away once. If the old list names an object twice, the second
        // mention is left to the comparison below.
        if (place == places.end() || isTaken[place->second]) continue;
        isTaken[place->second] = true;
        entry.later = now->Get(place->second);
        entry.place = static_cast<int32_t>(place->second);
        // All pairs by number are reported here before the second pass starts, as its comparison
        // reaches up to matches.
        revisions_.Match(entry.old, entry.later);
    }
    // What is the same under another number, or under none.
    size_t tries = 0;
    // Failed comparisons are counted for the whole page, not for one entry: 30 unpaired entries on
    // either side could need up to 900, but it stops at 500. What is unpaired by then is judged as
    // removed on one side and new on the other.
    for (Listed& entry : listed) {
        // The test of entry.later passes over what the first pass has paired and ends the search
        // at the first hit.
        for (uint32_t i = 0; now && !entry.later && i < now->Size() && tries < kMostTries; ++i) {
            if (isTaken[i]) continue;
            if (!revisions_.IsSame(entry.old, now->Get(i), Revisions::Reach::UpToMatches)) {
                ++tries;
                continue;
            }
            isTaken[i] = true;
            entry.later = now->Get(i);
            entry.place = static_cast<int32_t>(i);
        }
    }
    for (uint32_t i = 0; now && i < now->Size(); ++i) {
        if (!isTaken[i]) listed.push_back({nullptr, now->Get(i)});
    }
}

bool AnnotationChanges::AllowsPage(int32_t page) {
    const std::vector<Listed>& listed = pages_[static_cast<size_t>(page)];
    // Stops at the first refusal, so notes_ is complete only if the page is allowed.
    return AllowsOrder(listed) && std::ranges::all_of(listed, [&](const Listed& each) { return Allows(page, each); });
}

// What lies below can be covered by what lies on top of it.
bool AnnotationChanges::AllowsOrder(const std::vector<Listed>& listed) {
    // The list runs in the old order while place is the position in the later one, so rising
    // places mean an unchanged order. Take places 0, 2, 1 where the first and third are no
    // comments. If the second is none either, 1 is below 2 and the page is refused. If it is a
    // comment, lastOther is still 0 and the third passes, but isSame is false and the move is
    // noted.
    int32_t last = -1, lastOther = -1;
    bool isSame = true;
    for (const Listed& each : listed) {
        if (each.place < 0) continue;
        isSame &= each.place > last;
        last = each.place;
        if (IsComment(revisions_.before, revisions_.before.ResolveDict(each.old))) continue;
        if (each.place < lastOther) return false;
        lastOther = each.place;
    }
    return isSame || notes_.NoteOtherComment();
}

bool AnnotationChanges::Allows(int32_t page, const Listed& listed) {
    const ObjectSource &before = revisions_.before, &now = revisions_.now;
    const IPtr<IPdfDict> old = AsDict(revisions_.Before(listed.old)), later = AsDict(revisions_.Now(listed.later));
    // Nothing on either side is no change. If the old entry is not a dictionary but the later one
    // is, the later one counts as new.
    if (!old) return !later || AllowsNew(page, listed.later, later);
    if (!later) {
        // The old index is recorded before the verdict, so it is there even if the removal is
        // refused. Only popups and comments may go; a link or a widget that is missing refuses the
        // page.
        notes_.pages[page].replaced.push_back(listed.index);
        return IsPopup(before, old) ? notes_.NoteNewComment() : IsComment(before, old) && notes_.NoteOtherComment();
    }
    // Widgets go to fields_ before the test for equal entries, so even one whose own entries are
    // unchanged is judged there.
    if (before.NameKey(old, "Subtype") == "Widget")
        return now.NameKey(later, "Subtype") == "Widget" &&
               fields_.AllowsWidget({old, later, listed.later, page, listed.index});
    if (revisions_.HasSameEntries(old, later, {})) {
        // A FreeText without an appearance is drawn by the reader with fonts from outside the
        // annotation. Its look can change although its entries do not, so the fonts must be the
        // same or the change is noted.
        const bool isDrawnByReader = before.NameKey(old, "Subtype") == "FreeText" && !before.ResolveKey(old, "AP");
        return !isDrawnByReader || fields_.HasSameFonts() || notes_.NoteOtherComment();
    }
    if (IsPopup(before, old)) return revisions_.HasSameEntries(old, later, kOfPopup) && notes_.NoteNewComment();
    // Both sides must be comments, or a comment could turn into a link, or a link into a comment,
    // under the same number.
    if (!IsComment(before, old) || !IsComment(now, later)) return false;
    if (revisions_.HasSameEntries(old, later, kOfComment)) return notes_.NoteNewComment();
    // A comment with other changes is treated as the old one replaced by a new one, and must pass
    // the same checks as an added comment.
    notes_.pages[page].replaced.push_back(listed.index);
    return AllowsNewComment(page, later) && notes_.NoteOtherComment();
}

bool AnnotationChanges::AllowsNew(int32_t page, const IPtr<IPdfObj>& entry, const IPtr<IPdfDict>& annotation) {
    const ObjectSource& now = revisions_.now;
    // A popup that brings its own appearance is refused, since it could put a picture on the page
    // that the checks of comments never see.
    if (IsPopup(now, annotation)) return !annotation->Has("AP") && notes_.NoteNewComment();
    if (IsComment(now, annotation)) return AllowsNewComment(page, annotation) && notes_.NoteNewComment();
    // The remaining kinds, links among them, pass only if fields_ accepts them as a new widget.
    return fields_.AllowsNewWidget({nullptr, annotation, entry, page});
}

bool AnnotationChanges::AllowsNewComment(int32_t page, const IPtr<IPdfDict>& annotation) {
    const ObjectSource& now = revisions_.now;
    const auto flags = static_cast<int32_t>(now.IntKey(annotation, "F", 0));
    // Such a comment would come out on paper without showing on the screen. With the hidden flag
    // it does neither, so that is let through. /OC is refused because it ties the visibility to a
    // layer that can be switched.
    const bool isPrintedUnseen = (flags & kAnnotNoView) && (flags & kAnnotPrint) && !(flags & kAnnotHidden);
    if (isPrintedUnseen || annotation->Has("OC")) return false;
    NewOnPage& added = notes_.pages[page];
    std::optional<ExtraForm> seen;
    // The looks on screen and in print can differ, so both are read and a part must pass with
    // either. A comment without any appearance is still allowed and counted.
    for (const bool isPrinted : {false, true}) {
        const std::optional<ExtraForm> form = ReadAnnotAppearance(now, annotation, {.printing = isPrinted});
        if (!form) continue;
        // Nobody can select a part by itself: it may strike out a text that the other replaces, and no more.
        if (IsPart(now, annotation) && !pictures_.IsStroke({page, {*form}, isPrinted})) return false;
        // The printed look comes second and wins if there is one; otherwise the one on screen is
        // kept. One look at most is added for an annotation.
        seen = form;
    }
    if (seen) added.looks.push_back(*seen);
    // Adds 1 for a comment of its own and 0 for a part, so a group counts once although the looks
    // of its parts are kept too.
    added.comments += !IsPart(now, annotation);
    return true;
}

}  // namespace tavro
