/*
 * Keeps a tree of document parts as a flat list and writes it in one of two forms.
 * SetDocumentPartRoot must come first, AddDocumentPart then appends nodes, and WriteDocumentParts
 * turns the parent numbers into lists of children before it descends from 0, the root, which has
 * no record of its own. Nodes count from 1, so number n is at position n - 1. For PDF/VT each node
 * becomes an object of its own; otherwise the whole tree is one nested value.
 */
#include "engine/authoring/document_parts.h"

#include <algorithm>

#include "engine/document/new_objects.h"
#include "engine/document/values/values.h"

namespace tavro {
namespace {

// The nodes below each node, by its number; those at the top under 0.
using Children = std::vector<std::vector<size_t>>;

Children ChildrenOf(const DocumentParts& parts) {
    Children children(parts.nodes.size() + 1);
    for (size_t number = 1; number <= parts.nodes.size(); ++number) {
        const DocumentParts::Node& node = parts.nodes[number - 1];
        // A parent must have a smaller number than its child, which rules out cycles and keeps the
        // recursions finite. Nodes below a removed one are still listed under it, but nothing
        // reaches them from the root.
        if (!node.removed && static_cast<size_t>(node.parent) < number) {
            children[static_cast<size_t>(node.parent)].push_back(number);
        }
    }
    return children;
}

// The form for a file that is no PDF/VT: all in one value, with page indices.
IPtr<IPdfDict> BuildDPartNode(const DocumentParts& parts, const Children& children, size_t number) {
    const IPtr<IPdfDict> dict = NewTypedDict("DPart");
    if (number) {
        const DocumentParts::Node& node = parts.nodes[number - 1];
        dict->Set("DPM", NewPdfLitStr(node.metadataName));
        dict->Set("Start", NewPdfInt(node.firstPage));
        dict->Set("End", NewPdfInt(node.lastPage));
    }
    const IPtr<IPdfArray> below = NewPdfArray();
    for (const size_t child : children[number]) below->Append(BuildDPartNode(parts, children, child));
    // The root has DParts even when that is empty, other nodes only with something below them.
    if (below->Size() || !number) dict->Set("DParts", below);
    return dict;
}

IPtr<IPdfDict> DirectHierarchy(const DocumentParts& parts, const Children& children) {
    const IPtr<IPdfDict> root = NewTypedDict("DPartRoot");
    const IPtr<IPdfArray> names = NewPdfArray();
    for (const std::string& name : parts.nodeNames) names->Append(NewPdfLitStr(name));
    root->Set("NodeNameList", names);
    root->Set("RecordLevel", NewPdfInt(parts.recordLevel));
    root->Set("DPartRootNode", BuildDPartNode(parts, children, 0));
    return root;
}

void SetPages(const NewFile& file, const DocumentParts::Node& node, uint32_t object, const IPtr<IPdfDict>& dict) {
    if (const IPtr<IPdfObj> start = file.PageReference(node.firstPage)) dict->Set("Start", start);
    const IPtr<IPdfObj> end = file.PageReference(node.lastPage);
    if (end && node.lastPage != node.firstPage) dict->Set("End", end);
    for (int32_t page = std::max(node.firstPage, 0); page <= node.lastPage && file.choice.Has(page); ++page) {
        const IPtr<IPdfDict> entries = file.file.ExtraEntries(file.pages[static_cast<size_t>(page)]);
        // Of parts that share a page, the one written first keeps it.
        if (!entries->Has("DPart")) entries->Set("DPart", Reference(object));
    }
}

// Writes a node and all below it; how many levels those are.
size_t WriteNode(const NewFile& file, const std::vector<DocumentParts::Node>& nodes, const Children& children,
                 size_t number, uint32_t object, uint32_t parent) {
    const IPtr<IPdfDict> dict = NewTypedDict("DPart");
    dict->Set("Parent", Reference(parent));
    if (number) SetIfGiven(dict, "DPM", nodes[number - 1].metadataName);
    size_t levels = 0;
    // Only leaves carry pages. The root takes the other branch even without children.
    if (number && children[number].empty()) {
        SetPages(file, nodes[number - 1], object, dict);
    } else {
        const IPtr<IPdfArray> below = NewPdfArray(), lists = NewPdfArray();
        for (const size_t child : children[number]) {
            // The number is taken before the child is written, because parent and child refer to
            // each other.
            const uint32_t childObject = file.file.Allocate();
            below->Append(Reference(childObject));
            levels = std::max(levels, WriteNode(file, nodes, children, child, childObject, object));
        }
        lists->Append(below);
        dict->Set("DParts", lists);
    }
    file.file.Write(object, dict);
    // A leaf counts 1, so a root over parts that have parts below them gives 3.
    return levels + 1;
}

}  // namespace

bool SetDocumentPartRoot(DocumentParts& parts, const std::vector<std::string>& nodeNames, int32_t recordLevel) {
    if (parts.enabled) return false;
    parts = {true, nodeNames, recordLevel, {}};
    return true;
}

int32_t AddDocumentPart(DocumentParts& parts, int32_t parent, int32_t firstPage, int32_t lastPage,
                        const std::string& metadataName) {
    // A negative parent becomes huge as size_t and is refused. Since the parent must exist
    // already, its number is smaller than the new one, as ChildrenOf needs.
    if (!parts.enabled || static_cast<size_t>(parent) > parts.nodes.size()) return 0;
    parts.nodes.push_back({parent, firstPage, lastPage, metadataName});
    return static_cast<int32_t>(parts.nodes.size());
}

IPtr<IPdfObj> WriteDocumentParts(const NewFile& file, const DocumentParts& parts, bool isPdfVT) {
    if (!parts.enabled) return nullptr;
    const Children children = ChildrenOf(parts);
    if (!isPdfVT) return DirectHierarchy(parts, children);

    // The top node names the DPartRoot as its parent, so both numbers are needed before either
    // object is written.
    const uint32_t number = file.file.Allocate(), top = file.file.Allocate();
    const size_t levels = WriteNode(file, parts.nodes, children, 0, top, number);
    // NodeNameList gets one name for each level: with 3 levels and only "Job" given it is Job,
    // Level2, Level3. Names beyond the levels are cut off.
    std::vector<std::string> names = parts.nodeNames;
    while (names.size() < levels) names.push_back("Level" + std::to_string(names.size() + 1));
    names.resize(levels);
    const IPtr<IPdfDict> root = NewTypedDict("DPartRoot");
    root->Set("NodeNameList", MakeNameArray(names));
    if (parts.recordLevel >= 1) root->Set("RecordLevel", NewPdfInt(parts.recordLevel));
    root->Set("DPartRootNode", Reference(top));
    file.file.Write(number, root);
    return Reference(number);
}

}  // namespace tavro
