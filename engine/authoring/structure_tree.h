#pragma once

#include <cstdint>

#include "engine/authoring/new_file.h"

namespace tavro {

// The logical structure that was made here, with the keys by which pages and annotations lead to it. The number of its
// root; 0 without any.
uint32_t WriteStructureTree(const NewFile& file);

}  // namespace tavro
