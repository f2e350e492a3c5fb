#pragma once

#include <cstdint>
#include <vector>

#include "engine/api/handles.h"

namespace tavro {

// The pages of a damaged file, from 1, that it has without their content or without some of their pictures.
std::vector<int32_t> pdfImportPagesWithLosses(Handle document);

}  // namespace tavro
