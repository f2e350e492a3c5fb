#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/authoring/authored_parts.h"
#include "engine/document/document.h"
#include "engine/document/pages/page_choice.h"
#include "engine/document/records/catalog_records.h"
#include "engine/document/values/values.h"
#include "engine/writer/carried_objects.h"

namespace tavro {

// What the parts of one save share. Nothing of it outlives the save.
struct SaveContext : NewFile {
    CarriedObjects& carried;
    const AuthoredParts& authored;
    std::vector<std::vector<AnnotRecord*>> pageAnnots{};  // what lies on each page

    IPtr<IPdfArray> threads{};                                 // null without any
    std::unordered_map<int32_t, IPtr<IPdfArray>> pageBeads{};  // of article threads
    std::vector<uint32_t> membershipNumbers{};
    bool dropsUnusedLayers = false, layersAsShown = false;

    // The file stands for an opened one as a whole, and not for some pages out of it.
    bool IsWholeFile() const { return doc.catalog->isImported && !choice.IsExcerpt(); }
    // A value out of the document's records, for the new file.
    IPtr<IPdfObj> Carry(const IPtr<IPdfObj>& value) { return carried.Carry(ObjectSource(&doc.objects), value); }
    // The entries of a dictionary out of the records, in one that may be changed. A null dictionary gives an empty one.
    IPtr<IPdfDict> CarryEntries(const IPtr<IPdfDict>& dict);
    // An array under a key, wherever it stands, in one that may be changed.
    IPtr<IPdfArray> CarryArray(const IPtr<IPdfDict>& dict, const char* key);
    uint32_t NumberOf(int32_t tableObject) {
        return carried.NumberOf(ObjectSource(&doc.objects), static_cast<uint32_t>(tableObject));
    }
    // Whether a destination out of the records, or an action that goes to one, leads to a page that is gone.
    bool IsLostTarget(const IPtr<IPdfObj>& target);
};

// "/Page /FitH 700": how a place is written. With `zeroLeaves`, a 0 leaves a position or the zoom as it is.
IPtr<IPdfObj> DestinationArray(const IPtr<IPdfObj>& page, int32_t fit, const double (&values)[4],
                               const DestinationTail& tail = {}, bool zeroLeaves = false);

}  // namespace tavro
