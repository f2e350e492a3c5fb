#pragma once

#include <cstdint>
#include <map>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "engine/document/document.h"
#include "engine/document/objects.h"
#include "engine/document/pages/page_choice.h"

namespace tavro {

// Whether the imported structure tree describes this page. Keys of other pages and of their annotations would lead to
// elements that belong to something else.
bool IsInStructure(const TTavroPdfDoc& doc, const TTavroPdfPage& page);

// Gives marked content that moves from one page to another its number there, the lowest free one: `taken` are those of
// the content there. -1 when no structure tree of the opened file describes both pages.
int32_t MoveMark(TTavroPdfDoc& doc, const TTavroPdfPage& from, int32_t mark, const TTavroPdfPage& to,
                 std::unordered_set<int32_t> taken);

// How marked content differs from the opened file. Pages are named by their placeholders.
struct ChangedMarks {
    std::unordered_map<int32_t, std::unordered_set<int32_t>> edited;  // MCIDs, by page
    struct Place {
        int32_t page, mark, structParents;
    };
    std::map<std::pair<int32_t, int32_t>, std::vector<Place>> moved;  // by page and MCID
};

// Takes out of the imported structure tree what stood on pages that a saved file lacks, and annotations that are gone.
// Elements hold text of their own, which must not outlive its page, nor say what an edit has taken out.
void PruneStructure(const TTavroPdfDoc& doc, const PageChoice& pages, const ChangedMarks& marks,
                    ObjectChanges& changes);

}  // namespace tavro
