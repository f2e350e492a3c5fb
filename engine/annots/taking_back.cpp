/*
 * Puts an annotation back as it was at an earlier moment, and moves it within its page's list of
 * annotations, whose end is the front. A snapshot pairs the live dictionaries of the annotation
 * and its pop-up with copies of their entries, and restoring writes the copies back into the same
 * dictionaries. ArrangeAnnot only looks for the place to go to; SetAnnotPlace checks and makes the
 * move.
 */
#include "engine/annots/taking_back.h"

#include <algorithm>

#include "engine/annots/annotation_properties.h"
#include "engine/document/annotations.h"
#include "engine/document/values/values.h"

namespace tavro {

struct AnnotState {
    struct Member {
        int32_t handle;
        IPtr<IPdfDict> dict;  // the annotation's own, by which its document is known
        IPtr<IPdfDict> entries;
        IPtr<IPdfObj> drawnAppearance;
    };
    std::vector<Member> members;  // the annotation, and its pop-up if it had one
};

AnnotSnapshot SnapshotAnnot(TTavroPdfDoc& doc, const AnnotRecord& annot) {
    auto state = std::make_shared<AnnotState>();
    for (const AnnotRecord* member : std::initializer_list<const AnnotRecord*>{&annot, PopupOf(doc, annot)}) {
        // PopupOf gives null without a pop-up. The annotation always comes first, and
        // RestoreAnnotSnapshot relies on that.
        if (member)
            state->members.push_back({member->handle, member->dict, CopyOfDict(member->dict), member->drawnAppearance});
    }
    return state;
}

bool RestoreAnnotSnapshot(TTavroPdfDoc& doc, const AnnotState& state) {
    const AnnotRecord* annot = doc.annots.Find(state.members[0].handle);
    // Another document can have the same handle, but not the same dictionary. Nothing has been
    // changed yet at this point.
    if (!annot || annot->dict != state.members[0].dict) return false;
    const int32_t popup = state.members.size() > 1 ? state.members[1].handle : 0;
    // A pop-up that the annotation got after the snapshot has to go.
    if (const AnnotRecord* present = PopupOf(doc, *annot); present && present->handle != popup) {
        DeleteAnnot(doc, present->handle);
    }
    if (!annot->deleted) RestoreAnnot(doc, popup);
    // The dictionaries are restored in place, since the object table and the form hold them too.
    for (const AnnotState::Member& member : state.members) {
        // From the last key to the first, so that removing one does not shift those still to come.
        for (auto i = static_cast<uint32_t>(member.dict->Count()); i-- > 0;) member.dict->Remove(member.dict->KeyAt(i));
        SetEntries(member.dict, member.entries);
        doc.annots.Find(member.handle)->drawnAppearance = member.drawnAppearance;
    }
    return true;
}

// Gives -1 without a page, and the length of the list if the handle is not in it.
int32_t AnnotPlace(const AnnotRecord& annot) {
    if (!annot.page) return -1;
    const std::vector<int32_t>& order = annot.page->annotations;
    return static_cast<int32_t>(std::ranges::find(order, annot.handle) - order.begin());
}

bool SetAnnotPlace(TTavroPdfDoc& doc, int32_t handle, int32_t place) {
    const AnnotRecord* annot = FindAnnotation(doc, handle);
    // A negative place becomes a huge number in the cast and is refused as well. ArrangeAnnot
    // counts on this when it has found no target.
    if (!annot || !annot->page || static_cast<size_t>(place) >= annot->page->annotations.size()) return false;
    std::vector<int32_t>& order = annot->page->annotations;
    std::erase(order, handle);
    // The place counts in the list without the annotation: moving 5 to place 2 in 5, 6, 7 leaves
    // 6, 7 and then gives 6, 7, 5.
    order.insert(order.begin() + place, handle);
    return true;
}

bool ArrangeAnnot(TTavroPdfDoc& doc, int32_t handle, TAnnotArrangement arrangement) {
    const AnnotRecord* annot = FindLiveAnnotation(doc, handle);
    if (!annot) return false;
    const std::vector<int32_t>& order = annot->page->annotations;
    const int32_t step = arrangement == kBringToFront || arrangement == kBringForward ? 1 : -1;
    int32_t target = -1;
    for (int32_t place = AnnotPlace(*annot) + step; static_cast<size_t>(place) < order.size(); place += step) {
        // Moving past an annotation that is not visible on the page does not count as a step.
        const AnnotRecord& other = *doc.annots.Find(order[static_cast<size_t>(place)]);
        const TAnnotType type = AnnotType(doc, other);
        if (other.deleted || type == kTypePopup || (type == kTypeText && other.dict->Has("IRT"))) continue;
        // To the front or back, the loop runs on and the last place that counts wins; a single
        // step ends at the first.
        target = place;
        if (arrangement == kBringForward || arrangement == kSendBackward) break;
    }
    return SetAnnotPlace(doc, handle, target);
}

}  // namespace tavro
