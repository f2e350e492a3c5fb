#pragma once

#include <cstdint>
#include <unordered_map>
#include <unordered_set>

#include "engine/document/document.h"
#include "engine/document/objects.h"
#include "engine/document/pages/page_choice.h"

namespace tavro {

// Whether the imported structure tree describes this page. Keys of other pages and of their annotations would lead to
// elements that belong to something else.
bool IsInStructure(const TTavroPdfDoc& doc, const TTavroPdfPage& page);

// Marked content that has been edited, by its MCID, on the pages whose placeholders have these numbers.
using EditedMarks = std::unordered_map<int32_t, std::unordered_set<int32_t>>;

// For a saved file: the imported structure tree without what stood on pages that are not in it, and without annotations
// that are gone. Elements hold text of their own, which must not outlive its page, nor say what an edit has taken out.
void PruneStructure(const TTavroPdfDoc& doc, const PageChoice& pages, const EditedMarks& edited,
                    ObjectChanges& changes);

}  // namespace tavro
