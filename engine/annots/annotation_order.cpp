/*
 * Moves an annotation within its page's list of handles, which is the order of drawing.
 * ArrangeAnnot looks for the place and SetAnnotPlace moves it there, refusing a place outside the
 * list.
 */
#include "engine/annots/annotation_order.h"

#include <algorithm>

#include "engine/annots/annotation_properties.h"
#include "engine/document/annotations.h"

namespace tavro {

int32_t AnnotPlace(const AnnotRecord& annot) {
    if (!annot.page) return -1;
    const std::vector<int32_t>& order = annot.page->annotations;
    return static_cast<int32_t>(std::ranges::find(order, annot.handle) - order.begin());
}

bool SetAnnotPlace(TTavroPdfDoc& doc, int32_t handle, int32_t place) {
    const AnnotRecord* annot = FindAnnotation(doc, handle);
    // The cast turns a negative place into a huge one, so -1 from ArrangeAnnot, for nowhere to go,
    // is refused here as well.
    if (!annot || !annot->page || static_cast<size_t>(place) >= annot->page->annotations.size()) return false;
    std::vector<int32_t>& order = annot->page->annotations;
    std::erase(order, handle);
    // The place counts in the list without the handle: moving a to 2 in a, b, c leaves b, c and
    // then gives b, c, a.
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
        const AnnotRecord& other = *doc.annots->Find(order[static_cast<size_t>(place)]);
        const TAnnotType type = AnnotType(doc, other);
        if (other.deleted || type == kTypePopup || (type == kTypeText && other.dict->Has("IRT"))) continue;
        target = place;
        // A single step ends at the first visible neighbour; to the front or back, the last one
        // found counts.
        if (arrangement == kBringForward || arrangement == kSendBackward) break;
    }
    return SetAnnotPlace(doc, handle, target);
}

}  // namespace tavro
