#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/geometry.h"

namespace tavro {

// Logical structure that was made here (ISO 32000-2, 14.7). When there is any, it replaces that of an opened file.
// Elements refer to each other by position, from 0.

struct StructElemRecord {
    std::string type;
    int32_t mcid = -1;    // of its marked content on its page
    int32_t page = -1;    // from 0; -1 for none, less while its page is gone
    int32_t parent = -1;  // an element before it; -1 at the top
    std::string alt{}, lang{}, expansion{}, actualText{}, id{}, title{};
    std::optional<Rect> layoutBox{};
};

struct StructObjRef {
    int32_t element = 0;
    int32_t annotation = 0;  // its handle
};

struct RoleMapEntry {
    std::string customType, standardType;
};

struct ClassMapEntry {
    std::string name, owner, key, value;
};

struct StructureRecords {
    std::vector<StructElemRecord> elements;
    std::vector<StructObjRef> objects;
    std::vector<RoleMapEntry> roles;
    std::vector<ClassMapEntry> classes;
};

// The hierarchy of document parts (ISO 32000-2, 14.12). Nodes count from 1.
struct DocumentParts {
    struct Node {
        int32_t parent = 0;                   // a node before it; 0 at the top
        int32_t firstPage = 0, lastPage = 0;  // from 0
        std::string metadataName;
        bool removed = false;
    };
    bool enabled = false;
    std::vector<std::string> nodeNames;  // by level, from the top
    int32_t recordLevel = 0;
    std::vector<Node> nodes;
};

}  // namespace tavro
