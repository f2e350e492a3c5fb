#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/cos/file_writer.h"
#include "engine/document/document.h"
#include "engine/document/pages/page_choice.h"

namespace tavro {

// A file while it is written, with the numbers under which its objects stand.
struct NewFile {
    TTavroPdfDoc& doc;
    FileWriter& file;
    const PageChoice& choice;
    const std::vector<uint32_t>& pages;                    // 0 for a page that is not chosen
    std::unordered_map<int32_t, uint32_t> annotNumbers{};  // by handle; only those that are written
    std::vector<uint32_t> layerNumbers{};

    IPtr<IPdfObj> PageReference(int32_t pageIndex) const;           // null for a page that is not there
    IPtr<IPdfObj> LayerReference(int32_t layer) const;              // null for a number that is no layer's
    IPtr<IPdfStreamObj> DataStream(const std::string& data) const;  // compressed as the document wants it
};

// Appends groups of layers of which only one is on at a time, as /RBGroups lists them.
void AppendRadioGroups(const NewFile& file, const std::vector<std::vector<int32_t>>& groups,
                       const IPtr<IPdfArray>& list);

}  // namespace tavro
