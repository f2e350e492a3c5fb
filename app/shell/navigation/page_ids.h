#pragma once

#include <cstdint>
#include <vector>

#include "engine/api/handles.h"

// Ids for what a package remembers of a page of the shown tab: a guide, a place to go back to. A page keeps its id
// wherever it is moved, and has it again when its deletion is undone or the file is opened anew.
namespace rireriredor {

using PageId = int32_t;
PageId IdOfPage(int32_t page);
int32_t PageWithId(PageId id);  // 0 while that page is deleted

// Called after an edit that moved, inserted or deleted pages.
void FollowPageIds(const std::vector<tavro::Handle>& before, const std::vector<tavro::Handle>& now);
// Called after a save.
void KeepPageIdsOfFile();

}  // namespace rireriredor
