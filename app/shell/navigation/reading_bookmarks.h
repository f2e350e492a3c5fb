#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "engine/api/handles.h"

// The pages that the user has marked in the document that is shown. A mark stays with its page, whatever is inserted,
// moved or deleted before it. The settings tell them by their numbers in the file, and hear of new ones with a save.
namespace rireriredor {

bool IsPageMarked(int32_t page);
void TogglePageMark(int32_t page);

// Called before an edit, with the pages as they are.
void KeepPageMarks(const std::vector<tavro::Handle>& pages);
// Called after a save, while ActivePath is still the name from before.
void SavePageMarks(const std::u16string& savedPath);

}  // namespace rireriredor
