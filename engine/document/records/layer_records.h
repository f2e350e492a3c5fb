#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/document/records/dict_entry.h"

namespace tavro {

// An optional-content group. Layers count from 1.
struct LayerRecord {
    std::string name;
    bool state = true;
    bool initialState = true;
    std::optional<bool> shown;  // as a reader has switched it to see better; never saved
    bool listed = true;         // shown though no order tree places it
    bool locked = false;
    int64_t usageEvents = 0;  // 4 view, 2 print, 1 export
    int32_t viewState = -1, printState = -1, exportState = -1;
    int32_t userType = -1;
    std::vector<std::string> userNames;
    std::string creator, creatorSubtype;

    int32_t importedObject = 0;  // the copied group in the object table; 0 for an authored layer
    int32_t authoredObject = 0;  // what stands for an authored one there, once something refers to it
    uint32_t source = 0;         // ImportSource::id
    int32_t sourceObjectNumber = 0, pagesOfSource = 0;
};

struct LayerOrderEntry {
    std::string label;
    int32_t layer = 0;
    int32_t parent = -1;
    bool removed = false;
};

struct OCMDRecord {
    std::vector<int32_t> layers;  // from 0
    int32_t policy = 3;           // 0 AllOff, 1 AllOn, 2 AnyOff, 3 AnyOn
    int32_t object = 0;           // in the object table, once something refers to it
};

// Numbers by which content refers to optional content: layers from 1, membership records from here on.
constexpr int32_t kFirstMembershipHandle = 1000001;

struct LayerRecords {
    std::vector<LayerRecord> layers;
    std::vector<LayerOrderEntry> order;
    std::vector<std::vector<int32_t>> radioGroups;
    std::vector<OCMDRecord> memberships;

    // What the file says besides: the default configuration without /ON and /OFF, and /OCProperties without /OCGs and
    // /D.
    OtherEntries defaultConfig, properties;
    // What the files of inserted pages add to the lists of the default configuration: /Order, /RBGroups and /AS.
    struct AddedList {
        uint32_t source;  // ImportSource::id
        PdfDictEntry entry;
    };
    std::vector<AddedList> addedLists;
};

}  // namespace tavro
