#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <unordered_map>

#include "engine/cos/object.h"
#include "engine/document/pages/page.h"

namespace tavro {

// How a destination fits its page: shared by links, bookmarks, named destinations and actions.
enum DestFit : int32_t {
    kFitXYZ = 0,
    kFitPage = 1,
    kFitH = 2,
    kFitV = 3,
    kFitR = 4,
    kFitB = 5,
    kFitBH = 6,
    kFitBV = 7
};

// What follows the page in a destination, as its file has it: only here a 0 differs from "leave it as it is". Null for
// a destination that was made here.
using DestinationTail = IPtr<IPdfArray>;

// One annotation, imported or made here. Its dictionary is all that it says and shows: it is read from there, drawn
// from there and written from there. The values in it are replaced, never changed in place, because other annotations
// and snapshots share them. Streams may stand in it directly; the writer makes objects of them.
struct AnnotRecord {
    int32_t handle = 0;
    int32_t object = 0;  // the dictionary's number in the object table
    IPtr<IPdfDict> dict;
    TTavroPdfPage* page = nullptr;  // whose `annotations` say where it lies in the order
    bool imported = false;
    uint32_t listedAt = 0;  // for an imported one: in the /Annots of its page's file, from 0
    bool deleted = false;
    int32_t deletedWith = 0;        // the annotation whose deletion took this one
    IPtr<IPdfObj> drawnAppearance;  // the last one that a caller has drawn for it

    int32_t PageIndex() const { return deleted || !page ? -1 : page->Index(); }  // -1 while its page is deleted, too
};

// How a link looks while it is pressed. Inverting is what readers do unless they are told otherwise.
enum LinkHighlightMode : int32_t { kLinkUnchanged = 0, kLinkInverted = 1, kLinkOutlined = 2, kLinkPushed = 3 };

// What annotations take from the document when they are made.
struct AnnotDefaults {
    LinkHighlightMode linkHighlightMode = kLinkUnchanged;  // of web links
    std::string stampLanguage;                             // "DE" and "FR" have words of their own
};

// Records are never removed and never move. A handle is the position, from 1.
struct AnnotList : std::deque<AnnotRecord> {
    std::unordered_map<int32_t, int32_t> handleOfObject;
    // By an object, the annotations that have named it as /IRT or as a pop-up's /Parent. They may not do so any more.
    std::unordered_multimap<int32_t, int32_t> referrers;
    bool hidesComments = false;  // whoever looks at the document wants to see none for now

    AnnotRecord* Find(int32_t handle) {  // null when there is none
        const size_t position = static_cast<size_t>(handle) - 1;
        return position < size() ? &(*this)[position] : nullptr;
    }
    const AnnotRecord* Find(int32_t handle) const { return const_cast<AnnotList*>(this)->Find(handle); }
};

}  // namespace tavro
