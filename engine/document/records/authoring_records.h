#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "engine/api/geometry.h"

// What can be added to a document, and no opened file brings along. See engine/authoring.
namespace tavro {

// Logical structure (ISO 32000-2, 14.7). When there is any, it replaces that of an opened file. Elements refer to each
// other by position, from 0.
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

// A portfolio of the attachments (ISO 32000-2, 7.11.6). Files and fields count from 1.
struct CollectionFieldRecord {
    int32_t kind = 0, order = 0;
    std::string displayName, key;
    bool visible = true, editable = false;
};

struct CollectionItemRecord {
    int32_t file = 0;
    std::string key;
    bool isNumber = false;
    std::string text;
    double number = 0;
    std::string prefix;
};

struct CollectionRecords {
    bool isCollection = false;
    int32_t initialFile = 0, view = 0, sortField = 0;
    bool sortAscending = false;
    std::vector<CollectionFieldRecord> schema;
    std::vector<CollectionItemRecord> items;
};

// A further configuration of the layers (ISO 32000-2, 8.11.4.3). Its flags stand by layer, from 0.
struct LayerConfigRecord {
    std::string name, creator;
    int32_t intent = 0;  // 2 design, else view
    bool baseStateOff = false;
    std::vector<uint8_t> onFlags, offFlags;
    std::vector<std::vector<int32_t>> radioGroups;
};

// A text that is stamped on every page of a saved file, such as a Bates number. Colours are packed as the drawing
// functions take them; an opacity of -1 stands for `opacity`.
struct PageStampSettings {
    bool IsActive() const { return enabled && (!text.empty() || numbered); }

    bool enabled = true;
    std::u16string text;  // "[page]" and "[pages]" stand for the page's number and their count

    // A running number, where the text has "[bates]", or else on a line below it.
    bool numbered = false;
    int64_t firstNumber = 1;
    int32_t digits = 6;
    std::u16string prefix, suffix;

    // From 0 at the left or lower margin to 1 at the other one; degrees counter-clockwise.
    double across = 0.5, up = 0.5, margin = 18, rotation = 0;
    int32_t blendMode = 0;
    bool embedFont = true;
    bool hasFill = true, hasOutline = false, hasShadow = false;
    std::u16string fontName = u"Helvetica";
    double fontSize = 48;
    int32_t alignment = 1;  // 1 centred, 2 right, else left
    double opacity = 1;

    struct Paint {
        int32_t colorMode = 0;  // -1 keeps the document's
        int32_t color = 0;
    };
    Paint fill{-1, 0};
    double fillOpacity = -1;

    Paint outline;
    double outlineOpacity = -1, outlineWidth = 0, miterLimit = 10;
    int32_t lineCap = 0, lineJoin = 0;
    std::u16string dashPattern;

    Paint shadow{0, 0x808080};
    double shadowOpacity = -1, shadowAngle = 315, shadowDistance = 2, shadowSpread = 0;

    int32_t shape = 0;  // behind the text: 1 rectangle, 2 rounded, 3 circle, 4 ellipse
    bool shapeIsFilled = true, shapeHasBorder = true;
    Paint shapeFill{0, 0xFFFFFF}, shapeBorder;
    double shapeOpacity = -1, borderWidth = 1, cornerRadius = 6;
};

// A header or a footer. Its texts have the same placeholders, and dates such as "[dd.mm.yyyy]".
struct RunningTextSettings {
    bool enabled = false;
    int32_t firstPage = 1;
    double fontSize = 10;
    int32_t color = 0;
    std::u16string left, centre, right;
};

struct AuthoringRecords {
    StructureRecords structure;
    DocumentParts parts;
    CollectionRecords collection;
    std::vector<LayerConfigRecord> layerConfigurations;
    PageStampSettings pageStamp;
    RunningTextSettings header, footer;
};

}  // namespace tavro
