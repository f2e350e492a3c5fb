#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "engine/document/records/annotation_records.h"
#include "engine/document/records/dict_entry.h"

namespace tavro {

class ImportSource;

// One bookmark. Its handle is its position from 1.
struct OutlineEntry {
    std::u16string title;
    int32_t handle = 0;
    int32_t parent = 0;  // handle; 0 at the top level
    bool open = false;
    int32_t page = 0;  // from 1; 0 for none, or not looked up yet; less while its page is gone
    int32_t destFit = kFitXYZ;
    double destValues[4] = {0, 0, 0, 0};
    DestinationTail destTail;
    std::string destName;
    int32_t color = 0;     // 0x00BBGGRR
    int32_t style = 0;     // 1 italic, 2 bold
    IPtr<IPdfObj> action;  // a copied action that does more, or something else, than going to a page
    OtherEntries other;
    bool imported = false;

    // Where the bookmark leads while that still stands in its file; ResolveBookmarkPage looks it up.
    IPtr<IPdfObj> pendingDest;
    std::shared_ptr<ImportSource> pendingSource;
};

struct OutlineRecords {
    std::vector<OutlineEntry> entries;
};

}  // namespace tavro
