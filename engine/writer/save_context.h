#pragma once

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/conformance/file_claims.h"
#include "engine/document/document.h"
#include "engine/document/pages/page_choice.h"
#include "engine/document/values/values.h"
#include "engine/writer/carried_objects.h"
#include "engine/writer/file_writer.h"

namespace tavro {

// What the parts of one save share. Nothing of it outlives the save.
struct SaveContext {
    TTavroPdfDoc& doc;
    FileWriter& file;
    CarriedObjects& carried;
    const PageChoice& choice;
    const FileClaims& claims;
    const std::vector<uint32_t>& pages;                    // numbers of the page objects; 0 when not chosen
    std::vector<std::vector<AnnotRecord*>> pageAnnots{};   // what lies on each page
    std::unordered_map<int32_t, uint32_t> annotNumbers{};  // by handle; only those that are written

    IPtr<IPdfArray> threads{};                                 // null without any
    std::unordered_map<int32_t, IPtr<IPdfArray>> pageBeads{};  // of article threads
    std::vector<uint32_t> layerNumbers{}, membershipNumbers{};
    uint32_t authoredStructure = 0;
    IPtr<IPdfObj> documentParts{};

    // The file stands for an opened one as a whole, and not for some pages out of it.
    bool IsWholeFile() const { return doc.catalog.isImported && !choice.IsExcerpt(); }
    // A value out of the document's records, for the new file.
    IPtr<IPdfObj> Carry(const IPtr<IPdfObj>& value) { return carried.Carry(ObjectSource(&doc.objects), value); }
    // The entries of a dictionary out of the records, in one that may be changed. A null dictionary gives an empty one.
    IPtr<IPdfDict> CarryEntries(const IPtr<IPdfDict>& dict);
    // Likewise for an array under a key, wherever it stands.
    IPtr<IPdfArray> CarryArray(const IPtr<IPdfDict>& dict, const char* key);
    uint32_t NumberOf(int32_t tableObject) {
        return carried.NumberOf(ObjectSource(&doc.objects), static_cast<uint32_t>(tableObject));
    }
    // Whether a destination out of the records, or an action that goes to one, leads to a page that is gone.
    bool IsLostTarget(const IPtr<IPdfObj>& target);
    IPtr<IPdfObj> PageReference(int32_t pageIndex) const;  // null for a page that is not there
};

// Values as they are written over and over.
IPtr<IPdfObj> Reference(uint32_t number);
// A stream with its data compressed as the document wants it.
IPtr<IPdfStreamObj> DataStream(const TTavroPdfDoc& doc, const std::string& data);
// "/Page /FitH 700": how a place is written. With `zeroLeaves`, a 0 leaves a position or the zoom as it is.
IPtr<IPdfObj> DestinationArray(const IPtr<IPdfObj>& page, int32_t fit, const double (&values)[4],
                               const DestinationTail& tail = {}, bool zeroLeaves = false);

}  // namespace tavro
